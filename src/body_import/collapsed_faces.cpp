#include "body_import/collapsed_faces.h"

#include <algorithm>
#include <cmath>

#include "platform/kernel/entities/solid.h"
#include "platform/kernel/geometry/curve.h"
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
        for (LOOP const* const loop : detail::chain(face->loop()))
            for (COEDGE const* const coedge : detail::ring(loop))
                if (coedge->edge() && detail::shape_of(coedge->edge())) follow(coedge);
    }

    double narrowest() const {
        return QEBresabs * length_;
    } // an area no larger than this lies between sides that touch
    bool spansMore() const {
        return area_.len() > narrowest() ||
               std::ranges::any_of(moments_, [&](QEBvector const& each) { return each.len() > narrowest() * length_; });
    }

private:
    void follow(COEDGE const* coedge) {
        EDGE const* const edge = coedge->edge();
        bool const isStraight = is_straight(detail::shape_of(edge));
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

bool hasCollapsed(FACE* face) {
    if (!detail::surface_of(face) || !face->loop()) return false;
    Outline const outline(face);
    if (outline.spansMore()) return false;
    double area = 0.0, achieved = 0.0;
    constexpr double roughly = 0.01;
    return api_ent_area(face, roughly, area, achieved).ok() && area <= outline.narrowest();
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
