/*
 * Tells whether a surface or an edge is, within a tolerance, one of a few simple shapes, and
 * builds that shape. Points and normals are sampled on a grid, a plane, cylinder or sphere is
 * fitted to them in turn, and the first that all points confirm is returned. The fits rest on sums
 * of squares, whose extreme directions give normals and axes and whose solution gives centres.
 * Edges are tried as a line and then as a circle through three of their points. Only the samples
 * are checked, not what lies between them.
 */
#include "platform/kernel/modelling/shape_recognition.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <vector>

#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/runtime/numbers.h"

namespace detail {
namespace {

// A grid of 13 by 13 gives 169 points, with the normals in the same order. Grid place (i, j) is at
// index 13 * i + j.
struct samples {
    std::vector<QEBposition> points;
    std::vector<QEBvector> normals;
    QEBposition centre; // of the points

    samples(surface const& shape, QEBpar_box const& over) {
        constexpr int steps = 12;
        for (int i = 0; i <= steps; ++i)
            for (int j = 0; j <= steps; ++j) {
                QEBpar_pos const uv{over.u_range().interpolate(1.0 * i / steps),
                                    over.v_range().interpolate(1.0 * j / steps)};
                points.push_back(shape.eval_position(uv));
                normals.push_back(shape.unit_normal(uv));
            }
        QEBvector sum;
        for (QEBposition const& point : points) sum += point - QEBposition();
        centre = QEBposition() + sum * (1.0 / points.size());
    }
};

// A symmetric 3 x 3 matrix as a sum of squares: of a * a^T.
struct square_sum {
    QEBvector rows[3];

    // For a = (1, 2, 0) the rows grow by (1, 2, 0), (2, 4, 0) and (0, 0, 0).
    void add(QEBvector const& a) {
        for (int i = 0; i < 3; ++i) rows[i] += a * a[i];
    }

    // The directions in which it is least and most, by turning the largest mixed term away until none is left.
    std::array<QEBunit_vector, 2> extremes() const {
        QEBvector m[3] = {rows[0], rows[1], rows[2]};
        QEBvector axes[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
        for (int round = 0; round < 60; ++round) {
            int p = 0, q = 1;
            for (auto const& [i, j] : {std::pair{0, 2}, {1, 2}})
                if (std::fabs(m[i][j]) > std::fabs(m[p][q])) p = i, q = j;
            if (std::fabs(m[p][q]) <= 1e-300) break;
            // The angle at which the mixed term vanishes. With 2 for both diagonal terms and 1
            // mixed it is a quarter of pi, and the diagonal becomes 1 and 3.
            double const angle = 0.5 * std::atan2(2.0 * m[p][q], m[q][q] - m[p][p]);
            double const c = std::cos(angle), s = std::sin(angle);
            auto const turn = [&](double& a, double& b) {
                double const old = a;
                a = c * old - s * b;
                b = s * old + c * b;
            };
            // Columns and then rows, so that the matrix stays symmetric; the axes follow, so that
            // axes[p] remains the direction of m[p][p].
            for (int k = 0; k < 3; ++k) turn(m[k][p], m[k][q]);
            for (int k = 0; k < 3; ++k) turn(m[p][k], m[q][k]);
            for (int k = 0; k < 3; ++k) turn(axes[p][k], axes[q][k]);
            m[p][q] = m[q][p] = 0.0;
        }
        auto const less = [&](int a, int b) { return m[a][a] < m[b][b]; };
        return {normalise(axes[std::min({0, 1, 2}, less)]), normalise(axes[std::max({0, 1, 2}, less)])};
    }

    // The x with rows * x = right; zero when there is none.
    QEBvector solve(QEBvector const& right) const {
        // Cramer's rule: the volume is the determinant. It is compared with the lengths of the
        // rows, so the test does not depend on the size of the shape.
        double const volume = dot(rows[0], rows[1] * rows[2]);
        double const size = rows[0].len() * rows[1].len() * rows[2].len();
        if (std::fabs(volume) <= 1e-14 * size) return {};
        return ((rows[1] * rows[2]) * right.x + (rows[2] * rows[0]) * right.y + (rows[0] * rows[1]) * right.z) *
               (1.0 / volume);
    }
};

// The centre of the ball that passes nearest to all points; with an axis, of the circle seen along it.
QEBposition round_centre(samples const& from, QEBvector const& axis = {}) {
    // Least squares about the mean point. The offsets add up to zero there, so the unknown radius
    // drops out and a linear system for the centre remains. When it can't be solved, the mean
    // point is returned and the caller's tolerance test decides.
    square_sum sum;
    QEBvector right;
    for (QEBposition const& point : from.points) {
        QEBvector away = point - from.centre;
        away -= axis * dot(away, axis);
        sum.add(away);
        right += away * (0.5 * away.len_sq());
    }
    sum.add(axis * (from.points.size() * 1.0)); // nothing is known along it
    return from.centre + sum.solve(right);
}

// Distances may be signed. One that is not a number fails the comparison, so it rejects the shape.
template <class Distance>
bool all_within(std::vector<QEBposition> const& points, double tol, Distance distance) {
    return std::all_of(points.begin(), points.end(),
                       [&](QEBposition const& p) { return std::fabs(distance(p)) <= tol; });
}

template <class Distance>
double mean(std::vector<QEBposition> const& points, Distance distance) {
    double sum = 0.0;
    for (QEBposition const& point : points) sum += distance(point);
    return sum / points.size();
}

// The points spread least along the normal. Its sign is arbitrary here; recognise() settles it.
std::unique_ptr<surface> as_plane(samples const& from, double tol) {
    square_sum spread;
    for (QEBposition const& point : from.points) spread.add(point - from.centre);
    QEBunit_vector const normal = spread.extremes()[0];
    if (!all_within(from.points, tol, [&](QEBposition const& p) { return dot(p - from.centre, normal); }))
        return nullptr;
    return std::make_unique<plane>(from.centre, normal);
}

// Normals of a cylinder are all square to its axis, so the axis is the direction in which they are
// least.
std::unique_ptr<surface> as_cylinder(samples const& from, double tol) {
    square_sum spread;
    for (QEBvector const& normal : from.normals) spread.add(normal);
    QEBunit_vector const axis = spread.extremes()[0];
    QEBposition const centre = round_centre(from, axis);
    auto const reach = [&](QEBposition const& p) { return ((p - centre) * axis).len(); };
    double const radius = mean(from.points, reach);
    if (!all_within(from.points, tol, [&](QEBposition const& p) { return reach(p) - radius; })) return nullptr;
    QEBvector out = from.points.front() - centre;
    out -= axis * dot(out, axis);
    // With a radius within the tolerance, points along a mere line would pass as a cylinder.
    if (radius <= tol || out.is_zero(tol)) return nullptr;
    return std::make_unique<cone>(ellipse(centre, axis, normalise(out) * radius, 1.0), 0.0, 1.0);
}

std::unique_ptr<surface> as_sphere(samples const& from, double tol) {
    QEBposition const centre = round_centre(from);
    auto const reach = [&](QEBposition const& p) { return p.distance_to_point(centre); };
    double const radius = mean(from.points, reach);
    if (radius <= tol || !all_within(from.points, tol, [&](QEBposition const& p) { return reach(p) - radius; }))
        return nullptr;
    return std::make_unique<sphere>(centre, radius);
}

} // namespace

std::unique_ptr<surface> recognise(surface const& shape, QEBpar_box const& over, double tol) {
    samples const from(shape, over);
    // The order decides when several fit: a nearly flat patch becomes a plane rather than a sphere
    // of huge radius.
    for (auto const attempt : {as_plane, as_cylinder, as_sphere}) {
        std::unique_ptr<surface> found = attempt(from, tol);
        if (!found) continue;
        // Of 169 samples this is number 84, grid place (6, 6), the middle of both ranges. The
        // fitted shape is turned there to face the way the original does.
        std::size_t const middle = from.points.size() / 2;
        if (dot(found->unit_normal(from.points[middle]), from.normals[middle]) < 0.0) found->negate();
        return found;
    }
    return nullptr;
}

simple_curve recognise(EDGE const& edge, double tol) {
    constexpr int steps = 24;
    std::vector<QEBposition> points;
    QEBinterval const range = edge.param_range();
    for (int i = 0; i <= steps; ++i) points.push_back(edge.position_at(range.interpolate(1.0 * i / steps)));

    QEBposition const first = points.front(), last = points.back();
    bool const closed = first.distance_to_point(last) <= QEBresabs;
    // A closed edge has no direction from start to end and can't be a line.
    if (!closed) {
        QEBunit_vector const way = normalise(last - first);
        if (all_within(points, tol, [&](QEBposition const& p) { return ((p - first) * way).len(); }))
            return {std::make_unique<straight>(first, way), {0.0, first.distance_to_point(last)}};
    }

    // The circle through the start and two more points that lie well apart.
    QEBvector const a = points[closed ? steps / 3 : steps / 2] - first;
    // A closed edge uses the samples 8 and 16 of 24, since its last point is the start again; an
    // open one uses 12 and the end.
    QEBvector const b = (closed ? points[2 * steps / 3] : last) - first;
    QEBvector const across = a * b;
    if (across.is_zero(QEBresabs * QEBresabs)) return {};
    // For a = (2, 0, 0) and b = (0, 2, 0) this gives (1, 1, 0), equally far from all three points.
    QEBvector const to_centre = (across * a * b.len_sq() - across * b * a.len_sq()) * (0.5 / across.len_sq());
    QEBposition const centre = first + to_centre;
    QEBunit_vector const normal = normalise(across);
    double const radius = to_centre.len();
    // Distance to the circle in space: 0.3 off its plane and 0.4 off the radius make 0.5.
    auto const miss = [&](QEBposition const& p) {
        double const height = dot(p - centre, normal);
        return std::hypot(height, ((p - centre) - normal * height).len() - radius);
    };
    if (!all_within(points, tol, miss)) return {};
    QEBvector const out = first - centre, ahead = normal * out, end = last - centre;
    // The normal comes from the points in their order along the edge, so the arc runs in the
    // positive direction. More than half a turn comes out negative: minus a quarter turn means
    // three quarters. The 0 of a closed edge becomes a full turn.
    double const turn = closed ? 0.0 : std::atan2(dot(end, ahead), dot(end, out));
    return {std::make_unique<ellipse>(centre, normal, out, 1.0),
            {0.0, turn > 0.0 ? turn : turn + 2.0 * std::numbers::pi}};
}

} // namespace detail
