#pragma once

#include <exception>
#include <functional>
#include <mutex>

#include "platform/connector/thread_work.h"
#include "platform/kernel/runtime/errors.h"

#include "foundation/dynamic_array.h"

class HISTORY_STREAM;
class Ko_DocumentTag;

// A document waiting for its post-processing.
struct VORNTolmMTPostProcessDoc {
    VORNTolmMTPostProcessDoc* next     = nullptr;
    HISTORY_STREAM*           stream   = nullptr;              // made by add: records the changes; null: one thread
    Ko_DocumentTag*           document = nullptr;              // not owned
    bool                      done     = false;                // false at the end: it failed, or was broken off
                                                               // and its bodies deleted
    std::exception_ptr        stop{};                          // by what it was broken off
};

// Post-processes documents on the kernel's threads, several at once.
//
// Each importing thread has one: it adds the documents of a batch and completes them; in between nobody else may touch
// them. With more than one thread in the pool, each document's changes go into a history of its own. Importers may go on
// any thread, and take their document along.
class VORNTolmMTPostProcessWork : public VORNTolmThreadWorkBase {
public:
    void add(VORNTolmMTPostProcessDoc* item);                  // takes it over
    bool complete(VORNDynamicArray<Ko_DocumentTag*>& documents);   // waits for all, then appends them, latest first.
                                                               // False: one failed. When one was broken off, all their
                                                               // bodies go, and what did it is thrown again here
    bool withdraw(Ko_DocumentTag* document);                   // before it goes: waits, and forgets it. False: not here

    void    process(void* item) override;                      // on a kernel thread
    outcome merge_child_state(HISTORY_STREAM* child);          // into the calling thread's stream

    static void discardSolids(Ko_DocumentTag& document);       // deletes what nobody will take over
    // Work after which others still have their turn. What would end them all is the answer, to be thrown later; null: nothing.
    static std::exception_ptr stopOf(std::function<void()> const& work);

private:
    VORNTolmMTPostProcessDoc* release(VORNTolmMTPostProcessDoc* item);

    std::mutex                lock_;                           // of the list
    VORNTolmMTPostProcessDoc* head_ = nullptr;                 // the latest
    VORNTolmMTPostProcessDoc* unmerged_ = nullptr;             // done, but for their histories
};
