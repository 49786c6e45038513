#include "cleanup/loops/ko_settlesenses.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <numbers>

#include "cleanup/loops/ko_neighbours.h"
#include "cleanup/loops/ko_splitoffface.h"
#include "cleanup/loops/ko_waysround.h"
#include "healing/pipelines/ko_repairsteps.h"
#include "model/ko_bodytag.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tracks.h"
#include "tests/cleanup/loops/settle.h"
#include "tests/cleanup/repair_steps.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/shaping.h"

namespace {

void turn(FACE* face) { face->set_sense(!face->sense()); }

// Loops, senses and whole faces, every so many of them at once.
TEST(SettleSenses, ManyFaultsAtOnceAreMended) {
    struct {
        char const* name;
        void (*make)(std::vector<FACE*> const&);
    } const faults[] = {
        {"every loop",
         [](auto const& faces) {
             for (FACE* const face : faces) reverse_loops(face);
         }},
        {"every sense", [](auto const& faces) { std::ranges::for_each(faces, turn); }},
        {"every third loop",
         [](auto const& faces) {
             int i = 0;
             for (FACE* const face : faces)
                 for (LOOP* const loop : detail::chain(face->loop()))
                     if (i++ % 3 == 0) reverse_loop(loop);
         }},
        {"every third face",
         [](auto const& faces) {
             for (std::size_t i = 0; i < faces.size(); i += 3) api_reverse_face(faces[i]);
         }},
        {"every third sense, and the loops of other faces",
         [](auto const& faces) {
             for (std::size_t i = 0; i < faces.size(); ++i)
                 if (i % 3 == 0)
                     turn(faces[i]);
                 else if (i % 5 == 1)
                     reverse_loops(faces[i]);
         }},
    };
    for (real_part const& part : real_parts())
        for (auto const& [name, make] : faults) {
            SCOPED_TRACE(testing::Message() << part.name << ", " << name);
            BODY* const body = part.make();
            make(facesOf(body));
            settle(body);
            EXPECT_EQ(flawsOf(body), "");
            EXPECT_NEAR(areaOf(body), part.area, 1e-4 * part.area);
            EXPECT_NEAR(volumeOf(body), part.volume, 1e-4 * part.volume);
            std::string const settled = text_of(body);
            settle(body);
            EXPECT_EQ(text_of(body), settled);
        }
}

// A void in a block, and a pin that stands free in its bore, all in one shell.
TEST(SettleSenses, EachPieceOfAShellLooksItsOwnWay) {
    BODY* const body = make_drilled_block({0, 0, 0}, {20, 20, 9}, 5);
    double const block = volumeOf(body);
    SHELL* const shell = first_face(body)->shell();
    for (BODY* const other : {make_block({1, 1, 1}, {3, 3, 3}), make_block({9, 9, 3}, {11, 11, 6})})
        for (FACE* const face : facesOf(other)) {
            detail::detach_face(face);
            detail::attach_face(shell, face);
        }
    for (FACE* const face : facesOf(body)) reverse_loops(face);
    settle(body);
    EXPECT_EQ(flawsOf(body), "");
    EXPECT_NEAR(volumeOf(body), block - 8 + 12, 1e-6);
}

// A solid that is inside out as a whole stays so, and its cavity with it.
TEST(SettleSenses, ACavityLooksAgainstTheSkinRoundIt) {
    for (bool const isInsideOut : {false, true})
        for (bool const isCavityTurned : {false, true}) {
            BODY *const body = make_block({0, 0, 0}, {9, 9, 9}), *const hollow = make_block({1, 1, 1}, {3, 3, 3});
            if (isInsideOut) api_reverse_body(body);
            if (!isCavityTurned) api_reverse_body(hollow);
            SHELL* const inner = hollow->lump()->shell();
            detail::detach(inner);
            detail::set_parts(body->lump(), {inner, body->lump()->shell()});
            double const told = volumeOf(body);
            ko_turn_cavities(body->lump());
            EXPECT_NEAR(volumeOf(body), isInsideOut ? told : 729 - 8, 1e-6);
        }
}

// Nothing but the solid tells which part of its ring a seamless wall shows, and the ring around it is another one.
TEST(SettleSenses, ASolidInsideARingIsNoCavity) {
    outline const rounded{{9, 0}, {10, 0, 0.7}, {10, 4}, {9, 4}};
    BODY *const body = make_turned({{20, -5}, {22, -5}, {22, 9}, {20, 9}}), *const pin = make_turned(rounded);
    for (FACE* const face : facesOf(pin)) make_seamless(face);
    SHELL* const inner = pin->lump()->shell();
    detail::detach(inner);
    detail::set_parts(body->lump(), {body->lump()->shell(), inner});
    std::string const told = text_of(body);
    settle(body);
    EXPECT_EQ(text_of(body), told);
}

// Its border runs up and down a seam, and so has the face on both sides there, whichever way it looks.
TEST(SettleSenses, AHoleInABandRoundARingStaysOne) {
    for (bool const isSense : {true, false}) {
        BODY* const body = make_turned({{9, 0}, {10, 0, 0.7}, {10, 4}, {9, 4}});
        std::vector<FACE*> const faces = facesOf(body);
        FACE* const wall = *std::ranges::find_if(faces, [](FACE* face) { return is_torus(detail::surface_of(face)); });
        QEBpar_box band;
        ASSERT_TRUE(sg_get_face_par_box(wall, band));
        FACE* const window = make_squares(*detail::surface_of(wall), {{band.mid().u, band.mid().v, 0.1, true}});
        std::vector<LOOP*> loops = detail::chain(wall->loop());
        loops.push_back(window->loop());
        detail::set_parts(wall, loops);
        ASSERT_EQ(flawsOf(body), "");
        double const area = areaOf(body);
        isSense ? turn(wall) : reverse_loops(wall);
        settle(body);
        EXPECT_EQ(flawsOf(body), "");
        EXPECT_NEAR(areaOf(body), area, 1e-6 * area);
    }
}

TEST(SettleSenses, AFaceAloneFollowsThoseBesideIt) {
    BODY* const body = make_drilled_block({0, 0, 0}, {10, 10, 4}, 2);
    std::string const sound = text_of(body);
    for (FACE* const face : facesOf(body)) {
        api_reverse_face(face);
        ko_settle_senses(list_of({face}));
        EXPECT_EQ(text_of(body), sound);
    }
    // Most of those beside it are right.
    turn(facesOf(body)[0]);
    reverse_loops(facesOf(body)[2]);
    for (FACE* const face : facesOf(body)) ko_settle_senses(list_of({face}));
    EXPECT_EQ(text_of(body), sound);
}

// The rest of it would have its tips, corners that nobody named.
TEST(SettleSenses, APatchOnATubeThatMeetsItsAxisStaysOne) {
    for (double const ring : {1.0, 3.0, -1.0}) {
        SCOPED_TRACE(ring);
        torus const tube({0, 0, 0}, {0, 0, 1}, ring, 3);
        BODY* const body = make_sheet(tube, QEBpar_box(QEBinterval(1, 2), QEBinterval(-0.5, 0.5)));
        std::string const sound = text_of(body);
        settle(body);
        EXPECT_EQ(text_of(body), sound);
        double const area = areaOf(body);
        turn(first_face(body));
        settle(body);
        EXPECT_EQ(flawsOf(body), "");
        EXPECT_NEAR(areaOf(body), area, 1e-6);
    }
}

// It may be nearly all of the tube, without a name for the tips.
TEST(SettleSenses, ASolidRoundATubeThatMeetsItsAxisStays) {
    for (double const ring : {1.0, -1.0}) {
        SCOPED_TRACE(ring);
        torus const tube({0, 0, 0}, {0, 0, 1}, ring, 3);
        FACE* const rest = make_squares(tube, {{1, -0.3, 0.6, true}});
        std::vector<detail::loop_side> lid;
        for (COEDGE const* const side : detail::ring(rest->loop()))
            lid.insert(lid.begin(), {side->edge(), 1 - side->sense()});
        BODY* const body = make_body({rest, make_face(tube, {lid})});
        std::string const sound = text_of(body);
        settle(body);
        EXPECT_EQ(text_of(body), sound);
    }
}

// Three strips in a ring, of which the last is told the other way round.
TEST(SettleSenses, ATwistedBandStays) {
    BODY* const body = make_polyhedron({{0, 0, 0}, {0, 0, 1}, {4, 0, 0}, {4, 0, 1}, {2, 3, 0}, {2, 3, 1}},
                                       {{0, 2, 3, 1}, {2, 4, 5, 3}, {4, 1, 0, 5}});
    turn(first_face(body));
    std::string const told = text_of(body);
    settle(body);
    EXPECT_EQ(text_of(body), told);
}

// A source may have lost them. The wall of the bore is torn, and its rims lie in faces that have such a loop.
TEST(SettleSenses, ALoopWithoutCoedgesHasNoRim) {
    BODY* const body = make_drilled_block({0, 0, 0}, {10, 10, 4}, 2);
    double const volume = volumeOf(body);
    for (FACE* const face : facesOf(body)) {
        if (!is_plane(detail::surface_of(face))) {
            ko_turn_round(face->loop()->start()->edge());
            ko_turn_round(face->loop()->start()->next()->edge());
            continue;
        }
        std::vector<LOOP*> loops = detail::chain(face->loop());
        loops.push_back(new LOOP);
        loops.back()->set_face(face);
        detail::set_parts(face, loops);
    }
    settle(body);
    EXPECT_NEAR(volumeOf(body), volume, 1e-6);
}

// Whatever a source has lost, the rest is settled: once it is given back, all is well. A ring without its curve would
// seem to be a tip, and a face beside what is lost may have nobody else to tell.
TEST(SettleSenses, WhatIsMissingTurnsNothingElse) {
    for (real_part const& part : real_parts()) {
        std::size_t const count = facesOf(part.make()).size();
        for (std::size_t i = 0; i < count; ++i)
            for (bool const isSurface : {true, false}) {
                SCOPED_TRACE(testing::Message() << part.name << ", face " << i << (isSurface ? "" : "'s edge"));
                BODY* const body = part.make();
                FACE *const face = facesOf(body)[i], *const wrong = facesOf(body)[(i + 2) % count];
                EDGE* const edge = face->loop()->start()->edge();
                auto const isBeside = [&](COEDGE* side) { return side->loop()->face() == wrong; };
                if (edge->start() == edge->end() || std::ranges::any_of(detail::ring(edge), isBeside)) continue;
                SURFACE* const ground = face->geometry();
                CURVE* const along = edge->geometry();
                QEBinterval const range = edge->param_range();
                ground->add();
                along->add();
                isSurface ? face->set_geometry(nullptr) : edge->set_geometry(nullptr);
                turn(wrong);
                settle(body);
                if (isSurface) face->set_geometry(ground);
                if (!isSurface) edge->set_geometry(along);
                edge->set_param_range(range);
                EXPECT_EQ(flawsOf(body), "");
                EXPECT_NEAR(areaOf(body), part.area, 1e-4 * part.area);
            }
    }
}

// The line between them leads through the cylinder.
TEST(SettleSenses, HalvesWithoutAnEndBecomeOneFace) {
    BODY* const body = make_turned({{0, 0}, {3, 0}, {3, 10}, {0, 10}});
    double const area = areaOf(body);
    std::vector<FACE*> const faces = facesOf(body);
    FACE* const wall = *std::ranges::find_if(faces, [](FACE* face) { return is_cylinder(detail::surface_of(face)); });
    auto const sideFrom = [&](QEBposition const& place) { // the last of those that start there
        COEDGE* found = nullptr;
        for (COEDGE* const side : detail::ring(wall->loop()))
            if (side->start()->geometry()->coords().distance_to_point(place) < 1e-6) found = side;
        return found;
    };
    make_cut(sideFrom({3, 0, 0})->next()->edge()); // up the seam and round the top
    COEDGE *const from = sideFrom({3, 0, 0}), *const to = sideFrom({-3, 0, 10});
    LOOP* const half = detail::add_edge(from, to, line_between(from->start(), to->start()));
    FACE* const rest = ko_split_off_face(wall, true);
    std::vector<LOOP*> loops = detail::chain(wall->loop());
    std::erase(loops, half);
    detail::set_parts(wall, loops);
    detail::set_parts(rest, {half});
    ASSERT_NE(flawsOf(body), "");
    ko_settle_body(Ko_BodyTag::of(body));
    EXPECT_EQ(flawsOf(body), "");
    EXPECT_NEAR(areaOf(body), area, 1e-4 * area);
    EXPECT_EQ(facesOf(body).size(), faces.size());
}

// With few digits both its ends lie on one place, and it seems to lead all the way round. Of two such arcs between the
// same ends, one does.
TEST(SettleSenses, AnArcWithoutLengthGoes) {
    for (bool const isHalved : {false, true}) {
        SCOPED_TRACE(isHalved);
        BODY* const body = make_turned({{0, 0}, {3, 0}, {3, 10}, {0, 10}});
        double const area = areaOf(body);
        std::vector<FACE*> const faces = facesOf(body);
        EDGE* const rim = (*std::ranges::find_if(faces, [](FACE* face) { return is_plane(detail::surface_of(face)); }))
                              ->loop()
                              ->start()
                              ->edge();
        if (isHalved) make_cut(rim);
        make_short_start(rim, 1e-5);
        VERTEX* const end = rim->end();
        end->set_geometry(new APOINT(rim->start_position()));
        for (EDGE* const edge : detail::edges_at(end)) edge->set_param_range(NULL_REF);
        ASSERT_NEAR(rim->length(true), 6 * std::numbers::pi, 1e-6);
        ASSERT_NE(flawsOf(body), "");
        ko_settle_body(Ko_BodyTag::of(body));
        EXPECT_EQ(flawsOf(body), "");
        EXPECT_NEAR(areaOf(body), area, 1e-4 * area);
    }
}

// They go, whichever way the others run, and the drilled block is as it was.
TEST(SettleSenses, LoopsThatBoundNothingGo) {
    struct {
        char const* name;
        std::vector<LOOP*> (*make)();
    } const scars[] = {
        {"slit",
         [] {
             EDGE* const line = line_between(vertex_at({1, 1, 0}), vertex_at({1, 2, 0}));
             return std::vector{detail::make_loop({{line, 0}, {line, 1}})};
         }},
        {"opposite circles",
         [] {
             EDGE* const circle = make_circle({1.5, 1.5, 0}, QEBunit_vector(0, 0, 1), {1, 0, 0});
             return std::vector{detail::make_loop({{circle, 0}}), detail::make_loop({{circle, 1}})};
         }},
    };
    for (auto const& [name, make] : scars)
        for (bool const isTurned : {false, true}) {
            SCOPED_TRACE(name);
            BODY* const body = make_drilled_block({0, 0, 0}, {10, 10, 4}, 2);
            auto const isBottom = [](FACE* face) { return get_face_box(face).high().z < 1.0; };
            std::vector<FACE*> const faces = facesOf(body);
            FACE* const bottom = *std::ranges::find_if(faces, isBottom);
            std::vector<LOOP*> loops = detail::chain(bottom->loop());
            for (LOOP* const scar : make()) loops.push_back(scar);
            detail::set_parts(bottom, loops);
            if (isTurned) reverse_loop(loops[0]);
            ASSERT_NE(flawsOf(body), "");
            settle(body);
            EXPECT_EQ(flawsOf(body), "");
            EXPECT_EQ(detail::chain(bottom->loop()).size(), 2u);
        }
}

// Each of its arcs would do round the other half as well, and leave no tip that nobody named.
TEST(SettleSenses, AConeWithASteppedRimStays) {
    double const slope = std::sqrt(0.5);
    cone const ground(ellipse({0, 0, 0}, QEBunit_vector(0, 0, 1), QEBvector(10, 0, 0), 1.0), -slope, slope);
    VERTEX* const corners[] = {vertex_at({10, 0, 0}), vertex_at({-10, 0, 0}), vertex_at({-8, 0, 2}),
                               vertex_at({8, 0, 2})};
    auto const arc = [&](int from, double height) {
        QEBvector const radius = corners[from]->geometry()->coords() - QEBposition(0, 0, height);
        return new EDGE(corners[from], corners[from + 1],
                        make_curve(ellipse({0, 0, height}, QEBunit_vector(0, 0, 1), radius, 1.0)), 0);
    };
    std::vector<EDGE*> const rim{arc(0, 0), line_between(corners[1], corners[2]), arc(2, 2),
                                 line_between(corners[3], corners[0])};
    BODY* const body = make_body({make_face(ground, {{{rim[0], 0}, {rim[1], 0}, {rim[2], 0}, {rim[3], 0}}})});
    settle_ends(rim);
    std::string const told = text_of(body);
    settle(body);
    EXPECT_EQ(text_of(body), told);
    EXPECT_NEAR(areaOf(body), std::numbers::pi * std::numbers::sqrt2 * (100 + 64) / 2, 1e-3);
}

// Round the wrong arc, the end of a cut rod runs the other way as well. That speaks against the arc, although the wall
// looks the wrong way, too.
TEST(SettleSenses, AnArcThatTurnsTheLoopOfAPlaneIsTurnedBack) {
    VERTEX* const corners[] = {vertex_at({3, -4, 0}), vertex_at({3, 4, 0}), vertex_at({3, -4, 2}),
                               vertex_at({3, 4, 2})};
    QEBunit_vector const up(0, 0, 1);
    auto const arc = [&](int from, double height) {
        return new EDGE(corners[from], corners[from + 1],
                        make_curve(ellipse({0, 0, height}, up, QEBvector(3, -4, 0), 1.0)), 0);
    };
    EDGE *const low = arc(0, 0), *const high = arc(2, 2);
    EDGE *const lowChord = line_between(corners[1], corners[0]), *const highChord =
                                                                     line_between(corners[3], corners[2]);
    EDGE *const there = line_between(corners[0], corners[2]), *const back = line_between(corners[1], corners[3]);
    cone const round(ellipse({0, 0, 0}, up, QEBvector(5, 0, 0), 1.0), 0.0, 1.0);
    FACE* const wall = make_face(round, {{{low, 0}, {back, 0}, {high, 1}, {there, 1}}});
    BODY* const body = make_body({
        wall,
        make_face(plane({0, 0, 0}, -up), {{{lowChord, 1}, {low, 1}}}),
        make_face(plane({0, 0, 2}, up), {{{high, 0}, {highChord, 0}}}),
        make_face(plane({3, 0, 0}, QEBunit_vector(-1, 0, 0)), {{{lowChord, 0}, {there, 0}, {highChord, 1}, {back, 1}}}),
    });
    settle_ends({low, high, lowChord, highChord, there, back});
    double const volume = volumeOf(body);
    ASSERT_EQ(flawsOf(body), "");
    ko_turn_round(low);
    turn(wall);
    settle(body);
    EXPECT_EQ(flawsOf(body), "");
    EXPECT_NEAR(volumeOf(body), volume, 1e-6);
}

FACE* withoutSeam(FACE* face) {
    for (COEDGE* const coedge : detail::ring(face->loop()))
        if (coedge->partner()->loop() == coedge->loop()) {
            detail::drop_edge(coedge->edge());
            break;
        }
    return face;
}

// What is left of a ball may be a knob or a dimple, so it stays; a bend is the smaller part of its ring.
TEST(SettleSenses, PartOfABallInsideItsRimAloneCannotBeTold) {
    auto const dimpled = [] { return make_turned({{0, 0}, {8, 0}, {8, 10}, {5, 10, -0.4142135623730951}, {0, 5}}); };
    auto const elbow = std::ranges::find(real_parts(), std::string("pipe elbow"), &real_part::name)->make;
    for (BODY* const body : {dimpled(), elbow()}) {
        auto const isRound = [](FACE* face) {
            return is_sphere(detail::surface_of(face)) || is_torus(detail::surface_of(face));
        };
        std::vector<FACE*> const faces = facesOf(body);
        FACE* const round = withoutSeam(*std::ranges::find_if(faces, isRound));
        double const area = areaOf(body);
        ASSERT_EQ(flawsOf(body), "");
        for (auto* const damage :
             std::initializer_list<void (*)(FACE*)>{reverse_loops, [](FACE* face) { api_reverse_face(face); }}) {
            damage(round);
            std::string const told = text_of(body);
            settle(body);
            EXPECT_EQ(text_of(body) == told, is_sphere(detail::surface_of(round)));
            if (text_of(body) == told) damage(round);
            EXPECT_EQ(flawsOf(body), "");
            EXPECT_NEAR(areaOf(body), area, 1e-4 * area);
        }
    }
}

BODY* makeWithoutSeams(real_part const& part) {
    BODY* const body = part.make();
    for (FACE* const face : facesOf(body)) make_seamless(face);
    return body;
}

// A bend would show more of its ring then, but the solid would lose by that.
TEST(SettleSenses, ASolidWithoutSeamsMayBeInsideOutAsAWhole) {
    for (real_part const& part : real_parts()) {
        SCOPED_TRACE(part.name);
        BODY* const body = makeWithoutSeams(part);
        api_reverse_body(body);
        std::string const told = text_of(body);
        settle(body);
        EXPECT_TRUE(text_of(body) == told);
    }
}

// Without its seam a rounded shoulder doesn't tell whether its loops or its sense are wrong. The others do.
TEST(SettleSenses, AFaceThatTellsNothingFollowsTheOthers) {
    struct {
        char const* name;
        bool isClosed;
        void (*damage)(std::vector<FACE*> const&);
    } const cases[] = {
        {"every loop", true, [](auto const& faces) { std::ranges::for_each(faces, reverse_loops); }},
        {"every sense", true, [](auto const& faces) { std::ranges::for_each(faces, turn); }},
        {"every other face's loops, of a sheet", false,
         [](auto const& faces) {
             for (std::size_t i = 1; i < faces.size(); i += 2) reverse_loops(faces[i]);
         }},
    };
    real_part const& pin =
        *std::ranges::find(real_parts(), std::string("pin with a rounded shoulder"), &real_part::name);
    for (auto const& [name, isClosed, damage] : cases) {
        SCOPED_TRACE(name);
        BODY* const body = makeWithoutSeams(pin);
        if (FACE* const end = facesOf(body)[1]; !isClosed) {
            detail::detach_face(end);
            end->lose();
        }
        std::string const sound = text_of(body);
        damage(facesOf(body));
        settle(body);
        EXPECT_TRUE(text_of(body) == sound);
    }
}

// Round faces without a seam: each alone is as good the other way, or as the rest of its surface. Smooth neighbours
// tell, else what the solid encloses.
TEST(SettleSenses, WhatAFaceAloneCannotTellOthersDo) {
    double const quarter = std::tan(std::numbers::pi / 8);
    auto const elbow = std::ranges::find(real_parts(), std::string("pipe elbow"), &real_part::name)->make;
    outline const step{{0, 0}, {8, 0}, {8, 4, -quarter}, {6, 6}, {6, 6.5}, {5, 6.5, quarter}, {4, 7.5}, {0, 7.5}};
    struct {
        char const* name;
        BODY* body;
        std::vector<int> senses, loops; // of these faces are wrong
        int lost = -1;
    } const cases[] = {
        {"bend", elbow(), {0}, {}},
        {"bend, by its loops", elbow(), {}, {0, 1}},
        {"rounded rims", make_turned({{0, 0}, {9, 0}, {10, 1, quarter}, {10, 9, quarter}, {9, 10}, {0, 10}}), {2}, {}},
        {"half a ring", make_turned({{6, 0}, {10, 0, 1}}), {0}, {0}},
        {"lens", make_turned({{0, 0, 0.3}, {5, 2, 0.2}, {0, 4}}), {0}, {1}},
        {"rounded step of a sheet", make_turned(step), {2}, {}, 1},
    };
    for (auto const& [name, body, senses, loops, lost] : cases) {
        SCOPED_TRACE(name);
        std::vector<FACE*> const faces = facesOf(body);
        std::ranges::for_each(faces, make_seamless);
        double area = areaOf(body);
        for (int const i : senses) turn(faces[i]);
        for (int const i : loops) reverse_loops(faces[i]);
        if (lost >= 0) {
            area -= areaOf(faces[lost]);
            detail::detach_face(faces[lost]);
            faces[lost]->lose();
        }
        settle(body);
        EXPECT_EQ(flawsOf(body), "");
        EXPECT_NEAR(areaOf(body), area, 1e-4 * area);
    }
}

} // namespace
