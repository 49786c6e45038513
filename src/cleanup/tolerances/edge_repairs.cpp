/*
 * Repairs the curve, the pcurves and the division of a single edge, and trims or condemns a face's
 * surface. Most curve repairs end in ko_set_plain_curve, which exchanges the geometry but keeps
 * direction and range. Pcurves are made in a fixed order: mark closed surfaces, forget the old
 * pcurve, ask the kernel for a new one. splitEdge joins both: it cuts the edge, then gives each
 * piece its own curve and its sides new pcurves.
 */
#include "cleanup/tolerances/edge_repairs.h"

#include <memory>
#include <vector>

#include "cleanup/spline_repairs.h"
#include "foundation/options.h"
#include "foundation/surface_check.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

// An edge's own curve

void ko_set_plain_curve(EDGE* edge, bs3_curve_def* shape, double fitol) {
    intcurve plain(shape, fitol);
    // The edge must still have its old intcurve here, because its direction is read from it. The
    // bare spline knows nothing of the reversal, and without this the new curve would run
    // backwards.
    if (ko_spline_of(edge)->reversed()) plain.negate();
    QEBinterval const range = edge->param_range();
    edge->set_geometry(make_curve(plain));
    edge->set_param_range(range); // the kernel forgets it with the curve, and pcurves go by it
}

bool ko_make_curve_plain(EDGE* edge, double fitol) {
    intcurve const* const shape = ko_spline_of(edge);
    if (!shape || (!shape->surf1() && !shape->surf2())) return false;
    // A copy, because the new intcurve takes over the spline it is given, and the old one still
    // owns its own.
    ko_set_plain_curve(edge, bs3_curve_copy(shape->cur()), fitol);
    return true;
}

void subsetCurve(EDGE* edge) {
    intcurve const* const shape = ko_spline_of(edge);
    if (!shape) return;
    QEBinterval const range = detail::curve_range(edge);
    // A reversed intcurve has its spline's parameters with the opposite sign. An edge range of 2
    // to 5 is therefore cut from the spline at -5 to -2.
    bs3_curve_def* const part = bs3_curve_subset(shape->cur(), shape->reversed() ? -range : range, QEBresabs);
    if (!part) return;
    // A closed spline may be open once it is cut, so its form is worked out again.
    bs3_curve_determine_form(part);
    ko_set_plain_curve(edge, part, QEBresabs);
}

// Pcurves

namespace {

// With what depends on it. A tolerant coedge's own curve in space may come from before the edge's last change.
void forgetPcurve(COEDGE* coedge) {
    sg_rm_pcurves_from_entity(coedge);
    if (is_TCOEDGE(coedge)) static_cast<TCOEDGE*>(coedge)->set_3D_curve(nullptr);
    for (VERTEX* const vertex : {coedge->edge()->start(), coedge->edge()->end()})
        if (is_TVERTEX(vertex)) static_cast<TVERTEX*>(vertex)->set_update(1);
}

// Sources call surfaces open that close, and then both sides of a seam would get one trace.
void markClosures(COEDGE* coedge) {
    surface const* const ground = detail::surface_of(coedge);
    if (!ground) return;
    FACE* const face = coedge->loop()->face();
    // The lambda puts off the change: the face is touched only if a mark has to be set. The cast
    // inside holds only for a spline surface.
    detail::mark_closures(*ground, [&]() -> spline& {
        detail::touch(face);
        return static_cast<spline&>(*face->geometry()->change_equation());
    });
}

} // namespace

void ko_renew_pcurve(COEDGE* coedge) {
    all_or_nothing([&] { // a coedge that can have no new one keeps the old
        markClosures(coedge);
        forgetPcurve(coedge);
        sg_add_pcurve_to_coedge(coedge);
    });
}

bool isOffsetSurfaceIllegalIrregular(surface const* shape) {
    std::unique_ptr<check_status_list> faults;
    outcome const result = error_trap([&] { faults = ko_check_surface(*shape, {check_irregular}, QEBresfit); });
    // A check that breaks off with this one message counts as a bad surface. After another error
    // there is no list, and the answer is false. `shape` mustn't be null.
    if (result.error_number() == qebtolm_splsur_errmod.message_code(10)) return true;
    return faults && (faults->contains(check_illegal) || faults->contains(check_irregular));
}

namespace {

// It keeps its pcurve: the kernel can't make one there.
bool liesOnBadOffset(COEDGE const* coedge) {
    spline const* const ground = ko_spline_of(coedge->loop()->face());
    return ground && ground->def().type() == off_spl_sur::id() && isOffsetSurfaceIllegalIrregular(ground);
}

} // namespace

void ko_renew_pcurves(ENTITY_LIST const& coedges) {
    // Several coedges of one loop bring it in once, so each loop is worked through a single time.
    ENTITY_LIST loops;
    for (ENTITY* const coedge : coedges) loops.add(static_cast<COEDGE*>(coedge)->loop());
    for (ENTITY* const loop : loops)
        api_block([&] {
            markClosures(static_cast<LOOP*>(loop)->start());
            // Only the coedges asked for lose their pcurves. The rest of the loop keeps its own,
            // and the new ones are laid to fit these.
            for (COEDGE* const coedge : detail::ring(static_cast<LOOP*>(loop)))
                if (coedges.lookup(coedge) >= 0 && !liesOnBadOffset(coedge)) forgetPcurve(coedge);
            sg_add_pcurves_to_entity(loop);
        });
}

void regenPcurve(COEDGE* coedge, bool makeCurvePlain) {
    if (!coedge || !coedge->edge()) return;
    if (!detail::surface_of(coedge) || liesOnBadOffset(coedge)) return;
    if (makeCurvePlain) error_trap([&] { ko_make_curve_plain(coedge->edge(), QEBresabs); });
    ko_renew_pcurve(coedge);
}

// Splitting

bool splitEdge(ENTITY* entity, optional_ref<ENTITY_LIST> edges) {
    // The entity has to be a coedge or null, as the cast doesn't check it.
    auto* const coedge = static_cast<COEDGE*>(entity);
    if (!coedge || !detail::surface_of(coedge) || !coedge->edge()) return false;
    EDGE* const edge = coedge->edge();
    curve const* const shape = detail::curve_of(edge);
    if (!shape) return false;
    auto const hasBreaks = [&](int order) {
        int count = 0;
        shape->discontinuities(count, order);
        return count > 0;
    };
    // A kink or a break of the tangent is what healing is after; of curves without them, the curvature has to be
    // smooth.
    std::vector<int> orders;
    // Breaks of order 3 count only where there are none of order 1 or 2. Breaks of orders 1 and 3
    // give {1}, of 1 and 2 give {1, 2}, and of 3 alone {3}.
    for (int const order : {1, 2, 3})
        if (hasBreaks(order) && (order < 3 || orders.empty())) orders.push_back(order);
    if (orders.empty()) {
        regenPcurve(coedge, true);
        return false;
    }
    ENTITY_LIST parts;
    parts.add(edge);
    for (int const order : orders)
        for (ENTITY* const part : ENTITY_LIST(parts))
            check_outcome(api_split_edge_at_disc(static_cast<EDGE*>(part), parts, order));
    for (ENTITY* const part : parts) {
        subsetCurve(static_cast<EDGE*>(part));
        // All sides of the piece, not just the coedge that was passed in: the faces next to it
        // need pcurves for the new curve as well.
        for (COEDGE* const side : detail::ring(static_cast<EDGE*>(part))) regenPcurve(side, true);
    }
    if (parts.count() > 1 && edges) {
        parts.remove(edge);
        parts.add(edge); // last
        edges->add(parts);
    }
    return true;
}

// Surfaces

bool checkAndTrimSurface(FACE* face) {
    surface const* const shape = face ? detail::surface_of(face) : nullptr;
    if (!shape) return false;
    if (any_surface_errors(*shape) == 1) return true;
    // Periodic surfaces stay whole, whatever the option says. False also comes back for a face
    // without a surface, so it is no proof of a sound one.
    bool const isPeriodic = shape->periodic_u() || shape->periodic_v();
    if (!isPeriodic && optionValue(Ko_OptionDoc::TrimSurfsWithoutErr)) trim_face(face);
    return false;
}

void show_face_error(FACE*) {}
