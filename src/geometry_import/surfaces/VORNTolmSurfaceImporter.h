#pragma once

#include <memory>
#include <vector>

#include "platform/framework/base/morphs.h"
#include "platform/framework/base/parameters.h"
#include "platform/framework/base/result.h"
#include "platform/framework/documents/identifier.h"
#include "platform/framework/geometry/handles.h"
#include "platform/kernel/geometry/position.h"

#include "foundation/export.h"

class VORNBSplineNetDef3D;
class VORNGeometryExporter;
class surface;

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

    void        ReachTo(std::vector<QEBposition> places);      // on the face, in the target space; for one without a span
    // No face trims it: spun, swept, offset and B-spline surfaces end where their source says, and those that would never
    // end go on for one unit. Planes, cylinders, cones, balls and tori stay whole, whatever their range.
    void        StandAlone() { m_isAlone = true; }
    QEBIResult  CreateSurface();                               // once; 0 promises no surface: look at GetSurface()
    surface*    GetSurface() const;                            // the caller's; null: none was made
    int         GetSurfaceType() const;                        // as the exporter numbers them: VORNSurfaceType
    bool        IsForward() const;                             // the face runs with the kernel surface
    Gk_BiLinMap GetSourceSurfaceParameterization() const;      // source surface's (u, v) to kernel surface's
    Gk_SurfApproxInfoHandle getApproxInfo() const;             // of an offset's base; else empty
    bool        didSplToanalytic() const;                      // false: a spline stays one, whatever its shape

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
    // What a mirroring transform turns round on the new surface. The angle round an axis, and the v of a plane, run the
    // other way: then the map follows. Any other surface has its normal from its derivatives, so that turns.
    enum class Mirrored { Normal, U, V, Nothing };

    VORNPoint3D movedPoint(double const* xyz) const;
    VORNPoint3D movedVector(double const* xyz) const;
    double      movedLength(double length) const;
    double      seamGap() const;                               // over which a closed surface of the source closes
    void        followMirror();
    void        endAlone();                                    // the last step of CreateSurface
    Gk_Span     ownSpan() const;                               // of the source surface, in its own parameters
    Gk_Span     toldSpan() const;                              // the face's, and where that has no end the surface's own
    bool        mayBeQuadric() const;                          // a line, swept or spun
    Gk_Domain   spunRange(VORNIdentifier const& profileId) const;        // what a spun surface needs of its profile
    // Of an offset.
    bool        canStandOn(VORNIdentifier const& baseId) const;
    Gk_Span     spanOnBase(VORNIdentifier const& baseId) const;          // the face's
    void        followBase(VORNTolmSurfaceImporter const& base);         // it runs as its base came out

    VORNGeometryExporter*    m_exporter;
    VORNIdentifier           m_surfaceId;
    surface*                 m_surface = nullptr;              // deleted here only while nobody has asked for it
    mutable bool             m_taken = false;                  // GetSurface() has handed it out
    int                      m_surfaceType = 0;
    bool                     m_faceSense;
    bool                     m_sourceSense = true;             // what the exporter reports with the parameterisation
    bool                     m_forward = true;
    Mirrored                 m_mirrored = Mirrored::Normal;
    VORNTolmSurfaceImporter const* m_above = nullptr;          // makes the offset that stands on this surface
    std::unique_ptr<Gk_Span> m_faceSpan;
    std::vector<QEBposition> m_places;
    bool                     m_isAlone = false;
    Gk_BiLinMap              m_sourceMap;                      // the exporter's: to the standard parameters of the kind
    Gk_BiLinMap              m_map;                            // the whole way, to the kernel surface's
    VORNMorph3D              m_morph;
    SurfaceRepairOpt         m_repairOpt;
    double                   m_tolerance;
    Gk_SurfApproxInfoHandle  m_approxInfo;
};
