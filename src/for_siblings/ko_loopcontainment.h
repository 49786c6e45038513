#pragma once

#include "foundation/export.h"

class LOOP;

// Tells whether one of two loops of a face lies inside the other, whichever way they run.
class VORN_TOLM_EXPORT Ko_LoopContainment {
public:
    Ko_LoopContainment(LOOP* first, LOOP* second);             // a null one is reported; the answer is undecided
    virtual ~Ko_LoopContainment() = default;

    enum Containment { SecondInFirst = 0, FirstInSecond = 1, Apart = 2, Undecided = 3 };
    virtual Containment classify() const = 0;

protected:
    LOOP* first_;
    LOOP* second_;
};

// For loops that are peripheries or holes.
class VORN_TOLM_EXPORT Ko_PeripheryOrHoleLoopContainment : public Ko_LoopContainment {
public:
    using Ko_LoopContainment::Ko_LoopContainment;
    Containment classify() const override;
};

// For a first loop that goes round a closed surface. All that does not is inside the band which it bounds.
class VORN_TOLM_EXPORT Ko_SeparationLoopContainment : public Ko_LoopContainment {
public:
    using Ko_LoopContainment::Ko_LoopContainment;
    Containment classify() const override;
};
