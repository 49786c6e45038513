/*
 * Carries points, parameter ranges, boxes and transforms between the framework and the kernel,
 * through constructors one way and conversion operators the other. Larger types are put together
 * from the smaller ones: a span from two domains, a box from two corner points, a morph from a
 * matrix, a point and a scale. Matrices are transposed on the way in and again on the way out.
 */
#include "foundation/conversions.h"

#include "platform/framework/base/tolerance.h"

Ko_Pt3::Ko_Pt3(QEBposition const& position) : VORNPoint3D(position.x, position.y, position.z) {}
Ko_Pt3::Ko_Pt3(QEBvector const& vector) : VORNPoint3D(vector.x, vector.y, vector.z) {}
Ko_Pt3::Ko_Pt3(VORNWeightPoint3D const& pole) : VORNPoint3D(pole.GetCoords()) {}
Ko_Pt3::operator QEBposition() const { return {(*this)[0], (*this)[1], (*this)[2]}; }
Ko_Pt3::operator QEBvector() const { return {(*this)[0], (*this)[1], (*this)[2]}; }
Ko_Pt3::operator QEBunit_vector() const { return Ko_Vec3(Normalize()); }

Ko_Vec3::Ko_Vec3(QEBvector const& vector) : VORNPoint3D(vector.x, vector.y, vector.z) {}
Ko_Vec3::operator QEBunit_vector() const { return {(*this)[0], (*this)[1], (*this)[2]}; }

Ko_Pt2::Ko_Pt2(QEBpar_pos const& uv) : VORNPoint2D(uv.u, uv.v) {}
Ko_Pt2::operator QEBpar_pos() const { return {(*this)[0], (*this)[1]}; }
Ko_Pt2::operator QEBposition() const { return {(*this)[0], (*this)[1], 0.0}; }

Ko_Vec2::Ko_Vec2(QEBpar_vec const& vector) : VORNPoint2D(vector.du, vector.dv) {}

namespace {

// Tells which ends count, since Ko_Domain passes on both numbers whatever the type. Any type not
// listed becomes unbounded.
Gk_Domain::EndCondn boundedEnds(QEBinterval const& interval) {
    switch (interval.type()) {
    case QEBinterval::bounded: return Gk_Domain::Bounded;
    case QEBinterval::low_only: return Gk_Domain::LowBounded;
    case QEBinterval::high_only: return Gk_Domain::HighBounded;
    default: return Gk_Domain::Unbounded;
    }
}

} // namespace

Ko_Domain::Ko_Domain(QEBinterval const& interval)
    : Gk_Domain(boundedEnds(interval), interval.low(), interval.high(), Gk_Def::FuzzKnot) {}
// An interval from 2 upwards arrives as LowBounded, is not finite, and so goes back as boundless.
// The domain's tolerance is dropped.
Ko_Domain::operator QEBinterval() const {
    return {low(), high(), isFinite() ? QEBinterval::bounded : QEBinterval::boundless};
}

Ko_Span::Ko_Span(QEBpar_box const& box) : Gk_Span(Ko_Domain(box.u_range()), Ko_Domain(box.v_range())) {}

Ko_BiLinMap::Ko_BiLinMap(QEBpar_transf const& transf)
    : Gk_BiLinMap(Gk_LinMapExt(Gk_LinMap(transf.u_scale, transf.u_offset), true),
                  Gk_LinMapExt(Gk_LinMap(transf.v_scale, transf.v_offset), false)) {}
Ko_BiLinMap::operator QEBpar_transf() const {
    Gk_LinMap const& u = getUMap();
    Gk_LinMap const& v = getVMap();
    // Compared exactly: a scale of 1.0000001 is no identity.
    bool const identity = u.scale == 1.0 && v.scale == 1.0 && u.shift == 0.0 && v.shift == 0.0;
    return {identity, u.scale, v.scale, u.shift, v.shift};
}

Ko_Box3::Ko_Box3(QEBbox const& box) : VORNBox3D(Ko_Pt3(box.low()), Ko_Pt3(box.high()), Gk_Def::FuzzKnot) {}
// Only the corners go back, not the tolerance.
Ko_Box3::operator QEBbox() const { return {QEBposition(Ko_Pt3(low())), QEBposition(Ko_Pt3(high()))}; }

namespace {

// The framework's points are columns, the kernel's rows.
VORNAffine3D transposed(QEBmatrix const& matrix) {
    VORNAffine3D affine;
    for (int i = 0; i < 3; ++i) {
        // Row i is the kernel's column i: matrix[0][1] lands in row 1, column 0.
        double const row[] = {matrix[0][i], matrix[1][i], matrix[2][i]};
        affine.SetRow(i, row);
    }
    return affine;
}

QEBmatrix transposed(VORNAffine3D const& affine) {
    auto const at = [&](int row, int column) { return affine.GetElement(row, column); };
    // Lists the affine column by column, which undoes the transposition above.
    return {at(0, 0), at(1, 0), at(2, 0), at(0, 1), at(1, 1), at(2, 1), at(0, 2), at(1, 2), at(2, 2)};
}

} // namespace

Ko_Morph::Ko_Morph(QEBtransf const& transf)
    : VORNMorph3D(transposed(transf.affine()), Ko_Pt3(transf.translation()), transf.scaling()) {}
Ko_Morph::operator QEBtransf() const {
    // The flag after the scale is false only for an identity matrix, as in a pure shift.
    return restore_transf(transposed(GetAffine()), Ko_Pt3(translation()), scaleFactor(), !GetAffine().IsIdentity(), 0,
                          0);
}
