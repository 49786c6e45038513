#pragma once

#include <memory>
#include <vector>

#pragma GCC visibility push(default)

class QEBCEvent;

// While it lives, the events of its thread wait, for the work may only be tried. They go with it, unless Tell() sends them
// to the listeners.
class QEBCHeldEvents {
public:
    QEBCHeldEvents();
    ~QEBCHeldEvents();
    QEBCHeldEvents(QEBCHeldEvents const&) = delete;
    QEBCHeldEvents& operator=(QEBCHeldEvents const&) = delete;
    void Tell();                                               // and later ones at once

private:
    friend class QEBCEventBus;
    QEBCHeldEvents*                         outer_;
    std::vector<std::unique_ptr<QEBCEvent>> events_;
};

#pragma GCC visibility pop
