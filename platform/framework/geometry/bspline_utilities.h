#pragma once

#include <vector>

#include "platform/framework/base/parameters.h"
#include "platform/framework/geometry/bspline_curves.h"
#include "platform/framework/geometry/bspline_nets.h"

#pragma GCC visibility push(default)

class VORNBSplineDiscUtil3D {
public:
    VORNBSplineDiscUtil3D(VORNBSplineDef3D* curve, double tolerance);
    bool isG1AtAllKnotDegreeMultiplicities() const;
    bool isG1AtSeam() const;
    void makeG1();
};
class Gk_BSplNetDiscUtil {
public:
    Gk_BSplNetDiscUtil(VORNBSplineNetDef3D* net, double tolerance);
    bool isG1AtUSeam() const;
    bool isG1AtVSeam() const;
    void makeG1();
};
class VORNBSplineSplitUtilWeight2D {
public:
    explicit VORNBSplineSplitUtilWeight2D(VORNBSpline2D const& curve);
    VORNBSpline2D subset(Gk_Domain const& domain) const;
};
struct Gk_PolygonUtil {
    static bool checkCrossRationality(VORNPolygonNetWeight3D const& net);
};
struct VORNPolynetUtil {
    static void collapseUPlgn(VORNPolygonNetWeight3D& net, int row);       // net[row][*]
    static void collapseVPlgn(VORNPolygonNetWeight3D& net, int column);    // net[*][column]
    static void snapUplgn(VORNPolygonNetWeight3D& net);
    static void snapVplgn(VORNPolygonNetWeight3D& net);
};

namespace detail {
struct pole_rows {                            // the one place that inserts knots
    int degree;
    std::vector<double> knots;                  // full list
    int width;                                  // doubles a pole
    std::vector<double> rows;                   // homogeneous: coordinates times weight, then the weight
    void insert(double knot, int times);        // exact (Boehm)
    void clampTo(double low, double high);      // insert to multiplicity degree + 1 at both, drop the rest
};
}

#pragma GCC visibility pop
