#pragma once

#include <vector>

#include "platform/framework/documents/brep_exporter.h"

class ENTITY;

// Topology as it arrives on the other side: lists of identifiers, gathered as importers gather them.

// As the library's own exporter names its entities.
inline VORNIdentifier idOf(ENTITY* entity) { return {entity, "", nullptr, "", {}}; }

// The parts of an owner: first asked how many, then one by one. Without an answer there are none.
//
//     for (VORNIdentifier const& loop : parts(exporter, face, &VORNBRepExporter::GetNumberOfLoopsFromFace,
//                                             &VORNBRepExporter::GetLoopFromFaceAt))
template <class Index>
std::vector<VORNIdentifier> parts(VORNBRepExporter& exporter, VORNIdentifier const& owner,
                                  QEBIResult (VORNBRepExporter::*count)(VORNIdentifier const&, int&),
                                  QEBIResult (VORNBRepExporter::*at)(VORNIdentifier const&, Index, VORNIdentifier&)) {
    int n = 0;
    (exporter.*count)(owner, n);
    std::vector<VORNIdentifier> found(static_cast<std::size_t>(n));
    for (int i = 0; i < n; ++i) (exporter.*at)(owner, i, found[static_cast<std::size_t>(i)]);
    return found;
}
