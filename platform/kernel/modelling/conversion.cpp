/*
 * Exchanges the surfaces and curves under faces and edges for other descriptions of the same
 * shape: cut down to the part in use, turned into splines, brought to degree five without weights,
 * or recognised as something simpler. The conversions hand a callback to detail::exchange_surfaces
 * or detail::exchange_curves; it gets a shape with its range and answers with a new shape, or with
 * null where none is wanted. Raw nets pass through spline_like and curve_with, which own them at
 * once and raise on null. Traces belong to one surface, so the functions that cut or recognise
 * shapes renew them after the exchange.
 */
#include "platform/kernel/modelling/conversion.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "platform/kernel/bspline/checks.h"
#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/geometry_exchange.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/shape_recognition.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// Half the tolerance for surfaces and half for edges: together they still meet within it.
double fine_fit() { return QEBresabs / 2; }

// Raises on a face without a surface, so callers use the result unchecked. It refers to the face's
// own equation, not to a copy.
surface const& surface_of(FACE* face) {
    if (!face->geometry() || !face->geometry()->equation()) detail::fail();
    return *face->geometry()->equation();
}

// Raises when the face has no parameter box, so no caller cuts or fits over an empty one.
QEBpar_box box_of(FACE* face) {
    QEBpar_box box;
    if (!sg_get_face_par_box(face, box)) detail::fail();
    return detail::part_around(surface_of(face), box);
}

// A spline whose normal runs as that of the surface that it stands for.
std::unique_ptr<surface> spline_like(surface const& old, bs3_surf_def* net) {
    // Owned before anything can throw: if making the spline fails, the net is freed, and release()
    // hands it over at the last moment.
    std::unique_ptr<bs3_surf_def> taken(net);
    if (!taken) detail::fail();
    std::unique_ptr<spline> now(new spline(taken.release()));
    // A net knows its normal from the directions of u and v alone. Without this turn, the senses
    // of the faces on a left-handed surface would point to the wrong side of the material.
    if (old.left_handed()) now->negate();
    return now;
}

// A failed fit arrives here as null and raises, so callers need no test of their own. The curve
// carries `achieved` along as its distance from the shape it stands for.
std::unique_ptr<curve> curve_with(bs3_curve_def* shape, double achieved) {
    std::unique_ptr<bs3_curve_def> taken(shape);
    if (!taken) detail::fail();
    return std::unique_ptr<curve>(new intcurve(taken.release(), achieved));
}

// True when the net is the surface itself and not an approximation of another definition. Such a
// net can be cut without loss, and its knots are those of the surface.
bool is_exact(surface const& shape) {
    return is_spline(&shape) && static_cast<spline const&>(shape).def().type() == exact_spl_sur::id();
}

bool is_rational(bs3_surf_def const* net) { return bs3_surface_rational_u(net) || bs3_surface_rational_v(net); }

// The shape over a box as a plain B-spline within the tolerance; null when it does not get there.
bs3_surf_def* approximation(surface const& shape, QEBpar_box const& over, double tol) {
    if (is_exact(shape)) return bs3_surface_subset(static_cast<spline const&>(shape).sur(), over);
    double achieved = 0.0;
    // A fit may return a net and still miss the tolerance, so `achieved` decides, not the pointer
    // alone.
    bs3_surf_def* net = detail::fit_surface(shape, over, tol, achieved);
    if (net && achieved > tol) bs3_surface_delete(net);
    return net;
}

constexpr int quintic = 5;

std::unique_ptr<surface> quintic_surface(detail::surface_use const& use, double tol) {
    bs3_surf_def* net = approximation(use.shape, use.over, tol);
    // Raising a degree leaves the shape alone, but weights or a degree above five can't be dropped
    // without changing it. So a 3 by 3 net without weights is kept and raised, while a 3 by 7 net
    // or a rational one gives way to a new fit.
    bool const stays =
        net && !is_rational(net) && bs3_surface_degree_u(net) <= quintic && bs3_surface_degree_v(net) <= quintic;
    if (!stays) {
        bs3_surface_delete(net);
        net = detail::fit_surface(use.shape, use.over, tol);
    }
    if (!net) detail::fail();
    bs3_surface_raise_degree(net, quintic, quintic);
    return spline_like(use.shape, net);
}

std::unique_ptr<curve> quintic_curve(detail::curve_use const& use, double tol) {
    double achieved = 0.0;
    // The same choice as for surfaces: weights or a degree above five call for a new fit, which
    // then overwrites `achieved` with its own error.
    bs3_curve_def* shape = bs3_curve_make_cur(use.shape, use.over.low(), use.over.high(), tol, achieved);
    if (!shape || bs3_curve_rational(shape) || bs3_curve_degree(shape) > quintic) {
        bs3_curve_delete(shape);
        shape = detail::fit_curve(use.shape, use.over.low(), use.over.high(), tol, achieved);
    }
    while (shape && bs3_curve_degree(shape) < quintic) shape = bs3_curve_degree_elevate(shape);
    // Elevation is exact, so the error of the last fit still holds; a cubic goes through the loop
    // twice. A null shape ends the loop and raises here.
    return curve_with(shape, achieved);
}

// Up to rounding, which leaves no rest worth a cut.
bool ends_with(surface const& whole, QEBpar_box const& box) {
    // With a whole range of 0 to 100 the rounding is 1e-4: a part that starts at 0.00005 reaches
    // the end, one that starts at 0.001 does not.
    auto const reaches = [](QEBinterval const& part, QEBinterval const& all) {
        double const rounding = 1e-6 * all.length();
        return part.low() <= all.low() + rounding && part.high() >= all.high() - rounding;
    };
    // A surface already limited to a part does not count as ending with the box, even when the
    // ranges agree, so trim_face goes on with it.
    return !whole.subsetted() && reaches(box.u_range(), whole.param_range_u()) &&
           reaches(box.v_range(), whole.param_range_v());
}

// Traces told with few digits run beside their edges.
bool have_traces_along_them(FACE* face) {
    // Read without a test here and in lies_on: trim_face has already been through surface_of,
    // which raises when there is nothing to read.
    surface const& surf = *face->geometry()->equation();
    for (LOOP* loop : detail::chain(face->loop()))
        for (COEDGE* coedge : detail::ring(loop)) {
            // A missing trace answers false, so that trim_face does not stop early and can still
            // give the face new traces.
            if (!coedge->geometry()) return false;
            if (!detail::shape_of(coedge->edge())) continue;
            pcurve const trace = coedge->geometry()->equation();
            if (!trace.cur()) return false;
            QEBinterval const range = detail::coedge_range(coedge);
            // The middle is left out on purpose of the test: there, a trace that runs backwards
            // would still meet its edge.
            for (double const place : {0.1, 0.4, 0.8}) {
                double const t = range.interpolate(place);
                QEBposition const point = surf.eval_position(detail::home_of(trace.eval_position(t), surf));
                // A reversed coedge counts its parameters the other way. On an edge from 2 to 5 it
                // runs from -5 to -2; at 0.1 of the way t is -4.7, and the edge is asked at 4.7.
                double const off = point.distance_to_point(coedge->edge()->position_at(coedge->sense() ? -t : t));
                if (off > std::max(coedge->edge()->tolerance(), 10.0 * QEBresabs)) return false;
            }
        }
    return true;
}

// A trace that runs astray shows a part of the surface on which the face does not lie.
bool lies_on(FACE* face, surface const& part) {
    surface const& whole = *face->geometry()->equation();
    auto const gap = [](surface const& shape, QEBposition const& point) {
        return point.distance_to_point(shape.eval_position(shape.param(point)));
    };
    for (LOOP* loop : detail::chain(face->loop()))
        for (COEDGE* coedge : detail::ring(loop)) {
            EDGE const* const edge = coedge->edge();
            if (!detail::shape_of(edge)) continue;
            for (double const place : {0.1, 0.4, 0.6, 0.9}) {
                QEBposition const point = edge->position_at(edge->param_range().interpolate(place));
                double const off = gap(part, point);
                // An edge may lie off the whole surface too, and that must not count against the
                // part. If it is 5 QEBresabs off the whole, 5.5 off the part still passes and 7
                // does not. The whole is projected on only when the part is off.
                if (off > QEBresabs && off > gap(whole, point) + QEBresabs) return false;
            }
        }
    return true;
}

// Does an edge end at the pole?
bool has_corner_at(FACE* face, surface const& whole, detail::singular_line const& pole) {
    // A list of one, so that ends at another pole of the surface are not taken for ends at this
    // one.
    std::vector<detail::singular_line> const alone{pole};
    for (LOOP* loop : detail::chain(face->loop()))
        for (COEDGE* coedge : detail::ring(loop)) {
            detail::coedge_track const track(coedge, whole, alone);
            // Asking the far end of each coedge is enough: in a closed loop it is also where the
            // next one starts.
            QEBpar_pos const end = detail::home_of(track.at(track.range().high()), whole);
            if (detail::line_at_end(alone, track, true, end)) return true;
        }
    return false;
}

// A pole at which an edge ends, or to which the part comes up to a hair, belongs to the face. Traces told with few
// digits may end before it, and without the pole the face would have a hole there.
QEBpar_box up_to_poles(FACE* face, QEBpar_box part, surface const& whole) {
    for (detail::singular_line const& pole : detail::singular_lines(whole)) {
        QEBinterval const along = pole.of_u ? part.u_range() : part.v_range();
        // A point on the part's border towards the pole, halfway along the other parameter. If it
        // already falls on the pole in space, the rest is a mere hair.
        QEBpar_pos border = part.mid();
        pole.fixed_of(border) = pole.high ? along.high() : along.low();
        if (!pole.holds(whole.eval_position(border)) && !has_corner_at(face, whole, pole)) continue;
        QEBinterval const all =
            pole.high ? QEBinterval(along.low(), pole.value) : QEBinterval(pole.value, along.high());
        // The next pole starts from the widened part, so a face that touches poles at both ends
        // gets both. With a high pole at 1, a part from 0.2 to 0.999 becomes 0.2 to 1.
        part = pole.of_u ? QEBpar_box(all, part.v_range()) : QEBpar_box(part.u_range(), all);
    }
    return part;
}

// A cut right behind a knot leaves two knots so close together that other readers take them for one, and lose the strip
// between the face's border and the knot. Such a cut goes on a thousandth of the span.
QEBinterval clear_of_knots(QEBinterval const& part, detail::knot_line const& line, double period) {
    auto const outwards = [&](double end, bool is_high) {
        // Knots are listed for one period, so the end is moved into it and moved back in the
        // result. With knots from 0 and a period of 2, an end at 3.0004 is looked up at 1.0004.
        double const turns = period > 0.0 ? period * std::floor((end - line.low()) / period) : 0.0, at = end - turns;
        for (std::size_t i = 1; i < line.runs.size(); ++i) {
            double const from = line.runs[i - 1].knot, to = line.runs[i].knot, hair = 1e-3 * (to - from);
            double const behind = is_high ? at - from : to - at;
            // With knots 0, 1 and 2 a high end at 1.0004 moves to 1.001, and a low end at 0.9996
            // to 0.999. Both move outwards, so the face loses nothing. An end on the knot itself,
            // within QEBresnor, stays.
            if (behind > QEBresnor && behind < hair) return turns + (is_high ? from + hair : to - hair);
        }
        return end;
    };
    return {outwards(part.low(), false), outwards(part.high(), true)};
}

QEBpar_box clear_of_knots(QEBpar_box const& part, surface const& whole) {
    if (!is_exact(whole)) return part;
    bs_surface_data const& net = *static_cast<spline const&>(whole).sur()->get_sur();
    return {clear_of_knots(part.u_range(), net.u, whole.param_period_u()),
            clear_of_knots(part.v_range(), net.v, whole.param_period_v())};
}

// Nobody finds out again on which border which side of a seam ran.
void renew_all_but_seams(FACE* face) {
    auto const is_here = [face](COEDGE const* side) { return side->loop() && side->loop()->face() == face; };
    for (LOOP* loop : detail::chain(face->loop()))
        for (COEDGE* coedge : detail::ring(loop)) {
            std::vector<COEDGE*> const sides = detail::ring(coedge->edge());
            // Both coedges of a seam are on this face and share one edge, so they keep their
            // traces. The others are cleared first, for sg_add_pcurves_to_entity to fill in on the
            // surface as it is now.
            if (std::count_if(sides.begin(), sides.end(), is_here) < 2) coedge->set_geometry(nullptr);
        }
    sg_add_pcurves_to_entity(face);
}

// Told by elimination: a kind of curve not named here would count as a point and be left
// unconverted.
bool is_point(curve const& shape) { return !is_straight(&shape) && !is_ellipse(&shape) && !is_intcurve(&shape); }

} // namespace

// Finds directions that are marked open although the net closes. `change` is called only when a
// mark really differs, so a caller can put off making the surface writable until then.
void detail::mark_closures(surface const& shape, std::function<spline&()> const& change) {
    if (!is_spline(&shape)) return;
    auto const& marked_open = static_cast<spline const&>(shape);
    if (!marked_open.sur() || !marked_open.sur()->get_sur()) return;
    bs_surface_data const& before = *marked_open.sur()->get_sur();
    if (before.form_u != bs_open && before.form_v != bs_open) return;
    // The forms are determined on a copy, so the surface stays as it is until the result is known.
    // If nothing changed, the copy is simply dropped.
    std::unique_ptr<bs3_surf_def> net(bs3_surface_copy(marked_open.sur()));
    if (before.form_u == bs_open) bs3_surface_determine_form_u(net.get());
    if (before.form_v == bs_open) bs3_surface_determine_form_v(net.get());
    if (net->get_sur()->form_u != before.form_u || net->get_sur()->form_v != before.form_v)
        change().set_sur(net.release());
}

void trim_edge_geom(EDGE* edge) {
    TOLMExceptionCheck("trim_edge_geom");
    if (!edge || !edge->geometry() || !edge->geometry()->equation()) return;
    // Both ranges are read before the geometry is touched: one in the edge's own parameters, to be
    // put back, the other in those of the curve, to cut it by.
    QEBinterval const range = edge->param_range(), on_curve = detail::curve_range(edge);
    // Edges may share a curve. Limiting it in place would shorten it under the others too, so this
    // edge gets its own copy first.
    if (edge->geometry()->use_count() > 1) edge->set_geometry(make_curve(*edge->geometry()->equation()));
    edge->geometry()->change_equation()->limit(on_curve);
    edge->set_param_range(range); // which a new curve would have forgotten
}

void trim_face(FACE* face, char const*) {
    TOLMExceptionCheck("trim_face");
    if (!face) return;
    QEBpar_box const box = box_of(face);
    surface const& whole = surface_of(face);
    if (!is_spline(&whole) || (ends_with(whole, box) && have_traces_along_them(face))) return;
    if (!detail::loop_check(face).is_sound) return; // one whose loops are still to be mended reaches farther then
    // A part a full period long goes right round, wherever it starts: with a period of 6, a part
    // from 1 to 7 gives the whole range, and no new seam is cut.
    auto const keep = [](QEBinterval const& part, QEBinterval const& all, double period) {
        return period > 0.0 && part.length() >= period - QEBresnor ? all : part;
    };
    QEBpar_box const over(keep(box.u_range(), whole.param_range_u(), whole.param_period_u()),
                          keep(box.v_range(), whole.param_range_v(), whole.param_period_v()));
    std::unique_ptr<surface> const part(whole.subset(clear_of_knots(up_to_poles(face, over, whole), whole)));
    if (!part) detail::fail();
    detail::mark_closures(*part, [&]() -> spline& { return static_cast<spline&>(*part); });
    // The last test before the face is changed: giving up here leaves its surface and traces as
    // they were.
    if (!lies_on(face, *part)) return;
    detail::keep_part(face, *part);
    // Has to follow keep_part, since the new traces are computed on the surface that the face has
    // by then.
    renew_all_but_seams(face);
}

void trim_body_faces(BODY* body, char const* how) {
    TOLMExceptionCheck("trim_body_faces");
    ENTITY_LIST faces;
    get_faces(body, faces);
    for (ENTITY* face : faces) trim_face(static_cast<FACE*>(face), how);
}

void convert_to_spline(ENTITY* entity) {
    TOLMExceptionCheck("convert_to_spline");
    detail::exchange_surfaces(entity, [](detail::surface_use const& use) -> std::unique_ptr<surface> {
        if (is_spline(&use.shape)) return nullptr;
        return spline_like(use.shape, bs3_surface_make_sur(use.shape, use.box, fine_fit()));
    });
    detail::exchange_curves(entity, [](detail::curve_use const& use) -> std::unique_ptr<curve> {
        // A point has no length to fit a spline to, so it stays.
        if (is_intcurve(&use.shape) || is_point(use.shape)) return nullptr;
        double achieved = 0.0;
        bs3_curve_def* const shape =
            bs3_curve_make_cur(use.shape, use.over.low(), use.over.high(), fine_fit(), achieved);
        return curve_with(shape, achieved);
    });
}

outcome api_convert_to_spline(ENTITY* entity, ENTITY*& out, TolmOptions const*) {
    return api_call("api_convert_to_spline", [&] {
        detail::need(entity);
        convert_to_spline(entity);
        // The conversion works in place: `out` is the same entity, not a copy.
        out = entity;
    });
}

void sg_convert_to_spline_quintic_nub(ENTITY* entity, double tol) {
    TOLMExceptionCheck("sg_convert_to_spline_quintic_nub");
    // Curves first: new traces follow what is there then.
    detail::exchange_curves(entity, [tol](detail::curve_use const& use) {
        // Unlike convert_to_spline, this rebuilds existing splines as well, since their degree or
        // weights may not fit.
        return is_point(use.shape) ? nullptr : quintic_curve(use, tol);
    });
    detail::exchange_surfaces(entity, [tol](detail::surface_use const& use) { return quintic_surface(use, tol); });
}

outcome api_accurate_bs3_approximation(FACE* face, double tol, bs3_surf_def*& out, TolmOptions const*) {
    return api_call("api_accurate_bs3_approximation", [&] {
        detail::need(face);
        // The bare net does not record a left-handed surface's turned normal, as spline_like
        // would. `out` is set only on success, and the caller then owns the net.
        bs3_surf_def* const net = approximation(surface_of(face), box_of(face), tol);
        if (!net) detail::fail();
        out = net;
    });
}

outcome api_simplify_entity(ENTITY*& entity, simplify_options* options, TolmOptions const*) {
    return api_call("api_simplify_entity", [&] {
        detail::need(entity);
        simplify_options const chosen = options ? *options : simplify_options();
        double const tol = chosen.simplification_tol();
        detail::exchange_surfaces(entity, [tol](detail::surface_use const& use) -> std::unique_ptr<surface> {
            return is_spline(&use.shape) ? detail::recognise(use.shape, use.over, tol) : nullptr;
        });
        if (!chosen.do_curve_simplification()) return;
        ENTITY_LIST edges, changed_faces;
        get_edges(entity, edges);
        for (ENTITY* part : edges) {
            auto* const edge = static_cast<EDGE*>(part);
            if (!edge->geometry() || !is_intcurve(edge->geometry()->equation())) continue;
            auto const found = detail::recognise(*edge, tol);
            if (!found.shape) continue;
            // The recognised shape and range run the way of the edge itself, so an old reversed
            // sense would turn it round. The range comes last, since setting a curve discards it.
            edge->set_sense(0);
            edge->set_geometry(make_curve(*found.shape));
            edge->set_param_range(found.range);
            for (COEDGE* coedge : detail::ring(edge)) {
                if (is_TCOEDGE(coedge)) { // its own range and curve count like the old curve
                    static_cast<TCOEDGE*>(coedge)->set_param_range(QEBinterval());
                    static_cast<TCOEDGE*>(coedge)->set_3D_curve(nullptr);
                }
                // Only faces that had a trace on a changed edge are noted. They are renewed after
                // the loop, when their edges all have their final curves.
                if (coedge->loop() && coedge->geometry()) changed_faces.add(coedge->loop()->face());
            }
        }
        for (ENTITY* face : changed_faces) detail::renew_pcurves(static_cast<FACE*>(face));
    });
}

outcome api_spline_resurface(FACE*& out, FACE* face, resurface_options const&, TolmOptions const*) {
    return api_call("api_spline_resurface", [&] {
        detail::need(face);
        surface const& old = surface_of(face);
        if (!is_spline(&old)) detail::fail();
        // Closer on a small face: a model may count in metres.
        double const fit = std::clamp(1e-4 * get_face_box(face).diagonal(), QEBresabs, QEBresfit);
        double achieved = 0.0;
        std::unique_ptr<surface> const now =
            spline_like(old, detail::fit_surface_evenly(old, box_of(face), fit, achieved));
        // What is wrong with the shape itself stays wrong at any pace.
        if (!(achieved <= fit) || any_surface_errors(*now)) detail::fail();
        // Reached only with a fit within tolerance and no surface errors; the negated comparison
        // above also turns away a NaN. After a failure the face still has its old surface.
        detail::exchange_surface(face, *now);
        out = face;
    });
}
