#pragma once

#include "platform/framework/base/result.h"
#include "platform/kernel/modelling/loops.h"

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class BODY;
class EDGE;
class ENTITY;
class FACE;
class VORNBox3D;
class VORNMorph3D;
class Ko_EdgeTag;
class Ko_FaceTag;
class Ko_LumpTag;
class Ko_VertexTag;

// A kernel body: what it is made of, what kind of body it is, and the work that changes it as a whole.
//
// A Ko_BodyTag* is the BODY* itself (see Ko_EntityTag). During an export, counts and indexed access read the body's
// record in the topology caches. Without a record each such call lists the whole body: take a list for a loop.
class VORN_TOLM_EXPORT Ko_BodyTag {
public:
    Ko_BodyTag(Ko_BodyTag const&) = delete;
    static Ko_BodyTag* of(BODY* body) { return reinterpret_cast<Ko_BodyTag*>(body); }
    BODY* getDef() const { return reinterpret_cast<BODY*>(const_cast<Ko_BodyTag*>(this)); }

    // A document lists loose entities as bodies too, above all free vertices. Ask such an entry for its kind first.
    static Ko_BodyTag* ofEntity(ENTITY* entity) { return reinterpret_cast<Ko_BodyTag*>(entity); }
    ENTITY* getEntity() const { return reinterpret_cast<ENTITY*>(const_cast<Ko_BodyTag*>(this)); }

    // Topology. An index outside the count gives null.
    int getNumberOfLumps() const;                              // those whose first shell has a face
    Ko_LumpTag* getLumpAt(int i) const;
    VORNDynamicArray<Ko_LumpTag*> getLumps() const;
    int getNumberOfFaces() const;
    Ko_FaceTag* getFaceAt(int i) const;
    VORNDynamicArray<Ko_FaceTag*> getFaces() const;
    int getNumberOfTrimFaces() const;                          // always 0
    Ko_FaceTag* getTrimFaceAt(int i) const;                    // always null
    int getNumberOfEdges() const;                              // of faces; wire edges are counted apart
    Ko_EdgeTag* getEdgeAt(int i) const;
    VORNDynamicArray<Ko_EdgeTag*> getEdges() const;
    VORNDynamicArray<Ko_VertexTag*> getVertices() const;       // the ends of getEdges(), each once
    int getNumberOfWireEdges() const;                          // without those that are points
    Ko_EdgeTag* getWireEdgeAt(int i) const;
    VORNDynamicArray<Ko_EdgeTag*> getWireEdges() const;
    VORNDynamicArray<Ko_VertexTag*> getWireVertices() const;   // the ends of getWireEdges(), each once
    int getNumberOfDotVertices() const;                        // of edges that are points
    Ko_VertexTag* getDotVertexAt(int i) const;
    VORNDynamicArray<Ko_VertexTag*> getDotVertices() const;

    // Kind
    bool isSolidBody() const;                                  // the first shell of the first lump has a face
    bool isTrimBody() const;                                   // that shell has exactly one face
    bool isClosedSolid() const;                                // all its shells are closed, and no face is double-sided
    bool isWireBody() const;                                   // there is a wire, in the body or in any shell
    bool isVertexBody() const;                                 // point body: there is a dot vertex

    // The body as a whole
    QEBIResult GetBoundingBox(VORNBox3D& box) const;           // on failure a box of no size at the origin
    Ko_BodyTag* Copy() const;                                  // null: the kernel made none
    void apply(VORNMorph3D const& morph);                      // moves the geometry itself
    void applyTrans();                                         // carries the body's own transform into its geometry
    void release();                                            // deletes the body

    // Preparation for export, defined in body_export/preparation/
    enum ManifoldClass { NonManifoldEdges, NonManifoldVertices, NonManifoldBoth, Manifold };
    int isNonManifold() const;                                 // where it is not manifold: a ManifoldClass
    VORNDynamicArray<Ko_BodyTag*> unstitchNonManifold();       // pieces of a copy; this body when it can't be cut apart
    void makeSingleSided();                                    // faces of closed shells; not the walls between two cells
    void removeScribes(bool wholeBody);                        // edges that end inside a face; false: cleans only such faces
    void splitPeriodics();                                     // closed edges too; only with the option SplitPeriodicPreProcess
    void replaceInexactSurf();                                 // approximated spline surfaces become exact ones
    void replaceRationalSurf();                                // rational spline surfaces lose their weights
    void attachAnalyticSurfaceAsAttribOnFaces();               // keeps a copy of each, for the time after `bspline`

    // Converts all surfaces, and where the options say so the curves, to B-splines in place, and warns of
    // faces that keep another surface. Gives this body.
    Ko_BodyTag* bspline(bool splitPeriodicFaces, bool alwaysReplaceRational);

    // Repair after import, defined in healing/. The standard repair runs the steps below it that the options ask for.
    void doStandardRepair();
    void CheckAndFixReverseBody();                             // turns a solid that is inside out
    point_containment CheckContainmentOf() const;              // of a far point: inside when the body is inside out
    void RemoveSliverFacesAndRedundantVertices();
    void TrimFaces();
    void SplitPeriodicSplineFaces();                           // defined beside splitPeriodics
    void RepairBadSurfaces();                                  // fits spline surfaces anew that fail the kernel's check
    void CorrectPlanarFaceSense();
    void CheckAndFixNullEdgeAtConicalApex();

    // Single repairs, defined in healing/ and cleanup/tolerances/
    void remDuplVerticesByChangeVertGeom();                    // merges vertices within tolerance, or moves them apart
    void remDuplVerticesByReplaceVert();                       // merges coincident vertices; no point moves
    void mergeVertices();                                      // vertices that merely cut a curve in two go. For sibling libraries
    void FixTTIErrors(bool& overlapOrSplit);                   // tolerant edges in error; sets the flag only. For sibling libraries
    void FixTTIErrorsByTOLMAPI();                              // only the kernel's own part of that. For sibling libraries
    static void RepairBadSurfaces_guts(FACE* face, FACE*& resurfaced);             // one spline face
    static bool ReplaceProceduralEdgeGeometry(EDGE* edge);     // true: the edge got a plain spline curve
};

// Cuts a face on a closed or periodic spline surface at the middle and at the upper end of the surface's range: in u for
// any direction but 0, in v for 0.
VORN_TOLM_EXPORT void ko_split_periodic_spline(FACE* face, int direction);

// Converts an entity's geometry to quintic B-splines without weights. With `checkEdges`, edges that leave their spline
// faces become tolerant first. Always answers 1.
VORN_TOLM_EXPORT int convert_to_spline_NUBS(ENTITY* entity, int checkEdges, double tolerance);
