/*
 * Cuts the edges and skinned faces of a body at places where a single piece would be awkward to
 * hand on. The passes gather their edges or faces before cutting, so new pieces aren't cut again
 * in the same loop. Edge cuts run in blocks of their own, and one that fails leaves the edge whole
 * without ending the pass. The pass over wires goes through ko_split_at_disc, which reports a
 * failure as false; the pass ignores that and goes on.
 */
#include "body_export/preparation/ko_edgesplits.h"

#include "cleanup/spline_repairs.h"
#include "foundation/options.h"
#include "geometry_import/curves/curve_making.h"
#include "model/ko_edgetag.h"
#include "model/walks.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

bool isPolyline(EDGE const* edge) { return bs3_curve_degree(splineOf(detail::curve_of(edge))) == 1; }

// Null for a face that has no spline or one of another kind, which the caller skips.
spline const* skinOf(FACE const* face) {
    spline const* const net = ko_spline_of(face);
    return net && net->def().type() == skin_spl_sur::id() ? net : nullptr;
}

} // namespace

void ko_body_split_periodic_edges(BODY* body) {
    ENTITY_LIST edges = found(api_get_edges, body);
    for (ENTITY* const entry : edges) {
        auto* const edge = static_cast<EDGE*>(entry);
        // An edge without a start vertex doesn't count as closed, although its two null ends would
        // compare equal.
        bool const closed = edge->start() && edge->start() == edge->end();
        if (!closed || !detail::curve_of(edge) || Ko_EdgeTag::of(edge)->isWire()) continue;
        api_block([&] {
            // A circle that runs from 0 to 2 pi is cut at pi, into two halves with different ends.
            double const middle = edge->param_range().mid_pt();
            sg_split_edge_at_vertex(edge, detail::vertex_for(edge, middle), middle);
        });
    }

    // A half on a curve that still closes would read as the other half.
    bool const all = optionValue(Ko_OptionDoc::TrimAllEdgesAfterSplit);
    api_get_edges(body, edges); // adds the new ones
    for (ENTITY* const entry : edges) {
        auto* const edge = static_cast<EDGE*>(entry);
        curve const* const shape = detail::curve_of(edge);
        // Unlike the cuts above, the trimming takes in the edges of wires as well.
        if (shape && (all || shape->closed() || shape->periodic())) api_block([&] { trim_edge_geom(edge); });
    }
}

void ko_body_split_discontinuous_edges(BODY* body) {
    for (EDGE* const edge : found<EDGE>(body)) {
        ENTITY_LIST pieces;
        if (isPolyline(edge)) api_block([&] { api_split_edge_at_disc(edge, pieces, 1); });
    }
}

void ko_wires_split_at_c2_discontinuous_edges(BODY* body) {
    for (EDGE* const edge : found<EDGE>(body)) {
        if (!detail::curve_of(edge) || !Ko_EdgeTag::of(edge)->isWire()) continue;
        int breaks = 0;
        // Only the number of breaks is used. Smooth wires are thus spared the call to split them.
        detail::curve_of(edge)->discontinuities(breaks, 2);
        ENTITY_LIST pieces;
        if (breaks) ko_split_at_disc(edge, 2, pieces);
    }
}

bool ko_split_at_disc(EDGE* edge, int order, ENTITY_LIST& newEdges) {
    if (!edge) return false;
    TolmOptions const options;
    // The kernel returns its error as an outcome. Raising it inside the block makes the block's
    // own outcome a failure, from which false is returned.
    return api_block([&] { check_outcome(api_split_edge_at_disc(edge, newEdges, order, &options)); },
                     block_kind::logged)
        .ok();
}

void ko_body_split_skin_surfaces(BODY* body) {
    int const atBothEnds = 3;
    for (FACE* const face : found<FACE>(body)) {
        spline const* const skin = skinOf(face);
        // A range from 2 to 6 is cut at 4. A face gets one cut at most, since v is looked at only
        // if u doesn't have both poles. The skin isn't read after the cut.
        if (!skin) continue;
        // At the middle of its range, which need not run from 0 to 1.
        if (bs3_surface_poles_u(skin->sur()) == atBothEnds)
            api_split_face(face, 1, 0, skin->param_range_u().mid_pt());
        else if (bs3_surface_poles_v(skin->sur()) == atBothEnds)
            api_split_face(face, 0, 0, skin->param_range_v().mid_pt());
    }
}
