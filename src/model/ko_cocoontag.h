#pragma once

#include <unordered_map>

#include "platform/framework/base/reference.h"

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class Ko_BodyTag;

// A container of bodies that are imported or healed together.
//
// It lists the bodies and owns none of them. Repairs may change the list: bodies can be split, replaced or
// dropped, so read them back with extractSolids afterwards.
//
//     Ko_CocoonTagHandle cocoon(new Ko_CocoonTag);
//     cocoon->insertSolids(body);
//     cocoon->doRepair();
class VORN_TOLM_EXPORT Ko_CocoonTag : public VORNReferenceCount {
public:
    Ko_CocoonTag() = default;
    explicit Ko_CocoonTag(VORNDynamicArray<Ko_BodyTag*> bodies);
    ~Ko_CocoonTag() override;

    void insertSolids(Ko_BodyTag* body);                       // at the end, null and repeats too
    void appendSolids(VORNDynamicArray<Ko_BodyTag*> bodies);
    void setBodyVector(VORNDynamicArray<Ko_BodyTag*> bodies);  // in place of all that it holds
    VORNDynamicArray<Ko_BodyTag*> extractSolids() const { return bodies_; }
    VORNDynamicArray<Ko_BodyTag*> const& getSolids() const { return bodies_; }     // uncopied, for a count or one body

    void doStandardRepair();                                   // the same steps for every body; the list stays
    void doRepair();                                           // as the source format's healing options say

    // Repairs note here what they split off or put in a body's place.
    void        noteWhole(Ko_BodyTag* piece, Ko_BodyTag* whole) { wholes_[piece] = wholeOf(whole); }
    Ko_BodyTag* wholeOf  (Ko_BodyTag* body) const;             // the body that it was part of at first; mostly itself

private:
    VORNDynamicArray<Ko_BodyTag*>                bodies_;
    std::unordered_map<Ko_BodyTag*, Ko_BodyTag*> wholes_;
};

// Holds a cocoon, or nothing. The last handle deletes it.
class VORN_TOLM_EXPORT Ko_CocoonTagHandle : public VORNHandleOf<Ko_CocoonTag> {
public:
    using VORNHandleOf::VORNHandleOf;
};
