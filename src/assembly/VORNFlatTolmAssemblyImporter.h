#pragma once

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/kernel/entities/entity_list.h"
#include "platform/framework/base/morphs.h"
#include "platform/framework/assembly/assembly_exporter.h"
#include "platform/framework/assembly/assembly_importer.h"
#include "platform/connector/tolm_document.h"

#include "foundation/export.h"
#include "foundation/hash_list.h"
#include "foundation/hash_map.h"
#include "assembly/missing_parts.h"
#include "assembly/shared_groups.h"

class QEBCOLLECTION;
class QEBtransf;

// Brings an assembly of any format into one kernel document, flat: bodies where they belong, and no tree.
//
// A component is one placement of a definition; a definition is a part or a sub-assembly. Each definition is
// translated once, into a document of its own. Every component then gets copies of that document's entities, moved to
// its place and named after it; the last component of a definition takes the entities themselves. A sub-assembly's
// document is filled in the same way from its own components, so nesting goes away level by level.
//
// What fails is left out and the import goes on; a warning names it and says why, once for each definition. Results:
// VORN_S_PARTIAL when something is missing; the first failure when nothing arrived. An import that the user cancels leaves
// the target as it was.
class VORNFlatTolmAssemblyImporter : public VORNDefaultAssemblyImporter {
public:
    explicit VORNFlatTolmAssemblyImporter(VORNDocument* document);                 // a VORNTolmDocument, or null
    VORNFlatTolmAssemblyImporter(VORNFlatTolmAssemblyImporter& other);             // a fresh importer into the same document
    VORNFlatTolmAssemblyImporter& operator=(VORNFlatTolmAssemblyImporter const&) = delete;
    ~VORNFlatTolmAssemblyImporter() override;

    VORNRepType const& GetType() const override;

    // What the framework calls, in this order
    QEBIResult SetRequiredOptions(VORNOptions const& options) override;
    QEBIResult ProcessUserOptions() override;
    QEBIResult SetExporterOptions(VORNExportRepresentation* exporter) override;
    QEBIResult DoImport(VORNExportRepresentation* exporter) override;              // 2: the assembly has no components
    QEBIResult DoPostProcess() override;                                           // heals what the import added, when asked to

    // The import
    virtual QEBIResult ImportAssemblies(VORNAssemblyExporter* exporter);

    // Survey: how often is each definition placed?
    QEBIResult CollectAssemblyInformation();
    QEBIResult CollectAssemblyInformation(VORNIdentifier const& subAssembly);
    QEBIResult UpdateDefinitionRefCountMap(VORNIdentifier const& definition, bool& known);    // known: it was counted before
    QEBIResult ShouldCopyDefinition(VORNIdentifier const& definition, bool& copy);            // false for the last placement
    VORNHashList<VORNIdentifier> GetUniquePartDefinitionArray() const;

    // Definitions: each becomes a kernel document
    QEBIResult FindTargetDefinitionDoc(VORNIdentifier const& definition, VORNDocumentHandle& document);
    QEBIResult AddTargetDefinitionDoc(VORNIdentifier const& definition, VORNDocumentHandle document);      // the first one stays
    QEBIResult ImportComponentDefinition(VORNIdentifier const& definition, VORNDocumentHandle& document);
    QEBIResult ImportSubAssembly(VORNIdentifier const& subAssembly, VORNDocumentHandle& document);
    QEBIResult ImportPart(VORNIdentifier const& part, VORNDocumentHandle& document);

    // For a batch of parts whose post-processing may still run. The caller deletes both wrappers, and gives back the
    // context and the last handle; `source` stays null when nothing was handed over.
    QEBIResult ImportPart(VORNIdentifier const& part, QEBIDocument*& source, VORNDocumentHandle& sourceDocument,
                          QEBITolmDocument*& target, VORNConverter*& context, VORNDocumentHandle& toRelease);

    // Components: a definition's entities are put in their place
    QEBIResult GetComponentEntities(VORNDocumentHandle definition, VORNIdentifier& component, VORNAssemblyExporter* exporter,
                                    bool copy, VORNMorph3D const& unitMorph, ENTITY_LIST& placed, bool isSubAssembly);
    QEBIResult TransferAlias(VORNIdentifier const& publisher, ENTITY_LIST* entities);
    void HandleSelectionSetOfCopiedBodyWCS(ENTITY* copy);                          // into the shared selection sets that match
    void HandleLayersOfCopiedBodyWCS(ENTITY* original, ENTITY* copy);              // into the original's layers and sets

    // Cut features: tool bodies of a sub-assembly and the bodies that they cut, as one collection. Nothing is cut here.
    QEBIResult ImportFeaturesOf(VORNIdentifier const& subAssembly, VORNTolmDocument*& document);
    QEBIResult ImportFeature(VORNIdentifier const& feature, ENTITY_LIST& tools);   // replaces the list
    QEBIResult GetAffectedParts(VORNIdentifier const& feature, ENTITY_LIST& parts);
    QEBIResult PopulateCutFeature(ENTITY_LIST& tools, ENTITY_LIST& affected, VORNTolmDocument*& document);
    QEBIResult TransformCutFeature(QEBCOLLECTION* collection, VORNHashMap<ENTITY*, ENTITY*> const& copies,
                                   QEBtransf const& transform, bool const& copy, VORNString const& name,
                                   QEBCOLLECTION*& placed);
    QEBIResult FixAllFeatures();                                                   // at the end: the cut bodies join their tools

private:
    struct Component {                                                             // invalid where the source can't tell
        VORNIdentifier id, definition;
        std::string    lack;                                                       // why, then
    };
    struct Definition {                                                            // a part or a sub-assembly
        VORNIdentifier         id;
        bool                   isSubAssembly = false;
        QEBIResult             read = VORN_S_NO_ENTITIES;                          // of a sub-assembly's components:
        std::vector<Component> components;
        int  placements = 0;                                                       // that the assembly has
        int  placed     = 0;                                                       // made so far
        bool isTranslated = false;                                                 // a part, ahead of its first placement
        bool isTried      = false;                                                 // once is enough, also when it fails
        QEBIResult result = VORN_E_FAIL;
        std::string        lack;                                                   // why it is missing; else empty
        VORNDocumentHandle document;                                               // its entities; empty: there are none
    };
    struct PartConversion;                                                         // all that one of them holds

    Definition& DefinitionOf(VORNIdentifier const& id);                            // read when it is new
    QEBIResult  ReadComponents(VORNIdentifier const* subAssembly, std::vector<Component>& components,    // null: the roots
                               std::string& lack);
    void        CountPlacements(std::vector<Component> const& components);
    void        ImportInsideOut(Definition& subAssembly);
    void        ImportPartDefinition(Definition& part);
    QEBIResult  ConvertPart(VORNIdentifier const& part, PartConversion& conversion);
    void        TranslateAllParts();                                               // on several threads
    void        ReleaseSource(VORNDocumentHandle& source);                         // of a part or cut feature; throws nothing
    void        Settle(Definition& definition, QEBIResult result, VORNDocumentHandle document);
    QEBIResult  ImportRoot(Component const& component, VORNDocumentHandle& into);
    QEBIResult  PlaceComponent(Component const& component, VORNDocumentHandle& into);        // makes the document
    void        TellHostOf(VORNIdentifier const& subAssembly, VORNTolmDocument& document);

    struct Placement;                                                              // of one component
    ENTITY*     PlaceEntity(ENTITY* entity, Placement& placement);
    ENTITY*     PlaceShape(ENTITY* entity, Placement& placement);
    void        NoteBodies(Placement& placement);                                  // for the features that cut them
    QEBIResult  ImportCutFeature(VORNIdentifier const& feature, VORNTolmDocument* document);

    VORNTolmDocument*            _pTargetDocument   = nullptr;                     // none of the three is owned
    VORNAssemblyExporter*        _pAssemblyExporter = nullptr;
    VORNAssemblyFeatureExporter* _pFeatureExporter  = nullptr;                     // null: the assembly has no cut features
    VORNMorph3D  _unitMorph;                                                       // the assembly's lengths into the target's
    ENTITY_LIST  _preExistingEntities;                                             // there before the import: never healed
    SharedGroups _sharedGroups;
    MissingParts _missingParts;
    std::vector<Component> _rootComponents;
    std::unordered_map<void*, Definition> _definitions;                            // by native pointer
    std::vector<VORNIdentifier>           _uniquePartDefinitions;                  // in the order in which the survey met them
    std::vector<VORNDocumentHandle>       _sources;                                // of parts: aliases are asked of them until the end
    int  _partTranslationCount = 0;                                                // under the present root component
    bool _bMultiThreaded = false;                                                  // parts are translated before anything is placed
    bool _bLastInstance  = false;                                                  // the batch's last part is being translated
    bool _moveOn         = false;                                                  // what is placed now moves on with its sub-assembly
    std::unordered_map<void*, ENTITY_LIST> _componentEntities;                     // bodies that stand for a component, by native pointer
    std::unordered_map<int, std::vector<void*>> _componentsOfBody;                 // and back, by the body's number
    std::unordered_map<int, ENTITY_LIST> _cutBodies;                               // of each cut feature, by its collection's number
};

// The host's way in. Stores a new importer, count 0, and returns 0; without one null and VORN_E_FAIL.
extern "C" VORN_TOLM_EXPORT long VORNCreateTolmAssemblyImporter(VORNDocument* document, VORNAssemblyImporter** out);
