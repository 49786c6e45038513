/*
 * Checks that walks over linked coedges end, even in a ring that never returns to its start.
 */
#include <gtest/gtest.h>

#include "model/ko_coedgetag.h"
#include "model/walks.h"
#include "platform/kernel/entities/edge.h"

TEST(WalksTest, ARingThatNeverLeadsBackIsLeftAllTheSame) {
    COEDGE ring[5];
    for (int i = 0; i < 5; ++i) ring[i].set_next(&ring[(i + 1) % 5]);
    EXPECT_EQ(countOf(linked(&ring[0])), 5);
    EXPECT_EQ(elementAt<Ko_CoedgeTag>(linked(&ring[2]), 4), Ko_CoedgeTag::of(&ring[1]));

    // The walk now circles between 3 and 4; some repeats are tolerated.
    ring[4].set_next(&ring[3]);
    int const count = countOf(linked(&ring[0]));
    EXPECT_GE(count, 5);
    EXPECT_LE(count, 10);
}
