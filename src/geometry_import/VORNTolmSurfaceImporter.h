#pragma once

#include <memory>

#include "platform/framework/base/morphs.h"
#include "platform/framework/base/parameters.h"
#include "platform/framework/base/result.h"
#include "platform/framework/documents/identifier.h"
#include "platform/framework/geometry/handles.h"

#include "foundation/export.h"

class VORNBSplineNetDef3D;
class VORNGeometryExporter;
class surface;
struct bs3_surf_def;

// Turns one framework surface of any kind into one kernel surface.
//
// The kernel surface may run through other parameters than the source, and may face the other way: whoever builds a
// face on it needs IsForward() for the face's sense and GetSourceSurfaceParameterization() for its parameter curves.
//
//     VORNTolmSurfaceImporter importer(exporter, surfaceId, faceSense, span, morph, QEBresfit,
//                                      VORNTolmSurfaceImporter::RepairDefault);
//     importer.CreateSurface();
//     std::unique_ptr<surface> made(importer.GetSurface());
class VORN_TOLM_EXPORT VORNTolmSurfaceImporter {
public:
    enum SurfaceRepairOpt {
        RepairDefault = 0,                                     // the surface of a face, or a free one
        RepairSupport = 1                                      // one that another surface stands on: loses its kinks
    };

    // faceSense: the face runs with the source surface. faceSpan: its parameter domains, taken over; may be null.
    VORNTolmSurfaceImporter(VORNGeometryExporter* exporter, VORNIdentifier const& surfaceId, bool faceSense,
                            Gk_Span* faceSpan, VORNMorph3D const& morph, double tolerance, SurfaceRepairOpt repairOpt);
    virtual ~VORNTolmSurfaceImporter();

    QEBIResult  CreateSurface();                               // once; 0 promises no surface: look at GetSurface()
    surface*    GetSurface() const;                            // the caller's; null: none was made
    int         GetSurfaceType() const;                        // as the exporter numbers them: VORNSurfaceType
    bool        IsForward() const;                             // the face runs with the kernel surface
    Gk_BiLinMap GetSourceSurfaceParameterization() const;      // source surface's (u, v) to kernel surface's
    Gk_SurfApproxInfoHandle getApproxInfo() const;             // of an offset's base; else empty
    bool        didSplToanalytic() const;                      // a spline was found to be an analytic surface

    // Steps of CreateSurface: these two, then the creator of the surface's kind; CreateBSpline for a kind without one.
    // A creator answers VORN_E_FAIL without an exporter, else the exporter's code.
    void       CacheSourceParameterization();
    void       SetForward();
    QEBIResult CreatePlane();
    QEBIResult CreateCone(bool cylinder);
    QEBIResult CreateEllipsoid();                              // spheres
    QEBIResult CreateTorus();
    QEBIResult CreateSpun();
    QEBIResult CreateSweep();
    QEBIResult CreateOffset();
    QEBIResult CreateBSpline();
    QEBIResult CreateDefault();                                // makes nothing, answers 0
    QEBIResult CreateBlend();                                  // an exact one; CreateSurface takes the B-spline

    // Changes the net. The first flag is not read.
    QEBIResult CreateFromBSplineNetDef(VORNBSplineNetDef3D& net, bool, bool applyMorph);
    static int isSurfIrregularOrNonG0(surface const* shape);   // 0 sound, 1 faulty, 2 the check failed

private:
    VORNGeometryExporter*    m_exporter;
    VORNIdentifier           m_surfaceId;
    surface*                 m_surface = nullptr;              // deleted here only while nobody has asked for it
    mutable bool             m_taken = false;                  // GetSurface() has handed it out
    bs3_surf_def*            m_bs3Surface = nullptr;           // under m_surface, which owns it
    int                      m_surfaceType = 0;
    bool                     m_faceSense;
    bool                     m_sourceSense = true;             // what the exporter reports with the parameterisation
    bool                     m_forward = true;
    std::unique_ptr<Gk_Span> m_faceSpan;
    Gk_BiLinMap              m_map;
    VORNMorph3D              m_morph;
    SurfaceRepairOpt         m_repairOpt;
    bool                     m_splToAnalytic = false;
    double                   m_tolerance;
    Gk_SurfApproxInfoHandle  m_approxInfo;
};
