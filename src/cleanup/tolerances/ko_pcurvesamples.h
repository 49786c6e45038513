#pragma once

#include <functional>

#include "platform/kernel/geometry/position.h"

class COEDGE;
class FACE;

// One point of an edge, as its curve and as a coedge's pcurve have it. Both derivatives are taken along the coedge.
struct Ko_PCurveSample {
    QEBposition onCurve;
    QEBvector   alongCurve;
    QEBposition onSurface;                                     // where the pcurve is
    QEBvector   alongSurface;                                  // the pcurve's derivative, carried onto the surface
};

// Shows a coedge's pcurve at the ends of three equal stretches of the edge until `isFault` says yes, and returns the answer.
//
// An end at a pole of the surface is shown a hundredth of the range further in; with `leaveStandstill`, so is one where
// the curve's derivative vanishes. Points beyond the ends of an open pcurve are left out. Edge and coedge must have
// their curves, and the face its surface. Kernel errors pass to the caller.
bool ko_pcurve_has_fault(COEDGE* coedge, FACE* face, bool leaveStandstill,
                         std::function<bool(Ko_PCurveSample const&)> const& isFault);

// The pcurve runs against the edge somewhere, or lies farther from it than QEBresabs.
bool ko_pcurve_leaves_edge(COEDGE* coedge, FACE* face, bool leaveStandstill);
