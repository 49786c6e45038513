#pragma once

#pragma GCC visibility push(default)

struct VORNElementOps {
    void (*copy)(void* to, void const* from);                 // copy-constructs into raw memory
    void (*move)(void* to, void* from);                       // move-constructs, then destroys the source
    void (*destroy)(void* element);
};
template <class T> VORNElementOps const* vornElementOps();    // null when T is trivially copyable

struct VORNArrayHeader {
    int count;
    int capacity;
    int elementSize;
    int borrowed;                  // fourth field: non-zero = the template releases the block with vornArrayFree alone
    void* data;                    // fifth field: element i lies i * elementSize bytes after it
    VORNElementOps const* ops;
};

VORNArrayHeader* vornArrayAllocate(int capacity, int elementSize, VORNElementOps const* ops = nullptr);
void vornArrayAdd(VORNArrayHeader*& block, void const* value);
int  vornArrayCount(VORNArrayHeader const* block);            // 0 for null
void vornArrayClear(VORNArrayHeader*& block);                 // count 0, memory kept; the template destroyed the elements
void vornArrayFree(VORNArrayHeader*& block);                  // releases memory only and nulls the pointer; null is fine
VORNArrayHeader* vornArrayCopy(VORNArrayHeader const* block);
void vornArrayInsertAt(VORNArrayHeader*& block, int index, void const* value);
void vornArrayRemoveAt(VORNArrayHeader*& block, int index);   // the template destroyed that element; the later ones close up

#pragma GCC visibility pop
