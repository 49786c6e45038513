/*
 * Carries a surface's derivative record over to another parametrisation and derives the unit
 * normal from its first derivatives.
 */
#include "platform/framework/geometry/derivatives.h"

#include <cmath>
#include <utility>

void Gk_Flat3::apply(Gk_BiLinMap const& map) {
    if (map.isCross())
        for (int i = 0; i < size_; ++i)
            for (int j = 0; j < i; ++j) std::swap(elem(i, j), elem(j, i));
    // Scales belong to the new directions, hence the swap first; with scales 2 and -1, elem(1, 1)
    // takes -2.
    double const uScale = map.getUMap().scale, vScale = map.getVMap().scale;
    for (int i = 0; i < size_; ++i)
        for (int j = 0; j < size_; ++j)
            if (i + j > 0) elem(i, j).Multiply(std::pow(uScale, i) * std::pow(vScale, j));
    turnedByMap_ = !map.isForward();
}

VORNPoint3D Gk_Flat3::normal() const {
    if (size_ < 2) return {};
    VORNPoint3D const normal = VORNPoint3D::VectorProduct(elem(1, 0), elem(0, 1)).Normalize();
    // Two reversals cancel, so only one flag alone negates.
    return flipped_ != turnedByMap_ ? -normal : normal;
}
