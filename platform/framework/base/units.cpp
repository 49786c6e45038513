/*
 * Translates between unit codes, lengths in metres and millimetre scales, with one table behind
 * the lookups in both directions. It also holds two separate settings: the read unit, one value
 * for the whole process, and the sending system's unit, kept as an internal option. A lookup that
 * finds no row answers VORN_E_ERROR and leaves its output as it was.
 */
#include "platform/framework/base/units.h"

#include <atomic>
#include <cmath>

#include "platform/framework/base/options.h"

namespace {

struct Length {
    VORNUnit unit;
    double metres;
};
// VORNUnitNone has no row, so converting it fails instead of yielding some default length.
constexpr Length lengths[] = {{VORNUnitNanometre, 1e-9},  {VORNUnitMicrometre, 1e-6}, {VORNUnitMil, 2.54e-5},
                              {VORNUnitMillimetre, 1e-3}, {VORNUnitCentimetre, 1e-2}, {VORNUnitInch, 0.0254},
                              {VORNUnitFoot, 0.3048},     {VORNUnitYard, 0.9144},     {VORNUnitMetre, 1.0},
                              {VORNUnitKilometre, 1e3},   {VORNUnitMile, 1609.344}};

// Atomic, so threads may set and read it without a lock; they all share the one value.
std::atomic<VORNUnit> readUnit{VORNUnitNone};

// An internal option, so that each conversion has its own.
constexpr char const* sendingSystemUnit = "/SendingSystemUnit";

} // namespace

double Gk_Unit::mapTo(Gk_Unit const& other) const {
    // From inches (25.4) to centimetres (10) this gives 2.54. A zero scale on either side gives
    // 1.0, which avoids both a zero answer and a division by zero.
    return scale == 0.0 || other.scale == 0.0 ? 1.0 : scale / other.scale; // callers divide by the answer
}

QEBIResult GetGkUnitFromVORNUnit(VORNUnit const& unit, Gk_Unit& length) {
    double metres = 0.0;
    QEBIResult const result = GetUnitScaleFactor(unit, metres);
    // The table is in metres, a Gk_Unit in millimetres: a foot is 0.3048, so its scale becomes
    // 304.8.
    if (result.IsSuccess()) length.scale = metres * 1000.0;
    return result;
}

QEBIResult GetVORNUnit(double metres, VORNUnit& unit) {
    for (Length const& length : lengths) {
        // The tolerance is relative, since the rows run from 1e-9 to 1609.344. For an inch it is
        // 2.54e-8, so 0.02540001 still matches; zero and negative lengths match nothing.
        if (std::abs(metres - length.metres) <= 1e-6 * length.metres) {
            unit = length.unit;
            return VORN_S_OK;
        }
    }
    return VORN_E_ERROR;
}

QEBIResult GetUnitScaleFactor(VORNUnit unit, double& metres) {
    for (Length const& length : lengths) {
        if (length.unit != unit) continue;
        metres = length.metres;
        return VORN_S_OK;
    }
    return VORN_E_ERROR;
}

void VORNUnitValue::SetReadUnit(VORNUnit unit) { readUnit = unit; }

VORNUnit VORNUnitValue::GetReadUnit() { return readUnit; }

QEBIResult get_sending_system_unit(VORNUnit& unit) {
    VORNOption const* const set = VORNInternalOptionManager::GetOption(sendingSystemUnit);
    if (!set) return VORN_E_ERROR;
    unit = static_cast<VORNUnit>(VORNOptionUtils::GetIntValue(set));
    return VORN_S_OK;
}

void set_sending_system_unit(VORNUnit unit) {
    // Storing VORNUnitNone would make the getter succeed with no unit; removing the option makes
    // it answer VORN_E_ERROR.
    if (unit == VORNUnitNone)
        clear_sending_system_unit();
    else
        VORNInternalOptionManager::SetOption(sendingSystemUnit, static_cast<int>(unit));
}

void clear_sending_system_unit() { VORNInternalOptionManager::RemoveOption(sendingSystemUnit); }
