#include "platform/framework/base/options.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <mutex>
#include <shared_mutex>
#include <string>
#include <type_traits>
#include <unordered_map>
#include <utility>

namespace {

// One lock for the values of all options: they are read often, set rarely and held for a copy only.
constinit std::shared_mutex valuesMutex;

struct InternalOption {
    VORNOption option;
    bool isPresent = true;
};

// Never destroyed, and options never leave it: static pointers keep hold of them.
std::unordered_map<std::wstring, InternalOption>& internalOptions() {
    static auto& options = *new std::unordered_map<std::wstring, InternalOption>;
    return options;
}
constinit std::shared_mutex internalOptionsMutex;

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
    if (value_.GetType() == VORNValue::NoValue) return VORN_E_ERROR;
    value = value_;
    return VORN_S_OK;
}

QEBIResult VORNOption::GetValue(bool& value) const {
    std::shared_lock const lock(valuesMutex);
    return value_.GetValue(value);
}

QEBIResult VORNOption::GetValueType(VORNValue::VORNValueType& type) const {
    std::shared_lock const lock(valuesMutex);
    type = value_.GetType();
    return VORN_S_OK;
}

void VORNOption::SetValue(VORNValue const& value) {
    std::lock_guard const lock(valuesMutex);
    value_ = value;
}

VORNOptions::VORNOptions() = default;
VORNOptions::~VORNOptions() = default;

VORNOptions::VORNOptions(VORNOptions const& other) {
    for (auto const& option : other.options_) {
        VORNValue value;
        option->GetValue(value);
        options_.push_back(std::make_unique<VORNOption>(option->name_, value));
    }
}

VORNOptions& VORNOptions::operator=(VORNOptions const& other) {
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
    if (value.GetValue(flag).IsSuccess()) return flag ? 1.0 : 0.0;
    value.GetValue(number);
    return number;
}

bool VORNOptionUtils::GetBoolValue(VORNOption const* option) { return GetDoubleValue(option) != 0.0; }

int VORNOptionUtils::GetIntValue(VORNOption const* option) {
    using Limits = std::numeric_limits<int>;
    double const number = GetDoubleValue(option);
    return std::isnan(number) ? 0 : static_cast<int>(std::clamp<double>(number, Limits::min(), Limits::max()));
}

VORNOption* VORNInternalOptionManager::GetOption(VORNString const& path) {
    std::shared_lock const lock(internalOptionsMutex);
    auto const found = internalOptions().find(path.wide());
    return found != internalOptions().end() && found->second.isPresent ? &found->second.option : nullptr;
}

VORNOption* VORNInternalOptionManager::SetOption(VORNString const& path, VORNValue const& value) {
    std::lock_guard const lock(internalOptionsMutex);
    auto const [place, isNew] = internalOptions().try_emplace(path.wide(), InternalOption{VORNOption(path, value)});
    place->second.isPresent = true;
    if (!isNew) place->second.option.SetValue(value);
    return &place->second.option;
}

void VORNInternalOptionManager::RemoveOption(VORNString const& path) {
    std::lock_guard const lock(internalOptionsMutex);
    auto const found = internalOptions().find(path.wide());
    if (found != internalOptions().end()) found->second.isPresent = false;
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
    if (option_) option_->SetValue(value_);
}
