// Parameter curves that leave their edge or run against it.

#include <algorithm>
#include <memory>

#include "cleanup/tolerances/VORNTolmEntityTolerizer.h"
#include "cleanup/tolerances/edge_repairs.h"
#include "cleanup/tolerances/ko_pcurvesamples.h"
#include "platform/kernel/bspline/checks.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

double nearestIn(QEBinterval const& range, double value) {
    return range.is_finite() ? std::clamp(value, range.low(), range.high()) : value;
}

} // namespace

// A pcurve that is computed by projection follows its edge only where the edge's points have their feet right below
// them. Beyond the border of a patch they have not.
bool VORNTolmEntityTolerizer::IsEdgeCurveNotProjectable(COEDGE* coedge, bool) {
    EDGE const* const edge = coedge->edge();
    curve const& along = *detail::curve_of(edge);
    surface const& ground = *detail::surface_of(coedge);
    double const reach = std::max(edge->tolerance(), QEBresfit);
    auto const leans = [&](QEBposition const& point) {
        QEBpar_pos foot = ground.param(point);
        foot = {nearestIn(ground.param_range_u(), foot.u), nearestIn(ground.param_range_v(), foot.v)};
        if (ground.singular_at_u(foot.u) || ground.singular_at_v(foot.v)) return false; // no normal there
        // The cross product with the unit normal leaves only the sideways part of the way from
        // foot to point. A point 5 above its foot and 0.3 to the side gives 0.3, so height alone
        // never counts. Beyond a border the foot has been pulled back, and the sideways part
        // grows.
        return ((point - ground.eval_position(foot)) * ground.unit_normal(foot)).len() > reach;
    };
    bool isFound = false;
    // If the kernel fails at a point before one that leans was found, the answer stays false, and
    // the curve counts as projectable.
    error_trap([&] {
        int constexpr steps = 6;
        QEBinterval const range = detail::curve_range(edge);
        // Both ends and five points between them are tried, at sixths of the range, until one
        // leans.
        for (int i = 0; i <= steps && !isFound; ++i)
            isFound = leans(along.eval_position(range.interpolate(double(i) / steps)));
    });
    return isFound;
}

bool VORNTolmEntityTolerizer::HasPCurveDirectionErrors(COEDGE* coedge, bool onSplinesOnly, bool ownCurvesOnly) {
    if (!coedge || !coedge->loop() || !coedge->geometry() || !detail::curve_of(coedge->edge())) return false;
    surface const* const ground = detail::surface_of(coedge);
    if (!ground || (onSplinesOnly && !is_spline(ground))) return false;
    if ((ownCurvesOnly && coedge->geometry()->index() != 0) || !coedge->geometry()->equation().cur()) return false;
    // The share, not the product itself, which shrinks with the edge.
    auto const runsAgainst = [](Ko_PCurveSample const& sample) {
        double const both = sample.alongSurface.len() * sample.alongCurve.len();
        // Written as a negation so that doubtful cases count as faults. With lengths 2 and 3, a
        // product of 6 passes, while -6 and 0 don't. A tangent of no length gives 0 on both sides
        // and is a fault too.
        return !(dot(sample.alongSurface, sample.alongCurve) > QEBresmch * both);
    };
    bool isFound = false;
    error_trap([&] { isFound = ko_pcurve_has_fault(coedge, coedge->loop()->face(), true, runsAgainst); });
    return isFound;
}

bool VORNTolmEntityTolerizer::HasStrayPcurve(COEDGE* coedge) {
    bool isFound = false;
    error_trap([&] { isFound = detail::strays(coedge, detail::stray_share_of_repairs); });
    return isFound;
}

void VORNTolmEntityTolerizer::RenewStrayPcurves(EDGE* edge) {
    // False leaves the edge's curve as it is; only the pcurve is made anew.
    for (COEDGE* const side : detail::ring(edge))
        if (HasStrayPcurve(side)) regenPcurve(side, false);
}

void VORNTolmEntityTolerizer::RegeneratePcurve(COEDGE* coedge, bool makeCurvePlain) {
    if (!coedge || !coedge->edge() || !detail::surface_of(coedge)) return;
    // Trapped by itself, so the pcurve is renewed even when the curve can't be made plain. Unlike
    // regenPcurve, this doesn't pass over bad offset surfaces.
    if (makeCurvePlain) error_trap([&] { ko_make_curve_plain(coedge->edge(), 0.0); });
    ko_renew_pcurve(coedge);
}

bool VORNTolmEntityTolerizer::check_curve_self_intersection(curve const& shape) {
    std::unique_ptr<check_status_list> const asked(check_status_list::add_error(check_self_intersecting));
    std::unique_ptr<check_status_list> found;
    pushed_option const quick("careful_curve_self_int_check", 0);
    // The result list is owned here. A check that fails leaves it null, which counts as no
    // self-intersection.
    error_trap([&] { found.reset(d3_cu_check(shape, NULL_REF, NULL_REF, asked.get(), QEBresabs)); });
    return found && found->contains(check_self_intersecting);
}

void VORNTolmEntityTolerizer::show_direction_error(COEDGE*) {}

namespace {

bool liesOnItsFaces(EDGE* edge) { return calculate_edge_error(edge, QEBresabs, 1, 1) <= QEBresabs + QEBresmch; }

} // namespace

// One that only strays has its reason where the edge lies beside its face, and a tolerance will answer for that. But
// areas and cuts go by the pcurves before then, so one that runs backwards is renewed all the same.
void VORNTolmEntityTolerizer::FixPcurveDirectionErrors(ENTITY* entity) {
    ENTITY_LIST edges, faulty;
    // The order matters: fitting can collapse edges or replace their curves, so they are gathered
    // after it. Missing curves come next, because the tests below pass over an edge without one.
    ko_fit_edges(entity);
    api_get_edges(entity, edges);
    ko_add_curves(edges);
    for (ENTITY* const each : edges) {
        auto* const edge = static_cast<EDGE*>(each);
        for (COEDGE* const coedge : detail::on_ring(edge))
            error_trap([&] {
                if (!edge->geometry() || !coedge->geometry() || is_TCOEDGE(coedge)) return;
                if (edge->param_range().length() < QEBresmch) return;
                stch_fix_coedge_pcurve_form(coedge);
                if (detail::fit_of(edge).along_traces) return;
                // Two reasons lead on from here. A pcurve of its own on a spline surface that runs
                // backwards is enough. One that strays must also belong to an edge that lies on
                // its faces and projects cleanly, or a new projection would be no better.
                if (!HasPCurveDirectionErrors(coedge, true, true) &&
                    (!liesOnItsFaces(edge) || !HasStrayPcurve(coedge) || IsEdgeCurveNotProjectable(coedge, false)))
                    return;
                if (check_curve_self_intersection(*detail::curve_of(edge))) return;
                // Only noted here. The renewal waits until all edges are through, so that the
                // faulty coedges of one loop are done together and after their curves have become
                // plain.
                faulty.add(coedge);
                ko_make_curve_plain(edge, 0.0);
            });
    }
    if (faulty.count() > 0) withTTIOptions([&] { ko_renew_pcurves(faulty); });
}
