#pragma once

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

    bool Add(K const& key);                                    // false: an equal key is there
    bool Contains(K const& key) const;
    void Clear();                                              // back to 17 free slots
    int  GetCount() const { return static_cast<int>(count_); }

    void ResetIterator() { cursor_ = 0; }                      // while (set.Next(key)) ...
    bool Next(K& key);

    static int  GetHashValue(K const& key) { return vornHashValue(key); }
    static bool HashEqualFunction(K const& a, K const& b) { return a == b; }

private:
    bool Add(VORNDynamicArray<K>& keys, VORNDynamicArray<bool>& used, K const& key) const;   // no growth, no count

    VORNDynamicArray<K>    keys_;                              // a free slot holds the default key
    VORNDynamicArray<bool> used_;
    HashFunction           hash_;                              // null: GetHashValue
    EqualFunction          equal_;                             // null: HashEqualFunction
    float                  loadFactor_;                        // 0.05 to 0.95
    unsigned               count_  = 0;
    int                    cursor_ = 0;
};
