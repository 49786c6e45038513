#pragma once

#include <cstddef>
#include <vector>

#include "platform/framework/base/reference.h"

#pragma GCC visibility push(default)

class VORNRepresentation;

class VORNIdentifierCast : public VORNReferenceCount {};            // something an identifier carries along

using VORNIdentifierCastHandle = VORNHandleOf<VORNIdentifierCast>;   // null: no cast object

// Names one entity of a document: a body, a curve, a layer.
//
// The native pointer is the entity itself and alone decides equality, because one entity goes out under several type
// tags (an edge of a wire carries the wire's). Tags and class names are literals: only the pointer is kept, and two of
// them are compared as texts. An identifier with nothing but its native pointer serves as the argument of any query.
class VORNIdentifier {
public:
    VORNIdentifier() = default;                                      // names nothing
    VORNIdentifier(void* nativeEntity, char const* typeTag, VORNRepresentation* owner,
                   char const* className, VORNIdentifierCastHandle const& cast)
        : native_(nativeEntity), typeTag_(typeTag), owner_(owner), className_(className), cast_(cast) {}
    bool  IsValid() const { return native_ != nullptr; }
    bool  operator==(VORNIdentifier const& other) const { return native_ == other.native_; }
    void* GetNativeEntity() const { return native_; }                void SetNativeEntity(void* entity) { native_ = entity; }
    char const* GetTypeTag() const { return typeTag_ ? typeTag_ : ""; }        void SetTypeTag(char const* tag) { typeTag_ = tag; }
    char const* GetClassName() const { return className_ ? className_ : ""; }  void SetClassName(char const* name) { className_ = name; }
    VORNRepresentation* GetRepresentation() const { return owner_; } // the exporter of a source entity; null for created ones
    VORNIdentifierCastHandle const& GetCastHandle() const { return cast_; }

private:
    void*                    native_ = nullptr;
    char const*              typeTag_ = nullptr;
    VORNRepresentation*      owner_ = nullptr;
    char const*              className_ = nullptr;
    VORNIdentifierCastHandle cast_;
};

// Keeps the object that an identifier names.
//
// Whoever names an object that may go while identifiers of it are kept gives them this. Else another object can come
// to the same address and be taken for the first.
class VORNKeptAlive : public VORNIdentifierCast {
public:
    explicit VORNKeptAlive(VORNReferenceHandle const& object) : object_(object) {}
private:
    VORNReferenceHandle object_;
};

class VORNIdentifiers {                                              // list, in order of adding
public:
    void add(VORNIdentifier const& identifier) { items_.push_back(identifier); }
    int  count() const { return static_cast<int>(items_.size()); }
    VORNIdentifier const& operator[](int index) const { return items_[static_cast<std::size_t>(index)]; }
    VORNIdentifier&       operator[](int index)       { return items_[static_cast<std::size_t>(index)]; }
    void clear() { items_.clear(); }

private:
    std::vector<VORNIdentifier> items_;
};

// Thousands of identifiers in little room, in order of adding. Neighbours mostly differ in nothing but their entity.
class VORNIdentifierRow {
public:
    void add(VORNIdentifier const& identifier);
    std::size_t count() const { return entities_.size(); }
    VORNIdentifier operator[](std::size_t index) const;

private:
    struct Run {
        std::size_t    from;                                         // up to the next run, all are named like the first
        VORNIdentifier first;
    };
    std::vector<Run>   runs_;
    std::vector<void*> entities_;
};

#pragma GCC visibility pop
