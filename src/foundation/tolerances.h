#pragma once

#include "foundation/export.h"

// The library's snap and healing tolerances: QEBresabs as it stands when the library is loaded.
struct VORN_TOLM_EXPORT Ko_Def {
    static double pt3Snap, vec3Snap, pt2Snap;
    static double edgeHealTol, vertexHealTol;
    static int    checkLevel;                                  // 0 at load
};
