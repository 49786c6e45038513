/*
 * Makes solids from flat outlines and works out their area and volume from the same outlines by
 * summing, without asking the modeller. make_turned spins an outline about the z axis; make_plate
 * raises it and lets bores in, and both take their turned walls from `turning`. An outline must
 * run with the material on its left, since outward normals, loop directions and the sign of the
 * volume all follow from that. Walls share edges through rims made beforehand, and a null rim
 * stands for a corner on the axis. An elbow and a loft are put together face by face, with
 * measures of their own. real_parts gathers the fixed examples, whose bodies are made only when a
 * caller runs `make`.
 */
#include "tests/support/real_parts.h"

#include <cmath>
#include <numbers>

#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/pcurves.h"
#include "tests/support/sample_bodies.h"
#include "tests/support/shaping.h"

namespace {

constexpr double pi = std::numbers::pi;
QEBunit_vector const up(0, 0, 1);

// One side of an outline, in the plane that `place` spans.
struct side {
    // The shape of the side is held by its first corner: poles if there are some, else the bend,
    // else a straight line. Of `to` only the place counts.
    outline_corner from, to;

    double sweep() const { return 4 * std::atan(from.bend); }
    std::array<double, 2> centre() const { // of the arc: left of the chord's middle for a short turn to the left
        // Half the cotangent of half the sweep, in chord lengths. From (r, 0) to (0, r) with bend
        // 0.414 it is 0.5, which puts the centre at (0, 0). A half turn gives 0, the middle of the
        // chord. A bend of zero would divide by zero, so callers ask only for arcs.
        double const reach = (1 / from.bend - from.bend) / 4;
        return {(from.x + to.x) / 2 - (to.y - from.y) * reach, (from.y + to.y) / 2 + (to.x - from.x) * reach};
    }
    double radius() const { return std::hypot(from.x - centre()[0], from.y - centre()[1]); }
    std::array<double, 2> at(double t) const {
        if (!from.poles.empty()) {
            // The weights of a cubic Bezier curve, the same curve that edge_along builds, so
            // measures and body agree.
            double const s = 1 - t, weights[] = {s * s * s, 3 * s * s * t, 3 * s * t * t, t * t * t};
            auto const& [a, b] = std::pair(from.poles[0], from.poles[1]);
            return {weights[0] * from.x + weights[1] * a[0] + weights[2] * b[0] + weights[3] * to.x,
                    weights[0] * from.y + weights[1] * a[1] + weights[2] * b[1] + weights[3] * to.y};
        }
        if (from.bend == 0) return {from.x + t * (to.x - from.x), from.y + t * (to.y - from.y)};
        auto const [x, y] = centre();
        // Turns the first corner about the centre by a part of the sweep. The sweep has the sign
        // of the bend, so a negative one turns to the right.
        double const c = std::cos(t * sweep()), s = std::sin(t * sweep());
        return {x + c * (from.x - x) - s * (from.y - y), y + s * (from.x - x) + c * (from.y - y)};
    }
};

std::vector<side> sides_of(outline const& shape) {
    std::vector<side> sides;
    // The last corner leads back to the first, so outlines are closed without repeating a corner.
    for (std::size_t i = 0; i < shape.size(); ++i) sides.push_back({shape[i], shape[(i + 1) % shape.size()]});
    return sides;
}

// Calls with the ends of each of many short straight steps round the outline.
template <class Use>
void step_round(outline const& shape, Use const& use) {
    for (side const& each : sides_of(shape)) {
        // A straight side is exact in one step. On curves the chords fall short by very little:
        // for a half turn in 20000 steps the length is off by about one part in 10^9.
        int const steps = each.from.bend == 0 && each.from.poles.empty() ? 1 : 20000;
        for (int i = 0; i < steps; ++i) use(each.at(double(i) / steps), each.at(double(i + 1) / steps));
    }
}

// The curve of a side, once the outline's plane stands in space.
template <class Place>
EDGE* edge_along(side const& each, VERTEX* from, VERTEX* to, Place const& place) {
    if (!each.from.poles.empty()) {
        QEBposition const points[] = {place({each.from.x, each.from.y}), place(each.from.poles[0]),
                                      place(each.from.poles[1]), place({each.to.x, each.to.y})};
        // Four zeros and four ones make the cubic start at the first point and end at the last,
        // with the parameter running from 0 to 1 as in side::at.
        double const knots[] = {0, 0, 0, 0, 1, 1, 1, 1};
        return new EDGE(
            from, to,
            make_curve(
                intcurve(bs3_curve_from_ctrlpts(3, 0, 0, 0, 4, points, nullptr, QEBresabs, 8, knots, QEBresnor), 0.0)),
            0, 9, QEBinterval(0.0, 1.0));
    }
    if (each.from.bend == 0) return line_between(from, to);
    QEBposition const centre = place(each.centre()), start = place({each.from.x, each.from.y});
    // A point just after the start tells which way the arc sets off. The end would not do: for a
    // half turn it lies opposite the start, and the cross product would vanish.
    QEBvector const across = place(each.at(0.01)) - centre;
    ellipse const arc(centre, normalise((start - centre) * across), start - centre, 1.0);
    // The normal already holds the direction, so the range takes the size of the sweep without its
    // sign.
    return new EDGE(from, to, make_curve(arc), 0, 9, QEBinterval(0.0, std::abs(each.sweep())));
}

// Whether a face must look against its surface to show `out` at a point of it.
int sense_to(surface const& equation, QEBposition const& at, QEBvector const& out) {
    return dot(equation.unit_normal(at), out) < 0;
}

// The walls that an outline leaves when it turns about a vertical axis, its material to the left. Walls share their
// rims.
class turning {
public:
    explicit turning(double x = 0, double y = 0) : x_(x), y_(y) {}

    EDGE* rim(outline_corner const& at) { // null on the axis
        // An exact comparison: corners meant to lie on the axis must have x written as 0, since a
        // computed value close to it would give a tiny circle.
        if (at.x == 0) return nullptr;
        return make_circle(foot(at.y), up, QEBvector(at.x, 0, 0));
    }
    FACE* wall(side const& each, EDGE* first, EDGE* second) {
        auto const place = [&](std::array<double, 2> const& p) { return QEBposition(x_ + p[0], y_, p[1]); };
        // Two points close together in the middle of the side give its direction there. The
        // material is on the left, so the right is outward, also on curves.
        auto const [x0, y0] = each.at(0.5);
        auto const [x1, y1] = each.at(0.501);
        QEBvector const out(y1 - y0, 0, x0 - x1); // to the right of the way
        QEBposition const middle = place({x0, y0});

        // A level side sweeps a flat ring, or a disc where one end is on the axis and its rim is
        // null. The two rims run in opposite directions, as an outer and an inner boundary must.
        if (each.from.poles.empty() && each.from.bend == 0 && each.from.y == each.to.y) {
            std::vector<std::vector<detail::loop_side>> rings;
            if (first) rings.push_back({{first, 0}});
            if (second) rings.push_back({{second, 1}});
            return make_face(plane(foot(each.from.y), normalise(out)), rings);
        }
        // On the axis the wall ends in a point, which needs a vertex of its own. Otherwise the
        // seam starts at the vertex of the rim, which lies in the plane that `place` spans.
        VERTEX* const from = first ? first->start() : vertex_at(place({0, each.from.y}));
        VERTEX* const to = second ? second->start() : vertex_at(place({0, each.to.y}));
        EDGE* const seam = edge_along(each, from, to, place);
        // A single loop: along the first rim, up the seam, back along the second rim and down the
        // same seam. A null rim drops out, which leaves a cone or a ball closed at a point.
        std::vector<detail::loop_side> ring;
        if (first) ring.push_back({first, 0});
        ring.push_back({seam, 0});
        if (second) ring.push_back({second, 1});
        ring.push_back({seam, 1});
        auto const face = [&](surface const& equation) {
            return make_face(equation, {ring}, sense_to(equation, middle, out));
        };
        if (!each.from.poles.empty()) {
            FACE* const made = face(spline(new rot_spl_sur(*seam->geometry()->equation(), foot(0), up)));
            sg_add_pcurves_to_entity(made);
            return made;
        }
        if (each.from.bend == 0) {
            double const rise = each.to.y - each.from.y, slant = std::hypot(rise, each.to.x - each.from.x);
            // The wider end is the base, because its radius is above zero even where the other end
            // is a tip. This must stay a reference: the next line compares addresses to learn
            // which end it is.
            outline_corner const& base = each.from.x > each.to.x ? each.from : each.to;
            bool const narrows_upwards = (&base == &each.from) == (rise > 0);
            // The sine is negative where the cone narrows upwards. From (10, 58) to (15, 63) it
            // widens, and sine and cosine are both about 0.707. Equal radii give a sine of zero, a
            // cylinder.
            double const sine = std::abs(each.to.x - each.from.x) / slant * (narrows_upwards ? -1 : 1);
            return face(cone(ellipse(foot(base.y), up, QEBvector(base.x, 0, 0), 1.0), sine, std::abs(rise) / slant));
        }
        // The distance of the arc's centre from the axis is the torus's large radius. On the axis
        // it is a ball instead; the tolerance is there because the centre is computed.
        auto const [radius, height] = each.centre();
        if (std::abs(radius) < 1e-9) return face(sphere(foot(height), each.radius()));
        return face(torus(foot(height), up, radius, each.radius()));
    }

private:
    QEBposition foot(double height) const { return {x_, y_, height}; }
    double x_, y_;
};

// What a bore leaves of its own in a plate so high, from the top down.
outline wall_of(bore const& each, double height) {
    outline wall;
    // A radius of 4, sink 2, depth 5 and tip 4 in a plate 20 high give (6, 20), (4, 18), (4, 15),
    // (0, 11). Depth counts from the top of the plate and includes the sink. The last corner lies
    // on the axis only for a blind hole, and make_plate and plate_measures tell the two kinds
    // apart by that.
    if (each.sink > 0) wall.push_back({each.radius + each.sink, height});
    wall.push_back({each.radius, height - each.sink});
    if (each.depth > 0)
        wall.insert(wall.end(), {{each.radius, height - each.depth, each.bend}, {0, height - each.depth - each.tip}});
    else
        wall.push_back({each.radius, 0});
    return wall;
}

// One solid with another one cut out of its inside.
BODY* hollowed(BODY* body, BODY* hollow) {
    // Reversed, the faces of the hollow look into the cavity, away from the material. The shell
    // has to be detached before its old body is given up, and then stands beside the outer shell
    // in the one lump. The hollow must lie wholly inside, as nothing is intersected here.
    api_reverse_body(hollow);
    SHELL* const inner = hollow->lump()->shell();
    detail::detach(inner);
    hollow->lose();
    detail::set_parts(body->lump(), {body->lump()->shell(), inner});
    return body;
}

double constexpr bend_radius = 40, pipe_radius = 10, wall_thickness = 2;

BODY* make_elbow() { // a quarter turn of a pipe about the z axis
    // The circle starts at its outermost point, bend_radius + radius from the z axis, which is
    // where the seam along the outside of the bend begins and ends.
    auto const ring = [](double radius, double angle) {
        QEBvector const out(std::cos(angle), std::sin(angle), 0);
        return make_circle(QEBposition() + out * bend_radius, normalise(up * out), out * radius);
    };
    std::vector<FACE*> faces;
    EDGE* rims[2][2];
    for (int inside : {0, 1}) {
        double const radius = pipe_radius - inside * wall_thickness;
        EDGE *const first = rims[inside][0] = ring(radius, 0), *const second = rims[inside][1] = ring(radius, pi / 2);
        EDGE* const seam = new EDGE(first->start(), second->start(),
                                    make_curve(ellipse({0, 0, 0}, up, QEBvector(bend_radius + radius, 0, 0), 1.0)), 0,
                                    9, QEBinterval(0.0, pi / 2));
        torus const tube({0, 0, 0}, up, bend_radius, radius);
        // The inner tube bounds the material from within, so its face is reversed and its loop
        // runs the other way round.
        faces.push_back(inside ? make_face(tube, {{{first, 1}, {seam, 0}, {second, 0}, {seam, 1}}}, 1)
                               : make_face(tube, {{{seam, 0}, {second, 1}, {seam, 1}, {first, 0}}}));
    }
    // The ends are flat rings. The circles' normals follow the bend, along +y at the start where
    // the face looks to -y, so there the outer rim is taken backwards; at the other end it is
    // taken forwards.
    faces.push_back(
        make_face(plane({bend_radius, 0, 0}, QEBunit_vector(0, -1, 0)), {{{rims[0][0], 1}}, {{rims[1][0], 0}}}));
    faces.push_back(
        make_face(plane({0, bend_radius, 0}, QEBunit_vector(-1, 0, 0)), {{{rims[0][1], 0}}, {{rims[1][1], 1}}}));
    settle_ends({rims[0][0], rims[0][1], rims[1][0], rims[1][1]});
    return make_body(faces);
}

double constexpr loft_foot = 30, loft_top = 20, loft_height = 50, loft_twist = 0.5;

// Corner i of the loft's foot or top.
QEBposition loft_corner(int i, bool top) {
    // The corners of a square lie at its side divided by the root of two from the middle: 30 gives
    // about 21.2. The top is turned further by loft_twist, in radians.
    double const angle = pi / 2 * i + (top ? loft_twist : 0), reach = (top ? loft_top : loft_foot) / std::sqrt(2.0);
    return {reach * std::cos(angle), reach * std::sin(angle), top ? loft_height : 0};
}

BODY* make_loft() { // a square below, a smaller, twisted one above, straight rulings between them
    VERTEX* corners[2][4];
    EDGE *rings[2][4], *posts[4];
    for (int i = 0; i < 4; ++i)
        for (int top : {0, 1}) corners[top][i] = vertex_at(loft_corner(i, top));
    std::vector<detail::loop_side> foot, lid;
    for (int i = 0; i < 4; ++i) {
        posts[i] = line_between(corners[0][i], corners[1][i]);
        for (int top : {0, 1}) rings[top][i] = line_between(corners[top][i], corners[top][(i + 1) % 4]);
        // Seen from below the foot runs the other way, so its edges are taken backwards and in
        // reverse order.
        foot.insert(foot.begin(), {rings[0][i], 1});
        lid.push_back({rings[1][i], 0});
    }
    std::vector<FACE*> faces{make_face(plane({0, 0, 0}, -up), {foot}),
                             make_face(plane({0, 0, loft_height}, up), {lid})};
    for (int i = 0; i < 4; ++i) {
        int const next = (i + 1) % 4;
        // Degree one in both directions with the four corners as poles: a twisted patch whose
        // borders are the straight lines already made as edges, so neighbouring faces meet without
        // a gap.
        QEBposition const net[] = {loft_corner(i, false), loft_corner(i, true), loft_corner(next, false),
                                   loft_corner(next, true)};
        double const knots[] = {0, 0, 1, 1};
        int u_pole = 0, v_pole = 0;
        spline const skin(bs3_surface_from_ctrlpts(1, 0, 0, u_pole, 2, 1, 0, 0, v_pole, 2, net, nullptr, QEBresabs, 4,
                                                   knots, 4, knots, QEBresnor));
        faces.push_back(make_face(skin, {{{rings[0][i], 0}, {posts[next], 0}, {rings[1][i], 1}, {posts[i], 1}}}));
        sg_add_pcurves_to_entity(faces.back());
    }
    settle_ends({posts[0], posts[1], posts[2], posts[3], rings[0][0], rings[0][2], rings[1][0], rings[1][2]});
    return make_body(faces);
}

measures loft_measures() {
    auto const square = [](double side) { return side * side; };
    // The section at height t is the square of the mixed corners.
    auto const section = [&](double t) {
        return square((1 - t) * loft_foot) + 2 * t * (1 - t) * loft_foot * loft_top * std::cos(loft_twist) +
               square(t * loft_top);
    };
    // The section is a quadratic in t, for which Simpson's rule is exact. The sections 900, about
    // 588.3 and 400 give a volume of about 30442.
    double const volume = loft_height / 6 * (section(0) + 4 * section(0.5) + section(1));
    int constexpr steps = 1000;
    double skin = 0;
    for (int i = 0; i < steps; ++i) // along the foot the area is an integral of square roots, smooth in both directions
        for (int j = 0; j < steps; ++j) {
            double const u = (i + 0.5) / steps, v = (j + 0.5) / steps;
            QEBvector const low = loft_corner(1, false) - loft_corner(0, false),
                            high = loft_corner(1, true) - loft_corner(0, true),
                            start = loft_corner(0, true) - loft_corner(0, false);
            // The length of the cross product of the patch's two derivatives, taken at the middle
            // of each small cell. One wall is enough, as the four are the same but for a quarter
            // turn.
            skin += ((low * (1 - v) + high * v) * (start + (high - low) * u)).len();
        }
    return {section(0) + section(1) + 4 * skin / (steps * steps), volume};
}

// The negative bend hollows the inner corner: it turns to the right about (14, 14) with radius 6,
// so the sense of that wall comes out reversed.
outline const bracket{{0, 0}, {60, 0}, {60, 8}, {14, 8, -0.4142135623730951}, {8, 14}, {8, 50}, {0, 50}};
outline const disc{{-50, 0, 1}, {50, 0, 1}};
std::vector<bore> const bolt_circle = [] {
    std::vector<bore> bores{{0, 0, 20}};
    // The holes cover 33.5 to 42.5 from the middle, clear of the central hole at 20 and of the
    // edge at 50.
    for (int i = 0; i < 6; ++i) bores.push_back({38 * std::cos(i * pi / 3), 38 * std::sin(i * pi / 3), 4.5});
    return bores;
}();
outline const shaft{{0, 0},   {9, 0},   {10, 1},  {10, 30}, {8.5, 30}, {8.5, 33},
                    {10, 33}, {10, 58}, {15, 63}, {15, 99}, {14, 100}, {0, 100}};
outline const cup{{0, 0}, {20, 0, 0, {{{35, 20}, {15, 40}}}}, {30, 70}, {27, 70}, {12, 5}, {0, 5}};
// The arc turns about (6, 24) with radius 4. Its centre is off the axis, so the rounded shoulder
// is part of a torus and not of a ball.
outline const ball_joint{{0, 0}, {6, 0}, {6, 20, 0.4142135623730951}, {10, 24}, {10, 30}, {0, 30}};
outline const plate{{0, 0}, {80, 0}, {80, 50}, {0, 50}};
std::vector<bore> const sunk_holes{{15, 15, 3, 3}, {65, 15, 3, 3}, {40, 35, 6}};

// The outline is a template argument, so turned<shaft> is a function without parameters, as
// real_part needs.
template <outline const& shape>
BODY* turned() {
    return make_turned(shape);
}

} // namespace

BODY* make_turned(outline const& shape) {
    turning about;
    std::vector<EDGE*> rims, real;
    for (outline_corner const& corner : shape) {
        // One entry for each corner, null on the axis, so that rims[i] and rims[i + 1] bound side
        // i and neighbouring walls get the same edge. `real` leaves the nulls out for settle_ends.
        rims.push_back(about.rim(corner));
        if (rims.back()) real.push_back(rims.back());
    }
    std::vector<FACE*> faces;
    std::vector<side> const sides = sides_of(shape);
    // A straight side between two corners on the axis sweeps no surface. A curved one does: the
    // half circle of a whole ball has both ends there.
    for (std::size_t i = 0; i < sides.size(); ++i)
        if (rims[i] || rims[(i + 1) % sides.size()] || sides[i].from.bend != 0 ||
            !sides[i].from.poles.empty()) // else it runs along the axis
            faces.push_back(about.wall(sides[i], rims[i], rims[(i + 1) % sides.size()]));
    settle_ends(real);
    return make_body(faces);
}

BODY* make_plate(outline const& shape, double height, std::vector<bore> const& bores) {
    std::vector<side> const sides = sides_of(shape);
    std::size_t const n = sides.size();
    std::vector<VERTEX*> corners[2];
    std::vector<EDGE*> rings[2], posts;
    auto const level = [](double z) {
        // Returned by value with z copied in, so that edge_along can lift the same flat side to
        // the foot or to the lid.
        return [z](std::array<double, 2> const& p) { return QEBposition(p[0], p[1], z); };
    };
    for (int top : {0, 1}) {
        for (side const& each : sides) corners[top].push_back(vertex_at({each.from.x, each.from.y, top * height}));
        for (std::size_t i = 0; i < n; ++i)
            rings[top].push_back(edge_along(sides[i], corners[top][i], corners[top][(i + 1) % n], level(top * height)));
    }
    for (std::size_t i = 0; i < n; ++i) posts.push_back(line_between(corners[0][i], corners[1][i]));

    std::vector<FACE*> faces;
    // The first loop of each is the outer border. The bores add theirs further down, so these two
    // faces can be made only after them.
    std::vector<std::vector<detail::loop_side>> foot(1), lid(1);
    for (std::size_t i = 0; i < n; ++i) {
        foot[0].insert(foot[0].begin(), {rings[0][i], 1});
        lid[0].push_back({rings[1][i], 0});
        auto const [x0, y0] = sides[i].at(0.5);
        auto const [x1, y1] = sides[i].at(0.501);
        QEBvector const out(y1 - y0, x0 - x1, 0);
        std::vector<detail::loop_side> const ring{
            {rings[0][i], 0}, {posts[(i + 1) % n], 0}, {rings[1][i], 1}, {posts[i], 1}};
        if (!sides[i].from.poles.empty()) {
            // The wall is the sum of the foot's curve and the upright post, so its second
            // parameter runs over the height.
            spline const skin(new sum_spl_sur(*rings[0][i]->geometry()->equation(), *posts[i]->geometry()->equation(),
                                              QEBinterval(0.0, 1.0), QEBinterval(0.0, height)));
            faces.push_back(make_face(skin, {ring}, sense_to(skin, {x0, y0, 0}, out)));
            sg_add_pcurves_to_entity(faces.back());
            continue;
        }
        if (sides[i].from.bend == 0) {
            faces.push_back(make_face(plane({x0, y0, 0}, normalise(out)), {ring}));
            continue;
        }
        auto const [x, y] = sides[i].centre();
        cone const round(ellipse({x, y, 0}, up, QEBvector(sides[i].from.x - x, sides[i].from.y - y, 0), 1.0), 0.0, 1.0);
        // The cylinder's own normal points away from its axis. Along an arc that bends to the
        // right the outside is towards the axis, and sense_to then reverses the face.
        faces.push_back(make_face(round, {ring}, sense_to(round, {x0, y0, 0}, out)));
    }
    std::vector<EDGE*> rims;
    for (bore const& each : bores) {
        turning about(each.x, each.y);
        outline const wall = wall_of(each, height);
        std::vector<EDGE*> own;
        for (outline_corner const& corner : wall) own.push_back(about.rim(corner));
        // No closing side here, unlike in make_turned: the wall of a bore is open at the top and,
        // if it goes through, at the foot.
        for (std::size_t i = 0; i + 1 < wall.size(); ++i)
            faces.push_back(about.wall({wall[i], wall[i + 1]}, own[i], own[i + 1]));
        // The wall uses its top rim forwards, so the lid takes it backwards; at the foot it is the
        // other way about. A blind hole ends in a null rim, which must go before the rims reach
        // settle_ends.
        lid.push_back({{own.front(), 1}});
        if (own.back())
            foot.push_back({{own.back(), 0}});
        else
            own.pop_back();
        rims.insert(rims.end(), own.begin(), own.end());
    }
    faces.push_back(make_face(plane({0, 0, 0}, -up), foot));
    faces.push_back(make_face(plane({0, 0, height}, up), lid));
    settle_ends(posts);
    settle_ends(rims);
    return make_body(faces);
}

measures plate_measures(outline const& shape, double height, std::vector<bore> const& bores) {
    double face = 0, round = 0;
    step_round(shape, [&](auto const& a, auto const& b) {
        // Twice the area of the triangle with the origin, halved and signed. Summed round a
        // counter-clockwise outline this is the area enclosed, wherever the origin lies.
        face += (a[0] * b[1] - a[1] * b[0]) / 2;
        round += std::hypot(b[0] - a[0], b[1] - a[1]);
    });
    measures sum{2 * face + round * height, face * height};
    for (bore const& each : bores) {
        outline plug = wall_of(each, height);
        double open = pi * plug.front().x * plug.front().x; // the discs where it leaves the plate
        if (plug.back().x > 0) {
            open += pi * plug.back().x * plug.back().x;
            // Closes the plug along its end and up the axis. A blind hole already ends on the axis
            // and needs only the way up.
            plug.push_back({0, 0});
        }
        plug.push_back({0, height});
        auto const [area, volume] = turned_measures(plug); // which goes round clockwise
        // The plug's area includes its end discs, which are no surface of the part, and the
        // plate's faces lose the same discs, hence twice. A hole of radius 4 through 20 adds 192 *
        // pi - 64 * pi = 128 * pi. Its volume is already negative, because the outline goes round
        // clockwise, so it is added.
        sum.area += area - 2 * open;
        sum.volume += volume;
    }
    return sum;
}

measures turned_measures(outline const& shape) {
    measures sum{0, 0};
    step_round(shape, [&](auto const& a, auto const& b) { // a frustum each
        sum.area += pi * (a[0] + b[0]) * std::hypot(b[0] - a[0], b[1] - a[1]);
        // Signed by the rise: outer walls going up add, inner walls going down take away. Level
        // steps add area only, and steps on the axis add nothing.
        sum.volume += pi / 3 * (a[0] * a[0] + a[0] * b[0] + b[0] * b[0]) * (b[1] - a[1]);
    });
    return sum;
}

std::vector<real_part> const& real_parts() {
    // Made once, on the first call. The measures are summed then, while the bodies wait for
    // `make`, which builds a new one at each call.
    static std::vector<real_part> const parts = [] {
        std::vector<real_part> made;
        auto const add = [&](char const* name, BODY* (*make)(), measures const& by_formula) {
            made.push_back({name, make, by_formula.area, by_formula.volume});
        };
        add(
            "bracket with a rounded inner edge", [] { return make_plate(bracket, 30); }, plate_measures(bracket, 30));
        add(
            "flange with a bolt circle", [] { return make_plate(disc, 12, bolt_circle); },
            plate_measures(disc, 12, bolt_circle));
        add("shaft with chamfers and a groove", turned<shaft>, turned_measures(shaft));
        add("cup with a free-form profile", turned<cup>, turned_measures(cup));
        add("pin with a rounded shoulder", turned<ball_joint>, turned_measures(ball_joint));
        double const inner = pipe_radius - wall_thickness, ring = pi * (pipe_radius * pipe_radius - inner * inner);
        // A quarter of a torus has the area pi * pi * bend_radius * radius, taken here for both
        // tubes, plus the two ring-shaped ends. The volume is the ring times the way of its
        // middle, a quarter of a circle of radius 40.
        add("pipe elbow", make_elbow,
            {pi * pi * bend_radius * (pipe_radius + inner) + 2 * ring, pi / 2 * bend_radius * ring});
        add("twisted loft", make_loft, loft_measures());
        add(
            "countersunk plate", [] { return make_plate(plate, 10, sunk_holes); },
            plate_measures(plate, 10, sunk_holes));
        add("hollow box",
            [] {
                // The walls are 3 thick, which leaves a cavity of 54 by 34 by 24. Its area, 7896,
                // adds to the outside, and its volume, 44064, is taken off.
                return hollowed(make_block({0, 0, 0}, {60, 40, 30}), make_block({3, 3, 3}, {57, 37, 27}));
            },
            {10800.0 + 7896.0, 72000.0 - 44064.0});
        add("two lumps",
            [] {
                // The block's corners lie about 7.1 from the axis, inside the hole of radius 20,
                // so the lumps never touch and their measures simply add up: 1000 and 2000 for the
                // block.
                BODY *const body = make_plate(disc, 5, {{0, 0, 20}}), *const other =
                                                                          make_block({-5, -5, 0}, {5, 5, 20});
                LUMP* const second = other->lump();
                // The lump must leave its body before that body is given up, and only then can it
                // join the other one.
                detail::detach(second);
                other->lose();
                detail::append(body, second);
                return body;
            },
            {plate_measures(disc, 5, {{0, 0, 20}}).area + 1000, plate_measures(disc, 5, {{0, 0, 20}}).volume + 2000});
        return made;
    }();
    return parts;
}
