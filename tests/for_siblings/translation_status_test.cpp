/*
 * Sets and clears the two change flags of a translation status in turn; after each step the other
 * flag must have kept its value.
 */
#include <gtest/gtest.h>

#include "for_siblings/VORNGeometryTranslationStatus.h"

TEST(GeometryTranslationStatusTest, ItsFlagsDontTouchEachOther) {
    VORNGeometryTranslationStatus status;
    EXPECT_FALSE(status.TypeChanged() || status.ParameterizationChanged());
    status.SetTypeChangeFlag(true);
    EXPECT_TRUE(status.TypeChanged() && !status.ParameterizationChanged());
    status.SetParameterizationChangeFlag(true);
    status.SetTypeChangeFlag(false);
    EXPECT_TRUE(!status.TypeChanged() && status.ParameterizationChanged());
}
