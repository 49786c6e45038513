// Parts whose faces are cut on the way: round, creased and drawn ones, with edges beside their surfaces as files have
// them.
#include "tests/road/road.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/support/shaping.h"
#include "tests/support/soundness.h"

namespace {

double constexpr height = 30;

// The corners of a star, with as many decimals as a file may have, and the first one again.
std::vector<QEBposition> starOf(int corners) {
    std::vector<QEBposition> points;
    for (int i = 0; i <= corners; ++i) {
        double const angle = 2 * std::numbers::pi * (i % corners) / corners, radius = i % 2 ? 16 : 20;
        points.emplace_back(std::round(radius * std::cos(angle) * 1e4) / 1e4,
                            std::round(radius * std::sin(angle) * 1e4) / 1e4, 0);
    }
    return points;
}

// Its wall is one face round a drawn surface that closes at a corner, without a seam.
BODY* drawnStar(int corners) {
    std::vector<QEBposition> const points = starOf(corners);
    std::vector<double> knots{0};
    for (int i = 0; i <= corners; ++i) knots.push_back(i);
    knots.push_back(corners);
    intcurve const foot(bs3_curve_from_ctrlpts(1, 0, 0, 0, corners + 1, points.data(), nullptr, QEBresabs, corners + 3,
                                               knots.data(), QEBresnor),
                        0.0);
    QEBinterval const turn(0, corners);
    QEBvector const rise(0, 0, height);
    std::unique_ptr<curve> const top(foot.copy_curve(translate_transf(rise)));
    VERTEX *const low = vertex_at(points[0]), *const high = vertex_at(points[0] + rise);
    EDGE *const rim = new EDGE(low, low, make_curve(foot), 0, 9, turn), *const lid = new EDGE(
                                                                            high, high, make_curve(*top), 0, 9, turn);
    QEBunit_vector const up(0, 0, 1);
    spline const wall(new sum_spl_sur(foot, straight({0, 0, 0}, up), turn, QEBinterval(0, height)));
    FACE* const side = make_face(wall, {{{rim, 0}}, {{lid, 1}}});
    double const last = corners;
    rim->coedge()->set_geometry(detail::straight_pcurve(wall, {0, 0}, {last, 0}, turn));
    lid->coedge()->set_geometry(detail::straight_pcurve(wall, {last, height}, {0, height}, -turn));
    BODY* const body = make_body(
        {side, make_face(plane({0, 0, 0}, -up), {{{rim, 1}}}), make_face(plane({0, 0, height}, up), {{{lid, 0}}})});
    settle_ends({rim, lid});
    return body;
}

measures starMeasures(int corners) {
    std::vector<QEBposition> const points = starOf(corners);
    double base = 0, round = 0;
    for (int i = 0; i < corners; ++i) {
        base += (points[i].x * points[i + 1].y - points[i].y * points[i + 1].x) / 2;
        round += points[i].distance_to_point(points[i + 1]);
    }
    return {2 * base + round * height, base * height};
}

// The part with its seam of this number beside the face.
BODY* withSeamOff(real_part const& part, int number, double distance) {
    BODY* const body = part.make();
    for (ENTITY* const entity : edgesOf(body)) {
        auto* const edge = static_cast<EDGE*>(entity);
        std::vector<COEDGE*> const sides = detail::ring(edge);
        if (sides.size() != 2 || sides[0]->loop() != sides[1]->loop() || number-- > 0) continue;
        move_curve(edge, {distance, 0, 0});
        return body;
    }
    return nullptr;
}

class CutsTest : public RoadsTest {
protected:
    void expectKept(BODY* body, measures const& expected, double off, Format const& from,
                    std::initializer_list<VORNOption*> options) {
        for (double const millimetres : {1.0, 1000.0}) {
            SCOPED_TRACE(testing::Message() << "a unit of " << millimetres << " mm");
            choose(from, targetFormats[std::size(targetFormats) - 1]);
            for (VORNOption* const option : options) option->SetValue(true);
            save_info->set_units(millimetres);
            BODY* copy = nullptr;
            ASSERT_TRUE(api_copy_body(body, copy).ok());
            moved(copy, scale_transf(1 / millimetres, 1 / millimetres, 1 / millimetres));
            Target const target = goOutAndComeBack(Target(new VORNTolmDocument(list_of({copy}))), false,
                                                   millimetres == 1 ? VORNUnitMillimetre : VORNUnitMetre);
            std::vector<BODY*> const arrived = bodiesAmong(entitiesOf(target));
            ASSERT_EQ(arrived.size(), 1u);
            EXPECT_EQ(flawsOf(arrived[0]), "");
            double const accuracy = 1e-5 + 10 * off / std::sqrt(expected.area);
            EXPECT_NEAR(areaOf(arrived[0]) * std::pow(millimetres, 2), expected.area, accuracy * expected.area);
            EXPECT_NEAR(volumeOf(arrived[0]) * std::pow(millimetres, 3), expected.volume, accuracy * expected.volume);
        }
        EXPECT_TRUE(isWhole);
    }
    kernel_test_plan const unitIsPutBack;
};

TEST_F(CutsTest, ADrawnWallComesApartAtItsCorners) {
    Format const& step = sourceFormats[6];
    for (int const corners : {4, 10, 300}) {
        SCOPED_TRACE(corners);
        expectKept(drawnStar(corners), starMeasures(corners), 0, step, {});
    }
}

TEST_F(CutsTest, ASeamMayLieBesideItsFace) {
    Format const& any = sourceFormats[std::size(sourceFormats) - 1];
    for (real_part const& part : real_parts())
        for (int seam : {0, 3})
            for (double const off : {-0.004, 0.016}) {
                SCOPED_TRACE(testing::Message() << part.name << ", seam " << seam << " off by " << off);
                BODY* const body = withSeamOff(part, seam, off);
                if (!body) continue;
                measures const expected{part.area, part.volume};
                expectKept(body, expected, std::abs(off), any, {Ko_OptionDoc::SplitPeriodicPreProcess});
                expectKept(body, expected, std::abs(off), any,
                           {Ko_OptionDoc::ConvertSpline, Ko_OptionDoc::ConicAsNUBS});
            }
}

} // namespace
