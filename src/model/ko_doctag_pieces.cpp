// Bodies give way to what they were split into, wherever they are named.

#include "model/ko_bodytag.h"
#include "model/ko_doctag.h"
#include "model/ko_placements.h"

void Ko_DocumentTag::ReplaceSolids(std::vector<VORNDynamicArray<Ko_BodyTag*>> const& now) {
    VORNDynamicArray<Ko_BodyTag*> solids;
    std::vector<VORNTolmDocument::Piece> pieces;
    for (int i = 0; i < solids_.count(); ++i)
        for (Ko_BodyTag* const body : now[i]) {
            solids.add(body);
            if (body == solids_[i]) continue;
            ENTITY* const whole = solids_[i]->getEntity();
            if (disposal_.lookup(whole) >= 0) // a copy of what the framework document lists
                disposal_.add(body->getEntity());
            else
                pieces.push_back({whole, body->getEntity()});
        }
    solids_ = std::move(solids);
    emptyInFront_ = 0;
    if (pieces.empty()) return;
    if (document_) document_->AppendPieces(pieces);
    ko_replace_placed(assemblies_, pieces);
}
