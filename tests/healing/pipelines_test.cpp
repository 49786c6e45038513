/*
 * Runs sample bodies and real parts through each pipeline in turn and checks that sound ones come
 * out sound. For every pipeline the options are reset and set anew, then each body is measured,
 * wrapped in a container, repaired, and the resulting solids are measured again. A pipeline may
 * split a body, so the sums of area and volume are compared, not the bodies one by one.
 */
#include <gtest/gtest.h>

#include "healing/VORNkorepairutils.h"
#include "model/ko_bodytag.h"
#include "model/ko_cocoontag.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/events.h"
#include "tests/support/body_variants.h"
#include "tests/support/default_options.h"
#include "tests/support/real_parts.h"
#include "tests/support/soundness.h"
#include "tests/support/structure.h"

namespace {

class PipelinesTest : public DefaultOptionsTest {};

struct Pipeline {
    char const* name;
    // A reference to the option pointer, so the table sees the pointer's value at the time of use,
    // even if it is set after the table was built.
    VORNOption* const& option;
};
Pipeline const pipelines[] = {
    {"ProE", Ko_OptionDoc::HealBodyPostProcessProE},   {"Lorn", Ko_OptionDoc::HealBodyPostProcessLorn},
    {"Pell", Ko_OptionDoc::HealBodyPostProcessPell},   {"Ug", Ko_OptionDoc::HealBodyPostProcessUg},
    {"Vda", Ko_OptionDoc::HealBodyPostProcessVda},     {"Ps", Ko_OptionDoc::HealBodyPostProcessPs},
    {"Iges", Ko_OptionDoc::HealBodyPostProcessIges},   {"Ideas", Ko_OptionDoc::HealBodyPostProcessIdeas},
    {"Inventor", Ko_OptionDoc::HealBodyPostProcessInventor}, {"JT", Ko_OptionDoc::HealBodyPostProcessJT},
};

// Each body once, alive; together as large as before.
void expectSound(VORNDynamicArray<Ko_BodyTag*> const& bodies, double area, double volume) {
    // The totals are counted down below, while the limits of error need the amounts at the start.
    double const allArea = area, allVolume = volume;
    ENTITY_LIST listed;
    for (Ko_BodyTag* const body : bodies) {
        ASSERT_FALSE(body->getEntity()->dead());
        // A negative index means not yet listed; a body listed twice would also be counted twice
        // in the sums.
        EXPECT_LT(listed.lookup(body->getEntity()), 0);
        listed.add(body->getEntity());
        EXPECT_EQ(flawsOf(body->getDef()), "");
        area -= areaOf(body->getEntity());
        volume -= volumeOf(body->getDef());
    }
    EXPECT_NEAR(area, 0.0, 1e-5 * allArea);
    EXPECT_NEAR(volume, 0.0, 1e-5 * std::abs(allVolume));
}

TEST_F(PipelinesTest, LeaveSoundBodiesAsTheyAre) {
    for (Pipeline const& pipeline : pipelines) {
        SCOPED_TRACE(pipeline.name);
        Ko_OptionDoc::Reset();
        Ko_OptionDoc::HealBody->SetValue(true);
        Ko_OptionDoc::RepairGeometry->SetValue(true);
        Ko_OptionDoc::TranslateAllStates->SetValue(true);
        pipeline.option->SetValue(true);
        auto const check = [](BODY* body) {
            // Bodies with flaws from the outset are skipped, as this test makes no promise about
            // them.
            if (flawsOf(body) != "") return;
            // Measured first, because the repair works on this very body.
            double const area = areaOf(body), volume = volumeOf(body);
            Ko_CocoonTagHandle const container(new Ko_CocoonTag({1, Ko_BodyTag::of(body)}));
            container->doRepair();
            EXPECT_GT(container->getSolids().count(), 0);
            expectSound(container->getSolids(), area, volume);
        };
        forEachBody(sample_bodies(), check);
        forEachBody(furtherBodies, check);
        for (real_part const& part : real_parts()) {
            SCOPED_TRACE(part.name);
            check(part.make());
        }
    }
}

} // namespace
