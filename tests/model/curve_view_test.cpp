/*
 * Checks that the framework sees the kernel's curves at the same points and parameters as the
 * kernel does. A kernel shape goes through make_curve into a Ko_CurveTag, may be reversed by
 * negate and moved by apply, and is then read as an exported definition, by evaluation, as a
 * spline and by its box. Expected points come from the kernel shape itself or are worked out by
 * hand. SplineAsRational is a global option, so its value at the time of a spline call matters.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <numbers>
#include <string>
#include <vector>

#include "foundation/conversions.h"
#include "model/ko_curve.h"
#include "model/ko_curvetag.h"
#include "model/ko_edgetag.h"
#include "model/ko_vertextag.h"
#include "model/walks.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/tolerance.h"
#include "platform/framework/documents/gk_geometry_exporter.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/runtime/numbers.h"
#include "tests/support/default_options.h"
#include "tests/support/geometry_reader.h"
#include "tests/support/near_points.h"
#include "tests/support/sample_bodies.h"

namespace {

constexpr double pi = std::numbers::pi;

// The range is in the parameters of the shape as made; a reversed variant negates it. type is what
// typeId() has to answer before the morph is applied.
struct CurveCase {
    char const* name;
    std::shared_ptr<curve const> shape;
    QEBinterval range;
    int type;
};

std::shared_ptr<curve const> splineCurve(bool rational, int form) {
    // The closed forms need the last pole on the first, hence the change from -1 to 0 in x.
    QEBposition const points[] = {{0, 0, 0}, {4, 0, 1}, {5, 3, 2}, {2, 6, 0}, {form == bs_open ? -1.0 : 0.0, 0, 0}};
    // Nine knots for five poles of degree 3 (5 + 3 + 1); four equal ones at each end clamp the
    // curve to the domain 1 to 3.
    double const weights[] = {1, 2, 0.5, 3, 1}, knots[] = {1, 1, 1, 1, 2, 3, 3, 3, 3};
    return std::make_shared<intcurve>(bs3_curve_from_ctrlpts(3, rational, form != bs_open, form == bs_periodic, 5,
                                                             points, rational ? weights : nullptr, QEBresabs, 9, knots,
                                                             QEBresnor),
                                      0.0);
}

// Round the z axis, with a hundred poles.
std::shared_ptr<curve const> longSpline(bool periodic) {
    std::vector<QEBposition> points;
    std::vector<double> knots{0, 0, 0};
    // The angle step is a 99th of a turn, so pole 99 falls on pole 0, also in height since 99 % 3
    // is 0. One set of poles can thus serve the open and the periodic curve.
    for (int i = 0; i < 100; ++i)
        points.emplace_back(9 * std::cos(2 * pi * i / 99), 9 * std::sin(2 * pi * i / 99), i % 3);
    // These 98 values and three more at each end make 104 knots, which is 100 + 3 + 1.
    for (int i = 0; i <= 97; ++i) knots.push_back(i);
    knots.insert(knots.end(), 3, 97);
    return std::make_shared<intcurve>(bs3_curve_from_ctrlpts(3, 0, periodic, periodic, 100, points.data(), nullptr,
                                                             QEBresabs, 104, knots.data(), QEBresnor),
                                      0.0);
}

// All kinds, in frames that lie along no axis.
std::vector<CurveCase> curves() {
    QEBposition const centre(1, -2, 3);
    QEBunit_vector const normal(1, 2, 2);
    // major is perpendicular to the normal, as 4 * 1 - 2 * 2 = 0, while tilted leans out of the
    // plane.
    QEBvector const major(4, -2, 0), tilted = major + 0.3 * normal;
    auto const round = [&](QEBvector const& axis, double ratio, double offset = 0.0) {
        return std::make_shared<ellipse>(centre, normal, axis, ratio, offset);
    };
    // Some ranges pass the end of a period: 5 to 8 crosses 2 pi, and 95.5 to 98.5 crosses 97, the
    // last knot of the long spline.
    return {{"line", std::make_shared<straight>(centre, normal, 2.5), {-1, 3}, VORNCurveType::Line},
            {"circle", round(major, 1.0), {0.5, 4}, VORNCurveType::Circle},
            {"circle whose angles start off its axis", round(major, 1.0, 0.7), {0.5, 4}, VORNCurveType::Circle},
            {"flat ellipse", round(major, 0.4), {5, 8}, VORNCurveType::Ellipse},
            {"ellipse with a longer second axis", round(major, 2.0), {0, 2 * pi}, VORNCurveType::Ellipse},
            {"ellipse given by a tilted axis", round(tilted, 0.4), {0, 1}, VORNCurveType::Ellipse},
            {"spline", splineCurve(false, bs_open), {1.2, 2.5}, VORNCurveType::BSpline},
            {"rational spline", splineCurve(true, bs_open), {1, 3}, VORNCurveType::BSpline},
            {"closed spline", splineCurve(false, bs_closed), {1, 3}, VORNCurveType::BSpline},
            {"short stretch of a long spline", longSpline(false), {40.5, 42}, VORNCurveType::BSpline},
            {"its end", longSpline(false), {95, 97}, VORNCurveType::BSpline},
            {"a stretch over the seam", longSpline(true), {95.5, 98.5}, VORNCurveType::BSpline}};
}

// Takes the matrix by rows and adds a move by (5, 6, 7), so a lost translation shows in each
// variant that uses it.
VORNMorph3D morph(std::vector<std::vector<double>> const& rows, double scale) {
    VORNAffine3D linear;
    for (int i = 0; i < 3; ++i) linear.SetRow(i, rows[i].data());
    return {linear, VORNPoint3D(5, 6, 7), scale};
}

VORNIdentifier idOf(VORNCurve3DHandle const& curve) { return {curve->GetNativePointer(), "", nullptr, "", {}}; }

using CurveViewTest = DefaultOptionsTest;

// The definition, the evaluation, the splines and the box of a curve all tell of the points of the kernel's.
TEST_F(CurveViewTest, TheFrameworkReadsTheKernelsCurveAtEqualParameters) {
    // The turn keeps lengths, since 0.6 and 0.8 squared add up to 1, and its growth comes from the
    // scale alone. The mirror flips handedness. The shear keeps neither lengths nor angles, so a
    // circle can become an ellipse.
    struct {
        char const* name;
        bool reversed;
        VORNMorph3D move;
    } const variants[] = {{"as made", false, {}},
                          {"reversed", true, {}},
                          {"turned, grown", false, morph({{0.6, -0.8, 0}, {0.8, 0.6, 0}, {0, 0, 1}}, 2.5)},
                          {"mirrored, reversed", true, morph({{1, 0, 0}, {0, -1, 0}, {0, 0, 1}}, 1)},
                          {"sheared", false, morph({{1, 0.7, 0}, {0, 1, 0.3}, {0, 0, 1.5}}, 1)}};
    VORNGkGeometryExporter exporter(nullptr);
    GeometryReader reader(exporter);
    for (CurveCase const& row : curves())
        for (auto const& variant : variants) {
            SCOPED_TRACE(std::string(row.name) + ", " + variant.name);
            // Each variant starts from a fresh curve, because negate and apply change the one it
            // works on.
            Ko_CurveTag* const view = Ko_CurveTag::of(make_curve(*row.shape));
            if (variant.reversed) view->negate();
            EXPECT_EQ(view->typeId(), row.type);
            view->apply(variant.move);
            // A range of 0.5 to 4 becomes -4 to -0.5 for the reversed curve, whose point at t is
            // the shape's point at -t.
            Gk_Domain const range = Ko_Domain(row.range), domain = variant.reversed ? -range : range;
            VORNCurve3DHandle const curve = VORNCurve3D::Create(new Ko_BaseCurve(view, domain));

            auto const defined = reader.curve(idOf(curve));
            // A sheared ellipse starts between its axes, so only a spline can tell of its parameters.
            bool const isExact = variant.name != std::string("sheared") || !is_ellipse(row.shape.get());
            auto const& base = *curve->base();
            // Asked with the option off, so even circles and rational splines come without weights
            // and are held to the looser fit tolerance below.
            VORNBSplineDef3D const plain = base.bspline(domain, 0.0, nullptr);
            EXPECT_FALSE(plain.isRational());
            Ko_OptionDoc::SplineAsRational->SetValue(true);
            VORNBSplineDef3D const exact = base.bspline(0.0, nullptr);
            // Switched back at once, since the next variant asks for its plain spline with the
            // option off.
            Ko_OptionDoc::SplineAsRational->SetValue(false);
            EXPECT_EQ(exact.isRational(), row.name == std::string("rational spline"));
            VORNBox3D box;
            EXPECT_EQ(base.GetBoundingBox(domain, box), VORN_S_OK);

            for (int i = 0; i <= 8; ++i) {
                double const t = domain.locate(i / 8.0);
                VORNPoint3D const point =
                    Ko_Pt3(row.shape->eval_position(variant.reversed ? -t : t)).Transform(variant.move, false);
                expectNear(defined(t), point, isExact ? 1e-9 : 2 * QEBresfit, "definition");
                expectNear(curve->eval(t), point, 1e-9, "evaluation");
                expectNear(evaluate(plain, t), point, 2 * QEBresfit, "spline without weights");
                expectNear(evaluate(exact, t), point, 2 * QEBresabs, "spline");
                // Points are compared, not parameters: a closed curve has the same point at both
                // ends of its range, so the parameter needn't be t.
                expectNear(curve->eval(curve->invert(point)), point, 1e-6, "foot");
                EXPECT_TRUE(box.isContained({point, point, Gk_Def::FuzzKnot}));
            }
        }
}

TEST_F(CurveViewTest, EveryEdgeOfEveryBodyLeadsFromVertexToVertex) {
    VORNGkGeometryExporter exporter(nullptr);
    GeometryReader reader(exporter);
    for (sample_body const& sample : sample_bodies()) {
        SCOPED_TRACE(sample.name);
        for (ENTITY* const entity : found(api_get_edges, sample.make())) {
            Ko_EdgeTag const& edge = *Ko_EdgeTag::of(static_cast<EDGE*>(entity));
            VORNCurve3DHandle const curve = edge.GetCurve();
            if (!curve.IsValid()) continue;
            Gk_Domain const domain = curve->getDomain();
            auto const defined = reader.curve(idOf(curve));
            // An edge that isn't forward runs against its curve, so its start vertex lies at the
            // high end of the domain.
            double const start = edge.isForward() ? domain.low() : domain.high();
            double const end = edge.isForward() ? domain.high() : domain.low();
            expectNear(defined(start), edge.getStartVertex()->getPoint(), 1e-3, "start");
            expectNear(defined(end), edge.getEndVertex()->getPoint(), 1e-3, "end");
        }
    }
}

// Thousands of edges may lie on one curve. What is short or mostly used goes out as it is.
TEST_F(CurveViewTest, AShortStretchOfALongSplineComesWithoutTheRest) {
    std::shared_ptr<curve const> const longOne = longSpline(false), shortOne = splineCurve(false, bs_open);
    // The stretch from 40.5 to 42 touches two of the 97 knot spans and must come with few poles,
    // four being the least for a cubic. The one from 30 to 45 covers 15 spans and already brings
    // the whole curve. From 42 to 40 there is nothing, and the whole curve comes as well.
    struct {
        char const* name;
        std::shared_ptr<curve const> shape;
        Gk_Domain used;
        std::size_t atLeast, atMost; // poles
    } const cases[] = {{"all of it", longOne, {}, 100, 100},
                       {"a short stretch", longOne, {40.5, 42, Gk_Def::FuzzKnot}, 4, 11},
                       {"a good part of it", longOne, {30, 45, Gk_Def::FuzzKnot}, 100, 100},
                       {"nothing", longOne, {42, 40, Gk_Def::FuzzKnot}, 100, 100},
                       {"a stretch of a short one", shortOne, {1.5, 1.6, Gk_Def::FuzzKnot}, 5, 5}};
    for (auto const& each : cases)
        for (bool const isReversed : {false, true}) {
            SCOPED_TRACE(testing::Message() << each.name << (isReversed ? ", reversed" : ""));
            Ko_CurveTag* const curve = Ko_CurveTag::of(make_curve(*each.shape));
            if (isReversed) curve->negate();
            std::size_t const poles = curve->getBSpline(isReversed ? -each.used : each.used).controlPoints().size();
            EXPECT_GE(poles, each.atLeast);
            EXPECT_LE(poles, each.atMost);
        }
}

TEST_F(CurveViewTest, AnEllipseShowsItsLongerAxisFirstAndKeepsItsSense) {
    // With ratio 2 the second axis is twice (0, 0, 1) x (1, 0, 0), that is (0, 2, 0), and becomes
    // the major one. The former major axis must then come back negated, or else the normal would
    // flip.
    ellipse const shape({0, 0, 0}, {0, 0, 1}, {1, 0, 0}, 2.0);
    VORNEllipseDef3D const definition = Ko_CurveTag::of(make_curve(shape))->getEllipse();
    expectNear(definition.majorAxis(), {0, 2, 0});
    expectNear(definition.minorAxis(), {-1, 0, 0});
    expectNear(definition.normal(), {0, 0, 1});
}

TEST_F(CurveViewTest, DerivativesFillAsManyPlacesAsThereAre) {
    Ko_CurveTag* const circle = Ko_CurveTag::of(make_curve(ellipse({0, 0, 0}, {0, 0, 1}, {2, 0, 0}, 1.0)));
    // A circle of radius 2 at angle 0: the point first, then the derivatives, each a quarter turn
    // further on. Size 0 leaves no place to fill, and the point is still returned.
    VORNPoint3D const expected[] = {{2, 0, 0}, {0, 2, 0}, {-2, 0, 0}, {0, -2, 0}, {2, 0, 0}};
    for (int size = 0; size <= 5; ++size) {
        VORNCurveDerivatives3D derivatives(size);
        expectNear(circle->eval(0.0, &derivatives), expected[0]);
        for (int order = 0; order < size; ++order) expectNear(derivatives[order], expected[order]);
    }
    VORNCurveDerivatives3D atFoot(2);
    // The foot of (0, 9, 0) lies at a quarter turn, where the first derivative points along -x.
    circle->invert({0, 9, 0}, &atFoot);
    expectNear(atFoot[1], {-2, 0, 0});
}

TEST_F(CurveViewTest, WhatACurveIsNotStaysEmpty) {
    Ko_CurveTag* const line = Ko_CurveTag::of(make_curve(straight({0, 0, 0}, {1, 0, 0}, 3.0)));
    Ko_CurveTag* const circle = Ko_CurveTag::of(make_curve(ellipse({0, 0, 0}, {0, 0, 1}, {2, 0, 0}, 1.0)));
    Ko_CurveTag* const shapeless = Ko_CurveTag::of(new CURVE);
    // A value that the refused call on the circle must leave alone.
    double scale = 7.0;
    EXPECT_FALSE(circle->GetParamScale(scale));
    EXPECT_EQ(scale, 7.0);
    EXPECT_TRUE(line->GetParamScale(scale));
    EXPECT_EQ(scale, 3.0);
    EXPECT_FALSE(line->getEllipse().isDefined());
    EXPECT_FALSE(circle->getLine().isDefined());
    EXPECT_FALSE(circle->getBSpline().isDefined());
    for (bool const isRational : {false, true}) {
        Ko_OptionDoc::SplineAsRational->SetValue(isRational);
        EXPECT_FALSE(line->bspline({}, 0.0, nullptr).isDefined()); // over no domain
    }

    EXPECT_TRUE(line->principalRange().isSame({}, 0.0));
    EXPECT_FALSE(Ko_CurveTag::of(make_curve(*splineCurve(false, bs_open)))->principalRange().isFinite());
    EXPECT_NEAR(circle->principalRange().length(), 2 * pi, 1e-12);
    // Half a turn at radius 2 has the length 2 * pi.
    EXPECT_NEAR(circle->length({0, pi, 1e-9}), 2 * pi, 1e-9);

    EXPECT_EQ(shapeless->typeId(), VORNCurveType::Other);
    Ko_CurveTag* const splineless = Ko_CurveTag::of(make_curve(intcurve()));
    EXPECT_FALSE(splineless->getBSpline({0, 1, 1e-9}).isDefined());
    // One has no shape at all, the other an intcurve made without a spline. Each question has to
    // end in an empty or zero answer, and a copy keeps the type.
    for (Ko_CurveTag const* const nothing : {shapeless, splineless}) {
        VORNCurveDerivatives3D derivatives(2);
        EXPECT_FALSE(nothing->bspline({0, 1, 1e-9}, 0.0, nullptr).isDefined());
        EXPECT_EQ(nothing->length({0, 1, 1e-9}), 0.0);
        EXPECT_EQ(nothing->invert({1, 2, 3}, &derivatives), 0.0);
        expectNear(nothing->eval(0.5, &derivatives), {});
        EXPECT_FALSE(nothing->principalRange().isFinite());
        EXPECT_EQ(nothing->copy()->typeId(), nothing->typeId());
    }
}

} // namespace
