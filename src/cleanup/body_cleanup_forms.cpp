// Splines are marked open, closed or periodic, as their ends and seams are.

#include <algorithm>
#include <memory>
#include <unordered_set>

#include "cleanup/body_cleanup.h"
#include "cleanup/spline_repairs.h"
#include "model/ko_bodytag.h"
#include "model/ko_edgetag.h"
#include "model/ko_facetag.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/numbers.h"

// Whether a B-spline is open, closed or periodic follows from its shape. Sources say it too, and not always right: a
// tube marked open gets no face round its seam, and a gap that counts as closed lets edges jump.

namespace {

// Curves

// Not just equal tangents: a curve that comes in fast and leaves slowly has no smooth parametrisation there.
bool runsOnSmoothly(bs3_curve_def const* shape) {
    QEBinterval const range = bs3_curve_range(shape);
    QEBposition point;
    QEBvector first, last;
    bs3_curve_evaluate(range.low(), shape, point, &first, 1, 1);
    bs3_curve_evaluate(range.high(), shape, point, &last, 1, -1);
    auto const direction = [](QEBvector const& way) {
        return way.len() < Gk_Def::FuzzReal ? QEBvector() : way * (1.0 / way.len());
    };
    return (direction(first) - direction(last)).len() <= Gk_Def::FuzzReal &&
           std::abs(first.len() - last.len()) <= QEBresabs;
}

// A periodic curve remains so while its ends meet: a corner there does no harm, and edges may run on across it.
int formOf(bs3_curve_def const* shape) {
    QEBinterval const range = bs3_curve_range(shape);
    QEBposition const first = bs3_curve_position(range.low(), shape), last = bs3_curve_position(range.high(), shape);
    if (first.distance_to_point(last) >= QEBresabs) return bs_open;
    return bs3_curve_periodic(shape) || runsOnSmoothly(shape) ? bs_periodic : bs_closed;
}

// Beyond the ends of a curve or surface only a closed one leads back to its other side.
bool reachesBeyond(QEBinterval const& whole, QEBinterval const& covered, double share) {
    double const slack = share * whole.length();
    return covered.low() < whole.low() - slack || covered.high() > whole.high() + slack;
}

bool runsAcrossTheSeam(EDGE const* edge, intcurve const& shape) {
    QEBinterval const range = detail::curve_range(edge);
    return reachesBeyond(bs3_curve_range(shape.cur()), shape.reversed() ? -range : range, 1e-6);
}

} // namespace

void Ko_PostProcessUtil::fixCurveForms() {
    if (!body_) return;
    VORNDynamicArray<Ko_EdgeTag*> const edges = body_->getEdges();
    // Edges may share a curve. One that runs across its seam would lose its way if that opened.
    std::unordered_set<CURVE const*> crossed;
    for (Ko_EdgeTag* const edge : edges)
        if (intcurve const* const shape = ko_spline_of(edge->getDef());
            shape && runsAcrossTheSeam(edge->getDef(), *shape))
            crossed.insert(edge->getDef()->geometry());
    for (Ko_EdgeTag* const edge : edges) {
        intcurve const* const shape = ko_spline_of(edge->getDef());
        if (!shape) continue;
        CURVE* const curve = edge->getDef()->geometry();
        int const form = formOf(shape->cur());
        if (form == shape->cur()->get_cur()->form || (form == bs_open && crossed.contains(curve))) continue;
        std::unique_ptr<bs3_curve_def> marked(bs3_curve_copy(shape->cur()));
        marked->get_cur()->form = form;
        static_cast<intcurve*>(curve->change_equation())->set_cur(marked.release(), shape->fitol());
    }
}

namespace {

// Its vertex, or where the curve starts when that lies too far off to be meant.
QEBposition meetingPoint(EDGE const* edge, QEBposition const& first, double widest) {
    APOINT const* const point = edge->start()->geometry();
    return point && point->coords().distance_to_point(first) < widest ? point->coords() : first;
}

// True when that moved an end.
bool closeGap(EDGE* edge) {
    intcurve const* const shape = ko_spline_of(edge);
    if (!shape || !edge->start() || edge->start() != edge->end() || shape->closed()) return false;
    QEBinterval const whole = bs3_curve_range(shape->cur()), range = detail::curve_range(edge);
    if (range.length() < (1.0 - 1e-6) * whole.length()) return false; // its ends are not those of the curve

    bs_curve_data const& row = *shape->cur()->get_cur();
    int const last = row.count() - 1;
    double const widest = std::min(Gk_Def::FuzzSnap, 0.01 * bs3_curve_length(shape->cur()));
    if (row.point(0).distance_to_point(row.point(last)) >= widest) return false;

    QEBposition const point = meetingPoint(edge, row.point(0), widest);
    bool const isMoved =
        std::max(point.distance_to_point(row.point(0)), point.distance_to_point(row.point(last))) > QEBresabs;
    std::unique_ptr<bs3_curve_def> closed(bs3_curve_copy(shape->cur()));
    for (int const end : {0, last}) bs3_curve_set_ctrlpt(closed.get(), end, point, row.weight(end));
    closed->get_cur()->form = formOf(closed.get());
    static_cast<intcurve*>(edge->geometry()->change_equation())->set_cur(closed.release(), shape->fitol());
    return isMoved;
}

} // namespace

void Ko_PostProcessUtil::MakeCurvesClosed() {
    if (!body_) return;
    for (Ko_EdgeTag* const edge : body_->getEdges())
        if (closeGap(edge->getDef())) ko_follow_curve(edge->getDef());
}

namespace {

// Surfaces

spline const* exactSplineOf(FACE const* face) {
    spline const* const found = ko_spline_of(face);
    bool const isExact = found && found->def().type() == exact_spl_sur::id();
    return isExact && found->sur() && found->sur()->get_sur() ? found : nullptr;
}

bool runsAcrossTheSeam(FACE const* face, spline const& shape) {
    if (!shape.closed_u() && !shape.closed_v()) return false;
    QEBpar_box const whole = bs3_surface_range(shape.sur());
    double const fitted = 1e-2; // traces end a little beside the seam, the more so on small faces
    for (LOOP* const loop : detail::chain(face->loop()))
        for (COEDGE* const coedge : detail::ring(loop)) {
            QEBpar_box covered;
            if (get_coedge_uv_box(coedge, covered, 0.0) && (reachesBeyond(whole.u_range(), covered.u_range(), fitted) ||
                                                            reachesBeyond(whole.v_range(), covered.v_range(), fitted)))
                return true;
        }
    return false;
}

// Null: the forms that are there fit.
std::unique_ptr<bs3_surf_def> markedAnew(spline const& shape, bool isCrossed) {
    std::unique_ptr<bs3_surf_def> marked(bs3_surface_copy(shape.sur()));
    bs3_surface_determine_form_u(marked.get());
    bs3_surface_determine_form_v(marked.get());
    bs_surface_data const& before = *shape.sur()->get_sur();
    bs_surface_data& after = *marked->get_sur();
    for (auto const form : {&bs_surface_data::form_u, &bs_surface_data::form_v})
        if (after.*form == bs_open ? isCrossed : before.*form == bs_periodic) after.*form = before.*form;
    bool const fits = after.form_u == before.form_u && after.form_v == before.form_v;
    return fits ? nullptr : std::move(marked);
}

} // namespace

void Ko_PostProcessUtil::fixSurfaceForms() {
    if (!body_) return;
    VORNDynamicArray<Ko_FaceTag*> const faces = body_->getFaces();
    std::unordered_set<SURFACE const*> crossed; // faces may share a surface, too
    for (Ko_FaceTag* const face : faces)
        if (spline const* const shape = exactSplineOf(face->getDef());
            shape && runsAcrossTheSeam(face->getDef(), *shape))
            crossed.insert(face->getDef()->geometry());
    for (Ko_FaceTag* const tag : faces) {
        FACE* const face = tag->getDef();
        spline const* const shape = exactSplineOf(face);
        if (!shape) continue;
        std::unique_ptr<bs3_surf_def> marked = markedAnew(*shape, crossed.contains(face->geometry()));
        if (!marked) continue;
        static_cast<spline*>(face->geometry()->change_equation())->set_sur(marked.release());
        detail::touch(face); // what its loops are depends on where the surface closes
    }
}
