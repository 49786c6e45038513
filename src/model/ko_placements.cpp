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

} // namespace

void ko_replace_placed(VORNDynamicArray<Ko_AssemblyTag*> const& assemblies,
                       std::vector<VORNTolmDocument::Piece> const& pieces) {
    std::unordered_map<ENTITY const*, std::vector<BODY*>> piecesOf;
    for (auto const& [whole, piece] : pieces) piecesOf[whole].push_back(static_cast<BODY*>(piece));
    for (ENTITY* const entity : withAllBelow(assemblies)) {
        auto* const assembly = static_cast<KO_ASSEMBLY*>(entity);
        for (KO_PART* const part : assembly->parts()) {
            if (!part->body) continue;
            if (auto const found = piecesOf.find(part->body); found != piecesOf.end())
                for (BODY* const piece : found->second) {
                    auto* const placed = new KO_PART(piece, part->transform ? part->transform->value() : QEBtransf());
                    copy_attrib(part, placed);
                    assembly->partList->add(placed);
                }
            if (!part->body->dead()) continue;
            assembly->partList->entities().remove(part);
            part->ENTITY::lose(); // it refuses a plain one
        }
    }
}
