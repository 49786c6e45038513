#pragma once

class EDGE;
class FACE;
class intcurve;
class spline;

// What the repairs of splines share.

// Null: no edge or face, no shape, one of another kind, or an undefined one.
intcurve const* ko_spline_of(EDGE const* edge);
spline const*   ko_spline_of(FACE const* face);

// An edge whose curve changed its shape gets pcurves to match, and a tolerance where it now leaves its faces or its vertices.
// What can't be made anew stays as it is. A tolerant edge may have taken the place of this one afterwards.
void ko_follow_curve(EDGE* edge);
