#pragma once

#include <utility>
#include <vector>

#include "platform/framework/base/parameters.h"

#pragma GCC visibility push(default)

struct Gk_BreakPt {                                           // one distinct knot
    double value = 0.0;
    int multiplicity = 1;
    Gk_BreakPt() = default;
    Gk_BreakPt(double value, int multiplicity) : value(value), multiplicity(multiplicity) {}
};

class Gk_Partition {                                          // a knot vector
public:
    Gk_Partition() = default;                                 // no knots
    // From a full list of poles + degree + 1 values. Values within the tolerance of the first of their run are one
    // knot, up to degree + 1 of them; with clampedStart the first degree + 1 values are one whatever their distance.
    Gk_Partition(int degree, double const* knots, int count, bool clampedStart, double tolerance);
    Gk_Partition(int degree, std::vector<Gk_BreakPt> knots) : degree_(degree), knots_(std::move(knots)) {}
    // From foreign arrays: a multiplicity below 1 drops its knot, one that no curve of so many poles can have is cut.
    static Gk_Partition FromArrays(int degree, int poleCount, int count, double const* knots, int const* multiplicities);

    int degree() const { return degree_; }
    int count() const { return static_cast<int>(knots_.size()); }                   // distinct knots
    Gk_BreakPt const& operator[](int i) const { return knots_[i]; }                 // ascending
    std::vector<double> knotList(bool clamped = true) const;  // each as often as its multiplicity, for either flag
    Gk_Domain domain() const;                                 // where the curve is defined, clamped or not
    bool isClamped() const;                                   // both ends have a multiplicity of degree + 1 or more
    void apply(Gk_LinMap const& map);                         // each knot becomes the parameter that map sends to it
    void reverse();                                           // [a, b] becomes [-b, -a]
private:
    int degree_ = 0;
    std::vector<Gk_BreakPt> knots_;
};

#pragma GCC visibility pop
