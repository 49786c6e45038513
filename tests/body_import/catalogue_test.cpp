// One entity for each source identifier, however often and from wherever it is asked for.
#include <gtest/gtest.h>

#include <set>
#include <string>
#include <vector>

#include "body_import/topology/VORNTolmBRepCreator.h"
#include "platform/kernel/modelling/links.h"
#include "tests/support/probe_brep_exporter.h"
#include "tests/support/scripted_body.h"

namespace {

// Vertices of a source that names everything by a number. Linking one asks for what `asked` says.
struct NumberPair : VORNTolmPairOf<VERTEX> {
    using VORNTolmPairOf::VORNTolmPairOf;
    // Defined further down, because it needs Numbers to be complete.
    void initSecond() const;
};
// The number itself serves as the pointer and is only an identity. Zero gives a null pointer, an
// identifier that names nothing.
VORNIdentifier named(std::size_t number) { return {reinterpret_cast<void*>(number), "", nullptr, "", {}}; }

// The catalogue makes its pairs itself, so they cannot be handed their test. They reach its state
// through this global pointer, which the fixture sets.
struct Numbers {
    VERTEX* at(std::size_t number, bool create = true) { return catalogue.GetEntity(named(number), create); }
    VORNTolmCatalogueOf<NumberPair> catalogue{nullptr};
    std::vector<std::size_t> asked;
    int linked = 0;
} * numbers;

void NumberPair::initSecond() const {
    ++numbers->linked;
    // May ask for the very number being linked. This ends only because a pair can be found in the
    // catalogue before its linking starts.
    for (std::size_t const number : numbers->asked) numbers->at(number);
}

class CatalogueTest : public testing::Test {
protected:
    CatalogueTest() { numbers = &own; }
    // These vertices belong to no body that could take them along, so the catalogue has to delete
    // them.
    ~CatalogueTest() override { own.catalogue.DeleteLooseEntities(); }
    Numbers own;
};

TEST_F(CatalogueTest, AnEqualIdentifierFindsTheSameEntity) {
    EXPECT_EQ(own.at(7, false), nullptr);
    VERTEX* const made = own.at(7);
    EXPECT_EQ(own.at(7), made);
    EXPECT_NE(own.at(8), made);
    EXPECT_EQ(own.at(7, false), made);
    EXPECT_EQ(own.at(0), own.at(0)); // also one that names nothing
    // The entities for 7, 8 and 0. Asking without create added none, and repeated requests linked
    // nothing again.
    EXPECT_EQ(own.catalogue.GetCount(), 3);
    EXPECT_EQ(own.linked, 3);
}

TEST_F(CatalogueTest, EntitiesThatAskForOneAnotherInACircleAreMadeOnce) {
    // Linking 1 finds 1 and makes 2, whose linking finds 1 and 2 and makes 3, and so on, 60 levels
    // deep.
    for (std::size_t i = 1; i <= 60; ++i) own.asked.push_back(i); // the catalogue grows while the first is linked
    VERTEX* const first = own.at(1);
    EXPECT_EQ(own.linked, 60);
    EXPECT_EQ(own.at(1), first);

    std::vector<VORNIdentifier> met;
    std::set<VERTEX*> made;
    own.catalogue.forEachPair([&](NumberPair const& pair) {
        met.push_back(pair.GetSource());
        made.insert(pair.GetEntity());
    });
    ASSERT_EQ(met.size(), 60u);
    EXPECT_EQ(made.size(), 60u);
    for (std::size_t i = 0; i < 60; ++i) EXPECT_EQ(met[i], named(i + 1)); // in the order of making
}

TEST_F(CatalogueTest, ACreatorMakesEachFaceOnceWithAllThatHangsBelow) {
    ScriptedBody source;
    std::vector<VORNIdentifier> ids;
    for (int i = 0; i < 30; ++i)
        ids.push_back(source.polygon({source.vertex(i, 0, 0), source.vertex(i + 1, 0, 0), source.vertex(i, 1, 0)}));
    VORNProbeBRepExporter probe(&source);
    VORNTolmBRepCreator creator(&probe, nullptr, nullptr);
    VORNIdentifier const coedge = source[source[ids[0]].loops[0]].coedges[0];
    EXPECT_EQ(creator.FindFace(ids[0]), nullptr);
    EXPECT_EQ(creator.GetCoedge(coedge, false), nullptr);
    // Unlike the bare catalogue, the creator makes nothing for an empty identifier, even when told
    // to create.
    EXPECT_EQ(creator.GetEdge({}, true), nullptr);
    EXPECT_EQ(creator.GetVertex({}), nullptr);

    std::vector<FACE*> made;
    for (VORNIdentifier const& id : ids) made.push_back(creator.GetFace(id));
    EXPECT_EQ(std::set<FACE*>(made.begin(), made.end()).size(), 30u);
    for (std::size_t i = 0; i < 30; ++i) EXPECT_EQ(creator.GetFace(ids[i]), made[i]);
    // Each face was requested twice, yet its loops were asked for once.
    EXPECT_EQ(probe.calls("GetNumberOfLoopsFromFace"), 30);
    EXPECT_EQ(detail::ring(made[0]->loop()).size(), 3u);
    EXPECT_EQ(made[0]->loop()->start(), creator.GetCoedge(coedge, false));
    // The faces were put into no body. Deleting them must also empty the catalogue, or later
    // lookups would return dead pointers.
    creator.DeleteLooseEntities();
    EXPECT_EQ(creator.FindFace(ids[0]), nullptr);
}

} // namespace
