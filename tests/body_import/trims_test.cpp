// Trims: the pieces of a face's boundary before they are edges.
#include <gtest/gtest.h>

#include <numbers>
#include <string>
#include <vector>

#include "body_import/trims/ko_trimfacecntl.h"
#include "body_import/trims/trim.h"
#include "body_import/trims/trim_corners.h"
#include "foundation/conversions.h"
#include "model/ko_curvetag.h"
#include "model/ko_pcurvetag.h"
#include "model/ko_surfacetag.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/documents/import_machine.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "tests/support/default_options.h"
#include "tests/support/scripted_body.h"

namespace {

constexpr double pi = std::numbers::pi;
using Poles = std::vector<VORNPoint3D>;

// A face's context over a surface, and the trims on it.
class TrimsTest : public DefaultOptionsTest {
protected:
    // The default surface is the plane z = 0, where the tests expect the parameter point (u, v) at
    // (u, v, 0). Tests that need another surface call put() again before they make a trim.
    TrimsTest() : document_(new VORNDocument), import_(document_, document_) { put(plane({0, 0, 0}, {0, 0, 1})); }

    // Sets the two members of face_ that the tests need before a trim is made on it: the surface,
    // and the import context that belongs to this fixture.
    void put(surface const& shape) {
        face_._surface = Ko_SurfaceTag::of(make_surface(shape));
        face_._importContext = &import_;
    }
    // Makes a trim on face_ and fills it from the scripted coedge. The check is an EXPECT because
    // an ASSERT cannot return from a function with a result, so a failed seed is reported and the
    // trim is returned all the same.
    Ko_JordonCntlHandle seeded(VORNIdentifier const& coedge) {
        Ko_JordonCntlHandle const trim(new Ko_JordonCntl(&face_));
        EXPECT_TRUE(trim->seed(coedge, &source_));
        return trim;
    }
    // A coedge along a circle round the z axis, which counts angles as scale * t + shift, from one angle to another.
    VORNIdentifier arc(double scale, double shift, double from, double to, bool withEdge, bool edgeWithCurve) {
        // The numbers are radius 5, centre at the origin, the direction of angle 0 and the normal.
        // The last two arguments make the curve count angles as scale * t + shift.
        VORNIdentifier const curve =
            source_.geometry.curve(VORN3DCurveCircle, {5, 0, 0, 0, 1, 0, 0, 0, 0, 1}, scale, shift);
        // Solves angle = scale * t + shift for t. With scale 2 and shift 0.3 the angles 0.5 to 2
        // become t = 0.1 to 0.85.
        double const start = (from - shift) / scale, end = (to - shift) / scale;
        // Two reversals cancel, so the coedge runs along the curve when both senses are equal.
        bool const along = withEdge == edgeWithCurve;
        // Against the curve the coedge's parameter is the negated one. Angles from 2 down to 0.5
        // with scale 1 give the domain -2 to -0.5, which rises again. The caller has to choose
        // from and to so that low stays below high.
        double const low = along ? start : -start, high = along ? end : -end;
        // The edge's domain is the coedge's, or its mirror image if the coedge runs against the
        // edge: -2 to -0.5 becomes 0.5 to 2. Swapping the negated bounds keeps it rising.
        VORNIdentifier const edge = source_.add(
            VORNBRepExporter::VORNBRepTypeEdge,
            {.curve = curve, .domain = {withEdge ? low : -high, withEdge ? high : -low}, .sameSense = edgeWithCurve});
        return source_.add(VORNBRepExporter::VORNBRepTypeCoedge,
                           {.edge = edge, .domain = {low, high}, .sameSense = withEdge});
    }
    // A polyline in the parameter plane over the coedge's domain.
    VORNIdentifier trace(double low, double high, std::vector<VORNPoint2D> const& corners) {
        // Degree 1 needs the end knots twice and the inner ones once for the polyline to pass
        // through its corners. At least two corners are needed, since the spacing divides by their
        // number less one.
        std::vector<Gk_BreakPt> knots;
        VORNPolygonWeight2D poles;
        for (std::size_t i = 0; i < corners.size(); ++i) {
            bool const isEnd = i == 0 || i + 1 == corners.size();
            // Corners are spaced evenly in the parameter, however far apart they lie. Three
            // corners over 0 to 4 get the knots 0, 2 and 4, so stretches of different length are
            // run through at different speeds.
            knots.emplace_back(std::lerp(low, high, double(i) / double(corners.size() - 1)), isEnd ? 2 : 1);
            poles.emplace_back(corners[i], 1.0);
        }
        return source_.geometry.pcurve(VORNBSplineDef2D({1, knots}, poles, false));
    }

    ScriptedBody source_;
    Ko_TrimImportContext face_;

private:
    // Must stay ahead of import_, which is built from it: members are initialized in the order of
    // their declaration.
    VORNDocumentHandle document_;
    Gk_ImportContext import_;
};

// Runs through the ways in which curve, edge, coedge and trace can be turned against each other.
// The coedge covers the same arc each time, and both of the trim's curves have to give the same
// points on it.
TEST_F(TrimsTest, BothCurvesRunAlongTheCoedge) {
    // With sine 0 and cosine 1 the cone is a cylinder of radius 5. Its first parameter runs along
    // the axis and its second is the angle, so the traces below keep the first at 0.
    put(cone({0, 0, 0}, {0, 0, 1}, {5, 0, 0}, 1, 0, 1, 1));
    double const from = 0.5, to = 2;
    // Negative scales let the angle fall while the parameter grows.
    for (auto const& [scale, shift] : {std::pair(1.0, 0.0), {2.0, 0.3}, {-1.0, 0.0}, {-0.5, 1.0}})
        for (bool const withEdge : {true, false})
            for (bool const edgeWithCurve : {true, false}) {
                SCOPED_TRACE(testing::Message()
                             << scale << " t + " << shift << ", coedge " << withEdge << ", edge " << edgeWithCurve);
                // Domains rise, so the direction decides at which angle the coedge starts.
                bool const rises = (scale > 0) == (withEdge == edgeWithCurve);
                // For scale -1 and equal senses the coedge starts at angle 2 and ends at 0.5, that
                // is at t = -2 and t = -0.5.
                double const first = rises ? from : to, last = rises ? to : from;
                VORNIdentifier const coedge = arc(scale, shift, first, last, withEdge, edgeWithCurve);
                double const* const ends = source_[coedge].domain;
                ASSERT_LT(ends[0], ends[1]);
                // First a trace that runs against the coedge: its domain is negated and its
                // corners are swapped, so its parameter -t lies at the angle the coedge has at t.
                // With the sense false it must still match.
                source_[coedge].pcurve = trace(-ends[1], -ends[0], {{0, last}, {0, first}});
                source_[coedge].pcurveSense = false;
                EXPECT_TRUE(seeded(coedge)->doMatch());
                // Then a trace along the coedge. The trim is seeded anew, because the coedge's
                // record has changed.
                source_[coedge].pcurve = trace(ends[0], ends[1], {{0, first}, {0, last}});
                source_[coedge].pcurveSense = true;

                Ko_JordonCntlHandle const trim = seeded(coedge);
                // Both curves are evaluated below, so the test stops here if one is absent.
                ASSERT_TRUE(trim->cur() && trim->pcur());
                EXPECT_TRUE(trim->doMatch());
                for (bool const byPCurve : {false, true})
                    for (double const part : {0.0, 0.3, 1.0}) {
                        // The angle is linear in the parameter, so a fraction of the domain is the
                        // same fraction of the arc.
                        double const angle = std::lerp(first, last, part);
                        VORNPoint3D const wanted(5 * std::cos(angle), 5 * std::sin(angle), 0);
                        VORNPoint3D const point = trim->eval(trim->getDomain().locate(part), byPCurve);
                        EXPECT_TRUE(point.IsWithinTolerance(wanted, 1e-9)) << part << " " << byPCurve;
                    }
            }
}

// Each row gives a coedge a line, a trace or both, and checks the match before the repair and what
// is left after it. Without a preference the line wins. A preferred trace wins even if it is
// turned round or lies beside the line, but not if it has shrunk to a point.
TEST_F(TrimsTest, OfTwoCurvesThatDisagreeThePreferredOneStays) {
    // c lies 7 above a, so a line from c leaves the plane z = 0.
    VORNIdentifier const a = source_.vertex(1, 0, 0), b = source_.vertex(5, 0, 0), c = source_.vertex(1, 0, 7);
    struct {
        char const* name;
        VORNIdentifier line;
        std::vector<VORNPoint2D> trace;
        // The second is what doMatch() says before the repair, the third whether the trim still
        // has a parameter curve after it.
        bool preferPCurves, matches, hasPCurve;
        // Where the 3-D curve starts after the repair, which tells whose shape has won: with the
        // trace turned round, (5, 0, 0) if the trace is preferred and (1, 0, 0) if it is not.
        VORNPoint3D start;
    } const cases[] = {
        {"equal", source_.line(a, b), {{1, 0}, {5, 0}}, false, true, true, {1, 0, 0}},
        {"equal, unevenly", source_.line(a, b), {{1, 0}, {2, 0}, {5, 0}}, false, true, true, {1, 0, 0}},
        {"turned round", source_.line(a, b), {{5, 0}, {1, 0}}, false, false, false, {1, 0, 0}},
        {"turned round, trace preferred", source_.line(a, b), {{5, 0}, {1, 0}}, true, false, true, {5, 0, 0}},
        {"beside", source_.line(a, b), {{1, 1}, {5, 1}}, false, false, false, {1, 0, 0}},
        {"beside, trace preferred", source_.line(a, b), {{1, 1}, {5, 1}}, true, false, true, {1, 1, 0}},
        {"off the surface, trace preferred", source_.line(c, b), {{1, 0}, {5, 0}}, true, false, true, {1, 0, 0}},
        {"trace is a point, though preferred", source_.line(a, b), {{3, 0}, {3, 0}}, true, false, false, {1, 0, 0}},
        {"no line", {}, {{1, 0}, {5, 0}}, false, false, true, {1, 0, 0}},
        {"no trace, though preferred", source_.line(a, b), {}, true, false, false, {1, 0, 0}},
    };
    for (auto const& row : cases) {
        SCOPED_TRACE(row.name);
        face_._preferPCurves = row.preferPCurves;
        VORNIdentifier const coedge =
            source_.add(VORNBRepExporter::VORNBRepTypeCoedge, {.edge = row.line, .domain = {0, 4}});
        // An empty list stands for a coedge without a trace, and trace() could not take it.
        if (!row.trace.empty()) source_[coedge].pcurve = trace(0, 4, row.trace);
        Ko_JordonCntlHandle const trim = seeded(coedge);
        EXPECT_EQ(trim->doMatch(), row.matches);
        EXPECT_EQ(trim->repair().count(), 1);
        EXPECT_EQ(trim->pcur() != nullptr, row.hasPCurve);
        // A 3-D curve is there in each row, even in the one without a line, where it has to come
        // from the trace.
        ASSERT_TRUE(trim->cur());
        EXPECT_TRUE(trim->start(false).IsWithinTolerance(row.start, 1e-6)) << trim->start(false)[0];
    }
}

// The 3-D curve shrank to a point on its way; the boundary still has its piece.
TEST_F(TrimsTest, ACurveWithoutLengthGivesWay) {
    // A circle of radius 1e-7 about (3, 0, 0) is at most about 6.3e-7 long, below the 1e-6 asked
    // for at the end.
    VORNIdentifier const curve = source_.geometry.curve(VORN3DCurveCircle, {1e-7, 3, 0, 0, 1, 0, 0, 0, 0, 1});
    VORNIdentifier const edge = source_.add(VORNBRepExporter::VORNBRepTypeEdge, {.curve = curve});
    Ko_JordonCntlHandle const trim = seeded(
        source_.add(VORNBRepExporter::VORNBRepTypeCoedge, {.pcurve = trace(0, 1, {{1, 0}, {5, 0}}), .edge = edge}));
    trim->repair();
    // False asks about the 3-D curve, which must now have a length like that of the trace from (1,
    // 0) to (5, 0).
    EXPECT_FALSE(trim->isDegenerate(false, 1e-6));
}

// It counts its latitudes from a pole, not from the equator.
TEST_F(TrimsTest, ATraceThatLeavesItsSurfaceGivesWay) {
    put(sphere({0, 0, 0}, 5));
    // Preferring the trace shows that the preference does not save one that leaves its surface.
    face_._preferPCurves = true;
    double const latitude = 0.5;
    // The parallel at latitude 0.5 has the radius 5 cos 0.5, about 4.39, and the height 5 sin 0.5,
    // about 2.40.
    VORNIdentifier const parallel = source_.geometry.curve(
        VORN3DCurveCircle, {5 * std::cos(latitude), 0, 0, 5 * std::sin(latitude), 1, 0, 0, 0, 0, 1});
    VORNIdentifier const edge = source_.add(VORNBRepExporter::VORNBRepTypeEdge, {.curve = parallel, .domain = {0, 1}});
    // The sphere's first parameter is the latitude and ends at pi / 2, about 1.57. This trace
    // stays at about 2.07, beyond the pole.
    Ko_JordonCntlHandle const trim = seeded(source_.add(
        VORNBRepExporter::VORNBRepTypeCoedge,
        {.pcurve = trace(0, 1, {{pi / 2 + latitude, 0}, {pi / 2 + latitude, 1}}), .edge = edge, .domain = {0, 1}}));
    trim->repair();
    EXPECT_FALSE(trim->pcur());
}

TEST_F(TrimsTest, PointsAndOpenCurvesAreTold) {
    put(sphere({0, 0, 0}, 5));
    // These coedges have no edge, so the trim has nothing but its trace to go by.
    auto const onSphere = [&](std::vector<VORNPoint2D> const& corners) {
        return seeded(source_.add(VORNBRepExporter::VORNBRepTypeCoedge, {.pcurve = trace(0, 1, corners)}));
    };
    // At latitude pi / 2 each longitude is the same point, so the first trace has a length in the
    // parameter plane but none in space. The second goes once round and closes, the third stops
    // 0.01 short of that.
    Ko_JordonCntlHandle const pole = onSphere({{pi / 2, 0}, {pi / 2, 3}}), parallel = onSphere({{1, 0}, {1, 2 * pi}}),
                              open = onSphere({{1, 0}, {1, 2 * pi - 0.01}});
    EXPECT_TRUE(pole->isPole());
    // A pole is one point in space, so its piece goes without a 3-D curve.
    EXPECT_FALSE(pole->repair()[0]->cur());
    EXPECT_FALSE(parallel->isPole());
    EXPECT_FALSE(parallel->isUnbounded());
    EXPECT_TRUE(open->isUnbounded());
    // At latitude 1 the parallel's radius is about 2.7, so the missing 0.01 leaves a gap of about
    // 0.027. That is too wide at first but within 0.1, and the same trim answers differently once
    // the option is changed.
    VORNOption gap("TrimCurveGapTolerance", 0.1);
    Ko_OptionDoc::TrimCurveGapTolerance = &gap;
    EXPECT_FALSE(open->isUnbounded());
}

// Its end lies behind the pole, where everything runs the other way.
TEST_F(TrimsTest, ASeamThatMissesItsPoleMatchesItsTrace) {
    put(sphere({0, 0, 0}, 5));
    // The circle's points are (-1e-5 + 5 cos t, 0, 5 sin t). At t = -pi / 2 and pi / 2 its x is
    // -1e-5, so it ends on the side of longitude pi, while the trace keeps to longitude 0 up to
    // the poles.
    VORNIdentifier const curve = source_.geometry.curve(VORN3DCurveCircle, {5, -1e-5, 0, 0, 1, 0, 0, 0, -1, 0});
    VORNIdentifier const edge =
        source_.add(VORNBRepExporter::VORNBRepTypeEdge, {.curve = curve, .domain = {-pi / 2, pi / 2}});
    EXPECT_TRUE(seeded(source_.add(VORNBRepExporter::VORNBRepTypeCoedge,
                                   {.pcurve = trace(-pi / 2, pi / 2, {{-pi / 2, 0}, {pi / 2, 0}}),
                                    .edge = edge,
                                    .domain = {-pi / 2, pi / 2}}))
                    ->doMatch());
}

// What a source says must not be believed blindly.
TEST_F(TrimsTest, DomainsWithoutNumbersCountAsNone) {
    VORNIdentifier const line = source_.line(source_.vertex(1, 0, 0), source_.vertex(5, 0, 0));
    double const none = std::nan("");
    // Not a number at either end, falling, infinite and empty. Each has to be passed over, so that
    // the trim runs from one vertex of the line to the other.
    for (auto const& [low, high] : {std::pair(none, 1.0), {0.0, none}, {1.0, 0.0}, {0.0, INFINITY}, {0.0, 0.0}}) {
        Ko_JordonCntlHandle const trim =
            seeded(source_.add(VORNBRepExporter::VORNBRepTypeCoedge, {.edge = line, .domain = {low, high}}));
        EXPECT_TRUE(trim->start(false).IsWithinTolerance(VORNPoint3D(1, 0, 0), 1e-9));
        EXPECT_TRUE(trim->end(false).IsWithinTolerance(VORNPoint3D(5, 0, 0), 1e-9));
    }
    // Now the edge lacks its start vertex and a usable domain as well, so nothing bounds the line
    // and seed() has to refuse.
    source_[line].start = {};
    source_[line].domain[1] = 0;
    // Does not go through seeded(), which expects the seed to succeed.
    EXPECT_FALSE(
        Ko_JordonCntlHandle(new Ko_JordonCntl(&face_))
            ->seed(source_.add(VORNBRepExporter::VORNBRepTypeCoedge, {.edge = line, .domain = {0, none}}), &source_))
        << "a line without ends";
}

// The domains of the trims that come of one.
std::vector<std::pair<double, double>> domainsOf(VORNDynamicArray<Ko_JordonCntlHandle> const& trims) {
    std::vector<std::pair<double, double>> domains;
    for (Ko_JordonCntlHandle const& trim : trims)
        domains.emplace_back(trim->getDomain().low(), trim->getDomain().high());
    return domains;
}

// Each piece's curve covers its domain and ends where the next one starts.
void expectChain(VORNDynamicArray<Ko_JordonCntlHandle> const& trims) {
    for (int i = 0; i < trims.count(); ++i) {
        // An ASSERT leaves this function but not the test that called it.
        ASSERT_TRUE(trims[i]->cur());
        EXPECT_TRUE(trims[i]->cur()->getDef()->equation()->param_range() >>
                    QEBinterval(Ko_Domain(trims[i]->getDomain())));
        // The first piece has none before it to join. The ring's closing joint, from the last
        // piece to the first, is not checked.
        if (i == 0) continue;
        EXPECT_TRUE(trims[i]->start(false).IsWithinTolerance(trims[i - 1]->end(false), 1e-6));
    }
}

// A polyline through the corners, one parameter a stretch, from 0 on.
intcurve polyline(std::vector<QEBposition> const& corners, bool periodic = false) {
    // The first and last knots are doubled: three corners give 0, 0, 1, 2, 2. Corner i therefore
    // lies at parameter i, which is what the expected domains count on.
    std::vector<double> knots{0};
    for (std::size_t i = 0; i < corners.size(); ++i) knots.push_back(double(i));
    knots.push_back(knots.back());
    return {bs3_curve_from_ctrlpts(1, 0, periodic, periodic, int(corners.size()), corners.data(), nullptr, 0,
                                   int(knots.size()), knots.data(), 0),
            0};
}
std::vector<QEBposition> turning(std::vector<double> const& degrees) { // at each corner by so many
    // The first stretch runs along x, so the first angle is the turn at parameter 1, the next the
    // one at 2, and so on. There are two more corners than angles.
    std::vector<QEBposition> corners{{0, 0, 0}, {1, 0, 0}};
    double heading = 0;
    for (double const turn : degrees) {
        // Turns add up: 40, 20 and -90 give the headings 40, 60 and -30 degrees.
        heading += turn * pi / 180;
        corners.push_back(corners.back() + QEBvector(std::cos(heading), std::sin(heading), 0));
    }
    return corners;
}

// Splits 3-D polylines at their sharp corners. The trim that was split becomes the last piece, and
// the new ones come before it.
TEST_F(TrimsTest, CurvesComeApartWhereTheyTurnSharply) {
    using Domains = std::vector<std::pair<double, double>>;
    // Closed and periodic with period 4. It turns by 90 degrees at each whole parameter, the seam
    // included, so a corner at 1 comes again at 5.
    std::vector<QEBposition> const square{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {0, 0, 0}};
    struct {
        char const* name;
        intcurve shape;
        double low, high;
        // Whether the trim is a boundary by itself. If so, a whole turn from 0.5 to 4.5 may start
        // at the corner at 1 instead and gives four pieces up to 5. Among others its ends have to
        // stay where the neighbours meet them, which gives five pieces.
        bool isAlone;
        Domains domains;
    } const cases[] = {
        {"straight on", polyline(turning({0, 20})), 0, 3, true, {{0, 3}}},
        {"two corners", polyline(turning({40, 20, -90})), 0, 4, true, {{0, 1}, {1, 3}, {3, 4}}},
        {"corners outside and at the ends", polyline(turning({40, 40, 40})), 1, 2.5, true, {{1, 2}, {2, 2.5}}},
        {"a whole turn", polyline(square, true), 0.5, 4.5, true, {{1, 2}, {2, 3}, {3, 4}, {4, 5}}},
        {"a whole turn from a corner", polyline(square, true), 1, 5, true, {{1, 2}, {2, 3}, {3, 4}, {4, 5}}},
        {"a whole turn from the seam", polyline(square, true), 0, 4, true, {{0, 1}, {1, 2}, {2, 3}, {3, 4}}},
        {"a whole turn among others",
         polyline(square, true),
         0.5,
         4.5,
         false,
         {{0.5, 1}, {1, 2}, {2, 3}, {3, 4}, {4, 4.5}}},
        {"an arc across the seam", polyline(square, true), 3.5, 5.5, true, {{3.5, 4}, {4, 5}, {5, 5.5}}},
    };
    for (auto const& row : cases) {
        SCOPED_TRACE(row.name);
        Ko_JordonCntlHandle const trim(new Ko_JordonCntl(&face_));
        trim->setCur(Ko_CurveTag::of(make_curve(row.shape)));
        // An empty parameter curve, there only to show whether the split takes it away.
        trim->setPcur(Ko_PCurveTag::of(new PCURVE));
        trim->setDomain(Gk_Domain(row.low, row.high, 1e-9));
        trim->setAlone(row.isAlone);
        trim->setOwner(true);
        // Taken before the split, which changes this very trim.
        VORNPoint3D const end = trim->end(false);
        // Cleared so that the check below sees only what the split reports.
        Gk_ErrMgr::ClearReports();
        // 0.866 is about the cosine of 30 degrees, which fits the rows: turns of 20 degrees stay
        // whole, those of 40 come apart.
        auto const pieces = Ko_JordonDiscontinuity(trim, 0.866).splitNonG1();
        EXPECT_TRUE(Gk_ErrMgr::GetReports().empty());
        EXPECT_EQ(domainsOf(pieces), row.domains);
        EXPECT_EQ(pieces[pieces.count() - 1], trim);
        // Without a split the parameter curve stays, and after one the last piece has lost it.
        EXPECT_EQ(trim->pcur() != nullptr, pieces.count() == 1);
        expectChain(pieces);
        for (Ko_JordonCntlHandle const& piece : pieces) EXPECT_TRUE(piece->isOwner());
        // In the row from 0.5 to 4.5 the last piece ends at 5, so the old end no longer applies.
        // In the others the end has to stay in place.
        bool const startMoved = trim->getDomain().high() != row.high;
        EXPECT_TRUE(startMoved || trim->end(false).IsWithinTolerance(end, 1e-6));
    }
}

// Finds the breaks of parameter curves, then repairs the trim with and without splitting, for the
// curve as it is and reversed. Breaks are not only corners here: a jump in speed counts too, and
// so does a knot that repeats once more than the degree, even if both sides agree there.
TEST_F(TrimsTest, ParameterCurvesComeApartToo) {
    // The ring starts in the middle of a side. Its corners lie at 1 to 4, and its seam at 0 and 5
    // is straight and no break.
    std::vector<QEBposition> const square{{0.5, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {0, 0, 0}, {0.5, 0, 0}};
    struct {
        char const* name;
        int degree;
        std::vector<QEBposition> poles;
        // The knots are written out with their repetitions, and the breaks are those within the
        // trim's part. On the ring with period 5, a part from 2.5 to 7.5 meets the corners 3 and
        // 4, then 1 and 2 again as 6 and 7.
        std::vector<double> knots, breaks;
        bool isPeriodic = false;
        double from = 0, to = 0; // the trim's part; 0: all of it
    } const cases[] = {
        {"corners", 1, turning({90, 10, -90}), {0, 0, 1, 2, 3, 4, 4}, {1, 3}},
        {"smooth", 2, {{0, 0, 0}, {1, 0, 0}, {2, 1, 0}, {3, 1, 0}}, {0, 0, 0, 1, 2, 2, 2}, {}},
        {"corner between arcs",
         2,
         {{0, 0, 0}, {1, 0, 0}, {2, 1, 0}, {1, 2, 0}, {0, 2, 0}},
         {0, 0, 0, 1, 1, 2, 2, 2},
         {1}},
        {"speed jumps", 2, {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {5, 0, 0}, {6, 1, 0}}, {0, 0, 0, 1, 1, 2, 2, 2}, {1}},
        {"speed jumps at a corner",
         2,
         {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 5, 0}, {1, 6, 0}},
         {0, 0, 0, 1, 1, 2, 2, 2},
         {1}},
        {"two curves in one",
         2,
         {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 0, 0}, {3, 0, 0}, {4, 0, 0}},
         {0, 0, 0, 1, 1, 1, 2, 2, 2},
         {1}},
        {"ring", 1, square, {0, 0, 1, 2, 3, 4, 5, 5}, {1, 2, 3, 4}, true},
        {"ring from elsewhere", 1, square, {0, 0, 1, 2, 3, 4, 5, 5}, {3, 4, 6, 7}, true, 2.5, 7.5},
        {"part of a ring, across its seam", 1, square, {0, 0, 1, 2, 3, 4, 5, 5}, {6, 7}, true, 4.5, 7.5},
    };
    // These trims get no 3-D curve of their own, so the parameter curve is what the repair has to
    // work from.
    face_._preferPCurves = true;
    for (auto const& row : cases)
        for (bool const reversed : {false, true})
            for (bool const splits : {false, true}) {
                SCOPED_TRACE(row.name + std::string(reversed ? ", reversed" : "") + (splits ? ", split" : ""));
                // Set in each pass, since the value from the pass before would otherwise remain.
                Ko_OptionDoc::SplitAtG1Disc->SetValue(splits);
                pcurve shape(bs2_curve_from_ctrlpts(row.degree, 0, row.isPeriodic, row.isPeriodic,
                                                    int(row.poles.size()), row.poles.data(), nullptr, 0,
                                                    int(row.knots.size()), row.knots.data(), 0),
                             0, *face_._surface->getDef()->equation());
                // Negating a curve also negates its parameter, so the part and the breaks below
                // have to be turned over with it.
                if (reversed) shape.negate();
                Ko_JordonCntlHandle const trim(new Ko_JordonCntl(&face_));
                trim->setPcur(Ko_PCurveTag::of(new PCURVE(shape)));
                QEBinterval const part(row.from, row.to);
                // A part of no length stands for the whole curve. Reversed, the part 2.5 to 7.5
                // becomes -7.5 to -2.5.
                trim->setDomain(Ko_Domain(part.length() > 0 ? (reversed ? -part : part) : shape.param_range()));
                VORNPoint3D const start = trim->start(true), end = trim->end(true);

                std::vector<double> wanted = row.breaks;
                // Reversing the order before changing the signs keeps the list rising: 3, 4, 6, 7
                // becomes -7, -6, -4, -3.
                if (reversed) {
                    std::reverse(wanted.begin(), wanted.end());
                    for (double& t : wanted) t = -t;
                }
                // The breaks are found whether or not the option asks for a split; the option only
                // decides what repair() does with them.
                auto const found = Ko_JordonDiscontinuity(trim, 0.866).pcrvDiscontinuities();
                EXPECT_EQ(std::vector<double>(found.begin(), found.end()), wanted);
                // Knot by knot, any is one at which the curve could turn.
                int const knots = int(row.knots.size()) - 2 * (row.degree + 1);
                // Picks the rows of degree 2 whose one inner knot is doubled, where the older
                // search has to find exactly that one.
                if (row.degree > 1 && knots == row.degree) {
                    EXPECT_EQ(Ko_JordonDiscontinuity(trim, 0.866).pcrvDiscontinuitiesOld().count(), 1);
                }
                auto const pieces = trim->repair();
                // One more piece than there are breaks, or the whole trim if splitting is off.
                EXPECT_EQ(pieces.count(), splits ? int(wanted.size()) + 1 : 1);
                expectChain(pieces);
                // After a split each parameter curve is cut to exactly its piece's domain. A
                // single piece is left out, because a part of a ring may keep a curve that covers
                // more or other parameters than the part.
                for (int i = 0; pieces.count() > 1 && i < pieces.count(); ++i)
                    EXPECT_TRUE(pieces[i]->pcur()->getDef()->equation().param_range() ==
                                QEBinterval(Ko_Domain(pieces[i]->getDomain())));
                // Together the pieces still run from the old start to the old end, and the trim
                // itself remains the one that reaches the end.
                EXPECT_TRUE(pieces[0]->start(true).IsWithinTolerance(start, 1e-6));
                EXPECT_TRUE(trim->end(true).IsWithinTolerance(end, 1e-6));
            }
}

} // namespace
