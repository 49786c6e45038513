#pragma once

#include <vector>

#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/solid.h"

#pragma GCC visibility push(default)

// Parts are connected when faces share an edge; a wire belongs to what it shares a vertex with.
void    separate_body_shells(BODY*);                             // in place: one shell a connected set
void    separate_body_lumps (BODY*);                             // in place: shells regrouped into lumps
// One body for each lump, the given one first. A single lump: count 1 and no array. tolm_discard releases the array.
outcome api_separate_body(BODY*, int& count, BODY**& bodies, TolmOptions const* = nullptr);

// o5[0]: edges with more than two faces; o6[0]: vertices where faces touch without sharing an edge. delete[] releases the arrays.
outcome api_manifold_class(BODY*, ENTITY_LIST*& o1, ENTITY_LIST*& o2, ENTITY_LIST& o3, ENTITY_LIST& o4,
                           ENTITY_LIST*& o5, ENTITY_LIST*& o6, TolmOptions const* = nullptr);
enum UNSTITCH_NM_OPTION { unstitch_default = 0, unstitch_all = 1 };
class unstitch_nm_options { public: void set_unstitch_nm_option(UNSTITCH_NM_OPTION) {} };     // everything is unstitched anyway
// Everything moves into new bodies: solids into b1, sheets into b2, wires into b4. What stays empty is null.
outcome api_unstitch_nonmani(BODY*, BODY*& b1, BODY*& b2, BODY*& b3, BODY*& b4, unstitch_nm_options*, TolmOptions const* = nullptr);

namespace detail {
// Which shells bound a solid together: an outer one first, then those of its voids. Open shells stand alone.
std::vector<std::vector<SHELL*>> solids_among(std::vector<SHELL*> const&);
}

#pragma GCC visibility pop
