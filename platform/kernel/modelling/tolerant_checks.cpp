// What can be wrong with a tolerant edge: its coedges' pcurves, its tolerance, its length.

#include <algorithm>
#include <cmath>

#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// The caller owns the new object. A kind that matches neither of the first two ids ends up as bad
// geometry, and an outside result made here keeps its default parameter 0.
tm_check_result* result_of_kind(int kind, TCOEDGE* coedge) {
    if (kind == tcoedge_bs2_outside_sf::id()) return new tcoedge_bs2_outside_sf(coedge);
    if (kind == tedge_tcoedge_ranges::id()) return new tedge_tcoedge_ranges(coedge);
    return new tedge_tcoedge_bad_geom(coedge);
}

// A fitted pcurve may leave the surface by rounding: so much of the range is no fault.
double constexpr harmless_overrun = 1e-6;

// How far a value lies outside a range, as a part of that range. A direction that closes has no outside.
double overrun(double value, QEBinterval const& range, bool closed) {
    // The overrun is divided by the length below, so an endless or empty range has to be turned
    // away first.
    if (closed || !range.is_finite() || !(range.length() > 0.0)) return 0.0;
    // For the range [0, 2], the value 2.5 lies 0.5 beyond the end and gives 0.25, and a value
    // inside gives 0.
    return std::max({0.0, range.low() - value, value - range.high()}) / range.length();
}

// Tests run from the coarsest to the finest: a missing pcurve, then its range, then its distance
// from the curve. Without an edge or a loop there is nothing to compare with, and null comes back
// as for a sound coedge.
tm_check_result* bad_geometry(TCOEDGE* coedge) {
    EDGE const* edge = coedge->edge();
    if (!edge || !coedge->loop()) return nullptr;
    pcurve const track = coedge->geometry() ? coedge->geometry()->equation() : pcurve();
    if (!track.cur()) return new tedge_tcoedge_bad_geom(coedge);
    // A periodic pcurve can be evaluated beyond its own range, so only one without a period must
    // contain the coedge's range.
    if (!(track.param_range() >> detail::coedge_range(coedge)) && track.param_period() == 0.0)
        return new tedge_tcoedge_ranges(coedge);
    return detail::strays(coedge, detail::stray_share) ? new tedge_tcoedge_bad_geom(coedge) : nullptr;
}

bool has_bad_coedge(TEDGE const* edge) {
    for (COEDGE* coedge : detail::ring(edge)) {
        if (!is_TCOEDGE(coedge)) continue;
        // The result is wanted only as a yes or no here, but it is still ours to delete.
        std::unique_ptr<tm_check_result> const found(bad_geometry(static_cast<TCOEDGE*>(coedge)));
        if (found) return true;
    }
    return false;
}

bool ends_meet(TEDGE const* edge) {
    VERTEX const *start = edge->start(), *end = edge->end();
    // An edge closed at one vertex meets itself by design and doesn't count as overlapping.
    if (!start || !end || start == end || !start->geometry() || !end->geometry()) return false;
    // Vertices overlap when their tolerance spheres touch: with 0.01 and 0.02, points up to 0.03
    // apart do. Two zero tolerances never do, even at the same place.
    double const reach = start->tolerance() + end->tolerance();
    return reach > 0.0 && start->geometry()->coords().distance_to_point(end->geometry()->coords()) <= reach;
}

enum tti_kind { tolerance_too_small = 0, coedge_off = 1, ends_overlap = 2 };

bool fix_tolerance(TEDGE* edge) {
    // A gap beyond this is not covered by a tolerance: the edge stays untouched and the caller
    // gets false.
    if (detail::edge_gap(edge) > QEBresfit) return false;
    // The larger of the two wins, so a repair can widen a tolerance but never narrow it.
    edge->set_tolerance(std::max(detail::needed_tolerance(edge), edge->tolerance()));
    return true;
}

} // namespace

tm_check_result* tm_check_tcoedge_bs2_outside_sf(TCOEDGE* coedge) {
    TOLMExceptionCheck("tm_check_tcoedge_bs2_outside_sf");
    if (auto const forced = forced_answer("tm_check_tcoedge_bs2_outside_sf"))
        return forced->empty() ? nullptr : result_of_kind(forced->front(), coedge);
    surface const* surf = detail::surface_of(coedge);
    if (!surf || !coedge->geometry()) return nullptr;
    pcurve const track = coedge->geometry()->equation();
    if (!track.cur()) return nullptr;

    int constexpr places = 64;
    QEBinterval const range = track.param_range();
    // Starting at the harmless amount means that `where` is set only by a place that counts as a
    // fault.
    double farthest = harmless_overrun, where = 0.0;
    // Both ends are included, which makes 65 places.
    for (int i = 0; i <= places; ++i) {
        double const t = range.interpolate(double(i) / places);
        QEBpar_pos const uv = track.eval_position(t);
        double const out = std::max(overrun(uv.u, surf->param_range_u(), surf->closed_u()),
                                    overrun(uv.v, surf->param_range_v(), surf->closed_v()));
        if (out <= farthest) continue;
        farthest = out;
        where = t;
    }
    return farthest > harmless_overrun ? new tcoedge_bs2_outside_sf(coedge, where) : nullptr;
}

tm_check_result* tm_check_tedge_tcoedge_bad_geom(TCOEDGE* coedge) {
    TOLMExceptionCheck("tm_check_tedge_tcoedge_bad_geom");
    if (auto const forced = forced_answer("tm_check_tedge_tcoedge_bad_geom"))
        return forced->empty() ? nullptr : result_of_kind(forced->front(), coedge);
    return coedge ? bad_geometry(coedge) : nullptr;
}

// Only the first fault found is told, and the tolerance comes first because it is the one kind
// that stch_fix_tti can mend. When the answer is false, `kind` keeps what the caller had in it.
bool stch_tti_error_present_in_tedge(TEDGE* edge, int& kind) {
    TOLMExceptionCheck("stch_tti_error_present_in_tedge");
    if (auto const forced = forced_answer("stch_tti_error_present_in_tedge")) {
        if (forced->empty()) return false;
        kind = forced->front();
        return true;
    }
    if (!edge) return false;
    if (detail::exceeds(detail::edge_gap(edge), edge->tolerance()))
        kind = tolerance_too_small;
    else if (has_bad_coedge(edge))
        kind = coedge_off;
    else if (ends_meet(edge))
        kind = ends_overlap;
    else
        return false;
    return true;
}

int stch_fix_tti(TEDGE* edge, int kind) {
    TOLMExceptionCheck("stch_fix_tti");
    // Unlike in the checks above, an empty forced answer doesn't settle the matter here, and the
    // real repair runs.
    if (auto const forced = forced_answer("stch_fix_tti"); forced && !forced->empty()) return forced->front();
    // The truth value becomes 1 or 0, so the kinds coedge_off and ends_overlap give 0.
    return edge && kind == tolerance_too_small && fix_tolerance(edge);
}

// Mends tolerances only, and drops the answer of fix_tolerance: an edge with too wide a gap stays
// as it was. It measures for itself, so answers forced on the two functions above have no effect
// here.
void stch_check_and_fix_tedges_in_entity(ENTITY* entity) {
    TOLMExceptionCheck("stch_check_and_fix_tedges_in_entity");
    ENTITY_LIST edges;
    get_edges(entity, edges);
    for (ENTITY* each : edges) {
        if (!is_TEDGE(each)) continue;
        TEDGE* const edge = static_cast<TEDGE*>(each);
        if (detail::exceeds(detail::edge_gap(edge), edge->tolerance())) fix_tolerance(edge);
    }
}
