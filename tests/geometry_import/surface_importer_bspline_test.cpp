/*
 * Checks how spline surfaces of a source become kernel splines, from plain nets to hostile
 * numbers. Helpers build knots, pole formulas and nets; a test registers a net with the scripted
 * source, lets an importer create the surface and compares points, closure, singular ends, kinks
 * or ranges with what the net itself gives. Repairs depend on options that are read from shared
 * settings, so a test sets them before it imports. The source counts the arrays it hands out, and
 * the fixture expects all of them back after each test.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <limits>
#include <memory>
#include <numbers>
#include <string>
#include <tuple>
#include <vector>

#include "foundation/surface_check.h"
#include "geometry_import/surfaces/VORNTolmSurfaceImporter.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/geometry_import/imported.h"
#include "tests/geometry_import/lying_source.h"
#include "tests/support/default_options.h"
#include "tests/support/scripted_source.h"

namespace {

constexpr double pi = std::numbers::pi;

// Domain [0, poles - degree], one span a unit.
Gk_Partition clamped(int degree, int poles) {
    // End knots of multiplicity degree + 1 make the surface start and end on its outer poles.
    // clamped(3, 5) gives 0 four times, 1, and 2 four times: nine knots, as five poles of degree 3
    // need. There must be more poles than the degree, or the last knot would not lie above the
    // first.
    std::vector<Gk_BreakPt> knots{{0, degree + 1}};
    for (int i = 1; i < poles - degree; ++i) knots.emplace_back(i, 1);
    knots.emplace_back(poles - degree, degree + 1);
    return {degree, knots};
}
// Simple knots from -degree to poles, which is poles + degree + 1 of them. The domain is again [0,
// poles - degree], as the outer knots on either side only support it: unclamped(3, 6) has knots -3
// to 6 and the domain 0 to 3.
Gk_Partition unclamped(int degree, int poles) {
    std::vector<Gk_BreakPt> knots;
    for (int i = -degree; i <= poles; ++i) knots.emplace_back(i, 1);
    return {degree, knots};
}

using Pole = std::function<VORNWeightPoint3D(int i, int j)>;

// Takes the number of poles from the knots, so that both fit together whatever partition is
// passed. The first index of the net runs along u, the second along v.
VORNBSplineNetDef3D net(Gk_Partition const& u, Gk_Partition const& v, Pole const& pole, bool uPeriodic = false,
                        bool vPeriodic = false) {
    auto const poles = [](Gk_Partition const& knots) {
        // Relies on knotList repeating a knot as often as its multiplicity: for clamped(3, 5) that
        // is 9 - 3 - 1 = 5.
        return static_cast<int>(knots.knotList().size()) - knots.degree() - 1;
    };
    VORNPolygonNetWeight3D all(poles(u));
    for (int i = 0; i < poles(u); ++i)
        for (int j = 0; j < poles(v); ++j) all[i].push_back(pole(i, j));
    // Both directions say UnknownPole, so the tests for singular ends do not get the answer from
    // the net's own flags.
    return {u, v, all, uPeriodic, vPeriodic, VORNBSplineNetDef3D::UnknownPole, VORNBSplineNetDef3D::UnknownPole, false};
}

VORNWeightPoint3D wave(int i, int j) {
    return {VORNPoint3D(2.0 * i, 1.5 * j, std::sin(1.3 * i) * std::cos(0.9 * j)), 1.0};
}
// The weights are 1, 1.3 and 1.6, and differ between any two neighbours in either direction.
VORNWeightPoint3D weighted(int i, int j) { return {wave(i, j).GetCoords(), 1.0 + 0.3 * ((2 * i + j) % 3)}; }
// A weight shared by all poles cancels out, so this is the same surface as wave.
VORNWeightPoint3D heavy(int i, int j) { return {wave(i, j).GetCoords(), 2.0}; }

// Round the z axis in steps of an eighth turn; closed after eight.
VORNWeightPoint3D tube(int i, int j) {
    // The modulo makes pole 8 equal pole 0 to the last bit, with no rounding gap at the seam. With
    // eleven poles, 8 to 10 repeat 0 to 2, which is what a periodic cubic needs.
    double const angle = 0.25 * pi * (i % 8);
    return {VORNPoint3D(5 * std::cos(angle), 5 * std::sin(angle), 3.0 * j), 1.0};
}
VORNWeightPoint3D roundTube(int i, int j) { // with weights, and corners on a square
    double const corner = i % 2 ? std::sqrt(0.5) : 1.0;
    // Odd poles move out from radius 5 to 5 / 0.707 = 7.07, the corners of a square round the
    // circle. The offset is taken from row 0, where z is 0, so the height is not stretched along
    // with the radius.
    return {tube(i, j).GetCoords() + VORNPoint3D(tube(i, 0).GetCoords()) * (1 / corner - 1), corner};
}
VORNWeightPoint3D cap(int i, int j) { // ends in a point, nearly
    VORNPoint3D const on = tube(i, j).GetCoords();
    // The last ring has radius 5 * 2.4e-7 = 1.2e-6: not zero, but small enough to be taken for a
    // point.
    double const reach = j == 3 ? 2.4e-7 : 4.0 - j;
    return {VORNPoint3D(on[0] * reach, on[1] * reach, on[2]), 1.0};
}

// With two poles each way it is a strip 50 long, 2e-5 wide at one end and 3e-5 at the other.
VORNWeightPoint3D sliver(int i, int j) { return {VORNPoint3D(i * (2e-5 + 1e-5 * j), 50.0 * j, 0), 1.0}; }

// Nine poles. The double knots let four quarter arcs of degree 2 meet, as roundTube needs.
Gk_Partition const quarters(2, {{0, 3}, {1, 2}, {2, 2}, {3, 2}, {4, 3}});
// The simple knots at the far end reach past the surface, whose domain ends at 2.
Gk_Partition const clampedOnce(3, {{0, 4}, {1, 1}, {2, 1}, {3, 1}, {4, 1}, {5, 1}}); // at its start; five poles
Gk_Partition const kinked(2, {{0, 3}, {1, 2}, {3, 1}, {4, 3}});                      // six poles, a corner at 1

// Gives each test a source of its own.
class SurfaceImporterSplineTest : public DefaultOptionsTest {
protected:
    // Runs after the test body, so it also covers tests in which the import is meant to fail.
    ~SurfaceImporterSplineTest() override { EXPECT_EQ(source.arraysOut(), 0); }

    // Imports a net that is expected to succeed and become a spline. The caller owns the result,
    // which outlives the importer and can be examined after it is gone.
    std::unique_ptr<spline> imported(VORNBSplineNetDef3D const& shape, Gk_Span* span = nullptr,
                                     SurfaceRepair repair = VORNTolmSurfaceImporter::RepairDefault, double scale = 1.0,
                                     Gk_BiLinMap const& map = {}) {
        auto importer = importerOf(source, source.surface(shape, map), VORNMorph3D(scale), true, span, repair);
        EXPECT_EQ(importer.CreateSurface(), VORN_S_OK);
        EXPECT_TRUE(is_spline(importer.GetSurface()));
        return std::unique_ptr<spline>(static_cast<spline*>(importer.GetSurface()));
    }
    ScriptedSource source;
};

// Runs each net through three parameter maps, two senses of the surface, three morphs and two
// senses of the face: 11 * 3 * 2 * 3 * 2 = 396 imports. A mistake in a sign often cancels out in
// one of these and shows in another.
TEST_F(SurfaceImporterSplineTest, NetsLieWhereTheSourceSays) {
    struct {
        char const* name;
        VORNBSplineNetDef3D net;
        // Only the net with a pole has a wider one: closing its last ring, 2.4e-6 across, may move
        // points by about that much.
        double tolerance = 1e-9;
    } const nets[] = {
        {"plain", net(clamped(3, 5), clamped(2, 4), wave)},
        {"rational", net(clamped(3, 5), clamped(2, 4), weighted)},
        {"one weight for all", net(clamped(3, 5), clamped(2, 4), heavy)},
        {"unclamped", net(unclamped(3, 6), unclamped(2, 5), weighted)},
        {"clamped at one end", net(clampedOnce, clamped(2, 4), weighted)},
        {"with a corner", net(kinked, clamped(2, 4), wave)},
        {"round", net(quarters, clamped(2, 4), roundTube, true)},
        {"periodic", net(unclamped(3, 11), clamped(2, 4), tube, true)},
        {"closed", net(clamped(3, 9), clamped(2, 4), tube, true)},
        {"with a pole", net(unclamped(3, 11), clamped(2, 4), cap, true), 3e-6},
        {"narrow", net(clamped(1, 2), clamped(1, 2), sliver)},
    };
    for (auto const& each : nets)
        for (Gk_BiLinMap const& map : {Gk_BiLinMap(), Gk_BiLinMap(1, -2, 3, 1, 0.5, 1), Gk_BiLinMap(0, 1, 0, 0, 1, 0)})
            for (bool const sense : {true, false}) {
                VORNIdentifier const id = source.surface(each.net, map, sense);
                // The knots are in the parameters of the net, while the importer is asked in those
                // of the source, hence the inverse map.
                Gk_Span own(each.net.uKnots().domain(), each.net.vKnots().domain());
                own.apply(map.inverse());
                for (VORNMorph3D const& morph : {VORNMorph3D(), slantingMorph(2.5), slantingMorph(0.5, true)})
                    for (bool const faceSense : {true, false}) {
                        SCOPED_TRACE(std::string(each.name) + (map.isForward() ? "" : ", turned parameters") +
                                     (sense ? "" : ", turned round") + (faceSense ? "" : ", face against it"));
                        auto importer = importerOf(source, id, morph, faceSense);
                        EXPECT_EQ(importer.CreateSurface(), VORN_S_OK);
                        // Takes ownership before the comparison; the importer is still needed
                        // there.
                        std::unique_ptr<surface> const made(importer.GetSurface());
                        expectSurface(importer, faceSense, source, id, morph, own, each.tolerance);
                    }
            }
}

TEST_F(SurfaceImporterSplineTest, TheKernelKnowsWhatItGot) {
    EXPECT_TRUE(bs3_surface_rational_u(imported(net(clamped(3, 5), clamped(2, 4), weighted))->sur()));
    // All weights are 2 here, so nothing rational is left to keep.
    EXPECT_FALSE(bs3_surface_rational_u(imported(net(clamped(3, 5), clamped(2, 4), heavy))->sur()));
    EXPECT_TRUE(imported(net(unclamped(3, 11), clamped(2, 4), tube, true))->periodic_u());
    // A clamped tube meets itself at the seam, but its first and last pole legs are sides of an
    // octagon and meet at an angle. It is closed, then, and not periodic.
    auto const closed = imported(net(clamped(3, 9), clamped(2, 4), tube, true));
    EXPECT_TRUE(closed->closed_u());
    EXPECT_FALSE(closed->periodic_u());
    // Exchanges the directions and turns one round, so the tip comes to lie at the start of u and
    // not at the end of v.
    auto const fromItsEnd = [](int i, int j) { return cap(j, 3 - i); };
    EXPECT_TRUE(imported(net(unclamped(3, 11), clamped(2, 4), cap, true))->singular_at_v(2.0));
    EXPECT_TRUE(imported(net(clamped(2, 4), unclamped(3, 11), fromItsEnd, false, true))->singular_at_u(0.0));
    // The tip of something large may be torn, or a fine bore; that of something tiny is no wider than a point.
    for (auto const& [size, tip, isPole] :
         {std::tuple(1000.0, 5e-3, false), {1000.0, 2e-4, true}, {1e-4, 2e-7, true}}) {
        // The tube has radius 5, so dividing by 5 makes tip the radius of the last ring. At size
        // 1000 a ring of 5e-3 stays open and one of 2e-4 becomes a point.
        auto const bell = [size = size, tip = tip](int i, int j) {
            VORNPoint3D const on = tube(i, j).GetCoords();
            double const reach = j == 3 ? tip / 5 : size * (4.0 - j);
            return VORNWeightPoint3D({on[0] * reach, on[1] * reach, on[2] * size}, 1.0);
        };
        EXPECT_EQ(imported(net(unclamped(3, 11), clamped(2, 4), bell, true))->singular_at_v(2.0), isPole) << size;
    }

    // Smooth at the seam, but twice as fast behind it.
    auto const drop = [](int i, int j) {
        // The net leaves the seam by (2, 0) and comes back to it by (-1, 0) to (0, 0), a step of
        // (1, 0): the same direction at half the speed.
        double const x[] = {0, 2, 4, 0, -3, -1, 0}, y[] = {0, 0, 3, 5, 3, 0, 0};
        return VORNWeightPoint3D({x[i], y[i], 1.0 * j}, 1.0);
    };
    EXPECT_TRUE(imported(net(clamped(3, 7), clamped(2, 4), drop, true))->periodic_u());
    // The same poles without the source's periodic flag: smoothness at the seam is not enough by
    // itself.
    EXPECT_FALSE(imported(net(clamped(3, 7), clamped(2, 4), drop))->periodic_u());
    EXPECT_TRUE(imported(net(unclamped(1, 9), clamped(2, 4), tube, true))->periodic_u()); // one corner among others
    // Exchanges the indices, so that the same shapes test the v direction. The pole function is
    // copied into the result, which may outlive the argument.
    auto const across = [](Pole const& pole) { return [=](int i, int j) { return pole(j, i); }; };
    EXPECT_TRUE(imported(net(clamped(2, 4), clamped(3, 7), across(drop), false, true))->periodic_v());
    EXPECT_TRUE(imported(net(clamped(2, 4), unclamped(1, 9), across(tube), false, true))->periodic_v());
}

// Told in millimetres with four decimals. In metres the kernel takes any tip of a bowl of this size for one point.
TEST_F(SurfaceImporterSplineTest, ATornPoleHasTheNormalOfItsSurroundings) {
    // The first two rows lie at height 0, so the bowl is level at its tip. Every other pole of the
    // tip is 5e-5 too high, which is what rounding to four decimals can do.
    auto const bowl = [](int i, int j) {
        double const radius[] = {0, 1, 1.6, 1.8}, height[] = {0, 0, 0.5, 1.2}, torn = i % 2 && j == 0 ? 5e-5 : 0;
        return VORNWeightPoint3D({std::cos(0.3 * i) * radius[j], std::sin(0.3 * i) * radius[j], height[j] + torn}, 1.0);
    };
    // In these units the tear shrinks to 5e-8 or less.
    for (double const unit : {0.001, 0.001 / 25.4}) {
        auto const made =
            imported(net(clamped(3, 6), clamped(3, 4), bowl), nullptr, VORNTolmSurfaceImporter::RepairDefault, unit);
        // Taken from the torn poles themselves, the u derivative would point along z and the
        // normal would lie flat. The neighbourhood gives a normal along z; its sign does not
        // matter here.
        for (double const u : {0.0, 0.7, 1.6, 3.0})
            EXPECT_NEAR(std::fabs(made->unit_normal({u, 0}).z), 1.0, 1e-6) << unit;
    }
}

TEST_F(SurfaceImporterSplineTest, SupportsLoseTheirKinks) {
    // Flat up to pole 2, then rising by 0.3 a step. The double knot of kinked at 1 puts the
    // surface on pole 2 there, so the bend is a true kink.
    auto const bent = [](int i, int j) {
        return VORNWeightPoint3D({1.0 * i, 1.0 * j, i > 2 ? 0.3 * (i - 2) : 0.0}, 1.0);
    };
    // Counts the places in u where the first derivative jumps.
    auto const kinks = [](spline const& shape) {
        int count = 0;
        shape.discontinuities_u(count, 1);
        return count;
    };
    EXPECT_EQ(kinks(*imported(net(kinked, clamped(1, 3), bent))), 1);
    // Only the repair for supports smooths the kink; the default import above keeps it.
    EXPECT_EQ(kinks(*imported(net(kinked, clamped(1, 3), bent), nullptr, VORNTolmSurfaceImporter::RepairSupport)), 0);
    // By no more where the source counts in metres, or the target.
    VORNBSplineNetDef3D const roof = net(kinked, clamped(1, 3), bent);
    for (double const scale : {1000.0, 0.001}) {
        auto const smooth = imported(roof, nullptr, VORNTolmSurfaceImporter::RepairSupport, scale);
        // The net itself, evaluated where the kink was and scaled, serves as the reference.
        QEBposition const corner = Ko_Pt3(evaluate(roof, 1.0, 1.0) * scale);
        // The smaller of both units sets the limit: 0.0011 for scale 1000, 1.1e-6 for scale 0.001.
        EXPECT_LE(smooth->eval_position({1.0, 1.0}).distance_to_point(corner), 0.0011 * std::min(scale, 1.0));
        EXPECT_EQ(kinks(*smooth), 0) << scale;
    }
    // The weights change along v only and leave the kink in u as it was. A rational net keeps it
    // even with the support repair.
    auto const rational = [&](int i, int j) { return VORNWeightPoint3D(bent(i, j).GetCoords(), 1.0 + j); };
    EXPECT_EQ(kinks(*imported(net(kinked, clamped(1, 3), rational), nullptr, VORNTolmSurfaceImporter::RepairSupport)),
              1);
}

TEST_F(SurfaceImporterSplineTest, CoincidentPolesArePartedOnRequest) {
    // Row 2 repeats row 1, so each of its poles falls on a neighbour.
    auto const crowded = [](int i, int j) { return wave(i == 2 ? 1 : i, j); };
    // The check returns null when it finds nothing, so any result means coincident poles.
    auto const isFaulty = [](spline const& shape) {
        return ko_check_surface(shape, {check_coincident_ctrlpts}) != nullptr;
    };
    VORNBSplineNetDef3D const shape = net(clamped(3, 6), clamped(2, 4), crowded);
    for (double const scale : {1.0, 0.01}) {
        // Imports anew at each call, so that the option set just before takes effect.
        auto const made = [&] { return imported(shape, nullptr, VORNTolmSurfaceImporter::RepairDefault, scale); };
        Ko_OptionDoc::FixCntrlPtCoincidence->SetValue(false);
        EXPECT_TRUE(isFaulty(*made()));
        Ko_OptionDoc::FixCntrlPtCoincidence->SetValue(true);
        auto const mended = made();
        EXPECT_FALSE(isFaulty(*mended)) << scale;
        // Parting the poles must not shift the surface noticeably; u = 1.5 lies in the middle,
        // where the crowded rows have influence.
        VORNPoint3D const there = evaluate(shape, 1.5, 1) * scale;
        EXPECT_LT((mended->eval_position({1.5, 1}) - QEBposition(Ko_Pt3(there))).len(), 1e-5);
    }
}

// A tube whose ends miss each other by little, in each way of writing knots. What the source takes for one point closes
// always, a wider gap on request.
TEST_F(SurfaceImporterSplineTest, TubesCloseOverSmallGaps) {
    // The second gap is 5e-3 in the source and only 5e-6 after scaling, less than the first. It
    // still needs the option, so the source's measure decides and not the size in the kernel.
    for (auto const& [gap, unit] : {std::pair(1e-4, 1.0), {5e-3, 0.001}}) {
        auto const made = [&](VORNBSplineNetDef3D const& shape) {
            return imported(shape, nullptr, VORNTolmSurfaceImporter::RepairDefault, unit);
        };
        // Lifts pole 8 and those after it. In the periodic net these are the three that should
        // repeat 0 to 2, in the clamped one just the last.
        auto const torn = [gap = gap](int i, int j) {
            VORNPoint3D const on = tube(i, j).GetCoords();
            return VORNWeightPoint3D({on[0], on[1], on[2] + (i >= 8 ? gap : 0.0)}, 1.0);
        };
        for (VORNBSplineNetDef3D const& shape :
             {net(clamped(3, 9), clamped(2, 4), torn, true), net(unclamped(3, 11), clamped(2, 4), torn, true)}) {
            Ko_OptionDoc::FixBadSurfaceClosure->SetValue(false);
            // 1e-4 closes without the option, 5e-3 does not.
            EXPECT_EQ(made(shape)->closed_u(), gap < 1e-3);
            Ko_OptionDoc::FixBadSurfaceClosure->SetValue(true);
            auto const mended = made(shape);
            EXPECT_TRUE(mended->closed_u());
            for (double u = 0.25; u < 8; u += 0.5) {
                // The clamped net ends at 6, the unclamped one at 8.
                if (u > shape.uKnots().domain().high()) break;
                QEBposition const told = Ko_Pt3(evaluate(shape, u, 1) * unit);
                // Closing may move points, but by less than twice the gap.
                EXPECT_LT(mended->eval_position({u, 1}).distance_to_point(told), 2 * gap * unit);
            }
        }
    }
}

TEST_F(SurfaceImporterSplineTest, EndsThatWereNeverMeantToMeetStayApart) {
    Ko_OptionDoc::FixBadSurfaceClosure->SetValue(true);
    auto const torn = [](int i, int j) {
        VORNPoint3D const on = tube(i, j).GetCoords();
        return VORNWeightPoint3D({on[0], on[1], on[2] + (i == 8 ? 1e-4 : 0.0)}, 1.0);
    };
    // The net claims to be periodic in v as well, though the ends of the tube are 9 apart. The
    // repair has to close u and leave v alone.
    auto const made = imported(net(clamped(3, 9), clamped(2, 4), torn, true, true));
    EXPECT_TRUE(made->closed_u());
    // Had the ends in v been drawn together, z would no longer be 9 here.
    EXPECT_NEAR(made->eval_position({0, 2}).z, 9.0, 1e-4); // the far end of the tube
}

TEST_F(SurfaceImporterSplineTest, OneRepairKeepsWhatTheOtherDid) {
    Ko_OptionDoc::FixCntrlPtCoincidence->SetValue(true);
    Ko_OptionDoc::FixBadSurfaceClosure->SetValue(true);
    // Has both faults at once: row 4 repeats row 3, and the last row misses the first by 1e-4.
    auto const shape = net(
        clamped(3, 9), clamped(2, 4),
        [](int i, int j) {
            VORNPoint3D const on = tube(i == 4 ? 3 : i, j).GetCoords();
            return VORNWeightPoint3D({on[0], on[1], on[2] + (i == 8 ? 1e-4 : 0.0)}, 1.0);
        },
        true);
    auto const mended = imported(shape);
    EXPECT_TRUE(mended->closed_u());
    // Both checks run on the final surface, so a repair that brings back what the other removed is
    // noticed.
    EXPECT_EQ(ko_check_surface(*mended, {check_coincident_ctrlpts, check_bad_closure}), nullptr);
}

TEST_F(SurfaceImporterSplineTest, SurfacesReachAsFarAsTheirFaceOnRequest) {
    // Value 2 alone does nothing: the two imports below stay at 2, the end of the net, until
    // HealBody is on as well.
    Ko_OptionDoc::DoSplineResurface->SetValue(2);
    // Reaches past the net in u on both sides and stays inside it in v. Each import gets a new
    // span.
    auto const wide = [] { return new Gk_Span(Gk_Domain(-1, 2.5, 1e-9), Gk_Domain(0.5, 1, 1e-9)); };
    VORNBSplineNetDef3D const shape = net(clamped(3, 5), clamped(2, 4), wave);
    EXPECT_EQ(imported(shape, wide())->param_range().high().u, 2.0);
    EXPECT_EQ(imported(shape)->param_range().high().u, 2.0);

    Ko_OptionDoc::HealBody->SetValue(true);
    Ko_OptionDoc::DoSplineResurface->SetValue(1);
    // With HealBody on, the value 1 still does not extend.
    EXPECT_EQ(imported(shape, wide())->param_range().high().u, 2.0);
    Ko_OptionDoc::DoSplineResurface->SetValue(2);
    QEBpar_box const range = imported(shape, wide())->param_range();
    EXPECT_EQ(range.low().u, -1.0);
    EXPECT_EQ(range.high().u, 2.5);
    // The face needs v only from 0.5 to 1, yet the surface keeps its full range: it is extended,
    // never trimmed.
    EXPECT_EQ(range.high().v, 2.0);
    // The span is in the source's parameters, and so runs through the net backwards.
    QEBpar_box const turned =
        imported(shape, wide(), VORNTolmSurfaceImporter::RepairDefault, 1.0, Gk_BiLinMap(1, -1, 2, 1, 1, 0))
            ->param_range();
    // The map is 2 - u, so the span's 2.5 becomes -0.5 and its -1 becomes 3.
    EXPECT_EQ(turned.low().u, -0.5);
    EXPECT_EQ(turned.high().u, 3.0);

    // Counts kernel calls from here on. A span inside the net must not lead to an extension at
    // all, not even one without effect.
    kernel_test_plan plan;
    imported(shape, new Gk_Span(Gk_Domain(0.5, 1.5, 1e-9), Gk_Domain(0.5, 1, 1e-9)));
    EXPECT_EQ(plan.calls("extend_surface"), 0);

    // Without a span, or with one that has no ends, nobody asks for more than there is.
    EXPECT_EQ(imported(shape)->param_range().high().u, 2.0);
    auto const endless = new Gk_Span(Gk_Domain(-HUGE_VAL, HUGE_VAL, 1e-9), Gk_Domain(0, 1, 1e-9));
    EXPECT_EQ(imported(shape, endless)->param_range().high().u, 2.0);
    // Finite, so a test for infinity alone would let it through; the surface still has to keep its
    // range.
    auto const absurd = new Gk_Span(Gk_Domain(0, 1e300, 1e-9), Gk_Domain(0, 1, 1e-9));
    EXPECT_EQ(imported(shape, absurd)->param_range().high().u, 2.0);
    Gk_BiLinMap const farOff(1, 1, -10, 1, 1, -10); // the span [0, 0] of a free surface lies far from the net
    EXPECT_EQ(imported(shape, new Gk_Span, VORNTolmSurfaceImporter::RepairDefault, 1.0, farOff)->param_range().low().u,
              0.0);
}

TEST_F(SurfaceImporterSplineTest, KindsWithoutACreatorAreAskedForAsNets) {
    VORNIdentifier const id = source.surface(net(clamped(3, 5), clamped(2, 4), wave));
    for (int const type : {int(VORNSurfaceNone), int(VORNSurfaceBlend), 11, 100, -1}) {
        // Only the type is changed after registration; the net stays behind the identifier and can
        // still be asked for.
        source.geometry(id).type = type;
        auto importer = importerOf(source, id);
        EXPECT_EQ(importer.CreateSurface(), VORN_S_OK);
        std::unique_ptr<surface> const made(importer.GetSurface());
        EXPECT_TRUE(made) << type;
        // The type told is the source's own, although the surface was made from a net.
        EXPECT_EQ(importer.GetSurfaceType(), type);
        source.failNext("GetBSplineSurface", VORN_E_ERROR);
        int const before = source.calls("ReleaseBSplineSurface");
        // The error of the source comes back unchanged.
        EXPECT_EQ(importerOf(source, id).CreateSurface(), VORN_E_ERROR);
        EXPECT_EQ(source.calls("ReleaseBSplineSurface"), before); // nothing was handed out
    }
}

TEST_F(SurfaceImporterSplineTest, KernelErrorsPassOnAndArraysGoBack) {
    VORNIdentifier const id = source.surface(net(clamped(3, 5), clamped(2, 4), wave));
    kernel_test_plan plan;
    // A kernel error leaves CreateSurface as an exception and not as a result code, and the arrays
    // must be returned on that way too.
    plan.fail("bs3_surface_from_ctrlpts", 7, 1, failure::raised);
    EXPECT_THROW(importerOf(source, id).CreateSurface(), tolm_exception);
    EXPECT_EQ(source.arraysOut(), 0);
}

TEST_F(SurfaceImporterSplineTest, HostileNetsAreRefused) {
    double const nan = std::numeric_limits<double>::quiet_NaN();
    VORNPolygonNetWeight3D const poles = net(clamped(3, 5), clamped(2, 4), wave).controlNet();
    auto const expectRefused = [&](char const* name, Gk_Partition const& u, VORNPolygonNetWeight3D const& rows) {
        // Registers a good net first and then swaps in the bad definition, so that the importer is
        // the one to meet it.
        VORNIdentifier const id = source.surface(net(clamped(3, 5), clamped(2, 4), wave));
        source.geometry(id).spline = VORNBSplineNetDef3D(
            u, clamped(2, 4), rows, false, false, VORNBSplineNetDef3D::NoPole, VORNBSplineNetDef3D::NoPole, false);
        auto importer = importerOf(source, id);
        EXPECT_EQ(importer.CreateSurface(), VORN_E_FAIL) << name;
        EXPECT_EQ(importer.GetSurface(), nullptr) << name;
    };
    expectRefused("no knots", {3, {}}, poles);
    expectRefused("no poles", clamped(3, 5), {});
    expectRefused("degree below zero", {-3, {{0, 1}, {1, 2}}}, poles);
    // Eight knots of degree 3 serve four poles, but the net has five rows.
    expectRefused("too few knots", clamped(3, 4), poles);
    expectRefused("falling knots", {3, {{2, 4}, {1, 1}, {0, 4}}}, poles);
    // Nine knots are the right number for five poles; the fault is that they span no domain. The
    // falling knots above also add up to nine.
    expectRefused("knots in one place", {3, {{1, 9}}}, poles);
    expectRefused("a knot that is no number", {3, {{0, 4}, {nan, 1}, {2, 4}}}, poles);
    for (double const weight : {nan, 0.0, -1.0, HUGE_VAL}) {
        VORNPolygonNetWeight3D odd = poles;
        // A single pole is spoilt at a time, in the inside of the net, so looking at the corners
        // is not enough.
        odd[1][1] = {odd[1][1].GetCoords(), weight};
        expectRefused("a hostile weight", clamped(3, 5), odd);
    }
    VORNPolygonNetWeight3D odd = poles;
    odd[1][1] = {VORNPoint3D(0, nan, 0), 1.0};
    expectRefused("a pole nowhere", clamped(3, 5), odd);
}

TEST_F(SurfaceImporterSplineTest, WrongCountsAreNotFollowed) {
    LyingSource boaster;
    VORNIdentifier const id = boaster.surface(net(clamped(3, 5), clamped(2, 4), wave));
    constexpr int most = std::numeric_limits<int>::max();
    // The true counts are 5 and 4. The largest int overflows once degree + 1 is added, and -5
    // times -4 gives the true product 20, so a check of the product alone would pass it.
    for (auto const& [u, v] : {std::pair(most, 4), {5, most}, {6, 4}, {-5, -4}, {0, 0}, {most, most}}) {
        // Changes the counts told, while the arrays behind them keep their size; following the
        // counts would read past the end.
        boaster.lie = [u = u, v = v](LyingSource::Spline const& spline) {
            spline.ways[0].poleCount = u;
            spline.ways[1].poleCount = v;
        };
        EXPECT_EQ(importerOf(boaster, id).CreateSurface(), VORN_E_FAIL) << u << ", " << v;
    }
    // The fixture looks only at its own source, so this one is checked here.
    EXPECT_EQ(boaster.arraysOut(), 0);
}

TEST_F(SurfaceImporterSplineTest, IrregularSurfacesAreTold) {
    auto const sheet = imported(net(clamped(3, 5), clamped(2, 4), wave));
    VORNEventRecorder const heard;
    EXPECT_EQ(VORNTolmSurfaceImporter::isSurfIrregularOrNonG0(sheet.get()), 0);
    EXPECT_EQ(heard.GetLines().size(), 2u); // start and end of the check

    // Created after the first check, so that one runs undisturbed. The answers belong to the
    // first, second and third call, and the three lines below must keep that order.
    kernel_test_plan plan;
    plan.answer("d3_sf_check", {check_illegal}, 1);
    plan.answer("d3_sf_check", {check_bad_closure}, 2);
    plan.fail("d3_sf_check", 7, 3);
    // An illegal surface gives 1, a bad closure still gives 0, and a check that fails itself gives
    // 2.
    EXPECT_EQ(VORNTolmSurfaceImporter::isSurfIrregularOrNonG0(sheet.get()), 1);
    EXPECT_EQ(VORNTolmSurfaceImporter::isSurfIrregularOrNonG0(sheet.get()), 0);
    EXPECT_EQ(VORNTolmSurfaceImporter::isSurfIrregularOrNonG0(sheet.get()), 2);
}

} // namespace
