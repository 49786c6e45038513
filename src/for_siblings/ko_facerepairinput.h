#pragma once

#include "for_siblings/ko_faceregion.h"
#include "foundation/dynamic_array.h"
#include "foundation/export.h"
#include "foundation/hash_map.h"

class Ko_FaceTag;

// The faces of one body on their way through the loop repair: Ko_RepairLoops fills it, the agents move faces on.
struct VORN_TOLM_EXPORT Ko_FaceRepairInput {
    VORNDynamicArray<Ko_FaceTag*> goodFaces;
    VORNDynamicArray<Ko_FaceTag*> badFaces;                    // what the agents work on
    VORNDynamicArray<Ko_FaceTag*> unclassifiedFaces;           // their loops can't be sorted
    VORNHashMap<Ko_FaceTag*, Ko_FaceRegionHandle> faceRegions;     // of all these, and of faces split off them

    VORNDynamicArray<Ko_FaceTag*> getFaces() const;            // the three lists in this order; repeats stay
    Ko_FaceRegionHandle fetchRegion(Ko_FaceTag* face) const;   // raises "Unknown_Error" for a face without one

    // Puts each of these, by its region, among the good or the bad ones and nowhere else of the two. One pass over the
    // lists, so hand in all at once.
    void judge(VORNDynamicArray<Ko_FaceTag*> const& faces);
};
