#pragma once

#include <vector>

#include "body_import/trims/loop_direction.h"

class COEDGE;
class FACE;
class LOOP;

// Whether the loops of a face bound it: what no loop knows of itself.

// A loop on its face, and what the source tells of it.
struct FaceLoop {
    LOOP*                loop      = nullptr;
    LoopDirection        direction = LoopDirection::Certain;
    bool                 isOuter   = false;                    // it is called the face's border, and no other loop is
    std::vector<COEDGE*> withoutTrace;                         // those for which there is no parameter curve
};

// Turns loops that may run either way until the face has its material between them: a border outside, holes inside it, two
// rings round a tube facing each other. Loops that bound a face as they are stay. All edges are settled.
void turnToFace(FACE* face, std::vector<FaceLoop> const& loops);

// Whether the face has an end: its surface closes round, or its loops run round it. One that lost loops on the way may be left
// with nothing but holes.
bool isBounded(FACE const* face, std::vector<FaceLoop> const& loops, int loopsOfSource);
