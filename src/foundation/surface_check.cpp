/*
 * Builds the list of requested faults, runs the kernel's surface check inside a task scope and
 * hands the resulting list to the caller as owner.
 */
#include "foundation/surface_check.h"

#include "foundation/progress.h"

std::unique_ptr<check_status_list> ko_check_surface(surface const& shape, std::initializer_list<check_status> asked,
                                                    double tolerance) {
    std::unique_ptr<check_status_list> request;
    for (check_status const status : asked) check_status_list::add_error(request, status);

    Ko_TaskScope const task("SplineSurfaceCheck", "SplineSurfaceCheck");
    // Exactly 0.0 passes no tolerances; 0.001, say, sets both point_tol and curve_tol to 0.001.
    if (tolerance == 0.0)
        return std::unique_ptr<check_status_list>(d3_sf_check(shape, NULL_REF, NULL_REF, request.get()));
    check_fix wanted, applied;
    wanted.point_tol = wanted.curve_tol = tolerance;
    return std::unique_ptr<check_status_list>(d3_sf_check(shape, wanted, applied, request.get()));
}
