#pragma once

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class LOOP;
class Ko_CoedgeTag;
class Ko_FaceTag;
class Ko_VertexTag;

// One closed boundary of a face: a ring of coedges. A Ko_LoopTag* is the LOOP* itself (see Ko_EntityTag).
class VORN_TOLM_EXPORT Ko_LoopTag {
public:
    Ko_LoopTag(Ko_LoopTag const&) = delete;
    static Ko_LoopTag* of(LOOP* loop) { return reinterpret_cast<Ko_LoopTag*>(loop); }
    LOOP* getDef() const { return reinterpret_cast<LOOP*>(const_cast<Ko_LoopTag*>(this)); }

    Ko_FaceTag* getFace() const;
    int getNumberOfCoedges() const;
    Ko_CoedgeTag* getCoedgeAt(int i) const;                    // null outside the count
    VORNDynamicArray<Ko_CoedgeTag*> getCoedges() const;
    bool isOuterLoop() const;                                  // the only loop of a face always is
    bool isDegenerate() const;                                 // one coedge without a curve, or at a cone's apex
    Ko_VertexTag* getVertex() const;                           // that point; null for any other loop
    void reverse();                                            // runs the other way round, in place; edges stay as they are
};
