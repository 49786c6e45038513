/*
 * Fills, moves and examines the pole net of a surface definition. The poles sit in a base class as
 * rows in u, each holding its poles in v, and the checks at the end walk those rows afresh on each
 * call, so edits made through the open net count at once.
 */
#include "platform/framework/geometry/bspline_nets.h"

#include <algorithm>
#include <utility>

void VORNBSplineDefPolygon3D::Transform(VORNMorph3D const& morph, bool asVector) {
    // Weights stay as they are, since the coordinates are not multiplied by them.
    for (VORNPolygonWeight3D& row : m_net)
        for (VORNWeightPoint3D& pole : row)
            pole = {VORNPoint3D(pole.GetCoords()).Transform(morph, asVector), pole.GetWeight()};
}

VORNBSplineNetDef3D::VORNBSplineNetDef3D(Gk_Partition uKnots, Gk_Partition vKnots, VORNPolygonNetWeight3D net,
                                         bool uPeriodic, bool vPeriodic, Pole uPole, Pole vPole, bool)
    : uKnots_(std::move(uKnots)), vKnots_(std::move(vKnots)), uPeriodic_(uPeriodic), vPeriodic_(vPeriodic),
      uPole_(uPole), vPole_(vPole) {
    m_net = std::move(net);
}

VORNBSplineNetDef3D::VORNBSplineNetDef3D(int uDegree, int vDegree, int uCount, int vCount, double const* poles,
                                         double const* weights, int uKnotCount, double const* uKnots,
                                         int const* uMultiplicities, int vKnotCount, double const* vKnots,
                                         int const* vMultiplicities, bool uPeriodic, bool vPeriodic, bool)
    : uKnots_(Gk_Partition::FromArrays(uDegree, uCount, uKnotCount, uKnots, uMultiplicities)),
      vKnots_(Gk_Partition::FromArrays(vDegree, vCount, vKnotCount, vKnots, vMultiplicities)), uPeriodic_(uPeriodic),
      vPeriodic_(vPeriodic) {
    // Leaves the net empty but the knots set, so isDefined() is false.
    if (!poles || uCount < 1 || vCount < 1) return;
    m_net.resize(uCount);
    for (VORNPolygonWeight3D& row : m_net) {
        row.reserve(vCount);
        // Both pointers run on from row to row: with vCount 4, pole (2, 1) has index 9 and reads
        // doubles 27 to 29.
        for (int j = 0; j < vCount; ++j, poles += 3)
            row.emplace_back(VORNPoint3D(poles[0], poles[1], poles[2]), weights ? *weights++ : 1.0);
    }
}

bool VORNBSplineNetDef3D::isDefined() const {
    // The size test comes first because all_of is true for an empty net.
    return vSize() > 0 && std::all_of(m_net.begin(), m_net.end(), [this](VORNPolygonWeight3D const& row) {
               return row.size() == m_net.front().size();
           });
}

// Compares exactly, so equal weights of 2 throughout still count as rational.
bool VORNBSplineNetDef3D::isURational() const {
    return std::any_of(m_net.begin(), m_net.end(), [](VORNPolygonWeight3D const& row) {
        return std::any_of(row.begin(), row.end(),
                           [](VORNWeightPoint3D const& pole) { return pole.GetWeight() != 1.0; });
    });
}
