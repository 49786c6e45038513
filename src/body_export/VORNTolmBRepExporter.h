#pragma once

#include <functional>
#include <memory>
#include <unordered_map>

#include "platform/framework/documents/brep_exporter.h"
#include "platform/framework/geometry/handles.h"
#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/runtime/history.h"

#include "foundation/export.h"
#include "model/VORNKOBodyCache.h"
#include "body_export/ko_preparedbody.h"

class COEDGE;
class ENTITY;
class FACE;
class Ko_BodyTag;
class Ko_CoedgeTag;
class Ko_DocumentTag;
class Ko_EdgeTag;
class Ko_FaceTag;
class Ko_LoopTag;
class Ko_ShellTag;
class Ko_VertexTag;
class LOOP;
class LUMP;
class QEBCOLLECTION;
class VORNGkGeometryExporter;
class VORNRepLinker;
class VORNTolmAttributeExporter;
class WIRE;

// Shows the framework the kernel bodies of one document.
//
// The framework makes it with VORNCreateTolmBRepExporter, has the user's options mapped, calls DoPreProcess and then
// asks, body by body, between PreProcessBody and PostProcessBody. It can ask
//   - by identifier: a result code with every answer. Without an answer the output stays as it was:
//     VORN_E_INVALID_ARGUMENT for an invalid identifier, VORN_E_FAIL when there is no such entity;
//   - by tag: entities pass as bare kernel pointers, for callers that hold these. Null gives 0, false, null or
//     VORN_E_FAIL, unless a member says otherwise;
//   - for geometry: each answer is made once and kept until it is released or the exporter goes.
class VORN_TOLM_EXPORT VORNTolmBRepExporter : public VORNDefaultBRepExporter {
public:
    explicit VORNTolmBRepExporter(VORNDocument* document);     // not owned
    ~VORNTolmBRepExporter() override;

    // Options and preparation
    QEBIResult ProcessUserOptions() override;
    QEBIResult GetOption(VORNString name, VORNOption*& option) override;           // the translator's own come first
    QEBIResult GetRequiredOptions(VORNOptions& options) override;                  // of the target side
    QEBIResult GetAttributeExporter(VORNAttributeExporter*& exporter) override;    // both stay this exporter's
    QEBIResult GetGeometryExporter(VORNGeometryExporter*& exporter) override;
    QEBIResult DoPreProcess() override;                        // loads and prepares the document; VORN_S_NO_ENTITIES: it is empty
    QEBIResult PreProcessBody(Id const& body) override;        // prepares the body and caches its topology
    QEBIResult PostProcessBody(Id const& body) override;       // gives the cached topology up
    void Clear();                                              // empties the library's document

    // By identifier: bodies and what they are made of. Free surfaces, curves and points are never offered.
    QEBIResult GetNumberOfBodies(int& n) override;
    QEBIResult GetBodyAt(int i, Id& body) override;            // 0 outside the count too
    QEBIResult GetNumberOfFreeSurfaces(int& n) override;
    QEBIResult GetFreeSurfaceAt(int i, Id& surface) override;
    QEBIResult GetNumberOfFreeCurves(int& n) override;
    QEBIResult GetFreeCurveAt(int i, Id& curve) override;
    QEBIResult GetNumberOfFreePoints(int& n) override;
    QEBIResult GetFreePointAt(int i, Id& point) override;
    QEBIResult GetNumberOfLumpsFromBody(Id const& body, int& n) override;          // closed and three-dimensional ones
    QEBIResult GetLumpFromBodyAt(Id const& body, int i, Id& lump) override;
    QEBIResult GetNumberOfShellsFromBody(Id const& body, int& n) override;         // all those of the other lumps
    QEBIResult GetShellFromBodyAt(Id const& body, int i, Id& shell) override;
    QEBIResult GetNumberOfWiresFromBody(Id const& body, int& n) override;          // without the point bodies
    QEBIResult GetWireFromBodyAt(Id const& body, int i, Id& wire) override;
    QEBIResult GetNumberOfAcornsFromBody(Id const& body, int& n) override;         // point bodies
    QEBIResult GetAcornFromBodyAt(Id const& body, int i, Id& acorn) override;
    QEBIResult GetNumberOfFacesFromBody(Id const& body, int& n) override;          // 0: ask the shells
    QEBIResult GetFaceFromBodyAt(Id const& body, int i, Id& face) override;
    QEBIResult GetNumberOfVolumesFromLump(Id const& lump, int& n) override;        // 1: the lump itself
    QEBIResult GetVolumeFromLumpAt(Id const& lump, int i, Id& volume) override;
    QEBIResult GetNumberOfShellsFromVolume(Id const& volume, int& n) override;
    QEBIResult GetShellFromVolumeAt(Id const& volume, int i, Id& shell) override;
    QEBIResult GetNumberOfFacesFromShell(Id const& shell, int& n) override;
    QEBIResult GetFaceFromShellAt(Id const& shell, int i, Id& face) override;      // 0 outside the count too
    QEBIResult IsShellOpen(Id const& shell, bool& open) override;                  // closed: VORN_E_FAIL, open untouched
    QEBIResult GetNumberOfEdgesFromWire(Id const& wire, int& n) override;          // none: VORN_E_FAIL
    QEBIResult GetEdgeFromWireAt(Id const& wire, int& i, Id& edge) override;
    QEBIResult GetNumberOfVerticesFromAcorn(Id const& acorn, int& n) override;     // none: VORN_E_FAIL
    QEBIResult GetVertexFromAcornAt(Id const& acorn, int& i, Id& vertex) override;

    // By identifier: faces, loops, coedges, edges, vertices
    QEBIResult GetFaceShellOrientation(Id const& face, bool& same) override;       // always true
    QEBIResult GetFaceSurfaceOrientation(Id const& face, bool& same) override;     // answers, yet returns VORN_E_FAIL
    QEBIResult GetFaceSpan(Id const& face, double* u, double* v) override;         // low, high each
    QEBIResult GetNumberOfLoopsFromFace(Id const& face, int& n) override;
    QEBIResult GetLoopFromFaceAt(Id const& face, int& i, Id& loop) override;
    QEBIResult GetEdgeGeometryPreferenceFromFace(Id const& face, VORNEdgeGeometryPreference& preference) override;
    QEBIResult GetNumberOfCoedgesFromLoop(Id const& loop, int& n) override;
    QEBIResult GetCoedgeFromLoopAt(Id const& loop, int& i, Id& coedge) override;
    QEBIResult IsLoopDegenerate(Id const& loop, bool& degenerate) override;        // shrunk to a vertex
    QEBIResult IsLoopOuter(Id const& loop, bool& outer) override;
    QEBIResult GetFaceFromLoop(Id const& loop, Id& face) override;
    QEBIResult GetVertexFromDegenerateLoop(Id const& loop, Id& vertex) override;
    QEBIResult GetCoedgeEdgeOrientation(Id const& coedge, bool& same) override;
    QEBIResult GetEdgeFromCoedge(Id const& coedge, Id& edge) override;
    QEBIResult GetLoopFromCoedge(Id const& coedge, Id& loop) override;
    QEBIResult GetCoedgePCurveOrientation(Id const& coedge, bool& same) override;  // always true
    QEBIResult GetCoedgeDomain(Id const& coedge, double* lowHigh) override;
    QEBIResult GetCoedgePartner(Id const& coedge, Id& partner) override;
    QEBIResult GetNumberOfCoedgesFromEdge(Id const& edge, int& n) override;
    QEBIResult GetCoedgeFromEdgeAt(Id const& edge, int& i, Id& coedge) override;
    QEBIResult GetEdgeStartVertex(Id const& edge, Id& vertex) override;
    QEBIResult GetEdgeEndVertex(Id const& edge, Id& vertex) override;
    QEBIResult GetEdgeDomain(Id const& edge, double* lowHigh) override;
    QEBIResult GetEdgeCurveOrientation(Id const& edge, bool& same) override;
    QEBIResult GetNumberOfEdgesFromVertex(Id const& vertex, int& n) override;
    QEBIResult GetEdgeFromVertexAt(Id const& vertex, int& i, Id& edge) override;

    // Geometry, by the identifier of the topology that it belongs to
    QEBIResult GetFaceSurface(Id const& face, Id& surface) override;
    QEBIResult GetFaceSurfaceAnalytic(Id const& face, Id& surface) override;       // kept on the face from before a spline conversion
    QEBIResult GetEdgeCurve(Id const& edge, Id& curve) override;
    QEBIResult GetCoedgePCurve(Id const& coedge, Id& pcurve) override;
    QEBIResult GetVertexPoint(Id const& vertex, Id& point) override;
    QEBIResult ReleaseGeometryOfTopology(Id const& topology, int kind) override;   // 0 vertex, 1 edge, 2 coedge, 4 face; always VORN_E_FAIL

    // Boxes: low and high corner, three coordinates each
    QEBIResult GetBoundingBox(Id const& entity, double* low, double* high) override;
    QEBIResult GetBoundingBox(void* body, double* low, double* high);              // always 0; without a box zeros
    QEBIResult GetBoundingBoxOfLump(void* lump, double* low, double* high);        // always 0

    // Evenly spaced lines of constant u or v, cut to the face. Each piece inside is a triple in data: the constant
    // parameter, then the piece's start and end. Give the array back to the matching release, after a failure too.
    QEBIResult GetIsoParameterLinesFromFace(Id const& face, bool constantU, int lines, int& count, double*& data) override;
    QEBIResult ReleaseIsoParameterLinesFromFace(double*& data) override;
    QEBIResult GetIsoParameterLinesDataFromFace(void* face, bool constantU, int lines, int& count, double*& data) override;
    QEBIResult ReleaseIsoParameterLinesDataFromFace(double*& data) override;

    // By tag: bodies and their kinds
    int   GetNumberOfBodies() const override;
    void* GetBodyAt(int i) const override;
    void  PreprocessBody(void* body);                          // as PreProcessBody, but caches only after DoPreProcess
    void  PostprocessBody(void* body);                         // as PostProcessBody; may then DELETE the body to save memory
    bool  IsTopologyBody(void* body) override;                 // has faces, and is no sheet body
    bool  IsSheetBody(void* body) override;                    // one face on an unbounded plane
    bool  IsWireBody(void* body) override;
    bool  IsVertexBody(void* body) override;
    bool  IsWireAcorn(WIRE* wire);                             // the wire is a point body

    // By tag: what bodies are made of. All lumps that have faces count, closed or not.
    int   GetNumberOfLumpsFromBody(void* body) const override;
    void* GetLumpFromBodyAt(void* body, int i) const override;
    int   GetNumberOfFacesFromBody(void* body) const override;
    void* GetFaceFromBodyAt(void* body, int i) const override;
    int   GetNumberOfEdgesFromBody(void* body) const override;
    void* GetEdgeFromBodyAt(void* body, int i) const override;
    int   GetNumberOfShellsFromLump(void* lump) const override;
    void* GetShellFromLumpAt(void* lump, int i) const override;
    bool  IsLumpSolid(void* lump) override;
    int   GetNumberOfFacesFromShell(void* shell) const override;
    void* GetFaceFromShellAt(void* shell, int i) const override;
    int   GetNumberOfTrimFacesFromBody(void* body) const override;                 // of sheet bodies only
    void* GetTrimFaceFromBodyAt(void* body, int i) const override;
    int   GetNumberOfWireEdgesFromBody(void* body) const override;
    void* GetWireEdgeFromBodyAt(void* body, int i) const override;
    int   GetNumberOfFreeVerticesFromBody(void* body) const override;              // of point bodies
    void* GetFreeVertexFromBodyAt(void* body, int i) const override;

    // By tag: faces, loops, coedges, edges, vertices
    bool  HasSurfaceSameSense(void* face) override;            // true for null
    int   GetNumberOfLoopsFromFace(void* face) const override;
    void* GetLoopFromFaceAt(void* face, int i) const override;
    int   GetNumberOfTrimLoopsFromFace(void* face) const override;                 // all loops
    void* GetTrimLoopFromFaceAt(void* face, int i) const override;
    QEBIResult GetFaceSpan(void* face, double* u, double* v) override;
    int   GetNumberOfCoedgesFromLoop(void* loop) const override;
    void* GetCoedgeFromLoopAt(void* loop, int i) const override;
    bool  IsLoopDegenerate(void* loop) override;               // true for null
    bool  IsLoopOuter(void* loop) override;
    void* GetVertexFromLoop(void* loop) override;              // of a degenerate loop
    void* GetFaceFromLoop(void* loop) override;
    bool  GetCoedgeEdgeSense(void* coedge) override;
    void* GetEdgeFromCoedge(void* coedge) const override;
    void* GetLoopFromCoedge(void* coedge) override;
    void* GetCoedgePartner(void* coedge) override;
    int   GetTrimCurvePreference(void* coedge) override;       // 1, for null 2
    QEBIResult GetTrimCurvePreference(void* coedge, VORNCurvePreference& preference) override;
    int   GetNumberOfCoedgesFromEdge(void* edge) const override;
    void* GetCoedgeFromEdgeAt(void* edge, int i) const override;
    void* GetEdgeStartVertex(void* edge) const override;
    void* GetEdgeEndVertex(void* edge) const override;
    QEBIResult GetEdgeDomain(void* edge, double* lowHigh) override;
    int   GetNumberOfEdgesFromVertex(void* vertex) const override;
    void* GetEdgeFromVertexAt(void* vertex, int i) const override;
    QEBIResult GetPoint(void* vertex, double* xyz) override;
    QEBIResult GetPersistentIdentifier(void* entity, unsigned long& id) const override;    // the kernel's number for it

    // By tag: geometry, made anew at every call
    Gk_Surface3Handle GetWrappedSurface(void* face) override;
    Gk_Surface3Handle GetWrappedSurface2(void* face) override;                     // the analytic one
    VORNCurve2DHandle GetWrappedPCurve(void* coedge) override;
    VORNCurve3DHandle GetWrappedCurve(void* edge) override;

private:
    enum class Loading { NotYet = -1, Done = 0, ClearFirst = 1 };                  // ClearFirst: a body was deleted since

    struct Kept {                                              // a geometry answer, and the number of whose it is
        int entity = -1;
        Id  geometry;
    };
    using Answers = std::unordered_map<void const*, Kept>;     // by the entity's native pointer

    void changeOwn(std::function<void()> const& work);         // what dies in it goes with this exporter
    void followStream();                                       // identifiers name the stream of the calling thread
    void prepare(Ko_BodyTag* body, bool keepsTopology);        // what it knows of it, for the questions to come
    void release(Ko_BodyTag* body);
    bool isDoneWithBodies();                                   // the host keeps no translated body

    // Queries by identifier find the view of the entity and put what it says into the output. `answer` says whether there is
    // anything; `Question` is the member of the view that is asked.
    ENTITY* entityOf(Id const& id) const;                      // null: gone, geometry, or another representation's
    template <class View, class Answer> QEBIResult query(Id const& id, Answer const& answer) const;
    template <auto Question, class Value> QEBIResult getValue(Id const& id, Value& value) const;
    template <auto Question> QEBIResult getDomain(Id const& id, double* lowHigh) const;
    template <auto Question, class... Index> QEBIResult getEntity(Id const& id, Id& found, Index... index);
    inline bool name(ENTITY* entity, char const* typeTag, char const* className, Id& id);    // false for null, id untouched
    template <class View> bool name(View* view, Id& id);

    // The same for one of the lists of what a body contains.
    template <class Part> using PartsOfBody = VORNDynamicArray<Part*> VORNKOBodyContents::*;
    template <class Part> QEBIResult getCount(Id const& body, PartsOfBody<Part> parts, int& n) const;
    template <class Part, class Named>
    QEBIResult getPart(Id const& body, PartsOfBody<Part> parts, int i, Id& part, Named const& named);

    template <class Make>                                      // make(entity) when there is no answer yet
    QEBIResult answer(Answers& known, Id const& topology, int (*isKind)(ENTITY const*), Id& geometry, Make const& make);

    HISTORY_STREAM                             dead_;          // of what was made for this exporter alone
    std::unique_ptr<Ko_DocumentTag>            document_;
    std::unique_ptr<VORNTolmAttributeExporter> attributes_;    // reads document_
    VORNHandleOf<VORNGkGeometryExporter>       geometry_;      // counted like every representation: callers may hold it too
    Loading                                    loading_ = Loading::NotYet;

    Ko_PreparedBody                            body_;          // the one that the framework walks through
    VORNIdentifierCastHandle                   stream_;        // the kernel's history stream, shared by all identifiers

    Answers faceSurfaces_, edgeCurves_, coedgePCurves_, vertexPoints_;
    Answers analyticSurfaces_;                                 // never released
};

// The host's way in. Stores a new exporter, count 0, and returns 0; without one null and VORN_E_FAIL.
extern "C" VORN_TOLM_EXPORT long VORNCreateTolmBRepExporter(VORNDocument* document, VORNBRepExporter** out);

// Links every member of the collection, and of the collections in it, to itself, for the document features.
void LinkGroupinGroup(VORNRepLinker* linker, QEBCOLLECTION* collection, VORNTolmBRepExporter* exporter);
