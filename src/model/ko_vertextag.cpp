#include "model/ko_vertextag.h"

#include "foundation/conversions.h"
#include "model/ko_coedgetag.h"
#include "model/ko_edgetag.h"
#include "model/ko_facetag.h"
#include "model/walks.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/modelling/links.h"

namespace {

// What the vertex's coedges lead to, each once, as a walk round the vertex meets them: an import orders what it builds
// by that, so the same model must always give the same order.
template <class View>
VORNDynamicArray<View*> reachedFrom(Ko_VertexTag const& vertex, View* (Ko_CoedgeTag::*lead)() const) {
    ENTITY_LIST reached;
    for (COEDGE* const coedge : detail::around(vertex.getDef()))
        if (View* const view = (Ko_CoedgeTag::of(coedge)->*lead)()) reached.add(view->getDef());
    return listOf<View>(reached);
}

} // namespace

VORNPoint3D Ko_VertexTag::getPoint() const {
    APOINT const* const point = getDef()->geometry();
    return point ? Ko_Pt3(point->coords()) : Ko_Pt3();
}

int Ko_VertexTag::getNumberOfEdges() const { return getEdges().count(); }

VORNDynamicArray<Ko_EdgeTag*> Ko_VertexTag::getEdges() const { return reachedFrom(*this, &Ko_CoedgeTag::getEdge); }
VORNDynamicArray<Ko_FaceTag*> Ko_VertexTag::getFaces() const { return reachedFrom(*this, &Ko_CoedgeTag::getFace); }

void Ko_VertexTag::minimizeReferals() { detail::settle(getDef()); }
