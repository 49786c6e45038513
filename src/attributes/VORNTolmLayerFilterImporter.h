#pragma once

#include <string>
#include <unordered_map>
#include <unordered_set>

#include "platform/framework/base/result.h"

#include "foundation/dynamic_array.h"

class QEBGROUP;
class VORNAttributeExporter;
class VORNDocumentFeatureExporter;
class VORNString;
class VORNTolmLayerImporter;

// Makes the source's layer filters: kernel groups of layers, told apart by name. A filter of type 0 holds every layer.
//
//     filters.TransferLayerFilterExceptALL(source, attributes, layers);    // all filters, and the layers of the others
//     filters.FillALLLayerFilter(layers);                                  // now that every layer is there
class VORNTolmLayerFilterImporter {
public:
    VORNTolmLayerFilterImporter();
    ~VORNTolmLayerFilterImporter();

    QEBIResult TransferLayerFilterExceptALL(VORNDocumentFeatureExporter*& exporter, VORNAttributeExporter*& attributes,
                                            VORNTolmLayerImporter*& layers);
    QEBIResult FillALLLayerFilter(VORNTolmLayerImporter* layers);                   // the first of type 0 alone

    // The filters known, in the order in which they came.
    bool       setLayerFilterList(VORNDynamicArray<QEBGROUP*>& filters);            // copied; always true
    void       setFiltersOfTarget(VORNDynamicArray<QEBGROUP*>& filters);            // the same; they are not the import's
    int        countOfImport() const;                                               // without those that it never met
    QEBIResult GetNumberofLayerFilters(int& count) const;
    QEBIResult GetIthLayerFilter(int i, QEBGROUP*& filter) const;                   // VORN_E_FAIL and null: outside
    QEBGROUP*  GetLayerFilter(VORNString const& name) const;                        // null: none
    VORNDynamicArray<QEBGROUP*> GetNewLayersCreated() const;                        // layers that only a filter names

    // The steps.
    QEBIResult createFilter(VORNDocumentFeatureExporter*& exporter, void*& source, QEBGROUP*& filter, bool& existed);
    QEBIResult addLayersToTheFilter(VORNTolmLayerImporter* layers, QEBGROUP* filter);

private:
    void addFilter(QEBGROUP* filter);
    void addMember(int layerNumber, QEBGROUP* filter, VORNAttributeExporter* attributes, VORNTolmLayerImporter& layers);

    VORNDynamicArray<QEBGROUP*>                 filters_;
    std::unordered_map<std::wstring, QEBGROUP*> byLabel_;                           // the first of each
    VORNDynamicArray<QEBGROUP*>                 newLayers_;
    std::unordered_set<QEBGROUP*>               ofTarget_;                          // alone: the source has none of the name
};
