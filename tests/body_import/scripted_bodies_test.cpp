// Bodies as other translators deliver them.
#include <gtest/gtest.h>

#include "tests/body_import/importing.h"
#include "tests/support/default_options.h"
#include "tests/support/faults.h"
#include "tests/support/scripted_body.h"
#include "tests/support/structure.h"

namespace {

// Imports one scripted block given in centimetres and checks that size and position arrive in
// millimetres.
class ScriptedBodiesTest : public DefaultOptionsTest {};

TEST_F(ScriptedBodiesTest, ABlockInCentimetresBecomesOneInMillimetres) {
    ScriptedBody source("Scripted", VORNUnitCentimetre);
    source.solid({source.shellOfBlock({0, 0, 0}, {1, 2, 3})});
    Imported const target(source);
    ASSERT_EQ(target.bodies().size(), 1u);
    BODY* const block = target.bodies()[0];
    EXPECT_EQ(faultsOf(block), "");
    // The sides become 10, 20 and 30, so the area is 2 * (200 + 300 + 600) = 2200.
    EXPECT_NEAR(areaOf(block), 2200, 1e-6);
    EXPECT_LT(boxOf(block).second.distance_to_point({10, 20, 30}), 1e-6);
}

} // namespace
