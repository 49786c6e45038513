/*
 * Turns bodies, faces and edges into splines, brings simple shapes back from them, trims surfaces
 * to what their faces use, and fits new surfaces to old ones. These operations work in place, so
 * the tests note faces, edges and areas first and look at the same pointers afterwards. Area
 * serves as the main witness: a face that lost a piece, gained its complement or was cut at the
 * wrong seam shows it there. The trimming tests add the cases where a surface must not simply
 * shrink to the range of its traces, such as poles, tips and nearby knots.
 */
#include <cmath>
#include <numbers>

#include <gtest/gtest.h>

#include "platform/kernel/bspline/checks.h"
#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/parameter_lines.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/geometry_exchange.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/splitting.h"
#include "tests/platform/kernel/modelling/bodies.h"
#include "tests/support/body_variants.h"
#include "tests/support/real_parts.h"
#include "tests/support/shaping.h"
#include "tests/support/structure.h"

namespace {

surface const& shape(FACE* face) { return *face->geometry()->equation(); }

// An edge may have no curve, and then this gives null, so callers check before they look at the
// kind. The overload for faces takes a surface for granted.
curve const* shape(EDGE* edge) { return edge->geometry() ? edge->geometry()->equation() : nullptr; }

TEST(Conversion, EverythingBecomesASplineInPlace) {
    pushed_option const careful("check_level", 30);
    for (sample_body const& sample : sample_bodies()) {
        SCOPED_TRACE(sample.name);
        BODY* const body = sample.make();
        model_parts const before(body);
        double const old_area = area_of(body);
        convert_to_spline(body);
        // Equality of the parts means that the conversion exchanged geometry under the same faces
        // and edges. That is also why the lists taken before it can be walked below.
        EXPECT_EQ(model_parts(body), before);
        for (FACE* face : before.faces) EXPECT_TRUE(is_spline(&shape(face)));
        for (EDGE* edge : before.edges) EXPECT_TRUE(!shape(edge) || is_intcurve(shape(edge)));
        EXPECT_NEAR(area_of(body), old_area, 2e-3 * old_area);
        expect_sound(body);
    }
}

TEST(Conversion, QuinticsAreNeverRational) {
    for (sample_body const& sample : sample_bodies()) {
        SCOPED_TRACE(sample.name);
        BODY* const body = sample.make();
        double const old_area = area_of(body);
        sg_convert_to_spline_quintic_nub(body, 1e-3);
        model_parts const parts(body);
        for (FACE* face : parts.faces) {
            // The cast is unchecked and holds only because the conversion has just made splines of
            // the faces. The same goes for the curves further down.
            bs3_surf_def const* const net = static_cast<spline const&>(shape(face)).sur();
            EXPECT_EQ(bs3_surface_degree_u(net), 5);
            EXPECT_EQ(bs3_surface_degree_v(net), 5);
            EXPECT_FALSE(bs3_surface_rational_u(net) || bs3_surface_rational_v(net));
        }
        for (EDGE* edge : parts.edges)
            if (curve const* const along = shape(edge)) {
                EXPECT_EQ(bs3_curve_degree(static_cast<intcurve const*>(along)->cur()), 5);
            }
        // Circles and spheres have no exact form without weights, so the area may stray further
        // here than after the plain conversion above.
        EXPECT_NEAR(area_of(body), old_area, 5e-3 * old_area);
    }
}

// As many formats tell a bent plate: its surface closes without a period, and the border is cut at the seam.
TEST(Conversion, AFaceAcrossASeamWithoutAPeriodKeepsItsArea) {
    double constexpr turn = 2 * std::numbers::pi;
    cone const pipe({0, 0, 0}, {0, 0, 1}, {2, 0, 0}, 1, 0, 1, 1);
    for (double const behind : {0.5, 0.005}) {
        // The sheet is 5 long and spans an angle of 1 + behind at radius 2, which makes 5 * 2 * (1
        // + behind): 15 for the first value and 10.05 for the second. The second leaves a strip
        // only 0.01 wide behind the seam.
        double const area = 10 * (1 + behind);
        BODY* const body = make_sheet(pipe, QEBpar_box(QEBinterval(0, 5), QEBinterval(turn - 1, turn + behind)));
        FACE* const face = first_face(body);
        for (EDGE* edge : edges_of(body))
            if (is_ellipse(shape(edge))) {
                // Angle 0 of the pipe is at (2, 0), and both arcs of the border pass it. They are
                // split there so that no edge crosses the seam of the surface that is put in
                // below.
                QEBposition const seam(2, 0, edge->start()->geometry()->coords().z);
                sg_split_edge_at_vertex(edge, vertex_at(seam));
            }
        spline closed(bs3_surface_make_sur(pipe, get_face_box(face), 1e-6));
        // The surface is marked as closed in v and not as periodic, which is the situation the
        // test is about. The face keeps its orientation because the spline is negated where the
        // pipe is left-handed.
        bs3_surface_set_closed_v(closed.sur());
        if (pipe.left_handed()) closed.negate();
        detail::exchange_surface(face, closed);
        // Checks the starting point, so that a wrong area after the conversion can be laid to the
        // conversion.
        ASSERT_NEAR(area_of(body), area, 1e-3);
        sg_convert_to_spline_quintic_nub(body, 1e-4);
        EXPECT_NEAR(area_of(body), area, 1e-2);
    }
}

TEST(Conversion, SimpleShapesAreRecognisedAgain) {
    struct {
        char const* name;
        BODY* (*make)();
    } const simple[] = {{"drilled block",
                         [] {
                             return make_drilled_block({0, 0, 0}, {10, 10, 4}, 2);
                         }},
                        {"cylinder",
                         [] {
                             return make_frustum({1, 2, 3}, {0, 3, 4}, 2, 2);
                         }},
                        {"sphere", [] {
                             return make_sphere({1, 1, 1}, 3);
                         }}};
    for (auto const& [name, make] : simple) {
        SCOPED_TRACE(name);
        BODY* const body = make();
        model_parts const parts(body);
        std::vector<int> kinds;
        // The kinds are noted before the conversion and compared by index afterwards. This works
        // because parts keeps pointing to the same faces in the same order.
        for (FACE* face : parts.faces) kinds.push_back(shape(face).type());
        convert_to_spline(body);
        simplify_options options;
        options.set_simplification_tol(1e-4);
        ENTITY* entity = body;
        ASSERT_TRUE(api_simplify_entity(entity, &options).ok());
        EXPECT_EQ(entity, body);
        for (std::size_t i = 0; i < kinds.size(); ++i) EXPECT_EQ(shape(parts.faces[i]).type(), kinds[i]);
        for (EDGE* edge : parts.edges) EXPECT_FALSE(is_intcurve(shape(edge)));
        EXPECT_TRUE(is_closed_solid_body(body));
        expect_sound(body);
    }
    // The counterpart: a free-form patch resembles none of the simple kinds and has to stay a
    // spline, here with no options given.
    BODY* const wave = make_patch();
    ENTITY* entity = wave;
    ASSERT_TRUE(api_simplify_entity(entity, nullptr).ok());
    EXPECT_TRUE(is_spline(&shape(model_parts(wave).faces[0])));
}

// The hole seems to be all that there is of it, until somebody turns it back.
TEST(Conversion, ATurnedRingKeepsTheSurfaceThatItNeeds) {
    BODY* const washer = make_turned({{45, 0}, {50, 0}, {50, 5}, {45, 5}});
    for (FACE* const face : model_parts(washer).faces) {
        if (!is_planar_face(face)) continue;
        double const area = areaOf(face);
        convert_to_spline(face);
        // With its sense turned, the same loops enclose the other part of the plane, so the
        // trimming sees the face the wrong way round. If it cut the surface down to that part, the
        // ring between radius 45 and 50 would lack ground once it is turned back.
        face->set_sense(!face->sense());
        trim_face(face);
        face->set_sense(!face->sense());
        EXPECT_NEAR(areaOf(face), area, 1e-5 * area);
    }
}

// Its traces were told with few digits, and end just before the tip.
TEST(Conversion, ATrimmedConeKeepsItsTip) {
    BODY* const body = make_turned({{0, 0}, {5, 3}, {0, 3}});
    convert_to_spline(body);
    for (EDGE* edge : edges_of(body)) {
        // An edge whose two coedges belong to one loop is a seam. Only seams lead to the tip, so
        // only they are shortened, by 4e-6 at either end.
        if (edge->coedge()->loop() != edge->coedge()->partner()->loop()) continue;
        QEBinterval const range = edge->param_range();
        edge->set_param_range(QEBinterval(range.low() + 4e-6, range.high() - 4e-6));
    }
    for (FACE* face : faces_of(body)) {
        // The tip is a line of the surface that shrinks to a point. A surface cut to the shortened
        // traces would begin just beside it and lose that line, so the number of such lines must
        // not change.
        std::size_t const tips = detail::singular_lines(shape(face)).size();
        trim_face(face);
        EXPECT_EQ(detail::singular_lines(shape(face)).size(), tips);
    }
}

// The rim runs through a pole, on whose two sides its trace lies half a turn apart.
TEST(Conversion, ATrimmedCapKeepsItsAreaWhereItsRimMeetsAPole) {
    sphere ball({0, 0, 0}, 5.0);
    // The pole is put on the rim itself: at angle 1 the circle of radius 4 at z = -3 passes (4 cos
    // 1, 4 sin 1, -3), which is 5 from the centre. The origin direction has to be perpendicular to
    // the pole, and it is.
    ball.pole = normalise(QEBvector(4 * std::cos(1.0), 4 * std::sin(1.0), -3));
    ball.origin = QEBunit_vector(-std::sin(1.0), std::cos(1.0), 0);
    EDGE* const rim = make_circle({0, 0, -3}, QEBunit_vector(0, 0, 1), QEBvector(4, 0, 0));
    BODY* const body = make_body({make_face(ball, {{{rim, 1}}})});
    convert_to_spline(body);
    trim_face(faces_of(body)[0]);
    // A cap has the area 2 pi * radius * height. This one goes from z = -5 to z = -3, so it is 2
    // pi * 5 * 2 = 20 pi, whereas the other side of the rim would give 80 pi.
    double const area = 20 * std::numbers::pi;
    EXPECT_NEAR(area_of(body), area, 1e-5 * area);
}

TEST(Conversion, ATrimmedFaceEndsWithItsSurface) {
    surface const& whole = shape(model_parts(make_patch()).faces[0]);
    QEBpar_box const part(QEBinterval(0.2, 0.7), QEBinterval(0.1, 0.6));
    BODY* const body = make_sheet(whole, part);
    FACE* const face = model_parts(body).faces[0];
    trim_face(face);
    EXPECT_NEAR(shape(face).param_range_u().low(), 0.2, 1e-6);
    EXPECT_NEAR(shape(face).param_range_v().high(), 0.6, 1e-6);
    expect_sound(body);

    EDGE* const edge = face->loop()->start()->edge();
    trim_edge_geom(edge);
    EXPECT_NEAR(edge->geometry()->equation()->param_range().length(), edge->param_range().length(), 1e-9);

    for (int const sense : {0, 1}) {
        BODY* const cylinder = make_frustum({0, 0, 0}, {0, 0, 5}, 2, 2);
        EDGE* const rim = model_parts(cylinder).edges[0];
        // A reversed edge counts its parameter against the curve's, with the opposite sign. Its
        // range from -2 to -0.5 is therefore the stretch from 0.5 to 2 on the circle, and both
        // senses must leave a curve that starts at 0.5.
        QEBinterval const range = sense ? QEBinterval(-2.0, -0.5) : QEBinterval(0.5, 2.0);
        rim->set_sense(sense);
        rim->set_param_range(range);
        // Taken before the trimming, so that the edge can be shown to start at the same place
        // although its curve is now an open arc.
        QEBposition const start = rim->position_at(range.low());
        trim_edge_geom(rim);
        EXPECT_FALSE(rim->geometry()->equation()->periodic());
        EXPECT_FALSE(rim->geometry()->equation()->closed());
        EXPECT_NEAR(rim->geometry()->equation()->param_range().low(), 0.5, 1e-9);
        EXPECT_EQ(rim->param_range(), range); // as before, in the edge's own direction
        EXPECT_NEAR(rim->position_at(rim->start_param()).distance_to_point(start), 0.0, 1e-9);
    }
}

// Other readers would take the end and the knot for one.
TEST(Conversion, ATrimmedSurfaceEndsOnAKnotOrClearOfIt) {
    cone const pipe({0, 0, 0}, {0, 0, 1}, {2, 0, 0}, 1, 0, 1, 1);
    spline const whole(bs3_surface_make_sur(pipe, QEBbox({-3, -3, 0}, {3, 3, 5}), 1e-6));
    std::vector<bs_knot_run> const knots = whole.sur()->get_sur()->v.runs;
    for (double const beside : {0.0, 1e-6}) {
        // The sheet ends either exactly on two knots or 1e-6 beyond them, which is too near to
        // keep as a separate knot.
        QEBinterval const around(knots[2].knot - beside, knots[5].knot + beside);
        FACE* const face = first_face(make_sheet(whole, QEBpar_box(whole.param_range_u(), around)));
        trim_face(face);
        std::vector<bs_knot_run> const left = static_cast<spline const&>(shape(face)).sur()->get_sur()->v.runs;
        // Ending on the knots leaves the four from 2 to 5. Ending just beyond them adds one at
        // each end, and those must have moved outwards, since the gaps checked next are to exceed
        // 1e-5.
        EXPECT_EQ(left.size(), beside > 0 ? 6u : 4u);
        for (std::size_t i = 1; i < left.size(); ++i) EXPECT_GT(left[i].knot - left[i - 1].knot, 1e-5);
    }
}

TEST(Conversion, ResurfacingKeepsTheFace) {
    // The same shapes once more at a thousandth of their size. The area is compared relative to
    // itself, so the small ones are held to the same measure.
    for (double const unit : {1.0, 1e-3})
        for (auto make : {make_patch, make_ring, make_swept, make_offset}) {
            BODY* const body = moved(make(), scale_transf(unit, unit, unit));
            FACE* const face = model_parts(body).faces[0];
            double const old_area = areaOf(body);
            FACE* out = nullptr;
            ASSERT_TRUE(api_spline_resurface(out, face, resurface_options()).ok());
            EXPECT_EQ(out, face);
            EXPECT_EQ(bs3_surface_degree_u(static_cast<spline const&>(shape(face)).sur()), 3);
            EXPECT_NEAR(areaOf(body), old_area, 1e-4 * old_area);
        }
    // On three of these sheets the u lines stand still at some place; the last one folds back, which no new fit can
    // mend.
    struct {
        std::vector<double> x;
        bool mended;
    } const faulty[] = {{{0, 1, 0, 1}, true}, {{0, 0, 0, 1}, true}, {{0, 0, 1, 1}, true}, {{0, 2, -1, 1}, false}};
    for (auto const& [x, mended] : faulty) {
        SCOPED_TRACE(testing::PrintToString(x));
        std::vector<QEBposition> points;
        // Each x gives one point at y = 0 and one raised to z = x at y = 1. The sheet is thus
        // twisted and not flat, and its shape depends on x and y alone, however u runs along it.
        for (double const each : x) points.insert(points.end(), {{each, 0, 0}, {each, 1, each}});
        double const u[] = {0, 0, 0, 0, 1, 1, 1, 1}, v[] = {0, 0, 1, 1};
        int pole_u = 0, pole_v = 0;
        spline const sheet(bs3_surface_from_ctrlpts(3, 0, 0, pole_u, 4, 1, 0, 0, pole_v, 2, points.data(), nullptr,
                                                    QEBresabs, 8, u, 4, v, QEBresnor));
        BODY* const body = make_sheet(sheet, sheet.param_range());
        FACE* const face = model_parts(body).faces[0];
        double const old_area = area_of(body);
        FACE* out = nullptr;
        EXPECT_TRUE(any_surface_errors(shape(face)));
        EXPECT_EQ(api_spline_resurface(out, face, resurface_options()).ok(), mended);
        EXPECT_EQ(!any_surface_errors(shape(face)), mended);
        // Holds for the refused sheet too: a failed call must not have cost the face its area.
        EXPECT_NEAR(area_of(body), old_area, 1e-5);
    }
    FACE* out = nullptr;
    // A face on a plane has no spline to fit anew. The call fails, and the result pointer stays
    // null.
    FACE* const flat = model_parts(make_cube()).faces[0];
    EXPECT_FALSE(api_spline_resurface(out, flat, resurface_options()).ok());
    EXPECT_EQ(out, nullptr);
}

} // namespace
