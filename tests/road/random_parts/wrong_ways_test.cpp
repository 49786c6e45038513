// One face, loop or edge of a part is told the wrong way round, and the part arrives as it should from every format.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tracks.h"
#include "tests/road/random_parts/random_import.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/default_options.h"
#include "tests/support/real_parts.h"

namespace {

class WrongWaysTest : public DefaultOptionsTest {};

double bendOf(double angle) { return std::tan(angle / 4); }

struct Part {
    char const* name;
    outline shape;
    bool isTold = true; // wrongly, too; else it only has to stay
};
double const waist = std::sqrt(20.0); // of a ball of radius 6, 4 beside its middle
Part const parts[] = {
    {"ball stud", {{0, 0}, {4, 0}, {4, 10, bendOf(std::numbers::pi / 2 + std::acos(4.0 / 6))}, {0, 16 + waist}}},
    {"rod end", {{3, -4}, {waist, -4, bendOf(2 * std::asin(4.0 / 6))}, {waist, 4}, {3, 4}}},
    {"sleeve", {{4, 0}, {6, 0}, {6, 10}, {4, 10}}},
    {"countersunk washer", {{4, 0}, {12, 0}, {12, 5}, {6, 5}, {4, 3}}},
    {"pan head", {{0, 0}, {3, 0}, {3, 10}, {8, 10}, {8, 12, bendOf(std::acos(0.6))}, {0, 16}}},
    {"dome", {{0, 0}, {5, 0, bendOf(std::numbers::pi / 2)}, {0, 5}}},
    {"stub", {{0, 0}, {10, 0}, {5, 5}, {0, 5}}},
    {"shoulder", {{0, 0}, {6, 0}, {6, 20, bendOf(std::numbers::pi / 2)}, {10, 24}, {10, 30}, {0, 30}}},
    // The groove's rims are knife edges, where it seems to be folded back over the walls.
    {"half-round groove", {{8, 0}, {14, 0}, {14, 10, -1}, {8, 10}}, false},
    {"half-round groove on a slope", {{8, 0}, {14, 0}, {14, 10.7, -1}, {8, 10}}, false},
    // So does the head's rounded rim meet the hole in which it sits.
    {"rounded head in its hole",
     {{0, 0}, {10, 0}, {10, 8}, {6, 8}, {6, 5, bendOf(std::numbers::pi / 2)}, {4, 7}, {0, 7}},
     false},
};

BODY* make(outline const& shape, bool hasSeams) {
    BODY* const body = make_turned(shape);
    if (!hasSeams)
        for (FACE* const face : found<FACE>(body)) make_seamless(face);
    return body;
}

void turnFace(ForeignBody& source, VORNIdentifier const& face) { source[face].sameSense ^= true; }
void turnLoop(ForeignBody& source, VORNIdentifier const& loop) {
    std::ranges::reverse(source[loop].coedges);
    for (VORNIdentifier const& coedge : source[loop].coedges) {
        double(&range)[2] = source[coedge].domain;
        range[0] = -std::exchange(range[1], -range[0]);
        source[coedge].sameSense ^= true;
    }
}
void turnEdge(ForeignBody& source, VORNIdentifier const& edge) {
    source[edge].sameSense ^= true;
    source[edge].domain[0] = source[edge].domain[1] = 0;
}
struct {
    char const* name;
    ScriptedBody::Ids ForeignBody::*all;
    void (*tell)(ForeignBody&, VORNIdentifier const&);
} const lies[] = {{"face", &ForeignBody::faces, turnFace},
                  {"loop", &ForeignBody::loops, turnLoop},
                  {"edge", &ForeignBody::edges, turnEdge}};

void expectWhole(ForeignBody& source, measures const& whole) {
    static unsigned turn = 0; // formats take turns
    Pipeline const& format = pipelines[turn++ % std::size(pipelines)];
    SCOPED_TRACE(format.name);
    Ko_OptionDoc::Reset();
    format.option->SetValue(true);
    Imported const target(source, {{"Healing", true}});
    ASSERT_EQ(target.bodies().size(), 1u);
    auto const [area, volume] = whole;
    EXPECT_EQ(flawsOf(target.bodies()[0]), "");
    EXPECT_NEAR(areaOf(target.bodies()[0]), area, 1e-4 * area);
    EXPECT_NEAR(volumeOf(target.bodies()[0]), volume, 1e-4 * volume);
}

TEST_F(WrongWaysTest, AreFoundOutAndSoundPartsStay) {
    for (Part const& part : parts)
        for (bool const hasSeams : {true, false}) {
            SCOPED_TRACE(testing::Message() << part.name << (hasSeams ? "" : " without seams"));
            for (std::size_t i = 0; i < std::size(pipelines); ++i) {
                ForeignBody source(make(part.shape, hasSeams));
                expectWhole(source, turned_measures(part.shape));
            }
            for (auto const& [name, all, tell] : lies)
                for (std::size_t i = 0; part.isTold && i < (ForeignBody(make(part.shape, hasSeams)).*all).size(); ++i) {
                    SCOPED_TRACE(testing::Message() << name << ' ' << i);
                    ForeignBody source(make(part.shape, hasSeams));
                    for (VORNIdentifier const& coedge : source.coedges) source[coedge].pcurve = {};
                    tell(source, (source.*all)[i]);
                    expectWhole(source, turned_measures(part.shape));
                }
        }
}

// Wrongly told, an arc of its rim makes each half a cone that closes over its tip, and sound.
TEST_F(WrongWaysTest, HalvesOfAWallStayHalves) {
    auto const makeHalved = [](outline const& shape) {
        BODY* const body = make(shape, true);
        for (FACE* const face : found<FACE>(body))
            if (!is_plane(detail::surface_of(face))) sg_split_face_at_parameter(face, false, 2);
        return body;
    };
    for (Part const& part : parts) {
        SCOPED_TRACE(part.name);
        for (auto const& [name, all, tell] : lies)
            for (std::size_t i = 0; part.isTold && i < (ForeignBody(makeHalved(part.shape)).*all).size(); ++i) {
                SCOPED_TRACE(testing::Message() << name << ' ' << i);
                ForeignBody source(makeHalved(part.shape));
                for (VORNIdentifier const& coedge : source.coedges) source[coedge].pcurve = {};
                tell(source, (source.*all)[i]);
                expectWhole(source, turned_measures(part.shape));
            }
    }
}

// Its seam may run along the other one. Both halves of a rounded end are as large: only the walls tell which was meant.
// The rest of a slender waist's ring is so large that beside it the whole part is next to nothing.
TEST_F(WrongWaysTest, ARingShowsThePartThatWasMeant) {
    for (outline const& shape :
         {outline{{4, 0, 1}, {10, 0}, {10, 10}, {4, 10}}, {{2, 0}, {13, 0, -0.07}, {14, 9}, {2, 9}}})
        for (auto const& [name, all, tell] : lies)
            for (std::size_t i = 0; i < (ForeignBody(make(shape, true)).*all).size(); ++i) {
                SCOPED_TRACE(testing::Message() << name << ' ' << i);
                ForeignBody source(make(shape, true));
                for (VORNIdentifier const& coedge : source.coedges) source[coedge].pcurve = {};
                tell(source, (source.*all)[i]);
                expectWhole(source, turned_measures(shape));
            }
}

// A label on the top of a block, bounded by its border and by an arc. Round the other arc both faces would be sound as
// well, but one would cover the other.
TEST_F(WrongWaysTest, FacesInOnePlaneLieBesideEachOther) {
    auto const makeLabelled = [] {
        BODY* const block = make_polyhedron({{0, 0, 0},
                                             {10, 0, 0},
                                             {10, 10, 0},
                                             {0, 10, 0},
                                             {0, 0, 5},
                                             {10, 0, 5},
                                             {10, 10, 5},
                                             {0, 10, 5},
                                             {4, 0, 5},
                                             {5, 0, 5},
                                             {6, 0, 5}},
                                            {{3, 2, 1, 0},
                                             {0, 1, 5, 10, 9, 8, 4},
                                             {1, 2, 6, 5},
                                             {2, 3, 7, 6},
                                             {3, 0, 4, 7},
                                             {8, 9, 10},
                                             {4, 8, 10, 5, 6, 7}});
        static_cast<FACE*>(found(api_get_faces, block)[5])
            ->set_geometry(make_surface(plane({0, 0, 5}, {0, 0, 1}))); // its corners are in line
        for (EDGE* const edge : found<EDGE>(block)) {
            if (std::abs(edge->length(true) - 2.0) > 1e-9) continue;
            bool const isForward = edge->start_position().x < 5.0;
            edge->set_geometry(make_curve(ellipse({5, 0.5, 5}, {0, 0, isForward ? -1.0 : 1.0}, {1, 0.5, 0}, 1.0)));
        }
        return block;
    };
    for (auto const& [name, all, tell] : lies)
        for (std::size_t i = 0; i < (ForeignBody(makeLabelled()).*all).size(); ++i) {
            SCOPED_TRACE(testing::Message() << name << ' ' << i);
            ForeignBody source(makeLabelled());
            tell(source, (source.*all)[i]);
            expectWhole(source, {400, 500});
        }
}

// The one rim that says where such a ring's wall goes on is a corner; only the solid tells, and a cavity's faces look
// inwards, however their source told them.
TEST_F(WrongWaysTest, ACavityIsNoSolidInsideOut) {
    outline const shape{{4, 0}, {10, 0}, {10, 4}, {4, 4}, {5, 2, 0.2}};
    auto const [area, volume] = turned_measures(shape);
    for (bool const looksInwards : {true, false})
        for (std::size_t i = 0; i < std::size(pipelines); ++i) {
            BODY *const block = make_block({-20, -20, -20}, {20, 20, 20}), *const hollow = make(shape, false);
            if (looksInwards) api_reverse_body(hollow);
            SHELL* const inner = hollow->lump()->shell();
            detail::detach(inner);
            detail::set_parts(block->lump(), {block->lump()->shell(), inner});
            ForeignBody source(block);
            expectWhole(source, {6 * 40 * 40 + area, 40 * 40 * 40 - volume});
        }
}

} // namespace
