#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/modelling/queries.h"
#include "tests/assembly/scripted_assembly.h"
#include "tests/support/soundness.h"
#include "tests/support/structure.h"

namespace {

using Id = VORNIdentifier;

// A tetrahedron: no placement but its own puts it there.
BODY* makeWedge() {
    return make_polyhedron({{0, 0, 0}, {3, 0, 0}, {0, 2, 0}, {0, 0, 1}}, {{0, 2, 1}, {0, 1, 3}, {1, 2, 3}, {2, 0, 3}});
}

std::vector<QEBposition> cornersOf(BODY* body, Place const& at = unmoved) {
    std::vector<QEBposition> corners;
    ENTITY_LIST vertices;
    api_get_vertices(body, vertices);
    QEBtransf const own = get_owner_transf(body);
    for (ENTITY* const vertex : vertices)
        corners.push_back(put(static_cast<VERTEX*>(vertex)->geometry()->coords() * own, at));
    return corners;
}

bool isAt(BODY* body, BODY* original, Place const& at) {
    std::vector<QEBposition> const is = cornersOf(body), want = cornersOf(original, at);
    return is.size() == want.size() && std::ranges::all_of(want, [&](QEBposition const& corner) {
               return std::ranges::any_of(is, [&](QEBposition const& other) { return (corner - other).len() < 1e-6; });
           });
}

// One body for each place, whatever the order.
void expectBodiesAt(std::vector<BODY*> bodies, BODY* original, std::vector<Place> const& places) {
    EXPECT_EQ(bodies.size(), places.size());
    for (Place const& at : places) {
        auto const found = std::ranges::find_if(bodies, [&](BODY* body) { return isAt(body, original, at); });
        if (found == bodies.end()) {
            ADD_FAILURE() << "nothing at " << testing::PrintToString(at);
            continue;
        }
        EXPECT_EQ(flawsOf(*found), "");
        bodies.erase(found);
    }
}

constexpr Place turned{0, 1, 0, -1, 0, 0, 0, 0, 1, 7, 0, 0};
constexpr Place mirrored{-1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 9, 0};
constexpr Place doubled{2, 0, 0, 0, 2, 0, 0, 0, 2, 0, 0, 5};
constexpr Place stretched{1, 0, 0, 0, 3, 0, 0, 0, 1, 1, 1, 1};

TEST_F(AssembliesTest, ThreeLevelsArriveFlat) {
    ScriptedAssembly source;
    Id const wedge = source->part("wedge", [] { return list_of({makeWedge()}); });
    Id const pair = source->AddSubAssembly("pair"), row = source->AddSubAssembly("row");
    std::vector<Place> const inPair{movedBy(20, 0, 0), mirrored}, inRow{turned, doubled, stretched},
        roots{unmoved, mirrored};
    for (Place const& at : inPair) source->place(pair, wedge, "of pair", at);
    for (Place const& at : inRow) source->place(row, pair, "of row", at);
    source->place(row, wedge, "alone", movedBy(0, 0, 50));
    for (Place const& at : roots) source->place({}, row, "root", at);
    std::vector<Place> want;
    for (Place const& root : roots) {
        want.push_back(movedBy(0, 0, 50) * root);
        for (Place const& outer : inRow)
            for (Place const& inner : inPair) want.push_back(inner * outer * root);
    }
    for (bool const onThreads : {false, true}) {
        SCOPED_TRACE(onThreads);
        source->translations = 0;
        Assembled const target(source, {}, onThreads);
        EXPECT_EQ(target.result, VORN_S_OK);
        EXPECT_EQ(source->translations, 1);
        expectBodiesAt(target.bodies(), makeWedge(), want);
    }
}

} // namespace
