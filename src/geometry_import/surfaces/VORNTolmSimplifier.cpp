#include "geometry_import/surfaces/VORNTolmSimplifier.h"

#include "platform/kernel/geometry/curve.h"
#include "platform/kernel/geometry/surface.h"
#include "platform/kernel/runtime/numbers.h"

VORNTolmSimplifier::VORNTolmSimplifier(curve const* path, curve const* profile, VORNIdentifier const& surfaceId,
                                       VORNGeometryExporter* exporter, VORNMorph3D const& morph)
    : m_path(path), m_profile(profile), m_profileType(profile ? profile->type() : 0), m_surfaceId(surfaceId),
      m_exporter(exporter), m_morph(morph) {}
VORNTolmSimplifier::~VORNTolmSimplifier() = default;

surface* VORNTolmSimplifier::GetSurface() const { return m_surface; }

void calculateSurfaceOrientation(surface* shape, Ko_Pt3 point, double const* normal) {
    if (!shape) return;
    // Sources tell their normals to a few digits only, and the point may lie a little beside the surface.
    if (dot(QEBvector(normal[0], normal[1], normal[2]), shape->unit_normal(QEBposition(point))) < 0.0) shape->negate();
}
