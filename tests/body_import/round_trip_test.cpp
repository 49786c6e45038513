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

void comesBack(BODY* body, VORNUnit unit, double scale) {
    Exported const source({body});
    source.document->SetTranslatorName("Elsewhere"); // else the bodies would be copied
    source.document->SetUnit(VORNUnitMillimetre);
    Imported const target(*source.exporter, {}, unit);
    ASSERT_EQ(target.bodies().size(), 1u);
    BODY* const back = target.bodies()[0];
    EXPECT_EQ(structureOf(back), structureOf(body));
    EXPECT_NEAR(areaOf(back), areaOf(body) * scale * scale, 1e-4 * areaOf(body) * scale * scale);
    QEBtransf const grown = scale_transf(scale, scale, scale);
    auto const [low, high] = boxOf(body);
    auto const [lowNow, highNow] = boxOf(back);
    double const tolerance =
        0.01 * scale * (high - low).len() + QEBresabs; // a spline has a wider box than what it follows
    EXPECT_LE((lowNow - low * grown).len(), tolerance);
    EXPECT_LE((highNow - high * grown).len(), tolerance);
    EXPECT_EQ(faultsOf(back), faultsOf(body));
}

TEST_F(RoundTripTest, BodiesComeBackAsTheyWere) {
    forEachBody(sample_bodies(), [](BODY* body) { comesBack(body, VORNUnitMillimetre, 1.0); });
}

TEST_F(RoundTripTest, BodiesComeBackInAnotherUnit) {
    forEachBody(sample_bodies(), [](BODY* body) { comesBack(body, VORNUnitCentimetre, 0.1); });
}

} // namespace
