#include "for_siblings/spline_face.h"

#include <array>
#include <memory>

#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// The four sides of the parameter box, in the order in which a walk round it meets them: along v = low, u = high,
// v = high and u = low. Parameter lines run upwards, so the last two sides run against theirs.
class Sides {
public:
    explicit Sides(spline const& shape) : shape_(shape), box_(shape.param_range()) {}

    bool closed(int side) const { return alongU(side) ? shape_.closed_u() : shape_.closed_v(); }
    bool singular(int side) const {
        return alongU(side) ? shape_.singular_at_v(place(side)) : shape_.singular_at_u(place(side));
    }
    CURVE* curveOf(int side) const {
        if (singular(side)) return nullptr;
        std::unique_ptr<curve> const line(alongU(side) ? shape_.u_param_line(place(side))
                                                       : shape_.v_param_line(place(side)));
        return line ? make_curve(*line) : nullptr;
    }
    QEBposition start(int side) const {
        double const u = side == 1 || side == 2 ? box_.high().u : box_.low().u;
        double const v = side >= 2 ? box_.high().v : box_.low().v;
        return shape_.eval_position({u, v});
    }

private:
    static bool alongU(int side) { return side % 2 == 0; }
    double place(int side) const { // the parameter that stays the same along the side
        QEBpar_pos const corner = side == 1 || side == 2 ? box_.high() : box_.low();
        return alongU(side) ? corner.v : corner.u;
    }

    spline const& shape_;
    QEBpar_box box_;
};

using Corners = std::array<VERTEX*, 4>;

// The vertex at which a side ends. Corners that meet in space share one.
VERTEX* nextCorner(Corners const& corners, int side, QEBposition const& position) {
    for (int i = 0; i <= side; ++i)
        if (corners[i]->geometry()->coords().distance_to_point(position) < QEBresabs) return corners[i];
    return new VERTEX(new APOINT(position)); // the model's
}

void joinToRing(std::array<COEDGE*, 4> const& coedges, bool reversed) {
    for (int side = 0; side < 4; ++side) {
        COEDGE* const after = coedges[(side + 1) % 4];
        COEDGE* const before = coedges[(side + 3) % 4];
        coedges[side]->set_next(reversed ? before : after);
        coedges[side]->set_previous(reversed ? after : before);
    }
}

} // namespace

void set_maximal_loop_on_spline_face(FACE* face) {
    if (!face || !SUR_is_spline(face->geometry())) return;
    auto const& shape = static_cast<spline const&>(*face->geometry()->equation());
    Sides const sides(shape);
    // Where the normal runs against du x dv, the sides are walked the other way round: the face still lies to their
    // left.
    bool const reversed = (face->sense() != 0) != shape.reversed();

    Corners corners{new VERTEX(new APOINT(sides.start(0)))};
    std::array<COEDGE*, 4> coedges{};
    for (int side = 0; side < 4; ++side) {
        if (side >= 2 && sides.closed(side - 1)) { // it lies on the opposite side: a seam
            COEDGE* const other = coedges[side - 2];
            coedges[side] = new COEDGE(other->edge(), !other->sense());
            coedges[side]->set_partner(other);
            other->set_partner(coedges[side]);
            continue;
        }
        bool const collapses = sides.closed(side) || sides.singular(side);
        VERTEX* const start = side == 3 && collapses ? corners[0] : corners[side];
        VERTEX* end = corners[0];
        if (side < 3) end = corners[side + 1] = collapses ? start : nextCorner(corners, side, sides.start(side + 1));
        coedges[side] = new COEDGE(new EDGE(start, end, sides.curveOf(side), side >= 2), reversed);
    }

    joinToRing(coedges, reversed);
    auto* const loop = new LOOP(coedges[0]);
    face->set_loop(loop);
    loop->set_face(face);
    for (COEDGE* const coedge : coedges) sg_add_pcurve_to_coedge(coedge, 0, 0, 0, 1);
}

BODY* ko_makeSplineBody(SURFACE* shape) {
    auto* const face = new FACE(nullptr, nullptr, shape, 0);
    set_maximal_loop_on_spline_face(face);
    auto* const shell = new SHELL(face);
    auto* const lump = new LUMP(shell);
    auto* const body = new BODY(lump);
    face->set_shell(shell);
    shell->set_lump(lump);
    lump->set_body(body);
    return body;
}

BODY* ko_makeSplineBody(surface const* shape) {
    return is_spline(shape) ? ko_makeSplineBody(make_surface(*shape)) : nullptr;
}
