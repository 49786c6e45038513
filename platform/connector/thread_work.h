#pragma once

#include "platform/kernel/runtime/threads.h"

#pragma GCC visibility push(default)

// Work that importers queue for the kernel's thread pool: run(item) hands process(item) over, sync() waits for all.
//
// Each importer of a run announces itself with Initialize, the last one ends the run with Terminate, and a later run
// starts again. An object may be static; when it goes, it neither runs nor frees what is queued.
class VORNTolmThreadWorkBase : public thread_work_base {
public:
    VORNTolmThreadWorkBase();
    virtual ~VORNTolmThreadWorkBase();
    virtual void InitializeThreadWorkBase();                         // nothing, as the next one: for those who derive
    virtual void TerminateThreadWorkBase();
};

#pragma GCC visibility pop
