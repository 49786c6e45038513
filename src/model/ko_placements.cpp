#include "model/ko_placements.h"

#include <unordered_map>

#include "PrivateInterfaces/ko_assembly.h"
#include "PrivateInterfaces/ko_formation.h"
#include "PrivateInterfaces/ko_part.h"
#include "model/ko_assemblytag.h"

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

void placeToo(KO_ASSEMBLY* assembly, KO_PART* part, BODY* piece) {
    auto* const placed = new KO_PART(piece, part->transform ? part->transform->value() : QEBtransf());
    copy_attrib(part, placed);
    assembly->partList->add(placed);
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

void ko_place_pieces(VORNDynamicArray<Ko_AssemblyTag*> const& assemblies,
                     std::vector<VORNTolmDocument::Piece> const& pieces) {
    if (pieces.empty()) return;
    PiecesOf const piecesOf = byWhole(pieces);
    for (ENTITY* const entity : withAllBelow(assemblies)) {
        auto* const assembly = static_cast<KO_ASSEMBLY*>(entity);
        for (KO_PART* const part : assembly->parts()) {
            auto const found = piecesOf.find(part->body);
            if (found == piecesOf.end()) continue;
            part->place(found->second.front());
            for (std::size_t i = 1; i < found->second.size(); ++i) placeToo(assembly, part, found->second[i]);
        }
    }
}

void ko_place_wholes(VORNDynamicArray<Ko_AssemblyTag*> const& assemblies,
                     std::vector<VORNTolmDocument::Piece> const& pieces) {
    PiecesOf const piecesOf = byWhole(pieces);
    std::unordered_map<ENTITY const*, ENTITY*> wholeOf;
    for (auto const& [whole, piece] : pieces) wholeOf[piece] = whole;
    for (ENTITY* const entity : withAllBelow(assemblies)) {
        auto* const assembly = static_cast<KO_ASSEMBLY*>(entity);
        for (KO_PART* const part : assembly->parts()) {
            auto const found = wholeOf.find(part->body);
            if (found == wholeOf.end()) continue;
            if (part->body == piecesOf.at(found->second).front())
                part->place(static_cast<BODY*>(found->second));
            else
                takeOff(assembly, part);
        }
    }
}
