/*
 * Tests applyTrans, which works the placement of a body into its geometry and leaves the body
 * without a transform. The tests follow one path: measure the body, place it with
 * api_apply_transf, call applyTrans through its tag and measure again. They try uneven stretches,
 * turns with growth, free-form faces and faces without a shape.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "foundation/conversions.h"
#include "model/ko_bodytag.h"
#include "model/walks.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/modelling/tolerance.h"
#include "tests/support/body_variants.h"
#include "tests/support/faults.h"
#include "tests/support/near_points.h"
#include "tests/support/soundness.h"
#include "tests/support/structure.h"

namespace {

// An edge without a curve counts as 0, so each edge keeps its place and the lists from before and
// after can be compared.
std::vector<int> kindsOfCurves(BODY* body) {
    std::vector<int> kinds;
    for (ENTITY* const edge : edgesOf(body)) {
        CURVE const* const along = static_cast<EDGE*>(edge)->geometry();
        kinds.push_back(along ? along->equation()->type() : 0);
    }
    return kinds;
}

std::vector<int> kindsOfSurfaces(BODY* body) {
    std::vector<int> kinds;
    for (FACE const* const face : found<FACE>(body)) kinds.push_back(face->geometry()->equation()->type());
    return kinds;
}

BODY* withLimitedCurves(BODY* body) {
    for (ENTITY* const entity : edgesOf(body)) {
        auto* const edge = static_cast<EDGE*>(entity);
        if (!edge->geometry()) continue;
        QEBinterval const range = edge->param_range();
        // The range runs along the edge, but limit needs it along the curve. On a reversed edge, 2
        // to 5 is -5 to -2 for the curve.
        edge->geometry()->change_equation()->limit(edge->sense() ? -range : range);
    }
    return body;
}

BODY* makeTolerantDrilledBlock() {
    BODY* const body = make_drilled_block({0, 0, 0}, {10, 10, 4}, 2);
    for (ENTITY* const edge : edgesOf(body)) {
        TEDGE* made = nullptr;
        EXPECT_TRUE(api_replace_edge_with_tedge(static_cast<EDGE*>(edge), made).ok());
    }
    return body;
}

// Hosts may stretch a body by its placement alone. It goes out where it stands, the translation included, and circles
// on it are ellipses then.
TEST(PlacementTest, UnevenPlacementsAreCarriedIntoTheGeometry) {
    QEBtransf turnedFirst = rotation_transf(0.7, {0, 0, 0}, leaning);
    // The second stretch also mirrors, by its factor of -2. In the last one the turn comes before
    // the scale, so the stretch runs askew to the body's own axes.
    struct {
        QEBtransf by;
        BodyVariant of;
    } const stretches[] = {{scale_transf(1, 2, 3), bodyVariants[0]},
                           {scale_transf(0.5, -2, 1), {"edges turned", withEdgesTurned}},
                           {scale_transf(0.01, 0.01, 0.02), bodyVariants[0]},
                           {turnedFirst *= scale_transf(0.5, 1, 2), {"curves limited", withLimitedCurves}}};
    std::vector<sample_body> bodies = sample_bodies();
    std::erase_if(bodies, [](auto const& each) { return each.make == make_tolerant_block; }); // has edges off its faces
    bodies.push_back({"tolerant drilled block", makeTolerantDrilledBlock});
    for (auto const& [stretch, variant] : stretches)
        for (sample_body const& sample : bodies) {
            SCOPED_TRACE(testing::Message() << sample.name << ", " << variant.name << ", by " << stretch.factor());
            BODY* const body = variant.apply(sample.make());
            // The findings only have to stay the same, so a sample may have some from the start.
            std::string const faults = faultsOf(body), flaws = flawsOf(body);
            // The cube of the factor is the change in volume: a stretch by 1, 2 and 3 makes it 6
            // times as large.
            double const volume = volumeOf(body) * std::pow(stretch.factor(), 3);
            std::vector<int> const kinds = kindsOfCurves(body);
            QEBtransf placement = stretch;
            placement *= translate_transf({10, 20, 30});
            // A body without edges, such as a whole sphere, has no corner to follow. The position
            // is a filler then, and the loop moves on before using it.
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

// Also a turn that a file tells with few digits.
TEST(PlacementTest, TurnedAndGrownBodiesKeepTheirSurfaces) {
    // The squares of 0.8660 and 0.5 add up to 0.999956 instead of 1. Such a matrix must still pass
    // for a plain turn, or the kinds of surface could change.
    QEBmatrix const rounded(0.8660, 0.5, 0, -0.5, 0.8660, 0, 0, 0, 1);
    for (QEBtransf const& placement :
         {rotation_transf(0.7, {1, 2, 3}, leaning), QEBtransf(rounded, {1, 2, 3}, 2.5, 1, 0, 0)})
        for (sample_body const& sample : sample_bodies()) {
            SCOPED_TRACE(sample.name);
            BODY* const body = sample.make();
            std::vector<int> const kinds = kindsOfSurfaces(body);
            api_apply_transf(body, placement);
            Ko_BodyTag::of(body)->applyTrans();
            EXPECT_FALSE(body->transform());
            EXPECT_EQ(kindsOfSurfaces(body), kinds);
        }
}

TEST(PlacementTest, StretchedFreeFormFacesKeepTheirTraces) {
    BODY* const body = make_patch();
    COEDGE const* const side = first_face(body)->loop()->start();
    PCURVE const* const trace = side->geometry();
    api_apply_transf(body, scale_transf(1, 2, 3));
    Ko_BodyTag::of(body)->applyTrans();
    // The very same PCURVE is expected. A stretch moves the poles of a free-form surface but not
    // its u and v, so the trace still fits.
    EXPECT_EQ(side->geometry(), trace);
}

TEST(PlacementTest, FacesWithoutAShapeStopNoStretch) {
    // One face gets no SURFACE at all, the other a SURFACE that was given no equation. The rest of
    // the cube still has to follow, its far corner going from {1, 1, 1} to {1, 2, 3}.
    for (SURFACE* const shapeless : {static_cast<SURFACE*>(nullptr), new SURFACE}) {
        BODY* const body = make_cube();
        first_face(body)->set_geometry(shapeless);
        api_apply_transf(body, scale_transf(1, 2, 3));
        Ko_BodyTag::of(body)->applyTrans();
        EXPECT_FALSE(body->transform());
        expectNear(Ko_Pt3(boxOf(body).second), {1, 2, 3});
    }
}

} // namespace
