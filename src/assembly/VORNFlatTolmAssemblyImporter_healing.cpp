#include "assembly/VORNFlatTolmAssemblyImporter.h"

#include <unordered_map>

#include "PrivateInterfaces/ko_assembly.h"
#include "PrivateInterfaces/ko_part.h"
#include "foundation/import_stages.h"
#include "foundation/kernel_check.h"
#include "foundation/options.h"
#include "foundation/progress.h"
#include "healing/VORNkorepairutils.h"
#include "model/ko_bodytag.h"
#include "model/ko_cocoontag.h"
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
    if (bodies.count() == 0 && !body->dead()) bodies.add(body);
    healed.add(bodies);
}

// By the document's own calls: others may go on other threads meanwhile, and ask it.
void relist(VORNTolmDocument& document, ENTITY_LIST const& before, ENTITY_LIST& now) {
    int same = 0;
    while (same < now.count() && before[same] == now[same]) ++same;
    if (same == before.count() && same == now.count()) return;
    for (int i = before.count(); i-- > 0;) document.RemoveEntity(before[i]); // the last one first leaves no gaps
    document.AppendNativeEntityList(&now);
}

// Other pieces of a body stand wherever an assembly places it.
void placePieces(KO_ASSEMBLY& assembly, std::unordered_map<ENTITY*, ENTITY_LIST> const& pieces) {
    for (KO_PART const* const part : assembly.parts()) {
        auto const found = pieces.find(part->body);
        if (found == pieces.end()) continue;
        QEBtransf const where = part->transform ? part->transform->value() : QEBtransf();
        for (ENTITY* const piece : found->second)
            if (piece != part->body) assembly.partList->add(new KO_PART(static_cast<BODY*>(piece), where));
    }
}

} // namespace

QEBIResult VORNFlatTolmAssemblyImporter::DoPostProcess() {
    if (optionValue(Ko_OptionDoc::HealBodyPostProcessPell))
        ko_contain([&] { VORNKoRepairUtils::MakeVORNTolmProductDataCallback(_pTargetDocument, true); });
    if (!optionValue(Ko_OptionDoc::HealAssemBodiesAfterCompleteTranslation)) return VORN_S_OK;
    ENTITY_LIST* entities = nullptr;
    if (!_pTargetDocument || !_pTargetDocument->GetNativeEntityList(entities).IsSuccess()) return VORN_E_FAIL;

    ENTITY_LIST const before = *entities;
    ENTITY_LIST healed;
    std::unordered_map<ENTITY*, ENTITY_LIST> pieces; // of those that became several, or others
    int next = 0;
    scope_exit const keepAll([&] { // also those that were not reached
        absorb_all([&] {
            for (; next < before.count(); ++next) healed.add(before[next]);
            relist(*_pTargetDocument, before, healed);
            for (ENTITY* const entity : healed)
                if (!pieces.empty() && is_KO_ASSEMBLY(entity)) placePieces(*static_cast<KO_ASSEMBLY*>(entity), pieces);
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
            if (now.count() != 1 || now[0] != entity) pieces.emplace(entity, now);
            ++next;
            ko_contain([&] { VORNStartTranslateRepairEvent::Fire("ToTolmRepairAssembly", "BRep", next); });
            VORNCallbackShared::IsAborted(); // throws
        }
    });
    return VORN_S_OK;
}
