#pragma once

#include <unordered_set>

#include "foundation/dynamic_array.h"

class BODY;
class ENTITY;
class Ko_BodyTag;
class Ko_CocoonTag;
class Ko_RepairWalk;
class VERTEX;

// Steps that several pipelines take.

// Pieces that hang together nowhere become bodies of their own and stand behind this one, without a turn. Point bodies
// and empty entries are left alone.
void ko_separate_pieces(Ko_RepairWalk& visit);
VORNDynamicArray<Ko_BodyTag*> ko_separate_lumps(BODY* body);   // a body a lump, the given one first; alone when it can't be cut

// The body leaves the import, and a warning names it: 'The body "Plate" has no face left and is deleted'.
void ko_drop(Ko_RepairWalk& visit, char const* fault);

// A wire body that the kernel finds fault with falls into a body for each edge. Gives what now stands for it.
VORNDynamicArray<Ko_BodyTag*> ko_explode_wires(Ko_BodyTag* body);

bool ko_is_of_points(Ko_BodyTag const* body);                  // and of nothing else
VERTEX* ko_lone_point(ENTITY* entity);                         // of a body that is nothing else; null for every other entity

void ko_settle_body(Ko_BodyTag* body);                         // curves and traces, then which way edges, loops and faces run
void ko_repair_loops(Ko_BodyTag* body);                        // a face for each region, and a seam for each band
VORNDynamicArray<Ko_BodyTag*> ko_repair_single_face(Ko_BodyTag* body);     // its loops; returns the bodies that this splits off
void ko_take_in(Ko_RepairWalk& visit, VORNDynamicArray<Ko_BodyTag*> const& splitOff);      // they join, and a warning counts them

// Tells the framework how far the repair has come. Hosts know the number as each format counts: bodies that have had their turn
// (Pell, Ug, Ps, IGES; STEP from 0), or places in the list that the container will have (ProE, Lorn, VDA).
void ko_report_repaired(int number);

// A warning for each body that is not sound after its repair, with what is wrong. Made before the repair, which turns a solid
// that lost a face into a sheet.
class Ko_FaultReport {
public:
    explicit Ko_FaultReport(Ko_CocoonTag const* container);
    void tell() const;

private:
    Ko_CocoonTag const*             container_;
    std::unordered_set<Ko_BodyTag*> solids_;                   // as their source told them
};
