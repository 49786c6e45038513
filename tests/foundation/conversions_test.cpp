/*
 * Takes transformations, intervals, parameter maps, points and boxes through the conversion types
 * and compares numbers exactly, save for the moved point, where rounding may differ.
 */
#include <gtest/gtest.h>

#include "foundation/conversions.h"
#include "platform/framework/base/tolerance.h"

TEST(ConversionsTest, TransformationsGoThereAndBackTransposed) {
    QEBtransf const kernel(QEBmatrix(1, 2, 3, 4, 5, 6, 7, 8, 10), QEBvector(1, 2, 3), 2.0, 1, 0, 0);
    Ko_Morph const morph(kernel);
    // The kernel multiplies a point from the left, as a row, so its element (1, 0), a 4, is (0, 1)
    // here.
    EXPECT_EQ(morph.GetAffine().GetElement(0, 1), 4.0);
    QEBtransf const back = morph;
    for (int i = 0; i < 9; ++i) EXPECT_EQ(back.affine()[i / 3][i % 3], kernel.affine()[i / 3][i % 3]);
    EXPECT_EQ(back.scaling(), 2.0);
    EXPECT_EQ(back.rotate(), 1);

    // Both sides move a point to the same place.
    VORNPoint3D point(1, -1, 0.5);
    QEBposition const moved = QEBposition(1, -1, 0.5) * kernel;
    point.Transform(morph, false);
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(point[i], moved[i], 1e-12);
}

TEST(ConversionsTest, IntervalsBecomeDomains) {
    struct {
        int type;
        Gk_Domain::EndCondn ends;
        // A half-bounded interval doesn't survive the way back: it returns as boundless, though
        // both numbers are kept.
        int back;
    } const cases[] = {
        {QEBinterval::bounded, Gk_Domain::Bounded, QEBinterval::bounded},
        {QEBinterval::low_only, Gk_Domain::LowBounded, QEBinterval::boundless},
        {QEBinterval::high_only, Gk_Domain::HighBounded, QEBinterval::boundless},
        {QEBinterval::boundless, Gk_Domain::Unbounded, QEBinterval::boundless},
    };
    for (auto const& each : cases) {
        Ko_Domain const domain(QEBinterval(-1.0, 2.0, each.type));
        EXPECT_EQ(domain.endCondition(), each.ends);
        EXPECT_EQ(domain.tolerance(), Gk_Def::FuzzKnot);
        QEBinterval const back = domain;
        EXPECT_EQ(back.type(), each.back);
        EXPECT_EQ(back.low(), -1.0);
        EXPECT_EQ(back.high(), 2.0);
    }
}

TEST(ConversionsTest, ParameterMapsKnowTheIdentityExactly) {
    // The flag passed in is 0, yet these numbers are the identity, so it comes out as 1. It is
    // worked out anew and without a tolerance: being 1e-15 off is enough to lose it.
    EXPECT_EQ(QEBpar_transf(Ko_BiLinMap(QEBpar_transf(0, 1, 1, 0, 0))).identity, 1);
    for (QEBpar_transf const& other : {QEBpar_transf(1, 1 + 1e-15, 1, 0, 0), QEBpar_transf(1, 1, 1 + 1e-15, 0, 0),
                                       QEBpar_transf(1, 1, 1, 1e-15, 0), QEBpar_transf(1, 1, 1, 0, 1e-15)})
        EXPECT_EQ(QEBpar_transf(Ko_BiLinMap(other)).identity, 0);
    Gk_BiLinMap const crossed(Gk_LinMapExt(Gk_LinMap(2, 3), false), Gk_LinMapExt(Gk_LinMap(4, 5), true));
    QEBpar_transf const kernel = Ko_BiLinMap(crossed);
    // The map marked true gives u and the other gives v, so u_scale is 4 and v_offset 3.
    EXPECT_EQ(kernel.u_scale, 4.0);
    EXPECT_EQ(kernel.v_offset, 3.0);
}

TEST(ConversionsTest, PointsAndBoxesKeepTheirNumbers) {
    EXPECT_EQ(QEBunit_vector(Ko_Pt3(VORNPoint3D(2, 0, 0))).x, 1.0);
    // A point of the plane has no z and gets 0.
    EXPECT_EQ(QEBposition(Ko_Pt2(VORNPoint2D(1, 2))).z, 0.0);
    QEBbox const box = Ko_Box3(QEBbox(QEBposition(-1, 0, 1), QEBposition(2, 3, 4)));
    EXPECT_EQ(box.low().x, -1.0);
    EXPECT_EQ(box.high().z, 4.0);
}
