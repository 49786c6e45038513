#pragma once

#include "platform/kernel/runtime/threads.h"

#pragma GCC visibility push(default)

class VORNTolmThreadWorkBase : public thread_work_base {             // run(void*), sync(), virtual process(void*): the kernel's
public:
    VORNTolmThreadWorkBase();                                        // usable in a static initialiser
    virtual ~VORNTolmThreadWorkBase();
    virtual void InitializeThreadWorkBase();
    virtual void TerminateThreadWorkBase();
};

#pragma GCC visibility pop
