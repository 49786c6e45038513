#pragma once

#include <algorithm>
#include <cstddef>
#include <numeric>
#include <utility>
#include <vector>

#include "platform/kernel/geometry/box.h"

namespace detail {

// Boxes by their place, so that a search looks only at what lies near. Whoever asks often makes it once.
//
//     box_tree const tree(boxes_of(faces));
//     tree.visit([&](QEBbox const& box) { return box >> point; }, [&](std::size_t i) { try_face(faces[i]); });
class box_tree {
public:
    explicit box_tree(std::vector<QEBbox> boxes) : m_boxes(std::move(boxes)), m_order(m_boxes.size())
    {
        std::iota(m_order.begin(), m_order.end(), std::size_t{0});
        if (!m_boxes.empty()) halve(0, 0, m_boxes.size());
    }

    QEBbox const& operator[](std::size_t i) const { return m_boxes[i]; }

    // Calls `found` with the index of each box for which `meets` holds; it must hold for every box round such a one.
    template<class Meets, class Found>
    void visit(Meets const& meets, Found const& found) const
    {
        if (!m_boxes.empty()) visit(meets, found, 0, 0, m_boxes.size());
    }

private:
    static constexpr std::size_t few = 8;                // are looked through faster than halved

    void halve(std::size_t node, std::size_t first, std::size_t last)
    {
        QEBbox bound;
        for (std::size_t i = first; i < last; ++i) bound |= m_boxes[m_order[i]];
        if (m_bounds.size() <= node) m_bounds.resize(node + 1);
        m_bounds[node] = bound;
        if (last - first <= few) return;

        QEBvector const size = bound.high() - bound.low();
        int const along = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
        std::size_t const middle = first + (last - first) / 2;
        std::nth_element(m_order.begin() + first, m_order.begin() + middle, m_order.begin() + last,
                         [&](std::size_t a, std::size_t b) { return m_boxes[a].low()[along] < m_boxes[b].low()[along]; });
        halve(2 * node + 1, first, middle);
        halve(2 * node + 2, middle, last);
    }

    template<class Meets, class Found>
    void visit(Meets const& meets, Found const& found, std::size_t node, std::size_t first, std::size_t last) const
    {
        if (!meets(m_bounds[node])) return;
        if (last - first <= few) {
            for (std::size_t i = first; i < last; ++i)
                if (meets(m_boxes[m_order[i]])) found(m_order[i]);
            return;
        }
        std::size_t const middle = first + (last - first) / 2;
        visit(meets, found, 2 * node + 1, first, middle);
        visit(meets, found, 2 * node + 2, middle, last);
    }

    std::vector<QEBbox>      m_boxes;
    std::vector<std::size_t> m_order;
    std::vector<QEBbox>      m_bounds;                   // round them all, round each half, each quarter ...
};

}
