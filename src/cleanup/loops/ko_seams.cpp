/*
 * Cuts faces whose loops are sound, balls first and then bands between two rings. A ball is split
 * at a fixed parameter, and the cut is given up if the area doesn't add up afterwards. A band is
 * cut where its surface ends, or else at the parameter that Ko_SelectIsoLine finds. Whether a cut
 * has joined the rings is read from the number of loops before and after it.
 */
#include "cleanup/loops/ko_seams.h"

#include <cmath>
#include <numbers>

#include "cleanup/loops/ko_selectisoline.h"
#include "foundation/options.h"
#include "model/ko_bodytag.h"
#include "model/ko_facetag.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// Loops that go round the surface; of a face that isn't sound, none.
struct SoundLoops : detail::loop_check {
    using loop_check::loop_check;
    // Since an unsound face counts no rings, it is never a band.
    int rings() const { return is_sound ? counts[rings_in_v] + counts[rings_in_u] : 0; }
    bool isBand() const { return rings() == 2; }
    bool hasOneBorder() const { return is_sound && counts[peripheries] + rings() == 1; } // a whole ball has none
};

// Of a face and those behind it, up to the given one.
double areaUpTo(FACE* face, FACE const* end) {
    // The end is null for the last face of a chain, and the walk then goes on until the chain
    // stops.
    double sum = 0.0;
    for (; face != end; face = face->next_face()) {
        double area = 0.0, accuracy = 0.0;
        check_outcome(api_ent_area(face, 1e-4, area, accuracy));
        sum += area;
    }
    return sum;
}

} // namespace

// Unless the parts are the rest of the ball: a seam beside the edges, as rounded ones have it, may show that.
void ko_divide_balls(Ko_BodyTag* body) {
    double constexpr pi = std::numbers::pi;
    for (Ko_FaceTag* const tag : body->getFaces()) {
        FACE* const face = tag->getDef();
        QEBpar_box box;
        if (!is_sphere(detail::surface_of(face)) || !sg_get_face_par_box(face, box)) continue;
        // The range may lie on either side of zero: 2 to 4 takes in pi, -4 to -2 takes in -pi, and
        // -1 to 1 neither, so there is nothing to cut.
        bool const isThere = box.v_range() >> -pi || box.v_range() >> pi;
        if (!isThere || !SoundLoops(face).hasOneBorder()) continue;
        api_block([&] {
            // Fetched before the split, as the new parts are looked for between the face and this
            // one.
            FACE const* const behind = face->next_face();
            double const area = areaUpTo(face, behind);
            check_outcome(api_split_face(face, 0, 0, pi));
            // From an area of 200 the parts may differ by 0.2 in all. More makes the block fail.
            if (std::abs(areaUpTo(face, behind) - area) > 1e-3 * std::abs(area)) detail::fail();
        });
    }
}

void ko_add_seams(Ko_BodyTag* body) {
    int constexpr usualLimit = 16;
    ko_divide_balls(body);
    int const limit = optionValue(Ko_OptionDoc::_loopsRepairLimit, usualLimit);
    for (Ko_FaceTag* const tag : body->getFaces()) {
        FACE* const face = tag->getDef();
        surface const* const ground = detail::surface_of(face);
        // With the usual limit a face of 17 loops is left alone, even if only two of them are
        // rings.
        if (!ground || tag->getNumberOfLoops() > limit || !SoundLoops(face).isBand()) continue;
        std::vector<LOOP*> rings;
        for (LOOP* const loop : detail::chain(face->loop()))
            if (get_loop_type(loop) > 2) rings.push_back(loop); // neither periphery nor hole
        ko_add_seam(face, rings);
    }
}

void ko_add_seam(FACE* face, std::vector<LOOP*> const& rings) {
    bool isU = false;
    double beside = 0.0;
    outcome const asked = error_trap([&] {
        VORNDynamicArray<LOOP*> loops;
        for (LOOP* const ring : rings) loops.add(ring);
        beside = Ko_SelectIsoLine(loops).selectParam(isU, false).u; // its v is the same
    });
    if (!asked.ok()) return;
    surface const& ground = *detail::surface_of(face);
    // With isU the cut holds u constant, so the end of the range of u counts: -pi to pi gives pi.
    // The parameter beside it is only tried if this cut joins nothing.
    double const seam = (isU ? ground.param_range_u() : ground.param_range_v()).high();
    if (!ko_split_across(face, seam, isU)) ko_split_across(face, beside, isU);
}

bool ko_split_across(FACE* face, double param, bool isU) {
    std::size_t const before = detail::chain(face->loop()).size();
    outcome const split = api_block([&] { sg_split_face_at_parameter(face, isU, param); }, block_kind::logged);
    // A seam makes one loop of two rings, so 2 must become 1. A cut that leaves as many loops or
    // more doesn't count, even if it went well.
    return split.ok() && detail::chain(face->loop()).size() < before;
}
