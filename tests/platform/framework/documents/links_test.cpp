/*
 * Checks how a document's link table learns which created entities came of a source entity. Events
 * fired while a converter is open feed the table of the document given to Begin, and linked()
 * reads that table back as indices into targets, so the expectations are plain numbers.
 * Replacements and pieces are followed through the same table, with or without a running
 * conversion. The order of Begin, Fire and End matters: a translation fired outside that span
 * leaves no link.
 */
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "platform/framework/documents/converter.h"
#include "platform/framework/documents/links.h"
#include "tests/support/testing.h"

namespace {

// Entities are the addresses of these; what an exporter owns is a source entity.
struct Links : testing::Test {
    Links() { vornResetBase(); }

    VORNIdentifier source(int i) { return {&sources[i], "Face", &exporter, "FACE", {}}; }
    VORNIdentifier created(int i) { return {&targets[i], "", nullptr, "ENTITY", {}}; }

    // The numbers of the created entities that a source entity leads to.
    std::vector<long> linked(VORNDocumentHandle const& document, VORNIdentifier const& from) {
        VORNRepLinker* table = nullptr;
        VORNIdentifiers found;
        std::vector<long> numbers;
        // A document without a table answers {-1}, which keeps it apart from a table that knows
        // nothing of the entity and answers an empty list.
        if (!document->GetRepLinker(table, false).IsSuccess()) return {-1};
        EXPECT_EQ(table->GetLinkedEntities(from, found), VORN_S_OK);
        for (int i = 0; i < found.count(); ++i)
            numbers.push_back(static_cast<char*>(found[i].GetNativeEntity()) - targets);
        return numbers;
    }
    using Numbers = std::vector<long>;

    char sources[8], targets[8];
    VORNDocumentHandle const document{new VORNDocument}, other{new VORNDocument}, target{new VORNDocument};
    VORNExportRepresentation exporter{nullptr};
};

TEST_F(Links, AreGatheredFromEventsWhileAConverterIsOpen) {
    VORNConverter context;
    VORNEndTranslateEntityEvent::Fire(VORN_S_OK, source(0), created(0));
    context.Begin(document, target);
    VORNEndTranslateEntityEvent::Fire(VORN_S_OK, source(1), created(1));
    VORNEndTranslateEntityEvent::Fire(VORN_S_OK, source(2), VORNIdentifier()); // nothing was made
    VORNIdentifiers two;
    two.add(created(3));
    two.add(created(4));
    VORNEndTranslateEntityEvent::Fire(VORN_S_OK, source(3), two);
    {
        // The nested conversion ends with its scope, without End(), and the outer one must then
        // take events again: source 6 is expected in document.
        VORNConverter nested;
        nested.Begin(other, target);
        VORNEndTranslateEntityEvent::Fire(VORN_S_OK, source(5), created(5));
    }
    VORNEndTranslateEntityEvent::Fire(VORN_S_OK, source(6), created(6));
    context.End();
    VORNEndTranslateEntityEvent::Fire(VORN_S_OK, source(7), created(7));

    // Another type tag on the same entity must still find the link made under "Face".
    VORNIdentifier otherTag = source(1);
    otherTag.SetTypeTag("Selection");
    EXPECT_EQ(linked(document, otherTag), Numbers{1});
    EXPECT_EQ(linked(document, source(3)), (Numbers{3, 4}));
    EXPECT_EQ(linked(other, source(5)), Numbers{5});
    EXPECT_EQ(linked(document, source(6)), Numbers{6});
    // Sources 0 and 7 were fired outside the conversion, 2 made nothing and 5 went to the nested
    // document. The table exists, so the answer is empty and not {-1}.
    for (int unknown : {0, 2, 5, 7}) EXPECT_EQ(linked(document, source(unknown)), Numbers{}) << unknown;
}

TEST_F(Links, FollowReplacedEntitiesAtAnyTime) {
    VORNConverter context;
    context.Begin(document, target);
    VORNEndTranslateEntityEvent::Fire(VORN_S_OK, source(0), created(0)); // two vertices became one
    VORNEndTranslateEntityEvent::Fire(VORN_S_OK, source(1), created(0));
    context.Begin(other, target); // the first document's bodies are still in repair
    // Both sources that shared target 0 must move to 1, although their document is no longer the
    // one last begun.
    VORNEndProcessEntityEvent::Fire(VORN_S_OK, created(0), created(1), true, false);
    EXPECT_EQ(linked(document, source(0)), Numbers{1});
    EXPECT_EQ(linked(document, source(1)), Numbers{1});

    // A target of the first conversion is a source entity of the second, and then stays where it is.
    VORNIdentifier again = created(1);
    // Same address as target 1, but with an exporter, which makes it a source entity. The event
    // below may thus add a link in other without moving source 0 on to 2.
    again = VORNIdentifier(again.GetNativeEntity(), "", &exporter, "FACE", {});
    VORNEndTranslateEntityEvent::Fire(VORN_S_OK, again, created(2));
    EXPECT_EQ(linked(document, source(0)), Numbers{1});
    EXPECT_EQ(linked(other, again), Numbers{2});
}

TEST_F(Links, TellTheFirstEntityWithAllThatCameOfIt) {
    VORNRepLinker* table = nullptr;
    document->GetRepLinker(table, true);
    VORNIdentifiers declared;
    declared.add(created(0));
    declared.add(created(1));
    table->DeclareLink({source(0), declared});
    for (auto const& [whole, piece] : {std::pair(0, 2), {1, 3}, {2, 4}})
        VORNRepLinker::FollowPiece(&targets[whole], &targets[piece]);
    VORNRepLinker::Follow(&targets[0], &targets[5]);
    // Target 5 takes the place of 0 at the front, 1 keeps its own, and the pieces come after in
    // the order they were announced.
    EXPECT_EQ(linked(document, source(0)), (Numbers{5, 1, 2, 3, 4}));
    VORNIdentifiers first;
    table->GetFirstLinkedEntity(source(0), first);
    ASSERT_EQ(first.count(), 3);
    // The first declared target leads to 5 in place of 0, to its piece 2 and to that one's piece
    // 4; target 1 and its piece 3 stay out.
    for (int i : {0, 1, 2}) EXPECT_EQ(first[i], created((Numbers{5, 2, 4})[static_cast<std::size_t>(i)]));
}

TEST_F(Links, OfAnEarlierConversionAreForgotten) {
    VORNConverter context;
    VORNRepLinker* table = nullptr;
    document->GetRepLinker(table, true);
    VORNIdentifiers byHand;
    byHand.add(created(5));
    table->DeclareLink({source(1), byHand});
    for (int round : {0, 1}) {
        context.Begin(document, target);
        VORNEndTranslateEntityEvent::Fire(VORN_S_OK, source(0), created(round));
        context.End();
        // The second Begin drops the link gathered in round 0, so round 1 finds {1} and not {0,
        // 1}, while the link declared by hand outlives both.
        EXPECT_EQ(linked(document, source(0)), Numbers{round});
        EXPECT_EQ(linked(document, source(1)), Numbers{5});
    }
}

TEST_F(Links, FromAnEntityToItselfCountOnlyOutsideConversions) {
    VORNRepLinker* table = nullptr;
    document->GetRepLinker(table, true);
    VORNIdentifiers itself;
    itself.add(created(3));
    table->DeclareLink({created(3), itself});
    EXPECT_EQ(linked(document, created(3)), Numbers{3});
    VORNConverter context;
    context.Begin(document, target);
    EXPECT_EQ(linked(document, created(3)), Numbers{});
    // The open conversion hides the link from the lookup but leaves it in the table.
    EXPECT_EQ(table->GetNumberOfLinks(), 1);
}

TEST_F(Links, EventsTellListenersWhatHappened) {
    VORNEventRecorder recorder;
    VORNEndTranslateEntityEvent::Fire(VORN_S_OK, source(0), created(0));
    VORNEndProcessEntityEvent::Fire(VORN_E_FAIL, created(0), created(1), true, false);
    // No converter is open, yet both events arrive. VORN_S_OK prints as 0 and VORN_E_FAIL as
    // 0x1000001; the closing true and false are the last two arguments of Fire.
    EXPECT_EQ(recorder.GetLines(),
              (std::vector<std::string>{"VORNEndTranslateEntityEvent 0 \"FACE\" 1",
                                        "VORNEndProcessEntityEvent 0x1000001 \"ENTITY\" \"ENTITY\" true false"}));
    EXPECT_EQ(recorder.GetEvents<VORNEndTranslateEntityEvent>().at(0).source, source(0));
}

} // namespace
