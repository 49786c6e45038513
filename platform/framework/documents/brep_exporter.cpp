/*
 * Supplies the answers for whatever a reader doesn't override, in two parallel interfaces: one on
 * identifiers, one on bare pointers. In the first, questions about the model answer VORN_E_DEFAULT
 * and leave their outputs untouched, except that the precision queries succeed and the body and
 * shell boxes go through the virtual GetBoundingBox. The second mostly returns plain values, so
 * its zero, false or null looks like a real answer. Neither interface calls the other: overriding
 * one leaves the other at its defaults. No state is kept here, so the order of calls matters only
 * to the overrides.
 */
#include "platform/framework/documents/brep_exporter.h"

#include "platform/framework/geometry/curves.h"
#include "platform/framework/geometry/surfaces.h"

VORNBRepExporter::VORNBRepExporter(VORNDocument* document) : VORNExportRepresentation(document) {}

VORNRepType const& VORNBRepExporter::GetType() const { return VornBRep; }

// The pointer isn't set to null here, so a caller has to initialise it or go by the result.
QEBIResult VORNBRepExporter::GetGeometryExporter(VORNGeometryExporter*&) { return VORN_E_DEFAULT; }
// The count isn't set to 0 either. A caller that loops up to n must start it at 0, as with the
// other counts by reference below.
QEBIResult VORNBRepExporter::GetNumberOfBodies(int&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetBodyAt(int, Id&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetNumberOfFreeSurfaces(int&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetFreeSurfaceAt(int, Id&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetNumberOfFreeCurves(int&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetFreeCurveAt(int, Id&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetNumberOfFreePoints(int&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetFreePointAt(int, Id&) { return VORN_E_DEFAULT; }
// Nothing is prepared here or undone in PostProcessBody, so an override of either has no need to
// call the base.
QEBIResult VORNBRepExporter::PreProcessBody(Id const&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::PostProcessBody(Id const&) { return VORN_E_DEFAULT; }
// Lumps, shells, wires, acorns and faces are separate questions, and none is derived from another:
// a reader that overrides only the lumps still leaves the face count of the body unanswered.
QEBIResult VORNBRepExporter::GetNumberOfLumpsFromBody(Id const&, int&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetLumpFromBodyAt(Id const&, int, Id&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetNumberOfShellsFromBody(Id const&, int&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetShellFromBodyAt(Id const&, int, Id&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetNumberOfWiresFromBody(Id const&, int&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetWireFromBodyAt(Id const&, int, Id&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetNumberOfAcornsFromBody(Id const&, int&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetAcornFromBodyAt(Id const&, int, Id&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetNumberOfFacesFromBody(Id const&, int&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetFaceFromBodyAt(Id const&, int, Id&) { return VORN_E_DEFAULT; }
// The identifier form has a volume level between lump and shell. A reader whose lumps hold shells
// directly has to present a volume for them, or the walk from the lump ends here.
QEBIResult VORNBRepExporter::GetNumberOfVolumesFromLump(Id const&, int&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetVolumeFromLumpAt(Id const&, int, Id&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetNumberOfShellsFromVolume(Id const&, int&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetShellFromVolumeAt(Id const&, int, Id&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetNumberOfFacesFromShell(Id const&, int&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetFaceFromShellAt(Id const&, int, Id&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::IsShellOpen(Id const&, bool&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetNumberOfEdgesFromWire(Id const&, int&) { return VORN_E_DEFAULT; }
// The index is an int reference from here on. An override that takes a plain int would be a
// different function, and this default would go on answering; the override keyword makes the
// compiler catch that.
QEBIResult VORNBRepExporter::GetEdgeFromWireAt(Id const&, int&, Id&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetNumberOfVerticesFromAcorn(Id const&, int&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetVertexFromAcornAt(Id const&, int&, Id&) { return VORN_E_DEFAULT; }
// The flag keeps whatever the caller put in it, so the caller's starting value decides what an
// unanswered orientation means. The same holds for the other orientation queries below.
QEBIResult VORNBRepExporter::GetFaceShellOrientation(Id const&, bool&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetFaceSurfaceOrientation(Id const&, bool&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetFaceSurface(Id const&, Id&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetFaceSpan(Id const&, double*, double*) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetNumberOfLoopsFromFace(Id const&, int&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetLoopFromFaceAt(Id const&, int&, Id&) { return VORN_E_DEFAULT; }
// Because the preference isn't written, a variable that the caller set to zero reads as
// PCurvesOnly, which is 0.
QEBIResult VORNBRepExporter::GetEdgeGeometryPreferenceFromFace(Id const&, VORNEdgeGeometryPreference&) {
    return VORN_E_DEFAULT;
}
QEBIResult VORNBRepExporter::GetNumberOfCoedgesFromLoop(Id const&, int&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetCoedgeFromLoopAt(Id const&, int&, Id&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::IsLoopDegenerate(Id const&, bool&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::IsLoopOuter(Id const&, bool&) { return VORN_E_DEFAULT; }
// The way up from a loop isn't worked out from GetLoopFromFaceAt; a reader that supports both
// directions has to keep them consistent itself.
QEBIResult VORNBRepExporter::GetFaceFromLoop(Id const&, Id&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetVertexFromDegenerateLoop(Id const&, Id&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetCoedgeEdgeOrientation(Id const&, bool&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetEdgeFromCoedge(Id const&, Id&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetLoopFromCoedge(Id const&, Id&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetCoedgePCurve(Id const&, Id&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetCoedgePCurveOrientation(Id const&, bool&) { return VORN_E_DEFAULT; }
// Not derived from GetEdgeDomain, even where coedge and edge run the same way.
QEBIResult VORNBRepExporter::GetCoedgeDomain(Id const&, double*) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetCoedgePartner(Id const&, Id&) { return VORN_E_DEFAULT; }
// Edges don't gather their coedges from the loops; the reader must supply this list itself if it
// is wanted.
QEBIResult VORNBRepExporter::GetNumberOfCoedgesFromEdge(Id const&, int&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetCoedgeFromEdgeAt(Id const&, int&, Id&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetEdgeStartVertex(Id const&, Id&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetEdgeEndVertex(Id const&, Id&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetEdgeDomain(Id const&, double*) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetEdgeCurve(Id const&, Id&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetEdgeCurveOrientation(Id const&, bool&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetVertexPoint(Id const&, Id&) { return VORN_E_DEFAULT; }

// Unlike its neighbours this one succeeds and writes both outputs. A reader whose vertices carry a
// tolerance must override it, or they are reported as exact.
QEBIResult VORNBRepExporter::IsVertexPrecise(Id const&, bool& precise, double& tolerance) {
    precise = true;
    tolerance = 0.0;
    return VORN_S_OK;
}

// Answered apart from the vertices: overriding IsVertexPrecise doesn't change what is said of
// edges.
QEBIResult VORNBRepExporter::IsEdgePrecise(Id const&, bool& precise, double& tolerance) {
    precise = true;
    tolerance = 0.0;
    return VORN_S_OK;
}

QEBIResult VORNBRepExporter::GetNumberOfEdgesFromVertex(Id const&, int&) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetEdgeFromVertexAt(Id const&, int&, Id&) { return VORN_E_DEFAULT; }
// Frees nothing, so a reader that allocates geometry for its answers must release it in an
// override.
QEBIResult VORNBRepExporter::ReleaseGeometryOfTopology(Id const&, int) { return VORN_E_DEFAULT; }
QEBIResult VORNBRepExporter::GetBoundingBox(Id const&, double*, double*) { return VORN_E_DEFAULT; }

// The call is virtual, so a reader that overrides GetBoundingBox alone has answered for bodies and
// shells too.
QEBIResult VORNBRepExporter::GetBoundingBoxFromBody(Id const& body, double* low, double* high) {
    return GetBoundingBox(body, low, high);
}

// A shell's identifier reaches the same GetBoundingBox as a body's. An override there has to tell
// the two apart if it computes their boxes differently.
QEBIResult VORNBRepExporter::GetBoundingBoxFromShell(Id const& shell, double* low, double* high) {
    return GetBoundingBox(shell, low, high);
}

// Count and data stay as they were, so after this answer the caller has no array to read.
QEBIResult VORNBRepExporter::GetIsoParameterLinesFromFace(Id const&, bool, int, int&, double*&) {
    return VORN_E_DEFAULT;
}
// Neither frees the array nor clears the pointer. A reader that allocates in
// GetIsoParameterLinesFromFace must override this as well, or the array leaks.
QEBIResult VORNBRepExporter::ReleaseIsoParameterLinesFromFace(double*&) { return VORN_E_DEFAULT; }
// Doesn't fall back on GetFaceSurface, so a caller that can do with any surface has to ask that
// one itself.
QEBIResult VORNBRepExporter::GetFaceSurfaceAnalytic(Id const&, Id&) { return VORN_E_DEFAULT; }

VORNDefaultBRepExporter::VORNDefaultBRepExporter(VORNDocument* document) : VORNBRepExporter(document) {}

// Null means that no copy was made, not that the original may be used in its place.
void* VORNDefaultBRepExporter::Copy(void*) { return nullptr; }
// The one yes among the plain answers of this class. A reader whose orientations can't be relied
// on has to override it with false.
bool VORNDefaultBRepExporter::IsSupplyingCorrectOrientations() { return true; }
QEBIResult VORNDefaultBRepExporter::Copy(VORNIdentifier const&, VORNIdentifier&) { return VORN_E_DEFAULT; }
// Overloads the identifier form by its arguments: GetNumberOfBodies() lands here,
// GetNumberOfBodies(n) in the base class. With 0 bodies a loop over them doesn't run, so GetBodyAt
// isn't reached.
int VORNDefaultBRepExporter::GetNumberOfBodies() const { return 0; }
void* VORNDefaultBRepExporter::GetBodyAt(int) const { return nullptr; }
// This and the next three are independent, and by default a body is of none of the four kinds. A
// reader that overrides one should make sure the others agree with it.
bool VORNDefaultBRepExporter::IsTopologyBody(void*) { return false; }
bool VORNDefaultBRepExporter::IsSheetBody(void*) { return false; }
bool VORNDefaultBRepExporter::IsWireBody(void*) { return false; }
bool VORNDefaultBRepExporter::IsVertexBody(void*) { return false; }
int VORNDefaultBRepExporter::GetNumberOfLumpsFromBody(void*) const { return 0; }
void* VORNDefaultBRepExporter::GetLumpFromBodyAt(void*, int) const { return nullptr; }
int VORNDefaultBRepExporter::GetNumberOfFacesFromBody(void*) const { return 0; }
void* VORNDefaultBRepExporter::GetFaceFromBodyAt(void*, int) const { return nullptr; }
void* VORNDefaultBRepExporter::GetEdgeFromBodyAt(void*, int) const { return nullptr; }
int VORNDefaultBRepExporter::GetNumberOfEdgesFromBody(void*) const { return 0; }
void* VORNDefaultBRepExporter::GetShellFromLumpAt(void*, int) const { return nullptr; }
// Here shells hang on the lump directly, without the volume level of the identifier form.
int VORNDefaultBRepExporter::GetNumberOfShellsFromLump(void*) const { return 0; }
bool VORNDefaultBRepExporter::IsLumpSolid(void*) { return false; }
void* VORNDefaultBRepExporter::GetFaceFromShellAt(void*, int) const { return nullptr; }
int VORNDefaultBRepExporter::GetNumberOfFacesFromShell(void*) const { return 0; }
// A plain bool can't say that the question is unanswered: without an override, each face is
// reported as false, while the identifier form leaves the flag alone.
bool VORNDefaultBRepExporter::HasSurfaceSameSense(void*) { return false; }
void* VORNDefaultBRepExporter::GetLoopFromFaceAt(void*, int) const { return nullptr; }
int VORNDefaultBRepExporter::GetNumberOfLoopsFromFace(void*) const { return 0; }
// The handle comes back empty, so callers must test it before they use the surface.
// GetWrappedSurface2 is answered separately and doesn't forward to this one.
Gk_Surface3Handle VORNDefaultBRepExporter::GetWrappedSurface(void*) { return {}; }
Gk_Surface3Handle VORNDefaultBRepExporter::GetWrappedSurface2(void*) { return {}; }
QEBIResult VORNDefaultBRepExporter::GetFaceSpan(void*, double*, double*) { return VORN_E_DEFAULT; }
void* VORNDefaultBRepExporter::GetCoedgeFromLoopAt(void*, int) const { return nullptr; }
int VORNDefaultBRepExporter::GetNumberOfCoedgesFromLoop(void*) const { return 0; }
bool VORNDefaultBRepExporter::IsLoopDegenerate(void*) { return false; }
bool VORNDefaultBRepExporter::IsLoopOuter(void*) { return false; }
void* VORNDefaultBRepExporter::GetVertexFromLoop(void*) { return nullptr; }
void* VORNDefaultBRepExporter::GetFaceFromLoop(void*) { return nullptr; }
// False for each coedge unless overridden, so a reader that supplies coedges has to supply their
// sense too.
bool VORNDefaultBRepExporter::GetCoedgeEdgeSense(void*) { return false; }
void* VORNDefaultBRepExporter::GetEdgeFromCoedge(void*) const { return nullptr; }
void* VORNDefaultBRepExporter::GetLoopFromCoedge(void*) { return nullptr; }
// An empty handle stands for a coedge without a curve in the face's parameters; test it before
// use.
VORNCurve2DHandle VORNDefaultBRepExporter::GetWrappedPCurve(void*) { return {}; }
void* VORNDefaultBRepExporter::GetCoedgePartner(void*) { return nullptr; }
void* VORNDefaultBRepExporter::GetCoedgeFromEdgeAt(void*, int) const { return nullptr; }
int VORNDefaultBRepExporter::GetNumberOfCoedgesFromEdge(void*) const { return 0; }
void* VORNDefaultBRepExporter::GetEdgeStartVertex(void*) const { return nullptr; }
void* VORNDefaultBRepExporter::GetEdgeEndVertex(void*) const { return nullptr; }
// Both numbers of the domain stay unwritten, so only the result tells whether they can be read.
QEBIResult VORNDefaultBRepExporter::GetEdgeDomain(void*, double*) { return VORN_E_DEFAULT; }
VORNCurve3DHandle VORNDefaultBRepExporter::GetWrappedCurve(void*) { return {}; }
QEBIResult VORNDefaultBRepExporter::GetPoint(void*, double*) { return VORN_E_DEFAULT; }
void* VORNDefaultBRepExporter::GetEdgeFromVertexAt(void*, int) const { return nullptr; }
int VORNDefaultBRepExporter::GetNumberOfEdgesFromVertex(void*) const { return 0; }
// Not the count of GetNumberOfFacesFromBody: trimmed faces are a list of their own, and overriding
// the ordinary faces leaves this one empty.
int VORNDefaultBRepExporter::GetNumberOfTrimFacesFromBody(void*) const { return 0; }
void* VORNDefaultBRepExporter::GetTrimFaceFromBodyAt(void*, int) const { return nullptr; }
void* VORNDefaultBRepExporter::GetTrimLoopFromFaceAt(void*, int) const { return nullptr; }
int VORNDefaultBRepExporter::GetNumberOfTrimLoopsFromFace(void*) const { return 0; }
// 0 is neither VORNCurvePreferenceWithCoedge (1) nor VORNCurvePreferenceNone (2), so a caller can
// tell that no preference was given. The form below says so by its result instead.
int VORNDefaultBRepExporter::GetTrimCurvePreference(void*) { return 0; }
QEBIResult VORNDefaultBRepExporter::GetTrimCurvePreference(void*, VORNCurvePreference&) { return VORN_E_DEFAULT; }
void* VORNDefaultBRepExporter::GetWireEdgeFromBodyAt(void*, int) const { return nullptr; }
// Wire edges and free vertices are also lists of their own, not picked out of the edges that
// GetEdgeFromBodyAt gives.
int VORNDefaultBRepExporter::GetNumberOfWireEdgesFromBody(void*) const { return 0; }
void* VORNDefaultBRepExporter::GetFreeVertexFromBodyAt(void*, int) const { return nullptr; }
int VORNDefaultBRepExporter::GetNumberOfFreeVerticesFromBody(void*) const { return 0; }
QEBIResult VORNDefaultBRepExporter::GetIsoParameterLinesDataFromFace(void*, bool, int, int&, double*&) {
    return VORN_E_DEFAULT;
}
// Override it together with GetIsoParameterLinesDataFromFace, and free in the way that one
// allocates; by default the pointer is left as it is.
QEBIResult VORNDefaultBRepExporter::ReleaseIsoParameterLinesDataFromFace(double*&) { return VORN_E_DEFAULT; }
// The identifier isn't set to 0, so callers must look at the result before they use it.
QEBIResult VORNDefaultBRepExporter::GetPersistentIdentifier(void*, unsigned long&) const { return VORN_E_DEFAULT; }
