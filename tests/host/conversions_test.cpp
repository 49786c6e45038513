/*
 * Converts documents between units and settings and checks what arrives in the target. The tests
 * wrap entities with documentOf, pass the document to convert together with the options they wish
 * for, and read the result through entitiesOf. Bodies are compared by shape and looks, points and
 * groups by what the lists contain, and parts by the links that the source keeps to the target.
 * Two tests also count the living undoable objects before and after, so that a conversion can't
 * leave anything behind.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "platform/connector/attrib_transfer.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/documents/links.h"
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/runtime/undo.h"
#include "tests/host/converting.h"
#include "tests/support/body_variants.h"
#include "tests/support/same_bodies.h"

namespace {

using Name = VORNOptionName;

// Keeps the order of the list, on which the comparison by pairs in expectSameModel relies.
std::vector<BODY*> bodiesOf(ENTITY_LIST const& entities) {
    std::vector<BODY*> bodies;
    for (ENTITY* const entity : entities)
        if (is_BODY(entity)) bodies.push_back(static_cast<BODY*>(entity));
    return bodies;
}

// Name, colour and layer, as a line.
std::string describe(BODY* body, ENTITY_LIST const& entities) {
    VORNString name;
    rgb_color colour;
    std::ostringstream text;
    Ko_AttribTransfer::getLabel(body, name);
    Ko_AttribTransfer::getColor(body, colour);
    text << VORNStringAsciiCharUtil(name) << ", colour " << colour.red() << ' ' << colour.green() << ' '
         << colour.blue() << ", layer";
    // Only layers that are in the given list count, and their numbers appear in its order. The
    // number is read last, once the group is known to be a layer that has the body as a member.
    for (ENTITY* const entity : entities)
        if (int id = -1; is_QEBGROUP(entity) && Ko_AttribTransfer::isLayer(entity) &&
                         static_cast<QEBGROUP*>(entity)->members().lookup(body) >= 0 &&
                         Ko_AttribTransfer::getID(entity, id))
            text << ' ' << id;
    return text.str();
}

void expectSameModel(ENTITY_LIST const& was, ENTITY_LIST const& is, double scale) {
    std::vector<BODY*> const before = bodiesOf(was), now = bodiesOf(is);
    // Stops here on a mismatch, since the loop would otherwise read past the end of the shorter
    // list.
    ASSERT_EQ(now.size(), before.size());
    for (std::size_t i = 0; i < now.size(); ++i) {
        SCOPED_TRACE(describe(before[i], was));
        EXPECT_EQ(describe(now[i], is), describe(before[i], was));
        expectSameBody(before[i], now[i], scale);
    }
}

TEST_F(ConversionsTest, EveryKindOfBodyComesBackWithItsLooks) {
    ENTITY_LIST const samples = decorated_samples();
    // The scale is what a length must be multiplied by on arrival: 1 inch becomes 25.4
    // millimetres, 1 millimetre becomes 0.001 metres.
    for (auto const& [from, to, scale] : {std::tuple(VORNUnitMillimetre, VORNUnitMillimetre, 1.0),
                                          {VORNUnitInch, VORNUnitMillimetre, 25.4},
                                          {VORNUnitMillimetre, VORNUnitMetre, 0.001}}) {
        SCOPED_TRACE(scale);
        std::initializer_list<Wish> const looks = {{Name::TranslateAttributes, true},
                                                   {Name::TranslateLayersAndFilters, true}};
        Document const once = convert(documentOf(samples, from), to, looks);
        expectSameModel(samples, entitiesOf(once), scale);
        // Source and target now have the same unit, so the expected scale is 1 whatever the first
        // conversion did.
        Document const twice = convert(documentOf(entitiesOf(once), to), to, looks); // changes nothing more
        expectSameModel(entitiesOf(once), entitiesOf(twice), 1.0);
    }
}

// Points of a set, as its document shows them: those of the groups that own them, or free ones.
std::vector<double> pointsOf(ENTITY_LIST entities) {
    std::vector<double> places;
    add_owned_members(entities);
    for (ENTITY* const entity : entities) {
        ENTITY_LIST vertices;
        // A collection is passed over because its members are already in the list themselves.
        // Asking it too could count them twice.
        if (!is_QEBCOLLECTION(entity)) api_get_vertices(entity, vertices);
        for (ENTITY* const vertex : vertices) places.push_back(static_cast<VERTEX*>(vertex)->geometry()->coords().x);
    }
    // Sorted, so that the result doesn't depend on the order in which members and vertices are
    // listed.
    std::ranges::sort(places);
    return places;
}

TEST_F(ConversionsTest, PointsOfASetArriveAndStayWithTheirSet) {
    auto* const set = new QEBGROUP;
    set->set_collection_save_behavior(1);
    std::vector<double> places;
    for (int i = 0; i < 50; ++i) {
        set->add_member(vertex_at({double(i), 0, 0}));
        places.push_back(i);
    }
    // Counted with the set and its points already made, so these belong to the expected number.
    long const before = undoable::living();
    for (char const* const translator : {"Elsewhere", "XTolm"}) // built anew, and copied
        for (bool const areWanted : {true, false}) {
            SCOPED_TRACE(testing::Message() << translator << areWanted);
            {
                // The inner block ends the life of both documents before the objects are counted
                // again. The cube gives the target something to hold when the points are left out,
                // and its 8 corners are then the only vertices to be found.
                ENTITY_LIST const entities = list_of({set, areWanted ? nullptr : make_cube()});
                Document const source = documentOf(entities, VORNUnitMillimetre, translator);
                Document const target = convert(source, VORNUnitMillimetre, {{Name::TranslateFreePoints, areWanted}});
                EXPECT_EQ(pointsOf(entitiesOf(target)).size(), areWanted ? places.size() : 8u); // the cube's
                // The original set must still have all its points, whether or not they were wanted
                // in the target.
                EXPECT_EQ(pointsOf(list_of({set})), places);
                // The cube was made after the first count, so it has to go before the second one.
                if (!areWanted) entities[1]->lose();
            }
            EXPECT_EQ(undoable::living(), before);
        }
}

// The source can't insist on points that the user doesn't want.
TEST_F(ConversionsTest, PointBodiesComeUnlessTheUserLeavesThemOut) {
    for (bool const areWanted : {true, false}) {
        ENTITY_LIST const entities = list_of({make_cube(), make_point({1, 2, 3})});
        Document const target = convert(documentOf(entities, VORNUnitMillimetre), VORNUnitMillimetre,
                                        {{Name::TranslateFreePoints, areWanted}});
        // The cube arrives in both cases, and only the point depends on the option.
        EXPECT_EQ(entitiesOf(target).count(), areWanted ? 2 : 1);
    }
}

// Its faces may have been split, and its edges replaced. The blocks come as two bodies.
TEST_F(ConversionsTest, AHostFindsWhatBecameOfEachPartThoughACopyWentOut) {
    Ko_OptionDoc::SplitPeriodicPreProcess->SetValue(true);
    Ko_OptionDoc::UnstitchNMEdge->SetValue(true);
    for (auto* const make : {make_cube, make_spun, make_ring, make_touching_blocks}) {
        BODY* const body = make();
        // The whole body is kept as text, to show below that splitting and replacing happened to
        // the copy and left the original alone.
        std::string const before = text_of(body);
        Document const source = documentOf(list_of({body}), VORNUnitMillimetre);
        Document const target = convert(source, VORNUnitMillimetre, {{Name::ConvertSpline, true}});
        EXPECT_EQ(text_of(body), before);
        VORNRepLinker* links = nullptr;
        source->GetRepLinker(links, false);
        // The body itself is a part as well, followed by its faces, edges and vertices. Each of
        // them must lead to something in the target.
        ENTITY_LIST parts = list_of({body});
        api_get_faces(body, parts);
        api_get_edges(body, parts);
        api_get_vertices(body, parts);
        for (ENTITY* const part : parts) {
            VORNIdentifiers arrived;
            links->GetFirstLinkedEntity({part, "", nullptr, "", {}}, arrived);
            EXPECT_GT(arrived.count(), 0) << part->type_name();
            double area = 0;
            // A face that was split has several successors, so their areas are added up before
            // they are compared with the original.
            for (int i = 0; i < arrived.count(); ++i) {
                auto* const entity = static_cast<ENTITY*>(arrived[i].GetNativeEntity());
                ENTITY* whole = entity;
                while (whole->owner()) whole = whole->owner();
                // The topmost owner must be listed in the target, or the link would lead to
                // something that the host can't reach there.
                EXPECT_GE(entitiesOf(target).lookup(whole), 0);
                area += areaOf(entity);
            }
            // The tolerance is relative to the area found, so parts without any area must match
            // exactly.
            EXPECT_NEAR(area, areaOf(part), 1e-4 * area) << part->type_name();
        }
    }
}

// A copy lies in copies of all groups of the original. Nobody would find those that the document doesn't list.
TEST_F(ConversionsTest, CopiedBodiesLieInNoHiddenGroups) {
    BODY* const body = make_cube();
    std::vector<QEBGROUP*> const groups = decorate({body, first_face(body)}, {.layer = 3, .selection_set = "seals"});
    auto* const filter = new QEBGROUP;
    Ko_AttribTransfer::setGroupType(filter, Ko_AttribTransfer::LayerFilterGroup);
    // The filter holds the layer and not the body, so it is a group that can only be reached
    // through another group.
    filter->add_member(groups[0]);
    // Taken after all original groups exist, so that only copies left behind would raise it.
    long const before = undoable::living();
    for (bool const withLayers : {true, false}) {
        Document const target = convert(documentOf(list_of({body}), VORNUnitMillimetre, "XTolm"), VORNUnitMillimetre,
                                        {{Name::TranslateLayersAndFilters, withLayers}});
        ENTITY_LIST const arrived = entitiesOf(target);
        // With layers, the body is followed by its layer. The selection set and the filter are not
        // in the list, so no copies of them may show up below.
        ASSERT_EQ(arrived.count(), withLayers ? 2 : 1);
        for (ENTITY* const entity : {arrived[0], static_cast<ENTITY*>(first_face(static_cast<BODY*>(arrived[0])))}) {
            ENTITY_LIST known;
            api_ct_return_groups(entity, known);
            // The body and its first face are in the copied layer and in no other group, or in
            // none at all if layers weren't wanted.
            EXPECT_EQ(entries_of(known), withLayers ? std::vector{arrived[1]} : std::vector<ENTITY*>());
            for (ENTITY* const layer : known) EXPECT_EQ(find_attrib(layer, ATTRIB_QEBCOLLECTION_TYPE), nullptr);
        }
    }
    // Each target has ended with its round of the loop, so the copied bodies and groups must be
    // gone too.
    EXPECT_EQ(undoable::living(), before);
}

} // namespace
