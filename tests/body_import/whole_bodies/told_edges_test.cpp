// An edge's course is told many times over, and each format leaves out or turns round another part of that. The bodies
// are the same.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <numbers>

#include "platform/kernel/modelling/conversion.h"
#include "tests/body_import/foreign_body.h"
#include "tests/body_import/importing.h"
#include "tests/support/body_variants.h"
#include "tests/support/default_options.h"
#include "tests/support/real_parts.h"
#include "tests/support/soundness.h"
#include "tests/support/spline_bodies.h"
#include "tests/support/structure.h"

namespace {

using Id = VORNIdentifier;
using Ids = std::vector<Id>;

double const quarter = std::tan(std::numbers::pi / 8); // the bulge of a quarter circle

struct Shape {
    char const* name;
    BODY* (*make)();
};
Shape const shapes[] = {
    {"bush",
     [] {
         return make_turned({{4, 0}, {9, 0}, {9, 20}, {4, 20}});
     }},
    {"dome",
     [] {
         return make_turned({{0, 0}, {10, 0, quarter}, {0, 10}});
     }},
    {"rounded disc",
     [] {
         return make_turned({{0, 0}, {8, 0, quarter}, {10, 2}, {6, 8}, {0, 8}});
     }},
    {"slotted plate",
     [] {
         // A bulge of 1 is a half circle, as tan(180 / 4 degrees) = 1, so both short ends of the
         // plate are round.
         return make_plate({{0, 0}, {20, 0, 1}, {20, 10}, {0, 10, 1}}, 4);
     }},
    {"drilled plate",
     [] {
         return make_drilled_block({0, 0, 0}, {8, 6, 2}, 1.5);
     }},
    {"bush of splines",
     [] {
         // The same outline as the first bush, so that only the kind of geometry differs.
         BODY* const body = make_turned({{4, 0}, {9, 0}, {9, 20}, {4, 20}});
         convert_to_spline(body);
         return body;
     }},
};

using Domain = double[2];
// Goes through text as a file would. The digits are significant ones, not decimals: with three,
// 6.28319 becomes 6.28 and 12.5664 becomes 12.6.
void rounded(Domain& domain, int digits) {
    for (double& end : domain) {
        char text[40];
        std::snprintf(text, sizeof text, "%.*g", digits, end);
        end = std::strtod(text, nullptr);
    }
}
struct Telling {
    char const* name;
    void (*tell)(Domain& domain);
    // Set where the domain no longer tells which stretch of the curve is meant. Such tellings are
    // skipped for habits that take the vertices away or exchange them.
    bool needsVertices = false;
};
// From 2 to 5, "negated" makes -5 to -2 and "exchanged" 5 to 2. The latter still names both ends,
// so it needs no vertices.
Telling const domains[] = {
    {"as they are", [](Domain&) {}},
    {"untold", [](Domain& domain) { domain[0] = domain[1] = 0; }, true},
    {"negated", [](Domain& domain) { domain[0] = -std::exchange(domain[1], -domain[0]); }, true},
    {"exchanged", [](Domain& domain) { std::swap(domain[0], domain[1]); }},
    {"a point", [](Domain& domain) { domain[1] = domain[0]; }, true},
    {"with 3 digits", [](Domain& domain) { rounded(domain, 3); }},
    {"with 4 digits", [](Domain& domain) { rounded(domain, 4); }},
    {"with 7 digits", [](Domain& domain) { rounded(domain, 7); }},
};

void leaveOutVertices(ForeignBody& source) {
    for (Id const& edge : source.edges) source[edge].start = source[edge].end = {};
}
// An edge that starts and ends in one vertex gets a copy of it as its end. Both lie in the same
// place, but their identifiers differ.
void endRimsTwice(ForeignBody& source) {
    for (Id const& edge : source.edges)
        if (source[edge].start == source[edge].end)
            source[edge].end = source.add(VORNBRepExporter::VORNBRepTypeVertex, source[source[edge].start]);
}
void tellSeamsTwice(ForeignBody& source) {
    for (Id const& loop : source.loops) {
        // A new map for each loop: only an edge used twice by the same loop is a seam, while one
        // shared by two loops stays whole.
        std::map<void*, Id> known;
        for (Id const& coedge : source[loop].coedges) {
            Id const edge = source[coedge].edge;
            if (known.emplace(edge.GetNativeEntity(), coedge).second) continue;
            Id const other = source.add(VORNBRepExporter::VORNBRepTypeEdge, source[edge]);
            // The copy has taken over curve, ends and domain. Edge and coedge name each other, so
            // both directions have to be changed, or the old edge would still claim a coedge that
            // has left it.
            std::erase(source[edge].coedges, coedge);
            source[other].coedges = {coedge};
            source[coedge].edge = other;
        }
    }
}

// The name is added to the trace behind that of the domain, hence the leading comma. hasVertices
// is false also where vertices exist but tell the wrong ends.
struct Habit {
    char const* name;
    bool hasVertices;
    void (*put)(ForeignBody&);
};
Habit const habits[] = {
    {"", true, [](ForeignBody&) {}},
    {", without vertices", false, leaveOutVertices},
    {", two vertices in one place", true, endRimsTwice},
    {", seams as two edges", true, tellSeamsTwice},
    {", two vertices in one place and seams as two edges", true,
     [](ForeignBody& source) {
         // The rims come first, so that the copy of a closed seam shares the second vertex instead
         // of getting another one.
         endRimsTwice(source);
         tellSeamsTwice(source);
     }},
    {", starts and ends exchanged", false, // so that only the domain and the neighbours tell
     [](ForeignBody& source) {
         for (Id const& edge : source.edges) std::swap(source[edge].start, source[edge].end);
     }},
    {", without vertices and seams as two edges", false,
     [](ForeignBody& source) {
         leaveOutVertices(source);
         tellSeamsTwice(source);
     }},
};

// Both tests with a table or loop measure the kernel's body first, then spoil what a ForeignBody
// tells about its edges and compare what the import makes of that. Healing is off throughout, so
// the importer itself has to find the course of the edges.
class ToldEdgesTest : public DefaultOptionsTest {};

TEST_F(ToldEdgesTest, MakeTheSameBodies) {
    unsigned turn = 0; // units, traces and healing take turns
    for (Shape const& shape : shapes)
        for (Telling const& domain : domains)
            for (Habit const& habit : habits)
                for (bool const isTrimmed : {false, true}) {
                    if (domain.needsVertices && !habit.hasVertices) continue;
                    // The four pairs follow in turn: metres; millimetres with traces; metres with
                    // traces; millimetres without. Skipped combinations don't count, as turn grows
                    // only after the check above.
                    bool const isInMetres = ++turn % 2, hasTraces = turn / 2 % 2;
                    SCOPED_TRACE(testing::Message()
                                 << shape.name << ", domains " << domain.name << habit.name
                                 << (isTrimmed ? ", face by face" : "") << (hasTraces ? ", with traces" : "")
                                 << (isInMetres ? ", in metres" : ""));
                    BODY* const body = shape.make();
                    double const size = isInMetres ? 1e-3 : 1, area = areaOf(body) * size * size;
                    double const volume = volumeOf(body) * size * size * size;
                    ForeignBody source(hasTraces ? withPCurves(body) : body);
                    // Edges and coedges each have a domain of their own, and both are changed
                    // alike. This precedes the habit, so that edges copied by it take over the
                    // changed domain.
                    for (Ids const& uses : {source.edges, source.coedges})
                        for (Id const& use : uses) domain.tell(source[use].domain);
                    habit.put(source);
                    if (isTrimmed) source.tellAsTrims();
                    Imported const target(source, {{"Healing", false}},
                                          isInMetres ? VORNUnitMetre : VORNUnitMillimetre);
                    // Face by face, the import may give many sheets, so the sums are compared and
                    // not the number of bodies.
                    double arrived = 0, enclosed = 0;
                    for (BODY* const each : target.bodies()) arrived += areaOf(each), enclosed += volumeOf(each);
                    EXPECT_NEAR(arrived, area, 1e-3 * area);
                    // Sheets enclose nothing that could be compared, so for them the sum is held
                    // against itself and the area alone decides.
                    EXPECT_NEAR(enclosed, isTrimmed ? enclosed : volume, 1e-3 * volume);
                }
}

TEST_F(ToldEdgesTest, LeadFromStartToEndThoughTheseWereExchanged) {
    ForeignBody source(make_plate({{0, 0}, {10, 0, quarter}, {0, 10}}, 4));
    // Curves, domains and loops stay as they were, so they contradict the vertices of each open
    // edge.
    for (Id const& edge : source.edges) std::swap(source[edge].start, source[edge].end);
    Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
    ASSERT_EQ(target.bodies().size(), 1u);
    EXPECT_EQ(flawsOf(target.bodies()[0]), "");
}

// The seam ends beside the pole of the surface, at an edge that nobody named a vertex of.
TEST_F(ToldEdgesTest, FineBoresBesideAPoleStayOpen) {
    for (double const radius : {0.006, 0.015, 0.05})
        for (double const height : {0.0, 10.0}) { // through the dome, or a flat tip on it
            // With a height of 0 the outline starts at the radius and leaves a bore along the
            // axis. With 10 it starts on the axis and closes over a flat tip of that radius.
            outline dome{{height > 0 ? 0 : radius, 0}, {10, 0, quarter}, {radius, 10}};
            if (height > 0) dome.push_back({0, height});
            BODY* const body = make_turned(dome);
            // Measured before the conversion, so that the expected area comes from the exact
            // shape.
            double const area = areaOf(body);
            convert_to_spline(body);
            ForeignBody source(body);
            leaveOutVertices(source);
            Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
            ASSERT_EQ(target.bodies().size(), 1u);
            EXPECT_NEAR(areaOf(target.bodies()[0]), area, 1e-3 * area) << radius << ' ' << height;
        }
}

} // namespace
