// Spun, swept and offset surfaces of the source.

#include "geometry_import/surfaces/VORNTolmSurfaceImporter.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "foundation/conversions.h"
#include "foundation/options.h"
#include "geometry_import/curves/VORNTolmCurveImporter.h"
#include "geometry_import/source_numbers.h"
#include "geometry_import/surface_comparison.h"
#include "geometry_import/surfaces/ko_surfapproxutil.h"
#include "geometry_import/surfaces/spun_profile.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/tolerance.h"
#include "platform/framework/documents/geometry_exporter.h"
#include "platform/framework/geometry/approximation.h"
#include "platform/framework/geometry/kinds.h"
#include "platform/kernel/bspline/reshaping.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// What a number may have lost of its last digits. Few are meant as they stand, and many are as good as all.
double lostOf(double told) {
    constexpr int few = 4, many = 10;
    for (int digits = 1; digits < many; ++digits) {
        double const unit = std::pow(10.0, std::floor(std::log10(std::fabs(told))) + 1 - digits);
        if (std::fabs(told / unit - std::round(told / unit)) < 1e-5) return digits > few ? unit : 0.0;
    }
    return 0.0;
}

// Sources round what they tell. Whatever lies at an end is to lie on the surface all the same.
Gk_Domain widened(Gk_Domain const& told) {
    if (!told.isFinite()) return told;
    return {told.low() - lostOf(told.low()), told.high() + lostOf(told.high()), told.tolerance()};
}

// Null: no limits.
Gk_Span spanThrough(Gk_BiLinMap const& map, Gk_Span const* told) {
    Gk_Span span = told ? Gk_Span(widened(told->u()), widened(told->v())) : Gk_Span();
    span.apply(map);
    return span;
}

// Boundless when the domain has no ends, or no length.
QEBinterval rangeOf(Gk_Domain const& domain) {
    bool const hasLength = std::isfinite(domain.length()) && domain.length() > Gk_Def::FuzzReal;
    return {domain.low(), domain.high(), hasLength ? QEBinterval::bounded : QEBinterval::boundless};
}

// For what can't do without ends, and has to reach so far.
QEBinterval withEnds(QEBinterval const& range, double reach = 0.0) {
    double const far = std::max(10000.0, reach);
    return range.is_finite() ? range : QEBinterval(-far, far);
}

// Whatever lies on a face with these places on its border lies within this distance of its surface's profile.
double spreadOf(curve const& profile, std::vector<QEBposition> const& places) {
    if (places.empty()) return 0.0;
    QEBinterval const range = profile.param_range();
    QEBbox all = range.is_finite() ? profile.bound(range) : QEBbox(profile.eval_position(0.0));
    for (QEBposition const& place : places) all |= place;
    return 2.0 * all.diagonal(); // edges may bend out beyond their places
}

// The share of a whole within which an end is meant that is told beside it. Where no face hides the rest, full turns
// are told as 6.28.
double roundingOf(bool isAlone) { return isAlone ? 1e-3 : 1e-4; }

// The curve that sweeps out a surface.
class Profile {
public:
    Profile(VORNGeometryExporter* exporter, VORNIdentifier const& id, Gk_Domain const& range, double tolerance,
            VORNMorph3D const& morph, double rounding)
        : m_range(range), m_rounding(rounding) {
        auto const import = [&](bool limited) {
            m_importer = std::make_unique<VORNTolmCurveImporter>(exporter, id, range, tolerance, morph, false, limited);
            m_importer->CreateCurve();
        };
        import(false);
        // One with a corner where it closes has nothing beyond: it is opened where the range begins.
        if (*this && shape().closed() && !shape().periodic() && !(shape().param_range() >> told())) import(true);
    }
    explicit operator bool() const { return m_importer->GetCurve(); }
    curve& shape() const { return *m_importer->GetCurve(); }
    straight const* line() const {
        return is_straight(m_importer->GetCurve()) ? static_cast<straight const*>(m_importer->GetCurve()) : nullptr;
    }
    // From the source's parameter to the kernel curve's. A line has taken the source's map up, and still shows it.
    Gk_LinMap map() const { return line() ? Gk_LinMap() : m_importer->getMap(); }

    // What the surface needs of it, in the kernel curve's parameter: never more than one turn, all if nobody says.
    QEBinterval range() const {
        QEBinterval const whole = shape().param_range(), range = told();
        if (!range.is_finite()) return whole;
        if (!shape().periodic()) { // beyond its ends there is nothing
            QEBinterval const part = detail::common_part(range, whole);
            return part.length() > 0.0 ? part : whole;
        }
        double const period = shape().param_period();
        if (range.length() < period * (1.0 - m_rounding)) return range;
        double const start = std::max(whole.low(), range.low());
        QEBinterval const turn = rangeOf({start, start + period, 0.0});
        return turn.is_finite() ? turn : whole;
    }

private:
    // Whatever lies beside an end of the profile by rounding means that end.
    QEBinterval told() const {
        Gk_Domain wanted = m_range;
        wanted.apply(map());
        QEBinterval const range = rangeOf(wanted), whole = shape().param_range();
        if (!range.is_finite() || !whole.is_finite() || shape().periodic()) return range;
        auto const meant = [&](double t, double end) {
            return std::fabs(t - end) <= m_rounding * whole.length() ? end : t;
        };
        return {meant(range.low(), whole.low()), meant(range.high(), whole.high())};
    }
    std::unique_ptr<VORNTolmCurveImporter> m_importer;
    Gk_Domain m_range;
    double m_rounding;
};

bool isDirection(QEBvector const& way) { return std::isfinite(way.len()) && way.len() > 0.0; }

// The caller's.
spl_sur* sweepAlong(QEBvector const& way, curve const& profile, QEBinterval const& u, QEBinterval const& v) {
    // The definition starts at the low end of v, the source's profile stands at 0.
    std::unique_ptr<curve> const first(profile.copy_curve(translate_transf(v.low() * way)));
    straight const path(profile.eval_position(u.low()), normalise(way), way.len());
    detail::use_of<law> const rail(new vector_law(Ko_Pt3(Ko_Pt3(way).Orthogonalize())));
    detail::use_of<law> const twist(new constant_law(0.0)), scale(new vector_law({1.0, 1.0, 1.0}));
    return new sweep_spl_sur(*first, path, rail.get(), twist.get(), scale.get(), u, v);
}

QEBvector spokeTo(QEBposition const& point, straight const& axis) {
    QEBposition foot;
    axis.point_perp(point, foot);
    return point - foot;
}

// The cone that a line sweeps out over the range, and how its u follows from the line's parameter. Null when there is
// none: the line passes the axis by, is square to it, or runs through it.
std::unique_ptr<surface> coneAround(straight const& axis, straight line, QEBinterval const& range, Gk_LinMap& map) {
    double const middle = range.mid_pt(), climb = dot(line.direction, axis.direction);
    if (Gk_Func::equal(climb, 0.0, Gk_Def::FuzzReal)) return nullptr;
    QEBposition const ends[] = {line.eval_position(range.low()), line.eval_position(range.high())};
    line.root = line.eval_position(middle); // its own may lie on the axis or beyond the apex
    QEBvector const spoke = spokeTo(line.root, axis);
    if (spoke.is_zero(QEBresabs)) return nullptr;
    for (QEBposition const& end : ends) {
        QEBvector const there = spokeTo(end, axis), out = normalise(spoke);
        if (dot(there, out) < -QEBresabs || !(there * out).is_zero(QEBresabs)) return nullptr;
    }

    double normal[3];
    VORNGetDoublesFromVORNPoint3D(Ko_Pt3(line.direction * (axis.direction * spoke)), normal);
    std::unique_ptr<surface> made(Ko_SurfApproxUtil::makeCone(&axis, &line, Ko_Pt3(line.root), normal));
    double const scale = climb < 0.0 ? -line.scale : line.scale;
    map = Gk_LinMap(scale, -scale * middle);
    return made;
}

// Turned about itself, a line sweeps out nothing.
bool isOn(straight const& axis, straight const* line) {
    return line && (line->direction * axis.direction).is_zero(Gk_Def::FuzzReal) &&
           spokeTo(line->root, axis).is_zero(QEBresabs);
}

// Turned about an axis square to its plane it sweeps out the same flat region many times over.
bool isFlatAcross(QEBunit_vector const& axis, curve const& profile) {
    QEBvector normal;
    return is_intcurve(&profile) &&
           bs3_curve_planar(static_cast<intcurve const&>(profile).cur(-1.0, 0), normal, QEBresabs) &&
           (normal * axis).is_zero(QEBresabs);
}

// Null: it is none.
off_spl_sur const* asOffset(surface const& shape) {
    if (!is_spline(&shape)) return nullptr;
    spl_sur const& def = static_cast<spline const&>(shape).def();
    return def.type() == off_spl_sur::id() ? static_cast<off_spl_sur const*>(&def) : nullptr;
}

// Null when it shrinks to nothing, or fails.
std::unique_ptr<surface> offsetAnew(surface const& ground, double distance) {
    std::unique_ptr<surface> made;
    error_trap([&] {
        int error = 0;
        made.reset(offset_surface(ground, ground.bound(), distance, error));
    });
    return made;
}

} // namespace

// Planes and cones go on for ever: where no face trims them, the end would be lost.
bool VORNTolmSurfaceImporter::mayBeQuadric() const { return !m_isAlone && optionValue(Ko_OptionDoc::ApproximateSurf); }

QEBIResult VORNTolmSurfaceImporter::CreateSweep() {
    if (!m_exporter) return VORN_E_FAIL;
    SourceTriple vector;
    VORNIdentifier profileId;
    if (!(m_exporter->GetSweptSurface(m_surfaceId, vector, profileId) == VORN_S_OK)) return CreateBSpline();

    Gk_Span const told = toldSpan(), span = spanThrough(m_map, &told);
    Profile const profile(m_exporter, profileId, span.u(), m_tolerance, m_morph, roundingOf(m_isAlone));
    QEBvector const way = Ko_Pt3(movedVector(vector));
    if (!profile || !isDirection(way)) return VORN_E_FAIL;

    Gk_BiLinMap toKernel({profile.map(), true}, Gk_LinMapExt(false));
    straight const* const line = profile.line();
    double const lean = line ? dot(line->direction, normalise(way)) : 0.0;
    if (Gk_Func::equal(std::fabs(lean), 1.0, Gk_Def::FuzzReal)) return VORN_E_FAIL; // moved along itself
    // The parameters of a plane are square to each other: a line that leans against its way needs the general surface.
    if (line && Gk_Func::equal(lean, 0.0, Gk_Def::FuzzReal) && mayBeQuadric()) {
        auto made = std::make_unique<plane>(line->root, normalise(line->direction * way));
        made->u_vector = line->scale * line->direction;
        toKernel = {Gk_LinMapExt(true), {{way.len() / line->scale, 0.0}, false}};
        m_surface = made.release();
    } else {
        double const spread = spreadOf(profile.shape(), m_places) / std::sqrt(1.0 - lean * lean);
        auto const ended = [&](QEBinterval const& range, double speed) {
            double const half = 0.5 * movedLength(1.0) / speed;
            return m_isAlone && !range.is_finite() ? QEBinterval(-half, half) : withEnds(range, spread / speed);
        };
        QEBinterval const u = line ? ended(profile.range(), std::fabs(line->scale)) : withEnds(profile.range());
        QEBinterval const v = ended(rangeOf(span.v()), way.len());
        m_surface = new spline(sweepAlong(way, profile.shape(), u, v));
    }
    m_map.compose(toKernel, false);
    if (!toKernel.isForward()) m_forward = !m_forward;
    return VORN_S_OK;
}

Gk_Span VORNTolmSurfaceImporter::ownSpan() const {
    double u[2] = {}, v[2] = {};
    m_exporter->GetSurfaceRange(m_surfaceId, u, v);
    for (double* const ends : {u, v})
        if (ends[1] < ends[0]) std::swap(ends[0], ends[1]);
    return {u, v};
}

Gk_Span VORNTolmSurfaceImporter::toldSpan() const {
    Gk_Span const own = ownSpan();
    if (!m_faceSpan) return own;
    auto const ended = [](Gk_Domain const& face, Gk_Domain const& all) { return face.isFinite() ? face : all; };
    return {ended(m_faceSpan->u(), own.u()), ended(m_faceSpan->v(), own.v())};
}

void VORNTolmSurfaceImporter::endAlone() {
    if (!m_isAlone || !is_spline(m_surface)) return;
    auto const end = [](Gk_Domain const& domain, QEBinterval const& whole, bool goesRound) {
        QEBinterval const told = rangeOf(domain), part = goesRound ? told : detail::common_part(told, whole);
        bool const isPart = part.length() > 0.0 && part.length() < (1.0 - roundingOf(true)) * whole.length();
        return isPart ? part : detail::everywhere();
    };
    Gk_Span told = *m_faceSpan;
    told.apply(m_map);
    QEBinterval const u = end(told.u(), m_surface->param_range_u(), m_surface->periodic_u());
    QEBinterval const v = end(told.v(), m_surface->param_range_v(), m_surface->periodic_v());
    if (!u.is_finite() && !v.is_finite()) return;
    if (std::unique_ptr<surface> part(m_surface->subset({u, v})); part) delete std::exchange(m_surface, part.release());
}

// The face's share of the profile, unless that goes beyond the surface that the source tells of. Ellipses go on.
Gk_Domain VORNTolmSurfaceImporter::spunRange(VORNIdentifier const& profileId) const {
    int profileType = VORN3DCurveNone;
    m_exporter->GetCurveType(profileId, profileType);
    Gk_Span const own = ownSpan();
    Gk_Domain const whole = spanThrough(m_map, &own).u(), face = spanThrough(m_map, m_faceSpan.get()).u();
    bool const isInside = rangeOf(face).is_finite() && (whole.isContained(face) || profileType == VORN3DCurveEllipse);
    return isInside || !rangeOf(whole).is_finite() ? face : whole;
}

QEBIResult VORNTolmSurfaceImporter::CreateSpun() {
    if (!m_exporter) return VORN_E_FAIL;
    if (!m_map.isForward()) m_forward = !m_forward; // as for tori, the source's sense speaks for its own parameters
    SourceTriple root, direction, third;
    VORNIdentifier profileId;
    if (!(m_exporter->GetSpunSurface(m_surfaceId, root, direction, third, profileId) == VORN_S_OK))
        return CreateBSpline();

    Gk_Domain const range = spunRange(profileId);
    Profile const profile(m_exporter, profileId, range, m_tolerance, m_morph, roundingOf(m_isAlone));
    QEBvector const along = Ko_Pt3(movedVector(direction));
    if (!profile || !isDirection(along) || !std::isfinite(movedPoint(root).Length())) return VORN_E_FAIL;
    straight const axis(Ko_Pt3(movedPoint(root)), normalise(along));
    if (isOn(axis, profile.line()) || isFlatAcross(axis.direction, profile.shape())) return VORN_E_FAIL;

    Gk_LinMap toKernel = profile.map();
    // A face's own span is right. The range of the whole surface may go on beyond the axis.
    bool const isTold = rangeOf(range).is_finite();
    QEBinterval const part = isTold && m_places.empty() ? profile.range()
                                                        : partBesideAxis(profile.shape(), axis, m_places,
                                                                         isTold ? profile.range() : rangeOf(range));
    QEBinterval const u = endedOnAxis(profile.shape(), axis, part, roundingOf(m_isAlone));
    if (profile.line() && mayBeQuadric())
        m_surface = coneAround(axis, *profile.line(), withEnds(u), toKernel).release();
    if (!m_surface) {
        m_surface = new spline(new rot_spl_sur(profile.shape(), axis.root, axis.direction, u));
        if (toKernel.scale < 0.0) m_forward = !m_forward;
    }
    m_map.compose({{toKernel, true}, Gk_LinMapExt(false)}, false);
    m_mirrored = Mirrored::V;
    return VORN_S_OK;
}

// The face's span in the parameters that the source has for the base.
Gk_Span VORNTolmSurfaceImporter::spanOnBase(VORNIdentifier const& baseId) const {
    VORNTolmSurfaceImporter base(m_exporter, baseId, true, nullptr, m_morph, m_tolerance, RepairSupport);
    base.CacheSourceParameterization();
    Gk_Span span = spanThrough(m_map, m_faceSpan.get());
    span.apply(base.m_sourceMap.inverse());
    return span;
}

// Both have the same standard parameters and the same natural normal. What became of them on the way to the kernel
// surface, also through a mirror, holds here too.
void VORNTolmSurfaceImporter::followBase(VORNTolmSurfaceImporter const& base) {
    m_map.compose(base.m_sourceMap.inverse(), false);
    m_map.compose(base.m_map, false);
    m_mirrored = Mirrored::Nothing;
    bool const speaksForOwn = base.m_surfaceType == VORNSurfaceTorus || base.m_surfaceType == VORNSurfaceSpun;
    bool const isNatural = base.m_sourceSense == (!speaksForOwn || base.m_sourceMap.isForward());
    if (base.m_forward != isNatural) m_forward = !m_forward;
}

// A faulty source may have an offset stand on itself, or on more of them than the stack holds.
bool VORNTolmSurfaceImporter::canStandOn(VORNIdentifier const& baseId) const {
    constexpr int highest = 50;
    int storeys = 0;
    for (VORNTolmSurfaceImporter const* above = this; above; above = above->m_above)
        if (above->m_surfaceId == baseId || ++storeys > highest) return false;
    return true;
}

QEBIResult VORNTolmSurfaceImporter::CreateOffset() {
    if (!m_exporter) return VORN_E_FAIL;
    double distance = 0.0;
    VORNIdentifier baseId;
    if (!(m_exporter->GetOffsetSurface(m_surfaceId, distance, baseId) == VORN_S_OK)) return CreateBSpline();
    if (!canStandOn(baseId)) return VORN_E_FAIL;

    VORNTolmSurfaceImporter base(m_exporter, baseId, true, nullptr, m_morph, m_tolerance, RepairSupport);
    base.m_above = this;
    base.m_places = m_places;
    base.m_isAlone = m_isAlone;
    if (m_faceSpan) base.m_faceSpan = std::make_unique<Gk_Span>(spanOnBase(baseId));
    base.CreateSurface();
    std::unique_ptr<surface> const support(base.GetSurface());
    m_approxInfo = base.getApproxInfo();
    if (!support) return VORN_E_FAIL;

    distance = movedLength(base.IsForward() ? distance : -distance);
    // An offset of an offset is one of what lies beneath. The kernel works out each storey several times for the next,
    // and a dozen of them would take longer than anybody waits.
    surface const* ground = support.get();
    if (off_spl_sur const* const lower = asOffset(*support)) {
        ground = lower->base();
        distance += lower->distance();
    }
    std::unique_ptr<spline> made(new spline(new off_spl_sur(*ground, distance)));
    if (!ko_has_points(*made)) return VORN_E_FAIL;
    if (optionValue(Ko_OptionDoc::UseNewApi) && isSurfIrregularOrNonG0(made.get())) {
        std::unique_ptr<surface> anew = offsetAnew(*ground, distance);
        if (!anew) return VORN_E_FAIL;
        if (is_spline(anew.get())) made.reset(static_cast<spline*>(anew.release()));
    }
    m_surface = made.release();
    followBase(base);
    return VORN_S_OK;
}
