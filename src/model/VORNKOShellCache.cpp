/*
 * Lists a shell's faces by following the links from its first face, and answers counts and indexed
 * reads from that array.
 */
#include "model/VORNKOShellCache.h"

#include "foundation/array_algorithms.h"
#include "model/ko_facetag.h"
#include "model/ko_shelltag.h"
#include "model/walks.h"
#include "platform/kernel/entities/solid.h"

// A null shell leaves an earlier list in place.
void VORNKOShellCache::Fill(Ko_ShellTag* shell) {
    if (shell) faces_ = listOf<Ko_FaceTag>(linked(shell->getDef()->face()));
}

int VORNKOShellCache::getNumberOfFaces() const { return faces_.count(); }

Ko_FaceTag* VORNKOShellCache::getFaceAt(int i) const { return elementAt(faces_, i); }
