/*
 * Checks that surfaces which a source describes by their making, as a swept or spun profile, an
 * offset or a rolling-ball blend, are imported in the right place and with the right extent and
 * kind. The tests script curves and surfaces in a ScriptedSource, get an importer for an
 * identifier, may tell it the limits or places of the face, and then create the surface and fetch
 * it with GetSurface. What can't be made comes back as the source's own B-spline or as a null
 * pointer. Options, ranges and places must all be set before the import.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <limits>
#include <memory>
#include <numbers>
#include <string>
#include <vector>

#include "platform/connector/option_doc.h"
#include "platform/kernel/bspline/parameter_lines.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/geometry_import/every_way.h"
#include "tests/support/default_options.h"

namespace {

// The parts of a unit vector that leans half a right angle between two axes: (0, h, h) has length
// 1.
double const h = std::sqrt(0.5);

// A hook of five poles that stands in the plane of x and `up`, bent out of it on request.
VORNBSplineDef3D hook(VORNPoint3D const& up, double bend) {
    // Only the second pole has a part aside, so a bend of 0 keeps the hook in one plane. The first
    // and last poles both lie at x = 3, at heights 0 and 5. Degree 3 and five poles need nine
    // knots, which 0, 1 and 2 make when counted 4, 1 and 4 times; the range is [0, 2].
    VORNPoint3D const aside(0, 1, 0);
    VORNPoint3D const places[] = {{3, 0, 0}, {4, 1, 1}, {6, 2, 0}, {5, 4, 0}, {3, 5, 0}};
    std::vector<double> poles;
    for (VORNPoint3D const& at : places) {
        VORNPoint3D const pole = VORNPoint3D(at[0], 0, 0) + up * at[1] + aside * (at[2] * bend);
        for (int i = 0; i < 3; ++i) poles.push_back(pole[i]);
    }
    double const knots[] = {0, 1, 2};
    int const multiplicities[] = {4, 1, 4};
    return {3, 5, poles.data(), 3, knots, multiplicities, nullptr, false};
}

// A saddle over [0, 1] each way.
VORNBSplineNetDef3D saddle() {
    // Poles at even steps make x = 6u and y = 9v exactly, with z = (3u - 1.5)(3v - 1). The two
    // directions differ in length, so mixing up u and v would show.
    std::vector<double> poles;
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j) poles.insert(poles.end(), {2.0 * i, 3.0 * j, (i - 1.5) * (j - 1)});
    double const knots[] = {0, 1};
    int const multiplicities[] = {4, 4};
    return {3, 3, 4, 4, poles.data(), nullptr, 2, knots, multiplicities, 2, knots, multiplicities, false, false, false};
}

// One row for expectAll: how the profile is added to a source, and which part of it, in its own
// parameters, the surface covers. The function is called again for each surface made from the row.
struct ProfileKind {
    char const* name;
    std::function<VORNIdentifier(ScriptedSource&)> add;
    double low, high;
    // While simplification is off, expectAll wants 10 of all rows. A row names another kind only
    // where a simpler surface is due.
    int simple = 10; // the kernel's kind of surface when simple ones are asked for
};
auto line(std::vector<double> numbers, double scale = 1, double shift = 0) {
    // The numbers are the origin and then the direction. They are captured by value, since the
    // closure runs after the arguments are gone. A parameter t of the profile stands for scale * t
    // + shift on the line: with -3 and 1, t = -2 lies 7 directions from the origin.
    return [=](ScriptedSource& source) { return source.curve(VORN3DCurveLine, numbers, scale, shift); };
}
auto conic(VORN3DCurveType type, std::vector<double> numbers) {
    // A circle has one radius and an ellipse two; then come the centre, the first axis and the
    // normal. The last is not a second axis: (0, 1, 0) there puts the conic into a plane of x and
    // z.
    return [=](ScriptedSource& source) { return source.curve(type, numbers); };
}
auto free(VORNPoint3D const& up, double bend) {
    // With scale 2 and shift 0.5, the rows' range from 0 to 0.7 is the part from 0.5 to 1.9 of the
    // hook, inside its [0, 2].
    return [=](ScriptedSource& source) { return source.curve(hook(up, bend), 2, 0.5); };
}

// Holds the scripted source and two ways to the importer: expectAll compares a table of profiles
// by means of expectEveryWay, and imported makes a single surface for tests that look at it
// themselves.
class ProceduralSurfacesTest : public DefaultOptionsTest {
protected:
    // The profile turns about an axis, or moves along a vector: the numbers say which.
    void expectAll(VORNSurfaceType type, std::vector<double> const& numbers, std::vector<ProfileKind> const& profiles) {
        for (bool const simple : {false, true})
            for (ProfileKind const& profile : profiles) {
                SCOPED_TRACE(profile.name + std::string(simple ? ", simplified" : ""));
                Ko_OptionDoc::ApproximateSurf->SetValue(simple);
                // The second range, 0.2 to 5, is a way along the vector for swept surfaces, and an
                // angle of less than a turn for spun ones.
                Gk_Span const standard = span(profile.low, profile.high, 0.2, 5);
                auto const add = [&](Gk_BiLinMap const& map, bool sense) {
                    VORNIdentifier const id = source.surface(type, numbers, {profile.add(source)}, map, sense);
                    // The source's range has to be told in the surface's own parameters, which the
                    // map leads to the standard ones. So the standard span goes through the
                    // inverse: under a map that doubles u, a standard 0 to 6 is told as 0 to 3.
                    Gk_Span own = standard;
                    own.apply(map.inverse());
                    own.GetDoubles(source.geometry(id).uRange, source.geometry(id).vRange);
                    return id;
                };
                auto const look = [&](surface const& made) { EXPECT_EQ(made.type(), simple ? profile.simple : 10); };
                expectEveryWay(source, add, standard, 1e-8, look);
            }
    }
    // What CreateSurface returns is ignored here, so failure shows only as a null pointer. The
    // caller owns the surface.
    std::unique_ptr<surface> imported(VORNIdentifier const& id, VORNMorph3D const& morph = {}) {
        auto importer = importerOf(source, id, morph);
        importer.CreateSurface();
        return std::unique_ptr<surface>(importer.GetSurface());
    }
    ScriptedSource source;
};

// Only lines square to the way become kind 1, however they are counted: (2, 1, 0) times (0, 0, 3)
// is 0. The slanting line gives 3 instead, and though its sweep is flat as well, it has to stay a
// spline.
TEST_F(ProceduralSurfacesTest, SweptSurfacesLieWhereTheSourceSays) {
    expectAll(VORNSurfaceSwept, {0, 0, 3},
              {
                  {"line square to the way", line({1, 2, 3, 2, 1, 0}), -2, 5, 1},
                  {"line counted otherwise", line({1, 2, 3, 2, 1, 0}, -3, 1), -2, 5, 1},
                  {"slanting line", line({1, 2, 3, 2, 1, 1}), -2, 5},
                  {"circle", conic(VORN3DCurveCircle, {2, 1, 2, 3, 1, 0, 0, 0, 0, 1}), 0, 6},
                  {"ellipse that leans", conic(VORN3DCurveEllipse, {3, 1, 1, 2, 3, 1, 0, 0, 0, h, h}), 0, 6},
                  {"B-spline", free({0, 0, 1}, 1), 0, 0.7},
              });
}

// Kind 2 is due where the line shares a plane with the axis, isn't square to it, and keeps to one
// side of it within the range. The line from beyond the apex does so: its parameters 1 to 5 stand
// for 3 to 7 on the line, where x runs from 3 to 11.
TEST_F(ProceduralSurfacesTest, SpunSurfacesLieWhereTheSourceSays) {
    expectAll(VORNSurfaceSpun, {0, 0, 1, 0, 0, 1, 0, 0, 0},
              {
                  {"line beside the axis", line({3, 0, 0, 0, 0, 2}), -2, 5, 2},
                  {"line against the axis", line({3, 0, 0, 0, 0, 2}, -3, 1), -2, 5, 2},
                  {"slanting line", line({3, 0, 0, 1, 0, 1}), -2, 5, 2},
                  {"line that comes from beyond the apex", line({-3, 0, 0, 2, 0, -1}, 1, 2), 1, 5, 2},
                  {"line from the apex on", line({0, 0, 0, 1, 0, 1}), 0, 5, 2},
                  {"line through the axis", line({0, 0, 0, 1, 0, 1}), -2, 5},
                  {"line square to the axis", line({3, 0, 0, 2, 0, 0}), -1, 5},
                  {"skew line", line({3, 0, 0, 0, 1, 1}), -2, 5},
                  {"circle in the axis' plane", conic(VORN3DCurveCircle, {1, 4, 0, 2, 1, 0, 0, 0, 1, 0}), 0, 6},
                  {"circle off it", conic(VORN3DCurveCircle, {1, 4, 0, 2, 1, 0, 0, 0, h, h}), 0, 6},
                  {"ellipse", conic(VORN3DCurveEllipse, {3, 1, 4, 0, 2, 0, 0, 1, 0, 1, 0}), 0, 6},
                  {"B-spline", free({0, 0, 1}, 0), 0, 0.7},
                  {"B-spline off the axis' plane", free({0, 0, 1}, 1), 0, 0.7},
              });
}

TEST_F(ProceduralSurfacesTest, OffsetsLieWhereTheSourceSays) {
    VORNIdentifier const circle = source.curve(VORN3DCurveCircle, {2, 5, 0, 3, 1, 0, 0, 0, 1, 0});
    // Runs backwards in u, with scale -1 and shift 0.5, and twice as fast in v. A base that gets
    // this map is told the opposite sense too.
    Gk_BiLinMap const backwards(1, -1, 0.5, 1, 2, 0);
    struct {
        char const* name;
        std::function<VORNIdentifier(Gk_BiLinMap const&, bool)> add;
        Gk_Span standard;
    } const bases[] = {
        {"plane",
         [&](auto& map, bool sense) {
             return source.surface(VORNSurfacePlane, {1, 2, 3, 0, 2, 0, 0, 0, 1}, {}, map, sense);
         },
         span(-3, 4, -2, 5)},
        {"cylinder",
         [&](auto& map, bool sense) {
             return source.surface(VORNSurfaceCylinder, {2, 1, 2, 3, 0, 1, 0, 1, 0, 0}, {}, map, sense);
         },
         span(-3, 4, -1, 2)},
        {"torus",
         [&](auto& map, bool sense) {
             return source.surface(VORNSurfaceTorus, {5, 2, 1, 2, 3, 0, 1, 0, 1, 0, 0}, {}, map, sense);
         },
         span(0, 6, -3, 3)},
        {"B-spline", [&](auto& map, bool sense) { return source.surface(saddle(), map, sense); },
         span(0.1, 0.9, 0.1, 0.9)},
        {"swept",
         [&](auto& map, bool sense) {
             return source.surface(VORNSurfaceSwept, {0, 3, 0}, {circle}, map, sense);
         },
         span(0, 6, -1, 2)},
        {"spun",
         [&](auto& map, bool sense) {
             return source.surface(VORNSurfaceSpun, {0, 0, 0, 0, 0, 1, 0, 0, 0}, {circle}, map, sense);
         },
         span(0, 6, 0.2, 5)},
    };
    for (auto const& row : bases)
        for (bool const isPlain : {true, false})
            for (int const storeys : {1, 2}) {
                SCOPED_TRACE(std::string(row.name) + (isPlain ? "" : " that looks and runs the other way") +
                             (storeys == 2 ? ", twice" : ""));
                VORNIdentifier base = row.add(isPlain ? Gk_BiLinMap() : backwards, isPlain);
                // The storey between has the turned map even over a plain base, so two different
                // maps have to be joined on the way down.
                if (storeys == 2) base = source.surface(VORNSurfaceOffset, {0.25}, {base}, backwards, isPlain);
                auto const add = [&](Gk_BiLinMap const& map, bool sense) {
                    return source.surface(VORNSurfaceOffset, {0.5}, {base}, map, sense);
                };
                expectEveryWay(source, add, row.standard, 1e-8);
            }
}

// Forty offsets of 0.1 on a radius of 2 make 2 + 4 = 6, and 1e-12 leaves no room for errors that
// pile up. With sixty the importer gives up and returns nothing, so its limit lies between these
// depths.
TEST_F(ProceduralSurfacesTest, ATowerOfOffsetsIsOneOffset) {
    VORNIdentifier id = source.surface(VORNSurfaceSphere, {2, 0, 0, 0, 1, 0, 0, 0, 0, 1});
    for (int i = 0; i < 40; ++i) id = source.surface(VORNSurfaceOffset, {0.1}, {id});
    std::unique_ptr<surface> const made = imported(id);
    EXPECT_NEAR(made->eval_position(QEBpar_pos(0.3, 0.4)).distance_to_point({0, 0, 0}), 6, 1e-12);
    for (int i = 0; i < 20; ++i) id = source.surface(VORNSurfaceOffset, {0.1}, {id});
    EXPECT_FALSE(imported(id)) << "nobody means that";
}

// Conics are counted by their angle, whatever the source counts.
TEST_F(ProceduralSurfacesTest, TheMapOfARoundProfileGoesIntoTheSurfaces) {
    VORNIdentifier const circle = source.curve(VORN3DCurveCircle, {2, 5, 0, 0, 1, 0, 0, 0, 1, 0}, -2, 0.5);
    for (auto const& [type, numbers] :
         {std::pair{VORNSurfaceSwept, std::vector<double>{0, 3, 0}}, {VORNSurfaceSpun, {0, 0, 0, 0, 0, 1, 0, 0, 0}}}) {
        auto importer = importerOf(source, source.surface(type, numbers, {circle}));
        importer.CreateSurface();
        std::unique_ptr<surface> const made(importer.GetSurface());
        ASSERT_TRUE(made);
        // The made surface counts by the angle, so the importer's parameterization must carry the
        // circle's scale and shift: 0.3 becomes -2 * 0.3 + 0.5 = -0.1, where x is 5 + 2 cos(-0.1),
        // about 6.99. With 0 as the second parameter, neither the sweep nor the turn adds to x.
        QEBpar_pos const uv = Ko_Pt2(importer.GetSourceSurfaceParameterization().apply({0.3, 0}));
        EXPECT_NEAR(made->eval_position(uv).x, 5 + 2 * std::cos(-0.1), 1e-12);
        EXPECT_FALSE(importer.IsForward()); // du x dv of the source looks the other way
    }
}

TEST_F(ProceduralSurfacesTest, SweepsEndWithTheirFaceAndElseFarOff) {
    VORNIdentifier const along = source.curve(VORN3DCurveLine, {0, 0, 0, 1, 0, 0});
    // A face from 1 to 9 is longer than a turn, so the circle ends at 1 + 6.283. Faces with no
    // length, too far off or far too long get the plain turn from 0.
    VORNIdentifier const round = source.curve(VORN3DCurveCircle, {2, 0, 0, 0, 1, 0, 0, 0, 0, 1});
    // This profile has the range [0, 2]. A face from 1 to 3 is cut to 1 to 2, and one from 6 to 9,
    // which misses the profile, gets all of it.
    VORNIdentifier const bow = source.curve(hook({0, 1, 0}, 0));
    double const turn = 2 * std::numbers::pi;
    // The four limits are those of the made surface, with 10000 each way where a face tells none.
    // A limit told with six digits is moved outwards by one in the last, from 1.23457 to 1.23456,
    // while short ones such as 4 are taken as they stand.
    struct {
        VORNIdentifier profile;
        Gk_Span* face;
        double u0, u1, v0, v1;
    } const cases[] = {
        {along, nullptr, -10000, 10000, -10000, 10000},
        {along, new Gk_Span, -10000, 10000, -10000, 10000}, // told to have no limits
        {along, new Gk_Span(span(1, 4, 2, 3)), 1, 4, 2, 3},
        {along, new Gk_Span(span(6e9, 6e9 + 0.5, 2, 3)), 6e9, 6e9 + 0.5, 2, 3}, // a small part in map coordinates
        {along, new Gk_Span(span(1, 1, 2, 3)), -10000, 10000, 2, 3},            // nothing is no length
        {along, new Gk_Span(span(1.23457, 4, 2, 3)), 1.23456, 4, 2, 3},         // it may have been 1.234565
        {bow, new Gk_Span(span(1, 3, 2, 3)), 1, 2, 2, 3},
        {bow, new Gk_Span(span(6, 9, 2, 3)), 0, 2, 2, 3}, // there is nothing
        {round, nullptr, 0, turn, -10000, 10000},
        {round, new Gk_Span(span(3, 3, 2, 3)), 0, turn, 2, 3},
        {round, new Gk_Span(span(1e17, 2e17, 2, 3)), 0, turn, 2, 3}, // where no turn can be told
        {round, new Gk_Span(span(1, 9, 2, 3)), 1, 1 + turn, 2, 3},   // never more than a turn
        {round, new Gk_Span(span(-1e6, 1e6, 2, 3)), 0, turn, 2, 3},  // nor far off where it is told without limits
    };
    for (auto const& row : cases) {
        auto importer =
            importerOf(source, source.surface(VORNSurfaceSwept, {0, 0, 1}, {row.profile}), {}, true, row.face);
        importer.CreateSurface();
        std::unique_ptr<surface> const made(importer.GetSurface());
        QEBpar_box const range = made->param_range();
        // Near 6e9 neighbouring doubles are about 1e-6 apart, so there this tolerance asks for the
        // very same number.
        EXPECT_NEAR(range.low().u, row.u0, 1e-9);
        EXPECT_NEAR(range.high().u, row.u1, 1e-9);
        EXPECT_NEAR(range.low().v, row.v0, 1e-9);
        EXPECT_NEAR(range.high().v, row.v1, 1e-9);
    }
}

TEST_F(ProceduralSurfacesTest, SpunLinesWithoutARangeHaveNoEnds) {
    VORNIdentifier const beside = source.curve(VORN3DCurveLine, {3, 0, 0, 0, 0, 1});
    std::unique_ptr<surface> const made =
        imported(source.surface(VORNSurfaceSpun, {0, 0, 0, 0, 0, 1, 0, 0, 0}, {beside}));
    // The place lies 3 from the axis at a height of 50000, well past the 10000 where sweeps
    // without a face end. Spun lines must not get that limit.
    EXPECT_TRUE(made->test_point_tol({0, 3, 50000}, 1e-6));
}

// Ellipses go on beyond the source's range, other profiles may not.
TEST_F(ProceduralSurfacesTest, SpunSurfacesReachAsFarAsTheirFaceWithinTheSourcesRange) {
    VORNIdentifier const beside = source.curve(VORN3DCurveLine, {3, 0, 0, 0, 0, 1});
    VORNIdentifier const bow = source.curve(hook({0, 0, 1}, 0));
    VORNIdentifier const oval = source.curve(VORN3DCurveEllipse, {2, 1, 5, 0, 0, 1, 0, 0, 0, 1, 0});
    // The face tells low and high; madeLow and madeHigh must come out. The source's range is as
    // long as the last number says and ends at 3, or at 9 for the bow.
    struct {
        VORNIdentifier profile;
        double low, high, madeLow, madeHigh;
        double range = 3; // 0: none
    } const cases[] = {
        {beside, 1, 2, 1, 2},
        {beside, 1, 4, 0, 3},
        {oval, 1, 2, 1, 2},
        {oval, 1, 4, 1, 4},
        {beside, 1, 4, 1, 4, 0},
        {bow, 5, 6, 0, 2, 3}, // told beyond its ends
        {oval, -HUGE_VAL, HUGE_VAL, 0, 3},
    };
    // A line told from 1 to 4 over a source range of [0, 3] falls back to the whole of that range,
    // not to the overlap [1, 3]. The ellipse keeps 1 to 4, and so does the line when the source
    // has no range. The bow covers [0, 2]; its face and the source's [6, 9] both lie beyond, so
    // all of it is taken.
    for (auto const& row : cases) {
        SCOPED_TRACE(&row - cases);
        VORNIdentifier const id = source.surface(VORNSurfaceSpun, {0, 0, 0, 0, 0, 1, 0, 0, 0}, {row.profile});
        double const end = row.profile == bow ? 9 : 3;
        // With a range of 0 both limits are equal, which counts as none told.
        span(end - row.range, end, 0, 6).GetDoubles(source.geometry(id).uRange, source.geometry(id).vRange);
        auto importer = importerOf(source, id, {}, true, new Gk_Span(span(row.low, row.high, 0, 6)));
        importer.CreateSurface();
        std::unique_ptr<surface> const made(importer.GetSurface());
        EXPECT_EQ(made->param_range_u(), QEBinterval(row.madeLow, row.madeHigh));
    }
}

// The range from -2 to 2 passes the axis at 0. The same line from 0 on does become simple in the
// table of spun surfaces, but here it has to stay a spline although simplification is asked for.
TEST_F(ProceduralSurfacesTest, ALineFromOneSideOfTheAxisToTheOtherMakesNoCone) {
    Ko_OptionDoc::ApproximateSurf->SetValue(true);
    VORNIdentifier const across = source.curve(VORN3DCurveLine, {0, 0, 0, 1, 0, 1});
    VORNIdentifier const id = source.surface(VORNSurfaceSpun, {0, 0, 0, 0, 0, 1, 0, 0, 0}, {across});
    span(-2, 2, 0, 6).GetDoubles(source.geometry(id).uRange, source.geometry(id).vRange);
    EXPECT_TRUE(is_spline(imported(id).get()));
}

// Beyond the axis the surface comes a second time. Where the border of a face doesn't say which is meant, the longer
// part is. A profile that passes the axis by has one part only.
TEST_F(ProceduralSurfacesTest, SpunSurfacesEndWhereTheirProfileMeetsTheAxis) {
    Ko_OptionDoc::ApproximateSurf->SetValue(false);
    // The direction (0.6, 0, 0.8) has length 1, so parameters are distances from the apex. The
    // place (0.6, 0, 0.8) is at 1, and (0, 1.2, 1.6) is at 2, a quarter turn on; both choose the
    // part from 0 up. In the third row they do so against a longer part that starts at -5. A place
    // on the apex itself decides nothing, so 0 to 5 wins over -2 to 0.
    struct {
        std::vector<QEBposition> places;
        double low, high, toldLow = -2, toldHigh = 5, aside = 0;
    } const cases[] = {{{{0, 0, 0}}, 0, 5},
                       {{{0.6, 0, 0.8}, {0, 1.2, 1.6}}, 0, 5},
                       {{{0.6, 0, 0.8}, {0, 1.2, 1.6}}, 0, 2, -5, 2},
                       {{{0.6, 0, -0.8}, {0, 0.9, -1.2}}, -2, 0},
                       {{{0, 0.5, 0}}, -2, 5, -2, 5, 0.5}};
    for (auto const& [places, low, high, toldLow, toldHigh, aside] : cases) {
        // These are the line's own points at toldLow and toldHigh, so the B-spline of degree one
        // is at the same place as the line for each parameter, and both must end alike.
        double const poles[] = {0.6 * toldLow, aside, 0.8 * toldLow, 0.6 * toldHigh, aside, 0.8 * toldHigh};
        double const knots[] = {toldLow, toldHigh};
        int const multiplicities[] = {2, 2};
        for (VORNIdentifier const& across :
             {source.curve(VORN3DCurveLine, {0, aside, 0, 0.6, 0, 0.8}),
              source.curve(VORNBSplineDef3D(1, 2, poles, 2, knots, multiplicities, nullptr, false))}) {
            SCOPED_TRACE(testing::Message() << places.size() << " places, from " << low << " to " << high);
            VORNIdentifier const id = source.surface(VORNSurfaceSpun, {0, 0, 0, 0, 0, 1, 0, 0, 0}, {across});
            span(toldLow, toldHigh, 0, 6).GetDoubles(source.geometry(id).uRange, source.geometry(id).vRange);
            auto importer = importerOf(source, id);
            // The places have to be known before CreateSurface, which chooses the part of the
            // profile by them.
            importer.ReachTo(places);
            importer.CreateSurface();
            std::unique_ptr<surface> const made(importer.GetSurface());
            ASSERT_TRUE(made);
            EXPECT_NEAR(made->param_range_u().low(), low, 1e-9);
            EXPECT_NEAR(made->param_range_u().high(), high, 1e-9);
            for (QEBposition const& place : places)
                EXPECT_LT(made->eval_position(made->param(place)).distance_to_point(place), 1e-6);
        }
    }
}

// Both parts of the circle make nearly the same ball, but only one makes all of it. That also counts where places on
// the border lie a hair nearer to the other.
TEST_F(ProceduralSurfacesTest, ACircleRoundAPlaceOnTheAxisMakesABall) {
    // The point at angle a has x = 3 cos a + 0.0001 and z = 3 sin a, so the circle meets the axis
    // close to a right angle on either side. The part with positive x is the longer one, by little
    // more than 0.0001.
    VORNIdentifier const circle = source.curve(VORN3DCurveCircle, {3, 1e-4, 0, 0, 1, 0, 0, 0, -1, 0}, 2);
    VORNIdentifier const id = source.surface(VORNSurfaceSpun, {0, 0, 0, 0, 0, 1, 0, 0, 0}, {circle});
    for (bool const isTold : {true, false}) { // in halves of the angle
        // Halves from -1 to 0.8 are angles from -2 to 1.6, just past -1.571 and 1.571. So the
        // range holds one part as a whole and only scraps of the other. Equal limits tell no
        // range, which leaves the full circle.
        span(isTold ? -1 : 0, isTold ? 0.8 : 0, 0, 6)
            .GetDoubles(source.geometry(id).uRange, source.geometry(id).vRange);
        auto importer = importerOf(source, id);
        // At z = -2.9 the two parts lie 0.76821 and 0.76801 from the axis, so places at 0.768 are
        // nearer to the scrap, which reaches down to -2 and covers them as well. The whole part
        // has to win nevertheless.
        if (isTold) importer.ReachTo({{0.768, 0, -2.9}, {0, 0.768, -2.9}});
        importer.CreateSurface();
        std::unique_ptr<surface> const made(importer.GetSurface());
        ASSERT_TRUE(made);
        EXPECT_NEAR(made->param_range_u().length(), std::numbers::pi, 1e-3) << isTold;
    }
}

// Six digits of a place leave it a thousandth beside the axis, on any side. Farther off is the rim of a fine bore.
TEST_F(ProceduralSurfacesTest, AFreeProfileThatEndsBesideTheAxisEndsOnIt) {
    for (VORNPoint3D const& off :
         {VORNPoint3D(1e-3, 0, 0), {-1e-3, 0, 0}, {-1e-3, 1e-5, 0}, {0, 1e-3, 0}, {0.01, 0, 0}}) {
        SCOPED_TRACE(testing::Message() << off[0] << ' ' << off[1]);
        // The end beside the axis comes last in one set of poles and first in the other, as either
        // end may need moving. The opposite end lies on the axis exactly.
        double const upwards[] = {0, 0, 0, 3, 0, 0, 3, 0, 5, off[0], off[1], 5}, knots[] = {0, 1};
        double const downwards[] = {off[0], off[1], 5, 3, 0, 5, 3, 0, 0, 0, 0, 0};
        int const multiplicities[] = {4, 4};
        for (double const* const poles : {upwards, downwards}) {
            VORNIdentifier const egg =
                source.curve(VORNBSplineDef3D(3, 4, poles, 2, knots, multiplicities, nullptr, false));
            VORNIdentifier const id = source.surface(VORNSurfaceSpun, {0, 0, 0, 0, 0, 1, 0, 0, 0}, {egg});
            span(0, 1, 0, 6).GetDoubles(source.geometry(id).uRange, source.geometry(id).vRange);
            // A border that shrinks to a point counts as a singular line. With the loose end moved
            // onto the axis there are two; with the bore of 0.01 left open there is only the one
            // at the origin.
            EXPECT_EQ(detail::singular_lines(*imported(id)).size(), off[0] < 0.01 ? 2u : 1u);
        }
    }

    // Of a large one a hair of its length is more than that, and yet it goes on no farther.
    double const poles[] = {0, 0, 0, 300, 0, 0, 300, 0, 500, 0.01, 0, 500}, knots[] = {0, 1};
    int const multiplicities[] = {4, 4};
    VORNIdentifier const dome = source.curve(VORNBSplineDef3D(3, 4, poles, 2, knots, multiplicities, nullptr, false));
    VORNIdentifier const id = source.surface(VORNSurfaceSpun, {0, 0, 0, 0, 0, 1, 0, 0, 0}, {dome});
    span(0, 1, 0, 6).GetDoubles(source.geometry(id).uRange, source.geometry(id).vRange);
    EXPECT_EQ(imported(id)->param_range_u(), QEBinterval(0, 1));
}

TEST_F(ProceduralSurfacesTest, AnEndlessLineIsTurnedAsFarAsItsFaceGoes) {
    // With a lean of 1e-20 the line would meet the axis at a height of -3e20, which must not draw
    // the range out. The places are at heights 1 and 5: those have to be covered, with less than
    // 20 in all.
    for (double const lean : {0.0, 1e-20}) { // from rounding: its tip is nowhere
        VORNIdentifier const beside = source.curve(VORN3DCurveLine, {3, 0, 0, lean, 0, 1});
        auto importer = importerOf(source, source.surface(VORNSurfaceSpun, {0, 0, 0, 0, 0, 1, 0, 0, 0}, {beside}));
        importer.ReachTo({{3, 0, 1}, {0, 3, 5}});
        importer.CreateSurface();
        std::unique_ptr<surface> const made(importer.GetSurface());
        ASSERT_TRUE(made);
        EXPECT_TRUE(made->param_range_u() >> QEBinterval(1, 5));
        EXPECT_LT(made->param_range_u().length(), 20);
    }
}

// The flatter an endless line leans against its way, the farther both have to go to the same place.
TEST_F(ProceduralSurfacesTest, ALeaningLineIsSweptAsFarAsItsFace) {
    VORNIdentifier const line = source.curve(VORN3DCurveLine, {0, 0, 0, 1, 0, 0});
    // Getting to y = 20000 takes 20000 times (10, 1, 0), which also moves x by 200000. The line
    // must therefore go back to x = -200000, and both ways are far past 10000.
    QEBposition const place(0, 20000, 0);
    auto importer = importerOf(source, source.surface(VORNSurfaceSwept, {10, 1, 0}, {line}));
    importer.ReachTo({place});
    importer.CreateSurface();
    std::unique_ptr<surface> const made(importer.GetSurface());
    ASSERT_TRUE(made);
    EXPECT_LT(made->eval_position(made->param(place)).distance_to_point(place), 1e-6);
}

// Its edges may bend out beyond their ends. What stands on it reaches as far.
TEST_F(ProceduralSurfacesTest, AFreeProfileIsSweptBeyondThePlacesOfItsFace) {
    VORNIdentifier const wall = source.surface(VORNSurfaceSwept, {0, 1, 0}, {source.curve(hook({0, 0, 1}, 0))});
    // The offset has no profile of its own, so the place told to it has to extend the wall it
    // stands on.
    for (VORNIdentifier const& id : {wall, source.surface(VORNSurfaceOffset, {1}, {wall})}) {
        auto importer = importerOf(source, id);
        importer.ReachTo({{3, 20000, 0}});
        importer.CreateSurface();
        std::unique_ptr<surface> const made(importer.GetSurface());
        ASSERT_TRUE(made);
        // The only place is 20000 along the way, so at least half as much again has to be added
        // for edges that bend out.
        EXPECT_GT(made->param_range_v().high(), 30000);
    }
}

// In whatever parameters either of them counts.
TEST_F(ProceduralSurfacesTest, AnOffsetCoversWhatItsFaceTells) {
    VORNIdentifier const line = source.curve(VORN3DCurveLine, {0, 0, 0, 1, 0, 0});
    // The wall's map scales u by 2 and v by 4, and the offset has no map of its own. Still the
    // made ranges have to be those the face tells, and 30000 is past the 10000 that a sweep gets
    // without a face.
    VORNIdentifier const wall = source.surface(VORNSurfaceSwept, {0, 1, 0}, {line}, {1, 2, 0, 1, 4, 0});
    auto importer =
        importerOf(source, source.surface(VORNSurfaceOffset, {1}, {wall}), {}, true, new Gk_Span(span(1, 3, 2, 30000)));
    importer.CreateSurface();
    std::unique_ptr<surface> const made(importer.GetSurface());
    ASSERT_TRUE(made);
    EXPECT_EQ(made->param_range_u(), QEBinterval(1, 3));
    EXPECT_EQ(made->param_range_v(), QEBinterval(2, 30000));

    // A face without limits leaves it to the source of what lies below.
    VORNIdentifier const tube =
        source.surface(VORNSurfaceSpun, {0, 5, 0, 1, 0, 0, 0, 0, 0}, {line}, {1, 1, 2, 1, 1, 0});
    // The tube's map shifts u by 2, so the source's -4 to 4 is -2 to 6 on the made surface. As the
    // span of the offset's face has no limits, this range has to come through from below.
    span(-4, 4, 0, 6).GetDoubles(source.geometry(tube).uRange, source.geometry(tube).vRange);
    auto above = importerOf(source, source.surface(VORNSurfaceOffset, {1}, {tube}), {}, true, new Gk_Span);
    above.CreateSurface();
    std::unique_ptr<surface> const round(above.GetSurface());
    ASSERT_TRUE(round);
    EXPECT_EQ(round->param_range_u(), QEBinterval(-2, 6));
}

// Few digits end half a turn at 3.14. What lies beyond would be missing where no face hides it.
TEST_F(ProceduralSurfacesTest, AProfileToldWithFewDigitsIsMeantAsAWhole) {
    // The profile ends at pi and the range told at 3.14, which is 0.0016 short. The profile's own
    // end has to come out, not the told one.
    double const poles[] = {0, 0, 0, 3, 0, 0, 3, 4, 0, 0, 4, 0}, knots[] = {0, std::numbers::pi};
    int const multiplicities[] = {4, 4};
    VORNIdentifier const bow = source.curve(VORNBSplineDef3D(3, 4, poles, 2, knots, multiplicities, nullptr, false));
    VORNIdentifier const id = source.surface(VORNSurfaceSwept, {0, 0, 5}, {bow});
    span(0, 3.14, 0, 1).GetDoubles(source.geometry(id).uRange, source.geometry(id).vRange);
    auto importer = importerOf(source, id);
    importer.StandAlone();
    importer.CreateSurface();
    std::unique_ptr<surface> const made(importer.GetSurface());
    ASSERT_TRUE(made);
    EXPECT_EQ(made->param_range_u(), QEBinterval(0, std::numbers::pi));
}

// A plane or a cone in its place would go on for ever.
TEST_F(ProceduralSurfacesTest, WhatNoFaceTrimsKeepsItsEnds) {
    // With this option on, such lines become kinds 1 and 2 in the tables for swept and spun
    // surfaces. StandAlone has to prevail over it, so that the told range from 1 to 3 survives.
    Ko_OptionDoc::ApproximateSurf->SetValue(true);
    VORNIdentifier const line = source.curve(VORN3DCurveLine, {3, 0, 0, 0, 0, 1});
    for (VORNIdentifier const& id : {source.surface(VORNSurfaceSwept, {0, 1, 0}, {line}),
                                     source.surface(VORNSurfaceSpun, {0, 0, 0, 0, 0, 1, 0, 0, 0}, {line})}) {
        span(1, 3, 0, 2).GetDoubles(source.geometry(id).uRange, source.geometry(id).vRange);
        auto importer = importerOf(source, id);
        importer.StandAlone();
        importer.CreateSurface();
        std::unique_ptr<surface> const made(importer.GetSurface());
        ASSERT_TRUE(made);
        EXPECT_EQ(made->param_range_u(), QEBinterval(1, 3));
    }
}

// The source's B-spline of the surface takes their place.
TEST_F(ProceduralSurfacesTest, SurfacesThatCantBeSweptOutComeAsBSplines) {
    // A flat sheet at height 7, so that z = 7 in its middle tells the source's B-spline from a
    // surface that was swept out after all.
    double const corners[] = {0, 0, 7, 0, 1, 7, 1, 0, 7, 1, 1, 7}, knots[] = {0, 1};
    int const multiplicities[] = {2, 2};
    VORNBSplineNetDef3D const net(1, 1, 2, 2, corners, nullptr, 2, knots, multiplicities, 2, knots, multiplicities,
                                  false, false, false);
    VORNIdentifier const flat = source.curve(hook({0, 1, 0}, 0)), nothing = source.curve(VORN3DCurveNone, {});
    VORNIdentifier const upright = source.curve(VORN3DCurveLine, {0, 0, 0, 0, 0, 1});
    VORNIdentifier const beside = source.curve(VORN3DCurveLine, {3, 0, 0, 0, 0.6, 0.8});
    double const nan = std::numeric_limits<double>::quiet_NaN();
    std::vector<double> const axis{0, 0, 0, 0, 0, 1, 0, 0, 0};
    // The reasons differ: a profile that is missing, lies on the axis, turns in its own plane or
    // slides along itself; an axis or a way without direction; a distance that is NaN or far too
    // large; and numbers or parts left out altogether.
    VORNIdentifier const cases[] = {
        source.surface(VORNSurfaceSpun, axis, {flat}),
        source.surface(VORNSurfaceSpun, axis, {nothing}),
        source.surface(VORNSurfaceSpun, axis, {upright}),
        source.surface(VORNSurfaceSpun, std::vector<double>(9, 0.0), {upright}),
        source.surface(VORNSurfaceSpun, std::vector<double>(9, 0.0), {beside}),
        source.surface(VORNSurfaceSpun, {nan, 0, 0, 0, 0, 1, 0, 0, 0}, {beside}),
        source.surface(VORNSurfaceOffset, {nan}, {source.surface(VORNSurfacePlane, {1, 2, 3, 0, 1, 0, 0.6, 0, 0.8})}),
        source.surface(VORNSurfaceSpun, {}, {}),
        source.surface(VORNSurfaceSwept, {0, 0, 1}, {nothing}),
        source.surface(VORNSurfaceSwept, {0, 0, 1}, {upright}),
        source.surface(VORNSurfaceSwept, {0, 0, 0}, {flat}),
        source.surface(VORNSurfaceSwept, {}, {}),
        source.surface(VORNSurfaceOffset, {1}, {source.surface(VORNSurfacePlane, {})}),
        source.surface(VORNSurfaceOffset, {}, {}),
        source.surface(VORNSurfaceOffset, {1e200}, {source.surface(VORNSurfacePlane, {1, 2, 3, 0, 1, 0, 0.6, 0, 0.8})}),
    };
    for (VORNIdentifier const& id : cases) {
        SCOPED_TRACE(&id - cases);
        source.geometry(id).spline = net;
        std::unique_ptr<surface> const made = imported(id);
        ASSERT_TRUE(made);
        EXPECT_NEAR(made->eval_position(QEBpar_pos(0.5, 0.5)).z, 7, 1e-12);
    }
    // Called directly, CreateSpun reports the failure. Falling back on the B-spline is up to
    // CreateSurface.
    EXPECT_EQ(importerOf(source, cases[0]).CreateSpun(), VORN_E_FAIL);

    VORNIdentifier const endless = source.surface(VORNSurfaceOffset, {1}, {flat});
    // Following the parts down would never end here. The importer has to notice and give up, or
    // take the B-spline once there is one.
    source.geometry(endless).parts[0] = endless; // stands on itself
    EXPECT_FALSE(imported(endless));
    source.geometry(endless).spline = net;
    EXPECT_NEAR(imported(endless)->eval_position(QEBpar_pos(0.5, 0.5)).z, 7, 1e-12);
    // Arrays fetched from the source have to be given back even on the paths that failed above.
    EXPECT_EQ(source.arraysOut(), 0);
}

TEST_F(ProceduralSurfacesTest, FaultyOffsetsAreMadeAnew) {
    VORNIdentifier const base = source.surface(VORNSurfaceSphere, {2, 1, 2, 3, 0, 1, 0, 1, 0, 0});
    VORNIdentifier const id = source.surface(VORNSurfaceOffset, {1}, {base});
    Ko_OptionDoc::UseNewApi->SetValue(true);
    // The plan counts calls over the whole test, so the expectations depend on the order of the
    // imports: none while the check passes, none while the check fails but the option is off, and
    // then one.
    kernel_test_plan plan;
    imported(id);
    EXPECT_EQ(plan.calls("offset_surface"), 0); // nothing wrong with it

    plan.fail("d3_sf_check", 1, 0, failure::raised);
    Ko_OptionDoc::UseNewApi->SetValue(false);
    imported(id);
    EXPECT_EQ(plan.calls("offset_surface"), 0); // nobody asked
    Ko_OptionDoc::UseNewApi->SetValue(true);
    std::unique_ptr<surface> const kept = imported(id); // another sphere comes: the offset stays as it is
    EXPECT_EQ(plan.calls("offset_surface"), 1);
    ASSERT_TRUE(kept);
    EXPECT_EQ(static_cast<spline&>(*kept).def().type(), off_spl_sur::id());

    auto const add = [&](Gk_BiLinMap const& map, bool sense) {
        VORNIdentifier const sheet = source.surface(saddle(), {1, -1, 0, 1, 1, 0}, sense);
        return source.surface(VORNSurfaceOffset, {0.5}, {sheet}, map, sense);
    };
    // The offset of a saddle has to be replaced by a fitted surface, hence a tolerance in terms of
    // QEBresfit and a definition that is no longer an offset.
    expectEveryWay(source, add, span(0.1, 0.9, 0.1, 0.9), 2 * QEBresfit, [](surface const& made) {
        EXPECT_NE(static_cast<spline const&>(made).def().type(), off_spl_sur::id());
    });
    // The check armed earlier goes on failing, so now the offset is faulty and making it anew
    // fails as well.
    plan.fail("offset_surface", 1, 0, failure::raised);
    EXPECT_FALSE(imported(id)); // and the source has no B-spline of it
}

// A ball rolls between a floor and a wall, along their corner. Its radius may be another one at the wall.
TEST_F(ProceduralSurfacesTest, BlendsTouchBothSupports) {
    VORNIdentifier const floor = source.surface(VORNSurfacePlane, {0, 0, 0, 1, 0, 0, 0, 0, 1});
    VORNIdentifier const turned = source.surface(VORNSurfacePlane, {0, 0, 0, 1, 0, 0, 0, 0, 1}, {}, {}, false);
    VORNIdentifier const wall = source.surface(VORNSurfacePlane, {0, 0, 0, 0, 1, 0, -1, 0, 0}); // looks away
    VORNIdentifier const spine = source.curve(VORN3DCurveLine, {1, 0, 1, 0, 1, 0});
    // The spine runs at x = z = 1, one radius from both planes. The signs tell on which side of a
    // support the ball lies: the floor looks towards it and has 1, the wall looks away and has -1.
    // The floor of the opposite sense needs -1 for the same blend.
    VORNIdentifier const id = source.surface(VORNSurfaceBlend, {1, -1}, {floor, wall, spine});
    int const before = find_option("bl_3curve_evaluator")->as_int();
    for (VORNIdentifier const& blend : {id, source.surface(VORNSurfaceBlend, {-1, -1}, {turned, wall, spine}),
                                        source.surface(VORNSurfaceBlend, {1, -3}, {floor, wall, spine})}) {
        // The morph doubles all lengths, so the spine comes to x = z = 2 and the radii of 1 and 3
        // become 2 and 6.
        auto importer = importerOf(source, blend, VORNMorph3D(2.0));
        ASSERT_EQ(importer.CreateBlend(), VORN_S_OK);
        std::unique_ptr<surface> const made(importer.GetSurface());
        // Where a round section comes nearest to the corner: from its centre at 2 back by 2h along
        // x and z, to about 0.586. With different radii the section isn't round and must miss this
        // place.
        double const deep = 2 - 2 * h;
        // The second number sets how far out the blend touches the floor: -1 gives 2 and -3 gives
        // 6. The touch on the wall stays at a height of 2.
        double const wide = source.geometry(blend).numbers[1] * -2;
        for (QEBposition const& touch : {QEBposition(wide, 5, 0), QEBposition(0, 5, 2)})
            EXPECT_TRUE(made->test_point_tol(touch, QEBresfit)) << touch.x;
        EXPECT_EQ(made->test_point_tol({deep, 5, deep}, QEBresfit), wide == 2);
    }
    // The option is shared by the whole kernel, so importing a blend has to leave it as it was
    // found.
    EXPECT_EQ(find_option("bl_3curve_evaluator")->as_int(), before);

    for (char const* const query : {"GetBlendSurface", "GetPlane", "GetLine"}) {
        // An error from any of these queries has to come back from CreateBlend, with no half-made
        // surface left to fetch.
        source.failNext(query, VORN_E_FAIL);
        auto failing = importerOf(source, id);
        EXPECT_EQ(failing.CreateBlend(), VORN_E_FAIL) << query;
        EXPECT_EQ(failing.GetSurface(), nullptr);
    }
}

TEST_F(ProceduralSurfacesTest, HostileNumbersNeitherCrashNorHang) {
    struct {
        VORNSurfaceType type;
        std::vector<double> numbers, profile;
    } const kinds[] = {
        {VORNSurfaceSwept, {0, 0, 3}, {1, 2, 3, 2, 1, 0}},
        {VORNSurfaceSpun, {0, 0, 1, 0, 0, 1}, {3, 0, 0, 1, 0, 1}},
        {VORNSurfaceOffset, {0.5}, {1, 2, 3, 0, 2, 0, 0, 0, 1}},
    };
    for (bool const simple : {false, true})
        for (auto const& kind : kinds)
            for (std::size_t i = 0; i < kind.numbers.size() + kind.profile.size() + 2; ++i)
                for (double const hostile : {std::numeric_limits<double>::quiet_NaN(), HUGE_VAL, 1e308, 0.0}) {
                    SCOPED_TRACE(testing::Message() << kind.type << ", number " << i << ": " << hostile);
                    Ko_OptionDoc::ApproximateSurf->SetValue(simple);
                    std::vector<double> all = kind.numbers;
                    all.insert(all.end(), kind.profile.begin(), kind.profile.end());
                    all.insert(all.end(), {1, 5}); // the surface's range
                    all[i] = hostile;
                    // Taken after the last insertion, which could have moved the elements and left
                    // the iterators dangling.
                    auto const middle = all.begin() + static_cast<long>(kind.numbers.size()), end = all.end() - 2;
                    VORNIdentifier const part = kind.type == VORNSurfaceOffset
                                                    ? source.surface(VORNSurfacePlane, {middle, end})
                                                    : source.curve(VORN3DCurveLine, {middle, end});
                    std::vector<double> numbers(all.begin(), middle);
                    // Filled up with zeros to nine, the count that spun surfaces have in the other
                    // tests.
                    numbers.resize(9);
                    VORNIdentifier const id = source.surface(kind.type, numbers, {part});
                    source.geometry(id).uRange[0] = end[0];
                    source.geometry(id).uRange[1] = end[1];
                    std::unique_ptr<surface> const made = imported(id);
                    // NaN or infinity in the surface's or the profile's numbers must give no
                    // surface. For 1e308 and 0 either outcome will do, as long as the import
                    // returns.
                    EXPECT_TRUE(!made || std::isfinite(hostile) || i + 2 >= all.size()); // a range can be done without
                    // The parameter found isn't compared with anything. The search has to end,
                    // even on a surface with absurd proportions.
                    if (made) made->param({1, 2, 3});                                    // comes back
                }
}

} // namespace
