/*
 * Checks that the work on large models grows with their size and not with its square. Each test
 * hands a piece of work to expect_proportional, which runs it at a tenth of the size and at full
 * size and compares the times. Tried are whole bodies, large groups, long face chains and long
 * attribute chains.
 */
#include <ctime>
#include <functional>

#include "platform/kernel/entities/collection.h"
#include "platform/kernel/entities/copy.h"
#include "platform/kernel/entities/model_file.h"
#include "platform/kernel/entities/solid.h"
#include "tests/platform/kernel/entities/scratch_model.h"
#include "tests/support/sample_bodies.h"

namespace {

using LargeModels = scratch_model;

// Ten times the size may take ten times as long, give or take what caches and allocators do. A search in every step
// would take a hundred times.
void expect_proportional(char const* what, int size, std::function<void(int)> const& work) {
    // Processor time, so waiting for other programs does not count.
    auto const seconds = [&](int n) {
        std::clock_t const start = std::clock();
        work(n);
        return static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
    };
    work(size / 10); // whatever is made once
    double small = 0.0, large = 0.0;
    // The factor 35 lies between the 10 of fair growth and the 100 of a search in every step. The
    // 0.05 s covers small runs too short to measure: 0.01 s allows the large run 0.4 s.
    auto const isProportional = [&] { return large < 35 * small + 0.05; };
    // Runs at least once and at most three times, and stops at the first pair that passes.
    for (int trial = 0; trial == 0 || (trial < 3 && !isProportional());
         ++trial) { // others at work may take the caches away
        small = seconds(size / 10);
        large = seconds(size);
    }
    EXPECT_TRUE(isProportional()) << what << ": " << small << " s, then " << large << " s";
}

TEST_F(LargeModels, AreSavedRestoredCopiedAndLostInProportion) {
    expect_proportional("faces", 5000, [](int faces) {
        ENTITY_LIST body, restored, copies;
        body.add(make_grid(faces));
        ASSERT_TRUE(restore_model_text(model_text(body), restored).ok());
        copy_entities(restored, copies);
        for (ENTITY_LIST const& each : {body, restored, copies}) each[0]->lose();
    });
}

TEST_F(LargeModels, TakeMembersIntoOneGroupInBlocksOfTheirOwn) {
    expect_proportional("members", 50000, [](int count) {
        auto* const group = new QEBGROUP;
        // A block for each member means an undo record for each, which must not cost a look at the
        // whole group.
        for (int i = 0; i < count; ++i) api_block([&] { group->add_member(new VERTEX); });
        ENTITY_LIST const& members = group->members();
        ASSERT_EQ(members.count(), count);
        // Removing from the front leaves gaps, so members[i] still names the member added as
        // number i.
        for (int i = 0; i < count; ++i) api_block([&] { group->remove_member(members[i]); });
    });
}

TEST_F(LargeModels, AppendAndDetachFaces) {
    expect_proportional("faces in a shell", 50000, [](int count) {
        auto* const shell = new SHELL(new FACE);
        std::vector<FACE*> faces{shell->face()};
        for (int i = 1; i < count; ++i) {
            faces.push_back(new FACE);
            shell->last_face()->set_next(faces[i]);
            faces[i]->set_shell(shell);
        }
        // Takes out every other face from the back, each by a neighbour found with previous(). The
        // last face stays, so the shell's answer must too.
        for (int i = count - 2; i > 0; i -= 2) {
            faces[i]->previous()->set_next(faces[i]->next());
            ASSERT_EQ(shell->last_face(), faces[count - 1]);
        }
    });
}

TEST_F(LargeModels, LoseAttributesFromLongChains) {
    expect_proportional("attributes", 50000, [](int count) {
        auto* const owner = new VERTEX;
        std::vector<ATTRIB*> attributes;
        for (int i = 0; i < count; ++i) attributes.push_back(new ATTRIB(owner));
        // Half go from the middle of the chain one by one; the owner takes the rest along.
        for (int i = 0; i < count; i += 2) attributes[i]->lose();
        owner->lose();
    });
}

} // namespace
