/*
 * Builds and copies cubes in four threads at once, rolls back a change in each round, and collects
 * the entities' numbers. Numbers that two threads share, or that one thread hands out twice,
 * collapse in the set and show as a short count.
 */
#include <gtest/gtest.h>

#include <set>
#include <thread>
#include <vector>

#include "platform/kernel/entities/copy.h"
#include "platform/kernel/entities/solid.h"
#include "tests/platform/kernel/entities/scratch_model.h"
#include "tests/support/sample_bodies.h"

// A host converts documents side by side, each with a model of its own.
TEST(Models, OfSeveralThreadsDoNotMeet) {
    std::vector<std::vector<int>> numbers(4);
    std::vector<std::thread> threads;
    for (auto& own : numbers)
        threads.emplace_back([&own] {
            outcome const undone(1);
            detail::block_frame const block(undone, block_kind::plain, detail::left_overs::deleted);
            for (int i = 0; i < 20; ++i) {
                ENTITY_LIST made, copies;
                made.add(make_cube());
                copy_entities(made, copies);
                in_failed_block([&] { copies[0]->lose(); });
                for (ENTITY_LIST const& list : {made, copies}) own.push_back(list[0]->number());
            }
        });
    for (std::thread& thread : threads) thread.join();
    std::set<int> all;
    for (auto const& own : numbers) all.insert(own.begin(), own.end());
    // Four threads, 20 rounds and two entities a round, one made and one copied: 4 * 20 * 2 = 160.
    EXPECT_EQ(all.size(), 160u);
}
