/*
 * Builds, evaluates, cuts, measures and prints B-spline curves and surfaces whose poles are kept
 * as four numbers: the point times its weight, then the weight. Raw arrays come in through
 * make_record, which tidies the knots and weights the poles, and go out through the new_
 * functions. Evaluation sums in the four numbers and divides by the weight last, while cutting,
 * joining and moving change the weighted rows directly. The box and break searches build on those
 * evaluations and cuts. A curve also keeps the samples that nearest fills on first use, and the
 * functions here that change a curve's knots or poles in place end with changed().
 */
#include "platform/kernel/bspline/records.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/runtime/printing.h"

namespace detail {

// Gives the knots with near-equal neighbours made exactly equal, so that later code can count how
// often a knot stands by plain comparison. Nothing comes back for a wrong count, a number that is
// not finite, or a step down of more than the tolerance.
std::optional<std::vector<double>> tidy_knots(int degree, int poles, int count, double const* knots, double tol) {
    if (degree < 1 || poles <= degree || count != poles + degree + 1 || !knots) return {};
    tol = tolerance_or(tol, QEBresnor);
    std::vector<double> tidy(knots, knots + count);
    for (int i = 0; i < count; ++i) {
        if (!std::isfinite(tidy[i])) return {};
        if (i == 0) continue;
        if (tidy[i] < tidy[i - 1] - tol) return {};
        // The comparison is with the neighbour already tidied, so small steps cannot add up to a
        // long slide: with a tolerance of 0.1, the knots 0, 0.06, 0.12 become 0, 0, 0.12. A step
        // down within the tolerance is levelled here too.
        if (tidy[i] - tidy[i - 1] < tol) tidy[i] = tidy[i - 1];
    }
    return tidy;
}

// Comparisons with NaN are false, so a point with a NaN or infinite coordinate is refused along
// with one too far out.
bool within_reach(QEBposition const& point) {
    constexpr double farthest = 1e13;
    return std::abs(point.x) < farthest && std::abs(point.y) < farthest && std::abs(point.z) < farthest;
}

// Doubles grow coarser away from the origin, so a fixed tolerance would ask for more than they can
// hold there. With a coordinate of 1e6 the floor is about 1.8e-9; a wanted 1e-6 still wins at that
// place.
double tolerance_at(QEBposition const& place, double wanted) {
    double const farthest = std::max({std::abs(place.x), std::abs(place.y), std::abs(place.z)});
    return std::max(wanted, 8 * std::numeric_limits<double>::epsilon() * farthest);
}

// Without weights each point gets weight 1. One bad point or weight refuses the whole set.
std::optional<std::vector<double>> weighted_poles(int count, QEBposition const* points, double const* weights) {
    if (count < 1 || !points) return {};
    constexpr double lightest = 1e-100; // the shares that points have of a weight must not vanish
    std::vector<double> poles;
    poles.reserve(std::size_t(count) * 4);
    for (int i = 0; i < count; ++i) {
        double weight = weights ? weights[i] : 1.0;
        QEBposition const& p = points[i];
        // Written as a negation so that a NaN weight fails as well as a zero, negative or tiny
        // one.
        if (!within_reach(p) || !(weight >= lightest)) return {};
        poles.insert(poles.end(), {p.x * weight, p.y * weight, p.z * weight, weight});
        // A finite point times a huge weight can still overflow, so the products are tested too.
        if (!std::all_of(poles.end() - 4, poles.end(), [](double number) { return std::isfinite(number); })) return {};
    }
    return poles;
}

// When `rational` is 0 the given weights are ignored and every pole gets weight 1. `form` is taken
// over as given, without a look at whether the ends really meet.
std::optional<bs_curve_data> make_record(int degree, int rational, int form, int count, QEBposition const* points,
                                         double const* weights, int knot_count, double const* knots, double knot_tol) {
    auto tidy = tidy_knots(degree, count, knot_count, knots, knot_tol);
    if (!tidy) return {};
    auto poles = weighted_poles(count, points, rational ? weights : nullptr);
    if (!poles) return {};
    bs_curve_data record;
    record.degree = degree;
    record.knots = std::move(*tidy);
    record.poles = std::move(*poles);
    record.rational = rational != 0;
    record.form = form;
    if (!clamp_ends(record)) return {};
    return record;
}

// Brings a parameter of a periodic line into its range and tells how many periods were taken off.
// On 0 to 10, t = 25 gives 5 and 2 turns, t = -3 gives 7 and -1. Other forms and parameters that
// are not finite pass unchanged.
place wrapped(knot_line const& line, int form, double t, int side) {
    double low = line.low(), high = line.high();
    if (form != bs_periodic) return {t, 0};
    // The seam is one place with two parameters, and the side decides which: from below it counts
    // as the high end, from above as the low end. With side 0 both ends stay as they are.
    bool inside = side < 0 ? t > low && t <= high : side > 0 ? t >= low && t < high : t >= low && t <= high;
    if (inside || !std::isfinite(t)) return {t, 0};
    double period = high - low;
    // From below, ceil - 1 puts whole multiples at the high end: on 0 to 10, t = 0 gives -1 turns
    // and place 10, where floor would leave it at 0.
    double turns = side < 0 ? std::ceil((t - low) / period) - 1 : std::floor((t - low) / period);
    // Rounding in the subtraction could land just outside the range, hence the clamp.
    return {std::clamp(t - turns * period, low, high), turns};
}

// Gives the point and the first `count` derivatives, which go to derivatives[0] onwards; the array
// must hold that many. They are worked out in rising order, since for a rational curve each needs
// the finished lower ones.
void evaluate(bs_curve_data const& curve, double t, int side, QEBposition& position, QEBvector* derivatives,
              int count) {
    scratch room(std::size_t(count + 1) * 4);
    double* value = room;
    evaluate(curve, t, side, count, value);
    double scale = curve.rational ? 1 / value[3] : 1.0;
    position = QEBposition(value[0] * scale, value[1] * scale, value[2] * scale);
    for (int order = 1; order <= count; ++order) {
        double const* v = value + 4 * order;
        QEBvector result(v[0], v[1], v[2]);
        if (curve.rational) {
            // The product rule on weight * curve, solved for the highest derivative.
            result -= QEBvector(position.x, position.y, position.z) * v[3];
            double binomial = 1;
            for (int k = 1; k < order; ++k) {
                // Steps from one binomial coefficient to the next without factorials; for order 3
                // it runs through 3 and 3.
                binomial = binomial * (order - k + 1) / k;
                result -= derivatives[order - k - 1] * (binomial * value[4 * k + 3]);
            }
            result *= scale;
        }
        derivatives[order - 1] = result;
    }
}

namespace {

// The weighted surface and its derivatives: S, Su, Sv, Suu, Suv, Svv.
struct net_sums {
    // Starts at zero, so the terms above the wanted order read as zero.
    double of[6][4] = {};
    double const* operator[](int term) const { return of[term]; }
};

// Nothing else runs as often, and with a fixed order the compiler unrolls it.
template <int order>
net_sums add_up_net(bs_surface_data const& surface, int span_u, int span_v, double const* basis_u,
                    double const* basis_v) {
    net_sums sums;
    int const pu = surface.u.degree + 1, pv = surface.v.degree + 1;
    std::size_t const row = 4 * std::size_t(surface.nv());
    // The first pole with influence on the span lies a degree before it in both directions. Poles
    // run fastest in v, so a step in u is a whole row of nv poles.
    double const* first = &surface.poles[(span_u - pu + 1) * row + 4 * std::size_t(span_v - pv + 1)];
    for (int i = 0; i < pu; ++i, first += row) {
        // Each row is summed over v once for every v derivative, and these sums then serve all the
        // mixed terms. That spares running over the whole net again for each of them.
        double across[order + 1][4] = {};
        double const* pole = first;
        for (int j = 0; j < pv; ++j, pole += 4)
            for (int dv = 0; dv <= order; ++dv)
                for (int c = 0; c < 4; ++c) across[dv][c] += basis_v[dv * pv + j] * pole[c];
        // The terms go by total order d and, within it, by the share dv that falls to v: d = 2
        // gives Suu, Suv, Svv as terms 3, 4, 5.
        for (int d = 0, term = 0; d <= order; ++d)
            for (int dv = 0; dv <= d; ++dv, ++term)
                for (int c = 0; c < 4; ++c) sums.of[term][c] += basis_u[(d - dv) * pu + i] * across[dv][c];
    }
    return sums;
}

} // namespace

// `first` takes two vectors (u, v) and `second` three (uu, uv, vv); either may be null, and only
// the orders needed are summed.
void evaluate(bs_surface_data const& surface, QEBpar_pos const& at, QEBposition& position, QEBvector* first,
              QEBvector* second, int quadrant) {
    // At a knot where derivatives jump, the quadrant picks the piece: 1 and 2 take u from below, 2
    // and 3 take v from below.
    int side_u = quadrant == 1 || quadrant == 2 ? -1 : 0, side_v = quadrant == 2 || quadrant == 3 ? -1 : 0;
    double u = wrapped(surface.u, surface.form_u, at.u, side_u).t;
    double v = wrapped(surface.v, surface.form_v, at.v, side_v).t;
    int order = second ? 2 : first ? 1 : 0;

    int pu = surface.u.degree + 1, pv = surface.v.degree + 1;
    int span_u = span_at(surface.u, u, side_u), span_v = span_at(surface.v, v, side_v);
    scratch basis_u((order + 1) * pu), basis_v((order + 1) * pv);
    basis_at(surface.u, span_u, u, order, basis_u);
    basis_at(surface.v, span_v, v, order, basis_v);

    auto const add_up = order == 2 ? add_up_net<2> : order == 1 ? add_up_net<1> : add_up_net<0>;
    net_sums const sums = add_up(surface, span_u, span_v, basis_u, basis_v);

    auto part = [&](int term) { return QEBvector(sums[term][0], sums[term][1], sums[term][2]); };
    // Without weights the sums are already the results, and the division and its corrections drop
    // out.
    if (!surface.rational_u && !surface.rational_v) {
        position = QEBposition(sums[0][0], sums[0][1], sums[0][2]);
        for (int i = 0; first && i < 2; ++i) first[i] = part(1 + i);
        for (int i = 0; second && i < 3; ++i) second[i] = part(3 + i);
        return;
    }
    // From here on the quotient rule: each derivative of the weighted surface loses the parts that
    // come from the changing weight, then is divided by the weight. The second derivatives need su
    // and sv even when `first` is null.
    double scale = 1 / sums[0][3], wu = sums[1][3], wv = sums[2][3];
    QEBvector s = part(0) * scale;
    position = QEBposition(s.x, s.y, s.z);
    if (order == 0) return;
    QEBvector su = (part(1) - s * wu) * scale, sv = (part(2) - s * wv) * scale;
    if (first) {
        first[0] = su;
        first[1] = sv;
    }
    if (!second) return;
    second[0] = (part(3) - su * (2 * wu) - s * sums[3][3]) * scale;
    second[1] = (part(4) - su * wv - sv * wu - s * sums[4][3]) * scale;
    second[2] = (part(5) - sv * (2 * wv) - s * sums[5][3]) * scale;
}

// The direction of travel at an end, towards rising parameter at both the low and the high end.
QEBunit_vector end_tangent(bs_curve_data const& curve, bool high) {
    QEBposition end;
    QEBvector derivative;
    evaluate(curve, high ? curve.high() : curve.low(), 0, end, &derivative, 1);
    int last = curve.count() - 1;
    // Where poles coincide with the end, the derivative vanishes; the direction to the nearest
    // pole that stands apart takes its place.
    for (int i = 1; derivative.len() <= QEBresmch && i <= last; ++i) {
        derivative = high ? end - curve.point(last - i) : curve.point(i) - end;
    }
    return normalise(derivative);
}

// Joins two rows whose weights may differ in scale. One factor on all four numbers leaves the
// points as they are: if the first row ends with weight 2 and the second starts with 0.5, the
// second is multiplied by 4. In a row several poles wide, the weight of its first pole sets the
// factor.
void join_scaled(spline_row& first, spline_row second) {
    double end_weight = first.poles[first.poles.size() - first.width + 3], scale = end_weight / second.poles[3];
    if (scale != 1) {
        for (double& value : second.poles) value *= scale;
    }
    // The poles being compared carry their weight, so the tolerance is scaled by it too.
    join(first, std::move(second), QEBresabs * end_weight);
}

namespace {

void move_poles(spline_row& row, QEBvector const& by) {
    if (by.len_sq() == 0) return;
    for (std::size_t i = 0; i < row.poles.size(); i += 4) {
        // Coordinates are stored times the weight, so the shift must be weighted as well.
        for (int c = 0; c < 3; ++c) row.poles[i + c] += by[c] * row.poles[i + 3];
    }
}

// The poles and knots that a cut from one place to another needs. Many small pieces of one long row each cost their own
// size, not that of the whole.
spline_row around(spline_row const& whole, double from, double to) {
    std::vector<double> const& knots = whole.knots;
    // A margin of knots on both sides, eight for degree 3, keeps the poles that act on the spans
    // at the cut. At the ends of the row it is cut short.
    std::ptrdiff_t const reach = 2 * (whole.degree + 1);
    std::ptrdiff_t const begins = std::lower_bound(knots.begin(), knots.end(), from - QEBresnor) - knots.begin();
    std::ptrdiff_t const ends = std::upper_bound(knots.begin(), knots.end(), to + QEBresnor) - knots.begin();
    std::ptrdiff_t const first = std::max<std::ptrdiff_t>(begins - reach, 0);
    std::ptrdiff_t const last = std::min<std::ptrdiff_t>(ends + reach, whole.count());

    spline_row piece;
    piece.degree = whole.degree;
    piece.width = whole.width;
    // Taking degree + 1 knots beyond the last pole keeps the rule that knots number poles + degree
    // + 1.
    piece.knots.assign(knots.begin() + first, knots.begin() + last + whole.degree + 1);
    piece.poles.assign(whole.poles.begin() + first * whole.width, whole.poles.begin() + last * whole.width);
    return piece;
}

} // namespace

// Cuts out the asked part, also over the seam of a periodic row; `turn` is how far the shape moves
// in one period. On 0 to 10, asking for 28 to 33 gives 2 turns, start 8 and end 13: the cuts 8 to
// 10 and 0 to 3 are joined, the second moved by one turn, then the whole by two and mapped back to
// 28 to 33.
std::optional<spline_row> subset(spline_row const& whole, int& form, QEBinterval const& asked, QEBvector const& turn) {
    double low = whole.low(), high = whole.high(), period = high - low;
    double from = has_low(asked) ? asked.low() : low, to = has_high(asked) ? asked.high() : high;
    if (form != bs_periodic) {
        from = std::max(from, low);
        to = std::min(to, high);
    }
    // A piece never goes round more than once, even when more was asked for.
    to = std::min(to, from + period);
    if (!(to - from > 2 * QEBresnor)) return {}; // both ends may be one knot
    // `form` is changed only when a real part is taken; a full period stays periodic even if it
    // starts elsewhere.
    if (to - from < period - QEBresnor) form = bs_open;
    if (std::abs(from - low) < QEBresnor && std::abs(to - high) < QEBresnor) return whole;

    double turns = std::floor((from - low + QEBresnor) / period);
    // The tolerance in `turns` can put a start just below a seam into the next period, slightly
    // under `low`; max brings it back onto the seam.
    double start = std::max(from - turns * period, low), end = start + (to - from);
    spline_row piece = around(whole, start, end);
    if (end <= high + QEBresnor) {
        cut(piece, start, end);
    } else {
        spline_row rest = around(whole, low, end - period);
        move_poles(rest, turn);
        cut(rest, low, end - period);
        // When the start all but touches the high end, the first part would be shorter than the
        // tolerance, so the rest stands alone.
        if (high - start > QEBresnor) {
            cut(piece, start, high);
            join_scaled(piece, std::move(rest));
        } else {
            piece = std::move(rest);
        }
    }
    if (turns != 0) move_poles(piece, turn * turns);
    if (turns != 0 || end > high) map_range(piece, from, to);
    return piece;
}

// The row part is assigned by itself, so form and rationality have to be copied over first; the
// cut may then turn the form into open.
std::optional<bs_curve_data> subset(bs_curve_data const& whole, QEBinterval const& asked, QEBvector const& turn) {
    bs_curve_data piece;
    piece.form = whole.form;
    piece.rational = whole.rational;
    auto row = subset(whole, piece.form, asked, turn);
    if (!row) return {};
    static_cast<spline_row&>(piece) = std::move(*row);
    return piece;
}

// For rows several poles wide, every column must meet within the tolerance, measured between true
// points and not weighted ones.
bool ends_meet(spline_row const& row, double tol) {
    double const* first = row.poles.data();
    double const* last = first + row.poles.size() - row.width;
    for (int i = 0; i < row.width; i += 4) {
        if (point_of(first + i).distance_to_point(point_of(last + i)) > tol) return false;
    }
    return true;
}

// Open when any column's ends lie apart, closed when they meet but some end derivatives differ,
// periodic when these agree as well.
int form_of(spline_row const& row) {
    if (!ends_meet(row, QEBresabs)) return bs_open;
    // An end derivative is the step to the neighbour pole, in the measure of the end span and of the weights.
    auto derivative = [&](double const* end, double const* neighbour, double span) {
        return (point_of(neighbour) - point_of(end)) * (row.degree / span * neighbour[3] / end[3]);
    };
    // These are the lengths of the first and last spans provided the ends are clamped, with degree
    // + 1 equal knots at each.
    double low_span = row.knots[row.degree + 1] - row.low(), high_span = row.high() - row.knots[row.count() - 1];
    double const* first = row.poles.data();
    double const* last = first + row.poles.size() - row.width;
    for (int i = 0; i < row.width; i += 4) {
        QEBvector start = derivative(first + i, first + row.width + i, low_span);
        // The step at the high end points backwards into the curve; the minus turns it to the
        // direction of travel. With degree 3, span 0.5 and equal weights, a pole step of 0.1 is a
        // derivative of 0.6.
        QEBvector end = -derivative(last + i, last - row.width + i, high_span);
        if (!same_vector(start, end, QEBresabs)) return bs_closed;
    }
    return bs_periodic;
}

namespace {

// Grows the bounds by the control polygon of a Bezier piece, halved first as often as `halvings` says.
class hull {
public:
    // Room for four pieces: the one being worked on and one more for each level of halving. More
    // than three halvings would run past it.
    hull(int degree) : degree_(degree), room_(std::size_t(degree + 1) * 4 * 4) {}
    double* piece() { return room_; }

    void add_piece(int halvings) { add(room_, halvings); }
    QEBbox box() const { return {low_, high_}; }

private:
    void add(double* poles, int halvings) {
        if (halvings == 0) {
            for (int i = 0; i <= degree_; ++i, poles += 4) {
                QEBposition p = point_of(poles);
                for (int c = 0; c < 3; ++c) {
                    low_[c] = std::min(low_[c], p[c]);
                    high_[c] = std::max(high_[c], p[c]);
                }
            }
            return;
        }
        // The first half goes into the room behind; the second half replaces the piece.
        double* half = poles + std::ptrdiff_t(degree_ + 1) * 4;
        // Halving by repeated midpoints. Heights 0, 1, 0 with equal weights become 0, 0.5, 0.5 and
        // 0.5, 0.5, 0, so the bound falls from 1 to the true top of 0.5.
        for (int step = 0; step <= degree_; ++step) {
            std::copy_n(poles, 4, half + std::ptrdiff_t(step) * 4);
            for (int i = 0; i < (degree_ - step) * 4; ++i) poles[i] = 0.5 * (poles[i] + poles[i + 4]);
        }
        // The first half must be finished before the second, whose own halving writes over the
        // same room.
        add(half, halvings - 1);
        add(poles, halvings - 1);
    }

    int degree_;
    scratch room_;
    QEBposition low_{HUGE_VAL, HUGE_VAL, HUGE_VAL}, high_{-HUGE_VAL, -HUGE_VAL, -HUGE_VAL};
};

} // namespace

// A box that holds the curve over the range but may be somewhat larger, as it is drawn from
// control polygons. Open ends of the range mean the ends of the curve; an empty range gives an
// empty result.
QEBbox box_of(bs_curve_data const& curve, QEBinterval const& range) {
    if (range.is_empty()) return {};
    double low = has_low(range) ? range.low() : curve.low(), high = has_high(range) ? range.high() : curve.high();
    if (curve.form == bs_periodic && (low < curve.low() || high > curve.high())) {
        if (high - low >= curve.high() - curve.low()) return box_of(curve, {curve.low(), curve.high()});
        // A range over the seam is cut out as a curve of its own and boxed over its full length,
        // so this goes no deeper. Where the cut fails because the range is too short, a single
        // point serves.
        if (auto piece = subset(curve, {low, high})) return box_of(*piece, {piece->low(), piece->high()});
        low = high = wrapped(curve, curve.form, low, 0).t;
    }
    low = std::clamp(low, curve.low(), curve.high());
    high = std::clamp(high, curve.low(), curve.high());
    int degree = curve.degree;
    hull all(degree);
    scratch arguments(degree);
    // A high end on a knot belongs to the span before it. The max keeps one span when both ends
    // are the same knot.
    int first = span_at(curve, low), last = std::max(first, span_at(curve, high, -1));
    for (int span = first; span <= last; ++span) {
        double from = std::max(low, curve.knots[span]), to = std::min(high, curve.knots[span + 1]);
        if (curve.knots[span] == curve.knots[span + 1]) continue;
        for (int j = 0; j <= degree; ++j) {
            // Pole j of the Bezier piece is the blossom with degree - j arguments at its start and
            // j at its end: for degree 2 on 0 to 1 these are (0, 0), (0, 1), (1, 1).
            std::fill_n(static_cast<double*>(arguments), degree - j, from);
            std::fill_n(arguments + (degree - j), j, to);
            blossom(curve, span, arguments, all.piece() + std::ptrdiff_t(j) * 4);
        }
        // For degree 1 the polygon is the curve itself, so halving gains nothing.
        all.add_piece(degree > 1 ? 3 : 0);
    }
    return all.box();
}

// The function holds a reference, so the curve must outlive it.
curve_eval eval_of(bs_curve_data const& curve) {
    return [&curve](double t, QEBposition& position, QEBvector& d1, QEBvector& d2) {
        QEBvector derivatives[2];
        evaluate(curve, t, 0, position, derivatives, 2);
        d1 = derivatives[0];
        d2 = derivatives[1];
    };
}

// The first call stores samples in the curve for later calls to start from, which is why the curve
// is not const. It relies on `runs` being filled.
double nearest(bs_curve_data& curve, QEBposition const& point, double period, optional_ref<double const> guess) {
    QEBinterval range(curve.low(), curve.high());
    if (curve.starts.empty()) {
        // Four a span; a curve of very many spans bends little enough in each.
        int steps = std::clamp(256 / static_cast<int>(curve.runs.size()), 1, 4);
        std::vector<double> places;
        for (std::size_t i = 1; i < curve.runs.size(); ++i) {
            double from = curve.runs[i - 1].knot, to = curve.runs[i].knot;
            for (int k = 0; k < steps; ++k) places.push_back(from + (to - from) * k / steps);
        }
        curve.starts = samples_of(eval_of(curve), range, places);
    }
    return nearest_on_curve(eval_of(curve), range, period, curve.starts, point, guess);
}

namespace {

// A curve beside a knot, measured along its arc, so that only the shape counts and not the parameter.
struct arc_shape {
    // `curvature` is the change of the tangent along the arc, and `rate` the change of that
    // curvature.
    QEBposition point;
    QEBvector tangent, curvature, rate;
};

arc_shape shape_at(bs_curve_data const& curve, double t, int side) {
    arc_shape shape;
    QEBvector d[3];
    evaluate(curve, t, side, shape.point, d, 3);
    double speed = d[0].len();
    if (speed <= QEBresmch) {
        // On coincident poles the curve stands still, yet comes and leaves in a direction: that of the next derivative.
        shape.tangent = normalise(d[1].len() > QEBresmch ? d[1] * double(side) : d[2]);
        return shape;
    }
    QEBvector tangent = shape.tangent = d[0] * (1 / speed);
    // This is the rate at which the speed changes; what is left of the second derivative without
    // it is the pure bending.
    double pull = dot(tangent, d[1]);
    shape.curvature = (d[1] - tangent * pull) * (1 / (speed * speed));
    QEBvector turning = shape.curvature * speed;
    double pull_rate = dot(turning, d[1]) + dot(tangent, d[2]);
    shape.rate = (d[2] - tangent * pull_rate - turning * pull) * (1 / (speed * speed * speed)) -
                 shape.curvature * (2 * pull / (speed * speed));
    return shape;
}

// Differences below a hundredth do not count, nor does bending that cannot be seen over the length of the curve.
bool jumps(QEBvector const& before, QEBvector const& behind, double smallest) {
    // Relative to the larger of the two: 1 against 1.02 is a jump, 1 against 1.005 is not.
    // `smallest` keeps two almost straight sides from counting as different.
    return (behind - before).len() > 0.01 * std::max({before.len(), behind.len(), smallest});
}

// Whether a knot stands often enough for any order that counts.
bool may_break(knot_line const& line, bs_knot_run const& run) {
    // Fewer equal knots leave all the orders tested here continuous. Degrees 1 to 5 need 1, 2, 2,
    // 2 and 3.
    int enough = line.degree < 3 ? line.degree : std::max(line.degree - 2, 2);
    return run.multiplicity >= enough && run.knot > line.low() && run.knot < line.high();
}

// The lowest order (1 to 3) in which a curve of that size breaks where it goes over from `before` to `behind`, at a
// knot that stands so often; 0 when it goes on smoothly.
int break_order(int degree, int multiplicity, arc_shape const& before, arc_shape const& behind, double size) {
    // A gap and a kink both count as order 1; 0.001 between unit tangents is about 0.06 degrees.
    if (multiplicity >= degree) {
        if (before.point.distance_to_point(behind.point) > QEBresabs) return 1;
        if ((behind.tangent - before.tangent).len() > 0.001) return 1;
    }
    if (degree >= 3 && multiplicity >= degree - 1 && jumps(before.curvature, behind.curvature, 0.01 / size)) return 2;
    // No test of the multiplicity here: may_break has already asked for degree - 2, and the seam
    // is passed with the full degree.
    if (degree >= 4 && jumps(before.rate, behind.rate, 0.01 / (size * size))) return 3;
    return 0;
}

} // namespace

bool may_break(knot_line const& line) {
    return std::any_of(line.runs.begin(), line.runs.end(),
                       [&](bs_knot_run const& run) { return may_break(line, run); });
}

// The seam of a periodic curve comes first, listed at the low end only; the inner breaks follow in
// the order of the knots. Without a seam or a knot that may break, nothing is evaluated.
std::vector<knot_break> breaks_of(bs_curve_data const& curve) {
    std::vector<knot_break> breaks;
    bool const goes_round = curve.form == bs_periodic;
    if (!goes_round && !may_break(curve)) return breaks;
    double size = box_of(curve, {curve.low(), curve.high()}).diagonal();
    if (goes_round) {
        arc_shape before = shape_at(curve, curve.high(), -1), behind = shape_at(curve, curve.low(), 1);
        before.point = behind.point; // a plane curve round a tube goes on a whole turn away
        if (int const order = break_order(curve.degree, curve.degree, before, behind, size))
            breaks.push_back({curve.low(), order});
    }
    for (bs_knot_run const& run : curve.runs) {
        if (!may_break(curve, run)) continue;
        arc_shape before = shape_at(curve, run.knot, -1), behind = shape_at(curve, run.knot, 1);
        if (int const order = break_order(curve.degree, run.multiplicity, before, behind, size))
            breaks.push_back({run.knot, order});
    }
    return breaks;
}

// A range that is empty, reversed or not finite leaves the curve untouched, without a report.
void reparameterise(bs_curve_data& curve, double low, double high) {
    if (!(low < high) || !std::isfinite(low) || !std::isfinite(high)) return;
    map_range(curve, low, high);
    curve.changed();
}

void set_pole(bs_curve_data& curve, int index, QEBposition const& point, double weight) {
    // This comes before the check, so a curve without weights takes the point whatever weight is
    // passed.
    if (!curve.rational) weight = 1;
    if (index < 0 || index >= curve.count() || !(weight > 0)) return;
    double* pole = &curve.poles[std::size_t(index) * 4];
    for (int c = 0; c < 3; ++c) pole[c] = point[c] * weight;
    pole[3] = weight;
    curve.changed();
}

// An edge counts as a pole when all its points lie within the tolerance of its corner. Bit 1
// stands for the low edge and bit 2 for the high one; bits are added and never cleared.
void mark_poles(bs_surface_data& surface, double tol) {
    int nu = surface.nu(), nv = surface.nv();
    auto collapsed = [&](int i, int j, int step_i, int step_j) {
        QEBposition corner = surface.point(i, j);
        for (; i < nu && j < nv; i += step_i, j += step_j) {
            if (corner.distance_to_point(surface.point(i, j)) > tol) return false;
        }
        return true;
    };
    if (collapsed(0, 0, 0, 1)) surface.pole_u |= 1;
    if (collapsed(nu - 1, 0, 0, 1)) surface.pole_u |= 2;
    if (collapsed(0, 0, 1, 0)) surface.pole_v |= 1;
    if (collapsed(0, nv - 1, 1, 0)) surface.pole_v |= 2;
}

// `normal` is written only on success, and which way it points depends on the order of the poles.
// There must be at least one pole.
bool in_one_plane(std::vector<double> const& poles, QEBvector& normal, double tol) {
    // The plane through the first pole, the one farthest from it, and the one farthest from the line of these two.
    QEBposition origin = point_of(poles.data());
    auto farthest = [&](auto measure) {
        QEBvector best;
        for (std::size_t i = 4; i < poles.size(); i += 4) {
            QEBvector candidate = measure(point_of(&poles[i]) - origin);
            if (candidate.len_sq() > best.len_sq()) best = candidate;
        }
        return best;
    };
    QEBunit_vector along = normalise(farthest([](QEBvector const& v) { return v; }));
    QEBvector across = farthest([&](QEBvector const& v) { return v - along * dot(v, along); });
    // Poles on one line, or all in one place, fix no single plane and give false.
    if (across.len() <= tol) return false;
    QEBunit_vector found = normalise(along * across);
    for (std::size_t i = 0; i < poles.size(); i += 4) {
        if (std::abs(dot(point_of(&poles[i]) - origin, found)) > tol) return false;
    }
    normal = found;
    return true;
}

void transform_poles(std::vector<double>& poles, QEBtransf const& transform) {
    for (std::size_t i = 0; i < poles.size(); i += 4) {
        // The point is freed of its weight, moved, and weighted again; the weight itself stays.
        QEBposition moved = point_of(&poles[i]) * transform;
        for (int c = 0; c < 3; ++c) poles[i + c] = moved[c] * poles[i + 3];
    }
}

// The array passes to the caller, as do those of the next two functions.
double* new_array(std::vector<double> const& values) {
    double* array = tolm_array<double>(values.size());
    std::copy(values.begin(), values.end(), array);
    return array;
}

// Together with new_weights this undoes weighted_poles: true points here, their weights there.
QEBposition* new_points(std::vector<double> const& poles) {
    QEBposition* points = tolm_array<QEBposition>(poles.size() / 4);
    for (std::size_t i = 0; i < poles.size(); i += 4) {
        points[i / 4] = point_of(&poles[i]);
    }
    return points;
}

double* new_weights(std::vector<double> const& poles) {
    double* weights = tolm_array<double>(poles.size() / 4);
    for (std::size_t i = 0; i < poles.size(); i += 4) weights[i / 4] = poles[i + 3];
    return weights;
}

void print_curve(bs_curve_data const* curve, char const* leader, char const* name, std::FILE* file) {
    if (!leader) leader = "";
    if (!curve) {
        tolm_fprintf(file, "%s%s: none\n", leader, name);
        return;
    }
    print_line(*curve, curve->form, leader, name, file);
    print_poles(curve->poles, leader, file);
}

// `leader` goes straight into the format and must not be null here or in print_poles; print_curve
// sees to that for its own calls.
void print_line(knot_line const& line, int form, char const* leader, char const* name, std::FILE* file) {
    static char const* const forms[] = {"open", "closed", "periodic"};
    char const* form_name = form >= bs_open && form <= bs_periodic ? forms[form] : "of unknown form";
    tolm_fprintf(file, "%s%s: degree %d, %d poles, %s\n", leader, name, line.degree, line.count(), form_name);
    for (bs_knot_run const& run : line.runs) {
        tolm_fprintf(file, "%s  knot %.15g x %d\n", leader, run.knot, run.multiplicity);
    }
}

void print_poles(std::vector<double> const& poles, char const* leader, std::FILE* file) {
    for (std::size_t i = 0; i < poles.size(); i += 4) {
        QEBposition p = point_of(&poles[i]);
        tolm_fprintf(file, "%s  pole %zu: %.15g %.15g %.15g, weight %.15g\n", leader, i / 4, p.x, p.y, p.z,
                     poles[i + 3]);
    }
}

} // namespace detail
