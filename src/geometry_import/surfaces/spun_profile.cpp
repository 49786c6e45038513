#include "geometry_import/surfaces/spun_profile.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "foundation/units.h"
#include "geometry_import/curves/curve_making.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/limits.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

constexpr int samples = 128;

// The profile's distance from the axis, which counts as negative on the other side.
class Radius {
public:
    Radius(curve const& profile, straight const& axis, QEBinterval const& over) : profile_(profile), axis_(axis) {
        QEBvector farthest;
        for (int i = 0; i <= samples; ++i)
            if (QEBvector const spoke = spokeAt(over.interpolate(double(i) / samples)); spoke.len() > farthest.len())
                farthest = spoke;
        greatest_ = farthest.len();
        if (greatest_ > 0.0) out_ = (1.0 / greatest_) * farthest;
    }
    double greatest() const { return greatest_; }
    double at(double t) const { return dot(spokeAt(t), out_); }
    double distanceAt(double t) const { return spokeAt(t).len(); }
    QEBposition footAt(double t) const { return profile_.eval_position(t) - spokeAt(t); }

    // From a place beside it to the one where the profile meets the axis.
    double meetingFrom(double t) const {
        for (int i = 0; i < 4; ++i) {
            double const speed = dot(profile_.eval_deriv(t), out_);
            if (!(std::fabs(speed) > QEBresmch * greatest_)) break;
            t -= at(t) / speed;
        }
        return t;
    }
    double meetingBetween(double low, double high) const {
        bool const falls = at(low) > 0.0;
        for (int i = 0; i < 60; ++i) {
            double const middle = 0.5 * (low + high);
            ((at(middle) > 0.0) == falls ? low : high) = middle;
        }
        return 0.5 * (low + high);
    }

    static QEBvector spokeTo(QEBposition const& point, straight const& axis) {
        QEBposition foot;
        axis.point_perp(point, foot);
        return point - foot;
    }

private:
    QEBvector spokeAt(double t) const { return spokeTo(profile_.eval_position(t), axis_); }
    curve const& profile_;
    straight const& axis_;
    QEBvector out_;
    double greatest_ = 0.0;
};

// Where the profile runs through the axis. One that passes it by has no such place.
std::vector<double> meetings(Radius const& radius, QEBinterval const& over) {
    double const beside = std::max(QEBresabs, 1e-6 * radius.greatest());
    std::vector<double> found;
    double last = 0.0, side = 0.0;
    for (int i = 0; i <= samples; ++i) {
        double const t = over.interpolate(double(i) / samples), now = radius.at(t);
        if (std::fabs(now) <= beside) continue; // its own ends may lie on the axis
        if (side * now < 0.0) {
            double const meeting = radius.meetingBetween(last, t);
            if (radius.distanceAt(meeting) <= beside) found.push_back(meeting);
        }
        last = t;
        side = now;
    }
    return found;
}

// The stretches between them. A closed profile goes on beyond its ends, unless the source ends it; the one that holds
// its start comes first.
std::vector<QEBinterval> sides(double period, std::vector<double> meetings, QEBinterval const& whole) {
    std::vector<QEBinterval> found;
    if (period > 0.0) {
        meetings.insert(meetings.begin(), meetings.back() - period);
    } else {
        meetings.insert(meetings.begin(), whole.low());
        meetings.push_back(whole.high());
    }
    for (std::size_t i = 1; i < meetings.size(); ++i) found.emplace_back(meetings[i - 1], meetings[i]);
    return found;
}

// An endless profile is a line. Turned about the axis, a place on it keeps its distance from each point there. The tip
// of a slender cone lies much farther away than any place on its rim, and what is nearly a tube has none.
QEBinterval stretchUnder(std::vector<QEBposition> const& places, curve const& profile, straight const& axis) {
    QEBinterval const whole = profile.param_range(), usual = detail::finite_part(whole);
    if (whole.is_finite()) return usual;
    QEBposition const start = profile.eval_position(0.0);
    QEBvector const along = profile.eval_deriv(0.0), outwards = along - dot(along, axis.direction) * axis.direction;
    double const own = axis.root.distance_to_point(start);
    double farthest = own;
    for (QEBposition const& place : places) farthest = std::max(farthest, axis.root.distance_to_point(place));
    double const around = 2.0 * (own + farthest) / along.len();
    double const toTip = 2.0 * std::fabs(dot(Radius::spokeTo(start, axis), outwards)) / outwards.len_sq();
    double constexpr mostSlender = 1000.0; // rounding leans a tube's line as well
    double const far = std::max({usual.high(), around, toTip < mostSlender * around ? toTip : 0.0});
    return {-far, far};
}

} // namespace

QEBinterval endedOnAxis(curve& profile, straight const& axis, QEBinterval const& range, double rounding) {
    if (!range.is_finite()) return range;
    Radius const radius(profile, axis, range);
    QEBinterval const whole = profile.param_range();
    double const slack = std::max(QEBresabs, std::min(ko_small_length(0.002), 0.01 * radius.greatest()));
    auto const ended = [&](double end, bool atLow) {
        // Cut where it comes nearest to the axis it may still pass it by, so a B-spline is moved. Edges keep their own.
        double const own = atLow ? whole.low() : whole.high();
        bs3_curve_def* const shape = splineOf(&profile);
        if (shape && std::fabs(own - end) <= QEBresnor && radius.distanceAt(end) <= slack) {
            int const pole = atLow ? 0 : shape->get_cur()->count() - 1;
            bs3_curve_set_ctrlpt(shape, pole, radius.footAt(end), shape->get_cur()->weight(pole));
            return end;
        }
        double const meeting = radius.meetingFrom(end);
        return std::fabs(meeting - end) <= rounding * range.length() ? meeting : end;
    };
    double const low = ended(range.low(), true);
    return {low, ended(range.high(), false)};
}

QEBinterval partBesideAxis(curve const& profile, straight const& axis, std::vector<QEBposition> const& places,
                           QEBinterval const& told) {
    QEBinterval const whole = told.is_finite() ? told : stretchUnder(places, profile, axis);
    Radius const radius(profile, axis, whole);
    std::vector<double> const found = meetings(radius, whole);
    bool const endsAtPlaces = !places.empty() && !told.is_finite() && !profile.param_range().is_finite();
    if (found.empty() && !endsAtPlaces) return told.is_finite() ? told : profile.param_range();

    double rounding = QEBresabs;
    for (QEBposition const& place : places) rounding = std::max(rounding, 1e-3 * Radius::spokeTo(place, axis).len());

    QEBinterval best;
    double least = std::numeric_limits<double>::infinity();
    for (QEBinterval const& side : sides(told.is_finite() ? 0.0 : profile.param_period(), found, whole)) {
        spline const there(new rot_spl_sur(profile, axis.root, axis.direction, side));
        double off = 0.0, low = side.high(), high = side.low();
        for (QEBposition const& place : places) {
            QEBpar_pos const foot = there.param(place);
            off += there.eval_position(foot).distance_to_point(place);
            low = std::min(low, foot.u);
            high = std::max(high, foot.u);
        }
        // Both halves of a circle make the same ball, and a face without places may lie anywhere.
        bool const isLonger = side.length() > best.length() + QEBresnor * whole.length();
        if (!(off < least - rounding) && !(off < least + rounding && isLonger)) continue;
        least = off;
        // Edges may reach beyond the places that are known of them, and round a single rim lies the pole.
        double const toPole = std::min(low - side.low(), side.high() - high);
        double const more = high - low > QEBresnor ? high - low : toPole;
        best = endsAtPlaces ? QEBinterval(std::max(side.low(), low - more), std::min(side.high(), high + more)) : side;
    }
    return best;
}
