/*
 * Post-processes imported documents on pool threads and brings their changes back to the importing
 * thread. An item is queued and started by add, worked on by process, and after a sync taken out
 * by complete or withdraw, both of which end it through release. The lock guards the lists, but
 * process writes an item's results without it, so they may be read only after the sync.
 */
#include "body_import/VORNTolmMTPostProcessWork.h"

#include <memory>
#include <utility>

#include "foundation/kernel_check.h"
#include "model/ko_bodytag.h"
#include "model/ko_doctag.h"
#include "platform/connector/tolm_document.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/option_scope.h"
#include "platform/framework/documents/links.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/history.h"
#include "platform/kernel/runtime/scope.h"

void VORNTolmMTPostProcessWork::add(VORNTolmMTPostProcessDoc* item) {
    // Holds the item until the list takes it, so that an exception on the way deletes it.
    std::unique_ptr<VORNTolmMTPostProcessDoc> own(item);
    api_block([] {}); // a pending interruption ends the import here, before anything is queued
    own->document->KeepInternalOptions();
    own->stream = nullptr;
    if (thread_count() > 1) api_create_history(own->stream);
    {
        std::lock_guard const guard(lock_);
        own->next = head_;
        head_ = own.release();
    }
    run(item);
}

void VORNTolmMTPostProcessWork::process(void* queued) {
    auto& item = *static_cast<VORNTolmMTPostProcessDoc*>(queued);
    HISTORY_STREAM* const before = get_default_stream(false);
    if (item.stream) set_default_stream(item.stream);
    // The pool thread goes on to other work, so it gets its former stream back even when something
    // is thrown.
    scope_exit const putBack([&] { set_default_stream(before); });

    item.stop = stopOf([&] {
        framework_detail::option_scope const options(item.document->GetInternalOptions());
        item.done = item.document->PostProcess().IsSuccess();
    });
    // The item's stream, if it has one, is still the default here, so these deletions are recorded
    // in the same history as the document's other changes.
    if (item.stop) discardSolids(*item.document);
    VORNRepLinker* links = nullptr;
    if (VORNDocument* const target = item.document->GetBaseDoc()) target->GetRepLinker(links, false);
    if (links) links->NotifyPostProcessed();
}

std::exception_ptr VORNTolmMTPostProcessWork::stopOf(std::function<void()> const& work) {
    try {
        // Only a VORNStopException becomes the answer; another one that ko_contain lets through
        // leaves this function.
        ko_contain(work);
        return nullptr;
    } catch (VORNStopException const&) {
        return std::current_exception();
    }
}

// One by one, with no lists and no undo that keeps copies: memory may have run out.
void VORNTolmMTPostProcessWork::discardSolids(Ko_DocumentTag& document) {
    for (int i = 0; i < document.GetNumberOfSolids(); ++i)
        if (Ko_BodyTag* const solid = document.GetSolidAt(i); solid && !solid->getEntity()->dead())
            absorb_all([&] { solid->getEntity()->lose(); });
    document.ClearBodies(false);
}

bool VORNTolmMTPostProcessWork::complete(VORNDynamicArray<Ko_DocumentTag*>& documents) {
    sync();
    std::lock_guard const guard(lock_);
    for (auto const* item = head_; item; item = item->next) documents.add(item->document); // or all of them stay here
    bool areDone = true;
    std::exception_ptr stop;
    while (head_) {
        areDone &= head_->done;
        // The list runs from the latest to the earliest, so the earliest stop wins: if A, then B
        // were added and both broke off, A's is thrown.
        if (head_->stop) stop = head_->stop;
        head_ = release(head_);
    }
    if (!stop) return areDone;
    for (Ko_DocumentTag* const document : documents) discardSolids(*document);
    std::rethrow_exception(stop);
}

bool VORNTolmMTPostProcessWork::withdraw(Ko_DocumentTag* document) {
    std::lock_guard const guard(lock_); // which no thread of the pool ever takes
    // Walks over the links, not the items, so the head needs no case of its own. In a list C, B,
    // A, withdrawing B stops at C's next, which then becomes A.
    VORNTolmMTPostProcessDoc** place = &head_;
    while (*place && (*place)->document != document) place = &(*place)->next;
    if (!*place) return false;
    sync();
    *place = release(*place);
    return true;
}

// Ends an item and answers the next one. A history that can't be merged, for lack of memory, waits until another one
// ends: others know its dead entities.
VORNTolmMTPostProcessDoc* VORNTolmMTPostProcessWork::release(VORNTolmMTPostProcessDoc* item) {
    // The link serves twice: its old value is the answer, and from now on it leads to the items
    // whose histories still wait.
    VORNTolmMTPostProcessDoc* const next = std::exchange(item->next, unmerged_);
    unmerged_ = item;
    // Starts with the item just ended and stops at the first history that fails. If X waits and Y
    // ends, X is tried again only once Y is merged.
    while (unmerged_ && (!unmerged_->stream || merge_child_state(unmerged_->stream).ok())) {
        std::unique_ptr<VORNTolmMTPostProcessDoc> const done(unmerged_);
        delete done->stream;
        unmerged_ = done->next;
    }
    return next;
}

outcome VORNTolmMTPostProcessWork::merge_child_state(HISTORY_STREAM* child) {
    return api_call("merge_child_state", [&] { get_default_stream(true)->take_over(*child); });
}
