/*
 * Walks a loop's ring of coedges from its start and tells whether the loop is the outer one or has
 * shrunk to a point. getVertex builds on isDegenerate, which accepts a point edge outright and a
 * tiny curve only where startsAtApex agrees.
 */
#include "model/ko_looptag.h"

#include "model/ko_coedgetag.h"
#include "model/ko_facetag.h"
#include "model/ko_vertextag.h"
#include "model/walks.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/tracks.h"

namespace {

bool startsAtApex(COEDGE const* coedge, SURFACE const* surface) {
    VERTEX const* const vertex = coedge->start();
    if (!vertex || !vertex->geometry() || !surface || !is_cone(surface->equation())) return false;
    QEBposition const apex = static_cast<cone const*>(surface->equation())->apex();
    // If QEBresabs is 1e-6, a vertex 5e-6 from the apex still counts and one 2e-5 away does not.
    return vertex->geometry()->coords().distance_to_point(apex) < 10.0 * QEBresabs;
}

} // namespace

Ko_FaceTag* Ko_LoopTag::getFace() const { return Ko_FaceTag::of(getDef()->face()); }
int Ko_LoopTag::getNumberOfCoedges() const { return countOf(linked(getDef()->start())); }
Ko_CoedgeTag* Ko_LoopTag::getCoedgeAt(int i) const { return elementAt<Ko_CoedgeTag>(linked(getDef()->start()), i); }

VORNDynamicArray<Ko_CoedgeTag*> Ko_LoopTag::getCoedges() const {
    return listOf<Ko_CoedgeTag>(linked(getDef()->start()));
}

bool Ko_LoopTag::isOuterLoop() const {
    FACE const* const face = getDef()->face();
    if (!face) return false;
    if (face->loop() && !face->loop()->next()) return true; // classifying a loop is dear
    loop_type type = 0;
    int external = 0;
    api_loop_type(getDef(), type);
    // Any other type leaves external at 0, so the loop counts as not outer.
    if (type == 1) api_loop_external(getDef(), external); // a periphery
    return external == 1;
}

bool Ko_LoopTag::isDegenerate() const {
    COEDGE const* const coedge = getDef()->start();
    // A coedge that is its own next is the whole ring. Passing this test also means that start()
    // exists, which getVertex relies on.
    if (!coedge || coedge->next() != coedge || !coedge->edge()) return false;
    if (detail::is_point(coedge->edge())) return true;
    // An imported cone may close over its apex with a tiny curve. A partner makes that curve a real border.
    FACE const* const face = getDef()->face();
    return !coedge->partner() && face && startsAtApex(coedge, face->geometry());
}

Ko_VertexTag* Ko_LoopTag::getVertex() const {
    return isDegenerate() ? Ko_VertexTag::of(getDef()->start()->start()) : nullptr;
}

void Ko_LoopTag::reverse() { getDef()->reverse(); }
