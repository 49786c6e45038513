#pragma once

#include <optional>

#include "platform/kernel/geometry/transform.h"

class ENTITY;
class VORNAssemblyComponentTransform;

// Where a component stands, in the target's lengths. None: it would flatten its bodies, or move them nowhere.
//
// A uniform scale inside the matrix becomes the transformation's own, or all bodies would count as unevenly scaled.
std::optional<QEBtransf> ko_placement(VORNAssemblyComponentTransform const& component, double unitFactor);

// The entity itself or a copy of it, moved there. Raises when the kernel can't: the block around it takes all back.
//
// A body's geometry takes the placement on, unless that scales unevenly: then circles would have to be approximated, and the
// body keeps a transformation of its own. So does one that moves on: its geometry then moves once, not at every level.
// Edges and vertices of an enlarged body become tolerant where the gaps between them have grown too wide.
ENTITY* ko_place(ENTITY* entity, QEBtransf const& where, bool copy, bool movesOn);
