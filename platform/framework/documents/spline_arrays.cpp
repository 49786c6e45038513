/*
 * Copies spline definitions into plain arrays made with new[], which the caller then owns. Small
 * holders for knots and poles allocate and fill their arrays first; only then are the caller's
 * references written and the arrays released to them. If an allocation throws, the holders free
 * what they have and the caller's variables stay as they were. Curves of both dimensions share one
 * template, while a net combines two knot holders with one pole holder.
 */
#include "platform/framework/documents/spline_arrays.h"

#include <memory>

namespace framework_detail {

namespace {

// Nothing reaches the caller before the last allocation has succeeded.
struct KnotArrays {
    explicit KnotArrays(Gk_Partition const& knots)
        : count(knots.count()), values(new double[count]), multiplicities(new int[count]) {
        for (int i = 0; i < count; ++i) {
            values[i] = knots[i].value;
            multiplicities[i] = knots[i].multiplicity;
        }
    }
    void release(int& toCount, double*& toValues, int*& toMultiplicities) {
        toCount = count;
        toValues = values.release();
        toMultiplicities = multiplicities.release();
    }
    // Must stay declared before the arrays: members are initialised in this order, and both
    // allocations read it.
    int count;
    std::unique_ptr<double[]> values;
    std::unique_ptr<int[]> multiplicities;
};

template <int dimension>
struct PoleArrays {
    // Without weights the pointer stays null, and null is what the receiver gets for a spline that
    // is not rational.
    PoleArrays(int count, bool rational)
        : coordinates(new double[count * dimension]), weights(rational ? new double[count] : nullptr) {}
    template <class Pole>
    void add(Pole const& pole) {
        // Poles lie packed: in 3-D the pole with index 2 fills doubles 6 to 8.
        for (int k = 0; k < dimension; ++k) coordinates[filled * dimension + k] = pole.GetCoords()[k];
        if (weights) weights[filled] = pole.GetWeight();
        ++filled;
    }
    void release(double*& toCoordinates, double*& toWeights) {
        toCoordinates = coordinates.release();
        toWeights = weights.release();
    }
    std::unique_ptr<double[]> coordinates, weights;
    int filled = 0;
};

template <int dimension, class Spline>
void handOutCurve(Spline const& spline, int& degree, int& poleCount, double*& poles, int& knotCount, double*& knots,
                  int*& multiplicities, double*& weights) {
    int const count = static_cast<int>(spline.controlPoints().size());
    KnotArrays knotArrays(spline.knots());
    PoleArrays<dimension> poleArrays(count, spline.isRational());
    for (auto const& pole : spline.controlPoints()) poleArrays.add(pole);
    // From here on nothing allocates, so the outputs are written all together or not at all.
    degree = spline.degree();
    poleCount = count;
    knotArrays.release(knotCount, knots, multiplicities);
    poleArrays.release(poles, weights);
}

} // namespace

void hand_out(VORNBSplineDef3D const& spline, int& degree, int& poleCount, double*& poles, int& knotCount,
              double*& knots, int*& multiplicities, double*& weights) {
    handOutCurve<3>(spline, degree, poleCount, poles, knotCount, knots, multiplicities, weights);
}

void hand_out(VORNBSplineDef2D const& spline, int& degree, int& poleCount, double*& poles, int& knotCount,
              double*& knots, int*& multiplicities, double*& weights) {
    handOutCurve<2>(spline, degree, poleCount, poles, knotCount, knots, multiplicities, weights);
}

void hand_out(VORNBSplineNetDef3D const& net, int& uDegree, int& vDegree, int& uCount, int& vCount, double*& poles,
              double*& weights, int& uKnotCount, double*& uKnots, int*& uMultiplicities, int& vKnotCount,
              double*& vKnots, int*& vMultiplicities) {
    KnotArrays uArrays(net.uKnots()), vArrays(net.vKnots());
    PoleArrays<3> poleArrays(net.uSize() * net.vSize(), net.isURational());
    // The inner loop runs in v: in a net of 2 by 3 poles, pole (1, 2) gets index 1 * 3 + 2 = 5,
    // and its coordinates start at double 15.
    for (int i = 0; i < net.uSize(); ++i)
        for (int j = 0; j < net.vSize(); ++j) poleArrays.add(net.controlPoint(i, j));
    uDegree = net.uDegree();
    vDegree = net.vDegree();
    uCount = net.uSize();
    vCount = net.vSize();
    uArrays.release(uKnotCount, uKnots, uMultiplicities);
    vArrays.release(vKnotCount, vKnots, vMultiplicities);
    poleArrays.release(poles, weights);
}

} // namespace framework_detail
