#pragma once

#include <functional>

class COEDGE;
class ENTITY_LIST;
class FACE;
class LOOP;
class LUMP;
class SHELL;
class ps_polygon;

// What the faces beside a face say of its sense. Where two faces meet, each sees the edge run the other way.

COEDGE* ko_other_side(COEDGE const* coedge);                   // null but where just two loops meet

// On how many edges more a loop runs against its neighbours, as it should, than with them. 0: nobody is there to tell.
int ko_fit(LOOP const* loop);

// Where a coedge's face meets another one smoothly. 1: the other goes on from it, -1: it is folded back over it, so that one of
// both looks the wrong way, 0: they meet at a corner, or nobody is there.
int ko_goes_on(COEDGE const* coedge);
bool ko_is_folded(FACE const* face);                           // back over one of them

// For a face that is known to be inside out. False: it has no neighbours, and stays as it was.
bool ko_turn_by_neighbours(FACE* face);

// On a surface that closes all round, what lies outside a loop is as good a face as what lies inside; but a loop that runs up
// and down a seam has the face on both sides of that.
int  ko_side_of_seam(ps_polygon const& loop);                  // 1: so it is, -1: it lies beside its seam, 0: it has none
bool ko_is_bound(FACE* face);                                  // its loops bound one region, and no seam lies beside that
bool ko_are_settled(ENTITY_LIST const& faces);                 // all are bound, and look the same way as those beside them

bool ko_is_cavity(SHELL const* shell);                         // it lies in another one of its lump

// Turns the closed pieces of a lump that look the wrong way: a cavity has to look inwards, all others outwards. Left alone are
// those whose faces disagree, or of which one may not turn.
void ko_turn_outwards(LUMP* lump, std::function<bool(FACE*)> const& mayTurn);

// The same in a lump of several shells, unless its outer one looks inwards, too: then it is inside out as a whole, and stays.
void ko_turn_cavities(LUMP* lump);
