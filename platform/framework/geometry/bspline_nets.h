#pragma once

#include <vector>

#include "platform/framework/base/morphs.h"
#include "platform/framework/geometry/knots.h"
#include "platform/framework/geometry/bspline_curves.h"

#pragma GCC visibility push(default)

using VORNPolygonNetWeight3D    = std::vector<VORNPolygonWeight3D>;    // net[i][j]: i counts in u, j in v
using VORNPolynetWeightPoint3D  = VORNPolygonNetWeight3D;

class VORNBSplineDefPolygon3D {               // owner of the poles
 public:
  void Transform(VORNMorph3D const& morph, bool asVector);            // every pole, in place
  VORNPolygonNetWeight3D& controlNet();
  VORNPolygonNetWeight3D const& controlNet() const;
 protected:
  VORNPolygonNetWeight3D m_net;
};

class VORNBSplineNetDef3D : public VORNBSplineDefPolygon3D {
 public:
  enum Pole : int { NoPole = 0, LowPole = 1, HighPole = 2, BothPoles = 3, UnknownPole = 4 };

  VORNBSplineNetDef3D() = default;            // empty
  VORNBSplineNetDef3D(Gk_Partition const& uKnots, Gk_Partition const& vKnots,
                      VORNPolygonNetWeight3D const& net, bool uPeriodic, bool vPeriodic,
                      Pole uPole, Pole vPole, bool unused);
  VORNBSplineNetDef3D(int uDegree, int vDegree, int uCount, int vCount, double const* poles, double const* weights,
                      int uKnotCount, double const* uKnots, int const* uMultiplicities,
                      int vKnotCount, double const* vKnots, int const* vMultiplicities,
                      bool uPeriodic, bool vPeriodic, bool unused);
  VORNBSplineNetDef3D Copy() const;

  bool isDefined() const;
  int uSize() const;                          // poles in u: rows of the net
  int vSize() const;                          // poles in a row; 0 for an empty net
  int uDegree() const;
  int vDegree() const;
  Gk_Partition const& uKnots() const;
  Gk_Partition const& vKnots() const;
  bool isURational() const;
  bool isVRational() const;
  bool isUPeriodic() const;
  bool isVPeriodic() const;
  bool isUClampedEnds() const;
  bool isVClampedEnds() const;
  Pole uPole() const;
  Pole vPole() const;
  VORNWeightPoint3D const& controlPoint(int i, int j) const;
};

#pragma GCC visibility pop
