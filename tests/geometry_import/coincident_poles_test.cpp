/*
 * Checks that control points lying together are pulled apart, in curves and in surface nets, while
 * weights and periodic flags stay. Curves are written as places on the x axis, and one table of
 * them runs in 3D and in 2D. Nets start as a regular grid, get a few coinciding poles, and are
 * compared with what went in by counting the poles that moved.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <vector>

#include "geometry_import/Gk_SplineUtil.h"

namespace {

// Poles at these places, with weights that tell them apart.
template <class Polygon>
Polygon polygonAt(std::vector<double> const& places) {
    Polygon poles;
    for (double const x : places) {
        typename Polygon::value_type const plain;
        auto at = plain.GetCoords();
        at[0] = x;
        // Steps of 0.125 are exact in binary, so the weights 1, 1.125, 1.25 and so on can be
        // compared with EXPECT_EQ and show a pole that changed its place in the order.
        poles.emplace_back(at, 1.0 + 0.125 * poles.size());
    }
    return poles;
}

// Degree 1 needs poles + 2 knots: for 4 poles the multiplicities are 2, 2 and 2. Below two poles
// the middle one stops at 0 instead of going negative.
Gk_Partition knotsFor(int poles) { return {1, {{0, 2}, {1, std::max(poles - 2, 0)}, {2, 2}}}; }

template <class Definition, class Polygon>
void expectSpread(std::vector<double> const& given, double tol, std::vector<double> const& wanted) {
    Polygon const poles = polygonAt<Polygon>(given);
    int const count = static_cast<int>(given.size());
    Definition const corrected =
        Gk_SplineUtil::correctCrvCoincidentVertices(Definition(knotsFor(count), poles, true), tol);
    ASSERT_EQ(corrected.controlPoints().size(), given.size());
    for (int i = 0; i < count; ++i) {
        EXPECT_NEAR(corrected.controlPoint(i).GetCoords()[0], wanted[i], 1e-12) << "pole " << i;
        EXPECT_EQ(corrected.controlPoint(i).GetWeight(), poles[i].GetWeight());
    }
    EXPECT_EQ(corrected.knots().knotList(), knotsFor(count).knotList());
    EXPECT_TRUE(corrected.isPeriodic());
}

TEST(CoincidentPolesTest, RunsArePulledApartAlongThePolygon) {
    double const nan = std::numeric_limits<double>::quiet_NaN();
    struct {
        char const* name;
        std::vector<double> given;
        double tol;
        std::vector<double> wanted;
    } const cases[] = {
        {"none", {}, 1, {}},
        {"one pole", {3}, 1, {3}},
        {"far apart", {0, 4, 8}, 1, {0, 4, 8}},
        {"in the middle", {0, 4, 4, 8}, 1, {0, 4, 5, 8}},
        {"at the start", {4, 4, 4, 20}, 1, {4, 5, 6, 20}},
        {"at the end", {0, 4, 4}, 1, {0, 3, 4}},
        {"at the end, growing back", {0, 8.5, 10, 10}, 1, {0, 6.5, 9, 10}},
        {"the third is near enough to the first two", {0, 0.5, 1.75, 20}, 1, {0, 1.5, 3.75, 20}},
        {"two runs", {0, 0, 5, 5, 10, 20}, 1, {0, 1, 5, 6, 10, 20}},
        {"all of them", {2, 2, 2}, 1, {2, 2, 2}},
        {"the last run takes in all others", {2, 2, 4.5, 4.5}, 1, {2, 2, 4.5, 4.5}},
        {"only equal ones", {0, 1e-15, 1, 1, 2}, 0, {0, 1e-15, 1, 1, 2}},
        {"negative tolerance", {0, 0, 1}, -1, {0, 0, 1}},
    };
    // The pole k steps into a run is wanted k * tol away from its own place, not from the run's
    // first pole: 0.5 + 1 = 1.5 and 1.75 + 2 = 3.75. A run at the end counts back from the last
    // pole, so 8.5 goes to 8.5 - 2 = 6.5. A run that fills the polygon leaves no other pole to
    // head for.
    for (auto const& row : cases) {
        SCOPED_TRACE(row.name);
        expectSpread<VORNBSplineDef3D, VORNPolygonWeight3D>(row.given, row.tol, row.wanted);
        expectSpread<VORNBSplineDef2D, VORNPolygonWeight2D>(row.given, row.tol, row.wanted);
    }
    VORNBSplineDef3D const bad(knotsFor(3), polygonAt<VORNPolygonWeight3D>({nan, nan, 1}), false);
    // A NaN equals nothing, itself included, so only the third pole can be compared.
    EXPECT_EQ(Gk_SplineUtil::correctCrvCoincidentVertices(bad, 1).controlPoint(2).GetCoords()[0], 1);
}

VORNBSplineNetDef3D netOf(VORNPolygonNetWeight3D const& poles) {
    auto const knots = [](std::size_t count) { return knotsFor(static_cast<int>(count)); };
    return {knots(poles.size()),         knots(poles[0].size()),      poles, true, false,
            VORNBSplineNetDef3D::NoPole, VORNBSplineNetDef3D::NoPole, false};
}

// Poles ten apart, (i, j) at (10 i, 10 j, 0).
VORNPolygonNetWeight3D grid(int rows, int columns) {
    VORNPolygonNetWeight3D poles(rows);
    for (int i = 0; i < rows; ++i)
        for (int j = 0; j < columns; ++j) poles[i].emplace_back(VORNPoint3D(10 * i, 10 * j, 0), 2.0);
    return poles;
}

int movedPoles(VORNBSplineNetDef3D const& a, VORNBSplineNetDef3D const& b) {
    int moved = 0;
    for (int i = 0; i < a.uSize(); ++i)
        for (int j = 0; j < a.vSize(); ++j) moved += (a.controlPoint(i, j) - b.controlPoint(i, j)).Length() > 0;
    return moved;
}

TEST(CoincidentPolesTest, RowsAndColumnsOfANetArePulledApart) {
    VORNPolygonNetWeight3D poles = grid(4, 5);
    VORNBSplineNetDef3D const sound = netOf(poles);
    EXPECT_EQ(movedPoles(Gk_SplineUtil::correctSrfCoincidentVertices(sound, 1), sound), 0);

    poles[1][2] = poles[1][1]; // neighbours in a row
    poles[2][4] = poles[3][4]; // and in a column, at its end
    VORNBSplineNetDef3D const given = netOf(poles);
    VORNBSplineNetDef3D const corrected = Gk_SplineUtil::correctSrfCoincidentVertices(given, 1);
    EXPECT_EQ(movedPoles(corrected, given), 2);
    // The run in the row keeps its first pole at y = 10 and moves the second on to 11; the run at
    // the column's end keeps the last at x = 30 and moves the one before back to 29.
    EXPECT_EQ(corrected.controlPoint(1, 2).GetCoords()[1], 11);
    EXPECT_EQ(corrected.controlPoint(2, 4).GetCoords()[0], 29);
    EXPECT_EQ(corrected.controlPoint(1, 2).GetWeight(), 2);
    EXPECT_TRUE(corrected.isUPeriodic() && !corrected.isVPeriodic());
    EXPECT_EQ(corrected.uPole(), VORNBSplineNetDef3D::UnknownPole);

    for (VORNWeightPoint3D& pole : poles[0]) pole = poles[0][0]; // a side that is one point stays one
    // The coinciding poles from above are still in this net, so 0 means that a net with such a
    // side comes back with no pole moved at all.
    EXPECT_EQ(movedPoles(Gk_SplineUtil::correctSrfCoincidentVertices(netOf(poles), 1), netOf(poles)), 0);
}

} // namespace
