#pragma once

#include <vector>

#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/geometry/curve.h"
#include "platform/kernel/geometry/surface.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/solid.h"

#pragma GCC visibility push(default)

// New edges, faces and bodies. The curves and surfaces given are copied; the edges and faces given are taken over as they are.
outcome api_make_edge_from_curve(curve const*, EDGE*& out, TolmOptions const* = nullptr);
// One wire body; the edges must hang together, ends within QEBresabs become one vertex.
outcome api_make_ewire (int n, EDGE* edges[], BODY*& out, TolmOptions const* = nullptr);
// One body for each connected set. Edges leave the wire that they are in. tolm_discard releases the array.
outcome api_make_ewires(int n, EDGE* edges[], int& count, BODY**& bodies, TolmOptions const* = nullptr);
// A lump round these faces, in a new body or as one more of `add_to`. Nothing is sewn, oriented or checked.
outcome api_mk_by_faces(BODY* add_to, int n, FACE* faces[], BODY*& out, TolmOptions const* = nullptr);
// A rectangle round the point; without a normal it lies level.
outcome api_face_plane (QEBposition const& centre, double width, double height, QEBunit_vector const* normal, FACE*& out, TolmOptions const* = nullptr);
// The boundary curves replace the iso-lines at low v, high u, high v and low u, each in the direction of its parameter.
FACE*   make_face_spline(surface const&, optional_ref<curve const> = NULL_REF, optional_ref<curve const> = NULL_REF,
                         optional_ref<curve const> = NULL_REF, optional_ref<curve const> = NULL_REF,
                         optional_ref<QEBpar_box const> = NULL_REF);

namespace detail {
PCURVE* straight_pcurve(surface const&, QEBpar_pos const& from, QEBpar_pos const& to, QEBinterval const& over);
struct loop_side { EDGE* edge; int sense; };
LOOP*   make_loop(std::vector<loop_side> const&);                // new coedges, which join the partners of their edges
BODY*   body_of(SHELL*);                                         // a new lump and a new body round it
}

#pragma GCC visibility pop
