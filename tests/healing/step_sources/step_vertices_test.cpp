/*
 * Checks how VORNStepTolmHealer treats vertices that lie away from the curves they should bound.
 * The first two tests displace an end of an edge, call makeVertTolIfReqd and look at which ends
 * have become a TVERTEX. The last one starts from a tolerant edge with tolerant vertices, moves
 * the curve of its coedge aside, and reads the tolerances that fixCoedgeStartEndTolErrors leaves
 * behind.
 */
#include <gtest/gtest.h>

#include "healing/step_sources/VORNStepTolmHealer.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/tolerance.h"
#include "tests/support/body_variants.h"
#include "tests/support/real_parts.h"
#include "tests/support/soundness.h"
#include "tests/support/stray_geometry.h"

namespace {

TEST(StepVerticesTest, BecomeTolerantBesideTheirCurves) {
    for (real_part const& part : real_parts())
        for (BodyVariant const& variant : bodyVariants) {
            SCOPED_TRACE(testing::Message() << part.name << ", " << variant.name);
            BODY* const body = variant.apply(part.make());
            auto* const edge = static_cast<EDGE*>(edgesOf(body)[0]);
            VERTEX* const sound = edge->end();
            // A closed edge has one vertex for both ends, so replacing its start replaces its end
            // as well. Only an open edge can keep the sound vertex.
            bool const isClosed = edge->start() == sound;
            move_vertex(edge, {1e-3, 2e-3, 1e-3});
            // The move must count as a flaw first, or the sound body at the end would prove
            // nothing.
            EXPECT_NE(flawsOf(body), "");
            VORNStepTolmHealer::makeVertTolIfReqd(body, false);
            EXPECT_TRUE(is_TVERTEX(edge->start()));
            EXPECT_EQ(edge->end() == sound, !isClosed);
            EXPECT_EQ(flawsOf(body), "");
        }
}

TEST(StepVerticesTest, BecomeTolerantEachForItself) {
    for (bool const isEnd : {false, true}) {
        BODY* const body = make_wire({{0, 0, 0}, {5, 0, 0}}, {{0, 1}});
        auto* const edge = static_cast<EDGE*>(edgesOf(body)[0]);
        (isEnd ? edge->end() : edge->start())->set_geometry(new APOINT({isEnd ? 5.0 : 0.0, 0.01, 0}));
        VORNStepTolmHealer::makeVertTolIfReqd(body, false);
        EXPECT_EQ(bool(is_TVERTEX(edge->start())), !isEnd);
        EXPECT_EQ(bool(is_TVERTEX(edge->end())), isEnd);
    }
}

TEST(StepVerticesTest, ReachTheStartsOfTheirTolerantCoedges) {
    struct Case {
        char const* name;
        double tolerance, gap, expected;
        bool isPlaced = true; // the start; else the end counts
    };
    // A tolerance grows to the gap but never shrinks to it: 0.001 becomes 0.01, while 0.1 stays
    // 0.1 although 0.01 would do.
    for (Case const& each : {Case{"too narrow", 0.001, 0.01, 0.01}, Case{"wide enough", 0.01, 0.01, 0.01},
                             Case{"wider", 0.1, 0.01, 0.1}, Case{"start without a point", 0.001, 0.01, 0.01, false}}) {
        SCOPED_TRACE(each.name);
        BODY* const body = make_cube();
        TEDGE* edge = nullptr;
        check_outcome(api_replace_edge_with_tedge(static_cast<EDGE*>(edgesOf(body)[0]), edge));
        auto* const coedge = static_cast<TCOEDGE*>(edge->coedge());
        TVERTEX* ends[2] = {};
        check_outcome(api_replace_vertex_with_tvertex(coedge->start(), ends[0]));
        check_outcome(api_replace_vertex_with_tvertex(coedge->end(), ends[1]));
        for (TVERTEX* const end : ends) end->set_tolerance(each.tolerance);
        std::unique_ptr<curve> const aside(
            detail::curve_of(edge)->copy_curve(translate_transf({0, 0, each.gap}), coedge->sense()));
        coedge->set_3D_curve(make_curve(*aside));
        if (!each.isPlaced) ends[0]->set_geometry(nullptr);
        VORNStepTolmHealer::fixCoedgeStartEndTolErrors(coedge);
        // The flag serves as an index: with a placed start, ends[0] is measured and ends[1] must
        // stay as it was, otherwise the reverse.
        EXPECT_NEAR(ends[!each.isPlaced]->tolerance(), each.expected, 1e-12);
        EXPECT_EQ(ends[each.isPlaced]->tolerance(), each.tolerance) << "one end is enough";
    }
}

} // namespace
