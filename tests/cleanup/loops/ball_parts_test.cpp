#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <map>
#include <numbers>
#include <utility>

#include "cleanup/loops/ko_waysround.h"
#include "platform/kernel/modelling/links.h"
#include "tests/cleanup/loops/settle.h"
#include "tests/cleanup/repair_steps.h"
#include "tests/support/shaping.h"

namespace {

double constexpr radius = 5;

// Those eighths of a ball whose bits are set, in one shell: each shows its part of the ball, and quarters of a disc
// where the next one is missing.
class Eighths {
public:
    explicit Eighths(unsigned set) {
        std::vector<FACE*> faces;
        for (int eighth = 0; eighth < 8; ++eighth) {
            if (!(set >> eighth & 1)) continue;
            int const signs[] = {eighth & 1, eighth >> 1 & 1, eighth >> 2 & 1};
            bool const isMirrored = std::popcount(unsigned(eighth)) % 2 == 1;
            VERTEX *const x = tips_[0][signs[0]], *const y = tips_[1][signs[1]], *const z = tips_[2][signs[2]];
            VERTEX *const second = isMirrored ? z : y, *const third = isMirrored ? y : z;
            faces.push_back(
                make_face(sphere({0, 0, 0}, radius), {{side(x, second), side(second, third), side(third, x)}}));
            for (int k = 0; k < 3; ++k) {
                if (set >> (eighth ^ 1 << k) & 1) continue;
                VERTEX *from = tips_[(k + 1) % 3][signs[(k + 1) % 3]], *to = tips_[(k + 2) % 3][signs[(k + 2) % 3]];
                if (!isMirrored) std::swap(from, to);
                QEBvector const outwards = middle_->geometry()->coords() - tips_[k][signs[k]]->geometry()->coords();
                faces.push_back(make_face(plane({0, 0, 0}, normalise(outwards)),
                                          {{side(middle_, from), side(from, to), side(to, middle_)}}));
            }
        }
        body = make_body(faces);
        std::vector<EDGE*> all = arcs;
        for (auto const& [ends, edge] : edges_) all.push_back(edge);
        settle_ends(all);
    }

    BODY* body;
    std::vector<EDGE*> arcs;

private:
    detail::loop_side side(VERTEX* from, VERTEX* to) {
        if (auto const known = edges_.find({to, from}); known != edges_.end()) return {known->second, 1};
        EDGE*& edge = edges_[{from, to}];
        if (edge) return {edge, 0};
        if (from == middle_ || to == middle_) return {edge = line_between(from, to), 0};
        QEBposition const centre = middle_->geometry()->coords();
        QEBvector const start = from->geometry()->coords() - centre, end = to->geometry()->coords() - centre;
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

// Any loop on a ball is as good, and planes don't know which part of it they cut off. One more face may look the wrong
// way, if it doesn't end there.
TEST(BallParts, AnArcToldTheWrongWayIsTurnedBack) {
    for (unsigned const set : {0b1u, 0b111u, 0b11111u, 0b111100u, 0b10000001u, 0b11111111u}) {
        Eighths const sound(set);
        double const area = areaOf(sound.body),
                     volume = std::popcount(set) * std::numbers::pi * std::pow(radius, 3) / 6;
        ASSERT_EQ(flawsOf(sound.body), "");
        ASSERT_NEAR(volumeOf(sound.body), volume, 1e-3);
        for (std::size_t i = 0; i < sound.arcs.size(); ++i)
            for (std::size_t j = 0; j <= facesOf(sound.body).size(); ++j) {
                SCOPED_TRACE(testing::Message() << "eighths " << set << ", arc " << i << ", face " << j);
                Eighths const part(set);
                std::vector<FACE*> const faces = facesOf(part.body);
                if (j < faces.size()) {
                    auto const isItsOwn = [&](COEDGE* side) { return side->loop()->face() == faces[j]; };
                    if (std::ranges::any_of(detail::ring(part.arcs[i]), isItsOwn)) continue;
                    faces[j]->set_sense(!faces[j]->sense());
                }
                ko_turn_round(part.arcs[i]);
                settle(part.body);
                EXPECT_EQ(flawsOf(part.body), "");
                EXPECT_NEAR(areaOf(part.body), area, 1e-3);
                EXPECT_NEAR(volumeOf(part.body), volume, 1e-3);
            }
    }
}

} // namespace
