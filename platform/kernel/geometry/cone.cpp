// Cones and cylinders.

#include <algorithm>
#include <cmath>
#include <limits>
#include <memory>

#include "platform/kernel/bspline/feet.h"
#include "platform/kernel/geometry/frames.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/runtime/numbers.h"

// The cone in the form that the formulas below use: a point is the base centre, plus the way along
// the axis, plus radius_at(u) times spoke(v). It is computed afresh from the cone's fields in each
// method, so it can't go stale when they change.
struct cone::frame {
    // A negative cosine only says that the normal points inwards. Flipping both signs back here
    // leaves points and derivatives of a negated cone as they were.
    explicit frame(cone const& c)
        : axis(c.base.normal), first(normalise(detail::across(axis, c.base.major))),
          second(c.base.ratio * (axis * first)), radius(detail::without_part_along(c.base.major, axis).len()),
          sine(c.cosine < 0.0 ? -c.sine : c.sine), cosine(std::fabs(c.cosine)),
          per_u(c.u_scale == 0.0 ? 1.0 : c.u_scale) {
        if (c.u_reversed) per_u = -per_u;
        // An exact zero keeps the radius constant and lets later code compare the sine with 0.0
        // before dividing by it.
        if (c.cylinder()) sine = 0.0;
    }
    QEBvector spoke(double v) const { return std::cos(v) * first + std::sin(v) * second; }
    QEBvector turned(double v) const { return std::cos(v) * second - std::sin(v) * first; } // derivative of the spoke
    QEBvector slope(double v) const { return cosine * axis + sine * spoke(v); }
    double radius_at(double u) const { return radius + sine * per_u * u; }
    // Where radius_at() becomes zero: radius 3, sine 0.6 and per_u 1 give -5. Not for a cylinder,
    // whose sine is zero.
    double apex_u() const { return -radius / sine / per_u; }
    bool circular() const { return second.len_sq() > 0.0 && std::fabs(second.len() - 1.0) <= QEBresmch; }

    // The order of these members counts, as each initialiser uses the ones before it.
    QEBunit_vector const axis, first;
    QEBvector const second;
    double radius, sine, cosine;
    double per_u; // way along the slope for a unit of u
};

cone::cone() = default;
cone::cone(ellipse const& base_, double sine_, double cosine_, double u_scale_)
    : base(base_), sine(sine_), cosine(cosine_), u_scale(u_scale_ == 0.0 ? 1.0 : u_scale_) {}
cone::cone(QEBposition const& centre, QEBunit_vector const& axis, QEBvector const& major, double ratio, double sine_,
           double cosine_, double u_scale_)
    : cone(ellipse(centre, axis, major, ratio), sine_, cosine_, u_scale_) {}

// Within QEBresnor a slight slope counts as none, since its apex would lie too far off to compute
// with.
int cone::cylinder() const { return std::fabs(sine) < QEBresnor; }

QEBposition cone::apex() const {
    if (cylinder()) {
        double const far = std::numeric_limits<double>::infinity();
        return {far, far, far};
    }
    frame const f(*this);
    // With radius 3, sine 0.6 and cosine 0.8 the apex lies 4 below the centre, whatever the scale
    // of u.
    return base.centre - f.cosine * f.radius / f.sine * f.axis;
}

// The surface is straight in u, so its second derivative there is zero. If given, d1 needs room
// for two vectors (u, v) and d2 for three (uu, uv, vv).
void cone::eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1, QEBvector* d2, int) const {
    frame const f(*this);
    QEBvector const spoke = f.spoke(uv.v), turned = f.turned(uv.v);
    double const radius = f.radius_at(uv.u);
    p = base.centre + (f.cosine * f.per_u * uv.u * f.axis + radius * spoke);
    if (d1) {
        d1[0] = f.per_u * (f.cosine * f.axis + f.sine * spoke);
        d1[1] = radius * turned;
    }
    if (d2) {
        d2[0] = QEBvector();
        d2[1] = f.per_u * f.sine * turned;
        d2[2] = -radius * spoke;
    }
}

QEBunit_vector cone::unit_normal(QEBpar_pos const& uv) const {
    frame const f(*this);
    // Uses the turned spoke without its radius. The v derivative itself vanishes at the apex and
    // would leave no direction.
    QEBunit_vector const outwards = normalise(f.turned(uv.v) * f.slope(uv.v)); // has an answer at the apex, too
    return cosine < 0.0 ? -outwards : outwards;
}

// With positive cosine and u not reversed, the u derivative crossed with the v derivative points
// inwards while the normal points outwards, hence left-handed. Either flag alone turns one of the
// two; both together cancel out.
int cone::left_handed() const { return (cosine < 0.0) == (u_reversed != 0); }

bool cone::singular_at_u(double u) const {
    // The longer half axis decides: with ratio 4 the ring is four times as wide across as along
    // the major axis.
    return std::fabs(frame(*this).radius_at(u)) * std::max(1.0, std::fabs(base.ratio)) <= QEBresabs;
}

curve* cone::u_param_line(double v) const {
    if (!has_line_at_v(v)) return nullptr;
    frame const f(*this);
    QEBvector const step = f.per_u * f.slope(v);
    // The line starts on the base ring and its scale is the length of a whole step, so its
    // parameter equals u. A negative per_u ends up in the direction. The caller owns the result.
    auto line = std::make_unique<straight>(base.centre + f.radius * f.spoke(v), normalise(step), step.len());
    line->limit(param_range_u());
    return line.release();
}

curve* cone::v_param_line(double u) const {
    if (!has_line_at_u(u)) return nullptr;
    frame const f(*this);
    // The ring's major axis lies along the first spoke and has no offset, so its parameter equals
    // v. Without limits in v it stays a full, periodic ellipse.
    auto ring = std::make_unique<ellipse>(base.centre + f.cosine * f.per_u * u * f.axis, base.normal,
                                          f.radius_at(u) * f.first, base.ratio);
    if (m_limits_v.set()) ring->limit(param_range_v());
    return ring.release();
}

// Finds the extent along each direction it is asked for. For a fixed v the surface is linear in u,
// so the extremes lie on the two end rings and nothing between them needs a look.
QEBbox cone::bound(optional_ref<QEBpar_box const> over, optional_ref<QEBtransf const> t) const {
    QEBpar_box const wanted = over ? *over : param_range();
    if (wanted.is_empty()) return {};
    QEBinterval const u = detail::finite_part(wanted.u_range());
    // An unbounded angle covers no more than one full turn does.
    QEBinterval const v = wanted.v_range().is_finite() ? wanted.v_range() : QEBinterval(0.0, detail::full_turn);
    frame const f(*this);
    return detail::box_of_extents(
        [&](QEBvector const& direction) {
            QEBinterval extent;
            for (double const end : {u.low(), u.high()}) { // straight between the two rings
                // The ring's centre along the direction; the arc's swing is added to it on both
                // sides.
                double const middle =
                    dot(base.centre - QEBposition(), direction) + f.cosine * f.per_u * end * dot(f.axis, direction);
                double const radius = f.radius_at(end);
                QEBinterval const ring =
                    detail::arc_extent(radius * dot(f.first, direction), radius * dot(f.second, direction), v);
                extent |= QEBinterval(middle + ring.low(), middle + ring.high());
            }
            return extent;
        },
        t);
}

void cone::negate() {
    // Subtracting from 0.0 keeps a cylinder's sine from becoming a negative zero.
    sine = 0.0 - sine;
    cosine = -cosine;
}

// Keeps the parameters of each point, except that a mirror turns v into -v: limits of [0.5, 1]
// become [-1, -0.5]. The scale of u must grow with the shape; under a doubling, u = 5 on a
// circular cone lies 10 instead of 5 from the base ring.
surface& cone::operator*=(QEBtransf const& t) {
    detail::want_similarity(t);
    if (t.mirrors()) m_limits_v.negate(); // the angle runs the other way from now on
    base.centre = base.centre * t;
    base.normal = base.normal * t; // carried along by a mirror as well, unlike that of an ellipse
    base.major = base.major * t;
    u_scale = (u_scale == 0.0 ? 1.0 : u_scale) * t.factor();
    return *this;
}

bool cone::operator==(surface const& other) const {
    if (!same_kind(other)) return false;
    auto const& c = static_cast<cone const&>(other);
    // Equal means equal parameters too: the same cone described from another base ring differs.
    // Comparing per_u through the frame takes in the reversal of u and treats a scale of 0 as 1.
    return detail::same_point(base.centre, c.base.centre) && detail::same_direction(base.normal, c.base.normal) &&
           same_vector(base.major, c.base.major, QEBresabs) && detail::same_number(base.ratio, c.base.ratio) &&
           detail::same_number(sine, c.sine) && detail::same_number(cosine, c.cosine) &&
           detail::same_number(frame(*this).per_u, frame(c).per_u);
}

// Only the half that holds the base ring belongs to the cone, so u ends at the apex. Radius 3 and
// sine 0.6 give everything from -5 upwards; with sine -0.6 it is everything up to 5.
QEBpar_box cone::whole_range() const {
    QEBinterval const v(0.0, detail::full_turn);
    if (cylinder()) return {detail::everywhere(), v};
    frame const f(*this);
    bool const widens = f.sine * f.per_u > 0.0;
    double const apex = f.apex_u();
    return {widens ? QEBinterval(apex, 0.0, QEBinterval::low_only) : QEBinterval(0.0, apex, QEBinterval::high_only), v};
}
QEBpar_vec cone::whole_periods() const { return {0.0, detail::full_turn}; }

QEBpar_pos cone::nearest(QEBposition const& p, optional_ref<QEBpar_pos const> guess) const {
    frame const f(*this);
    QEBvector const to_point = p - base.centre;
    double const height = dot(to_point, f.axis);
    double const x = dot(to_point, f.first), y = dot(to_point, f.second);

    // In the half plane of the point the cone is a ray that starts at the apex.
    auto const up_the_slope = [&](double out) {
        // Projects the point onto the ray, measured from the base ring. Radius 3, sine 0.6, cosine
        // 0.8 and a point 5 out at height 0 give u = 1.2.
        double const u =
            ((out - f.radius) * f.sine + height * f.cosine) / (f.sine * f.sine + f.cosine * f.cosine) / f.per_u;
        // A foot beyond the apex would lie on the other half, so the apex itself is the nearest
        // point.
        return f.sine != 0.0 && f.radius_at(u) < 0.0 ? f.apex_u() : u;
    };
    if (f.circular()) {
        double const out = std::hypot(x, y), u = up_the_slope(out);
        // On the axis, or with the foot on the apex, no angle is nearer than another. The guess
        // then keeps its angle, so that a sequence of points doesn't jump.
        bool const free = out <= 1e-3 * QEBresabs || f.radius_at(u) <= 1e-3 * QEBresabs;
        return {u, !free ? std::atan2(y, x) : guess ? guess->v : param_range_v().low()};
    }

    // An ellipse has no closed form. The foot lies no farther off than the base ring does.
    double const widest = f.radius * std::max(1.0, f.second.len());
    // The least length of the slope over all angles, so that the reach below is never too short.
    double const steepness = std::hypot(f.cosine, f.sine * std::min(1.0, f.second.len()));
    // The foot is at most the point's distance plus the widest radius away from the point, which
    // bounds its way from the base ring by twice that sum. With 4 and 3, a steepness of 1 and
    // per_u 1 the reach is 16.
    double const reach = 2.0 * (to_point.len() + widest + 1.0) / steepness / std::fabs(f.per_u);
    QEBpar_box const whole = whole_range();
    QEBpar_box const range(detail::common_part(whole.u_range(), QEBinterval(-reach, reach)), whole.v_range());
    std::vector<bs_surface_data::start> samples;
    for (int i = 0; i < 16; ++i) {
        double const v = i * detail::full_turn / 16.0;
        // Treats the slice at this angle as if it stood at right angles to the ring. That is not
        // exact on an ellipse but good enough to start from.
        QEBpar_pos const uv{up_the_slope(dot(to_point, f.spoke(v)) / f.spoke(v).len()), v};
        samples.push_back({uv, eval_position(uv)});
    }
    auto const evaluator = [this](QEBpar_pos const& uv, QEBposition& at, QEBvector* first, QEBvector* second,
                                  int quadrant) { eval(uv, at, first, second, quadrant); };
    QEBpar_pos foot = detail::nearest_on_surface({evaluator, range, whole_periods()}, samples, p, guess);
    if (guess && f.radius_at(foot.u) <= 1e-3 * QEBresabs) foot.v = guess->v; // free on the apex
    return foot;
}

// The kind must be tested first, as the cast itself checks nothing.
bool is_cylinder(surface const* s) { return is_cone(s) && static_cast<cone const*>(s)->cylinder(); }
