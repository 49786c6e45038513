#pragma once

#include <unordered_map>
#include <vector>

#include "platform/kernel/modelling/box_tree.h"

class EDGE;
class FACE;

// The edges of faces by their place; each face's are gathered when one of them is first asked for. An edge that another one of
// its faces' edges crosses, or runs over, leads the wrong way round its curve, or that other one does. Corners may touch it.
class Ko_Borders {
public:
    bool isMet(EDGE* edge);                                    // somewhere between its ends

private:
    struct Border {
        explicit Border(FACE const* face);
        std::vector<EDGE*> edges;
        detail::box_tree   boxes;                              // as the edges were then
    };
    std::unordered_map<FACE const*, Border> borders_;
};
