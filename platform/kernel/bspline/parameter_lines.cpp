#include "platform/kernel/bspline/parameter_lines.h"

#include <memory>

#include "platform/kernel/bspline/sampling.h"
#include "platform/kernel/runtime/entry_check.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// Takes the line over; boundless ones keep what the box needs of them.
surf_surf_int* record_of(curve* line, QEBinterval const& in_box) {
    std::unique_ptr<curve> owned(line);
    if (!line) return nullptr;
    if (!line->param_range().is_finite()) {
        if (!in_box.is_finite() || in_box.is_empty()) return nullptr;
        line->limit(in_box);
    }
    auto* const record = new surf_surf_int;
    record->cur = owned.release();
    return record;
}

} // namespace

void sg_surface_u_param_line(surface const& s, double v, QEBbox const& box, surf_surf_int*& line, surface*& auxiliary) {
    TOLMExceptionCheck("sg_surface_u_param_line");
    auxiliary = nullptr;
    line = record_of(s.u_param_line(v), s.param_range_u(box));
}

void sg_surface_v_param_line(surface const& s, double u, QEBbox const& box, surf_surf_int*& line, surface*& auxiliary) {
    TOLMExceptionCheck("sg_surface_v_param_line");
    auxiliary = nullptr;
    line = record_of(s.v_param_line(u), s.param_range_v(box));
}

// A pole is an end of the range whose whole parameter line is one point. Both ends may share one.
void sg_surface_get_poles(surface const& s, int& count, QEBposition* poles) {
    TOLMExceptionCheck("sg_surface_get_poles");
    count = 0;
    auto const add = [&](QEBpar_pos const& uv) {
        QEBposition const at = s.eval_position(uv);
        if (count == 0 || (count == 1 && at.distance_to_point(poles[0]) > QEBresabs)) poles[count++] = at;
    };
    QEBinterval const in_u = s.param_range_u(), in_v = s.param_range_v();
    for (double const u : detail::finite_ends(in_u))
        if (s.singular_at_u(u)) add({u, detail::inner_value(in_v)});
    for (double const v : detail::finite_ends(in_v))
        if (s.singular_at_v(v)) add({detail::inner_value(in_u), v});
}
