#pragma once

#include "platform/framework/base/options.h"

#pragma GCC visibility push(default)

namespace framework_detail {

// Gives the internal option at a path of the option manager a value, and answers it. NoValue takes the option away; then
// whoever kept a pointer to it finds no value there.
VORNOption* put_option(VORNString const& path, VORNValue const& value);

template <class Use>
void for_each_option(VORNOptions const& options, Use use)           // use(name, value), in order
{
    VORNOptions const own(options);                                 // conversions at once share their translators' options
    own.InitEnumeration();
    for (VORNOption* option = nullptr; own.GetNext(option).IsSuccess();) {
        VORNString name;
        VORNValue value;
        option->GetName(name);
        option->GetValue(value);
        use(name, value);
    }
}

}

#pragma GCC visibility pop
