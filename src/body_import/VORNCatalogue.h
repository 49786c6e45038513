#pragma once

#include <cstddef>
#include <utility>
#include <vector>

#include "platform/framework/base/reference.h"
#include "platform/framework/documents/identifier.h"

class ENTITY;

// What an entry of a catalogue is found by.
class Key : public VORNReferenceCount {
public:
    virtual bool  EqualTo(Key const& other) const = 0;
    virtual int   GetHashValue() const;                        // -1 unless overridden
    virtual void* GetContent();                                // null unless overridden
};
using KeyHandle = VORNHandleOf<Key>;

// A source entity as a key: equal to every other key of that entity, whoever made it.
class VORNIdentifierKey : public Key {
public:
    explicit VORNIdentifierKey(VORNIdentifier const& identifier);      // copied
    bool EqualTo(Key const& other) const override;             // other is a VORNIdentifierKey too
    int  GetHashValue() const override;
    VORNIdentifier const& GetIdentifier() const { return identifier_; }

private:
    VORNIdentifier identifier_;
};

// What a catalogue keeps for a key.
class VORNItem : public VORNReferenceCount {
public:
    virtual void* Content() const;                             // null unless overridden
    virtual void  SetContent(void* content);                   // ignored unless overridden
};
using VORNItemHandle = VORNHandleOf<VORNItem>;

// The kernel entity made for a key. It belongs to the kernel model and outlives the value.
class TolmValue : public VORNItem {
public:
    explicit TolmValue(ENTITY* made = nullptr) : entity(made) {}
    void* Content() const override { return entity; }
    void  SetContent(void* content) override { entity = static_cast<ENTITY*>(content); }

    ENTITY* entity;
};

// Remembers what was made for a key, so that nothing is made twice.
//
// The first request for a key makes its item, every later one gets that item again. A new entry is stored before
// it completes itself, so entries that refer to one another, even in a circle, find each other here. No entry is
// ever taken out alone.
class VORNCatalogue {
public:
    // An entry on its way. The catalogue keeps the key and the item, never the pair.
    class Pair : public VORNReferenceCount {
    public:
        Pair(KeyHandle const& key, VORNItemHandle const& item);
        virtual void initSecond();                             // once, right after a new entry was stored
        virtual void fixEntity() const;                        // later, when all entries are there

        KeyHandle      first;
        VORNItemHandle second;
    };
    using PairHandle = VORNHandleOf<Pair>;

    VORNCatalogue();
    VORNCatalogue(VORNCatalogue const&) = delete;
    VORNCatalogue& operator=(VORNCatalogue const&) = delete;
    virtual ~VORNCatalogue();

    virtual void       createPair(Pair** made, KeyHandle const& key) = 0;      // for a new key; left null: no entry
    virtual PairHandle createPair(KeyHandle const& key, VORNItemHandle const& item);

    PairHandle     insert(KeyHandle const& key);               // finds or makes
    VORNItemHandle map(KeyHandle const& key);                  // the same, the item alone
    VORNItemHandle find(KeyHandle const& key) const;           // makes nothing; null when absent
    int            GetCount() const;
    void           Clear();

    void ResetIterator();                                      // while (catalogue.Next(key, item)) ...
    bool Next(KeyHandle& key, VORNItemHandle& item);           // in order of insertion, so that every process makes the same
                                                               // model; meets what is added meanwhile

private:
    // Where an entry stands. Its hash is kept beside it, so that hardly any key but the right one is ever looked at.
    struct Slot {
        int hash  = 0;
        int place = -1;                                        // of the entry; -1: free
    };
    Slot const* slotOf(Key const& key, int hash) const;        // its own, or the free one where it belongs
    void        add(KeyHandle const& key, VORNItemHandle const& item);

    std::vector<std::pair<KeyHandle, VORNItemHandle>> entries_;
    std::size_t                                       next_ = 0;
    std::vector<Slot>                                 slots_;  // a power of two, at most three quarters taken
};
