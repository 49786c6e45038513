/*
 * Recognises the surface that a line or circle makes when spun about an axis, and builds it as a
 * cone, sphere or torus. Simplify() first checks how profile and axis lie to each other, then
 * takes one point and normal from the source surface. That reference decides where the same curves
 * allow more than one surface, and gives the result its orientation. GetSurface() is of use only
 * after Simplify() has answered 0.
 */
#include "for_siblings/VORNTolmSpunSimplifier.h"

#include <cmath>
#include <memory>

#include "for_siblings/VORNTolmSimplifier.h"
#include "foundation/conversions.h"
#include "foundation/debug_dumps.h"
#include "geometry_import/source_numbers.h"
#include "geometry_import/surfaces/ko_surfapproxutil.h"
#include "platform/framework/base/tolerance.h"
#include "platform/framework/documents/geometry_exporter.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/runtime/numbers.h"

namespace {
// A surface is handed over only with done. notAnalytic is for straight profiles that give no cone,
// notHandled for a missing axis and for everything else that is turned down.
enum { done = 0, notAnalytic = 1, notHandled = 4 };

// Parallel lines always share a plane. For others the root difference along the common normal is
// their distance: the z axis and a line through (1,0,0) along (0,1,1) are 1 apart, so they are
// skew.
bool areCoplanar(straight const& a, straight const& b) {
    QEBvector const across = a.direction * b.direction;
    return across.is_zero(Gk_Def::FuzzReal) || std::fabs(dot(a.root - b.root, normalise(across))) <= QEBresabs;
}

// Both tests are needed: an axis can run parallel to the plane of the circle and still lie beside
// it.
bool liesInPlaneOf(straight const& axis, ellipse const& profile) {
    return std::fabs(dot(axis.direction, profile.normal)) <= Gk_Def::FuzzReal &&
           std::fabs(dot(axis.root - profile.centre, profile.normal)) <= QEBresabs;
}

// A point of the source surface and its normal there, both in the target space.
struct Reference {
    Ko_Pt3 point;
    double normal[3] = {};
    bool isKnown = false;
};

Reference referenceOf(VORNGeometryExporter* exporter, VORNIdentifier const& id, VORNMorph3D const& morph) {
    double u[2] = {}, v[2] = {};
    SourceTriple at, out;
    Reference found;
    if (exporter) {
        exporter->GetSurfaceRange(id, u, v);
        // Takes the middle of both ranges: u from 0 to 2 and v from 1 to 5 give (1, 3).
        QEBIResult const answer = exporter->EvaluateSurface(id, (u[0] + u[1]) * 0.5, (v[0] + v[1]) * 0.5, at, out);
        found.isKnown = checked(answer, at, out) == VORN_S_OK;
    }
    // Drops whatever a failed evaluation may have left behind.
    if (!found.isKnown) at = out = {};
    found.point = Ko_Pt3(at.point()).Transform(morph, false);
    VORNGetDoublesFromVORNPoint3D(Ko_Pt3(out.vector()).Transform(morph, true), found.normal);
    return found;
}

// A cone ends at its apex. A line that was given from there, or from beyond, makes the other half of the surface than
// the source has: then it is taken from the height of the source's point.
std::unique_ptr<surface> spunLine(straight const& axis, straight line, Reference const& reference) {
    // Reads the line by reference, so the second call works with the moved root.
    auto const make = [&] {
        return std::unique_ptr<surface>(Ko_SurfApproxUtil::makeCone(&axis, &line, reference.point, reference.normal));
    };
    std::unique_ptr<surface> made = make();
    double const climb = dot(line.direction, axis.direction);
    bool const isOtherHalf = made && reference.isKnown && !made->test_point_tol(reference.point, QEBresabs);
    // A line at right angles to the axis gains no height, and the division below would fail.
    if (!isOtherHalf || std::fabs(climb) <= Gk_Def::FuzzReal) return made;
    // Slides the root along the line to the height of the reference. If that is 4 above the root
    // and climb is 0.8, the root moves by 5 times the direction and so rises by 4.
    double const height = dot(QEBposition(reference.point) - line.root, axis.direction);
    line.root = line.root + height / climb * line.direction;
    return make();
}

// Null when the source's own point tells that it is another surface.
std::unique_ptr<surface> spunCircle(straight const& axis, ellipse const& profile, Reference const& reference) {
    double const radius = profile.GetMajorAxisLength();
    QEBposition foot;
    axis.point_perp(profile.centre, foot);
    QEBvector const toAxis = foot - profile.centre;
    // The distance of the centre from the axis is the major radius. With centre (5,0,0), radius 2
    // and the z axis it is 5, and the tube stays clear of the axis.
    double const distance = toAxis.len();
    auto const torusOf = [&](double major) {
        return std::make_unique<torus>(foot, axis.direction, major, radius, normalise(toAxis));
    };
    auto const isIt = [&](surface const& shape) { return shape.test_point_tol(reference.point, QEBresabs); };

    if (distance > radius) {
        ko_debug_print("Spun surface simplified to regular torus");
        return torusOf(distance);
    }
    // Must come before the tori below, which need a direction from the centre to the axis.
    if (Gk_Func::equal(distance, 0.0, Gk_Def::FuzzReal)) {
        auto ball = std::make_unique<sphere>(profile.centre, radius);
        if (reference.isKnown && !isIt(*ball)) return nullptr;
        ko_debug_print("Spun surface simplified to regular sphere");
        return ball;
    }
    // The tube reaches across the axis. The source may have either part of it.
    if (auto apple = torusOf(distance); isIt(*apple)) {
        ko_debug_print("Spun surface simplified to apple torus");
        return apple;
    }
    if (auto lemon = torusOf(-distance); isIt(*lemon)) {
        ko_debug_print("Spun surface simplified to lemon torus");
        return lemon;
    }
    return nullptr;
}
} // namespace

// Axis and profile are kept as pointers and must live until Simplify() returns. The exporter may
// be null; then there is no reference point.
VORNTolmSpunSimplifier::VORNTolmSpunSimplifier(straight const* axis, curve const* profile,
                                               VORNIdentifier const& surfaceId, VORNGeometryExporter* exporter,
                                               VORNMorph3D const& morph)
    : m_axis(axis), m_profile(profile), m_surfaceId(surfaceId), m_exporter(exporter), m_morph(morph) {}
VORNTolmSpunSimplifier::~VORNTolmSpunSimplifier() = default;

surface* VORNTolmSpunSimplifier::GetSurface() const { return m_surface; }

int VORNTolmSpunSimplifier::Simplify() {
    if (!m_axis) return notHandled;
    if (is_straight(m_profile)) {
        auto const& profile = static_cast<straight const&>(*m_profile);
        // A line skew to the axis sweeps out a hyperboloid, which none of the surfaces made here
        // can stand for.
        if (!areCoplanar(*m_axis, profile)) {
            ko_debug_print("Spun surface is hyperboloid");
            return notAnalytic;
        }
        Reference const reference = referenceOf(m_exporter, m_surfaceId, m_morph);
        m_surface = spunLine(*m_axis, profile, reference).release();
        if (!m_surface) return notAnalytic;
        ko_debug_print("Spun surface simplified to cone");
        return done;
    }
    if (!is_ellipse(m_profile)) return notHandled;
    auto const& profile = static_cast<ellipse const&>(*m_profile);
    // Only a true circle will do, since spunCircle takes the major axis length as the radius of
    // the tube.
    if (profile.ratio != 1.0 || !liesInPlaneOf(*m_axis, profile)) return notHandled;
    Reference const reference = referenceOf(m_exporter, m_surfaceId, m_morph);
    std::unique_ptr<surface> made = spunCircle(*m_axis, profile, reference);
    if (!made) return notHandled;
    // Done while the pointer still owns the surface, so it is freed if this throws. The line case
    // has no such step, as makeCone is given the normal itself.
    calculateSurfaceOrientation(made.get(), reference.point, reference.normal);
    m_surface = made.release();
    return done;
}
