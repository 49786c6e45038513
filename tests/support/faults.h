#pragma once

#include <memory>
#include <string>

#include "platform/kernel/modelling/checking.h"
#include "platform/kernel/runtime/options.h"

// What the kernel's thorough check finds wrong with a model, a line each: to compare before and after, or with nothing.
inline std::string faultsOf(ENTITY* entity) {
    pushed_option const thorough("check_level", 30);
    insanity_list* found = nullptr;
    check_outcome(api_check_entity(entity, found));
    std::unique_ptr<insanity_list> const faults(found);
    std::string text;
    for (insanity_list const* fault = found; fault && fault->data(); fault = fault->next())
        text += std::to_string(fault->data()->get_insane_id()) + " " + fault->data()->get_entity()->type_name() + "\n";
    return text;
}
