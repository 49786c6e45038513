#pragma once

#include <optional>
#include <tuple>

#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/entities/entity_class.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/entities/edge.h"

#pragma GCC visibility push(default)

// Vertices and edges whose geometry meets only within a tolerance of their own, and the coedges of such edges, each with its
// own 3-D curve on its own face. All of them are their plain classes too: is_EDGE holds for a TEDGE.
//
// A tolerance is set, or marked to be measured: then the first query finds it, and keeps it beside the model, which queries
// leave as it is.
template <class Self, class Parent>
class tolerant_entity : public entity_class<Self, Parent> {
public:
    using entity_class<Self, Parent>::entity_class;
    double tolerance() const override;
    void   set_tolerance(double tolerance, int = 0);
    void   set_update(int on);                              // 1: measured at the next query; 0: stays what it is now
    bool   is_measured() const { return m_update; }
    void   scale_tolerance(double factor);                  // with the shape around it; a mark stays
    static constexpr auto fields()
    {
        return std::tuple(value_field("tolerance", &tolerant_entity::m_tolerance), value_field("update", &tolerant_entity::m_update));
    }
protected:
    double m_tolerance = 0.0;
private:
    struct measured { double value; unsigned undone; };     // an undo may have moved what was measured
    bool known() const { return m_measured && m_measured->undone == detail::undo_count(); }

    bool                            m_update = false;
    mutable std::optional<measured> m_measured;             // of a marked one
};

ENTITY_CLASS(TVERTEX);
class TVERTEX : public tolerant_entity<TVERTEX, VERTEX> {
public:
    TVERTEX() = default;
    explicit TVERTEX(APOINT* point, double tolerance = 0.0);
};

ENTITY_CLASS(TEDGE);
class TEDGE : public tolerant_entity<TEDGE, EDGE> {
public:
    using tolerant_entity::tolerant_entity;                 // made like an EDGE
};

extern template class tolerant_entity<TVERTEX, VERTEX>;
extern template class tolerant_entity<TEDGE, EDGE>;

ENTITY_CLASS(TCOEDGE);
class TCOEDGE : public entity_class<TCOEDGE, COEDGE> {
public:
    using entity_class::entity_class;                       // made like a COEDGE
    QEBinterval param_range() const override;               // its own; until set, the edge's in its direction
    void        set_param_range(QEBinterval const&);        // an empty one: not set any more
    void        set_edge(EDGE*, int = TRUE) override;       // forgets range and 3-D curve
    CURVE*      get_3D_curve();                             // runs with the COEDGE, made at the first request; null: none
    CURVE*      made_3D_curve() const { return m_3D_curve; }    // null: not made yet, and still the same as the edge's
    void        set_3D_curve(CURVE*);                       // null: made anew at the next request
    void        set_sense(int, int = TRUE) override;
    QEBposition start_position() const override;            // ends of the 3-D curve, which may lie off the vertices
    QEBposition end_position() const override;

    static constexpr auto fields()
    {
        return std::tuple(value_field("range", &TCOEDGE::m_range), used_field("3D-curve", &TCOEDGE::m_3D_curve));
    }
private:
    std::optional<QEBposition> point_at(double param) const;            // of the 3-D curve, made or not; none without a curve

    std::optional<QEBinterval> m_range;
    CURVE*                     m_3D_curve = nullptr;
};

#pragma GCC visibility pop
