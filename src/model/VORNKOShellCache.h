#pragma once

#include "foundation/dynamic_array.h"

class Ko_FaceTag;
class Ko_ShellTag;

// The faces of one shell in the shell's own order; a snapshot like VORNKOBodyCache, for Ko_ShellTag.
class VORNKOShellCache {
public:
    void Fill(Ko_ShellTag* shell);                             // anew each time; null: nothing

    int         getNumberOfFaces() const;
    Ko_FaceTag* getFaceAt(int i) const;                        // null outside the count

private:
    VORNDynamicArray<Ko_FaceTag*> faces_;
};
