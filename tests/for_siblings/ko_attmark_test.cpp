/*
 * Checks marks that are attached to an entity under a marker and may carry a pointer. Marks are
 * set, tested and deleted through static functions of AttPV_Mark, and each marker has its own.
 * Splitting and merging entities carries them along by different rules for the mark and its
 * pointer.
 */
#include <gtest/gtest.h>

#include "for_siblings/ko_attmark.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/splitting.h"
#include "tests/support/sample_bodies.h"

namespace {

// Each test gets two markers and a fresh vertex; the two integers serve only as addresses to tell
// apart.
class MarkTest : public testing::Test {
protected:
    Gk_Marker const seen_ = Gk_Marker::Next(), done_ = Gk_Marker::Next();
    VERTEX* const vertex_ = new VERTEX;
    int first_ = 1, second_ = 2;
};

TEST_F(MarkTest, MarksOfDifferentMarkersStandAlone) {
    // Setting the mark twice must not leave two of them, since one deletion has to remove it.
    for (int times = 0; times < 2; ++times) AttPV_Mark::setMark(vertex_, seen_);
    AttPV_Mark::setMark(vertex_, done_);
    AttPV_Mark::deleteMark(vertex_, seen_);
    EXPECT_FALSE(AttPV_Mark::testMark(vertex_, seen_));
    EXPECT_TRUE(AttPV_Mark::testMark(vertex_, done_));
}

TEST_F(MarkTest, KeepsThePointerThatItWasMadeWith) {
    AttPV_Mark::setPtr(vertex_, seen_, &first_);
    AttPV_Mark::setPtr(vertex_, seen_, &second_);
    EXPECT_EQ(AttPV_Mark::getPtr(vertex_, seen_), &first_);
    // A null pointer takes the mark away altogether, while setMark below makes a mark with no
    // pointer, which later calls can't give one.
    AttPV_Mark::setPtr(vertex_, seen_, nullptr);
    EXPECT_FALSE(AttPV_Mark::testMark(vertex_, seen_));
    AttPV_Mark::setMark(vertex_, seen_);
    AttPV_Mark::setPtr(vertex_, seen_, &first_);
    EXPECT_EQ(AttPV_Mark::getPtr(vertex_, seen_), nullptr);
}

TEST_F(MarkTest, FollowsItsEntityThroughSplitsAndMerges) {
    FACE* const face = first_face(make_patch());
    AttPV_Mark::setPtr(face, seen_, &first_);
    ASSERT_TRUE(api_split_face(face, 1, 0, 0.3).ok());
    ASSERT_TRUE(face->next());
    EXPECT_TRUE(AttPV_Mark::testMark(face->next(), seen_));
    // The new face inherits the mark but not the pointer, so two faces never share one after a
    // split.
    EXPECT_EQ(AttPV_Mark::getPtr(face->next(), seen_), nullptr);
    EXPECT_EQ(AttPV_Mark::getPtr(face, seen_), &first_);

    AttPV_Mark::setPtr(vertex_, seen_, &second_);
    auto *const free = new VERTEX, *const marked = new VERTEX;
    AttPV_Mark::setPtr(marked, seen_, &first_);
    merge_attrib(marked, vertex_);
    EXPECT_EQ(AttPV_Mark::getPtr(marked, seen_), &first_) << "the survivor's own mark stays";
    // A survivor without a mark takes over the other's, pointer included.
    merge_attrib(free, marked);
    EXPECT_EQ(AttPV_Mark::getPtr(free, seen_), &first_);
}

TEST_F(MarkTest, NothingIsNeverMarked) {
    AttPV_Mark::setMark(nullptr, seen_);
    AttPV_Mark::setPtr(nullptr, seen_, &first_);
    AttPV_Mark::deleteMark(nullptr, seen_);
    EXPECT_FALSE(AttPV_Mark::testMark(nullptr, seen_));
    EXPECT_EQ(AttPV_Mark::getPtr(nullptr, seen_), nullptr);
}

} // namespace
