/*
 * Tests how a document turns bodies that are a lone point into vertices. The fixture switches the
 * option on, bodies are added to the document, and MakeAcornBodies or PostProcess then gives a
 * solid a vertex in place of its body and moves it behind the others. Other tests hold on to what
 * must stay a body: paths, sets, bodies with more than a point, and points whose conversion fails.
 * The last one is about the summary that Validate sends.
 */
#include <gtest/gtest.h>

#include "model/ko_bodyprocessor.h"
#include "model/ko_bodytag.h"
#include "model/ko_doctag.h"
#include "model/named_attributes.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/events.h"
#include "platform/framework/documents/links.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/support/default_options.h"
#include "tests/support/sample_bodies.h"

namespace {

class PointBodiesTest : public DefaultOptionsTest {
protected:
    PointBodiesTest() { Ko_OptionDoc::OutputAcornBodyAsVERTEX->SetValue(true); }

    Ko_DocumentTag document{nullptr};
};

// The wire hangs on the body itself or on its first shell, so a body with neither can't be passed
// in.
WIRE* wireOf(BODY* body) { return body->wire() ? body->wire() : body->lump()->shell()->wire(); }
VERTEX* pointOf(BODY* body) { return wireOf(body)->coedge()->start(); }

// Casts without a check, so it is only for solids that have already become vertices.
QEBposition placeOf(Ko_BodyTag* solid) { return static_cast<VERTEX*>(solid->getEntity())->geometry()->coords(); }

TEST_F(PointBodiesTest, BecomeVerticesBehindTheOtherBodies) {
    BODY* const bodies[] = {make_point({1, 0, 0}), make_point({2, 0, 0}), make_point({3, 0, 0}), make_cube(),
                            make_sphere({0, 0, 0}, 1)};
    for (BODY* const body : bodies) document.AddBody(body);
    VORNEventRecorder const events;
    EXPECT_EQ(document.PostProcess(), VORN_S_OK);

    // The cube and the sphere move to the front and the points follow, with the order kept in both
    // groups.
    ASSERT_EQ(document.GetNumberOfSolids(), 5);
    EXPECT_EQ(document.GetSolidAt(0)->getDef(), bodies[3]);
    EXPECT_EQ(document.GetSolidAt(1)->getDef(), bodies[4]);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(placeOf(document.GetSolidAt(2 + i)).x, i + 1);

    auto const links = events.GetEvents<VORNEndTranslateEntityEvent>();
    ASSERT_EQ(links.size(), 6u);
    // Each vertex has two events, one from a VERTEX and then one from a BODY, and both name the
    // new vertex. Events 2 and 3, for example, belong to solid 3.
    for (int i = 0; i < 6; ++i) {
        EXPECT_STREQ(links[i].source.GetClassName(), i % 2 ? "BODY" : "VERTEX");
        EXPECT_EQ(links[i].created[0].GetNativeEntity(), document.GetSolidAt(2 + i / 2)->getEntity());
    }
    auto const stages = events.GetEvents<VORNConversionStageEvent>();
    ASSERT_EQ(stages.size(), 2u);
    EXPECT_EQ(stages[0].count, 5);
    EXPECT_FALSE(stages[0].finished);
    EXPECT_TRUE(stages[1].finished);
    // The replaced body lives on until the document is cleared.
    EXPECT_FALSE(bodies[0]->dead());
    document.Clear();
    EXPECT_TRUE(bodies[0]->dead());
}

TEST_F(PointBodiesTest, AnEdgeThatLostItsCurveIsNone) {
    BODY* const body = make_wire({{0, 0, 0}, {1, 0, 0}}, {{0, 1}});
    // Without its curve the edge still joins two different vertices, so the body isn't a point.
    wireOf(body)->coedge()->edge()->set_geometry(nullptr);
    document.AddBody(body);
    document.MakeAcornBodies();
    EXPECT_EQ(document.GetSolidAt(0)->getEntity(), body);
}

TEST_F(PointBodiesTest, APathWithAnEndThatShrankToNothingIsNone) {
    for (bool const atStart : {true, false}) {
        BODY* const body = make_wire({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}, {{0, 1}, {1, 2}});
        COEDGE* const first = wireOf(body)->coedge();
        EDGE* const shrunk = atStart ? first->edge() : first->next()->edge();
        // Both ends of the edge become one vertex, while the other edge is still a path. The
        // shrunk edge is tried in first and in last place, so looking at one end of the wire isn't
        // enough.
        atStart ? shrunk->set_start(shrunk->end()) : shrunk->set_end(shrunk->start());
        shrunk->set_geometry(nullptr);
        EXPECT_FALSE(Ko_BodyProcessor::IsAcornBody(body)) << atStart;
    }
}

TEST_F(PointBodiesTest, TheVertexAnswersBeforeTheBody) {
    BODY* const body = make_point({1, 2, 3});
    decorate({pointOf(body)}, {.name = "point", .colour = rgb_color(1, 0, 0)});
    decorate({body}, {.name = "body", .colour = rgb_color(0, 1, 0)});
    Ko_AttribTransfer::setLayer(body, 7);
    // The placement has to be part of the vertex afterwards: 1 + 10 gives 11.
    body->set_transform(new TRANSFORM(translate_transf({10, 0, 0})));
    document.AddBody(body);
    document.MakeAcornBodies();

    ENTITY* const vertex = document.GetSolidAt(0)->getEntity();
    ASSERT_TRUE(is_VERTEX(vertex));
    EXPECT_EQ(placeOf(document.GetSolidAt(0)).x, 11);
    VORNString name;
    rgb_color colour;
    int layer = 0;
    EXPECT_TRUE(Ko_AttribTransfer::getLabel(vertex, name));
    EXPECT_TRUE(Ko_AttribTransfer::getColor(vertex, colour));
    EXPECT_TRUE(Ko_AttribTransfer::getLayer(vertex, layer));
    // Name and colour were on the vertex, so they win over those of the body. The layer was set on
    // the body alone and is taken from there.
    EXPECT_TRUE(name.equals("point"));
    EXPECT_EQ(colour.red(), 1);
    EXPECT_EQ(layer, 7);
    find_attrib(vertex, ATTRIB_ST_TYPE, ATTRIB_RGB_TYPE)->lose();
    EXPECT_FALSE(Ko_AttribTransfer::getColor(vertex, colour)); // it had but one
}

TEST_F(PointBodiesTest, SeveralPointsAndThoseOfASetStayBodies) {
    BODY* const inSet = make_point({0, 0, 0});
    new ATTRIB_GEN_STRING(inSet, Ko_AttribName::PointSet, "set");
    BODY* const inDirectedSet = make_point({5, 0, 0});
    new ATTRIB_GEN_STRING(inDirectedSet, Ko_AttribName::DirectedPointSet, "set");
    BODY* const twoPoints = make_point({1, 0, 0});
    WIRE* const second = wireOf(make_point({2, 0, 0}));
    // Chains a second wire behind the first, so that one body holds two points.
    wireOf(twoPoints)->set_next(second);
    BODY* const nowhere = make_point({3, 0, 0});
    pointOf(nowhere)->set_geometry(nullptr);
    BODY* const inBall = make_point({4, 0, 0}); // a whole sphere has no edges either
    auto* const ball = new FACE(nullptr, nullptr, make_surface(sphere({4, 0, 0}, 1)), 0);
    inBall->lump()->shell()->set_face(ball);
    ball->set_shell(inBall->lump()->shell());
    for (BODY* const body : {twoPoints, inSet, nowhere, inBall, inDirectedSet}) document.AddBody(body);

    // With this option at false, points that belong to a set stay bodies. They are solids 1 and 4,
    // in the order of adding.
    VORNOption setsStay("PsetToPolyline", false);
    Ko_OptionDoc::PsetToPolyline = &setsStay;
    document.MakeAcornBodies();
    EXPECT_EQ(document.GetSolidAt(1)->getEntity(), inSet);
    EXPECT_EQ(document.GetSolidAt(4)->getEntity(), inDirectedSet);
    // The option lives on the stack, so the global pointer must let go of it before the test ends.
    // Without it the sets are converted too and go behind the other three bodies, which makes
    // solid 3 a vertex.
    Ko_OptionDoc::PsetToPolyline = nullptr;
    document.MakeAcornBodies();
    EXPECT_EQ(document.GetSolidAt(0)->getEntity(), twoPoints);
    EXPECT_EQ(document.GetSolidAt(1)->getEntity(), nowhere);
    EXPECT_EQ(document.GetSolidAt(2)->getEntity(), inBall);
    EXPECT_TRUE(is_VERTEX(document.GetSolidAt(3)->getEntity()));
}

TEST_F(PointBodiesTest, APointStaysAsItWasWhenTheKernelFails) {
    BODY* const body = make_point({1, 2, 3});
    QEBGROUP* const set = decorate({pointOf(body), body}, {.selection_set = "set", .name = "point"})[0];
    std::string const before = text_of(body);
    document.AddBody(body);
    kernel_test_plan plan;
    // Had the conversion changed the body before this call fails and left it so, the text or the
    // two members of the set would differ.
    plan.fail("api_remove_generic_named_attribute");
    document.MakeAcornBodies();
    EXPECT_EQ(document.GetSolidAt(0)->getEntity(), body);
    EXPECT_EQ(text_of(body), before);
    EXPECT_EQ(set->members().iteration_count(), 2);
}

TEST_F(PointBodiesTest, ValidationCountsWhatPasses) {
    for (BODY* const body : {make_cube(), make_cube(), make_cube(), make_cube()}) document.AddBody(body);
    // Only the first cube passes. This one loses the start of an edge, the third is removed but
    // still counts in the total of 4, and the check of the fourth fails.
    first_face(document.GetSolidAt(1)->getDef())->loop()->start()->edge()->set_start(nullptr);
    document.RemoveBody(document.GetSolidAt(2), false);
    VORNEventRecorder const events;
    kernel_test_plan plan;
    plan.fail("api_check_entity", 1, 3); // the fourth body can't be checked
    document.Validate();
    auto const summaries = events.GetEvents<VORNConversionSummaryEvent>();
    ASSERT_EQ(summaries.size(), 1u);
    EXPECT_EQ(summaries[0].total, 4);
    EXPECT_EQ(summaries[0].passed, 1);
    EXPECT_EQ(summaries[0].translator, "XTolm");
}

} // namespace
