/*
 * Spoils edges of intact bodies by taking their curves away, rounding their vertices or changing
 * curves and surfaces, and checks that the repair functions make the bodies whole again. A test as
 * a rule measures the body, does the damage, calls a repair such as AddCurveToEdge, ko_add_curves
 * or splitEdge and then compares, often through expectWhole. The measures have to be taken before
 * the damage, as they are the standard for the result. One test instead bounds the search that a
 * spoiled surface may cost.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <string_view>

#include "cleanup/loops/ko_settlesenses.h"
#include "cleanup/tolerances/edge_repairs.h"
#include "model/walks.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/records.h"
#include "platform/kernel/bspline/search_limit.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/tracks.h"
#include "tests/healing/saw.h"
#include "tests/support/body_variants.h"
#include "tests/support/random_parts.h"
#include "tests/support/real_parts.h"
#include "tests/support/shaping.h"
#include "tests/support/soundness.h"
#include "tests/support/spline_bodies.h"
#include "tests/support/structure.h"

namespace {

// What every repair of an edge leaves as it was.
void expectWhole(BODY* body, double area, double volume) {
    EXPECT_EQ(flawsOf(body), "");
    EXPECT_NEAR(areaOf(body), area, 1e-5 * area);
    // The bound grows with the size: a volume of 1000 may be off by 0.01. The absolute value keeps
    // the bound from going below zero with the volume, and where the volume is zero the result has
    // to be exactly the same.
    EXPECT_NEAR(volumeOf(body), volume, 1e-5 * std::abs(volume));
}

// The edges lose their curves one after the other, so each search still has the neighbouring
// curves and both faces to go by. Where it fails, the old curve returns before the next edge is
// tried.
TEST(EdgeCurvesTest, ComeBackFromBothFaces) {
    for (real_part const& part : real_parts())
        for (BodyVariant const& variant : bodyVariants) {
            BODY* const body = variant.apply(part.make());
            double const area = areaOf(body), volume = volumeOf(body);
            int found = 0;
            for (ENTITY* const entity : edgesOf(body)) {
                SCOPED_TRACE(testing::Message() << part.name << ", " << variant.name << ", edge " << found);
                auto* const edge = static_cast<EDGE*>(entity);
                CURVE* const old = edge->geometry();
                // Once the edge lets go of the curve, nothing else here holds it. The pin keeps it
                // usable until it is known whether it has to go back.
                old->pin();
                // Sense and range tell how the edge runs along this very curve, so they are kept
                // with it and restored with it.
                int const sense = edge->sense();
                QEBinterval const range = edge->param_range();
                edge->set_geometry(nullptr);
                if (AddCurveToEdge(edge)) {
                    ++found;
                } else {
                    edge->set_geometry(old);
                    edge->set_sense(sense);
                    edge->set_param_range(range);
                }
                old->unpin();
            }
            SCOPED_TRACE(testing::Message() << part.name << ", " << variant.name);
            // Without this the test would also pass if not a single curve were found and each old
            // one had been put back.
            EXPECT_GT(found, 0);
            expectWhole(body, area, volume);
        }
}

// Which way round one rim leads shows only where the others run the right way.
TEST(EdgeCurvesTest, ComeBackWhereAllRimsMissThem) {
    for (real_part const& part : real_parts()) {
        SCOPED_TRACE(part.name);
        BODY* const body = part.make();
        auto const kindBeside = [](COEDGE const* side) { return detail::surface_of(side)->type(); };
        for (ENTITY* const entity : edgesOf(body)) {
            auto* const edge = static_cast<EDGE*>(entity);
            // An edge between a plane and a cone loses its curve, one between two planes keeps it.
            // The partner is used without a check, so the parts must have a second face at each
            // edge.
            if (kindBeside(edge->coedge()) != kindBeside(edge->coedge()->partner())) edge->set_geometry(nullptr);
        }
        ko_add_curves(edgesOf(body));
        for (ENTITY* const edge : edgesOf(body)) EXPECT_FALSE(ko_lacks_curve(static_cast<EDGE*>(edge)));
        // The senses come after the curves, because a rim has to have a curve before it can be
        // asked which way round it leads. All faces go in together, so that rims can be judged by
        // one another.
        ko_settle_senses(found(api_get_faces, body));
        expectWhole(body, part.area, part.volume);
    }
}

// The shorter way would lead back along the straight edges, and the drop would lose its round end.
TEST(EdgeCurvesTest, ComeBackTheLongWayRoundADrop) {
    BODY* const body = make_plate({{0, 0}, {3.6661, 8.4, 1.5275}, {-3.6661, 8.4}}, 3);
    double const area = areaOf(body), volume = volumeOf(body);
    // Straight edges keep their curves. Both ends of a missing arc therefore still have a
    // neighbour that shows where the outline comes from and where it goes on.
    for (EDGE* const edge : found<EDGE>(body))
        if (is_ellipse(detail::curve_of(edge))) edge->set_geometry(nullptr);
    ko_add_curves(edgesOf(body));
    expectWhole(body, area, volume);
}

// Faces that lie in one plane meet anywhere in it.
TEST(EdgeCurvesTest, ComeBackStraightWithinAPlane) {
    for (double const height : {0.0, 0.004, 1.0}) { // in the plane, beside it by what files round away, and a fold
        SCOPED_TRACE(height);
        // The faces share the edge from (4, 0, 0) to (4, 5, 0), and the second rises from there to
        // the given height. At height 0 the area is 20 + 25 = 45, at height 1 it is 20 + 5 *
        // sqrt(26), about 45.5.
        BODY* const body = make_polyhedron({{0, 0, 0}, {4, 0, 0}, {4, 5, 0}, {0, 5, 0}, {9, 0, height}, {9, 5, height}},
                                           {{0, 1, 2, 3}, {1, 4, 5, 2}});
        double const area = areaOf(body);
        EDGE* between = nullptr;
        // The other edges border the sheet and have no partner, so the shared one is the only
        // match.
        for (EDGE* const edge : found<EDGE>(body))
            if (edge->coedge()->partner()) between = edge;
        between->set_geometry(nullptr);
        EXPECT_TRUE(AddCurveToEdge(between));
        EXPECT_EQ(flawsOf(body), "");
        EXPECT_NEAR(areaOf(body), area, 1e-6);
    }
}

// A plane cuts a tube along two lines. Rounded apart, the vertices of a short edge lean across the one between them.
TEST(EdgeCurvesTest, ComeBackBesideLeaningVertices) {
    // The two vertices end up 0.008 apart across the edge, over a height of 0.03. The line from
    // one to the other therefore leans by about 15 degrees from the true direction.
    double constexpr height = 0.03, off = 0.004;
    auto const arc = [](VERTEX* from, VERTEX* to, double z) {
        return new EDGE(from, to, make_curve(ellipse({0, 0, z}, {0, 0, 1}, {5, 0, 0}, 1.0)), 0);
    };
    // The plane x = 3 meets the tube of radius 5 at y = 4 and y = -4, as 9 + 16 = 25. The short
    // edge stands at y = 4, while c and d belong to the plane face alone.
    VERTEX *const a = vertex_at({3, 4, 0}), *const b = vertex_at({3, 4, height}), *const c = vertex_at({3, -2, height}),
                  *const d = vertex_at({3, -2, 0}), *const e = vertex_at({0, 5, height}),
                  *const f = vertex_at({0, 5, 0});
    EDGE *const between = line_between(a, b), *const others[] = {line_between(b, c), line_between(c, d),
                                                                 line_between(d, a), arc(b, e, height),
                                                                 line_between(e, f), arc(a, f, 0)};
    // The number beside an edge is 0 where the loop runs along it and 1 where it runs against it.
    // The tube's loop goes b, a, f, e and back to b, so it takes the shared edge backwards.
    make_body(
        {make_face(plane({3, 0, 0}, {-1, 0, 0}), {{{between, 0}, {others[0], 0}, {others[1], 0}, {others[2], 0}}}),
         make_face(cone(ellipse({0, 0, 0}, {0, 0, 1}, {5, 0, 0}, 1.0), 0.0, 1.0),
                   {{{between, 1}, {others[5], 0}, {others[4], 1}, {others[3], 1}}})});
    // The vertices move after the body is built, so the curves of the other edges keep their exact
    // places.
    a->set_geometry(new APOINT({3 + off, 4, 0}));
    b->set_geometry(new APOINT({3 - off, 4, height}));
    between->set_geometry(nullptr);
    ASSERT_TRUE(AddCurveToEdge(between));
    QEBposition const middle = between->middle_position();
    // The y of 4 tells the right line from the other one at -4.
    EXPECT_NEAR(middle.x, 3, 1e-6);
    EXPECT_NEAR(middle.y, 4, 1e-6);
}

// Two equal pipes meet along two ellipses, and all their four edges run between the two points where these cross.
TEST(EdgeCurvesTest, ComeBackOnTheRightOneOfCrossingBranches) {
    auto const crossing = std::ranges::find(random_kinds(), std::string_view("crossing"), &random_kind::name);
    for (unsigned seed = 0; seed < 2; ++seed)
        for (int lost = 1; lost < 16; ++lost) {
            SCOPED_TRACE(testing::Message() << "seed " << seed << ", edges " << lost);
            random_part const part = crossing->make(seed);
            ENTITY_LIST const edges = edgesOf(part.body);
            ASSERT_EQ(edges.count(), 4);
            auto* const first = static_cast<EDGE*>(edges[0]);
            // The four edges share these two corners, so moving the ends of the first one moves
            // the ends of the others too. The shift is about 5.5e-7 long.
            for (VERTEX* const corner : {first->start(), first->end()}) // rounded numbers put them beside the touch
                corner->set_geometry(new APOINT(corner->geometry()->coords() + QEBvector(-2e-7, 5e-7, 1e-7)));
            for (int i = 0; i < 4; ++i)
                if (lost >> i & 1) static_cast<EDGE*>(edges[i])->set_geometry(nullptr);
            ko_add_curves(edges);
            bool const isKnown = lost != 15; // without any edge the pipes may as well have changed places
            // One known edge is enough to settle the rest: 7 leaves just edge 3 with its curve.
            // With 15 the edges have to stay without curves, as a guess could be wrong.
            for (ENTITY* const edge : edges) EXPECT_EQ(ko_lacks_curve(static_cast<EDGE*>(edge)), !isKnown);
            if (isKnown) expectWhole(part.body, part.area, part.volume);
        }
}

TEST(EdgeCurvesTest, AreNotSoughtWithoutEndOnAWildSurface) {
    auto const bracket =
        std::ranges::find(real_parts(), std::string_view("bracket with a rounded inner edge"), &real_part::name);
    auto* const face = static_cast<FACE*>(found(api_get_faces, ofSplines(bracket->make()))[5]);
    bs_surface_data& net = *static_cast<spline const*>(detail::surface_of(face))->sur()->get_sur();
    // One pole far out stretches the surface enormously. It is written straight into the net, so
    // changed() has to follow to make the change known.
    net.poles[4] = 1e12;
    net.changed();
    for (EDGE* const edge : found<EDGE>(face)) {
        // The limit isn't handed to the search but counts while it exists. Made anew for each
        // edge, it gives each search its own 10000 steps, and whether a curve is found doesn't
        // matter here.
        detail::search_limit const seen(10000);
        AddCurveToEdge(edge);
        EXPECT_GT(seen.left(), 0);
    }
}

TEST(EdgeSplittingTest, EachPieceHasASmoothCurveOfItsOwn) {
    for (BodyVariant const& variant : bodyVariants) {
        // The test goes on using saw.blade, a pointer to an edge of the first body. That needs
        // variants which keep this edge in the body they return.
        if (std::string_view(variant.name) == "copied" || std::string_view(variant.name) == "restored") continue;
        SCOPED_TRACE(variant.name);
        Saw const saw(3);
        BODY* const body = variant.apply(saw.body);
        double const area = areaOf(body);
        ENTITY_LIST pieces;
        EXPECT_TRUE(splitEdge(saw.blade->coedge(), pieces));
        EXPECT_EQ(pieces.count(), 6);
        // The old edge lives on as the last piece, which is why saw.blade can still be used below.
        EXPECT_EQ(pieces[5], saw.blade);
        for (ENTITY* const piece : pieces) {
            auto* const edge = static_cast<EDGE*>(piece);
            // The ranges must be equal, so no piece keeps a curve that reaches beyond its own
            // ends.
            EXPECT_TRUE(edge->geometry()->equation()->param_range() == detail::curve_range(edge));
        }
        EXPECT_EQ(flawsOf(body), "");
        EXPECT_NEAR(areaOf(body), area, 1e-9 * area);
        EXPECT_FALSE(splitEdge(saw.blade->coedge(), pieces)) << "nothing is left to split";
    }
}

TEST(EdgeCurvesTest, ClosedOnesMayStopAHairsBreadthShort) {
    for (double const gap : {1e-4, 1.4e-4})
        for (BodyVariant const& variant : bodyVariants) {
            SCOPED_TRACE(testing::Message() << gap << ", " << variant.name);
            BODY* const body = variant.apply(ofSplines(make_frustum({0, 0, 0}, {0, 0, 5}, 3, 2)));
            openCurves(body, gap);
            for (ENTITY* const entity : edgesOf(body)) {
                auto* const edge = static_cast<EDGE*>(entity);
                bool const isRim = edge->closed();
                fixCurves(edge);
                // With a gap of 1e-4 the rims get closed curves and the other edges stay open.
                // With 1.4e-4 the gap is too wide, and the rims stay open as well.
                EXPECT_EQ(detail::curve_of(edge)->closed(), isRim && gap < 1.3e-4);
            }
            EXPECT_EQ(flawsOf(body) == "", gap < 1.3e-4);
        }
}

TEST(EdgeCurvesTest, ALoopThatTheEdgeDoesNotRunGoes) {
    QEBposition const poles[] = {{0, 0, 0}, {10, 10, 0}, {-4, 10, 0}, {6, 0, 0}}; // crosses itself at 0.146 and 0.854
    double const knots[] = {0, 0, 0, 0, 1, 1, 1, 1};
    // The first range lies between the crossings, so the edge doesn't cross itself once the curve
    // is cut to it. The second takes in both, so there the loop is part of the edge and has to
    // stay.
    for (QEBinterval const& range : {QEBinterval(0.3, 0.7), QEBinterval(0.1, 0.9)}) {
        intcurve const shape(bs3_curve_from_ctrlpts(3, 0, 0, 0, 4, poles, nullptr, 0, 8, knots, 0), 0.0);
        auto* const edge = new EDGE(vertex_at(shape.eval_position(range.low())),
                                    vertex_at(shape.eval_position(range.high())), make_curve(shape), 0, 9, range);
        // Halfway through either range, at 0.5, the curve is at (3, 7.5, 0), the top of the loop.
        // A repair that cut the loop off would end up near the crossing instead, at a height of
        // about 3.7.
        QEBposition const middle = edge->middle_position();
        fixCurves(edge);
        EXPECT_EQ(detail::curve_of(edge)->param_range(), range);
        EXPECT_NEAR(edge->middle_position().distance_to_point(middle), 0.0, 1e-12);
    }
}

// Sources call surfaces open that close. Both sides of the seam would get one trace, and the face no area.
TEST(TracesTest, AreRenewedOnBothSidesOfASeamThatIsCalledOpen) {
    BODY* const body = ofSplines(make_sphere({1, 2, 3}, 2));
    double const area = areaOf(body), volume = volumeOf(body);
    auto& ground = static_cast<spline&>(*first_face(body)->geometry()->change_equation());
    // The labels are changed on a copy, which then replaces the surface's own definition. The
    // poles stay as they are, so the shape still closes although it is called open.
    bs3_surf_def* const open = bs3_surface_copy(ground.sur());
    open->get_sur()->form_u = open->get_sur()->form_v = bs_open;
    ground.set_sur(open);
    ko_renew_pcurves(found(api_get_coedges, body));
    expectWhole(body, area, volume);
}

} // namespace
