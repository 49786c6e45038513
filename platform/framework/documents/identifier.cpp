/*
 * Packs identifiers into runs of equal names plus one entity pointer each, and puts them together
 * again on reading.
 */
#include "platform/framework/documents/identifier.h"

#include <algorithm>

namespace {

// Equality of identifiers looks at the entity alone and would not do here. Texts are compared by
// address: equal ones at two addresses merely start another run.
bool are_named_alike(VORNIdentifier const& a, VORNIdentifier const& b) {
    return a.GetTypeTag() == b.GetTypeTag() && a.GetRepresentation() == b.GetRepresentation() &&
           a.GetClassName() == b.GetClassName() && a.GetCastHandle() == b.GetCastHandle();
}

} // namespace

void VORNIdentifierRow::add(VORNIdentifier const& identifier) {
    if (runs_.empty() || !are_named_alike(runs_.back().first, identifier)) runs_.push_back({count(), identifier});
    entities_.push_back(identifier.GetNativeEntity());
}

VORNIdentifier VORNIdentifierRow::operator[](std::size_t index) const {
    // Finds the last run that starts at or before index: with runs from 0 and 5, index 4 gives the
    // first and 5 the second. The index must be below count().
    auto const next = std::ranges::upper_bound(runs_, index, {}, &Run::from);
    VORNIdentifier identifier = std::prev(next)->first;
    identifier.SetNativeEntity(entities_[index]);
    return identifier;
}
