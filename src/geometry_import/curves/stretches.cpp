#include "geometry_import/curves/stretches.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "geometry_import/curves/curve_making.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/frames.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/pcurve.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// Documents count lengths in any unit, so what is near depends on the size of things.
constexpr double roundedShare = 1e-5; // of a turn: what is open of it was only rounded away
constexpr double shortShare = 1e-2;   // of a turn: what is no longer can't be meant to go round
constexpr double missedShare = 1e-3; // of the distance between two points: a domain that misses them by less ends there
constexpr double traceShare = 1e-3;  // of the way: a trace that near lies under its edge

// No file could hold what lies farther out than a measure reaches.
bool isRange(QEBinterval const& range) {
    bool const isWithinReach = detail::is_measure(range.low()) && detail::is_measure(range.high());
    return range.is_finite() && range.length() > 0.0 && isWithinReach;
}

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
    double turnsBefore(double t) const { return std::floor((t - own_.low()) / turn_ + roundedShare / 10.0); }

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

private:
    curve const& shape_;
    QEBinterval own_;
    bool isPeriodic_;
    double turn_;
};

// A domain often has few digits, and a vertex may lie beside the curve. So an end of the domain stays, unless the
// vertex's own place on the curve is far nearer to it.
double settledEnd(Track const& track, std::optional<double> told, QEBposition const& vertex) {
    if (!told) return track.placeOf(vertex, {});
    double const off = track.off(vertex, *told);
    if (off <= QEBresabs) return *told;
    double const place = track.placeOf(vertex, told);
    return 10.0 * track.off(vertex, place) < off ? place : *told;
}

// A whole turn that begins beside the curve's own beginning by no more than rounding begins there.
double onSeam(Track const& track, double start, std::optional<QEBposition> const& vertex) {
    double const turns = std::round((start - track.own().low()) / track.turn());
    double const seam = track.own().low() + turns * track.turn();
    bool const isNear = std::abs(start - seam) <= roundedShare * track.turn();
    return isNear && (!vertex || track.off(*vertex, seam) <= QEBresabs) ? seam : start;
}

bool beginsWhereItEnds(StretchEnds const& ends) {
    return ends.low && ends.high && ends.low->distance_to_point(*ends.high) <= QEBresabs;
}

// Two corners whose few digits are the same, and so are the domain's: no more than a hair lies between them.
QEBinterval hairAt(curve const& shape, QEBposition const& corner) {
    double const t = shape.param(corner);
    QEBposition place;
    QEBvector speed;
    shape.eval(t, place, speed);
    return speed.len() > 0.0 ? QEBinterval(t, t + 2.0 * QEBresabs / speed.len()) : QEBinterval();
}

// A ring that few digits keep from closing. Where its two ends nearly meet, both vertices may lie next to one of them.
bool isNearlyRing(Track const& track, QEBinterval const& told, StretchEnds const& ends) {
    if (!ends.low || !ends.high) return false;
    double const reach = traceShare * track.at(told.low()).distance_to_point(track.at(told.mid_pt()));
    return track.off(*ends.low, told.low()) <= reach && track.off(*ends.high, told.high()) <= reach;
}

// From the place `low` of a closed curve to the place `high`: a part of a turn, the whole turn, or what the source
// told.
QEBinterval closedStretch(Track const& track, QEBinterval const& told, bool isTold, double low, double high,
                          StretchEnds const& ends) {
    double const turn = track.turn();
    bool const isLoop = beginsWhereItEnds(ends);
    bool const isAsTold = isTold && low == told.low() && high == told.high();
    bool const mayClose = isLoop || !ends.low || !ends.high;
    double const rest = high - low - turn * std::floor((high - low) / turn);
    // Between two places whole turns can't be meant, only what is left of them.
    bool const isOnce = isAsTold && (mayClose || rest < shortShare * turn);
    double const way = isOnce ? high - low : rest;
    // Three decimals leave more of a turn open. Where no place tells otherwise, that is no gap either.
    double const share = ends.low || ends.high ? roundedShare : 10.0 * roundedShare;
    double const slack = mayClose ? share * turn : 0.0;
    // One place at both ends: where few digits have moved them apart, a domain over half a turn means the whole one.
    bool const isRounded = isLoop && isTold && told.length() > 0.5 * turn;
    bool const isWhole = way >= turn - slack || (!isAsTold && (way <= slack || isRounded));
    // Few digits may have moved the ends of a short stretch onto one place, or past each other. They then ask for the
    // rest of the curve, but lie where the domain says.
    double const moved = std::abs(low - told.low()) + std::abs(high - told.high());
    if (isTold && (isWhole || way > 0.5 * turn) && told.length() + moved < shortShare * turn) return told;
    if (!isWhole) return {low, low + way};
    double const start = onSeam(track, low, ends.low ? ends.low : ends.high);
    return {start, start + turn};
}

} // namespace

QEBposition placeAt(curve const& shape, double t) { return Track(shape).at(t); }

QEBinterval rangeBetween(curve const& shape, QEBinterval const& domain, StretchEnds const& ends) {
    Track const track(shape);
    QEBinterval const named = track.turn() > 0.0 ? domain : detail::common_part(domain, track.own());
    bool const isTold = isRange(named);
    if (!isTold && ends.areTwoCorners && beginsWhereItEnds(ends)) return hairAt(shape, *ends.low);
    QEBinterval const told = isTold ? named : track.own();
    if (!told.is_finite() && !(ends.low && ends.high)) return {};

    auto const settled = [&](double end, std::optional<QEBposition> const& vertex) {
        return vertex ? settledEnd(track, isTold ? std::optional(end) : std::nullopt, *vertex) : end;
    };
    double const low = settled(told.low(), ends.low), high = settled(told.high(), ends.high);
    if (track.turn() > 0.0) return closedStretch(track, told, isTold, low, high, ends);

    // The places tell by themselves in which order they come.
    QEBinterval const found(std::min(low, high), std::max(low, high));
    bool const isAll = beginsWhereItEnds(ends) || !isRange(found) ||
                       (found.length() < shortShare * told.length() && isNearlyRing(track, told, ends));
    return isAll ? told : found;
}

namespace {

// Whether the domain misses the points, while other places don't.
bool isRatherBetween(curve const& shape, QEBinterval const& domain, StretchEnds const& ends, double low, double high) {
    if (!ends.low || !ends.high || !isRange(domain) || !shape.closed()) return false;
    Track const track(shape);
    double const asTold = track.off(*ends.low, domain.low()) + track.off(*ends.high, domain.high());
    double const apart = ends.low->distance_to_point(*ends.high);
    if (!(asTold > missedShare * apart)) return false;
    return track.off(*ends.low, low) + track.off(*ends.high, high) < missedShare * std::min(asTold, apart);
}

} // namespace

bool isCountedAgainst(curve const& shape, QEBinterval const& domain, StretchEnds const& ends) {
    return isRatherBetween(shape, domain, ends, -domain.low(), -domain.high());
}

// From one end of a half circle's diameter to the other, a negated domain leads there as well: then the sense stays.
bool endsExchanged(curve const& shape, QEBinterval const& domain, StretchEnds const& ends) {
    return isRatherBetween(shape, domain, ends, domain.high(), domain.low()) &&
           !isRatherBetween(shape, domain, ends, -domain.high(), -domain.low());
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
        bool const runsAcross = end > track.own().high() + roundedShare / 10.0 * track.turn();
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
