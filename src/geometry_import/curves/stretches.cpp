#include "geometry_import/curves/stretches.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "foundation/units.h"
#include "geometry_import/curves/curve_making.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/frames.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/pcurve.h"
#include "platform/kernel/runtime/numbers.h"

// No file could hold what lies farther out than a measure reaches.
bool isRange(QEBinterval const& range) {
    bool const isWithinReach = detail::is_measure(range.low()) && detail::is_measure(range.high());
    return range.is_finite() && range.length() > bs2_curve_knottol() && isWithinReach;
}

bool areOnePlace(StretchEnds const& ends) {
    return ends.low && ends.high && ends.low->distance_to_point(*ends.high) <= QEBresabs;
}

bool leadThereAndBack(curve const& ring, StretchEnds const& ofNeighbours) {
    return areOnePlace(ofNeighbours) && !ring.test_point_tol(*ofNeighbours.low, 0.01 * ko_millimetre());
}

bool leadsBack(EndPlaces const& ends, EndPlaces const& before, EndPlaces const& behind) {
    auto const meets = [](EndPlaces const& neighbour, std::optional<QEBposition> const& end) {
        return std::ranges::any_of(
            neighbour, [&](auto const& place) { return place && end && place->distance_to_point(*end) <= QEBresabs; });
    };
    auto const [start, end] = ends;
    return meets(before, end) && meets(behind, start) && !(meets(before, start) && meets(behind, end));
}

namespace {

// Documents count lengths in any unit, so what is near depends on the size of things.
constexpr double missedShare = 1e-3; // of the distance between both ends: a domain that misses them by less ends there
constexpr double nearShare = 1e-3;   // of a closed curve's diameter: below it, rounding would decide between two arcs
constexpr double clearly = 10.0;     // times nearer
constexpr double believedShare = 1e-2; // of a turn: a domain that near is believed, and a shorter one can't go round
constexpr double openShare = 1e-3;     // of a turn: what few digits leave open of it, as in 6.28
constexpr double seamShare = 1e-5;     // of a turn: what begins that near the seam begins on it
constexpr double exactShare = 1e-9;    // of a turn: what is left of sums of doubles
constexpr double traceShare = 1e-3;    // of the way: a trace that near lies under its edge

// A curve that may be asked beyond its ends when it closes, whether or not it is periodic.
class Track {
public:
    explicit Track(curve const& shape) : shape_(shape), own_(shape.param_range()), isPeriodic_(shape.periodic()) {
        bool const closes = !isPeriodic_ && own_.is_finite() && shape.closed();
        turn_ = isPeriodic_ ? shape.param_period() : closes ? own_.length() : 0.0;
    }
    QEBinterval const& own() const { return own_; }
    double turn() const { return turn_; }                          // 0: it doesn't close
    bool hasCorner() const { return turn_ > 0.0 && !isPeriodic_; } // where it closes
    double turnsBefore(double t) const { return std::floor((t - own_.low()) / turn_ + seamShare / 10.0); }

    QEBposition at(double t) const {
        bool const isBeyond = hasCorner() && !(own_ >> t);
        return shape_.eval_position(isBeyond ? t - turn_ * turnsBefore(t) : t);
    }
    double off(QEBposition const& point, double t) const { return point.distance_to_point(at(t)); }
    // The place nearest to the point, in the turn that comes nearest to the guess. A search that starts from the guess
    // may stop short, so it has to beat one from everywhere.
    double placeOf(QEBposition const& point, std::optional<double> guess) const {
        double const best = shape_.param(point);
        if (!guess) return best;
        double const near = shape_.param(point, hasCorner() ? *guess - turn_ * turnsBefore(*guess) : *guess);
        double const place = off(point, near) <= off(point, best) ? near : best;
        return turn_ > 0.0 ? place + turn_ * std::round((*guess - place) / turn_) : place;
    }
    // No more than a hair, where the curve is there.
    QEBinterval hairAt(double t) const {
        QEBposition place;
        QEBvector speed;
        shape_.eval(t, place, speed);
        if (!(speed.len() > 0.0)) return {};
        double const length = 2.0 * QEBresabs / speed.len();
        if (isPeriodic_ || !own_.is_finite()) return {t, t + length};
        if (length >= own_.length()) return own_;
        double const low = std::min(t, own_.high() - length);
        return {low, low + length};
    }

private:
    curve const& shape_;
    QEBinterval own_;
    bool isPeriodic_;
    double turn_;
};

// Where the edge begins and ends. A domain often has few digits, and a vertex may lie beside the curve. So an end of
// the domain stays, unless the vertex's own place on the curve is far nearer to it.
std::pair<double, double> settledEnds(Track const& track, QEBinterval const& told, bool isTold,
                                      StretchEnds const& ends) {
    auto const settled = [&](double end, std::optional<QEBposition> const& vertex) {
        if (!vertex) return end;
        if (!isTold) return track.placeOf(*vertex, {});
        double const off = track.off(*vertex, end);
        if (off <= QEBresabs) return end;
        double const place = track.placeOf(*vertex, end);
        return clearly * track.off(*vertex, place) < off ? place : end;
    };
    return {settled(told.low(), ends.low), settled(told.high(), ends.high)};
}

// A whole turn that begins beside the curve's own beginning by no more than rounding begins there.
QEBinterval turnFrom(Track const& track, double start, std::optional<QEBposition> const& vertex) {
    double const turns = std::round((start - track.own().low()) / track.turn());
    double const seam = track.own().low() + turns * track.turn();
    bool const isOnSeam =
        std::abs(start - seam) <= seamShare * track.turn() && (!vertex || track.off(*vertex, seam) <= QEBresabs);
    double const low = isOnSeam ? seam : start;
    return {low, low + track.turn()};
}

// On a closed curve, in the turn next to the domain.
QEBinterval closedStretch(Track const& track, QEBinterval const& domain, StretchEnds const& ends) {
    double const turn = track.turn();
    bool const isTold = isRange(domain), isOne = !ends.low || !ends.high || areOnePlace(ends);
    QEBinterval const told = isTold ? domain : track.own();
    auto const [low, high] = settledEnds(track, told, isTold, ends);
    double way = high - low;
    bool const isBelieved = isTold && std::abs(low - told.low()) + std::abs(high - told.high()) < believedShare * turn;
    // Few digits may have moved the ends of a short stretch onto one place, or past each other.
    if (isBelieved && told.length() < believedShare * turn) return way > 0.0 ? QEBinterval(low, high) : told;
    // The places know nothing of whole turns, and between two of them none can be meant.
    if (!isBelieved || (!isOne && way > (1.0 + believedShare) * turn)) way -= turn * std::floor(way / turn);
    bool const isWhole = way >= turn || (isOne && (way >= (1.0 - openShare) * turn || way <= openShare * turn));
    return isWhole ? turnFrom(track, low, ends.low ? ends.low : ends.high) : QEBinterval(low, low + way);
}

// A ring that few digits keep from closing. Both vertices lie where its two ends nearly meet, and don't tell its
// direction.
bool isNearlyRing(Track const& track, QEBinterval const& told, StretchEnds const& ends) {
    if (!ends.low || !ends.high) return false;
    double const reach = traceShare * track.at(told.low()).distance_to_point(track.at(told.mid_pt()));
    return track.off(*ends.low, told.low()) <= reach && track.off(*ends.high, told.high()) <= reach &&
           ends.low->distance_to_point(*ends.high) <= reach;
}

// What a source says may mean one of several stretches, the likeliest first.
using Readings = std::vector<Stretch>;

// On an open curve the places tell by themselves in which order they come.
Stretch openStretch(Track const& track, QEBinterval const& domain, StretchEnds const& ends) {
    QEBinterval const named = detail::common_part(domain, track.own());
    bool const isTold = isRange(named);
    QEBinterval const told = isTold ? named : track.own();
    if (!told.is_finite() && !(ends.low && ends.high)) return {};
    auto const [low, high] = settledEnds(track, told, isTold, ends);
    bool const isRing = areOnePlace(ends) || low == high || (told.is_finite() && isNearlyRing(track, told, ends));
    if (!isRing) return {{std::min(low, high), std::max(low, high)}, low > high};
    if (told.is_finite()) return {told};
    return {ends.mayBeHair ? track.hairAt(low) : QEBinterval()}; // of a line
}

Readings readingsOf(Track const& track, QEBinterval const& domain, StretchEnds const& ends) {
    StretchEnds const exchanged{ends.high, ends.low, ends.mayBeHair};
    auto const read = [&](QEBinterval const& told, bool isTurned) {
        if (track.turn() > 0.0) return Stretch{closedStretch(track, told, isTurned ? exchanged : ends), isTurned};
        Stretch const found = openStretch(track, told, isTurned ? exchanged : ends);
        return Stretch{found.range, found.isTurned != isTurned};
    };
    Readings const eitherWay{read(domain, false), read(domain, true)};
    if (!isRange(domain) || areOnePlace(ends)) return eitherWay;

    // Its sense may be wrong, or the domain be told for the other one. Whichever misses the places drops out.
    struct {
        QEBinterval domain;
        bool isTurned;
        double missed = 0.0;
    } told[] = {{domain, false}, {-domain, true}, {-domain, false}, {domain, true}};
    bool const isBetweenPlaces = ends.low && ends.high && !areOnePlace(ends);
    double const apart = isBetweenPlaces ? ends.low->distance_to_point(*ends.high) : 1.0;
    double least = apart;
    for (auto& each : told) {
        StretchEnds const& met = each.isTurned ? exchanged : ends;
        if (met.low) each.missed += track.off(*met.low, each.domain.low());
        if (met.high) each.missed += track.off(*met.high, each.domain.high());
        least = std::min(least, each.missed);
    }
    Readings readings;
    for (auto const& each : told)
        if (each.missed <= std::max(missedShare * apart, clearly * least) && each.missed < 0.1 * apart)
            readings.push_back(read(each.domain, each.isTurned));
    return readings.empty() ? eitherWay : readings; // it counts from elsewhere
}

// Whether the curve, too, leads from the higher place to the lower one.
bool areExchanged(Track const& track, QEBinterval const& domain, StretchEnds const& ends) {
    if (!ends.mayBeExchanged || !ends.low || !ends.high || areOnePlace(ends)) return false;
    if (!(track.turn() > 0.0)) return track.placeOf(*ends.low, {}) > track.placeOf(*ends.high, {});
    auto const missed = [&](QEBposition const& low, QEBposition const& high) {
        return track.off(low, domain.low()) + track.off(high, domain.high());
    };
    return isRange(domain) && clearly * missed(*ends.high, *ends.low) < missed(*ends.low, *ends.high);
}

// Whether it is next to nothing that lies between two corners in one place. Without a domain it may be the rest of the
// turn, which ends just before it begins.
bool isHair(Track const& track, QEBinterval const& domain, StretchEnds const& ends) {
    if (isRange(domain) || !ends.mayBeHair || !areOnePlace(ends)) return false;
    bool const isPoint = domain.is_finite() && domain.length() == 0.0;
    if (isPoint || track.turn() == 0.0) return true;
    double const way = std::remainder(track.placeOf(*ends.high, {}) - track.placeOf(*ends.low, {}), track.turn());
    return std::abs(way) > exactShare * track.turn() ? way > 0.0 : !ends.mayBeRest;
}

} // namespace

QEBposition placeAt(curve const& shape, double t) {
    return shape.param_range() >> t ? shape.eval_position(t) : Track(shape).at(t);
}

Stretch stretchMeant(curve const& shape, QEBinterval const& domain, StretchEnds const& ends) {
    Track const track(shape);
    if (areExchanged(track, domain, ends)) {
        Stretch const meant =
            stretchMeant(shape, domain, {ends.high, ends.low, ends.mayBeHair, ends.mayBeRest, false, ends.off});
        return {meant.range, meant.isTurned, true};
    }
    if (isHair(track, domain, ends)) return {track.hairAt(track.placeOf(*ends.low, {}))};
    bool const isBetweenPlaces = ends.low && ends.high && !areOnePlace(ends);
    if (isBetweenPlaces && !(track.turn() > 0.0)) return openStretch(track, domain, ends); // nothing else is left
    Readings const readings = readingsOf(track, domain, ends);
    Stretch meant = readings.front();
    if (readings.size() == 1 || !ends.off || !isRange(meant.range)) return meant;

    // Two arcs differ most in the middle, but there both ways along the same one meet.
    double const share = ends.low && ends.high && !areOnePlace(ends) ? 0.5 : 0.3;
    auto const off = [&](Stretch const& reading) {
        return ends.off(track.at(reading.range.interpolate(share)), reading.isTurned ? 1.0 - share : share);
    };
    double least = off(meant);
    double const start = meant.range.low(), turn = track.turn() > 0.0 ? track.turn() : meant.range.length();
    double const diameter = track.at(start).distance_to_point(track.at(start + 0.5 * turn));
    if (least <= nearShare * diameter) return meant;
    for (Stretch const& reading : readings)
        if (double const missed = off(reading); clearly * missed < least) {
            meant = reading;
            least = missed;
        }
    return meant;
}

namespace {

std::unique_ptr<bs3_curve_def> copiedSpline(intcurve const& shape) {
    std::unique_ptr<bs3_curve_def> copy(bs3_curve_copy(shape.cur()));
    if (shape.reversed()) bs3_curve_reverse(copy.get());
    return copy;
}

// A curve with a corner where it closes, over a range that runs across it. The kernel can't say so, but it can begin
// elsewhere.
std::unique_ptr<bs3_curve_def> openedAt(bs3_curve_def const* whole, double start, double end) {
    QEBinterval const own = bs3_curve_range(whole);
    std::unique_ptr<bs3_curve_def> head(bs3_curve_subset(whole, QEBinterval(start, own.high()), QEBresabs));
    std::unique_ptr<bs3_curve_def> tail(bs3_curve_subset(whole, QEBinterval(own.low(), end), QEBresabs));
    if (!head || !tail) return nullptr;
    std::unique_ptr<bs3_curve_def> joined(bs3_curve_join(head.get(), tail.get()));
    if (!joined) return nullptr;
    head.release(); // the joined curve is the head, and has used up the tail
    tail.release();
    bs3_curve_set_form(joined.get()); // after a whole turn the ends meet again
    return joined;
}

} // namespace

void cutToRange(std::unique_ptr<curve>& shape, QEBinterval const& range) {
    Track const track(*shape);
    if (track.hasCorner() && is_intcurve(shape.get())) {
        double const shift = track.turn() * track.turnsBefore(range.low());
        double const start = range.low() - shift, end = range.high() - shift;
        bool const runsAcross = end > track.own().high() + seamShare / 10.0 * track.turn();
        if (runsAcross || shift != 0.0) {
            std::unique_ptr<bs3_curve_def> spline = copiedSpline(static_cast<intcurve const&>(*shape));
            if (runsAcross) spline = openedAt(spline.get(), start, end - track.turn());
            if (!spline) return;
            QEBinterval const counted =
                runsAcross ? range : QEBinterval(track.own().low() + shift, track.own().high() + shift);
            bs3_curve_reparam(counted.low(), counted.high(), spline.get());
            shape = curveOver(std::move(spline));
        }
    }
    if (!(shape->param_range() == range)) shape->limit(range);
}

namespace {

// Places of a course, and how near a trace has to come to them.
class Places {
public:
    explicit Places(Course const& course) {
        for (int i = 0; i < count; ++i) points_[i] = course(shares[i]);
        double size = 0.0;
        for (int i = 1; i < count; ++i) size += points_[i].distance_to_point(points_[i - 1]);
        reach_ = std::clamp(traceShare * size, QEBresabs, QEBresfit);
    }
    // Whether the trace passes below all of them at its own pace.
    bool isUnder(pcurve const& trace, QEBinterval const& stretch) const {
        surface const& ground = *trace.surf();
        for (int i = 0; i < count; ++i) {
            QEBpar_pos const uv = trace.eval_position(stretch.interpolate(shares[i]));
            double const off = ground.eval_position(uv).distance_to_point(points_[i]);
            if (off <= reach_) continue;
            // An edge may lie beside its surface. Then no trace comes nearer than the surface does.
            double const gap = ground.eval_position(ground.param(points_[i], uv)).distance_to_point(points_[i]);
            if (!(off <= gap + reach_)) return false;
        }
        return true;
    }

private:
    // Of an arc told as a spline, the middle and the ends keep pace with its angle, and places between them don't.
    static constexpr int count = 6;
    static constexpr double shares[count] = {0.0, 0.13, 0.3, 0.7, 0.87, 1.0};
    QEBposition points_[count];
    double reach_;
};

} // namespace

QEBposition placeOnTrace(pcurve const& trace, QEBinterval const& told, double share) {
    QEBinterval const whole = trace.param_range();
    bool const isUsable = isRange(told) && (trace.param_period() > 0.0 || whole >> told);
    return trace.surf()->eval_position(trace.eval_position((isUsable ? told : whole).interpolate(share)));
}

void cutTrace(pcurve& trace, QEBinterval const& stretch, QEBinterval const& range) {
    if (!(trace.param_range() == stretch)) trace.trim(stretch);
    if (!(trace.param_range() == range)) trace.reparam(range.low(), range.high());
}

bool bringUnder(pcurve& trace, Course const& course, QEBinterval const& range, QEBinterval const& told) {
    if (!trace.cur() || !trace.surf() || !isRange(range)) return false;
    Places const places(course);
    QEBinterval const whole = trace.param_range();
    for (QEBinterval const& stretch : {range, told, whole}) {
        bool const isCovered = isRange(stretch) && (trace.param_period() > 0.0 || whole >> stretch);
        if (!isCovered || !places.isUnder(trace, stretch)) continue;
        cutTrace(trace, stretch, range);
        return true;
    }
    return false;
}
