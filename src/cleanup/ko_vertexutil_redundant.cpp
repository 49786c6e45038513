// Vertices that merely cut a line, a circle or an ellipse in two.

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "cleanup/ko_vertexutil.h"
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

namespace {

// The edge that ends at a vertex, and the one that starts there and may be taken over.
struct Junction {
    VERTEX* vertex;
    EDGE *kept, *dropped;
};

bool IsUserAttribPresent(EDGE* edge) {
    return Ko_AttribTransfer::IsAttribPresent(edge, "ATTRIB_XTOLM_ALIAS") ||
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

// One curve, as far as can be told at the vertex: some two degrees may lie between the tangents.
bool runOn(Junction const& here) {
    if (!areOfOneSize(detail::shape_of(here.kept), detail::shape_of(here.dropped))) return false;
    Course const kept = courseAt(here.kept, here.vertex), dropped = courseAt(here.dropped, here.vertex);
    double const bend = kept.bend.len();
    return pointAlike(kept.along, dropped.along, 0.0005) &&
           (bend == 0.0 || (pointAlike(kept.bend, dropped.bend, 0.001) &&
                            std::fabs(dropped.bend.len() - bend) <= Gk_Def::FuzzReal * bend));
}

// How far the curve of an edge ends from a vertex.
double gapAt(EDGE const* edge, VERTEX const* vertex) {
    double const t = vertex == edge->start() ? edge->start_param() : edge->end_param();
    return edge->position_at(t).distance_to_point(vertex->geometry()->coords());
}

// Where two edges met at an angle, the merged one misses a vertex. It must not take over others: each might turn a
// little further, until a polygon has lost its shape.
bool meetsItsVertices(EDGE const* edge) {
    return std::max(gapAt(edge, edge->start()), gapAt(edge, edge->end())) <=
           std::max(edge->tolerance(), Gk_Def::FuzzPos);
}

// Each side of the one edge goes on as a side of the other.
bool haveTheSameFaces(Junction const& here) {
    std::vector<COEDGE*> const sides = detail::ring(here.kept);
    return sides.size() == detail::ring(here.dropped).size() && std::ranges::all_of(sides, [&](COEDGE const* side) {
               COEDGE const* const other = side->end() == here.vertex ? side->next() : side->previous();
               return other && other->edge() == here.dropped && other->loop() == side->loop();
           });
}

// The one of the two whose curve the merged edge follows. A short line at an angle to a long one says little about
// where both run.
EDGE* modelOf(Junction const& here) {
    if (!is_straight(detail::shape_of(here.kept)) || here.dropped->length() <= 30 * here.kept->length())
        return here.kept;
    Course const kept = courseAt(here.kept, here.vertex), dropped = courseAt(here.dropped, here.vertex);
    return pointAlike(kept.along, dropped.along, 1e-6) ? here.kept : here.dropped;
}

std::unique_ptr<curve> endlessCurveOf(EDGE const* edge) {
    std::unique_ptr<curve> whole(detail::shape_of(edge)->copy_curve());
    whole->unlimit();
    return whole;
}

// Also where the merged edge leaves the course of the other one.
bool staysOnItsFaces(Junction const& here) {
    EDGE const* const model = modelOf(here);
    EDGE const* const other = model == here.kept ? here.dropped : here.kept;
    std::unique_ptr<curve> const whole = endlessCurveOf(model);
    double const tolerance = std::max(here.kept->tolerance(), here.dropped->tolerance());
    std::vector<COEDGE*> const sides = detail::ring(here.kept);
    return std::ranges::all_of(std::array{0.0, 0.5, 1.0}, [&](double share) {
        QEBposition const beside = other->position_at(other->param_range().interpolate(share));
        QEBposition const point = whole->eval_position(whole->param(beside));
        return std::ranges::all_of(sides, [&](COEDGE const* side) {
            surface const* const ground = detail::surface_of(side);
            return !ground ||
                   !detail::exceeds(ground->eval_position(ground->param(point)).distance_to_point(point), tolerance);
        });
    });
}

std::optional<Junction> redundantJunction(VERTEX* vertex) {
    std::vector<EDGE*> const edges = detail::edges_at(vertex);
    if (edges.size() != 2 || !vertex->geometry()) return {};
    Junction here{vertex, edges[0], edges[1]};
    if (here.kept->end() != vertex) std::swap(here.kept, here.dropped);
    VERTEX const *const start = here.kept->start(), *const far = here.dropped->end();
    bool const isHeadToTail = here.kept->end() == vertex && here.dropped->start() == vertex;
    if (!isHeadToTail || !start || !far || start == vertex || far == vertex || start == far) return {};
    if (!start->geometry() || !far->geometry() || is_TEDGE(here.kept) != is_TEDGE(here.dropped)) return {};
    if (!runOn(here) || IsUserAttribPresent(here.kept) || IsUserAttribPresent(here.dropped)) return {};
    if (!meetsItsVertices(here.kept) || !meetsItsVertices(here.dropped) || !haveTheSameFaces(here)) return {};
    if (!staysOnItsFaces(here)) return {};
    return here;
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
    auto const [vertex, kept, dropped] = here;
    EDGE const* const model = modelOf(here);
    kept->set_sense(model->sense());
    kept->set_geometry(make_curve(*endlessCurveOf(model)));
    kept->set_end(dropped->end());
    kept->set_param_range(NULL_REF);
    kept->set_param_range(kept->param_range()); // from its vertices
    if (is_TEDGE(kept)) static_cast<TEDGE*>(kept)->set_tolerance(std::max(kept->tolerance(), dropped->tolerance()));
}

void merge(Junction const& here) {
    auto const [vertex, kept, dropped] = here;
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

// What a merge at an angle leaves beside its edge becomes tolerant. Returns what stands in the vertex's place.
VERTEX* reachOut(VERTEX* vertex, EDGE const* edge) {
    if (!detail::exceeds(gapAt(edge, vertex), vertex->tolerance())) return vertex;
    TVERTEX* tolerant = nullptr;
    check_outcome(api_replace_vertex_with_tvertex(vertex, tolerant));
    VORNTolmVertexEndProcessEntityEventFire(vertex, tolerant);
    return tolerant;
}

} // namespace

void Ko_VertexUtil::removeRedundantVertices() {
    ENTITY_LIST shells;
    if (!api_get_shells(body_, shells).ok()) return;
    for (ENTITY* const shell : shells) {
        ENTITY_LIST vertices = found(api_get_vertices, shell);
        for (ENTITY* const entity : vertices) {
            auto const here = redundantJunction(static_cast<VERTEX*>(entity));
            if (!here || getPole(here->kept, here->vertex)) continue;
            merge(*here);
            for (VERTEX* const end : {here->kept->start(), here->kept->end()})
                if (VERTEX* const now = reachOut(end, here->kept); now != end)
                    vertices.put_back(vertices.remove(end), now);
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
        return ground && std::ranges::any_of(detail::singular_lines(*ground), [&](detail::singular_line const& line) {
                   return line.point.distance_to_point(point) <= line.reach;
               });
    });
}
