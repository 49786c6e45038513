#pragma once

#include "platform/framework/base/parameters.h"
#include "platform/framework/base/points.h"
#include "platform/framework/base/reference.h"
#include "platform/framework/documents/identifier.h"
#include "platform/framework/geometry/handles.h"
#include "platform/kernel/geometry/interval.h"

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class Gk_ImportContext;
class Ko_CurveTag;
class Ko_PCurveTag;
class Ko_SurfaceTag;
class VORNBRepExporter;
class VORNGeometryExporter;
class curve;
class pcurve;
struct StretchEnds;

// What the contours and trims of one face have in common. Lives while the face is built.
struct Ko_TrimImportContext {
    bool                    _preferPCurves = false;            // of two curves that disagree, the parameter curve wins
    Gk_BiLinMap             _parameterMap;                     // from the source surface's parameters to the kernel's
    Gk_SurfApproxInfoHandle _approxInfo;
    Ko_SurfaceTag*          _surface       = nullptr;
    Gk_ImportContext*       _importContext = nullptr;
    bool                    _repairs       = true;             // false: trims stay whole, and bring no names along
};

class Ko_JordonCntl;
using Ko_JordonCntlHandle = VORNHandleOf<Ko_JordonCntl>;

// A trim: one piece of a face's boundary, as a 3-D curve, a parameter curve or both, over one domain.
//
// Both run along the source coedge, from its start to its end. They normally end up on an edge and its coedge, so the trim
// discards them only when it is made their owner; made so before `seed`, it and its pieces leave nothing behind whatever
// happens. Points come from the 3-D curve, or with `preferPCurve` from the parameter curve on the surface; where that one is
// missing, from the other.
class VORN_TOLM_EXPORT Ko_JordonCntl : public VORNReferenceCount {
public:
    explicit Ko_JordonCntl(Ko_TrimImportContext* context);     // which has a surface; not owned
    ~Ko_JordonCntl() override;

    bool seed(VORNIdentifier const& coedge, VORNBRepExporter* source);         // false: neither curve could be made
    bool doMatch() const;                                      // the two curves agree in place and direction
    VORNDynamicArray<Ko_JordonCntlHandle> repair();            // once: both steps below, for a trim without neighbours
    // Of two curves that disagree one goes: the one that alone misses the neighbours in the loop, else the less preferred.
    void keepBetter(Ko_JordonCntl const& before, Ko_JordonCntl const& behind);
    VORNDynamicArray<Ko_JordonCntlHandle> smoothPieces();      // in its place, itself the last; each has its curve in space

    VORNPoint3D eval(double t, bool preferPCurve) const;
    VORNPoint3D start(bool preferPCurve) const;
    VORNPoint3D mid(bool preferPCurve) const;
    VORNPoint3D end(bool preferPCurve) const;

    bool isUnbounded() const;                                  // a straight line, or its ends lie apart
    bool isDegenerate(bool byPCurve, double tolerance) const;  // the curve so chosen is missing, or smaller than that
    bool isPole() const;                                       // start, middle and end are one point
    // It may run along a pole, though few digits keep it off or make a tiny curve of it. How much that is, the loop's longest
    // side tells.
    void findPole(double longestSide);
    double size() const;                                       // roughly its length

    void reverse();
    void setOwner(bool owner) { _owner = owner; }              // the pieces of `repair` take it over
    bool isOwner() const { return _owner; }
    void cleanUp();                                            // discards an owner's curves
    void setAlone(bool alone) { _alone = alone; }              // false, before `repair`: the loop has other coedges, so
    bool isAlone() const { return _alone; }                    // a closed trim has to start where it does
    // In its loop, before `seed`.
    void setNeighbours(VORNIdentifier const& before, VORNIdentifier const& behind) { _before = before, _behind = behind; }

    Ko_CurveTag*          cur() const { return _cur; }         // null when there is none, and so is pcur
    Ko_PCurveTag*         pcur() const { return _pcur; }
    Gk_Domain const&      getDomain() const { return _domain; }
    VORNIdentifier const& startVertex() const { return _startVertex; }         // as the source names them
    VORNIdentifier const& endVertex() const { return _endVertex; }
    Ko_TrimImportContext* getContext() const { return _context; }
    void discardCur();                                         // whoever the owner is, and so does the next
    void discardPcur();
    void setCur(Ko_CurveTag* cur) { _cur = cur; }              // setting discards nothing
    void setPcur(Ko_PCurveTag* pcur) { _pcur = pcur; }
    void setDomain(Gk_Domain const& domain) { _domain = domain; }

private:
    // Steps of seeding. `told` is the coedge's domain; empty when the source tells none.
    StretchEnds readVertices(VORNIdentifier const& coedge, VORNBRepExporter& source, VORNGeometryExporter& geometry);
    pcurve      importPCurve(VORNIdentifier const& coedge, QEBinterval const& told, VORNBRepExporter& source,
                             VORNGeometryExporter& geometry);
    QEBinterval importCurve(VORNIdentifier const& coedge, QEBinterval const& told, StretchEnds ends, pcurve const& trace,
                            VORNBRepExporter& source, VORNGeometryExporter& geometry);       // the trim's range on it
    void nameCurve() const;                                    // so that its edge gets the source edge's attributes

    Ko_SurfaceTag*        _surface = nullptr;
    Ko_PCurveTag*         _pcur    = nullptr;
    Ko_CurveTag*          _cur     = nullptr;
    Gk_Domain             _domain;
    VORNIdentifier        _sourceEdge, _startVertex, _endVertex;
    VORNIdentifier        _before, _behind;                    // coedges; empty: it has no neighbours
    Ko_TrimImportContext* _context;
    bool                  _owner   = false;
    bool                  _alone   = true;
    bool                  _runsAlongPole = false;
};
