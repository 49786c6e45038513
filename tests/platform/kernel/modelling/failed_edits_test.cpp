#include "platform/kernel/entities/model_file.h"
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

struct edit {
    char const* name;
    outcome (*run)(BODY*);
};

edit const edits[] = {
    {"delete", [](BODY* body) { return api_del_entity(body); }},
    {"remove a face", [](BODY* body) { return api_remove_face(faces_of(body)[0]); }},
    {"unhook a face",
     [](BODY* body) {
         BODY* alone = nullptr;
         return api_unhook_face(faces_of(body)[0], alone);
     }},
    {"reverse", [](BODY* body) { return api_reverse_body(body); }},
    {"copy",
     [](BODY* body) {
         BODY* copy = nullptr;
         return api_copy_body(body, copy);
     }},
    {"move", [](BODY* body) { return api_apply_transf(body, scale_transf(2, 2, 2)); }},
    {"clean", [](BODY* body) { return api_clean_body(body); }},
    {"separate",
     [](BODY* body) {
         int count = 0;
         BODY** bodies = nullptr;
         outcome const result = api_separate_body(body, count, bodies);
         tolm_discard(bodies);
         return result;
     }},
    {"split closed faces", [](BODY* body) { return api_split_periodic_faces(body); }},
    {"convert to splines",
     [](BODY* body) {
         ENTITY* converted = nullptr;
         return api_convert_to_spline(body, converted);
     }},
};

std::string text_of(BODY* body) {
    ENTITY_LIST bodies;
    bodies.add(body);
    return model_text(bodies);
}

// The kernel's heap fails at one request after the other, so the error comes in the middle of whatever an edit does.
TEST(FailedEdits, ChangeNothingWhereverTheyStop) {
    int stopped = 0;
    for (sample_body const& sample : sample_bodies())
        for (edit const& each : edits) {
            SCOPED_TRACE(std::string(sample.name) + ", " + each.name);
            BODY* body = sample.make();
            if (faces_of(body).empty()) continue;
            std::string const before = text_of(body);
            for (int nth = 1;; nth += 1 + nth / 4) {
                kernel_test_plan plan;
                plan.fail("tolm_allocate", 77, nth);
                long const living = undoable::living();
                outcome const result = each.run(body);
                if (plan.calls("tolm_allocate") < nth) break;
                if (result.ok()) { // could do without
                    body = sample.make();
                    continue;
                }
                ++stopped;
                ASSERT_EQ(undoable::living(), living) << nth;
                ASSERT_FALSE(body->dead()) << nth;
                ASSERT_TRUE(text_of(body) == before) << nth;
            }
        }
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
                absorb_others<>([&] { // an interruption leaves all blocks
                    api_block([&] {
                        check_outcome(api_reverse_body(body));
                        std::string const between = text_of(body);
                        outcome const inner = api_block([&] { check_outcome(each.run(body)), way.leave(); });
                        EXPECT_TRUE(inner.ok() || text_of(body) == between);
                        sys_error(5);
                    });
                });
                ASSERT_FALSE(tolm_interrupted());
                ASSERT_FALSE(body->dead());
                ASSERT_EQ(model_parts(body), parts);
                ASSERT_TRUE(text_of(body) == before);
            }
        }
}

} // namespace
