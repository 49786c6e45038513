/*
 * Runs doStandardRepair on bodies that are sound, damaged on purpose, or met by a kernel call that
 * is made to fail. Each test sets the options first, then makes a body, spoils it through its
 * edges and vertices, and repairs it. The outcome is judged from outside: by flawsOf, by area,
 * volume or structure, by the saved text, or by the events and kernel calls that the repair gave
 * rise to. The options are shared state, so their order against the repair matters.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "model/ko_bodytag.h"
#include "model/walks.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/bspline/checks.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/file_info.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/healing/converted_bodies.h"
#include "tests/healing/joined_parts.h"
#include "tests/support/body_variants.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/default_options.h"
#include "tests/support/everywhere.h"
#include "tests/support/real_parts.h"
#include "tests/support/soundness.h"
#include "tests/support/stray_geometry.h"
#include "tests/support/structure.h"

namespace {

class StandardRepairTest : public DefaultOptionsTest {};

// Turns on a common set of optional steps. Switches such as PropEdgeReqd and TrimSurfsWithoutErr
// are not among them; the tests that need those set them themselves.
void askForEverything() {
    Ko_OptionDoc::_checkAndFixReverseBody->SetValue(true);
    Ko_OptionDoc::RemoveSliverFaceTolerance->SetValue(0.001);
    Ko_OptionDoc::DoSplineResurface->SetValue(2);
    Ko_OptionDoc::FixNullEdgeAtApex->SetValue(true);
    Ko_OptionDoc::FixCurveSense->SetValue(true);
    Ko_OptionDoc::CheckTolmTolerizeUsability->SetValue(true);
}

TEST_F(StandardRepairTest, LeavesSoundBodiesAsTheyAre) {
    // The plain pass has to come first, because nothing in this loop takes back what
    // askForEverything sets.
    for (bool const everything : {false, true}) {
        if (everything) askForEverything();
        auto const check = [](BODY* body) {
            // The order of the coedges is settled before the text is taken, so a repair that sorts
            // them as well leaves the text equal.
            for (ENTITY* const edge : edgesOf(body)) sort_coedges(static_cast<EDGE*>(edge));
            // With _checkAndFixReverseBody on, the repair turns such a body round, so its text
            // would rightly change.
            if (Ko_BodyTag::of(body)->CheckContainmentOf() == point_inside) return; // inside out
            std::string const before = text_of(body);
            Ko_BodyTag::of(body)->doStandardRepair();
            EXPECT_EQ(text_of(body), before);
        };
        forEachSoundBody(check);
    }
}

TEST_F(StandardRepairTest, TakesItsStepsInOrder) {
    askForEverything();
    // The recorder must exist before the repair starts, or the first markers would be missed.
    VORNEventRecorder const heard;
    Ko_BodyTag::of(make_cube())->doStandardRepair();
    std::vector<std::string> markers;
    for (auto const& event : heard.GetEvents<QEBCStartTaskEvent>()) markers.push_back(event.marker);
    EXPECT_EQ(markers,
              (std::vector<std::string>{"StandardRepairStart", "RemoveSliverFacesAndRedundantVerticesStart",
                                        "RemoveSliverFacesStart", "ResurfacingStart", "CorrectPlanarFaceSenseStart"}));
    // As many ends as starts: no task is left open. The names of the ends are not compared here.
    EXPECT_EQ(heard.GetEvents<VORNEndTaskEvent>().size(), markers.size());
}

TEST_F(StandardRepairTest, TidiesWhatIsTooSmall) {
    askForEverything();
    for (real_part const& part : real_parts()) {
        SCOPED_TRACE(part.name);
        BODY* const body = part.make();
        Ko_BodyTag::of(body)->doStandardRepair();
        // The structure is taken after a first repair, so whatever that one tidies by itself does
        // not count as a change in the comparison below.
        std::string const structure = structureOf(body);
        for (ENTITY* const edge : edgesOf(body))
            if (is_straight(detail::shape_of(static_cast<EDGE*>(edge))))
                make_short_start(static_cast<EDGE*>(edge), 0.5);
        // The extra short edges are no flaws in themselves. The second repair must find them
        // superfluous in a sound body, and the equal structure afterwards shows that they are
        // gone.
        EXPECT_EQ(flawsOf(body), "");
        Ko_BodyTag::of(body)->doStandardRepair();
        EXPECT_EQ(flawsOf(body), "");
        EXPECT_EQ(structureOf(body), structure);
        EXPECT_NEAR(volumeOf(body), part.volume, 1e-5 * part.volume);
    }
}

// Moves each coordinate to the nearest multiple of step; with a step of 1e-6, 0.0123456 becomes
// 0.012346. Vertices that land on the same place stay separate vertices, and this is how a short
// edge between them becomes a point.
void roundVertices(BODY* body, double step) {
    for (VERTEX* const vertex : found<VERTEX>(body)) {
        QEBposition at = vertex->geometry()->coords();
        for (int i : {0, 1, 2}) at[i] = step * std::round(at[i] / step);
        vertex->set_geometry(new APOINT(at));
    }
}

// A part in metres, whose millimetres have three decimals. Every edge begins with a row of edges that are points there.
TEST_F(StandardRepairTest, LeavesNoEdgeThatIsAPoint) {
    kernel_test_plan const unitIsPutBack;
    save_info->set_units(1000);
    for (real_part const& part : real_parts())
        for (double const length : {1e-7, 5e-7, 1e-6}) {
            SCOPED_TRACE(testing::Message() << part.name << ", " << length);
            BODY* const body = moved(part.make(), scale_transf(1e-3, 1e-3, 1e-3));
            // Edges that are points already have no length from which a start could be cut. The
            // others get starts from the longest to the shortest: for 1e-7 these are 3e-7, 2e-7
            // and 1e-7, all below half the rounding step of 1e-6.
            for (ENTITY* const entity : edgesOf(body))
                if (auto* const edge = static_cast<EDGE*>(entity); !detail::is_point(edge))
                    for (int const row : {3, 2, 1}) make_short_start(edge, row * length);
            roundVertices(body, 1e-6);
            Ko_BodyTag::of(body)->doStandardRepair();
            EXPECT_EQ(flawsOf(body), "");
            // Lengths shrink by 1e-3 and volumes therefore by 1e-9. The allowance of 1e-12 is thus
            // again a thousandth of the expected volume.
            EXPECT_NEAR(volumeOf(body), 1e-9 * part.volume, 1e-12 * part.volume);
        }
}

TEST_F(StandardRepairTest, MendsASolidAndTheWireBesideIt) {
    BODY *const block = make_block({0, 0, 0}, {5, 6, 7}), *const wire = make_wire({{9, 0, 0}, {9, 3, 0}}, {{0, 1}});
    auto* const line = static_cast<EDGE*>(edgesOf(wire)[0]);
    // The line runs along y and its vertex is moved along x, so the vertex ends up 0.01 away from
    // the curve. The last check expects this distance as the tolerance of the vertex.
    move_vertex(line, {0.01, 0, 0});
    reverse_loop(first_face(block)->loop());
    move_curve(static_cast<EDGE*>(edgesOf(block)[0]), {0.01, -0.02, 0.01});
    BODY* const body = joined({block, wire}, VORNKoRepairUtils::Lumps);
    Ko_BodyTag::of(body)->doStandardRepair();
    EXPECT_EQ(flawsOf(body), "");
    // The block alone gives 2 * (5 * 6 + 5 * 7 + 6 * 7) = 214, as the wire has no area.
    EXPECT_NEAR(areaOf(body), 214, 0.1);
    EXPECT_NEAR(line->start()->tolerance(), 0.01, 1e-4);
}

TEST_F(StandardRepairTest, MendsWiresAlsoBesideAPoint) {
    Ko_OptionDoc::FixCurveSense->SetValue(true);
    for (bool const hasPoint : {false, true}) {
        BODY* body = make_wire({{0, 0, 0}, {10, 0, 0}, {10, 5, 0}}, {{0, 1}, {1, 2}});
        auto *const backwards = static_cast<EDGE*>(edgesOf(body)[0]), *const other =
                                                                          static_cast<EDGE*>(edgesOf(body)[1]);
        backwards->set_sense(1);
        // A reversed edge counts its parameters with the opposite sign, so -10 to 0 is the old
        // stretch from 0 to 10 run from its far end. Each end of the curve now lies at the wrong
        // vertex.
        backwards->set_param_range(QEBinterval(-10, 0));
        other->end()->set_geometry(new APOINT({10, 5.01, 0}));
        if (hasPoint) body = joined({body, make_point({50, 0, 0})}, VORNKoRepairUtils::Lumps);
        EXPECT_NE(flawsOf(body), "");
        Ko_BodyTag::of(body)->doStandardRepair();
        EXPECT_EQ(flawsOf(body), "");
        // A tolerance wide enough to span the whole edge would also make the ends meet. The bound
        // rules this out, so the sense itself has to be put right.
        EXPECT_LT(backwards->start()->tolerance(), 0.02);
    }
}

TEST_F(StandardRepairTest, TurnsSolidsThatAreInsideOut) {
    Ko_OptionDoc::_checkAndFixReverseBody->SetValue(true);
    for (real_part const& part : real_parts()) {
        SCOPED_TRACE(part.name);
        BODY* const body = part.make();
        api_reverse_body(body);
        // Shows that the reversal took effect; otherwise the checks below would also pass for a
        // repair that does nothing.
        EXPECT_LT(volumeOf(body), 0.0);
        Ko_BodyTag::of(body)->doStandardRepair();
        EXPECT_NEAR(volumeOf(body), part.volume, 1e-5 * part.volume);
        EXPECT_EQ(flawsOf(body), "");
    }
}

// Faults that one source may have throughout.
struct Damage {
    char const* name;
    // The place is the running number of the edge in its body, which lets a damage spare some
    // edges. As this is a plain function pointer, the lambdas cannot capture anything.
    void (*put)(EDGE*, int place);
};
Damage const damages[] = {
    {"curves, vertices and pcurves stray",
     [](EDGE* edge, int place) {
         // Of every five edges, two stay as they are. Among twelve edges, the curves of 0, 5 and
         // 10 move, the vertices of 1, 6 and 11, and the pcurves of 3 and 8 turn.
         if (place % 5 == 0) move_curve(edge, {0.01, -0.02, 0.01});
         if (place % 5 == 1) move_vertex(edge, {-0.01, 0.01, 0.02});
         if (place % 5 == 3) turn_pcurves(edge);
     }},
    {"all pcurves run backwards", [](EDGE* edge, int) { turn_pcurves(edge); }},
    {"curves stray and all pcurves run backwards",
     [](EDGE* edge, int) {
         turn_pcurves(edge);
         move_curve(edge, {0.002, -0.002, 0.002});
     }},
};

TEST_F(StandardRepairTest, MendsRealParts) {
    for (Damage const& damage : damages)
        for (bool const splines : {false, true})
            for (real_part const& part : real_parts()) {
                SCOPED_TRACE(testing::Message() << part.name << (splines ? " of splines, " : ", ") << damage.name);
                BODY* const body = part.make();
                // The conversion comes before the damage, so that the repair and not the
                // conversion has to cope with it.
                if (splines) convert_to_spline(body);
                int place = 0;
                for (ENTITY* const edge : edgesOf(body)) damage.put(static_cast<EDGE*>(edge), place++);
                Ko_BodyTag::of(body)->doStandardRepair();
                EXPECT_EQ(flawsOf(body), "");
                EXPECT_NEAR(areaOf(body), part.area, 1e-3 * part.area);
                EXPECT_NEAR(volumeOf(body), part.volume, 1e-3 * part.volume);
            }
}

// They are read where closed faces are cut.
// The faces go on smoothly into one another, and don't show where.
bool isOnHalfCylinders(EDGE const* edge) {
    // The edge needs at least two coedges, since both are read without a check. A seam has its two
    // sides in one loop and so does not count here.
    std::vector<COEDGE*> const sides = detail::ring(edge);
    return sides[0]->loop() != sides[1]->loop() && is_cylinder(detail::surface_of(sides[0]));
}

// What one step reads has to be right by then, whatever else was lost beside it.
TEST_F(StandardRepairTest, MendsNeighboursThatLostDifferentThings) {
    // Each loss is paired with each, itself included, which makes 6 * 6 = 36 pairs for a part. The
    // first goes to a straight edge and the second to the next edge of the same loop.
    Damage const losses[] = {
        {"curve", [](EDGE* edge, int) { edge->set_geometry(nullptr); }},
        {"traces",
         [](EDGE* edge, int) {
             for (COEDGE* const side : detail::ring(edge)) side->set_geometry(nullptr);
         }},
        {"sense of a coedge", [](EDGE* edge, int) { edge->coedge()->set_sense(!edge->coedge()->sense()); }},
        {"sense of the edge",
         [](EDGE* edge, int) {
             if (is_ellipse(detail::shape_of(edge)) || edge->closed()) return; // both ways lead from vertex to vertex
             // The range is read before the sense changes and put back after it, so its numbers
             // stay while their meaning along the curve is reversed.
             QEBinterval const range = edge->param_range();
             edge->set_sense(!edge->sense());
             edge->set_param_range(range);
         }},
        {"range", [](EDGE* edge, int) { edge->set_param_range(QEBinterval()); }},
        {"course",
         [](EDGE* edge, int) { // it leaves its faces between the vertices
             EDGE const* const other = edge->coedge()->previous()->edge();
             // The edge before this one may have lost its curve to the first loss of the pair.
             // Then there is nothing to borrow and this edge keeps its own.
             if (other->geometry()) edge->set_geometry(make_curve(*other->geometry()->equation()));
         }},
    };
    bool splines = false; // in turn
    for (real_part const& part : real_parts())
        for (Damage const& first : losses)
            for (Damage const& second : losses) {
                BODY* const body = part.make();
                EDGE* const edge = straightEdge(body);
                if (!edge || isOnHalfCylinders(edge)) continue;
                // It flips only for pairs that are run, after the skip above. The first pair is of
                // splines, the second is not, and so on.
                splines = !splines;
                if (splines) convert_to_spline(body);
                SCOPED_TRACE(testing::Message() << part.name << (splines ? " of splines: " : ": ") << first.name
                                                << " and " << second.name);
                EDGE* const neighbour = edge->coedge()->next()->edge();
                first.put(edge, 0);
                second.put(neighbour, 0);
                Ko_BodyTag::of(body)->doStandardRepair();
                EXPECT_EQ(flawsOf(body), "");
                EXPECT_NEAR(volumeOf(body), part.volume, 1e-4 * part.volume);
            }
}

TEST_F(StandardRepairTest, MendsTracesBeforeItCutsByThem) {
    Ko_OptionDoc::PropEdgeReqd->SetValue(true);
    // At 0 only the pcurves are wrong, as move_curve shifts nothing. At 0.002 the curves lie off
    // their old course too.
    for (double const stray : {0.0, 0.002}) {
        BODY* const body = make_frustum({0, 0, 0}, {0, 0, 5}, 3, 2);
        convert_to_spline(body);
        double const area = areaOf(body);
        for (ENTITY* const edge : edgesOf(body)) {
            turn_pcurves(static_cast<EDGE*>(edge));
            move_curve(static_cast<EDGE*>(edge), {stray, -stray, stray});
        }
        Ko_BodyTag::of(body)->doStandardRepair();
        EXPECT_EQ(flawsOf(body), "");
        EXPECT_NEAR(areaOf(body), area, 1e-3 * area);
    }
}

// A sheet whose lines along u pass these places; it is sound when they do so steadily.
BODY* sheetThrough(std::vector<double> const& x) {
    // Exactly four values are needed, as the counts below are fixed: a cubic with four poles along
    // u, a straight line with two along v. The poles run along v first, so {0, 1, 2, 3} begins (0,
    // 0, 0), (0, 1, 0), (1, 0, 0), (1, 1, 1).
    std::vector<QEBposition> points;
    for (double const each : x) points.insert(points.end(), {{each, 0, 0}, {each, 1, each}});
    double const u[] = {0, 0, 0, 0, 1, 1, 1, 1}, v[] = {0, 0, 1, 1};
    int pole = 0;
    spline const sheet(bs3_surface_from_ctrlpts(3, 0, 0, pole, 4, 1, 0, 0, pole, 2, points.data(), nullptr, QEBresabs,
                                                8, u, 4, v, QEBresnor));
    return make_sheet(sheet, sheet.param_range());
}

// Their lines along u stand still at some place.
TEST_F(StandardRepairTest, FitsBadSplineSurfacesAnew) {
    // With t from 0 to 1, the speed of x along u is 3(1 - 2t)² for the first, which is zero at
    // 0.5. It is 3t² for the second, zero at 0, and 6t(1 - t) for the third, zero at both ends.
    // None ever turns back, so all three cover the same sheet.
    for (std::vector<double> const& x : {std::vector<double>{0, 1, 0, 1}, {0, 0, 0, 1}, {0, 0, 1, 1}})
        for (int const wanted : {0, 1}) {
            SCOPED_TRACE(testing::PrintToString(x));
            Ko_OptionDoc::DoSplineResurface->SetValue(wanted);
            BODY* const body = sheetThrough(x);
            double const area = areaOf(body);
            Ko_BodyTag::of(body)->doStandardRepair();
            EXPECT_EQ(any_surface_errors(*detail::surface_of(first_face(body))), !wanted);
            EXPECT_NEAR(areaOf(body), area, 1e-5);
            EXPECT_TRUE(!wanted || flawsOf(body).empty()) << flawsOf(body);
        }
}

TEST_F(StandardRepairTest, TrimsSplineSurfacesThatItDoesNotFitAnew) {
    auto const bad = [] { return sheetThrough({0, 0, 0, 1}); };
    auto const sound = [] { return sheetThrough({0, 1, 2, 3}); };
    struct {
        char const* name;
        std::function<BODY*()> make;
        bool canFit, trimsSound;
        // These are the expected numbers of kernel calls, not of successes: a fit that is made to
        // fail still counts as one, and a trim then follows it.
        int fits, trims;
    } const cases[] = {
        {"bad", bad, true, false, 1, 0},
        {"bad, and no fit comes close", bad, false, false, 1, 1},
        {"sound", sound, true, false, 0, 0},
        {"sound, and all are to be trimmed", sound, true, true, 0, 1},
        {"sound and closed, and all are to be trimmed", make_spun, true, true, 0, 0},
        {"sound, and too large to be checked", [] { return sheetOfKnots(96, 96, 1, 1); }, true, true, 0, 0},
        {"no spline", make_cube, true, true, 0, 0}};
    Ko_OptionDoc::DoSplineResurface->SetValue(1);
    for (auto const& each : cases) {
        SCOPED_TRACE(each.name);
        Ko_OptionDoc::TrimSurfsWithoutErr->SetValue(each.trimsSound);
        BODY* const body = each.make();
        // The plan is set up after the body is made, so that a failure meets the repair and not
        // the making.
        kernel_test_plan plan;
        if (!each.canFit) plan.fail("api_spline_resurface");
        Ko_BodyTag::of(body)->doStandardRepair();
        EXPECT_EQ(plan.calls("api_spline_resurface"), each.fits);
        EXPECT_EQ(plan.calls("trim_face"), each.trims);
    }
}

TEST_F(StandardRepairTest, AFailedStepEndsAllButTheLast) {
    askForEverything();
    // Indexed by isLastWanted: 0 without the last step and 1 with it.
    int lookedForFaces[2];
    for (bool const isLastWanted : {false, true}) {
        Ko_OptionDoc::FixNullEdgeAtApex->SetValue(isLastWanted);
        VORNEventRecorder const heard;
        kernel_test_plan plan;
        plan.fail("api_get_vertices", 1, 1, failure::raised); // redundant ones are to go
        Ko_BodyTag::of(make_cube())->doStandardRepair();
        // No later step was announced, so the failure ended the resurfacing and the planar faces
        // before they began. The closing marker below is still sent.
        EXPECT_EQ(heard.GetEvents<QEBCStartTaskEvent>().back().marker, "RemoveSliverFacesAndRedundantVerticesStart");
        EXPECT_EQ(heard.GetEvents<VORNEndTaskEvent>().back().marker, "StandardRepairEnd");
        lookedForFaces[isLastWanted] = plan.calls("api_get_faces");
    }
    // The step at the apex sends no start marker of its own, as the list in TakesItsStepsInOrder
    // shows. That it still ran after the failure can only be seen from the additional calls that
    // look for faces.
    EXPECT_GT(lookedForFaces[true], lookedForFaces[false]);
}

} // namespace
