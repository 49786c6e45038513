/*
 * Hands either the whole body or the faces around vertices with a single edge to the kernel's
 * clean-up. Both ways lead through unmark, and the marks must be gone before api_clean_entity
 * runs.
 */
#include "cleanup/scribe_edges.h"

#include "model/ko_bodytag.h"
#include "model/ko_edgetag.h"
#include "model/ko_facetag.h"
#include "model/ko_vertextag.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/modelling/cleaning.h"

namespace {

void unmark(VORNDynamicArray<Ko_EdgeTag*> const& edges) {
    ENTITY_LIST marked;
    for (Ko_EdgeTag* const edge : edges) marked.add(edge->getDef());
    api_remove_no_merge_attrib(marked);
}

} // namespace

void Ko_ScribeRem::removeScribes(bool wholeBody) {
    if (!body_) return;
    if (wholeBody) return cleanBody();
    VORNDynamicArray<Ko_VertexTag*> ends;
    for (Ko_VertexTag* const vertex : body_->getVertices())
        if (countEdges(vertex) == 1) ends.add(vertex);
    cleanFaces(ends);
}

void Ko_ScribeRem::cleanBody() {
    unmark(body_->getEdges());
    api_clean_entity(body_->getDef());
}

void Ko_ScribeRem::cleanFaces(VORNDynamicArray<Ko_VertexTag*> vertices) {
    // Neighbouring vertices can share faces. The list holds such a face once, so it is cleaned
    // once.
    ENTITY_LIST faces;
    for (Ko_VertexTag* const vertex : vertices)
        for (Ko_FaceTag* const face : vertex->getFaces()) faces.add(face->getDef());
    // Two passes: the edges of all these faces are read and unmarked before the first clean-up
    // changes the topology.
    for (ENTITY* const face : faces) unmark(Ko_FaceTag::of(static_cast<FACE*>(face))->getEdges());
    for (ENTITY* const face : faces) api_clean_entity(face);
}

int Ko_ScribeRem::countEdges(Ko_VertexTag* vertex) const { return vertex->getNumberOfEdges(); }
