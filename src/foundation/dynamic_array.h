#pragma once

#include "platform/framework/base/arrays.h"

// The growable array in which the library keeps its lists and hands them out.
//
// Elements stay in the order of adding, a copy has elements of its own, and an array of pointers owns
// nothing behind them. No index is checked.
template <class T>
class VORNDynamicArray {
public:
    VORNDynamicArray();
    VORNDynamicArray(int count, T const& value);               // count below 1: empty
    VORNDynamicArray(VORNDynamicArray const& other);
    VORNDynamicArray(VORNDynamicArray&& other) noexcept;       // other is left empty
    VORNDynamicArray& operator=(VORNDynamicArray const& other);
    VORNDynamicArray& operator=(VORNDynamicArray&& other) noexcept;
    ~VORNDynamicArray();

    void add(T const& value);                                  // at the end; value may lie in this array
    void insertAt(int index, T const& value);                  // later elements move up
    void removeAt(int index);                                  // later elements close up
    void clear();

    int count() const { return vornArrayCount(block_); }
    T& operator[](int index) { return begin()[index]; }
    T const& operator[](int index) const { return begin()[index]; }
    T* begin() { return block_ ? static_cast<T*>(block_->data) : nullptr; }
    T* end() { return begin() + count(); }
    T const* begin() const { return block_ ? static_cast<T const*>(block_->data) : nullptr; }
    T const* end() const { return begin() + count(); }

private:
    VORNArrayHeader* block_;
};
