#pragma once

#include "platform/framework/base/parameters.h"
#include "platform/framework/geometry/handles.h"

#include "foundation/export.h"

class COEDGE;
class VORNBRepExporter;
class VORNIdentifier;
class VORNStreamFormatter;
class Ko_EdgeTag;
class Ko_FaceTag;
class Ko_LoopTag;
class Ko_PCurveTag;
class Ko_VertexTag;

// The use that one loop or wire makes of an edge. A Ko_CoedgeTag* is the COEDGE* itself (see Ko_EntityTag).
class VORN_TOLM_EXPORT Ko_CoedgeTag {
public:
    Ko_CoedgeTag(Ko_CoedgeTag const&) = delete;
    static Ko_CoedgeTag* of(COEDGE* coedge) { return reinterpret_cast<Ko_CoedgeTag*>(coedge); }
    COEDGE* getDef() const { return reinterpret_cast<COEDGE*>(const_cast<Ko_CoedgeTag*>(this)); }

    // Neighbours; null where there is none
    Ko_LoopTag* getLoop() const;                               // none in a wire
    Ko_FaceTag* getFace() const;                               // likewise
    Ko_EdgeTag* getEdge() const;
    Ko_CoedgeTag* getNext() const;
    Ko_CoedgeTag* getPrevious() const;
    Ko_CoedgeTag* getPartner() const;                          // the next use of the same edge

    // In the coedge's own direction
    bool isForward() const;                                    // runs with its edge
    Ko_VertexTag* startVertex() const;
    Ko_VertexTag* endVertex() const;
    Gk_Domain getDomain() const;                               // the edge's, negated when the coedge is reversed

    // The pcurve that the framework may see. None when the face's surface goes out as an approximation: the curve would not
    // fit that one's parameters.
    Ko_PCurveTag* getPCurve() const;
    VORNCurve2DHandle GetPCurve() const;                       // for the framework, made anew at every call; empty: none
    VORNCurve2DHandle wrappedPCurve() const;                   // the same

    // Import: takes the pcurve of another format's coedge, if that has one. The face has its surface, and `map` leads to its
    // parameters (see Ko_FaceTag::addSurface).
    void attachPCurve(VORNIdentifier const& source, VORNBRepExporter* exporter, Gk_BiLinMap const& map);

    bool simplifyPCurve(double tolerance);                     // true: the kernel put a simpler one in its place
    void fixHullDistance();                                    // has the kernel hold the pcurve against the curve in space
    void dump(VORNStreamFormatter& out);                       // not supported: reports an assertion
};
