#pragma once

#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/transform.h"
#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/solid.h"

#pragma GCC visibility push(default)

// What hangs below an entity, and what it hangs on. The lists are added to, each entity once, in model order: loops from
// their start coedge, edges and vertices where a coedge first meets them, wires behind the faces. Upwards an edge or a
// vertex gives the faces, loops or wires that it belongs to. What is deleted reads as empty.
outcome api_get_lumps   (ENTITY* from, ENTITY_LIST& out, PAT_NEXT_TYPE = 0, TolmOptions const* = nullptr);
outcome api_get_shells  (ENTITY* from, ENTITY_LIST& out, PAT_NEXT_TYPE = 0, TolmOptions const* = nullptr);
outcome api_get_faces   (ENTITY* from, ENTITY_LIST& out, PAT_NEXT_TYPE = 0, TolmOptions const* = nullptr);
outcome api_get_loops   (ENTITY* from, ENTITY_LIST& out, PAT_NEXT_TYPE = 0, TolmOptions const* = nullptr);
outcome api_get_wires   (ENTITY* from, ENTITY_LIST& out, PAT_NEXT_TYPE = 0, TolmOptions const* = nullptr);
outcome api_get_coedges (ENTITY* from, ENTITY_LIST& out, PAT_NEXT_TYPE = 0, TolmOptions const* = nullptr);
outcome api_get_edges   (ENTITY* from, ENTITY_LIST& out, PAT_NEXT_TYPE = 0, TolmOptions const* = nullptr);
outcome api_get_vertices(ENTITY* from, ENTITY_LIST& out, PAT_NEXT_TYPE = 0, TolmOptions const* = nullptr);
void get_faces   (ENTITY* from, ENTITY_LIST& out, PAT_NEXT_TYPE = 0);
void get_edges   (ENTITY* from, ENTITY_LIST& out, PAT_NEXT_TYPE = 0);
void get_vertices(ENTITY* from, ENTITY_LIST& out, PAT_NEXT_TYPE = 0);
void sg_q_edges_around_vertex  (VERTEX*, ENTITY_LIST& out);
void sg_q_coedges_around_vertex(VERTEX*, ENTITY_LIST* out);

outcome     api_get_entity_id(ENTITY*, int& id, TolmOptions const* = nullptr);
QEBtransf   get_owner_transf(ENTITY*);                          // of the owning body; identity when none
int         is_closed_solid_body(ENTITY*);
int         is_wire_body(ENTITY*);
bool        is_planar_face(FACE const*), is_conical_face(FACE const*), is_cylindrical_face(FACE const*), is_spline_face(FACE const*);

QEBposition coedge_start_pos(COEDGE*, optional_ref<QEBtransf const> = NULL_REF);
QEBposition coedge_mid_pos  (COEDGE*, optional_ref<QEBtransf const> = NULL_REF);
QEBposition edge_start_pos  (EDGE*,   optional_ref<QEBtransf const> = NULL_REF);
QEBposition edge_end_pos    (EDGE*,   optional_ref<QEBtransf const> = NULL_REF);
void        sg_get_params   (EDGE*, double& start, double& end);  // CURVE parameters of the two vertices; a missing one: that end of the range
QEBunit_vector into_face    (COEDGE*, double edge_param, QEBposition const&, optional_ref<QEBtransf const> = NULL_REF);

namespace detail {
// Whether anything has changed since then that says how an edge lies on its faces, or where a face lies and ends. That may have,
// too, where a tolerance is measured: it follows what lies beside the face.
bool       shape_changed_since(EDGE const*, std::uint64_t moment);
bool       shape_changed_since(FACE const*, std::uint64_t moment);

BODY*      body_above(ENTITY*);                                   // null: none
TRANSFORM* copied_transform(BODY const*);                         // for another body at the same place; null: none

// Raises the general failure when edges, vertices or surfaces lie so far away, or nowhere, that lengths of QEBresabs can't be
// told there. Whoever works on such a body would be busy for hours: fits and searches grow with its size.
void       need_measures(ENTITY*);
}

#pragma GCC visibility pop
