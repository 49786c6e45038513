#include "platform/framework/base/reference.h"

#include <functional>
#include <utility>

VORNReferenceCount::~VORNReferenceCount() = default;

void VORNReferenceCount::RaiseReference() { count_.fetch_add(1, std::memory_order_relaxed); }

void VORNReferenceCount::LowerReference() {
    // Whoever lets go last must see what every other thread wrote to the object.
    if (count_.fetch_sub(1, std::memory_order_acq_rel) == 1) delete this;
}

char const* VORNReferenceCount::GetName() const { return ""; }

int VORNReferenceCount::GetReferenceCount() const { return count_.load(std::memory_order_relaxed); }

VORNReferenceHandle::VORNReferenceHandle(VORNReferenceCount* object) : object_(object) {
    if (object_) object_->RaiseReference();
}

VORNReferenceHandle::VORNReferenceHandle(VORNReferenceHandle const& other) : VORNReferenceHandle(other.object_) {}

VORNReferenceHandle::VORNReferenceHandle(VORNReferenceHandle&& other) noexcept
    : object_(std::exchange(other.object_, nullptr)) {}

VORNReferenceHandle& VORNReferenceHandle::operator=(VORNReferenceHandle const& other) {
    VORNReferenceHandle raised(other); // first: the old object may be all that keeps the new one alive
    std::swap(object_, raised.object_);
    return *this;
}

VORNReferenceHandle& VORNReferenceHandle::operator=(VORNReferenceHandle&& other) noexcept {
    VORNReferenceHandle taken(std::move(other));
    std::swap(object_, taken.object_);
    return *this;
}

VORNReferenceHandle::~VORNReferenceHandle() {
    if (object_) object_->LowerReference();
}

bool VORNReferenceHandle::IsValid() const { return object_ != nullptr; }

bool VORNReferenceHandle::operator==(VORNReferenceHandle const& other) const { return object_ == other.object_; }

bool VORNReferenceHandle::operator<(VORNReferenceHandle const& other) const {
    return std::less<>()(object_, other.object_);
}

VORNReferenceCount* VORNReferenceHandle::object() const { return object_; }
