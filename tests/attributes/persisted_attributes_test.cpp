/*
 * Checks that saved attributes survive reading, writing and copying. Each record is restored to an
 * entity, whose type, type above and written text are compared, and the text of a copy must match
 * too. A second test reads a body with four attributes back from damaged models, then writes out
 * and deletes the bodies that come of them.
 */
#include <gtest/gtest.h>

#include "attributes/VORNVDAHuskAttrib.h"
#include "for_siblings/ko_attmark.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/model_file.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/copying.h"
#include "tests/support/damaged_models.h"
#include "tests/support/sample_bodies.h"

namespace {

// Attributes that older models hold: what stands in a file comes back from there and from copies.
TEST(PersistedAttributesTest, ComeBackFromFilesAndCopies) {
    struct Row {
        char const* record;
        int type, above;
    };
    // Rows hold bare pointers, so the long record needs a name that lives through the loop.
    std::string const longText(500, 'x'),
        longPath = "@attrib_vda:3 @attrib_prav_vda:2 @attrib:1 #- 7 \"" + longText + "\"";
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
        // One level up is the second class named in the record.
        EXPECT_EQ(restored->identity(-1), above) << record;
        EXPECT_EQ(record_text(restored), record);
        ENTITY* copy = nullptr;
        EXPECT_TRUE(api_copy_entity(restored, copy).ok());
        // Losing the original first shows that the copy has text of its own.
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
                // The text is not compared: the call makes what was read from a damaged model go
                // through a save before the body is lost.
                model_text(list_of({entity}));
                entity->lose();
            }
    });
}

} // namespace
