/*
 * Turns a surface's lines of constant parameter into intersection records, and gathers the points
 * into which its singular lines shrink. Both line functions ask the surface for the line and for
 * its range within the box, then let record_of cut and wrap the result. sg_surface_get_poles goes
 * through detail::singular_lines, which probes the surface through two callbacks.
 */
#include "platform/kernel/bspline/parameter_lines.h"

#include <memory>

#include "platform/kernel/runtime/entry_check.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// Takes the line over; boundless ones keep what the box needs of them.
surf_surf_int* record_of(curve* line, QEBinterval const& in_box) {
    std::unique_ptr<curve> owned(line);
    if (!line) return nullptr;
    if (!line->param_range().is_finite()) {
        // Without a finite, non-empty range there is nothing to cut to: no record is made, and
        // `owned` deletes the line.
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

std::vector<detail::singular_line> detail::singular_lines(surface const& s) {
    if (is_plane(&s) || is_cylinder(&s)) return {};
    return singular_lines(
        s.param_range(), [&s](QEBpar_pos const& uv) { return s.eval_position(uv); },
        [&s](bool of_u, double value) { return of_u ? s.singular_at_u(value) : s.singular_at_v(value); });
}

// Both ends of a surface may share one.
void sg_surface_get_poles(surface const& s, int& count, QEBposition* poles) {
    TOLMExceptionCheck("sg_surface_get_poles");
    count = 0;
    // At most two points are written, so `poles` needs room for two. A second line counts only if
    // it doesn't hold the first point.
    for (detail::singular_line const& line : detail::singular_lines(s))
        if (count == 0 || (count == 1 && !line.holds(poles[0]))) poles[count++] = line.point;
}
