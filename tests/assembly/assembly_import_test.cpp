/*
 * Checks what a flat assembly import delivers: scripted parts, nested sub-assemblies and
 * placements go in, and the bodies of the target document are compared with the places worked out
 * by hand. The usual path is to fill a ScriptedAssembly, run it through Assembled and read the
 * result and the bodies; tests that need single steps drive VORNFlatTolmAssemblyImporter directly.
 * Pairs is a shared sample of five placed bodies. The tests near the end break the import at a
 * chosen query, poll or part, and two of them compare the kernel's state from before and after.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

#include "foundation/product_data.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/file_info.h"
#include "platform/kernel/runtime/messages.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/runtime/scope.h"
#include "platform/kernel/runtime/test_plan.h"
#include "platform/kernel/runtime/undo.h"
#include "tests/assembly/scripted_assembly.h"
#include "tests/assembly/whereabouts.h"
#include "tests/support/giving_up.h"
#include "tests/support/soundness.h"
#include "tests/support/structure.h"

namespace {

using Id = VORNIdentifier;

// A tetrahedron: no placement but its own puts it there.
BODY* makeWedge() {
    // The edges along x, y and z are 3, 2 and 1 long. A quarter turn or a mirror image therefore
    // looks different from the original, which a cube would not show.
    return make_polyhedron({{0, 0, 0}, {3, 0, 0}, {0, 2, 0}, {0, 0, 1}}, {{0, 2, 1}, {0, 1, 3}, {1, 2, 3}, {2, 0, 3}});
}

// One body for each place, whatever the order.
void expectBodiesAt(std::vector<BODY*> bodies, BODY* original, std::vector<Place> const& places) {
    // A wrong number of bodies does not stop the check, so the log also names the places where
    // nothing was found.
    EXPECT_EQ(bodies.size(), places.size());
    for (Place const& at : places) {
        auto const found = std::ranges::find_if(bodies, [&](BODY* body) { return isAt(body, original, at); });
        if (found == bodies.end()) {
            ADD_FAILURE() << "nothing at " << testing::PrintToString(at);
            continue;
        }
        EXPECT_EQ(flawsOf(*found), "");
        // A body that was matched is taken out, so it cannot serve for a second place. Two equal
        // entries in the list of places need two bodies.
        bodies.erase(found);
    }
}

// The first nine numbers are the matrix and the last three the shift. This one is a quarter turn
// about z followed by 7 along x; the next ones mirror x, double all sizes, and stretch y alone by
// 3.
constexpr Place turned{0, 1, 0, -1, 0, 0, 0, 0, 1, 7, 0, 0};
constexpr Place mirrored{-1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 9, 0};
constexpr Place doubled{2, 0, 0, 0, 2, 0, 0, 0, 2, 0, 0, 5};
constexpr Place stretched{1, 0, 0, 0, 3, 0, 0, 0, 1, 1, 1, 1};

TEST_F(AssembliesTest, ThreeLevelsArriveFlat) {
    ScriptedAssembly source;
    Id const wedge = source->part("wedge", [] { return list_of({makeWedge()}); });
    Id const pair = source->AddSubAssembly("pair"), row = source->AddSubAssembly("row");
    // The two pairs of a row differ in both placement and handedness, and the roots add a second
    // mirror image. Some bodies are thus mirrored twice and must come out with their original
    // handedness.
    std::vector<Place> const inPair{movedBy(20, 0, 0), mirrored}, inRow{turned, doubled, stretched},
        roots{unmoved, mirrored};
    for (Place const& at : inPair) source->place(pair, wedge, "of pair", at);
    for (Place const& at : inRow) source->place(row, pair, "of row", at);
    source->place(row, wedge, "alone", movedBy(0, 0, 50));
    for (Place const& at : roots) source->place({}, row, "root", at);
    // Two roots, each with one lone wedge and three pairs of two, make 2 * (1 + 3 * 2) = 14
    // bodies.
    std::vector<Place> want;
    for (Place const& root : roots) {
        // The innermost placement stands on the left of the product and is applied first, the
        // root's last. With turns and uneven scales in the chain another order would give other
        // places.
        want.push_back(movedBy(0, 0, 50) * root);
        for (Place const& outer : inRow)
            for (Place const& inner : inPair) want.push_back(inner * outer * root);
    }
    for (bool const onThreads : {false, true}) {
        SCOPED_TRACE(onThreads);
        // Both rounds share one source, so the counter starts anew for each. Fourteen placements
        // of the wedge may cost only one translation.
        source->translations = 0;
        Assembled const target(source, {}, onThreads);
        EXPECT_EQ(target.result, VORN_S_OK);
        EXPECT_EQ(source->translations, 1);
        expectBodiesAt(target.bodies(), makeWedge(), want);
    }
}

TEST_F(AssembliesTest, MakeTheirSourceAndTheKernelReady) {
    kernel_test_plan const putsBack;
    ScriptedAssembly const source;
    Assembled::Target const target(new VORNTolmDocument);
    // The unit has to be known before DoImport, which passes it on to the kernel: a document in
    // metres yields 1000 below.
    target->SetUnit(VORNUnitMetre);
    VORNHandleOf<VORNFlatTolmAssemblyImporter> const importer(new VORNFlatTolmAssemblyImporter(target));
    VORNOption* published = nullptr;
    // This call alone, before an import has begun, must make the source carry the option that is
    // looked up next, and carry it switched off.
    importer->SetExporterOptions(source.told);
    source->GetOption("PartPublicationsInAssemblyContext", published);
    ASSERT_TRUE(published);
    EXPECT_FALSE(VORNOptionUtils::GetBoolValue(published));
    // The kernel's option has to follow in both directions. Trying false and then true shows this
    // whatever value it had at the start.
    for (bool const wanted : {false, true}) {
        VORNOptions required;
        required.AddOption("UseNewPCurve", wanted);
        EXPECT_EQ(importer->SetRequiredOptions(required), VORN_S_OK);
        EXPECT_EQ(find_option("new_pcurve")->as_int(), wanted);
    }
    importer->DoImport(source.told);
    EXPECT_EQ(save_info->units(), 1000); // millimetres
}

TEST_F(AssembliesTest, ThatAreNoneChangeNothing) {
    VORNHandleOf<VORNTolmDocument> const target(new VORNTolmDocument(list_of({make_cube()})));
    VORNHandleOf<VORNFlatTolmAssemblyImporter> const importer(new VORNFlatTolmAssemblyImporter(target));
    // An exporter that reads plain bodies is a valid source, but no assembly, and is refused just
    // as a null pointer is.
    VORNBRepExporter bodies(target);
    EXPECT_EQ(importer->DoImport(nullptr), VORN_E_INVALID_ARGUMENT);
    EXPECT_EQ(importer->DoImport(&bodies), VORN_E_INVALID_ARGUMENT);
    // An assembly without components is not an error; it has a success code of its own that says
    // there was nothing to bring.
    EXPECT_EQ(Assembled(ScriptedAssembly()).result, VORN_S_NO_ENTITIES);
    EXPECT_EQ(VORNCreateTolmAssemblyImporter(target, nullptr), VORN_E_FAIL);
}

// Broken files hold such.
TEST_F(AssembliesTest, ThatContainThemselvesEndThere) {
    ScriptedAssembly source;
    Id const wedge = source->part("wedge", [] { return list_of({makeWedge()}); });
    Id const loop = source->AddSubAssembly("loop");
    source->place(loop, wedge, "part");
    // The sub-assembly is its own component, shifted by 9. Followed blindly it would put wedges at
    // 9, 18, 27 and so on without end.
    source->place(loop, loop, "itself", movedBy(9, 0, 0));
    source->place({}, loop, "root");
    Assembled const target(source);
    // The inner occurrence is left out and the rest is kept, so one wedge arrives at its own place
    // and the result tells that something is missing.
    EXPECT_EQ(target.result, VORN_S_PARTIAL);
    expectBodiesAt(target.bodies(), makeWedge(), {unmoved});
}

TEST_F(AssembliesTest, MayBeNestedDeeperThanCallsCanGo) {
    ScriptedAssembly source;
    Id inside = source->part("cube", [] { return list_of({make_cube()}); });
    // A walk that called itself for each level would run out of stack at such a depth, so this
    // passes only if the importer keeps its own list of what is left to do.
    int const depth = 30000;
    for (int i = 0; i < depth; ++i) {
        Id const outside = source->AddSubAssembly("");
        source->place(outside, inside, "", movedBy(0.01, 0, 0));
        // Each round wraps what was built so far into one more sub-assembly, from the inside out.
        // The shifts add up to 30000 * 0.01 = 300 along x.
        inside = outside;
    }
    source->place({}, inside, "");
    expectBodiesAt(Assembled(source).bodies(), make_cube(), {movedBy(0.01 * depth, 0, 0)});
}

// Of two layers with one number, the first part's stays.
TEST_F(AssembliesTest, TranslatePartsInTheOrderOfTheirComponents) {
    ScriptedAssembly source;
    std::string order;
    Id const outer = source->AddSubAssembly("outer"), inner = source->AddSubAssembly("inner");
    // Adds a part and places it at once. The part's maker notes its name when it is called, so the
    // string records the order of translation and not the order in which parts were told.
    auto const place = [&](Id const& into, char const* name) {
        source->place(into, source->part(name, [&order, name] { return order += name, list_of({make_cube()}); }), name);
    };
    place(outer, "a");
    source->place(outer, inner, "inner");
    place(inner, "b");
    place(outer, "c");
    source->place({}, outer, "outer");
    EXPECT_EQ(Assembled(source).bodies().size(), 3u);
    // The inner sub-assembly stands between "a" and "c", so its "b" has to be translated there.
    // Going level by level would give "acb".
    EXPECT_EQ(order, "abc");
}

// The last placement takes what was translated.
TEST_F(AssembliesTest, CopyAPartOnceLessThanTheyPlaceIt) {
    ScriptedAssembly source;
    Id const wedge = source->part("wedge", [] { return list_of({makeWedge()}); });
    for (int const at : {0, 5, 10}) source->place({}, wedge, "root", movedBy(at, 0, 0));
    // The plan is set up before the import, so that it counts the copies made during it.
    kernel_test_plan const plan;
    Assembled const target(source);
    // Three placements need three bodies: two copies, and the translated body itself for the last
    // one. Were the original moved any earlier, the later copies would start from the wrong place.
    EXPECT_EQ(plan.calls("api_copy_entity"), 2);
    expectBodiesAt(target.bodies(), makeWedge(), {unmoved, movedBy(5, 0, 0), movedBy(10, 0, 0)});
}

TEST_F(AssembliesTest, MayComeInTwice) {
    ScriptedAssembly source;
    Id const wedge = source->part("wedge", [] { return list_of({makeWedge()}); });
    for (int const at : {0, 5}) source->place({}, wedge, "root", movedBy(at, 0, 0));
    Assembled::Target const target(new VORNTolmDocument);
    VORNHandleOf<VORNFlatTolmAssemblyImporter> const importer(new VORNFlatTolmAssemblyImporter(target));
    // The same importer and source run twice into one target. The second import must not rely on
    // bodies that the first one already gave away, nor replace them.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(importer->DoImport(source.told), VORN_S_OK);
    EXPECT_EQ(importer->ImportAssemblies(nullptr), VORN_E_INVALID_ARGUMENT);
    ENTITY_LIST* entities = nullptr;
    target->GetNativeEntityList(entities);
    std::vector<BODY*> bodies;
    for (ENTITY* const entity : *entities) bodies.push_back(static_cast<BODY*>(entity));
    // Each place is listed twice, and expectBodiesAt uses up a body for each entry, so four
    // separate bodies are needed.
    expectBodiesAt(bodies, makeWedge(), {unmoved, movedBy(5, 0, 0), unmoved, movedBy(5, 0, 0)});
}

TEST_F(AssembliesTest, MayBePartsOfOthers) {
    for (bool const onThreads : {false, true}) {
        ScriptedAssembly source;
        // Turns the document of a part into an assembly by giving it an exporter with components
        // of its own: two wedges, at x = 0 and 5.
        auto const fill = [](VORNDocument& part) {
            auto* const inner = new ToldAssembly(&part);
            part.SetExportRep(inner);
            Id const wedge = inner->part("wedge", [] { return list_of({makeWedge()}); });
            for (int const at : {0, 5}) inner->place({}, wedge, "inner", movedBy(at, 0, 0));
            return VORN_S_OK;
        };
        // A plain part stands between two that are assemblies, so the import has to change between
        // both kinds and back.
        Id const parts[] = {source->AddPart("assembly", "ELSEWHERE", fill),
                            source->part("wedge", [] { return list_of({makeWedge()}); }),
                            source->AddPart("last", "ELSEWHERE", fill)};
        for (int i = 0; i < 3; ++i) source->place({}, parts[i], "outer", movedBy(0, 5 * i, 0));
        Assembled const target(source, {}, onThreads);
        EXPECT_EQ(target.result, VORN_S_OK);
        // Inner and outer shifts combine. The last part is moved by 10 along y, so its wedges land
        // at (0, 10, 0) and (5, 10, 0); the plain one in the middle adds a single body at (0, 5,
        // 0).
        expectBodiesAt(target.bodies(), makeWedge(),
                       {unmoved, movedBy(5, 0, 0), movedBy(0, 5, 0), movedBy(0, 10, 0), movedBy(5, 10, 0)});
    }
}

// Two parts, one of them in a sub-assembly that is placed twice, and each in a layer.
struct Pairs {
    // The root has three components: the pair, a lone cube and the pair again. That makes 2 + 1 +
    // 2 = 5 bodies out of two translated parts, numbers that the tests below count on.
    Pairs() {
        wedge = source->part("wedge", [] {
            BODY* const body = makeWedge();
            return list_of({body, decorate({body}, {.layer = 3, .selection_set = "seals"})[0]});
        });
        cube = source->part("cube", [] {
            BODY* const body = make_cube();
            // The same layer number as the wedge's, so the groups of both parts have to end up as
            // one when layers are imported.
            return list_of({body, decorate({body}, {.layer = 3})[0]});
        });
        pair = source->AddSubAssembly("pair");
        source->place(pair, wedge, "left");
        source->place(pair, cube, "right", movedBy(5, 0, 0));
        source->place({}, pair, "front");
        source->place({}, cube, "alone", movedBy(0, 0, 20));
        source->place({}, pair, "rear", movedBy(0, 9, 0));
    }
    ScriptedAssembly source;
    Id wedge, cube, pair;
};

// Of an importer without a source, then without a target.
TEST_F(AssembliesTest, CannotBeAskedForInParts) {
    // Features and healing of the whole are both wanted here, so the refusals below hold with
    // these steps switched on.
    Ko_OptionDoc::_translateAssemblyFeatures->SetValue(true);
    Ko_OptionDoc::HealAssemBodiesAfterCompleteTranslation->SetValue(true);
    Pairs const pairs;
    VORNHandleOf<VORNFlatTolmAssemblyImporter> const importer(new VORNFlatTolmAssemblyImporter(nullptr));
    VORNDocumentHandle document, toRelease;
    VORNTolmDocument* none = nullptr;
    QEBIDocument* source = nullptr;
    QEBITolmDocument* target = nullptr;
    VORNConverter* context = nullptr;
    ENTITY_LIST entities;
    EXPECT_EQ(importer->SetExporterOptions(nullptr), VORN_S_OK);
    // No import has run yet, so the importer knows no source and the requests for single
    // components must fail rather than follow a null pointer.
    EXPECT_EQ(importer->ImportComponentDefinition(pairs.cube, document), VORN_E_FAIL);
    EXPECT_EQ(importer->ImportSubAssembly(pairs.pair, document), VORN_E_FAIL);
    EXPECT_EQ(importer->ImportPart(pairs.cube, document), VORN_E_FAIL);
    EXPECT_EQ(importer->ImportPart(pairs.cube, source, document, target, context, toRelease), VORN_E_FAIL);
    EXPECT_EQ(importer->ImportFeaturesOf(pairs.pair, none), VORN_E_INVALID_ARGUMENT);
    EXPECT_EQ(importer->ImportFeature(pairs.cube, entities), VORN_E_INVALID_ARGUMENT);
    EXPECT_EQ(importer->GetAffectedParts(pairs.cube, entities), VORN_E_INVALID_ARGUMENT);
    VORNIdentifier component = pairs.cube;
    VORNDocumentHandle const some(new VORNTolmDocument);
    // Two rounds: first a null definition with a real exporter, then a real definition with a null
    // exporter. Either gap alone is enough for a failure.
    for (auto const& [definition, exporter] : {std::pair(VORNDocumentHandle(), pairs.source.told), {some, nullptr}})
        EXPECT_EQ(importer->GetComponentEntities(definition, component, exporter, true, {}, entities, false),
                  VORN_E_FAIL);
    EXPECT_EQ(importer->FixAllFeatures(), VORN_S_OK);
    EXPECT_EQ(importer->ImportAssemblies(nullptr), VORN_E_INVALID_ARGUMENT);
    // Now there is a source but the target is still null, which is a failure of the import and not
    // an invalid argument. The post-processing has to refuse as well.
    EXPECT_EQ(importer->DoImport(pairs.source.told), VORN_E_FAIL);
    EXPECT_EQ(importer->DoPostProcess(), VORN_E_FAIL);
}

// Of each sub-assembly once it is built, and of the whole when the import asks for that.
TEST_F(AssembliesTest, AreShownToAHostThatListens) {
    // The callback is a lambda without captures, which can reach only static variables. Being
    // static, the list outlives the test and is therefore cleared first.
    static std::vector<std::string> told;
    told.clear();
    VORNTolmSetProductDataCallback(
        [](ENTITY_LIST* entities, char const* name, char const*, char const* component, bool) {
            // Calls that name a component are skipped. The others are noted as name and number of
            // entities, with "all" for a missing name.
            if (!component) told.push_back((name ? name : "all") + std::to_string(entities->count()));
        });
    // Without this the callback would stay registered and be called by the imports of later tests.
    scope_exit const endListening([] { VORNTolmSetProductDataCallback(nullptr); });
    Ko_OptionDoc::HealBodyPostProcessPell->SetValue(true);
    Pairs const pairs;
    Assembled::Target const target(new VORNTolmDocument);
    VORNHandleOf<VORNFlatTolmAssemblyImporter> const importer(new VORNFlatTolmAssemblyImporter(target));
    VORNConverter context;
    context.Begin(pairs.source.document, target);
    importer->DoImport(pairs.source.told);
    std::erase(told, "all1"); // of the parts
    // The pair is placed twice but built once, so it is shown once, with its two bodies.
    EXPECT_EQ(told, std::vector<std::string>{"pair2"});
    importer->DoPostProcess();
    // The whole is shown by the post-processing, after the sub-assembly, and holds all five placed
    // bodies.
    EXPECT_EQ(told.back(), "all5");
}

// A filter that showed a part's own layer shows the one that all parts share.
TEST(SharedGroupsTest, TakeThePlaceOfThoseThatMatch) {
    BODY *const first = make_cube(), *const second = make_cube();
    // The groups for layer 3 match across the two documents; the one for layer 4 has no
    // counterpart. The filter belongs to the second document and shows both of that document's
    // layers.
    QEBGROUP *const layer = decorate({first}, {.layer = 3})[0], *const same = decorate({second}, {.layer = 3})[0];
    QEBGROUP *const other = decorate({second}, {.layer = 4})[0], *const filter = new QEBGROUP;
    Ko_AttribTransfer::setGroupType(filter, Ko_AttribTransfer::LayerFilterGroup);
    for (QEBGROUP* const shown : {same, other}) filter->add_member(shown);
    VORNTolmDocument one(list_of({first, layer})), two(list_of({second, same, other, filter}));
    SharedGroups groups;
    // The order matters: the first document's group is learned first and so becomes the one that
    // stays.
    for (VORNTolmDocument* const part : {&one, &two}) groups.TakeFrom(*part);
    // The surviving layer takes over the members of the group it replaces, behind its own.
    EXPECT_EQ(entries_of(layer->members()), (std::vector<ENTITY*>{first, second}));
    // In the filter the replaced layer gives way to the shared one, which is added at the end,
    // hence the order of 4 before 3.
    EXPECT_EQ(entries_of(filter->members()), (std::vector<ENTITY*>{other, layer}));
    ENTITY_LIST* left = nullptr;
    two.GetNativeEntityList(left);
    // The groups have left the second document, with only its body still listed. Otherwise they
    // would be delivered twice.
    EXPECT_EQ(entries_of(*left), std::vector<ENTITY*>{second});
}

TEST(SharedGroupsTest, MatchOnlyTheirOwnKind) {
    // Makes a group around a cube of its own. A null label and a negative id mean that the
    // attribute is not set.
    auto const with = [](decoration const& looks, char const* label = nullptr, int id = -1) {
        QEBGROUP* const group = decorate({make_cube()}, looks)[0];
        if (label) Ko_AttribTransfer::setLabel(group, label);
        if (id >= 0) Ko_AttribTransfer::setID(group, id);
        return group;
    };
    // The marks are crossed on purpose: layer 3 is labelled like the set "seals", and the set
    // "bolts" carries the id 3. Matching by name or by number without regard to the kind would
    // pair a layer with a set.
    std::vector<QEBGROUP*> const known = {with({.layer = 3}, "seals"), with({.selection_set = "seals"}, nullptr, 4),
                                          with({.layer = 4}, "bolts"), with({.selection_set = "bolts"}, nullptr, 3)};
    SharedGroups groups;
    for (QEBGROUP* const group : known) groups.Learn(list_of({group}));
    for (QEBGROUP* const group : known) EXPECT_EQ(groups.FindMatch(group), group);
    QEBGROUP *const unnamed = with({.selection_set = ""}), *const other = with({.selection_set = ""});
    groups.Learn(list_of({unnamed}));
    EXPECT_EQ(groups.FindMatch(other), nullptr);
}

// Big assemblies would fill the memory. Only a source with aliases is asked for them until the end.
TEST_F(AssembliesTest, HoldOnePartsSourceAtATime) {
    VORNUMBAttributeExporter aliases;
    for (bool const hasAliases : {false, true}) {
        ScriptedAssembly source;
        if (hasAliases) source->SetAttributeExporter(&aliases);
        int read = 0, released = 0;
        source->afterRelease = [&] { ++released; };
        auto const make = [&] {
            // This runs while a part is being read, before it is counted. Without aliases the
            // released sources must equal those read so far: 0, 1, 2. With aliases the count stays
            // 0 until the last part has been read.
            EXPECT_EQ(released, hasAliases ? 0 : read);
            ++read;
            return list_of({make_cube()});
        };
        for (char const* const name : {"one", "two", "three"}) source->place({}, source->part(name, make), name);
        EXPECT_EQ(Assembled(source).bodies().size(), 3u);
        // Either way all three sources are let go by the end; aliases only delay it.
        EXPECT_EQ(released, 3);
    }
}

TEST_F(AssembliesTest, TryEachPartOnce) {
    ScriptedAssembly source;
    int attempts = 0;
    // The comma operator counts the attempt and then reports the failure.
    Id definition = source->AddPart("unreadable", "ELSEWHERE", [&](VORNDocument&) { return ++attempts, VORN_E_FAIL; });
    // Each level places the one below it twice, so 2^16 = 65536 paths lead to the same unreadable
    // part. A failure that was not remembered would be repeated for each of them.
    for (int level = 0; level < 16; ++level) {
        Id const outer = source->AddSubAssembly("level");
        for (char const* const name : {"left", "right"}) source->place(outer, definition, name);
        definition = outer;
    }
    source->place({}, definition, "root");
    for (bool const onThreads : {false, true}) {
        attempts = 0;
        // Nothing arrives at all, so the result is a failure and not a partial success.
        EXPECT_EQ(Assembled(source, {}, onThreads).result, VORN_E_FAIL);
        EXPECT_EQ(attempts, 1);
    }
}

TEST_F(AssembliesTest, TellHowFarTheyAre) {
    VORNEventRecorder const heard;
    Pairs const pairs;
    Assembled(pairs.source);
    std::vector<std::string> steps;
    for (std::string const& line : heard.GetLines())
        if (line.find("Assembly") != line.npos || line.find("TranslationTask") != line.npos) steps.push_back(line);
    // Only the first pair contains translation tasks. The lone cube and the second pair reuse what
    // is there, yet still open and finish a stage of their own, so the progress moves on for all
    // three root components.
    EXPECT_EQ(steps, (std::vector<std::string>{"VORNConversionStageEvent \"AssemblyRoot\" 3 1 false open",
                                               "VORNConversionStageEvent \"AssemblyRootPart\" 2 1 false open",
                                               "VORNStartTranslationTaskEvent \"wedge\" \"TOLM\" true \"\" \"\"",
                                               "VORNEndTranslationTaskEvent 0 true",
                                               "VORNStartTranslateEntityEvent \"AssemblyRootPart\" \"Assembly\" 0",
                                               "VORNStartTranslationTaskEvent \"cube\" \"TOLM\" true \"\" \"\"",
                                               "VORNEndTranslationTaskEvent 0 true",
                                               "VORNStartTranslateEntityEvent \"AssemblyRootPart\" \"Assembly\" 1",
                                               "VORNConversionStageEvent \"AssemblyRootPart\" 2 1 false finished",
                                               "VORNStartTranslateEntityEvent \"AssemblyRoot\" \"Assembly\" 1",
                                               "VORNConversionStageEvent \"AssemblyRootPart\" 1 1 false open",
                                               "VORNConversionStageEvent \"AssemblyRootPart\" 1 1 false finished",
                                               "VORNStartTranslateEntityEvent \"AssemblyRoot\" \"Assembly\" 2",
                                               "VORNConversionStageEvent \"AssemblyRootPart\" 2 1 false open",
                                               "VORNConversionStageEvent \"AssemblyRootPart\" 2 1 false finished",
                                               "VORNStartTranslateEntityEvent \"AssemblyRoot\" \"Assembly\" 3",
                                               "VORNConversionStageEvent \"AssemblyRoot\" 3 1 false finished"}));
}

// What an import that broke off must leave as it was.
auto kernelState() {
    // The snapshot holds the number of living undoable objects and the value of each kernel option
    // in a fixed order. Comparing two of them shows leaked objects as well as options that were
    // not put back.
    std::vector<std::optional<option_value>> values;
    for (option_header const& option : detail::all_options()) values.push_back(option.value());
    return std::pair(undoable::living(), values);
}

class BrokenAssembliesTest : public AssembliesTest {
protected:
    // The abort request is shared by the whole process and would cancel the imports of the next
    // test.
    ~BrokenAssembliesTest() override { VORNCallbackShared::ClearAbort(); }
};

// With these options the groups are imported too, so the breaks below can also fall into their
// handling.
Assembled::Options const withGroups{{"TranslateLayersAndFilters", true}, {"TranslateSelectionSets", true}};

// At most the sub-assembly that is placed twice goes missing, and the part beside it stays; or the other way round.
TEST_F(BrokenAssembliesTest, WhateverFailsCostsOnlyItself) {
    for (bool const onThreads : {false, true}) {
        Pairs whole;
        int calls = 0;
        // A first run without faults counts the queries made to the source, so that the loop below
        // can break each one in turn.
        whole.source->beforeEach = [&] { return ++calls, VORN_S_OK; };
        EXPECT_EQ(Assembled(whole.source, withGroups, onThreads).bodies().size(), 5u);
        for (int nth = 1; nth <= calls; ++nth)
            for (GivingUp const& way : waysToGiveUp) {
                SCOPED_TRACE(testing::Message()
                             << "query " << nth << ' ' << way.name << (onThreads ? " on threads" : ""));
                Pairs pairs;
                int left = nth;
                // Only the nth query gives up. Before it the countdown is above zero and after it
                // below, and both count as true; with nth = 3 the values are 2, 1, 0, -1 and so
                // on.
                pairs.source->beforeEach = [&] { return --left ? QEBIResult() : way.act(); };
                auto const before = kernelState();
                // Some ways of giving up are meant to end the import as a whole. These have to
                // reach the caller as an exception instead of being counted as a lost part.
                if (way.endsAll) {
                    EXPECT_THROW(Assembled(pairs.source, withGroups, onThreads), VORNStopException);
                } else {
                    VORNEventRecorder const heard;
                    Assembled const target(pairs.source, withGroups, onThreads);
                    std::size_t const arrived = target.bodies().size();
                    EXPECT_GE(arrived, nth == 1 ? 0u : 1u); // the first one tells how many there are
                    // All five bodies mean full success, one to four a partial one and none a
                    // failure. A query may also fail without costing a body, so five is a valid
                    // outcome here.
                    EXPECT_EQ(target.result, arrived == 5 ? VORN_S_OK : arrived > 0 ? VORN_S_PARTIAL : VORN_E_FAIL);
                    // Whenever bodies are missing, the user must have been warned.
                    EXPECT_TRUE(arrived == 5 || !heard.GetEvents<VORNWarningEvent>().empty());
                }
                // By now the target has gone out of scope, so its own entities do not disturb the
                // comparison.
                EXPECT_TRUE(kernelState() == before);
            }
    }
}

TEST_F(BrokenAssembliesTest, NothingIsLeftBehindWheneverTheUserCancels) {
    for (bool const onThreads : {false, true}) {
        Pairs const pairs;
        // The first round ends with an abort requested. It is cleared before the run that counts
        // the polls, which has to finish.
        VORNCallbackShared::ClearAbort();
        Assembled(pairs.source, withGroups, onThreads);
        // Counts down from the number of polls less one to zero, so the cancellation falls once on
        // each poll. With three polls the imports are cancelled after 2, 1 and 0.
        for (long polls = VORNCallbackShared::GetPollCount(); polls-- > 0;) {
            SCOPED_TRACE(testing::Message() << "cancelled after " << polls << " polls");
            // The snapshot is older than the target, which still exists when the states are
            // compared. Entities left in it would therefore show up as well.
            auto const before = kernelState();
            Assembled::Target const target(new VORNTolmDocument);
            VORNCallbackShared::RequestAbort(polls);
            EXPECT_THROW(Assembled(target, pairs.source, withGroups, onThreads), VORNAbortException);
            EXPECT_TRUE(kernelState() == before);
        }
    }
}

// Reads like any other part until its conversion asks it for anything.
template <class Exporter>
struct Broken : Exporter {
    using Exporter::Exporter;
    // The exception comes only when the conversion starts, after the part has been created and
    // filled, so it tests a later stage than a part that cannot be read.
    QEBIResult DoPreProcess() override { throw std::runtime_error("lost"); }
};

TEST_F(BrokenAssembliesTest, APartThatBreaksOffTakesNoOtherAlong) {
    // Each way comes with the number of bodies that should arrive. A broken body exporter loses
    // its part's cube; with a broken feature exporter all three cubes still come.
    std::pair<VORNExportRepresentation* (*)(VORNDocument*), std::size_t> const waysToGiveUp[] = {
        {[](VORNDocument* part) -> VORNExportRepresentation* { return new Broken<VORNBRepExporter>(part); }, 2},
        {[](VORNDocument* part) -> VORNExportRepresentation* { return new Broken<VORNDocumentFeatureExporter>(part); },
         3}};
    for (bool const onThreads : {false, true})
        for (auto const& [makeBroken, arrive] : waysToGiveUp)
            for (int const broken : {0, 1, 2}) {
                SCOPED_TRACE(testing::Message() << "part " << broken << (onThreads ? " on threads" : ""));
                ScriptedAssembly source;
                for (int i = 0; i < 3; ++i) {
                    // Whether the part is broken is worked out now and stored in the lambda. The
                    // filling happens during the import, when the loop variable is gone.
                    auto const fill = [makeBroken, isBroken = i == broken](VORNDocument& part) {
                        BODY* const body = make_cube();
                        ENTITY_LIST entities = list_of({body, decorate({body}, {.selection_set = "seals"})[0]});
                        if (isBroken) part.SetExportRep(makeBroken(&part));
                        return static_cast<VORNTolmDocument&>(part).AppendNativeEntityList(&entities);
                    };
                    source->place({}, source->AddPart("part", "ELSEWHERE", fill), "placed", movedBy(5 * i, 0, 0));
                }
                Assembled const target(source, {{"TranslateSelectionSets", true}}, onThreads);
                EXPECT_EQ(target.result, VORN_S_PARTIAL);
                EXPECT_EQ(target.bodies().size(), arrive);
                // The bodies come first in the target, so the shared selection set stands right
                // behind them, at index 2 or 3.
                auto* const set = static_cast<QEBGROUP*>(target.entities()[static_cast<int>(arrive)]);
                ASSERT_TRUE(is_QEBGROUP(set));
                // The set gathers the cubes of the two parts that worked. This holds even where
                // three bodies arrive, because the broken part's group is lost in both cases.
                EXPECT_EQ(set->members().count(), 2);
            }
}

} // namespace
