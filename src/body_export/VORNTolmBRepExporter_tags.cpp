// The same questions by typed views in place of identifiers.

#include "body_export/VORNTolmBRepExporter.h"

#include <functional>
#include <type_traits>

#include "attributes/VORNTolmBRepAttribTransfer.h"
#include "body_export/preparation/VORNPreprocessTolmutils.h"
#include "foundation/array_algorithms.h"
#include "model/ko_bodytag.h"
#include "model/ko_coedgetag.h"
#include "model/ko_doctag.h"
#include "model/ko_edgetag.h"
#include "model/ko_facetag.h"
#include "model/ko_looptag.h"
#include "model/ko_lumptag.h"
#include "model/ko_shelltag.h"
#include "model/ko_vertextag.h"
#include "model/walks.h"
#include "platform/framework/geometry/curves.h"
#include "platform/framework/geometry/surfaces.h"
#include "platform/kernel/entities/solid.h"

namespace {

// What the member of a view says of the tag's entity; 0, false, null or an empty handle for a null tag.
template <auto Question, class... Index>
auto reply(void* tag, Index... index) {
    // The view's class is read off the member pointer, so tag must be the address of just that
    // class: a cast from void* can neither adjust nor test it.
    auto* const view = static_cast<decltype(viewAsked(Question))>(tag);
    using Answer = std::invoke_result_t<decltype(Question), decltype(*view), Index...>;
    return view ? std::invoke(Question, *view, index...) : Answer();
}

} // namespace

// Bodies

int VORNTolmBRepExporter::GetNumberOfBodies() const { return document_->GetNumberOfSolids(); }
// The pointer handed out is what the body questions below take back as a Ko_BodyTag.
void* VORNTolmBRepExporter::GetBodyAt(int i) const { return document_->GetSolidAt(i); }

// A body that GetPlaneUnboundedness() answers for counts as a sheet even when its view says solid,
// so this question and IsSheetBody never both hold.
bool VORNTolmBRepExporter::IsTopologyBody(void* body) {
    return reply<&Ko_BodyTag::isSolidBody>(body) && !IsSheetBody(body);
}

namespace {
// Decided by what the attribute transfer says of the body's entity, not by counting faces or
// shells. The trim-face questions below use it too, to choose their list.
bool isSheetBody(void* tag) {
    auto* const body = static_cast<Ko_BodyTag*>(tag);
    return body && VORNTolmBRepAttribTransfer::GetPlaneUnboundedness(body->getEntity());
}
} // namespace

bool VORNTolmBRepExporter::IsSheetBody(void* body) { return isSheetBody(body); }

// Where a view answers yes to both, the body is a vertex body and not a wire.
bool VORNTolmBRepExporter::IsWireBody(void* body) {
    return reply<&Ko_BodyTag::isWireBody>(body) && !reply<&Ko_BodyTag::isVertexBody>(body);
}

bool VORNTolmBRepExporter::IsVertexBody(void* body) { return reply<&Ko_BodyTag::isVertexBody>(body); }

// What bodies are made of

namespace {
// Null stays null through these casts and goes on to body_.answer(), which takes a pointer and so
// has to deal with it. Questions that pass a view by reference test for null themselves.
Ko_BodyTag* bodyOf(void* tag) { return static_cast<Ko_BodyTag*>(tag); }
Ko_ShellTag* shellOf(void* tag) { return static_cast<Ko_ShellTag*>(tag); }
} // namespace

int VORNTolmBRepExporter::GetNumberOfLumpsFromBody(void* body) const {
    // The lambda is generic because body_ chooses the object it is asked of; a question put this
    // way may use only members which that object offers.
    return body_.answer(bodyOf(body), [](auto const& known) { return known.getNumberOfLumps(); });
}
void* VORNTolmBRepExporter::GetLumpFromBodyAt(void* body, int i) const {
    return body_.answer(bodyOf(body), [i](auto const& known) { return known.getLumpAt(i); });
}

int VORNTolmBRepExporter::GetNumberOfFacesFromBody(void* body) const {
    return body_.answer(bodyOf(body), [](auto const& known) { return known.getNumberOfFaces(); });
}
void* VORNTolmBRepExporter::GetFaceFromBodyAt(void* body, int i) const {
    return body_.answer(bodyOf(body), [i](auto const& known) { return known.getFaceAt(i); });
}

int VORNTolmBRepExporter::GetNumberOfEdgesFromBody(void* body) const {
    return body_.answer(bodyOf(body), [](auto const& known) { return known.getNumberOfEdges(); });
}
void* VORNTolmBRepExporter::GetEdgeFromBodyAt(void* body, int i) const {
    return body_.answer(bodyOf(body), [i](auto const& known) { return known.getEdgeAt(i); });
}

int VORNTolmBRepExporter::GetNumberOfWireEdgesFromBody(void* body) const {
    return body_.answer(bodyOf(body), [](auto const& known) { return known.getNumberOfWireEdges(); });
}
void* VORNTolmBRepExporter::GetWireEdgeFromBodyAt(void* body, int i) const {
    return body_.answer(bodyOf(body), [i](auto const& known) { return known.getWireEdgeAt(i); });
}

// Free vertices are what the views call dot vertices.
int VORNTolmBRepExporter::GetNumberOfFreeVerticesFromBody(void* body) const {
    return body_.answer(bodyOf(body), [](auto const& known) { return known.getNumberOfDotVertices(); });
}
void* VORNTolmBRepExporter::GetFreeVertexFromBodyAt(void* body, int i) const {
    return body_.answer(bodyOf(body), [i](auto const& known) { return known.getDotVertexAt(i); });
}

// For a sheet each face is a trim face; other bodies are asked for their own trim faces.
// GetTrimFaceFromBodyAt must choose by the same test, or an index counted in one list would be
// looked up in the other.
int VORNTolmBRepExporter::GetNumberOfTrimFacesFromBody(void* body) const {
    return isSheetBody(body) ? GetNumberOfFacesFromBody(body) : reply<&Ko_BodyTag::getNumberOfTrimFaces>(body);
}
void* VORNTolmBRepExporter::GetTrimFaceFromBodyAt(void* body, int i) const {
    return isSheetBody(body) ? GetFaceFromBodyAt(body, i) : reply<&Ko_BodyTag::getTrimFaceAt>(body, i);
}

int VORNTolmBRepExporter::GetNumberOfShellsFromLump(void* lump) const {
    return reply<&Ko_LumpTag::getNumberOfShells>(lump);
}
void* VORNTolmBRepExporter::GetShellFromLumpAt(void* lump, int i) const {
    // shellOf() is given the lump by dereferencing it, so null has to be caught here; the lookups
    // of faces, loops and coedges below follow the same pattern.
    return lump ? body_.shellOf(*static_cast<Ko_LumpTag*>(lump), i) : nullptr;
}
// Asks the owning body, reached through the lump's kernel entity, so two lumps of one body get the
// same answer. A null lump becomes a null body for answer().
bool VORNTolmBRepExporter::IsLumpSolid(void* tag) {
    auto const* const lump = static_cast<Ko_LumpTag*>(tag);
    Ko_BodyTag const* const body = lump ? Ko_BodyTag::of(lump->getDef()->body()) : nullptr;
    return body_.answer(body, [](auto const& known) { return known.isClosedSolid(); });
}

int VORNTolmBRepExporter::GetNumberOfFacesFromShell(void* shell) const {
    return body_.answer(shellOf(shell), [](auto const& known) { return known.getNumberOfFaces(); });
}
void* VORNTolmBRepExporter::GetFaceFromShellAt(void* shell, int i) const {
    return shell ? body_.faceOf(*shellOf(shell), i) : nullptr;
}

// Faces and loops

bool VORNTolmBRepExporter::HasSurfaceSameSense(void* face) { return !face || reply<&Ko_FaceTag::isForward>(face); }
int VORNTolmBRepExporter::GetNumberOfLoopsFromFace(void* face) const {
    return reply<&Ko_FaceTag::getNumberOfLoops>(face);
}
void* VORNTolmBRepExporter::GetLoopFromFaceAt(void* face, int i) const {
    return face ? body_.loopOf(*static_cast<Ko_FaceTag*>(face), i) : nullptr;
}
// Each loop counts as a trim loop, so both names give the same count and, for the same index, the
// same loop.
int VORNTolmBRepExporter::GetNumberOfTrimLoopsFromFace(void* face) const { return GetNumberOfLoopsFromFace(face); }
void* VORNTolmBRepExporter::GetTrimLoopFromFaceAt(void* face, int i) const { return GetLoopFromFaceAt(face, i); }

QEBIResult VORNTolmBRepExporter::GetFaceSpan(void* face, double* u, double* v) {
    // Tested here because reply() would give a default span for null, and that would go out as
    // success.
    if (!face) return VORN_E_FAIL;
    reply<&Ko_FaceTag::getSpan>(face).GetDoubles(u, v);
    return VORN_S_OK;
}

int VORNTolmBRepExporter::GetNumberOfCoedgesFromLoop(void* loop) const {
    return reply<&Ko_LoopTag::getNumberOfCoedges>(loop);
}
void* VORNTolmBRepExporter::GetCoedgeFromLoopAt(void* loop, int i) const {
    return loop ? body_.coedgeOf(*static_cast<Ko_LoopTag*>(loop), i) : nullptr;
}
// Null counts as degenerate, where reply() alone would say false.
bool VORNTolmBRepExporter::IsLoopDegenerate(void* loop) { return !loop || reply<&Ko_LoopTag::isDegenerate>(loop); }
bool VORNTolmBRepExporter::IsLoopOuter(void* loop) { return reply<&Ko_LoopTag::isOuterLoop>(loop); }
void* VORNTolmBRepExporter::GetVertexFromLoop(void* loop) { return reply<&Ko_LoopTag::getVertex>(loop); }
void* VORNTolmBRepExporter::GetFaceFromLoop(void* loop) { return reply<&Ko_LoopTag::getFace>(loop); }

// Coedges, edges and vertices

bool VORNTolmBRepExporter::GetCoedgeEdgeSense(void* coedge) { return reply<&Ko_CoedgeTag::isForward>(coedge); }
void* VORNTolmBRepExporter::GetEdgeFromCoedge(void* coedge) const { return reply<&Ko_CoedgeTag::getEdge>(coedge); }
void* VORNTolmBRepExporter::GetLoopFromCoedge(void* coedge) { return reply<&Ko_CoedgeTag::getLoop>(coedge); }
void* VORNTolmBRepExporter::GetCoedgePartner(void* coedge) { return reply<&Ko_CoedgeTag::getPartner>(coedge); }

int VORNTolmBRepExporter::GetTrimCurvePreference(void* coedge) {
    return coedge ? VORNCurvePreferenceWithCoedge : VORNCurvePreferenceNone;
}
// Null still sets the preference, to VORNCurvePreferenceNone, but is reported as a failure; the
// overload above has only the value to tell it by.
QEBIResult VORNTolmBRepExporter::GetTrimCurvePreference(void* coedge, VORNCurvePreference& preference) {
    preference = coedge ? VORNCurvePreferenceWithCoedge : VORNCurvePreferenceNone;
    return coedge ? VORN_S_OK : VORN_E_FAIL;
}

int VORNTolmBRepExporter::GetNumberOfCoedgesFromEdge(void* edge) const {
    return reply<&Ko_EdgeTag::getNumberOfCoedges>(edge);
}
// coedgeOf() is overloaded: here i counts along the edge, in GetCoedgeFromLoopAt along the loop.
void* VORNTolmBRepExporter::GetCoedgeFromEdgeAt(void* edge, int i) const {
    return edge ? body_.coedgeOf(*static_cast<Ko_EdgeTag*>(edge), i) : nullptr;
}
void* VORNTolmBRepExporter::GetEdgeStartVertex(void* edge) const { return reply<&Ko_EdgeTag::getStartVertex>(edge); }
void* VORNTolmBRepExporter::GetEdgeEndVertex(void* edge) const { return reply<&Ko_EdgeTag::getEndVertex>(edge); }

// lowHigh needs room for two doubles, the lower bound first. Null fails before they are written.
QEBIResult VORNTolmBRepExporter::GetEdgeDomain(void* edge, double* lowHigh) {
    if (!edge) return VORN_E_FAIL;
    Gk_Domain const domain = reply<&Ko_EdgeTag::getDomain>(edge);
    lowHigh[0] = domain.low();
    lowHigh[1] = domain.high();
    return VORN_S_OK;
}

// The count passes true to edgesAt() and the lookup by index passes false; the questions by
// identifier keep to the same pairing.
int VORNTolmBRepExporter::GetNumberOfEdgesFromVertex(void* vertex) const {
    return vertex ? body_.edgesAt(*static_cast<Ko_VertexTag*>(vertex), true).count() : 0;
}
void* VORNTolmBRepExporter::GetEdgeFromVertexAt(void* vertex, int i) const {
    return vertex ? elementAt(body_.edgesAt(*static_cast<Ko_VertexTag*>(vertex), false), i) : nullptr;
}

// For null xyz stays as it was; a default point written there would look like a real one.
QEBIResult VORNTolmBRepExporter::GetPoint(void* vertex, double* xyz) {
    if (!vertex) return VORN_E_FAIL;
    VORNGetDoublesFromVORNPoint3D(reply<&Ko_VertexTag::getPoint>(vertex), xyz);
    return VORN_S_OK;
}

// Geometry

Gk_Surface3Handle VORNTolmBRepExporter::GetWrappedSurface(void* face) {
    // The handle itself goes out, without an identifier and without an entry among the answers
    // that GetFaceSurface keeps. The pcurve and the curve below are handed out the same way.
    return reply<&Ko_FaceTag::wrappedSurface>(face);
}
Gk_Surface3Handle VORNTolmBRepExporter::GetWrappedSurface2(void* face) {
    return reply<&Ko_FaceTag::wrappedSurface2>(face);
}
VORNCurve2DHandle VORNTolmBRepExporter::GetWrappedPCurve(void* coedge) {
    return reply<&Ko_CoedgeTag::wrappedPCurve>(coedge);
}
VORNCurve3DHandle VORNTolmBRepExporter::GetWrappedCurve(void* edge) { return reply<&Ko_EdgeTag::wrappedCurve>(edge); }
