/*
 * Checks the parts around a conversion one at a time: documents, the converter's link to them, the
 * options and summary of an importer, the default answers of exporters, and the import machine.
 * Most tests preset their outputs with odd values, so that an output left alone can be told from
 * one that was filled in. A small triangle body, made of numbers instead of geometry, stands in
 * where a topology has to be walked. Registries and options outlive a test, so tests that fill
 * them also empty them.
 */
#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "platform/framework/base/option_names.h"
#include "platform/framework/documents/attribute_exporter.h"
#include "platform/framework/documents/brep_exporter.h"
#include "platform/framework/documents/converter.h"
#include "platform/framework/documents/import_machine.h"
#include "tests/support/probe_brep_exporter.h"

namespace {

// Copies the characters at once, because the converting object is a temporary that ends with this
// statement.
std::string text(VORNString const& string) { return static_cast<char const*>(VORNStringAsciiCharUtil(string)); }

TEST(Documents, LeaveOutputsAloneUntilSomebodyAnswers) {
    VORNDocumentHandle const document(new VORNDocument);
    // None of the presets is a likely default, so a getter that fails and still writes would be
    // noticed.
    VORNUnit unit = VORNUnitFoot;
    VORNString format("preset"), header("preset");
    VORNRepLinker* links = nullptr;
    VORNExportRepresentation* exporter = nullptr;
    EXPECT_EQ(document->GetUnit(unit), VORN_E_ERROR);
    EXPECT_EQ(document->GetFormatName(format), VORN_E_ERROR);
    EXPECT_EQ(document->GetRepLinker(links, false), VORN_E_ERROR);
    EXPECT_EQ(document->GetExportRep(VornHeader, exporter), VORN_E_ERROR);
    EXPECT_EQ(VORNDocumentUtils::GetXType(document), nullptr);
    EXPECT_EQ(VORNDocumentUtils::GetXType(nullptr), nullptr);
    EXPECT_EQ(unit, VORNUnitFoot);
    EXPECT_EQ(text(format), "preset");
    EXPECT_EQ(links, nullptr);

    document->SetUnit(VORNUnitInch);
    // One header value is enough for the document to offer a header exporter. That exporter
    // answers for this key and fails for others, such as "AUTHOR".
    document->SetHeaderValue("PRODUCT_NAME", "gearbox");
    EXPECT_EQ(document->GetUnit(unit), VORN_S_OK);
    EXPECT_EQ(unit, VORNUnitInch);
    ASSERT_EQ(document->GetExportRep(VornHeader, exporter), VORN_S_OK);
    EXPECT_EQ(exporter->GetKeyValue(0, "AUTHOR", header), VORN_E_ERROR);
    EXPECT_EQ(exporter->GetKeyValue(0, "PRODUCT_NAME", header), VORN_S_OK);
    EXPECT_EQ(text(header), "gearbox");
}

TEST(Documents, KnowTheirConverterWhileItLives) {
    VORNTranslators::Clear();
    VORNTranslators::Register(
        {.name = "Any", .documentType = "ANY", .newDocument = [](VORNConverter*) { return new VORNDocument; }});
    VORNDocumentHandle const source(new VORNDocument), target(new VORNDocument);
    VORNDocument* made = nullptr;
    auto context = std::make_unique<VORNConverter>();
    // Begin ties source and target to the converter. The third document gets its tie from the
    // factory, which is handed the context.
    context->Begin(source, target);
    ASSERT_EQ(context->GetDocumentFactory()->CreateDocument("ANY", context.get(), made), VORN_S_OK);
    // The handle keeps the created document alive beyond the converter, so its link can still be
    // looked at afterwards.
    VORNDocumentHandle const kept(made);
    for (VORNDocument* document : {source.operator->(), target.operator->(), made}) {
        EXPECT_EQ(document->GetTranslationContext(), context.get());
    }
    // The documents outlive the converter, so it must clear their links when it goes, or they
    // would point to a destroyed object.
    context.reset();
    for (VORNDocument* document : {source.operator->(), target.operator->(), made}) {
        EXPECT_EQ(document->GetTranslationContext(), nullptr);
    }
    // On entry the pointer still holds the earlier document. A failed creation must reset it to
    // null and not leave the old one to be taken for a new one.
    EXPECT_EQ(VORNDocumentFactory().CreateDocument("OTHER", nullptr, made), VORN_E_ERROR);
    EXPECT_EQ(made, nullptr);
    VORNTranslators::Clear();
}

TEST(Converter, ScalesByTheUnitsOfItsDocuments) {
    VORNDocumentHandle const source(new VORNDocument), target(new VORNDocument);
    VORNConverter context;
    context.Begin(source, target);
    double scale = 0.0;
    EXPECT_EQ(context.GetScaleFactor(scale), VORN_S_OK);
    EXPECT_EQ(scale, 1.0); // 0.0 would put every origin into one point

    source->SetUnit(VORNUnitInch);
    target->SetUnit(VORNUnitCentimetre);
    context.GetScaleFactor(scale);
    // The factor leads from source to target: one inch is 2.54 centimetres.
    EXPECT_DOUBLE_EQ(scale, 2.54);
}

TEST(Representations, LookForOptionsWhereCallersPutThem) {
    VORNDocumentHandle const source(new VORNDocument), target(new VORNDocument);
    target->SetTranslatorName("Somewhere");
    VORNConverter context;
    // The importer knows only its target. Begin ties that to the context, which is how the user
    // options added below can be found from the importer.
    context.Begin(source, target);
    context.UserOptions().AddOption("Healing", true);
    VORNImportRepresentation importer(target);
    VORNOption* option = nullptr;

    EXPECT_EQ(importer.GetUserOption("Healing", option), VORN_S_OK);
    EXPECT_TRUE(VORNOptionUtils::GetBoolValue(option));
    importer.SetUserOption("Healing", false);
    importer.GetUserOption("Healing", option);
    EXPECT_FALSE(VORNOptionUtils::GetBoolValue(option));
    EXPECT_EQ(importer.GetUserOption("Unknown", option), VORN_E_ERROR);
    // A failed search clears the pointer, so the option found just before cannot be mistaken for
    // the answer.
    EXPECT_EQ(option, nullptr);

    VORNOptions required;
    required.AddOption("SaveMode", 7);
    // Required options are found in two places: through the importer, and in the global manager
    // under the name of the target's translator.
    importer.SetRequiredOptions(required);
    EXPECT_EQ(importer.GetOption("SaveMode", option), VORN_S_OK);
    EXPECT_EQ(VORNOptionUtils::GetIntValue(option), 7);
    EXPECT_EQ(VORNOptionUtils::GetIntValue(VORNInternalOptionManager::GetOption("/Somewhere/SaveMode")), 7);
    // Starts the importer afresh, after which the required option can no longer be found through
    // it.
    importer.InitializeOptions();
    EXPECT_EQ(importer.GetOption("SaveMode", option), VORN_E_ERROR);
    VORNInternalOptionManager::RemoveOption("/Somewhere/SaveMode");
}

TEST(Representations, SummariseEachKindOnce) {
    VORNImportRepresentation importer(nullptr);
    VORNImporterSummary* summary = nullptr;
    importer.GetSummary(summary);
    // No summary exists until it is initialised, and asking for it earlier gives null.
    EXPECT_EQ(summary, nullptr);
    importer.InitializeVORNImporterSummary();
    ASSERT_EQ(importer.GetSummary(summary), VORN_S_OK);

    auto& totals = static_cast<VORNDefaultImporterSummary&>(*summary);
    totals.AddItem("Solids", 1);
    totals.AddItem("Sheets", 2);
    // The second record for "Solids" replaces the first, so the count is 3 and not 1 + 3 = 4, and
    // there are still two items.
    totals.AddItem("Solids", 3); // totals are recorded again on every update
    VORNString label;
    int count = 0;
    EXPECT_EQ(summary->GetNumberOfItems(), 2);
    ASSERT_TRUE(summary->GetItemAt(0, label, count));
    EXPECT_EQ(text(label), "Solids");
    EXPECT_EQ(count, 3);
    // Positions start at 0, so with two items 2 is the first one past the end.
    EXPECT_FALSE(summary->GetItemAt(2, label, count));
}

TEST(Exporters, AnswerWhatTheyCanWithoutHelp) {
    struct Boxed : VORNDefaultBRepExporter {
        using VORNDefaultBRepExporter::VORNDefaultBRepExporter;
        // The one answer that this exporter adds. The query for a shell's box below is expected to
        // fall back on it.
        QEBIResult GetBoundingBox(Id const&, double* low, double* high) override {
            *low = -1.0;
            *high = 1.0;
            return VORN_S_OK;
        }
    } exporter(nullptr);

    int bodies = 5;
    EXPECT_EQ(static_cast<VORNBRepExporter&>(exporter).GetNumberOfBodies(bodies), VORN_E_DEFAULT);
    EXPECT_EQ(bodies, 5);
    bool precise = false;
    double tolerance = 1.0, low = 0.0, high = 0.0;
    // Without better knowledge an edge counts as precise, and the tolerance of 1.0 passed in is
    // overwritten with 0.
    EXPECT_EQ(exporter.IsEdgePrecise({}, precise, tolerance), VORN_S_OK);
    EXPECT_TRUE(precise);
    EXPECT_EQ(tolerance, 0.0);
    EXPECT_EQ(exporter.GetBoundingBoxFromShell({}, &low, &high), VORN_S_OK);
    EXPECT_EQ(high, 1.0);
    EXPECT_TRUE(exporter.IsSupplyingCorrectOrientations());
    EXPECT_FALSE(exporter.GetWrappedCurve(nullptr).IsValid());

    int aliases = 2;
    VORNString* names = new VORNString[2];
    VORNAttributeExporter attributes;
    // Releasing resets count and pointer together, so a second call with the same variables finds
    // nothing to do and still succeeds.
    attributes.ReleaseAlias(aliases, names);
    EXPECT_EQ(aliases, 0);
    EXPECT_EQ(names, nullptr);
    EXPECT_EQ(attributes.ReleaseAlias(aliases, names), VORN_S_OK);
}

// A body with one shell of one triangle, each entity known by its number.
class Triangle : public VORNBRepExporter {
public:
    using VORNBRepExporter::VORNBRepExporter;
    // Coedges are 10 to 12, edges 20 to 22 and vertices 30 to 32, so adding 10 leads from a coedge
    // to its edge and from an edge to its start vertex.
    enum { Body = 1, Shell, Face, Loop, FirstCoedge = 10, FirstEdge = 20, FirstVertex = 30 };
    static Id id(int number) {
        // The number itself is stored as the entity's pointer. It can be compared and converted
        // back, but there is nothing behind it to read.
        return Id(reinterpret_cast<void*>(static_cast<std::intptr_t>(number)), "", nullptr, "", {});
    }
    static int number(Id const& id) { return static_cast<int>(reinterpret_cast<std::intptr_t>(id.GetNativeEntity())); }

    QEBIResult GetNumberOfShellsFromBody(Id const&, int& n) override { return n = 1, VORN_S_OK; }
    QEBIResult GetShellFromBodyAt(Id const&, int, Id& shell) override { return shell = id(Shell), VORN_S_OK; }
    QEBIResult GetNumberOfFacesFromShell(Id const&, int& n) override { return n = 1, VORN_S_OK; }
    QEBIResult GetFaceFromShellAt(Id const&, int, Id& face) override { return face = id(Face), VORN_S_OK; }
    QEBIResult GetNumberOfLoopsFromFace(Id const&, int& n) override { return n = 1, VORN_S_OK; }
    QEBIResult GetLoopFromFaceAt(Id const&, int&, Id& loop) override { return loop = id(Loop), VORN_S_OK; }
    QEBIResult GetNumberOfCoedgesFromLoop(Id const&, int& n) override { return n = 3, VORN_S_OK; }
    QEBIResult GetCoedgeFromLoopAt(Id const&, int& i, Id& coedge) override {
        return coedge = id(FirstCoedge + i), VORN_S_OK;
    }
    QEBIResult GetEdgeFromCoedge(Id const& coedge, Id& edge) override {
        return edge = id(number(coedge) + 10), VORN_S_OK;
    }
    QEBIResult GetEdgeStartVertex(Id const& edge, Id& vertex) override {
        return vertex = id(number(edge) + 10), VORN_S_OK;
    }
    QEBIResult GetEdgeEndVertex(Id const& edge, Id& vertex) override {
        // The end is the start of the next edge, and the last edge closes the ring: 22 gives (22 +
        // 1 - 20) % 3 = 0, which is vertex 30.
        return vertex = id(FirstVertex + (number(edge) + 1 - FirstEdge) % 3), VORN_S_OK;
    }
    QEBIResult ReleaseGeometryOfTopology(Id const& topology, int kind) override {
        // Entities that are reached twice, as each vertex is from two edges, leave one entry with
        // the kind given last.
        released[number(topology)] = kind;
        return VORN_S_OK;
    }
    std::map<int, int> released; // entity to kind
};

TEST(Exporters, ReleaseTheGeometryOfSheets) {
    Triangle exporter(nullptr);
    EXPECT_EQ(VORNBRepExporterUtils::GetNumberOfFacesIn2DShellsFromBody(&exporter, Triangle::id(Triangle::Body)), 1);
    VORNBRepExporterUtils::ReleaseGeometryOf2DShells(&exporter, Triangle::id(Triangle::Body), 1);
    // Face, coedges, edges and vertices are released, each with its own kind. Body 1, shell 2 and
    // loop 4 must not appear.
    std::map<int, int> const expected{{3, 4},  {10, 2}, {11, 2}, {12, 2}, {20, 1},
                                      {21, 1}, {22, 1}, {30, 0}, {31, 0}, {32, 0}};
    EXPECT_EQ(exporter.released, expected);
}

TEST(Exporters, CanBeProbed) {
    Triangle inner(nullptr);
    VORNProbeBRepExporter probe(&inner);
    VORNIdentifier const owner(&inner, "", nullptr, "", {});
    // Asks through the probe each time, so the same question shows first the inner exporter's 3
    // and then the count set in its place.
    auto const count = [&] {
        int n = 0;
        EXPECT_EQ(probe.GetNumberOfCoedgesFromLoop(owner, n), VORN_S_OK);
        return n;
    };
    EXPECT_EQ(count(), 3);
    probe.setCount("GetNumberOfCoedgesFromLoop", 0);
    EXPECT_EQ(count(), 0);

    VORNIdentifier shell;
    bool acted = false;
    // The last argument picks the call, counted from 1: the second one fails, the third one acts
    // and still answers as usual.
    probe.failNext("GetShellFromBodyAt", VORN_E_UNEXPECTED, 2);
    probe.actNext(
        "GetShellFromBodyAt", [&] { acted = true; }, 3);
    EXPECT_EQ(probe.GetShellFromBodyAt(owner, 0, shell), VORN_S_OK);
    EXPECT_EQ(probe.GetShellFromBodyAt(owner, 0, shell), VORN_E_UNEXPECTED);
    EXPECT_FALSE(acted);
    EXPECT_EQ(probe.GetShellFromBodyAt(owner, 0, shell), VORN_S_OK);
    EXPECT_TRUE(acted);
    // The failed call is counted too.
    EXPECT_EQ(probe.calls("GetShellFromBodyAt"), 3);
    EXPECT_EQ(probe.log().front(), "GetNumberOfCoedgesFromLoop");
}

TEST(ImportMachine, AnswersByPairThenByOptionThenByItself) {
    Gk_ImportMachine::Reset();
    VORNString const path = VORNInternalOptionManager::MakePath("Target", VORNOptionName::Import_Mode_Solid_Tplgy);
    // With neither answers nor an option the built-in ones hold: yes for this filter, no for the
    // adapter.
    EXPECT_TRUE(Gk_ImportMachine::filterForTplgy("Target", nullptr));
    EXPECT_FALSE(Gk_ImportMachine::adapterForTplgyToTrim("Target", "Source"));
    // The option overrules the built-in answer, but only for the target in its path. "Other" still
    // gets the built-in yes.
    VORNInternalOptionManager::SetOption(path, false);
    EXPECT_FALSE(Gk_ImportMachine::filterForTplgy("Target", "Source"));
    EXPECT_TRUE(Gk_ImportMachine::filterForTplgy("Other", "Source"));
    // Answers for the pair come before the option. Only one of them is named here, and the filter,
    // left at its default, is true again although the option says false.
    Gk_ImportMachine::SetAnswers("Target", "Source", {.trimStitch = true});
    EXPECT_TRUE(Gk_ImportMachine::filterForTplgy("Target", "Source"));
    EXPECT_TRUE(Gk_ImportMachine::flagForTrimStitch("Target", "Source"));
    VORNInternalOptionManager::RemoveOption(path);

    struct Watch : Gk_Observer {
        void setDone(int done) override { last = done; }
        int last = 0;
    };
    auto const watch = std::make_shared<Watch>();
    Gk_ImportMachine::SetObserver("Face", "Target", nullptr, {"faces", watch});
    Gk_ImportMachine::fetchCallbackForEntity("Face", "Target", nullptr, false).setDone(3);
    // Even without an observer the call returns something that takes setDone, so callers need not
    // check. The watch must keep its 3.
    Gk_ImportMachine::fetchCallbackForEntity("Edge", "Target", nullptr, false).setDone(4); // nobody listens
    EXPECT_EQ(watch->last, 3);
    Gk_ImportMachine::Reset();
}

} // namespace
