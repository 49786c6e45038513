/*
 * Reads options with a fallback for absent ones, and carries the user's settings over to an
 * importer's internal options. mapImportOptions runs three tables and two special cases in a fixed
 * order. Each step looks the option up with userOption and writes with SetOption only after a
 * successful read, so whatever the user left out keeps its internal value.
 */
#include "foundation/options.h"

#include "platform/framework/base/option_names.h"
#include "platform/framework/documents/representation.h"

// The type starts as NoValue, so a null option and one whose query leaves the type alone both
// count as undefined.
static bool isDefined(VORNOption const* option) {
    VORNValue::VORNValueType type = VORNValue::NoValue;
    if (option) option->GetValueType(type);
    return type != VORNValue::NoValue;
}

// Tries the plain bool read first; only when that fails does it query the type and convert. A
// stored false wins over absent = true, since `absent` counts only for an option without a value.
bool optionValue(VORNOption const* option, bool absent) {
    bool isOn = false;
    if (option && option->GetValue(isOn).IsSuccess()) return isOn; // most are switches, and asked for each entity
    return isDefined(option) ? VORNOptionUtils::GetBoolValue(option) : absent;
}
// With absent = 16, a null option gives 16, while one holding 4 is read through GetIntValue. A
// stored 0 is a value too and doesn't fall back.
int optionValue(VORNOption const* option, int absent) {
    return isDefined(option) ? VORNOptionUtils::GetIntValue(option) : absent;
}
double optionValue(VORNOption const* option, double absent) {
    return isDefined(option) ? VORNOptionUtils::GetDoubleValue(option) : absent;
}

// The pointer is handed out only when the lookup succeeds, so callers need to test for null and
// nothing else.
VORNOption* userOption(VORNRepresentation& representation, char const* name) {
    VORNOption* option = nullptr;
    return representation.GetUserOption(name, option).IsSuccess() ? option : nullptr;
}

void mapUserOptions(VORNRepresentation& representation, std::span<VORNUserOption const> table) {
    for (VORNUserOption const& each : table) {
        VORNOption const* const option = userOption(representation, each.name);
        // Fresh for each row, so no value can carry over from the row before. It keeps whatever
        // type the user's option has, which lets one table mix switches, numbers and texts.
        VORNValue value;
        if (option && option->GetValue(value).IsSuccess()) representation.SetOption(each.internalName, value);
    }
}

namespace {

using Name = VORNOptionName;

// Each row pairs the user's name with the internal one; the two may be the same. The three tables
// form one sequence, cut where a value must be converted or spread over two options.
constexpr VORNUserOption beforeResurfacing[] = {
    {Name::ChangeVertexGeom, Name::ChangeVertexGeom},
    {Name::ExtendSurfIfPCrvOutsideSrf, Name::Import_ExtendIfPCrvOutsideSrf},
    {Name::TranslateAttributes, "TransferAttribute"},
    {Name::EnableWideCharacter, "EnableWideCharacter"},
    {Name::TranslateOldTolmGenericAttributes, "TranslateOldTolmGenericAttributes"},
    {Name::AcceptBadData, Name::AcceptBadData},
    {Name::SplitAtG1Disc, "SplitAtG1Disc"},
    {Name::CheckAndFixG1ThreeDCrv, "CheckAndFixG13dCrv"},
};

constexpr VORNUserOption beforeSolids[] = {
    {Name::TranslateFreePoints, Name::Import_Mode_Solid_Point},
    {Name::TranslateFreeCurves, Name::Import_Mode_Solid_Wire},
    {Name::TranslateSheetBodies, Name::Import_Mode_Solid_Trim},
    {Name::SourceUnitAsAttrib, "AttachSrcFileUnitAsAttrib"},
    {Name::TranslateLayersAndFilters, "TransferLayer"},
    {Name::TranslateSelectionSets, "TransferSelectionSets"},
    {Name::Healing, "HealBody"},
    {Name::SaveMode, "SaveMode"},
    {Name::HealBodyPostProcess, Name::HealBodyPostProcess_Ostrel},
    {Name::SplitAllNonG1ContinuousFaces, "SplitAllNonG1ContinuousFaces"},
};

constexpr VORNUserOption afterSolids[] = {
    {Name::DoCheckTolmModel, Name::CheckBody},
    {Name::ElementNameOption, Name::ElementNameOption},
};

// A number that users may also give as yes or no.
void mapSplineResurfacing(VORNRepresentation& importer) {
    VORNOption const* const option = userOption(importer, Name::DoSplineResurface);
    VORNValue value;
    if (!option || !option->GetValue(value).IsSuccess()) return;
    bool on = true;
    // A Boolean true becomes 1 and false becomes 0; any other type is handed on unchanged, so a 2
    // stays 2.
    if (value.GetType() == VORNValue::Boolean) {
        value.GetValue(on);
        value = VORNValue(on ? 1 : 0);
    }
    importer.SetOption(Name::DoSplineResurface, value);
}

// One switch drives two opposite internal options: true sets Import_Mode_Solid_Tplgy to false and
// Import_Mode_Solid_Tplgy_false_Trim to true. Keep them written together, or the pair can
// contradict itself. When the switch can't be read as a bool, neither is touched.
void mapSolidsAsSheets(VORNRepresentation& importer) {
    VORNOption const* const option = userOption(importer, Name::TranslateSolidAsSheets);
    bool asSheets = false;
    if (!option || !option->GetValue(asSheets).IsSuccess()) return;
    importer.SetOption(Name::Import_Mode_Solid_Tplgy, !asSheets);
    importer.SetOption(Name::Import_Mode_Solid_Tplgy_false_Trim, asSheets);
}

} // namespace

void mapImportOptions(VORNRepresentation& importer) {
    mapUserOptions(importer, beforeResurfacing);
    mapSplineResurfacing(importer);
    mapUserOptions(importer, beforeSolids);
    mapSolidsAsSheets(importer);
    mapUserOptions(importer, afterSolids);
}
