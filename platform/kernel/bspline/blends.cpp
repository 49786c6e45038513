/*
 * Makes a rolling-ball blend between two support surfaces as a fitted spline. Both supports are
 * offset by their radii, and the curve where the offsets meet is the path of the ball's centre.
 * Around each point of that path an arc joins the two contact points, and a net is fitted to these
 * arcs. Parameter u runs across the blend from the first support to the second, v along the path.
 */
#include "platform/kernel/bspline/blends.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "platform/kernel/bspline/interpolation.h"
#include "platform/kernel/bspline/intersections.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/reshaping.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/messages.h"
#include "platform/kernel/runtime/numbers.h"

support_surface::support_surface(surface const* s, double r) : support(s), radius(r) {}

namespace {

[[noreturn]] void fail() { sys_error(qebtolm_api_errmod.message_code(0)); }

support_surface const& surface_of(support_data const& data) {
    auto const* const support = dynamic_cast<support_surface const*>(&data);
    // Written as a negated comparison so that a radius that is not a number is refused along with
    // zero and negative ones.
    if (!support || !support->support || !(support->radius > 0)) fail();
    return *support;
}

// Where the ball's centre may be, as far as this support is concerned.
std::unique_ptr<surface> centres(support_surface const& support, QEBbox const& box) {
    if (is_spline(support.support)) // exact, where a fitted offset would shift the centre line
        return std::unique_ptr<surface>(new spline(new off_spl_sur(*support.support, support.radius)));
    int error = 0;
    std::unique_ptr<surface> result(offset_surface(*support.support, box, support.radius, error));
    if (!result) fail();
    return result;
}

std::unique_ptr<curve> centre_line(surface const& s1, surface const& s2, blend_surface_create_options const& options) {
    detail::trace_point start;
    // The offsets may meet in several curves, and options.start selects the one to trace. The
    // point found there must pass the test against the box, too, before tracing begins.
    if (!detail::meeting_near(s1, s2, options.start, start) || !(options.box >> start.p)) fail();
    std::vector<detail::trace_point> const way = detail::trace_both_ways(s1, s2, start, options.box);
    std::unique_ptr<curve> line(detail::curve_through(s1, s2, way, 0.0, detail::length_of(way)));
    if (!line) fail();
    return line;
}

// The ball that rolls along both supports touches each in one point; the blend is the arc between the two.
class rolling_ball {
public:
    rolling_ball(support_surface const& s1, support_surface const& s2, curve const& line)
        : m_s1(s1), m_s2(s2), m_line(line), m_range(line.param_range()) {}

    // The feet supply only directions. The arc's size comes from the given radii, so a small error
    // in the centre line doesn't change it.
    QEBposition point(double u, double v, QEBvector* du) const {
        QEBposition const centre = m_line.eval_position(v);
        QEBposition foot1, foot2;
        m_s1.support->point_perp(centre, foot1);
        m_s2.support->point_perp(centre, foot2);
        QEBunit_vector const d1 = normalise(foot1 - centre), d2 = normalise(foot2 - centre);
        // The angle lies between 0 and pi, and its sine vanishes at both ends, where the division
        // below would fail.
        double const angle = std::atan2((d1 * d2).len(), dot(d1, d2)), sine = std::sin(angle);
        if (sine < QEBresnor) fail(); // the supports run alike here: no arc, or any
        // Turns evenly from d1 at u = 0 to d2 at u = 1 and keeps unit length: at a right angle, u
        // = 0.5 gives 0.707 of each.
        QEBvector const way = (d1 * std::sin((1 - u) * angle) + d2 * std::sin(u * angle)) * (1 / sine);
        // Radii of 2 and 4 give 2.5 at u = 0.25.
        double const growth = m_s2.radius - m_s1.radius, radius = m_s1.radius + u * growth;
        if (du) {
            // Product rule: the direction turns while the radius grows, and both parts count.
            QEBvector const turning = (d2 * std::cos(u * angle) - d1 * std::cos((1 - u) * angle)) * (angle / sine);
            *du = turning * radius + way * growth;
        }
        return centre + way * radius;
    }

    void eval(double u, double v, QEBposition& p, QEBvector* du, QEBvector* dv, QEBvector* duv) const {
        p = point(u, v, du);
        if (!dv && !duv) return;
        // Along the line by differences, from inside at its ends.
        double const step = 1e-5 * m_range.length();
        // At an end of the line one of the two samples is v itself, so the quotients below divide
        // by the real distance high - low, not by twice the step.
        double const low = std::max(v - step, m_range.low()), high = std::min(v + step, m_range.high());
        QEBvector at_low, at_high;
        QEBposition const before = point(u, low, &at_low), behind = point(u, high, &at_high);
        if (dv) *dv = (behind - before) * (1 / (high - low));
        if (duv) *duv = (at_high - at_low) * (1 / (high - low));
    }

private:
    // References only: the supports and the line must outlive the ball.
    support_surface const &m_s1, &m_s2;
    curve const& m_line;
    QEBinterval m_range;
};

} // namespace

outcome api_make_blend_surface(support_data const& first, support_data const& second, spline*& blend,
                               blend_surface_create_options const& options, TolmOptions const*) {
    // Cleared first and set last, so a call that fails on the way leaves the caller with null.
    blend = nullptr;
    return api_call("api_make_blend_surface", [&] {
        support_surface const &s1 = surface_of(first), &s2 = surface_of(second);
        std::unique_ptr<curve> const line = centre_line(*centres(s1, options.box), *centres(s2, options.box), options);
        rolling_ball const ball(s1, s2, *line);
        double achieved = 0.0;
        // The u range is fixed by the arc formula, while v keeps the centre line's own parameters,
        // so the ball can evaluate the line at v directly.
        detail::net_fit const fit{QEBinterval(0.0, 1.0), line->param_range(), {}, {}, QEBresfit};
        auto net = std::make_unique<bs3_surf_def>(
            detail::fit_net([&ball](double u, double v, QEBposition& p, QEBvector* du, QEBvector* dv,
                                    QEBvector* duv) { ball.eval(u, v, p, du, dv, duv); },
                            fit, achieved));
        // Done while the net is still owned here, because the next line hands it to the blend
        // surface together with the error that the fit achieved.
        bs3_surface_determine_form_v(net.get());
        blend = new spline(new rb_blend_spl_sur(net.release(), achieved));
    });
}
