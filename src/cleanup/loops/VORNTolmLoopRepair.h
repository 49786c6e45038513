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
// How the loops lie in each other says which of them are holes. A face that this doesn't make sound stays as it was.
class VORN_TOLM_EXPORT VORNTolmFaceLoopRepair {
public:
    // New faces join the shell of the face; in a body of one face they stay free.
    VORNTolmFaceLoopRepair(FACE* face, bool multiFaceBody);

    bool                           FixLoops();                 // false: the loops could be neither arranged nor split
    VORNDynamicArray<FACE*> const& GetNewFaces() const { return newFaces_; }

private:
    bool splitFaceForPeripheryLoops();                         // the face keeps the first region

    FACE*                          face_;
    bool                           multiFaceBody_;
    VORNDynamicArray<VORNTolmLoop> loops_;
    VORNDynamicArray<FACE*>        newFaces_;
};

// The same for all faces of a body, and all of them look the same way then.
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
