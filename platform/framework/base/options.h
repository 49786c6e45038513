#pragma once

#include <cstddef>
#include <memory>
#include <variant>
#include <vector>

#include "platform/framework/base/result.h"
#include "platform/framework/base/text.h"

#pragma GCC visibility push(default)

// What an option holds. GetValue answers for the type that is held and otherwise leaves the caller's preset alone.
class VORNValue {
public:
    enum VORNValueType { NoValue = 0, Integer = 1, Double = 2, Boolean = 3, Text = 4 };    // 3 is fixed
    VORNValue();                                              // NoValue
    VORNValue(bool value);
    VORNValue(int value);
    VORNValue(double value);
    VORNValue(char const* value);                             // needed: a literal would become a bool
    VORNValue(wchar_t const* value);
    VORNValue(VORNString const& value);
    VORNValue(void const*) = delete;
    VORNValueType GetType() const;
    QEBIResult GetValue(bool& value) const;
    QEBIResult GetValue(int& value) const;
    QEBIResult GetValue(double& value) const;                 // an integer serves too
    QEBIResult GetValue(VORNString& value) const;
private:
    std::variant<std::monostate, int, double, bool, VORNString> value_;    // index = type
};

class VORNOption {                                            // a named value, read and set from any thread
public:
    VORNOption(VORNString const& name, VORNValue const& value);
    QEBIResult GetName(VORNString& name) const;               // VORN_E_ERROR when the name is empty
    QEBIResult GetValue(VORNValue& value) const;              // VORN_E_ERROR when it holds NoValue
    QEBIResult GetValue(bool& value) const;
    QEBIResult GetValueType(VORNValue::VORNValueType& type) const;
    void SetValue(VORNValue const& value);                    // SetValue(true), SetValue(2), SetValue("text")
private:
    friend class VORNOptions;
    VORNString name_;
    VORNValue value_;
};

class VORNOptions {                                           // options by name, in the order of adding; copied deeply
public:
    VORNOptions();
    VORNOptions(VORNOptions const& other);
    VORNOptions& operator=(VORNOptions const& other);
    ~VORNOptions();
    QEBIResult AddOption(VORNString const& name, VORNValue const& value);    // a name present keeps its place, gets the value
    void InitEnumeration() const;
    QEBIResult GetNext(VORNOption*& option) const;            // VORN_E_ERROR and null after the last
    VORNOption* GetOption(VORNString const& name) const;      // null when absent
    void RemoveOption(VORNString const& name);
    int GetCount() const;
private:
    std::vector<std::unique_ptr<VORNOption>> options_;
    mutable std::size_t cursor_ = 0;
};

// Lenient readers: numbers and booleans convert into each other. Null and texts read as false, 0, 0.0.
struct VORNOptionUtils {
    static bool GetBoolValue(VORNOption const* option);
    static int GetIntValue(VORNOption const* option);
    static double GetDoubleValue(VORNOption const* option);
};

// Internal options, by path: of the process, or of the conversion that a thread works for (option_scope.h). They never move.
class VORNInternalOptionManager {
public:
    static VORNOption* GetOption(VORNString const& path);     // null when absent
    static VORNOption* SetOption(VORNString const& path, VORNValue const& value);    // makes it when absent
    static void RemoveOption(VORNString const& path);         // GetOption answers null afterwards
    static VORNString MakePath(char const* translator, VORNString const& name);      // "/translator/name"; a path stays
};

class VORNOptionKeeper {                                      // puts an option's value back on every way out
public:
    explicit VORNOptionKeeper(VORNOption* option);            // null: does nothing
    ~VORNOptionKeeper();
    VORNOptionKeeper(VORNOptionKeeper const&) = delete;
    VORNOptionKeeper& operator=(VORNOptionKeeper const&) = delete;
private:
    VORNOption* option_;
    VORNValue value_;
};

#pragma GCC visibility pop
