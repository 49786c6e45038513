// Bodies come in as sheets, each face by itself.
#include <gtest/gtest.h>

#include "platform/framework/documents/import_machine.h"
#include "platform/kernel/entities/tolerant.h"

#include "model/walks.h"
#include "tests/body_import/importing.h"
#include "tests/model/exported.h"
#include "tests/support/body_variants.h"
#include "tests/support/default_options.h"
#include "tests/support/faults.h"
#include "tests/support/scripted_body.h"
#include "tests/support/structure.h"

namespace {

class TrimmedFacesTest : public DefaultOptionsTest {
protected:
    ~TrimmedFacesTest() override { Gk_ImportMachine::Reset(); }
};

double areaOf(std::vector<BODY*> const& bodies) {
    double total = 0;
    for (BODY* const body : bodies) total += areaOf(body);
    return total;
}

// Without healing, what a tolerant edge lies off its faces shows.
bool isPrecise(BODY* body) {
    for (ENTITY* const edge : found(api_get_edges, body))
        if (is_TEDGE(edge)) return false;
    return true;
}

TEST_F(TrimmedFacesTest, EverySolidBecomesSoundSheets) {
    Gk_ImportMachine::SetAnswers("XTolm", "Elsewhere", {.tplgy = false, .tplgyToTrim = true});
    Ko_OptionDoc::ImportMultipleFaces2DShellAsTrim->SetValue(true);
    for (bool const repairs : {false, true}) {
        SCOPED_TRACE(repairs ? "with repair" : "plain");
        Ko_OptionDoc::RepairTrim->SetValue(repairs);
        forEachBody(sample_bodies(), [](BODY* body) {
            if (!body->lump() || !body->lump()->shell()->face() || !isPrecise(body)) return;
            Exported const source({body});
            source.document->SetTranslatorName("Elsewhere");
            source.document->SetUnit(VORNUnitMillimetre);
            Imported const target(*source.exporter, {{"Healing", false}});
            EXPECT_EQ(target.bodies().size(), found(api_get_faces, body).count());
            EXPECT_NEAR(areaOf(target.bodies()), areaOf(body), 1e-4 * areaOf(body));
            for (BODY* const sheet : target.bodies()) EXPECT_EQ(faultsOf(sheet), "");
        });
    }
}

} // namespace
