/*
 * Damages the loops of bodies by turning faces, reversing loops or removing seams, then runs the
 * loop repair and compares flaws, area and volume with the sound body. Ko_RepairLoops settles its
 * preconditions when it is made, classify sorts the faces into a Ko_FaceRepairInput, and repair
 * works from that same input. Many tests run the repair once more through allSteps, since a mended
 * body must not change again. The last ones stop after classify or look at the preconditions
 * alone.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "for_siblings/ko_facerepairinput.h"
#include "for_siblings/ko_repairloops.h"
#include "model/ko_bodytag.h"
#include "model/ko_facetag.h"
#include "model/ko_looptag.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tolerance.h"
#include "tests/cleanup/repair_steps.h"
#include "tests/support/body_variants.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/default_options.h"
#include "tests/support/real_parts.h"
#include "tests/support/shaping.h"
#include "tests/support/soundness.h"
#include "tests/support/stray_geometry.h"
#include "tests/support/structure.h"

namespace {

// False means that the preconditions failed and neither classify nor repair was run.
bool repairLoops(BODY* body) {
    Ko_RepairLoops driver(Ko_BodyTag::of(body));
    if (!driver.preconditionsMet) return false;
    Ko_FaceRepairInput input;
    driver.classify(input);
    driver.repair(input);
    return true;
}

// The result is dropped here, so a refused body passes as unchanged. Tests that need the repair to
// have run check repairLoops themselves.
Step const allSteps[] = {{"loop repair by agents", [](BODY* body) { repairLoops(body); }}};

TEST(LoopAgents, SoundBodiesStayAsTheyAre) {
    expectSoundBodiesUnchangedBy(allSteps);
    forEachBody(furtherBodies, [](BODY* body) { expectUnchangedBy(allSteps, body); });
}

// One at a time, then all those with holes.
TEST(LoopAgents, TurnedFacesAreTurnedBack) {
    for (sample_body const& sample : bodiesOfFaces()) {
        BODY* const sound = sample.make();
        double const area = areaOf(sound), volume = volumeOf(sound);
        std::size_t const count = facesOf(sound).size();
        // The round with i == count turns all faces with holes at once. Bodies of more than 20
        // faces don't get that far.
        for (std::size_t i = 0; i <= std::min<std::size_t>(count, 20); ++i) {
            SCOPED_TRACE(testing::Message() << sample.name << ", face " << i);
            BODY* const body = sample.make();
            std::vector<FACE*> turned;
            for (FACE* const face : facesOf(body))
                if (i == count ? face->loop()->next() != nullptr : face == facesOf(body)[i]) turned.push_back(face);
            for (FACE* const face : turned) face->set_sense(!face->sense());
            // Without flaws there is nothing to mend. When half of the faces or more are turned,
            // as with three of six, the turned ones are no longer a minority, and nothing tells
            // which side was right.
            if (flawsOf(body).empty() || (i == count && 2 * turned.size() >= count)) continue;
            ASSERT_TRUE(repairLoops(body));
            EXPECT_EQ(flawsOf(body), "");
            EXPECT_NEAR(areaOf(body), area, 1e-4 * area);
            EXPECT_NEAR(volumeOf(body), volume, 1e-4 * std::abs(volume));
        }
    }
}

QEBunit_vector const up(0, 0, 1);
plane const flat({0, 0, 0}, up);
// With radius 1 an angle equals its arc length, so a square covers the same area here as on the
// plane, and the expected areas hold for both.
cone const tube(ellipse({0, 0, 0}, up, {1, 0, 0}, 1.0), 0.0, 1.0);

TEST(LoopAgents, AFreeFaceGetsItsLoopsRight) {
    // Areas follow from the squares: a side of 2 with a hole of 1 leaves 4 - 1 = 3. The islands
    // give 9 - 4 = 5 for the outer ring, 0.25 for the small square and 1 - 0.25 = 0.75 for the one
    // with a hole of its own. The second row ends at 2.00001, just past the border at 2, and must
    // still be taken for a hole.
    struct {
        char const* name;
        std::vector<uv_square> squares;
        std::vector<double> areas; // of the face and of those split off it
    } const cases[] = {
        {"hole told as a periphery", {{0, 0, 2}, {0.5, 0.5, 1}}, {3}},
        {"the same, a hair over the border", {{0, 0, 2}, {1.00001, 0.5, 1}}, {3}},
        {"both reversed", {{0, 0, 2, true}, {0.5, 0.5, 1}}, {3}},
        {"periphery told as a hole", {{0, 0, 2, true}, {0.5, 0.5, 1, true}}, {3}},
        {"side by side", {{0, 0, 2}, {0.5, 0.5, 1, true}, {0, 3, 1}, {0, 4.5, 0.5}}, {3, 1, 0.25}},
        {"side by side, one reversed", {{0, 0, 2}, {0, 3, 1, true}}, {4, 1}},
        {"islands",
         {{0, 0, 3}, {0.5, 0.5, 2, true}, {0.6, 0.6, 0.5}, {1.2, 1.2, 1}, {1.4, 1.4, 0.5, true}},
         {5, 0.25, 0.75}},
    };
    for (auto const& [name, squares, areas] : cases)
        for (surface const* const ground : {static_cast<surface const*>(&flat), static_cast<surface const*>(&tube)}) {
            SCOPED_TRACE(testing::Message() << name << (is_plane(ground) ? ", flat" : ", on a cylinder"));
            FACE* const face = make_squares(*ground, squares);
            face->set_sides(1);
            BODY* const body = make_body({face});
            ASSERT_TRUE(repairLoops(body));
            EXPECT_EQ(flawsOf(body), "");
            std::vector<FACE*> const faces = facesOf(body);
            // The count is asserted first, because the loop below indexes areas by face. The face
            // itself comes first and those split off follow in the order of the table.
            ASSERT_EQ(faces.size(), areas.size());
            for (std::size_t i = 0; i < faces.size(); ++i) EXPECT_NEAR(areaOf(faces[i]), areas[i], 1e-6);
            expectUnchangedBy(allSteps, body);
        }
}

// Faces without a seam to remove are passed over, so the result of make_seamless isn't needed.
BODY* withoutSeams(BODY* body) {
    for (FACE* const face : facesOf(body)) make_seamless(face);
    return body;
}

// Where edges connect them, loops are reversed together or not at all.
TEST(LoopAgents, ConnectedLoopsAreReversedTogether) {
    for (sample_body const& sample : bodiesOfFaces())
        for (bool const hasSeams : {true, false}) {
            // Measured on fresh bodies with their seams, so the bands are held to the same values.
            double const area = areaOf(sample.make()), volume = volumeOf(sample.make());
            std::size_t const count = facesOf(sample.make()).size();
            for (std::size_t i = 0; i < std::min<std::size_t>(count, 20); ++i) {
                SCOPED_TRACE(testing::Message() << sample.name << (hasSeams ? "" : " of bands") << ", from face " << i);
                BODY* const body = hasSeams ? sample.make() : withoutSeams(sample.make());
                LOOP* const hole = facesOf(body)[i]->loop()->next();
                if (!hole) continue;
                // Reversing only one of the connected loops would make two faces run along a
                // shared edge the same way, which is a different flaw from the one meant here.
                for (Ko_LoopTag* const loop : Ko_RepairLoopReversals(nullptr).fetchConnectedLoops(Ko_LoopTag::of(hole)))
                    loop->reverse();
                // Reversing the whole group may leave a body without flaws, and then there is
                // nothing to mend.
                if (flawsOf(body).empty()) continue;
                ASSERT_TRUE(repairLoops(body));
                EXPECT_EQ(flawsOf(body), "");
                EXPECT_NEAR(areaOf(body), area, 1e-4 * area);
                EXPECT_NEAR(volumeOf(body), volume, 1e-4 * std::abs(volume));
            }
        }
}

// Any three faces of a drilled plate, also the two pierced ones with a bore between them.
TEST(LoopAgents, BandsTellWhichFacesAreTurned) {
    // Made anew for each round, since the repair changes the body.
    auto const make = [] {
        return withoutSeams(
            make_plate({{0, 0}, {40, 0}, {40, 40}, {0, 40}}, 5, {{10, 10, 3}, {30, 10, 3}, {20, 30, 3}}));
    };
    double const volume = volumeOf(make());
    std::size_t const count = facesOf(make()).size();
    // With i > j > k each set of three comes up once. Four sides, two pierced faces and three
    // bores make nine faces and so 84 sets, each with three turned against six.
    for (std::size_t i = 0; i < count; ++i)
        for (std::size_t j = 0; j < i; ++j)
            for (std::size_t k = 0; k < j; ++k) {
                SCOPED_TRACE(testing::Message() << "faces " << i << ", " << j << " and " << k);
                BODY* const body = make();
                std::vector<FACE*> const faces = facesOf(body);
                for (std::size_t const turned : {i, j, k}) faces[turned]->set_sense(!faces[turned]->sense());
                ASSERT_TRUE(repairLoops(body));
                EXPECT_EQ(flawsOf(body), "");
                EXPECT_NEAR(volumeOf(body), volume, 1e-6);
            }
}

TEST(LoopAgents, BandsGetASeam) {
    for (sample_body const& sample : bodiesOfFaces()) {
        SCOPED_TRACE(sample.name);
        BODY* const body = sample.make();
        double const area = areaOf(body), volume = volumeOf(body);
        // Counted while the seams are still there. The repair has to put back as many edges as
        // were removed, no more.
        int const edges = edgesOf(body).count();
        bool isSeamless = false;
        // The |= calls make_seamless for each face; a short-circuiting || would stop at the first
        // success.
        for (FACE* const face : facesOf(body)) isSeamless |= make_seamless(face) != nullptr;
        if (!isSeamless) continue;
        // A band without a seam is no flaw in itself, so any flaw found after the repair comes
        // from the repair.
        ASSERT_EQ(flawsOf(body), "");
        ASSERT_TRUE(repairLoops(body));
        EXPECT_EQ(flawsOf(body), "");
        EXPECT_EQ(edgesOf(body).count(), edges);
        EXPECT_NEAR(areaOf(body), area, 1e-4 * area);
        EXPECT_NEAR(volumeOf(body), volume, 1e-4 * std::abs(volume));
        expectUnchangedBy(allSteps, body);
    }
}

// Whichever of its rings is reversed, and on a torus whichever way they go round. There both run along one edge, so
// only both can be reversed.
TEST(LoopAgents, FreeBandsAreMendedFirst) {
    // Kinds 0 and 1 are a torus without one or the other of its two edges, kind 2 a tube between
    // two circles. The bits of reversed stand for the two loops. A step of 3 tries only none and
    // both on the torus, a step of 1 all four combinations on the tube.
    for (int kind = 0; kind < 3; ++kind)
        for (int reversed = 0; reversed < 4; reversed += kind == 2 ? 1 : 3) {
            SCOPED_TRACE(testing::Message() << "kind " << kind << ", reversed " << reversed);
            // The circles start a quarter turn apart, so a seam can't just join their vertices
            // along a straight line of the tube.
            BODY* const body = kind == 2 ? make_body({make_face(tube, {{{make_circle({0, 0, 0}, up, {1, 0, 0}), 0}},
                                                                       {{make_circle({0, 0, 3}, up, {0, 1, 0}), 1}}})})
                                         : make_torus({0, 0, 0}, up, 5, 2);
            FACE* const face = first_face(body);
            if (kind < 2) detail::drop_edge(static_cast<EDGE*>(edgesOf(body)[kind]));
            face->set_sides(1);
            // Taken after the edge was dropped but before any loop is reversed, when the area is
            // still that of the sound face.
            double const area = areaOf(body);
            ASSERT_EQ(flawsOf(body), "");
            if (reversed & 1) reverse_loop(face->loop());
            if (reversed & 2) reverse_loop(face->loop()->next());
            ASSERT_TRUE(repairLoops(body));
            EXPECT_EQ(flawsOf(body), "");
            // The new seam joins the two rings into one loop.
            EXPECT_FALSE(face->loop()->next());
            EXPECT_NEAR(areaOf(body), area, 1e-6);
        }
}

// Wherever its rings begin, and whichever way the traces on a B-spline face ran round it.
TEST(LoopAgents, BandsOfSplinesGetTracesThatHangTogether) {
    // Both values are the angles, in radians, at which the rings start, so the nine pairs include
    // equal starts and starts far apart.
    for (double const from : {0.0, 1.0, 4.0})
        for (double const to : {0.0, 2.0, 5.0}) {
            SCOPED_TRACE(testing::Message() << "from " << from << " to " << to);
            BODY* const body =
                make_body({make_face(tube, {{{make_circle({0, 0, 0}, up, {std::cos(from), std::sin(from), 0}), 0}},
                                            {{make_circle({0, 0, 3}, up, {std::cos(to), std::sin(to), 0}), 1}}})});
            first_face(body)->set_sides(1);
            make_cut(static_cast<EDGE*>(edgesOf(body)[0]));
            convert_to_spline(body);
            ASSERT_EQ(flawsOf(body), "");
            ASSERT_TRUE(repairLoops(body));
            EXPECT_EQ(flawsOf(body), "");
            EXPECT_FALSE(first_face(body)->loop()->next());
        }
    // Dropping one or the other edge leaves bands that are closed in different directions of the
    // torus.
    for (int const seam : {0, 1}) {
        BODY* const body = make_torus({0, 0, 0}, up, 5, 2);
        detail::drop_edge(static_cast<EDGE*>(edgesOf(body)[seam]));
        convert_to_spline(body);
        ASSERT_TRUE(repairLoops(body));
        EXPECT_EQ(flawsOf(body), "");
    }
}

// Three rings round a bore can't be sorted; the plane faces beside it are mended all the same.
TEST(LoopAgents, AFaceThatCannotBeSortedStopsNothing) {
    BODY* const body = make_drilled_block({0, 0, 0}, {10, 10, 10}, 2);
    std::vector<FACE*> pierced;
    FACE* bore = nullptr;
    // The two pierced faces have a second loop from the start. Only the bore has a seam to lose,
    // which leaves it two rings.
    for (FACE* const face : facesOf(body)) {
        if (face->loop()->next()) pierced.push_back(face);
        if (make_seamless(face)) bore = face;
    }
    ASSERT_EQ(pierced.size(), 2u);
    ASSERT_TRUE(bore);
    std::vector<LOOP*> rings = detail::chain(bore->loop());
    // A third circle of radius 2 halfway up the bore makes its rings impossible to pair.
    rings.push_back(detail::make_loop({{make_circle({5, 5, 5}, up, {2, 0, 0}), 0}}));
    detail::set_parts(bore, rings);
    for (FACE* const face : pierced) face->set_sense(!face->sense());
    ASSERT_TRUE(repairLoops(body));
    // Each pierced face is 10 by 10 less a hole of radius 2, so 100 - 4 pi or about 87.43. A face
    // still turned would not give that.
    for (FACE* const face : pierced) EXPECT_NEAR(areaOf(face), 100 - 4 * std::numbers::pi, 1e-9);
}

// The two ends of a fork lie in one plane.
TEST(LoopAgents, ASplitOffFaceJoinsTheShell) {
    BODY* const body = make_plate({{0, 0}, {9, 0}, {9, 9}, {6, 9}, {6, 3}, {3, 3}, {3, 9}, {0, 9}}, 2);
    double const volume = volumeOf(body);
    std::vector<FACE*> ends;
    // The lowest y of the box is 9, the outermost y of the outline, so the whole face lies in that
    // plane.
    for (FACE* const face : facesOf(body))
        if (boxOf(face).first.y == 9) ends.push_back(face);
    ASSERT_EQ(ends.size(), 2u);
    // Now one face has two peripheries side by side, and the next line turns it as well, so the
    // repair has to reverse it and split it.
    FACE* const joined = make_joined(ends[0], ends[1]);
    joined->set_sense(!joined->sense());
    ASSERT_TRUE(repairLoops(body));
    EXPECT_EQ(flawsOf(body), "");
    // Eight sides, a top and a bottom. Joining the ends left nine faces, and the split brings back
    // the tenth.
    EXPECT_EQ(facesOf(body).size(), 10u);
    EXPECT_NEAR(volumeOf(body), volume, 1e-9);
}

// A reversed loop bounds the rest of the sphere, which is a sound face as well.
TEST(LoopAgents, SphericalFacesAreDividedWhereTheyLieAcrossTheSeam) {
    // The seam lies at v = pi. A square from 2.6 to 3.6 reaches across it, as does one from -3.6
    // to -2.6, and is divided in two, while one from 0 to 1 stays whole. The holes stay whole in
    // either place.
    struct {
        uv_square square;
        std::size_t faces;
    } const cases[] = {{{-0.5, 2.6, 1}, 2},
                       {{-0.5, -3.6, 1}, 2},
                       {{-0.5, 0, 1}, 1},
                       {{-0.5, 2.6, 1, true}, 1},
                       {{-0.5, 0, 1, true}, 1}};
    for (auto const& [square, faces] : cases) {
        SCOPED_TRACE(testing::Message() << "from " << square.v << (square.is_hole ? ", a hole" : ""));
        FACE* const face = make_squares(sphere({0, 0, 0}, 2), {square});
        face->set_sides(1);
        BODY* const body = make_body({face});
        double const area = areaOf(body);
        ASSERT_TRUE(repairLoops(body));
        EXPECT_EQ(flawsOf(body), "");
        EXPECT_EQ(facesOf(body).size(), faces);
        EXPECT_NEAR(areaOf(body), area, 1e-6);
        expectUnchangedBy(allSteps, body);
    }
}

// The corner of a rounded block, an eighth of a sphere that ends at its seam. Its edges lie beside it, as in files.
TEST(LoopAgents, ACornerPatchIsNotTakenForTheRestOfItsSphere) {
    // An eighth of the sphere is 4 pi r^2 / 8 = 2 pi, about 6.28. Taken for the rest of the
    // sphere, the patch would have about 43.98.
    double const radius = 2, area = std::numbers::pi / 2 * radius * radius;
    for (double const above : {1.0, -1.0})
        for (double const beside : {1.0, -1.0})
            for (int trial = 0; trial < 8; ++trial) {
                SCOPED_TRACE(testing::Message() << above << ", " << beside << ", trial " << trial);
                // The first corner lies on the seam, on the negative x axis. The signs of the
                // other two choose one of the four octants that touch it.
                QEBvector const corners[] = {{-radius, 0, 0}, {0, beside * radius, 0}, {0, 0, above * radius}};
                VERTEX* vertices[3];
                for (int i : {0, 1, 2}) vertices[i] = vertex_at(QEBposition() + corners[i]);
                std::vector<detail::loop_side> ring;
                for (int i : {0, 1, 2}) {
                    QEBvector const &from = corners[i], &to = corners[(i + 1) % 3];
                    // The cross product of the two corners is the arc's axis, so it starts at from
                    // and reaches to after a quarter turn.
                    ellipse const arc({0, 0, 0}, normalise(from * to), from, 1.0);
                    EDGE* const edge = new EDGE(vertices[i], vertices[(i + 1) % 3], make_curve(arc), 0, 9,
                                                QEBinterval(0.0, std::numbers::pi / 2));
                    ring.push_back({edge, 0});
                }
                if (above * beside > 0) { // seen from outside it runs clockwise
                    // Order and sense change together: with only one of them changed the edges
                    // would no longer follow one another round the ring.
                    std::reverse(ring.begin(), ring.end());
                    for (detail::loop_side& side : ring) side.sense = 1;
                }
                FACE* const face = make_face(sphere({0, 0, 0}, radius), {ring});
                face->set_sides(1);
                BODY* const body = make_body({face});
                ASSERT_NEAR(areaOf(body), area, 1e-6);
                // The directions come from sines of a running number, so they vary between edges
                // and trials but are the same in each run.
                double turn = 3 * trial;
                for (ENTITY* const edge : edgesOf(body)) {
                    ++turn;
                    // The curve is moved by at most about 0.0035 and so leaves the sphere. The
                    // edge then has to become a tolerant one for the body to hold together.
                    move_curve(static_cast<EDGE*>(edge),
                               QEBvector(std::sin(turn), std::cos(2 * turn), std::sin(3 * turn)) * 0.002);
                    ASSERT_TRUE(api_replace_edge_with_tedge(static_cast<EDGE*>(edge)).ok());
                }
                ASSERT_TRUE(repairLoops(body));
                // The tolerance is wide because the moved edges change the area a little;
                // mistaking the patch for its complement would miss by far more.
                EXPECT_NEAR(areaOf(body), area, 0.02);
            }
}

// There loops side by side may bound patches or the rest of the surface.
TEST(LoopAgents, SeveralLoopsOnAClosedSurfaceStay) {
    sphere const ball({0, 0, 0}, 2);
    torus const tyre({0, 0, 0}, up, 5, 2);
    // The two bits of holes turn each loop on its own, and each of the four combinations has to be
    // left alone.
    for (surface const* const ground : {static_cast<surface const*>(&ball), static_cast<surface const*>(&tyre)})
        for (int holes = 0; holes < 4; ++holes)
            expectUnchangedBy(
                allSteps,
                make_body({make_squares(*ground, {{0, 0, 1, (holes & 1) != 0}, {0, 1.5, 1, (holes & 2) != 0}})}));
}

// A B-spline counts as what it is closed like.
TEST(LoopAgents, FacesAreJudgedByTheirKindOfSurface) {
    struct {
        sample_body sample;
        Gk_SurfaceType3::Enum type;
    } const cases[] = {
        {{"cylinder",
          [] {
              return make_frustum({0, 0, 0}, {0, 0, 5}, 2, 2);
          }},
         Gk_SurfaceType3::Cylinder},
        {{"cone",
          [] {
              return make_frustum({0, 0, 0}, {0, 0, 5}, 2, 0);
          }},
         Gk_SurfaceType3::Cone},
        {{"sphere",
          [] {
              return make_sphere({0, 0, 0}, 2);
          }},
         Gk_SurfaceType3::Sphere},
        {{"torus",
          [] {
              return make_torus({0, 0, 0}, up, 5, 2);
          }},
         Gk_SurfaceType3::Torus},
        {{"block", make_cube}, Gk_SurfaceType3::Plane},
    };
    for (auto const& [sample, type] : cases)
        for (bool const asSplines : {false, true}) {
            SCOPED_TRACE(testing::Message() << sample.name << (asSplines ? " of splines" : ""));
            BODY* const body = sample.make();
            if (asSplines) convert_to_spline(body);
            Ko_FaceRepairInput input;
            // The driver is gone after this line; the input keeps what was found. Repair isn't
            // called, as only the sorting matters here.
            Ko_RepairLoops(Ko_BodyTag::of(body)).classify(input);
            // Sound faces must all count as good, also once they are splines.
            EXPECT_EQ(input.goodFaces.count(), int(facesOf(body).size()));
            EXPECT_EQ(input.fetchRegion(Ko_FaceTag::of(first_face(body)))->getSurfaceType(), type);
        }
}

TEST(LoopAgents, BodiesWithBrokenLoopsAreRefused) {
    // All three triangles run from point 0 to point 1, so as built they go along the shared edge
    // the same way.
    auto const fan = [] { // three faces at an edge
        std::vector<QEBposition> const points{{0, 0, 0}, {0, 0, 1}, {1, 0, 0}, {-1, 1, 0}, {-1, -1, 0}};
        return make_polyhedron(points, {{0, 1, 2}, {0, 1, 3}, {0, 1, 4}});
    };
    struct {
        char const* name;
        BODY* body;
        bool isAccepted;
    } const cases[] = {
        {"block", make_cube(), true},
        {"gap between two edges", make_cube(), false},
        {"reversed loop on shared edges", make_cube(), false},
        {"three that run the same way", fan(), false},
        {"one against two", fan(), true},
    };
    make_doubled_start(first_face(cases[1].body)->loop()->start()->edge(), {0, 0, 0});
    // In the block the reversed loop now runs along its edges the same way as its neighbours. In
    // the second fan one face now runs against the other two, and that is accepted.
    for (int const i : {2, 4}) reverse_loop(first_face(cases[i].body)->loop());
    for (auto const& [name, body, isAccepted] : cases) {
        SCOPED_TRACE(name);
        EXPECT_EQ(Ko_RepairLoops(Ko_BodyTag::of(body)).preconditionsMet, isAccepted);
    }
}

using LoopAgentsOptions = DefaultOptionsTest;

TEST_F(LoopAgentsOptions, FacesOfManyLoopsAreLeftOut) {
    for (int const limit : {16, 3}) {
        Ko_OptionDoc::_loopsRepairLimit->SetValue(limit);
        for (int const loops : {limit, limit + 1}) {
            // The inner squares lie in the big one but run as peripheries, so the face is bad
            // whenever it is judged. With 17 loops the last one ends at 33, well inside 40.
            std::vector<uv_square> squares{{0, 0, 40}};
            for (int i = 1; i < loops; ++i) squares.push_back({2.0 * i, 1, 1});
            FACE* const face = make_squares(flat, squares);
            Ko_FaceRepairInput input;
            Ko_RepairLoops(Ko_BodyTag::of(make_body({face}))).classify(input);
            // A face with as many loops as the limit is still judged and found bad. With one more
            // it is left out and so isn't among the bad ones.
            EXPECT_EQ(input.badFaces.count(), loops == limit);
            // A driver made for a single face goes by a bound of 16 whatever the option says: with
            // the limit at 3, four loops are still accepted.
            EXPECT_EQ(Ko_RepairLoops(Ko_FaceTag::of(face)).preconditionsMet, loops <= 16);
        }
    }
}

} // namespace
