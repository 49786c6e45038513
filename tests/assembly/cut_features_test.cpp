/*
 * Checks how cut features of sub-assemblies arrive in the target: one collection per place of the
 * sub-assembly, holding the placed tool and the placed bodies that it cuts. The fixture nests two
 * cubes in a sub-assembly that stands twice in another one, which stands twice in the root, and so
 * has four inner places and eight cubes. Tests add features to a source, import it through
 * Assembled, and examine what cutFeaturesOf finds. Failing tools, failing kernel calls and trouble
 * on release are covered as well.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <stdexcept>
#include <string>

#include "attributes/VORNFlatTolmAssemblyAttribTransfer.h"
#include "model/named_attributes.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/assembly/scripted_assembly.h"
#include "tests/assembly/whereabouts.h"
#include "tests/support/structure.h"

namespace {

using Id = VORNIdentifier;

// The order of a product shows in these two: the origin goes to (14, 0, 5) if turned first and
// doubled second, but to (7, 0, 5) the other way round.
constexpr Place turned{0, 1, 0, -1, 0, 0, 0, 0, 1, 7, 0, 0}, doubled{2, 0, 0, 0, 2, 0, 0, 0, 2, 0, 0, 5};

std::vector<QEBCOLLECTION*> cutFeaturesOf(Assembled const& target) {
    std::vector<QEBCOLLECTION*> features;
    for (ENTITY* const entity : target.entities()) {
        Ko_AttribTransfer::VORNTolmGroupType type{};
        if (Ko_AttribTransfer::getGroupType(entity, type) && type == Ko_AttribTransfer::CutFeatureGroup)
            features.push_back(static_cast<QEBCOLLECTION*>(entity));
    }
    return features;
}

// A sub-assembly of two cubes, one of which is cut, placed twice in another one that is placed twice itself.
class CutFeaturesTest : public AssembliesTest {
protected:
    // Runs after all members below are initialised. By then the cut cube is already in the inner
    // sub-assembly, so the whole one comes second.
    CutFeaturesTest() {
        for (Place const& at : inOuter) source->place(outer, inner, "inner", at);
        for (Place const& at : roots) source->place({}, outer, "outer", at);
        source->place(inner, cube, "whole", movedBy(20, 0, 0));
    }
    // Reads no member, so it can be called while the fixture's members are still being
    // initialised.
    ENTITY_LIST makeTool() { return list_of({make_block({0, 0, 0}, {1, 2, 5})}); }
    void cut(Id const& subAssembly) {
        // Names the cut cube twice; a feature is still expected to hold it once for each place.
        source->cut(subAssembly, [this] { return makeTool(); }, {cutCube, cutCube});
    }

    // One for each place, with its tool there and the cut cubes where they belong.
    void expectFeatures(Assembled const& target, std::vector<Place> const& places, std::vector<Place> const& cubes) {
        // Equal numbers and exactly one match for each place together rule out features that are
        // doubled or stand elsewhere.
        std::vector<QEBCOLLECTION*> const features = cutFeaturesOf(target);
        EXPECT_EQ(features.size(), places.size());
        for (Place const& at : places) {
            auto const isThere = [&](QEBCOLLECTION* each) { return isFeatureAt(each, target.entities(), at, cubes); };
            EXPECT_EQ(std::ranges::count_if(features, isThere), 1) << testing::PrintToString(at);
        }
    }
    // The tool is marked as one and missing from the target's own list, while a cut cube is
    // unmarked and listed. The count of members rules out extra ones. The place of a cube within
    // the sub-assembly applies first, then that of the sub-assembly.
    bool isFeatureAt(QEBCOLLECTION* feature, ENTITY_LIST const& listed, Place const& at,
                     std::vector<Place> const& cubes) {
        std::vector<ENTITY*> const members = entries_of(feature->members());
        auto const holds = [&](BODY* shape, Place const& where, bool isTool) {
            return std::ranges::any_of(members, [&](ENTITY* member) {
                return VORNFlatTolmAssemblyAttribTransfer::IsAssemblyCutTool(member) == isTool &&
                       (listed.lookup(member) < 0) == isTool && isAt(static_cast<BODY*>(member), shape, where);
            });
        };
        return members.size() == cubes.size() + 1 && holds(unplacedTool, at, true) &&
               std::ranges::all_of(cubes, [&](Place const& where) { return holds(unplacedCube, where * at, false); });
    }

    // From the inside out: cube in inner, inner in outer, outer in the root, 2 * 2 * 2 = 8 places.
    std::vector<Place> allCubes() const {
        std::vector<Place> all;
        for (Place const& root : roots)
            for (Place const& at : inOuter)
                for (double const x : {10, 20}) all.push_back(movedBy(x, 0, 0) * at * root);
        return all;
    }

    std::vector<Place> const inOuter{turned, movedBy(0, 0, 30)}, roots{doubled, movedBy(0, 100, 0)};
    BODY *const unplacedCube = make_cube(), *const unplacedTool = static_cast<BODY*>(makeTool()[0]);
    ScriptedAssembly source;
    Id const cube = source->part("cube", [] { return list_of({make_cube()}); });
    Id const inner = source->AddSubAssembly("inner"), outer = source->AddSubAssembly("outer");
    Id const cutCube = source->place(inner, cube, "cut", movedBy(10, 0, 0));
};

TEST_F(CutFeaturesTest, GoWhereverTheirSubAssemblyGoes) {
    cut(inner);
    // Errors while the source is being released must change neither the result nor the warnings.
    source->afterRelease = [] { throw std::runtime_error("trouble while clearing up"); };
    std::vector<Place> places;
    for (Place const& at : inOuter)
        for (Place const& root : roots) places.push_back(at * root);
    long const before = undoable::living();
    {
        VORNEventRecorder const heard;
        Assembled const target(source, {{"TranslateAssemblyFeatures", true}});
        EXPECT_TRUE(heard.GetEvents<VORNWarningEvent>().empty());
        EXPECT_EQ(target.result, VORN_S_OK);
        EXPECT_EQ(target.bodies().size(), 8u) << "tools are no parts";
        for (QEBCOLLECTION* const feature : cutFeaturesOf(target)) {
            VORNString name;
            ko_named_value(feature->members()[0], Ko_AttribName::Name, name);
            std::string const wayDown(VORNStringAsciiCharUtil{name});
            EXPECT_TRUE(wayDown.starts_with("outer") && wayDown.ends_with("|inner#inner")) << wayDown;
        }
        expectFeatures(target, places, {movedBy(10, 0, 0)});
    }
    EXPECT_EQ(undoable::living(), before);
    expectFeatures(Assembled(source), {}, {}); // nobody asked for them
}

TEST_F(CutFeaturesTest, CutWhatStandsInTheirOwnSubAssemblyHoweverDeep) {
    // The feature belongs to the outer sub-assembly, while the cube it cuts stands one level
    // deeper. So each of the two features holds a cube from both inner places, and the inner one
    // placed directly in the root gets no feature.
    cut(outer);
    source->place({}, inner, "without a feature", movedBy(500, 0, 0));
    expectFeatures(Assembled(source, {{"TranslateAssemblyFeatures", true}}), roots,
                   {movedBy(10, 0, 0) * inOuter[0], movedBy(10, 0, 0) * inOuter[1]});
}

TEST_F(CutFeaturesTest, HaveToolsOrBodiesAtLeast) {
    std::size_t features = 0;
    for (bool const hasTool : {true, false})
        for (bool const cutsBody : {true, false}) { // each beside those before it
            // The features pile up in the same source, and each one adds 2 * 2 = 4 places unless
            // it has neither tool nor body: the totals are 4, 8, 12 and 12.
            source->cut(
                inner, [=, this] { return hasTool ? makeTool() : ENTITY_LIST(); },
                cutsBody ? std::vector<Id>{cutCube} : std::vector<Id>());
            if (hasTool || cutsBody) features += inOuter.size() * roots.size();
            EXPECT_EQ(cutFeaturesOf(Assembled(source, {{"TranslateAssemblyFeatures", true}})).size(), features);
        }
}

TEST_F(CutFeaturesTest, AreMissedByTheirSubAssemblysName) {
    cut(inner);
    // This tool cannot be fetched. The warning counts the feature once rather than for each of the
    // four places, and its document has to be released all the same.
    source->AddFeature(inner, "ELSEWHERE", [](VORNDocument&) { return VORN_E_FAIL; }, {cutCube});
    int released = 0;
    source->afterRelease = [&] { ++released; };
    VORNEventRecorder const heard;
    EXPECT_EQ(Assembled(source, {{"TranslateAssemblyFeatures", true}}).result, VORN_S_PARTIAL);
    ASSERT_EQ(heard.GetEvents<VORNWarningEvent>().size(), 1u);
    EXPECT_EQ(heard.GetEvents<VORNWarningEvent>()[0].text,
              "1 cut features of the sub-assembly \"inner\" were left out");
    EXPECT_EQ(released, 3) << "of one part and two features";
}

// As parts are: in the target's lengths, right side out, and on the layers that all share.
TEST_F(AssembliesTest, ToolsAreBodiesLikeOthers) {
    auto const onLayer = [](BODY* body) { return list_of({body, decorate({body}, {.layer = 3})[0]}); };
    ScriptedAssembly source(VORNUnitInch);
    Id const cube = source->part("cube", [&] { return onLayer(make_cube()); }),
             drilled = source->AddSubAssembly("drilled");
    Id const cut = source->place(drilled, cube, "cut");
    source->cut(drilled,
                [&] {
                    BODY* const tool = make_cube();
                    // Turned inside out, the tool would have a negative volume if the importer did
                    // not right it.
                    api_reverse_body(tool);
                    return onLayer(tool);
                },
                {cut});
    for (double const x : {0, 5}) source->place({}, drilled, "drilled", movedBy(x, 0, 0));
    for (bool const partsAreHealedLater : {false, true}) {
        Ko_OptionDoc::HealAssemBodiesAfterCompleteTranslation->SetValue(partsAreHealedLater);
        Assembled const target(
            source, {{"TranslateAssemblyFeatures", true}, {"TranslateLayersAndFilters", true}, {"Healing", true}});
        std::vector<QEBCOLLECTION*> const features = cutFeaturesOf(target);
        ASSERT_EQ(features.size(), 2u);
        for (QEBCOLLECTION* const feature : features)
            EXPECT_NEAR(volumeOf(static_cast<BODY*>(feature->members()[0])), 25.4 * 25.4 * 25.4, 1e-3);
        ENTITY_LIST layers;
        for (ENTITY* const entity : target.entities())
            if (Ko_AttribTransfer::isLayer(entity)) layers.add(entity);
        ASSERT_EQ(layers.count(), 1);
        // Two cubes and two tools, so the tools join the layer of the parts.
        EXPECT_EQ(static_cast<QEBGROUP*>(layers[0])->members().iteration_count(), 4);
    }
}

// None stands in the wrong place, nothing stays behind, and the result tells whether something is missing.
TEST_F(CutFeaturesTest, AKernelErrorCostsOnlyWhatItHits) {
    cut(inner);
    cut(outer);
    for (char const* const function :
         {"API", "api_copy_entity", "api_apply_transf", "api_change_body_trans", "api_add_to_collection"})
        for (bool const isInterrupted : {false, true})
            for (int nth = 1, calls = 1; nth <= calls; ++nth) {
                // Each run tells how many calls the function gets, so the loop strikes one call
                // after another up to the last.
                SCOPED_TRACE(testing::Message() << function << ' ' << nth << (isInterrupted ? " interrupted" : ""));
                long const before = undoable::living();
                {
                    kernel_test_plan plan;
                    isInterrupted ? plan.interrupt(function, nth) : plan.fail(function, 1, nth);
                    VORNEventRecorder const heard;
                    Assembled const target(source, {{"TranslateAssemblyFeatures", true}});
                    calls = plan.calls(function);
                    for (BODY* const body : target.bodies()) {
                        auto const isThere = [&](Place const& at) { return isAt(body, unplacedCube, at); };
                        EXPECT_TRUE(std::ranges::any_of(allCubes(), isThere));
                    }
                    int related = 0;
                    for (QEBCOLLECTION* const feature : cutFeaturesOf(target)) related += feature->members().count();
                    // The inner feature stands at 4 places with a tool and one cube, the outer one
                    // at 2 places with a tool and two cubes, which makes 14 members.
                    bool const isWhole = target.bodies().size() == 8 && related == 4 * 2 + 2 * 3;
                    // When the struck call counts as "API" and all bodies and members are there,
                    // the result may be OK or not; elsewhere it must be OK exactly when nothing is
                    // missing.
                    bool const mayLackRepair = isWhole && function == std::string("API");
                    EXPECT_TRUE(mayLackRepair || (target.result == VORN_S_OK) == isWhole);
                    EXPECT_TRUE(target.result == VORN_S_OK || !heard.GetEvents<VORNWarningEvent>().empty());
                }
                EXPECT_EQ(undoable::living(), before);
            }
}

} // namespace
