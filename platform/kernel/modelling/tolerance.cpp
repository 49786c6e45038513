/*
 * Measures how far edges stray from their faces' surfaces and from their vertices, and makes edges
 * and vertices tolerant to cover it. For an edge, fit_of gathers the gaps of its sides, of poles
 * and of seams, and keeps the result in the edge until its shape changes. needed_tolerance and
 * vertex_gap turn such distances into what an entity must allow. The two tolerant_form functions
 * put tolerant entities in place of plain ones, and the public functions check, replace or update
 * on top of these.
 */
#include "platform/kernel/modelling/tolerance.h"

#include <algorithm>
#include <utility>

#include "platform/kernel/bspline/greatest_value.h"
#include "platform/kernel/bspline/projection.h"
#include "platform/kernel/bspline/sampling.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// One coedge for each surface that the edge's faces lie on.
std::vector<COEDGE*> sides_of(EDGE const* edge) {
    std::vector<COEDGE*> sides = detail::ring(edge);
    ENTITY_LIST known; // many faces may meet in one edge
    std::erase_if(sides, [&](COEDGE const* side) {
        int const before = known.count();
        // The list tells at which index the surface stands. For a new one that is the old count,
        // for a known one it is less. Two faces on one SURFACE give 0 with a count of 0, which
        // stays, then 0 with a count of 1, which goes.
        return !detail::surface_of(side) || known.add(side->loop()->face()->geometry()) < before;
    });
    return sides;
}

// An edge beside its trace on one of its faces, by the coedge's parameters.
class traced_side {
public:
    // A coedge without a trace gets an empty one, and a side without a surface a null. Ask
    // is_there before the methods that use them.
    explicit traced_side(COEDGE const* side)
        : m_side(side), m_surface(detail::surface_of(side)),
          m_trace(side->geometry() ? side->geometry()->equation() : pcurve()), m_range(detail::coedge_range(side)) {}

    bool is_there() const {
        return m_trace.cur() && m_surface && detail::shape_of(m_side->edge()) && m_range.is_finite();
    }
    surface const& ground() const { return *m_surface; }
    QEBinterval const& range() const { return m_range; }
    QEBpar_pos trace(double t) const { return m_trace.eval_position(t); }
    QEBpar_pos foot(double t) const { return detail::home_of(trace(t), *m_surface); } // it may go on behind a seam
    // The trace runs by the coedge's parameters and the edge by its own, so a reversed coedge
    // turns the sign.
    QEBposition place(double t) const { return m_side->edge()->position_at(m_side->sense() ? -t : t); }
    // Compares both at the same parameter, not at the nearest point. A trace that runs at another
    // pace than its edge therefore shows a gap even if it covers the same path.
    double gap(double t) const { return place(t).distance_to_point(m_surface->eval_position(foot(t))); }

    // The middles of the trace's pieces between its kinks: a polyline may have all corners right on the edge, and
    // leave it in between.
    std::vector<double> between_kinks() const {
        bs_curve_data const& row = *m_trace.cur()->get_cur();
        std::vector<double> kinks, middles;
        // A knot repeated as often as the degree is where the direction may jump. Knots beyond the
        // range are clamped to its ends and fall together there, and the loop below skips such
        // empty pieces. A trace of degree 1 with knots 0, 1 and 3 gives the middles 0.5 and 2.
        for (bs_knot_run const& run : row.runs)
            if (run.multiplicity >= row.degree)
                kinks.push_back(std::clamp(m_trace.reversed() ? -run.knot : run.knot, m_range.low(), m_range.high()));
        if (kinks.size() <= 2) return middles; // its ends
        std::sort(kinks.begin(), kinks.end());
        for (std::size_t i = 1; i < kinks.size(); ++i)
            if (kinks[i] > kinks[i - 1]) middles.push_back(0.5 * (kinks[i - 1] + kinks[i]));
        return middles;
    }

private:
    COEDGE const* m_side;
    surface const* m_surface;
    pcurve m_trace;
    QEBinterval m_range;
};

// How far an edge's curve lies off the surface of one of its sides, and whether it keeps to its trace there.
double side_gap(EDGE const* edge, COEDGE const* side, QEBinterval const& range,
                optional_ref<bool> keeps_to_trace = NULL_REF) {
    SURFACE const* const ground = side->loop()->face()->geometry();
    // Only gaps above QEBresabs are noted below, so a known one also settles that the edge doesn't
    // keep to its trace, with no new measurement.
    if (auto const known = edge->geometry()->known_gap(ground, range)) return keeps_to_trace.set(false), *known;
    traced_side const traced(side);
    // The range counts along the curve, the trace along the coedge. Each reversal turns the sign
    // once: if edge and coedge are both reversed, the turns cancel.
    bool const turned = edge->sense() != side->sense();
    auto const track = [&](double t) { return traced.trace(turned ? -t : t); };
    double const gap = curve_surface_gap(*detail::shape_of(edge), range, *detail::surface_of(side),
                                         traced.is_there() ? curve_track(track) : curve_track(), keeps_to_trace);
    // One middle off by more than QEBresabs is enough to take back a yes.
    if (keeps_to_trace && *keeps_to_trace)
        keeps_to_trace.set(
            std::ranges::none_of(traced.between_kinks(), [&](double t) { return traced.gap(t) > QEBresabs; }));
    // Its feet had to be sought all along. The others run along their traces, which takes no time.
    if (gap > QEBresabs) edge->geometry()->note_gap(ground, range, gap);
    return gap;
}

// A trace that leads to a pole ends there, also where the edge passes the pole by and has its feet beyond it. How far
// the edge ends from it then.
double pole_gap(COEDGE const* side) {
    traced_side const traced(side);
    if (!traced.is_there()) return 0.0;
    std::vector<detail::singular_line> const poles = detail::singular_lines(traced.ground());
    if (poles.empty()) return 0.0;
    double largest = 0.0;
    for (double const t : {traced.range().low(), traced.range().high()}) {
        QEBpar_pos const uv = traced.foot(t);
        detail::singular_line const* const pole = detail::line_at(poles, uv, traced.ground().eval_position(uv));
        // The edge must end at the pole as well. If just its trace leads there, the distance says
        // nothing about how the edge fits.
        if (pole && pole->holds(traced.place(t))) largest = std::max(largest, traced.gap(t));
    }
    return largest;
}

// Of the traces along a seam one keeps to each side. How far an edge beside it lies from its own, which may be the
// farther one. A trace of an edge that is elsewhere doesn't count.
double seam_gap(COEDGE const* side) {
    traced_side const traced(side);
    if (!traced.is_there()) return 0.0;
    surface const& ground = traced.ground();
    double const low = traced.range().low(), middle = traced.range().mid_pt(), high = traced.range().high();
    auto const runs_beside = [&](bool of_u) {
        auto const is_there = [&](double t) {
            // Asks where the edge itself lies on the surface, without help from the trace. Both
            // must run beside the seam at start, middle and end before the distance counts.
            return detail::keeps_to_seam({ground.param(traced.place(t))}, ground, of_u);
        };
        return detail::keeps_to_seam({traced.trace(low), traced.trace(middle), traced.trace(high)}, ground, of_u) &&
               is_there(low) && is_there(middle) && is_there(high);
    };
    return runs_beside(true) || runs_beside(false) ? detail::track_gap(side) : 0.0;
}

// Only the inner stretch counts here: callers look at the ends and the vertices themselves.
bool strays_inside(EDGE const* edge, double tol) {
    if (!detail::shape_of(edge)) return false;
    // Leaves out a thirty-second at each end: of a range from 0 to 32, the part from 1 to 31 is
    // looked at.
    constexpr double end = 1.0 / 32;
    QEBinterval const range = detail::curve_range(edge);
    QEBinterval const inside(range.interpolate(end), range.interpolate(1.0 - end));
    bool strays = false;
    // Stops measuring at the first side that strays. A side whose measurement fails counts as not
    // straying.
    for (COEDGE const* side : sides_of(edge))
        if (!strays) error_trap([&] { strays = side_gap(edge, side, inside) > tol; }); // else no reason
    return strays;
}

void make_tolerant(COEDGE* coedge) {
    if (is_TCOEDGE(coedge)) return;
    // Read while the coedge still has its place on the edge. The new one is given the same range
    // explicitly.
    QEBinterval const range = detail::coedge_range(coedge);
    TCOEDGE* const now = new TCOEDGE;
    detail::replace(coedge, now);
    now->set_param_range(range);
}

// Without a pcurve later checks report it as missing, which is no reason to refuse the tolerance.
void add_pcurves(TEDGE const* edge) {
    std::vector<COEDGE*> const sides = detail::ring(edge);
    for (COEDGE* coedge : sides) {
        LOOP* const loop = coedge->loop();
        if (coedge->geometry() || !loop) continue;
        // The two sides of a seam are told apart only by the whole loop.
        bool const seam = std::count_if(sides.begin(), sides.end(), [&](COEDGE* c) { return c->loop() == loop; }) > 1;
        // The sides come from a list made beforehand. A failure is trapped for each coedge, so the
        // others still get their traces.
        error_trap([&] { seam ? sg_add_pcurves_to_entity(loop) : sg_add_pcurve_to_coedge(coedge); });
    }
}

// Never narrower than it was. What is a hair too narrow serves as it is, or each new measurement would change the
// model.
template <class Tolerant>
void widen(Tolerant* entity, double needed) {
    if (needed > entity->tolerance() + 0.5 * QEBresabs) entity->set_tolerance(needed);
}

TVERTEX* tolerant_form(VERTEX* vertex) {
    // Measured before the replacement, while the edges still meet at the old vertex. One that is
    // tolerant already is kept and at most widened; a plain one hands its point on to the new
    // vertex.
    double const gap = detail::vertex_gap(vertex);
    if (is_TVERTEX(vertex)) {
        auto* const own = static_cast<TVERTEX*>(vertex);
        widen(own, detail::tolerance_for(gap));
        return own;
    }
    detail::need(vertex->geometry());
    TVERTEX* const now = new TVERTEX(vertex->geometry(), detail::tolerance_for(gap));
    detail::replace(vertex, now);
    return now;
}

void widen_end(EDGE const* edge, VERTEX* vertex, double end_param) {
    if (!vertex || !vertex->geometry()) return;
    double const gap = vertex->geometry()->coords().distance_to_point(edge->position_at(end_param));
    // A gap that the vertex allows for changes nothing. Otherwise the vertex may be replaced, so
    // the pointer that the caller passed may no longer be the edge's.
    if (detail::exceeds(gap, vertex->tolerance())) tolerant_form(vertex);
}

TEDGE* tolerant_form(EDGE* edge, optional_ref<double const> tol) {
    bool const done = is_TEDGE(edge);
    // A plain edge needs a curve and at least one side with a surface, or there is nothing to
    // measure and null comes back. One that is tolerant already skips this.
    if (!done && (!detail::shape_of(edge) || sides_of(edge).empty())) return nullptr;

    TEDGE* now = done ? static_cast<TEDGE*>(edge) : nullptr;
    if (!done) {
        now = new TEDGE(edge->start(), edge->end(), edge->geometry(), edge->sense(), 9, edge->param_range());
        detail::replace(edge, now);
        // A given tolerance is taken as it is, unmeasured, and only for an edge made tolerant
        // here. Without one the edge starts at zero and is widened below.
        now->set_tolerance(tol ? *tol : 0.0);
    }
    // A plain coedge may have been put on a tolerant edge since.
    for (COEDGE* coedge : detail::ring(now)) make_tolerant(coedge);
    if (detail::shape_of(now)) {
        // The vertices are read from the edge at each call. On a closed edge the first call may
        // have put a tolerant vertex in place of the one that both ends share.
        widen_end(now, now->start(), now->start_param());
        widen_end(now, now->end(), now->end_param());
    }
    add_pcurves(now);
    // Comes after the traces are added, because the measurement also looks at how far these lie
    // from the edge.
    if (!tol) widen(now, detail::needed_tolerance(now));
    detail::touch(now);
    return now;
}

// The gap, as far as the entity's own tolerance doesn't answer for it.
template <class Entity>
double unmet(Entity const* entity, double gap) {
    // What the tolerance covers counts as no error, and what it doesn't counts in full: with a
    // tolerance of 0.01, a gap of 0.009 gives 0, and one of 0.05 gives 0.05, not the 0.04 beyond.
    // A tolerance of zero covers nothing.
    double const own = entity->tolerance();
    return own > 0.0 && !detail::exceeds(gap, own) ? 0.0 : gap;
}

// Lists what exceeds the tolerance, and what took its place at the same index.
template <class Entity, class Gap, class Replace>
void check_errors(ENTITY_LIST const& asked, ENTITY_LIST& bad, ENTITY*& worst, optional_ref<double> worst_error,
                  double tol, optional_ref<ENTITY_LIST> replacements, Gap const& gap, Replace const& replace) {
    // The search for the worst starts at the limit itself. If nothing exceeds it, the caller's
    // worst and its error stay untouched.
    double largest = tol;
    for (ENTITY* entity : asked) {
        if (entity->dead()) continue;
        Entity* const each = static_cast<Entity*>(entity);
        double const error = gap(each);
        // Written as a negation so that an error that is not a number is passed over too.
        if (!(error > tol)) continue;
        ENTITY* const now = replacements ? replace(each, error) : nullptr;
        // Where a replacement is wanted but can't be made, the entity is left out of both lists,
        // which keeps their indices in step.
        if (replacements && !now) continue;
        bad.add(each, 0);
        if (replacements) replacements->add(now, 0);
        // Of equal errors the first stays the worst.
        if (error <= largest) continue;
        largest = error;
        worst = now ? now : each;
        worst_error.set(error);
    }
}

} // namespace

namespace detail {

// Adds a little to the gap so that a new measurement stays within: 0.5 gives 0.502. A gap of zero
// still gives QEBresabs.
double tolerance_for(double gap) { return std::max(1.004 * gap, QEBresabs); }

bool exceeds(double gap, double tolerance) { return gap > tolerance + QEBresabs; }

edge_fit fit_of(EDGE const* edge) {
    if (!shape_of(edge)) return {};
    // The kept answer holds as long as the shape hasn't changed since its moment. A moment of 0
    // means that there is none.
    if (edge->m_fit.moment > 0 && !shape_changed_since(edge, edge->m_fit.moment)) return edge->m_fit;

    std::vector<COEDGE*> const sides = sides_of(edge), all = ring(edge);
    // The answer on traces starts as yes only if no coedge was dropped from the sides.
    edge_fit fit{0.0, sides.size() == all.size(), moment()}; // along a seam one trace doesn't tell of the other
    bool is_sure = true;
    // The question stands before the old answer, so it is still asked after an earlier one has
    // failed. The gap then covers whatever could be measured.
    auto const ask = [&](auto const& question) { is_sure = error_trap(question).ok() && is_sure; };
    for (COEDGE const* side : sides)
        ask([&] {
            bool keeps_to_trace = false;
            double const gap = side_gap(edge, side, curve_range(edge), keeps_to_trace);
            // A missing trace is no evidence against the others. Only one that is there and strays
            // turns the answer to no.
            if (side->geometry() && !keeps_to_trace) fit.along_traces = false;
            fit.gap = std::max({fit.gap, gap, pole_gap(side)});
        });
    // Asks all coedges, not one for each surface: the two along a seam share a surface, and either
    // trace may be the one that is off.
    for (COEDGE const* side : all) ask([&] { fit.gap = std::max(fit.gap, seam_gap(side)); });
    // An incomplete answer is returned but not kept, so the next call measures again.
    if (!is_sure) return {fit.gap, false, 0};
    return edge->m_fit = fit;
}

double edge_gap(EDGE const* edge) { return fit_of(edge).gap; }

double needed_tolerance(EDGE const* edge) {
    double const gap = edge_gap(edge);
    double farthest = gap;
    for (COEDGE const* side : ring(edge))
        error_trap([&] {
            // A trace up to twice as far off as the edge is covered too. With a gap of 0.01, a
            // trace off by 0.015 raises the tolerance to 0.01506; one off by 0.05 is taken for a
            // bad trace and leaves it at 0.01004. A trace that can't be measured is passed over.
            if (double const off = track_gap(side); off <= 2.0 * gap) farthest = std::max(farthest, off);
        });
    return tolerance_for(farthest);
}

double vertex_gap(VERTEX const* vertex) {
    if (!vertex || !vertex->geometry()) return 0.0;
    QEBposition const point = vertex->geometry()->coords();
    double largest = 0.0;
    auto const measure = [&](QEBposition const& end) { largest = std::max(largest, point.distance_to_point(end)); };
    for (EDGE* edge : edges_at(vertex)) {
        if (!shape_of(edge)) continue;
        // Two separate tests, since a closed edge has the same vertex at both ends and each end
        // may lie at another distance.
        if (edge->start() == vertex) measure(edge->position_at(edge->start_param()));
        if (edge->end() == vertex) measure(edge->position_at(edge->end_param()));
        for (COEDGE* coedge : on_ring(edge)) {
            // A tolerant coedge can have a 3-D curve of its own, which need not end where the edge
            // does.
            if (!is_TCOEDGE(coedge)) continue;
            if (coedge->start() == vertex) measure(coedge->start_position());
            if (coedge->end() == vertex) measure(coedge->end_position());
        }
    }
    return largest;
}

double track_gap(COEDGE const* coedge, double slight) {
    traced_side const traced(coedge);
    if (!traced.is_there()) return 0.0;
    EDGE const* const edge = coedge->edge();
    std::vector<double> places = places_along(*shape_of(edge), curve_range(edge));
    // The places count along the curve and are turned to the coedge's parameters before the
    // middles join them, as these are in the coedge's already.
    if (edge->sense() != coedge->sense())
        for (double& t : places) t = -t;
    std::vector<double> const more = traced.between_kinks();
    places.insert(places.end(), more.begin(), more.end());
    std::sort(places.begin(), places.end());
    // Places closer than a millionth of the whole stretch count as one. Sorting comes first, as
    // the test takes the later minus the earlier and compares neighbours only.
    double const same = 1e-6 * (places.back() - places.front());
    places.erase(std::unique(places.begin(), places.end(), [&](double a, double b) { return b - a < same; }),
                 places.end());
    auto const gap = [&](double t) { return traced.gap(t); };
    return greatest_value(places, slight, gap, gap);
}

bool strays(COEDGE const* coedge, double share) {
    EDGE const* const edge = coedge->edge();
    // The kept fit answers the common case without measuring the trace again.
    if (!edge || !coedge->geometry() || fit_of(edge).along_traces) return false;
    double const within = edge->tolerance() + QEBresabs, gap = track_gap(coedge, within);
    // The trace must be farther off than the edge allows, and also farther than a share of the
    // edge's length or QEBresfit, whichever is less. So on a short edge a smaller distance is
    // enough.
    return gap > within && gap > std::min(share * edge->length(), QEBresfit);
}

} // namespace detail

double calculate_edge_error(EDGE* edge, double, int, int) { return detail::edge_gap(edge); }

outcome api_get_edges_needing_tolerization(ENTITY_LIST const& edges, ENTITY_LIST& needy, double tol,
                                           TolmOptions const*) {
    return api_call("api_get_edges_needing_tolerization", [&] {
        if (auto const forced = forced_answer("api_get_edges_needing_tolerization"); forced && !forced->empty()) {
            // A forced answer replaces the measurement: other than 0 lists the edges as they were
            // given, 0 lists none.
            if (forced->front()) needy.add(edges);
            return;
        }
        ENTITY_LIST found;
        for (ENTITY* entity : edges) {
            if (!is_EDGE(entity) || entity->dead()) continue;
            EDGE* const edge = static_cast<EDGE*>(entity);
            // A tolerant edge is listed only if it strays beyond what it allows already. With tol
            // 0.001 and an edge tolerance of 0.01, the limit is 0.01 and QEBresabs.
            if (strays_inside(edge, std::max(tol, edge->tolerance() + QEBresabs))) found.add(edge);
        }
        // Collected apart and added here, so a failure halfway leaves the caller's list alone.
        needy.add(found);
    });
}

bool replace_edge_with_tedge(EDGE* edge, int, int, TEDGE*& out, optional_ref<double const> tol,
                             tolerize_options const*) {
    TOLMExceptionCheck("replace_edge_with_tedge");
    if (auto const forced = forced_answer("replace_edge_with_tedge"); forced && !forced->empty()) {
        // A forced answer makes no edge, so out is null even when true is returned.
        out = nullptr;
        return forced->front() != 0;
    }
    TEDGE* const now = edge ? tolerant_form(edge, tol) : nullptr;
    // Here out keeps its old value, unlike in the forced case. It counts only after true.
    if (!now) return false;
    out = now;
    return true;
}

outcome api_replace_edge_with_tedge(EDGE* edge, TEDGE*& out, TolmOptions const*) {
    int reported = 0;
    outcome const result = api_call("api_replace_edge_with_tedge", [&] {
        if (auto const forced = forced_answer("api_replace_edge_with_tedge"); forced && !forced->empty())
            reported = forced->front();
        // Cleared before the checks, so a failed call leaves null and no stale pointer.
        out = nullptr;
        detail::need(edge);
        TEDGE* const now = tolerant_form(edge, NULL_REF);
        detail::need(now);
        out = now;
    });
    // A forced number is reported only after the replacement has worked, and the new edge stays in
    // place. A real failure goes first.
    return result.ok() && reported ? outcome(reported) : result;
}

outcome api_replace_edge_with_tedge(EDGE* edge, TolmOptions const* options) {
    TEDGE* now = nullptr;
    return api_replace_edge_with_tedge(edge, now, options);
}

outcome api_replace_tedge_with_edge(TEDGE* edge, EDGE*& out, TolmOptions const*) {
    return api_call("api_replace_tedge_with_edge", [&] {
        detail::need(edge);
        EDGE* const now = new EDGE(edge->start(), edge->end(), edge->geometry(), edge->sense(), 9, edge->param_range());
        detail::replace(edge, now);
        // The ring is read from the new edge, which has taken over the coedges. Those that were
        // tolerant become plain again, while the vertices are passed on as they are and may stay
        // tolerant.
        for (COEDGE* coedge : detail::ring(now))
            if (is_TCOEDGE(coedge)) detail::replace(coedge, new COEDGE);
        detail::touch(now);
        out = now;
    });
}

outcome api_replace_vertex_with_tvertex(VERTEX* vertex, TVERTEX*& out, TolmOptions const*) {
    return api_call("api_replace_vertex_with_tvertex", [&] {
        detail::need(vertex);
        out = tolerant_form(vertex);
    });
}

void update_edge_tolerance(EDGE* edge, int) {
    // Sets the measured value outright, so the tolerance can shrink here, which widen never lets
    // it. Plain edges are ignored, so callers needn't ask first.
    if (is_TEDGE(edge)) static_cast<TEDGE*>(edge)->set_tolerance(detail::needed_tolerance(edge));
}

void update_vertex_tolerance(VERTEX* vertex, int) {
    // Like the one for edges, it may narrow the tolerance and passes over plain vertices.
    if (is_TVERTEX(vertex))
        static_cast<TVERTEX*>(vertex)->set_tolerance(detail::tolerance_for(detail::vertex_gap(vertex)));
}

void update_tolerance(ENTITY* entity, int) {
    ENTITY_LIST edges, vertices;
    get_edges(entity, edges);
    get_vertices(entity, vertices);
    for (ENTITY* edge : edges) update_edge_tolerance(static_cast<EDGE*>(edge));
    for (ENTITY* vertex : vertices) update_vertex_tolerance(static_cast<VERTEX*>(vertex));
}

void check_edge_error(ENTITY_LIST const& edges, ENTITY_LIST& bad, ENTITY*& worst, optional_ref<double> worst_error,
                      double tol, int, optional_ref<ENTITY_LIST> replacements, int, teo_data*) {
    // An edge whose own tolerance covers its gap reports zero, so it is not listed again.
    // Replacements take their tolerance from the measurement, not from tol.
    check_errors<EDGE>(
        edges, bad, worst, worst_error, tol, replacements,
        [](EDGE* edge) { return unmet(edge, detail::edge_gap(edge)); },
        [](EDGE* edge, double) { return tolerant_form(edge, NULL_REF); });
}

void check_vertex_error(ENTITY_LIST const& vertices, ENTITY_LIST& bad, ENTITY*& worst, optional_ref<double> worst_error,
                        double tol, int, optional_ref<ENTITY_LIST> replacements, int, optional_ref<int>,
                        optional_ref<error_info_list>, teo_data*) {
    // A vertex that is tolerant but too narrow is widened and listed as its own replacement.
    check_errors<VERTEX>(
        vertices, bad, worst, worst_error, tol, replacements,
        [](VERTEX* vertex) { return unmet(vertex, detail::vertex_gap(vertex)); },
        [](VERTEX* vertex, double) { return tolerant_form(vertex); });
}

namespace {

// Runs a check on lists of its own, so that a failure leaves the caller's as they were.
template <class Check>
outcome checked(char const* function, ENTITY_LIST& bad, ENTITY*& worst, double& worst_error, ENTITY_LIST& replacements,
                Check const& check) {
    return api_call(function, [&] {
        ENTITY_LIST found, made;
        // The search starts from copies of the caller's values, which go back unchanged if nothing
        // exceeds the limit. The caller's variables are written once the check has come through.
        ENTITY* largest = worst;
        double error = worst_error;
        check(found, largest, error, made);
        bad.add(found, 0);
        replacements.add(made, 0);
        worst = largest;
        worst_error = error;
    });
}

} // namespace

outcome api_check_edge_errors(ENTITY_LIST const& edges, ENTITY_LIST& bad, ENTITY*& worst, double& worst_error,
                              double tol, int, ENTITY_LIST& replacements, TolmOptions const*) {
    return checked("api_check_edge_errors", bad, worst, worst_error, replacements,
                   [&](ENTITY_LIST& found, ENTITY*& largest, double& error, ENTITY_LIST& made) {
                       // The list for replacements is always passed on, so this call changes the
                       // model: each edge it lists has been made tolerant.
                       check_edge_error(edges, found, largest, error, tol, 0, made, 0, nullptr);
                   });
}

outcome api_check_vertex_errors(ENTITY_LIST const& vertices, ENTITY_LIST& bad, ENTITY*& worst, double& worst_error,
                                double tol, int, ENTITY_LIST& replacements, TolmOptions const*) {
    return checked("api_check_vertex_errors", bad, worst, worst_error, replacements,
                   [&](ENTITY_LIST& found, ENTITY*& largest, double& error, ENTITY_LIST& made) {
                       // Here too the vertices listed are replaced or widened, not just reported.
                       check_vertex_error(vertices, found, largest, error, tol, 0, made, 0, NULL_REF, NULL_REF,
                                          nullptr);
                   });
}
