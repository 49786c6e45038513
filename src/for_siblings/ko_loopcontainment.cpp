/*
 * Finds which of two loops lies inside the other, from the nesting of their polygons or, where the
 * first goes round a closed surface, from the loop types alone.
 */
#include "for_siblings/ko_loopcontainment.h"

#include "cleanup/loops/ko_nesting.h"
#include "platform/framework/base/errors.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/runtime/blocks.h"

Ko_LoopContainment::Ko_LoopContainment(LOOP* first, LOOP* second) : first_(first), second_(second) {
    if (!first || !second) Gk_ErrMgr::doAssert("ko_loopcontainment", __LINE__);
}

Ko_LoopContainment::Containment Ko_PeripheryOrHoleLoopContainment::classify() const {
    if (!first_ || !second_) return Undecided;
    Containment found = Undecided;
    error_trap([&] {
        detail::nesting const nesting = ko_nesting_of({ps_polygon(first_), ps_polygon(second_)});
        // Any doubt leaves the answer undecided. Depths {0, 1} give SecondInFirst, {1, 0}
        // FirstInSecond and {0, 0} Apart.
        if (nesting.undecided.empty())
            found = nesting.depth[1] ? SecondInFirst : nesting.depth[0] ? FirstInSecond : Apart;
    });
    return found;
}

Ko_LoopContainment::Containment Ko_SeparationLoopContainment::classify() const {
    if (!first_ || !second_) return Undecided;
    loop_type constexpr hole = 2; // the higher ones go round
    return get_loop_type(first_) > hole && get_loop_type(second_) <= hole ? SecondInFirst : Undecided;
}
