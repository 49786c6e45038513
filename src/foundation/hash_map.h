#pragma once

#include "foundation/hash_list.h"

// A map from keys to values, built, probed and walked like VORNHashList.
//
//     VORNHashMap<VORNIdentifier, CURVE*> curves;
//     curves.Add(id, curve);
//     if (CURVE** known = curves.Find(id)) return *known;
template <class K, class V>
class VORNHashMap {
public:
    using HashFunction  = typename VORNHashList<K>::HashFunction;
    using EqualFunction = typename VORNHashList<K>::EqualFunction;

    explicit VORNHashMap(int slots = 17, float loadFactor = 0.75f, HashFunction hash = nullptr, EqualFunction equal = nullptr);
    VORNHashMap(VORNHashMap const&) = default;                 // moving copies: a map is never without slots
    VORNHashMap& operator=(VORNHashMap const&) = default;

    bool Add(K const& key, V const& value);                    // false: the key is there and keeps its value
    bool Get(K const& key, V& value) const;                    // false: absent, value untouched
    V*       Find(K const& key);                               // null: absent; good until the next Add, Remove or Clear
    V const* Find(K const& key) const;
    void Remove(K const& key);
    void Clear();                                              // back to 17 free slots
    int  GetCount() const { return static_cast<int>(count_); }

    void ResetIterator() { cursor_ = 0; }                      // while (map.Next(key, value)) ...
    bool Next(K& key, V& value);

private:
    bool Add(VORNDynamicArray<K>& keys, VORNDynamicArray<V>& values, VORNDynamicArray<bool>& used,
             K const& key, V const& value) const;              // no growth, no count

    VORNDynamicArray<K>    keys_;
    VORNDynamicArray<V>    values_;                            // a free slot holds the default value
    VORNDynamicArray<bool> used_;
    HashFunction           hash_;
    EqualFunction          equal_;
    float                  loadFactor_;
    unsigned               count_  = 0;
    int                    cursor_ = 0;
};

template <class K, class V>
VORNHashMap<K, V>::VORNHashMap(int slots, float loadFactor, HashFunction hash, EqualFunction equal)
    : keys_(std::max(slots, 1), K()), values_(std::max(slots, 1), V()), used_(std::max(slots, 1), false), hash_(hash),
      equal_(equal), loadFactor_(std::clamp(loadFactor, 0.05f, 0.95f)) {}

template <class K, class V>
bool VORNHashMap<K, V>::Add(K const& key, V const& value)
{
    bool added = false;
    if (!detail::vornIsFull(count_, used_.count(), loadFactor_)) {
        added = Add(keys_, values_, used_, key, value);
    } else {
        int const slots = 2 * used_.count();
        VORNDynamicArray<K>    keys(slots, K());
        VORNDynamicArray<V>    values(slots, V());
        VORNDynamicArray<bool> used(slots, false);
        for (int slot = 0; slot < used_.count(); ++slot)
            if (used_[slot]) Add(keys, values, used, keys_[slot], values_[slot]);
        added   = Add(keys, values, used, key, value);         // while the old slots stand: the value may lie in them
        keys_   = std::move(keys);
        values_ = std::move(values);
        used_   = std::move(used);
    }
    count_ += added;
    return added;
}

template <class K, class V>
bool VORNHashMap<K, V>::Add(VORNDynamicArray<K>& keys, VORNDynamicArray<V>& values, VORNDynamicArray<bool>& used,
                            K const& key, V const& value) const
{
    auto const [slot, isTaken] = detail::vornSlotOf(keys, used, key, hash_, equal_);
    if (isTaken) return false;
    values[slot] = value;
    keys[slot]   = key;
    return used[slot] = true;
}

template <class K, class V>
V* VORNHashMap<K, V>::Find(K const& key)
{
    auto const [slot, isTaken] = detail::vornSlotOf(keys_, used_, key, hash_, equal_);
    return isTaken ? &values_[slot] : nullptr;
}

template <class K, class V>
V const* VORNHashMap<K, V>::Find(K const& key) const { return const_cast<VORNHashMap*>(this)->Find(key); }

template <class K, class V>
bool VORNHashMap<K, V>::Get(K const& key, V& value) const
{
    V const* const found = Find(key);
    if (found) value = *found;
    return found != nullptr;
}

// Leaves no marker behind. What comes later in the run of used slots moves up to the free one, unless its own start slot
// lies behind that, so that each is still reached from there.
template <class K, class V>
void VORNHashMap<K, V>::Remove(K const& key)
{
    auto const [removed, isTaken] = detail::vornSlotOf(keys_, used_, key, hash_, equal_);
    if (!isTaken) return;
    int const slots = used_.count();
    auto const after = [&](int slot) { return slot == slots - 1 ? 0 : slot + 1; };
    auto const steps = [&](int from, int to) { return to < from ? to - from + slots : to - from; };
    int free = removed;
    for (int slot = after(free); used_[slot]; slot = after(slot)) {
        if (steps(detail::vornStartSlot(keys_[slot], hash_, slots), slot) < steps(free, slot)) continue;
        keys_[free]   = std::move(keys_[slot]);
        values_[free] = std::move(values_[slot]);
        free          = slot;
    }
    keys_[free]   = K();
    values_[free] = V();
    used_[free]   = false;
    --count_;
}

template <class K, class V>
void VORNHashMap<K, V>::Clear()
{
    detail::vornFreeSlots(keys_);
    detail::vornFreeSlots(values_);
    detail::vornFreeSlots(used_);
    count_ = 0;
}

template <class K, class V>
bool VORNHashMap<K, V>::Next(K& key, V& value)
{
    int const slot = detail::vornNextUsed(used_, cursor_);
    if (slot < 0) return false;
    key   = keys_[slot];
    value = values_[slot];
    return true;
}
