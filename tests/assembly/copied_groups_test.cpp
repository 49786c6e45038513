/*
 * Checks that bodies copied while an assembly is imported end up in shared layers, selection sets
 * and layer filters instead of each bringing its own. Parts made by makeSorted carry such groups,
 * the import places them several times, and sizesOf reduces the target's groups to member counts
 * that can be compared at once. The last test calls the importer's two steps for copied bodies
 * directly, without a target document.
 */
#include <gtest/gtest.h>

#include <map>
#include <string>

#include "platform/connector/attrib_transfer.h"
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/modelling/queries.h"
#include "tests/assembly/scripted_assembly.h"

namespace {

using Id = VORNIdentifier;

// A cube on layer 3 and in the set "moving", with a point on a layer of its own, and a filter that shows both layers.
ENTITY_LIST makeSorted(int layerOfPoint) {
    BODY* const body = make_cube();
    ENTITY_LIST vertices, all = list_of({body});
    api_get_vertices(body, vertices);
    for (QEBGROUP* const group : decorate({body}, {.layer = 3, .selection_set = "moving"})) all.add(group);
    for (QEBGROUP* const group : decorate({vertices[0]}, {.layer = layerOfPoint})) all.add(group);
    auto* const filter = new QEBGROUP;
    Ko_AttribTransfer::setGroupType(filter, Ko_AttribTransfer::LayerFilterGroup);
    Ko_AttribTransfer::setLayerFilterType(filter, 0);
    Ko_AttribTransfer::setLabel(filter, "all layers");
    // The filter joins the list after this loop, so the list does not grow while it is being read.
    for (ENTITY* const each : all)
        if (Ko_AttribTransfer::isLayer(each)) filter->add_member(each);
    all.add(filter);
    return all;
}

// How many members each group has; a second one of the same name or number would show as "twice".
std::map<std::string, int> sizesOf(ENTITY_LIST const& entities) {
    // Layers are keyed by number and other groups by label. Two layers 3 give the size of the
    // first under "3" and a 1 under "twice", so the comparison fails.
    std::map<std::string, int> sizes;
    for (ENTITY* const entity : entities) {
        if (!is_QEBGROUP(entity)) continue;
        VORNString name;
        int number = -1;
        bool const isLayer = Ko_AttribTransfer::getID(entity, number);
        Ko_AttribTransfer::getLabel(entity, name);
        std::string const key = isLayer ? std::to_string(number) : std::string(VORNStringAsciiCharUtil(name));
        int const size = static_cast<QEBGROUP*>(entity)->members().iteration_count();
        if (!sizes.emplace(key, size).second) sizes["twice"] += 1;
    }
    return sizes;
}

TEST_F(AssembliesTest, CopiesShareTheLayersAndSetsOfTheirOriginal) {
    // The pair holds the sorted part twice and stands in the root twice, which makes 4 cubes, and
    // the other part adds 1. Hence layer 4 has 4 points, layer 5 has 1, and layer 3 and the set
    // have 5 cubes each.
    ScriptedAssembly source;
    Id const sorted = source->part("sorted", [] { return makeSorted(4); }),
             other = source->part("other", [] { return makeSorted(5); });
    Id const pair = source->AddSubAssembly("pair");
    source->place(pair, sorted, "left");
    source->place(pair, sorted, "right", movedBy(5, 0, 0));
    source->place({}, pair, "front");
    source->place({}, other, "alone", movedBy(0, 0, 5));
    source->place({}, pair, "rear", movedBy(0, 9, 0));
    for (bool const onThreads : {false, true})
        for (bool const isPresent : {false, true}) {
            SCOPED_TRACE(std::string(onThreads ? "threads, " : "") + (isPresent ? "known layer" : ""));
            BODY* const resident = make_cube();
            // When this layer is already in the target, the imported cubes must join it, giving 6
            // members, instead of bringing a second layer 3.
            QEBGROUP* const known = decorate({resident}, {.layer = 3}).front();
            ENTITY_LIST const present = isPresent ? list_of({resident, known}) : ENTITY_LIST();
            Assembled const target(source, {{"TranslateLayersAndFilters", true}, {"TranslateSelectionSets", true}},
                                   onThreads, present);
            ASSERT_EQ(target.bodies().size(), 5u + isPresent);
            std::map<std::string, int> const want{
                {"3", 5 + isPresent}, {"4", 4}, {"5", 1}, {"moving", 5}, {"all layers", 3}};
            EXPECT_EQ(sizesOf(target.entities()), want);
            for (BODY* const body : target.bodies()) {
                ENTITY_LIST groups;
                api_ct_return_groups(body, groups);
                // Each imported cube is in layer 3 and in the set; a third group would have been
                // copied along with it.
                EXPECT_EQ(groups.count(), body == resident ? 1 : 2) << "a duplicate came along";
            }
        }
}

// Each part knows its own layers alone.
TEST_F(AssembliesTest, AFilterOfAllLayersShowsThoseOfOtherPartsToo) {
    ScriptedAssembly source;
    Id const filtered = source->part("filtered", [] { return makeSorted(4); });
    Id const other = source->part("other", [] {
        BODY* const body = make_cube();
        return list_of({body, decorate({body}, {.layer = 5}).front()});
    });
    for (Id const& part : {filtered, other}) source->place({}, part, "one");
    Assembled const target(source, {{"TranslateLayersAndFilters", true}});
    // The filter was made with layers 3 and 4, and 5 comes from the other part.
    EXPECT_EQ(sizesOf(target.entities())["all layers"], 3);
}

// Groups that the importer does not know, and some that it must leave alone.
TEST_F(AssembliesTest, ACopyGoesIntoTheGroupsOfWhatItWasCopiedFrom) {
    BODY *const original = make_cube(), *copy = nullptr;
    auto* const unsorted = new QEBGROUP;
    unsorted->add_member(original);
    QEBGROUP* const layer = decorate({original}, {.layer = 7}).front();
    // Copying the body also duplicates a plain group it belongs to, so the copy has a group of its
    // own and the unsorted one keeps a single member.
    api_copy_body(original, copy);
    VORNFlatTolmAssemblyImporter importer(nullptr);
    importer.HandleSelectionSetOfCopiedBodyWCS(copy);
    EXPECT_EQ(layer->members().count(), 1);
    for (int i = 0; i < 2; ++i) { // the second time it is there already
        importer.HandleLayersOfCopiedBodyWCS(original, copy);
        EXPECT_EQ(entries_of(layer->members()), (std::vector<ENTITY*>{original, copy}));
    }
    ENTITY_LIST groups;
    api_ct_return_groups(copy, groups);
    EXPECT_EQ(groups.count(), 2) << "its duplicate of the unsorted one, and the layer";
    EXPECT_EQ(unsorted->members().count(), 1);
}

} // namespace
