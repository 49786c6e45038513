/*
 * Cuts edges and faces of sample bodies and of shapes built for one awkward case, then checks that
 * nothing was lost. A typical test makes a body, notes its area and its counts of edges and faces,
 * cuts it, and compares: the area must stay within a tolerance and the counts must grow by the
 * number of cuts that part something. Further tests provoke failures and damaged rings, and a few
 * look at the stage before a cut, where lines are trimmed to a face and crossings with edges are
 * found. Tests share helpers but no bodies.
 */
#include <cmath>
#include <numbers>

#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/parameter_lines.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/colour_attrib.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/crossings.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/platform/kernel/modelling/bodies.h"
#include "tests/support/body_variants.h"
#include "tests/support/shaping.h"
#include "tests/support/soundness.h"
#include "tests/support/spline_bodies.h"

namespace {

double constexpr pi = std::numbers::pi;

TEST(Splitting, EveryEdgeInTwo) {
    for (sample_body const& each : sample_bodies()) {
        BODY* const body = each.make();
        double const area = area_of(body);
        std::size_t const before = edges_of(body).size();
        std::size_t split = 0;
        // The list is fetched once, before the first cut, so the count below expects one more edge
        // for each edge cut. Edges without a shape are passed over and not counted.
        for (EDGE* edge : edges_of(body)) {
            if (!detail::shape_of(edge)) continue;
            QEBinterval const range = edge->param_range();
            // Taken before the cut, because every coedge round the edge gains a partner: an edge
            // between two faces must report two additions.
            std::size_t const sides = detail::ring(edge).size();
            // A place off the middle tells the two parts apart. For a range from 0 to 10 the old
            // edge keeps 0 to 3 and the new piece gets 3 to 10. The far end is compared exactly,
            // as a cut has no reason to touch it.
            VERTEX* const vertex = detail::vertex_for(edge, range.interpolate(0.3));
            ENTITY_LIST added;
            EDGE* const piece = sg_split_edge_at_vertex(edge, vertex, added);
            EXPECT_EQ(added.count(), int(sides)) << each.name;
            EXPECT_TRUE(edge->end() == vertex && piece->start() == vertex) << each.name;
            EXPECT_NEAR(edge->param_range().high(), range.interpolate(0.3), 1e-6) << each.name;
            EXPECT_EQ(piece->param_range().high(), range.high()) << each.name;
            ++split;
        }
        EXPECT_EQ(edges_of(body).size(), before + split) << each.name;
        expect_sound(body, each.name);
        EXPECT_NEAR(area_of(body), area, 2e-3 * area) << each.name;
        for (FACE* face : faces_of(body)) EXPECT_EQ(get_loop_type(face->loop()), 1) << each.name;
    }
}

// However many there are, from whichever end they are cut off, and also when the work is undone once.
TEST(Splitting, PartsHoldTheirOwnSpansAlone) {
    int constexpr spans = 200;
    std::vector<QEBposition> points;
    std::vector<double> knots{0.0};
    for (int i = 0; i <= spans; ++i) {
        // The remainder turns the last index, 200, into 0, so the last point equals the first to
        // the bit. The cosine and sine of a rounded full turn might not.
        double const angle = 2.0 * pi * (i % spans) / spans;
        points.emplace_back(std::cos(angle), std::sin(angle), 0.0);
        knots.push_back(i);
    }
    // With the first and last knot doubled there are 203 knots for 201 points, as degree 1
    // requires: 0, 0, 1, 2 and so on up to 199, 200, 200. Each straight span thus covers one unit
    // of the parameter.
    knots.push_back(spans);
    int const count = spans + 1;
    plane const floor({0, 0, 0}, QEBunit_vector(0, 0, 1));
    spline const ground(bs3_surface_make_sur(floor, QEBbox({-1, -1, 0}, {1, 1, 0}), QEBresabs));
    for (bool const periodic : {false, true})
        for (bool const from_end : {false, true}) {
            SCOPED_TRACE(std::string(periodic ? "periodic" : "closed") + (from_end ? ", from its end" : ""));
            intcurve const whole(bs3_curve_from_ctrlpts(1, 0, 1, periodic, count, points.data(), nullptr, QEBresabs,
                                                        count + 2, knots.data(), QEBresnor),
                                 0.0);
            VERTEX* const vertex = vertex_at(points.front());
            EDGE* const edge = new EDGE(vertex, vertex, make_curve(whole), 0, 9, QEBinterval(0.0, spans));
            BODY* const disc = make_body({make_face(ground, {{{edge, 0}}})});
            // The same points serve as the trace. This works because the ground is a flat square
            // in which u and v agree with x and y, and it gives edge and trace the same knots.
            edge->coedge()->set_geometry(
                new PCURVE(pcurve(bs2_curve_from_ctrlpts(1, 0, 1, periodic, count, points.data(), nullptr, QEBresabs,
                                                         count + 2, knots.data(), QEBresnor),
                                  0.0, ground)));
            expect_sound(disc, "whole");
            std::string const before = text_of(disc);
            // The failing round must come first. It makes the same cuts, then fails, and the block
            // has to restore the text exactly; the second round starts from that restored disc and
            // keeps its cuts.
            for (bool const fails : {true, false}) {
                api_block([&] {
                    EDGE* rest = edge;
                    for (int i = 1; i < spans; ++i) {
                        // From the end the cuts fall at 199, 198 and so on down to 1, and the old
                        // edge stays the one to be cut. From the start they fall at 1, 2 and so on
                        // up to 199, and the piece behind the cut has to be taken up next, since
                        // the following place lies on it.
                        double const at = from_end ? spans - i : i;
                        EDGE* const behind = sg_split_edge_at_vertex(rest, detail::vertex_for(rest, at), at);
                        if (!from_end) rest = behind;
                    }
                    if (fails) detail::fail();
                });
                EXPECT_EQ(text_of(disc) == before, fails);
            }
            ASSERT_EQ(edges_of(disc).size(), std::size_t(spans));
            for (EDGE const* part : edges_of(disc)) {
                auto const& own = static_cast<intcurve const&>(*part->geometry()->equation());
                // Two control points are one straight span. A part that still carried the whole
                // curve would have some 200 of them, and the cost of many cuts would grow with it.
                ASSERT_EQ(own.cur()->get_cur()->count(), 2);
                ASSERT_EQ(part->coedge()->geometry()->equation().cur()->get_cur()->count(), 2);
                // The part and the whole curve are evaluated at the same parameter, so this also
                // holds that cutting does not renumber the parts.
                double const middle = part->param_range().mid_pt();
                ASSERT_LE(own.eval_position(middle).distance_to_point(whole.eval_position(middle)), QEBresabs);
            }
            expect_sound(disc, "in parts");
        }
}

TEST(Splitting, AVertexBeyondTheEdgeIsRefused) {
    EDGE* const edge = edges_of(sample("block")).front();
    QEBposition const end = edge->end_position(), start = edge->start_position();
    // One full length of the edge past its end, on the same line for a straight edge. The refusal
    // must come before anything is changed, hence the exact comparison of the end afterwards.
    VERTEX* const beyond = vertex_at(end + (end - start));
    EXPECT_FALSE(error_trap([&] { sg_split_edge_at_vertex(edge, beyond); }).ok());
    EXPECT_EQ(edge->end_position().distance_to_point(end), 0.0);
}

TEST(Splitting, FacesAlongBothDirections) {
    for (sample_body const& each : sample_bodies())
        for (int const is_u : {1, 0}) {
            BODY* const body = each.make();
            double const area = area_of(body);
            // A copy from before the cuts, so that new halves are not cut in turn and the count
            // comes out at exactly twice the old one.
            std::vector<FACE*> const faces = faces_of(body);
            for (FACE* face : faces) {
                QEBpar_box box;
                ASSERT_TRUE(sg_get_face_par_box(face, box)) << each.name;
                QEBinterval const range = is_u ? box.u_range() : box.v_range();
                // Each face is cut at four tenths of its own parameter box, which leaves unequal
                // parts. On a range from 0 to 10 that is 4.
                outcome const result = api_split_face(face, is_u, 0, range.interpolate(0.4));
                EXPECT_TRUE(result.ok()) << each.name;
            }
            std::string const what = std::string(each.name) + (is_u ? " along u" : " along v");
            EXPECT_EQ(faces_of(body).size(), 2 * faces.size()) << what;
            expect_sound(body, what);
            EXPECT_NEAR(area_of(body), area, 2e-3 * area) << what;
            for (FACE* face : faces_of(body)) {
                int counts[5] = {};
                EXPECT_TRUE(api_check_face_loops(face, counts).ok()) << what;
                EXPECT_GT(area_of(face), 0.0) << what;
            }
        }
}

TEST(Splitting, ABandGainsAnEdgeBeforeItGainsAFace) {
    BODY* const body = sample("cylinder");
    FACE* const band = faces_of(body).front();
    // Without its seam the wall is bounded by two separate rims. The first cut joins them into one
    // loop and leaves three faces; only the second, half a turn further on, parts the wall and
    // makes four.
    drop_seams(band);
    sg_split_face_at_parameter(band, 0, 1.0);
    EXPECT_EQ(faces_of(body).size(), 3u);
    EXPECT_EQ(detail::chain(band->loop()).size(), 1u);
    expect_sound(body, "one cut");
    sg_split_face_at_parameter(band, 0, 1.0 + pi);
    EXPECT_EQ(faces_of(body).size(), 4u);
    expect_sound(body, "two cuts");
    sg_split_face_at_parameter(band, 0, 1.0); // along the border: nothing to do
    EXPECT_EQ(faces_of(body).size(), 4u);
}

TEST(Splitting, ARingOnAFaceWithoutSeams) {
    // Round a tube it parts the face; round a torus it only opens it.
    for (auto const& [name, parts] :
         {std::pair("cylinder", 2u), {"frustum", 2u}, {"sphere", 2u}, {"torus", 1u}, {"ring", 1u}}) {
        BODY* const body = sample(name);
        FACE* const face = faces_of(body).front();
        // Faces other than the one cut. A cylinder has two caps besides its wall, so two parts
        // make four faces in all; a torus has none, and its opened face stays the only one.
        std::size_t const others = faces_of(body).size() - 1;
        drop_seams(face);
        double const area = area_of(body);
        sg_split_face_at_parameter(face, 1, 1.0);
        EXPECT_EQ(faces_of(body).size(), others + parts) << name;
        EXPECT_NEAR(area_of(body), area, 2e-3 * area) << name;
        for (FACE* part : faces_of(body)) {
            int counts[5] = {};
            EXPECT_TRUE(api_check_face_loops(part, counts).ok()) << name;
        }
        expect_sound(body, name);
    }
}

// A cylinder of radius 1 with a square hole, whose edges miss their places.
BODY* shaft_with_keyway(uv_square const& place, QEBvector const& missed) {
    BODY* const shaft = make_frustum({0, 0, 0}, {0, 0, 2}, 1, 1);
    FACE* const wall = faces_of(shaft).front();
    FACE* const keyway = make_squares(*wall->geometry()->equation(), {place});
    for (EDGE* edge : edges_of(keyway)) {
        // Shifting the curve must not cost the edge its range, so it is kept aside and set again.
        QEBinterval const range = edge->param_range();
        *edge->geometry()->change_equation() *= translate_transf(missed);
        edge->set_param_range(range);
    }
    std::vector<LOOP*> loops = detail::chain(wall->loop());
    loops.push_back(keyway->loop());
    // The keyway's face gives up its loop before the wall receives it, so that the loop does not
    // belong to two faces at once. The loops already on the wall are passed along with it, because
    // the list given to set_parts has to name everything the face is to have.
    detail::set_parts(keyway, std::vector<LOOP*>());
    detail::set_parts(wall, loops);
    return shaft;
}

// An edge close by is as good as a cut that opens a closed face, but not one that ends before the face does, be it just
// before. And a cut may run past a corner, nearer than its edges miss it.
TEST(Splitting, AShaftWithAKeywayBesideTheCutIsOpenedToo) {
    for (auto const& [length, beside, missed] :
         {std::tuple(1.9, 0.002, 0.0), {1.99, 0.002, 0.0}, {1.0, 0.0015, 0.001}}) {
        // The square is centred at half the height and starts just past half a turn. A length of
        // 1.9 reaches from 0.05 to 1.95 on a wall 2 high, and 1.99 from 0.005 to 1.995, so neither
        // quite gets to the rims.
        BODY* const shaft = shaft_with_keyway({1 - length / 2, pi + beside, length}, {0, missed, 0});
        // The replacement takes place only where the edges were shifted, as the condition stops at
        // its first half otherwise. Those edges need a tolerance to cover their distance from the
        // wall.
        for (EDGE* edge : edges_of(shaft)) ASSERT_TRUE(missed == 0 || api_replace_edge_with_tedge(edge).ok());
        ASSERT_TRUE(api_split_periodic_faces(shaft).ok());
        EXPECT_EQ(faces_of(shaft).size(), 4u);
        // The whole cylinder has a wall of 4 pi and two caps of pi each. The square takes away its
        // length squared, as an angle on radius 1 equals a distance: for 1.9 that is 3.61.
        EXPECT_NEAR(area_of(shaft), 6 * pi - length * length, 1e-3);
    }
}

TEST(Splitting, AHoleThatReachesOverTheSeamByAHairStaysInItsPart) {
    // The hole runs from -0.0001 to 0.9999 round the shaft, so a sliver of it lies across the seam
    // at 0. Two caps and two halves of the wall are expected, with no part made of the sliver.
    BODY* const shaft = shaft_with_keyway({0.5, -1e-4, 1}, {0, 0, 0});
    ASSERT_TRUE(api_split_periodic_faces(shaft).ok());
    EXPECT_EQ(faces_of(shaft).size(), 4u);
    for (FACE* part : faces_of(shaft)) {
        int counts[5];
        EXPECT_TRUE(api_check_face_loops(part, counts).ok());
    }
}

// A line that closes where it meets its face's seam meets a tolerant one over a stretch, at both of its ends.
TEST(Splitting, ASeamMayLieBesideItsFace) {
    for (char const* name : {"sphere", "torus", "ring", "cylinder"})
        for (double const unit : {1.0, 1e-2})
            for (double const aside : {-1e-3, 1e-3})
                for (int const is_u : {0, 1}) {
                    SCOPED_TRACE(testing::Message() << name << " times " << unit << ", " << aside << ", " << is_u);
                    BODY* const body = moved(sample(name), scale_transf(unit, unit, unit));
                    FACE* const face = faces_of(body).front();
                    EDGE* const seam = seam_of(face);
                    // Kept because the curve is shifted next. The shift grows with the unit, so
                    // that in both sizes the seam misses its face by the same share.
                    QEBinterval const range = seam->param_range();
                    *seam->geometry()->change_equation() *= translate_transf(QEBvector(aside, 1.5 * aside, 0) * unit);
                    seam->set_param_range(range);
                    // Traces made for the old place no longer fit. They are dropped first and then
                    // computed anew from the shifted seam, before the edge becomes tolerant.
                    for (COEDGE* side : detail::ring(seam)) side->set_geometry(nullptr);
                    sg_add_pcurves_to_entity(face);
                    ASSERT_TRUE(api_replace_edge_with_tedge(seam).ok());
                    // Measured after the seam has moved, so that the comparison shows what the cut
                    // does and not what the shift did.
                    double const area = area_of(body);
                    std::size_t const faces = faces_of(body).size();
                    // The attribute attaches itself to the face it is given, which is why the
                    // pointer is not kept. It serves to show that a part split off inherits what
                    // hung on the face.
                    new ATTRIB_COL(face, 3);

                    QEBpar_box box;
                    ASSERT_TRUE(sg_get_face_par_box(face, box));
                    ASSERT_TRUE(
                        api_split_face(face, is_u, 0, (is_u ? box.u_range() : box.v_range()).interpolate(0.3)).ok());
                    std::vector<FACE*> const parts = faces_of(body);
                    ASSERT_EQ(parts.size(), faces + 1);
                    EXPECT_TRUE(find_attrib(parts[1], ATTRIB_COL_TYPE)) << "of the part split off";
                    EXPECT_NEAR(area_of(body), area, 1e-3 * area);
                    EXPECT_EQ(flawsOf(body), "");
                }
}

TEST(Splitting, PeriodicFacesSpanLessThanAPeriod) {
    for (bool const seamed : {true, false})
        for (char const* name : {"cylinder", "frustum", "cone", "sphere", "torus", "ring", "spun face"}) {
            BODY* const body = sample(name);
            std::string const what = std::string(name) + (seamed ? "" : " without seams");
            if (!seamed) drop_seams(faces_of(body).front());
            double const area = area_of(body);
            ASSERT_TRUE(api_split_periodic_faces(body).ok()) << what;
            expect_sound(body, what);
            EXPECT_NEAR(area_of(body), area, 2e-3 * area) << what;
            for (FACE* face : faces_of(body)) {
                surface const& surf = *face->geometry()->equation();
                QEBpar_box box;
                ASSERT_TRUE(sg_get_face_par_box(face, box)) << what;
                // Nine tenths of a period lies well between the half turn of a proper part and the
                // full turn of an uncut face. The period is asked for only where the surface is
                // periodic in that direction.
                EXPECT_FALSE(surf.periodic_u() && box.u_range().length() > 0.9 * surf.param_period_u()) << what;
                EXPECT_FALSE(surf.periodic_v() && box.v_range().length() > 0.9 * surf.param_period_v()) << what;
                EXPECT_EQ(get_loop_type(face->loop()), 1) << what;
            }
        }
}

// A wedge of a ball. Its sides lead over the pole or closely past it, and each ends a little before or behind it.
BODY* make_rough_wedge(double radius, QEBinterval const& longitudes, double missed, int variant) {
    // Three points lie round the pole at the distance missed: number 0 is the tip, and numbers 1
    // and 2 direct the sides. Their angles differ by 2.4, so variant 0 puts them at 0, 2.4 and
    // 4.8, and another variant turns all three together.
    QEBposition const centre(0, 0, 0), pole(0, 0, radius);
    auto const beside = [&](int way) {
        double const angle = variant + 2.4 * way;
        return pole + QEBvector(missed * std::cos(angle), missed * std::sin(angle), 0);
    };
    VERTEX* const tip = vertex_at(beside(0));
    VERTEX* ends[2];
    EDGE* sides[2];
    for (int i : {0, 1}) {
        double const at = i ? longitudes.high() : longitudes.low();
        QEBvector const way(radius * std::cos(at), radius * std::sin(at), 0);
        ends[i] = vertex_at(centre + way);
        // The axis is square to both the foot of the side and its point beside the pole. The
        // circle therefore starts at the foot with parameter 0 and climbs past the pole on the
        // side of that point.
        ellipse const meridian(centre, normalise(way * (beside(i + 1) - centre)), way, 1.0);
        // A quarter turn would end by the pole. One side goes on a little longer and the other
        // stops short, by 0.0001 radians when missed is that share of the radius; even variants
        // lengthen side 0, odd ones side 1.
        double const end = 0.5 * pi + (variant % 2 == i ? missed : -missed) / radius;
        sides[i] = new EDGE(ends[i], tip, make_curve(meridian), 0, 9, QEBinterval(0, end));
    }
    ellipse const equator(centre, QEBunit_vector(0, 0, 1), QEBvector(radius, 0, 0), 1.0);
    EDGE* const rim = new EDGE(ends[0], ends[1], make_curve(equator), 0, 9, longitudes);
    // Along the rim, up the second side to the tip and back down the first, which is why that one
    // is used against its direction.
    FACE* const face = new FACE(detail::make_loop({{rim, 0}, {sides[1], 0}, {sides[0], 1}}), nullptr,
                                make_surface(sphere(centre, radius)), 0);
    face->set_sides(1);
    return make_body({face});
}

TEST(Splitting, AWedgeOfABallWhoseSidesMissThePole) {
    for (double const radius : {0.2, 10.0, 200.0})
        for (double const width : {0.6, 3.0, 5.8})
            for (int variant = 0; variant < 8; ++variant) {
                BODY* const body = make_rough_wedge(radius, QEBinterval(2.4, 2.4 + width), 1e-4 * radius, variant);
                // The half of a ball above its equator gives radius squared times the width in
                // radians, so radius 10 and width 3 give 300. It is checked before the split too,
                // which separates errors of measuring from errors of cutting.
                double const area = radius * radius * width;
                EXPECT_NEAR(area_of(body), area, 1e-3 * area) << radius << " " << width << " " << variant;
                sg_split_periodic_faces(body);
                EXPECT_NEAR(area_of(body), area, 1e-3 * area) << radius << " " << width << " " << variant;
            }
}

// Its sides meet, as far as seven digits tell.
TEST(Splitting, ASheetRolledIntoATubeIsOpenedToo) {
    cone const tube({1, 2, 3}, {0, 0, 1}, {2, 0, 0}, 1, 0, 1, 1);
    // The sheet ends at 7.283185, about 3e-7 short of a full turn from 1. Its two long sides stay
    // separate edges, so it is a sheet that merely looks closed, and the result is three strips
    // instead of two.
    BODY* const body = make_sheet(tube, {QEBinterval(0, 5), QEBinterval(1, 7.283185)});
    ASSERT_TRUE(api_split_periodic_faces(body).ok());
    EXPECT_EQ(faces_of(body).size(), 3u);
    EXPECT_NEAR(area_of(body), 20 * pi, 1e-3);
}

// As a few sources tell it: the seams as the border of a sheet, though they lead through the hole.
TEST(Splitting, AHoleAcrossTheSeamsOfAWholeTorusStaysOne) {
    torus const ring({1, 2, 3}, {0, 0, 1}, 5, 2);
    BODY* const body = make_sheet(ring, {QEBinterval(0, 2 * pi), QEBinterval(0, 2 * pi)});
    FACE* const face = faces_of(body).front();
    double const whole = area_of(body);
    BODY* const cut = make_sheet(ring, {QEBinterval(1, 5), QEBinterval(2.7, 6.5)});
    // The area has to be measured while the loop still bounds the small sheet. Afterwards the loop
    // is reversed, so that it keeps the material outside, and moves to the torus.
    double const hole = area_of(cut);
    LOOP* const rim = faces_of(cut).front()->loop();
    rim->reverse();
    detail::set_parts(face, {face->loop(), rim});
    ASSERT_TRUE(api_split_periodic_faces(body).ok());
    EXPECT_NEAR(area_of(body), whole - hole, 1e-3 * whole);
}

// One side goes on over the pole, and there its trace changes over on the side of the other half.
TEST(Splitting, HalfADomeIsNotSplitAgain) {
    // The first arc climbs from one vertex over the pole to the other, and the second returns
    // along the equator through negative y. Together they bound a quarter of a ball of radius 3,
    // with an area of 9 pi.
    VERTEX *const from = vertex_at({3, 0, 0}), *const to = vertex_at({-3, 0, 0});
    auto const arc = [](VERTEX* start, VERTEX* end, QEBunit_vector const& axis) {
        QEBvector const out = start->geometry()->coords() - QEBposition();
        return new EDGE(start, end, make_curve(ellipse({0, 0, 0}, axis, out, 1)), 0, 9, QEBinterval(0, pi));
    };
    LOOP* const loop = detail::make_loop({{arc(from, to, {0, -1, 0}), 0}, {arc(to, from, {0, 0, 1}), 0}});
    BODY* const body =
        ofSplines(detail::body_of(new SHELL(new FACE(loop, nullptr, make_surface(sphere({0, 0, 0}, 3)), 0))));
    ASSERT_NEAR(area_of(body), 9 * pi, 1e-3);
    COEDGE* const over = faces_of(body).front()->loop()->start();
    // The trace goes up at longitude 0, crosses along the line of the pole and comes down at
    // longitude pi. The knots give the crossing just 0.002 of the parameter, so nearly the whole
    // trace follows the arc.
    QEBposition const places[]{{0, 0, 0}, {pi / 2, 0, 0}, {pi / 2, pi, 0}, {0, pi, 0}};
    double const knots[]{0, 0, pi / 2 - 1e-3, pi / 2 + 1e-3, pi, pi};
    surface const& ground = *detail::surface_of(over);
    over->set_geometry(new PCURVE(
        pcurve(bs2_curve_from_ctrlpts(1, 0, 0, 0, 4, places, nullptr, 0.0, 6, knots, QEBresnor), QEBresfit, ground)));
    ASSERT_TRUE(api_split_periodic_faces(body).ok());
    EXPECT_EQ(faces_of(body).size(), 1u);
    EXPECT_NEAR(area_of(body), 9 * pi, 1e-3);
}

// The first cut leaves halves that end at the seam. A second one there would take the hole's far side for material.
TEST(Splitting, AHoleAcrossTheSeamOfABallsZoneStaysOneToo) {
    sphere const ball({1, 2, 3}, 2);
    for (double const seam : {-2e-4, 0.0, 2e-4, 1.0}) {
        BODY* const body = make_sheet(ball, {QEBinterval(-1, 1.2), QEBinterval(seam, seam + 2 * pi)});
        FACE* const face = faces_of(body).front();
        // The hole reaches half a radian to either side of the seam, wherever the seam is put. The
        // tiny offsets place the seam just before and just behind 0, and 1.0 places it well away
        // from there.
        BODY* const cut = make_sheet(ball, {QEBinterval(-0.5, 0.5), QEBinterval(seam - 0.5, seam + 0.5)});
        LOOP* const rim = faces_of(cut).front()->loop();
        rim->reverse();
        detail::set_parts(face, {face->loop(), rim});
        BODY* const zone = ofSplines(body);
        ASSERT_TRUE(api_split_periodic_faces(zone).ok());
        // The zone between latitudes -1 and 1.2 on radius 2, less a hole one radian wide between
        // latitudes -0.5 and 0.5: about 44.57 less 3.84.
        EXPECT_NEAR(area_of(zone), 8 * pi * (std::sin(1) + std::sin(1.2)) - 8 * std::sin(0.5), 1e-3) << seam;
    }
}

TEST(Splitting, AFailureInTheMiddleChangesNothing) {
    BODY* const body = sample("drilled block");
    FACE* const face = faces_of(body).front();
    std::size_t const edges = edges_of(body).size();
    for (bool const raising : {false, true}) { // the raising form is called without a block around it, too
        kernel_test_plan plan;
        // The failure strikes in the middle of the work, when earlier edges have already been
        // split. The plan is made inside the loop, so its counts start afresh for each form and it
        // is gone before the split that has to succeed.
        plan.fail("sg_split_edge_at_vertex", 1, 3, failure::raised);
        if (raising)
            EXPECT_THROW(sg_split_face_at_parameter(face, 1, 5.0), tolm_exception);
        else
            EXPECT_FALSE(api_split_face(face, 1, 0, 5.0).ok());
        // Exactly three calls show that the failure was reached and that no further edge was tried
        // after it.
        EXPECT_EQ(plan.calls("sg_split_edge_at_vertex"), 3);
    }
    // Six sides and the wall of the hole, as before. The same cut then succeeds on the same face,
    // which shows that the failures left nothing behind.
    EXPECT_EQ(faces_of(body).size(), 7u);
    EXPECT_EQ(edges_of(body).size(), edges);
    expect_sound(body, "after the failure");
    EXPECT_TRUE(api_split_face(face, 1, 0, 5.0).ok());
    EXPECT_EQ(faces_of(body).size(), 8u);
    expect_sound(body, "after the split");
}

TEST(Splitting, AnEdgeOverBothPoles) {
    sphere const ball({0, 0, 0}, 2.0);
    spline const net(bs3_surface_make_sur(ball, QEBbox({-3, -3, -3}, {3, 3, 3}), QEBresabs));
    for (surface const* ground : {static_cast<surface const*>(&ball), static_cast<surface const*>(&net)}) {
        // Two halves, bounded by one circle through the poles. The first one's trace leads over them as best it can.
        ellipse const rim({0, 0, 0}, QEBunit_vector(0, 1, 0), QEBvector(2, 0, 0), 1.0);
        VERTEX* const vertex = vertex_at({2, 0, 0});
        // One closed edge serves both halves, used once in each direction. Its vertex is at
        // neither pole, so cutting at the two poles makes three edges out of one.
        EDGE* const edge = new EDGE(vertex, vertex, make_curve(rim), 0, 9, QEBinterval(0.0, 2 * pi));
        FACE* halves[2];
        for (int i : {0, 1}) halves[i] = new FACE(detail::make_loop({{edge, i}}), nullptr, make_surface(*ground), 0);
        BODY* body = nullptr;
        ASSERT_TRUE(api_mk_by_faces(nullptr, 2, halves, body).ok());
        sg_add_pcurves_to_entity(body);
        ASSERT_TRUE(api_split_edges_at_poles(body).ok());
        EXPECT_EQ(edges_of(body).size(), 3u);
        expect_sound(body, "a sphere in two halves");
        for (FACE* half : halves) {
            EXPECT_EQ(get_loop_type(half->loop()), 1);
            // Half of a ball's area of 16 pi. Losing or doubling a part at a pole would show here.
            EXPECT_NEAR(area_of(half), 8 * pi, 1e-4);
        }
    }
}

TEST(Splitting, AtKinks) {
    QEBposition const corners[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {2, 1, 0}};
    double const knots[] = {0, 0, 1, 2, 3, 3};
    intcurve const zigzag(bs3_curve_from_ctrlpts(1, 0, 0, 0, 4, corners, nullptr, QEBresabs, 6, knots, QEBresnor), 0.0);
    EDGE* edge = nullptr;
    ASSERT_TRUE(api_make_edge_from_curve(&zigzag, edge).ok());
    ENTITY_LIST pieces;
    ASSERT_TRUE(api_split_edge_at_disc(edge, pieces, 1).ok());
    // The path has three straight stretches, with kinks at parameters 1 and 2. The old edge keeps
    // the first stretch and the list holds just the two new ones, so its second entry ends at the
    // last corner.
    ASSERT_EQ(pieces.count(), 2);
    EXPECT_NEAR(edge->length(), 1.0, 1e-9);
    EXPECT_EQ(static_cast<EDGE*>(pieces[1])->end_position().distance_to_point(corners[3]), 0.0);

    // A roof with one ridge along each direction.
    std::vector<QEBposition> net;
    // The heights are 0, 1, 0, then 1, 2, 1, then 0, 1, 0. The middle row and the middle column
    // are the ridges, and cutting along both gives four faces.
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) net.emplace_back(i, j, (i == 1) + (j == 1));
    double const ends[] = {0, 0, 1, 2, 2};
    int u_pole = 0, v_pole = 0;
    spline const roof(bs3_surface_from_ctrlpts(1, 0, 0, u_pole, 3, 1, 0, 0, v_pole, 3, net.data(), nullptr, QEBresabs,
                                               5, ends, 5, ends, QEBresnor));
    BODY* const body = make_sheet(roof, roof.param_range());
    double const area = area_of(body);
    ENTITY_LIST faces;
    ASSERT_TRUE(api_split_face_at_disc(faces_of(body).front(), faces, 1).ok());
    // Here the list includes the face that was there before, unlike the list of edges above.
    EXPECT_EQ(faces.count(), 4);
    EXPECT_EQ(faces_of(body).size(), 4u);
    EXPECT_NEAR(area_of(body), area, 1e-2);
    expect_sound(body, "roof");
}

TEST(Crossings, IsoLinesBecomeEdgesWithTheSurfacesParameters) {
    FACE* const face = faces_of(sample("drilled block")).front();
    surface const& surf = *face->geometry()->equation();
    QEBpar_box const box = sg_get_face_par_box(face, get_face_box(face));
    double const v = box.v_range().mid_pt();
    surf_surf_int* line = nullptr;
    surface* auxiliary = nullptr;
    sg_surface_u_param_line(surf, v, get_face_box(face), line, auxiliary);
    ASSERT_TRUE(line);
    ff_header* pieces = nullptr;
    // The line may cross the hole, so it is first trimmed to the pieces inside the face and these
    // then become edges. Both lists belong to the caller and are deleted once the edges exist.
    sg_trim_curves_to_face(face, QEBtransf(), nullptr, auxiliary, line, pieces);
    ENTITY_LIST edges;
    sg_make_curve_edges(face, QEBtransf(), line, pieces, edges);
    sg_delete_ff_header(pieces);
    sg_delete_ss_list(line);
    ASSERT_EQ(edges.count(), 2);
    for (ENTITY* each : edges) {
        EDGE const* edge = static_cast<EDGE*>(each);
        // The parameter of the edge has to equal u on the surface at both ends, not merely cover
        // the same length.
        EXPECT_NEAR(surf.param(edge->start_position()).u, edge->start_param(), 1e-6);
        EXPECT_NEAR(surf.param(edge->end_position()).u, edge->end_param(), 1e-6);
        EXPECT_NEAR(edge->param_range().length(), 3.0, 1e-6);
    }
}

TEST(Crossings, ALineThroughAHoleHasTwoPieces) {
    FACE* const face = faces_of(sample("drilled block")).front();
    straight const line({0, 5, 0}, QEBunit_vector(1, 0, 0));
    std::vector<detail::line_piece> const pieces = detail::inside_pieces(face, line);
    ASSERT_EQ(pieces.size(), 2u);
    double const expected[] = {0, 3, 7, 10};
    // Even numbers read where a piece begins and odd ones where it ends: 0 and 3 for the first
    // piece, 7 and 10 for the second. The gap between them is the hole.
    for (int i = 0; i < 4; ++i) EXPECT_NEAR((i % 2 ? pieces[i / 2].to : pieces[i / 2].from).param, expected[i], 1e-6);
    EXPECT_TRUE(detail::inside_pieces(face, straight({0, 10, 0}, QEBunit_vector(1, 0, 0))).empty())
        << "along the border";
}

TEST(Crossings, EdgesThatMeetAtAVertexGiveOneParameter) {
    // The diagonal of a face leaves through the corner that two of its edges share.
    FACE* const face = faces_of(make_cube()).front();
    // The diagonal starts outside, meets the corner at the origin after half the root of 2, and
    // ends inside the face at 0.7. It so meets no second corner.
    VERTEX* const from = vertex_at({-0.5, -0.5, 0});
    VERTEX* const to = vertex_at({0.7, 0.7, 0});
    EDGE* const diagonal = new EDGE(from, to, make_curve(straight({-0.5, -0.5, 0}, normalise({1, 1, 0}))), 0);
    std::vector<double> found;
    for (COEDGE* coedge : detail::ring(face->loop())) {
        edge_crossing* first = nullptr;
        ASSERT_TRUE(api_intersect_curves(diagonal, coedge->edge(), 1, first).ok());
        // The same question put in another way, which must agree on whether there is a crossing at
        // all.
        edge_entity_rel const relation(diagonal, coedge->edge());
        EXPECT_EQ(relation.status, 0);
        EXPECT_EQ(relation.first != nullptr, first != nullptr);
        for (; first; first = first->next) {
            EXPECT_TRUE(is_VERTEX(first->touched));
            found.push_back(first->param);
        }
    }
    ASSERT_EQ(found.size(), 2u);
    // Compared exactly, since two values that differed by rounding would count as two places along
    // the diagonal.
    EXPECT_EQ(found[0], found[1]);
    EXPECT_NEAR(found[0], 0.5 * std::sqrt(2.0), 1e-9);
}

TEST(Crossings, AClosedLineStartsAndEndsAtWhatItMeetsThere) {
    BODY* const body = sample("torus");
    ellipse const circle({0, 0, 0}, QEBunit_vector(0, 0, 1), QEBvector(7, 0, 0), 1.0);
    VERTEX* const vertex = vertex_at({7, 0, 0});
    // The one vertex lies at both 0 and 2 pi on this edge. Meeting something there has to be
    // reported for both parameters, hence two hits in all.
    EDGE* const round = new EDGE(vertex, vertex, make_curve(circle), 0, 9, QEBinterval(0.0, 2 * pi));
    int hits = 0;
    for (EDGE* edge : edges_of(body)) {
        edge_entity_rel const relation(round, edge);
        for (edge_crossing const* hit = relation.first; hit; hit = hit->next) ++hits;
    }
    EXPECT_EQ(hits, 2);
}

TEST(Splitting, AnOpenRingOfADamagedModelIsSurvived) {
    for (char const* const name : {"cone", "sphere", "torus"})
        for (std::size_t i = 0; i < 2 * edges_of(sample(name)).size(); ++i)
            for (bool const at_end : {false, true}) {
                BODY* const body = ofSplines(sample(name));
                COEDGE* const coedge = detail::ring(edges_of(body)[i / 2])[i % 2];
                at_end ? coedge->set_next(nullptr) : coedge->set_previous(nullptr);
                // The outcome is left open on purpose, as refusing a broken ring is as good as
                // coping with it. The call has to return and leave the body with faces.
                api_split_periodic_faces(body);
                EXPECT_FALSE(faces_of(body).empty());
            }
}

} // namespace
