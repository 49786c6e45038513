#include <gtest/gtest.h>

#include <cmath>

#include "model/ko_bodytag.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/modelling/copying.h"
#include "tests/support/body_variants.h"
#include "tests/support/faults.h"
#include "tests/support/soundness.h"
#include "tests/support/structure.h"

namespace {

std::vector<int> kindsOfCurves(BODY* body) {
    std::vector<int> kinds;
    for (ENTITY* const edge : edgesOf(body)) {
        CURVE const* const along = static_cast<EDGE*>(edge)->geometry();
        kinds.push_back(along ? along->equation()->type() : 0);
    }
    return kinds;
}

// Hosts may stretch a body by its placement alone. It goes out where it stands, the translation included, and circles
// on it are ellipses then.
TEST(PlacementTest, UnevenPlacementsAreCarriedIntoTheGeometry) {
    QEBtransf const stretches[] = {scale_transf(1, 2, 3), scale_transf(0.5, -2, 1), scale_transf(0.01, 0.01, 0.02)};
    for (QEBtransf const& stretch : stretches)
        for (sample_body const& sample : sample_bodies()) {
            if (sample.make == make_tolerant_block) continue; // has edges off its faces
            SCOPED_TRACE(testing::Message() << sample.name << ", stretch " << &stretch - stretches);
            BODY* const body = sample.make();
            std::string const faults = faultsOf(body), flaws = flawsOf(body);
            double const volume = volumeOf(body) * std::pow(stretch.factor(), 3);
            std::vector<int> const kinds = kindsOfCurves(body);
            QEBtransf placement = stretch;
            placement *= translate_transf({10, 20, 30});
            QEBposition const corner = edgesOf(body).count() > 0
                                           ? static_cast<EDGE*>(edgesOf(body)[0])->start()->geometry()->coords()
                                           : QEBposition();
            ASSERT_TRUE(api_apply_transf(body, placement).ok());
            Ko_BodyTag::of(body)->applyTrans();
            EXPECT_FALSE(body->transform());
            EXPECT_EQ(faultsOf(body), faults);
            EXPECT_EQ(flawsOf(body), flaws);
            if (Ko_BodyTag::of(body)->isClosedSolid()) {
                EXPECT_NEAR(volumeOf(body), volume, 1e-4 * volume);
            }
            if (edgesOf(body).count() == 0) continue;
            QEBposition const now = static_cast<EDGE*>(edgesOf(body)[0])->start()->geometry()->coords();
            EXPECT_LT(now.distance_to_point(corner * placement), 1e-9);
            EXPECT_EQ(kindsOfCurves(body), kinds);
        }
}

} // namespace
