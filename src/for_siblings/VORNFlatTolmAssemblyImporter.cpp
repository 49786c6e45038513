// Single questions to an assembly importer: about its definitions, their documents, the aliases of their entities.

#include "assembly/VORNFlatTolmAssemblyImporter.h"

#include "assembly/aliases.h"
#include "attributes/VORNTolmAliasAttributeImporter.h"
#include "foundation/kernel_check.h"

// Gives all entities of the list the aliases of one publisher. An empty list counts as success,
// and the result doesn't tell whether an alias was attached.
QEBIResult VORNFlatTolmAssemblyImporter::TransferAlias(VORNIdentifier const& publisher, ENTITY_LIST* entities) {
    if (!entities || entities->count() == 0) return VORN_S_OK;
    // Stays null without an assembly exporter, and the importer is then given null.
    VORNAttributeExporter* attributes = nullptr;
    if (_pAssemblyExporter) _pAssemblyExporter->GetAttributeExporter(attributes);
    VORNTolmAliasAttributeImporter importer;
    importer.SetPublisher(publisher);
    importer.SetAttributeExporter(attributes);
    ko_contain_each(entities->count(), [&](int i) { AttachAliases(importer, (*entities)[i]); });
    return VORN_S_OK;
}

QEBIResult VORNFlatTolmAssemblyImporter::CollectAssemblyInformation(VORNIdentifier const& subAssembly) {
    if (!_pAssemblyExporter || _pAssemblyExporter->GetType() != VornAssembly) return VORN_E_INVALID_ARGUMENT;
    // The reference has to outlast CountPlacements, because the result is read from it afterwards.
    // That result is the one stored in the definition, and the components are counted even if it
    // is a failure.
    Definition const& definition = DefinitionOf(subAssembly);
    CountPlacements(definition.components);
    return definition.read;
}

// Builds a new list at each call, so changes to it don't reach the importer's own definitions.
VORNHashList<VORNIdentifier> VORNFlatTolmAssemblyImporter::GetUniquePartDefinitionArray() const {
    VORNHashList<VORNIdentifier> definitions;
    for (VORNIdentifier const& definition : _uniquePartDefinitions) definitions.Add(definition);
    return definitions;
}

QEBIResult VORNFlatTolmAssemblyImporter::AddTargetDefinitionDoc(VORNIdentifier const& definition,
                                                                VORNDocumentHandle document) {
    Definition& known = DefinitionOf(definition);
    // The first valid document stays: a later one for the same definition is ignored, and the
    // caller still gets VORN_S_OK.
    if (!known.document.IsValid()) Settle(known, VORN_S_OK, document);
    return VORN_S_OK;
}
