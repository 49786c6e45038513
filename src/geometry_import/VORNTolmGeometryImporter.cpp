/*
 * Translates the curves, surfaces and points of an exporter into entities of the modelling kernel.
 * For curves and surfaces it asks for the type, lets one member per kind build a kernel value in
 * the source's lengths, and has Convert scale and test that value before an entity is made.
 * ConvertSurface also keeps its results by identifier and marks those whose parameters differ from
 * the source's; ConvertPCurve refuses the marked ones. Both records last until BeginBody, which
 * has to be called between bodies. Points and parameter curves don't pass through Convert and are
 * not scaled.
 */
#include "geometry_import/VORNTolmGeometryImporter.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstdint>
#include <memory>
#include <new>
#include <vector>

#include "geometry_import/source_numbers.h"
#include "geometry_import/source_splines.h"
#include "geometry_import/surface_comparison.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/parameters.h"
#include "platform/framework/base/points.h"
#include "platform/framework/base/tolerance.h"
#include "platform/framework/documents/geometry_exporter.h"
#include "platform/framework/geometry/kinds.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/bspline/records.h"
#include "platform/kernel/bspline/reshaping.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// Whether there is anything of it: a conic without size has no directions, and later work would divide by it.
bool hasSize(ellipse const& shape) { return shape.major.len() > 0.0 && isFinite(shape.ratio); }

// Counts in 64 bits, since the multiplicities may add up to more than an int holds. A negative one
// counts as none, just as the filling loop in BuildFullKnotVector writes nothing for it: 4, -1, 4
// gives 8.
std::int64_t fullCount(int count, int const* multiplicities) {
    std::int64_t total = 0;
    for (int i = 0; i < count; ++i) total += std::max(multiplicities[i], 0);
    return total;
}

// Owns the array made by BuildFullKnotVector. Null values mean that it failed; callers test this
// before they use count.
struct FullKnots {
    int count = 0;
    std::unique_ptr<double[]> values;
};

// Takes a curve's source as well as one direction of a net; both have knotCount, knots and
// multiplicities.
template <class Source>
FullKnots fullKnots(Source const& source) {
    FullKnots full;
    // Must start as null: on most failures BuildFullKnotVector leaves it as it was, and this null
    // is then what tells the caller. That is why the result of the call isn't looked at.
    double* values = nullptr;
    VORNTolmGeometryImporter::BuildFullKnotVector(source.knotCount, source.knots, source.multiplicities, full.count,
                                                  values);
    full.values.reset(values);
    return full;
}

// Reads a flat array in steps of numbersEach. With 2, for poles in a surface's parameters, z
// becomes 0: the numbers 1 2 3 4 give (1, 2, 0) and (3, 4, 0). The order stays, so weights kept in
// a separate array still match.
std::vector<QEBposition> positions(double const* poles, int count, int numbersEach) {
    std::vector<QEBposition> made;
    made.reserve(count);
    for (double const* pole = poles; count-- > 0; pole += numbersEach)
        made.emplace_back(pole[0], pole[1], numbersEach > 2 ? pole[2] : 0.0);
    return made;
}

// The kernel takes one knot tolerance for both directions, so the smaller one counts. If either
// direction has a repeated knot, or just one knot, the kernel's own tolerance is used instead.
double knotTolerance(SourceNet const& net) {
    double inU = 0.0, inV = 0.0;
    bool const apart = VORNTolmGeometryImporter::ComputeKnotTolerance(net.u.knotCount, net.u.knots, inU).IsSuccess() &&
                       VORNTolmGeometryImporter::ComputeKnotTolerance(net.v.knotCount, net.v.knots, inV).IsSuccess();
    return apart ? std::min(inU, inV) : bs3_surface_knottol();
}

// From corner to corner of its middle half: ends of a closed surface meet.
double sizeOf(surface const& shape) {
    QEBpar_box const range = shape.param_range();
    auto const at = [&](double share) {
        return shape.eval_position(QEBpar_pos{range.u_range().interpolate(share), range.v_range().interpolate(share)});
    };
    // On a circle of radius 5 run through evenly, the shares 0.25 and 0.75 lie opposite each
    // other, 10 apart, while 0 and 1 would give a size of 0 and with it a height of 0 in smoothed.
    return at(0.25).distance_to_point(at(0.75));
}

// Without the creases that a source's rounding leaves between patches, where the kernel can take them away. The scale
// leads to the target's lengths.
spline smoothed(spline const& shape, double scale) {
    // The shape isn't scaled yet, so the limit of 0.001 in the target's lengths is divided by the
    // scale. With scale 0.5 that is 0.002 here; for a shape of size 10 the second bound, 0.001, is
    // smaller and wins.
    double const height = std::min(0.001 / std::abs(scale), 1e-4 * sizeOf(shape));
    std::unique_ptr<spline> better;
    error_trap([&] {
        spline* made = nullptr;
        bool const done = sg_smooth_surface_at_disc(shape, height, 0.01, made) != 0;
        // Taken over before the answer is looked at, so that a surface made by a call that reports
        // failure is freed too. After an error or a failure better is null and the shape is
        // returned unsmoothed; smoothing is never a reason to fail.
        better.reset(made);
        if (!done) better.reset();
    });
    return better ? *better : shape;
}

// Asked at the curve's own ends: beyond them a B-spline's polynomials lead anywhere.
bool hasPoints(curve const& value) {
    QEBinterval const range = detail::finite_part(value.param_range());
    return detail::within_reach(value.eval_position(range.low())) &&
           detail::within_reach(value.eval_position(range.high()));
}
// Together with the version for curves and the two entityOf below, this lets the single template
// Convert serve both families: the base class of the value picks the overload.
bool hasPoints(surface const& value) { return ko_has_points(value); }

CURVE* entityOf(curve const& value) { return make_curve(value); }
SURFACE* entityOf(surface const& value) { return make_surface(value); }

} // namespace

// The exporter is only borrowed and must outlive the importer. A scale that isn't finite is
// accepted here, but makes each call of Convert fail.
VORNTolmGeometryImporter::VORNTolmGeometryImporter(VORNGeometryExporter* exporter, double scale)
    : m_exporter(exporter), m_scale(scale) {}

VORNTolmGeometryImporter::~VORNTolmGeometryImporter() = default;

// The exporter is tested here because the members for the single kinds use it without asking. Any
// answer other than VORN_S_OK is handed back as it came, and result is left alone.
QEBIResult VORNTolmGeometryImporter::ConvertCurve(VORNIdentifier const& id, CURVE*& result) {
    if (!m_exporter) return VORN_E_FAIL;
    int type = VORN3DCurveNone;
    if (QEBIResult const asked = m_exporter->GetCurveType(id, type); !(asked == VORN_S_OK)) return asked;
    switch (type) {
    case VORN3DCurveLine: return Convert(&VORNTolmGeometryImporter::ConvertLine, id, result);
    case VORN3DCurveCircle: return Convert(&VORNTolmGeometryImporter::ConvertCircle, id, result);
    case VORN3DCurveEllipse: return Convert(&VORNTolmGeometryImporter::ConvertEllipse, id, result);
    case VORN3DCurveBSpline:
    case VORN3DCurveIntersection: // exporters answer for these as B-splines, too
        return Convert(&VORNTolmGeometryImporter::ConvertNurbsCurve, id, result);
    default: return VORN_E_FAIL;
    }
}

QEBIResult VORNTolmGeometryImporter::ConvertSurface(VORNIdentifier const& id, SURFACE*& result) {
    // Comes before the test of the exporter, so a surface that is already known is found even
    // without one.
    if (FindSurface(id, result) == VORN_S_OK) return VORN_S_OK;
    if (!m_exporter) return VORN_E_FAIL;
    int type = VORNSurfaceNone;
    if (QEBIResult const asked = m_exporter->GetSurfaceType(id, type); !(asked == VORN_S_OK)) return asked;
    if (QEBIResult const made = convertNewSurface(type, id, result); !(made == VORN_S_OK)) return made;
    // Judged once, when the surface is made. The mark goes with the SURFACE's address, so a later
    // hit in the cache still carries it. Surfaces that a caller brings in through AddSurface are
    // not judged, and ConvertPCurve accepts them.
    if (!runsLikeSource(*result->equation(), id)) m_ownParameters.Add(result);
    AddSurface(id, result);
    return VORN_S_OK;
}

// The member passed to Convert decides the value type: cylinders and cones both arrive as the
// kernel's cone. Spun and swept surfaces have no such value, and their members fail.
QEBIResult VORNTolmGeometryImporter::convertNewSurface(int type, VORNIdentifier const& id, SURFACE*& result) {
    switch (type) {
    case VORNSurfacePlane: return Convert(&VORNTolmGeometryImporter::ConvertPlane, id, result);
    case VORNSurfaceCylinder: return Convert(&VORNTolmGeometryImporter::ConvertCylinder, id, result);
    case VORNSurfaceCone: return Convert(&VORNTolmGeometryImporter::ConvertCone, id, result);
    case VORNSurfaceSphere: return Convert(&VORNTolmGeometryImporter::ConvertSphere, id, result);
    case VORNSurfaceTorus: return Convert(&VORNTolmGeometryImporter::ConvertTorus, id, result);
    case VORNSurfaceBSpline: return Convert(&VORNTolmGeometryImporter::ConvertNurbsSurface, id, result);
    case VORNSurfaceSpun: return ConvertRevolvedSurface(id, result);
    case VORNSurfaceSwept: return ConvertExtrudedSurface(id, result);
    default: return VORN_E_FAIL;
    }
}

// Without a parameter map some surfaces don't: a sphere stands upright here, u of a plane counts lengths, and a cone
// given by its apex starts elsewhere. A source that can't evaluate its surfaces may still tell its map.
bool VORNTolmGeometryImporter::runsLikeSource(surface const& made, VORNIdentifier const& id) const {
    // Splines may be fitted, and are smoothed.
    double const near = made.parametric() ? std::min(10.0 * QEBresfit, 0.01 * sizeOf(made)) : QEBresabs;
    // Becomes true as soon as the source evaluates one of the two points; a point it can't
    // evaluate is passed over. Only if it answers for neither does the parameter map decide.
    bool isTold = false;
    auto const inside = [](QEBinterval const& range, double t) { return range.is_finite() ? range.interpolate(t) : t; };
    for (double const t : {0.2, 0.7}) {
        // The shares are (0.2, 0.8) and (0.7, 0.3). As u and v differ in both, a surface with its
        // directions exchanged doesn't pass by chance. In an infinite range the share itself
        // serves as the parameter.
        QEBpar_pos const uv(inside(made.param_range_u(), t), inside(made.param_range_v(), 1.0 - t));
        SourceTriple point, normal;
        if (!(m_exporter->EvaluateSurface(id, uv.u, uv.v, point, normal) == VORN_S_OK)) continue;
        isTold = true;
        // Convert has already scaled the made surface, while the source still answers in its own
        // lengths.
        QEBposition const wanted(point.at[0] * m_scale, point.at[1] * m_scale, point.at[2] * m_scale);
        if (made.eval_position(uv).distance_to_point(wanted) > near) return false;
    }
    if (isTold) return true;
    // These start as the map that changes nothing, and the answer of the call isn't looked at. If
    // the exporter leaves them untouched, the surface counts as running like its source.
    double uFrom = 1.0, uScale = 1.0, uShift = 0.0, vFrom = 1.0, vScale = 1.0, vShift = 0.0;
    bool sense = true;
    m_exporter->GetSurfaceParameterization(id, uFrom, uScale, uShift, vFrom, vScale, vShift, sense);
    VORNPoint2D const own(0.2, 0.7);
    return Gk_BiLinMap(uFrom, uScale, uShift, vFrom, vScale, vShift)
        .apply(own)
        .IsWithinTolerance(own, Gk_Def::FuzzKnot);
}

// The value is scaled before it becomes an entity, so one that can't be scaled leaves nothing behind in the model.
template <class Value, class Entity>
QEBIResult VORNTolmGeometryImporter::Convert(QEBIResult (VORNTolmGeometryImporter::*convert)(VORNIdentifier const&,
                                                                                             Value&) const,
                                             VORNIdentifier const& id, Entity*& result) const {
    // Tested before the conversion, since ConvertNurbsSurface already works with the scale when it
    // smooths.
    if (!isFinite(m_scale)) return VORN_E_FAIL;
    Value value;
    if (QEBIResult const converted = (this->*convert)(id, value); !(converted == VORN_S_OK)) return converted;
    // The same factor on all three axes keeps circles round, so the value keeps its type. An error
    // that the kernel raises here ends as a plain failure.
    if (!error_trap([&] { value *= scale_transf(m_scale, m_scale, m_scale); }).ok()) return VORN_E_FAIL;
    // Asked after scaling, because the reach applies to lengths in the target: a value that was
    // within it in the source may have left it.
    if (!hasPoints(value)) return VORN_E_FAIL;
    result = entityOf(value);
    return VORN_S_OK;
}

// The poles are parameters of the surface, not lengths, so m_scale has no part here. This holds
// only while the surface runs through the same parameters as its source, hence the refusal of
// marked ones. Every failure, the source's own included, comes back as VORN_E_FAIL.
QEBIResult VORNTolmGeometryImporter::ConvertPCurve(VORNIdentifier const& id, SURFACE& on, PCURVE*& result) {
    if (!m_exporter || !id.IsValid() || !on.equation()) return VORN_E_FAIL;
    if (m_ownParameters.Contains(&on)) return VORN_E_FAIL; // it would lie elsewhere
    SourceSpline const source(*m_exporter, id, SourceSpline::OnSurface);
    if (!(source.result == VORN_S_OK)) return VORN_E_FAIL;
    FullKnots const knots = fullKnots(source);
    if (!knots.values) return VORN_E_FAIL;
    // Two numbers a pole, u and v.
    std::vector<QEBposition> const poles = positions(source.poles, source.poleCount, 2);
    std::unique_ptr<bs2_curve_def> shape(
        bs2_curve_from_ctrlpts(source.degree, source.weights != nullptr, 0, source.form == 3, source.poleCount,
                               poles.data(), source.weights, QEBresabs, knots.count, knots.values.get(), QEBresnor));
    if (!shape) return VORN_E_FAIL;
    // From release on the pcurve holds the shape. It is tied to the equation of the very surface
    // that was passed in, so that must be the one the curve was written for.
    result = new PCURVE(pcurve(shape.release(), QEBresfit, *on.equation())); // the model's
    return VORN_S_OK;
}

QEBIResult VORNTolmGeometryImporter::ConvertPoint(VORNIdentifier const& id, APOINT*& result) {
    // Set before the exporter is tested, so that the early return leaves null as well. Convert, by
    // contrast, doesn't touch its result on failure.
    result = nullptr;
    if (!m_exporter) return VORN_E_FAIL;
    SourceTriple point;
    QEBIResult const asked = checked(m_exporter->GetPoint(id, point), point);
    if (asked == VORN_S_OK) result = new APOINT(point.point()); // the model's
    return asked;
}

// Both records go together. A mark that outlived its surface could fall on a new one that happens
// to get the same address, which would then be refused its parameter curves.
void VORNTolmGeometryImporter::BeginBody() {
    m_surfaceCache.Clear();
    m_ownParameters.Clear();
}

QEBIResult VORNTolmGeometryImporter::FindSurface(VORNIdentifier const& id, SURFACE*& result) const {
    // A null kept under an identifier counts as not found.
    return m_surfaceCache.Get(id, result) && result ? VORN_S_OK : VORN_E_FAIL;
}

QEBIResult VORNTolmGeometryImporter::AddSurface(VORNIdentifier const& id, SURFACE* surface) {
    return m_surfaceCache.Add(id, surface) ? VORN_S_OK : VORN_E_FAIL;
}

// These seven don't touch their arguments, so a caller must not read result afterwards.
QEBIResult VORNTolmGeometryImporter::FindCurve(VORNIdentifier const&, CURVE*&) const { return VORN_E_FAIL; }
QEBIResult VORNTolmGeometryImporter::FindPCurve(VORNIdentifier const&, PCURVE*&) const { return VORN_E_FAIL; }
QEBIResult VORNTolmGeometryImporter::AddCurve(VORNIdentifier const&, CURVE*) { return VORN_E_FAIL; }
QEBIResult VORNTolmGeometryImporter::AddPCurve(VORNIdentifier const&, PCURVE*) { return VORN_E_FAIL; }
QEBIResult VORNTolmGeometryImporter::ConvertCurveOnSurface(VORNIdentifier const&, CURVE*&) { return VORN_E_FAIL; }
// Reached through convertNewSurface. The failure leaves ConvertSurface before anything is marked
// or cached, so the next request for the same identifier asks the exporter again.
QEBIResult VORNTolmGeometryImporter::ConvertRevolvedSurface(VORNIdentifier const&, SURFACE*&) { return VORN_E_FAIL; }
QEBIResult VORNTolmGeometryImporter::ConvertExtrudedSurface(VORNIdentifier const&, SURFACE*&) { return VORN_E_FAIL; }

// Knots 0, 1, 3 with multiplicities 4, 1, 4 become the nine numbers 0 0 0 0 1 3 3 3 3.
QEBIResult VORNTolmGeometryImporter::BuildFullKnotVector(int count, double const* knots, int const* multiplicities,
                                                         int& total, double*& fullKnots) {
    if (count == 0 || !knots || !multiplicities) return VORN_E_FAIL;
    std::int64_t const needed = fullCount(count, multiplicities);
    // Also the place where the loop below writes next. It ends equal to needed, because fullCount
    // and the loop treat negative multiplicities alike.
    total = 0;
    // The count is handed back as an int, so a longer vector can't be described, even if there
    // were memory for it.
    if (needed == 0 || needed > INT_MAX) return VORN_E_FAIL;
    fullKnots = new (std::nothrow) double[needed]; // the caller's
    if (!fullKnots) {
        VORNError::Printf("Memory allocation failed\n");
        return VORN_E_FAIL;
    }
    for (int i = 0; i < count; ++i)
        for (int repeat = 0; repeat < multiplicities[i]; ++repeat) fullKnots[total++] = knots[i];
    return VORN_S_OK;
}

QEBIResult VORNTolmGeometryImporter::ComputeKnotTolerance(int count, double const* knots, double& tolerance) {
    tolerance = 0.0;
    if (count < 1 || !knots) return VORN_E_FAIL;
    // Starts with the whole span, which is 0 for a single knot, so that one fails below.
    double gap = std::abs(knots[count - 1] - knots[0]);
    for (int i = 1; i < count; ++i) gap = std::min(gap, std::abs(knots[i] - knots[i - 1]));
    // Written as a negation so that a span that is not a number fails too.
    if (!(gap > 0.0)) return VORN_E_FAIL;
    // With QEBresabs at 1e-6, a gap of 0.5 gives 1e-6, a gap of 1e-8 gives 9.5e-9, and a gap of
    // 1e-11 gives the floor of 1e-10.
    tolerance = std::max(std::min(0.95 * gap, QEBresabs), 1e-10); // below 1e-10 the kernel's own knots coincide
    return VORN_S_OK;
}

QEBIResult VORNTolmGeometryImporter::ConvertLine(VORNIdentifier const& id, straight& value) const {
    SourceTriple root, direction;
    QEBIResult const asked = checked(m_exporter->GetLine(id, root, direction), root, direction);
    // The length of the source's direction is kept as the parameter scale: (0, 0, 2) becomes the
    // unit direction (0, 0, 1) with scale 2, so parameter 1 still lies 2 from the root.
    if (asked == VORN_S_OK)
        value = straight(root.point(), direction.direction(), direction.vector().len()); // as fast as the source's
    else
        VORNError::Printf("Invalid line entity");
    return asked;
}

QEBIResult VORNTolmGeometryImporter::ConvertCircle(VORNIdentifier const& id, ellipse& value) const {
    double radius = 0.0;
    SourceTriple centre, major, normal;
    QEBIResult const asked =
        checked(m_exporter->GetCircle(id, radius, centre, major, normal), radius, centre, major, normal);
    if (!(asked == VORN_S_OK)) {
        VORNError::Printf("Invalid circle entity");
        return asked;
    }
    // The kernel has no separate circle: it is an ellipse of ratio 1, whose major axis is a vector
    // as long as the radius. That vector also fixes where the parameter starts. A radius of 0 is
    // refused by hasSize.
    value = ellipse(centre.point(), normal.direction(), radius * major.direction(), 1.0);
    return hasSize(value) ? VORN_S_OK : VORN_E_FAIL;
}

QEBIResult VORNTolmGeometryImporter::ConvertEllipse(VORNIdentifier const& id, ellipse& value) const {
    double majorRadius = 0.0, minorRadius = 0.0;
    SourceTriple centre, major, normal;
    QEBIResult const asked = checked(m_exporter->GetEllipse(id, majorRadius, minorRadius, centre, major, normal),
                                     majorRadius, minorRadius, centre, major, normal);
    if (!(asked == VORN_S_OK)) {
        VORNError::Printf("Invalid ellipse entity");
        return asked;
    }
    // The kernel keeps the ratio, not the second radius: 4 and 2 give an axis of length 4 and
    // ratio 0.5. A major radius of 0 leaves an axis without length, which hasSize refuses.
    value = ellipse(centre.point(), normal.direction(), majorRadius * major.direction(), minorRadius / majorRadius);
    return hasSize(value) ? VORN_S_OK : VORN_E_FAIL;
}

QEBIResult VORNTolmGeometryImporter::ConvertNurbsCurve(VORNIdentifier const& id, intcurve& value) const {
    SourceSpline const source(*m_exporter, id, SourceSpline::InSpace);
    if (!(source.result == VORN_S_OK)) return source.result;
    FullKnots const knots = fullKnots(source);
    if (!knots.values) return VORN_E_FAIL;
    std::vector<QEBposition> const poles = positions(source.poles, source.poleCount, 3);
    std::unique_ptr<bs3_curve_def> shape(
        bs3_curve_from_ctrlpts(source.degree, source.weights != nullptr, 0, 0, source.poleCount, poles.data(),
                               source.weights, QEBresabs, knots.count, knots.values.get(), bs3_curve_knottol()));
    if (!shape) return VORN_E_FAIL;
    // The call above was given 0 for both form flags, whatever the source is; the kernel finds the
    // form from the finished shape here.
    bs3_curve_set_form(shape.get());
    value = intcurve(shape.release(), QEBresabs);
    return VORN_S_OK;
}

QEBIResult VORNTolmGeometryImporter::ConvertPlane(VORNIdentifier const& id, plane& value) const {
    SourceTriple root, uVector, normal;
    QEBIResult const asked = checked(m_exporter->GetPlane(id, root, uVector, normal), root, uVector, normal);
    if (!(asked == VORN_S_OK)) return asked;
    value = plane(root.point(), normal.direction());
    // Replaces the u direction that the kernel chose on its own. Only the direction is taken over,
    // not the length; where the parameters differ for that reason, runsLikeSource notices.
    value.u_vector = uVector.direction();
    return VORN_S_OK;
}

// Sources count u against the axis, here and for cones.
QEBIResult VORNTolmGeometryImporter::ConvertCylinder(VORNIdentifier const& id, cone& value) const {
    double radius = 0.0;
    SourceTriple base, major, axis;
    QEBIResult const asked = checked(m_exporter->GetCylinder(id, radius, base, major, axis), radius, base, major, axis);
    if (!(asked == VORN_S_OK)) return asked;
    // A cylinder is a cone with half angle 0: sine 0, cosine 1.
    value = cone(ellipse(base.point(), axis.direction(), radius * major.direction(), 1.0), 0.0, 1.0);
    value.u_reversed = 1;
    return hasSize(value.base) ? VORN_S_OK : VORN_E_FAIL;
}

QEBIResult VORNTolmGeometryImporter::ConvertCone(VORNIdentifier const& id, cone& value) const {
    double radius = 0.0, halfAngle = 0.0, sineTerm = 0.0;
    SourceTriple base, major, axis;
    // The sine term is asked for because the call requires it, but it isn't used and so not
    // checked; sine and cosine come from the half angle.
    QEBIResult const asked = checked(m_exporter->GetCone(id, radius, halfAngle, sineTerm, base, major, axis), radius,
                                     halfAngle, base, major, axis);
    if (!(asked == VORN_S_OK)) return asked;
    double const cosine = tolm_cos(halfAngle), sine = tolm_sin(halfAngle);
    QEBposition centre = base.point();
    if (radius < QEBresfit) {
        // The base is at the apex, or too near to stand on: the circle of radius 1 takes its place.
        if (std::abs(sine) < QEBresnor) return VORN_E_FAIL;
        // Along the axis the radius grows by sine / cosine per unit, so it reaches 1 after (1 -
        // radius) * cosine / sine. From the apex with a half angle of 45 degrees that is 1, with
        // 30 degrees about 1.73. A negative half angle turns the step the other way. Without a
        // slope radius 1 is never reached, hence the refusal above.
        centre = centre + axis.direction() * ((1.0 - std::max(radius, 0.0)) * cosine / sine);
        radius = 1.0;
    }
    value = cone(ellipse(centre, axis.direction(), radius * major.direction(), 1.0), sine, cosine);
    value.u_reversed = 1;
    return hasSize(value.base) ? VORN_S_OK : VORN_E_FAIL;
}

QEBIResult VORNTolmGeometryImporter::ConvertSphere(VORNIdentifier const& id, sphere& value) const {
    double radius = 0.0;
    SourceTriple centre, uOrigin, pole; // the kernel's sphere stands upright, wherever the source's poles are
    // Only radius and centre are used, so only they are checked. A source sphere with tilted poles
    // is still made; runsLikeSource then finds that its parameters differ.
    QEBIResult const asked = checked(m_exporter->GetSphere(id, radius, centre, uOrigin, pole), radius, centre);
    if (asked == VORN_S_OK) value = sphere(centre.point(), radius);
    return asked;
}

QEBIResult VORNTolmGeometryImporter::ConvertTorus(VORNIdentifier const& id, torus& value) const {
    double major = 0.0, minor = 0.0;
    int kind = 0;
    SourceTriple centre, uOrigin, axis;
    QEBIResult const asked = checked(m_exporter->GetTorus(id, major, minor, kind, centre, uOrigin, axis), major, minor,
                                     centre, uOrigin, axis);
    if (!(asked == VORN_S_OK)) return asked;
    // The kind is handed on as the sign of the major radius: kind 3 with major 2 gives -2.
    value = torus(centre.point(), axis.direction(), kind == 3 ? -major : major, minor, uOrigin.direction());
    return VORN_S_OK;
}

QEBIResult VORNTolmGeometryImporter::ConvertNurbsSurface(VORNIdentifier const& id, spline& value) const {
    SourceNet const source(*m_exporter, id);
    if (!(source.result == VORN_S_OK)) return source.result;
    FullKnots const uKnots = fullKnots(source.u), vKnots = fullKnots(source.v);
    // Multiplied in 64 bits: 50000 by 50000 poles are 2.5e9, more than an int holds. The test
    // below must come before the cast to int.
    std::int64_t const poleCount = std::int64_t(source.u.poleCount) * source.v.poleCount;
    if (!uKnots.values || !vKnots.values || poleCount > INT_MAX) return VORN_E_FAIL;

    std::vector<QEBposition> const poles = positions(source.poles, static_cast<int>(poleCount), 3);
    bool const rational = source.weights != nullptr;
    // Only form 2 is passed on as closed. All others go in as -1, and the two calls that determine
    // the form settle them once the shape exists.
    auto const form = [](SourceNet::Direction const& way) { return way.form == 2 ? bs_closed : -1; };
    int uPole = 0, vPole = 0;
    // Must run before the shape is built, which takes uPole and vPole. The tolerance grows with
    // the higher degree: degrees 3 and 5 allow five times QEBresabs.
    set_poles(poles.data(), source.u.poleCount, source.v.poleCount,
              std::max(source.u.degree, source.v.degree) * QEBresabs, uPole, vPole);
    std::unique_ptr<bs3_surf_def> shape(bs3_surface_from_ctrlpts(
        source.u.degree, rational, form(source.u), uPole, source.u.poleCount, source.v.degree, rational, form(source.v),
        vPole, source.v.poleCount, poles.data(), source.weights, QEBresfit, uKnots.count, uKnots.values.get(),
        vKnots.count, vKnots.values.get(), knotTolerance(source)));
    if (!shape) return VORN_E_FAIL;
    bs3_surface_determine_form_u(shape.get());
    bs3_surface_determine_form_v(shape.get());
    // Smoothing works on the shape in the source's lengths; Convert scales the result afterwards,
    // so the scale is passed along only to size the permitted change.
    value = smoothed(spline(shape.release()), m_scale);
    return VORN_S_OK;
}
