/*
 * Gathers what an assembly reaches into sets and deletes it when the manager is destroyed.
 * loseAssem walks from the root and fills the sets, then the destructor goes through them kind by
 * kind; without loseAssem they stay empty and nothing is deleted. Since a set holds an entity
 * once, a body or transform shared by several parts is not deleted twice.
 */
#include "for_siblings/ko_assemdeletemgr.h"

#include <vector>

#include "model/ko_assembly.h"
#include "model/ko_bodytag.h"
#include "model/ko_doctag.h"
#include "model/ko_formation.h"
#include "model/ko_part.h"
#include "platform/kernel/modelling/editing.h"

namespace {

template <class Entity>
void record(VORNHashList<Entity*>& set, Entity* entity) {
    // Bodies and transforms can be missing, and keeping null out here spares the removal a check.
    if (entity) set.Add(entity);
}

template <class Entity, class Remove>
void removeEach(VORNHashList<Entity*>& set, Remove remove) {
    // The set keeps the place of its iterator, so it is put back to the start before the walk.
    set.ResetIterator();
    for (Entity* entity = nullptr; set.Next(entity);) remove(entity);
}

// These entities refuse a plain lose(). They are not freed at once: documents go on naming them.
template <class Entity>
void loseEach(VORNHashList<Entity*>& set) {
    // The qualified call goes past any override in the entity's own class and runs the lose of
    // ENTITY itself.
    removeEach(set, [](Entity* entity) { entity->ENTITY::lose(); });
}

// Not by Ko_BodyTag::release: it passes on the user's cancellation, which must not leave a destructor.
void deleteBodies(VORNHashList<BODY*>& set) {
    removeEach(set, [](BODY* body) {
        // The cache goes first, while the body is still there to give its tag.
        Ko_DocumentTag::ReleaseCache(Ko_BodyTag::of(body));
        api_del_entity(body);
    });
}

void deleteTransforms(VORNHashList<TRANSFORM*>& set) {
    removeEach(set, [](TRANSFORM* transform) { api_del_entity(transform); });
}

} // namespace

Ko_AssemDeleteMgr::Ko_AssemDeleteMgr(KO_ASSEMBLY* root) : rootAssembly(root) {}

Ko_AssemDeleteMgr::~Ko_AssemDeleteMgr() {
    deleteBodies(bodySet);
    loseEach(partSet);
    loseEach(formationSet);
    loseEach(assemblySet);
    deleteTransforms(transformSet);
}

bool Ko_AssemDeleteMgr::loseAssem() {
    if (!rootAssembly) return false;
    collectElems();
    return true;
}

void Ko_AssemDeleteMgr::collectElems() {
    if (rootAssembly) traverseAssembly(rootAssembly);
}

void Ko_AssemDeleteMgr::traverseAssembly(KO_ASSEMBLY* root) {
    // A stack of its own instead of recursion, so deeply nested assemblies don't use up the call
    // stack.
    std::vector<KO_ASSEMBLY*> open{root};
    while (!open.empty()) {
        KO_ASSEMBLY* const assembly = open.back();
        open.pop_back();
        // Add returns false for an assembly that is already in the set. If A places B and B places
        // A, the second A is dropped here and the walk ends. A formation without an assembly
        // pushes null, which is dropped too.
        if (!assembly || !assemblySet.Add(assembly)) continue;
        record(transformSet, assembly->transformation);
        for (KO_PART* const part : assembly->parts()) {
            // A part met before has had its body and transform recorded already.
            if (!partSet.Add(part)) continue;
            record(bodySet, part->body);
            record(transformSet, part->transform);
        }
        for (KO_FORMATION* const formation : assembly->formations()) {
            if (!formationSet.Add(formation)) continue;
            record(transformSet, formation->transformation);
            open.push_back(formation->assembly);
        }
        // Only now, when both loops are through with the parts and formations of this assembly.
        for (EE_LIST* const list : {assembly->partList, assembly->formationList})
            if (list) list->lose();
    }
}
