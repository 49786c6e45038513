// How the topology of a foreign body becomes a kernel body's.
#include <gtest/gtest.h>

#include <memory>
#include <numbers>
#include <set>
#include <string>
#include <vector>

#include "model/walks.h"
#include "platform/framework/base/events.h"
#include "platform/framework/base/option_names.h"
#include "platform/framework/documents/import_machine.h"
#include "platform/framework/documents/links.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/runtime/scope.h"
#include "tests/body_import/importing.h"
#include "tests/support/default_options.h"
#include "tests/support/faults.h"
#include "tests/support/marks.h"
#include "tests/support/probe_brep_exporter.h"
#include "tests/support/scripted_body.h"
#include "tests/support/soundness.h"
#include "tests/support/structure.h"
#include "tests/support/watched_body.h"

namespace {

using Id = VORNIdentifier;

// Builds small foreign bodies by script, imports them and compares the lumps, shells, faces,
// loops, coedges and vertices that come out with what the source said. A test fills a
// ScriptedBody, often wraps it in a probe that lets chosen queries fail, and hands it to import()
// or importAll(). Both switch healing off, so that the import itself is seen and no later mending;
// tests that want healing build an Imported of their own. Options are set before the import that
// they are to steer, and an event recorder is created before it as well, since it has to be
// listening when the warnings come.
class TopologyBodiesTest : public DefaultOptionsTest {
protected:
    TopologyBodiesTest() { Ko_OptionDoc::ImportSingleFace2DShellAsTopology->SetValue(true); }
    // The bodies are reached through the Imported, so it is kept in the fixture for as long as a
    // test may look at them. The vector holds pointers, so a reference returned earlier stays good
    // when a later import makes the vector grow. Being declared after source, targets is destroyed
    // before it.
    Imported& importAll(VORNBRepExporter& from) { // lives as long as the test
        targets.push_back(std::make_unique<Imported>(from, Imported::Options{{"Healing", false}}));
        return *targets.back();
    }
    // For sources that give exactly one body. With none, the expectation only records a failure
    // and goes on, so at(0) is there to throw instead of reading past the end. A test that expects
    // no body has to call importAll().
    BODY* import(VORNBRepExporter& from) {
        Imported const& target = importAll(from);
        EXPECT_EQ(target.bodies().size(), 1u);
        return target.bodies().at(0);
    }
    // A right-angled triangle with legs of length 1 and its right angle at x = at. Callers step by
    // 2 or more, which leaves a gap of at least 1 between neighbours. Its first vertex is the one
    // at x = at, which lets a test recognise the triangle by the start of its loop.
    Id triangle(double at) { // apart from all others
        return source.polygon({source.vertex(at, 0, 0), source.vertex(at + 1, 0, 0), source.vertex(at, 1, 0)});
    }
    // Each face begins with the same two vertex identifiers a and b, and this is what makes the
    // edge between them common. The third corners are spread evenly on the unit circle: fan(2)
    // puts them at x = 1 and x = -1, fan(3) at 0, 120 and 240 degrees.
    std::vector<Id> fan(int faces) { // round one edge
        Id const a = source.vertex(0, 0, 0), b = source.vertex(0, 0, 1);
        std::vector<Id> made;
        for (int i = 0; i < faces; ++i) {
            double const angle = 2 * std::numbers::pi * i / faces;
            made.push_back(source.polygon({a, b, source.vertex(std::cos(angle), std::sin(angle), 0)}));
        }
        return made;
    }

    ScriptedBody source;

private:
    std::vector<std::unique_ptr<Imported>> targets;
};

// What structureOf() writes for one triangle below its shell. Each entry of the loop has the
// number of an edge and, in brackets, the numbers of its two vertices; the last one leads back to
// vertex 0, so the loop is closed.
std::string const triangleLines = "  face\n   loop +0(0,1) +1(1,2) +2(2,0)\n";

// The type is taken from one query and serves for the others too, so a query with different
// parameters cannot be passed here.
int countOf(BODY* body, decltype(&api_get_faces) query) {
    ENTITY_LIST found;
    query(body, found, 0, nullptr);
    return found.count();
}

// Six faces with four sides each make 24 coedges, and two of them meet at each edge, which leaves
// 12 edges. An import that gave every face edges and vertices of its own would end with 24 of
// both.
TEST_F(TopologyBodiesTest, ABlockHasEachOfItsPartsOnce) {
    source.solid({source.shellOfBlock({0, 0, 0}, {1, 2, 3})});
    BODY* const block = import(source);
    EXPECT_EQ(countOf(block, &api_get_lumps), 1);
    EXPECT_EQ(countOf(block, &api_get_shells), 1);
    EXPECT_EQ(countOf(block, &api_get_faces), 6);
    EXPECT_EQ(countOf(block, &api_get_edges), 12);
    EXPECT_EQ(countOf(block, &api_get_vertices), 8);
    EXPECT_EQ(faultsOf(block), "");
}

TEST_F(TopologyBodiesTest, LumpsAndShellsFollowTheSource) {
    // Takes a list of volumes, each a list of shells. The kernel body has no level for volumes, so
    // the shells of all volumes of a lump have to end up in one chain below it.
    auto const lump = [&](std::vector<std::vector<Id>> const& shellsOfVolumes) {
        ScriptedEntity made;
        for (std::vector<Id> const& shells : shellsOfVolumes)
            made.volumes.push_back(source.add(VORNBRepExporter::VORNBRepTypeVolume, {.shells = shells}));
        return source.add(VORNBRepExporter::VORNBRepTypeLump, made);
    };
    auto const shell = [&](double at) { return source.shell({triangle(at)}); };
    source.body({.lumps = {lump({{shell(0), shell(2)}, {shell(4)}}), lump({{shell(6)}})}}); // two volumes in the first
    BODY* const body = import(source);
    // This runs on over both lumps and is not set back between them. The triangles were made at 0,
    // 2, 4 and 6, so the comparison holds only if lumps, volumes and shells all keep the order of
    // the source.
    double at = 0;
    std::vector<std::size_t> shells;
    for (LUMP* const each : detail::chain(body->lump())) {
        shells.push_back(detail::chain(each->shell()).size());
        for (SHELL* const in : detail::chain(each->shell())) {
            EXPECT_EQ(in->lump(), each);
            EXPECT_EQ(in->face()->loop()->start()->start_position().x, at);
            at += 2;
        }
    }
    // The first lump has two shells from its first volume and one from its second, the other lump
    // has a single one.
    EXPECT_EQ(shells, (std::vector<std::size_t>{3, 1}));
}

TEST_F(TopologyBodiesTest, EmptyPartsDoNoHarm) {
    auto const lump = [&](std::vector<Id> const& shells) {
        Id const volume = source.add(VORNBRepExporter::VORNBRepTypeVolume, {.shells = shells});
        return source.add(VORNBRepExporter::VORNBRepTypeLump, {.volumes = {volume}});
    };
    // Three kinds of emptiness: a lump whose only shell has no faces, a lump with an empty shell
    // beside a good one, and a lump whose volume has no shells. One triangle is all that may
    // remain.
    source.body({.lumps = {lump({source.shell({})}), lump({source.shell({triangle(0)}), source.shell({})}), lump({})}});
    // Made without options, unlike what import() does, so the empty parts also pass through
    // whatever the default settings do after the topology is built.
    Imported const healed(source);
    ASSERT_EQ(healed.bodies().size(), 1u);
    EXPECT_EQ(countOf(healed.bodies()[0], &api_get_faces), 1);
    EXPECT_EQ(faultsOf(healed.bodies()[0]), "");
}

TEST_F(TopologyBodiesTest, SheetsGetALumpForEachShellThatHasFaces) {
    source.sheets({source.shell({triangle(0)}), source.shell({}), source.shell({triangle(2)})});
    BODY* const body = import(source);
    std::vector<LUMP*> const lumps = detail::chain(body->lump());
    ASSERT_EQ(lumps.size(), 2u);
    for (LUMP* const lump : lumps) {
        // Each sheet stands in a lump of its own, so no second shell may hang beside it. The
        // values 1 and 0 below are those of a double-sided face with the outside on both sides.
        EXPECT_EQ(lump->shell()->next(), nullptr);
        EXPECT_EQ(lump->shell()->face()->sides(), 1);
        EXPECT_EQ(lump->shell()->face()->cont(), 0);
    }
    EXPECT_EQ(faultsOf(body), "");
}

TEST_F(TopologyBodiesTest, LooseFacesJoinWhereTheyShareEdges) {
    std::vector<Id> const pair = fan(2);
    // The triangle stands between the two faces that belong together. The importer therefore
    // cannot just cut the list into stretches: it has to take the first and the last face into one
    // shell and leave the middle one for another.
    source.looseFaces({pair[0], triangle(5), pair[1]});
    BODY* const body = import(source);
    EXPECT_EQ(body->lump()->next(), nullptr);
    std::vector<std::size_t> faces;
    for (SHELL* const shell : detail::chain(body->lump()->shell())) {
        faces.push_back(detail::chain(shell->face()).size());
        EXPECT_EQ(detail::chain(shell->face()).back()->next(), nullptr) << "the row ends";
    }
    EXPECT_EQ(faces, (std::vector<std::size_t>{2, 1}));
}

// Whether the source names partners or not.
TEST_F(TopologyBodiesTest, ThreeFacesAtAnEdgeArePartnersInARing) {
    source.sheets({source.shell(fan(3))});
    // The same body comes in twice, first with the partners that the source names and then with
    // the first 19 calls for a partner failing. In the second round the ring of three has to be
    // found without those answers, and the result must be the same.
    for (bool const isTold : {true, false}) {
        VORNProbeBRepExporter probe(&source);
        if (!isTold)
            for (int i = 1; i < 20; ++i) probe.failNext("GetCoedgePartner", VORN_E_FAIL, i);
        BODY* const body = import(probe);
        COEDGE* const first = body->lump()->shell()->face()->loop()->start();
        EXPECT_EQ(first->edge()->coedge(), first);
        std::vector<COEDGE*> const ring = detail::ring(first->edge());
        ASSERT_EQ(ring.size(), 3u);
        // The third coedge leads back to the first, which closes the ring. The edge itself points
        // to the coedge of the first face, as checked above.
        EXPECT_EQ(ring[2]->partner(), first);
        EXPECT_EQ(faultsOf(body), "");
    }
}

TEST_F(TopologyBodiesTest, AVertexKeepsOneEdgeForEachFan) {
    // The two triangles touch at the tip and nowhere else. No walk over common edges leads from
    // one to the other, so the vertex must hold an edge into each of them.
    Id const tip = source.vertex(0, 0, 0), a = source.vertex(1, 0, 0), b = source.vertex(1, 1, 0);
    Id const c = source.vertex(-1, 0, 0), d = source.vertex(-1, -1, 0);
    source.sheets({source.shell({source.polygon({tip, a, b}), source.polygon({tip, c, d})})});
    BODY* const body = import(source);
    COEDGE const* const atTip = body->lump()->shell()->face()->loop()->start();
    // Index 0 and 1 are taken at the tip, one for each triangle, and index 2 is empty. The far end
    // of the first coedge belongs to one triangle only, so there index 1 is empty already.
    EXPECT_NE(atTip->start()->edge(1), nullptr);
    EXPECT_EQ(atTip->start()->edge(2), nullptr);
    EXPECT_NE(atTip->end()->edge(0), nullptr);
    EXPECT_EQ(atTip->end()->edge(1), nullptr);
    EXPECT_EQ(faultsOf(body), "");
}

// What a source says twice counts once.
TEST_F(TopologyBodiesTest, RepeatedPartsAreTakenOnce) {
    Id const face = triangle(0), loop = source[face].loops[0], coedge = source[loop].coedges[0];
    // The repetitions are put in at four levels: the coedge in its loop, the loop in its face, the
    // coedge in the list of its edge, and the face in its shell. The body must still read like
    // that of a single plain triangle.
    source[loop].coedges.push_back(coedge);
    source[face].loops.push_back(loop);
    source[source[coedge].edge].coedges.push_back(coedge);
    source.solid({source.shell({face, face})});
    EXPECT_EQ(structureOf(import(source)), "lump\n shell\n" + triangleLines);
}

TEST_F(TopologyBodiesTest, ACoedgeThatTheSourceDoesNotNameCostsNoOther) {
    source.looseFaces({triangle(0), triangle(2)});
    VORNProbeBRepExporter probe(&source);
    // The coedges are counted over all loops. The first triangle takes calls 1 to 3, so call 4 is
    // the first of the second triangle. Each loop loses one coedge of three, and the other two
    // must still form a closed ring.
    for (int const nth : {1, 4}) probe.failNext("GetCoedgeFromLoopAt", VORN_E_FAIL, nth); // the first of each loop
    for (SHELL* const shell : detail::chain(import(probe)->lump()->shell()))
        EXPECT_EQ(detail::ring(shell->face()->loop()).size(), 2u);
}

// However often an import comes by it. An edge may leave its coedges to their loops.
TEST_F(TopologyBodiesTest, APartThatTheSourceDoesNotNameIsToldOnce) {
    Id const face = triangle(0), loop = source[face].loops[0], shell = source.shell({face}),
             body = source.solid({shell});
    Id const lump = source[body].lumps[0], volume = source[lump].volumes[0];
    // A list of the edge, not of the way down from the body. It is kept under a name because an
    // empty entry in it is no loss that has to be told, while the loop below expects one warning
    // for each of the other lists.
    auto* const ofEdge = &source[source[source[loop].coedges[0]].edge].coedges;
    for (auto* const parts : {&source[lump].volumes, &source[volume].shells, &source[shell].faces, &source[face].loops,
                              &source[loop].coedges, ofEdge}) {
        // One empty identifier at a time, taken out again at the end of the round, so that each
        // import meets a single gap. The recorder is made anew in every round and counts for that
        // import alone.
        parts->push_back({});
        VORNEventRecorder const heard;
        import(source);
        EXPECT_EQ(heard.GetEvents<VORNWarningEvent>().size(), parts == ofEdge ? 0u : 1u);
        parts->pop_back();
    }
}

// The second walk over the faces puts them together.
TEST_F(TopologyBodiesTest, FacesThatGetLostOnTheWayIntoTheirBodyAreTold) {
    source.solid({source.shell({triangle(0), triangle(2)})});
    // Two faces are asked for in each walk, so call 4 is the second face in the second walk, when
    // the first walk has already met it. A plain failure costs that face and leaves the body; a
    // kernel error costs the whole body. Either way exactly one warning comes.
    for (bool const breaksOff : {false, true}) {
        VORNProbeBRepExporter probe(&source);
        if (breaksOff)
            probe.actNext(
                "GetFaceFromShellAt", [] { sys_error(1); }, 4);
        else
            probe.failNext("GetFaceFromShellAt", VORN_E_FAIL, 4);
        VORNEventRecorder const heard;
        Imported const target(probe, {{"Healing", false}});
        EXPECT_EQ(target.bodies().size(), breaksOff ? 0u : 1u);
        EXPECT_EQ(heard.GetEvents<VORNWarningEvent>().size(), 1u);
    }
}

TEST_F(TopologyBodiesTest, ABodyThatCannotBeReadIsTold) {
    source.solid({source.shell({triangle(0), triangle(2)})});
    source.solid({source.shell({triangle(4), triangle(6)})});
    // Each of these queries comes at a different stage of reading a body, and a kernel error is
    // raised from inside it. The error may cost one body and no more: the other still arrives, and
    // the loss is told once.
    for (char const* const query : {"GetBodyAt", "PreProcessBody", "GetNumberOfLumpsFromBody"}) {
        VORNProbeBRepExporter probe(&source);
        probe.actNext(query, [] { sys_error(1); });
        VORNEventRecorder const heard;
        Imported const target(probe, {{"Healing", false}});
        EXPECT_EQ(target.bodies().size(), 1u);
        EXPECT_EQ(heard.GetEvents<VORNWarningEvent>().size(), 1u);
    }
}

TEST_F(TopologyBodiesTest, ACoedgeRunsWithItsEdgeOnlyWhereTheSourceSaysSo) {
    source.sheets({source.shell({triangle(0)})});
    VORNProbeBRepExporter silent(&source);
    // The second coedge gets no answer about its direction. The edges of a polygon follow the
    // loop, as the 0 of its neighbours shows, so the 1 comes from the missing answer: silence
    // counts as running against the edge.
    silent.failNext("GetCoedgeEdgeOrientation", VORN_E_FAIL, 2);
    COEDGE* const first = import(silent)->lump()->shell()->face()->loop()->start();
    EXPECT_EQ(first->sense(), 0);
    EXPECT_EQ(first->next()->sense(), 1);
    EXPECT_EQ(first->next()->next()->sense(), 0);
}

// By both geometry importers.
TEST_F(TopologyBodiesTest, AFaceHasItsLoopsInOrderAndItsSidesAsTheSourceSays) {
    Id const outside = triangle(0);
    for (double const at : {0.2, 0.5}) {
        // Both holes run clockwise and the outside counter-clockwise, and both lie within the
        // triangle. Their smallest x is 0.2 and 0.5, by which they are told apart further down.
        Id const hole =
            source.polyline({source.vertex(at, 0.1, 0), source.vertex(at, 0.2, 0), source.vertex(at + 0.1, 0.1, 0)});
        source[outside].loops.push_back(hole);
    }
    source.sheets({source.shell({outside})});
    for (bool const isDefault : {false, true})
        for (bool const withSurface : {true, false})
            for (bool const withShell : {true, false}) {
                SCOPED_TRACE(testing::Message() << isDefault << withSurface << withShell);
                Ko_OptionDoc::UseDefaultGeomImporter->SetValue(isDefault);
                source[outside].sameSense = withSurface;
                source[outside].withShell = withShell;
                FACE* const face = import(source)->lump()->shell()->face();
                // Two statements decide the side: whether the face agrees with its surface and
                // whether it agrees with its shell. Two reversals cancel each other, so the sense
                // is 0 when both are true or both are false, and 1 otherwise.
                EXPECT_EQ(face->sense(), withSurface == withShell ? 0 : 1);
                std::vector<double> starts;
                for (LOOP* const loop : detail::chain(face->loop())) {
                    // A loop is known by its smallest x, since its ring need not begin at any
                    // particular corner. The 9 is larger than every coordinate here, so the first
                    // coedge replaces it.
                    double least = 9;
                    for (COEDGE* const coedge : detail::ring(loop)) least = std::min(least, coedge->start_position().x);
                    starts.push_back(least);
                }
                EXPECT_EQ(starts, (std::vector<double>{0, 0.2, 0.5}));
            }
}

// A cone's tip is a loop of its own, with or without a coedge there.
TEST_F(TopologyBodiesTest, ALoopThatIsAPointGetsOneEdgeWithoutACurve) {
    Id const face = triangle(0), tip = source.vertex(0.2, 0.2, 0);
    // The loop names a start vertex and no coedge at all. The importer has to make up the coedge
    // and the edge, as a kernel loop is entered through a coedge.
    source[face].loops.push_back(source.add(VORNBRepExporter::VORNBRepTypeLoop, {.start = tip}));
    source.sheets({source.shell({face})});
    VORNEventRecorder const events;
    BODY* const body = import(source);
    EXPECT_TRUE(events.GetEvents<VORNWarningEvent>().empty()) << "it lacks no curve";
    LOOP* const point = body->lump()->shell()->face()->loop()->next();
    ASSERT_NE(point, nullptr);
    COEDGE* const coedge = point->start();
    // A ring of one: the coedge follows and precedes itself, and its edge begins and ends at the
    // same vertex. The vertex must point back to that edge too, as it has no other.
    EXPECT_EQ(coedge->next(), coedge);
    EXPECT_EQ(coedge->previous(), coedge);
    EXPECT_EQ(coedge->edge()->geometry(), nullptr);
    EXPECT_EQ(coedge->start(), coedge->end());
    EXPECT_EQ(coedge->start()->edge(), coedge->edge());
    EXPECT_EQ(coedge->start_position().x, 0.2);
}

TEST_F(TopologyBodiesTest, FacesWithoutASurfaceAreLeftOut) {
    struct Case {
        char const* name;
        // The lambdas below capture nothing and so convert to this plain function pointer, which
        // also settles the types that their auto parameters stand for.
        void (*make)(ScriptedBody&, std::vector<Id> const& faces);
        char const* warning;
    };
    Case const cases[] = {
        {"solid", [](auto& to, auto& faces) { to.solid({to.shell(faces)}); },
         "FACE with NULL geometry found, removing it from body."},
        {"sheet", [](auto& to, auto& faces) { to.sheets({to.shell(faces)}); },
         "FACE with NULL geometry found. removing it from body it."},
        {"loose faces", [](auto& to, auto& faces) { to.looseFaces(faces); },
         "FACE with NULL geometry found. removing it from body it."},
    };
    for (Case const& each : cases)
        for (int const bare : {1, 3}) {
            SCOPED_TRACE(testing::Message() << each.name << ", " << bare << " of 3 bare");
            // Only the list of bodies is emptied. Each round makes three new faces, so surfaces
            // taken away in an earlier round do not count in a later one.
            source.bodies.clear();
            std::vector<Id> const faces = fan(3);
            for (int i = 0; i < bare; ++i) source[faces[i]].surface = {};
            each.make(source, faces);
            VORNEventRecorder const events;
            // Not by import(), which expects a body and would fail in the rounds where all three
            // faces are bare.
            Imported const& target = importAll(source);
            auto const warnings = events.GetEvents<VORNWarningEvent>();
            // At least that many, since a body that loses all of its faces brings a further
            // warning about its deletion. Where one face is bare, the exact count is checked at
            // the end.
            ASSERT_GE(warnings.size(), std::size_t(bare));
            EXPECT_EQ(warnings[0].text, each.warning);
            if (bare == 3) { // nothing is left
                EXPECT_EQ(target.result, VORN_E_FAIL);
                EXPECT_TRUE(target.bodies().empty());
                EXPECT_EQ(warnings.back().text, "A body without a name has no face left and is deleted");
                continue;
            }
            BODY* const body = target.bodies().at(0);
            EXPECT_EQ(countOf(body, &api_get_faces), 3 - bare);
            EXPECT_EQ(faultsOf(body), "");
            EXPECT_EQ(warnings.size(), std::size_t(bare));
        }
}

// By both geometry importers.
// As damaged files tell them. The curves know better.
TEST_F(TopologyBodiesTest, AVertexBeyondAllMeasuresIsPutWhereItsEdgesEnd) {
    for (double const far : {1e200, std::numeric_limits<double>::quiet_NaN()}) {
        ScriptedBody lost;
        Id const shell = lost.shellOfBlock({1, 1, 1}, {2, 3, 4});
        lost.solid({shell});
        // The way leads from the first face by its first loop and coedge to an edge, whose start
        // vertex gets the bad point. That corner is shared with other faces of the block, so all
        // of them depend on the right place being found. A value of 1e200 overflows when it is
        // squared.
        Id const edge = lost[lost[lost[lost[shell].faces[0]].loops[0]].coedges[0]].edge;
        lost[lost[edge].start].point = lost.geometry.point(far, 0, 0);
        Imported const target(lost, {{"Healing", true}});
        ASSERT_EQ(target.bodies().size(), 1u);
        BODY* const made = target.bodies()[0];
        // The block has sides 1, 2 and 3 and its middle at (1.5, 2, 2.5). Its corners are
        // sqrt(0.25 + 1 + 2.25), about 1.87, away from there, so a limit of 2 lets all of them
        // pass and none that lies far out.
        for (ENTITY* const vertex : found(api_get_vertices, made))
            EXPECT_LE(static_cast<VERTEX*>(vertex)->geometry()->coords().distance_to_point({1.5, 2, 2.5}), 2);
        EXPECT_NEAR(volumeOf(made), 6, 1e-6);
    }
}

TEST_F(TopologyBodiesTest, EdgesWithoutVerticesGetThem) {
    double const turn = 2 * std::numbers::pi;
    Id const circle = source.add(
        VORNBRepExporter::VORNBRepTypeEdge,
        {.curve = source.geometry.curve(VORN3DCurveCircle, {2, 0, 0, 0, 1, 0, 0, 0, 0, 1}), .domain = {0, turn}});
    Id const plane = source.geometry.surface(VORNSurfacePlane, {0, 0, 0, 1, 0, 0, 0, 0, 1});
    source.sheets({source.shell({source.face(plane, {source.loop({source.coedge(circle)})})})});
    for (bool const isDefault : {false, true}) {
        SCOPED_TRACE(isDefault ? "default importer" : "curve importer");
        Ko_OptionDoc::UseDefaultGeomImporter->SetValue(isDefault);
        BODY* const disc = import(source);
        EDGE* const edge = disc->lump()->shell()->face()->loop()->start()->edge();
        ASSERT_NE(edge->start(), nullptr);
        // One vertex serves for both ends because the domain is a full turn. It lies where the
        // domain begins: centre (0, 0, 0) plus radius 2 along the x axis.
        EXPECT_EQ(edge->start(), edge->end());
        EXPECT_LT(edge->start_position().distance_to_point({2, 0, 0}), 1e-9);
        EXPECT_DOUBLE_EQ(edge->param_range().length(), turn);
        EXPECT_EQ(faultsOf(disc), "");
    }
}

// Half discs, above and below. The source counts in its own way, and the edge may run against its curve. Without
// vertices its domain alone tells which half of the circle it is; and it stays there when its neighbour has exchanged
// its own.
TEST_F(TopologyBodiesTest, AnArcIsTheStretchThatItsSourceTells) {
    enum vertices { all, missing, exchanged };
    // Scale and shift of the source's parameter t, where the angle is scale * t + shift. The last
    // pair lets t grow while the angle falls, so the curve itself runs clockwise.
    constexpr std::pair<double, double> countings[] = {{1, 0}, {2, 0.5}, {-1, 0.5}};
    double const pi = std::numbers::pi;
    auto const makeHalf = [&](bool isAbove, bool withCurve, vertices told, double scale, double shift) {
        ScriptedBody half;
        Id const right = half.vertex(2, 0, 0), left = half.vertex(-2, 0, 0);
        Id const &from = isAbove ? right : left, &to = isAbove ? left : right; // counter-clockwise
        // Whether the edge runs counter-clockwise. With a negative scale the curve does not, so an
        // edge against such a curve does: two reversals cancel here as well.
        bool const isForward = withCurve == (scale > 0);
        // The formula for the angle, solved for t. For the upper half with scale 2 and shift 0.5
        // it gives -0.25 and about 1.32; with scale -1 it gives 0.5 and about -2.64, which stand
        // in falling order.
        double const begin = ((isAbove ? 0 : pi) - shift) / scale, end = ((isAbove ? pi : 2 * pi) - shift) / scale;
        // An edge against its curve has its domain negated, and a negative scale turns the order
        // round, so the two ends are sorted at last. The braces matter: minmax of a list returns
        // values, while minmax of two temporaries would return references to what is gone.
        auto const [low, high] = std::minmax({withCurve ? begin : -begin, withCurve ? end : -end});
        Id const circle = half.geometry.curve(VORN3DCurveCircle, {2, 0, 0, 0, 1, 0, 0, 0, 0, 1}, scale, shift);
        Id const arc = half.add(VORNBRepExporter::VORNBRepTypeEdge, {.curve = circle,
                                                                     .start = isForward ? from : to,
                                                                     .end = isForward ? to : from,
                                                                     .domain = {low, high},
                                                                     .sameSense = withCurve});
        Id const line = half.line(to, from);
        if (told == exchanged) std::swap(half[line].start, half[line].end);
        if (told == missing)
            for (Id const& edge : {arc, line}) half[edge].start = half[edge].end = {};
        Id const plane = half.geometry.surface(VORNSurfacePlane, {0, 0, 0, 1, 0, 0, 0, 0, 1});
        // The sense of the arc's coedge makes up for the direction of the edge, so the loop goes
        // counter-clockwise along the arc and back on the diameter in every case.
        half.sheets({half.shell({half.face(plane, {half.loop({half.coedge(arc, isForward), half.coedge(line)})})})});
        return import(half);
    };
    for (bool const isDefault : {false, true})
        for (bool const isAbove : {false, true})
            for (bool const withCurve : {false, true})
                for (vertices const told : {all, missing, exchanged})
                    for (auto const& [scale, shift] : countings) {
                        SCOPED_TRACE(testing::Message() << isDefault << isAbove << withCurve << told << " " << scale);
                        Ko_OptionDoc::UseDefaultGeomImporter->SetValue(isDefault);
                        BODY* const made = makeHalf(isAbove, withCurve, told, scale, shift);
                        // Half of a disc of radius 2 has the area 4 * pi / 2. Both halves have the
                        // same, so the area cannot tell them apart and the box has to: the upper
                        // one reaches y = 2, the lower one y = -2.
                        EXPECT_NEAR(areaOf(made), 2 * pi, 1e-6);
                        auto const [low, high] = boxOf(made);
                        EXPECT_NEAR(isAbove ? high.y : -low.y, 2, 1e-4);
                        EXPECT_EQ(flawsOf(made).empty(), told != exchanged); // which the repair mends
                    }
}

// A tube with corners ends where it closes. The seam of its face may be at any of them, or between two.
TEST_F(TopologyBodiesTest, ATubeOpensWhereItsFaceDoes) {
    // A ring of four corners, 4 by 3, drawn up to a height of 10. Five poles go round, the fifth
    // being the first again. The knots fit them: 2 + 1 + 1 + 1 + 2 = 7, which is five poles plus
    // the degree 1 plus 1.
    double const corners[][2] = {{0, 0}, {4, 0}, {4, 3}, {0, 3}}, knots[] = {0, 1, 2, 3, 4}, ends[] = {0, 1};
    int const corner[] = {2, 1, 1, 1, 2}, end[] = {2, 2};
    std::vector<double> net;
    for (int i = 0; i < 5; ++i)
        for (double const z : {0.0, 10.0}) net.insert(net.end(), {corners[i % 4][0], corners[i % 4][1], z});
    Id const tube = source.geometry.surface(
        VORNBSplineNetDef3D{1, 1, 5, 2, net.data(), nullptr, 5, knots, corner, 2, ends, end, false, false, false});
    // The corner at which the face opens. The surface opens at corner 0; with 1 or 2 the rims and
    // the seam begin elsewhere, and the face has to be laid across the surface's own seam.
    for (int const first : {0, 1, 2}) {
        SCOPED_TRACE(first);
        source.bodies.clear();
        Id vertices[2], rims[2];
        for (int const high : {0, 1}) {
            std::vector<double> poles;
            for (int i = 0; i < 5; ++i)
                poles.insert(poles.end(), {corners[(first + i) % 4][0], corners[(first + i) % 4][1], 10.0 * high});
            vertices[high] = source.vertex(poles[0], poles[1], poles[2]);
            rims[high] = source.add(
                VORNBRepExporter::VORNBRepTypeEdge,
                {.curve = source.geometry.curve(VORNBSplineDef3D(1, 5, poles.data(), 5, knots, corner, nullptr, false)),
                 .start = vertices[high],
                 .end = vertices[high],
                 .domain = {0, 4}});
        }
        Id const seam = source.line(vertices[0], vertices[1]);
        // The seam is one edge that the face uses twice, up after the lower rim and down after the
        // upper one, which is taken backwards. The perimeter of 14 times the height of 10 gives
        // the area of 140.
        source.sheets({source.shell(
            {source.face(tube, {source.loop({source.coedge(rims[0]), source.coedge(seam), source.coedge(rims[1], false),
                                             source.coedge(seam, false)})})})});
        BODY* const body = import(source);
        EXPECT_EQ(flawsOf(body), "");
        EXPECT_NEAR(areaOf(body), 140, 1e-6);
    }
}

// Faces are counted on their way, and the source may forget each as soon as it is there.
TEST_F(TopologyBodiesTest, ProgressIsToldFaceByFace) {
    auto const watched = std::make_shared<WatchedBody>();
    std::vector<Id> faces;
    for (int i = 0; i < 3; ++i)
        faces.push_back(watched->polygon(
            {watched->vertex(3 * i, 0, 0), watched->vertex(3 * i + 1, 0, 0), watched->vertex(3 * i, 1, 0)}));
    watched->sheets({watched->shell(faces)});
    Ko_OptionDoc::ImportSurfacePhase = {"faces", watched};
    VORNEventRecorder const events;
    import(*watched);
    // Emptied straight after the import, so that the option no longer holds the watched body while
    // the results are checked.
    Ko_OptionDoc::ImportSurfacePhase = {};
    EXPECT_EQ(watched->log, "of 3: release 1 release 2 release 3 over");
    std::string counted;
    for (auto const& event : events.GetEvents<VORNStartTranslateEntityEvent>())
        if (event.kind == "Face") counted += event.category + std::to_string(event.number) + " ";
    EXPECT_EQ(counted, "BRep1 BRep2 BRep3 ");
}

// What a source says of its faces, edges and vertices comes along, and whoever listens hears of each.
TEST_F(TopologyBodiesTest, PartsBearTheMarksOfTheirSources) {
    struct Observer : Gk_Observer {
        void setEntityCallback(void*, ENTITY* created) override { seen.insert(created); }
        std::set<ENTITY*> seen;
    };
    Id const shell = source.shellOfBlock({0, 0, 0}, {1, 2, 3}), body = source.solid({shell});
    auto const mark = [&](Id const& id) {
        // The marks are assigned and not appended. The loops below come to a shared edge or vertex
        // more than once, and marking it again changes nothing.
        ScriptedEntity& entity = source[id];
        entity.name = "named", entity.aliases = {"also"}, entity.pid = 7, entity.layer = 3;
    };
    for (Id const& face : source[shell].faces) {
        mark(face);
        for (Id const& coedge : source[source[face].loops[0]].coedges)
            for (Id const& id :
                 {source[coedge].edge, source[source[coedge].edge].start, source[source[coedge].edge].end})
                mark(id);
    }
    source[body].layer = 1;
    mark(source[body].lumps[0]);
    for (Id const& face : source[shell].faces) mark(source[face].loops[0]);
    char const* const useAliases = VORNOptionName::XTolm_UseAttributeImporter;
    VORNInternalOptionManager::SetOption(useAliases, true);
    // Takes the option back when the test ends in any way, also when the import throws.
    scope_exit const forget([&] { VORNInternalOptionManager::RemoveOption(useAliases); });
    Ko_OptionDoc::TransferAttribute->SetValue(true);
    Ko_OptionDoc::TransferAttributePID->SetValue(7);
    Ko_OptionDoc::TransferLayer->SetValue(true);

    struct {
        char const* kind;
        decltype(&api_get_faces) query;
        std::shared_ptr<Observer> observer = std::make_shared<Observer>();
    } const rows[] = {{"Face", api_get_faces}, {"Edge", api_get_edges}, {"Vertex", api_get_vertices}};
    // The observers are registered under the kind of part and the two names. They are taken out
    // again one by one at the end of each row, as they would otherwise stay registered after this
    // test.
    for (auto const& row : rows) Gk_ImportMachine::SetObserver(row.kind, "XTolm", "Scripted", {"heard", row.observer});
    VORNEventRecorder const heard;
    BODY* const made = import(source);
    std::set<void*> told;
    for (auto const& event : heard.GetEvents<VORNEndTranslateEntityEvent>())
        for (int i = 0; i < event.created.count(); ++i) told.insert(event.created[i].GetNativeEntity());
    for (auto const& row : rows) {
        SCOPED_TRACE(row.kind);
        for (ENTITY* const part : found(row.query, made)) {
            // All four marks that mark() sets have to arrive, and the part must have been
            // announced twice: to the observer of its kind and in an event that lists what was
            // created. Lumps and loops were given the same four marks, yet only "N" is expected of
            // them.
            EXPECT_EQ(marksOf(part), "NAPL");
            EXPECT_TRUE(row.observer->seen.contains(part));
            EXPECT_TRUE(told.contains(part));
        }
        Gk_ImportMachine::SetObserver(row.kind, "XTolm", "Scripted", {});
    }
    for (auto const& query : {api_get_lumps, api_get_loops}) // which lie on no layers of their own
        for (ENTITY* const part : found(query, made)) EXPECT_EQ(marksOf(part), "N");
}

} // namespace
