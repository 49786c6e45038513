/*
 * Checks the old IGES attributes in three respects: how they are saved, restored and copied, which
 * of them follow an entity through splitting and merging, and how they are converted into named
 * attributes. Most tests write an attribute as text with record, restore it, and compare texts
 * again afterwards. For the conversion saidOf reduces an entity's attribute chain to one line.
 * Some tests provoke failures on purpose, with damaged files or with a kernel test plan, and check
 * what is left.
 */
#include <gtest/gtest.h>

#include "attributes/VORNIGESHuskAttrib.h"
#include "attributes/VORNTolmBRepAttribTransfer.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/model_file.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/support/damaged_models.h"
#include "tests/support/sample_bodies.h"

namespace {

// Spells out an attribute as it stands in a file. The kind layer with the values 7 0 ends in "#- 7
// 0"; without values the text stops at "#-", with no blank after it.
std::string record(std::string const& kind, std::string const& values) {
    return "@attrib_prav_iges_" + kind + ":3 @attrib_prav_iges:2 @attrib:1 #-" + (values.empty() ? "" : " " + values);
}

struct Stored {
    char const *kind, *values;
    // Rows that leave this out expect the values back unchanged.
    char const* again = values; // as the attribute is saved next time
};

// Rows with a third text show what isn't kept: twelve listed layers are cut to ten, a label to 15
// characters and a colour name to 31. Colour number 3 replaces the stored mixture by 0 1 0, while
// number 9 keeps its own.
Stored const stored[] = {
    {"layer", "7 0"},
    {"layer", "2 1 5 -1"},
    {"layer", "0 1"},
    {"layer", "-2 1"},
    {"layer", "3 5", "3 0"},
    {"layer", "12 1 1 2 3 4 5 6 7 8 9 10 11 12", "10 1 1 2 3 4 5 6 7 8 9 10"},
    {"label", "5 \"fifteen letters\""},
    {"label", "5 \"fifteen letters and more than sixteen\"", "5 \"fifteen letters\""},
    {"color", "3 0.2 0.2 0.2 \"\"", "3 0.0 1.0 0.0 \"\""},
    {"color", "9 0.2 0.4 0.6 \"a name that is longer than its field of 32\"",
     "9 0.2 0.4 0.6 \"a name that is longer than its \""},
    {"LINEWEIGHT", "2.5"},
    {"de_entry", "17"},
    {"linefont", "4"},
    {"tolm_surf_range", ""},
    {"surf_range", ""},
    {"srfmap", ""},
};

TEST(IgesAttributesTest, ComeBackFromFilesAndCopies) {
    for (auto const& [kind, values, again] : stored) {
        ENTITY* const attribute = restore_record(record(kind, values));
        EXPECT_TRUE(is_ATTRIB_PRAV_IGES(attribute));
        EXPECT_EQ(record_text(attribute), record(kind, again));
        ENTITY* copy = nullptr;
        EXPECT_TRUE(api_copy_entity(attribute, copy).ok());
        // The copy is compared with the shortened values too, so saving and copying have to agree.
        EXPECT_EQ(record_text(copy), record(kind, again));
    }
}

TEST(IgesAttributesTest, DamagedFilesDoNoHarm) {
    // One body carries an attribute of each row, so a single model text exposes all of them to the
    // damage.
    auto* const body = new BODY;
    for (auto const& [kind, values, again] : stored)
        static_cast<ATTRIB*>(restore_record(record(kind, values)))->move(body);
    // Nothing is expected of the outcome; converting, saving and deleting whatever could be
    // restored just has to get through.
    try_damaged_models({model_text(list_of({body}))}, [](ENTITY_LIST const& entities) {
        for (ENTITY* entity : entities) {
            if (!is_BODY(entity)) continue;
            VORNTolmBRepAttribTransfer::transferOldIgesHuskAttributesRecursively(static_cast<BODY*>(entity));
            model_text(list_of({entity}));
            entity->lose();
        }
    });
}

// Of all of them only the directory entry and the ranges follow when single entities are split, copied or merged.
TEST(IgesAttributesTest, GoAlongWithPiecesOrStayBehind) {
    auto* const old = new VERTEX;
    new ATTRIB_PRAV_IGES_DE_ENTRY(old, 17);
    new ATTRIB_PRAV_IGES_LAYER(old);
    new ATTRIB_PRAV_IGES_LABEL(old);
    new ATTRIB_PRAV_IGES_COLOR(old);
    new ATTRIB_PRAV_IGES_LINEFONT(old);
    new ATTRIB_PRAV_IGES_LINEWEIGHT(old);
    (new ATTRIB_PRAV_IGES_SURF_RANGE(old))->v_range = QEBinterval(2, 3);
    using Hand = void (*)(ENTITY * from, ENTITY * to);
    // The casts bring all three to one pointer type. The last needs a lambda because merge_attrib
    // takes the receiving entity first.
    for (Hand hand :
         {Hand(split_attrib), Hand(copy_attrib), Hand([](ENTITY*from, ENTITY*to) { merge_attrib(to, from); })}) {
        auto* const other = new VERTEX;
        hand(old, other);
        // The new vertex must have exactly two attributes, the directory entry and then the range.
        // The type checks are assertions because the casts after them rely on them.
        ATTRIB* const entry = find_attrib(other);
        ASSERT_TRUE(is_ATTRIB_PRAV_IGES_DE_ENTRY(entry));
        EXPECT_EQ(static_cast<ATTRIB_PRAV_IGES_DE_ENTRY*>(entry)->de_number, 17);
        ASSERT_TRUE(is_ATTRIB_PRAV_IGES_SURF_RANGE(entry->next()));
        EXPECT_EQ(static_cast<ATTRIB_PRAV_IGES_SURF_RANGE*>(entry->next())->v_range.high(), 3);
        EXPECT_EQ(entry->next()->next(), nullptr);
    }
}

TEST(IgesAttributesTest, KeepTenLayersAtMost) {
    int twelve[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12};
    ATTRIB_PRAV_IGES_LAYER many, one;
    // Has the number 10 but no list of layers, and so must not equal the attribute with ten listed
    // layers.
    one.layer_number = 10;
    many.set_mult_layer(12, twelve);
    EXPECT_FALSE(many == one);
    api_block([&](api_block_state& block) {
        many.set_mult_layer(1, twelve + 1);
        EXPECT_EQ(many.layers().size(), 1u);
        // The failing outcome makes the block undo its changes. The single layer set inside is
        // gone afterwards and the ten from before are back, as the last check shows.
        block.result = outcome(1);
    });

    // Ten places are enough, since no more than ten layers are kept.
    int room[10] = {};
    int* values = room;
    // Without a list the answer is 0 and the array isn't touched. With one it is 1, which is not
    // the number of layers: ten were written.
    EXPECT_EQ(one.get_mult_layer(values), 0);
    EXPECT_EQ(room[0], 0);
    EXPECT_EQ(many.get_mult_layer(values), 1);
    EXPECT_EQ(room[9], 10);
}

// What an entity's attributes say, in their order. The new ones all go along with pieces and copies.
std::string saidOf(ENTITY const* entity) {
    static std::string const goesAlong = "1 1 1 2 1 ";
    std::string all;
    for (ATTRIB* attribute = find_attrib(entity); attribute; attribute = find_next_attrib(attribute)) {
        std::string text = record_text(attribute);
        // Cuts everything up to the first blank after the "#", so "... #- 3 0" leaves "3 0". If no
        // blank follows, find returns npos, adding 1 wraps to 0 and the text stays whole.
        text.erase(0, text.find(' ', text.find('#')) + 1);
        // An attribute that starts with other numbers keeps them, and the comparison with the
        // expected text then fails.
        if (text.starts_with(goesAlong)) text.erase(0, goesAlong.size());
        all += (all.empty() ? "" : ", ") + text;
    }
    return all;
}

struct Conversion {
    // becomes is what saidOf must return afterwards; an empty text means that the old attribute
    // goes and nothing replaces it.
    char const *kind, *values, *becomes;
};

TEST(IgesConversionTest, OldAttributesBecomeNamedOnesAndGo) {
    // Negative layers are dropped even from within a list: of 5, -1 and 7 two attributes remain.
    // Colour parts are limited to 0 through 1. Line weights lose their fraction, so 2.9 gives 2
    // and -0.5 gives 0, while -1.5 and 3e9 give nothing.
    Conversion const conversions[] = {
        {"de_entry", "17", R"("ATTRIB_XTOLM_ID" "DE:17")"},
        {"de_entry", "0", ""},
        {"layer", "0 0", R"("ATTRIB_XTOLM_LAYER" 0)"},
        {"layer", "-1 0", ""},
        {"layer", "3 1 5 -1 7", R"("ATTRIB_XTOLM_LAYER" 5, "ATTRIB_XTOLM_LAYER" 7)"},
        {"layer", "0 1", ""},
        {"label", R"(3 "fifteen letters")", R"("ATTRIB_XTOLM_NAME" "fifteen letters")"},
        {"label", R"(3 "")", ""},
        {"color", R"(0 -0.2 0.5 1.7 "")", "0.0 0.5 1.0"},
        {"color", R"(2 0.2 0.2 0.2 "")", "1.0 0.0 0.0"},
        {"linefont", "4", R"("ATTRIB_XTOLM_LINEFONT" 4)"},
        {"linefont", "-1", ""},
        {"LINEWEIGHT", "2.9", R"("ATTRIB_XTOLM_LINEWEIGHT" 2)"},
        {"LINEWEIGHT", "-0.5", R"("ATTRIB_XTOLM_LINEWEIGHT" 0)"},
        {"LINEWEIGHT", "-1.5", ""},
        {"LINEWEIGHT", "3e9", ""},
    };
    for (auto const& [kind, values, becomes] : conversions) {
        BODY* const body = make_cube();
        COEDGE* const coedge = first_face(body)->loop()->start();
        // One owner of each sort that the recursion has to reach: body, face, edge and vertex.
        ENTITY* const owners[] = {body, first_face(body), coedge->edge(), coedge->start()};
        for (ENTITY* owner : owners) static_cast<ATTRIB*>(restore_record(record(kind, values)))->move(owner);
        // The second round finds no old attributes and must neither add nor remove anything.
        for (int times = 0; times < 2; ++times) {
            EXPECT_TRUE(VORNTolmBRepAttribTransfer::transferOldIgesHuskAttributesRecursively(body));
            for (ENTITY* owner : owners) EXPECT_EQ(saidOf(owner), becomes) << kind << " " << values;
        }
    }
    EXPECT_FALSE(VORNTolmBRepAttribTransfer::transferOldIgesHuskAttributesRecursively(nullptr));
}

TEST(IgesConversionTest, SeveralComeInOrderAndOthersStay) {
    BODY* const body = make_cube();
    FACE* const face = first_face(body);
    auto* const range = new ATTRIB_PRAV_IGES_SURF_RANGE(face);
    for (int layer : {3, 5}) (new ATTRIB_PRAV_IGES_LAYER(face))->layer_number = layer;
    for (double red : {0.25, 0.5}) (new ATTRIB_PRAV_IGES_COLOR(face))->rgb[0] = red;
    new ATTRIB_PRAV_IGES_DE_ENTRY(face, 1);
    auto* const onLump = new ATTRIB_PRAV_IGES_LAYER(body->lump());

    VORNHashList<ATTRIB*> collected;
    // This variant adds the new attributes but leaves the old ones in place and only collects
    // them; deleting them is up to the caller.
    EXPECT_TRUE(VORNTolmBRepAttribTransfer::transferOldIgesHuskAttributes(face, collected));
    // Two layers, two colours and the directory entry. The range isn't converted and so isn't
    // collected.
    EXPECT_EQ(collected.GetCount(), 5);
    for (ATTRIB* old = nullptr; collected.Next(old);) {
        EXPECT_EQ(old->owner(), face);
        old->lose();
    }
    // Taken off the face so that the text below shows the new attributes alone.
    range->unhook();
    // The directory entry comes first although it was attached last. Both layers are kept, but of
    // the two colours only the later one, 0.5.
    EXPECT_EQ(saidOf(face), R"("ATTRIB_XTOLM_ID" "DE:1", "ATTRIB_XTOLM_LAYER" 3, "ATTRIB_XTOLM_LAYER" 5, 0.5 0.0 0.0)");

    VORNTolmBRepAttribTransfer::transferOldIgesHuskAttributesRecursively(body);
    EXPECT_FALSE(range->dead());
    // The recursion passes over lumps, so the old attribute there survives.
    EXPECT_FALSE(onLump->dead());
}

TEST(IgesConversionTest, WhatFailsIsLeftOutAndAnInterruptionEndsIt) {
    BODY* const body = make_cube();
    for (int layer : {3, 5}) (new ATTRIB_PRAV_IGES_LAYER(body))->layer_number = layer;
    {
        // The inner block ends this plan before the next one is made.
        kernel_test_plan plan;
        plan.interrupt("api_add_generic_named_attribute");
        EXPECT_THROW(VORNTolmBRepAttribTransfer::transferOldIgesHuskAttributesRecursively(body), tolm_exception);
    }
    // Old attributes are removed only after the conversion, so an interruption in between leaves
    // both beside the one new attribute made so far.
    EXPECT_EQ(saidOf(body), R"(3 0, 5 0, "ATTRIB_XTOLM_LAYER" 3)");
    kernel_test_plan plan;
    plan.fail("api_add_generic_named_attribute");
    VORNTolmBRepAttribTransfer::transferOldIgesHuskAttributesRecursively(body);
    // The 3 is still the one from the interrupted run. This time converting 3 fails and only 5 is
    // added, yet both old attributes are gone.
    EXPECT_EQ(saidOf(body), R"("ATTRIB_XTOLM_LAYER" 3, "ATTRIB_XTOLM_LAYER" 5)");
}

} // namespace
