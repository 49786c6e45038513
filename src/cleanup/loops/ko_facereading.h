#pragma once

#include <vector>

class FACE;
class LOOP;

// What the loops of one face say of each other and of its sense.
struct Ko_FaceReading {
    std::vector<bool> isOdd;                                   // those that contradict the sense as it is told
    bool              isSound = true;                          // once they are reversed
    bool              isOpen  = false;                         // seen from the other side, they bound the rest of the surface: as good a face
    int               bareTip = 0;                             // 1: it closes over the tip of a cone, a corner that nobody named, 2: far off

    Ko_FaceReading(FACE* face, std::vector<LOOP*> const& loops);   // turns its loops to find out, and back
    explicit Ko_FaceReading(std::size_t loops) : isOdd(loops), isSound(false) {}   // nothing can be read

    int faults() const;                                        // one unsound face outweighs all else that two others can have
};

double ko_part_shown(FACE* face);                              // of its surface, as a share; the rest is what its loops reversed would bound
