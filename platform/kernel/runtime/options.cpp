/*
 * Holds the process-wide options and decides which value a thread sees. Each option has a shared
 * value and a list of pushes marked with the user number of the thread that made them. Reading and
 * setting both pick the thread's own last push first, then the value lent to it by a thread it
 * helps, then the shared one. To pass its view on, a thread builds an option_loan, and the helper
 * works under an option_help made from it. One mutex guards the store, and it is not recursive, so
 * code that holds it must not call value() or other locking members.
 */
#include "platform/kernel/runtime/options.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <iterator>
#include <mutex>
#include <set>
#include <utility>

namespace {

// find_option hands out addresses into this vector, so it must not grow or be reordered once it is
// built.
struct option_store {
    std::mutex mutex;
    // The type of a start value matters: true makes an option logical for good, while 1 makes it
    // an integer.
    std::vector<option_header> options{
        {"new_pcurve", true},
        {"new_pcurve_fit", true},
        {"keep_tedge_proc_geom", true},
        {"add_pcurve_no_edge_chg", true},
        {"check_level", 10},
        {"careful_curve_self_int_check", 1},
        {"merge_spline_vertex", false},
        {"trim_faces", true},
        {"res_near_tangent", 0.0},
        {"bl_3curve_evaluator", 1},
        {"ihp_c2_pcurve", 0},
        {"ihp_pcurve_fit_tol", 0.0},
        {"ihp_use_tcoed_3dcur", 0},
        {"ihp_spline_resurf", 0},
    };
    std::set<std::string, std::less<>> hidden;
};

unsigned new_user() {
    // Counting begins at 1, which leaves 0 free to mean that a thread has no number yet.
    static constinit std::atomic<unsigned> users{0};
    return ++users;
}

thread_local unsigned user = 0;                       // whose pushes count on this thread; 0: not asked yet
thread_local detail::option_loan* borrowed = nullptr; // the options of the thread that it helps

unsigned present_user() {
    if (!user) user = new_user();
    return user;
}

std::optional<option_value>* lent_value(char const* name) { return borrowed ? borrowed->find(name) : nullptr; }

// Static initialisers and destructors ask for options too, so the store is never destroyed.
option_store& store() {
    static option_store& options = *new option_store;
    return options;
}

} // namespace

// m_logical is declared before m_value, so the kind is read before the value is moved away.
option_header::option_header(char const* name, option_value value)
    : m_name(name), m_logical(std::holds_alternative<bool>(value)), m_value(std::move(value)) {}

char const* option_header::name() const { return m_name; }

// The store's lock is held by whoever calls.
std::vector<option_header::pushed_value>::const_iterator option_header::last_push() const {
    // Searches from the newest push backwards. With pushes by users 1, 2, 1, 2, user 1 gets the
    // third. base() points one past the match, hence the prev.
    auto const last = std::find_if(m_pushed.rbegin(), m_pushed.rend(),
                                   [user = present_user()](auto const& each) { return each.user == user; });
    return last == m_pushed.rend() ? m_pushed.end() : std::prev(last.base());
}

std::optional<option_value> option_header::value() const {
    std::lock_guard const lock(store().mutex);
    if (auto const own = last_push(); own != m_pushed.end()) return own->value;
    auto const* const lent = lent_value(m_name);
    return lent ? *lent : m_value;
}

// A logical value counts as 1 or 0; a real or text gives 0 and is not converted.
int option_header::as_int() const {
    auto const held = value();
    if (!held) return 0;
    if (bool const* const on = std::get_if<bool>(&*held)) return *on;
    int const* const number = std::get_if<int>(&*held);
    return number ? *number : 0;
}

double option_header::as_double() const {
    auto const held = value();
    double const* const number = held ? std::get_if<double>(&*held) : nullptr;
    return number ? *number : 0.0;
}

// Writes to the layer that value() reads. If check_level is 10 and this thread has pushed 30,
// set(5) changes the push to 5, and ending the push brings back 10. The detour by index turns the
// const iterator into a writable element.
void option_header::replace(std::optional<option_value> value) {
    std::lock_guard const lock(store().mutex);
    auto const own = last_push();
    auto* const lent = lent_value(m_name);
    (own != m_pushed.end() ? m_pushed[own - m_pushed.begin()].value : lent ? *lent : m_value) = std::move(value);
}

unsigned option_header::push_value(std::optional<option_value> value) {
    static std::atomic<unsigned> pushes{0};
    std::lock_guard const lock(store().mutex);
    m_pushed.push_back({present_user(), ++pushes, std::move(value)});
    return m_pushed.back().number;
}

// Goes by the kind of the start value, not the present one: 30 becomes true for a logical option
// and stays 30 for check_level.
option_value option_header::of_own_kind(int value) const {
    if (m_logical) return value != 0;
    return value;
}

void option_header::set(int value) { replace(of_own_kind(value)); }
void option_header::set(double value) { replace(value); }
void option_header::set(char const* value) { replace(std::string(value ? value : "")); }
void option_header::reset() { replace(std::nullopt); }
unsigned option_header::push(int value) { return push_value(of_own_kind(value)); }
unsigned option_header::push(double value) { return push_value(value); }
unsigned option_header::push(char const* value) { return push_value(std::string(value ? value : "")); }

void option_header::pop() {
    std::lock_guard const lock(store().mutex);
    if (auto const own = last_push(); own != m_pushed.end()) m_pushed.erase(own);
}

// Numbers are unique across options and threads, so this removes that one push wherever it stands
// in the list, and does nothing if pop() took it already.
void option_header::end(unsigned push) {
    std::lock_guard const lock(store().mutex);
    std::erase_if(m_pushed, [=](auto const& each) { return each.number == push; });
}

option_header* find_option(char const* name) {
    if (!name) return nullptr;
    std::lock_guard const lock(store().mutex);
    if (store().hidden.contains(name)) return nullptr;
    if (!std::strcmp(name, "add_pcur_no_edge_chg")) name = "add_pcurve_no_edge_chg"; // one option, two spellings
    auto& options = store().options;
    auto const found =
        std::find_if(options.begin(), options.end(), [&](auto& each) { return !std::strcmp(each.m_name, name); });
    return found == options.end() ? nullptr : &*found;
}

void detail::hide_option(char const* name) {
    std::lock_guard const lock(store().mutex);
    store().hidden.insert(name);
}

// The copies include the pushes, so put_options_back restores those as well.
std::vector<option_header> detail::all_options() {
    std::lock_guard const lock(store().mutex);
    return store().options;
}

void detail::put_options_back(std::vector<option_header> const& options) {
    std::lock_guard const lock(store().mutex);
    // Copies by position, so the argument must have the store's order and no more entries than it,
    // as a result of all_options has.
    std::copy(options.begin(), options.end(), store().options.begin()); // headers keep their addresses
    store().hidden.clear();
}

kept_option::kept_option(char const* name) : m_option(find_option(name)) {
    // value() and push_value() take the lock one after the other. The value pushed is the one this
    // thread sees, so a later set() changes the push and not the shared or lent value.
    if (m_option) m_push = m_option->push_value(m_option->value());
}
kept_option::~kept_option() {
    if (m_option) m_option->end(m_push);
}
option_header* kept_option::operator->() const { return m_option; }
kept_option::operator bool() const { return m_option != nullptr; }

detail::option_loan::option_loan() {
    std::lock_guard const lock(store().mutex);
    // Values lent to this thread are passed on too, so help can be nested. Options with neither a
    // push nor a loan are left out, and the helper reads their shared value as it is at the time.
    for (option_header const& option : store().options)
        if (auto const own = option.last_push(); own != option.m_pushed.end())
            m_values.emplace_back(option.m_name, own->value);
        else if (auto const* const lent = lent_value(option.m_name))
            m_values.emplace_back(option.m_name, *lent);
}

std::optional<option_value>* detail::option_loan::find(char const* name) {
    // Compares addresses, not texts: name must be the option's own m_name pointer.
    auto const found = std::ranges::find(m_values, name, &std::pair<char const*, std::optional<option_value>>::first);
    return found == m_values.end() ? nullptr : &found->second;
}

// With a number of its own, it leaves alone what another helper of the same thread pushes meanwhile.
detail::option_help::option_help(option_loan& loan)
    : m_user(std::exchange(user, new_user())), m_loan(std::exchange(borrowed, &loan)) {}
// Both variables are thread_local, so the object must be destroyed on the thread that made it,
// nested ones in reverse order.
detail::option_help::~option_help() {
    user = m_user;
    borrowed = m_loan;
}
