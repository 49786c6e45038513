// Healing what a whole assembly refers to, once all its parts are there.

#include "assembly/VORNFlatTolmAssemblyImporter.h"

#include <vector>

#include "foundation/import_stages.h"
#include "foundation/kernel_check.h"
#include "foundation/options.h"
#include "foundation/progress.h"
#include "healing/pipelines/VORNkorepairutils.h"
#include "model/ko_assembly.h"
#include "model/ko_assemblytag.h"
#include "model/ko_bodytag.h"
#include "model/ko_cocoontag.h"
#include "model/ko_placements.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/scope.h"

namespace {

// Appends the bodies that take its place: itself, when its healing fails or leaves nothing in its stead.
void HealBody(BODY* body, ENTITY_LIST& healed) {
    ENTITY_LIST bodies;
    ko_contain([&] {
        Ko_StageScope const stage("ToTolmRepair", 1, 1.0, true);
        if (!optionValue(Ko_OptionDoc::HealBody)) return;
        Ko_CocoonTagHandle const cocoon(new Ko_CocoonTag);
        cocoon->insertSolids(Ko_BodyTag::of(body));
        outcome const result = api_block([&] { all_or_nothing([&] { VORNKoRepairUtils::postProcessHeal(cocoon); }); });
        if (!result.ok()) return;
        for (Ko_BodyTag* const each : cocoon->getSolids())
            if (each && !each->getEntity()->dead()) bodies.add(each->getEntity());
    });
    if (bodies.count() == 0) bodies.add(body);
    healed.add(bodies);
}

using Pieces = std::vector<VORNTolmDocument::Piece>; // of bodies that became several, or others

// The document lists the healed entities from now on, and its assemblies refer to the pieces.
void HandOver(VORNTolmDocument& document, ENTITY_LIST& listed, ENTITY_LIST& healed, Pieces const& pieces) {
    ENTITY_LIST made;
    for (VORNTolmDocument::Piece const& each : pieces) made.add(each.piece);
    document.TakeIn(made);
    listed.clear(); // and now in order
    document.AppendNativeEntityList(&healed);
    VORNDynamicArray<Ko_AssemblyTag*> assemblies;
    for (ENTITY* const entity : healed)
        if (is_KO_ASSEMBLY(entity)) assemblies.add(Ko_AssemblyTag::of(static_cast<KO_ASSEMBLY*>(entity)));
    ko_replace_placed(assemblies, pieces);
}

} // namespace

QEBIResult VORNFlatTolmAssemblyImporter::DoPostProcess() {
    if (!_pAssemblyExporter) return VORN_S_OK; // nothing came in: the source refused, and what is there is the host's
    if (optionValue(Ko_OptionDoc::HealBodyPostProcessPell))
        ko_contain([&] { VORNKoRepairUtils::MakeVORNTolmProductDataCallback(_pTargetDocument, true); });
    if (!optionValue(Ko_OptionDoc::HealAssemBodiesAfterCompleteTranslation)) return VORN_S_OK;
    ENTITY_LIST* entities = nullptr;
    if (!_pTargetDocument || !_pTargetDocument->GetNativeEntityList(entities).IsSuccess()) return VORN_E_FAIL;

    ENTITY_LIST const before = *entities;
    ENTITY_LIST healed;
    Pieces pieces;
    int next = 0;
    scope_exit const keepAll([&] { // also those that were not reached
        absorb_all([&] {
            for (; next < before.count(); ++next) healed.add(before[next]);
            HandOver(*_pTargetDocument, *entities, healed, pieces);
        });
    });
    importStage("ToTolmRepairAssembly", before.count(), 0.4, [&] {
        while (next < before.count()) {
            ENTITY* const entity = before[next];
            ENTITY_LIST now;
            if (is_BODY(entity) && _preExistingEntities.lookup(entity) < 0)
                HealBody(static_cast<BODY*>(entity), now);
            else
                now.add(entity);
            healed.add(now);
            for (ENTITY* const piece : now)
                if (piece != entity) pieces.push_back({entity, piece});
            ++next;
            ko_contain([&] { VORNStartTranslateRepairEvent::Fire("ToTolmRepairAssembly", "BRep", next); });
            Gk_ErrMgr::checkAbort();
        }
    });
    return VORN_S_OK;
}
