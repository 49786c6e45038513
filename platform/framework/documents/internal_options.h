#pragma once

#include "platform/framework/base/options.h"

#pragma GCC visibility push(default)

class VORNRepresentation;

namespace framework_detail {

// Gives the internal option at a path of the option manager a new value, and answers the one that it had. NoValue
// stands for an absent option both ways.
VORNValue exchange_option(VORNString const& path, VORNValue const& value);

template <class Use>
void for_each_option(VORNOptions const& options, Use use)           // use(name, value), in order
{
    options.InitEnumeration();
    for (VORNOption* option = nullptr; options.GetNext(option).IsSuccess();) {
        VORNString name;
        VORNValue value;
        option->GetName(name);
        option->GetValue(value);
        use(name, value);
    }
}

// Internal options that hold for one conversion.
//
// set() works like VORNRepresentation::SetOption. When the scope goes, everybody who reads the option elsewhere finds
// the value again that it had before. Scopes may end in any order: conversions of a batch do.
class option_scope {
public:
    option_scope() = default;
    ~option_scope();
    option_scope(option_scope const&) = delete;
    option_scope& operator=(option_scope const&) = delete;

    void set(VORNRepresentation& representation, VORNString const& name, VORNValue const& value);
};

}

#pragma GCC visibility pop
