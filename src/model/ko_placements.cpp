#include "model/ko_placements.h"

#include <algorithm>
#include <mutex>
#include <unordered_map>
#include <utility>

#include "model/ko_assembly.h"
#include "model/ko_assemblytag.h"
#include "model/ko_formation.h"
#include "model/ko_part.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/scope.h"

namespace {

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
    for (ENTITY* const entity : withAllBelow(assemblies)) {
        auto* const assembly = static_cast<KO_ASSEMBLY*>(entity);
        for (KO_PART* const part : assembly->parts()) {
            if (!part->body) continue;
            if (auto const found = piecesOf.find(part->body); found != piecesOf.end())
                for (BODY* const piece : found->second) placeToo(assembly, part, piece);
            if (part->body->dead()) takeOff(assembly, part);
        }
    }
}

// Exports take turns.

namespace {

// Who sends what each assembly places, by its number: the last has the turn.
struct Turns {
    std::mutex lock;
    std::unordered_map<int, std::vector<Ko_PlacedPieces*>> of;
};
Turns& turns() { // never destroyed: static documents may go after it would
    static Turns& all = *new Turns;
    return all;
}

} // namespace

void Ko_PlacedPieces::Set(VORNDynamicArray<Ko_AssemblyTag*> const& assemblies, Pieces pieces) {
    if (assemblies_.count() == 0) assemblies_ = withAllBelow(assemblies);
    auto const isSame = [](auto const& a, auto const& b) { return a.whole == b.whole && a.piece == b.piece; };
    if (!std::ranges::equal(pieces, pieces_, isSame)) StepBack();
    std::swap(pieces_, pieces);
    scope_exit const putBack([&] {
        if (!hasTurn_ && assemblies_.count() > 0) std::swap(pieces_, pieces);
    });
    TakeTurn();
}

void Ko_PlacedPieces::TakeTurn() {
    if (hasTurn_ || assemblies_.count() == 0) return;
    for (Ko_PlacedPieces* const other : Enter()) other->StepBack();
    all_or_nothing([this] { PlacePieces(); });
    hasTurn_ = true;
}

// Answers who else is there.
std::vector<Ko_PlacedPieces*> Ko_PlacedPieces::Enter() {
    std::vector<Ko_PlacedPieces*> others;
    std::lock_guard const guard(turns().lock);
    numbers_.reserve(static_cast<std::size_t>(assemblies_.count()));
    for (ENTITY const* const assembly : assemblies_) {
        auto& queue = turns().of[assembly->number()];
        queue.reserve(queue.size() + 1);
        others.reserve(others.size() + queue.size()); // no memory may end between leaving the queue and joining it
        if (std::erase(queue, this) == 0) numbers_.push_back(assembly->number());
        for (Ko_PlacedPieces* const other : queue)
            if (std::ranges::find(others, other) == others.end()) others.push_back(other);
        queue.push_back(this);
    }
    return others;
}

// Answers who is next.
std::vector<Ko_PlacedPieces*> Ko_PlacedPieces::Exit() noexcept {
    std::vector<Ko_PlacedPieces*> next;
    std::lock_guard const guard(turns().lock);
    for (int const number : numbers_) {
        auto const queue = turns().of.find(number);
        std::erase(queue->second, this);
        if (queue->second.empty())
            turns().of.erase(queue);
        else if (std::ranges::find(next, queue->second.back()) == next.end())
            absorb_all([&] { next.push_back(queue->second.back()); });
    }
    numbers_.clear();
    return next;
}

void Ko_PlacedPieces::StepBack() {
    if (hasTurn_) PlaceWholes();
    hasTurn_ = false;
}

Ko_PlacedPieces::Pieces Ko_PlacedPieces::Leave() noexcept {
    bool const areFree = absorb_all([this] { StepBack(); });
    for (Ko_PlacedPieces* const next : Exit()) absorb_all([next] { next->TakeTurn(); });
    assemblies_.clear();
    hasTurn_ = false;
    Pieces pieces = std::exchange(pieces_, {});
    return areFree ? std::move(pieces) : Pieces();
}

void Ko_PlacedPieces::PlacePieces() {
    placements_.clear();
    if (pieces_.empty()) return;
    PiecesOf const piecesOf = byWhole(pieces_);
    for (ENTITY* const entity : assemblies_) {
        auto* const assembly = static_cast<KO_ASSEMBLY*>(entity);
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
