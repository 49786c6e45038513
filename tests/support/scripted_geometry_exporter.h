/*
 * Lets a test stand in for a foreign format: pieces of geometry are written down as plain structs,
 * and the exporter's queries answer from them. A test adds a piece under a type tag and gets an
 * identifier, through which an importer asks and through which the test can change the piece
 * later. Queries are counted by name, and the same names serve to schedule failures at chosen
 * calls. Spline and intersection queries hand out arrays that the matching release call takes
 * back, and one counter keeps the balance between the two.
 */
#pragma once

#include <array>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "platform/framework/base/result.h"
#include "platform/framework/base/parameters.h"
#include "platform/framework/geometry/bspline_curves.h"
#include "platform/framework/geometry/bspline_nets.h"
#include "platform/framework/documents/identifier.h"
#include "platform/framework/documents/document.h"
#include "platform/framework/documents/geometry_exporter.h"

#pragma GCC visibility push(default)

// One piece of scripted geometry. Only what its type's queries ask for needs to be set.
struct VORNScriptedGeometry {
    // Curves, parameter curves and surfaces share this field, so a number means something only
    // together with the type tag given to add(). Points have no type query and can leave it at 0.
    int type = 0;                               // exporter's numbering
    // The defaults leave the curve's parameter as it is.
    double scale = 1.0, shift = 0.0;            // curves
    double uRange[2] = {0.0, 0.0};              // also the curve domain
    double vRange[2] = {0.0, 0.0};
    Gk_BiLinMap map;                            // surfaces
    bool sense = true;
    // Values are laid end to end without gaps. A circle takes 1 + 3 + 3 + 3 = 10 of them, as in
    // {5, 0, 0, 0, 1, 0, 0, 0, 0, 1} for radius, center, major and normal. A torus takes 11, since
    // its kind is an int and has a field of its own.
    std::vector<double> numbers;                // the doubles of the type's query, in its order
    int kind = 1;                               // torus
    // The order is that of the identifiers in the query: a blend surface lists support1, support2
    // and then the spine.
    std::vector<VORNIdentifier> parts;          // profile, base, supports and spine
    // Each spline query has its own alternative: the 3D definition for curves, the 2D one for
    // parameter curves and the net for surfaces. A piece that is no spline keeps the monostate.
    std::variant<std::monostate, VORNBSplineDef3D, VORNBSplineDef2D, VORNBSplineNetDef3D> spline;
    // A curve uses the first entry alone. A surface has u in the first and v in the second.
    int form[2] = {1, 1};
    // A row is 3 + 1 + 3 = 7 doubles: the point at 0 to 2, the parameter at 3, the tangent at 4 to
    // 6.
    std::vector<std::array<double, 7>> chart;   // intersection list: point, parameter, tangent
    bool firstIsEnd = false, lastIsEnd = false;
    // Curves get their parameter in u. The direction is a tangent for a curve and a normal for a
    // surface, and a caller that wants just one of the two results may pass null for the other.
    std::function<void(double u, double v, double* point, double* direction)> evaluate;
};

// A foreign format in memory, for tests of importers.
//
// It answers what the script holds and nothing else: a query for more numbers or parts than there are fails with
// VORN_E_FAIL. Any call can be made to fail with a chosen code.
//
//     VORNScriptedGeometry line;
//     line.type = VORN3DCurveLine;
//     line.numbers = {0, 0, 0, 1, 0, 0};
//     VORNIdentifier id = exporter.add(line, VORNGeometryExporter::VORNGeometryTypeCurve);
class VORNScriptedGeometryExporter : public VORNGeometryExporter {
public:
    explicit VORNScriptedGeometryExporter(VORNDocument* document = nullptr) : VORNGeometryExporter(document) {}
    VORNIdentifier add(VORNScriptedGeometry geometry, char const* typeTag);
    VORNScriptedGeometry& geometry(VORNIdentifier const& id);
    // With nth left at 1 the very next call of the query fails, and 3 lets two calls through
    // first. This reaches the later calls of an importer that asks the same query for many pieces.
    void failNext(std::string const& query, QEBIResult code, int nth = 1);    // e.g. ("GetBSplineSurface", 0x1000002)
    std::function<QEBIResult()> beforeEachQuery;              // an answer other than success is the query's; it may throw
    int calls(std::string const& query) const;
    // Zero after an import means that whatever was handed out came back, which should hold after a
    // failed import as well as after a good one.
    int arraysOut() const { return arraysOut_; }              // arrays given out and not released

    QEBIResult GetCurveType(VORNIdentifier const& id, int& type) override;
    QEBIResult GetCurveParameterization(VORNIdentifier const& id, double& scale, double& shift, bool& sameSense) override;
    QEBIResult GetCurveDomain(VORNIdentifier const& id, double& start, double& end) override;
    QEBIResult GetLine(VORNIdentifier const& id, double* point, double* direction) override;
    QEBIResult GetCircle(VORNIdentifier const& id, double& radius, double* center, double* major, double* normal) override;
    QEBIResult GetEllipse(VORNIdentifier const& id, double& majorRadius, double& minorRadius,
                          double* center, double* major, double* normal) override;
    // Knots are distinct values with their multiplicities beside them, so knotCount is the length
    // of both arrays. The arrays stay out until ReleaseBSplineCurve() gets them back.
    QEBIResult GetBSplineCurve(VORNIdentifier const& id, int& degree, int& poleCount, double*& poles,
                               int& knotCount, double*& knots, int*& multiplicities, double*& weights, int& form) override;
    QEBIResult ReleaseBSplineCurve(double*& poles, double*& knots, int*& multiplicities, double*& weights) override;
    QEBIResult GetIntersectionCurve(VORNIdentifier const& id, VORNIdentifier& surface1, VORNIdentifier& surface2,
                                    int& count, double*& points, double**& parameters, double**& tangents,
                                    bool& firstIsEnd, bool& lastIsEnd) override;
    // The count has to come back with the arrays, because parameters and tangents are arrays of
    // pointers and their length can't be told from the pointers.
    QEBIResult ReleaseIntersectionCurve(int count, double*& points, double**& parameters, double**& tangents) override;
    QEBIResult EvaluateCurve(VORNIdentifier const& id, double t, double* point, double* tangent) override;
    QEBIResult GetPCurveType(VORNIdentifier const& id, int& type) override;
    QEBIResult GetPCurveParameterization(VORNIdentifier const& id, double& scale, double& shift, bool& sameSense) override;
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
    QEBIResult GetBSplineSurface(VORNIdentifier const& id, int& uDegree, int& vDegree, int& uCount, int& vCount,
                                 double*& poles, double*& weights,
                                 int& uKnotCount, double*& uKnots, int*& uMultiplicities,
                                 int& vKnotCount, double*& vKnots, int*& vMultiplicities, int& uForm, int& vForm) override;
    QEBIResult ReleaseBSplineSurface(double*& poles, double*& weights, double*& uKnots, int*& uMultiplicities,
                                     double*& vKnots, int*& vMultiplicities) override;
    QEBIResult GetSpunSurface(VORNIdentifier const& id, double* axisPoint, double* axisDirection, double* third,
                              VORNIdentifier& profile) override;
    QEBIResult GetSweptSurface(VORNIdentifier const& id, double* vector, VORNIdentifier& profile) override;
    QEBIResult GetOffsetSurface(VORNIdentifier const& id, double& distance, VORNIdentifier& base) override;
    QEBIResult GetBlendSurface(VORNIdentifier const& id, VORNIdentifier& support1, VORNIdentifier& support2,
                               VORNIdentifier& spine, double& radius1, double& radius2, bool& flag) override;
    QEBIResult GetPoint(VORNIdentifier const& id, double* point) override;

private:
    // What is known of one query name. Failures are a map, so several can wait at once: before any
    // call, failNext(q, c) and failNext(q, c, 3) leave entries for calls 1 and 3, and call 2 goes
    // through.
    struct Query {
        int calls = 0;
        std::map<int, QEBIResult> failures;                   // by the number of the call
    };
    // The name passed in is the key that failNext() and calls() use, so it must be spelled exactly
    // as tests spell it.
    QEBIResult enter(char const* query);                      // every function starts here: counts, and fails on demand
    // The callable fills in the outputs of one query from the piece behind id, which keeps the
    // counting and the lookup in one place.
    template <class Answer> QEBIResult answer(char const* query, VORNIdentifier const& id, Answer const& answer);
    // Variadic because the release calls differ in how many arrays they take and of which types:
    // double*, int* and double**.
    template <class... Arrays> QEBIResult release(char const* query, Arrays&... arrays);

    // Held by pointer so that a piece keeps its address when the vector grows. A reference got
    // from geometry(id) thus stays good over later calls of add().
    std::vector<std::unique_ptr<VORNScriptedGeometry>> geometry_;
    std::map<std::string, Query> queries_;
    int arraysOut_ = 0;
};

#pragma GCC visibility pop
