#pragma once

#include <utility>

#pragma GCC visibility push(default)

// Things to be done on every way out, exceptions included.
//
//     scope_exit const close([&] { std::fclose(file); });         // the action must not throw
//     kept_value const keep(setting);
template<class Action>
class scope_exit {
public:
    explicit scope_exit(Action action) : m_action(std::move(action)) {}
    ~scope_exit() { m_action(); }
    scope_exit(scope_exit const&) = delete;
    scope_exit& operator=(scope_exit const&) = delete;
private:
    Action m_action;
};

template<class T>
class kept_value {                           // puts a variable back to its present value
public:
    explicit kept_value(T& variable) : m_variable(variable), m_value(variable) {}
    ~kept_value() { m_variable = std::move(m_value); }
    kept_value(kept_value const&) = delete;
    kept_value& operator=(kept_value const&) = delete;
private:
    T& m_variable;
    T  m_value;
};

#pragma GCC visibility pop
