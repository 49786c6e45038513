#pragma once

#include "platform/kernel/runtime/optional_ref.h"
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

ENTITY_CLASS(APOINT);
class APOINT : public entity_class<APOINT, ENTITY> {
public:
    APOINT() = default;
    explicit APOINT(QEBposition const& position);
    QEBposition const& coords() const;
    void set_coords(QEBposition const& position);
};

ENTITY_CLASS(CURVE);
class CURVE : public entity_class<CURVE, ENTITY> {
public:
    CURVE() = default;                                      // without equation
    explicit CURVE(curve const& equation);
    curve const* equation() const;                          // null: none
    curve*       change_equation();                         // the same object, opened for change; null: none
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

ENTITY_CLASS(SURFACE);
class SURFACE : public entity_class<SURFACE, ENTITY> {
public:
    SURFACE() = default;
    explicit SURFACE(surface const& equation);
    surface const* equation() const;
    surface*       change_equation();
};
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
int SUR_is_spline(SURFACE const*);                          // 0 for null

ENTITY_CLASS(PCURVE);
class PCURVE : public entity_class<PCURVE, ENTITY> {
public:
    PCURVE() = default;                                     // empty
    explicit PCURVE(pcurve const& definition);
    PCURVE(CURVE* curve, int index, int = 0, optional_ref<QEBpar_vec const> offset = NULL_REF);
    pcurve equation(int reversed = 0) const;                // by value
    void   set_def(pcurve const& definition);
    void   set_def(CURVE* curve, int index, int = 0, optional_ref<QEBpar_vec const> offset = NULL_REF);
    void   negate();
    int    index() const;                                   // 0: a curve of its own; 1, 2: the CURVE's on that side; negative: reversed
    CURVE* reference() const;                               // null when index() is 0
};

ENTITY_CLASS(TRANSFORM);
class TRANSFORM : public entity_class<TRANSFORM, ENTITY> {
public:
    TRANSFORM() = default;                                  // identity
    explicit TRANSFORM(QEBtransf const&);
    TRANSFORM& operator*=(QEBtransf const& then);           // the old placement first
    QEBtransf const& value() const;
};
ENTITY_CLASS(WCS);
class WCS : public entity_class<WCS, ENTITY> {
public:
    WCS() = default;
    explicit WCS(QEBtransf const& to_model);
    QEBtransf const& to_model() const;
};

#pragma GCC visibility pop
