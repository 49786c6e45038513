/*
 * Runs each clean-up step of one table on bodies damaged by each entry of another, and expects
 * that no run costs more than one face. The test nests four loops: sample body, loss, step, and
 * the coedge at which the loss strikes. Each run makes its body anew, counts the faces, takes
 * something away, runs the step inside error_trap and counts again. Since runs share no body, a
 * new row in either table is tried against everything in the other.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "cleanup/body_cleanup.h"
#include "cleanup/ko_removesmallelements.h"
#include "cleanup/loops/ko_settlesenses.h"
#include "cleanup/loops/ko_waysround.h"
#include "cleanup/scribe_edges.h"
#include "cleanup/tolerances/VORNTolmEntityTolerizer.h"
#include "cleanup/tolerances/edge_repairs.h"
#include "cleanup/vertex_cleanup.h"
#include "model/ko_bodytag.h"
#include "model/walks.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/runtime/blocks.h"
#include "tests/cleanup/repair_steps.h"
#include "tests/support/real_parts.h"
#include "tests/support/spline_bodies.h"
#include "tests/support/stray_geometry.h"

namespace {

using Cleanup = Ko_PostProcessUtil;

// Method and arguments are template parameters, so each instantiation is an ordinary function of a
// BODY* and fits the plain pointer in Step::run, which can't hold captures. The cleanup object
// lasts for one call; steps that need it for several calls are written as lambdas in the table.
template <auto member, auto... arguments>
void clean(BODY* body) {
    (Cleanup(Ko_BodyTag::of(body)).*member)(arguments...);
}

template <auto member>
void settleVertices(BODY* body) {
    (Ko_VertexUtil(body).*member)();
}

Step const steps[] = {
    {"small edges", clean<&Cleanup::removeSmallEdges, 1e-3, true>},
    {"small edges, as the kernel finds them", clean<&Cleanup::removeSmallEdges, 1e-3, false>},
    {"slivers", clean<&Cleanup::removeSliverFaces, 1e-2, false>},
    {"small tolerant edges", clean<&Cleanup::removeSmallTolerantEdges, true>},
    {"closed lines", clean<&Cleanup::removeSingleVertexSmallLinearEdge, 1e-2>},
    {"faces without extent", clean<&Cleanup::removeBadUVFaces>},
    {"forms of curves", clean<&Cleanup::fixCurveForms>},
    {"closed curves", clean<&Cleanup::MakeCurvesClosed>},
    {"poles of curves", clean<&Cleanup::fixCurveCntrlPntCoincidence>},
    {"crossing curves", clean<&Cleanup::fixLeftOverCurveSelfIntTrim>},
    {"irregular wires", clean<&Cleanup::fixfreeCurveIrregularity>},
    {"crossing wires", clean<&Cleanup::fixfreeCurveSelfInterxn>},
    {"forms of surfaces", clean<&Cleanup::fixSurfaceForms>},
    {"poles of surfaces", clean<&Cleanup::fixSurfCntrlPntCoincidence>},
    {"apexes", clean<&Cleanup::CheckAndFixNullEdgeAtApexProb>},
    {"surfaces that end short",
     [](BODY* body) {
         Cleanup cleanup(Ko_BodyTag::of(body));
         cleanup.extendSplineSurf(true);
         // facesOf copies the pointers into a vector before the first pass, so the loop doesn't
         // depend on the body's own lists while the surfaces change.
         for (FACE* const face : facesOf(body)) cleanup.extendSplineSurf(face);
     }},
    {"senses",
     [](BODY* body) {
         Cleanup cleanup(Ko_BodyTag::of(body));
         for (FACE* const face : facesOf(body)) cleanup.correctFaceSense(face), cleanup.correctLoopSense(face);
     }},
    {"senses of all at once", [](BODY* body) { ko_settle_senses(found(api_get_faces, body)); }},
    {"edges off their faces", [](BODY* body) { ko_fit_edges(body); }},
    {"traces beside edges", [](BODY* body) { ko_renew_traces(found(api_get_edges, body)); }},
    {"what has no extent", [](BODY* body) { Ko_RemoveSmallElements(Ko_BodyTag::of(body)).removeWhatHasNoExtent(); }},
    {"tiny faces", [](BODY* body) { ko_remove_tiny_faces(Ko_BodyTag::of(body)); }},
    {"scribes", [](BODY* body) { Ko_ScribeRem(Ko_BodyTag::of(body)).removeScribes(true); }},
    {"vertices that cut", settleVertices<&Ko_VertexUtil::removeRedundantVertices>},
    {"vertices that coincide", settleVertices<&Ko_VertexUtil::remDuplVerticesByReplaceVert>},
    {"vertices within tolerance", settleVertices<&Ko_VertexUtil::remDuplVerticesByChangeVertGeom>},
    {"edges and traces", [](BODY* body) { VORNTolmEntityTolerizer::FixPcurveDirectionErrors(body); }},
    {"tolerances", [](BODY* body) { VORNTolmEntityTolerizer(Ko_BodyTag::of(body)).TolerizeBody(); }},
};

struct Loss {
    char const* name;
    void (*take)(COEDGE*);
};

// Each loss gets one coedge and reaches its loop, face, edge or vertex from there, without checks,
// so it must be applied to a body that is still whole. Where edges are changed too, that happens
// before the face loses its surface.
Loss const losses[] = {
    {"face without a surface", [](COEDGE* side) { side->loop()->face()->set_geometry(nullptr); }},
    {"face without a surface, whose edges are elsewhere",
     [](COEDGE* side) {
         // The shift has a part along each axis, so it leads a curve off an upright or level face
         // whichever way that face looks.
         for (COEDGE* const each : detail::ring(side->loop())) move_curve(each->edge(), {0.3, 0.4, 0.5});
         side->loop()->face()->set_geometry(nullptr);
     }},
    {"face without a surface, whose edges have no curves",
     [](COEDGE* side) {
         for (COEDGE* const each : detail::ring(side->loop())) each->edge()->set_geometry(nullptr);
         side->loop()->face()->set_geometry(nullptr);
     }},
    {"face without loops", [](COEDGE* side) { side->loop()->face()->set_loop(nullptr); }},
    {"loop without coedges", [](COEDGE* side) { side->loop()->set_start(nullptr); }},
    {"loop that ends", [](COEDGE* side) { side->set_next(nullptr); }},
    {"loop that can't be followed back", [](COEDGE* side) { side->set_previous(nullptr); }},
    {"coedge without edge", [](COEDGE* side) { side->set_edge(nullptr); }},
    {"edge without curve", [](COEDGE* side) { side->edge()->set_geometry(nullptr); }},
    {"edge without range", [](COEDGE* side) { side->edge()->set_param_range(QEBinterval()); }},
    {"edge without start", [](COEDGE* side) { side->edge()->set_start(nullptr); }},
    {"edge without end", [](COEDGE* side) { side->edge()->set_end(nullptr); }},
    {"edge without vertices", [](COEDGE* side) { side->edge()->set_start(nullptr), side->edge()->set_end(nullptr); }},
    {"vertex without point", [](COEDGE* side) { side->edge()->start()->set_geometry(nullptr); }},
};

BODY* tolerantBlock() {
    BODY* const body = make_block({0, 0, 0}, {5, 5, 5});
    // The edges are listed once, before the first is replaced, so the tolerant edges that take
    // their place aren't visited again.
    for (EDGE* const edge : found<EDGE>(body)) {
        TEDGE* tolerant = nullptr;
        check_outcome(api_replace_edge_with_tedge(edge, tolerant));
    }
    return body;
}

// Sources leave things out. That may cost the part that needs them, but neither the process nor other faces.
TEST(PartialBodies, LoseNothingMore) {
    sample_body const bodies[] = {
        {"plate",
         [] {
             return make_plate({{0, 0}, {4, 0, 0.41421356}, {5, 1}, {5, 4}, {0, 4}}, 1, {{2, 2, 1}});
         }},
        {"frustum of splines",
         [] {
             return ofSplines(make_frustum({0, 0, 0}, {0, 0, 5}, 3, 2));
         }},
        {"tolerant block", tolerantBlock},
        {"ring",
         [] {
             return make_turned({{4, 0, 0.41421356}, {6, 2, 0.41421356}, {4, 4}});
         }},
        {"sheet with a slit",
         [] {
             // Corners 1 and 3 are the same point under two indices: the outline goes from there
             // to corner 2 and comes back.
             std::vector<QEBposition> const corners{{0, 0, 0}, {5, 0, 0}, {5, 5, 0}, {5, 0, 0}, {9, 0, 0}, {0, 9, 0}};
             return make_polyhedron(corners, {{0, 1, 2, 3, 4, 5}});
         }},
    };
    for (sample_body const& sample : bodies)
        for (Loss const& loss : losses)
            for (Step const& step : steps) {
                SCOPED_TRACE(testing::Message() << sample.name << ", " << loss.name << ", " << step.name);
                // Counted on a body of its own, because the loop bound is needed before the first
                // damaged one exists.
                int const count = found(api_get_coedges, sample.make()).count();
                // Tries a few coedges spread over the body instead of each one. With 24 the stride
                // is 6 and the indices are 0, 6, 12 and 18; with 6 it is 1 and all six are tried.
                // Below 4 the quotient would be 0 and the loop would not end, hence the max.
                for (int i = 0; i < count; i += std::max(1, count / 4)) {
                    BODY* const body = sample.make();
                    std::size_t const faces = facesOf(body).size();
                    loss.take(static_cast<COEDGE*>(found(api_get_coedges, body)[i]));
                    error_trap([&] { step.run(body); });
                    // The one is added on the left because sizes are unsigned: faces - 1 would
                    // wrap round for a body without faces. A body of 6 faces may come out with 5,
                    // not with 4.
                    EXPECT_GE(facesOf(body).size() + 1, faces);
                }
            }
}

} // namespace
