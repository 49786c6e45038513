#pragma once

#include <vector>

class FACE;
class Ko_BodyTag;
class LOOP;

// Faces that go round their surface get an edge across them, as other systems want it.
//
// A band between two rings is joined by a seam, and part of a ball is divided where its surface begins anew. Only what is sound is
// cut: loops that run the wrong way bound the rest of the surface.
void ko_add_seams(Ko_BodyTag* body);

void ko_divide_balls(Ko_BodyTag* body);
void ko_add_seam(FACE* face, std::vector<LOOP*> const& rings); // where the surface closes, if possible
bool ko_split_across(FACE* face, double param, bool isU);      // false: this joins no rings
