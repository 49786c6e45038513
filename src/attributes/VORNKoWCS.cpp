/*
 * Reads and sets a working coordinate system through a view that is the WCS pointer itself.
 */
#include "attributes/VORNKoWCS.h"

#include "foundation/conversions.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/kernel/entities/geometry_entities.h"

QEBIResult VORNKoWCS::GetMorph(VORNMorph3D& morph) const {
    morph = Ko_Morph(getDef()->to_model());
    return VORN_S_OK;
}

QEBIResult VORNKoWCS::GetActiveState(bool& active) const {
    // The result of getCurrent isn't checked, so false stands unless it writes something else.
    active = false;
    Ko_AttribTransfer::getCurrent(getDef(), active);
    return VORN_S_OK;
}

QEBIResult VORNKoWCS::SetActiveState(bool active) {
    return Ko_AttribTransfer::setCurrent(getDef(), active) ? VORN_S_OK : VORN_E_FAIL;
}
