// Assemblies whose parts are repaired on several threads, and several assemblies at once.
#include <gtest/gtest.h>

#include <string>
#include <thread>
#include <vector>

#include "platform/framework/base/errors.h"
#include "platform/kernel/runtime/threads.h"
#include "tests/assembly/scripted_assembly.h"
#include "tests/support/model_texts.h"

namespace {

class AssembliesThreads : public AssembliesTest {
protected:
    // The thread count belongs to the kernel and not to a test, so the destructor sets it back to
    // 1 along with clearing the abort.
    AssembliesThreads() { set_thread_count(4); }
    ~AssembliesThreads() override {
        VORNCallbackShared::ClearAbort();
        set_thread_count(1);
    }

    // A sub-assembly of one body of each kind, placed twice, and each body once more beside it. All parts share layers
    // and a selection set.
    static void tell(ScriptedAssembly const& source) {
        VORNIdentifier const all = source->AddSubAssembly("all");
        int number = 0;
        for (sample_body const& sample : sample_bodies()) {
            // The layer is fixed when the part is told, because the number has moved on by the
            // time the maker runs. Layers repeat after three parts, so groups of different parts
            // have to be merged.
            VORNIdentifier const part = source->part(sample.name, [&sample, layer = number % 3] {
                BODY* const body = sample.make();
                ENTITY_LIST entities = list_of({body});
                for (QEBGROUP* const group :
                     decorate({body}, {.layer = layer, .selection_set = "seals", .name = sample.name}))
                    entities.add(group);
                return entities;
            });
            source->place(all, part, "within", movedBy(30 * number, 0, 0));
            // The increment stands in the last use, so the layer and both placements of a part
            // share one number: the third part has layer 2 and x = 60 in both places.
            source->place({}, part, "beside", movedBy(30 * number++, 50, 0));
        }
        source->place({}, all, "front");
        source->place({}, all, "rear", movedBy(0, 0, 50));
    }

    static std::string import(bool onThreads) {
        ScriptedAssembly source;
        tell(source);
        Assembled const target(
            source, {{"TranslateLayersAndFilters", true}, {"TranslateSelectionSets", true}, {"Healing", true}},
            onThreads);
        EXPECT_EQ(target.result, VORN_S_OK);
        // Each sample arrives three times: in front, in the rear and beside them.
        EXPECT_EQ(target.bodies().size(), 3 * sample_bodies().size());
        // The text covers groups as well as bodies, so comparing two imports also compares what
        // the layers and sets contain.
        return textWithoutNumbers(target.entities());
    }
};

TEST_F(AssembliesThreads, GiveWhatOneThreadGives) { EXPECT_EQ(import(true), import(false)); }

// The last part waits for all others.
TEST_F(AssembliesThreads, AreAnnouncedToEachPartsConversion) {
    struct Listening : ToldAssembly {
        using ToldAssembly::ToldAssembly;
        // Called when the document of a part is made. It notes what the context says at that
        // moment and then lets the base class do the work, so the import goes on as usual.
        QEBIResult CreateDefinitionEmptyDocument(Id const& id, VORNConverter* context,
                                                 VORNDocumentHandle& made) override {
            heard += context->IsUMBMultiThreadEnabled() ? context->IsLastInstance() ? "last" : "thread " : "alone ";
            return ToldAssembly::CreateDefinitionEmptyDocument(id, context, made);
        }
        std::string heard;
    };
    for (bool const onThreads : {false, true}) {
        ScriptedAssembly source;
        auto* const listening = new Listening(source.document);
        source.document->SetExportRep(source.told = listening);
        for (char const* const name : {"one", "two", "three"})
            source->place({}, source->part(name, [] { return list_of({make_cube()}); }), name);
        EXPECT_EQ(Assembled(source, {}, onThreads).bodies().size(), 3u);
        // With threads only the third part is announced as the last; on a single thread none is.
        EXPECT_EQ(listening->heard, onThreads ? "thread thread last" : "alone alone alone ");
    }
}

TEST_F(AssembliesThreads, LeaveNothingBehindWhenTheUserCancels) {
    ScriptedAssembly source;
    tell(source);
    Assembled(source, {{"Healing", true}}, true);
    // The run before was not cancelled, so this is the number of polls in a full import.
    long const polls = VORNCallbackShared::GetPollCount();
    for (int tenth = 1; tenth < 10; ++tenth) {
        SCOPED_TRACE(tenth);
        long const before = undoable::living();
        VORNCallbackShared::ClearAbort();
        // Nine cancellations are spread over the run: with 200 polls they come after 20, 40 and so
        // on up to 180.
        VORNCallbackShared::RequestAbort(polls * tenth / 10);
        EXPECT_THROW(Assembled(source, {{"Healing", true}}, true), VORNAbortException);
        EXPECT_EQ(undoable::living(), before);
    }
}

TEST_F(AssembliesThreads, SeveralAssembliesComeInAtOnce) {
    std::string const alone = import(false);
    // The strings exist before the threads start, and each thread writes only its own, so the
    // vector needs no lock.
    std::vector<std::string> made(4);
    {
        // The threads are joined when this block ends, so the texts are complete before they are
        // compared.
        std::vector<std::jthread> hosts;
        for (std::size_t i = 0; i < made.size(); ++i)
            hosts.emplace_back([&, i] { made[i] = import(i > 0); }); // one of them on a single thread
    }
    for (std::string const& text : made) EXPECT_EQ(text, alone);
}

} // namespace
