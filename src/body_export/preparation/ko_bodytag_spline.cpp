// Bodies of B-splines alone, for target formats that know nothing else.

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "attributes/VORNTolmBRepAttribTransfer.h"
#include "body_export/preparation/ko_surfaceexchange.h"
#include "cleanup/body_cleanup.h"
#include "foundation/options.h"
#include "foundation/progress.h"
#include "foundation/units.h"
#include "model/ko_bodytag.h"
#include "model/ko_coedgetag.h"
#include "model/ko_edgetag.h"
#include "model/walks.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/modelling/geometry_exchange.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/options.h"

namespace {

// The faces, with their edges, and the edges of wires.
void changeEachShape(ENTITY* below, std::function<void(ENTITY*)> const& work) {
    ko_change_faces(below, work);
    ENTITY_LIST free;
    // The wire edges are gathered only after the faces have been changed. Edges of faces are left
    // to the work on their face.
    for (EDGE* const edge : found<EDGE>(below))
        if (viewOf<Ko_EdgeTag>(edge)->isWire()) free.add(edge);
    ko_change_each(free, work);
}

} // namespace

// Quintic B-splines without weights

int convert_to_spline_NUBS(ENTITY* entity, int checkEdges, double tolerance) {
    // Splitting comes first, so that the conversion meets no closed faces and no edges that run
    // through a pole. Each pass gathers the faces afresh and so includes the pieces of the pass
    // before.
    ko_change_faces(entity, sg_split_periodic_faces);
    ko_change_faces(entity, sg_split_edges_at_poles);
    // Faces that are splines already may have edges lying off them. These are settled before the
    // conversion builds on them.
    if (checkEdges)
        ko_change_faces(entity, [](FACE* face) {
            if (is_spline_face(face)) ko_settle_edges(face);
        });
    ENTITY_LIST converted;
    changeEachShape(entity, [&](ENTITY* shape) {
        sg_convert_to_spline_quintic_nub(shape, tolerance);
        // Reached only if the conversion didn't raise, so a shape that failed is not settled
        // below. The return value is 1 in either case.
        converted.add(shape);
    });
    ko_change_each(converted, ko_settle_edges); // now that both faces of an edge fit it again
    return 1;
}

// One face

namespace {

// Room round the face, so that its edges don't run along the end of the surface.
QEBbox roomyBox(FACE* face) {
    QEBbox box = get_face_box(face);
    // Scaling may move the middle of the box, so it is shifted back. If 0 to 10 became 0 to 11,
    // the middle went from 5 to 5.5, and the shift of -0.5 gives -0.5 to 10.5.
    QEBposition const middle = box.mid();
    box *= 1.1;
    box += middle - box.mid();
    return box;
}

// A circle keeps going round behind the end of its edge.
void limitPeriodicCurve(EDGE* edge) {
    curve const* const shape = detail::curve_of(edge);
    if (!shape || !shape->periodic()) return;
    // An edge that covers the whole period has nothing left over to trim. On a circle with a
    // period of 2 pi, an edge of length pi is trimmed and one of 2 pi is not.
    if (std::abs(shape->param_period() - edge->param_range().length()) > QEBresnor) trim_edge_geom(edge);
}

// Where the kernel doesn't know the option, faces are trimmed.
bool trimsFaces() {
    option_header const* const option = find_option("trim_faces");
    return !option || option->as_int() != 0;
}

// The traces of tolerant edges on a plane may be the source's own.
std::vector<std::pair<COEDGE*, pcurve>> ownTraces(FACE* face) {
    // Holds copies of the pcurves, so they outlast the exchange of the surface. Without a plane
    // below the list stays empty.
    std::vector<std::pair<COEDGE*, pcurve>> traces;
    if (is_planar_face(face))
        for (COEDGE* const coedge : found<COEDGE>(face))
            if (is_TCOEDGE(coedge) && coedge->geometry()) traces.emplace_back(coedge, coedge->geometry()->equation());
    return traces;
}

// Bakes the old pcurve's reversal and offset into a copy of its curve, then carries that over to
// the new surface's parameters. The source pcurve isn't changed.
PCURVE* remapped(pcurve const& old, QEBpar_transf const& map, surface const& ground) {
    std::unique_ptr<bs2_curve_def> moved(bs2_curve_copy(old.cur()));
    detail::need(moved.get());
    if (old.reversed()) bs2_curve_reverse(moved.get());
    // The offset counts in the old surface's parameters and must go in before the map. If the map
    // doubles u, a point at 3 with an offset of 1 lands at 8; the other way round it would land at
    // 7.
    bs2_curve_par_trans(moved.get(), QEBpar_transf(old.offset()));
    bs2_curve_par_trans(moved.get(), map);
    return new PCURVE(pcurve(moved.release(), old.fitol(), ground));
}

// Faces on splines are left alone. For others the order matters: net and traces are taken from the
// old surface, then the surface is exchanged, and only then are the traces put back.
void convertSurface(FACE* face) {
    surface const* const old = detail::surface_of(face);
    if (is_spline(old)) return;
    QEBpar_transf map;
    // Besides the net, the call fills in the map from the old parameters to those of the net,
    // which the traces need below.
    spline const now = ko_spline_like(*old, bs3_surface_make_sur(*old, roomyBox(face), 0.0, NULL_REF, map));
    auto const traces = ownTraces(face);
    for (EDGE* const edge : found<EDGE>(face)) limitPeriodicCurve(edge);
    detail::exchange_surface(face, now);
    if (trimsFaces()) trim_face(face);
    // Comes last, so that neither the exchange nor the trimming replaces these traces. The surface
    // is asked for anew because the old one has been exchanged.
    for (auto const& [coedge, trace] : traces) coedge->set_geometry(remapped(trace, map, *detail::surface_of(face)));
}

} // namespace

// A whole body

namespace {

// A length in millimetres, in the body's unit. A hundred thousandth of the body is enough for a small one; of a damaged
// one nobody may know the size.
double lengthFor(BODY* body, double millimetres) {
    double length = millimetres * ko_millimetre();
    // If the box can't be had, the length stays as it was. With millimetres as the unit and 0.0025
    // asked for, a diagonal of 100 gives 0.001, while one of 1000 would allow 0.01 and so leaves
    // 0.0025.
    error_trap([&] { length = std::min(length, 1e-5 * get_body_box(body).diagonal()); });
    return std::max(QEBresabs, length);
}

void simplify(BODY* body) {
    simplify_options options;
    options.set_simplification_tol(lengthFor(body, 0.0025));
    if (!optionValue(Ko_OptionDoc::EnableCurveSimplification, true)) options.set_do_curve_simplification(0);
    ko_change_faces(body, [&](ENTITY* face) { check_outcome(api_simplify_entity(face, &options)); });
}

// Takes one of three ways: B-splines made face by face with room round them, quintic ones without
// weights, or the kernel's own conversion. If both options are set, the first way wins and
// ConicAsNUBS has no effect here.
void convert(Ko_BodyTag* view) {
    BODY* const body = view->getDef();
    bool const isScaled = optionValue(Ko_OptionDoc::ScaleBndBoxCnvrtToSpline);
    bool const hasNoWeights = optionValue(Ko_OptionDoc::ConicAsNUBS);
    if (isScaled || hasNoWeights) Ko_PostProcessUtil(view).fixSurfaceForms(); // both split closed surfaces first
    if (isScaled) {
        if (optionValue(Ko_OptionDoc::SplitPeriodic)) ko_change_faces(body, sg_split_periodic_faces);
        ko_change_faces(body, sg_split_edges_at_poles);
        ko_change_faces(body, convertSurface);
    } else if (hasNoWeights) {
        if (optionValue(Ko_OptionDoc::EnableSurfaceSimplification)) simplify(body);
        convert_to_spline_NUBS(body, 1, lengthFor(body, 0.001));
    } else {
        changeEachShape(body, convert_to_spline);
    }
}

// Has the kernel hold the pcurves round closed surfaces against their edges.
void ko_repair_pcurves(BODY* body) {
    // Each coedge has its own block, so one that fails doesn't keep the others from being
    // repaired.
    for (FACE* const face : found<FACE>(body)) {
        surface const* const shape = detail::surface_of(face);
        if (!shape || !(shape->periodic_u() || shape->periodic_v())) continue;
        for (COEDGE* const coedge : found<COEDGE>(face))
            api_block([&] { viewOf<Ko_CoedgeTag>(coedge)->fixHullDistance(); });
    }
}

} // namespace

// Has to run before the conversion, because faces that are splines by then are skipped. A copy
// that setAnalyticSurface doesn't accept is deleted here.
void Ko_BodyTag::attachAnalyticSurfaceAsAttribOnFaces() {
    for (FACE* const face : found<FACE>(getDef())) {
        surface const* const shape = detail::surface_of(face);
        if (!shape || is_spline(shape)) continue;
        ENTITY* copy = nullptr;
        api_copy_entity(face->geometry(), copy);
        if (copy && !VORNTolmBRepAttribTransfer::setAnalyticSurface(face, copy)) copy->lose();
    }
}

// Changes this body in place and returns it.
Ko_BodyTag* Ko_BodyTag::bspline(bool splitPeriodicFaces, bool alwaysReplaceRational) {
    Ko_TaskScope const task("PreprocessBsplineConv");
    convert(this);
    if (splitPeriodicFaces) splitPeriodics();
    Ko_PostProcessUtil(this).removeSmallEdges(optionValue(Ko_OptionDoc::RemoveSmallEdgeTolerance, 0.0), true);
    ko_repair_pcurves(getDef());
    if (!optionValue(Ko_OptionDoc::UseSurfaceLimits)) ko_change_faces(getDef(), [](FACE* face) { trim_face(face); });
    // Must come before the rational surfaces are replaced: that step passes over inexact splines,
    // and this one may itself leave exact ones with weights.
    replaceInexactSurf();
    if (alwaysReplaceRational || !optionValue(Ko_OptionDoc::SplineAsRational)) replaceRationalSurf();
    return this;
}
