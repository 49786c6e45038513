#pragma once

#include <atomic>
#include <utility>

#pragma GCC visibility push(default)

// An object that counts its owners and deletes itself when the last one lets go.
//
// A new one has count 0 and belongs to nobody yet: make it with new and put it into a handle. Threads may share the
// object; the count is safe, its own data is not.
class VORNReferenceCount {
public:
    VORNReferenceCount() noexcept = default;
    VORNReferenceCount(VORNReferenceCount const&) noexcept {}                                // a copy counts from 0
    VORNReferenceCount& operator=(VORNReferenceCount const&) noexcept { return *this; }      // keeps its own count
    virtual ~VORNReferenceCount();                // callers override it
    virtual void RaiseReference();
    virtual void LowerReference();                // deletes the object when the count comes back to 0
    virtual char const* GetName() const;          // "" unless overridden
    int GetReferenceCount() const;
private:
    std::atomic<int> count_{0};
};

// One owner of an object, or empty. Most code uses a handle that knows the object's type:
//
//     VORNHandleOf<VORNDocument> const document(new VORNDocument);
//     document->SetUnit(VORNUnitInch);
//
// Inline: every identifier has one, and a walk makes and drops millions of them.
class VORNReferenceHandle {
public:
    explicit VORNReferenceHandle(VORNReferenceCount* object = nullptr) : object_(object)     // null: empty handle
    {
        if (object_) object_->RaiseReference();
    }
    VORNReferenceHandle(VORNReferenceHandle const& other) : VORNReferenceHandle(other.object_) {}
    VORNReferenceHandle(VORNReferenceHandle&& other) noexcept             // leaves other empty; no count changes
        : object_(std::exchange(other.object_, nullptr)) {}
    VORNReferenceHandle& operator=(VORNReferenceHandle const& other)
    {
        VORNReferenceHandle raised(other);                                // first: it may live by the old object alone
        std::swap(object_, raised.object_);
        return *this;
    }
    VORNReferenceHandle& operator=(VORNReferenceHandle&& other) noexcept
    {
        VORNReferenceHandle taken(std::move(other));
        std::swap(object_, taken.object_);
        return *this;
    }
    virtual ~VORNReferenceHandle()
    {
        if (object_) object_->LowerReference();
    }
    virtual bool IsValid() const;                                         // holds an object
    bool operator==(VORNReferenceHandle const& other) const { return object_ == other.object_; }    // the same object
    bool operator<(VORNReferenceHandle const& other) const;               // by the object's address
protected:
    VORNReferenceCount* object() const { return object_; }
private:
    VORNReferenceCount* object_;
};

template <class T> class VORNHandleOf : public VORNReferenceHandle {      // what every typed handle stands on
public:
    VORNHandleOf() = default;                                             // empty; T need not be defined yet
    VORNHandleOf(T* object) : VORNReferenceHandle(object) {}
    T* operator->() const { return static_cast<T*>(object()); }
    operator T*() const { return static_cast<T*>(object()); }
};

#pragma GCC visibility pop
