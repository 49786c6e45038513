// Vertices that merely cut a line, a circle or an ellipse in two.

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "cleanup/vertex_cleanup.h"
#include "foundation/replacement_events.h"
#include "model/walks.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/modelling/vertex_merging.h"

namespace {

// The edge that ends at a vertex, and the one that starts there and may be taken over. The merged edge has the curve of
// the `model`, which is one of the two.
struct Junction {
    VERTEX* vertex;
    EDGE *kept, *dropped, *model = nullptr;
};

bool isMarked(EDGE* edge) {
    return !detail::may_be_merged(edge) || Ko_AttribTransfer::IsAttribPresent(edge, "ATTRIB_XTOLM_ALIAS") ||
           Ko_AttribTransfer::IsAttribPresent(edge, "ATTRIB_XTOLM_LAYER");
}

// How an edge runs at one of its vertices.
struct Course {
    QEBvector along, bend;
};

Course courseAt(EDGE const* edge, VERTEX const* vertex) {
    curve const& shape = *detail::shape_of(edge);
    QEBposition point;
    Course course;
    shape.eval(shape.param(vertex->geometry()->coords()), point, course.along, course.bend);
    if (edge->sense()) course.along = -course.along;
    return course;
}

bool pointAlike(QEBvector const& a, QEBvector const& b, double tolerance) {
    double const lengths = a.len() * b.len();
    return lengths > 0.0 && std::fabs(dot(a, b) / lengths - 1.0) <= tolerance;
}

// Lines, or arcs of one size to the last bit: two circles that are merely alike stay two.
bool areOfOneSize(curve const* first, curve const* second) {
    if (!first || !second || first->type() != second->type()) return false;
    if (!is_ellipse(first)) return is_straight(first);
    auto const &a = static_cast<ellipse const&>(*first), &b = static_cast<ellipse const&>(*second);
    return a.major.len() == b.major.len() && a.ratio == b.ratio;
}

// One curve, as far as can be told at the vertex: up to 1.8 degrees may lie between the tangents.
bool runOn(Junction const& here) {
    if (!areOfOneSize(detail::shape_of(here.kept), detail::shape_of(here.dropped))) return false;
    Course const kept = courseAt(here.kept, here.vertex), dropped = courseAt(here.dropped, here.vertex);
    double const bend = kept.bend.len();
    return pointAlike(kept.along, dropped.along, 0.0005) &&
           (bend == 0.0 || (pointAlike(kept.bend, dropped.bend, 0.001) &&
                            std::fabs(dropped.bend.len() - bend) <= Gk_Def::FuzzReal * bend));
}

std::unique_ptr<curve> endlessCurveOf(EDGE const* edge) {
    std::unique_ptr<curve> whole(detail::shape_of(edge)->copy_curve());
    whole->unlimit();
    return whole;
}

// Nothing may stand off the merged edge that stood on the two. However small the angle between them, a corner of a long
// outline would be lost, and a fine polygon would lose its shape a merge at a time.
bool canFollow(EDGE const* model, Junction const& here) {
    std::unique_ptr<curve> const whole = endlessCurveOf(model);
    auto const isOn = [&](QEBposition const& point, double tolerance) {
        return !detail::exceeds(whole->eval_position(whole->param(point)).distance_to_point(point), tolerance);
    };
    EDGE const* const other = model == here.kept ? here.dropped : here.kept;
    double const tolerance = std::max(here.kept->tolerance(), here.dropped->tolerance());
    return std::ranges::all_of(std::array{here.kept->start(), here.dropped->end()},
                               [&](VERTEX const* end) { return isOn(end->geometry()->coords(), end->tolerance()); }) &&
           std::ranges::all_of(std::array{0.0, 0.5, 1.0}, [&](double share) {
               return isOn(other->position_at(other->param_range().interpolate(share)), tolerance);
           });
}

std::optional<Junction> redundantJunction(VERTEX* vertex) {
    std::vector<EDGE*> const edges = detail::edges_at(vertex);
    if (edges.size() != 2 || !vertex->geometry() || !detail::may_be_merged(vertex)) return {};
    Junction here{vertex, edges[0], edges[1]};
    if (here.kept->end() != vertex) std::swap(here.kept, here.dropped);
    VERTEX const *const start = here.kept->start(), *const far = here.dropped->end();
    if (!start || !far || start == vertex || far == vertex || start == far) return {}; // not head to tail, or a ring
    if (!start->geometry() || !far->geometry() || is_TEDGE(here.kept) != is_TEDGE(here.dropped)) return {};
    if (!runOn(here) || isMarked(here.kept) || isMarked(here.dropped)) return {};
    for (EDGE* const model : {here.kept, here.dropped}) // a short one says little about where a long one runs
        if (canFollow(model, here)) {
            here.model = model;
            return here;
        }
    return {};
}

// Its sides have lost what they knew of its shorter course.
void renewSides(EDGE* edge, std::vector<COEDGE*> const& traced) {
    for (COEDGE* const side : detail::ring(edge)) {
        side->set_geometry(nullptr);
        if (!is_TCOEDGE(side)) continue;
        static_cast<TCOEDGE*>(side)->set_param_range(QEBinterval());
        static_cast<TCOEDGE*>(side)->set_3D_curve(nullptr);
    }
    for (COEDGE* const side : traced) sg_add_pcurve_to_coedge(side);
}

// The kept edge leads on to the far vertex, along one unlimited curve.
void extend(Junction const& here) {
    auto const [vertex, kept, dropped, model] = here;
    kept->set_sense(model->sense());
    kept->set_geometry(make_curve(*endlessCurveOf(model)));
    kept->set_end(dropped->end());
    kept->set_param_range(NULL_REF);
    kept->set_param_range(kept->param_range()); // from its vertices
    if (is_TEDGE(kept)) static_cast<TEDGE*>(kept)->set_tolerance(std::max(kept->tolerance(), dropped->tolerance()));
}

void merge(Junction const& here) {
    auto const [vertex, kept, dropped, model] = here;
    VERTEX* const far = dropped->end();
    std::vector<EDGE*> neighbours = detail::edges_at(far);
    neighbours.push_back(kept);
    std::vector<COEDGE*> traced = detail::ring(kept);
    std::erase_if(traced, [](COEDGE const* side) { return !side->geometry(); });

    extend(here);
    VORNTolmVertexEndProcessEntityEventFire(vertex, far);
    for (COEDGE* const side : detail::ring(dropped)) side->lose();
    VORNTolmEdgeEndProcessEntityEventFire(dropped, kept);
    merge_attrib(kept, dropped);
    dropped->lose();
    vertex->lose();
    detail::settle(far, neighbours);
    renewSides(kept, traced);
    detail::touch(kept);
}

} // namespace

void Ko_VertexUtil::removeRedundantVertices() {
    ENTITY_LIST shells;
    if (!api_get_shells(body_, shells).ok()) return;
    for (ENTITY* const shell : shells) {
        std::vector<VERTEX*> open;
        for (VERTEX* const vertex : found<VERTEX>(shell)) open.push_back(vertex);
        for (std::size_t i = 0; i < open.size(); ++i) {
            auto const here = open[i]->dead() ? std::nullopt : redundantJunction(open[i]);
            if (!here || getPole(here->kept, here->vertex)) continue;
            merge(*here);
            // The longer an edge, the better it tells where it leads: what was in doubt at its ends may be clear now.
            open.insert(open.end(), {here->kept->start(), here->kept->end()});
        }
    }
}

bool Ko_VertexUtil::getPole(EDGE* edge, VERTEX* vertex) const {
    if (!edge || !vertex || !vertex->geometry()) return false;
    QEBposition const point = vertex->geometry()->coords();
    std::vector<COEDGE*> const sides = detail::ring(edge);
    return std::ranges::any_of(sides, [&](COEDGE const* side) {
        if (!side->loop()) return true;
        surface const* const ground = detail::surface_of(side);
        return ground && std::ranges::any_of(detail::singular_lines(*ground),
                                             [&](detail::singular_line const& line) { return line.holds(point); });
    });
}
