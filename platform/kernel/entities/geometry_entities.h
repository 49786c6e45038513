#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <tuple>
#include <utility>
#include <vector>

#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/geometry/transform.h"
#include "platform/kernel/geometry/curve.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/surface.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/pcurve.h"
#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/entity_class.h"

#pragma GCC visibility push(default)

// Points, curves and surfaces as entities. APOINT, CURVE, SURFACE and PCURVE may be shared: whoever names one in a field
// counts as a use, and the last use that goes takes it along.
//
// An entity keeps a copy of the equation that it was made with. equation() shows it; change_equation() opens it for change,
// so that the change stays with this entity and is undone with its block. It never changes the kind.
// Change it at once: what somebody asks of an edge or a face in between may be kept, and then doesn't hear of what follows.

namespace detail {
inline curve*   copy_shape(curve const& shape)   { return shape.copy_curve(); }
inline surface* copy_shape(surface const& shape) { return shape.copy_surf(); }
std::uint64_t   next_shape_version();

// A curve or surface owned as a value.
//
// Saved states copy it like any field. When one is given back, the shape is exchanged only if it was opened since: callers
// hold what equation() gave them across blocks that fail, and mostly nothing but a use count has changed there.
template <class Shape>
class held {
public:
    held() = default;
    explicit held(Shape const& shape) : m_shape(copy_shape(shape)) { open(); }
    held(held const& other) : m_shape(other.copied()), m_version(other.m_version) {}
    held& operator=(held const& other)
    {
        if (m_version != other.m_version) m_shape = other.copied();
        m_version = other.m_version;
        return *this;
    }
    held& operator=(held&& other) noexcept                  // given back after a failure: there may be no memory for copies
    {
        if (m_version != other.m_version) m_shape = std::move(other.m_shape);
        m_version = other.m_version;
        return *this;
    }
    Shape const* get() const { return m_shape.get(); }
    std::uint64_t version() const { return m_version; }     // which copies share, until one is opened
    Shape*       open()                                     // with a definition that nobody shares; null: none
    {
        m_version = next_shape_version();
        if (m_shape) m_shape->unshare();
        return m_shape.get();
    }
    void unshare() { open(); }
    void take(Shape* shape)                                 // owns it from now on
    {
        m_shape.reset(shape);
        open();
    }
private:
    std::unique_ptr<Shape> copied() const { return std::unique_ptr<Shape>(m_shape ? copy_shape(*m_shape) : nullptr); }

    std::unique_ptr<Shape> m_shape;
    std::uint64_t          m_version = 0;
};
}
void write_fields(detail::held<curve> const&);      void read_fields(detail::held<curve>&);
void write_fields(detail::held<surface> const&);    void read_fields(detail::held<surface>&);
void write_fields(pcurve const&);                   void read_fields(pcurve&);

// What CURVE and SURFACE have in common.
template <class Self, class Shape>
class shape_entity : public entity_class<Self, ENTITY> {
public:
    shape_entity() = default;                               // without equation
    explicit shape_entity(Shape const& equation) : m_equation(equation) {}
    Shape const*  equation() const { return m_equation.get(); }     // null: none
    Shape*        change_equation();                        // the same object, opened for change; null: none
    std::uint64_t version() const { return m_equation.version(); }
    int  is_use_counted() const override { return 1; }
    int  apply_transform(QEBtransf const&, ENTITY_LIST& done, int, int) override;
    void fix_common(ENTITY** array, SCAN_TYPE);
    static constexpr auto fields() { return std::tuple(value_field("equation", &shape_entity::m_equation)); }
private:
    detail::held<Shape> m_equation;
};

ENTITY_CLASS(APOINT);
class APOINT : public entity_class<APOINT, ENTITY> {
public:
    APOINT() = default;
    explicit APOINT(QEBposition const& position);
    QEBposition const& coords() const { return m_coords; }
    void set_coords(QEBposition const& now) { change(m_coords, now); }  // moves all vertices on it
    int  is_use_counted() const override { return 1; }
    int  apply_transform(QEBtransf const&, ENTITY_LIST& done, int, int) override;
    static constexpr auto fields() { return std::tuple(value_field("coords", &APOINT::m_coords)); }
private:
    QEBposition m_coords;
};

ENTITY_CLASS(SURFACE);
ENTITY_CLASS(CURVE);
class CURVE : public shape_entity<CURVE, curve> {
public:
    using shape_entity::shape_entity;

    // How far a stretch lies off a surface takes long to find. What was noted holds until one of both shapes is opened.
    std::optional<double> known_gap(SURFACE const*, QEBinterval const& range) const;
    void                  note_gap (SURFACE const*, QEBinterval const& range, double gap) const;
private:
    struct gap_from { std::uint64_t curve, surface; QEBinterval range; double gap; };      // versions of both shapes
    mutable std::shared_ptr<std::vector<gap_from> const> m_gaps;         // of the last few: null for most
};
ENTITY_CLASS(STRAIGHT);
ENTITY_CLASS(ELLIPSE);
ENTITY_CLASS(INTCURVE);
ENTITY_CLASS(DEGENERATE);
class STRAIGHT   : public entity_class<STRAIGHT, CURVE>   { public: STRAIGHT() = default;   explicit STRAIGHT(straight const&); };
class ELLIPSE    : public entity_class<ELLIPSE, CURVE>    { public: ELLIPSE() = default;    explicit ELLIPSE(ellipse const&); };
class INTCURVE   : public entity_class<INTCURVE, CURVE>   { public: INTCURVE() = default;   explicit INTCURVE(intcurve const&); };
class DEGENERATE : public entity_class<DEGENERATE, CURVE> { public: DEGENERATE() = default; explicit DEGENERATE(degenerate_curve const&); };
CURVE* make_curve(curve const& equation);

class SURFACE : public shape_entity<SURFACE, surface> { using shape_entity::shape_entity; };
ENTITY_CLASS(PLANE);
ENTITY_CLASS(CONE);                                         // cylinders too
ENTITY_CLASS(SPHERE);
ENTITY_CLASS(TORUS);
ENTITY_CLASS(SPLINE);
class PLANE  : public entity_class<PLANE, SURFACE>  { public: PLANE() = default;  explicit PLANE(plane const&); };
class CONE   : public entity_class<CONE, SURFACE>   { public: CONE() = default;   explicit CONE(cone const&); };
class SPHERE : public entity_class<SPHERE, SURFACE> { public: SPHERE() = default; explicit SPHERE(sphere const&); };
class TORUS  : public entity_class<TORUS, SURFACE>  { public: TORUS() = default;  explicit TORUS(torus const&); };
class SPLINE : public entity_class<SPLINE, SURFACE> { public: SPLINE() = default; explicit SPLINE(spline const&); };
SURFACE* make_surface(surface const& equation);
extern template class shape_entity<CURVE, curve>;
extern template class shape_entity<SURFACE, surface>;
int SUR_is_spline(SURFACE const*);                          // 0 for null

// The trace of a coedge in the (u, v) plane of its face's surface: a 2-D curve of its own, or one that a CURVE carries for
// the surface on its first or second side. Such a reference holds a use of the CURVE.
ENTITY_CLASS(PCURVE);
class PCURVE : public entity_class<PCURVE, ENTITY> {
public:
    PCURVE() = default;                                     // empty
    explicit PCURVE(pcurve definition);
    PCURVE(CURVE* curve, int index, int = 0, optional_ref<QEBpar_vec const> offset = NULL_REF);
    pcurve equation(int reversed = 0) const;                // by value
    void   set_def(pcurve definition);
    void   set_def(CURVE* curve, int index, int = 0, optional_ref<QEBpar_vec const> offset = NULL_REF);
    void   negate();
    int    index() const { return m_index; }                // 0: a curve of its own; 1, 2: the CURVE's on that side; negative: reversed
    CURVE* reference() const;                               // null when index() is 0
    int  is_use_counted() const override { return 1; }
    int  apply_transform(QEBtransf const&, ENTITY_LIST& done, int, int) override;
    void fix_common(ENTITY** array, SCAN_TYPE);
    static constexpr auto fields()
    {
        return std::tuple(value_field("definition", &PCURVE::m_definition), used_field("curve", &PCURVE::m_reference),
                          value_field("index", &PCURVE::m_index), value_field("offset", &PCURVE::m_offset));
    }
private:
    pcurve     m_definition;                                // of its own
    CURVE*     m_reference = nullptr;
    int        m_index     = 0;
    QEBpar_vec m_offset;                                    // beside the reference's
};

ENTITY_CLASS(TRANSFORM);
class TRANSFORM : public entity_class<TRANSFORM, ENTITY> {
public:
    TRANSFORM() = default;                                  // identity
    explicit TRANSFORM(QEBtransf const&);
    TRANSFORM& operator*=(QEBtransf const& then);           // the old placement first
    QEBtransf const& value() const { return m_value; }
    static constexpr auto fields() { return std::tuple(value_field("value", &TRANSFORM::m_value)); }
private:
    QEBtransf m_value;
};
ENTITY_CLASS(WCS);
class WCS : public entity_class<WCS, ENTITY> {
public:
    WCS() = default;
    explicit WCS(QEBtransf const& to_model);
    QEBtransf const& to_model() const { return m_to_model; }
    int apply_transform(QEBtransf const&, ENTITY_LIST& done, int, int) override;
    static constexpr auto fields() { return std::tuple(value_field("to_model", &WCS::m_to_model)); }
private:
    QEBtransf m_to_model;
};

#pragma GCC visibility pop
