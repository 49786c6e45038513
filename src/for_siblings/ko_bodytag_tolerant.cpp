// For sibling libraries: edges whose pcurves disagree with them. Conversions take VORNTolmEntityTolerizer.

#include <algorithm>
#include <functional>
#include <memory>
#include <utility>
#include <vector>

#include "cleanup/body_cleanup.h"
#include "cleanup/ko_removesmallelements.h"
#include "cleanup/tolerances/VORNTolmEntityTolerizer.h"
#include "cleanup/tolerances/edge_repairs.h"
#include "cleanup/tolerances/ko_pcurvesamples.h"
#include "foundation/options.h"
#include "foundation/progress.h"
#include "foundation/trial.h"
#include "model/ko_bodytag.h"
#include "model/ko_edgetag.h"
#include "model/walks.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

std::vector<COEDGE*> coedgesOf(FACE* face, bool areTolerant) {
    std::vector<COEDGE*> coedges;
    for (LOOP* const loop : detail::chain(face->loop()))
        for (COEDGE* const coedge : detail::ring(loop))
            if (coedge->edge() && coedge->geometry() && bool(is_TCOEDGE(coedge)) == areTolerant)
                coedges.push_back(coedge);
    return coedges;
}

// Takes an extension of a surface back when the pcurves that asked for it are wrong there as well.
bool keepIfSound(std::vector<COEDGE*> const& coedges, bool (*isFaulty)(COEDGE*), std::function<void()> const& extend) {
    return ko_keep_if([&] {
        extend();
        return std::ranges::none_of(coedges, isFaulty);
    });
}

// Those whose pcurves are at fault. None when it was the surface, which ended before the face did.
std::vector<COEDGE*> faultyCoedges(FACE* face, bool areTolerant, bool (*isFaulty)(COEDGE*),
                                   Ko_PostProcessUtil& cleanup) {
    std::vector<COEDGE*> faulty = coedgesOf(face, areTolerant);
    std::erase_if(faulty, std::not_fn(isFaulty));
    if (!faulty.empty() && keepIfSound(faulty, isFaulty, [&] { cleanup.extendSplineSurf(face); })) faulty.clear();
    return faulty;
}

// Of tolerant edges. The kernel finds fault only with pcurves that are off by more than any fit.
bool hasFault(COEDGE* coedge) {
    std::unique_ptr<tm_check_result const> const found(tm_check_tedge_tcoedge_bad_geom(static_cast<TCOEDGE*>(coedge)));
    return found || VORNTolmEntityTolerizer::HasStrayPcurve(coedge);
}

// A curve that is defined on surfaces would bring its old pcurves along.
void renewPcurves(ENTITY_LIST const& coedges) {
    for (ENTITY* const coedge : coedges)
        error_trap([&] { ko_make_curve_plain(static_cast<COEDGE*>(coedge)->edge(), QEBresabs); });
    ko_renew_pcurves(coedges);
}

// Plain edges

bool pcurveFollowsEdge(COEDGE* coedge) {
    if (!coedge->geometry()->equation().cur()) return false;
    if (!detail::surface_of(coedge) || !detail::curve_of(coedge->edge())) return true;
    return !ko_pcurve_leaves_edge(coedge, coedge->loop()->face(), true);
}

bool leavesEdge(COEDGE* coedge) { return !pcurveFollowsEdge(coedge); }

// The new pcurves may miss the edge as well, so it becomes tolerant.
void repairPlainEdges(BODY* body, Ko_PostProcessUtil& cleanup) {
    ENTITY_LIST edges, sides, faces;
    for (FACE* const face : found<FACE>(body))
        api_block([&] {
            for (COEDGE* const coedge : faultyCoedges(face, false, leavesEdge, cleanup)) edges.add(coedge->edge());
        });
    for (ENTITY* const edge : edges)
        for (COEDGE* const side : detail::ring(static_cast<EDGE*>(edge)))
            if (side->loop()) {
                sides.add(side);
                faces.add(side->loop()->face());
            }
    // New pcurves are laid where their neighbours lead, so wrong ones of tolerant edges make room meanwhile.
    std::vector<std::pair<COEDGE*, pcurve>> others;
    for (ENTITY* const face : faces)
        api_block([&] {
            for (COEDGE* const coedge : coedgesOf(static_cast<FACE*>(face), true))
                if (hasFault(coedge)) {
                    others.emplace_back(coedge, coedge->geometry()->equation());
                    sides.add(coedge);
                }
        });
    renewPcurves(sides);
    for (auto const& [coedge, former] : others) coedge->set_geometry(new PCURVE(former));
    for (ENTITY* const edge : edges)
        api_block([&] { check_outcome(api_replace_edge_with_tedge(static_cast<EDGE*>(edge))); }, block_kind::logged);
}

// Tolerant edges

// Its tolerance reaches as far as the next vertex.
bool isWide(VERTEX const* vertex) {
    if (!is_TVERTEX(vertex) || !vertex->geometry()) return false;
    QEBposition const point = vertex->geometry()->coords();
    for (EDGE const* const edge : detail::edges_at(vertex)) {
        VERTEX const* const other = edge->start() == vertex ? edge->end() : edge->start();
        if (other && other->geometry() && other->geometry()->coords().distance_to_point(point) < vertex->tolerance())
            return true;
    }
    return false;
}

bool haveOverlappingEnds(ENTITY* edge) { return ko_doTolVerticesOverlap(Ko_EdgeTag::of(static_cast<EDGE*>(edge))); }

// Many pieces whose ends reach into each other, though none of them is too small for its own: worse than the whole
// edge.
bool areCrumbs(ENTITY_LIST const& pieces, EDGE* before) {
    int constexpr few = 5;
    if (pieces.count() <= few || haveOverlappingEnds(before)) return false;
    std::vector<VERTEX const*> ends;
    bool doMeet = false;
    for (ENTITY* const piece : pieces) {
        if (haveOverlappingEnds(piece)) return false;
        for (VERTEX const* const end : {static_cast<EDGE*>(piece)->start(), static_cast<EDGE*>(piece)->end()}) {
            auto const reachesInto = [&](VERTEX const* other) {
                double const distance = end->geometry()->coords().distance_to_point(other->geometry()->coords());
                return end != other && end->tolerance() + other->tolerance() > distance;
            };
            doMeet = doMeet || std::ranges::any_of(ends, reachesInto);
            ends.push_back(end);
        }
    }
    return doMeet;
}

void splitOrReport(COEDGE* coedge, bool& overlapOrSplit) {
    if (haveOverlappingEnds(coedge->edge())) {
        overlapOrSplit = true;
        return;
    }
    api_block(
        [&](api_block_state& block) {
            EDGE* const before = coedge->previous()->edge();
            ENTITY_LIST pieces;
            if (!splitEdge(coedge, pieces)) return;
            overlapOrSplit = true;
            if (areCrumbs(pieces, before)) block.result = outcome(1);
        },
        block_kind::logged);
}

void extendToPcurves(FACE* face, Ko_PostProcessUtil& cleanup) {
    for (COEDGE* const coedge : coedgesOf(face, true)) {
        std::unique_ptr<tm_check_result const> const found(
            tm_check_tcoedge_bs2_outside_sf(static_cast<TCOEDGE*>(coedge)));
        if (!found || found->type() != tcoedge_bs2_outside_sf::id()) continue;
        double const farthest = static_cast<tcoedge_bs2_outside_sf const&>(*found).param();
        keepIfSound({coedge}, hasFault, [&] { cleanup.extendSplineSurf(face, coedge, farthest); });
    }
}

void repairTolerantEdges(BODY* body, Ko_PostProcessUtil& cleanup, bool& overlapOrSplit) {
    std::vector<std::pair<COEDGE*, pcurve>> faulty;
    ENTITY_LIST sides;
    for (FACE* const face : found<FACE>(body))
        api_block([&] {
            if (optionValue(Ko_OptionDoc::ExtendIfPCrvOutsideSrf)) extendToPcurves(face, cleanup);
            for (COEDGE* const coedge : faultyCoedges(face, true, hasFault, cleanup)) {
                faulty.emplace_back(coedge, coedge->geometry()->equation());
                sides.add(coedge);
            }
        });
    renewPcurves(sides);
    ENTITY_LIST ends, wideEnds; // each asked once, however many edges meet there
    for (auto const& [coedge, former] : faulty)
        for (VERTEX* const end : {coedge->edge()->start(), coedge->edge()->end()}) ends.add(end);
    for (ENTITY* const end : ends)
        if (isWide(static_cast<VERTEX*>(end))) wideEnds.add(end);
    for (auto const& [coedge, former] : faulty)
        api_block([&] {
            if (coedge->dead()) return; // an earlier split has dealt with its edge
            if (hasFault(coedge))
                coedge->set_geometry(new PCURVE(former)); // no worse than the new one
            else if (wideEnds.lookup(coedge->edge()->start()) < 0 && wideEnds.lookup(coedge->edge()->end()) < 0)
                return;
            splitOrReport(coedge, overlapOrSplit);
        });
}

} // namespace

void Ko_BodyTag::FixTTIErrors(bool& overlapOrSplit) {
    option_header const* const newPcurves = find_option("new_pcurve");
    pushed_option const thorough("check_level", 30),
        otherPcurves("new_pcurve", int(!newPcurves || !newPcurves->as_int()));
    FixTTIErrorsByTOLMAPI();
    Ko_TaskScope const task("FixTTIErrors");
    Ko_PostProcessUtil cleanup(this);
    repairPlainEdges(getDef(), cleanup);
    repairTolerantEdges(getDef(), cleanup, overlapOrSplit);
}
