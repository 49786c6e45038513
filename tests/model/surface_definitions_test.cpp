/*
 * Checks that each kernel surface in a table reaches an importer with the same geometry, and that
 * its view answers only for the kind it is. Small builders make the awkward surfaces, and a row's
 * make function hands out a fresh copy, which the first test changes in place, exports and
 * samples. The other tests ask the surface views directly: for kinds and definitions, for the
 * centre of a cone's base, and for how many kernel objects a definition costs. The first two tests
 * share the rows, so a new row is checked for its geometry and its kind at once.
 */
#include <gtest/gtest.h>

#include <memory>
#include <numbers>

#include "foundation/conversions.h"
#include "foundation/dynamic_array.h"
#include "model/ko_surface.h"
#include "model/ko_surfacetag.h"
#include "platform/framework/base/tolerance.h"
#include "platform/framework/documents/gk_geometry_exporter.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/support/geometry_reader.h"
#include "tests/support/near_points.h"
#include "tests/support/sample_bodies.h"

namespace {

constexpr double pi = std::numbers::pi;
// leaning has length 1, since 0.36 + 0.64 = 1, and lies along no coordinate axis, so a swapped or
// dropped component shows up in the results.
QEBunit_vector const upwards(0, 0, 1), leaning(0, 0.6, 0.8);
// The arc lies in the plane y = 1 and reaches from x = 2 to x = 6. The axis in spun() stands at x
// = 1, y = 1, so it shares that plane with the arc but does not touch it.
ellipse const arc({4, 1, 0}, QEBunit_vector(0, -1, 0), QEBvector(2, 0, 0), 0.5);
QEBinterval const half(0.0, pi), later(1.0, 4.0);

plane tilted(int vReversed) {
    plane shape({1, 2, 3}, leaning);
    // Its product with the normal is 0.6 + 0.8 = 1.4, where a direction within the plane would
    // give 0.
    shape.u_vector = QEBvector(2, 1, 1); // leans out of the plane
    shape.v_reversed = vReversed;
    return shape;
}
// The sine and cosine set the slope of the side: 0 and 1 make a cylinder, 0.6 and 0.8 change the
// radius by 0.75 for each unit along the axis, and a negative sine makes it narrow instead. With a
// radius of 0 the cone starts at its apex.
cone slope(double sine, double cosine, int uReversed = 0, double radius = 2.0, double ratio = 1.0) {
    cone shape({1, 0, 2}, leaning, QEBvector(radius, 0, 0), ratio, sine, cosine, 1.5);
    shape.u_reversed = uReversed;
    return shape;
}
sphere ball(double radius) {
    sphere shape({1, 2, 3}, radius);
    shape.pole = leaning;
    shape.origin = upwards; // not at a right angle
    return shape;
}
// The signs and sizes matter: a minor radius larger in size than the major one makes the torus
// meet its own axis, and a negative minor radius turns it inside out.
torus ring(double major, double minor) { return {{1, 2, 3}, leaning, major, minor, QEBunit_vector(1, 0, 0)}; }
spline offsetOf(surface const& base, double distance) { return spline(new off_spl_sur(base, distance)); }
spline spun() { return spline(new rot_spl_sur(arc, {1, 1, 0}, upwards, half, later)); }
spline summed(curve const& path) { return spline(new sum_spl_sur(arc, path, half, later)); }
spline swept(double twist, double scale, curve const& path = straight({4, 1, 0}, leaning)) {
    law* const laws[] = {new constant_law(twist), new constant_law(scale)};
    spline const shape(new sweep_spl_sur(arc, path, nullptr, laws[0], laws[1], half, later));
    // The sweep is built from the raw law pointers, so they may be given up only after the spline
    // exists.
    for (law* const one : laws) one->remove();
    return shape;
}
// The reference points into a newly made body. Nothing here deletes that body, so callers may keep
// using the surface.
surface const& patch() { return *first_face(make_patch())->geometry()->equation(); }

template <class Shape>
std::unique_ptr<surface> own(Shape const& shape) {
    // copy_surf gives a new object of the actual kind, so a builder's local surface can be
    // returned as a plain surface with an owner.
    return std::unique_ptr<surface>(shape.copy_surf());
}

// make is a plain function pointer, so the lambdas in the table can capture nothing and each call
// builds anew. The type and the approximated flag are separate expectations: a sum along a line
// has type 9 and is approximated all the same.
struct Row {
    char const* name;
    std::unique_ptr<surface> (*make)();
    int type;
    bool approximated;
};
Row const rows[] = {
    {"plane without a u direction",
     [] {
         return own(plane({1, 2, 3}, leaning));
     },
     1, false},
    {"plane", [] { return own(tilted(0)); }, 1, false},
    {"plane, v reversed", [] { return own(tilted(1)); }, 1, false},
    {"cylinder", [] { return own(slope(0.0, 1.0)); }, 2, false},
    {"cylinder, u reversed", [] { return own(slope(0.0, 1.0, 1)); }, 2, false},
    {"widening cone", [] { return own(slope(0.6, 0.8)); }, 3, false},
    {"widening cone, u reversed", [] { return own(slope(0.6, 0.8, 1)); }, 3, false},
    {"narrowing cone", [] { return own(slope(-0.6, 0.8)); }, 3, false},
    {"narrowing cone, u reversed", [] { return own(slope(-0.6, 0.8, 1)); }, 3, false},
    {"cone from its apex", [] { return own(slope(0.6, 0.8, 0, 0.0)); }, 3, false},
    {"cone down from its apex", [] { return own(slope(-0.6, 0.8, 0, 0.0)); }, 3, false},
    {"cylinder without a u scale",
     [] {
         cone shape = slope(0.0, 1.0);
         // Set after construction, so that the rest of the cylinder is the same as in the ordinary
         // row.
         shape.u_scale = 0.0;
         return own(shape);
     },
     2, false},
    {"elliptical cone", [] { return own(slope(0.6, 0.8, 0, 2.0, 0.5)); }, 0, true},
    {"sphere", [] { return own(ball(2.5)); }, 4, false},
    {"hollow sphere", [] { return own(ball(-2.5)); }, 4, false},
    {"torus", [] { return own(ring(5.0, 2.0)); }, 6, false},
    {"lemon", [] { return own(ring(-1.0, 3.0)); }, 6, false},
    {"hollow apple", [] { return own(ring(1.0, -3.0)); }, 6, false},
    {"spun", [] { return own(spun()); }, 7, false},
    {"spun endless line",
     [] {
         return own(spline(new rot_spl_sur(straight({5, 1, 0}, leaning), {1, 1, 0}, upwards)));
     },
     7, false},
    {"spun ray that comes up from below",
     [] {
         // Only the upper end counts here, and the 0.0 is a filler. For such a range finitePart
         // gives [-5, -2].
         QEBinterval const below(0.0, -2.0, QEBinterval::high_only);
         return own(spline(new rot_spl_sur(straight({5, 1, 0}, leaning), {1, 1, 0}, upwards, below)));
     },
     7, false},
    {"spun ray that goes up",
     [] {
         // The counterpart with only a lower end, for which finitePart gives [2, 5].
         QEBinterval const above(2.0, 0.0, QEBinterval::low_only);
         return own(spline(new rot_spl_sur(straight({5, 1, 0}, leaning), {1, 1, 0}, upwards, above)));
     },
     7, false},
    {"offset of a plane", [] { return own(offsetOf(tilted(1), -0.5)); }, 8, false},
    {"offset of a cone", [] { return own(offsetOf(slope(0.6, 0.8), 0.5)); }, 8, false},
    {"offset of a torus", [] { return own(offsetOf(ring(5.0, -2.0), 0.5)); }, 8, false},
    {"offset of a hollow sphere", [] { return own(offsetOf(ball(-2.5), 0.5)); }, 8, false},
    {"offset of a patch", [] { return own(offsetOf(patch(), 0.25)); }, 8, false},
    {"offset of a spun surface", [] { return own(offsetOf(spun(), 0.25)); }, 8, false},
    {"offset of an offset", [] { return own(offsetOf(offsetOf(patch(), 0.25), 0.25)); }, 0, true},
    {"sum along a line",
     [] {
         return own(summed(straight({0, 0, 0}, leaning, 2.0)));
     },
     9, true},
    {"sum along an arc",
     [] {
         return own(summed(ellipse({0, 0, 0}, leaning, {9, 0, 0}, 1.0)));
     },
     0, true},
    {"plain sweep", [] { return own(swept(0.0, 1.0)); }, 9, true},
    {"sweep that turns", [] { return own(swept(0.5, 1.0)); }, 0, true},
    {"plain sweep along an arc",
     [] {
         return own(swept(0.0, 1.0, ellipse({0, 0, 0}, leaning, {9, 0, 0}, 1.0)));
     },
     0, true},
    {"patch", [] { return own(patch()); }, 10, false},
};

// Sampling needs two finite ends. A finite range comes back as it is, while an open one is cut to
// a length of 3 at the end it has. Without any end the result is [-1, 2].
QEBinterval finitePart(QEBinterval const& range) {
    double const low = detail::has_low(range) ? range.low() : detail::has_high(range) ? range.high() - 3.0 : -1.0;
    return {low, range.is_finite() ? range.high() : low + 3.0};
}

// The change works on the surface it is given, which is why each pairing of row and change starts
// from a new one.
struct Change {
    char const* name;
    void (*apply)(surface&);
};
Change const changes[] = {
    {"as it is", [](surface&) {}},
    {"negated", [](surface& shape) { shape.negate(); }},
    {"turned and scaled",
     [](surface& shape) {
         shape *= rotation_transf(0.7, {1, 0, 0}, leaning);
         shape *= scale_transf(3.0, 3.0, 3.0);
     }},
    {"limited",
     [](surface& shape) {
         // Both ranges are read before either limit is set. An endless plane has [-1, 2] both
         // ways, so u is limited to [-0.4, 1.1] and v to [-0.1, 1.7].
         QEBinterval const u = finitePart(shape.param_range_u()), v = finitePart(shape.param_range_v());
         shape.limit_u({u.interpolate(0.2), u.interpolate(0.7)});
         shape.limit_v({v.interpolate(0.3), v.interpolate(0.9)});
     }},
    {"mirrored", [](surface& shape) { shape *= scale_transf(1.0, 1.0, -1.0); }},
    {"mirrored and negated",
     [](surface& shape) {
         // A mirror swaps the handedness of a surface and negate turns its normal, so this case
         // shows whether the two are kept apart.
         shape *= scale_transf(-1.0, 1.0, 1.0);
         shape.negate();
     }},
};

// The whole way to an importer: what it builds of the answers has the kernel's points and normals at the kernel's
// parameters, whichever way the surface is used.
TEST(SurfaceDefinitionsTest, WhatGoesOutIsTheKernelsSurface) {
    VORNGkGeometryExporter exporter(nullptr);
    for (Row const& row : rows)
        for (Change const& change : changes) {
            SCOPED_TRACE(testing::Message() << row.name << ", " << change.name);
            std::unique_ptr<surface> const shape = row.make();
            change.apply(*shape);
            // Taken after the change, because limits and negation can alter the parameter ranges.
            QEBpar_box const region(finitePart(shape->param_range_u()), finitePart(shape->param_range_v()));
            Gk_BaseSurface3Handle const base =
                new Ko_BaseSurface(Ko_SurfaceTag::of(make_surface(*shape)), Ko_Span(region));
            // A surface of type Other goes out as a fit and is allowed a larger error. The
            // remaining types must match to 1e-6, even those that count as approximated.
            double const tolerance = base->GetGkSurfaceType3() == Gk_SurfaceType3::Other ? 2e-3 : 1e-6;
            for (bool const sense : {true, false}) {
                Gk_Surface3Handle const used = Gk_Surface3::Create(base, sense, Gk_BiLinMap());
                GeometryReader::Surface const imported =
                    GeometryReader(exporter).surface({used->GetNativePointer(), "", nullptr, "", {}});
                // Nine points inside the region, away from its borders and not evenly spread, so
                // that a reversed or swapped parameter cannot pass by symmetry.
                for (double const s : {0.15, 0.6, 0.9})
                    for (double const t : {0.1, 0.45, 0.8}) {
                        QEBpar_pos const at{region.u_range().interpolate(s), region.v_range().interpolate(t)};
                        // The imported surface may have parameters of its own. The map leads from
                        // the kernel's parameters to those, so both sides are evaluated at the
                        // same place.
                        VORNPoint2D const st = imported.map.apply(Ko_Pt2(at));
                        VORNPoint3D const natural = imported.normal(st[0], st[1]);
                        expectNear(imported.point(st[0], st[1]), Ko_Pt3(shape->eval_position(at)), tolerance);
                        // The importer may express the same orientation with the opposite sense.
                        // If the senses differ, its natural normal must point against the
                        // kernel's, hence the sign.
                        expectNear(imported.sense == sense ? natural : -natural, Ko_Vec3(shape->unit_normal(at)),
                                   10 * tolerance, "normal");
                    }
            }
            // HasFailure looks at the whole test so far, so after a first failure each later
            // surface is tried with its first change only.
            if (HasFailure()) break; // one change says enough
        }
}

TEST(SurfaceDefinitionsTest, EachSurfaceGoesOutAsItsOwnKindOnly) {
    for (Row const& row : rows) {
        SCOPED_TRACE(row.name);
        Ko_SurfaceTag const& surface = *Ko_SurfaceTag::of(make_surface(*row.make()));
        EXPECT_EQ(surface.typeId(), row.type);
        EXPECT_EQ(surface.isApproximated(), row.approximated);
        EXPECT_EQ(surface.isAnalytic(), row.type >= 1 && row.type <= 6);
        EXPECT_EQ(surface.getPlane().isDefined(), row.type == 1);
        EXPECT_EQ(surface.getCylinder().isDefined(), row.type == 2);
        // A cylinder answers as a cone too, the one case where two definitions are available for a
        // single type.
        EXPECT_EQ(surface.getCone().isDefined(), row.type == 2 || row.type == 3);
        EXPECT_EQ(surface.getSphere().isDefined(), row.type == 4);
        EXPECT_EQ(surface.getTorus().isDefined(), row.type == 6);
        // The empty arguments are enough to learn whether a definition exists. They matter only
        // for reusing shapes, as the last test shows.
        EXPECT_EQ(surface.getSpunSurface({}).isDefined(), row.type == 7);
        EXPECT_EQ(surface.getOffsetSurface({}, {}).isDefined(), row.type == 8);
        EXPECT_EQ(surface.getSweptSurface({}).isDefined(), row.type == 9);
        EXPECT_EQ(surface.getSplineSurface().isDefined(), row.type == 10);
    }
}

TEST(SurfaceDefinitionsTest, ConesKeepTheirCentre) {
    // The centre must be the point the cone was built with, whether the side is parallel to the
    // axis, widens or narrows.
    for (cone const& shape : {slope(0.0, 1.0), slope(0.6, 0.8), slope(-0.6, 0.8)})
        expectNear(Ko_SurfaceTag::of(make_surface(shape))->getCone().base().center(), {1, 0, 2});
}

TEST(SurfaceDefinitionsTest, TheShapeBehindADefinitionIsMadeOnce) {
    kernel_test_plan plan;
    Gk_Domain const span(0.0, 1.0, Gk_Def::FuzzKnot);
    // Handles may differ while the kernel object behind them is the same, so the native pointers
    // are compared. The ASSERT leaves only this lambda, and the test goes on.
    auto const expectSame = [](auto const& first, auto const& second) {
        ASSERT_TRUE(first.IsValid());
        EXPECT_EQ(first->GetNativePointer(), second->GetNativePointer());
    };
    Ko_SurfaceTag const& turned = *Ko_SurfaceTag::of(make_surface(spun()));
    VORNCurve3DHandle const revolved = turned.getSpunSurface({}).RevolvedCurve();
    // Handing back the curve from the first call lets the second definition use it again instead
    // of making another.
    expectSame(revolved, turned.getSpunSurface(revolved).RevolvedCurve());
    Ko_SurfaceTag const& moved = *Ko_SurfaceTag::of(make_surface(swept(0.0, 1.0)));
    VORNCurve3DHandle const profile = moved.getSweptSurface({}).SweptCurve();
    expectSame(profile, moved.getSweptSurface(profile).SweptCurve());
    // One curve for the spun surface and one for the sweep, although four definitions were asked
    // for.
    EXPECT_EQ(plan.calls("make_curve"), 2);

    Ko_SurfaceTag const& offset = *Ko_SurfaceTag::of(make_surface(offsetOf(tilted(0), -0.5)));
    // The test calls make_surface itself to build its views, so only the increase from here on is
    // compared.
    int const before = plan.calls("make_surface");
    Gk_Surface3Handle const base = offset.getOffsetSurface({}, {span, span}).ReferenceSurface();
    expectSame(base, offset.getOffsetSurface(base, {span, span}).ReferenceSurface());
    EXPECT_EQ(plan.calls("make_surface"), before + 1);

    // With an empty argument there is nothing to reuse and the curve has to be made again. If that
    // fails, the whole definition is undefined rather than partly filled.
    plan.fail("make_curve");
    EXPECT_FALSE(turned.getSpunSurface({}).isDefined());
    plan.fail("make_surface");
    EXPECT_FALSE(offset.getOffsetSurface({}, {span, span}).isDefined());
}

} // namespace
