/*
 * Creates the importer for the host, passes options on and starts the import. DoImport sets the
 * file unit, notes what the target document already holds, then hands over to ImportAssemblies.
 * The note has to come first: once new entities are in the document, the two kinds could no longer
 * be told apart.
 */
#include "assembly/VORNFlatTolmAssemblyImporter.h"

#include "foundation/kernel_check.h"
#include "foundation/options.h"
#include "foundation/units.h"
#include "model/ko_doctag.h"
#include "platform/framework/base/option_names.h"
#include "platform/kernel/runtime/blocks.h"

long VORNCreateTolmAssemblyImporter(VORNDocument* document, VORNAssemblyImporter** out) {
    if (!out) return VORN_E_FAIL;
    *out = nullptr;
    // The pointer is assigned after the constructor has finished, so one that throws leaves the
    // null from above beside VORN_E_FAIL.
    bool const isMade = absorb_all([&] { *out = new VORNFlatTolmAssemblyImporter(document); }); // the framework's
    return isMade ? VORN_S_OK : VORN_E_FAIL;
}

// The cast gives null for a null document or one of another class; DoImport then has no existing
// entities to note.
VORNFlatTolmAssemblyImporter::VORNFlatTolmAssemblyImporter(VORNDocument* document)
    : VORNDefaultAssemblyImporter(document), _pTargetDocument(dynamic_cast<VORNTolmDocument*>(document)) {}

VORNFlatTolmAssemblyImporter::VORNFlatTolmAssemblyImporter(VORNFlatTolmAssemblyImporter& other)
    : VORNFlatTolmAssemblyImporter(other.GetDocument()) {}

VORNFlatTolmAssemblyImporter::~VORNFlatTolmAssemblyImporter() = default;

VORNRepType const& VORNFlatTolmAssemblyImporter::GetType() const { return VornAssembly; }

QEBIResult VORNFlatTolmAssemblyImporter::ProcessUserOptions() {
    static constexpr VORNUserOption further[] = {
        {VORNOptionName::TranslateAssemblyFeatures, "TranslateAssemblyFeatures"}};
    mapImportOptions(*this);
    mapUserOptions(*this, further);
    return VORN_S_OK;
}

// Published names are asked for with each component, so the parts need not bring them.
QEBIResult VORNFlatTolmAssemblyImporter::SetExporterOptions(VORNExportRepresentation* exporter) {
    if (exporter) exporter->SetOption("PartPublicationsInAssemblyContext", false);
    return VORN_S_OK;
}

QEBIResult VORNFlatTolmAssemblyImporter::SetRequiredOptions(VORNOptions const& options) {
    QEBIResult result = VORNDefaultAssemblyImporter::SetRequiredOptions(options);
    // The kernel's options are set even when the base class has failed, and both results go into
    // the answer.
    return result &= Ko_DocumentTag::SetRequiredOptionsOfKernel(options);
}

QEBIResult VORNFlatTolmAssemblyImporter::DoImport(VORNExportRepresentation* exporter) {
    // The type check is what makes the downcast to VORNAssemblyExporter below valid.
    if (!exporter || exporter->GetType() != VornAssembly) return VORN_E_INVALID_ARGUMENT;
    return ko_answer([&] {
        setTolmFileUnit(GetDocument());
        ENTITY_LIST* present = nullptr;
        if (_pTargetDocument && _pTargetDocument->GetNativeEntityList(present).IsSuccess()) {
            _preExistingEntities.add(*present);
            _sharedGroups.Learn(*present);
        }
        return ImportAssemblies(static_cast<VORNAssemblyExporter*>(exporter));
    });
}
