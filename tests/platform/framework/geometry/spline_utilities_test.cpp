/*
 * Tries out the rounding of creases, the test for smooth seams, the cutting of curves and the
 * collapsing of control nets. The discontinuity utilities hold a pointer to a spline and change it
 * in place, so the tests keep an untouched copy and compare both by evaluating them at equal
 * parameters. Smoothness is judged by the utility's own predicate or by differences beside the
 * crease. The curves and nets are small and built by hand, so that the expected results can be
 * worked out from their poles.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "platform/framework/base/tolerance.h"
#include "platform/framework/geometry/bspline_utilities.h"
#include "tests/platform/framework/geometry/shapes.h"

namespace {

// Knots are pairs of value and multiplicity, and the multiplicities must add up to the number of
// points plus degree plus one. Without weights each pole gets weight 1.
VORNBSplineDef3D curveThrough(int degree, std::vector<Gk_BreakPt> const& knots, std::vector<VORNPoint3D> const& points,
                              std::vector<double> const& weights = {}) {
    VORNPolygonWeight3D poles;
    for (std::size_t i = 0; i < points.size(); ++i) poles.emplace_back(points[i], weights.empty() ? 1.0 : weights[i]);
    return {{degree, knots}, poles, false};
}

// Looks closely where the curves may differ: beside the knots.
double largestGap(VORNBSplineDef3D const& a, VORNBSplineDef3D const& b) {
    double gap = 0.0;
    auto const compare = [&](Gk_Domain const& where) {
        for (int i = 0; i <= 500; ++i) {
            // The intersection cuts off what reaches beyond the ends. On a domain from 0 to 3 the
            // full pass steps by 0.006, and the passes around inner knots by 2e-5, fine enough for
            // a rounding that a coarse pass might step over.
            double const t = a.domain().intersection(where).locate(i / 500.0);
            gap = std::max(gap, (evaluate(a, t) - evaluate(b, t)).Length());
        }
    };
    compare(a.domain());
    for (int i = 0; i < a.knots().count(); ++i) compare({a.knots()[i].value - 5e-3, a.knots()[i].value + 5e-3, 0.0});
    return gap;
}

// Two cubic arcs that meet in the pole at (3, 0, 0).
std::vector<VORNPoint3D> const corner = {{0, 0, 0}, {1, 1, 0}, {2, 1, 0}, {3, 0, 0}, {3, 2, 1}, {5, 2, 0}, {6, 0, 0}};
// Here the joint is smooth: the leg into (3, 0, 0) is (1, -1, 0) and the leg out of it is (2, -2,
// 0). Direction agrees and length does not, which is enough for G1.
std::vector<VORNPoint3D> const smooth = {{0, 0, 0}, {1, 1, 0}, {2, 1, 0}, {3, 0, 0}, {5, -2, 0}, {5, 2, 0}, {6, 0, 0}};
// 4 + 3 + 4 = 11 knots for 7 cubic poles. The knot at 1 is as multiple as the degree, so the curve
// passes through the fourth pole and may bend there. The spans differ in length, 1 against 2.
std::vector<Gk_BreakPt> const cubicKnots = {{0, 4}, {1, 3}, {3, 4}};

TEST(MakeG1, RoundsCornersWithinTheTolerance) {
    struct Row {
        char const* name;
        VORNBSplineDef3D curve;
        double tolerance;
    };
    std::vector<double> const weights = {1, 3, 0.5, 1, 4, 1, 2};
    for (Row const& row :
         {Row{"corner", curveThrough(3, cubicKnots, corner), 1e-3},
          Row{"coarse", curveThrough(3, cubicKnots, corner), 10.0},
          Row{"rational", curveThrough(3, cubicKnots, corner, weights), 1e-3},
          Row{"two joints of degree 2",
              curveThrough(2, {{0, 3}, {1, 2}, {5, 2}, {6, 3}},
                           {{0, 0, 0}, {1, 1, 0}, {2, 0, 0}, {3, 3, 0}, {4, 0, 0}, {5, 1, 1}, {6, 0, 0}}),
              0.01}}) {
        SCOPED_TRACE(row.name);
        VORNBSplineDef3D rounded = row.curve;
        VORNBSplineDiscUtil3D util(&rounded, row.tolerance);
        // Makes sure that there is a corner to begin with; otherwise the check after makeG1()
        // would prove nothing.
        EXPECT_FALSE(VORNBSplineDiscUtil3D(&rounded, 1e-6).isG1AtAllKnotDegreeMultiplicities());
        util.makeG1();
        EXPECT_TRUE(VORNBSplineDiscUtil3D(&rounded, 1e-9).isG1AtAllKnotDegreeMultiplicities());
        EXPECT_LE(largestGap(row.curve, rounded), row.tolerance);
        // An unchanged curve would also keep within the tolerance, so some difference is demanded.
        EXPECT_GT(largestGap(row.curve, rounded), 0.0);
    }
}

TEST(MakeG1, LeavesWhatIsSmoothOrCannotBe) {
    std::vector<VORNPoint3D> cusp = corner;
    // The curve now reaches (3, 0, 0) from (2, 1, 0) and heads straight back to it, a turn of 180
    // degrees.
    cusp[4] = cusp[2];
    VORNBSplineDef3D misfit = curveThrough(3, cubicKnots, corner);
    // Six poles remain for knots that call for seven.
    misfit.controlPoints().pop_back();
    for (VORNBSplineDef3D const& curve :
         {curveThrough(3, cubicKnots, smooth), curveThrough(3, cubicKnots, cusp),
          curveThrough(1, {{0, 2}, {1, 1}, {2, 2}}, {{0, 0, 0}, {1, 1, 0}, {2, 0, 0}}), misfit}) {
        // Besides the smooth curve, the cusp and the misfit, the list holds a polyline of degree
        // 1. All four must come through with the same knots and with poles that are equal exactly,
        // not just within the tolerance.
        VORNBSplineDef3D same = curve;
        VORNBSplineDiscUtil3D(&same, 1e-3).makeG1();
        EXPECT_EQ(same.knots().knotList(), curve.knots().knotList());
        for (std::size_t i = 0; i < curve.controlPoints().size(); ++i)
            EXPECT_EQ((same.controlPoint(i) - curve.controlPoint(i)).Length(), 0.0);
    }
}

TEST(Seams, AreG1WhenTheEndsMeetInOneDirection) {
    struct Row {
        VORNPoint3D last, beforeLast;
        bool isSmooth;
    };
    // The first leg runs along (1, 0, 0), and the last leg is last - beforeLast. The rows give (2,
    // 0, 0), its opposite, a slant of about 0.05 radians, ends that lie 1 apart, and a last leg of
    // no length. The latter passes: the pole before it, (-2, 0, 0), still leads to the end along
    // +x.
    for (Row const& row :
         {Row{{0, 0, 0}, {-2, 0, 0}, true}, Row{{0, 0, 0}, {2, 0, 0}, false}, Row{{0, 0, 0}, {-2, 0.1, 0}, false},
          Row{{0, 1, 0}, {-2, 1, 0}, false}, Row{{0, 0, 0}, {0, 0, 0}, true}}) {
        VORNBSplineDef3D closed = curveThrough(2, {{0, 3}, {1, 1}, {2, 1}, {3, 3}},
                                               {{0, 0, 0}, {1, 0, 0}, {-2, 0, 0}, row.beforeLast, row.last});
        EXPECT_EQ(VORNBSplineDiscUtil3D(&closed, 1e-3).isG1AtSeam(), row.isSmooth);
    }
}

// Beside its apex a cone's polygons are so small that rounding turns them anywhere. A crease goes all along.
TEST(Seams, OfNetsGoByThePolygonsThatAreLongEnough) {
    for (double const crease : {0.0, 2.0}) {
        VORNPolygonNetWeight3D poles(2, VORNPolygonWeight3D(5));
        // With crease 0 the last leg (0, 4, 0) equals the first. With crease 2 it becomes (-2, 4,
        // 0) and the seam is bent.
        VORNPoint3D const ring[] = {{4, 0, 0}, {4, 4, 0}, {-4, 0, 0}, {4 + crease, -4, 0}, {4, 0, 0}};
        // The legs at the seam, (0, 1e-3, 0) and (-1e-3, 0, 0), stand at a right angle, yet they
        // are too short to count.
        VORNPoint3D const tip[] = {{0, 0, 4}, {0, 1e-3, 4}, {0, 0, 4}, {1e-3, 0, 4}, {0, 0, 4}};
        for (int j = 0; j < 5; ++j) {
            poles[0][j] = VORNWeightPoint3D(VORNPoint3D(200, 0, 0) + tip[j], 1);
            poles[1][j] = VORNWeightPoint3D(VORNPoint3D(200, 0, 0) + ring[j], 1);
        }
        VORNBSplineNetDef3D net({1, {{0, 2}, {1, 2}}}, {2, {{0, 3}, {1, 1}, {2, 1}, {3, 3}}}, poles, false, false,
                                VORNBSplineNetDef3D::UnknownPole, VORNBSplineNetDef3D::UnknownPole, false);
        EXPECT_EQ(Gk_BSplNetDiscUtil(&net, 1e-3).isG1AtVSeam(), crease == 0);
    }
}

TEST(Nets, LoseTheirCreasesInBothDirections) {
    for (bool const creaseInU : {true, false}) {
        VORNPolygonNetWeight3D poles(creaseInU ? 5 : 3, VORNPolygonWeight3D(creaseInU ? 3 : 5));
        for (int i = 0; i < 5; ++i)
            for (int j = 0; j < 3; ++j)
                (creaseInU ? poles[i][j] : poles[j][i]) =
                    VORNWeightPoint3D(VORNPoint3D(i, 2 * j, (i == 2 ? 1 + j : 0)), 1 + 0.5 * (j == 1));
        // The double knot at 1 in degree 2 lets the ridge of poles at i == 2 form a crease.
        Gk_Partition const creased(2, {{0, 3}, {1, 2}, {2, 3}}), plain(2, {{0, 3}, {2, 3}});
        VORNBSplineNetDef3D const net(creaseInU ? creased : plain, creaseInU ? plain : creased, poles, false, false,
                                      VORNBSplineNetDef3D::UnknownPole, VORNBSplineNetDef3D::UnknownPole, false);
        VORNBSplineNetDef3D rounded = net;
        Gk_BSplNetDiscUtil(&rounded, 1e-3).makeG1();
        // Rounding adds two poles across the crease, 5 to 7, and leaves the other direction at 3.
        // The product is the same for both layouts.
        EXPECT_EQ(rounded.uSize() * rounded.vSize(), 7 * 3);
        auto const at = [creaseInU](VORNBSplineNetDef3D const& n, double along, double across) {
            // Swapping the arguments lets `along` cross the crease in either layout.
            return creaseInU ? evaluate(n, along, across) : evaluate(n, across, along);
        };
        double gap = 0.0;
        for (double t = 0.99; t < 1.01; t += 1e-5)
            gap = std::max(gap, (at(net, t, 0.7) - at(rounded, t, 0.7)).Length());
        EXPECT_GT(gap, 0.0);
        EXPECT_LE(gap, 1e-3);
        double const h = 1e-8; // both sides of the former crease now run one way
        VORNPoint3D const before = at(rounded, 1, 0.7) - at(rounded, 1 - h, 0.7),
                          after = at(rounded, 1 + h, 0.7) - at(rounded, 1, 0.7);
        EXPECT_LT((before.Normalize() - after.Normalize()).Length(), 1e-3);
    }
}

// Smoothing one direction must not break the other, whatever the weights.
TEST(Nets, AreSmoothInEveryRowAndColumnWhereCreasesCross) {
    Gk_Partition const u(2, {{0, 3}, {1, 2}, {3, 3}}), v(2, {{0, 3}, {0.7, 2}, {2, 3}});
    VORNPolygonNetWeight3D poles(5);
    for (int i = 0; i < 5; ++i)
        for (int j = 0; j < 5; ++j)
            poles[i].emplace_back(VORNPoint3D(3 * i + std::sin(j), 3 * j + std::sin(5 * i), std::sin(7 * i + 3 * j)),
                                  1 + 0.3 * ((i + 2 * j) % 4));
    VORNBSplineNetDef3D net(u, v, poles, false, false, VORNBSplineNetDef3D::UnknownPole,
                            VORNBSplineNetDef3D::UnknownPole, false);
    Gk_BSplNetDiscUtil(&net, 1e-3).makeG1();
    // Treats one line of the net as a curve of its own, with its weights, and asks for smoothness
    // far below the tolerance used for rounding.
    auto const expectSmooth = [](Gk_Partition const& knots, VORNPolygonWeight3D const& polygon) {
        VORNBSplineDef3D curve(knots, polygon, false);
        EXPECT_TRUE(VORNBSplineDiscUtil3D(&curve, 1e-8).isG1AtAllKnotDegreeMultiplicities());
    };
    for (int i = 0; i < net.uSize(); ++i) expectSmooth(net.vKnots(), net.controlNet()[i]);
    for (int j = 0; j < net.vSize(); ++j) {
        // The net is stored by u, so a line along u has to be gathered pole by pole.
        VORNPolygonWeight3D column;
        for (int i = 0; i < net.uSize(); ++i) column.push_back(net.controlPoint(i, j));
        expectSmooth(net.uKnots(), column);
    }
}

TEST(Subsets, KeepShapeAndParameters) {
    VORNPolygonWeight2D poles;
    for (int i = 0; i < 7; ++i)
        poles.emplace_back(VORNPoint2D(std::cos(i), i * 0.3 * std::sin(2 * i)), 1 + 0.5 * (i % 2));
    VORNBSpline2D const clamped({VORNBSplineDef2D({3, {{0, 4}, {1, 1}, {2, 2}, {4, 4}}}, poles, true)});
    // The second and third knots from either end differ here, so the ends are not clamped. The
    // domain starts at the third knot, 0, and ends at 4, like that of the clamped curve.
    VORNBSpline2D const unclamped(
        {VORNBSplineDef2D({2, {{-2, 1}, {-1, 1}, {0, 1}, {1, 1}, {2, 2}, {3, 1}, {4, 1}, {5, 2}}}, poles, true)});
    for (VORNBSpline2D const& curve : {clamped, unclamped})
        for (Gk_Domain const& asked :
             {Gk_Domain(0.5, 1.5, 0), Gk_Domain(1, 2, 0), Gk_Domain(1e-12, 1, 0), Gk_Domain(2, 99, 0), Gk_Domain()}) {
            VORNBSpline2D const piece = VORNBSplineSplitUtilWeight2D(curve).subset(asked);
            Gk_Domain const expected = curve.domain().intersection(asked);
            EXPECT_TRUE(piece.isClampedEnds());
            EXPECT_TRUE(piece.domain().isSame(expected, 1e-9));
            EXPECT_EQ(piece.isPeriodic(), !asked.isFinite());
            for (int i = 0; i <= 50; ++i) {
                double const t = piece.domain().locate(i / 50.0);
                // Both are evaluated at the same t: cutting must not shift or rescale the
                // parameter.
                EXPECT_LT((evaluate(piece, t) - evaluate(curve, t)).Length(), 1e-12) << t;
            }
        }
    // Nothing of 7 to 8 lies within 0 to 4, so the result is undefined.
    EXPECT_FALSE(VORNBSplineSplitUtilWeight2D(clamped).subset({7, 8, 0}).isDefined());

    // Knots of a sloppy source, hardly apart from an end or from nowhere at all.
    for (double const first : {-1e-13, double(NAN), -double(INFINITY)}) {
        VORNBSpline2D const odd(
            {VORNBSplineDef2D({2, {{first, 1}, {0, 1}, {1e-13, 1}, {1, 1}, {2, 1}, {3, 1}, {4, 4}}}, poles, false)});
        EXPECT_EQ(VORNBSplineSplitUtilWeight2D(odd).subset(odd.domain()).isClampedEnds(), std::isfinite(first));
    }
}

TEST(Polynets, CollapseAndSnap) {
    auto const make = [] {
        VORNPolygonNetWeight3D net(3);
        // Position and weight both tell where a pole came from: x is the row, y the column, and
        // the weight is 1 plus the row.
        for (int i = 0; i < 3; ++i)
            for (int j = 0; j < 3; ++j) net[i].emplace_back(VORNPoint3D(i, j, 0), 1.0 + i);
        return net;
    };
    VORNPolygonNetWeight3D net = make();
    EXPECT_TRUE(Gk_PolygonUtil::checkCrossRationality(net));
    VORNPolynetUtil::collapseUPlgn(net, 1);
    // The y of 0 shows that row 1 has shrunk onto its first pole.
    EXPECT_EQ(net[1][2].GetCoords()[1], 0.0);
    EXPECT_EQ(net[1][2].GetWeight(), 2.0);
    VORNPolynetUtil::snapUplgn(net);
    // The last row had weight 3 and now has that of row 0, so weights are copied along with
    // positions.
    EXPECT_EQ(net[2][1].GetWeight(), 1.0);
    net = make();
    VORNPolynetUtil::collapseVPlgn(net, 1);
    EXPECT_EQ(net[2][1].GetCoords()[0], 0.0);
    VORNPolynetUtil::snapVplgn(net);
    EXPECT_EQ((net[2][2] - net[2][0]).Length(), 0.0);
    net = make();
    VORNPolynetUtil::snapVplgn(net, 2); // across a seam that two columns share
    EXPECT_EQ(net[2][1].GetCoords()[1], 0.0);
    // Column 1 takes column 0, then column 2 takes the new column 1, hence y = 0. Copying in the
    // opposite order would leave y = 1 here.
    EXPECT_EQ(net[2][2].GetCoords()[1], 0.0);
    VORNPolynetUtil::snapUplgn(net, 2);
    EXPECT_EQ(net[2][0].GetCoords()[0], 0.0);
}

} // namespace
