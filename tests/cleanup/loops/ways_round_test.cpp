/*
 * Damages sound bodies by turning an arc the other way round its circle or flipping the sense of
 * one coedge, then checks that settle leaves no flaws and brings back the former area. Turning and
 * settling change a body in place, so the loops make a fresh one for each case and find the edge
 * again by its index. That needs makers that list their edges in the same order from call to call.
 * The last two tests do without settle and ask ko_lay and ko_runs_back directly.
 */
#include "cleanup/loops/ko_waysround.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tracks.h"
#include "tests/cleanup/loops/settle.h"
#include "tests/cleanup/repair_steps.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/grounds.h"
#include "tests/support/shaping.h"

namespace {

// Round walls in two, as many sources have them.
BODY* cutAlong(BODY* body, double share) {
    for (FACE* const face : facesOf(body)) {
        surface const& ground = *detail::surface_of(face);
        QEBpar_box box;
        if (is_plane(&ground) || !sg_get_face_par_box(face, box)) continue;
        bool const isU = ground.closed_u() && !ground.closed_v();
        // A ground closed in u alone is split in u, and anything else, so also one closed both
        // ways, in v. The share counts along the face's own box: 0.5 halves it, 0.3 leaves uneven
        // pieces.
        sg_split_face_at_parameter(face, isU, (isU ? box.u_range() : box.v_range()).interpolate(share));
    }
    return body;
}

// Some curves end where their arcs do.
void endCurves(BODY* body) {
    for (ENTITY* const each : edgesOf(body)) {
        auto* const edge = static_cast<EDGE*>(each);
        if (!is_ellipse(detail::shape_of(edge)) || edge->start() == edge->end()) continue;
        // Both ranges are read while the edge still has its old geometry, as they are needed again
        // once that is replaced.
        QEBinterval const range = edge->param_range(), stretch = detail::curve_range(edge);
        // The limit goes on a new curve, so that it cannot narrow one that another edge uses too,
        // as the halves of a cut circle may.
        edge->set_geometry(make_curve(*detail::shape_of(edge)));
        edge->geometry()->change_equation()->limit(stretch);
        edge->set_param_range(range);
    }
}

TEST(WaysRound, AnArcThatLeadsTheWrongWayIsTurnedBack) {
    for (real_part const& part : real_parts())
        for (double const share : {0.5, 0.3}) {
            // This body is made for counting alone; the passes below damage bodies of their own.
            int const count = edgesOf(cutAlong(part.make(), share)).count();
            for (int i = 0; i < count; ++i) {
                SCOPED_TRACE(testing::Message() << part.name << " cut at " << share << ", edge " << i);
                BODY* const body = cutAlong(part.make(), share);
                ENTITY_LIST const edges = edgesOf(body);
                auto* const edge = static_cast<EDGE*>(edges[i]);
                if (!is_ellipse(detail::shape_of(edge)) || edge->start() == edge->end()) continue;
                ko_turn_round(edge);
                endCurves(body);
                settle(body);
                EXPECT_EQ(flawsOf(body), "");
                // Flaws alone would not tell enough, since a body can be sound with the wrong arc
                // as well. The area shows that the former one is back.
                EXPECT_NEAR(areaOf(body), part.area, 1e-4 * part.area);
            }
        }
}

// One of its faces alone sees it run the wrong way.
TEST(WaysRound, ASideToldBackwardsIsTurned) {
    BODY* (*const bodies[])() = {[] {
                                     return make_frustum({0, 0, 0}, {0, 0, 5}, 2, 1);
                                 },
                                 [] {
                                     return make_sphere({0, 0, 0}, 2);
                                 },
                                 [] {
                                     return make_torus({0, 0, 0}, up, 5, 2);
                                 }};
    for (auto* const make : bodies) {
        double const area = areaOf(make());
        for (int i = 0; i < edgesOf(make()).count(); ++i)
            for (bool const isPartner : {false, true}) {
                BODY* const body = make();
                auto* const edge = static_cast<EDGE*>(entries_of(edgesOf(body))[i]);
                if (!ko_has_two_ways(edge)) continue;
                // The edge and its other coedge stay as they were, so the two faces now disagree
                // about it. Both sides get their turn at being the wrong one.
                COEDGE* const side = isPartner ? edge->coedge()->partner() : edge->coedge();
                side->set_sense(!side->sense());
                settle(body);
                EXPECT_EQ(flawsOf(body), "");
                EXPECT_NEAR(areaOf(body), area, 1e-6);
            }
    }
}

// It runs back over a neighbour that is too short to show by itself where they part.
TEST(WaysRound, AnArcBesideAShortOneIsTurnedBack) {
    auto const arcsOf = [](BODY* body) {
        std::vector<EDGE*> arcs;
        for (ENTITY* const each : entries_of(edgesOf(body)))
            if (is_ellipse(detail::shape_of(static_cast<EDGE*>(each)))) arcs.push_back(static_cast<EDGE*>(each));
        return arcs;
    };
    for (real_part const& part : real_parts()) {
        auto const make = [&] {
            BODY* const body = part.make();
            for (EDGE* const arc : arcsOf(body)) make_short_start(arc, 0.03 * arc->length(true));
            return body;
        };
        for (std::size_t i = 0; i < arcsOf(make()).size(); ++i) {
            SCOPED_TRACE(testing::Message() << part.name << ", arc " << i);
            BODY* const body = make();
            EDGE* const arc = arcsOf(body)[i];
            // Short pieces are left out, for it is their longer neighbours that are to be turned.
            // Of a full circle, 0.03 spans about 0.19 radians, well below 1, while the rest spans
            // about 6.09.
            if (arc->param_range().length() < 1) continue;
            ko_turn_round(arc);
            settle(body);
            EXPECT_EQ(flawsOf(body), "");
            EXPECT_NEAR(areaOf(body), part.area, 1e-4 * part.area);
        }
    }
}

// Half a rim never leads on backwards, whatever the faces beside it would gain.
TEST(WaysRound, HalfARimIsTurnedBackBesideAnyLoopThatRunsBackwards) {
    outline const rounded{{0, 0}, {3, 0}, {4, 1, std::tan(std::numbers::pi / 8)}, {4, 10}, {0, 10}};
    measures const right = turned_measures(rounded);
    for (bool const isSecondHalf : {false, true})
        for (int i = 0; i < 4; ++i) {
            SCOPED_TRACE(testing::Message() << "face " << i);
            BODY* const body = make_turned(rounded);
            std::vector<ENTITY*> const edges = entries_of(edgesOf(body));
            auto const isTopRim = [](ENTITY* each) {
                auto* const edge = static_cast<EDGE*>(each);
                // The closed edges lie at heights 0, 1 and 10, so a height above 9 picks the top
                // one.
                return edge->start() == edge->end() && edge->start_position().z > 9;
            };
            auto* const rim = static_cast<EDGE*>(*std::ranges::find_if(edges, isTopRim));
            // After the cut, rim is one half and the returned edge the other; isSecondHalf chooses
            // which of them is turned.
            EDGE* const half = make_cut(rim);
            ko_turn_round(isSecondHalf ? half : rim);
            // This is a second fault on top of the turned half. Whichever face has its loops
            // backwards, settle must put both right.
            reverse_loops(facesOf(body)[i]);
            settle(body);
            EXPECT_EQ(flawsOf(body), "");
            EXPECT_NEAR(areaOf(body), right.area, 1e-3);
        }
}

// A vertex may lie a little beyond that.
TEST(WaysRound, AnEdgeEndsWithItsCurve) {
    straight shape({0, 0, 0}, {1, 0, 0});
    shape.limit(QEBinterval(0, 5));
    // The far vertex lies 0.001 past the end of the curve. The curve must keep its range of 0 to 5
    // in either sense, and not be stretched to 5.001 to reach the vertex.
    VERTEX *const first = vertex_at({0, 0, 0}), *const beyond = vertex_at({5.001, 0, 0});
    for (int const sense : {0, 1}) {
        EDGE* const edge = sense ? line_between(beyond, first) : line_between(first, beyond);
        ko_lay(edge, shape, sense);
        EXPECT_TRUE(detail::curve_range(edge) == QEBinterval(0, 5));
    }
}

EDGE* arcBetween(VERTEX* from, VERTEX* to, QEBposition const& centre, bool isLeft) {
    // The radius is taken from the first vertex alone, so the second must lie on the same circle.
    // The normal decides which of the two ways round is taken.
    QEBvector const radius = from->geometry()->coords() - centre;
    return new EDGE(from, to, make_curve(ellipse(centre, isLeft ? up : -up, radius, 1.0)), 0);
}

// Round a circle of 5, each loop begins at the right and leads on over the left.
TEST(WaysRound, OnlyHalfACircleOrMoreRunsBackOverWhatFollowsIt) {
    QEBposition const middle(0, 0, 0);
    VERTEX *const right = vertex_at({5, 0, 0}), *const above = vertex_at({0, 5, 0}),
                  *const left = vertex_at({-5, 0, 0}), *const corner = vertex_at({-3, 4, 0}),
                  *const inside = vertex_at({-1, 0, 0}), *const far = vertex_at({-9, 0, 0});
    // The corner lies on the circle at about 127 degrees. In the first case the loop goes from 0
    // to 180 and back over the same circle to 127, which counts. In the third it goes just to 127
    // before it returns to 90, so it overlaps too but has less than half a circle behind it. A
    // slit returns over the whole of its first arc, and that does not count either.
    struct {
        char const* name;
        std::vector<EDGE*> edges;
        bool runsBack;
    } const cases[] = {
        {"half a circle, and back over a part of it",
         {arcBetween(right, left, middle, true), arcBetween(left, corner, middle, false), line_between(corner, right)},
         true},
        {"half a circle, and back inside it",
         {arcBetween(right, left, middle, true), arcBetween(left, inside, {-3, 0, 0}, false),
          line_between(inside, right)},
         false},
        {"less than half a circle",
         {arcBetween(right, corner, middle, true), arcBetween(corner, above, middle, false),
          line_between(above, right)},
         false},
        {"line",
         {line_between(right, far), line_between(far, left), line_between(left, above), line_between(above, right)},
         false},
        {"slit", {arcBetween(right, left, middle, true), arcBetween(left, right, middle, false)}, false},
    };
    for (auto const& [name, edges, runsBack] : cases) {
        std::vector<detail::loop_side> sides;
        for (EDGE* const edge : edges) sides.push_back({edge, 0});
        // The face is not looked at again. It is made to join the edges in a loop, as ko_runs_back
        // is given one edge and has to find there what follows it.
        make_face(flat, {sides});
        EXPECT_EQ(ko_runs_back(edges[0]), runsBack) << name;
    }
}

} // namespace
