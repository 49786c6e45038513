/*
 * Checks how a face holds on to a copy of its surface through a use-counted attribute.
 * setAnalyticSurface attaches the copy and getAnalyticSurface reads it back, while holder finds
 * the attribute itself so that a test can take it away. The tests put the face through deletion,
 * splitting, copying, merging, moving, rollback and saving, and check whether the kept surface
 * survives, is duplicated or is dropped.
 */
#include <gtest/gtest.h>

#include "attributes/VORNTolmBRepAttribTransfer.h"
#include "attributes/analytic_surface_attrib.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/entities/model_file.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/support/sample_bodies.h"

namespace {

using Transfer = VORNTolmBRepAttribTransfer;

// A sheet in the xy-plane whose face keeps a copy of its plane, as the export leaves it before it makes splines.
struct KeptSurfaceTest : testing::Test {
    // The members are initialised in this order and each needs the one before: the body, its face,
    // then the copy of that face's geometry.
    BODY* const body = make_sheet(plane({0, 0, 0}, {0, 0, 1}), QEBpar_box(QEBinterval(0, 4), QEBinterval(0, 4)));
    FACE* const face = first_face(body);
    ENTITY* const surface = [this] {
        ENTITY* copy = nullptr;
        api_copy_entity(face->geometry(), copy);
        return copy;
    }();
    KeptSurfaceTest() { Transfer::setAnalyticSurface(face, surface); }
};

ATTRIB* holder(ENTITY* entity) { return find_attrib(entity, ATTRIB_ANALYT_SURF_TYPE); }

ENTITY* kept(ENTITY* entity) {
    ENTITY* surface = nullptr;
    // Success is expected even when the attribute keeps no surface; the answer is then null. Only
    // a missing attribute makes this check fail.
    EXPECT_TRUE(Transfer::getAnalyticSurface(entity, surface));
    return surface;
}

// The casts are unchecked, so this works for planes only.
double height(ENTITY* surface) { return static_cast<plane const*>(static_cast<SURFACE*>(surface)->equation())->root.z; }

TEST_F(KeptSurfaceTest, LivesAsLongAsSomebodyUsesIt) {
    EXPECT_EQ(kept(face), surface);
    EXPECT_EQ(surface->use_count(), 1);
    surface->pin(); // a reader's own use
    // The attribute and the pin each hold one use, so losing the attribute leaves one and the
    // surface lives until unpin.
    holder(face)->lose();
    EXPECT_FALSE(surface->dead());
    surface->unpin();
    EXPECT_TRUE(surface->dead());

    // Starts non-null to show that a failed lookup clears its output.
    ENTITY* none = surface;
    EXPECT_FALSE(Transfer::getAnalyticSurface(face, none));
    EXPECT_EQ(none, nullptr);
}

TEST_F(KeptSurfaceTest, GoesWithItsBody) {
    body->lose();
    EXPECT_TRUE(surface->dead());
    EXPECT_FALSE(Transfer::setAnalyticSurface(face, nullptr)) << "the face is dead";
    EXPECT_FALSE(Transfer::setAnalyticSurface(nullptr, nullptr));
}

TEST_F(KeptSurfaceTest, IsALivingSurfaceOrNone) {
    FACE* const other = first_face(make_cube());
    // A body is a living entity but no surface, so it is refused.
    EXPECT_FALSE(Transfer::setAnalyticSurface(other, body));
    holder(face)->lose();
    EXPECT_FALSE(Transfer::setAnalyticSurface(other, surface)) << "it is dead";
    EXPECT_TRUE(Transfer::setAnalyticSurface(other, nullptr));
    EXPECT_EQ(kept(other), nullptr);
}

TEST_F(KeptSurfaceTest, EachPieceAndCopyHasItsOwn) {
    ASSERT_TRUE(api_split_face(face, 1, 0, 2.0).ok());
    FACE* const piece = face->next();
    ASSERT_TRUE(piece);
    BODY* copy = nullptr;
    ASSERT_TRUE(api_copy_body(body, copy).ok());

    // The split gives the body two faces and the copied body has two as well, which makes three
    // surfaces to compare with the first.
    ENTITY* const others[] = {kept(piece), kept(first_face(copy)), kept(first_face(copy)->next())};
    for (ENTITY* other : others) {
        ASSERT_TRUE(other);
        EXPECT_NE(other, surface);
        EXPECT_EQ(other->use_count(), 1);
        EXPECT_TRUE(*static_cast<SURFACE*>(other)->equation() == *static_cast<SURFACE*>(surface)->equation());
    }
    // If any of the others shared the first surface or its use count, losing this holder would be
    // felt there.
    holder(face)->lose();
    for (ENTITY* other : others) EXPECT_FALSE(other->dead());
}

TEST_F(KeptSurfaceTest, GoesOverToTheFaceThatTakesItsOwnIn) {
    FACE* const heir = first_face(make_grid(1));
    // The attribute changes owner before the old body is lost, so the surface no longer goes with
    // that body as it does in GoesWithItsBody.
    merge_attrib(heir, face);
    body->lose();
    EXPECT_EQ(kept(heir), surface);
    EXPECT_FALSE(surface->dead());
}

TEST_F(KeptSurfaceTest, SplitsGoOnWhenItCannotBeCopied) {
    kernel_test_plan plan;
    // Planned only now, because the fixture has already used the same call to make its own copy.
    // The split must still succeed, leaving the new piece with an attribute that keeps nothing.
    plan.fail("api_copy_entity");
    ASSERT_TRUE(api_split_face(face, 1, 0, 2.0).ok());
    EXPECT_EQ(kept(face->next()), nullptr);
    EXPECT_EQ(kept(face), surface);
}

TEST_F(KeptSurfaceTest, StaysWhereItsFaceIs) {
    ASSERT_TRUE(api_apply_transf(body, translate_transf({0, 0, 5})).ok());
    EXPECT_EQ(height(kept(face)), 0.0) << "so far only the placement is another one";
    // Flattening writes the placement into the geometry: the face's plane and the kept one both go
    // from z = 0 to z = 5.
    ASSERT_TRUE(api_flatten_body(body).ok());
    EXPECT_EQ(height(face->geometry()), 5.0);
    EXPECT_EQ(height(kept(face)), 5.0);
    // The kept surface was replaced and not moved in place, so pointers to the old one must not be
    // used after flattening.
    EXPECT_TRUE(surface->dead());
}

TEST_F(KeptSurfaceTest, FailedWorkLeavesItInPlace) {
    api_block([&](api_block_state& block) {
        face->lose();
        EXPECT_TRUE(surface->dead());
        // A failing outcome makes the block roll back, which has to restore the face, its
        // attribute and the single use of the surface.
        block.result = outcome(1);
    });
    EXPECT_EQ(kept(face), surface);
    EXPECT_FALSE(surface->dead());
    EXPECT_EQ(surface->use_count(), 1);

    FACE* leftOver = nullptr;
    api_block([&](api_block_state& block) {
        leftOver = new FACE;
        Transfer::setAnalyticSurface(leftOver, surface);
        block.result = outcome(1);
    });
    // Only one use is left, and it belongs to the first face. If this holder gave up a use that
    // the rollback had already undone, the count would drop from 1 to 0.
    holder(leftOver)->lose();
    EXPECT_FALSE(surface->dead()) << "the first face still uses it";
}

TEST_F(KeptSurfaceTest, IsNoPartOfAModelFile) {
    ENTITY_LIST restored;
    ASSERT_TRUE(restore_model_text(text_of(body), restored).ok());
    FACE* const again = first_face(static_cast<BODY*>(restored[0]));
    // The attribute itself comes back from the file, but without a surface. The split below shows
    // that such an empty one can be passed on to a new piece.
    EXPECT_EQ(kept(again), nullptr);
    ASSERT_TRUE(api_split_face(again, 1, 0, 2.0).ok());
    EXPECT_EQ(kept(again->next()), nullptr);
}

} // namespace
