/*
 * Tests attributes hung on kernel entities, from two sides. Saved records are restored, compared
 * by type and by text, copied and compared again, and a body carrying such attributes is put
 * through damaged models. Marks are then set, asked for and deleted through the static calls of
 * AttPV_Mark, which find a mark by entity and marker together. The fixture takes two markers and a
 * new vertex for each test, so marks of one test do not reach the next.
 */
#include <gtest/gtest.h>

#include "attributes/VORNVDAHuskAttrib.h"
#include "attributes/ko_attmark.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/model_file.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/modelling/splitting.h"
#include "tests/support/damaged_models.h"
#include "tests/support/sample_bodies.h"

namespace {

// Attributes that older models hold: what stands in a file comes back from there and from copies.
TEST(PersistedAttributesTest, ComeBackFromFilesAndCopies) {
    struct Row {
        char const* record;
        int type, above;
    };
    // The row of the long text keeps just a pointer, so the string must outlive the loop.
    std::string const longText(500, 'x'),
        longPath = "@attrib_vda:3 @attrib_prav_vda:2 @attrib:1 #- 7 \"" + longText + "\"";
    // Text, empty text and no text at all are three different records, and each must come back as
    // it was. `above` is the class one step up, the second name in the record: for AttPV_Mark that
    // is AttPV_Mivex.
    for (auto const& [record, type, above] :
         {Row{"@attrib_vda:3 @attrib_prav_vda:2 @attrib:1 #- 7 \"abc\"", ATTRIB_VDA_TYPE, ATTRIB_PRAV_VDA_TYPE},
          Row{"@attrib_vda:3 @attrib_prav_vda:2 @attrib:1 #- 7 \"\"", ATTRIB_VDA_TYPE, ATTRIB_PRAV_VDA_TYPE},
          Row{"@attrib_vda:3 @attrib_prav_vda:2 @attrib:1 #- 7", ATTRIB_VDA_TYPE, ATTRIB_PRAV_VDA_TYPE},
          Row{longPath.c_str(), ATTRIB_VDA_TYPE, ATTRIB_PRAV_VDA_TYPE},
          Row{"@attrib_prav_vda:2 @attrib:1 #-", ATTRIB_PRAV_VDA_TYPE, ATTRIB_TYPE},
          Row{"@Attrib_Mivex_Geometric:2 @attrib:1 #-", ATTRIB_MIVEX_GEOMETRIC_TYPE, ATTRIB_TYPE},
          Row{"@AttPV_Mivex:3 @Attrib_Mivex_Geometric:2 @attrib:1 #-", AttPV_Mivex_TYPE, ATTRIB_MIVEX_GEOMETRIC_TYPE},
          Row{"@AttPV_Mark:4 @AttPV_Mivex:3 @Attrib_Mivex_Geometric:2 @attrib:1 #-", AttPV_Mark_TYPE,
              AttPV_Mivex_TYPE}}) {
        ENTITY* const restored = restore_record(record);
        EXPECT_EQ(restored->identity(), type) << record;
        EXPECT_EQ(restored->identity(-1), above) << record;
        EXPECT_EQ(record_text(restored), record);
        ENTITY* copy = nullptr;
        EXPECT_TRUE(api_copy_entity(restored, copy).ok());
        // The copy is read after its original is gone, so text that it had merely borrowed could
        // not pass unnoticed.
        restored->lose();
        EXPECT_EQ(record_text(copy), record);
    }
}

TEST(PersistedAttributesTest, DamagedFilesDoNoHarm) {
    auto* const body = new BODY;
    new ATTRIB_VDA(body, "abc", 7);
    new ATTRIB_VDA(body, nullptr, 8);
    new AttPV_Mivex(body);
    new AttPV_Mark(body, Gk_Marker::Next());
    try_damaged_models({model_text(list_of({body}))}, [](ENTITY_LIST const& entities) {
        for (ENTITY* entity : entities)
            if (is_BODY(entity)) {
                model_text(list_of({entity}));
                entity->lose();
            }
    });
}

class MarkTest : public testing::Test {
protected:
    Gk_Marker const seen_ = Gk_Marker::Next(), done_ = Gk_Marker::Next();
    VERTEX* const vertex_ = new VERTEX;
    int first_ = 1, second_ = 2;
};

TEST_F(MarkTest, MarksOfDifferentMarkersStandAlone) {
    // Setting a mark twice may not stack two, or the single deleteMark() below would leave one
    // behind.
    for (int times = 0; times < 2; ++times) AttPV_Mark::setMark(vertex_, seen_);
    AttPV_Mark::setMark(vertex_, done_);
    AttPV_Mark::deleteMark(vertex_, seen_);
    EXPECT_FALSE(AttPV_Mark::testMark(vertex_, seen_));
    EXPECT_TRUE(AttPV_Mark::testMark(vertex_, done_));
}

TEST_F(MarkTest, KeepsThePointerThatItWasMadeWith) {
    AttPV_Mark::setPtr(vertex_, seen_, &first_);
    AttPV_Mark::setPtr(vertex_, seen_, &second_);
    EXPECT_EQ(AttPV_Mark::getPtr(vertex_, seen_), &first_);
    // Passing null takes the mark away altogether.
    AttPV_Mark::setPtr(vertex_, seen_, nullptr);
    EXPECT_FALSE(AttPV_Mark::testMark(vertex_, seen_));
    AttPV_Mark::setMark(vertex_, seen_);
    // A mark made without a pointer goes on having none, so a null from getPtr() does not mean
    // that the entity is unmarked.
    AttPV_Mark::setPtr(vertex_, seen_, &first_);
    EXPECT_EQ(AttPV_Mark::getPtr(vertex_, seen_), nullptr);
}

TEST_F(MarkTest, FollowsItsEntityThroughSplitsAndMerges) {
    FACE* const face = first_face(make_patch());
    AttPV_Mark::setPtr(face, seen_, &first_);
    ASSERT_TRUE(api_split_face(face, 1, 0, 0.3).ok());
    ASSERT_TRUE(face->next());
    // The piece split off inherits the mark but not the pointer, which stays with the first face.
    EXPECT_TRUE(AttPV_Mark::testMark(face->next(), seen_));
    EXPECT_EQ(AttPV_Mark::getPtr(face->next(), seen_), nullptr);
    EXPECT_EQ(AttPV_Mark::getPtr(face, seen_), &first_);

    AttPV_Mark::setPtr(vertex_, seen_, &second_);
    auto *const free = new VERTEX, *const marked = new VERTEX;
    AttPV_Mark::setPtr(marked, seen_, &first_);
    merge_attrib(marked, vertex_);
    EXPECT_EQ(AttPV_Mark::getPtr(marked, seen_), &first_) << "the survivor's own mark stays";
    // A survivor without a mark takes over the other's, pointer included.
    merge_attrib(free, marked);
    EXPECT_EQ(AttPV_Mark::getPtr(free, seen_), &first_);
}

TEST_F(MarkTest, NothingIsNeverMarked) {
    AttPV_Mark::setMark(nullptr, seen_);
    AttPV_Mark::setPtr(nullptr, seen_, &first_);
    AttPV_Mark::deleteMark(nullptr, seen_);
    EXPECT_FALSE(AttPV_Mark::testMark(nullptr, seen_));
    EXPECT_EQ(AttPV_Mark::getPtr(nullptr, seen_), nullptr);
}

} // namespace
