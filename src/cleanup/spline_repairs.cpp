/*
 * Gets the spline behind an edge or a face, and brings an edge's pcurves and tolerance up to date
 * after its curve has changed.
 */
#include "cleanup/spline_repairs.h"

#include "cleanup/tolerances/edge_repairs.h"
#include "model/ko_edgetag.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

intcurve const* ko_spline_of(EDGE const* edge) {
    curve const* const shape = edge ? detail::curve_of(edge) : nullptr;
    return is_intcurve(shape) && !shape->undefined() ? static_cast<intcurve const*>(shape) : nullptr;
}

spline const* ko_spline_of(FACE const* face) {
    surface const* const shape = face ? detail::surface_of(face) : nullptr;
    auto const* const found = is_spline(shape) ? static_cast<spline const*>(shape) : nullptr;
    return found && !found->undefined() ? found : nullptr;
}

void ko_follow_curve(EDGE* edge) {
    // Each side has its own trap, so one that fails doesn't keep the others from their new
    // pcurves.
    for (COEDGE* const side : detail::ring(edge)) error_trap([&] { ko_renew_pcurve(side); });
    // This comes last because the tag may put a tolerant edge in this one's place, and `edge`
    // mustn't be used after that.
    if (is_TEDGE(edge))
        api_block([&] { update_edge_tolerance(edge); });
    else
        Ko_EdgeTag::of(edge)->setTolerance(nullptr, true);
}
