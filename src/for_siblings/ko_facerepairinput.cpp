/*
 * Keeps the faces of a body in lists by the state of their loops. judge asks each face's region
 * whether it is bad and moves the face to the matching list, so faceRegions must be filled before.
 */
#include "for_siblings/ko_facerepairinput.h"

#include <unordered_set>

#include "platform/framework/base/errors.h"

VORNDynamicArray<Ko_FaceTag*> Ko_FaceRepairInput::getFaces() const {
    VORNDynamicArray<Ko_FaceTag*> faces = goodFaces;
    for (auto const* const list : {&badFaces, &unclassifiedFaces})
        for (Ko_FaceTag* const face : *list) faces.add(face);
    return faces;
}

Ko_FaceRegionHandle Ko_FaceRepairInput::fetchRegion(Ko_FaceTag* face) const {
    Ko_FaceRegionHandle region;
    if (!faceRegions.Get(face, region)) Gk_ErrMgr::raise(Gk_Exception("Unknown_Error"));
    return region;
}

void Ko_FaceRepairInput::judge(VORNDynamicArray<Ko_FaceTag*> const& faces) {
    std::unordered_set<Ko_FaceTag*> judged(faces.begin(), faces.end());
    if (judged.empty()) return;
    for (auto* const list : {&goodFaces, &badFaces}) {
        VORNDynamicArray<Ko_FaceTag*> others;
        for (Ko_FaceTag* const face : *list)
            if (!judged.contains(face)) others.add(face);
        *list = others;
    }
    // erase gives 1 only the first time, so a face handed in twice, as {f, f}, is added once.
    for (Ko_FaceTag* const face : faces)
        if (judged.erase(face)) (fetchRegion(face)->isBadFace() ? badFaces : goodFaces).add(face);
}
