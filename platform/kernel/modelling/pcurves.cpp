#include "platform/kernel/modelling/pcurves.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/bspline/projection.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// An edge without a curve is a point if it has one vertex and one coedge. Any other waits for its curve.
bool has_shape(EDGE const* edge) {
    return detail::shape_of(edge) || (edge->start() == edge->end() && detail::ring(edge).size() == 1);
}

bool wants_pcurve(COEDGE const* coedge) {
    if (!coedge || coedge->geometry() || !coedge->edge()) return false;
    surface const* surf = detail::surface_of(coedge);
    return surf && (surf->parametric() == 1 || is_TCOEDGE(coedge)) && has_shape(coedge->edge());
}

// Whether opposite borders of a surface lie so far apart that no curve's misfit leads from one to the other. Then it
// has neither seam nor pole, and a curve tells by itself where its trace lies. On others its loop does, which costs as
// much as all the pcurves in it. On a part of a surface feet still find the seam of the whole.
bool is_open_sheet(surface const& surf) {
    if (surf.subsetted()) return false;
    QEBinterval const u = detail::finite_part(surf.param_range_u()), v = detail::finite_part(surf.param_range_v());
    auto const at = [&](double in_u, double in_v) {
        return surf.eval_position({u.interpolate(in_u), v.interpolate(in_v)});
    };
    double const enough = 10.0 * QEBresfit;
    return std::ranges::all_of(std::array{0.0, 0.25, 0.5, 0.75, 1.0}, [&](double along) {
        return at(0.0, along).distance_to_point(at(1.0, along)) > enough &&
               at(along, 0.0).distance_to_point(at(along, 1.0)) > enough;
    });
}

// An importer gives a loop its curves one by one; until the last there is no polygon.
std::optional<ps_polygon> polygon_of(LOOP* loop) {
    std::vector<COEDGE*> const ring = detail::ring(loop);
    bool const complete =
        std::all_of(ring.begin(), ring.end(), [](COEDGE* each) { return each->edge() && has_shape(each->edge()); });
    std::optional<ps_polygon> polygon;
    if (complete) error_trap([&] { polygon.emplace(loop); });
    return polygon;
}

QEBpar_pos start_in(ps_polygon const& polygon, COEDGE const* coedge) {
    std::size_t const i = polygon.first_of(coedge);
    if (i == polygon.corners().size()) detail::fail();
    return polygon.corners()[i].uv;
}

// A coedge's place in the polygon of its loop.
QEBpar_pos place_in(ps_polygon const& polygon, COEDGE const* coedge, double edge_param) {
    auto const& corners = polygon.corners();
    std::size_t i = polygon.first_of(coedge);
    if (i == corners.size()) detail::fail();
    for (; i + 1 < corners.size() && corners[i + 1].coedge == coedge; ++i) {
        ps_polygon::corner const &from = corners[i], &to = corners[i + 1];
        if ((from.edge_param <= edge_param) == (to.edge_param <= edge_param)) continue;
        double const share = (edge_param - from.edge_param) / (to.edge_param - from.edge_param);
        return {from.uv.u + share * (to.uv.u - from.uv.u), from.uv.v + share * (to.uv.v - from.uv.v)};
    }
    return corners[i].uv;
}

// Moves the polygon by whole periods to where the coedge's pcurve lies, if it has one.
void lay_under_pcurve(ps_polygon& polygon, COEDGE const* coedge) {
    if (!coedge->geometry() || !coedge->edge() || detail::is_point(coedge->edge())) return;
    pcurve const own = coedge->geometry()->equation();
    if (!own.cur()) return;
    double const middle = detail::coedge_range(coedge).mid_pt();
    QEBpar_pos const place = place_in(polygon, coedge, coedge->sense() ? -middle : middle);
    QEBpar_vec const apart = detail::whole_periods(own.eval_position(middle) - place, polygon.periods());
    if (apart.du != 0.0 || apart.dv != 0.0) polygon.shift(apart);
}

// The end of the previous coedge's pcurve, where it says on which side of a seam this one goes on. At a pole it does
// not.
std::optional<QEBpar_pos> end_of_previous(COEDGE const* coedge, surface const& surf, PCURVE const* not_yet_set) {
    COEDGE* const previous = coedge->previous();
    if (!previous || previous == coedge || !previous->edge()) return {};
    PCURVE const* const trace = previous->geometry() ? previous->geometry() : not_yet_set;
    if (!trace) return {};
    pcurve const before = trace->equation();
    if (!before.cur()) return {};
    QEBpar_pos const end = before.eval_position(detail::coedge_range(previous).high());
    if (detail::line_at_end(detail::singular_lines(surf), {previous, surf}, true, end)) return {};
    return end;
}

// On a seam: to the side that has the face on the coedge's left.
QEBpar_vec onto_left_side(bs2_curve_def const* fitted, QEBinterval const& over, surface const& surf, int left) {
    QEBpar_vec const periods = detail::periods_of(surf);
    QEBpar_pos const from = bs2_curve_position(over.low(), fitted), to = bs2_curve_position(over.high(), fitted);
    QEBpar_pos const middle = bs2_curve_position(over.mid_pt(), fitted);
    auto const shift = [&](double a, double b, double c, double period, QEBinterval const& range, bool to_high) {
        double const near = 1e-6 * period;
        double const side = std::abs(a - range.high()) < near ? range.high() : range.low();
        if (period <= 0.0 || std::abs(a - side) > near || std::abs(b - side) > near || std::abs(c - side) > near)
            return 0.0;
        return (to_high ? range.high() : range.low()) - side;
    };
    return {shift(from.u, middle.u, to.u, periods.du, surf.param_range_u(), (to.v - from.v) * left > 0.0),
            shift(from.v, middle.v, to.v, periods.dv, surf.param_range_v(), (to.u - from.u) * left < 0.0)};
}

// A surface that closes without a period ends there: what would go on behind its seam is on the surface again.
QEBpar_vec on_surface(QEBpar_vec const& home, QEBpar_vec const& inside, QEBpar_pos const& middle, surface const& surf) {
    auto const is_beyond = [](double at, QEBinterval const& range) {
        return range.is_finite() && std::max(range.low() - at, at - range.high()) > 1e-6 * range.length();
    };
    return {!surf.periodic_u() && is_beyond(middle.u + home.du, surf.param_range_u()) ? inside.du : home.du,
            !surf.periodic_v() && is_beyond(middle.v + home.dv, surf.param_range_v()) ? inside.dv : home.dv};
}

// A surface that closes without a period, or nearly closes, is as near on either side of its seam. Whether a curve that
// goes on from one place of its loop was found on the other side. One that only starts at a seam that closes has its
// right place on the surface.
bool is_across_seam(bs2_curve_def const* found, QEBinterval const& over, QEBpar_pos const& meant, surface const& surf) {
    QEBpar_pos const from = bs2_curve_position(over.low(), found), to = bs2_curve_position(over.high(), found);
    QEBpar_pos const middle = bs2_curve_position(over.mid_pt(), found);
    auto const is_across = [&](bool of_u) {
        QEBinterval const range = of_u ? surf.param_range_u() : surf.param_range_v();
        double const off = of_u ? from.u - meant.u : from.v - meant.v;
        if ((of_u ? surf.periodic_u() : surf.periodic_v()) || !range.is_finite()) return false;
        return std::abs(off) > 0.5 * range.length() &&
               (!(of_u ? surf.closed_u() : surf.closed_v()) || detail::keeps_to_seam({from, middle, to}, surf, of_u));
    };
    return (is_across(true) || is_across(false)) &&
           !detail::line_at(detail::singular_lines(surf), meant, surf.eval_position(meant));
}

// A point at a pole runs along that side; anywhere else it stays where it is.
PCURVE* point_pcurve(COEDGE* coedge, ps_polygon const* loop, surface const& surf, QEBinterval const& range) {
    if (!loop) {
        QEBpar_pos const here = surf.param(coedge->start_position());
        return detail::straight_pcurve(surf, here, here, range);
    }
    std::size_t const first = loop->first_of(coedge);
    if (first + 1 >= loop->corners().size()) detail::fail();
    return detail::straight_pcurve(surf, loop->corners()[first].uv, loop->corners()[first + 1].uv, range);
}

} // namespace

namespace detail {

bool keeps_to_seam(std::initializer_list<QEBpar_pos> trace, surface const& surf, bool of_u) {
    if (!(of_u ? surf.closed_u() && !surf.periodic_u() : surf.closed_v() && !surf.periodic_v())) return false;
    QEBinterval const range = of_u ? surf.param_range_u() : surf.param_range_v();
    auto const keeps_to = [&](double side) {
        return std::all_of(trace.begin(), trace.end(), [&](QEBpar_pos const& uv) {
            return std::abs((of_u ? uv.u : uv.v) - side) < 1e-3 * range.length();
        });
    };
    return keeps_to(range.low()) || keeps_to(range.high());
}

PCURVE* make_pcurve(COEDGE* coedge, ps_polygon const* loop, PCURVE const* previous) {
    surface const* surf = detail::surface_of(coedge);
    need(surf);
    QEBinterval const range = coedge_range(coedge);
    std::unique_ptr<curve> const shape = curve_along(coedge);
    if (!shape || is_point(coedge->edge())) return point_pcurve(coedge, loop, *surf, range);

    std::optional<QEBpar_pos> const meant = loop ? start_in(*loop, coedge) : end_of_previous(coedge, *surf, previous);
    double fit = 0.0, in_parameters = 0.0;
    QEBpar_vec home;
    std::unique_ptr<bs2_curve_def> fitted(fit_pcurve_bs2(*shape, range, *surf, QEBresabs, fit, in_parameters, home));
    if (fitted && meant && is_across_seam(fitted.get(), range, *meant, *surf))
        if (auto* const other = fit_pcurve_bs2(*shape, range, *surf, QEBresabs, fit, in_parameters, home, *meant))
            fitted.reset(other); // else nothing leads on from there
    need(fitted.get());
    QEBpar_vec const periods = periods_of(*surf);
    QEBpar_pos const middle = bs2_curve_position(range.mid_pt(), fitted.get());
    if (loop) {
        QEBpar_pos const place = place_in(*loop, coedge, coedge->sense() ? -range.mid_pt() : range.mid_pt());
        home = on_surface(whole_periods(place - middle, periods), home, middle, *surf);
    } else if (meant) {
        QEBpar_pos const start = bs2_curve_position(range.low(), fitted.get());
        home = on_surface(whole_periods(*meant - start, periods), home, middle, *surf);
    } else {
        bs2_curve_par_trans(fitted.get(), QEBpar_transf(home));
        home = onto_left_side(fitted.get(), range, *surf, material_side(coedge->loop()->face()));
    }
    bs2_curve_par_trans(fitted.get(), QEBpar_transf(home));
    return new PCURVE(pcurve(fitted.release(), fit, *surf));
}

} // namespace detail

namespace {

void add_to(COEDGE* coedge) {
    if (!wants_pcurve(coedge)) return;
    surface const& surf = *detail::surface_of(coedge);
    std::optional<ps_polygon> polygon;
    if (!is_open_sheet(surf) && (detail::is_point(coedge->edge()) || !end_of_previous(coedge, surf, nullptr)))
        polygon = polygon_of(coedge->loop());
    if (polygon) { // on the side of a seam on which the loop's other pcurves put it
        std::vector<COEDGE*> const ring = detail::ring(coedge);
        auto const present = std::find_if(ring.rbegin(), ring.rend(), [](COEDGE* each) { return each->geometry(); });
        if (present != ring.rend()) lay_under_pcurve(*polygon, *present);
    }
    coedge->set_geometry(detail::make_pcurve(coedge, polygon ? &*polygon : nullptr));
    detail::touch(coedge);
}

} // namespace

void sg_rm_pcurves_from_entity(ENTITY* entity, int keep_tolerant, int, int) {
    TOLMExceptionCheck("sg_rm_pcurves_from_entity");
    ENTITY_LIST coedges;
    if (entity) check_outcome(api_get_coedges(entity, coedges));
    for (ENTITY* each : coedges) {
        COEDGE* const coedge = static_cast<COEDGE*>(each);
        if (!coedge->geometry() || (keep_tolerant && is_TCOEDGE(coedge))) continue;
        coedge->set_geometry(nullptr);
        detail::touch(coedge);
    }
}

void sg_add_pcurves_to_entity(ENTITY* entity, int) {
    TOLMExceptionCheck("sg_add_pcurves_to_entity");
    if (!entity) return;
    if (is_COEDGE(entity)) return add_to(static_cast<COEDGE*>(entity));

    // All of them are made before the first is set: a curve that cannot be fitted leaves the model as it was.
    std::vector<std::pair<COEDGE*, std::unique_ptr<PCURVE>>> made;
    ENTITY_LIST loops;
    check_outcome(api_get_loops(entity, loops));
    for (ENTITY* each : loops) {
        LOOP* const loop = static_cast<LOOP*>(each);
        std::vector<COEDGE*> ring = detail::ring(loop);
        auto const wanting = std::find_if(ring.begin(), ring.end(), wants_pcurve);
        if (wanting == ring.end()) continue;
        std::optional<ps_polygon> polygon;
        if (!is_open_sheet(*detail::surface_of(*wanting))) polygon = polygon_of(loop);
        // Each goes on from the pcurves before it, wherever the loop starts.
        auto const present = std::find_if(ring.begin(), ring.end(), [](COEDGE* coedge) { return coedge->geometry(); });
        if (present != ring.end()) std::rotate(ring.begin(), present, ring.end());
        PCURVE const* previous = nullptr;
        for (COEDGE* coedge : ring) {
            if (wants_pcurve(coedge)) {
                made.emplace_back(coedge, detail::make_pcurve(coedge, polygon ? &*polygon : nullptr, previous));
                previous = made.back().second.get();
                continue;
            }
            previous = nullptr;
            if (polygon) lay_under_pcurve(*polygon, coedge);
        }
    }
    for (auto& [coedge, own] : made) {
        coedge->set_geometry(own.release());
        detail::touch(coedge);
    }
}

void sg_add_pcurve_to_coedge(COEDGE* coedge, int, int, int, int) {
    TOLMExceptionCheck("sg_add_pcurve_to_coedge");
    add_to(coedge);
}

outcome api_simplify_pcurve(COEDGE* coedge, double tol, TolmOptions const*) {
    return api_call("api_simplify_pcurve", [&] {
        detail::need(coedge);
        if (!coedge->geometry()) return;
        pcurve const present = coedge->geometry()->equation();
        bs2_curve_def const* spline = present.cur();
        if (!spline || (spline->get_cur()->degree == 1 && spline->get_cur()->count() == 2)) return;

        // The line must also run at the pcurve's own pace, or it would leave the edge.
        int constexpr places = 64;
        QEBinterval const range = present.param_range();
        QEBpar_pos const from = present.eval_position(range.low()), to = present.eval_position(range.high());
        for (int i = 1; i < places; ++i) {
            double const share = double(i) / places;
            QEBpar_pos const on_line{from.u + share * (to.u - from.u), from.v + share * (to.v - from.v)};
            if ((present.eval_position(range.interpolate(share)) - on_line).len() > tol) return;
        }
        coedge->set_geometry(detail::straight_pcurve(*present.surf(), from, to, range));
    });
}

void stch_fix_coedge_pcurve_form(COEDGE* coedge) {
    TOLMExceptionCheck("stch_fix_coedge_pcurve_form");
    // A reference to the edge curve's own 2-D curve is left to the caller, who tells the two apart.
    if (!coedge || !coedge->edge() || !coedge->geometry() || coedge->geometry()->index() != 0) return;
    pcurve form = coedge->geometry()->equation();
    QEBinterval const range = detail::coedge_range(coedge);
    if (!form.cur() || !range.is_finite() || range.is_empty() || form.param_range() == range) return;
    if (form.param_range() >> range)
        form.trim(range);
    else
        form.reparam(range.low(), range.high());
    coedge->geometry()->set_def(form);
}
