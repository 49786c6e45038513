// Random parts whose measures take a sum: free profiles with tips, walls that close at a crease, helices, and round
// parts that are cut across.

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <vector>

#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/pcurves.h"
#include "tests/support/chance.h"
#include "tests/support/random_parts.h"
#include "tests/support/sample_bodies.h"
#include "tests/support/shaping.h"

namespace {

constexpr double pi = std::numbers::pi;
QEBunit_vector const up(0, 0, 1), across(1, 0, 0);

// A cubic of several pieces that share their end poles, 0 to 1 the first one.
struct cubic {
    // Three for each piece and one more: 7 poles make 2 pieces, and the fourth one belongs to
    // both.
    std::vector<QEBposition> poles;

    int pieces() const { return static_cast<int>(poles.size()) / 3; }
    std::vector<double> knots() const {
        // Four equal knots at either end and three at each joint. Two pieces give 0 0 0 0 1 1 1 2
        // 2 2 2, which is 11 knots for 7 poles of degree 3.
        std::vector<double> all{0};
        for (int i = 0; i <= pieces(); ++i) all.insert(all.end(), 3, i);
        all.push_back(pieces());
        return all;
    }
    QEBposition at(double t) const {
        // The very end belongs to the last piece: with 2 pieces, t = 2 gives i = 1 and s = 1, not
        // a third piece that has no poles.
        int const i = std::min(static_cast<int>(t), pieces() - 1);
        double const s = t - i, r = 1 - s, weights[] = {r * r * r, 3 * r * r * s, 3 * r * s * s, s * s * s};
        QEBvector sum;
        for (int k = 0; k < 4; ++k) sum += weights[k] * (poles[3 * i + k] - QEBposition());
        return QEBposition() + sum;
    }
    EDGE* edge(VERTEX* from, VERTEX* to) const {
        auto const all = knots();
        bs3_curve_def* const shape =
            bs3_curve_from_ctrlpts(3, 0, from == to, 0, static_cast<int>(poles.size()), poles.data(), nullptr,
                                   QEBresabs, static_cast<int>(all.size()), all.data(), QEBresnor);
        return new EDGE(from, to, make_curve(intcurve(shape, 0.0)), 0, 9, QEBinterval(0.0, pieces()));
    }
};

// Straight from one to the other.
spline ruled(cubic const& from, cubic const& to) {
    // The pole across runs fastest, so v is 0 on `from` and 1 on `to`. Both need the same number
    // of poles, and the knots of `from` serve for both.
    std::vector<QEBposition> net;
    for (std::size_t i = 0; i < from.poles.size(); ++i) net.insert(net.end(), {from.poles[i], to.poles[i]});
    std::vector<double> const knots = from.knots();
    double const straight[] = {0, 0, 1, 1};
    int u_pole = 0, v_pole = 0;
    return spline(bs3_surface_from_ctrlpts(3, 0, -1, u_pole, static_cast<int>(from.poles.size()), 1, 0, 0, v_pole, 2,
                                           net.data(), nullptr, QEBresabs, static_cast<int>(knots.size()), knots.data(),
                                           4, straight, QEBresnor));
}

// Its area, and the volume of the cone from the origin to it.
measures ruled_measures(cubic const& from, cubic const& to) {
    // Midpoint sum over small patches. Each is the cross product of a chord along the curve and
    // one row's share of the way across: its length is the area, and a third of its dot product
    // with the position is the signed volume of the cone from the origin. The volumes add up to
    // that of the body only if `from`, `to` and the curve's direction make the patches point
    // outwards.
    int constexpr steps = 3000, rows = 20;
    measures sum{0, 0};
    for (int i = 0; i < steps; ++i) {
        double const t = (i + 0.5) / steps * from.pieces(), e = 0.5 / steps * from.pieces();
        for (int j = 0; j < rows; ++j) {
            double const v = (j + 0.5) / rows;
            auto const at = [&](double u) { return from.at(u) + v * (to.at(u) - from.at(u)); };
            QEBvector const patch = (at(t + e) - at(t - e)) * ((1.0 / rows) * (to.at(t) - from.at(t)));
            sum.area += patch.len();
            sum.volume += dot(at(t) - QEBposition(), patch) / 3;
        }
    }
    return sum;
}

// Adds up a fan of triangles from the first corner as vectors, so that a hollow outline comes out
// right, too. The order of the corners decides where the normal points, hence they must run the
// same way round as the ring, anticlockwise seen from outside.
FACE* flat(std::vector<detail::loop_side> const& ring, std::vector<QEBposition> const& corners, measures& sum) {
    QEBvector twice;
    for (std::size_t i = 1; i + 1 < corners.size(); ++i)
        twice += (corners[i] - corners[0]) * (corners[i + 1] - corners[0]);
    sum.area += twice.len() / 2;
    sum.volume += dot(corners[0] - QEBposition(), twice) / 6;
    return make_face(plane(corners[0], normalise(twice)), {ring});
}

// Drops and eggs: a free profile from the axis back to it.
random_part drop(unsigned seed) {
    chance any(seed);
    // Without lift the profile's two middle points are level with its ends. With it the heights
    // are 0, 1/4, 1 and 5/4 of the length, which slants the profile at both ends.
    double const r = any.size(3, 30), length = any.size(3, 40), lift = any.once_in(2) ? 0 : length / 4;
    outline const shape{{0, 0, 0, {{{r, lift}, {any.size(3, 30), length}}}}, {0, length + lift}};
    return placed(any, make_turned(shape), turned_measures(shape));
}

// Its skin is one face, which closes at the sharp rear edge.
random_part wing(unsigned seed) {
    chance any(seed);
    double const chord = any.size(50, 300), span = any.size(100, 2000), thick = any.between(0.08, 0.2);
    cubic ribs[2];
    VERTEX* rear[2];
    EDGE* rims[2];
    std::vector<QEBposition> outlines[2];
    for (int const i : {0, 1}) {
        double const size = i ? chord * any.between(0.4, 1) : chord, sweep = i * any.between(0, 0.3) * span;
        // Two pieces that begin and end at the rear. The handles at the nose (0, 0) lie opposite
        // each other, so it is smooth there. Those at the rear do not, which leaves the crease.
        double const shape[][2] = {{1, 0}, {0.6, thick}, {0, thick}, {0, 0}, {0, -thick}, {0.5, -thick / 10}, {1, 0}};
        for (auto const& [x, y] : shape) ribs[i].poles.push_back({sweep + size * x, size * y, i * span});
        rear[i] = vertex_at(ribs[i].poles[0]);
        rims[i] = ribs[i].edge(rear[i], rear[i]);
        // Parameters 0 to 1.9995: the start is not repeated as a last corner.
        for (int k = 0; k < 4000; ++k) outlines[i].push_back(ribs[i].at(k / 2000.0));
    }
    EDGE* const seam = line_between(rear[0], rear[1]);
    // The seam occurs twice, up and down, because the skin meets itself there. A second number of
    // 1 means that the edge is run backwards.
    FACE* const skin = make_face(ruled(ribs[0], ribs[1]), {{{rims[0], 0}, {seam, 0}, {rims[1], 1}, {seam, 1}}});
    sg_add_pcurves_to_entity(skin);
    measures sum = ruled_measures(ribs[0], ribs[1]);
    // The lower end looks down, so its outline and its rim are both turned round. The upper one
    // keeps the direction of the rib.
    std::reverse(outlines[0].begin(), outlines[0].end());
    std::vector<FACE*> const faces{skin, flat({{rims[0], 1}}, outlines[0], sum),
                                   flat({{rims[1], 0}}, outlines[1], sum)};
    settle_ends({rims[0], rims[1]});
    return placed(any, make_body(faces), sum);
}

// A triangle along a helix, as threads and springs are.
random_part coil(unsigned seed) {
    chance any(seed);
    // The triangle's corners lie on a circle of this radius `half`. It is at most 0.7 of a pitch
    // high, so neighbouring turns stay apart, and with 3 - 0.35 * 6 = 0.9 at the least it does not
    // reach the axis.
    double const radius = any.size(3, 20), pitch = any.size(2, 6), turns = any.between(0.6, 3), half = 0.35 * pitch;
    // No piece spans more than 30 degrees: 0.6 turns give 7.2, hence 8 pieces of 27.
    int const steps = static_cast<int>(std::ceil(12 * turns));
    double const step = 2 * pi * turns / steps;
    std::array<cubic, 3> lines;
    std::array<VERTEX*, 3> starts, ends;
    std::array<EDGE*, 3> rails, first, last;
    for (int i = 0; i < 3; ++i) {
        double const turn = 2 * pi * i / 3 + 0.3, r = radius + half * std::cos(turn), z = half * std::sin(turn);
        for (int k = 0; k <= steps; ++k) {
            double const c = std::cos(k * step), s = std::sin(k * step);
            QEBposition const at(r * c, r * s, z + pitch * k * step / (2 * pi));
            // The handle of a cubic is a third of the derivative times the step. Both neighbours
            // of a joint use the same one, so the pieces join smoothly. What is measured later is
            // this cubic, not the exact helix.
            QEBvector const way = (step / 3) * QEBvector(-r * s, r * c, pitch / (2 * pi));
            if (k > 0) lines[i].poles.push_back(at - way);
            lines[i].poles.push_back(at);
            if (k < steps) lines[i].poles.push_back(at + way);
        }
        starts[i] = vertex_at(lines[i].poles.front());
        ends[i] = vertex_at(lines[i].poles.back());
        rails[i] = lines[i].edge(starts[i], ends[i]);
    }
    measures sum{0, 0};
    std::vector<FACE*> faces;
    for (int i = 0; i < 3; ++i) {
        first[i] = line_between(starts[i], starts[(i + 1) % 3]);
        last[i] = line_between(ends[i], ends[(i + 1) % 3]);
    }
    for (int i = 0; i < 3; ++i) {
        // Out along one rail, over the end, back along the next rail and over the start. Each rail
        // thus serves two walls in opposite directions, and the walls look outwards.
        int const next = (i + 1) % 3;
        faces.push_back(
            make_face(ruled(lines[i], lines[next]), {{{rails[i], 0}, {last[i], 0}, {rails[next], 1}, {first[i], 1}}}));
        sg_add_pcurves_to_entity(faces.back());
        measures const wall = ruled_measures(lines[i], lines[next]);
        sum = {sum.area + wall.area, sum.volume + wall.volume};
    }
    auto const corner = [&](int i, bool atEnd) { return atEnd ? lines[i].poles.back() : lines[i].poles.front(); };
    // The start looks back along the helix and the end forwards, so the corners of one run 0, 1, 2
    // and those of the other 0, 2, 1.
    faces.push_back(flat({{first[0], 0}, {first[1], 0}, {first[2], 0}},
                         {corner(0, false), corner(1, false), corner(2, false)}, sum));
    faces.push_back(
        flat({{last[2], 1}, {last[1], 1}, {last[0], 1}}, {corner(0, true), corner(2, true), corner(1, true)}, sum));
    settle_ends({rails[0], rails[1], rails[2]});
    return placed(any, make_body(faces), sum);
}

// A shaft with a bore from side to side.
random_part cross_drilled(unsigned seed) {
    chance any(seed);
    // The bore stays narrower than the shaft, and the length leaves at least 2.5 between each
    // mouth and the nearer end.
    double const radius = any.size(5, 30), r = radius * any.between(0.1, 0.9), length = 2 * r + any.size(5, 60);
    int constexpr steps = 400;
    EDGE *rims[2], *mouths[2];
    for (int const i : {0, 1}) {
        rims[i] = make_circle({0, 0, (i - 0.5) * length}, up, QEBvector(0, radius, 0));
        std::vector<QEBposition> round;
        for (int k = 0; k <= steps; ++k) {
            // The remainder makes the last point exactly the first one, so that the curve closes.
            double const turn = 2 * pi * (k % steps) / steps, y = -r * std::sin(turn);
            // On both cylinders at once: y and z keep the distance r from the bore's axis, and x
            // is what the shaft's radius then leaves.
            round.emplace_back((i ? -1 : 1) * std::sqrt(radius * radius - y * y), y, r * std::cos(turn));
        }
        // At the start y falls while x and z stand still, on either side. The same direction at
        // both ends closes the curve without a kink.
        QEBvector const way(0, -1, 0);
        intcurve const shape(bs3_curve_interp(steps + 1, round.data(), way, way, 0.0), 0.0);
        VERTEX* const vertex = vertex_at(round[0]);
        mouths[i] = new EDGE(vertex, vertex, make_curve(shape), 0, 9, shape.param_range());
    }
    EDGE* const seam = line_between(rims[0]->start(), rims[1]->start());
    EDGE* const inner = line_between(mouths[1]->start(), mouths[0]->start());
    cone const outside(ellipse({0, 0, 0}, up, QEBvector(0, radius, 0), 1.0), 0.0, 1.0);
    cone const inside(ellipse({0, 0, 0}, across, QEBvector(0, 0, r), 1.0), 0.0, 1.0);
    // Each mouth is run one way in the shaft's face and the other way in the bore's. The seam of
    // the shaft lies at y = radius, which no mouth reaches. The last 1 turns the bore's face
    // round, as its outside is towards the axis.
    std::vector<FACE*> const faces{
        make_face(outside, {{{rims[0], 0}, {seam, 0}, {rims[1], 1}, {seam, 1}}, {{mouths[0], 1}}, {{mouths[1], 0}}}),
        make_face(inside, {{{inner, 0}, {mouths[0], 0}, {inner, 1}, {mouths[1], 1}}}, 1),
        make_face(plane({0, 0, -0.5 * length}, -up), {{{rims[0], 1}}}),
        make_face(plane({0, 0, 0.5 * length}, up), {{{rims[1], 0}}})};
    settle_ends({rims[0], rims[1], mouths[0], mouths[1]});
    measures sum{2 * pi * radius * (length + radius), pi * radius * radius * length};
    for (int k = 0; k < steps; ++k) { // round the bore
        double const turn = 2 * pi * (k + 0.5) / steps, part = 2 * pi / steps, z = r * std::cos(turn);
        double const reach = std::sqrt(radius * radius - std::pow(r * std::sin(turn), 2));
        // Adds a strip of the bore's wall, 2 * reach long, and takes off what both mouths cut out
        // of the shaft's skin. There a strip of width |z| * part across the bore is longer on the
        // round skin by radius / reach. As r is at most 0.9 of the radius, reach does not come
        // near 0.
        sum.area += part * (2 * r * reach - 2 * z * z * radius / reach);
        sum.volume -= part * 2 * z * z * reach;
    }
    return placed(any, make_body(faces), sum);
}

// A ball with flats: its face has holes alone, and no seam.
random_part flattened_ball(unsigned seed) {
    chance any(seed);
    double const radius = any.size(3, 40);
    measures sum{4 * pi * radius * radius, 4 * pi / 3 * radius * radius * radius};
    std::vector<FACE*> faces;
    std::vector<EDGE*> rims;
    std::vector<std::vector<detail::loop_side>> holes;
    QEBunit_vector const ways[] = {up, across, {0, 1, 0}, -across, {0, -1, 0}, -up};
    int const first = any.below(6);
    // One to six flats. As i takes different values from 1 to 6, no direction comes twice.
    for (int i = 1 + any.below(6); i > 0; --i) {
        QEBunit_vector const& way = ways[(first + i) % 6];
        // Flats at right angles would touch at 0.707 of the radius, so from 0.75 on their rims
        // stay apart.
        double const off = radius * any.between(0.75, 0.97), r = std::sqrt(radius * radius - off * off);
        QEBposition const centre = QEBposition() + off * way;
        // Each direction has a single component that is not 0, and moving it on by one place gives
        // a vector square to it.
        rims.push_back(make_circle(centre, way, r * QEBvector(way.y, way.z, way.x))); // to the side
        faces.push_back(make_face(plane(centre, way), {{{rims.back(), 0}}}));
        holes.push_back({{rims.back(), 1}});
        // The disc comes and the cap goes. For radius 10 and off 8 the disc has 36 pi and the cap
        // 40 pi, so 4 pi of area are lost.
        sum.area += pi * r * r - 2 * pi * radius * (radius - off);
        sum.volume -= pi / 3 * std::pow(radius - off, 2) * (2 * radius + off);
    }
    faces.push_back(make_face(sphere({0, 0, 0}, radius), holes));
    settle_ends(rims);
    return placed(any, make_body(faces), sum);
}

} // namespace

std::vector<random_kind> const& free_form_kinds() {
    static std::vector<random_kind> const kinds{{"drop", drop},
                                                {"wing", wing},
                                                {"coil", coil},
                                                {"cross-drilled", cross_drilled},
                                                {"flattened ball", flattened_ball}};
    return kinds;
}
