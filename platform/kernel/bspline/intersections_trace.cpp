// One branch on which two surfaces meet, followed step by step.

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>

#include "platform/kernel/bspline/dense_solve.h"
#include "platform/kernel/bspline/interpolation.h"
#include "platform/kernel/bspline/intersections.h"
#include "platform/kernel/bspline/projection.h"
#include "platform/kernel/bspline/records.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/runtime/numbers.h"

namespace detail {

namespace {

// The tangent plane at the foot of p, and where p lies against it.
struct foot_plane {
    QEBunit_vector normal;
    double height;   // of p above the plane
    double distance; // of p from the foot: more than the height beside a border
};

foot_plane plane_below(surface const& s, QEBposition const& p, QEBpar_pos& uv) {
    foot_plane plane;
    QEBposition foot;
    QEBpar_pos const guess = uv;
    s.point_perp(p, foot, plane.normal, NULL_REF, guess, uv);
    plane.height = dot(p - foot, plane.normal);
    plane.distance = p.distance_to_point(foot);
    return plane;
}

} // namespace

// Newton's method in space: the next point lies on both tangent planes and on the plane through `origin`. It works on
// the points alone, so poles and seams do not disturb it.
bool onto_both(surface const& s1, surface const& s2, QEBposition const& origin, QEBvector const& normal,
               trace_point& at) {
    trace_point next = at;
    for (int round = 0; round < 25; ++round) {
        foot_plane const one = plane_below(s1, next.p, next.uv1), two = plane_below(s2, next.p, next.uv2);
        QEBvector const n[3] = {one.normal, two.normal, normal};
        double const heights[3] = {one.height, two.height, dot(next.p - origin, normal)};
        std::array<std::array<double, 4>, 3> rows;
        for (int i = 0; i < 3; ++i) rows[i] = {n[i].x, n[i].y, n[i].z, -heights[i]};
        std::array<double, 3> step;
        if (!solve<3>(rows, step)) return false;
        QEBvector const move(step[0], step[1], step[2]);
        next.p = next.p + move;
        double const size = std::max({1.0, std::abs(next.p.x), std::abs(next.p.y), std::abs(next.p.z)});
        if (move.len() > 1e-14 * size && !(round > 5 && move.len() < 1e-11 * size)) continue;
        if (one.distance > QEBresabs || two.distance > QEBresabs) return false; // beyond a border
        next.tangent = one.normal * two.normal;
        if (next.tangent.len() < 1e-8) return false; // the surfaces touch here
        next.tangent = normalise(next.tangent);
        at = next;
        return true;
    }
    return false;
}

namespace {

// A closed direction without a period ends at its seam: the foot jumps to the other side there.
bool jumps_seam(double from, double to, QEBinterval const& range, double period) {
    return period == 0 && range.is_finite() && std::abs(to - from) > 0.5 * range.length();
}

bool jumps_seam(surface const& s, QEBpar_pos const& from, QEBpar_pos const& to) {
    return (s.closed_u() && jumps_seam(from.u, to.u, s.param_range_u(), s.param_period_u())) ||
           (s.closed_v() && jumps_seam(from.v, to.v, s.param_range_v(), s.param_period_v()));
}

} // namespace

// Whether the step from a to b passes `p`, a point known to lie on the intersection. The branch may bow out from its
// chord, but by no more than a turn of ten degrees allows.
bool passes(trace_point const& a, trace_point const& b, QEBposition const& p) {
    QEBvector const way = b.p - a.p;
    double const share = dot(p - a.p, way) / way.len_sq();
    double const slack = QEBresabs / way.len();
    if (!(share > -slack && share < 1 + slack)) return false;
    return p.distance_to_point(a.p + way * share) < 0.05 * way.len() + QEBresabs;
}

bool meeting_near(surface const& s1, surface const& s2, QEBposition const& p, trace_point& at) {
    at = {p, s1.param(p), s2.param(p), {}};
    QEBvector const along = s1.unit_normal(at.uv1) * s2.unit_normal(at.uv2);
    return along.len() > 1e-8 && onto_both(s1, s2, p, normalise(along), at);
}

// Steps turn by ten degrees at most. One that fails is halved, so the last point lies right at the border that stopped
// the trace. A closed branch ends with its first point.
std::vector<trace_point> trace(surface const& s1, surface const& s2, trace_point start, int sense, QEBbox const& box,
                               QEBposition const* stop) {
    constexpr std::size_t most = 100000;
    double const largest_turn = std::cos(10 * 3.14159265358979 / 180),
                 small_turn = std::cos(4 * 3.14159265358979 / 180);
    double const longest = std::max(box.diagonal() / 16, QEBresabs), shortest = 0.1 * QEBresabs;

    std::vector<trace_point> points{start};
    double step = longest / 4;
    while (step > shortest && points.size() < most) {
        trace_point const& last = points.back();
        QEBvector const way = last.tangent * sense;
        trace_point next = last;
        next.p = last.p + way * step;
        QEBposition const ahead = next.p;
        bool const good = onto_both(s1, s2, ahead, way, next) && dot(next.tangent, last.tangent) > largest_turn &&
                          next.p.distance_to_point(ahead) < 0.2 * step && box >> next.p &&
                          !jumps_seam(s1, last.uv1, next.uv1) && !jumps_seam(s2, last.uv2, next.uv2);
        if (!good) {
            step /= 2;
            continue;
        }
        bool const turned_little = dot(next.tangent, last.tangent) > small_turn;
        auto const ends_at = [&](QEBposition const& p) {
            if (!passes(last, next, p)) return false;
            trace_point end = last;
            end.p = p;
            return onto_both(s1, s2, p, way, end) && end.p.distance_to_point(p) < 10 * QEBresabs &&
                   (points.push_back(end), true);
        };
        if (stop && ends_at(*stop)) return points;
        if (points.size() > 2 && ends_at(start.p)) {
            points.back().p = start.p;
            return points;
        }
        points.push_back(next);
        if (turned_little) step = std::min(1.5 * step, longest);
    }
    return points;
}

std::vector<trace_point> trace_both_ways(surface const& s1, surface const& s2, trace_point const& start,
                                         QEBbox const& box) {
    std::vector<trace_point> ahead = trace(s1, s2, start, 1, box, nullptr);
    bool const closed = ahead.size() > 2 && ahead.back().p.distance_to_point(start.p) == 0;
    if (closed) return ahead;
    std::vector<trace_point> all = trace(s1, s2, start, -1, box, nullptr);
    std::reverse(all.begin(), all.end());
    all.insert(all.end(), ahead.begin() + 1, ahead.end());
    return all;
}

double length_of(std::vector<trace_point> const& points) {
    double length = 0.0;
    for (std::size_t i = 1; i < points.size(); ++i) length += points[i].p.distance_to_point(points[i - 1].p);
    return length;
}

namespace {

// The traced points as a curve over [low, high], by chord length. It leads the fit from place to place.
struct guide {
    std::vector<double> parameters;
    spline_row row;
    QEBvector start, end; // its derivatives there

    guide(std::vector<trace_point> const& points, double low, double high) {
        std::vector<double> values;
        double way = 0.0;
        for (std::size_t i = 0; i < points.size(); ++i) {
            QEBposition const& p = points[i].p;
            if (i > 0) way += p.distance_to_point(points[i - 1].p);
            parameters.push_back(way);
            values.insert(values.end(), {p.x, p.y, p.z});
        }
        for (double& t : parameters) t = low + t / way * (high - low);
        parameters.back() = high;
        // The tangent points along the curve for one sense of the trace, against it for the other.
        double const along = dot(points[1].p - points[0].p, points[0].tangent) < 0 ? -1.0 : 1.0;
        double const speed = along * way / (high - low);
        start = points.front().tangent * speed;
        end = points.back().tangent * speed;
        row = interpolate(parameters, values, 3, {&start.x, &end.x});
    }

    std::size_t nearest(double t) const {
        auto const above = std::lower_bound(parameters.begin(), parameters.end(), t);
        if (above == parameters.begin()) return 0;
        if (above == parameters.end()) return parameters.size() - 1;
        std::size_t const i = above - parameters.begin();
        return t - parameters[i - 1] < parameters[i] - t ? i - 1 : i;
    }
};

std::unique_ptr<bs2_curve_def> way_on(surface const& s, bs3_curve_def const* c, QEBinterval const& range) {
    curve_eval const eval = eval_of(*c->get_cur());
    foot_target const target = target_of(s);
    double achieved = 0.0;
    auto result = std::make_unique<bs2_curve_def>(fit_on_surface(eval, range, {}, target, QEBresabs, achieved));
    return achieved <= QEBresfit ? std::move(result) : nullptr;
}

} // namespace

// The B-spline stays within half of QEBresabs of the true branch: whoever takes the curve tests it against that.
curve* curve_through(surface const& s1, surface const& s2, std::vector<trace_point> const& points, double low,
                     double high) {
    if (points.size() < 2 || !(low < high)) return nullptr;
    guide const lead(points, low, high);
    row_fit fit;
    fit.low = low;
    fit.high = high;
    fit.ends = {&lead.start.x, &lead.end.x};
    fit.tolerance = 0.5 * QEBresabs;
    auto const on_branch = [&](double t, double* value) {
        trace_point at = points[lead.nearest(t)];
        if (t > low && t < high) {
            double room[6];
            evaluate(lead.row, t, 0, 1, room);
            at.p = QEBposition(room[0], room[1], room[2]);
            // Where the surfaces touch or end, the guide itself is the best answer.
            trace_point exact = at;
            if (onto_both(s1, s2, at.p, normalise(QEBvector(room[3], room[4], room[5])), exact)) at = exact;
        }
        value[0] = at.p.x, value[1] = at.p.y, value[2] = at.p.z;
    };
    double achieved = 0.0;
    auto shape = std::make_unique<bs3_curve_def>(curve_of(fit_row(on_branch, fit, achieved), 0, 3));
    bs3_curve_determine_form(shape.get());

    QEBinterval const range(low, high);
    std::unique_ptr<bs2_curve_def> way1 = way_on(s1, shape.get(), range), way2 = way_on(s2, shape.get(), range);
    // The tangent runs along the first surface's normal times the second one's.
    surface const *first = &s1, *second = &s2;
    if (dot(lead.start, points.front().tangent) < 0) {
        std::swap(first, second);
        std::swap(way1, way2);
    }
    return new intcurve(shape.release(), achieved, *first, *second, way1.release(), way2.release());
}

} // namespace detail
