#pragma once

#include <vector>

class FACE;

struct Ko_RingFace {
    FACE* face;
    bool  isTurnedAlone;                                       // it looked the wrong way, but its loops didn't run there
    bool  isUnsure;                                            // the rest between its rims is as good
};

// A face that alone looks the wrong way on a ring may show the other part of it instead: its seam says where it is, and that may
// be what was told wrongly. A real solid tells, as two halves that coincide enclose nothing. Else it shows the smaller part, if
// that is much smaller, as of bends and fillets. Where the face is folded back over its neighbours now, the other half of the
// ring will do, too: so end rounded walls. Without a seam, and on a ball, it only turns if the solid asks for it, and not for a
// larger one that is inside out as a whole, nor for more of the ball.
void ko_settle_rings(std::vector<Ko_RingFace> const& faces);
