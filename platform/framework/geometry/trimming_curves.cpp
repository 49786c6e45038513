#include "platform/framework/geometry/trimming_curves.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "platform/framework/geometry/curves.h"

namespace {

// Goes down from t to the foot of the perpendicular: Newton on (C(t) - p) . C'(t) = 0, never out of the domain.
struct Descent {
    VORNCurve3D const& curve;
    Gk_Domain const& domain;
    VORNPoint3D const& point;

    double distanceAt(double t) const { return (curve.eval(t) - point).Length(); }

    double from(double t) const {
        double distance = distanceAt(t);
        for (int round = 0; round < 50; ++round) {
            VORNCurveDerivatives3D at(3);
            VORNPoint3D const gap = curve.eval(t, &at) - point;
            double const slope = VORNPoint3D::DotProduct(gap, at.derivative(1));
            double const speed = VORNPoint3D::DotProduct(at.derivative(1), at.derivative(1));
            double const bend = speed + VORNPoint3D::DotProduct(gap, at.derivative(2));
            // Beyond the centre of curvature the bend changes sign and Newton would climb.
            double const step = bend > 0.0 ? -slope / bend : speed > 0.0 ? -slope / speed : 0.0;
            double next = std::clamp(t + step, domain.low(), domain.high());
            double nextDistance = distanceAt(next);
            for (int halving = 0; nextDistance > distance && halving < 30; ++halving) {
                next = 0.5 * (t + next);
                nextDistance = distanceAt(next);
            }
            if (!(nextDistance < distance)) break;
            t = next;
            distance = nextDistance;
        }
        return t;
    }
};

} // namespace

Gk_Ray3 Gk_Arc3::frame(double t) const {
    VORNCurveDerivatives3D at(2);
    VORNPoint3D const position = curve_->eval(t, &at);
    return {position, at.derivative(1)};
}

// A curve may come near a point several times, and a descent finds only the place nearest to its start. So three start,
// at the best of enough samples to tell the bends of any trimming curve apart.
Gk_Ray3 Gk_Arc3::nearest(VORNPoint3D const& point) const {
    struct Sample {
        double distance, t;
    };
    constexpr int count = 100;
    Descent const descent{*curve_, domain_, point};
    std::array<Sample, count> samples;
    for (int i = 0; i < count; ++i) {
        double const t = domain_.locate(i / (count - 1.0));
        samples[i] = {descent.distanceAt(t), t};
    }
    auto const nearer = [](Sample const& a, Sample const& b) { return a.distance < b.distance; };
    std::partial_sort(samples.begin(), samples.begin() + 3, samples.end(), nearer);
    for (int i = 0; i < 3; ++i) {
        double const t = descent.from(samples[i].t);
        samples[i] = {descent.distanceAt(t), t};
    }
    return frame(std::min_element(samples.begin(), samples.begin() + 3, nearer)->t);
}
