#include "body_import/collapsed_faces.h"

#include <algorithm>
#include <cmath>

#include "platform/kernel/entities/solid.h"
#include "platform/kernel/geometry/curve.h"
#include "platform/kernel/geometry/pcurve.h"
#include "platform/kernel/geometry/surface.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

constexpr double shares[] = {0.25, 0.5, 0.75, 1.0}; // of a coedge's way, after its start

// Where a face has collapsed, its outline comes back the way it went, and all that is summed up along it is 0. So a sum
// of some size tells at little cost that it hasn't.

bool enclosesParameters(FACE const* face) {
    double area = 0.0;
    QEBpar_box extent;
    for (LOOP const* const loop : detail::chain(face->loop())) {
        QEBpar_pos first, last;
        bool isFirst = true;
        for (COEDGE const* const coedge : detail::ring(loop)) {
            if (!coedge->geometry() || !coedge->edge()) return false;
            pcurve const trace = coedge->geometry()->equation();
            QEBinterval const range = coedge->param_range();
            if (!range.is_finite()) return false;
            auto const goTo = [&](QEBpar_pos const& uv) {
                if (isFirst) first = last = uv;
                isFirst = false;
                area += 0.5 * ((last.u - first.u) * (uv.v - first.v) - (last.v - first.v) * (uv.u - first.u));
                extent |= QEBpar_box(uv);
                last = uv;
            };
            goTo(trace.eval_position(range.low()));
            for (double const share : shares) goTo(trace.eval_position(range.interpolate(share)));
        }
        QEBpar_vec const gap = last - first;
        if (std::abs(gap.du) > 1e-3 * extent.u_range().length() || std::abs(gap.dv) > 1e-3 * extent.v_range().length())
            return false; // it turns round the surface
    }
    return std::abs(area) > 1e-6 * extent.u_range().length() * extent.v_range().length();
}

// The area that the outline spans as seen from outside, and, as the wall of a pipe has none, its moments.
bool enclosesSpace(FACE const* face) {
    QEBvector area, moments[3];
    double length = 0.0;
    QEBposition root;
    bool isFirst = true;
    for (LOOP const* const loop : detail::chain(face->loop()))
        for (COEDGE const* const coedge : detail::ring(loop)) {
            EDGE const* const edge = coedge->edge();
            curve const* const shape = edge ? detail::shape_of(edge) : nullptr;
            if (!shape) continue;
            QEBposition last = coedge->start_position();
            if (isFirst) root = last;
            isFirst = false;
            QEBinterval const range = edge->param_range();
            for (double const share : shares) {
                if (share < 1.0 && is_straight(shape)) continue;
                QEBposition const next =
                    share < 1.0 ? edge->position_at(range.interpolate(coedge->sense() ? 1.0 - share : share))
                                : coedge->end_position();
                QEBvector const from = last - root, to = next - root, swept = 0.5 * (from * to);
                area += swept;
                QEBvector const middle = from + to;
                moments[0] += middle.x * swept;
                moments[1] += middle.y * swept;
                moments[2] += middle.z * swept;
                length += (to - from).len();
                last = next;
            }
        }
    double const least = QEBresabs * length;
    return area.len() > least ||
           std::any_of(moments, moments + 3, [&](QEBvector const& each) { return each.len() > least * length; });
}

bool hasCollapsed(FACE* face) {
    surface const* const ground = detail::surface_of(face);
    if (!ground || !face->loop()) return false;
    if (ground->parametric() ? enclosesParameters(face) : enclosesSpace(face)) return false;
    double area = 0.0, achieved = 0.0;
    constexpr double roughly = 0.01;
    return api_ent_area(face, roughly, area, achieved).ok() && area <= QEBresabs * QEBresabs;
}

} // namespace

int countCollapsedFaces(ENTITY_LIST const& entities) {
    int count = 0;
    for (ENTITY* const entity : entities) {
        if (!is_BODY(entity)) continue;
        for (LUMP* const lump : detail::chain(static_cast<BODY*>(entity)->lump()))
            for (SHELL* const shell : detail::chain(lump->shell()))
                for (FACE* const face : detail::chain(shell->face())) count += hasCollapsed(face);
    }
    return count;
}
