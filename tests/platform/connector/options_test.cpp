/*
 * Tests that the static pointers of Ko_OptionDoc and the lookup by path reach the same option
 * objects, and that settings given to an import representation arrive there. The options are
 * global, so the fixture resets them before and after each test to keep one test from colouring
 * the next. The last test runs a whole conversion and checks that a repair is on while the
 * importer works and off again afterwards.
 */
#include <gtest/gtest.h>

#include <string>

#include "platform/connector/option_doc.h"
#include "platform/connector/tolm_document.h"
#include "platform/framework/base/events.h"
#include "platform/framework/base/option_names.h"
#include "platform/framework/documents/representation.h"

namespace {

struct KernelOptions : testing::Test {
    KernelOptions() { Ko_OptionDoc::Reset(); }
    ~KernelOptions() override { Ko_OptionDoc::Reset(); }
    VORNDocumentHandle const document{new VORNTolmDocument};
};

VORNOption* managed(char const* path) { return VORNInternalOptionManager::GetOption(path); }

// Tells an option without a value from one that is off; GetBoolValue reports false for both.
bool isDefined(VORNOption const* option) {
    VORNValue value;
    return option->GetValue(value).IsSuccess();
}

TEST_F(KernelOptions, AreOneObjectBehindBothDoors) {
    EXPECT_EQ(Ko_OptionDoc::UseSurfaceLimits, managed("/XTolm/UseSurfaceLimits"));
    EXPECT_EQ(Ko_OptionDoc::_translateAssemblyFeatures, managed("/XTolm/TranslateAssemblyFeatures"));
    Ko_OptionDoc::UseSurfaceLimits->SetValue(true);
    EXPECT_TRUE(VORNOptionUtils::GetBoolValue(managed("/XTolm/UseSurfaceLimits")));
    EXPECT_TRUE(VORNOptionUtils::GetBoolValue(Ko_OptionDoc::EnableCurveSimplification));
    EXPECT_EQ(VORNOptionUtils::GetIntValue(Ko_OptionDoc::_loopsRepairLimit), 16);
    EXPECT_FALSE(isDefined(Ko_OptionDoc::PsetToPolyline)); // which is not the same as off
    // The static pointer can be used here although the lookup by path gives null, so code that
    // goes by path has to check for null.
    EXPECT_EQ(managed("/XTolm/PsetToPolyline"), nullptr);
}

TEST_F(KernelOptions, FollowWhatRepresentationsAreGiven) {
    document->SetTranslatorName("Model"); // a kernel document under another name
    VORNImportRepresentation importer(document);
    // Starts from null, so the last row passes only if SetOption also puts an option behind the
    // pointer. For that reason the rows hold the address of each pointer and read it afresh after
    // the call.
    Ko_OptionDoc::HealBodyPostProcessStep = nullptr;
    struct Row {
        char const* name;
        VORNOption** option;
    };
    // The name given to the representation may differ from the member it reaches: "PID" arrives in
    // TransferAttributePID.
    for (Row const& row :
         {Row{"HealBody", &Ko_OptionDoc::HealBody}, Row{"PsetToPolyline", &Ko_OptionDoc::PsetToPolyline},
          Row{"TranslateAssemblyFeatures", &Ko_OptionDoc::_translateAssemblyFeatures},
          Row{VORNOptionName::Import_ExtendIfPCrvOutsideSrf, &Ko_OptionDoc::ExtendIfPCrvOutsideSrf},
          Row{"PID", &Ko_OptionDoc::TransferAttributePID},
          Row{"HealBodyPostProcess|Step", &Ko_OptionDoc::HealBodyPostProcessStep}}) {
        importer.SetOption(row.name, 1);
        EXPECT_EQ(VORNOptionUtils::GetIntValue(*row.option), 1) << row.name;
        // An empty value takes the setting back, which leaves the option undefined rather than 0.
        importer.SetOption(row.name, VORNValue());
        EXPECT_FALSE(isDefined(*row.option)) << row.name;
    }
    importer.SetOption("SaveMode", 3);
    EXPECT_EQ(VORNOptionUtils::GetIntValue(managed("/XTolm/SaveMode")), 3);

    // A plain VORNDocument does not belong to the kernel, so what is set for it must leave the
    // kernel's options alone.
    VORNDocumentHandle const foreign(new VORNDocument);
    VORNImportRepresentation(foreign).SetOption("CheckBody", true);
    EXPECT_FALSE(VORNOptionUtils::GetBoolValue(Ko_OptionDoc::CheckBody));
}

// A misspelt one would leave the bodies with the standard repair, and nobody would know.
TEST_F(KernelOptions, TellOfRepairsThatDontExistOnceAConversion) {
    VORNImportRepresentation importer(document);
    // The second round shows that a new Begin lets the warning out again; a warning given once per
    // process would fail there.
    for (int round : {1, 2}) {
        VORNEventRecorder const heard;
        VORNConverter conversion;
        conversion.Begin(nullptr, document);
        // The first three names are known. "STEP" differs from "Step" in case alone and is not,
        // and giving it twice still makes one warning.
        for (char const* const name :
             {"HealBodyPostProcess|Step", "HealBodyPostProcess|XTolm", VORNOptionName::HealBodyPostProcess_Ostrel,
              "HealBodyPostProcess|STEP", "HealBodyPostProcess|STEP"})
            importer.SetOption(name, true);
        auto const warnings = heard.GetEvents<VORNWarningEvent>();
        ASSERT_EQ(warnings.size(), 1u) << round;
        EXPECT_NE(warnings[0].text.find("HealBodyPostProcess|STEP"), std::string::npos);
    }
}

// The healing that one source format asks for must not reach the bodies of the next.
TEST_F(KernelOptions, OfOneConversionEndWithIt) {
    bool healed = false;
    // Reads the option during DoImport, while the conversion is running. The answer leaves through
    // a reference, as the test never holds the importer itself.
    struct Importer : VORNImportRepresentation {
        Importer(VORNDocument* target, bool& healed) : VORNImportRepresentation(target), healed(healed) {}
        QEBIResult DoImport(VORNExportRepresentation*) override {
            healed = VORNOptionUtils::GetBoolValue(Ko_OptionDoc::HealBodyPostProcessStep);
            return VORN_S_OK;
        }
        bool& healed;
    };
    VORNTranslators::Clear();
    VORNTranslator step{.name = "Step"}, tolm = vornTolmTranslator();
    step.exporters["BRep"] = [](VORNDocument* source) { return new VORNExportRepresentation(source); };
    // The source format's translator asks for the repair, but the importer of the target format
    // has to see it.
    step.importerSettings.AddOption("HealBodyPostProcess|Step", true);
    tolm.importers["BRep"] = [&](VORNDocument* target) { return new Importer(target, healed); };
    VORNTranslators::Register(step);
    VORNTranslators::Register(tolm);

    VORNDocumentHandle const source(new VORNDocument);
    source->SetTranslatorName("Step");
    VORNConverter context;
    EXPECT_EQ(QEBIConverter(&context).Convert(QEBIDocument(source), QEBIDocument(document)), VORN_S_OK);
    EXPECT_TRUE(healed);
    // The option object outlasts the conversion; what ends is its value.
    ASSERT_NE(Ko_OptionDoc::HealBodyPostProcessStep, nullptr);
    EXPECT_FALSE(VORNOptionUtils::GetBoolValue(Ko_OptionDoc::HealBodyPostProcessStep));
    VORNTranslators::Clear();
}

} // namespace
