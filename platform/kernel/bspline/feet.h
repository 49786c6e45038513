#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/bspline/definitions.h"

#pragma GCC visibility push(default)

// The one search for the nearest point, for every kind of curve and surface without a closed form.
namespace detail {
using curve_eval   = std::function<void(double t, QEBposition&, QEBvector& d1, QEBvector& d2)>;
using surface_eval = std::function<void(QEBpar_pos const&, QEBposition&, QEBvector* first, QEBvector* second, int quadrant)>;

// A border is one point when no place on it is farther than this from another: a profile may end QEBresabs beside the axis
// that it is spun about.
double     pole_size();

// A parameter line that is one point in space: an apex, a pole, a collapsed side.
//
// Whether something lies there is asked of `holds` alone. Near a pole rounding decides about the parameter that is free on it.
struct singular_line {
    bool        of_u;                     // u is fixed on it and v is free; else the other way round
    bool        high;                     // the high end of the range
    double      value;
    QEBposition point;
    double      reach;                    // what lies this near lies on it: a share of what the surface measures
    double      side;                     // in parameters: farther off the surface may touch the pole once more

    bool    holds(QEBposition const&, double tolerance = 0.0) const;
    bool    holds_all(std::function<QEBposition(double share)> const&, double tolerance) const; // of a way, from its start (0) to its end (1)
    double& free_of(QEBpar_pos& uv) const { return of_u ? uv.v : uv.u; }
    double  free_of(QEBpar_pos const& uv) const { return of_u ? uv.v : uv.u; }
    double& fixed_of(QEBpar_pos& uv) const { return of_u ? uv.u : uv.v; }
    double  fixed_of(QEBpar_pos const& uv) const { return of_u ? uv.u : uv.v; }
};
using surface_point = std::function<QEBposition(QEBpar_pos const&)>;
std::vector<singular_line> singular_lines(QEBpar_box const& range, surface_point const&,
                                          std::function<bool(bool of_u, double value)> const& is_singular);
singular_line const* line_at(std::vector<singular_line> const&, QEBpar_pos const&, QEBposition const&, double tolerance = 0.0); // or null
// From a place of a curve at or beside the pole, the part of the way after which the free parameter can be read off: a
// quarter at most.
double     way_clear_of(singular_line const&, std::function<QEBposition(double)> const& curve, double from, double way);

// The nearest point of the range, good to 1e-9 of it. Of several feet equally near the one by the guess counts, else the
// one with the lowest parameter. `starts`, ascending, should have one on each kink; where the curve bends much between
// two, more are added. Period 0: not periodic.
double     nearest_on_curve(curve_eval const&, QEBinterval const& range, double period, std::vector<double> const& starts,
                            QEBposition const&, optional_ref<double const> guess = NULL_REF);
// The same in two steps, for a curve that is searched often and keeps its samples.
std::vector<curve_sample> samples_of(curve_eval const&, QEBinterval const& range, std::vector<double> const& starts);
double     nearest_on_curve(curve_eval const&, QEBinterval const& range, double period, std::vector<curve_sample> const&,
                            QEBposition const&, optional_ref<double const> guess = NULL_REF);

struct searched_surface {
    surface_eval        eval;
    QEBpar_box          range;
    QEBpar_vec          periods;          // 0: not periodic
    std::vector<double> creases_u{}, creases_v{};            // ascending; the surface may have an edge along these lines
};
// At each of these u, ascending, at each of these v: as close together as the surface has folds.
std::vector<bs_surface_data::start> samples_of(surface_eval const&, std::vector<double> const& u, std::vector<double> const& v);
// With a guess only the foot near it is sought, and all of them only when that search fails.
QEBpar_pos nearest_on_surface(searched_surface const&, std::vector<bs_surface_data::start> const& samples, QEBposition const&,
                              optional_ref<QEBpar_pos const> guess = NULL_REF);
// The foot near the guess alone; none when that search fails.
std::optional<QEBpar_pos> foot_beside(searched_surface const&, QEBposition const&, QEBpar_pos const& guess);
double     arc_length(curve_eval const&, std::vector<double> const& breaks, double from, double to);

struct found_foot {
    QEBpar_pos  uv;
    QEBposition place;                    // of the surface there
};
struct foot_target {                      // a surface as the walker sees it
    std::function<found_foot(QEBposition const&, optional_ref<QEBpar_pos const> guess)> foot;
    surface_point              point;
    QEBpar_box                 range;
    QEBpar_vec                 periods;   // 0: not periodic
    std::vector<singular_line> poles;

    singular_line const* pole_at(found_foot const& foot) const { return line_at(poles, foot.uv, foot.place); }
};

// Follows a curve over a surface, point by point, and gives parameters without a jump: across a seam they go on beyond
// the range, and on a pole the free one stays what it was.
class foot_walker {
public:
    explicit foot_walker(foot_target);
    void       start(QEBpar_pos const& foot, QEBposition const&);    // as if that had been the foot of the point before
    bool       has_started() const { return m_started; }
    QEBpar_pos step(QEBposition const&);                     // next foot, unwrapped
    QEBpar_vec home_shift(QEBpar_pos const&) const;          // whole periods that bring it into the range
private:
    foot_target m_target;
    bool        m_started = false;
    QEBpar_pos  m_foot;                   // of the last point, unwrapped
    QEBposition m_point;
    double      m_distance = 0;           // of the two
};
}

#pragma GCC visibility pop
