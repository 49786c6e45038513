#pragma once

#include <exception>
#include <functional>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

// What nobody may swallow: code that catches every exception lets this one pass first.
class VORNStopException : public std::exception {};
class VORNAbortException : public VORNStopException {         // the user cancelled
public:
    char const* what() const noexcept override;
};
class VORNAllocException : public VORNStopException {         // memory ran out
public:
    char const* what() const noexcept override;
};

// An ordinary failure, told in words.
class Gk_Exception : public std::exception {
public:
    explicit Gk_Exception(char const* text);
    char const* GetText() const;
    char const* what() const noexcept override;               // the same text
private:
    std::string text_;
};

// Where the framework's code reports that something is wrong. Only checkAbort and raise leave their caller: a failed
// check is recorded for the host and for tests, and the work goes on.
class Gk_ErrMgr {
public:
    static void checkAbort();                                 // throws VORNAbortException when the user has cancelled
    static void doAssert(char const* source, int line);       // records the failed check, and returns
    static void trap();                                       // counts, and returns
    static void raise(Gk_Exception const& error);             // throws a copy
    struct Report { std::string source; int line; };
    static std::vector<Report> GetReports();                  // the last 1000, oldest first
    static long GetReportCount();
    static long GetTrapCount();
    static void ClearReports();
    static void SetRaiseReturns(bool returns);                // true: raise does nothing, so that tests reach the code behind it
};

// The user's cancellation: one flag for the process, set by the host from any thread. It stays set, so that outer
// loops stop too, until the host clears it. A poll never throws while another exception unwinds the stack.
class VORNCallbackShared {
public:
    static bool IsAborted();                                  // the same poll: throws when cancelled, else answers false
    static void RequestAbort(long polls = 0);                 // the next `polls` polls still pass, then all throw
    static void ClearAbort();
    static long GetPollCount();                               // polls since ClearAbort
};

class VORNError {                                             // messages for people
public:
    [[gnu::format(printf, 1, 2)]] static void Printf(char const* format, ...);
    static void SetOutput(std::function<void(std::string const&)> output);   // an empty function restores stderr
};

#pragma GCC visibility pop
