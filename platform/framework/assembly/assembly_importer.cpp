/*
 * Makes and deletes the converter in which one definition of an assembly is translated, and gives
 * default answers on what a part is to become. A context made here belongs to the caller until it
 * goes back through ReleaseDefinitionContext. The part queries are virtual one by one, so a host
 * can change one answer and keep the others.
 */
#include "platform/framework/assembly/assembly_importer.h"

VORNAssemblyImporter::VORNAssemblyImporter(VORNDocument* document) : VORNImportRepresentation(document) {}

VORNRepType const& VORNAssemblyImporter::GetType() const { return VornAssembly; }

QEBIResult VORNAssemblyImporter::CreateDefinitionContext(VORNConverter** context) {
    if (!context) return VORN_E_INVALID_ARGUMENT;
    *context = new VORNConverter;
    (*context)->SetAssemblyContext(this);
    // Without an outer converter the new one keeps the options and the factory it was constructed
    // with.
    if (VORNConverter* const outer = GetTranslationContext()) {
        (*context)->UserOptions() = outer->UserOptions();
        (*context)->SetDocumentFactory(outer->GetDocumentFactory());
    }
    return VORN_S_OK;
}

QEBIResult VORNAssemblyImporter::ReleaseDefinitionContext(VORNConverter*& context) {
    delete context;
    context = nullptr;
    return VORN_S_OK;
}

VORNDefaultAssemblyImporter::VORNDefaultAssemblyImporter(VORNDocument* document) : VORNAssemblyImporter(document) {}

QEBIResult VORNDefaultAssemblyImporter::GetPartPreferredRepresentation(VORNDocument&, VORNRepTypes& types) {
    types.add(VornBRep);
    return VORN_S_OK;
}

QEBIResult VORNDefaultAssemblyImporter::GetPartRepresentations(VORNDocument&, VORNRepTypes& types) {
    types.add(VornBRep);
    types.add(VornDocumentFeature);
    return VORN_S_OK;
}

QEBIResult VORNDefaultAssemblyImporter::GetPartImportDocumentType(VORNDocument&, VORNString& type) {
    type = "TOLM";
    return VORN_S_OK;
}

QEBIResult VORNDefaultAssemblyImporter::GetPartImportDocumentSaveFormatType(VORNDocument&, VORNString&) {
    return VORN_E_DEFAULT;
}

QEBIResult VORNDefaultAssemblyImporter::GetPartSavePath(VORNAssemblyExporter&, VORNIdentifier const&, VORNFilePath&,
                                                        bool) {
    return VORN_E_DEFAULT;
}

void VORNDefaultAssemblyImporter::Scale(VORNAssemblyComponentTransform&) const {}

// Sets the unit only if the part has a document and this importer's document can tell its own.
// Otherwise the part keeps the unit it had. The result is success either way, so it does not tell
// whether anything changed.
QEBIResult VORNDefaultAssemblyImporter::UpdateUnitOf(QEBIDocument* part) {
    VORNUnit unit{};
    VORNDocument* const target = part ? part->GetDocument() : nullptr;
    if (target && GetDocument() && GetDocument()->GetUnit(unit).IsSuccess()) target->SetUnit(unit);
    return VORN_S_OK;
}
