// Healing on the way in: it leaves sound bodies alone and mends what the source got wrong.
#include <gtest/gtest.h>

#include "model/ko_bodytag.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/modelling/conversion.h"
#include "tests/body_import/foreign_body.h"
#include "tests/body_import/importing.h"
#include "tests/support/body_variants.h"
#include "tests/support/default_options.h"
#include "tests/support/real_parts.h"
#include "tests/support/soundness.h"
#include "tests/support/structure.h"

namespace {

using Id = VORNIdentifier;

// Each test tells real parts as a ForeignBody with traces, imports them and examines the bodies
// that arrive. The first imports with healing off and then calls the standard repair by hand, so
// that comparing the body's text before and after shows whether the repair touched it. The second
// damages the source beforehand and leaves the repair to the import, then checks how often it ran,
// what flaws remain and how far the area has drifted.
class HealedImportsTest : public DefaultOptionsTest {};

TEST_F(HealedImportsTest, SoundBodiesStayAsTheyArrive) {
    for (VORNUnit const unit : {VORNUnitMillimetre, VORNUnitMetre})
        for (bool const splines : {false, true})
            for (real_part const& part : real_parts()) {
                SCOPED_TRACE(testing::Message() << part.name << (splines ? " of splines" : "") << ", unit " << unit);
                BODY* const body = part.make();
                if (splines) convert_to_spline(body);
                ForeignBody source(withPCurves(body));
                Imported const target(source, {{"Healing", false}}, unit);
                BODY* const arrived = target.bodies().at(0);
                // Set between the import and the repair, these options can bear on the repair
                // alone. Set earlier, they could already change how the body arrives.
                Ko_OptionDoc::RemoveSliverFaceTolerance->SetValue(1e-3);
                Ko_OptionDoc::DoSplineResurface->SetValue(2);
                Ko_OptionDoc::FixNullEdgeAtApex->SetValue(true);
                std::string const before = text_of(arrived);
                Ko_BodyTag::of(arrived)->doStandardRepair();
                EXPECT_EQ(text_of(arrived), before);
            }
}

struct Damage {
    char const* name;
    void (*put)(ForeignBody&);
};
Damage const damages[] = {
    {"vertices off their edges",
     [](ForeignBody& source) {
         // Vertices 0, 3, 6 and so on move by 0.02 while their edges keep their curves, so the two
         // no longer agree.
         for (std::size_t i = 0; i < source.vertices.size(); i += 3)
             source.geometry.geometry(source[source.vertices[i]].point).numbers[0] += 0.02;
     }},
    {"lines off their faces",
     [](ForeignBody& source) {
         for (Id const& edge : source.edges) {
             int type = 0;
             source.geometry.GetCurveType(source[edge].curve, type);
             if (type == VORN3DCurveLine) source.geometry.geometry(source[edge].curve).numbers[1] += 0.01;
         }
     }},
};

TEST_F(HealedImportsTest, DamagedBodiesArriveSound) {
    for (Damage const& damage : damages)
        for (real_part const& part : real_parts()) {
            SCOPED_TRACE(testing::Message() << part.name << ", " << damage.name);
            ForeignBody source(withPCurves(part.make()));
            damage.put(source);
            // It has to be listening before the import starts, since the repair runs and ends
            // within it.
            VORNEventRecorder const heard;
            Imported const target(source, {{"Healing", true}});
            int repairs = 0;
            for (auto const& event : heard.GetEvents<VORNEndTaskEvent>()) repairs += event.task == "StandardRepair";
            EXPECT_EQ(repairs, 1);
            BODY* const body = target.bodies().at(0);
            EXPECT_EQ(flawsOf(body), "");
            // One percent of leeway, because the shifted geometry need not lead back to the exact
            // area.
            EXPECT_NEAR(areaOf(body), part.area, 1e-2 * part.area);
        }
}

} // namespace
