#include "cleanup/loops/ko_borders.h"

#include <algorithm>
#include <initializer_list>
#include <utility>

#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/crossings.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

std::vector<EDGE*> edgesOf(ENTITY_LIST const& faces) {
    ENTITY_LIST found;
    for (ENTITY* const face : faces)
        for (LOOP const* const loop : detail::chain(static_cast<FACE*>(face)->loop()))
            for (COEDGE const* const side : detail::on_ring(loop))
                if (side->edge() && detail::shape_of(side->edge())) found.add(side->edge());
    std::vector<EDGE*> edges;
    for (ENTITY* const each : found) edges.push_back(static_cast<EDGE*>(each));
    return edges;
}

std::vector<QEBbox> boxesOf(std::vector<EDGE*> const& edges) {
    std::vector<QEBbox> boxes;
    for (EDGE* const each : edges) {
        boxes.emplace_back();
        error_trap([&] { boxes.back() = get_edge_box(each); }); // else it meets nobody
    }
    return boxes;
}

bool areApart(QEBbox const& a, QEBbox const& b) {
    QEBposition const from = a.low(), to = a.high(), low = b.low(), high = b.high();
    if (a.is_empty() || b.is_empty()) return true;
    return from.x > high.x || to.x < low.x || from.y > high.y || to.y < low.y || from.z > high.z || to.z < low.z;
}

bool haveCommonFace(EDGE const* a, EDGE const* b) {
    std::vector<COEDGE*> const beside = detail::ring(b);
    return std::ranges::any_of(detail::ring(a), [&](COEDGE const* side) {
        return side->loop() && std::ranges::any_of(beside, [&](COEDGE const* other) {
                   return other->loop() && other->loop()->face() == side->loop()->face();
               });
    });
}

QEBvector wayAt(EDGE const* edge, double t) { return detail::curve_of(edge)->eval_deriv(edge->sense() ? -t : t); }

// Few digits let edges cross that run along each other, or leave a vertex nearly alike.
bool isMetBy(EDGE* edge, EDGE* other) {
    double const length = edge->length(true);
    QEBposition const start = edge->position_at(edge->start_param()), end = edge->position_at(edge->end_param());
    auto const isInside = [&](QEBposition const& place) {
        return std::min(start.distance_to_point(place), end.distance_to_point(place)) > 0.05 * length;
    };
    for (double const at : {other->start_param(), other->end_param()}) {
        QEBposition const place = other->position_at(at);
        if (isInside(place) && detail::nearest_on_edge(edge, place).distance <= 1e-3 * length) return true;
    }
    edge_entity_rel const met(edge, other);
    for (edge_crossing const* each = met.first; each; each = each->next) {
        QEBvector const own = wayAt(edge, each->param), across = wayAt(other, each->other_param);
        bool const isCrossed = (own * across).len() > 0.1 * own.len() * across.len();
        if (isCrossed && isInside(edge->position_at(each->param))) return true;
    }
    return false;
}

} // namespace

Ko_Borders::Ko_Borders(ENTITY_LIST const& faces) : edges_(edgesOf(faces)), boxes_(boxesOf(edges_)) {}

bool Ko_Borders::isMet(EDGE* edge) const {
    QEBbox const own = get_edge_box(edge);
    bool isFound = false;
    boxes_.visit([&](QEBbox const& box) { return !isFound && !areApart(own, box); },
                 [&](std::size_t i) {
                     isFound =
                         isFound || (edges_[i] != edge && haveCommonFace(edge, edges_[i]) && isMetBy(edge, edges_[i]));
                 });
    return isFound;
}
