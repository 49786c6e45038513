#pragma once

#include "platform/framework/base/result.h"

class VORNMorph3D;
class WCS;

// View of a kernel working coordinate system: a VORNKoWCS* is the WCS* itself.
class VORNKoWCS {
public:
    VORNKoWCS(VORNKoWCS const&) = delete;
    static VORNKoWCS* of(WCS* system) { return reinterpret_cast<VORNKoWCS*>(system); }
    WCS* getDef() const { return reinterpret_cast<WCS*>(const_cast<VORNKoWCS*>(this)); }

    QEBIResult GetMorph(VORNMorph3D& morph) const;             // from the system into the model
    QEBIResult GetActiveState(bool& active) const;             // false when it was never set
    QEBIResult SetActiveState(bool active);
};
