/*
 * Tells where edges and coedges run, both in space and in the (u, v) of a surface. A coedge_track
 * settles at construction which source it has: the coedge's pcurve, a conic carried into a plane's
 * parameters, or else feet dropped from the 3-D curve onto the surface. Its parameter follows the
 * coedge, so a curve that runs the other way is read at -t. On surfaces that close or repeat, a
 * place has many copies, and callers pass the previous place as `near` to stay on one of them. At
 * poles one parameter is undetermined, and it is carried on from places further inside.
 */
#include "platform/kernel/modelling/tracks.h"

#include <algorithm>
#include <cmath>

#include "platform/kernel/bspline/feet.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/limits.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/modelling/links.h"

namespace detail {
namespace {

QEBposition vertex_point(EDGE const* edge) {
    VERTEX const* vertex = edge->start() ? edge->start() : edge->end();
    return vertex && vertex->geometry() ? vertex->geometry()->coords() : QEBposition();
}

// Where the curve as a whole comes nearer beyond these ends.
double nearest_between(curve const& shape, QEBinterval const& range, QEBposition const& point) {
    // Holds only when the foot lies outside the range, as the caller has made sure. On a circle
    // the distance grows from the foot to the opposite point and then falls again, so the nearest
    // point of the arc is still one of its ends.
    bool const even = is_straight(&shape) || (is_ellipse(&shape) && static_cast<ellipse const&>(shape).ratio == 1.0);
    if (even) { // the distance grows all the way from the foot
        auto const away = [&](double t) { return point.distance_to_point(shape.eval_position(t)); };
        return away(range.low()) <= away(range.high()) ? range.low() : range.high();
    }
    int count = 0;
    // On other curves there may be several near places, so the search starts from each kink and
    // from 15 evenly spread places between the ends.
    double const* const kinks = shape.discontinuities(count, 1);
    std::vector<double> starts(kinks, kinks + count);
    for (int i = 1; i < 16; ++i) starts.push_back(range.interpolate(i / 16.0));
    std::sort(starts.begin(), starts.end());
    auto const eval = [&](double t, QEBposition& p, QEBvector& d1, QEBvector& d2) { shape.eval(t, p, d1, d2); };
    return nearest_on_curve(eval, range, 0.0, starts, point);
}

// Other surfaces have a formula for the foot, which needs no guess and misses nothing.
bool searches_feet(surface const& s) {
    return s.parametric() != 0 || (is_cone(&s) && static_cast<cone const&>(s).base.ratio != 1.0);
}

QEBpar_pos copy_near(QEBpar_pos const& uv, QEBpar_pos const& near, QEBpar_vec const& periods) {
    // With a period of 6.28, u = 0.1 and near = 6.2, the way of 6.1 rounds to one period and u
    // becomes 6.38.
    return uv + whole_periods(near - uv, periods);
}

} // namespace

// Null stands for an edge that has no usable curve: no geometry, a degenerate one or an undefined
// equation. Callers then fall back on the vertices, whereas curve_of hands out the equation
// without these tests.
curve const* shape_of(EDGE const* edge) {
    CURVE const* entity = edge ? edge->geometry() : nullptr;
    if (!entity || is_DEGENERATE(entity)) return nullptr;
    curve const* shape = entity->equation();
    return shape && !shape->undefined() ? shape : nullptr;
}

bool is_point(EDGE const* edge) {
    need(edge);
    if (!edge->start() || edge->start() != edge->end()) return false;
    if (!shape_of(edge)) return true;
    QEBinterval const range = edge->param_range();
    QEBposition const start = edge->position_at(range.low());
    // A closed curve may come through its start again halfway, as a figure eight does, so the
    // quarter is measured too.
    return start.distance_to_point(edge->position_at(range.interpolate(0.5))) <= QEBresabs &&
           start.distance_to_point(edge->position_at(range.interpolate(0.25))) <= QEBresabs;
}

// The result is a copy that the caller owns, or null without a curve. A coedge's own 3-D curve is
// taken as it runs, while the edge's curve is reversed if just one of edge and coedge is.
std::unique_ptr<curve> curve_along(COEDGE* coedge) {
    EDGE const* edge = coedge->edge();
    if (is_TCOEDGE(coedge))
        if (CURVE* own = static_cast<TCOEDGE*>(coedge)->made_3D_curve(); own && own->equation())
            return std::unique_ptr<curve>(own->equation()->copy_curve());
    curve const* shape = shape_of(edge);
    return std::unique_ptr<curve>(shape ? shape->copy_curve(NULL_REF, edge->sense() != coedge->sense()) : nullptr);
}

edge_foot nearest_on_edge(EDGE const* edge, QEBposition const& point) {
    curve const* shape = shape_of(edge);
    // An edge without a curve is as far away as its vertex, and its start parameter serves as the
    // place.
    if (!shape) return {point.distance_to_point(vertex_point(edge)), edge->start_param()};

    // From here on all parameters are the curve's own, and only the returned one is turned to the
    // edge's sense.
    QEBinterval const range = curve_range(edge);
    QEBposition foot;
    double t = 0.0;
    shape->point_perp(point, foot, NULL_REF, NULL_REF, t);
    // Moves the foot to its first copy at or above the low end: with low = 5, period 6.28 and t =
    // 1, ceil(0.64) adds one period and gives 7.28. The small amount taken off keeps a foot that
    // rounding put just below the low end from being sent a whole turn on.
    if (double const period = shape->param_period(); period > 0.0 && range.is_finite())
        t += period * std::ceil((range.low() - t) / period - QEBresnor);
    if (range.is_finite() && !(range >> t)) t = nearest_between(*shape, range, point);
    return {point.distance_to_point(shape->eval_position(t)), edge->sense() ? -t : t};
}

curve const* curve_of(EDGE const* edge) { return edge && edge->geometry() ? edge->geometry()->equation() : nullptr; }

surface const* surface_of(FACE const* face) {
    return face && face->geometry() ? face->geometry()->equation() : nullptr;
}

surface const* surface_of(COEDGE const* coedge) {
    LOOP const* const loop = coedge ? coedge->loop() : nullptr;
    return loop ? surface_of(loop->face()) : nullptr;
}

// A surface that closes without being periodic repeats after the length of its range. Zero means
// that a direction doesn't repeat, and the functions below rely on that.
QEBpar_vec periods_of(surface const& surf) {
    auto const length = [](QEBinterval const& range) { return range.is_finite() ? range.length() : 0.0; };
    QEBpar_vec periods;
    periods.du = surf.periodic_u() ? surf.param_period_u() : surf.closed_u() ? length(surf.param_range_u()) : 0.0;
    periods.dv = surf.periodic_v() ? surf.param_period_v() : surf.closed_v() ? length(surf.param_range_v()) : 0.0;
    return periods;
}

QEBpar_vec whole_periods(QEBpar_vec const& way, QEBpar_vec const& periods) {
    return {periods.du > 0.0 ? periods.du * std::round(way.du / periods.du) : 0.0,
            periods.dv > 0.0 ? periods.dv * std::round(way.dv / periods.dv) : 0.0};
}

QEBpar_pos home_of(QEBpar_pos const& uv, surface const& surf) {
    QEBpar_vec const periods = periods_of(surf);
    // Both borders are home: where the surface has a crease at its seam, each has a slope of its own.
    auto const home = [](double t, QEBinterval const& range, double period) {
        return range >> t ? t : home_copy(t, range, period);
    };
    return {home(uv.u, surf.param_range_u(), periods.du), home(uv.v, surf.param_range_v(), periods.dv)};
}

// Traces told with three digits end as much as this short of their turn.
bool covers_turn(QEBinterval const& range, double period) {
    // For a full circle the limit is about 6.277, so a range told as 6.28 still counts as a turn.
    // A direction without a period never does.
    return period > 0.0 && range.length() > period * (1.0 - 1e-3);
}

// Coedges have the material at their left as seen along the face's normal, and a left-handed (u, v) shows the mirror
// image.
int material_side(FACE const* face) { return (surface_of(face)->left_handed() ? -1 : 1) * (face->sense() ? -1 : 1); }

// The scale brings u and v to a common measure before lengths are compared. Beyond the ends the
// distance is to the nearer end, and a chord of no length counts as the point a: from (0, 0) to
// (4, 0) at scale 1, the point (5, 1) is 1.41 away.
double distance_from_chord(QEBpar_pos const& p, QEBpar_pos const& a, QEBpar_pos const& b, QEBpar_vec const& scale) {
    QEBpar_vec const chord{(b.u - a.u) * scale.du, (b.v - a.v) * scale.dv};
    QEBpar_vec const way{(p.u - a.u) * scale.du, (p.v - a.v) * scale.dv};
    double const length = chord.len_sq();
    double const along = length > 0.0 ? std::clamp(dot(way, chord) / length, 0.0, 1.0) : 0.0;
    return QEBpar_vec{way.du - along * chord.du, way.dv - along * chord.dv}.len();
}

// Measured to the midpoint, not to the chord, so a track that is straight but runs at an uneven
// pace shows a bend too.
double bend_of(QEBpar_pos const& a, QEBpar_pos const& middle, QEBpar_pos const& b) {
    return QEBpar_vec{middle.u - 0.5 * (a.u + b.u), middle.v - 0.5 * (a.v + b.v)}.len();
}

bool is_whole(surface const& surf) {
    // A direction has no border left if it closes, which counts for both ends, or if a pole shuts
    // each end. A sphere closes one way and has two poles the other way; a torus closes both ways.
    int u_ends = surf.closed_u() ? 2 : 0, v_ends = surf.closed_v() ? 2 : 0;
    for (singular_line const& pole : singular_lines(surf)) ++(pole.of_u ? u_ends : v_ends);
    return u_ends >= 2 && v_ends >= 2;
}

coedge_track::coedge_track(COEDGE* coedge, surface const& surf) : coedge_track(coedge, surf, singular_lines(surf)) {}

coedge_track::coedge_track(COEDGE* coedge, surface const& surf, std::vector<singular_line> const& poles,
                           optional_ref<QEBpar_vec const> periods)
    : m_coedge(coedge), m_runs_back(coedge->sense()), m_surface(surf), m_poles(poles),
      m_periods(periods ? *periods : periods_of(surf)), m_range(coedge_range(coedge)) {
    if (PCURVE const* own = coedge->geometry()) m_pcurve = own->equation();
    EDGE const* edge = coedge->edge();
    need(edge); // a damaged model may have none, and then nobody knows where the coedge runs
    m_curve = shape_of(edge);
    // Two reversals cancel out: the curve runs against the coedge only if the senses differ.
    m_against = m_curve && edge->sense() != coedge->sense();
    // A tolerant coedge's own curve takes the place of the edge's and already runs with the
    // coedge. An edge without a curve stays without one here.
    if (CURVE* own = m_curve && is_TCOEDGE(coedge) ? static_cast<TCOEDGE*>(coedge)->made_3D_curve() : nullptr;
        own && own->equation()) {
        m_curve = own->equation();
        m_against = false;
    }
    // The shortcut is for planes alone, where (u, v) depends linearly on the point. A pcurve goes
    // before it.
    if (m_pcurve.cur() || !is_ellipse(m_curve) || !is_plane(&surf)) return;
    ellipse const& conic = static_cast<ellipse const&>(*m_curve);
    QEBvector at_0, at_quarter;
    conic.axes(at_0, at_quarter);
    // The images of the centre and of the two axes are enough to place all points of the conic
    // without dropping a foot for each.
    QEBpar_pos const centre = surf.param(conic.centre);
    m_conic = {centre, surf.param(conic.centre + at_0) - centre, surf.param(conic.centre + at_quarter) - centre,
               conic.offset};
}

QEBposition coedge_track::position(double t) const {
    // Without a curve the first half of the range stands at the start vertex and the rest at the
    // end vertex.
    if (m_curve) return m_curve->eval_position(m_against ? -t : t);
    VERTEX const* end = t < m_range.mid_pt() ? m_coedge->start() : m_coedge->end();
    return end && end->geometry() ? end->geometry()->coords() : vertex_point(m_coedge->edge());
}

QEBpar_pos coedge_track::foot(double t, optional_ref<QEBpar_pos const> near) const {
    if (!near) return m_surface.param(position(t));
    QEBposition const point = position(t);
    auto const off = [&](QEBpar_pos const& uv) { return m_surface.eval_position(uv).distance_to_point(point); };
    // A search that begins at a pole cannot tell which way to leave it, and one before a fold may not come over that.
    bool const from_pole = !m_poles.empty() && line_at(m_poles, *near, m_surface.eval_position(*near));
    // The guess is left out at a pole, and the surface then has to find the foot unaided.
    QEBpar_pos found = m_surface.param(point, from_pole ? NULL_REF : near);
    // Only a foot that came from a search with a guess can be the wrong one, so only that is
    // measured.
    double const gap = from_pole || !searches_feet(m_surface) ? 0.0 : off(found);
    // The plain comparison comes first to spare asking for the tolerance. A foot found without the
    // guess replaces the first only if it is less than half as far off, so that two nearly equal
    // feet don't make the track jump.
    if (gap > QEBresabs && gap > QEBresabs + m_coedge->edge()->tolerance()) // which may have to be measured
        if (QEBpar_pos const nearest = m_surface.param(point); off(nearest) < 0.5 * gap) found = nearest;
    return copy_near(found, *near, m_periods);
}

// The sources are tried in the order pcurve, conic, foot. The conic ignores `near`, as a plane has
// no other copies to choose from.
QEBpar_pos coedge_track::at(double t, optional_ref<QEBpar_pos const> near) const {
    if (m_pcurve.cur()) {
        QEBpar_pos const uv = m_pcurve.eval_position(t);
        return near ? copy_near(uv, *near, m_periods) : uv;
    }
    if (m_conic) {
        // With offset 0, t = 0 gives centre + at_0. A quarter turn on, it is centre + at_quarter,
        // or centre - at_quarter if the curve runs against the coedge.
        double const angle = (m_against ? -t : t) + m_conic->offset, c = std::cos(angle), s = std::sin(angle);
        QEBpar_vec const &a = m_conic->at_0, &b = m_conic->at_quarter;
        return m_conic->centre + QEBpar_vec{c * a.du + s * b.du, c * a.dv + s * b.dv};
    }
    QEBpar_pos uv = foot(t, near);
    // An edge without a curve stays in one place, so there is nothing further inside to carry on
    // from.
    singular_line const* pole = m_curve && !m_poles.empty() ? line_at(m_poles, uv, position(t)) : nullptr;
    if (!pole) return uv;

    // Two places a little further inside, carried on straight.
    double const way = (t < m_range.mid_pt() ? m_range.high() : m_range.low()) - t;
    double const step = way_clear_of(
        *pole, [&](double at) { return position(at); }, t, way);
    QEBpar_pos const first = foot(t + step, near);
    // Searched near the first place: if the two lay on different copies, the line through them
    // would miss by a whole period.
    QEBpar_pos const second = foot(t + 2.0 * step, first);
    // Only the parameter that the pole leaves open is replaced. If it is 0.52 after one step and
    // 0.54 after two, it becomes 0.50 at the pole.
    pole->free_of(uv) = 2.0 * pole->free_of(first) - pole->free_of(second);
    return uv;
}

int coedge_track::pieces() const {
    if (m_pcurve.cur()) {
        bs_curve_data const* data = m_pcurve.cur()->get_cur();
        // A pcurve of degree 1 with two control points is a single straight line and needs no
        // division.
        return data && data->degree == 1 && data->count() == 2 ? 1 : 16;
    }
    if (!m_curve) return 1;
    // A line stays straight in a plane's parameters, but on other surfaces it may bend.
    if (is_straight(m_curve)) return is_plane(&m_surface) ? 1 : 4;
    if (!is_intcurve(m_curve)) return 16;
    bs3_curve_def const* spline = static_cast<intcurve const*>(m_curve)->cur();
    int const spans = spline && spline->get_cur() ? static_cast<int>(spline->get_cur()->runs.size()) - 1 : 0;
    // The edge of a thread goes round many times, and samples half a turn apart lose count.
    bool const winds = m_periods.du > 0.0 || m_periods.dv > 0.0;
    // Two samples for each span within these limits: 10 spans give 20 pieces, while 100 give 64,
    // or 200 where a direction repeats. A spline without data gets 16.
    return std::clamp(2 * spans, 16, winds ? 256 : 64);
}

// A conic that leaves its chord on a round surface comes back to it twice at most.
int coedge_track::telling_pieces() const {
    return !m_pcurve.cur() && is_ellipse(m_curve) && !is_plane(&m_surface) && !m_surface.parametric() ? 5 : pieces();
}

namespace {

// How far behind a pole an edge ends that leads over it, or closely past it. No long edge is meant to end there.
double way_past(singular_line const& pole, EDGE const* edge, QEBposition const& end) {
    double const off = pole.point.distance_to_point(end);
    // No way past is told if the pole already holds the end, or if the end is farther off than a
    // thousandth of the way to the edge's middle.
    if (pole.holds(end) || off > 1e-3 * end.distance_to_point(edge->middle_position())) return 0.0;
    // The edge must come at least twice as near to the pole as its end is. With the end 0.004 off
    // and the edge passing at 0.001, the answer is 0.004.
    return nearest_on_edge(edge, pole.point).distance < 0.5 * off ? off : 0.0;
}

} // namespace

// Tries the exact ends of the curves first and the vertex with a wider reach second, so a clear
// hit is never overruled by a loose one. Null means that the track doesn't end at a pole.
singular_line const* line_at_end(std::vector<singular_line> const& lines, coedge_track const& track, bool at_end,
                                 QEBpar_pos const& uv) {
    if (lines.empty()) return nullptr;
    // The neighbour is the coedge that shares this corner, the next one at the end and the
    // previous one at the start.
    COEDGE const *own = track.coedge(), *other = at_end ? own->next() : own->previous();
    std::vector<QEBposition> ends{track.position(at_end ? track.range().high() : track.range().low())};
    // The neighbour's touching end depends on its sense: a forward next coedge touches with its
    // edge's start, a reversed one with its edge's end, and for the previous coedge it is the
    // other way round.
    if (EDGE const* next = other ? other->edge() : nullptr; shape_of(next))
        ends.push_back(next->position_at(at_end == !other->sense() ? next->start_param() : next->end_param()));
    for (QEBposition const& end : ends)
        if (singular_line const* line = line_at(lines, uv, end)) return line;

    // Beside a pole the vertex stands for all that ends there. As far as the curves miss it, nobody can tell on which
    // side of the pole they meet.
    VERTEX const* vertex = at_end ? own->end() : own->start();
    if (!vertex || !vertex->geometry()) return nullptr;
    QEBposition const corner = vertex->geometry()->coords();
    // The reach starts at the vertex's tolerance and grows until it takes in the ends of both
    // curves.
    double gap = vertex->tolerance();
    for (QEBposition const& end : ends) gap = std::max(gap, corner.distance_to_point(end));
    // Kept in the order of `ends`, so that one index serves both. The second end is there only if
    // the neighbour has a curve.
    EDGE const* const edges[] = {own->edge(), other ? other->edge() : nullptr};
    // An edge that runs on past a pole widens the reach by that way as well: 0.004 past it, with
    // the end 0.001 from the corner, makes at least 0.005.
    for (singular_line const& line : lines)
        for (std::size_t i = 0; i < ends.size(); ++i)
            if (double const past = shape_of(edges[i]) ? way_past(line, edges[i], ends[i]) : 0.0; past > 0.0)
                gap = std::max(gap, past + corner.distance_to_point(ends[i]));
    return line_at(lines, uv, corner, gap);
}

} // namespace detail
