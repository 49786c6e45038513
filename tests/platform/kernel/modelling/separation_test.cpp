/*
 * Tests two ways of taking bodies apart: api_separate_body gives each connected part a body and
 * leaves voids with the solid round them, while api_unstitch_nonmani also splits at shared edges,
 * vertices and walls and sorts the pieces into solids, sheets and wires. Many of the bodies are
 * built here, from points and index lists or from round walls and caps, so that their counts, area
 * or volume are known beforehand. In the index lists a shared index means a shared vertex, and the
 * order of corners round a face decides on which side the material lies.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <random>

#include "platform/kernel/entities/colour_attrib.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/separation.h"
#include "platform/kernel/runtime/memory.h"
#include "tests/platform/kernel/modelling/bodies.h"
#include "tests/support/body_variants.h"
#include "tests/support/shaping.h"
#include "tests/support/soundness.h"
#include "tests/support/spline_bodies.h"

namespace {

using index_lists = std::vector<std::vector<int>>;

// Corner x + 2y + 4z, with coordinates 0 or 1; each face is listed so that its normal points
// outwards. The sides come as low z, high z, low y, high x, high y, low x, and cells relies on
// that order.
index_lists const cube{{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4}, {1, 3, 7, 5}, {3, 2, 6, 7}, {2, 0, 4, 6}};

// Cubes from one corner to another in one body; with equal corners they share the vertex. Inverted ones are hollow.
struct box {
    QEBposition low, high;
    bool hollow = false;
};
BODY* boxes(std::vector<box> const& all) {
    std::vector<QEBposition> points;
    index_lists faces;
    for (box const& each : all) {
        std::vector<int> corners;
        // With z outermost and x innermost the corners come out in the numbering of cube.
        for (double z : {each.low.z, each.high.z})
            for (double y : {each.low.y, each.high.y})
                for (double x : {each.low.x, each.high.x}) {
                    QEBposition const corner(x, y, z);
                    // A corner met before at exactly the same place gets its old index, which is
                    // how boxes come to share vertices and edges.
                    int known = 0;
                    while (known < static_cast<int>(points.size()) && points[known].distance_to_point(corner) > 0)
                        ++known;
                    if (known == static_cast<int>(points.size())) points.push_back(corner);
                    corners.push_back(known);
                }
        for (std::vector<int> face : cube) {
            for (int& corner : face) corner = corners[corner];
            // The reversed order flips the normal, so that the material lies outside the box.
            if (each.hollow) std::reverse(face.begin(), face.end());
            faces.push_back(face);
        }
    }
    return make_polyhedron(points, faces);
}

std::pair<int, int> bad_parts(BODY* body) { // edges and vertices
    ENTITY_LIST *o1 = nullptr, *o2 = nullptr, *o5 = nullptr, *o6 = nullptr, o3, o4;
    EXPECT_TRUE(api_manifold_class(body, o1, o2, o3, o4, o5, o6).ok());
    // The call hands out four arrays, which are deleted here; just the first list of edges and of
    // vertices is counted.
    std::unique_ptr<ENTITY_LIST[]> const first(o1), second(o2), edges(o5), vertices(o6);
    return {edges[0].count(), vertices[0].count()};
}

TEST(Separation, OneBodyForEachConnectedPart) {
    BODY* const body = boxes({{{0, 0, 0}, {9, 9, 9}},
                              {{20, 0, 0}, {21, 1, 1}},
                              {{2, 2, 2}, {7, 7, 7}, true},   // a void of the first
                              {{3, 3, 3}, {6, 6, 6}},         // a lump of its own in there
                              {{4, 4, 4}, {5, 5, 5}, true}}); // and its void
    body->set_transform(new TRANSFORM(translate_transf({1, 0, 0})));
    new ATTRIB_COL(body, 3);
    int count = 0;
    BODY** bodies = nullptr;
    ASSERT_TRUE(api_separate_body(body, count, bodies).ok());
    ASSERT_EQ(count, 3);
    EXPECT_EQ(bodies[0], body);
    // The outer box and its void have 6 + 6 faces, the box beside it 6, and the one inside the
    // void 6 + 6 with its own void.
    std::size_t const faces[] = {12, 6, 12};
    for (int i = 0; i < count; ++i) {
        EXPECT_EQ(model_parts(bodies[i]).faces.size(), faces[i]);
        EXPECT_TRUE(is_closed_solid_body(bodies[i]));
        EXPECT_EQ(bodies[i]->transform()->value().translation().x, 1.0);
        EXPECT_TRUE(find_attrib(bodies[i], ATTRIB_COL_TYPE));
        expect_sound(bodies[i]);
    }
    EXPECT_TRUE(body->lump()->shell()->next()) << "outer shell and void";
    tolm_discard(bodies);

    // Blocks that share an edge are connected, and for a single part no array is handed out.
    ASSERT_TRUE(api_separate_body(make_touching_blocks(), count, bodies).ok());
    EXPECT_EQ(count, 1);
    EXPECT_EQ(bodies, nullptr);
}

// Where the void does not touch tells on which side it lies.
TEST(Separation, AVoidThatTouchesItsShellStaysInIt) {
    std::vector<QEBposition> const block{{0, 0, 0}, {8, 0, 0}, {0, 8, 0}, {8, 8, 0},
                                         {0, 0, 8}, {8, 0, 8}, {0, 8, 8}, {8, 8, 8}};
    // The faces of a void have normals that point into the hole. The first void uses corner 0 of
    // the block itself; the second has six corners of its own in the middle of the block's sides
    // and shares no index.
    struct {
        char const* what;
        std::vector<QEBposition> points; // 8, 9 ...
        index_lists faces;
    } const voids[] = {
        {"at a corner of both", {{4, 2, 2}, {2, 4, 2}, {2, 2, 4}}, {{0, 8, 9}, {0, 9, 10}, {0, 10, 8}, {8, 10, 9}}},
        {"with each corner on a side",
         {{0, 4, 4}, {8, 4, 4}, {4, 0, 4}, {4, 8, 4}, {4, 4, 0}, {4, 4, 8}},
         {{8, 11, 13}, {8, 12, 11}, {8, 10, 12}, {8, 13, 10}, {9, 13, 11}, {9, 11, 12}, {9, 12, 10}, {9, 10, 13}}},
    };
    for (auto const& each : voids) {
        SCOPED_TRACE(each.what);
        std::vector<QEBposition> points = block;
        points.insert(points.end(), each.points.begin(), each.points.end());
        index_lists faces = cube;
        faces.insert(faces.end(), each.faces.begin(), each.faces.end());
        BODY* const body = make_polyhedron(points, faces);
        int count = 0;
        BODY** bodies = nullptr;
        ASSERT_TRUE(api_separate_body(body, count, bodies).ok());
        EXPECT_EQ(count, 1);
        // The count alone would not show that the void was kept: it has to be a second shell of
        // the same lump.
        EXPECT_TRUE(body->lump()->shell()->next());
    }
}

// Boxes are wider than their faces, so that of the void reaches out of the block.
TEST(Separation, AVoidInThinWallsStaysInThem) {
    BODY* const body = boxes({{{-5, -5, -5}, {5, 5, 5}}});
    BODY* const core = moved(ofSplines(make_sphere({0, 0, 0}, 4.9995)), rotation_transf(0.3, {0, 0, 0}, {1, 0.3, 0.2}));
    ASSERT_TRUE(api_reverse_body(core).ok());
    LUMP* const lump = core->lump();
    // The lump leaves its own body before it joins the other. It arrives as a separate lump though
    // it bounds a void, so its position has to tell that it belongs to the block, whose walls are
    // only 0.0005 thick at the thinnest.
    detail::detach(lump);
    detail::append(body, lump);
    int count = 0;
    BODY** made = nullptr;
    ASSERT_TRUE(api_separate_body(body, count, made).ok());
    EXPECT_EQ(count, 1);
}

// A round wall of height 2 that stands on this seam, with both of its rims. A hollow one faces its axis.
struct round_wall {
    EDGE* seam;
    double radius, centre; // on the x axis
    bool hollow = false;
    // Bottom, then top. They are set by build, which therefore has to run before cap.
    EDGE* rims[2]{};

    void build(std::vector<FACE*>& faces, std::vector<EDGE*>& edges) {
        // The vector from the axis to the seam gives the circles both their start and their
        // radius: with the seam at x = -1 and the centre at 2 it is (-3, 0, 0), so the radius is
        // 3.
        QEBvector const out(seam->start()->geometry()->coords().x - centre, 0, 0);
        for (int i : {0, 1}) {
            VERTEX* const corner = i ? seam->end() : seam->start();
            rims[i] = make_circle({centre, 0, 2.0 * i}, QEBunit_vector(0, 0, 1), out);
            // The closed rim starts and ends on the seam's own vertex; otherwise the loop would
            // not hang together there.
            rims[i]->set_start(corner);
            rims[i]->set_end(corner);
            edges.push_back(rims[i]);
        }
        std::vector<detail::loop_side> border{{rims[0], 0}, {seam, 0}, {rims[1], 1}, {seam, 1}};
        // The normal faces the axis, so the border is followed the other way round.
        if (hollow) border = {{seam, 0}, {rims[1], 0}, {seam, 1}, {rims[0], 1}};
        cone const wall(ellipse({centre, 0, 0}, QEBunit_vector(0, 0, 1), out, 1.0), 0.0, 1.0);
        faces.push_back(make_face(wall, {border}, hollow));
    }
};

// Their bottom and top faces lie between the outer wall and the one inside it, if any.
void cap(round_wall const& outer, round_wall const* inner, std::vector<FACE*>& faces) {
    for (int i : {0, 1}) {
        // A cap uses each rim against its wall: the outer wall takes the bottom rim forward and
        // the top one reversed, so the caps take them reversed and forward. For a hollow inner
        // wall it is the opposite.
        std::vector<std::vector<detail::loop_side>> loops{{{outer.rims[i], 1 - i}}};
        if (inner) loops.push_back({{inner->rims[i], i}});
        faces.push_back(make_face(plane({0, 0, 2.0 * i}, QEBunit_vector(0, 0, i ? 1 : -1)), loops));
    }
}

// Solids that touch along one line, the seam of both: two pins side by side, or a pin in the bore of a pipe.
BODY* touching_rounds(bool pipe) {
    EDGE* const seam = line_between(vertex_at({0, 0, 0}), vertex_at({0, 0, 2}));
    EDGE* const outer_seam = line_between(vertex_at({-1, 0, 0}), vertex_at({-1, 0, 2}));
    std::vector<EDGE*> edges{seam};
    std::vector<FACE*> faces;
    // In x the pin spans 0 to 2, the other pin -2 to 0, the bore 0 to 4 and the outside -1 to 5.
    // Pin, other and bore thus all touch the seam at x = 0, where the two walls in use bring two
    // coedges each.
    round_wall pin{seam, 1, 1}, other{seam, 1, -1}, bore{seam, 2, 2, true}, outside{outer_seam, 3, 2};
    pin.build(faces, edges);
    cap(pin, nullptr, faces);
    if (pipe) {
        edges.push_back(outer_seam);
        bore.build(faces, edges);
        outside.build(faces, edges);
        cap(outside, &bore, faces);
    } else {
        other.build(faces, edges);
        cap(other, nullptr, faces);
    }
    settle_ends(edges);
    return make_body(faces);
}

// Cubes in a block whose neighbours share their wall.
BODY* cells(int columns, int rows, int layers) {
    auto const corner = [&](int x, int y, int z) { return (z * (rows + 1) + y) * (columns + 1) + x; };
    std::vector<QEBposition> points;
    for (int z = 0; z <= layers; ++z)
        for (int y = 0; y <= rows; ++y)
            for (int x = 0; x <= columns; ++x) points.emplace_back(x, y, z);
    index_lists faces;
    for (int z = 0; z < layers; ++z)
        for (int y = 0; y < rows; ++y)
            for (int x = 0; x < columns; ++x) {
                // A wall between cells is made once, by the lower cell; the higher one leaves it
                // out. Two cells have 11 faces, not 12.
                int const of_neighbour[] = {z > 0, 0, y > 0, 0, 0, x > 0}; // by sides of the cube
                for (std::size_t side = 0; side < cube.size(); ++side) {
                    if (of_neighbour[side]) continue;
                    faces.push_back(cube[side]);
                    // Corner 5 is 1 + 4 and so becomes the grid corner (x + 1, y, z + 1).
                    for (int& i : faces.back()) i = corner(x + i % 2, y + i / 2 % 2, z + i / 4);
                }
            }
    return make_polyhedron(points, faces);
}

// A block whose round hole is filled again: the core shares the wall, which is closed and has a seam.
BODY* cored_block() {
    BODY* const body = make_drilled_block({0, 0, 0}, {4, 4, 2}, 1);
    for (EDGE* edge : edges_of(body->lump())) {
        if (!is_ellipse(edge->geometry()->equation())) continue;
        for (COEDGE* coedge : detail::ring(edge)) {
            FACE* const around = coedge->loop()->face();
            surface const& ground = *around->geometry()->equation();
            if (!is_plane(&ground)) continue;
            // The disc lies in the plane of the block's side and faces the same way, but uses the
            // rim in the opposite direction, so it fills the hole. With both discs in place the
            // wall has material on either side.
            FACE* const end = make_face(ground, {{{edge, !coedge->sense()}}}, around->sense());
            detail::attach_face(around->shell(), end);
            break;
        }
    }
    return body;
}

TEST(Separation, EachPieceOfWhatTouchesIsASolidOfItsOwn) {
    double const pi = std::acos(-1.0);
    struct {
        char const* what;
        BODY* body;
        std::size_t solids;
        // A shared wall counts for both pieces. Block and core have 64 - 2 pi on the block's flat
        // sides, 4 pi in the hole and 6 pi on the core, together 64 + 8 pi.
        double area; // of all
    } const cases[] = {{"two pins", touching_rounds(false), 2, 12 * pi},
                       {"a pin in a pipe", touching_rounds(true), 2, 36 * pi},
                       {"a block and its core", cored_block(), 2, 64 + 8 * pi},
                       {"two cells", cells(2, 1, 1), 2, 12},
                       {"a block of cells", cells(3, 4, 3), 36, 216}};
    for (auto const& each : cases) {
        SCOPED_TRACE(each.what);
        BODY *solids = nullptr, *sheets = nullptr, *none = nullptr, *wires = nullptr;
        ASSERT_TRUE(api_unstitch_nonmani(each.body, solids, sheets, none, wires, nullptr).ok());
        EXPECT_FALSE(sheets);
        ASSERT_TRUE(solids);
        EXPECT_EQ(detail::chain(solids->lump()).size(), each.solids);
        EXPECT_EQ(bad_parts(solids), std::pair(0, 0));
        EXPECT_TRUE(is_closed_solid_body(solids));
        EXPECT_EQ(flawsOf(solids), "");
        EXPECT_NEAR(area_of(solids), each.area, 1e-3 * each.area);
    }
}

// Unit cubes at random places of a 3 x 3 x 3 grid, with random walls between neighbours: some part two cells, some end
// inside a solid.
BODY* random_cells(std::mt19937& random, int& cells) {
    constexpr int step[] = {25, 5, 1}; // between the corners of a grid that has an empty border
    std::bernoulli_distribution toss;
    std::vector<QEBposition> points;
    std::vector<bool> filled;
    for (int x = 0; x < 5; ++x)
        for (int y = 0; y < 5; ++y)
            for (int z = 0; z < 5; ++z) {
                points.emplace_back(x, y, z);
                // The index of a corner is 25x + 5y + z. The remainder by 4 is 0 at 0 and at 4, so
                // cells are filled only from 1 to 3 and the border stays empty.
                filled.push_back(x % 4 && y % 4 && z % 4 && toss(random)); // from this corner upwards
            }
    cells = static_cast<int>(std::count(filled.begin(), filled.end(), true));
    index_lists faces;
    std::vector<bool> is_wall;
    // Below 25 the lookup one step down in x would leave the array; nothing is lost, as the cells
    // at x = 0 are empty.
    for (int i = step[0]; i < 125; ++i)
        for (int across = 0; across < 3; ++across) {
            bool const above = filled[i], below = filled[i - step[across]];
            if (!above && !below) continue;
            // Half of the walls between filled cells are left out, so cells merge and other walls
            // may end inside the merged solid.
            if (above && below && toss(random)) continue;
            // Taking the next two axes in turn makes the normal point to higher coordinates, which
            // is outwards when only the lower cell is filled. When only the upper one is, the
            // order is reversed.
            int const u = step[(across + 1) % 3], v = step[(across + 2) % 3];
            faces.push_back({i, i + u, i + u + v, i + v});
            if (!below) std::reverse(faces.back().begin(), faces.back().end());
            is_wall.push_back(above && below);
        }
    BODY* const body = make_polyhedron(points, faces);
    std::vector<FACE*> const made = model_parts(body).faces;
    // is_wall has one entry for each face, in the order of faces, and this loop needs the made
    // faces to have that order too.
    for (std::size_t i = 0; i < made.size(); ++i) {
        made[i]->set_sides(is_wall[i]);
        made[i]->set_cont(is_wall[i]);
    }
    return body;
}

TEST(Separation, NoWallInsideCostsASolidItsVolume) {
    std::mt19937 random;
    for (int round = 0; round < 200; ++round) {
        int cells = 0;
        BODY* const body = random_cells(random, cells);
        BODY *solids = nullptr, *sheets = nullptr, *none = nullptr, *wires = nullptr;
        ASSERT_TRUE(api_unstitch_nonmani(body, solids, sheets, none, wires, nullptr).ok());
        ASSERT_TRUE(solids);
        EXPECT_EQ(flawsOf(solids), "");
        // The cells are unit cubes, so the volume is their number, wherever walls stand or end
        // inside.
        EXPECT_NEAR(detail::enclosed_volume(solids, 1e-6), cells, 1e-6);
    }
}

// An edge drawn from a corner of a block belongs to the block, until what is not manifold is taken apart.
TEST(Separation, AWireStaysWithTheFacesThatItTouches) {
    BODY* const body = make_cube();
    VERTEX* const corner = model_parts(body).vertices[0];
    EDGE* edges[] = {line_between(corner, vertex_at({-3, -3, -3})),
                     line_between(vertex_at({8, 0, 0}), vertex_at({9, 0, 0}))};
    for (EDGE*& edge : edges) {
        BODY* wire = nullptr;
        ASSERT_TRUE(api_make_ewire(1, &edge, wire).ok());
        SHELL* const shell = body->lump()->shell();
        std::vector<WIRE*> wires = detail::chain(shell->wire());
        wires.push_back(wire->lump()->shell()->wire());
        // The wire is taken out of its first shell before it goes into the block's, so that it
        // doesn't stand in both.
        detail::set_parts(wire->lump()->shell(), std::vector<WIRE*>());
        detail::set_parts(shell, wires);
    }
    separate_body_shells(body);
    separate_body_lumps(body);
    std::vector<LUMP*> const lumps = detail::chain(body->lump());
    ASSERT_EQ(lumps.size(), 2u);
    // These are the cube's 12 edges and the one from its corner; the edge that touches nothing is
    // a lump by itself.
    EXPECT_EQ(edges_of(lumps[0]).size(), 13u);
    EXPECT_EQ(edges_of(lumps[1]), std::vector<EDGE*>{edges[1]});

    BODY *solid = nullptr, *sheets = nullptr, *none = nullptr, *wires = nullptr;
    ASSERT_TRUE(api_unstitch_nonmani(body, solid, sheets, none, wires, nullptr).ok());
    // Now the corner is split too: the solid keeps its 12 edges and both drawn ones are among the
    // wires.
    EXPECT_EQ(edges_of(solid).size(), 12u);
    EXPECT_EQ(sheets, nullptr);
    EXPECT_EQ(edges_of(wires).size(), 2u);
    expect_sound(solid);
    expect_sound(wires);
}

TEST(Separation, ClassifiesAndUnstitchesWhatIsNotManifold) {
    // In the fourth case the middle cube shares one edge with each of the others, hence two bad
    // edges and three solids. In the last one three faces meet at an edge and give two sheets: two
    // faces stay joined there and the third leaves.
    struct {
        char const* what;
        BODY* body;
        std::pair<int, int> bad;
        std::size_t solids, sheets, wires; // lumps
    } const cases[] = {
        {"block", make_cube(), {0, 0}, 1, 0, 0},
        {"shared edge", make_touching_blocks(), {1, 0}, 2, 0, 0},
        {"shared vertex", boxes({{{0, 0, 0}, {1, 1, 1}}, {{1, 1, 1}, {2, 2, 2}}}), {0, 1}, 2, 0, 0},
        {"ring of four cubes",
         boxes({{{0, 0, 0}, {1, 1, 1}}, {{1, 1, 0}, {2, 2, 1}}, {{0, 2, 0}, {1, 3, 1}}}),
         {2, 0},
         3,
         0,
         0},
        {"three sheets at one edge",
         make_polyhedron({{0, 0, 0}, {0, 0, 1}, {1, 0, 0}, {1, 0, 1}, {-1, 1, 0}, {-1, 1, 1}, {-1, -1, 0}, {-1, -1, 1}},
                         {{0, 2, 3, 1}, {0, 1, 5, 4}, {0, 6, 7, 1}}),
         {1, 0},
         0,
         2,
         0},
    };
    for (auto const& each : cases) {
        SCOPED_TRACE(each.what);
        EXPECT_EQ(bad_parts(each.body), each.bad);
        BODY *b1 = nullptr, *b2 = nullptr, *b3 = nullptr, *b4 = nullptr;
        std::size_t const faces = model_parts(each.body).faces.size();
        ASSERT_TRUE(api_unstitch_nonmani(each.body, b1, b2, b3, b4, nullptr).ok());
        // The body passed in lives on without faces; they have to turn up in the pieces, where
        // moved counts them so that a lost or doubled one shows.
        EXPECT_FALSE(each.body->dead());
        EXPECT_TRUE(model_parts(each.body).faces.empty());
        std::size_t moved = 0;
        auto const lumps = [&](BODY* piece) {
            if (!piece) return std::size_t{0};
            EXPECT_EQ(bad_parts(piece), std::pair(0, 0));
            expect_sound(piece);
            moved += model_parts(piece).faces.size();
            return detail::chain(piece->lump()).size();
        };
        EXPECT_EQ(lumps(b1), each.solids);
        EXPECT_EQ(lumps(b2), each.sheets);
        EXPECT_EQ(lumps(b4), each.wires);
        EXPECT_EQ(moved, faces);
        EXPECT_TRUE(!b1 || is_closed_solid_body(b1));
    }
}

// A face may be endless, and one on its way in may not name its shell.
TEST(Separation, UnfinishedFacesComeApart) {
    FACE* faces[] = {new FACE(nullptr, nullptr, make_surface(plane({0, 0, 0}, QEBunit_vector(0, 0, 1))), 0),
                     model_parts(make_patch()).faces[0]};
    BODY* body = nullptr;
    ASSERT_TRUE(api_mk_by_faces(nullptr, 2, faces, body).ok());
    // The face is still in the shell's list, only its way back up is cut, so the separation can't
    // depend on that pointer.
    faces[0]->set_shell(nullptr);
    int count = 0;
    BODY** bodies = nullptr;
    ASSERT_TRUE(api_separate_body(body, count, bodies).ok());
    tolm_array_ptr<BODY*> const released(bodies);
    EXPECT_EQ(count, 2);
}

TEST(Separation, ALooseWireLeavesWithTheOthers) {
    BODY* const body = make_touching_blocks();
    WIRE* const wire = make_wire({{9, 9, 9}, {10, 9, 9}}, {{0, 1}})->lump()->shell()->wire();
    detail::detach(wire);
    // This wire hangs on the body itself and not in a shell, so a walk through the lumps alone
    // would not meet it.
    wire->set_body(body);
    body->set_wire(wire);
    BODY *solids = nullptr, *sheets = nullptr, *none = nullptr, *wires = nullptr;
    ASSERT_TRUE(api_unstitch_nonmani(body, solids, sheets, none, wires, nullptr).ok());
    EXPECT_FALSE(body->wire());
    EXPECT_TRUE(is_wire_body(wires));
    expect_sound(wires);
}

TEST(Separation, BodiesThatTouchedAtAVertexGetOneEach) {
    BODY* const body = boxes({{{0, 0, 0}, {1, 1, 1}}, {{1, 1, 1}, {2, 2, 2}}});
    int count = 0;
    BODY** bodies = nullptr;
    ASSERT_TRUE(api_separate_body(body, count, bodies).ok());
    tolm_array_ptr<BODY*> const made(bodies);
    ASSERT_EQ(count, 2);
    ENTITY_LIST vertices;
    for (int i : {0, 1}) {
        EXPECT_EQ(flawsOf(bodies[i]), "");
        get_vertices(bodies[i], vertices);
    }
    // The list holds an entity once however often it is added, so a vertex still shared by both
    // bodies would give 15 and not 8 + 8.
    EXPECT_EQ(vertices.count(), 16);
}

} // namespace
