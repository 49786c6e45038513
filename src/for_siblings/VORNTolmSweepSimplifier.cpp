/*
 * Recognises sweeps that are really a plane or a cylinder and builds that surface in m_surface.
 * Simplify picks the method by the kind of profile, and the method then checks the path against
 * it. A sweep that fits neither returns notSimple and leaves m_surface untouched.
 */
#include "for_siblings/VORNTolmSweepSimplifier.h"

#include "foundation/debug_dumps.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/quadric.h"

namespace {
enum { done = 0, notSimple = 2 };

// Null unless it is a line.
straight const* lineOf(curve const* shape) {
    return is_straight(shape) ? static_cast<straight const*>(shape) : nullptr;
}
} // namespace

int VORNTolmSweepSimplifier::Simplify() {
    if (is_straight(m_profile)) return SimplifySweepAsPlane();
    if (is_ellipse(m_profile)) return SimplifySweepAsCylinder();
    return notSimple;
}

int VORNTolmSweepSimplifier::SimplifySweepAsPlane() {
    straight const *const path = lineOf(m_path), *const profile = lineOf(m_profile);
    if (!path || !profile) return notSimple;
    // The cross product is perpendicular to both lines, so it serves as the plane's normal:
    // (1,0,0) and (0,1,0) give (0,0,1).
    QEBvector const across = profile->direction * path->direction;
    if (across.is_zero(Gk_Def::FuzzReal)) return notSimple; // a line moved along itself is no surface
    m_surface = new plane(profile->root, normalise(across));
    ko_debug_print("Sweep simplified as Plane");
    return done;
}

int VORNTolmSweepSimplifier::SimplifySweepAsCylinder() {
    straight const* const path = lineOf(m_path);
    if (!path || !is_ellipse(m_profile)) return notSimple;
    auto const& profile = static_cast<ellipse const&>(*m_profile);
    QEBunit_vector const& axis = path->direction;
    // The cross product vanishes only when the path is parallel to the ellipse's normal, whichever
    // way it points. A slanted path is turned down here.
    if (!(profile.normal * axis).is_zero(Gk_Def::FuzzReal)) return notSimple;
    // The sine 0 and cosine 1 of the half angle make this cone a cylinder.
    m_surface = new cone(profile.centre, axis, profile.major, profile.ratio, 0.0, 1.0, 0.0);
    // The parallel test also lets opposite directions through. The surface is then turned, so that
    // its side doesn't depend on which way the path runs.
    if (dot(profile.normal, axis) < 0.0) m_surface->negate();
    ko_debug_print("Sweep simplified as Cylinder");
    return done;
}
