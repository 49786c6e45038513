// Conversions of the parts' own documents, one after the other or on several threads.

#include "assembly/VORNFlatTolmAssemblyImporter.h"

#include <memory>
#include <utility>

#include "foundation/import_stages.h"
#include "foundation/kernel_check.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/scope.h"

// All that a part's conversion holds. Its context puts kernel options back: of several, the last one goes first.
struct VORNFlatTolmAssemblyImporter::PartConversion {
    explicit PartConversion(VORNFlatTolmAssemblyImporter& importer) : importer(importer) {}
    ~PartConversion() {
        delete source;
        delete target;
        importer.ReleaseSource(toRelease);
        importer.ReleaseDefinitionContext(context);
    }
    PartConversion(PartConversion const&) = delete;
    PartConversion& operator=(PartConversion const&) = delete;

    QEBIResult Run(VORNIdentifier const& part, std::string& lack); // what it lacks if it ends there

    // Hands out the translated part. Its entities know the objects that they came from, whose aliases are asked with
    // each placement: until the end, if the assembly has any.
    VORNDocumentHandle Finish() {
        VORNDocumentHandle part;
        if (target) target->DetachDocument(part);
        VORNAttributeExporter* names = nullptr;
        ko_contain([&] { importer._pAssemblyExporter->GetAttributeExporter(names); });
        if (names) importer._sources.push_back(std::exchange(toRelease, {}));
        return part;
    }

    VORNFlatTolmAssemblyImporter& importer;
    QEBIDocument* source = nullptr;
    VORNDocumentHandle sourceDocument, toRelease; // the same document
    QEBITolmDocument* target = nullptr;
    VORNConverter* context = nullptr;
};

QEBIResult VORNFlatTolmAssemblyImporter::PartConversion::Run(VORNIdentifier const& part, std::string& lack) {
    VORNAssemblyExporter& assembly = *importer._pAssemblyExporter;
    importer.CreateDefinitionContext(&context);
    context->EnableUMBMultiThread(importer._bMultiThreaded);
    context->SetMultiThreadFlag(importer._bMultiThreaded);
    context->SetLastInstanceFlag(importer._bLastInstance);
    lack = "no document could be made for it; is its format registered?";
    QEBIResult const made = assembly.CreateDefinitionEmptyDocument(part, context, toRelease);
    if (!made.IsSuccess()) return made;
    if (!toRelease.IsValid()) return VORN_E_ERROR;
    lack = "it could not be read";
    QEBIResult const filled = assembly.FillDefinitionDocument(part, toRelease);
    if (!filled.IsSuccess()) return filled;

    lack = "nothing of it could be translated";
    target = new QEBITolmDocument; // the part makes groups of its own: threads may not share any
    importer.UpdateUnitOf(target);
    source = new QEBIDocument(toRelease);
    return QEBIConverter(context).Convert(*source, *target);
}

// For clean-ups: what the source throws ends here.
void VORNFlatTolmAssemblyImporter::ReleaseSource(VORNDocumentHandle& source) {
    if (source.IsValid()) absorb_all([&] { _pAssemblyExporter->ReleaseDefinitionDocument(source); });
}

QEBIResult VORNFlatTolmAssemblyImporter::ImportPart(VORNIdentifier const& part, VORNDocumentHandle& document) {
    if (!_pAssemblyExporter) return VORN_E_FAIL;
    PartConversion conversion(*this);
    QEBIResult const result = ConvertPart(part, conversion);
    document = conversion.Finish();
    return result;
}

QEBIResult VORNFlatTolmAssemblyImporter::ImportPart(VORNIdentifier const& part, QEBIDocument*& source,
                                                    VORNDocumentHandle& sourceDocument, QEBITolmDocument*& target,
                                                    VORNConverter*& context, VORNDocumentHandle& toRelease) {
    if (!_pAssemblyExporter) return VORN_E_FAIL;
    PartConversion conversion(*this);
    QEBIResult const result = ConvertPart(part, conversion);
    if (!conversion.source) return result;
    source = std::exchange(conversion.source, nullptr);
    target = std::exchange(conversion.target, nullptr);
    context = std::exchange(conversion.context, nullptr);
    sourceDocument = toRelease = std::exchange(conversion.toRelease, {});
    return result;
}

// What the source or a listener throws ends here. So the context goes in peace, and as the last one of a batch it still
// finishes the others.
QEBIResult VORNFlatTolmAssemblyImporter::ConvertPart(VORNIdentifier const& part, PartConversion& conversion) {
    QEBIResult result = VORN_E_FAIL;
    importStage("VORNStackedTranslationStage", 1, 1.0, [&] {
        ko_contain([&] {
            VORNString name;
            if (!_pAssemblyExporter->GetPartName(part, name).IsSuccess()) name = "UNKNOWN";
            VORNStartTranslationTaskEvent::Fire(VORNStringAsciiCharUtil(name), "TOLM", true, nullptr, {}, {});
        });
        std::string& lack = DefinitionOf(part).lack;
        result = ko_answer([&] { return conversion.Run(part, lack); }, &lack);
        ko_contain([] { VORNEndTranslationTaskEvent::Fire(VORN_S_OK, true); });
    });
    return result;
}

// Each part's bodies are repaired on a thread of the pool while the next ones come in. The last conversion waits for
// all; until then nobody touches what they made.
void VORNFlatTolmAssemblyImporter::TranslateAllParts() {
    struct Part {
        std::unique_ptr<PartConversion> conversion;
        QEBIResult result;
    };
    std::vector<Part> parts;
    scope_exit const release([&] {
        while (!parts.empty()) parts.pop_back();
    });
    for (VORNIdentifier const& definition : _uniquePartDefinitions) {
        _bLastInstance = &definition == &_uniquePartDefinitions.back();
        Part& part = parts.emplace_back(std::make_unique<PartConversion>(*this), VORN_E_FAIL);
        PartConversion& its = *part.conversion;
        part.result = ImportPart(definition, its.source, its.sourceDocument, its.target, its.context, its.toRelease);
        Gk_ErrMgr::checkAbort();
    }
    for (std::size_t i = 0; i < parts.size(); ++i) {
        Definition& definition = DefinitionOf(_uniquePartDefinitions[i]);
        definition.isTranslated = true;
        definition.result = parts[i].result;
        definition.document = parts[i].conversion->Finish();
    }
}
