/*
 * Walks a body's topology once and keeps the result in arrays, from which the getters then count
 * and index without touching the body. Filling sorts the edges first, because both vertex lists
 * are derived from the sorted edges, and sorts lumps and wires separately. Edges and wires go
 * through the same test for a point, so the two sortings agree on what a point is.
 */
#include "model/VORNKOBodyCache.h"

#include "foundation/array_algorithms.h"
#include "foundation/hash_list.h"
#include "model/ko_bodytag.h"
#include "model/ko_edgetag.h"
#include "model/ko_facetag.h"
#include "model/ko_lumptag.h"
#include "model/ko_shelltag.h"
#include "model/ko_vertextag.h"
#include "model/walks.h"
#include "platform/kernel/modelling/tracks.h"

namespace {

// Not one that a path leads to: an edge there may have shrunk to nothing.
bool isPoint(COEDGE const* coedge) {
    // A missing neighbour and a ring of one both count as unlinked.
    auto const isAlone = [coedge](COEDGE const* neighbour) { return !neighbour || neighbour == coedge; };
    EDGE const* const edge = coedge->edge();
    return isAlone(coedge->next()) && isAlone(coedge->previous()) && edge && !edge->geometry() &&
           detail::is_point(edge);
}

} // namespace

// One such coedge is enough, whatever else lies below the entity; without coedges the answer is
// false.
bool hasPoint(ENTITY* entity) {
    for (ENTITY const* const coedge : found(api_get_coedges, entity))
        if (isPoint(static_cast<COEDGE const*>(coedge))) return true;
    return false;
}

// Nearly every edge has a curve, which saves it the query.
bool isAcornBodyEdge(EDGE* edge) { return edge && !edge->geometry() && hasPoint(edge); }

// Vertices come in the order in which they are first met, start before end: edges A-B and B-C give
// A, B, C. A closed edge adds its vertex once, and missing vertices are left out.
VORNDynamicArray<Ko_VertexTag*> endsOf(VORNDynamicArray<Ko_EdgeTag*> const& edges) {
    VORNHashList<Ko_VertexTag*> met;
    VORNDynamicArray<Ko_VertexTag*> vertices;
    for (Ko_EdgeTag const* const edge : edges)
        for (Ko_VertexTag* const vertex : {edge->getStartVertex(), edge->getEndVertex()})
            if (vertex && met.Add(vertex)) vertices.add(vertex);
    return vertices;
}

// The wire test comes first, so an edge of a face is never taken for a point. Point edges skip the
// duplicate check of endsOf, which keeps one entry for each of them.
VORNKOBodyEdges::VORNKOBodyEdges(Ko_BodyTag const* body) {
    for (Ko_EdgeTag* const edge : listOf<Ko_EdgeTag>(found(api_get_edges, body->getDef()))) {
        if (!edge->isWire())
            ofFaces.add(edge);
        else if (!isAcornBodyEdge(edge->getDef()))
            ofWires.add(edge);
        else
            dotVertices.add(edge->getStartVertex());
    }
}

// A lump that fails either test is broken up into its shells, and those without a face are
// dropped: an open lump with one shell of faces and one without gives a single sheet.
VORNKOBodyContents::VORNKOBodyContents(Ko_BodyTag const* body) {
    for (Ko_LumpTag const* const view : body->getLumps()) {
        LUMP* const lump = view->getDef();
        if (is_closed_lump(lump) && is_3d_lump(lump))
            solids.add(lump);
        else
            for (Ko_ShellTag* const shell : view->getShells())
                if (shell->getDef()->face()) sheets.add(shell);
    }
    for (WIRE* const wire : found<WIRE>(body->getDef())) (hasPoint(wire) ? points : wires).add(wire);
}

// With null the record keeps what an earlier call put there.
void VORNKOBodyCache::Fill(Ko_BodyTag* body) {
    if (!body) return;
    lumps_ = body->getLumps();
    // This list alone is appended to rather than assigned, so without clearing it a second call
    // would keep the old shells in front of the new ones.
    shells_.clear();
    for (Ko_LumpTag const* const lump : lumps_)
        for (Ko_ShellTag* const shell : lump->getShells()) shells_.add(shell);
    faces_ = body->getFaces();
    edges_ = VORNKOBodyEdges(body);
    // Needs the edges sorted above. Each list is made unique by itself, so a vertex shared by a
    // face edge and a wire edge stands in both.
    vertices_ = endsOf(edges_.ofFaces);
    wireVertices_ = endsOf(edges_.ofWires);
    contents_ = VORNKOBodyContents(body);
    isClosedSolid_ = is_closed_solid_body(body->getDef());
}

int VORNKOBodyCache::getNumberOfFaces() const { return faces_.count(); }
int VORNKOBodyCache::getNumberOfTrimFaces() const { return 0; }
int VORNKOBodyCache::getNumberOfEdges() const { return edges_.ofFaces.count(); }
// Of three wire edges, one of them a point, this counts two, and the third shows up among the dot
// vertices.
int VORNKOBodyCache::getNumberOfWireEdges() const { return edges_.ofWires.count(); }
int VORNKOBodyCache::getNumberOfVertices() const { return vertices_.count(); }
int VORNKOBodyCache::getNumberOfDotVertices() const { return edges_.dotVertices.count(); }
int VORNKOBodyCache::getNumberOfWireVertices() const { return wireVertices_.count(); }
int VORNKOBodyCache::getNumberOfLumps() const { return lumps_.count(); }

Ko_FaceTag* VORNKOBodyCache::getFaceAt(int i) const { return elementAt(faces_, i); }
Ko_FaceTag* VORNKOBodyCache::getTrimFaceAt(int) const { return nullptr; }
Ko_EdgeTag* VORNKOBodyCache::getEdgeAt(int i) const { return elementAt(edges_.ofFaces, i); }
Ko_EdgeTag* VORNKOBodyCache::getWireEdgeAt(int i) const { return elementAt(edges_.ofWires, i); }
Ko_VertexTag* VORNKOBodyCache::getVertexAt(int i) const { return elementAt(vertices_, i); }
Ko_VertexTag* VORNKOBodyCache::getDotVertexAt(int i) const { return elementAt(edges_.dotVertices, i); }
Ko_VertexTag* VORNKOBodyCache::getWireVertexAt(int i) const { return elementAt(wireVertices_, i); }
Ko_LumpTag* VORNKOBodyCache::getLumpAt(int i) const { return elementAt(lumps_, i); }
