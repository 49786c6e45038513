/*
 * Keeps B-spline surfaces as a record of two knot lines and one net of weighted poles, and answers
 * the bs3_surface calls on it. What holds for both directions is written once against a small
 * table of member pointers. An edit takes the net out as a row along one direction, works on that
 * copy with the knot algebra and puts it back with set_row. Queries read the record directly, and
 * a missing surface gives zero, null, an empty range or no action. The search for the nearest
 * point also stores its samples in the record, so a later search can begin from them.
 */
#include "platform/kernel/bspline/nets.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <utility>

#include "platform/kernel/bspline/interpolation.h"
#include "platform/kernel/bspline/records.h"
#include "platform/kernel/bspline/search_limit.h"
#include "platform/kernel/bspline/spans_near.h"
#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/runtime/printing.h"

namespace {

// A const surface still yields a record that can be written, which is how bs3_surface_invert
// stores samples in the surface it searches. The answer may be null, so callers test it before
// use.
bs_surface_data* record_of(bs3_surf_def const* surface) { return surface ? surface->get_sur() : nullptr; }

// One direction of a surface, so that what holds for both is written once.
struct direction {
    // Used as record.*way.line. line_at and breaks_in also compare this pointer with along_u.line
    // to learn which direction they were given.
    detail::knot_line bs_surface_data::*line;
    int bs_surface_data::*form;
    // A set of bits: 1 for a pole at the low end of this direction, 2 for one at the high end, as
    // cut_to clears them.
    int bs_surface_data::*pole;
    // The row comes by value, so changes to it reach the record only when set_row puts it back.
    detail::spline_row (bs_surface_data::*row)() const;
    void (bs_surface_data::*set_row)(detail::spline_row);
};
constexpr direction along_u{&bs_surface_data::u, &bs_surface_data::form_u, &bs_surface_data::pole_u,
                            &bs_surface_data::row_u, &bs_surface_data::set_row_u};
constexpr direction along_v{&bs_surface_data::v, &bs_surface_data::form_v, &bs_surface_data::pole_v,
                            &bs_surface_data::row_v, &bs_surface_data::set_row_v};

// No surface counts as open, so the closed and periodic queries answer 0 for it.
int form_in(bs3_surf_def const* surface, direction const& way) {
    bs_surface_data const* record = record_of(surface);
    return record ? record->*way.form : bs_open;
}

// Only the flag changes: no pole is moved and nothing checks that the ends meet. close does both.
void set_form(bs3_surf_def* surface, direction const& way, int form) {
    if (bs_surface_data* record = record_of(surface)) record->*way.form = form;
}

// The farthest that any column of the surface gets from where it starts.
double longest_way(detail::spline_row const& row) {
    double longest = 0.0;
    // Begins at the second pole of the row, and i % width finds the first pole of the same column.
    // With two columns the width is 8, so i = 20 is compared with offset 4, the start of column 1.
    for (std::size_t i = row.width; i < row.poles.size(); i += 4)
        longest = std::max(
            longest, detail::point_of(&row.poles[i % row.width]).distance_to_point(detail::point_of(&row.poles[i])));
    return longest;
}

// Each pole at one end goes half the way to its partner at the other and keeps its weight.
void bring_ends_together(detail::spline_row& row) {
    // The last pole of the row begins one width before the end, so offset i means the same column
    // in both.
    double* const first = row.poles.data();
    double* const last = first + row.poles.size() - row.width;
    for (int i = 0; i < row.width; i += 4) {
        QEBposition const a = detail::point_of(first + i), b = detail::point_of(last + i);
        for (int c = 0; c < 3; ++c) {
            // Poles are stored multiplied by their weight, so the middle of the two points is
            // multiplied again by the weight of each. For x = 0 with weight 1 and x = 0.002 with
            // weight 2 the middle is 0.001, stored as 0.001 and 0.002.
            double const middle = 0.5 * (a[c] + b[c]);
            first[i + c] = middle * first[i + 3];
            last[i + c] = middle * last[i + 3];
        }
    }
}

// Sets the form of one direction and returns it. Ends that already meet within QEBresabs are left
// as they are; a wider gap is closed by moving the end poles, if the limit allows it.
int close(bs_surface_data& record, direction const& way, double gap, int wanted) {
    int& form = record.*way.form;
    // Open is written first, so that each early return leaves the record and the answer in
    // agreement.
    form = bs_open;
    if (wanted == bs_open) return form;
    detail::spline_row row = (record.*way.row)();
    if (!detail::ends_meet(row, QEBresabs)) {
        // A strip that is hardly wider than the gap is no tube with a slit.
        if (!detail::ends_meet(row, std::min(gap, 0.01 * longest_way(row)))) return form;
        // Reached only for a gap above QEBresabs but within the limit. If no column gets farther
        // than 0.5 from its start, a gap of 0.1 is cut down to 0.005.
        bring_ends_together(row);
        (record.*way.set_row)(row);
    }
    // A wish for closed or periodic is taken as it stands once the ends meet; how smoothly they
    // meet is not tested here. For other values form_of decides from the row, after its ends were
    // brought together.
    return form = wanted == bs_closed || wanted == bs_periodic ? wanted : detail::form_of(row);
}

int close(bs3_surf_def* surface, direction const& way, double gap, int wanted) {
    bs_surface_data* record = record_of(surface);
    return record ? close(*record, way, detail::tolerance_or(gap, QEBresabs), wanted) : bs_open;
}

// True when each end knot stands exactly degree + 1 times and the range is not empty. Degree 2
// with 0 0 0 1 1 1 passes; a fourth 0 fails, as does an end whose copies differ in the last bit.
// The counting is by binary search and so needs ascending knots.
bool is_clamped(detail::knot_line const& line) {
    auto const stands = [&](double knot) {
        return std::upper_bound(line.knots.begin(), line.knots.end(), knot) -
               std::lower_bound(line.knots.begin(), line.knots.end(), knot);
    };
    return line.low() < line.high() && stands(line.knots.front()) == line.degree + 1 &&
           stands(line.knots.back()) == line.degree + 1;
}

QEBinterval range_in(bs3_surf_def const* surface, direction const& way) {
    bs_surface_data const* record = record_of(surface);
    return record ? QEBinterval((record->*way.line).low(), (record->*way.line).high()) : QEBinterval();
}

// The count is that of the whole vector, with the degree + 1 copies at each end, unlike the
// indices range_knot takes.
void knots_in(bs3_surf_def const* surface, direction const& way, int& count, double*& knots) {
    bs_surface_data const* record = record_of(surface);
    count = record ? static_cast<int>((record->*way.line).knots.size()) : 0;
    knots = record ? detail::new_array((record->*way.line).knots) : nullptr;
}

// Counted from the low end of the range, so the surplus copies of the end knots stay out of sight.
double range_knot(bs3_surf_def const* surface, direction const& way, int index) {
    bs_surface_data const* record = record_of(surface);
    if (!record) return 0;
    detail::knot_line const& line = record->*way.line;
    // An index beyond the range gives the end knot. Degree 3 with five poles and knots 0 0 0 0 0.5
    // 1 1 1 1 has the indices 0 to 2, for 0, 0.5 and 1; index 7 gives 1 too.
    return line.knots[std::clamp(index, 0, line.count() - line.degree) + line.degree];
}

void reparameterise(bs3_surf_def* surface, direction const& way, double low, double high) {
    bs_surface_data* record = record_of(surface);
    // Written as !(low < high) so that a NaN is turned away as well. The surface then keeps its
    // old range.
    if (!record || !(low < high) || !std::isfinite(low) || !std::isfinite(high)) return;
    detail::spline_row row = (record->*way.row)();
    detail::map_range(row, low, high);
    (record->*way.set_row)(std::move(row));
}

void raise_degree(bs_surface_data& record, direction const& way, int degree) {
    // A degree is never lowered: a wish at or below the present one leaves the record alone,
    // without the cost of taking a row out.
    if (degree <= (record.*way.line).degree) return;
    detail::spline_row row = (record.*way.row)();
    detail::raise_degree(row, degree);
    (record.*way.set_row)(std::move(row));
}

// Cuts one direction of the record down to the range. On false the record is unchanged, but a
// caller that cuts both directions may already have changed the other, so callers work on a copy.
bool cut_to(bs_surface_data& record, direction const& way, QEBinterval const& range) {
    auto row = detail::subset((record.*way.row)(), record.*way.form, range);
    if (!row) return false;
    // An end that was cut off takes its pole along.
    if (row->low() > (record.*way.line).low() + QEBresnor) record.*way.pole &= ~1;
    // Both comparisons need the old knot line, so set_row must come after them. When 0 to 10 is
    // cut to 0 to 4, bit 1 stays and bit 2 goes: a value of 3 becomes 1. QEBresnor keeps rounding
    // at an end from counting as a cut.
    if (row->high() < (record.*way.line).high() - QEBresnor) record.*way.pole &= ~2;
    (record.*way.set_row)(std::move(*row));
    return true;
}

// The line on which the other direction's parameter is fixed: exact, each pole mixed out of those across.
bs_curve_data line_at(bs_surface_data const& record, direction const& way, double fixed) {
    // Lines along u mix poles across v, and the other way about.
    bool in_u = way.line == along_u.line;
    direction const& other = in_u ? along_v : along_u;
    detail::knot_line const& across = record.*other.line;
    // In the net v runs fastest, four doubles a pole. With nv = 5, the next pole along u is 20
    // doubles on and the next along v is 4.
    std::size_t step = in_u ? 4 * record.nv() : 4, step_across = in_u ? 4 : 4 * record.nv();
    fixed = detail::wrapped(across, record.*other.form, fixed, 0).t;
    // At an inner knot this takes the span that begins there, so across a break the line belongs
    // to the upper side.
    int span = detail::span_at(across, fixed);
    detail::scratch basis(across.degree + 1);
    detail::basis_at(across, span, fixed, 0, basis);

    bs_curve_data line;
    // Copies only the knot line part: degree, knots and runs. count() is right from here on, and
    // the poles are sized by it.
    static_cast<detail::knot_line&>(line) = record.*way.line;
    // The new poles start at zero, which the sums below rely on.
    line.poles.resize(std::size_t(line.count()) * 4);
    for (int i = 0; i < line.count(); ++i) {
        // Only degree + 1 poles across have a basis function that lives on the span, the first of
        // them at span - degree. For degree 3 and span 5 these are the poles 2 to 5.
        double const* pole = &record.poles[i * step + (span - across.degree) * step_across];
        for (int j = 0; j <= across.degree; ++j, pole += step_across) {
            // The sum runs over weighted points and weights alike, which is what makes the line
            // exact for rational surfaces too.
            for (int c = 0; c < 4; ++c) line.poles[4 * std::size_t(i) + c] += basis[j] * pole[c];
        }
    }
    line.form = record.*way.form;
    // Weights from either direction end up in the mixed poles, so one rational direction is
    // enough.
    line.rational = record.rational_u || record.rational_v;
    return line;
}

// A knot line counts with the lowest order in which it breaks anywhere.
std::map<double, int> breaks_in(bs3_surf_def const* surface, direction const& way) {
    bs_surface_data const* record = record_of(surface);
    // A periodic direction is examined even if its knots show no break, because the seam where its
    // ends join may have one.
    if (!record || (record->*way.form != bs_periodic && !detail::may_break(record->*way.line))) return {};
    detail::knot_line const& across = way.line == along_u.line ? record->v : record->u;

    std::map<double, int> found;
    // One line through the middle of each span across: for knots 0, 1 and 3 these are the lines at
    // 0.5 and 2. A single line would miss a break that shows only in another span.
    for (std::size_t i = 1; i < across.runs.size(); ++i)
        for (auto const& [t, order] :
             detail::breaks_of(line_at(*record, way, 0.5 * (across.runs[i - 1].knot + across.runs[i].knot)))) {
            // The first line to break at t makes the entry and later ones can only lower it, so
            // orders 2 and 1 give 1. The lines share one knot vector, so the same knot is the same
            // key to the last bit.
            int& lowest = found.try_emplace(t, order).first->second;
            lowest = std::min(lowest, order);
        }
    return found;
}

// The most lines in one direction, so a net has at most 64 times 64 samples. bs3_surface_invert
// uses the same number to tell whether any lines were left out.
constexpr std::size_t most_start_lines = 64;

// Four places a span where searches for the nearest point begin: narrow folds need that many. Long lines have fewer.
std::vector<double> start_lines(detail::knot_line const& line) {
    std::vector<double> all;
    for (std::size_t i = 1; i < line.runs.size(); ++i) {
        double from = line.runs[i - 1].knot, to = line.runs[i].knot;
        // The quarter points stop short of the span's end, which the next span adds as its own
        // start. The end of the last span is added after the loop.
        for (int quarter = 0; quarter < 4; ++quarter) all.push_back(from + quarter * (to - from) / 4);
    }
    all.push_back(line.high());
    std::vector<double> lines;
    // Rounded up, so that no more than 64 lines remain. 15 spans give 61 places and a step of 1;
    // 16 give 65, a step of 2 and 33 lines.
    std::size_t step = (all.size() + most_start_lines - 1) / most_start_lines;
    for (std::size_t i = 0; i < all.size(); i += step) lines.push_back(all[i]);
    return lines;
}

// Where the surface may have an edge along a line, the seam of a periodic direction included. Whether there is one
// costs more to find out than a search loses on a line without.
std::vector<double> possible_creases(detail::knot_line const& line, int form) {
    std::vector<double> knots;
    if (form == bs_periodic) knots.push_back(line.low());
    // A smooth line has as many runs as knots, and nothing to look for: a search with many spans would mostly do that.
    std::size_t const repeated = line.knots.size() - line.runs.size() - 2 * std::size_t(line.degree);
    // The two clamped ends account for 2 * degree surplus copies, so `repeated` counts those of
    // the inner knots. One knot of multiplicity degree needs degree - 1 of them. Degree 3 with 0
    // four times, 0.5 three times and 1 four times has 11 - 3 - 6 = 2, just enough to look. This
    // holds only for a clamped line whose runs are up to date.
    if (line.runs.size() > 2 && repeated + 1 >= std::size_t(line.degree))
        for (auto run = line.runs.begin() + 1; run != line.runs.end() - 1; ++run)
            if (run->multiplicity >= line.degree) knots.push_back(run->knot);
    // The seam is listed at both ends of the range, low first and high last, which keeps the list
    // ascending.
    if (form == bs_periodic) knots.push_back(line.high());
    return knots;
}

// The surface keeps its samples, so that a search costs no evaluation of them.
std::vector<bs_surface_data::start> const& samples_of(bs_surface_data& record) {
    // Empty means not sampled yet. Only the position is asked for, since the derivative arguments
    // of the callback are not used.
    if (record.starts.empty())
        record.starts = detail::samples_of(
            [&](QEBpar_pos const& uv, QEBposition& p, QEBvector*, QEBvector*, int) { detail::evaluate(record, uv, p); },
            start_lines(record.u), start_lines(record.v));
    return record.starts;
}

// Each span's own Bezier poles, side by side in one row: a hull much closer to the shape than the poles themselves.
std::vector<double> bezier_poles(detail::spline_row row) {
    // Holds degree + 1 poles for each span, and the pole two pieces share appears in both.
    // bs3_surface_box relies on this being whole rows of the same width.
    std::vector<double> poles;
    for (detail::spline_row const& piece : detail::bezier_pieces(std::move(row))) {
        poles.insert(poles.end(), piece.poles.begin(), piece.poles.end());
    }
    return poles;
}

} // namespace

void set_poles(QEBposition const* points, int nu, int nv, double tol, int& u_pole, int& v_pole) {
    // Set before anything can fail, so that points weighted_poles turns down leave the answer at
    // no poles.
    u_pole = v_pole = 0;
    auto poles = detail::weighted_poles(nu * nv, points, nullptr);
    if (!poles) return;
    bs_surface_data net;
    // The knots are sized only to make count() come out as nu and nv; their values stay 0.
    net.u.knots.resize(nu + 1); // degree 0: as many poles as points
    net.v.knots.resize(nv + 1);
    net.poles = std::move(*poles);
    detail::mark_poles(net, tol);
    u_pole = net.pole_u;
    v_pole = net.pole_v;
}

bs3_surf_def* bs3_surface_from_ctrlpts(int u_degree, int u_rational, int u_form, int& u_pole, int nu, int v_degree,
                                       int v_rational, int v_form, int& v_pole, int nv, QEBposition const* points,
                                       double const* weights, double point_tol, int u_knot_count, double const* u_knots,
                                       int v_knot_count, double const* v_knots, double knot_tol) {
    if (detail::answers_null("bs3_surface_from_ctrlpts")) return nullptr;
    // The knots are put in order and the poles built before there is a record, so that bad input
    // ends here with null and u_pole and v_pole untouched.
    auto u_line = detail::tidy_knots(u_degree, nu, u_knot_count, u_knots, knot_tol);
    auto v_line = detail::tidy_knots(v_degree, nv, v_knot_count, v_knots, knot_tol);
    if (!u_line || !v_line) return nullptr;
    auto poles = detail::weighted_poles(nu * nv, points, u_rational || v_rational ? weights : nullptr);
    // Without this a record would be built on poles that do not exist. Weights given for a surface
    // that is rational in neither direction were not even passed on.
    if (!poles) return nullptr;

    bs_surface_data record;
    record.u.degree = u_degree;
    record.u.knots = std::move(*u_line);
    record.v.degree = v_degree;
    record.v.knots = std::move(*v_line);
    record.poles = std::move(*poles);
    record.rational_u = u_rational != 0;
    record.rational_v = v_rational != 0;
    for (direction const& way : {along_u, along_v}) {
        // Taking a row out and putting it back copies the whole net.
        if (is_clamped(record.*way.line)) continue; // most nets: a large one is not turned about for nothing
        detail::spline_row row = (record.*way.row)();
        if (!detail::clamp_ends(row)) return nullptr;
        (record.*way.set_row)(std::move(row));
    }

    point_tol = detail::tolerance_or(point_tol, QEBresabs);
    // Closing must follow clamping: only with clamped ends do the first and last poles lie on the
    // borders that are to meet.
    close(record, along_u, point_tol, u_form);
    close(record, along_v, point_tol, v_form);
    // The caller's pole flags go into the record before mark_poles runs, and what it leaves there
    // is handed back.
    record.pole_u = u_pole;
    record.pole_v = v_pole;
    detail::mark_poles(record, detail::pole_size()); // a short border is no pole, however coarse the points are
    u_pole = record.pole_u;
    v_pole = record.pole_v;
    return new bs3_surf_def(std::move(record));
}

bs3_surf_def* bs3_surface_proc(QEBinterval const& u, QEBinterval const& v, bs3_point_function point,
                               bs3_vector_function du, bs3_vector_function dv, bs3_vector_function duv, void* data,
                               double tol) {
    // All three derivative functions are required, although the fit may not ask for each of them
    // at each point.
    if (detail::answers_null("bs3_surface_proc") || !point || !du || !dv || !duv) return nullptr;
    if (!u.is_finite() || !v.is_finite() || !(u.length() > 0) || !(v.length() > 0)) return nullptr;
    // Gathers the four callbacks into one. A null pointer means that the derivative is not wanted,
    // and its callback is not called.
    auto function = [&](double at_u, double at_v, QEBposition& p, QEBvector* p_du, QEBvector* p_dv, QEBvector* p_duv) {
        point(at_u, at_v, data, p);
        if (p_du) du(at_u, at_v, data, *p_du);
        if (p_dv) dv(at_u, at_v, data, *p_dv);
        if (p_duv) duv(at_u, at_v, data, *p_duv);
    };
    double const wanted = detail::tolerance_or(tol, QEBresabs);
    double achieved;
    auto fitted = detail::fit_net(function, {u, v, {}, {}, wanted}, achieved);
    // A fit is made in any case, but one that misses the tolerance is thrown away and not returned
    // as a poor surface.
    return achieved <= wanted ? new bs3_surf_def(std::move(fitted)) : nullptr; // it gives up on what never comes near
}

bs3_surf_def* bs3_surface_interp_knots(int nu, int nv, QEBposition const* grid, double const* u, double const* v,
                                       QEBvector const* dv_ends, QEBvector const* du_ends, QEBvector const* twists) {
    if (detail::answers_null("bs3_surface_interp_knots") || !grid || !u || !v || nu < 2 || nv < 2) return nullptr;
    std::vector<double> at_u(u, u + nu), at_v(v, v + nv);
    for (auto const* line : {&at_u, &at_v}) {
        // True for a pair that does not rise by more than QEBresmch. The condition is negated as a
        // whole so that NaN and infinite steps count as failures too.
        auto falls = [](double a, double b) { return !(b - a > QEBresmch && std::isfinite(b - a)); };
        if (std::adjacent_find(line->begin(), line->end(), falls) != line->end()) return nullptr;
    }
    // Vectors that are all zero stand for no conditions, not for derivatives of length zero.
    auto take = [](QEBvector const* both, int count, std::vector<QEBvector>& low, std::vector<QEBvector>& high) {
        if (!both || std::all_of(both, both + 2 * count, [](QEBvector const& d) { return d.len_sq() == 0; })) return;
        // The first `count` vectors belong to the low border, the rest to the high one. With nv =
        // 3, du_ends 0 to 2 lie along low u and 3 to 5 along high u.
        low.assign(both, both + count);
        high.assign(both + count, both + 2 * count);
    };
    detail::net_borders borders;
    // Derivatives across a u border are given once for each v, hence nv of them, and those across
    // a v border once for each u.
    take(du_ends, nv, borders.du_low, borders.du_high);
    take(dv_ends, nu, borders.dv_low, borders.dv_high);
    if (twists) std::copy_n(twists, 4, borders.twists);
    return new bs3_surf_def(detail::interpolate_net(at_u, at_v, {grid, grid + nu * nv}, &borders));
}

bs3_surf_def* bs3_surface_copy(bs3_surf_def const* surface) {
    if (detail::answers_null("bs3_surface_copy") || !record_of(surface)) return nullptr;
    return new bs3_surf_def(*record_of(surface));
}

// The caller's pointer is null before the record goes, so a second call deletes null, which does
// nothing.
void bs3_surface_delete(bs3_surf_def*& surface) { delete std::exchange(surface, nullptr); }

QEBpar_box bs3_surface_range(bs3_surf_def const* surface) {
    return record_of(surface) ? QEBpar_box(range_in(surface, along_u), range_in(surface, along_v)) : QEBpar_box();
}

QEBinterval bs3_surface_range_u(bs3_surf_def const* surface) { return range_in(surface, along_u); }
QEBinterval bs3_surface_range_v(bs3_surf_def const* surface) { return range_in(surface, along_v); }

int bs3_surface_degree_u(bs3_surf_def const* surface) { return record_of(surface) ? record_of(surface)->u.degree : 0; }
int bs3_surface_degree_v(bs3_surf_def const* surface) { return record_of(surface) ? record_of(surface)->v.degree : 0; }
int bs3_surface_rational_u(bs3_surf_def const* surface) { return record_of(surface) && record_of(surface)->rational_u; }
int bs3_surface_rational_v(bs3_surf_def const* surface) { return record_of(surface) && record_of(surface)->rational_v; }
// Anything but open counts as closed, so a periodic direction answers 1 here and to the periodic
// query.
int bs3_surface_closed_u(bs3_surf_def const* surface) { return form_in(surface, along_u) != bs_open; }
int bs3_surface_closed_v(bs3_surf_def const* surface) { return form_in(surface, along_v) != bs_open; }
int bs3_surface_periodic_u(bs3_surf_def const* surface) { return form_in(surface, along_u) == bs_periodic; }
int bs3_surface_periodic_v(bs3_surf_def const* surface) { return form_in(surface, along_v) == bs_periodic; }
int bs3_surface_poles_u(bs3_surf_def const* surface) { return record_of(surface) ? record_of(surface)->pole_u : 0; }
int bs3_surface_poles_v(bs3_surf_def const* surface) { return record_of(surface) ? record_of(surface)->pole_v : 0; }

void bs3_surface_to_array(bs3_surf_def const* surface, int& dimension, int& u_rational, int& v_rational, int& u_form,
                          int& v_form, int& u_pole, int& v_pole, int& nu, int& nv, QEBposition*& points,
                          double*& weights, int& u_degree, int& u_knot_count, double*& u_knots, int& v_degree,
                          int& v_knot_count, double*& v_knots, int) {
    // Written even when there is no surface; the counts are then 0 and the arrays null.
    dimension = 3;
    u_rational = bs3_surface_rational_u(surface);
    v_rational = bs3_surface_rational_v(surface);
    u_form = form_in(surface, along_u);
    v_form = form_in(surface, along_v);
    u_pole = bs3_surface_poles_u(surface);
    v_pole = bs3_surface_poles_v(surface);
    u_degree = bs3_surface_degree_u(surface);
    v_degree = bs3_surface_degree_v(surface);
    bs3_surface_control_points(surface, nu, nv, points);
    bs3_surface_weights(surface, nu, nv, weights);
    knots_in(surface, along_u, u_knot_count, u_knots);
    knots_in(surface, along_v, v_knot_count, v_knots);
}

void bs3_surface_control_points(bs3_surf_def const* surface, int& nu, int& nv, QEBposition*& points, int) {
    bs_surface_data const* record = record_of(surface);
    nu = bs3_surface_ncu(surface);
    nv = bs3_surface_ncv(surface);
    points = record ? detail::new_points(record->poles) : nullptr;
}

void bs3_surface_weights(bs3_surf_def const* surface, int& nu, int& nv, double*& weights, int) {
    bs_surface_data const* record = record_of(surface);
    nu = bs3_surface_ncu(surface);
    nv = bs3_surface_ncv(surface);
    // Null also for a surface that is rational in neither direction, so callers must test the
    // pointer and not just the counts.
    weights = record && (record->rational_u || record->rational_v) ? detail::new_weights(record->poles) : nullptr;
}

void bs3_surface_knots_u(bs3_surf_def const* surface, int& count, double*& knots, int) {
    knots_in(surface, along_u, count, knots);
}

void bs3_surface_knots_v(bs3_surf_def const* surface, int& count, double*& knots, int) {
    knots_in(surface, along_v, count, knots);
}

int bs3_surface_ncu(bs3_surf_def const* surface, int) { return record_of(surface) ? record_of(surface)->nu() : 0; }
int bs3_surface_ncv(bs3_surf_def const* surface, int) { return record_of(surface) ? record_of(surface)->nv() : 0; }

int bs3_surface_nku(bs3_surf_def const* surface, int) {
    return record_of(surface) ? static_cast<int>(record_of(surface)->u.knots.size()) : 0;
}

int bs3_surface_nkv(bs3_surf_def const* surface, int) {
    return record_of(surface) ? static_cast<int>(record_of(surface)->v.knots.size()) : 0;
}

double bs3_surface_ij_knu(bs3_surf_def const* surface, int i, int, int) { return range_knot(surface, along_u, i); }
double bs3_surface_ij_knv(bs3_surf_def const* surface, int, int j, int) { return range_knot(surface, along_v, j); }

void bs3_surface_ij_ctrlpt(bs3_surf_def const* surface, int i, int j, QEBposition& point, double& weight,
                           int& u_rational, int& v_rational, int) {
    bs_surface_data const* record = record_of(surface);
    u_rational = bs3_surface_rational_u(surface);
    v_rational = bs3_surface_rational_v(surface);
    // An index outside the net leaves point and weight as the caller had them, though the two
    // rational flags are already set.
    if (!record || i < 0 || j < 0 || i >= record->nu() || j >= record->nv()) return;
    point = record->point(i, j);
    weight = record->weight(i, j);
}

double bs3_surface_knottol() { return QEBresnor; }

void bs3_surface_debug(bs3_surf_def const* surface, char const* leader, FILE* file) {
    bs_surface_data const* record = record_of(surface);
    // A null string must not reach %s, and the print functions are given the same leader.
    if (!leader) leader = "";
    if (!record) {
        tolm_fprintf(file, "%sB-spline surface: none\n", leader);
        return;
    }
    detail::print_line(record->u, record->form_u, leader, "B-spline surface, u", file);
    detail::print_line(record->v, record->form_v, leader, "B-spline surface, v", file);
    detail::print_poles(record->poles, leader, file);
}

void bs3_surface_eval(QEBpar_pos const& at, bs3_surf_def const* surface, QEBposition& position, QEBvector* first,
                      QEBvector* second, int quadrant) {
    // Without a surface none of the outputs is written.
    if (record_of(surface)) detail::evaluate(*record_of(surface), at, position, first, second, quadrant);
}

bs3_curve_def* bs3_curve_u_param_line(bs3_surf_def const* surface, double v) {
    if (detail::answers_null("bs3_curve_u_param_line") || !record_of(surface)) return nullptr;
    return new bs3_curve_def(line_at(*record_of(surface), along_u, v));
}

bs3_curve_def* bs3_curve_v_param_line(bs3_surf_def const* surface, double u) {
    if (detail::answers_null("bs3_curve_v_param_line") || !record_of(surface)) return nullptr;
    return new bs3_curve_def(line_at(*record_of(surface), along_v, u));
}

void bs3_surface_set_open_u(bs3_surf_def* surface) { set_form(surface, along_u, bs_open); }
void bs3_surface_set_open_v(bs3_surf_def* surface) { set_form(surface, along_v, bs_open); }
void bs3_surface_set_closed_u(bs3_surf_def* surface) { set_form(surface, along_u, bs_closed); }
void bs3_surface_set_closed_v(bs3_surf_def* surface) { set_form(surface, along_v, bs_closed); }
void bs3_surface_set_periodic_u(bs3_surf_def* surface) { set_form(surface, along_u, bs_periodic); }
void bs3_surface_set_periodic_v(bs3_surf_def* surface) { set_form(surface, along_v, bs_periodic); }

// With the gap at QEBresabs the second test in close is no wider than the first, so the form is
// found without moving a pole.
void bs3_surface_determine_form_u(bs3_surf_def* surface) { bs3_surface_close_u(surface, QEBresabs); }
void bs3_surface_determine_form_v(bs3_surf_def* surface) { bs3_surface_close_v(surface, QEBresabs); }

int bs3_surface_close_u(bs3_surf_def* surface, double gap, int form) { return close(surface, along_u, gap, form); }
int bs3_surface_close_v(bs3_surf_def* surface, double gap, int form) { return close(surface, along_v, gap, form); }

// Tries the guess first, then the kept samples, and last the spans near enough to hold something
// closer. Each stage runs only if the one before did not settle the matter.
QEBpar_pos bs3_surface_invert(QEBposition const& point, bs3_surf_def const* surface,
                              optional_ref<QEBpar_pos const> guess) {
    bs_surface_data* record = record_of(surface);
    if (!record) return {};
    auto const eval = [&](QEBpar_pos const& at, QEBposition& p, QEBvector* first, QEBvector* second, int quadrant) {
        detail::evaluate(*record, at, p, first, second, quadrant);
    };
    // 0 stands for a direction without a period.
    auto const period = [](detail::knot_line const& line, int form) {
        return form == bs_periodic ? line.high() - line.low() : 0.0;
    };
    detail::searched_surface const searched{eval,
                                            bs3_surface_range(surface),
                                            {period(record->u, record->form_u), period(record->v, record->form_v)},
                                            possible_creases(record->u, record->form_u),
                                            possible_creases(record->v, record->form_v)};
    // A foot found beside the guess is returned at once, without a check that another part of the
    // surface is nearer.
    if (guess) // most searches follow a curve, and need no look at all the starts
        if (auto const foot = detail::foot_beside(searched, point, *guess)) return *foot;
    detail::search_limit::count();
    QEBpar_pos nearest = detail::nearest_on_surface(searched, samples_of(*record), point);
    auto const distance_at = [&](QEBpar_pos const& uv) {
        QEBposition there;
        detail::evaluate(*record, uv, there);
        return there.distance_to_point(point);
    };
    double distance = distance_at(nearest);
    bool const is_folded = !searched.creases_u.empty() || !searched.creases_v.empty();
    // Up to 16 runs, that is 15 spans and 61 lines, start_lines leaves nothing out, so each span
    // has its four starts.
    bool const has_few_spans = 4 * std::max(record->u.runs.size(), record->v.runs.size()) <= most_start_lines;
    // The wider search is skipped when the point lies on the surface, or when the starts are
    // complete and there is no possible crease.
    if (distance <= QEBresabs || (has_few_spans && !is_folded)) return nearest;
    // Between so few starts folds may lie that none of them leads to, and at a sharp one all near starts may lie on the
    // side that is farther off.
    detail::search_spans_near(*record, point, distance, [&](QEBpar_pos const& start) {
        std::optional<QEBpar_pos> const foot = detail::foot_beside(searched, point, start);
        // A new foot must be nearer by more than one part in 10^9; otherwise rounding could make
        // the answer jump between equally near places. From 2, it must come below 1.999999998.
        if (!foot || !(distance_at(*foot) < (1.0 - 1e-9) * distance)) return;
        nearest = *foot;
        distance = distance_at(*foot);
    });
    return nearest;
}

bs3_surf_def* bs3_surface_subset(bs3_surf_def const* surface, QEBpar_box const& range) {
    if (detail::answers_null("bs3_surface_subset") || !record_of(surface)) return nullptr;
    // Both cuts work on a copy, so a failure in v after u was cut costs the caller nothing.
    bs_surface_data piece = *record_of(surface);
    if (!cut_to(piece, along_u, range.u_range()) || !cut_to(piece, along_v, range.v_range())) return nullptr;
    return new bs3_surf_def(std::move(piece));
}

void bs3_surface_reparam_u(double low, double high, bs3_surf_def* surface) {
    reparameterise(surface, along_u, low, high);
}

void bs3_surface_reparam_v(double low, double high, bs3_surf_def* surface) {
    reparameterise(surface, along_v, low, high);
}

void bs3_surface_raise_degree(bs3_surf_def* surface, int u_degree, int v_degree) {
    // The two directions are raised one after the other, and each one whose wanted degree is not
    // higher stays as it is.
    if (!record_of(surface)) return;
    raise_degree(*record_of(surface), along_u, u_degree);
    raise_degree(*record_of(surface), along_v, v_degree);
}

void bs3_surface_trans(bs3_surf_def* surface, QEBtransf const& transform) {
    bs_surface_data* record = record_of(surface);
    if (!record) return;
    detail::transform_poles(record->poles, transform);
    // The poles were edited in place and not through set_row, so the record has to be told here.
    record->changed();
}

QEBbox bs3_surface_box(bs3_surf_def const* surface, optional_ref<QEBpar_box const> range) {
    if (!record_of(surface)) return {};
    bs_surface_data piece = *record_of(surface);
    // A range may be a line or a point; a surface needs a little more.
    auto thickened = [](QEBinterval const& t) {
        // Grows with the parameter, or the widening would be lost in rounding at large values. A
        // range of just 1000 becomes 1000 - 1e-6 to 1000 + 1e-6. Unbounded and negative ranges
        // pass through unchanged.
        double little = 1e-9 * std::max(1.0, std::abs(t.low()));
        return t.is_finite() && t.length() >= 0 && t.length() < little
                   ? QEBinterval(t.low() - little, t.high() + little)
                   : t;
    };
    if (range &&
        !(cut_to(piece, along_u, thickened(range->u_range())) && cut_to(piece, along_v, thickened(range->v_range())))) {
        // A range that cannot be cut out gives the empty box, not the box of the whole surface.
        return {};
    }

    // The knots across are taken after the cut. The width stays 0 until splitting along u has
    // shown how many rows there are.
    detail::spline_row across{piece.v, 0, {}};
    std::vector<double> poles = bezier_poles(piece.row_u());
    // Splitting along u multiplies the rows but leaves nv alone. Two spans of degree 3 with nv = 4
    // give 128 doubles, hence 8 rows.
    std::size_t nv = piece.nv(), rows = poles.size() / (4 * nv);
    across.width = static_cast<int>(4 * rows);
    // Turned about so that v runs along the row: in that example 4 poles, each 32 doubles wide.
    // The second split then gives the Bezier poles of each patch.
    across.poles = detail::transposed(poles, rows, nv);
    poles = bezier_poles(std::move(across));
    // Turned inside out, so that the first pole sets all six bounds.
    QEBposition low(HUGE_VAL, HUGE_VAL, HUGE_VAL), high(-HUGE_VAL, -HUGE_VAL, -HUGE_VAL);
    for (std::size_t i = 0; i < poles.size(); i += 4) {
        // The weight must be divided out before comparing. With positive weights a patch lies
        // within the hull of its poles, so the box holds the surface but may be somewhat larger.
        QEBposition p = detail::point_of(&poles[i]);
        for (int c = 0; c < 3; ++c) {
            low[c] = std::min(low[c], p[c]);
            high[c] = std::max(high[c], p[c]);
        }
    }
    return {low, high};
}

std::map<double, int> bs3_surface_discontinuities_u(bs3_surf_def const* surface) { return breaks_in(surface, along_u); }

std::map<double, int> bs3_surface_discontinuities_v(bs3_surf_def const* surface) { return breaks_in(surface, along_v); }
