/*
 * Checks that surfaces made by spinning or sweeping a profile are recognised as simple kernel
 * surfaces, and that the answer tells when they aren't. A simplifier takes an axis or path, a
 * profile, the id and source of the original surface, and a transform. Simplify has to run before
 * GetSurface, which hands the surface over to the caller, or null if there is none. The spun cases
 * describe each profile twice, as numbers for a scripted source and as a kernel curve already
 * moved by the transform, and compare the result with the source's own points and normals.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <string>

#include "for_siblings/VORNTolmSpunSimplifier.h"
#include "for_siblings/VORNTolmSweepSimplifier.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/geometry_import/imported.h"
#include "tests/support/default_options.h"
#include "tests/support/near_points.h"
#include "tests/support/scripted_source.h"

namespace {

using Surface = std::unique_ptr<surface>;
class SimplifiersTest : public DefaultOptionsTest {};

straight const upwards({0, 0, 0}, {0, 0, 1});

// A source in which a profile turns about the z axis.
struct SpunSource {
    ScriptedSource source;
    VORNIdentifier id;
    // u runs along the profile from low to high, and v is the turn about the axis, from 0 to twice
    // the given angle.
    SpunSource(VORN3DCurveType type, std::vector<double> profile, double low, double high, double angle = 1.0) {
        id = source.surface(VORNSurfaceSpun, {0, 0, 0, 0, 0, 1, 0, 0, 0}, {source.curve(type, std::move(profile))});
        VORNScriptedGeometry& shape = source.geometry(id);
        shape.uRange[0] = low, shape.uRange[1] = high;
        shape.vRange[0] = 0, shape.vRange[1] = 2 * angle;
    }
};

// Takes a temporary, so that tests can write the arguments in braces. The surface passes into the
// caller's pointer, which ends up empty after a refusal.
int simplified(VORNTolmSpunSimplifier&& simplifier, Surface& made) {
    int const answer = simplifier.Simplify();
    made.reset(simplifier.GetSurface());
    return answer;
}

TEST_F(SimplifiersTest, SpunLinesAndCirclesBecomeTheirSurfaces) {
    // Makes (h, 0, h) a unit vector, halfway between the axis and the direction square to it.
    double const h = std::sqrt(0.5);
    struct {
        char const* name;
        VORN3DCurveType type;
        // For a line a point and a direction; for a circle the radius, for an ellipse both radii,
        // followed by centre, major direction and normal.
        std::vector<double> numbers;
        double low, high;
        // 0 if a surface is made; among these cases a refused line gives 1 and a refused circle or
        // ellipse 4.
        int answer;
        int kind;         // of the kernel's surface
        // Negative for the inner part of a tube that reaches across the axis. With radius 4 and
        // the centre 2 away, the profile stands at 2 + 4 = 6 for u = 0, but near 2 - 4 = -2,
        // beyond the axis, for u about 3.1.
        double major = 0; // of a torus
    } const cases[] = {
        {"parallel line", VORN3DCurveLine, {3, 0, 0, 0, 0, 1}, 0, 5, 0, 2},
        {"parallel line downwards", VORN3DCurveLine, {3, 0, 0, 0, 0, -1}, 0, 5, 0, 2},
        {"slanting line", VORN3DCurveLine, {3, 0, 0, h, 0, h}, 0, 5, 0, 2},
        {"line to the apex", VORN3DCurveLine, {3, 0, 9, -h, 0, -h}, 0, 4, 0, 2},
        {"line whose root lies on the axis", VORN3DCurveLine, {0, 0, 2, h, 0, h}, 1, 4, 0, 2},
        {"skew line", VORN3DCurveLine, {3, 0, 0, 0, h, h}, 0, 5, 1, 0},
        {"line on the axis", VORN3DCurveLine, {0, 0, 2, 0, 0, 1}, 0, 5, 1, 0},
        {"line square to the axis", VORN3DCurveLine, {3, 0, 0, 1, 0, 0}, 0, 5, 0, 2},
        {"circle beside the axis", VORN3DCurveCircle, {1, 4, 0, 2, 1, 0, 0, 0, 1, 0}, 0, 2, 0, 4, 4},
        {"circle about the axis' point", VORN3DCurveCircle, {2, 0, 0, 2, 1, 0, 0, 0, 1, 0}, 0, 1, 0, 3},
        {"outer part of a wide tube", VORN3DCurveCircle, {4, 2, 0, 2, 1, 0, 0, 0, 1, 0}, -1, 1, 0, 4, 2},
        {"inner part of a wide tube", VORN3DCurveCircle, {4, 2, 0, 2, 1, 0, 0, 0, 1, 0}, 3, 3.2, 0, 4, -2},
        {"flat circle round the axis", VORN3DCurveCircle, {1, 4, 0, 2, 1, 0, 0, 0, 0, 1}, 0, 2, 4, 0},
        {"flat circle about the axis", VORN3DCurveCircle, {1, 0, 0, 2, 1, 0, 0, 0, 0, 1}, 0, 2, 4, 0},
        {"circle off the plane", VORN3DCurveCircle, {1, 4, 1, 2, 1, 0, 0, 0, 1, 0}, 0, 2, 4, 0},
        {"ellipse", VORN3DCurveEllipse, {2, 1, 4, 0, 2, 1, 0, 0, 0, 1, 0}, 0, 2, 4, 0},
    };
    for (auto const& row : cases)
        for (bool const mirrored : {false, true}) {
            SCOPED_TRACE(row.name + std::string(mirrored ? ", mirrored" : ""));
            SpunSource spun(row.type, row.numbers, row.low, row.high);
            // The transform doubles all lengths. The mirrored rounds would show normals that come
            // out on the wrong side.
            VORNMorph3D const morph = slantingMorph(2.0, mirrored);
            auto const put = [&](int first, bool isVector) {
                return Ko_Pt3(
                    moved({row.numbers[first], row.numbers[first + 1], row.numbers[first + 2]}, morph, isVector));
            };
            std::unique_ptr<curve> profile;
            if (row.type == VORN3DCurveLine) {
                profile = std::make_unique<straight>(QEBposition(put(0, false)), QEBunit_vector(put(3, true)));
            } else {
                // The count of radii shifts all that follows: the centre starts at 1 or 2, the
                // major direction at 4 or 5, the normal at 7 or 8. The last radius over the first
                // gives the ratio, 1 for a circle and 1 / 2 for the ellipse.
                int const radii = row.type == VORN3DCurveCircle ? 1 : 2;
                profile = std::make_unique<ellipse>(
                    QEBposition(put(radii, false)), QEBunit_vector(put(radii + 6, true)),
                    row.numbers[0] * QEBvector(put(radii + 3, true)), row.numbers[radii - 1] / row.numbers[0]);
            }
            straight const axis(Ko_Pt3(moved({0, 0, 0}, morph)), QEBunit_vector(Ko_Pt3(moved({0, 0, 1}, morph, true))));

            Surface made;
            ASSERT_EQ(simplified({&axis, profile.get(), spun.id, &spun.source, morph}, made), row.answer);
            if (row.answer != 0) {
                EXPECT_FALSE(made);
                continue;
            }
            ASSERT_EQ(made->type(), row.kind);
            if (auto const* const ring = dynamic_cast<torus const*>(made.get())) {
                EXPECT_NEAR(ring->major_radius, 2 * row.major, 1e-9);
            }
            // The source knows nothing of the transform, so its points and normals are moved
            // before they are compared.
            auto const want = GeometryReader(spun.source).surface(spun.id);
            for (double const s : {0.1, 0.5, 0.9})
                for (double const v : {0.0, 2.0, 5.0}) {
                    // u stays within the profile's range, which decides between the outer and
                    // inner part of a tube. v = 5 lies beyond the source's range of 2, as the made
                    // surface isn't cut off there.
                    double const u = std::lerp(row.low, row.high, s);
                    QEBposition const at = Ko_Pt3(moved(want.point(u, v), morph));
                    EXPECT_TRUE(made->test_point_tol(at, 1e-8)) << u << ", " << v;
                    // Moving a vector also scales it, so it is brought back to length 1; the dot
                    // product then tells the angle, and a surface turned inside out gives -1.
                    QEBvector const out = Ko_Pt3(moved(want.normal(u, v), morph, true).Normalize());
                    EXPECT_GT(dot(made->unit_normal(at), out), 0.999) << u << ", " << v;
                }
        }
}

// What the source makes of its profile may be something else.
TEST_F(SimplifiersTest, ABallThatMissesTheSourcesOwnPointIsNone) {
    SpunSource spun(VORN3DCurveCircle, {2, 0, 0, 2, 1, 0, 0, 0, 1, 0}, 0, 1);
    // The ball has radius 2 about (0, 0, 2), so a point with x = 5 misses it by at least 3,
    // whatever y and z are.
    spun.source.geometry(spun.id).evaluate = [](double, double, double* point, double*) { point[0] = 5; };
    ellipse const circle({0, 0, 2}, {0, 1, 0}, {2, 0, 0}, 1);
    Surface made;
    EXPECT_EQ(simplified({&upwards, &circle, spun.id, &spun.source, {}}, made), 4);
}

TEST_F(SimplifiersTest, APointWithoutNumbersTellsNothing) {
    SpunSource spun(VORN3DCurveLine, {3, 0, 0, 0.6, 0, 0.8}, 0, 5);
    // Unlike a point that lies elsewhere, one that is not a number can't speak against the
    // surface, so axis and profile decide.
    spun.source.geometry(spun.id).evaluate = [](double, double, double* point, double*) { point[0] = std::nan(""); };
    straight const slanting({3, 0, 0}, {0.6, 0, 0.8});
    Surface made;
    ASSERT_EQ(simplified({&upwards, &slanting, spun.id, &spun.source, {}}, made), 0);
    EXPECT_TRUE(made->test_point_tol(slanting.eval_position(2), 1e-9));
}

TEST_F(SimplifiersTest, MissingPartsAreNoCase) {
    straight const beside({3, 0, 0}, {0, 0, 1});
    Surface made;
    EXPECT_EQ(simplified({&upwards, nullptr, {}, nullptr, {}}, made), 4);
    EXPECT_EQ(simplified({nullptr, &beside, {}, nullptr, {}}, made), 4);
    // The source may be missing, since axis and profile suffice for the cylinder; without either
    // of those the answer is 4.
    EXPECT_EQ(simplified({&upwards, &beside, {}, nullptr, {}}, made), 0);
    ASSERT_TRUE(is_cylinder(made.get()));
    EXPECT_NEAR(static_cast<cone&>(*made).base.major.len(), 3, 1e-12);
    for (auto const& [path, profile] : {std::pair<curve const*, curve const*>{&upwards, nullptr},
                                        {nullptr, &beside},
                                        {&upwards, &beside}}) { // moved along itself
        // A sweep answers 2 where it finds no case. A line pushed along its own direction covers
        // no area.
        VORNTolmSweepSimplifier sweep(path, profile, {}, nullptr, {});
        EXPECT_EQ(sweep.Simplify(), 2);
        EXPECT_EQ(sweep.GetSurface(), nullptr);
    }
}

TEST_F(SimplifiersTest, SweptLinesAndEllipsesBecomePlanesAndCylinders) {
    // Only the direction of a path counts, not its place: the sheet below lies at z = 5 like its
    // profile, not at 7.
    straight const along({0, 0, 5}, {1, 0, 0}), across({7, 7, 7}, {0, 1, 0}), downwards({7, 7, 7}, {0, 0, -1});
    // The normal of the first ellipse lies along the path. The second leans by 0.1, which is
    // enough for a refusal.
    ellipse const flat({1, 1, 0}, {0, 0, 1}, {2, 0, 0}, 0.5), tilted({1, 1, 0}, {0, 0.1, 1}, {2, 0, 0}, 0.5);
    Ko_OptionDoc::EnableDebugPrintfs->SetValue(true);
    // Collects the printed lines compared at the end, so it has to exist before the first
    // Simplify.
    kernel_test_plan const plan;

    VORNTolmSweepSimplifier sheet(&across, &along, {}, nullptr, {});
    ASSERT_EQ(sheet.Simplify(), 0);
    Surface const made(sheet.GetSurface());
    ASSERT_TRUE(is_plane(made.get()));
    EXPECT_TRUE(made->test_point_tol({3, 8, 5}, 1e-12));
    EXPECT_TRUE(same_vector(static_cast<plane&>(*made).normal, {0, 0, 1}, 1e-12));

    for (straight const* path : {&upwards, &downwards}) {
        VORNTolmSweepSimplifier pipe(path, &flat, {}, nullptr, {});
        ASSERT_EQ(pipe.Simplify(), 0);
        Surface const wall(pipe.GetSurface());
        ASSERT_TRUE(is_cylinder(wall.get()));
        // The ends of the two half axes: 1 + 2 = 3 in x, and 1 + 2 * 0.5 = 2 in y. The wall goes
        // on in both directions of z.
        EXPECT_TRUE(wall->test_point_tol({3, 1, 9}, 1e-9) && wall->test_point_tol({1, 2, -9}, 1e-9));
        // Turning the path round turns the wall inside out.
        EXPECT_EQ(wall->unit_normal(QEBposition(3, 1, 9)).x, path == &upwards ? 1 : -1);
    }
    VORNTolmSweepSimplifier slanting(&upwards, &tilted, {}, nullptr, {});
    EXPECT_EQ(slanting.Simplify(), 2);
    // One line for each surface made, and none for the refusal.
    EXPECT_EQ(plan.printed(),
              "Sweep simplified as Plane\nSweep simplified as Cylinder\nSweep simplified as Cylinder\n");
}

} // namespace
