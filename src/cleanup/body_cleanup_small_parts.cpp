// What is too small to stay.

#include "cleanup/body_cleanup.h"

#include <algorithm>

#include "cleanup/edge_collapse.h"
#include "cleanup/ko_removesmallelements.h"
#include "cleanup/leftover_edges.h"
#include "foundation/progress.h"
#include "model/ko_bodytag.h"
#include "model/ko_edgetag.h"
#include "model/ko_facetag.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/modelling/cleaning.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// Cancellation is polled first, so each operation that calls this is also a point where the user
// can stop. The line is the caller's, which lets the report tell the operations apart.
bool hasBody(Ko_BodyTag const* body, int line) {
    Gk_ErrMgr::checkAbort();
    if (!body) Gk_ErrMgr::doAssert("ko_edgeutl", line);
    return body;
}

// It has two ends and never leaves them. A curve that crosses itself there does.
bool staysAtItsEnds(EDGE const* edge, double tolerance) {
    if (edge->start() == edge->end()) return false;
    QEBposition const start = edge->start_position(), end = edge->end_position();
    QEBinterval const range = edge->param_range();
    for (double const fraction : {0.25, 0.5, 0.75}) {
        QEBposition const point = edge->position_at(range.interpolate(fraction));
        // Along a straight edge the two distances add up to its length, so the tolerance limits
        // length and bulge together. With 0.01, a straight edge of 0.008 passes; if its middle
        // bulges by 0.006, the sum is about 0.0144 and it stays.
        if (start.distance_to_point(point) + end.distance_to_point(point) > tolerance) return false;
    }
    return true;
}

} // namespace

// The answer is not needed here: a null body is kept, and the operations test for it again.
Ko_PostProcessUtil::Ko_PostProcessUtil(Ko_BodyTag* body) : body_(body) { hasBody(body, __LINE__); }

void Ko_PostProcessUtil::removeSmallEdges(double length, bool testEveryEdge) {
    Ko_TaskScope const task("RemoveSmallEdges");
    if (!hasBody(body_, __LINE__)) return;
    // The kernel's tolerance can only lower the length. A length at or below the least sliver
    // tolerance is used as given, without asking for the body's own.
    if (length > detail::least_sliver_tolerance())
        length = std::min(length, determine_sliver_tolerance(body_->getDef()));
    if (!testEveryEdge) {
        ENTITY_LIST collapsed, leftOver;
        api_detect_short_edges(body_->getDef(), collapsed, length, 1);
        if (collapsed.count() == 0) return;
        // Asked again into a list of its own once the first call has run, and only if that one
        // found something. What it lists goes on to ProcessLeftOverEdges.
        api_detect_short_edges(body_->getDef(), leftOver, length, 0);
        ProcessLeftOverEdges(leftOver);
        return;
    }
    auto const isSmall = [&](Ko_EdgeTag* tag) {
        EDGE const* const edge = tag->getDef();
        // An edge without a shape is never small, and the test comes first because the others
        // evaluate the curve.
        return detail::shape_of(edge) &&
               (Ko_EdgeProcessor::isEdgeCurveDegenerate(tag, length) || staysAtItsEnds(edge, length));
    };
    // However small the length, the reach doesn't fall below FuzzPos.
    auto const reach = [&](VERTEX const*) { return std::max(length, Gk_Def::FuzzPos); };
    Ko_EdgeProcessor::removeEdges(body_->getEdges(), isSmall, reach, false);
}

void Ko_PostProcessUtil::removeSliverFaces(double tolerance, bool useKernelTolerance) {
    bool const isThere = hasBody(body_, __LINE__);
    Ko_TaskScope const task("RemoveSliverFaces");
    if (isThere) Ko_RemoveSmallElements(body_).removeSliverFaces(tolerance, useKernelTolerance);
}

void Ko_PostProcessUtil::removeSmallTolerantEdges(bool criterion) {
    if (!hasBody(body_, __LINE__)) return;
    api_block(
        [&] { Ko_RemoveSmallElements(body_).removeSmallTolEdges(Ko_RemoveSmallElements::TolCriterion(criterion)); });
}

void Ko_PostProcessUtil::removeSingleVertexSmallLinearEdge(double length) {
    if (!hasBody(body_, __LINE__)) return;
    Ko_EdgeProcessor::removeEdges(
        body_->getEdges(),
        [&](Ko_EdgeTag* tag) {
            EDGE const* const edge = tag->getDef();
            // An edge exactly as long as the limit stays.
            return edge->start() == edge->end() && is_straight(detail::curve_of(edge)) && edge->length() < length;
        },
        [&](VERTEX const*) { return length; }, false);
}

void Ko_PostProcessUtil::removeBadUVFaces() {
    if (!hasBody(body_, __LINE__)) return;
    // The list of faces is taken once, before the first removal, so a face in it may be dead by
    // the time its turn comes.
    for (Ko_FaceTag* const face : body_->getFaces())
        if (!face->getDef()->dead()) Ko_RemoveSmallElements(body_).removeBadUVFace(face->getDef());
}
