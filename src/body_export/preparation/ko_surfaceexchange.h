#pragma once

#include <functional>

class ENTITY;
class ENTITY_LIST;
class FACE;
class spline;
class surface;
struct bs3_surf_def;

// What goes with every exchange of a face's surface for a B-spline.

// One after the other. What fails keeps its state, and the others don't notice.
void ko_change_each(ENTITY_LIST const& entities, std::function<void(ENTITY*)> const& work);
void ko_change_faces(ENTITY* below, std::function<void(FACE*)> const& work);       // those with a surface

// Warns of faces that kept a surface which they were to lose: their target format may not take them.
void ko_warn_of_kept(ENTITY* below, std::function<bool(FACE*)> const& isKept);

// The next two pass kernel errors to the caller.

// The B-spline that takes an old surface's place. Its normal runs as the old one's, or the face would turn inside out.
// Takes the net over; without one it raises.
spline ko_spline_like(surface const& old, bs3_surf_def* net);

// What lies off its faces by now becomes tolerant: the edges below a face or body, and their vertices.
void ko_settle_edges(ENTITY* below);
