/*
 * Evaluates, bounds, reverses, transforms and projects onto straight lines, ellipses and curves
 * that are a single point. Each curve pairs its shape with a linear map from parameter to place: a
 * scale on the line, an offset to the angle on the ellipse. Transforming adjusts that map so that
 * each parameter still names the image of the same point. Reversing turns t into -t and the limits
 * with it.
 */
#include "platform/kernel/geometry/conic.h"

#include <algorithm>
#include <cmath>

#include "platform/kernel/bspline/feet.h"
#include "platform/kernel/geometry/frames.h"
#include "platform/kernel/runtime/numbers.h"

namespace {
// A null entry is a derivative nobody asked for and is passed over.
void clear_derivatives(QEBvector** derivs, int from, int n) {
    for (int i = from; i < n; ++i)
        if (derivs[i]) *derivs[i] = QEBvector();
}

double along(QEBposition const& p, QEBvector const& direction) { return dot(p - QEBposition(), direction); }
} // namespace

straight::straight() = default;
straight::straight(QEBposition const& root_, QEBunit_vector const& direction_, double scale_)
    : root(root_), direction(direction_), scale(scale_) {}

void straight::evaluate(double t, optional_ref<QEBposition> p, QEBvector** derivs, int n, int) const {
    p.set(root + t * scale * direction);
    if (!derivs) return;
    // All are cleared first because only the first derivative of a line differs from zero.
    clear_derivatives(derivs, 0, n);
    if (n > 0 && derivs[0]) *derivs[0] = scale * direction;
}

QEBbox straight::bound(QEBinterval const& over, optional_ref<QEBtransf const> t) const {
    if (over.is_empty()) return {};
    QEBinterval const piece = detail::finite_part(over);
    QEBposition const low = eval_position(piece.low()), high = eval_position(piece.high());
    // The ends are moved before the box is made, which keeps it tight: a diagonal turned onto an
    // axis gets a flat box, not that of a turned square.
    return t ? QEBbox(low * *t) | high * *t : QEBbox(low) | high;
}

// The root stays, so the point at t is now found at -t and limits of [2, 5] become [-5, -2].
void straight::negate() {
    direction = -direction;
    m_limits.negate();
}

curve& straight::operator*=(QEBtransf const& t) {
    // The cast picks the transform of a plain vector, whose stretch is needed for the scale.
    // Stretched by 3, t = 2 moves from 2 to 6 off the root, just where its point went.
    QEBvector const step = static_cast<QEBvector const&>(direction) * t;
    root = root * t;
    // What a unit vector lacks in its last digit must not add up.
    if (double const length = direction.len(); length > 0.0) scale *= step.len() / length;
    direction = normalise(step);
    return *this;
}

double straight::nearest(QEBposition const& p, optional_ref<double const>) const {
    // With scale 0 the line is a single point and any parameter would do. The result is not cut to
    // the limits.
    return scale == 0.0 ? 0.0 : dot(p - root, direction) / scale;
}

// A negative scale only reverses the run, so it must not make the length negative.
double straight::arc(double low, double high) const { return (high - low) * std::fabs(scale); }

ellipse::ellipse() = default;
ellipse::ellipse(QEBposition const& centre_, QEBunit_vector const& normal_, QEBvector const& major_, double ratio_,
                 double offset_)
    : centre(centre_), normal(normal_), major(major_), ratio(ratio_), offset(offset_) {}

double ellipse::GetMajorAxisLength() const { return major.len(); }

// The vectors from the centre to the points at angle 0 and a quarter turn further on. Any part of
// the major axis along the normal is dropped first, so both lie in the plane.
void ellipse::axes(QEBvector& at_0, QEBvector& at_quarter) const {
    at_0 = detail::without_part_along(major, normal);
    at_quarter = ratio * (normal * at_0);
}

void ellipse::evaluate(double t, optional_ref<QEBposition> p, QEBvector** derivs, int n, int) const {
    QEBvector a, b;
    axes(a, b);
    double const c = std::cos(t + offset), s = std::sin(t + offset);
    QEBvector const round[] = {c * a + s * b, c * b - s * a}; // and on from here with changed signs
    p.set(centre + round[0]);
    // Derivatives repeat after four: the first is round[1], the second -round[0], the third
    // -round[1], the fourth round[0] again.
    for (int i = 0; derivs && i < n; ++i)
        if (derivs[i]) *derivs[i] = (i + 1) % 4 < 2 ? round[(i + 1) % 2] : -round[(i + 1) % 2];
}

QEBbox ellipse::bound(QEBinterval const& over, optional_ref<QEBtransf const> t) const {
    if (over.is_empty()) return {};
    QEBinterval const turn(0.0, detail::full_turn);
    // The limits are in t while the extent is taken over angles, hence the offset. A full turn
    // covers the same points from any start.
    QEBinterval const angles = over.is_finite() ? QEBinterval(over.low() + offset, over.high() + offset) : turn;
    QEBvector a, b;
    axes(a, b);
    return detail::box_of_extents(
        [&](QEBvector const& direction) {
            QEBinterval const swing = detail::arc_extent(dot(a, direction), dot(b, direction), angles);
            double const middle = along(centre, direction);
            return QEBinterval(middle + swing.low(), middle + swing.high());
        },
        t);
}

// About the flipped normal angles count the other way, so the offset changes sign too. With offset
// 0.3, t = 1 was at angle 1.3; now t = -1 is at -1.3, the same point.
void ellipse::negate() {
    normal = -normal;
    offset = 0.0 - offset;
    m_limits.negate();
}

curve& ellipse::operator*=(QEBtransf const& t) {
    QEBvector a, b;
    // Taken before major and normal change, since both vectors are computed from them.
    axes(a, b);
    centre = centre * t;
    if (t.is_similarity()) {
        major = a * t;
        // A mirrored normal would make the curve run the other way round.
        normal = t.mirrors() ? -(normal * t) : normal * t;
        return *this;
    }
    // The images of the axes are no longer at right angles. The true axes lie a fixed angle further on, and the offset
    // gives the parameters back.
    a = a * t;
    b = b * t;
    // The angle at which the image lies farthest from the centre, so the longer axis becomes the
    // major one. A circle sheared to a = (1, 0) and b = (1, 1) gives about 1.02, half axes of
    // 1.618 and 0.618, and a ratio of 0.382.
    double const ahead = 0.5 * std::atan2(2.0 * dot(a, b), a.len_sq() - b.len_sq());
    double const c = std::cos(ahead), s = std::sin(ahead);
    QEBvector const first = c * a + s * b, second = c * b - s * a;
    major = first;
    // Built from the new axes, the normal has the right side under a mirror without a case of its
    // own.
    normal = normalise(first * second);
    ratio = first.len() > 0.0 ? second.len() / first.len() : 1.0;
    offset -= ahead;
    return *this;
}

QEBinterval ellipse::whole_range() const { return {0.0, detail::full_turn}; }
double ellipse::whole_period() const { return detail::full_turn; }

double ellipse::nearest(QEBposition const& p, optional_ref<double const> guess) const {
    QEBvector a, b;
    axes(a, b);
    QEBvector const to_point = p - centre;
    double const x = dot(to_point, a), y = dot(to_point, b);
    // From its axis all points of a circle are equally far, so the guess stands. A true ellipse
    // still has nearest points there and goes on to the search.
    if (x == 0.0 && y == 0.0 && (ratio == 1.0 || a.len_sq() == 0.0)) return guess ? *guess : param_range().low();
    // Both products carry the same radius, which cancels out. The angle is not brought into the
    // limits.
    if (ratio == 1.0) return std::atan2(y, x) - offset;
    std::vector<double> starts;
    // The distance to an ellipse can have two local minima, so the search starts from eight places
    // around it.
    for (int i = 0; i < 8; ++i) starts.push_back(i * detail::full_turn / 8.0);
    auto const evaluator = [this](double t, QEBposition& at, QEBvector& d1, QEBvector& d2) { eval(t, at, d1, d2); };
    return detail::nearest_on_curve(evaluator, whole_range(), whole_period(), starts, p, guess);
}

double ellipse::arc(double low, double high) const {
    // Only a circle has a length in closed form; the general curve takes over for the rest.
    if (ratio != 1.0) return curve::arc(low, high);
    return (high - low) * detail::without_part_along(major, normal).len();
}

degenerate_curve::degenerate_curve(QEBposition const& p) : point(p) {}

void degenerate_curve::evaluate(double, optional_ref<QEBposition> p, QEBvector** derivs, int n, int) const {
    p.set(point);
    if (derivs) clear_derivatives(derivs, 0, n);
}
QEBbox degenerate_curve::bound(QEBinterval const& over, optional_ref<QEBtransf const> t) const {
    if (over.is_empty()) return {};
    return t ? point * *t : point;
}
void degenerate_curve::negate() {
    // Without limits of its own the curve would keep its whole range of [0, 1] instead of going
    // over to [-1, 0].
    if (!m_limits.set()) limit(whole_range()); // the edge on it runs over the negated range
    m_limits.negate();
}
curve& degenerate_curve::operator*=(QEBtransf const& t) {
    point = point * t;
    return *this;
}
QEBinterval degenerate_curve::whole_range() const { return {0.0, 1.0}; }
// Each parameter gives the same point, so the guess is as near as any other.
double degenerate_curve::nearest(QEBposition const&, optional_ref<double const> guess) const {
    return guess ? *guess : param_range().low();
}
