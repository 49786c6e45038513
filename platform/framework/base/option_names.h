#pragma once

#pragma GCC visibility push(default)

// The names that options are set and looked up by. Where a value differs from its constant's name, the bare name is
// another option.
struct VORNOptionName {
    // user options, and internal ones of the same name
    static constexpr char const* AcceptBadData              = "AcceptBadData";
    static constexpr char const* ChangeVertexGeom           = "ChangeVertexGeom";
    static constexpr char const* CheckBody                  = "CheckBody";
    static constexpr char const* CleanModel                 = "CleanModel";
    static constexpr char const* DoSplineResurface          = "DoSplineResurface";
    static constexpr char const* ElementNameOption          = "ElementNameOption";
    static constexpr char const* EnableProceduralGeometry   = "EnableProceduralGeometry";
    static constexpr char const* EnableWideCharacter        = "Text/EnableWideCharacter";
    static constexpr char const* MergeC1Edges               = "MergeC1Edges";
    static constexpr char const* SourceUnitAsAttrib         = "SourceUnitAsAttrib";
    static constexpr char const* SplitPeriodic              = "Preprocess/SplitPeriodic";
    static constexpr char const* TranslateAttributePID      = "TranslateAttributePID";
    static constexpr char const* TranslateAttributePName    = "TranslateAttributePName";
    static constexpr char const* TranslateAttributes        = "TranslateAttributes";
    static constexpr char const* TranslateFreePoints        = "TranslateFreePoints";
    static constexpr char const* TranslateGroupAsAssemblies = "TranslateGroupAsAssemblies";
    static constexpr char const* TranslateLayersAndFilters  = "TranslateLayersAndFilters";
    static constexpr char const* TranslateSelectionSets     = "TranslateSelectionSets";
    static constexpr char const* UseAnalyticSurfaceDef      = "UseAnalyticSurfaceDef";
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
