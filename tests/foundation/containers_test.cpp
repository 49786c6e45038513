/*
 * Holds the hash function, hash list, hash map and dynamic array to their contracts. Map and array
 * go through random steps beside a standard container that takes the same steps, and must end up
 * with the same content. The hash list is checked for the exact order of its walk, which follows
 * from hash values and slot count, so a change to the hash shows there too.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <random>
#include <string>

#include "foundation/array_algorithms.h"
#include "foundation/hash_map.h"
#include "platform/framework/base/text.h"
#include "platform/framework/documents/identifier.h"

TEST(HashTest, MixesKeysAsStoredFilesAndOrdersExpect) {
    auto const hashOfWord = [](std::uintptr_t word) { return vornHashValue(reinterpret_cast<void const*>(word)); };
    EXPECT_EQ(vornHashValue(0), 0);
    EXPECT_EQ(vornHashValue(1), 0x23744B91);
    EXPECT_EQ(hashOfWord(0x1000), 0x42BDA0A0);
    EXPECT_EQ(hashOfWord(0x80000000), 0x5CE4DCE4);
    // 33 * 65 + 66 = 2211: a text is hashed by its characters, not by its address.
    EXPECT_EQ(vornHashValue(Gk_String("AB")), 33 * 'A' + 'B');

    int entity = 0;
    VORNIdentifier const asFace(&entity, "face", nullptr, "FACE", {}), asEdge(&entity, "edge", nullptr, "EDGE", {});
    VORNHashList<VORNIdentifier> known;
    EXPECT_TRUE(known.Add(asFace));
    // The names differ, but both identify the same entity.
    EXPECT_FALSE(known.Add(asEdge));
}

TEST(HashListTest, WalksInSlotOrderAndGrowsWithTheThirteenthKey) {
    VORNHashList<int> set;
    auto const order = [&] {
        std::vector<int> keys;
        set.ResetIterator();
        for (int key = 0; set.Next(key);) keys.push_back(key);
        return keys;
    };
    set.Add(0x1000); // both begin at slot 14 of 17, the second goes one further
    set.Add(1);
    EXPECT_EQ(order(), (std::vector{0x1000, 1}));

    auto const startSlot = [](int key, int slots) { return vornHashValue(key) % slots; };
    set.Clear();
    // Twelve keys fit into 17 slots: 0.75 of them is 12.75.
    for (int key = 1; key <= 12; ++key) set.Add(key);
    std::vector<int> const before = order();
    EXPECT_FALSE(set.Add(12)); // already there, and yet makes room
    std::vector<int> const after = order();
    EXPECT_NE(before, after);
    // The new order is that of 34 slots, twice as many as before.
    EXPECT_TRUE(
        std::is_sorted(after.begin(), after.end(), [&](int a, int b) { return startSlot(a, 34) < startSlot(b, 34); }));
}

TEST(HashListTest, KeysAreOneWhenItsOwnerSaysSo) {
    // Hash and equality have to agree: 3 and 13 both hash to 3, else they could be sought in
    // different slots and never be compared.
    VORNHashList<int> byLastDigit(
        17, 0.75f, [](int const& key) { return key % 10; },
        [](int const& a, int const& b) { return a % 10 == b % 10; });
    EXPECT_TRUE(byLastDigit.Add(3));
    EXPECT_FALSE(byLastDigit.Add(13));
    EXPECT_TRUE(byLastDigit.Add(14));
}

// Every operation in random order against a sorted map; few keys, so that runs collide, wrap and break.
TEST(HashMapTest, BehavesLikeASortedMap) {
    // A fixed seed, so that a failing run can be repeated.
    std::mt19937 random(7);
    // -3 and 1 are too few to work with and must be accepted all the same. 64 slots at a load of
    // 2.0 would allow 128 entries, more than the 97 keys, so the map has to grow by a rule of its
    // own.
    for (int slots : {-3, 1, 17, 64}) {
        VORNHashMap<int, std::string> map(slots, slots == 64 ? 2.0f : 0.75f);
        std::map<int, std::string> model;
        for (int step = 0; step < 20000; ++step) {
            int const key = static_cast<int>(random() % 97);
            switch (random() % 4) {
            case 0:
                // Both refuse a key they have and keep its old value.
                EXPECT_EQ(map.Add(key, std::to_string(step)), model.emplace(key, std::to_string(step)).second);
                break;
            case 1: map.Remove(key), model.erase(key); break;
            case 2: {
                std::string value = "untouched";
                bool const found = map.Get(key, value);
                ASSERT_EQ(found, model.contains(key));
                // model[key] is read only when the key was found, as it would otherwise insert it.
                ASSERT_EQ(value, found ? model[key] : "untouched");
                break;
            }
            default:
                // Rare, about 20000 / 4 / 500 = 10 times a round, so that the map has time to fill
                // up.
                if (random() % 500 == 0) map.Clear(), model.clear();
            }
            ASSERT_EQ(map.GetCount(), static_cast<int>(model.size()));
        }
        std::map<int, std::string> walked;
        std::string value;
        for (int key = 0; map.Next(key, value);) walked[key] = value;
        EXPECT_EQ(walked, model);
    }
}

TEST(HashMapTest, TakesAValueOfItsOwnAndLivesOnWhenMoved) {
    VORNHashMap<int, std::string> map;
    map.Add(0, "a text too long to lie within the string");
    for (int key = 1; key < 60; ++key) map.Add(key, *map.Find(0)); // grows while the value lies in it
    EXPECT_EQ(*map.Find(59), *map.Find(0));
    VORNHashMap<int, std::string> const moved = std::move(map);
    EXPECT_EQ(moved.GetCount(), 60);
    // A map that was moved from must take keys again, without touching those it gave away.
    EXPECT_TRUE(map.Add(60, "") && moved.Find(59));
}

TEST(ArrayTest, BehavesLikeAVectorWithElementsOfItsOwn) {
    std::mt19937 random(3);
    VORNDynamicArray<std::string> array;
    std::vector<std::string> model;
    for (int step = 0; step < 3000; ++step) {
        // May be one past the last element: right for an insertion, while removal checks for it.
        int const index = static_cast<int>(random() % (model.size() + 1));
        switch (random() % 5) {
        case 0:
        case 1: array.add(std::to_string(step)), model.push_back(std::to_string(step)); break;
        case 2:
            array.insertAt(index, "a text too long to lie within the string"),
                model.insert(model.begin() + index, "a text too long to lie within the string");
            break;
        case 3:
            if (index < array.count()) array.removeAt(index), model.erase(model.begin() + index);
            break;
        case 4:
            if (!model.empty()) array.add(array[0]), model.push_back(std::string(model[0])); // lies in the array itself
            break;
        }
    }
    VORNDynamicArray<std::string> const copy = array;
    EXPECT_EQ(std::vector(copy.begin(), copy.end()), model);
    VORNDynamicArray<std::string> const moved = std::move(array);
    array.add("alive");
    array = array;
    EXPECT_EQ(array.count(), 1);
    EXPECT_EQ(std::vector(moved.begin(), moved.end()), model);
    // A negative count gives an empty array.
    EXPECT_EQ(VORNDynamicArray<int>(-5, 1).count(), 0);
}

TEST(ArrayAlgorithmsTest, WhatIsSortedStaysSortedAndFreeOfRepeats) {
    VORNDynamicArray<double> numbers;
    for (double number : {3.0, 0.0, 1.0, -0.0, 2.0}) numbers.add(number);
    EXPECT_FALSE(vornArrayAddUnique(numbers, 1.0));
    // NaN equals nothing, itself included.
    EXPECT_EQ(vornArrayFind(numbers, std::nan("")), -1);
    qsort(numbers);
    EXPECT_EQ(std::vector(numbers.begin(), numbers.end()), (std::vector{0.0, -0.0, 1.0, 2.0, 3.0}));
    EXPECT_TRUE(std::signbit(numbers[1])); // equal ones keep their order
    // The result is the index the element had, or -1 if there was none.
    EXPECT_EQ(vornArrayRemove(numbers, 1.0), 2);
    EXPECT_EQ(vornArrayRemove(numbers, 1.0), -1);

    VORNDynamicArray<int> layers;
    for (int layer : {3, 1, 2, 1}) insertOrdered(layers, layer);
    EXPECT_EQ(std::vector(layers.begin(), layers.end()), (std::vector{1, 2, 3}));
    int position = -1;
    EXPECT_FALSE(bsearch(layers, 9, &position));
    // Where 9 would have to go: behind 1, 2 and 3.
    EXPECT_EQ(position, 3);

    // again has the text of a at another address, so names must be compared by content. The byte
    // in umlaut is negative as a signed char, yet has to sort behind the ASCII letters.
    char a[] = "filter", again[] = "filter", shorter[] = "fil", umlaut[] = "\xfc";
    VORNDynamicArray<char*> names;
    for (char* name : {umlaut, a, shorter}) insertOrdered(names, name);
    EXPECT_FALSE(insertOrdered<char*>(names, again));
    EXPECT_EQ(std::vector(names.begin(), names.end()), (std::vector<char*>{shorter, a, umlaut}));
}
