// The entries of an assembly one by one. Conversions walk all of them at once.

#include "model/ko_assemblytag.h"

#include "model/ko_assembly.h"
#include "model/ko_formation.h"
#include "model/ko_part.h"

namespace {

int countOf(EE_LIST const* list) { return list ? list->entities().iteration_count() : 0; }

// An undo or a removal leaves a gap in the list, which is no entry.
ENTITY* entryOf(EE_LIST const* list, int i) {
    if (i < 0 || i >= countOf(list)) return nullptr;
    ENTITY_LIST const& entries = list->entities();
    if (entries.count() == entries.iteration_count()) return entries[i];
    for (ENTITY* const entry : entries)
        if (i-- == 0) return entry;
    return nullptr;
}

} // namespace

int Ko_AssemblyTag::getNumberOfPlacements() const { return countOf(getDef()->partList); }

KO_PART* Ko_AssemblyTag::getPlacement(int i) const {
    ENTITY* const entry = entryOf(getDef()->partList, i);
    return is_KO_PART(entry) ? static_cast<KO_PART*>(entry) : nullptr; // a file can list anything
}

int Ko_AssemblyTag::getNumberOfSubReferences() const { return countOf(getDef()->formationList); }

KO_FORMATION* Ko_AssemblyTag::getSubReference(int i) const {
    ENTITY* const entry = entryOf(getDef()->formationList, i);
    return is_KO_FORMATION(entry) ? static_cast<KO_FORMATION*>(entry) : nullptr;
}
