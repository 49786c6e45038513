// Sources that fail, throw or are cancelled in the middle of a body.
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <map>
#include <optional>
#include <stdexcept>
#include <utility>
#include <vector>

#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/messages.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/runtime/scope.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/body_export/exported.h"
#include "tests/body_import/importing.h"
#include "tests/support/brep_reader.h"
#include "tests/support/default_options.h"
#include "tests/support/faults.h"
#include "tests/support/probe_brep_exporter.h"
#include "tests/support/sample_bodies.h"
#include "tests/support/scripted_body.h"
#include "tests/support/structure.h"

namespace {

// Breaks imports off at one point after another and checks what is left behind and what still
// arrives. Some tests first run an undisturbed import to learn its queries or its polls, then
// repeat it with one disturbance at each of these points; the memory test simply goes on until an
// import gets through. The table of kinds supplies small sources together with the options that
// steer their import, importOnce runs one of them, and kernelState is compared before and after.
// Options and the abort request are shared state outside the fixture, so the order of setting,
// clearing and importing matters.
class BrokenOffImportsTest : public DefaultOptionsTest {
protected:
    // The abort request is held statically and would outlast the test. The cancelling tests end
    // with a request still pending, which would break off the imports of whatever test runs next.
    ~BrokenOffImportsTest() override { VORNCallbackShared::ClearAbort(); }
};

// Small bodies, most of them two faces that share an edge.
struct Kind {
    char const* name;
    void (*make)(ScriptedBody&);
    // Does nothing by default, so that the loops can call it for every row. What it sets stays in
    // force for the following rows of the same test unless something resets it, so the order of
    // the rows counts.
    void (*choose)() = [] {}; // the road, among several
};
using Id = VORNIdentifier;
// Two triangles in different planes. The first runs from a to b and the second from b to a, so
// their common edge is used once in each direction, as in a properly oriented shell.
std::vector<Id> wedge(ScriptedBody& source) {
    Id const a = source.vertex(0, 0, 0), b = source.vertex(4, 0, 0), c = source.vertex(0, 3, 0);
    return {source.polygon({a, b, c}), source.polygon({b, a, source.vertex(0, 0, 2)})};
}
// The names are keys as well as labels: WhatTheKernelCannotMakeIsTold looks up its rows by them,
// so a name changed here must be changed there too.
Kind const kinds[] = {
    {"solid", [](ScriptedBody& source) { source.solid({source.shell(wedge(source))}); }},
    {"sheet", [](ScriptedBody& source) { source.sheets({source.shell(wedge(source))}); }},
    {"loose faces", [](ScriptedBody& source) { source.looseFaces(wedge(source)); }},
    {"pair of wires",
     [](ScriptedBody& source) {
         // Two lines that meet at b but belong to different wires. The vertex gets both edges
         // listed, although neither wire contains them both.
         Id const a = source.vertex(0, 0, 0), b = source.vertex(4, 0, 0);
         Id const ab = source.line(a, b), bc = source.line(b, source.vertex(0, 3, 0));
         source[b].edges = {ab, bc};
         source.wires({{ab}, {bc}});
     }},
    {"wire of two bodies",
     [](ScriptedBody& source) {
         // One wire in the source, made of two parallel lines that have no vertex in common: one
         // lies at height 0, the other at height 1.
         source.wires({{source.line(source.vertex(0, 0, 0), source.vertex(4, 0, 0)),
                        source.line(source.vertex(0, 0, 1), source.vertex(4, 0, 1))}});
     },
     [] { Ko_OptionDoc::CreateSeparateWireBodies->SetValue(true); }},
    {"pair of points",
     [](ScriptedBody& source) {
         source.points({source.vertex(0, 0, 0), source.vertex(4, 0, 0)});
     }},
    {"sheet of trimmed faces", [](ScriptedBody& source) { source.sheets({source.shell(wedge(source))}); },
     [] { Ko_OptionDoc::ImportMultipleFaces2DShellAsTrim->SetValue(true); }},
    {"sheet of repaired faces", [](ScriptedBody& source) { source.sheets({source.shell(wedge(source))}); },
     [] { Ko_OptionDoc::RepairTrim->SetValue(true); }},
    {"sheet with corners in its boundary curve",
     [](ScriptedBody& source) {
         // The pairs are parameter and multiplicity. The multiplicities add up to 2 + 1 + 1 + 2 =
         // 6, which is what four control points of degree 1 need (4 + 1 + 1). The corners
         // therefore lie at the parameters 1 and 2, inside the curve, where no vertex marks them.
         std::vector<Gk_BreakPt> const knots{{0, 2}, {1, 1}, {2, 1}, {3, 2}};
         VORNPolygonWeight3D const corners{{{0, 0, 0}, 1}, {{4, 0, 0}, 1}, {{0, 3, 0}, 1}, {{0, 0, 0}, 1}};
         // The same triangle in the parameters of the plane below, whose origin and axes make them
         // equal to x and y. It has the knots of the space curve too, so both reach a corner at
         // the same parameter.
         VORNPolygonWeight2D const trace{{{0, 0}, 1}, {{4, 0}, 1}, {{0, 3}, 1}, {{0, 0}, 1}};
         Id const curve = source.geometry.curve(VORNBSplineDef3D({1, knots}, corners, false));
         // The edge names no vertices. Its curve begins and ends at the origin, and its domain
         // from 0 to 3 covers all the knots, so this single edge closes the loop.
         Id const coedge =
             source.coedge(source.add(VORNBRepExporter::VORNBRepTypeEdge, {.curve = curve, .domain = {0, 3}}));
         source[coedge].pcurve = source.geometry.pcurve(VORNBSplineDef2D({1, knots}, trace, false));
         Id const plane = source.geometry.surface(VORNSurfacePlane, {0, 0, 0, 1, 0, 0, 0, 0, 1});
         source.sheets({source.shell({source.face(plane, {source.loop({coedge})})})});
     }},
    {"sheet without curves in space",
     [](ScriptedBody& source) {
         // Shaped like the wedge, with a and b shared in opposite directions, but the polygons are
         // described by their traces on the surfaces only.
         Id const a = source.vertex(0, 0, 0), b = source.vertex(4, 0, 0);
         Id const face = source.tracedPolygon({a, b, source.vertex(0, 3, 0)});
         source.sheets({source.shell({face, source.tracedPolygon({b, a, source.vertex(0, 0, 2)})})});
     },
     [] { Ko_OptionDoc::ImportMultipleFaces2DShellAsTrim->SetValue(false); }},
    {"model of free geometry",
     [](ScriptedBody& source) {
         // Points, curves and surfaces that no vertex, edge or face refers to.
         source.freePoints = {source.geometry.point(1, 2, 3)};
         source.freeCurves = {source.geometry.curve(VORN3DCurveCircle, {2, 0, 0, 0, 1, 0, 0, 0, 0, 1})};
         source.freeSurfaces = {source.geometry.surface(VORNSurfacePlane, {0, 0, 0, 1, 0, 0, 0, 0, 1})};
     }},
    {"pair of kernel bodies",
     [](ScriptedBody& source) {
         source.GetDocument()->SetTranslatorName("XTolm");
         // The cubes are living kernel entities. They are made while the source is set up, before
         // the first kernelState, so they count on both sides of the comparison.
         for (int i = 0; i < 2; ++i) source.bodies.push_back(idOf(make_cube()));
     }},
    {"solid by the default geometry importer",
     [](ScriptedBody& source) { source.solid({source.shell(wedge(source))}); },
     [] { Ko_OptionDoc::UseDefaultGeomImporter->SetValue(true); }},
    {"solid that notes its unit", [](ScriptedBody& source) { source.solid({source.shell(wedge(source))}); },
     [] { Ko_OptionDoc::AttachSrcFileUnitAsAttrib->SetValue(true); }},
    {"point that becomes a vertex", [](ScriptedBody& source) { source.points({source.vertex(0, 0, 0)}); },
     [] { Ko_OptionDoc::OutputAcornBodyAsVERTEX->SetValue(true); }},
    {"pair of solids that are healed into two each",
     [](ScriptedBody& source) {
         // Each solid has two shells that do not touch: along x the first covers 0 to 1 and 3 to
         // 4, the second 10 to 11 and 13 to 14. That gap is what lets healing split one solid into
         // two bodies.
         for (double const at : {0, 10})
             source.solid({source.shellOfBlock({at, 0, 0}, {at + 1, 1, 1}),
                           source.shellOfBlock({at + 3, 0, 0}, {at + 4, 1, 1})});
     },
     [] {
         Ko_OptionDoc::HealBody->SetValue(true);
         Ko_OptionDoc::HealBodyPostProcessProE->SetValue(true);
     }},
};

// A source that answers less than the truth gets the body that it describes. All others are whole, or not there.
void importOnce(VORNBRepExporter& source, bool isTruthful) {
    // Must stay local. The callers compare kernelState right after this function, so the result
    // and its bodies have to be gone by then, also when the check below finds a fault.
    Imported const target(source);
    // Without a truthful source faultsOf is not even called, because the condition is decided
    // before it.
    for (BODY* const made : target.bodies()) EXPECT_TRUE(!isTruthful || faultsOf(made) == "");
}

// What an import that broke off must leave as it was: the number of living entities, and the kernel's options.
auto kernelState() {
    // Takes all options rather than chosen ones, so a setting that the import changes for a while
    // and does not restore on its way out through an exception shows up, whichever it is.
    std::vector<std::optional<option_value>> values;
    for (option_header const& option : detail::all_options()) values.push_back(option.value());
    return std::pair(undoable::living(), values);
}

// Whatever the source does at its nth call, nothing stays behind but the bodies that the document holds.
TEST_F(BrokenOffImportsTest, NothingIsLeftBehindWhereverTheSourceGivesUp) {
    struct Way {
        char const* name;
        std::function<void()> act; // none: the query fails
        // True where the whole import has to stop with an exception. The other ways may cost
        // something of the result, but must not get out of the import.
        bool endsAll = false;
    };
    Way const ways[] = {
        {"fails", nullptr},
        {"throws", [] { throw std::runtime_error("lost"); }},
        {"raises a kernel error", [] { sys_error(qebtolm_api_errmod.message_code(0)); }},
        {"sees the user cancel", [] { throw VORNAbortException(); }, true},
        {"finds no memory", [] { throw std::bad_alloc(); }, true},
    };
    for (Kind const& kind : kinds) {
        ScriptedBody body;
        kind.make(body);
        // Comes before the recording run, because the options influence which queries are asked.
        // The log must be taken under the same options as the repeated runs.
        kind.choose();
        VORNProbeBRepExporter whole(&body);
        importOnce(whole, true);
        // Turns the log into pairs of query and ordinal. A log of A, B, A yields A no. 1, B no. 1
        // and A no. 2, so a query is disturbed at each of its calls and not just at the first.
        std::map<std::string, int> calls;
        for (std::string const& query : whole.log()) {
            int const nth = ++calls[query];
            for (Way const& way : ways) {
                SCOPED_TRACE(testing::Message()
                             << "a " << kind.name << " whose " << query << " no. " << nth << " " << way.name);
                // A new probe for each run, so that its calls are counted from one again and the
                // log being walked through does not grow.
                VORNProbeBRepExporter source(&body);
                if (query == "GetRequiredOptions") continue;
                if (way.act)
                    source.actNext(query, way.act, nth);
                else
                    source.failNext(query, VORN_E_FAIL, nth);
                // Taken when source and options are ready, so that only the import lies between
                // the two states.
                auto const before = kernelState();
                if (way.endsAll)
                    EXPECT_THROW(importOnce(source, bool(way.act)), VORNStopException);
                else
                    EXPECT_NO_THROW(importOnce(source, bool(way.act)));
                EXPECT_TRUE(kernelState() == before);
            }
        }
    }
}

TEST_F(BrokenOffImportsTest, NothingIsLeftBehindWheneverTheUserCancels) {
    for (Kind const& kind : kinds) {
        ScriptedBody body;
        kind.make(body);
        kind.choose();
        // The previous kind ended with a cancelled import. Its request would break off the
        // undisturbed import that follows, which is needed to count the polls.
        VORNCallbackShared::ClearAbort();
        importOnce(body, true);
        // Goes down from one less than the count: three polls give requests after 2, 1 and 0
        // polls. A request after all 3 would come too late for the import to notice.
        for (long polls = VORNCallbackShared::GetPollCount(); polls-- > 0;) {
            SCOPED_TRACE(testing::Message() << "a " << kind.name << ", cancelled after " << polls << " polls");
            auto const before = kernelState();
            VORNCallbackShared::RequestAbort(polls);
            EXPECT_THROW(importOnce(body, true), VORNAbortException);
            EXPECT_TRUE(kernelState() == before);
        }
    }
}

TEST_F(BrokenOffImportsTest, ABodyThatBreaksOffCostsNoOther) {
    ScriptedBody body;
    // Two unit blocks of the same structure, ten apart, so that only their place tells them apart.
    for (double const at : {0, 10}) body.solid({body.shellOfBlock({at, 0, 0}, {at + 1, 1, 1})});
    VORNProbeBRepExporter whole(&body);
    Imported const both(whole);
    // The loop below indexes both bodies, so there is no point in going on without them.
    ASSERT_EQ(both.bodies().size(), 2u);
    std::map<std::string, int> calls;
    for (std::string const& query : whole.log()) {
        // Counts the query first and reads the number of bodies begun afterwards. A GetBodyAt that
        // throws is thus already charged to the body it asks for, not to the one before.
        int const nth = ++calls[query], begun = calls["GetBodyAt"];
        if (begun == 0) continue; // asks about the source as a whole
        SCOPED_TRACE(testing::Message() << query << " no. " << nth << ", in body " << begun);
        VORNProbeBRepExporter source(&body);
        source.actNext(
            query, [] { throw std::runtime_error("lost"); }, nth);
        Imported const target(source);
        // The body that should survive: a fault in the first spares the one at index 1, a fault in
        // the second the one at index 0.
        BODY* const other = both.bodies()[begun == 1 ? 1 : 0];
        // Searches all results, since the position of the survivor depends on whether anything of
        // the broken body arrives. Equal structure is not enough, as both blocks share it; the low
        // corners of the boxes, at x = 0 and x = 10, decide.
        EXPECT_TRUE(std::ranges::any_of(target.bodies(), [&](BODY* made) {
            return structureOf(made) == structureOf(other) && (boxOf(made).first - boxOf(other).first).len() < 1e-6 &&
                   faultsOf(made) == "";
        }));
    }
}

TEST_F(BrokenOffImportsTest, NothingIsLeftBehindWhereverMemoryEnds) {
    for (Kind const& kind : kinds) {
        ScriptedBody body;
        kind.make(body);
        kind.choose();
        bool hasEnded = true;
        // Nobody counts the allocations beforehand. If an import makes five, runs 1 to 5 break
        // off, and in run 6 the action never fires, hasEnded stays false and the loop ends.
        for (int nth = 1; hasEnded; ++nth) {
            SCOPED_TRACE(testing::Message() << "a " << kind.name << ", allocation no. " << nth);
            auto const before = kernelState();
            hasEnded = false;
            kernel_test_plan plan;
            // The flag is set before the throw in the same expression, so it records the failure
            // even if something catches the exception on its way.
            plan.act(
                "tolm_allocate", [&] { hasEnded = true, throw std::bad_alloc(); }, nth);
            try {
                // Not checked for faults, so the plan counts no allocations that such a check
                // would make.
                importOnce(body, false);
                // Reached only when the import returned normally, which is allowed only if no
                // allocation failed. A failure that the import swallows is caught here.
                EXPECT_FALSE(hasEnded);
            } catch (VORNAllocException const&) {
            }
            EXPECT_TRUE(kernelState() == before);
        }
    }
}

// Hosts that call the body import by itself lose none, either.
TEST_F(BrokenOffImportsTest, NothingIsLeftBehindByACancelledImportOfBodiesAlone) {
    ScriptedBody body;
    for (double const at : {0, 10}) body.solid({body.shellOfBlock({at, 0, 0}, {at + 1, 1, 1})});
    VORNProbeBRepExporter source(&body);
    // The second body is refused when the first has already been asked for, so there is something
    // to clean up.
    source.actNext(
        "GetBodyAt", [] { throw VORNAbortException(); }, 2);
    auto const before = undoable::living();
    VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument);
    // The importer lives in a temporary handle and is released with this statement, before the
    // entities are counted. The document is still alive at that point, so the first body may not
    // be left to it either.
    EXPECT_THROW(VORNHandleOf<VORNTolmBRepImporter>(new VORNTolmBRepImporter(document))->ImportBRep(&source, nullptr),
                 VORNAbortException);
    EXPECT_EQ(undoable::living(), before);
}

// Of two bodies one arrives at least, and both where the event is about neither.
TEST_F(BrokenOffImportsTest, AListenerThatThrowsCostsOneBodyAtMost) {
    struct Thrower : QEBCEventListener {
        void Notify(QEBCEvent const& event) override {
            // Counts matching events only and throws exactly once: with left at 1 the first match
            // lowers it to 0, the second throws and leaves -1, and later matches only lower it
            // further.
            if (event.Describe().starts_with(which) && left-- == 0) throw std::runtime_error("heard enough");
        }
        std::string which;
        int left = 0;
    } thrower;
    QEBCEventBus::AddListener(&thrower);
    // Declared after the listener and therefore run before its destruction, so the bus never holds
    // a pointer to a dead object, even if an assertion or exception ends the test early.
    scope_exit const remove([&] { QEBCEventBus::RemoveListener(&thrower); });
    ScriptedBody body;
    for (double const at : {0, 10}) body.solid({body.shellOfBlock({at, 0, 0}, {at + 1, 1, 1})});
    // Matched as beginnings of the event's description; arrive is the least number of bodies out
    // of two.
    struct {
        char const* event;
        std::size_t arrive;
    } const cases[] = {{"VORNStartTranslateEntityEvent \"Body\"", 2},
                       {"VORNConversionStageEvent \"Body\"", 2},
                       {"VORNConversionStageEvent \"ToTolmRepair\"", 2},
                       {"VORNConversionStageEvent \"Face\"", 1}};
    for (auto const& [event, arrive] : cases)
        for (int const nth : {0, 1}) {
            SCOPED_TRACE(testing::Message() << event << " no. " << nth);
            thrower.which = event;
            thrower.left = nth;
            EXPECT_GE(Imported(body).bodies().size(), arrive);
            // Below zero only if the listener has thrown. Otherwise a misspelt event would pass
            // unnoticed with both bodies there.
            EXPECT_LT(thrower.left, 0);
        }
}

// However large the body is.
TEST_F(BrokenOffImportsTest, NoFurtherFaceIsMadeOnceTheUserHasCancelled) {
    Exported const exported({make_grid(100)});
    exported.document->SetTranslatorName("Elsewhere"); // else the body would be copied
    for (char const* const query : {"GetNumberOfLoopsFromFace", "GetNumberOfCoedgesFromEdge"}) {
        SCOPED_TRACE(query);
        // The first round leaves its request pending, and the second would be cancelled before its
        // tenth query.
        VORNCallbackShared::ClearAbort();
        VORNProbeBRepExporter source(exported.exporter);
        // The action only requests the abort and returns, so the query itself does not break off.
        // The import has to notice the request at a poll of its own.
        source.actNext(
            query, [] { VORNCallbackShared::RequestAbort(); }, 10);
        EXPECT_THROW(importOnce(source, false), VORNAbortException);
        // The tenth call may be for the first edge of a face, whose other three may still be asked
        // about: 10 + 3 = 13.
        EXPECT_LE(std::ranges::count(source.log(), std::string(query)), 13); // a face has four edges
    }
}

// Another body arrives, so the result says nothing.
TEST_F(BrokenOffImportsTest, WhatTheKernelCannotMakeIsTold) {
    // A kernel function can report failure through its result or by raising an error, and both
    // must end in a warning. Where nth is 2, the first call succeeds, so the failure meets a
    // half-finished job.
    struct {
        char const *kind, *function;
        int nth;
        failure how;
    } const cases[] = {
        {"wire of two bodies", "api_make_ewires", 1, failure::raised},
        {"pair of points", "api_make_ewire", 2, failure::returned},
        {"pair of points", "api_make_ewire", 2, failure::raised},
        {"sheet of trimmed faces", "api_mk_by_faces", 2, failure::returned},
        {"sheet of trimmed faces", "api_mk_by_faces", 2, failure::raised},
    };
    for (auto const& [name, function, nth, how] : cases) {
        SCOPED_TRACE(testing::Message() << name << (how == failure::raised ? ", raised" : ""));
        // The string_view makes the search compare text; two plain character pointers would be
        // compared by address. The result is dereferenced unchecked, so the name must exist in the
        // table.
        Kind const& kind = *std::ranges::find(kinds, std::string_view(name), &Kind::name);
        // Otherwise the choice made for an earlier case would still steer this one.
        Ko_OptionDoc::Reset();
        kind.choose();
        ScriptedBody source;
        kind.make(source);
        source.solid({source.shellOfBlock({20, 0, 0}, {21, 1, 1})});
        // Set up after the source, so that building the source uses up none of the counted calls.
        kernel_test_plan plan;
        plan.fail(function, 1, nth, how);
        VORNEventRecorder const heard;
        Imported const target(source);
        EXPECT_EQ(target.result, VORN_S_OK);
        // Shows that the import got as far as the call that was to fail.
        EXPECT_GE(plan.calls(function), nth);
        EXPECT_EQ(heard.GetEvents<VORNWarningEvent>().size(), 1u);
    }
}

} // namespace
