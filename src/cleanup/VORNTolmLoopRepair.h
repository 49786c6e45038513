#pragma once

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

// Gives a face one periphery with holes in it, or else each of its loops a face of its own.
class VORN_TOLM_EXPORT VORNTolmFaceLoopRepair {
public:
    // New faces join the shell of the face; in a body of one face they stay free.
    VORNTolmFaceLoopRepair(FACE* face, bool multiFaceBody);

    bool                           FixLoops();                 // false: the loops could be neither arranged nor split
    VORNDynamicArray<FACE*> const& GetNewFaces() const { return newFaces_; }

    // Its steps; false: not possible for this face.
    bool setCorrectOrientationForSeparationLoop();
    bool setCorrectOrientationForAll();
    bool splitFaceForPeripheryLoops();

private:
    FACE*                          face_;
    bool                           multiFaceBody_;
    VORNDynamicArray<VORNTolmLoop> loops_;
    VORNDynamicArray<FACE*>        newFaces_;
    VORNTolmLoop                   periphery_;                 // empty until one is chosen
    VORNTolmLoop                   separation_;                // the first that goes round a closed surface, if any
    int                            holeCount_ = 0;             // follows each reversal
};

// The same for all faces of a body. Simpler than Ko_RepairLoops, and meant for bodies of one face above all.
class VORN_TOLM_EXPORT VORNTolmBodyLoopRepair {
public:
    explicit VORNTolmBodyLoopRepair(BODY* body) : body_(body) {}

    bool FixLoops();                                           // true

    // A body for each face that was split off the only face of this one.
    VORNDynamicArray<Ko_BodyTag*> const& GetNewBodies() const { return newBodies_; }

private:
    BODY*                         body_;
    bool                          multiFaceBody_ = false;
    VORNDynamicArray<Ko_BodyTag*> newBodies_;
};

VORN_TOLM_EXPORT void minimizeReferals(Ko_BodyTag* body);      // every vertex records one edge a group
VORN_TOLM_EXPORT void loop_reverse(LOOP* loop);                // null: nothing
