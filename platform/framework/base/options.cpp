/*
 * Keeps typed values under names, in plain lists and in one table of the process that is looked up
 * by path. A thread inside a scope reads and writes the table's options through a set of its own,
 * keyed by the option's address; what the set lacks is read from the process. Values, presence and
 * sets share one lock, the table has another, and the two are taken in turn, never nested. Entries
 * of the table are marked absent rather than erased, so pointers to them stay good.
 */
#include "platform/framework/base/options.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <limits>
#include <mutex>
#include <optional>
#include <shared_mutex>
#include <string>
#include <type_traits>
#include <unordered_map>
#include <utility>
#include <vector>

#include "platform/framework/base/option_scope.h"

using framework_detail::option_scope;
using framework_detail::option_set;

// What differs from the options of the process. Guarded by the lock of all values.
class framework_detail::option_set {
public:
    // Each part is optional by itself: a set may change the value, the presence or both. A value
    // set to NoValue still hides that of the process.
    struct Own {
        std::optional<VORNValue> value;
        std::optional<bool> isPresent;
    };
    std::unordered_map<VORNOption const*, Own> own;
};

// Shared by the scope and the list of the thread that entered it. A scope that ends on another
// thread raises the atomic flag and leaves that list alone.
struct framework_detail::option_scope::entered {
    std::shared_ptr<option_set> options;
    std::atomic<bool> isOver = false;
};

namespace {

// Static objects still read options when the lists of the main thread are gone.
constinit thread_local bool isThreadOver = false;

struct EnteredScopes : std::vector<std::shared_ptr<option_scope::entered>> { // innermost last
    // The flag has no destructor, so it can still be read after this list is gone.
    ~EnteredScopes() { isThreadOver = true; }
};
thread_local EnteredScopes enteredScopes;

// Of the calling thread; null: it works with the options of the process. A scope may have ended on another thread.
option_scope::entered const* innermostScope() {
    if (isThreadOver) return nullptr;
    // Ended scopes leave from the back only. Enter A, then B, and end A: it stays in the list
    // beneath B, and both are popped once B is over.
    EnteredScopes& scopes = enteredScopes; // once: to find what belongs to a thread takes a while
    while (!scopes.empty() && scopes.back()->isOver) scopes.pop_back();
    return scopes.empty() ? nullptr : scopes.back().get();
}

// Null, too, when the innermost scope was given a null set: that leads back to the options of the
// process, even inside another scope.
option_set* ownSet() {
    option_scope::entered const* const scope = innermostScope();
    return scope ? scope->options.get() : nullptr;
}

// One lock for the values of all options: they are read often, set rarely and held for a copy only.
constinit std::shared_mutex valuesMutex;

struct InternalOption {
    VORNOption option;
    bool isPresent = false;
};

// Never destroyed, and options never leave it: static pointers keep hold of them.
std::unordered_map<std::wstring, InternalOption>& internalOptions() {
    static auto& options = *new std::unordered_map<std::wstring, InternalOption>;
    return options;
}
constinit std::shared_mutex internalOptionsMutex;

// What the calling thread's own set says of an option; null: nothing. Call it under the lock of the values.
option_set::Own const* ownOf(VORNOption const* option) {
    option_set const* const set = ownSet();
    if (!set) return nullptr;
    auto const found = set->own.find(option);
    return found == set->own.end() ? nullptr : &found->second;
}

// Refers into the set or the option: copy from it before the lock goes.
VORNValue const& valueOf(VORNOption const* option, VORNValue const& ofProcess) {
    option_set::Own const* const own = ownOf(option);
    return own && own->value ? *own->value : ofProcess;
}

bool isPresent(InternalOption const& option) {
    std::shared_lock const lock(valuesMutex);
    option_set::Own const* const own = ownOf(&option.option);
    return own && own->isPresent ? *own->isPresent : option.isPresent;
}

void setPresent(InternalOption& option, bool isPresent) {
    std::lock_guard const lock(valuesMutex);
    if (option_set* const set = ownSet())
        set->own[&option.option].isPresent = isPresent;
    else
        option.isPresent = isPresent;
}

// The manager's options are named by their paths.
bool isManaged(VORNOption const* option, VORNString const& name) {
    // The name does not decide alone: an option in a VORNOptions list may bear a managed path, so
    // addresses are compared.
    std::shared_lock const lock(internalOptionsMutex);
    auto const found = internalOptions().find(name.wide());
    return found != internalOptions().end() && &found->second.option == option;
}

template <class T, class Variant>
QEBIResult readHeld(Variant const& held, T& value) {
    T const* const found = std::get_if<T>(&held);
    if (!found) return VORN_E_ERROR;
    value = *found;
    return VORN_S_OK;
}

} // namespace

VORNValue::VORNValue() = default;
VORNValue::VORNValue(bool value) : value_(value) {}
VORNValue::VORNValue(int value) : value_(value) {}
VORNValue::VORNValue(double value) : value_(value) {}
VORNValue::VORNValue(char const* value) : value_(VORNString(value)) {}
VORNValue::VORNValue(wchar_t const* value) : value_(VORNString(value)) {}
VORNValue::VORNValue(VORNString const& value) : value_(value) {}

// Needs the variant's alternatives in the order of the enumerators: bool stands at index 3, and
// Boolean is 3.
VORNValue::VORNValueType VORNValue::GetType() const { return static_cast<VORNValueType>(value_.index()); }

QEBIResult VORNValue::GetValue(bool& value) const { return readHeld(value_, value); }
QEBIResult VORNValue::GetValue(int& value) const { return readHeld(value_, value); }
QEBIResult VORNValue::GetValue(VORNString& value) const { return readHeld(value_, value); }

QEBIResult VORNValue::GetValue(double& value) const {
    int whole = 0;
    if (!GetValue(whole).IsSuccess()) return readHeld(value_, value);
    value = whole;
    return VORN_S_OK;
}

VORNOption::VORNOption(VORNString const& name, VORNValue const& value) : name_(name), value_(value) {}

QEBIResult VORNOption::GetName(VORNString& name) const {
    if (name_.isEmpty()) return VORN_E_ERROR;
    name = name_;
    return VORN_S_OK;
}

QEBIResult VORNOption::GetValue(VORNValue& value) const {
    std::shared_lock const lock(valuesMutex);
    VORNValue const& held = valueOf(this, value_);
    if (held.GetType() == VORNValue::NoValue) return VORN_E_ERROR;
    value = held;
    return VORN_S_OK;
}

QEBIResult VORNOption::GetValue(bool& value) const {
    std::shared_lock const lock(valuesMutex);
    return valueOf(this, value_).GetValue(value);
}

QEBIResult VORNOption::GetValueType(VORNValue::VORNValueType& type) const {
    std::shared_lock const lock(valuesMutex);
    type = valueOf(this, value_).GetType();
    return VORN_S_OK;
}

// Options outside the manager belong to one representation, and so to one conversion, anyway.
void VORNOption::SetValue(VORNValue const& value) {
    // Before the lock of the values, since isManaged takes the table's lock and the two are not to
    // be nested.
    option_set* const set = ownSet();
    bool const staysInSet = set && isManaged(this, name_);
    std::lock_guard const lock(valuesMutex);
    if (staysInSet)
        set->own[this].value = value;
    else
        value_ = value;
}

VORNOptions::VORNOptions() = default;
VORNOptions::~VORNOptions() = default;

VORNOptions::VORNOptions(VORNOptions const& other) {
    for (auto const& option : other.options_) {
        VORNValue value;
        // Fails for NoValue and leaves value empty, so the copy holds NoValue as well.
        option->GetValue(value);
        options_.push_back(std::make_unique<VORNOption>(option->name_, value));
    }
}

VORNOptions& VORNOptions::operator=(VORNOptions const& other) {
    // Copied before anything changes, so self-assignment works. The former options are destroyed
    // with the copy, and pointers to them end there.
    VORNOptions copy(other);
    options_.swap(copy.options_);
    cursor_ = 0;
    return *this;
}

QEBIResult VORNOptions::AddOption(VORNString const& name, VORNValue const& value) {
    if (VORNOption* const present = GetOption(name))
        present->SetValue(value);
    else
        options_.push_back(std::make_unique<VORNOption>(name, value));
    return VORN_S_OK;
}

void VORNOptions::InitEnumeration() const { cursor_ = 0; }

QEBIResult VORNOptions::GetNext(VORNOption*& option) const {
    bool const atEnd = cursor_ >= options_.size();
    option = atEnd ? nullptr : options_[cursor_++].get();
    return atEnd ? VORN_E_ERROR : VORN_S_OK;
}

VORNOption* VORNOptions::GetOption(VORNString const& name) const {
    for (auto const& option : options_)
        if (option->name_.equals(name)) return option.get();
    return nullptr;
}

void VORNOptions::RemoveOption(VORNString const& name) {
    VORNOption const* const option = GetOption(name);
    auto const found = std::find_if(options_.begin(), options_.end(), [=](auto const& o) { return o.get() == option; });
    if (found == options_.end()) return;
    // With cursor_ at 2, removing index 0 moves the former third entry to 1, and the cursor
    // follows. Removing index 2 moves nothing already handed out.
    auto const index = static_cast<std::size_t>(found - options_.begin());
    options_.erase(found);
    if (index < cursor_) --cursor_; // an enumeration under way skips nothing
}

int VORNOptions::GetCount() const { return static_cast<int>(options_.size()); }

double VORNOptionUtils::GetDoubleValue(VORNOption const* option) {
    VORNValue value;
    if (option) option->GetValue(value);
    bool flag = false;
    double number = 0.0;
    // Asked first, because GetValue(double&) refuses a boolean.
    if (value.GetValue(flag).IsSuccess()) return flag ? 1.0 : 0.0;
    value.GetValue(number);
    return number;
}

bool VORNOptionUtils::GetBoolValue(VORNOption const* option) { return GetDoubleValue(option) != 0.0; }

int VORNOptionUtils::GetIntValue(VORNOption const* option) {
    using Limits = std::numeric_limits<int>;
    // Clamped, as converting a double beyond int's range is undefined: 1e10 gives the greatest
    // int, -2.7 gives -2. NaN would pass the clamp, hence its own test.
    double const number = GetDoubleValue(option);
    return std::isnan(number) ? 0 : static_cast<int>(std::clamp<double>(number, Limits::min(), Limits::max()));
}

// The pointer outlives the lock: no entry is erased, and an unordered_map leaves its elements in
// place as it grows.
static InternalOption* findInternal(VORNString const& path) {
    std::shared_lock const lock(internalOptionsMutex);
    auto const found = internalOptions().find(path.wide());
    return found == internalOptions().end() ? nullptr : &found->second;
}

VORNOption* VORNInternalOptionManager::GetOption(VORNString const& path) {
    InternalOption* const found = findInternal(path);
    return found && isPresent(*found) ? &found->option : nullptr;
}

VORNOption* VORNInternalOptionManager::SetOption(VORNString const& path, VORNValue const& value) {
    InternalOption* option = findInternal(path);
    if (!option) {
        // Another thread may have added the path meanwhile; try_emplace then keeps that entry. A
        // new one starts absent.
        std::lock_guard const lock(internalOptionsMutex);
        option = &internalOptions().try_emplace(path.wide(), InternalOption{VORNOption(path, {})}).first->second;
    }
    // Value before presence: a thread that sees the option appear finds its value there.
    option->option.SetValue(value);
    setPresent(*option, true);
    return &option->option;
}

// Value and address survive, so a later SetOption returns the same pointer.
void VORNInternalOptionManager::RemoveOption(VORNString const& path) {
    if (InternalOption* const option = findInternal(path)) setPresent(*option, false);
}

VORNString VORNInternalOptionManager::MakePath(char const* translator, VORNString const& name) {
    if (*name.wide() == L'/') return name;
    VORNString path("/");
    path.append(VORNCompareUtil::isEqual(translator, "Tavisk") ? "XTolm" : translator);
    return path.append(L'/').append(name);
}

VORNOptionKeeper::VORNOptionKeeper(VORNOption* option) : option_(option) {
    if (option_) option_->GetValue(value_);
}

VORNOptionKeeper::~VORNOptionKeeper() {
    // For the manager's options this writes to the set at work now, so a keeper should end within
    // the scope it began in.
    if (option_) option_->SetValue(value_);
}

std::shared_ptr<option_set> framework_detail::options_at_work() {
    option_scope::entered const* const scope = innermostScope();
    return scope ? scope->options : nullptr;
}

std::shared_ptr<option_set> framework_detail::new_option_set() {
    option_set const* const outer = ownSet();
    // Copied under the lock, as other threads may write to the outer set. From then on the two
    // sets part; an empty one goes on showing what the process changes.
    std::shared_lock const lock(valuesMutex);
    return outer ? std::make_shared<option_set>(*outer) : std::make_shared<option_set>();
}

option_scope::option_scope(std::shared_ptr<option_set> options) : m_entered(std::make_shared<entered>()) {
    m_entered->options = std::move(options);
    if (!isThreadOver) enteredScopes.push_back(m_entered);
}

// The entry, and the set with it, lives until its own thread pops it.
option_scope::~option_scope() { m_entered->isOver = true; }
