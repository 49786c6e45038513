#pragma once

#include <vector>

#include "platform/kernel/modelling/nesting.h"

#include "foundation/export.h"

class LOOP;

// How the loops of one face nest, whichever way each of them runs. A polygon for each loop tells, and where two of them meet,
// lines across the face. Loops are undecided when they meet so that nobody can tell which of them lies in which: then the
// face has no answer, and had better stay as it is.
VORN_TOLM_EXPORT detail::nesting ko_nesting_of(std::vector<ps_polygon> const& polygons);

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
