/*
 * Wraps a framework surface as a kernel law and checks its values, its derivatives and how often
 * it evaluates. The point law and the laws derived from it share a record of the last evaluation,
 * with the point and its first derivatives. A counting surface underneath shows when that record
 * answers and when it must not, as after an exception. Finally the kernel builds a spline on the
 * law.
 */
#include <gtest/gtest.h>

#include <memory>
#include <stdexcept>

#include "for_siblings/ko_gksurfacelaw.h"
#include "foundation/conversions.h"
#include "model/ko_surface.h"
#include "model/ko_surfacetag.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/geometry/procedural.h"
#include "tests/support/near_points.h"
#include "tests/support/sample_bodies.h"

namespace {

// A law is given back through remove(), so the pointer must not delete it.
struct Release {
    void operator()(law* owned) const { owned->remove(); }
};
using Law = std::unique_ptr<law, Release>;

// The surface of the wavy patch, as the framework sees it.
struct CountingSurface : Ko_BaseSurface {
    explicit CountingSurface(SURFACE* shape) : Ko_BaseSurface(Ko_SurfaceTag::of(shape), {}) {}
    VORNPoint3D eval(VORNPoint2D const& uv, Gk_Flat3* flat) const override {
        // Counted from 1, and the failing call counts too. With failing at 0 it never throws, as
        // the count is at least 1 here.
        if (++evaluations == failing) throw std::runtime_error("no answer");
        return Ko_BaseSurface::eval(uv, flat);
    }
    mutable int evaluations = 0;
    int failing = 0;
};

// The order of the members matters: each is built from those before it. The raw pointer is valid
// as long as the handle below holds the surface.
struct SurfaceLawTest : testing::Test {
    surface const& shape = *first_face(make_patch())->geometry()->equation();
    CountingSurface* const counting = new CountingSurface(make_surface(shape));
    Gk_BaseSurface3Handle const base{counting};
    Law const points{new Ko_GkSurfaceLaw(Gk_Surface3::Create(base, true, {}))};
    Law const alongU{points->deriv(0)};

    static VORNPoint3D at(Law const& asked, double u, double v) {
        double const x[] = {u, v};
        double y[3] = {};
        asked->evaluate(x, y);
        return {y[0], y[1], y[2]};
    }
    QEBvector slope(double u, double v) const {
        QEBposition point;
        QEBvector first[2];
        shape.eval({u, v}, point, first);
        return first[0];
    }
};

TEST_F(SurfaceLawTest, APointAndItsDerivativesCostOneEvaluation) {
    expectNear(at(points, 3, 7), Ko_Pt3(shape.eval_position({3, 7})));
    expectNear(at(points, 3, 7), Ko_Pt3(shape.eval_position({3, 7})));
    expectNear(at(alongU, 3, 7), Ko_Pt3(slope(3, 7)));
    EXPECT_EQ(counting->evaluations, 1);

    Law const twice(alongU->deriv(0)); // more than the record holds
    at(twice, 3, 7);
    EXPECT_EQ(counting->evaluations, 2);
    // The second derivative left the record intact, so the point still comes without an
    // evaluation.
    expectNear(at(points, 3, 7), Ko_Pt3(shape.eval_position({3, 7})));
    EXPECT_EQ(counting->evaluations, 2);
    // There are two parameters, 0 and 1, so a third has no derivative.
    EXPECT_EQ(points->deriv(2), nullptr);
}

TEST_F(SurfaceLawTest, OnlyAFilledRecordAnswers) {
    // A record that starts out as zeros would match 0, 0 without having been filled.
    expectNear(at(alongU, 0, 0), Ko_Pt3(slope(0, 0))); // before its parent was asked for anything
    counting->failing = 2;
    EXPECT_THROW(at(points, 3, 7), std::runtime_error);
    // Evaluation 1 was for this very point, but the failure of evaluation 2 voids the record, so
    // it takes a third.
    expectNear(at(points, 0, 0), Ko_Pt3(shape.eval_position({0, 0})));
    EXPECT_EQ(counting->evaluations, 3);
    counting->failing = 4;
    EXPECT_THROW(at(points, 3, 7), std::runtime_error);
    // The failed call was for the same parameters and must not pass for an answer.
    expectNear(at(points, 3, 7), Ko_Pt3(shape.eval_position({3, 7})));
}

TEST_F(SurfaceLawTest, TheKernelBuildsASurfaceOnIt) {
    QEBpar_box const range = shape.param_range();
    spline const made(new law_spl_sur(points.get(), range.u_range(), range.v_range(), 1e-3));
    for (double const u : {0.5, 4.0, 9.0}) {
        expectNear(Ko_Pt3(made.eval_position({u, 6})), Ko_Pt3(shape.eval_position({u, 6})));
        // The normal comes from the derivatives, so this tests those as the kernel uses them.
        expectNear(Ko_Vec3(made.unit_normal({u, 6})), Ko_Vec3(shape.unit_normal({u, 6})));
    }
}

} // namespace
