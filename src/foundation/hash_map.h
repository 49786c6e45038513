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
