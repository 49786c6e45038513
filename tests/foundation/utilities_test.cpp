/*
 * Tests small helpers that surround an import: vertex sorting, joined results, events, product
 * data, groups, units, options and progress. The tests don't build on one another, but some work
 * on state that outlives them, such as save_info, the read unit and the product data callback. A
 * new test has to set what it needs and put back what would disturb others.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <optional>
#include <thread>

#include "foundation/import_stages.h"
#include "foundation/options.h"
#include "foundation/product_data.h"
#include "foundation/progress.h"
#include "foundation/replacement_events.h"
#include "foundation/units.h"
#include "foundation/vertex_order.h"
#include "model/groups.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/framework/base/option_names.h"
#include "platform/framework/base/units.h"
#include "platform/framework/documents/converter.h"
#include "platform/framework/documents/representation.h"
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/runtime/file_info.h"
#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/support/sample_bodies.h"

TEST(VertexOrderTest, VerticesComeByTheirDistanceFromTheFirst) {
    ENTITY_LIST vertices;
    vertices.add(new VERTEX); // without a point, and so behind all others
    for (double x : {0.0, 3.0, std::nan(""), 1.0, 2.0}) vertices.add(vertex_at({x, 0, 0}));
    double tolerance = -1.0;
    // Nothing to sort gives no array and leaves tolerance alone.
    EXPECT_EQ(make_sorted_vert_array(ENTITY_LIST(), tolerance), nullptr);
    EXPECT_EQ(tolerance, -1.0);

    // The caller owns the array. Distances are squared and count from the first vertex with a
    // point, x = 0, so x = 3 has 9.
    tolm_array_ptr<vertex_dist_sq> const records(make_sorted_vert_array(vertices, tolerance));
    for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(records[i].dist_sq, i * i);
        EXPECT_EQ(records[i].vertex->geometry()->coords().x, i);
    }
    // The vertex without a point and the one at NaN. A NaN distance can't be ordered, so infinity
    // stands in for it.
    for (int i : {4, 5}) EXPECT_EQ(records[i].dist_sq, HUGE_VAL);
    EXPECT_EQ(tolerance, QEBresabs);
    EXPECT_EQ(get_tol(nullptr, records[0].vertex), QEBresabs);
}

TEST(ImportStagesTest, WhatHoldsNothingChangesNoResult) {
    // The third column is the joint result. none beside ok is ok and beside fail is fail; ok and
    // fail make part, whichever comes first; two failures give VORN_E_FAIL.
    long const ok = VORN_S_OK, none = VORN_S_NO_ENTITIES, part = VORN_S_PARTIAL, fail = VORN_E_FAIL, bad = VORN_E_ERROR;
    long const cases[][3] = {{ok, ok, ok},     {none, ok, ok},   {ok, none, ok},     {none, none, none},
                             {ok, fail, part}, {fail, ok, part}, {fail, none, fail}, {fail, bad, fail}};
    for (auto const& [first, next, both] : cases) EXPECT_EQ(bothResults(first, next), both) << first << ' ' << next;
}

TEST(ReplacementEventsTest, OnlyARealReplacementIsAnnounced) {
    VERTEX* const old = vertex_at({0, 0, 0});
    VERTEX* const now = vertex_at({1, 0, 0});
    VORNEventRecorder const events;
    // Nothing was replaced if both are the same or one is null.
    VORNTolmVertexEndProcessEntityEventFire(old, old);
    VORNTolmVertexEndProcessEntityEventFire(nullptr, now);
    VORNTolmVertexEndProcessEntityEventFire(old, nullptr);
    VORNTolmEdgeEndProcessEntityEventFire(nullptr, nullptr);
    EXPECT_TRUE(events.GetLines().empty());
    VORNTolmVertexEndProcessEntityEventFire(old, now);
    EXPECT_EQ(events.GetLines().size(), 1u);
}

TEST(ProductDataTest, TheHostHearsEmptyTextsAsNull) {
    // Static, as the callback is a plain function that can't capture; hence also cleared at the
    // start.
    static std::vector<std::optional<std::string>> heard;
    heard.clear();
    VORNString first("part.tolm"), second, third("bolt");
    // Without a callback the call still succeeds.
    EXPECT_TRUE(VORNTolmProductDataCallbackWrapper(nullptr, first, second, third, true).IsSuccess());
    VORNTolmSetProductDataCallback([](ENTITY_LIST*, char const* a, char const* b, char const* c, bool flag) {
        // The optional keeps null apart from an empty text.
        for (char const* text : {a, b, c}) heard.push_back(text ? std::optional<std::string>(text) : std::nullopt);
        EXPECT_TRUE(flag);
    });
    VORNTolmProductDataCallbackWrapper(nullptr, first, second, third, true);
    // The callback would otherwise stay set for later tests.
    VORNTolmSetProductDataCallback(nullptr);
    EXPECT_EQ(heard, (std::vector<std::optional<std::string>>{"part.tolm", std::nullopt, "bolt"}));
}

TEST(GroupsTest, GroupsAreFoundByLabelAndNumberAndOutliveTheirList) {
    VORNDynamicArray<QEBGROUP*> groups;
    for (char const* label : {"", "walls", "roof", "roof"}) {
        auto* const group = new QEBGROUP;
        if (*label) Ko_AttribTransfer::setLabel(group, label);
        // 10, 11, 12 and 13, as a group isn't counted until it is added.
        Ko_AttribTransfer::setID(group, 10 + groups.count());
        groups.add(group);
    }
    QEBGROUP* found = nullptr;
    EXPECT_TRUE(findGroupByName("roof", groups, found));
    // Of two groups with the same label the first is found.
    EXPECT_EQ(found, groups[2]);
    EXPECT_TRUE(findGroupById(11, groups, found));
    EXPECT_EQ(found, groups[1]);
    // groups[0] has no label, and an empty name doesn't match it. A failed search leaves found as
    // it was.
    EXPECT_FALSE(findGroupByName("", groups, found));
    EXPECT_FALSE(findGroupById(99, groups, found));
    EXPECT_EQ(found, groups[1]);

    ENTITY_LIST mixed;
    VERTEX* const vertex = vertex_at({0, 0, 0});
    mixed.add(vertex);
    mixed.add(groups[0]);
    // Deletes the vertex but leaves the group alive.
    DeleteEntityListProperly(mixed);
    EXPECT_TRUE(vertex->dead());
    EXPECT_FALSE(groups[0]->dead());
}

TEST(UnitsTest, TheReadUnitFollowsTheFile) {
    kernel_test_plan const plan;
    struct {
        double millimetres;
        VORNUnit unit;
    } const cases[] = {
        {-1.0, VORNUnitMillimetre}, {10.0, VORNUnitCentimetre}, {25.4, VORNUnitInch}, {7.7, VORNUnitNone}};
    for (auto const& each : cases) {
        // A scale of -1 counts as millimetres; one that fits no unit, such as 7.7, gives none.
        save_info->set_units(each.millimetres);
        setTolmReadFileUnit();
        EXPECT_EQ(VORNUnitValue::GetReadUnit(), each.unit);
    }
    VORNDocument document;
    document.SetUnit(VORNUnitMetre);
    setTolmFileUnit(&document);
    // Null changes nothing: the 1000 millimetres of the metre remain.
    setTolmFileUnit(nullptr);
    EXPECT_EQ(save_info->units(), 1000.0);
    document.SetUnit(VORNUnitInch);
    ko_work_in_unit_of(&document); // outside of any conversion it is nobody's
    // A millimetre is 0.001 of a metre; had the inch been taken, it would be about 0.039.
    EXPECT_EQ(ko_millimetre(), 0.001);
    VORNUnitValue::SetReadUnit(VORNUnitNone);
}

// Hosts convert in several units at once, and save models meanwhile.
TEST(UnitsTest, EachConversionHasItsOwn) {
    double const ofFile = save_info->units();
    auto const millimetreIn = [](VORNUnit unit, std::function<void()> const& meanwhile) {
        VORNHandleOf<VORNDocument> const document(new VORNDocument);
        document->SetUnit(unit);
        VORNConverter context;
        context.Begin(document, document);
        setTolmFileUnit(document);
        // Runs while this conversion has set its unit but not yet used it, so a unit shared
        // between threads would be overwritten here.
        meanwhile();
        return ko_millimetre();
    };
    double inMetres = 0.0;
    // Joined at once: the other conversion runs whole in between, and the result doesn't depend on
    // timing.
    auto const other = [&] { std::thread([&] { inMetres = millimetreIn(VORNUnitMetre, [] {}); }).join(); };
    EXPECT_EQ(millimetreIn(VORNUnitCentimetre, other), 0.1);
    EXPECT_EQ(inMetres, 0.001);
    EXPECT_EQ(save_info->units(), ofFile);
}

TEST(OptionsTest, UserOptionsReachTheImportersOwn) {
    using Name = VORNOptionName;
    VORNDocument document;
    VORNImportRepresentation importer(&document);
    auto const internal = [&](char const* name) {
        VORNOption* option = nullptr;
        VORNValue value;
        // An option that isn't there leaves the value as NoValue.
        if (importer.GetOption(name, option).IsSuccess() && option) option->GetValue(value);
        return value;
    };
    mapImportOptions(importer);
    EXPECT_EQ(internal("HealBody").GetType(), VORNValue::NoValue);

    importer.SetUserOption("Healing", false);
    importer.SetUserOption(Name::DoSplineResurface, true);
    // One user option sets two of the importer's: solids off and sheets on.
    importer.SetUserOption("TranslateSolidAsSheets", true);
    importer.SetUserOption("DoCheckTolmModel", true);
    mapImportOptions(importer);
    // Each starts as the opposite of what is expected, so a value that wasn't written fails.
    bool heal = true, solids = true, sheets = false, check = false;
    int resurface = 0;
    EXPECT_TRUE(internal("HealBody").GetValue(heal).IsSuccess() && !heal);
    // Set as a bool, read as an int: true becomes 1.
    EXPECT_TRUE(internal(Name::DoSplineResurface).GetValue(resurface).IsSuccess());
    EXPECT_EQ(resurface, 1);
    EXPECT_TRUE(internal(Name::Import_Mode_Solid_Tplgy).GetValue(solids).IsSuccess() && !solids);
    EXPECT_TRUE(internal(Name::Import_Mode_Solid_Tplgy_false_Trim).GetValue(sheets).IsSuccess() && sheets);
    EXPECT_TRUE(internal(Name::CheckBody).GetValue(check).IsSuccess() && check);
}

TEST(ProgressTest, AStepLeftByAnErrorReportsNoEnd) {
    VORNEventRecorder events;
    { Ko_TaskScope const task("TrimFaces"); }
    // The scope has closed by now, which is what sends the end.
    auto const ends = events.GetEvents<VORNEndTaskEvent>();
    ASSERT_EQ(ends.size(), 1u);
    EXPECT_EQ(ends[0].marker, "TrimFacesEnd");
    EXPECT_EQ(ends[0].task, "TrimFaces");
    EXPECT_EQ(ends[0].level, 50);
    events.Clear();
    EXPECT_ANY_THROW({
        Ko_StageScope const stage("Bodies", 1, 0.5, true);
        Ko_TaskScope const task("TrimFaces");
        throw 1;
    });
    // One start each for stage and task; the exception leaves out both ends.
    EXPECT_EQ(events.GetLines().size(), 2u);
}
