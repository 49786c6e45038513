#include <algorithm>
#include <array>
#include <cmath>

#include "platform/kernel/bspline/box_sweep.h"
#include "platform/kernel/bspline/dense_solve.h"
#include "platform/kernel/bspline/findings.h"
#include "platform/kernel/bspline/least_value.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/messages.h"
#include "platform/kernel/runtime/numbers.h"

namespace detail {

namespace {

constexpr int grid = 24;

// Normals are compared along smooth stretches only: across a crease they may turn as they like. Each stretch is sampled
// inside, so a pole on the border is never met.
using stretch = std::vector<double>;

std::vector<stretch> stretches(QEBinterval const& range, double const* creases, int count, std::size_t spans) {
    std::vector<double> ends{range.low()};
    for (int i = 0; i < count; ++i)
        if (creases[i] > range.low() + QEBresnor && creases[i] < range.high() - QEBresnor) ends.push_back(creases[i]);
    ends.push_back(range.high());

    // Two places a span see every wave that the knots allow, up to a bound that keeps large surfaces affordable.
    int const places = std::clamp(int(2 * spans), grid, 4 * grid);
    std::vector<stretch> result;
    for (std::size_t i = 1; i < ends.size(); ++i) {
        double const from = ends[i - 1], length = ends[i] - from;
        int const own = std::max(4, int(std::lround(places * length / range.length())));
        stretch inside;
        for (int k = 0; k < own; ++k) inside.push_back(from + length * (k + 0.5) / own);
        result.push_back(std::move(inside));
    }
    return result;
}

class normal_field {
public:
    explicit normal_field(spline const& s) : m_surface(s) {
        if (s.def().type() == off_spl_sur::id()) m_base = static_cast<off_spl_sur const&>(s.def()).base();
    }

    QEBvector at(double u, double v) const {
        QEBposition p;
        QEBvector d[2];
        m_surface.eval({u, v}, p, d);
        return d[0] * d[1];
    }

    // An offset that points against its base has passed the centres of curvature: inside out.
    bool against_base(double u, double v, QEBvector const& normal) const {
        if (!m_base) return false;
        QEBposition p;
        QEBvector d[2];
        m_base->eval({u, v}, p, d);
        QEBvector const base_normal = d[0] * d[1];
        if (!(base_normal.len() > QEBresnor * d[0].len() * d[1].len()))
            sys_error(qebtolm_splsur_errmod.message_code(10));
        return dot(normal, base_normal) < 0;
    }

private:
    spline const& m_surface;
    surface const* m_base = nullptr;
};

// Whether the normal jumps to the other side somewhere between two places where it points to opposite ones, instead of
// turning round by way of the directions between.
template <class Normal>
bool flips(double low, double high, QEBvector at_low, QEBvector at_high, Normal const& normal) {
    for (int i = 0; i < 30; ++i) {
        double const middle = (low + high) / 2;
        QEBvector const between = normal(middle);
        bool const with_low = dot(between, at_low) > 0, with_high = dot(between, at_high) > 0;
        if (with_low && with_high) return false;
        if (with_low)
            low = middle, at_low = between;
        else
            high = middle, at_high = between;
    }
    return true;
}

// Looks along one line of samples; `normal(t)` is the normal between them.
template <class Normal>
void scan(stretch const& places, std::vector<QEBvector> const& normals, double limit, Normal const& normal,
          normal_findings& found) {
    auto const vanishes = [&](double low, double high) {
        auto const length = [&](double t) { return normal(t).len(); };
        return length(least_at(low, high, length)) < limit;
    };
    for (std::size_t i = 0; i < places.size() && !found.vanishes; ++i) {
        double const here = normals[i].len(), before = i > 0 ? normals[i - 1].len() : here;
        found.vanishes = here < limit;
        if (i == 0) continue;
        if (dot(normals[i - 1], normals[i]) < 0 &&
            flips(places[i - 1], places[i], normals[i - 1], normals[i], normal)) {
            found.turns_over = true;
            found.vanishes |= vanishes(places[i - 1], places[i]);
        }
        if (i + 1 == places.size()) continue;
        double const behind = normals[i + 1].len();
        bool const dips = here <= before && here <= behind && here < 0.5 * std::max(before, behind);
        if (dips) found.vanishes |= vanishes(places[i - 1], places[i + 1]);
    }
}

} // namespace

normal_findings look_at_normals(spline const& s, bs_surface_data const& net) {
    int in_u = 0, in_v = 0;
    double const* const creases_u = s.discontinuities_u(in_u, 1);
    double const* const creases_v = s.discontinuities_v(in_v, 1);
    std::vector<stretch> const along_u = stretches(s.param_range_u(), creases_u, in_u, net.u.runs.size());
    std::vector<stretch> const along_v = stretches(s.param_range_v(), creases_v, in_v, net.v.runs.size());

    normal_field const field(s);
    normal_findings found;
    for (stretch const& us : along_u) {
        for (stretch const& vs : along_v) {
            std::vector<std::vector<QEBvector>> columns(vs.size(), std::vector<QEBvector>(us.size()));
            std::vector<std::vector<QEBvector>> rows(us.size(), std::vector<QEBvector>(vs.size()));
            double sum = 0.0;
            for (std::size_t i = 0; i < us.size(); ++i)
                for (std::size_t j = 0; j < vs.size(); ++j) {
                    QEBvector const normal = rows[i][j] = columns[j][i] = field.at(us[i], vs[j]);
                    sum += normal.len();
                    found.against_base |= field.against_base(us[i], vs[j], normal);
                }
            double const limit = 1e-6 * sum / double(us.size() * vs.size());
            for (std::size_t i = 0; i < us.size(); ++i)
                scan(
                    vs, rows[i], limit, [&](double v) { return field.at(us[i], v); }, found);
            for (std::size_t j = 0; j < vs.size(); ++j)
                scan(
                    us, columns[j], limit, [&](double u) { return field.at(u, vs[j]); }, found);
        }
    }
    return found;
}

namespace {

struct facet {
    std::array<QEBposition, 3> corners;
    int i, j; // its cell
};

// Whether the stretch from a to b passes through the facet.
bool pierces(QEBposition const& a, QEBposition const& b, facet const& f) {
    QEBvector const way = b - a, e1 = f.corners[1] - f.corners[0], e2 = f.corners[2] - f.corners[0];
    QEBvector const across = way * e2;
    double const det = dot(e1, across);
    if (std::abs(det) <= 1e-12 * way.len() * e1.len() * e2.len()) return false;
    QEBvector const from = a - f.corners[0], turned = from * e1;
    double const x = dot(from, across) / det, y = dot(way, turned) / det, t = dot(e2, turned) / det;
    return x >= 0 && y >= 0 && x + y <= 1 && t >= 0 && t <= 1;
}

bool cross(facet const& a, facet const& b) {
    for (int k = 0; k < 3; ++k)
        if (pierces(a.corners[k], a.corners[(k + 1) % 3], b) || pierces(b.corners[k], b.corners[(k + 1) % 3], a))
            return true;
    return false;
}

bool share_corner(facet const& a, facet const& b) {
    for (QEBposition const& p : a.corners)
        for (QEBposition const& q : b.corners)
            if (p.distance_to_point(q) < QEBresabs) return true;
    return false;
}

// Facets cut corners, so two sheets that lie close may seem to cross. They do when a point of the one, near its facet,
// is a point of the other: Newton's method in four unknowns, always by the shortest step that serves.
bool truly_meet(bs3_surf_def const* s, QEBpar_pos uv1, QEBpar_pos uv2, QEBpar_vec const& cell) {
    QEBpar_pos const start1 = uv1, start2 = uv2;
    for (int round = 0; round < 20; ++round) {
        QEBposition p1, p2;
        QEBvector d1[2], d2[2];
        bs3_surface_eval(uv1, s, p1, d1);
        bs3_surface_eval(uv2, s, p2, d2);
        QEBvector const gap = p2 - p1;
        if (gap.len() < QEBresabs) {
            auto const stayed = [&cell](QEBpar_vec const& moved) {
                return std::abs(moved.du) < 1.5 * cell.du && std::abs(moved.dv) < 1.5 * cell.dv;
            };
            return stayed(uv1 - start1) && stayed(uv2 - start2);
        }
        std::array<QEBvector, 4> const columns{d1[0], d1[1], -d2[0], -d2[1]};
        std::array<std::array<double, 4>, 3> rows{};
        for (int r = 0; r < 3; ++r) {
            for (int c = 0; c < 3; ++c)
                for (QEBvector const& column : columns) rows[r][c] += column[r] * column[c];
            rows[r][3] = gap[r];
        }
        std::array<double, 3> pull;
        if (!solve<3>(rows, pull)) return false;
        QEBvector const direction(pull[0], pull[1], pull[2]);
        uv1 = uv1 + QEBpar_vec{dot(columns[0], direction), dot(columns[1], direction)};
        uv2 = uv2 + QEBpar_vec{dot(columns[2], direction), dot(columns[3], direction)};
    }
    return false;
}

} // namespace

bool crosses_itself(bs3_surf_def const* s) {
    QEBpar_box const range = bs3_surface_range(s);
    QEBpar_vec const cell{range.u_range().length() / grid, range.v_range().length() / grid};
    std::vector<QEBposition> points;
    for (int i = 0; i <= grid; ++i)
        for (int j = 0; j <= grid; ++j) {
            QEBposition p;
            bs3_surface_eval(
                {range.u_range().interpolate(double(i) / grid), range.v_range().interpolate(double(j) / grid)}, s, p);
            points.push_back(p);
        }
    auto const at = [&points](int i, int j) { return points[std::size_t(i) * (grid + 1) + j]; };

    std::vector<facet> facets;
    std::vector<swept_box> boxes;
    for (int i = 0; i < grid; ++i)
        for (int j = 0; j < grid; ++j) {
            facets.push_back({{at(i, j), at(i + 1, j), at(i + 1, j + 1)}, i, j});
            facets.push_back({{at(i, j), at(i + 1, j + 1), at(i, j + 1)}, i, j});
        }
    for (std::size_t k = 0; k < facets.size(); ++k) {
        auto const& c = facets[k].corners;
        boxes.push_back(box_around({c[0], c[1], c[2]}, 0.0, 0, int(k)));
    }
    auto const middle = [&](facet const& f) {
        return range.low() + QEBpar_vec{(f.i + 0.5) * cell.du, (f.j + 0.5) * cell.dv};
    };
    bool found = false;
    sweep(std::move(boxes), false, [&](swept_box const& a, swept_box const& b) {
        if (found) return;
        facet const &f = facets[a.index], &g = facets[b.index];
        if (std::abs(f.i - g.i) <= 1 && std::abs(f.j - g.j) <= 1) return;
        found = cross(f, g) && !share_corner(f, g) && truly_meet(s, middle(f), middle(g), cell);
    });
    return found;
}

} // namespace detail
