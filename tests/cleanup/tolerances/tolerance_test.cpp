/*
 * Moves curves and vertices off their faces, asks for tolerances through Ko_EdgeTag and
 * Ko_VertexTag, and checks that tolerant entities take the place of the old ones and that this is
 * reported. The recorder has to exist before setTolerance is called, as the events are read from
 * it afterwards. Sound entities have to stay as they are, and many tests run both the older and
 * the newer way, which differ in what they return.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "model/ko_edgetag.h"
#include "model/ko_vertextag.h"
#include "platform/framework/documents/links.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/tracks.h"
#include "tests/support/body_variants.h"
#include "tests/support/real_parts.h"
#include "tests/support/soundness.h"
#include "tests/support/stray_geometry.h"

namespace {

// The edges are copied into a vector first, because setTolerance puts new ones into the body while
// the tests loop over them.
std::vector<EDGE*> listedEdges(BODY* body) {
    std::vector<EDGE*> edges;
    for (ENTITY* const edge : edgesOf(body)) edges.push_back(static_cast<EDGE*>(edge));
    return edges;
}

// Gives the class name of the entity in each event, in the order of the events and with repeats,
// so callers can count them.
std::vector<std::string> told(VORNEventRecorder const& heard) {
    std::vector<std::string> kinds;
    for (auto const& event : heard.GetEvents<VORNEndProcessEntityEvent>()) kinds.push_back(event.by.GetClassName());
    return kinds;
}

TEST(EdgeToleranceTest, SoundEdgesStayAsTheyAre) {
    auto const check = [](BODY* body) {
        std::string const before = text_of(body);
        for (EDGE* const edge : listedEdges(body))
            for (bool const newer : {false, true}) {
                EDGE* made = nullptr;
                bool const hasFaces = edge->coedge() && edge->coedge()->loop();
                // For a sound edge on a face the older way returns false and the newer one true,
                // though neither changes anything. An edge without a face or a curve gets false
                // from both.
                EXPECT_EQ(Ko_EdgeTag::of(edge)->setTolerance(&made, newer), newer && hasFaces && edge->geometry());
                EXPECT_EQ(made, nullptr);
            }
        EXPECT_EQ(text_of(body), before);
    };
    forEachBody(sample_bodies(), check);
    for (real_part const& part : real_parts()) {
        SCOPED_TRACE(part.name);
        check(part.make());
    }
}

TEST(EdgeToleranceTest, AnEdgeOffItsFacesGivesWayToATolerantOne) {
    for (int const kind : {0, 1, 2, 3})
        for (BodyVariant const& variant : bodyVariants) {
            // The number holds two choices: 1 is newer without splines, 2 is older with splines, 3
            // is both.
            bool const newer = kind % 2, splines = kind / 2;
            SCOPED_TRACE(testing::Message()
                         << variant.name << (newer ? ", newer" : ", older") << (splines ? ", of splines" : ""));
            BODY* const block = make_drilled_block({0, 0, 0}, {4, 4, 4}, 1);
            if (splines) convert_to_spline(block); // with pcurves, which then lie where the edges were
            BODY* const body = variant.apply(block);
            for (EDGE* const edge : listedEdges(body)) {
                // The shift is about 0.0037 long, and the tolerance has to come out above 0.001 to
                // reflect it.
                move_curve(edge, {2e-3, 3e-3, -1e-3});
                VORNEventRecorder const heard;
                EDGE* made = nullptr;
                EXPECT_TRUE(Ko_EdgeTag::of(edge)->setTolerance(&made, newer));
                ASSERT_TRUE(is_TEDGE(made));
                EXPECT_GT(made->tolerance(), 1e-3);
                std::vector<std::string> const kinds = told(heard);
                // The recorder is new for each edge, so exactly one event of this class may come
                // from this call. Vertices may be reported besides.
                EXPECT_EQ(std::count(kinds.begin(), kinds.end(), "EDGE"), 1);
            }
            EXPECT_EQ(flawsOf(body), "");
        }
}

// A curve that is told by one surface would lead its traces back there.
TEST(EdgeToleranceTest, ATolerantEdgeNoLongerClaimsToLieOnItsFace) {
    BODY* const body = make_cube();
    convert_to_spline(body);
    EDGE *const edge = listedEdges(body).front(), *made = nullptr;
    auto const* const shape = static_cast<intcurve const*>(detail::curve_of(edge));
    // Giving the surface along with the curve makes it a curve that is defined by its trace on
    // that surface.
    intcurve onFace(bs3_curve_copy(shape->cur()), 0.0, *detail::surface_of(edge->coedge()));
    // The bare spline doesn't tell that the old curve ran backwards, so the new one is turned to
    // match. The edge's range and sense then still fit.
    if (shape->reversed()) onFace.negate();
    QEBinterval const range = edge->param_range();
    edge->set_geometry(make_curve(onFace));
    edge->set_param_range(range);
    move_curve(edge, {2e-3, 3e-3, -1e-3});
    // Makes sure that the move has kept this kind of curve, as the check after the repair would
    // otherwise prove nothing.
    ASSERT_EQ(static_cast<intcurve const*>(detail::curve_of(edge))->def().type(), par_int_cur::id());
    EXPECT_TRUE(Ko_EdgeTag::of(edge)->setTolerance(&made, true));
    EXPECT_NE(static_cast<intcurve const*>(detail::curve_of(made))->def().type(), par_int_cur::id());
    EXPECT_EQ(flawsOf(body), "");
}

TEST(EdgeToleranceTest, AStrayVertexMakesItsEdgesTolerantToo) {
    for (auto const& [newer, isEnd] : {std::pair(false, false), {false, true}, {true, false}, {true, true}}) {
        SCOPED_TRACE(testing::Message() << (newer ? "newer" : "older") << (isEnd ? ", at its end" : ", at its start"));
        BODY* const body = make_cube();
        EDGE* const edge = listedEdges(body).front();
        move_vertex(edge, {0.01, 0.01, 0.01});
        // The vertex that was moved at the start becomes the end when the edges are turned, so the
        // turn comes after the move.
        if (isEnd) withEdgesTurned(body);
        VORNEventRecorder const heard;
        EDGE* made = nullptr;
        EXPECT_TRUE(Ko_EdgeTag::of(edge)->setTolerance(&made, newer));
        ASSERT_TRUE(is_TEDGE(made));
        EXPECT_EQ(is_TVERTEX(made->start()) != 0, !isEnd);
        EXPECT_EQ(is_TVERTEX(made->end()) != 0, isEnd);
        std::vector<std::string> kinds = told(heard);
        // The order of the two events is of no concern, so they are sorted before the comparison.
        std::sort(kinds.begin(), kinds.end());
        EXPECT_EQ(kinds, (std::vector<std::string>{"EDGE", "VERTEX"}));
        EXPECT_EQ(flawsOf(body), "");
    }
}

TEST(VertexToleranceTest, AVertexOffAFaceBecomesTolerant) {
    for (bool const newer : {false, true}) {
        SCOPED_TRACE(newer);
        BODY* const body = make_cube();
        VERTEX* const vertex = listedEdges(body).front()->start();
        // Unlike a sound edge, a sound vertex gives false the newer way too.
        EXPECT_FALSE(Ko_VertexTag::of(vertex)->setTolerance(newer));
        vertex->set_geometry(new APOINT(vertex->geometry()->coords() + QEBvector(0, 0, 0.01)));
        VORNEventRecorder const heard;
        EXPECT_TRUE(Ko_VertexTag::of(vertex)->setTolerance(newer));
        auto const events = heard.GetEvents<VORNEndTranslateEntityEvent>();
        ASSERT_EQ(events.size(), 1u);
        EXPECT_EQ(events[0].source.GetNativeEntity(), vertex);
        // The old vertex is known to the event as its source. What replaced it is reached through
        // the entity created.
        auto* const now = static_cast<VERTEX*>(static_cast<ENTITY*>(events[0].created[0].GetNativeEntity()));
        ASSERT_TRUE(is_TVERTEX(now));
        // The vertex was lifted by 0.01 off the face below or above it, and its tolerance has to
        // span just that distance.
        EXPECT_NEAR(now->tolerance(), 0.01, 1e-4);
        EXPECT_TRUE(Ko_VertexTag::of(now)->setTolerance(newer)) << "it is tolerant already";
        // The second call returns true without making another vertex, so the count of events stays
        // at one.
        EXPECT_EQ(heard.GetEvents<VORNEndTranslateEntityEvent>().size(), 1u);
        EXPECT_EQ(flawsOf(body), "");
    }
}

} // namespace
