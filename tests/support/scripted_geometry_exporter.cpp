/*
 * Answers an importer's geometry queries from scripted records of numbers, splines and functions.
 * The Get and Evaluate queries pass through answer(), which has enter() count the call and look
 * for a planned failure before the record behind the identifier is read. Arrays given to a caller
 * are allocated for it and counted in arraysOut_, and the matching Release query has to bring them
 * back for the count to fall. Failures are planned by query name, so the strings passed to
 * answer() and release() are part of the contract with failNext() and calls().
 */
#include "tests/support/scripted_geometry_exporter.h"

#include <algorithm>
#include <utility>

#include "platform/framework/documents/spline_arrays.h"

namespace {

// The type of an output tells how many numbers it takes: a double one, a pointer the three of a
// point or direction.
constexpr int size(double const&) { return 1; }
constexpr int size(double* const&) { return 3; }

void write(double const* numbers, double& output) { output = *numbers; }
void write(double const* numbers, double* const& output) { std::copy_n(numbers, 3, output); }

// Writes the script's numbers in their order: one to a double, three to a pointer. All or nothing.
template <class... Outputs>
QEBIResult fill(std::vector<double> const& numbers, Outputs&... outputs) {
    // Checked before the first write, so a short script leaves the outputs as they were. A circle
    // needs 1 + 3 + 3 + 3 = 10 numbers and fails with 9; numbers beyond those needed are ignored.
    if (numbers.size() < static_cast<std::size_t>((size(outputs) + ...))) return VORN_E_FAIL;
    // The fold over the comma runs from left to right, so the order of the outputs in a call is
    // the order of the numbers in the script. For a circle the radius is number 0 and the center
    // starts at 1.
    double const* next = numbers.data();
    ((write(next, outputs), next += size(outputs)), ...);
    return VORN_S_OK;
}

// The same with the geometry that the surface is made from.
template <class... Outputs>
QEBIResult fillWithPart(VORNScriptedGeometry const& geometry, VORNIdentifier& part, Outputs&... outputs) {
    // Tested first, and the part is handed over last, so that a failure for either reason changes
    // no output.
    if (geometry.parts.empty()) return VORN_E_FAIL;
    QEBIResult const result = fill(geometry.numbers, outputs...);
    if (result.IsSuccess()) part = geometry.parts.front();
    return result;
}

// Null arrays don't count, so the same sum serves for handing out and for taking back.
template <class... Arrays>
int countArrays(Arrays const&... arrays) {
    return ((arrays != nullptr) + ...);
}

// One block of numbers, and a pointer to each of them; the first pointer owns the block.
double** pointersTo(std::vector<double> const& numbers) {
    // Held by a smart pointer until the second allocation has succeeded; otherwise the block would
    // leak if that one threw.
    auto block = std::make_unique<double[]>(numbers.size());
    std::copy(numbers.begin(), numbers.end(), block.get());
    // `numbers` mustn't be empty: without a first pointer nobody could free the block.
    // GetIntersectionCurve refuses an empty chart before it comes here.
    auto* const pointers = new double*[numbers.size()]; // the caller's, until the release
    for (std::size_t i = 0; i < numbers.size(); ++i) pointers[i] = block.get() + i;
    block.release();
    return pointers;
}

} // namespace

// The record is allocated on its own, since the identifier carries its address, which has to
// survive the growth of geometry_.
VORNIdentifier VORNScriptedGeometryExporter::add(VORNScriptedGeometry geometry, char const* typeTag) {
    geometry_.push_back(std::make_unique<VORNScriptedGeometry>(std::move(geometry)));
    return {geometry_.back().get(), typeTag, this, "VORNScriptedGeometry", {}};
}

// Neither the pointer nor its type is checked. answer() tests the identifier first; other callers
// must pass one that add() made.
VORNScriptedGeometry& VORNScriptedGeometryExporter::geometry(VORNIdentifier const& id) {
    return *static_cast<VORNScriptedGeometry*>(id.GetNativeEntity());
}

// `nth` counts from now and not from the start: after two calls, 1 means the third. Several
// failures can be planned for a query, and a second plan for the same call replaces the first.
void VORNScriptedGeometryExporter::failNext(std::string const& query, QEBIResult code, int nth) {
    Query& record = queries_[query];
    record.failures[record.calls + nth] = code;
}

// Looks up without inserting, so a query that wasn't called gives 0 and leaves no record.
int VORNScriptedGeometryExporter::calls(std::string const& query) const {
    auto const found = queries_.find(query);
    return found == queries_.end() ? 0 : found->second.calls;
}

// The call is counted whatever comes of it, also when it is refused. The hook runs even if a
// failure is planned, and its refusal wins; the plan for that call is then passed over, as the
// next call has a higher number.
QEBIResult VORNScriptedGeometryExporter::enter(char const* query) {
    Query& record = queries_[query];
    auto const failure = record.failures.find(++record.calls);
    QEBIResult const asked = beforeEachQuery ? beforeEachQuery() : QEBIResult();
    if (!(asked == VORN_S_OK)) return asked;
    return failure == record.failures.end() ? QEBIResult() : failure->second;
}

// Entry comes before the test of the identifier, so a query with an invalid one is counted too,
// and a planned failure hides VORN_E_INVALID_ARGUMENT.
template <class Answer>
QEBIResult VORNScriptedGeometryExporter::answer(char const* query, VORNIdentifier const& id, Answer const& answer) {
    QEBIResult const entry = enter(query);
    if (!(entry == VORN_S_OK)) return entry;
    if (!id.IsValid()) return VORN_E_INVALID_ARGUMENT;
    return answer(geometry(id));
}

// Counts the arrays while the pointers are still as the caller passed them, and only then takes
// them back. The planned failure comes last, so a test of failing releases doesn't leave memory
// behind.
template <class... Arrays>
QEBIResult VORNScriptedGeometryExporter::release(char const* query, Arrays&... arrays) {
    arraysOut_ -= countArrays(arrays...);
    (framework_detail::take_back(arrays), ...);
    return enter(query); // also one that fails has taken them back
}

QEBIResult VORNScriptedGeometryExporter::GetCurveType(VORNIdentifier const& id, int& type) {
    return answer("GetCurveType", id, [&](VORNScriptedGeometry const& curve) {
        type = curve.type;
        return VORN_S_OK;
    });
}

// The sense follows from the sign of the scale and isn't scripted separately: -2 gives false, 0
// and above give true.
QEBIResult VORNScriptedGeometryExporter::GetCurveParameterization(VORNIdentifier const& id, double& scale,
                                                                  double& shift, bool& sameSense) {
    return answer("GetCurveParameterization", id, [&](VORNScriptedGeometry const& curve) {
        scale = curve.scale;
        shift = curve.shift;
        sameSense = curve.scale >= 0.0;
        return VORN_S_OK;
    });
}

// Curves use the u range of the record, which for a surface is its first parameter.
QEBIResult VORNScriptedGeometryExporter::GetCurveDomain(VORNIdentifier const& id, double& start, double& end) {
    return answer("GetCurveDomain", id, [&](VORNScriptedGeometry const& curve) {
        start = curve.uRange[0];
        end = curve.uRange[1];
        return VORN_S_OK;
    });
}

// Six numbers, point before direction. The type of the record isn't compared here or in the other
// queries that go through fill(): a circle's ten numbers would be accepted, with the radius read
// as the x of the point.
QEBIResult VORNScriptedGeometryExporter::GetLine(VORNIdentifier const& id, double* point, double* direction) {
    return answer("GetLine", id, [&](auto const& line) { return fill(line.numbers, point, direction); });
}

QEBIResult VORNScriptedGeometryExporter::GetCircle(VORNIdentifier const& id, double& radius, double* center,
                                                   double* major, double* normal) {
    return answer("GetCircle", id,
                  [&](auto const& circle) { return fill(circle.numbers, radius, center, major, normal); });
}

// Eleven numbers: both radii, the major one first, then center, major direction and normal.
QEBIResult VORNScriptedGeometryExporter::GetEllipse(VORNIdentifier const& id, double& majorRadius, double& minorRadius,
                                                    double* center, double* major, double* normal) {
    return answer("GetEllipse", id, [&](auto const& ellipse) {
        return fill(ellipse.numbers, majorRadius, minorRadius, center, major, normal);
    });
}

QEBIResult VORNScriptedGeometryExporter::GetBSplineCurve(VORNIdentifier const& id, int& degree, int& poleCount,
                                                         double*& poles, int& knotCount, double*& knots,
                                                         int*& multiplicities, double*& weights, int& form) {
    return answer("GetBSplineCurve", id, [&](VORNScriptedGeometry const& curve) {
        // The record can hold a spline of one of several kinds. One for the parameter plane, or
        // none, fails here before anything is allocated.
        auto const* const spline = std::get_if<VORNBSplineDef3D>(&curve.spline);
        if (!spline) return VORN_E_FAIL;
        framework_detail::hand_out(*spline, degree, poleCount, poles, knotCount, knots, multiplicities, weights);
        // Counted after they are handed out, when it is known which of the four aren't null.
        arraysOut_ += countArrays(poles, knots, multiplicities, weights);
        form = curve.form[0];
        return VORN_S_OK;
    });
}

QEBIResult VORNScriptedGeometryExporter::ReleaseBSplineCurve(double*& poles, double*& knots, int*& multiplicities,
                                                             double*& weights) {
    return release("ReleaseBSplineCurve", poles, knots, multiplicities, weights);
}

QEBIResult VORNScriptedGeometryExporter::GetIntersectionCurve(VORNIdentifier const& id, VORNIdentifier& surface1,
                                                              VORNIdentifier& surface2, int& count, double*& points,
                                                              double**& parameters, double**& tangents,
                                                              bool& firstIsEnd, bool& lastIsEnd) {
    return answer("GetIntersectionCurve", id, [&](VORNScriptedGeometry const& curve) {
        // Two surfaces are needed besides the points. Nothing has been allocated yet, so this
        // failure leaves nothing to release.
        if (curve.chart.empty() || curve.parts.size() < 2) return VORN_E_FAIL;
        std::vector<double> positions, listed, directions;
        // An entry has seven numbers: position in 0 to 2, parameter in 3, tangent in 4 to 6. They
        // are split into three lists because the interface wants separate arrays.
        for (std::array<double, 7> const& entry : curve.chart) {
            positions.insert(positions.end(), entry.begin(), entry.begin() + 3);
            listed.push_back(entry[3]);
            directions.insert(directions.end(), entry.begin() + 4, entry.end());
        }
        surface1 = curve.parts[0];
        surface2 = curve.parts[1];
        count = static_cast<int>(curve.chart.size());
        points = new double[positions.size()]; // the caller's, until the release
        std::copy(positions.begin(), positions.end(), points);
        parameters = pointersTo(listed);
        // One pointer to a number and not to a point, so point i has its tangent at 3 * i to 3 * i
        // + 2. With two points there are six pointers, and the second tangent's y is *tangents[4].
        tangents = pointersTo(directions);
        // Adds 3. The blocks behind the two pointer arrays aren't counted themselves, and the
        // release takes off the same 3.
        arraysOut_ += countArrays(points, parameters, tangents);
        firstIsEnd = curve.firstIsEnd;
        lastIsEnd = curve.lastIsEnd;
        return VORN_S_OK;
    });
}

QEBIResult VORNScriptedGeometryExporter::ReleaseIntersectionCurve(int, double*& points, double**& parameters,
                                                                  double**& tangents) {
    // The number blocks have to go first: they are reached through the first pointers, which are
    // gone once release() has taken the pointer arrays back. A null array has no block to free.
    if (parameters) delete[] * parameters;
    if (tangents) delete[] * tangents;
    return release("ReleaseIntersectionCurve", points, parameters, tangents);
}

// Curves and surfaces share one kind of function with two parameters; a curve gets 0 for the
// second. A record without a function fails, which stands for a source that can't evaluate.
QEBIResult VORNScriptedGeometryExporter::EvaluateCurve(VORNIdentifier const& id, double t, double* point,
                                                       double* tangent) {
    return answer("EvaluateCurve", id, [&](VORNScriptedGeometry const& curve) {
        if (!curve.evaluate) return VORN_E_FAIL;
        curve.evaluate(t, 0.0, point, tangent);
        return VORN_S_OK;
    });
}

QEBIResult VORNScriptedGeometryExporter::GetPCurveType(VORNIdentifier const& id, int& type) {
    return answer("GetPCurveType", id, [&](VORNScriptedGeometry const& pcurve) {
        type = pcurve.type;
        return VORN_S_OK;
    });
}

QEBIResult VORNScriptedGeometryExporter::GetPCurveParameterization(VORNIdentifier const& id, double& scale,
                                                                   double& shift, bool& sameSense) {
    return answer("GetPCurveParameterization", id, [&](VORNScriptedGeometry const& pcurve) {
        scale = pcurve.scale;
        shift = pcurve.shift;
        sameSense = pcurve.scale >= 0.0;
        return VORN_S_OK;
    });
}

// The counterpart of GetBSplineCurve for two-dimensional poles; a spline in space fails here, as a
// plane one does there.
QEBIResult VORNScriptedGeometryExporter::GetBSplinePCurve(VORNIdentifier const& id, int& degree, int& poleCount,
                                                          double*& poles, int& knotCount, double*& knots,
                                                          int*& multiplicities, double*& weights, int& form) {
    return answer("GetBSplinePCurve", id, [&](VORNScriptedGeometry const& pcurve) {
        auto const* const spline = std::get_if<VORNBSplineDef2D>(&pcurve.spline);
        if (!spline) return VORN_E_FAIL;
        framework_detail::hand_out(*spline, degree, poleCount, poles, knotCount, knots, multiplicities, weights);
        arraysOut_ += countArrays(poles, knots, multiplicities, weights);
        form = pcurve.form[0];
        return VORN_S_OK;
    });
}

QEBIResult VORNScriptedGeometryExporter::ReleaseBSplinePCurve(double*& poles, double*& knots, int*& multiplicities,
                                                              double*& weights) {
    return release("ReleaseBSplinePCurve", poles, knots, multiplicities, weights);
}

QEBIResult VORNScriptedGeometryExporter::GetSurfaceType(VORNIdentifier const& id, int& type) {
    return answer("GetSurfaceType", id, [&](VORNScriptedGeometry const& surface) {
        type = surface.type;
        return VORN_S_OK;
    });
}

// The six numbers go out in the order in which the map writes them, three for u and then three for
// v, so the order of the outputs depends on GetDoubles.
QEBIResult VORNScriptedGeometryExporter::GetSurfaceParameterization(VORNIdentifier const& id, double& uFrom,
                                                                    double& uScale, double& uShift, double& vFrom,
                                                                    double& vScale, double& vShift, bool& sense) {
    return answer("GetSurfaceParameterization", id, [&](VORNScriptedGeometry const& surface) {
        double six[6];
        surface.map.GetDoubles(six);
        sense = surface.sense;
        // Two pointers in braces make a vector of the range between them. It has six numbers for
        // six outputs, so this fill can't fail.
        return fill({six, six + 6}, uFrom, uScale, uShift, vFrom, vScale, vShift);
    });
}

QEBIResult VORNScriptedGeometryExporter::EvaluateSurface(VORNIdentifier const& id, double u, double v, double* point,
                                                         double* normal) {
    return answer("EvaluateSurface", id, [&](VORNScriptedGeometry const& surface) {
        if (!surface.evaluate) return VORN_E_FAIL;
        surface.evaluate(u, v, point, normal);
        return VORN_S_OK;
    });
}

QEBIResult VORNScriptedGeometryExporter::GetSurfaceRange(VORNIdentifier const& id, double* uRange, double* vRange) {
    return answer("GetSurfaceRange", id, [&](VORNScriptedGeometry const& surface) {
        std::copy_n(surface.uRange, 2, uRange);
        std::copy_n(surface.vRange, 2, vRange);
        return VORN_S_OK;
    });
}

// Nine numbers: root, u direction, normal. ScriptedBody::polygon writes its planes in this order.
QEBIResult VORNScriptedGeometryExporter::GetPlane(VORNIdentifier const& id, double* root, double* uVector,
                                                  double* normal) {
    return answer("GetPlane", id, [&](auto const& plane) { return fill(plane.numbers, root, uVector, normal); });
}

// Ten numbers, with the radius first, as for the circle and the cylinder.
QEBIResult VORNScriptedGeometryExporter::GetSphere(VORNIdentifier const& id, double& radius, double* center,
                                                   double* uOrigin, double* pole) {
    return answer("GetSphere", id,
                  [&](auto const& sphere) { return fill(sphere.numbers, radius, center, uOrigin, pole); });
}

QEBIResult VORNScriptedGeometryExporter::GetCylinder(VORNIdentifier const& id, double& radius, double* base,
                                                     double* major, double* axis) {
    return answer("GetCylinder", id,
                  [&](auto const& cylinder) { return fill(cylinder.numbers, radius, base, major, axis); });
}

// Twelve numbers: three single values before the base, the major direction and the axis.
QEBIResult VORNScriptedGeometryExporter::GetCone(VORNIdentifier const& id, double& radius, double& halfAngle,
                                                 double& sineTerm, double* base, double* major, double* axis) {
    return answer("GetCone", id,
                  [&](auto const& cone) { return fill(cone.numbers, radius, halfAngle, sineTerm, base, major, axis); });
}

QEBIResult VORNScriptedGeometryExporter::GetTorus(VORNIdentifier const& id, double& majorRadius, double& minorRadius,
                                                  int& kind, double* center, double* uOrigin, double* axis) {
    return answer("GetTorus", id, [&](VORNScriptedGeometry const& torus) {
        // The kind is an integer and has no place among the eleven numbers, so it is set apart,
        // and only if they were enough.
        QEBIResult const result = fill(torus.numbers, majorRadius, minorRadius, center, uOrigin, axis);
        if (result.IsSuccess()) kind = torus.kind;
        return result;
    });
}

QEBIResult VORNScriptedGeometryExporter::GetBSplineSurface(VORNIdentifier const& id, int& uDegree, int& vDegree,
                                                           int& uCount, int& vCount, double*& poles, double*& weights,
                                                           int& uKnotCount, double*& uKnots, int*& uMultiplicities,
                                                           int& vKnotCount, double*& vKnots, int*& vMultiplicities,
                                                           int& uForm, int& vForm) {
    return answer("GetBSplineSurface", id, [&](VORNScriptedGeometry const& surface) {
        auto const* const net = std::get_if<VORNBSplineNetDef3D>(&surface.spline);
        // An undefined net is refused only when vSize() is above zero; one with zero goes to
        // hand_out as it stands.
        if (!net || (net->vSize() > 0 && !net->isDefined())) return VORN_E_FAIL;
        framework_detail::hand_out(*net, uDegree, vDegree, uCount, vCount, poles, weights, uKnotCount, uKnots,
                                   uMultiplicities, vKnotCount, vKnots, vMultiplicities);
        // Six arrays at most. ReleaseBSplineSurface has to be given the same six to bring the
        // count back.
        arraysOut_ += countArrays(poles, weights, uKnots, uMultiplicities, vKnots, vMultiplicities);
        uForm = surface.form[0];
        vForm = surface.form[1];
        return VORN_S_OK;
    });
}

QEBIResult VORNScriptedGeometryExporter::ReleaseBSplineSurface(double*& poles, double*& weights, double*& uKnots,
                                                               int*& uMultiplicities, double*& vKnots,
                                                               int*& vMultiplicities) {
    return release("ReleaseBSplineSurface", poles, weights, uKnots, uMultiplicities, vKnots, vMultiplicities);
}

// Nine numbers in three triples, and the profile as the first part of the record.
QEBIResult VORNScriptedGeometryExporter::GetSpunSurface(VORNIdentifier const& id, double* axisPoint,
                                                        double* axisDirection, double* third, VORNIdentifier& profile) {
    return answer("GetSpunSurface", id,
                  [&](auto const& spun) { return fillWithPart(spun, profile, axisPoint, axisDirection, third); });
}

// Three numbers and the profile.
QEBIResult VORNScriptedGeometryExporter::GetSweptSurface(VORNIdentifier const& id, double* vector,
                                                         VORNIdentifier& profile) {
    return answer("GetSweptSurface", id, [&](auto const& swept) { return fillWithPart(swept, profile, vector); });
}

QEBIResult VORNScriptedGeometryExporter::GetOffsetSurface(VORNIdentifier const& id, double& distance,
                                                          VORNIdentifier& base) {
    return answer("GetOffsetSurface", id, [&](auto const& offset) { return fillWithPart(offset, base, distance); });
}

QEBIResult VORNScriptedGeometryExporter::GetBlendSurface(VORNIdentifier const& id, VORNIdentifier& support1,
                                                         VORNIdentifier& support2, VORNIdentifier& spine,
                                                         double& radius1, double& radius2, bool& flag) {
    // The return type is spelled out because the lambda returns both a plain code and a
    // QEBIResult, from which none could be deduced.
    return answer("GetBlendSurface", id, [&](VORNScriptedGeometry const& blend) -> QEBIResult {
        // The parts have an order: first support, second support, spine. They are written after
        // the two radii are known to be there, so a failure changes nothing.
        if (blend.parts.size() < 3) return VORN_E_FAIL;
        QEBIResult const result = fill(blend.numbers, radius1, radius2);
        if (!result.IsSuccess()) return result;
        support1 = blend.parts[0];
        support2 = blend.parts[1];
        spine = blend.parts[2];
        flag = false;
        return result;
    });
}

// Takes the first three numbers of the record as the coordinates.
QEBIResult VORNScriptedGeometryExporter::GetPoint(VORNIdentifier const& id, double* point) {
    return answer("GetPoint", id, [&](auto const& geometry) { return fill(geometry.numbers, point); });
}
