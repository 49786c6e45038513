/*
 * Answers geometry queries from the native kernel objects behind the identifiers, translating
 * their definitions into the conventions of the base class. Curves are played into a recorder at
 * each query; surfaces go through ask, which keeps the description of the last surface, and
 * define, which picks the expected definition from it. Spun and swept surfaces hand out their
 * profile with a motion hidden in the identifier, and the curve queries apply that motion to what
 * they write. Spline arrays leave through hand_out and have to come back through the matching
 * release method.
 */
#include "platform/framework/documents/gk_geometry_exporter.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/framework/base/tolerance.h"
#include "platform/framework/documents/spline_arrays.h"
#include "platform/framework/geometry/kinds.h"

namespace {

// How a profile is moved before it goes out. Definitions carry the profile where the surface starts; importers take it
// for the one at v = 0 and keep the v of parameter curves.
struct ProfileMotion : VORNIdentifierCast {
    // The morph is a turn about the axis for spun surfaces and a plain shift for swept ones, as
    // profileOf makes it. Neither changes lengths, so radii and weights need no correction.
    explicit ProfileMotion(VORNMorph3D const& morph) : morph(morph) {}
    VORNMorph3D morph;
};

VORNMorph3D const* motionOf(VORNIdentifier const& id) { // null for all but profiles
    // An identifier without a cast handle gives a null pointer, and dynamic_cast turns null into
    // null, so ordinary curves pass through here too. The result points into the object that the
    // identifier holds and must not outlive it.
    auto const* const motion = dynamic_cast<ProfileMotion const*>(static_cast<VORNIdentifierCast*>(id.GetCastHandle()));
    return motion ? &motion->morph : nullptr;
}

VORNPoint3D moved(VORNPoint3D point, VORNMorph3D const* motion, bool asVector) {
    // Points take asVector false; directions and derivatives take true, since a shift must not
    // change them. The point comes in by value, which keeps the definition's own point out of the
    // transformation.
    return motion ? point.Transform(*motion, asVector) : point;
}

template <class Object>
Object* nativeObject(VORNIdentifier const& id) {
    // The cast checks nothing: the query must suit the kind of the identifier, so a curve query
    // needs an identifier of a curve. A null entity stays null, and the queries answer it with
    // VORN_E_INVALID_ARGUMENT.
    return static_cast<Object*>(id.GetNativeEntity());
}

void writePoint(VORNPoint3D const& point, double* xyz) { VORNGetDoublesFromVORNPoint3D(point, xyz); }
void writeDirection(VORNPoint3D const& vector, double* xyz) { writePoint(vector.Normalize(), xyz); }

// Clamping counts just for periodic data: a spline that isn't periodic gives 1 either way, a
// periodic one 2 with clamped ends and 3 without.
int splineForm(bool periodic, bool clamped) { return !periodic ? 1 : clamped ? 2 : 3; }

bool isConic(VORNCurve3D const& curve) {
    // The type is read from the base, and circles count as ellipses, because both go through
    // askEllipse and share its rule for the parameter map.
    int const type = curve.base()->GetVORNCurveType();
    return type == VORNCurveType::Ellipse || type == VORNCurveType::Circle;
}

void writeParameterization(Gk_LinMap const& map, double& scale, double& shift, bool& sameSense) {
    scale = map.scale;
    shift = map.shift;
    // A scale of -2 means that the curve runs against its definition, so sameSense is false. A
    // scale of zero would count as the same sense.
    sameSense = map.scale >= 0.0;
}

// An ellipse as importers rebuild it: they count the angle from the axis that they are given, about its normal. That is
// the axis on which the curve's own parameter 0 lies, which may be the shorter one. A sheared ellipse may have it on
// neither: then it has no such form, and goes out as a spline.
struct OwnEllipse {
    double majorRadius, minorRadius;
    VORNPoint3D center, major, normal;
};

// Writes own only on success. VORN_E_ERROR means that the curve has no such form, either because
// it is no conic or because it is sheared; VORN_E_FAIL means that its definition is missing or
// undefined.
QEBIResult askEllipse(VORNIdentifier const& id, OwnEllipse& own) {
    auto const* const curve = nativeObject<VORNCurve3D>(id);
    if (!curve) return VORN_E_INVALID_ARGUMENT;
    if (!isConic(*curve)) return VORN_E_ERROR;
    VORNCurveRecorder3D recorder;
    curve->traverse(&recorder);
    auto const* const ellipse = std::get_if<VORNEllipseDef3D>(&recorder.definition);
    if (!ellipse || !ellipse->isDefined()) return VORN_E_FAIL;

    VORNCurveDerivatives3D start(2);
    // The vector from the center to the point at parameter 0 becomes the axis from which importers
    // count the angle.
    VORNPoint3D const toStart = curve->eval(0.0, &start) - ellipse->center();
    auto const startsOn = [&](VORNPoint3D const& axis) {
        // Either end of an axis will do, so the start is compared with the axis and with its
        // opposite.
        return std::min((toStart - axis).Length(), (toStart + axis).Length()) <= VORNResabs;
    };
    double const radii[] = {ellipse->majorAxis().Length(), ellipse->minorAxis().Length()};
    bool const isRound = std::abs(radii[0] - radii[1]) <= VORNResabs; // then every radius is an axis
    bool const startsOnMajor = startsOn(ellipse->majorAxis());
    if (!startsOnMajor && !startsOn(ellipse->minorAxis()) && !isRound) return VORN_E_ERROR;
    VORNMorph3D const* const motion = motionOf(id);
    // With axes of 5 and 3 and a start at the end of the shorter one, startsOnMajor is false:
    // majorRadius becomes 3 and minorRadius 5. The normal is the start vector crossed with the
    // first derivative, so the angle grows the way the curve runs.
    own = {radii[startsOnMajor ? 0 : 1], radii[startsOnMajor ? 1 : 0], moved(ellipse->center(), motion, false),
           moved(toStart, motion, true), moved(VORNPoint3D::VectorProduct(toStart, start.derivative(1)), motion, true)};
    return VORN_S_OK;
}

// The axis must have length one, or the terms of the rotation formula are out of scale. For a
// quarter turn about z, row 0 becomes (0, -1, 0) and row 1 (1, 0, 0), which takes x to y.
VORNMorph3D turnAbout(VORNPoint3D const& axisPoint, VORNPoint3D const& axis, double angle) {
    double const c = std::cos(angle), s = std::sin(angle);
    VORNAffine3D turn;
    for (int row = 0; row < 3; ++row) {
        VORNPoint3D unit;
        unit[row] = 1.0;
        // Row i of the matrix is what the opposite turn makes of the i-th unit vector.
        VORNPoint3D const image =
            unit * c - VORNPoint3D::VectorProduct(axis, unit) * s + axis * (axis[row] * (1.0 - c));
        double const values[] = {image[0], image[1], image[2]};
        turn.SetRow(row, values);
    }
    // The shift brings the axis point back to where it was, so the turn is about the axis and not
    // about the origin. In the quarter turn, the point (1, 0, 0) goes to (0, 1, 0), and the shift
    // is (1, -1, 0).
    return {turn, axisPoint - VORNPoint3D(axisPoint).Transform(turn)};
}

} // namespace

QEBIResult VORNGkGeometryExporter::GetCurveType(VORNIdentifier const& id, int& type) {
    auto const* const curve = nativeObject<VORNCurve3D>(id);
    if (!curve) return VORN_E_INVALID_ARGUMENT;
    switch (curve->base()->GetVORNCurveType()) {
    case VORNCurveType::Line: type = VORN3DCurveLine; break;
    case VORNCurveType::Ellipse: {
        OwnEllipse ellipse{};
        // The type must agree with what GetEllipse can deliver, so the same test decides: an
        // ellipse that askEllipse refuses is announced as a B-spline, and callers go on to
        // GetBSplineCurve.
        type = askEllipse(id, ellipse).IsSuccess() ? VORN3DCurveEllipse : VORN3DCurveBSpline;
        break;
    }
    case VORNCurveType::Circle: type = VORN3DCurveCircle; break;
    default: type = VORN3DCurveBSpline; break;
    }
    return VORN_S_OK;
}

QEBIResult VORNGkGeometryExporter::GetCurveParameterization(VORNIdentifier const& id, double& scale, double& shift,
                                                            bool& sameSense) {
    auto const* const curve = nativeObject<VORNCurve3D>(id);
    if (!curve) return VORN_E_INVALID_ARGUMENT;
    // Ellipses go out in the curve's own angle.
    Gk_LinMap const map = curve->map() && !isConic(*curve) ? *curve->map() : Gk_LinMap();
    // Curves without a map, and conics, get the default map. For conics this has to match
    // askEllipse, which takes its start from the curve's own parameter 0, and GetBSplineCurve,
    // which puts their map into the spline.
    writeParameterization(map, scale, shift, sameSense);
    return VORN_S_OK;
}

QEBIResult VORNGkGeometryExporter::GetCurveDomain(VORNIdentifier const& id, double& start, double& end) {
    auto const* const curve = nativeObject<VORNCurve3D>(id);
    if (!curve) return VORN_E_INVALID_ARGUMENT;
    Gk_Domain const domain = curve->getDomain();
    // A domain without limits, such as that of an endless line, is a failure and leaves start and
    // end as the caller set them.
    if (!domain.isFinite()) return VORN_E_FAIL;
    start = domain.low();
    end = domain.high();
    return VORN_S_OK;
}

QEBIResult VORNGkGeometryExporter::GetLine(VORNIdentifier const& id, double* point, double* direction) {
    auto const* const curve = nativeObject<VORNCurve3D>(id);
    if (!curve) return VORN_E_INVALID_ARGUMENT;
    if (curve->base()->GetVORNCurveType() != VORNCurveType::Line) return VORN_E_ERROR;
    VORNCurveRecorder3D recorder;
    curve->traverse(&recorder);
    auto const* const line = std::get_if<VORNLineDef3D>(&recorder.definition);
    if (!line || !line->isDefined()) return VORN_E_FAIL;
    VORNMorph3D const* const motion = motionOf(id);
    writePoint(moved(line->rootPoint(), motion, false), point);
    // The direction keeps its length, because the line's parameter counts in multiples of it: with
    // (0, 0, 2), t = 1 lies two units from the root point. Normalizing it would break the link to
    // GetCurveParameterization.
    writePoint(moved(line->direction(), motion, true), direction);
    return VORN_S_OK;
}

QEBIResult VORNGkGeometryExporter::GetCircle(VORNIdentifier const& id, double& radius, double* center, double* major,
                                             double* normal) {
    auto const* const curve = nativeObject<VORNCurve3D>(id);
    // A null curve is let through on purpose, for GetEllipse answers it with
    // VORN_E_INVALID_ARGUMENT. The second radius is dropped, as it equals the first within
    // tolerance on a round curve.
    if (curve && curve->base()->GetVORNCurveType() != VORNCurveType::Circle) return VORN_E_ERROR;
    double second = 0.0;
    return GetEllipse(id, radius, second, center, major, normal);
}

QEBIResult VORNGkGeometryExporter::GetEllipse(VORNIdentifier const& id, double& majorRadius, double& minorRadius,
                                              double* center, double* major, double* normal) {
    OwnEllipse ellipse{};
    QEBIResult const result = askEllipse(id, ellipse);
    if (!result.IsSuccess()) return result;
    majorRadius = ellipse.majorRadius;
    minorRadius = ellipse.minorRadius;
    writePoint(ellipse.center, center);
    writeDirection(ellipse.major, major);
    writeDirection(ellipse.normal, normal);
    return result;
}

QEBIResult VORNGkGeometryExporter::GetBSplineCurve(VORNIdentifier const& id, int& degree, int& poleCount,
                                                   double*& poles, int& knotCount, double*& knots, int*& multiplicities,
                                                   double*& weights, int& form) {
    auto const* const curve = nativeObject<VORNCurve3D>(id);
    if (!curve) return VORN_E_INVALID_ARGUMENT;
    // Every curve answers: an imprecise edge asks for its spline whatever its type.
    VORNCurveRecorder3D recorder;
    curve->traverse(&recorder);
    auto const* const definition = std::get_if<VORNBSCurveDef3D>(&recorder.definition);
    // A recorded spline goes out as it is defined. For the rest, the base curve makes one within
    // VORNResabs, so lines and conics get an answer too.
    VORNBSplineDef3D spline =
        definition ? std::move(definition->getData()) : curve->base()->bspline(VORNResabs, nullptr);
    if (!spline.isDefined()) return VORN_E_FAIL;

    VORNMorph3D const* const motion = motionOf(id);
    // The poles move with the profile, and the weights stay, so the spline lies where
    // EvaluateCurve puts the same curve.
    for (VORNWeightPoint3D& pole : spline.controlPoints())
        pole = {moved(pole.GetCoords(), motion, false), pole.GetWeight()};
    // GetCurveParameterization reports no map for conics, so theirs has to go into the spline
    // itself. The other curves keep their map out of it, since the caller gets it separately;
    // applying it here as well would count it twice.
    if (isConic(*curve) && curve->map()) spline.apply(*curve->map());
    framework_detail::hand_out(spline, degree, poleCount, poles, knotCount, knots, multiplicities, weights);
    form = splineForm(spline.isPeriodic(), spline.isClampedEnds());
    return VORN_S_OK;
}

QEBIResult VORNGkGeometryExporter::ReleaseBSplineCurve(double*& poles, double*& knots, int*& multiplicities,
                                                       double*& weights) {
    // The counterpart of hand_out, one array at a time. The releases for parameter curves and
    // surfaces come through here too, so a change to how arrays are handed out has to fit all
    // three.
    framework_detail::take_back(poles);
    framework_detail::take_back(knots);
    framework_detail::take_back(multiplicities);
    framework_detail::take_back(weights);
    return VORN_S_OK;
}

QEBIResult VORNGkGeometryExporter::GetIntersectionCurve(VORNIdentifier const& id, VORNIdentifier&, VORNIdentifier&,
                                                        int&, double*&, double**&, double**&, bool&, bool&) {
    return id.IsValid() ? VORN_E_FAIL : VORN_E_INVALID_ARGUMENT; // no lists here
}

QEBIResult VORNGkGeometryExporter::EvaluateCurve(VORNIdentifier const& id, double t, double* point, double* tangent) {
    auto const* const curve = nativeObject<VORNCurve3D>(id);
    if (!curve) return VORN_E_INVALID_ARGUMENT;
    VORNMorph3D const* const motion = motionOf(id);
    VORNCurveDerivatives3D derivatives(2);
    // Point and tangent get the same motion as the definition queries apply, so a moved profile
    // evaluates where its spline or ellipse lies. The tangent is the plain first derivative, and
    // its length is kept.
    writePoint(moved(curve->eval(t, &derivatives), motion, false), point);
    writePoint(moved(derivatives[1], motion, true), tangent);
    return VORN_S_OK;
}

QEBIResult VORNGkGeometryExporter::GetPCurveType(VORNIdentifier const& id, int& type) {
    // The type needs no look at the entity: GetBSplinePCurve is the one definition query for
    // parameter curves, so any valid identifier gets the same number.
    if (!id.IsValid()) return VORN_E_INVALID_ARGUMENT;
    type = 1; // a B-spline, in the numbering of parameter curves
    return VORN_S_OK;
}

QEBIResult VORNGkGeometryExporter::GetPCurveParameterization(VORNIdentifier const& id, double& scale, double& shift,
                                                             bool& sameSense) {
    auto const* const pcurve = nativeObject<VORNCurve2D>(id);
    if (!pcurve) return VORN_E_INVALID_ARGUMENT;
    // Passed on without a test, for a parameter curve gives its map directly, where a space curve
    // gives a pointer that may be null.
    writeParameterization(pcurve->map(), scale, shift, sameSense);
    return VORN_S_OK;
}

QEBIResult VORNGkGeometryExporter::GetBSplinePCurve(VORNIdentifier const& id, int& degree, int& poleCount,
                                                    double*& poles, int& knotCount, double*& knots,
                                                    int*& multiplicities, double*& weights, int& form) {
    auto const* const pcurve = nativeObject<VORNCurve2D>(id);
    if (!pcurve) return VORN_E_INVALID_ARGUMENT;
    VORNCurveRecorder2D recorder;
    pcurve->traverse(&recorder);
    // The reference points into the recorder, which has to live until hand_out is done. There is
    // no approximation to fall back on here: an undefined spline is a failure.
    VORNBSplineDef2D const& spline = recorder.definition.getData();
    if (!spline.isDefined()) return VORN_E_FAIL;
    framework_detail::hand_out(spline, degree, poleCount, poles, knotCount, knots, multiplicities, weights);
    form = splineForm(spline.isPeriodic(), spline.isClampedEnds());
    return VORN_S_OK;
}

QEBIResult VORNGkGeometryExporter::ReleaseBSplinePCurve(double*& poles, double*& knots, int*& multiplicities,
                                                        double*& weights) {
    return ReleaseBSplineCurve(poles, knots, multiplicities, weights);
}

// Fills the description in one pass: the recorded definition, the map from the surface's own
// parameters to the standard ones, and whether the evaluated normal is the natural one. It expects
// a fresh description, as ask and the recursion for offsets give it.
void VORNGkGeometryExporter::describe(Gk_Surface3 const& surface, Description& description) {
    Gk_SurfaceRecorder3& own = description.own;
    surface.traverse(&own);
    description.standard = own.map;
    if (auto const* const offset = std::get_if<Gk_OffsetSurface3Def>(&own.definition); offset && offset->isDefined()) {
        // Importers build the offset on the surface that they made of its base. Its handedness tells whether it runs
        // like that base, not along du x dv.
        Description base;
        describe(*offset->ReferenceSurface(), base);
        description.standard.compose(base.standard, false);
        // Two equal flags give true: a right-handed offset on a base whose normal is natural, or a
        // left-handed one on a base whose normal isn't. An offset of an offset works through the
        // recursion, each level building on the one below.
        description.ownNormalIsNatural = own.rightHanded == base.ownNormalIsNatural;
        return;
    }
    bool leftHandedStandard = false;
    if (auto const* const cone = std::get_if<Gk_Cone3Def>(&own.definition)) {
        // Standard u is a length along the generator, so the cone's own u is multiplied by uScale:
        // with a scale of 2 and no other map, u = 3 becomes 6. Cylinders share this definition and
        // get the same step; v is left alone.
        description.standard.compose({{{cone->uScale(), 0.0}, true}, Gk_LinMapExt(false)}, false);
    } else if (std::holds_alternative<Gk_Ellipsoid3Def>(own.definition)) {
        description.standard = {own.map.second(), own.map.first()}; // the definition has the longitude first
        // With latitude first, du x dv points inwards: at (1, 0, 0) du runs along z and dv along
        // y, and z x y is -x. The natural normal points away from the centre, so the final
        // comparison has to be turned round.
        leftHandedStandard = true;
    }
    // The base knows nothing of the surface's own map, so its handedness is compared without that.
    bool const forward = description.standard.isForward() == surface.map().isForward();
    // Take a right-handed sphere whose swapped map is backward while its own map is forward:
    // forward is false, (true == false) is false, and false != true gives true. The swap and the
    // left-handed standard cancel out, and the normal counts as natural.
    description.ownNormalIsNatural = (own.rightHanded == forward) != leftHandedStandard;
}

// Keeps one description, that of the surface asked last, so a run of queries about the same
// surface traverses it once. The reference holds until a different surface is asked for, because
// the old description is then destroyed.
VORNGkGeometryExporter::Description const& VORNGkGeometryExporter::ask(Gk_Surface3 const& surface) {
    auto* const asked = static_cast<Gk_Surface3*>(surface.GetNativePointer());
    if (lastSurface_ != asked) {
        // The new description is finished before the members change, so an exception in describe
        // leaves the old surface and its description together.
        auto description = std::make_unique<Description>();
        describe(surface, *description);
        lastDescription_ = std::move(description);
        lastSurface_ = asked;
    }
    return *lastDescription_;
}

template <class Definition, class Answer>
QEBIResult VORNGkGeometryExporter::define(VORNIdentifier const& id, Answer const& answer) {
    // The tests tell the cases apart: VORN_E_INVALID_ARGUMENT for no surface, VORN_E_FAIL when
    // nothing was recorded or the definition is undefined, VORN_E_ERROR when the surface is of
    // another kind. The answer runs just for a defined match, so it can write its outputs without
    // further tests.
    auto const* const surface = nativeObject<Gk_Surface3>(id);
    if (!surface) return VORN_E_INVALID_ARGUMENT;
    auto const& found = ask(*surface).own.definition;
    if (std::holds_alternative<std::monostate>(found)) return VORN_E_FAIL;
    auto const* const definition = std::get_if<Definition>(&found);
    if (!definition) return VORN_E_ERROR;
    return definition->isDefined() ? QEBIResult(answer(*definition)) : VORN_E_FAIL;
}

QEBIResult VORNGkGeometryExporter::GetSurfaceType(VORNIdentifier const& id, int& type) {
    auto const* const surface = nativeObject<Gk_Surface3>(id);
    if (!surface) return VORN_E_INVALID_ARGUMENT;
    switch (surface->base()->GetGkSurfaceType3()) {
    case Gk_SurfaceType3::Plane: type = VORNSurfacePlane; break;
    case Gk_SurfaceType3::Cylinder: type = VORNSurfaceCylinder; break;
    case Gk_SurfaceType3::Cone: type = VORNSurfaceCone; break;
    case Gk_SurfaceType3::Sphere: type = VORNSurfaceSphere; break;
    case Gk_SurfaceType3::Torus: type = VORNSurfaceTorus; break;
    case Gk_SurfaceType3::Spun: type = VORNSurfaceSpun; break;
    case Gk_SurfaceType3::Offset: type = VORNSurfaceOffset; break;
    case Gk_SurfaceType3::Swept: type = VORNSurfaceSwept; break;
    // Kinds without a query of their own go as B-splines; GetBSplineSurface makes a net for them
    // when none was recorded.
    default: type = VORNSurfaceBSpline; break;
    }
    return VORN_S_OK;
}

QEBIResult VORNGkGeometryExporter::GetSurfaceParameterization(VORNIdentifier const& id, double& uFrom, double& uScale,
                                                              double& uShift, double& vFrom, double& vScale,
                                                              double& vShift, bool& sense) {
    auto const* const surface = nativeObject<Gk_Surface3>(id);
    if (!surface) return VORN_E_INVALID_ARGUMENT;
    Description const& description = ask(*surface);
    double six[6];
    // The six numbers come in the order of the outputs, three for u and then three for v.
    description.standard.GetDoubles(six);
    uFrom = six[0];
    uScale = six[1];
    uShift = six[2];
    vFrom = six[3];
    vScale = six[4];
    vShift = six[5];
    // Equal flags give true, so a reversed surface whose evaluated normal isn't the natural one
    // counts as having the right sense.
    sense = description.ownNormalIsNatural == surface->sense();
    // Importers of these two turn the sense themselves when the parameters turn round.
    int const type = surface->base()->GetGkSurfaceType3();
    bool const turnsThemselves = type == Gk_SurfaceType3::Torus || type == Gk_SurfaceType3::Spun;
    // Turning the sense here as well makes the importer's own turn cancel out. For a torus with
    // one parameter reversed, a sense of true goes out as false and ends up true again.
    if (turnsThemselves && !description.standard.isForward()) sense = !sense;
    return VORN_S_OK;
}

QEBIResult VORNGkGeometryExporter::EvaluateSurface(VORNIdentifier const& id, double u, double v, double* point,
                                                   double* normal) {
    auto const* const surface = nativeObject<Gk_Surface3>(id);
    if (!surface) return VORN_E_INVALID_ARGUMENT;
    Gk_Flat3 flat;
    writePoint(surface->eval({u, v}, &flat), point);
    // The surface's sense() plays no part here: the normal is turned by the description alone, so
    // a reversed surface gives the same one as its forward twin.
    writePoint(ask(*surface).ownNormalIsNatural ? flat.normal() : -flat.normal(), normal);
    return VORN_S_OK;
}

QEBIResult VORNGkGeometryExporter::GetSurfaceRange(VORNIdentifier const& id, double* uRange, double* vRange) {
    auto const* const surface = nativeObject<Gk_Surface3>(id);
    if (!surface) return VORN_E_INVALID_ARGUMENT;
    Gk_SurfaceRecorder3 const& own = ask(*surface).own;
    // Starts from the principal ranges of the base, which count in the base's parameters and
    // therefore need the surface's map to come back.
    Gk_Span range(surface->base()->uPrincipalRange(), surface->base()->vPrincipalRange());
    Gk_BiLinMap toRange = surface->map();
    if (auto const* const net = std::get_if<VORNBSplineNetDef3D>(&own.definition)) {
        // The knots say how far a net goes, and they count in the parameters of the recorded
        // definition, so the recorded map replaces the surface's own.
        range = {net->uKnots().domain(), net->vKnots().domain()};
        toRange = own.map;
    } else if (auto const* const spun = std::get_if<Gk_SpunSurface3Def>(&own.definition)) {
        // A spun surface goes as far as its profile in u and through a full turn in v.
        range = {spun->domain(), {0.0, 2.0 * Gk_Def::VORNPI, Gk_Def::FuzzKnot}};
        toRange = own.map;
    }
    // The map leads from the source's parameters to those of the range, so the inverse is needed:
    // with a scale of 2 and no shift, 0 to 10 becomes 0 to 5.
    range.apply(toRange.inverse());
    // Each direction is judged alone, so one may have limits and the other none. This has to come
    // after the map, because a shift would turn 0 to 0 into something that looks like real limits.
    auto const told = [](Gk_Domain const& way) { return way.isFinite() ? way : Gk_Domain(); };
    Gk_Span(told(range.u()), told(range.v())).GetDoubles(uRange, vRange);
    return VORN_S_OK;
}

QEBIResult VORNGkGeometryExporter::GetPlane(VORNIdentifier const& id, double* root, double* uVector, double* normal) {
    return define<Gk_Plane3Def>(id, [&](Gk_Plane3Def const& plane) {
        writePoint(plane.origin(), root);
        // The u axis keeps its length, as the plane's parameters count in it; the normal is made
        // from both axes and brought to length one.
        writePoint(plane.uAxis(), uVector);
        writeDirection(VORNPoint3D::VectorProduct(plane.uAxis(), plane.vAxis()), normal);
        return VORN_S_OK;
    });
}

QEBIResult VORNGkGeometryExporter::GetSphere(VORNIdentifier const& id, double& radius, double* center, double* uOrigin,
                                             double* pole) {
    return define<Gk_Ellipsoid3Def>(id, [&](Gk_Ellipsoid3Def const& sphere) {
        // The axes of the definition carry the radius in their length, so the first one gives both
        // the radius and the origin of the longitude. The third is the pole.
        radius = sphere.firstAxis().Length();
        writePoint(sphere.center(), center);
        writeDirection(sphere.firstAxis(), uOrigin);
        writeDirection(sphere.thirdAxis(), pole);
        return VORN_S_OK;
    });
}

QEBIResult VORNGkGeometryExporter::GetCylinder(VORNIdentifier const& id, double& radius, double* base, double* major,
                                               double* axis) {
    return define<Gk_Cone3Def>(id, [&](Gk_Cone3Def const& cylinder) {
        // Cones and cylinders share one definition type, so define can't tell them apart, and this
        // test does. GetCone has the opposite one, so a surface answers to just one of the two.
        if (!cylinder.isCylinder()) return VORN_E_ERROR;
        radius = cylinder.base().majorAxis().Length();
        writePoint(cylinder.base().center(), base);
        // Importers multiply the radius by major, so it must have length one; left as it is, the
        // radius would count twice.
        writeDirection(cylinder.base().majorAxis(), major);
        writePoint(cylinder.base().normal(), axis);
        return VORN_S_OK;
    });
}

QEBIResult VORNGkGeometryExporter::GetCone(VORNIdentifier const& id, double& radius, double& halfAngle,
                                           double& sineTerm, double* base, double* major, double* axis) {
    return define<Gk_Cone3Def>(id, [&](Gk_Cone3Def const& cone) {
        if (cone.isCylinder()) return VORN_E_ERROR;
        radius = cone.base().majorAxis().Length();
        // A sine of 0.5 with a cosine of 0.866 gives about -0.524, or -30 degrees: the cone
        // narrows along the axis. The sine term goes out with its own sign, 0.5, which is minus
        // the sine of that angle.
        halfAngle = -std::atan2(cone.sine(), cone.cosine()); // the base's normal points to the apex
        sineTerm = cone.sine();
        writePoint(cone.base().center(), base);
        writeDirection(cone.base().majorAxis(), major);
        writePoint(cone.base().normal(), axis);
        return VORN_S_OK;
    });
}

QEBIResult VORNGkGeometryExporter::GetTorus(VORNIdentifier const& id, double& majorRadius, double& minorRadius,
                                            int& kind, double* center, double* uOrigin, double* axis) {
    return define<Gk_Torus3Def>(id, [&](Gk_Torus3Def const& torus) {
        majorRadius = torus.major().Length();
        minorRadius = torus.minorRadius();
        // The major radius goes out as a length and can't be negative, so its sign survives only
        // in the kind.
        kind = torus.isPositive() ? 1 : 3;
        writePoint(torus.center(), center);
        writeDirection(torus.major(), uOrigin);
        writeDirection(torus.axis(), axis);
        return VORN_S_OK;
    });
}

QEBIResult VORNGkGeometryExporter::GetBSplineSurface(VORNIdentifier const& id, int& uDegree, int& vDegree, int& uCount,
                                                     int& vCount, double*& poles, double*& weights, int& uKnotCount,
                                                     double*& uKnots, int*& uMultiplicities, int& vKnotCount,
                                                     double*& vKnots, int*& vMultiplicities, int& uForm, int& vForm) {
    auto const* const surface = nativeObject<Gk_Surface3>(id);
    if (!surface) return VORN_E_INVALID_ARGUMENT;
    Gk_SurfaceRecorder3 const& own = ask(*surface).own;
    auto const* net = std::get_if<VORNBSplineNetDef3D>(&own.definition);
    // Declared outside the branch because net may point to it until hand_out is done.
    VORNBSplineNetDef3D approximation;
    if (!net) {
        Gk_SurfApproxInfoHandle made;
        // The net is made from the base surface, without the surface's own map, which callers get
        // from GetSurfaceParameterization.
        approximation = surface->base()->bspline(nullptr, &made);
        if (!approximation.isDefined()) {
            // Some options leave this empty for all but exact nets; over a given span it is made all the same.
            Gk_Span span = own.span;
            span.apply(own.map.inverse());
            approximation = surface->base()->bspline(span, nullptr, &made);
        }
        net = &approximation;
    }
    if (!net->isDefined()) return VORN_E_FAIL;
    framework_detail::hand_out(*net, uDegree, vDegree, uCount, vCount, poles, weights, uKnotCount, uKnots,
                               uMultiplicities, vKnotCount, vKnots, vMultiplicities);
    uForm = splineForm(net->isUPeriodic(), net->isUClampedEnds());
    vForm = splineForm(net->isVPeriodic(), net->isVClampedEnds());
    return VORN_S_OK;
}

QEBIResult VORNGkGeometryExporter::ReleaseBSplineSurface(double*& poles, double*& weights, double*& uKnots,
                                                         int*& uMultiplicities, double*& vKnots,
                                                         int*& vMultiplicities) {
    // The order differs from this method's own: the curve version takes poles, knots,
    // multiplicities and weights. That leaves the two arrays for v.
    ReleaseBSplineCurve(poles, uKnots, uMultiplicities, weights);
    framework_detail::take_back(vKnots);
    framework_detail::take_back(vMultiplicities);
    return VORN_S_OK;
}

// The profile's identifier, with the motion from where the definition has it to where the surface has its v = 0.
VORNIdentifier VORNGkGeometryExporter::profileOf(Gk_Surface3 const& surface, VORNCurve3DHandle const& profile,
                                                 VORNPoint3D const* axisPoint, VORNPoint3D const& direction) {
    // Length one is needed twice: fromAxis projects onto the axis, and turnAbout expects it. The
    // axis point is null for swept surfaces, so fromAxis may be called only where it has been
    // tested.
    VORNPoint3D const axis = direction.Normalize();
    auto const fromAxis = [&](VORNPoint3D const& point) {
        VORNPoint3D const arm = point - *axisPoint;
        return arm - axis * VORNPoint3D::DotProduct(arm, axis);
    };
    Gk_Domain const domain =
        profile->getDomain().isFinite() ? profile->getDomain() : Gk_Domain(0.0, 1.0, Gk_Def::FuzzKnot);
    // For a half circle of radius 5 from pole to pole, the distances are 0 at the start and then
    // about 3.5, 5, 3.5 and 0, so the middle wins. At a pole the arm would be zero and show no
    // angle. The strict comparison keeps the earlier point on a tie.
    double t = domain.low();
    if (axisPoint) { // only a point off the axis shows a turn: take the farthest of a few
        for (double const fraction : {0.25, 0.5, 0.75, 1.0}) {
            double const other = domain.locate(fraction);
            if (fromAxis(profile->eval(other)).Length() > fromAxis(profile->eval(t)).Length()) t = other;
        }
    }
    // The same profile point is found twice: on the curve as defined, and on the surface at
    // standard (t, 0), which the inverse map turns into the surface's own parameters. The
    // difference between them is the motion.
    VORNPoint3D const here = profile->eval(t), atZero = surface.eval(ask(surface).own.map.inverse().apply({t, 0.0}));

    VORNIdentifierCastHandle motion;
    // When the two agree, the handle stays empty; motionOf then returns null and the curve goes
    // out unmoved.
    if (!here.IsWithinTolerance(atZero, Gk_Def::FuzzKnot)) {
        VORNMorph3D morph(VORNAffine3D(), atZero - here);
        if (axisPoint) {
            VORNPoint3D const from = fromAxis(here), to = fromAxis(atZero);
            double const sine = VORNPoint3D::DotProduct(VORNPoint3D::VectorProduct(from, to), axis);
            // With arms (2, 0, 0) and (0, 2, 0) about z, the sine term is 4 and the dot product 0,
            // which makes a quarter turn. Both carry the same factor, so the arms needn't be
            // normalized.
            morph = turnAbout(*axisPoint, axis, std::atan2(sine, VORNPoint3D::DotProduct(from, to)));
        }
        motion = new ProfileMotion(morph); // owned by the handle
    }
    // The motion travels in the identifier and the curve itself isn't changed. Curve queries must
    // therefore get this very identifier: one made from the native pointer alone would give the
    // unmoved profile.
    return {profile->GetNativePointer(), VORNGeometryTypeCurve, this, "VORNCurve3D", motion};
}

QEBIResult VORNGkGeometryExporter::GetSpunSurface(VORNIdentifier const& id, double* axisPoint, double* axisDirection,
                                                  double* third, VORNIdentifier& profile) {
    return define<Gk_SpunSurface3Def>(id, [&](Gk_SpunSurface3Def const& spun) {
        writePoint(spun.axisPoint(), axisPoint);
        writePoint(spun.axisDirection(), axisDirection);
        writePoint(spun.third(), third);
        // profileOf asks for the same surface again, so the cached description stays and the
        // reference to this definition remains valid. Asking for another surface in here would
        // destroy it.
        profile =
            profileOf(*nativeObject<Gk_Surface3>(id), spun.RevolvedCurve(), &spun.axisPoint(), spun.axisDirection());
        return VORN_S_OK;
    });
}

QEBIResult VORNGkGeometryExporter::GetSweptSurface(VORNIdentifier const& id, double* vector, VORNIdentifier& profile) {
    return define<Gk_SweptSurface3Def>(id, [&](Gk_SweptSurface3Def const& swept) {
        writePoint(swept.vector(), vector);
        // A null axis point makes profileOf use a shift instead of a turn.
        profile = profileOf(*nativeObject<Gk_Surface3>(id), swept.SweptCurve(), nullptr, swept.vector());
        return VORN_S_OK;
    });
}

QEBIResult VORNGkGeometryExporter::GetOffsetSurface(VORNIdentifier const& id, double& distance, VORNIdentifier& base) {
    return define<Gk_OffsetSurface3Def>(id, [&](Gk_OffsetSurface3Def const& offset) {
        distance = offset.distance();
        // The base goes out as a surface identifier of its own, with no motion, and importers
        // query it like any other. The parameters and the normal that describe works out for the
        // offset are those of this base.
        base = {offset.ReferenceSurface()->GetNativePointer(), VORNGeometryTypeSurface, this, "Gk_Surface3", {}};
        return VORN_S_OK;
    });
}

QEBIResult VORNGkGeometryExporter::GetPoint(VORNIdentifier const& id, double* point) {
    // The entity is the point itself, not a vertex around it, and no motion is looked for.
    auto const* const vertex = nativeObject<VORNPoint3D>(id);
    if (!vertex) return VORN_E_INVALID_ARGUMENT;
    writePoint(*vertex, point);
    return VORN_S_OK;
}
