#include "geometry_import/curves/curve_making.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "foundation/conversions.h"
#include "foundation/options.h"
#include "geometry_import/Gk_SplineUtil.h"
#include "geometry_import/curves/ko_bscurves.h"
#include "geometry_import/curves/ko_crvapproxutil.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/tolerance.h"
#include "platform/framework/geometry/bspline_utilities.h"
#include "platform/kernel/bspline/checks.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/bspline/records.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// Whether the curve leads anywhere. Sources also describe lines without a direction, circles without a size and worse.
bool isSound(curve const& made) {
    for (double const t : {0.0, Gk_Def::VORNPI / 2}) {
        QEBposition point;
        QEBvector speed;
        made.eval(t, point, speed);
        if (!(speed.len() > 0.0 && std::isfinite(speed.len()) && detail::within_reach(point))) return false;
    }
    return true;
}

// Into the target's space. The kernel's own transform keeps the parameters, and the way round of a mirrored ellipse.
std::unique_ptr<curve> moved(std::unique_ptr<curve> made, VORNMorph3D const& morph) {
    *made *= QEBtransf(Ko_Morph(morph));
    return isSound(*made) ? std::move(made) : nullptr;
}

void scale(VORNBSplineDef3D& definition, double factor) {
    for (VORNWeightPoint3D& pole : definition.controlPoints())
        pole = VORNWeightPoint3D(pole.GetCoords() * factor, pole.GetWeight());
}

// The tolerance is one of angles, and so far at most the curve may move: a thousandth in the finer one of both units.
// By powers of two the curve grows and shrinks without a change.
void smoothKinks(VORNBSplineDef3D& definition, double lengthFactor) {
    double const finer = std::exp2(std::ceil(std::log2(std::max(1.0, lengthFactor))));
    scale(definition, finer);
    VORNBSplineDiscUtil3D joints(&definition, optionValue(Ko_OptionDoc::LinearityTolforG1, 0.0));
    if (optionValue(Ko_OptionDoc::MakeG13dCrvAlways) || !joints.isG1AtAllKnotDegreeMultiplicities()) joints.makeG1();
    scale(definition, 1.0 / finer);
}

// A source calls every curve periodic whose ends meet. To the kernel that also promises a smooth seam.
bool isSmoothAllRound(VORNBSplineDef3D& definition) {
    if (!definition.isPeriodic()) return false;
    return !definition.isClampedEnds() || VORNBSplineDiscUtil3D(&definition, Gk_Def::FuzzSnap).isG1AtSeam();
}

// Where poles coincide, a curve halts. Mostly that is how a corner is written, unless the curve goes back from there.
bool isCornered(bs_curve_data const& shape) {
    bool found = false;
    QEBvector before;
    bool halts = false;
    for (int i = 1; i < shape.count(); ++i) {
        QEBvector const leg = shape.point(i) - shape.point(i - 1);
        if (leg.is_zero(QEBresabs)) {
            halts = true;
            continue;
        }
        constexpr double back = -0.99;
        if (halts && dot(leg, before) < back * leg.len() * before.len()) return false;
        found |= halts;
        halts = false;
        before = leg;
    }
    return found;
}

bool runsBackThroughItself(curve const* made) {
    if (!Ko_CrvApproxUtil::CheckCurve(made, check_irregular))
        return Ko_CrvApproxUtil::CheckCurve(made, check_self_intersecting);
    return !isCornered(*splineOf(made)->get_cur()) || !check_bs3_curve_self_intersections(splineOf(made));
}

// Beyond its edge a curve may do as it likes. Null: all of it is used.
std::unique_ptr<curve> usedPart(bs3_curve_def const* whole, Gk_Domain const& used) {
    QEBinterval const range = bs3_curve_range(whole), part(used.low(), used.high());
    std::unique_ptr<bs3_curve_def> cut(range >> part ? bs3_curve_subset(whole, part, QEBresabs) : nullptr);
    return cut ? curveOver(std::move(cut)) : nullptr;
}

// Poles as the kernel's functions take them.
struct KernelPoles {
    template <class Poles, class Place>
    KernelPoles(Poles const& poles, Place const& place) {
        points.reserve(poles.size());
        weights.reserve(poles.size());
        for (auto const& pole : poles) {
            points.push_back(place(pole.GetCoords()));
            weights.push_back(pole.GetWeight());
        }
    }
    std::vector<QEBposition> points;
    std::vector<double> weights;
};

} // namespace

std::unique_ptr<curve> makeLine(QEBposition const& root, QEBvector const& direction, Gk_LinMap const& map,
                                VORNMorph3D const& morph) {
    QEBvector const speed = map.scale * direction;
    QEBunit_vector const along = normalise(speed);
    // Its own length counts: one that is off in the last digit would change a line a little on each way out and back.
    double const rate = speed.len() / along.len();
    return moved(std::make_unique<straight>(root + map.shift * direction, along, rate), morph);
}

std::unique_ptr<curve> makeEllipse(QEBposition const& centre, QEBvector const& normal, QEBvector const& major,
                                   double ratio, VORNMorph3D const& morph) {
    if (Gk_Func::equal(ratio, 1.0, Gk_Def::FuzzPos)) ratio = 1.0; // the kernel knows a circle by this very number
    return moved(std::make_unique<ellipse>(centre, normalise(normal), major, ratio), morph);
}

std::unique_ptr<bs3_curve_def> makeSpline(VORNBSplineDef3D& definition, Gk_LinMap const& map, VORNMorph3D const& morph,
                                          bool skipG1Check) {
    if (definition.controlPoints().size() < 2) return nullptr;
    if (definition.degree() >= 2 && !skipG1Check && optionValue(Ko_OptionDoc::CheckAndFixG13dCrv))
        smoothKinks(definition, QEBtransf(Ko_Morph(morph)).factor());
    definition.apply(map);

    std::unique_ptr<bs3_curve_def> shape;
    error_trap(
        [&] {
            KernelPoles const poles(definition.controlPoints(), [&](VORNPoint3D const& point) {
                return Ko_Pt3(VORNPoint3D(point).Transform(morph, false));
            });
            std::vector<double> const knots = definition.knots().knotList(!definition.isPeriodic());
            bool const rational = definition.isRational();
            shape.reset(bs3_curve_from_ctrlpts(
                definition.degree(), rational, definition.isPeriodic(), isSmoothAllRound(definition),
                static_cast<int>(poles.points.size()), poles.points.data(), rational ? poles.weights.data() : nullptr,
                QEBresabs, static_cast<int>(knots.size()), knots.data(), knotTolerance()));
        },
        trap_end::raise_again);
    return shape;
}

void makeSplineCurve(std::unique_ptr<bs3_curve_def> shape, Gk_Domain const& used, std::unique_ptr<curve>& made,
                     bs3_curve_def*& spline) {
    bs3_curve_def* const under = shape.get();
    made.reset();
    api_block([&] { made = curveOver(std::move(shape)); }, block_kind::logged);
    spline = made ? under : nullptr;
    if (!made || !optionValue(Ko_OptionDoc::FixCrvSelfIntxn) || !runsBackThroughItself(made.get())) return;

    std::unique_ptr<curve> part = usedPart(under, used);
    if (part && !runsBackThroughItself(part.get())) return;
    if (!part) part.reset(made->copy_curve());
    part->unshare();
    double const length = bs3_curve_length(splineOf(part.get()));
    bs3_curve_def* rebuilt = splineOf(part.get());
    if (!Ko_CrvApproxUtil::replaceCurve(rebuilt, part, 20) && !Ko_CrvApproxUtil::replaceCurve(rebuilt, part, 10))
        return;
    if (bs3_curve_length(rebuilt) < 0.5 * length) return; // the longer part is never the loop
    made = std::move(part);
    spline = rebuilt;
}

std::unique_ptr<bs2_curve_def> makePlaneSpline(VORNBSplineDef2D const& definition, bool rational) {
    KernelPoles const poles(definition.controlPoints(), [](VORNPoint2D const& uv) { return Ko_Pt2(uv); });
    std::vector<double> const knots = definition.knots().knotList();
    return std::unique_ptr<bs2_curve_def>(bs2_curve_from_ctrlpts(
        definition.degree(), rational, 0, definition.isPeriodic(), static_cast<int>(poles.points.size()),
        poles.points.data(), rational ? poles.weights.data() : nullptr, QEBresabs, static_cast<int>(knots.size()),
        knots.data(), QEBresnor));
}

std::unique_ptr<bs2_curve_def> planeSplineOf(pcurve const& trace) {
    std::unique_ptr<bs2_curve_def> made(bs2_curve_copy(trace.cur()));
    bs2_curve_par_trans(made.get(), QEBpar_transf(trace.offset()));
    if (trace.reversed()) bs2_curve_reverse(made.get());
    return made;
}

// The constructor takes the B-spline over. `new` allocates before it lets go of it; make_unique would do so afterwards,
// and lose it when that fails.
std::unique_ptr<intcurve> curveOver(std::unique_ptr<bs3_curve_def> shape) {
    return std::unique_ptr<intcurve>(new intcurve(shape.release(), QEBresabs));
}

bs3_curve_def* splineOf(curve const* made) {
    return is_intcurve(made) ? static_cast<intcurve const*>(made)->cur() : nullptr;
}

bool hasCoincidentPoles(bs3_curve_def* shape, curve const* over) {
    if (!is_intcurve(over)) return false;
    std::unique_ptr<check_status_list> const asked(check_status_list::add_error(check_coincident_ctrlpts));
    std::unique_ptr<check_status_list> const found(
        bs3_curve_check(shape, static_cast<intcurve const&>(*over), asked.get()));
    return found && found->status() == check_coincident_ctrlpts;
}

VORNBSplineDef3D spreadPoles(VORNBSplineDef3D const& definition, VORNMorph3D const& morph) {
    // The kernel's limit holds in its own lengths, the definition is in the source's.
    double const lengthFactor = QEBtransf(Ko_Morph(morph)).factor();
    double const tolerance = 2.7 * (QEBresabs / definition.degree()) / lengthFactor;
    return Gk_SplineUtil::correctCrvCoincidentVertices(definition, tolerance);
}

void closePolygon(VORNBSplineDef3D& definition) {
    definition.controlPoints().back() = definition.controlPoints().front();
}
