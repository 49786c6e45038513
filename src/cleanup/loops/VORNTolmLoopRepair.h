#pragma once

#include <vector>

#include "platform/kernel/entities/face.h"

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class BODY;
class Ko_BodyTag;

// A loop, and the type that it had when this was made.
struct VORN_TOLM_EXPORT VORNTolmLoop {
    LOOP*     loop = nullptr;                                  // null: no loop
    loop_type type = 0;

    VORNTolmLoop() = default;
    explicit VORNTolmLoop(LOOP* loop);
    bool operator==(VORNTolmLoop const& other) const = default;
};

// Gives a face one periphery with holes in it, or else each of its peripheries a face of its own.
//
// How the loops lie in each other says which of them are holes. Whether those that run the wrong way are reversed, or the
// face is turned and they stay, is up to the neighbours: beside them an edge runs the other way. A face that none of this
// makes sound stays as it was.
class VORN_TOLM_EXPORT VORNTolmFaceLoopRepair {
public:
    // New faces join the shell of the face; in a body of one face they stay free.
    VORNTolmFaceLoopRepair(FACE* face, bool multiFaceBody);

    bool                           FixLoops();                 // false: the loops could be neither arranged nor split
    VORNDynamicArray<FACE*> const& GetNewFaces() const { return newFaces_; }

private:
    using Flags = std::vector<bool>;                           // one for each loop
    struct Layout {
        Flags                           isWrong;
        std::vector<std::vector<LOOP*>> regions;               // in the order of their first loops
    };
    std::vector<Layout> layouts() const;                       // what the loops may mean, the likeliest first
    int  fitWithout(Flags const& reversed) const;              // how well the loops fit the neighbours once these are reversed
    void reverse(Flags const& wrong);                          // them, or the face and all others

    // False: that is not possible, and nothing has changed.
    bool setCorrectOrientationForSeparationLoop();             // a loop or two round a closed surface, the others holes
    bool setCorrectOrientationForAll(Layout const& layout);    // one region
    bool splitFaceForPeripheryLoops(Layout const& layout);     // the face keeps the first region

    FACE*                          face_;
    bool                           multiFaceBody_;
    VORNDynamicArray<VORNTolmLoop> loops_;
    VORNDynamicArray<FACE*>        newFaces_;
};

// The same for all faces of a body. Then those that look another way than the others are turned.
class VORN_TOLM_EXPORT VORNTolmBodyLoopRepair {
public:
    explicit VORNTolmBodyLoopRepair(BODY* body) : body_(body) {}

    bool FixLoops();                                           // true

    // A body for each face that was split off the only face of this one, at the same place and with the same attributes.
    VORNDynamicArray<Ko_BodyTag*> const& GetNewBodies() const { return newBodies_; }

private:
    void fixOnlyFace(FACE* face);

    BODY*                         body_;
    VORNDynamicArray<Ko_BodyTag*> newBodies_;
};

VORN_TOLM_EXPORT void minimizeReferals(Ko_BodyTag* body);      // every vertex records one edge a group
VORN_TOLM_EXPORT void loop_reverse(LOOP* loop);                // null: nothing
