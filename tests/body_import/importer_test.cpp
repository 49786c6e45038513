// The importer as the framework drives it: options, stages, the road that each body takes.
#include <gtest/gtest.h>

#include "model/ko_bodytag.h"
#include "model/walks.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"
#include "platform/framework/base/option_names.h"
#include "platform/framework/documents/links.h"
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/runtime/file_info.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/body_export/exported.h"
#include "tests/body_import/importing.h"
#include "tests/support/default_options.h"
#include "tests/support/faults.h"
#include "tests/support/probe_brep_exporter.h"
#include "tests/support/scripted_body.h"
#include "tests/support/structure.h"

namespace {

using Name = VORNOptionName;

class ImporterTest : public DefaultOptionsTest {
protected:
    // The answers set by a test are kept outside the fixture. Resetting them in the destructor
    // also covers a test that an ASSERT ended early.
    ~ImporterTest() override { Gk_ImportMachine::Reset(); }
};

// As "name count weight", once for each stage that was finished.
std::vector<std::string> stagesOf(VORNEventRecorder const& heard) {
    std::vector<std::string> stages;
    for (auto const& stage : heard.GetEvents<VORNConversionStageEvent>())
        if (stage.finished) {
            std::ostringstream text;
            // The stream writes six significant digits, so a weight that is off in its last bits
            // still reads 0.45 and can be compared as text.
            text << stage.name << ' ' << stage.count << ' ' << stage.weight;
            stages.push_back(text.str());
        }
    return stages;
}

// Counts a stage as soon as it is mentioned, finished or not, unlike the list above.
bool hasStage(VORNEventRecorder const& heard, std::string const& name) {
    for (auto const& stage : heard.GetEvents<VORNConversionStageEvent>())
        if (stage.name == name) return true;
    return false;
}

TEST_F(ImporterTest, BeginsEmptyAndLeavesTheKernelAsItWas) {
    // Reads kernel-wide options that an importer changes for as long as it lives.
    auto const kernelOptions = [] {
        std::vector<int> values;
        for (char const* const name :
             {"new_pcurve", "new_pcurve_fit", "keep_tedge_proc_geom", "add_pcurve_no_edge_chg"})
            values.push_back(find_option(name)->as_int());
        return values;
    };
    std::vector<int> const before = kernelOptions();
    {
        ENTITY_LIST groups;
        for (Ko_AttribTransfer::VORNTolmGroupType const type :
             {Ko_AttribTransfer::LayerGroup, Ko_AttribTransfer::SelectionSetGroup}) {
            groups.add(new QEBGROUP);
            Ko_AttribTransfer::setGroupType(groups[groups.count() - 1], type);
        }
        VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument(groups));
        VORNBRepImporter* made = nullptr;
        ASSERT_EQ(VORNCreateTolmBRepImporter(document, &made), VORN_S_OK);
        VORNHandleOf<VORNTolmBRepImporter> const importer(static_cast<VORNTolmBRepImporter*>(made));
        VORNIdentifiers created;
        EXPECT_EQ(importer->GetNumberOfBodies(), 0);
        // An index beyond the end gives null and not an error, which also holds while there are no
        // bodies.
        EXPECT_EQ(importer->GetBodyAt(0), nullptr);
        // A group that the document held before the import did not come from it, so the question
        // fails and the list stays empty.
        EXPECT_EQ(importer->GetIdsCreatedFrom(idOf(groups[0]), created), VORN_E_FAIL);
        EXPECT_EQ(created.count(), 0);
        // Without this check the test would also pass if the importer never touched the options.
        EXPECT_NE(kernelOptions(), before);
    }
    EXPECT_EQ(kernelOptions(), before);
}

TEST_F(ImporterTest, TellsTheFaceThatCameFromAFaceAndMakesNone) {
    ScriptedBody source;
    VORNIdentifier const a = source.vertex(0, 0, 0), b = source.vertex(1, 0, 0), c = source.vertex(0, 1, 0);
    // The second face has the same corners in the opposite order but is not among those told, so
    // being like an imported face must not be enough.
    VORNIdentifier const face = source.polygon({a, b, c}), unseen = source.polygon({a, c, b});
    source.looseFaces({face});
    Imported const target(source);
    // Asking is a lookup. The count shows that neither the failing nor the succeeding question
    // makes kernel entities.
    long const living = undoable::living();
    VORNIdentifiers created;
    EXPECT_EQ(target.importer->GetIdsCreatedFrom(unseen, created), VORN_E_FAIL);
    EXPECT_EQ(target.importer->GetIdsCreatedFrom(face, created), VORN_S_OK);
    ASSERT_EQ(created.count(), 1);
    EXPECT_EQ(created[0].GetNativeEntity(), first_face(target.bodies().at(0)));
    EXPECT_EQ(undoable::living(), living);
}

TEST_F(ImporterTest, AHostsFormatMayHaveOneNameOnBothSides) {
    ScriptedBody source;
    source.solid({source.shellOfBlock({0, 0, 0}, {1, 1, 1})});
    source.GetDocument()->SetTranslatorName("Mine");
    VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument);
    // Equal names on both sides might suggest a source of kernel bodies that can be copied. Here
    // the source is a script, so the body has to be built from what it tells.
    document->SetTranslatorName("Mine");
    VORNHandleOf<VORNTolmBRepImporter> const importer(new VORNTolmBRepImporter(document));
    EXPECT_EQ(importer->DoImport(&source), VORN_S_OK);
    ASSERT_EQ(importer->GetNumberOfBodies(), 1);
    EXPECT_EQ(areaOf(static_cast<Ko_BodyTag*>(importer->GetBodyAt(0))->getDef()), 6);
    importer->DoPostProcess();
}

TEST_F(ImporterTest, StagesShareTheirPartOfTheConversionByCount) {
    ScriptedBody source;
    // The blocks span 0 to 1, 2 to 3 and 4 to 5 in x and so do not touch.
    for (int i = 0; i < 3; ++i) source.solid({source.shellOfBlock({2.0 * i, 0, 0}, {2.0 * i + 1, 1, 1})});
    source.freeCurves = {source.geometry.curve(VORN3DCurveLine, {0, 0, 0, 1, 0, 0})};
    VORNEventRecorder heard;
    EXPECT_EQ(Imported(source).result, VORN_S_OK);
    std::vector<std::string> const stages = stagesOf(heard);
    // Four entities share 0.6 of the conversion, 0.15 for each: three bodies take 0.45 and the
    // curve 0.15.
    EXPECT_EQ(std::ranges::count(stages, "Body 3 0.45"), 1);
    EXPECT_EQ(std::ranges::count(stages, "FreeCurve 1 0.15"), 1);
    // Kinds with nothing in them do not appear as stages.
    EXPECT_FALSE(hasStage(heard, "FreeSurface") || hasStage(heard, "FreePoint"));

    heard.Clear();
    ScriptedBody nothing;
    VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument);
    VORNHandleOf<VORNTolmBRepImporter> const importer(new VORNTolmBRepImporter(document));
    // An empty source is a success with a code of its own and no stages, whereas a null one is an
    // error.
    EXPECT_EQ(importer->DoImport(&nothing), VORN_S_NO_ENTITIES);
    EXPECT_TRUE(stagesOf(heard).empty());
    EXPECT_EQ(importer->DoImport(nullptr), VORN_E_ERROR);
}

TEST_F(ImporterTest, ShellsTakeTheRoadThatTheirFacesAndTheOptionsSay) {
    struct {
        std::vector<int> faces; // of each shell
        bool singleAsTopology, severalAsTrim, asTrim;
    } const cases[] = {
        {{1, 1, 0}, false, true, false}, {{1, 1, 1}, false, false, true}, {{1, 1, 1}, true, true, false},
        {{2, 2, 1}, true, false, false}, {{2, 2, 1}, false, true, true},
    };
    for (auto const& [faces, singleAsTopology, severalAsTrim, asTrim] : cases) {
        SCOPED_TRACE(testing::PrintToString(faces));
        ScriptedBody source;
        ScriptedBody::Ids shells;
        double y = 0;
        for (int const count : faces) {
            // The counter y runs on over all shells in steps of 2, while a triangle is 1 high, so
            // no two of them touch.
            ScriptedBody::Ids patches;
            for (int i = 0; i < count; ++i, y += 2)
                patches.push_back(
                    source.polygon({source.vertex(0, y, 0), source.vertex(1, y, 0), source.vertex(1, y + 1, 0)}));
            shells.push_back(source.shell(patches));
        }
        source.sheets(shells);
        Ko_OptionDoc::ImportSingleFace2DShellAsTopology->SetValue(singleAsTopology);
        Ko_OptionDoc::ImportMultipleFaces2DShellAsTrim->SetValue(severalAsTrim);
        VORNEventRecorder const heard;
        Imported const target(source);
        // Exactly one of the two stages must appear, which tells the road that was taken.
        EXPECT_EQ(hasStage(heard, "TrimFace"), asTrim);
        EXPECT_EQ(hasStage(heard, "Face"), !asTrim);
        double area = 0;
        for (BODY* const body : target.bodies()) area += areaOf(body);
        // A triangle has area 1/2 and moves y on by 2, so the total is y / 4. The shells 2, 2, 1
        // give y = 10 and an area of 2.5.
        EXPECT_NEAR(area, y / 4, 1e-9);
    }
}

// The bodies that came, by kind.
std::string kindsOf(VORNTolmBRepImporter const& importer) {
    std::string kinds;
    for (int i = 0; i < importer.GetNumberOfBodies(); ++i) {
        Ko_BodyTag const* const body = importer.GetBodyAt(i);
        // The order of the questions matters: the block is known by its six faces, and a sheet is
        // whatever else answers to isSolidBody. Wires are what remains, so this fits just the
        // bodies of the test below.
        kinds += body->getFaces().count() == 6 ? "solid "
                 : body->isSolidBody()         ? "sheet "
                 : body->isVertexBody()        ? "point "
                                               : "wire ";
    }
    return kinds;
}

TEST_F(ImporterTest, EachFilterKeepsOneKindOut) {
    ScriptedBody source;
    auto const at = [&](double x, double y) { return source.vertex(x, y, 0); };
    source.solid({source.shellOfBlock({0, 0, 0}, {1, 1, 1})});
    // Both triangles use this one vertex and so belong together at a point, not along an edge.
    VORNIdentifier const corner = at(0, 0), face = source.polygon({corner, at(1, 0), at(0, 1)});
    VORNIdentifier const other = source.polygon({corner, at(-1, 0), at(0, -1)});
    // The body names its faces directly as well as through its shell. They must still give one
    // sheet and not two.
    source[source.sheets({source.shell({face, other})})].faces = {face, other}; // told twice
    source.wires({{source.line(at(5, 5), at(6, 6))}});
    source.points({at(7, 7)});
    struct {
        Gk_ImportMachine::Answers answers;
        char const* kinds;
    } const cases[] = {
        {{}, "solid sheet wire point "},         {{.tplgy = false}, "sheet wire point "},
        {{.trim = false}, "solid wire point "},  {{.wire = false}, "solid sheet point "},
        {{.point = false}, "solid sheet wire "},
    };
    for (auto const& [answers, kinds] : cases) {
        // The answers are kept by pair of formats, so the names must be those of this target and
        // this source.
        Gk_ImportMachine::SetAnswers("XTolm", "Scripted", answers);
        VORNProbeBRepExporter probe(&source);
        EXPECT_EQ(kindsOf(*Imported(probe, {{"Healing", false}}).importer), kinds);
        // Source bodies that are kept out are also announced before and after, so the count stays
        // 4 in every case.
        EXPECT_EQ(probe.calls("PreProcessBody"), 4);
        EXPECT_EQ(probe.calls("PostProcessBody"), 4);
    }
}

TEST_F(ImporterTest, SolidsThatAreKeptOutMayComeAsTheirFaces) {
    ScriptedBody source;
    source.solid({source.shellOfBlock({0, 0, 0}, {1, 1, 1})});
    Gk_ImportMachine::SetAnswers("XTolm", "Scripted", {.tplgy = false});
    // Keeping the solid out leaves nothing to import, which is not reported as a failure.
    EXPECT_EQ(Imported(source).result, VORN_S_NO_ENTITIES);
    Gk_ImportMachine::SetAnswers("XTolm", "Scripted", {.tplgy = false, .tplgyToTrim = true});
    // One body for each face of the block.
    EXPECT_EQ(Imported(source).bodies().size(), 6u);
}

// Whether bodies are copied or built anew.
TEST_F(ImporterTest, BodiesJoinTheLayersThatTheDocumentHas) {
    // Numbers of layers: the target document has one numbered 5 before the import and none
    // numbered 6.
    enum { Existing = 5, New = 6 };
    auto const group = [](Ko_AttribTransfer::VORNTolmGroupType type, int number) {
        auto* const made = new QEBGROUP;
        Ko_AttribTransfer::setGroupType(made, type);
        Ko_AttribTransfer::setID(made, number);
        return made;
    };
    struct {
        char const* translator;
        bool isCopied;
    } const cases[] = {{"XTolm", true}, {"Tavisk", true}, {"Elsewhere", false}};
    for (auto const& [translator, isCopied] : cases) {
        SCOPED_TRACE(translator);
        BODY* const cubes[] = {make_cube(), make_cube(), make_cube(), make_cube()};
        QEBGROUP* const layers[] = {group(Ko_AttribTransfer::LayerGroup, Existing),
                                    group(Ko_AttribTransfer::LayerGroup, New)};
        // The index i / 2 runs 0, 0, 1, 1: the first two cubes go to layer 5, the other two to
        // layer 6.
        for (int i = 0; i < 4; ++i) api_ct_add_to_group(cubes[i], layers[i / 2]);
        Exported const source({cubes[0], cubes[1], cubes[2], cubes[3], layers[0], layers[1]});
        source.document->SetTranslatorName(translator);

        Imported const unasked(*source.exporter, {{Name::TranslateLayersAndFilters, false}});
        // Unless asked for, layers stay behind and only the four cubes arrive.
        EXPECT_EQ(unasked.entities().count(), 4);

        VORNEventRecorder const heard;
        // Has the number of the existing layer but another type. It must stay empty, which shows
        // that the type counts as well as the number.
        QEBGROUP* const set = group(Ko_AttribTransfer::SelectionSetGroup, Existing);
        QEBGROUP* const layer = group(Ko_AttribTransfer::LayerGroup, Existing);
        Imported const target(*source.exporter, {{Name::TranslateLayersAndFilters, true}}, VORNUnitMillimetre,
                              list_of({set, layer}));
        // Faces are gone through only when a body is built anew, so the stage is absent for
        // copies.
        EXPECT_NE(hasStage(heard, "Face"), isCopied);
        EXPECT_EQ(set->members().count(), 0);
        EXPECT_EQ(layer->members().count(), 2);
        ASSERT_EQ(target.entities().count(), 7); // 4 bodies, the set and 2 layers
        // The layer that the document lacked comes last and holds the third and fourth cube.
        EXPECT_EQ(static_cast<QEBGROUP*>(target.entities()[6])->members().count(), 2);
    }
}

// Kernel bodies are copied, and what refers to them finds the copies.
TEST_F(ImporterTest, KernelBodiesAreCopiedAndScaled) {
    BODY* const cube = make_cube();
    Exported const source({cube});
    source.document->SetUnit(VORNUnitInch);
    VORNRepLinker* linker = nullptr;
    // The linker is fetched before the import, which then records in it what became of what.
    source.document->GetRepLinker(linker, true);
    Imported const target(*source.exporter);
    ASSERT_EQ(target.bodies().size(), 1u);
    BODY* const copy = target.bodies()[0];
    EXPECT_NE(copy, cube);
    // The scale must be worked into the geometry of the copy, not left on it as a transformation.
    EXPECT_EQ(copy->transform(), nullptr);
    // The cube has edges of length 1, so in inches its area of 6 becomes 6 * 645.16 = 3870.96
    // square millimetres.
    EXPECT_NEAR(areaOf(copy), 6 * 25.4 * 25.4, 1e-6);
    EXPECT_EQ(structureOf(copy), structureOf(cube));
    VORNIdentifiers linked;
    EXPECT_EQ(linker->GetLinkedEntities(idOf(first_face(cube)), linked), VORN_S_OK);
    ASSERT_EQ(linked.count(), 1);
    // The link leads from the original's face to the copy's, although the host never sees the copy
    // being made.
    EXPECT_EQ(linked[0].GetNativeEntity(), first_face(copy));
}

// By this, groups and sets find their members, though a copy went out in place of the host's body, in one piece or two.
TEST_F(ImporterTest, WhatCameOfAHostsFaceIsLinkedToIt) {
    for (bool const comesApart : {false, true}) {
        Ko_OptionDoc::UnstitchNMEdge->SetValue(comesApart);
        BODY* const body = make_touching_blocks();
        // The body carries a transformation, so that links are also tested where the faces told
        // differ in place from those stored.
        api_apply_transf(body, translate_transf({5, 6, 7}));
        Exported const source({body});
        // A name from outside the kernel's family makes the importer build the body anew and not
        // copy it.
        source.document->SetTranslatorName("Elsewhere");
        VORNRepLinker* linker = nullptr;
        source.document->GetRepLinker(linker, true);
        // The linker is open for the length of the import and is asked after it has been closed.
        linker->Open();
        Imported const target(*source.exporter, {{"Healing", false}});
        linker->Close();
        VORNIdentifiers pieces;
        linker->GetLinkedEntities(idOf(body), pieces);
        // Separated blocks give two bodies, and the host's one body must then lead to both.
        EXPECT_EQ(pieces.count(), comesApart ? 2 : 1);
        EXPECT_EQ(target.bodies().size(), comesApart ? 2u : 1u);
        for (ENTITY* const face : found(api_get_faces, body)) {
            VORNIdentifiers linked;
            linker->GetLinkedEntities(idOf(face), linked);
            ASSERT_EQ(linked.count(), 1);
            auto* const made = static_cast<ENTITY*>(linked[0].GetNativeEntity());
            // The lowest corners are compared. That of the source face is taken without the body's
            // transformation, so the shift is added to it by hand.
            EXPECT_LE(boxOf(made).first.distance_to_point(boxOf(face).first + QEBvector(5, 6, 7)), 1e-5);
        }
    }
}

TEST_F(ImporterTest, PartsOfCopiesJoinTheirLayersToo) {
    BODY* const cube = make_cube();
    // The edge is the first of the first face. The copy keeps this order, so the same steps find
    // its counterpart below.
    EDGE* const edge = first_face(cube)->loop()->start()->edge();
    QEBGROUP *const ofFace = decorate({first_face(cube)}, {.layer = 4})[0], *const ofEdge =
                                                                                decorate({edge}, {.layer = 5})[0];
    Exported const source({cube, ofFace, ofEdge});
    // The target already has layer 5, the edge's, but not layer 4, the face's. One must be joined
    // and the other brought along.
    QEBGROUP* const known = decorate({}, {.layer = 5})[0];
    Imported const target(*source.exporter, {{Name::TranslateLayersAndFilters, true}}, VORNUnitMillimetre,
                          list_of({known}));
    ASSERT_EQ(target.bodies().size(), 1u);
    FACE* const face = first_face(target.bodies()[0]);
    // The body, the layer that was there and the one that is new.
    ASSERT_EQ(target.entities().count(), 3);
    EXPECT_EQ(known->members()[0], face->loop()->start()->edge());
    ENTITY_LIST layers;
    api_ct_return_groups(face, layers);
    ASSERT_EQ(layers.count(), 1);
    // The face's layer must be among what the import hands out, or the host would not learn of it.
    EXPECT_GE(target.entities().lookup(layers[0]), 0);
}

// Also when it could be copied, but not scaled.
TEST_F(ImporterTest, ABodyThatCannotBeCopiedIsToldAndCostsNoOther) {
    // A lost body gives a warning and success as long as another arrives, and failure if it was
    // the last. If the scaling fails, the finished copy is dropped, because it would have the
    // wrong size. Losing the layers costs no body.
    struct {
        char const* function;
        int bodies; // in the source
        std::size_t copies;
        QEBIResult result;
    } const cases[] = {{"api_copy_body", 2, 1, VORN_S_OK},
                       {"api_apply_transf", 2, 1, VORN_S_OK},
                       {"api_copy_body", 1, 0, VORN_E_FAIL},
                       {"api_ct_return_groups", 1, 1, VORN_S_OK}}; // it lacks its layers alone
    for (auto const& [function, bodies, copies, result] : cases) {
        SCOPED_TRACE(testing::Message() << function << " of " << bodies);
        Exported const source(bodies == 2 ? std::initializer_list<ENTITY*>{make_cube(), make_cube()}
                                          : std::initializer_list<ENTITY*>{make_cube()});
        source.document->SetUnit(VORNUnitInch);
        kernel_test_plan plan;
        plan.fail(function, 1, 1,
                  std::string(function) == "api_ct_return_groups" ? failure::raised : failure::returned);
        VORNEventRecorder const heard;
        Imported const target(*source.exporter);
        EXPECT_EQ(target.result, result);
        EXPECT_EQ(heard.GetEvents<VORNWarningEvent>().size(), 1u);
        ASSERT_EQ(target.bodies().size(), copies);
        // Whatever arrives has its full scale, also when its neighbour failed.
        for (BODY* const copy : target.bodies()) EXPECT_NEAR(areaOf(copy), 6 * 25.4 * 25.4, 1e-6);
    }
}

TEST_F(ImporterTest, CopiesAreCountedUnlessTheProductIs) {
    // Writes the calls into one string, so that their order is checked along with their numbers.
    struct Watch : Gk_Observer {
        void setMax(int total) override { log += "of " + std::to_string(total) + ": "; }
        void setDone(int done) override { log += std::to_string(done) + " "; }
        void setOver() override { log += "over"; }
        std::string log;
    };
    Exported const source({make_cube(), make_cube()});
    for (bool const ofProduct : {false, true}) {
        // Shared, because the phase set in the next line holds on to it too.
        auto const watch = std::make_shared<Watch>();
        Gk_ObserverUtil::CoreTplgyBodyTransPhase = {"bodies", watch};
        VORNInternalOptionManager::SetOption(Name::Lumet_Import_CallAtProductLevel, ofProduct);
        Imported const target(*source.exporter);
        // The total is told first, then each copy as it is done, then the end. When the product is
        // counted, the observer must hear nothing of the bodies.
        EXPECT_EQ(watch->log, ofProduct ? "" : "of 2: 1 2 over");
    }
    // Option and phase outlive the test and are put back here. The loop has only EXPECTs, which do
    // not return early, so a failed check does not skip this.
    VORNInternalOptionManager::RemoveOption(Name::Lumet_Import_CallAtProductLevel);
    Gk_ObserverUtil::CoreTplgyBodyTransPhase = {};
}

TEST_F(ImporterTest, SourceAndKernelLearnWhatTheImportNeeds) {
    ScriptedBody source;
    VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument);
    document->SetUnit(VORNUnitInch);
    VORNHandleOf<VORNTolmBRepImporter> const importer(new VORNTolmBRepImporter(document));
    VORNOptions required, *ofSource = nullptr;
    // Asked for both ways in turn, so one of the two passes has to change the kernel's option
    // whatever it was before.
    for (bool const wanted : {true, false}) {
        required.AddOption("UseNewPCurve", wanted);
        importer->SetRequiredOptions(required);
        EXPECT_EQ(find_option("new_pcurve")->as_int(), wanted);
    }
    importer->SetExporterOptions(&source);
    source.GetOptions(ofSource);
    EXPECT_GT(ofSource->GetCount(), 0);
    importer->DoImport(&source);
    // The kernel keeps what it writes into files in one global record, which the import has to
    // fill with the target's unit: 25.4 millimetres for an inch.
    ASSERT_NE(save_info, nullptr);
    EXPECT_DOUBLE_EQ(save_info->units(), 25.4);
}

TEST_F(ImporterTest, UserOptionsReachTheirReaders) {
    VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument);
    // Takes a fresh importer for each option and returns it, so that its own options can be looked
    // at while it lives.
    auto const importerWith = [&](char const* name, VORNValue const& value) {
        VORNHandleOf<VORNTolmBRepImporter> const importer(new VORNTolmBRepImporter(document));
        importer->SetUserOption(name, value);
        EXPECT_EQ(importer->ProcessUserOptions(), VORN_S_OK);
        return importer;
    };
    auto const valueOf = [](VORNHandleOf<VORNTolmBRepImporter> const& importer, char const* name) {
        VORNOption* option = nullptr;
        // A missing option gives -1, which cannot be mistaken for a yes or no.
        return importer->GetOption(name, option).IsSuccess() ? VORNOptionUtils::GetIntValue(option) : -1;
    };
    for (bool const asSheets : {true, false}) {
        auto const importer = importerWith("TranslateSolidAsSheets", asSheets);
        // One user option drives two internal ones in opposite directions: solids asked for as
        // sheets switch topology off and its replacement by trimmed faces on.
        EXPECT_EQ(valueOf(importer, Name::Import_Mode_Solid_Tplgy), !asSheets);
        EXPECT_EQ(valueOf(importer, Name::Import_Mode_Solid_Tplgy_false_Trim), asSheets);
    }
    auto const resurfacing = importerWith(Name::DoSplineResurface, true); // a number, to its readers
    VORNOption* option = nullptr;
    int number = 0;
    VORNValue value;
    resurfacing->GetOption(Name::DoSplineResurface, option);
    option->GetValue(value);
    // The value was given as a yes, but must now be readable as the integer 1.
    EXPECT_TRUE(value.GetValue(number).IsSuccess() && number == 1);
    importerWith("Healing", true);
    EXPECT_TRUE(VORNOptionUtils::GetBoolValue(Ko_OptionDoc::HealBody));
    importerWith(Name::TranslateAttributePID, 5);
    EXPECT_EQ(VORNOptionUtils::GetIntValue(Ko_OptionDoc::TransferAttributePID), 5);
    importerWith("TranslateWorkPlanes", "neither yes nor no");
    // A text that is no yes or no is passed over without an error, and the option still reads
    // true.
    EXPECT_TRUE(VORNOptionUtils::GetBoolValue(Ko_OptionDoc::_transferWorkPlanes));
}

// What was finished before the user cancelled goes at once: nobody else knows of it.
TEST_F(ImporterTest, ACancelledImportLeavesNoBodiesBehind) {
    ScriptedBody source;
    for (int i = 0; i < 3; ++i) source.solid({source.shellOfBlock({2.0 * i, 0, 0}, {2.0 * i + 1, 1, 1})});
    VORNProbeBRepExporter probe(&source);
    VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument);
    VORNHandleOf<VORNTolmBRepImporter> importer(new VORNTolmBRepImporter(document));
    // The user cancels as the third body is announced, when two are finished already.
    probe.actNext(
        "PreProcessBody", [] { throw VORNAbortException(); }, 3);
    long const before = undoable::living();
    EXPECT_THROW(importer->DoImport(&probe), VORNAbortException);
    // The two finished bodies must be gone from the importer's list and from the kernel, though
    // the importer itself still lives.
    EXPECT_EQ(importer->GetNumberOfBodies(), 0);
    EXPECT_EQ(undoable::living(), before);
}

} // namespace
