/*
 * Gives the shapes directions across an axis, tidied transforms, and extents from which boxes are
 * made. For a box, box_of_extents asks a shape for its extent along three directions; arc_extent
 * supplies the extreme values for a circular or elliptic part. without_rounding stands apart: it
 * replaces a matrix by an exact turn times a size only where the numbers bear that out, and
 * otherwise returns the transform as it came.
 */
#include "platform/kernel/geometry/frames.h"

#include <algorithm>
#include <cmath>

#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/messages.h"
#include "platform/kernel/runtime/numbers.h"

namespace detail {
// The start direction is at least 25 degrees away from the axis, so the part left across it is
// never shorter than about 0.42 and can be normalised. The axis (0, 0, 1) gives x, the axis (1, 0,
// 0) gives y.
QEBunit_vector across(QEBunit_vector const& axis) {
    double const cos_25_degrees = 0.906307787036650;
    QEBvector const start = std::fabs(axis.x) > cos_25_degrees ? QEBvector(0.0, 1.0, 0.0) : QEBvector(1.0, 0.0, 0.0);
    return normalise(without_part_along(start, axis));
}

void want_similarity(QEBtransf const& t) {
    if (!t.is_similarity()) sys_error(qebtolm_api_errmod.message_code(0));
}

namespace {

// How far the numbers of a matrix with four or five decimals may lie from those of the nearest turn, if that is what it
// means: a scaling that is meant changes the last decimal, which is more. 0: the matrix has other numbers.
double rounding_of(QEBmatrix const& matrix, double size) {
    for (double const step : {1e-3, 1e-4, 1e-5}) {
        // The step is judged against the size: at size 1 four decimals are needed, as 1e-4 <
        // 1.1e-4, while at size 10 three are enough.
        bool is_written = step < 1.1e-4 * size;
        for (int i = 0; i < 9; ++i) {
            double const digits = matrix[i / 3][i % 3] / step;
            is_written = is_written && std::fabs(digits - std::round(digits)) < 1e-6;
        }
        if (is_written) return 0.8 * step;
    }
    return 0.0;
}

double furthest_number(QEBmatrix const& a, QEBmatrix const& b) {
    double most = 0.0;
    for (int i = 0; i < 9; ++i) most = std::max(most, std::fabs(a[i / 3][i % 3] - b[i / 3][i % 3]));
    return most;
}

} // namespace

QEBtransf without_rounding(QEBtransf const& t) {
    QEBmatrix turn = t.affine();
    double const told = std::cbrt(std::fabs(turn.determinant()));
    double const rounding = rounding_of(turn, told);
    bool const is_turn = t.is_similarity();
    if (!is_turn && rounding == 0.0) return t;
    turn *= 1.0 / told;
    double off = 0.0;
    // Newton's way to the nearest turn: half the matrix, half its inverse's columns.
    for (int step = 0; step < 3; ++step) {
        QEBvector rows[3];
        for (int i = 0; i < 3; ++i) rows[i] = {turn[i][0], turn[i][1], turn[i][2]};
        double const volume = turn.determinant();
        for (int i = 0; i < 3; ++i) {
            // The cross product of the other two rows over the volume is a row of the inverse
            // transposed. Dividing by the signed volume lets a mirror stay a mirror.
            QEBvector const better = 0.5 * (rows[i] + rows[(i + 1) % 3] * rows[(i + 2) % 3] * (1.0 / volume));
            off = std::max(off, (better - rows[i]).len());
            for (int j = 0; j < 3; ++j) turn[i][j] = better[j];
        }
    }
    // A size near 1 becomes exactly 1: 1.000004 does, 25.4 stays.
    double const size = std::fabs(told - 1.0) <= std::max(rounded_turn, rounding) ? 1.0 : told;
    if (off <= QEBresmch && std::fabs(told - size) <= QEBresmch) return t; // as exact as numbers are
    turn *= size;
    // A matrix that was no similarity is replaced only if no number moves further than its
    // decimals explain.
    if (!is_turn && !(furthest_number(turn, t.affine()) <= rounding)) return t;
    return {turn, t.translation(), t.scaling(), t.rotate(), t.reflect(), t.shear()};
}

bool same_point(QEBposition const& a, QEBposition const& b) { return a.distance_to_point(b) <= QEBresabs; }
bool same_length(double a, double b) { return std::fabs(a - b) <= QEBresabs; }
bool same_direction(QEBvector const& a, QEBvector const& b) { return same_vector(a, b, QEBresnor); }
bool same_number(double a, double b) { return std::fabs(a - b) <= QEBresnor; }

QEBinterval arc_extent(double a, double b, QEBinterval const& angles) {
    auto const at = [&](double t) { return a * std::cos(t) + b * std::sin(t); };
    double least = std::min(at(angles.low()), at(angles.high())), most = std::max(at(angles.low()), at(angles.high()));
    double const peak = std::atan2(b, a), size = std::hypot(a, b);
    auto const reached = [&](double angle) {
        return angle + full_turn * std::ceil((angles.low() - angle) / full_turn) <= angles.high();
    };
    if (reached(peak)) most = size;
    if (reached(peak + 0.5 * full_turn)) least = -size;
    return {least, most};
}

QEBinterval beside(double t, QEBinterval const& range, double period) {
    double const step = range.is_finite() && range.length() > 0.0 ? 1e-5 * range.length() : 1e-4;
    QEBinterval const both(t - step, t + step);
    return period > 0.0 || !(range >> t) ? both : common_part(both, range);
}

QEBbox box_of_extents(std::function<QEBinterval(QEBvector const&)> const& extent, optional_ref<QEBtransf const> t) {
    QEBinterval sides[3];
    for (int i = 0; i < 3; ++i) {
        QEBvector direction;
        direction[i] = 1.0;
        double shift = 0.0;
        if (t) {
            QEBmatrix const& m = t->affine();
            // A moved point's coordinate i is its dot product with column i, times the scaling,
            // plus the shift. The direction is therefore not of unit length, and extent must allow
            // for that.
            direction = QEBvector(m[0][i], m[1][i], m[2][i]) * t->scaling();
            shift = t->translation()[i];
        }
        QEBinterval const side = extent(direction);
        sides[i] = QEBinterval(side.low() + shift, side.high() + shift);
    }
    return {sides[0], sides[1], sides[2]};
}
} // namespace detail
