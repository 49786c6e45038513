#pragma once

#include "foundation/dynamic_array.h"

class EDGE;
class ENTITY;
class LUMP;
class WIRE;
class Ko_BodyTag;
class Ko_EdgeTag;
class Ko_FaceTag;
class Ko_LumpTag;
class Ko_ShellTag;
class Ko_VertexTag;

// A body's edges, told apart. An edge that stands for a point is listed as its vertex alone.
struct VORNKOBodyEdges {
    VORNKOBodyEdges() = default;
    explicit VORNKOBodyEdges(Ko_BodyTag const* body);

    VORNDynamicArray<Ko_EdgeTag*>   ofFaces;
    VORNDynamicArray<Ko_EdgeTag*>   ofWires;
    VORNDynamicArray<Ko_VertexTag*> dotVertices;               // one for each edge that is a point
};

// A body's lumps and wires, sorted as an export tells them apart. To sort them, all their edges and faces are looked at:
// read the record's own while the body has one.
struct VORNKOBodyContents {
    VORNKOBodyContents() = default;
    explicit VORNKOBodyContents(Ko_BodyTag const* body);

    VORNDynamicArray<LUMP*> solids;                            // closed and three-dimensional
    VORNDynamicArray<Ko_ShellTag*> sheets;                     // all shells with faces of the other lumps
    VORNDynamicArray<WIRE*> wires;
    VORNDynamicArray<WIRE*> points;                            // wires that are point bodies
};

// The topology of one body, gathered once, so that counting and indexing it are plain array reads.
//
// It is a snapshot: it owns no entity and does not follow later changes of the body. While
// Ko_DocumentTag::bodyCacheMap holds a body's record, Ko_BodyTag answers from it.
class VORNKOBodyCache {
public:
    void Fill(Ko_BodyTag* body);                               // anew each time; null: nothing

    // An index outside the count gives null. All but the vertices stand in the kernel's order.
    int getNumberOfFaces() const;
    int getNumberOfTrimFaces() const;                          // always 0
    int getNumberOfEdges() const;                              // of faces
    int getNumberOfWireEdges() const;                          // of wires, without those that are points
    int getNumberOfVertices() const;                           // of the faces' edges, each once
    int getNumberOfDotVertices() const;                        // one for each edge that is a point
    int getNumberOfWireVertices() const;                       // of the wire edges, each once
    int getNumberOfLumps() const;                              // those whose first shell has a face

    Ko_FaceTag*   getFaceAt(int i) const;
    Ko_FaceTag*   getTrimFaceAt(int i) const;
    Ko_EdgeTag*   getEdgeAt(int i) const;
    Ko_EdgeTag*   getWireEdgeAt(int i) const;
    Ko_VertexTag* getVertexAt(int i) const;
    Ko_VertexTag* getDotVertexAt(int i) const;
    Ko_VertexTag* getWireVertexAt(int i) const;
    Ko_LumpTag*   getLumpAt(int i) const;

    VORNKOBodyContents const& getContents() const { return contents_; }
    bool isClosedSolid() const { return isClosedSolid_; }

    // Those of the lumps, which have records of their own. Only good as keys: the body may have lost them since.
    VORNDynamicArray<Ko_ShellTag*> const& getShells() const { return shells_; }

private:
    VORNDynamicArray<Ko_FaceTag*>   faces_;
    VORNKOBodyEdges                 edges_;
    VORNDynamicArray<Ko_VertexTag*> vertices_;
    VORNDynamicArray<Ko_VertexTag*> wireVertices_;
    VORNDynamicArray<Ko_LumpTag*>   lumps_;
    VORNDynamicArray<Ko_ShellTag*>  shells_;
    VORNKOBodyContents              contents_;
    bool                            isClosedSolid_ = false;
};

// Whether there is a point below the entity: a coedge linked to nothing but itself, on an edge that is one and has no curve.
// A wire that shrank to a point is a wire without length.
bool hasPoint(ENTITY* entity);
bool isAcornBodyEdge(EDGE* edge);                              // the edge is such a point

// The vertices at which edges start and end, each once.
VORNDynamicArray<Ko_VertexTag*> endsOf(VORNDynamicArray<Ko_EdgeTag*> const& edges);
