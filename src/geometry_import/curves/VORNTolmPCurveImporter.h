#pragma once

#include <memory>

#include "platform/framework/base/parameters.h"
#include "platform/framework/base/result.h"
#include "platform/framework/documents/identifier.h"
#include "platform/framework/geometry/handles.h"

#include "foundation/export.h"

class COEDGE;
class VORNBSCurveDef2D;
class VORNGeometryExporter;
struct bs2_curve_def;

// Turns one framework parameter curve into a 2-D B-spline in the parameter space of the face's kernel surface.
//
// A coedge, when given, receives it as its PCURVE: its loop's face must have its surface by then. Without one, the
// B-spline of GetPCurve() is the caller's.
class VORN_TOLM_EXPORT VORNTolmPCurveImporter {
public:
    // surfaceMap comes from the import of the face's surface. sense false: the source runs against the coedge.
    // The approximation record is not read.
    VORNTolmPCurveImporter(VORNGeometryExporter* exporter, VORNIdentifier const& pcurveId, COEDGE* coedge,
                           Gk_BiLinMap const& surfaceMap, Gk_Domain const& domain, bool sense, Gk_SurfApproxInfoHandle);
    VORNTolmPCurveImporter(VORNGeometryExporter* exporter, VORNIdentifier const& pcurveId,
                           Gk_BiLinMap const& surfaceMap, Gk_Domain const& domain, Gk_SurfApproxInfoHandle);
    ~VORNTolmPCurveImporter();                                 // drops a B-spline that nobody got
    VORNTolmPCurveImporter(VORNTolmPCurveImporter const&) = delete;
    VORNTolmPCurveImporter& operator=(VORNTolmPCurveImporter const&) = delete;

    QEBIResult     CreatePCurve();                             // once; 0 for every B-spline: look at GetPCurve()
    bs2_curve_def* GetPCurve() const;                          // null: none was made
    Gk_Domain      getDomain() const;
    Gk_LinMap      getMap() const;                             // the identity after a build

    // Steps of CreatePCurve.
    QEBIResult CreateBSpline();
    void       CreateFromBSCurveDef2D(VORNBSCurveDef2D const& def);
    void       FixControlPointCoincidence(VORNBSCurveDef2D const& def);

private:
    void keep(std::unique_ptr<bs2_curve_def> made);            // in place of the one before

    VORNGeometryExporter* m_exporter;
    VORNIdentifier        m_pcurveId;
    COEDGE*               m_coedge;
    Gk_BiLinMap           m_surfaceMap;
    bool                  m_sense;
    bs2_curve_def*        m_bs2Curve = nullptr;
    mutable bool          m_taken = false;                     // m_bs2Curve is the coedge's or the caller's
    Gk_LinMap             m_map;                               // the source's, until it has gone into the knots
    Gk_Domain             m_domain;
};
