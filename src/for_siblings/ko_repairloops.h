#pragma once

#include "for_siblings/ko_looprepairagent.h"
#include "for_siblings/ko_repairloopreversals.h"
#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class Ko_BodyTag;
class Ko_EdgeTag;
class Ko_FaceTag;
struct Ko_FaceRepairInput;

// Mends the faces of one body whose loops are misplaced or run the wrong way.
//
// Left alone are faces with more loops than the option for it allows, and those on a surface that has no region. Sound faces
// stay as they are, but for two: one that goes round its surface without a seam gets one, and one on a sphere is divided
// where it lies across the seam.
//
//     Ko_RepairLoops driver(body);
//     if (driver.preconditionsMet) {
//         Ko_FaceRepairInput input;
//         driver.classify(input);
//         driver.repair(input);
//     }
class VORN_TOLM_EXPORT Ko_RepairLoops {
public:
    explicit Ko_RepairLoops(Ko_BodyTag* body);                 // divides the spherical faces
    explicit Ko_RepairLoops(Ko_FaceTag* face);                 // for this one alone
    Ko_RepairLoops& operator=(Ko_RepairLoops&&) = delete;      // neither copied nor moved

    bool preconditionsMet = false;                             // false: don't go on

    bool                          classify(Ko_FaceRepairInput& input);     // into good, bad and unclassified ones. True
    VORNDynamicArray<Ko_FaceTag*> repair(Ko_FaceRepairInput& input);       // the bad ones; gives all faces of the input

private:
    VORNDynamicArray<Ko_FaceTag*> faces_;

    // The steps, the last one first: each hands on to the one before it.
    Ko_AddPropEdgeOnPeriodicFaces bands_{nullptr};
    Ko_RepairFaceSenseReversals   faceSenses_{&bands_};
    Ko_RepairLoopReversals        loopSenses_{&faceSenses_};
    Ko_SplitPeripheryLoops        peripheries_{&loopSenses_};
};

// Whether a body's coedges are sound enough for its loops to be classified.
class VORN_TOLM_EXPORT Ko_LoopClassifierPreConditions {
public:
    explicit Ko_LoopClassifierPreConditions(Ko_BodyTag* body) : body_(body) {}

    bool validCoedgeSequences() const;                         // each ends at the vertex at which the next one starts
    bool validCoedgeOrdering() const;                          // no edge has a bad ordering
    bool hasBadOrdering(Ko_EdgeTag* edge) const;               // forward and reversed coedges differ by more than one

private:
    Ko_BodyTag* body_;
};
