#include "cleanup/loops/ko_facereading.h"

#include <algorithm>
#include <cmath>

#include "cleanup/loops/ko_neighbours.h"
#include "cleanup/loops/ko_nesting.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/nesting.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"

using Flags = std::vector<bool>;

namespace {

bool goesRound(ps_polygon const& polygon) { return polygon.turns_u() || polygon.turns_v(); }

// Only one loop goes round, and the cone closes over its tip. Few mean one that lies ten times as far off as it is
// wide.
int bareTipOf(surface const& ground, std::vector<LOOP*> const& loops) {
    if (!is_cone(&ground) || is_cylinder(&ground)) return 0;
    if (std::ranges::count_if(loops, [](LOOP* loop) { return goesRound(ps_polygon(loop)); }) != 1) return 0;
    cone const& shape = static_cast<cone const&>(ground);
    return std::abs(shape.sine) < 0.1 * std::abs(shape.cosine) ? 2 : 1;
}

// A tube that meets its axis ends there in one or two tips, corners like a cone's. What a solid shows of it is told by
// what that encloses.
bool isPatchBetweenTips(FACE const* face, surface const& ground) {
    if (!is_torus(&ground) || (face->shell() && face->shell()->is_closed())) return false;
    auto const& tube = static_cast<torus const&>(ground);
    return std::abs(tube.major_radius) <= std::abs(tube.minor_radius) + QEBresabs;
}

// Which loops may be the odd ones, the likeliest guess first.
std::vector<Flags> guesses(std::vector<ps_polygon> const& polygons, bool isWhole) {
    Flags isPeriphery;
    std::vector<std::size_t> rings;
    for (std::size_t i = 0; i < polygons.size(); ++i) {
        isPeriphery.push_back(polygons[i].signed_area() > 0.0); // none has one that goes round
        if (goesRound(polygons[i])) rings.push_back(i);
    }
    std::vector<Flags> found;
    if (rings.size() > 2) return {};
    if (!rings.empty()) { // they bound a band, in which all others are holes
        for (unsigned way = 0; way < 1u << rings.size(); ++way) {
            found.push_back(isPeriphery);
            for (std::size_t i = 0; i < rings.size(); ++i) found.back()[rings[i]] = way >> i & 1;
        }
        return found;
    }
    auto const seam = std::ranges::find_if(polygons, ko_side_of_seam);
    if (isWhole && seam != polygons.end()) { // the face lies on both sides of that, and all other loops are holes in it
        isPeriphery[seam - polygons.begin()] = ko_side_of_seam(*seam) < 0;
        return {isPeriphery};
    }
    detail::nesting const nesting = ko_nesting_of(polygons);
    if (!nesting.undecided.empty()) return {};
    auto const outermost = std::ranges::count(nesting.depth, 0);
    if (outermost == 1) {
        found.push_back(isPeriphery);
        for (std::size_t i = 0; i < polygons.size(); ++i) {
            bool const isHole = nesting.depth[i] % 2 == 1;
            found[0][i] = isPeriphery[i] == isHole;
        }
    }
    if (isWhole) found.push_back(isPeriphery); // holes in the whole surface
    return found;
}

// Turns the loops to ask, and back.
bool wouldBeSound(FACE* face, std::vector<LOOP*> const& loops, Flags const& isOdd) {
    auto const turn = [&] {
        for (std::size_t i = 0; i < loops.size(); ++i)
            if (isOdd[i]) reverse_loop(loops[i]);
    };
    turn();
    bool const isSound = detail::loop_check(face).is_sound;
    turn();
    return isSound;
}

} // namespace

Ko_FaceReading::Ko_FaceReading(FACE* face, std::vector<LOOP*> const& loops) : isOdd(loops.size()) {
    surface const* const ground = detail::surface_of(face);
    if (!ground || loops.empty()) return;
    bool const isWhole = detail::is_whole(*ground);
    bareTip = bareTipOf(*ground, loops);
    if (!isWhole && wouldBeSound(face, loops, isOdd)) return;
    if (Flags const all(loops.size(), true); !isWhole && wouldBeSound(face, loops, all)) { // so are nearly all others
        isOdd = all;
        return;
    }
    std::vector<ps_polygon> const polygons(loops.begin(), loops.end());
    if (isWhole && loops.size() == 1 && !goesRound(polygons[0]) && polygons[0].signed_area() != 0.0) {
        if (isPatchBetweenTips(face, *ground)) { // which the rest of it would have, without a name
            isOdd[0] = polygons[0].signed_area() < 0.0;
            return;
        }
        int const side = ko_side_of_seam(polygons[0]);
        isOdd[0] = side < 0;
        isOpen = side == 0;
        return;
    }
    std::vector<Flags> const found = guesses(polygons, isWhole);
    auto const fits = [&](Flags const& guess) { return wouldBeSound(face, loops, guess); };
    auto const sound = std::ranges::find_if(found, fits);
    isSound = sound != found.end();
    if (!isSound) { // with an island in a hole, it is still to be split: then how its loops nest tells
        if (!isWhole && found.size() == 1) isOdd = found[0];
        return;
    }
    isOdd = *sound;
    Flags opposite = isOdd;
    opposite.flip();
    isOpen = fits(opposite);
}

int Ko_FaceReading::faults() const {
    if (!isSound) return 7;
    return std::min(3, bareTip + 2 * (std::ranges::count(isOdd, true) > 0));
}

double ko_part_shown(FACE* face) {
    // Of half a ring, the outer side has more area than the inner one. The way across says that both are half.
    if (QEBpar_box band; face->loop()->next() && sg_get_face_par_box(face, band)) {
        QEBpar_box const whole = detail::surface_of(face)->param_range();
        return band.u_range().length() / whole.u_range().length() * band.v_range().length() / whole.v_range().length();
    }
    auto const area = [&] {
        double achieved = 0.0;
        return std::abs(ent_area_prop(face, 0.001, achieved).area());
    };
    double const shown = area();
    reverse_loops(face);
    double const rest = area();
    reverse_loops(face);
    return shown / (shown + rest);
}
