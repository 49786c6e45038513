#pragma once

#include "platform/framework/base/text.h"
#include "platform/framework/base/options.h"
#include "platform/framework/documents/document.h"
#include "platform/framework/documents/import_machine.h"

#pragma GCC visibility push(default)

// The internal options of kernel documents, one pointer each.
//
// A pointer leads to the option manager's object at "/XTolm/" + name, so both doors open on one option. Names with a
// leading underscore stand there without it and with a capital: "/XTolm/TranslateAssemblyFeatures". An option that is not
// defined holds no value, which for some is not the same as off: optionValue() tells them apart. Tests may also set a
// pointer to null. What is set during a conversion holds for that one alone (VORNConverter).
class Ko_OptionDoc {
public:
    // false at load
    static inline VORNOption
        *AcceptBadData, *AcceptPCurvesForAnalytics, *AllSheetsInSingleBody, *AllowNonManiVertex, *ApproximateSurf,
        *AttachSrcFileUnitAsAttrib, *ChangeVertexGeom, *CheckAndFixG13dCrv, *CheckBody, *CheckConeAxisDirection,
        *CheckTolmTolerizeUsability, *ChkForSmallEdges, *ConicAsNUBS, *ConvertSpline, *CreateExactCurve,
        *CreateIntCurve, *CreateIntersectionCurve, *CreateSeparateWireBodies, *CreateSingleEdgeWires,
        *EnableDebugPrintfs, *EnableSurfaceSimplification, *ExportSplineOnly, *ExtendIfPCrvOutsideSrf,
        *FixBadSurfaceClosure, *FixCntrlPtCoincidence, *FixCrvSelfIntxn, *FixCtrlPtCoinOfPCurve, *FixCurveSense,
        *FixNullEdgeAtApex, *GetCorrectSurfaceSpan, *HealAssemBodiesAfterCompleteTranslation, *HealBody,
        *ImportMultipleFaces2DShellAsTrim, *ImportSingleFace2DShellAsTopology, *MakeBs3CrvPeriodic,
        *MakeG13dCrvAlways, *MergeC1Edges, *NeedAnalyticWhileSplining, *OutputAcornBodyAsVERTEX,
        *OverridePCurvesOnScarEdges, *PropEdgeReqd, *RepairGeometry, *RepairTrim, *ScaleBndBoxCnvrtToSpline,
        *SplineAsRational, *SplitAllNonG1ContinuousFaces, *SplitAtG1Disc, *SplitBody, *SplitEdgesAtPoles,
        *SplitPeriodic, *SplitPeriodicPreProcess, *TransferAttribute, *TransferLayer, *TransferOldIgesHuskAsAttribs,
        *TransferSelectionSets, *TranslateAllStates, *TranslateGroupAsAssemblies, *TranslateOldTolmGenericAttributes,
        *TrimAllEdgesAfterSplit, *TrimSurfsWithoutErr, *UnstitchNMEdge, *UnstitchNMVertex, *UseDefaultGeomImporter,
        *UseDifferentKnotTol, *UseNewApi, *UseSurfaceLimits, *_checkAndFixReverseBody, *_exportFreePoints,
        *_transferWorkPlanes, *_translateAssemblyFeatures;

    // false at load; one for each source format, one for each target format
    static inline VORNOption
        *HealBodyPostProcessIdeas, *HealBodyPostProcessIges, *HealBodyPostProcessInventor, *HealBodyPostProcessJT,
        *HealBodyPostProcessLorn, *HealBodyPostProcessPell, *HealBodyPostProcessProE, *HealBodyPostProcessPs,
        *HealBodyPostProcessStep, *HealBodyPostProcessUg, *HealBodyPostProcessVda, *PreprocessBodyPreProcessCompare,
        *PreprocessBodyPreProcessGeneric, *PreprocessBodyPreProcessIdeas, *PreprocessBodyPreProcessIges,
        *PreprocessBodyPreProcessLorn, *PreprocessBodyPreProcessPell, *PreprocessBodyPreProcessProperties,
        *PreprocessBodyPreProcessStep, *PreprocessBodyPreProcessVda;

    // true at load; for the first two, absent counts as on, too
    static inline VORNOption
        *EnableCurveSimplification, *SearchLayersThruMultipleLevels, *_setSpherePoleAndUVDir;

    // not defined at load: that, false and true all differ
    static inline VORNOption
        *PsetToPolyline;

    // 0 at load; the masks are 1 vertices, 2 edges, 4 faces (wire edges test 4)
    static inline VORNOption
        *DoSplineResurface, *TransferAttributePID, *TransferAttributePName;
    // 16 at load
    static inline VORNOption
        *_loopsRepairLimit;

    // 0.0 at load: off
    static inline VORNOption
        *PlaneBound, *RemoveSliverFaceTolerance, *RemoveSmallEdgeTolerance;
    // -1.0 at load: none
    static inline VORNOption
        *_fitTolForSplineApprox;
    // 0.001 at load
    static inline VORNOption
        *LinearityTolforG1;
    // not defined at load: a value changes the result
    static inline VORNOption
        *KnotTol, *TrimCurveGapTolerance;

    static inline Gk_ObsWraper ImportPhase, ImportSurfacePhase, ImportCurvePhase;    // progress observers, no options

    static void Reset();                                             // the state at load, for all of them

    // Gives a kernel document's option a value, whatever the document's translator is called; NoValue takes the option
    // away. A name that no option bears is set in the manager at "/XTolm/" + name. Representations call this whenever an
    // option of theirs is set.
    static void Bind(VORNDocument* document, VORNString const& name, VORNValue const& value);
};

#pragma GCC visibility pop
