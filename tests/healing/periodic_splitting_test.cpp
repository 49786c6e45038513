/*
 * Splits spline faces that close on themselves and checks that bodies without such faces are left
 * alone. The first test compares the text of a body before the split, after one and after two. The
 * second puts a vertex near the place of the first cut and compares the number of faces with the
 * option for small edges on and off. That option is global, so it is set before each split.
 */
#include <gtest/gtest.h>

#include "model/ko_bodytag.h"
#include "model/walks.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tracks.h"
#include "tests/support/body_variants.h"
#include "tests/support/default_options.h"
#include "tests/support/soundness.h"
#include "tests/support/structure.h"

namespace {

class PeriodicSplittingTest : public DefaultOptionsTest {};

TEST_F(PeriodicSplittingTest, CutsClosedSplineFacesAlone) {
    for (bool const careful : {false, true}) {
        Ko_OptionDoc::ChkForSmallEdges->SetValue(careful);
        forEachBody(sample_bodies(), [](BODY* body) {
            bool isClosed = false;
            Ko_BodyTag* const view = Ko_BodyTag::of(body);
            for (ENTITY* const face : found(api_get_faces, body)) {
                surface const* const shape = detail::surface_of(static_cast<FACE*>(face));
                isClosed |= is_spline(shape) && (shape->closed_u() || shape->closed_v());
            }
            double const area = areaOf(body);
            int const count = view->getFaces().count();
            std::string const before = text_of(body);
            view->SplitPeriodicSplineFaces();
            if (!isClosed) {
                // Without a closed spline face not even the text may change, which is stricter
                // than the same number of faces.
                EXPECT_EQ(text_of(body), before);
                return;
            }
            EXPECT_GT(view->getFaces().count(), count);
            EXPECT_EQ(flawsOf(body), "");
            EXPECT_NEAR(areaOf(body), area, 1e-5 * area);
            std::string const once = text_of(body);
            view->SplitPeriodicSplineFaces();
            EXPECT_EQ(text_of(body), once);
        });
    }
}

// The edge round the tube gets a vertex as far as this from where the first cut would meet it.
int facesAfterCut(double distance, bool careful) {
    Ko_OptionDoc::ChkForSmallEdges->SetValue(careful);
    BODY* const body = make_spun();
    surface const& tube = *detail::surface_of(first_face(body));
    EXPECT_TRUE(tube.closed_v());
    for (ENTITY* const entity : edgesOf(body)) {
        auto* const edge = static_cast<EDGE*>(entity);
        if (!edge->closed()) continue;
        // Where the first cut is expected: at the edge's own u, halfway along v.
        QEBposition const crossing =
            tube.eval_position({tube.param(edge->start_position()).u, tube.param_range_v().mid_pt()});
        double const place = detail::nearest_on_edge(edge, crossing).edge_param;
        // Length along the edge for one step of its parameter. At a speed of 4, a distance of 0.1
        // becomes 0.025 in the parameter.
        double const speed = (edge->position_at(place + 1e-4) - edge->position_at(place)).len() / 1e-4;
        double const at = place + distance / speed;
        sg_split_edge_at_vertex(edge, detail::vertex_for(edge, at), at);
        break;
    }
    Ko_BodyTag::of(body)->SplitPeriodicSplineFaces();
    EXPECT_EQ(flawsOf(body), "");
    return Ko_BodyTag::of(body)->getFaces().count();
}

TEST_F(PeriodicSplittingTest, LeavesNoTinyEdgesWhereAskedToBeCareful) {
    int const apart = facesAfterCut(0.1, true);
    EXPECT_EQ(facesAfterCut(0.0, true), apart);
    // The vertex is so near that a second one beside it would leave a tiny edge; the careful split
    // ends with one face fewer.
    EXPECT_EQ(facesAfterCut(5e-5, true), apart - 1);
    EXPECT_EQ(facesAfterCut(5e-5, false), apart);
}

} // namespace
