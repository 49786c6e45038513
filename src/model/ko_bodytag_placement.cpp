// A body's own placement goes into its geometry, also when it scales unevenly.

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "model/ko_bodytag.h"
#include "model/walks.h"
#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/frames.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

// Under an uneven placement a circle becomes an ellipse, which edges can have, but no cylinder stays one. So such
// surfaces become B-splines first. Planes are still planes afterwards, and are put where they belong.

namespace {

double largestStretch(QEBtransf const& placement) {
    double most = 0.0;
    for (int i = 0; i < 3; ++i) {
        QEBvector along;
        along[i] = 1.0;
        most = std::max(most, (along * placement).len());
    }
    return most;
}

bool isExactSpline(surface const& shape) {
    return is_spline(&shape) && static_cast<spline const&>(shape).def().type() == exact_spl_sur::id();
}

SURFACE* asSpline(surface const& shape, FACE* face, double tolerance) {
    std::unique_ptr<bs3_surf_def> net(bs3_surface_make_sur(shape, get_face_box(face), tolerance));
    detail::need(net.get());
    spline made(net.release());
    if (shape.left_handed()) made.negate();
    return make_surface(made);
}

SURFACE* placedPlane(plane const& old, QEBtransf const& placement) {
    QEBposition root;
    QEBvector along[2];
    old.eval({0.0, 0.0}, root, along);
    QEBunit_vector const normal = normalise((along[0] * placement) * (along[1] * placement));
    bool const sameSide = dot(normal, old.normal * placement) > 0.0;
    plane placed(root * placement, sameSide ? normal : -normal);
    placed.u_vector = along[0] * placement;
    return make_surface(placed);
}

// The placed ellipse counts its parameters from where its circle did, and formats know only those from an axis.
// Coedges of tolerant edges have parameters of their own: such edges go out as splines.
void countFromAxis(EDGE* edge) {
    curve const* const shape = detail::shape_of(edge);
    if (!is_ellipse(shape) || is_TEDGE(edge)) return;
    ellipse counted = static_cast<ellipse const&>(*shape);
    double const ahead = std::exchange(counted.offset, 0.0);
    auto const moved = [](QEBinterval const& range, double by) {
        return QEBinterval(range.low() + by, range.high() + by);
    };
    double const onEdge = edge->sense() ? -ahead : ahead;
    QEBinterval const range = moved(edge->param_range(), onEdge);
    counted.unlimit();
    edge->set_geometry(make_curve(counted));
    edge->set_param_range(range);
    for (COEDGE* const side : detail::ring(edge)) {
        if (!side->geometry()) continue;
        pcurve trace = side->geometry()->equation();
        QEBinterval const now = moved(trace.param_range(), side->sense() ? -onEdge : onEdge);
        trace.reparam(now.low(), now.high());
        side->set_geometry(new PCURVE(trace));
    }
}

void placeUnevenly(BODY* body) {
    QEBtransf const placement = body->transform()->value();
    double const tolerance = 0.5 * QEBresabs / std::max(1.0, largestStretch(placement));
    std::vector<std::pair<FACE*, SURFACE*>> flat;
    for (FACE* const face : found<FACE>(body)) {
        SURFACE* const ground = face->geometry();
        if (!ground || !ground->equation()) continue;
        if (is_plane(ground->equation())) {
            flat.emplace_back(face, placedPlane(static_cast<plane const&>(*ground->equation()), placement));
            sg_rm_pcurves_from_entity(face);
        } else if (!isExactSpline(*ground->equation())) {
            face->set_geometry(asSpline(*ground->equation(), face, tolerance));
            sg_rm_pcurves_from_entity(face);
            sg_add_pcurves_to_entity(face);
        }
    }
    for (auto const& [face, placed] : flat) face->set_geometry(nullptr); // the kernel can't move them so
    check_outcome(api_change_body_trans(body, nullptr));
    for (auto const& [face, placed] : flat) face->set_geometry(placed);
    for (EDGE* const edge : found<EDGE>(body)) countFromAxis(edge);
}

} // namespace

void Ko_BodyTag::applyTrans() {
    BODY* const body = getDef();
    if (!body->transform()) return;
    if (detail::without_rounding(body->transform()->value()).is_similarity())
        api_change_body_trans(body, nullptr);
    else
        api_block([&] { all_or_nothing([&] { placeUnevenly(body); }); });
}
