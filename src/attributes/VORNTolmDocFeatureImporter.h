#pragma once

#include <memory>
#include <string>
#include <unordered_map>

#include "platform/kernel/entities/entity_list.h"
#include "platform/framework/documents/document_features.h"

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class QEBCOLLECTION;
class QEBGROUP;
class VORNTolmLayerFilterImporter;
class VORNTolmLayerImporter;
class WCS;

// Brings into a kernel document what the source holds beside bodies: working coordinate systems, selection sets, layer
// filters with their layers, associative groups and notes.
//
// DoImport makes them, DoPostProcess hands them to the document and counts them in the summary. Sets and groups get the
// entities that the body import of the same conversion linked to the source's members, so that import comes first; a
// member without a link is left out. Sets, filters and layers that the document has already are added to, not doubled.
//
// What fails costs itself alone. What was made belongs to the importer until DoPostProcess has handed it over, and goes with
// it if that never comes.
class VORNTolmDocFeatureImporter : public VORNDocumentFeatureImporter {
public:
    explicit VORNTolmDocFeatureImporter(VORNDocument* document);               // a VORNTolmDocument
    ~VORNTolmDocFeatureImporter() override;

    QEBIResult SetExporterOptions(VORNExportRepresentation* source) override;  // sets none; VORN_E_FAIL for null
    QEBIResult DoImport(VORNExportRepresentation* source) override;            // 2: the source has none, notes apart
    QEBIResult DoPostProcess() override;

    // The steps of DoImport, in its order. It reads none of their results: what fails is left out.
    QEBIResult Prepare();                                                      // finds the document's sets and layers
    QEBIResult ImportLocalCoordinateSystems(VORNDocumentFeatureExporter*& source, VORNAttributeExporter*& attributes);
    QEBIResult ImportSelectionSets(VORNDocumentFeatureExporter*& source, VORNAttributeExporter*& attributes,
                                   VORNDocument*& sourceDocument);
    QEBIResult ImportLayerFilters(VORNDocumentFeatureExporter*& source, VORNAttributeExporter*& attributes);
    QEBIResult ImportGroups(VORNDocumentFeatureExporter*& source, VORNAttributeExporter*& attributes,
                            VORNDocument*& sourceDocument);
    QEBIResult ImportNotes(VORNDocumentFeatureExporter*& source);

    // What the steps stand on.
    QEBIResult     GetSelectionSet(VORNString const& name, QEBGROUP*& group) const;     // VORN_E_FAIL and null: none
    QEBIResult     FillAllLayerFilters(VORNTolmLayerImporter*& layers);        // only after Prepare
    QEBCOLLECTION* CreateCollections(VORNDocumentFeatureExporter*& source, VORNRepLinker*& links,
                                     VORNIdentifier const& group);             // nested ones too; null: it would be empty

    // What DoPostProcess will hand over.
    VORNDynamicArray<QEBGROUP*>      GetSelectionSetList() const;
    VORNDynamicArray<QEBCOLLECTION*> GetGroupList() const;
    QEBIResult SetGroupList(VORNDynamicArray<QEBCOLLECTION*>& groups);
    QEBIResult SetLayerFilterList(VORNDynamicArray<QEBGROUP*>& filters);       // VORN_E_FAIL before Prepare
    QEBIResult SetSelectionSetList(VORNDynamicArray<QEBGROUP*>& sets);         // not supported: VORN_E_FAIL

private:
    bool        importFrom(VORNDocumentFeatureExporter* source);               // false: it has nothing, notes apart
    void        importSystem(VORNDocumentFeatureExporter& source, int i, double scale, VORNAttributeExporter* attributes);
    void        importSet(VORNDocumentFeatureExporter& source, int i, VORNAttributeExporter& attributes,
                          VORNRepLinker const* links);
    void        keepSet(QEBGROUP* set);
    QEBGROUP*   setOfName(VORNString const& name);             // makes it, if need be
    void        addToSet(ENTITY* member, QEBGROUP* set);       // or the bodies that healing made of it
    void        importNote(VORNDocumentFeatureExporter& source, int i);
    ENTITY_LIST forDocument() const;                           // in the order in which it gets them
    void        writeSummary();
    void        startAnew();
    template <class Group> void leaveToOthers(VORNDynamicArray<Group*> const& groups);

    VORNDynamicArray<QEBGROUP*>                  selectionSets_;
    std::unordered_map<std::wstring, QEBGROUP*>  setsByName_;          // the first of each
    VORNDynamicArray<WCS*>                       systems_;
    std::unique_ptr<VORNTolmLayerFilterImporter> layerFilters_;        // null before Prepare, as layers_
    std::unique_ptr<VORNTolmLayerImporter>       layers_;
    ENTITY_LIST                                  separatedBodies_;     // groups of bodies that healing made of one
    ENTITY_LIST                                  wholeMembers_;        // of sets: those that healing left in one piece
    VORNDynamicArray<QEBCOLLECTION*>             groups_;              // top level only
    VORNDynamicArray<QEBCOLLECTION*>             notes_;
    std::unordered_map<void*, QEBCOLLECTION*>    collections_;         // by source group; null: empty, or being made
    ENTITY_LIST                                  others_;              // in the document before the import, or given to us
    bool                                         handedOver_ = false;
};

// The host's way in. Stores a new importer, count 0, and returns 0; without one null and VORN_E_FAIL.
extern "C" VORN_TOLM_EXPORT long VORNCreateTolmDocFeatureImporter(VORNDocument* document,
                                                                  VORNDocumentFeatureImporter** out);
