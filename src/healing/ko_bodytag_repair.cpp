// The standard repair of one body.

#include <functional>

#include "cleanup/body_cleanup.h"
#include "cleanup/ko_removesmallelements.h"
#include "cleanup/tolerances/VORNTolmEntityTolerizer.h"
#include "cleanup/tolerances/edge_repairs.h"
#include "foundation/options.h"
#include "foundation/progress.h"
#include "healing/pipelines/ko_repairsteps.h"
#include "model/ko_bodytag.h"
#include "model/ko_facetag.h"
#include "model/walks.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/option_names.h"
#include "platform/framework/documents/internal_options.h"
#include "platform/kernel/bspline/checks.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

// The standard repair

namespace {

void extendSplineSurfaces(Ko_BodyTag* body) { Ko_PostProcessUtil(body).extendSplineSurf(true); }

void tolerize(Ko_BodyTag* body, bool isMended) {
    VORNTolmEntityTolerizer tolerizer(body);
    if (is_wire_body(body->getDef())) // wires beside faces are served with these
        tolerizer.TolerizeWires();
    else
        isMended ? tolerizer.TolerizeMendedBody() : tolerizer.TolerizeBody();
}

// By now vertices say how far off they may lie, so that those at the ends of a point are known to be one.
void removeWhatHasNoExtent(Ko_BodyTag* body) { Ko_RemoveSmallElements(body).removeWhatHasNoExtent(); }

} // namespace

void Ko_BodyTag::doStandardRepair() {
    Ko_TaskScope const task("StandardRepair");
    int const resurfacing = optionValue(Ko_OptionDoc::DoSplineResurface, 0); // 2: extend surfaces first
    auto const step = [this](bool isWanted, auto const& work) {
        if (isWanted) all_or_nothing([&] { std::invoke(work, this); });
    };
    bool isMended = true; // until a step that is asked for changes its surfaces or edges
    auto const stepIf = [&](bool isWanted, auto const& work) {
        isMended = isMended && !isWanted;
        step(isWanted, work);
    };
    // A step that fails leaves the body as it found it, and keeps those behind it from a body that they don't expect.
    // The order: curves, traces, senses, what is judged by these (slivers), surfaces, tolerances for what still misses,
    // and what is a point or a line.
    error_trap([&] {
        step(!is_wire_body(getDef()), ko_settle_body);
        stepIf(optionValue(Ko_OptionDoc::_checkAndFixReverseBody), &Ko_BodyTag::CheckAndFixReverseBody);
        stepIf(optionValue(Ko_OptionDoc::RemoveSliverFaceTolerance, 0.0) > 0.0,
               &Ko_BodyTag::RemoveSliverFacesAndRedundantVertices);
        stepIf(resurfacing == 2, extendSplineSurfaces);
        stepIf(optionValue(VORNInternalOptionManager::GetOption(VORNOptionName::XTolm_TrimFace)),
               &Ko_BodyTag::TrimFaces);
        stepIf(optionValue(Ko_OptionDoc::PropEdgeReqd), &Ko_BodyTag::SplitPeriodicSplineFaces);
        stepIf(resurfacing > 0, &Ko_BodyTag::RepairBadSurfaces);
        step(true, [&](Ko_BodyTag* body) { tolerize(body, isMended); });
        step(true, removeWhatHasNoExtent);
        step(true, &Ko_BodyTag::CorrectPlanarFaceSense);
    });
    if (optionValue(Ko_OptionDoc::FixNullEdgeAtApex)) api_block([&] { CheckAndFixNullEdgeAtConicalApex(); });
}

// Bad surfaces

namespace {

// A check of more poles than this takes longer than the repair is worth.
bool isWorthChecking(FACE const* face) {
    std::size_t constexpr most = 9100;
    surface const* const shape = detail::surface_of(face);
    if (!shape || !is_spline(shape)) return false;
    bs3_surf_def const* const net = static_cast<spline const*>(shape)->sur();
    return net && net->get_sur() && net->get_sur()->poles.size() / 4 <= most;
}

} // namespace

void Ko_BodyTag::RepairBadSurfaces() {
    int constexpr mostLoops = 99; // a lone face with more holes is taken as it is
    ENTITY_LIST const faces = found(api_get_faces, getDef());
    if (faces.count() == 1 && viewOf<Ko_FaceTag>(faces[0])->getNumberOfLoops() > mostLoops) return;
    Ko_TaskScope const task("Resurfacing");
    pushed_option const resurfaces("ihp_spline_resurf", 1);
    for (ENTITY* const entity : faces) {
        auto* const face = static_cast<FACE*>(entity);
        FACE* resurfaced = nullptr;
        if (isWorthChecking(face)) RepairBadSurfaces_guts(face, resurfaced);
    }
}

void Ko_BodyTag::RepairBadSurfaces_guts(FACE* face, FACE*& resurfaced) {
    api_block([&] {
        if (!checkAndTrimSurface(face)) return;
        show_face_error(face);
        for (EDGE* const edge : found<EDGE>(face)) ReplaceProceduralEdgeGeometry(edge);
        surface const* const shape = detail::surface_of(face);
        bool const isPeriodic = shape->periodic_u() || shape->periodic_v();
        if (!api_spline_resurface(resurfaced, face, resurface_options()).ok() && !isPeriodic) trim_face(face, "none");
    });
}

bool Ko_BodyTag::ReplaceProceduralEdgeGeometry(EDGE* edge) {
    curve const* const shape = detail::curve_of(edge);
    if (!is_intcurve(shape)) return false;
    bs3_curve_def* const line = static_cast<intcurve const*>(shape)->cur();
    bool const isSound = line && check_bs3_curve_self_intersections(line) != 0;
    return isSound && ko_make_curve_plain(edge, 0.0);
}
