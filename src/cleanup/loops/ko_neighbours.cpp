#include "cleanup/loops/ko_neighbours.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/modelling/volumes.h"

namespace {

// On the face that meets this one at the edge. Null where three meet, of which two agree in any case.
COEDGE* neighbourOf(COEDGE const* coedge) {
    if (!coedge->edge()) return nullptr;
    std::vector<COEDGE*> const sides = detail::ring(coedge->edge());
    if (sides.size() != 2) return nullptr;
    COEDGE* const other = sides[0] == coedge ? sides[1] : sides[0];
    return other->loop() && other->loop()->face() != coedge->loop()->face() ? other : nullptr;
}

} // namespace

int ko_fit(LOOP const* loop) {
    int fit = 0;
    for (COEDGE const* const coedge : detail::ring(loop))
        if (COEDGE const* const other = neighbourOf(coedge)) fit += other->sense() == coedge->sense() ? -1 : 1;
    return fit;
}

bool ko_reverse_misfits(FACE* face) {
    bool hasMisfits = false;
    for (LOOP* const loop : detail::chain(face->loop())) {
        if (ko_fit(loop) >= 0) continue;
        reverse_loop(loop);
        hasMisfits = true;
    }
    return hasMisfits;
}

bool ko_turn_by_neighbours(FACE* face) {
    std::vector<LOOP*> const loops = detail::chain(face->loop());
    if (std::ranges::all_of(loops, [](LOOP const* loop) { return ko_fit(loop) == 0; })) return false;
    if (!ko_reverse_misfits(face)) face->set_sense(!face->sense());
    return true;
}

namespace {

double areaOf(FACE* face) {
    double achieved = 0.0;
    return ent_area_prop(face, 0.001, achieved).area();
}

// Its loops and its sense contradict each other. On a surface that closes all round they never do.
bool hasNegativeArea(FACE* face) {
    surface const* const ground = detail::surface_of(face);
    return ground && !detail::is_whole(*ground) && areaOf(face) < 0.0;
}

} // namespace

void ko_turn_if_negative(FACE* face) {
    if (hasNegativeArea(face)) face->set_sense(!face->sense());
}

namespace {

// On how many smooth edges more a face goes on where its neighbour ends than lies folded back over it.
int continuityOf(FACE const* face) {
    int continuity = 0;
    for (LOOP const* const loop : detail::chain(face->loop()))
        for (COEDGE* const coedge : detail::ring(loop)) {
            COEDGE* const other = neighbourOf(coedge);
            if (!other || !detail::shape_of(coedge->edge()) || hasNegativeArea(other->loop()->face())) continue;
            double const middle = coedge->edge()->param_range().mid_pt();
            QEBposition const point = coedge->edge()->position_at(middle);
            double const turn = dot(into_face(coedge, middle, point), into_face(other, middle, point));
            if (std::abs(turn) > 0.99) continuity += turn < 0.0 ? 1 : -1;
        }
    return continuity;
}

// Positive when the face is the smaller part of its surface, negative when the rest is.
int smallnessOf(FACE* face) {
    double const shown = std::abs(areaOf(face));
    reverse_loops(face);
    double const rest = std::abs(areaOf(face));
    reverse_loops(face);
    return shown < 0.99 * rest ? 1 : rest < 0.99 * shown ? -1 : 0;
}

// For a face whose loops run with its neighbours: it looks the wrong way with them, or they are at fault alone. On a
// surface that closes all round it then shows the rest of that, folded back over its neighbours. Where no smooth edge
// tells, as at the square ends of a pipe, a bend is rather less than half of its ring; a ball may be a knob or a
// dimple, and stays.
void turn(FACE* face) {
    surface const& ground = *detail::surface_of(face);
    int evidence = detail::is_whole(ground) ? continuityOf(face) : hasNegativeArea(face) ? -1 : 1;
    if (evidence == 0 && detail::singular_lines(ground).empty()) evidence = smallnessOf(face);
    if (evidence > 0) api_reverse_face(face);
    if (evidence < 0) reverse_loops(face);
}

// A part of a ring that agrees with its neighbours and still lies folded back over them, or beside its own seam, shows
// the rest of the ring: its sense is at fault.
void unfold(FACE* face) {
    surface const* const ground = detail::surface_of(face);
    if (!ground || !detail::is_whole(*ground)) return;
    if (ko_lies_beside_its_seam(face) || (detail::singular_lines(*ground).empty() && continuityOf(face) < 0))
        face->set_sense(!face->sense());
}

QEBbox boxOf(SHELL const* shell) {
    QEBbox box;
    for (FACE* const face : detail::chain(shell->face())) box |= get_face_box(face);
    return box;
}

} // namespace

bool ko_lies_beside_its_seam(FACE* face) {
    surface const* const ground = detail::surface_of(face);
    if (!ground || !detail::is_whole(*ground)) return false;
    return std::ranges::any_of(detail::chain(face->loop()), [](LOOP* loop) {
        std::vector<COEDGE*> const sides = detail::ring(loop);
        auto const comesBack = [&](COEDGE const* side) { return side->partner() && side->partner()->loop() == loop; };
        if (std::ranges::none_of(sides, comesBack)) return false;
        ps_polygon const polygon(loop);
        QEBpar_vec const periods = polygon.periods();
        bool const goesRound = detail::covers_turn(polygon.box().u_range(), periods.du) ||
                               detail::covers_turn(polygon.box().v_range(), periods.dv);
        return goesRound && polygon.turns_u() == 0 && polygon.turns_v() == 0 && polygon.signed_area() < 0.0;
    });
}

bool ko_is_inside_out(SHELL* shell) {
    if (!shell->is_closed()) return false;
    SHELL const* const first = shell->lump() ? shell->lump()->shell() : shell;
    QEBbox const own = boxOf(shell), outer = boxOf(first);
    bool const isCavity = shell != first && outer >> own.low() && outer >> own.high();
    return (detail::enclosed_volume(shell, 0.01) < 0.0) != isCavity;
}

void ko_make_faces_agree(ENTITY_LIST const& faces) {
    std::unordered_map<FACE*, bool> differs; // from the first face of its part
    for (ENTITY* const first : faces) {
        if (!differs.emplace(static_cast<FACE*>(first), false).second) continue;
        std::vector<FACE*> part{static_cast<FACE*>(first)};
        bool canAgree = true;
        for (std::size_t i = 0; i < part.size(); ++i)
            for (LOOP const* const loop : detail::chain(part[i]->loop()))
                for (COEDGE const* const coedge : detail::ring(loop)) {
                    COEDGE const* const other = neighbourOf(coedge);
                    if (!other) continue;
                    bool const otherDiffers = differs[part[i]] != (other->sense() == coedge->sense());
                    auto const [known, isNew] = differs.emplace(other->loop()->face(), otherDiffers);
                    if (isNew) part.push_back(known->first);
                    canAgree &= known->second == otherDiffers;
                }
        if (!canAgree || std::ranges::none_of(part, [&](FACE* face) { return differs[face]; })) continue;
        // Faces that contradict themselves have no say.
        auto const votes = [&](bool other) {
            return std::ranges::count_if(part,
                                         [&](FACE* face) { return differs[face] == other && !hasNegativeArea(face); });
        };
        bool const areOthersWrong = votes(true) <= votes(false);
        for (FACE* const face : part)
            if (differs[face] == areOthersWrong && detail::surface_of(face)) turn(face);
        // Most of them may have been wrong, and of two nobody knows.
        SHELL* const shell = part[0]->shell();
        if (shell && detail::chain(shell->face()).size() == part.size() && ko_is_inside_out(shell))
            for (FACE* const face : part) api_reverse_face(face);
    }
    for (ENTITY* const face : faces) unfold(static_cast<FACE*>(face));
}
