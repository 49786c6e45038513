#include "model/ko_assemblytag.h"

#include "PrivateInterfaces/ko_assembly.h"
#include "PrivateInterfaces/ko_formation.h"
#include "PrivateInterfaces/ko_part.h"
#include "foundation/conversions.h"
#include "foundation/hash_list.h"
#include "model/ko_bodytag.h"
#include "model/ko_parttag.h"

namespace {
int countOf(EE_LIST const* list) { return list ? list->entities().iteration_count() : 0; }

ENTITY* entryOf(EE_LIST const* list, int i) { return i >= 0 && i < countOf(list) ? list->entities()[i] : nullptr; }

template <class View>
VORNHashList<View*> setOf(VORNDynamicArray<View*> const& views) {
    VORNHashList<View*> set;
    for (View* const view : views) set.Add(view);
    return set;
}

// Visits what the formations of an assembly place, depth first, each sub-assembly once. `enter` says whether to go on
// below one.
template <class Enter>
void walkSubAssemblies(Ko_AssemblyTag const& assembly, Enter& enter) {
    int const count = assembly.getNumberOfSubReferences();
    for (int i = 0; i < count; ++i) {
        KO_FORMATION const* const formation = assembly.getSubReference(i);
        Ko_AssemblyTag* const placed = formation ? Ko_AssemblyTag::of(formation->assembly) : nullptr;
        if (placed && enter(placed)) walkSubAssemblies(*placed, enter);
    }
}
} // namespace

VORNMorph3D Ko_AssemblyTag::getMorph() const {
    TRANSFORM const* const transformation = getDef()->transformation;
    return Ko_Morph(transformation ? transformation->value() : QEBtransf());
}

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

void Ko_AssemblyTag::fetchReferredCmpnts(VORNDynamicArray<Ko_AssemblyTag*>& components) const {
    auto known = setOf(components);
    auto const enter = [&](Ko_AssemblyTag* placed) {
        if (!known.Add(placed)) return false;
        components.add(placed);
        return true;
    };
    walkSubAssemblies(*this, enter);
}

void Ko_AssemblyTag::fetchReferredBodies(VORNDynamicArray<Ko_BodyTag*>& bodies) const {
    auto known = setOf(bodies);
    auto const addBodiesOf = [&](Ko_AssemblyTag const& assembly) {
        int const count = assembly.getNumberOfPlacements();
        for (int i = 0; i < count; ++i) {
            KO_PART* const part = assembly.getPlacement(i);
            Ko_BodyTag* const body = part ? Ko_PartTag::of(part)->getSolid() : nullptr;
            if (body && known.Add(body)) bodies.add(body);
        }
    };
    VORNHashList<Ko_AssemblyTag*> entered;
    auto const enter = [&](Ko_AssemblyTag* placed) {
        if (!entered.Add(placed)) return false;
        addBodiesOf(*placed);
        return true;
    };
    addBodiesOf(*this);
    walkSubAssemblies(*this, enter);
}
