// Edges that come without a curve, above all where their faces only touch: at fillets, round ends and seams.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numbers>
#include <string_view>
#include <utility>

#include "tests/road/random_parts/random_import.h"
#include "tests/support/default_options.h"
#include "tests/support/spline_bodies.h"

namespace {

// The tests below spoil a foreign body, import it, and hold the result against the area and volume
// that were told with the part before the damage.
class LostCurvesTest : public DefaultOptionsTest {};

// The third number of a corner bends the way to the next one: it is the tangent of a quarter of
// the arc's angle, so 90 degrees give tan(22.5 degrees), about 0.414, and 1 is a half circle. A
// positive number turns counterclockwise, a negative one clockwise.
double const quarter = std::tan(std::numbers::pi / 8);

// Corners are distance from the axis and height. Area and volume are worked out from the outline,
// not from the body, so an import is measured against independent numbers.
random_part turned(outline const& shape) {
    auto const [area, volume] = turned_measures(shape);
    return {make_turned(shape), area, volume};
}
random_part plate(outline const& shape, double height, std::vector<bore> const& bores) {
    auto const [area, volume] = plate_measures(shape, height, bores);
    return {make_plate(shape, height, bores), area, volume};
}

// Radius 4, with a straight wall from 4 to 14 between two round ends. The wall only touches the
// ends, so surfaces that run into each other smoothly have to yield the rim. The seed is ignored,
// here and in the makers below.
random_part capsule(unsigned) { return turned({{0, 0, quarter}, {4, 4}, {4, 14, quarter}, {0, 18}}); }
random_part filletedShaft(unsigned) {
    // Two arcs of radius 2: the positive one rounds the shoulder off, the negative one fills the
    // inner corner.
    return turned({{0, 0}, {12, 0}, {12, 8, quarter}, {10, 10}, {8, 10, -quarter}, {6, 12}, {6, 24}, {0, 24}});
}
random_part roundGroove(unsigned) {
    // The -1 cuts a half circle of radius 1.5 towards the axis, so the groove is deepest at 9.
    return turned({{0, 0}, {12, 0}, {12, 8}, {10.5, 8, -1}, {10.5, 11}, {12, 11}, {12, 20}, {0, 20}});
}
random_part rodWithABend(unsigned) { // a cone runs out into two rings
    // Both arcs have radius 2 and turn by 30 degrees. The first goes in by 2 * (1 - cos 30), about
    // 0.27, and up by 2 * sin 30 = 1, hence 10, 10 to x, 11. The cone then runs 5 along that
    // slope, 2.5 in and 4.33 up, so it touches both rings; other numbers would leave a crease.
    double const bend = std::tan(std::numbers::pi / 24), x = 10 - 2 * (1 - std::cos(std::numbers::pi / 6));
    double const slope = 5 * std::cos(std::numbers::pi / 6);
    return turned({{0, 0},
                   {10, 0},
                   {10, 10, bend},
                   {x, 11},
                   {x - 2.5, 11 + slope, -bend},
                   {x - 12.5 + x, 12 + slope},
                   {x - 12.5 + x, 20 + slope},
                   {0, 20 + slope}});
}
random_part roundedSlot(unsigned) {
    // The last corner's 1 closes the outline with a half circle back to the first, so both ends
    // are round with radius 4.
    return plate({{4, 0}, {20, 0, 1}, {20, 8}, {4, 8, 1}}, 5, {{4, 4, 2}, {20, 4, 2, 0, 2, 2, -quarter}});
}
// Two half circles about 11 make a whole tube of radius 3. In the half ring below, a straight wall
// takes the place of the inner one.
random_part ringInHalves(unsigned) { return turned({{8, 0, 1}, {14, 0, 1}}); }
random_part halfRing(unsigned) { return turned({{11, -3, 1}, {11, 3}}); }
random_part ofChance(char const* kind) {
    // The kind must be a name in random_kinds(), as the result of the search is used at once. The
    // seed is fixed, so edge numbers counted on one body also hold for the next.
    return std::ranges::find(random_kinds(), std::string(kind), &random_kind::name)->make(0);
}
random_part filletedBlock(unsigned) { return ofChance("filleted"); }
template <random_part (*make)(unsigned)>
random_part ofSplines(unsigned seed) {
    random_part part = make(seed);
    // The global function is meant; without the colons the template of the same name would be
    // found first. Area and volume are kept as they were told.
    part.body = ::ofSplines(part.body);
    return part;
}

// Names that end in "of splines" are thinned out by ComeBack, so a new spline part should keep
// that ending.
random_kind const parts[] = {
    {"capsule", capsule},
    {"shaft with fillets", filletedShaft},
    {"shaft with a round groove", roundGroove},
    {"rod with a bend", rodWithABend},
    {"rounded slot with a round-ended hole", roundedSlot},
    {"ring in two halves", ringInHalves},
    {"half ring", halfRing},
    {"filleted block", filletedBlock},
    {"capsule of splines", ofSplines<capsule>},
    {"shaft with fillets of splines", ofSplines<filletedShaft>},
    {"rounded slot of splines", ofSplines<roundedSlot>},
    {"filleted block of splines", ofSplines<filletedBlock>},
};

// Each edge alone, and with the one behind it. Accuracies, units and formats take turns.
TEST_F(LostCurvesTest, ComeBack) {
    unsigned turn = 0;
    for (random_kind const& part : parts) {
        // Counted with seed 0 but used with other seeds below. That works because the makers in
        // this table ignore their seed.
        std::size_t const edges = ForeignBody(part.make(0).body).edges.size();
        for (std::size_t first = 0; first < edges; ++first)
            for (std::vector<std::size_t> const& lost : {std::vector{first}, std::vector{first, (first + 1) % edges}}) {
                bool const isSlow = std::string_view(part.name).ends_with("of splines");
                // Of the slow parts, even edges are lost alone and odd ones in a pair, which
                // halves the work.
                if (isSlow && lost.size() != 1 + first % 2) continue;
                Accuracy const& accuracy = accuracies[turn % std::size(accuracies)];
                SourceUnit const& unit = sourceUnits[turn % std::size(sourceUnits)];
                Pipeline const& format = pipelines[turn % std::size(pipelines)];
                SCOPED_TRACE(testing::Message() << part.name << ", " << lost.size() << " from edge " << first << ", "
                                                << accuracy.name << ", in " << unit.name << ", from " << format.name);
                // The turn is also the seed, so it decides the errors in the numbers and whether
                // traces come along. Skipped cases don't use up a turn.
                EXPECT_EQ(RandomImport({turn++, part, accuracy, unit, &format, true, lost}).fault(), "");
            }
    }
}

void expectWhole(ForeignBody& source, random_part const& told) {
    Imported const target(source, {{"Healing", true}});
    // The lines below need a body to look at. This leaves expectWhole alone; the caller's loop
    // goes on.
    ASSERT_EQ(target.bodies().size(), 1u);
    EXPECT_EQ(flawsOf(target.bodies()[0]), "");
    EXPECT_NEAR(areaOf(target.bodies()[0]), told.area, 1e-4 * told.area);
    EXPECT_NEAR(volumeOf(target.bodies()[0]), told.volume, 1e-4 * told.volume);
}

// Their neighbours show where they end.
TEST_F(LostCurvesTest, ComeBackToRimsWithoutVertices) {
    for (random_kind const& part : parts) {
        std::size_t const edges = ForeignBody(part.make(0).body).edges.size();
        for (std::size_t i = 0; i < edges; ++i) {
            random_part const told = part.make(0);
            ForeignBody source(told.body);
            ScriptedEntity& rim = source[source.edges[i]];
            // Only edges that end where they start are rims; the others are left out.
            if (rim.start != rim.end) continue;
            rim.curve = rim.start = rim.end = {};
            // The traces go as well, or they would still tell where the rim runs.
            for (VORNIdentifier const& coedge : rim.coedges) source[coedge].pcurve = {};
            SCOPED_TRACE(testing::Message() << part.name << ", edge " << i);
            expectWhole(source, told);
        }
    }
}

// Round a rim, and from end to end of a half turn, both senses lead to the vertices. The faces show which is right.
TEST_F(LostCurvesTest, WrongSensesAreTurned) {
    unsigned turn = 0;
    for (random_kind const& part : parts) {
        std::size_t const edges = ForeignBody(part.make(0).body).edges.size();
        for (std::size_t i = 0; i < edges; ++i, ++turn) {
            random_part const told = part.make(0);
            ForeignBody source(told.body);
            ScriptedEntity& edge = source[source.edges[i]];
            // The turns share out three lies: a lost curve with one coedge's sense turned, a
            // turned edge whose rim also loses its vertices, and a turned edge that keeps them.
            bool const isRim = edge.start == edge.end, lacksCurve = turn % 3 == 0;
            if (lacksCurve) {
                edge.curve = {};
                // Without a curve the edge's own sense has nothing to refer to, so the lie goes
                // into its first coedge.
                source[edge.coedges[0]].sameSense ^= true;
            } else {
                edge.sameSense ^= true;
                if (isRim && turn % 3 == 1) edge.start = edge.end = {};
            }
            Pipeline const& format = pipelines[turn % std::size(pipelines)];
            SCOPED_TRACE(testing::Message() << part.name << ", edge " << i << (lacksCurve ? " without a curve" : "")
                                            << ", from " << format.name);
            Ko_OptionDoc::Reset();
            format.option->SetValue(true);
            expectWhole(source, told);
        }
    }
}

// Edges without vertices show one another which of them ends elsewhere, loops which vertices have changed places, and
// faces which of two arcs is meant.
TEST_F(LostCurvesTest, OneWrongEdgeIsFoundOut) {
    auto const forgetVertices = [](ForeignBody& source) {
        // All edges forget them, not just the one that lies, so no neighbour can name the right
        // vertex.
        for (VORNIdentifier const& each : source.edges) source[each].start = source[each].end = {};
    };
    struct {
        char const* name;
        std::function<void(ForeignBody&, ScriptedEntity& edge)> tell;
    } const lies[] = {
        {"the sense, without any vertices",
         [&](ForeignBody& source, ScriptedEntity& edge) {
             forgetVertices(source);
             edge.sameSense ^= true;
         }},
        {"half its domain, without any vertices",
         [&](ForeignBody& source, ScriptedEntity& edge) {
             forgetVertices(source);
             // A domain of 0 to 4 becomes 0 to 2: the start stays right and the end falls short.
             edge.domain[1] = (edge.domain[0] + edge.domain[1]) / 2;
         }},
        {"no domain, and no vertices",
         [&](ForeignBody& source, ScriptedEntity& edge) {
             forgetVertices(source);
             edge.domain[0] = edge.domain[1] = 0;
         }},
        {"exchanged vertices", [](ForeignBody&, ScriptedEntity& edge) { std::swap(edge.start, edge.end); }},
        {"the sense, without a domain",
         [](ForeignBody&, ScriptedEntity& edge) {
             edge.sameSense ^= true;
             edge.domain[0] = edge.domain[1] = 0;
         }},
    };
    unsigned turn = 0;
    for (char const* const kind : {"prism", "drilled", "shaft", "filleted", "crossing"}) {
        std::size_t const edges = ForeignBody(ofChance(kind).body).edges.size();
        for (auto const& lie : lies)
            for (std::size_t i = 0; i < edges; i += 1 + edges / 8, ++turn) {
                random_part const told = ofChance(kind);
                ForeignBody source(told.body);
                lie.tell(source, source[source.edges[i]]);
                Pipeline const& format = pipelines[turn % std::size(pipelines)];
                SCOPED_TRACE(testing::Message()
                             << kind << ", edge " << i << ": " << lie.name << ", from " << format.name);
                Ko_OptionDoc::Reset();
                format.option->SetValue(true);
                expectWhole(source, told);
            }
    }
}

} // namespace
