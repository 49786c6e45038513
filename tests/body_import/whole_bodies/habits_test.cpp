// Bodies of every kind come in whole, whatever the habits of the format that tells them.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <tuple>

#include "geometry_import/curves/curve_making.h"
#include "model/walks.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tracks.h"
#include "tests/body_import/foreign_body.h"
#include "tests/body_import/importing.h"
#include "tests/support/body_variants.h"
#include "tests/support/default_options.h"
#include "tests/support/real_parts.h"
#include "tests/support/shaping.h"
#include "tests/support/soundness.h"
#include "tests/support/spline_bodies.h"
#include "tests/support/structure.h"

namespace {

using Id = VORNIdentifier;
using Ids = std::vector<Id>;

// The own parameter t of an edge and all that goes with it becomes (t - shift) / scale.
void recount(ForeignBody& source, Id const& edge, double scale, double shift) {
    auto const recounted = [&](ScriptedEntity& use, double by, bool withCurve, Id const& shape) {
        for (double& end : use.domain) end = (end - by) / scale;
        if (!shape.IsValid()) return;
        VORNScriptedGeometry& curve = source.geometry.geometry(shape);
        curve.shift += curve.scale * (withCurve ? by : -by);
        curve.scale *= scale;
    };
    for (Id const& coedge : source[edge].coedges) {
        ScriptedEntity& use = source[coedge];
        recounted(use, use.sameSense ? shift : -shift, use.pcurveSense, use.pcurve);
    }
    recounted(source[edge], shift, source[edge].sameSense, source[edge].curve);
}

// The edge keeps its direction, and its curve gets the other one.
void turnCurve(ForeignBody& source, ScriptedEntity& use, bool ScriptedEntity::*sense, Id const& shape) {
    if (!shape.IsValid()) return;
    source.geometry.geometry(shape).scale *= -1;
    use.*sense = !(use.*sense);
}

Id ends(ForeignBody& source, Id const& coedge, bool atStart) {
    ScriptedEntity const& use = source[coedge];
    return use.sameSense == atStart ? source[use.edge].start : source[use.edge].end;
}
VORNPoint2D traceAt(ForeignBody& source, Id const& coedge, bool atStart) {
    ScriptedEntity const& use = source[coedge];
    double const own = use.domain[atStart ? 0 : 1];
    return GeometryReader(source.geometry).pcurve(use.pcurve)(use.pcurveSense ? own : -own);
}

// Where a loop jumps in the parameter plane without leaving its vertex, coedges without a curve go along the pole.
void tellPoleEdges(ForeignBody& source, int pieces) {
    for (Id const& loop : Ids(source.loops)) {
        Ids ring;
        Ids const old = source[loop].coedges;
        for (std::size_t i = 0; i < old.size(); ++i) {
            ring.push_back(old[i]);
            Id const& next = old[(i + 1) % old.size()];
            VORNPoint2D const from = traceAt(source, old[i], false), to = traceAt(source, next, true);
            if (from.IsWithinTolerance(to, 1e-6)) continue;
            Id const vertex = ends(source, next, true);
            for (int piece = 0; piece < pieces; ++piece) {
                auto const at = [&](int i) { return from + (to - from) * (double(i) / pieces); };
                Id const pole =
                    source.coedge(source.add(VORNBRepExporter::VORNBRepTypeEdge, {.start = vertex, .end = vertex}));
                source[pole].pcurve = source.geometry.pcurve(VORNBSplineDef2D(
                    {1, {{0, 2}, {1, 2}}}, VORNPolygonWeight2D{{at(piece), 1.0}, {at(piece + 1), 1.0}}, false));
                ring.push_back(pole);
            }
        }
        source[loop].coedges = ring;
    }
}

// Both sides of a seam go. What is left of a loop falls into rings; a face that is closed all round has none.
void leaveOutSeams(ForeignBody& source) {
    for (Id const& face : source.faces) {
        Ids loops;
        for (Id const& loop : source[face].loops) {
            std::map<void*, int> uses;
            for (Id const& coedge : source[loop].coedges) ++uses[source[coedge].edge.GetNativeEntity()];
            Ids left;
            for (Id const& coedge : source[loop].coedges)
                if (uses[source[coedge].edge.GetNativeEntity()] == 1) left.push_back(coedge);
            if (left.size() == source[loop].coedges.size()) {
                loops.push_back(loop);
                continue;
            }
            while (!left.empty()) { // ring by ring
                Ids ring{left.back()};
                left.pop_back();
                while (!(ends(source, ring.back(), false) == ends(source, ring.front(), true))) {
                    auto const next = std::find_if(left.begin(), left.end(), [&](Id const& each) {
                        return ends(source, each, true) == ends(source, ring.back(), false);
                    });
                    if (next == left.end()) break;
                    ring.push_back(*next);
                    left.erase(next);
                }
                loops.push_back(source.loop(ring));
            }
        }
        source[face].loops = loops;
    }
}

BODY* withHalvedRims(BODY* body) {
    for (ENTITY* const entity : edgesOf(body)) {
        auto* const edge = static_cast<EDGE*>(entity);
        if (!edge->geometry() || edge->start() != edge->end()) continue;
        double const middle = edge->param_range().mid_pt();
        sg_split_edge_at_vertex(edge, vertex_at(edge->position_at(middle)), middle);
    }
    return body;
}

BODY* withSplineCurves(BODY* body) {
    for (ENTITY* const entity : edgesOf(body)) {
        auto* const edge = static_cast<EDGE*>(entity);
        if (!edge->geometry()) continue;
        QEBinterval const range = edge->param_range(), own = detail::curve_range(edge);
        intcurve const shape(bs3_curve_make_cur(*edge->geometry()->equation(), own.low(), own.high(), 1e-7), 0.0);
        edge->set_geometry(make_curve(shape));
        edge->set_param_range(range);
    }
    return body;
}

struct Habit {
    char const* name;
    void (*put)(ForeignBody&);
    BODY* (*prepare)(BODY*) = nullptr;
};
Habit const habits[] = {
    {"curves in space and on faces", [](ForeignBody&) {}},
    {"curves in space only",
     [](ForeignBody& source) {
         for (Id const& coedge : source.coedges) source[coedge].pcurve = {};
     }},
    {"curves on faces only",
     [](ForeignBody& source) {
         for (Id const& edge : source.edges) source[edge].curve = {};
     }},
    {"counted from elsewhere",
     [](ForeignBody& source) {
         for (Id const& edge : source.edges) recount(source, edge, 1, 1.3);
     }},
    {"counted at another pace",
     [](ForeignBody& source) {
         for (Id const& edge : source.edges) recount(source, edge, 57.29577951308232, 0);
     }},
    {"counted from 0 to 1",
     [](ForeignBody& source) {
         for (Id const& edge : source.edges)
             recount(source, edge, source[edge].domain[1] - source[edge].domain[0], source[edge].domain[0]);
     }},
    {"edges that count otherwise than their coedges",
     [](ForeignBody& source) {
         for (Id const& edge : source.edges) {
             Ids const coedges = std::exchange(source[edge].coedges, {});
             recount(source, edge, 3, 0.7);
             source[edge].coedges = coedges;
         }
     }},
    {"curves a whole turn further on",
     [](ForeignBody& source) {
         for (Id const& edge : source.edges) {
             int type = 0;
             source.geometry.GetCurveType(source[edge].curve, type);
             if (type != VORN3DCurveCircle) continue;
             recount(source, edge, 1, 2 * std::numbers::pi);
             source.geometry.geometry(source[edge].curve).shift +=
                 source[edge].sameSense ? -2 * std::numbers::pi : 2 * std::numbers::pi;
         }
     }},
    {"curves backwards",
     [](ForeignBody& source) {
         for (Id const& edge : source.edges)
             turnCurve(source, source[edge], &ScriptedEntity::sameSense, source[edge].curve);
     }},
    {"senses that contradict the vertices",
     [](ForeignBody& source) {
         for (Id const& edge : source.edges)
             if (!(source[edge].start == source[edge].end)) source[edge].sameSense = !source[edge].sameSense;
     }},
    {"senses that contradict the vertices, and domains that count as the curves do",
     [](ForeignBody& source) {
         for (Id const& edge : source.edges) {
             ScriptedEntity& told = source[edge];
             if (told.start == told.end) continue;
             told.sameSense = !told.sameSense;
             std::tie(told.domain[0], told.domain[1]) = std::make_tuple(-told.domain[1], -told.domain[0]);
         }
     }},
    {"traces backwards",
     [](ForeignBody& source) {
         for (Id const& coedge : source.coedges)
             turnCurve(source, source[coedge], &ScriptedEntity::pcurveSense, source[coedge].pcurve);
     }},
    {"circles as two arcs", [](ForeignBody&) {}, withHalvedRims},
    {"edges as splines", [](ForeignBody&) {}, withSplineCurves},
    {"edges as splines, in space only",
     [](ForeignBody& source) {
         for (Id const& coedge : source.coedges) source[coedge].pcurve = {};
     },
     withSplineCurves},
    {"seams left out", leaveOutSeams},
    {"seams and traces left out",
     [](ForeignBody& source) {
         leaveOutSeams(source);
         for (Id const& coedge : source.coedges) source[coedge].pcurve = {};
     }},
    {"edges at poles", [](ForeignBody& source) { tellPoleEdges(source, 1); }},
    {"several edges at poles", [](ForeignBody& source) { tellPoleEdges(source, 2); }},
    {"edges without vertices",
     [](ForeignBody& source) {
         for (Id const& edge : source.edges) source[edge].start = source[edge].end = {};
     }},
    {"loops in another order",
     [](ForeignBody& source) {
         for (Id const& face : source.faces) std::reverse(source[face].loops.begin(), source[face].loops.end());
         for (Id const& loop : source.loops) {
             Ids& ring = source[loop].coedges;
             std::rotate(ring.begin(), ring.begin() + (ring.size() > 1), ring.end());
         }
     }},
    {"a coedge that has no name",
     [](ForeignBody& source) {
         for (Id const& loop : source.loops) source[loop].coedges.insert(source[loop].coedges.begin(), Id());
     }},
    {"a coedge told twice",
     [](ForeignBody& source) {
         for (Id const& loop : source.loops)
             source[loop].coedges.insert(source[loop].coedges.begin(), source[loop].coedges.front());
     }},
};

sample_body const bodies[] = {
    {"block",
     [] {
         return make_block({0, 0, 0}, {3, 4, 5});
     }},
    {"cylinder",
     [] {
         return make_frustum({1, 2, 3}, {0, 0, 5}, 2, 2);
     }},
    {"cone",
     [] {
         return make_frustum({1, 2, 3}, {0, 3, 4}, 2, 0);
     }},
    {"quarter of a disc",
     [] {
         return make_plate({{0, 0}, {10, 0, std::tan(std::numbers::pi / 8)}, {0, 10}}, 4);
     }},
    {"drilled plate",
     [] {
         return make_drilled_block({0, 0, 0}, {8, 6, 2}, 1.5);
     }},
    {"sphere",
     [] {
         return make_sphere({1, 2, 3}, 4);
     }},
    {"torus",
     [] {
         return make_torus({1, 2, 3}, QEBunit_vector(0, 0.6, 0.8), 5, 2);
     }},
    {"B-spline sphere",
     [] {
         BODY* const ball = make_sphere({1, 2, 3}, 4);
         convert_to_spline(ball);
         return ball;
     }},
    {"B-spline ring", make_ring},
    {"B-spline skin", make_patch},
};

// The roads that a body may take, and how large its numbers are when it arrives.
struct Way {
    char const* name;
    bool defaultImporter;
    void (ForeignBody::*tell)(); // null: as a solid
    bool repairTrims;
    VORNUnit unit;
    double size; // of what is 1 in the source
};
Way const ways[] = {
    {"as topology", false, nullptr, false, VORNUnitMillimetre, 1},
    {"as topology, in metres", false, nullptr, false, VORNUnitMetre, 1e-3},
    {"by the default geometry importer", true, nullptr, false, VORNUnitMillimetre, 1},
    {"as loose faces", false, &ForeignBody::tellAsLooseFaces, false, VORNUnitMillimetre, 1},
    {"as trimmed faces", false, &ForeignBody::tellAsTrims, false, VORNUnitMillimetre, 1},
    {"as trimmed faces that are repaired", false, &ForeignBody::tellAsTrims, true, VORNUnitInch, 1 / 25.4},
};

class HabitsTest : public DefaultOptionsTest {};

TEST_F(HabitsTest, BodiesComeInWholeWhateverTheHabit) {
    for (Way const& way : ways)
        for (Habit const& habit : habits)
            for (sample_body const& sample : bodies) {
                SCOPED_TRACE(testing::Message() << sample.name << ", " << habit.name << ", " << way.name);
                Ko_OptionDoc::UseDefaultGeomImporter->SetValue(way.defaultImporter);
                Ko_OptionDoc::RepairTrim->SetValue(way.repairTrims);
                BODY* const body = sample.make();
                double const area = areaOf(body) * way.size * way.size;
                ForeignBody source(withPCurves(habit.prepare ? habit.prepare(body) : body));
                habit.put(source);
                if (way.tell) (source.*way.tell)();
                Imported const target(source, {}, way.unit);
                double arrived = 0;
                std::string flaws;
                for (BODY* const each : target.bodies()) arrived += areaOf(each), flaws += flawsOf(each);
                EXPECT_EQ(flaws, "");
                EXPECT_NEAR(arrived, area, 1e-4 * area);
            }
}

// On a circle through both poles, a wrong sense or domain names the way to the other one.
TEST_F(HabitsTest, ASeamWithoutVerticesLeadsToThePoleOfItsFace) {
    double const quarter = std::tan(std::numbers::pi / 8);
    outline const shapes[] = {{{0, 0}, {10, 0, quarter}, {0, 10}},
                              {{0, -10, quarter}, {10, 0}, {10, 30, quarter}, {0, 40}},
                              {{0, 0}, {10, 0}, {0, 15}},
                              {{0, -10, std::tan((std::numbers::pi / 2 + std::asin(0.6)) / 4)}, {8, 6}, {0, 6}},
                              {{0, 6}, {8, 6, std::tan((std::numbers::pi / 2 - std::asin(0.6)) / 4)}, {0, 10}}};
    using Wrong = void (*)(ScriptedEntity&);
    Wrong const wrongs[] = {
        [](ScriptedEntity& edge) { edge.sameSense = !edge.sameSense; },
        [](ScriptedEntity& edge) {
            std::tie(edge.domain[0], edge.domain[1]) = std::pair(-edge.domain[1], -edge.domain[0]);
        },
        [](ScriptedEntity& edge) {
            for (double& end : edge.domain) end += std::numbers::pi / 2;
        },
    };
    for (outline const& shape : shapes)
        for (std::size_t wrong = 0; wrong < 2 * std::size(wrongs); ++wrong) // the second time with splines
            for (std::size_t i = 0, count = 1; i < count; ++i) {
                BODY* const body = make_turned(shape);
                if (wrong >= std::size(wrongs)) convert_to_spline(body);
                ForeignBody source(body);
                count = source.edges.size();
                for (Id const& edge : source.edges) source[edge].start = source[edge].end = {};
                ScriptedEntity& edge = source[source.edges[i]];
                bool const isRim = std::abs(edge.domain[1] - edge.domain[0] - 2 * std::numbers::pi) < 1e-6;
                if (isRim && wrong != 0) continue;
                wrongs[wrong % std::size(wrongs)](edge);
                Imported const target(source, {{"Healing", isRim}});
                ASSERT_EQ(target.bodies().size(), 1u);
                double const area = turned_measures(shape).area;
                EXPECT_NEAR(areaOf(target.bodies()[0]), area, 1e-6 * area) << shape.size() << " " << wrong << " " << i;
                auto const [low, high] = boxOf(target.bodies()[0]);
                EXPECT_LT(low.distance_to_point(boxOf(body).first) + high.distance_to_point(boxOf(body).second), 1e-6);
            }
}

// A ball has nothing but its seam, and the circle of that may begin anywhere.
TEST_F(HabitsTest, ASeamWithoutVerticesLeadsFromPoleToPole) {
    for (double const start : {1.0, 2.5, -1.0})
        for (bool const isTurned : {false, true}) {
            ForeignBody source(make_sphere({1, 2, 3}, 4));
            ScriptedEntity& seam = source[source.edges[0]];
            std::vector<double>& circle =
                source.geometry.geometry(seam.curve).numbers; // its radius, centre, start, axis
            QEBvector const x(circle[4], circle[5], circle[6]), axis(circle[7], circle[8], circle[9]);
            QEBvector const turned = std::cos(start) * x + std::sin(start) * (axis * x);
            std::tie(circle[4], circle[5], circle[6]) = std::tuple(turned.x, turned.y, turned.z);
            for (double& end : seam.domain) end -= seam.sameSense ? start : -start;
            if (isTurned) seam.sameSense = !seam.sameSense;
            seam.start = seam.end = {};
            Imported const target(source, {{"Healing", false}});
            ASSERT_EQ(target.bodies().size(), 1u);
            EXPECT_NEAR(areaOf(target.bodies()[0]), 64 * std::numbers::pi, 1e-4) << start << isTurned;
        }
}

// With three decimals an angle leaves the ends of flat arcs farther from their neighbours than lengths are rounded by.
TEST_F(HabitsTest, EdgesWithoutVerticesMeetAlsoWhereTheirDomainsAreRounded) {
    outline const lens{{-20, 0, -0.04}, {0, -15, 0.05}, {20, 0, 0.04}, {0, 15, -0.05}};
    for (bool const isOfSplines : {false, true}) {
        BODY* const body = make_plate(lens, 6);
        double const area = areaOf(body);
        ForeignBody source(withPCurves(isOfSplines ? ofSplines(body) : body));
        for (Id const& edge : source.edges) {
            source[edge].start = source[edge].end = {};
            for (double& end : source[edge].domain) end = std::round(1e3 * end) / 1e3;
        }
        Imported const target(source, {{"Healing", true}}, VORNUnitMillimetre);
        ASSERT_EQ(target.bodies().size(), 1u);
        EXPECT_EQ(flawsOf(target.bodies().front()), "");
        EXPECT_NEAR(areaOf(target.bodies().front()), area, 1e-3 * area);
    }
}

// Its ends become one where corners are told with four decimals, as is its domain if there is one; or in metres.
TEST_F(HabitsTest, AHairInARimIsNoWholeTurn) {
    struct {
        bool isTrimmed, hasDomain;
        VORNUnit unit;
        double size;
    } const cases[] = {{false, true, VORNUnitMillimetre, 1},  {true, true, VORNUnitMillimetre, 1},
                       {false, false, VORNUnitMillimetre, 1}, {true, false, VORNUnitMillimetre, 1},
                       {false, false, VORNUnitMetre, 1e-3},   {true, false, VORNUnitMetre, 1e-3}};
    for (auto const& [isTrimmed, hasDomain, unit, size] : cases) {
        BODY* const body = make_turned({{0, 0}, {10, 0}, {10, 20}, {0, 20}});
        double const area = areaOf(body) * size * size;
        EDGE* rim = nullptr;
        for (EDGE* const edge : found<EDGE>(body))
            if (edge->start() == edge->end()) rim = edge;
        for (double const t : {1.00002, 1.00001}) // along the rim
            sg_split_edge_at_vertex(rim, new VERTEX(new APOINT(rim->position_at(t))), t);
        ForeignBody source(body);
        auto const rounded = [&](double number) { return size < 1 ? number : std::round(1e4 * number) / 1e4; };
        for (Id const& vertex : source.vertices)
            for (double& each : source.geometry.geometry(source[vertex].point).numbers) each = rounded(each);
        for (Ids const& uses : {source.edges, source.coedges})
            for (Id const& use : uses)
                for (double& end : source[use].domain) end = hasDomain ? rounded(end) : 0.0;
        if (isTrimmed) source.tellAsTrims();
        Imported const target(source, {{"Healing", true}}, unit);
        double arrived = 0;
        for (BODY* const each : target.bodies()) arrived += areaOf(each);
        EXPECT_NEAR(arrived, area, 1e-5 * area) << isTrimmed << hasDomain << unit;
    }
}

// Nor is a whole turn a hair, where its source has two vertices in one place and tells no domain.
TEST_F(HabitsTest, ARimBetweenTwoVerticesInOnePlaceIsAWholeTurn) {
    for (bool const isTrimmed : {false, true}) {
        BODY* const body = make_frustum({1, 2, 3}, {0, 0, 5}, 2, 2);
        double const area = areaOf(body);
        ForeignBody source(body);
        for (Id const& edge : source.edges) {
            if (!(source[edge].start == source[edge].end)) continue;
            source[edge].end = source.add(VORNBRepExporter::VORNBRepTypeVertex, source[source[edge].start]);
            std::ranges::fill(source[edge].domain, 0.0);
            for (Id const& coedge : source[edge].coedges) std::ranges::fill(source[coedge].domain, 0.0);
        }
        if (isTrimmed) source.tellAsTrims();
        Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
        double arrived = 0;
        for (BODY* const each : target.bodies()) arrived += areaOf(each);
        EXPECT_NEAR(arrived, area, 1e-6 * area);
    }
}

// Its radii are equal but for their last digits. Then it has two tips or none, and its border runs round the middle.
TEST_F(HabitsTest, AnElbowThatTouchesItsAxisStaysWhole) {
    double const turn = 2 * std::numbers::pi, radius = 30;
    for (double const off : {1e-9, -1e-12, -5e-7}) {
        torus const tube({0, 0, 0}, {0, 0, 1}, radius, radius);
        ForeignBody source(make_sheet(tube, QEBpar_box(QEBinterval(0, turn / 4), tube.param_range_v())));
        source.geometry.geometry(source[source.faces[0]].surface).numbers[0] *= 1 + off;
        Imported const target(source, {{"Healing", true}}, VORNUnitMillimetre);
        ASSERT_EQ(target.bodies().size(), 1u);
        EXPECT_NEAR(areaOf(target.bodies()[0]), turn / 4 * turn * radius * radius, 1e-2) << off;
        EXPECT_EQ(flawsOf(target.bodies()[0]), "") << off;
    }
}

// The edges of a thin plate's bore miss one another by more than a thousandth of its depth.
TEST_F(HabitsTest, AShortBoreWithoutVerticesClosesWhereItsRimsLieBesideItsSeam) {
    ForeignBody source(withPCurves(make_drilled_block({0, 0, 0}, {8, 6, 1}, 1.5)));
    for (Id const& edge : source.edges) {
        source[edge].start = source[edge].end = {};
        VORNScriptedGeometry& shape = source.geometry.geometry(source[edge].curve);
        if (shape.type == VORN3DCurveCircle) shape.numbers[1] += 0.003;
    }
    Imported const target(source, {{"Healing", true}}, VORNUnitMillimetre);
    ASSERT_EQ(target.bodies().size(), 1u);
    EXPECT_EQ(flawsOf(target.bodies().front()), "");
}

// Its ends are known by the domains alone, and three digits of an angle are a fiftieth of a millimetre at a rim so
// large.
TEST_F(HabitsTest, AThinDiscWithoutVerticesClosesWhereItsRimsEndRoughly) {
    double const quarter = std::tan(std::numbers::pi / 8);
    ForeignBody source(make_plate({{0, 0}, {100, 0, quarter}, {0, 100}}, 0.8));
    for (Id const& edge : source.edges) {
        source[edge].start = source[edge].end = {};
        for (double& end : source[edge].domain) end = std::round(1000 * end) / 1000;
    }
    Imported const target(source, {{"Healing", true}}, VORNUnitMillimetre);
    ASSERT_EQ(target.bodies().size(), 1u);
    EXPECT_EQ(flawsOf(target.bodies().front()), "");
}

// Round loops don't tell which way they run. Whether its format's repair parts the two regions or not:
TEST_F(HabitsTest, ALoneFaceKeepsTheIslandInItsHole) {
    for (bool const isParted : {false, true}) {
        Ko_OptionDoc::HealBodyPostProcessIges->SetValue(isParted);
        auto const rim = [](double radius) { return make_circle({0, 0, 0}, {0, 0, 1}, QEBvector(radius, 0, 0)); };
        FACE* const face = make_face(plane({0, 0, 0}, {0, 0, 1}), {{{rim(5), 0}}, {{rim(4), 1}}, {{rim(3), 0}}});
        face->set_sides(1);
        ForeignBody source(make_body({face}));
        Imported const target(source, {{"Healing", true}}, VORNUnitMillimetre);
        double area = 0;
        for (BODY* const each : target.bodies()) area += areaOf(each);
        EXPECT_NEAR(area, (25 - 16 + 9) * std::numbers::pi, 1e-6);
    }
}

// Then each side of its seam is an edge, and both miss the poles on the same side.
TEST_F(HabitsTest, ABallToldAsTrimsClosesThoughItLiesBesideItsSeam) {
    for (double const off : {-0.001, 0.001}) {
        ForeignBody source(withPCurves(make_sphere({0, 0, 0}, 20)));
        source.tellAsTrims();
        for (int const place : {1, 2, 3})
            source.geometry.geometry(source[source.faces[0]].surface).numbers[place] += off;
        Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
        ASSERT_EQ(target.bodies().size(), 1u);
        EXPECT_NEAR(areaOf(target.bodies()[0]), 1600 * std::numbers::pi, 1);
    }
}

BODY* make_half_ball(double radius, double flatFoot) {
    double const latitude = std::acos(flatFoot / radius), depth = radius * std::sin(latitude);
    outline shape(4);
    shape[0] = {0, -depth};
    shape[1] = {flatFoot, -depth, std::tan(latitude / 4)};
    shape[2] = {radius, 0};
    return make_turned(shape);
}

// However large the part is, a small side there is no point, even one as small as others are rounded by.
TEST_F(HabitsTest, WhatIsCutOffBesideAPoleStaysSo) {
    double constexpr pi = std::numbers::pi;
    QEBpar_box const besidePole(QEBinterval(0.2, pi / 2 - 0.0003), QEBinterval(0.3, 1.5));
    for (bool const isTrimmed : {false, true}) {
        std::vector<BODY*> const bodies{make_sheet(sphere({0, 0, 0}, 200), besidePole),
                                        make_frustum({0, 0, 0}, {0, 0, 600}, 400, 0.2), make_half_ball(5, 0.008)};
        for (BODY* const body : bodies) {
            double const area = areaOf(body);
            SCOPED_TRACE(testing::Message() << "area " << area << (isTrimmed ? ", trimmed" : ""));
            ForeignBody source(body);
            if (isTrimmed) source.tellAsTrims();
            Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
            double arrived = 0;
            for (BODY* const each : target.bodies()) {
                EXPECT_EQ(flawsOf(each), "");
                arrived += areaOf(each);
            }
            EXPECT_NEAR(arrived, area, 1e-6 * area);
        }
    }
}

// With few digits they lie a little more or less than the turn apart.
TEST_F(HabitsTest, ABallOfSplinesKeepsItsTurnBetweenRoundedTraces) {
    for (double const off : {-1e-5, 1e-5}) {
        BODY* const ball = make_sphere({0, 0, 0}, 20);
        convert_to_spline(ball);
        ForeignBody source(withPCurves(ball));
        source.tellAsTrims();
        for (Id const& coedge : source.coedges) {
            auto& trace = std::get<VORNBSplineDef2D>(source.geometry.geometry(source[coedge].pcurve).spline);
            VORNPolygonWeight2D poles;
            for (auto const& pole : trace.controlPoints()) {
                VORNPoint2D const at = pole.GetCoords();
                poles.emplace_back(VORNPoint2D(at[0], at[1] > 3 ? at[1] + off : at[1]), pole.GetWeight());
            }
            trace = VORNBSplineDef2D(trace.knots(), poles, trace.isPeriodic());
        }
        Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
        ASSERT_EQ(target.bodies().size(), 1u);
        EXPECT_NEAR(areaOf(target.bodies()[0]), 1600 * std::numbers::pi, 0.1);
    }
}

// Both miss the poles, and each other.
TEST_F(HabitsTest, ABallClosesBetweenTheTwoEdgesOfItsSeam) {
    for (double const off : {-0.002, 0.002})
        for (int const along : {1, 2, 3}) {
            ForeignBody source(make_sphere({0, 0, 0}, 20));
            source.tellAsTrims();
            ScriptedEntity back = source[source.edges[0]];
            VORNScriptedGeometry const& seam = source.geometry.geometry(back.curve);
            std::vector<double> beside = seam.numbers;
            beside[along] += off;
            back.curve = source.geometry.curve(VORN3DCurveCircle, beside, seam.scale, seam.shift);
            source[source.coedges[1]].edge = source.add(VORNBRepExporter::VORNBRepTypeEdge, back);
            Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
            ASSERT_EQ(target.bodies().size(), 1u);
            EXPECT_NEAR(areaOf(target.bodies()[0]), 1600 * std::numbers::pi, 1) << off << " " << along;
        }
}

void roundTraces(ForeignBody& source, double step) {
    auto const rounded = [&](double t) { return std::round(t / step) * step; };
    for (Id const& loop : source.loops)
        for (Id const& coedge : source[loop].coedges) {
            auto& trace = std::get<VORNBSplineDef2D>(source.geometry.geometry(source[coedge].pcurve).spline);
            for (auto& pole : trace.controlPoints()) {
                VORNPoint2D const at = pole.GetCoords();
                pole = {VORNPoint2D(rounded(at[0]), rounded(at[1])), pole.GetWeight()};
            }
        }
}

// A rounded trace along a pole is a tiny ring beside it, and one round a tube overlaps itself.
TEST_F(HabitsTest, RoundedTracesCloseRoundTubesAndPoles) {
    for (BODY* (*const make)() : {+[] {
                                      return make_sphere({0, 0, 0}, 20);
                                  },
                                  +[] {
                                      return make_frustum({0, 0, 0}, {0, 0, 30}, 20, 0);
                                  },
                                  +[] {
                                      return make_frustum({0, 0, 0}, {0, 0, 30}, 20, 10);
                                  }})
        for (bool const hasVertices : {true, false})
            for (double const step : {1e-3, 1e-4, 1e-5}) {
                SCOPED_TRACE(testing::Message() << step << (hasVertices ? "" : ", no vertices"));
                double const area = areaOf(make());
                ForeignBody source(withPCurves(make()));
                tellPoleEdges(source, 1);
                roundTraces(source, step);
                for (Id const& edge : source.edges) {
                    ScriptedEntity& told = source[edge];
                    if (told.start == told.end) told.curve = {};
                    if (!hasVertices) told.start = told.end = {};
                }
                source.tellAsTrims();
                Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
                double arrived = 0;
                for (BODY* const each : target.bodies()) arrived += areaOf(each);
                EXPECT_NEAR(arrived, area, 1e-3 * area);
            }
}

// With three decimals a range stops short of a whole turn. Its trace or curve closes all the same.
TEST_F(HabitsTest, ARingOfOneKindOfCurveClosesThoughItsRangesAreRounded) {
    double constexpr pi = std::numbers::pi;
    for (bool const byTraces : {false, true})
        for (bool const isSpline : {false, true})
            for (double const top : {30.0, 20.0}) {
                BODY* const body = make_frustum({1, 2, 3}, {0, 0, 24}, 30, top);
                if (isSpline) convert_to_spline(body);
                ForeignBody source(withPCurves(body));
                source.tellAsTrims();
                for (Id const& edge : source.edges) recount(source, edge, 1, source[edge].domain[0]);
                for (Ids const& uses : {source.edges, source.coedges})
                    for (VORNIdentifier const& use : uses) {
                        source[use].start = source[use].end = {};
                        (byTraces ? source[use].curve : source[use].pcurve) = {};
                        for (double& end : source[use].domain) end = std::round(1000 * end) / 1000;
                    }
                Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
                double area = 0;
                for (BODY* const each : target.bodies()) {
                    area += areaOf(each);
                    EXPECT_EQ(flawsOf(each), "");
                }
                EXPECT_NEAR(area, pi * (900 + top * top + (30 + top) * std::hypot(24, 30 - top)), 1e-3);
            }
}

TEST_F(HabitsTest, ARingThatFewDigitsKeepOpenBoundsItsFace) {
    double constexpr pi = std::numbers::pi;
    ellipse const circle({0, 0, 0}, QEBunit_vector(0, 0, 1), {2, 0, 0}, 1.0);
    std::unique_ptr<bs3_curve_def> ring(bs3_curve_make_cur(circle, 0, 2 * pi - 1e-4, 1e-7));
    VERTEX* const vertex = vertex_at({2, 0, 0});
    EDGE* const edge = new EDGE(vertex, vertex, make_curve(*curveOver(std::move(ring))), 0);
    std::vector<std::vector<detail::loop_side>> const rim{{{edge, 0}}};
    ForeignBody source(make_body({make_face(plane({0, 0, 0}, QEBunit_vector(0, 0, 1)), rim)}));
    Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
    ASSERT_EQ(target.bodies().size(), 1u);
    EXPECT_NEAR(areaOf(target.bodies()[0]), 4 * pi, 1e-3);
}

TEST_F(HabitsTest, ARingMayStandAsFarOpenAsItsOptionSays) {
    double constexpr pi = std::numbers::pi;
    ellipse const circle({0, 0, 0}, QEBunit_vector(0, 0, 1), {2, 0, 0}, 1.0);
    VORNOption gap("TrimCurveGapTolerance", 0.1);
    Ko_OptionDoc::TrimCurveGapTolerance = &gap;
    std::unique_ptr<bs3_curve_def> ring(bs3_curve_make_cur(circle, 0, 2 * pi - 0.02, 1e-7));
    VERTEX* const vertex = vertex_at({2, 0, 0});
    EDGE* const edge = new EDGE(vertex, vertex, make_curve(*curveOver(std::move(ring))), 0);
    std::vector<std::vector<detail::loop_side>> const rim{{{edge, 0}}};
    ForeignBody source(make_body({make_face(plane({0, 0, 0}, QEBunit_vector(0, 0, 1)), rim)}));
    source.tellAsTrims();
    Imported const target(source, {{"Healing", false}});
    ASSERT_EQ(target.bodies().size(), 1u);
    EXPECT_NEAR(areaOf(target.bodies()[0]), 4 * pi, 1e-3);
}

// Round the pole of its ball, and beside it; inside the largest ring, or in the rest of the ball.
TEST_F(HabitsTest, ALoneFaceOfABallKeepsItsIsland) {
    double constexpr pi = std::numbers::pi, radius = 20;
    for (QEBvector const& axis : {QEBvector(0, 0, 1), QEBvector(1, 0, 0)})
        for (int const first : {0, 1}) { // which of the rings look inwards
            Ko_OptionDoc::HealBodyPostProcessIges->SetValue(true);
            std::vector<std::vector<detail::loop_side>> rings;
            double wanted = first ? 4 * pi * radius * radius : 0;
            for (double const height : {10.0, 17.0, 19.0}) {
                double const rim = std::sqrt(radius * radius - height * height);
                int const sense = (int(rings.size()) + first) % 2;
                QEBposition const centre = QEBposition(0, 0, 0) + height * axis;
                rings.push_back({{make_circle(centre, normalise(axis), rim * QEBvector(axis.z, 0, axis.x)), sense}});
                wanted += (sense ? -1 : 1) * 2 * pi * radius * (radius - height);
            }
            FACE* const face = make_face(sphere({0, 0, 0}, radius), rings);
            face->set_sides(1);
            ForeignBody source(make_body({face}));
            Imported const target(source, {{"Healing", true}}, VORNUnitMillimetre);
            double area = 0;
            for (BODY* const each : target.bodies()) area += areaOf(each);
            EXPECT_EQ(target.bodies().size(), 2u);
            EXPECT_NEAR(area, wanted, 1e-3);
        }
}

// Its neighbours tell where it was, also round a cone. What they can't tell is missed aloud.
TEST_F(HabitsTest, AFaceByItselfGetsTheEdgeThatCameWithoutCurves) {
    for (BODY* const body : {make_block({0, 0, 0}, {3, 4, 5}), make_frustum({1, 2, 3}, {0, 3, 4}, 2, 1)}) {
        ForeignBody const told(withPCurves(body));
        for (std::size_t face = 0; face < told.faces.size(); ++face) {
            double area = 0;
            for (std::size_t lost = 0; lost <= 4; ++lost) { // first none
                ForeignBody source(withPCurves(body));
                source.bodies.clear();
                source.sheets({source.shell({source.faces[face]})});
                Ids const ring = source[source[source.faces[face]].loops[0]].coedges;
                if (ring.size() < 4 && lost > 1) break;
                if (lost > 0) {
                    Id const edge = source[ring[lost - 1]].edge;
                    source[edge].curve = {};
                    for (Id const& coedge : source[edge].coedges) source[coedge].pcurve = {};
                }
                VORNEventRecorder const events;
                Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
                if (lost == 0) area = areaOf(target.bodies().front());
                if (ring.size() < 4 && lost > 0) {
                    EXPECT_FALSE(events.GetEvents<VORNWarningEvent>().empty());
                    continue;
                }
                ASSERT_EQ(target.bodies().size(), 1u);
                EXPECT_NEAR(areaOf(target.bodies().front()), area, 1e-6);
            }
        }
    }
}

// Whatever road it comes on, also where the source tells no traces. One edge is missing, or two in a row.
TEST_F(HabitsTest, ALoneFaceIsWholeWithoutSomeOfItsEdges) {
    double const pi = std::numbers::pi;
    cone const tube({0, 0, 0}, {0, 0, 1}, {5, 0, 0}, 1, 0, 1, 1);
    sphere const ball({0, 0, 0}, 5);
    BODY* const sheets[] = {
        make_body({loose_face()}),
        make_sheet(tube, {QEBinterval(0.2, 1), QEBinterval(-1, 2.5)}), // across its seam
        make_sheet(tube, {QEBinterval(0, 1), QEBinterval(-pi, pi)}),
        ofSplines(make_sheet(tube, {QEBinterval(0, 1), QEBinterval(-pi, pi)})),
        make_sheet(ball, {QEBinterval(0.2, pi / 2), QEBinterval(-2, 2.7)}),
        make_sheet(ball, {QEBinterval(-0.3, pi / 2), QEBinterval(-1, 2)}),
        make_sheet(ball, {QEBinterval(-pi / 2, 0.3), QEBinterval(-1, 2.5)}),
        ofSplines(make_sheet(ball, {QEBinterval(-0.3, pi / 2), QEBinterval(-1, 2)})),
    };
    struct {
        char const* name;
        bool isTopology, hasTraces;
        int lost;
    } const roads[] = {{"topology", true, true, 1},
                       {"topology without two edges", true, true, 2},
                       {"topology without traces", true, false, 1},
                       {"topology without traces and two edges", true, false, 2},
                       {"trims without two edges", false, true, 2},
                       {"trims without traces", false, false, 1}};
    for (auto const& [name, isTopology, hasTraces, lost] : roads)
        for (BODY* const sheet : sheets) {
            auto const which = std::ranges::find(sheets, sheet) - sheets; // from the fourth on they have a pole
            if (!isTopology && !hasTraces && which >= 4) continue;        // where nothing shows the way
            if (!hasTraces && lost > 1 && which == 4) continue;           // nor that the rim takes the longer one
            for (std::size_t first = 0; first < 4; ++first) {
                SCOPED_TRACE(testing::Message() << name << ", sheet " << which << " from edge " << first);
                ForeignBody source(withPCurves(sheet));
                Ids const ring = source[source.loops[0]].coedges;
                for (int i = 0; i < lost; ++i) {
                    Id const& coedge = ring[(first + i) % ring.size()];
                    source[source[coedge].edge].curve = source[coedge].pcurve = {};
                }
                for (Id const& coedge : ring)
                    if (!hasTraces) source[coedge].pcurve = {};
                Ko_OptionDoc::ImportSingleFace2DShellAsTopology->SetValue(isTopology);
                Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
                ASSERT_EQ(target.bodies().size(), 1u);
                EXPECT_NEAR(areaOf(target.bodies().front()), areaOf(sheet), 1e-3 * areaOf(sheet));
            }
        }
}

// A face round a tube, between a rim at each end of the stretch. Each rim is a ring, or a short arc and a long one.
BODY* make_band(surface const& tube, QEBinterval const& stretch, bool isOfArcs) {
    std::vector<std::vector<detail::loop_side>> rims;
    for (int const top : {0, 1}) {
        double const at = stretch.interpolate(top);
        std::unique_ptr<curve> const shape(tube.closed_u() ? tube.u_param_line(at) : tube.v_param_line(at));
        QEBinterval const turn = shape->param_range();
        VERTEX* const start = vertex_at(shape->eval_position(turn.low()));
        rims.push_back({{new EDGE(start, start, make_curve(*shape), 0), top}});
        if (!isOfArcs) continue;
        VERTEX* const end = vertex_at(shape->eval_position(turn.interpolate(0.2)));
        EDGE *const arc = new EDGE(start, end, make_curve(*shape), 0), *const rest =
                                                                           new EDGE(end, start, make_curve(*shape), 0);
        arc->set_param_range(QEBinterval(turn.low(), turn.interpolate(0.2)));
        rest->set_param_range(QEBinterval(turn.interpolate(0.2), turn.high()));
        rims.back() = {{top ? rest : arc, top}, {top ? arc : rest, top}};
    }
    FACE* const face = make_face(tube, rims);
    face->set_sides(1);
    return make_body({face});
}

spline closedInU() {
    QEBposition const around[] = {{2, 0, 0}, {4, 0, 0}, {4, 4, 0}, {2, 5, 0}, {0, 4, 0}, {0, 0, 0}, {2, 0, 0}};
    std::vector<QEBposition> net;
    for (QEBposition const& low : around) net.insert(net.end(), {low, low + QEBvector(0, 0, 3)});
    double const u[] = {0, 0, 0, 0, 1, 2, 3, 4, 4, 4, 4}, v[] = {0, 0, 1, 1};
    int poleU = 0, poleV = 0;
    return spline(bs3_surface_from_ctrlpts(3, 0, bs_closed, poleU, 7, 1, 0, bs_open, poleV, 2, net.data(), nullptr,
                                           QEBresabs, 11, u, 4, v, QEBresnor));
}

// The other rim shows on which side of it the face lies. An arc leads on from the other one, however long the way is.
TEST_F(HabitsTest, ALoneBandIsWholeWithoutARimOrAnArcOfOne) {
    cone const tube({0, 0, 0}, {0, 0, 1}, {5, 0, 0}, 1, 0, 1, 1);
    sphere const ball({0, 0, 0}, 5);
    spline const skin = closedInU();
    for (surface const* const ground : std::initializer_list<surface const*>{&tube, &ball, &skin})
        for (bool const isOfArcs : {false, true})
            for (bool const isTopology : {true, false}) {
                if (!isTopology && !isOfArcs) continue; // a contour without any side tells nothing
                BODY* const band = make_band(*ground, {0, 1}, isOfArcs);
                double const area = areaOf(band);
                for (std::size_t lost = 0, count = 1; lost < count; ++lost) {
                    SCOPED_TRACE(testing::Message() << "surface " << ground->type() << isOfArcs << isTopology << lost);
                    Ko_OptionDoc::ImportSingleFace2DShellAsTopology->SetValue(isTopology);
                    ForeignBody source(withPCurves(band));
                    count = source.coedges.size();
                    source[source.edges[lost]].curve = source[source.coedges[lost]].pcurve = {};
                    Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
                    ASSERT_EQ(target.bodies().size(), 1u);
                    EXPECT_NEAR(areaOf(target.bodies().front()), area, 1e-3 * area);
                    EXPECT_EQ(flawsOf(target.bodies().front()), "");
                }
            }
}

// A slit leads back over itself, and not on round the tube.
TEST_F(HabitsTest, ALoneFaceKeepsItsSlitWithoutOneOfItsSides) {
    cone const tube({0, 0, 0}, {0, 0, 1}, {5, 0, 0}, 1, 0, 1, 1);
    QEBpar_pos const corners[] = {{0, -1}, {0.5, -1}, {0.5, 1}, {0.5, -1}, {1, -1}, {1, 2}, {0, 2}};
    std::size_t const count = std::size(corners);
    std::vector<VERTEX*> vertices;
    for (QEBpar_pos const& corner : corners) vertices.push_back(vertex_at(tube.eval_position(corner)));
    vertices[3] = vertices[1];
    std::vector<detail::loop_side> sides;
    for (std::size_t i = 0; i < count; ++i) {
        QEBpar_pos const from = corners[i], to = corners[(i + 1) % count];
        std::unique_ptr<curve> const line(from.v == to.v ? tube.u_param_line(from.v) : tube.v_param_line(from.u));
        bool const isBackwards = to.u + to.v < from.u + from.v;
        sides.push_back({new EDGE(vertices[i], vertices[(i + 1) % count], make_curve(*line), isBackwards), 0});
    }
    FACE* const face = make_face(tube, {sides}, tube.left_handed());
    face->set_sides(1);
    BODY* const sheet = make_body({face});
    Ko_OptionDoc::ImportSingleFace2DShellAsTopology->SetValue(true);
    for (int const lost : {1, 2}) {
        ForeignBody source(withPCurves(sheet));
        source[source.edges[lost]].curve = source[source.coedges[lost]].pcurve = {};
        Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
        ASSERT_EQ(target.bodies().size(), 1u);
        EXPECT_NEAR(areaOf(target.bodies().front()), 15, 1e-6) << lost;
    }
}

// A ring has room for it both ways round.
TEST_F(HabitsTest, TheRimOfAnElbowIsMissedAloud) {
    Ko_OptionDoc::ImportSingleFace2DShellAsTopology->SetValue(true);
    ForeignBody source(withPCurves(make_band(torus({0, 0, 0}, {0, 0, 1}, 10, 2), {0, 1.5}, false)));
    source[source.edges[0]].curve = source[source.coedges[0]].pcurve = {};
    VORNEventRecorder const events;
    Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
    EXPECT_EQ(events.GetEvents<VORNWarningEvent>().size(), 1u);
}

// Its neighbours in the plane, which comes first, would draw a straight line.
TEST_F(HabitsTest, AnEdgeWithoutCurvesRunsWhereItsTwoFacesMeet) {
    outline const lens{{-20, 0, -0.04}, {0, -15, 0.05}, {20, 0, 0.04}, {0, 15, -0.05}};
    double const area = areaOf(make_plate(lens, 6));
    for (std::size_t lost = 0, count = 1; lost < count; ++lost) {
        ForeignBody source(withPCurves(make_plate(lens, 6)));
        count = source.edges.size();
        ScriptedEntity& edge = source[source.edges[lost]];
        edge.curve = {};
        for (Id const& coedge : edge.coedges) source[coedge].pcurve = {};
        Id const volume = source[source[source.bodies[0]].lumps[0]].volumes[0];
        std::ranges::reverse(source[source[volume].shells[0]].faces);
        Imported const target(source, {{"Healing", true}}, VORNUnitMillimetre);
        ASSERT_EQ(target.bodies().size(), 1u);
        EXPECT_NEAR(areaOf(target.bodies().front()), area, 1e-6 * area) << lost;
    }
}

// A point along a pole is no gap in the border, whatever it is told without. Any other side is missed aloud, where
// nothing shows the way.
TEST_F(HabitsTest, APointAtAPoleLacksNoCurve) {
    QEBpar_box const upToPole(QEBinterval(-0.3, std::numbers::pi / 2), QEBinterval(-1, 2));
    for (std::size_t lost = 0; lost < 4; ++lost) {
        ForeignBody source(withPCurves(make_sheet(sphere({0, 0, 0}, 5), upToPole)));
        tellPoleEdges(source, 1);
        Ids const ring = source[source.loops[0]].coedges;
        ASSERT_EQ(ring.size(), 4u);
        for (Id const& coedge : ring) source[coedge].pcurve = {};
        Id const curve = std::exchange(source[source[ring[lost]].edge].curve, Id());
        VORNEventRecorder const events;
        Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
        EXPECT_EQ(events.GetEvents<VORNWarningEvent>().size(), curve.IsValid() ? 1u : 0u) << lost;
    }
}

// Nothing tells the size of a hole. The plate is whole without it, and the host hears of it.
TEST_F(HabitsTest, AHoleThatCameWithoutCurvesIsMissedAloud) {
    Ko_OptionDoc::ImportSingleFace2DShellAsTopology->SetValue(true);
    BODY* const block = make_drilled_block({0, 0, 0}, {8, 8, 4}, 2);
    for (FACE* const face : found<FACE>(block)) {
        if (!is_plane(detail::surface_of(face)) || !face->loop()->next()) continue;
        BODY* plate = nullptr;
        api_unhook_face(face, plate);
        ForeignBody source(withPCurves(plate));
        for (Id const& loop : source.loops) {
            Ids const ring = source[loop].coedges;
            if (ring.size() == 1) source[source[ring[0]].edge].curve = source[ring[0]].pcurve = {};
        }
        VORNEventRecorder const events;
        Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
        ASSERT_EQ(target.bodies().size(), 1u);
        EXPECT_NEAR(areaOf(target.bodies().front()), 64, 1e-6);
        EXPECT_EQ(events.GetEvents<VORNWarningEvent>().size(), 1u);
    }
}

// A vertex within a face is all there is of its loop, and the host hears of nothing, whether or not the source calls
// the loop a point.
TEST_F(HabitsTest, APointInAFaceLacksNoCurve) {
    auto const* const sample = std::ranges::find(furtherBodies, std::string("point in a face"), &sample_body::name);
    for (bool const isTrimmed : {false, true})
        for (bool const isNamed : {false, true}) {
            ForeignBody source(isTrimmed ? withPCurves(sample->make()) : sample->make());
            for (Id const& loop : source.loops) {
                Ids const ring = source[loop].coedges;
                if (isNamed && ring.size() == 1) source[loop].start = source[source[ring[0]].edge].start;
            }
            if (isTrimmed) source.tellAsTrims();
            VORNEventRecorder const events;
            Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
            int loops = 0;
            for (BODY* const body : target.bodies()) loops += found(api_get_loops, body).count();
            EXPECT_EQ(loops, 7);
            EXPECT_TRUE(events.GetEvents<VORNWarningEvent>().empty());
        }
}

// Its neighbours' traces run on over the seam, or end there and begin anew behind it.
TEST_F(HabitsTest, AnEdgeThatCameWithoutCurvesMayBeginAtASeam) {
    cone const tube({0, 0, 0}, {0, 0, 1}, {5, 0, 0}, 1, 0, 1, 1);
    sphere const ball({0, 0, 0}, 5);
    for (surface const* const ground : {static_cast<surface const*>(&tube), static_cast<surface const*>(&ball)})
        for (bool const isAnew : {false, true})
            for (std::size_t lost = 0; lost < 6; ++lost) {
                BODY* const sheet = make_sheet(*ground, {QEBinterval(0.2, 1), QEBinterval(-1, 2)});
                double const area = areaOf(sheet);
                for (ENTITY* const entity : edgesOf(sheet)) {
                    auto* const edge = static_cast<EDGE*>(entity);
                    if (is_ellipse(edge->geometry()->equation()) && edge->param_range() >> 0.0)
                        sg_split_edge_at_vertex(edge, vertex_at(edge->position_at(0)), 0);
                }
                ForeignBody source(withPCurves(sheet));
                ASSERT_EQ(source.coedges.size(), 6u);
                for (Id const& coedge : source.coedges) {
                    bool const isBefore = traceAt(source, coedge, true)[1] + traceAt(source, coedge, false)[1] < -0.5;
                    auto& trace = std::get<VORNBSplineDef2D>(source.geometry.geometry(source[coedge].pcurve).spline);
                    for (auto& pole : trace.controlPoints())
                        if (isAnew && isBefore)
                            pole = {pole.GetCoords() + VORNPoint2D(0, 2 * std::numbers::pi), pole.GetWeight()};
                }
                source[source.edges[lost]].curve = source[source.coedges[lost]].pcurve = {};
                Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
                ASSERT_EQ(target.bodies().size(), 1u);
                EXPECT_NEAR(areaOf(target.bodies().front()), area, 1e-4) << lost << (isAnew ? ", anew" : ", on");
            }
}

// Rounded traces end before the pole or run beyond it. The tiny arc between them doesn't tell which way the border
// runs.
TEST_F(HabitsTest, AWedgeOfABallMayLackItsRim) {
    BODY* const sheet =
        make_sheet(sphere({0, 0, 0}, 0.02), {QEBinterval(-0.4, std::numbers::pi / 2), QEBinterval(-2, 2.7)});
    double const area = areaOf(sheet);
    ForeignBody source(withPCurves(sheet));
    source.document()->SetUnit(VORNUnitMetre);
    source[source.loops[0]].isOuter = false; // as sources do that don't know
    tellPoleEdges(source, 1);
    for (Id const& coedge : source[source.loops[0]].coedges) {
        double const from = traceAt(source, coedge, true)[0], to = traceAt(source, coedge, false)[0];
        source[source[coedge].edge].curve = {};
        if (from < 0 && to < 0) source[coedge].pcurve = {}; // the rim
        if (from < 0 && to < 0) continue;
        auto& trace = std::get<VORNBSplineDef2D>(source.geometry.geometry(source[coedge].pcurve).spline);
        for (auto& pole : trace.controlPoints())
            if (pole.GetCoords()[0] > 1.5)
                pole = {pole.GetCoords() + VORNPoint2D(from > 1.5 && to > 1.5 ? 4e-6 : -4e-6, 0), pole.GetWeight()};
    }
    Imported const target(source, {{"Healing", false}}, VORNUnitMetre);
    ASSERT_EQ(target.bodies().size(), 1u);
    EXPECT_NEAR(areaOf(target.bodies().front()), area, 1e-3 * area);
}

} // namespace
