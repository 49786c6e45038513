/*
 * Supplies the fallback behaviour of an assembly source and of its feature source, and the value
 * that carries a component's placement. The queries about structure, names and placement only
 * return VORN_E_DEFAULT and leave their outputs as they were. A concrete source therefore
 * overrides those it can answer, and a caller looks at the result before it reads an output. Of
 * the steps for a definition's document, making and releasing work without an override; filling
 * does not.
 */
#include "platform/framework/assembly/assembly_exporter.h"

#include <algorithm>

// Needs twelve readable numbers, and keeps the scale beside them instead of multiplying it in. One
// number other than zero is enough to keep all twelve: a lone 5 in [9] stays as given, and no part
// of the identity is mixed in.
VORNAssemblyComponentTransform::VORNAssemblyComponentTransform(double const* twelve, double scale) : scale_(scale) {
    static constexpr double identity[12] = {1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0};
    bool const filled = std::any_of(twelve, twelve + 12, [](double number) { return number != 0.0; });
    std::copy_n(filled ? twelve : identity, 12, twelve_);
}

void VORNAssemblyComponentTransform::Get(double* twelve) const { std::ranges::copy(twelve_, twelve); }
void VORNAssemblyComponentTransform::GetScale(double& scale) const { scale = scale_; }

QEBIResult VORNAssemblyFeatureExporter::GetNumberOfFeatures(VORNIdentifier const&, int&) { return VORN_E_DEFAULT; }
QEBIResult VORNAssemblyFeatureExporter::GetFeatureAt(VORNIdentifier const&, int, VORNIdentifier&) {
    return VORN_E_DEFAULT;
}
QEBIResult VORNAssemblyFeatureExporter::FillFeatureDocument(VORNIdentifier const&, VORNDocumentHandle&) {
    return VORN_E_DEFAULT;
}
QEBIResult VORNAssemblyFeatureExporter::GetNumberOfAffectedComponents(VORNIdentifier const&, int&) {
    return VORN_E_DEFAULT;
}
QEBIResult VORNAssemblyFeatureExporter::GetAffectedComponentAt(VORNIdentifier const&, int, VORNIdentifier&) {
    return VORN_E_DEFAULT;
}

VORNAssemblyExporter::VORNAssemblyExporter(VORNDocument* document) : VORNExportRepresentation(document) {}

VORNRepType const& VORNAssemblyExporter::GetType() const { return VornAssembly; }

QEBIResult VORNAssemblyExporter::GetNumberOfRootComponents(int&) { return VORN_E_DEFAULT; }
QEBIResult VORNAssemblyExporter::GetRootComponentAt(int, Id&) { return VORN_E_DEFAULT; }
QEBIResult VORNAssemblyExporter::GetNumberOfChildComponents(Id const&, int&) { return VORN_E_DEFAULT; }
QEBIResult VORNAssemblyExporter::GetChildComponentAt(Id const&, int, Id&) { return VORN_E_DEFAULT; }
QEBIResult VORNAssemblyExporter::GetComponentDefinition(Id const&, Id&) { return VORN_E_DEFAULT; }
QEBIResult VORNAssemblyExporter::IsAssemblyDefinition(Id const&, bool&) { return VORN_E_DEFAULT; }
QEBIResult VORNAssemblyExporter::GetNumberOfParts(Id const&, int&) { return VORN_E_DEFAULT; }
QEBIResult VORNAssemblyExporter::GetComponentName(Id const&, VORNString&) { return VORN_E_DEFAULT; }
QEBIResult VORNAssemblyExporter::GetDefinitionName(Id const&, VORNString&) { return VORN_E_DEFAULT; }
QEBIResult VORNAssemblyExporter::GetComponentTransform(Id const&, double*, double&) { return VORN_E_DEFAULT; }
QEBIResult VORNAssemblyExporter::FillDefinitionDocument(Id const&, VORNDocumentHandle) { return VORN_E_DEFAULT; }

// Goes through the virtual call, so a source that overrides GetDefinitionName alone has its part
// names answered too.
QEBIResult VORNAssemblyExporter::GetPartName(Id const& definition, VORNString& name) {
    return GetDefinitionName(definition, name);
}

QEBIResult VORNAssemblyExporter::GetFeatureExporter(VORNAssemblyFeatureExporter*& exporter) {
    exporter = nullptr;
    return VORN_S_OK;
}

// Makes the same plain document whatever the definition is, and sets neither a type nor a unit. A
// source whose parts need these overrides it, as VORNListedAssemblyExporter does.
QEBIResult VORNAssemblyExporter::CreateDefinitionEmptyDocument(Id const&, VORNConverter* context,
                                                               VORNDocumentHandle& document) {
    document = VORNDocumentHandle(new VORNDocument);
    document->SetTranslationContext(context);
    return VORN_S_OK;
}

QEBIResult VORNAssemblyExporter::ReleaseDefinitionDocument(VORNDocumentHandle& document) {
    document = VORNDocumentHandle();
    return VORN_S_OK;
}
