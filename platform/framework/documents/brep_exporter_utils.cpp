// Shells that hang on a body directly: their faces are counted and their geometry released.

#include <algorithm>
#include <vector>

#include "platform/framework/documents/brep_exporter.h"

namespace {

// The shells that hang on a body directly, as far as it names them.
std::vector<VORNIdentifier> sheet_shells(VORNBRepExporter& exporter, VORNIdentifier const& body) {
    // Stays 0 if the exporter gives no count, and the list is then empty.
    int count = 0;
    exporter.GetNumberOfShellsFromBody(body, count);
    // A negative count is taken as 0, since cast to size_t it would ask for an enormous vector.
    std::vector<VORNIdentifier> shells(static_cast<std::size_t>(std::max(count, 0)));
    for (int i = 0; i < count; ++i) exporter.GetShellFromBodyAt(body, i, shells[static_cast<std::size_t>(i)]);
    // Slots without a valid identifier drop out: of 3 shells with a bad second one, the callers
    // get 2, still in order.
    std::erase_if(shells, [](VORNIdentifier const& shell) { return !shell.IsValid(); });
    return shells;
}

// These go to ReleaseGeometryOfTopology as its second argument. Keep the numbers written out: 3 is
// skipped, and ReleaseFace would otherwise slide down to it.
enum ReleaseKind { ReleaseVertex = 0, ReleaseEdge = 1, ReleaseCoedge = 2, ReleaseFace = 4 };

// Looks up the edge and both its vertices before releasing anything, so no lookup runs on topology
// whose geometry has already gone.
void release_coedge(VORNBRepExporter& exporter, VORNIdentifier const& coedge) {
    VORNIdentifier edge, start, end;
    exporter.GetEdgeFromCoedge(coedge, edge);
    if (edge.IsValid()) exporter.GetEdgeStartVertex(edge, start);
    if (edge.IsValid()) exporter.GetEdgeEndVertex(edge, end);
    exporter.ReleaseGeometryOfTopology(coedge, ReleaseCoedge);
    if (edge.IsValid()) exporter.ReleaseGeometryOfTopology(edge, ReleaseEdge);
    if (start.IsValid()) exporter.ReleaseGeometryOfTopology(start, ReleaseVertex);
    // On a closed edge both ends are the same vertex, which the line above has already released.
    if (end.IsValid() && !(end == start)) exporter.ReleaseGeometryOfTopology(end, ReleaseVertex);
}

// The face goes last, because its loops and coedges are reached through it.
void release_face(VORNBRepExporter& exporter, VORNIdentifier const& face) {
    int loops = 0;
    exporter.GetNumberOfLoopsFromFace(face, loops);
    for (int i = 0; i < loops; ++i) {
        VORNIdentifier loop;
        int coedges = 0;
        exporter.GetLoopFromFaceAt(face, i, loop);
        // Without a valid loop, coedges stays 0 and the inner loop does nothing.
        if (loop.IsValid()) exporter.GetNumberOfCoedgesFromLoop(loop, coedges);
        for (int j = 0; j < coedges; ++j) {
            VORNIdentifier coedge;
            exporter.GetCoedgeFromLoopAt(loop, j, coedge);
            if (coedge.IsValid()) release_coedge(exporter, coedge);
        }
    }
    exporter.ReleaseGeometryOfTopology(face, ReleaseFace);
}

} // namespace

// Adds up the shells' own counts, so shells of 2 and 3 faces give 5; a null exporter gives 0.
int VORNBRepExporterUtils::GetNumberOfFacesIn2DShellsFromBody(VORNBRepExporter* exporter, VORNIdentifier const& body) {
    if (!exporter) return 0;
    int total = 0;
    for (VORNIdentifier const& shell : sheet_shells(*exporter, body)) {
        int faces = 0;
        exporter->GetNumberOfFacesFromShell(shell, faces);
        total += faces;
    }
    return total;
}

// The shells are all collected before the first release. The unnamed int has no effect here.
void VORNBRepExporterUtils::ReleaseGeometryOf2DShells(VORNBRepExporter* exporter, VORNIdentifier const& body, int) {
    if (!exporter) return;
    for (VORNIdentifier const& shell : sheet_shells(*exporter, body)) {
        int faces = 0;
        exporter->GetNumberOfFacesFromShell(shell, faces);
        for (int i = 0; i < faces; ++i) {
            VORNIdentifier face;
            exporter->GetFaceFromShellAt(shell, i, face);
            if (face.IsValid()) release_face(*exporter, face);
        }
    }
}
