#pragma once

#include "platform/kernel/bspline/definitions.h"

#include "foundation/export.h"

class intcurve;
class surface;

// Makes a B-spline the exact intersection curve of two surfaces, with its curves in their parameter spaces.
//
// Any surface and any 2-D curve may be null. The 2-D curves are first brought onto the B-spline's range. The kernel takes
// over the B-spline and the 2-D curves of the surfaces given: their pointers come back null. What is left is the caller's.
//    0  built
//    1  declined: switched off, or the surfaces don't clearly cross there. Nothing was taken.
//   -1  the kernel failed; the result stays as it was
VORN_TOLM_EXPORT int create_intcurve(bs3_curve_def*& bs3, double fitol, surface const* surf1, surface const* surf2,
                                     bs2_curve_def*& pcur1, bs2_curve_def*& pcur2, intcurve& result);
