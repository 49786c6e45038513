/*
 * Four threads build and destroy documents at the same time, each over entities of its own, so
 * whatever the documents share is used from several threads at once.
 */
#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "platform/connector/tolm_document.h"
#include "platform/kernel/entities/collection.h"
#include "tests/support/sample_bodies.h"

// All documents of the process share the record of who has which entity.
TEST(DocumentThreads, ComeAndGoAtOnce) {
    // A std::jthread joins in its destructor, so the test cannot end before the four loops have.
    std::vector<std::jthread> hosts;
    for (int i = 0; i < 4; ++i)
        hosts.emplace_back([] {
            for (int round = 0; round < 100; ++round) {
                ENTITY_LIST seed;
                for (int point = 0; point < 40; ++point) seed.add(vertex_at({0, 0, 0}));
                auto* const set = new QEBGROUP;
                set->set_collection_save_behavior(1);
                VERTEX* const member = vertex_at({1, 2, 3});
                set->add_member(member);
                ENTITY_LIST made = list_of({set});
                {
                    VORNHandleOf<VORNTolmDocument> const source(new VORNTolmDocument(seed)),
                        target(new VORNTolmDocument);
                    EXPECT_EQ(target->AppendNativeEntityList(&made), VORN_S_OK);
                }
                // The block above has ended both documents: the member went with the target its
                // group was appended to, while the vertices that source was built from live on.
                EXPECT_TRUE(member->dead());
                EXPECT_FALSE(seed[0]->dead());
            }
        });
}
