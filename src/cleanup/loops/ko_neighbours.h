#pragma once

class ENTITY_LIST;
class FACE;
class LOOP;
class SHELL;

// What the faces beside a face say of its sense. Where two faces meet, each sees the edge run the other way.

// On how many edges more a loop runs against its neighbours, as it should, than with them. 0: nobody is there to tell.
int ko_fit(LOOP const* loop);

bool ko_reverse_misfits(FACE* face);                           // loops that run with their neighbours. False: there are none

// For a face that is known to be inside out: reverses its misfits; without any, the face is what must turn. False: it has no
// neighbours, and stays as it was.
bool ko_turn_by_neighbours(FACE* face);

void ko_turn_if_negative(FACE* face);                          // its sense, when the area is below zero: it contradicts its loops

// Turns the faces that look another way than most of those with which they hang together, or their loops where these alone
// are at fault. What a closed shell encloses tells which way is out. Where none can be found that all agree, as on a
// twisted band, they stay.
void ko_make_faces_agree(ENTITY_LIST const& faces);

// On a surface that closes all round, what lies outside a loop is as good a face as what lies inside; but a loop that runs up
// and down a seam has the face on both sides of that.
bool ko_lies_beside_its_seam(FACE*);

bool ko_is_inside_out(SHELL*);                                 // a cavity has to look inwards, all others outwards. False: it is open
