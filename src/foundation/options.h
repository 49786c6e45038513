#pragma once

#include <algorithm>
#include <cstddef>
#include <span>

#include "platform/framework/base/options.h"

class VORNRepresentation;

// The option's value, or `absent` when there is no such option or it holds none:
//
//     if (optionValue(Ko_OptionDoc::HealBody)) ...
//     int const limit = optionValue(Ko_OptionDoc::_loopsRepairLimit, 16);
bool   optionValue(VORNOption const* option, bool absent = false);
int    optionValue(VORNOption const* option, int absent);
double optionValue(VORNOption const* option, double absent);

// The row of a table that the options ask for: the first whose option is on, or else the last, which has none. What is done
// for each foreign format stands in such tables:
//
//     struct { VORNOption* const* option; void (*repair)(Ko_CocoonTag*); } const formats[] = {
//         {&Ko_OptionDoc::HealBodyPostProcessLorn, repairLorn}, {nullptr, repairAnyOther}};
//     wantedRow(formats).repair(bodies);
template <class Row, std::size_t N>
Row const& wantedRow(Row const (&rows)[N])
{
    return *std::find_if(rows, rows + N - 1, [](Row const& row) { return optionValue(*row.option); });
}

// The option that the user gave the conversion under this name; null when there is none.
VORNOption* userOption(VORNRepresentation& representation, char const* name);

// Hands the user's options on to the representation's internal ones, in the order of the table. One that the
// user did not give, or that has no value, leaves its internal option alone.
struct VORNUserOption { char const* name; char const* internalName; };
void mapUserOptions(VORNRepresentation& representation, std::span<VORNUserOption const> table);

// The options that the body importer and the assembly importer let the user set alike.
void mapImportOptions(VORNRepresentation& importer);
