/*
 * Puts pieces in assemblies where their whole bodies were placed, for good through
 * ko_replace_placed or for the length of an export. For exports, Ko_PlacedPieces keeps a
 * Ko_ExportTurn for each assembly. The turns of an assembly stand in one row, exports, and the
 * last has its pieces placed: Take makes the former last put its wholes back, and Leave has the
 * new last place its own.
 */
#include "model/ko_placements.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

#include "model/ko_assembly.h"
#include "model/ko_assemblytag.h"
#include "model/ko_formation.h"
#include "model/ko_part.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/scope.h"

namespace {

KO_PART* placeToo(KO_ASSEMBLY* assembly, KO_PART* part, BODY* piece) {
    // The new part gets a TRANSFORM of its own, because takeOff discards a part's TRANSFORM along
    // with the part.
    auto* const placed = new KO_PART(piece, part->transform ? part->transform->value() : QEBtransf());
    copy_attrib(part, placed);
    assembly->partList->add(placed);
    return placed;
}

void takeOff(KO_ASSEMBLY* assembly, KO_PART* part) {
    assembly->partList->entities().remove(part);
    if (part->transform) part->transform->lose();
    part->ENTITY::lose(); // it refuses a plain one
}

Ko_ExportTurn::PiecesOf byWhole(std::vector<VORNTolmDocument::Piece> const& pieces) {
    Ko_ExportTurn::PiecesOf piecesOf;
    for (auto const& [whole, piece] : pieces) piecesOf[whole].push_back(static_cast<BODY*>(piece));
    return piecesOf;
}

} // namespace

void ko_replace_placed(VORNDynamicArray<Ko_AssemblyTag*> const& assemblies,
                       std::vector<VORNTolmDocument::Piece> const& pieces) {
    auto const piecesOf = byWhole(pieces);
    for (Ko_AssemblyTag const* const each : Ko_AssemblyTag::withAllBelow(assemblies)) {
        KO_ASSEMBLY* const assembly = each->getDef();
        for (KO_PART* const part : assembly->parts()) {
            if (!part->body) continue;
            // The pieces join first, as they copy the part's place and attributes. A whole that is
            // still alive keeps its part beside them.
            if (auto const found = piecesOf.find(part->body); found != piecesOf.end())
                for (BODY* const piece : found->second) placeToo(assembly, part, piece);
            if (part->body->dead()) takeOff(assembly, part);
        }
    }
}

// Exports take turns.

Ko_ExportTurn::Ko_ExportTurn(Ko_PlacedPieces& owner, KO_ASSEMBLY* assembly)
    : owner_(&owner), assembly_(assembly), exports_(assembly->exports) {}

void Ko_ExportTurn::Take() {
    if (HasIt()) return;
    exports_->reserve(exports_->size() + 1); // no memory may end between leaving the row and joining it
    if (!exports_->empty()) exports_->back()->PlaceWholes();
    std::erase(*exports_, this);
    exports_->push_back(this);
}

void Ko_ExportTurn::PlacePieces(PiecesOf const& piecesOf) {
    placements_.clear();
    for (KO_PART* const part : assembly_->parts()) {
        auto const found = piecesOf.find(part->body);
        if (found == piecesOf.end()) continue;
        std::vector<BODY*> const& pieces = found->second;
        // part->body is read before place overwrites it. A whole W with pieces p and q gives the
        // records {part, p, W} and {new part, q, null}; on null, PlaceWholes takes the part off.
        placements_.push_back({part, pieces.front(), part->body});
        part->place(pieces.front());
        for (std::size_t i = 1; i < pieces.size(); ++i)
            placements_.push_back({placeToo(assembly_, part, pieces[i]), pieces[i], nullptr});
    }
}

// Takes no memory outside blocks: the host's assemblies must not keep what goes. What the host changed since stays.
void Ko_ExportTurn::PlaceWholes() {
    if (!isPlaced_) return;
    for (auto const& [part, piece, whole] : placements_) {
        if (part->dead() || part->body != piece) continue;
        if (whole)
            part->place(whole);
        else
            takeOff(assembly_, part);
    }
    // Losing one assembly clears the owner's flag; its other turns keep theirs, so the next
    // PlacePieces fills in just what is missing.
    isPlaced_ = owner_->isPlaced_ = false;
}

void Ko_ExportTurn::PassOn() noexcept {
    if (!exports_->empty()) absorb_all([this] { exports_->back()->owner_->PlacePieces(); }); // wherever it is next
}

void Ko_PlacedPieces::Set(VORNDynamicArray<Ko_AssemblyTag*> const& assemblies, Pieces pieces) {
    // Once there are turns, the assemblies passed in are not read until Leave has cleared them.
    if (turns_.empty()) {
        auto const all = Ko_AssemblyTag::withAllBelow(assemblies);
        turns_.reserve(all.count()); // the assemblies have their addresses
        for (Ko_AssemblyTag const* const each : all) turns_.emplace_back(*this, each->getDef());
        isPlaced_ = false;
    }
    for (Ko_ExportTurn& turn : turns_) turn.PlaceWholes();
    std::swap(pieces_, pieces);
    // TakeTurn raises isPlaced_ last; if it throws, the former pieces return.
    scope_exit const putBack([&] {
        if (!isPlaced_) std::swap(pieces_, pieces);
    });
    TakeTurn();
}

void Ko_PlacedPieces::TakeTurn() {
    if (isPlaced_) return;
    for (Ko_ExportTurn& turn : turns_) turn.Take();
    PlacePieces();
    isPlaced_ = true;
}

void Ko_PlacedPieces::PlacePieces() {
    std::vector<Ko_ExportTurn*> mine;
    for (Ko_ExportTurn& turn : turns_)
        if (turn.HasIt() && !turn.IsPlaced()) mine.push_back(&turn);
    auto const piecesOf = byWhole(pieces_);
    all_or_nothing([&] {
        for (Ko_ExportTurn* const turn : mine) turn->PlacePieces(piecesOf);
    });
    // Not before the block has gone through: a failed attempt must not leave turns marked whose
    // pieces are not in place.
    for (Ko_ExportTurn* const turn : mine) turn->SetPlaced();
}

Ko_PlacedPieces::Pieces Ko_PlacedPieces::Leave() noexcept {
    bool const areFree = absorb_all([this] {
        for (Ko_ExportTurn& turn : turns_) turn.PlaceWholes();
    });
    for (Ko_ExportTurn& turn : turns_) turn.Leave();
    // This waits until all have left, so that the next export can place its pieces in every
    // assembly it now leads.
    for (Ko_ExportTurn& turn : turns_) turn.PassOn();
    turns_.clear();
    isPlaced_ = false;
    Pieces pieces = std::exchange(pieces_, {});
    // If the wholes did not all get back, an assembly may still name a piece, so none is handed
    // out.
    return areFree ? std::move(pieces) : Pieces();
}
