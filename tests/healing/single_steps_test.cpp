// The steps that pipelines put together, each by itself.

#include <gtest/gtest.h>

#include "model/ko_bodytag.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/tolerance.h"
#include "tests/cleanup/repair_steps.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/default_options.h"

namespace {

class SingleStepsTest : public DefaultOptionsTest {};

Step const redundant{"redundant vertices", [](BODY* body) { Ko_BodyTag::of(body)->mergeVertices(); }};
Step const coincident{"coincident vertices", [](BODY* body) { Ko_BodyTag::of(body)->remDuplVerticesByReplaceVert(); }};
Step const near{"near vertices", [](BODY* body) { Ko_BodyTag::of(body)->remDuplVerticesByChangeVertGeom(); }};
Step const scribes{"scribes", [](BODY* body) { Ko_BodyTag::of(body)->removeScribes(true); }};
Step const scribesWhereTheyEnd{"scribes where they end",
                               [](BODY* body) { Ko_BodyTag::of(body)->removeScribes(false); }};
Step const tolerances{"tolerances", [](BODY* body) { Ko_BodyTag::of(body)->FixTTIErrorsByTOLMAPI(); }};
Step const allSteps[] = {redundant, coincident, near, scribes, scribesWhereTheyEnd, tolerances};

TEST_F(SingleStepsTest, LeaveSoundBodiesAsTheyAre) { expectSoundBodiesUnchangedBy(allSteps); }

// Of a plane face with four sides; null: there is none.
COEDGE* corner(BODY* body) {
    for (FACE* const face : facesOf(body))
        if (is_planar_face(face) && detail::ring(face->loop()).size() == 4) return face->loop()->start();
    return nullptr;
}

void widen(VERTEX* vertex, double tolerance) {
    TVERTEX* wide = nullptr;
    check_outcome(api_replace_vertex_with_tvertex(vertex, wide));
    wide->set_tolerance(tolerance);
}

BodyFault const faults[] = {
    {"edge cut in two", [](BODY* body) { make_cut(corner(body)->edge()); }, {&redundant, &scribes}},
    {"doubled corner",
     [](BODY* body) {
         make_doubled_start(corner(body)->edge(), {4e-7, 0, 0});
     },
     {&coincident, &near}},
    {"doubled corner within its tolerance",
     [](BODY* body) {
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
    expectMendedByTheirSteps(faults, allSteps, [](BODY* body) { return corner(body) != nullptr; },
                             {get_edges, get_vertices});
}

TEST_F(SingleStepsTest, GiveEdgesTheToleranceThatTheyNeed) {
    BODY* const body = make_tolerant_block();
    TEDGE* edge = nullptr;
    for (ENTITY* const each : edgesOf(body))
        if (is_TEDGE(each)) edge = static_cast<TEDGE*>(each);
    edge->set_tolerance(QEBresabs);
    EXPECT_TRUE(detail::exceeds(detail::edge_gap(edge), edge->tolerance()));
    VORNEventRecorder const heard;
    tolerances.run(body);
    EXPECT_FALSE(detail::exceeds(detail::edge_gap(edge), edge->tolerance()));
    EXPECT_EQ(heard.GetLines(),
              (std::vector<std::string>{
                  "QEBCStartTaskEvent \"FixTTIErrorsByTOLMAPIStart\" \"FixTTIErrorsByTOLMAPI\" 50",
                  "VORNEndTaskEvent 0 \"FixTTIErrorsByTOLMAPIEnd\" \"FixTTIErrorsByTOLMAPI\" 50 true"}));
}

} // namespace
