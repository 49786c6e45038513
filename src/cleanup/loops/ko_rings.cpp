/*
 * Tries faces the other way up and keeps a turn only where volume or area speaks for it. A shell
 * is measured once, when its first such face comes up. A turn that is kept corrects this volume,
 * so later faces of the shell are judged by what earlier ones left, and their order counts. Traces
 * of turned seams are renewed together at the end.
 */
#include "cleanup/loops/ko_rings.h"

#include <cmath>
#include <unordered_map>
#include <utility>

#include "cleanup/loops/ko_neighbours.h"
#include "cleanup/loops/ko_waysround.h"
#include "foundation/trial.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/modelling/volumes.h"

namespace {

EDGE* seamOf(FACE const* face) { // the only one
    EDGE* seam = nullptr;
    for (LOOP const* const loop : detail::chain(face->loop()))
        for (COEDGE const* const side : detail::ring(loop)) {
            COEDGE const* const other = ko_other_side(side);
            // A seam comes up twice on its loop, once from each side. Passing over the edge
            // already found keeps the second sighting from counting as another seam.
            if (!other || other->loop() != loop || side->edge() == seam || !ko_has_two_ways(side->edge())) continue;
            if (seam) return nullptr;
            seam = side->edge();
        }
    return seam;
}

struct Enclosed {
    int sign = 1; // -1: a cavity, whose faces look inwards
    double volume = 0.0;

    explicit Enclosed(SHELL const* shell) {
        if (!shell->is_closed()) return;
        volume = detail::enclosed_volume(detail::chain(shell->face()), 0.01);
        // A cavity of -8 becomes 8 with sign -1. Another shell keeps its -8, and so its faces
        // without a seam are still tried.
        if (volume < 0.0 && ko_is_cavity(shell)) sign = -1; // else it is still to be turned
        volume *= sign;
    }
};

struct Size {
    double area = 0.0, volume = 0.0; // what the face adds to that of its shell

    Size(FACE* face, int sign) : volume(sign * detail::enclosed_volume({face}, 0.01)) {
        double achieved = 0.0;
        area = std::abs(ent_area_prop(face, 0.001, achieved).area());
    }
    bool isSolid(double all) const { return all > 0.01 * std::abs(volume); }
};

} // namespace

void ko_settle_rings(std::vector<Ko_RingFace> const& faces) {
    ENTITY_LIST turned;
    std::unordered_map<SHELL const*, Enclosed> enclosed;
    for (auto const& [face, isTurnedAlone, isUnsure] : faces) {
        surface const* const ground = detail::surface_of(face);
        if (!ground || !detail::is_whole(*ground)) continue;
        bool const isBall = !detail::singular_lines(*ground).empty();
        EDGE* const seam = isTurnedAlone && !isBall ? seamOf(face) : nullptr;
        SHELL* const shell = face->shell();
        if (!shell || !(seam || (isUnsure && shell->is_closed()))) continue;
        auto& [sign, volume] = enclosed.try_emplace(shell, shell).first->second;
        if (!seam && volume > 0.0) continue;
        Size const told(face, sign);
        // For a face of area 10 the other part must be below 5, or below 10.1 if the face is
        // folded.
        double const share = ko_is_folded(face) ? 1.01 : 0.5;
        bool const isBetter = ko_keep_if([&] {
            face->set_sense(!face->sense());
            if (seam) ko_turn_round(seam);
            Size const other(face, sign);
            double const otherVolume = volume - told.volume + other.volume; // each as exact as it was measured
            // With the shell at -10, a turn that gives 8 may pass, one that gives 12 may not.
            if (!seam && (otherVolume > -volume || (isBall && other.area > 0.98 * told.area))) return false;
            bool const isSolid = told.isSolid(volume), isOtherSolid = other.isSolid(otherVolume);
            // If just one of the two ways is solid, that one wins. Areas decide only when both or
            // neither are, and only with a seam.
            if (isSolid != isOtherSolid ? isSolid : !seam || other.area >= share * told.area) return false;
            volume = otherVolume;
            return true;
        });
        if (isBetter && seam) turned.add(seam);
    }
    ko_renew_traces(turned);
}
