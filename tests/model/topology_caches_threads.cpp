#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "model/VORNKOBodyCache.h"
#include "model/ko_bodytag.h"
#include "model/ko_doctag.h"
#include "tests/support/sample_bodies.h"

// Every thread exports a body of its own, and with each new document it cleans the map for all of them.
TEST(TopologyCachesThreadsTest, ARecordStaysWholeWhileOthersCleanTheMap) {
    std::vector<std::jthread> exports;
    for (int i = 0; i < 4; ++i)
        exports.emplace_back([body = Ko_BodyTag::of(make_cube())] {
            for (int round = 0; round < 200; ++round) {
                Ko_DocumentTag::bodyCacheMap.clean();
                auto const record = std::make_shared<VORNKOBodyCache>();
                record->Fill(body);
                Ko_DocumentTag::bodyCacheMap.set(body, record);
                EXPECT_EQ(body->getNumberOfFaces(), 6);
                Ko_DocumentTag::bodyCacheMap.remove(body);
            }
        });
    exports.clear();
    EXPECT_EQ(Ko_DocumentTag::bodyCacheMap.count(), 0);
}
