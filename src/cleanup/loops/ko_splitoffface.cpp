#include "cleanup/loops/ko_splitoffface.h"

#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/modelling/links.h"

// It gets a surface of its own: the two may part, and what is done to one must not reach the other.
FACE* ko_split_off_face(FACE* face, bool joinShell) {
    SURFACE const* const ground = face->geometry();
    bool const isPlaced = ground && ground->equation();
    FACE* const made =
        new FACE(nullptr, nullptr, isPlaced ? make_surface(*ground->equation()) : nullptr, face->sense());
    made->set_sides(face->sides());
    made->set_cont(face->cont());
    split_attrib(face, made);
    if (joinShell && face->shell()) detail::attach_face(face->shell(), made);
    return made;
}
