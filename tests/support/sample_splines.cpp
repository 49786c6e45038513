/*
 * Makes the sample bodies whose surfaces are splines, either from a net of poles or from a
 * construction that sweeps, spins or offsets. Each surface is wrapped as a sheet over its full
 * parameter range, except for the ring, which closes on itself and becomes a solid.
 */
#include <cmath>
#include <numbers>
#include <vector>

#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/makers.h"
#include "tests/support/sample_bodies.h"

namespace {

constexpr double pi = std::numbers::pi;

// Five poles of degree 3 each way need 5 + 3 + 1 = 9 knots. Four equal ones at each end make the
// surface start and end at its outer poles, from 0 to 10 in x and y.
spline wave() {
    std::vector<QEBposition> points;
    for (int i = 0; i < 5; ++i)
        for (int j = 0; j < 5; ++j) points.emplace_back(2.5 * i, 2.5 * j, std::sin(1.3 * i) * std::cos(0.9 * j));
    double const knots[] = {0, 0, 0, 0, 0.5, 1, 1, 1, 1};
    int u_pole = 0, v_pole = 0;
    return spline(bs3_surface_from_ctrlpts(3, 0, 0, u_pole, 5, 3, 0, 0, v_pole, 5, points.data(), nullptr, QEBresabs, 9,
                                           knots, 9, knots, QEBresnor));
}

// A uniform net that goes round and then repeats its first three rows and columns closes with full smoothness.
spline closed_net() {
    constexpr int round = 8, count = round + 3;
    std::vector<QEBposition> points;
    for (int i = 0; i < count; ++i)
        for (int j = 0; j < count; ++j) {
            // The remainder repeats the first angles exactly, so poles 8, 9 and 10 equal poles 0,
            // 1 and 2 to the last bit.
            double const u = 2 * pi * (i % round) / round, v = 2 * pi * (j % round) / round;
            double const reach = 5 + 2 * std::cos(v);
            points.emplace_back(reach * std::cos(u), reach * std::sin(u), 2 * std::sin(v));
        }
    double knots[count + 4];
    // The 15 knots run from -3 to 11. With degree 3 the surface lives between knots 3 and 11, that
    // is from 0 to 8, one span for each of the 8 different poles.
    for (int i = 0; i < count + 4; ++i) knots[i] = i - 3;
    int u_pole = 0, v_pole = 0;
    return spline(bs3_surface_from_ctrlpts(3, 0, 2, u_pole, count, 3, 0, 2, v_pole, count, points.data(), nullptr,
                                           QEBresabs, count + 4, knots, count + 4, knots, QEBresnor));
}

BODY* whole(surface const& equation) { return make_sheet(equation, equation.param_range()); }

} // namespace

BODY* make_patch() { return whole(wave()); }

// Does without make_sheet, which would make the face double-sided; a solid has an inside.
BODY* make_ring() {
    SHELL* const shell = new SHELL;
    detail::attach_face(shell, make_face_spline(closed_net()));
    return detail::body_of(shell);
}

BODY* make_swept() {
    ellipse const arc({0, 0, 0}, QEBunit_vector(0, 0, 1), QEBvector(3, 0, 0), 0.5);
    straight const path({0, 0, 0}, QEBunit_vector(0, 0.6, 0.8));
    return whole(spline(new sum_spl_sur(arc, path, QEBinterval(0.0, pi), QEBinterval(0.0, 5.0))));
}

// The ellipse spans x from 2 to 6, so it stays clear of the z axis and the surface has no pole.
BODY* make_spun() {
    ellipse const arc({4, 0, 0}, QEBunit_vector(0, -1, 0), QEBvector(2, 0, 0), 0.5);
    QEBinterval const part(0.0, pi);
    return whole(spline(new rot_spl_sur(arc, {0, 0, 0}, QEBunit_vector(0, 0, 1), part)));
}

BODY* make_offset() {
    spline const offset(new off_spl_sur(wave(), 0.25));
    // Called for its effect, with the result dropped. It has to come before the face is made, or
    // the edges would follow a coarser fit.
    offset.sur(QEBresabs / 10); // its edges come from the approximation and must lie on the shape, grown ones too
    return whole(offset);
}
