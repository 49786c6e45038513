#pragma once

#include <vector>

#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/solid.h"

#pragma GCC visibility push(default)

namespace detail {
// Walks. They end at null, at the start or at anything seen before, skip the dead, and stand links that change meanwhile.
std::vector<COEDGE*> ring(LOOP const*);              // loop order from the start coedge
std::vector<COEDGE*> ring(EDGE const*);              // the edge's first coedge, then its partners
std::vector<COEDGE*> ring(WIRE const*);              // closure over next, then previous
std::vector<COEDGE*> around(VERTEX const*);          // every coedge that starts or ends there, fan by fan
std::vector<EDGE*>   edges_at(VERTEX const*);        // the referenced edges and those of around()

// Parameters. range_between is declared in entities' edge.h.
double      curve_param (EDGE const*, double edge_param);
double      pcurve_param(COEDGE const*, double edge_param);
QEBinterval coedge_range(COEDGE const*);             // a TCOEDGE's own; else the edge's, turned with the sense

// Link edits. Each sets both sides of every link that it names.
void link_after (COEDGE* at, COEDGE* c);             // c follows at and gets its owner
void link_before(COEDGE* at, COEDGE* c);
void unlink     (COEDGE* c);                         // closes the gap, moves the owner's start on, leaves c alone in itself
void join_edge  (COEDGE* c, EDGE* e, int sense);     // leaves the old edge, enters e's partner ring
void leave_edge (COEDGE* c);                         // one coedge left: its partner is null; e->coedge() moves on or is null
void move_end   (EDGE* e, VERTEX* from, VERTEX* to); // both ends when closed; references of both vertices settled
void settle     (VERTEX*);                           // exactly one edge reference a fan, the earliest kept
void attach_face(SHELL*, FACE*);                     // last in the shell's list
void detach_face(FACE*);                             // emptied shells and lumps leave their chain, unless the only one
void touch      (ENTITY* changed);                   // forgets cached boxes and loop classifications, upwards to the body

// The two Euler edits inside one face, and the two replacements.
LOOP* add_edge (COEDGE* a, COEDGE* b, EDGE* e);
LOOP* drop_edge(EDGE* e);
void  replace  (EDGE* old, EDGE* now);
void  replace  (VERTEX* old, VERTEX* now);
}

#pragma GCC visibility pop
