#pragma once

#include <algorithm>
#include <cstring>
#include <type_traits>
#include <utility>
#include <vector>

#include "foundation/dynamic_array.h"

// Elements are compared with their own ==. Whoever asks the same array again and again keeps a
// VORNHashList beside it: every search here walks the array.

template <class T> int  vornArrayFind(VORNDynamicArray<T> const& array, T const& value);     // first index, or -1
template <class T> bool vornArrayAddUnique(VORNDynamicArray<T>& array, T const& value);      // false: it was there
template <class T> int  vornArrayRemove(VORNDynamicArray<T>& array, T const& value);         // the index it had, or -1
template <class T> T*   elementAt(VORNDynamicArray<T*> const& array, int i);                 // null outside the count

template <class T> void Swap(T& a, T& b) { std::swap(a, b); }
template <class T> void vornArraySort(VORNDynamicArray<T>& array, int lo, int hi);           // ascending, stable; lo <= hi
template <class T> void qsort(VORNDynamicArray<T>& array, int lo = 0, int hi = -1);          // ascending; hi -1: the last one

// Arrays kept ascending and free of repeats; `char*` elements are compared as texts, byte by byte.
// `position`, when given, receives the index found, or the one at which the value belongs.
template <class T> bool bsearch(VORNDynamicArray<T> const& array, T const& value, int* position);
template <class T> bool insertOrdered(VORNDynamicArray<T>& array, T const& value);           // false: it was there

template <class T>
int vornArrayFind(VORNDynamicArray<T> const& array, T const& value)
{
    auto const found = std::find(array.begin(), array.end(), value);
    return found == array.end() ? -1 : static_cast<int>(found - array.begin());
}

template <class T>
bool vornArrayAddUnique(VORNDynamicArray<T>& array, T const& value)
{
    if (vornArrayFind(array, value) >= 0) return false;
    array.add(value);
    return true;
}

template <class T>
int vornArrayRemove(VORNDynamicArray<T>& array, T const& value)
{
    int const index = vornArrayFind(array, value);
    if (index >= 0) array.removeAt(index);
    return index;
}

template <class T>
T* elementAt(VORNDynamicArray<T*> const& array, int i) { return i >= 0 && i < array.count() ? array[i] : nullptr; }

// A merge sort. It stays within its range whatever the elements answer; an element that compares with nothing
// (not a number) keeps its place before those to its right.
template <class T>
void vornArraySort(VORNDynamicArray<T>& array, int lo, int hi)
{
    if (lo >= hi) return;
    int const mid = (lo + hi) / 2;
    vornArraySort(array, lo, mid);
    vornArraySort(array, mid + 1, hi);
    std::vector<T> const runs(array.begin() + lo, array.begin() + hi + 1);
    auto const right = runs.begin() + (mid + 1 - lo);
    std::merge(runs.begin(), right, right, runs.end(), array.begin() + lo);
}

template <class T>
void qsort(VORNDynamicArray<T>& array, int lo, int hi) { vornArraySort(array, lo, hi == -1 ? array.count() - 1 : hi); }

template <class T>
bool bsearch(VORNDynamicArray<T> const& array, T const& value, int* position)
{
    auto const before = [](T const& a, T const& b) {
        if constexpr (std::is_same_v<T, char*>) return std::strcmp(a, b) < 0;
        else return a < b;
    };
    T const* const place = std::lower_bound(array.begin(), array.end(), value, before);
    if (position) *position = static_cast<int>(place - array.begin());
    return place != array.end() && !before(value, *place);
}

template <class T>
bool insertOrdered(VORNDynamicArray<T>& array, T const& value)
{
    int position = -1;
    if (bsearch(array, value, &position)) return false;
    array.insertAt(position, value);
    return true;
}
