#include "geometry_import/curves/ko_edgesplits.h"

#include <cmath>
#include <memory>
#include <vector>

#include "foundation/conversions.h"
#include "foundation/kernel_check.h"
#include "foundation/options.h"
#include "geometry_import/curves/curve_making.h"
#include "model/ko_edgetag.h"
#include "model/walks.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

bool isPolyline(EDGE const* edge) { return bs3_curve_degree(splineOf(detail::curve_of(edge))) == 1; }

spline const* skinOf(FACE const* face) {
    surface const* const shape = detail::surface_of(face);
    if (!is_spline(shape)) return nullptr;
    auto const* const net = static_cast<spline const*>(shape);
    return !net->undefined() && net->def().type() == skin_spl_sur::id() ? net : nullptr;
}

} // namespace

void ko_body_split_periodic_edges(BODY* body) {
    ENTITY_LIST edges = found(api_get_edges, body);
    for (ENTITY* const entry : edges) {
        auto* const edge = static_cast<EDGE*>(entry);
        bool const closed = edge->start() && edge->start() == edge->end();
        if (!closed || !detail::curve_of(edge) || Ko_EdgeTag::of(edge)->isWire()) continue;
        api_block([&] {
            double const middle = edge->param_range().mid_pt();
            sg_split_edge_at_vertex(edge, detail::vertex_for(edge, middle), middle);
        });
    }

    // A half on a curve that still closes would read as the other half.
    bool const all = optionValue(Ko_OptionDoc::TrimAllEdgesAfterSplit);
    api_get_edges(body, edges); // adds the new ones
    for (ENTITY* const entry : edges) {
        auto* const edge = static_cast<EDGE*>(entry);
        curve const* const shape = detail::curve_of(edge);
        if (shape && (all || shape->closed() || shape->periodic())) api_block([&] { trim_edge_geom(edge); });
    }
}

void ko_body_split_discontinuous_edges(BODY* body) {
    for (EDGE* const edge : found<EDGE>(body)) {
        ENTITY_LIST pieces;
        if (isPolyline(edge)) api_block([&] { api_split_edge_at_disc(edge, pieces, 1); });
    }
}

void ko_wires_split_at_c2_discontinuous_edges(BODY* body) {
    for (EDGE* const edge : found<EDGE>(body)) {
        if (!detail::curve_of(edge) || !Ko_EdgeTag::of(edge)->isWire()) continue;
        int breaks = 0;
        detail::curve_of(edge)->discontinuities(breaks, 2);
        ENTITY_LIST pieces;
        if (breaks) ko_split_at_disc(edge, 2, pieces);
    }
}

bool ko_split_at_disc(EDGE* edge, int order, ENTITY_LIST& newEdges) {
    if (!edge) return false;
    TolmOptions const options;
    return api_block([&] { check_outcome(api_split_edge_at_disc(edge, newEdges, order, &options)); },
                     block_kind::logged)
        .ok();
}

void ko_body_split_skin_surfaces(BODY* body) {
    int const atBothEnds = 3;
    for (FACE* const face : found<FACE>(body)) {
        spline const* const skin = skinOf(face);
        if (!skin) continue;
        // Half way between the poles, whatever the surface's parameters are.
        if (bs3_surface_poles_u(skin->sur()) == atBothEnds)
            api_split_face(face, 1, 0, skin->param_range_u().mid_pt());
        else if (bs3_surface_poles_v(skin->sur()) == atBothEnds)
            api_split_face(face, 0, 0, skin->param_range_v().mid_pt());
    }
}

namespace {

// A spline ends with its part of the edge already.
void limitCurve(EDGE* edge) {
    curve const& shape = *edge->geometry()->equation();
    if (is_intcurve(&shape)) {
        if (shape.param_range() == detail::curve_range(edge)) return;
        ko_report_assertion("ko_edgeutl", 448); // the longer curve still serves
    }
    trim_edge_geom(edge);
}

// A cut close beside an inner knot would leave a span too short to work with, so it goes through the knot.
double movedOntoKnot(pcurve const& trace, double t) {
    double const sign = trace.reversed() ? -1.0 : 1.0;
    auto const& knots = trace.cur()->get_cur()->runs;
    for (std::size_t i = 1; i + 1 < knots.size(); ++i) {
        double const knot = knots[i].knot, span = knots[i + 1].knot - knot;
        if (std::fabs(sign * t - knot) < QEBresfit * span) return sign * knot;
    }
    return t;
}

// Parts a trace at the vertex, between a coedge and its new companion; they follow each other as first and second.
// False: it does not run past the cut.
bool cutTrace(pcurve behind, COEDGE* first, COEDGE* second, QEBposition const& point) {
    if (!behind.cur()) {
        ko_report_assertion("ko_edgeutl", 599);
        return false;
    }
    double const start = first->param_range().low(), t = first->param_range().high();
    delete behind.split(start); // a periodic one opens there

    QEBpar_pos const uv = behind.eval_position(point, t, 0);
    double const cut = movedOntoKnot(behind, behind.param(uv));
    Gk_Domain const range = Ko_Domain(behind.param_range());
    if (!range.isInside(cut) || !range.isInside(t)) return false;
    std::unique_ptr<pcurve> const before(behind.split(cut, uv));
    if (!before) return false;

    // The trace may run a little ahead of the edge, or behind it. From now on both meet the vertex at the same
    // parameter.
    before->reparam(range.low(), t);
    behind.reparam(t, range.high());
    first->geometry()->set_def(*before);
    second->geometry()->set_def(behind);
    return true;
}

// The trace that a coedge had before it was parted, unless the edge's curve carried it.
void shareTrace(pcurve const& whole, COEDGE* coedge, COEDGE* added, QEBposition const& point) {
    PCURVE* const trace = coedge->geometry();
    if (!trace || trace->index() != 0) return;
    bool const forward = coedge->sense() == 0;
    if (cutTrace(whole, forward ? coedge : added, forward ? added : coedge, point)) return;
    trace->set_def(whole);
    added->set_geometry(nullptr);
}

} // namespace

EDGE* ko_split_edge_at_vert_par(EDGE* edge, VERTEX* vertex, double t) {
    if (!edge || !vertex || !vertex->geometry()) return nullptr;
    QEBinterval const range = edge->param_range();
    for (double const end : {range.low(), range.high()})
        if (Gk_Func::equal(end, t, QEBresabs)) return nullptr;

    EDGE* piece = nullptr;
    all_or_nothing([&] {
        Gk_ErrMgr::checkAbort();
        std::vector<COEDGE*> const sides = detail::ring(edge);
        std::vector<pcurve> traces;
        for (COEDGE const* const side : sides)
            traces.push_back(side->geometry() ? side->geometry()->equation() : pcurve());
        ENTITY_LIST added;
        piece = sg_split_edge_at_vertex(edge, vertex, t, added);
        for (EDGE* const part : {edge, piece}) limitCurve(part);
        for (std::size_t i = 0; i < sides.size(); ++i)
            shareTrace(traces[i], sides[i], static_cast<COEDGE*>(added[static_cast<int>(i)]),
                       vertex->geometry()->coords());
    });
    return piece;
}
