/*
 * Stores an internal option's value, writing even NoValue into the option before removing it from
 * the manager.
 */
#include "platform/framework/documents/internal_options.h"

VORNOption* framework_detail::put_option(VORNString const& path, VORNValue const& value) {
    VORNOption* const option = VORNInternalOptionManager::SetOption(path, value);
    if (value.GetType() == VORNValue::NoValue) VORNInternalOptionManager::RemoveOption(path);
    return option;
}
