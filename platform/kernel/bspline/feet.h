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

// The one measure of poles. A border is one point when no place on it is farther than this from another: a profile may end
// QEBresabs beside the axis that it is spun about. A point this near to a pole lies on it, and rounding decides about the
// parameter that is free there.
double     pole_size();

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

struct foot_target {                      // a surface as the walker sees it
    std::function<QEBpar_pos(QEBposition const&, optional_ref<QEBpar_pos const> guess)> foot;
    std::function<QEBposition(QEBpar_pos const&)> point;
    std::function<int(QEBpar_pos const&)> free_on_pole;    // on a pole 1 = u is free, 2 = v is free; else 0
    QEBpar_box range;
    QEBpar_vec periods;                   // 0: not periodic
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
