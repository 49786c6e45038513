#pragma once

#include "platform/framework/geometry/bspline_curves.h"
#include "platform/framework/geometry/bspline_nets.h"

#pragma GCC visibility push(default)

// Splines as the plain arrays in which geometry exporters hand them out: distinct knots with their multiplicities, poles
// in ordinary coordinates, weights only for a rational one. Each array is given back with take_back. A net with poles must
// be defined: rows of different lengths fit into no array.
namespace framework_detail {
void hand_out(VORNBSplineDef3D const& spline, int& degree, int& poleCount, double*& poles,
              int& knotCount, double*& knots, int*& multiplicities, double*& weights);
void hand_out(VORNBSplineDef2D const& spline, int& degree, int& poleCount, double*& poles,
              int& knotCount, double*& knots, int*& multiplicities, double*& weights);
void hand_out(VORNBSplineNetDef3D const& net, int& uDegree, int& vDegree, int& uCount, int& vCount,
              double*& poles, double*& weights, int& uKnotCount, double*& uKnots, int*& uMultiplicities,
              int& vKnotCount, double*& vKnots, int*& vMultiplicities);

template <class T> void take_back(T*& array) {                // null is fine
    delete[] array;
    array = nullptr;
}
}

#pragma GCC visibility pop
