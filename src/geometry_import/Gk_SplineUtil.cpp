#include "geometry_import/Gk_SplineUtil.h"

#include <type_traits>

namespace {

enum class Spread { unchanged, corrected, degenerate }; // degenerate: all poles coincide, so there is no way to go

// Pulls runs of coincident poles apart, each towards the next pole after it. The ends of the polygon must stay, so a
// run that holds the last pole is pulled towards the pole before it.
//
// Distances are measured from the first pole of the pair that starts a run. The threshold grows with the run: its
// members will lie that far apart, and the next pole must not end up among them.
template <class PoleAt>
Spread spreadRuns(int count, PoleAt const& pole, double tol) {
    using Pole = std::remove_reference_t<decltype(pole(0))>;
    Spread result = Spread::unchanged;
    for (int i = 0; i < count - 1; ++i) {
        auto const anchor = pole(i).GetCoords();
        auto const joins = [&](int k, int members) { return (pole(k).GetCoords() - anchor).Length() <= tol * members; };
        if (!joins(i + 1, 1)) continue;

        int first = i, end = i + 2;
        while (end < count && joins(end, end - first)) ++end;
        bool const holdsLast = end == count;
        if (holdsLast)
            while (first > 0 && joins(first - 1, end - first)) --first;
        if (holdsLast && first == 0) return Spread::degenerate;

        auto const way = (pole(holdsLast ? first - 1 : end).GetCoords() - anchor).Normalize();
        for (int k = first; k < end; ++k) {
            int const steps = holdsLast ? end - 1 - k : k - first;
            pole(k) = Pole(pole(k).GetCoords() + way * (tol * steps), pole(k).GetWeight());
        }
        result = Spread::corrected;
        i = end - 1;
    }
    return result;
}

template <class Definition>
Definition correctCurve(Definition const& def, double tol) {
    Definition spread = def;
    auto const pole = [&](int i) -> auto& { return spread.controlPoint(i); };
    return spreadRuns(static_cast<int>(def.controlPoints().size()), pole, tol) == Spread::corrected ? spread : def;
}

} // namespace

VORNBSplineDef3D Gk_SplineUtil::correctCrvCoincidentVertices(VORNBSplineDef3D const& def, double tol) {
    return correctCurve(def, tol);
}

VORNBSplineDef2D Gk_SplineUtil::correctCrvCoincidentVertices(VORNBSplineDef2D const& def, double tol) {
    return correctCurve(def, tol);
}

VORNBSplineNetDef3D Gk_SplineUtil::correctSrfCoincidentVertices(VORNBSplineNetDef3D const& def, double tol) {
    if (!def.isDefined()) return def;
    VORNPolygonNetWeight3D net = def.controlNet();
    bool changed = false;
    // A row or column that is one point is a pole of the surface: pulled apart, it would leave a hole.
    auto const passes = [&](int count, auto const& pole) {
        Spread const result = spreadRuns(count, pole, tol);
        changed |= result == Spread::corrected;
        return result != Spread::degenerate;
    };
    for (int i = 0; i < def.uSize(); ++i) {
        auto const inRow = [&](int j) -> auto& { return net[i][j]; };
        if (!passes(def.vSize(), inRow)) return def;
    }
    for (int j = 0; j < def.vSize(); ++j) {
        auto const inColumn = [&](int i) -> auto& { return net[i][j]; };
        if (!passes(def.uSize(), inColumn)) return def;
    }
    if (!changed) return def;
    constexpr auto unknown = VORNBSplineNetDef3D::UnknownPole;
    return {def.uKnots(), def.vKnots(), net, def.isUPeriodic(), def.isVPeriodic(), unknown, unknown, false};
}
