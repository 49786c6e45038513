/*
 * Declares an exporter that answers queries about curves, 2D curves, surfaces and points with
 * plain numbers, arrays and further identifiers, written through the parameters. The surface side
 * has private helpers: describe turns a surface into a Description, ask keeps the latest one, and
 * define serves surfaces of one kind of definition. Asking about a surface thus changes the
 * exporter, and the class has no lock of its own, so threads that share one must take turns.
 * Queries for B-splines come with a Release query that takes the same arrays back.
 */
#pragma once

#include <memory>

#include "platform/framework/geometry/curves.h"
#include "platform/framework/geometry/surfaces.h"
#include "platform/framework/documents/document.h"
#include "platform/framework/documents/geometry_exporter.h"

#pragma GCC visibility push(default)

// Serves geometry that is held as framework objects.
//
// An identifier's native pointer is a Gk_Surface3, VORNCurve3D, VORNCurve2D (what their GetNativePointer answers) or
// VORNPoint3D; the query decides which. One without a native pointer gives VORN_E_INVALID_ARGUMENT, a query for another
// kind of geometry VORN_E_ERROR, geometry without a definition VORN_E_FAIL. Whoever made the identifiers keeps the objects.
class VORNGkGeometryExporter : public VORNGeometryExporter {
public:
    // The document goes to the base class; what this class adds starts empty, with no surface
    // remembered.
    explicit VORNGkGeometryExporter(VORNDocument* document) : VORNGeometryExporter(document) {}

    QEBIResult GetCurveType(VORNIdentifier const& id, int& type) override;
    QEBIResult GetCurveParameterization(VORNIdentifier const& id, double& scale, double& shift, bool& sameSense) override;
    QEBIResult GetCurveDomain(VORNIdentifier const& id, double& start, double& end) override;
    // A plain double* is room that the caller provides for the answer, whereas the double*& of
    // later queries lets the call set the caller's pointer.
    QEBIResult GetLine(VORNIdentifier const& id, double* point, double* direction) override;
    QEBIResult GetCircle(VORNIdentifier const& id, double& radius, double* center, double* major, double* normal) override;
    QEBIResult GetEllipse(VORNIdentifier const& id, double& majorRadius, double& minorRadius,
                          double* center, double* major, double* normal) override;
    // The weights have no count of their own and go by poleCount; knots and multiplicities share
    // knotCount.
    QEBIResult GetBSplineCurve(VORNIdentifier const& id, int& degree, int& poleCount, double*& poles,
                               int& knotCount, double*& knots, int*& multiplicities, double*& weights, int& form) override;
    // Takes the pointers by reference, so it can reset the caller's variables. Three of them are
    // double*, and the compiler does not notice poles, knots and weights in the wrong order.
    QEBIResult ReleaseBSplineCurve(double*& poles, double*& knots, int*& multiplicities, double*& weights) override;
    QEBIResult GetIntersectionCurve(VORNIdentifier const& id, VORNIdentifier& surface1, VORNIdentifier& surface2,
                                    int& count, double*& points, double**& parameters, double**& tangents,
                                    bool& firstIsEnd, bool& lastIsEnd) override;
    QEBIResult EvaluateCurve(VORNIdentifier const& id, double t, double* point, double* tangent) override;
    QEBIResult GetPCurveType(VORNIdentifier const& id, int& type) override;
    QEBIResult GetPCurveParameterization(VORNIdentifier const& id, double& scale, double& shift, bool& sameSense) override;
    // These arrays go back through ReleaseBSplinePCurve, not through the release for 3D curves,
    // although both take the same parameter types.
    QEBIResult GetBSplinePCurve(VORNIdentifier const& id, int& degree, int& poleCount, double*& poles,
                                int& knotCount, double*& knots, int*& multiplicities, double*& weights, int& form) override;
    QEBIResult ReleaseBSplinePCurve(double*& poles, double*& knots, int*& multiplicities, double*& weights) override;
    QEBIResult GetSurfaceType(VORNIdentifier const& id, int& type) override;
    QEBIResult GetSurfaceParameterization(VORNIdentifier const& id, double& uFrom, double& uScale, double& uShift,
                                          double& vFrom, double& vScale, double& vShift, bool& sense) override;
    QEBIResult EvaluateSurface(VORNIdentifier const& id, double u, double v, double* point, double* normal) override;
    QEBIResult GetSurfaceRange(VORNIdentifier const& id, double* uRange, double* vRange) override;
    QEBIResult GetPlane(VORNIdentifier const& id, double* root, double* uVector, double* normal) override;
    QEBIResult GetSphere(VORNIdentifier const& id, double& radius, double* center, double* uOrigin, double* pole) override;
    QEBIResult GetCylinder(VORNIdentifier const& id, double& radius, double* base, double* major, double* axis) override;
    QEBIResult GetCone(VORNIdentifier const& id, double& radius, double& halfAngle, double& sineTerm,
                       double* base, double* major, double* axis) override;
    QEBIResult GetTorus(VORNIdentifier const& id, double& majorRadius, double& minorRadius, int& kind,
                        double* center, double* uOrigin, double* axis) override;
    // One pair of counts serves poles and weights: uCount 4 and vCount 3 mean a net of 12 poles.
    QEBIResult GetBSplineSurface(VORNIdentifier const& id, int& uDegree, int& vDegree, int& uCount, int& vCount,
                                 double*& poles, double*& weights,
                                 int& uKnotCount, double*& uKnots, int*& uMultiplicities,
                                 int& vKnotCount, double*& vKnots, int*& vMultiplicities, int& uForm, int& vForm) override;
    // The order is that of GetBSplineSurface without the counts: weights come right after the
    // poles here, but last in the curve releases. The u and v arrays have the same types, so a
    // swap would compile.
    QEBIResult ReleaseBSplineSurface(double*& poles, double*& weights, double*& uKnots, int*& uMultiplicities,
                                     double*& vKnots, int*& vMultiplicities) override;
    // The profile comes as another identifier, to be put to the curve queries in its turn.
    QEBIResult GetSpunSurface(VORNIdentifier const& id, double* axisPoint, double* axisDirection, double* third,
                              VORNIdentifier& profile) override;
    QEBIResult GetSweptSurface(VORNIdentifier const& id, double* vector, VORNIdentifier& profile) override;
    QEBIResult GetOffsetSurface(VORNIdentifier const& id, double& distance, VORNIdentifier& base) override;
    QEBIResult GetPoint(VORNIdentifier const& id, double* point) override;

private:
    struct Description {
        Gk_SurfaceRecorder3 own;                              // what the surface says of itself
        Gk_BiLinMap standard;                                 // from the surface's parameters to the standard ones
        // Holds unless describe finds otherwise.
        bool ownNormalIsNatural = true;
    };
    // Static, so it cannot touch the remembered surface: it fills the Description handed in, and
    // ask decides when that work is needed.
    static void describe(Gk_Surface3 const& surface, Description& description);
    // An import asks several questions of one surface in a row, and each traversal would convert its whole net again:
    // the last answer is kept, until another surface is asked.
    Description const& ask(Gk_Surface3 const& surface);
    // No parameter mentions Definition, so a caller has to name it; Answer is deduced.
    template <class Definition, class Answer>
    QEBIResult define(VORNIdentifier const& id, Answer const& answer);    // for a surface of that definition
    // The axis point is a pointer and the direction a reference, so only the point can be left
    // out.
    VORNIdentifier profileOf(Gk_Surface3 const& surface, VORNCurve3DHandle const& profile, VORNPoint3D const* axisPoint,
                             VORNPoint3D const& direction);

    // A handle instead of a bare address: while it is held, no other surface can come to the same
    // address and be given the old description.
    Gk_Surface3Handle lastSurface_;
    // Replaced as a whole when another surface is asked, so a reference from ask must not be used
    // beyond that, for example while going from an offset surface to its base.
    std::unique_ptr<Description const> lastDescription_;
};

#pragma GCC visibility pop
