#include "platform/framework/base/reference.h"

#include <functional>

VORNReferenceCount::~VORNReferenceCount() = default;

void VORNReferenceCount::RaiseReference() { count_.fetch_add(1, std::memory_order_relaxed); }

void VORNReferenceCount::LowerReference() {
    // Whoever lets go last must see what every other thread wrote to the object.
    if (count_.fetch_sub(1, std::memory_order_acq_rel) == 1) delete this;
}

char const* VORNReferenceCount::GetName() const { return ""; }

int VORNReferenceCount::GetReferenceCount() const { return count_.load(std::memory_order_relaxed); }

bool VORNReferenceHandle::IsValid() const { return object_ != nullptr; }

bool VORNReferenceHandle::operator<(VORNReferenceHandle const& other) const {
    return std::less<>()(object_, other.object_);
}
