#pragma once

#include <vector>

#include "cleanup/loops/ko_facereading.h"

struct Ko_ReadFace {
    FACE*              face;
    std::vector<LOOP*> loops;
    Ko_FaceReading     reading;

    explicit Ko_ReadFace(FACE* face);
    Ko_FaceReading readAgain() const;                          // after a change; what fails can't be read
};

// Turns edges that lead the wrong way round a closed curve, so that no reversal of loops would make their faces sound. The faces
// are read anew. Those that aren't listed stay, with their edges.
void ko_turn_edges(std::vector<Ko_ReadFace>& faces);
