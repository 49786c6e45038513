/*
 * Makes, reads, evaluates and edits B-spline curves in space, mostly by handing the record inside
 * a bs3_curve_def on to the functions of detail. Functions that are given a curve look for its
 * record first, and without one they answer null, 0 or an empty value, or do nothing. Those that
 * make a curve also return null when answers_null says so; otherwise the new object belongs to the
 * caller, who ends it with bs3_curve_delete. Both ways of interpolating meet in interpolated,
 * which checks points and parameters. Editing changes the record in place, so the handle stays the
 * same.
 */
#include "platform/kernel/bspline/space_curves.h"

#include <cmath>
#include <optional>
#include <utility>
#include <vector>

#include "platform/kernel/bspline/interpolation.h"
#include "platform/kernel/bspline/records.h"
#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/runtime/printing.h"

namespace {

// Null for a missing handle and for a handle without a record alike, so that one test covers both.
// The record comes back writable even from a const handle.
bs_curve_data* record_of(bs3_curve_def const* curve) { return curve ? curve->get_cur() : nullptr; }

QEBposition point_at(bs_curve_data const& record, double t) {
    QEBposition position;
    detail::evaluate(record, detail::wrapped(record, record.form, t, 0).t, 0, position);
    return position;
}

// Periodic and closed curves end where they began, to the bit.
void close_ends(bs_curve_data& record, double tol) {
    if (record.form == bs_open) return;
    int last = record.count() - 1;
    QEBposition start = record.point(0);
    // A curve announced as closed whose ends lie too far apart is not refused: it goes on as an
    // open one, with its poles untouched.
    if (start.distance_to_point(record.point(last)) > detail::tolerance_or(tol, QEBresabs)) {
        record.form = bs_open;
        return;
    }
    // Poles are stored as x, y and z times the weight, followed by the weight, so the start has to
    // be multiplied by the weight of the last pole. With a start at x = 2 and a last weight of 0.5
    // the stored number is 1, and dividing it by the weight gives 2 again.
    for (int c = 0; c < 3; ++c) record.poles[std::size_t(last) * 4 + c] = start[c] * record.weight(last);
}

// Null when the parameters do not rise or a value is not finite.
bs3_curve_def* interpolated(std::vector<QEBposition> const& points, std::vector<double> const& parameters,
                            optional_ref<QEBvector const> start, optional_ref<QEBvector const> end) {
    if (points.size() < 2) return nullptr;
    for (std::size_t i = 1; i < points.size(); ++i) {
        // The negated comparison also turns away a NaN, which a plain test for too small a step
        // would let through.
        if (!(parameters[i] - parameters[i - 1] > QEBresmch)) return nullptr;
    }
    // As the parameters rise, only the first and the last can be infinite, so this one difference
    // covers them all.
    if (!std::isfinite(parameters.back() - parameters.front())) return nullptr;
    std::vector<double> values;
    for (QEBposition const& p : points) {
        // One test for three numbers: an infinite or NaN coordinate carries over into the sum.
        // Finite coordinates so large that their sum overflows are refused too.
        if (!std::isfinite(p.x + p.y + p.z)) return nullptr;
        values.insert(values.end(), {p.x, p.y, p.z});
    }
    // Has to live until interpolate is done, because row_ends holds pointers into it. A null
    // pointer there stands for an end without a given derivative.
    double ends[2][3];
    auto derivative = [](optional_ref<QEBvector const> vector, double* out) -> double const* {
        if (!vector) return nullptr;
        for (int c = 0; c < 3; ++c) out[c] = (*vector)[c];
        return out;
    };
    detail::row_ends row_ends{derivative(start, ends[0]), derivative(end, ends[1])};
    return new bs3_curve_def(detail::curve_of(detail::interpolate(parameters, values, 3, row_ends), 0, 3));
}

// Changes the mark alone. Poles and knots stay as they are and the ends are not compared, so the
// caller has to know that the form fits the curve.
void set_form(bs3_curve_def* curve, bs_form form) {
    if (bs_curve_data* record = record_of(curve)) record->form = form;
}

} // namespace

bs3_curve_def* bs3_curve_from_ctrlpts(int degree, int rational, int closed, int periodic, int count,
                                      QEBposition const* points, double const* weights, double point_tol,
                                      int knot_count, double const* knots, double knot_tol, optional_ref<int const>) {
    if (detail::answers_null("bs3_curve_from_ctrlpts")) return nullptr;
    // When both flags are set, periodic wins over closed.
    int form = periodic ? bs_periodic : closed ? bs_closed : bs_open;
    auto record = detail::make_record(degree, rational, form, count, points, weights, knot_count, knots, knot_tol);
    if (!record) return nullptr;
    close_ends(*record, point_tol);
    return new bs3_curve_def(std::move(*record));
}

bs3_curve_def* bs3_curve_from_bs2(bs2_curve_def const* curve) {
    if (detail::answers_null("bs3_curve_from_bs2") || !curve || !curve->get_cur()) return nullptr;
    return new bs3_curve_def(*curve->get_cur());
}

bs3_curve_def* bs3_curve_interp(int count, QEBposition const* points, optional_ref<QEBvector const> start,
                                optional_ref<QEBvector const> end, double, optional_ref<double> achieved, int) {
    // Set before the first way out, so that a caller reads 0 even when no curve comes back.
    achieved.set(0.0);
    if (detail::answers_null("bs3_curve_interp") || !points) return nullptr;
    std::vector<QEBposition> distinct;
    std::vector<double> chords;
    for (int i = 0; i < count; ++i) {
        double chord = distinct.empty() ? 0 : distinct.back().distance_to_point(points[i]);
        // A point within QEBresabs of the last one kept is dropped, since its parameter would
        // hardly rise and interpolated would refuse the whole row. The parameters are the chord
        // lengths added up: points at x = 0, 3, 3 and 7 leave three points with the parameters 0,
        // 3 and 7. When all points coincide only one is left, and the answer is null.
        if (!distinct.empty() && chord <= QEBresabs) continue;
        chords.push_back(distinct.empty() ? 0 : chords.back() + chord);
        distinct.push_back(points[i]);
    }
    // Over the chord length a curve runs with unit speed.
    QEBvector along_start = start ? normalise(*start) : QEBunit_vector();
    QEBvector along_end = end ? normalise(*end) : QEBunit_vector();
    auto given = [](QEBvector const& direction) {
        // A direction without length says nothing about the end, so it is treated like one that
        // was not given.
        return direction.len_sq() > 0 ? optional_ref<QEBvector const>(direction) : NULL_REF;
    };
    return interpolated(distinct, chords, given(along_start), given(along_end));
}

bs3_curve_def* bs3_curve_interp_knots(int count, QEBposition const* points, double const* parameters,
                                      optional_ref<QEBvector const> start, optional_ref<QEBvector const> end) {
    // The count is tested before the vectors are built, because a negative one would give them an
    // end that lies before the start.
    if (detail::answers_null("bs3_curve_interp_knots") || !points || !parameters || count < 2) return nullptr;
    // Unlike in bs3_curve_interp, the end vectors keep their length, as derivatives by the given
    // parameters, and no point is dropped: two equal parameters make the result null.
    return interpolated({points, points + count}, {parameters, parameters + count}, start, end);
}

bs3_curve_def* bs3_curve_copy(bs3_curve_def const* curve) {
    if (detail::answers_null("bs3_curve_copy") || !record_of(curve)) return nullptr;
    return new bs3_curve_def(*record_of(curve));
}

bs3_curve_def* bs3_curve_subset(bs3_curve_def const* curve, QEBinterval const& range, double,
                                optional_ref<double> achieved) {
    achieved.set(0.0);
    if (detail::answers_null("bs3_curve_subset") || !record_of(curve)) return nullptr;
    auto piece = detail::subset(*record_of(curve), range);
    return piece ? new bs3_curve_def(std::move(*piece)) : nullptr;
}

bs3_curve_def* bs3_curve_join(bs3_curve_def* first, bs3_curve_def* second) {
    if (detail::answers_null("bs3_curve_join") || !record_of(first) || !record_of(second)) return nullptr;
    bs_curve_data& record = *first->get_cur();
    bs_curve_data& other = *second->get_cur();
    detail::join_scaled(record, std::move(other));
    record.rational = record.rational || other.rational;
    // What the first curve was need not hold for the longer one. A caller who wants to know
    // whether the joined ends meet can ask bs3_curve_determine_form afterwards.
    record.form = bs_open;
    record.changed();
    // From here on only `first` may be used. When null was returned above, neither curve has been
    // touched and both still belong to the caller.
    delete second;
    return first;
}

// The caller's pointer is cleared as well, so a second call deletes null, which does nothing.
void bs3_curve_delete(bs3_curve_def*& curve) { delete std::exchange(curve, nullptr); }

QEBinterval bs3_curve_range(bs3_curve_def const* curve) {
    bs_curve_data const* record = record_of(curve);
    return record ? QEBinterval(record->low(), record->high()) : QEBinterval();
}

double bs3_curve_period(bs3_curve_def const* curve) {
    // The length of the range, so a periodic curve from 2 to 5 has the period 3. A missing curve
    // counts as not periodic, which keeps the record from being read here.
    return bs3_curve_periodic(curve) ? record_of(curve)->high() - record_of(curve)->low() : 0.0;
}

int bs3_curve_degree(bs3_curve_def const* curve) { return record_of(curve) ? record_of(curve)->degree : 0; }
int bs3_curve_rational(bs3_curve_def const* curve) { return record_of(curve) && record_of(curve)->rational; }
int bs3_curve_open(bs3_curve_def const* curve) { return record_of(curve) && record_of(curve)->form == bs_open; }
// Periodic curves count as closed too. Without a record both this and bs3_curve_open give 0, so
// one is not simply the opposite of the other.
int bs3_curve_closed(bs3_curve_def const* curve) { return record_of(curve) && record_of(curve)->form != bs_open; }
int bs3_curve_periodic(bs3_curve_def const* curve) { return record_of(curve) && record_of(curve)->form == bs_periodic; }

int bs3_curve_planar(bs3_curve_def const* curve, QEBvector& normal, double tol) {
    bs_curve_data const* record = record_of(curve);
    // Looking at the poles is enough, as a curve whose poles lie in one plane cannot leave it.
    // Without a record `normal` keeps its value.
    return record && detail::in_one_plane(record->poles, normal, detail::tolerance_or(tol, QEBresabs));
}

// The arrays are made for this call and handed over to the caller. Without a record the counts are
// 0 and the pointers null.
void bs3_curve_to_array(bs3_curve_def const* curve, int& dimension, int& degree, int& rational, int& count,
                        QEBposition*& points, double*& weights, int& knot_count, double*& knots, int) {
    dimension = 3;
    degree = bs3_curve_degree(curve);
    rational = bs3_curve_rational(curve);
    bs3_curve_control_points(curve, count, points);
    bs3_curve_weights(curve, count, weights);
    bs3_curve_knots(curve, knot_count, knots);
}

void bs3_curve_control_points(bs3_curve_def const* curve, int& count, QEBposition*& points, int) {
    bs_curve_data const* record = record_of(curve);
    count = record ? record->count() : 0;
    points = record ? detail::new_points(record->poles) : nullptr;
}

void bs3_curve_weights(bs3_curve_def const* curve, int& count, double*& weights, int) {
    bs_curve_data const* record = record_of(curve);
    // The count is that of the poles even when the curve has no weights, so a caller must test the
    // pointer and not the count before reading.
    count = record ? record->count() : 0;
    weights = record && record->rational ? detail::new_weights(record->poles) : nullptr;
}

void bs3_curve_knots(bs3_curve_def const* curve, int& count, double*& knots, int) {
    bs_curve_data const* record = record_of(curve);
    count = record ? static_cast<int>(record->knots.size()) : 0;
    knots = record ? detail::new_array(record->knots) : nullptr;
}

double bs3_curve_knottol() { return QEBresnor; }
double bs3_curve_set_fitol(int, QEBposition const*, double requested) { return requested; }

void bs3_curve_debug(bs3_curve_def const* curve, char const* leader, FILE* file) {
    detail::print_curve(record_of(curve), leader, "B-spline curve", file);
}

QEBposition bs3_curve_position(double t, bs3_curve_def const* curve) {
    return record_of(curve) ? point_at(*record_of(curve), t) : QEBposition();
}

void bs3_curve_eval(double t, bs3_curve_def const* curve, QEBposition& position, optional_ref<QEBvector> d1,
                    optional_ref<QEBvector> d2) {
    QEBvector derivatives[2];
    // The count is the highest order asked for. With d2 alone it is 2, and the first derivative is
    // worked out along the way but goes nowhere.
    bs3_curve_evaluate(t, curve, position, derivatives, d2 ? 2 : d1 ? 1 : 0, 0);
    d1.set(derivatives[0]);
    d2.set(derivatives[1]);
}

void bs3_curve_evaluate(double t, bs3_curve_def const* curve, QEBposition& position, QEBvector* derivatives, int count,
                        int side) {
    bs_curve_data const* record = record_of(curve);
    // Position and derivatives keep what they held, so a caller who cannot rule out a missing
    // curve has to set them beforehand.
    if (!record) return;
    // A count without an array to fill would write through null; this way the position alone is
    // found.
    if (!derivatives) count = 0;
    // The side matters twice: in wrapping, where the seam may stand for either end, and in
    // evaluating, where derivatives may differ on the two sides of a knot.
    detail::evaluate(*record, detail::wrapped(*record, record->form, t, side).t, side, position, derivatives, count);
}

QEBunit_vector bs3_curve_start_tangent(bs3_curve_def const* curve) {
    return record_of(curve) ? detail::end_tangent(*record_of(curve), false) : QEBunit_vector();
}

QEBunit_vector bs3_curve_end_tangent(bs3_curve_def const* curve) {
    return record_of(curve) ? detail::end_tangent(*record_of(curve), true) : QEBunit_vector();
}

double bs3_curve_length(bs3_curve_def const* curve, optional_ref<QEBinterval const> range, int) {
    bs_curve_data const* record = record_of(curve);
    if (!record) return 0;
    // Declared out here because `record` may point to it until the end of the function.
    std::optional<bs_curve_data> piece;
    if (range) piece = detail::subset(*record, *range);
    // A range that leaves nothing of the curve has the length 0; falling through would measure the
    // whole curve instead.
    if (range && !piece) return 0;
    if (piece) {
        piece->changed();
        record = &*piece;
    }
    std::vector<double> breaks;
    // Between neighbouring knots the curve is a single formula, so arc_length is told where each
    // one ends.
    for (bs_knot_run const& run : record->runs) breaks.push_back(run.knot);
    return detail::arc_length(detail::eval_of(*record), breaks, record->low(), record->high());
}

double bs3_curve_invert(QEBposition const& point, double tol, bs3_curve_def const* curve,
                        optional_ref<double const> guess) {
    bs_curve_data* record = record_of(curve);
    if (!record) return 0;
    // A vertex on an end gives that end to the bit, so that ranges made from vertices fit the curve.
    tol = detail::tolerance_or(tol, QEBresabs);
    double low = record->low(), high = record->high();
    bool at_low = record->point(0).distance_to_point(point) <= tol;
    bool at_high = record->point(record->count() - 1).distance_to_point(point) <= tol;
    // On a closed curve both ends may lie at the point, and then the guess decides. Over a range
    // from 0 to 10 a guess of 8 gives 10; a guess of 5 is as far from both and gives 0, as no
    // guess does.
    if (at_low && at_high) return guess && std::abs(*guess - high) < std::abs(*guess - low) ? high : low;
    if (at_low || at_high) return at_low ? low : high;
    // Away from the ends the whole curve is searched. A period of 0 stands for a curve that does
    // not wrap.
    return detail::nearest(*record, point, bs3_curve_period(curve), guess);
}

double bs3_curve_estimate_param(QEBposition const& point, bs3_curve_def const* curve) {
    // No cheaper than inverting: it is the same search, only without a guess, so at a closed seam
    // the low end comes back.
    return bs3_curve_invert(point, 0, curve);
}

QEBbox bs3_curve_box(bs3_curve_def const* curve, optional_ref<QEBinterval const> range) {
    bs_curve_data const* record = record_of(curve);
    return record ? detail::box_of(*record, range ? *range : QEBinterval(record->low(), record->high())) : QEBbox();
}

// Each knot is listed under its lowest broken order only. A kink appears for order 1 and not again
// for order 2, so a caller who wants both kinds has to ask twice.
std::vector<double> bs3_curve_discontinuities(bs3_curve_def const* curve, int order) {
    std::vector<double> found;
    if (bs_curve_data const* record = record_of(curve))
        for (auto const& [t, lowest] : detail::breaks_of(*record))
            if (lowest == order) found.push_back(t);
    return found;
}

void bs3_curve_reverse(bs3_curve_def* curve) {
    if (bs_curve_data* record = record_of(curve)) {
        detail::reverse(*record);
        record->changed();
    }
}

void bs3_curve_reparam(double low, double high, bs3_curve_def* curve) {
    if (bs_curve_data* record = record_of(curve)) detail::reparameterise(*record, low, high);
}

void bs3_curve_trans(bs3_curve_def* curve, QEBtransf const& transform) {
    bs_curve_data* record = record_of(curve);
    if (!record) return;
    // Moving the poles moves the whole curve in the same way, so knots and parameters can stay.
    detail::transform_poles(record->poles, transform);
    record->changed();
}

void bs3_curve_set_ctrlpt(bs3_curve_def* curve, int index, QEBposition const& point, double weight, int) {
    if (bs_curve_data* record = record_of(curve)) detail::set_pole(*record, index, point, weight);
}

void bs3_curve_set_ctrlpt(bs3_curve_def* curve, int index, double const* xyz, double weight, int) {
    bs3_curve_set_ctrlpt(curve, index, QEBposition(xyz[0], xyz[1], xyz[2]), weight);
}

// Works on the given curve and returns the same pointer for convenience; there is no second object
// to delete.
bs3_curve_def* bs3_curve_degree_elevate(bs3_curve_def* curve) {
    if (bs_curve_data* record = record_of(curve)) {
        detail::raise_degree(*record, record->degree + 1);
        record->changed();
    }
    return curve;
}

void bs3_curve_compat(bs3_curve_def* a, bs3_curve_def* b, double knot_tol) {
    // Both curves are altered or neither: when one has no record, the other stays as it was.
    if (!record_of(a) || !record_of(b)) return;
    detail::make_alike(*record_of(a), *record_of(b), knot_tol);
    record_of(a)->changed();
    record_of(b)->changed();
}

void bs3_curve_set_open(bs3_curve_def* curve) { set_form(curve, bs_open); }
void bs3_curve_set_closed(bs3_curve_def* curve) { set_form(curve, bs_closed); }
void bs3_curve_set_periodic(bs3_curve_def* curve) { set_form(curve, bs_periodic); }

// Takes no form from the caller, unlike the three setters above, but works it out from the curve
// itself.
void bs3_curve_set_form(bs3_curve_def* curve) { bs3_curve_determine_form(curve); }

void bs3_curve_determine_form(bs3_curve_def* curve) {
    if (bs_curve_data* record = record_of(curve)) record->form = detail::form_of(*record);
}
