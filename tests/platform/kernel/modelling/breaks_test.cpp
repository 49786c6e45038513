/*
 * Splits edges and faces where a derivative of their curve or surface jumps, and checks the pieces
 * by number, length, area and soundness. The helpers build shapes of degree 1 on knots(), which
 * puts pole i at parameter i, so that corners fall on whole parameters and the cuts can be
 * counted. The last argument of the split calls is the highest order of break that counts: 1 for
 * kinks, 2 for jumps in curvature too. Splitting an edge lists the new edges but not the old one,
 * which keeps the first piece; splitting a face lists the full set of pieces.
 */
#include <algorithm>
#include <cmath>
#include <memory>
#include <numbers>

#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tolerance.h"
#include "tests/platform/kernel/modelling/bodies.h"
#include "tests/support/body_variants.h"
#include "tests/support/shaping.h"
#include "tests/support/soundness.h"

// Edges and faces that come apart where their curves and surfaces break.

namespace {

double constexpr height = 2.0;

// The corners of a regular polygon of radius 1, the first one twice.
std::vector<QEBposition> polygon(int corners, double z) {
    std::vector<QEBposition> points;
    for (int i = 0; i <= corners; ++i) {
        // The remainder gives the last point the very bits of the first, so a periodic curve
        // through them closes without a gap.
        double const angle = 2.0 * std::numbers::pi * (i % corners) / corners;
        points.emplace_back(std::cos(angle), std::sin(angle), z);
    }
    return points;
}

// The knots for degree 1 with both ends doubled: knots(3) is 0, 0, 1, 2, 3, 3 and serves four
// poles, which then lie at the parameters 0, 1, 2 and 3.
std::vector<double> knots(int last) {
    std::vector<double> values{0.0};
    for (int i = 0; i <= last; ++i) values.push_back(i);
    values.push_back(last);
    return values;
}

intcurve polyline(std::vector<QEBposition> const& points, bool periodic = false) {
    int const count = int(points.size());
    std::vector<double> const at = knots(count - 1);
    return intcurve(bs3_curve_from_ctrlpts(1, 0, periodic, periodic, count, points.data(), nullptr, QEBresabs,
                                           int(at.size()), at.data(), QEBresnor),
                    0.0);
}

spline tube(int corners) {
    std::vector<QEBposition> const low = polygon(corners, 0.0), high = polygon(corners, height);
    std::vector<QEBposition> points;
    // The poles go in pairs, lower before upper, since v runs fastest. Thus u counts corners and
    // has the period `corners`, while v goes from 0 to 1 over the full height.
    for (std::size_t i = 0; i < low.size(); ++i) points.insert(points.end(), {low[i], high[i]});
    std::vector<double> const u = knots(corners), v = knots(1);
    int pole_u = 0, pole_v = 0;
    return spline(bs3_surface_from_ctrlpts(1, 0, bs_periodic, pole_u, corners + 1, 1, 0, bs_open, pole_v, 2,
                                           points.data(), nullptr, QEBresabs, int(u.size()), u.data(), int(v.size()),
                                           v.data(), QEBresnor));
}

struct prism_case {
    int corners;
    double start; // of the two rims, on a corner or between two
    bool turned;  // surface and curves run the other way, face and edges stay
    bool tolerant;
};

// A prism whose sides are one face round a periodic surface, without a seam.
BODY* make_prism(prism_case const& c) {
    spline side = tube(c.corners);
    if (c.turned) side.negate();
    QEBinterval const turn(c.start, c.start + c.corners);
    // The vertex is placed before the curve is negated, because c.start counts along the curve as
    // built. The edge is then reversed against the negated curve, so it still runs the old way
    // over the same range.
    auto const rim = [&](double z) {
        intcurve shape = polyline(polygon(c.corners, z), true);
        VERTEX* const vertex = vertex_at(shape.eval_position(c.start));
        if (c.turned) shape.negate();
        return new EDGE(vertex, vertex, make_curve(shape), c.turned, 9, turn);
    };
    EDGE *const low = rim(0.0), *const high = rim(height);
    // The upper rim is taken in reverse. Both loops thus keep the band on the same side while the
    // two edges run the same way round.
    LOOP *const floor = detail::make_loop({{low, 0}}), *const ceiling = detail::make_loop({{high, 1}});
    FACE* const band = new FACE(floor, nullptr, make_surface(side), c.turned);
    detail::set_parts(band, {floor, ceiling});
    floor->start()->set_geometry(detail::straight_pcurve(side, {turn.low(), 0}, {turn.high(), 0}, turn));
    // A reversed coedge counts backwards, hence the negated range: with 3 corners and a start of
    // 0.3 the floor goes from 0.3 to 3.3 and the ceiling from -3.3 to -0.3.
    ceiling->start()->set_geometry(detail::straight_pcurve(side, {turn.high(), 1}, {turn.low(), 1}, -turn));
    plane const below({0, 0, 0}, QEBunit_vector(0, 0, -1)), above({0, 0, height}, QEBunit_vector(0, 0, 1));
    // The two caps use the rims in the sense that the band does not, so each rim joins two faces
    // with opposite directions.
    FACE* faces[] = {band, new FACE(detail::make_loop({{low, 1}}), nullptr, make_surface(below), 0),
                     new FACE(detail::make_loop({{high, 0}}), nullptr, make_surface(above), 0)};
    BODY* body = nullptr;
    // EXPECT and not ASSERT: the latter returns without a value, which a function that returns a
    // body cannot do.
    EXPECT_TRUE(api_mk_by_faces(nullptr, 3, faces, body).ok());
    if (!c.tolerant) return body;
    for (EDGE* edge : {low, high}) EXPECT_TRUE(api_replace_edge_with_tedge(edge).ok());
    return body;
}

double length_of(BODY* body) {
    double sum = 0.0;
    // An edge counts once here, even where two faces share it.
    for (EDGE* edge : edges_of(body)) sum += edge->length();
    return sum;
}

TEST(Breaks, APrismComesApartAlongItsCorners) {
    for (int const corners : {3, 4, 7})
        for (double const start : {0.0, 2.0, 0.3, corners - 0.4})
            for (bool const turned : {false, true})
                for (bool const tolerant : {false, true}) {
                    SCOPED_TRACE(testing::Message() << corners << " corners from " << start << (turned ? " turned" : "")
                                                    << (tolerant ? " tolerant" : ""));
                    BODY* const body = make_prism({corners, start, turned, tolerant});
                    // The side of a polygon of radius 1 is a chord over the angle 2 pi / corners,
                    // so 2 sin(pi / corners).
                    double const angle = std::numbers::pi / corners, side = 2.0 * std::sin(angle);
                    bool const on_corner = start == std::floor(start);
                    for (EDGE* rim : edges_of(body)) {
                        ENTITY_LIST made;
                        ASSERT_TRUE(api_split_edge_at_disc(rim, made, 1).ok());
                        // With 4 corners and a start at 2.0 the vertex already stands on one, so 3
                        // cuts give 3 new edges. From 0.3 there are 4 cuts, and the side in which
                        // the rim starts stays in two parts.
                        EXPECT_EQ(made.count(), on_corner ? corners - 1 : corners);
                    }
                    EXPECT_NEAR(length_of(body), 2.0 * corners * side, 1e-9);

                    ENTITY_LIST panels;
                    ASSERT_TRUE(api_split_face_at_disc(faces_of(body).front(), panels, 1).ok());
                    // The panels number as many as the corners even when the rims start between
                    // two: the vertex in the middle of a side does not divide the face.
                    EXPECT_EQ(panels.count(), corners);
                    for (ENTITY* each : panels) {
                        FACE* const panel = static_cast<FACE*>(each);
                        EXPECT_NEAR(area_of(panel), side * height, 1e-6);
                        int creases = 0;
                        // The panel's own surface is asked, not just its border: it must have been
                        // cut down to the panel, or the creases of its neighbours would still
                        // show.
                        panel->geometry()->equation()->discontinuities_u(creases, 1);
                        EXPECT_EQ(creases, 0);
                    }
                    // Each corner adds one upright edge. Nothing else may be added, so a cut at
                    // the start of the rims would show in this sum.
                    EXPECT_NEAR(length_of(body), 2.0 * corners * side + corners * height, 1e-9);
                    EXPECT_EQ(flawsOf(body), "");
                }
}

TEST(Breaks, AnEdgeFindsThoseOfEveryTurn) {
    for (double const start : {-7.5, 0.3, 3.0, 11.2})
        for (bool const limited : {false, true}) {
            SCOPED_TRACE(testing::Message() << "from " << start << (limited ? ", limited" : ""));
            intcurve square = polyline(polygon(4, 0.0), true);
            // From -7.5 the edge ends at -3.5, with corners at -7, -6, -5 and -4, none of which is
            // among the curve's own knots 0 to 4. The range from 11.2 lies beyond them on the
            // other side.
            QEBinterval const turn(start, start + 4.0);
            VERTEX* const vertex = vertex_at(square.eval_position(start));
            if (limited) square.limit(turn); // which hides the period
            EDGE* edge = new EDGE(vertex, vertex, make_curve(square), 0, 9, turn);
            BODY* wire = nullptr;
            ASSERT_TRUE(api_make_ewire(1, &edge, wire).ok());
            ENTITY_LIST made;
            ASSERT_TRUE(api_split_edge_at_disc(edge, made, 1).ok());
            // From 3.0 to 7.0 only the corners at 4, 5 and 6 are inside; the one at 3.0 is the
            // vertex.
            EXPECT_EQ(made.count(), start == 3.0 ? 3 : 4);
            EXPECT_NEAR(length_of(wire), 4.0 * std::sqrt(2.0), 1e-9);
            EXPECT_EQ(flawsOf(wire), "");
        }
}

TEST(Breaks, NoPieceIsShorterThanAPoint) {
    double constexpr hair = 1e-7;
    // Corners 1 and 5 lie a hair from the ends of the edge, and corners 2 and 3 a hair from each
    // other. A cut at each would leave pieces too short to be edges, so one cut for the pair and
    // one at the peak remain.
    intcurve const line =
        polyline({{0, 0, 0}, {0, hair, 0}, {1, 0, 0}, {1, hair, 0}, {2, 1, 0}, {3, 0, 0}, {3, hair, 0}});
    EDGE* edge = nullptr;
    BODY* wire = nullptr;
    ASSERT_TRUE(api_make_edge_from_curve(&line, edge).ok());
    ASSERT_TRUE(api_make_ewire(1, &edge, wire).ok());
    ENTITY_LIST made;
    ASSERT_TRUE(api_split_edge_at_disc(edge, made, 1).ok());
    EXPECT_EQ(made.count(), 2);
    EXPECT_EQ(flawsOf(wire), "");
}

// A zigzag, drawn along a line or another zigzag, or spun round an axis.
TEST(Breaks, CreasedFacesOfEveryKind) {
    std::vector<QEBposition> const zigzag{{3, 0, 0}, {4, 0, 1}, {3, 0, 2}, {5, 0, 4}};
    double length = 0.0, way_round = 0.0;
    for (std::size_t i = 1; i < zigzag.size(); ++i) {
        double const piece = zigzag[i].distance_to_point(zigzag[i - 1]);
        length += piece;
        // The area that a straight piece sweeps per unit of angle is its length times its mean
        // distance from the axis. Here that gives sqrt(2) * 3.5 twice and 2 sqrt(2) * 4, in sum 15
        // sqrt(2).
        way_round += piece * 0.5 * (zigzag[i].x + zigzag[i - 1].x);
    }
    intcurve const profile = polyline(zigzag);
    straight const ahead({0, 0, 0}, QEBunit_vector(0, 1, 0));
    QEBinterval const all(0.0, 3.0), part(0.0, 2.0);
    QEBposition const origin;
    QEBunit_vector const axis(0, 0, 1);
    spline const drawn(new sum_spl_sur(profile, ahead, all, part));
    struct {
        char const* name;
        spline shape;
        // Zero stands for an area that is not given: such a shape is only compared with itself
        // before the split.
        double area;
        // The profile has three straight stretches, so three faces. Along a path with one kink of
        // its own each of them falls in two, which makes six.
        int faces;
    } const cases[] = {
        {"drawn", drawn, 2.0 * length, 3},
        {"skin", spline(new skin_spl_sur(bs3_surface_copy(drawn.sur()), 0.0)), 2.0 * length, 3},
        {"drawn along a zigzag",
         spline(new sum_spl_sur(profile, polyline({{0, 0, 0}, {0, 1, 0}, {0, 2, 0.5}}), all, part)), 0.0, 6},
        {"spun", spline(new rot_spl_sur(profile, origin, axis, all, part)), 2.0 * way_round, 3},
        {"spun all round", spline(new rot_spl_sur(profile, origin, axis, all)), 2.0 * std::numbers::pi * way_round, 3},
    };
    for (auto const& [name, shape, area, faces] : cases)
        for (BodyVariant const& variant : bodyVariants) {
            SCOPED_TRACE(testing::Message() << name << ", " << variant.name);
            BODY* const body = variant.apply(make_sheet(shape, shape.param_range()));
            double const before = area_of(body), around = length_of(body);
            // The border edges are split first and the face afterwards. The first step adds
            // vertices only, so the total length must not change.
            for (EDGE* edge : edges_of(body)) {
                ENTITY_LIST made;
                ASSERT_TRUE(api_split_edge_at_disc(edge, made, 1).ok());
            }
            EXPECT_NEAR(length_of(body), around, 1e-9 * around);
            ENTITY_LIST pieces;
            ASSERT_TRUE(api_split_face_at_disc(faces_of(body).front(), pieces, 1).ok());
            EXPECT_EQ(pieces.count(), faces);
            EXPECT_NEAR(area_of(body), before, 1e-3 * before);
            // Only the body as made is held to the formula. The other variants have to keep the
            // area that they had before.
            if (area > 0.0 && variant.name == std::string("as made")) {
                EXPECT_NEAR(area_of(body), area, 1e-5 * area);
            }
            EXPECT_EQ(flawsOf(body), "");
        }
}

// Two lines and two half circles without a kink: only the curvature breaks, also at the seam.
TEST(Breaks, LinesPartFromTheArcsThatGoOnSmoothly) {
    std::unique_ptr<bs3_curve_def> round;
    for (int const side : {1, -1}) {
        // For side 1 the line goes from (-1, -1) to (1, -1) and the arc round (1, 0) goes on to
        // (1, 1); side -1 brings the way back to its start. The directions agree at the joints, so
        // no kink arises.
        straight const line(QEBposition(-side, -side, 0), QEBunit_vector(side, 0, 0));
        ellipse const arc(QEBposition(side, 0, 0), QEBunit_vector(0, 0, 1), QEBvector(0, -side, 0), 1.0);
        bs3_curve_def* const ahead = bs3_curve_make_str(line, 0.0, 2.0, QEBresabs);
        bs3_curve_degree_elevate(bs3_curve_degree_elevate(ahead));
        // The pointers are released into the join and its result is taken over by `round`, so
        // there is one owner at any time. On the first pass there is nothing to join yet.
        round.reset(round ? bs3_curve_join(round.release(), ahead) : ahead);
        round.reset(bs3_curve_join(round.release(), bs3_curve_make_ell(arc, 0.0, std::numbers::pi, QEBresabs)));
    }
    bs3_curve_set_periodic(round.get());
    intcurve const stadium(round.release(), 0.0);
    double const all = 4.0 + 2.0 * std::numbers::pi;
    VERTEX* const vertex = vertex_at({0, -1, 0});
    // The edge starts in the middle of the first line, at 1.0, so the seam of the curve lies
    // inside it and has to be found as well.
    EDGE* edge = new EDGE(vertex, vertex, make_curve(stadium), 0, 9, QEBinterval(1.0, 1.0 + all));
    BODY* wire = nullptr;
    ASSERT_TRUE(api_make_ewire(1, &edge, wire).ok());
    ENTITY_LIST made;
    ASSERT_TRUE(api_split_edge_at_disc(edge, made, 1).ok());
    EXPECT_EQ(made.count(), 0);
    // The first call cut nothing, so `edge` is still whole and `made` still empty. Now the
    // curvature jumps between 0 and 1 at four joints, one of them the seam.
    ASSERT_TRUE(api_split_edge_at_disc(edge, made, 2).ok());
    ASSERT_EQ(made.count(), 4);
    // The old edge keeps the half line before the first joint, of length 1, and is not listed.
    // Then follow arc, line, arc and the other half line.
    double const lengths[] = {std::numbers::pi, 2.0, std::numbers::pi, 1.0};
    for (int i = 0; i < 4; ++i) EXPECT_NEAR(static_cast<EDGE*>(made[i])->length(), lengths[i], 1e-5);
    EXPECT_EQ(flawsOf(wire), "");
}

// Along the straight way between two places of a surface that is creased at each whole u.
EDGE* line_on(spline const& ground, QEBpar_pos const& from, QEBpar_pos const& to, VERTEX* start, VERTEX* end) {
    std::vector<double> knots{0.0, 0.0};
    // At equal u the loop does not run, even on a crease, so the division never meets a zero. A
    // crossing within 1e-9 of an end is left out, since the end itself stands for it.
    for (double crease = std::ceil(std::min(from.u, to.u)); crease < std::max(from.u, to.u); ++crease)
        if (double const t = (crease - from.u) / (to.u - from.u); t > 1e-9 && t < 1.0 - 1e-9) knots.push_back(t);
    // Where u falls along the way, the crossings were collected from the far end to the near one.
    std::sort(knots.begin(), knots.end());
    knots.insert(knots.end(), {1.0, 1.0});
    std::vector<QEBposition> points;
    // One point for each knot but the outermost two. From u = 0.5 to 2.5 the creases 1 and 2 give
    // the knots 0, 0, 0.25, 0.75, 1, 1 and four points, so the edge bends exactly where the
    // surface does.
    for (std::size_t i = 1; i + 1 < knots.size(); ++i)
        points.push_back(ground.eval_position({std::lerp(from.u, to.u, knots[i]), std::lerp(from.v, to.v, knots[i])}));
    intcurve const line(bs3_curve_from_ctrlpts(1, 0, 0, 0, int(points.size()), points.data(), nullptr, QEBresabs,
                                               int(knots.size()), knots.data(), QEBresnor),
                        0.0);
    return new EDGE(start, end, make_curve(line), 0, 9, QEBinterval(0.0, 1.0));
}

// As in imported faces, whose corners lie on the creases but for a tolerance.
TEST(Breaks, AHoleMayHaveItsCornersBesideACrease) {
    std::vector<QEBposition> folded;
    // Four strips along u, up and down in turn, with creases at u = 1, 2 and 3. The sheet is 4
    // wide along y while v only goes to 1.
    for (int i = 0; i <= 4; ++i)
        for (int j = 0; j <= 1; ++j) folded.emplace_back(i, 4 * j, i % 2);
    std::vector<double> const u = knots(4), v = knots(1);
    int pole_u = 0, pole_v = 0;
    spline const skin(bs3_surface_from_ctrlpts(1, 0, 0, pole_u, 5, 1, 0, 0, pole_v, 2, folded.data(), nullptr,
                                               QEBresabs, int(u.size()), u.data(), int(v.size()), v.data(), QEBresnor));
    for (double const beside : {0.0, 1e-7, 1e-6, 3e-6, 9e-6, 1.1e-5, 2e-5, 1e-4})
        for (int const signs : {0, 1, 2, 3, 4, 5, 6, 7}) {
            SCOPED_TRACE(testing::Message() << beside << ", signs " << signs);
            // Bit i of `signs` says on which side of its crease a corner falls. Corners that share
            // a bit move together: with 5, which has bits 0 and 2, those built with 0 or 2 lie
            // past their creases and those with 1 before them.
            auto const near = [&](double crease, int i) { return crease + (signs >> i & 1 ? beside : -beside); };
            // Clockwise; two corners at one crease, one edge along another, and a narrow tip.
            QEBpar_pos const corners[] = {{near(1, 0), 0.5}, {1.4, 0.6}, {near(1, 1), 0.8}, {near(2, 0), 0.7},
                                          {near(2, 2), 0.4}, {2.6, 0.3}, {near(3, 1), 0.2}, {2.5, 0.2}};
            BODY* const body = make_sheet(skin, skin.param_range());
            FACE* const face = faces_of(body).front();
            std::vector<VERTEX*> vertices;
            for (QEBpar_pos const& each : corners) vertices.push_back(vertex_at(skin.eval_position(each)));
            std::vector<EDGE*> edges;
            std::vector<detail::loop_side> border;
            for (std::size_t i = 0; i < vertices.size(); ++i) {
                std::size_t const next = (i + 1) % vertices.size();
                edges.push_back(line_on(skin, corners[i], corners[next], vertices[i], vertices[next]));
                border.push_back({edges.back(), 0});
            }
            // The outer loop stays first and the new one joins it as a hole.
            detail::set_parts(face, {face->loop(), detail::make_loop(border)});
            settle_ends(edges);
            sg_add_pcurves_to_entity(body);
            // The body has to be sound before the split, so that a flaw found later can be laid to
            // the split alone.
            ASSERT_EQ(flawsOf(body), "");
            double const before = area_of(body);

            ENTITY_LIST pieces;
            ASSERT_TRUE(api_split_face_at_disc(face, pieces, 1).ok());
            EXPECT_EQ(flawsOf(body), "");
            EXPECT_NEAR(area_of(body), before, 1e-4);
            for (ENTITY* piece : pieces) {
                int creases = 0;
                static_cast<FACE*>(piece)->geometry()->equation()->discontinuities_u(creases, 1);
                EXPECT_EQ(creases, 0);
            }
        }
}

TEST(Breaks, APieceKeepsItsOwnPartOfTheGeometry) {
    int constexpr corners = 2000, creases = 20;
    std::vector<QEBposition> zigzag, roof;
    for (int i = 0; i <= corners; ++i) zigzag.emplace_back(i, i % 2, 0.0);
    EDGE* edge = nullptr;
    intcurve const line = polyline(zigzag);
    ASSERT_TRUE(api_make_edge_from_curve(&line, edge).ok());
    ENTITY_LIST pieces;
    ASSERT_TRUE(api_split_edge_at_disc(edge, pieces, 1).ok());
    ASSERT_EQ(pieces.count(), corners - 1);
    for (ENTITY* piece : pieces) {
        curve const& shape = *static_cast<EDGE*>(piece)->geometry()->equation();
        // A piece is one straight stretch and must carry the geometry of that stretch only. Had
        // the pieces kept the whole curve of 2001 points, the storage would grow with the square
        // of the number of corners.
        ASSERT_EQ(static_cast<intcurve const&>(shape).cur()->get_cur()->count(), 2);
    }

    // The height is a zigzag in u plus one in v, so every one of the 20 x 20 cells is flat with
    // slopes of 1 both ways, and its area is sqrt(1 + 1 + 1).
    for (int i = 0; i <= creases; ++i)
        for (int j = 0; j <= creases; ++j) roof.emplace_back(i, j, i % 2 + j % 2);
    std::vector<double> const at = knots(creases);
    int pole_u = 0, pole_v = 0;
    spline const skin(bs3_surface_from_ctrlpts(1, 0, 0, pole_u, creases + 1, 1, 0, 0, pole_v, creases + 1, roof.data(),
                                               nullptr, QEBresabs, int(at.size()), at.data(), int(at.size()), at.data(),
                                               QEBresnor));
    BODY* const body = make_sheet(skin, skin.param_range());
    ENTITY_LIST faces;
    ASSERT_TRUE(api_split_face_at_disc(faces_of(body).front(), faces, 1).ok());
    ASSERT_EQ(faces.count(), creases * creases);
    for (ENTITY* face : faces) {
        ASSERT_NEAR(area_of(face), std::sqrt(3.0), 1e-6);
        surface const& shape = *static_cast<FACE*>(face)->geometry()->equation();
        // The size is fixed for a single cell, although the whole roof was built from 21 x 21 =
        // 441 positions.
        ASSERT_EQ(static_cast<spline const&>(shape).sur()->get_sur()->poles.size(), 4u * 4u);
    }
    EXPECT_EQ(flawsOf(body), "");
}

// Such surfaces show their B-spline at need: that of a piece is as small as the piece.
TEST(Breaks, APieceOfADrawnOrSpunFaceFollowsItsOwnPartAlone) {
    // The profile's stretches have length sqrt(2) and a mean distance of 50.5 from the axis. Drawn
    // over 1.5 they give 1.5 sqrt(2) each, and spun through 1.5 radians 50.5 times as much.
    int constexpr corners = 400;
    std::vector<QEBposition> zigzag;
    for (int i = 0; i <= corners; ++i) zigzag.emplace_back(50 + i % 2, 0, i);
    intcurve const profile = polyline(zigzag);
    QEBunit_vector const up(0, 0, 1), aside(0, 1, 0);
    QEBinterval const all(0.0, corners), part(0.5, 2.0);
    struct {
        char const* name;
        spline shape;
        double area;
    } const cases[] = {
        {"drawn", spline(new sum_spl_sur(profile, straight({0, 0, 0}, aside), all, part)), 1.5 * std::sqrt(2.0)},
        {"spun", spline(new rot_spl_sur(profile, {0, 0, 0}, up, all, part)), 1.5 * 50.5 * std::sqrt(2.0)},
        {"beside a drawn one",
         spline(new off_spl_sur(spline(new sum_spl_sur(profile, straight({0, 0, 0}, aside), all, part)), 0.0)),
         1.5 * std::sqrt(2.0)},
    };
    for (auto const& [name, shape, area] : cases) {
        SCOPED_TRACE(name);
        BODY* const body = make_sheet(shape, shape.param_range());
        ENTITY_LIST faces;
        ASSERT_TRUE(api_split_face_at_disc(faces_of(body).front(), faces, 1).ok());
        ASSERT_EQ(faces.count(), corners);
        for (ENTITY* face : faces) {
            ASSERT_NEAR(area_of(face), area, 1e-5 * area);
            surface const& own = *static_cast<FACE*>(face)->geometry()->equation();
            // This is an upper bound and not an exact size, as the three kinds of surface need not
            // take the same number of poles for one stretch.
            ASSERT_LT(static_cast<spline const&>(own).sur()->get_sur()->poles.size(), 1000u);
        }
        EXPECT_EQ(flawsOf(body), "");
    }
}

} // namespace
