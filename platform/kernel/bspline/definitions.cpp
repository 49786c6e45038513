/*
 * Keeps B-spline records consistent after edits. A handle's constructor, set_row_u and set_row_v
 * all end in changed(), which merges knots too near an end, calls regroup() and drops the cached
 * search starts. A surface is edited as one wide row along u or v, so the same row code serves
 * both directions; along v this costs a transposed copy of the poles each way.
 */
#include "platform/kernel/bspline/definitions.h"

#include <algorithm>
#include <utility>

std::vector<double> detail::transposed(std::vector<double> const& poles, std::size_t rows, std::size_t columns) {
    std::vector<double> result(poles.size());
    for (std::size_t i = 0; i < rows; ++i) {
        for (std::size_t j = 0; j < columns; ++j) {
            // With 2 rows and 3 columns, pole (0, 2) moves from offset 8 to 4 * (2 * 2 + 0) = 16.
            std::copy_n(&poles[4 * (i * columns + j)], 4, &result[4 * (j * rows + i)]);
        }
    }
    return result;
}

namespace {

// Others tell knots apart from 1e-9 on. One nearer than that to an end would count among its copies, and leave poles
// over. On a very short range that would be much of the shape.
double room_of_end(detail::knot_line const& line) { return std::min(1e-9, 1e-5 * (line.high() - line.low())); }

bool crowds_end(detail::knot_line const& line) {
    if (line.count() <= line.degree + 1) return false; // no knots but the ends
    double const room = room_of_end(line);
    // Each end holds degree + 1 equal knots, so these two are the first and the last inner knot.
    return line.knots[line.degree + 1] - line.low() <= room || line.high() - line.knots[line.count() - 1] <= room;
}

// Such knots become the end, and the spare poles go.
detail::spline_row with_free_ends(detail::spline_row row) {
    double const low = row.low(), high = row.high(), room = room_of_end(row);
    for (double& knot : row.knots) knot = knot - low <= room ? low : high - knot <= room ? high : knot;
    detail::cut(row, low, high);
    return row;
}

} // namespace

QEBposition bs_curve_data::point(int i) const { return detail::point_of(&poles[std::size_t(i) * width]); }
double bs_curve_data::weight(int i) const { return poles[std::size_t(i) * width + 3]; }

void bs_curve_data::changed() {
    // Only the row part is replaced; form and rational keep their values.
    if (crowds_end(*this)) static_cast<detail::spline_row&>(*this) = with_free_ends(std::move(*this));
    regroup();
    starts.clear();
}

int bs_surface_data::nu() const { return u.count(); }
int bs_surface_data::nv() const { return v.count(); }
QEBposition bs_surface_data::point(int i, int j) const {
    return detail::point_of(&poles[4 * (std::size_t(i) * nv() + j)]);
}
double bs_surface_data::weight(int i, int j) const { return poles[4 * (std::size_t(i) * nv() + j) + 3]; }

detail::spline_row bs_surface_data::row_u() const { return {u, 4 * nv(), poles}; }
detail::spline_row bs_surface_data::row_v() const { return {v, 4 * nu(), detail::transposed(poles, nu(), nv())}; }

void bs_surface_data::set_row_u(detail::spline_row row) {
    poles = std::move(row.poles);
    u = std::move(row);
    changed();
}

void bs_surface_data::set_row_v(detail::spline_row row) {
    // The row counts v first, so its poles are turned back to (i, j) order. nu() still holds here,
    // as u is not touched.
    poles = detail::transposed(row.poles, row.count(), nu());
    v = std::move(row);
    changed();
}

void bs_surface_data::changed() {
    // set_row_u leads back into changed(), and that second pass goes on to v, so nothing may
    // follow here.
    if (crowds_end(u)) return set_row_u(with_free_ends(row_u()));
    if (crowds_end(v)) return set_row_v(with_free_ends(row_v()));
    u.regroup();
    v.regroup();
    starts.clear();
}

bs_curve::bs_curve(bs_curve_data data) : data_(std::make_unique<bs_curve_data>(std::move(data))) { data_->changed(); }
bs_curve_data* bs_curve::get_cur() const { return data_.get(); }

bs3_surf_def::bs3_surf_def(bs_surface_data data) : data_(std::make_unique<bs_surface_data>(std::move(data))) {
    data_->changed();
}
bs_surface_data* bs3_surf_def::get_sur() const { return data_.get(); }
