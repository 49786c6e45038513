#pragma once

class ENTITY;
class FACE;
class spline;
class surface;
struct bs3_surf_def;

// What every exchange of a face's surface for a B-spline has in common. Kernel errors pass to the caller.

// The B-spline that takes an old surface's place. Its normal runs as the old one's, or the face would turn inside out.
// Takes the net over; without one it raises.
spline ko_spline_like(surface const& old, bs3_surf_def* net);

// For this face alone, whoever else lies on the old surface, with new pcurves.
void ko_set_surface(FACE* face, surface const& now);

// What lies off its faces by now becomes tolerant: the edges below a face or body, and their vertices.
void ko_settle_edges(ENTITY* below);
