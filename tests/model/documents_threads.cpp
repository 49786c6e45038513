#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "model/VORNKOBodyCache.h"
#include "model/ko_bodytag.h"
#include "model/ko_doctag.h"
#include "tests/support/sample_bodies.h"

namespace {

// Each new document cleans the records of all others. Whoever reads a body meanwhile must not notice.
TEST(DocumentThreads, DocumentsOnSeveralThreadsLeaveEachOthersBodiesReadable) {
    std::vector<std::thread> threads;
    for (int faces : {30, 31, 32, 33}) {
        Ko_BodyTag* const body = Ko_BodyTag::of(make_grid(faces));
        threads.emplace_back([body, faces] {
            int wrong = 0;
            for (int round = 0; round < 100; ++round) {
                Ko_DocumentTag document(nullptr);
                document.AddBody(body);
                document.FillCache();
                auto const record = Ko_DocumentTag::bodyCacheMap.find(body);
                wrong += record && record->getNumberOfFaces() != faces;
                wrong += body->getNumberOfFaces() != faces || !body->getFaceAt(faces - 1) || body->getFaceAt(faces);
                Ko_DocumentTag::ReleaseCache(body);
            }
            EXPECT_EQ(wrong, 0);
        });
    }
    for (std::thread& thread : threads) thread.join();
}

} // namespace
