// One entity for each source identifier, however often and from wherever it is asked for.
#include <gtest/gtest.h>

#include <set>
#include <string>
#include <vector>

#include "body_import/topology/VORNTolmBRepCreator.h"
#include "platform/framework/documents/probe_brep_exporter.h"
#include "platform/kernel/modelling/links.h"
#include "tests/support/scripted_body.h"

namespace {

// Makes an entry for each address. Completing one asks for what `asks` says.
class NumberCatalogue : public VORNCatalogue {
public:
    struct NumberPair : Pair {
        NumberPair(KeyHandle const& key, NumberCatalogue* in) : Pair(key, new TolmValue), catalogue(in) {}
        void initSecond() override {
            ++catalogue->completed;
            for (std::size_t const asked : catalogue->asks) catalogue->map(keyOf(asked));
        }
        NumberCatalogue* catalogue;
    };
    using VORNCatalogue::createPair;
    void createPair(Pair** made, KeyHandle const& key) override {
        if (!isRefusing) *made = new NumberPair(key, this);
    }
    static KeyHandle keyOf(std::size_t number) {
        return new VORNIdentifierKey(VORNIdentifier(reinterpret_cast<void*>(number), "", nullptr, "", {}));
    }

    std::vector<std::size_t> asks;
    int completed = 0;
    bool isRefusing = false;
};

TEST(CatalogueTest, AnEqualKeyFindsTheSameItem) {
    NumberCatalogue catalogue;
    auto const first = catalogue.insert(catalogue.keyOf(7)), second = catalogue.insert(catalogue.keyOf(7));
    EXPECT_EQ(&*first->second, &*second->second);
    EXPECT_EQ(catalogue.GetCount(), 1);
    EXPECT_EQ(catalogue.completed, 1);
    EXPECT_FALSE(catalogue.find(catalogue.keyOf(8)).IsValid());
    catalogue.isRefusing = true;
    EXPECT_FALSE(catalogue.insert(catalogue.keyOf(8)).IsValid());
    EXPECT_FALSE(catalogue.map(KeyHandle()).IsValid());
    EXPECT_EQ(catalogue.GetCount(), 1);
}

TEST(CatalogueTest, EntriesThatAskForOneAnotherInACircleAreMadeOnce) {
    NumberCatalogue catalogue;
    for (std::size_t i = 1; i <= 60; ++i) catalogue.asks.push_back(i); // the table grows while the first is completed
    VORNItemHandle const item = catalogue.map(catalogue.keyOf(1));
    EXPECT_EQ(catalogue.completed, 60);
    EXPECT_EQ(&*catalogue.find(catalogue.keyOf(1)), &*item);

    std::set<VORNItem*> met;
    KeyHandle key;
    VORNItemHandle each;
    for (catalogue.ResetIterator(); catalogue.Next(key, each);) met.insert(&*each);
    EXPECT_EQ(met.size(), 60u);
}

TEST(CatalogueTest, ACreatorMakesEachFaceOnceWithAllThatHangsBelow) {
    ScriptedBody source;
    std::vector<VORNIdentifier> ids;
    for (int i = 0; i < 30; ++i)
        ids.push_back(source.polygon({source.vertex(i, 0, 0), source.vertex(i + 1, 0, 0), source.vertex(i, 1, 0)}));
    VORNProbeBRepExporter probe(&source);
    VORNTolmBRepCreator creator(&probe, nullptr, nullptr);
    VORNIdentifier const coedge = source[source[ids[0]].loops[0]].coedges[0];
    EXPECT_EQ(creator.FindFace(ids[0]), nullptr);
    EXPECT_EQ(creator.GetCoedge(coedge, false), nullptr);
    EXPECT_EQ(creator.GetEdge({}, true), nullptr);
    EXPECT_EQ(creator.GetVertex({}), nullptr);

    std::vector<FACE*> made;
    for (VORNIdentifier const& id : ids) made.push_back(creator.GetFace(id));
    EXPECT_EQ(std::set<FACE*>(made.begin(), made.end()).size(), 30u);
    for (std::size_t i = 0; i < 30; ++i) EXPECT_EQ(creator.GetFace(ids[i]), made[i]);
    EXPECT_EQ(probe.calls("GetNumberOfLoopsFromFace"), 30);
    EXPECT_EQ(detail::ring(made[0]->loop()).size(), 3u);
    EXPECT_EQ(made[0]->loop()->start(), creator.GetCoedge(coedge, false));
    creator.DeleteLooseEntities();
    EXPECT_EQ(creator.FindFace(ids[0]), nullptr);
}

} // namespace
