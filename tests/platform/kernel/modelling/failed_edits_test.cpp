/*
 * Runs a table of edits on the sample bodies and checks that an edit which does not finish leaves
 * no trace. One test lets the kernel's allocation fail at a later request each time, another wraps
 * the edits in nested blocks that fail or are interrupted, and the last runs them on deleted
 * bodies. The text of a body before and after shows whether its content is back, and the count of
 * living objects shows whether anything was left over.
 */
#include "platform/kernel/entities/model_file.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/cleaning.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/separation.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/platform/kernel/modelling/bodies.h"

namespace {

// Gives all edits one signature, so that the tests can loop over them; an entry ignores the
// argument it has no use for.
struct edit {
    char const* name;
    outcome (*run)(BODY*, FACE*);
};

edit const edits[] = {
    {"delete", [](BODY* body, FACE*) { return api_del_entity(body); }},
    {"remove a face", [](BODY*, FACE* face) { return api_remove_face(face); }},
    {"unhook a face",
     [](BODY*, FACE* face) {
         BODY* alone = nullptr;
         return api_unhook_face(face, alone);
     }},
    {"reverse", [](BODY* body, FACE*) { return api_reverse_body(body); }},
    {"copy",
     [](BODY* body, FACE*) {
         // The copy itself is not looked at: the tests watch the outcome and the source body.
         BODY* copy = nullptr;
         return api_copy_body(body, copy);
     }},
    {"move", [](BODY* body, FACE*) { return api_apply_transf(body, scale_transf(2, 2, 2)); }},
    {"clean", [](BODY* body, FACE*) { return api_clean_body(body); }},
    {"separate",
     [](BODY* body, FACE*) {
         int count = 0;
         BODY** bodies = nullptr;
         outcome const result = api_separate_body(body, count, bodies);
         // The array of bodies comes from the kernel and is the caller's to release. This also
         // happens after a failure, when the pointer may still be null.
         tolm_discard(bodies);
         return result;
     }},
    {"split closed faces", [](BODY* body, FACE*) { return api_split_periodic_faces(body); }},
    {"convert to splines",
     [](BODY* body, FACE*) {
         ENTITY* converted = nullptr;
         return api_convert_to_spline(body, converted);
     }},
};

// The kernel's heap fails at one request after the other, so the error comes in the middle of whatever an edit does.
TEST(FailedEdits, ChangeNothingWhereverTheyStop) {
    int stopped = 0;
    for (sample_body const& sample : sample_bodies())
        for (edit const& each : edits) {
            SCOPED_TRACE(std::string(sample.name) + ", " + each.name);
            BODY* body = sample.make();
            // Some edits need a face, so bodies without one are left out.
            if (faces_of(body).empty()) continue;
            std::string const before = text_of(body);
            // Steps grow with the count: 1, 2, 3, 4, 6, 8, 11, 14 and so on. Early requests are
            // tried one by one, later ones in samples, which keeps long edits affordable.
            for (int nth = 1;; nth += 1 + nth / 4) {
                kernel_test_plan plan;
                plan.fail("tolm_allocate", 77, nth);
                long const living = undoable::living();
                outcome const result = each.run(body, faces_of(body)[0]);
                // The edit made fewer requests than nth, so the failure never struck and there are
                // no later places to try. This has to come before the test for success, which such
                // an edit would also pass.
                if (plan.calls("tolm_allocate") < nth) break;
                if (result.ok()) { // could do without
                    // The edit swallowed the failure and went through, so the body is changed and
                    // a new one takes its place. The text taken at the start still serves, as the
                    // same maker gives the same body.
                    body = sample.make();
                    continue;
                }
                ++stopped;
                // An object made by the failed edit and not released would raise this count.
                ASSERT_EQ(undoable::living(), living) << nth;
                ASSERT_FALSE(body->dead()) << nth;
                ASSERT_TRUE(text_of(body) == before) << nth;
            }
        }
    // If the failures never struck, each inner loop would end at once and the test would pass
    // without having checked anything.
    EXPECT_GT(stopped, 1000);
}

TEST(FailedEdits, AreTakenBackWithTheBlocksAroundThem) {
    struct {
        char const* name;
        void (*leave)(); // the inner block, after the edit
    } const ways[] = {
        {"inner block goes well", [] {}},
        {"inner block fails", [] { sys_error(5); }},
        {"inner block is interrupted", [] { interrupt_kernel(), sys_error(5); }},
    };
    for (sample_body const& sample : sample_bodies())
        for (edit const& each : edits) {
            BODY* const body = sample.make();
            if (faces_of(body).empty()) continue;
            std::string const before = text_of(body);
            model_parts const parts(body);
            for (auto const& way : ways) {
                SCOPED_TRACE(std::string(sample.name) + ", " + each.name + ", " + way.name);
                absorb_all([&] { // an interruption leaves all blocks
                    api_block([&] {
                        // The reversal gives the outer block a change of its own. The state
                        // between the blocks then differs from the first one, and the two steps
                        // back can be told apart.
                        check_outcome(api_reverse_body(body));
                        std::string const between = text_of(body);
                        outcome const inner =
                            api_block([&] { check_outcome(each.run(body, parts.faces[0])), way.leave(); });
                        // A failed inner block must go back to the state after the reversal, not
                        // further. An interruption does not get this far.
                        EXPECT_TRUE(inner.ok() || text_of(body) == between);
                        // The outer block fails even if the inner one went well, so its rollback
                        // has to include an edit that was already finished.
                        sys_error(5);
                    });
                });
                // A pending interruption would also stop the next round.
                ASSERT_FALSE(tolm_interrupted());
                ASSERT_FALSE(body->dead());
                // The comparison is by pointer: the same entities must come back, not lookalikes.
                // The next round depends on it, since it uses the same faces again.
                ASSERT_EQ(model_parts(body), parts);
                ASSERT_TRUE(text_of(body) == before);
            }
        }
}

// Lists and attributes of a host may name what was deleted long ago.
TEST(DeadBodies, StandEveryCall) {
    for (sample_body const& sample : sample_bodies()) {
        SCOPED_TRACE(sample.name);
        BODY* const body = sample.make();
        model_parts const parts(body);
        ASSERT_TRUE(api_del_entity(body).ok());
        long const living = undoable::living();
        // Whether these calls succeed does not matter here; they must return without crashing and
        // leave nothing behind. For a body without faces the face is null.
        for (edit const& each : edits) each.run(body, parts.faces.empty() ? nullptr : parts.faces[0]);
        ENTITY_LIST dead, problems;
        dead.add(body, 0);
        for (FACE* face : parts.faces) dead.add(face, 0);
        for (EDGE* edge : parts.edges) dead.add(edge, 0);
        for (VERTEX* vertex : parts.vertices) dead.add(vertex, 0);
        for (ENTITY* entity : dead) {
            QEBposition low, high;
            double area = 0.0, accuracy = 0.0;
            ENTITY* copy = nullptr;
            api_get_entity_box(dead, nullptr, low, high);
            api_ent_area(entity, 1e-3, area, accuracy);
            api_check_entity(entity, problems);
            // A copy of something dead must be refused, while for the box, area and check calls
            // above it is enough to return.
            EXPECT_FALSE(api_copy_entity(entity, copy).ok());
            EXPECT_TRUE(entity->dead());
            EXPECT_EQ(area, 0.0);
        }
        EXPECT_EQ(undoable::living(), living);
    }
}

} // namespace
