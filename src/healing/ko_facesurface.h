#pragma once

class FACE;

// Leaves a spline face no more of its surface than it covers. Its traces stay, unless they are to be made anew or lie a turn
// away from what is left. False: the kernel finds no such piece, and nothing has changed.
bool ko_subset_surface(FACE* face, bool renewTraces);
