#include "foundation/units.h"

#include <algorithm>

#include "platform/framework/base/option_scope.h"
#include "platform/framework/base/units.h"
#include "platform/framework/documents/document.h"
#include "platform/framework/documents/internal_options.h"
#include "platform/kernel/runtime/file_info.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// The kernel's file has one unit for the process, but conversions of several units run at once, and hosts save models
// meanwhile. So each conversion has its own among its options; 0: ask the file.
VORNOption* const ownUnit =
    framework_detail::put_option(VORNInternalOptionManager::MakePath("XTolm", "MillimetresPerUnit"), 0.0);

// False: the document has none.
bool scaleOf(VORNDocument* document, double& millimetres) {
    VORNUnit unit = VORNUnitNone;
    Gk_Unit length;
    if (!document || !document->GetUnit(unit).IsSuccess() || !GetGkUnitFromVORNUnit(unit, length).IsSuccess())
        return false;
    millimetres = length.scale;
    return true;
}

} // namespace

void setTolmFileUnit(VORNDocument* document) {
    double millimetres = 0.0;
    if (framework_detail::options_at_work())
        ko_work_in_unit_of(document);
    else if (save_info && scaleOf(document, millimetres))
        save_info->set_units(millimetres);
}

void ko_work_in_unit_of(VORNDocument* document) {
    double millimetres = 0.0;
    if (framework_detail::options_at_work() && scaleOf(document, millimetres)) ownUnit->SetValue(millimetres);
}

double ko_millimetre() {
    double millimetres = VORNOptionUtils::GetDoubleValue(ownUnit);
    if (millimetres <= 0.0 && save_info) millimetres = save_info->units();
    return millimetres > 0.0 ? 1.0 / millimetres : 1.0;
}

double ko_small_length(double millimetres) { return std::max(millimetres * ko_millimetre(), 5.0 * QEBresabs); }
