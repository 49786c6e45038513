#pragma once

#pragma GCC visibility push(default)

// While it lives, listeners hear nothing from its thread: of work that is only tried.
class QEBCSilence {
public:
    QEBCSilence();
    ~QEBCSilence();
    QEBCSilence(QEBCSilence const&) = delete;
    QEBCSilence& operator=(QEBCSilence const&) = delete;
};

#pragma GCC visibility pop
