#pragma once

#include <vector>

#include "platform/kernel/geometry/position.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/modelling/box_tree.h"
#include "platform/kernel/modelling/loops.h"

#pragma GCC visibility push(default)

namespace detail {
// The space that faces enclose. They close, and each has a surface.
//
// An answer costs about as much as the faces near one ray, so whoever asks about many points makes it once. Turned
// inside out, the faces hold everything outside.
class enclosure {
public:
    explicit enclosure(std::vector<FACE*> faces);
    point_containment side_of(QEBposition const&) const;         // raises when no ray tells
    point_containment side_of(std::vector<FACE*> const&) const;  // of others, which may touch them: the first place off them tells
private:
    bool              on_face(QEBposition const&) const;
    point_containment side_along_ray(QEBposition const& from, FACE* target, int attempt) const;

    std::vector<FACE*> m_faces;
    box_tree           m_places;
};

// A place on these faces: a corner, if they have one. Boxes are wider than their faces, so that the box of a void in thin walls
// may reach out of theirs. Its places don't.
QEBposition place_on(std::vector<FACE*> const&);
}

#pragma GCC visibility pop
