/*
 * Puts faults into faces, runs the steps that repair loops, and checks that what comes out is
 * sound and as large as it should be. Repairs are wrapped as a Step, a name with a function, so
 * that a test can run one or go through allSteps; a table of faults names the steps meant to mend
 * each. Sizes are taken from an undamaged body, and where nothing may change the texts are
 * compared. A repair may split a face into new bodies, which GetNewBodies lists apart from the
 * first one.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>

#include "cleanup/body_cleanup.h"
#include "cleanup/loops/VORNTolmLoopRepair.h"
#include "cleanup/loops/ko_splitoffface.h"
#include "healing/pipelines/ko_repairsteps.h"
#include "healing/step_sources/VORNStepTolmHealer.h"
#include "model/ko_bodytag.h"
#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/cleanup/repair_steps.h"
#include "tests/support/body_variants.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/real_parts.h"
#include "tests/support/shaping.h"
#include "tests/support/soundness.h"
#include "tests/support/structure.h"

namespace {

Step const faceSenses{"senses of plane faces", [](BODY* body) {
                          for (FACE* const face : facesOf(body))
                              Ko_PostProcessUtil(Ko_BodyTag::of(body)).correctFaceSense(face);
                      }};
Step const loopSenses{"senses of loops", [](BODY* body) {
                          for (FACE* const face : facesOf(body))
                              Ko_PostProcessUtil(Ko_BodyTag::of(body)).correctLoopSense(face);
                      }};
Step const areas{"areas", [](BODY* body) { Ko_PostProcessUtil(Ko_BodyTag::of(body)).CorrectFaceAreaProblem(); }};
Step const containment{"containment", [](BODY* body) { Ko_PostProcessUtil(Ko_BodyTag::of(body)).fixFaceLoops(); }};
Step const loopRepair{"loop repair", [](BODY* body) { VORNTolmBodyLoopRepair(body).FixLoops(); }};
Step const poles{"poles", [](BODY* body) { Ko_PostProcessUtil(Ko_BodyTag::of(body)).splitEdgesAtPole(); }};
Step const apexes{"apexes",
                  [](BODY* body) { Ko_PostProcessUtil(Ko_BodyTag::of(body)).CheckAndFixNullEdgeAtApexProb(); }};
Step const allSteps[] = {faceSenses, loopSenses, areas, containment, loopRepair, poles, apexes};

TEST(LoopRepair, SoundBodiesStayAsTheyAre) { expectSoundBodiesUnchangedBy(allSteps); }

// One deliberate fault in a face. Each says by itself whether the face can have it.
struct Fault {
    char const* name;
    // Answers false when the face can't have the fault. By then the body may already be changed,
    // so the caller drops it and builds another.
    bool (*make)(FACE*);
    std::vector<Step const*> meant; // the steps that mend it on a plane face among others
};
Fault const faults[] = {
    {"turned face",
     [](FACE* face) {
         // Turns the sense alone and leaves the loops. The next fault turns both together, which
         // gives a face that is right by itself but looks against its neighbours.
         face->set_sense(!face->sense());
         return true;
     },
     {&faceSenses, &loopSenses, &containment, &loopRepair}},
    {"reversed face", [](FACE* face) { return api_reverse_face(face).ok(); }, {&loopRepair}},
    {"all loops reversed",
     [](FACE* face) {
         for (LOOP* const loop : detail::chain(face->loop())) reverse_loop(loop);
         return true;
     },
     {&faceSenses, &loopSenses, &loopRepair}},
    {"first loop reversed",
     [](FACE* face) {
         reverse_loop(face->loop());
         return face->loop()->next() != nullptr;
     },
     {&faceSenses, &loopSenses, &loopRepair}},
    {"second loop reversed",
     [](FACE* face) {
         reverse_loop(face->loop()->next());
         return face->loop()->next() != nullptr;
     },
     {&loopRepair}},
};

TEST(LoopRepair, PutsEveryFaceRight) {
    for (sample_body const& sample : bodiesOfFaces()) {
        double const area = areaOf(sample.make());
        // At most 20 faces of a sample are tried. Each fault gets a body of its own and finds face
        // i in it by index, so make() has to list the faces in the same order each time.
        std::size_t const count = std::min<std::size_t>(facesOf(sample.make()).size(), 20);
        for (std::size_t i = 0; i < count; ++i)
            for (Fault const& fault : faults) {
                SCOPED_TRACE(testing::Message() << sample.name << ", face " << i << ", " << fault.name);
                BODY* const body = sample.make();
                FACE* const face = facesOf(body)[i];
                if (!fault.make(face)) continue;
                if (flawsOf(body).empty()) continue; // it shows another part of a closed surface
                loopRepair.run(body);
                EXPECT_EQ(flawsOf(body), "");
                EXPECT_NEAR(areaOf(body), area, 1e-4 * area);
                std::string const mended = text_of(body);
                loopRepair.run(body);
                EXPECT_EQ(text_of(body), mended);
            }
    }
}

// The plane face with the most loops, when it has neighbours.
FACE* plateOf(BODY* body) {
    // Of plane faces with equally many loops the first is taken, and one without loops is passed
    // over, as count has to exceed most, which starts at 0. A body with a single face gives null,
    // as does one without a plane face.
    FACE* found = nullptr;
    std::size_t most = 0;
    for (FACE* const face : facesOf(body))
        if (std::size_t const count = detail::chain(face->loop()).size(); is_planar_face(face) && count > most) {
            found = face;
            most = count;
        }
    return facesOf(body).size() > 1 ? found : nullptr;
}

TEST(LoopRepair, EachFaultIsMendedByItsStepsAndLeftByTheOthers) {
    for (sample_body const& sample : bodiesOfFaces()) {
        BODY* const sound = sample.make();
        if (!plateOf(sound)) continue;
        double const area = areaOf(sound), volume = volumeOf(sound);
        // Each fault meets each step. Those it names must bring back a sound body of the old size;
        // the others must leave the text just as the fault made it.
        for (Fault const& fault : faults)
            for (Step const& step : allSteps) {
                SCOPED_TRACE(std::string(sample.name) + ", " + fault.name + ", " + step.name);
                BODY* const body = sample.make();
                if (!fault.make(plateOf(body))) continue;
                std::string const broken = text_of(body);
                step.run(body);
                // Compared by function, since meant points at the single steps while step refers
                // to a copy in allSteps, whose address is another one.
                if (std::ranges::none_of(fault.meant, [&](Step const* meant) { return meant->run == step.run; })) {
                    EXPECT_EQ(text_of(body), broken);
                    continue;
                }
                EXPECT_EQ(flawsOf(body), "");
                EXPECT_NEAR(areaOf(body), area, 1e-4 * area);
                EXPECT_NEAR(volumeOf(body), volume, 1e-4 * std::abs(volume));
            }
    }
}

// Axis-parallel squares in one plane, all told as loops of one face; they share the corners where they touch.
struct Square {
    double x, y, size;
    bool isReversed = false;
};

BODY* sheetOf(std::vector<Square> const& squares) {
    // Corners are shared when their coordinates are exactly equal. {0, 0, 2} and {2, 2, 3} both
    // reach (2, 2) and get one vertex there, while a square shifted by 0.00001 gets its own. Edges
    // are made anew for each square, even where two of them touch.
    std::map<std::pair<double, double>, VERTEX*> corners;
    std::vector<std::vector<detail::loop_side>> loops;
    std::vector<EDGE*> edges;
    for (auto const& [x, y, size, isReversed] : squares) {
        std::vector<VERTEX*> ends;
        // Counterclockwise, which is a border on a plane whose normal is +z; isReversed turns the
        // order and so tells a hole.
        for (auto const& [dx, dy] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}}) {
            VERTEX*& corner = corners[{x + dx * size, y + dy * size}];
            if (!corner) corner = vertex_at({x + dx * size, y + dy * size, 0});
            ends.push_back(corner);
        }
        if (isReversed) std::ranges::reverse(ends);
        loops.emplace_back();
        for (int i = 0; i < 4; ++i) {
            edges.push_back(line_between(ends[i], ends[(i + 1) % 4]));
            loops.back().push_back({edges.back(), 0});
        }
    }
    FACE* const face = make_face(plane({0, 0, 0}, QEBunit_vector(0, 0, 1)), loops);
    face->set_sides(1);
    settle_ends(edges);
    return make_body({face});
}

TEST(LoopRepair, TheOnlyFaceOfABodyIsSplitIntoBodies) {
    // The part with the first loop stays in the body, and new bodies follow in the order of their
    // peripheries. In the last case the island of 1 comes first, then 81 - 25 = 56, then the
    // square at 20. A hole told as a periphery is still taken off: 81 - 4 - 4 = 73.
    struct {
        char const* name;
        std::vector<Square> squares;
        std::vector<double> areas; // of the body and of the new ones
    } const cases[] = {
        {"periphery and hole", {{0, 0, 9}, {1, 1, 2, true}}, {77}},
        {"hole told as a periphery", {{0, 0, 9}, {1, 1, 2}, {4, 4, 2, true}}, {73}},
        {"the same, a hair over the border", {{0, 0, 9}, {7.00001, 1, 2}, {4, 4, 2, true}}, {73}},
        {"inside out, hole first", {{1, 1, 2}, {0, 0, 9, true}}, {77}},
        {"side by side", {{0, 0, 2}, {3, 0, 3}}, {4, 9}},
        {"side by side, one a hole", {{0, 0, 2}, {3, 0, 3, true}}, {4, 9}},
        {"touching at a corner", {{0, 0, 2}, {2, 2, 3}}, {4, 9}},
        {"island in a hole", {{3, 3, 1}, {0, 0, 9}, {2, 2, 5}, {20, 0, 1}}, {1, 56, 1}},
    };
    for (auto const& [name, squares, areas] : cases) {
        SCOPED_TRACE(name);
        BODY* const body = sheetOf(squares);
        // The sheet is made at z = 0, then moved and given attributes. Each new body has to take
        // over both, which the height of 7 and find_attrib show below.
        api_apply_transf(body, translate_transf({5, 6, 7}));
        decorate({body}, {.name = "sheet"});
        VORNTolmBodyLoopRepair repair(body);
        repair.FixLoops();
        std::vector<BODY*> parts{body};
        for (Ko_BodyTag* const made : repair.GetNewBodies()) parts.push_back(made->getDef());
        ASSERT_EQ(parts.size(), areas.size());
        for (std::size_t i = 0; i < parts.size(); ++i) {
            EXPECT_EQ(flawsOf(parts[i]), "");
            EXPECT_NEAR(areaOf(parts[i]), areas[i], 1e-9);
            EXPECT_EQ(boxOf(parts[i]).first.z, 7);
            EXPECT_TRUE(find_attrib(parts[i]));
        }
    }
}

// The land inside a groove lies in one plane with the rim, and both are told as one face.
TEST(LoopRepair, AFaceIsSplitRightlyWhicheverOfItsLoopsIsReversed) {
    // The plus turns a lambda into a plain function pointer, so that the three entries have one
    // type.
    for (auto* const repair :
         {+[](BODY* body) { VORNTolmBodyLoopRepair(body).FixLoops(); },
          +[](BODY* body) { ko_repair_loops(Ko_BodyTag::of(body)); }, &VORNStepTolmHealer::ko_repair_face_loops})
        for (int wrong = -1; wrong < 3; ++wrong) { // -1: none
            SCOPED_TRACE(wrong);
            // A disc of radius 9 and height 5 with a groove from radius 4 to 7, down to height 3.
            // At height 5 that leaves the land with one loop and the rim with two, so wrong runs
            // over three loops.
            BODY* const body = make_turned({{0, 0}, {9, 0}, {9, 5}, {7, 5}, {7, 3}, {4, 3}, {4, 5}, {0, 5}});
            double const area = areaOf(body), volume = volumeOf(body);
            std::vector<FACE*> tops;
            for (FACE* const face : facesOf(body))
                if (is_planar_face(face) && std::abs(get_face_box(face).low().z - 5) < 0.01) tops.push_back(face);
            ASSERT_EQ(tops.size(), 2);
            std::vector<LOOP*> loops = detail::chain(tops[0]->loop());
            for (LOOP* const loop : detail::chain(tops[1]->loop())) loops.push_back(loop);
            // The first face takes the three loops. The second would still list its own, so it is
            // emptied before it is taken out of the body.
            detail::set_parts(tops[0], loops);
            detail::set_parts(tops[1], std::vector<LOOP*>{});
            detail::detach_face(tops[1]);
            if (wrong >= 0) reverse_loop(loops[wrong]);
            repair(body);
            EXPECT_EQ(flawsOf(body), "");
            EXPECT_NEAR(areaOf(body), area, 1e-6 * area);
            EXPECT_NEAR(volumeOf(body), volume, 1e-6 * volume);
        }
}

// The rest of a ball or a ring would fit the same loops.
TEST(LoopRepair, APatchOfAClosedSurfaceKeepsItsHole) {
    sphere const ball({0, 0, 0}, 3.0);
    torus const tyre({0, 0, 0}, QEBunit_vector(0, 0, 1), 5, 2);
    for (surface const* const ground : {static_cast<surface const*>(&ball), static_cast<surface const*>(&tyre)})
        for (int reversed = 0; reversed < 4; ++reversed) {
            SCOPED_TRACE(testing::Message() << "reversed " << reversed);
            BODY* const body = make_sheet(*ground, QEBpar_box(QEBinterval(-1.0, 1.0), QEBinterval(1.0, 3.0)));
            BODY* const inner = make_sheet(*ground, QEBpar_box(QEBinterval(-0.5, 0.5), QEBinterval(1.5, 2.0)));
            // Measured before the faces are joined, while each still has its own border.
            double const area = areaOf(body) - areaOf(inner);
            std::vector<LOOP*> const loops = detail::chain(make_joined(first_face(body), first_face(inner))->loop());
            for (int i = 0; i < 2; ++i)
                if (reversed >> i & 1) reverse_loop(loops[i]);
            VORNTolmBodyLoopRepair repair(body);
            repair.FixLoops();
            EXPECT_EQ(repair.GetNewBodies().count(), 0);
            EXPECT_EQ(flawsOf(body), "");
            EXPECT_NEAR(areaOf(body), area, 1e-4 * area);
        }
}

// The two ends of a fork lie in one plane.
TEST(LoopRepair, ASplitOffFaceJoinsTheShell) {
    for (bool const isReversed : {false, true}) {
        BODY* const body = make_plate({{0, 0}, {9, 0}, {9, 9}, {6, 9}, {6, 3}, {3, 3}, {3, 9}, {0, 9}}, 2);
        double const area = areaOf(body), volume = volumeOf(body);
        std::vector<FACE*> ends;
        for (FACE* const face : facesOf(body))
            if (boxOf(face).first.y == 9) ends.push_back(face);
        ASSERT_EQ(ends.size(), 2u);
        // Just one end is coloured. Joined, the plate has 9 faces; the one split off again makes
        // it 10, comes last in the list and must have an attribute, too.
        decorate({ends[0]}, {.colour = rgb_color(1, 0, 0)});
        FACE* const joined = make_joined(ends[0], ends[1]);
        if (isReversed) reverse_loop(joined->loop());
        loopRepair.run(body);
        EXPECT_EQ(flawsOf(body), "");
        EXPECT_EQ(facesOf(body).size(), 10u);
        EXPECT_TRUE(find_attrib(facesOf(body).back()));
        EXPECT_NEAR(areaOf(body), area, 1e-9);
        EXPECT_NEAR(volumeOf(body), volume, 1e-9);
    }
}

// A band without a seam has a loop at either end.
TEST(LoopRepair, RingsBoundTheBandBetweenThem) {
    for (int reversed = 0; reversed < 4; ++reversed) {
        BODY* const body = make_drilled_block({0, 0, 0}, {10, 10, 4}, 2);
        double const area = areaOf(body);
        // The wall of the hole is the last face of the block. Without its seam it has two rings as
        // loops, and bits 0 and 1 say which of them are reversed.
        FACE* const wall = facesOf(body).back();
        ASSERT_TRUE(make_seamless(wall));
        ASSERT_EQ(flawsOf(body), "");
        if (reversed & 1) reverse_loop(wall->loop());
        if (reversed & 2) reverse_loop(wall->loop()->next());
        loopRepair.run(body);
        EXPECT_EQ(flawsOf(body), "");
        EXPECT_NEAR(areaOf(body), area, 1e-6);
    }
}

// Traces that lie mirrored make a face inside out whose loops are right.
TEST(LoopRepair, MirroredTracesAreMadeAnew) {
    BODY* const body = make_patch();
    double const area = areaOf(body);
    FACE* const face = first_face(body);
    surface const& ground = *detail::surface_of(face);
    QEBinterval const width = ground.param_range_u();
    for (COEDGE* const coedge : detail::ring(face->loop())) {
        pcurve const trace = coedge->geometry()->equation();
        QEBinterval const range = detail::coedge_range(coedge);
        QEBpar_pos ends[] = {trace.eval_position(range.low()), trace.eval_position(range.high())};
        // u is mirrored about the middle of the surface's range: in a range from 0 to 1, 0.2
        // becomes 0.8. The new trace keeps the parameter range of its coedge, and the curve of the
        // edge isn't touched. In u and v the loop then runs the other way round, which is why the
        // area comes out negative.
        for (QEBpar_pos& end : ends) end.u = width.low() + width.high() - end.u;
        coedge->set_geometry(detail::straight_pcurve(ground, ends[0], ends[1], range));
    }
    ASSERT_LT(areaOf(face), 0.0);
    areas.run(body);
    EXPECT_EQ(flawsOf(body), "");
    EXPECT_NEAR(areaOf(body), area, 1e-6 * area);
}

TEST(LoopRepair, FacesThatCannotBeJudgedStay) {
    // Three faces that give no ground for a judgement: one of a cube that has lost its surface,
    // one with neither surface nor loop, and a plane without loops.
    BODY* const unseen = make_cube();
    first_face(unseen)->set_geometry(nullptr);
    expectUnchangedBy(allSteps, unseen);
    expectUnchangedBy(allSteps, make_body({new FACE(nullptr, nullptr, nullptr, 0)}));
    expectUnchangedBy(allSteps, make_body({make_face(plane({0, 0, 0}, QEBunit_vector(0, 0, 1)), {})}));
}

// The rim of each half of a ball leads over both poles, and begins so far from one of them.
TEST(LoopRepair, EdgesAreSplitAtThePolesBetweenTheirEnds) {
    // The rim starts at the given angle from a pole of a ball of radius 2. From 1.0 it meets both
    // poles on its way and becomes three edges; from 0 it starts in one and is cut at the other,
    // which makes two. At 1e-4 the start is 2e-4 away, which still makes three, unless the start
    // vertex has a tolerance of 5e-4 and so covers the pole.
    struct {
        double angle, tolerance;
        int edges;
    } const cases[] = {{1.0, 0, 3}, {0, 0, 2}, {1e-4, 0, 3}, {1e-4, 5e-4, 2}};
    for (auto const& [angle, tolerance, edges] : cases) {
        SCOPED_TRACE(testing::Message() << angle << " from the pole, tolerance " << tolerance);
        sphere const ball({0, 0, 0}, 2.0);
        QEBvector const out(2 * std::sin(angle), 0, 2 * std::cos(angle));
        EDGE* const rim = make_circle({0, 0, 0}, QEBunit_vector(0, 1, 0), out);
        if (tolerance > 0) detail::replace(rim->start(), new TVERTEX(rim->start()->geometry(), tolerance));
        // The halves use one rim in opposite senses, so together they are the whole ball, with an
        // area of 4 pi 2^2 = 16 pi.
        BODY* const body = make_body({make_face(ball, {{{rim, 0}}}), make_face(ball, {{{rim, 1}}})});
        poles.run(body);
        EXPECT_EQ(flawsOf(body), "");
        EXPECT_EQ(edgesOf(body).count(), edges);
        EXPECT_NEAR(areaOf(body), 16 * std::numbers::pi, 1e-3);
        std::string const split = text_of(body);
        poles.run(body);
        EXPECT_EQ(text_of(body), split);
    }
}

// Its edges end at the apex in a short one, whose curve is only near where two faces meet.
TEST(LoopRepair, ShortEdgesAtAnApexGoOrGetExactCurves) {
    Step const ofStepSources{"loops of STEP sources", VORNStepTolmHealer::ko_repair_face_loops};
    for (auto const& [length, step] :
         {std::pair(0.0, apexes), {5e-6, apexes}, {0.0, ofStepSources}, {5e-6, ofStepSources}}) {
        SCOPED_TRACE(testing::Message() << length << ", " << step.name);
        BODY* const body = make_frustum({0, 0, 0}, {0, 0, 5}, 2, 0);
        double const area = areaOf(body);
        int const edges = edgesOf(body).count();
        FACE* const mantle = first_face(body);
        if (length == 0.0) {
            make_apex_edge(mantle);
        } else {
            EDGE* const seam = mantle->loop()->start()->next()->edge();
            // The parameter from which a piece of the given length is left up to the end. The
            // ratio of the seam's range to its length turns the length into parameters; the seam
            // of a cone is straight, so one ratio does for all of it.
            double const at = seam->end_param() - length * seam->param_range().length() / seam->length();
            EDGE* const tip = sg_split_edge_at_vertex(seam, detail::vertex_for(seam, at), at);
            double fit = 0.0;
            QEBinterval const range = tip->param_range();
            bs3_curve_def* const line =
                bs3_curve_make_cur(*detail::shape_of(tip), range.low(), range.high(), QEBresabs, fit);
            surface const& ground = *detail::surface_of(mantle);
            // The tip gets its spline as the intersection of the cone with itself. Its range was
            // read from the old curve and is set again for the new one.
            tip->set_geometry(make_curve(intcurve(new int_int_cur(line, 0.0, ground, ground))));
            tip->set_param_range(range);
        }
        // The fault has to be there before the step, or its absence afterwards would prove
        // nothing. The check returns a list that the caller has to delete.
        ASSERT_TRUE(std::unique_ptr<insanity_list>(sg_check_conical_face(mantle)));
        step.run(body);
        EXPECT_FALSE(std::unique_ptr<insanity_list>(sg_check_conical_face(mantle)));
        EXPECT_EQ(flawsOf(body), "");
        // The edge without length goes, which gives the count from before it was made. The one of
        // 5e-6 stays as a piece of the seam and adds one.
        EXPECT_EQ(edgesOf(body).count(), edges + (length > 0.0));
        EXPECT_NEAR(areaOf(body), area, 1e-6);
    }
}

// However many faces of a sheet are turned, all look the same way afterwards: that of most of them.
TEST(LoopRepair, FacesOfOneSheetAgree) {
    int constexpr count = 400;
    for (int const share : {2, 3, 7, 50}) {
        BODY* const body = make_grid(count);
        std::string const sound = text_of(body);
        std::vector<FACE*> const faces = facesOf(body);
        for (int i = 0; i < count; ++i)
            if (i % share == 1) api_reverse_face(faces[i]);
        loopRepair.run(body);
        EXPECT_EQ(flawsOf(body), "");
        // With a share of 2, half of the 400 faces are turned, so neither way has a majority and
        // it is enough that they agree. For 3, 7 and 50 the turned ones are 133, 57 and 8, so the
        // old text must come back.
        EXPECT_TRUE(share == 2 || text_of(body) == sound);
    }
}

TEST(LoopRepair, AFaceIsLeftAsSoonAsItIsSound) {
    for (bool const isSound :
         {false, true}) { // one that is looks against its neighbours, which is none of its business
        BODY* const body = make_cube();
        std::string text = text_of(body);
        FACE* const face = first_face(body);
        if (isSound) {
            // Sense and loops turn together, so the face is sound by itself and its new text must
            // stay. In the other branch only the sense turns, and the first text must return.
            api_reverse_face(face);
            text = text_of(body);
        } else {
            face->set_sense(!face->sense());
        }
        EXPECT_TRUE(VORNTolmFaceLoopRepair(face, true).FixLoops());
        EXPECT_EQ(text_of(body), text);
    }
}

// They have boxes of their own, and no vertex names more edges than before.
TEST(LoopRepair, PartsKeepNothingOfTheWhole) {
    BODY* const sheet = sheetOf({{0, 0, 2}, {3, 0, 3}});
    // The box is asked for before the split, so that one kept from the whole would show. The body
    // keeps the first square, which ends at x = 2.
    EXPECT_NEAR(boxOf(sheet).second.x, 6, 1e-3);
    loopRepair.run(sheet);
    EXPECT_NEAR(boxOf(sheet).second.x, 2, 1e-3);

    BODY* const fork = make_plate({{0, 0}, {9, 0}, {9, 9}, {6, 9}, {6, 3}, {3, 3}, {3, 9}, {0, 9}}, 2);
    std::vector<FACE*> ends;
    for (FACE* const face : facesOf(fork))
        if (boxOf(face).first.y == 9) ends.push_back(face);
    COEDGE* const side = make_joined(ends[0], ends[1])->loop()->start();
    // The corner is made to name more edges than one; edge(1) is the second of them. After the
    // split it must be back to a single one.
    for (EDGE* const edge : detail::edges_at(side->start())) side->start()->add_edge(edge);
    ASSERT_TRUE(side->start()->edge(1));
    loopRepair.run(fork);
    EXPECT_FALSE(side->start()->edge(1));
}

// A part that found no body would be lost.
TEST(LoopRepair, AFaceStaysWholeUnlessAllItsPartsFindBodies) {
    BODY* const body = sheetOf({{0, 0, 2}, {3, 0, 3}, {7, 0, 1}});
    std::string const told = text_of(body);
    kernel_test_plan plan;
    // Three squares need two new bodies, and the second unhooking fails. What was done for the
    // first has to be taken back, too.
    plan.fail("api_unhook_face", 1, 2);
    VORNTolmBodyLoopRepair repair(body);
    repair.FixLoops();
    EXPECT_EQ(repair.GetNewBodies().count(), 0);
    EXPECT_EQ(text_of(body), told);
}

// A loop that runs back over itself bounds no face of its own.
TEST(LoopRepair, AFaceIsOnlySplitIntoSoundOnes) {
    std::vector<QEBposition> const square{{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}},
        line{{5, 0, 0}, {6, 0, 0}, {7, 0, 0}, {6, 0, 0}};
    // The corners of line are at 5, 6, 7 and 6 again, so its four edges go out and back over the
    // same two stretches and enclose nothing. Both orders are tried, as the part with the first
    // loop is the one that would stay in the body.
    for (auto const& outlines : {std::vector{square, line}, {line, square}}) {
        std::vector<std::vector<detail::loop_side>> loops;
        std::vector<EDGE*> edges;
        for (std::vector<QEBposition> const& corners : outlines) {
            std::vector<VERTEX*> ends;
            for (QEBposition const& corner : corners) ends.push_back(vertex_at(corner));
            loops.emplace_back();
            for (int i = 0; i < 4; ++i) {
                edges.push_back(line_between(ends[i], ends[(i + 1) % 4]));
                loops.back().push_back({edges.back(), 0});
            }
        }
        BODY* const body = make_body({make_face(plane({0, 0, 0}, QEBunit_vector(0, 0, 1)), loops)});
        settle_ends(edges);
        std::string const told = text_of(body);
        VORNTolmBodyLoopRepair repair(body);
        repair.FixLoops();
        EXPECT_EQ(repair.GetNewBodies().count(), 0);
        EXPECT_EQ(text_of(body), told);
    }
}

} // namespace
