/*
 * Pushes edges and vertices of sample bodies off their faces and checks that the modeller measures
 * how far, replaces them by tolerant ones and can go back. The usual course is to shift a curve or
 * point in place, let a check or a replacing call act, and compare the tolerance with a distance
 * worked out by hand or by sampling. A plain edge that was replaced is dead afterwards, so the
 * tests go on with the entity handed back. Other tests feed spikes and hills straight to the
 * measuring functions, where sparse samples would pass over the worst place.
 */
#include <functional>
#include <memory>
#include <numbers>
#include <numeric>

#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/greatest_value.h"
#include "platform/kernel/bspline/projection.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/model_file.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"
#include "tests/platform/kernel/modelling/bodies.h"
#include "tests/support/real_parts.h"
#include "tests/support/soundness.h"

namespace {

// Moves the curve of an edge sideways, off its faces and its vertices.
void shift_curve(EDGE* edge, QEBvector const& by) {
    *edge->geometry()->change_equation() *= translate_transf(by);
    detail::touch(edge);
}

// The body is changed in place and handed back, so a call can wrap a maker. Pointers to its edges
// still hold afterwards: the first test reads the tolerance of one edge before and after
// shrinking.
BODY* scaled(BODY* body, double factor) {
    EXPECT_TRUE(api_apply_transf(body, scale_transf(factor, factor, factor)).ok());
    EXPECT_TRUE(api_flatten_body(body).ok());
    return body;
}

// How far an edge lies off its faces, by brute force.
double farthest(EDGE const* edge) {
    // On each face round the edge 501 places are tried, both ends included. Each is dropped onto
    // the surface through its parameters there, and the distance to that foot counts. Samples may
    // miss the very worst place, so the result is a lower bound, and a tolerance has to be at
    // least as large.
    constexpr int places = 500;
    double worst = 0.0;
    for (COEDGE const* coedge : detail::ring(edge)) {
        surface const& ground = *detail::surface_of(coedge);
        for (int i = 0; i <= places; ++i) {
            QEBposition const point = edge->position_at(edge->param_range().interpolate(double(i) / places));
            worst = std::max(worst, point.distance_to_point(ground.eval_position(ground.param(point))));
        }
    }
    return worst;
}

// Moves an edge off its faces, looks for errors, and expects it to be tolerant by just that distance, and sound. Traces
// that end at a pole are a little farther off.
void expect_tolerant_once_moved(BODY* body, EDGE*& edge, QEBvector const& by) {
    shift_curve(edge, by);
    // The pcurves, and the space curves of tolerant coedges, still follow the place the edge has
    // left. They are dropped first, so that the new pcurves are made from the shifted curve.
    for (COEDGE* coedge : detail::ring(edge)) {
        if (is_TCOEDGE(coedge)) static_cast<TCOEDGE*>(coedge)->set_3D_curve(nullptr);
        sg_rm_pcurves_from_entity(coedge);
    }
    sg_add_pcurves_to_entity(body);
    // Taken before the checks, while the pointer still names the edge that was shifted; the check
    // may put another in its place.
    double const off = farthest(edge);
    // Both checks below add to the same two lists, which run side by side: what stands at an index
    // of one is answered at the same index of the other.
    ENTITY_LIST edges, vertices, bad, made;
    get_edges(body, edges);
    get_vertices(body, vertices);
    ENTITY* worst = nullptr;
    double error = 0.0;
    ASSERT_TRUE(api_check_edge_errors(edges, bad, worst, error, QEBresabs, 0, made).ok());
    ASSERT_TRUE(is_TEDGE(worst));
    ASSERT_TRUE(api_check_vertex_errors(vertices, bad, worst, error, QEBresabs, 0, made).ok());
    // The caller's pointer is set to the replacement, because the edge passed in may be dead by
    // now. A second call with the same pointer therefore starts from a tolerant edge.
    edge = static_cast<EDGE*>(made[bad.lookup(edge)]);
    EXPECT_GE(edge->tolerance(), off);
    EXPECT_LE(edge->tolerance(), 1.1 * off);
    int kind = -1;
    EXPECT_FALSE(stch_tti_error_present_in_tedge(static_cast<TEDGE*>(edge), kind)) << kind;
    EXPECT_EQ(flawsOf(body), "");
}

TEST(Tolerance, AnEdgeIsAsTolerantAsItLiesOffItsFaces) {
    for (double const unit : {1e-3, 1.0, 1e3})
        for (sample_body const& sample : sample_bodies()) {
            // Bodies without faces count as having no edges, since there is nothing for an edge to
            // lie off. The loop takes every fifth edge: the 12 of a block give 0, 5 and 10.
            std::size_t const count = faces_of(sample.make()).empty() ? 0 : edges_of(sample.make()).size();
            for (std::size_t i = 0; i < count; i += 5) {
                SCOPED_TRACE(sample.name + (" times " + std::to_string(unit)) + ", edge " + std::to_string(i));
                // Each edge gets a new body, as the two shifts and the final shrinking spoil it
                // for the next.
                BODY* const body = scaled(sample.make(), unit);
                EDGE* edge = edges_of(body)[i];
                if (detail::is_point(edge)) continue;
                // The shift grows with the body, so it is equally large beside the faces at each
                // unit: about 6.2e-3 times the unit here. The second, about 3.7e-2, meets an edge
                // that is tolerant already and has to widen.
                expect_tolerant_once_moved(body, edge, QEBvector(3e-3, -2e-3, 5e-3) * unit);
                expect_tolerant_once_moved(body, edge, QEBvector(-2e-2, 3e-2, 1e-2) * unit);

                ENTITY_LIST restored;
                ASSERT_TRUE(restore_model_text(text_of(body), restored).ok());
                EXPECT_EQ(flawsOf(static_cast<BODY*>(restored[0])), "") << "restored";
                // Read before the next line shrinks the body in place. A tolerance is a length, so
                // a fifth of the size must leave a fifth of the tolerance.
                double const tolerance = edge->tolerance();
                EXPECT_EQ(flawsOf(scaled(body, 0.2)), "") << "smaller";
                EXPECT_NEAR(edge->tolerance(), 0.2 * tolerance, 1e-9 * tolerance);
            }
        }
}

// A seam that ends beside the tip of a cone, or runs past it, has its nearest places elsewhere; its traces end at the
// tip.
TEST(Tolerance, AnswersForTracesThatHaveToEndAtATip) {
    for (bool const of_splines : {false, true})
        for (double const unit : {1e-3, 1.0})
            for (double const off : {1.5e-6, 7e-6, 7e-5, 2e-3}) {
                SCOPED_TRACE(testing::Message() << off << " off, times " << unit << (of_splines ? ", splines" : ""));
                // The profile turns into a flat cone with its tip at the first point, 8 wide and 3
                // high. The shift does not follow the unit: at 1e-3 the largest one, 2e-3, is a
                // quarter of the radius of 8e-3.
                BODY* const body = scaled(make_turned({{0, 0}, {8, 3}, {0, 3}}), unit);
                if (of_splines) convert_to_spline(body);
                // A seam has both its coedges in one loop, which tells it from the rim. The
                // partner is followed directly, so this needs a closed body, where each edge has
                // one.
                for (EDGE* edge : edges_of(body))
                    if (edge->coedge()->loop() == edge->coedge()->partner()->loop())
                        shift_curve(edge, QEBvector(-0.8, 0.5, -0.3) * off);
                sg_rm_pcurves_from_entity(body);
                sg_add_pcurves_to_entity(body);
                ENTITY_LIST edges, vertices, bad, made;
                get_edges(body, edges);
                get_vertices(body, vertices);
                ENTITY* worst = nullptr;
                double error = 0.0;
                ASSERT_TRUE(api_check_edge_errors(edges, bad, worst, error, QEBresabs, 0, made).ok());
                ASSERT_TRUE(api_check_vertex_errors(vertices, bad, worst, error, QEBresabs, 0, made).ok());
                EXPECT_EQ(flawsOf(body), "");
            }
}

// Between two knots of many, so that few places would miss it.
TEST(Tolerance, ASpikeIsMeasuredUpToItsTip) {
    // At degree 1 the control points are the corners, and the knots 0, 0, 1, ..., 199, 200, 200
    // put corner i at parameter i. The spike at 77 rises and falls between 76 and 78, a hundredth
    // of the whole range.
    constexpr int count = 201;
    std::vector<QEBposition> points;
    std::vector<double> knots{0, 0};
    for (int i = 0; i < count; ++i) {
        points.emplace_back(0.02 * i, 0, i == 77 ? 0.01 : 0.0);
        knots.push_back(std::min(i + 1, count - 1));
    }
    intcurve const spiked(
        bs3_curve_from_ctrlpts(1, 0, 0, 0, count, points.data(), nullptr, 1e-6, count + 2, knots.data(), 1e-10), 0.0);
    plane const ground({0, 0, 0}, QEBunit_vector(0, 0, 1));
    EXPECT_NEAR(curve_surface_gap(spiked, spiked.param_range(), ground), 0.01, 1e-9);
    straight const level({0, 0, 0}, QEBunit_vector(1, 0, 0));
    // The line runs from -9 to 9, well past the curve's 0 to 4 in x, so its ends add nothing to
    // the distance.
    EXPECT_NEAR(calculate_curve_tolerance(spiked.param_range(), level, QEBinterval(-9, 9), spiked, QEBinterval()), 0.01,
                1e-9);
}

// Half of the way is one span there, and one place alone meets the hill.
TEST(Tolerance, ALongSpanHidesNoHill) {
    // Each corner has its x as its knot and the end knots are doubled, so the parameter equals x:
    // corners at 0, 1 and 2 give 0, 0, 1, 2, 2. The corners must therefore start at x = 0 and go
    // on to the right.
    auto const polyline = [](std::vector<QEBposition> const& corners) {
        std::vector<double> knots{0.0};
        for (QEBposition const& corner : corners) knots.push_back(corner.x);
        knots.push_back(corners.back().x);
        return intcurve(bs3_curve_from_ctrlpts(1, 0, 0, 0, int(corners.size()), corners.data(), nullptr, 1e-6,
                                               int(knots.size()), knots.data(), 1e-10),
                        0.0);
    };
    std::vector<QEBposition> corners;
    // Twenty spans of 0.05 reach x = 1, and a single one goes from there to 2. The hill stands
    // inside that one, between 1.05 and 1.2.
    for (int i = 0; i <= 20; ++i) corners.emplace_back(0.05 * i, 0, 0);
    corners.emplace_back(2, 0, 0);
    intcurve const measured = polyline(corners);
    intcurve const hill = polyline({{0, 0, 0}, {1.05, 0, 0}, {1.12, 0.01, 0}, {1.2, 0, 0}, {2, 0, 0}});
    // Places on the flat curve are measured to the hill, so the distance is square to its flank
    // and not straight up. Below the top at 1.12 the rising flank, 1 in 7, is 0.01 / 1.0102 =
    // 0.0099 away. The worst place is a trifle further on, near 1.1201, and about 1.2e-5 farther
    // off, which the 2e-5 allows for.
    double const slope = 0.01 / 0.07;
    EXPECT_NEAR(calculate_curve_tolerance(measured.param_range(), hill, hill.param_range(), measured, QEBinterval()),
                0.01 / std::sqrt(1.0 + slope * slope), 2e-5);
}

// A fitted tube swings round its own rims, once between any two of its knots.
TEST(Tolerance, AnEdgeOnTheBorderOfASplineMeetsAllItsWaves) {
    BODY* const body = sample("spun face");
    FACE* const face = first_face(body);
    // The surface alone is swapped for its fit. The edges keep their curves, so they now lie off
    // it by the error of the fit.
    face->set_geometry(make_surface(
        spline(detail::fit_surface(*detail::surface_of(face), detail::surface_of(face)->param_range(), 1e-3))));
    for (EDGE const* const edge : edges_of(body)) {
        double const worst = farthest(edge);
        // Without this, a fit that met the rims closely would leave nothing to measure, and the
        // comparison below would prove little.
        EXPECT_GT(worst, 1e-5);
        EXPECT_NEAR(detail::edge_gap(edge), worst, 0.003 * worst);
    }
}

// What was found is kept, but never for a place that something has left.
TEST(Tolerance, AnEdgeIsMeasuredAnewOnceAnythingHasMoved) {
    double const off = 2e-4;
    QEBtransf const aside = translate_transf({off, off, off}); // that far off any face of a block
    struct {
        // None of these moves calls touch(), as shift_curve() does, so the measurement has to
        // notice the change by itself.
        char const* name;
        std::function<void(EDGE*, FACE*)> move;
    } const moves[] = {
        {"its curve", [&](EDGE* edge, FACE*) { *edge->geometry()->change_equation() *= aside; }},
        {"a surface", [&](EDGE*, FACE* face) { *face->geometry()->change_equation() *= aside; }},
        {"a face, to another surface",
         [&](EDGE*, FACE* face) {
             std::unique_ptr<surface> const moved(detail::surface_of(face)->copy_surf(aside));
             face->set_geometry(make_surface(*moved));
         }},
    };
    for (auto const& each : moves) {
        EDGE* const edge = edges_of(sample("block")).front();
        // Asking before the move matters: it gives the edge a value to keep, which could then go
        // stale.
        EXPECT_NEAR(detail::edge_gap(edge), 0.0, 1e-9) << each.name;
        api_block([&] {
            each.move(edge, edge->coedge()->loop()->face());
            EXPECT_NEAR(detail::edge_gap(edge), off, 0.5 * off) << each.name;
            // Failing on purpose makes the block undo the move. The gap has to be read before
            // this, and the check after the block sees the edge and its faces back in place.
            detail::fail();
        });
        EXPECT_NEAR(detail::edge_gap(edge), 0.0, 1e-9) << each.name << ", and back";
    }
}

TEST(Tolerance, PiecesOfATolerantEdgeAreMeasuredAnew) {
    BODY* const body = sample("block");
    EDGE* edge = edges_of(body).front();
    double const length = edge->length(), turn = 1e-3;
    // It leaves its faces the more, the farther it goes.
    straight slanting = static_cast<straight const&>(*edge->geometry()->equation());
    // For an edge that runs against its curve the tilt is subtracted, so that along the edge
    // itself it leans the same way in both cases. It leaves each of its two faces by about 0.6e-3
    // for each unit of length.
    slanting.direction = normalise(slanting.direction + (edge->sense() ? -1.0 : 1.0) * turn * QEBvector(0.6, 0.6, 0.6));
    // The range is saved here and put back on the new curve. The direction was normalised, so the
    // same range still means the same length.
    QEBinterval const range = edge->param_range();
    edge->set_geometry(make_curve(slanting));
    edge->set_param_range(range);
    TEDGE* tolerant = nullptr;
    ASSERT_TRUE(api_replace_edge_with_tedge(edge, tolerant).ok());
    double const whole = tolerant->tolerance();
    VERTEX* const middle = detail::vertex_for(tolerant, range.mid_pt());
    EDGE* const rest = sg_split_edge_at_vertex(tolerant, middle, range.mid_pt());
    // The gap grows evenly from one end, so the piece at that end needs half the tolerance and the
    // other needs all of it. Taking the smaller and the larger leaves open which piece keeps the
    // old entity.
    EXPECT_NEAR(std::min(tolerant->tolerance(), rest->tolerance()), whole / 2, 1e-3 * turn * length);
    EXPECT_NEAR(std::max(tolerant->tolerance(), rest->tolerance()), whole, 1e-3 * turn * length);
    expect_sound(body);
}

TEST(Tolerance, QueriesLeaveTheModelAsItIs) {
    BODY* const body = sample("tolerant block");
    for (EDGE* edge : edges_of(body)) {
        if (!is_TEDGE(edge)) continue;
        static_cast<TEDGE*>(edge)->set_update(1);
        // The cast relies on a tolerant edge having tolerant vertices at its ends.
        static_cast<TVERTEX*>(edge->start())->set_update(1);
    }
    // The text is taken after the flags are set, so a difference at the end can come from nothing
    // but the queries in between.
    std::string const before = text_of(body);
    for (EDGE* edge : edges_of(body)) {
        double const measured = is_TEDGE(edge) ? 2e-4 : 0.0; // as far as its traces are off
        EXPECT_NEAR(edge->tolerance(), measured, 1e-6);
    }
    expect_sound(body);
    for (FACE* face : faces_of(body)) {
        loop_type type = 0;
        ASSERT_TRUE(api_loop_type(face->loop(), type).ok());
    }
    EXPECT_EQ(text_of(body), before);
}

TEST(Tolerance, AnEdgeOffItsFacesBecomesTolerantAndPlainAgain) {
    BODY* const body = sample("block");
    EDGE* const edge = edges_of(body).front();
    double const area = area_of(body), off = 2e-4;
    // Whichever axis the edge follows, this takes it off at least one of its faces by just this
    // distance. The gap is measured to each face by itself, so it is 2e-4 and not that times the
    // root of 2.
    shift_curve(edge, {0, off, off});
    EXPECT_NEAR(detail::edge_gap(edge), off, 1e-6);

    ENTITY_LIST edges, needy;
    get_edges(body, edges);
    ASSERT_TRUE(api_get_edges_needing_tolerization(edges, needy, QEBresabs).ok());
    ASSERT_EQ(needy.count(), 1);
    EXPECT_EQ(needy[0], edge);

    TEDGE* tolerant = nullptr;
    ASSERT_TRUE(api_replace_edge_with_tedge(edge, tolerant).ok());
    EXPECT_TRUE(edge->dead());
    EXPECT_NEAR(tolerant->tolerance(), off, 1e-6);
    EXPECT_TRUE(is_TVERTEX(tolerant->start()) && is_TVERTEX(tolerant->end()));
    for (COEDGE* coedge : detail::ring(tolerant)) {
        ASSERT_TRUE(is_TCOEDGE(coedge) && coedge->geometry());
        EXPECT_LT(detail::track_gap(static_cast<TCOEDGE*>(coedge)), 2 * off);
    }
    expect_sound(body, "tolerant");
    EXPECT_NEAR(area_of(body), area, 1e-2);
    // The old list still names the dead edge, so both lists are emptied before the second search.
    needy.clear();
    edges.clear();
    get_edges(body, edges);
    ASSERT_TRUE(api_get_edges_needing_tolerization(edges, needy, QEBresabs).ok());
    EXPECT_EQ(needy.count(), 0);

    // The curve goes back first, because a plain edge has to lie on its faces again.
    shift_curve(tolerant, {0, -off, -off});
    EDGE* plain = nullptr;
    ASSERT_TRUE(api_replace_tedge_with_edge(tolerant, plain).ok());
    EXPECT_FALSE(is_TEDGE(plain));
    for (COEDGE* coedge : detail::ring(plain)) EXPECT_FALSE(is_TCOEDGE(coedge));
    EXPECT_EQ(edges_of(body).size(), 12u);
    expect_sound(body, "plain again");
}

// They are fits, and lie a little farther off than the faces. One that is much farther off belongs elsewhere.
TEST(Tolerance, ATolerantEdgeAnswersForItsTraces) {
    double const off = 1.5e-3;
    // The traces stay behind when the curve moves, so the whole shift counts against them: the
    // root of 1 + 1 + 0.09 is 1.446, which makes the tolerance 2.17e-3. With 9 along the edge they
    // would be 9.1 times as far off as the faces; they are then left out, and the faces alone ask
    // for 1.5e-3.
    for (auto const& [along, needed] : {std::pair{0.3, std::sqrt(2.09)}, std::pair{9.0, 1.0}}) {
        BODY* const body = sample("block");
        TEDGE* tolerant = nullptr;
        ASSERT_TRUE(api_replace_edge_with_tedge(edges_of(body).front(), tolerant).ok()); // which gives it traces
        QEBvector const way = normalise(tolerant->end_position() - tolerant->start_position());
        QEBvector aside(1, 1, 1); // that far off both faces
        // The edge follows an axis, so this leaves 1 in each of the two directions across it and
        // nothing along it.
        aside -= dot(aside, way) * way;
        shift_curve(tolerant, off * (aside + along * way));
        // An edge that is tolerant already may go through the same call, with one pointer for both
        // arguments, and is measured anew.
        ASSERT_TRUE(api_replace_edge_with_tedge(tolerant, tolerant).ok());
        EXPECT_NEAR(tolerant->tolerance(), needed * off, 0.01 * off);
        update_edge_tolerance(tolerant);
        EXPECT_NEAR(tolerant->tolerance(), needed * off, 0.01 * off);
    }
}

TEST(Tolerance, ChecksListWhatTheyReplaceAtTheSameIndex) {
    BODY* const body = sample("block");
    // Noted before the check, since the edges it replaces drop out of the body.
    std::vector<EDGE*> const all = edges_of(body);
    for (int const i : {2, 7}) shift_curve(all[i], QEBvector(1, 1, 1) * (1e-4 * (i + 1)));
    ENTITY_LIST edges, bad, made;
    get_edges(body, edges);
    ENTITY* worst = nullptr;
    double error = 0.0;
    ASSERT_TRUE(api_check_edge_errors(edges, bad, worst, error, QEBresabs, 0, made).ok());
    ASSERT_EQ(bad.count(), 2);
    ASSERT_EQ(made.count(), 2);
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(bad[i], all[i ? 7 : 2]);
        EXPECT_TRUE(bad[i]->dead() && is_TEDGE(made[i]));
    }
    // The worst is named by its replacement, not by the dead edge. Edge 7 was moved by 1e-4 * 8
    // along each axis, and its error is that distance from a face, not the longer way it went.
    EXPECT_EQ(worst, made[1]);
    EXPECT_NEAR(error, 8e-4, 1e-5);
    expect_sound(body, "after the check");
}

TEST(Tolerance, AVertexOffItsEdgesBecomesTolerant) {
    BODY* const body = sample("block");
    VERTEX* const vertex = edges_of(body).front()->start();
    vertex->geometry()->set_coords(vertex->geometry()->coords() + QEBvector(1e-4, 1e-4, 0));
    ENTITY_LIST vertices, bad, made;
    get_vertices(body, vertices);
    ENTITY* worst = nullptr;
    double error = 0.0;
    ASSERT_TRUE(api_check_vertex_errors(vertices, bad, worst, error, QEBresabs, 0, made).ok());
    ASSERT_EQ(made.count(), 1);
    EXPECT_EQ(bad[0], vertex);
    TVERTEX* const tolerant = static_cast<TVERTEX*>(made[0]);
    // The edges still meet at the old corner, and the tolerance has to reach back to it: 1.41e-4.
    EXPECT_NEAR(tolerant->tolerance(), 1e-4 * std::sqrt(2.0), 1e-6);
    expect_sound(body, "after the check");

    tolerant->geometry()->set_coords(tolerant->geometry()->coords() + QEBvector(1e-4, 1e-4, 0));
    // The lists are not emptied, so the second finding stands at index 1. The edges have stayed
    // where they were, and the two moves add up to 2.83e-4.
    ASSERT_TRUE(api_check_vertex_errors(list_of({tolerant}), bad, worst, error, QEBresabs, 0, made).ok());
    EXPECT_EQ(made[1], tolerant) << "widened where it stands";
    EXPECT_NEAR(tolerant->tolerance(), 2e-4 * std::sqrt(2.0), 2e-6);
    expect_sound(body, "after the second check");
}

TEST(Tolerance, ErrorsOfTolerantEdges) {
    TEDGE* edge = nullptr;
    for (EDGE* each : edges_of(sample("tolerant block")))
        if (is_TEDGE(each)) edge = static_cast<TEDGE*>(each);
    ASSERT_TRUE(edge);
    int kind = -1;
    EXPECT_FALSE(stch_tti_error_present_in_tedge(edge, kind)) << kind;

    // Far below the 2e-4 by which the traces are off, so the check has to object. This kind, 0, is
    // mended by widening the tolerance.
    edge->set_tolerance(1e-5);
    ASSERT_TRUE(stch_tti_error_present_in_tedge(edge, kind));
    EXPECT_EQ(kind, 0);
    EXPECT_EQ(stch_fix_tti(edge, kind), 1);
    EXPECT_GE(edge->tolerance(), detail::edge_gap(edge));

    // A bad pcurve must not widen the tolerance.
    TCOEDGE* const coedge = static_cast<TCOEDGE*>(edge->coedge());
    // A copy is moved by 0.1 in both parameters and takes the place of the good pcurve. That is
    // reported as kind 1, which the fix declines by returning 0.
    pcurve shifted = coedge->geometry()->equation();
    shifted.set_offset({0.1, 0.1});
    coedge->set_geometry(new PCURVE(shifted));
    // The caller owns the result of the check and has to free it.
    std::unique_ptr<tm_check_result> const found(tm_check_tedge_tcoedge_bad_geom(coedge));
    ASSERT_TRUE(found);
    EXPECT_EQ(found->type(), tedge_tcoedge_bad_geom::id());
    ASSERT_TRUE(stch_tti_error_present_in_tedge(edge, kind));
    EXPECT_EQ(kind, 1);
    EXPECT_EQ(stch_fix_tti(edge, kind), 0);
}

// Hills so narrow that each has a station beside its top and one in each valley.
TEST(GreatestValue, IsFoundBesideASingleStation) {
    std::vector<double> stations(21);
    std::iota(stations.begin(), stations.end(), 0.0);
    // The tops are at 0.7, 2.7 and so on, while the stations 0, 1, 2, 3 read 0.45, 0.89, 0.45,
    // 0.89. The search has to climb from a station such as 1 to the top beside it to come near 1.
    auto const hills = [](double t) { return std::abs(std::sin(std::numbers::pi / 2 * (t + 0.3))); };
    EXPECT_NEAR(detail::greatest_value(stations, 0.0, hills, hills), 1.0, 1e-3);
}

} // namespace
