/*
 * Builds solids from a seed and pairs them with an area and a volume worked out by formula,
 * independently of the modeller. Prisms, drilled plates, shafts, balls and rings start as an
 * outline, which goes both to make_plate or make_turned for the body and to plate_measures or
 * turned_measures for the numbers. The filleted block is sewn together through corner_net, and the
 * crossing is assembled from its four edges. Each maker seeds its own chance and passes it on to
 * placed, so the order of the draws is part of the result: a draw added or moved changes what an
 * existing seed gives. random_kinds lists the makers by name, first as they are and then with
 * their bodies passed through ofSplines.
 */
#include "tests/support/random_parts.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <numbers>
#include <utility>

#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/modelling/editing.h"
#include "tests/support/chance.h"
#include "tests/support/sample_bodies.h"
#include "tests/support/shaping.h"
#include "tests/support/spline_bodies.h"

namespace {

constexpr double pi = std::numbers::pi;
// A bend is the tangent of a quarter of the angle swept, so a turn of pi / 2 gives tan(pi / 8),
// about 0.414, and a half turn gives 1. A negative bend turns to the right.
double const quarter = std::tan(pi / 8); // the bend of a quarter turn to the left

random_part turned(chance& any, outline const& shape) {
    return placed(any, make_turned(shape), turned_measures(shape));
}

// Lines, arcs and free curves round a middle.
random_part prism(unsigned seed) {
    chance any(seed);
    outline shape;
    int const corners = 4 + any.below(5);
    double const size = any.between(10, 60), height = any.size(2, 50);
    for (int i = 0; i < corners; ++i) {
        // The jitter is at most 0.15 of a step either way, so neighbours stay at least 0.7 of a
        // step apart and the corners keep their counter-clockwise order, which leaves the material
        // on the left.
        double const angle = 2 * pi * (i + any.between(-0.15, 0.15)) / corners, reach = size * any.between(0.8, 1);
        shape.push_back({reach * std::cos(angle), reach * std::sin(angle), any.once_in(2) ? any.bend() : 0});
    }
    // A second pass, because the poles depend on the next corner, which has to exist first. Sides
    // that already have a bend keep it.
    for (int i = 0; i < corners; ++i) {
        outline_corner& from = shape[i];
        outline_corner const& to = shape[(i + 1) % corners];
        if (from.bend != 0 || !any.once_in(3)) continue;
        double const dx = to.x - from.x, dy = to.y - from.y;
        for (double const along : {0.3, 0.7}) {
            double const off = any.between(-0.1, 0.1);
            // Moves the pole square to the chord by at most a tenth of its length: (-dy, dx) is
            // the chord turned a quarter to the left. Both poles stay near the chord, so the curve
            // cannot stray far from it.
            from.poles.push_back({from.x + along * dx - off * dy, from.y + along * dy + off * dx});
        }
    }
    return placed(any, make_plate(shape, height), plate_measures(shape, height));
}

// A plate with rounded corners, and holes of every kind in a grid.
random_part drilled(unsigned seed) {
    chance any(seed);
    int const columns = 1 + any.below(3), rows = 1 + any.below(2);
    // The ranges fit together. A hole reaches at most 4 + 2 = 6 from its middle and the narrowest
    // cell gives it 8, so holes meet neither each other nor the edge. The deepest blind hole takes
    // 2 + 3 + 4 = 9 of a plate that is at least 10 high. Widen one range only with the others in
    // mind.
    double const grid = any.size(16, 30), height = any.size(10, 30), r = any.size(2, 5), bend = std::tan(pi / 8);
    double const a = columns * grid, b = rows * grid;
    outline const square{{0, 0}, {a, 0}, {a, b}, {0, b}};
    outline const rounded{{r, 0},     {a - r, 0, bend}, {a, r},     {a, b - r, bend},
                          {a - r, b}, {r, b, bend},     {0, b - r}, {0, r, bend}};
    outline const& shape = any.once_in(2) ? square : rounded;
    std::vector<bore> bores;
    for (int i = 0; i < columns * rows; ++i) {
        bore hole{(i % columns + 0.5) * grid, (i / columns + 0.5) * grid, any.size(1, 4)};
        if (any.once_in(3)) hole.sink = any.size(0.5, 2);
        // Where this is skipped the depth keeps its default, and wall_of takes a depth that is not
        // above zero as a hole right through.
        if (!any.once_in(3)) {
            hole.depth = hole.sink + any.size(1, 3);
            switch (any.below(3)) {
            case 0: break;
            case 1: hole.tip = hole.radius * std::tan(pi / 180 * 31); break; // as a drill leaves it
            // A round end as deep as the hole is wide from its middle. The bend is negative
            // because wall_of runs from the top down, so the way from the wall to the axis turns
            // to the right.
            default: hole.tip = hole.radius, hole.bend = -quarter;
            }
        }
        bores.push_back(hole);
    }
    return placed(any, make_plate(shape, height, bores), plate_measures(shape, height, bores));
}

// A shaft with shoulders, slopes, rounded and free stretches, tips, or a bore from end to end.
random_part shaft(unsigned seed) {
    chance any(seed);
    // The bore is at most 5, while the outer corners lie at 7 or more and poles pull in by at most
    // 1, so the outer wall never reaches the bore.
    double const bore = any.once_in(3) ? any.size(2, 5) : 0;
    double y = 0, x = any.size(7, 15);
    outline shape{{bore, 0}};
    // Lifting the first shoulder off y = 0 makes the first side a cone that starts at a point on
    // the axis. Without the lift that side is a flat end.
    if (bore == 0 && any.once_in(2)) y = any.size(2, 10); // a tip
    for (int steps = 2 + any.below(4); steps > 0; --steps) {
        shape.push_back({x, y});
        // Each step adds two corners, (x, y) and (next, y + rise). The side between them may be
        // curved; the side that leads on to the next step is a flat shoulder.
        double const rise = any.size(4, 20), next = any.once_in(2) ? x : any.size(7, 15);
        switch (any.below(4)) {
        case 0: shape.back().bend = any.bend(); break;
        case 1:
            shape.back().poles = {{x + any.between(-1, 1), y + 0.3 * rise},
                                  {next + any.between(-1, 1), y + 0.7 * rise}};
            break;
        default: break;
        }
        y += rise;
        shape.push_back({next, y});
        x = any.size(7, 15);
        // Keeps the shoulder at least half a millimetre wide. Two equal radii would put two
        // corners in one place and leave a side without length.
        if (std::abs(x - next) < 0.5) x = next + 1;
    }
    double const end = bore == 0 && any.once_in(2) ? any.size(2, 10) : 0;
    // The outline closes by itself from here to the first corner. With a bore that side is the
    // bore's wall; without one it runs along the axis, and make_turned makes no face for it.
    shape.push_back({bore, y + end});
    return turned(any, shape);
}

// Whole ones, caps, rings, and pins with a round end.
random_part ball(unsigned seed) {
    chance any(seed);
    double const r = any.size(3, 40);
    auto const at = [&](double latitude) { return outline_corner{r * std::cos(latitude), r * std::sin(latitude)}; };
    auto const arc = [&](double from, double to) { return std::tan((to - from) / 4); };
    // Drawn before the switch, also for the cases that use neither, so all cases start from the
    // same point in the sequence.
    double const low = any.between(-1.2, 0), high = any.between(0.3, 1.2);
    switch (any.below(5)) {
    case 0: return turned(any, {{0, -r, 1}, {0, r}});
    case 1: return turned(any, {{0, 0}, {r, 0, quarter}, {0, r}});
    // The top is written as {0, r} and not as at(pi / 2), whose cosine is not exactly zero: rim
    // recognises the axis by x == 0.
    case 2: return turned(any, {{0, at(low).y}, {at(low).x, at(low).y, arc(low, pi / 2)}, {0, r}});
    case 3: {
        // low is never above zero, so the latitude is at least 0.1 and the band keeps some height.
        // For low = -0.5 and high = 1 it is 0.6. The straight side that closes the outline is the
        // wall of the bore.
        double const latitude = std::min(high, -low + 0.1); // bored from end to end
        return turned(any,
                      {{at(latitude).x, -at(latitude).y, arc(-latitude, latitude)}, {at(latitude).x, at(latitude).y}});
    }
    default: return turned(any, {{0, -any.size(2, 30)}, {r, 0}, {r, 5, quarter}, {0, 5 + r}});
    }
}

// Round wires and rings with flats.
random_part ring(unsigned seed) {
    chance any(seed);
    // reach exceeds r by at least 1, so the tube stays clear of the axis.
    double const r = any.size(2, 8), reach = r + any.size(1, 30);
    // Two half turns make the full circle, the lower one first, which goes round
    // counter-clockwise. The other form has one half turn, closed by a straight side that becomes
    // a cylinder inside the ring.
    if (any.once_in(2)) return turned(any, {{reach - r, 0, 1}, {reach + r, 0, 1}});
    return turned(any, {{reach, -r, 1}, {reach, r}});
}

// Faces through corners, whose edges are shared.
class corner_net {
public:
    VERTEX* corner(QEBposition const& at) {
        // Corners are found by place, within 1e-9, because the same point is reached through
        // different sums that may differ in the last digits. Faces share edges only if they get
        // the very same vertex here.
        for (VERTEX* const known : corners_)
            if ((known->geometry()->coords() - at).len() < 1e-9) return known;
        return corners_.emplace_back(vertex_at(at));
    }
    // In an arc of less than half a turn; else the edge that is there, or a line.
    void bend(QEBposition const& from, QEBposition const& to, QEBposition const& centre) {
        // Arcs must be laid before the faces that use them: side() draws a straight line for a
        // pair of corners without an edge, and a later bend() for that pair does nothing.
        VERTEX *const a = corner(from), *const b = corner(to);
        if (edges_.contains({a, b}) || edges_.contains({b, a}) || a == b) return;
        QEBvector const start = from - centre, end = to - centre;
        // The cross product of the two radii sets the direction of travel from start to end. It
        // vanishes for a half turn and points the other way beyond one, hence the limit on the
        // arc.
        ellipse const arc(centre, normalise(start * end), start, 1.0);
        double const angle = std::atan2((start * end).len(), dot(start, end));
        edges_[{a, b}] = new EDGE(a, b, make_curve(arc), 0, 9, QEBinterval(0.0, angle));
    }
    void face(surface const& equation, std::vector<QEBposition> const& round, QEBposition const& inside) {
        std::vector<VERTEX*> ring;
        // Equal neighbours are merged, and below the last with the first, so a four-cornered patch
        // whose upper corners coincide becomes a triangle.
        for (QEBposition const& at : round)
            if (ring.empty() || corner(at) != ring.back()) ring.push_back(corner(at));
        if (ring.front() == ring.back()) ring.pop_back();
        QEBposition const first = ring[0]->geometry()->coords();
        // The first three corners give the normal of the loop. If it points towards `inside`, the
        // loop is reversed, so callers may list corners in either direction. The three must not
        // lie on one line.
        QEBvector const across = (ring[1]->geometry()->coords() - first) * (ring[2]->geometry()->coords() - first);
        if (dot(across, first - inside) < 0) std::reverse(ring.begin(), ring.end());
        std::vector<detail::loop_side> sides;
        for (std::size_t i = 0; i < ring.size(); ++i) sides.push_back(side(ring[i], ring[(i + 1) % ring.size()]));
        faces_.push_back(make_face(equation, {sides}));
    }
    BODY* body() {
        std::vector<EDGE*> edges;
        // The map holds an edge under one direction only, as bend() and side() both look for the
        // reverse pair, so each edge is passed on once.
        for (auto const& [ends, edge] : edges_) edges.push_back(edge);
        settle_ends(edges);
        return make_body(faces_);
    }

private:
    detail::loop_side side(VERTEX* from, VERTEX* to) {
        // The first face to need an edge makes it in its own direction. The neighbour runs round
        // the other way, finds it under the reversed pair and takes it with sense 1.
        if (auto const known = edges_.find({to, from}); known != edges_.end()) return {known->second, 1};
        EDGE*& edge = edges_[{from, to}];
        if (!edge) edge = line_between(from, to);
        return {edge, 0};
    }

    std::vector<VERTEX*> corners_;
    std::map<std::pair<VERTEX*, VERTEX*>, EDGE*> edges_;
    std::vector<FACE*> faces_;
};

// A block with four rounded posts and a rounded upper rim. Where both have one radius, balls fill the corners.
random_part filleted(unsigned seed) {
    chance any(seed);
    // The post radius is never below the rim radius, which keeps post - rim, the radius of the
    // lid's corners, from turning negative.
    double const rim = any.size(1, 4), post = any.once_in(3) ? rim + any.size(1, 4) : rim;
    double const a = 2 * post + any.size(5, 40), b = 2 * post + any.size(5, 40), height = rim + any.size(3, 30);
    double const shoulder = height - rim;
    QEBposition const middle(a / 2, b / 2, height / 2);
    QEBposition const centres[] = {{post, post, 0}, {a - post, post, 0}, {a - post, b - post, 0}, {post, b - post, 0}};
    auto const out = [](int i) { // of side i, which leads from corner i to the next one
        return QEBvector(i % 4 == 1 ? 1 : i % 4 == 3 ? -1 : 0, i % 4 == 0 ? -1 : i % 4 == 2 ? 1 : 0, 0);
    };
    // The point where the rounding of a corner meets a side: on the foot, at the shoulder where
    // the rim begins, or on the lid. With post 5 and rim 2, corner 0 on side 0 is (5, 0) at the
    // first two levels and (5, 2) on the lid. Corner i lies between side i + 3 and side i.
    auto const at = [&](int corner, int side, int level) {
        double const z[] = {0, shoulder, height}, reach = level == 2 ? post - rim : post;
        return centres[corner % 4] + out(side + 4) * reach + QEBvector(0, 0, z[level]);
    };
    corner_net net;
    std::vector<QEBposition> foot, lid;
    for (int i = 0; i < 4; ++i) {
        QEBvector const up(0, 0, 1);
        for (int level : {0, 1, 2}) {
            QEBposition const centre = centres[i] + up * (at(i, i, level).z);
            // With equal radii both points on the lid fall on the post's axis, and there is no arc
            // to draw.
            if (level < 2 || post > rim) net.bend(at(i, i + 3, level), at(i, i, level), centre);
        }
        for (int side : {i, i + 3}) {
            QEBposition const centre = at(i, side, 1) - out(side) * rim;
            net.bend(at(i, side, 1), at(i, side, 2), centre);
        }
        foot.insert(foot.end(), {at(i, i + 3, 0), at(i, i, 0)});
        lid.insert(lid.end(), {at(i, i + 3, 2), at(i, i, 2)});
    }
    for (int i = 0; i < 4; ++i) {
        QEBunit_vector const up(0, 0, 1), away = normalise(out(i)), along = normalise(up * away);
        net.face(plane(at(i, i, 0), away), {at(i, i, 0), at(i + 1, i, 0), at(i + 1, i, 1), at(i, i, 1)}, middle);
        // The rim is a quarter of a cylinder that lies along the side, its axis one rim radius
        // inside the wall at shoulder height.
        QEBposition const axis = at(i, i, 1) - away * rim;
        net.face(cone(ellipse(axis, along, away * rim, 1.0), 0.0, 1.0),
                 {at(i, i, 1), at(i + 1, i, 1), at(i + 1, i, 2), at(i, i, 2)}, middle);
        net.face(cone(ellipse(centres[i], up, away * post, 1.0), 0.0, 1.0),
                 {at(i, i + 3, 0), at(i, i, 0), at(i, i, 1), at(i, i + 3, 1)}, middle);
        std::vector<QEBposition> const patch{at(i, i + 3, 1), at(i, i, 1), at(i, i, 2), at(i, i + 3, 2)};
        QEBposition const centre = centres[i] + up * shoulder;
        // A torus needs a distance between its axis and the middle of its tube. With equal radii
        // that is zero, and the patch is part of a ball.
        if (post > rim)
            net.face(torus(centre, up, post - rim, rim), patch, middle);
        else
            net.face(sphere(centre, rim), patch, middle);
    }
    net.face(plane({0, 0, 0}, QEBunit_vector(0, 0, -1)), foot, middle);
    net.face(plane({0, 0, height}, QEBunit_vector(0, 0, 1)), lid, middle);

    // Area and girth of the section below the shoulder. Each rounded corner takes (1 - pi / 4) *
    // post * post from the rectangle. A section inset by s has the area base - round * s + pi * s
    // * s: for a = b = 20 and post = rim = 2 the lid comes to 256, the square of side 16 that is
    // left.
    double const base = a * b - (4 - pi) * post * post, round = 2 * (a + b) - (8 - 2 * pi) * post;
    double const top = base - round * rim + pi * rim * rim; // sections shrink as the rim rises
    // At angle t up the rim the inset is rim * (1 - cos t). slope integrates the girth, round - 2
    // * pi * inset, along the arc; crown integrates the area of the section over the height.
    double const slope = round * rim * pi / 2 - 2 * pi * rim * rim * (pi / 2 - 1);
    double const crown = base * rim - round * rim * rim * (1 - pi / 4) + pi * rim * rim * rim * (5.0 / 3 - pi / 2);
    return placed(any, net.body(), {base + top + round * shoulder + slope, base * shoulder + crown});
}

// What two equal cylinders have in common. They touch at the two corners.
random_part crossing(unsigned seed) {
    chance any(seed);
    double const r = any.size(2, 30), angle = any.once_in(3) ? pi / 2 : any.between(0.6, pi / 2);
    QEBvector const axes[] = {{std::cos(angle / 2), std::sin(angle / 2), 0},
                              {std::cos(angle / 2), -std::sin(angle / 2), 0}};
    // The cylinders meet in two ellipses, in the planes y = 0 and x = 0. These are their half axes
    // across; the third half axis is r, upwards, for both.
    QEBvector const ways[] = {{r / std::sin(angle / 2), 0, 0}, {0, r / std::cos(angle / 2), 0}};
    VERTEX *const top = vertex_at({0, 0, r}), *const foot = vertex_at({0, 0, -r});
    std::vector<EDGE*> edges; // from top to foot, counter-clockwise seen from above
    for (double const side : {1.0, -1.0})
        for (QEBvector const& way : ways) {
            // Counted from the end of the longer axis, the way down begins a quarter turn earlier.
            ellipse const arc({0, 0, 0}, normalise(QEBvector(0, 0, r) * (way * side)), way * side, r / way.len());
            edges.push_back(new EDGE(top, foot, make_curve(arc), 0, 9, QEBinterval(-pi / 2, pi / 2)));
        }
    std::vector<FACE*> faces;
    for (int i = 0; i < 4; ++i) {
        // Each wall lies between two neighbouring edges, and opposite walls belong to the same
        // cylinder, so the axes alternate. Taking one edge down and the next one up runs
        // counter-clockwise seen from outside.
        cone const wall(ellipse({0, 0, 0}, normalise(axes[i % 2 ? 0 : 1]), QEBvector(0, 0, r), 1.0), 0.0, 1.0);
        faces.push_back(make_face(wall, {{{edges[i], 0}, {edges[(i + 1) % 4], 1}}}));
    }
    settle_ends(edges);
    // For r = 3 and a right angle this is 16 * 27 / 3 = 144. Each tangent plane lies r from the
    // middle, so the volume is area * r / 3, and the area here is 144 too.
    double const volume = 16 * r * r * r / (3 * std::sin(angle));
    return placed(any, make_body(faces), {3 * volume / r, volume}); // as of all shapes round a ball
}

// The maker is a template argument, so each instance is a plain function that fits random_kind.
// Area and volume are carried over unchanged, which relies on ofSplines keeping the shape.
template <random_part (*make)(unsigned)>
random_part of_splines(unsigned seed) {
    random_part part = make(seed);
    part.body = ofSplines(part.body);
    return part;
}

} // namespace

std::vector<random_kind> const& random_kinds() {
    // Built on the first call and kept, so the reference stays valid. Callers may pick by index,
    // as the example in the header does, so a kind put in the middle shifts the later ones.
    static std::vector<random_kind> const kinds{
        {"prism", prism},
        {"drilled", drilled},
        {"shaft", shaft},
        {"ball", ball},
        {"ring", ring},
        {"filleted", filleted},
        {"crossing", crossing},
        {"prism of splines", of_splines<prism>},
        {"drilled of splines", of_splines<drilled>},
        {"shaft of splines", of_splines<shaft>},
        {"ball of splines", of_splines<ball>},
        {"ring of splines", of_splines<ring>},
        {"filleted of splines", of_splines<filleted>},
        {"crossing of splines", of_splines<crossing>},
    };
    return kinds;
}
