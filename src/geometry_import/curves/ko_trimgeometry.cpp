#include "geometry_import/curves/ko_trimgeometry.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>
#include <vector>

#include "foundation/progress.h"
#include "geometry_import/curves/curve_making.h"
#include "model/spline_knots.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/bspline/checks.h"
#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/pcurve.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

check_fix repairs(double tolerance) {
    check_fix wanted;
    wanted.changed = 1;
    wanted.point_tol = wanted.curve_tol = tolerance;
    wanted.surface_tol = wanted.knot_tol = QEBresabs;
    wanted.factor = 1.0;
    wanted.repairs = 0xffff;
    return wanted;
}

// A curve that ends beside a pole would leave a sliver of the surface between the two.
template <class IsPole>
double movedOntoPole(double value, QEBinterval const& range, IsPole isPole) {
    if (range.is_finite())
        for (double const end : {range.low(), range.high()})
            if (std::fabs(value - end) < QEBresabs && isPole(end)) return end;
    return value;
}

// Whether two opposite borders of a surface lie that near to each other. Between others there is a slit that is meant.
bool bordersMeet(surface const& shape, bool inU, double tolerance) {
    QEBinterval const across = inU ? shape.param_range_u() : shape.param_range_v();
    QEBinterval const along = inU ? shape.param_range_v() : shape.param_range_u();
    if (!across.is_finite() || !along.is_finite()) return false;
    auto const placeAt = [&](double end, double t) {
        return shape.eval_position(inU ? QEBpar_pos{end, t} : QEBpar_pos{t, end});
    };
    for (int i = 0; i <= 8; ++i) {
        double const t = along.interpolate(i / 8.0);
        if (placeAt(across.low(), t).distance_to_point(placeAt(across.high(), t)) > tolerance) return false;
    }
    return true;
}

} // namespace

void Ko_RepairGeom::repair(curve& shape) {
    double const tolerance = 10 * QEBresabs;
    QEBinterval const range = shape.param_range();
    if (!range.is_empty() && shape.length(range.low(), range.high()) < 100 * QEBresabs) return;
    std::unique_ptr<check_status_list> const asked(check_status_list::add_error(check_coincident_ctrlpts));
    bool const isSlit =
        range.is_finite() &&
        shape.eval_position(range.low()).distance_to_point(shape.eval_position(range.high())) > tolerance;
    if (!isSlit) check_status_list::add_error(asked.get(), check_bad_closure);
    std::unique_ptr<check_status_list> found;
    shape.unshare();
    api_block([&] { found.reset(d3_cu_check(shape, repairs(tolerance), NULL_REF, asked.get())); });
}

void Ko_RepairGeom::repair(pcurve& shape) {
    if (!shape.cur() || !shape.surf()) return;
    shape.unshare();
    surface const& base = *shape.surf();
    bs_curve_data const& trace = *shape.cur()->get_cur();
    for (int const end : {0, trace.count() - 1}) {
        QEBposition const pole = trace.point(end);
        QEBpar_pos const moved{
            movedOntoPole(pole.x, base.param_range_u(), [&](double u) { return base.singular_at_u(u); }),
            movedOntoPole(pole.y, base.param_range_v(), [&](double v) { return base.singular_at_v(v); })};
        bs2_curve_set_ctrlpt(shape.cur(), end, moved, trace.weight(end));
    }
}

void Ko_RepairGeom::repair(surface& shape) {
    error_trap([&] {
        Ko_TaskScope const task("SplineSurfaceCheck", "SplineSurfaceCheck");
        if (!bordersMeet(shape, true, QEBresabs) && !bordersMeet(shape, false, QEBresabs)) return;
        std::unique_ptr<check_status_list> const asked(check_status_list::add_error(check_bad_closure));
        std::unique_ptr<check_status_list> found;
        shape.unshare();
        found.reset(d3_sf_check(shape, repairs(QEBresabs), NULL_REF, asked.get()));
    });
}

namespace {

// How near a curve of that length comes to its surface. In a document of metres, QEBresabs is much of a small part.
double closeFit(double length) { return std::min(QEBresabs, std::max(1e-6 * length, QEBresmch)); }

} // namespace

Ko_ParIntCurve::Ko_ParIntCurve(pcurve const& equation, int samples) : equation_(equation) {
    if (equation.cur() && equation.surf() && !createIsoParam()) createSampled(samples);
}

Ko_ParIntCurve::~Ko_ParIntCurve() = default;

int_cur* Ko_ParIntCurve::make_int_cur() {
    if (!curve_) return nullptr;
    api_block([&] {
        check_fix applied;
        bs3_curve_fix_coi_verts(curve_.get(), repairs(QEBresabs), applied);
    });
    std::unique_ptr<bs2_curve_def> trace = planeSplineOf(equation_);
    return new par_int_cur(curve_.release(), QEBresfit, *equation_.surf(), trace.release()); // the caller's
}

bool Ko_ParIntCurve::createIsoParam() {
    surface const& base = *equation_.surf();
    bool constantU = true;
    if (!isIsoParam(constantU)) return false;

    QEBinterval const range = equation_.param_range();
    QEBpar_pos const start = equation_.eval(range.low()), end = equation_.eval(range.high());
    double const value = constantU ? start.u : start.v;

    // The ends come from the parameters: where a closed line meets itself, points don't tell them apart.
    std::unique_ptr<curve> const line(constantU ? base.v_param_line(value) : base.u_param_line(value));
    double low = constantU ? start.v : start.u, high = constantU ? end.v : end.u;
    if (!line) return false;
    // Some surfaces have fitted lines. That of a profile moved or turned is the profile itself.
    if (is_intcurve(line.get()) && static_cast<intcurve const&>(*line).fitol() > QEBresabs) return false;
    if (high < low) {
        line->negate();
        low = -low;
        high = -high;
    }
    curve_.reset(bs3_curve_make_cur(*line, low, high, closeFit(line->length(low, high))));
    if (!curve_) return false;
    bs3_curve_reparam(range.low(), range.high(), curve_.get());
    // The line ends with the surface, and the parameter curve may go on.
    for (double const t : {range.low(), range.high()})
        if (bs3_curve_position(t, curve_.get()).distance_to_point(eval(t)) > QEBresabs) {
            curve_.reset();
            return false;
        }
    if (bs3_curve_degree(curve_.get()) == 1) bs3_curve_degree_elevate(curve_.get());
    return true;
}

// Only one that also runs evenly along the line: the two are read at equal parameters.
bool Ko_ParIntCurve::isIsoParam(bool& constantU) const {
    bs_curve_data const& trace = *equation_.cur()->get_cur();
    int const last = trace.count() - 1;
    QEBposition const first = trace.point(0);
    auto const evenly = [&](double QEBposition::*along, double QEBposition::*across) {
        double const way = trace.point(last).*along - first.*along;
        if (Gk_Func::equal(way, 0.0, Gk_Def::FuzzReal)) return false;
        for (int i = 0; i <= last; ++i) {
            auto const knots = trace.knots.begin() + i + 1;
            double const at = std::accumulate(knots, knots + trace.degree, 0.0) / trace.degree; // where the pole counts
            double const even = first.*along + way * (at - trace.low()) / (trace.high() - trace.low());
            if (!Gk_Func::equal(trace.point(i).*along, even, Gk_Def::FuzzReal) ||
                !Gk_Func::equal(trace.point(i).*across, first.*across, Gk_Def::FuzzReal) ||
                !Gk_Func::equal(trace.weight(i), trace.weight(0), Gk_Def::FuzzReal))
                return false;
        }
        return true;
    };
    constantU = evenly(&QEBposition::y, &QEBposition::x);
    return constantU || evenly(&QEBposition::x, &QEBposition::y);
}

void Ko_ParIntCurve::createSampled(int samples) {
    Gk_Partition knots = ko_bs2_curve_knots(equation_.cur());
    if (equation_.reversed()) knots.reverse();

    std::vector<std::unique_ptr<bs3_curve_def>> pieces;
    int const steps = std::max(knots.degree(), samples);
    for (int i = 1; i < knots.count(); ++i) {
        double const from = knots[i - 1].value, to = knots[i].value;
        auto piece = sampledSpan(from, to, steps);
        if (!piece) return;
        // One without length can't be joined: the piece before it takes over its range, else the one behind it.
        bool const isShort = bs3_curve_length(piece.get()) < QEBresabs;
        if (isShort && !pieces.empty())
            bs3_curve_reparam(bs3_curve_range(pieces.back().get()).low(), to, pieces.back().get());
        else if (!isShort || i + 1 == knots.count()) {
            if (pieces.empty()) bs3_curve_reparam(knots[0].value, to, piece.get());
            pieces.push_back(std::move(piece));
        }
    }
    for (auto& piece : pieces)
        curve_.reset(curve_ ? bs3_curve_join(curve_.release(), piece.release()) : piece.release());
    bs3_curve_set_form(curve_.get()); // a joined curve counts as open, also where its ends meet
}

std::unique_ptr<bs3_curve_def> Ko_ParIntCurve::sampledSpan(double from, double to, int steps) const {
    QEBinterval const range(from, to);
    QEBvector first, last;
    std::vector<double> parameters{from};
    std::vector<QEBposition> points{eval(from, &first, 1)};
    for (int i = 1; i < steps; ++i) {
        double const t = range.interpolate(double(i) / steps);
        QEBposition const point = eval(t);
        if (point.distance_to_point(points.back()) < 10 * QEBresabs) continue;
        parameters.push_back(t);
        points.push_back(point);
    }
    parameters.push_back(to);
    points.push_back(eval(to, &last, -1));

    auto const unlessZero = [](QEBvector const& slope) {
        return slope.len() > QEBresnor ? optional_ref<QEBvector const>(slope) : NULL_REF;
    };
    std::unique_ptr<bs3_curve_def> made(bs3_curve_interp_knots(static_cast<int>(points.size()), points.data(),
                                                               parameters.data(), unlessZero(first), unlessZero(last)));
    // A long way over a bent surface takes more steps. The curve is farthest off between its points.
    double off = 0.0, stride = QEBresfit, way = 0.0;
    for (std::size_t i = 1; made && i < parameters.size(); ++i) {
        double const t = std::midpoint(parameters[i - 1], parameters[i]);
        double const gap = eval(t).distance_to_point(bs3_curve_position(t, made.get()));
        if (!std::isfinite(gap)) return nullptr;
        off = std::max(off, gap);
        stride = std::max(stride, points[i].distance_to_point(points[i - 1]));
        way += points[i].distance_to_point(points[i - 1]);
    }
    // An edge has to lie on its face to the last digit; only where that takes too many steps, the fit will do.
    int const many = 200, most = 1000;
    if (off > (2 * steps <= many ? closeFit(way) : QEBresfit) && 2 * steps <= most)
        return sampledSpan(from, to, 2 * steps);
    if (off > stride) return nullptr; // it has lost its way between the points
    return made;
}

QEBposition Ko_ParIntCurve::eval(double t, QEBvector* derivative, int side) const {
    double const sign = equation_.reversed() ? -1.0 : 1.0;
    QEBpar_pos uv;
    QEBpar_vec slope;
    bs2_curve_evaluate(sign * t, equation_.cur(), uv, &slope, 1, equation_.reversed() ? -side : side);
    slope = {sign * slope.du, sign * slope.dv};
    uv = uv + equation_.offset();

    // At a crease the surface is taken on the side on which the curve runs.
    surface const& base = *equation_.surf();
    bool const uBelow = side * slope.du < 0 && base.discontinuity_at_u(uv.u);
    bool const vBelow = side * slope.dv < 0 && base.discontinuity_at_v(uv.v);
    int const quadrant = uBelow ? (vBelow ? 2 : 1) : (vBelow ? 3 : 0);
    QEBposition point;
    QEBvector along[2];
    base.eval(uv, point, along, nullptr, quadrant);
    if (derivative) *derivative = along[0] * slope.du + along[1] * slope.dv;
    return point;
}

std::unique_ptr<intcurve> curveInSpace(pcurve const& trace, QEBinterval const& range) {
    if (!trace.cur() || !trace.surf()) return nullptr;
    auto const placeAt = [&](double share) {
        return trace.surf()->eval_position(trace.eval_position(range.interpolate(share)));
    };
    auto const isAtStart = [&](double share) {
        return placeAt(share).distance_to_point(placeAt(0.0)) <= Gk_Def::FuzzPos;
    };
    if (isAtStart(0.5) && isAtStart(1.0)) return nullptr;

    intcurve made(Ko_ParIntCurve(trace, 5).make_int_cur());
    if (!made.cur_present()) return nullptr;
    made.limit(range);
    return std::make_unique<intcurve>(made);
}

Gk_Partition ko_bs2_curve_knots(bs2_curve_def* bs2) {
    bs_curve_data const* const data = bs2 ? bs2->get_cur() : nullptr;
    return data ? knotsOf(*data) : Gk_Partition();
}
