#pragma once

#include "platform/framework/base/morphs.h"
#include "platform/framework/documents/identifier.h"

#include "foundation/conversions.h"
#include "foundation/export.h"

class VORNGeometryExporter;
class curve;
class surface;

// For sibling libraries, as all that derives from it; for conversions VORNTolmSurfaceImporter decides, in CreateSpun and
// CreateSweep.
//
// Recognises a surface that simple curves sweep out as a plane, cone, sphere or torus, and makes that one.
//
// Construct it over the two kernel curves, call Simplify() once, and take GetSurface() when it answers 0.
class VORN_TOLM_EXPORT VORNTolmSimplifier {
public:
    VORNTolmSimplifier(curve const* path, curve const* profile, VORNIdentifier const& surfaceId,
                       VORNGeometryExporter* exporter, VORNMorph3D const& morph);
    virtual ~VORNTolmSimplifier();

    virtual int Simplify() = 0;
    surface*    GetSurface() const;                            // the caller's; null: none was made

protected:
    surface*              m_surface = nullptr;
    curve const*          m_path;
    curve const*          m_profile;
    int                   m_profileType = 0;                   // the kernel's: 1 straight, 2 ellipse; 0 for null
    VORNIdentifier        m_surfaceId;
    VORNGeometryExporter* m_exporter;
    VORNMorph3D           m_morph;
};
