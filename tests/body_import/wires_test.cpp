// Wires and points, as bodies of their own.
#include <gtest/gtest.h>

#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"
#include "platform/framework/documents/probe_brep_exporter.h"
#include "platform/kernel/entities/named_attrib.h"
#include "tests/body_import/importing.h"
#include "tests/model/exported.h"
#include "tests/support/default_options.h"
#include "tests/support/faults.h"
#include "tests/support/scripted_body.h"
#include "tests/support/structure.h"

namespace {

class WiresTest : public DefaultOptionsTest {
protected:
    // A star of three lines, which the source puts in two wires, and a line apart.
    ScriptedBody source;
    VORNIdentifier const centre = source.vertex(0, 0, 0), a = source.vertex(2, 0, 0), b = source.vertex(0, 3, 0),
                         c = source.vertex(0, 0, 4), d = source.vertex(9, 9, 9), e = source.vertex(9, 9, 10);
    VORNIdentifier const toA = source.line(centre, a), toB = source.line(centre, b), toC = source.line(centre, c),
                         apart = source.line(d, e);
    VORNIdentifier const body = source.wires({{toA, toB}, {toC, toA}, {apart}});
};

COEDGE* coedgeTo(BODY* body, QEBposition const& end) {
    ENTITY_LIST edges;
    api_get_edges(body, edges);
    for (ENTITY* const entity : edges)
        if ((static_cast<EDGE*>(entity)->end_position() - end).len() < QEBresabs)
            return static_cast<EDGE*>(entity)->coedge();
    return nullptr;
}

TEST_F(WiresTest, EdgesThatMeetLieInOneWire) {
    for (bool const isListed : {true, false}) { // a source may not tell which edges meet at a vertex
        SCOPED_TRACE(isListed);
        source[centre].edges = isListed ? ScriptedBody::Ids{toC, apart, toB, toC, toA} : ScriptedBody::Ids{};
        Imported const target(source);
        ASSERT_EQ(target.bodies().size(), 1u);
        BODY* const made = target.bodies()[0];
        EXPECT_EQ(faultsOf(made), "");
        EXPECT_EQ(structureOf(made), "lump\n shell\nwire 0(0,1) 1(0,2) 2(0,3)\n shell\nwire 3(4,5)\n");
        COEDGE *const x = coedgeTo(made, {2, 0, 0}), *const y = coedgeTo(made, {0, 3, 0}),
                      *const z = coedgeTo(made, {0, 0, 4});
        EXPECT_EQ(x->next(), x);
        EXPECT_EQ(x->previous(), isListed ? z : y);
        EXPECT_EQ(y->previous(), isListed ? x : z);
        EXPECT_EQ(z->previous(), isListed ? y : x);
        EXPECT_EQ(x->start()->edge(1), nullptr);
    }
}

TEST_F(WiresTest, OptionsTakeWiresApart) {
    struct {
        char const* what;
        VORNOption* option;
        std::size_t bodies;
        int wires;
    } const cases[] = {{"a wire for each edge", Ko_OptionDoc::CreateSingleEdgeWires, 1, 4},
                       {"a body for each wire", Ko_OptionDoc::CreateSeparateWireBodies, 2, 1}};
    source[centre].edges = {toA, toB, toC};
    for (auto const& [what, option, bodies, wires] : cases) {
        SCOPED_TRACE(what);
        Ko_OptionDoc::Reset();
        option->SetValue(true);
        Imported const target(source);
        ASSERT_EQ(target.bodies().size(), bodies);
        ENTITY_LIST found;
        api_get_wires(target.bodies()[0], found);
        EXPECT_EQ(found.count(), wires);
        for (BODY* const made : target.bodies()) EXPECT_EQ(faultsOf(made), "");
    }
}

TEST_F(WiresTest, PointsFollowTheWiresAndEachKnowsItsSource) {
    source[body].acorns = source[source.points({a, b, a})].acorns;
    source.bodies.resize(1);
    source.geometry.geometry(source[c].point).numbers = {NAN, 0, 0};
    source[source[body].acorns[0]].vertices.push_back(c); // lies nowhere
    VORNEventRecorder const heard;
    Imported const target(source, {}, VORNUnitCentimetre);
    std::vector<BODY*> const made = target.bodies();
    ASSERT_EQ(made.size(), 4u);
    EXPECT_EQ(structureOf(made[1]), "lump\n shell\nwire 0(0,0)\n");
    EXPECT_NEAR(boxOf(made[2]).first.y, 0.3, 1e-5);
    for (BODY* const each : made) EXPECT_NE(find_named_attribute(each, "entity source"), nullptr);
}

// What the vertices of an acorn become when they are the points of a set: a line through them.
TEST_F(WiresTest, PointSetsBecomePolylines) {
    using Places = std::vector<VORNPoint3D>;
    struct {
        char const* what;
        Places points;
        char const* structure;
    } const cases[] = {
        {"a corner", {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}, "lump\n shell\nwire 0(0,1) 1(1,2)\n"},
        {"a point twice", {{0, 0, 0}, {1, 0, 0}, {1, 0, 0}, {2, 0, 0}}, "lump\n shell\nwire 0(0,1) 1(1,2)\n"},
        {"a closed way stays open", {{0, 0, 0}, {1, 0, 0}, {0, 0, 0}}, "lump\n shell\nwire 0(0,1) 1(1,2)\n"},
        {"one point", {{1, 2, 3}}, "lump\n shell\nwire 0(0,0)\n"},
        {"one point all over", {{1, 2, 3}, {1, 2, 3}}, "lump\n shell\nwire 0(0,0)\n"},
        {"nothing", {}, "lump\n"},
    };
    for (auto const& [what, points, structure] : cases) {
        SCOPED_TRACE(what);
        ScriptedBody set("Scripted", VORNUnitCentimetre);
        ScriptedBody::Ids vertices;
        for (VORNPoint3D const& at : points) vertices.push_back(set.vertex(at[0], at[1], at[2]));
        set[set.points(vertices)].pointSet = "PS1";
        Imported const target(set, {{"PsetToPolyline", true}});
        ASSERT_EQ(target.bodies().size(), 1u);
        BODY* const made = target.bodies()[0];
        EXPECT_EQ(structureOf(made), structure);
        EXPECT_EQ(faultsOf(made), "");
        EXPECT_NE(find_named_attribute(made, "PSET"), nullptr);
        ENTITY_LIST edges;
        api_get_edges(made, edges);
        for (ENTITY* const edge : edges)
            EXPECT_NEAR(static_cast<EDGE*>(edge)->length(), points.size() > 2 ? 10.0 : 0.0, 1e-9);
    }
}

} // namespace
