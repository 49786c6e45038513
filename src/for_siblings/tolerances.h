#pragma once

#include "foundation/export.h"

// For sibling libraries: tolerances for snapping and healing, QEBresabs as it stands when the library is loaded. No step in here
// reads them.
struct VORN_TOLM_EXPORT Ko_Def {
    static double pt3Snap, vec3Snap, pt2Snap;
    static double edgeHealTol, vertexHealTol;
    static int    checkLevel;                                  // 0 at load
};
