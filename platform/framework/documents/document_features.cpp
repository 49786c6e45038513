/*
 * Gives every document feature query a default answer, so that a source overrides just the kinds
 * it has. The defaults return VORN_E_DEFAULT and leave their outputs alone; IsGroup, which has no
 * result code, says false. A caller goes from a count to a member by index and then to questions
 * about that member, and has to check the result at each step. The importer adds nothing to its
 * base but the type.
 */
#include "platform/framework/documents/document_features.h"

VORNDocumentFeatureExporter::VORNDocumentFeatureExporter(VORNDocument* document) : VORNExportRepresentation(document) {}

VORNRepType const& VORNDocumentFeatureExporter::GetType() const { return VornDocumentFeature; }

// The number isn't set to 0 here. A caller that loops up to n without checking the result would
// use whatever n held before.
QEBIResult VORNDocumentFeatureExporter::GetNumberOfWorkingCoordinateSystems(int&) { return VORN_E_DEFAULT; }
QEBIResult VORNDocumentFeatureExporter::GetWorkingCoordinateSystemAt(int, void*&) const { return VORN_E_DEFAULT; }
// The placement stays as the caller made it, so it must not be applied unless the result says that
// it was written.
QEBIResult VORNDocumentFeatureExporter::GetMorphFromWorkingCoordinateSystem(void*, VORNMorph3D&) const {
    return VORN_E_DEFAULT;
}
QEBIResult VORNDocumentFeatureExporter::GetStateFromWorkingCoordinateSystem(void*, bool&) const {
    return VORN_E_DEFAULT;
}
QEBIResult VORNDocumentFeatureExporter::GetNumberOfSelectionSets(int&) const { return VORN_E_DEFAULT; }
QEBIResult VORNDocumentFeatureExporter::GetIthSelectionSet(int, void*&) const { return VORN_E_DEFAULT; }
// The set is passed by reference, but this default changes neither it nor the flag.
QEBIResult VORNDocumentFeatureExporter::GetSelectionSetState(void*&, bool&) { return VORN_E_DEFAULT; }
QEBIResult VORNDocumentFeatureExporter::GetNoEntitiesForSelectionSet(void*, int&) const { return VORN_E_DEFAULT; }
QEBIResult VORNDocumentFeatureExporter::GetIthEntityFromSelectionSet(void*, int, void*&) { return VORN_E_DEFAULT; }
QEBIResult VORNDocumentFeatureExporter::GetNumberLayerFilters(int&) const { return VORN_E_DEFAULT; }
QEBIResult VORNDocumentFeatureExporter::GetIthLayerFilter(int, void*&) const { return VORN_E_DEFAULT; }
QEBIResult VORNDocumentFeatureExporter::GetNumberOfLayersInLayerFilter(void*&, int&) const { return VORN_E_DEFAULT; }
QEBIResult VORNDocumentFeatureExporter::GetIthLayerInLayerFilter(void*&, int, int&) const { return VORN_E_DEFAULT; }
// The type isn't reset to 0, which would stand for the filter of all layers.
QEBIResult VORNDocumentFeatureExporter::GetLayerFilterType(void*&, VORN_LayerFilterType&) { return VORN_E_DEFAULT; }
QEBIResult VORNDocumentFeatureExporter::GetLayerFilterName(void*&, VORNString&) { return VORN_E_DEFAULT; }
QEBIResult VORNDocumentFeatureExporter::GetIsLayerFilterCurrent(void*&, bool&) { return VORN_E_DEFAULT; }
QEBIResult VORNDocumentFeatureExporter::GetCurrentLayer(int&) const { return VORN_E_DEFAULT; }
QEBIResult VORNDocumentFeatureExporter::GetNumberOfGroups(int&) const { return VORN_E_DEFAULT; }
QEBIResult VORNDocumentFeatureExporter::GetIthGroup(int, Id&) { return VORN_E_DEFAULT; }
QEBIResult VORNDocumentFeatureExporter::GetNoEntitiesInGroup(Id const&, int&) const { return VORN_E_DEFAULT; }
QEBIResult VORNDocumentFeatureExporter::GetIthEntityFromGroup(Id const&, int, Id&) { return VORN_E_DEFAULT; }
// With no groups to offer, false is the fitting answer: every member then counts as a plain one.
bool VORNDocumentFeatureExporter::IsGroup(Id const&) { return false; }
QEBIResult VORNDocumentFeatureExporter::GetNumberOfNotes(int&) const { return VORN_E_DEFAULT; }
QEBIResult VORNDocumentFeatureExporter::GetIthNote(int, Id&) { return VORN_E_DEFAULT; }
QEBIResult VORNDocumentFeatureExporter::GetNameOfNote(Id const&, VORNString&) const { return VORN_E_DEFAULT; }
QEBIResult VORNDocumentFeatureExporter::GetNumberOfParametersInNote(Id const&, int&) const { return VORN_E_DEFAULT; }
QEBIResult VORNDocumentFeatureExporter::GetIthParameterFromNote(Id const&, int, Id&) { return VORN_E_DEFAULT; }
// None of the three outputs is written, so name, value and type are to be used only after a result
// that says so.
QEBIResult VORNDocumentFeatureExporter::GetParameterInfo(Id const&, VORNString&, VORNString&, int&) const {
    return VORN_E_DEFAULT;
}
QEBIResult VORNDocumentFeatureExporter::GetNumberOfFeaturedPartEntities(int&) const { return VORN_E_DEFAULT; }
QEBIResult VORNDocumentFeatureExporter::GetFeaturedPartEntityAt(int, Id&) { return VORN_E_DEFAULT; }

VORNDocumentFeatureImporter::VORNDocumentFeatureImporter(VORNDocument* document) : VORNImportRepresentation(document) {}
// Passes the address on, so both constructors reach the same base constructor, this one never with
// null.
VORNDocumentFeatureImporter::VORNDocumentFeatureImporter(VORNDocument& document)
    : VORNImportRepresentation(&document) {}

// Returns a reference to a namespace constant, which outlives every importer.
VORNRepType const& VORNDocumentFeatureImporter::GetType() const { return VornDocumentFeature; }
