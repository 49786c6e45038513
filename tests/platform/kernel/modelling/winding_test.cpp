/*
 * Builds loops from paths drawn in the parameters of a surface and checks loop kinds, areas and
 * point containment against values worked out separately. A path is sampled into an edge, and the
 * edge joins a face as part of a new loop, which stands last among its loops; later steps count on
 * that to find it. The last test punches three holes into a face and splits it along parameter
 * lines, after each of which the body must be sound and its area unchanged.
 */
#include <cmath>
#include <functional>
#include <numbers>

#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/splitting.h"
#include "tests/platform/kernel/modelling/bodies.h"

// Faces whose edges wind round the surface or cross its seam.

namespace {

double constexpr pi = std::numbers::pi;

using path = std::function<QEBpar_pos(double)>; // over [0, 1]

// The curve is interpolated through points + 1 places at even parameters from 0 to 1, so the
// parameter of the edge is the t of the path.
EDGE* edge_on(surface const& surf, path const& way, int points) {
    std::vector<QEBposition> places;
    std::vector<double> params;
    for (int i = 0; i <= points; ++i) {
        params.push_back(double(i) / points);
        places.push_back(surf.eval_position(way(params.back())));
    }
    bool const closed = places.front().distance_to_point(places.back()) <= QEBresabs;
    // Rounding would leave a tiny opening, so the last place is made equal to the first. A closed
    // edge then has one vertex for both ends.
    if (closed) places.back() = places.front();
    auto const slope = [&](double t) {
        double constexpr step = 1e-4;
        // A central difference gives the end slopes, so the path is also asked at -1e-4 and 1.0001
        // and must go on smoothly past both ends.
        return (surf.eval_position(way(t + step)) - surf.eval_position(way(t - step))) * (0.5 / step);
    };
    intcurve const shape(
        new exact_int_cur(bs3_curve_interp_knots(points + 1, places.data(), params.data(), slope(0.0), slope(1.0)), 0));
    VERTEX* const start = vertex_at(places.front());
    VERTEX* const end = closed ? start : vertex_at(places.back());
    return new EDGE(start, end, make_curve(shape), 0, 9, QEBinterval(0.0, 1.0));
}

void add_loop(FACE* face, std::vector<detail::loop_side> const& sides) {
    std::vector<LOOP*> loops = detail::chain(face->loop());
    loops.push_back(detail::make_loop(sides));
    detail::set_parts(face, loops);
    detail::touch(face);
}

// The turns may be negative, but v divides below and must not be 0. The two should share no
// factor, or the curve would run over itself.
struct winding {
    int u, v;     // turns
    double share; // of the torus between two such cuts; 1: the two sides of a single one
};

TEST(Winding, HelicalBandsOfATorus) {
    torus const ring({0, 0, 0}, QEBunit_vector(0, 0, 1), 5.0, 2.0);
    for (winding const& each : std::vector<winding>{{1, 1, 1}, {1, -1, 0.3}, {-1, 3, 0.3}, {3, 2, 1}, {5, -2, 0.7}}) {
        SCOPED_TRACE(std::to_string(each.u) + " by " + std::to_string(each.v));
        // A curve passes any level of v as often as it has turns in v, evenly spread over the full
        // circle of u: 3 by 2 leans by 1.5, and its turns are pi apart.
        double const lean = double(each.u) / each.v, apart = 2 * pi / std::abs(each.v); // of neighbouring turns
        auto const cut = [&](double from, double along) {
            path const way = [=](double t) {
                // The first argument sets the whole line aside in u. The second slides the start
                // along the same line, which moves the vertex but not the curve.
                return QEBpar_pos{from + each.u * (2 * pi * t + along), each.v * (2 * pi * t + along)};
            };
            return edge_on(ring, way, 24 * (std::abs(each.u) + std::abs(each.v)));
        };
        EDGE* const lower = cut(0.0, 0.0);
        EDGE* const upper = each.share == 1.0 ? lower : cut(each.share * apart, 1.3);
        FACE* const face = new FACE(nullptr, nullptr, make_surface(ring), 0);
        // The material lies at the left: towards high u where v falls.
        int const sense = each.v > 0 ? 1 : 0;
        add_loop(face, {{lower, sense}});
        add_loop(face, {{upper, 1 - sense}});

        EXPECT_EQ(get_loop_type(face->loop()), 5);
        int counts[5] = {};
        EXPECT_TRUE(api_check_face_loops(face, counts).ok());
        double area = 0.0;
        int constexpr places = 20;
        for (int i = 0; i < places; ++i)
            for (int j = 0; j < places; ++j) {
                // With 0.5 for both, the samples with i = j would lie right on the 1 by 1 cut,
                // where u equals v. This keeps them 0.0025 of a spacing away from it.
                QEBpar_pos const uv{(i + 0.47) * 2 * pi / places, (j + 0.52) * 2 * pi / places};
                // Counts spacings from the lower cut, following its lean; the fraction tells where
                // in the band pattern the place lies. For 1 by -1, u = v = pi / 2 gives 0.5, which
                // is outside a share of 0.3.
                double const up = (uv.u - lean * uv.v) / apart;
                bool const inside = up - std::floor(up) < each.share;
                QEBposition point;
                QEBvector d[2];
                ring.eval(uv, point, d);
                if (inside) area += (d[0] * d[1]).len() * std::pow(2 * pi / places, 2);
                EXPECT_EQ(point_in_face(point, face), inside ? point_inside : point_outside) << uv.u << " " << uv.v;
            }
        EXPECT_NEAR(area_of(face), area, 0.05 * area);
    }
}

TEST(Winding, TheFlankOfALongThread) {
    // Sine 0 and cosine 1 make this cone a cylinder of radius 2.
    cone const rod(ellipse({0, 0, 0}, QEBunit_vector(0, 0, 1), {2, 0, 0}, 1.0), 0.0, 1.0);
    int constexpr turns = 60;
    double const width = 0.1;
    auto const helix = [&](double from) {
        return edge_on(
            rod,
            [=](double t) {
                // Each turn climbs 0.25, more than the width of 0.1, so neighbouring turns of the
                // band do not meet.
                return QEBpar_pos{from + 0.25 * turns * t, 2 * pi * turns * t};
            },
            16 * turns);
    };
    EDGE *const lower = helix(0.0), *const upper = helix(width);
    FACE* const face = new FACE(nullptr, nullptr, make_surface(rod), 0);
    // The sides follow each other head to tail: along the lower helix, up, back along the upper
    // one, and down.
    add_loop(face, {{lower, 0},
                    {line_between(lower->end(), upper->end()), 0},
                    {upper, 1},
                    {line_between(lower->start(), upper->start()), 1}});
    // Its upright side is 0.1 and it runs 60 times round 4 pi, about 754, which makes 75.4. The
    // slant does not change that.
    double const area = width * 2 * 2 * pi * turns; // a parallelogram when unrolled
    EXPECT_NEAR(std::abs(area_of(face)), area, 1e-2 * area);
}

TEST(Winding, AHoleOverSeamsThatRunOn) {
    FACE* const face = faces_of(sample("torus")).front();
    surface const& surf = *face->geometry()->equation();
    double const radius = 0.8;
    path const circle = [&](double t) {
        return QEBpar_pos{radius * std::cos(2 * pi * t), radius * std::sin(2 * pi * t)};
    };
    add_loop(face, {{edge_on(surf, circle, 32), 0}});
    LOOP* const hole = detail::chain(face->loop()).back();
    // Whichever way the circle came to run, a loop of type 1 is turned round, so that it bounds a
    // hole.
    if (get_loop_type(hole) == 1) hole->reverse();
    // The samples keep clear of the rim: the nearest, such as (0.75, 0.25), are 0.791 from the
    // middle.
    for (double u = -0.95; u < 1.0; u += 0.1)
        for (double v = -0.95; v < 1.0; v += 0.1)
            EXPECT_EQ(point_in_face(surf.eval_position({u, v}), face),
                      std::hypot(u, v) < radius ? point_outside : point_inside)
                << u << " " << v;
}

struct cut {
    int hole, is_u;
    double place; // from the hole's middle, 1: its border
};

struct cut_case {
    char const* sample;
    bool seamed;
    std::vector<cut> cuts;
};

// Three holes in a row, and lines that touch them or meet corners of earlier cuts.
TEST(Winding, CutsRoundHoles) {
    // The cuts of a case follow each other on one body, so later ones meet the pieces and corners
    // left by earlier ones. The place -0.9999 passes just inside the border of a hole, by a
    // ten-thousandth of its half height.
    std::vector<cut_case> const cases{{"sphere", false, {{0, 1, -1}}},
                                      {"torus", false, {{0, 1, 1}, {1, 0, 1}}},
                                      {"torus", false, {{2, 1, -1}}},
                                      {"spun face", false, {{0, 1, 1}}},
                                      {"frustum", false, {{0, 1, 0.5}, {1, 1, -1.5}, {1, 0, -0.9999}}},
                                      {"ring", true, {{2, 1, -0.3}, {2, 0, -1}, {1, 1, 0}, {0, 1, 1}, {2, 1, 0.5}}}};
    for (cut_case const& each : cases) {
        BODY* const body = sample(each.sample);
        FACE* const face = faces_of(body).front();
        if (!each.seamed) drop_seams(face);
        surface const& surf = *face->geometry()->equation();
        QEBpar_box box;
        ASSERT_TRUE(sg_get_face_par_box(face, box));
        double const wide = 0.12 * box.u_range().length(), high = 0.1 * box.v_range().length();
        std::vector<QEBpar_pos> middles;
        for (int i = 0; i < 3; ++i) {
            // The middles are a third of the u range apart and each hole reaches 0.12 of it to
            // either side, so the holes stay separate.
            QEBpar_pos const middle{box.u_range().interpolate((i + 0.5) / 3), box.v_range().interpolate(0.3 + 0.2 * i)};
            middles.push_back(middle);
            path const round = [&](double t) {
                return middle + QEBpar_vec{wide * std::cos(2 * pi * t), high * std::sin(2 * pi * t)};
            };
            add_loop(face, {{edge_on(surf, round, 256), 0}});
            LOOP* const hole = detail::chain(face->loop()).back();
            if (get_loop_type(hole) == 1) hole->reverse();
        }
        sg_add_pcurves_to_entity(face);

        double const area = area_of(body);
        for (auto const& [hole, is_u, place] : each.cuts) {
            // For hole 0 and place -1 along u this is 1/6 - 0.12, about 0.047 of the range from
            // its start, where the line just touches the hole.
            double const value = is_u ? middles[hole].u + place * wide : middles[hole].v + place * high;
            SCOPED_TRACE(std::string(each.sample) + (is_u ? " along u = " : " along v = ") + std::to_string(value));
            // Each piece on the same surface is offered the cut, since earlier cuts may have
            // divided the face; the other faces of the body are passed over.
            for (FACE* part : faces_of(body))
                if (*part->geometry()->equation() == surf) sg_split_face_at_parameter(part, is_u, value);
            expect_sound(body);
            EXPECT_NEAR(area_of(body), area, 2e-3 * area);
            int counts[5] = {};
            for (FACE* part : faces_of(body)) EXPECT_TRUE(api_check_face_loops(part, counts).ok());
        }
    }
}

} // namespace
