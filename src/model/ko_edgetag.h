#pragma once

#include "platform/framework/base/parameters.h"
#include "platform/framework/geometry/handles.h"

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class EDGE;
class VORNStreamFormatter;
class Ko_CoedgeTag;
class Ko_CurveTag;
class Ko_VertexTag;

// A piece of a curve between two vertices. A Ko_EdgeTag* is the EDGE* itself (see Ko_EntityTag).
class VORN_TOLM_EXPORT Ko_EdgeTag {
public:
    Ko_EdgeTag(Ko_EdgeTag const&) = delete;
    static Ko_EdgeTag* of(EDGE* edge) { return reinterpret_cast<Ko_EdgeTag*>(edge); }
    EDGE* getDef() const { return reinterpret_cast<EDGE*>(const_cast<Ko_EdgeTag*>(this)); }

    // Topology
    Ko_VertexTag* getStartVertex() const;
    Ko_VertexTag* getEndVertex() const;
    Ko_CoedgeTag* getCoedge() const;                           // the first one; null: none
    int getNumberOfCoedges() const;
    Ko_CoedgeTag* getCoedgeAt(int i) const;                    // null outside the count
    VORNDynamicArray<Ko_CoedgeTag*> getCoedges() const;
    bool isWire() const;                                       // it has no coedge, or its first one belongs to a wire

    // Geometry
    Ko_CurveTag* getCurve() const;                             // null: none
    bool isForward() const;                                    // runs with its curve
    Gk_Domain getDomain() const;                               // the edge's; negate it for the curve of a reversed edge
    double getDistance(VORNPoint3D const& point) const;        // to its unbounded curve; 0.0 without one

    // The curve for the framework, made anew at every call. Empty: the edge has none, or a degenerate one.
    VORNCurve3DHandle GetCurve() const;                        // runs as the kernel's curve does
    VORNCurve3DHandle wrappedCurve() const;                    // runs as the edge does

    // Puts a tolerant edge in this one's place when its curve leaves its faces; defined in cleanup/tolerances/. `made`
    // receives the new edge, and may be null. Go on with the new edge: this one has left the model then.
    // True from the newer method: nothing failed, and it is no wire edge. From the older one: there is a new edge.
    bool setTolerance(EDGE** made, bool newer);
    bool setTolerance_New(EDGE** made);
    bool setTolerance_Old(EDGE** made);

    void dump(VORNStreamFormatter& out);                       // not supported: reports an assertion
};
