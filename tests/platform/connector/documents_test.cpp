/*
 * Checks which entities a document deletes when its last handle goes, and which it leaves alone.
 * Entities come in through AppendNativeEntityList and then belong to the document, unless the host
 * keeps them or another document or collection still needs them. The tests arrange such claims,
 * drop the handles in a chosen order and ask the entities whether they are dead. Deleted entities
 * can still be asked, so the order of handles matters more than the life of the pointers.
 */
#include <gtest/gtest.h>

#include "platform/connector/attrib_transfer.h"
#include "platform/connector/tolm_document.h"
#include "platform/framework/documents/conversion.h"
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/runtime/test_plan.h"
#include "platform/kernel/runtime/undo.h"
#include "tests/support/sample_bodies.h"

namespace {

using Document = VORNHandleOf<VORNTolmDocument>;

// Gives the entities to a new document. Where a test calls this without keeping the result, the
// document goes at the end of that statement and deletes what it owns.
Document document(std::initializer_list<ENTITY*> entities) {
    Document made(new VORNTolmDocument);
    ENTITY_LIST given = list_of(entities);
    given.first(); // the cursor does not matter
    EXPECT_EQ(made->AppendNativeEntityList(&given), VORN_S_OK);
    return made;
}

TEST(KernelDocuments, KeepEachEntityOnceInOrder) {
    BODY *const first = make_cube(), *const second = make_cube();
    Document const made = document({first, second});
    // Both bodies again, in reverse. Neither may be doubled, and the first one keeps its place.
    ENTITY_LIST again = list_of({second, first}), *live = nullptr;
    made->AppendNativeEntityList(&again);
    // This is the document's own list, so the later checks see each change without fetching it
    // again.
    ASSERT_EQ(made->GetNativeData(live, "ENTITY_LIST"), VORN_S_OK);
    EXPECT_EQ(live->iteration_count(), 2);
    EXPECT_EQ((*live)[0], first);
    EXPECT_EQ(made->GetNativeData(live, "OTHER"), VORN_E_ERROR);
    EXPECT_EQ(made->RemoveEntity(first), VORN_S_OK);
    // Removing what is no longer there also succeeds. Removal takes the body off the list and does
    // not delete it.
    EXPECT_EQ(made->RemoveEntity(first), VORN_S_OK);
    EXPECT_EQ(live->iteration_count(), 1);
    EXPECT_FALSE(first->dead());
    EXPECT_EQ(VORNTolmEntityUtils::GetEntity(VORNTolmEntityUtils::GetIdentifier(first)), first);
    first->lose();
    EXPECT_EQ(VORNTolmEntityUtils::GetEntity(first), nullptr);
    // The list still holds the lost body and the one that is already there, so nothing may be
    // added.
    made->AppendNativeEntityList(&again);
    EXPECT_EQ(live->iteration_count(), 1); // no dead entity gets into a model file
}

TEST(KernelDocuments, DeleteWhatIsTheirs) {
    BODY *const own = make_cube(), *const released = make_cube(), *const taken = make_cube(),
                *const seeded = make_cube();
    document({own});
    EXPECT_TRUE(own->dead());

    // The flag is set on the temporary document just before it goes, so the body is left to the
    // test.
    document({released})->SetOwnsNativeData(false);
    EXPECT_FALSE(released->dead());
    {
        auto* const freed = new QEBGROUP;
        Document const hollow = document({freed});
        // Without ownership the document has no business with its entities at the end. It goes at
        // the closing brace, after the group's memory has been freed.
        hollow->SetOwnsNativeData(false);
        delete freed; // the document must not ask it any more
    }

    // Both documents know the body, and the one that took it last outlives the other. The body
    // goes with that one.
    Document source = document({taken}), target = document({taken});
    source = Document();
    EXPECT_FALSE(taken->dead());
    target = Document();
    EXPECT_TRUE(taken->dead());

    {
        ENTITY_LIST seed = list_of({seeded});
        // Entities in the list that a document is made from stay the caller's, even though they
        // are taken off and appended again below.
        QEBITolmDocument const wrapper(&seed);
        auto& exported = static_cast<VORNTolmDocument&>(*wrapper.GetDocument());
        exported.RemoveEntity(seeded); // an export takes each body off the list and appends it again
        exported.AppendNativeEntityList(&seed);
    }
    EXPECT_FALSE(seeded->dead());
    document({released, seeded}); // whoever is given them now owns them
    EXPECT_TRUE(released->dead() && seeded->dead());
}

// Who has a cube while the first of two documents goes, and then the second.
TEST(KernelDocuments, DeleteWhatIsLeftInNoOtherHands) {
    // One cube, two documents and the ways a claim on the cube can arise. The list stands after
    // the cube because it is filled from it.
    struct Hands {
        BODY* const cube = make_cube();
        ENTITY_LIST list = list_of({cube});
        Document first{new VORNTolmDocument}, second{new VORNTolmDocument};

        // Makes the document from the list, which leaves the cube in the host's hands. Appending,
        // as give does, hands it over.
        void seed(Document& document) const { document = Document(new VORNTolmDocument(list)); }
        void give(Document const& document) { document->AppendNativeEntityList(&list); }
        void giveInSet(Document const& document) const {
            auto* const set = new QEBCOLLECTION;
            set->add_member(cube);
            ENTITY_LIST sets = list_of({set});
            document->AppendNativeEntityList(&sets);
        }
        void takeOffInPlace(Document& document) const { // as hosts do, and then another document stands at its address
            ENTITY_LIST* live = nullptr;
            document->GetNativeEntityList(live);
            // Goes past RemoveEntity, so the document is not told that the cube has left.
            live->remove(cube);
            // The old document has to go before the new one is made. In a single assignment both
            // would exist for a moment and could not share an address.
            document = Document();
            document = Document(new VORNTolmDocument);
        }
    };
    // Each row arranges the claims, then tells whether the cube is alive after the first document
    // went and after the second. Example: the first gives the cube, then the second gives it too.
    // The second took it last, so the cube survives the first document and dies with the second:
    // true, false.
    struct {
        char const* situation;
        void (*arrange)(Hands&);
        bool outlivesFirst, outlivesSecond;
    } const cases[] = {
        {"nobody", [](Hands&) {}, true, true},
        {"the first", [](Hands& its) { its.give(its.first); }, false, false},
        {"the first, which took it from the second", [](Hands& its) { its.give(its.second), its.give(its.first); },
         false, false},
        {"the second, which took it from the first", [](Hands& its) { its.give(its.first), its.give(its.second); },
         true, false},
        {"the host, who took it off the list",
         [](Hands& its) { its.give(its.first), its.first->RemoveEntity(its.cube); }, true, true},
        {"the host, who told the first to delete nothing",
         [](Hands& its) { its.give(its.first), its.first->SetOwnsNativeData(false); }, true, true},
        {"the host, who seeded both with it", [](Hands& its) { its.seed(its.first), its.seed(its.second); }, true,
         true},
        {"the host, though his seed came off the list and on again",
         [](Hands& its) { its.seed(its.first), its.first->RemoveEntity(its.cube), its.give(its.first); }, true, true},
        {"the second, which was given a seed of the first",
         [](Hands& its) { its.seed(its.first), its.give(its.second), its.give(its.first); }, true, false},
        {"the second, whose body the first was seeded with",
         [](Hands& its) { its.give(its.second), its.seed(its.first), its.give(its.first); }, true, false},
        {"a set of the first", [](Hands& its) { its.giveInSet(its.first); }, false, false},
        {"a set of the first, though it is a seed of the second",
         [](Hands& its) { its.seed(its.second), its.giveInSet(its.first); }, true, true},
        {"a set of the first, though it is a seed of the second and was once in a document that is gone",
         [](Hands& its) {
             // Leaves a trace of the cube in a document that no longer exists. Such a trace must
             // not count as a claim, least of all for the new document at the same address.
             its.give(its.first), its.takeOffInPlace(its.first);
             its.seed(its.second), its.giveInSet(its.first);
         },
         true, true},
        {"sets of both", [](Hands& its) { its.giveInSet(its.first), its.giveInSet(its.second); }, true, false},
    };
    for (auto const& [situation, arrange, outlivesFirst, outlivesSecond] : cases) {
        SCOPED_TRACE(situation);
        Hands its;
        arrange(its);
        // The order is fixed: first before second. The expected values in the table hold for this
        // order alone.
        its.first = Document();
        EXPECT_EQ(!its.list[0]->dead(), outlivesFirst);
        its.second = Document();
        EXPECT_EQ(!its.list[0]->dead(), outlivesSecond);
    }
}

TEST(KernelDocuments, DeleteLayersWithTheLastThatLivesThere) {
    auto *const shared = new QEBGROUP, *const unlisted = new QEBGROUP, *const targets = new QEBGROUP;
    BODY *const kept = make_cube(), *const cancelled = make_cube();
    // All three layers hold a face of the body that will be cancelled. They differ in what else
    // keeps them: shared also has another body, targets is in a document's list, and unlisted has
    // neither.
    for (QEBGROUP* layer : {shared, unlisted, targets}) layer->add_member(first_face(cancelled));
    shared->add_member(kept);

    Document target = document({kept, targets});
    document({cancelled, shared}); // a part whose import was cancelled
    EXPECT_TRUE(cancelled->dead());
    // No document lists this layer. It goes because its last member went.
    EXPECT_TRUE(unlisted->dead());
    EXPECT_FALSE(shared->dead()); // others live there
    // Empty by now, but the target document still lists it, so it stays until that document goes.
    EXPECT_FALSE(targets->dead());
    target = Document();
    EXPECT_TRUE(kept->dead() && targets->dead());
    // Was in the list of the document that went first, and yet lives until its last member, the
    // kept body, is deleted.
    EXPECT_TRUE(shared->dead());
}

TEST(KernelDocuments, DeleteToolsAndNotesWithTheirCollections) {
    auto *const cut = new QEBCOLLECTION, *const note = new QEBCOLLECTION, *const parameter = new QEBCOLLECTION;
    BODY *const tool = make_cube(), *const part = make_cube();
    // The collection holds a body of its own document and one that another document owns. When its
    // document goes, the first dies and the second has to stay.
    cut->add_member(tool);
    cut->add_member(part);
    note->add_member(parameter);
    Document parts = document({part});
    document({cut, note});
    // Deletion goes down through nested collections: the parameter is in no list, just inside the
    // note.
    EXPECT_TRUE(tool->dead() && note->dead() && parameter->dead());
    EXPECT_FALSE(part->dead());
    EXPECT_FALSE(cut->dead()); // the part lives there still
    parts = Document();
    EXPECT_TRUE(part->dead() && cut->dead());
}

// A set of points is one thing with them, however many documents know it. Layers own nobody.
TEST(KernelDocuments, DeletePointsWithTheirSet) {
    auto *const set = new QEBGROUP, *const shared = new QEBGROUP, *const layer = new QEBGROUP;
    VERTEX *const own = vertex_at({1, 0, 0}), *const common = vertex_at({2, 0, 0}),
                  *const onLayer = vertex_at({3, 0, 0});
    for (QEBGROUP* const each : {set, shared}) {
        // This setting is what makes a group a set of points here. The plain layer below does not
        // get it and so does not own its vertex.
        each->set_collection_save_behavior(1);
        each->add_member(common);
    }
    set->add_member(own);
    layer->add_member(onLayer);
    Document other = document({shared});
    // Of the two points in the set, one is also in the shared set of the other document. That one
    // survives, while the set's own point dies at once.
    document({set, layer});
    EXPECT_TRUE(own->dead());
    EXPECT_FALSE(common->dead() || shared->dead() || onLayer->dead() || layer->dead());
    other = Document();
    EXPECT_TRUE(common->dead() && shared->dead() && set->dead());

    // Counts the kernel objects that are alive. After a set of 1000 points has come and gone the
    // number has to be the same, so neither a vertex nor anything attached to it is left over.
    long const before = undoable::living();
    auto* const large = new QEBGROUP;
    large->set_collection_save_behavior(1);
    for (int i = 0; i < 1000; ++i) large->add_member(vertex_at({0, 0, double(i)}));
    document({large});
    EXPECT_EQ(undoable::living(), before);
}

// Without memory a document can't find out whose a point is.
TEST(KernelDocuments, DeleteNothingThatMayBeOthers) {
    VERTEX* const point = vertex_at({1, 0, 0});
    Document sets[2];
    for (Document& each : sets) {
        auto* const set = new QEBCOLLECTION;
        set->add_member(point);
        each = document({set});
    }
    {
        // The failure is in force inside these braces alone. The first document goes within them
        // and can't look up the point's other collections. It then has to keep the point, because
        // a leak does less harm than deleting what the other set still uses.
        kernel_test_plan plan;
        plan.fail("api_return_collections", 1, 0);
        sets[0] = Document();
    }
    EXPECT_FALSE(point->dead());
    // The lookup works again and finds no other owner, so the point dies now.
    sets[1] = Document();
    EXPECT_TRUE(point->dead());
}

// Exporters of kernel documents put bodies back into the list when they go.
// Between the conversions of a batch, or in a listener, the host goes on with its document. It may run others into it.
TEST(KernelDocuments, GiveUpWhatABrokenConversionBroughtAndNothingElse) {
    for (bool const isKept : {false, true}) {
        SCOPED_TRACE(isKept);
        BODY *const early = make_cube(), *const brought = make_cube(), *const late = make_cube(),
                    *const kept = make_cube();
        QEBGROUP* const layer = decorate({early, brought}, {.layer = 1}).front();
        // Its one member is the body that an unkept change deletes. The layer was in the document
        // before, so it has to stay in the list even when it is empty.
        QEBGROUP* const hollow = decorate({brought}, {.layer = 2}).front(); // soon
        // The body to be brought is not among these, although both layers already hold its faces
        // or the body itself.
        Document const target = document({early, layer, hollow});
        // Two changes are open on one document at the same time. Each may give up just what came
        // in under it.
        auto change = framework_detail::target_change::begin(target),
             other = framework_detail::target_change::begin(target);
        ENTITY_LIST others = list_of({kept}), goods = list_of({layer, brought}), hosts = list_of({late}),
                    *live = nullptr;
        target->TakeIn(others);
        // Kept before it ends, so its body stays whatever becomes of the outer change.
        other->keep();
        other = nullptr;
        // The layer is offered again but was there from the start. It does not count as brought
        // and must survive.
        target->TakeIn(goods);
        // The host appends this itself while the change is open. It is not part of the conversion
        // and stays in both rounds.
        target->AppendNativeEntityList(&hosts);
        if (isKept) change->keep();
        // Ending the change without keep takes back what it brought: the one body leaves the list
        // and is deleted. The order of the rest does not change.
        change = nullptr;
        target->GetNativeEntityList(live);
        std::vector<ENTITY*> const all{early, layer, hollow, kept, brought, late},
            old{early, layer, hollow, kept, late};
        EXPECT_EQ(entries_of(*live), isKept ? all : old);
        EXPECT_EQ(brought->dead(), !isKept);
        EXPECT_FALSE(early->dead() || kept->dead() || late->dead() || layer->dead());
    }
}

TEST(KernelDocuments, OutliveTheirExporters) {
    struct Exporter : VORNExportRepresentation {
        Exporter(VORNDocument* document, BODY* body) : VORNExportRepresentation(document), body(body) {}
        ~Exporter() override {
            ENTITY_LIST given = list_of({body});
            // Runs while the document is already going. The document has to let its exporter go
            // before it deletes its entities, or the body that comes back here would be left over.
            static_cast<VORNTolmDocument*>(GetDocument())->AppendNativeEntityList(&given);
        }
        BODY* body;
    };
    BODY* const body = make_cube();
    Document made = document({});
    made->SetExportRep(new Exporter(made, body));
    made = Document();
    EXPECT_TRUE(body->dead());
}

TEST(KernelDocuments, AreMadeByTheirTypeName) {
    // The list of translators is shared by the whole process. It is emptied before the test, so
    // that no other translator answers, and again after it.
    VORNTranslators::Clear();
    VORNTranslators::Register(vornTolmTranslator());
    VORNDocument* made = nullptr;
    ASSERT_EQ(VORNDocumentFactory().CreateDocument("TOLM", nullptr, made), VORN_S_OK);
    // Takes over the raw pointer, so the document goes at the end of the test even if a check
    // fails.
    VORNDocumentHandle const kept(made);
    EXPECT_STREQ(VORNDocumentUtils::GetXType(made), "XTolm");
    EXPECT_NE(dynamic_cast<VORNTolmDocument*>(made), nullptr);
    VORNTranslators::Clear();
}

} // namespace
