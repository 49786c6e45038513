/*
 * Checks the entities themselves: class codes, shared geometry that lives by its count of users,
 * undo of links and values, the parameter range of edges, the face chain of a shell and coedges
 * with a curve of their own. Many tests make a change, let in_failed_block take it back, and then
 * ask for the earlier state. Others lose an entity and go on asking it, since dead entities must
 * still answer. Simple shapes, a line along x and a unit circle, make the expected parameters easy
 * to work out.
 */
#include <cmath>
#include <functional>
#include <numbers>

#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/entities/copy.h"
#include "platform/kernel/entities/model_file.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/platform/kernel/entities/scratch_model.h"
#include "tests/support/sample_bodies.h"

namespace {

// A parameter on this line equals the x coordinate.
straight const x_axis({0, 0, 0}, {1, 0, 0});
// On this circle a parameter is an angle, and parameter 0 is the point (1, 0, 0).
ellipse const circle({0, 0, 0}, {0, 0, 1}, {1, 0, 0}, 1.0);

using EntityClass = scratch_model;
using SharedGeometry = scratch_model;
using Undo = scratch_model;
using EdgeRange = scratch_model;
using Shell = scratch_model;
using Tcoedge = scratch_model;

TEST_F(EntityClass, AnswersItsOwnAndItsParentsCodes) {
    TEDGE const edge;
    // Positive levels count down from ENTITY: 1 is EDGE and 2 is TEDGE. Negative ones count up
    // from the class itself: -1 is EDGE and -2 is ENTITY. Zero is the class itself, and a level
    // past either end gives -1.
    struct {
        int level, code;
    } const cases[] = {{0, TEDGE_TYPE}, {2, TEDGE_TYPE},   {1, EDGE_TYPE}, {3, -1},
                       {-1, EDGE_TYPE}, {-2, ENTITY_TYPE}, {-3, -1}};
    for (auto const& [level, code] : cases) EXPECT_EQ(edge.identity(level), code) << level;
    EXPECT_TRUE(is_EDGE(&edge));
    EXPECT_FALSE(is_TEDGE(new EDGE));
    EXPECT_FALSE(is_EDGE(nullptr));
}

TEST_F(EntityClass, FailsWhereATestPlansIt) {
    kernel_test_plan plan;
    CURVE* const curve = make_curve(x_axis);
    auto* const edge = new EDGE(nullptr, nullptr, curve, 0);
    ENTITY_LIST list;
    list.add(edge);
    // Saved before a failure is planned, so the restore case has sound text to read.
    std::string const text = model_text(list);
    struct {
        char const* function;
        std::function<void()> call;
    } const cases[] = {
        {"make_curve", [] { make_curve(x_axis); }},
        {"ENTITY::add", [&] { new EDGE(nullptr, nullptr, curve, 0); }},
        {"EDGE::param_range", [&] { edge->param_range(); }},
        {"ATTRIB::ATTRIB", [&] { new ATTRIB(edge); }},
        {"copy_entities",
         [&] {
             ENTITY_LIST copies;
             copy_entities(list, copies);
         }},
        {"restore_model",
         [&] {
             ENTITY_LIST restored;
             check_outcome(restore_model_text(text, restored));
         }},
        {"api_save_entity_list", [&] { check_outcome(api_save_entity_list(stdout, 1, list)); }},
    };
    // Each call must come out with the planned error 77 and leave as many living objects as
    // before, so whatever was half made when the error struck is gone again.
    for (auto const& [function, call] : cases) {
        long const living = undoable::living();
        plan.fail(function, 77);
        EXPECT_EQ(error_trap(call).error_number(), 77) << function;
        EXPECT_EQ(undoable::living(), living) << function;
    }
    // The failed EDGE in the second case was to use this curve too, and its share must have been
    // given back.
    EXPECT_EQ(curve->use_count(), 1);
}

TEST_F(SharedGeometry, LivesAsLongAsSomebodyUsesIt) {
    CURVE* const curve = make_curve(x_axis);
    auto* const first = new EDGE(nullptr, nullptr, curve, 0);
    auto* const second = new EDGE(nullptr, nullptr, curve, 0);
    EXPECT_EQ(curve->use_count(), 2);
    // Setting the geometry an edge already has must not let the curve drop to no users on the way.
    first->set_geometry(curve);
    first->lose();
    EXPECT_FALSE(curve->dead());
    // A pin counts as a user: the curve outlives its last edge and dies when the pin goes.
    curve->pin();
    second->set_geometry(nullptr);
    EXPECT_FALSE(curve->dead());
    curve->unpin();
    EXPECT_TRUE(curve->dead());
    EXPECT_TRUE(curve->equation()) << "values stay readable";
}

TEST_F(SharedGeometry, GoesWithItsLastPinAlsoInAFailedBlock) {
    CURVE* const curve = make_curve(x_axis);
    curve->pin();
    // Unlike links and values, the release of a pin is not taken back when the block fails, so the
    // curve stays dead.
    in_failed_block([&] { curve->unpin(); });
    EXPECT_TRUE(curve->dead());
}

TEST_F(SharedGeometry, OutlivesAHolderThatAFailedBlockMade) {
    auto* const face = new FACE(nullptr, nullptr, make_surface(plane({0, 0, 0}, {0, 0, 1})), 0);
    FACE* left_over = nullptr;
    // The undo already takes back the share this face had in the surface. Losing the face
    // afterwards must not give it back a second time, or the count would fall from 1 to 0 under
    // the first face.
    in_failed_block([&] { left_over = new FACE(nullptr, nullptr, face->geometry(), 0); });
    left_over->lose();
    ASSERT_FALSE(face->geometry()->dead());
    EXPECT_EQ(face->geometry()->use_count(), 1);
}

TEST_F(Undo, GivesBackLinksValuesAndLives) {
    BODY* const body = make_cube();
    FACE* const face = first_face(body);
    COEDGE* const coedge = face->loop()->start();
    EDGE* const edge = coedge->edge();
    APOINT* const point = edge->start()->geometry();
    auto const range = edge->param_range();
    auto const coords = point->coords();
    ENTITY* const next = coedge->next();
    // One change of each kind: coordinates, a stored range, an opened equation, two links and a
    // life.
    in_failed_block([&] {
        point->set_coords({9, 9, 9});
        edge->set_param_range(QEBinterval(3, 4));
        edge->geometry()->change_equation()->negate();
        coedge->set_next(nullptr);
        face->set_next(nullptr);
        edge->lose();
    });
    EXPECT_FALSE(edge->dead());
    EXPECT_EQ(coedge->next(), next);
    EXPECT_TRUE(face->next());
    // The distance must be exactly zero: the old coordinates are put back, not worked out again.
    EXPECT_EQ(point->coords().distance_to_point(coords), 0.0);
    EXPECT_TRUE(edge->param_range() == range);
    EXPECT_EQ(edge->geometry()->equation()->eval_position(0.25).distance_to_point(edge->position_at(0.25)), 0.0);
    EXPECT_TRUE(body->lump()->shell()->is_closed());
}

TEST_F(Undo, LeavesTheDeadHarmless) {
    BODY* const body = make_cube();
    SHELL* const shell = body->lump()->shell();
    FACE* const face = shell->face();
    COEDGE* const coedge = face->loop()->start();
    EDGE* const edge = coedge->edge();
    VERTEX* const vertex = edge->start();
    // Losing the body reaches down to its vertices, and the undo must bring the whole tree back
    // before it is lost for good below.
    in_failed_block([&] { body->lose(); });
    EXPECT_TRUE(shell->is_closed());
    EXPECT_EQ(coedge->edge(), edge);
    body->lose();
    for (ENTITY* entity : std::initializer_list<ENTITY*>{body, shell, face, coedge, edge, vertex}) {
        EXPECT_TRUE(entity->dead()) << entity->type_name();
        // Losing something dead again has no effect, and it then has neither owner nor attributes.
        entity->lose();
        EXPECT_EQ(entity->first_attribute(), nullptr);
        EXPECT_EQ(entity->owner(), nullptr) << entity->type_name();
    }
    EXPECT_EQ(edge->start(), vertex) << "callers ask a replaced edge for its ends";
    // Questions to the dead get an answer rather than an error: the shell is not closed, the face
    // has no geometry, and the coedge gives the range from 0 to 1.
    EXPECT_FALSE(shell->is_closed());
    EXPECT_EQ(face->geometry(), nullptr);
    EXPECT_TRUE(coedge->param_range() == QEBinterval(0, 1));
}

TEST_F(Undo, KeepsTheShapeObjectThatNobodyOpened) {
    CURVE* const curve = make_curve(circle);
    auto const* const equation = curve->equation();
    // This block changes the count of users but does not open the equation, so the very same
    // object must still be there afterwards.
    in_failed_block([&] { curve->add(); });
    EXPECT_EQ(curve->equation(), equation);
    EXPECT_EQ(curve->use_count(), 0);
    // Once the equation was opened for change, just its shape is promised: parameter 0 is at (1,
    // 0, 0) again, not at (6, 0, 0).
    in_failed_block([&] { *curve->change_equation() *= translate_transf({5, 0, 0}); });
    EXPECT_LT(curve->equation()->eval_position(0).distance_to_point({1, 0, 0}), 1e-12);
}

TEST_F(EdgeRange, FollowsTheVerticesUntilOneIsStored) {
    VERTEX* const end = vertex_at({2, 0, 0});
    EDGE edge(vertex_at({0, 0, 0}), end, make_curve(x_axis), 0);
    EXPECT_TRUE(edge.param_range() == QEBinterval(0, 2));
    // With no range stored, the edge works it out from its vertices at each question, so moving
    // the end point from 2 to 3 shows at once.
    end->geometry()->set_coords({3, 0, 0});
    EXPECT_TRUE(edge.param_range() == QEBinterval(0, 3));
    edge.set_param_range(QEBinterval(0.5, 1));
    // Turning the sense negates a stored range and swaps its ends: 0.5 to 1 becomes -1 to -0.5.
    edge.set_sense(1);
    EXPECT_TRUE(edge.param_range() == QEBinterval(-1, -0.5)) << "the same stretch of curve";
    // Another vertex on the same point leaves the stored range standing, while one at x = 7 does
    // not.
    edge.set_end(new VERTEX(end->geometry()));
    EXPECT_TRUE(edge.param_range() == QEBinterval(-1, -0.5)) << "the same place";
    edge.set_end(vertex_at({7, 0, 0}));
    EXPECT_FALSE(edge.param_range() == QEBinterval(-1, -0.5));
    // An edge without curve and vertices falls back to 0 to 1.
    EXPECT_TRUE(EDGE().param_range() == QEBinterval(0, 1));
}

TEST_F(EdgeRange, OfAClosingEdge) {
    double const pi = std::numbers::pi;
    // Makes an arc from angle 0 to the given one and then closes it by setting its end to its
    // start. The vertices no longer tell a tiny arc from a full turn, so the length it had before
    // must decide.
    auto const length_after_closing = [&](double angle) {
        EDGE edge(vertex_at({1, 0, 0}), vertex_at({std::cos(angle), std::sin(angle), 0}), make_curve(circle), 0);
        edge.set_end(edge.start());
        EXPECT_TRUE(edge.closed());
        return edge.param_range().length();
    };
    // From 0.01 the nearest fitting length is the arc itself; from a full turn less 0.01 it is the
    // full turn.
    EXPECT_NEAR(length_after_closing(0.01), 0.01, 1e-9) << "a short arc does not become a circle";
    EXPECT_NEAR(length_after_closing(2 * pi - 0.01), 2 * pi, 1e-9);

    // The end has no usable position, so there is no earlier range to go by, and the closed edge
    // takes the whole circle.
    EDGE lost(vertex_at({1, 0, 0}), vertex_at({NAN, 0, 0}), make_curve(circle), 0);
    lost.set_end(lost.start());
    EXPECT_NEAR(lost.param_range().length(), 2 * pi, 1e-9) << "a range that nobody can work out is not missed";
}

TEST_F(Shell, KnowsItsLastFaceHoweverFacesComeAndGo) {
    std::vector<FACE*> faces;
    auto* const shell = new SHELL;
    // Walks the chain to its end and holds the shell's own answer against it. An empty shell must
    // give null.
    auto const expect_last = [&] {
        FACE* last = shell->face();
        while (last && last->next()) last = last->next();
        EXPECT_EQ(shell->last_face(), last);
    };
    // Hangs the new face behind the last one the shell knows, or makes it the first. The vector
    // mirrors the chain so that faces can be picked by place.
    auto const append = [&] {
        auto* const face = new FACE;
        face->set_shell(shell);
        if (FACE* const last = shell->last_face())
            last->set_next(face);
        else
            shell->set_face(face);
        faces.push_back(face);
        expect_last();
    };
    // Takes out the face at place i by linking around it. The first face has no one before it, so
    // there the shell's own link moves on.
    auto const take_out = [&](std::size_t i) {
        FACE* const face = faces[i];
        if (i == 0)
            shell->set_face(face->next());
        else {
            EXPECT_EQ(face->previous(), faces[i - 1]);
            faces[i - 1]->set_next(face->next());
        }
        // The face's link is cut only after its neighbours were joined, since they are joined
        // through it.
        face->set_next(nullptr);
        face->set_shell(nullptr);
        faces.erase(faces.begin() + i);
        expect_last();
    };
    for (int i = 0; i < 6; ++i) append();
    // The last, a middle and the first face, by places in a vector that shrinks: what is left are
    // the faces made as numbers 1, 3 and 4.
    for (std::size_t const i : {5, 2, 0}) take_out(i);
    append();
    in_failed_block([&] {
        append();
        // The undo takes this face out of the chain but knows nothing of the vector. After the
        // block the two no longer match, so the rest of the test goes by the chain alone.
        faces.pop_back();
        take_out(1);
    });
    expect_last();
    append();
    while (shell->face()) shell->set_face(shell->face()->next());
    expect_last();
}

TEST_F(Shell, StandsFacesInACircle) {
    auto* const second = new FACE;
    auto* const shell = new SHELL(new FACE(nullptr, second, nullptr, 0));
    // The two faces now point at each other. Looking for the last one must stop before the first
    // comes round again.
    second->set_next(shell->face());
    EXPECT_EQ(shell->last_face(), second);
    EXPECT_FALSE(shell->is_closed());
}

TEST_F(Tcoedge, RunsAlongItsOwnCurve) {
    EDGE* const edge = new TEDGE(vertex_at({0, 0, 0}), vertex_at({2, 0, 0}), make_curve(x_axis), 0);
    // With sense 1 the coedge gets a reversed curve of its own: parameters run from -2, at x = 2,
    // to 0, at x = 0.
    TCOEDGE coedge(edge, 1);
    EXPECT_TRUE(coedge.param_range() == QEBinterval(-2, 0));
    EXPECT_LT(coedge.get_3D_curve()->equation()->eval_position(-2).distance_to_point({2, 0, 0}), 1e-12);
    EXPECT_LT(coedge.start_position().distance_to_point({2, 0, 0}), 1e-12);
    CURVE* const curve = coedge.get_3D_curve();
    // The sense alone changes neither curve nor range. Setting the edge again makes them anew for
    // the sense that now holds, and the curve used before dies.
    coedge.set_sense(0);
    EXPECT_EQ(coedge.get_3D_curve(), curve);
    EXPECT_TRUE(coedge.param_range() == QEBinterval(-2, 0)) << "who reverses a loop turns them himself";
    coedge.set_edge(edge);
    EXPECT_TRUE(coedge.param_range() == QEBinterval(0, 2));
    EXPECT_TRUE(curve->dead());
}

} // namespace
