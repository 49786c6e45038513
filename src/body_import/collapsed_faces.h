#pragma once

class ENTITY_LIST;

// How many faces of the bodies in the list have edges, and no area between them. A source that contradicts itself makes such:
// they pass every check of how a body hangs together, and the user sees a hole.
int countCollapsedFaces(ENTITY_LIST const& entities);
