#include "cleanup/ko_neighbours.h"

#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"

int ko_fit(LOOP const* loop) {
    int fit = 0;
    for (COEDGE const* const coedge : detail::ring(loop)) {
        if (!coedge->edge()) continue;
        std::vector<COEDGE*> const sides = detail::ring(coedge->edge());
        if (sides.size() != 2) continue; // where three faces meet, two of them agree in any case
        COEDGE const* const other = sides[0] == coedge ? sides[1] : sides[0];
        if (other->loop() && other->loop()->face() != loop->face()) fit += other->sense() == coedge->sense() ? -1 : 1;
    }
    return fit;
}

bool ko_turn_by_neighbours(FACE* face) {
    bool hasNeighbours = false, isTurned = false;
    for (LOOP* const loop : detail::chain(face->loop())) {
        int const fit = ko_fit(loop);
        hasNeighbours |= fit != 0;
        if (fit >= 0) continue;
        reverse_loop(loop);
        isTurned = true;
    }
    if (hasNeighbours && !isTurned) face->set_sense(!face->sense());
    return hasNeighbours;
}
