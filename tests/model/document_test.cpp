/*
 * Checks what a Ko_DocumentTag does to state outside itself and how it keeps its bodies. While it
 * lives it changes kernel options and may see the file's unit changed, and both have to be back
 * when the last document ends. Bodies sit in numbered places of the document and, if asked for,
 * also in the native entity list of the base document. Records about bodies and shells lie in
 * static maps shared by all documents, so tests on them depend on which document was made last.
 */
#include <gtest/gtest.h>

#include <memory>

#include "model/entity_name.h"
#include "model/ko_assemblytag.h"
#include "model/ko_bodytag.h"
#include "model/ko_doctag.h"
#include "platform/connector/tolm_document.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/runtime/file_info.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/support/sample_bodies.h"

namespace {

Ko_BodyTag* cube() { return Ko_BodyTag::of(make_cube()); }

// Three cubes, each in the document and in the native list of its base. The members are
// initialized in the order of their declaration and before the constructor's body runs: base has
// to come before document, which takes its address, and bodies has to be filled before the loop
// appends them.
struct ThreeSolids {
    ThreeSolids() {
        for (Ko_BodyTag* const body : bodies) document.appendSolid(body, true);
    }
    ENTITY_LIST& native() const {
        ENTITY_LIST* list = nullptr;
        base->GetNativeEntityList(list);
        return *list;
    }

    VORNHandleOf<VORNTolmDocument> base{new VORNTolmDocument};
    Ko_DocumentTag document{&*base};
    Ko_BodyTag* const bodies[3] = {cube(), cube(), cube()};
};

TEST(DocumentTest, TheKernelHasItsOwnSettingsAgainAfterwards) {
    kernel_test_plan const plan;
    char const* const names[] = {"new_pcurve", "new_pcurve_fit", "keep_tedge_proc_geom", "add_pcurve_no_edge_chg"};
    save_info->set_units(25.4);
    {
        Ko_DocumentTag const outer(nullptr);
        {
            Ko_DocumentTag const inner(nullptr);
            EXPECT_EQ(find_option("keep_tedge_proc_geom")->as_int(), 0);
            EXPECT_EQ(find_option("add_pcurve_no_edge_chg")->as_int(), 0);
            find_option("new_pcurve")->set(0);
            save_info->set_units(1000.0);
        }
        // The inner document gives back the 25.4 it found, although the outer one still lives.
        EXPECT_EQ(save_info->units(), 25.4);
        find_option("new_pcurve_fit")->set(0);
    }
    // This includes the two options set to 0 by hand, one under each document.
    for (char const* const name : names) EXPECT_EQ(find_option(name)->as_int(), 1) << name;
}

TEST(EntityNameTest, WarningsNameWhatTheyMean) {
    BODY *const named = make_cube(), *const blank = make_cube();
    decorate({named}, {.name = "bolt"});
    decorate({blank}, {.name = ""});
    EXPECT_EQ(ko_name_of(named), "The body \"bolt\"");
    // An empty name counts as no name, and a null entity gets a text of its own.
    EXPECT_EQ(ko_name_of(blank), "A body without a name");
    EXPECT_EQ(ko_name_of(nullptr), "An empty entry");
}

TEST(DocumentTest, DocumentsThatOverlapGiveTheFilesUnitBackAtLast) {
    double const before = save_info->units();
    auto first = std::make_unique<Ko_DocumentTag>(nullptr);
    save_info->set_units(10.0);
    auto second = std::make_unique<Ko_DocumentTag>(nullptr);
    save_info->set_units(25.4);
    first.reset();
    // The end of the older document must not touch the unit while the younger one lives. The
    // younger then restores the value from before both, not the 10.0 it found at its own start.
    EXPECT_EQ(save_info->units(), 25.4);
    second.reset();
    EXPECT_EQ(save_info->units(), before);
}

TEST(DocumentTest, ARemovedBodyLeavesItsPlaceEmpty) {
    ThreeSolids three;
    Ko_DocumentTag& document = three.document;
    // With true the body also leaves the native list, with false it stays there. Either way its
    // place turns null and later bodies keep their index, so whatever runs over the places has to
    // skip nulls.
    document.RemoveBody(three.bodies[1], true);
    EXPECT_EQ(document.GetNumberOfSolids(), 3);
    EXPECT_EQ(document.GetSolidAt(1), nullptr);
    EXPECT_EQ(document.GetSolidAt(2), three.bodies[2]);
    EXPECT_EQ(three.native().lookup(three.bodies[1]->getEntity()), -1);
    document.FillCache();
    document.fixEntityTransform();
    document.RemoveCellularTopology();

    document.RemoveBody(three.bodies[0], false);
    // Unlike RemoveBody, this takes the place itself out. From {null, null, b2} it leaves {null,
    // b2}, index 7 does nothing, and the two appends give {null, b2, b0, b2}. RemoveBody then
    // empties only the first place of b2, hence four places with b2 in the last.
    document.RemoveBodyAt(0);
    document.RemoveBodyAt(7);
    document.appendSolid(three.bodies[0], false);
    document.appendSolid(three.bodies[2], false); // the second time
    document.RemoveBody(three.bodies[0], false);
    document.RemoveBody(three.bodies[2], false);
    ASSERT_EQ(document.GetNumberOfSolids(), 4);
    for (int const i : {-1, 0, 1, 2, 4}) EXPECT_EQ(document.GetSolidAt(i), nullptr) << i;
    EXPECT_EQ(document.GetSolidAt(3), three.bodies[2]);

    document.ClearBodies(true);
    EXPECT_EQ(document.GetNumberOfEntities(), 0);
    // The one left is bodies[0], removed with false. The body in the last place was still held, so
    // clearing with true took it out of the native list as well.
    EXPECT_EQ(three.native().iteration_count(), 1); // the one that had left the document alone
}

TEST(DocumentTest, EmptyingDeletesEachEntityOnce) {
    ThreeSolids three;
    Ko_DocumentTag& document = three.document;
    Ko_BodyTag* const placed = cube();
    VERTEX* const free = vertex_at({5, 5, 5});
    VORNMorph3D const identity;
    Ko_AssemblyTag* const inner = document.createAssembly(identity, {1, identity}, {1, {1, placed}}, {}, {});
    Ko_AssemblyTag* const outer =
        document.createAssembly(identity, {1, identity}, {1, {1, three.bodies[0]}}, {1, identity}, {1, inner});
    // The inner assembly is reached three times, twice directly and once through the outer one,
    // and bodies[0] is both a solid listed twice and a part of the outer assembly. Emptying must
    // still delete each just once.
    for (Ko_AssemblyTag* const assembly : {inner, outer, inner}) document.AddAssembly(assembly);
    document.AddAssembly(nullptr);
    document.appendSolid(three.bodies[0], false); // the second time
    document.AddBody(free);
    document.FillCache();
    document.FillCache(placed);
    // Three solids and the placed cube; the free vertex gets no body record.
    EXPECT_EQ(Ko_DocumentTag::bodyCacheMap.count(), 4);

    document.empty();
    for (Ko_BodyTag* const body : three.bodies) EXPECT_TRUE(body->getEntity()->dead());
    EXPECT_TRUE(placed->getEntity()->dead());
    EXPECT_TRUE(free->dead());
    EXPECT_EQ(document.GetNumberOfEntities(), 0);
    EXPECT_EQ(Ko_DocumentTag::bodyCacheMap.count(), 0);
    EXPECT_EQ(Ko_DocumentTag::shellCacheMap.count(), 0);
}

TEST(DocumentTest, RecordsAreFilledOnceAndGoWithTheNextDocument) {
    ThreeSolids three;
    three.document.FillCache();
    auto const record = Ko_DocumentTag::bodyCacheMap.find(three.bodies[0]);
    three.document.FillCache(three.bodies[0]);
    EXPECT_TRUE(record);
    EXPECT_EQ(Ko_DocumentTag::bodyCacheMap.find(three.bodies[0]), record);
    EXPECT_EQ(Ko_DocumentTag::shellCacheMap.count(), 3);
    Ko_DocumentTag::bodyCacheMap.clean(); // as far as another thread's new document has come
    // The body's record is already gone, yet its shell's record must still be found and released:
    // three shells become two.
    Ko_DocumentTag::ReleaseCache(three.bodies[0]);
    EXPECT_EQ(Ko_DocumentTag::shellCacheMap.count(), 2);
    Ko_DocumentTag const next(nullptr);
    EXPECT_EQ(Ko_DocumentTag::bodyCacheMap.count(), 0);
    EXPECT_EQ(Ko_DocumentTag::shellCacheMap.count(), 0);
}

} // namespace
