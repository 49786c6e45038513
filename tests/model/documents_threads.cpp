/*
 * Lets four threads make and end 200 documents each, every thread with a cube of its own, so that
 * filling, reading and releasing records overlap with the cleaning done by other documents.
 */
#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "model/ko_bodytag.h"
#include "model/ko_doctag.h"
#include "platform/kernel/runtime/options.h"
#include "tests/support/sample_bodies.h"

// Each new document cleans the records of all others and changes the kernel's options. Nobody must notice.
TEST(DocumentThreadsTest, DocumentsComeAndGoWhileOthersReadTheirBodies) {
    std::vector<std::jthread> conversions;
    for (int i = 0; i < 4; ++i)
        conversions.emplace_back([body = Ko_BodyTag::of(make_cube())] {
            for (int round = 0; round < 200; ++round) {
                Ko_DocumentTag document(nullptr);
                document.AddBody(body);
                document.FillCache();
                EXPECT_EQ(body->getNumberOfFaces(), 6);
                EXPECT_NE(body->getFaceAt(5), nullptr);
                Ko_DocumentTag::ReleaseCache(body);
            }
        });
    // Destroying the jthreads joins them, so the option is read after the last document has ended.
    conversions.clear();
    EXPECT_EQ(find_option("keep_tedge_proc_geom")->as_int(), 1);
}
