#include "cleanup/ko_neighbours.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"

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

// On how many smooth edges more a face goes on where its neighbour ends than lies folded back over it.
int continuityOf(FACE const* face) {
    int continuity = 0;
    for (LOOP const* const loop : detail::chain(face->loop()))
        for (COEDGE* const coedge : detail::ring(loop)) {
            COEDGE* const other = neighbourOf(coedge);
            if (!other || !detail::shape_of(coedge->edge())) continue;
            double const middle = coedge->edge()->param_range().mid_pt();
            QEBposition const point = coedge->edge()->position_at(middle);
            double const turn = dot(into_face(coedge, middle, point), into_face(other, middle, point));
            if (std::abs(turn) > 0.99) continuity += turn < 0.0 ? 1 : -1;
        }
    return continuity;
}

void reverseLoops(FACE* face) {
    for (LOOP* const loop : detail::chain(face->loop())) reverse_loop(loop);
}

double sizeOf(FACE* face) {
    double achieved = 0.0;
    return std::abs(ent_area_prop(face, 0.001, achieved).area());
}

// Positive when the face is the smaller part of its surface, negative when the rest is.
int smallnessOf(FACE* face) {
    double const shown = sizeOf(face);
    reverseLoops(face);
    double const rest = sizeOf(face);
    reverseLoops(face);
    return shown < 0.99 * rest ? 1 : rest < 0.99 * shown ? -1 : 0;
}

// On a surface that closes all round, the loops may be at fault in place of the face, which then shows the rest of its
// surface. Such a face lies folded back over its neighbours. Where no smooth edge tells, as at the square ends of a
// pipe, a bend is rather less than half of its ring; a ball may be a knob or a dimple, and stays.
void turn(FACE* face) {
    surface const& ground = *detail::surface_of(face);
    int evidence = detail::is_whole(ground) ? continuityOf(face) : 1;
    if (evidence == 0 && detail::singular_lines(ground).empty()) evidence = smallnessOf(face);
    if (evidence > 0) api_reverse_face(face);
    if (evidence < 0) reverseLoops(face);
}

} // namespace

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
        auto const isOther = [&](FACE* face) { return differs[face]; };
        auto const others = static_cast<std::size_t>(std::ranges::count_if(part, isOther));
        if (!canAgree || others == 0) continue;
        bool const areFewer = 2 * others <= part.size();
        for (FACE* const face : part)
            if (isOther(face) == areFewer && detail::surface_of(face)) turn(face);
    }
}
