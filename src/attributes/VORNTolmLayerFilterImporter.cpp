#include "attributes/VORNTolmLayerFilterImporter.h"

#include "attributes/VORNTolmLayerImporter.h"
#include "foundation/kernel_check.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/framework/documents/document_features.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

constexpr int allLayers = 0; // the type of a filter that holds every layer
constexpr int untold = -1;   // some sources answer with success and tell nothing

int typeOf(VORNDocumentFeatureExporter& source, void* filter) {
    VORN_LayerFilterType type{untold};
    return source.GetLayerFilterType(filter, type).IsSuccess() ? type : untold;
}

VORNString labelOf(QEBGROUP* filter) {
    VORNString label;
    Ko_AttribTransfer::getLabel(filter, label);
    return label;
}

} // namespace

VORNTolmLayerFilterImporter::VORNTolmLayerFilterImporter() = default;
VORNTolmLayerFilterImporter::~VORNTolmLayerFilterImporter() = default;

// The filters known

bool VORNTolmLayerFilterImporter::setLayerFilterList(VORNDynamicArray<QEBGROUP*>& filters) {
    VORNDynamicArray<QEBGROUP*> const given = filters; // may be our own
    filters_.clear();
    byLabel_.clear();
    ofTarget_.clear();
    for (QEBGROUP* const filter : given) addFilter(filter);
    return true;
}

void VORNTolmLayerFilterImporter::setFiltersOfTarget(VORNDynamicArray<QEBGROUP*>& filters) {
    setLayerFilterList(filters);
    ofTarget_.insert(filters_.begin(), filters_.end());
}

int VORNTolmLayerFilterImporter::countOfImport() const { return filters_.count() - static_cast<int>(ofTarget_.size()); }

void VORNTolmLayerFilterImporter::addFilter(QEBGROUP* filter) {
    filters_.add(filter);
    byLabel_.emplace(labelOf(filter).wide(), filter);
}

QEBIResult VORNTolmLayerFilterImporter::GetNumberofLayerFilters(int& count) const {
    count = filters_.count();
    return VORN_S_OK;
}

QEBIResult VORNTolmLayerFilterImporter::GetIthLayerFilter(int i, QEBGROUP*& filter) const {
    bool const isThere = i >= 0 && i < filters_.count();
    filter = isThere ? filters_[i] : nullptr;
    return isThere ? VORN_S_OK : VORN_E_FAIL;
}

QEBGROUP* VORNTolmLayerFilterImporter::GetLayerFilter(VORNString const& name) const {
    auto const known = byLabel_.find(name.wide());
    return known != byLabel_.end() ? known->second : nullptr;
}

VORNDynamicArray<QEBGROUP*> VORNTolmLayerFilterImporter::GetNewLayersCreated() const { return newLayers_; }

// The two passes

QEBIResult VORNTolmLayerFilterImporter::createFilter(VORNDocumentFeatureExporter*& exporter, void*& source,
                                                     QEBGROUP*& filter, bool& existed) {
    VORNString name;
    bool const isNamed = exporter->GetLayerFilterName(source, name).IsSuccess() && !name.isEmpty();
    filter = GetLayerFilter(name); // those without a name are one
    existed = filter != nullptr;
    if (existed) return VORN_S_OK;

    filter = new QEBGROUP; // the model's
    Ko_AttribTransfer::setGroupType(filter, Ko_AttribTransfer::LayerFilterGroup);
    if (isNamed) Ko_AttribTransfer::setLabel(filter, name);
    bool isCurrent = false;
    exporter->GetIsLayerFilterCurrent(source, isCurrent);
    if (isCurrent) Ko_AttribTransfer::setCurrent(filter, true);
    if (int const type = typeOf(*exporter, source); type != untold) Ko_AttribTransfer::setLayerFilterType(filter, type);
    return VORN_S_OK;
}

void VORNTolmLayerFilterImporter::addMember(int layerNumber, QEBGROUP* filter, VORNAttributeExporter* attributes,
                                            VORNTolmLayerImporter& layers) {
    QEBGROUP* layer = nullptr;
    if (!layers.GetLayer(layerNumber, layer).IsSuccess()) {
        layer = new QEBGROUP; // the model's
        Ko_AttribTransfer::setGroupType(layer, Ko_AttribTransfer::LayerGroup);
        newLayers_.add(layer);
        api_ct_add_to_group(layer, filter); // also when the source can't tell what it looks like
        layers.addLayer(layer, layerNumber, attributes);
        return;
    }
    api_ct_add_to_group(layer, filter);
}

QEBIResult VORNTolmLayerFilterImporter::TransferLayerFilterExceptALL(VORNDocumentFeatureExporter*& exporter,
                                                                     VORNAttributeExporter*& attributes,
                                                                     VORNTolmLayerImporter*& layers) {
    if (!exporter || !layers) return VORN_E_FAIL;
    int count = 0;
    QEBIResult const result = exporter->GetNumberLayerFilters(count);
    if (!result.IsSuccess()) return result;
    ko_contain_each(count, [&](int i) {
        void* source = nullptr;
        if (!exporter->GetIthLayerFilter(i, source).IsSuccess()) return;
        QEBGROUP* filter = nullptr;
        bool existed = false;
        all_or_nothing([&] { createFilter(exporter, source, filter, existed); });
        if (!existed) addFilter(filter); // first: a member that fails costs itself alone
        ofTarget_.erase(filter);
        int const type = typeOf(*exporter, source);
        if (type == untold || type == allLayers) return;
        int members = 0;
        exporter->GetNumberOfLayersInLayerFilter(source, members);
        ko_contain_each(members, [&](int j) {
            int number = untold;
            if (exporter->GetIthLayerInLayerFilter(source, j, number).IsSuccess() && number >= 0)
                addMember(number, filter, attributes, *layers);
        });
    });
    return VORN_S_OK;
}

QEBIResult VORNTolmLayerFilterImporter::FillALLLayerFilter(VORNTolmLayerImporter* layers) {
    for (QEBGROUP* const filter : filters_) {
        int type = untold;
        Ko_AttribTransfer::getLayerFilterType(filter, type);
        if (type == allLayers) return addLayersToTheFilter(layers, filter);
    }
    return VORN_E_FAIL;
}

QEBIResult VORNTolmLayerFilterImporter::addLayersToTheFilter(VORNTolmLayerImporter* layers, QEBGROUP* filter) {
    if (!layers || !filter) return VORN_E_FAIL;
    int count = 0;
    layers->GetNumberofLayers(count);
    QEBIResult result = VORN_S_OK;
    for (int i = 0; i < count; ++i) {
        QEBGROUP* layer = nullptr;
        result = layers->GetIthLayer(i, layer);
        if (result.IsSuccess()) api_ct_add_to_group(layer, filter);
    }
    return result;
}
