/*
 * Turns lists of corners in a surface's parameters into a face, with a loop for each list and an
 * edge for each side. The vertices of a list are made before its edges so that sides that meet
 * share one, and the edges are settled together once the face stands.
 */
#pragma once

#include <memory>
#include <vector>

#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/geometry/quadric.h"
#include "tests/support/sample_bodies.h"
#include "tests/support/shaping.h"

// A face with a loop through each of these lists of corners. But on a plane, each side runs along u or v.
inline FACE* make_outlines(surface const& ground, std::vector<std::vector<QEBpar_pos>> const& outlines) {
    std::vector<std::vector<detail::loop_side>> loops;
    std::vector<EDGE*> edges;
    for (std::vector<QEBpar_pos> const& corners : outlines) {
        std::vector<VERTEX*> ends;
        for (QEBpar_pos const& corner : corners) ends.push_back(vertex_at(ground.eval_position(corner)));
        loops.emplace_back();
        for (std::size_t i = 0; i < corners.size(); ++i) {
            // The last side leads back to the first corner, so a list doesn't repeat it: of 4
            // corners, i = 3 gives next = 0.
            std::size_t const next = (i + 1) % corners.size();
            QEBpar_pos const from = corners[i], to = corners[next];
            // The comparison is exact. A side along v has to repeat the very same u, or it is
            // taken for one along u.
            std::unique_ptr<curve> const way(from.u == to.u ? ground.v_param_line(from.u) : ground.u_param_line(from.v));
            // Where the parameters fall, the edge runs against its curve: from (2, 1) to (0, 1), 3
            // > 1 gives 1.
            edges.push_back(is_plane(&ground) ? line_between(ends[i], ends[next])
                                              : new EDGE(ends[i], ends[next], make_curve(*way), from.u + from.v > to.u + to.v));
            loops.back().push_back({edges.back(), 0});
        }
    }
    FACE* const face = make_face(ground, loops, ground.left_handed());
    settle_ends(edges);
    return face;
}
