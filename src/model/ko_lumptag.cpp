/*
 * Lists a lump's shells and tests whether a lump bounds a solid. isSolid leaves the answer to the
 * owning body, while the two free functions inspect one lump: is_closed_lump looks for open edges
 * in its faces and wires, is_3d_lump at the sides of its faces.
 */
#include "model/ko_lumptag.h"

#include "model/ko_bodytag.h"
#include "model/ko_shelltag.h"
#include "model/walks.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/tracks.h"

bool Ko_LumpTag::isSolid() const { return getDef()->body() && Ko_BodyTag::of(getDef()->body())->isClosedSolid(); }
int Ko_LumpTag::getNumberOfShells() const { return countOf(linked(getDef()->shell())); }
Ko_ShellTag* Ko_LumpTag::getShellAt(int i) const { return elementAt<Ko_ShellTag>(linked(getDef()->shell()), i); }
VORNDynamicArray<Ko_ShellTag*> Ko_LumpTag::getShells() const { return listOf<Ko_ShellTag>(linked(getDef()->shell())); }

// What makes a lump a solid. Both look no further than the first place that speaks against it.

namespace {

bool isOpen(EDGE const* edge) {
    COEDGE const* const coedge = edge->coedge();
    COEDGE const* const partner = coedge ? coedge->partner() : nullptr;
    // A partner other than the coedge itself closes the edge. Without a partner, or without a
    // coedge at all, only a point edge passes, as it has no length to leave open.
    return partner ? partner == coedge : !detail::is_point(edge);
}

bool isClosed(FACE const* face) {
    for (LOOP const* const loop : linked(face->loop()))
        for (COEDGE const* const coedge : linked(loop->start()))
            if (coedge->edge() && isOpen(coedge->edge())) return false;
    return true;
}

bool isClosed(WIRE* wire) {
    for (EDGE* const edge : found<EDGE>(wire))
        if (isOpen(edge)) return false;
    return true;
}

} // namespace

bool is_closed_lump(LUMP const* lump) {
    // A lump without shells passes.
    for (SHELL const* const shell : linked(lump->shell())) {
        for (FACE const* const face : linked(shell->face()))
            if (!isClosed(face)) return false;
        for (WIRE* const wire : linked(shell->wire()))
            if (!isClosed(wire)) return false;
    }
    return true;
}

bool is_3d_lump(LUMP const* lump) {
    // A face with sides() 1 is two-sided, and cont() 0 means free space on both; two-sided faces
    // inside material pass.
    for (SHELL const* const shell : linked(lump->shell()))
        for (FACE const* const face : linked(shell->face()))
            if (face->sides() == 1 && face->cont() == 0) return false;
    return true;
}
