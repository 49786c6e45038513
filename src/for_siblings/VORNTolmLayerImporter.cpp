// Layers by name, and a current one for whatever comes next. Conversions name the layer of each entity.

#include "attributes/VORNTolmLayerImporter.h"

#include "platform/connector/attrib_transfer.h"
#include "platform/kernel/modelling/groups.h"

// Puts an entity into the layer whose number it carries, and has that layer made if there is none
// yet. An entity without a number is left alone, with VORN_E_NOTHING_DONE.
QEBIResult VORNTolmLayerImporter::AddEntityToGroup(ENTITY* entity) {
    if (!entity) return VORN_E_FAIL;
    int number = -1;
    if (!Ko_AttribTransfer::getLayer(entity, number)) return VORN_E_NOTHING_DONE;
    if (QEBGROUP* layer = nullptr; GetLayer(number, layer).IsSuccess())
        api_ct_add_to_group(entity, layer);
    else
        makeLayer(entity, number);
    return VORN_S_OK;
}

QEBIResult VORNTolmLayerImporter::GetLayer(VORNString const& name, QEBGROUP*& layer) const {
    layer = nullptr;
    for (QEBGROUP* const each : layers_) {
        // Fresh for each layer, so that no label is left over from the one before.
        VORNString label;
        Ko_AttribTransfer::getLabel(each, label);
        if (!label.equals(name)) continue;
        layer = each;
        return VORN_S_OK;
    }
    return VORN_E_FAIL;
}

QEBIResult VORNTolmLayerImporter::SetCurrentLayer(int number) {
    QEBGROUP* layer = nullptr;
    // The mark is put on the layer itself, which is where GetCurrentLayer looks for it.
    return GetLayer(number, layer).IsSuccess() && Ko_AttribTransfer::setCurrent(layer, true) ? VORN_S_OK : VORN_E_FAIL;
}

// The first layer marked as current decides. VORN_E_FAIL means that there are layers but none is
// marked; VORN_E_NOTHING_DONE, that there are no layers or the marked one has no number.
QEBIResult VORNTolmLayerImporter::GetCurrentLayer(int& number) const {
    if (layers_.count() == 0) return VORN_E_NOTHING_DONE;
    for (QEBGROUP* const layer : layers_)
        if (bool isCurrent = false; Ko_AttribTransfer::getCurrent(layer, isCurrent) && isCurrent)
            return Ko_AttribTransfer::getID(layer, number) ? VORN_S_OK : VORN_E_NOTHING_DONE;
    return VORN_E_FAIL;
}
