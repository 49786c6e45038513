/*
 * Checks how parameter curves on kernel surfaces become curves in space and how ends that nearly
 * meet are mended. The helpers build curves and surfaces straight from poles and knots, so the
 * right answer is at hand: the surface evaluated at the parameter curve. Ko_ParIntCurve refuses by
 * giving an intcurve with no curve in it, curveInSpace by giving null. Ko_RepairGeom changes its
 * argument in place, and copies taken before show whether the change stays there.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <numbers>
#include <string>
#include <vector>

#include "geometry_import/curves/ko_trimgeometry.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/bspline/checks.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/pcurve.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/runtime/test_plan.h"

namespace {

constexpr double pi = std::numbers::pi;

// Poles hold u and v in x and y. There have to be as many knots as poles plus degree plus 1: two
// poles of degree 1 need four, as in {2, 2, 5, 5}. Without weights the curve is not rational and
// gets a null pointer for them.
pcurve trace(surface const& on, int degree, std::vector<QEBposition> const& poles, std::vector<double> const& knots,
             std::vector<double> const& weights = {}) {
    return {bs2_curve_from_ctrlpts(degree, !weights.empty(), 0, 0, int(poles.size()), poles.data(),
                                   weights.empty() ? nullptr : weights.data(), 0, int(knots.size()), knots.data(), 0),
            0, on};
}

// Two flat strips, with a fold along u = 1.
spline net(std::vector<QEBposition> const& points, bool isFoldedInV = false) {
    double const u[] = {0, 0, 1, 2, 2}, v[] = {0, 0, 1, 1};
    int none = 0;
    if (!isFoldedInV)
        return spline(
            bs3_surface_from_ctrlpts(1, 0, 0, none, 3, 1, 0, 0, none, 2, points.data(), nullptr, 0, 5, u, 4, v, 0));
    // The points come with v running fastest, as (u0 v0), (u0 v1), (u1 v0) and so on. With the
    // directions swapped the old u has to run fastest, hence 0, 2, 4 and then 1, 3, 5.
    std::vector<QEBposition> turned;
    for (std::size_t i : {0, 2, 4, 1, 3, 5}) turned.push_back(points[i]);
    return spline(
        bs3_surface_from_ctrlpts(1, 0, 0, none, 2, 1, 0, 0, none, 3, turned.data(), nullptr, 0, 4, v, 5, u, 0));
}

TEST(TrimGeometryTest, TheCurveRunsAsItsParameterCurve) {
    sphere const ball({1, 2, 3}, 10), tinyBall({0, 0, 0}, 1e-3);
    cone const tube({0, 0, 0}, {0, 0, 1}, {10, 0, 0}, 1, 0, 1, 1);
    spline const fold = net({{0, 0, 0}, {0, 4, 1}, {2, 0, 3}, {2, 4, 3}, {4, 0, 0}, {4, 4, -1}});
    spline const across = net({{0, 0, 0}, {0, 4, 1}, {2, 0, 3}, {2, 4, 3}, {4, 0, 0}, {4, 4, -1}}, true);
    QEBposition const wave[] = {{0, 0, 0}, {10, 50, 0}, {30, -40, 0}, {50, 60, 0}, {70, 0, 0}, {90, 30, 0}};
    double const knots[] = {0, 0, 0, 0, 1, 2, 3, 3, 3, 3};
    // wave[2] also stands in the place of wave[3], so two poles already fall together in the
    // profile; the curve made from it must have no coincident poles all the same.
    QEBposition const twice[] = {wave[0], wave[1], wave[2], wave[2], wave[4], wave[5]};
    auto const raised = [&](QEBposition const* poles) {
        intcurve const profile(bs3_curve_from_ctrlpts(3, 0, 0, 0, 6, poles, nullptr, 0, 10, knots, 0), 0);
        // The profile runs in u over its knots from 0 to 3, and the unit vector (0, 0.6, 0.8)
        // carries it along v. A line at v = 4 is thus the profile moved by 4 times that vector.
        return spline(new sum_spl_sur(profile, straight({0, 0, 0}, {0, 0.6, 0.8}), {0, 3}, {0, 9}));
    };
    spline const wall = raised(wave), crowded = raised(twice);
    wall.sur(QEBresfit); // others may have asked for an approximation
    // The ranges begin at 2 and not at 0, so a curve laid over a range of its own is noticed. The
    // corner's inner knot at 3 splits the range unevenly, into 1 and 2.
    std::vector<double> const line{2, 2, 5, 5}, corner{2, 2, 3, 5, 5}, arc{2, 2, 2, 5, 5, 5};
    struct {
        char const* name;
        surface const& on;
        int degree;
        std::vector<QEBposition> poles;
        std::vector<double> knots;
        double tolerance; // a parameter line is exact
        std::vector<double> weights = {};
    } const cases[] = {
        {"meridian", ball, 1, {{-1, 0.5, 0}, {1, 0.5, 0}}, line, 1e-5},
        {"meridian downwards", ball, 1, {{1, 0.5, 0}, {-1, 0.5, 0}}, line, 1e-5},
        {"whole parallel", ball, 1, {{0.5, -pi, 0}, {0.5, pi, 0}}, line, 1e-5},
        {"meridian, unevenly", ball, 2, {{-1, 0.5, 0}, {0.8, 0.5, 0}, {1, 0.5, 0}}, arc, 1e-3},
        {"meridian, weighted", ball, 2, {{-1, 0.5, 0}, {0, 0.5, 0}, {1, 0.5, 0}}, arc, 1e-3, {1, 3, 1}},
        {"line up a tube", tube, 1, {{-5, 1, 0}, {9, 1, 0}}, line, 1e-5},
        {"profile of a wall", wall, 1, {{0, 4, 0}, {3, 4, 0}}, line, 1e-6},
        {"profile with two poles in one", crowded, 1, {{0, 4, 0}, {3, 4, 0}}, line, 1e-5},
        {"helix", tube, 1, {{0, 0, 0}, {1, 6, 0}}, line, 2e-6},
        {"long helix", tube, 1, {{0, 0, 0}, {1, 200, 0}}, line, 2e-3},
        {"longer helix", tube, 1, {{0, 0, 0}, {1, 400, 0}}, line, 1e-2},
        {"bend", tube, 2, {{0, 0, 0}, {1, 2, 0}, {2, 0, 0}}, arc, 1e-3},
        {"from a standstill", tube, 2, {{0, 0, 0}, {0, 0, 0}, {2, 2, 0}}, arc, 1e-3},
        {"on a tiny ball", tinyBall, 1, {{0, 0, 0}, {1, 1, 0}}, line, 1e-8},
        {"corner", tube, 1, {{0, 0, 0}, {1, 2, 0}, {2, 0, 0}}, corner, 1e-3},
        {"over a fold", fold, 1, {{0.2, 0.1, 0}, {1, 0.4, 0}, {1.8, 0.3, 0}}, corner, 1e-3},
        {"beyond the surface", fold, 1, {{0.5, -0.1, 0}, {0.5, 1.1, 0}}, line, 1e-3},
        {"over a fold the other way", across, 1, {{0.1, 0.2, 0}, {0.4, 1, 0}, {0.3, 1.8, 0}}, corner, 1e-3},
        {"back over a fold", fold, 1, {{1.8, 0.1, 0}, {1, 0.4, 0}, {0.2, 0.3, 0}}, corner, 1e-3},
    };
    for (auto const& row : cases)
        for (bool const reversed : {false, true}) {
            SCOPED_TRACE(row.name + std::string(reversed ? ", reversed" : ""));
            pcurve equation = trace(row.on, row.degree, row.poles, row.knots, row.weights);
            if (reversed) {
                equation.negate();
                // The same shift would take the end of a meridian from u = 1 to 2, past the pole
                // at pi / 2, and the end on the fold from 1.8 to 2.8, off its net. The tube is
                // known by its address, since the rows hold references.
                if (&row.on == &tube) equation.set_offset({1, 2});
            }
            QEBinterval const range = equation.param_range();
            intcurve const made(Ko_ParIntCurve(equation, 5).make_int_cur());
            ASSERT_TRUE(made.cur_present());
            EXPECT_GT(bs3_curve_degree(made.cur()), 1); // else it would count as a polyline
            std::unique_ptr<check_status_list> const asked(check_status_list::add_error(check_coincident_ctrlpts));
            std::unique_ptr<check_status_list> const found(bs3_curve_check(made.cur(), made, asked.get()));
            EXPECT_FALSE(found);
            EXPECT_TRUE(made.param_range() == range);
            pcurve const own(made, 1);
            auto const at = [&](double t) { return row.on.eval_position(equation.eval(t)); };
            double off = 0, apart = 0;
            for (int i = 0; i <= 200; ++i) {
                double const t = range.interpolate(i / 200.0);
                off = std::max(off, made.eval_position(t).distance_to_point(at(t)));
                // The curve's first parameter curve has to agree with the given one at equal t,
                // not just trace the same line.
                apart = std::max(apart, (own.eval(t) - equation.eval(t)).len());
            }
            EXPECT_LE(off, row.tolerance);
            EXPECT_LE(apart, 1e-9);

            // The slopes, also beside corners and folds.
            for (double const knot : row.knots)
                for (int const way : {1, -1}) {
                    // Reversing negates the parameter, so the knot at 3 lies at -3. The first knot
                    // can be tried forwards only and the last backwards only, which the next line
                    // sees to.
                    double const t = reversed ? -knot : knot, h = 1e-6;
                    if (!(t + way * h > range.low() && t + way * h < range.high())) continue;
                    QEBvector slope, *slopes[] = {&slope};
                    made.evaluate(t, NULL_REF, slopes, 1, way > 0 ? 0 : 1);
                    // Backwards both the difference and way change sign, so the quotient still
                    // points forwards, as the slope does.
                    QEBvector const wanted = (at(t + way * h) - at(t)) * (way / h);
                    if (wanted.len() <= 1e-4) continue; // it stands still
                    EXPECT_LE((slope - wanted).len(), 1e-2 * wanted.len()) << t << " " << way;
                }
        }
}

TEST(TrimGeometryTest, ALoopOfSeveralStretchesIsClosed) {
    sphere const ball({0, 0, 0}, 10);
    // The inner knots at 1 and 2 are corners, so the curve is made of three stretches, and the
    // last must end where the first one starts.
    pcurve const loop = trace(ball, 1, {{0, 0, 0}, {0.3, 0, 0}, {0, 0.3, 0}, {0, 0, 0}}, {0, 0, 1, 2, 3, 3});
    EXPECT_TRUE(intcurve(Ko_ParIntCurve(loop, 5).make_int_cur()).closed());
}

TEST(TrimGeometryTest, StretchesWithoutLengthAreAbsorbed) {
    sphere const ball({0, 0, 0}, 10);
    std::vector<double> const knots{0, 0, 1, 2, 3, 3};
    QEBposition const a{0, 0, 0}, b{0.3, 0.4, 0}, c{0.5, 0, 0};
    for (auto const& poles :
         std::vector<std::vector<QEBposition>>{{a, a, b, c}, {a, b, b, c}, {a, b, c, c}, {a, a, a, a}}) {
        pcurve const equation = trace(ball, 1, poles, knots);
        intcurve const made(Ko_ParIntCurve(equation, 5).make_int_cur());
        ASSERT_TRUE(made.cur_present());
        EXPECT_TRUE(made.param_range() == equation.param_range());
        for (double const t : {0.0, 3.0})
            EXPECT_LE(made.eval_position(t).distance_to_point(ball.eval_position(equation.eval(t))), 1e-6);
        // In {a, a, b, c} the first stretch has no length, yet at t = 0.5 the curve has to be
        // moving: the stretches with length take over its share of the range. Only the row of four
        // equal poles, the one that ends at a, must stand still.
        for (double const t : {0.5, 1.5, 2.5}) EXPECT_EQ(made.eval_deriv(t).len() > 1e-3, poles[3].x != a.x) << t;
    }
}

TEST(TrimGeometryTest, NothingComesOfAParameterCurveThatGoesAstray) {
    sphere const ball({0, 0, 0}, 10);
    plane const floor({0, 0, 0}, {0, 0, 1});
    // An end at v = 1e8 means about 16 million turns round the ball, and 1e300 overflows when
    // squared. An intcurve still comes back, but with no curve in it.
    for (double const v : {1e8, 1e150, 1e300}) {
        pcurve const spiral = trace(ball, 1, {{0, 0, 0}, {1, v, 0}}, {0, 0, 1, 1});
        EXPECT_FALSE(intcurve(Ko_ParIntCurve(spiral, 5).make_int_cur()).cur_present()) << v;
    }
    pcurve const far = trace(floor, 1, {{0, 0, 0}, {1e200, 1e200, 0}}, {0, 0, 1, 1});
    EXPECT_FALSE(intcurve(Ko_ParIntCurve(far, 5).make_int_cur()).cur_present());
    EXPECT_FALSE(intcurve(Ko_ParIntCurve(pcurve(), 5).make_int_cur()).cur_present());
}

// There and back it is at its start again, and yet no point.
TEST(TrimGeometryTest, OnlyWhatHasLengthIsACurveInSpace) {
    sphere const ball({0, 0, 0}, 10);
    struct {
        char const* name;
        std::vector<QEBposition> poles;
        bool isCurve;
    } const cases[] = {
        {"along a pole", {{pi / 2, 0, 0}, {pi / 2, 1, 0}, {pi / 2, 2, 0}}, false},
        {"there and back", {{0, 0, 0}, {0.3, 0.1, 0}, {0, 0, 0}}, true},
        {"back over its start", {{0.3, 0, 0}, {0, 0, 0}, {0.3, 0, 0}, {0, 0.3, 0}, {0.3, 0.3, 0}}, true},
    };
    for (auto const& [name, poles, isCurve] : cases) {
        SCOPED_TRACE(name);
        std::vector<double> knots{0};
        for (std::size_t i = 0; i < poles.size(); ++i) knots.push_back(double(i));
        knots.push_back(knots.back());
        double const high = knots.back();
        // Three poles give the knots 0, 0, 1, 2, 2 and the part from 0.1 to 1.9. There and back,
        // both ends of that part lie in the same place, so the distance between them can't tell
        // whether the curve has length.
        QEBinterval const part(poles.size() > 3 ? 0.0 : 0.1, poles.size() > 3 ? high : high - 0.1);
        std::unique_ptr<intcurve> const made = curveInSpace(trace(ball, 1, poles, knots), part);
        EXPECT_EQ(made != nullptr, isCurve);
        EXPECT_TRUE(!made || made->param_range() == part);
    }
}

TEST(TrimGeometryTest, AParameterCurveEndsOnThePoleThatItJustMisses) {
    sphere const ball({0, 0, 0}, 10);
    // On radius 10 this is 5e-6 in space and is mended; the 3e-6 in the table is 3e-5 in space and
    // stays as it is.
    double const off = 5e-7;
    struct {
        QEBpar_pos end, repaired;
    } const cases[] = {
        {{-pi / 2 + off, 1}, {-pi / 2, 1}},
        {{pi / 2 - off, 1}, {pi / 2, 1}},
        {{pi / 2 - 3e-6, 1}, {pi / 2 - 3e-6, 1}},
        {{1, pi - off}, {1, pi - off}}, // a seam is no pole
    };
    for (auto const& [end, repaired] : cases)
        for (bool const last : {false, true}) {
            // The middle one lies just as near to the pole of the ball but is no end, so repair
            // must leave it alone.
            std::vector<QEBposition> poles{{end.u, end.v, 0}, {pi / 2 - off, 0, 0}, {0, 0, 0}};
            if (last) std::swap(poles.front(), poles.back());
            pcurve equation = trace(ball, 2, poles, {0, 0, 0, 1, 1, 1});
            pcurve const before = equation;
            Ko_RepairGeom::repair(equation);
            QEBpar_pos const now = equation.eval(last ? 1 : 0);
            EXPECT_TRUE(now.u == repaired.u && now.v == repaired.v) << now.u << " " << now.v;
            EXPECT_EQ(equation.cur()->get_cur()->point(1).x, pi / 2 - off);
            EXPECT_EQ(before.eval(last ? 1 : 0).u, end.u) << "a copy changed too";
        }
}

// Ends that were meant to meet do so afterwards.
TEST(TrimGeometryTest, CurvesAndSurfacesAreClosed) {
    auto const ring = [](double size, double gap = 5e-7) {
        // Start and end are gap apart: 5e-7 gets closed, and 1e-4 stays open.
        std::vector<QEBposition> const points{{0, 0, 0}, {size, 0, 0}, {size, size, 0}, {0, size, 0}, {0, gap, 0}};
        double const knots[] = {0, 0, 0, 0, 1, 2, 2, 2, 2};
        return bs3_curve_from_ctrlpts(3, 0, 0, 0, 5, points.data(), nullptr, 0, 9, knots, 0);
    };
    intcurve loop(ring(4), 0), slit(ring(4, 1e-4), 0);
    intcurve const before = loop;
    EXPECT_FALSE(loop.closed());
    Ko_RepairGeom::repair(loop);
    Ko_RepairGeom::repair(slit);
    EXPECT_TRUE(loop.closed());
    EXPECT_FALSE(before.closed()) << "a copy changed too";
    EXPECT_FALSE(slit.closed());

    kernel_test_plan plan;
    // At a size of 2e-5 the curve is passed over before the kernel's check is called.
    intcurve speck(ring(2e-5), 0);
    Ko_RepairGeom::repair(speck);
    EXPECT_EQ(plan.calls("d3_cu_check"), 0);
    // The error is raised inside the kernel and must not come out of repair.
    plan.fail("d3_cu_check", 1, 1, failure::raised);
    Ko_RepairGeom::repair(loop);

    spline sleeve = net({{0, 0, 0}, {0, 0, 9}, {4, 0, 0}, {4, 0, 9}, {0, 5e-7, 0}, {0, 5e-7, 9}});
    EXPECT_FALSE(sleeve.closed_u());
    VORNEventRecorder events;
    Ko_RepairGeom::repair(sleeve);
    EXPECT_TRUE(sleeve.closed_u());
    spline open = net({{0, 0, 0}, {0, 0, 9}, {4, 0, 0}, {4, 0, 9}, {0, 1e-4, 0}, {0, 1e-4, 9}});
    Ko_RepairGeom::repair(open);
    EXPECT_FALSE(open.closed_u());
    events.Clear();
    // A sleeve that is closed already still goes through the check, which leaves two lines in the
    // log; when the kernel raises an error in it, one is missing. Clearing first keeps earlier
    // repairs out of the count.
    Ko_RepairGeom::repair(sleeve);
    EXPECT_EQ(events.GetLines().size(), 2u);
    plan.fail("d3_sf_check", 1, 1, failure::raised);
    events.Clear();
    Ko_RepairGeom::repair(sleeve);
    EXPECT_EQ(events.GetLines().size(), 1u) << "the check did not end";
}

} // namespace
