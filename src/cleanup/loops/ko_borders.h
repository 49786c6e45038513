#pragma once

#include <vector>

#include "platform/kernel/modelling/box_tree.h"

class EDGE;
class ENTITY_LIST;

// All edges of some faces, by their place. An edge that another one of its faces' edges crosses, or runs over, leads the wrong way
// round its curve, or that other one does. Corners may touch it.
class Ko_Borders {
public:
    explicit Ko_Borders(ENTITY_LIST const& faces);
    bool isMet(EDGE* edge) const;                              // somewhere between its ends

private:
    std::vector<EDGE*> edges_;
    detail::box_tree   boxes_;                                 // as the edges were then
};
