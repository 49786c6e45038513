#pragma once

class FACE;

// Leaves a spline face no more of its surface than it covers. Its traces stay, in the turn that is left, unless they are to be
// made anew. False: the kernel finds no such piece, and nothing has changed.
bool ko_subset_surface(FACE* face, bool renewTraces);
