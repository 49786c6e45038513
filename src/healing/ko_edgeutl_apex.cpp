/*
 * Looks for null edges at an apex face by face, each in its own trap, so one failure doesn't stop
 * the others.
 */
#include "cleanup/ko_edgeutl.h"
#include "healing/step_sources/VORNStepTolmHealer.h"
#include "model/ko_bodytag.h"
#include "model/ko_facetag.h"
#include "platform/kernel/runtime/blocks.h"

void Ko_PostProcessUtil::CheckAndFixNullEdgeAtApexProb() {
    if (!body_) return;
    for (Ko_FaceTag* const face : body_->getFaces())
        error_trap([&] { VORNStepTolmHealer::checkAndFixNullEdgeAtApexProb(face->getDef()); });
}
