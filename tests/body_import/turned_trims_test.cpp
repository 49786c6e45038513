// Faces given by trims of which some, or all, run the wrong way.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <span>
#include <string>

#include "model/ko_bodytag.h"
#include "platform/framework/base/events.h"
#include "platform/framework/documents/import_machine.h"
#include "tests/body_import/foreign_body.h"
#include "tests/body_import/importing.h"
#include "tests/support/body_variants.h"
#include "tests/support/default_options.h"
#include "tests/support/soundness.h"
#include "tests/support/structure.h"

namespace {

using Id = VORNIdentifier;
constexpr double pi = std::numbers::pi;

// Sheets sets the global RepairTrim option and nothing here puts it back, so every test that
// builds one belongs to this fixture.
class TurnedTrimsTest : public DefaultOptionsTest {};

// The faces of the first body as sheets, each from its trims alone: their whole area, and what is wrong with them.
struct Sheets {
    // Both flags and areas depend on the order here: the option must be set before the import
    // reads it, and the unit factor must be in the context before the importer gets it. Only
    // bodies[0] of the source is imported, so a test puts all its faces there.
    Sheets(ScriptedBody& source, bool repaired, double scale) {
        Ko_OptionDoc::RepairTrim->SetValue(repaired);
        VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument);
        Gk_ImportContext context(document, nullptr);
        context.unitMorph = VORNMorph3D(scale);
        VORNTolmBRepImporter importer(document);
        // The two calls share one importer and one context, and the bodies are counted only after
        // both. What either of them leaves in the importer is therefore in the sums.
        importer.ImportSolidTopolAsTrim(&source, source.bodies[0], &context, false);
        importer.ImportTrim(&source, source.bodies[0], &context, false);
        for (int i = 0; i < importer.GetNumberOfBodies(); ++i) {
            BODY* const sheet = importer.GetBodyAt(i)->getDef();
            // The import enlarges lengths by scale and thus areas by its square. Dividing brings
            // them back to the source's units: at 1e3 a block of area 94 comes in as 94e6 and
            // counts as 94 again. So one expected area serves for each scale.
            area += areaOf(sheet) / (scale * scale);
            flaws += flawsOf(sheet);
        }
    }
    // The sum over all sheets. A face that is lost, doubled or replaced by the rest of its surface
    // shows up here, even where the sheet itself has no flaw.
    double area = 0;
    // The reports of all sheets one after the other; it stays empty only if none of them has
    // anything to report.
    std::string flaws;
};

// Lets a coedge run the other way over the same piece of its curve. Both senses flip together, so
// that curve and trace still agree with each other, and the edge itself is left alone. Turning
// twice gives the coedge back as it was.
void turn(ScriptedBody& source, Id const& coedge) {
    ScriptedEntity& use = source[coedge];
    use.sameSense = !use.sameSense;
    use.pcurveSense = !use.pcurveSense;
    // Against the curve, parameters count as negatives, so the interval is mirrored: 2 to 5
    // becomes -5 to -2. The exchange hands out the old end while it stores the negated old start;
    // two plain assignments would need a temporary, or the second would read a value already
    // overwritten.
    use.domain[0] = -std::exchange(use.domain[1], -use.domain[0]);
}

// OneALoop turns the first coedge of each loop, so that in a longer loop it contradicts its
// neighbours. In a loop of a single coedge it does the same as All. The traces print these as 0, 1
// and 2.
enum class Turned { None, OneALoop, All };

// What the source tells of each side: curves in space, traces in the parameters of the surface, or
// both, and then which of them it recommends.
struct Delivery {
    char const* name;
    bool hasCurves, hasTraces, prefersTraces;
};
// One of the two is there in each row, since a side with neither would have no geometry at all.
// The preference matters only in the first two rows, where there is a choice.
Delivery const deliveries[] = {{"curves and traces", true, true, false},
                               {"traces before curves", true, true, true},
                               {"curves alone", true, false, false},
                               {"traces alone", false, true, false}};

// Runs 5 bodies, 4 deliveries, 3 ways of turning, 4 scales and both settings of the repair, 480
// imports in all. However the trims run, the faces must add up to the area of the body they were
// taken from.
TEST_F(TurnedTrimsTest, TrimsOfEveryKindOfSurfaceRunRoundTheirFace) {
    sample_body const bodies[] = {
        {"block",
         [] {
             return make_block({0, 0, 0}, {3, 4, 5});
         }},
        {"cylinder",
         [] {
             return make_frustum({1, 2, 3}, {0, 0, 5}, 2, 2);
         }},
        {"frustum",
         [] {
             return make_frustum({1, 2, 3}, {0, 3, 4}, 2, 1);
         }},
        {"drilled plate",
         [] {
             return make_drilled_block({0, 0, 0}, {8, 6, 2}, 1.5);
         }},
        {"B-spline skin", make_patch},
    };
    for (sample_body const& sample : bodies)
        for (Delivery const& delivery : deliveries)
            for (Turned const turned : {Turned::None, Turned::OneALoop, Turned::All})
                for (double const scale : {1.0, 1e-3, 1 / 25.4, 1e3})
                    for (bool const repaired : {false, true}) {
                        SCOPED_TRACE(testing::Message()
                                     << sample.name << ", " << delivery.name << ", turned " << int(turned) << ", times "
                                     << scale << (repaired ? ", repaired" : ""));
                        // Made anew for each import, because the source built on it is turned and
                        // stripped below, and those changes must not reach the next combination.
                        BODY* const body = withPCurves(sample.make());
                        // Measured on the untouched body before anything is turned, so that it is
                        // independent of the import it is compared with.
                        double const area = areaOf(body);
                        ForeignBody source(body);
                        for (Id const& loop : source.loops) {
                            // Turning changes the coedges but not their order in the loop. With
                            // All a loop thus lists its sides in the old order while each of them
                            // runs against it.
                            auto const ring = source[loop].coedges;
                            for (std::size_t i = 0; i < ring.size(); ++i)
                                if (turned == Turned::All || (turned == Turned::OneALoop && i == 0))
                                    turn(source, ring[i]);
                        }
                        // An empty identifier stands for a curve that isn't told. It is the edge
                        // that loses its curve, so both coedges on it lose it at once, whereas
                        // traces are taken away coedge by coedge below.
                        for (Id const& edge : source.edges)
                            if (!delivery.hasCurves) source[edge].curve = {};
                        for (Id const& coedge : source.coedges)
                            if (!delivery.hasTraces) source[coedge].pcurve = {};
                        for (Id const& face : source.faces)
                            source[face].preference =
                                delivery.prefersTraces ? VORNBRepExporter::PCurvesFirst : VORNBRepExporter::CurvesFirst;
                        Sheets const sheets(source, repaired, scale);
                        // Relative, because the bodies differ in size: for the block of 3 by 4 by
                        // 5, whose area is 94, up to 0.0094 may be missing.
                        EXPECT_NEAR(sheets.area, area, 1e-4 * area);
                        EXPECT_EQ(sheets.flaws, "");
                    }
}

// One of a side's two curves lies elsewhere, even the preferred one: the neighbours' ends say which.
TEST_F(TurnedTrimsTest, TheCurveThatMeetsItsNeighboursStays) {
    // Each case starts from a fresh block, lets the given function spoil one side, and imports it
    // with the repair on. Only area and flaws outlive the call; the importer and its document are
    // gone by then.
    auto const sheetsOf = [](auto const& damage) {
        ForeignBody source(withPCurves(make_block({0, 0, 0}, {3, 4, 5})));
        damage(source);
        return Sheets(source, true, 1.0);
    };
    Sheets const cases[] = {
        sheetsOf([](ForeignBody& source) { // a little beside it
            // The first three numbers of a line are the point it starts from, as in the lines made
            // further down. So the whole curve moves by 0.05 along each axis, and keeps its
            // direction.
            for (double& each : std::span(source.geometry.geometry(source[source.edges[0]].curve).numbers).first(3))
                each += 0.05;
        }),
        sheetsOf([](ForeignBody& source) { source[source.edges[0]].curve = source[source.edges[1]].curve; }),
        sheetsOf([](ForeignBody& source) {
            // The traces are preferred before one of them is spoilt, so the importer can't pass
            // the test by just following the preference. In this case the wrong trace belongs to
            // one coedge only, and the neighbouring face keeps its own.
            for (Id const& face : source.faces) source[face].preference = VORNBRepExporter::PCurvesFirst;
            source[source.coedges[0]].pcurve = source[source.coedges[1]].pcurve;
        }),
    };
    for (Sheets const& sheets : cases) {
        // Twice 3 * 4 + 3 * 5 + 4 * 5 is 94, the area of the whole block.
        EXPECT_NEAR(sheets.area, 94, 1e-4);
        EXPECT_EQ(sheets.flaws, "");
    }
}

// Nothing but the other ring says on which side of a ring its face lies.
TEST_F(TurnedTrimsTest, RingsRoundATubeFaceEachOther) {
    // Each row is a tube round the z axis between heights -1 and 1, cut off by a circle at either
    // end. The radii must fit the surface: on the ball of radius 2 they are the root of 4 - 1, on
    // the cone 2 - 1 and 2 + 1.
    struct {
        char const* name;
        VORNSurfaceType type;
        std::vector<double> numbers;
        double radii[2]; // at heights -1 and 1
        // Cylinder: 2 * pi * 2 * 2. Cone: pi * (1 + 3) times the slant height of 2 * sqrt(2).
        // Ball: a zone has 2 * pi times radius times height, which is again 8 * pi.
        double area;
    } const cases[] = {
        {"cylinder", VORNSurfaceCylinder, {2, 0, 0, 0, 1, 0, 0, 0, 0, 1}, {2, 2}, 8 * pi},
        {"cone",
         VORNSurfaceCone,
         {2, pi / 4, -std::sqrt(0.5), 0, 0, 0, 1, 0, 0, 0, 0, 1},
         {1, 3},
         8 * pi * std::sqrt(2)},
        {"sphere", VORNSurfaceSphere, {2, 0, 0, 0, 1, 0, 0, 0, 0, 1}, {std::sqrt(3), std::sqrt(3)}, 8 * pi},
    };
    for (auto const& row : cases)
        for (int turned = 0; turned < 4; ++turned)
            for (bool const repaired : {false, true}) {
                SCOPED_TRACE(testing::Message() << row.name << ", turned " << turned << (repaired ? ", repaired" : ""));
                ScriptedBody source;
                ScriptedBody::Ids loops;
                for (int const ring : {0, 1}) {
                    double const height = ring ? 1 : -1;
                    // A circle is told by radius, centre, direction of its start, and normal. The
                    // upper one has its normal downwards and so runs the other way: seen from
                    // outside, the tube lies to the left of both, until one is turned.
                    Id const circle = source.geometry.curve(
                        VORN3DCurveCircle, {row.radii[ring], 0, 0, height, 1, 0, 0, 0, 0, ring ? -1.0 : 1.0});
                    Id const edge =
                        source.add(VORNBRepExporter::VORNBRepTypeEdge, {.curve = circle, .domain = {0, 2 * pi}});
                    loops.push_back(source.loop({source.coedge(edge)}));
                    if (turned >> ring & 1) turn(source, source[loops.back()].coedges[0]);
                }
                // Both rings are loops of one and the same face. The tube has no seam, and no
                // vertices are given.
                source.sheets({source.shell({source.face(source.geometry.surface(row.type, row.numbers), loops)})});
                Sheets const sheets(source, repaired, 1);
                EXPECT_NEAR(sheets.area, row.area, 1e-4 * row.area);
                EXPECT_EQ(sheets.flaws, "");
            }
}

// Whichever of the two circles runs backwards, also where the source calls neither the border, or both.
TEST_F(TurnedTrimsTest, AFlatRingLiesBetweenItsCircles) {
    // As above, bit 0 turns the large circle and bit 1 the small one.
    for (int turned = 0; turned < 4; ++turned)
        for (int const outer : {0, 1, 3}) {
            SCOPED_TRACE(testing::Message() << "turned " << turned << ", outer " << outer);
            ScriptedBody source;
            ScriptedBody::Ids loops;
            for (int const ring : {0, 1}) {
                // The large circle runs counterclockwise and the small one clockwise, so that the
                // face is to the left of both as long as neither is turned.
                double const radius = ring ? 1 : 3, way = ring ? -1 : 1;
                Id const circle = source.geometry.curve(VORN3DCurveCircle, {radius, 0, 0, 0, 1, 0, 0, 0, 0, way});
                Id const edge =
                    source.add(VORNBRepExporter::VORNBRepTypeEdge, {.curve = circle, .domain = {0, 2 * pi}});
                loops.push_back(source.loop({source.coedge(edge)}));
                source[loops.back()].isOuter = outer >> ring & 1;
                if (turned >> ring & 1) turn(source, source[loops.back()].coedges[0]);
            }
            Id const plane = source.geometry.surface(VORNSurfacePlane, {0, 0, 0, 1, 0, 0, 0, 0, 1});
            source.sheets({source.shell({source.face(plane, loops)})});
            Sheets const sheets(source, true, 1);
            // A disc of radius 3 less one of radius 1 is pi * (9 - 1). If the small circle were
            // dropped it would be 9 * pi.
            EXPECT_NEAR(sheets.area, 8 * pi, 1e-4);
            EXPECT_EQ(sheets.flaws, "");
        }
}

// A circle on a ball bounds two parts of it, and nobody tells which is meant; but a hole stays one.
TEST_F(TurnedTrimsTest, APatchOnABallIsItsSmallerPart) {
    // The first two rows must give the same patch, though their rims run in opposite directions.
    // In the third the rim is turned as well, so that its direction and its being a hole both
    // speak for the larger part.
    struct {
        char const* name;
        bool isTurned, isHole;
    } const cases[] = {{"as told", false, false}, {"turned", true, false}, {"a hole", true, true}};
    for (auto const& [name, isTurned, isHole] : cases) {
        SCOPED_TRACE(name);
        ScriptedBody source;
        // Radius 1 at a distance of sqrt(3) from the centre lies on the ball of radius 2, since 1
        // + 3 = 4. Its normal points away from the centre, so that the small cap is to its left.
        Id const circle = source.geometry.curve(VORN3DCurveCircle, {1, std::sqrt(3), 0, 0, 0, 1, 0, 1, 0, 0});
        Id const edge = source.add(VORNBRepExporter::VORNBRepTypeEdge, {.curve = circle, .domain = {0, 2 * pi}});
        Id const ball = source.geometry.surface(VORNSurfaceSphere, {2, 0, 0, 0, 1, 0, 0, 0, 0, 1});
        Id const rim = source.coedge(edge);
        if (isTurned) turn(source, rim);
        Id const loop = source.loop({rim});
        // This is the only thing besides the direction that tells a hole from a border, and the
        // only one that may bring the larger part about.
        source[loop].isOuter = !isHole;
        source.sheets({source.shell({source.face(ball, {loop})})});
        Sheets const sheets(source, true, 1);
        // A cap has 2 * pi * 2 times its height. The heights are 2 - sqrt(3) and 2 + sqrt(3),
        // which makes about 3.4 for the patch and 46.9 for what is left around the hole.
        EXPECT_NEAR(sheets.area, 4 * pi * (isHole ? 2 + std::sqrt(3) : 2 - std::sqrt(3)), 1e-3);
        EXPECT_EQ(sheets.flaws, "");
    }
}

// Beside the other one, on the same edge, each side is told.
TEST_F(TurnedTrimsTest, TwoPatchesThatShareTheirRimAreAWholeBall) {
    // The same circle and ball as in the test before, but with a face on either side of the rim.
    // Taken one by one, both would be the smaller part and together only about 6.7.
    ScriptedBody source;
    Id const circle = source.geometry.curve(VORN3DCurveCircle, {1, std::sqrt(3), 0, 0, 0, 1, 0, 1, 0, 0});
    Id const edge = source.add(VORNBRepExporter::VORNBRepTypeEdge, {.curve = circle, .domain = {0, 2 * pi}});
    Id const ball = source.geometry.surface(VORNSurfaceSphere, {2, 0, 0, 0, 1, 0, 0, 0, 0, 1});
    Id const cap = source.face(ball, {source.loop({source.coedge(edge)})});
    // The second face uses the same edge against its direction, so it lies on the other side of
    // it. Two edges with equal curves would not tell that the faces are neighbours.
    source.sheets({source.shell({cap, source.face(ball, {source.loop({source.coedge(edge, false)})})})});
    Sheets const sheets(source, true, 1);
    // 4 * pi * 2 * 2, the whole ball: whichever face is the cap, the other must be the rest.
    EXPECT_NEAR(sheets.area, 16 * pi, 1e-3);
    EXPECT_EQ(sheets.flaws, "");
}

// Its traces run round it, and so it is no guess.
TEST_F(TurnedTrimsTest, APatchThatIsToldInParametersMayBeTheLargerPart) {
    // Rectangles in the parameters, each of which covers more than half of its surface: 37.3 or
    // 38.6 of the ball's 50.3, and 230.8 of the ring's 394.8. The smaller part would thus fail by
    // far.
    struct {
        char const* name;
        VORNSurfaceType type;
        std::vector<double> numbers;
        double low, high; // of u; v goes from 0 to 5
        // On the ball the area is 2 * 2 * 5 times the difference of the sines of both ends of u,
        // so 20 * (sin(1.2) + sin(1.2)) in the first row and 20 * (1 + sin(1.2)) up to the pole.
        double area;
    } const cases[] = {
        {"ball", VORNSurfaceSphere, {2, 0, 0, 0, 1, 0, 0, 0, 0, 1}, -1.2, 1.2, 40 * std::sin(1.2)},
        {"ball up to its pole",
         VORNSurfaceSphere,
         {2, 0, 0, 0, 1, 0, 0, 0, 0, 1},
         -1.2,
         pi / 2,
         20 + 20 * std::sin(1.2)},
        {"ring", VORNSurfaceTorus, {5, 2, 0, 0, 0, 1, 0, 0, 0, 0, 1}, 0, 5, 10 * (25 + 2 * std::sin(5))},
    };
    for (auto const& row : cases) {
        SCOPED_TRACE(row.name);
        ScriptedBody source;
        VORNPoint2D corners[] = {{row.low, 0}, {row.high, 0}, {row.high, 5}, {row.low, 5}};
        if (row.type == VORNSurfaceSphere) std::ranges::reverse(corners);           // du x dv points inwards there
        double const top[] = {0, 0, 2, 1e-8, 0, 2, 0, 0, 2}, knots[] = {0, 0.5, 1}; // all that is in space of a pole
        int const multiplicities[] = {2, 1, 2};
        // Of degree 1 with three poles: it goes from the top of the ball 1e-8 aside and straight
        // back. The side at the pole has length in parameters, but in space it has hardly any.
        Id const point = source.geometry.curve(VORNBSplineDef3D(1, 3, top, 3, knots, multiplicities, nullptr, false));
        ScriptedBody::Ids sides;
        for (int i = 0; i < 4; ++i) {
            // Only the side with both corners at u = pi / 2 is a point. Comparing exactly is
            // enough, since the corners hold the very value from the table. The other sides get an
            // empty curve and are told by their traces alone.
            bool const isPoint = corners[i][0] == pi / 2 && corners[(i + 1) % 4][0] == pi / 2;
            sides.push_back(source.coedge(
                source.add(VORNBRepExporter::VORNBRepTypeEdge, {.curve = isPoint ? point : Id(), .domain = {0, 1}})));
            // A straight trace from corner to corner, whose knots 0 and 1 match the domain of the
            // edge.
            source[sides.back()].pcurve = source.geometry.pcurve(
                VORNBSplineDef2D({1, {{0, 2}, {1, 2}}}, {{corners[i], 1.0}, {corners[(i + 1) % 4], 1.0}}, false));
        }
        Id const ground = source.geometry.surface(row.type, row.numbers);
        source.sheets({source.shell({source.face(ground, {source.loop(sides)})})});
        Sheets const sheets(source, true, 1);
        EXPECT_NEAR(sheets.area, row.area, 1e-4 * row.area);
        EXPECT_EQ(sheets.flaws, "");
    }
}

// Else it would be a ring with a hole, and no hole is told. So its contour may run either way.
TEST_F(TurnedTrimsTest, APatchOnARingMayBeTheLargerPartWithoutTraces) {
    // As told, turned, and turned as a hole. The first two must give the same patch, the third
    // what is left of the ring without it.
    for (auto const& [isTurned, isHole] : {std::pair(false, false), {true, false}, {true, true}}) {
        SCOPED_TRACE(testing::Message() << isTurned << isHole);
        ScriptedBody source;
        // Each side is an arc from 0 to 5 of a circle on the ring, and forward says whether the
        // contour follows it. No traces are given here.
        auto const side = [&](double radius, VORNPoint3D const& centre, VORNPoint3D const& major,
                              VORNPoint3D const& normal, bool forward) {
            Id const circle =
                source.geometry.curve(VORN3DCurveCircle, {radius, centre[0], centre[1], centre[2], major[0], major[1],
                                                          major[2], normal[0], normal[1], normal[2]});
            return source.coedge(source.add(VORNBRepExporter::VORNBRepTypeEdge, {.curve = circle, .domain = {0, 5}}),
                                 forward);
        };
        // A circle round the axis of the ring, at the angle v of its tube: for v = 0 it has radius
        // 7 and height 0.
        auto const level = [&](double v, bool forward) {
            return side(5 + 2 * std::cos(v), {0, 0, 2 * std::sin(v)}, {1, 0, 0}, {0, 0, 1}, forward);
        };
        // A circle round the tube, at the angle u. With this normal it climbs from the outermost
        // point, so its parameter counts like v above, and its ends at 0 and 5 meet the ends of
        // the two level circles.
        auto const across = [&](double u, bool forward) {
            VORNPoint3D const out(std::cos(u), std::sin(u), 0);
            return side(2, out * 5, out, {out[1], -out[0], 0}, forward);
        };
        Id const ring = source.geometry.surface(VORNSurfaceTorus, {5, 2, 0, 0, 0, 1, 0, 0, 0, 0, 1});
        // Out along v = 0, up at u = 5, back along v = 5 and down at u = 0: a closed contour with
        // the patch to its left.
        Id const loop = source.loop({level(0, true), across(5, true), level(5, false), across(0, false)});
        if (isTurned) {
            // To run a contour backwards takes both: each side turned, and their order reversed.
            // With either alone, the end of one side would no longer meet the start of the next.
            std::ranges::reverse(source[loop].coedges);
            for (Id const& each : source[loop].coedges) turn(source, each);
        }
        source[loop].isOuter = !isHole; // then the rest is meant
        source.sheets({source.shell({source.face(ring, {loop})})});
        Sheets const sheets(source, true, 1);
        // The whole is 4 * pi * pi * 5 * 2, about 394.8, and the patch about 230.8 of it. So the
        // hole leaves 164, which is the smaller part this time.
        double const patch = 10 * (25 + 2 * std::sin(5)), whole = 40 * std::numbers::pi * std::numbers::pi;
        EXPECT_NEAR(sheets.area, isHole ? whole - patch : patch, 0.01);
        EXPECT_EQ(sheets.flaws, "");
    }
}

// On a ball only traces tell which part is meant. Few faces are the larger one.
TEST_F(TurnedTrimsTest, APatchOnABallIsTheSmallerPartUnlessItsSidesAreToldInParameters) {
    // The contour goes round 37.3 of the ball's 50.3. Without traces the remaining 13 are
    // expected, with them the larger part, although the circles in space are the same.
    double const high = 1.2, far = 5, whole = 16 * std::numbers::pi, larger = 8 * far * std::sin(high);
    for (bool const isTraced : {false, true}) {
        SCOPED_TRACE(isTraced);
        ScriptedBody source;
        VORNPoint2D const corners[] = {{-high, far}, {high, far}, {high, 0}, {-high, 0}};
        ScriptedBody::Ids sides;
        for (int i = 0; i < 4; ++i) {
            VORNPoint2D const &from = corners[i], &to = corners[(i + 1) % 4];
            // True for a side at constant u, a circle of latitude; the others are meridians. It
            // also serves as the index of the parameter that changes along the side: 1 for v, 0
            // for u.
            bool const isLevel = from[0] == to[0];
            VORNPoint3D const out(std::cos(from[1]), std::sin(from[1]), 0);
            std::vector<double> const circle =
                isLevel ? std::vector<double>{2 * std::cos(high), 0, 0, 2 * std::sin(from[0]), 1, 0, 0, 0, 0, 1}
                        : std::vector<double>{2, 0, 0, 0, out[0], out[1], 0, out[1], -out[0], 0};
            // The circles count their parameter like the angle that changes, but the domain of an
            // edge has to ascend. So the side from v = 5 to v = 0 gets an edge from 0 to 5 and a
            // coedge against it.
            double const start = from[isLevel], end = to[isLevel], low = std::min(start, end);
            Id const edge = source.add(
                VORNBRepExporter::VORNBRepTypeEdge,
                {.curve = source.geometry.curve(VORN3DCurveCircle, circle), .domain = {low, std::max(start, end)}});
            sides.push_back(source.coedge(edge, start == low));
            // The trace runs the way of the contour and counts from 0, whatever the domain of its
            // edge: the first side has 0 to 2.4 on it, where the edge has -1.2 to 1.2.
            if (isTraced)
                source[sides.back()].pcurve = source.geometry.pcurve(
                    VORNBSplineDef2D({1, {{0, 2}, {std::abs(end - start), 2}}}, {{from, 1.0}, {to, 1.0}}, false));
        }
        if (isTraced) source[sides[3]].pcurve = source[source[sides[3]].edge].curve = {}; // the others are enough
        Id const ball = source.geometry.surface(VORNSurfaceSphere, {2, 0, 0, 0, 1, 0, 0, 0, 0, 1});
        source.sheets({source.shell({source.face(ball, {source.loop(sides)})})});
        Sheets const sheets(source, true, 1);
        EXPECT_NEAR(sheets.area, isTraced ? larger : whole - larger, 0.01);
        EXPECT_EQ(sheets.flaws, "");
    }
}

// It leads on to where its neighbour starts, or ends: nothing is missing there.
TEST_F(TurnedTrimsTest, ASideThatIsCutShortGoesOnToTheCorner) {
    VORNPoint3D const corners[] = {{0, 0, 0}, {3, 0, 0}, {3, 2, 0}, {0, 2, 0}};
    // A small gap and a large one. The large one is a sixth of the side, so no tolerance can
    // explain it away.
    for (double const lack : {0.01, 0.5})
        for (bool const atEnd : {false, true}) {
            SCOPED_TRACE(testing::Message() << lack << (atEnd ? " at its end" : " at its start"));
            ScriptedBody source;
            ScriptedBody::Ids sides;
            for (int i = 0; i < 4; ++i) {
                VORNPoint3D const &from = corners[i], way = corners[(i + 1) % 4] - from;
                double const length = way.Length();
                // Of unit length, so that parameters on the line are distances, and the lack below
                // is a length too.
                VORNPoint3D const along = way * (1 / length);
                Id const line =
                    source.geometry.curve(VORN3DCurveLine, {from[0], from[1], from[2], along[0], along[1], along[2]});
                // Only the first side, of length 3, is cut: with 0.5 it goes from 0.5 to 3, or
                // from 0 to 2.5. The other three reach their corners, and no vertices are given
                // that would name the missing one.
                double const low = i == 0 && !atEnd ? lack : 0, high = i == 0 && atEnd ? length - lack : length;
                sides.push_back(source.coedge(
                    source.add(VORNBRepExporter::VORNBRepTypeEdge, {.curve = line, .domain = {low, high}})));
            }
            Id const plane = source.geometry.surface(VORNSurfacePlane, {0, 0, 0, 1, 0, 0, 0, 0, 1});
            source.sheets({source.shell({source.face(plane, {source.loop(sides)})})});
            // Must be there before the import, since it is to hear what that reports. The same
            // goes for the test below.
            VORNEventRecorder const heard;
            Sheets const sheets(source, true, 1);
            // If the neighbour were drawn to the cut end instead, a triangle of 0.01 * 2 / 2 would
            // be missing even for the small gap, far more than is allowed here.
            EXPECT_NEAR(sheets.area, 6, 1e-6);
            EXPECT_EQ(sheets.flaws, "");
            // Lengthening a side along its own line invents nothing, and so it is done without a
            // warning, unlike closing a contour in the test below.
            EXPECT_TRUE(heard.GetEvents<VORNWarningEvent>().empty());
        }
}

// The last side isn't told at all.
TEST_F(TurnedTrimsTest, AContourThatLacksASideGetsOne) {
    // Alone, the arc has its two ends to be joined, at (2, 0) and (-2, 0). The three lines leave
    // out the way from the last corner back to the first.
    for (bool const isArc : {false, true}) {
        SCOPED_TRACE(isArc ? "an arc alone" : "three lines of four");
        ScriptedBody source;
        ScriptedBody::Ids sides;
        if (isArc)
            sides.push_back(source.coedge(
                source.add(VORNBRepExporter::VORNBRepTypeEdge,
                           {.curve = source.geometry.curve(VORN3DCurveCircle, {2, 0, 0, 0, 1, 0, 0, 0, 0, 1}),
                            .domain = {0, pi}})));
        else {
            Id const corners[] = {source.vertex(0, 0, 0), source.vertex(3, 0, 0), source.vertex(3, 2, 0),
                                  source.vertex(0, 2, 0)};
            for (int const i : {0, 1, 2}) sides.push_back(source.coedge(source.line(corners[i], corners[i + 1])));
        }
        Id const plane = source.geometry.surface(VORNSurfacePlane, {0, 0, 0, 1, 0, 0, 0, 0, 1});
        source.sheets({source.shell({source.face(plane, {source.loop(sides)})})});
        VORNEventRecorder const heard;
        Sheets const sheets(source, true, 1);
        // A straight side closes both: half a disc of radius 2 has 2 * pi, and the rectangle 3 *
        // 2.
        EXPECT_NEAR(sheets.area, isArc ? 2 * pi : 6, 1e-3);
        EXPECT_EQ(sheets.flaws, "");
        // The added side is a guess, so it must be reported, and just once for the contour.
        EXPECT_EQ(heard.GetEvents<VORNWarningEvent>().size(), 1u);
    }
}

} // namespace
