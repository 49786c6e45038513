#include "geometry_import/curves/ko_bscurves.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>
#include <utility>

#include "foundation/options.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// The knots beside one end of a clamped vector: the run next to it, and the knot behind that. A curve of one span has
// only its other end there, and none behind.
template <class Iterator>
struct InnerKnots {
    Iterator run, behind;
};

// `from` may be a reverse iterator, for the high end.
template <class Iterator>
std::optional<InnerKnots<Iterator>> knotsBeside(Iterator from, Iterator to, int degree, double tolerance) {
    auto const runEnd = [&](Iterator first) {
        return std::find_if(first, to, [&](double knot) { return !(std::fabs(knot - *first) < tolerance); });
    };
    Iterator const run = runEnd(from);
    if (run - from != degree + 1 || run == to) return {};
    return InnerKnots<Iterator>{run, runEnd(run)};
}

// The end spans meet at the seam and must be equal there. Each gives half of the difference, as long as the inner knot
// that moves towards its neighbour does not reach it; otherwise the longer span gives all.
template <class Start, class End>
void evenEndSpans(std::span<double> knots, Start const& start, End const& end, double tolerance) {
    double const first = *start.run, last = *end.run, difference = first - knots.front() - (knots.back() - last);
    bool const hasInnerKnots = start.behind != knots.end();
    if (!hasInnerKnots || !(std::fabs(difference) > tolerance)) return;
    double const half = 0.5 * difference;
    double const room = difference > 0 ? last - *end.behind : *start.behind - first;
    bool const shared = room > std::fabs(half);
    double const firstMove = shared ? half : std::max(difference, 0.0);
    double const lastMove = shared ? half : std::min(difference, 0.0);
    std::fill(start.run, start.behind, first - firstMove);
    std::fill(end.run, end.behind, last - lastMove);
}

bool samePoint(QEBposition const& a, QEBposition const& b) {
    return std::fabs(a.x - b.x) < QEBresabs && std::fabs(a.y - b.y) < QEBresabs && std::fabs(a.z - b.z) < QEBresabs;
}

} // namespace

Ko_Bs3Curve::Ko_Bs3Curve(bs3_curve_def* bsCurve) : m_bsCurve(bsCurve) {}
Ko_Bs3Curve::~Ko_Bs3Curve() { bs3_curve_delete(m_bsCurve); }
Ko_Bs2Curve::Ko_Bs2Curve(bs2_curve_def* bsCurve) : m_bsCurve(bsCurve) {}
Ko_Bs2Curve::~Ko_Bs2Curve() { bs2_curve_delete(m_bsCurve); }

Bs3CrvDeleteMgr::~Bs3CrvDeleteMgr() {
    tolm_discard(std::exchange(points, nullptr));
    tolm_discard(std::exchange(weights, nullptr));
    tolm_discard(std::exchange(knots, nullptr));
}

double knotTolerance() {
    double const usual = bs3_curve_knottol();
    return optionValue(Ko_OptionDoc::UseDifferentKnotTol) ? optionValue(Ko_OptionDoc::KnotTol, usual) : usual;
}

bs3_curve_def* MakeBs3CurvePeriodic(bs3_curve_def const* closed) {
    if (!bs3_curve_closed(closed)) return nullptr;
    Bs3CrvDeleteMgr arrays;
    int dimension = 0, degree = 0, rational = 0, count = 0, knotCount = 0;
    bs3_curve_to_array(closed, dimension, degree, rational, count, arrays.points, arrays.weights, knotCount,
                       arrays.knots);
    // The point beside the seam moves. With fewer than five, it would be one that shapes the other end as well.
    if (!arrays.points || !arrays.knots || count <= 4) return nullptr;

    double const tolerance = knotTolerance();
    std::span<double> const knots(arrays.knots, knotCount);
    auto const start = knotsBeside(knots.begin(), knots.end(), degree, tolerance);
    auto const end = knotsBeside(knots.rbegin(), knots.rend(), degree, tolerance);
    if (!start || !end) return nullptr;
    double const firstSpan = *start->run - knots.front(), lastSpan = knots.back() - *end->run;

    std::span<QEBposition> const points(arrays.points, count);
    QEBposition const seam = points[0];
    if (!samePoint(seam, points[count - 1])) return nullptr;
    QEBvector const leaving = points[1] - seam, arriving = points[count - 1] - points[count - 2];
    if (!(leaving.len() >= QEBresabs && arriving.len() >= QEBresabs)) return nullptr;
    // Where the speeds differ much, equal legs would bend the curve visibly.
    constexpr double speedTolerance = 0.2;
    double const speedDifference = leaving.len() * degree / firstSpan - arriving.len() * degree / lastSpan;
    if (!(std::fabs(speedDifference) <= speedTolerance)) return nullptr;

    QEBposition const mirrored = seam - leaving;
    if (samePoint(points[count - 3], mirrored)) return nullptr;
    points[count - 2] = mirrored;

    evenEndSpans(knots, *start, *end, tolerance);
    bs3_curve_def* made = bs3_curve_from_ctrlpts(degree, rational, 1, 1, count, arrays.points, arrays.weights,
                                                 QEBresabs, knotCount, arrays.knots, tolerance);
    if (!bs3_curve_periodic(made)) bs3_curve_delete(made);
    return made;
}

bool staysBeside(bs3_curve_def const* old, bs3_curve_def* now) {
    QEBinterval const range = bs3_curve_range(old);
    int const samples = 4 * old->get_cur()->count();
    for (int i = 1; i < samples; ++i) {
        QEBposition const point = bs3_curve_position(range.interpolate(double(i) / samples), old);
        double const foot = bs3_curve_invert(point, QEBresabs, now);
        if (!(bs3_curve_position(foot, now).distance_to_point(point) <= QEBresfit)) return false;
    }
    return true;
}
