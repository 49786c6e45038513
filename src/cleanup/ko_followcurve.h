#pragma once

class EDGE;
class intcurve;

// What the clean-up of curves shares.

intcurve const* ko_spline_of(EDGE const* edge);                // null: no edge, no curve, another kind, or one without B-spline

// An edge whose curve changed its shape gets pcurves to match, and a tolerance where it now leaves its faces or its vertices.
// What can't be made anew stays as it is. A tolerant edge may have taken the place of this one afterwards.
void ko_follow_curve(EDGE* edge, bool newer = true);
