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

using PiecesOf = std::unordered_map<ENTITY const*, std::vector<BODY*>>;
PiecesOf byWhole(std::vector<VORNTolmDocument::Piece> const& pieces) {
    PiecesOf piecesOf;
    for (auto const& [whole, piece] : pieces) piecesOf[whole].push_back(static_cast<BODY*>(piece));
    return piecesOf;
}

} // namespace

void ko_replace_placed(VORNDynamicArray<Ko_AssemblyTag*> const& assemblies,
                       std::vector<VORNTolmDocument::Piece> const& pieces) {
    PiecesOf const piecesOf = byWhole(pieces);
    for (Ko_AssemblyTag const* const each : Ko_AssemblyTag::withAllBelow(assemblies)) {
        KO_ASSEMBLY* const assembly = each->getDef();
        for (KO_PART* const part : assembly->parts()) {
            if (!part->body) continue;
            if (auto const found = piecesOf.find(part->body); found != piecesOf.end())
                for (BODY* const piece : found->second) placeToo(assembly, part, piece);
            if (part->body->dead()) takeOff(assembly, part);
        }
    }
}

// Exports take turns.

void Ko_PlacedPieces::Set(VORNDynamicArray<Ko_AssemblyTag*> const& assemblies, Pieces pieces) {
    if (places_.empty()) {
        auto const all = Ko_AssemblyTag::withAllBelow(assemblies);
        places_.reserve(all.count());
        for (Ko_AssemblyTag const* const each : all) places_.push_back({each->getDef(), each->getDef()->exports});
    }
    auto const isSame = [](auto const& a, auto const& b) { return a.whole == b.whole && a.piece == b.piece; };
    if (!std::ranges::equal(pieces, pieces_, isSame)) StepBack();
    std::swap(pieces_, pieces);
    scope_exit const putBack([&] {
        if (!hasTurn_ && !places_.empty()) std::swap(pieces_, pieces);
    });
    TakeTurn();
}

// Only the last export of an assembly can have the turn there.
void Ko_PlacedPieces::TakeTurn() {
    if (hasTurn_ || places_.empty()) return;
    for (auto const& [assembly, exports] : places_) {
        if (!exports->empty()) exports->back()->StepBack();
        std::erase(*exports, this);
        exports->push_back(this);
    }
    all_or_nothing([this] { PlacePieces(); });
    hasTurn_ = true;
}

void Ko_PlacedPieces::StepBack() {
    if (hasTurn_) PlaceWholes();
    hasTurn_ = false;
}

Ko_PlacedPieces::Pieces Ko_PlacedPieces::Leave() noexcept {
    bool const areFree = absorb_all([this] { StepBack(); });
    hasTurn_ = false;
    for (Place const& place : places_) std::erase(*place.exports, this);
    for (Place const& place : places_)
        if (!place.exports->empty()) absorb_all([&] { place.exports->back()->TakeTurn(); });
    places_.clear();
    Pieces pieces = std::exchange(pieces_, {});
    return areFree ? std::move(pieces) : Pieces();
}

void Ko_PlacedPieces::PlacePieces() {
    placements_.clear();
    if (pieces_.empty()) return;
    PiecesOf const piecesOf = byWhole(pieces_);
    for (auto const& [assembly, exports] : places_)
        for (KO_PART* const part : assembly->parts()) {
            auto const found = piecesOf.find(part->body);
            if (found == piecesOf.end()) continue;
            std::vector<BODY*> const& pieces = found->second;
            placements_.push_back({assembly, part, pieces.front(), part->body});
            part->place(pieces.front());
            for (std::size_t i = 1; i < pieces.size(); ++i)
                placements_.push_back({assembly, placeToo(assembly, part, pieces[i]), pieces[i], nullptr});
        }
}

// Takes no memory outside blocks: the host's assemblies must not keep what goes. What the host changed since stays.
void Ko_PlacedPieces::PlaceWholes() {
    for (auto const& [assembly, part, piece, whole] : placements_) {
        if (part->dead() || part->body != piece) continue;
        if (whole)
            part->place(whole);
        else
            takeOff(assembly, part);
    }
    placements_.clear();
}
