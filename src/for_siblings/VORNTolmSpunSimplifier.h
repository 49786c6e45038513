#pragma once

#include "platform/framework/base/morphs.h"
#include "platform/framework/documents/identifier.h"

#include "foundation/export.h"

class VORNGeometryExporter;
class curve;
class straight;
class surface;

// For sibling libraries, see VORNTolmSimplifier.
//
// A line turned about an axis is a cone or cylinder, a circle in a plane through the axis a torus or sphere.
//
// The source surface itself is asked for one point and normal, which tell the halves of a self-crossing torus
// apart and the inside of the surface from its outside. Used like VORNTolmSimplifier.
class VORN_TOLM_EXPORT VORNTolmSpunSimplifier {
public:
    VORNTolmSpunSimplifier(straight const* axis, curve const* profile, VORNIdentifier const& surfaceId,
                           VORNGeometryExporter* exporter, VORNMorph3D const& morph);
    virtual ~VORNTolmSpunSimplifier();

    int      Simplify();                                       // 0 done, 1 not an analytic surface, 4 not a case for it
    surface* GetSurface() const;                               // the caller's; null: none was made

private:
    surface*              m_surface = nullptr;
    straight const*       m_axis;
    curve const*          m_profile;
    VORNIdentifier        m_surfaceId;
    VORNGeometryExporter* m_exporter;
    VORNMorph3D           m_morph;
};
