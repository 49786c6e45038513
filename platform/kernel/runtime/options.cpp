#include "platform/kernel/runtime/options.h"

#include <algorithm>
#include <cstring>
#include <mutex>
#include <set>

namespace {

struct option_store {
    std::mutex mutex;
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

// Static initialisers and destructors ask for options too, so the store is never destroyed.
option_store& store() {
    static option_store& options = *new option_store;
    return options;
}

} // namespace

option_header::option_header(char const* name, option_value value)
    : m_name(name), m_logical(std::holds_alternative<bool>(value)), m_value(std::move(value)) {}

char const* option_header::name() const { return m_name; }

std::optional<option_value> option_header::value() const {
    std::lock_guard const lock(store().mutex);
    return m_value;
}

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

void option_header::replace(std::optional<option_value> value, bool keep_present) {
    std::lock_guard const lock(store().mutex);
    if (keep_present) m_pushed.push_back(m_value);
    m_value = std::move(value);
}

option_value option_header::of_own_kind(int value) const {
    if (m_logical) return value != 0;
    return value;
}

void option_header::set(int value) { replace(of_own_kind(value), false); }
void option_header::set(double value) { replace(value, false); }
void option_header::set(char const* value) { replace(std::string(value ? value : ""), false); }
void option_header::reset() { replace(std::nullopt, false); }
void option_header::push(int value) { replace(of_own_kind(value), true); }
void option_header::push(double value) { replace(value, true); }
void option_header::push(char const* value) { replace(std::string(value ? value : ""), true); }

void option_header::pop() {
    std::lock_guard const lock(store().mutex);
    if (m_pushed.empty()) return;
    m_value = std::move(m_pushed.back());
    m_pushed.pop_back();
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

std::vector<option_header> detail::all_options() {
    std::lock_guard const lock(store().mutex);
    return store().options;
}

void detail::put_options_back(std::vector<option_header> const& options) {
    std::lock_guard const lock(store().mutex);
    std::copy(options.begin(), options.end(), store().options.begin()); // headers keep their addresses
    store().hidden.clear();
}

kept_option::kept_option(char const* name) : m_option(find_option(name)) {
    if (m_option) m_value = m_option->value();
}
kept_option::~kept_option() {
    if (m_option) m_option->replace(std::move(m_value), false);
}
option_header* kept_option::operator->() const { return m_option; }
kept_option::operator bool() const { return m_option != nullptr; }
