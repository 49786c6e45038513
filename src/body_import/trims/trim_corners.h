#pragma once

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

#include "body_import/trims/trim.h"

// Takes a trim apart where its curve turns sharply.
//
// The curve that the face prefers is searched and split; if it has a break, the other curve is discarded. Breaks are
// parameters of the searched curve, rising.
class VORN_TOLM_EXPORT Ko_JordonDiscontinuity {
public:
    Ko_JordonDiscontinuity(Ko_JordonCntlHandle trim, double cosTol);   // sharp: the cosine of the turn lies below cosTol

    VORNDynamicArray<Ko_JordonCntlHandle> splitNonG1() const;          // in the curve's order, the trim itself last
    VORNDynamicArray<Ko_JordonCntlHandle> splitNonG1Crv() const;
    VORNDynamicArray<Ko_JordonCntlHandle> splitNonG1PCrv() const;      // splits only while SplitAtG1Disc is on

    VORNDynamicArray<double> crvDiscontinuities() const;
    VORNDynamicArray<double> pcrvDiscontinuities() const;      // knots at which the speed jumps count too
    VORNDynamicArray<double> pcrvDiscontinuitiesOld() const;   // knot by knot; for polylines

private:
    double              _cosTol;
    Ko_JordonCntlHandle _trim;
};
