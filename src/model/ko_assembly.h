#pragma once

#include <memory>
#include <tuple>
#include <vector>

#include "platform/kernel/entities/collection.h"

#include "foundation/export.h"
#include "model/ko_placed.h"

class KO_FORMATION;
class KO_PART;
class Ko_ExportTurn;

// An assembly: its placed bodies, its placed sub-assemblies and its own transformation.
EXPORTED_ENTITY_CLASS(KO_ASSEMBLY);
class VORN_TOLM_EXPORT KO_ASSEMBLY : public ko_placed<KO_ASSEMBLY> {
public:
    EE_LIST*   partList       = nullptr;                       // of KO_PART
    EE_LIST*   formationList  = nullptr;                       // of KO_FORMATION
    TRANSFORM* transformation = nullptr;

    // The exports that place pieces here, in turn: the last one does now. Made with the assembly, for its saved states share
    // it, and an undo would lose one that came later.
    std::shared_ptr<std::vector<Ko_ExportTurn*>> exports = std::make_shared<std::vector<Ko_ExportTurn*>>();

    KO_ASSEMBLY() = default;
    KO_ASSEMBLY(EE_LIST* parts, EE_LIST* formations, QEBtransf const& where)
        : partList(parts), formationList(formations), transformation(new TRANSFORM(where)) {}

    // What the lists hold of their kind. A file can list anything.
    std::vector<KO_PART*>      parts() const;
    std::vector<KO_FORMATION*> formations() const;

    TRANSFORM*& placement() { return transformation; }
    static constexpr auto fields()
    {
        return std::tuple(part_field("part-list", &KO_ASSEMBLY::partList),
                          part_field("formation-list", &KO_ASSEMBLY::formationList),
                          part_field("transformation", &KO_ASSEMBLY::transformation));
    }
};
