#pragma once

#include <memory>
#include <vector>

#include "platform/framework/base/morphs.h"
#include "platform/framework/base/parameters.h"
#include "platform/framework/base/result.h"
#include "platform/framework/documents/identifier.h"
#include "platform/framework/geometry/kinds.h"
#include "platform/kernel/geometry/interval.h"

#include "foundation/export.h"

class COEDGE;
class FACE;
class Ko_EdgeFit;
class Ko_EdgeTag;
class VORNBRepExporter;
class VORNBSplineDef3D;
class VORNGeometryExporter;
class curve;
class surface;
struct bs3_curve_def;

// Turns one framework curve into one kernel curve: a free one, or the geometry of a kernel edge.
//
// The kernel curve runs like the source curve; an edge that runs against it has its own sense turned round.
// The edge receives a copy, and is settled on it (see settle_edge.h).
//
//     VORNTolmCurveImporter importer(exporter, curveId, domain, tolerance, morph, false, true);
//     importer.CreateCurve();
//     if (curve const* made = importer.GetCurve()) keep(made->copy_curve());
class VORN_TOLM_EXPORT VORNTolmCurveImporter {
public:
    // A free curve, cut to the domain on request. skipG1Check, here and below: kinks of a B-spline stay.
    VORNTolmCurveImporter(VORNGeometryExporter* exporter, VORNIdentifier const& curveId, Gk_Domain const& domain,
                          double tolerance, VORNMorph3D const& morph, bool skipG1Check, bool limitToDomain);
    // The curve of an edge that runs with the source curve or (sense false) against it. Null: a free curve, never cut.
    VORNTolmCurveImporter(VORNGeometryExporter* exporter, VORNIdentifier const& curveId, Ko_EdgeTag* edge, bool sense,
                          Gk_Domain const& domain, VORNMorph3D const& morph, bool skipG1Check);
    // The same; curve, sense, domain and precision are asked of the body exporter.
    VORNTolmCurveImporter(VORNBRepExporter* brepExporter, VORNIdentifier const& edgeId, Ko_EdgeTag* edge,
                          VORNMorph3D const& morph, bool skipG1Check);
    virtual ~VORNTolmCurveImporter();

    QEBIResult CreateCurve();                                  // once; always 0: look at GetCurve()
    void       MakeCurve();                                    // the same, but the edge waits to be settled with others
    curve*     GetCurve() const;                               // the importer's, deleted with it; null: none was made
    Gk_Domain  getDomain() const;                              // once created: in the kernel curve's parameters
    QEBinterval domainOnCurve() const;                         // and in its direction; empty: there are no limits
    Gk_LinMap  getMap() const;                                 // the source's; the identity after a B-spline
    bool       isReversed() const;                             // the edge's sense was turned round

    // Steps of CreateCurve. A creator answers VORN_E_FAIL without an exporter, else the exporter's code.
    void         apply(Gk_LinMap const& map, bool sense);      // takes up the source's parameter map
    virtual void preProcessMap();                              // a reversed map becomes the edge's reversed sense
    QEBIResult   CreateLine();
    QEBIResult   CreateEllipse(bool isCircle);
    QEBIResult   CreateBSpline();                              // also the way out when an intersection fails
    QEBIResult   CreateIntersectionCurve();
    void         SubsetCurve();                                // a free curve, when asked for at construction

    // On the edge.
    void fixCurve();                                           // gives it a copy of the curve
    bool fixPCurve(COEDGE* coedge, FACE* face);                // gives the coedge its side of the edge's curve
    void FixBigEllipses();                                     // one far from the origin becomes a B-spline
    void FixSmallEllipses();                                   // so does a tiny arc

    // B-splines.
    void       CreateFromBSplineDef(VORNBSplineDef3D& def);    // leaves def in the kernel curve's parameters
    void       FixCntrlPtCoincidence(VORNBSplineDef3D const& def);             // def as the creation left it
    QEBIResult CreateFromBSplineDefAndFixCurve(VORNBSplineDef3D const& def);   // to be cut to the edge and laid on its faces
    QEBIResult CreateExactIntCurve(VORNBSplineDef3D const& def);               // as the source gives it
    bool       NeedToCloseBSCurve(VORNBSplineDef3D const& def) const;
    bool       FixIntcurvePeriodicity(bool& changed);          // true: the edge runs across the seam, so it was tried

    // Intersection curves, made from the surfaces of the edge's two faces and points of the source curve. Points lie in
    // the target space, tangents are the source's own; three doubles each. VORN_E_FAIL: no curve, the B-spline will do.
    QEBIResult CreateCurveUsingSSI(surface const* surface1, surface const* surface2,
                                   double const* startPoint, double const* midPoint, double const* endPoint,
                                   double const* midTangent, double const* startTangent, double const* endTangent);
    // Also led by the points that the source lists; for precise edges.
    QEBIResult CreateCurveUsingSSIChart(surface const* surface1, surface const* surface2,
                                        double const* startPoint, double const* midPoint, double const* endPoint,
                                        double const* midTangent, double const* startTangent, double const* endTangent);
    // The points and tangents for them: over the whole source curve, or over the edge and with its own vertices.
    QEBIResult GetIntersectionDataFromCurve(surface const* surface1, surface const* surface2,
                                            double* startPoint, double* midPoint, double* endPoint,
                                            double* midTangent, double* startTangent, double* endTangent) const;
    QEBIResult GetIntersectionDataFromEdge(surface const* surface1, surface const* surface2,
                                           double* startPoint, double* midPoint, double* endPoint,
                                           double* midTangent, double* startTangent, double* endTangent) const;
    // The same over a range (start, end). True: don't intersect the surfaces, they may touch along the curve.
    bool CheckNearTangency(surface const* surface1, surface const* surface2, double const* range,
                           double* startPoint, double* midPoint, double* endPoint,
                           double* midTangent, double* startTangent, double* endTangent) const;
    // Data and curve in one step, for sibling libraries.
    QEBIResult CreateIntersectionCurveFromEdgeData();
    QEBIResult CreateIntersectionCurveFromIcurveData();
    // The coedge's parameter curve, if any, is as long as the edge.
    bool IsCoedgeRangeContainedInPCurveRange(COEDGE const* coedge) const;

private:
    Ko_EdgeFit  edgeFit();                                     // the work on the edge, once it has its final sense
    void        createByType(int type);
    bool        createSpline(VORNBSplineDef3D& def);           // closed and with its poles apart; false: there is no curve
    bool        rebuildFrom(VORNBSplineDef3D& def);            // false: nothing came of it, and the old curve stays

    // Steps between the surfaces of the edge's two faces.
    struct CurveSearch;
    template <class Work> QEBIResult intersectFaces(Work const& work);         // work(surface1, surface2), or a failure
    bool        readSourceEdge();                              // where it lies and ends; false: there is nobody to ask
    void        measureEdge();                                 // its box, for a source that has none
    CurveSearch searchFor(surface const* surface1, surface const* surface2,
                          double const* startPoint, double const* midPoint, double const* endPoint,
                          double const* midTangent, double const* startTangent, double const* endTangent) const;
    QEBIResult  layByPoints(CurveSearch const& search);        // always says how it went
    void        layOnEdge(std::unique_ptr<curve> made);
    void        fitToFaces();                                  // parameter curves where the source gives none
    QEBIResult  keepIf(bool fits);                             // a curve that proves unfit leaves nothing on the edge
    bool        staysOnFaces() const;
    bool        staysOnParameterCurves() const;

    VORNGeometryExporter*  m_exporter;
    VORNIdentifier         m_curveId;
    std::unique_ptr<curve> m_curve;
    bs3_curve_def*         m_bs3Curve = nullptr;               // under m_curve, which owns it
    Ko_EdgeTag*            m_edge;
    bool                   m_sense;                            // the edge runs with the source curve
    Gk_Domain              m_domain;
    double                 m_tolerance;
    VORNMorph3D            m_morph;
    Gk_LinMap              m_map;
    bool                   m_forward = true;                   // false: the edge's sense was turned round
    bool                   m_skipG1Check;
    bool                   m_subset;                           // cut a free curve to m_domain
    double                 m_edgeBox[6] = {};                  // low corner, high corner
    VORNIdentifier         m_startPointId, m_endPointId;
    VORNIdentifier         m_edgeId;
    VORNBRepExporter*      m_brepExporter;                     // null unless constructed with one
    bool                   m_startVertexPrecise = true, m_endVertexPrecise = true;
    bool                   m_edgePrecise = true;
    int                    m_curveType = VORN3DCurveNone;
    std::vector<COEDGE*>   m_traced;                           // those that got a parameter curve from an intersection
};

// For sibling libraries; does nothing.
VORN_TOLM_EXPORT void LogIntCurveTranslationResult(VORNIdentifier const&, VORNIdentifier const&, VORN3DCurveType const&,
                                                   int, int, char const*);
