/*
 * Puts boundary models together by hand, from points up to a body. Vertices come first, then edges
 * on their curves, then loops as lists of an edge and a flag for running against it, then faces on
 * surfaces, and last a shell that make_body turns into a body. Neighbouring faces join because
 * their loops name the same EDGE object, so each shared edge must be made once and passed on.
 * Where several edges meet at a vertex, settle_ends follows once the loops stand.
 */
#include "tests/support/sample_bodies.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numbers>
#include <unordered_map>
#include <unordered_set>

#include "platform/kernel/entities/model_file.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/runtime/errors.h"
#include "tests/support/shaping.h"

namespace {

constexpr double pi = std::numbers::pi;

// Adds up the cross products of the triangles that fan out from the first corner, so a corner on a
// straight stretch does no harm and a concave outline still comes out right. The bottom {0, 2, 3,
// 1} of the unit cube gives (0, 0, -1) twice, hence a normal that points down and out. The corners
// must enclose some area, or there is no direction to normalise.
QEBunit_vector normal_of(std::vector<QEBposition> const& points, std::vector<int> const& face) {
    QEBvector sum;
    QEBposition const& root = points[face[0]];
    for (std::size_t i = 1; i + 1 < face.size(); ++i) sum += (points[face[i]] - root) * (points[face[i + 1]] - root);
    return normalise(sum);
}

// Takes the part of the x axis that is square to the given one: for (0, 0, 5) the products are (0,
// 5, 0) and then (25, 0, 0), which gives (1, 0, 0). An axis close to x would leave almost nothing
// of it, so from 0.9 of the length on the y axis helps out.
QEBunit_vector across(QEBvector const& axis) {
    return normalise(std::fabs(axis.x) < 0.9 * axis.len() ? axis * QEBvector(1, 0, 0) * axis
                                                          : axis * QEBvector(0, 1, 0));
}

} // namespace

// A closed edge starts and ends at one vertex, which lies at parameter 0. The direction of
// `radius` thus decides where a seam can meet the circle, and its length is the radius.
EDGE* make_circle(QEBposition const& centre, QEBunit_vector const& normal, QEBvector const& radius) {
    VERTEX* const vertex = vertex_at(centre + radius);
    return new EDGE(vertex, vertex, make_curve(ellipse(centre, normal, radius, 1.0)), 0, 9, QEBinterval(0.0, 2 * pi));
}

// A `sense` other than 0 turns the face against the normal of its surface. The loops keep the
// order of the list, which make_squares needs to find its holes again.
FACE* make_face(surface const& equation, std::vector<std::vector<detail::loop_side>> const& loops, int sense) {
    FACE* const face = new FACE(nullptr, nullptr, make_surface(equation), sense);
    std::vector<LOOP*> made;
    for (auto const& sides : loops) made.push_back(detail::make_loop(sides));
    detail::set_parts(face, made);
    return face;
}

// Each square is laid out in the parameters of the surface, and its sides follow the parameter
// lines there. All of them are first made counter-clockwise, holes too.
FACE* make_squares(surface const& ground, std::vector<uv_square> const& squares) {
    std::vector<std::vector<detail::loop_side>> loops;
    std::vector<EDGE*> edges;
    for (auto const& [u, v, size, is_hole] : squares) {
        QEBpar_pos const corners[] = {{u, v}, {u + size, v}, {u + size, v + size}, {u, v + size}};
        std::vector<VERTEX*> vertices;
        for (QEBpar_pos const& corner : corners) vertices.push_back(vertex_at(ground.eval_position(corner)));
        loops.emplace_back();
        for (int i = 0; i < 4; ++i) {
            // Sides 0 and 2 keep v and run along u, sides 1 and 3 keep u and run along v.
            std::unique_ptr<curve> const line(i % 2 ? ground.v_param_line(corners[i].u)
                                                    : ground.u_param_line(corners[i].v));
            // Parameter lines run towards greater values. Sides 2 and 3 go back towards the first
            // corner, so their edges are reversed against their curves.
            edges.push_back(new EDGE(vertices[i], vertices[(i + 1) % 4], make_curve(*line), i >= 2));
            loops.back().push_back({edges.back(), 0});
        }
    }
    // On a left-handed surface the normal is opposite to what the parameters suggest. Reversing
    // the face as well keeps a counter-clockwise square around its inside.
    FACE* const face = make_face(ground, loops, ground.left_handed());
    settle_ends(edges);
    std::vector<LOOP*> const made = detail::chain(face->loop());
    for (std::size_t i = 0; i < squares.size(); ++i)
        if (squares[i].is_hole) reverse_loop(made[i]);
    return face;
}

BODY* make_body(std::vector<FACE*> const& faces) {
    SHELL* const shell = new SHELL;
    for (FACE* face : faces) detail::attach_face(shell, face);
    return detail::body_of(shell);
}

// A constructor enters each edge at its vertices.
void settle_ends(std::vector<EDGE*> const& edges) {
    // A vertex ends several edges and a circle names its vertex twice, but each is settled once:
    // the 12 edges of a cube have 24 ends and 8 vertices.
    std::unordered_set<VERTEX*> settled;
    for (EDGE* edge : edges)
        for (VERTEX* vertex : {edge->start(), edge->end()})
            if (settled.insert(vertex).second) detail::settle(vertex);
}

VERTEX* vertex_at(QEBposition const& point) { return new VERTEX(new APOINT(point)); }

// The direction has length 1, so the parameter is the distance from `from` and the range ends at
// the distance between the points. These must differ, or the line has no direction.
EDGE* line_between(VERTEX* from, VERTEX* to) {
    QEBvector const way = to->geometry()->coords() - from->geometry()->coords();
    straight const equation(from->geometry()->coords(), normalise(way));
    return new EDGE(from, to, make_curve(equation), 0, 9, QEBinterval(0.0, way.len()));
}

FACE* first_face(BODY* body) { return body->lump()->shell()->face(); }

// Takes the face out of a fresh patch by cutting the links both ways.
FACE* loose_face() {
    FACE* const face = first_face(make_patch());
    // The shell is reached through the face, so its own link has to go first.
    face->shell()->set_face(nullptr);
    face->set_shell(nullptr);
    return face;
}

ENTITY_LIST list_of(std::initializer_list<ENTITY*> entities) {
    ENTITY_LIST list;
    for (ENTITY* entity : entities) list.add(entity);
    return list;
}

std::vector<ENTITY*> entries_of(ENTITY_LIST const& list) {
    std::vector<ENTITY*> entries;
    for (ENTITY* entity : list) entries.push_back(entity);
    return entries;
}

std::string text_of(ENTITY* entity) { return model_text(list_of({entity})); }

// The corners of a face must lie in one plane, since its surface is a plane through the first of
// them. Indices into `points` are what makes faces neighbours; equal coordinates under two indices
// stay apart.
BODY* make_polyhedron(std::vector<QEBposition> const& points, std::vector<std::vector<int>> const& faces) {
    std::vector<VERTEX*> vertices;
    for (QEBposition const& point : points) vertices.push_back(vertex_at(point));

    std::vector<EDGE*> edges;
    std::unordered_map<std::uint64_t, EDGE*> between;
    auto const side = [&](int from, int to) -> detail::loop_side {
        auto const [low, high] = std::minmax(from, to);
        // The smaller index goes into the upper half of the key, so both directions find the same
        // edge. The face that asks first sets its direction: the bottom of a block makes 1 to 0,
        // and the side {0, 1, 5, 4} later gets that edge with the flag set.
        EDGE*& edge = between[static_cast<std::uint64_t>(low) << 32 | static_cast<std::uint64_t>(high)];
        if (!edge) edges.push_back(edge = line_between(vertices[from], vertices[to]));
        return {edge, edge->start() != vertices[from]};
    };
    std::vector<FACE*> made;
    for (std::vector<int> const& face : faces) {
        std::vector<detail::loop_side> sides;
        for (std::size_t i = 0; i < face.size(); ++i) sides.push_back(side(face[i], face[(i + 1) % face.size()]));
        made.push_back(make_face(plane(points[face[0]], normal_of(points, face)), {sides}));
    }
    settle_ends(edges);
    // A border edge has no partner, and two uses are each other's partners. Only a longer ring, as
    // where two blocks touch, has an order around the edge to sort out.
    for (EDGE* edge : edges)
        if (edge->coedge()->partner() && edge->coedge()->partner()->partner() != edge->coedge()) sort_coedges(edge);
    return make_body(made);
}

// x changes fastest, then y, then z, so a corner has the index x + 2y + 4z with 1 for the high
// side: 5 is high x, low y, high z. The face table relies on this, and on `low` being below `high`
// in each coordinate.
BODY* make_block(QEBposition const& low, QEBposition const& high) {
    std::vector<QEBposition> points;
    for (double z : {low.z, high.z})
        for (double y : {low.y, high.y})
            for (double x : {low.x, high.x}) points.emplace_back(x, y, z);
    return make_polyhedron(points,
                           {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4}, {1, 3, 7, 5}, {3, 2, 6, 7}, {2, 0, 4, 6}});
}

BODY* make_cube() { return make_block({0, 0, 0}, {1, 1, 1}); }

// The radius must leave the hole inside the outline, as nothing here checks it. Both rims are used
// twice in opposite directions, once by the wall and once by the bottom or top.
BODY* make_drilled_block(QEBposition const& low, QEBposition const& high, double radius) {
    BODY* const body = make_block(low, high);
    FACE* const bottom = first_face(body);
    FACE* const top = bottom->next();

    QEBposition const centre((low.x + high.x) / 2, (low.y + high.y) / 2, low.z);
    QEBunit_vector const up(0, 0, 1);
    QEBvector const out(radius, 0, 0);
    EDGE* const low_rim = make_circle(centre, up, out);
    EDGE* const high_rim = make_circle({centre.x, centre.y, high.z}, up, out);
    EDGE* const seam = line_between(low_rim->start(), high_rim->start());
    // The normal of a cylinder points away from its axis; the wall of a hole faces the axis.
    FACE* const wall = make_face(cone(ellipse(centre, up, out, 1.0), 0.0, 1.0),
                                 {{{seam, 0}, {high_rim, 0}, {seam, 1}, {low_rim, 1}}}, 1);
    detail::attach_face(body->lump()->shell(), wall);
    for (auto const& [face, side] : {std::pair(bottom, detail::loop_side{low_rim, 0}), {top, {high_rim, 1}}}) {
        // Seen from outside, a hole runs clockwise. The low rim does so from below as it is, the
        // high rim from above only when reversed. The faces of a block have one loop, so linking
        // the hole behind it drops nothing.
        LOOP* const hole = detail::make_loop({side});
        hole->set_face(face);
        face->loop()->set_next(hole);
    }
    // The seam ends at the vertices of the rims, so these two edges cover it.
    settle_ends({low_rim, high_rim});
    return body;
}

BODY* make_touching_blocks() {
    // The cubes [0, 1]^3 and [1, 2] x [1, 2] x [0, 1] share the edge between the points 3 and 7.
    return make_polyhedron({{0, 0, 0},
                            {1, 0, 0},
                            {0, 1, 0},
                            {1, 1, 0},
                            {0, 0, 1},
                            {1, 0, 1},
                            {0, 1, 1},
                            {1, 1, 1},
                            {2, 1, 0},
                            {1, 2, 0},
                            {2, 2, 0},
                            {2, 1, 1},
                            {1, 2, 1},
                            {2, 2, 1}},
                           {{0, 2, 3, 1},
                            {4, 5, 7, 6},
                            {0, 1, 5, 4},
                            {1, 3, 7, 5},
                            {3, 2, 6, 7},
                            {2, 0, 4, 6},
                            {3, 9, 10, 8},
                            {7, 11, 13, 12},
                            {3, 8, 11, 7},
                            {8, 10, 13, 11},
                            {10, 9, 12, 13},
                            {9, 3, 7, 12}});
}

// The sheet is as nearly square as whole columns allow, and its last row may be part filled: 12
// faces make 3 columns and 4 rows, 10 make the same with one face in the last.
BODY* make_grid(int faces) {
    int const columns = std::max(1, static_cast<int>(std::sqrt(faces)));
    int const rows = (faces + columns - 1) / columns;
    std::vector<QEBposition> points;
    // The height depends on the column alone, so the four corners of each face stay in one plane.
    for (int row = 0; row <= rows; ++row)
        for (int column = 0; column <= columns; ++column) points.emplace_back(column, row, column % 2 ? 0.5 : 0.0);
    std::vector<std::vector<int>> squares;
    for (int i = 0; i < faces; ++i) {
        // A row has one point more than it has faces. With 3 columns, face 4 starts at point 5 and
        // gets {5, 6, 10, 9}.
        int const corner = i / columns * (columns + 1) + i % columns;
        squares.push_back({corner, corner + 1, corner + columns + 2, corner + columns + 1});
    }
    BODY* const body = make_polyhedron(points, squares);
    for (FACE* face : detail::chain(first_face(body))) face->set_sides(1);
    return body;
}

// The mantle is the first face given to the body, so first_face yields it and not a disc. The base
// radius must be above 0; only the top may shrink to a point.
BODY* make_frustum(QEBposition const& base, QEBvector const& axis, double base_radius, double top_radius) {
    QEBunit_vector const up = normalise(axis), out = across(axis);
    // The cone takes the sine and cosine of its half angle, the sine negative where it narrows. An
    // axis of length 5 with radii 2 and 1 gives a slant of about 5.099, a sine of -0.196 and a
    // cosine of 0.981.
    double const slant = std::hypot(axis.len(), top_radius - base_radius);
    cone const side(ellipse(base, up, out * base_radius, 1.0), (top_radius - base_radius) / slant, axis.len() / slant);

    EDGE* const low_rim = make_circle(base, up, out * base_radius);
    FACE* const bottom = make_face(plane(base, -up), {{{low_rim, 1}}});
    if (top_radius == 0.0) {
        EDGE* const seam = line_between(low_rim->start(), vertex_at(base + axis));
        FACE* const mantle = make_face(side, {{{low_rim, 0}, {seam, 0}, {seam, 1}}});
        // Only the vertex on the rim ends two edges; the apex has the seam alone.
        settle_ends({low_rim});
        return make_body({mantle, bottom});
    }
    EDGE* const high_rim = make_circle(base + axis, up, out * top_radius);
    EDGE* const seam = line_between(low_rim->start(), high_rim->start());
    FACE* const mantle = make_face(side, {{{low_rim, 0}, {seam, 0}, {high_rim, 1}, {seam, 1}}});
    FACE* const top = make_face(plane(base + axis, up), {{{high_rim, 0}}});
    settle_ends({low_rim, high_rim});
    return make_body({mantle, bottom, top});
}

BODY* make_sphere(QEBposition const& centre, double radius) {
    // The seam runs from the south pole to the north pole, where the longitude of the surface starts and ends.
    ellipse const meridian(centre, QEBunit_vector(0, 1, 0), QEBvector(0, 0, -radius), 1.0);
    // The half circle leaves the south pole at 0, passes the side of low x at pi / 2 and reaches
    // the north pole at pi. Each pole ends this one edge, so nothing is left to settle.
    EDGE* const seam = new EDGE(vertex_at(meridian.eval_position(0)), vertex_at(meridian.eval_position(pi)),
                                make_curve(meridian), 0, 9, QEBinterval(0.0, pi));
    return make_body({make_face(sphere(centre, radius), {{{seam, 0}, {seam, 1}}})});
}

BODY* make_torus(QEBposition const& centre, QEBunit_vector const& axis, double major, double minor) {
    return make_body({make_face_spline(torus(centre, axis, major, minor))});
}

BODY* make_sheet(surface const& equation, QEBpar_box const& box) {
    FACE* const face = make_face_spline(equation, NULL_REF, NULL_REF, NULL_REF, NULL_REF, box);
    face->set_sides(1);
    return make_body({face});
}

// Lines that name the same index meet in one vertex, which is how a wire branches.
BODY* make_wire(std::vector<QEBposition> const& points, std::vector<std::pair<int, int>> const& lines) {
    std::vector<VERTEX*> vertices;
    for (QEBposition const& point : points) vertices.push_back(vertex_at(point));
    std::vector<EDGE*> edges;
    for (auto const& [from, to] : lines) edges.push_back(line_between(vertices[from], vertices[to]));
    BODY* body = nullptr;
    check_outcome(api_make_ewire(static_cast<int>(edges.size()), edges.data(), body));
    return body;
}

BODY* make_point(QEBposition const& point) {
    VERTEX* const vertex = vertex_at(point);
    // Both ends are the same vertex and there is no curve, so whoever walks the edges has to check
    // geometry() first.
    EDGE* edge = new EDGE(vertex, vertex, nullptr, 0);
    BODY* body = nullptr;
    check_outcome(api_make_ewire(1, &edge, body));
    return body;
}
