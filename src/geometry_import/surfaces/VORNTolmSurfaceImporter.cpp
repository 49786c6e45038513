#include "geometry_import/surfaces/VORNTolmSurfaceImporter.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "foundation/conversions.h"
#include "foundation/options.h"
#include "geometry_import/source_numbers.h"
#include "geometry_import/surface_comparison.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/tolerance.h"
#include "platform/framework/documents/geometry_exporter.h"
#include "platform/framework/geometry/approximation.h"
#include "platform/framework/geometry/kinds.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// For the end of a chain of maps: the parameters as they are, each times a factor.
Gk_BiLinMap stretching(double u, double v) { return {{{u, 0.0}, true}, {{v, 0.0}, false}}; }

// Some surfaces of sources come twice: cones beyond their apex, and rings whose tube reaches over the axis, inside
// themselves. The kernel's are one part: the first, unless the whole border of the face lies on the second alone.
// `gaps` tells how far off the two are, by the distance from the axis and the height along it. What counts is which one
// is much nearer: numbers are rounded, and a flat or slender cone has its parts close together.
template <class Gaps>
bool liesOnSecond(std::vector<QEBposition> const& border, QEBposition const& root, QEBunit_vector const& axis,
                  Gaps const& gaps) {
    double offFirst = 0.0, offSecond = 0.0;
    for (QEBposition const& place : border) {
        QEBvector const way = place - root;
        double const height = dot(way, axis), across = (way - height * axis).len();
        auto const [first, second] = gaps(across, height);
        offFirst = std::max(offFirst, std::abs(first));
        offSecond = std::max(offSecond, std::abs(second));
    }
    return offFirst > QEBresabs && offFirst > 10.0 * offSecond;
}

} // namespace

VORNTolmSurfaceImporter::VORNTolmSurfaceImporter(VORNGeometryExporter* exporter, VORNIdentifier const& surfaceId,
                                                 bool faceSense, Gk_Span* faceSpan, VORNMorph3D const& morph,
                                                 double tolerance, SurfaceRepairOpt repairOpt)
    : m_exporter(surfaceId.IsValid() ? exporter : nullptr), m_surfaceId(surfaceId), m_faceSense(faceSense),
      m_faceSpan(faceSpan), m_morph(morph), m_repairOpt(repairOpt), m_tolerance(tolerance) {}

VORNTolmSurfaceImporter::~VORNTolmSurfaceImporter() {
    if (!m_taken) delete m_surface;
}

surface* VORNTolmSurfaceImporter::GetSurface() const {
    m_taken = m_surface != nullptr;
    return m_surface;
}
int VORNTolmSurfaceImporter::GetSurfaceType() const { return m_surfaceType; }
bool VORNTolmSurfaceImporter::IsForward() const { return m_forward; }
Gk_BiLinMap VORNTolmSurfaceImporter::GetSourceSurfaceParameterization() const { return m_map; }
Gk_SurfApproxInfoHandle VORNTolmSurfaceImporter::getApproxInfo() const { return m_approxInfo; }
bool VORNTolmSurfaceImporter::didSplToanalytic() const { return false; }

void VORNTolmSurfaceImporter::ReachTo(std::vector<QEBposition> places) { m_places = std::move(places); }

QEBIResult VORNTolmSurfaceImporter::CreateSurface() {
    if (!m_exporter) return VORN_E_FAIL;
    CacheSourceParameterization();
    SetForward();
    m_exporter->GetSurfaceType(m_surfaceId, m_surfaceType);
    if (m_isAlone) m_faceSpan = std::make_unique<Gk_Span>(toldSpan());

    QEBIResult result = VORN_S_OK; // for the kinds below that have a creator, the surface itself is the answer
    switch (m_surfaceType) {
    case VORNSurfacePlane: CreatePlane(); break;
    case VORNSurfaceCylinder: CreateCone(true); break;
    case VORNSurfaceCone: CreateCone(false); break;
    case VORNSurfaceSphere: CreateEllipsoid(); break;
    case VORNSurfaceTorus: CreateTorus(); break;
    case VORNSurfaceSpun:
        if (CreateSpun() == VORN_E_FAIL) CreateBSpline();
        break;
    case VORNSurfaceSwept:
        if (CreateSweep() == VORN_E_FAIL) CreateBSpline();
        break;
    case VORNSurfaceOffset:
        result = CreateOffset();
        if (result == VORN_E_FAIL) result = CreateBSpline();
        break;
    default: result = CreateBSpline(); break;
    }
    if (m_surface && !ko_has_points(*m_surface)) delete std::exchange(m_surface, nullptr);
    followMirror();
    endAlone();
    return result;
}

void VORNTolmSurfaceImporter::CacheSourceParameterization() {
    double uFrom = 1.0, uScale = 1.0, uShift = 0.0, vFrom = 1.0, vScale = 1.0, vShift = 0.0;
    bool sense = true;
    m_exporter->GetSurfaceParameterization(m_surfaceId, uFrom, uScale, uShift, vFrom, vScale, vShift, sense);
    m_sourceMap = {uFrom, uScale, uShift, vFrom, vScale, vShift};
    m_map.compose(m_sourceMap, false);
    m_sourceSense = sense;
}

void VORNTolmSurfaceImporter::SetForward() { m_forward = m_faceSense == m_sourceSense; }

void VORNTolmSurfaceImporter::followMirror() {
    if (!m_surface || !QEBtransf(Ko_Morph(m_morph)).mirrors()) return;
    switch (m_mirrored) {
    case Mirrored::Normal: m_forward = !m_forward; break;
    case Mirrored::U: m_map.compose(stretching(-1.0, 1.0), false); break;
    case Mirrored::V: m_map.compose(stretching(1.0, -1.0), false); break;
    case Mirrored::Nothing: break;
    }
}

VORNPoint3D VORNTolmSurfaceImporter::movedPoint(double const* xyz) const {
    return VORNPoint3D(xyz[0], xyz[1], xyz[2]).Transform(m_morph, false);
}
VORNPoint3D VORNTolmSurfaceImporter::movedVector(double const* xyz) const {
    return VORNPoint3D(xyz[0], xyz[1], xyz[2]).Transform(m_morph, true);
}
double VORNTolmSurfaceImporter::movedLength(double length) const { return length * std::abs(m_morph.scaleFactor()); }

QEBIResult VORNTolmSurfaceImporter::CreateDefault() { return VORN_S_OK; }

QEBIResult VORNTolmSurfaceImporter::CreatePlane() {
    if (!m_exporter) return VORN_E_FAIL;
    SourceTriple root, along, upright;
    QEBIResult const answer = checked(m_exporter->GetPlane(m_surfaceId, root, along, upright), root, along, upright);
    if (!(answer == VORN_S_OK)) return answer;

    VORNPoint3D const u = movedVector(along), normal = movedVector(upright).Normalize();
    auto made = std::make_unique<plane>(Ko_Pt3(movedPoint(root)), Ko_Vec3(normal));
    made->u_vector = Ko_Pt3(u);

    // A u direction that leans out of the plane makes v shorter than u. One without a part in the plane says nothing.
    double const inPlane = VORNPoint3D::VectorProduct(normal, u).Length() / u.Length();
    if (inPlane > Gk_Def::FuzzReal && inPlane < 1.0 - Gk_Def::FuzzReal)
        m_map.compose(stretching(1.0, 1.0 / inPlane), false);

    if (double const bound = optionValue(Ko_OptionDoc::PlaneBound, 0.0); bound > 0.0) {
        made->limit_u({0.0, bound});
        made->limit_v({0.0, bound});
    }
    m_surface = made.release();
    m_mirrored = Mirrored::V;
    return VORN_S_OK;
}

QEBIResult VORNTolmSurfaceImporter::CreateEllipsoid() {
    if (!m_exporter) return VORN_E_FAIL;
    double radius = 0.0;
    SourceTriple center, uOrigin, pole;
    QEBIResult const answer =
        checked(m_exporter->GetSphere(m_surfaceId, radius, center, uOrigin, pole), radius, center, uOrigin, pole);
    if (!(answer == VORN_S_OK)) return answer;

    auto made = std::make_unique<sphere>(Ko_Pt3(movedPoint(center)), movedLength(radius));
    if (optionValue(Ko_OptionDoc::_setSpherePoleAndUVDir)) {
        made->origin = Ko_Pt3(movedVector(uOrigin));
        made->pole = Ko_Pt3(movedVector(pole));
    }
    m_surface = made.release();
    m_mirrored = Mirrored::V;
    return VORN_S_OK;
}

QEBIResult VORNTolmSurfaceImporter::CreateCone(bool cylinder) {
    if (!m_exporter) return VORN_E_FAIL;
    double radius = 0.0, halfAngle = 0.0, sineTerm = 0.0;
    SourceTriple base, major, axis;
    QEBIResult const answer =
        checked(cylinder ? m_exporter->GetCylinder(m_surfaceId, radius, base, major, axis)
                         : m_exporter->GetCone(m_surfaceId, radius, halfAngle, sineTerm, base, major, axis),
                radius, halfAngle, sineTerm, base, major, axis);
    if (!(answer == VORN_S_OK)) return answer;

    VORNPoint3D center = movedPoint(base), along = movedVector(axis).Normalize();
    if (std::abs(sineTerm) > QEBresnor) {
        double const slope = std::cos(halfAngle) / sineTerm; // heights by radii, against the axis
        QEBposition const apex = Ko_Pt3(center + along * movedLength(radius * slope));
        bool const isBeyond = liesOnSecond(m_places, apex, Ko_Vec3(along), [&](double across, double height) {
            return std::pair(height + across * slope, height - across * slope);
        });
        // A base at the apex has no direction from which to count v: the ring of radius 1 takes its place.
        double ring = std::abs(movedLength(radius)) < QEBresfit ? 1.0 : radius;
        if (isBeyond) ring = -ring;
        if (ring != radius) {
            double const up = (ring - radius) / sineTerm;
            center = center - along * movedLength(up * std::cos(halfAngle));
            radius = ring;
            m_map.compose({{{1.0, -up}, true}, {{1.0, 0.0}, false}}, false);
        }
        if (isBeyond) sineTerm = -sineTerm; // on the way up, the ring gets smaller where it grew
    }
    VORNPoint3D const majorAxis = movedVector(major) * radius;
    double const majorLength = majorAxis.Length(), minorLength = VORNPoint3D::VectorProduct(along, majorAxis).Length();
    bool const circular = Gk_Func::equal(majorLength, minorLength, Gk_Def::FuzzPos);

    // Sources count u against the axis. On request the surface runs through it as the source's map says, and a cylinder
    // turns its axis round, which turns v: the map then goes on leading to the same points.
    bool reversed = true;
    if (optionValue(Ko_OptionDoc::CheckConeAxisDirection)) {
        reversed = m_map.first().getUMap().isReversed;
        if (cylinder) along.Negate();
        m_map.compose(stretching(reversed == cylinder ? -1.0 : 1.0, cylinder ? -1.0 : 1.0), false);
    }
    auto made = std::make_unique<cone>(Ko_Pt3(center), Ko_Vec3(along), Ko_Pt3(majorAxis),
                                       circular ? 1.0 : minorLength / majorLength, 0.0 - sineTerm, std::cos(halfAngle),
                                       movedLength(1.0)); // parameter curves count u in source lengths
    made->u_reversed = reversed;
    m_surface = made.release();
    m_mirrored = Mirrored::V;
    return VORN_S_OK;
}

QEBIResult VORNTolmSurfaceImporter::CreateTorus() {
    if (!m_exporter) return VORN_E_FAIL;
    double majorRadius = 0.0, minorRadius = 0.0;
    int kind = 0;
    SourceTriple center, uOrigin, axis;
    QEBIResult const answer =
        checked(m_exporter->GetTorus(m_surfaceId, majorRadius, minorRadius, kind, center, uOrigin, axis), majorRadius,
                minorRadius, center, uOrigin, axis);
    if (!(answer == VORN_S_OK)) return answer;

    VORNPoint3D spoke = movedVector(uOrigin);
    if (majorRadius < 0.0) spoke.Negate();
    double ring = std::abs(majorRadius) * spoke.Length();
    double const tube = movedLength(minorRadius);
    constexpr int lemon = 3;
    if (kind != lemon) {
        // Whether the border lies on the second of two tubes alone, with their middles so far from the axis.
        auto const isSecond = [&](double first, double second) {
            auto const off = [&](double across, double height) { return std::hypot(across, height) - std::abs(tube); };
            return liesOnSecond(m_places, Ko_Pt3(movedPoint(center)), Ko_Vec3(movedVector(axis).Normalize()),
                                [&](double across, double height) {
                                    return std::pair(off(across - first, height), off(across - second, height));
                                });
        };
        // Where few digits keep a tube from just touching its axis, its tips lie a thousand times farther apart than
        // that. But it may be meant so.
        constexpr double rounding = 1e-6;
        bool const mayTouch = std::abs(ring - std::abs(tube)) <= rounding * std::abs(tube);
        if (mayTouch && !isSecond(std::abs(tube), ring)) ring = std::abs(tube);
        if (isSecond(ring, -ring)) {
            kind = lemon;
            spoke.Negate();
            m_map.compose({{{1.0, 0.0}, true}, {{-1.0, std::numbers::pi}, false}}, false);
        }
    }
    auto made = std::make_unique<torus>(Ko_Pt3(movedPoint(center)), Ko_Pt3(movedVector(axis)),
                                        kind == lemon ? -ring : ring, tube, Ko_Pt3(spoke));
    m_surface = made.release();
    m_mirrored = Mirrored::U;
    if (!m_map.isForward()) m_forward = !m_forward; // of tori, the source's sense speaks for its own parameters
    return VORN_S_OK;
}
