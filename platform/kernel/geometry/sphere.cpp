// Spheres.

#include <cmath>
#include <memory>

#include "platform/kernel/geometry/frames.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/runtime/numbers.h"

// Evaluates and edits spheres by latitude u and longitude v, through a set of perpendicular axes
// that is rebuilt from the public fields on each call. The origin takes precedence: the pole is
// adjusted to be perpendicular to it, and a missing origin is chosen from the pole. `quarter`, the
// direction at longitude pi/2, follows from those two, so the members must stay declared in this
// order. The axes carry the absolute radius, and its sign decides only which way the normal points
// and the handedness.
struct sphere::frame {
    explicit frame(sphere const& s)
        : start(s.origin.is_zero(0.0) ? detail::across(s.pole) : s.origin),
          pole(normalise(detail::across(start, s.pole))), quarter(pole * start), radius(std::fabs(s.radius)) {}
    QEBvector spoke(double v) const { return std::cos(v) * start + std::sin(v) * quarter; }
    QEBvector outwards(QEBpar_pos const& uv) const { return std::cos(uv.u) * spoke(uv.v) + std::sin(uv.u) * pole; }

    QEBunit_vector const start, pole;
    QEBvector const quarter;
    double const radius;
};

sphere::sphere() = default;
sphere::sphere(QEBposition const& centre_, double radius_) : centre(centre_), radius(radius_) {}

void sphere::eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1, QEBvector* d2, int) const {
    frame const f(*this);
    double const cu = std::cos(uv.u), su = std::sin(uv.u);
    QEBvector const spoke = f.spoke(uv.v), turned = std::cos(uv.v) * f.quarter - std::sin(uv.v) * f.start;
    QEBvector const out = f.radius * (cu * spoke + su * f.pole);
    p = centre + out;
    if (d1) {
        d1[0] = f.radius * (cu * f.pole - su * spoke);
        d1[1] = f.radius * cu * turned;
    }
    if (d2) {
        // Along a meridian the point circles the centre, so the second derivative in u points
        // straight back at it.
        d2[0] = -out;
        d2[1] = -f.radius * su * turned;
        d2[2] = -f.radius * cu * spoke;
    }
}

QEBunit_vector sphere::unit_normal(QEBpar_pos const& uv) const {
    // Taken from the direction and not from the derivatives, because the v derivative vanishes at
    // the poles and both vanish for radius 0.
    QEBunit_vector const outwards = normalise(frame(*this).outwards(uv));
    return radius < 0.0 ? -outwards : outwards;
}

// At u = v = 0 with the default axes the derivatives point along z and y, and z * y is -x, which
// is inwards. An outward normal is therefore the left-handed case, radius 0 included.
int sphere::left_handed() const { return !(radius < 0.0); }

// Tests the radius of the parallel, a length, so how near a pole counts as singular depends on the
// size of the sphere.
bool sphere::singular_at_u(double u) const { return std::fabs(radius * std::cos(u)) <= QEBresabs; }

curve* sphere::u_param_line(double v) const {
    if (!has_line_at_v(v)) return nullptr;
    frame const f(*this);
    QEBunit_vector const spoke = normalise(f.spoke(v));
    // With `spoke * pole` as its normal the ellipse turns from the spoke towards the pole, so its
    // parameter is the latitude.
    auto meridian = std::make_unique<ellipse>(centre, normalise(spoke * f.pole), f.radius * spoke, 1.0);
    meridian->limit(param_range_u());
    return meridian.release();
}

curve* sphere::v_param_line(double u) const {
    if (!has_line_at_u(u)) return nullptr;
    frame const f(*this);
    // For radius 2 and u = pi/6 the centre is raised by 1 and the circle has radius 1.732; v = 0
    // lies on `start`.
    auto parallel = std::make_unique<ellipse>(centre + f.radius * std::sin(u) * f.pole, f.pole,
                                              f.radius * std::cos(u) * f.start, 1.0);
    parallel->limit(param_range_v());
    return parallel.release();
}

QEBbox sphere::bound(optional_ref<QEBpar_box const> over, optional_ref<QEBtransf const> t) const {
    QEBpar_box const wanted = over ? *over : param_range();
    if (wanted.is_empty()) return {};
    // Latitudes beyond the poles are cut off, since the extents below rely on cos u not being
    // negative. The cut can leave nothing, hence the second test for emptiness.
    QEBinterval const u = detail::common_part(wanted.u_range(), whole_range().u_range());
    QEBinterval const v = wanted.v_range().is_finite() ? wanted.v_range() : whole_range().v_range();
    if (u.is_empty()) return {};
    frame const f(*this);
    return detail::box_of_extents(
        [&](QEBvector const& direction) {
            // cos u is never negative, so the spoke that reaches farthest does so at every latitude.
            QEBinterval const spokes = detail::arc_extent(dot(f.start, direction), dot(f.quarter, direction), v);
            double const rise = dot(f.pole, direction), middle = dot(centre - QEBposition(), direction);
            // Extent along one direction, first over the longitudes and then over the latitudes. A
            // whole sphere of radius 2 centred at x = 1 gives -1 to 3 along x.
            return QEBinterval(middle + f.radius * detail::arc_extent(spokes.low(), rise, u).low(),
                               middle + f.radius * detail::arc_extent(spokes.high(), rise, u).high());
        },
        t);
}

// Subtracting from 0.0 keeps a zero radius at +0.0, where a unary minus would give -0.0. No point
// moves.
void sphere::negate() { radius = 0.0 - radius; }

surface& sphere::operator*=(QEBtransf const& t) {
    detail::want_similarity(t);
    // After a mirror `pole * start` gives the opposite of the mirrored `quarter`, so what was at v
    // is found at -v: limits of 0 to pi/2 become -pi/2 to 0.
    if (t.mirrors()) m_limits_v.negate(); // the angle runs the other way from now on
    // Taken before any field changes, so that origin and pole both come from the old axes. A
    // chosen origin is thereby stored and stays fixed to the sphere.
    frame const f(*this);
    centre = centre * t;
    radius *= t.factor();
    origin = f.start * t;
    pole = f.pole * t;
    return *this;
}

bool sphere::operator==(surface const& other) const {
    if (!same_kind(other)) return false;
    auto const& s = static_cast<sphere const&>(other);
    // Comparing the axes and not the fields lets a missing origin equal the same direction given
    // explicitly.
    frame const mine(*this), its(s);
    return detail::same_point(centre, s.centre) && detail::same_length(radius, s.radius) &&
           detail::same_direction(mine.start, its.start) && detail::same_direction(mine.pole, its.pole);
}

QEBpar_box sphere::whole_range() const {
    double const quarter = 0.25 * detail::full_turn;
    return {QEBinterval(-quarter, quarter), QEBinterval(-2.0 * quarter, 2.0 * quarter)};
}
QEBpar_vec sphere::whole_periods() const { return {0.0, detail::full_turn}; }

QEBpar_pos sphere::nearest(QEBposition const& p, optional_ref<QEBpar_pos const> guess) const {
    frame const f(*this);
    QEBvector const to_point = p - centre;
    double const x = dot(to_point, f.start), y = dot(to_point, f.quarter), out = std::hypot(x, y);
    double const u = std::atan2(dot(to_point, f.pole), out);
    // On the axis, or where the foot is at a pole, every longitude is equally near. The guess then
    // decides, or the low end of the v range, so the answer does not hang on rounding noise.
    bool const free = out <= 1e-3 * QEBresabs || std::fabs(f.radius * std::cos(u)) <= 1e-3 * QEBresabs;
    return {u, !free ? std::atan2(y, x) : guess ? guess->v : param_range_v().low()};
}
