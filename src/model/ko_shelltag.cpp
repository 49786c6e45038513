/*
 * Answers questions about a shell from the kernel entity behind the cast pointer. Counting and
 * indexing look for the shell's record in shellCacheMap first and walk the chain of faces only
 * when there is none.
 */
#include "model/ko_shelltag.h"

#include "model/VORNKOShellCache.h"
#include "model/ko_doctag.h"
#include "model/ko_edgetag.h"
#include "model/ko_facetag.h"
#include "model/ko_lumptag.h"
#include "model/walks.h"
#include "platform/kernel/modelling/queries.h"

Ko_LumpTag* Ko_ShellTag::getLump() const { return Ko_LumpTag::of(getDef()->lump()); }
Ko_ShellTag* Ko_ShellTag::getNext() const { return of(getDef()->next()); }
Ko_FaceTag* Ko_ShellTag::getFace() const { return Ko_FaceTag::of(getDef()->face()); }

int Ko_ShellTag::getNumberOfFaces() const {
    if (auto const record = Ko_DocumentTag::shellCacheMap.find(this)) return record->getNumberOfFaces();
    return countOf(linked(getDef()->face()));
}

Ko_FaceTag* Ko_ShellTag::getFaceAt(int i) const {
    if (auto const record = Ko_DocumentTag::shellCacheMap.find(this)) return record->getFaceAt(i);
    // Index i counts from getFace() along the same chain that getNumberOfFaces counts.
    return elementAt<Ko_FaceTag>(linked(getDef()->face()), i);
}

VORNDynamicArray<Ko_EdgeTag*> Ko_ShellTag::getEdges() const {
    return listOf<Ko_EdgeTag>(found(api_get_edges, getDef()), std::not_fn(&Ko_EdgeTag::isWire));
}
