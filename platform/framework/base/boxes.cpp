/*
 * Implements boxes along the axes in two and three dimensions, with one Gk_Domain for each axis.
 * Whether a box is empty is read from the first side alone, so the methods here that change a box
 * write its sides together. Growing by points and transforming both end in the ExtendTo that takes
 * a box, which holds the rules for empty boxes and tolerances.
 */
#include "platform/framework/base/boxes.h"

#include <algorithm>
#include <cmath>

#include "platform/framework/base/tolerance.h"

namespace framework_detail {

template <class Point, class Morph, int N>
void box_of<Point, Morph, N>::Reset() {
    std::fill_n(sides_, N, Gk_Domain());
}

// An empty box stays empty, since bounded sides would make it a real one. A side [0, 10] expanded
// by 2 becomes [-2, 12].
template <class Point, class Morph, int N>
void box_of<Point, Morph, N>::expand(double distance) {
    if (isEmpty()) return;
    for (Gk_Domain& side : sides_)
        side = Gk_Domain(Gk_Domain::Bounded, side.low() - distance, side.high() + distance, side.tolerance());
}

template <class Point, class Morph, int N>
int box_of<Point, Morph, N>::GetDimension() const {
    return N;
}

template <class Point, class Morph, int N>
QEBIResult box_of<Point, Morph, N>::Set(Point const& low, Point const& high, double tolerance) {
    // Every side is checked before the first is written, so a refused call leaves the box as it
    // was.
    for (int i = 0; i < N; ++i)
        if (std::isnan(low[i]) || std::isnan(high[i])) return VORN_E_INVALID_ARGUMENT;
    // Bounded in so many words: a flat side [0, 0] would otherwise read as "no limits".
    for (int i = 0; i < N; ++i) sides_[i] = Gk_Domain(Gk_Domain::Bounded, low[i], high[i], tolerance);
    return VORN_S_OK;
}

// The tolerance chosen here counts only for an empty box, which takes it over with the point; a
// filled one keeps its own.
template <class Point, class Morph, int N>
void box_of<Point, Morph, N>::ExtendTo(Point const& point) {
    ExtendTo(box_of(point, point, isEmpty() ? Gk_Def::FuzzKnot : sides_[0].tolerance()));
}

// An empty argument changes nothing, and an empty box becomes a copy of the argument, tolerances
// included. Otherwise [0, 2] extended by [1, 5] gives [0, 5] with the tolerance of the first.
template <class Point, class Morph, int N>
void box_of<Point, Morph, N>::ExtendTo(box_of const& box) {
    if (box.isEmpty()) return;
    if (isEmpty()) {
        std::copy_n(box.sides_, N, sides_);
        return;
    }
    for (int i = 0; i < N; ++i)
        sides_[i] = Gk_Domain(Gk_Domain::Bounded, std::min(sides_[i].low(), box.sides_[i].low()),
                              std::max(sides_[i].high(), box.sides_[i].high()), sides_[i].tolerance());
}

template <class Point, class Morph, int N>
Point box_of<Point, Morph, N>::low() const {
    Point corner;
    for (int i = 0; i < N; ++i) corner[i] = sides_[i].low();
    return corner;
}

template <class Point, class Morph, int N>
Point box_of<Point, Morph, N>::high() const {
    Point corner;
    for (int i = 0; i < N; ++i) corner[i] = sides_[i].high();
    return corner;
}

template <class Point, class Morph, int N>
double box_of<Point, Morph, N>::diagonal() const {
    return (high() - low()).Length();
}

// The result is the box around the moved corners, not the moved box. A unit square turned by 45
// degrees gets sides of about 1.414, and turning it back does not shrink it again.
template <class Point, class Morph, int N>
void box_of<Point, Morph, N>::apply(Morph const& morph) {
    if (isEmpty()) return;
    box_of const old = *this;
    // Emptied so that the first moved corner starts the box afresh; merged into the old sides, the
    // box could only grow.
    Reset();
    for (int corner = 0; corner < 1 << N; ++corner) {
        Point point;
        // Bit i of corner picks the high end on axis i: in three dimensions corner 5, binary 101,
        // is high, low, high.
        for (int i = 0; i < N; ++i) point[i] = corner & (1 << i) ? old.sides_[i].high() : old.sides_[i].low();
        point.Transform(morph, false);
        ExtendTo(box_of(point, point, old.sides_[0].tolerance()));
    }
}

// Asks whether other lies in this box, not the reverse. An empty other lies in every box, an empty
// one too, and an empty box contains nothing else.
template <class Point, class Morph, int N>
bool box_of<Point, Morph, N>::isContained(box_of const& other) const {
    if (isEmpty() || other.isEmpty()) return other.isEmpty();
    return std::equal(sides_, sides_ + N, other.sides_,
                      [](Gk_Domain const& outer, Gk_Domain const& inner) { return outer.isContained(inner); });
}

template <class Point, class Morph, int N>
bool box_of<Point, Morph, N>::isEqual(box_of const& other) const {
    return std::equal(sides_, sides_ + N, other.sides_,
                      [](Gk_Domain const& a, Gk_Domain const& b) { return a.isSame(b, -1.0); });
}

template <class Point, class Morph, int N>
bool box_of<Point, Morph, N>::isEmpty() const {
    return !sides_[0].isFinite();
}

// The bodies above are templates outside the header, so these lines create the code that other
// sources link to; another dimension needs a line of its own.
template class box_of<VORNPoint2D, VORNMorph2D, 2>;
template class box_of<VORNPoint3D, VORNMorph3D, 3>;

} // namespace framework_detail
