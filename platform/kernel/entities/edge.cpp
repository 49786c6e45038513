/*
 * Keeps edges, their end vertices and the coedges that use them in step with the curves and points
 * beneath. An edge's parameter range is either stored or worked out from its vertices and cached;
 * changing an end, the curve or the sense decides whether the stored one survives. Ranges run in
 * the edge's own direction, so for a reversed edge they are negated on the way to the curve.
 * During a copy, links to things that were not copied are bent to ones that were, or are dropped.
 */
#include "platform/kernel/entities/edge.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/kernel/entities/solid.h"
#include "platform/kernel/entities/transform_pass.h"
#include "platform/kernel/runtime/blocks.h"

static mmgr_start const start;
REGISTER_ENTITY_CLASS(VERTEX, ENTITY, "vertex");
REGISTER_ENTITY_CLASS(EDGE, ENTITY, "edge");
REGISTER_ENTITY_CLASS(COEDGE, ENTITY, "coedge");

// Vertices.

VERTEX::VERTEX(APOINT* point) { set_geometry(point); }

void VERTEX::set_geometry(APOINT* point, int) {
    // before_change() precedes the first write, here and in the other setters that write members
    // directly; a new setter has to keep that order.
    before_change();
    detail::hold(m_point, point);
}

EDGE* VERTEX::edge(int i) const { return i >= 0 && i < static_cast<int>(m_edges.size()) ? m_edges[i] : nullptr; }

bool VERTEX::edge_linked(EDGE const* edge) const {
    return std::find(m_edges.begin(), m_edges.end(), edge) != m_edges.end();
}

void VERTEX::add_edge(EDGE* edge) {
    // An edge that starts and ends at one vertex is therefore listed once, although its
    // constructor adds it twice.
    if (!edge || edge_linked(edge)) return;
    before_change();
    m_edges.push_back(edge);
}

void VERTEX::delete_edge(EDGE* edge) {
    if (!edge_linked(edge)) return;
    before_change();
    std::erase(m_edges, edge);
}

// Replaces the first edge and does not merely add one. From a, b, c, setting c gives c, b; setting
// null gives b, c.
void VERTEX::set_edge(EDGE* edge, int) {
    before_change();
    if (!m_edges.empty()) m_edges.erase(m_edges.begin());
    if (!edge) return;
    std::erase(m_edges, edge);
    m_edges.insert(m_edges.begin(), edge);
}

void VERTEX::set_edges(std::vector<EDGE*> edges) {
    // Taken as given, order included, without the null and duplicate checks of add_edge.
    before_change();
    m_edges = std::move(edges);
}

double VERTEX::tolerance() const { return 0.0; }

ENTITY* VERTEX::owner() const {
    // Entries are dereferenced untested, so the list must hold no nulls by the time this is asked.
    auto const living = std::find_if(m_edges.begin(), m_edges.end(), [](EDGE const* edge) { return !edge->dead(); });
    return living == m_edges.end() ? nullptr : *living;
}

// A point that others stand on stays where it is.
int VERTEX::apply_transform(QEBtransf const& transform, ENTITY_LIST& done, int first, int second) {
    return detail::transform_once(this, transform, done, [&] {
        if (m_point && m_point->use_count() > 1) set_geometry(new APOINT(m_point->coords()));
        if (m_point) m_point->apply_transform(transform, done, first, second);
    });
}

// After a copy the gaps are still wanted, see below.
void VERTEX::fix_common(ENTITY** array, SCAN_TYPE scan) {
    entity_class::fix_common(array, scan);
    // On a restore the nulls go at once. On a copy they stay as the sign by which
    // settle_copied_vertices finds the vertices that lost edges.
    if (scan == scan_restore) std::erase(m_edges, nullptr);
}

// A face copied alone brings edges that its vertices did not name, because they named a neighbour's.
void detail::settle_copied_vertices(std::vector<ENTITY*> const& copies) {
    // The first pass strips the gaps and notes whose they were, the second offers the copied edges
    // to those vertices. A vertex that named two uncopied edges goes from two nulls to an empty
    // list, then gains the copied edge that ends there.
    ENTITY_LIST missing;
    for (ENTITY* copy : copies)
        if (is_VERTEX(copy) && std::erase(static_cast<VERTEX*>(copy)->m_edges, nullptr) > 0) missing.add(copy);
    if (missing.count() == 0) return;
    for (ENTITY* copy : copies) {
        if (!is_EDGE(copy)) continue;
        auto* const edge = static_cast<EDGE*>(copy);
        for (VERTEX* vertex : {edge->start(), edge->end()})
            if (missing.lookup(vertex) >= 0) vertex->add_edge(edge);
    }
}

// Edges.

EDGE::EDGE(VERTEX* start, VERTEX* end, CURVE* curve, int sense, EDGE_cvty, optional_ref<QEBinterval const> range)
    : m_start(start), m_end(end), m_sense(sense) {
    // Must come before the range is set, since set_geometry drops any stored range.
    set_geometry(curve);
    set_param_range(range);
    if (start) start->add_edge(this);
    if (end) end->add_edge(this);
}

// Changes the edge's side alone; the edge lists of the old and new vertex are left as they are.
void EDGE::set_start(VERTEX* vertex, int) { replace_end(m_start, vertex); }

void EDGE::set_end(VERTEX* vertex, int) { replace_end(m_end, vertex); }

static bool same_place(VERTEX const* a, VERTEX const* b) {
    // A missing point counts as another place, so replace_end then drops the stored range.
    if (!a || !b || !a->geometry() || !b->geometry()) return false;
    return a->geometry()->coords().distance_to_point(b->geometry()->coords()) <= QEBresabs;
}

// Two things depend on an edge's ends while no range is stored, or must not outlive them while one is.
void EDGE::replace_end(VERTEX*& end, VERTEX* now) {
    if (end == now) return;
    before_change();
    // The end is passed by reference to the member, so its address tells which of the two it is.
    VERTEX const* const other = &end == &m_start ? m_end : m_start;
    if (now && now == other && m_curve && m_curve->equation()) {
        // One vertex alone would stand for the whole curve: a short arc would grow into a circle. So the edge keeps the
        // stretch that it had, unless that was nearly all of a closed curve, whose last gap closes now.
        std::optional<QEBinterval> had;
        outcome unusable; // a range that cannot be worked out is none to keep
        // Has to be asked while the old vertex is still in place, because without a stored range
        // the answer comes from the vertices.
        detail::trap(unusable, [&] { had = param_range(); });
        curve const& shape = *m_curve->equation();
        // More than half counts as nearly all: on a closed curve with a range of length 10, a
        // stretch of 6 is dropped and one of 4 is kept.
        if (had && shape.closed() && had->is_finite() && had->length() > shape.param_range().length() / 2) had.reset();
        m_range.reset();
        if (had) set_param_range(*had);
    } else if (!same_place(end, now))
        m_range.reset();
    end = now;
}

void EDGE::set_geometry(CURVE* curve, int) {
    before_change();
    detail::hold(m_curve, curve);
    // Stored range, cached range and boxes belong to the old curve; a cache left behind could
    // describe the wrong one.
    m_range.reset();
    m_worked_out.reset();
    m_boxes.set_box();
}

void EDGE::set_sense(int sense, int) {
    before_change();
    // The stretch 2 to 5 of the curve is stored as 2 to 5 on a forward edge and as -5 to -2 on a
    // reversed one. With nothing stored there is nothing to turn, as param_range applies the sense
    // itself.
    if ((sense != 0) != (m_sense != 0) && m_range) m_range->negate(); // the edge stays on its stretch of curve
    m_sense = sense;
}

static bool covers(QEBinterval const& range, curve const& shape) {
    return shape.closed() && range.is_finite() && range.length() >= shape.param_range().length() - QEBresnor;
}

bool EDGE::closed() const {
    // One vertex at both ends settles it without a curve; the null test keeps two missing ends
    // from passing as the same vertex.
    if (m_start && m_start == m_end) return true;
    if (!m_curve || !m_curve->equation()) return false;
    bool whole = false;
    outcome unusable; // a range that cannot be worked out covers nothing
    detail::trap(unusable, [&] { whole = covers(param_range(), *m_curve->equation()); });
    return whole;
}

QEBinterval EDGE::param_range() const {
    TOLMExceptionCheck("EDGE::param_range");
    if (m_range) return *m_range;
    if (!m_curve || !m_curve->equation()) return QEBinterval(0.0, 1.0);
    QEBinterval const range = range_from_vertices();
    // range_from_vertices answers in the curve's direction and is turned here, whereas a stored
    // range already runs in the edge's direction and is returned untouched.
    return m_sense ? -range : range;
}

QEBinterval EDGE::range_from_vertices() const {
    curve const& shape = *m_curve->equation();
    QEBinterval const curve_range = shape.param_range();
    if (!m_start || !m_end || !m_start->geometry() || !m_end->geometry()) return curve_range;
    QEBposition from = m_start->geometry()->coords(), to = m_end->geometry()->coords();
    // A reversed edge runs against its curve, so its end vertex comes first along the curve.
    if (m_sense) std::swap(from, to);
    bool const one_vertex = m_start == m_end;

    // Compares exactly: with a tolerance, a vertex moved by very little would get the range of its
    // old place.
    auto const same = [](QEBposition const& a, QEBposition const& b) { return a.x == b.x && a.y == b.y && a.z == b.z; };
    // An infinite parameter cannot be evaluated, so a default position stands in for it.
    auto const point = [&](double t) { return std::isfinite(t) ? shape.eval_position(t) : QEBposition(); };
    if (m_worked_out) { // inverting a point on a spline is dear
        // The curve is also evaluated at both ends of the known range. If its shape changed while
        // its parameter range stayed the same, those points differ and the range is worked out
        // again.
        worked_out const& known = *m_worked_out;
        if (known.one_vertex == one_vertex && known.curve_range == curve_range && same(known.from, from) &&
            same(known.to, to) && same(known.low_point, point(known.range.low())) &&
            same(known.high_point, point(known.range.high())))
            return known.range;
    }
    QEBinterval const range = detail::range_between(shape, from, to, one_vertex);
    m_worked_out = std::make_shared<worked_out const>(
        worked_out{range, curve_range, from, to, point(range.low()), point(range.high()), one_vertex});
    return range;
}

// Low is the start for a reversed edge too, since the range was negated with the direction.
double EDGE::start_param() const { return param_range().low(); }

double EDGE::end_param() const { return param_range().high(); }

void EDGE::set_param_range(optional_ref<QEBinterval const> range) {
    before_change();
    // An empty or boundless range means that none is stored, and param_range goes back to the
    // vertices.
    if (!range || range->is_empty() || range->type() == QEBinterval::boundless)
        m_range.reset();
    else
        m_range = *range;
}

QEBposition EDGE::start_position() const {
    // The vertex has precedence over the curve, which also spares working out a range.
    return m_start && m_start->geometry() ? m_start->geometry()->coords() : position_at(start_param());
}

QEBposition EDGE::end_position() const {
    return m_end && m_end->geometry() ? m_end->geometry()->coords() : position_at(end_param());
}

QEBposition EDGE::middle_position(int) const { return position_at(param_range().mid_pt()); }

QEBposition EDGE::position_at(double param) const {
    // Takes the edge's parameter: on a reversed edge, -3 is the curve's 3.
    if (m_curve && m_curve->equation()) return m_curve->equation()->eval_position(m_sense ? -param : param);
    return m_start && m_start->geometry() ? m_start->geometry()->coords() : QEBposition();
}

double EDGE::length(int) const {
    if (!m_curve || !m_curve->equation()) return 0.0;
    // Turned back into the curve's direction, so that low and high are parameters the curve knows.
    QEBinterval const range = m_sense ? -param_range() : param_range();
    return m_curve->equation()->length(range.low(), range.high());
}

double EDGE::tolerance() const { return 0.0; }

entity_box_container& EDGE::boxes() { return m_boxes; }

ENTITY* EDGE::owner() const { return m_coedge; }

// After a replacement the old edge's vertices are still asked for.
void EDGE::empty_links() {
    VERTEX* const start = m_start;
    VERTEX* const end = m_end;
    entity_class::empty_links();
    m_start = start;
    m_end = end;
}

// Coedges.

// The next coedge round the edge that a copy takes along; null: no other one. Wrong links may lead into a ring that the
// given one is not part of: a landmark that moves on at each doubling of the way is met again then.
static COEDGE* copied_partner(COEDGE const* coedge, ENTITY_LIST const& scanned) {
    // The landmark is set at steps 1, 2, 4, 8 and so on. If the links run p1, p2, p3 and back to
    // p2, it stands on p2 from step 2, and step 4 meets it there and ends the search.
    COEDGE const* landmark = nullptr;
    int steps = 0, next_landmark = 1;
    for (COEDGE* partner = coedge->partner(); partner && partner != coedge; partner = partner->partner()) {
        if (scanned.lookup(partner) >= 0) return partner;
        if (partner == landmark) return nullptr;
        if (++steps < next_landmark) continue;
        landmark = partner;
        next_landmark *= 2;
    }
    return nullptr;
}

void EDGE::copy_common(ENTITY_LIST& scanned, EDGE const* from, pointer_map* copies, int asked_for, SCAN_TYPE scan) {
    entity_class::copy_common(scanned, from, copies, asked_for, scan);
    // Follows the base copy, whose result stands when the edge's own coedge is copied too.
    // Otherwise the link takes the list position of another copied coedge on the edge, to be
    // resolved by fix_pointers.
    if (from->m_coedge && scanned.lookup(from->m_coedge) < 0)
        detail::disguise(m_coedge, scanned.lookup(copied_partner(from->m_coedge, scanned)));
}

void COEDGE::copy_common(ENTITY_LIST& scanned, COEDGE const* from, pointer_map* copies, int asked_for, SCAN_TYPE scan) {
    entity_class::copy_common(scanned, from, copies, asked_for, scan);
    // Closes the ring over those that are copied: from a, b, c with b left out, the copy of a gets
    // c as its partner.
    if (from->m_partner && scanned.lookup(from->m_partner) < 0)
        detail::disguise(m_partner, scanned.lookup(copied_partner(from, scanned)));
}

COEDGE::COEDGE(EDGE* edge, int sense, COEDGE* previous, COEDGE* next)
    : m_next(next), m_previous(previous), m_edge(edge), m_sense(sense) {
    // The newest coedge becomes the one its edge names. No partner is set, and the neighbours'
    // links to this coedge are not touched.
    if (edge) edge->set_coedge(this);
}

void COEDGE::set_geometry(PCURVE* pcurve, int) {
    before_change();
    detail::hold(m_pcurve, pcurve);
}

ENTITY* COEDGE::owner() const { return m_owner; }

// Loop and wire share the one owner, so its type is tested before the cast; a coedge in a wire has
// no loop.
LOOP* COEDGE::loop() const { return is_LOOP(m_owner) ? static_cast<LOOP*>(m_owner) : nullptr; }

void COEDGE::set_loop(LOOP* loop, int) { set_owner(loop); }

WIRE* COEDGE::wire() const { return is_WIRE(m_owner) ? static_cast<WIRE*>(m_owner) : nullptr; }

void COEDGE::set_wire(WIRE* wire, int) { set_owner(wire); }

QEBinterval COEDGE::param_range() const {
    if (!m_edge) return QEBinterval(0.0, 1.0);
    // Turned once more for a reversed coedge: the edge's 2 to 5 becomes -5 to -2.
    return m_sense ? -m_edge->param_range() : m_edge->param_range();
}

QEBposition COEDGE::start_position() const {
    return !m_edge ? QEBposition() : m_sense ? m_edge->end_position() : m_edge->start_position();
}

QEBposition COEDGE::end_position() const {
    return !m_edge ? QEBposition() : m_sense ? m_edge->start_position() : m_edge->end_position();
}
