#pragma once

#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/solid.h"

#pragma GCC visibility push(default)

// Deletion goes downwards: an edge goes with its last coedge, a vertex with its last edge; what something else still uses
// stays. It is the same behind lose() of every entity with parts. What is deleted already is deleted successfully.
outcome api_del_entity(ENTITY*, TolmOptions const* = nullptr);
outcome api_delent    (ENTITY*, TolmOptions const* = nullptr);                  // the same service
outcome api_del_entity_list(ENTITY_LIST const&, TolmOptions const* = nullptr);
outcome api_unhook_face(FACE*, BODY*& out, TolmOptions const* = nullptr);       // into a body of its own, with edges of its own
outcome api_remove_face(FACE*, TolmOptions const* = nullptr);                   // out of its body and deleted
void    sg_remove_face_from_body(FACE*, int = 1);                               // the same, raising
void    kf(FACE*, int = 1);                                                     // without its edges: they stay with the neighbours
outcome api_reverse_face(FACE*, TolmOptions const* = nullptr);
outcome api_reverse_body(BODY*, TolmOptions const* = nullptr);
void    reverse_loop(LOOP*);                                                    // turns the coedges; twice gives the first state
void    reverse_loops(FACE*);                                                   // all of them: on most surfaces it is inside out then
void    set_periphery_first_loop(FACE*);
void    extract_loop(LOOP*, int = 0);                                           // out of its face, whole
void    remove_loop (LOOP*);                                                    // out of its face and deleted
void    sort_coedges(EDGE*);                                                    // partners by their angle about the edge at its middle

namespace detail {
VERTEX* twin(VERTEX const*);                                                    // of the same kind at the same place, with the attributes
EDGE*   twin(EDGE const*, VERTEX* start, VERTEX* end);                          // on a curve of its own, without coedges
void    move_to (EDGE* twin, COEDGE*);                                          // onto an edge of the same shape; a TCOEDGE keeps range and 3-D curve
}

#pragma GCC visibility pop
