/*
 * Checks the records that keep counts and lists of what a body or shell is made of, and how long
 * they live. A record is filled from a view and then entered in a static map of the document's
 * tag, where it is shared with whoever else holds it. The first test compares the contents with a
 * table. The other two check that cleaning the map leaves held records intact, and that deleting a
 * body removes its entries.
 */
#include <gtest/gtest.h>

#include "model/VORNKOBodyCache.h"
#include "model/VORNKOShellCache.h"
#include "model/groups.h"
#include "model/ko_bodytag.h"
#include "model/ko_doctag.h"
#include "model/ko_lumptag.h"
#include "model/ko_shelltag.h"
#include "tests/support/sample_bodies.h"

namespace {

struct Expected {
    char const* name;
    BODY* (*make)();
    int faces, edges, vertices, wireEdges, wireVertices, dotVertices; // as the record counts them
    int solids, sheets, wires, points;                                // as an export tells them apart
};

// The pairs are indices into the points. Both lines use point 1, which gives three vertices and
// not four.
BODY* makeAngle() { return make_wire({{0, 0, 0}, {1, 0, 0}, {2, 1, 0}}, {{0, 1}, {1, 2}}); }
BODY* makePoint() { return make_point({1, 2, 3}); }

// Shared parts count once: two cubes have 24 edges and 16 vertices, and one common edge with its
// two ends leaves 23 and 14. Edges and vertices of wires have columns of their own and do not add
// to the ordinary ones.
Expected const expected[] = {
    {"cube", make_cube, 6, 12, 8, 0, 0, 0, 1, 0, 0, 0},
    {"two cubes on one edge", make_touching_blocks, 12, 23, 14, 0, 0, 0, 1, 0, 0, 0},
    {"single face", make_patch, 1, 4, 4, 0, 0, 0, 0, 1, 0, 0},
    {"two lines that meet", makeAngle, 0, 0, 0, 2, 3, 0, 0, 0, 1, 0},
    {"point", makePoint, 0, 0, 0, 0, 0, 1, 0, 0, 0, 1},
};

// A body's record, filled and known to the body's view.
std::shared_ptr<VORNKOBodyCache const> cache(BODY* body) {
    auto const record = std::make_shared<VORNKOBodyCache>();
    // Filled before it enters the map, so nobody can find an empty record there.
    record->Fill(Ko_BodyTag::of(body));
    Ko_DocumentTag::bodyCacheMap.set(Ko_BodyTag::of(body), record);
    return record;
}

TEST(TopologyCachesTest, ARecordSortsWhatABodyIsMadeOf) {
    for (Expected const& body : expected) {
        SCOPED_TRACE(body.name);
        VORNKOBodyCache record;
        // A record must accept a missing body and still be usable for a real one afterwards.
        record.Fill(nullptr);
        record.Fill(Ko_BodyTag::of(body.make()));
        EXPECT_EQ(record.getNumberOfLumps(), body.solids + body.sheets);
        EXPECT_EQ(record.getNumberOfFaces(), body.faces);
        EXPECT_EQ(record.getNumberOfEdges(), body.edges);
        EXPECT_EQ(record.getNumberOfVertices(), body.vertices);
        EXPECT_EQ(record.getNumberOfWireEdges(), body.wireEdges);
        EXPECT_EQ(record.getNumberOfWireVertices(), body.wireVertices);
        EXPECT_EQ(record.getNumberOfDotVertices(), body.dotVertices);
        EXPECT_EQ(record.getContents().solids.count(), body.solids);
        EXPECT_EQ(record.getContents().sheets.count(), body.sheets);
        EXPECT_EQ(record.getContents().wires.count(), body.wires);
        EXPECT_EQ(record.getContents().points.count(), body.points);
        // The index just before the first face and the one just after the last both give null.
        EXPECT_EQ(record.getFaceAt(-1), nullptr);
        EXPECT_EQ(record.getFaceAt(body.faces), nullptr);
    }
}

TEST(TopologyCachesTest, AHolderKeepsItsRecordWhenTheMapIsCleaned) {
    auto const held = cache(make_cube());
    // This gives up the map's share only. The record lives on through held.
    Ko_DocumentTag::bodyCacheMap.clean();
    EXPECT_EQ(Ko_DocumentTag::bodyCacheMap.count(), 0);
    EXPECT_EQ(held->getNumberOfFaces(), 6);
}

TEST(TopologyCachesTest, TheRecordsOfADeletedBodyGoWithIt) {
    // Both ways of deleting have to clear the maps: releasing through the view and deleting a list
    // of entities.
    void (*const deletions[])(BODY*) = {[](BODY* body) { Ko_BodyTag::of(body)->release(); },
                                        [](BODY* body) {
                                            ENTITY_LIST list = list_of({body});
                                            DeleteEntityListProperly(list);
                                        }};
    for (auto const remove : deletions) {
        BODY* const body = make_cube();
        // Fetched while the body still has its lump, since the shell cannot be reached from the
        // body later.
        Ko_ShellTag* const shell = Ko_ShellTag::of(body->lump()->shell());
        auto const faces = std::make_shared<VORNKOShellCache>();
        faces->Fill(shell);
        Ko_DocumentTag::shellCacheMap.set(shell, faces);
        // The returned pointer is dropped, so the map is the only holder of this record.
        cache(body);
        EXPECT_EQ(shell->getNumberOfFaces(), 6);

        // The shell's record must therefore be found without walking down from the body.
        body->set_lump(nullptr); // what the body has lost since goes as well
        remove(body);
        EXPECT_EQ(Ko_DocumentTag::bodyCacheMap.count(), 0);
        EXPECT_EQ(Ko_DocumentTag::shellCacheMap.count(), 0);
    }
}

} // namespace
