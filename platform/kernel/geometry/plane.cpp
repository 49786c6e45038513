// Planes.

#include <algorithm>
#include <memory>

#include "platform/kernel/geometry/frames.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/runtime/numbers.h"

// Evaluates, cuts, bounds, moves and compares planes through two in-plane derivative vectors that
// are worked out anew from the public fields on each call. U is made first and V is the normal
// crossed with it, so with normal (0,0,1) and U (2,0,0), V is (0,2,0), or (0,-2,0) when
// `v_reversed` is set. Since V is derived, whatever changes the normal must settle that flag with
// it.
struct plane::frame {
    explicit frame(plane const& p) : u(detail::across(p.normal, p.u_vector)), v(p.normal * u) {
        if (p.v_reversed) v = -v;
    }
    QEBvector u, v; // derivatives
};

plane::plane() = default;
plane::plane(QEBposition const& root_, QEBunit_vector const& normal_) : root(root_), normal(normal_) {}

void plane::eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1, QEBvector* d2, int) const {
    frame const f(*this);
    p = root + (uv.u * f.u + uv.v * f.v);
    if (d1) {
        d1[0] = f.u;
        d1[1] = f.v;
    }
    // The three second derivatives are zero because both parameters enter linearly.
    if (d2) std::fill(d2, d2 + 3, QEBvector());
}

QEBunit_vector plane::unit_normal(QEBpar_pos const&) const { return normal; }
int plane::left_handed() const { return v_reversed != 0; }

curve* plane::u_param_line(double v) const {
    if (!has_line_at_v(v)) return nullptr;
    frame const f(*this);
    // Direction and length go in separately, so the line advances by |U| per unit and its
    // parameter is u. The caller owns the result.
    auto line = std::make_unique<straight>(root + v * f.v, normalise(f.u), f.u.len());
    line->limit(param_range_u());
    return line.release();
}

curve* plane::v_param_line(double u) const {
    if (!has_line_at_u(u)) return nullptr;
    frame const f(*this);
    auto line = std::make_unique<straight>(root + u * f.u, normalise(f.v), f.v.len());
    line->limit(param_range_v());
    return line.release();
}

QEBbox plane::bound(optional_ref<QEBpar_box const> over, optional_ref<QEBtransf const> t) const {
    QEBpar_box const wanted = over ? *over : param_range();
    if (wanted.is_empty()) return {};
    QEBinterval const u = detail::finite_part(wanted.u_range()), v = detail::finite_part(wanted.v_range());
    QEBbox box;
    // A stretch of a plane is a parallelogram, so its four corners bound it. They are transformed
    // before the box grows, which keeps it tighter than transforming a finished box.
    for (QEBpar_pos const& corner :
         {QEBpar_pos{u.low(), v.low()}, {u.low(), v.high()}, {u.high(), v.low()}, {u.high(), v.high()}}) {
        QEBposition const place = eval_position(corner);
        box |= t ? place * *t : place;
    }
    return box;
}

void plane::negate() {
    normal = -normal;
    // Turning the normal alone would turn V too; the flag undoes that, so each point keeps its u
    // and v.
    v_reversed = !v_reversed;
}

surface& plane::operator*=(QEBtransf const& t) {
    detail::want_similarity(t);
    // This has to precede the change of `normal`, which it still reads in its old place.
    u_vector = detail::across(normal, u_vector) * t; // a direction that was missing stays the one it was
    root = root * t;
    normal = normal * t;
    if (t.mirrors()) v_reversed = !v_reversed;
    return *this;
}

bool plane::operator==(surface const& other) const {
    if (!same_kind(other)) return false;
    auto const& p = static_cast<plane const&>(other);
    return detail::same_point(root, p.root) && detail::same_direction(normal, p.normal) &&
           detail::same_direction(frame(*this).u, frame(p).u) && left_handed() == p.left_handed();
}

QEBpar_pos plane::nearest(QEBposition const& p, optional_ref<QEBpar_pos const>) const {
    frame const f(*this);
    QEBvector const to_point = p - root;
    // U and V are at right angles, so each parameter is a separate projection: with U (2,0,0), a
    // point 6 along x gives 12 / 4 = 3.
    return {dot(to_point, f.u) / f.u.len_sq(), dot(to_point, f.v) / f.v.len_sq()};
}
