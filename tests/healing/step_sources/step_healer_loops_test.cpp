/*
 * Spoils the loops, senses or surfaces of faces in sample bodies and checks that the loop step of
 * VORNStepTolmHealer mends them, or leaves alone what it must not touch. The usual path is to
 * build a body, note its area or text, put a fault in and run the step, after which expectMended()
 * or a comparison of texts judges the result. Other tests call single methods of the healer with
 * loop counts made up on the spot. Bodies are altered in place, so a case starts from a newly
 * built one.
 */
#include <array>
#include <numbers>

#include "healing/step_sources/VORNStepTolmHealer.h"
#include "model/ko_bodytag.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/tracks.h"
#include "tests/cleanup/repair_steps.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/shaping.h"
#include "tests/support/spline_bodies.h"

namespace {

Step const loops{"loops", VORNStepTolmHealer::ko_repair_face_loops};

// Just the outcome of the kernel's check matters; the five counts it fills in are dropped.
bool hasSoundLoops(FACE* face) {
    int counts[5];
    return api_check_face_loops(face, counts).ok();
}

// The area has to be measured before the fault goes in, since a reversed loop can change it. The
// tolerance is relative: an area of 600 may be off by 0.06.
void expectMended(BODY* body, double area) {
    loops.run(body);
    EXPECT_EQ(flawsOf(body), "");
    EXPECT_NEAR(areaOf(body), area, 1e-4 * area);
}

TEST(StepHealerLoops, SoundBodiesStayAsTheyAre) { expectSoundBodiesUnchangedBy(std::span(&loops, 1)); }

TEST(StepHealerLoops, FacesThatAreInsideOutAreTurned) {
    struct {
        char const* name;
        void (*make)(FACE*);
    } const faults[] = {
        {"turned face", [](FACE* face) { face->set_sense(!face->sense()); }},
        {"turned surface", VORNStepTolmHealer::negateFaceGeom},
        {"reversed loops",
         [](FACE* face) {
             for (LOOP* const loop : detail::chain(face->loop())) reverse_loop(loop);
         }},
        {"last loop reversed",
         [](FACE* face) {
             // On a face with one loop this equals reversing them all; with holes, outer and inner
             // loops then disagree. Faces without loops stay as they are.
             if (face->loop()) reverse_loop(detail::chain(face->loop()).back());
         }},
        {"turned face, first loop reversed",
         [](FACE* face) {
             // With a single loop the two changes cancel out within the face: the loop runs
             // rightly round the new normal, and just the neighbours show that the face looks the
             // wrong way.
             face->set_sense(!face->sense());
             if (face->loop()) reverse_loop(face->loop());
         }},
    };
    for (sample_body const& sample : bodiesOfFaces()) {
        double const area = areaOf(sample.make());
        // Counted on one body and used as an index into later ones, so make() has to build the
        // same faces in the same order each time.
        std::size_t const count = std::min<std::size_t>(facesOf(sample.make()).size(), 20);
        for (std::size_t i = 0; i < count; ++i)
            for (auto const& [name, make] : faults) {
                SCOPED_TRACE(testing::Message() << sample.name << ", face " << i << ", " << name);
                BODY* const body = sample.make();
                FACE* const face = facesOf(body)[i];
                make(face);
                if (flawsOf(body) != "") expectMended(body, area); // else nobody can tell
            }
    }
}

TEST(StepHealerLoops, ASurfaceOfTwoFacesIsTurnedForOne) {
    std::vector<FACE*> faces;
    for (double const u : {0.0, 3.0}) faces.push_back(make_squares(plane({0, 0, 0}, {0, 0, 1}), {{u, 0, 1}}));
    // Both faces now point at one surface. Negating it in place for face 0 would turn face 1 too,
    // so face 0 must get a surface of its own: its normal has z -1 while that of face 1 keeps 1.
    faces[1]->set_geometry(faces[0]->geometry());
    VORNStepTolmHealer::negateFaceGeom(faces[0]);
    for (int const i : {0, 1})
        EXPECT_EQ(static_cast<plane const*>(detail::surface_of(faces[i]))->normal.z, i == 0 ? -1 : 1);
    // Shared again, with only face 0 wrong. If the step turned the shared surface to mend it, face
    // 1 would be spoilt in its place.
    faces[0]->set_geometry(faces[1]->geometry());
    reverse_loop(faces[0]->loop());
    loops.run(make_body(faces));
    for (FACE* const face : faces) EXPECT_NEAR(areaOf(face), 1.0, 1e-9);
}

// Beside a bend that shows the rest of its ring, a turned end plate can't be told from one with a reversed hole.
TEST(StepHealerLoops, AFaceIsMendedAfterTheNeighbourThatMisledIt) {
    real_part const& elbow = *std::ranges::find(real_parts(), std::string("pipe elbow"), &real_part::name);
    int tried = 0;
    for (std::size_t bend = 0; bend < 4; ++bend)
        for (std::size_t end = 0; end < 4; ++end) {
            SCOPED_TRACE(testing::Message() << "bend " << bend << ", end " << end);
            BODY* const body = elbow.make();
            FACE *const ring = facesOf(body)[bend], *const plate = facesOf(body)[end];
            // Keeps pairs of a curved and a flat face among the first four. The 4 tries expected
            // at the end mean two of each kind, as one against three would give just 3.
            if (is_planar_face(ring) || !is_planar_face(plate)) continue;
            ++tried;
            for (LOOP* const loop : detail::chain(ring->loop())) reverse_loop(loop);
            VORNStepTolmHealer::negateFaceGeom(plate);
            expectMended(body, elbow.area);
        }
    EXPECT_EQ(tried, 4);
}

// No neighbour can tell what is wrong then, but no solid looks inwards.
TEST(StepHealerLoops, BodiesOfInsideOutFacesAreTurnedAsAWhole) {
    for (sample_body const& sample : bodiesOfFaces())
        for (bool const turnsFaces : {false, true}) {
            SCOPED_TRACE(testing::Message() << sample.name << ", turns faces " << turnsFaces);
            BODY* const body = sample.make();
            if (!Ko_BodyTag::of(body)->isClosedSolid()) continue;
            double const area = areaOf(body), volume = volumeOf(body);
            // With the same fault in every face, neighbours still agree along their common edges,
            // so comparing them finds nothing.
            for (FACE* const face : facesOf(body))
                if (turnsFaces)
                    face->set_sense(!face->sense());
                else
                    for (LOOP* const loop : detail::chain(face->loop())) reverse_loop(loop);
            if (std::ranges::all_of(facesOf(body), hasSoundLoops)) continue; // a ball, which may be a cavity
            expectMended(body, area);
            // The area alone would not reveal a solid that still looks inwards; its volume would
            // have the opposite sign.
            EXPECT_NEAR(volumeOf(body), volume, 1e-4 * volume);
        }
}

// On splines these would be cut along their seams, and what lies on the wrong side of a ring would become a face.
TEST(StepHealerLoops, RingsBoundTheBandBetweenThem) {
    for (bool const splines : {false, true})
        for (int reversed = 1; reversed < 4; ++reversed) {
            SCOPED_TRACE(testing::Message() << "splines " << splines << ", reversed " << reversed);
            BODY* const drilled = make_drilled_block({0, 0, 0}, {10, 10, 4}, 2);
            double const area = areaOf(drilled);
            BODY* const body = splines ? ofSplines(drilled) : drilled;
            FACE* const wall = facesOf(body).back();
            ASSERT_TRUE(make_seamless(wall));
            if (reversed & 1) reverse_loop(wall->loop());
            if (reversed & 2) reverse_loop(wall->loop()->next());
            expectMended(body, area);
        }
}

TEST(StepHealerLoops, ASplineFaceThatGoesRoundIsCut) {
    BODY* const body = ofSplines(make_drilled_block({0, 0, 0}, {10, 10, 4}, 2));
    double const area = areaOf(body);
    FACE* const wall = make_seamless(facesOf(body).back());
    // Going by the case names of the next test, slot 0 counts pieces, slot 2 rings one way and
    // slot 3 rings the other way.
    int rings[] = {0, 0, 2, 0, 0}, lone[] = {0, 0, 1, 0, 0}, none[] = {1, 1, 0, 0, 0};
    int acrossIt[] = {0, 0, 0, 2, 0};
    FACE* const round = facesOf(make_drilled_block({0, 0, 0}, {10, 10, 4}, 2)).back();
    // The wall is not a spline here, so two rings are no reason to cut it.
    EXPECT_FALSE(VORNStepTolmHealer::needsSplineFaceSplit(round, rings));
    EXPECT_TRUE(VORNStepTolmHealer::needsSplineFaceSplit(
        facesOf(ofSplines(make_drilled_block({0, 0, 0}, {10, 10, 4}, 2))).back(), acrossIt));
    // The calls that answer no come first, because the one that answers yes really cuts the wall.
    // The second loop that is still there after them shows that a no changes nothing.
    EXPECT_FALSE(VORNStepTolmHealer::needsSplineFaceSplit(wall, lone));
    EXPECT_FALSE(VORNStepTolmHealer::needsSplineFaceSplit(wall, none));
    EXPECT_TRUE(wall->loop()->next());
    EXPECT_TRUE(VORNStepTolmHealer::needsSplineFaceSplit(wall, rings));
    // The cut along the seam has joined both rings into one loop.
    EXPECT_FALSE(wall->loop()->next());
    EXPECT_EQ(flawsOf(body), "");
    EXPECT_NEAR(areaOf(body), area, 1e-4 * area);
}

// Round a tube or a ring it needs no second one.
TEST(StepHealerLoops, WhereALoneRingMayStay) {
    // On a tube the direction of a lone ring decides: slot 2 may stay, slot 3 may not. On a torus
    // both may. A second ring, a further piece or a ball gives false.
    struct {
        char const* name;
        BODY* body;
        std::array<int, 5> counts;
        bool stays;
    } const cases[] = {
        {"tube", make_frustum({0, 0, 0}, {0, 0, 5}, 2, 2), {0, 0, 1, 0, 0}, true},
        {"tube with a piece", make_frustum({0, 0, 0}, {0, 0, 5}, 2, 2), {1, 0, 1, 0, 0}, false},
        {"tube with two rings", make_frustum({0, 0, 0}, {0, 0, 5}, 2, 2), {0, 0, 2, 0, 0}, false},
        {"tube with one the other way", make_frustum({0, 0, 0}, {0, 0, 5}, 2, 2), {0, 0, 0, 1, 0}, false},
        {"ring", make_torus({0, 0, 0}, {0, 0, 1}, 5, 1), {0, 0, 1, 0, 0}, true},
        {"ring with one the other way", make_torus({0, 0, 0}, {0, 0, 1}, 5, 1), {0, 0, 0, 1, 0}, true},
        {"ring with two", make_torus({0, 0, 0}, {0, 0, 1}, 5, 1), {0, 0, 2, 0, 0}, false},
        {"ball", make_sphere({0, 0, 0}, 5), {0, 0, 1, 0, 0}, false},
    };
    for (auto const& each : cases) {
        std::array<int, 5> counts = each.counts;
        for (FACE* const face : facesOf(each.body))
            if (!is_planar_face(face)) {
                EXPECT_EQ(VORNStepTolmHealer::removeFaceIfNeeded(face, counts.data()), each.stays) << each.name;
            }
    }
}

// On splines they are cut along their seams besides, which other readers ask for.
TEST(StepHealerLoops, BandsOfOneFaceComeApart) {
    for (bool const splines : {false, true}) {
        SCOPED_TRACE(splines);
        std::vector<std::vector<detail::loop_side>> rings;
        // The size is read before the ring is added, so the senses are 0, 1, 0, 1 at z 0, 2, 4 and
        // 9. The rings thus bound two bands, from 0 to 2 and from 4 to 9, with a gap between them.
        for (double const z : {0, 2, 4, 9})
            rings.push_back({{make_circle({0, 0, z}, {0, 0, 1}, {2, 0, 0}), rings.size() % 2 != 0}});
        FACE* const tube = make_face(cone({0, 0, 0}, {0, 0, 1}, {2, 0, 0}, 1, 0, 1, 1), rings);
        // Uses the edge of the top ring the other way round, so the lid and the upper band are
        // joined there.
        FACE* const lid = make_face(plane({0, 0, 9}, {0, 0, 1}), {{{rings[3][0].edge, 0}}});
        BODY* const body = splines ? ofSplines(make_body({tube, lid})) : make_body({tube, lid});
        ASSERT_FALSE(hasSoundLoops(tube));
        // At radius 2 the bands have 4 pi times their heights 2 and 5, together 28 pi, and the lid
        // adds 4 pi.
        expectMended(body, 32 * std::numbers::pi);
        EXPECT_EQ(facesOf(body).size(), 3u);
        for (FACE* const face : facesOf(body))
            EXPECT_EQ(detail::chain(face->loop()).size(), splines || is_planar_face(face) ? 1u : 2u);
    }
}

// There and back along splines that pass a point beside the straight way.
EDGE* bent(VERTEX* from, VERTEX* to, QEBvector const& aside) {
    QEBposition const start = from->geometry()->coords(), end = to->geometry()->coords();
    QEBposition const poles[] = {start, start + 0.5 * (end - start) + aside, end};
    // Three equal knots at each end make a curve of degree 2 start and stop exactly on its outer
    // poles, which are the vertices.
    double const knots[] = {0, 0, 0, 1, 1, 1};
    return new EDGE(from, to,
                    make_curve(intcurve(
                        bs3_curve_from_ctrlpts(2, 0, 0, 0, 3, poles, nullptr, QEBresabs, 6, knots, QEBresnor), 0.0)),
                    0, 9, QEBinterval(0.0, 1.0));
}

TEST(StepHealerLoops, LoopsWithoutExtentAreRemoved) {
    using Way = EDGE* (*)(VERTEX*, VERTEX*);
    Way const bentWay = [](VERTEX* from, VERTEX* to) { return bent(from, to, {0.3, -0.2, 0}); };
    Way const otherWay = [](VERTEX* from, VERTEX* to) { return bent(from, to, {-0.3, 0.2, 0}); };
    // isWire holds where the way back retraces the way there and nothing is enclosed. Opposite
    // asides, or one straight and one bent way, leave an area between them, and such a loop must
    // stay.
    struct {
        char const* name;
        Way there, back;
        bool isWire;
    } const cases[] = {{"straight", line_between, line_between, true},
                       {"bent", bentWay, bentWay, true},
                       {"round something", bentWay, otherWay, false},
                       {"there straight, back bent", line_between, otherWay, false}};
    for (real_part const& part : real_parts())
        for (auto const& [name, there, back, isWire] : cases)
            for (bool const touches : {false, true}) {
                SCOPED_TRACE(testing::Message() << part.name << ", " << name << ", touches " << touches);
                BODY* const body = part.make();
                std::string const sound = text_of(body);
                FACE* const face = first_face(body);
                if (!is_planar_face(face)) continue;
                VERTEX* const corner = face->loop()->start()->start();
                QEBposition const inside = corner->geometry()->coords() + QEBvector(1, 1, 0);
                // With touches the new loop starts at a corner of the face's own loop, so removing
                // it must not harm the shared vertex.
                VERTEX *const from = touches ? corner : vertex_at(inside), *const to =
                                                                               vertex_at(inside + QEBvector(1, 0.5, 0));
                std::vector<LOOP*> parts = detail::chain(face->loop());
                parts.push_back(detail::make_loop({{there(from, to), 0}, {back(to, from), 0}}));
                detail::set_parts(face, parts);
                for (VERTEX* const end : {from, to}) detail::settle(end, {parts.back()->start()->edge()});
                // If the added loop did not show in the text, the comparison at the end would
                // prove nothing.
                ASSERT_NE(text_of(body), sound);
                if (isWire)
                    loops.run(body);
                else
                    EXPECT_FALSE(VORNStepTolmHealer::checkAndRemoveWireLoops(face));
                EXPECT_EQ(text_of(body) == sound, isWire);
            }
}

// The single loop runs from x 0 to 1 and straight back. Without it the plane would have no bounds
// at all, so the method must answer false and change nothing.
TEST(StepHealerLoops, AFaceOfNothingButLoopsWithoutExtentStays) {
    VERTEX *const from = vertex_at({0, 0, 0}), *const to = vertex_at({1, 0, 0});
    BODY* const body = make_body(
        {make_face(plane({0, 0, 0}, {0, 0, 1}), {{{line_between(from, to), 0}, {line_between(to, from), 0}}})});
    std::string const before = text_of(body);
    EXPECT_FALSE(VORNStepTolmHealer::checkAndRemoveWireLoops(first_face(body)));
    EXPECT_EQ(text_of(body), before);
}

// Its neighbours meet where it was.
TEST(StepHealerLoops, AFaceWithoutAreaGoes) {
    for (real_part const& part : real_parts()) {
        SCOPED_TRACE(part.name);
        BODY* const body = part.make();
        EDGE* edge = nullptr;
        for (ENTITY* const each : edgesOf(body))
            if (is_straight(detail::shape_of(static_cast<EDGE*>(each))) && !edge) edge = static_cast<EDGE*>(each);
        // Free edges and seams, which have both sides in one loop, won't do: the strip has to lie
        // between two different loops.
        if (!edge || !edge->coedge()->partner() || edge->coedge()->partner()->loop() == edge->coedge()->loop())
            continue;
        std::size_t const count = facesOf(body).size();
        FACE* const strip = make_strip(edge);
        // These traces belong to the surface that the strip had and would not fit the plane it
        // gets next.
        sg_rm_pcurves_from_entity(strip);
        QEBvector const along = edge->end_position() - edge->start_position();
        // The star is the cross product, so the plane contains the edge: {4, 0, 0} gives {0, -12,
        // 8}. An edge parallel to {1, 2, 3} would give a null vector and must not occur.
        QEBvector const across = along * QEBvector(1, 2, 3);
        strip->set_geometry(make_surface(plane(edge->start_position(), normalise(across))));
        ASSERT_NE(flawsOf(body), "");
        expectMended(body, part.area);
        EXPECT_NEAR(volumeOf(body), part.volume, 1e-4 * part.volume);
        EXPECT_EQ(facesOf(body).size(), count);
    }
}

// Two squares of one size, one of them a hole, have no area together.
TEST(StepHealerLoops, AFaceWhoseLoopsCancelOutStays) {
    // The hole lies beside the outer square, from x 3 to 5, so 4 minus 4 gives 0. An area of zero
    // is thus not enough reason to drop a face.
    BODY* const body = make_body({make_squares(plane({0, 0, 0}, {0, 0, 1}), {{0, 0, 2}, {3, 0, 2, true}})});
    ASSERT_EQ(areaOf(body), 0.0);
    expectUnchangedBy(std::span(&loops, 1), body);
}

// A tube that goes on for ever on one side.
TEST(StepHealerLoops, ALoneRingIsLeftAlone) {
    BODY* const body = make_body({make_face(cone({0, 0, 0}, {0, 0, 1}, {2, 0, 0}, 1, 0, 1, 1),
                                            {{{make_circle({0, 0, 0}, {0, 0, 1}, {2, 0, 0}), 0}}})});
    // The kernel objects to the face, so the step does get a reason to act and still must keep it
    // as it is.
    ASSERT_FALSE(hasSoundLoops(first_face(body)));
    expectUnchangedBy(std::span(&loops, 1), body);
}

} // namespace
