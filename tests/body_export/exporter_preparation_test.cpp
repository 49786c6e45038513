/*
 * Checks what the exporter does before it is asked for geometry. DoPreProcess() readies the
 * document's entities as bodies, warns of those it cannot make one of, and links members of sets
 * and collections to themselves; PreProcessBody() renews the answers for one body.
 * ProcessUserOptions() and GetOption() lead from the user's option names and the translator's name
 * to the internal options. Those are shared between tests, so a test that adds one has to remove
 * it again.
 */
#include <gtest/gtest.h>

#include "model/ko_bodytag.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/events.h"
#include "platform/framework/base/option_names.h"
#include "platform/framework/documents/links.h"
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/body_export/exported.h"

TEST(ExporterPreparationTest, ADocumentIsPreparedOnce) {
    Exported const full({make_cube()}), empty({});
    // The constructor of Exported has prepared both already, so these are the second and third
    // time; the results must not change and the body may not be counted again.
    for (int time = 0; time < 2; ++time) {
        EXPECT_EQ(full.exporter->DoPreProcess(), VORN_S_OK);
        EXPECT_EQ(empty.exporter->DoPreProcess(), VORN_S_NO_ENTITIES);
    }
    EXPECT_EQ(full.exporter->GetNumberOfBodies(), 1);
    EXPECT_EQ(VORNCreateTolmBRepExporter(full.document, nullptr), VORN_E_FAIL);
}

TEST(ExporterPreparationTest, BodiesGoOutWhereTheyStand) {
    BODY* const body = make_point({1, 2, 3});
    api_apply_transf(body, translate_transf({5, 6, 7}));
    Exported const source({body});
    double point[3], low[3], high[3];
    source.exporter->GetPoint(source.exporter->GetFreeVertexFromBodyAt(source.body().GetNativeEntity(), 0), point);
    source.exporter->GetBoundingBox(source.body(), low, high);
    // The body's own point is (1, 2, 3) and its transform adds (5, 6, 7), so (6, 8, 10) must go
    // out, which is 6 + 2 * i.
    for (int i = 0; i < 3; ++i) {
        EXPECT_NEAR(point[i], 6 + 2 * i, 1e-9);
        EXPECT_NEAR(low[i], point[i], 1e-5);
    }
}

TEST(ExporterPreparationTest, AnEntityThatNoBodyCanBeMadeOfIsNamed) {
    FACE* const face = loose_face();
    decorate({face}, {.name = "flap"});
    // Plan and recorder must be there before Exported, whose constructor does the preparing. The
    // plan makes the face fail; the cube must bring no warning of its own.
    kernel_test_plan plan;
    plan.fail("api_mk_by_faces");
    VORNEventRecorder const heard;
    Exported const source({face, make_cube()});
    auto const warnings = heard.GetEvents<VORNWarningEvent>();
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_NE(warnings[0].text.find("\"flap\" could not be made a body"), std::string::npos);
}

TEST(ExporterPreparationTest, ADocumentThatIsNotTheKernelsIsEmpty) {
    VORNHandleOf<VORNDocument> const document(new VORNDocument);
    VORNBRepExporter* made = nullptr;
    // The factory makes an exporter even for such a document; it is the preparation that reports
    // nothing to export.
    ASSERT_EQ(VORNCreateTolmBRepExporter(document, &made), VORN_S_OK);
    VORNHandleOf<VORNBRepExporter> const exporter(made);
    EXPECT_EQ(exporter->DoPreProcess(), VORN_S_NO_ENTITIES);
}

TEST(ExporterPreparationTest, UserOptionsReachTheInternalOnes) {
    VORNOptionKeeper const spline(Ko_OptionDoc::ConvertSpline), rational(Ko_OptionDoc::SplineAsRational),
        points(Ko_OptionDoc::_exportFreePoints), inventor(Ko_OptionDoc::HealBodyPostProcessInventor),
        simple(Ko_OptionDoc::EnableCurveSimplification);
    Exported const source({});
    VORNTolmBRepExporter& exporter = *source.exporter;
    // No call below names this option, so its true at the end has to come from the processing of
    // the others.
    Ko_OptionDoc::SplineAsRational->SetValue(false);
    exporter.SetUserOption("ConvertSpline", true);
    exporter.SetUserOption(VORNOptionName::TranslateFreePoints, true);
    exporter.SetUserOption("EnableCurveSimplification", "no boolean");
    exporter.SetUserOption(VORNOptionName::CleanModel, 3);
    // The same options are processed for two formats in turn, and the healing option may be on
    // only after the second.
    source.document->SetFormatName("STEP");
    exporter.ProcessUserOptions();
    EXPECT_FALSE(VORNOptionUtils::GetBoolValue(Ko_OptionDoc::HealBodyPostProcessInventor)); // that is for one format
    source.document->SetFormatName("INVENTOR");
    EXPECT_EQ(exporter.ProcessUserOptions(), VORN_S_OK);
    EXPECT_TRUE(VORNOptionUtils::GetBoolValue(Ko_OptionDoc::ConvertSpline));
    EXPECT_TRUE(VORNOptionUtils::GetBoolValue(Ko_OptionDoc::SplineAsRational));
    EXPECT_TRUE(VORNOptionUtils::GetBoolValue(Ko_OptionDoc::_exportFreePoints));
    EXPECT_TRUE(VORNOptionUtils::GetBoolValue(Ko_OptionDoc::EnableCurveSimplification));
    EXPECT_TRUE(VORNOptionUtils::GetBoolValue(Ko_OptionDoc::HealBodyPostProcessInventor));
    VORNOption* clean = nullptr;
    EXPECT_EQ(exporter.GetOption("Export/Preprocess/CleanModel", clean), VORN_S_OK);
    EXPECT_EQ(VORNOptionUtils::GetIntValue(clean), 3);
    // This one has no keeper above, so it is taken out by hand.
    VORNInternalOptionManager::RemoveOption(VORNOptionName::XTolm_Export_Preprocess_CleanModel);
}

TEST(ExporterPreparationTest, OptionsOfTheInventorReaderAreTheKernels) {
    Exported const source({});
    VORNInternalOptionManager::SetOption("/XTolm/Shared", 1);
    VORNInternalOptionManager::SetOption("/Other/Shared", 2);
    struct {
        char const* translator;
        int value;
    } const cases[] = {{"Tavisk", 1}, {"XTolm", 1}, {"Other", 2}, {nullptr, 0}};
    // The translator's name is put before the option's: "Other" reads /Other/Shared and gets 2,
    // while "Tavisk" is treated as "XTolm" and gets 1. A value of 0 stands for the row without a
    // name, where GetOption() must fail.
    for (auto const& [translator, value] : cases) {
        source.document->SetTranslatorName(translator);
        VORNOption* option = nullptr;
        EXPECT_EQ(source.exporter->GetOption("Shared", option), value ? VORN_S_OK : VORN_E_ERROR);
        EXPECT_EQ(VORNOptionUtils::GetIntValue(option), value);
    }
    VORNInternalOptionManager::RemoveOption("/XTolm/Shared");
    VORNInternalOptionManager::RemoveOption("/Other/Shared");
}

TEST(ExporterPreparationTest, MembersOfSetsAndCollectionsAreLinkedToThemselves) {
    BODY* const inSet = make_cube();
    BODY* const inner = make_cube();
    BODY* const onLayer = make_cube();
    // Set and collection must each yield a link for their member, the layer none.
    ENTITY* const set = decorate({inSet}, {.selection_set = "chosen"}).front();
    ENTITY* const layer = decorate({onLayer}, {.layer = 4}).front();
    auto* const outer = new QEBCOLLECTION;
    auto* const nested = new QEBCOLLECTION;
    outer->add_member(nested);
    nested->add_member(inner);
    nested->add_member(outer); // a circle

    VORNHandleOf<VORNTolmDocument> const document(
        new VORNTolmDocument(list_of({inSet, inner, onLayer, set, layer, outer, nested})));
    VORNRepLinker* linker = nullptr;
    document->GetRepLinker(linker, true);
    VORNHandleOf<VORNTolmBRepExporter> const exporter(new VORNTolmBRepExporter(document));
    // Preparing must come to an end in spite of the circle, and a second time may not add links.
    exporter->DoPreProcess();
    exporter->DoPreProcess();
    ASSERT_EQ(linker->GetNumberOfLinks(), 2);
    for (BODY* const member : {inSet, inner}) {
        VORNIdentifiers linked;
        linker->GetLinkedEntities(VORNIdentifier(member, nullptr, nullptr, nullptr, {}), linked);
        ASSERT_EQ(linked.count(), 1);
        EXPECT_EQ(linked[0].GetNativeEntity(), member);
    }
}

TEST(ExporterPreparationTest, ABodyPreparedAgainIsAnsweredAsItIsNow) {
    BODY* const body = make_grid(9);
    Exported const source({body});
    // Answers kept from here on count 9 faces; the preparation after the removal has to replace
    // them with 8.
    source.exporter->PreProcessBody(source.body());
    api_remove_face(first_face(body));
    source.exporter->PreProcessBody(source.body());
    EXPECT_EQ(source.exporter->GetNumberOfFacesFromBody(body), 8);
}
