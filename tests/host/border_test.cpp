// The library as a host sees it: loaded as a shared object, most of its symbols hidden.
#include <gtest/gtest.h>

#include "foundation/conversions.h"
#include "for_siblings/result_codes.h"
#include "foundation/vertex_order.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/runtime/scope.h"

TEST(BorderTest, SettingsAreTheSameOnBothSides) {
    kept_value const resolution(QEBresabs);
    kept_value const fuzz(Gk_Def::FuzzKnot);
    QEBresabs = 0.5;
    Gk_Def::FuzzKnot = 0.25;
    EXPECT_EQ(get_tol(nullptr, nullptr), 0.5);
    EXPECT_EQ(Ko_Domain(QEBinterval(0.0, 1.0)).tolerance(), 0.25);
}

TEST(BorderTest, TheKernelKnowsTheLoadedLibrarysMessages) {
    EXPECT_STREQ(message_text(xtolm2k_errorcode_errmod.message_code(VORN_TOLM_E_FAIL)), "API unsuccessful");
}
