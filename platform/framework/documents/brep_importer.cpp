/*
 * Gives importers of bodies their representation type and a refusal for each import call that a
 * derived class leaves alone. The constructors only hand the document down to
 * VORNImportRepresentation. The defaults read none of their arguments and change nothing, so a
 * caller learns from the answer alone that no body was taken.
 */
#include "platform/framework/documents/brep_importer.h"

VORNBRepImporter::VORNBRepImporter(VORNDocument* document) : VORNImportRepresentation(document) {}

VORNRepType const& VORNBRepImporter::GetType() const { return VornBRep; }

VORNDefaultBRepImporter::VORNDefaultBRepImporter(VORNDocument* document) : VORNBRepImporter(document) {}
// Passes on the address, so the document is referred to and not copied on the way to the base.
VORNDefaultBRepImporter::VORNDefaultBRepImporter(VORNDocument& document) : VORNBRepImporter(&document) {}

// With no result code to return, false stands for the refusal here and in AddAssembly.
bool VORNDefaultBRepImporter::AddBody(void*) { return false; }
QEBIResult VORNDefaultBRepImporter::AddCopiedBodyToLayer(void*, void*) { return VORN_E_DEFAULT; }
QEBIResult VORNDefaultBRepImporter::ImportSolid(VORNBRepExporter*, void*, Gk_ImportContext*) { return VORN_E_DEFAULT; }
QEBIResult VORNDefaultBRepImporter::ImportTopology(VORNBRepExporter*, void*, Gk_ImportContext*) {
    return VORN_E_DEFAULT;
}
QEBIResult VORNDefaultBRepImporter::ImportTrim(VORNBRepExporter*, void*, Gk_ImportContext*, bool) {
    return VORN_E_DEFAULT;
}
QEBIResult VORNDefaultBRepImporter::ImportWire(VORNBRepExporter*, void*, Gk_ImportContext*) { return VORN_E_DEFAULT; }
QEBIResult VORNDefaultBRepImporter::ImportTopologyAsTrim(VORNBRepExporter*, void*, Gk_ImportContext*, bool) {
    return VORN_E_DEFAULT;
}
QEBIResult VORNDefaultBRepImporter::ImportTopologyAsWire(VORNBRepExporter*, void*, Gk_ImportContext*) {
    return VORN_E_DEFAULT;
}
QEBIResult VORNDefaultBRepImporter::ImportProperly(VORNImportRepresentation*) { return VORN_E_DEFAULT; }
// The caller's list is left as it was, not emptied.
QEBIResult VORNDefaultBRepImporter::GetIdsCreatedFrom(VORNIdentifier const&, VORNIdentifiers&) {
    return VORN_E_DEFAULT;
}
bool VORNDefaultBRepImporter::AddAssembly(void*) { return false; }
