#pragma once

#include "platform/framework/base/result.h"
#include "platform/framework/documents/identifier.h"
#include "platform/framework/documents/document.h"
#include "platform/framework/documents/representation.h"

#pragma GCC visibility push(default)
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-parameter"   // names tell what a default doesn't read

// Answers for the curves, surfaces and points of a source, by identifier.
//
// Every query here answers VORN_E_DEFAULT and writes nothing: a source overrides what it can serve. Points and
// directions are three doubles, ranges two, all in the source's frame and units. Callers preset the outputs, and many
// ignore the result: a query that fails leaves them alone. Arrays belong to the exporter until the matching release,
// which takes the caller's own pointers, sets them to null, and accepts nulls.
//
// Types are numbers of geometry/kinds.h: VORN3DCurveType and VORNSurfaceType. What isn't among them goes as a B-spline.
// Parameter curves are always B-splines, and their type is 1.
//
// Curves: own parameter t (that of domains and of EvaluateCurve) meets the definition at scale * t + shift.
// Surfaces: GetSurfaceParameterization leads from the source's parameters to the standard ones of each query. Standard u is
// uScale times the source's u (uFrom 1) or its v (uFrom 0), plus uShift; standard v comes from the source's v (vFrom 1) or
// its u (vFrom 0). `sense` says whether the source's own normal is the natural one:
//
//   query       standard parameters                                                             natural normal
//   plane       root + u A + v (N x A)                                                          N
//   cylinder    v: angle from major towards axis x major; u: length along the generator,        away from the axis
//   and cone    against the axis; a cone's half-angle is positive when it opens along the axis,
//               and its sine term is minus the sine of that
//   sphere      u: latitude towards the pole; v: longitude from uOrigin towards pole x uOrigin  away from the centre
//   torus       u: angle round the axis from uOrigin; v: angle round the tube from outside      out of the tube
//               towards the axis; kind 3: the major radius counts as negative, else 1
//   spun        u: the profile's; v: angle about the axis, right-handed                         du x dv
//   swept       profile(u) + v * vector                                                         du x dv
//   B-spline    those of the net, poles u outer                                                 du x dv
//   offset      the standard ones of the base; the distance runs along the base's own normal    that of the base
//
// Cones go on beyond their apex, and tubes that reach their axis go on behind it, where their natural normal points into
// them. The border of a face says which part is meant.
//
// `major`, and a torus's uOrigin, are of length one: radii are multiplied by them. The parameters of lines and planes count
// in lengths of `direction` and `uVector`. Of the other vectors that stand for a direction, the length doesn't matter.
//
// GetSurfaceRange and EvaluateSurface speak of the source's own parameters. A range 0 to 0 has no limits, and the normal
// is always the natural one. With its range ends a spun, swept, offset or B-spline surface that no face trims; the others
// go on. Spline forms: 1 open, 2 closed (periodic data with clamped ends), 3 periodic.
class VORNGeometryExporter : public VORNExportRepresentation {
public:
    static constexpr char const* VORNGeometryTypeSurface = "VORNGeometryTypeSurface";         // type tags of identifiers
    static constexpr char const* VORNGeometryTypeCurve   = "VORNGeometryTypeCurve";
    static constexpr char const* VORNGeometryTypePCurve  = "VORNGeometryTypePCurve";
    static constexpr char const* VORNGeometryTypePoint   = "VORNGeometryTypePoint";
    using VORNExportRepresentation::VORNExportRepresentation;
    VORNRepType const& GetType() const override { return VornGeometry; }

    virtual QEBIResult GetCurveType(VORNIdentifier const& id, int& type) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetCurveParameterization(VORNIdentifier const& id, double& scale, double& shift, bool& sameSense) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetCurveDomain(VORNIdentifier const& id, double& start, double& end) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetLine(VORNIdentifier const& id, double* point, double* direction) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetCircle(VORNIdentifier const& id, double& radius, double* center, double* major, double* normal) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetEllipse(VORNIdentifier const& id, double& majorRadius, double& minorRadius,
                                double* center, double* major, double* normal) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetBSplineCurve(VORNIdentifier const& id, int& degree, int& poleCount, double*& poles,
                                     int& knotCount, double*& knots, int*& multiplicities, double*& weights, int& form) { return VORN_E_DEFAULT; }
    virtual QEBIResult ReleaseBSplineCurve(double*& poles, double*& knots, int*& multiplicities, double*& weights) { return VORN_S_OK; }
    virtual QEBIResult GetIntersectionCurve(VORNIdentifier const& id, VORNIdentifier& surface1, VORNIdentifier& surface2,
                                          int& count, double*& points, double**& parameters, double**& tangents,
                                          bool& firstIsEnd, bool& lastIsEnd) { return VORN_E_DEFAULT; }
    virtual QEBIResult ReleaseIntersectionCurve(int count, double*& points, double**& parameters, double**& tangents) { return VORN_S_OK; }
    virtual QEBIResult EvaluateCurve(VORNIdentifier const& id, double t, double* point, double* tangent) { return VORN_E_DEFAULT; }

    virtual QEBIResult GetPCurveType(VORNIdentifier const& id, int& type) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetPCurveParameterization(VORNIdentifier const& id, double& scale, double& shift, bool& sameSense) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetBSplinePCurve(VORNIdentifier const& id, int& degree, int& poleCount, double*& poles,
                                      int& knotCount, double*& knots, int*& multiplicities, double*& weights, int& form) { return VORN_E_DEFAULT; }
    virtual QEBIResult ReleaseBSplinePCurve(double*& poles, double*& knots, int*& multiplicities, double*& weights) { return VORN_S_OK; }

    virtual QEBIResult GetSurfaceType(VORNIdentifier const& id, int& type) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetSurfaceParameterization(VORNIdentifier const& id, double& uFrom, double& uScale, double& uShift,
                                                double& vFrom, double& vScale, double& vShift, bool& sense) { return VORN_E_DEFAULT; }
    virtual QEBIResult EvaluateSurface(VORNIdentifier const& id, double u, double v, double* point, double* normal) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetSurfaceRange(VORNIdentifier const& id, double* uRange, double* vRange) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetPlane(VORNIdentifier const& id, double* root, double* uVector, double* normal) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetSphere(VORNIdentifier const& id, double& radius, double* center, double* uOrigin, double* pole) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetCylinder(VORNIdentifier const& id, double& radius, double* base, double* major, double* axis) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetCone(VORNIdentifier const& id, double& radius, double& halfAngle, double& sineTerm,
                             double* base, double* major, double* axis) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetTorus(VORNIdentifier const& id, double& majorRadius, double& minorRadius, int& kind,
                              double* center, double* uOrigin, double* axis) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetBSplineSurface(VORNIdentifier const& id, int& uDegree, int& vDegree, int& uCount, int& vCount,
                                       double*& poles, double*& weights,
                                       int& uKnotCount, double*& uKnots, int*& uMultiplicities,
                                       int& vKnotCount, double*& vKnots, int*& vMultiplicities, int& uForm, int& vForm) { return VORN_E_DEFAULT; }
    virtual QEBIResult ReleaseBSplineSurface(double*& poles, double*& weights, double*& uKnots, int*& uMultiplicities,
                                           double*& vKnots, int*& vMultiplicities) { return VORN_S_OK; }
    virtual QEBIResult GetSpunSurface(VORNIdentifier const& id, double* axisPoint, double* axisDirection, double* third,
                                    VORNIdentifier& profile) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetSweptSurface(VORNIdentifier const& id, double* vector, VORNIdentifier& profile) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetOffsetSurface(VORNIdentifier const& id, double& distance, VORNIdentifier& base) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetBlendSurface(VORNIdentifier const& id, VORNIdentifier& support1, VORNIdentifier& support2,
                                     VORNIdentifier& spine, double& radius1, double& radius2, bool& flag) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetPoint(VORNIdentifier const& id, double* point) { return VORN_E_DEFAULT; }
};

#pragma GCC diagnostic pop
#pragma GCC visibility pop
