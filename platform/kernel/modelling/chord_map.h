#pragma once

#include <array>
#include <cstddef>
#include <span>
#include <vector>

#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/modelling/loops.h"

#pragma GCC visibility push(default)

namespace detail {
// The chords of a face's polygons by their place in the (u, v) plane. Whoever asks about many points of one face makes it
// once: each search then looks only at what lies near its point.
class chord_map {
public:
    struct chord {                                               // from this corner to the one after it
        ps_polygon const* polygon;
        std::size_t       corner;
        bool is_curved() const { return polygon->on_coedge(corner) && polygon->is_curved(corner); }
    };
    explicit chord_map(std::span<ps_polygon const>);             // they must outlive it

    std::span<ps_polygon const> polygons() const { return m_polygons; }
    bool               along_u() const { return m_along_u; }     // the direction that leads across the loops that turn
    std::size_t        count() const { return m_chords.size(); }
    QEBpar_vec         extent() const;                           // of them all; a whole period at most
    // What comes within this reach of the point or of its copies whole periods away, in the polygons' order.
    std::vector<chord> near(QEBpar_pos const&, QEBpar_vec const& reach) const;

    // How far a curved coedge may leave the way between two of its points. One direction of the plane may count in angles
    // and the other in lengths, so its length alone does not tell.
    static double reach(QEBpar_vec const& way, double bend) { return 0.25 * way.len() + 2.0 * bend; }

private:
    struct box { std::array<double, 2> low, high; std::size_t chord; };
    void halve(std::size_t node, std::size_t first, std::size_t last);
    void find(box const& window, std::size_t node, std::size_t first, std::size_t last, std::vector<std::size_t>& found) const;

    std::span<ps_polygon const> m_polygons;
    bool                  m_along_u;
    std::array<double, 2> m_periods{};
    std::vector<chord>    m_chords;
    std::vector<box>      m_boxes;                               // halved by where they start, again and again
    std::vector<box>      m_bounds;                              // round them all, round each half, each quarter ...
};

int side_of(chord_map const&, QEBposition const&, QEBpar_pos const&);    // a point_containment value
}

#pragma GCC visibility pop
