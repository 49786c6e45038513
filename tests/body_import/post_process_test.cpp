// What an import hands to its document, and what it says of it.
#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <stdexcept>
#include <string>

#include "attributes/VORNTolmBRepAttribTransfer.h"
#include "body_import/VORNTolmMTPostProcessWork.h"
#include "foundation/product_data.h"
#include "model/ko_bodytag.h"
#include "model/ko_doctag.h"
#include "model/walks.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"
#include "platform/framework/documents/import_machine.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/test_plan.h"
#include "platform/kernel/runtime/threads.h"
#include "platform/kernel/runtime/undo.h"
#include "tests/body_export/exported.h"
#include "tests/body_import/importing.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/default_options.h"
#include "tests/support/sample_bodies.h"
#include "tests/support/scripted_body.h"
#include "tests/support/stray_geometry.h"

namespace {

class PostProcessTest : public DefaultOptionsTest {
protected:
    // An abort that a test has requested would otherwise still be pending in the next one. The
    // destructor runs also when an assertion has ended the test early.
    ~PostProcessTest() override { VORNCallbackShared::ClearAbort(); }
};

// Gives one line for each item, label and count, such as "Solid Bodies 1", until GetItemAt returns
// false. Without a summary the text is empty.
std::string summaryOf(VORNTolmBRepImporter& importer) {
    VORNImporterSummary* summary = nullptr;
    importer.GetSummary(summary);
    std::string text;
    VORNString label;
    for (int i = 0, count = 0; summary && summary->GetItemAt(i, label, count); ++i)
        text += std::string(VORNStringAsciiCharUtil(label)) + ' ' + std::to_string(count) + '\n';
    return text;
}

TEST_F(PostProcessTest, BodiesAndLayersReachTheDocumentInOrder) {
    Ko_OptionDoc::TransferLayer->SetValue(true);
    Ko_OptionDoc::AttachSrcFileUnitAsAttrib->SetValue(true);
    ScriptedBody source("Scripted", VORNUnitInch);
    // Three solids on two different layers make five entities in the document: three bodies, then
    // two groups.
    for (int const layer : {4, 2, 4}) source[source.solid({source.shellOfBlock({0, 0, 0}, {1, 1, 1})})].layer = layer;
    // Has to be set before the import, because Imported runs the post-processing, too, within its
    // constructor.
    set_sending_system_unit(VORNUnitInch);
    Imported const target(source);
    clear_sending_system_unit();

    std::vector<ENTITY*> const entities = entries_of(target.entities());
    ASSERT_EQ(entities.size(), 5u);
    for (int i = 0; i < 5; ++i) {
        // An inch is 0.0254 m. The layers carry no such attribute, which is read as 0 here.
        auto* const unit = static_cast<ATTRIB_GEN_REAL*>(find_named_attribute(entities[i], "ATTRIB_XTOLM_CONVFACT"));
        EXPECT_EQ(is_BODY(entities[i]), i < 3);
        EXPECT_EQ(unit ? unit->value() : 0, i < 3 ? 0.0254 : 0);
    }
    int number = 0;
    // Layers stand in the order in which the solids first name them: 4 comes before 2 and holds
    // the first and the third solid.
    EXPECT_TRUE(Ko_AttribTransfer::getID(entities[3], number));
    EXPECT_EQ(number, 4);
    EXPECT_EQ(static_cast<QEBGROUP*>(entities[3])->members().count(), 2);
}

TEST_F(PostProcessTest, ADocumentGetsSolidsThenLayersThenFiltersAndTheUnitOfItsSourceWhenAsked) {
    set_sending_system_unit(VORNUnitInch);
    for (bool const isNoted : {false, true}) {
        Ko_OptionDoc::AttachSrcFileUnitAsAttrib->SetValue(isNoted);
        BODY* const body = make_cube();
        VERTEX* const point = vertex_at({0, 0, 0});
        QEBGROUP *const layer = new QEBGROUP, *const filter = new QEBGROUP;
        VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument);
        VORNHandleOf<VORNTolmBRepImporter> const importer(new VORNTolmBRepImporter(document));
        Ko_DocumentTag made(document);
        // The filter goes in before the layer on purpose: the expected order then can't come from
        // the order of these calls.
        made.AddLayerFilter(filter);
        made.AddLayer(layer);
        // The body is added twice, yet the list expected below has it once, at its first place.
        for (ENTITY* const solid : std::initializer_list<ENTITY*>{body, point, body})
            made.AddBody(Ko_BodyTag::ofEntity(solid));

        Ko_DocumentTag* tag = &made;
        EXPECT_EQ(importer->SetEntitiesToBaseDocFrom(tag), VORN_S_OK);
        ENTITY_LIST* entities = nullptr;
        document->GetNativeEntityList(entities);
        EXPECT_EQ(entries_of(*entities), (std::vector<ENTITY*>{body, point, layer, filter}));
        // The unit is noted on the body and on the free vertex, never on the layer or the filter,
        // and on nothing at all while the option is off.
        for (ENTITY* const entity : *entities)
            EXPECT_EQ(find_named_attribute(entity, "ATTRIB_XTOLM_CONVFACT") != nullptr,
                      isNoted && entity != layer && entity != filter);
    }
    clear_sending_system_unit();
}

// An importer that has made one body, in a conversion of its own.
struct Delivery {
    // Leaves the importer ready for DoPostProcess. With inBatch its body waits until the importer
    // flagged as last is post-processed; alone it is delivered by its own call. The importer isn't
    // handed the context: both merely name the same document.
    Delivery(BODY* body, bool inBatch, bool isLast) {
        context.Begin(nullptr, document);
        context.EnableUMBMultiThread(inBatch);
        context.SetMultiThreadFlag(inBatch);
        context.SetLastInstanceFlag(isLast);
        importer->AddBody(body);
    }
    int arrived() const {
        ENTITY_LIST* entities = nullptr;
        document->GetNativeEntityList(entities);
        return entities->count();
    }

    // The order of these members counts: the importer is built from the document, so the document
    // has to be initialised first. They are destroyed in reverse, the importer before the context
    // and the document.
    VORNHandleOf<VORNTolmDocument> document{new VORNTolmDocument};
    VORNConverter context;
    VORNHandleOf<VORNTolmBRepImporter> importer{new VORNTolmBRepImporter(document)};
};

TEST_F(PostProcessTest, HostAndSummaryHearOfTheDocumentInABatchAndAlone) {
    // Static, because a lambda that is to serve as a plain function pointer can't capture a local
    // variable.
    static int told;
    VORNTolmSetProductDataCallback(
        [](ENTITY_LIST* entities, char const*, char const*, char const*, bool) { told += entities->count(); });
    for (bool const inBatch : {false, true})
        for (bool const isWanted : {false, true}) {
            SCOPED_TRACE(testing::Message() << inBatch << isWanted);
            Ko_OptionDoc::HealBodyPostProcessPell->SetValue(isWanted);
            // Being the last of its batch as well as the only one, the cube arrives by its own
            // DoPostProcess in either mode.
            Delivery const cube(make_cube(), inBatch, true);
            told = 0;
            EXPECT_EQ(cube.importer->DoPostProcess(), VORN_S_OK);
            // The callback gets a list with the one cube, so the sum is 1 if the option is on. If
            // it is off, the callback isn't heard and told stays 0.
            EXPECT_EQ(told, isWanted ? 1 : 0);
            EXPECT_TRUE(summaryOf(*cube.importer).starts_with("Mixed Bodies 0\nSolid Bodies 1\n"));
        }
    // The callback would otherwise outlast this test and go on counting in later ones.
    VORNTolmSetProductDataCallback(nullptr);
}

TEST_F(PostProcessTest, ALayerThatTheHostHasDeletedMeanwhileTakesNobody) {
    Ko_OptionDoc::TransferLayer->SetValue(true);
    QEBGROUP* const deleted = decorate({make_cube()}, {.layer = 4}).front();
    VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument(list_of({deleted})));
    VORNHandleOf<VORNTolmBRepImporter> const importer(new VORNTolmBRepImporter(document));
    // The document was given this group as its layer 4 and isn't told of the loss. The importer
    // was made before it, too, so whatever it has noted of the layers may now name a dead group.
    api_ct_lose_group(deleted);
    ScriptedBody source;
    source[source.solid({source.shellOfBlock({0, 0, 0}, {1, 1, 1})})].layer = 4;
    EXPECT_EQ(importer->DoImport(&source), VORN_S_OK);
    ENTITY_LIST layers;
    api_ct_return_groups(importer->GetBodyAt(0)->getEntity(), layers);
    // DoImport alone has put the body into a layer. It has to be in exactly one group, and in a
    // living one, though the solid asks for the same number 4 as the deleted group had.
    ASSERT_EQ(layers.iteration_count(), 1);
    EXPECT_FALSE(layers.first()->dead());
}

TEST_F(PostProcessTest, AnInterruptedHandOverCostsNoOtherDocument) {
    // Taken before anything is made and compared after the inner scope has destroyed documents and
    // importers, so anything left behind by the interruption shows as a difference.
    long const before = undoable::living();
    {
        BODY* const point = make_point({1, 2, 3});
        VORNString set("holes");
        VORNTolmBRepAttribTransfer::SetPSETIndentifier(point, set);
        // The cube's importer isn't the last of the batch, the point's is. So the second
        // DoPostProcess below delivers both documents, and the failure strikes while the cube is
        // still waiting.
        Delivery const whole(make_cube(), true, false), interrupted(point, true, true);
        // With this option off, the points of a set are put into a group, which is what leads to
        // the call that the plan interrupts.
        interrupted.importer->SetOption("PsetToPolyline", false);
        EXPECT_EQ(whole.importer->DoPostProcess(), VORN_S_OK);
        kernel_test_plan plan;
        plan.interrupt("api_ct_add_to_group");
        // The failure is reported by the importer it belongs to. Its document stays empty, while
        // the cube still reaches its own.
        EXPECT_EQ(interrupted.importer->DoPostProcess(), VORN_E_FAIL);
        EXPECT_EQ(interrupted.arrived(), 0);
        EXPECT_EQ(whole.arrived(), 1);
    }
    EXPECT_EQ(undoable::living(), before);
}

TEST_F(PostProcessTest, TheLastOfABatchFinishesItAlsoWhenItsImportBrokeOff) {
    // Thrown out of the copying of a body; DoImport has to turn it into VORN_E_FAIL instead of
    // letting it through.
    struct Thrower : Gk_Observer {
        void setMax(int) override { throw std::runtime_error("lost"); }
    };
    Delivery const whole(make_cube(), true, false), broken(make_cube(), true, true);
    EXPECT_EQ(whole.importer->DoPostProcess(), VORN_S_OK);
    ScriptedBody source; // of kernel bodies: their copying is watched
    source.GetDocument()->SetTranslatorName("XTolm");
    Gk_ObserverUtil::CoreTplgyBodyTransPhase.observer = std::make_shared<Thrower>();
    EXPECT_EQ(broken.importer->DoImport(&source), VORN_E_FAIL);
    // The observer is shared by all imports, so it is taken away before the post-processing and
    // the tests that follow.
    Gk_ObserverUtil::CoreTplgyBodyTransPhase.observer.reset();
    // Has to be called even after a failed import, since the last importer finishes the batch. It
    // returns the failure for its own document, which gets nothing, and still delivers the cube
    // waiting in the other.
    EXPECT_EQ(broken.importer->DoPostProcess(), VORN_E_FAIL);
    EXPECT_EQ(broken.arrived(), 0);
    EXPECT_EQ(whole.arrived(), 1);
}

TEST_F(PostProcessTest, AnImporterThatLeavesItsBatchTakesItsBodiesAlong) {
    Ko_OptionDoc::TransferLayer->SetValue(true);
    ScriptedBody source;
    source[source.solid({source.shellOfBlock({0, 0, 0}, {1, 1, 1})})].layer = 4;
    BODY* const body = make_cube();
    // Not the last of its batch, so DoPostProcess below succeeds without handing over the bodies.
    // Not const either, as its importer is let go before the end.
    Delivery early(body, true, false);
    EXPECT_EQ(early.importer->DoImport(&source), VORN_S_OK);
    EXPECT_EQ(early.importer->DoPostProcess(), VORN_S_OK);
    // Gives up the importer while its bodies are still waiting. They have to die with it, or
    // nobody would own them.
    early.importer = {};
    EXPECT_TRUE(body->dead());
    ENTITY_LIST* entities = nullptr;
    early.document->GetNativeEntityList(entities);
    ASSERT_EQ(entities->count(), 1); // the document has the layer already
    EXPECT_FALSE(entities->first()->dead());
}

TEST_F(PostProcessTest, TheSummaryCountsEachKindOnce) {
    using Marks = VORNTolmBRepAttribTransfer;
    BODY *const surface = make_patch(), *const curve = make_wire({{0, 0, 0}, {1, 0, 0}}, {{0, 1}}),
                *const point = make_point({0, 0, 0});
    // A mark moves a body from its usual kind to a free one: the marked patch counts as a free
    // surface and no longer as a sheet body.
    Marks::SetFreeSurface(surface);
    Marks::SetFreeCurve(curve);
    Marks::SetFreePoint(point);
    ENTITY_LIST const entities =
        list_of({make_cube(), make_sphere({0, 0, 0}, 1), make_grid(4), surface, curve, point, make_patch(),
                 make_point({1, 0, 0}), vertex_at({0, 0, 0}), make_wire({{0, 0, 0}, {1, 0, 0}}, {{0, 1}}), loose_face(),
                 line_between(vertex_at({0, 0, 0}), vertex_at({1, 0, 0})), new QEBGROUP});
    VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument(entities));
    VORNHandleOf<VORNTolmBRepImporter> const importer(new VORNTolmBRepImporter(document));
    importer->UpdateConversionSummary();
    // Solids are the cube and the sphere; sheets the grid, the unmarked patch and the loose face;
    // wires the unmarked wire and the single edge; acorns the unmarked point and the lone vertex.
    // With the three marked bodies that makes twelve of the thirteen entities, as the group is
    // counted nowhere.
    EXPECT_EQ(summaryOf(*importer), "Mixed Bodies 0\nSolid Bodies 2\nSheet Bodies 3\nWire Bodies 2\nAcorn Bodies 2\n"
                                    "Free Surfaces 1\nFree Curves 1\nFree Points 1\n");
}

// There and back again along one edge: nothing is missing, and there is nothing to be seen.
TEST_F(PostProcessTest, FacesThatCollapsedAreTold) {
    // Has to exist before the import, which sends the warning while Imported is being constructed.
    VORNEventRecorder const heard;
    ScriptedBody source;
    auto const sound = source.polygon({source.vertex(0, 0, 0), source.vertex(4, 0, 0), source.vertex(0, 3, 0)});
    auto const edge = source.line(source.vertex(0, 0, 5), source.vertex(4, 0, 5));
    auto const face = source.polygon({source.vertex(0, 0, 5), source.vertex(4, 0, 5), source.vertex(0, 3, 5)});
    // Replaces the triangle's loop by one edge used forwards and backwards, which encloses no
    // area. The sound face beside it leaves the body something to consist of.
    source[face].loops = {source.loop({source.coedge(edge), source.coedge(edge, false)})};
    source.sheets({source.shell({sound, face})});
    Imported const target(source, {{"Healing", false}});
    EXPECT_TRUE(summaryOf(*target.importer).ends_with("Free Points 0\nCollapsed Faces 1\n"));
    std::vector<std::string> const told = heard.GetLines();
    EXPECT_EQ(std::ranges::count(told, "VORNWarningEvent \"1 faces collapsed\""), 1);

    VORNHandleOf<VORNTolmBRepImporter> const next(new VORNTolmBRepImporter(target.document)); // it didn't make them
    next->UpdateConversionSummary();
    // The line on collapsed faces appears only if there are some; otherwise the summary ends with
    // the free points.
    EXPECT_TRUE(summaryOf(*next).ends_with("Free Points 0\n"));
}

// An edge off its faces leaves some room beside it, and still nothing to be seen.
TEST_F(PostProcessTest, AFaceHasCollapsedThoughItsEdgesStandApart) {
    BODY* const body = make_cube();
    EDGE* const edge = straightEdge(body);
    FACE* const strip = make_strip(edge);
    convert_to_spline(edge);
    sg_add_pcurves_to_entity(strip);
    // Shifted last, by 0.001 along each axis or about 0.0017 in all, so that the pcurves are made
    // while the edge still lies on its faces.
    move_curve(edge, {0.001, 0.001, 0.001});
    VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument);
    VORNHandleOf<VORNTolmBRepImporter> const importer(new VORNTolmBRepImporter(document));
    ENTITY_LIST goods = list_of({body});
    // Taken in after the importer was made. An importer made for a document that already holds its
    // collapsed faces reports none, as the test above shows.
    document->TakeIn(goods);
    importer->UpdateConversionSummary();
    EXPECT_TRUE(summaryOf(*importer).ends_with("Collapsed Faces 1\n"));
}

TEST_F(PostProcessTest, PointsOfASetAreGroupedUnlessTheyAreToBePolylines) {
    for (bool const asPolylines : {true, false}) {
        BODY* const point = make_point({1, 2, 3});
        VORNString set("holes");
        VORNTolmBRepAttribTransfer::SetPSETIndentifier(point, set);
        Exported const source({point});
        Imported const target(*source.exporter, {{"PsetToPolyline", asPolylines}});
        ASSERT_EQ(target.entities().iteration_count(), 1);
        // There is one entity either way. With the option off it is the group, and the point isn't
        // listed beside it; with the option on it is no group.
        EXPECT_EQ(is_QEBGROUP(target.entities().first()), !asPolylines);
    }
}

// The check of a body asks the user whether to go on.
TEST_F(PostProcessTest, ACancellationDuringTheRepairLeavesTheDocumentAsItWas) {
    Ko_OptionDoc::CheckBody->SetValue(true);
    QEBGROUP* const layer = decorate({make_cube()}, {.layer = 3}).front();
    long const before = undoable::living();
    {
        ScriptedBody source;
        source.solid({source.shellOfBlock({0, 0, 0}, {1, 1, 1})});
        VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument(list_of({layer})));
        VORNHandleOf<VORNTolmBRepImporter> const importer(new VORNTolmBRepImporter(document));
        EXPECT_EQ(importer->DoImport(&source), VORN_S_OK);
        EXPECT_EQ(importer->GetNumberOfBodies(), 1);
        // Requested only after DoImport has succeeded, so that the post-processing is the first to
        // notice it.
        VORNCallbackShared::RequestAbort();
        // A cancellation leaves as an exception, not as a result code. The importer has dropped
        // its body by then, and a second call has nothing to deliver and returns VORN_E_FAIL.
        EXPECT_THROW(importer->DoPostProcess(), VORNAbortException);
        EXPECT_EQ(importer->GetNumberOfBodies(), 0);
        EXPECT_EQ(importer->DoPostProcess(), VORN_E_FAIL);
    }
    EXPECT_FALSE(layer->dead());
    // The solid is gone without a trace, while the layer that was there before the import lives
    // on.
    EXPECT_EQ(undoable::living(), before);
}

TEST_F(PostProcessTest, QueuedDocumentsComeBackLatestFirst) {
    // One thread and four have to give the same order and the same results.
    for (int const threads : {1, 4}) {
        set_thread_count(threads);
        VORNTolmMTPostProcessWork work;
        Ko_DocumentTag first(nullptr), second(nullptr), gone(nullptr), third(nullptr);
        BODY* const point = make_point({0, 0, 0});
        for (ENTITY* const entity : std::initializer_list<ENTITY*>{point, found(api_get_vertices, point).first()})
            Ko_AttribTransfer::setLabel(entity, VORNString("origin")); // the point's name goes before the body's
        first.AddBody(point);
        Ko_OptionDoc::OutputAcornBodyAsVERTEX->SetValue(true);
        // Counted before the work begins. Turning the point's body into a VERTEX leaves a dead
        // entity, and the higher count below shows that it is recorded in the caller's stream,
        // whichever thread did the work.
        std::size_t const dead = get_default_stream(true)->dead_entities();
        for (Ko_DocumentTag* const each : {&first, &second, &gone, &third})
            work.add(new VORNTolmMTPostProcessDoc{.document = each});
        EXPECT_TRUE(work.withdraw(&gone));
        // A document can be withdrawn once; the second attempt finds it no longer queued and says
        // so.
        EXPECT_FALSE(work.withdraw(&gone));

        VORNDynamicArray<Ko_DocumentTag*> documents;
        EXPECT_TRUE(work.complete(documents));
        // Queued as first, second, gone, third; without the withdrawn one and in reverse that
        // gives third, second, first.
        EXPECT_EQ(std::vector(documents.begin(), documents.end()), (std::vector{&third, &second, &first}));
        EXPECT_TRUE(is_VERTEX(first.GetSolidAt(0)->getEntity()));
        EXPECT_GT(get_default_stream(true)->dead_entities(), dead); // its history came along
        interrupt_kernel();
        EXPECT_THROW(work.add(new VORNTolmMTPostProcessDoc{.document = &gone}), tolm_exception);
        // The document refused by add isn't queued, so there is nothing left to complete, and the
        // array keeps its three entries from before.
        EXPECT_TRUE(work.complete(documents));
        EXPECT_EQ(documents.count(), 3);

        HISTORY_STREAM *const own = get_default_stream(true), other;
        VORNTolmMTPostProcessDoc item{.stream = &other, .document = &gone};
        // Works on the item's own stream, but has to put the caller's default stream back before
        // it returns.
        work.process(&item);
        EXPECT_EQ(get_default_stream(false), own);
    }
    // The thread count outlives the test, so it is set back to a single thread for those that
    // follow.
    set_thread_count(1);
}

} // namespace
