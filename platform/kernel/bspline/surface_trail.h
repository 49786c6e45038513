#pragma once

#include <map>
#include <vector>

#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/bspline/feet.h"

#pragma GCC visibility push(default)

namespace detail {
// The way of a curve over a surface: for each curve parameter the foot on the surface, continuous over seams and poles.
//
// A pole is one point in space and a whole line in parameters. Where the curve starts or ends on one, the parameter that
// is free there is carried on from inside. Where the curve passes one, the trail runs along that line within so short a
// stretch that the curve moves less than the tolerance meanwhile: a bridge.
//
// The curve and the target must outlive the trail. It looks at the curve at each of the breaks. Where several feet are
// about as near, it begins at the one by `start`.
class surface_trail {
public:
    surface_trail(curve_eval const&, QEBinterval const& range, std::vector<double> const& breaks, foot_target const&,
                  double tol, optional_ref<QEBpar_pos const> start = NULL_REF);

    QEBpar_pos at(double t);                                         // remembers what it found
    std::map<double, QEBpar_pos> const& known() const { return m_known; }
    std::vector<double> bridge_ends() const;                         // the trail has kinks there

private:
    struct station { double t; QEBposition p; };
    struct passage { double t; singular_line const* where; };
    struct bridge { double from, to; };

    QEBposition position(double t) const;
    double width_at(QEBposition const&, foot_walker& scout) const;
    bool short_enough(station const&, station const&, foot_walker& scout) const;
    std::vector<station> path(std::vector<double> const& breaks) const;
    std::vector<passage> passages(std::vector<station> const&) const;
    void walk(std::vector<station> const&, double low, double high);
    double border_at(passage const&, double beside) const;
    void settle_end(double t, double inwards, passage const&);
    QEBpar_pos continued(double t, QEBpar_pos const& beside) const;

    curve_eval const& m_curve;
    QEBinterval m_range;
    foot_target const& m_target;
    foot_walker m_walker;
    std::map<double, QEBpar_pos> m_known;
    std::vector<bridge> m_bridges;
};
}

#pragma GCC visibility pop
