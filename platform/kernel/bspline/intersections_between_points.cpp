// Intersections of two surfaces from one given point to another.

#include <algorithm>
#include <memory>
#include <vector>

#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/intersections.h"
#include "platform/kernel/bspline/plane_cuts.h"
#include "platform/kernel/bspline/projection.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/entry_check.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

using arc = std::vector<detail::trace_point>; // from the start to the end
using curves = std::vector<std::unique_ptr<curve>>;

bool is_line(arc const& a) {
    QEBvector const way = a.back().p - a.front().p;
    return way.len() > 0 && std::all_of(a.begin(), a.end(), [&](detail::trace_point const& at) {
               return (way * (at.p - a.front().p)).len() < 0.01 * QEBresabs * way.len() &&
                      (way * at.tangent).len() < 1e-8 * way.len();
           });
}

std::unique_ptr<curve> line_over(arc const& a, double low, double high) {
    QEBvector const way = a.back().p - a.front().p;
    double const scale = way.len() / (high - low);
    QEBunit_vector const direction = normalise(way);
    auto line = std::make_unique<straight>(a.front().p - direction * (scale * low), direction, scale);
    line->limit(QEBinterval(low, high));
    return line;
}

// Finds the stretches of the intersection that join two points.
class connection {
public:
    connection(surface const& s1, surface const& s2, curve_surf_surf_int_options const& options)
        : m_s1(s1), m_s2(s2), m_options(options) {}

    curves between(QEBposition const& start, QEBposition const& end) const {
        curves result;
        for (arc const& a : ways(start, end))
            if (auto shape = shape_of(a)) result.push_back(std::move(shape));
        return result;
    }

private:
    std::vector<arc> ways(QEBposition const& start, QEBposition const& end) const {
        detail::trace_point from, to;
        if (!meeting(start, from) || !meeting(end, to)) return through_guide(start, end);
        return from.p.distance_to_point(to.p) < QEBresabs ? ring(from) : chosen(arcs(from, to));
    }

    // Where the surfaces touch, several branches may meet, and none has a direction. So the one that is meant is
    // followed from the guide point to both ends.
    std::vector<arc> through_guide(QEBposition const& start, QEBposition const& end) const {
        detail::trace_point guide;
        if (!m_options.has_guide_point || !meeting(m_options.guide_point, guide)) return {};
        auto const followed = [&](int sense, QEBposition const& goal) {
            arc way = detail::trace(m_s1, m_s2, guide, sense, region(start, end), &goal);
            detail::trace_point& last = way.back();
            QEBvector const left = goal - last.p; // the trace stops a little short of where the surfaces touch
            if (way.size() < 2 || left.len() > 10 * QEBresabs || (left * last.tangent).len() > QEBresabs) return arc();
            last.p = goal;
            return way;
        };
        for (int const sense : {1, -1}) {
            arc way = followed(-sense, start);
            arc const ahead = followed(sense, end);
            if (way.empty() || ahead.empty()) continue;
            std::reverse(way.begin(), way.end());
            way.insert(way.end(), ahead.begin() + 1, ahead.end());
            return {std::move(way)};
        }
        return {};
    }

    // The point of the intersection beside p; false when p would move too far.
    bool meeting(QEBposition const& p, detail::trace_point& at) const {
        return detail::meeting_near(m_s1, m_s2, p, at) && at.p.distance_to_point(p) <= 10 * QEBresfit;
    }

    QEBbox region(QEBposition const& start, QEBposition const& end) const {
        if (m_options.has_box) return enlarge_box(m_options.box, QEBresfit);
        QEBbox box = QEBbox(start) | QEBbox(end);
        if (m_options.has_guide_point) box |= QEBbox(m_options.guide_point);
        return enlarge_box(box, 10 * box.diagonal() + 1e4); // round any part
    }

    std::vector<arc> arcs(detail::trace_point const& from, detail::trace_point const& to) const {
        std::vector<arc> found;
        for (int const sense : {1, -1}) {
            arc way = detail::trace(m_s1, m_s2, from, sense, region(from.p, to.p), &to.p);
            if (way.size() < 2 || way.back().p.distance_to_point(to.p) > 10 * QEBresabs) continue;
            way.back() = to; // a trace that a border stopped ends a little short of it
            found.push_back(std::move(way));
        }
        return found;
    }

    // One closed curve. The guide direction tells which way it runs at the guide point.
    std::vector<arc> ring(detail::trace_point const& from) const {
        arc way = detail::trace(m_s1, m_s2, from, 1, region(from.p, from.p), nullptr);
        if (way.size() < 3 || way.back().p.distance_to_point(from.p) > 0) return {};
        detail::trace_point guide;
        if (m_options.has_guide_direction && m_options.has_guide_point && meeting(m_options.guide_point, guide) &&
            dot(guide.tangent, m_options.guide_direction) < 0)
            std::reverse(way.begin(), way.end());
        return {std::move(way)};
    }

    // Round a closed branch two ways lead to the end. The guide points tell which one is meant; when they do not, the
    // caller gets both and so learns that the answer is ambiguous.
    std::vector<arc> chosen(std::vector<arc> found) const {
        if (found.size() < 2) return found;
        std::vector<arc> guided;
        std::copy_if(found.begin(), found.end(), std::back_inserter(guided),
                     [&](arc const& a) { return is_guided(a); });
        return guided.size() == 1 ? guided : found;
    }

    bool is_guided(arc const& a) const {
        std::vector<QEBposition> guides;
        if (m_options.has_guide_point) guides.push_back(m_options.guide_point);
        if (ssi_chart_seed const* const seed = m_options.chart_seed)
            for (int i = 0; i < seed->interiorCount; ++i) {
                double const* const p = seed->interiorPoints[i].position;
                guides.emplace_back(p[0], p[1], p[2]);
            }
        return std::all_of(guides.begin(), guides.end(), [&](QEBposition const& p) {
            detail::trace_point at;
            if (!meeting(p, at)) return false;
            for (std::size_t i = 1; i < a.size(); ++i)
                if (detail::passes(a[i - 1], a[i], at.p)) return true;
            return false;
        });
    }

    // With a chart the curve takes over the parameters of the source, because edges keep their ranges. Without one,
    // closed forms are the better curves.
    std::unique_ptr<curve> shape_of(arc const& a) const {
        double low = 0.0, high = detail::length_of(a);
        if (ssi_chart_seed const* const seed = m_options.chart_seed) {
            double const first = seed->startTerminator.terminal.parameter,
                         last = seed->endTerminator.terminal.parameter;
            if (first < last) low = first, high = last;
        } else if (auto conic = closed_form(a)) {
            return conic;
        }
        if (is_line(a)) return line_over(a, low, high);
        return std::unique_ptr<curve>(detail::curve_through(m_s1, m_s2, a, low, high));
    }

    std::unique_ptr<curve> closed_form(arc const& a) const {
        auto cuts = detail::plane_cuts(m_s1, m_s2);
        if (!cuts) return nullptr;
        detail::trace_point const& middle = a[a.size() / 2];
        for (auto& cut : *cuts) {
            if (!is_ellipse(cut.get())) continue; // lines are made over their length
            if (!cut->test_point_tol(a.front().p) || !cut->test_point_tol(middle.p)) continue;
            if (dot(cut->eval_deriv(cut->param(a.front().p)), a[1].p - a[0].p) < 0) cut->negate();
            double const low = cut->param(a.front().p);
            double high = cut->param(a.back().p);
            if (high < low + QEBresnor) high += cut->param_period();
            cut->limit(QEBinterval(low, high));
            return std::move(cut);
        }
        return nullptr;
    }

    surface const &m_s1, &m_s2;
    curve_surf_surf_int_options const& m_options;
};

// What a test asked for: the curve so many times, and with a second number as a curve on the first surface alone.
curves as_planned(curves const& found, std::vector<int> const& numbers, surface const& s1) {
    curves result;
    if (found.empty() || numbers.empty()) return result;
    curve const& c = *found.front();
    for (int i = 0; i < numbers[0]; ++i) {
        if (numbers.size() == 1) {
            result.emplace_back(c.copy_curve());
            continue;
        }
        QEBinterval const range = c.param_range();
        double space_fit = 0.0, parameter_fit = 0.0;
        QEBpar_vec shift;
        result.push_back(std::make_unique<intcurve>(
            bs3_curve_make_cur(c, range.low(), range.high(), QEBresabs), QEBresabs, s1, NULL_REF,
            fit_pcurve_bs2(c, range, s1, QEBresabs, space_fit, parameter_fit, shift)));
    }
    return result;
}

} // namespace

outcome api_curve_surf_surf_int(surface const* s1, surface const* s2, QEBposition const& start, QEBposition const& end,
                                int& count, curve**& found, double&, curve_surf_surf_int_options* options,
                                TolmOptions const*) {
    return api_call("api_curve_surf_surf_int", [&] {
        count = 0;
        found = nullptr;
        if (!s1 || !s2) return;
        curve_surf_surf_int_options const none;
        curves result = connection(*s1, *s2, options ? *options : none).between(start, end);
        if (auto const numbers = forced_answer("api_curve_surf_surf_int")) result = as_planned(result, *numbers, *s1);
        if (result.empty()) return;
        found = tolm_array<curve*>(result.size()); // the caller's, as are the curves
        for (auto& c : result) found[count++] = c.release();
    });
}
