#pragma once

#include <optional>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#pragma GCC visibility push(default)

using option_value = std::variant<bool, int, double, std::string>;   // index = kind: 0 logical, 1 integer, 2 real, 3 text

namespace detail { class option_loan; }

// A setting that steers kernel functions, found by its name. There is one set of them for the process, listed with their
// start values in options.cpp. Set one for a stretch of work with a scope object, so that every way out puts it back:
//
//     pushed_option const thorough("check_level", 30);
//
// Such a value, and what is set meanwhile, holds for this thread and for what it has the pool do. Others don't notice.
//
// An int given to a logical option turns it on or off; any other value brings its own kind along.
class option_header {
public:
    char const*                 name() const;
    std::optional<option_value> value() const;     // none: the option holds no value
    int                         as_int() const;    // a logical or integer value, else 0
    double                      as_double() const; // a real value, else 0.0

    void set(int value);
    void set(double value);
    void set(char const* value);
    void reset();                                  // holds no value

    unsigned push(int value);                      // a number for end()
    unsigned push(double value);
    unsigned push(char const* value);
    void     pop();                                // ends this thread's last push
    void     end(unsigned push);                   // on any thread; another push may have come since

    option_header(char const* name, option_value value);       // the kernel's own only

private:
    friend class kept_option;
    friend class detail::option_loan;
    friend option_header* find_option(char const* name);
    struct pushed_value {
        unsigned                    user;          // a thread, or one stretch of its help
        unsigned                    number;
        std::optional<option_value> value;
    };
    std::vector<pushed_value>::const_iterator last_push() const;       // of this thread; end: none
    void         replace(std::optional<option_value> value);
    unsigned     push_value(std::optional<option_value> value);
    option_value of_own_kind(int value) const;

    char const*                 m_name;
    bool                        m_logical;
    std::optional<option_value> m_value;
    std::vector<pushed_value>   m_pushed;
};

option_header* find_option(char const* name);      // null: unknown

class pushed_option {                              // pushes now, pops at the end; an unknown option is skipped
public:
    template<class V> pushed_option(char const* name, V value) : m_option(find_option(name))
    {
        if (m_option) m_push = m_option->push(value);
    }
    ~pushed_option() { if (m_option) m_option->end(m_push); }
    pushed_option(pushed_option const&) = delete;
    pushed_option& operator=(pushed_option const&) = delete;
private:
    option_header* m_option;
    unsigned       m_push = 0;
};

class kept_option {                                // pushes the present value: what is set meanwhile ends with it
public:
    explicit kept_option(char const* name);
    ~kept_option();
    kept_option(kept_option const&) = delete;
    kept_option& operator=(kept_option const&) = delete;
    option_header* operator->() const;
    explicit operator bool() const;                // the kernel knows the option
private:
    option_header* m_option;
    unsigned       m_push = 0;
};

namespace detail {
// What a thread's pushes make of the options at this moment, for whoever is to help it.
class option_loan {
public:
    option_loan();
    std::optional<option_value>* find(char const* name);       // an option's own; null: not pushed
private:
    std::vector<std::pair<char const*, std::optional<option_value>>> m_values;
};
class option_help {                                // this thread works with them until the scope goes; the lender doesn't notice
public:
    explicit option_help(option_loan& loan);
    ~option_help();
    option_help(option_help const&) = delete;
    option_help& operator=(option_help const&) = delete;
private:
    unsigned     m_user;                           // before
    option_loan* m_loan;
};

// For the test plan.
void                       hide_option(char const* name);
std::vector<option_header> all_options();
void                       put_options_back(std::vector<option_header> const& options);
}

// The last argument of every api_ function. None reads it.
class TolmJournal {};
class TolmOptions {
public:
    TolmOptions() = default;
    explicit TolmOptions(TolmJournal* journal) : m_journal(journal) {}
    TolmJournal* journal() const { return m_journal; }
private:
    TolmJournal* m_journal = nullptr;
};

#pragma GCC visibility pop
