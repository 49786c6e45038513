// An edge is split at a vertex that lies on it.

#include "body_export/preparation/ko_edgesplits.h"

#include <cmath>
#include <memory>
#include <vector>

#include "foundation/conversions.h"
#include "foundation/kernel_check.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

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
