/*
 * Walks the graph of assemblies that place one another and gathers the assemblies or the bodies
 * found there. The public methods that gather rest on allBelow, which keeps its own stack instead
 * of recursing. A set of known assemblies travels with the walk, and this set, not the result
 * list, decides what is new.
 */
#include "model/ko_assemblytag.h"

#include <vector>

#include "foundation/conversions.h"
#include "foundation/hash_list.h"
#include "model/ko_assembly.h"
#include "model/ko_bodytag.h"
#include "model/ko_formation.h"
#include "model/ko_part.h"

namespace {

template <class View>
VORNHashList<View*> setOf(VORNDynamicArray<View*> const& views) {
    VORNHashList<View*> set;
    for (View* const view : views) set.Add(view);
    return set;
}

// The first formation's assembly comes last, where the walk takes it from.
void openBelow(Ko_AssemblyTag const* assembly, std::vector<Ko_AssemblyTag*>& open) {
    auto const formations = assembly->getDef()->formations();
    for (auto formation = formations.rbegin(); formation != formations.rend(); ++formation)
        if ((*formation)->assembly) open.push_back(Ko_AssemblyTag::of((*formation)->assembly));
}

// What lies below an assembly, depth first. What `known` holds is passed over with all below it, and what is found
// joins it: so each comes once, and circles end.
VORNDynamicArray<Ko_AssemblyTag*> allBelow(Ko_AssemblyTag const* assembly, VORNHashList<Ko_AssemblyTag*>& known) {
    VORNDynamicArray<Ko_AssemblyTag*> found;
    std::vector<Ko_AssemblyTag*> open;
    openBelow(assembly, open);
    while (!open.empty()) {
        Ko_AssemblyTag* const placed = open.back();
        open.pop_back();
        // The test comes on taking an assembly off, not on putting it there, so one can wait in
        // `open` twice. If A places B, C and D, and B places D, the walk from A finds B, D, C, and
        // the second D is dropped here.
        if (!known.Add(placed)) continue;
        found.add(placed);
        openBelow(placed, open);
    }
    return found;
}

void addBodiesOf(VORNDynamicArray<Ko_AssemblyTag*> const& assemblies, VORNDynamicArray<Ko_BodyTag*>& bodies) {
    auto known = setOf(bodies);
    for (Ko_AssemblyTag const* const assembly : Ko_AssemblyTag::withAllBelow(assemblies))
        for (KO_PART const* const part : assembly->getDef()->parts()) {
            // A part can lack a body or hold a dead one; neither is handed out.
            if (!part->body || part->body->dead()) continue;
            if (Ko_BodyTag* const body = Ko_BodyTag::of(part->body); known.Add(body)) bodies.add(body);
        }
}

} // namespace

VORNMorph3D Ko_AssemblyTag::getMorph() const {
    TRANSFORM const* const transformation = getDef()->transformation;
    return Ko_Morph(transformation ? transformation->value() : QEBtransf());
}

void Ko_AssemblyTag::fetchReferredCmpnts(VORNDynamicArray<Ko_AssemblyTag*>& components) const {
    // Components that the caller has listed already stop the walk too: what lies only below them
    // is not added.
    auto known = setOf(components);
    for (Ko_AssemblyTag* const placed : allBelow(this, known)) components.add(placed);
}

void Ko_AssemblyTag::fetchReferredBodies(VORNDynamicArray<Ko_BodyTag*>& bodies) const {
    // Starts from a list of this assembly alone, so its own parts count as well as those further
    // down.
    addBodiesOf(VORNDynamicArray<Ko_AssemblyTag*>(1, of(getDef())), bodies);
}

VORNDynamicArray<Ko_AssemblyTag*> Ko_AssemblyTag::withAllBelow(VORNDynamicArray<Ko_AssemblyTag*> const& assemblies) {
    VORNDynamicArray<Ko_AssemblyTag*> all;
    VORNHashList<Ko_AssemblyTag*> known;
    for (Ko_AssemblyTag* const assembly : assemblies) {
        // One set serves all the starting assemblies. Given A and B, where A places B, the walk
        // from A lists B, and B is skipped when its own turn comes.
        if (!assembly || !known.Add(assembly)) continue;
        all.add(assembly);
        for (Ko_AssemblyTag* const placed : allBelow(assembly, known)) all.add(placed);
    }
    return all;
}

VORNDynamicArray<Ko_BodyTag*> Ko_AssemblyTag::bodiesOf(VORNDynamicArray<Ko_AssemblyTag*> const& assemblies) {
    VORNDynamicArray<Ko_BodyTag*> bodies;
    addBodiesOf(assemblies, bodies);
    return bodies;
}
