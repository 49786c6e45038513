#pragma once

#include <vector>

#include "platform/framework/base/parameters.h"
#include "platform/framework/geometry/bspline_curves.h"
#include "platform/framework/geometry/bspline_nets.h"

#pragma GCC visibility push(default)

// Utilities on B-spline definitions, in place unless they return something.
//
// A joint is an inner knot of multiplicity `degree`. It is G1 when both legs of the polygon at its pole point the same
// way: the sine of the angle between them is at most the tolerance. A seam is the same question for the first and the
// last leg, of which short ones may lean by what six digits leave open. In a net, every row or column must pass, except
// tiny ones at a seam, whose digits may turn them anywhere. Definitions whose counts do not fit are left alone and count
// as smooth.
//
// makeG1 keeps smooth joints as they are, bit for bit, and rounds the others off; nowhere does the shape move farther
// than the tolerance. Cusps stay, and so does what has degree 1.
class VORNBSplineDiscUtil3D {
public:
    VORNBSplineDiscUtil3D(VORNBSplineDef3D* curve, double tolerance) : curve_(curve), tolerance_(tolerance) {}
    bool isG1AtAllKnotDegreeMultiplicities() const;
    bool isG1AtSeam() const;
    void makeG1();                                            // may add poles
private:
    VORNBSplineDef3D* curve_;
    double tolerance_;
};
class Gk_BSplNetDiscUtil {
public:
    Gk_BSplNetDiscUtil(VORNBSplineNetDef3D* net, double tolerance) : net_(net), tolerance_(tolerance) {}
    bool isG1AtUSeam() const;
    bool isG1AtVSeam() const;
    void makeG1();                                            // in both directions
private:
    VORNBSplineNetDef3D* net_;
    double tolerance_;
};

class VORNBSplineSplitUtilWeight2D {
public:
    explicit VORNBSplineSplitUtilWeight2D(VORNBSpline2D const& curve) : curve_(curve) {}
    // The piece over the domain, as far as the curve goes: the same parameters, clamped ends. Empty outside the curve.
    VORNBSpline2D subset(Gk_Domain const& domain) const;
private:
    VORNBSpline2D curve_;
};

struct Gk_PolygonUtil {
    static bool checkCrossRationality(VORNPolygonNetWeight3D const& net);    // any two weights of the net differ
};
struct VORNPolynetUtil {
    static void collapseUPlgn(VORNPolygonNetWeight3D& net, int row);       // all of net[row][*] at its first point
    static void collapseVPlgn(VORNPolygonNetWeight3D& net, int column);    // all of net[*][column] at its first point
    static void snapUplgn(VORNPolygonNetWeight3D& net, int rows = 1);      // the last rows become the first ones
    static void snapVplgn(VORNPolygonNetWeight3D& net, int columns = 1);   // the last columns become the first ones
};

namespace framework_detail {
// The poles of a curve, or of one direction of a net with a whole row as its pole: the one place that inserts knots.
struct pole_rows {
    int degree = 0;
    std::vector<double> knots;                                // full list
    int width = 1;                                            // doubles a pole
    std::vector<std::vector<double>> rows;                    // homogeneous: coordinates times weight, then the weight
    int count() const { return static_cast<int>(rows.size()); }
    bool fits() const;                                        // counts belong together, knots are in order
    std::vector<double> between(int i, int j, double part) const;       // of the way from row i to row j
    void insert(double knot, int times);                      // exact; up to multiplicity degree
    void clampTo(double low, double high);                    // multiplicity degree + 1 at both, the rest dropped
};
}

#pragma GCC visibility pop
