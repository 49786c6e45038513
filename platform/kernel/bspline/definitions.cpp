#include "platform/kernel/bspline/definitions.h"

#include <algorithm>
#include <utility>

std::vector<double> detail::transposed(std::vector<double> const& poles, std::size_t rows, std::size_t columns) {
    std::vector<double> result(poles.size());
    for (std::size_t i = 0; i < rows; ++i) {
        for (std::size_t j = 0; j < columns; ++j) {
            std::copy_n(&poles[4 * (i * columns + j)], 4, &result[4 * (j * rows + i)]);
        }
    }
    return result;
}

QEBposition bs_curve_data::point(int i) const { return detail::point_of(&poles[std::size_t(i) * width]); }
double bs_curve_data::weight(int i) const { return poles[std::size_t(i) * width + 3]; }

void bs_curve_data::changed() {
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
    poles = detail::transposed(row.poles, row.count(), nu());
    v = std::move(row);
    changed();
}

void bs_surface_data::changed() {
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
