#pragma once

#include <vector>

#include "platform/framework/base/morphs.h"
#include "platform/framework/geometry/knots.h"
#include "platform/framework/geometry/bspline_curves.h"

#pragma GCC visibility push(default)

using VORNPolygonNetWeight3D    = std::vector<VORNPolygonWeight3D>;    // net[i][j]: i counts in u, j in v
using VORNPolynetWeightPoint3D  = VORNPolygonNetWeight3D;

class VORNBSplineDefPolygon3D {                               // owner of the poles
public:
    void Transform(VORNMorph3D const& morph, bool asVector);  // every pole, in place
    VORNPolygonNetWeight3D& controlNet() { return m_net; }
    VORNPolygonNetWeight3D const& controlNet() const { return m_net; }
protected:
    VORNPolygonNetWeight3D m_net;
};

// A B-spline surface as plain data, in the manner of the curves.
class VORNBSplineNetDef3D : public VORNBSplineDefPolygon3D {
public:
    enum Pole : int { NoPole = 0, LowPole = 1, HighPole = 2, BothPoles = 3, UnknownPole = 4 };    // unknown: not looked at

    VORNBSplineNetDef3D() = default;                          // empty
    VORNBSplineNetDef3D(Gk_Partition uKnots, Gk_Partition vKnots,
                        VORNPolygonNetWeight3D net, bool uPeriodic, bool vPeriodic,
                        Pole uPole, Pole vPole, bool unused);
    // Three doubles a pole, u outer, v inner; weights may be null. Everything is copied.
    VORNBSplineNetDef3D(int uDegree, int vDegree, int uCount, int vCount, double const* poles, double const* weights,
                        int uKnotCount, double const* uKnots, int const* uMultiplicities,
                        int vKnotCount, double const* vKnots, int const* vMultiplicities,
                        bool uPeriodic, bool vPeriodic, bool unused);
    VORNBSplineNetDef3D Copy() const { return *this; }

    bool isDefined() const;                                   // has poles, in rows of one length
    int uSize() const { return static_cast<int>(m_net.size()); }                                      // rows of the net
    int vSize() const { return m_net.empty() ? 0 : static_cast<int>(m_net.front().size()); }          // poles in a row
    int uDegree() const { return uKnots_.degree(); }
    int vDegree() const { return vKnots_.degree(); }
    Gk_Partition const& uKnots() const { return uKnots_; }
    Gk_Partition const& vKnots() const { return vKnots_; }
    bool isURational() const;                                 // a weight differs from 1: one set serves both directions
    bool isVRational() const { return isURational(); }
    bool isUPeriodic() const { return uPeriodic_; }
    bool isVPeriodic() const { return vPeriodic_; }
    bool isUClampedEnds() const { return uKnots_.isClamped(); }
    bool isVClampedEnds() const { return vKnots_.isClamped(); }
    Pole uPole() const { return uPole_; }
    Pole vPole() const { return vPole_; }
    VORNWeightPoint3D const& controlPoint(int i, int j) const { return m_net[i][j]; }
private:
    Gk_Partition uKnots_, vKnots_;
    bool uPeriodic_ = false, vPeriodic_ = false;
    Pole uPole_ = UnknownPole, vPole_ = UnknownPole;
};

#pragma GCC visibility pop
