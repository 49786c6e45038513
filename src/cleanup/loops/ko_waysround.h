#pragma once

class EDGE;
class ENTITY_LIST;
class curve;

// Round a closed curve two ways lead from vertex to vertex. An edge takes one of them.

bool ko_has_two_ways(EDGE const* edge);
void ko_turn_round(EDGE* edge);                                // onto the other one
void ko_lay(EDGE* edge, curve const& along, int sense);        // on a copy of the curve. Its traces go

// It leads back along an edge beside it, as the wrong arc does from the end of a fillet.
bool ko_folds_back(EDGE const* edge);

// It does so over the whole of a shorter one, and takes half of its circle or more: the rest was meant. A slit and a seam lead
// back all the way.
bool ko_runs_back(EDGE const* edge);

// It is ten times as long as all that bounds its faces beside it, as on the flat side of a large circle or ellipse.
bool ko_runs_far(EDGE const* edge);

// Once such edges are laid, they get their traces back. Round a closed surface those beside them do as well, which may have got
// the wrong side of a seam.
void ko_renew_traces(ENTITY_LIST const& edges);
