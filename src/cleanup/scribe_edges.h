#pragma once

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class Ko_BodyTag;
class Ko_VertexTag;

// Removes scribe edges from one body: edges that end inside a face, at a vertex that no other edge reaches.
//
// The kernel's entity clean-up does the work. It spares edges that are marked against merging, so the marks go first.
class VORN_TOLM_EXPORT Ko_ScribeRem {
public:
    explicit Ko_ScribeRem(Ko_BodyTag* body) : body_(body) {}   // null: nothing to do

    void removeScribes(bool wholeBody);                        // false: only the faces around such vertices

    void cleanBody();
    void cleanFaces(VORNDynamicArray<Ko_VertexTag*> vertices);     // those around the vertices
    int  countEdges(Ko_VertexTag* vertex) const;

private:
    Ko_BodyTag* body_;
};
