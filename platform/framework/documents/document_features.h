/*
 * Declares the two sides on which document features cross a conversion: an exporter that is asked
 * for them and an importer base that takes them. Coordinate systems, selection sets and layer
 * filters are passed as void* handles, groups, notes and featured part entities as identifiers. A
 * handle or identifier got by index is the key to the further queries about that member, so the
 * count comes first, then the member, then its details.
 */
#pragma once

#include "platform/framework/base/result.h"
#include "platform/framework/base/text.h"
#include "platform/framework/base/morphs.h"
#include "platform/framework/documents/identifier.h"
#include "platform/framework/documents/document.h"
#include "platform/framework/documents/representation.h"
#include "platform/framework/documents/brep_exporter.h"

#pragma GCC visibility push(default)

// The fixed int type lets the enum hold any int without an enumerator for it. Without it, a cast
// from a number outside the enum's tiny range would be undefined.
enum VORN_LayerFilterType : int {};                                  // 0: the filter of all layers; others pass through

// What a document has beside its bodies: coordinate systems, selection sets, layer filters, groups and notes.
//
// An import keeps what is in a group, not its name.
//
// Each kind is a count, its members by index from 0, and questions about one member. A source overrides what it has;
// every other query answers VORN_E_DEFAULT and writes nothing.
class VORNDocumentFeatureExporter : public VORNExportRepresentation {
public:
    // Each string spells its own name. As static constexpr members they are inline and need no
    // definition in the .cpp.
    static constexpr char const *VORNDocumentFeatureTypeSelectionSet = "VORNDocumentFeatureTypeSelectionSet",
        *VORNDocumentFeatureTypeWorkingCoordinateSystem = "VORNDocumentFeatureTypeWorkingCoordinateSystem",
        *VORNDocumentFeatureTypeAssociativeGroup = "VORNDocumentFeatureTypeAssociativeGroup";
    using Id = VORNIdentifier;

    explicit VORNDocumentFeatureExporter(VORNDocument* document);
    VORNRepType const& GetType() const override;                     // VornDocumentFeature
    // Not const, unlike most of the other counts. An override has to repeat constness and void* or
    // void*& exactly, or it hides the query instead of answering it; writing override makes the
    // compiler check.
    virtual QEBIResult GetNumberOfWorkingCoordinateSystems(int& n);
    virtual QEBIResult GetWorkingCoordinateSystemAt(int i, void*& system) const;
    virtual QEBIResult GetMorphFromWorkingCoordinateSystem(void* system, VORNMorph3D& placement) const;
    virtual QEBIResult GetStateFromWorkingCoordinateSystem(void* system, bool& active) const;
    virtual QEBIResult GetNumberOfSelectionSets(int& n) const;
    virtual QEBIResult GetIthSelectionSet(int i, void*& set) const;
    virtual QEBIResult GetSelectionSetState(void*& set, bool& current);
    virtual QEBIResult GetNoEntitiesForSelectionSet(void* set, int& n) const;
    // Valid indices end at the count from GetNoEntitiesForSelectionSet for the same set: with n =
    // 3 they are 0, 1 and 2.
    virtual QEBIResult GetIthEntityFromSelectionSet(void* set, int i, void*& member);
    virtual QEBIResult GetNumberLayerFilters(int& n) const;
    virtual QEBIResult GetIthLayerFilter(int i, void*& filter) const;
    virtual QEBIResult GetNumberOfLayersInLayerFilter(void*& filter, int& n) const;
    // The result is a layer number, not a handle, as it is in GetCurrentLayer.
    virtual QEBIResult GetIthLayerInLayerFilter(void*& filter, int i, int& layer) const;
    virtual QEBIResult GetLayerFilterType(void*& filter, VORN_LayerFilterType& type);
    virtual QEBIResult GetLayerFilterName(void*& filter, VORNString& name);
    virtual QEBIResult GetIsLayerFilterCurrent(void*& filter, bool& current);
    virtual QEBIResult GetCurrentLayer(int& layer) const;
    virtual QEBIResult GetNumberOfGroups(int& n) const;
    virtual QEBIResult GetIthGroup(int i, Id& group);
    virtual QEBIResult GetNoEntitiesInGroup(Id const& group, int& n) const;
    // A member may be a group itself. IsGroup tells, so a caller that wants single entities can
    // descend into it.
    virtual QEBIResult GetIthEntityFromGroup(Id const& group, int i, Id& member);
    virtual bool       IsGroup(Id const& member);                    // false
    virtual QEBIResult GetNumberOfNotes(int& n) const;
    virtual QEBIResult GetIthNote(int i, Id& note);
    virtual QEBIResult GetNameOfNote(Id const& note, VORNString& name) const;
    virtual QEBIResult GetNumberOfParametersInNote(Id const& note, int& n) const;
    virtual QEBIResult GetIthParameterFromNote(Id const& note, int i, Id& parameter);
    // Takes the identifier that GetIthParameterFromNote gave, not that of the note.
    virtual QEBIResult GetParameterInfo(Id const& parameter, VORNString& name, VORNString& value, int& type) const;
    virtual QEBIResult GetNumberOfFeaturedPartEntities(int& n) const;
    virtual QEBIResult GetFeaturedPartEntityAt(int i, Id& entity);
};

// Fixes the representation type for importers of features; what they do with the features is left
// to derived classes.
class VORNDocumentFeatureImporter : public VORNImportRepresentation {
public:
    explicit VORNDocumentFeatureImporter(VORNDocument* document);    // null allowed
    // For callers that have a document for certain; nullptr can only choose the pointer overload.
    explicit VORNDocumentFeatureImporter(VORNDocument& document);
    VORNRepType const& GetType() const override;                     // VornDocumentFeature
};

#pragma GCC visibility pop
