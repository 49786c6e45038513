/*
 * Keeps a box as two corners, with infinite coordinates on boundless sides and a low corner above
 * the high one when empty. Intervals are turned into such corners on the way in and back into
 * bounded or boundless intervals on the way out. Union, enlarging and transforming test for
 * emptiness first, because arithmetic on the inverted corners of an empty box could yield a real
 * one.
 */
#include "platform/kernel/geometry/box.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "platform/kernel/runtime/numbers.h"

namespace {
constexpr double infinite = std::numeric_limits<double>::infinity();

double low_end(QEBinterval const& i) { return detail::has_low(i) ? i.low() : -infinite; }
double high_end(QEBinterval const& i) { return detail::has_high(i) ? i.high() : infinite; }

// An infinite end becomes a missing one; the 0.0 in its place is only a filler that the interval's
// kind overrides.
QEBinterval range_of(double low, double high) {
    if (std::isinf(low))
        return std::isinf(high) ? QEBinterval(0.0, 0.0, QEBinterval::boundless)
                                : QEBinterval(0.0, high, QEBinterval::high_only);
    return std::isinf(high) ? QEBinterval(low, 0.0, QEBinterval::low_only) : QEBinterval(low, high);
}
} // namespace

// Low 1 above high 0 makes the box empty on each axis.
QEBbox::QEBbox() : m_low(1.0, 1.0, 1.0) {}
QEBbox::QEBbox(QEBposition const& p) : m_low(p), m_high(p) {}
QEBbox::QEBbox(QEBposition const& low, QEBposition const& high) : m_low(low), m_high(high) {}
QEBbox::QEBbox(QEBinterval const& x, QEBinterval const& y, QEBinterval const& z)
    : m_low(low_end(x), low_end(y), low_end(z)), m_high(high_end(x), high_end(y), high_end(z)) {}

QEBposition QEBbox::low() const { return m_low; }
QEBposition QEBbox::mid() const { return m_low + 0.5 * (m_high - m_low); }
QEBposition QEBbox::high() const { return m_high; }
QEBinterval QEBbox::x_range() const { return range_of(m_low.x, m_high.x); }
QEBinterval QEBbox::y_range() const { return range_of(m_low.y, m_high.y); }
QEBinterval QEBbox::z_range() const { return range_of(m_low.z, m_high.z); }
bool QEBbox::is_empty() const { return m_low.x > m_high.x || m_low.y > m_high.y || m_low.z > m_high.z; }
// Without the test a default box would report the length of (-1, -1, -1), about 1.73.
double QEBbox::diagonal() const { return is_empty() ? 0.0 : (m_high - m_low).len(); }

bool QEBbox::operator>>(QEBposition const& p) const { return *this >> QEBbox(p); }

bool QEBbox::operator>>(QEBbox const& inner) const {
    // This test comes first, so an empty box lies in another empty one as well.
    if (inner.is_empty()) return true;
    if (is_empty()) return false;
    // Written as a negation so that a coordinate that is no number counts as outside.
    for (int i = 0; i < 3; ++i)
        if (!(inner.m_low[i] >= m_low[i] - QEBresabs && inner.m_high[i] <= m_high[i] + QEBresabs)) return false;
    return true;
}

QEBbox& QEBbox::operator|=(QEBbox const& other) {
    if (other.is_empty()) return *this;
    // Merging into the inverted corners would keep the 1 of an empty box: with [5, 6] it would
    // give [1, 6].
    if (is_empty()) return *this = other;
    for (int i = 0; i < 3; ++i) {
        m_low[i] = std::min(m_low[i], other.m_low[i]);
        m_high[i] = std::max(m_high[i], other.m_high[i]);
    }
    return *this;
}
QEBbox QEBbox::operator|(QEBbox const& other) const { return QEBbox(*this) |= other; }

// Going through a transform keeps the ends in order for a negative factor: [2, 4] times -1 is [-4,
// -2].
QEBbox& QEBbox::operator*=(double factor) { return *this = *this * QEBtransf(QEBmatrix(), {}, factor, 0, 0, 0); }

QEBbox& QEBbox::operator+=(QEBvector const& way) {
    m_low = m_low + way;
    m_high = m_high + way;
    return *this;
}

QEBbox enlarge_box(QEBbox const& box, double by) {
    // Moving the sides of a default box by 1 would turn it into the real box from 0 to 1.
    if (box.is_empty()) return box;
    QEBvector const margin(by, by, by);
    return {box.low() - margin, box.high() + margin};
}

QEBbox operator*(QEBbox const& box, QEBtransf const& t) {
    if (box.is_empty()) return box;
    // Each matrix entry adds its smaller product to the low side and its larger one to the high
    // side, which spares transforming eight corners. The result encloses the turned box, so it can
    // grow with each turn: a unit square turned by 45 degrees gets sides of 1.41.
    QEBposition low = QEBposition() + t.translation(), high = low;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) {
            double const factor = t.scaling() * t.affine()[i][j];
            if (factor == 0.0) continue; // a boundless side times 0 is no number
            // The braces matter: this overload returns values, while the one with two arguments
            // would return references to dead temporaries. For [1, 2] and a factor of -3 it gives
            // -6 and -3.
            auto const [least, most] = std::minmax({factor * box.low()[i], factor * box.high()[i]});
            low[j] += least;
            high[j] += most;
        }
    return {low, high};
}
