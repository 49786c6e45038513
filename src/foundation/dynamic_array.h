#pragma once

#include <memory>
#include <new>
#include <type_traits>
#include <utility>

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
    void release();

    VORNArrayHeader* block_;                                   // null: empty
};

template <class T>
VORNDynamicArray<T>::VORNDynamicArray() : block_(nullptr) {}       // the first element brings the block

template <class T>
VORNDynamicArray<T>::VORNDynamicArray(int count, T const& value) : VORNDynamicArray()
{
    if (count < 1) return;
    block_ = vornArrayAllocate(count, sizeof(T), vornElementOps<T>());
    std::uninitialized_fill_n(begin(), count, value);
    block_->count = count;
}

template <class T>
VORNDynamicArray<T>::VORNDynamicArray(VORNDynamicArray const& other) : block_(vornArrayCopy(other.block_)) {}

template <class T>
VORNDynamicArray<T>::VORNDynamicArray(VORNDynamicArray&& other) noexcept : block_(std::exchange(other.block_, nullptr)) {}

template <class T>
VORNDynamicArray<T>& VORNDynamicArray<T>::operator=(VORNDynamicArray const& other)
{
    if (this != &other) *this = VORNDynamicArray(other);
    return *this;
}

template <class T>
VORNDynamicArray<T>& VORNDynamicArray<T>::operator=(VORNDynamicArray&& other) noexcept
{
    std::swap(block_, other.block_);
    other.release();
    return *this;
}

template <class T>
VORNDynamicArray<T>::~VORNDynamicArray() { release(); }

template <class T>
void VORNDynamicArray<T>::release()
{
    if (block_ && !block_->borrowed) clear();
    vornArrayFree(block_);
}

template <class T>
void VORNDynamicArray<T>::add(T const& value) { insertAt(count(), value); }

template <class T>
void VORNDynamicArray<T>::insertAt(int index, T const& value)
{
    T copy(value);                                             // making room may free the memory in which value lies
    if (!block_) block_ = vornArrayAllocate(1, sizeof(T), vornElementOps<T>());
    vornArrayInsertAt(block_, index, &copy);
    if constexpr (!std::is_trivially_copyable_v<T>) new (begin() + index) T(std::move(copy));
}

template <class T>
void VORNDynamicArray<T>::removeAt(int index)
{
    std::destroy_at(begin() + index);
    vornArrayRemoveAt(block_, index);
}

template <class T>
void VORNDynamicArray<T>::clear()
{
    if (!block_) return;
    std::destroy(begin(), end());
    vornArrayClear(block_);
}
