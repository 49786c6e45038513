#include "platform/framework/geometry/bspline_utilities.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <span>

#include "platform/framework/base/tolerance.h"

namespace framework_detail {

bool pole_rows::fits() const {
    return degree >= 1 && count() > degree && knots.size() == static_cast<std::size_t>(count() + degree + 1) &&
           std::is_sorted(knots.begin(), knots.end()) &&
           std::all_of(knots.begin(), knots.end(), [](double knot) { return std::isfinite(knot); });
}

std::vector<double> pole_rows::between(int i, int j, double part) const {
    std::vector<double> row(width);
    for (int k = 0; k < width; ++k) row[k] = std::lerp(rows[i][k], rows[j][k], part);
    return row;
}

void pole_rows::insert(double knot, int times) {
    for (; times > 0; --times) {
        auto const [first, last] = std::equal_range(knots.begin(), knots.end(), knot);
        int const multiplicity = static_cast<int>(last - first);
        if (multiplicity >= degree) return;
        int const span = static_cast<int>(last - knots.begin()) - 1;

        // Poles span - degree + 1 to span - multiplicity move between their old neighbours; one more than before.
        std::vector<std::vector<double>> moved;
        for (int i = span - degree + 1; i <= span - multiplicity; ++i)
            moved.push_back(between(i - 1, i, (knot - knots[i]) / (knots[i + degree] - knots[i])));
        auto const replaced = rows.begin() + (span - degree + 1);
        auto const place = rows.erase(replaced, replaced + (degree - 1 - multiplicity));
        rows.insert(place, std::make_move_iterator(moved.begin()), std::make_move_iterator(moved.end()));
        knots.insert(knots.begin() + span + 1, knot);
    }
}

void pole_rows::clampTo(double low, double high) {
    insert(low, degree);
    insert(high, degree);
    // With multiplicity `degree` the curve passes through a pole there: cut the polygon at those two.
    int const lastLow = static_cast<int>(std::upper_bound(knots.begin(), knots.end(), low) - knots.begin()) - 1;
    int const firstHigh = static_cast<int>(std::lower_bound(knots.begin(), knots.end(), high) - knots.begin());
    rows = std::vector<std::vector<double>>(rows.begin() + (lastLow - degree), rows.begin() + firstHigh);
    std::vector<double> kept(degree + 1, low);
    kept.insert(kept.end(), knots.begin() + lastLow + 1, knots.begin() + firstHigh);
    kept.insert(kept.end(), degree + 1, high);
    knots = std::move(kept);
}

} // namespace framework_detail

namespace {

using framework_detail::pole_rows;

template <int dimension, class Pole>
void append(std::vector<double>& rows, Pole const& pole) {
    for (int k = 0; k < dimension; ++k) rows.push_back(pole.GetCoords()[k] * pole.GetWeight());
    rows.push_back(pole.GetWeight());
}

template <class Pole, int dimension>
Pole poleAt(double const* numbers) {
    typename std::remove_cvref_t<decltype(std::declval<Pole>().GetCoords())> point;
    for (int k = 0; k < dimension; ++k) point[k] = numbers[k];
    return {point, numbers[dimension], false};
}

template <int dimension, class Spline>
pole_rows rowsOf(Spline const& spline) {
    pole_rows rows{spline.degree(), spline.knots().knotList(), dimension + 1, {}};
    rows.rows.reserve(spline.controlPoints().size());
    for (auto const& pole : spline.controlPoints()) {
        rows.rows.emplace_back().reserve(rows.width);
        append<dimension>(rows.rows.back(), pole);
    }
    return rows;
}

template <int dimension, class Spline>
Spline splineOf(pole_rows const& rows, bool periodic) {
    using Pole = std::remove_cvref_t<decltype(std::declval<Spline>().controlPoint(0))>;
    std::vector<Pole> poles;
    for (int i = 0; i < rows.count(); ++i) poles.push_back(poleAt<Pole, dimension>(rows.rows[i].data()));
    Gk_Partition const knots(rows.degree, rows.knots.data(), static_cast<int>(rows.knots.size()), false, 0.0);
    return Spline(knots, poles, periodic);
}

constexpr int poleSize = 4; // of a point in space: three coordinates and the weight

// One direction of a net. In v the net is transposed, so that both directions look alike.
pole_rows rowsOf(VORNBSplineNetDef3D const& net, bool inU) {
    if (!net.isDefined()) return {}; // fits nothing
    Gk_Partition const& knots = inU ? net.uKnots() : net.vKnots();
    int const count = inU ? net.uSize() : net.vSize(), across = inU ? net.vSize() : net.uSize();
    pole_rows rows{knots.degree(), knots.knotList(), across * poleSize, {}};
    rows.rows.resize(count);
    for (int i = 0; i < count; ++i) {
        rows.rows[i].reserve(rows.width);
        for (int j = 0; j < across; ++j) append<3>(rows.rows[i], inU ? net.controlPoint(i, j) : net.controlPoint(j, i));
    }
    return rows;
}

VORNBSplineNetDef3D withRows(VORNBSplineNetDef3D const& net, pole_rows const& rows, bool inU) {
    int const across = rows.width / poleSize;
    VORNPolygonNetWeight3D poles(inU ? rows.count() : across, VORNPolygonWeight3D(inU ? across : rows.count()));
    for (int i = 0; i < rows.count(); ++i)
        for (int j = 0; j < across; ++j)
            (inU ? poles[i][j] : poles[j][i]) = poleAt<VORNWeightPoint3D, 3>(&rows.rows[i][j * poleSize]);
    Gk_Partition const knots(rows.degree, rows.knots.data(), static_cast<int>(rows.knots.size()), false, 0.0);
    return {inU ? knots : net.uKnots(),
            inU ? net.vKnots() : knots,
            poles,
            net.isUPeriodic(),
            net.isVPeriodic(),
            net.uPole(),
            net.vPole(),
            false};
}

// The polygon that runs through one place of every row. A curve has one, a net as many as it is wide.
class Polygon {
public:
    Polygon(pole_rows const& rows, int place) : rows_(rows), place_(place) {}
    int count() const { return rows_.count(); }
    VORNPoint3D operator[](int i) const {
        return poleAt<VORNWeightPoint3D, 3>(&rows_.rows[i][place_ * poleSize]).GetCoords();
    }
    double weight(int i) const { return rows_.rows[i][place_ * poleSize + poleSize - 1]; }
    // From pole i towards the next one, in steps of 1 or -1, that lies elsewhere; null when none does.
    VORNPoint3D leg(int i, int step) const {
        VORNPoint3D const start = (*this)[i];
        for (i += step; i >= 0 && i < count(); i += step) {
            VORNPoint3D const leg = (*this)[i] - start;
            if (leg.Length() > 0.0) return leg;
        }
        return {};
    }

private:
    pole_rows const& rows_;
    int place_;
};

bool sameDirection(VORNPoint3D const& a, VORNPoint3D const& b, double tolerance) {
    double const lengths = a.Length() * b.Length();
    if (lengths == 0.0) return true; // all poles in one place: nothing to smooth
    return VORNPoint3D::DotProduct(a, b) > 0.0 && VORNPoint3D::VectorProduct(a, b).Length() <= tolerance * lengths;
}

bool isSmoothAt(Polygon const& polygon, int joint, double tolerance) {
    return sameDirection(-polygon.leg(joint, -1), polygon.leg(joint, 1), tolerance);
}

// A joint: the index of its last knot, which is also the number of its pole plus the degree.
std::vector<int> jointsOf(pole_rows const& rows) {
    std::vector<int> joints;
    for (int i = rows.degree + 1; i < rows.count();) {
        int const last = static_cast<int>(std::upper_bound(rows.knots.begin() + i, rows.knots.end(), rows.knots[i]) -
                                          rows.knots.begin()) -
                         1;
        if (last - i + 1 == rows.degree && last < rows.count()) joints.push_back(last);
        i = last + 1;
    }
    return joints;
}

bool isSmoothAtJoints(pole_rows const& rows, double tolerance) {
    if (!rows.fits()) return true;
    for (int const joint : jointsOf(rows))
        for (int place = 0; place < rows.width / poleSize; ++place)
            if (!isSmoothAt(Polygon(rows, place), joint - rows.degree, tolerance)) return false;
    return true;
}

// Few digits turn a short leg by more than any tolerance says. By how much, the place where it starts tells.
double leanOf(VORNPoint3D const& start, VORNPoint3D const& back, VORNPoint3D const& ahead) {
    constexpr double sixDigits = 1e-5;
    double const leg = std::min(back.Length(), ahead.Length());
    return sixDigits * std::max({std::abs(start[0]), std::abs(start[1]), std::abs(start[2])}) / leg;
}

// A polygon so small that its digits may turn it farther than any smooth seam, as beside an apex, is asked last.
bool isSmoothAtSeam(pole_rows const& rows, double tolerance) {
    if (!rows.fits()) return true;
    constexpr double most = 0.05; // more is a crease
    bool isTold = false, isTinyCreased = false;
    for (int place = 0; place < rows.width / poleSize; ++place) {
        Polygon const polygon(rows, place);
        int const last = polygon.count() - 1;
        if (!polygon[0].IsWithinTolerance(polygon[last], Gk_Def::FuzzSnap)) return false;
        VORNPoint3D const back = -polygon.leg(last, -1), ahead = polygon.leg(0, 1);
        double const lean = leanOf(polygon[0], back, ahead);
        bool const isCreased = !sameDirection(back, ahead, tolerance + std::min(lean, most));
        if (lean < most && isCreased) return false;
        isTold |= lean < most;
        isTinyCreased |= isCreased;
    }
    return isTold || !isTinyCreased;
}

// The fraction of both spans beside the joint at which new knots let its pole move to `target` without moving the shape
// farther than the tolerance. 1 when that needs no knots.
double fractionFor(pole_rows const& rows, int place, int joint, double const* target, double tolerance) {
    Polygon const polygon(rows, place);
    double const weight = polygon.weight(joint), newWeight = target[poleSize - 1];
    // A new weight draws every point beside the joint towards the pole or lets it go.
    double reach = 0.0;
    for (int i = std::max(joint - rows.degree, 0); i <= std::min(joint + rows.degree, polygon.count() - 1); ++i)
        reach = std::max(reach, (polygon[i] - polygon[joint]).Length());
    double const drift = std::abs(newWeight - weight) * reach;
    VORNPoint3D const moved = poleAt<VORNWeightPoint3D, 3>(target).GetCoords();
    if ((moved - polygon[joint]).Length() + drift / newWeight <= tolerance) return 1.0;

    // Half of the tolerance is for the legs at the pole, half for the new weight.
    double const half = 0.5 * tolerance;
    double fraction = 0.5;
    auto const limit = [&](double pull, double pullingWeight) {
        if (pull > half * pullingWeight)
            fraction = std::min(fraction, half * weight / (pull - half * (pullingWeight - weight)));
    };
    for (int const neighbour : {joint - 1, joint + 1})
        limit(polygon.weight(neighbour) * (polygon[neighbour] - polygon[joint]).Length(), polygon.weight(neighbour));
    limit(drift, newWeight);
    return fraction;
}

// Whether any of the polygons turns sharply at the joint. A cusp is no corner: its chord has no length to lie on.
bool hasCorner(pole_rows const& rows, int joint) {
    for (int place = 0; place < rows.width / poleSize; ++place) {
        Polygon const polygon(rows, place);
        bool const isCusp = polygon[joint - 1].IsWithinTolerance(polygon[joint + 1], Gk_Def::FuzzReal);
        if (!isCusp && !isSmoothAt(polygon, joint, Gk_Def::FuzzReal)) return true;
    }
    return false;
}

// Puts the joint's pole on the chord of its neighbours, parted like the spans beside the knot. True when it moved.
//
// In a net all rows move together, and weights like coordinates: so the whole crease goes, also between the rows, and
// what is done later in the other direction does not bring it back.
bool smoothJoint(pole_rows& rows, int lastKnot, double tolerance) {
    int joint = lastKnot - rows.degree;
    double const knot = rows.knots[lastKnot];
    double const spanBefore = knot - rows.knots[lastKnot - rows.degree], spanAfter = rows.knots[lastKnot + 1] - knot;
    auto const onChord = [&] { return rows.between(joint - 1, joint + 1, spanBefore / (spanBefore + spanAfter)); };

    if (!hasCorner(rows, joint)) return false;

    std::vector<double> const target = onChord();
    double fraction = 1.0;
    for (int place = 0; place < rows.width / poleSize; ++place)
        fraction = std::min(fraction, fractionFor(rows, place, joint, &target[place * poleSize], tolerance));
    if (fraction < 1.0) {
        // Knots that kernels would take for one leave the corner as it is.
        if (fraction * std::min(spanBefore, spanAfter) <= Gk_Def::FuzzKnot) return false;
        rows.insert(knot + fraction * spanAfter, 1);
        rows.insert(knot - fraction * spanBefore, 1);
        ++joint;
    }
    rows.rows[joint] = onChord();
    return true;
}

// Moves what comes after the first `kept` to the end of `to`, last one first.
template <class Item>
void moveEnd(std::vector<Item>& from, std::size_t kept, std::vector<Item>& to) {
    for (; from.size() > kept; from.pop_back()) to.push_back(std::move(from.back()));
}

bool smoothJoints(pole_rows& rows, double tolerance) {
    if (!rows.fits() || rows.degree < 2) return false;
    bool changed = false;
    std::vector<int> const joints = jointsOf(rows);
    // From the end, so that new knots do not shift the joints still to come. What a joint can't reach is set aside, or
    // every new knot of a long curve would move all that follows it.
    std::vector<double> knotsAside;
    std::vector<std::vector<double>> rowsAside;
    for (auto joint = joints.rbegin(); joint != joints.rend(); ++joint) {
        std::size_t const reach = *joint + 2 * (rows.degree + 1);
        moveEnd(rows.rows, reach, rowsAside);
        moveEnd(rows.knots, reach + rows.degree + 1, knotsAside);
        changed |= smoothJoint(rows, *joint, tolerance);
    }
    moveEnd(rowsAside, 0, rows.rows);
    moveEnd(knotsAside, 0, rows.knots);
    return changed;
}

} // namespace

bool VORNBSplineDiscUtil3D::isG1AtAllKnotDegreeMultiplicities() const {
    return isSmoothAtJoints(rowsOf<3>(*curve_), tolerance_);
}

bool VORNBSplineDiscUtil3D::isG1AtSeam() const { return isSmoothAtSeam(rowsOf<3>(*curve_), tolerance_); }

void VORNBSplineDiscUtil3D::makeG1() {
    pole_rows rows = rowsOf<3>(*curve_);
    if (smoothJoints(rows, tolerance_)) *curve_ = splineOf<3, VORNBSplineDef3D>(rows, curve_->isPeriodic());
}

bool Gk_BSplNetDiscUtil::isG1AtUSeam() const { return isSmoothAtSeam(rowsOf(*net_, true), tolerance_); }

bool Gk_BSplNetDiscUtil::isG1AtVSeam() const { return isSmoothAtSeam(rowsOf(*net_, false), tolerance_); }

void Gk_BSplNetDiscUtil::makeG1() {
    // Where a crease in v goes, the joints in u take the mean of their neighbours: one that was smooth in each row by
    // another ratio of its legs is so no longer. A second round mends that, and nothing undoes it.
    constexpr int passes = 4;
    for (int pass = 0, unchanged = 0; pass < passes && unchanged < 2; ++pass) {
        bool const inU = pass % 2 == 0;
        pole_rows rows = rowsOf(*net_, inU);
        bool const changed = smoothJoints(rows, tolerance_ / passes);
        if (changed) *net_ = withRows(*net_, rows, inU);
        unchanged = changed ? 0 : unchanged + 1;
    }
}

VORNBSpline2D VORNBSplineSplitUtilWeight2D::subset(Gk_Domain const& domain) const {
    pole_rows rows = rowsOf<2>(curve_);
    if (!rows.fits()) return curve_;
    Gk_Domain const own = curve_.domain(), piece = own.intersection(domain);
    if (piece.length() <= own.tolerance()) return VORNBSpline2D(VORNBSplineDef2D());
    // Ends beside a knot take that knot: two knots as near as that would be one to everybody else. Knots outside the
    // curve's own domain are none to end at, however near.
    std::span<double const> const inside(&rows.knots[rows.degree], rows.count() - rows.degree + 1);
    auto const snapped = [&](double t) {
        auto const found =
            std::ranges::find_if(inside, [t](double k) { return Gk_Func::equal(k, t, Gk_Def::FuzzKnot); });
        return found == inside.end() ? t : *found;
    };
    double const low = snapped(piece.low()), high = snapped(piece.high());
    if (!(low < high)) return VORNBSpline2D(VORNBSplineDef2D());
    rows.clampTo(low, high);
    return VORNBSpline2D(splineOf<2, VORNBSplineDef2D>(rows, curve_.isPeriodic() && piece.isSame(own, -1.0)));
}

bool Gk_PolygonUtil::checkCrossRationality(VORNPolygonNetWeight3D const& net) {
    double lightest = INFINITY, heaviest = -INFINITY;
    for (VORNPolygonWeight3D const& row : net)
        for (VORNWeightPoint3D const& pole : row) {
            if (std::isnan(pole.GetWeight())) return true; // equal to none
            lightest = std::min(lightest, pole.GetWeight());
            heaviest = std::max(heaviest, pole.GetWeight());
        }
    return heaviest - lightest > Gk_Def::FuzzReal;
}

void VORNPolynetUtil::collapseUPlgn(VORNPolygonNetWeight3D& net, int row) {
    VORNPoint3D const point = net[row].front().GetCoords();
    for (VORNWeightPoint3D& pole : net[row]) pole = {point, pole.GetWeight()};
}

void VORNPolynetUtil::collapseVPlgn(VORNPolygonNetWeight3D& net, int column) {
    VORNPoint3D const point = net.front()[column].GetCoords();
    for (VORNPolygonWeight3D& row : net) row[column] = {point, row[column].GetWeight()};
}

// In order: where the rows overlap, those copied first are copied on.
void VORNPolynetUtil::snapUplgn(VORNPolygonNetWeight3D& net, int rows) {
    std::size_t const period = net.size() - rows;
    for (std::size_t i = period; i < net.size(); ++i) net[i] = net[i - period];
}

void VORNPolynetUtil::snapVplgn(VORNPolygonNetWeight3D& net, int columns) {
    for (VORNPolygonWeight3D& row : net) {
        std::size_t const period = row.size() - columns;
        for (std::size_t j = period; j < row.size(); ++j) row[j] = row[j - period];
    }
}
