/*
 * Replaces edges and vertices that miss their geometry by tolerant ones, then repairs tolerant
 * edges that disagree with their coedges. Bodies pass through TolerizeEntity to
 * api_tolerize_entity, which checks edges before vertices and hands the replacements to
 * RepairTEdge; wires have a shorter way that checks vertices alone. Two parallel lists carry the
 * old and new entities from step to step, and announce reports them at the end. Kernel options are
 * pushed around the work and noted in a list, from which PopOptions takes them back.
 */
#include "cleanup/tolerances/VORNTolmEntityTolerizer.h"

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "cleanup/tolerances/edge_repairs.h"
#include "foundation/options.h"
#include "foundation/replacement_events.h"
#include "model/ko_bodytag.h"
#include "model/ko_edgetag.h"
#include "model/ko_facetag.h"
#include "model/ko_vertextag.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/scope.h"
#include "platform/kernel/runtime/void_list.h"

ENTITY* VORNTolmEntityTolerizer::GetDef() const { return body_->getEntity(); }

// Kernel options

namespace {

// Pushes an option and notes it for PopOptions. An option that the kernel doesn't know gives false
// and adds nothing to the list. If the noting fails, the option is popped here, so the list and
// the pushed options stay in step.
template <class Value>
bool push(char const* name, Value value, VOID_LIST& pushed) {
    option_header* const option = find_option(name);
    if (!option) return false;
    option->push(value);
    bool isNoted = false; // or nobody would pop it
    scope_exit const takeBack([&] {
        if (!isNoted) option->pop();
    });
    pushed.add(option);
    return isNoted = true;
}

bool makesNewPcurves() {
    option_header const* const option = find_option("new_pcurve");
    return option && option->as_int();
}

} // namespace

void VORNTolmEntityTolerizer::CustomizedTolerizeAPI(VOID_LIST& pushed) {
    bool const smooth = optionValue(Ko_OptionDoc::CheckTolmTolerizeUsability);
    // The first option is pushed even when the setting is off, as 0, so that a value from outside
    // doesn't hold here. The fit tolerance follows only when the setting is on and the first
    // option exists.
    if (push("ihp_c2_pcurve", int(smooth), pushed) && smooth) push("ihp_pcurve_fit_tol", 0.15 * QEBresfit, pushed);
}

void VORNTolmEntityTolerizer::SetTTIOptions(VOID_LIST& pushed) {
    push("ihp_use_tcoed_3dcur", 1, pushed);
    push("check_level", 30, pushed);
    // This turns the present value round: 0 becomes 1, and anything else becomes 0. Calling it
    // again before the pop would therefore undo it, so these options mustn't be nested.
    push("new_pcurve", int(!makesNewPcurves()), pushed);
}

void VORNTolmEntityTolerizer::PopOptions(VOID_LIST const& pushed) {
    for (void* const option : pushed) static_cast<option_header*>(option)->pop();
}

void VORNTolmEntityTolerizer::withTTIOptions(std::function<void()> const& work) {
    VOID_LIST pushed;
    auto const withOptions = [&] {
        SetTTIOptions(pushed);
        work();
    };
    // `pushed` lives outside the lambda, so the clean-up sees what was pushed even if the work
    // breaks off halfway. The error then goes on to the caller.
    error_trap(withOptions, trap_end::raise_again, [&] { PopOptions(pushed); });
}

// Bodies

void VORNTolmEntityTolerizer::TolerizeBody() {
    FixPcurveDirectionErrors(GetDef());
    TolerizeMendedBody();
}

void VORNTolmEntityTolerizer::TolerizeMendedBody() {
    for (Ko_FaceTag* const face : body_->getFaces())
        face->AddLoopAtConicalFaceApex(); // a rim without a curve is no apex
    TolerizeEntity(GetDef());
}

namespace {

// Entry i of one list belongs to entry i of the other. The replacement's kind decides the event,
// and the old entity is cast to the same kind, so a pair must never mix an edge with a vertex.
void announce(ENTITY_LIST const& replaced, ENTITY_LIST const& replacements) {
    for (int i = 0; i < replaced.count(); ++i)
        if (is_EDGE(replacements[i]))
            VORNTolmEdgeEndProcessEntityEventFire(static_cast<EDGE*>(replaced[i]), static_cast<EDGE*>(replacements[i]));
        else if (is_VERTEX(replacements[i]))
            VORNTolmVertexEndProcessEntityEventFire(static_cast<VERTEX*>(replaced[i]),
                                                    static_cast<VERTEX*>(replacements[i]));
}

// Edges that miss their faces give way to tolerant ones, and so do the vertices that these miss.
void checkEdges(ENTITY_LIST const& edges, ENTITY_LIST& replaced, ENTITY_LIST& replacements) {
    // The vertices are noted before the check, which may exchange them. Entry i belongs to
    // edges[i], so `edges` mustn't change until the loop below is done.
    std::vector<std::pair<VERTEX*, VERTEX*>> ends;
    for (ENTITY* const edge : edges)
        ends.emplace_back(static_cast<EDGE*>(edge)->start(), static_cast<EDGE*>(edge)->end());
    ENTITY* worst = nullptr;
    check_edge_error(edges, replaced, worst, NULL_REF, QEBresabs, 0, replacements, 0, nullptr);
    // Pairs an old vertex with the one now in its place. If an edge from A to B now runs from T to
    // B, A and T are noted and B is passed over. The lookup keeps a vertex that several edges
    // share, or both ends of a closed edge, from being noted twice.
    auto const note = [&](VERTEX* before, VERTEX* now) {
        if (before == now || replaced.lookup(before) >= 0) return;
        replaced.add(before);
        replacements.add(now);
    };
    for (int i = 0; i < edges.count(); ++i) {
        // An edge that wasn't replaced maps to itself. It is still compared, since its vertices
        // may have given way along with a neighbour.
        auto const* const now =
            static_cast<EDGE*>(VORNTolmEntityTolerizer::RemapEntities(edges[i], replaced, replacements));
        note(ends[i].first, now->start());
        note(ends[i].second, now->end());
    }
}

} // namespace

void VORNTolmEntityTolerizer::TolerizeEntity(ENTITY* entity) {
    ENTITY_LIST replaced, replacements;
    VOID_LIST pushed;
    auto const tolerize = [&] {
        CustomizedTolerizeAPI(pushed);
        check_outcome(api_tolerize_entity(entity, 1, replaced, replacements));
    };
    // A failure ends here. The lists are then still empty, so nothing is announced. The options
    // are popped before the events fire, and listeners run with the caller's settings.
    error_trap(tolerize, trap_end::drop, [&] { PopOptions(pushed); });
    announce(replaced, replacements);
}

outcome VORNTolmEntityTolerizer::api_tolerize_entity(ENTITY* entity, int repair, ENTITY_LIST& replaced,
                                                     ENTITY_LIST& replacements) {
    // The work fills lists of its own. The caller's lists grow only after success, both in the
    // same step, so a failure leaves no half-filled pairs in them.
    ENTITY_LIST old, now;
    outcome const result = api_block([&] {
        ENTITY_LIST edges, vertices;
        check_outcome(api_get_edges(entity, edges));
        for (ENTITY* const edge : edges) sort_coedges(static_cast<EDGE*>(edge));
        checkEdges(edges, old, now);
        // The entity may itself be an edge that has just been replaced. The search for vertices
        // has to start from its replacement, or it would look at the old edge. A body comes back
        // unchanged.
        ENTITY* const present = RemapEntities(entity, old, now);
        check_outcome(api_get_vertices(present, vertices));
        ENTITY* worst = nullptr;
        check_vertex_error(vertices, old, worst, NULL_REF, QEBresabs, 0, now, 0, NULL_REF, NULL_REF, nullptr);
        if (optionValue(Ko_OptionDoc::SplitEdgesAtPoles)) api_split_edges_at_poles(present);
        // The list also holds vertices by now; FixTtiError passes over whatever is no tolerant
        // edge.
        if (repair) RepairTEdge(now);
    });
    if (result.ok()) {
        replaced.add(old, 0);
        replacements.add(now, 0);
    }
    return result;
}

ENTITY* VORNTolmEntityTolerizer::RemapEntities(ENTITY* entity, ENTITY_LIST const& replaced,
                                               ENTITY_LIST const& replacements) {
    // Takes one step only. With A replaced by B and B by C, A gives B and not C. What isn't in the
    // list comes back as it is.
    int const place = replaced.lookup(entity);
    return place < 0 ? entity : replacements[place];
}

// Wires

void VORNTolmEntityTolerizer::TolerizeWires() {
    // First, or both ends of a backwards curve would get a tolerance as large as the edge is long.
    if (optionValue(Ko_OptionDoc::FixCurveSense)) FixWireEdgeSense();
    bool const newer = optionValue(Ko_OptionDoc::CheckTolmTolerizeUsability);
    for (Ko_VertexTag* const vertex : body_->getWireVertices()) vertex->setTolerance(newer);
    // A body may have wire vertices without a wire edge; their tolerance is set by now, and the
    // rest is skipped.
    if (body_->getWireEdges().count() == 0) return;
    ENTITY_LIST vertices, replaced, replacements;
    api_get_vertices(GetDef(), vertices);
    ENTITY* worst = nullptr;
    double error = 0.0;
    api_block(
        [&] { check_outcome(api_check_vertex_errors(vertices, replaced, worst, error, QEBresabs, 0, replacements)); });
    announce(replaced, replacements);
}

bool VORNTolmEntityTolerizer::FixWireEdgeSense() {
    for (Ko_EdgeTag* const view : body_->getWireEdges()) {
        EDGE* const edge = view->getDef();
        if (!detail::curve_of(edge) || !edge->start() || !edge->end()) continue;
        QEBposition const from = edge->start_position(), to = edge->end_position();
        auto const meets = [](QEBposition const& a, QEBposition const& b) {
            return a.distance_to_point(b) < QEBresabs;
        };
        // Where both ends meet, a curve gives the same end points either way round, so they can't
        // tell its direction.
        if (meets(from, to)) continue;
        // Both ends have to match crosswise. With vertices at 0 and 10 and a curve that gives 10
        // at the start parameter and 0 at the end, the sense turns from 0 to 1 or back. An edge
        // with just one end in the wrong place is left alone.
        if (meets(edge->position_at(edge->start_param()), to) && meets(edge->position_at(edge->end_param()), from))
            edge->set_sense(1 - edge->sense());
    }
    return true;
}

// Tolerant edges that disagree with their coedges

void VORNTolmEntityTolerizer::RepairTEdge(ENTITY_LIST& entities) {
    withTTIOptions([&] {
        ENTITY_LIST pieces;
        for (ENTITY* const entity : entities) FixTtiError(entity, pieces);
        // Pieces from splits get one round of their own. They are passed without a list, so pieces
        // of pieces aren't followed up and the work comes to an end.
        for (ENTITY* const piece : pieces) FixTtiError(piece, NULL_REF);
    });
}

bool VORNTolmEntityTolerizer::FixTtiError(ENTITY* entity, optional_ref<ENTITY_LIST> pieces) {
    if (!is_TEDGE(entity) || !detail::curve_of(static_cast<TEDGE*>(entity))) return true;
    auto* const edge = static_cast<TEDGE*>(entity);
    bool isSound = false;
    error_trap([&] {
        // An edge whose curve has moved got its tolerance from the new place, and its pcurves may still follow the old
        // one. The kernel finds fault only with those that are off by more than any fit.
        RenewStrayPcurves(edge);
        isSound = CheckAndFixTtiError(edge);
    });
    // An error in the trap above leaves isSound false, so the next means is tried as if the
    // kernel's fix had found no remedy.
    if (isSound) return true;
    error_trap([&] {
        isSound = RegeneratePcurveBasedOnProjectability(edge);
        // After a split the answer stays false, even if the pieces are right. They go into
        // `pieces`, and RepairTEdge looks at them afterwards.
        if (!isSound) splitEdge(edge->coedge(), pieces);
    });
    return isSound;
}

namespace {

// Where a curve projects cleanly from all its faces, the older way of making pcurves serves best.
std::unique_ptr<pushed_option> olderPcurvesFor(TEDGE const* edge) {
    auto const projects = [](COEDGE* side) { return !VORNTolmEntityTolerizer::IsEdgeCurveNotProjectable(side); };
    std::vector<COEDGE*> const sides = detail::ring(edge);
    // Null means that the option stays as it is: it is off already, or some side doesn't project.
    // Otherwise the caller must keep the result in a variable, because the option goes back when
    // it is destroyed. Inside withTTIOptions the value seen here is the one already turned round.
    if (!makesNewPcurves() || !std::all_of(sides.begin(), sides.end(), projects)) return nullptr;
    return std::make_unique<pushed_option>("new_pcurve", 0);
}

std::vector<COEDGE*> badSides(TEDGE const* edge) {
    std::vector<COEDGE*> bad;
    for (COEDGE* const side : detail::ring(edge)) {
        if (!is_TCOEDGE(side)) continue;
        // The check's report belongs to this loop, and no report means a sound side.
        std::unique_ptr<tm_check_result const> const fault(
            tm_check_tedge_tcoedge_bad_geom(static_cast<TCOEDGE*>(side)));
        if (fault) bad.push_back(fault->coedge());
    }
    return bad;
}

} // namespace

bool VORNTolmEntityTolerizer::CheckAndFixTtiError(TEDGE* edge) {
    int kind = -1;
    if (!stch_tti_error_present_in_tedge(edge, kind)) return true;
    auto const older = olderPcurvesFor(edge);
    return stch_fix_tti(edge, kind) == 1;
}

int VORNTolmEntityTolerizer::RegeneratePcurveBasedOnProjectability(TEDGE* edge) {
    std::vector<COEDGE*> const bad = badSides(edge);
    if (bad.empty()) return 1;
    auto const older = olderPcurvesFor(edge);
    for (COEDGE* const side : bad) regenPcurve(side, true);
    // The sides are checked again, since regenPcurve doesn't say whether it made anything.
    return badSides(edge).empty();
}
