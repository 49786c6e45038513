// Curves of wire edges.

#include <memory>

#include "cleanup/body_cleanup.h"
#include "cleanup/spline_repairs.h"
#include "cleanup/tolerances/edge_repairs.h"
#include "cleanup/vertex_cleanup.h"
#include "foundation/kernel_check.h"
#include "geometry_import/curves/ko_crvapproxutil.h"
#include "model/groups.h"
#include "model/ko_bodytag.h"
#include "model/ko_edgetag.h"
#include "model/ko_vertextag.h"
#include "model/walks.h"
#include "platform/kernel/bspline/checks.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/checking.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

using Spline = std::unique_ptr<bs3_curve_def>;

// The trial curve takes over the spline it is built on, so it gets a copy and shape keeps its own.
// True means that the fault is there.
bool isFaulty(Spline const& shape, check_status fault) {
    intcurve const trial(bs3_curve_copy(shape.get()), 0.0);
    return Ko_CrvApproxUtil::CheckCurve(&trial, fault);
}

// The edge's part of its curve, without the fault. Null: the curve has none, or can't be mended.
//
// What lies beyond the edge often is all that's wrong. Only a fault within it needs a new fit.
Spline mended(EDGE const* edge, intcurve const& shape, check_status fault) {
    QEBinterval const range = detail::curve_range(edge);
    // The edge's range counts in the curve's own direction. The spline under a reversed curve runs
    // the other way with negated parameters, so an edge from 2 to 5 needs the spline's part from
    // -5 to -2.
    Spline part(bs3_curve_subset(shape.cur(), shape.reversed() ? -range : range, QEBresabs));
    if (!part) return nullptr;
    bs3_curve_determine_form(part.get());
    if (!isFaulty(part, fault)) return part;
    std::unique_ptr<curve> none;
    double const length = bs3_curve_length(part.get());
    for (int const steps : {20, 10}) {
        bs3_curve_def* fitted = part.get();
        if (!Ko_CrvApproxUtil::replaceCurve(fitted, none, steps)) continue;
        Spline made(fitted);
        // For a part 10 long, a fit of 5.1 or less is dropped and the next step count is tried.
        // Each try starts from the part again, not from the rejected fit.
        if (bs3_curve_length(made.get()) > 0.51 * length) return made; // the longer part is never the loop
    }
    return nullptr;
}

// False: there is a fault, and it stays.
bool mend(EDGE* edge, check_status fault) {
    intcurve const* const shape = ko_spline_of(edge);
    if (!shape || !Ko_CrvApproxUtil::CheckCurve(shape, fault)) return true;
    bool isMended = false;
    ko_contain([&] {
        Spline made = mended(edge, *shape, fault);
        if (!made) return;
        all_or_nothing([&] { ko_set_plain_curve(edge, made.release(), QEBresfit); });
        isMended = true;
    });
    return isMended;
}

// Goes on past an edge that can't be mended, so that one failure doesn't keep the others from
// their turn.
void mendWires(Ko_BodyTag const* body, check_status fault) {
    if (!body) return;
    for (Ko_EdgeTag* const edge : body->getWireEdges()) mend(edge->getDef(), fault);
}

} // namespace

bool Ko_PostProcessUtil::fixfreeCurveIrregularity() {
    if (!body_) return true;
    // The first edge that keeps its fault ends the loop: those before it stay mended, those after
    // it aren't looked at.
    for (Ko_EdgeTag* const edge : body_->getWireEdges())
        if (!mend(edge->getDef(), check_irregular)) return false;
    return true;
}

bool Ko_PostProcessUtil::fixLeftOverCurveIrreg() {
    mendWires(body_, check_irregular);
    return true;
}

bool Ko_PostProcessUtil::fixLeftOverCurveSelfInt() {
    mendWires(body_, check_self_intersecting);
    return true;
}

bool Ko_PostProcessUtil::fixLeftOverCurveSelfIntTrim() {
    if (!body_) return true;
    bool isChanged = false;
    for (Ko_EdgeTag* const tag : body_->getEdges()) {
        EDGE* const edge = tag->getDef();
        COEDGE* const side = edge->coedge();
        if (side && side->partner()) return false;
        intcurve const* const shape = ko_spline_of(edge);
        if (!shape || !Ko_CrvApproxUtil::CheckCurve(shape, check_self_intersecting)) continue;
        // Without a pcurve the face is left to the standard repair.
        if (side && side->geometry()) {
            // An edge that can't be mended doesn't by itself ask for the standard repair below.
            if (!mend(edge, check_self_intersecting)) continue;
            error_trap([&] { ko_renew_pcurve(side); });
        }
        // Also reached by an edge without a coedge or a pcurve. Its curve is still the old one,
        // but it asks for the standard repair all the same.
        isChanged = true;
    }
    if (isChanged) body_->doStandardRepair();
    return true;
}

namespace {

bool isFaulty(BODY* body) {
    // A check that itself fails counts as no problem found, so the body then stays in one piece.
    ENTITY_LIST problems;
    return api_check_entity(body, problems).ok() && problems.count() > 0;
}

COEDGE* coedgeLike(COEDGE const* other) {
    if (is_TCOEDGE(other)) return new TCOEDGE;
    return new COEDGE;
}

void makeVerticesTolerant(BODY* body) {
    for (Ko_VertexTag* const end : Ko_BodyTag::of(body)->getWireVertices()) end->setTolerance(true);
}

// The edge once more, in a wire body of its own. Null: it can't be copied.
BODY* alone(EDGE* edge, BODY* whole) {
    ENTITY* copy = nullptr;
    if (!copy_single_entity(edge, copy).ok() || !copy) return nullptr;
    auto* own = static_cast<EDGE*>(copy);
    if (COEDGE const* const side = edge->coedge(); side && !own->coedge())
        detail::join_edge(coedgeLike(side), own, side->sense());
    BODY* made = nullptr;
    if (!api_make_ewire(1, &own, made).ok()) {
        own->lose();
        return nullptr;
    }
    // The copied geometry is in the old body's own coordinates. Without the same transform the
    // piece would stand in another place. It gets a TRANSFORM of its own, not a share in the old
    // one.
    if (whole->transform()) made->set_transform(new TRANSFORM(whole->transform()->value()));
    split_attrib(whole, made);
    joinGroupsOf(edge, own);
    joinGroupsOf(edge->start(), own->start());
    // A closed edge has one vertex for both ends, which has joined its groups already.
    if (own->end() != own->start()) joinGroupsOf(edge->end(), own->end());
    makeVerticesTolerant(made);
    return made;
}

// With the shell and the lump that held nothing else.
void removeEmptied(WIRE* wire) {
    // The owners are read before the wire goes, then tested from the inside out: the lump can only
    // be empty once the shell has been dealt with.
    SHELL* const shell = wire->shell();
    LUMP* const lump = shell ? shell->lump() : nullptr;
    wire->lose();
    if (shell && !shell->face() && !shell->wire()) shell->lose();
    if (lump && !lump->shell()) lump->lose();
}

// What can't stand alone stays in the old body, which then is the last piece.
ENTITY_LIST explode(BODY* body) {
    ENTITY_LIST pieces, copied;
    ENTITY_LIST const wires = found(api_get_wires, body);
    int count = 0;
    for (ENTITY* const wire : wires)
        for (EDGE* const edge : found<EDGE>(wire)) {
            ++count;
            BODY* const piece = alone(edge, body);
            if (!piece) continue;
            pieces.add(piece);
            copied.add(edge);
        }
    if (pieces.count() == 0) return pieces;
    // With 3 edges and 3 copies the old body is deleted whole. With 2 copies only those two
    // originals leave it, and it follows them in the list as the third piece.
    if (copied.count() == count) {
        check_outcome(api_del_entity(body));
        return pieces;
    }
    for (ENTITY* const edge : copied) check_outcome(api_del_entity(edge));
    for (ENTITY* const wire : wires)
        if (found(api_get_edges, wire).count() == 0) removeEmptied(static_cast<WIRE*>(wire));
    makeVerticesTolerant(body);
    pieces.add(body);
    return pieces;
}

} // namespace

bool Ko_PostProcessUtil::ExplodeFaultyWireBody(ENTITY_LIST& bodies) {
    if (!body_) return false;
    BODY* const body = body_->getDef();
    ENTITY_LIST pieces;
    // The list is assigned only when explode has returned. An error on the way leaves it empty,
    // and the body itself is handed on below, as one without faults is.
    if (is_wire_body(body) && isFaulty(body)) error_trap([&] { all_or_nothing([&] { pieces = explode(body); }); });
    if (pieces.count() == 0 && (body->lump() || body->wire())) pieces.add(body);
    bodies.add(pieces);
    return true;
}
