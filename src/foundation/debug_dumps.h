#pragma once

#include "foundation/export.h"

struct bs3_surf_def;
struct bs3_curve_def;
struct bs2_curve_def;

VORN_TOLM_EXPORT void ko_debug_print(char const* line);                   // to the kernel's output, where the options ask for it

// For the developer at the debugger: each writes one thing to the file at `path`, or nothing when that can't be opened.
VORN_TOLM_EXPORT void ko_dbg_save(void* entity, char const* path);        // as a model file
VORN_TOLM_EXPORT void ko_dbg_splsave(void* surface, char const* path);    // a spline SURFACE, on a face of its whole extent
VORN_TOLM_EXPORT void ko_debugBSSurface(char const* path, bs3_surf_def* surface);
VORN_TOLM_EXPORT void ko_debugBS3Curve(char const* path, bs3_curve_def* curve);
VORN_TOLM_EXPORT void ko_debugBS2Curve(char const* path, bs2_curve_def* curve);
VORN_TOLM_EXPORT void ko_debug_linker();                                  // empty: calling it keeps this unit linked in
