// The persisted assembly: its parts and its formations.

#include "model/ko_assembly.h"

#include "model/ko_formation.h"
#include "model/ko_part.h"
#include "platform/kernel/runtime/memory.h"

static mmgr_start const start;
REGISTER_ENTITY_CLASS(KO_ASSEMBLY, ENTITY, "ko_assembly");

namespace {

// The kind test guards the cast: an entry of another kind is left out instead of being read as an
// Entity. The entries keep the order of the list.
template <class Entity>
std::vector<Entity*> entriesOf(EE_LIST const* list, int (*isOfKind)(ENTITY const*)) {
    std::vector<Entity*> entries;
    // An assembly may lack either list; that reads as an empty one.
    if (!list) return entries;
    for (ENTITY* const entry : list->entities())
        if (isOfKind(entry)) entries.push_back(static_cast<Entity*>(entry));
    return entries;
}

} // namespace

std::vector<KO_PART*> KO_ASSEMBLY::parts() const { return entriesOf<KO_PART>(partList, is_KO_PART); }

std::vector<KO_FORMATION*> KO_ASSEMBLY::formations() const {
    return entriesOf<KO_FORMATION>(formationList, is_KO_FORMATION);
}
