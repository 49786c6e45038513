#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "platform/framework/documents/brep_exporter.h"

#pragma GCC visibility push(default)

// For tests: hands every query on to another exporter, notes it, and fails or acts where it is told to.
//
// The importer walks it like any foreign source when its document's translator name differs from the target's.
class VORNProbeBRepExporter : public VORNBRepExporter {
public:
    // Only the bare pointer is kept, so the inner exporter has to outlive this object.
    explicit VORNProbeBRepExporter(VORNBRepExporter* inner);         // borrowed
    // A reference to the live log, which grows with later queries; copy it to compare before and
    // after.
    std::vector<std::string> const& log() const;                     // the queries made, in order
    // Takes the bare method name, such as "GetBodyAt". A misspelt name gives 0, just like a query
    // that was never made.
    int  calls(std::string const& query) const;
    // Counts from the moment of planning: after three calls of a query, nth = 2 strikes the fifth.
    // The inner exporter is not asked that time, and the plan is used up.
    void failNext(std::string const& query, QEBIResult code, int nth = 1);              // the nth call from now
    // Once the action returns, the query goes on and is answered as usual, unless a failure is due
    // at the same call.
    void actNext(std::string const& query, std::function<void()> action, int nth = 1);  // the action may throw
    // Holds for all later calls until it is set again, and works only for queries with an output
    // n.
    void setCount(std::string const& query, int count);              // what a counting query answers
    // Runs after the query has been noted, so log().back() names the query at hand. It is left out
    // when empty, and it does not run for the option calls that are merely forwarded.
    std::function<QEBIResult()> beforeEach;                          // query; it may throw, and a failure is the answer

    // These six option calls are handed on without a trace in the log.
    QEBIResult InitializeOptions() override;
    QEBIResult GetOptions(VORNOptions*& options) override;
    QEBIResult SetOption(VORNString const& name, VORNValue const& value) override;
    QEBIResult GetOption(VORNString name, VORNOption*& option) override;
    QEBIResult GetUserOption(VORNString const& name, VORNOption*& option) override;
    QEBIResult ProcessUserOptions() override;

    // what is logged:
    QEBIResult GetRequiredOptions(VORNOptions& options) override;
    QEBIResult GetAttributeExporter(VORNAttributeExporter*& exporter) override;
    QEBIResult DoPreProcess() override;
    QEBIResult DoPostProcess() override;
    QEBIResult GetGeometryExporter(VORNGeometryExporter*& exporter) override;
    // Queries that fill n are the ones that setCount can answer.
    QEBIResult GetNumberOfBodies(int& n) override;
    QEBIResult GetBodyAt(int i, Id& body) override;
    QEBIResult GetNumberOfFreeSurfaces(int& n) override;
    QEBIResult GetFreeSurfaceAt(int i, Id& surface) override;
    QEBIResult GetNumberOfFreeCurves(int& n) override;
    QEBIResult GetFreeCurveAt(int i, Id& curve) override;
    QEBIResult GetNumberOfFreePoints(int& n) override;
    QEBIResult GetFreePointAt(int i, Id& point) override;
    QEBIResult PreProcessBody(Id const& body) override;
    QEBIResult PostProcessBody(Id const& body) override;
    QEBIResult GetNumberOfLumpsFromBody(Id const& body, int& n) override;
    QEBIResult GetLumpFromBodyAt(Id const& body, int i, Id& lump) override;
    QEBIResult GetNumberOfShellsFromBody(Id const& body, int& n) override;
    QEBIResult GetShellFromBodyAt(Id const& body, int i, Id& shell) override;
    QEBIResult GetNumberOfWiresFromBody(Id const& body, int& n) override;
    QEBIResult GetWireFromBodyAt(Id const& body, int i, Id& wire) override;
    QEBIResult GetNumberOfAcornsFromBody(Id const& body, int& n) override;
    QEBIResult GetAcornFromBodyAt(Id const& body, int i, Id& acorn) override;
    QEBIResult GetNumberOfFacesFromBody(Id const& body, int& n) override;
    QEBIResult GetFaceFromBodyAt(Id const& body, int i, Id& face) override;
    QEBIResult GetNumberOfVolumesFromLump(Id const& lump, int& n) override;
    QEBIResult GetVolumeFromLumpAt(Id const& lump, int i, Id& volume) override;
    QEBIResult GetNumberOfShellsFromVolume(Id const& volume, int& n) override;
    QEBIResult GetShellFromVolumeAt(Id const& volume, int i, Id& shell) override;
    QEBIResult GetNumberOfFacesFromShell(Id const& shell, int& n) override;
    QEBIResult GetFaceFromShellAt(Id const& shell, int i, Id& face) override;
    QEBIResult IsShellOpen(Id const& shell, bool& open) override;
    QEBIResult GetNumberOfEdgesFromWire(Id const& wire, int& n) override;
    // This index is an int&, unlike that of GetFaceFromShellAt; the override must match the base
    // class exactly.
    QEBIResult GetEdgeFromWireAt(Id const& wire, int& i, Id& edge) override;
    QEBIResult GetNumberOfVerticesFromAcorn(Id const& acorn, int& n) override;
    QEBIResult GetVertexFromAcornAt(Id const& acorn, int& i, Id& vertex) override;
    QEBIResult GetFaceShellOrientation(Id const& face, bool& same) override;
    QEBIResult GetFaceSurfaceOrientation(Id const& face, bool& same) override;
    QEBIResult GetFaceSurface(Id const& face, Id& surface) override;
    QEBIResult GetFaceSpan(Id const& face, double* u, double* v) override;
    QEBIResult GetNumberOfLoopsFromFace(Id const& face, int& n) override;
    QEBIResult GetLoopFromFaceAt(Id const& face, int& i, Id& loop) override;
    QEBIResult GetEdgeGeometryPreferenceFromFace(Id const& face, VORNEdgeGeometryPreference& preference) override;
    QEBIResult GetNumberOfCoedgesFromLoop(Id const& loop, int& n) override;
    QEBIResult GetCoedgeFromLoopAt(Id const& loop, int& i, Id& coedge) override;
    QEBIResult IsLoopDegenerate(Id const& loop, bool& degenerate) override;
    QEBIResult IsLoopOuter(Id const& loop, bool& outer) override;
    QEBIResult GetFaceFromLoop(Id const& loop, Id& face) override;
    QEBIResult GetVertexFromDegenerateLoop(Id const& loop, Id& vertex) override;
    QEBIResult GetCoedgeEdgeOrientation(Id const& coedge, bool& same) override;
    QEBIResult GetEdgeFromCoedge(Id const& coedge, Id& edge) override;
    QEBIResult GetLoopFromCoedge(Id const& coedge, Id& loop) override;
    QEBIResult GetCoedgePCurve(Id const& coedge, Id& pcurve) override;
    QEBIResult GetCoedgePCurveOrientation(Id const& coedge, bool& same) override;
    QEBIResult GetCoedgeDomain(Id const& coedge, double* lowHigh) override;
    QEBIResult GetCoedgePartner(Id const& coedge, Id& partner) override;
    QEBIResult GetNumberOfCoedgesFromEdge(Id const& edge, int& n) override;
    QEBIResult GetCoedgeFromEdgeAt(Id const& edge, int& i, Id& coedge) override;
    QEBIResult GetEdgeStartVertex(Id const& edge, Id& vertex) override;
    QEBIResult GetEdgeEndVertex(Id const& edge, Id& vertex) override;
    QEBIResult GetEdgeDomain(Id const& edge, double* lowHigh) override;
    QEBIResult GetEdgeCurve(Id const& edge, Id& curve) override;
    QEBIResult GetEdgeCurveOrientation(Id const& edge, bool& same) override;
    QEBIResult GetVertexPoint(Id const& vertex, Id& point) override;
    QEBIResult IsVertexPrecise(Id const& vertex, bool& precise, double& tolerance) override;
    QEBIResult IsEdgePrecise(Id const& edge, bool& precise, double& tolerance) override;
    QEBIResult GetNumberOfEdgesFromVertex(Id const& vertex, int& n) override;
    QEBIResult GetEdgeFromVertexAt(Id const& vertex, int& i, Id& edge) override;
    QEBIResult ReleaseGeometryOfTopology(Id const& topology, int kind) override;
    QEBIResult GetBoundingBox(Id const& entity, double* low, double* high) override;
    QEBIResult GetBoundingBoxFromBody(Id const& body, double* low, double* high) override;
    QEBIResult GetBoundingBoxFromShell(Id const& shell, double* low, double* high) override;
    QEBIResult GetIsoParameterLinesFromFace(Id const& face, bool constantU, int lines, int& count, double*& data) override;
    QEBIResult ReleaseIsoParameterLinesFromFace(double*& data) override;
    QEBIResult GetFaceSurfaceAnalytic(Id const& face, Id& surface) override;

private:
    // callsToGo drops by one at each call of the query, and the plan comes due when it reaches 0.
    // An empty action means that code is the answer; otherwise code is not looked at. The plans
    // are built from brace lists, so the order of the fields matters.
    struct Plan { int callsToGo; std::function<void()> action; QEBIResult code; };
    // Defined in the .cpp file, so it can be used only there. count is given by counting queries
    // alone and shows where a preset goes.
    template <class Pass> QEBIResult ask(std::string const& query, Pass pass, int* count = nullptr);

    VORNBRepExporter*                        inner_;
    // One entry for each query that went through ask, repeats included.
    std::vector<std::string>                 log_;
    // calls_ holds how often each query was made, counts_ the preset answers; the two are
    // unrelated despite their names.
    std::map<std::string, int>               calls_, counts_;
    // Each list keeps the order of planning, which decides what happens first when several plans
    // fall on the same call.
    std::map<std::string, std::vector<Plan>> plans_;
};

#pragma GCC visibility pop
