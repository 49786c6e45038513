#pragma once

#include <functional>

#include "foundation/dynamic_array.h"

class Ko_BodyTag;
class Ko_CocoonTag;

// A container's way through a repair pipeline, seen from the body whose turn it is.
//
// Each body has one turn, in the container's order; bodies that join on the way come last. A turn that fails is undone
// whole: its body stays as it was, a warning names it, and the next has its turn. When the walk ends, the container lists
// what has become of them all, also when the user ends it early: no deleted body stays.
//
//     Ko_RepairWalk::forEachBody(
//         container,
//         [](Ko_RepairWalk& visit) {
//             postProcessRepairProe(visit.body());
//             ko_separate_pieces(visit);
//         },
//         [](Ko_RepairWalk const& visit) { ko_report_repaired(visit.place()); });
class Ko_RepairWalk {
public:
    using Repair = std::function<void(Ko_RepairWalk&)>;
    using Report = std::function<void(Ko_RepairWalk const&)>;

    // The report follows each turn, also one that failed.
    static void forEachBody(Ko_CocoonTag* container, Repair const& repair, Report const& report = {});

    Ko_BodyTag* body() const { return body_; }                 // null: an empty entry of the container
    bool        hasJoined() const { return turn_ > atStart_; } // it was not in the container at the start
    int         turn() const { return turn_; }                 // 1 for the first body, whatever became of those before
    int         place() const { return done_.count() + now_.count(); }     // from 1, as the container will list it; the last of several

    void join(VORNDynamicArray<Ko_BodyTag*> const& bodies);    // they will have their turn
    void replace(VORNDynamicArray<Ko_BodyTag*> bodies);        // they take its place, without a turn
    void remove();                                             // it leaves the container and the kernel model
    bool isRemoved() const { return removed_; }

private:
    explicit Ko_RepairWalk(Ko_CocoonTag* container);
    void takeTurn(Repair const& repair);
    void endTurn();
    VORNDynamicArray<Ko_BodyTag*> outcome() const;             // what the container lists if the walk ends here

    Ko_CocoonTag*                 container_;
    VORNDynamicArray<Ko_BodyTag*> waiting_;                    // all that have or had a turn
    VORNDynamicArray<Ko_BodyTag*> done_;                       // what became of those before this one
    VORNDynamicArray<Ko_BodyTag*> now_;                        // and what becomes of this one
    Ko_BodyTag* body_    = nullptr;
    int         atStart_ = 0;
    int         turn_    = 0;
    bool        removed_ = false;
};
