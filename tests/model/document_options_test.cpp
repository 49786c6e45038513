/*
 * Checks what Ko_DocumentTag puts into three sets of options: those of a document's exporter,
 * those asked of the target side and those of the kernel. Results are read back from the receiver
 * itself, and for the exporter also from the static options of Ko_OptionDoc, which outlast a
 * single case and so are reset before each one. The kernel's options are global too, but there a
 * living Ko_DocumentTag bounds how long a value lasts.
 */
#include <gtest/gtest.h>

#include "model/ko_doctag.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/option_names.h"
#include "platform/framework/documents/representation.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/runtime/test_plan.h"

namespace {

using Name = VORNOptionName;

// The option's value; -1 when the exporter has no such option.
int valueOf(VORNExportRepresentation& exporter, char const* name) {
    VORNOption* option = nullptr;
    return exporter.GetOption(name, option).IsSuccess() ? VORNOptionUtils::GetIntValue(option) : -1;
}

TEST(DocumentOptionsTest, SomeProductsKeepTheirProceduralGeometry) {
    // UG shows that product and user option count together: with procedural geometry it keeps and
    // does not prepare, without it the reverse. OTHER prepares even with the option on, as does a
    // document without a product.
    struct {
        char const* product;
        bool procedural, keeps, prepares;
    } const cases[] = {
        {"GENERIC", true, true, true}, {"MARROWAY", true, true, true},   {"UG", true, true, false},
        {"UG", false, false, true},    {"MARROWAY", false, false, true}, {"OTHER", true, false, true},
        {nullptr, true, false, true},
    };
    for (auto const& each : cases) {
        SCOPED_TRACE(each.product ? each.product : "no product");
        Ko_OptionDoc::Reset();
        VORNDocument document;
        if (each.product) document.SetProductIdentifier(each.product);
        VORNExportRepresentation exporter(&document);
        if (each.procedural) exporter.SetUserOption(Name::EnableProceduralGeometry, true);
        EXPECT_EQ(Ko_DocumentTag::SetExporterOptions(&exporter), VORN_S_OK);
        // The bool is compared as 1 or 0, so a missing option, read as -1, fails for either
        // expectation.
        EXPECT_EQ(valueOf(exporter, Name::PreProcessGenericData), each.prepares);
        EXPECT_EQ(valueOf(exporter, "SplitPeriodic"), each.keeps ? 0 : -1);
        EXPECT_EQ(valueOf(exporter, "UseGenericPCurves"), each.keeps ? 0 : -1);
        EXPECT_EQ(valueOf(exporter, "CreateIntersectionCurve"), each.keeps ? 1 : -1);
        EXPECT_EQ(VORNOptionUtils::GetBoolValue(Ko_OptionDoc::CreateIntersectionCurve), each.keeps);
        EXPECT_EQ(VORNOptionUtils::GetBoolValue(Ko_OptionDoc::GetCorrectSurfaceSpan), each.keeps);
        VORNOptions* all = nullptr;
        exporter.GetOptions(all);
        // The three more are SplitPeriodic, UseGenericPCurves and CreateIntersectionCurve, which
        // are absent in the other cases. The user option itself does not move the total: OTHER
        // with it and UG without it both give 26.
        EXPECT_EQ(all->GetCount(), each.keeps ? 29 : 26);
    }
    Ko_OptionDoc::Reset();
    EXPECT_EQ(Ko_DocumentTag::SetExporterOptions(nullptr), VORN_E_FAIL);
    VORNExportRepresentation homeless(nullptr);
    EXPECT_EQ(Ko_DocumentTag::SetExporterOptions(&homeless), VORN_S_OK);
}

TEST(DocumentOptionsTest, TheTargetSideIsAskedForItsOptionsInOrder) {
    VORNOptions options;
    EXPECT_EQ(Ko_DocumentTag::GetRequiredOptions(options), VORN_S_OK);
    // The loop below stops after thirteen names and would not notice a fourteenth, so the count is
    // checked first.
    EXPECT_EQ(options.GetCount(), 13);
    options.InitEnumeration();
    for (char const* const expected :
         {Name::Import_Mode_Solid_Point, Name::WriteProcessor, "WriteTolInMm", "DefaultWriteScaleFactor",
          Name::DefaultUnitFactor, "HealByLoftingSurf", "HealBodyPostProcess|XTolm",
          "TranslateOldTolmGenericAttributes", Name::SplitPeriodic, "ManageExoticTopology", "StitchSheetBodies",
          "ImportSingleFace2DShellAsTopology", "Import/Mode/Point"}) {
        VORNOption* option = nullptr;
        VORNString name;
        options.GetNext(option);
        ASSERT_TRUE(option);
        EXPECT_TRUE(option->GetName(name).IsSuccess() && name.equals(expected)) << expected;
    }
    VORNValue value;
    VORNString processor;
    options.GetOption(Name::WriteProcessor)->GetValue(value);
    EXPECT_TRUE(value.GetValue(processor).IsSuccess() && processor.equals("TOLM/IGES"));
    EXPECT_EQ(VORNOptionUtils::GetDoubleValue(options.GetOption("WriteTolInMm")), 1e-6);
}

TEST(DocumentOptionsTest, TheKernelsPCurveOptionsHoldAsLongAsTheDocument) {
    kernel_test_plan plan;
    int const before = find_option("new_pcurve_fit")->as_int();
    {
        Ko_DocumentTag const document(nullptr);
        VORNOptions options;
        options.AddOption("UseNewPCurve", true);
        options.AddOption("NewPCurveFit", false);
        options.AddOption("Other", true);
        // Starting from 0 makes sure that the 1 read below comes from UseNewPCurve.
        find_option("new_pcurve")->set(0);
        EXPECT_EQ(Ko_DocumentTag::SetRequiredOptionsOfKernel(options), VORN_S_OK);
        EXPECT_EQ(find_option("new_pcurve")->as_int(), 1);
        EXPECT_EQ(find_option("new_pcurve_fit")->as_int(), 0);
        // An empty set is no reset: the 0 from the call before stays until the document ends.
        Ko_DocumentTag::SetRequiredOptionsOfKernel(VORNOptions());
        EXPECT_EQ(find_option("new_pcurve_fit")->as_int(), 0);
    }
    EXPECT_EQ(find_option("new_pcurve_fit")->as_int(), before);
    // Nothing is compared from here on. The call and the constructor only have to get through
    // while new_pcurve is hidden.
    plan.hide_option("new_pcurve");
    VORNOptions options;
    options.AddOption("UseNewPCurve", true);
    Ko_DocumentTag::SetRequiredOptionsOfKernel(options);
    Ko_DocumentTag const unaware(nullptr);
}

} // namespace
