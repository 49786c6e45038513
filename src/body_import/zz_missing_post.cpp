// Stands in until the sources are there.
#include "attributes/VORNTolmAliasAttributeImporter.h"
#include "attributes/VORNTolmLayerImporter.h"
#include "body_import/VORNTolmBRepImporter.h"
#include "body_import/VORNTolmMTPostProcessWork.h"
#include "model/ko_doctag.h"
#include "platform/connector/tolm_document.h"
// Gives the alias importer, the layer importer and the multithreaded post-process work bodies that
// ignore their arguments and return fixed values. DoPostProcess is the one method here that does
// work: it lets the document finish its post-processing and then hands the resulting solids to the
// base document. The static work object that the importer holds is also defined here.
VORNTolmAliasAttributeImporter::VORNTolmAliasAttributeImporter() {}
VORNTolmAliasAttributeImporter::~VORNTolmAliasAttributeImporter() {}
QEBIResult VORNTolmAliasAttributeImporter::SetAttributeExporter(VORNAttributeExporter*) { return 0; }
QEBIResult VORNTolmAliasAttributeImporter::TransferAlias(VORNIdentifier const&, VORNIdentifier&) { return 0; }
VORNTolmLayerImporter::VORNTolmLayerImporter() {}
VORNTolmLayerImporter::~VORNTolmLayerImporter() {}
QEBIResult VORNTolmLayerImporter::addLayer(QEBGROUP*) { return 0; }
QEBIResult VORNTolmLayerImporter::transferLayer(ENTITY*, VORNIdentifier const&, VORNAttributeExporter*, Ko_BodyTag*,
                                                int) {
    return 0;
}
bool VORNTolmLayerImporter::setLayerAttMap(VORNHashMap<QEBGROUP*, bool>*) { return true; }
VORNTolmMTPostProcessWork VORNTolmBRepImporter::_multiThreadPostProcessWork;
bool VORNTolmMTPostProcessWork::withdraw(Ko_DocumentTag*) { return false; }
void VORNTolmMTPostProcessWork::process(void*) {}
QEBIResult VORNTolmBRepImporter::DoPostProcess() {
    // Runs before the solids are gathered, so that the list holds what post-processing has left in
    // the document.
    document_->PostProcess();
    ENTITY_LIST solids;
    document_->GetSolidEntityList(solids);
    document_->GetBaseDoc()->AppendNativeEntityList(&solids);
    return 0;
}
