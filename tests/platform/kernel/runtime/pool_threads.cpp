#include <gtest/gtest.h>
#include <pthread.h>

#include <atomic>
#include <barrier>
#include <optional>
#include <stdexcept>
#include <thread>
#include <utility>
#include <vector>

#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/runtime/scope.h"
#include "platform/kernel/runtime/test_plan.h"
#include "platform/kernel/runtime/threads.h"

namespace {

class document {
public:
    HISTORY_STREAM stream;
    int value = 0;
};

class doubling : public thread_work_base {
public:
    std::atomic<int> failures{0};

private:
    void process(void* item) override {
        auto& each = *static_cast<document*>(item);
        set_default_stream(&each.stream);
        api_block([&] { each.value *= 2; });
        set_default_stream(nullptr);
        if (each.value % 20 == 0) {
            ++failures;
            sys_error(1);
        }
    }
};

} // namespace

TEST(ThreadsTest, EveryItemIsDoneWithOneThreadOrSeveral) {
    for (int threads : {1, 4}) {
        kernel_test_plan const plan;
        set_thread_count(threads);
        doubling work;
        std::vector<document> documents(200);
        for (int round = 0; round < 3; ++round) {
            for (int i = 0; i < 200; ++i) documents[i].value = i;
            for (document& each : documents) work.run(&each);
            work.sync();
            for (int i = 0; i < 200; ++i) ASSERT_EQ(documents[i].value, 2 * i);
        }
        EXPECT_EQ(work.failures, 60);
        EXPECT_EQ(documents[0].stream.finished_blocks(), 3);
    }
}

// What one thread sets for a stretch of work holds there and for what it has the pool do, and nowhere else.
TEST(ThreadsTest, EachHasItsOwnPushedOptions) {
    struct reading : thread_work_base {
        void process(void* item) override { *static_cast<int*>(item) = find_option("check_level")->as_int(); }
    } work;
    kernel_test_plan const plan;
    set_thread_count(4);
    option_header* const level = find_option("check_level");
    std::vector<std::jthread> callers;
    for (int own = 100; own < 104; ++own)
        callers.emplace_back([=, &work] {
            for (int round = 0; round < 50; ++round) {
                std::optional<pushed_option> outer(std::in_place, "check_level", own);
                std::optional<kept_option> inner(std::in_place, "check_level");
                level->set(own + 10);
                int there = 0;
                work.run(&there);
                work.sync();
                EXPECT_EQ(there, own + 10);
                if (round % 2) outer.reset(); // in whatever order they end
                EXPECT_EQ(level->as_int(), own + 10);
                inner.reset();
                EXPECT_EQ(level->as_int(), round % 2 ? 10 : own);
            }
        });
    EXPECT_EQ(level->as_int(), 10);
    callers.clear();
    EXPECT_EQ(level->as_int(), 10);
}

TEST(ThreadsTest, HelpersOfOneThreadLeaveEachOthersPushesAlone) {
    struct helping : thread_work_base {
        void process(void* item) override {
            option_header* const level = find_option("check_level");
            int const own = *static_cast<int*>(item);
            level->push(own);
            all.arrive_and_wait();
            *static_cast<int*>(item) = level->as_int();
            level->pop();
            all.arrive_and_wait();
            *static_cast<int*>(item) += level->as_int();
        }
        std::barrier<> all{4};
    } work;
    kernel_test_plan const plan;
    set_thread_count(4);
    pushed_option const pushed("check_level", 1000);
    int items[] = {1, 2, 3, 4};
    for (int& item : items) work.run(&item);
    work.sync();
    for (int i = 0; i < 4; ++i) EXPECT_EQ(items[i], 1001 + i);
    EXPECT_EQ(find_option("check_level")->as_int(), 1000);
}

TEST(ThreadsTest, TheCallerDoesWhatNoThreadCanBeHadFor) {
    kernel_test_plan const plan;
    pthread_attr_t usual;
    pthread_getattr_default_np(&usual);
    scope_exit const put_back([&] { pthread_setattr_default_np(&usual); });
    pthread_attr_t boundless = usual;
    pthread_attr_setstacksize(&boundless, std::size_t(1) << 50); // no thread gets such a stack
    pthread_setattr_default_np(&boundless);

    set_thread_count(4);
    doubling work;
    document each;
    each.value = 3;
    work.run(&each);
    EXPECT_EQ(each.value, 6);
    work.sync();
}
