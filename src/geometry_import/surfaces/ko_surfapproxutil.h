#pragma once

#include "foundation/conversions.h"
#include "foundation/export.h"

class curve;
class straight;
class surface;
struct bs3_surf_def;

// Surfaces made anew out of lines or sampled points.
class VORN_TOLM_EXPORT Ko_SurfApproxUtil {
public:
    // The cone or cylinder that a straight profile sweeps out about the axis. Its normal agrees with the source's
    // (three doubles) at the point. The caller's; null without a straight profile, and for one that lies on the axis.
    static surface* makeCone(straight const* axis, curve const* profile, Ko_Pt3 point, double const* normal);

    // For sibling libraries. Interpolates def at n equal steps each way. True: def and surf are new, and the old
    // surface, if any, is deleted. False: nothing changed.
    static bool replaceSurface(bs3_surf_def*& def, surface*& surf, int n);         // one way, then the other
    static bool makeUsingUisoparams(surface*& surf, bs3_surf_def*& def, int n);    // sampled along lines of constant u
    static bool makeUsingVisoparams(surface*& surf, bs3_surf_def*& def, int n);    // sampled along lines of constant v

    static bool isSurfIrregular(surface const* shape);
    static bool srfSelfIntersects(surface const* shape);
};

// Turns the surface round when its normal at the point is opposite to the source's (three doubles, of any length).
VORN_TOLM_EXPORT void calculateSurfaceOrientation(surface* shape, Ko_Pt3 point, double const* normal);
