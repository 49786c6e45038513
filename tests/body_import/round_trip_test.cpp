// Bodies go out through the library's own exporter and come back through its importer.
#include <gtest/gtest.h>

#include "tests/body_import/importing.h"
#include "tests/model/exported.h"
#include "tests/support/body_variants.h"
#include "tests/support/default_options.h"
#include "tests/support/faults.h"
#include "tests/support/structure.h"

namespace {

class RoundTripTest : public DefaultOptionsTest {};

TEST_F(RoundTripTest, BodiesComeBackAsTheyWere) {
    forEachBody(sample_bodies(), [](BODY* body) {
        if (!body->lump() || !body->lump()->shell()->face()) return;
        Exported const source({body});
        source.document->SetTranslatorName("Elsewhere"); // else the bodies would be copied
        source.document->SetUnit(VORNUnitMillimetre);
        Imported const target(*source.exporter);
        ASSERT_EQ(target.bodies().size(), 1u);
        BODY* const back = target.bodies()[0];
        EXPECT_EQ(structureOf(back), structureOf(body));
        EXPECT_NEAR(areaOf(back), areaOf(body), 1e-4 * areaOf(body));
        EXPECT_EQ(faultsOf(back), faultsOf(body));
    });
}

} // namespace
