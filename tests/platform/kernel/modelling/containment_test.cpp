/*
 * Asks of points with known places whether they lie inside, outside or on the border of faces and
 * bodies, and asks how tightly boxes enclose bodies. The expected answers come from tables worked
 * out by hand, from distance formulas, or from the way a shape was built. A question about a face
 * returns its answer directly, while one about a body returns an outcome and writes the side into
 * a variable. Several tests take a simple solid, exchange the geometry of one of its faces or
 * edges in place, and then put their questions to that altered face. The last tests compare the
 * corners of boxes with extents that can be computed from radii and axes.
 */
#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <memory>
#include <numbers>
#include <numeric>
#include <random>

#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/runtime/blocks.h"
#include "tests/platform/kernel/modelling/bodies.h"
#include "tests/support/real_parts.h"
#include "tests/support/shaping.h"

namespace {

double constexpr pi = std::numbers::pi;

// One row for both tables below. The face is an index into what faces_of returns, so a sample that
// lists its faces in another order would send its rows to another face. The table for bodies fills
// in 0 and does not read it.
struct point_case {
    char const* sample;
    int face;
    QEBposition point;
    point_containment side;
};

TEST(Containment, PointsOfFaces) {
    // Works out to about 1.99985 for the circle of radius 2, so the cylinder's point below lies
    // within the disc by 0.00015 only. Its direction, pi / 64, is the middle of a chord if the
    // circle is cut into 64 or fewer equal parts from angle 0 with a chord centred there, and near
    // a corner for finer cuts.
    double const chord = 2 * std::cos(pi / 256); // between a polygon of the circle and the circle itself
    std::vector<point_case> const cases{
        {"block", 0, {1, 1, 0}, point_inside},
        {"block", 0, {3.1, 1, 0}, point_outside},
        {"block", 0, {3, 1, 0}, point_boundary},
        {"block", 0, {3, 4, 0}, point_boundary},
        {"drilled block", 0, {1, 5, 0}, point_inside},
        {"drilled block", 0, {5, 5, 0}, point_outside},
        {"drilled block", 0, {5 + 1.99999, 5, 0}, point_outside},
        {"drilled block", 0, {5 + 2.00001, 5, 0}, point_inside},
        {"drilled block", 0, {5, 7, 0}, point_boundary},
        {"cylinder", 1, {1 + chord * std::cos(pi / 64), 2 + chord * std::sin(pi / 64), 3}, point_inside},
        {"cylinder", 0, {-1, 2, 5}, point_inside},
        {"cylinder", 0, {-1, 2, 9}, point_outside},
        {"cone", 0, {0, 6, 0}, point_boundary},
        {"sphere", 0, {1, 1, 4}, point_boundary},
        {"sphere", 0, {4, 1, 1}, point_inside},
        {"torus", 0, {-5, 0, 2}, point_inside},
        {"torus", 0, {0, -7, 0}, point_boundary},
        {"patch", 0, {-1, 5, 0}, point_outside},
    };
    for (point_case const& each : cases)
        EXPECT_EQ(point_in_face(each.point, faces_of(sample(each.sample))[each.face]), each.side)
            << each.sample << " at " << each.point.x << ", " << each.point.y << ", " << each.point.z;
}

// A sheet rolled into a tube, and the tube bent into a ring: sides that meet are edges of their own.
TEST(Containment, PointsOfFacesThatMeetTheirOwnBorder) {
    // A tube of radius 2 closes in v only, while the ring closes in u and v, so the same square
    // meets itself along two sides on the first and along four on the second.
    cone const tube({1, 2, 3}, {0, 0, 1}, {2, 0, 0}, 1, 0, 1, 1);
    torus const ring({1, 2, 3}, {0, 0, 1}, 5, 2, {1, 0, 0});
    for (surface const* ground : {static_cast<surface const*>(&tube), static_cast<surface const*>(&ring)}) {
        // The outer square starts at 0.3 and is a whole turn wide, so it ends at about 6.583 where
        // it began. The second square, from 2 to 3 both ways, is a hole.
        FACE* const face = make_squares(*ground, {{0.3, 0.3, 2 * pi}, {2, 2, 1, true}});
        // Of these values only 2.5 falls between 2 and 3, so a single pair lies in the hole. The
        // 6.5 is beyond 2 pi but below 6.583: taken back by a turn it is 0.217, less than the
        // start at 0.3, and it must still count as inside.
        for (double const u : {0.5, 2.5, 4.0, 6.0})
            for (double const v : {0.4, 2.5, 4.1, 6.5})
                EXPECT_EQ(point_in_face(ground->eval_position({u, v}), face),
                          u == 2.5 && v == 2.5 ? point_outside : point_inside)
                    << u << ", " << v;
        int counts[5];
        EXPECT_TRUE(api_check_face_loops(face, counts).ok());
    }
}

// A line through such a point only touches the border, and nothing else tells on which side the point lies.
TEST(Containment, PointsLevelWithTheExtremeOfARoundFaceLieOutside) {
    for (double const radius : {0.3, 2.0, 700.0})
        for (QEBvector const& axis : {QEBvector(0, 0, 1), QEBvector(1, -2, 0.5)}) {
            // The upper end of a cylinder whose height is the length of the axis. Its centre is
            // therefore the base point plus the axis, which is what the parameters of the centre
            // are computed from below.
            FACE* const lid = faces_of(make_frustum({1, 2, 3}, axis, radius, radius)).back();
            surface const& ground = *lid->geometry()->equation();
            QEBpar_pos const centre = ground.param(QEBposition(1, 2, 3) + axis);
            // One offset is exactly the radius and the other is never zero, so the distance from
            // the centre is radius * sqrt(1 + way * way), more than the radius. The tightest case
            // is -0.01 at radius 0.3, which misses the rim by only 1.5e-5.
            for (double const way : {-3.0, -1.01, -0.01, 0.02, 1.7, 40.0})
                for (double const level : {-radius, radius})
                    for (QEBpar_vec const& off : {QEBpar_vec{way * radius, level}, QEBpar_vec{level, way * radius}})
                        EXPECT_EQ(point_in_face(ground.eval_position(centre + off), lid), point_outside)
                            << radius << ": " << off.du << ", " << off.dv;
        }
}

// One side of a star in many pieces: the search for the nearest side starts small, and sees far ones first.
TEST(Containment, TheNearestOfLongAndShortSidesDecides) {
    // Corners alternate between radius 2 and radius 10. Eleven sides stay whole at a length of
    // about 8.3, and the twelfth is cut into 100 pieces of about 0.083 each.
    int const corners = 12, pieces = 100;
    std::vector<QEBposition> star;
    for (int i = 0; i <= corners; ++i) {
        double const turn = 2 * pi * i / corners, radius = i % 2 ? 10 : 2;
        star.emplace_back(radius * std::cos(turn), radius * std::sin(turn), 0);
    }
    // The last corner repeats the first and is left out, since the border closes by itself. The 99
    // points added next run from corner 11 towards corner 0 and so continue the order of the
    // border.
    std::vector<QEBposition> points(star.begin(), star.end() - 1);
    for (int i = 1; i < pieces; ++i)
        points.push_back(star[corners - 1] + (star[corners] - star[corners - 1]) * (double(i) / pieces));
    std::vector<int> border(points.size());
    std::iota(border.begin(), border.end(), 0);
    FACE* const face = first_face(make_polyhedron(points, {border}));

    for (int i = 0; i < corners; ++i)
        for (double const share : {0.5, 0.8})
            for (double const reach : {0.7, 1.5}) {
                // Scaling a point of a side about the origin gives a sure answer, because a ray
                // from the centre of this star crosses its border once. At 0.7 the point is still
                // within, at 1.5 it is past the side.
                QEBposition const side = star[i] + (star[i + 1] - star[i]) * share;
                EXPECT_EQ(point_in_face({reach * side.x, reach * side.y, 0}, face),
                          reach < 1 ? point_inside : point_outside)
                    << i << " " << share << " " << reach;
            }
}

// A slanting cut of a wide cylinder: a step of its angle is a long way, and the border bends far off short chords.
TEST(Containment, ABorderMayBendFarOffItsChords) {
    for (double const radius : {1e3, 1e6}) {
        double const start = 0.05; // the highest place lies between two chords' ends
        // With this normal and ratio the cut runs through (r cos t, r sin t, 3r + r sin t), so on
        // it z is 3r + y. It stays between 2r and 4r and hence within the mantle, which is 5r
        // high.
        ellipse const cut({0, 0, 3 * radius}, normalise(QEBvector(0, -1, 1)), {radius, 0, 0}, std::sqrt(2));
        FACE* const mantle = faces_of(make_frustum({0, 0, 0}, {0, 0, 5 * radius}, radius, radius)).front();
        drop_seams(mantle);
        // The second loop is the rim that gets replaced. Its single vertex must move to the start
        // of the new curve and the range must span a whole turn from there, or the closed edge
        // would not begin and end at its vertex.
        EDGE* const rim = mantle->loop()->next()->start()->edge();
        rim->start()->set_geometry(new APOINT(cut.eval_position(start)));
        rim->set_geometry(make_curve(cut));
        rim->set_param_range(QEBinterval(start, start + 2 * pi));
        detail::touch(mantle);

        for (int i = 0; i < 200; ++i)
            for (double const away : {-1.0, -0.001, 0.001, 1.0}) {
                // The point is placed straight above or below the cut by using z = 3r + y. At
                // radius 1e6 a distance of 0.001 is one part in 1e9 of the size, and the part of
                // the mantle below the cut is the inside.
                double const turn = 2 * pi * (i + 0.3) / 200, x = radius * std::cos(turn), y = radius * std::sin(turn);
                EXPECT_EQ(point_in_face({x, y, 3 * radius + y + away}, mantle), away < 0 ? point_inside : point_outside)
                    << radius << " " << i << " " << away;
            }
    }
}

// A cap of a sphere whose rim passes the pole on either side, ever closer: there the longitude turns by half a round.
TEST(Containment, ARimMayPassClosePastAPole) {
    double const radius = 10, tilt = 1;
    QEBunit_vector const axis(std::sin(tilt), 0, std::cos(tilt));
    for (double const past : {-1e-2, -1e-3, -1e-5, 1e-5, 1e-3, 1e-2}) {
        // The pole lies at an angle of 1 from the cap's axis and the rim at 1 - past. A negative
        // value thus opens the cap beyond the pole, and a positive one stops short of it. At 1e-5
        // the rim misses the pole by about 1e-4 on a sphere of radius 10.
        double const opening = tilt - past, rim = radius * std::sin(opening);
        QEBposition const centre = QEBposition() + axis * (radius * std::cos(opening));
        FACE* const cap = faces_of(make_frustum(centre - axis, axis, rim, rim)).back();
        // The lid starts out as a flat disc. Its rim is also a circle of the sphere, so only the
        // surface has to be exchanged to make a cap of it, and the edge can stay.
        cap->set_geometry(make_surface(sphere({0, 0, 0}, radius)));
        detail::touch(cap);
        EXPECT_EQ(point_in_face(QEBposition() + axis * radius, cap), point_inside) << past;
        EXPECT_EQ(point_in_face({0, 0, radius}, cap), past < 0 ? point_inside : point_outside) << past;
        // This point is a quarter turn from the axis, which lies in the plane y = 0, and so it is
        // outside for openings near 1.
        EXPECT_EQ(point_in_face({0, radius, 0}, cap), point_outside) << past;
    }
}

// The same face and loop give two answers here, and only the bound set in between differs. Without
// its seam the face has nothing at the apex that could tell the box to reach there.
TEST(Containment, TheApexBelongsToAFaceThatClosesOverIt) {
    FACE* const face = faces_of(sample("cone")).front();
    drop_seams(face);
    QEBposition const apex(0, 6, 0);
    // The face ends at its loop until there is one at the apex, and what lies outside its bound lies outside.
    EXPECT_FALSE(get_face_box(face) >> apex);
    EXPECT_EQ(point_in_face(apex, face), point_outside);
    face->set_bound(new QEBbox(get_face_box(face) | QEBbox(apex)));
    EXPECT_EQ(point_in_face(apex, face), point_inside);
}

TEST(Containment, ABoundaryThatGoesRoundWithoutEndIsRefused) {
    FACE* const face = first_face(make_spun());
    COEDGE* const side = face->loop()->start();
    surface const& ground = *face->geometry()->equation();
    // The trace climbs to 1e12 in v, some 1.6e11 rounds at 2 pi each. Following it round by round
    // would not end in useful time, so the question has to fail, and api_block hands that failure
    // back as an outcome.
    side->set_geometry(detail::straight_pcurve(ground, {0, 0}, {pi, 1e12}, side->param_range()));
    EXPECT_FALSE(api_block([&] { point_in_face(ground.eval_position({1, 1}), face); }).ok());
}

TEST(Containment, PointsOfBodies) {
    std::vector<point_case> const cases{
        {"block", 0, {1, 1, 1}, point_inside},          {"block", 0, {1, 1, 6}, point_outside},
        {"block", 0, {1, 1, 5}, point_boundary},        {"drilled block", 0, {1, 1, 1}, point_inside},
        {"drilled block", 0, {5, 5, 2}, point_outside}, {"cylinder", 0, {1, 2, 4}, point_inside},
        {"frustum", 0, {0, 0, -1}, point_outside},      {"cone", 0, {0, 5.9, 0}, point_inside},
        {"sphere", 0, {1, 1, 1}, point_inside},         {"sphere", 0, {4.01, 1, 1}, point_outside},
        {"torus", 0, {5, 0, 0}, point_inside},          {"torus", 0, {0, 0, 0}, point_outside},
        {"ring", 0, {0, 0, 0}, point_outside},          {"ring", 0, {5, 0, 0}, point_inside},
        {"grid", 0, {1, 1, -5}, point_outside}};
    for (point_case const& each : cases) {
        BODY* const body = sample(each.sample);
        // Set anew for each row, so that an answer left over from the row before cannot pass for
        // this one.
        point_containment side = point_unknown;
        ASSERT_TRUE(api_point_in_body(each.point, body, side).ok()) << each.sample;
        EXPECT_EQ(side, each.side) << each.sample;

        // Turned inside out, a solid holds everything that was outside.
        if (std::string(each.sample) == "grid" || each.side == point_boundary) continue;
        // The body itself is changed here. Rows that name the same sample again, as the three for
        // the block do, rely on sample() giving a body that has not been turned.
        ASSERT_TRUE(api_reverse_body(body).ok());
        ASSERT_TRUE(api_point_in_body(each.point, body, side).ok()) << each.sample;
        EXPECT_NE(side, each.side) << each.sample << " turned";
    }
}

// Two of its three sides are one face, with a crease at the sharp corner.
BODY* creasedWedge() {
    // The points go in pairs, below and above, along the path (-2, -1), (2, -1), (-1, -0.6).
    // Degree 1 with a knot at u = 1 makes the path turn sharply at the second pair, inside one
    // surface.
    QEBposition const net[] = {{-2, -1, -1}, {-2, -1, 1}, {2, -1, -1}, {2, -1, 1}, {-1, -0.6, -1}, {-1, -0.6, 1}};
    double const along_u[] = {0, 0, 1, 2, 2}, along_v[] = {0, 0, 1, 1};
    int no_pole = 0;
    spline const sides(bs3_surface_from_ctrlpts(1, 0, 0, no_pole, 3, 1, 0, 0, no_pole, 2, net, nullptr, QEBresabs, 5,
                                                along_u, 4, along_v, QEBresnor));
    VERTEX* const corners[] = {vertex_at(net[0]), vertex_at(net[1]), vertex_at(net[4]), vertex_at(net[5])};
    // The lower or upper edge of the creased face is a line of the surface at v = 0 or v = 1, so
    // it has the same bend as the face. Its range 0 to 2 covers both legs of the path.
    auto const border = [&](int top) {
        std::unique_ptr<curve> const line(sides.u_param_line(top));
        return new EDGE(corners[top], corners[2 + top], make_curve(*line), 0, 9, QEBinterval(0, 2));
    };
    EDGE *const low = border(0), *const high = border(1), *const first = line_between(corners[0], corners[1]),
                *const last = line_between(corners[2], corners[3]),
                *const low_back = line_between(corners[2], corners[0]),
                *const high_back = line_between(corners[3], corners[1]);
    // Each of the six edges is used by two faces, once with 0 and once with 1. That opposite use
    // is what closes the solid, so a flag changed in one loop needs its counterpart changed as
    // well.
    BODY* const body = make_body({make_face(sides, {{{low, 0}, {last, 0}, {high, 1}, {first, 1}}}),
                                  make_face(plane(net[0], normalise(QEBvector(-0.4, 1, 0))),
                                            {{{low_back, 0}, {first, 0}, {high_back, 1}, {last, 1}}}),
                                  make_face(plane(net[0], QEBunit_vector(0, 0, -1)), {{{low_back, 1}, {low, 1}}}),
                                  make_face(plane(net[1], QEBunit_vector(0, 0, 1)), {{{high, 0}, {high_back, 0}}})});
    settle_ends({low, high, first, last, low_back, high_back});
    return body;
}

// Rays towards a face may run along others, through seams, poles, creases and the axis.
TEST(Containment, RandomPointsOfBodiesAgreeWithFormulas) {
    using depth = std::function<double(QEBvector const&)>; // negative inside
    // Only the sign of a depth and its smallness near the surface are used. Taking the largest of
    // several distances is enough for that, though beyond a corner it is less than the true
    // distance.
    struct {
        char const* what;
        BODY* body;
        depth depth_of;
    } const cases[] = {
        {"block", make_block({-2, -1, -1}, {2, 1, 1}),
         [](QEBvector const& p) {
             return std::max({std::abs(p.x) - 2, std::abs(p.y) - 1, std::abs(p.z) - 1});
         }},
        {"drilled block", make_drilled_block({-2, -2, -1}, {2, 2, 1}, 1.5),
         [](QEBvector const& p) {
             // The last term turns the hole into outside: it is positive as long as the point is
             // nearer to the axis than 1.5.
             return std::max({std::abs(p.x) - 2, std::abs(p.y) - 2, std::abs(p.z) - 1, 1.5 - std::hypot(p.x, p.y)});
         }},
        {"sphere", make_sphere({0, 0, 0}, 2), [](QEBvector const& p) { return p.len() - 2; }},
        {"torus", make_torus({0, 0, 0}, QEBunit_vector(0, 0, 1), 1.5, 0.7),
         [](QEBvector const& p) { return std::hypot(std::hypot(p.x, p.y) - 1.5, p.z) - 0.7; }},
        {"cone", make_frustum({0, 0, -2}, {0, 0, 4}, 2, 0),
         [](QEBvector const& p) { return std::max(-2 - p.z, std::hypot(p.x, p.y) - 0.5 * (2 - p.z)); }},
        {"cylinder", make_frustum({0, 0, -2}, {0, 0, 4}, 1, 1),
         [](QEBvector const& p) { return std::max(std::abs(p.z) - 2, std::hypot(p.x, p.y) - 1); }},
        {"creased wedge", creasedWedge(),
         [](QEBvector const& p) {
             // Signed distances to the slanting sides, both positive on the far side. For (0,
             // -0.9, 0) they are about -0.65 and -0.17, while the side at y = -1 gives -0.1 and
             // the ends give -1. The largest is -0.1, so the point is inside.
             double const back = (p.y + 1 - 0.4 * (p.x + 2)) / std::hypot(1, 0.4),
                          top = (p.y + 1 + 0.4 / 3 * (p.x - 2)) / std::hypot(1, 0.4 / 3);
             return std::max({std::abs(p.z) - 1, -1 - p.y, back, top});
         }},
    };
    // A fixed seed lets a build repeat its points, so a failure can be found again by its index.
    // The bodies share one sequence, and a case put in front changes the points of those after it.
    std::mt19937 numbers(7);
    std::uniform_real_distribution<double> between(-2.5, 2.5);
    // Level with edges, extremes and the axis, where rays meet most of what is special.
    double const levels[] = {-2, -1, 0, 0.7, 1, 1.5, 2};
    // About one coordinate in three is taken from the levels, so roughly one point in 27 has all
    // three of them there.
    auto const coordinate = [&] { return numbers() % 3 ? between(numbers) : levels[numbers() % std::size(levels)]; };
    for (auto const& each : cases)
        for (int i = 0; i < 500; ++i) {
            QEBvector const p(coordinate(), coordinate(), coordinate());
            double const depth = each.depth_of(p);
            // Within this distance of the surface the answer may rightly be the boundary, which
            // the formulas do not tell apart.
            if (std::abs(depth) < 1e-5) continue;
            point_containment side = point_unknown;
            ASSERT_TRUE(api_point_in_body(QEBposition() + p, each.body, side).ok()) << each.what << " " << i;
            EXPECT_EQ(side, depth < 0 ? point_inside : point_outside)
                << each.what << " at " << p.x << ", " << p.y << ", " << p.z;
        }
}

// One of its walls is a film. Whichever of its faces is asked first, far away is outside.
TEST(Containment, AFilmHidesNoSideOfASolid) {
    // An L whose upright leg is only 1e-6 thick, from x = 1 to x = 1.000001, on a foot that is
    // 0.051 high.
    outline const angle{{1, 0}, {1.457, 0}, {1.457, 0.051}, {1.000001, 0.051}, {1.000001, 0.406}, {1, 0.406}};
    for (std::size_t first = 0; first < angle.size(); ++first) {
        outline turned = angle;
        // Starting the outline at another corner each time changes which side the plate is built
        // from first, and with it the order of the faces.
        std::ranges::rotate(turned, turned.begin() + static_cast<std::ptrdiff_t>(first));
        BODY* const body = make_plate(turned, 0.304);
        ENTITY_LIST faces;
        api_get_faces(body, faces, 0, nullptr);
        for (ENTITY* const each : faces) { // few digits put both sides in one plane
            auto* const face = static_cast<FACE*>(each);
            QEBbox const box = get_face_box(face);
            // Picks the inner side of the film by its box: it is narrow in x and starts at y =
            // 0.051. The outer side starts at 0, the film's top at 0.406, and the upper side of
            // the foot reaches 1.457 in x.
            bool const isInner = box.high().x < 1.1 && box.low().y > 0.05 && box.low().y < 0.1;
            if (isInner) face->set_geometry(make_surface(plane({1, 0, 0}, {1, 0, 0})));
        }
        for (int i = 0; i < 100; ++i) {
            // A hundred steps make one round at distance 3 from the z axis, rising and falling
            // five times, so the plate is looked at from many directions and is never reached.
            double const way = 0.0628 * i;
            QEBposition const far(3 * std::cos(way), 3 * std::sin(way), 2 * std::sin(5 * way));
            point_containment side = point_unknown;
            ASSERT_TRUE(api_point_in_body(far, body, side, 0, nullptr).ok());
            EXPECT_EQ(side, point_outside) << first << " " << i;
        }
    }
}

TEST(Containment, TheBorderIsACoedgeOrAVertex) {
    FACE* const face = faces_of(sample("block")).front();
    ENTITY* border = nullptr;
    EXPECT_FALSE(sg_point_on_boundary({1, 1, 0}, face, border, 0.1));
    ASSERT_TRUE(sg_point_on_boundary({1, 0.05, 0}, face, border, 0.1));
    EXPECT_TRUE(is_COEDGE(border));
    // The vertex is about 0.071 away and both sides are nearer, at 0.05. A vertex within the
    // tolerance must win even so.
    ASSERT_TRUE(sg_point_on_boundary({0.05, 0.05, 0}, face, border, 0.1));
    EXPECT_TRUE(is_VERTEX(border));
}

struct box_case {
    char const* sample;
    QEBposition low, high;
};

TEST(Boxes, BodiesFitExactly) {
    // The axis has length 5, so the disc at the origin reaches 2 * 4 / 5 = 1.6 along x and 2 * 3 /
    // 5 = 1.2 along z. The other end, of radius 1 about (3, 0, 4), gives 3.8 and 4.6 in the same
    // way.
    double const cap = 2 * 4 / 5.0; // how far a disc of radius 2 about the axis (3, 0, 4) reaches along x
    std::vector<box_case> const cases{{"block", {0, 0, 0}, {3, 4, 5}},
                                      {"cylinder", {-1, 0, 3}, {3, 4, 8}},
                                      {"frustum", {-cap, -2, -1.2}, {3.8, 2, 4.6}},
                                      {"sphere", {-2, -2, -2}, {4, 4, 4}},
                                      {"torus", {-7, -7, -2}, {7, 7, 2}},
                                      {"branched wire", {0, -3, 0}, {8, 3, 0}},
                                      {"point", {1, 2, 3}, {1, 2, 3}}};
    for (box_case const& each : cases) {
        ENTITY_LIST list;
        list.add(sample(each.sample));
        QEBposition low, high;
        ASSERT_TRUE(api_get_entity_box(list, nullptr, low, high).ok()) << each.sample;
        EXPECT_LT(low.distance_to_point(each.low), 1e-6) << each.sample;
        EXPECT_LT(high.distance_to_point(each.high), 1e-6) << each.sample;
    }
    // A list without entities has no box. The call must fail, and the corner given by the caller
    // must keep its value.
    QEBposition low(1, 2, 3), high;
    EXPECT_FALSE(api_get_entity_box(ENTITY_LIST(), nullptr, low, high).ok());
    EXPECT_EQ(low.x, 1);
}

TEST(Boxes, AFlatSplineFaceEndsAtItsEdges) {
    // A disc on a patch that stands on a corner.
    plane level({1, 2, 3}, QEBunit_vector(0, 0, 1));
    // Turns the parameter lines by 45 degrees. A box round the disc's parameter rectangle would
    // reach 2.83 from the centre along x and y instead of 2, so the exact box below can only come
    // from the edge.
    level.u_vector = QEBvector(1, 1, 0);
    spline const patch(bs3_surface_make_sur(level, QEBbox({-9, -9, 3}, {9, 9, 3}), QEBresabs));
    VERTEX* const vertex = vertex_at({3, 2, 3});
    ellipse const rim({1, 2, 3}, QEBunit_vector(0, 0, 1), QEBvector(2, 0, 0), 1.0);
    EDGE* const edge = new EDGE(vertex, vertex, make_curve(rim), 0);
    FACE* const disc = new FACE(detail::make_loop({{edge, 0}}), nullptr, make_surface(patch), 0);
    sg_add_pcurves_to_entity(disc);
    QEBposition low, high;
    ASSERT_TRUE(api_get_entity_box(list_of({disc}), nullptr, low, high).ok());
    EXPECT_LT(low.distance_to_point({-1, 0, 3}), 1e-9);
    EXPECT_LT(high.distance_to_point({3, 4, 3}), 1e-9);
}

} // namespace
