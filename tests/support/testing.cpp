/*
 * Undoes what a test may have changed in process-wide state. The tolerances go back to values
 * copied at start-up, the rest to fixed settings.
 */
#include "tests/support/testing.h"

#include "platform/framework/base/errors.h"
#include "platform/framework/base/tolerance.h"
#include "platform/framework/base/units.h"

namespace {
struct Tolerances {
    double knot = Gk_Def::FuzzKnot, real = Gk_Def::FuzzReal, pos = Gk_Def::FuzzPos, snap = Gk_Def::FuzzSnap;
    double absolute = VORNResabs;
};
// Filled during static initialisation and const, so later changes to the globals don't reach it.
Tolerances const atStart;
} // namespace

void vornResetBase() {
    VORNCallbackShared::ClearAbort();
    Gk_ErrMgr::ClearReports();
    Gk_ErrMgr::SetRaiseReturns(false);
    VORNError::SetOutput({});
    VORNUnitValue::SetReadUnit(VORNUnitNone);
    clear_sending_system_unit();
    Gk_Def::FuzzKnot = atStart.knot;
    Gk_Def::FuzzReal = atStart.real;
    Gk_Def::FuzzPos = atStart.pos;
    Gk_Def::FuzzSnap = atStart.snap;
    VORNResabs = atStart.absolute;
}
