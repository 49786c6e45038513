#pragma once

#include <functional>

#include "foundation/dynamic_array.h"

class Ko_BodyTag;
class Ko_CocoonTag;

// A container's way through a repair pipeline, seen from the body whose turn it is.
//
// Each body has one turn, in the container's order; bodies that join on the way come last. When the walk ends, the
// container lists what has become of them all, also when an error or the user ends it early: no deleted body stays.
//
//     Ko_RepairWalk::forEachBody(container, [](Ko_RepairWalk& visit) {
//         VORNKoRepairUtils::postProcessRepairProe(visit.body());
//         ko_separate_pieces(visit);
//         ko_report_repaired(visit.place());
//     });
class Ko_RepairWalk {
public:
    static void forEachBody(Ko_CocoonTag* container, std::function<void(Ko_RepairWalk&)> const& repair);

    Ko_BodyTag* body() const;                                  // null: an empty entry of the container
    bool        hasJoined() const;                             // it was not in the container at the start
    int         turn() const;                                  // 1 for the first body, whatever became of those before
    int         place() const;                                 // from 1, as the container will list it; the last of several

    void join(VORNDynamicArray<Ko_BodyTag*> const& bodies);    // they will have their turn
    void replace(VORNDynamicArray<Ko_BodyTag*> const& bodies); // they take its place, without a turn; none: it leaves the container
    void remove();                                             // it leaves the container and the kernel model
};
