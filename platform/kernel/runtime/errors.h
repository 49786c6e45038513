#pragma once

#include <exception>
#include <memory>
#include <string>
#include <thread>
#include <vector>

#pragma GCC visibility push(default)

// Errors of kernel functions. A function named api_... answers with an outcome and raises none; all others raise a
// tolm_exception, by sys_error alone. blocks.h turns the second way into the first, check_outcome the first into the second.
//
// An error number names a message (messages.h) or is one of the caller's own. An exception may carry the number 0: that is
// an interruption of work that went well, and whoever traps it has a success.

struct error_info { std::string text; };
using error_info_ptr  = std::shared_ptr<error_info const>;
using error_info_list = std::vector<error_info_ptr>;

class outcome {
public:
    outcome() = default;                                               // success
    explicit outcome(int error_number, error_info_ptr info = {});
    bool                  ok() const { return m_error_number == 0; }
    int                   error_number() const { return m_error_number; }
    error_info_ptr const& info() const { return m_info; }
private:
    int            m_error_number = 0;
    error_info_ptr m_info;
};

class tolm_exception : public std::exception {
public:
    explicit tolm_exception(outcome result);
    outcome const& result() const;
    int            error_number() const;
    char const*    what() const noexcept override;                     // message_text of the number
private:
    outcome m_result;
};

[[noreturn]] void sys_error(int error_number, error_info_ptr info = {});
void check_outcome(outcome const& result);                             // raises a failure, else nothing

// The failures with which the api_blocks of all threads ended, the newest hundred.
class problems_list_prop {
public:
    struct problem { outcome result; int kind; std::thread::id thread; };      // kind: a block_kind

    static void process_result(outcome const& result, int kind = 1, int flag = 0);
    static std::vector<problem> problems();                            // oldest first
    static void clear();
};

#pragma GCC visibility pop
