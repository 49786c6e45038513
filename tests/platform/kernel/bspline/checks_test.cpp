/*
 * Runs the curve and surface checks over shapes with a known fault and compares the status numbers
 * that come back. table() supplies curves with the statuses expected for them and for the sheet
 * that drawn_up() makes of them; taken() turns a result list into a vector that can be compared.
 * Further tests narrow the findings to chosen ones and let the checks repair what they find. There
 * a check without repair comes before the repair, and another follows it.
 */
#include "platform/kernel/bspline/checks.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <memory>
#include <vector>

#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/messages.h"

namespace {

using statuses = std::vector<int>;

// Consumes the list: it is deleted here, so the caller must not touch it again. A null list,
// meaning no findings, gives an empty vector.
statuses taken(check_status_list* list) {
    statuses found;
    for (check_status_list const* entry = list; entry; entry = entry->next()) found.push_back(entry->status());
    delete list;
    return found;
}

bs3_curve_def* curve_of(int degree, std::vector<QEBposition> const& points, std::vector<double> knots = {}) {
    int const count = int(points.size());
    if (knots.empty()) {
        // Clamped knots with unit steps. Five points of degree 3 give 0 0 0 0 1 2 2 2 2, nine
        // knots as needed.
        for (int i = 0; i <= count + degree; ++i)
            knots.push_back(std::clamp(double(i - degree), 0.0, double(count - degree)));
    }
    return bs3_curve_from_ctrlpts(degree, 0, 0, 0, count, points.data(), nullptr, 1e-6, int(knots.size()), knots.data(),
                                  1e-10);
}

// The curve moved along z from 0 to 2.
bs3_surf_def* drawn_up(std::unique_ptr<bs3_curve_def> const& c) {
    bs_curve_data const& data = *c->get_cur();
    std::vector<QEBposition> points;
    // The two heights of one curve pole follow each other, so v runs fastest in the array. The v
    // direction is linear with two poles.
    for (int i = 0; i < data.count(); ++i)
        for (double z : {0.0, 2.0}) points.push_back(data.point(i) + QEBvector(0, 0, z));
    double const v[] = {0, 0, 1, 1};
    int pole_u = 0, pole_v = 0;
    return bs3_surface_from_ctrlpts(data.degree, 0, -1, pole_u, data.count(), 1, 0, -1, pole_v, 2, points.data(),
                                    nullptr, 1e-6, int(data.knots.size()), data.knots.data(), 4, v, 1e-10);
}

struct faulty {
    char const* name;
    std::unique_ptr<bs3_curve_def> shape;
    statuses of_curve;
    statuses of_surface; // when the curve is drawn up to a surface
};

std::vector<faulty> table() {
    std::vector<faulty> rows;
    auto const add = [&](char const* name, bs3_curve_def* shape, statuses of_curve,
                         statuses of_surface) -> bs3_curve_def* {
        rows.push_back({name, std::unique_ptr<bs3_curve_def>(shape), std::move(of_curve), std::move(of_surface)});
        return shape;
    };
    add("arch", curve_of(3, {{0, 0, 0}, {1, 2, 0}, {2, 2, 0}, {3, 0, 0}, {5, 1, 0}}), {}, {});
    add("corner", curve_of(1, {{0, 0, 0}, {1, 2, 0}, {3, 0, 0}}), {}, {});
    add("ring", bs3_curve_make_cur(ellipse({1, 0, 0}, {0, 0, 1}, {2, 0, 0}, 0.5), 0, 2 * M_PI, 1e-5), {}, {});
    // The legs (1, 1, 0), (-1, 0, 0) and (1, -1, 0), weighted 1/4, 1/2 and 1/4 at the middle,
    // cancel out. The speed is zero there, and the sheet has no normal either.
    add("cusp", curve_of(3, {{0, 0, 0}, {1, 1, 0}, {0, 1, 0}, {1, 0, 0}}), {0}, {0, 8});
    // At the middle the speed is down to (0, 0, 0.001): not zero, so the curve passes. But it
    // points along z, the way the sheet is drawn, so the sheet's normal vanishes.
    add("halt and return", curve_of(2, {{0, 0, 0}, {3, 0, 0}, {0, 0, 0.001}}), {}, {0, 8});
    add("loop", curve_of(3, {{0, 0, 0}, {4, 3, 0}, {-3, 3, 0}, {1, 0, 0}}), {3}, {3});
    add("loop like its mirror image", curve_of(3, {{9, 0, 0}, {-13, 9, 0}, {13, 9, 0}, {-9, 0, 0}}), {3}, {3});
    // Both directions of the sheet are parallel throughout, which leaves it no normal.
    add("line along the way it is moved", curve_of(1, {{0, 0, 0}, {0, 0, 3}}), {}, {0, 8});
    add("ends that nearly meet", curve_of(2, {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}, {0, 5e-4, 0}}), {4}, {4});
    add("coincident poles", curve_of(3, {{0, 0, 0}, {1, 2, 0}, {1, 2, 0}, {2, 2, 0}, {3, 0, 0}, {5, 1, 0}}), {6}, {6});
    add("three poles at the start", curve_of(3, {{0, 0, 0}, {0, 0, 0}, {0, 0, 0}, {2, 2, 0}, {3, 0, 0}, {5, 1, 0}}),
        {6}, {6});
    // The double knot at 1 separates two linear pieces: one ends at (1, 0, 0) and the next starts
    // at (1, 0.01, 0).
    add("gap", curve_of(1, {{0, 0, 0}, {1, 0, 0}, {1, 0.01, 0}, {2, 0, 0}}, {0, 0, 1, 1, 2, 2}), {9}, {9});
    // Built from good numbers; the test that uses this row spoils a pole afterwards, once the
    // sheet has been made.
    add("pole that is no number", curve_of(1, {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}}), {30}, {30});
    return rows;
}

TEST(Checks, FindEachFaultAndNothingElse) {
    for (faulty const& f : table()) {
        auto* const net = drawn_up(f.shape);
        spline const sheet(net);
        // Status 30 marks the row that still has to be spoilt.
        bool const broken = f.of_curve == statuses{30};
        if (broken) {
            f.shape->get_cur()->poles[4] = std::numeric_limits<double>::quiet_NaN();
            // The spline was built on this net, and writing through the pointer changes what the
            // check sees.
            net->get_sur()->poles[4] = std::numeric_limits<double>::quiet_NaN();
        }
        intcurve const wire(bs3_curve_copy(f.shape.get()), 0.0);
        if (broken) wire.cur()->get_cur()->poles[4] = std::numeric_limits<double>::quiet_NaN();
        EXPECT_EQ(taken(d3_cu_check(wire, NULL_REF, NULL_REF)), f.of_curve) << f.name;
        EXPECT_EQ(taken(d3_sf_check(sheet)), f.of_surface) << f.name;
        // The short query has to agree with the full check on whether there is a fault.
        EXPECT_EQ(any_surface_errors(sheet), !f.of_surface.empty()) << f.name;
    }
}

TEST(Checks, ClosedShapesWithPolesAndSeamsAreSound) {
    QEBbox const room({-5, -5, -5}, {5, 5, 5});
    sphere const ball({1, 0, 0}, 2.0);
    torus const ring({0, 0, 0}, {0, 0, 1}, 3.0, 1.0);
    // Radius 1 and a half angle of 45 degrees put the apex 1 away from the base, well inside the
    // box, so the spline contains it. The ball likewise has poles, and the ring closes both ways.
    cone const spike({0, 0, 0}, {0, 0, 1}, {1, 0, 0}, 1.0, std::sqrt(0.5), std::sqrt(0.5), 1.0);
    for (surface const* s : std::initializer_list<surface const*>{&ball, &ring, &spike})
        EXPECT_EQ(taken(d3_sf_check(spline(bs3_surface_make_sur(*s, room, 1e-4)))), statuses{}) << s->type();
}

TEST(Checks, OnlyAskedFindingsComeBackAndIllegalOnesAlways) {
    std::unique_ptr<bs3_curve_def> const cusp(curve_of(3, {{0, 0, 0}, {1, 1, 0}, {0, 1, 0}, {1, 0, 0}}));
    spline const sheet(drawn_up(cusp));
    std::unique_ptr<check_status_list> const asked(
        check_status_list::add_error(check_status_list::add_error(check_singular), check_self_intersecting));
    // Without a list of wanted errors this sheet yields 0 and 8, as in the table.
    EXPECT_EQ(taken(d3_sf_check(sheet, NULL_REF, NULL_REF, asked.get())), statuses{8});

    // A bent strip offset past its centre everywhere points inside out; one that ends at the centre has no normal
    // there.
    std::unique_ptr<bs3_curve_def> const arc(
        bs3_curve_make_cur(ellipse({0, 0, 0}, {0, 0, 1}, {1, 0, 0}, 1.0), 0, 1.5, 1e-6));
    spline const strip(drawn_up(arc));
    QEBposition p;
    QEBunit_vector const outward = strip.unit_normal({0.7, 0.5});
    // The strip is 2 high, so v = 0.5 lies at z = 1 and (0, 0, 1) is the centre at that height. If
    // the normal points away from it, the distance has to be negative to move inward.
    double const to_centre = dot(outward, strip.eval_position({0.7, 0.5}) - QEBposition(0, 0, 1)) > 0 ? -1 : 1;
    // Half the radius of 1 inward leaves a sound strip of radius 0.5.
    EXPECT_EQ(taken(d3_sf_check(spline(new off_spl_sur(strip, 0.5 * to_centre)), NULL_REF, NULL_REF, asked.get())),
              statuses{});
    // At 1.5 the strip has crossed the axis, and 30 is reported despite the same list.
    EXPECT_EQ(taken(d3_sf_check(spline(new off_spl_sur(strip, 1.5 * to_centre)), NULL_REF, NULL_REF, asked.get())),
              statuses{30});
}

TEST(Checks, RepairsPartPolesAndCloseEnds) {
    check_fix repair, applied;
    // Sets all sixteen low bits, to ask for every repair they can name.
    repair.repairs = 0xffff;
    for (faulty const& f : table()) {
        if (f.of_curve != statuses{4} && f.of_curve != statuses{6}) continue;
        // A copy is repaired, so that the shape itself keeps its fault for the sheet below.
        intcurve const wire(bs3_curve_copy(f.shape.get()), 0.0);
        EXPECT_EQ(taken(d3_cu_check(wire, NULL_REF, applied)), f.of_curve) << f.name;
        EXPECT_EQ(applied.changed, 0) << f.name;
        // The repairing call still reports what it found; only the next check comes back empty.
        EXPECT_EQ(taken(d3_cu_check(wire, repair, applied)), f.of_curve) << f.name;
        EXPECT_NE(applied.changed, 0) << f.name;
        EXPECT_EQ(taken(d3_cu_check(wire, NULL_REF, NULL_REF)), statuses{}) << f.name;

        spline const sheet(drawn_up(f.shape));
        EXPECT_EQ(taken(d3_sf_check(sheet, repair, applied)), f.of_surface) << f.name;
        EXPECT_EQ(taken(d3_sf_check(sheet)), statuses{}) << f.name;
    }
}

TEST(Checks, SayWhetherTheyRepairedAnything) {
    check_fix repair, applied;
    repair.repairs = 0xffff;
    intcurve const point(curve_of(1, {{1, 2, 3}, {1, 2, 3}}), 0.0);
    // Set beforehand to show that the call resets it. Both poles coincide, so the whole curve is
    // one point and parting them is not possible: the fault is reported and nothing changes.
    applied.changed = 1;
    EXPECT_EQ(taken(d3_cu_check(point, repair, applied)), statuses{6});
    EXPECT_EQ(applied.changed, 0);
}

TEST(Checks, SurplusKnotsGoOnlyWhereNothingGapes) {
    check_fix fix;
    // Three equal knots at 1 in degree 2 are one more than continuity allows for, so two poles sit
    // at that parameter: (2, 0, 0) and (2, gap, 0).
    std::vector<double> const knots{0, 0, 0, 1, 1, 1, 2, 2, 2};
    for (double gap : {0.0, 0.01}) {
        std::unique_ptr<bs3_curve_def> const c(
            curve_of(2, {{0, 0, 0}, {1, 1, 0}, {2, 0, 0}, {2, gap, 0}, {3, 1, 0}, {4, 0, 0}}, knots));
        QEBposition const before = bs3_curve_position(1.5, c.get());
        bs3_curve_fix_extra_knots(c.get(), fix, fix);
        EXPECT_EQ(fix.changed != 0, gap == 0);
        // Where the two poles agree, one goes along with a knot, 6 to 5. A gap of 0.01 would be
        // lost that way, so all six stay.
        EXPECT_EQ(c->get_cur()->count(), gap == 0 ? 5 : 6);
        EXPECT_LE(bs3_curve_position(1.5, c.get()).distance_to_point(before), 1e-12);
    }
}

} // namespace
