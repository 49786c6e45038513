/*
 * Does the arithmetic of B-spline rows: a knot vector with poles of `width` numbers each, stored
 * one after another. Reading picks a non-empty span with span_at, weighs its degree + 1 poles by
 * basis functions or blossom shares, and sums them in mix_poles. Editing changes knots and poles
 * together, so that poles.size() stays count() * width. Knots are matched by exact value, which is
 * why parameters from outside are first snapped with onto_knot. join relies on end knots that
 * repeat degree + 1 times, the state that clamp_ends and cut produce.
 */
#include "platform/kernel/bspline/knots.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "platform/kernel/runtime/numbers.h"

namespace detail {

// The number of poles the knots call for: 8 knots of degree 3 make 4. The usable range runs from
// knots[degree] to knots[count()], so there must be more than degree + 1 knots.
int knot_line::count() const { return static_cast<int>(knots.size()) - degree - 1; }
double knot_line::low() const { return knots[degree]; }
double knot_line::high() const { return knots[count()]; }

// Knots count as one run only when exactly equal. The edits below leave `runs` as it was, so it is
// current only until the knots change.
void knot_line::regroup() {
    runs.clear();
    for (double knot : knots) {
        if (!runs.empty() && runs.back().knot == knot)
            ++runs.back().multiplicity;
        else
            runs.push_back({knot, 1});
    }
}

namespace {

// Takes the basis functions that live on a span from degree - 1 to `degree`, in place.
void raise_basis(knot_line const& line, int span, int degree, double t, double* functions) {
    // begins[j] to begins[j + degree] covers the given span for each j, so no divisor is zero as
    // long as that span is not empty.
    double const* begins = line.knots.data() + span - degree + 1;
    double from_below = 0;
    for (int j = 0; j < degree; ++j) {
        // A share of exactly 0 or 1 stays exact, so poles that an operation does not touch keep their bits.
        double share = (t - begins[j]) / (begins[j + degree] - begins[j]);
        // The old value is read before its slot is overwritten; its other part moves on to the
        // next slot. On the span [0, 1] with t = 0.25, {1} becomes {0.75, 0.25}.
        double value = functions[j];
        functions[j] = from_below + (1 - share) * value;
        from_below = share * value;
    }
    functions[degree] = from_below;
}

// The same step for a derivative: the derivative of each function out of the functions one degree lower.
void differentiate_basis(knot_line const& line, int span, int degree, double* functions) {
    double const* begins = line.knots.data() + span - degree + 1;
    double from_below = 0;
    for (int j = 0; j < degree; ++j) {
        // What one function loses its neighbour gains, so the derivatives sum to zero. Degree 1 on
        // [0, 2] turns {1} into {-0.5, 0.5}.
        double slope = functions[j] * degree / (begins[j + degree] - begins[j]);
        functions[j] = from_below - slope;
        from_below = slope;
    }
    functions[degree] = from_below;
}

// How much of each of the span's poles goes into the blossom. With arguments in rising order all shares of a new
// pole lie between 0 and 1, however uneven the knots are.
void blossom_shares(knot_line const& line, int span, double const* arguments, double* out) {
    out[0] = 1;
    // Each raise uses its own argument. With all arguments equal to t this gives the ordinary
    // basis functions at t.
    for (int degree = 1; degree <= line.degree; ++degree) raise_basis(line, span, degree, arguments[degree - 1], out);
}

void mix_poles(spline_row const& row, int span, double const* shares, double* out) {
    double const* pole = row.poles.data() + std::ptrdiff_t(span - row.degree) * row.width;
    if (row.width == 4) { // a curve's: the sums stay in registers
        double sum[4] = {};
        for (int j = 0; j <= row.degree; ++j, pole += 4) {
            if (shares[j] == 0) continue;
            for (int c = 0; c < 4; ++c) sum[c] += shares[j] * pole[c];
        }
        std::copy_n(sum, 4, out);
        return;
    }
    // The sums build up directly in `out` here, so it must not overlap the row's own poles.
    std::fill_n(out, row.width, 0.0);
    for (int j = 0; j <= row.degree; ++j, pole += row.width) {
        if (shares[j] == 0) continue;
        for (int c = 0; c < row.width; ++c) out[c] += shares[j] * pole[c];
    }
}

// Returns the stored knot itself when t lies within `tol`, so that later exact comparisons find
// it. The knot at or above t wins over the one below, even if that one is closer.
double onto_knot(knot_line const& line, double t, double tol = QEBresnor) {
    auto next = std::lower_bound(line.knots.begin(), line.knots.end(), t);
    if (next != line.knots.end() && *next - t < tol) return *next;
    if (next != line.knots.begin() && t - *std::prev(next) < tol) return *std::prev(next);
    return t;
}

int multiplicity(knot_line const& line, double knot) {
    auto [first, last] = std::equal_range(line.knots.begin(), line.knots.end(), knot);
    return static_cast<int>(last - first);
}

// Every distinct knot gains one repetition, which keeps the smoothness there. A new pole is the
// mean of the old row's blossoms over its `degree` following knots with one left out in turn. A
// line from P0 to P1 with knots 0 0 1 1 gets 0 0 0 1 1 1 and the middle pole (P0 + P1) / 2.
void raise_degree_by_one(spline_row& row) {
    int degree = row.degree + 1;
    std::vector<double> knots;
    knots.reserve(row.knots.size() * 2);
    for (std::size_t i = 0; i < row.knots.size(); ++i) {
        knots.push_back(row.knots[i]);
        if (i + 1 == row.knots.size() || row.knots[i + 1] != row.knots[i]) knots.push_back(row.knots[i]);
    }

    std::size_t count = knots.size() - degree - 1;
    std::vector<double> poles(count * row.width);
    scratch arguments(degree), shares(degree), mean(degree);
    for (std::size_t i = 0; i < count; ++i) {
        int span = span_at(row, knots[i]);
        std::fill_n(static_cast<double*>(mean), degree, 0.0);
        for (int left_out = 0; left_out < degree; ++left_out) {
            // Copying around the omitted knot keeps the arguments in rising order, as
            // blossom_shares wants them.
            double const* next = &knots[i + 1];
            double* rest = std::copy_n(next, left_out, static_cast<double*>(arguments));
            std::copy(next + left_out + 1, next + degree, rest);
            blossom_shares(row, span, arguments, shares);
            for (int j = 0; j < degree; ++j) mean[j] += shares[j] / degree;
        }
        mix_poles(row, span, mean, &poles[i * row.width]);
    }
    // The row is replaced only now, because each blossom above reads the old degree, knots and
    // poles.
    row.degree = degree;
    row.knots = std::move(knots);
    row.poles = std::move(poles);
}

void insert_missing(spline_row& row, knot_line const& other, double knot_tol) {
    for (auto knot = other.knots.begin(); knot != other.knots.end();) {
        auto next = std::upper_bound(knot, other.knots.end(), *knot);
        double place = onto_knot(row, *knot, knot_tol);
        // The count is zero or negative when the row already repeats the knot often enough, and
        // insert_knot then does nothing.
        insert_knot(row, place, static_cast<int>(next - knot) - multiplicity(row, place));
        knot = next;
    }
}

} // namespace

// At a knot, a negative side takes the span that ends there, any other the span that begins there.
// For degree 1 and knots 0 0 1 2 2, t = 1 gives span 1 or span 2. A t outside the range gets the
// first or last span.
int span_at(knot_line const& line, double t, int side) {
    double const* knots = line.knots.data();
    int count = line.count();
    double const* next = side < 0 ? std::lower_bound(knots + line.degree, knots + count, t)
                                  : std::upper_bound(knots + line.degree, knots + count, t);
    // The search can land on a span of zero length, which raise_basis would divide by. The loops
    // move up to the next real span, or down if there is none above.
    int span = std::max(static_cast<int>(next - knots) - 1, line.degree);
    while (span + 1 < count && knots[span] == knots[span + 1]) ++span;
    while (span > line.degree && knots[span] == knots[span + 1]) --span;
    return span;
}

// `out` takes derivatives + 1 rows of degree + 1 values, row k holding the k-th derivatives.
// Orders above the degree are zero.
void basis_at(knot_line const& line, int span, double t, int derivatives, double* out) {
    int degree = line.degree, size = degree + 1;
    if (derivatives > degree) std::fill_n(out + size * size, std::ptrdiff_t(derivatives - degree) * size, 0.0);
    out[0] = 1;
    for (int reached = 0; reached <= degree; ++reached) {
        if (reached > 0) raise_basis(line, span, reached, t, out);
        // A derivative of order k grows out of the functions k degrees lower.
        int order = degree - reached;
        // The copy must be taken before the next raise overwrites the lower degree. For degree 3
        // and order 2 it is taken at degree 1, then differentiated at degrees 2 and 3.
        if (order > 0 && order <= derivatives) std::copy_n(out, reached + 1, out + std::ptrdiff_t(order) * size);
    }
    for (int order = 1; order <= std::min(derivatives, degree); ++order) {
        double* functions = out + std::ptrdiff_t(order) * size;
        for (int d = degree - order + 1; d <= degree; ++d) differentiate_basis(line, span, d, functions);
    }
}

// A t outside the range is not clamped: the polynomial of the end span is continued. `side`
// matters at knots where a derivative, or the curve itself, jumps.
void evaluate(spline_row const& row, double t, int side, int derivatives, double* out) {
    int span = span_at(row, t, side);
    int order = row.degree + 1;
    scratch basis(std::size_t(order) * (derivatives + 1));
    basis_at(row, span, t, derivatives, basis);
    for (int d = 0; d <= derivatives; ++d) mix_poles(row, span, basis + d * order, out + std::ptrdiff_t(d) * row.width);
}

// Takes `degree` arguments. All equal to t they give the point at t; consecutive knots give back a
// pole. extend and bezier_pieces get their new poles this way.
void blossom(spline_row const& row, int span, double const* arguments, double* out) {
    scratch shares(row.degree + 1);
    blossom_shares(row, span, arguments, shares);
    mix_poles(row, span, shares, out);
}

// Adds a knot without changing the shape. A t outside the range is ignored, and a knot never
// exceeds degree + 1 repetitions. Inserting 0.25 into degree 1 with knots 0 0 1 1 puts 0.25 * P1 +
// 0.75 * P0 between P0 and P1.
void insert_knot(spline_row& row, double t, int times) {
    t = onto_knot(row, t);
    if (!(t >= row.low() && t <= row.high())) return;
    for (; times > 0; --times) {
        auto [first, after] = std::equal_range(row.knots.begin(), row.knots.end(), t);
        int present = static_cast<int>(after - first);
        if (present > row.degree) return;
        int last = static_cast<int>(after - row.knots.begin()) - 1;

        // Every pole behind the reach moves up one place; inside it each new pole lies between two old ones.
        int moved = last - present;
        std::ptrdiff_t width = row.width;
        auto gap = row.poles.insert(row.poles.begin() + (moved + 1) * width, width, 0.0);
        // The gap repeats the pole before it, which is the old pole `moved` in its new place. The
        // loop then runs downwards so that pole i - 1 is still the old one when pole i is mixed.
        std::copy(gap - width, gap, gap);
        for (int i = moved; i > last - row.degree; --i) {
            double share = (t - row.knots[i]) / (row.knots[i + row.degree] - row.knots[i]);
            double* pole = &row.poles[i * width];
            for (int c = 0; c < row.width; ++c) pole[c] = share * pole[c] + (1 - share) * pole[c - width];
        }
        // The knot goes in last, since the shares above are taken from the old knots.
        row.knots.insert(after, t);
    }
}

bool clamp_ends(spline_row& row) {
    // The count is tested first because low() and high() index into the knots. On false the row is
    // unchanged.
    if (row.count() <= row.degree || !std::is_sorted(row.knots.begin(), row.knots.end())) return false;
    if (!(row.low() < row.high())) return false;
    cut(row, row.low(), row.high());
    return true;
}

void cut(spline_row& row, double low, double high) {
    low = std::max(onto_knot(row, low), row.low());
    high = std::min(onto_knot(row, high), row.high());
    if (!(low < high)) return;
    // At `degree` repetitions the curve passes through a pole, so the row can be parted there. An
    // end that already has degree + 1 gives -1, and nothing is inserted.
    for (double end : {low, high}) insert_knot(row, end, row.degree - multiplicity(row, end));

    auto first = std::upper_bound(row.knots.begin(), row.knots.end(), low) - row.degree;
    auto last = std::lower_bound(first, row.knots.end(), high);
    // The pole on the curve at `low` comes one before `first`, the one at `high` one before
    // `last`. Cutting knots 0 0 1 1 at 0.25 gives 0 0 0.25 1 1, keeps poles 1 and 2, and leaves
    // 0.25 0.25 1 1.
    std::ptrdiff_t first_pole = first - row.knots.begin() - 1, last_pole = last - row.knots.begin();
    row.poles.erase(row.poles.begin() + last_pole * row.width, row.poles.end());
    row.poles.erase(row.poles.begin(), row.poles.begin() + first_pole * row.width);
    std::vector<double> knots{low};
    knots.insert(knots.end(), first, last + row.degree);
    knots.push_back(high);
    row.knots = std::move(knots);
}

// Lengthens the end spans by continuing their polynomials; an end already beyond the wanted value
// stays. Only the outer `degree` poles change, and they are collected in a buffer because each
// blossom reads the old ones. Degree 1 with knots 0 0 1 1 and poles 0, 2, extended to -1, starts
// at pole -2.
void extend(spline_row& row, double low, double high) {
    int degree = row.degree, count = row.count();
    std::vector<double> poles(std::size_t(degree) * row.width);
    scratch arguments(degree);
    if (low < row.low()) {
        int span = span_at(row, row.low());
        for (int j = 0; j < degree; ++j) {
            std::fill_n(static_cast<double*>(arguments), degree - j, low);
            std::copy_n(&row.knots[degree + 1], j, arguments + (degree - j));
            blossom(row, span, arguments, &poles[std::size_t(j) * row.width]);
        }
        std::copy(poles.begin(), poles.end(), row.poles.begin());
        std::fill_n(row.knots.begin(), degree + 1, low);
    }
    if (high > row.high()) {
        int span = span_at(row, row.high());
        for (int j = 0; j < degree; ++j) {
            // New pole count - degree + j: the knots before the end that it still reaches, then the end.
            int kept = degree - 1 - j;
            std::copy_n(&row.knots[count - kept], kept, static_cast<double*>(arguments));
            std::fill_n(arguments + kept, degree - kept, high);
            blossom(row, span, arguments, &poles[std::size_t(j) * row.width]);
        }
        std::copy(poles.begin(), poles.end(), row.poles.end() - std::ptrdiff_t(poles.size()));
        std::fill_n(row.knots.end() - degree - 1, degree + 1, high);
    }
}

void join(spline_row& first, spline_row second, double tol) {
    if (tol <= 0) tol = QEBresabs;
    raise_degree(first, second.degree);
    raise_degree(second, first.degree);
    // The second row keeps its length and is shifted to begin where the first ends.
    if (second.low() != first.high()) map_range(second, first.high(), first.high() + second.high() - second.low());

    auto last_pole = first.poles.end() - first.width;
    bool meet = std::equal(last_pole, first.poles.end(), second.poles.begin(),
                           [&](double a, double b) { return std::abs(a - b) <= tol; });
    // If the ends meet, the joint keeps `degree` knots and one shared pole, the first row's: 0 0 1
    // 1 and 1 1 2 2 give 0 0 1 2 2. Otherwise all poles stay and the joint has degree + 1 knots,
    // which allows a jump.
    if (meet) first.knots.pop_back();
    first.knots.insert(first.knots.end(), second.knots.begin() + second.degree + 1, second.knots.end());
    first.poles.insert(first.poles.end(), second.poles.begin() + (meet ? second.width : 0), second.poles.end());
}

void raise_degree(spline_row& row, int degree) {
    while (row.degree < degree) raise_degree_by_one(row);
}

void make_alike(spline_row& a, spline_row& b, double knot_tol) {
    // insert_knot snaps within QEBresnor itself. With a smaller tolerance here it could land on a
    // knot whose repetitions were not counted, and add too many.
    knot_tol = std::max(knot_tol, QEBresnor);
    raise_degree(a, b.degree);
    raise_degree(b, a.degree);
    insert_missing(a, b, knot_tol);
    insert_missing(b, a, knot_tol);
}

void map_range(spline_row& row, double low, double high) {
    double old_low = row.low(), old_high = row.high();
    double scale = (high - low) / (old_high - old_low);
    for (double& knot : row.knots) {
        // The ends are set, not computed, so rounding cannot move them off the requested range.
        if (knot == old_low)
            knot = low;
        else if (knot == old_high)
            knot = high;
        else
            knot = low + (knot - old_low) * scale;
    }
}

// The range [a, b] becomes [-b, -a]: knots 0 0 1 3 3 turn into -3 -3 -1 0 0. Poles are swapped
// whole, their numbers staying in order, and a middle one stays put.
void reverse(spline_row& row) {
    std::reverse(row.knots.begin(), row.knots.end());
    for (double& knot : row.knots) knot = 0.0 - knot; // never a negative zero
    auto low = row.poles.begin(), high = row.poles.end();
    for (; high - low >= 2 * row.width; low += row.width) {
        high -= row.width;
        std::swap_ranges(low, low + row.width, high);
    }
}

std::vector<spline_row> bezier_pieces(spline_row row) {
    std::vector<spline_row> pieces;
    int degree = row.degree;
    scratch arguments(degree);
    for (int span = degree; span < row.count(); ++span) {
        double low = row.knots[span], high = row.knots[span + 1];
        if (!(low < high)) continue;
        spline_row& piece = pieces.emplace_back();
        piece.degree = degree;
        piece.width = row.width;
        piece.knots.assign(degree + 1, low);
        piece.knots.resize(2 * (degree + 1), high);
        piece.poles.resize(std::size_t(degree + 1) * row.width);
        // Pole j is the blossom of degree - j times `low` and j times `high`, so the first and
        // last poles are the curve's points at the ends of the span.
        for (int j = 0; j <= degree; ++j) {
            std::fill_n(static_cast<double*>(arguments), degree - j, low);
            std::fill_n(arguments + (degree - j), j, high);
            blossom(row, span, arguments, &piece.poles[std::size_t(j) * row.width]);
        }
    }
    return pieces;
}

} // namespace detail
