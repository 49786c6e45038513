#include "platform/kernel/bspline/surface_trail.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "platform/kernel/bspline/sampling.h"
#include "platform/kernel/runtime/numbers.h"

namespace detail {

namespace {

// As a share of the curve's range: what lies that near to a pole belongs to it.
constexpr double clear_of_pole = 1e-4;

double unwrapped(double value, double period, double beside) {
    return period > 0 ? value - std::round((value - beside) / period) * period : value;
}

} // namespace

surface_trail::surface_trail(curve_eval const& curve, QEBinterval const& range, std::vector<double> const& breaks,
                             foot_target const& target, double tol, optional_ref<QEBpar_pos const> start)
    : m_curve(curve), m_range(range), m_target(target), m_walker(target) {
    if (start) m_walker.start(*start, position(range.low()));
    std::vector<station> const stations = path(breaks);
    double const clear = clear_of_pole * m_range.length();
    double from = m_range.low();
    passage const* behind = nullptr;
    std::vector<passage> const on_the_way = passages(stations);

    auto const way_off = [&](passage const* at, double t, double way) {
        return at ? way_clear_of(
                        *at->where, [&](double place) { return position(place); }, t, way)
                  : 0.0;
    };
    auto const cover = [&](double to, passage const* ahead) {
        double const way = to - from, after = way_off(behind, from, way), before = way_off(ahead, to, -way);
        if (way < 4 * clear ||
            after - before >= 0.25 * way) { // too short to read anything off, or it stays at the pole
            walk(stations, from, to);
            return;
        }
        walk(stations, from + after, to + before);
        if (behind) settle_end(from, after, *behind);
        if (ahead) settle_end(to, before, *ahead);
    };
    for (passage const& p : on_the_way) {
        if (p.t <= m_range.low()) {
            behind = &p;
            continue;
        }
        if (p.t >= m_range.high()) break;
        QEBposition unused;
        QEBvector slope, second;
        m_curve(p.t, unused, slope, second);
        double const least = 1e-9 * std::max(m_range.length(), std::abs(p.t));
        double const half = std::clamp(0.25 * tol / std::max(slope.len(), QEBresmch), least, clear);
        cover(p.t - half, &p);
        m_bridges.push_back({p.t - half, p.t + half});
        from = p.t + half;
        behind = &p;
    }
    bool const ends_on_pole = !on_the_way.empty() && on_the_way.back().t >= m_range.high();
    cover(m_range.high(), ends_on_pole ? &on_the_way.back() : nullptr);
}

QEBposition surface_trail::position(double t) const {
    QEBposition p;
    QEBvector d1, d2;
    m_curve(t, p, d1, d2);
    return p;
}

// From the surface at a place of the curve straight through to the other side of the turn, where that is nearest.
double surface_trail::width_at(QEBposition const& p, foot_walker& scout) const {
    QEBpar_vec const& turn = m_target.periods;
    if (turn.len_sq() == 0.0) return HUGE_VAL;
    QEBpar_pos const foot = scout.step(p), here = foot + scout.home_shift(foot), middle = m_target.range.mid();
    QEBposition const place = m_target.point(here);
    auto const across = [&](double half_u, double half_v) {
        QEBpar_pos const there{here.u + (here.u < middle.u ? half_u : -half_u),
                               here.v + (here.v < middle.v ? half_v : -half_v)};
        return place.distance_to_point(m_target.point(there));
    };
    return std::min(turn.du > 0.0 ? across(turn.du / 2, 0.0) : HUGE_VAL,
                    turn.dv > 0.0 ? across(0.0, turn.dv / 2) : HUGE_VAL);
}

// Half a period must be a safe bound for the way in parameters from one station to the next. So the curve hardly leaves
// the chord between them, also as measured by a slender surface, round which it may wind often on a long chord. And the
// chord is no longer than its distance from a pole, round which the parameters turn fast. The bow is measured at an odd
// fraction of the way, or a step of whole turns would pass for a straight one.
bool surface_trail::short_enough(station const& a, station const& b, foot_walker& scout) const {
    constexpr double probe = 0.382;
    QEBvector const chord = b.p - a.p;
    double const bow = (position(a.t + probe * (b.t - a.t)) - (a.p + chord * probe)).len();
    if (bow > 0.25 * chord.len() + QEBresabs) return false;
    if (bow > QEBresabs && bow > 0.25 * width_at(a.p, scout)) return false;
    return std::all_of(m_target.poles.begin(), m_target.poles.end(), [&](singular_line const& where) {
        double const share = std::clamp(dot(where.point - a.p, chord) / std::max(chord.len_sq(), 1e-300), 0.0, 1.0);
        return chord.len() <= (a.p + chord * share).distance_to_point(where.point) + QEBresabs;
    });
}

std::vector<surface_trail::station> surface_trail::path(std::vector<double> const& breaks) const {
    constexpr int steps = 16;
    std::vector<double> goals;
    for (int i = 1; i <= steps; ++i) goals.push_back(m_range.interpolate(double(i) / steps));
    std::copy_if(breaks.begin(), breaks.end(), std::back_inserter(goals),
                 [&](double t) { return t > m_range.low() && t < m_range.high(); });
    std::sort(goals.begin(), goals.end());
    double const shortest = m_range.length() / 4096;
    foot_walker scout(m_target);
    std::vector<station> result{{m_range.low(), position(m_range.low())}};
    for (double const goal : goals) {
        while (result.back().t < goal) {
            station const last = result.back();
            station next{goal, position(goal)};
            while (next.t - last.t > shortest && !short_enough(last, next, scout)) {
                next.t = last.t + (next.t - last.t) / 2;
                next.p = position(next.t);
            }
            result.push_back(next);
        }
    }
    return result;
}

// Where the curve runs through a pole, ascending.
std::vector<surface_trail::passage> surface_trail::passages(std::vector<station> const& stations) const {
    std::vector<passage> result;
    for (singular_line const& where : m_target.poles) {
        auto const meets = [&](double t) { return where.holds(position(t)); };
        bool const at_low = meets(m_range.low()), at_high = meets(m_range.high());
        if (at_low) result.push_back({m_range.low(), &where});
        if (at_high) result.push_back({m_range.high(), &where});
        for (std::size_t i = 1; i < stations.size(); ++i) {
            station const &a = stations[i - 1], &b = stations[i];
            double const to_a = a.p.distance_to_point(where.point), to_b = b.p.distance_to_point(where.point);
            if (to_a + to_b > 2 * a.p.distance_to_point(b.p) + QEBresabs) continue;
            if (where.holds(a.p) && where.holds(b.p)) continue; // it stays there
            double const t =
                nearest_on_curve(m_curve, QEBinterval(a.t, b.t), 0.0, {a.t, (a.t + b.t) / 2, b.t}, where.point);
            // What lies beside an end of the curve or beside the last passage is the same meeting.
            double const apart = clear_of_pole * m_range.length();
            bool const known = std::any_of(result.begin(), result.end(),
                                           [&](passage const& p) { return std::abs(p.t - t) < 4 * apart; });
            if (!known && meets(t)) result.push_back({t, &where});
        }
    }
    std::sort(result.begin(), result.end(), [](passage const& a, passage const& b) { return a.t < b.t; });
    return result;
}

void surface_trail::walk(std::vector<station> const& stations, double low, double high) {
    // A curve often starts on a seam, where a search finds either side. The way there from its middle tells which one
    // is meant.
    if (m_known.empty() && !m_walker.has_started())
        for (auto s = stations.rbegin(); s != stations.rend(); ++s)
            if (s->t > low && s->t <= low + (high - low) / 2) m_known[s->t] = m_walker.step(s->p);
    m_known[low] = m_walker.step(position(low));
    for (station const& s : stations) {
        if (s.t <= low || s.t >= high) continue;
        if (auto const known = m_known.find(s.t); known != m_known.end())
            m_walker.start(known->second, s.p);
        else
            m_known[s.t] = m_walker.step(s.p);
    }
    if (high > low) m_known[high] = m_walker.step(position(high));
}

// Both borders of a ring whose tube touches its axis are one point: the curve ends at the one beside which it came.
double surface_trail::border_at(passage const& at, double beside) const {
    double const period = at.where->of_u ? m_target.periods.du : m_target.periods.dv;
    double nearest = unwrapped(at.where->value, period, beside);
    for (singular_line const& other : m_target.poles) {
        double const value = unwrapped(other.value, period, beside);
        if (other.of_u == at.where->of_u && other.holds(at.where->point) &&
            std::abs(value - beside) < std::abs(nearest - beside))
            nearest = value;
    }
    return nearest;
}

// The foot at t, on or right beside a pole. Its free parameter continues, straight, what two places further inside
// show.
void surface_trail::settle_end(double t, double inwards, passage const& at) {
    QEBpar_pos const near = m_known.at(t + inwards);
    QEBpar_pos const far = continued(t + 2 * inwards, near);
    QEBpar_pos uv = continued(t, near);
    at.where->free_of(uv) = 2 * at.where->free_of(near) - at.where->free_of(far);
    if (t == at.t) at.where->fixed_of(uv) = border_at(at, at.where->fixed_of(near));
    m_known[t] = uv;
}

QEBpar_pos surface_trail::continued(double t, QEBpar_pos const& beside) const {
    found_foot const found = m_target.foot(position(t), beside);
    singular_line const* const pole = m_target.pole_at(found);
    QEBpar_pos uv = found.uv;
    uv.u = pole && !pole->of_u ? beside.u : unwrapped(uv.u, m_target.periods.du, beside.u);
    uv.v = pole && pole->of_u ? beside.v : unwrapped(uv.v, m_target.periods.dv, beside.v);
    return uv;
}

QEBpar_pos surface_trail::at(double t) {
    auto const above = m_known.lower_bound(t);
    if (above != m_known.end() && above->first == t) return above->second;
    if (above == m_known.begin()) return continued(t, above->second);
    auto const below = std::prev(above);
    if (above == m_known.end()) return continued(t, below->second);

    for (bridge const& b : m_bridges) {
        if (t < b.from || t > b.to) continue;
        QEBpar_pos const start = m_known.at(b.from), end = m_known.at(b.to);
        double const share = (t - b.from) / (b.to - b.from);
        return start + QEBpar_vec{share * (end.u - start.u), share * (end.v - start.v)};
    }
    QEBpar_vec const way = above->second - below->second;
    double const share = (t - below->first) / (above->first - below->first);
    return m_known[t] = continued(t, below->second + QEBpar_vec{share * way.du, share * way.dv});
}

std::vector<double> surface_trail::bridge_ends() const {
    std::vector<double> ends;
    for (bridge const& b : m_bridges) ends.insert(ends.end(), {b.from, b.to});
    return ends;
}

} // namespace detail
