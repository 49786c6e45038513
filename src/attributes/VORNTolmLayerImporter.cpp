#include "attributes/VORNTolmLayerImporter.h"

#include "platform/connector/attrib_transfer.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/runtime/blocks.h"

int layerOf(VORNIdentifier const& source, VORNAttributeExporter* exporter) {
    int number = -1;
    bool const isTold = exporter && exporter->GetLayer(source, number).IsSuccess();
    return isTold && number >= 0 ? number : -1;
}

VORNTolmLayerImporter::VORNTolmLayerImporter() = default;
VORNTolmLayerImporter::~VORNTolmLayerImporter() = default;

// Entities

QEBIResult VORNTolmLayerImporter::transferLayer(ENTITY* entity, VORNIdentifier const& source,
                                                VORNAttributeExporter* exporter, Ko_BodyTag*, int ownerLayer) {
    if (!entity || !source.IsValid() || !exporter) return VORN_E_FAIL;
    int const number = layerOf(source, exporter);
    if (number < 0) return VORN_E_FAIL;

    QEBGROUP* layer = nullptr;
    QEBIResult const known = GetLayer(number, layer);
    bool const isCovered = ownerLayer != -1 && (ownerLayer < 0 || ownerLayer == number);
    if (isCovered) return known;
    if (layer) {
        api_ct_add_to_group(entity, layer);
        CheckForAttributes(source, layer, exporter, number);
        return VORN_S_OK;
    }
    layer = makeLayer(entity, number);
    AttachLayerAttributes(source, layer, exporter, -1);
    return VORN_S_OK;
}

QEBGROUP* VORNTolmLayerImporter::makeLayer(ENTITY* firstMember, int number) {
    QEBGROUP* layer = nullptr; // the model's
    all_or_nothing([&] {
        layer = new QEBGROUP;
        Ko_AttribTransfer::setGroupType(layer, Ko_AttribTransfer::LayerGroup);
        Ko_AttribTransfer::setID(layer, number);
        api_ct_add_to_group(firstMember, layer);
        addLayer(layer);
    });
    return layer;
}

// The layers known

bool VORNTolmLayerImporter::setLayerList(VORNDynamicArray<QEBGROUP*>& layers) {
    layers_ = layers;
    indexLayers();
    return true;
}

bool VORNTolmLayerImporter::setLayerAttMap(VORNHashMap<QEBGROUP*, bool>* map) {
    complete_ = *map;
    return true;
}

QEBIResult VORNTolmLayerImporter::addLayer(QEBGROUP* group) {
    layers_.add(group);
    indexLayer(group);
    return VORN_S_OK;
}

QEBIResult VORNTolmLayerImporter::addLayer(QEBGROUP* group, int number, VORNAttributeExporter* exporter) {
    if (!Ko_AttribTransfer::setID(group, number)) return VORN_E_FAIL;
    addLayer(group);
    complete_.Add(group, AttachLayerAttributes(group, exporter, number).IsSuccess());
    return VORN_S_OK;
}

void VORNTolmLayerImporter::indexLayers() {
    byNumber_.Clear();
    for (QEBGROUP* const layer : layers_) indexLayer(layer);
}

// Of several layers with one number the first counts: the index keeps it.
void VORNTolmLayerImporter::indexLayer(QEBGROUP* layer) {
    if (int number = -1; Ko_AttribTransfer::getID(layer, number) && number >= 0) byNumber_.Add(number, layer);
}

QEBIResult VORNTolmLayerImporter::GetNumberofLayers(int& count) const {
    count = layers_.count();
    return VORN_S_OK;
}

QEBIResult VORNTolmLayerImporter::GetIthLayer(int i, QEBGROUP*& layer) const {
    if (i < 0 || i >= layers_.count()) return VORN_E_FAIL;
    int number = -1;
    bool const isNumbered = Ko_AttribTransfer::getID(layers_[i], number) && number >= 0;
    layer = isNumbered ? layers_[i] : nullptr;
    return isNumbered ? VORN_S_OK : VORN_E_FAIL;
}

QEBIResult VORNTolmLayerImporter::GetLayer(int number, QEBGROUP*& layer) const {
    layer = nullptr;
    return byNumber_.Get(number, layer) ? VORN_S_OK : VORN_E_FAIL;
}

// Their attributes

namespace {

// `layer` is the layer's number, or an entity that is on it. False when the source told nothing.
template <class Layer>
bool attachAttributes(QEBGROUP* group, VORNAttributeExporter* exporter, Layer const& layer) {
    if (!exporter->IsCorvaneExporter()) return false;
    VORNString name;
    bool const hasName = exporter->GetLayerName(layer, name).IsSuccess();
    if (hasName) Ko_AttribTransfer::setLabel(group, name);

    double colour[4] = {};
    bool const hasColour = exporter->GetLayerColor(layer, colour).IsSuccess();
    if (hasColour) Ko_AttribTransfer::setColor(group, {colour[0], colour[1], colour[2]}, false, false);

    bool isCurrent = false;
    bool const hasState = exporter->GetLayerState(layer, isCurrent).IsSuccess();
    if (hasState && isCurrent) Ko_AttribTransfer::setCurrent(group, true);
    return hasName || hasColour || hasState;
}

} // namespace

QEBIResult VORNTolmLayerImporter::AttachLayerAttributes(QEBGROUP* group, VORNAttributeExporter* exporter, int number) {
    return group && exporter && attachAttributes(group, exporter, number) ? VORN_S_OK : VORN_E_FAIL;
}

QEBIResult VORNTolmLayerImporter::AttachLayerAttributes(VORNIdentifier const& source, QEBGROUP* group,
                                                        VORNAttributeExporter* exporter, int number) {
    if (!source.IsValid() || !group || !exporter) return VORN_E_FAIL;
    if (number >= 0) {
        Ko_AttribTransfer::setID(group, number);
        indexLayers();
    }
    attachAttributes(group, exporter, source);
    return VORN_S_OK;
}

QEBIResult VORNTolmLayerImporter::CheckForAttributes(VORNIdentifier const& source, QEBGROUP* group,
                                                     VORNAttributeExporter* exporter, int) {
    bool* const isComplete = complete_.Find(group);
    if (!isComplete || *isComplete) return VORN_E_NOTHING_DONE;
    QEBIResult const result = AttachLayerAttributes(source, group, exporter, -1);
    *isComplete = result.IsSuccess();
    return result;
}
