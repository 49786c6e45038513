/*
 * Gives points, curves, surfaces, parameter curves and placements their behaviour as entities:
 * writing and reading their shapes, changing and transforming them, and checking them after a
 * restore. Each equation sits in a detail::held, whose version number is renewed whenever it is
 * opened; undo and the gaps that a CURVE remembers both rely on comparing those numbers.
 * change_equation() and the set_def() overloads call before_change() before they touch a field,
 * and the transforms go through them. Reading fills in the shapes first, and fix_common() then
 * refuses a record whose equation doesn't suit its class. The type numbers in class_for(),
 * make_curve() and make_surface() must agree for that check to hold.
 */
#include "platform/kernel/entities/geometry_entities.h"

#include <atomic>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/entities/transform_pass.h"
#include "platform/kernel/runtime/entry_check.h"

// Objects at namespace scope are set up in the order in which they stand, so this one comes before
// whatever the registrations below set up.
static mmgr_start const start;
REGISTER_ENTITY_CLASS(APOINT, ENTITY, "apoint");
REGISTER_ENTITY_CLASS(CURVE, ENTITY, "curve");
REGISTER_ENTITY_CLASS(STRAIGHT, CURVE, "straight");
REGISTER_ENTITY_CLASS(ELLIPSE, CURVE, "ellipse");
REGISTER_ENTITY_CLASS(INTCURVE, CURVE, "intcurve");
REGISTER_ENTITY_CLASS(DEGENERATE, CURVE, "degenerate");
REGISTER_ENTITY_CLASS(SURFACE, ENTITY, "surface");
REGISTER_ENTITY_CLASS(PLANE, SURFACE, "plane");
REGISTER_ENTITY_CLASS(CONE, SURFACE, "cone");
REGISTER_ENTITY_CLASS(SPHERE, SURFACE, "sphere");
REGISTER_ENTITY_CLASS(TORUS, SURFACE, "torus");
REGISTER_ENTITY_CLASS(SPLINE, SURFACE, "spline");
REGISTER_ENTITY_CLASS(PCURVE, ENTITY, "pcurve");
REGISTER_ENTITY_CLASS(TRANSFORM, ENTITY, "transform");
REGISTER_ENTITY_CLASS(WCS, ENTITY, "wcs");

std::uint64_t detail::next_shape_version() {
    static constinit std::atomic<std::uint64_t> last{0};
    // The first number given out is 1, which leaves 0 to shapes that were never opened. Relaxed
    // order is enough: the numbers need only differ, and no other data is published through them.
    return last.fetch_add(1, std::memory_order_relaxed) + 1;
}

// How geometry reaches records.

namespace {

// Adapters between the shapes' own store and load code and the record functions, which name no
// target but work on the record that is current.
class record_sink final : public field_sink {
public:
    void put(int value) override { write_int(value); }
    void put(double value) override { write_real(value); }
};

class record_source final : public field_source {
public:
    int get_int() override { return read_int(); }
    double get_double() override { return read_real(); }
};

template <class Shape>
void write_shape(Shape const* shape) {
    // A flag goes first, 1 or 0, so that the reader knows whether a shape follows. An entity
    // without equation thus writes a single 0.
    write_int(shape != nullptr);
    record_sink sink;
    if (shape) shape->store(sink);
}

} // namespace

void write_fields(detail::held<curve> const& equation) { write_shape(equation.get()); }
void write_fields(detail::held<surface> const& equation) { write_shape(equation.get()); }
// A pcurve is a value and can't be null, so one without a 2-D curve counts as absent and is
// written as 0.
void write_fields(pcurve const& definition) { write_shape(definition.cur() ? &definition : nullptr); }

void read_fields(detail::held<curve>& equation) {
    record_source source;
    // With a flag of 0 nothing more is read and the field stays as it was. Otherwise take() owns
    // the loaded shape and gives it a fresh version.
    if (read_int()) equation.take(load_curve(source));
}

void read_fields(detail::held<surface>& equation) {
    record_source source;
    if (read_int()) equation.take(load_surface(source));
}

void read_fields(pcurve& definition) {
    record_source source;
    if (read_int()) definition = load_pcurve(source);
}

// Points.

APOINT::APOINT(QEBposition const& position) : m_coords(position) {}

int APOINT::apply_transform(QEBtransf const& transform, ENTITY_LIST& done, int, int) {
    return detail::transform_once(this, transform, done, [&] { set_coords(m_coords * transform); });
}

// Curves and surfaces.

template <class Self, class Shape>
Shape* shape_entity<Self, Shape>::change_equation() {
    // Must come before open(): the saved state then still has the old version, and the difference
    // from the new one tells held's assignment to put the old shape back on undo.
    this->before_change();
    return m_equation.open();
}

template <class Self, class Shape>
int shape_entity<Self, Shape>::apply_transform(QEBtransf const& transform, ENTITY_LIST& done, int, int) {
    return detail::transform_once(this, transform, done, [&] {
        // An entity without equation is passed over. The shape is changed in place, and its new
        // version makes gaps noted for the old one stop matching.
        if (Shape* const shape = change_equation()) *shape *= transform;
    });
}

// The class of its entity; -1: the plain one.
static int class_for(curve const& equation) {
    switch (equation.type()) {
    case 1: return STRAIGHT_TYPE;
    case 2: return ELLIPSE_TYPE;
    case 11: return INTCURVE_TYPE;
    }
    // Degenerate curves are told by their C++ class, not by a type number.
    return dynamic_cast<degenerate_curve const*>(&equation) ? DEGENERATE_TYPE : -1;
}

static int class_for(surface const& equation) {
    switch (equation.type()) {
    case 1: return PLANE_TYPE;
    case 2: return CONE_TYPE;
    case 3: return SPHERE_TYPE;
    case 4: return TORUS_TYPE;
    case 10: return SPLINE_TYPE;
    }
    return -1;
}

// Everybody reads an equation unasked, and whoever knows the class casts it: a file must bring one, and one of that
// kind.
template <class Self, class Shape>
void shape_entity<Self, Shape>::fix_common(ENTITY** array, SCAN_TYPE scan) {
    entity_class<Self, ENTITY>::fix_common(array, scan);
    int const kind = this->identity(2);
    // The plain class takes an equation of any kind but still needs one. A STRAIGHT whose equation
    // has type 2 fails, for class_for() answers ELLIPSE_TYPE.
    if (!equation() || (kind != -1 && kind != class_for(*equation())))
        detail::raise_bad_record("a " + std::string(this->type_name()) + " without an equation of its kind");
}

// The member templates are defined only in this file and the header declares these two instances
// extern, so the code for them has to be made here.
template class shape_entity<CURVE, curve>;
template class shape_entity<SURFACE, surface>;

STRAIGHT::STRAIGHT(straight const& equation) : entity_class(equation) {}
ELLIPSE::ELLIPSE(ellipse const& equation) : entity_class(equation) {}
INTCURVE::INTCURVE(intcurve const& equation) : entity_class(equation) {}
DEGENERATE::DEGENERATE(degenerate_curve const& equation) : entity_class(equation) {}
PLANE::PLANE(plane const& equation) : entity_class(equation) {}
CONE::CONE(cone const& equation) : entity_class(equation) {}
SPHERE::SPHERE(sphere const& equation) : entity_class(equation) {}
TORUS::TORUS(torus const& equation) : entity_class(equation) {}
SPLINE::SPLINE(spline const& equation) : entity_class(equation) {}

CURVE* make_curve(curve const& equation) {
    TOLMExceptionCheck("make_curve");
    // type() decides the static_cast, so number and class must match. Keep the cases in step with
    // class_for(), or an entity made here would be refused when it is read back.
    switch (equation.type()) {
    case 1: return new STRAIGHT(static_cast<straight const&>(equation));
    case 2: return new ELLIPSE(static_cast<ellipse const&>(equation));
    case 11: return new INTCURVE(static_cast<intcurve const&>(equation));
    }
    if (auto const* point = dynamic_cast<degenerate_curve const*>(&equation)) return new DEGENERATE(*point);
    return new CURVE(equation);
}

SURFACE* make_surface(surface const& equation) {
    TOLMExceptionCheck("make_surface");
    switch (equation.type()) {
    case 1: return new PLANE(static_cast<plane const&>(equation));
    case 2: return new CONE(static_cast<cone const&>(equation));
    case 3: return new SPHERE(static_cast<sphere const&>(equation));
    case 4: return new TORUS(static_cast<torus const&>(equation));
    case 10: return new SPLINE(static_cast<spline const&>(equation));
    }
    return new SURFACE(equation);
}

std::optional<double> CURVE::known_gap(SURFACE const* surface, QEBinterval const& range) const {
    // Versions stand for the shapes, so a note needs no clearing: once either shape is opened, it
    // just never matches again. The range must be equal too; a part of a noted range finds
    // nothing.
    if (m_gaps)
        for (gap_from const& each : *m_gaps)
            if (each.curve == version() && each.surface == surface->version() && each.range == range) return each.gap;
    return std::nullopt;
}

void CURVE::note_gap(SURFACE const* surface, QEBinterval const& range, double gap) const {
    std::size_t constexpr most = 8; // edges that were split share their curve
    std::vector<gap_from> gaps{{version(), surface->version(), range, gap}};
    // The new note goes first, followed by at most 7 old ones; with 8 already there, the oldest
    // drops out. Being first, it also wins over an older note for the same shapes and range.
    if (m_gaps) gaps.insert(gaps.end(), m_gaps->begin(), m_gaps->begin() + std::min(m_gaps->size(), most - 1));
    // A new list replaces the old one, which is never altered, so whoever else shares the old list
    // keeps it as it was.
    m_gaps = std::make_shared<std::vector<gap_from> const>(std::move(gaps));
}

int SUR_is_spline(SURFACE const* entity) { return is_SPLINE(entity); }

// Parameter curves.

PCURVE::PCURVE(pcurve definition) : m_definition(std::move(definition)) { m_definition.unshare(); }

PCURVE::PCURVE(CURVE* curve, int index, int, optional_ref<QEBpar_vec const> offset) {
    set_def(curve, index, 0, offset);
}

pcurve PCURVE::equation(int reversed) const {
    pcurve shape;
    // Index 0 means the curve of its own, which carries its own offset. Otherwise the shape is
    // built afresh from the intcurve at each call, and the offset kept here is added. If the
    // referenced CURVE has no intcurve, the result is an empty pcurve.
    if (m_index == 0)
        shape = m_definition;
    else if (m_reference && is_intcurve(m_reference->equation())) {
        shape = pcurve(static_cast<intcurve const&>(*m_reference->equation()), m_index);
        shape.set_offset(m_offset);
    }
    if (reversed) shape.negate();
    return shape;
}

void PCURVE::set_def(pcurve definition) {
    before_change();
    m_definition = std::move(definition);
    // Parts with whatever definition the caller's copy still shares, so that later changes on one
    // side don't show on the other.
    m_definition.unshare();
    m_index = 0;
    m_offset = {};
    // Lets go of the use of a CURVE that was referenced before.
    detail::hold(m_reference, {});
}

void PCURVE::set_def(CURVE* curve, int index, int, optional_ref<QEBpar_vec const> offset) {
    before_change();
    // Clears the curve of its own, so that only one of the two sources is ever filled; the other
    // set_def() does the reverse.
    m_definition = pcurve();
    m_index = index;
    m_offset = offset ? *offset : QEBpar_vec();
    detail::hold(m_reference, curve);
}

void PCURVE::negate() {
    before_change();
    // A reference is reversed by the sign of its index alone, 2 becoming -2 and back, and the
    // CURVE, which others may share, stays untouched.
    if (m_index == 0)
        m_definition.negate();
    else
        m_index = -m_index;
}

CURVE* PCURVE::reference() const { return m_index != 0 ? m_reference : nullptr; }

void PCURVE::fix_common(ENTITY** array, SCAN_TYPE scan) {
    entity_class::fix_common(array, scan);
    // Allows -2 to 2. The cast comes before abs() because the lowest int has no positive
    // counterpart in int; where long is wider, the result fits.
    if (std::abs(static_cast<long>(m_index)) > 2)
        detail::raise_bad_record("a pcurve on side " + std::to_string(m_index) + " of its curve");
}

// A reference moves with its CURVE. A curve of its own stays the same in (u, v); what moves is the surface that it lies
// on.
int PCURVE::apply_transform(QEBtransf const& transform, ENTITY_LIST& done, int, int) {
    return detail::transform_once(this, transform, done, [&] {
        // References stop here, as does a curve without a surface, and neither is marked as
        // changed.
        if (!m_definition.cur() || !m_definition.surf()) return;
        std::unique_ptr<surface> const moved(m_definition.surf()->copy_surf(transform));
        // The fit tolerance is a length in space and grows with the model: 0.001 under a factor of
        // 2 becomes 0.002. The (u, v) curve is copied as it is.
        pcurve shape(bs2_curve_copy(m_definition.cur()), m_definition.fitol() * transform.factor(), *moved);
        // The constructor was given only curve, tolerance and surface, so offset and direction
        // have to be carried over separately.
        shape.set_offset(m_definition.offset());
        if (m_definition.reversed()) shape.negate();
        set_def(shape);
    });
}

// Placements.

TRANSFORM::TRANSFORM(QEBtransf const& value) : m_value(value) {}

TRANSFORM& TRANSFORM::operator*=(QEBtransf const& then) {
    // Saves the old placement first, so that it can be given back if the block fails.
    before_change();
    m_value *= then;
    return *this;
}

WCS::WCS(QEBtransf const& to_model) : m_to_model(to_model) {}

// Its axes say directions: whatever scales the model leaves their length alone.
int WCS::apply_transform(QEBtransf const& transform, ENTITY_LIST& done, int, int) {
    return detail::transform_once(this, transform, done, [&] {
        before_change();
        QEBtransf now = m_to_model;
        now *= transform;
        // Only the sign of the scaling is kept: 3 becomes 1 and -2.5 becomes -1. The translation
        // is taken from the full product, so the origin still moves with the scaled model.
        m_to_model = QEBtransf(now.affine(), now.translation(), std::copysign(1.0, now.scaling()), now.rotate(),
                               now.reflect(), now.shear());
    });
}
