// Preparation and end of a single body. Conversions prepare all bodies of a document at once.

#include "body_export/VORNTolmBRepExporter.h"

#include "attributes/VORNTolmGroupUtil.h"
#include "model/ko_bodytag.h"
#include "model/ko_doctag.h"
#include "platform/connector/tolm_document.h"
#include "platform/framework/documents/converter.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/editing.h"

void VORNTolmBRepExporter::PreprocessBody(void* tag) {
    if (auto* const body = static_cast<Ko_BodyTag*>(tag)) prepare(body, document_->IsPreprocessDone());
}

// Bodies are deleted unless the user wants to keep them, or other parts of the conversion may still refer to them.
bool VORNTolmBRepExporter::isDoneWithBodies() {
    VORNOption* option = nullptr;
    bool optimizes = true;
    if (GetOption("OptimizeMemoryUsage", option).IsSuccess() && option) option->GetValue(optimizes);
    VORNConverter const* const context = GetTranslationContext();
    if (!optimizes || !context) return false;
    VORNRepTypes types;
    context->GetRepresentations(types);
    return types.count() <= 1 ||
           !(types.contains(VornPMI) || types.contains(VornManufacturing) || types.contains(VornDocumentFeature));
}

void VORNTolmBRepExporter::PostprocessBody(void* tag) {
    auto* const body = static_cast<Ko_BodyTag*>(tag);
    if (!body || body->getEntity()->dead()) return;
    release(body);
    if (!isDoneWithBodies()) return;

    bool const isHosts = document_->IsHosts(body);
    document_->RemoveBody(body, true);
    VORNTolmGroupUtil::RemoveFromGroups(body->getEntity(), 1, 0);
    ENTITY_LIST bodies;
    bodies.add(body->getEntity());
    auto const deleteIt = [&] { api_del_entity_list(bodies); };
    isHosts ? deleteIt() : changeOwn(deleteIt); // the document remembers copies until it is cleared
    if (!GetDocument()) return;
    loading_ = Loading::ClearFirst;
    if (VORNTolmDocument* const document = document_->GetBaseDoc()) document->SetLoadStatus(1);
}
