#pragma once

#include "for_siblings/VORNTolmSimplifier.h"

// For sibling libraries, see VORNTolmSimplifier. A line moved along a line is a plane; an ellipse moved along its normal is a
// cylinder.
class VORN_TOLM_EXPORT VORNTolmSweepSimplifier : public VORNTolmSimplifier {
public:
    using VORNTolmSimplifier::VORNTolmSimplifier;

    int Simplify() override;                                   // 0 done, 2 neither of the two
    int SimplifySweepAsPlane();
    int SimplifySweepAsCylinder();
};
