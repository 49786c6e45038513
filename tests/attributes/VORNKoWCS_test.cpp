/*
 * Checks that a working coordinate system reports the transformation into the model and remembers
 * whether it is active.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "attributes/VORNKoWCS.h"
#include "platform/framework/base/morphs.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/runtime/test_plan.h"

TEST(WorkingCoordinateSystemTest, ItLeadsIntoTheModel) {
    QEBtransf const quarterTurn = rotation_transf(std::numbers::pi / 2, {10, 0, 0}, {0, 0, 1});
    VORNMorph3D morph;
    EXPECT_EQ(VORNKoWCS::of(new WCS(quarterTurn))->GetMorph(morph), VORN_S_OK);
    // Seen from the axis at x = 10 the origin lies at (-10, 0); a quarter turn takes that to (0,
    // -10), hence (10, -10) in the model.
    EXPECT_NEAR(morph.translation()[1], -10, 1e-12);           // where the origin goes
    EXPECT_NEAR(morph.GetAffine().GetElement(1, 0), 1, 1e-12); // x goes to y
}

TEST(WorkingCoordinateSystemTest, ItIsActiveOnceSomebodySaysSo) {
    VORNKoWCS* const system = VORNKoWCS::of(new WCS);
    bool active = true;
    EXPECT_EQ(system->GetActiveState(active), VORN_S_OK);
    EXPECT_FALSE(active);

    kernel_test_plan plan;
    // The active state is kept in an attribute. When that can't be made the call fails, and a
    // second try succeeds.
    plan.fail("ATTRIB::ATTRIB");
    EXPECT_EQ(system->SetActiveState(true), VORN_E_FAIL);
    EXPECT_EQ(system->SetActiveState(true), VORN_S_OK);
    system->GetActiveState(active);
    EXPECT_TRUE(active);
}
