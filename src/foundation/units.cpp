#include "foundation/units.h"

#include <algorithm>

#include "platform/framework/base/units.h"
#include "platform/framework/documents/document.h"
#include "platform/kernel/runtime/file_info.h"
#include "platform/kernel/runtime/numbers.h"

void setTolmReadFileUnit() {
    if (!save_info) return;
    double const millimetres = save_info->units();
    VORNUnit unit = VORNUnitNone;
    if (millimetres < 0.0)
        unit = VORNUnitMillimetre; // the file does not say
    else if (!GetVORNUnit(0.001 * millimetres, unit).IsSuccess())
        unit = VORNUnitNone;
    VORNUnitValue::SetReadUnit(unit);
}

void setTolmFileUnit(VORNDocument* document) {
    VORNUnit unit = VORNUnitNone;
    Gk_Unit length;
    if (!document || !save_info || !document->GetUnit(unit).IsSuccess()) return;
    if (GetGkUnitFromVORNUnit(unit, length).IsSuccess()) save_info->set_units(length.scale);
}

double ko_millimetre() {
    double const millimetres = save_info ? save_info->units() : 0.0;
    return millimetres > 0.0 ? 1.0 / millimetres : 1.0;
}

double ko_small_length(double millimetres) { return std::max(millimetres * ko_millimetre(), 5.0 * QEBresabs); }
