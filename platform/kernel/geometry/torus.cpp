// Tori.

#include <algorithm>
#include <cmath>
#include <memory>

#include "platform/kernel/geometry/frames.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/runtime/numbers.h"

// Right-handed axes and radii worked out afresh from the torus for each use, so nothing has to be
// kept in step when it changes. The minor radius loses its sign here: the sign tells the side of
// the normal and must not move points.
struct torus::frame {
    explicit frame(torus const& t)
        : axis(t.normal), start(normalise(detail::across(axis, t.origin))), quarter(axis * start),
          major(t.major_radius), minor(std::fabs(t.minor_radius)) {}
    QEBvector spoke(double u) const { return std::cos(u) * start + std::sin(u) * quarter; }
    double ring(double v) const { return major + minor * std::cos(v); } // radius of the circle at this v
    bool open_tube() const { return major <= minor; }                   // the tube reaches the axis and ends there
    // The v at which the ring shrinks to zero, where cos v = -major / minor. With major 1 and
    // minor 2 that is acos(-0.5), about 2.094, so the open tube runs from -2.094 to 2.094.
    double last_v() const {
        return minor > 0.0 ? std::acos(std::clamp(-major / minor, -1.0, 1.0)) : 0.5 * detail::full_turn;
    }

    // Members are initialised in this order: start needs axis, and quarter needs both.
    QEBunit_vector const axis, start;
    QEBvector const quarter;
    double const major, minor;
};

torus::torus() = default;
torus::torus(QEBposition const& centre_, QEBunit_vector const& normal_, double major_radius_, double minor_radius_)
    : torus(centre_, normal_, major_radius_, minor_radius_, QEBunit_vector()) {}
torus::torus(QEBposition const& centre_, QEBunit_vector const& normal_, double major_radius_, double minor_radius_,
             QEBunit_vector const& origin_)
    : centre(centre_), normal(normal_), major_radius(major_radius_), minor_radius(minor_radius_), origin(origin_) {}

// Height above the centre at which an open tube meets the axis: radii 5 (minor) and 3 (major) give
// 4.
double torus::apex_dist() const { return tolm_sqrt(minor_radius * minor_radius - major_radius * major_radius); }

// A point is the centre plus ring times spoke plus the height along the axis. The derivative of
// ring by v is -sv and that of spoke by u is turned, from which the other terms follow.
void torus::eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1, QEBvector* d2, int) const {
    frame const f(*this);
    double const ring = f.ring(uv.v), cv = f.minor * std::cos(uv.v), sv = f.minor * std::sin(uv.v);
    QEBvector const spoke = f.spoke(uv.u), turned = std::cos(uv.u) * f.quarter - std::sin(uv.u) * f.start;
    p = centre + (ring * spoke + sv * f.axis);
    if (d1) {
        d1[0] = ring * turned;
        d1[1] = cv * f.axis - sv * spoke;
    }
    if (d2) {
        d2[0] = -ring * spoke;
        d2[1] = -sv * turned;
        d2[2] = -cv * spoke - sv * f.axis;
    }
}

// Taken from the circle of the tube rather than from Su x Sv, which vanishes where the ring has
// radius zero. So there is a normal at the ends of an open tube too.
QEBunit_vector torus::unit_normal(QEBpar_pos const& uv) const {
    frame const f(*this);
    QEBunit_vector const outwards = normalise(std::cos(uv.v) * f.spoke(uv.u) + std::sin(uv.v) * f.axis);
    return minor_radius < 0.0 ? -outwards : outwards;
}

int torus::left_handed() const { return minor_radius < 0.0; }

bool torus::singular_at_v(double v) const { return std::fabs(frame(*this).ring(v)) <= QEBresabs; }

// The circle starts at f.start and turns about the axis, so its own parameter is u. The result is
// null outside the range or where the circle is a single point; otherwise the caller owns it.
curve* torus::u_param_line(double v) const {
    if (!has_line_at_v(v)) return nullptr;
    frame const f(*this);
    auto ring = std::make_unique<ellipse>(centre + f.minor * std::sin(v) * f.axis, f.axis, f.ring(v) * f.start, 1.0);
    if (m_limits_u.set()) ring->limit(param_range_u());
    return ring.release();
}

curve* torus::v_param_line(double u) const {
    if (!has_line_at_u(u)) return nullptr;
    frame const f(*this);
    QEBunit_vector const spoke = normalise(f.spoke(u));
    // With spoke x axis as its normal the circle sets out from the spoke towards the axis, as v
    // does; the opposite normal would run v backwards.
    auto tube = std::make_unique<ellipse>(centre + f.major * spoke, normalise(spoke * f.axis), f.minor * spoke, 1.0);
    // An open tube is not periodic and needs cutting even without limits, or the line would go on
    // through the axis.
    if (!periodic_v() || m_limits_v.set()) tube->limit(param_range_v());
    return tube.release();
}

QEBbox torus::bound(optional_ref<QEBpar_box const> over, optional_ref<QEBtransf const> t) const {
    QEBpar_box const wanted = over ? *over : param_range(), whole = whole_range();
    if (wanted.is_empty()) return {};
    QEBinterval const u = wanted.u_range().is_finite() ? wanted.u_range() : whole.u_range();
    QEBinterval const v = wanted.v_range().is_finite() ? wanted.v_range() : whole.v_range();
    frame const f(*this);
    // Along a direction, a point reaches middle + major * reach + minor * (reach * cos v + rise *
    // sin v). For a full torus about the origin with radii 5 and 2, seen along start, reach 1
    // gives 3 to 7 and reach -1 gives -7 to -3, together -7 to 7.
    return detail::box_of_extents(
        [&](QEBvector const& direction) {
            // For each v the circle reaches farthest at one end of the spokes' extent, at the same one whatever v, as
            // long as its radius keeps its sign. So the extremes in v along both ends are the extremes of the piece.
            QEBinterval const spokes = detail::arc_extent(dot(f.start, direction), dot(f.quarter, direction), u);
            double const rise = dot(f.axis, direction), middle = dot(centre - QEBposition(), direction);
            QEBinterval extent;
            for (double const reach : {spokes.low(), spokes.high()}) {
                QEBinterval const tube = detail::arc_extent(f.minor * reach, f.minor * rise, v);
                double const ring = middle + f.major * reach;
                extent |= QEBinterval(ring + tube.low(), ring + tube.high());
            }
            return extent;
        },
        t);
}

// Only the sign changes, which turns unit_normal and left_handed together and leaves points and
// parameters alone. Subtracting from 0.0 keeps a zero radius from becoming -0.0.
void torus::negate() { minor_radius = 0.0 - minor_radius; }

surface& torus::operator*=(QEBtransf const& t) {
    detail::want_similarity(t);
    if (t.mirrors()) m_limits_u.negate(); // the angle runs the other way from now on
    // Must come before normal changes, since the frame is derived from the old normal and origin.
    // Storing the transformed start keeps u = 0 on the same material line.
    origin = frame(*this).start * t;
    centre = centre * t;
    normal = normal * t;
    major_radius *= t.factor();
    minor_radius *= t.factor();
    return *this;
}

// Equal tori also agree in the side of the normal, by the sign of minor_radius, and in where u
// starts. Limits are not compared.
bool torus::operator==(surface const& other) const {
    if (!same_kind(other)) return false;
    auto const& t = static_cast<torus const&>(other);
    return detail::same_point(centre, t.centre) && detail::same_direction(normal, t.normal) &&
           detail::same_length(major_radius, t.major_radius) && detail::same_length(minor_radius, t.minor_radius) &&
           detail::same_direction(frame(*this).start, frame(t).start);
}

QEBpar_box torus::whole_range() const {
    QEBinterval const turn(0.0, detail::full_turn);
    frame const f(*this);
    if (!f.open_tube()) return {turn, turn};
    return {turn, QEBinterval(-f.last_v(), f.last_v())};
}
QEBpar_vec torus::whole_periods() const {
    return {detail::full_turn, frame(*this).open_tube() ? 0.0 : detail::full_turn};
}

// Solves the foot directly: v is the angle about the tube's centre in the half plane through the
// point, and u the angle about the axis. With major 5, a point 8 out and 3 above has beside 3 and
// above 3, so v is pi / 4.
QEBpar_pos torus::nearest(QEBposition const& p, optional_ref<QEBpar_pos const> guess) const {
    frame const f(*this);
    QEBvector const to_point = p - centre;
    double const x = dot(to_point, f.start), y = dot(to_point, f.quarter), out = std::hypot(x, y);
    double const beside = out - f.major, above = dot(to_point, f.axis);

    double v = std::atan2(above, beside);
    // On the centre circle of the tube all v are equally near, so the guess decides, or else the
    // start of the range.
    if (std::hypot(beside, above) <= 1e-3 * QEBresabs) v = guess ? guess->v : param_range_v().low();
    if (f.open_tube()) v = std::clamp(v, -f.last_v(), f.last_v());
    // On the axis, or where the foot's ring is a point, u has no influence and is likewise taken
    // from the guess or the range.
    bool const free = out <= 1e-3 * QEBresabs || std::fabs(f.ring(v)) <= 1e-3 * QEBresabs;
    return {!free ? std::atan2(y, x) : guess ? guess->u : param_range_u().low(), v};
}
