// The options that an exporter and the kernel get for a conversion.

#include "model/ko_doctag.h"

#include "foundation/options.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/option_names.h"
#include "platform/framework/documents/document.h"
#include "platform/framework/documents/representation.h"
#include "platform/kernel/runtime/options.h"

namespace {

using Name = VORNOptionName;

// One row of the tables below. VORNValue lets a single table mix switches, numbers and text.
struct Setting {
    char const* name;
    VORNValue value;
};

// Empty without a document, and for one that does not know.
VORNString productOf(VORNExportRepresentation const& exporter) {
    VORNString product;
    if (VORNDocument* const document = exporter.GetDocument()) document->GetProductIdentifier(product);
    return product;
}

// Yes only if the option exists, can be read as a bool and is true. An absent or unreadable one
// counts as no, and the exporter then keeps the plain table of settings.
bool wantsProceduralGeometry(VORNExportRepresentation& exporter) {
    VORNOption const* const option = userOption(exporter, Name::EnableProceduralGeometry);
    bool wanted = false;
    return option && option->GetValue(wanted).IsSuccess() && wanted;
}

// Changes the option object itself, so whoever reads that same object sees it on, not just one
// exporter. Null is passed over.
void switchOn(VORNOption* option) {
    if (option) option->SetValue(true);
}

// Edges then come as intersections of their surfaces, which therefore must reach as far as the source's do.
void keepProceduralGeometry(VORNExportRepresentation& exporter) {
    exporter.SetOption("SplitPeriodic", false);
    exporter.SetOption("UseGenericPCurves", false);
    exporter.SetOption("CreateIntersectionCurve", true);
    // The line above reaches the exporter's setting by name; Ko_OptionDoc holds an option object
    // of its own, which has to be switched on as well.
    switchOn(Ko_OptionDoc::CreateIntersectionCurve);
    switchOn(Ko_OptionDoc::GetCorrectSurfaceSpan);
}

void setKernelOption(char const* name, VORNOption const* option) {
    option_header* const kernelOption = find_option(name);
    // If either is missing, the kernel keeps its present value: an absent option does not mean
    // off.
    if (!option || !kernelOption) return;
    bool on = false;
    option->GetValue(on);
    kernelOption->set(on ? 1 : 0);
}

} // namespace

// The table goes in first and the changes for procedural geometry after it, because they overwrite
// part of it. A null exporter is the one case that returns a failure.
QEBIResult Ko_DocumentTag::SetExporterOptions(VORNExportRepresentation* exporter) {
    if (!exporter) return VORN_E_FAIL;
    Setting const settings[] = {
        {"ExportPcurveAsPcurve", false},
        {"ExportBlendAsBlend", false},
        {Name::Export_LumpSupported, false},
        {Name::System_Read, true},
        {Name::Export_SmoothenPCurve, false},
        {"UsePCurvesOnSurfaceType", 2},
        {"ShareGeometry", true},
        {"ShareTopology", false},
        {Name::Read_MergeWireDuplVertices, false},
        {"OptionProductID", false},
        {Name::VdaImport_Preprocess_Split, false},
        {Name::SplitAnalytics_XTolm, false},
        {Name::Import_Preprocess_Split_PropEdge, true},
        {Name::ChkSeam, false},
        {Name::SplitRingEdge, false},
        {Name::Import_Preprocess_Split_SplineCnt, true},
        {Name::ChkImprintCrvInterSection, false},
        {Name::IgnoreInvalidfaces, true},
        {"ReadProcessor", "TOLM"},
        {Name::ReadVisibleLayerOnly, true},
        {Name::ReadNonBlankedParts, true},
        {Name::PreProcessGenericData, true},
        {Name::ExposeDegeneracies, true},
        {"SplitinBothParams", false},
        {"CheckOffsetBeforeTrimming", true},
        {Name::PreprocessBodyPreProcess_XTolm, true},
    };
    for (Setting const& setting : settings) exporter->SetOption(setting.name, setting.value);

    if (!wantsProceduralGeometry(*exporter)) return VORN_S_OK;
    VORNString const product = productOf(*exporter);
    // Has to follow the loop, which sets this option to true. The product tested here ends with
    // false and also gets keepProceduralGeometry; the other two named below get only the latter,
    // and any further product keeps the table as it is.
    if (product.equals("UG")) exporter->SetOption(Name::PreProcessGenericData, false);
    if (product.equals("UG") || product.equals("GENERIC") || product.equals("MARROWAY"))
        keepProceduralGeometry(*exporter);
    return VORN_S_OK;
}

// Adds to the caller's options without clearing them first.
QEBIResult Ko_DocumentTag::GetRequiredOptions(VORNOptions& options) {
    Setting const settings[] = {
        {Name::Import_Mode_Solid_Point, true},
        {Name::WriteProcessor, "TOLM/IGES"},
        {"WriteTolInMm", 1e-6},
        {"DefaultWriteScaleFactor", 1.0},
        {Name::DefaultUnitFactor, 1.0},
        {"HealByLoftingSurf", true},
        {"HealBodyPostProcess|XTolm", true},
        {"TranslateOldTolmGenericAttributes", true},
        {Name::SplitPeriodic, true},
        {"ManageExoticTopology", true},
        {"StitchSheetBodies", true},
        {"ImportSingleFace2DShellAsTopology", true},
        {"Import/Mode/Point", true},
    };
    for (Setting const& setting : settings) options.AddOption(setting.name, setting.value);
    return VORN_S_OK;
}

// Reads options where GetRequiredOptions adds them, and hands two switches on to the kernel. With
// UseNewPCurve true, new_pcurve becomes 1, with false 0; where GetOption yields null it stays as
// it was, and the result is still VORN_S_OK.
QEBIResult Ko_DocumentTag::SetRequiredOptionsOfKernel(VORNOptions const& options) {
    setKernelOption("new_pcurve", options.GetOption("UseNewPCurve"));
    setKernelOption("new_pcurve_fit", options.GetOption("NewPCurveFit"));
    return VORN_S_OK;
}
