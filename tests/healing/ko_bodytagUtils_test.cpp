/*
 * Takes the curves off edges and lets AddCurveToEdge find them again from the faces, and cuts a
 * jagged edge with splitEdge into smooth pieces. Both tests work on variants of a body and measure
 * it before the change, so that the checks at the end can hold the area, and in the first test the
 * volume, against the body as it was.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <string_view>

#include "healing/ko_bodytagUtils.h"
#include "tests/healing/saw.h"
#include "tests/support/real_parts.h"
#include "tests/support/soundness.h"
#include "tests/support/structure.h"

namespace {

// What every repair of an edge leaves as it was.
void expectWhole(BODY* body, double area, double volume) {
    EXPECT_EQ(flawsOf(body), "");
    EXPECT_NEAR(areaOf(body), area, 1e-5 * area);
    EXPECT_NEAR(volumeOf(body), volume, 1e-5 * std::abs(volume));
}

TEST(EdgeCurvesTest, ComeBackFromBothFaces) {
    for (real_part const& part : real_parts())
        for (BodyVariant const& variant : bodyVariants) {
            if (std::string_view(part.name) == "pin with a rounded shoulder")
                continue; // faces that touch meet anywhere
            BODY* const body = variant.apply(part.make());
            double const area = areaOf(body), volume = volumeOf(body);
            int found = 0;
            for (ENTITY* const entity : edgesOf(body)) {
                SCOPED_TRACE(testing::Message() << part.name << ", " << variant.name << ", edge " << found);
                auto* const edge = static_cast<EDGE*>(entity);
                CURVE* const old = edge->geometry();
                // The edge may be the last user of its curve. The pin keeps the curve alive until
                // it is known whether it has to go back.
                old->pin();
                int const sense = edge->sense();
                QEBinterval const range = edge->param_range();
                edge->set_geometry(nullptr);
                if (AddCurveToEdge(edge)) {
                    ++found;
                } else {
                    // A curve that could not be found is put back with its sense and range, so the
                    // next edge and the final measure meet a whole body.
                    edge->set_geometry(old);
                    edge->set_sense(sense);
                    edge->set_param_range(range);
                }
                old->unpin();
            }
            SCOPED_TRACE(testing::Message() << part.name << ", " << variant.name);
            EXPECT_GT(found, 0);
            expectWhole(body, area, volume);
        }
}

TEST(EdgeSplittingTest, EachPieceHasASmoothCurveOfItsOwn) {
    for (BodyVariant const& variant : bodyVariants) {
        // saw.blade must be an edge of the body under test, which a copy would not hold.
        if (std::string_view(variant.name) == "copied" || std::string_view(variant.name) == "restored") continue;
        SCOPED_TRACE(variant.name);
        Saw const saw(3);
        BODY* const body = variant.apply(saw.body);
        double const area = areaOf(body);
        ENTITY_LIST pieces;
        EXPECT_TRUE(splitEdge(saw.blade->coedge(), pieces));
        EXPECT_EQ(pieces.count(), 6);
        // The old edge lives on as the last of the six pieces.
        EXPECT_EQ(pieces[5], saw.blade);
        for (ENTITY* const piece : pieces) {
            auto* const edge = static_cast<EDGE*>(piece);
            EXPECT_TRUE(edge->geometry()->equation()->param_range() == detail::curve_range(edge));
        }
        EXPECT_EQ(flawsOf(body), "");
        EXPECT_NEAR(areaOf(body), area, 1e-9 * area);
        EXPECT_FALSE(splitEdge(saw.blade->coedge(), pieces)) << "nothing is left to split";
    }
}

} // namespace
