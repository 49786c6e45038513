// Loops at the apex of a cone.

#include "model/ko_facetag.h"

#include "foundation/conversions.h"
#include "foundation/options.h"
#include "foundation/units.h"
#include "model/ko_looptag.h"
#include "model/ko_surfacetag.h"
#include "model/walks.h"
#include "platform/framework/base/option_names.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

QEBposition apexOf(FACE const* conical) { return static_cast<cone const*>(conical->geometry()->equation())->apex(); }

// A loop that separates one end of the cone from the other, as a rim does.
bool isSeparation(LOOP* loop) {
    loop_type type = 0;
    return api_loop_type(loop, type).ok() && type == 4;
}

// Also where the edge to it has strayed and the face's box, which goes by the edges, leaves the apex out.
bool hasVertexAt(QEBposition const& apex, FACE* face, double reach = QEBresabs) {
    for (VERTEX* const vertex : found<VERTEX>(face)) {
        APOINT const* const point = vertex->geometry();
        if (point && point->coords().distance_to_point(apex) <= reach) return true;
    }
    return false;
}

// The start of the first loop that begins at the apex, or as good as there; null: none does.
COEDGE* startNear(QEBposition const& apex, FACE const* face) {
    for (LOOP const* const loop : linked(face->loop())) {
        VERTEX const* const vertex = loop->start() ? loop->start()->start() : nullptr;
        if (vertex && vertex->geometry() &&
            Ko_Pt3(vertex->geometry()->coords()).IsWithinTolerance(Ko_Pt3(apex), 10.0 * Gk_Def::FuzzPos))
            return loop->start();
    }
    return nullptr;
}

// The edge leaves its curve there, so it becomes a tolerant one.
void moveStartTo(QEBposition const& apex, COEDGE* coedge, FACE* face) {
    coedge->start()->geometry()->set_coords(apex);
    api_replace_edge_with_tedge(coedge->edge());
    api_block([&] { face->set_bound(new QEBbox(get_face_box(face) | QEBbox(apex))); });
}

LOOP* loopAt(QEBposition const& point) {
    VERTEX* const vertex = new VERTEX(new APOINT(point));
    COEDGE* const coedge = new COEDGE(new EDGE(vertex, vertex, nullptr, 0, 9), 0);
    coedge->set_next(coedge);
    coedge->set_previous(coedge);
    return new LOOP(coedge);
}

} // namespace

void Ko_FaceTag::processForPeriodicity(bool splitAnalytic) {
    if (!getSurface() || (!splitAnalytic && getSurface()->isAnalytic())) return;
    surface const* const shape = getDef()->geometry()->equation(); // null: a surface without a shape
    bool const inU = shape && shape->periodic_u(), inV = shape && shape->periodic_v();
    if (!inU && !inV) return;
    // Both cuts go by the span of the whole face. The one in v only opens a band that runs round between two rings:
    // where the face already ends at a seam, it runs along that and changes nothing.
    Gk_Span const span = getSpan();
    if (inU) api_block([&] { sg_split_face_at_parameter(getDef(), 1, span.u().locate(0.5)); });
    if (inV) api_block([&] { sg_split_face_at_parameter(getDef(), 0, span.v().high()); });
}

bool Ko_FaceTag::NeedsLoopAtConicalFaceApex() const {
    FACE* const face = getDef();
    if (!is_conical_face(face) || is_cylindrical_face(face)) return false;
    int separations = 0;
    for (LOOP* const loop : linked(face->loop())) separations += isSeparation(loop);
    if (separations % 2 == 0) return false;

    QEBbox const box = get_face_box(face);
    QEBposition const apex = apexOf(face);
    if (box >> apex || hasVertexAt(apex, face)) return false;
    // The kernel looks for a point only inside the face's box.
    bool isCovered = false;
    error_trap(
        [&] {
            face->set_bound(new QEBbox(box | QEBbox(apex)));
            isCovered = point_in_face(apex, face) == point_inside;
        },
        trap_end::drop, [&] { face->set_bound(new QEBbox(box)); });
    return isCovered;
}

void Ko_FaceTag::AddLoopAtConicalFaceApex() {
    if (!NeedsLoopAtConicalFaceApex()) return;
    QEBposition const apex = apexOf(getDef());
    if (COEDGE* const start = startNear(apex, getDef())) {
        moveStartTo(apex, start, getDef());
        if (!NeedsLoopAtConicalFaceApex()) return;
    }
    // An edge that leads there but for a hair: with a loop at the apex as well, the face would have no end.
    if (hasVertexAt(apex, getDef(), 0.01 * ko_millimetre())) return;
    api_block([&] {
        LOOP* const loop = loopAt(apex);
        loop->set_face(getDef());
        addLoop(Ko_LoopTag::of(loop));
        getDef()->set_bound(nullptr);
    });
}

bool Ko_FaceTag::trim() {
    if (!optionValue(VORNInternalOptionManager::GetOption(VORNOptionName::XTolm_TrimFace))) return false;
    return api_block([&] { trim_face(getDef(), "none"); }).ok();
}
