// Bodies give way to what they were split into, wherever they are named, until the document has gone out.

#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "model/ko_bodytag.h"
#include "model/ko_doctag.h"
#include "model/ko_placements.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/scope.h"

// Where there is no memory for it, all stays as it is, and the new bodies go at once.
void Ko_DocumentTag::ReplaceSolids(std::vector<VORNDynamicArray<Ko_BodyTag*>> const& now) {
    bool isDone = false;
    scope_exit const loseNew([&] {
        if (isDone) return;
        for (int i = 0; i < solids_.count(); ++i)
            for (Ko_BodyTag* const body : now[i])
                if (body && body != solids_[i]) absorb_all([&] { body->getEntity()->lose(); });
    });
    VORNDynamicArray<Ko_BodyTag*> solids;
    std::vector<VORNTolmDocument::Piece> pieces;
    for (int i = 0; i < solids_.count(); ++i)
        for (Ko_BodyTag* const body : now[i]) {
            solids.add(body);
            if (body != solids_[i]) pieces.push_back({solids_[i]->getEntity(), body->getEntity()});
        }
    placed_.Set(assemblies_, WithPiecesSoFar(std::move(pieces)));
    isDone = true;
    solids_ = std::move(solids);
    emptyInFront_ = 0;
}

// What came of a piece stands for that one's whole.
Ko_PlacedPieces::Pieces Ko_DocumentTag::WithPiecesSoFar(Ko_PlacedPieces::Pieces pieces) {
    Ko_PlacedPieces::Pieces all = placed_.Get();
    std::unordered_map<ENTITY*, ENTITY*> wholeOf;
    for (auto const& [whole, piece] : all) wholeOf[piece] = whole;
    std::unordered_set<ENTITY*> replaced;
    for (auto& [whole, piece] : pieces) {
        VORNStandIns::Inherit(whole, piece);
        auto const known = wholeOf.find(whole);
        if (known == wholeOf.end()) continue;
        replaced.insert(whole);
        disposal_.add(whole);
        whole = known->second;
    }
    std::erase_if(all, [&](auto const& each) { return replaced.contains(each.piece); });
    all.insert(all.end(), pieces.begin(), pieces.end());
    return all;
}

bool Ko_DocumentTag::IsHosts(Ko_BodyTag* solid) const {
    ENTITY_LIST* listed = nullptr;
    if (document_) document_->GetNativeEntityList(listed);
    return solid && listed && listed->lookup(solid->getEntity()) >= 0;
}
