#pragma once

#include "platform/framework/base/text.h"
#include "platform/framework/base/options.h"
#include "platform/framework/documents/document.h"
#include "platform/framework/documents/import_machine.h"

#pragma GCC visibility push(default)

// The internal options of kernel documents, one pointer each. Users' options are mapped to them (option_names.h).
//
// A pointer leads to the option manager's object at "/XTolm/" + name, so both doors open on one option. Names with a
// leading underscore stand there without it and with a capital: "/XTolm/TranslateAssemblyFeatures". An option that is not
// defined holds no value, which for some is not the same as off: optionValue() tells them apart. Tests may also set a
// pointer to null. What is set during a conversion holds for that one alone (VORNConverter).
class Ko_OptionDoc {
public:
    // Switches, off at load
    static inline VORNOption
        *AcceptBadData,                             // a surface that can't be made is no error, and the IGES repair keeps faces without width
        *AcceptPCurvesForAnalytics,                 // planes and their kin keep the source's parameter curves, too
        *AllSheetsInSingleBody,                     // the trimmed faces of an import make one body, not one each
        *AllowNonManiVertex,                        // coincident vertices merge even if solids then touch in a point
        *ApproximateSurf,                           // swept and spun lines become planes and cones where they can
        *AttachSrcFileUnitAsAttrib,                 // bodies remember the source's unit
        *ChangeVertexGeom,                          // coincident vertices are moved together, rather than become tolerant
        *CheckAndFixG13dCrv,                        // B-spline curves lose corners that hardly turn
        *CheckBody,                                 // bodies are checked, and the host is told how many are sound
        *CheckConeAxisDirection,                    // cylinders and cones run round their axis as the source's do
        *CheckTolmTolerizeUsability,                // edges become tolerant the kernel's newer way
        *ChkForSmallEdges,                          // closed faces are not split where that leaves a tiny edge
        *ConicAsNUBS,                               // what becomes a B-spline becomes a non-rational one
        *ConvertSpline,                             // bodies leave as B-splines
        *CreateExactCurve,                          // edges lie exactly where their faces meet
        *CreateIntCurve,                            // B-spline edges know the surfaces on which they lie
        *CreateIntersectionCurve,                   // edges are made by intersecting the surfaces that the source names
        *CreateSeparateWireBodies,                  // wires that don't hang together become a body each
        *CreateSingleEdgeWires,                     // each wire edge becomes a wire of its own
        *EnableDebugPrintfs,                        // diagnostic lines, for the developer
        *EnableSurfaceSimplification,               // before ConicAsNUBS: B-splines that are planes or their kin become these
        *ExportSplineOnly,                          // surfaces answer as B-splines, whatever they are
        *ExtendIfPCrvOutsideSrf,                    // for siblings: surfaces grow to their parameter curves
        *FixBadSurfaceClosure,                      // B-spline surfaces whose seam nearly closes are closed
        *FixCntrlPtCoincidence,                     // control points that coincide are spread
        *FixCrvSelfIntxn,                           // curves lose loops in which they run back through themselves
        *FixCtrlPtCoinOfPCurve,                     // the same as FixCntrlPtCoincidence, for parameter curves
        *FixCurveSense,                             // wire edges that run against their curve are turned
        *FixNullEdgeAtApex,                         // the edges around a faulty cone apex get exact curves
        *GetCorrectSurfaceSpan,                     // for the source: surfaces come as wide as they are there
        *HealAssemBodiesAfterCompleteTranslation,   // an assembly's bodies are healed once all of it is there
        *HealBody,                                  // bodies are healed after their import
        *ImportMultipleFaces2DShellAsTrim,          // a sheet of several faces comes as trimmed faces
        *ImportSingleFace2DShellAsTopology,         // a sheet of one face comes with its topology, not as a trimmed face
        *MakeBs3CrvPeriodic,                        // B-spline curves whose ends meet smoothly are marked periodic
        *MakeG13dCrvAlways,                         // with CheckAndFixG13dCrv: curves without a corner, too
        *MergeC1Edges,                              // smoothly joined edges become one, in the Pell repair
        *NeedAnalyticWhileSplining,                 // for Lorn: B-splines remember the plane or other form that they were
        *OutputAcornBodyAsVERTEX,                   // point bodies become free vertices
        *OverridePCurvesOnScarEdges,                // edges with the same face on both sides get new parameter curves
        *PropEdgeReqd,                              // standard repair: closed B-spline faces are split
        *RepairGeometry,                            // VDA repair: forms of curves and surfaces are mended first
        *RepairTrim,                                // trimming curves are repaired: gaps, overlaps, directions
        *ScaleBndBoxCnvrtToSpline,                  // faces become B-splines one by one, with a margin round each
        *SplineAsRational,                          // rational B-splines may leave as they are
        *SplitAllNonG1ContinuousFaces,              // STEP repair: creased faces are split also where the surface is exact
        *SplitAtG1Disc,                             // trimming curves are cut at their corners
        *SplitBody,                                 // with SplitPeriodicPreProcess: for Pell, too
        *SplitEdgesAtPoles,                         // edges that run over a pole are split there
        *SplitPeriodic,                             // as SplitBody; with ScaleBndBoxCnvrtToSpline closed faces are split first
        *SplitPeriodicPreProcess,                   // closed faces and edges leave in pieces for IGES, STEP and as B-splines
        *TransferAttribute,                         // names, colours, notes and the like
        *TransferLayer,                             // layers and layer filters
        *TransferOldIgesHuskAsAttribs,              // attributes of the old IGES family become those of today
        *TransferSelectionSets,                     // selection sets
        *TranslateAllStates,                        // Inventor repair: wires and points stay
        *TranslateGroupAsAssemblies,                // groups don't come as groups
        *TranslateOldTolmGenericAttributes,         // names and looks are also looked for where old models have them
        *TrimAllEdgesAfterSplit,                    // split edges keep no more of their curve than they cover
        *TrimSurfsWithoutErr,                       // sound surfaces are cut down to their faces, too
        *UnstitchNMEdge,                            // bodies are taken apart at edges where more than two faces meet
        *UnstitchNMVertex,                          // bodies are taken apart at points where they merely touch
        *UseDefaultGeomImporter,                    // geometry comes through the plain geometry importer
        *UseDifferentKnotTol,                       // KnotTol tells which knots are one
        *UseNewApi,                                 // an offset surface that the kernel faults is made anew
        *UseSurfaceLimits,                          // surfaces keep their limits, and are not cut down to their faces
        *_checkAndFixReverseBody,                   // solids that are inside out are turned
        *_exportFreePoints,                         // free points leave, too
        *_transferWorkPlanes,                       // for the source: unbounded work planes are wanted
        *_translateAssemblyFeatures;                // cuts that an assembly makes through its parts are carried out

    // Off at load. HealBodyPostProcess... names the source format whose repairs an import takes (none: the standard
    // repair), PreprocessBodyPreProcess... the target format for which an export prepares.
    static inline VORNOption
        *HealBodyPostProcessIdeas, *HealBodyPostProcessIges, *HealBodyPostProcessInventor, *HealBodyPostProcessJT,
        *HealBodyPostProcessLorn, *HealBodyPostProcessPell, *HealBodyPostProcessProE, *HealBodyPostProcessPs,
        *HealBodyPostProcessStep, *HealBodyPostProcessUg, *HealBodyPostProcessVda, *PreprocessBodyPreProcessCompare,
        *PreprocessBodyPreProcessGeneric, *PreprocessBodyPreProcessIdeas, *PreprocessBodyPreProcessIges,
        *PreprocessBodyPreProcessLorn, *PreprocessBodyPreProcessPell, *PreprocessBodyPreProcessProperties,
        *PreprocessBodyPreProcessStep, *PreprocessBodyPreProcessVda;

    // Switches, on at load; for the first two, absent counts as on, too
    static inline VORNOption
        *EnableCurveSimplification,                 // with EnableSurfaceSimplification: curves that are lines or arcs, too
        *SearchLayersThruMultipleLevels,            // what has no layer is on its owner's
        *_setSpherePoleAndUVDir;                    // spheres take over the source's pole and directions

    // Not defined at load: that, false and true all differ
    static inline VORNOption
        *PsetToPolyline;                            // point sets become polylines; false: groups of points; not defined: points

    // 0 at load; the masks are 1 vertices, 2 edges, 4 faces (wire edges test 4)
    static inline VORNOption
        *DoSplineResurface,                         // 1: faulty B-spline surfaces are made anew; 2: after widening
        *TransferAttributePID,                      // persistent identifiers of these kinds come along
        *TransferAttributePName;                    // persistent names of these kinds come along

    // 16 at load
    static inline VORNOption
        *_loopsRepairLimit;                         // faces with more loops get no seam

    // Lengths, 0.0 at load: off
    static inline VORNOption
        *PlaneBound,                                // planes reach from 0 to this both ways
        *RemoveSliverFaceTolerance,                 // faces narrower than this go
        *RemoveSmallEdgeTolerance;                  // edges shorter than this go, before a body leaves

    // -1.0 at load: none
    static inline VORNOption
        *_fitTolForSplineApprox;                    // approximations are to be as close as this

    // 0.001 at load
    static inline VORNOption
        *LinearityTolforG1;                         // how much a corner may turn and still be none, for CheckAndFixG13dCrv

    // Not defined at load: a value changes the result
    static inline VORNOption
        *KnotTol,                                   // knots nearer than this are one, with UseDifferentKnotTol
        *TrimCurveGapTolerance;                     // a trimming curve whose own ends lie nearer than this is closed

    static inline Gk_ObsWraper ImportPhase, ImportSurfacePhase, ImportCurvePhase;    // progress observers, no options

    static void Reset();                                             // the state at load, for all of them

    // Gives a kernel document's option a value, whatever the document's translator is called; NoValue takes the option
    // away. A name that no option bears is set in the manager at "/XTolm/" + name. Representations call this whenever an
    // option of theirs is set.
    static void Bind(VORNDocument* document, VORNString const& name, VORNValue const& value);
};

#pragma GCC visibility pop
