/*
 * Builds the questions common to surfaces of different kinds (normals, ranges, closedness, feet of
 * points) on a few virtual methods such as eval, clone, whole_range and whole_periods. Parameters
 * become points through eval; the way back runs from test_point_tol and point_perp through param
 * to nearest, after which param picks the periodic copy. The limits in m_limits_u and m_limits_v
 * are the shared state: limit and unlimit change them, param_range and the periods are derived
 * from them, and nearest searches the whole range instead. A kind with a closed formula for the
 * foot overrides nearest and leaves the choice of copy to param.
 */
#include "platform/kernel/geometry/surface.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <typeinfo>

#include "platform/kernel/bspline/feet.h"
#include "platform/kernel/runtime/numbers.h"

namespace {
// Compares two lines at five matching parameters, so they must run the same way at the same pace.
// The inner samples 0.21 and 0.73 are not mirror images about 0.5, which keeps a symmetric shape
// from agreeing by its symmetry alone.
bool same_line(surface const& s, std::function<QEBpar_pos(double)> const& one,
               std::function<QEBpar_pos(double)> const& other, QEBinterval const& along) {
    QEBinterval const range = detail::finite_part(along);
    for (double fraction : {0.0, 0.21, 0.5, 0.73, 1.0}) {
        double const t = range.interpolate(fraction);
        if (s.eval_position(one(t)).distance_to_point(s.eval_position(other(t))) > QEBresabs) return false;
    }
    return true;
}

// Closes just the open ends of a range with what the box reached. A range from 2 upwards with
// beside from -5 to 7 becomes 2 to 7; with beside from -5 to 1 the max keeps it from running
// backwards, and it becomes 2 to 2.
QEBinterval cut_by_box(QEBinterval const& range, QEBinterval const& beside) {
    if (range.is_finite() || beside.is_empty()) return range;
    if (detail::has_low(range)) return {range.low(), std::max(range.low(), beside.high())};
    if (detail::has_high(range)) return {std::min(range.high(), beside.low()), range.high()};
    return beside;
}
} // namespace

surface::~surface() = default;

// The caller owns the result. Until release the unique_ptr holds the copy, so it is freed if the
// transform throws.
surface* surface::copy_surf(optional_ref<QEBtransf const> t, bool reversed) const {
    std::unique_ptr<surface> copy(clone());
    if (t) *copy *= *t;
    if (reversed) copy->negate();
    return copy.release();
}

QEBposition surface::eval_position(QEBpar_pos const& uv) const {
    QEBposition p;
    eval(uv, p);
    return p;
}

// The cross product of Su and Sv gives the direction, so both must be nonzero and not parallel. A
// kind whose parameter lines shrink to a point has to override this to have a normal there.
QEBunit_vector surface::unit_normal(QEBpar_pos const& uv) const {
    QEBposition p;
    QEBvector first[2];
    eval(uv, p, first);
    QEBunit_vector const across = normalise(first[0] * first[1]);
    return left_handed() ? -across : across;
}

QEBunit_vector surface::unit_normal(QEBposition const& p, optional_ref<QEBpar_pos const> guess) const {
    return unit_normal(param(p, guess));
}

// A box matters just for a direction that is still boundless after the limits are applied. The
// feet of its eight corners then span the parameters that close the open ends.
QEBpar_box surface::param_range(optional_ref<QEBbox const> within) const {
    QEBpar_box const whole = whole_range();
    QEBpar_box const range(m_limits_u.range(whole.u_range()), m_limits_v.range(whole.v_range()));
    if (!within || within->is_empty() || (range.u_range().is_finite() && range.v_range().is_finite())) return range;
    QEBpar_box beside;
    for (int corner = 0; corner < 8; ++corner) {
        QEBposition const low = within->low(), high = within->high();
        // The three bits of corner choose low or high in x, y and z: corner 5 is high x, low y,
        // high z.
        QEBpar_pos const uv =
            nearest({corner & 1 ? high.x : low.x, corner & 2 ? high.y : low.y, corner & 4 ? high.z : low.z}, NULL_REF);
        if (!std::isfinite(uv.u) || !std::isfinite(uv.v)) return range; // a boundless box cuts nothing
        beside |= uv;
    }
    return {cut_by_box(range.u_range(), beside.u_range()), cut_by_box(range.v_range(), beside.v_range())};
}
QEBinterval surface::param_range_u(optional_ref<QEBbox const> within) const { return param_range(within).u_range(); }
QEBinterval surface::param_range_v(optional_ref<QEBbox const> within) const { return param_range(within).v_range(); }

double surface::param_period_u() const { return m_limits_u.period(whole_periods().du); }
double surface::param_period_v() const { return m_limits_v.period(whole_periods().dv); }
int surface::periodic_u() const { return param_period_u() > 0.0; }
int surface::periodic_v() const { return param_period_v() > 0.0; }

// A direction that is not periodic is closed if its first and last lines coincide in space. With a
// boundless or empty range there are no two end lines to compare, hence the early false.
bool surface::closed_u() const {
    if (periodic_u()) return true;
    QEBinterval const u = param_range_u();
    if (!u.is_finite() || u.is_empty()) return false;
    return same_line(
        *this,
        [&](double v) {
            return QEBpar_pos{u.low(), v};
        },
        [&](double v) {
            return QEBpar_pos{u.high(), v};
        },
        param_range_v());
}
bool surface::closed_v() const {
    if (periodic_v()) return true;
    QEBinterval const v = param_range_v();
    if (!v.is_finite() || v.is_empty()) return false;
    return same_line(
        *this,
        [&](double u) {
            return QEBpar_pos{u, v.low()};
        },
        [&](double u) {
            return QEBpar_pos{u, v.high()};
        },
        param_range_u());
}

bool surface::singular_at_u(double) const { return false; }
bool surface::singular_at_v(double) const { return false; }

void surface::limit(QEBpar_box const& box) {
    limit_u(box.u_range());
    limit_v(box.v_range());
}
// The limits get the whole range and period of the shape, not the present range, so a new limit is
// not measured against the one it replaces.
void surface::limit_u(QEBinterval const& u) { m_limits_u.put(u, whole_range().u_range(), whole_periods().du); }
void surface::limit_v(QEBinterval const& v) { m_limits_v.put(v, whole_range().v_range(), whole_periods().dv); }
void surface::unlimit() {
    m_limits_u.clear();
    m_limits_v.clear();
}
bool surface::subsetted() const { return m_limits_u.set() || m_limits_v.set(); }

// Returns a limited copy that the caller owns, or null if nothing with positive length is left in
// either direction. The negated comparison also turns away a length that is not a number.
surface* surface::subset(QEBpar_box const& wanted) const {
    QEBpar_box const range = param_range();
    // In a periodic direction the wanted range is taken as it is, since it may run across the
    // seam, say from 6 to 7 with a period of about 6.28; cutting it to the present range would
    // lose the part beyond.
    QEBinterval const u = periodic_u() ? wanted.u_range() : detail::common_part(wanted.u_range(), range.u_range());
    QEBinterval const v = periodic_v() ? wanted.v_range() : detail::common_part(wanted.v_range(), range.v_range());
    if (!(u.length() > 0.0) || !(v.length() > 0.0)) return nullptr;
    std::unique_ptr<surface> piece(clone());
    piece->limit(QEBpar_box(u, v));
    return piece.release();
}

// The foot is evaluated from the parameters that param found, so foot, normal and actual belong to
// the same place. The curvature and weak arguments are ignored here.
void surface::point_perp(QEBposition const& p, QEBposition& foot, optional_ref<QEBunit_vector> normal,
                         optional_ref<QEBvector>, optional_ref<QEBpar_pos const> guess, optional_ref<QEBpar_pos> actual,
                         int) const {
    QEBpar_pos const uv = param(p, guess);
    foot = eval_position(uv);
    if (normal) *normal = unit_normal(uv);
    actual.set(uv);
}

// Since nearest may return any periodic copy, the choice is made here: by the guess if there is
// one, which lets a caller follow a curve across the seam, and otherwise by the present range.
QEBpar_pos surface::param(QEBposition const& p, optional_ref<QEBpar_pos const> guess) const {
    QEBpar_pos const near = nearest(p, guess);
    QEBpar_vec const periods = whole_periods();
    if (periods.du <= 0.0 && periods.dv <= 0.0) return near;
    if (guess)
        return {detail::home_copy(near.u, {}, periods.du, guess->u),
                detail::home_copy(near.v, {}, periods.dv, guess->v)};
    QEBpar_box const range = param_range();
    return {detail::home_copy(near.u, range.u_range(), periods.du),
            detail::home_copy(near.v, range.v_range(), periods.dv)};
}

bool surface::test_point_tol(QEBposition const& p, double tol, optional_ref<QEBpar_pos const> guess,
                             optional_ref<QEBpar_pos> actual) const {
    QEBposition foot;
    point_perp(p, foot, NULL_REF, NULL_REF, guess, actual);
    // A tolerance of zero or less stands for QEBresabs.
    return p.distance_to_point(foot) <= (tol > 0.0 ? tol : QEBresabs);
}

// The base kind has no kinks. The null pointer with count 0 still makes a valid empty range when
// nearest copies the list.
double const* surface::discontinuities_u(int& count, int) const {
    count = 0;
    return nullptr;
}
double const* surface::discontinuities_v(int& count, int) const {
    count = 0;
    return nullptr;
}
int surface::discontinuity_at_u(double) const { return 0; }
int surface::discontinuity_at_v(double) const { return 0; }
void surface::update_discontinuities() const {}

int surface::parametric() const { return 0; }
int surface::left_handed() const { return 0; }
void surface::unshare() {}

QEBpar_box surface::whole_range() const { return {detail::everywhere(), detail::everywhere()}; }
QEBpar_vec surface::whole_periods() const { return {}; }

// Searches numerically for the foot: it first bounds the search region, then tries beside the
// guess, and falls back on samples over the region. The limits are not consulted, so the foot can
// lie outside them.
QEBpar_pos surface::nearest(QEBposition const& p, optional_ref<QEBpar_pos const> guess) const {
    QEBpar_box const whole = whole_range();
    QEBpar_box range(detail::finite_part(whole.u_range()), detail::finite_part(whole.v_range()));
    if (!whole.u_range().is_finite() || !whole.v_range().is_finite()) {
        // Boundless directions are straight: from anywhere the foot is at most twice as far off as the point.
        QEBposition middle;
        QEBvector first[2];
        eval(range.mid(), middle, first);
        double const reach = 2.0 * p.distance_to_point(middle);
        // These non-finite parameters are the sign by which param_range knows that a corner of the
        // box lies at infinity.
        if (!std::isfinite(reach)) return {reach, reach};
        // Turns the reach in space into a parameter distance by the length of the derivative. With
        // a point 5 away from the middle, reach is 10, and a step length of 2 gives 5 to either
        // side of the middle. The floor QEBresmch prevents a division by zero, and the common part
        // keeps the result inside the whole range.
        auto const widened = [&](QEBinterval const& part, QEBvector const& step, QEBinterval const& all) {
            double const way = reach / std::max(step.len(), QEBresmch), from = part.mid_pt();
            return detail::common_part(QEBinterval(part) |= QEBinterval(from - way, from + way), all);
        };
        range = {widened(range.u_range(), first[0], whole.u_range()),
                 widened(range.v_range(), first[1], whole.v_range())};
    }
    auto const evaluator = [this](QEBpar_pos const& uv, QEBposition& at, QEBvector* first, QEBvector* second,
                                  int quadrant) { eval(uv, at, first, second, quadrant); };
    auto const kinks = [](double const* first, int count) { return std::vector<double>(first, first + count); };
    int count_u = 0, count_v = 0;
    double const *const in_u = discontinuities_u(count_u, 1), *const in_v = discontinuities_v(count_v, 1);
    detail::searched_surface const searched{evaluator, range, whole_periods(), kinks(in_u, count_u),
                                            kinks(in_v, count_v)};
    if (guess) // most searches follow a curve, and need no samples
        if (auto const foot = detail::foot_beside(searched, p, *guess)) return *foot;
    // Thirteen places with both ends included, so a foot on the border of the region has a sample
    // beside it.
    auto const places = [](QEBinterval const& along) {
        std::vector<double> all;
        for (int i = 0; i <= 12; ++i) all.push_back(along.interpolate(i / 12.0));
        return all;
    };
    return detail::nearest_on_surface(
        searched, detail::samples_of(evaluator, places(range.u_range()), places(range.v_range())), p);
}

// In a periodic direction every u has a copy in the full turn, so the range is not asked there,
// even when limits are set on the other direction.
bool surface::has_line_at_u(double u) const { return (periodic_u() || param_range_u() >> u) && !singular_at_u(u); }
bool surface::has_line_at_v(double v) const { return (periodic_v() || param_range_v() >> v) && !singular_at_v(v); }
// Demands the same dynamic type, not just a common base, so that a comparison may static_cast the
// other surface afterwards.
bool surface::same_kind(surface const& other) const { return typeid(*this) == typeid(other); }

// A null pointer is of no kind, so these tests can be asked without checking first. The numbers
// must agree with what type returns in the kinds.
bool is_plane(surface const* s) { return s && s->type() == 1; }
bool is_cone(surface const* s) { return s && s->type() == 2; }
bool is_sphere(surface const* s) { return s && s->type() == 3; }
bool is_torus(surface const* s) { return s && s->type() == 4; }
bool is_spline(surface const* s) { return s && s->type() == 10; }
