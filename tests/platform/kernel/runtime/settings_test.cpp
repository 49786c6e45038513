#include <gtest/gtest.h>

#include <deque>

#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/file_info.h"
#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/runtime/printing.h"
#include "platform/kernel/runtime/test_plan.h"

TEST(OptionsTest, PushedAndKeptValuesComeBack) {
    kernel_test_plan plan;
    option_header* const level = find_option("check_level");
    ASSERT_TRUE(level);
    {
        pushed_option const pushed("check_level", 30);
        kept_option const kept("check_level");
        pushed_option const unknown("no such option", 1);
        level->set(2.5);
        EXPECT_EQ(level->as_int(), 0);
        EXPECT_EQ(level->as_double(), 2.5);
    }
    EXPECT_EQ(level->as_int(), 10);
    level->pop(); // nothing was pushed
    EXPECT_EQ(level->as_int(), 10);

    find_option("new_pcurve")->set(7); // stays a logical one
    EXPECT_EQ(std::get<bool>(*find_option("new_pcurve")->value()), true);
    EXPECT_EQ(find_option("add_pcurve_no_edge_chg"), find_option("add_pcur_no_edge_chg"));
    plan.hide_option("new_pcurve");
    EXPECT_FALSE(find_option("new_pcurve"));
}

TEST(SettingsTest, ATestPlanPutsTheRuntimeBack) {
    FileInfo* const record = save_info;
    {
        kernel_test_plan const plan;
        QEBresabs = 1.0;
        find_option("check_level")->push(30);
        save_info->set_units(25.4);
        save_info = nullptr;
        interrupt_kernel();
        set_logging(1);
        FileInfo info;
        EXPECT_FALSE(api_get_file_info(info).ok());
    }
    EXPECT_EQ(QEBresabs, 1e-6);
    EXPECT_EQ(find_option("check_level")->as_int(), 10);
    EXPECT_EQ(save_info, record);
    EXPECT_EQ(save_info->units(), -1.0);
    EXPECT_FALSE(tolm_interrupted() || logging_opt_on());
}

TEST(MessagesTest, ModulesTellTheirNumbersWhileTheyAreLoaded) {
    int number = 0;
    {
        static message_list const messages[] = {{"A", "first"}, {"B", "second"}, {nullptr, nullptr}};
        message_module const module("test", messages);
        number = module.message_code(1);
        EXPECT_STREQ(message_text(number), "second");
        EXPECT_STREQ(message_text(number + 1), "");
    }
    EXPECT_STREQ(message_text(number), "");
    EXPECT_STREQ(message_name(-5), "");
    EXPECT_STREQ(message_text(qebtolm_insanity_errmod.message_code(38)),
                 "edge does not lie on the surface of its face");
}

TEST(PrintingTest, DebugNumbersCountWithinAClass) {
    static std::deque<int> keys; // a class stays known: each run has its own
    int const &key = keys.emplace_back(), &other_key = keys.emplace_back();
    int const a = 0, b = 0;
    EXPECT_EQ(debug_lookup(&key, "test", &a, 0), -1);
    EXPECT_EQ(debug_lookup(&key, "test", &a, 1), 0);
    EXPECT_EQ(debug_lookup(&key, "test", &b, 1), 1);
    EXPECT_EQ(debug_lookup(&other_key, "other", &b, 1), 0);
    EXPECT_EQ(debug_lookup(&key, "test", &a, 0), 0);

    kernel_test_plan const plan;
    tolm_printf("%s %d", "line", 1);
    tolm_printf("%s", "\n");
    EXPECT_EQ(plan.printed(), "line 1\n");
}
