#pragma once

#include <memory>

#include "platform/framework/documents/document_features.h"

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class ENTITY;
class VORNTolmAttributeExporter;

// Shows the framework what a kernel document holds beside bodies: working coordinate systems, selection sets, layer
// filters and associative groups. Layers themselves are the attribute exporter's, which DoPreProcess makes ready.
//
// Systems, sets and filters go out as their native pointers, groups and their members as identifiers, all in the order
// of the document. What a question can't tell it leaves as it was. The result is then VORN_E_FAIL, but still 0 for the
// members of a set and for all that concerns a filter.
class VORNTolmDocFeatureExporter : public VORNDocumentFeatureExporter {
public:
    explicit VORNTolmDocFeatureExporter(VORNDocument* document);
    ~VORNTolmDocFeatureExporter() override;

    QEBIResult DoPreProcess() override;                        // collects; once, before any question. 2: nothing found
    QEBIResult GetAttributeExporter(VORNAttributeExporter*& exporter) override;     // lives as long as this

    QEBIResult GetNumberOfWorkingCoordinateSystems(int& n) override;
    QEBIResult GetWorkingCoordinateSystemAt(int i, void*& system) const override;
    QEBIResult GetMorphFromWorkingCoordinateSystem(void* system, VORNMorph3D& placement) const override;
    QEBIResult GetStateFromWorkingCoordinateSystem(void* system, bool& active) const override;

    QEBIResult GetNumberOfSelectionSets(int& n) const override;
    QEBIResult GetIthSelectionSet(int i, void*& set) const override;
    QEBIResult GetSelectionSetState(void*& set, bool& current) override;
    QEBIResult GetNoEntitiesForSelectionSet(void* set, int& n) const override;
    QEBIResult GetIthEntityFromSelectionSet(void* set, int i, void*& member) override;

    QEBIResult GetNumberLayerFilters(int& n) const override;
    QEBIResult GetIthLayerFilter(int i, void*& filter) const override;
    QEBIResult GetNumberOfLayersInLayerFilter(void*& filter, int& n) const override;
    QEBIResult GetIthLayerInLayerFilter(void*& filter, int i, int& layer) const override;          // its number
    QEBIResult GetLayerFilterType(void*& filter, VORN_LayerFilterType& type) override;
    QEBIResult GetLayerFilterName(void*& filter, VORNString& name) override;
    QEBIResult GetIsLayerFilterCurrent(void*& filter, bool& current) override;
    QEBIResult GetCurrentLayer(int& layer) const override;                          // not exported: VORN_E_FAIL

    QEBIResult GetNumberOfGroups(int& n) const override;                            // VORN_E_FAIL with 0: none
    QEBIResult GetIthGroup(int i, Id& group) override;
    QEBIResult GetNoEntitiesInGroup(Id const& group, int& n) const override;        // VORN_E_FAIL: an empty one too
    QEBIResult GetIthEntityFromGroup(Id const& group, int i, Id& member) override;
    bool       IsGroup(Id const& member) override;

private:
    VORNDynamicArray<ENTITY*>                  systems_;
    VORNDynamicArray<ENTITY*>                  selectionSets_;
    VORNDynamicArray<ENTITY*>                  layerFilters_;
    std::unique_ptr<VORNTolmAttributeExporter> attributes_;
    VORNDynamicArray<ENTITY*>                  groups_;
};

// The host's way in. Stores a new exporter, count 0, and returns 0; without one null and VORN_E_FAIL.
extern "C" VORN_TOLM_EXPORT long VORNCreateTolmDocFeatureExporter(VORNDocument* document, void** out);
