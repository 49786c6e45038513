// The unit in which model files are read.

#include "foundation/units.h"

#include "platform/framework/base/units.h"
#include "platform/framework/documents/internal_options.h"
#include "platform/kernel/runtime/file_info.h"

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
