// The steps that pipelines put together, each by itself.

#include <gtest/gtest.h>

#include "attributes/VORNTolmBRepAttribTransfer.h"
#include "cleanup/body_cleanup.h"
#include "model/ko_bodytag.h"
#include "platform/framework/base/events.h"
#include "platform/framework/base/option_names.h"
#include "platform/framework/documents/internal_options.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "tests/cleanup/repair_steps.h"
#include "tests/healing/joined_parts.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/default_options.h"
#include "tests/support/everywhere.h"
#include "tests/support/shaping.h"
#include "tests/support/spline_bodies.h"

namespace {

class SingleStepsTest : public DefaultOptionsTest {};

Step const redundant{"redundant vertices", [](BODY* body) { Ko_BodyTag::of(body)->mergeVertices(); }};
Step const coincident{"coincident vertices", [](BODY* body) { Ko_BodyTag::of(body)->remDuplVerticesByReplaceVert(); }};
Step const near{"near vertices", [](BODY* body) { Ko_BodyTag::of(body)->remDuplVerticesByChangeVertGeom(); }};
// The flag decides how much goes: with true an edge cut in two is mended as well, with false only
// edges that end inside a face, as the table of faults below shows.
Step const scribes{"scribes", [](BODY* body) { Ko_BodyTag::of(body)->removeScribes(true); }};
Step const scribesWhereTheyEnd{"scribes where they end",
                               [](BODY* body) { Ko_BodyTag::of(body)->removeScribes(false); }};
Step const tolerances{"tolerances", [](BODY* body) { Ko_BodyTag::of(body)->FixTTIErrorsByTOLMAPI(); }};
Step const allSteps[] = {redundant, coincident, near, scribes, scribesWhereTheyEnd, tolerances};

TEST_F(SingleStepsTest, LeaveSoundBodiesAsTheyAre) {
    everywhere([](BODY* body) { expectUnchangedBy(allSteps, body); });
}

// Of a plane face with four sides; null: there is none.
COEDGE* corner(BODY* body) {
    // A four-sided plane face gives the faults below a corner with known neighbours. Bodies
    // without one are left out of the test that applies them.
    for (FACE* const face : facesOf(body))
        if (is_planar_face(face) && detail::ring(face->loop()).size() == 4) return face->loop()->start();
    return nullptr;
}

void widen(VERTEX* vertex, double tolerance) {
    TVERTEX* wide = nullptr;
    check_outcome(api_replace_vertex_with_tvertex(vertex, wide));
    wide->set_tolerance(tolerance);
}

// Each row names a fault, how to make it, and the steps that must mend it. Steps not named are
// expected to leave the fault alone, so a step that begins to do more needs its rows changed too.
BodyFault const faults[] = {
    {"edge cut in two", [](BODY* body) { make_cut(corner(body)->edge()); }, {&redundant, &scribes}},
    {"doubled corner",
     [](BODY* body) {
         // The shift of 4e-7 lies within QEBresabs, so both steps for doubled vertices see the two
         // as one.
         make_doubled_start(corner(body)->edge(), {4e-7, 0, 0});
     },
     {&coincident, &near}},
    {"doubled corner within its tolerance",
     [](BODY* body) {
         // At 2e-4 the two are too far apart to coincide, but the tolerance of 4e-4 spans the
         // distance, so only the step for near vertices may act.
         widen(make_doubled_start(corner(body)->edge(), {0, 2e-4, 0}), 4e-4);
     },
     {&near}},
    {"edge that ends inside a face",
     [](BODY* body) {
         COEDGE* const at = corner(body);
         make_scribe(at, at->start_position() + 0.1 * (at->end_position() - at->previous()->start_position()));
     },
     {&scribes, &scribesWhereTheyEnd}},
};

TEST_F(SingleStepsTest, MendTheirOwnFaultsOnly) {
    // The filter keeps out bodies on which the faults could not be made, as corner would return
    // null there.
    expectMendedByTheirSteps(faults, allSteps, [](BODY* body) { return corner(body) != nullptr; },
                             {get_edges, get_vertices});
}

TEST_F(SingleStepsTest, GiveEdgesTheToleranceThatTheyNeed) {
    BODY* const body = make_tolerant_block();
    TEDGE* edge = nullptr;
    for (ENTITY* const each : edgesOf(body))
        if (is_TEDGE(each)) edge = static_cast<TEDGE*>(each);
    // Narrowing the tolerance leaves the geometry as it is but makes the gap larger than what the
    // edge allows, which is the fault that the step has to mend.
    edge->set_tolerance(QEBresabs);
    EXPECT_TRUE(detail::exceeds(detail::edge_gap(edge), edge->tolerance()));
    // Recording starts only now, so that building the body adds no lines to the expected pair of
    // start and end events.
    VORNEventRecorder const heard;
    tolerances.run(body);
    EXPECT_FALSE(detail::exceeds(detail::edge_gap(edge), edge->tolerance()));
    EXPECT_EQ(heard.GetLines(),
              (std::vector<std::string>{
                  "QEBCStartTaskEvent \"FixTTIErrorsByTOLMAPIStart\" \"FixTTIErrorsByTOLMAPI\" 50",
                  "VORNEndTaskEvent 0 \"FixTTIErrorsByTOLMAPIEnd\" \"FixTTIErrorsByTOLMAPI\" 50 true"}));
}

TEST_F(SingleStepsTest, KeepAnalyticSurfacesThroughASplineConversion) {
    for (sample_body const& sample : sample_bodies()) {
        SCOPED_TRACE(sample.name);
        BODY *const body = sample.make(), *before = nullptr;
        // The copy keeps the original surfaces for comparison, since the conversion replaces those
        // of the body itself.
        api_copy_body(body, before);
        // This has to come before the conversion; afterwards there are only splines left to
        // remember.
        Ko_BodyTag::of(body)->attachAnalyticSurfaceAsAttribOnFaces();
        convert_to_spline(body);
        std::vector<FACE*> const old = facesOf(before), now = facesOf(body);
        // The faces are matched by position, which relies on the copy and the converted body
        // listing them in the same order.
        for (std::size_t i = 0; i < now.size(); ++i) {
            surface const* const shape = detail::surface_of(old[i]);
            ENTITY* kept = nullptr;
            // An analytic surface is found exactly where the face had one before. Faces that were
            // splines from the start must answer false and hand out nothing.
            EXPECT_EQ(VORNTolmBRepAttribTransfer::getAnalyticSurface(now[i], kept), !is_spline(shape));
            EXPECT_TRUE(!kept || *static_cast<SURFACE*>(kept)->equation() == *shape);
        }
    }
}

// The same curve as the one along which the edge's faces meet.
void defineByFaces(EDGE* edge) {
    // The cast needs an edge that already lies on an intcurve, and the partner below needs a
    // second face; the caller provides for the first by turning the parts into splines.
    auto const* const shape = static_cast<intcurve const*>(detail::curve_of(edge));
    COEDGE* const side = edge->coedge();
    intcurve meeting(bs3_curve_copy(shape->cur()), 0.0, *detail::surface_of(side),
                     *detail::surface_of(side->partner()));
    // The spline is copied without the direction flag of its curve, so a reversed curve has to be
    // negated to run the same way again.
    if (shape->reversed()) meeting.negate();
    // Saved before the curve is exchanged, because the edge has to keep its old range on the new
    // one.
    QEBinterval const range = edge->param_range();
    edge->set_geometry(make_curve(meeting));
    edge->set_param_range(range);
}

TEST_F(SingleStepsTest, AnEdgeLeavesTheProcedureOfItsCurveBehind) {
    for (real_part const& part : real_parts())
        for (bool const isTurned : {false, true}) {
            SCOPED_TRACE(part.name);
            BODY* const body = ofSplines(part.make());
            if (isTurned) withCurvesTurned(body);
            for (ENTITY* const entity : edgesOf(body)) {
                auto* const edge = static_cast<EDGE*>(entity);
                // The answer tells whether there was a procedure to drop: false on a bare spline,
                // true once the curve is defined by its faces, and false again on a second call.
                // The flaws checked at the end show that the curve kept its place.
                EXPECT_FALSE(Ko_BodyTag::ReplaceProceduralEdgeGeometry(edge));
                defineByFaces(edge);
                EXPECT_TRUE(Ko_BodyTag::ReplaceProceduralEdgeGeometry(edge));
                EXPECT_FALSE(Ko_BodyTag::ReplaceProceduralEdgeGeometry(edge));
            }
            EXPECT_EQ(flawsOf(body), "");
        }
}

TEST_F(SingleStepsTest, SolidsThatAreInsideOutAreTurned) {
    everywhere([](BODY* body) {
        Ko_BodyTag* const view = Ko_BodyTag::of(body);
        bool const isSolid = view->isClosedSolid();
        std::string const before = text_of(body);
        double const volume = volumeOf(body);
        view->CheckAndFixReverseBody();
        // The text may change only for a closed solid with a volume that is not positive. Open
        // bodies and solids that are already right have to stay the same to the last character.
        EXPECT_EQ(text_of(body) == before, !isSolid || volume > 0);
        EXPECT_TRUE(!isSolid || volumeOf(body) > 0);
        EXPECT_NE(view->CheckContainmentOf(), point_inside);
    });
}

TEST_F(SingleStepsTest, ASolidIsNotTurnedForOneWrongFace) {
    // Three ways to spoil a face: through the modelling call, by its sense flag alone, and by its
    // loops alone.
    void (*const ways[])(FACE*) = {[](FACE* face) { api_reverse_face(face); },
                                   [](FACE* face) { face->set_sense(!face->sense()); }, reverse_loops};
    // The count starts at 1 to let the first round in, and is then set from the part itself. Every
    // round builds a fresh part, so faults do not add up.
    for (real_part const& part : real_parts())
        for (int i = 0, count = 1; i < count; ++i)
            for (auto const& turn : ways) {
                SCOPED_TRACE(testing::Message() << part.name << ", face " << i);
                BODY* const body = part.make();
                ENTITY_LIST faces;
                api_get_faces(body, faces);
                count = faces.count();
                turn(static_cast<FACE*>(faces[i]));
                // Taken after the face was turned: the wrong face must still be wrong afterwards,
                // as this step turns whole bodies or nothing.
                std::string const before = text_of(body);
                Ko_BodyTag::of(body)->CheckAndFixReverseBody();
                EXPECT_TRUE(text_of(body) == before);
            }
}

// Nobody beside it tells which is wrong, the face or its loop. Each step answers with its own.
TEST_F(SingleStepsTest, AFaceAloneIsTurnedByItsArea) {
    for (bool const turnsLoop : {false, true}) {
        // The square has sides of 2 and a loop that runs the wrong way round, so its area reads -4
        // until one of the two is turned.
        BODY* const body = make_body({make_squares(plane({0, 0, 0}, {0, 0, 1}), {{0, 0, 2, true}})});
        FACE* const face = first_face(body);
        ASSERT_LT(areaOf(body), 0);
        int const sense = face->sense();
        Ko_PostProcessUtil cleanup(Ko_BodyTag::of(body));
        // Either step makes the area positive, but by its own means: the loop step keeps the sense
        // of the face, the face step flips it.
        EXPECT_TRUE(turnsLoop ? cleanup.correctLoopSense(face) : cleanup.correctFaceSense(face));
        EXPECT_NEAR(areaOf(body), 4, 1e-9);
        EXPECT_EQ(face->sense() != sense, !turnsLoop);
    }
}

// Whole balls have no corners to tell where they lie.
TEST_F(SingleStepsTest, ABlockIsNotTurnedForItsBubbles) {
    for (int wrong = 0; wrong < 6; ++wrong) {
        // The block comes first so that faces 0 to 5 are its own and the balls follow.
        std::vector<BODY*> parts{make_block({0, 0, 0}, {40, 4, 4})};
        for (int i = 0; i < 9; ++i) {
            // Nine balls of radius 1 stand at x = 3, 7 and so on up to 35, all inside the block,
            // and are reversed to become voids. Many faces then point inward rightly, which must
            // not outvote the block.
            parts.push_back(wholeOf(sphere({4.0 * i + 3, 2, 2}, 1)));
            api_reverse_body(parts.back());
        }
        BODY* const body = joined(parts, VORNKoRepairUtils::Shells);
        api_reverse_face(facesOf(body)[wrong]);
        std::string const before = text_of(body);
        Ko_BodyTag::of(body)->CheckAndFixReverseBody();
        EXPECT_TRUE(text_of(body) == before) << "face " << wrong;
    }
}

TEST_F(SingleStepsTest, ASolidInsideOutIsTurnedThoughOneFaceIsRight) {
    for (real_part const& part : real_parts())
        for (int i = 0, count = 1; i < count; ++i) {
            SCOPED_TRACE(testing::Message() << part.name << ", face " << i);
            BODY* const body = part.make();
            api_reverse_body(body);
            ENTITY_LIST faces;
            api_get_faces(body, faces);
            count = faces.count();
            // Turning one face back makes it the only right one. After the body is turned this
            // face is wrong instead, so the body is not expected to be without flaws, merely no
            // longer inside out.
            api_reverse_face(static_cast<FACE*>(faces[i]));
            Ko_BodyTag* const view = Ko_BodyTag::of(body);
            view->CheckAndFixReverseBody();
            EXPECT_NE(view->CheckContainmentOf(), point_inside);
        }
}

TEST_F(SingleStepsTest, TheToleranceOfSliversAlsoTurnsPlaneFaces) {
    for (double const tolerance : {0.0, 5e-4}) {
        // With a tolerance of 0 both steps below do nothing. At 5e-4 the flipped plane face is put
        // right, and the sliver, made with a width of 1e-4, falls under the limit.
        Ko_OptionDoc::RemoveSliverFaceTolerance->SetValue(tolerance);
        BODY* const turned = make_cube();
        first_face(turned)->set_sense(1 - first_face(turned)->sense());
        Ko_BodyTag::of(turned)->CorrectPlanarFaceSense();
        EXPECT_EQ(flawsOf(turned) == "", tolerance > 0.0);

        BODY* const narrow = make_block({0, 0, 0}, {10, 10, 4});
        make_sliver(first_face(narrow), 1e-4);
        Ko_BodyTag::of(narrow)->RemoveSliverFacesAndRedundantVertices();
        // A block has six faces and the sliver is the seventh; it goes only when the tolerance is
        // set.
        EXPECT_EQ(facesOf(narrow).size(), tolerance > 0.0 ? 6u : 7u);
    }
}

TEST_F(SingleStepsTest, AnApexNeedsNoEdge) {
    BODY* const cone = make_frustum({0, 0, 0}, {0, 0, 5}, 2, 0);
    int const edges = edgesOf(cone).count();
    // Adds an edge at the tip, where the surface closes by itself. The step must remove just this
    // one and bring the count back to what it was.
    make_apex_edge(first_face(cone));
    Ko_BodyTag::of(cone)->CheckAndFixNullEdgeAtConicalApex();
    EXPECT_EQ(edgesOf(cone).count(), edges);
    EXPECT_EQ(flawsOf(cone), "");
}

TEST_F(SingleStepsTest, FacesAreTrimmedOnRequest) {
    for (bool const isWanted : {false, true}) {
        VORNInternalOptionManager::SetOption(VORNOptionName::XTolm_TrimFace, isWanted);
        everywhere([&](BODY* body) {
            std::string const flaws = flawsOf(body);
            double const area = areaOf(body);
            VORNEventRecorder const heard;
            Ko_BodyTag::of(body)->TrimFaces();
            // Two events mean that the task started and ended; none means that it was not entered
            // at all. Flaws and area must stay the same in both cases.
            EXPECT_EQ(heard.GetLines().size(), isWanted ? 2u : 0u);
            EXPECT_EQ(flawsOf(body), flaws);
            EXPECT_NEAR(areaOf(body), area, 1e-5 * area);
        });
    }
    // Set through the internal manager, so it is taken out again here to keep it from reaching
    // later tests.
    VORNInternalOptionManager::RemoveOption(VORNOptionName::XTolm_TrimFace);
}

} // namespace
