// Wires and points, as bodies of their own.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <numbers>
#include <set>
#include <stdexcept>

#include "model/ko_entitytag.h"
#include "model/walks.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"
#include "platform/framework/base/option_names.h"
#include "platform/framework/base/options.h"
#include "platform/framework/documents/import_machine.h"
#include "platform/framework/documents/links.h"
#include "platform/kernel/entities/named_attrib.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/runtime/messages.h"
#include "platform/kernel/runtime/scope.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/body_import/importing.h"
#include "tests/support/default_options.h"
#include "tests/support/faults.h"
#include "tests/support/marks.h"
#include "tests/support/probe_brep_exporter.h"
#include "tests/support/scripted_body.h"
#include "tests/support/soundness.h"
#include "tests/support/structure.h"

namespace {

// The tests change this source or build one of their own, import it and look at the wires,
// vertices, attributes and events that come out. Some put a probe between source and import to
// count or fail its calls, others make kernel functions fail by a plan. The members build on one
// another in the order of their declaration, so source has to stay first.
class WiresTest : public DefaultOptionsTest {
protected:
    // Takes away the observers that a test has registered, also after a failed assertion, so that
    // later tests don't report to them.
    ~WiresTest() override { Gk_ImportMachine::Reset(); }

    // A star of three lines, which the source puts in two wires, and a line apart.
    ScriptedBody source;
    VORNIdentifier const centre = source.vertex(0, 0, 0), a = source.vertex(2, 0, 0), b = source.vertex(0, 3, 0),
                         c = source.vertex(0, 0, 4), d = source.vertex(9, 9, 9), e = source.vertex(9, 9, 10);
    VORNIdentifier const toA = source.line(centre, a), toB = source.line(centre, b), toC = source.line(centre, c),
                         apart = source.line(d, e);
    // toA is named by two of the three wires and still has to arrive as one edge. The body thus
    // has four edges and six vertices.
    VORNIdentifier const body = source.wires({{toA, toB}, {toC, toA}, {apart}});
};

// Looks at the end of each edge only, not at its start, and gives null if none ends there. Callers
// use the result unchecked, so they have to ask for an end that exists.
COEDGE* coedgeTo(BODY* body, QEBposition const& end) {
    for (ENTITY* const entity : found(api_get_edges, body))
        if ((static_cast<EDGE*>(entity)->end_position() - end).len() < QEBresabs)
            return static_cast<EDGE*>(entity)->coedge();
    return nullptr;
}

TEST_F(WiresTest, EdgesThatMeetLieInOneWire) {
    for (bool const isListed : {true, false}) { // a source may not tell which edges meet at a vertex
        SCOPED_TRACE(isListed);
        // The list names toC twice and also the line apart, which doesn't touch this vertex.
        // Neither may change what is made.
        source[centre].edges = isListed ? ScriptedBody::Ids{toC, apart, toB, toC, toA} : ScriptedBody::Ids{};
        Imported const target(source);
        ASSERT_EQ(target.bodies().size(), 1u);
        BODY* const made = target.bodies()[0];
        EXPECT_EQ(faultsOf(made), "");
        EXPECT_EQ(structureOf(made), "lump\n shell\nwire 0(0,1) 1(0,2) 2(0,3)\n shell\nwire 3(4,5)\n");
        COEDGE *const x = coedgeTo(made, {2, 0, 0}), *const y = coedgeTo(made, {0, 3, 0}),
                      *const z = coedgeTo(made, {0, 0, 4});
        // A coedge that leads to a loose end is followed by itself.
        EXPECT_EQ(x->next(), x);
        // Round the centre, previous() leads to the edge named next, and from the last to the
        // first. The list gives C, B, A, so A is followed by C; without a list the order is that
        // of the wires, A, B, C, and A is followed by B.
        EXPECT_EQ(x->previous(), isListed ? z : y);
        EXPECT_EQ(y->previous(), isListed ? x : z);
        EXPECT_EQ(z->previous(), isListed ? y : x);
        // The vertex names a single edge, as all that meet there can be reached from it through
        // their coedges.
        EXPECT_EQ(x->start()->edge(1), nullptr);
    }
}

TEST_F(WiresTest, WiresThatNameNoEdgeMakeNoBody) {
    // The body of the fixture would be imported too, and the result would not be empty.
    source.bodies.clear();
    source.wires({{VORNIdentifier()}, {}});
    EXPECT_TRUE(Imported(source).bodies().empty());
}

TEST_F(WiresTest, AnEdgeThatGetsNoCurveIsTold) {
    source[toB].curve = {};
    // Has to exist before the import, as it hears only what is told while it lives.
    VORNEventRecorder const heard;
    EXPECT_EQ(Imported(source).bodies().size(), 1u);
    EXPECT_EQ(heard.GetEvents<VORNWarningEvent>().size(), 1u);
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
        // Otherwise the option of the first case would still be on in the second.
        Ko_OptionDoc::Reset();
        option->SetValue(true);
        Imported const target(source);
        ASSERT_EQ(target.bodies().size(), bodies);
        EXPECT_EQ(found(api_get_wires, target.bodies()[0]).count(), wires);
        int vertices = 0;
        for (BODY* const made : target.bodies()) {
            EXPECT_EQ(faultsOf(made), "");
            vertices += found(api_get_vertices, made).count();
        }
        // Wires taken apart still share their vertices. Four edges with two vertices each would
        // make eight.
        EXPECT_EQ(vertices, 6);
    }
}

TEST_F(WiresTest, AnEdgeThatClosesMeetsTheOthersWhateverTheSourceLists) {
    // Radius 2 around (-2, 0, 0), so the circle starts and ends at the origin, where the centre of
    // the star lies.
    ScriptedEntity circle{.curve = source.geometry.curve(VORN3DCurveCircle, {2, -2, 0, 0, 1, 0, 0, 0, 0, 1}),
                          .start = centre,
                          .end = centre};
    circle.domain[1] = 2 * std::numbers::pi;
    VORNIdentifier const round = source.add(VORNBRepExporter::VORNBRepTypeEdge, circle);
    source.bodies.clear();
    // This line ends at the centre while toA starts there, so edges of both directions meet the
    // closed one.
    VORNIdentifier const inward = source.line(d, centre);
    source.wires({{round, inward, toA}});
    // The source lists nothing, a part or all of the edges at the vertex, and in another order.
    // One wire has to come out each time.
    for (auto const& listed : {ScriptedBody::Ids{}, {round}, {round, inward}, {toA, inward, round}}) {
        SCOPED_TRACE(listed.size());
        source[centre].edges = listed;
        Imported const target(source);
        ASSERT_EQ(target.bodies().size(), 1u);
        EXPECT_EQ(faultsOf(target.bodies()[0]), "");
        EXPECT_EQ(found(api_get_wires, target.bodies()[0]).count(), 1);
    }
}

TEST_F(WiresTest, AbsentOptionsLeaveWiresWhole) {
    // Both pointers are noted before they are set to null, as other tests reach the options
    // through them.
    kept_value const keep(Ko_OptionDoc::CreateSingleEdgeWires);
    kept_value const keepToo(Ko_OptionDoc::CreateSeparateWireBodies);
    Ko_OptionDoc::CreateSingleEdgeWires = Ko_OptionDoc::CreateSeparateWireBodies = nullptr;
    Imported const target(source);
    ASSERT_EQ(target.bodies().size(), 1u);
    EXPECT_EQ(found(api_get_wires, target.bodies()[0]).count(), 2);
}

TEST_F(WiresTest, ClosedEdgesWithoutVerticesGetOne) {
    for (bool const sameSense : {true, false}) {
        ScriptedBody rings;
        ScriptedEntity ring{.curve = rings.geometry.curve(VORN3DCurveCircle, {2, 0, 0, 0, 1, 0, 0, 0, 0, 1}),
                            .sameSense = sameSense};
        // Against the sense of the curve the domain is negated: -1 - 2 * pi to -1 is the same
        // stretch as 1 to 1 + 2 * pi. Neither starts where the circle does.
        ring.domain[0] = sameSense ? 1 : -1 - 2 * std::numbers::pi;
        ring.domain[1] = ring.domain[0] + 2 * std::numbers::pi;
        rings.wires({{rings.add(VORNBRepExporter::VORNBRepTypeEdge, ring)}});
        for (bool const toTheLetter : {false, true}) {
            SCOPED_TRACE(testing::Message() << sameSense << toTheLetter);
            Ko_OptionDoc::UseDefaultGeomImporter->SetValue(toTheLetter);
            Imported const target(rings);
            ASSERT_EQ(target.bodies().size(), 1u);
            // One edge that leads from its only vertex back to it.
            EXPECT_EQ(structureOf(target.bodies()[0]), "lump\n shell\nwire 0(0,0)\n");
            EXPECT_EQ(faultsOf(target.bodies()[0]), "");
            EDGE const* const edge = static_cast<EDGE*>(found(api_get_edges, target.bodies()[0])[0]);
            // Once round a circle of radius 2.
            EXPECT_NEAR(edge->length(), 4 * std::numbers::pi, 1e-9);
            EXPECT_EQ(edge->sense(), sameSense ? 0 : 1);
        }
    }
}

// An end that no file could hold is none, and a line without ends is one unit long.
TEST_F(WiresTest, EdgesWithoutVerticesEndWithTheirDomainWhicheverEndComesFirst) {
    struct {
        VORN3DCurveType type;
        std::vector<double> numbers;
        // low is what the source gives as the start, even if it is the larger number. The circle
        // from 3 to 1 is 2 * 2 = 4 long, not the 8.57 of the rest of the way round.
        double low, high, length;
    } const cases[] = {
        {VORN3DCurveLine, {1, 0, 0, 0, 1, 0}, 4, -1, 5},
        {VORN3DCurveLine, {1, 0, 0, 0, 1, 0}, 0, 1e300, 1},
        {VORN3DCurveLine, {1, 0, 0, 0, 1, 0}, 0, std::nan(""), 1},
        {VORN3DCurveCircle, {2, 0, 0, 0, 1, 0, 0, 0, 0, 1}, 3, 1, 4},
    };
    for (auto const& [type, numbers, low, high, length] : cases)
        for (bool const toTheLetter : {false, true}) {
            SCOPED_TRACE(testing::Message() << type << " from " << low << " to " << high << ", " << toTheLetter);
            // Both importers of geometry have to agree on these rules.
            Ko_OptionDoc::UseDefaultGeomImporter->SetValue(toTheLetter);
            ScriptedBody loose;
            ScriptedEntity edge{.curve = loose.geometry.curve(type, numbers)};
            edge.domain[0] = low, edge.domain[1] = high;
            loose.wires({{loose.add(VORNBRepExporter::VORNBRepTypeEdge, edge)}});
            Imported const target(loose);
            ASSERT_EQ(target.bodies().size(), 1u);
            EXPECT_EQ(flawsOf(target.bodies()[0]), "");
            for (EDGE const* const made : found<EDGE>(target.bodies()[0])) EXPECT_NEAR(made->length(), length, 1e-9);
        }
}

TEST_F(WiresTest, TheMaskOfPidsTellsEdgesFromVertices) {
    // Just one edge and one vertex have a PID, so the counts below are 0 or 1. The body has one
    // too, but it isn't counted.
    for (auto const& id : {toA, centre, body}) source[id].pid = 7;
    auto const count = [](BODY* made, decltype(&api_get_edges) query) {
        int marked = 0;
        for (ENTITY* const entity : found(query, made))
            marked += find_named_attribute(entity, "ATTRIB_XTOLM_PID") != nullptr;
        return marked;
    };
    struct {
        // Bit 1 lets vertices through and bit 4 edges, so 5 means both, while 2 gives neither of
        // them a PID.
        int mask, edges, vertices;
    } const cases[] = {{0, 0, 0}, {1, 0, 1}, {2, 0, 0}, {4, 1, 0}, {5, 1, 1}};
    for (auto const& [mask, edges, vertices] : cases) {
        SCOPED_TRACE(mask);
        Ko_OptionDoc::TransferAttributePID->SetValue(mask);
        Imported const target(source);
        EXPECT_EQ(count(target.bodies().at(0), api_get_edges), edges);
        EXPECT_EQ(count(target.bodies().at(0), api_get_vertices), vertices);
    }
}

TEST_F(WiresTest, AllThatIsMadeIsReportedAndObserved) {
    using Pairs = std::set<std::pair<void*, void*>>; // source and kernel entity
    // Collects the same pairs that the events tell, so that the two can be compared as sets.
    struct Observer : Gk_Observer {
        void setEntityCallback(void* from, ENTITY* created) override { seen.emplace(from, created); }
        Pairs seen;
    };
    auto const observer = std::make_shared<Observer>();
    for (char const* const kind : {"WireBody", "WireEdge", "WireVertex"})
        Gk_ImportMachine::SetObserver(kind, "XTolm", "Scripted", {kind, observer});
    // points makes a body of its own, whose acorns the body of wires takes over. The right side is
    // evaluated first, so the body on the left is looked up after the addition.
    source[body].acorns = source[source.points({a})].acorns;
    // Drops the body that points has added, or its acorn would be imported a second time.
    source.bodies.resize(1);
    VORNEventRecorder const heard;
    Imported const target(source);

    Pairs reported;
    for (auto const& event : heard.GetEvents<VORNEndTranslateEntityEvent>())
        reported.emplace(event.source.GetNativeEntity(), event.created[0].GetNativeEntity());
    // The wires give one body, four edges and six vertices, the point a body and its vertex: 13
    // pairs in all. Shared vertices count once.
    int const wire = 1 + 4 + 6, point = 1 + 1;
    EXPECT_EQ(reported.size(), wire + point);
    EXPECT_EQ(observer->seen, reported);

    std::vector<int> progress, counts;
    for (auto const& event : heard.GetEvents<VORNStartTranslateEntityEvent>())
        if (event.kind == "WireEdge") progress.push_back(event.number);
    for (auto const& stage : heard.GetEvents<VORNConversionStageEvent>())
        if (stage.name == "WireEdge") counts.push_back(stage.count);
    EXPECT_EQ(progress, (std::vector{1, 2, 3, 4}));
    EXPECT_EQ(counts, (std::vector{4, 4})); // open, finished
}

// Each kind has rules of its own for what comes along.
TEST_F(WiresTest, NamesAliasesAndLayersComeAlong) {
    // toA lies on the layer of its body, toB on another one. The expectations below depend on that
    // difference.
    for (auto const& [id, layer] : {std::pair(body, 1), {toA, 1}, {toB, 2}, {centre, 3}, {a, 4}}) {
        ScriptedEntity& entity = source[id];
        entity.name = "named", entity.aliases = {"also"}, entity.pid = 7, entity.layer = layer;
    }
    source[body].acorns = source[source.points({a})].acorns;
    source.bodies.resize(1);
    char const* const useAliases = VORNOptionName::XTolm_UseAttributeImporter;
    VORNInternalOptionManager::SetOption(useAliases, true);
    // This option is not one of those in Ko_OptionDoc, so it is taken back here, whichever way the
    // test ends.
    scope_exit const forget([&] { VORNInternalOptionManager::RemoveOption(useAliases); });
    Ko_OptionDoc::TransferAttribute->SetValue(true);
    // Edges and vertices, by the mask that the test of PIDs goes through.
    Ko_OptionDoc::TransferAttributePID->SetValue(5);
    Ko_OptionDoc::TransferLayer->SetValue(true);
    for (bool const asVertex : {false, true}) {
        SCOPED_TRACE(asVertex);
        Ko_OptionDoc::OutputAcornBodyAsVERTEX->SetValue(asVertex);
        Imported const target(source);
        BODY* const wires = target.bodies().at(0);
        EDGE* const onLayerOfBody = coedgeTo(wires, {2, 0, 0})->edge();
        EXPECT_EQ(marksOf(wires), "NAL");
        // No L here, as the edge shares layer 1 with its body. The edge on layer 2 has one.
        EXPECT_EQ(marksOf(onLayerOfBody), "NAP");
        EXPECT_EQ(marksOf(coedgeTo(wires, {0, 3, 0})->edge()), "NAPL");
        EXPECT_EQ(marksOf(onLayerOfBody->start()), "NPL");
        // Taken from the entities and not from the bodies, since with the option on the point
        // arrives as a bare vertex.
        ENTITY* const point = target.entities()[1];
        EXPECT_EQ(marksOf(point), asVertex ? "NAPLL" : "NAL");
        if (is_BODY(point)) {
            EXPECT_EQ(marksOf(found(api_get_vertices, point)[0]), "NAPL");
        }
    }
}

// One that lies nowhere and one that the kernel can't make are left out, and the source may forget them all the same.
TEST_F(WiresTest, PointsFollowTheWiresAndEachKnowsItsSource) {
    source[body].acorns = source[source.points({a, b, c, d, a})].acorns;
    source.bodies.resize(1);
    // The third point lies nowhere now and doesn't reach the kernel. Of the calls that remain, for
    // a, b, d and a, the third is made to fail, so d is lost as well.
    source.geometry.geometry(source[c].point).numbers = {NAN, 0, 0};
    kernel_test_plan plan;
    plan.fail("api_make_ewire", 1, 3);
    VORNProbeBRepExporter probe(&source);
    VORNEventRecorder const heard;
    Imported const target(probe, {}, VORNUnitCentimetre);
    std::vector<BODY*> const made = target.bodies();
    // The wires and the points a, b and a. A point listed twice gives two bodies.
    ASSERT_EQ(made.size(), 4u);
    EXPECT_EQ(structureOf(made[1]), "lump\n shell\nwire 0(0,0)\n");
    // The point at 3 millimetres arrives as 0.3 centimetres. As the third body it also shows that
    // the points keep their order behind the wires.
    EXPECT_NEAR(boxOf(made[2]).first.y, 0.3, 1e-5);
    for (BODY* const each : made) EXPECT_NE(find_named_attribute(each, "entity source"), nullptr);

    ScriptedBody::Ids sources;
    for (auto const& event : heard.GetEvents<VORNEndTranslateEntityEvent>()) sources.push_back(event.source);
    // Without six events the iterators below would reach before the start of the list.
    ASSERT_GE(sources.size(), 6u);
    // Each point reports its vertex and then its body. The source of the latter is the one body
    // that all the acorns belong to.
    EXPECT_EQ(ScriptedBody::Ids(sources.end() - 6, sources.end()), (ScriptedBody::Ids{a, body, b, body, a, body}));
    int const edges = 4, vertices = 6, points = 5;
    // The five points include the two that were lost, and a counts each time it is used.
    EXPECT_EQ(probe.calls("ReleaseGeometryOfTopology"), edges + vertices + points);
}

TEST_F(WiresTest, WiresKnowTheirSourceAlsoWhenThePointsFail) {
    source[body].acorns = source[source.points({a})].acorns;
    source.bodies.resize(1);
    VORNProbeBRepExporter probe(&source);
    // The wires are finished by the time the source is asked for its first acorn. The exception
    // may cost the points, but neither the wires nor their attribute.
    probe.actNext("GetAcornFromBodyAt", [] { throw std::runtime_error("lost"); });
    Imported const target(probe);
    ASSERT_EQ(target.bodies().size(), 1u);
    EXPECT_NE(find_named_attribute(target.bodies()[0], "entity source"), nullptr);
}

// The kernel makes one vertex of two that lie together, and an edge whose geometry isn't told gets into no body.
TEST_F(WiresTest, OnlyWhatStaysIsReported) {
    Ko_OptionDoc::CreateSeparateWireBodies->SetValue(true);
    source.bodies.clear();
    // The second vertex at (2, 0, 0) lies where a does, so two edges meet there without sharing a
    // vertex in the source.
    source.wires({{toA, source.line(source.vertex(2, 0, 0), d), apart}});
    VORNProbeBRepExporter whole(&source);
    // Runs without a failure, only to count how often the geometry is asked for. The loop then
    // lets each of these calls fail in turn, with 0 for none.
    Imported const sound(whole);
    for (int nth = 0; nth <= whole.calls("GetGeometryExporter"); ++nth) {
        SCOPED_TRACE(nth);
        VORNProbeBRepExporter probe(&source);
        if (nth > 0) probe.failNext("GetGeometryExporter", VORN_E_FAIL, nth);
        VORNEventRecorder const heard;
        Imported const target(probe);
        for (auto const& event : heard.GetEvents<VORNEndTranslateEntityEvent>())
            EXPECT_NE(bodyFromEntity(static_cast<ENTITY*>(event.created[0].GetNativeEntity())), nullptr);
    }
}

// The kernel answers with a failure then, as for a shape that it can't make. But such a point may be left out.
TEST_F(WiresTest, ALackOfMemoryEndsTheImport) {
    // A body with a point beside the wires, so that both kernel functions of the loop are called.
    source.points({a});
    Ko_OptionDoc::CreateSeparateWireBodies->SetValue(true);
    for (char const* const function : {"api_make_ewire", "api_make_ewires"}) {
        // Lives for one round only, so that the failure of the first function is gone when the
        // second has its turn.
        kernel_test_plan plan;
        // The code makes the difference: with 1, as in the test of points above, a failure costs
        // one point, but with this one the whole import has to end.
        plan.fail(function, qebtolm_mmgr_errmod.message_code(8));
        EXPECT_THROW(Imported{source}, VORNAllocException) << function;
    }
}

// What the vertices of an acorn become when they are the points of a set: a line through them.
TEST_F(WiresTest, PointSetsBecomePolylines) {
    using Places = std::vector<VORNPoint3D>;
    // points are in centimetres and length in millimetres, so a step of 1 gives an edge of 10. A
    // single place gives an edge of length 0 from a vertex to itself.
    struct {
        char const* what;
        Places points;
        char const* structure;
        double length = 0; // of each edge
    } const cases[] = {
        {"a corner", {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}, "lump\n shell\nwire 0(0,1) 1(1,2)\n", 10},
        {"a point twice", {{0, 0, 0}, {1, 0, 0}, {1, 0, 0}, {2, 0, 0}}, "lump\n shell\nwire 0(0,1) 1(1,2)\n", 10},
        {"a closed way stays open", {{0, 0, 0}, {1, 0, 0}, {0, 0, 0}}, "lump\n shell\nwire 0(0,1) 1(1,2)\n", 10},
        {"just not one point", {{0, 0, 0}, {QEBresabs, 0, 0}}, "lump\n shell\nwire 0(0,1)\n", 10 * QEBresabs},
        {"one point", {{1, 2, 3}}, "lump\n shell\nwire 0(0,0)\n"},
        {"one point all over", {{1, 2, 3}, {1, 2, 3}}, "lump\n shell\nwire 0(0,0)\n"},
        {"nothing", {}, "lump\n"},
    };
    // Points that repeat the one before are dropped, but a return to the first point gets a vertex
    // of its own. Two points QEBresabs centimetres apart are ten times that in millimetres and
    // stay apart.
    for (auto const& [what, points, structure, length] : cases) {
        SCOPED_TRACE(what);
        ScriptedBody set("Scripted", VORNUnitCentimetre);
        ScriptedBody::Ids vertices;
        for (VORNPoint3D const& at : points) vertices.push_back(set.vertex(at[0], at[1], at[2]));
        for (VORNIdentifier const& vertex : vertices) set[vertex].name = "named";
        // This name is what makes the points a set. Without it they are left out, as the end of
        // this test shows.
        set[set.points(vertices)].pointSet = "PS1";
        Imported const target(set, {{"PsetToPolyline", true}, {"TranslateAttributes", true}});
        ASSERT_EQ(target.bodies().size(), 1u);
        BODY* const made = target.bodies()[0];
        EXPECT_EQ(structureOf(made), structure);
        EXPECT_EQ(faultsOf(made), "");
        // Holds also for the set without points, whose body has no wire.
        EXPECT_NE(find_named_attribute(made, "PSET"), nullptr);
        for (ENTITY* const edge : found(api_get_edges, made))
            EXPECT_NEAR(static_cast<EDGE*>(edge)->length(), length, 1e-9);
        VORNString name;
        // Each vertex of the line has to carry the label of the point it was made from, also where
        // several points fell into one.
        for (ENTITY* const vertex : found(api_get_vertices, made))
            EXPECT_TRUE(Ko_AttribTransfer::getLabel(vertex, name));
    }
    source.bodies.clear();
    source.points({a, b}); // of no set
    Imported const noSet(source, {{"PsetToPolyline", true}});
    EXPECT_TRUE(noSet.bodies().empty());
    EXPECT_EQ(noSet.result, VORN_S_NO_ENTITIES) << "nobody wanted them";
}

TEST_F(WiresTest, AnImportThatLosesAllHasFailed) {
    for (bool const isPoint : {false, true}) {
        // Either a point whose vertex has lost its place, or a wire that names no edge. Nothing
        // else is in the source, so nothing can arrive.
        ScriptedBody lost;
        if (isPoint)
            lost[lost[lost[lost.points({lost.vertex(1, 2, 3)})].acorns[0]].vertices[0]].point = {};
        else
            lost.wires({{VORNIdentifier()}});
        EXPECT_EQ(Imported(lost).result, VORN_E_FAIL);
        // With this option loose points aren't wanted, so their absence is no failure. The wire
        // was wanted and is still missed.
        EXPECT_EQ(Imported(lost, {{"PsetToPolyline", true}}).result, isPoint ? VORN_S_NO_ENTITIES : VORN_E_FAIL);
    }
}

} // namespace
