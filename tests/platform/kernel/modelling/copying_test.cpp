/*
 * Copies and places bodies, then checks that the result is whole and stands where it should. Most
 * tests build a body, take down points, boxes or flaws, attach a transform with api_apply_transf
 * and work it into the geometry with api_flatten_body. The earlier measurements are then compared
 * with the new state. The order matters, because the expected places have to be computed before
 * the body is changed. Other tests cover geometry shared between bodies and transforms that must
 * be refused.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/makers.h"
#include "tests/platform/kernel/modelling/bodies.h"
#include "tests/support/real_parts.h"
#include "tests/support/soundness.h"

namespace {

TEST(Copying, ACopyIsWholeAndItsOwn) {
    for (sample_body const& sample : sample_bodies()) {
        SCOPED_TRACE(sample.name);
        BODY* const body = sample.make();
        BODY* copy = nullptr;
        // A copy is judged by equal part counts, by edges that are all new, and by staying sound
        // once the original is gone.
        ASSERT_TRUE(api_copy_body(body, copy).ok());
        model_parts const before(body), copied(copy);
        EXPECT_EQ(copied.faces.size(), before.faces.size());
        EXPECT_EQ(copied.edges.size(), before.edges.size());
        EXPECT_EQ(copied.vertices.size(), before.vertices.size());
        // Equal counts would also hold for a copy that shared its edges, so each edge pointer is
        // looked up among the original's.
        for (EDGE* edge : copied.edges)
            EXPECT_EQ(std::find(before.edges.begin(), before.edges.end(), edge), before.edges.end());
        expect_sound(copy);
        // The original goes first, so the second soundness check fails if the copy still leans on
        // any of its parts.
        body->lose();
        expect_sound(copy);
    }
    // A null source has to come back as a failed outcome, not as a crash.
    ENTITY* none = nullptr;
    EXPECT_FALSE(api_copy_entity(nullptr, none).ok());
}

struct placement {
    char const* what;
    QEBtransf value;
};

// The shape stays where it is, whatever the placement was: solids keep their inside, boundaries their faces.
TEST(Copying, FlatteningLeavesTheShapeInSpace) {
    // Each placement builds on the one before: a turn with a shift, then the same doubled in size,
    // then that mirrored in x, which also swaps left and right.
    QEBtransf turned = rotation_transf(0.7, {1, 2, 3}, QEBunit_vector(1, 1, 0));
    turned *= translate_transf({5, -3, 2});
    QEBtransf grown = turned;
    grown *= scale_transf(2, 2, 2);
    QEBtransf mirrored = grown;
    mirrored *= scale_transf(-1, 1, 1);
    pushed_option const careful("check_level", 30);
    // The first element names its type, which fixes the type of the list, so the others can be
    // plain braces.
    for (auto const& [what, value] : {placement{"turned", turned}, {"grown", grown}, {"mirrored", mirrored}})
        for (sample_body const& sample : sample_bodies()) {
            SCOPED_TRACE(std::string(sample.name) + " " + what);
            BODY* const body = sample.make();
            // The expected box is taken while the body is still unplaced, with the transform
            // passed in separately.
            QEBbox const expected = get_body_box(body, &value);
            // This refers to the vertex's own point, so after flattening it shows the new
            // coordinates. The vertex's point object must therefore be updated in place, not
            // exchanged.
            APOINT const& first = *model_parts(body).vertices[0]->geometry();
            QEBposition const corner = first.coords() * value;

            ASSERT_TRUE(api_apply_transf(body, value).ok());
            ASSERT_TRUE(api_flatten_body(body).ok());
            EXPECT_EQ(body->transform(), nullptr);
            EXPECT_LT(first.coords().distance_to_point(corner), 1e-9);
            expect_sound(body);

            // Under another placement the shape still stands there.
            ASSERT_TRUE(api_change_body_trans(body, new TRANSFORM(turned)).ok());
            // The stored coordinates alone no longer give the corner; only multiplied by the new
            // placement do they. Changing the transform thus has to move the geometry the opposite
            // way.
            EXPECT_LT((first.coords() * turned).distance_to_point(corner), 1e-9);
            ASSERT_TRUE(api_flatten_body(body).ok());
            // Wires, points and open sheets have no inside, so the box and containment checks
            // below are for closed solids.
            if (!is_closed_solid_body(body)) continue;
            QEBbox const now = get_body_box(body);
            // The middles need to agree only to a fifth of the expected diagonal. That catches a
            // body in the wrong place but tolerates a looser box.
            EXPECT_NEAR(now.mid().distance_to_point(expected.mid()), 0.0, 0.2 * expected.diagonal());
            point_containment far = point_unknown;
            // The point lies beyond the highest corner of the box, so a proper solid reports it
            // outside. A solid whose faces point the wrong way, as an unhandled mirroring would
            // leave it, reports it inside.
            ASSERT_TRUE(api_point_in_body(now.high() + QEBvector(1, 2, 3), body, far).ok());
            EXPECT_EQ(far, point_outside) << "no solid is turned inside out";
        }
}

// Files write their placements in single precision, or with six digits.
TEST(Copying, ARoundedTurnBendsNothing) {
    // Six digits leave the rows slightly off unit length: the squares of the first row add up to
    // about 1.0000004. Flattening must not take that for a distortion.
    QEBmatrix const six(0.790971, 0.481736, -0.377221, -0.377221, 0.869357, 0.319254, 0.481736, -0.110225, 0.869357);
    QEBmatrix grown = six;
    grown *= 25.4;
    for (QEBmatrix const& matrix : {six, grown})
        for (real_part const& part : real_parts()) {
            SCOPED_TRACE(testing::Message() << part.name << ", " << matrix[0][0]);
            BODY* const body = part.make();
            // Both matrices go with the same trailing arguments, so the factor of 25.4 is carried
            // by the matrix alone.
            ASSERT_TRUE(api_apply_transf(body, {matrix, {300, -200, 100}, 1, 1, 0, 0}).ok());
            ASSERT_TRUE(api_flatten_body(body).ok());
            EXPECT_EQ(flawsOf(body), "");
        }
}

TEST(Copying, ATolerantCoedgeOfAWireMovesAlong) {
    EDGE* edge = line_between(vertex_at({0, 0, 0}), vertex_at({1, 0, 0}));
    TCOEDGE* const side = new TCOEDGE;
    // The coedge is joined to the edge before the wire is made, and the wire must take it over, as
    // the check on edge->coedge() below confirms.
    detail::join_edge(side, edge, 0);
    side->set_param_range(edge->param_range());
    // The coedge gets a curve made from the edge's equation, so moving the edge's curve alone
    // would leave this one behind.
    side->set_3D_curve(make_curve(*edge->geometry()->equation()));
    BODY* body = nullptr;
    ASSERT_TRUE(api_make_ewire(1, &edge, body).ok());
    ASSERT_TRUE(api_apply_transf(body, translate_transf({5, 5, 5})).ok());
    ASSERT_TRUE(api_flatten_body(body).ok());
    EXPECT_EQ(edge->coedge(), side);
    EXPECT_EQ(side->start_position().y, 5.0);
}

TEST(Copying, ABodyThatIsPlacedLeavesOthersWhereTheyAre) {
    for (sample_body const& sample : sample_bodies()) {
        SCOPED_TRACE(sample.name);
        BODY* const body = sample.make();
        BODY* neighbour = nullptr;
        ASSERT_TRUE(api_copy_body(body, neighbour).ok());
        model_parts const mine(body), its(neighbour);
        // From here the neighbour refers to the very same surfaces, points and curves as the body.
        // Pairing them by index relies on a copy listing its parts in the order of the original.
        for (std::size_t i = 0; i < mine.faces.size(); ++i) its.faces[i]->set_geometry(mine.faces[i]->geometry());
        for (std::size_t i = 0; i < mine.vertices.size(); ++i)
            its.vertices[i]->set_geometry(mine.vertices[i]->geometry());
        for (std::size_t i = 0; i < mine.edges.size(); ++i) {
            QEBinterval const range = mine.edges[i]->param_range();
            its.edges[i]->set_geometry(mine.edges[i]->geometry());
            // The range goes in after the curve it belongs to; an edge without a curve gets none.
            if (mine.edges[i]->geometry()) its.edges[i]->set_param_range(range);
        }
        // Flaws are compared before and after, so the test asks only that the move adds none.
        std::string const flaws = flawsOf(body);
        QEBbox const before = get_body_box(neighbour);
        ASSERT_TRUE(api_apply_transf(body, translate_transf({5, 6, 7})).ok());
        ASSERT_TRUE(api_flatten_body(body).ok());
        // Without the reset, a remembered box could hide that shared geometry had moved under the
        // neighbour.
        api_reset_boxes(neighbour);
        EXPECT_LT(get_body_box(neighbour).low().distance_to_point(before.low()), 1e-9);
        EXPECT_LT(get_body_box(body).low().distance_to_point(before.low() + QEBvector(5, 6, 7)), 1e-9);
        EXPECT_EQ(flawsOf(neighbour), flaws);
        EXPECT_EQ(flawsOf(body), flaws);
    }
}

TEST(Copying, ASingularTransformChangesNothing) {
    BODY* const body = make_cube();
    // The first has no inverse because it squashes y to zero; the others carry a shift that is not
    // a finite number.
    for (QEBtransf const& by :
         {scale_transf(1, 0, 1), translate_transf({0, NAN, 0}), translate_transf({HUGE_VAL, 0, 0})})
        EXPECT_FALSE(api_apply_transf(body, by).ok());
    EXPECT_EQ(body->transform(), nullptr);
    // A shear would bend a sphere out of its kind: the block is undone as a whole.
    BODY* const ball = make_sphere({0, 0, 0}, 1);
    // Setting the transform directly passes by api_apply_transf, so flattening itself has to
    // refuse. Stretching y by 2 would turn the sphere into an ellipsoid.
    ball->set_transform(new TRANSFORM(scale_transf(1, 2, 1)));
    EXPECT_FALSE(api_flatten_body(ball).ok());
    EXPECT_TRUE(ball->transform());
    expect_sound(ball);
}

} // namespace
