/*
 * Maps curve and surface parameters linearly, and carries along the intervals they run over. A
 * Gk_LinMap takes t to scale * t + shift, with flags kept beside the numbers; a Gk_BiLinMap holds
 * two of them, each reading u or v, so that it can also swap the two. Gk_Domain keeps two limits,
 * a bit for each bounded end and a tolerance; Gk_Span pairs two domains and follows a Gk_BiLinMap.
 */
#include "platform/framework/base/parameters.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/framework/base/tolerance.h"

namespace {
// Exact, without tolerance. Taking t to -t counts as well, so a unit map may be reversed.
bool isUnitMap(double scale, double shift) { return std::abs(scale) == 1.0 && shift == 0.0; }
} // namespace

Gk_LinMap::Gk_LinMap(double scale, double shift) : Gk_LinMap(scale, shift, isUnitMap(scale, shift), scale < 0.0) {}

Gk_LinMap::Gk_LinMap(double scale, double shift, bool isUnit, bool isReversed)
    : scale(scale), shift(shift), isUnit(isUnit), isReversed(isReversed) {}

double Gk_LinMap::apply(double t) const { return scale * t + shift; }

Gk_LinMap Gk_LinMap::inverse() const {
    if (scale == 0.0) return {};
    // Scale 2 and shift 6 give 0.5 and -3. A zero shift is handled apart, lest it become -0.0; the
    // flags hold for the inverse too.
    return {1.0 / scale, shift == 0.0 ? 0.0 : -shift / scale, isUnit, isReversed};
}

void Gk_LinMap::compose(Gk_LinMap const& other, bool before) {
    Gk_LinMap const& first = before ? other : *this;
    Gk_LinMap const& then = before ? *this : other;
    // Both numbers are taken before *this changes, as first or then refers to it. From 2t + 1 and
    // other 3t + 4 comes 6t + 7, or 6t + 9 with before.
    double const newScale = then.scale * first.scale, newShift = then.apply(first.shift);
    // Beside a unit map the other's flag stays, whatever its numbers say; two that are none may make one together.
    bool const isNowUnit = isUnit || other.isUnit ? isUnit && other.isUnit : isUnitMap(newScale, newShift);
    *this = {newScale, newShift, isNowUnit, isReversed != other.isReversed};
}

void Gk_LinMap::reverse() {
    scale = -scale;
    shift = -shift;
    isReversed = !isReversed;
}

Gk_LinMapExt::Gk_LinMapExt(bool isU) : isU(isU) {}
Gk_LinMapExt::Gk_LinMapExt(Gk_LinMap const& map, bool isU) : map(map), isU(isU) {}

Gk_BiLinMap::Gk_BiLinMap() : first_(true), second_(false) {}

Gk_BiLinMap::Gk_BiLinMap(Gk_LinMapExt const& first, Gk_LinMapExt const& second) : first_(first), second_(second) {}

// Both switches are nonzero when nothing is swapped: uOwn lets the first half read u, vOwn the
// second read v. GetDoubles writes the same order.
Gk_BiLinMap::Gk_BiLinMap(double uOwn, double uScale, double uShift, double vOwn, double vScale, double vShift)
    : first_({uScale, uShift}, uOwn != 0.0), second_({vScale, vShift}, vOwn == 0.0) {}

Gk_LinMapExt const& Gk_BiLinMap::first() const { return first_; }
Gk_LinMapExt const& Gk_BiLinMap::second() const { return second_; }
Gk_LinMap const& Gk_BiLinMap::getUMap() const { return isCross() ? second_.map : first_.map; }
Gk_LinMap const& Gk_BiLinMap::getVMap() const { return isCross() ? first_.map : second_.map; }
// Looks at the first half alone, so the two halves have to read different parameters.
bool Gk_BiLinMap::isCross() const { return !first_.isU; }

// The sign of the determinant: swapping u and v mirrors by itself, so with a swap the scales must
// differ in sign. A zero scale is never forward.
bool Gk_BiLinMap::isForward() const {
    double const product = first_.map.scale * second_.map.scale;
    return isCross() ? product < 0.0 : product > 0.0;
}

// (u, v) to (2v, 3u) leads back by (x, y) to (y/3, x/2): the map that read u now comes first, and
// the swap stays.
Gk_BiLinMap Gk_BiLinMap::inverse() const {
    return {{getUMap().inverse(), first_.isU}, {getVMap().inverse(), second_.isU}};
}

void Gk_BiLinMap::compose(Gk_BiLinMap const& other, bool before) {
    // Copies, as first_ is overwritten before the second half is worked out.
    Gk_BiLinMap const inner = before ? other : *this;
    Gk_BiLinMap const outer = before ? *this : other;
    // An outer half that reads u takes what the inner first half yields, else what the second
    // yields. Two swaps thus cancel.
    auto const through = [&inner](Gk_LinMapExt const& half) {
        Gk_LinMapExt result = half.isU ? inner.first_ : inner.second_;
        result.map.compose(half.map, false);
        return result;
    };
    first_ = through(outer.first_);
    second_ = through(outer.second_);
}

VORNPoint2D Gk_BiLinMap::apply(VORNPoint2D const& uv) const {
    return {first_.map.apply(uv[first_.isU ? 0 : 1]), second_.map.apply(uv[second_.isU ? 0 : 1])};
}

void Gk_BiLinMap::GetDoubles(double* six) const {
    double const numbers[] = {first_.isU ? 1.0 : 0.0,  first_.map.scale,  first_.map.shift,
                              second_.isU ? 0.0 : 1.0, second_.map.scale, second_.map.shift};
    std::copy(std::begin(numbers), std::end(numbers), six);
}

Gk_Domain::Gk_Domain() : Gk_Domain(Unbounded, 0.0, 0.0, Gk_Def::FuzzKnot) {}

Gk_Domain::Gk_Domain(int endCondition, double low, double high, double tolerance)
    : ends_(static_cast<EndCondn>(endCondition & Bounded)), low_(low), high_(high), tolerance_(tolerance) {}

// 0 and 0 stand for no limits; a bounded domain of no length at 0 needs the constructor with the
// end condition.
Gk_Domain::Gk_Domain(double low, double high, double tolerance)
    : Gk_Domain(low == 0.0 && high == 0.0 ? Unbounded : Bounded, low, high, tolerance) {}

double Gk_Domain::low() const { return low_; }
double Gk_Domain::high() const { return high_; }
double Gk_Domain::tolerance() const { return tolerance_; }
Gk_Domain::EndCondn Gk_Domain::endCondition() const { return ends_; }
bool Gk_Domain::isFinite() const { return ends_ == Bounded; }
double Gk_Domain::length() const { return high_ - low_; }
double Gk_Domain::locate(double fraction) const { return std::lerp(low_, high_, fraction); }

// With 0 to 10, 27 gives 27 - 2 * 10 = 7 and -3 gives -3 + 10 = 7. A t just past an end but within
// tolerance stays.
double Gk_Domain::principalParam(double t) const {
    if (!isFinite() || !(length() > 0.0) || isContained(t)) return t;
    // Rounding must not carry the result out of the domain again.
    return std::clamp(t - std::floor((t - low_) / length()) * length(), low_, high_);
}

bool Gk_Domain::isContained(double t) const {
    return (!(ends_ & LowBounded) || t >= low_ - tolerance_) && (!(ends_ & HighBounded) || t <= high_ + tolerance_);
}

bool Gk_Domain::isInside(double t) const { return isContained(t) && !isOnEnd(t); }

bool Gk_Domain::isOnEnd(double t) const {
    return ((ends_ & LowBounded) && Gk_Func::equal(t, low_, tolerance_)) ||
           ((ends_ & HighBounded) && Gk_Func::equal(t, high_, tolerance_));
}

bool Gk_Domain::isContained(Gk_Domain const& other) const {
    if (ends_ & ~other.ends_) return false; // the other goes on where this one ends
    return (!(ends_ & LowBounded) || isContained(other.low_)) && (!(ends_ & HighBounded) || isContained(other.high_));
}

bool Gk_Domain::isInside(Gk_Domain const& other) const {
    if (ends_ & ~other.ends_) return false;
    return (!(ends_ & LowBounded) || isInside(other.low_)) && (!(ends_ & HighBounded) || isInside(other.high_));
}

bool Gk_Domain::isSame(Gk_Domain const& other, double tolerance) const {
    double const within = tolerance < 0.0 ? tolerance_ : tolerance;
    return ends_ == other.ends_ && (!(ends_ & LowBounded) || Gk_Func::equal(low_, other.low_, within)) &&
           (!(ends_ & HighBounded) || Gk_Func::equal(high_, other.high_, within));
}

Gk_Domain Gk_Domain::intersection(Gk_Domain const& other) const {
    // Domains apart give one of no length at our nearer end: 0 to 1 and 3 to 4 give 1 to 1.
    // Bounded is passed, as 0 to 0 would else be unbounded.
    if ((ends_ & HighBounded) && (other.ends_ & LowBounded) && other.low_ > high_)
        return {Bounded, high_, high_, tolerance_};
    if ((ends_ & LowBounded) && (other.ends_ & HighBounded) && other.high_ < low_)
        return {Bounded, low_, low_, tolerance_};
    Gk_Domain common = *this;
    if ((other.ends_ & LowBounded) && (!(ends_ & LowBounded) || other.low_ > low_)) common.low_ = other.low_;
    if ((other.ends_ & HighBounded) && (!(ends_ & HighBounded) || other.high_ < high_)) common.high_ = other.high_;
    common.ends_ = static_cast<EndCondn>(ends_ | other.ends_);
    return common;
}

void Gk_Domain::apply(Gk_LinMap const& map) {
    low_ = map.apply(low_);
    high_ = map.apply(high_);
    if (map.scale >= 0.0) return;
    // 1 to 3 under -2t gives -2 and -6, so limits and end bits change places: what was open above
    // is now open below.
    std::swap(low_, high_);
    ends_ = static_cast<EndCondn>((ends_ & LowBounded ? HighBounded : 0) | (ends_ & HighBounded ? LowBounded : 0));
}

Gk_Domain Gk_Domain::operator-() const {
    Gk_Domain reversed = *this;
    reversed.apply({-1.0, 0.0});
    return reversed;
}

Gk_Span::Gk_Span(Gk_Domain const& u, Gk_Domain const& v) : u_(u), v_(v) {}

Gk_Span::Gk_Span(double const* u, double const* v)
    : u_(u[0], u[1], Gk_Def::FuzzKnot), v_(v[0], v[1], Gk_Def::FuzzKnot) {}

Gk_Domain const& Gk_Span::u() const { return u_; }
Gk_Domain const& Gk_Span::v() const { return v_; }

void Gk_Span::GetDoubles(double* u, double* v) const {
    u[0] = u_.low();
    u[1] = u_.high();
    v[0] = v_.low();
    v[1] = v_.high();
}

void Gk_Span::apply(Gk_BiLinMap const& map) {
    // Swapped before mapping, as the first map then reads v and yields the new u.
    if (map.isCross()) std::swap(u_, v_);
    u_.apply(map.first().map);
    v_.apply(map.second().map);
}
