#include "geometry_import/surface_comparison.h"

#include <cmath>
#include <utility>
#include <vector>

#include "platform/kernel/bspline/records.h"
#include "platform/kernel/bspline/reshaping.h"
#include "platform/kernel/geometry/frames.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/geometry/store.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// Every test passes only on a true comparison, so surfaces with numbers that are none are never the same.
bool equal(double a, double b) { return std::abs(a - b) <= QEBresnor; }
bool parallel(QEBvector const& a, QEBvector const& b) { // in either direction
    return (a * b).is_zero(QEBresnor);
}

bool same(plane const& first, plane const& second) {
    return same_vector(first.normal, second.normal, QEBresnor) &&
           std::abs(dot(first.root - second.root, first.normal)) < QEBresabs;
}

// The bases may lie at different heights, as long as their radii follow the slope.
bool same(cone const& first, cone const& second) {
    ellipse const &base = first.base, &other = second.base;
    QEBvector const apart = base.centre - other.centre;
    if (!parallel(base.normal, other.normal) || !parallel(apart, base.normal)) return false;
    if (!equal(base.ratio, other.ratio)) return false;
    bool const circular = base.ratio >= 1.0 - QEBresnor; // then the major axis may point anywhere
    if (!circular && !parallel(normalise(base.major), normalise(other.major))) return false;

    // Seen along the opposite axis, a cone that opens closes.
    double const sine = dot(base.normal, other.normal) > 0.0 ? second.sine : -second.sine;
    if (!equal(first.cosine, second.cosine) || !equal(first.sine, sine)) return false;
    double const growth = dot(apart, base.normal) * first.sine / first.cosine;
    return std::abs(base.major.len() - other.major.len() - growth) <= QEBresabs;
}

bool same(sphere const& first, sphere const& second) { // a hollow one has a negative radius
    return first.centre.distance_to_point(second.centre) <= QEBresabs &&
           std::abs(first.radius - second.radius) < QEBresabs;
}

bool same(torus const& first, torus const& second) {
    return first.centre.distance_to_point(second.centre) <= QEBresabs && parallel(first.normal, second.normal) &&
           std::abs(first.major_radius - second.major_radius) <= QEBresabs &&
           std::abs(first.minor_radius - second.minor_radius) < QEBresabs;
}

// Looks at what a file would hold of a shape.
class NumberCheck : public field_sink {
public:
    void put(int) override {}
    void put(double number) override { areMeasures = areMeasures && detail::is_measure(number); }
    bool areMeasures = true;
};

// Not all numbers show in the points. Nor does it that a source left out the pole of a ball, which then chooses one.
bool canBeStored(surface const& shape) {
    if (is_sphere(&shape) && static_cast<sphere const&>(shape).pole.is_zero(0.0)) return false;
    NumberCheck numbers;
    shape.store(numbers);
    return numbers.areMeasures;
}

template <class Kind>
bool sameAs(surface const& first, surface const& second) {
    return same(static_cast<Kind const&>(first), static_cast<Kind const&>(second));
}

} // namespace

bool ko_same_surfaces(surface const& first, surface const& second) {
    if (first.type() != second.type()) return false;
    if (is_plane(&first)) return sameAs<plane>(first, second);
    if (is_cone(&first)) return sameAs<cone>(first, second);
    if (is_sphere(&first)) return sameAs<sphere>(first, second);
    if (is_torus(&first)) return sameAs<torus>(first, second);
    return is_spline(&first) && first == second;
}

bool ko_has_points(surface const& shape) {
    auto const within = [](QEBinterval const& range, double part) {
        return detail::finite_part(range).interpolate(part);
    };
    QEBpar_box const range = shape.param_range();
    bool isWide = is_spline(&shape);
    for (double const part : {0.3, 0.8}) {
        QEBpar_pos const uv{within(range.u_range(), part), within(range.v_range(), 1.0 - part)};
        QEBposition point;
        QEBvector along[2];
        shape.eval(uv, point, along);
        if (!detail::within_reach(point) || !std::isfinite(along[0].len() + along[1].len())) return false;
        isWide |= (along[0] * along[1]).len() > QEBresmch * along[0].len() * along[1].len(); // not at an apex
    }
    return isWide && (is_spline(&shape) || canBeStored(shape));
}

std::unique_ptr<surface> ko_extended(surface const& shape, QEBpar_box const& wanted) {
    std::unique_ptr<surface> wider(shape.copy_surf());
    outcome const result = api_block([&] {
        extension_info inU, inV;
        extend_surface(*wider, wanted, 1, inU, inV);
    });
    return result.ok() && ko_has_points(*wider) ? std::move(wider) : nullptr;
}
