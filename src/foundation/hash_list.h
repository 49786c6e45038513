#pragma once

#include <algorithm>
#include <cstdint>

#include "foundation/dynamic_array.h"

class Gk_String;
class VORNIdentifier;

// The default hash of every kind of key.
int vornHashValue(int key);                                    // mixes all 32 bits; never negative
int vornHashValue(void const* key);                            // of the address's low 32 bits
int vornHashValue(VORNIdentifier const& key);                  // of its native pointer alone
int vornHashValue(Gk_String const& key);

// A set of keys: open addressing with linear probing, so a look-up costs a hash and a short run of flags.
//
// A set of pointers owns nothing behind them. The order of a walk follows the hashes; adding during a
// walk may move keys.
template <class K>
class VORNHashList {
public:
    using HashFunction  = int (*)(K const& key);
    using EqualFunction = bool (*)(K const& asked, K const& stored);

    explicit VORNHashList(int slots = 17, float loadFactor = 0.75f, HashFunction hash = nullptr, EqualFunction equal = nullptr);
    VORNHashList(VORNHashList const&) = default;               // moving copies: a set is never without slots
    VORNHashList& operator=(VORNHashList const&) = default;

    bool Add(K const& key);                                    // false: an equal key is there
    bool Contains(K const& key) const;
    void Clear();                                              // back to 17 free slots
    int  GetCount() const { return static_cast<int>(count_); }

    void ResetIterator() { cursor_ = 0; }                      // while (set.Next(key)) ...
    bool Next(K& key);

    static int  GetHashValue(K const& key) { return vornHashValue(key); }
    static bool HashEqualFunction(K const& a, K const& b) { return a == b; }

private:
    void grow();
    bool Add(VORNDynamicArray<K>& keys, VORNDynamicArray<bool>& used, K const& key) const;   // no growth, no count

    VORNDynamicArray<K>    keys_;                              // a free slot holds the default key
    VORNDynamicArray<bool> used_;
    HashFunction           hash_;                              // null: GetHashValue
    EqualFunction          equal_;                             // null: HashEqualFunction
    float                  loadFactor_;                        // 0.05 to 0.95
    unsigned               count_  = 0;
    int                    cursor_ = 0;
};

// An integer mix of three shifts up and three down, in 32 bits with wrap-around. The shifts down copy the sign bit.
inline int vornHashValue(int key)
{
    std::uint32_t h = static_cast<std::uint32_t>(key);
    auto const down = [&](int bits) { return static_cast<std::uint32_t>(static_cast<std::int32_t>(h) >> bits); };
    h += ~(h << 15);
    h ^= down(10);
    h += h << 3;
    h ^= down(6);
    h += ~(h << 11);
    h ^= down(16);
    return static_cast<int>(h);
}

inline int vornHashValue(void const* key)
{
    return vornHashValue(static_cast<int>(static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(key))));
}

namespace detail {
// Leaves 17 free slots, in place: destructors empty containers also when memory has run out.
template <class T>
void vornFreeSlots(VORNDynamicArray<T>& slots)
{
    slots.clear();
    while (slots.count() < 17) slots.add(T());
}

// Where a search for a key ends: at its slot, or at the free one at which it belongs.
struct VORNSlot { int index; bool isTaken; };

// Where the search for a key begins.
template <class K>
int vornStartSlot(K const& key, int (*hash)(K const&), int slots)
{
    int const value = hash ? hash(key) : VORNHashList<K>::GetHashValue(key);
    return static_cast<int>(static_cast<unsigned>(value) % static_cast<unsigned>(slots));
}

// Walks the run of used slots from the start slot on. At least one slot is free.
template <class K, class IsKey>
VORNSlot vornWalkRun(VORNDynamicArray<K> const& keys, VORNDynamicArray<bool> const& used, int slot, IsKey isKey)
{
    K const* const stored = keys.begin();
    bool const* const taken = used.begin();
    int const slots = used.count();
    // A free slot holds the default key, so another key tells without the flags. In large containers each array that
    // a search leaves alone saves it a wait for memory.
    auto const isTaken = [&] {
        if constexpr (std::is_scalar_v<K>)
            if (stored[slot] != K()) return true;
        return taken[slot];
    };
    while (isTaken()) {
        if (isKey(stored[slot])) return {slot, true};
        if (++slot == slots) slot = 0;
    }
    return {slot, false};
}

template <class K>
VORNSlot vornSlotOf(VORNDynamicArray<K> const& keys, VORNDynamicArray<bool> const& used, K const& key,
                    int (*hash)(K const&), bool (*equal)(K const&, K const&))
{
    int const start = vornStartSlot(key, hash, used.count());
    if (equal) [[unlikely]]                                    // apart, so that the usual search stays small and quick
        return vornWalkRun(keys, used, start, [&](K const& stored) { return equal(key, stored); });
    return vornWalkRun(keys, used, start,
                       [&](K const& stored) { return VORNHashList<K>::HashEqualFunction(key, stored); });
}

// Whether one more entry needs more slots. In single precision: where a container grows decides the order of its walks.
inline bool vornIsFull(unsigned count, int slots, float loadFactor)
{
    return static_cast<float>(count + 1) > loadFactor * static_cast<float>(slots);
}

// The next used slot from the cursor on, which moves behind it; -1 at the end.
inline int vornNextUsed(VORNDynamicArray<bool> const& used, int& cursor)
{
    while (cursor < used.count() && !used[cursor]) ++cursor;
    return cursor < used.count() ? cursor++ : -1;
}
}

template <class K>
VORNHashList<K>::VORNHashList(int slots, float loadFactor, HashFunction hash, EqualFunction equal)
    : keys_(std::max(slots, 1), K()), used_(std::max(slots, 1), false), hash_(hash), equal_(equal),
      loadFactor_(std::clamp(loadFactor, 0.05f, 0.95f)) {}

template <class K>
bool VORNHashList<K>::Add(K const& key)
{
    if (detail::vornIsFull(count_, used_.count(), loadFactor_)) grow();
    if (!Add(keys_, used_, key)) return false;
    ++count_;
    return true;
}

template <class K>
void VORNHashList<K>::grow()
{
    int const slots = 2 * used_.count();
    VORNDynamicArray<K>    keys(slots, K());
    VORNDynamicArray<bool> used(slots, false);
    for (int slot = 0; slot < used_.count(); ++slot)
        if (used_[slot]) Add(keys, used, keys_[slot]);
    keys_ = std::move(keys);
    used_ = std::move(used);
}

template <class K>
bool VORNHashList<K>::Add(VORNDynamicArray<K>& keys, VORNDynamicArray<bool>& used, K const& key) const
{
    auto const [slot, isTaken] = detail::vornSlotOf(keys, used, key, hash_, equal_);
    if (isTaken) return false;
    keys[slot] = key;
    return used[slot] = true;
}

template <class K>
bool VORNHashList<K>::Contains(K const& key) const { return detail::vornSlotOf(keys_, used_, key, hash_, equal_).isTaken; }

template <class K>
void VORNHashList<K>::Clear()
{
    detail::vornFreeSlots(keys_);
    detail::vornFreeSlots(used_);
    count_ = 0;
}

template <class K>
bool VORNHashList<K>::Next(K& key)
{
    int const slot = detail::vornNextUsed(used_, cursor_);
    if (slot >= 0) key = keys_[slot];
    return slot >= 0;
}
