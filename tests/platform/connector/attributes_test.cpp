/*
 * Checks that names, colours, layers and other attributes reach kernel entities and can be read
 * back from them. They arrive from an exporter or through the setters, and then have to survive
 * copying, saving as text, restoring and merging. The fixture keeps its entities in a document,
 * which deletes them when the test ends. Counting the attributes on an entity shows whether a
 * second write replaced the first or was added to it.
 */
#include <gtest/gtest.h>

#include <string>

#include "platform/connector/attrib_transfer.h"
#include "platform/connector/tolm_document.h"
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/entities/copy.h"
#include "platform/kernel/entities/model_file.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/copying.h"
#include "tests/support/sample_bodies.h"

namespace {

using Transfer = Ko_AttribTransfer;

std::string text(VORNString const& string) { return static_cast<char const*>(VORNStringAsciiCharUtil(string)); }

// Counts attributes of any kind, so leftovers of foreign types show up as well.
int attributes_of(ENTITY const* entity) {
    int count = 0;
    for (ATTRIB const* one = entity->first_attribute(); one; one = one->next()) ++count;
    return count;
}

// A source entity with everything that can come over.
class Painted : public VORNAttributeExporter {
public:
    QEBIResult GetName(VORNIdentifier const&, VORNString& name) override { return name = "Größe", VORN_S_OK; }
    QEBIResult GetColor(VORNIdentifier const&, double* rgba) override {
        // Two of the components lie outside the range from 0 to 1. They have to arrive clamped:
        // 1.5 as 1.0 and -1.0 as 0.0.
        return rgba[0] = 0.25, rgba[1] = 1.5, rgba[2] = -1.0, rgba[3] = 1.0, VORN_S_OK;
    }
    QEBIResult GetShow(VORNIdentifier const&, bool& visible) override { return visible = false, VORN_S_OK; }
    QEBIResult GetLayer(VORNIdentifier const&, int& layer) override { return layer = 12, VORN_S_OK; }
    QEBIResult GetThickness(VORNIdentifier const&, double& thickness) override { return thickness = 0.5, VORN_S_OK; }
    // Above the largest signed 32-bit number, but still within an unsigned one.
    QEBIResult GetPID(VORNIdentifier const&, unsigned long& id) override { return id = 4000000000UL, VORN_S_OK; }
};

struct Attributes : testing::Test {
    template <class Entity>
    Entity* owned(Entity* entity) { // deleted at the end of the test
        // The call hands out the document's own list, not a copy. What is added here belongs to
        // the document from then on.
        ENTITY_LIST* list = nullptr;
        model->GetNativeEntityList(list);
        list->add(entity);
        return entity;
    }
    // Has to stand before body, whose initializer already calls owned and needs the document.
    VORNHandleOf<VORNTolmDocument> const model{new VORNTolmDocument};
    BODY* const body = owned(make_cube());
    // Takes just the address of mark, so it does not matter that mark is declared later and has no
    // value yet.
    VORNIdentifier const source{&mark, "", nullptr, "", {}};
    char mark = 0;
};

TEST_F(Attributes, ComeOverFromTheSourceAndStay) {
    Painted exporter;
    EXPECT_TRUE(Transfer::transferAttributes(body, source, &exporter, true));
    EXPECT_TRUE(Transfer::transferPIDAttribute(body, source, &exporter));
    EXPECT_FALSE(Transfer::transferPNameAttribute(body, source, &exporter)); // it has none
    int const count = attributes_of(body);
    Transfer::transferAttributes(body, source, &exporter, true); // replaces, never doubles
    EXPECT_EQ(attributes_of(body), count);

    BODY* copy = nullptr;
    ASSERT_TRUE(api_copy_body(body, copy).ok());
    ENTITY_LIST restored;
    // The text form goes through writing and reading, the copy above through the attributes' own
    // copying. The loop below asks the same of both and of the original.
    ASSERT_TRUE(restore_model_text(text_of(body), restored).ok());
    for (ENTITY* entity : {static_cast<ENTITY*>(body), static_cast<ENTITY*>(owned(copy)), owned(restored[0])}) {
        VORNString name;
        rgb_color color;
        // The starting values differ from the expected 0 and 12, so a getter that reports success
        // without writing is caught.
        int visible = 1, layer = 0;
        EXPECT_TRUE(Transfer::getLabel(entity, name));
        EXPECT_EQ(text(name), "Größe");
        EXPECT_TRUE(Transfer::getColor(entity, color));
        EXPECT_EQ(color.red(), 0.25);
        EXPECT_EQ(color.green(), 1.0);
        EXPECT_EQ(color.blue(), 0.0);
        EXPECT_TRUE(Transfer::getShow(entity, visible));
        EXPECT_EQ(visible, 0);
        EXPECT_TRUE(Transfer::getLayer(entity, layer));
        EXPECT_EQ(layer, 12);
        EXPECT_TRUE(Transfer::IsAttribPresent(entity, "ATTRIB_XTOLM_PID"));
        EXPECT_TRUE(Transfer::IsAttribPresent(entity, "ATTRIB_XTOLM_THICKNESS"));
    }

    EDGE* const edge = first_face(body)->loop()->start()->edge();
    int layer = 0;
    // The transfer succeeds on an edge as well, but leaves the layer out.
    EXPECT_TRUE(Transfer::transferAttributes(edge, source, &exporter, true));
    EXPECT_FALSE(Transfer::getLayer(edge, layer)); // it would keep the edge's vertices from being merged
}

TEST_F(Attributes, ReplaceWhatAReaderWouldFind) {
    VORNString name;
    new ATTRIB_GEN_STRING(body, "VORN_NAME", "from elsewhere"); // read before our own
    // An empty label is still a label. It has to remove the foreign attribute, or the getter would
    // go on finding "from elsewhere". One attribute remains, and it is ours.
    EXPECT_TRUE(Transfer::setLabel(body, ""));
    EXPECT_TRUE(Transfer::getLabel(body, name));
    EXPECT_TRUE(name.isEmpty());
    EXPECT_EQ(attributes_of(body), 1);

    new ATTRIB_COL(body, 3); // an index colour would win
    EXPECT_TRUE(Transfer::setColor(body, rgb_color(1, 0, 0), true, true));
    EXPECT_EQ(find_attrib(body, ATTRIB_TSL_TYPE, ATTRIB_COL_TYPE), nullptr);

    int number = 0;
    VORNString id;
    EXPECT_FALSE(Transfer::getID(body, number));
    // An identifier may be any text. "B-7" is no number, so the integer getter refuses it while
    // the string getter returns it.
    Transfer::SetStringAttrib(body, "ATTRIB_XTOLM_ID", "B-7", true, 2, 1, 1, 2, false);
    EXPECT_FALSE(Transfer::getID(body, number));
    EXPECT_TRUE(Transfer::getID(body, id));
    EXPECT_EQ(text(id), "B-7");
    // The number replaces the text under the same name and can be read in both forms.
    EXPECT_TRUE(Transfer::setID(body, 7));
    EXPECT_TRUE(Transfer::getID(body, id));
    EXPECT_EQ(text(id), "7");

    // The character does not fit into a narrow string, so the attribute has to be of the wide
    // kind.
    Transfer::SetStringAttrib(body, "note", "面", false, 2, 1, 1, 2, true);
    EXPECT_TRUE(is_ATTRIB_GEN_WSTRING(find_named_attribute(body, "note")));
}

TEST_F(Attributes, TellWhatAGroupIsFor) {
    auto* const group = owned(new QEBGROUP);
    bool layer = false, set = false;
    Transfer::VORNTolmGroupType type{};
    // With two arguments the result tells whether the group has a kind, and the answer itself goes
    // into the reference. With one argument the result is the answer.
    EXPECT_FALSE(Transfer::isLayer(group, layer)); // of no kind at all
    Transfer::setGroupType(group, Transfer::SelectionSetGroup);
    EXPECT_TRUE(Transfer::isLayer(group, layer));
    EXPECT_FALSE(layer);
    // Adds a second kind beside the first, whereas setGroupType replaces whatever was there. Asked
    // for a single type, the group names the one it got first.
    Transfer::addGroupType(group, Transfer::LayerGroup);
    EXPECT_TRUE(Transfer::isLayer(group, layer) && Transfer::isSelectionSet(group, set));
    EXPECT_TRUE(layer && set);
    EXPECT_TRUE(Transfer::isLayer(group) && Transfer::isSelectionSet(group) && !Transfer::isLayerFilter(group));
    EXPECT_TRUE(Transfer::getGroupType(group, type));
    EXPECT_EQ(type, Transfer::SelectionSetGroup);
    Transfer::setGroupType(group, Transfer::NoteGroup);
    // The variable is still true from above, so false here proves that it was written.
    Transfer::isLayer(group, layer);
    EXPECT_FALSE(layer);
    EXPECT_FALSE(Transfer::isQEBCollection(group));
    EXPECT_TRUE(Transfer::isQEBCollection(owned(new QEBCOLLECTION)));
}

TEST_F(Attributes, OfNothingAreNothing) {
    Painted exporter;
    VORNString name;
    EXPECT_FALSE(Transfer::setLabel(nullptr, "x"));
    EXPECT_FALSE(Transfer::getLabel(nullptr, name));
    EXPECT_FALSE(Transfer::transferAttributes(body, source, nullptr, true));
    EXPECT_FALSE(Transfer::transferAttributes(body, VORNIdentifier(), &exporter, true));
    // The refused transfers must not leave half of the attributes behind.
    EXPECT_EQ(attributes_of(body), 0);
}

TEST_F(Attributes, LeadBackToTheSourceObject) {
    Painted exporter;
    // The attribute holds a bare address, which means something in this process alone. A copy
    // keeps it; a restored entity gets null.
    new VORN_SOURCE_OBJECT_ATTRIB(body, "entity source", &mark);
    ENTITY* copy = nullptr;
    ASSERT_TRUE(api_copy_entity(body, copy).ok());
    ENTITY_LIST restored;
    ASSERT_TRUE(restore_model_text(text_of(body), restored).ok());
    auto const value = [](ENTITY* entity) {
        return dynamic_cast<VORN_SOURCE_OBJECT_ATTRIB&>(*find_named_attribute(entity, "entity source")).value();
    };
    EXPECT_EQ(value(owned(copy)), &mark);
    EXPECT_EQ(value(owned(restored[0])), nullptr); // another process has no such object

    // Both entities name the same source, so merging adds nothing to the one attribute.
    merge_attrib(copy, body); // of one object
    EXPECT_EQ(attributes_of(copy), 1);
    // The restored body now has two sources, null and this one. Neither equals the copy's, so the
    // merge keeps both: 1 + 2 = 3.
    new VORN_SOURCE_OBJECT_ATTRIB(restored[0], "entity source", &exporter);
    merge_attrib(copy, restored[0]); // of two more
    EXPECT_EQ(attributes_of(copy), 3);
}

} // namespace
