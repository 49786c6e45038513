#pragma once

#include "platform/framework/base/reference.h"

#pragma GCC visibility push(default)

class VORNRepresentation;

class VORNIdentifierCast : public VORNReferenceCount {};            // something an identifier carries along

using VORNIdentifierCastHandle = VORNHandleOf<VORNIdentifierCast>;   // null: no cast object

class VORNIdentifier {
public:
    VORNIdentifier();                                                // names nothing
    VORNIdentifier(void* nativeEntity, char const* typeTag, VORNRepresentation* owner,
                   char const* className, VORNIdentifierCastHandle const& cast);
    bool  IsValid() const;                                           // native pointer not null
    bool  operator==(VORNIdentifier const& other) const;             // native pointer alone
    void* GetNativeEntity() const;                 void SetNativeEntity(void* entity);
    char const* GetTypeTag() const;                void SetTypeTag(char const* tag);
    char const* GetClassName() const;              void SetClassName(char const* name);
    VORNRepresentation* GetRepresentation() const;
    VORNIdentifierCastHandle const& GetCastHandle() const;
};

class VORNKeptAlive : public VORNIdentifierCast {                    // the object that the identifier names
public:
    explicit VORNKeptAlive(VORNReferenceHandle const& object) : object_(object) {}
private:
    VORNReferenceHandle object_;
};

class VORNIdentifiers {                                              // list, in order of adding
public:
    void add(VORNIdentifier const& identifier);
    int  count() const;
    VORNIdentifier const& operator[](int index) const;
    void clear();
};

#pragma GCC visibility pop
