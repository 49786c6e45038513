#pragma once

#include <functional>
#include <memory>

#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/geometry/curve.h"
#include "platform/kernel/geometry/surface.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/edge.h"

// New shapes for the faces and edges of a model. Topology stays; a geometry entity is replaced once, however many use it.
namespace detail {

struct surface_use {                                             // a surface and what its faces cover of it
    surface const& shape;
    QEBpar_box     over;
    QEBbox         box;
};
struct curve_use {                                               // a curve and what its edges cover of it, in the curve's parameters
    curve const& shape;
    QEBinterval  over;
};
using surface_maker = std::function<std::unique_ptr<surface>(surface_use const&)>;   // null: stays as it is
using curve_maker   = std::function<std::unique_ptr<curve>(curve_use const&)>;       // with the same parameters

// What to cut out of a surface for faces that cover this much of it: a turn at most, and all of a direction that closes
// without a period if they lie across its seam.
QEBpar_box part_around(surface const&, QEBpar_box const& covered);

// Below a body, lump, shell or face; for an edge the edge alone. The pcurves of changed faces are made anew.
void exchange_surfaces(ENTITY* below, surface_maker const&);
void exchange_curves  (ENTITY* below, curve_maker const&);
void exchange_surface (FACE*, surface const& now);               // of this face alone
void renew_pcurves    (FACE*);
// A part of its own surface is enough for the face. Parameters stay, and so do its pcurves, in the turn that the part has.
void keep_part        (FACE*, surface const& part);

}
