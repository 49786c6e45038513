#pragma once

class FACE;
class LOOP;

// A loop that has its face on both sides of every edge bounds nothing: a slit, a line there and back, each of two opposite circles.
bool ko_is_scar(LOOP const* loop);

// Such loops go from a face that isn't bound as it is told. False: it has none, or no others.
bool ko_remove_scars(FACE* face);

// Rounding may put both ends of a short arc on one place, and it seems to lead all the way round. Such arcs go from a face that is
// bound without them, and not with them.
void ko_close_arcs(FACE* face);

// Some writers cut a thread's turn in two, along a straight line that isn't on its cylinder: neither half has an end there. They
// become this face, if that is bound.
void ko_join_halves(FACE* face);
