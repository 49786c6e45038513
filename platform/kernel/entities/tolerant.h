#pragma once

#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/entities/entity_class.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/entities/edge.h"

#pragma GCC visibility push(default)

ENTITY_CLASS(TVERTEX);
class TVERTEX : public entity_class<TVERTEX, VERTEX> {
public:
    TVERTEX();
    explicit TVERTEX(APOINT* point, double tolerance = 0.0);
    double tolerance() const override;
    void   set_tolerance(double tolerance, int = 0);
    void   set_update(int on);                              // 1: compute at the next query
};

ENTITY_CLASS(TEDGE);
class TEDGE : public entity_class<TEDGE, EDGE> {
public:
    using entity_class::entity_class;                       // made like an EDGE
    double tolerance() const override;
    void   set_tolerance(double tolerance, int = 0);
    void   set_update(int on);
};

ENTITY_CLASS(TCOEDGE);
class TCOEDGE : public entity_class<TCOEDGE, COEDGE> {
public:
    using entity_class::entity_class;                       // made like a COEDGE
    QEBinterval param_range() const override;               // its own; until set, the edge's in its direction
    void        set_param_range(QEBinterval const&);        // an empty one: not set any more
    void        set_edge(EDGE*, int = TRUE) override;       // forgets range and 3-D curve
    CURVE*      get_3D_curve();                             // runs with the COEDGE; null: none
    void        set_3D_curve(CURVE*);                       // null: made anew at the next request
    void        set_sense(int, int = TRUE) override;
    QEBposition start_position() const override;            // ends of the 3-D curve, which may lie off the vertices
    QEBposition end_position() const override;
};

#pragma GCC visibility pop
