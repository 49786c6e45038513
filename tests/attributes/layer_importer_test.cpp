/*
 * Tests how layers of a source become groups and how entities are put into them. transfer() enters
 * an entity's layer number in the source's map and hands the entity to the importer, which asks
 * the source for the number, finds or makes the group and, where its look is still to be fetched,
 * asks for that too. membersOf() reads the outcome, and the source's count of questions shows how
 * often a layer was completed. Source, importer and two bodies are new for each test.
 */
#include <gtest/gtest.h>

#include <map>

#include "attributes/VORNTolmLayerImporter.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/framework/documents/attribute_exporter.h"
#include "tests/support/sample_bodies.h"

namespace {

// Entities stand on layers by their address. Counts how often it is asked for what a layer looks like.
class LayeredSource : public VORNUMBAttributeExporter {
public:
    QEBIResult GetLayer(VORNIdentifier const& id, int& number) override {
        auto const found = layers.find(id.GetNativeEntity());
        number = found == layers.end() ? 0 : found->second; // 0 says nothing beside a failure
        if (found == layers.end()) return VORN_E_ERROR;
        return VORN_S_OK;
    }
    QEBIResult GetLayerName(VORNIdentifier const&, VORNString& name) const override { return nameTo(name); }
    QEBIResult GetLayerColor(VORNIdentifier const&, double* rgba) const override { return colourTo(rgba); }
    QEBIResult GetLayerState(VORNIdentifier const&, bool& current) const override { return stateTo(current); }
    QEBIResult GetLayerName(int, VORNString& name) const override { return nameTo(name); }
    QEBIResult GetLayerColor(int, double* rgba) const override { return colourTo(rgba); }
    QEBIResult GetLayerState(int, bool& current) const override { return stateTo(current); }
    using VORNUMBAttributeExporter::GetLayerName;

    std::map<void*, int> layers;
    bool IsCorvaneExporter() override { return isOurs; }

    // When false, layers are still made and filled, but the source is not asked for their names.
    bool isOurs = true;
    bool isCurrent = true;
    mutable int questions = 0;

private:
    // Of name, colour and state just the name is counted, so completing one layer raises the count
    // by one.
    QEBIResult nameTo(VORNString& name) const { return name = "walls", ++questions, VORN_S_OK; }
    QEBIResult colourTo(double* rgba) const {
        // Two of these lie outside 0 to 1; on the layer 1.5 must arrive as 1.0 and -0.2 as 0.0.
        rgba[0] = 1.5, rgba[1] = -0.2, rgba[2] = 0.5;
        return VORN_S_OK;
    }
    QEBIResult stateTo(bool& current) const { return current = isCurrent, VORN_S_OK; }
};

class LayerImporterTest : public testing::Test {
protected:
    QEBIResult transfer(ENTITY* entity, int number, int ownerLayer = -1) {
        source.layers[entity] = number;
        return importer.transferLayer(entity, {entity, "", nullptr, "", {}}, &source, nullptr, ownerLayer);
    }
    // A layer that does not exist gives an empty list, so tests can ask for members without
    // checking first. The list is static because a reference to it is returned.
    ENTITY_LIST const& membersOf(int number) {
        static ENTITY_LIST const none;
        QEBGROUP* layer = nullptr;
        return importer.GetLayer(number, layer).IsSuccess() ? layer->members() : none;
    }

    LayeredSource source;
    VORNTolmLayerImporter importer;
    BODY* const a = make_cube();
    BODY* const b = make_cube();
};

TEST_F(LayerImporterTest, EntitiesOfOneLayerShareAGroupThatLooksAsInTheSource) {
    EXPECT_EQ(transfer(a, 7), VORN_S_OK);
    EXPECT_EQ(transfer(b, 7), VORN_S_OK);
    EXPECT_EQ(importer.getLayerList().count(), 1);
    EXPECT_EQ(entries_of(membersOf(7)), (std::vector<ENTITY*>{a, b}));
    EXPECT_EQ(source.questions, 1);

    QEBGROUP* layer = nullptr;
    ASSERT_EQ(importer.GetLayer(VORNString("walls"), layer), VORN_S_OK);
    rgb_color colour;
    bool isCurrent = false;
    EXPECT_TRUE(Ko_AttribTransfer::isLayer(layer));
    EXPECT_TRUE(Ko_AttribTransfer::getCurrent(layer, isCurrent) && isCurrent);
    EXPECT_TRUE(Ko_AttribTransfer::getColor(layer, colour));
    EXPECT_EQ(std::vector({colour.red(), colour.green(), colour.blue()}), std::vector({1.0, 0.0, 0.5}));
}

TEST_F(LayerImporterTest, OnlyAnEntityOnALayerOfItsOwnIsPlaced) {
    struct Case {
        int number, ownerLayer;
        bool isPlaced;
    };
    // An owner on -1 or on 4 leaves the entity to be placed on its own layer 5. An owner already
    // on 5 or given as -2 stops that, and so does a number of -1 for the entity itself.
    for (Case const& each : {Case{5, -1, true}, {5, 4, true}, {5, 5, false}, {5, -2, false}, {-1, -1, false}}) {
        SCOPED_TRACE(testing::Message() << each.number << " in " << each.ownerLayer);
        BODY* const body = make_cube();
        transfer(body, each.number, each.ownerLayer);
        EXPECT_EQ(membersOf(5).lookup(body) >= 0, each.isPlaced);
    }
    EXPECT_EQ(importer.getLayerList().count(), 1);
    EXPECT_EQ(importer.transferLayer(a, {b, "", nullptr, "", {}}, &source, nullptr, -1), VORN_E_FAIL); // on none
    EXPECT_EQ(importer.transferLayer(a, {}, &source, nullptr, -1), VORN_E_FAIL);
}

TEST_F(LayerImporterTest, LayersOfTheDocumentAreTakenUpAndCompletedOnce) {
    VORNDynamicArray<QEBGROUP*> known;
    VORNHashMap<QEBGROUP*, bool> complete;
    // Number 3 stands twice in the list, and the first of the two has to receive the entities: its
    // own cube and both bodies make three members.
    for (int const number : {3, 4, 3}) known.add(decorate({make_cube()}, {.layer = number}).front());
    // False marks a look still to be fetched: the first transfer asks for it, the second no longer
    // does.
    complete.Add(known[0], false);
    importer.setLayerList(known);
    importer.setLayerAttMap(&complete);

    transfer(a, 3);
    transfer(b, 3);
    EXPECT_EQ(source.questions, 1);
    EXPECT_EQ(known[0]->members().count(), 3);
    transfer(make_cube(), 4); // not in the map
    EXPECT_EQ(source.questions, 1);
    EXPECT_EQ(importer.getLayerList().count(), 3);
}

TEST_F(LayerImporterTest, AnotherFamilysSourceKnowsNumbersOnly) {
    source.isOurs = false;
    importer.addLayer(new QEBGROUP, 8, &source);
    transfer(a, 9);
    EXPECT_EQ(membersOf(9).count(), 1);
    EXPECT_EQ(source.questions, 0);
    source.isOurs = true;
    transfer(b, 8); // a layer made by number is still to be completed, one made for an entity is not
    transfer(b, 9);
    EXPECT_EQ(source.questions, 1);
}

TEST_F(LayerImporterTest, LayersAreMadeByNumberAndOneIsCurrent) {
    int current = 0;
    EXPECT_EQ(importer.GetCurrentLayer(current), VORN_E_NOTHING_DONE);
    // No layers at all and layers of which none is current are told apart: first
    // VORN_E_NOTHING_DONE, then VORN_E_FAIL.
    source.isCurrent = false;
    for (int const number : {8, 9}) EXPECT_EQ(importer.addLayer(new QEBGROUP, number, &source), VORN_S_OK);
    EXPECT_EQ(importer.addLayer(nullptr, 1, &source), VORN_E_FAIL);
    EXPECT_EQ(importer.GetCurrentLayer(current), VORN_E_FAIL);
    EXPECT_EQ(importer.SetCurrentLayer(9), VORN_S_OK);
    EXPECT_EQ(importer.GetCurrentLayer(current), VORN_S_OK);
    EXPECT_EQ(current, 9);

    // It stands third in the list, yet GetIthLayer(2) refuses it for want of a number;
    // AttachLayerAttributes() below gives it 10.
    importer.addLayer(new QEBGROUP); // has no number
    QEBGROUP* layer = nullptr;
    EXPECT_EQ(importer.GetIthLayer(1, layer), VORN_S_OK);
    EXPECT_EQ(importer.GetIthLayer(2, layer), VORN_E_FAIL);
    EXPECT_EQ(layer, nullptr);
    EXPECT_EQ(importer.AttachLayerAttributes({a, "", nullptr, "", {}}, importer.getLayerList()[2], &source, 10),
              VORN_S_OK);
    EXPECT_EQ(importer.GetLayer(10, layer), VORN_S_OK);

    // The layer number now comes from the entity itself: 8 exists and is filled, 12 has to be
    // made.
    Ko_AttribTransfer::setLayer(a, 8);
    Ko_AttribTransfer::setLayer(b, 12);
    EXPECT_EQ(importer.AddEntityToGroup(a), VORN_S_OK);
    EXPECT_EQ(importer.AddEntityToGroup(b), VORN_S_OK);
    EXPECT_EQ(membersOf(8).lookup(a), 0);
    EXPECT_EQ(membersOf(12).lookup(b), 0);
}

} // namespace
