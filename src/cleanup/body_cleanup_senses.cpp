// Senses of faces and loops, edges at poles.

#include <optional>

#include "cleanup/body_cleanup.h"
#include "cleanup/loops/ko_neighbours.h"
#include "foundation/options.h"
#include "model/ko_bodytag.h"
#include "model/ko_facetag.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// No value: it cannot be measured, and nothing is to be done about it.
std::optional<bool> hasNegativeArea(FACE* face) {
    double area = 0.0, achieved = 0.0;
    outcome const asked = error_trap([&] { area = ent_area_prop(face, 0.001, achieved).area(); });
    return asked.ok() ? std::optional(area < 0.0) : std::nullopt;
}

bool hasSoundLoops(FACE* face) { return detail::loop_check(face).is_sound; }

} // namespace

bool Ko_PostProcessUtil::correctFaceSense(FACE* face) {
    if (!face || !is_planar_face(face)) return false;
    std::optional<bool> const isInsideOut = hasNegativeArea(face);
    if (isInsideOut.value_or(false) && !ko_turn_by_neighbours(face)) face->set_sense(!face->sense());
    return isInsideOut.has_value();
}

bool Ko_PostProcessUtil::correctLoopSense(FACE* face) {
    if (!face || (!face->geometry() && optionValue(Ko_OptionDoc::AcceptBadData))) return false;
    if (hasSoundLoops(face)) return true;
    std::optional<bool> const isInsideOut = hasNegativeArea(face);
    if (isInsideOut.value_or(false) && !ko_turn_by_neighbours(face)) reverse_loop(face->loop());
    return isInsideOut.has_value();
}

bool Ko_PostProcessUtil::CorrectFaceAreaProblem() {
    if (!body_) return true;
    for (Ko_FaceTag* const tag : body_->getFaces()) {
        FACE* const face = tag->getDef();
        if (!is_spline_face(face) || !hasNegativeArea(face).value_or(false)) continue;
        // Where the loops are at fault, new traces lie as the old ones did, which then stay.
        api_block([&](api_block_state& block) {
            sg_rm_pcurves_from_entity(face, 0, 0, 1);
            sg_add_pcurves_to_entity(face, 1);
            if (hasNegativeArea(face).value_or(true)) block.result = outcome(qebtolm_api_errmod.message_code(0));
        });
    }
    return true;
}

void Ko_PostProcessUtil::fixFaceLoops() {
    if (!body_) return;
    for (Ko_FaceTag* const tag : body_->getFaces()) {
        FACE* const face = tag->getDef();
        if (!face->geometry() || !face->loop() || hasSoundLoops(face)) continue;
        // A face beside which its edges run the same way has wrong loops: turned, it would look into the body.
        int fit = 0;
        for (LOOP* const loop : detail::chain(face->loop())) fit += ko_fit(loop);
        if (fit < 0) continue;
        face->set_sense(!face->sense());
        if (!hasSoundLoops(face)) face->set_sense(!face->sense());
    }
}

void Ko_PostProcessUtil::splitEdgesAtPole() {
    if (body_) api_split_edges_at_poles(body_->getDef());
}
