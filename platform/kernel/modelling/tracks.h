#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/geometry/curve.h"
#include "platform/kernel/geometry/surface.h"
#include "platform/kernel/geometry/pcurve.h"
#include "platform/kernel/bspline/parameter_lines.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"

#pragma GCC visibility push(default)

namespace detail {
// An edge in space.
curve const* shape_of(EDGE const*);                  // null for an edge without curve and for one that is a single point
struct edge_foot { double distance, edge_param; };
bool         is_point(EDGE const*);                  // it has one vertex, and no curve or one without extent
std::unique_ptr<curve> curve_along(COEDGE*);         // a copy that runs over coedge_range() in the coedge's direction; or null
edge_foot nearest_on_edge(EDGE const*, QEBposition const&);      // between its ends; without a curve its vertex

// What an edge runs along, also one that is a single point. What a face, or the face of a coedge, lies on. Null without one.
curve const*   curve_of(EDGE const*);
surface const* surface_of(FACE const*);
surface const* surface_of(COEDGE const*);

// The (u, v) plane of a surface. A closed direction counts as periodic here: both ends are one line.
QEBpar_vec periods_of(surface const&);               // 0: neither
QEBpar_vec whole_periods(QEBpar_vec const& way, QEBpar_vec const& periods);      // the nearest sum of periods
QEBpar_pos home_of(QEBpar_pos const&, surface const&);         // the copy within its range, beyond which not every surface goes on
bool       covers_turn(QEBinterval const&, double period);     // up to rounding; false without a period
int        material_side(FACE const*);               // 1: material lies left of the coedges in this plane, -1: right

double distance_from_chord(QEBpar_pos const&, QEBpar_pos const& a, QEBpar_pos const& b, QEBpar_vec const& scale = {1.0, 1.0});
double bend_of(QEBpar_pos const& a, QEBpar_pos const& middle, QEBpar_pos const& b);     // from halfway between a and b to the middle

bool is_whole(surface const&);                       // without a border of its own: each end closes or is a point

// A coedge as it runs over a surface: by its pcurve when it has one, else by the feet of its curve.
//
// Parameters are the coedge's own, ascending over range(). At a pole the free coordinate is the one with
// which the coedge arrives there, so a meridian stays straight up to its end.
class coedge_track {
public:
    coedge_track(COEDGE*, surface const&);
    coedge_track(COEDGE*, surface const&, std::vector<singular_line> const&,
                 optional_ref<QEBpar_vec const> periods = NULL_REF);     // of many on one surface: both are worked out once
    COEDGE*            coedge() const { return m_coedge; }
    bool               is_point() const { return detail::is_point(m_coedge->edge()); }
    bool               has_pcurve() const { return m_pcurve.cur(); }     // which leads over seams by itself
    QEBinterval const& range() const { return m_range; }
    double             edge_param(double t) const { return m_runs_back ? -t : t; }
    QEBposition        position(double t) const;
    QEBpar_pos         at(double t, optional_ref<QEBpar_pos const> near = NULL_REF) const;     // the copy nearest to `near`
    int                pieces() const;               // samples that show its shape; 1: surely straight in (u, v)
    int                telling_pieces() const;       // those that show whether it is straight there
private:
    struct flat_conic { QEBpar_pos centre; QEBpar_vec at_0, at_quarter; double offset; };

    QEBpar_pos foot(double t, optional_ref<QEBpar_pos const> near) const;

    COEDGE*                    m_coedge;
    bool                       m_runs_back;          // against its edge
    surface const&             m_surface;
    std::vector<singular_line> m_poles;
    QEBpar_vec                 m_periods;
    curve const*               m_curve = nullptr;
    bool                       m_against = false;    // the curve runs against the coedge
    pcurve                     m_pcurve;
    std::optional<flat_conic>  m_conic;              // on a plane a conic is one in its parameters, too
    QEBinterval                m_range;
};
// The one at which the coedge starts or ends and the next one goes on, at these parameters; null: that is elsewhere.
singular_line const* line_at_end(std::vector<singular_line> const&, coedge_track const&, bool at_end, QEBpar_pos const&);
}

#pragma GCC visibility pop
