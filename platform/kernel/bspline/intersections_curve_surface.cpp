// Where a curve meets a surface.

#include "platform/kernel/bspline/intersections.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "platform/kernel/bspline/dense_solve.h"
#include "platform/kernel/bspline/least_value.h"
#include "platform/kernel/bspline/records.h"
#include "platform/kernel/bspline/sampling.h"
#include "platform/kernel/runtime/entry_check.h"
#include "platform/kernel/runtime/numbers.h"

// The curve is sampled by its distance from the surface. That distance changes by no more than the way along the curve,
// so most stretches are ruled out at once; the others are halved until they show a change of side or a lowest point.

namespace {

struct sample {
    double t = 0;
    QEBposition p;
    QEBvector slope;
    QEBpar_pos uv;
    QEBvector normal;
    double height = 0;   // above the surface, along its normal
    double distance = 0; // from the nearest point of the surface
    bool on = false;     // within tolerance
    bool beside = false; // the nearest point lies on a border: the sample has no side

    bool same_side(sample const& o) const { return (height > 0) == (o.height > 0); }
    // How fast the distance grows along the curve.
    double climb() const { return dot(slope, normal) * (height > 0 ? 1.0 : -1.0); }
};

struct hit {
    double t;
    QEBpar_pos uv;
    QEBposition p;
    bool touch;
};

// Samples a curve above a surface and reads the encounters off the samples.
class surface_probe {
public:
    surface_probe(curve const& c, surface const& s, QEBinterval const& inside, double tol)
        : m_curve(c), m_surface(s), m_inside(inside), m_tol(tol) {}

    // Only stretches that come near the box and the surface are looked at, each as one line of samples.
    std::vector<hit> hits(std::vector<double> const& stations, QEBbox const& box) {
        m_low = stations.front();
        m_high = stations.back();
        std::vector<hit> found;
        sample last;
        // So far from the surface was the last sample that the way from a to b stays out of reach.
        auto const far_off = [&](QEBposition const& a, QEBposition const& b) {
            double const nearer = last.p.distance_to_point(a) + last.p.distance_to_point(b);
            return 2 * last.distance - nearer > reach_between(a, b);
        };
        for (std::size_t i = 0; i + 1 < stations.size();) {
            m_line.clear();
            for (; i + 1 < stations.size(); ++i) {
                QEBposition const a = m_curve.eval_position(stations[i]), b = m_curve.eval_position(stations[i + 1]);
                QEBbox const both = enlarge_box(QEBbox(a) | QEBbox(b), a.distance_to_point(b));
                if (!detail::overlap(both, box) || far_off(a, b)) break;
                if (m_line.empty()) {
                    m_line.push_back(last = at(stations[i]));
                    if (far_off(a, b)) break;
                }
                sample const next = at(stations[i + 1]);
                refine(last, next, 0);
                m_line.push_back(last = next);
            }
            if (m_line.empty())
                ++i;
            else
                read(found);
        }
        return found;
    }

private:
    sample at(double t, optional_ref<QEBpar_pos const> guess = NULL_REF) const {
        sample s;
        s.t = t;
        m_curve.eval(t, s.p, s.slope);
        QEBposition foot;
        QEBunit_vector normal;
        m_surface.point_perp(s.p, foot, normal, NULL_REF, guess, s.uv);
        s.normal = normal;
        QEBvector const off = s.p - foot;
        s.height = dot(off, normal);
        s.distance = off.len();
        s.on = s.distance <= m_tol;
        s.beside = !s.on && std::abs(s.height) < (1 - 1e-6) * s.distance;
        return s;
    }

    // Two places that are farther from the surface, together, have none of it between them.
    double reach_between(QEBposition const& a, QEBposition const& b) const {
        return 1.1 * a.distance_to_point(b) + 2 * m_tol;
    }
    bool out_of_reach(sample const& a, sample const& b) const {
        return a.distance + b.distance > reach_between(a.p, b.p);
    }

    // Much farther apart along the surface than in space are the feet of places at two walls of a rolled or folded one.
    // More of its walls may lie between them.
    bool at_two_walls(sample const& a, sample const& b) const {
        QEBposition foot;
        QEBvector d[2];
        m_surface.eval(a.uv, foot, d);
        auto const way = [](double from, double to, double period) {
            return period > 0 ? std::remainder(to - from, period) : to - from;
        };
        QEBvector const along = way(a.uv.u, b.uv.u, m_surface.param_period_u()) * d[0] +
                                way(a.uv.v, b.uv.v, m_surface.param_period_v()) * d[1];
        return along.len() > 8 * a.p.distance_to_point(b.p);
    }

    // Puts samples between a and b until the stretches between them can be read.
    void refine(sample const& a, sample const& b, int depth) {
        constexpr int most = 8;
        int const enough = a.beside || b.beside ? most : a.on && b.on ? 1 : a.on || b.on || a.same_side(b) ? 3 : 2;
        if (depth >= most || out_of_reach(a, b) || (depth >= enough && !at_two_walls(a, b))) return;
        sample const middle = at((a.t + b.t) / 2);
        refine(a, middle, depth + 1);
        m_line.push_back(middle);
        refine(middle, b, depth + 1);
    }

    void read(std::vector<hit>& found) const {
        for (std::size_t i = 0; i < m_line.size(); ++i) {
            if (m_line[i].on) {
                std::size_t last = i;
                while (last + 1 < m_line.size() && m_line[last + 1].on) ++last;
                read_run(i, last, found);
                i = last;
            } else if (i + 1 < m_line.size() && !m_line[i + 1].on) {
                read_gap(m_line[i], m_line[i + 1], found);
            }
        }
    }

    // Neighbouring samples within tolerance: a stretch inside the surface shows its two ends, anything shorter is one
    // hit that a sample happened to meet.
    void read_run(std::size_t first, std::size_t last, std::vector<hit>& found) const {
        sample const* const before = first > 0 ? &m_line[first - 1] : nullptr;
        sample const* const after = last + 1 < m_line.size() ? &m_line[last + 1] : nullptr;
        if (last >= first + 2) {
            sample const from = before ? leaving(m_line[first], *before) : m_line[first];
            sample const to = after ? leaving(m_line[last], *after) : m_line[last];
            if (from.t > m_inside.high() || to.t < m_inside.low()) return;
            add(from.t < m_inside.low() ? at(m_inside.low(), from.uv) : from, true, found);
            add(to.t > m_inside.high() ? at(m_inside.high(), to.uv) : to, true, found);
        } else if (before && after && !before->beside && !after->beside && !before->same_side(*after)) {
            add_crossing(*before, *after, found);
        } else {
            sample const& from = before ? *before : m_line[first];
            sample const& to = after ? *after : m_line[last];
            add_lowest(from, to, found);
        }
    }

    void read_gap(sample const& a, sample const& b, std::vector<hit>& found) const {
        if (out_of_reach(a, b)) return;
        if (a.beside || b.beside)
            add_lowest(a, b, found);
        else if (!a.same_side(b))
            add_crossing(a, b, found);
        else if (a.climb() < 0 && b.climb() > 0)
            add_lowest(a, b, found);
    }

    // The last sample within tolerance on the way from `inside` to `outside`.
    sample leaving(sample inside, sample outside) const {
        for (int i = 0; i < 40; ++i) {
            sample const middle = at((inside.t + outside.t) / 2, inside.uv);
            (middle.on ? inside : outside) = middle;
        }
        return inside;
    }

    // The root of `value` between two samples at which it has different signs: false position, with the weight of an
    // end that stays halved, and halving of the stretch where that is slow.
    template <class Value>
    sample root(sample a, sample b, Value const& value, bool is_folded = false) const {
        double va = value(a), vb = value(b);
        int kept = 0;
        for (int i = 0; i < 100 && std::abs(b.t - a.t) > 1e-15 * (std::abs(a.t) + std::abs(b.t)); ++i) {
            double const share = i % 4 == 3 ? 0.5 : std::clamp(va / (va - vb), 1e-3, 1 - 1e-3);
            double const t = a.t + share * (b.t - a.t);
            sample const next = is_folded ? at(t) : at(t, share < 0.5 ? a.uv : b.uv);
            double const vn = value(next);
            if (vn == 0) return next;
            if ((vn > 0) == (va > 0)) {
                a = next, va = vn;
                if (kept == 1) vb /= 2;
                kept = 1;
            } else {
                b = next, vb = vn;
                if (kept == 2) va /= 2;
                kept = 2;
            }
        }
        return a.distance < b.distance ? a : b;
    }

    // The least distance between two samples.
    sample lowest(sample const& a, sample const& b) const {
        if (!a.beside && !b.beside && a.same_side(b) && a.climb() < 0 && b.climb() > 0) {
            double const side = a.height > 0 ? 1.0 : -1.0;
            auto const climb = [&](sample const& s) { return side * dot(s.slope, s.normal); };
            sample const low = root(a, b, climb);
            // Between two sheets of the surface the climb jumps, and the place is wherever the guesses led.
            return std::abs(climb(low)) <= 1e-3 * low.slope.len() ? low : root(a, b, climb, true);
        }
        double const t = detail::least_at(a.t, b.t, [&](double at_t) { return at(at_t, a.uv).distance; });
        return std::min({a, b, at(t, a.uv)}, [](sample const& x, sample const& y) { return x.distance < y.distance; });
    }

    void add_crossing(sample const& a, sample const& b, std::vector<hit>& found) const {
        auto const height = [](sample const& s) { return s.height; };
        sample const crossing = root(a, b, height);
        // Beside a sharp fold the two may have their feet on different sides of it, and lead the search to the wrong
        // one.
        add(crossing.on ? crossing : root(a, b, height, true), false, found);
    }

    void add_lowest(sample const& a, sample const& b, std::vector<hit>& found) const {
        sample const low = lowest(a, b);
        bool const one_side = !a.on && !b.on && !a.beside && !b.beside && a.same_side(b);
        if (low.on || !one_side || low.same_side(a)) {
            add(low, one_side || std::abs(dot(low.slope, low.normal)) <= 1e-5 * low.slope.len(), found);
        } else { // the curve dips through the surface and comes back
            add_crossing(a, low, found);
            add_crossing(low, b, found);
        }
    }

    void add(sample const& s, bool touch, std::vector<hit>& found) const {
        if (!s.on) return; // the nearest point jumped to another part of the surface
        hit h{s.t, s.uv, s.p, touch};
        if (!touch) polish(h);
        bool const known = std::any_of(found.begin(), found.end(),
                                       [&](hit const& o) { return o.p.distance_to_point(h.p) < QEBresabs; });
        if (!known) found.push_back(h);
    }

    // Newton's method on C(t) = S(u, v): a crossing to the last digits.
    void polish(hit& h) const {
        double t = h.t;
        QEBpar_pos uv = h.uv;
        for (int round = 0; round < 4; ++round) {
            QEBposition on_curve, on_surface;
            QEBvector slope, d[2];
            m_curve.eval(t, on_curve, slope);
            m_surface.eval(uv, on_surface, d);
            std::array<std::array<double, 4>, 3> rows;
            for (int k = 0; k < 3; ++k) rows[k] = {slope[k], -d[0][k], -d[1][k], on_surface[k] - on_curve[k]};
            std::array<double, 3> step;
            if (!detail::solve<3>(rows, step)) return;
            t += step[0];
            uv = uv + QEBpar_vec{step[1], step[2]};
        }
        QEBposition const on_curve = m_curve.eval_position(t), on_surface = m_surface.eval_position(uv);
        double const gap = on_curve.distance_to_point(on_surface);
        bool const better = gap <= h.p.distance_to_point(m_surface.eval_position(h.uv));
        if (better && t >= m_low && t <= m_high && on_curve.distance_to_point(h.p) <= 10 * m_tol)
            h = {t, uv, on_curve, h.touch};
    }

    curve const& m_curve;
    surface const& m_surface;
    QEBinterval m_inside; // the part of the curve that counts
    double m_tol;
    double m_low = 0, m_high = 0;
    std::vector<sample> m_line;
};

} // namespace

curve_surf_int* d3_cu_sf_int(curve const& c, QEBinterval const& asked, surface const& s, QEBbox const& box,
                             double tol) {
    TOLMExceptionCheck("d3_cu_sf_int");
    if (c.undefined() || box.is_empty()) return nullptr;
    double const within = detail::tolerance_or(tol, QEBresabs);
    QEBbox const region = enlarge_box(box, within);
    // The search looks a little way round the box: in that of a flat face a crossing line would hardly leave the
    // tolerance, and pass for one that runs along.
    QEBbox const roomy = enlarge_box(region, 0.01 * region.diagonal() + 1e3 * QEBresabs);
    QEBinterval const range = detail::usable_range(c, asked, roomy), inside = detail::usable_range(c, asked, region);
    if (!range.is_finite() || range.is_empty() || inside.is_empty()) return nullptr;

    constexpr std::size_t fewest = 17;
    std::vector<double> stations = detail::stations(c, range.low(), range.high(), 4);
    if (stations.size() < fewest) stations = detail::stations(c, range.low(), range.high(), fewest - 1);
    std::vector<hit> hits = surface_probe(c, s, inside, within).hits(stations, region);

    QEBpar_box const limits = s.param_range();
    std::sort(hits.begin(), hits.end(), [](hit const& a, hit const& b) { return a.t < b.t; });
    std::vector<std::unique_ptr<curve_surf_int>> records;
    for (hit const& h : hits) {
        QEBpar_pos const uv = s.param(h.p);
        if (!(region >> h.p) || !(limits >> uv)) continue;
        records.push_back(std::make_unique<curve_surf_int>());
        records.back()->param = h.t;
        records.back()->uv = uv;
        records.back()->point = h.p;
        records.back()->kind = h.touch ? 0 : 1;
    }
    return detail::chain(records);
}
