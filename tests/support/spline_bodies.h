#pragma once

#include "platform/kernel/entities/solid.h"

#pragma GCC visibility push(default)

// The same body on B-splines alone: all surfaces and all curves, which keep their parameters.
BODY* ofSplines(BODY*);

// Faults that come with splines, put into all of a body's at once.
void markCurves        (BODY*, int form);        // a bs_form, whatever the shape is
void markSurfaces      (BODY*, int form);
void openCurves        (BODY*, double gap);      // the curves of closed edges stop short of their start
void doubleCurvePoles  (BODY*);                  // one control point twice; the shape stays
void doubleSurfacePoles(BODY*);

#pragma GCC visibility pop
