// Balls, tips and blind holes come to a point, which few sources hit: their vertices have three decimals or lie a
// little off. They arrive whole all the same.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numbers>
#include <utility>
#include <vector>

#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/splitting.h"
#include "tests/body_import/foreign_body.h"
#include "tests/body_import/importing.h"
#include "tests/support/body_variants.h"
#include "tests/support/default_options.h"
#include "tests/support/real_parts.h"
#include "tests/support/structure.h"

namespace {

using Id = VORNIdentifier;
using Ids = std::vector<Id>;
constexpr double pi = std::numbers::pi;

// make builds a new body at each call, because arrives moves the one it gets and may split its
// faces. A volume of 0 marks a sheet, for which only the area is compared.
struct Shape {
    char const* name;
    std::function<BODY*()> make;
    measures size;
};

// The closure holds its own copy of the profile, as it is called after the argument has gone. The
// expected measures come from the same profile.
Shape turned(char const* name, outline const& profile) {
    return {name, [profile] { return make_turned(profile); }, turned_measures(profile)};
}

std::vector<Shape> shapes() {
    // The bulge of an arc is the tangent of a quarter of its angle: 90 degrees give tan(22.5
    // degrees), about 0.414. The round-ended hole negates it to bend the arc the other way.
    double const quarter = std::tan(pi / 8);
    sphere const corner({0, 0, 0}, 3);
    return {{"ball",
             [] {
                 return make_sphere({0, 0, 0}, 10);
             },
             {400 * pi, 4000 * pi / 3}},
            turned("half ball", {{0, 0}, {10, 0, quarter}, {0, 10}}),
            turned("cone", {{0, 0}, {8, 0}, {0, 12}}),
            turned("small tip", {{0, 0}, {0.3, 0}, {0, 0.45}}),
            turned("blind hole", {{0, 0}, {12, 0}, {12, 30}, {0.75, 30}, {0.75, 10}, {0, 9.55}}),
            turned("round-ended hole", {{0, 0}, {12, 0}, {12, 30}, {4, 30}, {4, 10, -quarter}, {0, 6}}),
            {"corner of three fillets",
             [corner] {
                 // An eighth of a sphere of radius 3 has the area 4 * pi * 9 / 8 = 9 * pi / 2.
                 return make_sheet(corner, {QEBinterval(0, pi / 2), QEBinterval(0.2, pi / 2 + 0.2)});
             },
             {9 * pi / 2, 0}}};
}

// What sources do to the ends of edges.
struct Habit {
    char const* name;
    void (*put)(ForeignBody&);
};

void roundAll(std::vector<double>& numbers, double step) {
    for (double& each : numbers) each = std::round(each / step) * step;
}
// Only the points of the vertices move, while curves and surfaces stay. With a step of 1e-3 a
// coordinate ends up to 0.0005 beside them.
void roundVertices(ForeignBody& source, double step) {
    for (Id const& vertex : source.vertices) roundAll(source.geometry.geometry(source[vertex].point).numbers, step);
}
// Moves the end of each edge along the chord from its start, outwards for a positive distance and
// back for a negative one. A vertex where several edges end is moved once for each of them.
void lengthen(ForeignBody& source, double by) {
    for (Id const& edge : source.edges) {
        Id const start = source[edge].start, end = source[edge].end;
        // A closed edge has no chord, so there is no direction to move along.
        if (start == end) continue;
        VORNPoint3D const way = (source.place(end) - source.place(start)).Normalize();
        for (int i = 0; i < 3; ++i) source.geometry.geometry(source[end].point).numbers[i] += by * way[i];
    }
}

Habit const habits[] = {
    {"three decimals", [](ForeignBody& source) { roundVertices(source, 1e-3); }},
    {"four decimals, also of the domains",
     [](ForeignBody& source) {
         // The domains are rounded as well, so that pi / 2 becomes 1.5708 and the curve itself
         // ends beside its vertex.
         roundVertices(source, 1e-4);
         for (Id const& edge : source.edges)
             for (double& end : source[edge].domain) end = std::round(end * 1e4) / 1e4;
     }},
    {"0.002 beside",
     [](ForeignBody& source) {
         // All vertices shift alike: they keep their distances from one another, but not their
         // places on curves and surfaces.
         for (Id const& vertex : source.vertices) source.geometry.geometry(source[vertex].point).numbers[1] += 0.002;
     }},
    {"0.002 beyond", [](ForeignBody& source) { lengthen(source, 0.002); }},
    {"0.002 before", [](ForeignBody& source) { lengthen(source, -0.002); }},
};

struct Healing {
    char const* name;
    // A reference to the pointer, not a copy, so the option is looked up when the test runs and
    // not when this table is initialised.
    VORNOption* const& pipeline;
    bool isOn = true;
};
VORNOption* const none = nullptr;
Healing const healings[] = {{"unhealed", none, false},
                            {"healed", none},
                            {"ProE", Ko_OptionDoc::HealBodyPostProcessProE},
                            {"Ps", Ko_OptionDoc::HealBodyPostProcessPs},
                            {"STEP", Ko_OptionDoc::HealBodyPostProcessStep}};

// arrives takes one combination from body to verdict: it makes and places the body, reads it into
// a ForeignBody, lets the habit spoil that, imports it and compares area and volume with those of
// the shape.
class RoundEndsTest : public DefaultOptionsTest {
protected:
    static void arrives(Shape const& shape, Habit const& habit, Healing const& healing, VORNUnit unit, bool inHalves) {
        // One test runs through all combinations, so without this the pipeline of the last healing
        // would still be on in the next.
        Ko_OptionDoc::Reset();
        if (healing.pipeline) healing.pipeline->SetValue(true);
        QEBtransf place = rotation_transf(0.7, {1, 0, 0}, QEBunit_vector(1, 2, 2));
        // The odd turn and shift give the coordinates more than three decimals. Vertices in round
        // places such as (8, 0, 0) would survive the rounding unchanged.
        BODY* const body = moved(shape.make(), place *= translate_transf({30.123456789, -20.98765432, 10.111222333}));
        if (inHalves) api_split_periodic_faces(body); // their edges run up to the point
        ForeignBody source(body);
        habit.put(source);
        Imported const target(source, {{"Healing", healing.isOn}}, unit);
        ASSERT_EQ(target.bodies().size(), 1u);
        // In metres the numbers shrink by 1000 for each dimension: the ball's area of about 1256.6
        // arrives as 0.0012566. The tolerances below are therefore shares of the expected value.
        double const scale = unit == VORNUnitMetre ? 1e-3 : 1;
        double const area = shape.size.area * scale * scale, volume = shape.size.volume * scale * scale * scale;
        EXPECT_NEAR(areaOf(target.bodies()[0]), area, 0.02 * area);
        if (volume == 0) return; // a sheet
        EXPECT_NEAR(volumeOf(target.bodies()[0]), volume, 0.03 * volume);
    }
};

// Seven shapes, five habits, five healings, two units and two ways of splitting make 700 imports.
// A failed ASSERT leaves only arrives, so the other combinations still run.
TEST_F(RoundEndsTest, AreWholeThoughTheirVerticesMissThem) {
    for (Shape const& shape : shapes())
        for (Habit const& habit : habits)
            for (Healing const& healing : healings)
                for (VORNUnit const unit : {VORNUnitMillimetre, VORNUnitMetre})
                    for (bool const inHalves : {false, true}) {
                        SCOPED_TRACE(testing::Message() << shape.name << (inHalves ? " in halves, " : ", ")
                                                        << habit.name << ", " << healing.name << ", unit " << unit);
                        arrives(shape, habit, healing, unit, inHalves);
                    }
}

// Tells the way along each point as an edge of its own, which has no curve but a trace with three decimals.
void tellPoints(ForeignBody& source) {
    GeometryReader reader(source.geometry);
    // Where the trace of a coedge starts (0) or ends (1). A trace against its coedge is read at
    // the negated parameter: the start of the domain 2 to 5 lies at -2.
    auto const endOf = [&](Id const& coedge, int end) {
        double const t = source[coedge].domain[end];
        return reader.pcurve(source[coedge].pcurve)(source[coedge].pcurveSense ? t : -t);
    };
    for (Id const& loop : source.loops) {
        // The loop is emptied and built anew, so that each added coedge lands between its two
        // neighbours.
        Ids const ring = std::exchange(source[loop].coedges, {});
        for (std::size_t i = 0; i < ring.size(); ++i) {
            source[loop].coedges.push_back(ring[i]);
            VORNPolygonWeight2D poles{{endOf(ring[i], 1), 1.0}, {endOf(ring[(i + 1) % ring.size()], 0), 1.0}};
            // The trace of a lone rim may end a whole period from its start without any point
            // there, so such loops stay as they are. Elsewhere gaps below 0.01 count as none.
            if (ring.size() == 1 || (poles[1].GetCoords() - poles[0].GetCoords()).Length() < 0.01) continue;
            for (auto& pole : poles) {
                VORNPoint2D const uv = pole.GetCoords();
                pole = {VORNPoint2D(std::round(uv[0] * 1e3) / 1e3, std::round(uv[1] * 1e3) / 1e3), 1.0};
            }
            ScriptedEntity const& before = source[source[ring[i]].edge];
            // The vertex where this coedge ends: the end of its edge, or the start if the two run
            // in opposite directions. The new edge both starts and ends there.
            Id const corner = source[ring[i]].sameSense ? before.end : before.start;
            Id const edge = source.add(VORNBRepExporter::VORNBRepTypeEdge, {.start = corner, .end = corner});
            Id const along = source.coedge(edge);
            source[along].pcurve = source.geometry.pcurve(VORNBSplineDef2D({1, {{0, 2}, {1, 2}}}, poles, false));
            source[loop].coedges.push_back(along);
        }
    }
}

TEST_F(RoundEndsTest, MayHaveAnEdgeAlongTheirPoint) {
    for (Shape const& shape : shapes())
        for (bool const isSpline : {false, true}) {
            SCOPED_TRACE(testing::Message() << shape.name << (isSpline ? " of splines" : ""));
            BODY* const body = shape.make();
            // This comes before the traces are made, as they have to lie on the spline surfaces.
            if (isSpline) convert_to_spline(body);
            ForeignBody source(withPCurves(body));
            tellPoints(source);
            Imported const target(source, {{"Healing", false}});
            ASSERT_EQ(target.bodies().size(), 1u);
            EXPECT_NEAR(areaOf(target.bodies()[0]), shape.size.area, 1e-3 * shape.size.area);
        }
}

// A face told alone, whose seam has no curve: the rest of its border says where it runs.
TEST_F(RoundEndsTest, MayLackTheirSeam) {
    BODY* const body = make_turned({{0, 0}, {8, 0}, {0, 12}});
    ForeignBody source(body);
    // Loops with a single coedge, such as a lone rim, keep their curve.
    for (Id const& loop : source.loops)
        if (Ids const& ring = source[loop].coedges; ring.size() > 1) source[source[ring[1]].edge].curve = {};
    for (Id const& edge : source.edges) source[edge].start = source[edge].end = {};
    source.tellAsTrims();
    Imported const target(source, {{"Healing", false}});
    double area = 0;
    // Faces told alone may arrive as several sheets, so their areas are added up. For this cone
    // they should come to about 563.5, the base included.
    for (BODY* const sheet : target.bodies()) area += areaOf(sheet);
    EXPECT_NEAR(area, areaOf(body), 1e-3 * areaOf(body));
}

} // namespace
