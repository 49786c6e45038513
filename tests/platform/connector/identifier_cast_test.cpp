/*
 * Checks that the cast object of a stream stays the same object after an identifier holding a
 * handle to it has gone, and that a null stream gets another one.
 */
#include <gtest/gtest.h>

#include "platform/connector/tolm_document.h"

TEST(IdentifierCast, TheLastingOneOutlivesItsIdentifiers) {
    HISTORY_STREAM stream;
    VORNTolmIdentifierCast* const lasting = VORNTolmIdentifierCast::Lasting(&stream);
    { VORNIdentifier const identifier(&stream, nullptr, nullptr, nullptr, VORNIdentifierCastHandle(lasting)); }
    EXPECT_EQ(lasting->GetStream(), &stream);
    EXPECT_EQ(VORNTolmIdentifierCast::Lasting(&stream), lasting);
    EXPECT_NE(VORNTolmIdentifierCast::Lasting(nullptr), lasting);
}
