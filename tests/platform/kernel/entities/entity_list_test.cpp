/*
 * Checks the list of entities: each once by default, at a fixed place, with gaps where entries
 * were removed so that later ones keep their index. Removal and put_back are the two halves of an
 * undo, and walks must stand changes made on the way. Each test runs behind 0, 14 and 29 other
 * entries.
 */
#include <gtest/gtest.h>

#include <deque>

#include "platform/kernel/entities/entity.h"

namespace {

struct EntityList
    : testing::TestWithParam<int> { // how many entries stand in front: the look-up changes with the length
    std::deque<ENTITY> entities{40};
    ENTITY_LIST list;
    ENTITY* const a = &entities[30];
    ENTITY* const b = &entities[31];
    ENTITY* const c = &entities[32];
    int const before = GetParam();

    EntityList() {
        for (int i = 0; i < before; ++i) list.add(&entities[i]);
    }
    // What a walk meets behind the front entries; gaps do not show here.
    std::vector<ENTITY*> rest() const {
        std::vector<ENTITY*> found;
        for (ENTITY* entity : list) found.push_back(entity);
        found.erase(found.begin(), found.begin() + before);
        return found;
    }
};

TEST_P(EntityList, KeepsEachEntityOnceAtItsPlace) {
    EXPECT_EQ(list.add(a), before);
    EXPECT_EQ(list.add(b), before + 1);
    EXPECT_EQ(list.add(a), before);
    EXPECT_EQ(list.add(nullptr), -1);
    EXPECT_EQ(list.count(), before + 2);
}

TEST_P(EntityList, TakesRepetitionsAndNullsWhenAsked) {
    // With 0 as second argument nothing is checked, so the entries are a, null, a. Removing takes
    // the first "a", and the look-up must then find the one two places on.
    for (ENTITY* entity : {a, static_cast<ENTITY*>(nullptr), a}) list.add(entity, 0);
    EXPECT_EQ(list.count(), before + 3);
    EXPECT_EQ(list.remove(a), before);
    EXPECT_EQ(list.lookup(a), before + 2);
}

TEST_P(EntityList, LeavesAGapThatAnUndoFillsAgain) {
    for (ENTITY* entity : {a, b, c}) list.add(entity);
    EXPECT_EQ(list.remove(b), before + 1);
    EXPECT_EQ(list.lookup(c), before + 2);
    // The walk counts two behind the front, yet "c" keeps its index: the gap still takes a place.
    EXPECT_EQ(list.iteration_count(), before + 2);
    EXPECT_EQ(rest(), (std::vector{a, c}));
    list.put_back(before + 1, b);
    EXPECT_EQ(rest(), (std::vector{a, b, c}));
    EXPECT_EQ(list.lookup(b), before + 1);
}

TEST_P(EntityList, DropsGapsAtTheEndAndPutsThemBack) {
    for (ENTITY* entity : {a, b, c}) list.add(entity);
    // Removing "c" after "b" drops both places at the end, and the count falls to just past "a".
    // Putting back goes in reverse order, so "c" first needs room beyond a gap where "b" was.
    int const place_of_b = list.remove(b), place_of_c = list.remove(c);
    EXPECT_EQ(list.count(), before + 1);
    list.put_back(place_of_c, c);
    list.put_back(place_of_b, b);
    EXPECT_EQ(rest(), (std::vector{a, b, c}));
    EXPECT_EQ(list.iteration_count(), list.count());
}

TEST_P(EntityList, WalksOnWhileEntriesComeAndGo) {
    for (ENTITY* entity : {a, b}) list.add(entity);
    std::vector<ENTITY*> met;
    for (ENTITY* entity : list) {
        if (entity == a) {
            list.remove(a);
            // "b" goes before the walk gets there and "c" joins behind, so the walk meets the
            // front entries, "a" and "c".
            list.remove(b);
            list.add(c);
        }
        met.push_back(entity);
    }
    EXPECT_EQ(met.back(), c);
    EXPECT_EQ(static_cast<int>(met.size()), before + 2);

    list.init();
    while (list.next()) {
    }
    list.remove(c);
    // The walk by next() had come to its end, but an entry added afterwards is still met.
    list.add(a);
    EXPECT_EQ(list.next(), a);
    ENTITY_LIST const copy = list;
    // A copy starts at its own beginning, whatever place the original has reached.
    EXPECT_EQ(copy.next(), copy[0]);
}

INSTANTIATE_TEST_SUITE_P(ShortAndLong, EntityList, testing::Values(0, 14, 29));

} // namespace
