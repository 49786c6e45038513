#pragma once

#include "platform/framework/base/result.h"

#pragma GCC visibility push(default)

enum VORNUnit : int {
    VORNUnitNone = 0, VORNUnitNanometre = 1, VORNUnitMicrometre = 2, VORNUnitMil = 3, VORNUnitMillimetre = 4,
    VORNUnitCentimetre = 5, VORNUnitInch = 6, VORNUnitFoot = 7, VORNUnitYard = 8, VORNUnitMetre = 9,
    VORNUnitKilometre = 10, VORNUnitMile = 11
};

struct Gk_Unit {
    double scale = 1.0;                                       // millimetres in one unit
    operator double() const { return scale; }
    double mapTo(Gk_Unit const& other) const;                 // how many of `other` make one of this: scale / other.scale
};

QEBIResult GetGkUnitFromVORNUnit(VORNUnit const& unit, Gk_Unit& length);
QEBIResult GetVORNUnit(double metres, VORNUnit& unit);        // the unit of that length, within 1e-6 of it
QEBIResult GetUnitScaleFactor(VORNUnit unit, double& metres); // the way back

struct VORNUnitValue {
    static void SetReadUnit(VORNUnit unit);
    static VORNUnit GetReadUnit();                            // VORNUnitNone at first
};

QEBIResult get_sending_system_unit(VORNUnit& unit);           // VORN_E_ERROR while none is set
void set_sending_system_unit(VORNUnit unit);                  // the converter sets it from the source document
void clear_sending_system_unit();

#pragma GCC visibility pop
