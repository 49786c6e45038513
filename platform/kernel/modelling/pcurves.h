#pragma once

#include <initializer_list>

#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/modelling/loops.h"

#pragma GCC visibility push(default)

// The 2-D curves of coedges. Faces on splines have them, and tolerant coedges everywhere. Those that exist stay as they are,
// right or wrong: who wants new ones removes the old ones first.
void    sg_rm_pcurves_from_entity(ENTITY*, int keep_tolerant = 0, int = 1, int = 1);
void    sg_add_pcurves_to_entity (ENTITY*, int = 1);
void    sg_add_pcurve_to_coedge  (COEDGE*, int = 0, int boundary_type = 0, int = 0, int = 1);
outcome api_simplify_pcurve(COEDGE*, double tol, TolmOptions const* = nullptr);
void    stch_fix_coedge_pcurve_form(COEDGE*);

namespace detail {
// Without a loop it goes on from the previous coedge's pcurve: this one, where that has none yet.
PCURVE* make_pcurve(COEDGE*, ps_polygon const* loop, PCURVE const* previous = nullptr);
// A surface that closes without a period is there on both sides of its seam, u or v, and no trace leads across. Whether one with
// these places keeps to a side of it, but for rounding.
bool    keeps_to_seam(std::initializer_list<QEBpar_pos> trace, surface const&, bool of_u);
}

#pragma GCC visibility pop
