/*
 * Checks the translation between the foreign long codes and the kernel's outcome in both
 * directions, and that an outcome's number leads to a message text.
 */
#include <gtest/gtest.h>

#include "for_siblings/result_codes.h"

TEST(ResultCodesTest, SeventeenCodesGoThereAndBackTheOthersAreFailures) {
    long const both[] = {0,         1,         2,         0x1000001, 0x1000002, 0x2000003,
                         0x1000007, 0x1000009, 0x100000a, 0x100000b, 0x100000d, 0x100000e,
                         0x100000f, 0x1000010, 0x1000011, 0x1000012, 0x1000013};
    for (long code : both) {
        // 99 is none of the codes, so a mapping that left its target alone would show.
        outcome told(99);
        QEBIResult back = 99;
        int number = 99;
        mapVORNResultToOutcome(code, told);
        mapOutcomeToVORNResult(told, back);
        mapOutcomeToInt(told, number);
        EXPECT_EQ(back.GetCode(), code);
        EXPECT_EQ(number, code);
    }
    // These don't survive the round trip: the way back gives 0x1000001 as a result and 2 as an
    // int, whichever code came in.
    for (long code : {0x1000005L, 0x1010002L, 0x1000014L, 3L, 0x3000006L}) {
        outcome told;
        QEBIResult back;
        int number = 99;
        mapVORNResultToOutcome(code, told);
        EXPECT_FALSE(told.ok());
        mapOutcomeToVORNResult(told, back);
        mapOutcomeToInt(told, number);
        EXPECT_EQ(back.GetCode(), 0x1000001);
        EXPECT_EQ(number, 2);
    }
    outcome untouched(99);
    mapVORNResultToOutcome(0x1000004, untouched);
    EXPECT_EQ(untouched.error_number(), 99);
}

TEST(ResultCodesTest, TheKernelKnowsTheTexts) {
    outcome told;
    mapVORNResultToOutcome(0x1000005, told);
    EXPECT_STREQ(message_text(told.error_number()), "Method is not implemented");
    // The count used as an index yields an empty text, not a null pointer.
    EXPECT_STREQ(message_text(xtolm2k_errorcode_errmod.message_code(VORN_TOLM_MESSAGE_COUNT)), "");
}
