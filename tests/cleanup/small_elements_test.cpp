#include <gtest/gtest.h>

#include <algorithm>

#include "PrivateInterfaces/ko_edgeutl.h"
#include "cleanup/ko_removesmallelements.h"
#include "cleanup/ko_scriberem.h"
#include "model/ko_bodytag.h"
#include "model/ko_edgetag.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/cleaning.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "tests/cleanup/repair_steps.h"
#include "tests/support/body_variants.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/real_parts.h"
#include "tests/support/soundness.h"
#include "tests/support/structure.h"

namespace {

constexpr double tiny = 2e-4;

Step const smallEdges{"small edges, as the kernel finds them",
                      [](BODY* body) { Ko_PostProcessUtil(Ko_BodyTag::of(body)).removeSmallEdges(1.0, false); }};
Step const smallEdgesOneByOne{"small edges, one by one",
                              [](BODY* body) { Ko_PostProcessUtil(Ko_BodyTag::of(body)).removeSmallEdges(1.0, true); }};
Step const slivers{"slivers",
                   [](BODY* body) { Ko_PostProcessUtil(Ko_BodyTag::of(body)).removeSliverFaces(1.0, false); }};
Step const tolerantEdges{"small tolerant edges",
                         [](BODY* body) { Ko_PostProcessUtil(Ko_BodyTag::of(body)).removeSmallTolerantEdges(true); }};
Step const closedLines{"closed lines", [](BODY* body) {
                           Ko_PostProcessUtil(Ko_BodyTag::of(body)).removeSingleVertexSmallLinearEdge(1e-3);
                       }};
Step const scribes{"scribes", [](BODY* body) { Ko_ScribeRem(Ko_BodyTag::of(body)).removeScribes(true); }};
Step const scribesWhereTheyEnd{"scribes where they end",
                               [](BODY* body) { Ko_ScribeRem(Ko_BodyTag::of(body)).removeScribes(false); }};
Step const facesWithoutExtent{"faces without extent",
                              [](BODY* body) { Ko_PostProcessUtil(Ko_BodyTag::of(body)).removeBadUVFaces(); }};
Step const allSteps[] = {facesWithoutExtent, smallEdges, smallEdgesOneByOne, slivers, tolerantEdges,
                         closedLines,        scribes,    scribesWhereTheyEnd};

TEST(SmallElements, SoundBodiesStayAsTheyAre) { expectSoundBodiesUnchangedBy(allSteps); }

BodyFault const faults[] = {
    {"short edge",
     [](BODY* body) { make_short_start(straightEdge(body), tiny); },
     {&smallEdges, &smallEdgesOneByOne, &scribes}},
    {"short edge within the tolerance of its end",
     [](BODY* body) {
         TVERTEX* tolerant = nullptr;
         check_outcome(api_replace_vertex_with_tvertex(make_short_start(straightEdge(body), tiny)->end(), tolerant));
         tolerant->set_tolerance(2 * tiny);
     },
     {&smallEdges, &smallEdgesOneByOne, &tolerantEdges}},
    {"short line closed at one vertex",
     [](BODY* body) { make_closed_line(straightEdge(body), tiny); },
     {&smallEdgesOneByOne, &closedLines}},
    {"sliver", [](BODY* body) { make_sliver(rectangle(body), tiny); }, {&smallEdgesOneByOne, &slivers}},
    {"face without width", [](BODY* body) { make_strip(straightEdge(body)); }, {&facesWithoutExtent, &slivers}},
    {"edge that ends inside a face",
     [](BODY* body) {
         COEDGE* const corner = rectangle(body)->loop()->start();
         QEBvector const inwards = corner->end_position() - corner->previous()->start_position();
         make_scribe(corner, corner->start_position() + 0.1 * inwards);
     },
     {&scribes, &scribesWhereTheyEnd}},
};

TEST(SmallElements, EachFaultIsMendedByItsStepsAndLeftByTheOthers) {
    expectMendedByTheirSteps(faults, allSteps, [](BODY* body) { return rectangle(body) != nullptr; }, {get_faces});
}

TEST(SmallElements, TheNeighbourTakesTheThreeOtherSidesOfASliver) {
    BODY* const body = make_block({0, 0, 0}, {10, 10, 4});
    FACE* const sliver = make_sliver(first_face(body), tiny);
    COEDGE* const side = sliver->loop()->start();
    COEDGE* const longSide = side->edge()->length() > 1.0 ? side : side->next();
    EDGE* const dropped = longSide->edge();
    LOOP* const heir = longSide->partner()->loop();
    slivers.run(body);
    EXPECT_TRUE(sliver->dead() && dropped->dead());
    std::vector<COEDGE*> const sides = detail::ring(heir);
    EXPECT_EQ(std::count_if(sides.begin(), sides.end(), [](COEDGE* each) { return is_TEDGE(each->edge()); }), 3);
}

TEST(SmallElements, ShortPiecesOfCirclesGo) {
    for (Step const& step : {smallEdges, smallEdgesOneByOne})
        for (real_part const& part : real_parts()) {
            SCOPED_TRACE(std::string(part.name) + ", " + step.name);
            BODY* const body = part.make();
            int const before = edgesOf(body).count();
            for (ENTITY* const entity : edgesOf(body))
                if (auto* const edge = static_cast<EDGE*>(entity); edge->start() == edge->end())
                    make_short_start(edge, tiny);
            step.run(body);
            EXPECT_EQ(edgesOf(body).count(), before);
            EXPECT_EQ(flawsOf(body), "");
            EXPECT_NEAR(volumeOf(body), part.volume, 1e-4 * part.volume);
        }
}

// However many there are, within the tolerance of the middle one.
TEST(SmallElements, ShortEdgesInARowGoAnywhere) {
    for (bool const isAtCorner : {true, false}) {
        BODY* const body = make_block({0, 0, 0}, {10, 10, 4});
        EDGE* edge = straightEdge(body);
        if (!isAtCorner) {
            make_short_start(edge, 3.0);
            edge = edge->end()->edge(1) ? edge->end()->edge(1) : edge->end()->edge(0);
        }
        make_short_start(edge, 2 * tiny);
        make_short_start(edge, tiny);
        int const before = edgesOf(body).count();
        smallEdges.run(body);
        EXPECT_EQ(edgesOf(body).count(), before - 2);
        EXPECT_EQ(flawsOf(body), "");
    }
}

