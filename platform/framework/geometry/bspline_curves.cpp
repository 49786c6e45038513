/*
 * Builds curve definitions from plain arrays and changes their parameter. Both array constructors
 * hand the knots to the partition and the poles to one shared template, which tells 2-D from 3-D
 * by the point type.
 */
#include "platform/framework/geometry/bspline_curves.h"

namespace {

template <class Pole>
std::vector<Pole> polesFromArrays(int count, double const* poles, double const* weights) {
    using Point = std::remove_cvref_t<decltype(std::declval<Pole>().GetCoords())>;
    constexpr int dimension = std::is_same_v<Point, VORNPoint3D> ? 3 : 2;
    std::vector<Pole> result;
    // The test on the count matters: a negative one would turn into a huge unsigned size here.
    // Null poles or no count give an empty result.
    if (poles && count > 0) result.reserve(count);
    for (int i = 0; i < count && poles; ++i) {
        Point point;
        for (int k = 0; k < dimension; ++k) point[k] = poles[i * dimension + k];
        // Coordinates are taken as ordinary ones, so the weight does not divide them.
        result.emplace_back(point, weights ? weights[i] : 1.0);
    }
    return result;
}

} // namespace

void VORNBSplineDef::apply(Gk_LinMap map) {
    knots_.apply(map);
    // A negative scale runs the parameter backwards, so the poles change order to stay with their
    // knots.
    if (map.scale < 0.0) reversePoles();
}

VORNBSplineDef3D::VORNBSplineDef3D(int degree, int poleCount, double const* poles, int knotCount, double const* knots,
                                   int const* multiplicities, double const* weights, bool periodic)
    : pole_curve(Gk_Partition::FromArrays(degree, poleCount, knotCount, knots, multiplicities),
                 polesFromArrays<VORNWeightPoint3D>(poleCount, poles, weights), periodic) {}

VORNBSplineDef2D::VORNBSplineDef2D(int degree, int poleCount, double const* poles, int knotCount, double const* knots,
                                   int const* multiplicities, double const* weights, bool periodic)
    : pole_curve(Gk_Partition::FromArrays(degree, poleCount, knotCount, knots, multiplicities),
                 polesFromArrays<VORNWeightPoint2D>(poleCount, poles, weights), periodic) {}
