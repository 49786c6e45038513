#pragma once

#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/curve.h"
#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/entity_class.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/entities/face.h"

#pragma GCC visibility push(default)

class COEDGE;
class EDGE;
class WIRE;
using EDGE_cvty = int;                                      // callers pass 9; nobody reads it

namespace detail { QEBinterval range_between(curve const&, QEBposition const& from, QEBposition const& to, bool one_vertex); }

ENTITY_CLASS(VERTEX);
class VERTEX : public entity_class<VERTEX, ENTITY> {
public:
    VERTEX();
    explicit VERTEX(APOINT* point);
    APOINT* geometry() const;                               void set_geometry(APOINT*, int = TRUE);
    EDGE*   edge(int i = 0) const;                          // i-th edge reference; null past the end
    bool    edge_linked(EDGE const* edge) const;
    void    add_edge(EDGE* edge);                           // at the end, each once
    void    delete_edge(EDGE* edge);                        // the later ones close up
    void    set_edge(EDGE* edge, int = TRUE);               // in place of the first; the others stay
    virtual double tolerance() const;                       // 0.0
    ENTITY* owner() const override;                         // its first living edge
};

ENTITY_CLASS(EDGE);
class EDGE : public entity_class<EDGE, ENTITY> {
public:
    EDGE();
    EDGE(VERTEX* start, VERTEX* end, CURVE* curve, int sense, EDGE_cvty = 9,
         optional_ref<QEBinterval const> range = NULL_REF); // also enters the vertices' references
    VERTEX* start() const;                                  void set_start(VERTEX*, int = TRUE);
    VERTEX* end() const;                                    void set_end(VERTEX*, int = TRUE);
    COEDGE* coedge() const;                                 void set_coedge(COEDGE*, int = TRUE);
    CURVE*  geometry() const;                               virtual void set_geometry(CURVE*, int = TRUE);
    int     sense() const;                                  virtual void set_sense(int, int = TRUE);    // 0 with the curve, 1 against
    bool    closed() const;

    QEBinterval param_range() const;                        // all parameters in the EDGE's direction
    double      start_param() const;
    double      end_param() const;
    void        set_param_range(optional_ref<QEBinterval const> range);

    QEBposition start_position() const;                     // the vertex's point
    QEBposition end_position() const;
    virtual QEBposition middle_position(int = TRUE) const;  // on the curve at half the range
    QEBposition position_at(double param) const;            // at a parameter of the EDGE; without a curve its start
    double         length(int = TRUE) const;                // 0.0 without a curve
    virtual double tolerance() const;                       // 0.0
    entity_box_container& boxes();
    ENTITY* owner() const override;                         // its first coedge
};

ENTITY_CLASS(COEDGE);
class COEDGE : public entity_class<COEDGE, ENTITY> {
public:
    COEDGE();
    COEDGE(EDGE* edge, int sense, COEDGE* previous = nullptr, COEDGE* next = nullptr);     // becomes edge->coedge()
    COEDGE* next() const;                                   void set_next(COEDGE*, int = 0, int = TRUE);
    COEDGE* previous() const;                               void set_previous(COEDGE*, int = 0, int = TRUE);
    COEDGE* partner() const;                                void set_partner(COEDGE*, int = TRUE);
    EDGE*   edge() const;                                   virtual void set_edge(EDGE*, int = TRUE);
    int     sense() const;                                  virtual void set_sense(int, int = TRUE);    // 0 with the edge, 1 against
    PCURVE* geometry() const;                               virtual void set_geometry(PCURVE*, int = TRUE);
    ENTITY* owner() const override;                         void set_owner(ENTITY*, int = TRUE);        // a LOOP or a WIRE
    LOOP*   loop() const;                                   void set_loop(LOOP*, int = TRUE);           // null in a wire
    WIRE*   wire() const;                                   void set_wire(WIRE*, int = TRUE);           // null in a loop
    VERTEX* start() const;                                  // in the coedge's direction, and so below
    VERTEX* end() const;
    virtual QEBinterval param_range() const;
    virtual QEBposition start_position() const;
    virtual QEBposition end_position() const;
    void    lose() override;
};

#pragma GCC visibility pop
