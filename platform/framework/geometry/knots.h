#pragma once

#include <vector>

#include "platform/framework/base/parameters.h"

#pragma GCC visibility push(default)

struct Gk_BreakPt {                           // one distinct knot
  double value = 0.0;
  int multiplicity = 1;
  Gk_BreakPt() = default;
  Gk_BreakPt(double value, int multiplicity);
};

class Gk_Partition {                          // a knot vector
 public:
  Gk_Partition() = default;                   // no knots
  Gk_Partition(int degree, double const* knots, int count, bool clampedStart, double tolerance);
  Gk_Partition(int degree, std::vector<Gk_BreakPt> const& knots);

  int degree() const;
  int count() const;                          // distinct knots
  Gk_BreakPt const& operator[](int i) const;  // ascending
  std::vector<double> knotList(bool clamped = true) const;
  Gk_Domain domain() const;
  bool isClamped() const;                     // both ends have a multiplicity of degree + 1 or more
  void apply(Gk_LinMap const& map);
  void reverse();
};

#pragma GCC visibility pop
