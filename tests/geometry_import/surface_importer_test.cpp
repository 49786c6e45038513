/*
 * Feeds analytic surfaces, written as lists of numbers, from a scripted source to the surface
 * importer and checks where the kernel surfaces that come back lie. The fixture holds the source,
 * so an identifier made by a test can be given to several importers. A test calls CreateSurface
 * first and then GetSurface, whose taker owns the result. The table of kinds serves the tests of
 * places and, with one number after another spoilt, the test of hostile input.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <limits>
#include <memory>
#include <string>
#include <vector>

#include "geometry_import/surfaces/VORNTolmSurfaceImporter.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/geometry/quadric.h"
#include "tests/geometry_import/every_way.h"
#include "tests/support/default_options.h"

namespace {

// Radii and, for a cone, its angle come first in the numbers, then the base point, a direction
// across and the axis; a plane starts with its base point. The cylinder's {2, 1, 2, 3, 0, 1, 0, 1,
// 0, 0} is radius 2 at (1, 2, 3), with direction y and axis x.
struct Kind {
    char const* name;
    VORNSurfaceType type;
    std::vector<double> numbers;
    // Radius 2 and angle 0.4 put a cone's apex 2 / sin 0.4, about 5.1, up its slant, between the
    // spans that end at 4 and begin at 6. A tube of radius 3 round a circle of radius 1 meets the
    // axis where 1 + 3 cos v = 0, at about 1.91 and 4.37, hence the ends at 1.8, 2.1 and 4.
    Gk_Span standard; // in standard parameters, clear of poles and apexes
    // Apple and lemon have the same numbers; only this one, 1 or 3, tells them apart.
    int kind = 1;
};

// Upright shapes at a slanting place, so that no axis falls on another one by chance.
std::vector<Kind> const kinds{
    {"plane", VORNSurfacePlane, {1, 2, 3, 0, 2, 0, 0, 0, 1}, span(-3, 4, -2, 5)},
    {"pin that is told as a cone", VORNSurfaceCone, {5e-4, 0, 0, 1, 2, 3, 0, 1, 0, 1, 0, 0}, span(-3, 4, -1, 2)},
    {"cylinder", VORNSurfaceCylinder, {2, 1, 2, 3, 0, 1, 0, 1, 0, 0}, span(-3, 4, -1, 2)},
    {"cone that opens along its axis",
     VORNSurfaceCone,
     {2, 0.4, -std::sin(0.4), 1, 2, 3, 0, 1, 0, 1, 0, 0},
     span(-3, 4, -1, 2)},
    {"cone that opens against its axis",
     VORNSurfaceCone,
     {2, -0.4, std::sin(0.4), 1, 2, 3, 0, 1, 0, 1, 0, 0},
     span(-3, 4, -1, 2)},
    {"cone that stands on its apex",
     VORNSurfaceCone,
     {0, 0.4, -std::sin(0.4), 1, 2, 3, 0, 1, 0, 1, 0, 0},
     span(-4, -1, -1, 2)},
    {"cone that hangs from its apex",
     VORNSurfaceCone,
     {0, -0.4, std::sin(0.4), 1, 2, 3, 0, 1, 0, 1, 0, 0},
     span(1, 4, -1, 2)},
    {"cone beyond its apex", VORNSurfaceCone, {2, 0.4, -std::sin(0.4), 1, 2, 3, 0, 1, 0, 1, 0, 0}, span(6, 9, -1, 2)},
    {"sphere", VORNSurfaceSphere, {2, 1, 2, 3, 0, 1, 0, 1, 0, 0}, span(-1.4, 1.4, -3, 3)},
    {"torus", VORNSurfaceTorus, {5, 2, 1, 2, 3, 0, 1, 0, 1, 0, 0}, span(0, 6, -3, 3)},
    {"apple", VORNSurfaceTorus, {1, 3, 1, 2, 3, 0, 1, 0, 1, 0, 0}, span(0, 6, -1.8, 1.8)},
    {"apple behind its axis", VORNSurfaceTorus, {1, 3, 1, 2, 3, 0, 1, 0, 1, 0, 0}, span(0, 6, 2.1, 4)},
    {"lemon", VORNSurfaceTorus, {1, 3, 1, 2, 3, 0, 1, 0, 1, 0, 0}, span(0, 6, -1.1, 1.1), 3},
};

class SurfaceImporterTest : public DefaultOptionsTest {
protected:
    // A wrong or missing surface is reported here, and the caller still gets a default Shape, so
    // that it needs no null check. The cast is what notices a missing surface, because
    // CreateSurface answers VORN_S_OK even when a query failed.
    template <class Shape>
    std::unique_ptr<Shape> imported(VORNIdentifier const& id, VORNMorph3D const& morph = {}) {
        auto importer = importerOf(source, id, morph);
        EXPECT_EQ(importer.CreateSurface(), VORN_S_OK);
        std::unique_ptr<surface> made(importer.GetSurface());
        if (!dynamic_cast<Shape*>(made.get())) {
            ADD_FAILURE() << "no such surface";
            return std::make_unique<Shape>();
        }
        return std::unique_ptr<Shape>(static_cast<Shape*>(made.release()));
    }
    void expectEveryKind() {
        for (Kind const& kind : kinds) {
            SCOPED_TRACE(kind.name);
            auto const add = [&](Gk_BiLinMap const& map, bool sense) {
                VORNIdentifier const id = source.surface(kind.type, kind.numbers, {}, map, sense);
                source.geometry(id).kind = kind.kind;
                return id;
            };
            expectEveryWay(source, add, kind.standard);
        }
    }
    ScriptedSource source;
};

TEST_F(SurfaceImporterTest, AnalyticSurfacesLieWhereTheSourceSays) { expectEveryKind(); }

TEST_F(SurfaceImporterTest, AxesThatFollowTheSourceKeepThePlaces) {
    Ko_OptionDoc::CheckConeAxisDirection->SetValue(true);
    expectEveryKind();

    // An axis along +z comes back as a base normal along -z with u_reversed at 0: the direction
    // sits in the base, and no flag turns it round.
    auto const made =
        imported<cone>(source.surface(VORNSurfaceCylinder, {2, /*base*/ 0, 0, 0, 1, 0, 0, /*axis*/ 0, 0, 1}));
    EXPECT_EQ(made->base.normal.z, -1.0);
    EXPECT_EQ(made->u_reversed, 0);
}

TEST_F(SurfaceImporterTest, PlanesCanBeBounded) {
    VORNIdentifier const id = source.surface(VORNSurfacePlane, {1, 2, 3, 1, 0, 0, 0, 0, 1});
    EXPECT_FALSE(imported<plane>(id)->subsetted());
    Ko_OptionDoc::PlaneBound->SetValue(5.0);
    // The morph of 10 leaves the bound at 5 and doesn't make 50 of it. The option counts at
    // import, so the same id gave an unbounded plane before.
    QEBpar_box const range = imported<plane>(id, VORNMorph3D(10.0))->param_range();
    EXPECT_EQ(range.low().u, 0.0);
    EXPECT_EQ(range.high().u, 5.0);
    EXPECT_EQ(range.low().v, 0.0);
    EXPECT_EQ(range.high().v, 5.0);
}

TEST_F(SurfaceImporterTest, PlanesWithoutADirectionInThemKeepTheirParameters) {
    // Neither direction has a part within the plane: one is zero and the other runs along the
    // normal. A scale taken from the length of that part would be 0.
    for (std::vector<double> const& direction : {std::vector<double>{0, 0, 0}, {0, 0, 7}}) {
        std::vector<double> numbers{1, 2, 3};
        numbers.insert(numbers.end(), direction.begin(), direction.end());
        numbers.insert(numbers.end(), {0, 0, 1});
        auto importer = importerOf(source, source.surface(VORNSurfacePlane, numbers));
        importer.CreateSurface();
        std::unique_ptr<surface> const made(importer.GetSurface());
        ASSERT_TRUE(made);
        EXPECT_EQ(importer.GetSourceSurfaceParameterization().getVMap().scale, 1.0);
    }
}

// Few digits may lean a direction out of its plane.
TEST_F(SurfaceImporterTest, DirectionsThatLeanMakeNothingOval) {
    auto const pipe =
        imported<cone>(source.surface(VORNSurfaceCylinder, {2, /*base*/ 0, 0, 0, 1, 0, 1e-4, /*axis*/ 0, 0, 1}));
    EXPECT_EQ(pipe->base.ratio, 1.0);

    // The direction is 1 long, but only 0.6 of it lies in the plane. For v = 5 the point must come
    // out at y = 2 + 5 = 7; with the shortened length it would be 2 + 3 = 5.
    VORNIdentifier const floor = source.surface(VORNSurfacePlane, {1, 2, 3, 0.6, 0, 0.8, 0, 0, 1});
    auto importer = importerOf(source, floor);
    importer.CreateSurface();
    std::unique_ptr<surface> const made(importer.GetSurface());
    for (double const v : {1.0, 5.0}) { // v is as long as u, which leans
        QEBpar_pos const uv = Ko_Pt2(importer.GetSourceSurfaceParameterization().apply({0, v}));
        EXPECT_NEAR(made->eval_position(uv).y, 2 + v, 1e-12);
    }
}

TEST_F(SurfaceImporterTest, SpheresCanKeepTheKernelsOwnPole) {
    VORNIdentifier const id = source.surface(VORNSurfaceSphere, {2, 1, 2, 3, 0, 1, 0, 1, 0, 0});
    EXPECT_EQ(imported<sphere>(id)->pole.x, 1.0);
    Ko_OptionDoc::_setSpherePoleAndUVDir->SetValue(false);
    EXPECT_EQ(imported<sphere>(id)->pole.z, 1.0);
}

TEST_F(SurfaceImporterTest, OnlyLemonsHaveAMajorRadiusBelowZero) {
    // At angle zero a major radius of -5 puts the middle of the tube at x = -5. Radius 5 with the
    // origin direction turned to -x is the same place.
    auto const made = imported<torus>(source.surface(VORNSurfaceTorus, {-5, 2, 0, 0, 0, 1, 0, 0, 0, 0, 1}));
    EXPECT_EQ(made->major_radius, 5.0);
    EXPECT_EQ(made->origin.x, -1.0);
}

TEST_F(SurfaceImporterTest, FailuresLeaveNoSurface) {
    struct {
        char const* query;
        VORNSurfaceType type;
        std::function<QEBIResult(VORNTolmSurfaceImporter&)> create;
    } const creators[] = {
        {"GetPlane", VORNSurfacePlane, &VORNTolmSurfaceImporter::CreatePlane},
        {"GetCylinder", VORNSurfaceCylinder, [](auto& importer) { return importer.CreateCone(true); }},
        {"GetCone", VORNSurfaceCone, [](auto& importer) { return importer.CreateCone(false); }},
        {"GetSphere", VORNSurfaceSphere, &VORNTolmSurfaceImporter::CreateEllipsoid},
        {"GetTorus", VORNSurfaceTorus, &VORNTolmSurfaceImporter::CreateTorus},
    };
    for (auto const& each : creators) {
        VORNIdentifier const id = source.surface(each.type, std::vector<double>(20, 1.0));
        // The first query fails for the importer whose method is called directly, the second for
        // the one that goes through CreateSurface. The direct method hands the error on, while
        // CreateSurface succeeds and just has no surface.
        source.failNext(each.query, VORN_E_ERROR, 1);
        source.failNext(each.query, VORN_E_ERROR, 2);
        auto asked = importerOf(source, id), whole = importerOf(source, id);
        EXPECT_EQ(each.create(asked), VORN_E_ERROR) << each.query;
        EXPECT_EQ(asked.GetSurface(), nullptr);
        EXPECT_EQ(whole.CreateSurface(), VORN_S_OK) << each.query; // the surface itself is the answer
        EXPECT_EQ(whole.GetSurface(), nullptr);

        VORNTolmSurfaceImporter sourceless(nullptr, id, true, nullptr, {}, QEBresfit,
                                           VORNTolmSurfaceImporter::RepairDefault);
        EXPECT_EQ(each.create(sourceless), VORN_E_FAIL);
        EXPECT_EQ(sourceless.CreateSurface(), VORN_E_FAIL);
    }
}

TEST_F(SurfaceImporterTest, HostileNumbersMakeNoSurfaceOrOneThatCanBeAsked) {
    for (Kind const& kind : kinds)
        for (std::size_t i = 0; i < kind.numbers.size(); ++i)
            for (double const hostile : {std::numeric_limits<double>::quiet_NaN(), HUGE_VAL, -HUGE_VAL, 1e308, 0.0}) {
                SCOPED_TRACE(std::string(kind.name) + ", number " + std::to_string(i) + ": " + std::to_string(hostile));
                std::vector<double> numbers = kind.numbers;
                numbers[i] = hostile;
                auto importer = importerOf(source, source.surface(kind.type, numbers));
                importer.CreateSurface();
                std::unique_ptr<surface> const made(importer.GetSurface());
                // NaN and the infinities must give nothing. 1e308 and 0 are finite, so either
                // outcome will do: 1e308 overflows once squared, and 0 may take away a radius or a
                // direction.
                EXPECT_TRUE(!made || std::isfinite(hostile));
                if (made) made->param({1, 2, 3}); // comes back
            }
}

// Whoever asks for the surface has it; else it goes with the importer, and the leak check would tell.
TEST_F(SurfaceImporterTest, SurfacesThatNobodyAsksForGoAway) {
    VORNIdentifier const id = source.surface(VORNSurfaceSphere, {2, 1, 2, 3, 0, 1, 0, 1, 0, 0});
    auto importer = importerOf(source, id, {}, true, new Gk_Span);
    EXPECT_EQ(importer.GetSurface(), nullptr);
    EXPECT_EQ(importer.GetSurfaceType(), VORNSurfaceNone);
    // The type is known only after this call, and nobody has to take the surface for it.
    importer.CreateSurface();
    EXPECT_EQ(importer.GetSurfaceType(), VORNSurfaceSphere);
}

} // namespace
