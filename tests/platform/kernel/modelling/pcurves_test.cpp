/*
 * Checks the parameter-space curves that coedges carry on parametric surfaces: they must follow
 * their edges, join up round the loop and keep to the right side of a seam. Several tests take a
 * sample face or build one on a spline tube, strip its pcurves, make them again and measure the
 * result. This is done both one coedge at a time and for the whole face, and both ways have to
 * pass the same checks. The last test compares the nearest point on an edge with a dense sampling.
 */
#include <algorithm>
#include <cmath>

#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "tests/platform/kernel/bspline/random_splines.h"
#include "tests/platform/kernel/modelling/bodies.h"

namespace {

// On a singular line many parameters give one position, so two tracks can meet there in space and
// still differ in u or v.
bool at_pole(surface const& surf, QEBpar_pos const& uv) {
    return detail::line_at(detail::singular_lines(surf), uv, surf.eval_position(uv));
}

// Each lies on its edge at equal parameters, and ends where the next one begins, on the same side of every seam.
void expect_good_pcurves(FACE* face, std::string const& name) {
    surface const& surf = *face->geometry()->equation();
    for (LOOP* loop : detail::chain(face->loop()))
        for (COEDGE* coedge : detail::ring(loop)) {
            ASSERT_TRUE(coedge->geometry()) << name;
            pcurve const track = coedge->geometry()->equation();
            QEBinterval const range = detail::coedge_range(coedge);
            double farthest = 0.0;
            for (int i = 0; i <= 20; ++i) {
                double const t = range.interpolate(i / 20.0);
                // A reversed coedge has the negated parameter of its edge: at t = -2 it is where
                // the edge is at 2.
                QEBposition const on_edge = coedge->edge()->position_at(coedge->sense() ? -t : t);
                farthest = std::max(farthest, surf.eval_position(track.eval_position(t)).distance_to_point(on_edge));
            }
            // The edge itself may miss the surface, so twice its own gap is allowed on top of
            // 1e-5.
            EXPECT_LT(farthest, 1e-5 + 2 * detail::edge_gap(coedge->edge())) << name;
            ASSERT_TRUE(coedge->next()->geometry()) << name;
            QEBpar_pos const end = track.eval_position(range.high());
            QEBpar_pos const next =
                coedge->next()->geometry()->equation().eval_position(detail::coedge_range(coedge->next()).low());
            // The join is measured in parameters because in space both sides of a seam are the
            // same points, and a jump by a period would go unseen.
            EXPECT_TRUE(at_pole(surf, end) || (next - end).len() < 1e-5) << name;
        }
}

void add_pcurves(FACE* face, bool one_by_one) {
    if (one_by_one)
        for (COEDGE* coedge : detail::ring(face->loop())) sg_add_pcurve_to_coedge(coedge);
    else
        sg_add_pcurves_to_entity(face);
}

TEST(Pcurves, MadeAnewTheyFollowTheirEdgesRoundTheLoop) {
    for (char const* name : {"patch", "ring", "swept face", "spun face", "offset face"})
        for (bool const one_by_one : {false, true}) {
            FACE* const face = faces_of(sample(name)).front();
            sg_rm_pcurves_from_entity(face);
            // If a pcurve were left over, the checks below could pass without a new one having
            // been made.
            for (COEDGE* coedge : detail::ring(face->loop())) ASSERT_FALSE(coedge->geometry()) << name;
            add_pcurves(face, one_by_one);
            expect_good_pcurves(face, name);
            EXPECT_EQ(get_loop_type(face->loop()), 1) << name;
        }
}

// An importer may have one from its source, which counts its turns from elsewhere.
TEST(Pcurves, MissingOnesGoOnFromTheOneThatIsThere) {
    // kept stands for both the coedge and the way: kept % 4 is the place in the ring of the one
    // that stays, and from 4 on the others are added singly. So 6 keeps the third and adds the
    // rest one by one.
    for (char const* name : {"ring", "spun face"})
        for (std::size_t kept = 0; kept < 8; ++kept) {
            bool const one_by_one = kept >= 4;
            FACE* const face = faces_of(sample(name)).front();
            QEBpar_vec const periods = detail::periods_of(*face->geometry()->equation());
            std::vector<COEDGE*> const ring = detail::ring(face->loop());
            for (std::size_t i = 0; i < ring.size(); ++i) {
                if (i != kept % 4) {
                    ring[i]->set_geometry(nullptr);
                    continue;
                }
                pcurve own = ring[i]->geometry()->equation();
                // Moved by whole periods the kept track has the same points but other numbers. The
                // new ones must go on from those numbers, or the joins would be off by a period.
                own.set_offset(periods);
                ring[i]->set_geometry(new PCURVE(own));
            }
            add_pcurves(face, one_by_one);
            expect_good_pcurves(face, name);
        }
}

// Its ends meet in a crease, or nearly.
spline creased_tube(double gap) {
    std::vector<QEBposition> poles;
    // The poles leave the origin along x and come back to it along y, so the ends meet at a right
    // angle. With gap 0 the last pole is the first again; otherwise the tube stays open by that
    // much.
    for (auto const& [x, y] : {std::pair(0.0, 0.0), {4, 0}, {8, 4}, {4, 8}, {0, 4}, {0, gap}})
        for (double const z : {0.0, 10.0}) poles.emplace_back(x, y, z);
    // Six poles of degree 3 need 6 + 3 + 1 = 10 knots, two of degree 1 need 4. The repeated end
    // knots make the surface begin and end at its border poles, with u from 0 to 3 and v from 0 to
    // 1.
    double const u[] = {0, 0, 0, 0, 1, 2, 3, 3, 3, 3}, v[] = {0, 0, 1, 1};
    int none = 0;
    return spline(bs3_surface_from_ctrlpts(3, 0, gap > 0 ? bs_open : bs_closed, none, 6, 1, 0, bs_open, none, 2,
                                           poles.data(), nullptr, QEBresabs, 10, u, 4, v, QEBresnor));
}

// A tolerant seam between these points of a tube that closes, or nearly does: each of its sides lies on its own border.
void expect_sides_on_their_borders(spline const& tube, QEBposition const& from, QEBposition const& to) {
    VERTEX *const low = vertex_at(from), *const high = vertex_at(to);
    auto const ring = [&](VERTEX* at, double v) {
        std::unique_ptr<curve> const along(tube.u_param_line(v));
        return new EDGE(at, at, make_curve(*along), 0, 9, QEBinterval(0, 3));
    };
    EDGE *const foot = ring(low, 0), *const lid = ring(high, 1), *const seam = line_between(low, high);
    // The loop follows the foot from u = 0 to 3, goes up the seam, back along the lid and down the
    // seam. So the forward side of the seam belongs at u = 3 and the reversed one at u = 0, as the
    // last check expects.
    FACE* const face =
        new FACE(detail::make_loop({{foot, 0}, {seam, 0}, {lid, 1}, {seam, 1}}), nullptr, make_surface(tube), 0);
    TEDGE* tolerant = nullptr;
    ASSERT_TRUE(api_replace_edge_with_tedge(seam, tolerant).ok());
    if (tube.closed_u()) // a gap is the host's to answer for
        for (COEDGE const* side : detail::ring(tolerant)) EXPECT_LE(detail::track_gap(side), tolerant->tolerance());
    else
        tolerant->set_tolerance(1e-3);
    for (bool const one_by_one : {true, false}) {
        sg_rm_pcurves_from_entity(face);
        add_pcurves(face, one_by_one);
        for (COEDGE const* side : detail::ring(tolerant))
            EXPECT_NEAR(side->geometry()->equation().eval_position(side->param_range().mid_pt()).u,
                        side->sense() ? 0 : 3, 1e-3)
                << one_by_one;
    }
}

// The edge over the gap lies on one border, and is as near to it on its way along the other.
TEST(Pcurves, WhereASurfaceNearlyClosesTheLoopKnowsOnWhichSideItIs) {
    for (double const gap : {1e-3, 0.05}) // with few digits edges miss their surface by that, too
        expect_sides_on_their_borders(creased_tube(gap), {0, 0, 0}, {0, 0, 10});
}

// Nor does an edge with few digits lie on the seam: both of its sides stay where the loop has them.
TEST(Pcurves, BesideTheSeamOfASurfaceWithoutPeriodEachSideKeepsItsBorder) {
    spline const tube = creased_tube(0);
    // Near its borders the tube moves about 12 units per unit of u, so 5e-5 puts the edge some
    // 6e-4 beside the seam.
    for (double const u : {5e-5, 3 - 5e-5}) {
        SCOPED_TRACE(u);
        expect_sides_on_their_borders(tube, tube.eval_position({u, 0}), tube.eval_position({u, 1}));
    }
}

// A tube with a crease where it closes ends there. A loop across that goes on at the other end.
TEST(Pcurves, BehindTheSeamOfASurfaceWithoutPeriodThereIsNothing) {
    spline const tube = creased_tube(0);
    // They go round a strip over the seam, from u = 2.8 through 3 to 0.2 and back at a higher v.
    QEBpar_pos const corners[] = {{2.8, 0.4}, {3, 0.4}, {0.2, 0.4}, {0.2, 0.6}, {3, 0.6}, {2.8, 0.6}};
    std::vector<VERTEX*> vertices;
    for (QEBpar_pos const& corner : corners) vertices.push_back(vertex_at(tube.eval_position(corner)));
    std::vector<detail::loop_side> sides;
    for (int i = 0; i < 6; ++i) {
        QEBpar_pos const from = corners[i], to = corners[(i + 1) % 6];
        bool const is_upright = from.u == to.u;
        double a = is_upright ? from.v : from.u, b = is_upright ? to.v : to.u;
        // From 3 to 0.2 the difference is 2.8, so 3 becomes 0 and the edge spans 0 to 0.2. On the
        // way back, 0.2 to 3 becomes 0.2 to 0, which makes a reversed edge with the range -0.2 to
        // 0.
        if (std::abs(b - a) > 1) (a > b ? a : b) -= 3; // the end at 3 is also the one at 0
        curve* const along = is_upright ? tube.v_param_line(from.u) : tube.u_param_line(from.v);
        QEBinterval const range(std::min(a, b), std::max(a, b));
        sides.push_back(
            {new EDGE(vertices[i], vertices[(i + 1) % 6], make_curve(*along), a > b, 9, a > b ? -range : range), 0});
        delete along;
    }
    FACE* const face = new FACE(detail::make_loop(sides), nullptr, make_surface(tube), 0);
    for (bool const one_by_one : {true, false}) {
        sg_rm_pcurves_from_entity(face);
        add_pcurves(face, one_by_one);
        for (COEDGE* coedge : detail::ring(face->loop())) {
            pcurve const track = coedge->geometry()->equation();
            for (double const share : {0.0, 0.5, 1.0}) {
                // Without a period there is no surface at u = 3.2, so a track can't simply run on
                // over the seam; it has to change to the other end.
                double const at = track.eval_position(coedge->param_range().interpolate(share)).u;
                EXPECT_TRUE(at > -1e-6 && at < 3 + 1e-6) << at << (one_by_one ? ", one by one" : "");
            }
        }
    }
}

TEST(Pcurves, OnlyParametricSurfacesWantThem) {
    BODY* const body = sample("cylinder");
    sg_add_pcurves_to_entity(body);
    for (EDGE* edge : edges_of(body)) EXPECT_FALSE(edge->coedge()->geometry());
}

TEST(Pcurves, TheirRangeIsFittedToTheCoedge) {
    // One that is too long is cut where it is; one over another range is stretched.
    FACE* const face = faces_of(sample("patch")).front();
    COEDGE* const coedge = face->loop()->start();
    QEBinterval const range = detail::coedge_range(coedge);
    surface const& surf = *face->geometry()->equation();
    QEBpar_pos const from = coedge->geometry()->equation().eval_position(range.low());
    QEBpar_pos const to = coedge->geometry()->equation().eval_position(range.high());
    // A straight track over twice the range is at `to` halfway. Cut at range.high() it still ends
    // there, whereas squeezing all of it into the range would end it at beyond.
    QEBpar_pos const beyond = to + (to - from);
    coedge->set_geometry(detail::straight_pcurve(surf, from, beyond, {range.low(), range.high() + range.length()}));
    stch_fix_coedge_pcurve_form(coedge);
    EXPECT_LT((coedge->geometry()->equation().eval_position(range.high()) - to).len(), 1e-9);
    // Here the ends are right but the range lies wholly after the coedge's, so there is nothing to
    // cut and the parameters have to be mapped.
    coedge->set_geometry(detail::straight_pcurve(surf, from, to, {range.high() + 1, range.high() + 5}));
    stch_fix_coedge_pcurve_form(coedge);
    for (double const end : {range.low(), range.high()})
        EXPECT_LT((coedge->geometry()->equation().eval_position(end) - (end == range.low() ? from : to)).len(), 1e-9);
    EXPECT_TRUE(coedge->geometry()->equation().param_range() == range);
}

TEST(Pcurves, AStraightOneBecomesALine) {
    FACE* const face = faces_of(sample("patch")).front();
    COEDGE* const coedge = face->loop()->start();
    QEBinterval const range = detail::coedge_range(coedge);
    QEBpar_pos const from = coedge->geometry()->equation().eval_position(range.low());
    QEBpar_pos const to = coedge->geometry()->equation().eval_position(range.high());
    // Four poles at thirds of the way, with each end knot four times, give one cubic piece, which
    // is the straight line itself when bulge is 0. A bulge of 0.1 on the second pole moves the
    // curve in v by 4/9 of that, about 0.044, a third of the way along.
    auto const cubic = [&](double bulge) {
        std::vector<QEBposition> points;
        for (int i = 0; i <= 3; ++i)
            points.emplace_back(from.u + i / 3.0 * (to.u - from.u),
                                from.v + i / 3.0 * (to.v - from.v) + (i == 1) * bulge, 0);
        double const knots[] = {range.low(),  range.low(),  range.low(),  range.low(),
                                range.high(), range.high(), range.high(), range.high()};
        return new PCURVE(pcurve(bs2_curve_from_ctrlpts(3, 0, 0, 0, 4, points.data(), nullptr, 0, 8, knots, 0), 0,
                                 *face->geometry()->equation()));
    };
    for (double const bulge : {0.0, 0.1}) {
        PCURVE* const before = cubic(bulge);
        coedge->set_geometry(before);
        ASSERT_TRUE(api_simplify_pcurve(coedge, 1e-3).ok());
        // The pointer tells what happened: the straight curve must have been replaced, the bulging
        // one must be the same object as before.
        EXPECT_EQ(coedge->geometry() == before, bulge > 0.0);
    }
}

// The whole curve may come nearer beyond them.
TEST(Tracks, TheNearestPointOfAnEdgeLiesBetweenItsEnds) {
    RandomSplines random;
    for (int i = 0; i < 40; ++i) {
        intcurve const winding(new bs3_curve_def(random.curve(2 + i % 3, i % 2)), 0.0);
        ellipse const oval({}, QEBunit_vector(0, 0, 1), {4, 0, 0}, 0.3);
        curve const& shape = i % 4 ? static_cast<curve const&>(winding) : oval;
        QEBinterval const whole = shape.param_range();
        // The low end falls in the first 40 percent and the high one in the second half, so the
        // range covers at least a tenth of the curve and is never reversed.
        QEBinterval const range(whole.interpolate(random.between(0, 0.4)), whole.interpolate(random.between(0.5, 1)));
        EDGE* const edge = new EDGE(vertex_at(shape.eval_position(range.low())),
                                    vertex_at(shape.eval_position(range.high())), make_curve(shape), 0, 9, range);
        for (int k = 0; k < 20; ++k) {
            QEBposition const p(random.between(-5, 5), random.between(-5, 5), random.between(-2, 2));
            double best = INFINITY;
            // Samples are never nearer than the true nearest point, so the foot may be at most as
            // far as the best of them. A foot beyond the ends could be nearer still, hence the
            // check on the range.
            for (int n = 0; n <= 2000; ++n)
                best = std::min(best, p.distance_to_point(shape.eval_position(range.interpolate(n / 2000.0))));
            detail::edge_foot const foot = detail::nearest_on_edge(edge, p);
            EXPECT_LE(foot.distance, best + 1e-9) << i;
            EXPECT_TRUE(range >> foot.edge_param) << i;
        }
    }
}

} // namespace
