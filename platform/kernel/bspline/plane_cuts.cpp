/*
 * Works out in closed form where a plane meets another plane, a sphere, a cylinder or a cone.
 * plane_cuts brings the plane to the front and picks the `cut` for the other surface. An empty
 * list means that there is no curve to give; no value means that the pair isn't handled here.
 */
#include "platform/kernel/bspline/plane_cuts.h"

#include <algorithm>
#include <cmath>

#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/frames.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/runtime/numbers.h"

namespace detail {

namespace {

using curves = std::vector<std::unique_ptr<curve>>;

curves one(std::unique_ptr<curve> c) {
    curves result;
    result.push_back(std::move(c));
    return result;
}

curves cut(plane const& a, plane const& b) {
    // The product of two vectors is the cross product: its length is the sine of the angle between
    // the planes.
    QEBvector const along = a.normal * b.normal;
    if (along.len() < QEBresnor) return {}; // parallel: nothing in common, or everything
    // The point of the line nearest to the first root.
    QEBvector const down = along * a.normal;
    // `down` lies in plane a at right angles to the line, so a step along it from a's root ends on
    // b. For z = 0 with its root at the origin and x = 3, that gives (3, 0, 0).
    QEBposition const root = a.root + down * (dot(b.root - a.root, b.normal) / dot(down, b.normal));
    return one(std::make_unique<straight>(root, normalise(along)));
}

curves cut(plane const& p, sphere const& s) {
    double const height = dot(s.centre - p.root, p.normal), radius = std::abs(s.radius);
    if (std::abs(height) > radius - QEBresabs) return {}; // a touch is a point, not a curve
    // By Pythagoras: radius 5 cut at height 3 leaves a circle of radius 4.
    double const across_radius = std::sqrt(radius * radius - height * height);
    return one(
        std::make_unique<ellipse>(s.centre - p.normal * height, p.normal, across(p.normal) * across_radius, 1.0));
}

// centre + a cos t + b sin t, turned so that the axes come out at right angles.
std::unique_ptr<curve> ellipse_through(QEBposition const& centre, QEBvector const& a, QEBvector const& b) {
    // This angle makes `major` the longest radius, so the ratio doesn't exceed 1. With a = (1, 0)
    // and b = (0, 2) it is 90 degrees, `major` becomes b and the ratio 0.5.
    double const angle = 0.5 * std::atan2(2 * dot(a, b), a.len_sq() - b.len_sq());
    QEBvector const major = a * std::cos(angle) + b * std::sin(angle);
    QEBvector const minor = b * std::cos(angle) - a * std::sin(angle);
    double ratio = minor.len() / major.len();
    if (std::abs(ratio - 1.0) < QEBresnor) ratio = 1.0;
    return std::make_unique<ellipse>(centre, normalise(major * minor), major, ratio);
}

std::optional<curves> cut(plane const& p, cone const& c) {
    QEBunit_vector const axis = c.base.normal;
    QEBvector const major = without_part_along(c.base.major, axis), minor = axis * major * c.base.ratio;
    QEBposition const centre = c.base.centre;
    double const steep = dot(axis, p.normal), height = dot(p.root - centre, p.normal);

    if (!c.cylinder()) {
        if (1 - std::abs(steep) > QEBresnor) return std::nullopt;
        double const along = height / steep;
        // Growth of the radius per unit along the axis, with its sign turned where the cosine is
        // negative. A base radius of 2 and a widening of 1 give radius 5 at 3 along the axis, and
        // nothing is left at -2.
        double const widening = (c.cosine < 0 ? -c.sine : c.sine) / std::abs(c.cosine);
        double const radius = major.len() + widening * along;
        if (radius < QEBresabs) return curves{}; // at the apex or beyond
        return one(std::make_unique<ellipse>(centre + axis * along, axis, normalise(major) * radius, c.base.ratio));
    }
    double const of_major = dot(major, p.normal), of_minor = dot(minor, p.normal);
    // Slides the centre and both radii along the axis into the plane. For radius 3 and steep = 0.6
    // one radius stretches to 5 and the other stays 3.
    if (std::abs(steep) > QEBresnor)
        return one(ellipse_through(centre + axis * (height / steep), major - axis * (of_major / steep),
                                   minor - axis * (of_minor / steep)));

    // The plane runs along the axis: rulings where major cos t + minor sin t reaches it.
    double const reach = std::hypot(of_major, of_minor);
    if (std::abs(height) > reach + QEBresabs) return curves{};
    // Solves reach * cos(t - middle) = height: reach 2 and height 1 put the rulings 60 degrees to
    // either side of `middle`. The clamp is needed because height may exceed reach by the
    // tolerance above.
    double const middle = std::atan2(of_minor, of_major), half = std::acos(std::clamp(height / reach, -1.0, 1.0));
    curves rulings;
    for (double const t : {middle - half, middle + half})
        rulings.push_back(std::make_unique<straight>(centre + major * std::cos(t) + minor * std::sin(t), axis));
    if (std::abs(height) > reach - QEBresabs) rulings.pop_back(); // it only touches
    return rulings;
}

} // namespace

std::optional<curves> plane_cuts(surface const& s1, surface const& s2) {
    // Swaps at most once, since the second call has a plane in front.
    if (!is_plane(&s1)) return is_plane(&s2) ? plane_cuts(s2, s1) : std::nullopt;
    auto const& flat = static_cast<plane const&>(s1);
    if (is_plane(&s2)) return cut(flat, static_cast<plane const&>(s2));
    if (is_sphere(&s2)) return cut(flat, static_cast<sphere const&>(s2));
    if (is_cone(&s2)) return cut(flat, static_cast<cone const&>(s2));
    return std::nullopt;
}

} // namespace detail
