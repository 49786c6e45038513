/*
 * Makes, edits and evaluates B-spline curves in a parameter plane, as thin wrappers round the
 * record that a curve holds. The functions fetch that record through record_of; where there is
 * none they hand back null, zero or an empty value, or leave their arguments alone. For periodic
 * curves turn_of supplies the gain per turn, which both bs2_curve_subset and bs2_curve_evaluate
 * need.
 */
#include "platform/kernel/bspline/plane_curves.h"

#include <utility>

#include "platform/kernel/bspline/records.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

bs_curve_data* record_of(bs2_curve_def const* curve) { return curve ? curve->get_cur() : nullptr; }

// What a periodic curve gains with each turn: a pcurve round a tube ends a whole period of the surface away.
QEBvector turn_of(bs_curve_data const& record) {
    // Other forms get a default vector, so callers needn't ask for the form first.
    return record.form == bs_periodic ? record.point(record.count() - 1) - record.point(0) : QEBvector();
}

// Changes the form alone: poles and knots stay as they are, even where the ends don't meet.
void set_form(bs2_curve_def* curve, bs_form form) {
    if (bs_curve_data* record = record_of(curve)) record->form = form;
}

} // namespace

bs2_curve_def* bs2_curve_from_ctrlpts(int degree, int rational, int closed, int periodic, int count,
                                      QEBposition const* points, double const* weights, double, int knot_count,
                                      double const* knots, double knot_tol) {
    if (detail::answers_null("bs2_curve_from_ctrlpts")) return nullptr;
    // Periodic wins when both flags are set. The point tolerance has no name because the ends
    // aren't compared here.
    int form = periodic ? bs_periodic : closed ? bs_closed : bs_open;
    auto record = detail::make_record(degree, rational, form, count, points, weights, knot_count, knots, knot_tol);
    return record ? new bs2_curve_def(std::move(*record)) : nullptr;
}

bs2_curve_def* bs2_curve_copy(bs2_curve_def const* curve) {
    if (detail::answers_null("bs2_curve_copy") || !record_of(curve)) return nullptr;
    return new bs2_curve_def(*record_of(curve));
}

bs3_curve_def* bs2_curve_to_bs3_curve(bs2_curve_def const* curve) {
    if (detail::answers_null("bs2_curve_to_bs3_curve")) return nullptr;
    return bs3_curve_from_bs2(curve);
}

bs2_curve_def* bs2_curve_subset(bs2_curve_def const* curve, QEBinterval const& range, double) {
    if (detail::answers_null("bs2_curve_subset") || !record_of(curve)) return nullptr;
    auto piece = detail::subset(*record_of(curve), range, turn_of(*record_of(curve)));
    return piece ? new bs2_curve_def(std::move(*piece)) : nullptr;
}

// The caller's pointer is null before the delete runs, and deleting null does nothing, so a second
// call has no effect.
void bs2_curve_delete(bs2_curve_def*& curve) { delete std::exchange(curve, nullptr); }

QEBinterval bs2_curve_range(bs2_curve_def const* curve) {
    bs_curve_data const* record = record_of(curve);
    return record ? QEBinterval(record->low(), record->high()) : QEBinterval();
}

int bs2_curve_degree(bs2_curve_def const* curve) { return record_of(curve) ? record_of(curve)->degree : 0; }
// Holds for periodic curves too: whatever isn't open counts as closed.
int bs2_curve_closed(bs2_curve_def const* curve) { return record_of(curve) && record_of(curve)->form != bs_open; }
int bs2_curve_periodic(bs2_curve_def const* curve) { return record_of(curve) && record_of(curve)->form == bs_periodic; }

void bs2_curve_to_array(bs2_curve_def const* curve, int& dimension, int& degree, int& rational, int& count,
                        QEBposition*& points, double*& weights, int& knot_count, double*& knots, int) {
    bs_curve_data const* record = record_of(curve);
    dimension = 2;
    degree = bs2_curve_degree(curve);
    rational = record && record->rational;
    count = record ? record->count() : 0;
    points = record ? detail::new_points(record->poles) : nullptr;
    // Stays null for a curve that isn't rational, so callers have to look at `rational` or at the
    // pointer before they read weights.
    weights = rational ? detail::new_weights(record->poles) : nullptr;
    bs2_curve_knots(curve, knot_count, knots);
}

void bs2_curve_knots(bs2_curve_def const* curve, int& count, double*& knots, int) {
    bs_curve_data const* record = record_of(curve);
    count = record ? static_cast<int>(record->knots.size()) : 0;
    knots = record ? detail::new_array(record->knots) : nullptr;
}

double bs2_curve_knottol() { return QEBresnor; }

void bs2_curve_debug(bs2_curve_def const* curve, char const* leader, FILE* file) {
    detail::print_curve(record_of(curve), leader, "2-D B-spline curve", file);
}

QEBpar_pos bs2_curve_position(double t, bs2_curve_def const* curve) {
    QEBpar_pos position;
    bs2_curve_evaluate(t, curve, position);
    return position;
}

void bs2_curve_evaluate(double t, bs2_curve_def const* curve, QEBpar_pos& position, QEBpar_vec* derivatives, int count,
                        int side) {
    bs_curve_data const* record = record_of(curve);
    if (!record) return;
    // Without an array to fill, the count is dropped, so that the loop at the end writes nothing.
    if (!derivatives) count = 0;
    QEBposition point;
    // Brings t back into the curve's own range and notes how many turns that took; `side` goes
    // along because it matters at the ends.
    auto place = detail::wrapped(*record, record->form, t, side);
    QEBvector few[3];
    // Up to three derivatives fit into `few`; the vector gets a size only for more.
    std::vector<QEBvector> many(count > 3 ? count : 0);
    QEBvector* values = count > 3 ? many.data() : few;
    detail::evaluate(*record, place.t, side, point, values, count);
    // Puts back what the wrapping took away. With a range of 0 to 1 and a gain of (6, 0) per turn,
    // t = 2.25 is evaluated at 0.25 and 2 turns add 12 to u. Derivatives need no such step, since
    // the shift is constant.
    if (place.turns) point = point + turn_of(*record) * place.turns;
    position = {point.x, point.y};
    for (int i = 0; i < count; ++i) derivatives[i] = {values[i].x, values[i].y};
}

QEBpar_box bs2_curve_box(bs2_curve_def const* curve, double tol) {
    bs_curve_data const* record = record_of(curve);
    if (!record) return {};
    // Covers the curve's own range only, not the further turns of a periodic one.
    QEBbox box = detail::box_of(*record, {record->low(), record->high()});
    return {QEBpar_pos{box.low().x - tol, box.low().y - tol}, QEBpar_pos{box.high().x + tol, box.high().y + tol}};
}

double bs2_curve_invert(QEBpar_pos const& point, bs2_curve_def const* curve) {
    bs_curve_data* record = record_of(curve);
    // The 0 for a missing curve can't be told from a foot at parameter 0.
    return record ? detail::nearest(*record, {point.u, point.v, 0}, 0, NULL_REF) : 0;
}

void bs2_curve_reverse(bs2_curve_def* curve) {
    if (bs_curve_data* record = record_of(curve)) {
        detail::reverse(*record);
        record->changed();
    }
}

void bs2_curve_reparam(double low, double high, bs2_curve_def* curve) {
    if (bs_curve_data* record = record_of(curve)) detail::reparameterise(*record, low, high);
}

void bs2_curve_par_trans(bs2_curve_def* curve, QEBpar_transf const& transform) {
    bs_curve_data* record = record_of(curve);
    // An identity leaves the record untouched, so changed() isn't called either.
    if (!record || transform.identity) return;
    for (std::size_t i = 0; i < record->poles.size(); i += 4) {
        double* pole = &record->poles[i];
        // Poles hold x, y, z times the weight, then the weight, so the offset has to be multiplied
        // by it as well. With weight 2, u = 3 is stored as 6; scale 1 and offset 5 give 6 + 5 * 2
        // = 16, which is u = 8.
        pole[0] = transform.u_scale * pole[0] + transform.u_offset * pole[3];
        pole[1] = transform.v_scale * pole[1] + transform.v_offset * pole[3];
    }
    // Has to come after the last write to the poles, as in bs2_curve_reverse.
    record->changed();
}

void bs2_curve_set_ctrlpt(bs2_curve_def* curve, int index, QEBpar_pos const& point, double weight, int) {
    if (bs_curve_data* record = record_of(curve)) detail::set_pole(*record, index, {point.u, point.v, 0}, weight);
}

void bs2_curve_set_open(bs2_curve_def* curve) { set_form(curve, bs_open); }
void bs2_curve_set_closed(bs2_curve_def* curve) { set_form(curve, bs_closed); }
void bs2_curve_set_periodic(bs2_curve_def* curve) { set_form(curve, bs_periodic); }
