/*
 * Checks what a surface view answers about its kernel surface: points with derivatives, inversion,
 * ranges, boxes and type. The kernel's own equation, finite differences or hand-worked numbers
 * serve as the reference. Later tests change surfaces through their views, and the last one asks
 * surfaces without any shape, which have to give harmless answers. The type depends on an option
 * and on whether a fit exists, so the order of steps matters in the test about B-splines.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "foundation/conversions.h"
#include "model/ko_facetag.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/options.h"
#include "platform/framework/geometry/surfaces.h"
#include "tests/model/surface_views.h"
#include "tests/support/near_points.h"

namespace {

constexpr double pi = std::numbers::pi;
QEBunit_vector const upwards(0, 0, 1);

// A cylinder of radius 2 round the z axis. Its u is the height and its v the angle, which the
// expected boxes below rely on.
cone tube() { return {{0, 0, 0}, upwards, QEBvector(2, 0, 0), 1.0, 0.0, 1.0, 1.0}; }

TEST(SurfaceViewTest, PointsComeWithTheSurfacesOwnNormalAndLeadBackToTheirParameters) {
    cone turned = tube();
    // Reverses u alone, so the view must follow the kernel's normal instead of deriving one from
    // an assumed direction.
    turned.u_reversed = 1;
    for (Ko_SurfaceTag const* view :
         {viewOf(tube()), viewOf(turned), viewOf(sphere({1, 2, 3}, -2.0)), viewOf(make_patch()), viewOf(make_spun())}) {
        surface const& shape = *view->getDef()->equation();
        SCOPED_TRACE(shape.type());
        VORNPoint2D const uv(0.4, 0.7);
        Gk_Flat3 flat;
        VORNPoint3D const point = view->eval(uv, &flat);
        // Asking for derivatives must not change the point at all, hence the tolerance of 0.
        expectNear(point, view->eval(uv), 0.0);
        expectNear(flat.normal(), Ko_Vec3(shape.unit_normal(QEBpar_pos(Ko_Pt2(uv)))));

        Gk_Flat3 found;
        VORNPoint2D const back = view->invert(point, &found);
        EXPECT_TRUE(back.IsWithinTolerance(uv, 1e-6));
        expectNear(found.elem(0, 0), point, 1e-6);
        // elem(1, 1) is the mixed derivative. Comparing it shows that invert fills the record for
        // the parameters it found, and not just with the point.
        expectNear(found.elem(1, 1), flat.elem(1, 1), 1e-5);
    }
}

TEST(SurfaceViewTest, ARecordWithRoomGetsTheSecondDerivatives) {
    for (Ko_SurfaceTag const* view :
         {viewOf(tube()), viewOf(sphere({1, 2, 3}, -2.0)), viewOf(make_patch()), viewOf(make_spun())}) {
        SCOPED_TRACE(view->typeId());
        double const u = 0.4, v = 0.7, step = 1e-5;
        // Only flat has room for second derivatives. The four neighbours need first derivatives
        // alone, which the default size holds.
        Gk_Flat3 flat(3), low_u, high_u, low_v, high_v;
        view->eval({u, v}, &flat);
        view->eval({u - step, v}, &low_u);
        view->eval({u + step, v}, &high_u);
        view->eval({u, v - step}, &low_v);
        view->eval({u, v + step}, &high_v);
        // A central difference: the step of 1e-5 gives a factor of 50000. Its error shrinks with
        // the square of the step, far below the 1e-4 allowed.
        auto const slope = [&](VORNPoint3D const& low, VORNPoint3D const& high) { return (high - low) * (0.5 / step); };
        expectNear(flat.elem(2, 0), slope(low_u.elem(1, 0), high_u.elem(1, 0)), 1e-4);
        expectNear(flat.elem(1, 1), slope(low_u.elem(0, 1), high_u.elem(0, 1)), 1e-4);
        expectNear(flat.elem(0, 2), slope(low_v.elem(0, 1), high_v.elem(0, 1)), 1e-4);
    }
    // A record with room for the point only must be accepted too.
    Gk_Flat3 pointOnly(1);
    expectNear(viewOf(sphere({1, 2, 3}, 2.0))->eval({0, 0}, &pointOnly), pointOnly.elem(0, 0), 0.0);
}

TEST(SurfaceViewTest, PrincipalRangesArePeriodsOfTheWholeSurface) {
    cone half = tube();
    // Half of the way round, so a view that took the limits for the period would answer pi instead
    // of 2 pi.
    half.limit_v({0.0, pi});
    Ko_SurfaceTag const& view = *viewOf(half);
    EXPECT_FALSE(view.uPrincipalRange().isFinite());
    EXPECT_EQ(view.vPrincipalRange().low(), 0.0);
    EXPECT_EQ(view.vPrincipalRange().high(), 2 * pi);
    EXPECT_FALSE(view.getDef()->equation()->subsetted());
}

TEST(SurfaceViewTest, TheBoxHoldsWhatTheSpanCovers) {
    struct Row {
        char const* name;
        Gk_Span span;
        VORNPoint3D low, high;
    };
    double const u[] = {1.0, 3.0}, v[] = {0.0, pi / 2};
    Gk_Domain const height(u[0], u[1], 1e-9);
    // A quarter turn from the x axis stays within 0 to 2 in x and y. Without limits on the angle
    // the box has to reach -2 as well, while the height still runs from 1 to 3.
    for (Row const& row : {Row{"quarter", {u, v}, {0, 0, 1}, {2, 2, 3}},
                           Row{"no limits round the axis", {height, Gk_Domain()}, {-2, -2, 1}, {2, 2, 3}}}) {
        SCOPED_TRACE(row.name);
        VORNBox3D box;
        EXPECT_EQ(viewOf(tube())->GetBoundingBox(row.span, box), VORN_S_OK);
        expectNear(box.low(), row.low);
        expectNear(box.high(), row.high);
    }
}

TEST(SurfaceViewTest, TheBoxOfAConeWithoutLimitsEndsAtItsApex) {
    VORNBox3D box;
    // The radius falls from 3 by 0.75 per unit of height, so it reaches 0 at z = 4, where the box
    // must stop although the span is endless.
    EXPECT_EQ(viewOf(cone({0, 0, 0}, upwards, {3, 0, 0}, 1.0, -0.6, 0.8, 1.0))->GetBoundingBox({}, box), VORN_S_OK);
    EXPECT_NEAR(box.high()[2], 4.0, 1e-6);
}

TEST(SurfaceViewTest, OnlyExactSplinesAndCloseFitsGoOutAsBSplines) {
    Ko_SurfaceTag const &patch = *viewOf(make_patch()), &spun = *viewOf(make_spun());
    Ko_SurfaceTag const& bent = *bentView();
    EXPECT_EQ(bent.typeId(), Gk_SurfaceType3::Other);
    // Makes the kernel fit a spline to the surface. From then on the type changes to BSpline, but
    // the surface still counts as approximated, so the type must not be remembered from the first
    // question.
    static_cast<spline const*>(bent.getDef()->equation())->sur(QEBresabs);
    EXPECT_EQ(bent.typeId(), Gk_SurfaceType3::BSpline);
    EXPECT_TRUE(bent.isApproximated());

    VORNOptionKeeper const keeper(Ko_OptionDoc::ExportSplineOnly);
    Ko_OptionDoc::ExportSplineOnly->SetValue(true);
    EXPECT_EQ(patch.typeId(), Gk_SurfaceType3::BSpline);
    EXPECT_FALSE(patch.isApproximated());
    EXPECT_EQ(spun.typeId(), Gk_SurfaceType3::Other);
    EXPECT_TRUE(spun.isApproximated());
    // The fit made above still exists, but with this option on, only exact splines go out as
    // B-splines.
    EXPECT_EQ(bent.typeId(), Gk_SurfaceType3::Other);
}

TEST(SurfaceViewTest, ChangesStayWithTheirSurface) {
    Ko_SurfaceTag* const ball = viewOf(sphere({1, 0, 0}, 2.0));
    Ko_SurfaceTag* const copy = ball->copy();
    copy->apply(VORNMorph3D(VORNAffine3D(), VORNPoint3D(0, 5, 0)));
    expectNear(copy->getSphere().center(), {1, 5, 0});
    expectNear(ball->getSphere().center(), {1, 0, 0});

    // No sphere can be stretched one way only.
    ball->apply(Ko_Morph(scale_transf(1.0, 2.0, 1.0)));
    // The stretch is refused and the ball stays as it was: centre plus radius gives y = 2, where a
    // stretched one would reach 4.
    expectNear(ball->eval({0, pi / 2}), {1, 2, 0});
}

// Model files may hold such surfaces. The face on one is lost, but nothing else of its body.
TEST(SurfaceViewTest, SurfacesWithoutAShapeAnswerAllQuestions) {
    spline const offsetOfNothing(new off_spl_sur(NULL_REF, 1.0)), offsetOfAnEmptySpline(new off_spl_sur(spline(), 1.0));
    // Four ways to have no shape: no equation, a spline with nothing in it, and offsets whose base
    // is missing or empty.
    for (SURFACE* const shapeless :
         {new SURFACE, make_surface(spline()), make_surface(offsetOfNothing), make_surface(offsetOfAnEmptySpline)}) {
        Ko_SurfaceTag& view = *Ko_SurfaceTag::of(shapeless);
        SCOPED_TRACE(view.typeId());
        Gk_Flat3 flat;
        expectNear(view.eval({0.4, 0.7}, &flat), {0, 0, 0});
        EXPECT_EQ(view.invert({1, 2, 3}).Length(), 0.0);
        EXPECT_EQ(view.bspline_bs3({}), nullptr);
        EXPECT_EQ(view.getPoles().count(), 0);
        EXPECT_FALSE(view.uPrincipalRange().isFinite());
        view.apply(VORNMorph3D(VORNAffine3D(), VORNPoint3D(0, 5, 0)));
        EXPECT_EQ(view.copy()->typeId(), view.typeId());

        // A new cube for each case, because its face is given the shapeless surface for good.
        FACE* const face = first_face(make_cube());
        face->set_geometry(shapeless);
        Gk_SurfaceRecorder3 recorder;
        // Nothing is compared here. The traversal only has to come to its end.
        Ko_FaceTag::of(face)->GetSurface()->traverse(&recorder);
        EXPECT_EQ(Ko_FaceTag::of(face)->getDistance({1, 2, 3}), 0.0);
    }
    VORNBox3D box;
    // The box is the one question answered with a failure, as no box could stand for an empty
    // surface.
    EXPECT_EQ(Ko_SurfaceTag::of(new SURFACE)->GetBoundingBox({}, box), VORN_E_FAIL);
}

} // namespace
