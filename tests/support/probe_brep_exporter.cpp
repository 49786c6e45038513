/*
 * Passes queries on to the wrapped exporter through one funnel, ask, which can also act, fail or
 * answer in its place. The overrides after the macros give ask their own name as text and a lambda
 * with the real call, so the log, the call counts, the plans and the preset counts are keyed by
 * method name. A query is noted first, then beforeEach may refuse it, then due plans act or fail,
 * then a preset count may answer, and only after that is the inner exporter asked. The option
 * calls before the macros skip all this.
 */
#include "tests/support/probe_brep_exporter.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <utility>

// The base class gets the inner exporter's own document, so both work on the same one. inner is
// dereferenced here already and must not be null.
VORNProbeBRepExporter::VORNProbeBRepExporter(VORNBRepExporter* inner)
    : VORNBRepExporter(inner->GetDocument()), inner_(inner) {}

std::vector<std::string> const& VORNProbeBRepExporter::log() const { return log_; }

// Looks the name up without adding it, and a query never made gives 0. Calls that were refused or
// answered here count as well.
int VORNProbeBRepExporter::calls(std::string const& query) const {
    auto const found = calls_.find(query);
    return found == calls_.end() ? 0 : found->second;
}

// The null action is what marks a plan as a failure. Plans add up: two calls with nth 1 and 3 make
// the first and the third query from now fail. An nth of 0 or less works like 1.
void VORNProbeBRepExporter::failNext(std::string const& query, QEBIResult code, int nth) {
    plans_[query].push_back({nth, nullptr, code});
}

// An empty action would be taken for a failure plan, and the query would then answer VORN_S_OK
// without reaching the inner exporter.
void VORNProbeBRepExporter::actNext(std::string const& query, std::function<void()> action, int nth) {
    plans_[query].push_back({nth, std::move(action), VORN_S_OK});
}

// Changes the number only: the queries for single items still go to the inner exporter, with
// whatever index the caller derives from this count.
void VORNProbeBRepExporter::setCount(std::string const& query, int count) { counts_[query] = count; }

// Returns the first answer found on the way: that of beforeEach if it fails, the code of a due
// plan, the preset count, or what pass brings back from the inner exporter.
template <class Pass>
QEBIResult VORNProbeBRepExporter::ask(std::string const& query, Pass pass, int* count) {
    // Noted before anything can fail or throw, so refused queries show up in the log and in the
    // counts too.
    log_.push_back(query);
    ++calls_[query];
    // A refusal here comes before the plans are counted down, so a plan with one call to go still
    // waits for the next call of this query.
    if (QEBIResult const first = beforeEach ? beforeEach() : VORN_S_OK; !first.IsSuccess()) return first;

    // Due plans leave plans_ before any of them runs. An action may then plan more for the same
    // query without disturbing the loop below, and one that throws is already gone and does not
    // fire again.
    std::vector<Plan> due;
    // One call brings all the plans waiting on this query a step nearer: with 1 and 3 calls to go,
    // the first comes due now and the other is left with 2.
    std::erase_if(plans_[query], [&](Plan& plan) {
        if (--plan.callsToGo > 0) return false;
        due.push_back(std::move(plan));
        return true;
    });
    // Due plans run in the order they were made, and the first failure ends the loop. An action
    // planned before a failure for the same call still runs; one planned after it is dropped,
    // since it has left plans_ already.
    for (Plan const& plan : due) {
        if (plan.action)
            plan.action();
        else
            return plan.code;
    }

    // Looked up after the actions, so an action can set the count for the very query that it
    // interrupts.
    auto const set = counts_.find(query);
    // count is null for queries that come through ASK, so a preset under such a name has no
    // effect.
    if (!count || set == counts_.end()) return pass();
    *count = set->second;
    return VORN_S_OK;
}

// From here to ProcessUserOptions the calls go straight to the inner exporter: they are not
// logged, beforeEach does not run, and a plan under their names never comes due.
QEBIResult VORNProbeBRepExporter::InitializeOptions() { return inner_->InitializeOptions(); }
QEBIResult VORNProbeBRepExporter::GetOptions(VORNOptions*& options) { return inner_->GetOptions(options); }
QEBIResult VORNProbeBRepExporter::SetOption(VORNString const& name, VORNValue const& value) {
    return inner_->SetOption(name, value);
}
QEBIResult VORNProbeBRepExporter::GetOption(VORNString name, VORNOption*& option) {
    return inner_->GetOption(name, option);
}
QEBIResult VORNProbeBRepExporter::GetUserOption(VORNString const& name, VORNOption*& option) {
    return inner_->GetUserOption(name, option);
}
QEBIResult VORNProbeBRepExporter::ProcessUserOptions() { return inner_->ProcessUserOptions(); }

// Nobody asks about what the source could not name.
template <class... Arguments>
static void expect_subject(char const*, Arguments const&...) {}
// Chosen when the first argument after the name is a VORNIdentifier. Only that one is checked,
// because identifiers further on are outputs, which may be empty before the call.
template <class... Arguments>
static void expect_subject(char const* query, VORNIdentifier const& subject, Arguments const&...) {
    // An expectation, not an assertion: the test is marked as failed, but the query goes on as
    // usual.
    EXPECT_TRUE(subject.IsValid()) << query << " of nothing";
}

// The key is the method name as written here, so failNext needs exactly "GetBodyAt", for instance.
// __VA_OPT__ drops the comma for queries without arguments. The lambda captures by reference,
// which lets the inner exporter write straight into the caller's outputs. The macro makes two
// statements and returns, so it has to be the whole body of a method.
#define ASK(QUERY, ...)                                                                                                \
    expect_subject(#QUERY __VA_OPT__(, ) __VA_ARGS__);                                                                 \
    return ask(#QUERY, [&] { return inner_->QUERY(__VA_ARGS__); })
// Like ASK, but also passes the address of n so that a preset count can be written there. The
// counting method must therefore name its output n.
#define COUNT(QUERY, ...)                                                                                              \
    expect_subject(#QUERY, __VA_ARGS__);                                                                               \
    return ask(                                                                                                        \
        #QUERY, [&] { return inner_->QUERY(__VA_ARGS__); }, &n)

// Unlike the option calls above, this one goes through ask and can be logged and made to fail.
QEBIResult VORNProbeBRepExporter::GetRequiredOptions(VORNOptions& options) { ASK(GetRequiredOptions, options); }
// The caller receives the inner exporter's own attribute exporter, so what is asked of that object
// does not appear in this log.
QEBIResult VORNProbeBRepExporter::GetAttributeExporter(VORNAttributeExporter*& exporter) {
    ASK(GetAttributeExporter, exporter);
}
// With no argument at all, the empty overload of expect_subject is taken.
QEBIResult VORNProbeBRepExporter::DoPreProcess() { ASK(DoPreProcess); }
QEBIResult VORNProbeBRepExporter::DoPostProcess() { ASK(DoPostProcess); }
// As with attributes, the geometry queries made on the returned object bypass this probe.
QEBIResult VORNProbeBRepExporter::GetGeometryExporter(VORNGeometryExporter*& exporter) {
    ASK(GetGeometryExporter, exporter);
}
// With setCount("GetNumberOfBodies", 3) and a source of one body, n becomes 3 and the inner
// exporter is not asked.
QEBIResult VORNProbeBRepExporter::GetNumberOfBodies(int& n) { COUNT(GetNumberOfBodies, n); }
// The first argument is an index, so no subject is checked; body is the output.
QEBIResult VORNProbeBRepExporter::GetBodyAt(int i, Id& body) { ASK(GetBodyAt, i, body); }
QEBIResult VORNProbeBRepExporter::GetNumberOfFreeSurfaces(int& n) { COUNT(GetNumberOfFreeSurfaces, n); }
QEBIResult VORNProbeBRepExporter::GetFreeSurfaceAt(int i, Id& surface) { ASK(GetFreeSurfaceAt, i, surface); }
QEBIResult VORNProbeBRepExporter::GetNumberOfFreeCurves(int& n) { COUNT(GetNumberOfFreeCurves, n); }
QEBIResult VORNProbeBRepExporter::GetFreeCurveAt(int i, Id& curve) { ASK(GetFreeCurveAt, i, curve); }
QEBIResult VORNProbeBRepExporter::GetNumberOfFreePoints(int& n) { COUNT(GetNumberOfFreePoints, n); }
QEBIResult VORNProbeBRepExporter::GetFreePointAt(int i, Id& point) { ASK(GetFreePointAt, i, point); }
QEBIResult VORNProbeBRepExporter::PreProcessBody(Id const& body) { ASK(PreProcessBody, body); }
QEBIResult VORNProbeBRepExporter::PostProcessBody(Id const& body) { ASK(PostProcessBody, body); }
QEBIResult VORNProbeBRepExporter::GetNumberOfLumpsFromBody(Id const& body, int& n) {
    COUNT(GetNumberOfLumpsFromBody, body, n);
}
// Here the body is the subject and must be valid, while lump is still to be filled in.
QEBIResult VORNProbeBRepExporter::GetLumpFromBodyAt(Id const& body, int i, Id& lump) {
    ASK(GetLumpFromBodyAt, body, i, lump);
}
QEBIResult VORNProbeBRepExporter::GetNumberOfShellsFromBody(Id const& body, int& n) {
    COUNT(GetNumberOfShellsFromBody, body, n);
}
QEBIResult VORNProbeBRepExporter::GetShellFromBodyAt(Id const& body, int i, Id& shell) {
    ASK(GetShellFromBodyAt, body, i, shell);
}
QEBIResult VORNProbeBRepExporter::GetNumberOfWiresFromBody(Id const& body, int& n) {
    COUNT(GetNumberOfWiresFromBody, body, n);
}
QEBIResult VORNProbeBRepExporter::GetWireFromBodyAt(Id const& body, int i, Id& wire) {
    ASK(GetWireFromBodyAt, body, i, wire);
}
QEBIResult VORNProbeBRepExporter::GetNumberOfAcornsFromBody(Id const& body, int& n) {
    COUNT(GetNumberOfAcornsFromBody, body, n);
}
QEBIResult VORNProbeBRepExporter::GetAcornFromBodyAt(Id const& body, int i, Id& acorn) {
    ASK(GetAcornFromBodyAt, body, i, acorn);
}
QEBIResult VORNProbeBRepExporter::GetNumberOfFacesFromBody(Id const& body, int& n) {
    COUNT(GetNumberOfFacesFromBody, body, n);
}
QEBIResult VORNProbeBRepExporter::GetFaceFromBodyAt(Id const& body, int i, Id& face) {
    ASK(GetFaceFromBodyAt, body, i, face);
}
QEBIResult VORNProbeBRepExporter::GetNumberOfVolumesFromLump(Id const& lump, int& n) {
    COUNT(GetNumberOfVolumesFromLump, lump, n);
}
QEBIResult VORNProbeBRepExporter::GetVolumeFromLumpAt(Id const& lump, int i, Id& volume) {
    ASK(GetVolumeFromLumpAt, lump, i, volume);
}
QEBIResult VORNProbeBRepExporter::GetNumberOfShellsFromVolume(Id const& volume, int& n) {
    COUNT(GetNumberOfShellsFromVolume, volume, n);
}
QEBIResult VORNProbeBRepExporter::GetShellFromVolumeAt(Id const& volume, int i, Id& shell) {
    ASK(GetShellFromVolumeAt, volume, i, shell);
}
QEBIResult VORNProbeBRepExporter::GetNumberOfFacesFromShell(Id const& shell, int& n) {
    COUNT(GetNumberOfFacesFromShell, shell, n);
}
QEBIResult VORNProbeBRepExporter::GetFaceFromShellAt(Id const& shell, int i, Id& face) {
    ASK(GetFaceFromShellAt, shell, i, face);
}
QEBIResult VORNProbeBRepExporter::IsShellOpen(Id const& shell, bool& open) { ASK(IsShellOpen, shell, open); }
QEBIResult VORNProbeBRepExporter::GetNumberOfEdgesFromWire(Id const& wire, int& n) {
    COUNT(GetNumberOfEdgesFromWire, wire, n);
}
// The index comes by reference, as the base class has it, and is handed on as the same variable,
// so a change made by the inner exporter reaches the caller.
QEBIResult VORNProbeBRepExporter::GetEdgeFromWireAt(Id const& wire, int& i, Id& edge) {
    ASK(GetEdgeFromWireAt, wire, i, edge);
}
QEBIResult VORNProbeBRepExporter::GetNumberOfVerticesFromAcorn(Id const& acorn, int& n) {
    COUNT(GetNumberOfVerticesFromAcorn, acorn, n);
}
QEBIResult VORNProbeBRepExporter::GetVertexFromAcornAt(Id const& acorn, int& i, Id& vertex) {
    ASK(GetVertexFromAcornAt, acorn, i, vertex);
}
QEBIResult VORNProbeBRepExporter::GetFaceShellOrientation(Id const& face, bool& same) {
    ASK(GetFaceShellOrientation, face, same);
}
QEBIResult VORNProbeBRepExporter::GetFaceSurfaceOrientation(Id const& face, bool& same) {
    ASK(GetFaceSurfaceOrientation, face, same);
}
QEBIResult VORNProbeBRepExporter::GetFaceSurface(Id const& face, Id& surface) { ASK(GetFaceSurface, face, surface); }
// u and v are passed on untouched. When a plan fails the query, nothing is written to them.
QEBIResult VORNProbeBRepExporter::GetFaceSpan(Id const& face, double* u, double* v) { ASK(GetFaceSpan, face, u, v); }
QEBIResult VORNProbeBRepExporter::GetNumberOfLoopsFromFace(Id const& face, int& n) {
    COUNT(GetNumberOfLoopsFromFace, face, n);
}
QEBIResult VORNProbeBRepExporter::GetLoopFromFaceAt(Id const& face, int& i, Id& loop) {
    ASK(GetLoopFromFaceAt, face, i, loop);
}
QEBIResult VORNProbeBRepExporter::GetEdgeGeometryPreferenceFromFace(Id const& face,
                                                                    VORNEdgeGeometryPreference& preference) {
    ASK(GetEdgeGeometryPreferenceFromFace, face, preference);
}
QEBIResult VORNProbeBRepExporter::GetNumberOfCoedgesFromLoop(Id const& loop, int& n) {
    COUNT(GetNumberOfCoedgesFromLoop, loop, n);
}
QEBIResult VORNProbeBRepExporter::GetCoedgeFromLoopAt(Id const& loop, int& i, Id& coedge) {
    ASK(GetCoedgeFromLoopAt, loop, i, coedge);
}
QEBIResult VORNProbeBRepExporter::IsLoopDegenerate(Id const& loop, bool& degenerate) {
    ASK(IsLoopDegenerate, loop, degenerate);
}
QEBIResult VORNProbeBRepExporter::IsLoopOuter(Id const& loop, bool& outer) { ASK(IsLoopOuter, loop, outer); }
QEBIResult VORNProbeBRepExporter::GetFaceFromLoop(Id const& loop, Id& face) { ASK(GetFaceFromLoop, loop, face); }
QEBIResult VORNProbeBRepExporter::GetVertexFromDegenerateLoop(Id const& loop, Id& vertex) {
    ASK(GetVertexFromDegenerateLoop, loop, vertex);
}
QEBIResult VORNProbeBRepExporter::GetCoedgeEdgeOrientation(Id const& coedge, bool& same) {
    ASK(GetCoedgeEdgeOrientation, coedge, same);
}
QEBIResult VORNProbeBRepExporter::GetEdgeFromCoedge(Id const& coedge, Id& edge) {
    ASK(GetEdgeFromCoedge, coedge, edge);
}
QEBIResult VORNProbeBRepExporter::GetLoopFromCoedge(Id const& coedge, Id& loop) {
    ASK(GetLoopFromCoedge, coedge, loop);
}
QEBIResult VORNProbeBRepExporter::GetCoedgePCurve(Id const& coedge, Id& pcurve) {
    ASK(GetCoedgePCurve, coedge, pcurve);
}
QEBIResult VORNProbeBRepExporter::GetCoedgePCurveOrientation(Id const& coedge, bool& same) {
    ASK(GetCoedgePCurveOrientation, coedge, same);
}
QEBIResult VORNProbeBRepExporter::GetCoedgeDomain(Id const& coedge, double* lowHigh) {
    ASK(GetCoedgeDomain, coedge, lowHigh);
}
QEBIResult VORNProbeBRepExporter::GetCoedgePartner(Id const& coedge, Id& partner) {
    ASK(GetCoedgePartner, coedge, partner);
}
QEBIResult VORNProbeBRepExporter::GetNumberOfCoedgesFromEdge(Id const& edge, int& n) {
    COUNT(GetNumberOfCoedgesFromEdge, edge, n);
}
QEBIResult VORNProbeBRepExporter::GetCoedgeFromEdgeAt(Id const& edge, int& i, Id& coedge) {
    ASK(GetCoedgeFromEdgeAt, edge, i, coedge);
}
QEBIResult VORNProbeBRepExporter::GetEdgeStartVertex(Id const& edge, Id& vertex) {
    ASK(GetEdgeStartVertex, edge, vertex);
}
QEBIResult VORNProbeBRepExporter::GetEdgeEndVertex(Id const& edge, Id& vertex) { ASK(GetEdgeEndVertex, edge, vertex); }
QEBIResult VORNProbeBRepExporter::GetEdgeDomain(Id const& edge, double* lowHigh) { ASK(GetEdgeDomain, edge, lowHigh); }
QEBIResult VORNProbeBRepExporter::GetEdgeCurve(Id const& edge, Id& curve) { ASK(GetEdgeCurve, edge, curve); }
QEBIResult VORNProbeBRepExporter::GetEdgeCurveOrientation(Id const& edge, bool& same) {
    ASK(GetEdgeCurveOrientation, edge, same);
}
QEBIResult VORNProbeBRepExporter::GetVertexPoint(Id const& vertex, Id& point) { ASK(GetVertexPoint, vertex, point); }
// On a planned failure both outputs keep the values that the caller gave them.
QEBIResult VORNProbeBRepExporter::IsVertexPrecise(Id const& vertex, bool& precise, double& tolerance) {
    ASK(IsVertexPrecise, vertex, precise, tolerance);
}
QEBIResult VORNProbeBRepExporter::IsEdgePrecise(Id const& edge, bool& precise, double& tolerance) {
    ASK(IsEdgePrecise, edge, precise, tolerance);
}
QEBIResult VORNProbeBRepExporter::GetNumberOfEdgesFromVertex(Id const& vertex, int& n) {
    COUNT(GetNumberOfEdgesFromVertex, vertex, n);
}
QEBIResult VORNProbeBRepExporter::GetEdgeFromVertexAt(Id const& vertex, int& i, Id& edge) {
    ASK(GetEdgeFromVertexAt, vertex, i, edge);
}
// A planned failure stops the release from reaching the inner exporter, which then keeps what it
// holds.
QEBIResult VORNProbeBRepExporter::ReleaseGeometryOfTopology(Id const& topology, int kind) {
    ASK(ReleaseGeometryOfTopology, topology, kind);
}
QEBIResult VORNProbeBRepExporter::GetBoundingBox(Id const& entity, double* low, double* high) {
    ASK(GetBoundingBox, entity, low, high);
}
QEBIResult VORNProbeBRepExporter::GetBoundingBoxFromBody(Id const& body, double* low, double* high) {
    ASK(GetBoundingBoxFromBody, body, low, high);
}
QEBIResult VORNProbeBRepExporter::GetBoundingBoxFromShell(Id const& shell, double* low, double* high) {
    ASK(GetBoundingBoxFromShell, shell, low, high);
}
// If the query is refused here, count and data stay as the caller set them.
QEBIResult VORNProbeBRepExporter::GetIsoParameterLinesFromFace(Id const& face, bool constantU, int lines, int& count,
                                                               double*& data) {
    ASK(GetIsoParameterLinesFromFace, face, constantU, lines, count, data);
}
// data is a plain pointer, so no subject is checked. A refused call leaves it as it was.
QEBIResult VORNProbeBRepExporter::ReleaseIsoParameterLinesFromFace(double*& data) {
    ASK(ReleaseIsoParameterLinesFromFace, data);
}
// Keyed apart from GetFaceSurface: a plan for one does not touch the other.
QEBIResult VORNProbeBRepExporter::GetFaceSurfaceAnalytic(Id const& face, Id& surface) {
    ASK(GetFaceSurfaceAnalytic, face, surface);
}
