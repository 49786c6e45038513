#include "healing/step_sources/VORNStepTolmHealer.h"

#include <functional>

#include "cleanup/body_cleanup.h"
#include "foundation/kernel_check.h"
#include "foundation/options.h"
#include "foundation/units.h"
#include "geometry_import/curves/ko_fixpcurve.h"
#include "healing/pipelines/VORNkorepairutils.h"
#include "healing/pipelines/ko_repairsteps.h"
#include "model/ko_bodytag.h"
#include "model/ko_coedgetag.h"
#include "model/ko_edgetag.h"
#include "model/ko_facetag.h"
#include "model/walks.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/option_names.h"
#include "platform/framework/base/tolerance.h"
#include "platform/framework/documents/internal_options.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

// A body

namespace {

// What goes wrong with one entity costs that one alone.
template <class Entity>
void forEachAlone(ENTITY_LIST const& entities, std::function<void(Entity*)> const& work) {
    for (ENTITY* const entity : entities) ko_attempt([&] { work(static_cast<Entity*>(entity)); });
}

// Traces are for spline faces and tolerant edges. Elsewhere a source's own ones can only contradict the edge.
void settleTraces(FACE* face) {
    surface const* const shape = detail::surface_of(face);
    for (Ko_CoedgeTag* const tag : Ko_FaceTag::of(face)->getCoedges()) {
        COEDGE* const coedge = tag->getDef();
        if (!is_spline(shape) && !is_TCOEDGE(coedge))
            coedge->set_geometry(nullptr);
        else if (!coedge->geometry())
            Ko_FixPCurve::addPCurve(coedge);
    }
}

bool mayExplodeWires() {
    return optionValue(VORNInternalOptionManager::GetOption(VORNOptionName::Ostrel_Import_Explode_Class2Wires), true) &&
           optionValue(VORNInternalOptionManager::GetOption(VORNOptionName::Ostrel_Import_Explode_Class3Wires), true);
}

} // namespace

int VORNStepTolmHealer::ostrel_heal_body(Ko_BodyTag* body, VORNDynamicArray<Ko_BodyTag*>& results, bool) {
    if (!body) return 0;
    Ko_PostProcessUtil cleanup(body);
    // Edges shorter than the rounding of their file have no direction that could be judged.
    cleanup.removeSmallEdges(ko_small_length(10.0 * Gk_Def::FuzzPos), false);
    // Curves, then which way edges, loops, faces and shells run, then tolerances: ko_settle_body decides all senses
    // here, and those behind it may rely on them.
    body->doStandardRepair();
    // Only a tolerance tells which edges lie within their vertices.
    cleanup.removeSmallTolerantEdges(true);
    // The edges that are left say how far their vertices have to reach.
    makeVertTolIfReqd(body->getDef(), true);
    // Cuts along creases end at vertices, which have to know their tolerance. Its pieces need traces of their own.
    splitG1DiscFaces(body, !optionValue(Ko_OptionDoc::SplitAllNonG1ContinuousFaces));
    forEachAlone<FACE>(found(api_get_faces, body->getDef()), settleTraces);
    // Traces say on which side of a seam a loop runs, and so what it bounds: faces of several regions are split by
    // that.
    ko_repair_face_loops(body->getDef());
    // Faces that went or were split leave vertices behind that lie on each other.
    body->remDuplVerticesByChangeVertGeom();

    VORNDynamicArray<Ko_BodyTag*> parts;
    bool const explodesWires = mayExplodeWires();
    if (body->isTrimBody()) {
        parts = ko_repair_single_face(body);
        parts.add(body);
    } else if (explodesWires)
        parts = ko_explode_wires(body);
    else if (body->getDef()->lump() || body->getDef()->wire())
        parts.add(body);

    ENTITY_LIST whole, shells;
    for (Ko_BodyTag* const part : parts)
        if (explodesWires || !is_wire_body(part->getDef())) whole.add(part->getDef());
    VORNKoRepairUtils::ko_separate_shells(whole, shells);
    for (Ko_BodyTag* const part : parts) results.add(part);
    for (ENTITY* const shell : shells) results.add(viewOf<Ko_BodyTag>(shell));
    return 1;
}

// Creased faces

namespace {

bool isCreased(surface const& shape) {
    int inU = 0, inV = 0;
    shape.discontinuities_u(inU, 1);
    shape.discontinuities_v(inV, 1);
    return inU > 0 || inV > 0;
}

} // namespace

void VORNStepTolmHealer::splitG1DiscFaces(Ko_BodyTag* body, bool skipExact) {
    ENTITY_LIST pieces;
    forEachAlone<FACE>(found(api_get_faces, body->getDef()), [&](FACE* face) {
        surface const* const shape = detail::surface_of(face);
        if (!is_spline(shape)) return;
        if (skipExact && static_cast<spline const*>(shape)->def().type() == exact_spl_sur::id()) return;
        shape->update_discontinuities();
        if (!isCreased(*shape)) return;
        updateFaceDisContInfo(face);
        ENTITY_LIST made;
        check_outcome(api_split_face_at_disc(face, made, 1));
        pieces.add(made);
    });
    ENTITY_LIST edges;
    for (ENTITY* const piece : pieces) edges.add(found(api_get_edges, piece));
    forEachAlone<EDGE>(edges, [](EDGE* edge) { Ko_EdgeTag::of(edge)->setTolerance(nullptr, true); });
}

void VORNStepTolmHealer::updateFaceDisContInfo(FACE* face) {
    if (!face) return;
    for (EDGE* const edge : found<EDGE>(face)) {
        curve const* const shape = detail::curve_of(edge);
        if (!is_intcurve(shape)) continue;
        auto const* const line = static_cast<intcurve const*>(shape);
        for (surface const* const support : {line->surf1(), line->surf2()})
            if (support) support->update_discontinuities();
    }
}
