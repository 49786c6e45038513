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

// What a face's outline spans as seen from outside: the area and, as the wall of a pipe has none, its moments. Where
// the face has collapsed, the outline comes back the way it went, and all of that is 0. So a sum of some size tells at
// little cost that it hasn't.
class Outline {
public:
    explicit Outline(FACE const* face) {
        for (LOOP const* const loop : detail::on_chain(face->loop()))
            for (COEDGE const* const coedge : detail::on_ring(loop))
                if (curve const* const shape = coedge->edge() ? detail::shape_of(coedge->edge()) : nullptr)
                    follow(coedge, is_straight(shape));
    }

    // An area no larger than this lies between sides that touch.
    double narrowest() const { return QEBresabs * length_; }
    bool spansMore() const {
        return area_.len() > narrowest() ||
               std::ranges::any_of(moments_, [&](QEBvector const& each) { return each.len() > narrowest() * length_; });
    }

private:
    void follow(COEDGE const* coedge, bool isStraight) {
        EDGE const* const edge = coedge->edge();
        QEBinterval const range = edge->param_range();
        QEBposition last = coedge->start_position();
        if (length_ == 0.0) root_ = last;
        for (double const share : shares) {
            if (share < 1.0 && isStraight) continue;
            QEBposition const next = share < 1.0
                                         ? edge->position_at(range.interpolate(coedge->sense() ? 1.0 - share : share))
                                         : coedge->end_position();
            add(last - root_, next - root_);
            last = next;
        }
    }
    void add(QEBvector const& from, QEBvector const& to) {
        QEBvector const swept = 0.5 * (from * to), middle = from + to;
        area_ += swept;
        moments_[0] += middle.x * swept;
        moments_[1] += middle.y * swept;
        moments_[2] += middle.z * swept;
        length_ += (to - from).len();
    }

    QEBposition root_;
    QEBvector area_, moments_[3];
    double length_ = 0.0;
};

// Tolerant edges may stand apart over a face whose traces run back on themselves.
bool enclosesParameters(FACE const* face) {
    double area = 0.0;
    QEBpar_box extent;
    for (LOOP const* const loop : detail::on_chain(face->loop())) {
        QEBpar_pos first, last;
        bool isFirst = true;
        for (COEDGE const* const coedge : detail::on_ring(loop)) {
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

bool hasCollapsed(FACE* face) {
    surface const* const ground = detail::surface_of(face);
    if (!ground || !face->loop()) return false;
    Outline const outline(face);
    if (outline.spansMore() && (!ground->parametric() || enclosesParameters(face))) return false;
    double area = 0.0, achieved = 0.0;
    constexpr double roughly = 0.01;
    return api_ent_area(face, roughly, area, achieved).ok() && area <= outline.narrowest();
}

} // namespace

int countCollapsedFaces(ENTITY_LIST const& entities, int first) {
    int count = 0;
    for (int i = first; i < entities.count(); ++i) {
        ENTITY* const entity = entities[i];
        if (!entity || !is_BODY(entity)) continue;
        for (LUMP* const lump : detail::chain(static_cast<BODY*>(entity)->lump()))
            for (SHELL* const shell : detail::chain(lump->shell()))
                for (FACE* const face : detail::chain(shell->face())) count += hasCollapsed(face);
    }
    return count;
}
