// Bodies come in as sheets, each face by itself.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <numbers>
#include <set>
#include <string>
#include <vector>

#include "model/ko_bodytag.h"
#include "model/walks.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"
#include "platform/framework/documents/import_machine.h"
#include "platform/framework/documents/links.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/runtime/messages.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/body_export/exported.h"
#include "tests/body_import/importing.h"
#include "tests/support/body_variants.h"
#include "tests/support/default_options.h"
#include "tests/support/faults.h"
#include "tests/support/probe_brep_exporter.h"
#include "tests/support/scripted_body.h"
#include "tests/support/structure.h"
#include "tests/support/watched_body.h"

namespace {

using Id = VORNIdentifier;
constexpr double pi = std::numbers::pi;

// Brings bodies in as trimmed sheets, one for each face, and checks number, area, structure and
// the absence of faults. A test scripts a source and imports it through Imported, or through
// sheetsOf(), which drives the importer directly. Many tests run both with and without RepairTrim,
// as the two take different roads to the same sheet. The constructor chooses the import by faces
// for shells of several faces, and the destructor clears the import machine, so observers
// registered by a test do not reach the next one.
class TrimmedFacesTest : public DefaultOptionsTest {
protected:
    TrimmedFacesTest() { Ko_OptionDoc::ImportMultipleFaces2DShellAsTrim->SetValue(true); }
    ~TrimmedFacesTest() override { Gk_ImportMachine::Reset(); }

    // Neighbouring triangles name the same vertices and so share the edges from the tip to a, b
    // and c. In the source that makes six edges and four vertices in all.
    Id shellOfThree() { // round a corner, with common edges
        Id const tip = source.vertex(0, 0, 1), a = source.vertex(0, 0, 0), b = source.vertex(1, 0, 0);
        Id const c = source.vertex(0, 1, 0);
        return source.shell({source.polygon({tip, a, b}), source.polygon({tip, b, c}), source.polygon({tip, c, a})});
    }
    Id plane() { return source.geometry.surface(VORNSurfacePlane, {0, 0, 0, 1, 0, 0, 0, 0, 1}); }

    ScriptedBody source;
};

Imported::Options const plain = {{"Healing", false}};
Imported::Options const asSheets = {{"Healing", false}, {"TranslateSolidAsSheets", true}};

double areaOf(std::vector<BODY*> const& bodies) {
    double total = 0;
    for (BODY* const body : bodies) total += areaOf(body);
    return total;
}

// Without healing, what a tolerant edge lies off its faces shows.
bool isPrecise(BODY* body) {
    // A single tolerant edge is enough to decide.
    for (ENTITY* const edge : found(api_get_edges, body))
        if (is_TEDGE(edge)) return false;
    return true;
}

// All faces of a body, brought in one by one. The kernel's own exporter asks for single ones as topology, so the
// routing is left out.
std::vector<BODY*> sheetsOf(VORNBRepExporter& source, Id const& body, VORNMorph3D const& morph = {}) {
    VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument);
    Gk_ImportContext context(document, nullptr);
    // The morph has to be in the context before the two calls below, which read the body through
    // it. By default it is an empty one.
    context.unitMorph = morph;
    VORNTolmBRepImporter importer(document);
    // Both ways of bringing in sheets get the same body, and one importer gathers what they make.
    // No face may come out of both, as the number of sheets is compared with the number of faces.
    importer.ImportSolidTopolAsTrim(&source, body, &context, false);
    importer.ImportTrim(&source, body, &context, false);
    std::vector<BODY*> sheets;
    for (int i = 0; i < importer.GetNumberOfBodies(); ++i) sheets.push_back(importer.GetBodyAt(i)->getDef());
    return sheets;
}

TEST_F(TrimmedFacesTest, EveryBodyBecomesSoundSheets) {
    VORNAffine3D mirror;
    double const row[] = {-1, 0, 0};
    // Only the first row is replaced, which turns x into -x. A mirror keeps areas but swaps left
    // and right, so the loops and sides of the faces have to be turned along with it to leave no
    // faults.
    mirror.SetRow(0, row);
    for (bool const isMirrored : {false, true})
        for (bool const repairs : {false, true}) {
            SCOPED_TRACE(testing::Message() << (repairs ? "repaired" : "plain") << (isMirrored ? ", in a mirror" : ""));
            auto const becomesSheets = [&](BODY* body) {
                // Bodies with tolerant edges are passed over, since the gaps of such edges would
                // be reported as faults of the sheets.
                if (!isPrecise(body)) return;
                Exported const source({body});
                Ko_OptionDoc::RepairTrim->SetValue(repairs);
                std::vector<BODY*> const sheets =
                    sheetsOf(*source.exporter, source.body(), isMirrored ? VORNMorph3D(mirror, {}) : VORNMorph3D());
                EXPECT_EQ(sheets.size(), found(api_get_faces, body).count());
                // The bound is relative to the size of the body, as the samples differ in size.
                EXPECT_NEAR(areaOf(sheets), areaOf(body), 1e-4 * areaOf(body));
                for (BODY* const sheet : sheets) EXPECT_EQ(faultsOf(sheet), "");
            };
            forEachBody(sample_bodies(), becomesSheets);
            forEachBody(furtherShapes, becomesSheets);
            forEachBody(furtherBodies, becomesSheets);
        }
}

TEST_F(TrimmedFacesTest, SheetsKnowTheirSourceAndShareNothing) {
    struct Observer : Gk_Observer {
        void setEntityCallback(void* from, ENTITY* created) override { seen.emplace(from, created); }
        std::set<std::pair<void*, ENTITY*>> seen;
    };
    Id const shell = shellOfThree(), body = source.sheets({shell});
    source[shell].name = "skin";
    Ko_OptionDoc::TransferAttribute->SetValue(true);
    // The same three sheets come either as three bodies of one lump each or as one body of three
    // lumps. The loops below count lumps over all bodies, so that the totals are the same in both
    // rounds.
    for (bool const inOneBody : {false, true}) {
        SCOPED_TRACE(inOneBody ? "in one body" : "apart");
        Ko_OptionDoc::AllSheetsInSingleBody->SetValue(inOneBody);
        auto const faces = std::make_shared<Observer>(), bodies = std::make_shared<Observer>();
        Gk_ImportMachine::SetObserver("Face", "XTolm", "Scripted", {"faces", faces});
        Gk_ImportMachine::SetObserver("TrimBody", "XTolm", "Scripted", {"bodies", bodies});
        VORNEventRecorder const events;
        Imported const target(source, plain);

        EXPECT_EQ(target.bodies().size(), inOneBody ? 1u : 3u);
        std::size_t lumps = 0;
        int edges = 0, vertices = 0;
        for (BODY* const sheet : target.bodies()) {
            ATTRIB_GEN_NAME* note = nullptr;
            api_find_named_attribute(sheet, "entity source", note);
            ASSERT_NE(note, nullptr);
            // The note leads to the source's body, not to the shell or the face from which the
            // sheet was made.
            EXPECT_EQ(static_cast<VORN_SOURCE_OBJECT_ATTRIB*>(note)->value(), body.GetNativeEntity());
            EXPECT_TRUE(bodies->seen.contains({body.GetNativeEntity(), sheet}));
            for (LUMP* const lump : detail::chain(sheet->lump())) {
                VORNString name;
                Ko_AttribTransfer::getLabel(lump->shell(), name);
                EXPECT_STREQ(VORNStringAsciiCharUtil(name), "skin");
                // The counter runs on from body to body, so this also demands that the sheets come
                // in the order of the faces. The member is reached through this because the new
                // variable has the same name.
                Id const source = this->source[shell].faces[lumps++];
                EXPECT_TRUE(faces->seen.contains({source.GetNativeEntity(), lump->shell()->face()}));
            }
            edges += found(api_get_edges, sheet).count();
            vertices += found(api_get_vertices, sheet).count();
            EXPECT_EQ(faultsOf(sheet), "");
        }
        EXPECT_EQ(lumps, 3u);
        // Three triangles with three edges and three corners each. Six edges and four vertices
        // would mean that the sheets still share what their faces shared in the source.
        EXPECT_EQ(edges, 9);
        EXPECT_EQ(vertices, 9);
        std::vector<int> counts;
        for (auto const& stage : events.GetEvents<VORNConversionStageEvent>())
            if (stage.name == "TrimFace") counts.push_back(stage.count);
        EXPECT_EQ(counts, (std::vector<int>{3, 3})); // opened and finished
    }
}

// A solid's faces are counted, and the source may forget each as soon as it is there.
TEST_F(TrimmedFacesTest, ProgressIsToldFaceByFace) {
    for (bool const isSolid : {true, false}) {
        auto const watched = std::make_shared<WatchedBody>();
        Id const a = watched->vertex(0, 0, 0), b = watched->vertex(1, 0, 0);
        // The two triangles run along their common edge in opposite directions, as neighbours in a
        // solid do.
        Id const shell = watched->shell(
            {watched->polygon({a, b, watched->vertex(0, 1, 0)}), watched->polygon({b, a, watched->vertex(0, 0, 1)})});
        isSolid ? watched->solid({shell}) : watched->sheets({shell});
        Ko_OptionDoc::ImportSurfacePhase = {"faces", watched};
        VORNEventRecorder const events;
        Imported const target(*watched, asSheets);
        Ko_OptionDoc::ImportSurfacePhase = {};
        // The faces of a solid are numbered through and released one after the other. For sheets
        // neither a 1 nor a 2 may stand in the log, so there is no count of two and no release of
        // either face, and each face is announced with the number 1.
        if (isSolid) {
            EXPECT_EQ(watched->log, "of 2: release 1 release 2 ");
        } else {
            EXPECT_EQ(watched->log.find_first_of("12"), std::string::npos) << watched->log;
        }
        std::string counted;
        for (auto const& event : events.GetEvents<VORNStartTranslateEntityEvent>())
            if (event.kind == "TrimFace") counted += std::to_string(event.number) + " ";
        EXPECT_EQ(counted, isSolid ? "1 2 " : "1 1 ");
    }
}

TEST_F(TrimmedFacesTest, AKernelErrorCostsTheBodyAndIsTold) {
    source.sheets({shellOfThree()});
    source.sheets({shellOfThree()});
    VORNProbeBRepExporter probe(&source);
    // The error strikes at the second surface, when the first body already has one sheet. That
    // sheet goes too: only the three of the second body are left, and the loss of the whole body
    // is told in a single warning.
    probe.actNext(
        "GetFaceSurface", [] { sys_error(qebtolm_api_errmod.message_code(0)); }, 2);
    VORNEventRecorder const events;
    Imported const target(probe, plain);
    EXPECT_EQ(target.bodies().size(), 3u);
    auto const warnings = events.GetEvents<VORNWarningEvent>();
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_EQ(warnings[0].text, "1 sheet body failed to create");
}

TEST_F(TrimmedFacesTest, AFaceOfWhichTheKernelMakesNoSheetCostsNoOther) {
    Ko_OptionDoc::TransferAttribute->SetValue(true);
    Id const shell = shellOfThree();
    source[shell].name = "skin";
    source.sheets({shell});
    kernel_test_plan plan;
    // The second of three calls fails. Unlike a kernel error raised while the source is read, this
    // costs one sheet and not its body. The name on the shell and the transfer of attributes are
    // there so that marking the sheets also has to cope with the gap.
    plan.fail("api_mk_by_faces", 1, 2);
    EXPECT_EQ(Imported(source, plain).bodies().size(), 2u);
}

TEST_F(TrimmedFacesTest, SheetsThatAreMadeWhenMemoryRunsOutGoWithTheImport) {
    source.sheets({shellOfThree()});
    // Counted before anything is imported. The first sheet is made before memory runs out in the
    // second call, so the numbers agree only if that sheet is destroyed again. The error itself is
    // not turned into a warning but leaves the import as an exception.
    long const living = undoable::living();
    kernel_test_plan plan;
    plan.fail("api_mk_by_faces", qebtolm_mmgr_errmod.message_code(8), 2);
    EXPECT_THROW(Imported(source, plain), VORNAllocException);
    EXPECT_EQ(undoable::living(), living);
}

TEST_F(TrimmedFacesTest, ACoedgeOfNoDomainTakesItsEdges) {
    struct Silent : ScriptedBody {
        // Every call fails, so the stretch of each coedge has to come from its edge, and the other
        // way round where the two run against each other. The sides are 1, 2 and 3, which gives 2
        // * (2 + 3 + 6) = 22.
        QEBIResult GetCoedgeDomain(Id const&, double*) override { return VORN_E_FAIL; }
    } silent;
    silent.sheets({silent.shellOfBlock({1, 1, 1}, {2, 3, 4})}); // half of the coedges run against their edges
    for (bool const repairs : {false, true}) {
        SCOPED_TRACE(repairs ? "repaired" : "plain");
        Ko_OptionDoc::RepairTrim->SetValue(repairs);
        Imported const target(silent, plain);
        EXPECT_NEAR(areaOf(target.bodies()), 22, 1e-9);
        for (BODY* const sheet : target.bodies()) EXPECT_EQ(faultsOf(sheet), "");
    }
}

// What the source says of a face and its body beside the shapes: names, layers and whom it tells.
TEST_F(TrimmedFacesTest, SheetsBringAlongWhatTheSourceSaysOfThem) {
    Id const face = source.polygon({source.vertex(0, 0, 0), source.vertex(1, 0, 0), source.vertex(0, 1, 0)});
    Id const body = source.sheets({source.shell({face})});
    source[face].name = "skin";
    source[face].pid = 5;
    source[face].isUnbounded = true;
    source[face].layer = 3;
    source[body].name = "part";
    source[body].layer = 7;
    Ko_OptionDoc::TransferAttribute->SetValue(true);
    Ko_OptionDoc::TransferLayer->SetValue(true);
    Ko_OptionDoc::TransferAttributePID->SetValue(4);
    for (bool const repairs : {false, true}) {
        SCOPED_TRACE(repairs ? "repaired" : "plain");
        Ko_OptionDoc::RepairTrim->SetValue(repairs);
        VORNEventRecorder const events;
        Imported const target(source, plain);
        ASSERT_EQ(target.bodies().size(), 1u);
        BODY* const sheet = target.bodies()[0];
        FACE* const made = first_face(sheet);
        VORNString ofFace, ofBody;
        Ko_AttribTransfer::getLabel(made, ofFace);
        Ko_AttribTransfer::getLabel(sheet, ofBody);
        EXPECT_STREQ(VORNStringAsciiCharUtil(ofFace), "skin");
        EXPECT_STREQ(VORNStringAsciiCharUtil(ofBody), "part");
        for (char const* const mark : {"ATTRIB_XTOLM_PID", "QEBATTRIB_UNBOUNDED_PLANE", "QEBATTRIB_UNBOUNDED_SURFACE"})
            EXPECT_TRUE(Ko_AttribTransfer::IsAttribPresent(made, mark)) << mark;
        ENTITY_LIST layersOfFace, layersOfBody;
        api_ct_return_groups(made, layersOfFace);
        api_ct_return_groups(sheet, layersOfBody);
        EXPECT_EQ(layersOfFace.count(), repairs ? 1 : 0); // the other road leaves faces on their body's layer
        EXPECT_EQ(layersOfBody.count(), 1);
        // Counts the events that name the face or the body as their source. One is expected for
        // each, so a repeated announcement would show as well as a lacking one.
        int told = 0;
        for (auto const& event : events.GetEvents<VORNEndTranslateEntityEvent>())
            told += event.source.GetNativeEntity() == face.GetNativeEntity() ||
                    event.source.GetNativeEntity() == body.GetNativeEntity();
        EXPECT_EQ(told, 2);
    }
}

TEST_F(TrimmedFacesTest, SheetsBearTheNameOfAShellThatIsAlone) {
    // The number of shells and whether names are wanted. The name reaches the sheets in the first
    // case alone: with two shells it is withheld although both have the same one, and in the last
    // the transfer is off.
    for (auto const& [shells, isWanted] : {std::pair(1, true), {2, true}, {1, false}}) {
        Ko_OptionDoc::TransferAttribute->SetValue(isWanted);
        ScriptedBody named;
        ScriptedBody::Ids all;
        for (int i = 0; i < shells; ++i) {
            all.push_back(named.shellOfBlock({5.0 * i, 0, 0}, {5.0 * i + 1, 1, 1}));
            named[all.back()].name = "skin";
        }
        named.sheets(all);
        Imported const target(named, plain);
        EXPECT_EQ(target.bodies().size(), 6u * shells);
        for (BODY* const sheet : target.bodies()) {
            VORNString name;
            EXPECT_EQ(Ko_AttribTransfer::getLabel(sheet->lump()->shell(), name), shells == 1 && isWanted);
            // The corner of a lone face joins two edges, and from one the other is reached through
            // the face. A second entry at the vertex would be right only for edges that no face
            // connects.
            for (ENTITY* const vertex : found(api_get_vertices, sheet))
                EXPECT_EQ(static_cast<VERTEX*>(vertex)->edge(1), nullptr) << "one edge leads to the others";
        }
    }
}

// The curve is a full circle, whatever the edge takes of it.
TEST_F(TrimmedFacesTest, AnEdgeTakesItsShareOfAClosedCurve) {
    for (double const from : {0.0, 1.0, 5.0})
        for (bool const withCurve : {true, false}) {
            SCOPED_TRACE(testing::Message() << "from " << from << (withCurve ? " with" : " against") << " the curve");
            // Three quarters of a turn. From 5 the arc ends at about 9.71, beyond the full turn of
            // 6.28, so it passes the point where the circle closes.
            double const to = from + 1.5 * pi;
            Id const a = source.vertex(2 * std::cos(from), 2 * std::sin(from), 0);
            Id const b = source.vertex(2 * std::cos(to), 2 * std::sin(to), 0);
            ScriptedEntity arc{.curve = source.geometry.curve(VORN3DCurveCircle, {2, 0, 0, 0, 1, 0, 0, 0, 0, 1}),
                               .start = withCurve ? a : b,
                               .end = withCurve ? b : a,
                               .sameSense = withCurve};
            // An edge against its curve has its ends exchanged and its domain negated: from 1 to
            // about 5.71 becomes -5.71 to -1. The low end stays first.
            arc.domain[0] = withCurve ? from : -to;
            arc.domain[1] = withCurve ? to : -from;
            Id const edge = source.add(VORNBRepExporter::VORNBRepTypeEdge, arc);
            Id const round = source.coedge(edge, withCurve), back = source.coedge(source.line(b, a));
            source.bodies.clear();
            source.sheets({source.shell({source.face(plane(), {source.loop({round, back})})})});
            Imported const target(source, plain);
            ASSERT_EQ(target.bodies().size(), 1u);
            // Three quarters of a disc of radius 2 are 3 * pi, and the chord adds a right-angled
            // triangle with legs of 2, which is 2. The wrong share of the circle would leave only
            // pi - 2.
            EXPECT_NEAR(areaOf(target.bodies()), 3 * pi + 2, 1e-4);
            EXPECT_EQ(faultsOf(target.bodies()[0]), "");
        }
}

// Rounded numbers make a tiny arc of a side along a pole.
TEST_F(TrimmedFacesTest, ASideAlongAPoleIsNoEdge) {
    double constexpr radius = 10, turn = 2, rounding = 2e-5;
    auto const arc = [&](std::vector<double> const& circle, Id const& start, Id const& end, double from, double to) {
        // The order of the two angles tells the direction. For pi / 2 down to 0 the domain becomes
        // -pi / 2 to 0, which again rises.
        bool const withCurve = from < to;
        ScriptedEntity made{.curve = source.geometry.curve(VORN3DCurveCircle, circle),
                            .start = start,
                            .end = end,
                            .sameSense = withCurve};
        made.domain[0] = withCurve ? from : -from;
        made.domain[1] = withCurve ? to : -to;
        return source.coedge(source.add(VORNBRepExporter::VORNBRepTypeEdge, made));
    };
    double const x = std::cos(turn), y = std::sin(turn);
    Id const a = source.vertex(radius, 0, 0), b = source.vertex(radius * x, radius * y, 0);
    // Both points should be the pole but lie 2e-5 beside it. The arc between them is about 4e-5
    // long, turn times rounding.
    Id const c = source.vertex(rounding * x, rounding * y, radius), d = source.vertex(rounding, 0, radius);
    Id const ball = source.geometry.surface(VORNSurfaceSphere, {radius, 0, 0, 0, 1, 0, 0, 0, 0, 1});
    source.sheets({source.shell(
        {source.face(ball, {source.loop({arc({radius, 0, 0, 0, 1, 0, 0, 0, 0, 1}, a, b, 0, turn),
                                         arc({radius, 0, 0, 0, x, y, 0, y, -x, 0}, b, c, 0, pi / 2),
                                         arc({rounding, 0, 0, radius, 1, 0, 0, 0, 0, 1}, c, d, turn, 0),
                                         arc({radius, 0, 0, 0, 1, 0, 0, 0, -1, 0}, d, a, pi / 2, 0)})})})});
    Imported const target(source, {{"Healing", true}});
    ASSERT_EQ(target.bodies().size(), 1u);
    // Three edges and three vertices are left of four: the tiny arc is gone, and c and d have
    // become one corner. The area is that of the half ball's share for an angle of 2, which is 2 *
    // 10 * 10 = 200.
    EXPECT_EQ(structureOf(target.bodies()[0]), "lump\n shell\n  face of a sheet\n   loop +0(0,1) +1(1,2) +2(2,0)\n");
    EXPECT_NEAR(areaOf(target.bodies()), turn * radius * radius, 1e-3);
    EXPECT_EQ(faultsOf(target.bodies()[0]), "");
}

TEST_F(TrimmedFacesTest, LoopsMayBePointsButNotNothing) {
    Id const face = source.polygon({source.vertex(0, 0, 0), source.vertex(1, 0, 0), source.vertex(0, 1, 0)});
    // Two loops without coedges, of which the second names a vertex. The first leaves no trace in
    // the result, while the second becomes an edge that begins and ends at vertex 3.
    source[face].loops.push_back(source.loop({}));
    source[face].loops.push_back(source.add(VORNBRepExporter::VORNBRepTypeLoop, {.start = source.vertex(0.2, 0.2, 0)}));
    source.sheets({source.shell({face})});
    Imported const target(source, plain);
    ASSERT_EQ(target.bodies().size(), 1u);
    EXPECT_EQ(structureOf(target.bodies()[0]),
              "lump\n shell\n  face of a sheet\n   loop +0(0,1) +1(1,2) +2(2,0)\n   loop +3(3,3)\n");
}

// What the source leaves out is no accident of memory, and what the curves tell is taken from them.
TEST_F(TrimmedFacesTest, MissingCornersLieWhereTheCurvesEnd) {
    Id const a = source.vertex(1, 1, 0), b = source.vertex(3, 1, 0), c = source.vertex(1, 2, 0);
    source.sheets({source.shell({source.polygon({a, b, c})})});
    // The second point asked for is not given. The corner must then come from the curves, and at
    // exactly (3, 1, 0), since the comparison allows no distance.
    source.geometry.failNext("GetPoint", VORN_E_FAIL, 2);
    Imported const displaced(source, plain);
    ASSERT_EQ(displaced.bodies().size(), 1u);
    EXPECT_EQ(found(api_get_vertices, displaced.bodies()[0]).count(), 3);
    EXPECT_EQ(first_face(displaced.bodies()[0])->loop()->start()->end_position().distance_to_point({3, 1, 0}), 0);
    EXPECT_EQ(faultsOf(displaced.bodies()[0]), "");

    // Asking for a line between two known vertices gives the edge that the polygon uses. Here both
    // edges at b forget that corner, and a coedge of the third has an endless domain. The triangle
    // must still be closed, with legs of 2 and 1 and the area 1.
    source[source.line(a, b)].end = source[source.line(b, c)].start = {};
    source[source[source.line(c, a)].coedges[0]].domain[1] = HUGE_VAL;
    Imported const target(source, plain);
    ASSERT_EQ(target.bodies().size(), 1u);
    EXPECT_EQ(structureOf(target.bodies()[0]), "lump\n shell\n  face of a sheet\n   loop +0(0,1) +1(1,2) +2(2,0)\n");
    EXPECT_NEAR(areaOf(target.bodies()), 1, 1e-9);
    EXPECT_EQ(faultsOf(target.bodies()[0]), "");
}

// A plane gets a square, of one unit of the source at least. Surfaces that close round are whole; others have no end.
TEST_F(TrimmedFacesTest, FacesWithoutLoopsAreWhole) {
    struct Case {
        VORNSurfaceType type;
        std::vector<double> numbers;
        double area; // 0: no face
    };
    // The areas follow from the numbers: the sphere of radius 3 has 4 * pi * 9, the torus with
    // radii 5 and 2 has 4 * pi * pi * 5 * 2. A cylinder goes on without end along its axis and so
    // gives no body.
    for (Case const& each : {Case{VORNSurfacePlane, {1, 2, 3, 1, 0, 0, 0, 0, 1}, 1},
                             {VORNSurfaceSphere, {3, 1, 2, 3, 1, 0, 0, 0, 0, 1}, 36 * pi},
                             {VORNSurfaceTorus, {5, 2, 1, 2, 3, 1, 0, 0, 0, 0, 1}, 40 * pi * pi},
                             {VORNSurfaceCylinder, {2, 0, 0, 0, 1, 0, 0, 0, 0, 1}, 0}}) {
        SCOPED_TRACE(each.type);
        for (VORNUnit const unit : {VORNUnitMillimetre, VORNUnitInch}) {
            ScriptedBody source("Scripted", unit);
            source.sheets({source.shell({source.face(source.geometry.surface(each.type, each.numbers), {})})});
            Imported const target(source, plain);
            // Areas grow with the square: the square on the plane has 1 in millimetres and 25.4 *
            // 25.4 = 645.16 when the source counts in inches. The tolerance is scaled in the same
            // way.
            double const scale = unit == VORNUnitInch ? 25.4 : 1;
            EXPECT_EQ(target.bodies().size(), each.area > 0 ? 1u : 0u);
            EXPECT_NEAR(areaOf(target.bodies()), each.area * scale * scale, 1e-3 * scale * scale);
            for (BODY* const sheet : target.bodies()) {
                EXPECT_EQ(faultsOf(sheet), "");
                EXPECT_EQ(first_face(sheet)->sides(), 1); // a sheet has no inside
            }
        }
    }
}

// All of its surface would cover its neighbours.
TEST_F(TrimmedFacesTest, AFaceThatLostItsLoopIsNoFaceWithoutLoops) {
    double const poles[] = {0, 0, 0, 0, 5, 0, 4, 0, 0, 4, 5, 0}, knots[] = {0, 1};
    int const ends[] = {2, 2};
    VORNBSplineNetDef3D const net(1, 1, 2, 2, poles, nullptr, 2, knots, ends, 2, knots, ends, false, false, false);
    // The surface is a flat patch of 4 by 5 with borders of its own, so it could be taken whole.
    // But the face lists a loop, and that loop has no coedges, which is not the same as listing
    // none. The face is left out with one warning.
    source.sheets({source.shell({source.face(source.geometry.surface(net), {source.loop({})})})});
    VORNEventRecorder const events;
    EXPECT_TRUE(Imported(source, plain).bodies().empty());
    EXPECT_EQ(events.GetEvents<VORNWarningEvent>().size(), 1u);
}

// What is left of such a face has no end.
TEST_F(TrimmedFacesTest, AFaceThatKeepsNothingButHolesIsLeftOut) {
    Id const face = source.polygon({source.vertex(0, 0, 0), source.vertex(9, 0, 0), source.vertex(0, 9, 0)});
    Id const hole = source.polygon({source.vertex(1, 1, 0), source.vertex(1, 2, 0), source.vertex(2, 1, 0)});
    // The hole is borrowed from a face that belongs to no shell. It runs clockwise, against the
    // outer loop, so taken alone it would bound everything around it on an endless plane.
    source[face].loops.push_back(source[hole].loops[0]);
    source.sheets({source.shell({face})});
    VORNProbeBRepExporter probe(&source);
    // The first loop asked for its coedges is the outer one. It is lost by this failure, and only
    // the hole could still be read.
    probe.failNext("GetNumberOfCoedgesFromLoop", VORN_E_FAIL);
    VORNEventRecorder const events;
    EXPECT_TRUE(Imported(probe, plain).bodies().empty());
    auto const warnings = events.GetEvents<VORNWarningEvent>();
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_EQ(warnings[0].text, "Ignoring face with invalid loop");
}

} // namespace
