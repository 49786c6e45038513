// Single steps of the repair of a body.

#include <vector>

#include "cleanup/body_cleanup.h"
#include "cleanup/loops/ko_neighbours.h"
#include "cleanup/loops/ko_settlesenses.h"
#include "cleanup/vertex_cleanup.h"
#include "foundation/options.h"
#include "foundation/progress.h"
#include "healing/step_sources/VORNStepTolmHealer.h"
#include "model/ko_bodytag.h"
#include "model/ko_facetag.h"
#include "model/walks.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/option_names.h"
#include "platform/framework/documents/internal_options.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

point_containment Ko_BodyTag::CheckContainmentOf() const {
    BODY* const body = getDef();
    // Beyond the box, and level with none of its corners.
    QEBtransf const placement = get_owner_transf(body);
    QEBposition const far = get_body_box(body, &placement).high() + QEBvector(1.2345, 2.3456, 3.4567);
    point_containment answer = point_unknown;
    api_point_in_body(far, body, answer);
    return answer;
}

namespace {

// Whether most faces have to turn for all of them to look outwards. What it takes to find out is undone.
bool isMostlyInsideOut(Ko_BodyTag const* view) {
    ENTITY_LIST const faces = found(api_get_faces, view->getDef());
    std::vector<int> senses;
    for (ENTITY* const face : faces) senses.push_back(static_cast<FACE*>(face)->sense());
    int turned = 0;
    error_trap([&] {
        all_or_nothing([&] {
            ko_settle_senses(faces);
            // A cavity's faces may be as wrong as those round it, though they agree.
            for (LUMP* const lump : detail::chain(view->getDef()->lump()))
                ko_turn_outwards(lump, [](FACE*) { return true; });
            for (int i = 0; i < faces.count(); ++i) turned += static_cast<FACE*>(faces[i])->sense() != senses[i];
            detail::fail();
        });
    });
    return 2 * turned > faces.count();
}

} // namespace

// One face that looks the wrong way is enough for the point to count as inside. The others don't turn for its sake.
void Ko_BodyTag::CheckAndFixReverseBody() {
    if (CheckContainmentOf() == point_inside && isMostlyInsideOut(this)) api_reverse_body(getDef());
}

void Ko_BodyTag::RemoveSliverFacesAndRedundantVertices() {
    Ko_TaskScope const task("RemoveSliverFacesAndRedundantVerticesStart", "RemoveSliverFacesAndRedundantVerticesEnd");
    Ko_VertexUtil(getDef()).removeRedundantVertices();
    double const tolerance = optionValue(Ko_OptionDoc::RemoveSliverFaceTolerance, 0.0);
    Ko_PostProcessUtil(this).removeSliverFaces(tolerance > 0.0 ? tolerance : QEBresabs, false);
}

void Ko_BodyTag::TrimFaces() {
    if (!optionValue(VORNInternalOptionManager::GetOption(VORNOptionName::XTolm_TrimFace))) return;
    Ko_TaskScope const task("TrimFaces");
    for (Ko_FaceTag* const face : getFaces()) face->trim();
}

void Ko_BodyTag::CorrectPlanarFaceSense() {
    Ko_TaskScope const task("CorrectPlanarFaceSense");
    if (!(optionValue(Ko_OptionDoc::RemoveSliverFaceTolerance, 0.0) > 0.0)) return; // asked for together with slivers
    for (Ko_FaceTag* const face : getFaces())
        Ko_PostProcessUtil(this).correctFaceSense(face->getDef()); // each asks for a cancellation
}

void Ko_PostProcessUtil::CheckAndFixNullEdgeAtApexProb() {
    if (!body_) return;
    for (Ko_FaceTag* const face : body_->getFaces())
        error_trap([&] { VORNStepTolmHealer::checkAndFixNullEdgeAtApexProb(face->getDef()); });
}

void Ko_BodyTag::CheckAndFixNullEdgeAtConicalApex() { Ko_PostProcessUtil(this).CheckAndFixNullEdgeAtApexProb(); }

void Ko_BodyTag::remDuplVerticesByChangeVertGeom() { Ko_VertexUtil(getDef()).remDuplVerticesByChangeVertGeom(); }
void Ko_BodyTag::remDuplVerticesByReplaceVert() { Ko_VertexUtil(getDef()).remDuplVerticesByReplaceVert(); }
void Ko_BodyTag::mergeVertices() { Ko_VertexUtil(getDef()).removeRedundantVertices(); }

void Ko_BodyTag::FixTTIErrorsByTOLMAPI() {
    Ko_TaskScope const task("FixTTIErrorsByTOLMAPI");
    error_trap([&] { stch_check_and_fix_tedges_in_entity(getDef()); });
}
