// The road when memory runs out on the way, and stays short while everybody cleans up.
#include <gtest/gtest.h>

#include <climits>
#include <span>

#include "assembly/VORNFlatTolmAssemblyImporter.h"
#include "attributes/VORNTolmDocFeatureExporter.h"
#include "attributes/VORNTolmDocFeatureImporter.h"
#include "model/ko_assembly.h"
#include "model/ko_part.h"
#include "platform/framework/documents/links.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/threads.h"
#include "platform/kernel/runtime/undo.h"
#include "tests/body_import/foreign_body.h"
#include "tests/road/road.h"
#include "tests/support/scarce_memory.h"

namespace {

class RoadsShortOfMemory : public RoadsTest {
protected:
    RoadsShortOfMemory() { choose(sourceFormats[0], targetFormats[0]); }

    // Which allocations of the way fail. Nobody answers for what arrives then.
    void goWithout(long first, long last) {
        // Both ends count from the next allocation, so first = 1 is the very next one. They are
        // made absolute just before the trip, because the counter goes on running. With 1000
        // allocations so far, goWithout(1, 201) fails numbers 1001 to 1201.
        firstFailing = allocations + first;
        lastFailing = allocations + last;
        try {
            goOutAndComeBack(arrive(parts));
        } catch (std::exception const&) {
        }
        // An upper end of 0 lies below every lower end set here, so nothing fails any longer, and
        // firstFailing may keep its old value.
        lastFailing = 0;
    }
    std::string arrival() { return textWithoutNumbers(entitiesOf(goOutAndComeBack(arrive(parts)))); }

private:
    std::vector<RoadPart> const parts{partsWith(9).front()};
};

TEST_F(RoadsShortOfMemory, EndInPeaceAndLeaveTheNextOnesWhole) {
    std::string const all = arrival();
    long const before = allocations;
    arrival();
    long const count = allocations - before;
    // About 300 starts, spread over the whole trip: with count = 90000 and thinning = 1 they lie
    // 300 apart, and 201 allocations fail from each on.
    for (long first = 1; first < count; first += count / 300 * thinning) {
        SCOPED_TRACE(first);
        goWithout(first, first + 200);
        // A full trip straight after the failed one has to give the old text, or the failure left
        // something behind that later trips share.
        EXPECT_TRUE(arrival() == all);
    }
}

// A document takes all or nothing, and what it has goes with it.
TEST(DocumentsShortOfMemory, LeaveNoBodyWithoutAnOwner) {
    long const before = undoable::living();
    bool isWhole = false;
    // One allocation fails per round, each time one later, until the append comes through.
    for (long nth = 1; !isWhole; ++nth) {
        SCOPED_TRACE(nth);
        VORNHandleOf<VORNTolmDocument> document(new VORNTolmDocument);
        BODY* const decorated = make_cube();
        ENTITY_LIST bodies = list_of({decorated, make_cube()}), *taken = nullptr;
        for (QEBGROUP* const group : decorate({decorated}, {.layer = 1, .selection_set = "seals"})) bodies.add(group);
        // Asked for while there is memory. The list is the document's own, so its count shows
        // later what the append did.
        document->GetNativeEntityList(taken);
        firstFailing = lastFailing = allocations + nth;
        isWhole = absorb_all([&] { document->AppendNativeEntityList(&bodies); });
        EXPECT_EQ(taken->count(), isWhole ? 4 : 0);
        // A failed append leaves the entities with the test, which has to lose them, or the count
        // of the living below would be off. After a whole one they go with the document.
        if (!isWhole)
            for (ENTITY* const body : bodies) body->lose();
        // Now every allocation fails until the document is gone, so its destructor has to manage
        // without memory.
        firstFailing = allocations + 1, lastFailing = LONG_MAX;
        document = {};
        lastFailing = 0;
        EXPECT_EQ(undoable::living(), before);
    }
}

// They enter their table when somebody first asks. Who gets no answer may ask again.
TEST(LinksShortOfMemory, AreAllThereLater) {
    // Only the addresses count: the first two stand for sources, the other three for what each of
    // them became. That gives six events, two links and three targets per link.
    char entities[5];
    VORNExportRepresentation exporter(nullptr);
    bool isWhole = false;
    for (long nth = 1; !isWhole; ++nth) {
        SCOPED_TRACE(nth);
        VORNRepLinker table;
        table.Open();
        VORNIdentifier const sources[] = {{&entities[0], "", &exporter, "", {}}, {&entities[1], "", &exporter, "", {}}};
        for (VORNIdentifier const& source : sources)
            for (char& created : std::span(entities).subspan(2))
                VORNEndTranslateEntityEvent::Fire(VORN_S_OK, source, {&created, "", nullptr, "", {}});
        firstFailing = lastFailing = allocations + nth;
        isWhole = absorb_all([&] { table.GetNumberOfLinks(); });
        lastFailing = 0;
        // Whether or not the first question failed, the second has to find each link once and
        // complete, with nothing lost and nothing entered twice.
        ASSERT_EQ(table.GetNumberOfLinks(), 2);
        for (int i = 0; i < 2; ++i) EXPECT_EQ(table.GetLinkAt(i).targets.count(), 3);
    }
}

TEST(TranslatorsShortOfMemory, AreMadeOrNot) {
    VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument);
    // Calls the maker twice, without memory and then with it. The first call has to report failure
    // and leave the pointer null; what the second makes belongs to the caller, here a handle. The
    // type of the pointer follows from the function passed in.
    auto const make = [&]<class Made>(long (*create)(VORNDocument*, Made**)) {
        Made* made = nullptr;
        firstFailing = allocations + 1, lastFailing = LONG_MAX;
        long const without = create(document, &made);
        lastFailing = 0;
        EXPECT_EQ(without, VORN_E_FAIL);
        EXPECT_EQ(made, nullptr);
        EXPECT_EQ(create(document, &made), VORN_S_OK);
        return made;
    };
    VORNHandleOf<VORNAssemblyImporter> const assembly(make(&VORNCreateTolmAssemblyImporter));
    VORNHandleOf<VORNDocumentFeatureImporter> const importer(make(&VORNCreateTolmDocFeatureImporter));
    VORNHandleOf<VORNExportRepresentation> const exporter(
        static_cast<VORNExportRepresentation*>(make(&VORNCreateTolmDocFeatureExporter)));
}

// Whatever is gone already when memory ends.
TEST(BodiesShortOfMemory, GoWithAllTheirParts) {
    for (sample_body const& sample : sample_bodies()) {
        SCOPED_TRACE(sample.name);
        long const before = undoable::living();
        // used is what lose() asked for in the last round. If it asks three times however that
        // goes, nth takes 1, 2 and 3, and the loop ends as 3 is less than 4.
        for (long nth = 1, used = nth; used >= nth; ++nth) {
            BODY* const body = sample.make();
            long const start = allocations;
            firstFailing = start + nth, lastFailing = LONG_MAX;
            body->lose();
            lastFailing = 0;
            used = allocations - start;
            ASSERT_EQ(undoable::living(), before) << nth;
        }
    }
}

TEST(BodiesShortOfMemory, LeaveVerticesToOthersThatStandOnThem) {
    BODY* const going = make_wire({{0, 0, 0}, {1, 0, 0}}, {{0, 1}});
    BODY* const staying = make_wire({{0, 0, 0}, {0, 1, 0}}, {{0, 1}});
    auto* const edge = static_cast<EDGE*>(edgesOf(staying)[0]);
    VERTEX* const shared = static_cast<EDGE*>(edgesOf(going)[0])->start();
    // Both wires start at the origin, so the edge can take the other wire's vertex and still fit
    // its curve.
    edge->set_start(shared);
    detail::settle(shared, {edge});
    firstFailing = allocations + 1, lastFailing = LONG_MAX;
    going->lose();
    lastFailing = 0;
    // The shared vertex has to outlive its first owner, as another edge still starts there, and
    // goes with the last one.
    EXPECT_TRUE(going->dead());
    EXPECT_FALSE(shared->dead());
    staying->lose();
    EXPECT_TRUE(shared->dead());
}

// What was to go out in place of the host's bodies goes, and they stay as they are.
TEST_F(RoadsShortOfMemory, ExportsDeleteTheirCopies) {
    Ko_OptionDoc::SplitPeriodicPreProcess->SetValue(true);
    Ko_OptionDoc::UnstitchNMEdge->SetValue(true);
    auto* const parts = new EE_LIST(1);
    ENTITY_LIST bodies = list_of({make_touching_blocks(), make_frustum({0, 0, 0}, {0, 0, 5}, 2, 1)});
    for (ENTITY* const body : bodies) parts->add(new KO_PART(static_cast<BODY*>(body), QEBtransf()));
    bodies.add(new KO_ASSEMBLY(parts, nullptr, QEBtransf())); // where the copies take the bodies' places meanwhile
    std::string const before = model_text(bodies);
    long const living = undoable::living();
    // Fails the allocation numbered first from here and as many after it as further says: 0 is a
    // single failure, LONG_MAX / 4 all the rest. A quarter leaves room to add the running count
    // and both numbers without overflow. An ASSERT in here leaves the lambda only, not the test.
    auto const prepare = [&](long first, long further) {
        VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument(bodies));
        VORNHandleOf<VORNTolmBRepExporter> const exporter(new VORNTolmBRepExporter(document));
        firstFailing = allocations + first, lastFailing = firstFailing + further;
        absorb_all([&] { exporter->DoPreProcess(); });
        lastFailing = 0;
        int count = 0;
        exporter->GetNumberOfBodies(count); // has them placed, if they aren't yet
        // The parts may point to copies or to the host's bodies by now, but not to a dead one.
        for (ENTITY* const part : parts->entities()) ASSERT_FALSE(static_cast<KO_PART*>(part)->body->dead());
    };
    long const start = allocations;
    prepare(LONG_MAX / 4, 0);
    // This covers the making of the document and the counting too, so it is an upper bound, and
    // the last rounds may pass without a failure.
    long const count = allocations - start;
    for (long first = 1; first < count; first += 7 * thinning)
        for (long const further : {0L, LONG_MAX / 4}) {
            SCOPED_TRACE(first);
            prepare(first, further);
            ASSERT_EQ(undoable::living(), living);
            ASSERT_TRUE(model_text(bodies) == before);
        }
}

// Whoever asks or goes when memory ends, the assembly places what is left at last, and then the host's bodies.
TEST_F(RoadsShortOfMemory, ExportersOfOneAssemblyLeaveItAsItWas) {
    Ko_OptionDoc::UnstitchNMEdge->SetValue(true);
    auto* const parts = new EE_LIST(1);
    BODY* const body = make_touching_blocks();
    parts->add(new KO_PART(body, QEBtransf()));
    ENTITY_LIST const content = list_of({body, new KO_ASSEMBLY(parts, nullptr, QEBtransf())});
    std::string const before = model_text(content);
    long const living = undoable::living();
    // In one pass the first exporter asks for its bodies as the allocation fails, in the other the
    // second exporter goes.
    for (bool const goes : {false, true}) {
        bool isReached = true;
        for (long nth = 1; isReached; ++nth) {
            SCOPED_TRACE(testing::Message() << goes << ' ' << nth);
            {
                VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument(content));
                VORNHandleOf<VORNTolmBRepExporter> const first(new VORNTolmBRepExporter(document));
                VORNHandleOf<VORNTolmBRepExporter> second(new VORNTolmBRepExporter(document));
                first->DoPreProcess();
                second->DoPreProcess();
                int count = 0;
                long const start = allocations;
                firstFailing = lastFailing = start + nth;
                // Neither call is wrapped in absorb_all(), so both have to deal with the failure
                // themselves. The casts to void give the two branches one type.
                goes ? void(second = {}) : void(first->GetNumberOfBodies(count));
                lastFailing = 0;
                // False once the step took fewer than nth allocations, so that none failed in it.
                isReached = allocations - start >= nth;
                first->GetNumberOfBodies(count);
                ASSERT_EQ(parts->entities().iteration_count(), count);
            }
            ASSERT_EQ(undoable::living(), living);
            ASSERT_TRUE(model_text(content) == before);
        }
    }
}

// The host's changes are taken down then, which needs memory. Its assembly keeps what it places.
TEST_F(RoadsShortOfMemory, AnExporterThatGoesDuringTheHostsChangesDeletesNothingPlaced) {
    Ko_OptionDoc::UnstitchNMEdge->SetValue(true);
    for (long nth = 1, used = nth; used >= nth; ++nth) {
        auto* const parts = new EE_LIST(1);
        BODY* const body = make_touching_blocks();
        parts->add(new KO_PART(body, QEBtransf()));
        ENTITY_LIST const content = list_of({body, new KO_ASSEMBLY(parts, nullptr, QEBtransf())});
        VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument(content));
        VORNHandleOf<VORNTolmBRepExporter> exporter(new VORNTolmBRepExporter(document));
        exporter->DoPreProcess();
        // The exporter goes inside the host's block, and used is carried out by reference to
        // decide on another round.
        api_block([&] {
            long const start = allocations;
            firstFailing = lastFailing = start + nth;
            exporter = {};
            lastFailing = 0;
            used = allocations - start;
        });
        for (ENTITY* const part : parts->entities()) ASSERT_FALSE(static_cast<KO_PART*>(part)->body->dead()) << nth;
    }
}

// Faces that come alone have curves to lose on the way out.
TEST_F(RoadsShortOfMemory, ImportsOfTrimmedFacesEndInPeace) {
    ForeignBody source(make_cube());
    source.tellAsTrims();
    auto const import = [&](long first) {
        VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument);
        VORNHandleOf<VORNTolmBRepImporter> const importer(new VORNTolmBRepImporter(document));
        // From this point to the end of the import everything fails. The caller looks at the
        // number of bodies only for the full run; for the others it is enough to come back.
        firstFailing = allocations + first, lastFailing = LONG_MAX;
        absorb_all([&] { importer->DoImport(&source); });
        lastFailing = 0;
        return importer->GetNumberOfBodies();
    };
    long const before = allocations;
    EXPECT_EQ(import(LONG_MAX / 4), 6);
    long const count = allocations - before;
    for (long first = 1; first < count; first += 5 * thinning) import(first);
}

// Also the body that was being put together when memory ended.
TEST_F(RoadsShortOfMemory, ImportsLeaveNothingBehind) {
    ForeignBody source(make_cube());
    auto const import = [&](long first) {
        VORNHandleOf<VORNTolmDocument> document(new VORNTolmDocument);
        VORNHandleOf<VORNTolmBRepImporter> importer(new VORNTolmBRepImporter(document));
        firstFailing = allocations + first, lastFailing = LONG_MAX;
        absorb_all([&] {
            importer->DoImport(&source);
            importer->DoPostProcess(); // hands over
        });
        importer = {};
        document = {};
        lastFailing = 0;
    };
    long const start = allocations;
    import(LONG_MAX / 4);
    // The living are counted after a full import, so what that one sets up for good is no
    // difference later.
    long const count = allocations - start, living = undoable::living();
    for (long first = 1; first < count; first += thinning) {
        import(first);
        ASSERT_EQ(undoable::living(), living) << first;
    }
}

class AssembliesShortOfMemory : public AssembliesTest {
protected:
    ~AssembliesShortOfMemory() override { set_thread_count(1); }
};

// The body comes first and its groups after it, ready to be appended as one list. x keeps blocks
// apart: newcomers stand at 0, the one already there at 10.
ENTITY_LIST decoratedBlock(double x) {
    BODY* const body = make_block({x, 0, 0}, {x + 1, 1, 1});
    ENTITY_LIST entities = list_of({body});
    for (QEBGROUP* const group : decorate({body}, {.layer = 3, .selection_set = "seals"})) entities.add(group);
    return entities;
}

// Whoever tries again would have everything twice. What is there already keeps its layer and set, which the newcomers
// join.
TEST_F(AssembliesShortOfMemory, BringAllOrNothing) {
    struct {
        char const* name;
        bool isAssembly, onThreads;
    } const ways[] = {{"bodies", false, false}, {"an assembly", true, false}, {"an assembly on threads", true, true}};
    auto const textOf = [](Assembled::Target const& document) {
        ENTITY_LIST* entities = nullptr;
        document->GetNativeEntityList(entities);
        return textWithoutNumbers(*entities);
    };
    for (auto const& way : ways) {
        ScriptedAssembly source;
        VORNIdentifier const part = source->part("part", [] { return decoratedBlock(0); });
        for (int i = 0; i < 2; ++i) source->place({}, part, "placed", movedBy(0, 5 * i, 0));
        VORNHandleOf<VORNTolmDocument> const bodies(new VORNTolmDocument);
        bodies->SetTranslatorName("Elsewhere");
        bodies->SetUnit(VORNUnitMillimetre);
        ENTITY_LIST own = decoratedBlock(0);
        bodies->AppendNativeEntityList(&own);
        // For plain bodies the assembly's document is swapped for one that just holds a block.
        if (!way.isAssembly) source.document = VORNDocumentHandle(bodies);

        Assembled::Options const all{
            {"Healing", true}, {"TranslateLayersAndFilters", true}, {"TranslateSelectionSets", true}};
        std::string whole;
        long count = 0;
        // Each call starts from a new target that already has a block with the same layer and set.
        // Afterwards its text is either that of the full import or the one from before, and isDone
        // says which.
        auto const import = [&](long first, long further) {
            Assembled::Target const target(new VORNTolmDocument);
            ENTITY_LIST present = decoratedBlock(10);
            target->AppendNativeEntityList(&present);
            std::string const before = textOf(target);
            long const start = allocations;
            firstFailing = start + first, lastFailing = firstFailing + further;
            bool const isDone = absorb_all([&] { Assembled(target, source, all, way.onThreads); });
            lastFailing = 0;
            count = allocations - start;
            // The first call runs with the failure out of reach, so its text is the complete one.
            if (whole.empty()) whole = textOf(target);
            ASSERT_TRUE(textOf(target) == (isDone ? whole : before)) << way.name << ' ' << first << ' ' << further;
        };
        for (int i = 0; i < 2; ++i) import(LONG_MAX / 4, 0); // the first one fills caches
        // A single failure, 21 in a row, or all from some point on. last is fixed as each loop
        // starts, since import() writes count anew every time.
        for (long const further : {0L, 20L, LONG_MAX / 4})
            for (long first = 1, last = count; first <= last; first += 3 * thinning) import(first, further);
    }
}

// What each conversion sets for itself is given back, though there be no memory from some moment on.
TEST_F(AssembliesShortOfMemory, LeaveTheKernelsOptionsAsTheyWere) {
    auto const import = [] {
        ScriptedAssembly source;
        for (char const* const name : {"left", "right"})
            source->place({}, source->part(name, [] { return list_of({make_cube()}); }), name);
        return Assembled(source, {{"Healing", true}}, true).bodies().size();
    };
    auto const valuesOfOptions = [] {
        std::vector<std::optional<option_value>> values;
        for (option_header const& option : detail::all_options()) values.push_back(option.value());
        return values;
    };
    import();
    long const before = allocations;
    import();
    long const count = allocations - before;
    // Taken after two full imports, so the values stand for the state between imports.
    auto const usual = valuesOfOptions();
    for (long first = 1; first < count; first += 5 * thinning) {
        SCOPED_TRACE(first);
        firstFailing = allocations + first, lastFailing = LONG_MAX;
        absorb_all(import);
        lastFailing = 0;
        ASSERT_TRUE(valuesOfOptions() == usual);
    }
}

// Also where the last part of a batch never comes.
TEST_F(AssembliesShortOfMemory, EndInPeace) {
    auto const import = [] {
        ScriptedAssembly source;
        for (char const* const name : {"left", "right"})
            source->place({}, source->part(name, [] { return list_of({make_cube()}); }), name);
        return Assembled(source, {{"Healing", true}}, true).bodies().size();
    };
    for (int const threads : {1, 3}) {
        set_thread_count(threads);
        import();
        long const before = allocations;
        EXPECT_EQ(import(), 2u);
        long const count = allocations - before;
        // Each round fails 21 allocations and starts 23 after the last: 1 to 21, then 24 to 44.
        // The result is ignored, as coming back is enough.
        for (long first = 1; first < count; first += 23) {
            firstFailing = allocations + first, lastFailing = firstFailing + 20;
            absorb_all(import);
            lastFailing = 0;
        }
        // After all the failures a full import still has to bring both bodies, with one thread as
        // with three.
        EXPECT_EQ(import(), 2u);
    }
}

} // namespace
