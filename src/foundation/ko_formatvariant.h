#pragma once

#include <cstddef>

#include "foundation/options.h"

// What is done for one foreign format, and the option that asks for it.
//
// A dispatcher is a table of these. The first option that is on decides, so the order of the rows counts:
//
//     static Ko_FormatVariant<Ko_CocoonTag> const variants[] = {
//         {Ko_OptionDoc::HealBodyPostProcessProE, postProcessRepairProe},
//         {Ko_OptionDoc::HealBodyPostProcessLorn, postProcessRepairLorn}};
//     if (!ko_run_variant(variants, container)) container->doStandardRepair();
template <class Subject>
struct Ko_FormatVariant {
    VORNOption* const& option;
    void (*run)(Subject*);
};

template <class Subject, std::size_t N>
bool ko_run_variant(Ko_FormatVariant<Subject> const (&variants)[N], Subject* subject)      // false: no option is on
{
    for (auto const& variant : variants) {
        if (!optionValue(variant.option)) continue;
        variant.run(subject);
        return true;
    }
    return false;
}
