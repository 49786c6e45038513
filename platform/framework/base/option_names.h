#pragma once

#pragma GCC visibility push(default)

// The names that options are set and looked up by. Where a value differs from its constant's name, the bare name is
// another option.
//
// What users can ask for comes first. A host adds it to the conversion:
//
//     converter.UserOptions().AddOption(VORNOptionName::Healing, true);
//
// All are off or 0 unless their line says otherwise.
struct VORNOptionName {
    // Import: what comes in. What a source lists as free surfaces, curves and points comes always

    // Bodies that are points. On by default. Free points of a kernel document are no bodies, and leave only when somebody asks
    // for this.
    static constexpr char const* TranslateFreePoints = "TranslateFreePoints";
    // Wires. On by default.
    static constexpr char const* TranslateFreeCurves = "TranslateFreeCurves";
    // Faces that belong to no lump. On by default.
    static constexpr char const* TranslateSheetBodies = "TranslateSheetBodies";
    // Each face of a solid comes alone.
    static constexpr char const* TranslateSolidAsSheets = "TranslateSolidAsSheets";
    // Names, colours, notes and the like.
    static constexpr char const* TranslateAttributes = "TranslateAttributes";
    // The source's persistent identifiers: of 1 vertices + 2 edges + 4 faces.
    static constexpr char const* TranslateAttributePID = "TranslateAttributePID";
    // Its persistent names, likewise.
    static constexpr char const* TranslateAttributePName = "TranslateAttributePName";
    static constexpr char const* TranslateLayersAndFilters = "TranslateLayersAndFilters";
    static constexpr char const* TranslateSelectionSets = "TranslateSelectionSets";
    // Groups don't come as groups.
    static constexpr char const* TranslateGroupAsAssemblies = "TranslateGroupAsAssemblies";
    // Noted for the source, which may bring unbounded planes.
    static constexpr char const* TranslateWorkPlanes = "TranslateWorkPlanes";
    // Cuts that an assembly makes through its parts are carried out.
    static constexpr char const* TranslateAssemblyFeatures = "TranslateAssemblyFeatures";
    // Point sets: true makes polylines of them and leaves other point bodies out, false makes groups of points; else they
    // are points.
    static constexpr char const* PsetToPolyline = "PsetToPolyline";
    // Bodies remember the source's unit.
    static constexpr char const* SourceUnitAsAttrib = "SourceUnitAsAttrib";
    // Sources of the products UG, GENERIC and MARROWAY: edges come as intersections of their surfaces.
    static constexpr char const* EnableProceduralGeometry = "EnableProceduralGeometry";

    // Import: how it is repaired

    // Bodies are healed, as their source format needs it.
    static constexpr char const* Healing = "Healing";
    // Noted for others, as "HealBodyPostProcess|Ostrel". No repair here asks for it.
    static constexpr char const* HealBodyPostProcess = "HealBodyPostProcess";
    // Faces from IGES stay even if they have no width.
    static constexpr char const* AcceptBadData = "AcceptBadData";
    // Vertices that are one are moved together, rather than become tolerant.
    static constexpr char const* ChangeVertexGeom = "ChangeVertexGeom";
    // B-spline curves lose corners that hardly turn.
    static constexpr char const* CheckAndFixG1ThreeDCrv = "CheckAndFixG1ThreeDCrv";
    // 1: B-spline surfaces that the kernel faults are made anew. 2: short ones are widened first.
    static constexpr char const* DoSplineResurface = "DoSplineResurface";
    // Noted for others: surfaces grow to their parameter curves. No conversion here makes them.
    static constexpr char const* ExtendSurfIfPCrvOutsideSrf = "ExtendSurfIfPCrvOutsideSrf";
    // Smoothly joined edges become one, in the repair for Pell.
    static constexpr char const* MergeC1Edges = "MergeC1Edges";
    // Trimming curves are cut at their corners.
    static constexpr char const* SplitAtG1Disc = "SplitAtG1Disc";
    // STEP sources: creased faces are split, whatever their surface.
    static constexpr char const* SplitAllNonG1ContinuousFaces = "SplitAllNonG1ContinuousFaces";
    // Inventor sources: wires and points stay, too.
    static constexpr char const* TranslateAllStates = "TranslateAllStates";

    // Export

    // Generic targets: vertices that part nothing go.
    static constexpr char const* CleanModel = "CleanModel";
    // IGES targets, and those without a preparation of their own: bodies leave as B-splines, which may be rational. Lorn, VDA
    // and Ideas always get B-splines. A ball becomes thousands of poles: with fewer, edges would lie beside their faces.
    static constexpr char const* ConvertSpline = "ConvertSpline";
    // Before bodies become B-splines without weights (the internal option ConicAsNUBS): B-spline surfaces that are planes or
    // their kin become these first.
    static constexpr char const* EnableSurfaceSimplification = "EnableSurfaceSimplification";
    // With it: curves that are lines or arcs, too. On by default.
    static constexpr char const* EnableCurveSimplification = "EnableCurveSimplification";
    // Closed faces and edges leave in pieces: to IGES and STEP, and whatever becomes B-splines.
    static constexpr char const* SplitPeriodic = "Preprocess/SplitPeriodic";
    // Lorn targets: B-splines remember the plane, cylinder or other form that they were.
    static constexpr char const* UseAnalyticSurfaceDef = "UseAnalyticSurfaceDef";

    // Both ways

    // Bodies are checked, and the host is told how many are sound.
    static constexpr char const* DoCheckTolmModel = "DoCheckTolmModel";
    // Surfaces keep their limits, and are not cut down to their faces.
    static constexpr char const* ExportUseSurfaceLimits = "ExportUseSurfaceLimits";
    // Names and looks are also looked for where old models have them. On by default when the source is a kernel document.
    static constexpr char const* TranslateOldTolmGenericAttributes = "TranslateOldTolmGenericAttributes";
    // Noted for others, as the next two.
    static constexpr char const* EnableWideCharacter = "Text/EnableWideCharacter";
    static constexpr char const* ElementNameOption = "ElementNameOption";
    static constexpr char const* SaveMode = "SaveMode";

    // internal options behind them
    static constexpr char const* CheckBody                  = "CheckBody";
    static constexpr char const* UseSurfaceLimits           = "UseSurfaceLimits";             // "/XTolm/UseSurfaceLimits" is read
    // internal options of the import
    static constexpr char const* HealBodyPostProcess_Ostrel         = "HealBodyPostProcess|Ostrel";
    static constexpr char const* Import_ExtendIfPCrvOutsideSrf      = "Import/ExtendIfPCrvOutsideSrf";
    static constexpr char const* Import_Mode_Solid_Point            = "Import/Mode/Solid/Point";
    static constexpr char const* Import_Mode_Solid_Wire             = "Import/Mode/Solid/Wire";
    static constexpr char const* Import_Mode_Solid_Trim             = "Import/Mode/Solid/Trim";
    static constexpr char const* Import_Mode_Solid_Tplgy            = "Import/Mode/Solid/Tplgy";
    static constexpr char const* Import_Mode_Solid_Tplgy_false_Trim = "Import/Mode/Solid/Tplgy/false/Trim";
    // set on every source exporter, or required of the target side
    static constexpr char const* ChkImprintCrvInterSection          = "ChkImprintCrvInterSection";
    static constexpr char const* ChkSeam                            = "ChkSeam";
    static constexpr char const* DefaultUnitFactor                  = "DefaultUnitFactor";
    static constexpr char const* Export_LumpSupported               = "Export/LumpSupported";
    static constexpr char const* Export_SmoothenPCurve              = "Export/SmoothenPCurve";
    static constexpr char const* ExposeDegeneracies                 = "ExposeDegeneracies";
    static constexpr char const* IgnoreInvalidfaces                 = "IgnoreInvalidfaces";
    static constexpr char const* Import_Preprocess_Split_PropEdge   = "Import/Preprocess/Split/PropEdge";
    static constexpr char const* Import_Preprocess_Split_SplineCnt  = "Import/Preprocess/Split/SplineCnt";
    static constexpr char const* PreProcessGenericData              = "PreProcessGenericData";
    static constexpr char const* PreprocessBodyPreProcess_XTolm     = "PreprocessBodyPreProcess|XTolm";
    static constexpr char const* Read_MergeWireDuplVertices         = "Read/MergeWireDuplVertices";
    static constexpr char const* ReadNonBlankedParts                = "ReadNonBlankedParts";
    static constexpr char const* ReadVisibleLayerOnly               = "ReadVisibleLayerOnly";
    static constexpr char const* SplitAnalytics_XTolm               = "SplitAnalytics|XTolm";
    static constexpr char const* SplitRingEdge                      = "SplitRingEdge";
    static constexpr char const* System_Read                        = "System/Read";
    static constexpr char const* VdaImport_Preprocess_Split         = "VdaImport/Preprocess/Split";
    static constexpr char const* WriteProcessor                     = "WriteProcessor";
    // paths of the internal option manager; absent until somebody sets them
    static constexpr char const* Lumet_Import_CallAtProductLevel     = "/Lumet/Import/CallAtProductLevel";
    static constexpr char const* Ostrel_Import_Explode_Class2Wires   = "/Ostrel/Import/Explode/Class2Wires";
    static constexpr char const* Ostrel_Import_Explode_Class3Wires   = "/Ostrel/Import/Explode/Class3Wires";
    static constexpr char const* XTolm_Export_Preprocess_CleanModel  = "/XTolm/Export/Preprocess/CleanModel";
    static constexpr char const* XTolm_TrimFace                      = "/XTolm/TrimFace";
    static constexpr char const* XTolm_UseAttributeImporter          = "/XTolm/UseAttributeImporter";
};

#pragma GCC visibility pop
