/*
 * Keeps the input for a derived Simplify(); the curves are held as pointers, so they must live
 * until it is done.
 */
#include "for_siblings/VORNTolmSimplifier.h"

#include "platform/kernel/geometry/curve.h"
#include "platform/kernel/geometry/surface.h"

VORNTolmSimplifier::VORNTolmSimplifier(curve const* path, curve const* profile, VORNIdentifier const& surfaceId,
                                       VORNGeometryExporter* exporter, VORNMorph3D const& morph)
    : m_path(path), m_profile(profile), m_profileType(profile ? profile->type() : 0), m_surfaceId(surfaceId),
      m_exporter(exporter), m_morph(morph) {}
VORNTolmSimplifier::~VORNTolmSimplifier() = default;

// Each call gives the same pointer, so only one taker may delete it.
surface* VORNTolmSimplifier::GetSurface() const { return m_surface; }
