/*
 * Checks the repairs of faulty curves in wires and face borders, and the splitting of whole wires
 * into their edges. A test takes a body's text with text_of, runs a repair through
 * Ko_PostProcessUtil and takes the text again: equal texts mean that nothing was touched,
 * different ones that something was mended. What was mended is measured against values read before
 * the repair, and often repaired once more to show that a second run changes nothing. Where the
 * kernel itself has to fail, a kernel_test_plan is set up just before the call under test.
 */
#include <gtest/gtest.h>

#include "cleanup/body_cleanup.h"
#include "cleanup/tolerances/edge_repairs.h"
#include "geometry_import/curves/ko_crvapproxutil.h"
#include "model/ko_bodytag.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/cleanup/faulty_wires.h"
#include "tests/support/body_variants.h"
#include "tests/support/soundness.h"
#include "tests/support/spline_bodies.h"
#include "tests/support/structure.h"

namespace {

// The name serves twice: in failure messages, and as the key by which a case says which steps are
// meant for it.
struct Step {
    char const* name;
    bool (Ko_PostProcessUtil::*run)();
};
Step const irregular{"irregular", &Ko_PostProcessUtil::fixfreeCurveIrregularity};
Step const crossing{"self-crossing, cut down", &Ko_PostProcessUtil::fixfreeCurveSelfInterxn};
Step const leftIrregular{"left over, irregular", &Ko_PostProcessUtil::fixLeftOverCurveIrreg};
Step const leftCrossing{"left over, self-crossing", &Ko_PostProcessUtil::fixLeftOverCurveSelfInt};
Step const allSteps[] = {irregular, crossing, leftIrregular, leftCrossing};

// Each call makes its own Ko_PostProcessUtil, so nothing but the body passes from one step to the
// next.
bool run(Step const& step, BODY* body) { return (Ko_PostProcessUtil(Ko_BodyTag::of(body)).*step.run)(); }

// The same, but its edge ends before the loop.
BODY* loopingBeyondItsEnd() {
    BODY* const body = looping();
    EDGE* const edge = edgeOf(body);
    // The new end and its position are both taken before the range is cut: of a range from 0 to 10
    // the edge would keep 0 to 2. The vertex moves to where the curve is at that parameter, or
    // edge and vertex would part and the body would have a second fault. The curve itself is not
    // cut and still runs on into its loop.
    QEBinterval const range = edge->param_range();
    double const end = range.interpolate(0.2);
    edge->end()->geometry()->set_coords(edge->position_at(end));
    edge->set_param_range(QEBinterval(range.low(), end));
    return body;
}

TEST(WireCurves, SoundBodiesStayAsTheyAre) {
    auto const check = [](BODY* body) {
        std::string const before = text_of(body);
        // True is expected although there is nothing to mend, so the result alone does not tell
        // whether a body was changed.
        for (Step const& step : allSteps) EXPECT_TRUE(run(step, body));
        EXPECT_EQ(text_of(body), before);
    };
    forEachBody(sample_bodies(), check);
    forEachBody(furtherShapes, check);
}

TEST(WireCurves, FaultyOnesAreMendedByTheirSteps) {
    // A fault may have two steps meant for it. Either must mend it alone, as each combination
    // below starts from a new body.
    struct {
        sample_body fault;
        std::vector<char const*> meant;
        bool losesItsLoop;
    } const cases[] = {
        {{"halting", halting}, {irregular.name, leftIrregular.name}, false},
        {{"looping", looping}, {leftCrossing.name}, true},
        {{"looping beyond its end", loopingBeyondItsEnd}, {crossing.name, leftCrossing.name}, false},
    };
    for (auto const& each : cases)
        for (BodyVariant const& variant : bodyVariants)
            for (Step const& step : allSteps) {
                SCOPED_TRACE(testing::Message() << each.fault.name << ", " << variant.name << ", " << step.name);
                BODY* const body = variant.apply(each.fault.make());
                EDGE* const edge = edgeOf(body);
                std::string const faulty = text_of(body);
                // Read now, because the repair may change the curve under the edge. The EDGE
                // itself has to survive the step, as it is used again afterwards.
                QEBinterval const range = edge->param_range();
                QEBposition const start = edge->position_at(range.low()), end = edge->position_at(range.high());
                double const length = edge->length();
                EXPECT_TRUE(run(step, body));
                // This compares pointers, not letters. It works because the cases and allSteps
                // take their names from the same four Step constants; a name typed anew in a case
                // might not be found.
                if (std::count(each.meant.begin(), each.meant.end(), step.name) == 0) {
                    EXPECT_EQ(text_of(body), faulty);
                    continue;
                }
                std::string const mended = text_of(body);
                EXPECT_NE(mended, faulty);
                // The parameter range must stay exactly as it was, while the ends may move by less
                // than QEBresabs. Otherwise the edge would no longer fit its vertices.
                EXPECT_TRUE(edge->param_range() == range);
                EXPECT_LT(start.distance_to_point(edge->position_at(range.low())), QEBresabs);
                EXPECT_LT(end.distance_to_point(edge->position_at(range.high())), QEBresabs);
                EXPECT_EQ(flawsOf(body), "");
                EXPECT_FALSE(Ko_CrvApproxUtil::CheckCurve(detail::curve_of(edge), check_irregular));
                // Losing a loop shortens the edge, so there up to half of the length may go.
                // Elsewhere a thousandth is allowed: for a length of 40 that is 0.04 instead of
                // 20.
                EXPECT_NEAR(edge->length(), length, (each.losesItsLoop ? 0.5 : 1e-3) * length);
                EXPECT_TRUE(run(step, body));
                EXPECT_EQ(text_of(body), mended);
            }
}

// Its short ends cross each other. Without the loop, nearly nothing would be left.
TEST(WireCurves, ALoopThatIsMostOfTheCurveStays) {
    std::vector<QEBposition> points;
    // 65 points on a circle of radius 10, at angles from -0.1 to 6.3. A full turn is about 6.283,
    // so the ends overlap by some 0.117, which is 1.2 of a length of 64.
    for (int i = -1; i <= 63; ++i) points.emplace_back(10 * std::sin(0.1 * i), -10 * std::cos(0.1 * i), 0);
    BODY* const body = wireThrough(points);
    // Without a crossing the step would have nothing to do, and an unchanged body would prove
    // nothing.
    ASSERT_TRUE(Ko_CrvApproxUtil::CheckCurve(detail::curve_of(edgeOf(body)), check_self_intersecting));
    std::string const before = text_of(body);
    EXPECT_TRUE(run(leftCrossing, body));
    EXPECT_EQ(text_of(body), before);
}

// In metres a wave of some millimetres is as short as a fit is loose in millimetres.
TEST(WireCurves, KeepTheirBendsInAnyUnit) {
    for (double const unit : {1.0, 1e-3}) {
        BODY* const body = moved(halting(), scale_transf(unit, unit, unit));
        EDGE* const edge = edgeOf(body);
        std::vector<QEBposition> before;
        // 1001 points from one end of the range to the other, kept as the shape to compare with
        // once the curve is mended.
        for (int i = 0; i <= 1000; ++i) before.push_back(edge->position_at(edge->param_range().interpolate(0.001 * i)));
        EXPECT_TRUE(run(irregular, body));
        EXPECT_FALSE(Ko_CrvApproxUtil::CheckCurve(detail::curve_of(edge), check_irregular));
        // Each old point is dropped onto the new curve instead of being compared at its old
        // parameter, because a mended curve may run through the same shape at another pace.
        for (QEBposition const& point : before) {
            QEBposition foot;
            detail::curve_of(edge)->point_perp(point, foot);
            // The bound shrinks with the body: 0.02 at full size, 0.00002 at a thousandth. A fixed
            // bound of 0.02 would let the small wave be flattened unnoticed.
            ASSERT_LT(foot.distance_to_point(point), 0.02 * unit);
        }
    }
}

TEST(BorderCurves, OfAFaceAloneLoseTheirLoops) {
    // Hides the function run of this file, since this repair is not one of the steps above and is
    // called by itself.
    auto const run = [](BODY* body) { return Ko_PostProcessUtil(Ko_BodyTag::of(body)).fixLeftOverCurveSelfIntTrim(); };
    for (BodyVariant const& variant : bodyVariants) {
        SCOPED_TRACE(variant.name);
        BODY* const body = variant.apply(withLoopInItsBorder());
        // A plain square of 10 by 10 put through the same variant, so that whatever the variant
        // does to areas is in both values.
        double const area = areaOf(variant.apply(make_sheet(
            plane({0, 0, 0}, QEBunit_vector(0, 0, 1)), QEBpar_box(QEBinterval(0.0, 10.0), QEBinterval(0.0, 10.0)))));
        EXPECT_TRUE(run(body));
        EXPECT_EQ(flawsOf(body), "");
        // For an area of 100 this expects 93.33, give or take 0.2.
        EXPECT_NEAR(areaOf(body), (1 - 0.2 / 3) * area, 2e-3 * area); // less what the side bulges inwards
        EXPECT_FALSE(Ko_CrvApproxUtil::CheckCurve(detail::curve_of(edgeOf(body)), check_self_intersecting));
        std::string const mended = text_of(body);
        EXPECT_TRUE(run(body));
        EXPECT_EQ(text_of(body), mended);
    }
    // A solid is refused with false, unlike a sound wire, for which the steps return true.
    BODY* const solid = ofSplines(make_cube());
    std::string const before = text_of(solid);
    EXPECT_FALSE(run(solid));
    EXPECT_EQ(text_of(solid), before);
}

// Wires as wholes

TEST(Wires, AreSplitAtTheirCorners) {
    // Of degree 1, the curve runs straight from point to point. Its inner knots 1 and 2 are the
    // corners at (4, 0, 0) and (4, 3, 0), which leaves three edges.
    QEBposition const points[] = {{0, 0, 0}, {4, 0, 0}, {4, 3, 0}, {0, 3, 5}};
    double const knots[] = {0, 0, 1, 2, 3, 3};
    BODY* const body =
        wireOf(intcurve(bs3_curve_from_ctrlpts(1, 0, 0, 0, 4, points, nullptr, QEBresabs, 6, knots, QEBresnor), 0.0));
    auto const run = [](BODY* each) { return Ko_PostProcessUtil(Ko_BodyTag::of(each)).SplitWireEdgeAtDisc(); };
    EXPECT_TRUE(run(body));
    EXPECT_EQ(edgesOf(body).count(), 3);
    EXPECT_EQ(flawsOf(body), "");
    std::string const split = text_of(body);
    EXPECT_TRUE(run(body));
    EXPECT_EQ(text_of(body), split);
    EXPECT_FALSE(run(make_cube()));
}

// Expects success in every case, also when the wire stays whole. The list then holds the body that
// was given, so callers tell the cases apart by what they get back.
std::vector<BODY*> explode(BODY* body) {
    ENTITY_LIST pieces;
    EXPECT_TRUE(Ko_PostProcessUtil(Ko_BodyTag::of(body)).ExplodeFaultyWireBody(pieces));
    std::vector<BODY*> found;
    for (ENTITY* const piece : pieces) found.push_back(static_cast<BODY*>(piece));
    return found;
}

// Its second edge ends beside its vertex.
BODY* faultyWire() {
    BODY* const body = make_wire({{0, 0, 0}, {4, 0, 0}, {8, 3, 0}, {8, -3, 0}}, {{0, 1}, {1, 2}, {1, 3}});
    auto* const edge = static_cast<EDGE*>(edgesOf(body)[1]);
    // The range is put back after the vertex has moved, so the edge goes on ending where it did,
    // 0.01 away from its vertex.
    QEBinterval const range = edge->param_range();
    edge->end()->geometry()->set_coords(edge->end_position() + QEBvector(0, 0, 0.01));
    edge->set_param_range(range);
    return body;
}

TEST(Wires, FaultyOnesFallIntoTheirEdges) {
    for (BodyVariant const& variant : bodyVariants) {
        SCOPED_TRACE(variant.name);
        BODY* const body = variant.apply(faultyWire());
        decorate({body}, {.name = "wire"});
        QEBGROUP* const layer = decorate(entries_of(edgesOf(body)), {.layer = 4})[0];
        ENTITY_LIST corners;
        get_vertices(body, corners);
        QEBGROUP* const set = decorate(entries_of(corners), {.selection_set = "corners"})[0];
        // Has to be taken before the wire is exploded, as the body is dead afterwards.
        auto const whole = boxOf(body);
        std::vector<BODY*> const pieces = explode(body);
        EXPECT_TRUE(body->dead());
        ASSERT_EQ(pieces.size(), 3u);
        ENTITY_LIST all;
        for (BODY* const piece : pieces) {
            all.add(piece);
            EXPECT_EQ(flawsOf(piece), "");
            EXPECT_EQ(edgesOf(piece).count(), 1);
            EXPECT_TRUE(piece->first_attribute()); // its name
            // The groups were made for the edges and vertices of the whole wire. Those of the
            // pieces must be members too, or layers and selection sets would lose them. A lookup
            // gives a negative index for what is not in the list.
            EXPECT_GE(layer->members().lookup(edgesOf(piece)[0]), 0);
            auto const* const edge = static_cast<EDGE*>(edgesOf(piece)[0]);
            EXPECT_GE(set->members().lookup(edge->start()), 0);
            EXPECT_GE(set->members().lookup(edge->end()), 0);
            EXPECT_EQ(explode(piece), std::vector<BODY*>{piece});
        }
        QEBposition low, high;
        api_get_entity_box(all, nullptr, low, high);
        // The bound is wider than the 0.01 by which faultyWire moves its vertex, as the box may
        // change by that much.
        EXPECT_LT(low.distance_to_point(whole.first), 0.05);
        EXPECT_LT(high.distance_to_point(whole.second), 0.05);
    }
}

// In its second lump every edge finds a body of its own, and nothing of the lump stays behind.
TEST(Wires, NoEdgeIsLostWhenOneCannotBeCopied) {
    for (auto const& [step, failing] : std::initializer_list<std::pair<char const*, int>>{
             {"copy_single_entity", 1}, {"copy_single_entity", 2}, {"copy_single_entity", 3}, {"api_make_ewire", 2}}) {
        SCOPED_TRACE(testing::Message() << step << ", " << failing);
        BODY* const body = faultyWire();
        // Two sound edges beside the three of the faulty wire, hence five pieces. The lump is
        // detached from the body it was made in before it is appended, so that it never belongs to
        // two.
        LUMP* const second = make_wire({{0, 9, 0}, {4, 9, 0}, {8, 9, 3}}, {{0, 1}, {1, 2}})->lump();
        detail::detach(second);
        detail::append(body, second);
        // Set only when both lumps are built, so that the failure meets the exploding and not the
        // making of the wire.
        kernel_test_plan plan;
        plan.fail(step, 1, failing);
        std::vector<BODY*> const pieces = explode(body);
        ASSERT_EQ(pieces.size(), 5u);
        // Here the given body is not deleted. It comes last and keeps a single edge, so it counts
        // as one of the five.
        EXPECT_EQ(pieces.back(), body);
        for (BODY* const piece : pieces) {
            EXPECT_EQ(edgesOf(piece).count(), 1);
            EXPECT_EQ(flawsOf(piece), "");
        }
    }
}

TEST(Wires, StayWholeWhenTheyCannotBeDeleted) {
    BODY* const body = faultyWire();
    std::string const before = text_of(body);
    kernel_test_plan plan;
    // If the old body cannot go, pieces beside it would double its edges. So the call hands back
    // the body alone, unchanged, and still succeeds.
    plan.fail("api_del_entity");
    EXPECT_EQ(explode(body), std::vector<BODY*>{body});
    EXPECT_EQ(text_of(body), before);
}

TEST(Wires, SoundBodiesStayWhole) {
    forEachBody(sample_bodies(), [](BODY* body) {
        std::string const before = text_of(body);
        EXPECT_EQ(explode(body), std::vector<BODY*>{body});
        EXPECT_EQ(text_of(body), before);
    });
    // Without a body there is nothing to hand back, and the result is false.
    ENTITY_LIST none;
    EXPECT_FALSE(Ko_PostProcessUtil(nullptr).ExplodeFaultyWireBody(none));
}

} // namespace
