#pragma once

#include <utility>

#include "foundation/dynamic_array.h"

// Elements are compared with their own ==. Whoever asks the same array again and again keeps a
// VORNHashList beside it: every search here walks the array.

template <class T> int  vornArrayFind(VORNDynamicArray<T> const& array, T const& value);     // first index, or -1
template <class T> bool vornArrayAddUnique(VORNDynamicArray<T>& array, T const& value);      // false: it was there
template <class T> int  vornArrayRemove(VORNDynamicArray<T>& array, T const& value);         // the index it had, or -1

template <class T> void Swap(T& a, T& b) { std::swap(a, b); }
template <class T> void vornArraySort(VORNDynamicArray<T>& array, int lo, int hi);           // ascending, stable; lo <= hi
template <class T> void qsort(VORNDynamicArray<T>& array, int lo = 0, int hi = -1);          // ascending; hi -1: the last one

// Arrays kept ascending and free of repeats; `char*` elements are compared as texts, byte by byte.
// `position`, when given, receives the index found, or the one at which the value belongs.
template <class T> bool bsearch(VORNDynamicArray<T> const& array, T const& value, int* position);
template <class T> bool insertOrdered(VORNDynamicArray<T>& array, T const& value);           // false: it was there
