#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <thread>
#include <vector>

#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/test_plan.h"

namespace {

// Stands in for an entity: two links, a use count, and a list too long to copy at each first change.
class node : public undoable {
public:
    node() : m_members(std::make_shared<std::vector<int>>()) {}

    undoable* make_copy() const override { return save_state(*this); }
    void roll_notify(roll_event event) override {
        if (event == roll_event::left_over && left && left->given_back()) left->use();
    }

    void set_value(int now) { before_change(), value = now; }
    void set_left(node* now) {
        before_change();
        if (now) now->use();
        left = now;
    }
    void use() { before_change(), ++uses; }
    void release() {
        before_change();
        if (--uses == 0) lose();
    }
    void lose() {
        before_change();
        if (left) left->release();
        left = nullptr;
        mark_dead();
    }
    void add_member(int member) {
        record_step([members = m_members] { members->pop_back(); });
        m_members->push_back(member);
    }
    std::vector<int> const& members() const { return *m_members; }

    int value = 0;
    int uses = 0;
    node* left = nullptr;

private:
    std::shared_ptr<std::vector<int>> m_members;
};

constexpr int some_error = 77;
void fail_now() { sys_error(some_error); }

// Entities of these tests belong to a stream of their own and are freed with it.
class UndoTest : public testing::Test {
protected:
    void SetUp() override { set_default_stream(&stream); }
    void TearDown() override {
        for (node* each : made)
            if (!each->dead()) each->lose();
        set_default_stream(nullptr);
    }
    node* make(int value = 0) {
        made.push_back(new node);
        made.back()->set_value(value);
        return made.back();
    }
    HISTORY_STREAM stream;
    std::vector<node*> made;
};

} // namespace

TEST_F(UndoTest, EachFailedBlockGivesBackTheStateBeforeIt) {
    node* const entity = make(1);
    outcome const outer = api_block([&] {
        entity->set_value(2);
        outcome const inner = api_block([&] {
            entity->set_value(3);
            api_block([&] { entity->set_value(4); }); // goes well, and is undone with the block around it
            EXPECT_EQ(entity->value, 4);
            fail_now();
        });
        EXPECT_EQ(inner.error_number(), some_error);
        EXPECT_EQ(entity->value, 2);
        fail_now();
    });
    EXPECT_FALSE(outer.ok());
    EXPECT_EQ(entity->value, 1);
}

TEST_F(UndoTest, EachChangeIsLaterThanTheMomentsBeforeIt) {
    node* const entity = make(1);
    std::uint64_t const asked = detail::moment();
    EXPECT_FALSE(entity->changed_since(asked));
    EXPECT_TRUE(make()->changed_since(asked));

    std::uint64_t inBlock = 0;
    api_block([&] {
        entity->set_value(2);
        EXPECT_TRUE(entity->changed_since(asked));
        inBlock = detail::moment();
        EXPECT_FALSE(entity->changed_since(inBlock));
        entity->set_value(3); // no first change on this board any more
        EXPECT_TRUE(entity->changed_since(inBlock));
        inBlock = detail::moment();
        fail_now();
    });
    EXPECT_TRUE(entity->changed_since(inBlock)) << "the undo changed it";
    EXPECT_FALSE(entity->changed_since(detail::moment()));
}

TEST_F(UndoTest, DeletionIsUndoneOrLastsUntilTheStreamIsPruned) {
    node* const used = make(5);
    node* const entity = make(6);
    entity->set_left(used);
    long const living = undoable::living();

    api_block([&] { entity->lose(), fail_now(); });
    EXPECT_FALSE(entity->dead() || used->dead());
    EXPECT_EQ(entity->left, used);
    EXPECT_EQ(used->uses, 1);
    EXPECT_EQ(undoable::living(), living);

    api_block([&] { entity->lose(); });
    EXPECT_TRUE(entity->dead() && used->dead());
    EXPECT_EQ(entity->value, 6);
    EXPECT_EQ(undoable::living(), living - 2);
    EXPECT_EQ(stream.dead_entities(), 2u);
    made.clear();
    stream.prune();
    EXPECT_EQ(stream.dead_entities(), 0u);
}

TEST_F(UndoTest, WhatAFailedBlockMadeLivesOnAndKeepsWhatItUses) {
    node* const surface = make();
    surface->use();
    node* face = nullptr;
    api_block([&] {
        face = make(9);
        face->set_left(surface);
        fail_now();
    });
    EXPECT_EQ(face->value, 9);
    EXPECT_EQ(surface->uses, 2);
    face->lose();
    EXPECT_FALSE(surface->dead());
}

TEST_F(UndoTest, AFailedKernelFunctionLeavesNothingBehind) {
    node* const old = make(1);
    long const blocks = allocated_blocks();
    long const living = undoable::living();
    outcome const result = api_call("api_anything", [&] {
        (new node)->set_left(old);
        api_call("api_within", [&] { (new node)->set_left(old); });
        old->set_value(2);
        fail_now();
    });
    EXPECT_EQ(result.error_number(), some_error);
    EXPECT_EQ(old->value, 1);
    EXPECT_EQ(old->uses, 0);
    EXPECT_EQ(undoable::living(), living);
    EXPECT_EQ(allocated_blocks(), blocks);

    EXPECT_THROW(api_call("api_anything", [&] { old->set_value(3), throw std::string("foreign"); }), std::string);
    EXPECT_EQ(old->value, 1);
}

TEST_F(UndoTest, StepsTakeBackWhatFieldsOnlyShare) {
    node* const group = make();
    group->add_member(1);
    api_block([&] {
        group->add_member(2);
        api_block([&] { group->add_member(3); });
        api_block([&] { group->add_member(4), fail_now(); });
        EXPECT_EQ(group->members(), (std::vector{1, 2, 3}));
        fail_now();
    });
    EXPECT_EQ(group->members(), std::vector{1});
}

TEST_F(UndoTest, AnEntityDeletedDirectlyIsGoneFromEveryRecord) {
    auto* const entity = new node;
    api_block([&] {
        entity->set_value(1);
        api_block([&] { entity->set_value(2), entity->add_member(1), delete entity, fail_now(); });
        fail_now();
    });
    auto* const dead = new node;
    dead->lose();
    api_block([&] { dead->set_value(3), delete dead; });
    EXPECT_EQ(stream.dead_entities(), 0u);
}

TEST_F(UndoTest, AStreamTakesOverTheDeadOfAnother) {
    HISTORY_STREAM* child = nullptr;
    ASSERT_TRUE(api_create_history(child).ok());
    node* const entity = make(1);
    set_default_stream(child);
    api_block([&] { entity->lose(); });
    set_default_stream(&stream);
    ASSERT_EQ(child->dead_entities(), 1u);
    int const finished = stream.finished_blocks();
    api_block([&] {
        entity->set_value(2); // an open record names the child
        stream.take_over(*child);
        delete child;
    });
    EXPECT_EQ(stream.dead_entities(), 1u);
    EXPECT_EQ(stream.finished_blocks(), finished + 2);
}

TEST_F(UndoTest, TheStreamOfAnEndedThreadServesTheNextUnlessItKeepsTheDead) {
    auto const streamOf = [](std::function<void()> const& work) {
        HISTORY_STREAM* used = nullptr;
        std::thread([&] {
            work();
            used = get_default_stream(true);
        }).join();
        return used;
    };
    HISTORY_STREAM* const first = streamOf([] {});
    EXPECT_EQ(streamOf([] { (new node)->lose(); }), first);
    EXPECT_EQ(first->dead_entities(), 1u);
    EXPECT_NE(streamOf([] {}), first);
    first->prune();
}

TEST_F(UndoTest, ManySmallBlocksInsideOneCostTheirOwnChangesOnly) {
    // With a cost that grew with what the outer block holds, this would take minutes.
    node* const group = make();
    api_block([&] {
        for (int i = 0; i < 100000; ++i) api_block([&] { make(i), group->add_member(i); });
        fail_now();
    });
    EXPECT_TRUE(group->members().empty());
}
