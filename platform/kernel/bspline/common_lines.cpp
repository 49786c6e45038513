/*
 * Finds lines that lie on two surfaces at once by trying candidates instead of intersecting. The
 * candidates are the straight line between the two points and the parameter lines of either
 * surface through them. try_line keeps those that meet both points and stay close to both surfaces
 * in between, and lines() sorts these by their miss and drops repeats of a better one. It moves
 * the curves out of m_found, so a line_search serves for one call.
 */
#include "platform/kernel/bspline/common_lines.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <utility>

#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/runtime/numbers.h"

namespace detail {

namespace {

class line_search {
public:
    line_search(surface const& s1, surface const& s2, QEBposition const& start, QEBposition const& end,
                double tolerance, double largest_lean)
        : m_s1(s1), m_s2(s2), m_start(start), m_end(end), m_tolerance(tolerance), m_largest_lean(largest_lean) {}

    std::vector<std::unique_ptr<curve>> lines() {
        if (is_plane(&m_s1) && is_plane(&m_s2)) return {}; // on one plane faces may meet anywhere
        // A ring has no direction to normalise, because its start and end coincide.
        if (!m_is_ring) try_line(std::make_unique<straight>(m_start, normalise(m_end - m_start)));
        for (surface const* const s : {&m_s1, &m_s2})
            for (QEBposition const& through : {m_start, m_end}) {
                // A line along u has a fixed v, so it is picked by the v of the point, and the
                // other way round. When both points lie on one parameter line it is tried twice,
                // and the repeat drops out below.
                QEBpar_pos const uv = s->param(through);
                try_line(std::unique_ptr<curve>(s->u_param_line(uv.v)));
                try_line(std::unique_ptr<curve>(s->v_param_line(uv.u)));
            }
        // Stable, so that among equal misses the line tried first wins, and the straight one is
        // tried before the others.
        std::ranges::stable_sort(m_found, {}, &found::miss);
        std::vector<found> best;
        for (found& each : m_found)
            if (std::ranges::none_of(best, [&](found const& known) {
                    return runs_along(each, known) || runs_along(known, each); // of a ring either way may be the better
                }))
                best.push_back(std::move(each));
        std::vector<std::unique_ptr<curve>> lines;
        for (found& each : best) lines.push_back(std::move(each.line));
        return lines;
    }

private:
    struct found {
        std::unique_ptr<curve> line;
        double from, to; // the stretch that lies on both surfaces
        double miss;
    };

    void try_line(std::unique_ptr<curve> line) {
        if (!line) return;
        double const from = place_on(*line, m_start), to = place_on(*line, m_end);
        double const ends = std::max(line->eval_position(from).distance_to_point(m_start),
                                     line->eval_position(to).distance_to_point(m_end));
        if (ends > m_tolerance || (m_is_ring && !line->closed())) return;
        // Starts with an endless miss, so a line none of whose ways fits is refused after the
        // loop. On a tie the first way stays.
        found best{nullptr, from, to, HUGE_VAL};
        for (auto const& [low, high] : ways(*line, from, to))
            if (double const miss = std::max(ends, miss_between(*line, low, high)); miss < best.miss)
                best = {nullptr, low, high, miss};
        if (best.miss > m_tolerance) return;
        best.line = std::move(line);
        m_found.push_back(std::move(best));
    }

    // Of a ball's meridians only half belongs to the line, and the nearest place may lie beyond its pole.
    static double place_on(curve const& line, QEBposition const& p) {
        QEBinterval const range = line.param_range();
        double const t = line.param(p);
        return line.periodic() || !range.is_finite() ? t : std::clamp(t, range.low(), range.high());
    }

    // Round a closed line two ways lead to the end.
    std::vector<std::pair<double, double>> ways(curve const& line, double from, double to) const {
        double const turn = line.param_period();
        if (m_is_ring)
            return {turn > 0 ? std::pair(from, from + turn)
                             : std::pair(line.param_range().low(), line.param_range().high())};
        if (turn == 0) return {{from, to}};
        // With a period of 360, going from 10 to 100 gives the ways 10 to 100 and 10 to -260.
        // Going from 100 to 10 gives 100 to 10 and 100 to 370. So a stretch may run downwards or
        // leave the base range.
        return {{from, to}, {from, to < from ? to + turn : to - turn}};
    }

    double miss_between(curve const& line, double from, double to) const {
        int constexpr steps = 8;
        double most = 0;
        for (int i = 1; i < steps; ++i) { // an end may lie at a pole, which has any normal
            QEBposition const p = line.eval_position(std::lerp(from, to, double(i) / steps));
            QEBposition foot1, foot2;
            QEBunit_vector normal1, normal2;
            m_s1.point_perp(p, foot1, normal1);
            m_s2.point_perp(p, foot2, normal2);
            // The cross product of two unit normals is as long as the sine of the angle between
            // them, so opposite normals count as a touch. With a largest lean of 1 no angle is
            // refused.
            if ((normal1 * normal2).len() > m_largest_lean + QEBresnor) return HUGE_VAL;
            most = std::max({most, p.distance_to_point(foot1), p.distance_to_point(foot2)});
            // Not the full maximum, but already enough for try_line to refuse this way.
            if (most > m_tolerance) return most;
        }
        return most;
    }

    // Each line may be off by the tolerance, and in opposite directions, hence twice that between
    // them.
    bool runs_along(found const& each, found const& other) const {
        return std::ranges::all_of(std::initializer_list<double>{0.2, 0.5, 0.7}, [&](double share) {
            return other.line->test_point_tol(each.line->eval_position(std::lerp(each.from, each.to, share)),
                                              2 * m_tolerance);
        });
    }

    surface const &m_s1, &m_s2;
    // Has to stay declared before m_is_ring, which is computed from both points: members are
    // initialised in the order of their declaration.
    QEBposition const m_start, m_end;
    bool const m_is_ring = m_start.distance_to_point(m_end) == 0.0; // else a short edge would become one
    double const m_tolerance, m_largest_lean;
    std::vector<found> m_found;
};

} // namespace

std::vector<std::unique_ptr<curve>> common_lines(surface const& s1, surface const& s2, QEBposition const& start,
                                                 QEBposition const& end, double tolerance, double largest_lean) {
    return line_search(s1, s2, start, end, tolerance, largest_lean).lines();
}

} // namespace detail
