/*
 * Keeps a fixed table of options whose values live in the option manager, with one static pointer
 * per option for conversions to read through. While the program loads, the table is written out
 * once and Bind is installed as the sink for option values. Bind then looks up each incoming name
 * in any of its spellings and stores the value through set; names that the table lacks go to the
 * manager under a path of their own. Reset restores the load values by the same route, which keeps
 * manager and pointers in step.
 */
#include "platform/connector/option_doc.h"

#include <cctype>
#include <string>
#include <string_view>
#include <unordered_map>

#include "platform/connector/tolm_document.h"
#include "platform/framework/base/events.h"
#include "platform/framework/base/option_names.h"
#include "platform/framework/documents/internal_options.h"

namespace {

// The second field is the address of the static pointer in Ko_OptionDoc, not its content, so that
// set can redirect it.
struct Option {
    char const* name; // as the pointer is spelt
    VORNOption** pointer;
    VORNValue atLoad;
};
// Stands for options that have no value at load. It must be defined before the table, which copies
// it while being constructed.
VORNValue const absent;

// clang-format off
#define OPTION(NAME, VALUE) Option{#NAME, &Ko_OptionDoc::NAME, VALUE}
// The macro makes both the name and the pointer from one token, so the two cannot drift apart. The
// literal's type decides the type of the value: 0.0 gives a real where 0 gives an integer.
Option const options[] = {
    OPTION(AcceptBadData, false), OPTION(AcceptPCurvesForAnalytics, false), OPTION(AllSheetsInSingleBody, false),
    OPTION(AllowNonManiVertex, false), OPTION(ApproximateSurf, false), OPTION(AttachSrcFileUnitAsAttrib, false),
    OPTION(ChangeVertexGeom, false), OPTION(CheckAndFixG13dCrv, false), OPTION(CheckBody, false),
    OPTION(CheckConeAxisDirection, false), OPTION(CheckTolmTolerizeUsability, false), OPTION(ChkForSmallEdges, false),
    OPTION(ConicAsNUBS, false), OPTION(ConvertSpline, false), OPTION(CreateExactCurve, false),
    OPTION(CreateIntCurve, false), OPTION(CreateIntersectionCurve, false), OPTION(CreateSeparateWireBodies, false),
    OPTION(CreateSingleEdgeWires, false), OPTION(EnableDebugPrintfs, false),
    OPTION(EnableSurfaceSimplification, false), OPTION(ExportSplineOnly, false),
    OPTION(ExtendIfPCrvOutsideSrf, false), OPTION(FixBadSurfaceClosure, false), OPTION(FixCntrlPtCoincidence, false),
    OPTION(FixCrvSelfIntxn, false), OPTION(FixCtrlPtCoinOfPCurve, false), OPTION(FixCurveSense, false),
    OPTION(FixNullEdgeAtApex, false), OPTION(GetCorrectSurfaceSpan, false),
    OPTION(HealAssemBodiesAfterCompleteTranslation, false), OPTION(HealBody, false),
    OPTION(ImportMultipleFaces2DShellAsTrim, false), OPTION(ImportSingleFace2DShellAsTopology, false),
    OPTION(MakeBs3CrvPeriodic, false), OPTION(MakeG13dCrvAlways, false), OPTION(MergeC1Edges, false),
    OPTION(NeedAnalyticWhileSplining, false), OPTION(OutputAcornBodyAsVERTEX, false),
    OPTION(OverridePCurvesOnScarEdges, false), OPTION(PropEdgeReqd, false), OPTION(RepairGeometry, false),
    OPTION(RepairTrim, false), OPTION(ScaleBndBoxCnvrtToSpline, false), OPTION(SplineAsRational, false),
    OPTION(SplitAllNonG1ContinuousFaces, false), OPTION(SplitAtG1Disc, false), OPTION(SplitBody, false),
    OPTION(SplitEdgesAtPoles, false), OPTION(SplitPeriodic, false), OPTION(SplitPeriodicPreProcess, false),
    OPTION(TransferAttribute, false), OPTION(TransferLayer, false), OPTION(TransferOldIgesHuskAsAttribs, false),
    OPTION(TransferSelectionSets, false), OPTION(TranslateAllStates, false),
    OPTION(TranslateGroupAsAssemblies, false), OPTION(TranslateOldTolmGenericAttributes, false),
    OPTION(TrimAllEdgesAfterSplit, false), OPTION(TrimSurfsWithoutErr, false), OPTION(UnstitchNMEdge, false),
    OPTION(UnstitchNMVertex, false), OPTION(UseDefaultGeomImporter, false), OPTION(UseDifferentKnotTol, false),
    OPTION(UseNewApi, false), OPTION(UseSurfaceLimits, false), OPTION(_checkAndFixReverseBody, false),
    OPTION(_exportFreePoints, false), OPTION(_transferWorkPlanes, false), OPTION(_translateAssemblyFeatures, false),
    OPTION(HealBodyPostProcessIdeas, false), OPTION(HealBodyPostProcessIges, false),
    OPTION(HealBodyPostProcessInventor, false), OPTION(HealBodyPostProcessJT, false),
    OPTION(HealBodyPostProcessLorn, false), OPTION(HealBodyPostProcessPell, false),
    OPTION(HealBodyPostProcessProE, false), OPTION(HealBodyPostProcessPs, false),
    OPTION(HealBodyPostProcessStep, false), OPTION(HealBodyPostProcessUg, false),
    OPTION(HealBodyPostProcessVda, false), OPTION(PreprocessBodyPreProcessCompare, false),
    OPTION(PreprocessBodyPreProcessGeneric, false), OPTION(PreprocessBodyPreProcessIdeas, false),
    OPTION(PreprocessBodyPreProcessIges, false), OPTION(PreprocessBodyPreProcessLorn, false),
    OPTION(PreprocessBodyPreProcessPell, false), OPTION(PreprocessBodyPreProcessProperties, false),
    OPTION(PreprocessBodyPreProcessStep, false), OPTION(PreprocessBodyPreProcessVda, false),
    OPTION(EnableCurveSimplification, true), OPTION(SearchLayersThruMultipleLevels, true),
    OPTION(_setSpherePoleAndUVDir, true),
    OPTION(PsetToPolyline, absent),
    OPTION(DoSplineResurface, 0), OPTION(TransferAttributePID, 0), OPTION(TransferAttributePName, 0),
    OPTION(_loopsRepairLimit, 16),
    OPTION(PlaneBound, 0.0), OPTION(RemoveSliverFaceTolerance, 0.0), OPTION(RemoveSmallEdgeTolerance, 0.0),
    OPTION(_fitTolForSplineApprox, -1.0),
    OPTION(LinearityTolforG1, 0.001),
    OPTION(KnotTol, absent), OPTION(TrimCurveGapTolerance, absent),
};
#undef OPTION
// clang-format on

// "_exportFreePoints" is "ExportFreePoints" in the option manager.
std::string manager_name(std::string name) {
    // Needs a name that is not empty, which holds for the table. "_loopsRepairLimit" loses its
    // underscore and becomes "LoopsRepairLimit"; "KnotTol" comes back unchanged.
    if (name.front() != '_') return name;
    name.erase(0, 1);
    name.front() = static_cast<char>(std::toupper(static_cast<unsigned char>(name.front())));
    return name;
}

VORNString path_of(std::string const& name) { return VORNInternalOptionManager::MakePath("XTolm", name.c_str()); }

// Every name that means one of the options: as in the manager, as spelt, and what importers and exporters call it.
std::unordered_map<std::string, Option const*> const& options_by_name() {
    // Built on the first call and only once, even when several threads arrive together. The stored
    // pointers stay valid because the table is static and constant.
    static auto const byName = [] {
        std::unordered_map<std::string, Option const*> names;
        // Enters both spellings, which are one and the same key when the name has no underscore.
        // The chained assignment is sound because references to map elements survive a rehash.
        for (Option const& option : options) names[option.name] = names[manager_name(option.name)] = &option;
        // at() throws if the table no longer has that name, whereas operator[] would quietly enter
        // a null option.
        names[VORNOptionName::Import_ExtendIfPCrvOutsideSrf] = names.at("ExtendIfPCrvOutsideSrf");
        names["PID"] = names.at("TransferAttributePID");
        names["PName"] = names.at("TransferAttributePName");
        return names;
    }();
    return byName;
}

// "HealBodyPostProcess|Step" means HealBodyPostProcessStep.
Option const* find(std::string name) {
    auto const& names = options_by_name();
    auto found = names.find(name);
    // The exact name goes first, then a copy without its first bar. In "HealBodyPostProcess|Step"
    // the bar is at index 19, and erasing one character there gives the name in the table. Without
    // a bar, find returns npos; min turns that into the length, where erase removes nothing
    // instead of throwing.
    if (found == names.end()) found = names.find(std::string(name).erase(std::min(name.find('|'), name.size()), 1));
    return found == names.end() ? nullptr : found->second;
}

// Bodies then get the standard repair. Nobody acts on the two that are known, but every conversion may bring them.
bool names_no_repair(std::string const& name) {
    // Meaningful only after find has failed, since "HealBodyPostProcess|Step" passes this test as
    // well. Bind keeps that order.
    return name.starts_with("HealBodyPostProcess|") && name != "HealBodyPostProcess|XTolm" &&
           name != VORNOptionName::HealBodyPostProcess_Ostrel;
}

// The pointer is written only where a test had changed it: conversions on other threads read it.
void set(Option const& option, VORNValue const& value) {
    // The value goes to the manager under the manager's spelling, and the object that comes back
    // is the one the static pointer has to lead to.
    VORNOption* const object = framework_detail::put_option(path_of(manager_name(option.name)), value);
    if (*option.pointer != object) *option.pointer = object;
}

// Makes the options at load, before anybody converts.
[[maybe_unused]] bool const loaded = [] {
    // Relies on the table being defined further up in this file and so constructed already. The
    // options exist before the sink is installed, so Bind cannot be called through it ahead of
    // them.
    Ko_OptionDoc::Reset();
    VORNRepresentation::optionSink = &Ko_OptionDoc::Bind;
    return true;
}();

} // namespace

void Ko_OptionDoc::Reset() {
    for (Option const& option : options) set(option, option.atLoad);
    // The three phases are not in the table, so the loop does not reach them. They end up sharing
    // one new wrapper.
    ImportPhase = ImportSurfacePhase = ImportCurvePhase = Gk_ObsWraper();
}

void Ko_OptionDoc::Bind(VORNDocument* document, VORNString const& name, VORNValue const& value) {
    // Options of other kinds of document are ignored, and so is a null document, for which the
    // cast gives null too.
    if (!dynamic_cast<VORNTolmDocument*>(document)) return;
    std::string const spelt = static_cast<char const*>(VORNStringAsciiCharUtil(name));
    if (Option const* option = find(spelt)) return set(*option, value);
    VORNString const path = path_of(spelt);
    // This has to be asked before put_option below fills the path; afterwards the option would be
    // found and the warning would not appear.
    if (names_no_repair(spelt) && !VORNInternalOptionManager::GetOption(path)) // once a conversion
        VORNWarningEvent::Fire("no repair is called \"%s\": bodies get the standard one", spelt.c_str());
    // Unknown names are kept too, under the path as spelt, without the change of underscore and
    // capital that set applies. No static pointer leads to them.
    framework_detail::put_option(path, value);
}
