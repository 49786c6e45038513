/*
 * Measures faces and bodies whose area or volume follows from a formula, and holds both the result
 * and the accuracy reported with it to that formula. The builders make plates and sheets with
 * creases, corners and waves in awkward places, going from curve and vertices to edge, loop, face
 * and shell, since each step takes what the one before made. Areas come from api_ent_area,
 * directly or through area_of, and volumes from detail::enclosed_volume. The bounds are relative
 * to the expected value except for the half balls, where they grow with the distance by which the
 * arcs miss the poles.
 */
#include <cmath>
#include <map>
#include <memory>
#include <numbers>

#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/tolerance.h"
#include "tests/platform/kernel/modelling/bodies.h"
#include "tests/support/real_parts.h"
#include "tests/support/shaping.h"

namespace {

double constexpr pi = std::numbers::pi;

TEST(Areas, FollowTheFormulas) {
    // The formulas give the sizes away: the drilled block is 10 x 10 x 4 with a hole of radius 2,
    // so two faces of 100 - 4 pi, four sides of 40 and a wall of 2 pi * 2 * 4. The frustum has
    // radii 1 and 2 and height 5, hence the slant sqrt(26).
    std::map<std::string, double> const expected{{"block", 94.0},
                                                 {"drilled block", 2 * (100 - 4 * pi) + 160 + 16 * pi},
                                                 {"cylinder", 20 * pi + 8 * pi},
                                                 {"frustum", 3 * pi * std::sqrt(26.0) + 5 * pi},
                                                 {"cone", 2 * pi * std::sqrt(40.0) + 4 * pi},
                                                 {"sphere", 36 * pi},
                                                 {"torus", 40 * pi * pi},

                                                 {"tolerant block", 600.0},
                                                 {"branched wire", 0.0}};
    // The bound is a share of the area, so the wire, which has no faces, must give exactly 0.
    for (auto const& [name, area] : expected) EXPECT_NEAR(area_of(sample(name)), area, 1e-3 * area) << name;
}

// A folded sheet over [0, 4] x [0, 1]: up to u = 1.3, where it has its crease, and down.
BODY* foldedSheet() {
    double const peak = 1.3;
    QEBposition const net[] = {{0, 0, 0}, {0, 1, 0}, {peak, 0, 2}, {peak, 1, 2}, {4, 0, 0}, {4, 1, 0}};
    // Degree 1 takes two more knots than poles. The inner knot equals the x of the middle poles,
    // so u is x and the crease lies at u = 1.3, away from the middle of the range.
    double const along_u[] = {0, 0, peak, 4, 4}, along_v[] = {0, 0, 1, 1};
    int no_pole = 0;
    return make_sheet(spline(bs3_surface_from_ctrlpts(1, 0, 0, no_pole, 3, 1, 0, 0, no_pole, 2, net, nullptr, QEBresabs,
                                                      5, along_u, 4, along_v, QEBresnor)),
                      QEBpar_box(QEBinterval(0, 4), QEBinterval(0, 1)));
}

// A plate whose one edge is a zigzag with its corners at odd places.
BODY* zigzagPlate() {
    QEBposition const points[] = {{0, 0, 0}, {1, 1, 0}, {2, 0, 0}, {3.1, 2, 0}, {4, 0, 0}};
    // The corners sit at 0.17, 0.31 and 0.83, which repeated halving of [0, 1] never hits. The
    // knots have no relation to x, so the speed along the edge jumps at the corners too.
    double const knots[] = {0, 0, 0.17, 0.31, 0.83, 1, 1};
    bs3_curve_def* const zigzag =
        bs3_curve_from_ctrlpts(1, 0, 0, 0, 5, points, nullptr, QEBresabs, 7, knots, QEBresnor);
    VERTEX *const from = vertex_at(points[0]), *const to = vertex_at(points[4]);
    EDGE* const edge =
        new EDGE(from, to, make_curve(intcurve(new exact_int_cur(zigzag, 0.0))), 0, 9, QEBinterval(0.0, 1.0));
    VERTEX *const right = vertex_at({4, -3, 0}), *const left = vertex_at({0, -3, 0});
    // The zigzag runs from left to right along the top, so it is taken in reverse to make the loop
    // run counter-clockwise about the plane's normal +z.
    LOOP* const loop = detail::make_loop(
        {{edge, 1}, {line_between(from, left), 0}, {line_between(left, right), 0}, {line_between(right, to), 0}});
    FACE* const face = new FACE(loop, nullptr, make_surface(plane({0, 0, 0}, {0, 0, 1})), 0);
    return detail::body_of(new SHELL(face));
}

// Its edge runs a turn beyond the range in which its curve knows its corners.
BODY* twelveSidedPlate() {
    std::vector<QEBposition> corners;
    std::vector<double> knots{0.0};
    for (int i = 0; i <= 12; ++i) {
        // The remainder makes the thirteenth corner equal to the first bit for bit, which sin(2
        // pi) would not, so that the periodic curve closes.
        corners.emplace_back(std::cos(i % 12 * pi / 6), std::sin(i % 12 * pi / 6), 0);
        knots.push_back(i);
    }
    knots.push_back(12.0);
    intcurve const border(bs3_curve_from_ctrlpts(1, 0, bs_periodic, bs_periodic, 13, corners.data(), nullptr, QEBresabs,
                                                 15, knots.data(), QEBresnor),
                          0.0);
    // The corners inside this range are at 8 to 19, but the knots end at 12: those from 13 on are
    // found only by adding the period. Both ends are the same place between two corners, so one
    // vertex serves for both.
    QEBinterval const turn(7.7, 19.7);
    VERTEX* const vertex = vertex_at(border.eval_position(turn.low()));
    EDGE* const edge = new EDGE(vertex, vertex, make_curve(border), 0, 9, turn);
    FACE* const face = new FACE(detail::make_loop({{edge, 0}}), nullptr, make_surface(plane({0, 0, 0}, {0, 0, 1})), 0);
    return detail::body_of(new SHELL(face));
}

// A plate 3 wide, with a cubic over 13 spans for its one edge. Its poles stand so that x is the parameter itself: what
// each adds to the area is a quarter of the way over which it counts.
struct WavyPlate {
    BODY* body;
    // The rectangle below y = 0. The constructor adds to it what lies under the wave, pole by
    // pole.
    double area = 3 * 13;

    WavyPlate() {
        // Three zeros, the whole numbers 0 to 13 and three times 13 make 20 knots, which is what
        // 16 poles of degree 3 need. They must be complete before the loop below reads up to
        // knots[i + 4].
        std::vector<double> knots(3, 0.0);
        for (int i = 0; i <= 13; ++i) knots.push_back(i);
        knots.insert(knots.end(), 3, 13.0);
        std::vector<QEBposition> poles;
        for (int i = 0; i < 16; ++i) {
            double const height = i == 15 ? 0 : i * i % 5;
            poles.emplace_back((knots[i + 1] + knots[i + 2] + knots[i + 3]) / 3, height, 0);
            // For example, pole 2 has height 4 and counts from knots[2] = 0 to knots[6] = 3, so it
            // adds 4 * 3 / 4 = 3.
            area += height * (knots[i + 4] - knots[i]) / 4;
        }
        VERTEX *const from = vertex_at(poles.front()), *const to = vertex_at(poles.back());
        bs3_curve_def* const wave = bs3_curve_from_ctrlpts(3, 0, 0, 0, int(poles.size()), poles.data(), nullptr,
                                                           QEBresabs, int(knots.size()), knots.data(), QEBresnor);
        EDGE* const edge = new EDGE(from, to, make_curve(intcurve(wave, 0.0)), 0, 9, QEBinterval(0.0, 13.0));
        VERTEX *const right = vertex_at({13, -3, 0}), *const left = vertex_at({0, -3, 0});
        LOOP* const loop = detail::make_loop(
            {{edge, 1}, {line_between(from, left), 0}, {line_between(left, right), 0}, {line_between(right, to), 0}});
        body = detail::body_of(new SHELL(new FACE(loop, nullptr, make_surface(plane({0, 0, 0}, {0, 0, 1})), 0)));
    }
};

TEST(Areas, TellTheAccuracyThatTheyReached) {
    WavyPlate const wavy;
    struct {
        char const* what;
        BODY* body;
        // Plates are summed from simple pieces: below the zigzag lie 4 x 3 = 12 and two triangles
        // of areas 1 and 2, and a regular polygon of twelve corners and radius 1 has 12 * sin(30
        // degrees) / 2 = 3.
        double area;
    } const cases[] = {
        {"crease in a face", foldedSheet(), std::hypot(1.3, 2) + std::hypot(2.7, 2)},
        {"corners in an edge", zigzagPlate(), 12 + 1 + 2},
        {"waves in an edge", wavy.body, wavy.area},
        {"corners a turn further on", twelveSidedPlate(), 3},
        {"sphere", make_sphere({1, 1, 1}, 3), 36 * pi},
        {"torus", make_torus({0, 0, 0}, {0, 0, 1}, 5, 2), 40 * pi * pi},
        {"cylinder", make_frustum({1, 2, 3}, {0, 0, 5}, 2, 2), 28 * pi},
    };
    for (auto const& [what, body, expected] : cases)
        for (double const wanted : {1e-3, 1e-6, 1e-9}) {
            // Starting below zero makes a call that leaves the accuracy unset fail the check for
            // at least 0.
            double area = 0.0, achieved = -1.0;
            EXPECT_TRUE(api_ent_area(body, wanted, area, achieved).ok());
            EXPECT_LE(achieved, wanted) << what;
            EXPECT_GE(achieved, 0.0) << what;
            // The true error has to stay within the accuracy that was reported, not merely within
            // the one asked for. The 1e-12 leaves room for rounding when that accuracy is near
            // zero.
            EXPECT_NEAR(area, expected, (achieved + 1e-12) * expected) << what << ", " << wanted;
        }
}

// One high along u, and along v as many waves as it has spans.
spline wavyWall(int spans) {
    std::vector<QEBposition> poles;
    std::vector<double> knots{0, 0, 0};
    // The poles go row by row: v runs fastest, and the second row repeats the first one unit
    // higher. That makes the wall upright and straight along u.
    for (double const height : {0.0, 1.0})
        for (int i = 0; i < spans + 3; ++i) poles.emplace_back(i, i * i % 5, height);
    for (int i = 0; i <= spans; ++i) knots.push_back(i);
    knots.insert(knots.end(), 3, spans);
    double const up[] = {0, 0, 1, 1};
    int none = 0;
    return spline(bs3_surface_from_ctrlpts(1, 0, bs_open, none, 2, 3, 0, bs_open, none, spans + 3, poles.data(),
                                           nullptr, QEBresabs, 4, up, int(knots.size()), knots.data(), QEBresnor));
}

void expectWallsOwnArea(spline const& wall, double to) {
    std::unique_ptr<curve> const foot(wall.v_param_line(0.0));
    // The wall is upright and one high, so its area is the length of its foot times 1. No closed
    // formula for the wave is needed.
    double const length = foot->length(0.0, to);
    BODY* const part = make_sheet(wall, QEBpar_box(QEBinterval(0.0, 1.0), QEBinterval(0.0, to)));
    double area = 0.0, achieved = 0.0;
    EXPECT_TRUE(api_ent_area(part, 1e-5, area, achieved).ok());
    EXPECT_NEAR(area, length, 2e-5 * length) << to;
}

// Halves of a border may confirm each other though both are wrong. Of so many parts of a wavy wall some would do so,
// and so would the halves of a long one.
TEST(Areas, AreNotRightByChance) {
    spline const wall = wavyWall(9), longWall = wavyWall(1140);
    // About 800 end points, each of which shifts the places where the border gets divided.
    for (double to = 1.0; to < 9.0; to += 0.01) expectWallsOwnArea(wall, to);
    for (double const to : {777.7, 1000.0, 1140.0}) expectWallsOwnArea(longWall, to);
}

// Half balls between two arcs that pass beside the poles. Their vertices lie on the arcs or on the poles.
TEST(Areas, LoopsGoRoundThePolesThatTheirEdgesMiss) {
    sphere const ball({0, 0, 0}, 2.0);
    for (double const off : {0.0, 3e-6, 1e-5, 1e-4, 1e-2})
        for (bool const meet : {true, false}) {
            // The offset leans out of the arc's plane and also a little along it, so that the arc
            // passes the pole on neither axis.
            QEBvector const by(0.3 * off, off, 0.0);
            ellipse const rim(QEBposition() + by, QEBunit_vector(0, 1, 0), QEBvector(0, 0, 2), 1.0);
            // With `meet` the vertices are the ends of the arcs. Without it they are the poles
            // themselves, up to about 0.01 away from the arcs.
            VERTEX *const top = vertex_at(meet ? rim.eval_position(0) : QEBposition(0, 0, 2)),
                          *const foot = vertex_at(meet ? rim.eval_position(pi) : QEBposition(0, 0, -2));
            EDGE* const down = new EDGE(top, foot, make_curve(rim), 0, 9, QEBinterval(0.0, pi));
            EDGE* const up = new EDGE(foot, top, make_curve(rim), 0, 9, QEBinterval(pi, 2 * pi));
            // The rest uses the same two edges in the opposite order and sense, so the two faces
            // cover the ball of area 16 pi between them.
            FACE *const half = make_face(ball, {{{down, 0}, {up, 0}}}), *const rest =
                                                                            make_face(ball, {{{up, 1}, {down, 1}}});
            settle_ends({down, up});
            EXPECT_NEAR(area_of(half), 8 * pi, 16 * pi * off + 1e-6) << off << ' ' << meet;
            EXPECT_NEAR(area_of(rest), 8 * pi, 16 * pi * off + 1e-6) << off << ' ' << meet;
        }
}

// Half a ball whose seam runs a hair past the pole: there its trace goes half round the ball between any two places.
TEST(Areas, VolumesKeepToTheFormulaWhereASeamPassesAPole) {
    double const r = 16.5;
    for (double const past : {1.2e-5, 1e-4, 1e-3}) {
        // The middle corner's third number bends the way to the next into a quarter circle: tan(pi
        // / 8) is the tangent of a quarter of its right angle.
        BODY* const body = make_turned({{0, 0}, {r, 0, std::tan(pi / 8)}, {0, r}});
        for (EDGE* edge : edges_of(body)) {
            // Only the seam has both its coedges in one loop. The edges come as a separate vector,
            // so replacing one does not disturb the walk.
            if (edge->coedge()->loop() != edge->coedge()->partner()->loop()) continue;
            QEBinterval const range = edge->param_range();
            // The parameter is an angle, so a length along the arc is divided by the radius. The
            // range has to grow before the edge turns tolerant, as the traces are made for the
            // range it has then.
            edge->set_param_range(QEBinterval(range.low(), range.high() + past / r));
            TEDGE* with_traces = nullptr;
            ASSERT_TRUE(api_replace_edge_with_tedge(edge, with_traces).ok());
        }
        double const volume = 2 * pi * r * r * r / 3;
        EXPECT_NEAR(detail::enclosed_volume(body, 1e-6), volume, 1e-5 * volume) << past;
    }
}

TEST(Areas, SoDoVolumes) {
    std::map<std::string, double> const expected{{"block", 60.0},
                                                 {"drilled block", 400.0 - 16 * pi},
                                                 {"touching blocks", 2.0},
                                                 {"cylinder", 20 * pi},
                                                 {"frustum", 5 * pi * 7 / 3},
                                                 {"cone", 8 * pi},
                                                 {"sphere", 36 * pi},
                                                 {"torus", 40 * pi * pi}};
    for (auto const& [name, volume] : expected) {
        BODY* const body = sample(name);
        EXPECT_NEAR(detail::enclosed_volume(body, 1e-6), volume, 1e-5 * volume) << name;
        // The volume carries a sign: a body turned inside out encloses the same amount, counted
        // negative.
        api_reverse_body(body);
        EXPECT_NEAR(detail::enclosed_volume(body, 1e-6), -volume, 1e-5 * volume) << name;
    }
    for (real_part const& part : real_parts()) {
        BODY* const body = part.make();
        EXPECT_NEAR(detail::enclosed_volume(body, 1e-6), part.volume, 1e-5 * part.volume) << part.name;
        EXPECT_NEAR(area_of(body), part.area, 1e-3 * part.area) << part.name;
    }
}

} // namespace
