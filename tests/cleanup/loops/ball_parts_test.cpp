/*
 * Builds solids from eighths of a ball, damages an arc, a face or both, and checks that settle
 * brings back a sound body of the right size. Eighths has its vertices ready and fetches the sides
 * of its faces through side(), which makes an edge once and hands it to the neighbour in the
 * opposite sense. Arcs are listed in the order they are made, and the tests pick the one to turn
 * by its index there. The volume tells a right solid from one that is inside out.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <map>
#include <numbers>
#include <utility>

#include "cleanup/loops/ko_waysround.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tracks.h"
#include "tests/cleanup/loops/settle.h"
#include "tests/cleanup/repair_steps.h"
#include "tests/support/shaping.h"

namespace {

double constexpr radius = 5;

// Those eighths of a ball whose bits are set, in one shell: each shows its part of the ball, and quarters of a disc
// where the next one is missing.
class Eighths {
public:
    explicit Eighths(unsigned set, bool isBallFirst = true) {
        std::vector<FACE*> faces;
        for (int eighth = 0; eighth < 8; ++eighth) {
            if (!(set >> eighth & 1)) continue;
            // Bits 0, 1 and 2 of the number say on which side of x, y and z the eighth lies, a set
            // bit meaning the negative tip. Eighth 5, 0b101, so has the tips -x, +y and -z. An odd
            // number of set bits gives a mirror image, in which x, y, z would run the wrong way
            // round as seen from outside, so y and z change places.
            int const signs[] = {eighth & 1, eighth >> 1 & 1, eighth >> 2 & 1};
            bool const isMirrored = std::popcount(unsigned(eighth)) % 2 == 1;
            VERTEX *const x = tips_[0][signs[0]], *const y = tips_[1][signs[1]], *const z = tips_[2][signs[2]];
            VERTEX *const second = isMirrored ? z : y, *const third = isMirrored ? y : z;
            auto const addPart = [&] {
                faces.push_back(
                    make_face(sphere({0, 0, 0}, radius), {{side(x, second), side(second, third), side(third, x)}}));
            };
            if (isBallFirst) addPart();
            // Flipping bit k gives the eighth across the plane of the other two axes. Where that
            // one is in the set, the two join and need no wall. In eighth 0 with k = 0 the wall
            // runs middle, z, y, against the y to z of the ball's part, and its normal points to
            // -x, away from the solid.
            for (int k = 0; k < 3; ++k) {
                if (set >> (eighth ^ 1 << k) & 1) continue;
                VERTEX *from = tips_[(k + 1) % 3][signs[(k + 1) % 3]], *to = tips_[(k + 2) % 3][signs[(k + 2) % 3]];
                if (!isMirrored) std::swap(from, to);
                QEBvector const outwards = middle_->geometry()->coords() - tips_[k][signs[k]]->geometry()->coords();
                faces.push_back(make_face(plane({0, 0, 0}, normalise(outwards)),
                                          {{side(middle_, from), side(from, to), side(to, middle_)}}));
            }
            if (!isBallFirst) addPart();
        }
        body = make_body(faces);
        std::vector<EDGE*> edges;
        for (auto const& [ends, edge] : edges_) edges.push_back(edge);
        settle_ends(edges);
    }

    BODY* body;
    std::vector<EDGE*> arcs;

private:
    detail::loop_side side(VERTEX* from, VERTEX* to) {
        // A neighbour runs along the edge the other way, so the reversed pair is looked up first;
        // a hit is the same edge with sense 1.
        if (auto const known = edges_.find({to, from}); known != edges_.end()) return {known->second, 1};
        EDGE*& edge = edges_[{from, to}];
        if (edge) return {edge, 0};
        if (from == middle_ || to == middle_) return {edge = line_between(from, to), 0};
        QEBposition const centre = middle_->geometry()->coords();
        QEBvector const start = from->geometry()->coords() - centre, end = to->geometry()->coords() - centre;
        // The normal is the cross product of the two radii, so the circle runs from start to end
        // the short way, a quarter turn.
        edge = new EDGE(from, to, make_curve(ellipse(centre, normalise(start * end), start, 1.0)), 0);
        arcs.push_back(edge);
        return {edge, 0};
    }

    VERTEX* middle_ = vertex_at({0, 0, 0});
    VERTEX* tips_[3][2] = {{vertex_at({radius, 0, 0}), vertex_at({-radius, 0, 0})},
                           {vertex_at({0, radius, 0}), vertex_at({0, -radius, 0})},
                           {vertex_at({0, 0, radius}), vertex_at({0, 0, -radius})}};
    std::map<std::pair<VERTEX*, VERTEX*>, EDGE*> edges_;
};

// Any loop on a ball is as good, and planes don't know which part of it they cut off.
void expectTurnedBack(Eighths const& part, std::size_t arc, double area, double volume) {
    ko_turn_round(part.arcs[arc]);
    settle(part.body);
    EXPECT_EQ(flawsOf(part.body), "");
    EXPECT_NEAR(areaOf(part.body), area, 1e-3);
    EXPECT_NEAR(volumeOf(part.body), volume, 1e-3);
}

TEST(BallParts, AnArcToldTheWrongWayIsTurnedBack) {
    for (unsigned const set : {0b1u, 0b111u, 0b10000001u}) {
        Eighths const sound(set);
        // An eighth of 4/3 pi r^3 is pi r^3 / 6, about 65.45 for radius 5. The area is measured on
        // an undamaged body instead.
        double const area = areaOf(sound.body), eighth = std::numbers::pi * std::pow(radius, 3) / 6;
        ASSERT_EQ(flawsOf(sound.body), "");
        for (std::size_t i = 0; i < sound.arcs.size(); ++i) {
            SCOPED_TRACE(testing::Message() << "eighths " << set << ", arc " << i);
            // The order in which arcs are made changes with isBallFirst, so arc i need not be the
            // same one in both, but i runs over them all.
            for (bool const isBallFirst : {false, true})
                expectTurnedBack(Eighths(set, isBallFirst), i, area, std::popcount(set) * eighth);
            for (std::size_t j = 0; j < facesOf(sound.body).size(); ++j) { // another face may look the wrong way, too
                Eighths const part(set);
                FACE* const face = facesOf(part.body)[j];
                auto const isItsOwn = [&](COEDGE* side) { return side->loop()->face() == face; };
                if (std::ranges::any_of(detail::ring(part.arcs[i]), isItsOwn)) continue;
                face->set_sense(!face->sense());
                expectTurnedBack(part, i, area, std::popcount(set) * eighth);
            }
        }
    }
}

// The rest of the ball would do for its face, too, but then the solid would be inside out.
TEST(BallParts, TheOneThatPlanesEncloseIsMeant) {
    struct {
        char const* name;
        void (*damage)(FACE*);
    } const cases[]{
        {"it looks inwards", [](FACE* part) { part->set_sense(!part->sense()); }},
        {"its loop runs backwards", reverse_loops},
        {"both", [](FACE* part) { api_reverse_face(part); }},
    };
    for (auto const& [name, damage] : cases) {
        SCOPED_TRACE(name);
        // The temporary goes away here, but it holds plain pointers and deletes nothing, so the
        // body stays.
        BODY* const body = Eighths(1).body;
        double const volume = volumeOf(body);
        std::vector<FACE*> const faces = facesOf(body);
        damage(*std::ranges::find_if(faces, [](FACE* face) { return is_sphere(detail::surface_of(face)); }));
        settle(body);
        EXPECT_EQ(flawsOf(body), "");
        EXPECT_NEAR(volumeOf(body), volume, 1e-3);
    }
}

} // namespace
