// For sibling libraries: coedges that miss their edge or vertices. Conversions take VORNTolmEntityTolerizer.

#include <algorithm>

#include "cleanup/body_cleanup.h"
#include "cleanup/tolerances/VORNTolmEntityTolerizer.h"
#include "cleanup/tolerances/edge_repairs.h"
#include "foundation/kernel_check.h"
#include "model/ko_bodytag.h"
#include "model/walks.h"
#include "platform/kernel/modelling/checking.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

void makeTolerant(VERTEX* vertex) {
    TVERTEX* made = nullptr;
    check_outcome(api_replace_vertex_with_tvertex(vertex, made));
}

void makeTolerant(EDGE* edge) {
    TEDGE* made = nullptr;
    check_outcome(api_replace_edge_with_tedge(edge, made));
}

// What the kernel finds at a coedge, and what answers it. The numbers are the kernel's.
struct Repair {
    int finding;
    void (*run)(COEDGE*);
};
Repair const repairs[] = {
    {147, [](COEDGE* coedge) { makeTolerant(coedge->start()); }}, // a plain vertex beside the end of its edge
    {74, [](COEDGE* coedge) { makeTolerant(coedge->end()); }},
    {41, [](COEDGE* coedge) { update_vertex_tolerance(coedge->start()); }}, // a tolerant one farther off than it allows
    {27, [](COEDGE* coedge) { update_vertex_tolerance(coedge->end()); }},
    {38, [](COEDGE* coedge) { makeTolerant(coedge->edge()); }}, // off its faces
};

// By the first finding: the others often go with it.
bool repair(COEDGE* coedge) {
    insanity_list found;
    api_block([&] { sg_check_coedge(coedge, nullptr, &found); });
    if (!found.data()) return false;
    for (Repair const& each : repairs)
        if (found.data()->get_insane_id() == qebtolm_insanity_errmod.message_code(each.finding))
            return api_block([&] { each.run(coedge); }).ok();
    return false;
}

ENTITY_LIST strayTraces(ENTITY_LIST const& coedges) {
    ENTITY_LIST stray;
    for (ENTITY* const coedge : coedges)
        if (VORNTolmEntityTolerizer::HasStrayPcurve(static_cast<COEDGE*>(coedge))) stray.add(coedge, 0);
    return stray;
}

// An edge may miss its vertices because it lies elsewhere on its faces. Its traces still lead the old way then, and the
// faces go by them. One that a new trace can't follow closely enough becomes tolerant.
bool repairTraces(BODY* body) {
    ENTITY_LIST const stray = strayTraces(found(api_get_coedges, body));
    ko_renew_pcurves(stray);
    ENTITY_LIST const left = strayTraces(stray);
    bool isRepaired = left.count() < stray.count();
    for (ENTITY* const coedge : left)
        if (!coedge->dead() && !is_TCOEDGE(coedge))
            isRepaired |= api_block([&] { makeTolerant(static_cast<COEDGE*>(coedge)->edge()); }).ok();
    return isRepaired;
}

// Coedges that gave way to tolerant ones meanwhile are passed over.
bool repairAll(BODY* body) {
    bool isRepaired = false;
    for (COEDGE* const coedge : found<COEDGE>(body))
        if (!coedge->dead()) isRepaired |= repair(coedge);
    return repairTraces(body) || isRepaired;
}

} // namespace

void Ko_PostProcessUtil::removeCoedgeTolErrors() {
    if (!body_) return;
    {
        pushed_option const thorough("check_level", 30); // also looks for edges off their faces
        // A repair may uncover the next fault, at this coedge or beside it. None needs more turns than there are
        // repairs.
        for (std::size_t turn = 0; turn <= std::size(repairs) && repairAll(body_->getDef()); ++turn) {
        }
    }
    error_trap([&] { stch_check_and_fix_tedges_in_entity(body_->getDef()); });
}
