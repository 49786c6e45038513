#include <unordered_map>

#include "PrivateInterfaces/ko_assembly.h"
#include "PrivateInterfaces/ko_formation.h"
#include "PrivateInterfaces/ko_part.h"
#include "model/ko_assemblytag.h"
#include "model/ko_bodytag.h"
#include "model/ko_doctag.h"
#include "platform/connector/tolm_document.h"

namespace {

using Piece = VORNTolmDocument::Piece;

// The walk meets what it adds, and each comes once.
ENTITY_LIST withAllBelow(VORNDynamicArray<Ko_AssemblyTag*> const& assemblies) {
    ENTITY_LIST all;
    for (Ko_AssemblyTag const* const assembly : assemblies)
        if (assembly) all.add(assembly->getDef());
    for (ENTITY* const assembly : all)
        for (KO_FORMATION const* const formation : static_cast<KO_ASSEMBLY*>(assembly)->formations())
            if (formation->assembly) all.add(formation->assembly);
    return all;
}

// Wherever an assembly places the whole, each piece gets a placement of its own.
void placeWithTheirWholes(std::vector<Piece> const& pieces, VORNDynamicArray<Ko_AssemblyTag*> const& assemblies) {
    std::unordered_map<ENTITY const*, std::vector<BODY*>> piecesOf;
    for (Piece const& each : pieces) piecesOf[each.whole].push_back(static_cast<BODY*>(each.piece));
    for (ENTITY* const entity : withAllBelow(assemblies)) {
        auto* const assembly = static_cast<KO_ASSEMBLY*>(entity);
        for (KO_PART* const part : assembly->parts()) {
            auto const found = piecesOf.find(part->body);
            if (found == piecesOf.end()) continue;
            for (BODY* const piece : found->second) {
                auto* const placed = new KO_PART(piece, part->transform ? part->transform->value() : QEBtransf());
                copy_attrib(part, placed);
                assembly->partList->add(placed);
            }
        }
    }
}

} // namespace

void Ko_DocumentTag::ReplaceSolids(std::vector<VORNDynamicArray<Ko_BodyTag*>> const& now) {
    VORNDynamicArray<Ko_BodyTag*> solids;
    std::vector<Piece> pieces;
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
    placeWithTheirWholes(pieces, assemblies_);
}
