// The assembly that a document holds.

#include "model/ko_doctag.h"

#include "foundation/conversions.h"
#include "foundation/kernel_check.h"
#include "model/ko_assembly.h"
#include "model/ko_assemblytag.h"
#include "model/ko_bodytag.h"
#include "model/ko_formation.h"
#include "model/ko_part.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// Null bodies, and those whose entity is no BODY, get no part. transforms is read by the index of
// the body array, so it must be at least as long; createAssembly checks that first.
EE_LIST* partsOf(VORNDynamicArray<VORNDynamicArray<Ko_BodyTag*>> const& bodyArrays,
                 VORNDynamicArray<VORNMorph3D> const& transforms) {
    auto* const parts = new EE_LIST(1); // the model's
    for (int i = 0; i < bodyArrays.count(); ++i) {
        // One transform places a whole array: {{a, b}, {c}} with {T0, T1} gives a and b at T0 and
        // c at T1.
        QEBtransf const where = Ko_Morph(transforms[i]);
        for (Ko_BodyTag* const body : bodyArrays[i])
            if (body && is_BODY(body->getEntity())) parts->add(new KO_PART(body->getDef(), where));
    }
    return parts;
}

EE_LIST* formationsOf(VORNDynamicArray<Ko_AssemblyTag*> const& assemblies,
                      VORNDynamicArray<VORNMorph3D> const& transforms) {
    auto* const formations = new EE_LIST(1);
    // A null assembly is passed over but keeps its index, so {A, null, B} still places B by the
    // third transform.
    for (int i = 0; i < assemblies.count(); ++i)
        if (assemblies[i]) formations->add(new KO_FORMATION(assemblies[i]->getDef(), Ko_Morph(transforms[i])));
    return formations;
}

} // namespace

Ko_AssemblyTag* Ko_DocumentTag::createAssembly(VORNMorph3D const& rootTransform,
                                               VORNDynamicArray<VORNMorph3D> partTransforms,
                                               VORNDynamicArray<VORNDynamicArray<Ko_BodyTag*>> bodyArrays,
                                               VORNDynamicArray<VORNMorph3D> subTransforms,
                                               VORNDynamicArray<Ko_AssemblyTag*> subAssemblies) {
    // Surplus transforms are ignored; too few would be read past their end, so nothing is made
    // then.
    if (partTransforms.count() < bodyArrays.count() || subTransforms.count() < subAssemblies.count()) return nullptr;
    KO_ASSEMBLY* assembly = nullptr;
    outcome const result = api_block([&] {
        EE_LIST* const parts = partsOf(bodyArrays, partTransforms);
        EE_LIST* const formations = formationsOf(subAssemblies, subTransforms);
        assembly = new KO_ASSEMBLY(parts, formations, Ko_Morph(rootTransform));
    });
    // The outcome decides, not the pointer: a failed block gives null whatever assembly holds.
    return ko_check_outcome(result, "ko_doctag", 468) ? Ko_AssemblyTag::of(assembly) : nullptr;
}
