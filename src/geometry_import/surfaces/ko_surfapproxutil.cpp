#include "geometry_import/surfaces/ko_surfapproxutil.h"

#include <cmath>
#include <memory>

#include "platform/framework/base/tolerance.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// The sine of a cone whose base is a point: it widens along the axis when the profile is farther off one step up.
double sineFromApex(straight const& axis, straight const& profile, double cosine, double slope) {
    auto const gap = [&](QEBposition const& from) {
        QEBposition foot;
        profile.point_perp(from, foot);
        return from.distance_to_point(foot);
    };
    bool const widens = gap(axis.root + axis.direction) > gap(axis.root);
    return widens == (cosine >= 0.0) ? slope : -slope;
}

} // namespace

surface* Ko_SurfApproxUtil::makeCone(straight const* axis, curve const* profile, Ko_Pt3 point, double const* normal) {
    if (!axis || !is_straight(profile)) return nullptr;
    auto const& line = static_cast<straight const&>(*profile);
    double cosine = dot(line.direction, axis->direction), sine = 0.0;
    // Of a slight taper the cosine is 1 to the last digit, and the sine still tells all.
    double const slope = (line.direction * axis->direction).len();

    QEBposition foot;
    axis->point_perp(line.root, foot);
    QEBvector const spoke = line.root - foot;
    bool const meetsAxis = spoke.is_zero(QEBresabs);
    if (slope <= Gk_Def::FuzzReal) {
        if (meetsAxis) return nullptr; // turned about itself, a line sweeps out nothing
        cosine = std::copysign(1.0, cosine);
    } else if (meetsAxis)
        sine = sineFromApex(*axis, line, cosine, slope);
    else
        sine = dot(line.direction, normalise(spoke));

    auto made = std::make_unique<cone>(foot, axis->direction, spoke, 1.0, sine, cosine, 0.0);
    calculateSurfaceOrientation(made.get(), point, normal);
    return made.release();
}

void calculateSurfaceOrientation(surface* shape, Ko_Pt3 point, double const* normal) {
    if (!shape) return;
    // Sources tell their normals to a few digits only, and the point may lie a little beside the surface.
    if (dot(QEBvector(normal[0], normal[1], normal[2]), shape->unit_normal(QEBposition(point))) < 0.0) shape->negate();
}
