/*
 * Gives vertices and edges a tolerance that is either stored or measured on demand, and coedges a
 * range and a 3-D curve of their own. A measured tolerance is kept together with the undo count of
 * that moment and holds only while the count stands. A coedge answers from its own range and curve
 * where it has them and otherwise from its edge, so a change of edge or sense must settle both in
 * the right order.
 */
#include "platform/kernel/entities/tolerant.h"

#include <memory>

#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/tolerance.h"

static mmgr_start const start;
REGISTER_ENTITY_CLASS(TVERTEX, VERTEX, "tvertex");
REGISTER_ENTITY_CLASS(TEDGE, EDGE, "tedge");
REGISTER_ENTITY_CLASS(TCOEDGE, COEDGE, "tcoedge");

// Vertices and edges.

static double needed_of(VERTEX const* vertex) { return detail::tolerance_for(detail::vertex_gap(vertex)); }
static double needed_of(EDGE const* edge) { return detail::needed_tolerance(edge); }

template <class Self, class Parent>
double tolerant_entity<Self, Parent>::tolerance() const {
    if (!m_update) return m_tolerance;
    // A moved undo count makes known() false and the value is measured again. Only the mutable
    // cache is written, so a query records no change of the model.
    if (!known()) m_measured = {needed_of(this), detail::undo_count()};
    return m_measured->value;
}

template <class Self, class Parent>
void tolerant_entity<Self, Parent>::set_tolerance(double tolerance, int) {
    this->before_change();
    m_tolerance = tolerance;
    m_update = false;
}

template <class Self, class Parent>
void tolerant_entity<Self, Parent>::set_update(int on) {
    this->before_change();
    // The measured value must be saved before the reset below, or unmarking would bring back the
    // older m_tolerance.
    if (m_update && known()) m_tolerance = m_measured->value;
    m_update = on != 0;
    m_measured.reset();
}

template <class Self, class Parent>
void tolerant_entity<Self, Parent>::scale_tolerance(double factor) {
    this->before_change();
    m_tolerance *= factor;
    // The cached measurement grows along and need not be repeated: 0.02 under a factor of 3
    // becomes 0.06.
    if (m_measured) m_measured->value *= factor;
}

template class tolerant_entity<TVERTEX, VERTEX>;
template class tolerant_entity<TEDGE, EDGE>;

TVERTEX::TVERTEX(APOINT* point, double tolerance) : tolerant_entity(point) { m_tolerance = tolerance; }

// Coedges.

QEBinterval TCOEDGE::param_range() const { return m_range ? *m_range : COEDGE::param_range(); }

void TCOEDGE::set_param_range(QEBinterval const& range) {
    before_change();
    if (range.is_empty())
        m_range.reset();
    else
        m_range = range;
}

void TCOEDGE::set_edge(EDGE* edge, int) {
    COEDGE::set_edge(edge);
    m_range.reset();
    detail::hold(m_3D_curve, {});
}

CURVE* TCOEDGE::get_3D_curve() {
    if (m_3D_curve || !edge() || !edge()->geometry() || !edge()->geometry()->equation()) return m_3D_curve;
    // Two reversals cancel out: if edge and coedge are both reversed, the copy is not.
    bool const against = (edge()->sense() != 0) != (sense() != 0);
    std::unique_ptr<curve> const shape(edge()->geometry()->equation()->copy_curve(NULL_REF, against));
    set_3D_curve(make_curve(*shape));
    return m_3D_curve;
}

void TCOEDGE::set_3D_curve(CURVE* curve) {
    before_change();
    detail::hold(m_3D_curve, curve);
}

// Who reverses a loop turns range and curve himself, afterwards. Until then both must stay as they were.
void TCOEDGE::set_sense(int sense, int) {
    // Called for its effect: a curve not made yet must be made under the old sense, on which its
    // direction depends.
    get_3D_curve();
    if (edge()) set_param_range(param_range());
    COEDGE::set_sense(sense);
}

std::optional<QEBposition> TCOEDGE::point_at(double param) const {
    if (m_3D_curve && m_3D_curve->equation()) return m_3D_curve->equation()->eval_position(param);
    // A reversed coedge counts backwards: its parameter -5 is 5 on the edge.
    if (edge() && edge()->geometry()) return edge()->position_at(sense() ? -param : param);
    return std::nullopt;
}

QEBposition TCOEDGE::start_position() const {
    auto const point = point_at(param_range().low());
    return point ? *point : COEDGE::start_position();
}

QEBposition TCOEDGE::end_position() const {
    auto const point = point_at(param_range().high());
    return point ? *point : COEDGE::end_position();
}
