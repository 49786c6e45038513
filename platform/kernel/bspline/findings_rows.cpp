// What is wrong with one row of poles, a curve's or a surface's, and how it is mended.

#include <algorithm>
#include <cmath>

#include "platform/kernel/bspline/findings.h"
#include "platform/kernel/bspline/least_value.h"
#include "platform/kernel/bspline/records.h"
#include "platform/kernel/runtime/numbers.h"

namespace detail {

namespace {

// Two neighbouring poles this near are one point.
double coincident() { return 0.05 * QEBresabs; }

// One of the curves that lie side by side in a row.
template <class Row>
class column {
public:
    column(Row& row, int number) : m_row(row), m_first(std::ptrdiff_t(4) * number) {}

    int count() const { return m_row.count(); }
    QEBposition at(int i) const {
        double const* const p = pole(i);
        return {p[0] / p[3], p[1] / p[3], p[2] / p[3]};
    }
    void put(int i, QEBposition const& to) const {
        double* const p = pole(i);
        for (int k = 0; k < 3; ++k) p[k] = to[k] * p[3];
    }
    bool near(int i, int k) const { return at(i).distance_to_point(at(k)) < coincident(); }
    bool one_point() const {
        for (int i = 1; i < count(); ++i)
            if (!near(0, i)) return false;
        return true;
    }

private:
    auto* pole(int i) const { return m_row.poles.data() + std::ptrdiff_t(i) * m_row.width + m_first; }

    Row& m_row;
    std::ptrdiff_t m_first;
};

int columns(spline_row const& row) { return row.width / 4; }

// A border of a surface that is one point is a pole, not a fault.
template <class Row>
bool is_pole(column<Row> const& c, int number, int columns) {
    return columns > 1 && (number == 0 || number == columns - 1) && c.one_point();
}

// The farthest that poles i and k lie apart in any column.
double apart(spline_row const& row, int i, int k) {
    double far = 0.0;
    for (int c = 0; c < columns(row); ++c) {
        column const line(row, c);
        far = std::max(far, line.at(i).distance_to_point(line.at(k)));
    }
    return far;
}

double longest_way(spline_row const& row) {
    double longest = 0.0;
    for (int c = 0; c < columns(row); ++c) {
        column const line(row, c);
        double way = 0.0;
        for (int i = 1; i < row.count(); ++i) way += line.at(i - 1).distance_to_point(line.at(i));
        longest = std::max(longest, way);
    }
    return longest;
}

// So near that the ends were meant to meet, and not just those of something tiny.
bool nearly_closed(spline_row const& row) {
    double const gap = apart(row, 0, row.count() - 1);
    return gap < QEBresfit && gap < 0.01 * longest_way(row);
}

} // namespace

bool all_finite(spline_row const& row) {
    auto const finite = [](double value) { return std::isfinite(value); };
    return std::all_of(row.knots.begin(), row.knots.end(), finite) &&
           std::all_of(row.poles.begin(), row.poles.end(), finite);
}

// A knot that stands degree + 1 times cuts the row in two: the pole before it ends the one part, the next one starts
// the other.
bool has_gap(spline_row const& row) {
    int first = row.degree + 1;
    for (std::size_t i = 1; i + 1 < row.runs.size(); first += row.runs[i++].multiplicity) {
        int const surplus = row.runs[i].multiplicity - row.degree;
        if (surplus > 0 && apart(row, first - 1, first - 1 + surplus) > QEBresabs) return true;
    }
    return false;
}

bool badly_closed(spline_row const& row, int form) {
    return form == bs_open ? nearly_closed(row) : apart(row, 0, row.count() - 1) > QEBresabs;
}

bool has_coincident_poles(spline_row const& row) {
    for (int c = 0; c < columns(row); ++c) {
        column const line(row, c);
        if (is_pole(line, c, columns(row))) continue;
        for (int i = 1; i < row.count(); ++i)
            if (line.near(i - 1, i)) return true;
    }
    return false;
}

namespace {

// Joint poles can be made one when they are the same points and their weights differ by one common factor.
bool same_poles(double const* a, double const* b, int width) {
    double const scale = a[3] / b[3];
    for (int i = 0; i < width; i += 4) {
        if (std::abs(a[i + 3] - scale * b[i + 3]) > QEBresnor * std::abs(a[i + 3])) return false;
        for (int k = 0; k < 3; ++k)
            if (std::abs(a[i + k] / a[i + 3] - b[i + k] / b[i + 3]) > QEBresabs) return false;
    }
    return true;
}

} // namespace

bool drop_surplus_knots(spline_row& row) {
    row.regroup();
    std::vector<bs_knot_run> const runs = row.runs;
    auto const drop = [&row](int pole) {
        auto const at = row.poles.begin() + std::ptrdiff_t(pole) * row.width;
        row.poles.erase(at, at + row.width);
        row.knots.erase(row.knots.begin() + pole); // pole `first` goes with the run's first knot
    };
    bool changed = false;
    int first = row.degree + 1;
    for (std::size_t i = 1; i + 1 < runs.size(); ++i) {
        int times = runs[i].multiplicity;
        for (; times > row.degree + 1; --times, changed = true) drop(first); // no support is left for this pole
        if (times == row.degree + 1) {
            double const* const left = row.poles.data() + std::ptrdiff_t(first - 1) * row.width;
            double const* const right = left + row.width;
            if (same_poles(left, right, row.width)) {
                double const scale = left[3] / right[3];
                auto const rest = row.poles.begin() + std::ptrdiff_t(first) * row.width;
                std::transform(rest, row.poles.end(), rest, [scale](double value) { return value * scale; });
                drop(first);
                --times;
                changed = true;
            }
        }
        first += times;
    }
    row.regroup();
    return changed;
}

namespace {

// Spreads poles that coincide towards the next distinct one, in the order `first`, `first + step`, ...; both ends stay.
bool spread(column<spline_row> const& line, int first, int step) {
    int const end = step > 0 ? line.count() - 1 : 0;
    bool changed = false;
    for (int i = first, next; i != end; i = next) {
        next = i + step;
        while (next != end && line.near(next, next - step)) next += step;
        if (next == i + step || line.near(next, next - step)) continue; // alone, or with nothing to move towards
        QEBposition const here = line.at(i);
        QEBvector const way = line.at(next) - here;
        double const apart = std::min(0.1 * QEBresabs, way.len() / std::abs(next - i));
        for (int k = i + step; k != next; k += step) line.put(k, here + normalise(way) * (apart * std::abs(k - i)));
        changed = true;
    }
    return changed;
}

} // namespace

bool spread_poles(spline_row& row) {
    bool changed = drop_surplus_knots(row);
    for (int c = 0; c < columns(row); ++c) {
        column<spline_row> const line(row, c);
        if (is_pole(line, c, columns(row)) || line.one_point()) continue;
        changed |= spread(line, 0, 1);
        changed |= spread(line, row.count() - 1, -1); // what ended up beside the last pole
    }
    return changed;
}

bool join_ends(spline_row& row) {
    int const last = row.count() - 1;
    if (!nearly_closed(row) || apart(row, 0, last) == 0) return false;
    for (int c = 0; c < columns(row); ++c) {
        column<spline_row> const line(row, c);
        QEBposition const start = line.at(0), middle = start + (line.at(last) - start) * 0.5;
        line.put(0, middle);
        line.put(last, middle);
    }
    return true;
}

namespace {

double speed_at(bs_curve_data const& c, double t, int side) {
    QEBposition p;
    QEBvector slope;
    evaluate(c, t, side, p, &slope, 1);
    return slope.len();
}

} // namespace

bool stalls(bs_curve_data const& c) {
    constexpr int steps = 8;
    double const limit = 1e-6 * longest_way(c) / (c.high() - c.low());
    for (std::size_t span = 1; span < c.runs.size(); ++span) {
        double const from = c.runs[span - 1].knot, to = c.runs[span].knot, step = (to - from) / steps;
        double speeds[steps + 1];
        for (int i = 0; i <= steps; ++i)
            speeds[i] = speed_at(c, i == steps ? to : from + i * step, i == 0 ? 1 : i == steps ? -1 : 0);
        if (span > 1 && speeds[0] < limit) return true;
        if (span + 1 < c.runs.size() && speeds[steps] < limit) return true;
        for (int i = 1; i < steps; ++i) {
            // Only a dip can hide a halt between two samples.
            if (speeds[i] > speeds[i - 1] || speeds[i] > speeds[i + 1]) continue;
            double const slowest =
                least_at(from + (i - 1) * step, from + (i + 1) * step, [&c](double t) { return speed_at(c, t, 0); });
            if (speed_at(c, slowest, 0) < limit) return true;
        }
    }
    return false;
}

} // namespace detail
