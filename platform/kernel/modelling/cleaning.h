#pragma once

#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/solid.h"

#pragma GCC visibility push(default)

// What tidies a model without changing its shape. Edges and vertices with a NO_MERGE_ATTRIB are left alone, seams too.
outcome api_remove_no_merge_attrib(ENTITY_LIST const&, TolmOptions const* = nullptr);
outcome api_clean_entity(ENTITY*, TolmOptions const* = nullptr);                   // edges that end inside a face, redundant vertices
outcome api_clean_list_of_entities(ENTITY_LIST const& edges, TolmOptions const* = nullptr);    // those inside one loop
outcome api_clean_body(BODY*, TolmOptions const* = nullptr);                       // redundant vertices alone
outcome api_minimize_entities(ENTITY_LIST const&, TolmOptions const* = nullptr);   // success, nothing done
outcome api_ct_remove(ENTITY_LIST const&, TolmOptions const* = nullptr);           // no cellular topology exists: success
double  determine_sliver_tolerance(BODY*);                                         // a ten-thousandth of the body's diagonal, and no less
namespace detail { double least_sliver_tolerance(); }                              // than this

// Short edges are shorter than the tolerance, slivers small and on average narrower. Both are listed; mode 1 also collapses
// short edges that stand alone between large loops.
outcome api_detect_short_edges (BODY*, ENTITY_LIST&, double tol, int mode, TolmOptions const* = nullptr);
outcome api_detect_sliver_faces(BODY*, ENTITY_LIST&, double tol, int mode, TolmOptions const* = nullptr);

#pragma GCC visibility pop
