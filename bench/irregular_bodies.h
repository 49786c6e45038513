/*
 * Builds models for measuring how the cost of a conversion grows: in each, one kind of thing
 * occurs about n times. A maker takes n and hands back a list of entities, and the table at the
 * end gives the makers names and starting sizes. Shared helpers supply outlines, curves and flat
 * or wavy sheets; other helpers then disturb a finished body by moving curves off their faces or
 * splitting edges. The shape therefore has to be complete before it is disturbed. Shells and lumps
 * that change bodies are detached before the body they came from is lost.
 */
#pragma once

#include <cmath>
#include <numbers>
#include <string>
#include <utility>
#include <vector>

#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/splitting.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/real_parts.h"
#include "tests/support/sample_bodies.h"
#include "tests/support/shaping.h"
#include "tests/support/stray_geometry.h"

// Models in which one thing is many, and everything else is few.

namespace irregular {

// A sliver is one hair high. Strayed curves are moved by five, which is 0.001.
double constexpr hair = 2e-4; // what healing has to deal with

inline outline polygon(int corners) { // each side 1 long
    outline points;
    // A side is twice the radius times the sine of half the step. Four corners give a radius of
    // 0.707, and (0.707, 0) and (0, 0.707) are 1 apart. So the polygon grows with its corners
    // while its edges stay as long.
    double const step = 2 * std::numbers::pi / corners, radius = 0.5 / std::sin(step / 2);
    for (int i = 0; i < corners; ++i) points.push_back({radius * std::cos(i * step), radius * std::sin(i * step)});
    return points;
}

inline ENTITY_LIST cornersOfAPlate(int n) { return list_of({make_plate(polygon(n), 5)}); }

inline ENTITY_LIST holesInAPlate(int n) {
    std::vector<bore> bores;
    // The smallest square grid that has room for n holes. For 50 it is 8 a side, on a plate of 9
    // by 9, and the last row stays partly empty. Holes of radius 0.3 at a distance of 1 leave 0.4
    // between them.
    int const side = static_cast<int>(std::ceil(std::sqrt(n)));
    for (int i = 0; i < n; ++i) bores.push_back({1.0 + i % side, 1.0 + i / side, 0.3});
    double const size = side + 1;
    return list_of({make_plate({{0, 0}, {size, 0}, {size, size}, {0, size}}, 1, bores)});
}

// Between the sides and the lid.
inline ENTITY_LIST sliversRoundALid(int n) {
    // Three rings of n points each: the floor from 0, the ring a hair below the lid from n, the
    // lid from 2 n. The order of the indices here is what the faces below count on.
    std::vector<QEBposition> points;
    std::vector<std::vector<int>> faces(2);
    for (double const z : {0.0, 5.0 - hair, 5.0})
        for (outline_corner const& corner : polygon(n)) points.emplace_back(corner.x, corner.y, z);
    for (int i = 0; i < n; ++i) {
        int const next = (i + 1) % n;
        // The floor runs backwards and the lid forwards, so that both face outwards.
        faces[0].push_back(n - 1 - i);
        faces[1].push_back(2 * n + i);
        // Level 0 gives the tall sides and level n the slivers above them. With four corners the
        // first pair is {0, 1, 5, 4} and {4, 5, 9, 8}; the last side wraps round to corner 0 by
        // next.
        for (int const level : {0, n}) faces.push_back({level + i, level + next, level + n + next, level + n + i});
    }
    return list_of({make_polyhedron(points, faces)});
}

inline ENTITY_LIST edgesOfLid(BODY* body) { // the last face that a plate has
    ENTITY_LIST faces, edges;
    api_get_faces(body, faces);
    // Counts on the order in which the faces are listed. If the lid were not the last, the callers
    // would disturb the edges of some other face.
    api_get_edges(faces[faces.count() - 1], edges);
    return edges;
}

inline ENTITY_LIST strayedFrom(BODY* body) {
    // Only the curves are moved, straight up, while the faces stay where they are. On a plate with
    // holes the lid's edges include the rims of the holes.
    for (ENTITY* const edge : edgesOfLid(body)) move_curve(static_cast<EDGE*>(edge), {0, 0, 5 * hair});
    return list_of({body});
}
inline ENTITY_LIST strayedCorners(int n) { return strayedFrom(make_plate(polygon(n), 5)); }
inline ENTITY_LIST strayedRims(int n) { return strayedFrom(static_cast<BODY*>(holesInAPlate(n)[0])); }
inline ENTITY_LIST strayedRimsOfSplines(int n) {
    auto* const body = static_cast<BODY*>(holesInAPlate(n)[0]);
    // The conversion comes first, so that it works on a sound body and the rims stray from
    // splines.
    convert_to_spline(body);
    return strayedFrom(body);
}

// Its upper rim consists of arcs, each a little beside the wall.
inline ENTITY_LIST arcsRoundAShaft(int n) {
    // Makes the rim n long, so that an arc is about 1 long however many there are.
    double const radius = n / (2 * std::numbers::pi);
    BODY* const body = make_frustum({0, 0, 0}, {0, 0, 5}, radius, radius);
    ENTITY_LIST edges;
    api_get_edges(body, edges);
    EDGE* rim = nullptr;
    for (ENTITY* const each : edges)
        if (auto* const edge = static_cast<EDGE*>(each); edge->closed() && edge->start_position().z > 1) rim = edge;
    // The range is read before the first split and the places are fractions of the whole rim. Each
    // split works on the latest arc, so it must hand back the piece beyond the place, where the
    // next one lies. Four arcs take splits at a quarter, a half and three quarters.
    std::vector<EDGE*> arcs{rim};
    QEBinterval const range = rim->param_range();
    for (int i = 1; i < n; ++i) {
        double const place = range.interpolate(double(i) / n);
        arcs.push_back(sg_split_edge_at_vertex(arcs.back(), detail::vertex_for(arcs.back(), place), place));
    }
    for (EDGE* const arc : arcs) move_curve(arc, {0, 0, 5 * hair});
    return list_of({body});
}

inline ENTITY_LIST shortEdgesRoundAPlate(int n) {
    BODY* const body = make_plate(polygon(n), 5);
    for (ENTITY* const edge : edgesOfLid(body)) make_short_start(static_cast<EDGE*>(edge), hair);
    return list_of({body});
}

inline intcurve zigzagCurve(int corners) {
    std::vector<QEBposition> points;
    // A curve of degree 1 needs two more knots than poles, with the end knots double. Two corners
    // give three poles and the knots 0, 0, 1, 2, 2. Pole i then lies at parameter i, which is why
    // the callers can use the interval from 0 to n.
    std::vector<double> knots{0};
    for (int i = 0; i <= corners; ++i) {
        points.emplace_back(i, i % 2, 0);
        knots.push_back(i);
    }
    knots.push_back(corners);
    return {bs3_curve_from_ctrlpts(1, 0, 0, 0, corners + 1, points.data(), nullptr, QEBresabs, corners + 3, knots.data(),
                                   QEBresnor),
            0.0};
}

// One face, extruded over so many corners.
inline ENTITY_LIST cornersOfAProfile(int n) {
    straight const path({0, 0, 0}, QEBunit_vector(0, 0, 1));
    spline const shape(new sum_spl_sur(zigzagCurve(n), path, QEBinterval(0.0, n), QEBinterval(0.0, 5.0)));
    return list_of({make_sheet(shape, shape.param_range())});
}
inline ENTITY_LIST cornersOfATurnedProfile(int n) {
    QEBinterval const along(0.0, n), round(0.0, 2.0);
    // The axis runs along x at y = -5 and the profile between y = 0 and 1, so it turns at a radius
    // of 5 to 6 and doesn't touch the axis.
    spline const shape(new rot_spl_sur(zigzagCurve(n), {0, -5, 0}, QEBunit_vector(1, 0, 0), along, round));
    return list_of({make_sheet(shape, shape.param_range())});
}

inline ENTITY_LIST linesFromAPoint(int n) {
    std::vector<QEBposition> points{{0, 0, 0}};
    std::vector<std::pair<int, int>> lines;
    for (int i = 1; i <= n; ++i) {
        double const angle = 2 * std::numbers::pi * i / n;
        // The lines are n long, which keeps neighbouring ends about 6.3 apart for large n.
        points.emplace_back(n * std::cos(angle), n * std::sin(angle), 0);
        lines.emplace_back(0, i);
    }
    return list_of({make_wire(points, lines)});
}

// Tetrahedra in one shell, all with one corner in common.
inline ENTITY_LIST solidsAtAPoint(int n) {
    std::vector<QEBposition> points{{0, 0, 0}};
    std::vector<std::vector<int>> faces;
    double const step = 2 * std::numbers::pi / n, far = n;
    for (int i = 0; i < n; ++i) {
        // A tetrahedron takes up half of its step and leaves the other half empty, so that
        // neighbours have nothing but point 0 in common. With 100 of them a step is 3.6 degrees
        // and each is 1.8 degrees wide.
        double const from = i * step, to = from + 0.5 * step, middle = from + 0.25 * step;
        int const a = static_cast<int>(points.size()), b = a + 1, c = a + 2;
        points.emplace_back(far * std::cos(from), far * std::sin(from), 0);
        points.emplace_back(far * std::cos(to), far * std::sin(to), 0);
        points.emplace_back(far * std::cos(middle), far * std::sin(middle), 2);
        // Two faces run along their common edge in opposite directions, so all four face outwards:
        // b to a in the first, a to b in the last.
        for (std::vector<int> const& face : {std::vector{0, b, a}, {0, a, c}, {0, c, b}, {a, b, c}})
            faces.push_back(face);
    }
    return list_of({make_polyhedron(points, faces)});
}

// Like the pages of a book that stands open.
inline ENTITY_LIST facesAtAnEdge(int n) {
    // Points 0 and 1 are the ends of the common edge. Each page adds its outer two, a below and a
    // + 1 above, and names 0 and 1 again to share that edge.
    std::vector<QEBposition> points{{0, 0, 0}, {0, 0, 5}};
    std::vector<std::vector<int>> faces;
    for (int i = 0; i < n; ++i) {
        double const angle = 2 * std::numbers::pi * i / n;
        int const a = static_cast<int>(points.size());
        for (double const z : {0.0, 5.0}) points.emplace_back(n * std::cos(angle), n * std::sin(angle), z);
        faces.push_back({0, a, a + 1, 1});
    }
    BODY* const body = make_polyhedron(points, faces);
    ENTITY_LIST made;
    api_get_faces(body, made);
    for (ENTITY* const face : made) static_cast<FACE*>(face)->set_sides(1);
    return list_of({body});
}

inline ENTITY_LIST voidsInABlock(int n) {
    // The smallest cube of cells that holds n voids. For 50 it is 4 a side in a block of size 9,
    // and void 21 starts at (3, 3, 3). Voids of size 1 at a distance of 2 leave walls 1 thick.
    int const side = static_cast<int>(std::ceil(std::cbrt(n)));
    double const size = 2 * side + 1;
    BODY* const body = make_block({0, 0, 0}, {size, size, size});
    std::vector<SHELL*> shells{body->lump()->shell()};
    for (int i = 0; i < n; ++i) {
        double const x = 1 + 2 * (i % side), y = 1 + 2 * (i / side % side), z = 1 + 2 * (i / side / side);
        BODY* const inner = make_block({x, y, z}, {x + 1, y + 1, z + 1});
        // Turned inside out, the shell bounds a void with the material outside it.
        api_reverse_body(inner);
        SHELL* const shell = inner->lump()->shell();
        // The shell has to leave its lump before the inner body is lost, or it would go with it.
        detail::detach(shell);
        inner->lose();
        shells.push_back(shell);
    }
    detail::set_parts(body->lump(), shells);
    return list_of({body});
}

inline ENTITY_LIST facesTheWrongWay(int n) { // a third of them
    BODY* const body = make_grid(n);
    ENTITY_LIST faces;
    api_get_faces(body, faces);
    for (int i = 0; i < faces.count(); i += 3) api_reverse_face(static_cast<FACE*>(faces[i]));
    return list_of({body});
}

inline void cut(EDGE* edge, int pieces) {
    QEBinterval const range = edge->param_range();
    // The places are fractions of the whole range, read before the first split. The edge is
    // replaced by the piece beyond each split, where the next place lies. One piece means no split
    // at all.
    for (int i = 1; i < pieces; ++i) {
        double const place = range.interpolate(double(i) / pieces);
        edge = sg_split_edge_at_vertex(edge, detail::vertex_for(edge, place), place);
    }
}

inline ENTITY_LIST piecesOfASeam(int n) {
    BODY* const body = make_frustum({0, 0, 0}, {0, 0, 1.0 * n}, 2, 2);
    ENTITY_LIST edges;
    api_get_edges(body, edges);
    for (ENTITY* const each : edges)
        if (auto* const edge = static_cast<EDGE*>(each); !edge->closed()) cut(edge, n);
    return list_of({body});
}

inline intcurve wave(int spans) {
    std::vector<QEBposition> points;
    // A cubic needs four more knots than poles, with the end knots fourfold. Two spans give five
    // poles and the knots 0, 0, 0, 0, 1, 2, 2, 2, 2. The loop below adds the fourth zero and the
    // first of the last four.
    std::vector<double> knots{0, 0, 0};
    for (int i = 0; i < spans + 3; ++i) points.emplace_back(i, std::sin(i), 0);
    for (int i = 0; i <= spans; ++i) knots.push_back(i);
    knots.insert(knots.end(), 3, spans);
    return {bs3_curve_from_ctrlpts(3, 0, 0, 0, spans + 3, points.data(), nullptr, QEBresabs, spans + 7, knots.data(),
                                   QEBresnor),
            0.0};
}

inline ENTITY_LIST piecesOfACurve(int n) {
    EDGE* edge = nullptr;
    BODY* body = nullptr;
    intcurve const whole = wave(n);
    api_make_edge_from_curve(&whole, edge);
    api_make_ewire(1, &edge, body);
    cut(edge, n);
    return list_of({body});
}

inline BODY* wavySheet(int spans) {
    straight const path({0, 0, 0}, QEBunit_vector(0, 0, 1));
    spline const shape(new sum_spl_sur(wave(spans), path, QEBinterval(0.0, spans), QEBinterval(0.0, 5.0)));
    return make_sheet(shape, shape.param_range());
}
inline ENTITY_LIST spansOfASurface(int n) {
    BODY* const body = wavySheet(n);
    convert_to_spline(body);
    return list_of({body});
}
inline ENTITY_LIST strayedFromAWave(int n) { // both long edges in pieces, each a little beside its face
    BODY* const body = wavySheet(n);
    ENTITY_LIST edges, pieces;
    api_get_edges(body, edges);
    for (ENTITY* const edge : edges)
        if (is_intcurve(static_cast<EDGE*>(edge)->geometry()->equation())) cut(static_cast<EDGE*>(edge), n);
    // The edges are listed anew, since the first list has only those from before the cuts. The
    // straight ones at the ends are among them and are moved as well.
    api_get_edges(body, pieces);
    for (ENTITY* const piece : pieces) move_curve(static_cast<EDGE*>(piece), {0, 0, 5 * hair});
    return list_of({body});
}

inline ENTITY_LIST flatSheet(std::vector<std::vector<QEBposition>> const& loops) { // material on the left of each
    std::vector<std::vector<detail::loop_side>> border;
    std::vector<EDGE*> edges;
    for (std::vector<QEBposition> const& corners : loops) {
        std::vector<VERTEX*> vertices;
        for (QEBposition const& corner : corners) vertices.push_back(vertex_at(corner));
        border.emplace_back();
        for (std::size_t i = 0; i < vertices.size(); ++i) {
            // The remainder joins the last corner to the first. A loop has its own vertices, so
            // loops share none.
            edges.push_back(line_between(vertices[i], vertices[(i + 1) % vertices.size()]));
            border.back().push_back({edges.back(), 0});
        }
    }
    FACE* const face = make_face(plane({0, 0, 0}, QEBunit_vector(0, 0, 1)), border);
    face->set_sides(1);
    BODY* const body = make_body({face});
    settle_ends(edges);
    return list_of({body});
}
inline ENTITY_LIST slotsAslant(int n) { // side by side, and as long as there are many
    // The slots lean by as much as they are high, so the boxes round any two of them overlap
    // although the slots stay 0.6 apart in x. The outline runs anticlockwise and the slots
    // clockwise, as flatSheet wants it.
    double const size = n;
    std::vector<std::vector<QEBposition>> loops{
        {{-size - 5, -5, 0}, {2 * size + 5, -5, 0}, {2 * size + 5, size + 5, 0}, {-size - 5, size + 5, 0}}};
    for (int i = 0; i < n; ++i)
        loops.push_back({{1.0 * i, 0, 0}, {i - size, size, 0}, {i - size + 0.4, size, 0}, {i + 0.4, 0, 0}});
    return flatSheet(loops);
}
inline ENTITY_LIST ringsInRings(int n) { // told as one face
    std::vector<std::vector<QEBposition>> loops;
    for (double far = n; far > 0; --far) {
        loops.push_back({{-far, -far, 0}, {far, -far, 0}, {far, far, 0}, {-far, far, 0}});
        // Exchanging the second and fourth corners turns a square clockwise. So with n = 4 the
        // squares of half width 4 and 3 bound one ring, and those of 2 and 1 another inside it.
        if (loops.size() % 2 == 0) std::swap(loops.back()[1], loops.back()[3]);
    }
    return flatSheet(loops);
}

inline ENTITY_LIST circlesInCircles(int n) { // told as one face, as large however many there are: longer curves have more spans
    std::vector<std::vector<detail::loop_side>> border;
    for (int i = n; i > 0; --i) {
        double const far = 100.0 * i / n;
        // Here the normal of the circle alternates instead of the corners: the outermost runs
        // anticlockwise, the next clockwise. The size of border is taken before the new loop is
        // added, so it starts at 0.
        int const upwards = border.size() % 2 ? -1 : 1;
        VERTEX* const vertex = vertex_at({far, 0, 0});
        ellipse const rim({0, 0, 0}, QEBunit_vector(0, 0, upwards), QEBvector(far, 0, 0), 1.0);
        border.push_back({{new EDGE(vertex, vertex, new ELLIPSE(rim), 0), 0}});
    }
    FACE* const face = make_face(plane({0, 0, 0}, QEBunit_vector(0, 0, 1)), border);
    face->set_sides(1);
    return list_of({make_body({face})});
}

inline ENTITY_LIST hollowBlocksInOneAnother(int n) {
    std::vector<LUMP*> lumps;
    // Each block has a wall 1 thick and is followed by a gap of 3: the outermost of 25 reaches to
    // 100, its hollow to 99, the next block to 96.
    for (double far = 4.0 * n; far > 0; far -= 4.0) {
        double const wall = far - 1;
        BODY* const block = make_block({-far, -far, -far}, {far, far, far});
        BODY* const inner = make_block({-wall, -wall, -wall}, {wall, wall, wall});
        api_reverse_body(inner);
        SHELL* const hollow = inner->lump()->shell();
        // Both moves keep one order: detach the part, then lose the body it came from. The lump
        // gets its hollow before it is detached in turn.
        detail::detach(hollow);
        inner->lose();
        LUMP* const lump = block->lump();
        detail::set_parts(lump, {lump->shell(), hollow});
        detail::detach(lump);
        block->lose();
        lumps.push_back(lump);
    }
    auto* const body = new BODY;
    detail::set_parts(body, lumps);
    return list_of({body});
}

// The body falls into two when it is healed.
inline ENTITY_LIST setsOfABody(int n) {
    BODY *const body = make_block({0, 0, 0}, {1, 1, 1}), *const other = make_block({5, 5, 5}, {6, 6, 6});
    LUMP* const second = other->lump();
    detail::detach(second);
    other->lose();
    // The second lump doesn't touch the first, so one body holds two separate pieces.
    detail::append(body, second);
    ENTITY_LIST model = list_of({body});
    for (int i = 0; i < n; ++i) {
        std::string const name = "set " + std::to_string(i);
        // The groups join the list beside the body, so that whoever deletes the model deletes them
        // too.
        for (QEBGROUP* const group : decorate({body}, {.selection_set = name.c_str()})) model.add(group);
    }
    return model;
}

struct family {
    char const* name;
    ENTITY_LIST (*make)(int n);
    int least; // of n, 4 n and 16 n
};
// A new family needs only a row here, as the benchmark runs through the table. The starting size
// is multiplied by 4 and 16: 250 corners become 1000 and 4000.
inline family const families[] = {
    {"corners_of_a_plate", cornersOfAPlate, 250},
    {"holes_in_a_plate", holesInAPlate, 100},
    {"slivers_round_a_lid", sliversRoundALid, 100},
    {"short_edges_round_a_plate", shortEdgesRoundAPlate, 100},
    {"strayed_corners", strayedCorners, 100},
    {"strayed_rims", strayedRims, 50},
    {"strayed_rims_of_splines", strayedRimsOfSplines, 20},
    {"arcs_round_a_shaft", arcsRoundAShaft, 100},
    {"corners_of_a_profile", cornersOfAProfile, 50},
    {"corners_of_a_turned_profile", cornersOfATurnedProfile, 50},
    {"lines_from_a_point", linesFromAPoint, 250},
    {"solids_at_a_point", solidsAtAPoint, 100},
    {"faces_at_an_edge", facesAtAnEdge, 100},
    {"voids_in_a_block", voidsInABlock, 50},
    {"faces_the_wrong_way", facesTheWrongWay, 250},
    {"pieces_of_a_seam", piecesOfASeam, 100},
    {"pieces_of_a_curve", piecesOfACurve, 100},
    {"spans_of_a_surface", spansOfASurface, 50},
    {"strayed_from_a_wave", strayedFromAWave, 10},
    {"slots_aslant", slotsAslant, 50},
    {"rings_in_rings", ringsInRings, 25},
    {"circles_in_circles", circlesInCircles, 25},
    {"hollow_blocks_in_one_another", hollowBlocksInOneAnother, 25},
    {"sets_of_a_body", setsOfABody, 250},
};

} // namespace irregular
