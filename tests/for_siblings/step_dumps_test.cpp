/*
 * Writes bodies and curves to numbered dump files, reads them back and checks that they are sound.
 * A second test copies single edges into wire bodies and compares them with their originals. In
 * both, the caller's things must come out unchanged: the save settings in the first, the text of
 * the source body in the second.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <set>

#include "healing/step_sources/VORNStepTolmHealer.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/runtime/file_info.h"
#include "platform/kernel/runtime/scope.h"
#include "tests/support/body_variants.h"
#include "tests/support/soundness.h"
#include "tests/support/structure.h"

namespace {

namespace fs = std::filesystem;

TEST(StepDumpsTest, NumberTheirFiles) {
    // The dumps take no folder and land in the current one, so the test moves to a folder of its
    // own.
    fs::path const home = fs::current_path(), folder = fs::path(testing::TempDir()) / "step_dumps_test";
    fs::create_directories(folder);
    fs::current_path(folder);
    // Runs also when an ASSERT leaves the test early. The folder is left before it is removed.
    scope_exit const restore([&] {
        fs::current_path(home);
        fs::remove_all(folder);
    });
    BODY* const body = make_cube();
    kept_value const keep(*save_info);
    // These settings are shared with the dumps, which must leave them as found.
    save_info->set_units(25.4);
    save_info->set_product_id("mine");
    std::string const longName(200, 'x');
    VORNStepTolmHealer::dump_body(body, "step");
    VORNStepTolmHealer::dump_body(body, nullptr);
    // Without a curve there is no file and no number is used up: the next wire gets 2.
    VORNStepTolmHealer::debug_wire_body_dump(nullptr);
    VORNStepTolmHealer::debug_wire_body_dump(
        static_cast<EDGE*>(edgesOf(make_torus({0, 0, 0}, {0, 0, 1}, 3, 1))[0])->geometry()->equation());
    VORNStepTolmHealer::dump_body(body, longName.c_str());
    EXPECT_EQ(save_info->units(), 25.4);
    EXPECT_EQ(save_info->product_id(), "mine");

    std::set<std::string> names;
    for (fs::directory_entry const& entry : fs::directory_iterator(folder)) {
        fs::path const& file = entry.path();
        names.insert(file.filename());
        std::FILE* const stream = std::fopen(file.c_str(), "r");
        ENTITY_LIST restored;
        EXPECT_TRUE(restore_model(stream, restored).ok());
        std::fclose(stream);
        ASSERT_EQ(restored.count(), 1);
        EXPECT_EQ(flawsOf(static_cast<BODY*>(restored[0])), "");
    }
    // The numbers run on across both functions, a null name becomes Body, and 200 letters aren't
    // cut short.
    EXPECT_EQ(names, (std::set<std::string>{"step0.tmx", "Body1.tmx", "wire2.tmx", longName + "3.tmx"}));
}

TEST(StepDumpsTest, CopyAnEdgeIntoAWire) {
    BODY* wire = nullptr;
    EXPECT_EQ(VORNStepTolmHealer::CreateNewWireBody(nullptr, wire).error_number(), 1);
    EXPECT_EQ(wire, nullptr);
    for (sample_body const& sample : sample_bodies())
        for (BodyVariant const& variant : bodyVariants) {
            SCOPED_TRACE(testing::Message() << sample.name << ", " << variant.name);
            BODY* const body = variant.apply(sample.make());
            std::string const before = text_of(body);
            for (ENTITY* const each : edgesOf(body)) {
                auto* const edge = static_cast<EDGE*>(each);
                // An edge without a curve, such as one at a pole, isn't given to the copy.
                if (!edge->geometry()) continue;
                ASSERT_TRUE(VORNStepTolmHealer::CreateNewWireBody(edge, wire).ok());
                EXPECT_EQ(flawsOf(wire), "");
                ASSERT_EQ(edgesOf(wire).count(), 1);
                COEDGE const* const coedge = static_cast<EDGE*>(edgesOf(wire)[0])->coedge();
                EXPECT_EQ(coedge->sense(), edge->coedge()->sense());
                // The copy of a tolerant edge must stay tolerant; the casts compare mere truth,
                // not the values returned.
                EXPECT_EQ(bool(is_TCOEDGE(coedge)), bool(is_TCOEDGE(edge->coedge())));
                EXPECT_EQ(edge_start_pos(coedge->edge()).distance_to_point(edge_start_pos(edge)), 0);
            }
            EXPECT_EQ(text_of(body), before);
        }
}

} // namespace
