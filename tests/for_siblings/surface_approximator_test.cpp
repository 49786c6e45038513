/*
 * Replaces the surface of a face by a spline and checks that the face keeps its shape, its outside
 * and its soundness. The wish gives a tolerance and a form, and the handle receives a record of
 * what was made. The sample bodies cover the ordinary course; the other tests cover a failure
 * halfway, a surface shared by two faces, and faces for which nothing can be made. In those last
 * cases the result is null and the record stays empty.
 */
#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "for_siblings/surface_approximator.h"
#include "platform/framework/geometry/approximation.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/modelling/checking.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/support/sample_bodies.h"

namespace {

// The face must have a surface. Ask again after an approximation, since the face then has another
// one.
surface const& surfaceOf(FACE const* face) { return *face->geometry()->equation(); }

// The new surface lies on the old one, wherever its parameters lead, and has the same outside.
void expectSameSurface(surface const& now, surface const& old, double tolerance) {
    QEBpar_box const range = now.param_range();
    for (int i = 0; i < 49; ++i) {
        // The centres of a 7 by 7 grid, with the row from i / 7 in whole numbers and the column
        // from i % 7. For i = 16 both are 2, so the point lies at 2.5 / 7 = 0.357 of each range.
        // The ends, with their seams and poles, are never hit.
        QEBpar_pos const uv(range.u_range().interpolate((i / 7 + 0.5) / 7),
                            range.v_range().interpolate((i % 7 + 0.5) / 7));
        QEBposition const point = now.eval_position(uv);
        QEBposition foot;
        QEBunit_vector normal;
        // Compared by the nearest point, as the two surfaces may have different parameters.
        old.point_perp(point, foot, normal);
        EXPECT_LE(point.distance_to_point(foot), tolerance) << uv.u << ' ' << uv.v;
        EXPECT_GT(dot(now.unit_normal(uv), normal), 0.99) << uv.u << ' ' << uv.v;
    }
}

int problemsOf(ENTITY* entity) {
    ENTITY_LIST problems;
    api_check_entity(entity, problems);
    return problems.count();
}

TEST(SurfaceApproximatorTest, AnyFaceGetsASplineThatIsTheSameSurface) {
    for (sample_body const& sample : sample_bodies())
        for (auto const form : {Gk_ApproxInfo::AnyForm, Gk_ApproxInfo::NonRational}) {
            BODY* const body = sample.make();
            ENTITY_LIST faces;
            api_get_faces(body, faces);
            int i = 0;
            for (ENTITY* const entity : faces) {
                SCOPED_TRACE(sample.name + std::string(form ? ", non-rational" : "") + ", face " + std::to_string(i++));
                auto* const face = static_cast<FACE*>(entity);
                // A copy, since the face's own surface is about to be replaced.
                std::unique_ptr<surface> const old(surfaceOf(face).copy_surf());
                Gk_ApproxInfo const wish{1e-3, form};
                Gk_SurfApproxInfoHandle made;
                EXPECT_EQ(Ko_SurfaceApproximator(face, &wish).bspline({}, &made), face);
                ASSERT_TRUE(is_spline(&surfaceOf(face)));
                // A tenth more than the 1e-3 that was asked for.
                expectSameSurface(surfaceOf(face), *old, 1.1e-3);
                // The record and the lack of weights are required just for the non-rational form.
                if (!form) continue;
                ASSERT_TRUE(made.IsValid());
                bs3_surf_def const* const net = static_cast<spline const&>(surfaceOf(face)).sur();
                EXPECT_FALSE(bs3_surface_rational_u(net) || bs3_surface_rational_v(net));
            }
            // Compared with a fresh sample instead of zero, so that problems a sample brings along
            // don't count.
            EXPECT_EQ(problemsOf(body), problemsOf(sample.make())) << sample.name;
        }
}

TEST(SurfaceApproximatorTest, TheRecordTellsWhatWasMade) {
    FACE* const face = first_face(make_swept());
    // The spans asked for are 1 to 2 in u and 3 to 4 in v. The record keeps them apart from what
    // was made, which reaches 5 in v.
    Gk_Span const asked({Gk_Domain::Bounded, 1, 2, 1e-9}, {Gk_Domain::Bounded, 3, 4, 1e-9});
    Gk_ApproxInfo const wish{1e-3, Gk_ApproxInfo::AnyForm};
    Gk_SurfApproxInfoHandle made;
    ASSERT_EQ(Ko_SurfaceApproximator(face, &wish).bspline(asked, &made), face);
    EXPECT_EQ(made->form(), Gk_ApproxInfo::NonRational);
    EXPECT_EQ(made->askedSpan().v().high(), 4.0);
    EXPECT_NEAR(made->madeSpan().v().high(), 5.0, 1e-6);
}

TEST(SurfaceApproximatorTest, AFaceThatCannotTakeItsNewSurfaceKeepsTheOldOne) {
    for (auto const form : {Gk_ApproxInfo::AnyForm, Gk_ApproxInfo::NonRational}) {
        BODY* const body = make_swept();
        FACE* const face = first_face(body);
        SURFACE* const old = face->geometry();
        Gk_ApproxInfo const wish{1e-3, form};
        Gk_SurfApproxInfoHandle made;
        kernel_test_plan plan;
        // Fails the step that gives the edges their parameter curves, so the approximator must put
        // back the old surface, the same entity and not a copy.
        plan.fail("sg_add_pcurves_to_entity", 1, 0, failure::raised);
        EXPECT_EQ(Ko_SurfaceApproximator(face, &wish).bspline({}, &made), nullptr);
        EXPECT_FALSE(made.IsValid());
        EXPECT_EQ(face->geometry(), old);
        EXPECT_EQ(problemsOf(body), 0);
    }
}

TEST(SurfaceApproximatorTest, OtherFacesKeepTheWholeOfASharedSurface) {
    FACE* const face = first_face(make_cube());
    SURFACE* const shared = face->geometry();
    // Has no loop; it is there to hold the same surface entity as the cube's face.
    FACE* const other = new FACE(nullptr, nullptr, shared, 0);
    Ko_SurfaceApproximator(face, nullptr).bspline({}, nullptr);
    EXPECT_EQ(other->geometry(), shared);
    // Cutting the surface down to the first face would also take it from the other, so that must
    // happen on a copy.
    EXPECT_FALSE(shared->equation()->subsetted());
}

TEST(SurfaceApproximatorTest, NothingComesOfAFaceWithoutASurfaceOrAnEnd) {
    Gk_ApproxInfo const wish{1e-3, Gk_ApproxInfo::NonRational};
    Gk_SurfApproxInfoHandle made;
    // A plane without a loop has no bounds from which a spline could take its range.
    FACE* const endless = new FACE(nullptr, nullptr, make_surface(plane()), 0);
    for (FACE* const face : {static_cast<FACE*>(nullptr), new FACE, endless}) {
        EXPECT_EQ(Ko_SurfaceApproximator(face, nullptr).bspline({}, &made), nullptr);
        EXPECT_EQ(Ko_SurfaceApproximator(face, &wish).bspline({}, &made), nullptr);
    }
    // The non-rational form needs a wish, even for a face that is otherwise fit.
    EXPECT_EQ(Ko_SurfaceApproximator(first_face(make_cube()), nullptr).bsplineNonrational({}, &made), nullptr);
    EXPECT_FALSE(made.IsValid());
}

} // namespace
