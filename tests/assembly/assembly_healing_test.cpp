// Bodies of an assembly are healed when all stand in their places.
#include <gtest/gtest.h>

#include <algorithm>
#include <stdexcept>

#include "model/ko_assembly.h"
#include "model/ko_part.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/runtime/scope.h"
#include "tests/assembly/scripted_assembly.h"
#include "tests/support/body_variants.h"
#include "tests/support/structure.h"

namespace {

// The cube comes from make_cube with a positive volume, and reversing the body turns that volume
// negative. This sign is what stateOf reads, so a repair that worked shows as a change from '-' to
// '+'.
BODY* insideOut() {
    BODY* const body = make_cube();
    api_reverse_body(body);
    return body;
}

class HealedAssembliesTest : public AssembliesTest {
protected:
    // Both options are set before a test body runs its import. The source has one part and three
    // placements, at x = 0, 5 and 10, so a plain import delivers three reversed cubes made from
    // one definition.
    HealedAssembliesTest() {
        Ko_OptionDoc::HealAssemBodiesAfterCompleteTranslation->SetValue(true);
        Ko_OptionDoc::_checkAndFixReverseBody->SetValue(true);
        VORNIdentifier const part = source->part("part", [] { return list_of({insideOut()}); });
        for (double const at : {0, 5, 10}) source->place({}, part, "placed", movedBy(at, 0, 0));
    }
    // A test here throws VORNAbortException through an import; clearing the abort keeps it from
    // reaching the next test.
    ~HealedAssembliesTest() override { VORNCallbackShared::ClearAbort(); }

    // Whose cubes are mended, in the order of the document.
    static std::string stateOf(Assembled const& target) {
        // One character for each body in list order: '+' for a volume above zero, '-' for a
        // negative one and for zero.
        std::string state;
        for (BODY* const body : target.bodies()) state += volumeOf(body) > 0 ? '+' : '-';
        return state;
    }

    ScriptedAssembly const source;
};

TEST_F(HealedAssembliesTest, AreHealedOnceAndLeaveOthersAlone) {
    VORNEventRecorder const heard;
    // The target already holds two cubes, the first of them reversed. In the expected "-++++" the
    // leading '-' is that cube, still unmended, the next '+' is its sound neighbour, and the last
    // three are the imported ones.
    Assembled const target(source, {{"Healing", true}}, false, list_of({insideOut(), make_cube()}));
    EXPECT_EQ(stateOf(target), "-++++");
    EXPECT_EQ(heard.GetEvents<VORNConversionStageEvent>()[0].weight, 0.6); // the rest is for the healing
    auto const repairs = heard.GetEvents<QEBCStartTaskEvent>();
    // Five bodies stand in the target but only three repairs start, so the two that were there
    // before are not sent through the repair.
    EXPECT_EQ(std::ranges::count(repairs, std::string("StandardRepairStart"), &QEBCStartTaskEvent::marker), 3);
    std::vector<std::string> steps;
    for (std::string const& line : heard.GetLines())
        if (line.find("ToTolmRepairAssembly") != line.npos) steps.push_back(line);
    ASSERT_EQ(steps.size(), 7u) << "one for each entity, between start and end";
    // The 0.4 here and the 0.6 of the first stage add up to 1, so the progress of import and
    // healing fills one bar. The 5 counts the entities of the whole target, old ones included.
    EXPECT_EQ(steps[0], "VORNConversionStageEvent \"ToTolmRepairAssembly\" 5 0.4 false open");
    EXPECT_EQ(steps[5], "VORNStartTranslateRepairEvent \"ToTolmRepairAssembly\" \"BRep\" 5");
    EXPECT_EQ(stateOf(Assembled(source, {{"Healing", false}})), "---");
}

TEST_F(HealedAssembliesTest, HealBodiesAloneAndListNoneThatIsGone) {
    Ko_OptionDoc::HealBodyPostProcessInventor->SetValue(true); // its repair drops wires
    ScriptedAssembly mixed;
    // Each call yields three entities: a wire, a cube and a selection set that holds the cube.
    auto const make = [] {
        BODY* const body = make_cube();
        return list_of(
            {make_wire({{0, 0, 0}, {1, 0, 0}}, {{0, 1}}), body, decorate({body}, {.selection_set = "all"})[0]});
    };
    mixed->place({}, mixed->part("part", make), "");
    VORNEventRecorder const heard;
    ENTITY_LIST const entities = Assembled(mixed, {{"Healing", true}, {"TranslateSelectionSets", true}}).entities();
    EXPECT_EQ(std::ranges::count(heard.GetLines(), "VORNConversionStageEvent \"ToTolmRepair\" 1 1 true open"), 2);
    // The wire is dropped by the repair, so of the three entities only the cube and its set may
    // still be listed. A leftover entry for the wire would make this 3.
    ASSERT_EQ(entities.count(), 2);
    EXPECT_TRUE(is_BODY(entities[0]) && is_QEBGROUP(entities[1]));
}

TEST_F(HealedAssembliesTest, LeaveTheTargetAloneWhenTheirSourceRefuses) {
    struct Refusing : ToldAssembly {
        using ToldAssembly::ToldAssembly;
        QEBIResult DoPreProcess() override { return VORN_E_FILE_ENCRYPTED; }
    };
    ScriptedAssembly refusing;
    // The document and the told pointer of the script must name the same exporter, so both are set
    // in one step.
    refusing.document->SetExportRep(refusing.told = new Refusing(refusing.document));
    Assembled const target(refusing, {{"Healing", true}}, false, list_of({insideOut()}));
    EXPECT_EQ(target.result, VORN_E_FILE_ENCRYPTED);
    // The import stops at the refusal, and the healing must not run after it: the reversed cube
    // that was in the target stays reversed.
    EXPECT_EQ(stateOf(target), "-");
}

TEST_F(HealedAssembliesTest, KeepABodyWhoseHealingBreaksOff) {
    for (bool const isCancelled : {false, true}) {
        Assembled::Target const document(new VORNTolmDocument);
        struct Breaker : QEBCEventListener {
            void Notify(QEBCEvent const& event) override {
                // Only starts of a standard repair count down, because the left operand skips the
                // other events. With left = 2 the first body passes (1 remains), the second throws
                // at 0, and the third passes again since -1 is not zero.
                if (!event.Describe().starts_with("QEBCStartTaskEvent \"StandardRepair") || --left) return;
                if (isCancelled) throw VORNAbortException();
                throw std::runtime_error("heard enough");
            }
            int left = 2;
            bool isCancelled = false;
        } breaker;
        breaker.isCancelled = isCancelled;
        QEBCEventBus::AddListener(&breaker);
        // The listener is a local object, so it has to leave the bus before it is destroyed. As
        // this guard is declared later, it runs first.
        scope_exit const remove([&] { QEBCEventBus::RemoveListener(&breaker); });
        try {
            Assembled(document, source, {{"Healing", true}}, false);
            EXPECT_FALSE(isCancelled);
        } catch (VORNAbortException const&) {
            EXPECT_TRUE(isCancelled);
        }
        // The list is read from the document itself, since a cancelled import throws before an
        // Assembled exists to ask.
        ENTITY_LIST* entities = nullptr;
        document->GetNativeEntityList(entities);
        std::string state;
        for (ENTITY* const body : *entities) state += volumeOf(static_cast<BODY*>(body)) > 0 ? '+' : '-';
        // An ordinary exception costs the second body its repair but not its place, hence "+-+". A
        // cancellation empties the target of all three.
        EXPECT_EQ(state, isCancelled ? "" : "+-+") << "the user's cancellation leaves the target as it was";
    }
}

TEST_F(HealedAssembliesTest, PiecesTakeTheirBodysPlace) {
    Ko_OptionDoc::HealBody->SetValue(true);
    Ko_OptionDoc::HealBodyPostProcessProE->SetValue(true);
    ScriptedAssembly two;
    // This part is one body made of two separate blocks, which the healing splits into two bodies.
    VORNIdentifier const pair = two->part("pair", [] {
        return list_of(
            {std::ranges::find(furtherBodies, std::string("two blocks in one body"), &sample_body::name)->make()});
    });
    VORNIdentifier const cube = two->part("cube", [] { return list_of({make_cube()}); });
    two->place({}, pair, "first");
    two->place({}, cube, "between", movedBy(100, 0, 0));
    two->place({}, pair, "last", movedBy(200, 0, 0));

    Assembled::Target const target(new VORNTolmDocument);
    VORNHandleOf<VORNFlatTolmAssemblyImporter> const importer(new VORNFlatTolmAssemblyImporter(target));
    // Import and post-processing are called one by one here, so that a kernel assembly can be put
    // into the target between them.
    EXPECT_EQ(importer->DoImport(two.told), VORN_S_OK);
    ENTITY_LIST* entities = nullptr;
    target->GetNativeEntityList(entities);
    ASSERT_EQ(entities->count(), 3);
    auto* const parts = new EE_LIST; // an assembly of a kernel model places the first pair, too
    // The kernel assembly refers to the first pair with a shift of 7 along y. When that body is
    // split, the new piece needs a part of its own with the same shift.
    parts->add(new KO_PART(static_cast<BODY*>((*entities)[0]), translate_transf({0, 7, 0})));
    auto* const assembly = new KO_ASSEMBLY(parts, new EE_LIST, QEBtransf());
    ENTITY_LIST assemblies = list_of({assembly});
    target->AppendNativeEntityList(&assemblies);
    EXPECT_EQ(importer->DoPostProcess(), VORN_S_OK);

    // Three bodies become five, as each pair gives two, and the kernel assembly is the sixth
    // entity. The pointer fetched before the healing still shows the current list.
    ASSERT_EQ(entities->count(), 6);
    // The second block lies 3 further along x than the first. Each piece stands right behind its
    // sibling, so the cube at 100 stays between the pairs instead of moving in front of the
    // pieces.
    double const places[] = {0, 3, 100, 200, 203};
    for (int i = 0; i < 5; ++i) EXPECT_NEAR(boxOf((*entities)[i]).first.x, places[i], 1e-3);
    ASSERT_EQ(assembly->parts().size(), 2u);
    EXPECT_EQ(assembly->parts()[1]->body, (*entities)[1]);
    EXPECT_EQ(assembly->parts()[1]->transform->value().translation().y, 7);
}

} // namespace
