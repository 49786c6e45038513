/*
 * Checks the arithmetic of points, morphs, linear parameter maps and domains against results
 * worked out by other means. Compositions and inverses are judged by where they carry a point: a
 * composed map must agree with its two halves applied in turn, and an inverse must lead back. The
 * random inputs come from a generator with a fixed seed, so a failing round can be repeated.
 * Domains are tested with tables of values at their ends and on both sides of them.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "platform/framework/base/morphs.h"
#include "platform/framework/base/parameters.h"
#include "tests/support/near_points.h"

namespace {

// Each test makes its own generator with the same seed, so its numbers do not depend on which
// tests ran before.
class Random {
public:
    double number(double size = 10.0) { return std::uniform_real_distribution(-size, size)(engine_); }
    bool flip() { return engine_() & 1; }
    // Braces evaluate their elements from left to right, which fixes the order of the three draws.
    VORNPoint3D point() { return {number(), number(), number()}; }
    VORNMorph3D morph() {
        VORNAffine3D linear;
        for (int row = 0; row < 3; ++row) {
            // Adding 2 keeps the diagonal between 1 and 3 while the other elements stay between -1
            // and 1, which makes a matrix without an inverse unlikely.
            double const values[] = {number(1.0) + 2.0 * (row == 0), number(1.0) + 2.0 * (row == 1),
                                     number(1.0) + 2.0 * (row == 2)};
            linear.SetRow(row, values);
        }
        return {linear, point(), flip() ? 2.5 : 0.4};
    }
    // The scale lies between 1 and 11 in size, so an inverse exists and does not magnify rounding
    // errors. Its sign is drawn too, to include reversed maps.
    Gk_LinMap map() { return {flip() ? 1.0 + std::abs(number()) : -1.0 - std::abs(number()), number()}; }
    // The two flags are opposite, so each map takes a different coordinate; if both took the same
    // one, the pair would have no inverse.
    Gk_BiLinMap biMap() {
        bool const crossed = flip();
        return {{map(), !crossed}, {map(), crossed}};
    }

private:
    std::mt19937 engine_{7};
};

TEST(Points, WorkInPlaceAndByOperators) {
    VORNPoint3D const a(1, 2, 3), b(-4, 5, 0.5);
    expectNear(VORNPoint3D::VectorProduct(a, b), {2 * 0.5 - 3 * 5, 3 * -4 - 1 * 0.5, 1 * 5 - 2 * -4});
    // a - b is (5, -3, 2.5), doubled (10, -6, 5), and less a (9, -8, 2).
    expectNear((a - b) * 2.0 + -a, {9, -8, 2});
    EXPECT_DOUBLE_EQ(VORNPoint3D(2, 3, 6).Length(), 7.0);
    // A vector without length has no direction. It must stay exactly zero instead of being divided
    // by zero.
    expectNear(VORNPoint3D().Normalize(), {0, 0, 0}, 0.0);

    VORNStreamFormatter out;
    VORNPoint2D(1, -2.5).Dump(out);
    EXPECT_EQ(out.text(), "(1, -2.5)");
    // Vectors along an axis are included because a product with one fixed axis would vanish for
    // some of them.
    for (VORNPoint3D const& p : {a, b, VORNPoint3D(0, 0, 2), VORNPoint3D(-1, 0, 0), VORNPoint3D(1, 1, 1)}) {
        EXPECT_NEAR(VORNPoint3D::DotProduct(p.Orthogonalize(), p), 0.0, 1e-14);
        EXPECT_NEAR(p.Orthogonalize().Length(), 1.0, 1e-14);
    }
}

TEST(Morphs, MoveInvertAndCompose) {
    Random random;
    for (int round = 0; round < 100; ++round) {
        VORNMorph3D const first = random.morph(), second = random.morph();
        VORNPoint3D const p = random.point();

        // The scale multiplies the linear part only; the translation is added as it stands.
        VORNPoint3D expected = first.translation();
        for (int row = 0; row < 3; ++row)
            for (int column = 0; column < 3; ++column)
                expected[row] += first.scaleFactor() * first.GetAffine().GetElement(row, column) * p[column];
        VORNPoint3D const moved = VORNPoint3D(p).Transform(first, false);
        expectNear(moved, expected);
        // With true the translation is left out, as suits a direction.
        expectNear(VORNPoint3D(p).Transform(first, true), expected - first.translation());

        VORNMorph3D both, back;
        // The product applies first and then second, not the other way round as in the usual
        // notation for matrices and column vectors.
        ASSERT_EQ(first.Multiply(second, both), VORN_S_OK);
        expectNear(VORNPoint3D(p).Transform(both, false), VORNPoint3D(moved).Transform(second, false), 1e-8);
        ASSERT_EQ(first.Inverse(back), VORN_S_OK);
        expectNear(VORNPoint3D(moved).Transform(back, false), p, 1e-8);
        // Source and result are the same object, so nothing may be overwritten before it has been
        // read.
        ASSERT_EQ(back.Inverse(back), VORN_S_OK); // in place
        expectNear(VORNPoint3D(p).Transform(back, false), moved, 1e-8);
    }
}

TEST(Morphs, RefuseWhatHasNoAnswer) {
    VORNAffine3D flat;
    // The second row is 1.1 times the first, but in rounded decimals: the determinant may come out
    // tiny instead of zero, and the inverse must be refused all the same.
    double const row[] = {1, 2, 3}, sameDirection[] = {1.1, 2.2, 3.3};
    flat.SetRow(0, row);
    flat.SetRow(1, sameDirection);
    VORNMorph3D result(3.0);
    VORNMorph2D plane;
    EXPECT_EQ(VORNMorph3D(flat, {}).Inverse(result), VORN_E_FAIL);
    EXPECT_EQ(VORNMorph3D(0.0).Inverse(result), VORN_E_FAIL);
    EXPECT_EQ(plane.Inverse(result), VORN_E_INVALID_ARGUMENT);
    EXPECT_EQ(result.Multiply(plane, result), VORN_E_INVALID_ARGUMENT);
    // After four refused calls the result must still be the morph it was set up as.
    EXPECT_TRUE(result.isEqual(VORNMorph3D(3.0)));
    EXPECT_FALSE(result.isEqual(plane));
}

TEST(ParameterMaps, InvertComposeAndKeepTheirFlags) {
    Random random;
    for (int round = 0; round < 100; ++round) {
        Gk_LinMap const first = random.map(), second = random.map();
        double const t = random.number();
        Gk_LinMap after = first, before = first;
        // The flag chooses the side: false lets second work on what the map yields, true puts
        // second in front of it.
        after.compose(second, false);
        before.compose(second, true);
        EXPECT_NEAR(after.apply(t), second.apply(first.apply(t)), 1e-9);
        EXPECT_NEAR(before.apply(t), first.apply(second.apply(t)), 1e-9);
        EXPECT_NEAR(first.inverse().apply(first.apply(t)), t, 1e-9);
        EXPECT_EQ(after.isReversed, after.scale < 0.0);
    }
    Gk_LinMap turned;
    turned.reverse();
    EXPECT_EQ(turned.apply(3.0), -3.0);
    // The reversed identity still counts as unit, so isUnit alone does not mean that values pass
    // unchanged.
    EXPECT_TRUE(turned.isUnit && turned.isReversed);
    Gk_LinMap onTop;
    onTop.compose(turned, false);
    EXPECT_TRUE(onTop.isUnit && onTop.isReversed);
    Gk_LinMap flagged;
    flagged.compose({1, 0, false, true}, false); // flags are data: they need not follow from the numbers
    EXPECT_TRUE(!flagged.isUnit && flagged.isReversed);
}

TEST(ParameterMaps, CarryPairsStraightAndCrossed) {
    Random random;
    int crossed = 0;
    for (int round = 0; round < 100; ++round) {
        Gk_BiLinMap const first = random.biMap(), second = random.biMap();
        VORNPoint2D const uv(random.number(), random.number());
        VORNPoint2D const image = first.apply(uv);
        crossed += first.isCross();

        Gk_BiLinMap after = first, before = second;
        after.compose(second, false);
        before.compose(first, true);
        EXPECT_TRUE(after.apply(uv).IsWithinTolerance(second.apply(image), 1e-8));
        EXPECT_TRUE(before.apply(uv).IsWithinTolerance(second.apply(image), 1e-8));
        EXPECT_TRUE(first.inverse().apply(image).IsWithinTolerance(uv, 1e-8));

        // The steps in u and v give the columns of the map, and the sign of their determinant
        // tells whether orientation is kept. Crossing alone turns it: with two positive scales s
        // and t, du = (0, s) and dv = (t, 0) give -s * t.
        VORNPoint2D const du = first.apply(uv + VORNPoint2D(1, 0)) - image,
                          dv = first.apply(uv + VORNPoint2D(0, 1)) - image;
        EXPECT_EQ(first.isForward(), du[0] * dv[1] - du[1] * dv[0] > 0.0);

        double n[6];
        first.GetDoubles(n);
        EXPECT_TRUE(Gk_BiLinMap(n[0], n[1], n[2], n[3], n[4], n[5]).apply(uv).IsWithinTolerance(image, 0.0));

        Gk_Span span({-1, 2, 1e-9}, {3, 7, 1e-9});
        span.apply(first);
        // Two opposite corners are enough, since each coordinate of the image depends on one
        // parameter. A negative scale swaps the ends, hence min and max.
        VORNPoint2D const a = first.apply({-1, 3}), b = first.apply({2, 7});
        EXPECT_TRUE(span.u().isSame({std::min(a[0], b[0]), std::max(a[0], b[0]), 1e-9}, -1.0));
        EXPECT_TRUE(span.v().isSame({std::min(a[1], b[1]), std::max(a[1], b[1]), 1e-9}, -1.0));
    }
    // About half of the 100 draws should be crossed; the bounds make sure that both kinds were
    // really tested.
    EXPECT_GT(crossed, 20);
    EXPECT_LT(crossed, 80);
}

TEST(Domains, NoLimitsAndFlatRangesDiffer) {
    // Two zeros without a kind mean no limits, whereas 5 and 5 make a flat range. A flat range at
    // 0 therefore has to say Bounded.
    Gk_Domain const none(0, 0, 1e-9), flat(Gk_Domain::Bounded, 0, 0, 1e-9), other(5, 5, 1e-9);
    EXPECT_FALSE(none.isFinite());
    EXPECT_TRUE(none.isContained(1e9));
    // The length is 0 without limits as well, so it cannot tell such a domain from a flat one;
    // isFinite can.
    EXPECT_EQ(none.length(), 0.0);
    EXPECT_TRUE(flat.isFinite() && other.isFinite());
    EXPECT_FALSE(flat.isContained(1.0));
}

TEST(Domains, EndsCountWithinTheTolerance) {
    Gk_Domain const domain(1, 3, 0.01);
    struct Row {
        double t;
        bool contained, inside;
    };
    // With a tolerance of 0.01 the domain contains values from about 0.99 to 3.01, but inside
    // means beyond the ends by more than that: 0.995 is contained and not inside, 1.02 is both.
    for (Row const& row : {Row{0.98, false, false}, Row{0.995, true, false}, Row{1, true, false}, Row{1.02, true, true},
                           Row{3.005, true, false}, Row{3.02, false, false}}) {
        EXPECT_EQ(domain.isContained(row.t), row.contained) << row.t;
        EXPECT_EQ(domain.isInside(row.t), row.inside) << row.t;
    }
    Gk_Domain const fromOne(Gk_Domain::LowBounded, 1, 0, 0.01);
    EXPECT_TRUE(fromOne.isContained(domain));
    EXPECT_FALSE(domain.isContained(fromOne));
    EXPECT_FALSE(domain.isInside(domain));
    EXPECT_TRUE(domain.isInside(Gk_Domain(1.5, 2, 0.0)));
    EXPECT_EQ((-fromOne).endCondition(), Gk_Domain::HighBounded);
}

TEST(Domains, IntersectAndWrap) {
    Gk_Domain const domain(1, 3, 1e-9);
    struct Row {
        Gk_Domain other;
        double low, high;
    };
    // Domains that do not meet yield a flat range at the nearer end, not an empty one: 1 to 3 with
    // 5 to 9 gives 3 to 3.
    for (Row const& row : {Row{{2, 9, 0}, 2, 3}, Row{{-2, 9, 0}, 1, 3}, Row{{5, 9, 0}, 3, 3}, Row{{-5, 0.5, 0}, 1, 1},
                           Row{Gk_Domain(), 1, 3}}) {
        Gk_Domain const common = domain.intersection(row.other);
        EXPECT_EQ(common.low(), row.low);
        EXPECT_EQ(common.high(), row.high);
        EXPECT_TRUE(common.isFinite());
    }
    EXPECT_EQ(Gk_Domain().intersection(domain).high(), 3.0);

    Gk_Domain const turn(0, 2 * M_PI, 1e-9);
    EXPECT_NEAR(turn.principalParam(-0.5), 2 * M_PI - 0.5, 1e-12);
    EXPECT_NEAR(turn.principalParam(1 + 6 * M_PI), 1.0, 1e-12);
    // The upper end stays where it is and does not wrap to 0, although -0.5 and 1 + 6 * pi are
    // brought back by whole turns.
    EXPECT_EQ(turn.principalParam(2 * M_PI), 2 * M_PI);
    EXPECT_EQ(Gk_Domain().principalParam(42.0), 42.0);
}

} // namespace
