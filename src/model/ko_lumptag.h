#pragma once

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class LUMP;
class Ko_ShellTag;

// One connected piece of a body, made of shells. A Ko_LumpTag* is the LUMP* itself (see Ko_EntityTag).
class VORN_TOLM_EXPORT Ko_LumpTag {
public:
    Ko_LumpTag(Ko_LumpTag const&) = delete;
    static Ko_LumpTag* of(LUMP* lump) { return reinterpret_cast<Ko_LumpTag*>(lump); }
    LUMP* getDef() const { return reinterpret_cast<LUMP*>(const_cast<Ko_LumpTag*>(this)); }

    bool isSolid() const;                                      // whether the body that owns it is a closed solid
    int getNumberOfShells() const;
    Ko_ShellTag* getShellAt(int i) const;                      // null outside the count
    VORNDynamicArray<Ko_ShellTag*> getShells() const;
};

// What makes a lump a solid: no edge lies open, and no face has free space on both sides.
bool is_closed_lump(LUMP const* lump);
bool is_3d_lump(LUMP const* lump);
