#pragma once

#include "platform/framework/base/result.h"
#include "platform/framework/geometry/handles.h"
#include "platform/framework/documents/identifier.h"
#include "platform/framework/documents/document.h"
#include "platform/framework/documents/representation.h"

#pragma GCC visibility push(default)

class VORNGeometryExporter;

enum VORNCurvePreference : int { VORNCurvePreferenceWithCoedge = 1, VORNCurvePreferenceNone = 2 };

// The bodies of a source document, down to the geometry of each edge. The reader of a format overrides what it can answer.
// Its writer asks the one that the library makes for kernel documents.
//
// Indexes run from 0; where one is passed by reference, the caller's loop goes on from the value left in it, so leave it
// alone. A reader's identifiers need no more than their native pointer; what else they have comes back with each question.
// The library's have type tags that equal their own names, for importers write them as literals too; members of wires and
// point bodies carry the wire's, and only the class name ("EDGE", "VERTEX") tells them apart. PostProcessBody is missing
// when an import threw: the next PreProcessBody must work all the same.
//
// An import asks in this order:
//
//     DoPreProcess                  after a failure only DoPostProcess follows
//     GetNumberOf...                of bodies, free surfaces, curves and points
//       PreProcessBody              of each body, then what it has from lumps, shells, wires or acorns down to coedges and
//                                   edges. Several walks: the same question has the same answer
//         GetFaceSurface            of all its faces, then GetEdgeCurve of all its edges. Behind each comes a release
//       PostProcessBody
//     DoPostProcess
//
// What hangs on a body decides what comes of it:
//
//     lumps     solids: lumps, volumes, shells, faces
//     shells    sheets. One with a single face is a trimmed face, which may lack vertices and neighbours
//     faces     a solid of them all, joined where they share edges
//     wires     wires: edges
//     acorns    points: vertices
//
// These must answer, or the part that they are about is lost: the counts and parts of whatever a body has, the geometry
// exporter, GetFaceSurface, GetEdgeFromCoedge, GetVertexPoint, GetEdgeCurve or GetCoedgePCurve, and each orientation that is
// not the same way. All others may leave their outputs alone. Nobody asks about an identifier that was left empty; if it
// is that of a part which was counted, the host is warned.
//
// How the parts lie:
//
//   - Orientations compare the two that their name tells: true means the same way. Of faces and surfaces that is their
//     normal, of a shell the way out of the material.
//   - Loops run counterclockwise round their face's normal, holes clockwise, whatever the face's orientations.
//   - Nothing is sewn: faces are neighbours if their coedges name the same edge.
//   - An open edge needs its vertices or its domain.
//   - A face without loops has all of its surface. Planes, cylinders and cones have no end: they need loops. A plane alone in
//     its shell gets a square of one unit.
//   - Of a volume's shells the outer one has the largest box; any may come first. Of a tube that isn't split, no loop is the
//     outer one.
class VORNBRepExporter : public VORNExportRepresentation {
public:
    static constexpr char const *VORNBRepTypeBody = "VORNBRepTypeBody", *VORNBRepTypeLump = "VORNBRepTypeLump",
        *VORNBRepTypeVolume = "VORNBRepTypeVolume", *VORNBRepTypeShell = "VORNBRepTypeShell",
        *VORNBRepTypeFace = "VORNBRepTypeFace", *VORNBRepTypeLoop = "VORNBRepTypeLoop",
        *VORNBRepTypeCoedge = "VORNBRepTypeCoedge", *VORNBRepTypeEdge = "VORNBRepTypeEdge",
        *VORNBRepTypeVertex = "VORNBRepTypeVertex", *VORNBRepTypeWire = "VORNBRepTypeWire";
    enum VORNEdgeGeometryPreference : int { PCurvesOnly = 0, PCurvesFirst = 1, CurvesFirst = 2 };
    using Id = VORNIdentifier;

    explicit VORNBRepExporter(VORNDocument* document);
    VORNRepType const& GetType() const override;                     // VornBRep
    virtual QEBIResult GetGeometryExporter(VORNGeometryExporter*& exporter);
    // top level
    virtual QEBIResult GetNumberOfBodies(int& n);                            virtual QEBIResult GetBodyAt(int i, Id& body);
    virtual QEBIResult GetNumberOfFreeSurfaces(int& n);                      virtual QEBIResult GetFreeSurfaceAt(int i, Id& surface);
    virtual QEBIResult GetNumberOfFreeCurves(int& n);                        virtual QEBIResult GetFreeCurveAt(int i, Id& curve);
    virtual QEBIResult GetNumberOfFreePoints(int& n);                        virtual QEBIResult GetFreePointAt(int i, Id& point);
    virtual QEBIResult PreProcessBody(Id const& body);                       virtual QEBIResult PostProcessBody(Id const& body);
    // body, lump, volume, shell
    virtual QEBIResult GetNumberOfLumpsFromBody(Id const& body, int& n);     virtual QEBIResult GetLumpFromBodyAt(Id const& body, int i, Id& lump);
    virtual QEBIResult GetNumberOfShellsFromBody(Id const& body, int& n);    virtual QEBIResult GetShellFromBodyAt(Id const& body, int i, Id& shell);
    virtual QEBIResult GetNumberOfWiresFromBody(Id const& body, int& n);     virtual QEBIResult GetWireFromBodyAt(Id const& body, int i, Id& wire);
    virtual QEBIResult GetNumberOfAcornsFromBody(Id const& body, int& n);    virtual QEBIResult GetAcornFromBodyAt(Id const& body, int i, Id& acorn);
    virtual QEBIResult GetNumberOfFacesFromBody(Id const& body, int& n);     virtual QEBIResult GetFaceFromBodyAt(Id const& body, int i, Id& face);
    virtual QEBIResult GetNumberOfVolumesFromLump(Id const& lump, int& n);   virtual QEBIResult GetVolumeFromLumpAt(Id const& lump, int i, Id& volume);
    virtual QEBIResult GetNumberOfShellsFromVolume(Id const& volume, int& n); virtual QEBIResult GetShellFromVolumeAt(Id const& volume, int i, Id& shell);
    virtual QEBIResult GetNumberOfFacesFromShell(Id const& shell, int& n);   virtual QEBIResult GetFaceFromShellAt(Id const& shell, int i, Id& face);
    virtual QEBIResult IsShellOpen(Id const& shell, bool& open);             // for viewers: no import asks
    // wires and point bodies: the index is a reference from here on, except where int stands
    virtual QEBIResult GetNumberOfEdgesFromWire(Id const& wire, int& n);     virtual QEBIResult GetEdgeFromWireAt(Id const& wire, int& i, Id& edge);
    virtual QEBIResult GetNumberOfVerticesFromAcorn(Id const& acorn, int& n); virtual QEBIResult GetVertexFromAcornAt(Id const& acorn, int& i, Id& vertex);
    // face
    virtual QEBIResult GetFaceShellOrientation(Id const& face, bool& same);
    virtual QEBIResult GetFaceSurfaceOrientation(Id const& face, bool& same);        // the library's fails: only the flag tells
    virtual QEBIResult GetFaceSurface(Id const& face, Id& surface);
    virtual QEBIResult GetFaceSpan(Id const& face, double* u, double* v);    // low, high each
    virtual QEBIResult GetNumberOfLoopsFromFace(Id const& face, int& n);     virtual QEBIResult GetLoopFromFaceAt(Id const& face, int& i, Id& loop);
    virtual QEBIResult GetEdgeGeometryPreferenceFromFace(Id const& face, VORNEdgeGeometryPreference& preference);
    // loop
    virtual QEBIResult GetNumberOfCoedgesFromLoop(Id const& loop, int& n);   virtual QEBIResult GetCoedgeFromLoopAt(Id const& loop, int& i, Id& coedge);
    virtual QEBIResult IsLoopDegenerate(Id const& loop, bool& degenerate);
    virtual QEBIResult IsLoopOuter(Id const& loop, bool& outer);
    virtual QEBIResult GetFaceFromLoop(Id const& loop, Id& face);
    virtual QEBIResult GetVertexFromDegenerateLoop(Id const& loop, Id& vertex);
    // coedge
    virtual QEBIResult GetCoedgeEdgeOrientation(Id const& coedge, bool& same);
    virtual QEBIResult GetEdgeFromCoedge(Id const& coedge, Id& edge);
    virtual QEBIResult GetLoopFromCoedge(Id const& coedge, Id& loop);
    virtual QEBIResult GetCoedgePCurve(Id const& coedge, Id& pcurve);
    virtual QEBIResult GetCoedgePCurveOrientation(Id const& coedge, bool& same);
    virtual QEBIResult GetCoedgeDomain(Id const& coedge, double* lowHigh);           // the coedge's own direction, as GetEdgeDomain
    virtual QEBIResult GetCoedgePartner(Id const& coedge, Id& partner);
    // edge
    virtual QEBIResult GetNumberOfCoedgesFromEdge(Id const& edge, int& n);   virtual QEBIResult GetCoedgeFromEdgeAt(Id const& edge, int& i, Id& coedge);
    virtual QEBIResult GetEdgeStartVertex(Id const& edge, Id& vertex);       virtual QEBIResult GetEdgeEndVertex(Id const& edge, Id& vertex);
    // the edge's own direction: one against its curve over [2, 5] reports [-5, -2]
    virtual QEBIResult GetEdgeDomain(Id const& edge, double* lowHigh);
    virtual QEBIResult GetEdgeCurve(Id const& edge, Id& curve);
    virtual QEBIResult GetEdgeCurveOrientation(Id const& edge, bool& same);
    // vertex, precision, release, boxes, lines
    virtual QEBIResult GetVertexPoint(Id const& vertex, Id& point);
    virtual QEBIResult IsVertexPrecise(Id const& vertex, bool& precise, double& tolerance);     // 0: true, 0.0
    virtual QEBIResult IsEdgePrecise(Id const& edge, bool& precise, double& tolerance);         // 0: true, 0.0
    virtual QEBIResult GetNumberOfEdgesFromVertex(Id const& vertex, int& n); virtual QEBIResult GetEdgeFromVertexAt(Id const& vertex, int& i, Id& edge);
    // kind: 0 (also 5) vertex, 1 edge, 2 coedge, 3 loop, 4 face; may come several times, and geometry may be asked again
    virtual QEBIResult ReleaseGeometryOfTopology(Id const& topology, int kind);
    virtual QEBIResult GetBoundingBox(Id const& entity, double* low, double* high);
    virtual QEBIResult GetBoundingBoxFromBody(Id const& body, double* low, double* high);       // as GetBoundingBox
    virtual QEBIResult GetBoundingBoxFromShell(Id const& shell, double* low, double* high);     // as GetBoundingBox
    virtual QEBIResult GetIsoParameterLinesFromFace(Id const& face, bool constantU, int lines, int& count, double*& data);
    virtual QEBIResult ReleaseIsoParameterLinesFromFace(double*& data);
    virtual QEBIResult GetFaceSurfaceAnalytic(Id const& face, Id& surface);
};

// The light interface on bare entity pointers ("tags"), which exporters of kernel models override throughout.
// Defaults: 0, false, null, an empty handle; VORN_E_DEFAULT.
class VORNDefaultBRepExporter : public VORNBRepExporter {
public:
    explicit VORNDefaultBRepExporter(VORNDocument* document);
    // the tag forms share names with the identifier forms:
    using VORNBRepExporter::GetNumberOfBodies;          using VORNBRepExporter::GetBodyAt;
    using VORNBRepExporter::GetNumberOfLumpsFromBody;   using VORNBRepExporter::GetLumpFromBodyAt;
    using VORNBRepExporter::GetNumberOfFacesFromBody;   using VORNBRepExporter::GetFaceFromBodyAt;
    using VORNBRepExporter::GetNumberOfFacesFromShell;  using VORNBRepExporter::GetFaceFromShellAt;
    using VORNBRepExporter::GetNumberOfLoopsFromFace;   using VORNBRepExporter::GetLoopFromFaceAt;
    using VORNBRepExporter::GetFaceSpan;                using VORNBRepExporter::GetCoedgeFromLoopAt;
    using VORNBRepExporter::GetNumberOfCoedgesFromLoop; using VORNBRepExporter::IsLoopDegenerate;
    using VORNBRepExporter::IsLoopOuter;                using VORNBRepExporter::GetFaceFromLoop;
    using VORNBRepExporter::GetEdgeFromCoedge;          using VORNBRepExporter::GetLoopFromCoedge;
    using VORNBRepExporter::GetCoedgePartner;           using VORNBRepExporter::GetCoedgeFromEdgeAt;
    using VORNBRepExporter::GetNumberOfCoedgesFromEdge; using VORNBRepExporter::GetEdgeStartVertex;
    using VORNBRepExporter::GetEdgeEndVertex;           using VORNBRepExporter::GetEdgeDomain;
    using VORNBRepExporter::GetEdgeFromVertexAt;        using VORNBRepExporter::GetNumberOfEdgesFromVertex;

    virtual void* Copy(void* body);
    virtual bool  IsSupplyingCorrectOrientations();                  // true
    virtual QEBIResult Copy(VORNIdentifier const& source, VORNIdentifier& copy);

    virtual int   GetNumberOfBodies() const;                         virtual void* GetBodyAt(int i) const;
    virtual bool  IsTopologyBody(void* body);                        virtual bool  IsSheetBody(void* body);
    virtual bool  IsWireBody(void* body);                            virtual bool  IsVertexBody(void* body);
    virtual int   GetNumberOfLumpsFromBody(void* body) const;        virtual void* GetLumpFromBodyAt(void* body, int i) const;
    virtual int   GetNumberOfFacesFromBody(void* body) const;        virtual void* GetFaceFromBodyAt(void* body, int i) const;
    virtual void* GetEdgeFromBodyAt(void* body, int i) const;        virtual int   GetNumberOfEdgesFromBody(void* body) const;
    virtual void* GetShellFromLumpAt(void* lump, int i) const;       virtual int   GetNumberOfShellsFromLump(void* lump) const;
    virtual bool  IsLumpSolid(void* lump);
    virtual void* GetFaceFromShellAt(void* shell, int i) const;      virtual int   GetNumberOfFacesFromShell(void* shell) const;
    virtual bool  HasSurfaceSameSense(void* face);
    virtual void* GetLoopFromFaceAt(void* face, int i) const;        virtual int   GetNumberOfLoopsFromFace(void* face) const;
    virtual Gk_Surface3Handle GetWrappedSurface(void* face);         virtual Gk_Surface3Handle GetWrappedSurface2(void* face);
    virtual QEBIResult GetFaceSpan(void* face, double* u, double* v);
    virtual void* GetCoedgeFromLoopAt(void* loop, int i) const;      virtual int   GetNumberOfCoedgesFromLoop(void* loop) const;
    virtual bool  IsLoopDegenerate(void* loop);                      virtual bool  IsLoopOuter(void* loop);
    virtual void* GetVertexFromLoop(void* loop);                     virtual void* GetFaceFromLoop(void* loop);
    virtual bool  GetCoedgeEdgeSense(void* coedge);
    virtual void* GetEdgeFromCoedge(void* coedge) const;             virtual void* GetLoopFromCoedge(void* coedge);
    virtual VORNCurve2DHandle GetWrappedPCurve(void* coedge);        virtual void* GetCoedgePartner(void* coedge);
    virtual void* GetCoedgeFromEdgeAt(void* edge, int i) const;      virtual int   GetNumberOfCoedgesFromEdge(void* edge) const;
    virtual void* GetEdgeStartVertex(void* edge) const;              virtual void* GetEdgeEndVertex(void* edge) const;
    virtual QEBIResult GetEdgeDomain(void* edge, double* lowHigh);   virtual VORNCurve3DHandle GetWrappedCurve(void* edge);
    virtual QEBIResult GetPoint(void* vertex, double* xyz);
    virtual void* GetEdgeFromVertexAt(void* vertex, int i) const;    virtual int   GetNumberOfEdgesFromVertex(void* vertex) const;
    virtual int   GetNumberOfTrimFacesFromBody(void* body) const;    virtual void* GetTrimFaceFromBodyAt(void* body, int i) const;
    virtual void* GetTrimLoopFromFaceAt(void* face, int i) const;    virtual int   GetNumberOfTrimLoopsFromFace(void* face) const;
    virtual int   GetTrimCurvePreference(void* coedge);
    virtual QEBIResult GetTrimCurvePreference(void* coedge, VORNCurvePreference& preference);
    virtual void* GetWireEdgeFromBodyAt(void* body, int i) const;    virtual int   GetNumberOfWireEdgesFromBody(void* body) const;
    virtual void* GetFreeVertexFromBodyAt(void* body, int i) const;  virtual int   GetNumberOfFreeVerticesFromBody(void* body) const;
    virtual QEBIResult GetIsoParameterLinesDataFromFace(void* face, bool constantU, int lines, int& count, double*& data);
    virtual QEBIResult ReleaseIsoParameterLinesDataFromFace(double*& data);
    virtual QEBIResult GetPersistentIdentifier(void* entity, unsigned long& id) const;
};

class VORNBRepExporterUtils {                                        // 2D shells: those that hang on the body directly
public:
    static int  GetNumberOfFacesIn2DShellsFromBody(VORNBRepExporter* exporter, VORNIdentifier const& body);
    static void ReleaseGeometryOf2DShells(VORNBRepExporter* exporter, VORNIdentifier const& body, int mode);     // mode is not read
};

#pragma GCC visibility pop
