// Bodies of every kind come in whole, whatever the habits of the format that tells them.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <tuple>

#include "geometry_import/curves/curve_making.h"
#include "model/walks.h"
#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tracks.h"
#include "tests/body_import/foreign_body.h"
#include "tests/body_import/importing.h"
#include "tests/body_import/whole_bodies/pole_edges.h"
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
    // A use that runs with its curve meets it at `scale * t + shift`. Putting `t = scale' * t' +
    // by` into that gives the new factor and the new shift, so the same points are met. One that
    // runs against its curve counts the curve's parameter negatively, hence the other sign. A
    // domain from 0 to 2 with a shift of 1.3 becomes -1.3 to 0.7.
    auto const recounted = [&](ScriptedEntity& use, double by, bool withCurve, Id const& shape) {
        for (double& end : use.domain) end = (end - by) / scale;
        // Without a curve there is just the domain to recount.
        if (!shape.IsValid()) return;
        VORNScriptedGeometry& curve = source.geometry.geometry(shape);
        // Has to come before the factor is changed, as the step is measured by the old one. A
        // curve that two uses share would be changed twice.
        curve.shift += curve.scale * (withCurve ? by : -by);
        curve.scale *= scale;
    };
    for (Id const& coedge : source[edge].coedges) {
        ScriptedEntity& use = source[coedge];
        // A coedge that runs against its edge counts from the other side, so the shift changes its
        // sign for it.
        recounted(use, use.sameSense ? shift : -shift, use.pcurveSense, use.pcurve);
    }
    // Of the edge's two senses, only the one towards its curve matters here; its domain is in its
    // own count.
    recounted(source[edge], shift, source[edge].sameSense, source[edge].curve);
}

// The edge keeps its direction, and its curve gets the other one.
void turnCurve(ForeignBody& source, ScriptedEntity& use, bool ScriptedEntity::*sense, Id const& shape) {
    if (!shape.IsValid()) return;
    // The domain stays as it is. Turning the count of the curve and the sense together cancels
    // out, so the told shape is the same.
    source.geometry.geometry(shape).scale *= -1;
    use.*sense = !(use.*sense);
}

// Both sides of a seam go. What is left of a loop falls into rings; a face that is closed all round has none.
void leaveOutSeams(ForeignBody& source) {
    for (Id const& face : source.faces) {
        Ids loops;
        for (Id const& loop : source[face].loops) {
            // Counted loop by loop: a seam is an edge that one loop uses twice, while an edge
            // between two loops counts once in each.
            std::map<void*, int> uses;
            for (Id const& coedge : source[loop].coedges) ++uses[source[coedge].edge.GetNativeEntity()];
            Ids left;
            for (Id const& coedge : source[loop].coedges)
                if (uses[source[coedge].edge.GetNativeEntity()] == 1) left.push_back(coedge);
            // Nothing fell out, so the loop stays as it was told, with its own name.
            if (left.size() == source[loop].coedges.size()) {
                loops.push_back(loop);
                continue;
            }
            // The loop round a cylinder's side is rim, seam, rim, seam. The two rims are left, and
            // as each ends where it starts, each becomes a ring of its own.
            while (!left.empty()) { // ring by ring
                Ids ring{left.back()};
                left.pop_back();
                // The ring is done when its last coedge ends where its first one starts.
                while (!(ends(source, ring.back(), false) == ends(source, ring.front(), true))) {
                    auto const next = std::find_if(left.begin(), left.end(), [&](Id const& each) {
                        return ends(source, each, true) == ends(source, ring.back(), false);
                    });
                    // No coedge goes on from here, so the chain is taken as it is, open.
                    if (next == left.end()) break;
                    ring.push_back(*next);
                    // The coedge was copied into the ring first, for erasing it ends the life of
                    // the iterator.
                    left.erase(next);
                }
                loops.push_back(source.loop(ring));
            }
        }
        // Set after the walk, since the loop above still reads the old list.
        source[face].loops = loops;
    }
}

BODY* withHalvedRims(BODY* body) {
    for (ENTITY* const entity : edgesOf(body)) {
        auto* const edge = static_cast<EDGE*>(entity);
        // Edges without a curve have nothing to halve, and those between two vertices are no rims.
        if (!edge->geometry() || edge->start() != edge->end()) continue;
        double const middle = edge->param_range().mid_pt();
        // The new vertex is computed from the edge at the same parameter, so it lies on the curve
        // where the cut is made.
        sg_split_edge_at_vertex(edge, vertex_at(edge->position_at(middle)), middle);
    }
    return body;
}

BODY* withSplineCurves(BODY* body) {
    for (ENTITY* const entity : edgesOf(body)) {
        auto* const edge = static_cast<EDGE*>(entity);
        if (!edge->geometry()) continue;
        // Both ranges are noted while the old curve is still there. The edge's own may count
        // otherwise than that of its curve, and the spline is made over the latter.
        QEBinterval const range = edge->param_range(), own = detail::curve_range(edge);
        intcurve const shape(bs3_curve_make_cur(*edge->geometry()->equation(), own.low(), own.high(), 1e-7), 0.0);
        edge->set_geometry(make_curve(shape));
        // Set again after the curve was exchanged, so that the edge keeps its count.
        edge->set_param_range(range);
    }
    return body;
}

struct Habit {
    char const* name;
    // Changes how the body is told, not the body.
    void (*put)(ForeignBody&);
    // Changes the body itself before it is told; null leaves it alone.
    BODY* (*prepare)(BODY*) = nullptr;
};
Habit const habits[] = {
    {"curves in space and on faces", [](ForeignBody&) {}},
    {"curves in space only",
     [](ForeignBody& source) {
         // An empty name stands for no curve.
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
         // A whole turn from 0 to 2 pi now runs from 0 to about 0.1097.
         for (Id const& edge : source.edges) recount(source, edge, 57.29577951308232, 0);
     }},
    {"counted from 0 to 1",
     [](ForeignBody& source) {
         // A domain from 2 to 6 gets scale 4 and shift 2, which makes it 0 to 1. Both are passed
         // by value, as recount changes the domain on its way. The domain must have a length, or
         // this would divide by zero.
         for (Id const& edge : source.edges)
             recount(source, edge, source[edge].domain[1] - source[edge].domain[0], source[edge].domain[0]);
     }},
    {"edges that count otherwise than their coedges",
     [](ForeignBody& source) {
         for (Id const& edge : source.edges) {
             // While its coedges are hidden, recount reaches just the edge and its curve. They
             // come back with their old domains and traces.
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
             // The step back below leaves the shape alone only for a curve that repeats after 2
             // pi.
             if (type != VORN3DCurveCircle) continue;
             recount(source, edge, 1, 2 * std::numbers::pi);
             // recount moved the circle along with the domain, and this takes the circle back.
             // With a scale of 1, a domain from 0 to 2 pi ends as -2 pi to 0 on an unchanged
             // circle, which passes through the same points.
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
         // The curve isn't turned with the sense, so the sense is plainly wrong. Where an edge
         // closes in one vertex, nothing would contradict it, so those stay.
         for (Id const& edge : source.edges)
             if (!(source[edge].start == source[edge].end)) source[edge].sameSense = !source[edge].sameSense;
     }},
    {"senses that contradict the vertices, and domains that count as the curves do",
     [](ForeignBody& source) {
         for (Id const& edge : source.edges) {
             ScriptedEntity& told = source[edge];
             if (told.start == told.end) continue;
             told.sameSense = !told.sameSense;
             // A domain from 1 to 3 becomes -3 to -1. make_tuple copies both old values before
             // either is overwritten.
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
         // The seams must go first, while each loop is still whole; the traces are then taken from
         // the coedges.
         leaveOutSeams(source);
         for (Id const& coedge : source.coedges) source[coedge].pcurve = {};
     }},
    {"edges at poles", [](ForeignBody& source) { tellPoleEdges(source, 1); }},
    {"several edges at poles", [](ForeignBody& source) { tellPoleEdges(source, 2); }},
    {"edges without vertices",
     [](ForeignBody& source) {
         // From here on the ends follow from curves and domains alone.
         for (Id const& edge : source.edges) source[edge].start = source[edge].end = {};
     }},
    {"loops in another order",
     [](ForeignBody& source) {
         for (Id const& face : source.faces) std::reverse(source[face].loops.begin(), source[face].loops.end());
         for (Id const& loop : source.loops) {
             Ids& ring = source[loop].coedges;
             // The ring begins one coedge later: a, b, c becomes b, c, a. A loop of one coedge, or
             // none, isn't moved.
             std::rotate(ring.begin(), ring.begin() + (ring.size() > 1), ring.end());
         }
     }},
    {"a coedge that has no name",
     [](ForeignBody& source) {
         // The nameless coedge stands first, where a reader that starts from the front meets it at
         // once.
         for (Id const& loop : source.loops) source[loop].coedges.insert(source[loop].coedges.begin(), Id());
     }},
    {"a coedge told twice",
     [](ForeignBody& source) {
         // The loop a, b, c becomes a, a, b, c. No loop may be empty here, as its front is read.
         for (Id const& loop : source.loops)
             source[loop].coedges.insert(source[loop].coedges.begin(), source[loop].coedges.front());
     }},
};

// Functions rather than bodies, since each case changes the body it gets and needs a fresh one.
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
         // The third number of a corner bends the side that follows: it is the tangent of a
         // quarter of the arc's angle. A quarter turn from (10, 0) to (0, 10) therefore takes
         // tan(pi / 8).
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
         // The axis is slanted but of length 1, as 0.36 + 0.64 = 1.
         return make_torus({1, 2, 3}, QEBunit_vector(0, 0.6, 0.8), 5, 2);
     }},
    {"B-spline sphere",
     [] {
         // Converted as a whole, so surface and edges are splines alike.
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
// `size` has to fit `unit`: a source millimetre is 0.001 in metres and 1 / 25.4 in inches.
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
    // Six ways, 23 habits and ten bodies make 1380 imports; the trace below names the one that
    // fails.
    for (Way const& way : ways)
        for (Habit const& habit : habits)
            for (sample_body const& sample : bodies) {
                SCOPED_TRACE(testing::Message() << sample.name << ", " << habit.name << ", " << way.name);
                // Both options are set for each case, on or off, so that nothing is left over from
                // the way before.
                Ko_OptionDoc::UseDefaultGeomImporter->SetValue(way.defaultImporter);
                Ko_OptionDoc::RepairTrim->SetValue(way.repairTrims);
                BODY* const body = sample.make();
                // Measured before `prepare` and the habit touch the body. Areas go with the square
                // of the size: the block's 94 are 9.4e-5 in metres.
                double const area = areaOf(body) * way.size * way.size;
                // The traces are made after `prepare`, so that edges which it split or replaced
                // have theirs too.
                ForeignBody source(withPCurves(habit.prepare ? habit.prepare(body) : body));
                habit.put(source);
                // Comes after the habit, which works on faces, loops and edges as they were first
                // told.
                if (way.tell) (source.*way.tell)();
                Imported const target(source, {}, way.unit);
                double arrived = 0;
                std::string flaws;
                // Loose or trimmed faces may arrive as several bodies, so areas and flaws are
                // gathered over them.
                for (BODY* const each : target.bodies()) arrived += areaOf(each), flaws += flawsOf(each);
                EXPECT_EQ(flaws, "");
                EXPECT_NEAR(arrived, area, 1e-4 * area);
            }
}

// On a circle through both poles, a wrong sense or domain names the way to the other one.
TEST_F(HabitsTest, ASeamWithoutVerticesLeadsToThePoleOfItsFace) {
    double const quarter = std::tan(std::numbers::pi / 8);
    // Outlines to be turned about the line x = 0: half a ball, a rod with round ends, a cone, and
    // a ball of radius 10 cut at height 6, first its larger part and then its cap. The cut lies at
    // x = 8, since 64 + 36 = 100.
    outline const shapes[] = {{{0, 0}, {10, 0, quarter}, {0, 10}},
                              {{0, -10, quarter}, {10, 0}, {10, 30, quarter}, {0, 40}},
                              {{0, 0}, {10, 0}, {0, 15}},
                              {{0, -10, std::tan((std::numbers::pi / 2 + std::asin(0.6)) / 4)}, {8, 6}, {0, 6}},
                              {{0, 6}, {8, 6, std::tan((std::numbers::pi / 2 - std::asin(0.6)) / 4)}, {0, 10}}};
    using Wrong = void (*)(ScriptedEntity&);
    Wrong const wrongs[] = {
        [](ScriptedEntity& edge) { edge.sameSense = !edge.sameSense; },
        [](ScriptedEntity& edge) {
            // The pair holds copies, so the first assignment doesn't spoil the second.
            std::tie(edge.domain[0], edge.domain[1]) = std::pair(-edge.domain[1], -edge.domain[0]);
        },
        [](ScriptedEntity& edge) {
            // A quarter turn further on.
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
                // An edge whose domain spans a whole turn closes on itself and isn't a way to a
                // pole.
                bool const isRim = std::abs(edge.domain[1] - edge.domain[0] - 2 * std::numbers::pi) < 1e-6;
                // A rim is tried with the wrong sense alone, and once.
                if (isRim && wrong != 0) continue;
                wrongs[wrong % std::size(wrongs)](edge);
                Imported const target(source, {{"Healing", isRim}});
                ASSERT_EQ(target.bodies().size(), 1u);
                // Worked out from the outline, not from the body that was told.
                double const area = turned_measures(shape).area;
                EXPECT_NEAR(areaOf(target.bodies()[0]), area, 1e-6 * area) << shape.size() << " " << wrong << " " << i;
                auto const [low, high] = boxOf(target.bodies()[0]);
                // The area alone won't do: half a ball has as much on the wrong side of its rim as
                // on the right one. The box shows which half arrived.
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
            // `*` between two vectors is the cross product, so this turns the start of the circle
            // about its axis by `start` radians.
            QEBvector const turned = std::cos(start) * x + std::sin(start) * (axis * x);
            std::tie(circle[4], circle[5], circle[6]) = std::tuple(turned.x, turned.y, turned.z);
            // The domain goes back by as much, so the seam still covers the same half of its
            // circle. Against the curve's sense the count is negative, hence the sign.
            for (double& end : seam.domain) end -= seam.sameSense ? start : -start;
            // The sense alone is turned here, so it names the other half of the circle.
            if (isTurned) seam.sameSense = !seam.sameSense;
            seam.start = seam.end = {};
            Imported const target(source, {{"Healing", false}});
            ASSERT_EQ(target.bodies().size(), 1u);
            EXPECT_NEAR(areaOf(target.bodies()[0]), 64 * std::numbers::pi, 1e-4) << start << isTurned;
        }
}

// With three decimals an angle leaves the ends of flat arcs farther from their neighbours than lengths are rounded by.
TEST_F(HabitsTest, EdgesWithoutVerticesMeetAlsoWhereTheirDomainsAreRounded) {
    // The bends are slight, so the arcs belong to large circles: the first has a chord of 25 and a
    // radius of about 156.
    outline const lens{{-20, 0, -0.04}, {0, -15, 0.05}, {20, 0, 0.04}, {0, 15, -0.05}};
    for (bool const isOfSplines : {false, true}) {
        BODY* const body = make_plate(lens, 6);
        double const area = areaOf(body);
        ForeignBody source(withPCurves(isOfSplines ? ofSplines(body) : body));
        for (Id const& edge : source.edges) {
            source[edge].start = source[edge].end = {};
            // Rounding shifts an end by up to 0.0005 radians, which is about 0.08 along an arc of
            // radius 156.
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
        // Either rim will do; the last one found is taken.
        for (EDGE* const edge : found<EDGE>(body))
            if (edge->start() == edge->end()) rim = edge;
        // The higher place is cut first, so that the lower one still lies on what `rim` holds.
        // Between them stays an arc of 1e-5 radians, 1e-4 long at radius 10.
        for (double const t : {1.00002, 1.00001}) // along the rim
            sg_split_edge_at_vertex(rim, new VERTEX(new APOINT(rim->position_at(t))), t);
        ForeignBody source(body);
        // 1.00001 and 1.00002 both become 1, which leaves the domain of the hair empty. In metres
        // the numbers stay as they are, because the unit alone makes the hair small.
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
        // A hair taken for a whole turn, or a rim lost with it, would change the area by far more
        // than this.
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
            // A copy lies in the same place but has a name of its own, so start and end no longer
            // compare as equal.
            source[edge].end = source.add(VORNBRepExporter::VORNBRepTypeVertex, source[source[edge].start]);
            // Without a domain, this edge looks just like a hair: two vertices and no length
            // between them.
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
        // With both radii equal, the tube touches its axis in one point.
        torus const tube({0, 0, 0}, {0, 0, 1}, radius, radius);
        ForeignBody source(make_sheet(tube, QEBpar_box(QEBinterval(0, turn / 4), tube.param_range_v())));
        // The edges were made for equal radii, and one radius is now told a little off: by 1.5e-5
        // at most, for -5e-7 of 30.
        source.geometry.geometry(source[source.faces[0]].surface).numbers[0] *= 1 + off;
        Imported const target(source, {{"Healing", true}}, VORNUnitMillimetre);
        ASSERT_EQ(target.bodies().size(), 1u);
        // A quarter of the way round times the girth of the tube: (pi / 2 * 30) * (2 pi * 30),
        // about 8882.6.
        EXPECT_NEAR(areaOf(target.bodies()[0]), turn / 4 * turn * radius * radius, 1e-2) << off;
        EXPECT_EQ(flawsOf(target.bodies()[0]), "") << off;
    }
}

// Where its edges lie on the radii as they are told, nothing was rounded.
TEST_F(HabitsTest, AnElbowThatAllButTouchesItsAxisKeepsItsRadii) {
    for (double const off : {1e-7, 5e-7, -5e-7})
        for (bool const isTrimmed : {false, true}) {
            // Here the body itself has the unequal radii, 1.5e-5 apart at most, so its edges agree
            // with what is told.
            torus const tube({0, 0, 0}, {0, 0, 1}, 30 * (1 + off), 30);
            ForeignBody source(make_sheet(tube, QEBpar_box(QEBinterval(0.3, 1.3), QEBinterval(0.2, 1.0))));
            if (isTrimmed) source.tellAsTrims();
            Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
            ASSERT_EQ(target.bodies().size(), 1u);
            EXPECT_EQ(flawsOf(target.bodies()[0]), "") << off << isTrimmed;
        }
}

// The edges of a thin plate's bore miss one another by more than a thousandth of its depth.
TEST_F(HabitsTest, AShortBoreWithoutVerticesClosesWhereItsRimsLieBesideItsSeam) {
    ForeignBody source(withPCurves(make_drilled_block({0, 0, 0}, {8, 6, 1}, 1.5)));
    for (Id const& edge : source.edges) {
        source[edge].start = source[edge].end = {};
        VORNScriptedGeometry& shape = source.geometry.geometry(source[edge].curve);
        // The second number is the x of the centre. The rims go aside by 0.003, while the seam of
        // the bore, 1 deep, stays.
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
        // A quarter turn that ends at 1.570796 is told as 1.571, which is 0.0204 further along a
        // rim of radius 100.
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
        // Circles of radius 5, 4 and 3 round one centre: a ring from 5 to 4, a gap, and the island
        // of radius 3 inside it.
        FACE* const face = make_face(plane({0, 0, 0}, {0, 0, 1}), {{{rim(5), 0}}, {{rim(4), 1}}, {{rim(3), 0}}});
        face->set_sides(1);
        ForeignBody source(make_body({face}));
        Imported const target(source, {{"Healing", true}}, VORNUnitMillimetre);
        double area = 0;
        for (BODY* const each : target.bodies()) area += areaOf(each);
        // The bodies are added up, so the result is the same whether the island arrives in a body
        // of its own or not: 18 pi.
        EXPECT_NEAR(area, (25 - 16 + 9) * std::numbers::pi, 1e-6);
    }
}

// Then each side of its seam is an edge, and both miss the poles on the same side.
TEST_F(HabitsTest, ABallToldAsTrimsClosesThoughItLiesBesideItsSeam) {
    for (double const off : {-0.001, 0.001}) {
        ForeignBody source(withPCurves(make_sphere({0, 0, 0}, 20)));
        source.tellAsTrims();
        // The centre of the ball moves along all three axes, which puts the surface up to 0.0017
        // beside the edges that were made for it.
        for (int const place : {1, 2, 3})
            source.geometry.geometry(source[source.faces[0]].surface).numbers[place] += off;
        Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
        ASSERT_EQ(target.bodies().size(), 1u);
        EXPECT_NEAR(areaOf(target.bodies()[0]), 1600 * std::numbers::pi, 1);
    }
}

BODY* make_half_ball(double radius, double flatFoot) {
    // The ball is cut off where its circle has the radius `flatFoot`. For 5 and 0.008, the depth
    // is 4.9999936 instead of 5.
    double const latitude = std::acos(flatFoot / radius), depth = radius * std::sin(latitude);
    outline shape(4);
    shape[0] = {0, -depth};
    // The arc spans the angle `latitude` from the foot up to the widest circle, and the bend is
    // again the tangent of a quarter of it.
    shape[1] = {flatFoot, -depth, std::tan(latitude / 4)};
    shape[2] = {radius, 0};
    return make_turned(shape);
}

// However large the part is, a small side there is no point, even one as small as others are rounded by.
TEST_F(HabitsTest, WhatIsCutOffBesideAPoleStaysSo) {
    double constexpr pi = std::numbers::pi;
    // The patch stops 0.0003 radians short of the pole. On a ball of radius 200 the circle there
    // has a radius of 0.06, so the short side, 1.2 radians long, measures 0.072.
    QEBpar_box const besidePole(QEBinterval(0.2, pi / 2 - 0.0003), QEBinterval(0.3, 1.5));
    for (bool const isTrimmed : {false, true}) {
        // Each body has a small side that must not shrink to a point: 0.072 long on the ball, a
        // top of radius 0.2 over a base of 400, and a foot of radius 0.008.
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
            // Relies on each trace being a plane spline; get throws for another kind.
            auto& trace = std::get<VORNBSplineDef2D>(source.geometry.geometry(source[coedge].pcurve).spline);
            VORNPolygonWeight2D poles;
            for (auto const& pole : trace.controlPoints()) {
                VORNPoint2D const at = pole.GetCoords();
                // Poles on the far side of the turn move, and those near 0 stay. The two traces of
                // the seam then lie 2 pi give or take 1e-5 apart, or 2e-4 at the equator.
                poles.emplace_back(VORNPoint2D(at[0], at[1] > 3 ? at[1] + off : at[1]), pole.GetWeight());
            }
            // Knots and weights are kept, so the shape changes by the moved poles alone.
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
            // A copy, so that the first side of the seam keeps its own edge and curve.
            ScriptedEntity back = source[source.edges[0]];
            VORNScriptedGeometry const& seam = source.geometry.geometry(back.curve);
            std::vector<double> beside = seam.numbers;
            // Moves the centre of the second circle along one axis; its radius stays, so it passes
            // beside the poles or beside the first circle.
            beside[along] += off;
            // Scale and shift are taken over from the first circle, so the copied domain still
            // fits.
            back.curve = source.geometry.curve(VORN3DCurveCircle, beside, seam.scale, seam.shift);
            // From now on the two sides of the seam are two edges that share no curve.
            source[source.coedges[1]].edge = source.add(VORNBRepExporter::VORNBRepTypeEdge, back);
            Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
            ASSERT_EQ(target.bodies().size(), 1u);
            EXPECT_NEAR(areaOf(target.bodies()[0]), 1600 * std::numbers::pi, 1) << off << " " << along;
        }
}

// Rounds the poles of the traces to multiples of `step`: with 1e-3, 1.2345678 becomes 1.235. Each
// coedge in a loop must have a trace, and it must be a spline.
void roundTraces(ForeignBody& source, double step) {
    auto const rounded = [&](double t) { return std::round(t / step) * step; };
    for (Id const& loop : source.loops)
        for (Id const& coedge : source[loop].coedges) {
            auto& trace = std::get<VORNBSplineDef2D>(source.geometry.geometry(source[coedge].pcurve).spline);
            for (auto& pole : trace.controlPoints()) {
                VORNPoint2D const at = pole.GetCoords();
                // The weight stays as it was, so only the place is rounded.
                pole = {VORNPoint2D(rounded(at[0]), rounded(at[1])), pole.GetWeight()};
            }
        }
}

// A rounded trace along a pole is a tiny ring beside it, and one round a tube overlaps itself.
TEST_F(HabitsTest, RoundedTracesCloseRoundTubesAndPoles) {
    // A ball, a cone with a tip and one without. The plus signs turn the lambdas into plain
    // function pointers, for the list needs a single type.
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
                // One body is measured and a second one told, since withPCurves gets the body to
                // itself.
                double const area = areaOf(make());
                ForeignBody source(withPCurves(make()));
                // Gives the poles edges of their own, so that there are traces along them to be
                // rounded.
                tellPoleEdges(source, 1);
                roundTraces(source, step);
                for (Id const& edge : source.edges) {
                    ScriptedEntity& told = source[edge];
                    // Asked before the vertices go in the next line, after which every edge would
                    // seem to close. Rims and edges at poles are then known by their traces alone.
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
                // With a top of 30 it is a cylinder, with 20 a cut cone.
                BODY* const body = make_frustum({1, 2, 3}, {0, 0, 24}, 30, top);
                if (isSpline) convert_to_spline(body);
                ForeignBody source(withPCurves(body));
                source.tellAsTrims();
                // Each edge counts from 0 first, so rounding leaves its start alone and shortens
                // or lengthens it at the far end.
                for (Id const& edge : source.edges) recount(source, edge, 1, source[edge].domain[0]);
                for (Ids const& uses : {source.edges, source.coedges})
                    for (VORNIdentifier const& use : uses) {
                        // Without vertices, and with either the curves or the traces gone, one
                        // kind of shape is left to show that the ring closes.
                        source[use].start = source[use].end = {};
                        (byTraces ? source[use].curve : source[use].pcurve) = {};
                        // 2 pi becomes 6.283, which leaves a gap of about 0.0056 at radius 30.
                        for (double& end : source[use].domain) end = std::round(1000 * end) / 1000;
                    }
                Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
                double area = 0;
                for (BODY* const each : target.bodies()) {
                    area += areaOf(each);
                    EXPECT_EQ(flawsOf(each), "");
                }
                // Both discs and the side. For a top of 20 the slant is 26, which gives (900 + 400
                // + 50 * 26) pi = 2600 pi; the cylinder has 3240 pi.
                EXPECT_NEAR(area, pi * (900 + top * top + (30 + top) * std::hypot(24, 30 - top)), 1e-3);
            }
}

TEST_F(HabitsTest, ARingThatFewDigitsKeepOpenBoundsItsFace) {
    double constexpr pi = std::numbers::pi;
    ellipse const circle({0, 0, 0}, QEBunit_vector(0, 0, 1), {2, 0, 0}, 1.0);
    // The spline stops 1e-4 radians before the turn is full, a gap of 2e-4 at radius 2.
    std::unique_ptr<bs3_curve_def> ring(bs3_curve_make_cur(circle, 0, 2 * pi - 1e-4, 1e-7));
    VERTEX* const vertex = vertex_at({2, 0, 0});
    // Both ends name the same vertex, so the topology says closed where the curve doesn't quite.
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
    // The option is set by pointer, so this local object has to outlive the import.
    VORNOption gap("TrimCurveGapTolerance", 0.1);
    Ko_OptionDoc::TrimCurveGapTolerance = &gap;
    // The gap is 0.04 wide, 0.02 radians at radius 2, and so within the 0.1 that the option
    // allows.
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
    // The first axis puts the rings round the pole, the second one puts them beside it.
    for (QEBvector const& axis : {QEBvector(0, 0, 1), QEBvector(1, 0, 0)})
        for (int const first : {0, 1}) { // which of the rings look inwards
            Ko_OptionDoc::HealBodyPostProcessIges->SetValue(true);
            std::vector<std::vector<detail::loop_side>> rings;
            // If the largest ring looks outwards, the face is the rest of the ball, so the count
            // starts from the whole of it.
            double wanted = first ? 4 * pi * radius * radius : 0;
            for (double const height : {10.0, 17.0, 19.0}) {
                double const rim = std::sqrt(radius * radius - height * height);
                // The senses alternate from ring to ring: 0, 1, 0 or 1, 0, 1.
                int const sense = (int(rings.size()) + first) % 2;
                QEBposition const centre = QEBposition(0, 0, 0) + height * axis;
                // The vector (z, 0, x) is at right angles to both axes used here: (1, 0, 0) for
                // the first and (0, 0, 1) for the second.
                rings.push_back({{make_circle(centre, normalise(axis), rim * QEBvector(axis.z, 0, axis.x)), sense}});
                // A cap above height h has the area 2 pi r (r - h), here 400, 120 and 40 pi. That
                // makes 400 - 120 + 40 = 320 pi, or 1600 - 400 + 120 - 40 = 1280 pi the other way
                // round.
                wanted += (sense ? -1 : 1) * 2 * pi * radius * (radius - height);
            }
            FACE* const face = make_face(sphere({0, 0, 0}, radius), rings);
            face->set_sides(1);
            ForeignBody source(make_body({face}));
            Imported const target(source, {{"Healing", true}}, VORNUnitMillimetre);
            double area = 0;
            for (BODY* const each : target.bodies()) area += areaOf(each);
            // The regions don't touch: a band and the cap above 19, or the ball below 10 and the
            // band from 17 to 19. Each must arrive as a body.
            EXPECT_EQ(target.bodies().size(), 2u);
            EXPECT_NEAR(area, wanted, 1e-3);
        }
}

} // namespace
