#pragma once

class ENTITY_LIST;

// How many faces of the bodies in the list have edges, and no area between them. A source that contradicts itself makes such:
// they pass every check of how a body hangs together, and the user sees a hole. Those before the first position aren't asked.
int countCollapsedFaces(ENTITY_LIST const& entities, int first = 0);
