/*
 * Compares faces on many kinds of surfaces with numbers worked out straight from the surface
 * equations. A table names surfaces with a range in u and v; make_sheet turns a row into a face,
 * and a plain numeric integral gives the area to expect. The faces are measured, probed with
 * points, split in both directions and drilled with a cylinder, and the sums of the pieces must
 * still fit. Further tests turn a face or its border round, so that the patch becomes a hole in
 * the rest of its surface.
 */
#include <cmath>
#include <memory>
#include <numbers>

#include "platform/kernel/bspline/intersections.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/splitting.h"
#include "tests/platform/kernel/modelling/bodies.h"

// Patches of every surface kind: plain ones, across seams, round a whole period, up to poles.

namespace {

double constexpr pi = std::numbers::pi;

struct patch {
    char const* name;
    std::shared_ptr<surface> surf;
    QEBinterval u, v;
    // Set where the patch reaches both poles. Its border turned round encloses another slice, not
    // a rest with a hole in it, so the test of turned faces leaves it out.
    bool from_pole_to_pole = false;
};

template <class Surface>
std::shared_ptr<surface> turned(Surface shape) {
    shape.negate();
    return std::make_shared<Surface>(shape);
}

std::vector<patch> patches() {
    plane tilted({1, 2, 3}, QEBunit_vector(1, 2, 2));
    tilted.v_reversed = 1;
    // The last two arguments are the sine and cosine of the half angle, 0.36 + 0.64 = 1. The pair
    // 0 and 1 of the next one makes a cylinder, here an oval one.
    cone const narrow(ellipse({0, 0, 0}, QEBunit_vector(0, 0, 1), {2, 0, 0}, 1.0), 0.6, 0.8);
    cone const oval(ellipse({0, 0, 0}, QEBunit_vector(0, 0, 1), {2, 0, 0}, 0.5), 0.0, 1.0);
    sphere const ball({1, 1, 1}, 3.0);
    torus const ring({0, 0, 0}, QEBunit_vector(0, 0, 1), 5.0, 2.0);
    // The tube is wider than the ring, so it meets the axis where 1 + 2 * cos(v) = 0. For the
    // lemon below, with -1 for the ring, this is where -1 + 2 * cos(v) = 0.
    torus const apple({0, 0, 0}, QEBunit_vector(0, 0, 1), 1.0, 2.0);
    torus const lemon({0, 0, 0}, QEBunit_vector(0, 0, 1), -1.0, 2.0);
    // It starts at (0, 0, -3) and after half a turn is at (0, 0, 3), so spinning it round z gives
    // a ball of radius 3.
    ellipse const meridian({0, 0, 0}, QEBunit_vector(0, -1, 0), {0, 0, -3}, 1.0); // from pole to pole
    auto const spun =
        std::make_shared<spline>(new rot_spl_sur(meridian, {0, 0, 0}, QEBunit_vector(0, 0, 1), QEBinterval(0.0, pi)));
    // The ends are read from the surfaces, so the patches reach exactly to the points where these
    // close.
    double const apex = narrow.param_range_u().low(), core = apple.param_range_v().high(),
                 tip = lemon.param_range_v().high();
    // Ranges may go past the end of a period: v from 5 to 7 crosses the seam at 2 * pi, about
    // 6.28, and the sphere from pi / 2 to 3 * pi / 2 crosses the one at pi.
    return {{"plane", std::make_shared<plane>(tilted), {-1, 2}, {3, 5}},
            {"turned plane", turned(tilted), {-1, 2}, {3, 5}},
            {"cone", std::make_shared<cone>(narrow), {0, 2}, {1, 3}},
            {"cone across its seam", std::make_shared<cone>(narrow), {0, 2}, {5, 7}},
            {"cone to its apex", std::make_shared<cone>(narrow), {apex, 1}, {1, 3}},
            {"whole cone", std::make_shared<cone>(narrow), {apex, 1}, {0, 2 * pi}},
            {"turned cone", turned(narrow), {apex, 1}, {1, 5}},
            {"oval cylinder", std::make_shared<cone>(oval), {-2, 2}, {0, 2 * pi}},
            {"sphere", std::make_shared<sphere>(ball), {-0.5, 0.7}, {-1, 2}},
            {"sphere across its seam", std::make_shared<sphere>(ball), {-0.5, 0.7}, {pi / 2, 3 * pi / 2}},
            {"octant", std::make_shared<sphere>(ball), {0, pi / 2}, {0, pi / 2}},
            {"slice from pole to pole", std::make_shared<sphere>(ball), {-pi / 2, pi / 2}, {0, 1}, true},
            {"cap", std::make_shared<sphere>(ball), {1, pi / 2}, {-pi, pi}},
            {"turned cap", turned(ball), {-pi / 2, 0}, {-pi, pi}},
            {"hollow sphere", turned(ball), {-pi / 2, pi / 2}, {-pi, pi}, true},
            {"torus", std::make_shared<torus>(ring), {1, 2}, {2, 4}},
            {"torus across both seams", std::make_shared<torus>(ring), {4, 7}, {5, 7}},
            {"tube", std::make_shared<torus>(ring), {1, 2}, {0, 2 * pi}},
            {"inner half of a torus", std::make_shared<torus>(ring), {0, 2 * pi}, {pi / 2, 3 * pi / 2}},
            {"apple", std::make_shared<torus>(apple), {0, 2 * pi}, {-core, core}, true},
            {"half an apple", std::make_shared<torus>(apple), {0, 2 * pi}, {0, core}},
            {"spun ball", spun, {0, pi}, {0, 2 * pi}, true},
            {"spun cap", spun, {2, pi}, {0, 2 * pi}},
            {"slice of a spun ball", spun, {0, pi}, {1, 3}, true},
            {"slice of a lemon", turned(lemon), {1, 2}, {-tip, tip}, true}};
}

// The part of a patch on which `counts` holds.
template <class Counts>
double integral(patch const& each, Counts const& counts) {
    int constexpr steps = 200;
    double sum = 0.0;
    for (int i = 0; i < steps; ++i)
        for (int j = 0; j < steps; ++j) {
            QEBposition p;
            QEBvector d[2];
            // Taken in the middle of each cell, so no sample falls on the border or on a pole,
            // where the derivatives may vanish.
            each.surf->eval({each.u.interpolate((i + 0.5) / steps), each.v.interpolate((j + 0.5) / steps)}, p, d);
            if (counts(p)) sum += (d[0] * d[1]).len();
        }
    return sum * each.u.length() * each.v.length() / steps / steps;
}

TEST(Patches, AreMeasuredAndDivided) {
    for (patch const& each : patches()) {
        SCOPED_TRACE(each.name);
        BODY* const body = make_sheet(*each.surf, {each.u, each.v});
        FACE* const face = faces_of(body).front();
        expect_sound(body, "whole");
        EXPECT_EQ(get_loop_type(face->loop()), 1);
        double const area = integral(each, [](QEBposition const&) { return true; });
        EXPECT_NEAR(area_of(face), area, 2e-3 * area);

        QEBpar_box box;
        ASSERT_TRUE(sg_get_face_par_box(face, box));
        // The box must be the very range the sheet was made with, not one moved by a period, also
        // where it crosses a seam.
        EXPECT_LT((box.low() - QEBpar_pos{each.u.low(), each.v.low()}).len(), 1e-6)
            << box.low().u << " " << box.low().v;
        EXPECT_LT((box.high() - QEBpar_pos{each.u.high(), each.v.high()}).len(), 1e-6)
            << box.high().u << " " << box.high().v;

        for (double const s : {0.01, 0.37, 0.99})
            for (double const t : {0.01, 0.37, 0.99}) {
                QEBpar_pos const uv{each.u.interpolate(s), each.v.interpolate(t)};
                EXPECT_EQ(point_in_face(each.surf->eval_position(uv), face), point_inside) << s << " " << t;
            }
        for (COEDGE* coedge : detail::ring(face->loop()))
            EXPECT_EQ(point_in_face(coedge_mid_pos(coedge), face), point_boundary);

        // A 1 goes with a value of u, a 0 with one of v. The first cut makes two faces and the
        // second divides each of them, hence four. The faces are listed before the second loop
        // starts, so new pieces are not cut again.
        ASSERT_TRUE(api_split_face(face, 1, 0, each.u.interpolate(0.3)).ok());
        for (FACE* part : faces_of(body)) ASSERT_TRUE(api_split_face(part, 0, 0, each.v.interpolate(0.6)).ok());
        expect_sound(body, "divided");
        EXPECT_EQ(faces_of(body).size(), 4u);
        EXPECT_NEAR(area_of(body), area, 2e-3 * area);
        for (FACE* part : faces_of(body)) EXPECT_EQ(get_loop_type(part->loop()), 1);
    }
}

struct drill_case {
    char const* sample;
    QEBposition centre;
    QEBunit_vector axis;
    double radius;
    // The number of closed curves in which the drill meets the face: one through a patch, two
    // where it goes in and out again.
    int holes;
};

TEST(Patches, DrilledThrough) {
    std::vector<drill_case> const cases{{"patch", {5, 5, 0}, {0, 0, 1}, 2, 1},
                                        {"patch", {4, 6, 0}, {0.2, 0.1, 1}, 1, 1},
                                        {"sphere", {1.5, 1, 1}, {0, 1, 0}, 1, 2},
                                        {"frustum", {1.5, 0, 2}, {0, 1, 0}, 0.5, 2}};
    for (drill_case const& each : cases) {
        SCOPED_TRACE(each.sample);
        BODY* const body = sample(each.sample);
        FACE* const face = faces_of(body).front();
        surface const& surf = *face->geometry()->equation();
        QEBpar_box box;
        ASSERT_TRUE(sg_get_face_par_box(face, box));
        // The axis with its components shifted round is not parallel to it unless all three are
        // equal, so the product is perpendicular to the axis. For (0, 0, 1) it is (0, 0, 1) * (0,
        // 1, 0) = (-1, 0, 0).
        QEBunit_vector const across = normalise(each.axis * QEBvector(each.axis.y, each.axis.z, each.axis.x));
        cone const drill(ellipse(each.centre, each.axis, across * each.radius, 1.0), 0.0, 1.0);
        auto const outside = [&](QEBposition const& point) {
            // As the axis has length 1, the length of this product is the distance from the axis.
            return ((point - each.centre) * each.axis).len() > each.radius;
        };

        std::vector<LOOP*> loops = detail::chain(face->loop());
        surf_surf_int* const rims = d3_sf_sf_int(surf, drill, get_face_box(face), QEBresabs);
        for (surf_surf_int const* rim = rims; rim; rim = rim->next) {
            QEBinterval const range = rim->cur->param_range();
            VERTEX* const vertex = vertex_at(rim->cur->eval_position(range.low()));
            loops.push_back(detail::make_loop({{new EDGE(vertex, vertex, make_curve(*rim->cur), 0, 9, range), 0}}));
            // The type can be found only for a loop that knows its face, so this comes before
            // set_parts. A rim that comes out as a border is then turned into a hole.
            loops.back()->set_face(face);
            if (get_loop_type(loops.back()) == 1) loops.back()->reverse();
            EXPECT_EQ(get_loop_type(loops.back()), 2);
        }
        delete_surf_surf_ints(rims);
        ASSERT_EQ(int(loops.size()), 1 + each.holes);
        detail::set_parts(face, loops);
        detail::touch(face);
        sg_add_pcurves_to_entity(face);

        // Uses the box from before the drilling and leaves out the samples inside the drill.
        double const area =
            integral({each.sample, std::shared_ptr<surface>(surf.copy_surf()), box.u_range(), box.v_range()}, outside);
        EXPECT_NEAR(area_of(face), area, 2e-3 * area);
        for (int i = 1; i < 12; ++i)
            for (int j = 1; j < 12; ++j) {
                // The shift by 0.003 keeps the points off the exact middle of the ranges.
                QEBposition const point = surf.eval_position(
                    {box.u_range().interpolate(i / 12.0 + 0.003), box.v_range().interpolate(j / 12.0 + 0.003)});
                EXPECT_EQ(point_in_face(point, face), outside(point) ? point_inside : point_outside) << i << " " << j;
            }
        // Through the hole: the cut has several pieces.
        QEBpar_pos const middle = detail::polygons_of(face).back().box().mid();
        sg_split_face_at_parameter(face, 1, middle.u);
        for (FACE* part : faces_of(body)) sg_split_face_at_parameter(part, 0, middle.v);
        expect_sound(body, "divided");
        double sum = 0.0;
        for (FACE* part : faces_of(body))
            if (*part->geometry()->equation() == surf) sum += area_of(part);
        EXPECT_NEAR(sum, area, 2e-3 * area);
    }
}

TEST(Patches, TurnedRoundTheyAreHoles) {
    for (patch const& each : patches()) {
        if (each.from_pole_to_pole) continue; // what that leaves is a slice as well
        FACE* const face = faces_of(make_sheet(*each.surf, {each.u, each.v})).front();
        face->set_sense(1);
        EXPECT_EQ(get_loop_type(face->loop()), 2) << each.name;
    }
}

TEST(Patches, WhatAPatchLeavesOfAClosedSurface) {
    // The same border, run the other way, is a hole in all the rest.
    sphere const ball({0, 0, 0}, 1.0);
    FACE* const face = faces_of(make_sheet(ball, QEBpar_box(QEBinterval(-0.5, 0.5), QEBinterval(0.0, 1.0)))).front();
    double const area = area_of(face);
    reverse_loop(face->loop());
    EXPECT_EQ(get_loop_type(face->loop()), 2);
    // The patch covers 2 * sin(0.5), about 0.96, of the 4 * pi of the unit sphere, so about 11.61
    // has to remain.
    EXPECT_NEAR(area_of(face), 4 * pi - area, 1e-2);
    EXPECT_EQ(point_in_face({0, 0, 1}, face), point_inside);
    EXPECT_EQ(point_in_face(ball.eval_position({0.0, 0.5}), face), point_outside);
    int counts[5] = {};
    EXPECT_TRUE(api_check_face_loops(face, counts).ok());
    QEBpar_box box;
    ASSERT_TRUE(sg_get_face_par_box(face, box));
    // The rest reaches all round, so v covers a full turn although the hole takes up a part of it.
    EXPECT_EQ(box.v_range().length(), 2 * pi);
}

} // namespace
