#include "geometry_import/curves/ko_crvapproxutil.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "foundation/kernel_check.h"
#include "geometry_import/curves/curve_making.h"
#include "platform/framework/base/errors.h"
#include "platform/kernel/bspline/checks.h"
#include "platform/kernel/bspline/hits.h"
#include "platform/kernel/bspline/intersections.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// The range without the loops in which the curve runs back through itself. Each stretch ends in the point where the
// next begins. Where the curve begins or ends on itself, there is none to keep.
std::vector<QEBinterval> stretchesWithoutLoops(bs3_curve_def* bs3) {
    std::vector<QEBinterval> kept;
    auto const keep = [&](double low, double high) {
        if (bs3_curve_length(bs3, QEBinterval(low, high)) > QEBresabs) kept.emplace_back(low, high);
    };
    QEBinterval const range = bs3_curve_range(bs3);
    double from = range.low();
    auto const cutLoops = [&] {
        for (curve_curve_int const& meeting : detail::take_hits(bs3_curve_self_int(bs3))) {
            if (meeting.param1 < from) continue; // begins in a loop that is already cut out, and so goes with it
            keep(from, meeting.param1);
            from = meeting.param2;
        }
    };
    error_trap([&] { ko_contain(cutLoops); }); // a pending interruption passes
    keep(from, range.high());
    return kept;
}

// Where a stretch is sampled at first. Never coarser than the curve's own spans: it would lose its bends.
std::vector<double> gridOf(bs3_curve_def const* bs3, QEBinterval const& stretch, int steps) {
    double const spans = bs3->get_cur()->runs.size() - 1.0, length = bs3_curve_range(bs3).length();
    int const count = std::max(steps, static_cast<int>(std::ceil(spans * stretch.length() / length)));
    std::vector<double> grid;
    for (int i = 0; i <= count; ++i) grid.push_back(stretch.interpolate(i / double(count)));
    return grid;
}

// The grid with new places where the made curve leaves the old one half way between two of them.
std::vector<double> refined(std::vector<double> const& grid, bs3_curve_def const* old, bs3_curve_def* made,
                            double near) {
    std::vector<double> finer{grid.front()};
    for (std::size_t i = 1; i < grid.size(); ++i) {
        double const middle = 0.5 * (grid[i - 1] + grid[i]);
        QEBposition const point = bs3_curve_position(middle, old);
        double const foot = bs3_curve_invert(point, QEBresabs, made);
        if (bs3_curve_position(foot, made).distance_to_point(point) > near) finer.push_back(middle);
        finer.push_back(grid[i]);
    }
    return finer;
}

// A curve through the stretches, one after the other, that keeps within QEBresfit of them, and closer to short ones:
// the document may be in metres. Null when there is none.
std::unique_ptr<bs3_curve_def> joined(bs3_curve_def const* bs3, std::vector<QEBinterval> const& stretches, int steps) {
    QEBinterval const kept(stretches.front().low(), stretches.back().high());
    std::unique_ptr<bs3_curve_def> const between(bs3_curve_subset(bs3, kept, QEBresabs));
    std::vector<std::vector<double>> grids;
    for (QEBinterval const& stretch : stretches) grids.push_back(gridOf(bs3, stretch, steps));

    double const fit = std::clamp(1e-4 * bs3_curve_length(bs3), QEBresabs, QEBresfit);
    double const near = fit / 2; // half way between two samples; beside it the curve may be off a little more
    int const mostRounds = 20;   // each halves the steps where the curve is off, down to the corner that a loop left
    for (int round = 0; round < mostRounds; ++round) {
        std::vector<QEBposition> points;
        for (std::vector<double> const& grid : grids)
            for (double const t : grid) points.push_back(bs3_curve_position(t, bs3));
        std::unique_ptr<bs3_curve_def> made(bs3_curve_interp(static_cast<int>(points.size()), points.data(),
                                                             bs3_curve_start_tangent(between.get()),
                                                             bs3_curve_end_tangent(between.get()), fit / 10));
        if (!made) return nullptr;

        bool isClose = true;
        for (std::vector<double>& grid : grids) {
            std::vector<double> finer = refined(grid, bs3, made.get(), near);
            isClose = isClose && finer.size() == grid.size();
            grid = std::move(finer);
        }
        if (isClose) return made;
    }
    return nullptr;
}

} // namespace

bool Ko_CrvApproxUtil::CheckCurve(curve const* crv, check_status status) {
    if (!crv) return false;
    std::unique_ptr<check_status_list> const asked(check_status_list::add_error(status));
    std::unique_ptr<check_status_list> found;
    check_fix wanted, applied;
    wanted.point_tol = wanted.curve_tol = QEBresfit;
    api_block([&] { found.reset(d3_cu_check(*crv, wanted, applied, asked.get(), QEBresabs)); });
    if (!found) return false;
    // Where a curve comes to a halt, a search for crossings can't be trusted.
    return found->status() == status || (status == check_self_intersecting && found->status() == check_irregular);
}

bool Ko_CrvApproxUtil::replaceCurve(bs3_curve_def*& bs3, std::unique_ptr<curve>& crv, int steps) {
    return makeUsingGrid(bs3, crv, steps);
}

bool Ko_CrvApproxUtil::makeUsingGrid(bs3_curve_def*& bs3, std::unique_ptr<curve>& crv, int steps) {
    std::vector<QEBinterval> const stretches = stretchesWithoutLoops(bs3);
    if (stretches.empty()) return false;
    std::unique_ptr<bs3_curve_def> rebuilt;
    outcome const result = api_block([&] { rebuilt = joined(bs3, stretches, steps); });
    if (!result.ok() || !rebuilt) return false;
    QEBinterval const range = bs3_curve_range(bs3);
    bs3_curve_reparam(range.low(), range.high(), rebuilt.get());

    std::unique_ptr<intcurve> made = curveOver(std::move(rebuilt));
    if (CheckCurve(made.get(), check_irregular) || CheckCurve(made.get(), check_self_intersecting)) return false;

    // A caller without a curve gets a B-spline that no curve owns.
    bs3 = crv ? made->cur() : bs3_curve_copy(made->cur());
    if (crv) crv = std::move(made);
    return true;
}
