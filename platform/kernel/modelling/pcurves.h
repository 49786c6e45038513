#pragma once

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
namespace detail { PCURVE* make_pcurve(COEDGE*, ps_polygon const* loop); }  // null: goes on from the previous coedge's pcurve

#pragma GCC visibility pop
