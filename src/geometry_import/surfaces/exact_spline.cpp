/*
 * Fits a B-spline to a spline surface by letting the kernel sample the old one through callbacks
 * for position and derivatives. The tolerance is settled first, from the size of the face and its
 * tiny edges. The fitted net then gets its pole flags and its form in u and v, and goes into a new
 * spline with the sense of the old one.
 */
#include "geometry_import/surfaces/exact_spline.h"

#include <algorithm>
#include <memory>

#include "foundation/conversions.h"
#include "model/walks.h"
#include "platform/framework/geometry/approximation.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/geometry/law.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

void fail() { sys_error(qebtolm_api_errmod.message_code(0)); }

// What the kernel's fit asks of the old surface, which is the data. It doesn't read the answers.
int pointAt(double u, double v, void* data, QEBposition& point) {
    point = static_cast<spline const*>(data)->eval_position({u, v});
    return 0;
}
// The first two double as indexes into the array of first derivatives, so their order counts.
enum Derivative { byU, byV, byBoth };
template <Derivative which>
int derivativeAt(double u, double v, void* data, QEBvector& derivative) {
    QEBposition point;
    QEBvector first[2], second[3];
    static_cast<spline const*>(data)->eval({u, v}, point, first, which == byBoth ? second : nullptr);
    derivative = which == byBoth ? second[1] : first[which];
    return 0;
}

// Whether an edge is so short that a fit within the usual tolerance could lose it.
bool hasTinyEdge(FACE* face) {
    if (!face) return false;
    for (COEDGE* const side : found<COEDGE>(face)) {
        EDGE const* const edge = side->edge();
        // An edge that closes on itself has no distance between its ends, however long it is, so
        // it doesn't count as tiny.
        if (!edge || !edge->start() || !edge->end() || edge->start() == edge->end()) continue;
        APOINT const *const start = edge->start()->geometry(), *const end = edge->end()->geometry();
        if (start && end && start->coords().distance_to_point(end->coords()) < 0.5 * QEBresfit) return true;
    }
    return false;
}

void markPoles(bs3_surf_def* net) {
    int uCount = 0, vCount = 0, uPole = 0, vPole = 0;
    QEBposition* points = nullptr;
    bs3_surface_control_points(net, uCount, vCount, points);
    // The control points come as an array that is ours to free.
    tolm_array_ptr<QEBposition> const owned(points);
    if (points) set_poles(points, uCount, vCount, QEBresabs, uPole, vPole);
    net->get_sur()->pole_u = uPole;
    net->get_sur()->pole_v = vPole;
    net->get_sur()->changed();
}

} // namespace

double ko_fit_for(surface const& shape, FACE* face) {
    // A face without loops has no border to measure, so the surface's own bound serves.
    QEBbox const extent = face && face->loop() ? get_face_box(face) : shape.bound();
    // A diagonal of 2 asks for 2e-5, as far as the two limits allow.
    return std::clamp(1e-5 * extent.diagonal(), QEBresabs, QEBresfit);
}

void ko_conv_inexact_surf_to_exact_surf(spline const& in, spline& out, FACE* face) {
    // The tenth is taken after the clamping, so the fit may be asked for less than QEBresabs.
    double const tolerance = ko_fit_for(in, face) * (hasTinyEdge(face) ? 0.1 : 1.0);
    api_block(
        [&] {
            std::unique_ptr<bs3_surf_def> net(bs3_surface_proc(
                in.param_range_u(), in.param_range_v(), pointAt, derivativeAt<byU>, derivativeAt<byV>,
                derivativeAt<byBoth>, const_cast<spline*>(&in), tolerance)); // only read through the callbacks
            // Failing here leaves `out` untouched, as it is assigned last.
            if (!net || !net->get_sur()) fail();
            markPoles(net.get());
            bs3_surface_determine_form_u(net.get());
            bs3_surface_determine_form_v(net.get());
            spline made(net.release());
            // The net holds no sense of its own, so a reversed surface has to be turned again.
            if (in.reversed()) made.negate();
            out = made;
        },
        block_kind::logged);
}
