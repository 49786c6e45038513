/*
 * Replaces the surfaces and curves under a model's faces and edges, or cuts a surface down to the
 * part one face needs. The bulk exchanges group faces or edges by the geometry entity they share,
 * unite the parameter ranges these cover, and ask a caller's maker once per group for a
 * replacement, so that what was shared stays shared. A null answer keeps the old geometry. Traces
 * depend on the surface: after an exchange they are built anew, while a cut-down surface keeps
 * them, moved by whole periods at most.
 */
#include "platform/kernel/modelling/geometry_exchange.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"

namespace detail {
namespace {

// Faces may stand on copies of a stretch that lie a period apart; together they cover one period at most.
QEBinterval within_a_period(QEBinterval const& covered, double period) {
    // The low end stays and only the high end gives way: with a period of 10, a cover of [8, 20]
    // becomes [8, 18].
    if (period <= 0.0 || !covered.is_finite() || covered.length() <= period) return covered;
    return {covered.low(), covered.low() + period};
}

// Over the seam of a surface that closes without a period no stretch of it leads. What reaches there by rounding alone
// ends at it; any more is a strip that would be lost.
bool leads_over_seam(QEBinterval const& covered, QEBinterval const& whole) {
    double const hair = 1e-6 * whole.length();
    return covered.low() < whole.low() - hair || covered.high() > whole.high() + hair;
}

// Users of one geometry entity, in model order.
template <class Geometry, class User>
struct users {
    Geometry* geometry;
    std::vector<User*> all;
};

// The map serves for lookup only. The groups stand in the vector in the order of their first user,
// so the result does not depend on hashing.
template <class Geometry, class User>
std::vector<users<Geometry, User>> by_geometry(ENTITY_LIST const& entities) {
    std::vector<users<Geometry, User>> found;
    std::unordered_map<Geometry*, std::size_t> place;
    for (ENTITY* entity : entities) {
        auto* const user = static_cast<User*>(entity);
        Geometry* const geometry = user->geometry();
        // Callers dereference the equation of each group unchecked, so users without one must drop
        // out here.
        if (!geometry || !geometry->equation()) continue;
        // The size before the push is the index that a new group gets on the next line.
        auto const [at, fresh] = place.try_emplace(geometry, found.size());
        if (fresh) found.push_back({geometry, {}});
        found[at->second].all.push_back(user);
    }
    return found;
}

void exchange_track(TCOEDGE* coedge, curve_maker const& make) {
    CURVE const* const track = coedge->get_3D_curve();
    if (!track || !track->equation()) return;
    if (auto const now = make({*track->equation(), coedge->param_range()})) coedge->set_3D_curve(make_curve(*now));
}

// A periodic surface had room for the trace in every turn, its part has it in one.
PCURVE* laid_on(surface const& part, QEBpar_vec const& periods, PCURVE* own, QEBinterval const& range) {
    pcurve const trace = own->equation();
    if (!trace.cur()) return own;
    // Middles are compared because ends may lie on a seam. With a period of 10, a trace about 1
    // and a part about 11, the trace moves by 10.
    QEBpar_pos const middle = trace.eval_position(range.mid_pt()), home = part.param_range().mid();
    QEBpar_vec const turns = whole_periods(home - middle, periods);
    QEBpar_vec const offset{trace.offset().du + turns.du, trace.offset().dv + turns.dv};
    // A trace held by reference keeps its reference and index; only the offset is new.
    if (own->index() != 0) return new PCURVE(own->reference(), own->index(), 0, offset);
    pcurve laid(bs2_curve_copy(trace.cur()), trace.fitol(), part);
    laid.set_offset(offset);
    // The copy is of the bare curve, so a reversal of the trace has to be applied again.
    if (trace.reversed()) laid.negate();
    return new PCURVE(laid);
}

} // namespace

// Must run after the face has its new surface, as the traces are computed from it.
void renew_pcurves(FACE* face) {
    sg_rm_pcurves_from_entity(face);
    sg_add_pcurves_to_entity(face);
}

void exchange_surface(FACE* face, surface const& now) {
    face->set_geometry(make_surface(now));
    renew_pcurves(face);
    touch(face);
}

// The part must keep the parametrisation of the face's surface, since traces are shifted but not
// refitted. The old periods are read before the surface is replaced.
void keep_part(FACE* face, surface const& part) {
    // In a direction that still goes all round the traces stay where they are.
    QEBpar_vec const before = periods_of(*surface_of(face)), left = periods_of(part);
    // With periods of (10, 10) before and (0, 10) left, this is (10, 0): traces may move in u
    // alone.
    QEBpar_vec const opened{left.du > 0.0 ? 0.0 : before.du, left.dv > 0.0 ? 0.0 : before.dv};
    for (LOOP* loop : chain(face->loop()))
        for (COEDGE* coedge : ring(loop))
            if (PCURVE* own = coedge->geometry())
                coedge->set_geometry(laid_on(part, opened, own, coedge_range(coedge)));
    face->set_geometry(make_surface(part));
    touch(face);
}

// For a direction closed on [0, 10] without a period, a cover of [8, 12] gives all of [0, 10];
// with a period of 10 it stays [8, 12].
QEBpar_box part_around(surface const& shape, QEBpar_box const& covered) {
    auto const along = [](QEBinterval const& part, QEBinterval const& whole, double period, bool is_closed) {
        return period == 0.0 && is_closed && leads_over_seam(part, whole) ? whole : within_a_period(part, period);
    };
    return {along(covered.u_range(), shape.param_range_u(), shape.param_period_u(), shape.closed_u()),
            along(covered.v_range(), shape.param_range_v(), shape.param_period_v(), shape.closed_v())};
}

void exchange_surfaces(ENTITY* below, surface_maker const& make) {
    ENTITY_LIST faces;
    if (!is_EDGE(below)) get_faces(below, faces);
    for (auto const& [geometry, all] : by_geometry<SURFACE, FACE>(faces)) {
        surface const& shape = *geometry->equation();
        QEBpar_box covered;
        QEBbox box;
        bool bounded = true;
        for (FACE* face : all) {
            QEBpar_box part;
            // After one failure the remaining boxes are not asked for. The union is then
            // incomplete, but the whole group is skipped.
            bounded = bounded && sg_get_face_par_box(face, part);
            covered |= part;
            box |= get_face_box(face);
        }
        if (!bounded) continue; // an endless face stays what it is
        std::unique_ptr<surface> const now = make({shape, part_around(shape, covered), box});
        if (!now) continue;
        SURFACE* const replacement = make_surface(*now);
        for (FACE* face : all) {
            face->set_geometry(replacement);
            renew_pcurves(face);
            touch(face);
        }
    }
}

void exchange_curves(ENTITY* below, curve_maker const& make) {
    ENTITY_LIST edges;
    get_edges(below, edges);
    for (auto const& [geometry, all] : by_geometry<CURVE, EDGE>(edges)) {
        QEBinterval covered;
        for (EDGE* edge : all) covered |= curve_range(edge);
        if (!covered.is_finite()) continue;
        covered = within_a_period(covered, geometry->equation()->param_period());
        std::unique_ptr<curve> const now = make({*geometry->equation(), covered});
        // Tolerant coedges have curves of their own, which are offered to the maker even if it
        // declined the edges' shared curve.
        for (EDGE* edge : all)
            for (COEDGE* coedge : ring(edge))
                if (is_TCOEDGE(coedge)) exchange_track(static_cast<TCOEDGE*>(coedge), make);
        if (!now) continue;
        CURVE* const replacement = make_curve(*now);
        for (EDGE* edge : all) {
            // The range is read before the curve changes and put back after, so the edge keeps its
            // limits. The new curve must therefore run with the same parameter.
            QEBinterval const range = edge->param_range();
            edge->set_geometry(replacement);
            edge->set_param_range(range);
            touch(edge);
        }
    }
}

} // namespace detail
