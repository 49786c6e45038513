#pragma once

#include "platform/connector/thread_work.h"
#include "platform/kernel/runtime/errors.h"

#include "foundation/dynamic_array.h"

class HISTORY_STREAM;
class Ko_DocumentTag;

// A document waiting for its post-processing.
struct VORNTolmMTPostProcessDoc {
    VORNTolmMTPostProcessDoc* next     = nullptr;
    HISTORY_STREAM*           stream   = nullptr;              // records the document's changes
    Ko_DocumentTag*           document = nullptr;              // not owned
    bool                      done     = false;
};

// Post-processes documents on the kernel's threads, several at once.
//
// All imports of the process share one. The importing thread adds documents and completes them; in between nobody
// else may touch them. With more than one thread, each records its changes in a history of its own.
class VORNTolmMTPostProcessWork : public VORNTolmThreadWorkBase {
public:
    void add(VORNTolmMTPostProcessDoc* item);                  // takes it over; its stream is the importing thread's
    void complete(VORNDynamicArray<Ko_DocumentTag*>& documents);       // waits for all, then appends them, latest first
    bool withdraw(Ko_DocumentTag* document);                   // before it goes: waits, and forgets it. False: it isn't here

    void    process(void* item) override;                      // on a kernel thread
    outcome merge_child_state(HISTORY_STREAM* child);          // into the calling thread's stream

private:
    VORNTolmMTPostProcessDoc* head_ = nullptr;
};
