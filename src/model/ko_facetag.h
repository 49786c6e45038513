#pragma once

#include "platform/framework/base/parameters.h"
#include "platform/framework/base/result.h"
#include "platform/framework/geometry/handles.h"

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class FACE;
class QEBpar_box;
class surface;
class VORNBox3D;
class VORNBRepExporter;
class VORNIdentifier;
class VORNMorph3D;
class Ko_CoedgeTag;
class Ko_EdgeTag;
class Ko_LoopTag;
class Ko_ShellTag;
class Ko_SurfaceTag;

// A region of a surface, bounded by loops. A Ko_FaceTag* is the FACE* itself (see Ko_EntityTag).
class VORN_TOLM_EXPORT Ko_FaceTag {
public:
    Ko_FaceTag(Ko_FaceTag const&) = delete;
    static Ko_FaceTag* of(FACE* face) { return reinterpret_cast<Ko_FaceTag*>(face); }
    FACE* getDef() const { return reinterpret_cast<FACE*>(const_cast<Ko_FaceTag*>(this)); }

    // Topology. An index outside the count gives null.
    Ko_ShellTag* getShell() const;
    int getNumberOfLoops() const;
    Ko_LoopTag* getLoopAt(int i) const;
    VORNDynamicArray<Ko_LoopTag*> getLoops() const;
    VORNDynamicArray<Ko_CoedgeTag*> getCoedges() const;        // loop by loop
    int getNumberOfEdges() const;
    Ko_EdgeTag* getEdgeAt(int i) const;
    VORNDynamicArray<Ko_EdgeTag*> getEdges() const;
    bool isTrimFace() const;                                   // always false
    bool addLoop(Ko_LoopTag* loop);                            // in front; its own link to the face is yours; always true
    bool makeSingleSided();                                    // material on one side only; always true

    // Geometry
    Ko_SurfaceTag* getSurface() const;                         // null: none
    bool isForward() const;                                    // its normal is the surface's
    Gk_Span getSpan() const;                                   // its box in the surface's parameters
    QEBIResult GetBoundingBox(VORNBox3D& box) const;

    // From a point to the surface, also beyond the face's boundary. `guess` starts the search, `foot` receives the
    // parameters of the nearest point. 0.0 without a surface, and when the kernel finds no such point.
    double getDistance(VORNPoint3D const& point, VORNPoint2D* guess = nullptr, VORNPoint2D* foot = nullptr) const;

    // The surface for the framework, made anew at every call; empty for a face without one. The wrapped forms turn it the
    // way of the face; the others leave the sense to the caller.
    Gk_Surface3Handle GetSurface() const;
    Gk_Surface3Handle wrappedSurface() const;
    Gk_Surface3Handle GetSurfaceAnalytic() const;              // the one kept from before a spline conversion; empty: none
    Gk_Surface3Handle wrappedSurface2() const;                 // likewise

    // Import: the surface and the sense of another format's face. False: the face got no surface. `attachSurface` also
    // gives the coedges their pcurves, the k-th one that of the source's k-th: build the loops in the source's order first.
    bool attachSurface(VORNIdentifier const& source, VORNBRepExporter* exporter, VORNMorph3D const& morph);

    // `map` receives the way from the source surface's parameters to the kernel's, which pcurves need. The approximation
    // record is neither read nor filled. True without a surface when bad data are to be accepted.
    bool addSurface(VORNIdentifier const& source, VORNBRepExporter* exporter, VORNMorph3D const& morph,
                    Gk_SurfApproxInfoHandle* approximation, Gk_BiLinMap* map);

    // Enlarges a spline surface that does not cover the face's span. True: `spline` is now an enlarged copy, and both it and
    // the former one are the caller's. The span grows by the surface's own range when that was tried.
    static bool ExtendSurface(surface*& spline, QEBpar_box& span);

    // Repair
    void processForPeriodicity(bool splitAnalytic);            // where its surface is: cuts it in mid u and at the end of v
    bool NeedsLoopAtConicalFaceApex() const;                   // it covers its cone's apex, and no boundary tells so
    void AddLoopAtConicalFaceApex();                           // then adds one
    bool trim();                                               // the surface, down to the face; false: failed or option off
};
