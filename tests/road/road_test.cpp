/*
 * These tests send damaged parts through import, healing, saving, restoring and a trip to another
 * format and back, then compare what arrives with what set out. A part's label is the thread
 * through it all: it is written when the part is made, and its bodies and coordinate systems are
 * found again by it. Options are process-wide, so choose() has to run before the conversions that
 * depend on it. The tests of interrupted runs first record an undisturbed run, then repeat it with
 * a failure at a chosen call or poll, and compare both the process state and a later undisturbed
 * result.
 */
#include "tests/road/road.h"
#include "tests/support/giving_up.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <iterator>
#include <optional>
#include <stdexcept>

#include "platform/kernel/runtime/messages.h"
#include "tests/support/same_bodies.h"
#include "tests/support/soundness.h"

namespace {

std::string nameOf(ENTITY* entity) {
    VORNString name;
    Ko_AttribTransfer::getLabel(entity, name);
    return static_cast<char const*>(VORNStringAsciiCharUtil(name));
}

// Colour, layer and selection set, as a line.
std::string looksOf(ENTITY* entity, ENTITY_LIST const& entities) {
    rgb_color colour;
    Ko_AttribTransfer::getColor(entity, colour);
    std::ostringstream text;
    text << colour.red() << colour.green() << colour.blue();
    ENTITY_LIST groups;
    // Groups are asked of the entity itself, not taken from the document, so a group that the
    // document fails to list still shows up.
    api_ct_return_groups(entity, groups);
    std::vector<std::string> names;
    for (ENTITY* const group : groups) {
        int layer = -1;
        // A group with a layer number is written as that number, any other by its label.
        names.push_back(Ko_AttribTransfer::getID(group, layer) ? std::to_string(layer) : nameOf(group));
        if (entities.lookup(group) < 0) names.back() += " (hidden)";
    }
    // Sorted, so that the order in which the groups are returned makes no difference to the
    // comparison.
    std::ranges::sort(names);
    for (std::string const& name : names) text << ' ' << name;
    return text.str();
}

// A doubled corner may outlast healing if the source format does not merge vertices; other damage
// has to be gone either way.
bool isMended(RoadPart const& part, bool areVerticesMerged) {
    return areVerticesMerged || !part.damage->isMendedByMerging;
}

// Each part three times, as its formula says but for its damage, with all that it bears.
void expectAll(std::vector<RoadPart> const& parts, ENTITY_LIST const& entities, bool areVerticesMerged) {
    struct Found {
        double area = 0, volume = 0;
        int systems = 0;
        std::string flaws;
    };
    // Sums over the instances of a part, keyed by label. Groups get entries too, under their own
    // labels, which are not read later.
    std::map<std::string, Found> found;
    for (ENTITY* const entity : entities) {
        Found& part = found[nameOf(entity)];
        if (is_WCS(entity)) ++part.systems;
        if (!is_BODY(entity)) continue;
        part.area += areaOf(entity);
        part.volume += volumeOf(static_cast<BODY*>(entity));
        part.flaws += flawsOf(static_cast<BODY*>(entity));
    }
    for (RoadPart const& part : parts) {
        SCOPED_TRACE(part.name());
        // A part that did not arrive yields a fresh entry of zeros here, so the checks below fail
        // instead of the lookup.
        auto const [area, volume, systems, flaws] = found[part.name()];
        // Relative tolerance: a shift of the damage's size weighs less on a larger part. With size
        // 0.001 and area 400 it is 1e-5 + 4 * 0.001 / 20 = 2.1e-4, which lets the area be off by
        // 0.084.
        double const accuracy = 1e-5 + 4 * part.damage->size / std::sqrt(part.shape->area);
        // Three instances: two through the group that is placed twice, one from the mirrored
        // placement.
        EXPECT_NEAR(area / 3, part.shape->area, accuracy * part.shape->area);
        EXPECT_NEAR(volume / 3, part.shape->volume, accuracy * part.shape->volume);
        EXPECT_EQ(systems, 3);
        EXPECT_TRUE(!isMended(part, areVerticesMerged) || flaws.empty()) << flaws;
    }
}

// Bodies are paired by position, so their order has to survive the trip as well. The size check
// returns early, before an index could run past the shorter list.
void expectSame(ENTITY_LIST const& before, ENTITY_LIST const& now) {
    std::vector<BODY*> const was = bodiesAmong(before), is = bodiesAmong(now);
    ASSERT_EQ(is.size(), was.size());
    for (std::size_t i = 0; i < is.size(); ++i) {
        SCOPED_TRACE(nameOf(was[i]));
        EXPECT_EQ(nameOf(is[i]), nameOf(was[i]));
        EXPECT_EQ(looksOf(is[i], now), looksOf(was[i], before));
        expectSameBody(was[i], is[i]);
    }
}

// Each format with half of the parts, and on to every third format: all of them have their turns.
TEST_F(RoadsTest, LeadFromFormatToFormat) {
    for (std::size_t i = 0; i < std::size(sourceFormats); ++i) {
        Format const& from = sourceFormats[i];
        SCOPED_TRACE(std::string("from ") + from.name);
        choose(from, targetFormats[0]);
        // Starting the damages at i gives the same shape another damage under the next source
        // format.
        std::vector<RoadPart> parts = partsWith(i);
        // Even rounds keep the even part numbers, odd rounds the odd ones. The numbers are not
        // reassigned, so placement, colour and layer stay those of the full set.
        std::erase_if(parts, [&](RoadPart const& part) { return part.number % 2 != static_cast<int>(i % 2); });
        VORNEventRecorder const heard;
        Target const here = arrive(parts);
        expectAll(parts, entitiesOf(here), from.mergesVertices);
        // Round 4, for instance, starts at 4 % 3 = 1 and visits targets 1 and 4.
        for (std::size_t j = i % 3; j < std::size(targetFormats); j += 3) {
            Format const& to = targetFormats[j];
            SCOPED_TRACE(std::string("to ") + to.name);
            // Chosen anew because choose() resets the options first; otherwise the previous
            // target's option would still be set.
            choose(from, to);
            // The second trip starts from the result of the first, which is healed already, so it
            // should change nothing more.
            Target const once = goOutAndComeBack(saveAndRestore(here)), twice = goOutAndComeBack(saveAndRestore(once));
            expectAll(parts, entitiesOf(once), from.mergesVertices);
            expectSame(entitiesOf(once), entitiesOf(twice));
        }
        EXPECT_TRUE(isWhole);
        // A warning is accepted if it tells of collapsed faces, or if it names a part whose damage
        // this source format leaves unmended.
        auto const isTrue = [&](std::string const& warning) {
            return warning.find("faces collapsed") != std::string::npos ||
                   std::ranges::any_of(parts, [&](auto const& part) {
                       return !isMended(part, from.mergesVertices) &&
                              warning.starts_with("The body \"" + part.name() + "\" is still faulty after its repair");
                   });
        };
        for (VORNWarningEvent const& warning : heard.GetEvents<VORNWarningEvent>())
            EXPECT_TRUE(isTrue(warning.text)) << warning.text;
    }
}

ENTITY_LIST partsOf(BODY* body) {
    ENTITY_LIST parts;
    api_get_faces(body, parts);
    api_get_edges(body, parts);
    api_get_vertices(body, parts);
    return parts;
}

// Healing merges some, splits others, and makes tolerant ones in place of plain ones. A listener breaks it off at the
// end of its turn, and all of that is undone.
TEST_F(RoadsTest, BringSetsWithWhatHealingMakesOfTheirMembers) {
    // Registered for as long as it lives. Its throw comes when the named task starts, so healing
    // steps before that have already changed the body.
    struct Breaker : QEBCEventListener {
        Breaker() { QEBCEventBus::AddListener(this); }
        ~Breaker() override { QEBCEventBus::RemoveListener(this); }
        void Notify(QEBCEvent const& event) override {
            auto const* const start = dynamic_cast<QEBCStartTaskEvent const*>(&event);
            if (start && start->task == "RemoveDuplicateVertices") throw std::runtime_error("heard enough");
        }
    };
    choose(sourceFormats[0], targetFormats[0]);
    for (Damage const& damage : damages)
        for (real_part const* const part : {&real_parts()[3], &real_parts().back()})
            for (bool const breaksOff : {false, true}) {
                SCOPED_TRACE(testing::Message()
                             << part->name << " with " << damage.name << ", broken off " << breaksOff);
                BODY* const body = part->make();
                // Not every shape has a place for each damage.
                if (!damage.make(body)) continue;
                QEBGROUP* const set = decorate(entries_of(partsOf(body)), {.selection_set = "all"})[0];
                std::optional<Breaker> breaker;
                // Built in place, because the bus holds the listener's address; it is removed
                // again when the optional goes out of scope with this round.
                if (breaksOff) breaker.emplace();
                Target const target = goOutAndComeBack(Target(new VORNTolmDocument(list_of({body, set}))));
                ENTITY_LIST all, members;
                for (ENTITY* const entity : entitiesOf(target))
                    if (is_BODY(entity))
                        all.add(partsOf(static_cast<BODY*>(entity)));
                    else
                        members = static_cast<QEBGROUP*>(entity)->members();
                // Equal counts and the lookups below together show that the set holds just the
                // faces, edges and vertices of the body that arrived: none missing, and none left
                // from before healing.
                EXPECT_EQ(members.iteration_count(), all.count());
                for (ENTITY* const member : members) EXPECT_GE(all.lookup(member), 0);
            }
}

// Whoever the library calls on the way may give up: a source at a query, a listener at an event. Each kind of call
// does, the first time in one way, the last time in another, and between in the others.
TEST_F(BrokenRoadsTest, LeaveNothingBehindWhoeverGivesUp) {
    std::map<std::string, std::vector<int>> callsOf;
    int calls = 0, turn = 0;
    // Numbers the calls across all kinds, so that a single number later picks out one call of one
    // kind.
    beforeEach = [&](std::string const& kind) {
        callsOf[kind].push_back(++calls);
        return VORN_S_OK;
    };
    std::string const all = arrival();
    for (auto const& [kind, numbers] : callsOf)
        for (std::size_t i = 0; i < std::size(waysToGiveUp); ++i) {
            if (turn++ % thinning != 0) continue;
            GivingUp const& way = waysToGiveUp[i];
            // Spreads the ways evenly over the calls of this kind, from first to last: ten calls
            // and four ways would give indices 0, 3, 6 and 9. A kind with a single call gets every
            // way at that call.
            int const nth = numbers[(numbers.size() - 1) * i / (std::size(waysToGiveUp) - 1)];
            SCOPED_TRACE(testing::Message() << kind << ", call " << nth << ", " << way.name);
            calls = 0;
            // Counts from zero as the recording did, so the nth call here is the recorded one as
            // long as the run repeats its sequence.
            beforeEach = [&](auto const&) { return ++calls == nth ? way.act() : QEBIResult(); };
            // Taken after the new callback is set and right before the run, so that a difference
            // afterwards comes from the run.
            auto const before = processState();
            if (way.endsAll)
                EXPECT_THROW(go(), VORNStopException);
            else
                EXPECT_NO_THROW(go());
            EXPECT_TRUE(processState() == before);
            // The counter goes on from nth + 1 and cannot equal nth again, so the same callback
            // now lets the whole run pass.
            calls = nth; // nobody gives up any more
            EXPECT_TRUE(arrival() == all);
        }
}

// The step is 1 in a plain build, which cancels at every poll counted in a full run, and 11 under
// the address sanitizer.
TEST_F(BrokenRoadsTest, LeaveNothingBehindWheneverTheUserCancels) { cancelAtEach(thinning, false); }

} // namespace
