// What is wrong with a surface as a whole: its normals, its directions, its weights.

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

QEBbox box_of_points(bs_surface_data const& net) {
    QEBbox box;
    for (int i = 0; i < net.nu(); ++i)
        for (int j = 0; j < net.nv(); ++j) box |= net.point(i, j);
    return box;
}

// A patch without a crease inside. The answer is its area.
double look_at_patch(normal_field const& field, stretch const& us, stretch const& vs, normal_findings& found) {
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
    return sum * (us[1] - us[0]) * (vs[1] - vs[0]);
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
    double area = 0.0;
    for (stretch const& us : along_u)
        for (stretch const& vs : along_v) area += look_at_patch(field, us, vs, found);
    // Normals that vanish everywhere are short beside none: the surface is a line, or narrower than a point.
    QEBbox const box = box_of_points(net);
    found.vanishes |= area <= QEBresabs * (box.high() - box.low()).len();
    return found;
}

namespace {

// The directions from each pole to the next one, along u or along v: all of them lie so near to one.
struct bundle {
    QEBvector axis;
    double spread; // an angle
};

bundle steps(bs_surface_data const& net, bool along_u) {
    std::vector<QEBunit_vector> ways;
    bundle found{};
    for (int i = along_u ? 1 : 0; i < net.nu(); ++i)
        for (int j = along_u ? 0 : 1; j < net.nv(); ++j) {
            QEBvector const way = net.point(i, j) - (along_u ? net.point(i - 1, j) : net.point(i, j - 1));
            if (way.len_sq() == 0.0) continue;
            ways.push_back(normalise(way));
            found.axis += ways.back();
        }
    found.axis = normalise(found.axis);
    for (QEBunit_vector const& way : ways)
        found.spread = std::max(found.spread, std::acos(std::clamp(dot(way, found.axis), -1.0, 1.0)));
    return found;
}

// Weights that are a product of one for each row and one for each column leave every row a curve of its own kind.
bool weights_separate(bs_surface_data const& net) {
    for (int i = 0; i < net.nu(); ++i)
        for (int j = 0; j < net.nv(); ++j) {
            double const own = net.weight(i, j) * net.weight(0, 0), product = net.weight(i, 0) * net.weight(0, j);
            if (!(net.weight(i, j) > 0.0) || std::abs(own - product) > 1e-12 * product) return false;
        }
    return true;
}

// From any point to any other one leads a way along u and one along v. Both lie among the steps between poles, and
// where no step along u goes as one along v does, or as its reverse, the two ways never cancel out. Most surfaces pass.
bool surely_simple(bs_surface_data const& net) {
    if (!weights_separate(net)) return false;
    bundle const u = steps(net, true), v = steps(net, false);
    double const between = std::acos(std::min(1.0, std::abs(dot(u.axis, v.axis))));
    return u.spread + v.spread < between;
}

struct facet {
    std::array<QEBposition, 3> corners;
    int i, j; // its cell
    std::array<bool, 3> on_border;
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

// Where borders meet, at a seam or a pole, the facets beside them touch and don't cross.
bool share_corner(facet const& a, facet const& b) {
    for (int p = 0; p < 3; ++p)
        for (int q = 0; q < 3; ++q)
            if (a.on_border[p] && b.on_border[q] && a.corners[p].distance_to_point(b.corners[q]) < QEBresabs)
                return true;
    return false;
}

// Grid lines at uneven places: a surface like its own mirror image would cross itself along even ones, where facets
// only touch.
double grid_place(QEBinterval const& range, int line) {
    double const share = double(line) / grid;
    return range.interpolate(share * (1.0 + 0.0713 * (1.0 - share)));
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

using grid_line = std::array<double, grid + 1>;

// Two for each cell of the grid.
std::vector<facet> facets_of(bs3_surf_def const* s, grid_line const& us, grid_line const& vs) {
    std::vector<QEBposition> points;
    for (double const u : us)
        for (double const v : vs) {
            QEBposition p;
            bs3_surface_eval({u, v}, s, p);
            points.push_back(p);
        }

    std::vector<facet> facets;
    auto const add = [&](int i, int j, std::array<std::array<int, 2>, 3> const& corners) {
        facet made{{}, i, j, {}};
        for (int k = 0; k < 3; ++k) {
            auto const [row, column] = corners[k];
            made.corners[k] = points[std::size_t(row) * (grid + 1) + column];
            made.on_border[k] = row == 0 || row == grid || column == 0 || column == grid;
        }
        facets.push_back(made);
    };
    for (int i = 0; i < grid; ++i)
        for (int j = 0; j < grid; ++j) {
            add(i, j, {{{i, j}, {i + 1, j}, {i + 1, j + 1}}});
            add(i, j, {{{i, j}, {i + 1, j + 1}, {i, j + 1}}});
        }
    return facets;
}

} // namespace

bool crosses_itself(bs3_surf_def const* s) {
    if (surely_simple(*s->get_sur())) return false;
    QEBpar_box const range = bs3_surface_range(s);
    grid_line us, vs;
    for (int i = 0; i <= grid; ++i) {
        us[i] = grid_place(range.u_range(), i);
        vs[i] = grid_place(range.v_range(), i);
    }
    std::vector<facet> const facets = facets_of(s, us, vs);
    std::vector<swept_box> boxes;
    for (std::size_t k = 0; k < facets.size(); ++k) {
        auto const& c = facets[k].corners;
        boxes.push_back(box_around({c[0], c[1], c[2]}, 0.0, 0, int(k)));
    }
    QEBpar_vec const cell{range.u_range().length() / grid, range.v_range().length() / grid};
    auto const middle = [&](facet const& f) {
        return QEBpar_pos{0.5 * (us[f.i] + us[f.i + 1]), 0.5 * (vs[f.j] + vs[f.j + 1])};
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
