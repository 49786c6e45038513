#pragma once

#include <optional>

#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/edge.h"

#pragma GCC visibility push(default)

// An edge keeps its first part, up to the vertex; a new edge takes the rest. Each has a CURVE and traces of its own, of
// B-splines no more than its stretch, at the same parameters. Without a parameter the vertex point's foot counts. Raises
// when that is not inside the edge.
EDGE*   sg_split_edge_at_vertex(EDGE*, VERTEX*, double edge_param, optional_ref<ENTITY_LIST> new_coedges = NULL_REF, int = 0);
EDGE*   sg_split_edge_at_vertex(EDGE*, VERTEX*, optional_ref<ENTITY_LIST> new_coedges = NULL_REF, int = 0);   // both return the new edge
// At breaks of exactly this order, in every turn of a periodic curve.
outcome api_split_edge_at_disc(EDGE*, ENTITY_LIST& new_edges, int order, TolmOptions const* = nullptr);
outcome api_split_edges_at_poles(ENTITY*, TolmOptions const* = nullptr);
void    sg_split_edges_at_poles (ENTITY*);

// A face keeps the region of its first loop; new faces follow it in its shell. A line that misses the face or runs along its
// border changes nothing, and one across a band between two rings first joins these: the face count stays.
void    sg_split_face_at_parameter(FACE*, int is_u, double value,    // 1: along u = value, 0: along v = value
                                   bool opens = false);              // a closed face: an edge close by is as good as a cut
outcome api_split_face(FACE*, int is_u, int, double value, TolmOptions const* = nullptr);
// The same for a face and its surface. `pieces` lists all parts, the given face first.
outcome api_split_face_at_disc(FACE*, ENTITY_LIST& pieces, int order, TolmOptions const* = nullptr);
outcome api_split_periodic_faces(ENTITY*, TolmOptions const* = nullptr);
void    sg_split_periodic_faces (ENTITY*);

namespace detail {
struct singular_line;
std::optional<double> param_at_pole(EDGE const*, singular_line const&);      // where the edge leads over it, not where it ends there
VERTEX* vertex_for(EDGE const*, double edge_param);                  // a new one on the edge, of its kind; not linked yet
}

#pragma GCC visibility pop
