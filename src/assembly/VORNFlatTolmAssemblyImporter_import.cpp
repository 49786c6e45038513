// The road of an assembly import, step by step.

#include "assembly/VORNFlatTolmAssemblyImporter.h"

#include "foundation/import_stages.h"
#include "foundation/kernel_check.h"
#include "foundation/options.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/documents/import_machine.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/scope.h"

QEBIResult VORNFlatTolmAssemblyImporter::ImportAssemblies(VORNAssemblyExporter* exporter) {
    _pAssemblyExporter = exporter;
    // Emptied before the survey, which returns early without an exporter. The roots of an earlier
    // import would otherwise pass the check below, and the null exporter would be used.
    _rootComponents.clear();
    QEBIResult const surveyed = CollectAssemblyInformation();
    if (_rootComponents.empty()) return surveyed;
    if (!_pTargetDocument) return VORN_E_FAIL;
    _unitMorph = Gk_ImportContext(GetDocument(), exporter->GetDocument()).unitMorph;
    if (VORNConverter const* const context = GetTranslationContext())
        _bMultiThreaded = context->IsUMBMultiThreadEnabled();

    // Sources are kept in _sources while aliases may still be asked of them. This lets them go on
    // each way out, and after the document declared below is gone.
    scope_exit const releaseSources([&] {
        for (VORNDocumentHandle& source : _sources) ReleaseSource(source);
        _sources.clear();
    });
    VORNDocumentHandle assembled(new VORNTolmDocument); // owns everything until it is complete

    // Healing the whole assembly later is a stage of its own with a weight of 0.4, so the roots
    // take 0.6 here. Without it they take the full 1.0.
    bool const healsLater =
        optionValue(Ko_OptionDoc::HealAssemBodiesAfterCompleteTranslation) && optionValue(Ko_OptionDoc::HealBody);
    int const count = static_cast<int>(_rootComponents.size());
    QEBIResult result = VORN_S_NO_ENTITIES;
    importStage("AssemblyRoot", count, healsLater ? 0.6 : 1.0, [&] {
        // Parts are converted ahead of the roots, so placing finds their definitions already
        // marked as translated.
        if (_bMultiThreaded) TranslateAllParts();
        importEach(count, "AssemblyRoot", "Assembly", [&](int i) {
            QEBIResult const ofRoot = ImportRoot(_rootComponents[static_cast<std::size_t>(i)], assembled);
            result = bothResults(result, ofRoot);
            return ofRoot;
        });
    });
    ENTITY_LIST* entities = nullptr;
    static_cast<VORNTolmDocument*>(assembled.operator->())->GetNativeEntityList(entities);
    // The entities change hands only when all roots are done. FixAllFeatures has to come after
    // this, as it searches the target's list for the collections.
    _pTargetDocument->TakeIn(*entities);
    _sharedGroups.HandOverTo(*_pTargetDocument);
    return FixAllFeatures() == VORN_S_OK ? result : VORN_S_PARTIAL;
}

// The stage is worth showing only where parts are translated.
QEBIResult VORNFlatTolmAssemblyImporter::ImportRoot(Component const& component, VORNDocumentHandle& into) {
    int parts = 0;
    // If the source fails to tell the number, it stays 0 and the root is placed without a stage of
    // its own.
    ko_contain([&] { _pAssemblyExporter->GetNumberOfParts(component.definition, parts); });
    _partTranslationCount = 0;
    QEBIResult result = VORN_E_FAIL;
    auto const place = [&] { result = PlaceComponent(component, into); };
    if (parts > 0)
        importStage("AssemblyRootPart", parts, 1.0, place);
    else
        place();
    return result;
}
