#pragma once

#include "platform/framework/base/morphs.h"

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class KO_ASSEMBLY;
class KO_FORMATION;
class KO_PART;
class Ko_BodyTag;

// Placed bodies and placed sub-assemblies, never in a cycle. A Ko_AssemblyTag* is the KO_ASSEMBLY* itself (see
// Ko_EntityTag).
class VORN_TOLM_EXPORT Ko_AssemblyTag {
public:
    Ko_AssemblyTag(Ko_AssemblyTag const&) = delete;
    static Ko_AssemblyTag* of(KO_ASSEMBLY* assembly) { return reinterpret_cast<Ko_AssemblyTag*>(assembly); }
    KO_ASSEMBLY* getDef() const { return reinterpret_cast<KO_ASSEMBLY*>(const_cast<Ko_AssemblyTag*>(this)); }

    VORNMorph3D getMorph() const;                              // its own transformation; the identity without one
    int getNumberOfPlacements() const;
    KO_PART* getPlacement(int i) const;                        // a placed body; null outside the count
    int getNumberOfSubReferences() const;
    KO_FORMATION* getSubReference(int i) const;                // a placed sub-assembly; null outside the count

    // All that lies below it, at any depth. Each is appended once; what the list holds already is passed over.
    void fetchReferredCmpnts(VORNDynamicArray<Ko_AssemblyTag*>& components) const;
    void fetchReferredBodies(VORNDynamicArray<Ko_BodyTag*>& bodies) const;

    // Several assemblies, which may place one another, with all that lies below them, and the bodies of these. Null ones are
    // passed over.
    static VORNDynamicArray<Ko_AssemblyTag*> withAllBelow(VORNDynamicArray<Ko_AssemblyTag*> const& assemblies);
    static VORNDynamicArray<Ko_BodyTag*> bodiesOf(VORNDynamicArray<Ko_AssemblyTag*> const& assemblies);
};
