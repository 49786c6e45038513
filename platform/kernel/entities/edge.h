#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <tuple>
#include <vector>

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

namespace detail {
struct edge_fit {                                           // how an edge runs on its faces
    double        gap = 0.0;                                // the farthest that it is off them
    bool          along_traces = false;                     // it keeps to its traces within QEBresabs, if it has any
    std::uint64_t moment = 0;                               // when this was found; 0: never
};
edge_fit fit_of(EDGE const*);                               // kept until something changes that it rests on
QEBinterval range_between(curve const&, QEBposition const& from, QEBposition const& to, bool one_vertex);
void        settle_copied_vertices(std::vector<ENTITY*> const& copies);      // names edges that were copied in place of those that were not
}

// A corner. It names one edge of each fan of edges that meets there; naming every edge is sound as well.
ENTITY_CLASS(VERTEX);
class VERTEX : public entity_class<VERTEX, ENTITY> {
public:
    VERTEX() = default;
    explicit VERTEX(APOINT* point);
    APOINT* geometry() const { return m_point; }            void set_geometry(APOINT*, int = TRUE);
    EDGE*   edge(int i = 0) const;                          // i-th edge reference; null past the end
    bool    edge_linked(EDGE const* edge) const;
    void    add_edge(EDGE* edge);                           // at the end, each once
    void    delete_edge(EDGE* edge);                        // the later ones close up
    void    set_edge(EDGE* edge, int = TRUE);               // in place of the first; the others stay
    void    set_edges(std::vector<EDGE*> edges);            // these and no others, each once
    virtual double tolerance() const;                       // 0.0
    ENTITY* owner() const override;                         // its first living edge
    int     apply_transform(QEBtransf const&, ENTITY_LIST& done, int, int) override;        // moves its point

    void fix_common(ENTITY** array, SCAN_TYPE);
    static constexpr auto fields()
    {
        return std::tuple(link_field("edge", &VERTEX::m_edges), used_field("point", &VERTEX::m_point));
    }
private:
    friend void detail::settle_copied_vertices(std::vector<ENTITY*> const& copies);
    std::vector<EDGE*> m_edges;
    APOINT*            m_point = nullptr;
};

// A stretch of a curve between two vertices, for all faces that meet there; each of them has a COEDGE on it.
//
// Its parameters run in its own direction: t is the curve's t, or the curve's -t when the sense is 1. Without a stored
// range param_range() works one out from the vertices, anew whenever they or the curve have moved.
ENTITY_CLASS(EDGE);
class EDGE : public entity_class<EDGE, ENTITY> {
public:
    EDGE() = default;
    EDGE(VERTEX* start, VERTEX* end, CURVE* curve, int sense, EDGE_cvty = 9,
         optional_ref<QEBinterval const> range = NULL_REF); // also enters the vertices' references
    VERTEX* start() const { return m_start; }               void set_start(VERTEX*, int = TRUE);
    VERTEX* end() const { return m_end; }                   void set_end(VERTEX*, int = TRUE);
    COEDGE* coedge() const { return m_coedge; }             void set_coedge(COEDGE* now, int = TRUE) { change(m_coedge, now); }
    CURVE*  geometry() const { return m_curve; }            virtual void set_geometry(CURVE*, int = TRUE);
    int     sense() const { return m_sense; }               virtual void set_sense(int, int = TRUE);    // 0 with the curve, 1 against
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

    void copy_common(ENTITY_LIST&, EDGE const* from, pointer_map*, int, SCAN_TYPE);
    static constexpr auto fields()
    {
        return std::tuple(part_field("start", &EDGE::m_start), part_field("end", &EDGE::m_end), link_field("coedge", &EDGE::m_coedge),
                          used_field("curve", &EDGE::m_curve), value_field("sense", &EDGE::m_sense), value_field("range", &EDGE::m_range));
    }
protected:
    void empty_links() override;                            // start() and end() stay
private:
    friend detail::edge_fit detail::fit_of(EDGE const*);
    // What the last request without a stored range found, and all that it depended on.
    struct worked_out {
        QEBinterval range, curve_range;
        QEBposition from, to, low_point, high_point;
        bool        one_vertex;
    };
    void        replace_end(VERTEX*& end, VERTEX* now);
    QEBinterval range_from_vertices() const;                // of the curve

    VERTEX*                                   m_start  = nullptr;
    VERTEX*                                   m_end    = nullptr;
    COEDGE*                                   m_coedge = nullptr;
    CURVE*                                    m_curve  = nullptr;
    int                                       m_sense  = 0;
    std::optional<QEBinterval>                m_range;
    mutable std::shared_ptr<worked_out const> m_worked_out; // apart: most edges have a range
    mutable detail::edge_fit                  m_fit;
    entity_box_container                      m_boxes;
};

// One use of an edge, by a loop or a wire. Coedges form rings twice: next and previous round their loop, partner round
// their edge.
ENTITY_CLASS(COEDGE);
class COEDGE : public entity_class<COEDGE, ENTITY> {
public:
    COEDGE() = default;
    COEDGE(EDGE* edge, int sense, COEDGE* previous = nullptr, COEDGE* next = nullptr);     // becomes edge->coedge()
    COEDGE* next() const { return m_next; }                 void set_next(COEDGE* now, int = 0, int = TRUE) { change(m_next, now); }
    COEDGE* previous() const { return m_previous; }         void set_previous(COEDGE* now, int = 0, int = TRUE) { change(m_previous, now); }
    COEDGE* partner() const { return m_partner; }           void set_partner(COEDGE* now, int = TRUE) { change(m_partner, now); }
    EDGE*   edge() const { return m_edge; }                 virtual void set_edge(EDGE* now, int = TRUE) { change(m_edge, now); }
    int     sense() const { return m_sense; }               virtual void set_sense(int now, int = TRUE) { change(m_sense, now); }  // 0 with the edge, 1 against
    PCURVE* geometry() const { return m_pcurve; }           virtual void set_geometry(PCURVE*, int = TRUE);
    ENTITY* owner() const override;                         void set_owner(ENTITY* now, int = TRUE) { change(m_owner, now); }  // a LOOP or a WIRE
    LOOP*   loop() const;                                   void set_loop(LOOP*, int = TRUE);           // null in a wire
    WIRE*   wire() const;                                   void set_wire(WIRE*, int = TRUE);           // null in a loop

    // In the coedge's direction.
    VERTEX* start() const { return !m_edge ? nullptr : m_sense ? m_edge->end() : m_edge->start(); }
    VERTEX* end() const   { return !m_edge ? nullptr : m_sense ? m_edge->start() : m_edge->end(); }
    virtual QEBinterval param_range() const;
    virtual QEBposition start_position() const;
    virtual QEBposition end_position() const;

    void    lose() override;
    void copy_common(ENTITY_LIST&, COEDGE const* from, pointer_map*, int, SCAN_TYPE);
    static constexpr auto fields()
    {
        return std::tuple(next_field("next", &COEDGE::m_next), next_field("previous", &COEDGE::m_previous),
                          link_field("partner", &COEDGE::m_partner), part_field("edge", &COEDGE::m_edge),
                          value_field("sense", &COEDGE::m_sense), used_field("pcurve", &COEDGE::m_pcurve),
                          link_field("owner", &COEDGE::m_owner));
    }
private:
    COEDGE* m_next     = nullptr;
    COEDGE* m_previous = nullptr;
    COEDGE* m_partner  = nullptr;
    EDGE*   m_edge     = nullptr;
    int     m_sense    = 0;
    PCURVE* m_pcurve   = nullptr;
    ENTITY* m_owner    = nullptr;
};

#pragma GCC visibility pop
