/*
 * Walks a queue of bodies that can grow while it is walked. takeTurn runs the repair inside nested
 * kernel blocks and keeps what stands for the body in now_, endTurn moves that to done_, and
 * outcome() strings done_, now_ and the rest of the queue together for the container. turn_ counts
 * the bodies taken, so it also marks where that rest begins. Repairs change this state through
 * join, replace and remove.
 */
#include "healing/pipelines/ko_repairwalk.h"

#include <algorithm>

#include "foundation/kernel_check.h"
#include "healing/pipelines/VORNkorepairutils.h"
#include "healing/pipelines/ko_repairsteps.h"
#include "model/entity_name.h"
#include "model/ko_bodytag.h"
#include "model/ko_cocoontag.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

bool hasParts(Ko_BodyTag const* body) {
    BODY const* const def = body ? body->getDef() : nullptr;
    return def && (def->wire() || !VORNKoRepairUtils::isEmpty(const_cast<BODY*>(def)));
}

} // namespace

// atStart_ reads waiting_, which therefore has to stay declared before it.
Ko_RepairWalk::Ko_RepairWalk(Ko_CocoonTag* container)
    : container_(container), waiting_(container->extractSolids()), atStart_(waiting_.count()) {}

void Ko_RepairWalk::forEachBody(Ko_CocoonTag* container, Repair const& repair, Report const& report) {
    if (!container) return;
    Ko_RepairWalk walk(container);
    auto const allTurns = [&] {
        while (walk.turn_ < walk.waiting_.count()) {
            walk.takeTurn(repair);
            if (tolm_interrupted()) return; // the trap raises it
            if (report) report(walk);
            walk.endTurn();
        }
    };
    error_trap(allTurns, trap_end::raise_again, [&] { container->setBodyVector(walk.outcome()); });
}

void Ko_RepairWalk::takeTurn(Repair const& repair) {
    body_ = waiting_[turn_++];
    int const joinedBefore = waiting_.count();
    bool isRepaired = false;
    // Does nothing after a success. Otherwise bodies that joined go again: with 5 in the queue
    // before and 7 after a failed repair, the last 2 are cut off.
    auto const putBack = [&] {
        if (isRepaired) return;
        while (waiting_.count() > joinedBefore) waiting_.removeAt(waiting_.count() - 1);
        now_ = {1, body_};
        removed_ = false;
    };
    putBack();
    if (body_ && !is_BODY(body_->getEntity())) return; // documents list free vertices, too: they stay as they are
    try {
        ko_contain([&] {
            api_block([&] {
                all_or_nothing([&] {
                    if (body_) detail::need_measures(body_->getDef());
                    bool const hadParts = hasParts(body_);
                    repair(*this);
                    // The count comes first: a body that was replaced or removed is no longer in
                    // now_, and must not be looked into or dropped again.
                    if (hadParts && std::ranges::count(now_, body_) && !hasParts(body_))
                        ko_drop(*this, "has nothing left");
                });
                isRepaired = true;
            });
        });
    } catch (...) {
        putBack();
        throw;
    }
    putBack();
    // Ko_FaultReport relies on this to learn which body a piece came from. After a failure both
    // loops find nothing to note.
    for (int i = joinedBefore; i < waiting_.count(); ++i) container_->noteWhole(waiting_[i], body_);
    for (Ko_BodyTag* const body : now_)
        if (body != body_) container_->noteWhole(body, body_);
    if (!isRepaired && !tolm_interrupted())
        VORNWarningEvent::Fire("%s could not be healed and stays as it was",
                               ko_name_of(body_ ? body_->getEntity() : nullptr).c_str());
}

void Ko_RepairWalk::endTurn() {
    for (Ko_BodyTag* const body : now_) done_.add(body);
    now_.clear();
}

// Stopped in turn 3 of 5, with turn_ at 3, it adds the entries at index 3 and 4 of the queue as
// they came.
VORNDynamicArray<Ko_BodyTag*> Ko_RepairWalk::outcome() const {
    VORNDynamicArray<Ko_BodyTag*> bodies = done_;
    for (Ko_BodyTag* const body : now_) bodies.add(body);
    for (int i = turn_; i < waiting_.count(); ++i) bodies.add(waiting_[i]);
    return bodies;
}

void Ko_RepairWalk::join(VORNDynamicArray<Ko_BodyTag*> const& bodies) {
    for (Ko_BodyTag* const body : bodies) waiting_.add(body);
}

void Ko_RepairWalk::replace(VORNDynamicArray<Ko_BodyTag*> bodies) { now_ = std::move(bodies); }

void Ko_RepairWalk::remove() {
    if (body_) body_->getEntity()->lose();
    now_.clear();
    removed_ = true;
}
