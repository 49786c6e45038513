/*
 * Finds where two edges meet and hands the places out as a linked list, ascending along the first
 * edge. Each edge is wrapped with a copy of its curve, moved by the caller's transform, and the
 * two curves are intersected. Each hit is then tied to a vertex where one lies there, so that its
 * parameters come from the vertex and not from the hit, and repeats are dropped. Releasing the
 * result copies it into heap records. A relation object frees its own records, while the plain
 * call keeps them per thread.
 */
#include "platform/kernel/modelling/crossings.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>

#include "platform/kernel/bspline/hits.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// An edge with its curve, where the caller's transform puts it.
class placed_edge {
public:
    // An edge without a curve fails here. Without a transform the placement keeps its default
    // value. The range is in the parameters of the curve, not of the edge.
    placed_edge(EDGE const* edge, optional_ref<QEBtransf const> t) : m_edge(edge) {
        curve const* shape = detail::shape_of(edge);
        detail::need(shape);
        m_shape.reset(shape->copy_curve(t));
        if (t) m_placement = *t;
        m_range = detail::curve_range(edge);
    }

    curve const& shape() const { return *m_shape; }
    QEBinterval const& range() const { return m_range; }
    double fit() const { return is_intcurve(m_shape.get()) ? static_cast<intcurve const&>(*m_shape).fitol() : 0.0; }
    // A reversed edge counts backwards: curve parameter 3 is edge parameter -3. The same call
    // turns an edge parameter back into one of the curve, and param_of uses it that way.
    double edge_param(double t) const { return m_edge->sense() ? -t : t; }

    // The vertex at this place, if any.
    VERTEX* vertex_at(QEBposition const& point) const {
        // Vertices hold their points before the transform, so these are placed before they are
        // compared with a point on the moved curve.
        for (VERTEX* vertex : {m_edge->start(), m_edge->end()})
            if (vertex && vertex->geometry() && place(vertex).distance_to_point(point) <= QEBresabs) return vertex;
        return nullptr;
    }

    QEBposition place(VERTEX const* vertex) const { return vertex->geometry()->coords() * m_placement; }

    // The curve parameter of a vertex: the edge's own end, or for a foreign one a value that follows from its point
    // alone, so that two edges which meet there give the same to the last bit.
    double param_of(VERTEX const* vertex, QEBposition const& point) const {
        if (vertex == m_edge->start()) return edge_param(m_edge->start_param());
        if (vertex == m_edge->end()) return edge_param(m_edge->end_param());
        double t = m_shape->param(point);
        double const period = m_shape->param_period();
        // Brings the value to the first turn at or above the low end. With period 10, low end 12
        // and t = 3, the quotient 0.9 rounds up to 1 and t becomes 13. QEBresnor keeps a t that is
        // a hair below 12 from being pushed on to 22.
        if (period > 0.0 && m_range.is_finite()) t += period * std::ceil((m_range.low() - t) / period - QEBresnor);
        return t;
    }

    // Asking for the start is enough, as a closed edge ends at the vertex where it starts.
    bool closes_at(VERTEX const* vertex) const { return m_edge->closed() && vertex == m_edge->start(); }

private:
    EDGE const* m_edge;
    std::unique_ptr<curve> m_shape;
    QEBtransf m_placement;
    QEBinterval m_range;
};

class crossing_list {
public:
    // Does the whole search; release only orders and hands out. If the search is not bounded, the
    // limits are taken off another copy of the curve, and the wrapped one keeps its own for
    // evaluating the hits.
    crossing_list(EDGE* first, EDGE* second, optional_ref<QEBtransf const> t1, optional_ref<QEBtransf const> t2,
                  bool bounded)
        : m_first(first, t1), m_second(second, t2), m_second_edge(second) {
        auto const range = [&](placed_edge const& edge) {
            if (bounded) return edge.range();
            std::unique_ptr<curve> const whole(edge.shape().copy_curve());
            whole->unlimit();
            return whole->param_range();
        };
        // Curves that were fitted pass each other by as much as their fit allows.
        double const reach = std::max({QEBresabs, m_first.fit(), m_second.fit()});
        auto const hits =
            detail::take_hits(d3_cu_cu_int(m_first.shape(), range(m_first), m_second.shape(), range(m_second), reach));
        for (curve_curve_int const& hit : hits) add(hit);
    }

    // The list is built from the back, so the lowest parameter ends up at its head. The records
    // are new copies that the caller has to free; no hits give null.
    edge_crossing* release() {
        std::stable_sort(m_found.begin(), m_found.end(),
                         [](auto const& a, auto const& b) { return a.param < b.param; });
        edge_crossing* head = nullptr;
        for (auto each = m_found.rbegin(); each != m_found.rend(); ++each) {
            each->next = head;
            head = new edge_crossing(*each);
        }
        return head;
    }

private:
    // Inside both edges a gap as wide as the search reach is accepted. At a vertex or an end the
    // two points must lie within QEBresabs of each other, so a looser fit does not make edges meet
    // there that only pass close by.
    void add(curve_curve_int const& hit) {
        QEBposition const on_first = m_first.shape().eval_position(hit.param1);
        QEBposition const on_second = m_second.shape().eval_position(hit.param2);
        VERTEX* const own = m_first.vertex_at(on_first);
        VERTEX* const other = m_second.vertex_at(on_second);
        if (!own && !other) {
            if (near_end(m_first, hit.param1) || near_end(m_second, hit.param2)) {
                if (on_first.distance_to_point(on_second) > QEBresabs) return;
            }
            enter({nullptr, hit.kind, m_first.edge_param(hit.param1), m_second.edge_param(hit.param2), m_second_edge});
            return;
        }
        if (on_first.distance_to_point(on_second) > QEBresabs) return;
        // With a vertex on both edges, the second edge's is the one reported, while the parameter
        // on the first still comes from its own vertex. The point is that of the vertex, free of
        // the rounding in the hit.
        VERTEX* const touched = other ? other : own;
        QEBposition const point = other ? m_second.place(other) : m_first.place(own);
        edge_crossing found{nullptr, hit.kind, m_first.edge_param(m_first.param_of(own ? own : other, point)),
                            m_second.edge_param(m_second.param_of(touched, point)), touched};
        // A closed first edge with curve range 0 to 6 gets two records for one vertex, at 0 and 6,
        // or at 0 and -6 when it is reversed.
        if (own && m_first.closes_at(own)) {
            // The line leaves here and arrives here.
            for (double const end : {m_first.range().low(), m_first.range().high()}) {
                found.param = m_first.edge_param(end);
                enter(found);
            }
        } else {
            enter(found);
        }
    }

    // Compares parameters, not points; an infinite range has no ends to be near.
    static bool near_end(placed_edge const& edge, double t) {
        QEBinterval const& range = edge.range();
        return range.is_finite() && (std::abs(t - range.low()) <= QEBresnor || std::abs(t - range.high()) <= QEBresnor);
    }

    // A closed second edge meets the first with both of its ends.
    void enter(edge_crossing const& found) {
        // Exact comparison is enough, because parameters at a vertex do not depend on the hit. A
        // closed second edge hit at both its ends gives the same vertex and the same parameter on
        // the first edge, and the later hit is dropped. other_param plays no part in this.
        for (edge_crossing const& known : m_found)
            if (known.touched == found.touched && known.param == found.param) return;
        m_found.push_back(found);
    }

    placed_edge m_first, m_second;
    EDGE* m_second_edge;
    std::vector<edge_crossing> m_found;
};

// The pointer moves on to the next record before the current one is deleted; null does nothing.
void free_records(edge_crossing* record) {
    while (record) delete std::exchange(record, record->next);
}

} // namespace

// The status stays 1 and the list null when the first edge is null or the other entity is not an
// edge. A search that fails leaves its error number there, with no records.
edge_entity_rel::edge_entity_rel(EDGE* edge, ENTITY* other, ENTITY*, optional_ref<QEBtransf const> t1,
                                 optional_ref<QEBtransf const> t2)
    : status(1), first(nullptr) {
    if (!edge || !is_EDGE(other)) return;
    outcome const found =
        error_trap([&] { first = crossing_list(edge, static_cast<EDGE*>(other), t1, t2, true).release(); });
    status = found.error_number();
}

edge_entity_rel::~edge_entity_rel() { free_records(first); }

void edge_entity_rel::lose() { delete this; }

outcome api_intersect_curves(EDGE* edge, EDGE* other, int bounded, edge_crossing*& first, TolmOptions const*) {
    return api_call("api_intersect_curves", [&] {
        detail::need(edge);
        detail::need(other);
        // No caller frees the records: they live until the next call on the thread.
        thread_local std::unique_ptr<edge_crossing, decltype(&free_records)> kept(nullptr, &free_records);
        // The new search runs before the old records are freed. If it fails, the earlier list is
        // still there and the caller's pointer is not changed. No transforms are passed, so both
        // edges are taken in the space of their own curves.
        kept.reset(crossing_list(edge, other, NULL_REF, NULL_REF, bounded != 0).release());
        first = kept.get();
    });
}
