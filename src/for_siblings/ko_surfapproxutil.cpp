// B-spline surfaces made anew from a grid of their points, and the faults that ask for it.

#include "geometry_import/surfaces/ko_surfapproxutil.h"

#include <memory>
#include <vector>

#include "foundation/surface_check.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// Only the given fault is asked for. A null surface gives false, and so does a check that an error
// cuts short, because the answer is written last.
bool isFaulty(surface const* shape, check_status fault) {
    bool found = false;
    if (shape)
        error_trap([&] {
            auto const faults = ko_check_surface(*shape, {fault}, QEBresfit);
            found = faults && faults->status() == fault;
        });
    return found;
}

// n + 1 parameters and the points there, taken along one curve and on to the next.
enum class Sampled { alongV, alongU };

// Each line is cut out of the surface as a curve and read at n + 1 parameters, ends included: n =
// 2 takes 0, 1/2 and 1 of the range, 9 points in all. n must be at least 1, as it divides;
// replace() sees to that.
std::unique_ptr<bs3_surf_def> interpolated(bs3_surf_def const* def, Sampled along, int n) {
    std::size_t const count = static_cast<std::size_t>(n) + 1;
    std::vector<QEBposition> grid(count * count);
    std::vector<double> across(count), onwards(count);
    QEBpar_box const range = bs3_surface_range(def);
    QEBinterval const outer = along == Sampled::alongV ? range.u_range() : range.v_range();
    for (std::size_t i = 0; i < count; ++i) {
        across[i] = outer.interpolate(static_cast<double>(i) / n);
        std::unique_ptr<bs3_curve_def> const line(along == Sampled::alongV ? bs3_curve_v_param_line(def, across[i])
                                                                           : bs3_curve_u_param_line(def, across[i]));
        QEBinterval const inner = bs3_curve_range(line.get());
        // The parameters are written anew for each line and those of the last one go to the
        // kernel, so the lines must share one range. With n = 2, i = 1 and j = 2, the point lands
        // at 1 * 3 + 2 = 5 along v, but at 2 * 3 + 1 = 7 along u.
        for (std::size_t j = 0; j < count; ++j) {
            onwards[j] = inner.interpolate(static_cast<double>(j) / n);
            // The kernel reads the grid with u outside, whichever way it was sampled.
            grid[along == Sampled::alongV ? i * count + j : j * count + i] = bs3_curve_position(onwards[j], line.get());
        }
    }
    // Both directions have n + 1 points, so one array serves the ends of either.
    std::vector<QEBvector> const freeEnds(2 * count), freeCorners(4);
    std::vector<double> const& u = along == Sampled::alongV ? across : onwards;
    std::vector<double> const& v = along == Sampled::alongV ? onwards : across;
    int const side = n + 1;
    return std::unique_ptr<bs3_surf_def>(bs3_surface_interp_knots(
        side, side, grid.data(), u.data(), v.data(), freeEnds.data(), freeEnds.data(), freeCorners.data()));
}

// Builds the new surface beside the old one and swaps only when it passes both checks: on false,
// surf and def are as they were. On true the old surface is gone, and def points to the shape that
// the new one holds.
bool replace(surface*& surf, bs3_surf_def*& def, Sampled along, int n) {
    if (!def || n < 1) return false;
    std::unique_ptr<bs3_surf_def> shape;
    error_trap([&] { shape = interpolated(def, along, n); });
    if (!shape) return false;
    bs3_surf_def* const made = shape.get();
    std::unique_ptr<spline> over(new spline(shape.release())); // make_unique would lose the shape when it fails
    if (Ko_SurfApproxUtil::isSurfIrregular(over.get()) || Ko_SurfApproxUtil::srfSelfIntersects(over.get()))
        return false;
    delete surf;
    surf = over.release();
    def = made;
    return true;
}

} // namespace

// The second way still finds the original, since the first changes nothing when it fails.
bool Ko_SurfApproxUtil::replaceSurface(bs3_surf_def*& def, surface*& surf, int n) {
    return makeUsingUisoparams(surf, def, n) || makeUsingVisoparams(surf, def, n);
}

// Lines at a fixed u run along v, hence alongV.
bool Ko_SurfApproxUtil::makeUsingUisoparams(surface*& surf, bs3_surf_def*& def, int n) {
    return replace(surf, def, Sampled::alongV, n);
}

bool Ko_SurfApproxUtil::makeUsingVisoparams(surface*& surf, bs3_surf_def*& def, int n) {
    return replace(surf, def, Sampled::alongU, n);
}

bool Ko_SurfApproxUtil::isSurfIrregular(surface const* shape) { return isFaulty(shape, check_irregular); }
bool Ko_SurfApproxUtil::srfSelfIntersects(surface const* shape) { return isFaulty(shape, check_self_intersecting); }
