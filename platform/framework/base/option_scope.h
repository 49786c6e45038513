#pragma once

#include <memory>

#pragma GCC visibility push(default)

namespace framework_detail {

// The internal options of one piece of work, as a conversion.
//
// A new set reads like the options of the thread that makes it. While a thread works with a set, whatever it sets, adds or
// removes stays in there, and everybody else goes on with what he had: other threads, and this one after its scope.
class option_set;
std::shared_ptr<option_set> new_option_set();
std::shared_ptr<option_set> options_at_work();                       // of the calling thread; null: those of the process

// The calling thread works with the set until the scope goes, by whatever hand. Scopes may go in any order.
//
//     option_scope const scope(options);
class option_scope {
public:
    explicit option_scope(std::shared_ptr<option_set> options);
    ~option_scope();
    option_scope(option_scope const&) = delete;
    option_scope& operator=(option_scope const&) = delete;

    struct entered;
private:
    std::shared_ptr<entered> m_entered;
};

}

#pragma GCC visibility pop
