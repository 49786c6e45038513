// The stretch of its surface's (u, v) range that a face covers.

#include <algorithm>
#include <cmath>

#include "platform/kernel/bspline/least_value.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

using corner = ps_polygon::corner;

// Works out a face's parameter box from the corner polygons of its loops. Both entry points at the
// end rely on range_of, which unites the boxes of all loops except those of type 2. Each box first
// goes through exact_box, which searches the curves between corners for extremes. Only the united
// box can then be stretched to a pole or, in a direction where the face goes round, replaced by
// the surface's whole range, as both steps judge by what the loops already cover.
double coordinate(QEBpar_pos const& uv, bool of_u) { return of_u ? uv.u : uv.v; }

// The extreme of one coordinate between two places of a coedge.
QEBpar_pos summit(detail::coedge_track const& track, corner const& from, corner const& to, bool of_u, double sense) {
    // least_at looks for a minimum, so sense 1 negates the coordinate to find its maximum, and
    // sense -1 finds its minimum.
    double const extreme = detail::least_at(track.edge_param(from.edge_param), track.edge_param(to.edge_param),
                                            [&](double t) { return -sense * coordinate(track.at(t, from.uv), of_u); });
    return track.at(extreme, from.uv);
}

// The corners stand on the curves, but the extremes lie between them.
QEBpar_box exact_box(ps_polygon const& polygon) {
    QEBpar_box box = polygon.box();
    auto const& corners = polygon.corners();
    for (bool const of_u : {true, false})
        for (double const sense : {-1.0, 1.0}) {
            // Read anew for each side, since the sides done before may have widened the box.
            QEBinterval const range = of_u ? box.u_range() : box.v_range();
            double const extreme = sense > 0.0 ? range.high() : range.low();
            double const near = 1e-2 * range.length(); // more than a chord can hide
            for (std::size_t i = 0; i < corners.size(); ++i) {
                if (!polygon.is_curved(i)) continue;
                // At either end of a coedge the corner stands in for the missing neighbour, which
                // keeps the search on one coedge's parameters.
                std::size_t const before = i > 0 && polygon.on_coedge(i - 1) ? i - 1 : i;
                std::size_t const behind = polygon.on_coedge(i) ? i + 1 : i;
                double const here = sense * coordinate(corners[i].uv, of_u);
                // With u from 0 to 10, near is 0.1: the high side passes over corners below 9.9,
                // the low side those above 0.1. Of equal neighbours both may be searched.
                if (here < sense * extreme - near || here < sense * coordinate(corners[before].uv, of_u) ||
                    here < sense * coordinate(corners[behind].uv, of_u))
                    continue;
                box |= summit(detail::coedge_track(corners[i].coedge, polygon.surf()), corners[before], corners[behind],
                              of_u, sense);
            }
        }
    return box;
}

// Across its turn a ring alone reaches as far as its surface closes behind it.
void reach_pole(QEBpar_box& box, ps_polygon const& ring, surface const& surf) {
    // A ring that turns in v can reach a pole only in u, and the other way round. The point added
    // borrows its other coordinate from the box, so only one range grows: v from 0.3 to 1 with a
    // pole at 1.5 becomes 0.3 to 1.5.
    bool const of_u = ring.turns_v() != 0;
    for (detail::singular_line const& pole : detail::singular_lines(surf))
        if (pole.of_u == of_u && pole.high == (detail::material_end(ring) > 0))
            box |= of_u ? QEBpar_pos{pole.value, box.low().v} : QEBpar_pos{box.low().u, pole.value};
}

// Does the loop have both sides of a seam? They lie a period apart.
bool has_seam(ps_polygon const& polygon, bool of_u) {
    auto const& corners = polygon.corners();
    double const period = of_u ? polygon.periods().du : polygon.periods().dv;
    for (std::size_t i = 0; i < corners.size(); ++i) {
        COEDGE const *const side = corners[i].coedge, *const other = side->partner();
        if ((i > 0 && polygon.on_coedge(i - 1)) || !other || other == side || other->loop() != polygon.loop()) continue;
        std::size_t end = polygon.first_of(other);
        while (polygon.on_coedge(end)) ++end;
        if (end == corners.size()) continue;
        // When partners run opposite ways, this start and that end are the same point of the edge.
        // With a period of 6, values 0 and 6 show a seam; an edge run there and back in one place
        // differs by 0.
        if (std::abs(coordinate(corners[i].uv, of_u) - coordinate(corners[end].uv, of_u)) > 0.5 * period) return true;
    }
    return false;
}

// Traces told with few digits may stop just short of their turn.
bool goes_round(std::vector<ps_polygon> const& polygons, QEBinterval const& covered, double period, bool of_u) {
    // Without a period, has_seam would compare against zero and take the slightest difference for
    // a seam.
    if (period <= 0.0) return false;
    bool const may_have_seam = covered.length() > 0.9 * period;
    return detail::covers_turn(covered, period) ||
           std::any_of(polygons.begin(), polygons.end(), [&](ps_polygon const& polygon) {
               return (of_u ? polygon.turns_u() : polygon.turns_v()) != 0 || (may_have_seam && has_seam(polygon, of_u));
           });
}

bool finite(QEBpar_box const& box) { return box.u_range().is_finite() && box.v_range().is_finite(); }

} // namespace

namespace detail {

// When this returns false, out is left untouched.
bool range_of(std::vector<ps_polygon> const& polygons, surface const& surf, bool with_apex, QEBpar_box& out) {
    QEBpar_box const whole = surf.param_range();
    QEBpar_vec const periods = periods_of(surf);
    std::vector<ps_polygon const*> rings, holes;
    QEBpar_box box;
    for (ps_polygon const& polygon : polygons) {
        loop_type const type = polygon.get_type();
        if (type == 2) {
            holes.push_back(&polygon);
            continue;
        }
        if (type != 1) rings.push_back(&polygon);
        box |= exact_box(polygon);
    }
    // Two or more rings get no pole. A lone ring on a cone gets one only if the caller asks for
    // the apex.
    if (rings.size() == 1 && (with_apex || !is_cone(&surf))) reach_pole(box, *rings[0], surf);
    // Still empty when there are no loops or only type 2 ones, which merely cut pieces out of the
    // whole.
    if (box.is_empty() && finite(whole)) {
        out = whole;
        return true;
    }
    // Here the surface's range isn't finite, so the extent of the holes has to serve.
    if (box.is_empty()) {
        for (ps_polygon const* hole : holes) box |= exact_box(*hole);
        if (!box.is_empty()) out = box;
        return !box.is_empty();
    }
    // Each direction is decided by itself: a face may go round in u and keep its own bounds in v.
    out = QEBpar_box(goes_round(polygons, box.u_range(), periods.du, true) ? whole.u_range() : box.u_range(),
                     goes_round(polygons, box.v_range(), periods.dv, false) ? whole.v_range() : box.v_range());
    return true;
}

} // namespace detail

bool sg_get_face_par_box(FACE* face, QEBpar_box& out) {
    TOLMExceptionCheck("sg_get_face_par_box");
    surface const* surf = detail::surface_of(face);
    return surf && detail::range_of(detail::polygons_of(face), *surf, true, out);
}

// The limit counts only when the loops give no range; a box found from them isn't cut to it.
// Without a surface the box comes back as it was made.
QEBpar_box sg_get_face_par_box(FACE* face, QEBbox const& within) {
    QEBpar_box box;
    surface const* surf = detail::surface_of(face);
    return sg_get_face_par_box(face, box) || !surf ? box : surf->param_range(within);
}
