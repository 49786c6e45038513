#pragma once

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class SHELL;
class Ko_EdgeTag;
class Ko_FaceTag;
class Ko_LumpTag;

// A connected set of faces. A Ko_ShellTag* is the SHELL* itself (see Ko_EntityTag). During an export, counting and
// indexing its faces reads the shell's record in the topology caches.
class VORN_TOLM_EXPORT Ko_ShellTag {
public:
    Ko_ShellTag(Ko_ShellTag const&) = delete;
    static Ko_ShellTag* of(SHELL* shell) { return reinterpret_cast<Ko_ShellTag*>(shell); }
    SHELL* getDef() const { return reinterpret_cast<SHELL*>(const_cast<Ko_ShellTag*>(this)); }

    Ko_LumpTag* getLump() const;
    Ko_ShellTag* getNext() const;                              // in the same lump
    Ko_FaceTag* getFace() const;                               // the first one
    int getNumberOfFaces() const;
    Ko_FaceTag* getFaceAt(int i) const;                        // null outside the count
    VORNDynamicArray<Ko_EdgeTag*> getEdges() const;            // without wire edges
};
