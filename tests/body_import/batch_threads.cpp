// Several documents at once get the same bodies as one after the other.
#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <memory>
#include <string>
#include <thread>
#include <vector>

#include "body_export/VORNTolmBRepExporter.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/documents/converter.h"
#include "platform/kernel/entities/named_attrib.h"
#include "platform/kernel/runtime/messages.h"
#include "platform/kernel/runtime/test_plan.h"
#include "platform/kernel/runtime/threads.h"
#include "platform/kernel/runtime/undo.h"
#include "tests/body_import/importing.h"
#include "tests/support/default_options.h"
#include "tests/support/model_texts.h"
#include "tests/support/sample_bodies.h"
#include "tests/support/scripted_body.h"
#include "tests/support/structure.h"

namespace {

using Texts = std::vector<std::string>;

// One conversion of a kernel body that passes for one of another format.
struct Conversion {
    // The source wraps the given body and the target starts out empty. The translator's name leads
    // the conversion to the exporter that the fixture registers as "Elsewhere".
    explicit Conversion(BODY* body) : source(new VORNTolmDocument(list_of({body}))), target(new VORNTolmDocument) {
        source->SetTranslatorName("Elsewhere");
        source->SetUnit(VORNUnitMillimetre);
    }
    // Sets all three flags anew for each run. In a batch the bodies may be repaired on other
    // threads, and isLast says that no further conversion follows, so the batch can be brought to
    // its end.
    QEBIResult run(bool inBatch, bool isLast) {
        context->EnableUMBMultiThread(inBatch);
        context->SetMultiThreadFlag(inBatch);
        context->SetLastInstanceFlag(isLast);
        return QEBIConverter(context.get())
            .Convert(QEBIDocument(VORNDocumentHandle(source)), QEBIDocument(VORNDocumentHandle(target)));
    }
    // One text for each entity, without the numbers that differ from run to run. In a batch this
    // may be asked only once the batch has ended or the converter is gone.
    Texts made() const {
        ENTITY_LIST* entities = nullptr;
        target->GetNativeEntityList(entities);
        Texts texts;
        for (ENTITY* const entity : *entities) texts.push_back(textWithoutNumbers(list_of({entity})));
        return texts;
    }

    // Takes a plain function pointer, which fits the kernel's own is_BODY as well as a lambda
    // without captures.
    bool holds(int (*isSuch)(ENTITY const*)) const {
        ENTITY_LIST* entities = nullptr;
        target->GetNativeEntityList(entities);
        return std::ranges::any_of(entries_of(*entities), isSuch);
    }

    VORNHandleOf<VORNTolmDocument> source, target;
    // Declared after the documents and so destroyed before them: they are still there when the
    // converter winds up its work.
    std::unique_ptr<VORNConverter> context = std::make_unique<VORNConverter>();
};

class BatchThreads : public DefaultOptionsTest {
protected:
    BatchThreads() {
        VORNTranslator kernel = vornTolmTranslator();
        kernel.importers["BRep"] = vornFactory<VORNImportRepresentation>(VORNCreateTolmBRepImporter);
        VORNTranslators::Register(kernel);
        VORNTranslators::Register(
            {.name = "Elsewhere",
             .exporters = {{"BRep", vornFactory<VORNExportRepresentation>(VORNCreateTolmBRepExporter)}}});
        // By now the sample bodies exist, since members are initialised before this body runs.
        // Four threads let several repairs overlap.
        set_thread_count(4);
        for (VORNOption* const option :
             {Ko_OptionDoc::CheckBody, Ko_OptionDoc::OutputAcornBodyAsVERTEX, Ko_OptionDoc::TransferLayer})
            option->SetValue(true);
    }
    ~BatchThreads() override {
        // Options aside, this state belongs to the whole process. A test that stopped halfway may
        // have left its request to abort, which would end the next test's conversions too.
        VORNCallbackShared::ClearAbort();
        set_thread_count(1);
        VORNTranslators::Clear();
    }

    std::vector<Texts> convertAll(bool inBatch) {
        std::vector<Conversion> conversions;
        // All conversions are made before the first one runs, so the vector grows no more and the
        // address of its last element can mark the end of the batch.
        for (sample_body const& sample : sample_bodies()) conversions.emplace_back(bodies[sample.name]);
        for (Conversion& each : conversions) EXPECT_TRUE(each.run(inBatch, &each == &conversions.back()).IsSuccess());
        std::vector<Texts> made;
        // Read in a loop of its own, after the last run has ended the batch. Earlier the targets
        // could still lack their bodies.
        for (Conversion const& each : conversions) made.push_back(each.made());
        return made;
    }

    // Each sample gets a layer number of its own, which gives the transfer of layers something to
    // carry that could be mixed up between bodies.
    std::map<std::string, BODY*> bodies = [] {
        std::map<std::string, BODY*> made;
        for (sample_body const& sample : sample_bodies())
            decorate({made[sample.name] = sample.make()}, {.layer = static_cast<int>(made.size())});
        return made;
    }();
};

TEST_F(BatchThreads, GiveTheSameBodiesAsOneConversionAfterTheOther) {
    std::vector<Texts> const inTurn = convertAll(false), atOnce = convertAll(true);
    for (std::size_t i = 0; i < inTurn.size(); ++i) {
        SCOPED_TRACE(sample_bodies()[i].name);
        EXPECT_EQ(inTurn[i].size(), atOnce[i].size());
        // Order within a document doesn't matter. Equal sizes and each text found exactly once
        // mean that both roads made the same entities.
        for (std::string const& text : inTurn[i]) EXPECT_EQ(std::ranges::count(atOnce[i], text), 1);
    }
}

TEST_F(BatchThreads, NoteTheUnitOfEachSource) {
    Ko_OptionDoc::AttachSrcFileUnitAsAttrib->SetValue(true);
    // One body in two documents, so only the unit of the source can make the results differ. Both
    // go into one batch, and a unit kept for the whole batch would show in one of the two.
    Conversion inches(bodies["block"]), millimetres(bodies["block"]);
    inches.source->SetUnit(VORNUnitInch);
    inches.run(true, false);
    millimetres.run(true, true);
    auto const noted = [](Conversion const& conversion) {
        ENTITY_LIST* entities = nullptr;
        conversion.target->GetNativeEntityList(entities);
        for (ENTITY const* const entity : *entities)
            if (auto const* const unit = find_named_attribute(entity, "ATTRIB_XTOLM_CONVFACT"))
                return static_cast<ATTRIB_GEN_REAL const*>(unit)->value();
        // Not a factor that either source could have, so a missing attribute fails the checks
        // below.
        return 0.0;
    };
    // The length of the unit in metres.
    EXPECT_EQ(noted(inches), 0.0254);
    EXPECT_EQ(noted(millimetres), 0.001);
}

// On both roads the body arrives all the same.
TEST_F(BatchThreads, TellOfAKernelErrorInTheRepair) {
    for (bool const inBatch : {false, true}) {
        // A new plan for each road, so the first check fails on both of them.
        kernel_test_plan plan;
        plan.fail("api_check_entity", 1, 0, failure::raised);
        Conversion failing(bodies["block"]);
        EXPECT_EQ(failing.run(inBatch, true), VORN_E_FAIL);
        // The result tells of the failure, yet the target holds as many entities as that of a
        // conversion that went well.
        EXPECT_EQ(failing.made().size(), 2u);
    }
}

// Nobody could tell what is missing: the conversion ends, and its whole batch is given up.
TEST_F(BatchThreads, PassOnThatMemoryRanOutInTheRepair) {
    long const before = undoable::living();
    for (bool const inBatch : {false, true}) {
        kernel_test_plan plan;
        plan.fail("api_check_entity", qebtolm_mmgr_errmod.message_code(8), 1, failure::raised);
        Conversion first(bodies["block"]), last(bodies["sphere"]);
        // Both runs stand in one expectation, because the road decides which of them throws: a
        // thread's error may come to light only when a later run gathers the results.
        auto const runBoth = [&] {
            first.run(inBatch, false);
            last.run(inBatch, true);
        };
        EXPECT_THROW(runBoth(), VORNAllocException);
        for (Conversion* const each : {&first, &last}) EXPECT_FALSE(each->holds(is_BODY));
    }
    // The conversions and plans have gone with the loop, so anything still counted here was left
    // behind by the call that threw.
    EXPECT_EQ(undoable::living(), before);
}

// The first converter goes while the others are still to come; then the user cancels.
TEST_F(BatchThreads, LeaveNothingBehindWhenConvertersGo) {
    long const before = undoable::living();
    {
        Conversion early(bodies["block"]), whole(bodies["sphere"]), cancelled(bodies["torus"]);
        // No conversion in this test is the last one, so the batch is never closed in the regular
        // way.
        EXPECT_TRUE(early.run(true, false).IsSuccess());
        early.context.reset();
        // Its converter has gone, and with that the waiting body has to be in the target, although
        // the batch is still open.
        EXPECT_EQ(early.made().size(), 2u);
        EXPECT_TRUE(whole.run(true, false).IsSuccess());
        VORNCallbackShared::RequestAbort();
        EXPECT_THROW(cancelled.run(true, false), VORNAbortException);
        // Withdrawn before the block ends, so that the remaining converters go without a request
        // to abort. The count below then shows whether they took everything with them.
        VORNCallbackShared::ClearAbort();
    }
    EXPECT_EQ(undoable::living(), before);
}

// Whether he is asked by an import or by a thread that repairs: what is not handed over goes.
TEST_F(BatchThreads, EndAtAnyQuestionToTheUserWithoutALeak) {
    long const before = undoable::living();
    bool isCancelled = true;
    // Each round allows one more answer before the user cancels, so the end moves from question to
    // question. The loop is over with the first round that gets through without being cancelled.
    for (long answers = 0; isCancelled; ++answers) {
        SCOPED_TRACE(answers);
        // Even rounds repair on one thread, odd ones on four: 0 answers with 1, 1 answer with 4, 2
        // answers with 1 again.
        set_thread_count(answers % 2 ? 4 : 1);
        {
            Conversion first(bodies["point"]), last(bodies["sphere"]);
            VORNCallbackShared::RequestAbort(answers);
            isCancelled = false;
            // The try is inside the loop, so the second conversion is attempted also when the
            // first was cancelled.
            for (Conversion* const each : {&first, &last}) try {
                    EXPECT_TRUE(each->run(true, each == &last).IsSuccess());
                } catch (VORNAbortException const&) {
                    isCancelled = true;
                }
            VORNCallbackShared::ClearAbort();
            EXPECT_FALSE(first.holds(is_BODY)); // a repaired one is a vertex
            for (Conversion* const each : {&first, &last}) {
                // Even after its converter has gone, a target may not list an entity that was
                // deleted in the clean-up.
                each->context.reset();
                EXPECT_FALSE(each->holds([](ENTITY const* entity) -> int { return entity->dead(); }));
            }
        }
        // Asserted within the loop: a leak would shift all later counts, and the trace names the
        // number of answers that led to it.
        ASSERT_EQ(undoable::living(), before);
    }
}

// Each host's last conversion ends its own batch, and no other.
TEST_F(BatchThreads, OfSeveralHostsDontMix) {
    auto const convertSome = [](std::size_t first) {
        std::vector<Conversion> batch;
        // Host i takes the samples from i to i + 3, so neighbours share three kinds of body. The
        // last host starts at 5 and reaches 8, which needs at least nine samples.
        for (std::size_t i = 0; i < 4; ++i) batch.emplace_back(sample_bodies()[first + i].make());
        for (Conversion& each : batch) EXPECT_TRUE(each.run(true, &each == &batch.back()).IsSuccess());
        Texts made;
        for (Conversion const& each : batch) {
            ENTITY_LIST* entities = nullptr;
            each.target->GetNativeEntityList(entities);
            made.push_back(std::to_string(entities->count()));
            for (ENTITY* const entity : *entities)
                if (is_BODY(entity)) made.back() += structureOf(static_cast<BODY*>(entity));
        }
        return made;
    };
    // The second list has its full size from the start. Each thread writes to its own element, and
    // none may move while they run.
    std::vector<Texts> alone, atOnce(6);
    for (std::size_t i = 0; i < atOnce.size(); ++i) alone.push_back(convertSome(i));
    // Threads meet differently each time, so the comparison is made three times.
    for (int round = 0; round < 3; ++round) {
        {
            // The block ends the life of the threads, and a jthread joins when it is destroyed.
            // Only then are the results complete and may be read.
            std::vector<std::jthread> hosts;
            for (std::size_t i = 0; i < atOnce.size(); ++i) hosts.emplace_back([&, i] { atOnce[i] = convertSome(i); });
        }
        EXPECT_EQ(atOnce, alone);
    }
}

TEST_F(BatchThreads, OfHostsImportForeignBodiesEachForItself) {
    Ko_OptionDoc::ImportMultipleFaces2DShellAsTrim->SetValue(true); // the sheets
    Texts structures(4);
    {
        std::vector<std::jthread> hosts;
        for (std::string& structure : structures)
            hosts.emplace_back([&structure] {
                // Everything that a round imports is made on its own thread; the hosts share
                // nothing but the options and the kernel. Repeating gives them more chances to
                // overlap.
                for (int round = 0; round < 5; ++round) {
                    ScriptedBody source;
                    source.solid({source.shellOfBlock({0, 0, 0}, {1, 2, 3})});
                    source.sheets({source.shellOfBlock({0, 0, 0}, {1, 2, 3})});
                    source.wires({{source.line(source.vertex(0, 0, 0), source.vertex(1, 1, 1))}});
                    source.points({source.vertex(2, 2, 2)});
                    Imported const target(source);
                    // Keeps the result of the last round only, so the four strings can be compared
                    // directly.
                    structure.clear();
                    for (BODY* const body : target.bodies()) structure += structureOf(body);
                }
            });
    }
    for (std::string const& structure : structures) EXPECT_EQ(structure, structures[0]);
    // Four empty strings would be equal as well.
    EXPECT_NE(structures[0], "");
}

} // namespace
