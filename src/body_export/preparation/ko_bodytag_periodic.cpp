// Closed faces and edges are split, for target formats that have none.

#include <memory>

#include "body_export/preparation/ko_edgesplits.h"
#include "cleanup/body_cleanup.h"
#include "foundation/conversions.h"
#include "foundation/options.h"
#include "foundation/progress.h"
#include "model/ko_bodytag.h"
#include "model/ko_edgetag.h"
#include "model/walks.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// A cut close beside a vertex, not through it.
bool leavesTinyEdge(FACE* face, bool alongU, double value) {
    surface const& shape = *detail::surface_of(face);
    std::unique_ptr<curve const> const line(alongU ? shape.v_param_line(value) : shape.u_param_line(value));
    if (!line) return false;
    double const onLine = QEBresabs, nearLine = 100.0 * QEBresabs;
    for (VERTEX const* const vertex : found<VERTEX>(face)) {
        QEBposition const point = vertex->geometry()->coords();
        QEBposition foot;
        line->point_perp(point, foot);
        double const distance = point.distance_to_point(foot);
        if (distance > onLine && distance < nearLine) return true;
    }
    return false;
}

} // namespace

void ko_split_periodic_spline(FACE* face, int direction) {
    surface const* const shape = face ? detail::surface_of(face) : nullptr;
    if (!shape || !is_spline(shape)) return;
    bool const inU = direction != 0;
    if (!(inU ? shape->closed_u() : shape->closed_v())) return;
    QEBinterval const range = inU ? shape->param_range_u() : shape->param_range_v(); // the cut may change the surface
    bool const isCareful = optionValue(Ko_OptionDoc::ChkForSmallEdges);
    for (double const value : {range.mid_pt(), range.high()})
        api_block([&] {
            if (!isCareful || !leavesTinyEdge(face, inU, value)) sg_split_face_at_parameter(face, inU, value, true);
        });
}

void Ko_BodyTag::SplitPeriodicSplineFaces() {
    for (int const direction : {1, 0}) // pieces of the cuts in u are cut in v
        for (FACE* const face : found<FACE>(getDef())) ko_split_periodic_spline(face, direction);
}

namespace {

// Splits may leave a coedge the pcurve of the whole edge: it is cut to the coedge's part. One that falls short goes,
// except from a tolerant coedge, whose own curve it may be all the same.
void fitPcurve(COEDGE* coedge) {
    if (!coedge->geometry()) return;
    pcurve trace = coedge->geometry()->equation();
    if (!trace.cur()) return coedge->set_geometry(nullptr);
    Ko_Domain const wanted(coedge->param_range()), present(trace.param_range());
    if (present.isSame(wanted, Gk_Def::FuzzKnot)) return;
    if (present.isContained(wanted) || trace.param_period() > 0.0) {
        trace.trim(wanted);
        coedge->set_geometry(new PCURVE(trace));
    } else if (!is_TCOEDGE(coedge))
        coedge->set_geometry(nullptr);
}

void fitPcurves(Ko_BodyTag* body) {
    for (Ko_EdgeTag* const edge : body->getEdges())
        for (COEDGE* const coedge : detail::ring(edge->getDef()))
            api_block([&] { fitPcurve(coedge); }, block_kind::logged);
    for (FACE* const face : found<FACE>(body->getDef())) api_block([&] { sg_add_pcurves_to_entity(face); });
}

} // namespace

void Ko_BodyTag::splitPeriodics() {
    Ko_TaskScope const task("PreprocessSplitPeriodic");
    if (!optionValue(Ko_OptionDoc::SplitPeriodicPreProcess)) return;
    bool const forPell = optionValue(Ko_OptionDoc::PreprocessBodyPreProcessPell);
    BODY* const body = getDef();
    Ko_PostProcessUtil(this).fixSurfaceForms(); // a tube that calls itself a ring would be cut across
    api_split_periodic_faces(body);
    SplitPeriodicSplineFaces();
    api_block([&] { sg_split_edges_at_poles(body); });
    if (forPell) {
        ko_body_split_discontinuous_edges(body);
        ko_wires_split_at_c2_discontinuous_edges(body);
    }
    ko_body_split_periodic_edges(body);
    fitPcurves(this);
    if (forPell) ko_body_split_skin_surfaces(body);
}
