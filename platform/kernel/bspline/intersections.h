#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/geometry/box.h"
#include "platform/kernel/bspline/definitions.h"
#include "platform/kernel/geometry/curve.h"
#include "platform/kernel/geometry/surface.h"

#pragma GCC visibility push(default)

// Where curves and surfaces meet. Results are chains of records that belong to the caller: deleting one leaves the rest
// alone. Hits nearer to each other than QEBresabs are one.

struct curve_curve_int : kernel_object {  // two curves, or one with itself, at one point
    curve_curve_int* next = nullptr;
    double param1 = 0, param2 = 0;
    QEBposition point;
    int kind = 1;                         // 1 crossing, 0 touch (tangents parallel)
};
struct curve_surf_int : kernel_object {
    curve_surf_int* next = nullptr;
    double param = 0;
    QEBpar_pos uv;
    QEBposition point;
    int kind = 1;
};
struct surf_surf_int : kernel_object {    // one branch
    surf_surf_int* next = nullptr;
    curve* cur = nullptr;
};

namespace detail {
template<class Record>
Record* chain(std::vector<std::unique_ptr<Record>>& records)         // in their order, for a caller
{
    Record* head = nullptr;
    for (auto record = records.rbegin(); record != records.rend(); ++record) {
        (*record)->next = head;
        head = record->release();
    }
    return head;
}
}

// Where a curve comes back to a point of its own, param1 < param2; neighbouring places and a closing point do not count.
curve_curve_int* bs3_curve_self_int(bs3_curve_def*);
// In the order of param1. A stretch on which the curves run together gives no record.
curve_curve_int* d3_cu_cu_int(curve const&, QEBinterval const&, curve const&, QEBinterval const&, double tol);
// In the order of param, inside the box. A stretch that runs within the surface gives its two ends, as touches.
curve_surf_int*  d3_cu_sf_int(curve const&, QEBinterval const&, surface const&, QEBbox const&, double tol);
// One record a branch: lines, circles and ellipses whole, anything else as far as the box reaches. Surfaces that are one
// and the same have none, nor have those that only touch, but for a plane along a ruling of a cylinder.
// A branch that enters the limits of both surfaces is followed beyond them. Completeness 0: of branches that have to be
// searched for only the one at the help point, which takes a small part of the time.
surf_surf_int*   d3_sf_sf_int(surface const&, surface const&, QEBbox const&, double fit, QEBposition const* help = nullptr,
                              int completeness = 6, int = 0, double = 0.0, double = 0.0, int = 0);
void delete_surf_surf_ints(surf_surf_int*);                          // the whole chain and its curves
void sg_delete_ss_list(surf_surf_int*);                              // the same under its other name

// What a caller knows of the curve that is to join two points: points on the way, the direction there, and with a chart
// the parameters that the curve must have at its ends.
struct ssi_chart_point {                  // eleven doubles
    double position[3], uv1[2], uv2[2], tangent[3], parameter;
};
struct ssi_chart_terminator { char kind = 0; ssi_chart_point terminal{}, adjacent{}; };
struct ssi_chart_seed {
    std::int32_t interiorCount = 0;
    ssi_chart_point* interiorPoints = nullptr;
    ssi_chart_terminator startTerminator, endTerminator;
};
struct curve_surf_surf_int_options {
    int has_guide_point = 0;
    QEBposition guide_point;
    int has_box = 0;
    QEBbox box;
    int has_guide_direction = 0;
    QEBvector guide_direction;
    double fit_tolerance = 0;
    ssi_chart_seed const* chart_seed = nullptr;
};
// The curves that run from `start` to `end` on both surfaces. Two when the guide points do not tell which way round a
// closed branch is meant. The array goes back with tolm_discard; the curves are the caller's.
outcome api_curve_surf_surf_int(surface const*, surface const*, QEBposition const& start, QEBposition const& end,
                                int& count, curve**& curves, double& unused, curve_surf_surf_int_options*, TolmOptions const* = nullptr);

// Following a branch from point to point.
namespace detail {
struct trace_point { QEBposition p; QEBpar_pos uv1, uv2; QEBvector tangent; };       // tangent: N1 x N2
bool meeting_near(surface const&, surface const&, QEBposition const&, trace_point&);  // false: none, or the surfaces touch
bool passes(trace_point const&, trace_point const&, QEBposition const&);              // the branch between two points
// Moves the point onto both surfaces within a plane; false, and nothing changed, where there is no such point.
bool onto_both(surface const&, surface const&, QEBposition const& origin, QEBvector const& normal, trace_point&);
// To `stop`, back to the start, or to a border of a surface or of the box. Sense 1 follows the tangents, -1 goes against.
std::vector<trace_point> trace(surface const&, surface const&, trace_point start, int sense, QEBbox const&, QEBposition const* stop);
std::vector<trace_point> trace_both_ways(surface const&, surface const&, trace_point const& start, QEBbox const&);
double length_of(std::vector<trace_point> const&);                                    // of the polyline
// An intcurve over [low, high] that knows both surfaces and its way on them.
curve* curve_through(surface const&, surface const&, std::vector<trace_point> const&, double low, double high);
}

#pragma GCC visibility pop
