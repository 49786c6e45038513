/*
 * Checks how the loops of a face are classified, counted and nested, and how its area and
 * parameter box follow from them. The numbers from get_loop_type are used throughout: 1 is an
 * outer border, 2 a hole and 4 a ring that runs round a closed surface. Many tests take a
 * ready-made body, change its seams, pcurves, senses or loops, and ask again. Others build many
 * loops on one plane and compare the nesting found from their polygons with the one known from the
 * construction. A table of spoiled faces holds loops that must be refused.
 */
#include <cmath>
#include <numbers>

#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/nesting.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/runtime/blocks.h"
#include "tests/platform/kernel/modelling/bodies.h"
#include "tests/support/body_variants.h"
#include "tests/support/shaping.h"
#include "tests/support/soundness.h"

namespace {

double constexpr pi = std::numbers::pi;

// Keeps the order of the face's chain, so results can be compared as lists; a face without loops
// gives an empty one.
std::vector<loop_type> types_of(FACE* face) {
    std::vector<loop_type> types;
    for (LOOP* loop : detail::chain(face->loop())) types.push_back(get_loop_type(loop));
    return types;
}

TEST(Loops, AFaceWithSeamsHasOnePeriphery) {
    for (sample_body const& each : sample_bodies())
        for (FACE* face : faces_of(each.make())) {
            std::vector<loop_type> const types = types_of(face);
            // Two loops here have to be one border followed by one hole. api_check_face_loops must
            // agree, with borders in counts[0] and holes in counts[1].
            bool const drilled = types.size() == 2;
            EXPECT_EQ(types, drilled ? std::vector<loop_type>({1, 2}) : std::vector<loop_type>{1}) << each.name;
            int counts[5] = {};
            EXPECT_TRUE(api_check_face_loops(face, counts).ok()) << each.name;
            EXPECT_EQ(counts[0], 1) << each.name;
            EXPECT_EQ(counts[1], drilled ? 1 : 0) << each.name;
        }
}

// Without their seams the same faces are bounded by rings, or by nothing at all.
struct ring_case {
    char const* sample;
    std::vector<loop_type> types;
    int rings; // as api_check_face_loops counts them, third
    QEBinterval u, v;
};

TEST(Loops, FacesWithoutSeams) {
    // On the sloping faces u runs along the slope, so its upper end is a hypotenuse: sqrt(26) from
    // 5 and 1, sqrt(40) from 6 and 2.
    double const slant = std::sqrt(26.0);
    std::vector<ring_case> const cases{{"cylinder", {4, 4}, 2, {0.0, 5.0}, {0.0, 2 * pi}},
                                       {"frustum", {4, 4}, 2, {0.0, slant}, {0.0, 2 * pi}},
                                       {"cone", {4}, 1, {0.0, std::sqrt(40.0)}, {0.0, 2 * pi}},
                                       {"sphere", {}, 0, {-pi / 2, pi / 2}, {-pi, pi}},
                                       {"torus", {}, 0, {0.0, 2 * pi}, {0.0, 2 * pi}}};
    for (ring_case const& each : cases) {
        FACE* const face = faces_of(sample(each.sample)).front();
        // Area and box are taken while the seams are still there, because drop_seams changes the
        // face in place and the answers without seams must match them.
        double const area = area_of(face);
        QEBpar_box seamed;
        ASSERT_TRUE(sg_get_face_par_box(face, seamed)) << each.sample;
        drop_seams(face);
        EXPECT_EQ(types_of(face), each.types) << each.sample;
        int counts[5] = {};
        EXPECT_TRUE(api_check_face_loops(face, counts).ok()) << each.sample;
        EXPECT_EQ(counts[2], each.rings) << each.sample;
        EXPECT_NEAR(area_of(face), area, 1e-3 * area) << each.sample;

        QEBpar_box const expected(each.u, each.v);
        QEBpar_box box;
        ASSERT_TRUE(sg_get_face_par_box(face, box)) << each.sample;
        // The box with seams and the one without are held against the same expected corners, so
        // they also agree with each other.
        for (QEBpar_box const& found : {seamed, box}) {
            EXPECT_LT((found.low() - expected.low()).len(), 1e-6) << each.sample;
            EXPECT_LT((found.high() - expected.high()).len(), 1e-6) << each.sample;
        }
    }
}

// As told with six digits. Cut to such a box, its surface would no longer close.
TEST(Loops, AFaceReachesAllRoundThoughItsRimsStopShortOfTheirTurn) {
    FACE* const face = faces_of(sample("cylinder")).front();
    drop_seams(face);
    convert_to_spline(face);
    for (LOOP* loop : detail::chain(face->loop())) {
        EDGE* const rim = loop->start()->edge();
        // The full turn is 6.283185..., so each rim now ends about 5.3e-6 before the point where
        // it started.
        rim->set_param_range(QEBinterval(rim->param_range().low(), rim->param_range().low() + 6.28318));
        // The old pcurve belongs to the longer range. It is taken away so that
        // sg_add_pcurves_to_entity works from the shortened rim.
        loop->start()->set_geometry(nullptr);
    }
    sg_add_pcurves_to_entity(face);
    QEBpar_box box;
    ASSERT_TRUE(sg_get_face_par_box(face, box));
    // Compared exactly, not nearly: the box has to take over the whole period of the surface, not
    // the 6.28318 of the rims.
    EXPECT_EQ(box.v_range(), face->geometry()->equation()->param_range_v());
}

// Here the edges keep their ranges and only the pcurves fall short. Scaling v by 6.28318 / turn
// leaves a side at v = 0 where it is and moves one at v = turn to 6.28318.
TEST(Loops, OrItsSeam) {
    FACE* const face = faces_of(sample("cylinder")).front();
    convert_to_spline(face);
    surface const& ground = *face->geometry()->equation();
    double const turn = ground.param_range_v().length();
    for (COEDGE* side : detail::ring(face->loop())) {
        QEBinterval const range = detail::coedge_range(side);
        pcurve const trace = side->geometry()->equation();
        auto const rounded = [&](double t) {
            QEBpar_pos const uv = trace.eval_position(t);
            return QEBpar_pos(uv.u, uv.v * 6.28318 / turn);
        };
        // The new line covers the same parameter range as the coedge, so a parameter on the edge
        // still leads to the matching place on the trace.
        side->set_geometry(detail::straight_pcurve(ground, rounded(range.low()), rounded(range.high()), range));
    }
    QEBpar_box box;
    ASSERT_TRUE(sg_get_face_par_box(face, box));
    EXPECT_EQ(box.v_range(), ground.param_range_v());
}

// Or go a little farther than round, where they overlap.
TEST(Loops, AHoleStaysInAFaceWhoseSeamsWereToldWithFewDigits) {
    // The factor 1 + off stretches or shrinks the outline about the origin. With off = 1e-6 a seam
    // at 2 * pi lands about 6.3e-6 beyond it while one at 0 stays, so opposite sides overlap; with
    // a negative off they leave a gap.
    for (double const off : {-1e-6, -2e-7, 0.0, 2e-7, 1e-6}) {
        FACE* const face = faces_of(withPCurves(make_torus({0, 0, 0}, {0, 0, 1}, 50, 20))).front();
        surface const& ground = *face->geometry()->equation();
        for (COEDGE* side : detail::ring(face->loop())) {
            QEBinterval const range = detail::coedge_range(side);
            pcurve const trace = side->geometry()->equation();
            auto const rounded = [&](double t) {
                QEBpar_pos const uv = trace.eval_position(t);
                return QEBpar_pos(uv.u * (1 + off), uv.v * (1 + off));
            };
            side->set_geometry(detail::straight_pcurve(ground, rounded(range.low()), rounded(range.high()), range));
        }
        FACE* const hole = make_squares(ground, {{5, 5, 1, true}});
        std::vector<LOOP*> const loops{face->loop(), hole->loop()};
        // The loop is taken from its first face before the torus gets it, so that it never belongs
        // to two faces. The list has to be read before that, as the hole's face is empty
        // afterwards.
        detail::set_parts(hole, std::vector<LOOP*>());
        detail::set_parts(face, loops);
        int counts[5];
        EXPECT_TRUE(api_check_face_loops(face, counts).ok()) << off;
        // A depth of 1 means that just one loop, the outline of the torus, lies round the hole.
        EXPECT_EQ(detail::nesting_of({ps_polygon(loops[0]), ps_polygon(loops[1])}, {}).depth[1], 1) << off;
    }
}

// Whether a loop is a border or a hole depends on its direction and the sense of the face
// together. Turning one of them swaps 1 and 2 and the sign of the area; turning both brings the
// first answer back.
TEST(Loops, ATurnedFaceShowsAsAHoleWithANegativeArea) {
    for (char const* name : {"block", "patch", "cylinder"}) {
        FACE* const face = faces_of(sample(name)).front();
        double const area = area_of(face);
        EXPECT_EQ(face->loop()->get_classification(), 1) << name;
        // The sense is 0 or 1, so this swaps it whatever it was.
        face->set_sense(1 - face->sense());
        EXPECT_EQ(face->loop()->get_classification(), 2) << name;
        EXPECT_EQ(get_loop_type(face->loop()), 2) << name;
        EXPECT_NEAR(area_of(face), -area, 1e-3 * area) << name;
        face->loop()->reverse();
        EXPECT_EQ(get_loop_type(face->loop()), 1) << name;
        EXPECT_NEAR(area_of(face), area, 1e-3 * area) << name;
    }
}

// A loop of one closed edge whose single vertex is both start and end. The vector to the starting
// point is (radius, 0, 0) for the z axis and (0, radius, 0) for the x axis, perpendicular in both
// cases. For an arbitrary axis it need not be, so another one needs another formula.
LOOP* circle(QEBposition const& centre, double radius, QEBunit_vector const& axis = {0, 0, 1}) {
    ellipse const round(centre, axis, QEBvector(axis.z * radius, axis.x * radius, 0), 1.0);
    VERTEX* const vertex = vertex_at(round.eval_position(0.0));
    return detail::make_loop({{new EDGE(vertex, vertex, make_curve(round), 0, 9, QEBinterval(0.0, 2 * pi)), 0}});
}

void turnLoops(FACE* face) {
    for (LOOP* const loop : detail::chain(face->loop())) loop->reverse();
}

// set_parts replaces the whole chain, so the present loops have to be in the list too. They stay
// in front, and the new ones keep the direction they were made with.
void addLoops(FACE* face, std::vector<LOOP*> const& more) {
    std::vector<LOOP*> loops = detail::chain(face->loop());
    loops.insert(loops.end(), more.begin(), more.end());
    detail::set_parts(face, loops);
}

// On each face the loops leave nothing, more than one region, or the wrong side.
struct wrong_loops {
    char const* what;
    char const* sample;
    void (*spoil)(FACE*); // the first one
};

// Each entry starts from a face that passes the check and makes one change to it. The functions
// are called twice on the same face, with an undo between, so they must find all they need on the
// face itself.
wrong_loops const unbound[] = {
    {"the outside of an open patch", "patch", turnLoops},
    {"an open patch without a border", "patch", [](FACE* face) { detail::set_parts(face, std::vector<LOOP*>()); }},
    {"the outside of a band", "cylinder",
     [](FACE* face) {
         // Without its seam the cylinder is a band between two rings of type 4. Turning both
         // leaves the two outer parts instead of the band between them.
         drop_seams(face);
         turnLoops(face);
     }},
    {"the side of a cone's rim that has no tip", "cone",
     [](FACE* face) {
         drop_seams(face);
         turnLoops(face);
     }},
    {"a hole in an open patch without a border", "patch",
     [](FACE* face) {
         // The window is cut from the same surface as a separate sheet, its loops are moved over
         // in place of the old border, and they are turned to run as a hole. The surface itself
         // has an end, so nothing closes the region outside.
         QEBpar_box const window(QEBpar_pos{0.3, 0.3}, QEBpar_pos{0.6, 0.6});
         FACE* const inner = faces_of(make_sheet(*face->geometry()->equation(), window)).front();
         std::vector<LOOP*> const hole = detail::chain(inner->loop());
         detail::set_parts(inner, std::vector<LOOP*>());
         detail::set_parts(face, hole);
         turnLoops(face);
     }},
    {"nothing of a torus", "torus", turnLoops},
    {"an island in a hole", "block",
     [](FACE* face) {
         // Both circles have the same centre and direction, so the smaller one, of radius 0.5,
         // lies wholly in what the larger one has already cut away.
         LOOP* const hole = circle({1.5, 2, 0}, 1);
         LOOP* const within = circle({1.5, 2, 0}, 0.5);
         addLoops(face, {hole, within});
     }},
    {"a hole in a hole of a whole sphere", "sphere",
     [](FACE* face) {
         drop_seams(face);
         QEBunit_vector const out(1, 0, 0);
         // Both circles lie on the sphere of radius 3 about (1, 1, 1): 2 * 2 + 5 = 9 and 2.4 * 2.4
         // + 1.8 * 1.8 = 9. The second is farther out on the same side, so it sits inside the cap
         // cut off by the first.
         addLoops(face, {circle({3, 1, 1}, std::sqrt(5.0), out), circle({3.4, 1, 1}, 1.8, out)});
         for (LOOP* const hole : detail::chain(face->loop()))
             if (get_loop_type(hole) == 1) hole->reverse();
     }},
    {"a border that leads there and back", "block",
     [](FACE* face) {
         // One edge used in both senses makes a closed loop that encloses no area.
         EDGE* const edge = face->loop()->start()->edge();
         detail::set_parts(face, std::vector{detail::make_loop({{edge, 0}, {edge, 1}})});
     }},
    {"a hole told twice", "block",
     [](FACE* face) {
         // Two loops with edges of their own but the same geometry: neither lies inside the other.
         LOOP* const hole = circle({1.5, 2, 0}, 1);
         LOOP* const again = circle({1.5, 2, 0}, 1);
         addLoops(face, {hole, again});
     }},
    {"a hole as large as its face", "block",
     [](FACE* face) {
         std::vector<detail::loop_side> sides;
         for (COEDGE* const side : detail::ring(face->loop())) sides.push_back({side->edge(), 1 - side->sense()});
         // Flipping the senses is not enough. The order has to be turned as well, so that each
         // side ends where the next one starts: a, b, c becomes c, b, a, each run backwards.
         std::reverse(sides.begin(), sides.end());
         addLoops(face, {detail::make_loop(sides)});
     }},
    {"a hole beside its face", "block",
     [](FACE* face) {
         addLoops(face, {circle({5, 5, 0}, 1)});
     }},
    {"two borders", "block",
     [](FACE* face) {
         LOOP* const other = circle({5, 5, 0}, 1);
         addLoops(face, {other});
         // The type depends on the sense of the face, so it can be asked only after the loop has
         // been added. Reversing a hole makes it the second border this entry needs.
         if (get_loop_type(other) == 2) other->reverse();
     }},
    {"one ring of an open band", "cylinder",
     [](FACE* face) {
         drop_seams(face);
         // Only the first ring is kept, so the band has no end on its other side.
         detail::set_parts(face, {face->loop()});
     }},
};

// The face is spoiled once inside a block that fails, which rolls the change back, and once for
// good. This shows that an answer found in the block does not outlive the undo, and that the one
// from before does not outlive the change.
TEST(Loops, ThatDontBoundOneRegionAreRefused) {
    for (wrong_loops const& each : unbound) {
        BODY* const body = sample(each.sample);
        FACE* const face = faces_of(body).front();
        auto const are_sound = [&] {
            int counts[5] = {};
            return api_check_face_loops(face, counts).ok();
        };
        EXPECT_TRUE(are_sound()) << each.what;
        api_block([&] {
            each.spoil(face);
            EXPECT_FALSE(are_sound()) << each.what;
            detail::fail();
        });
        EXPECT_TRUE(are_sound()) << each.what << ", undone";
        each.spoil(face);
        EXPECT_FALSE(are_sound()) << each.what;
        // The check of the whole body has to notice the bad face too, not just the check of its
        // loops.
        EXPECT_NE(flawsOf(body), "") << each.what;
    }
}

// That is what a copy of it takes along. Here a name changes, for want of anything else that all of them have.
TEST(Loops, AnswersHoldUntilSomethingChangesThatAFaceConsistsOf) {
    for (sample_body const& each : sample_bodies())
        for (std::size_t i = 0; i < faces_of(each.make()).size(); ++i) {
            FACE* const face = faces_of(each.make())[i];
            ENTITY_LIST parts;
            parts.add(face);
            // The list grows while it is being walked: each part adds the parts it refers to,
            // until nothing new turns up. The last argument is true only for the face itself, the
            // root of the copy.
            for (int at = 0; at < parts.count(); ++at) parts[at]->copy_scan(parts, scan_copy_alone, at == 0);
            for (ENTITY* const part : parts) {
                // The moment is taken anew for every part, so that the change made to the part
                // before does not count as a change for this one.
                std::uint64_t const asked = detail::moment();
                EXPECT_FALSE(detail::shape_changed_since(face, asked)) << each.name;
                decorate({part}, {.name = "changed"});
                EXPECT_TRUE(detail::shape_changed_since(face, asked)) << each.name << ", " << part->type_name();
            }
        }
}

// It follows other faces than the one that asked.
TEST(Loops, NoAnswerHoldsWhereAToleranceIsMeasured) {
    BODY* const body = make_tolerant_block();
    for (EDGE* const edge : edges_of(body)) {
        if (!is_TEDGE(edge)) continue;
        FACE* const face = edge->coedge()->loop()->face();
        EXPECT_FALSE(detail::shape_changed_since(face, detail::moment()));
        static_cast<TEDGE*>(edge)->set_update(1);
        // The moment asked about is the present one, so nothing can have changed since. The answer
        // is still yes, because the pending update alone makes any earlier result unusable.
        EXPECT_TRUE(detail::shape_changed_since(face, detail::moment()));
    }
}

TEST(Loops, AnIslandKeepsTheHoleInItself) {
    // A plate with a hole, an island in it, and a hole in the island.
    FACE* const face = faces_of(make_block({-9, -9, 0}, {9, 9, 1})).front();
    LOOP* const plate = face->loop();
    std::vector<LOOP*> const rims{circle({0, 0, 0}, 6), circle({0, 0, 0}, 4), circle({0, 0, 0}, 2)};
    addLoops(face, rims);
    // The middle circle, of radius 4, is the border of the island and must be of type 1; the ones
    // of radius 6 and 2 must be holes. Their directions are put right only once they are on the
    // face.
    for (std::size_t i = 0; i < rims.size(); ++i)
        if (get_loop_type(rims[i]) != (i == 1 ? 1 : 2)) rims[i]->reverse();
    using groups = std::vector<std::vector<LOOP*>>;
    // The loops are passed out of order on purpose. The plate must get the hole of radius 6, the
    // nearest inside it, and the island the hole of radius 2; within a group the order of the
    // input is kept.
    EXPECT_EQ(detail::regions({plate, rims[2], rims[1], rims[0]}), (groups{{plate, rims[0]}, {rims[2], rims[1]}}));
}

// Bars side by side, each with a smaller one in it: the boxes of all overlap.
TEST(Loops, ManyAslantKnowWhatIsRoundThem) {
    int constexpr bars = 24;
    for (bool const two_meet : {false, true}) {
        std::vector<std::vector<detail::loop_side>> loops;
        std::vector<EDGE*> edges;
        auto const add = [&](std::vector<QEBposition> const& corners) {
            std::vector<VERTEX*> vertices;
            for (QEBposition const& corner : corners) vertices.push_back(vertex_at(corner));
            loops.emplace_back();
            for (std::size_t i = 0; i < vertices.size(); ++i) {
                edges.push_back(line_between(vertices[i], vertices[(i + 1) % vertices.size()]));
                loops.back().push_back({edges.back(), 0});
            }
        };
        for (int i = 0; i < bars; ++i) {
            // Bars start 1 apart and are 0.6 wide, which leaves gaps of 0.4. In the second round
            // bar 5 is 1.0 wide, so its right side lies exactly on the left side of bar 6.
            double const x = i, wide = two_meet && i == 5 ? 1.0 : 0.6;
            add({{x, 0, 0}, {x + wide, 0, 0}, {x + wide - 20, 20, 0}, {x - 20, 20, 0}});
            // At y = 1 the bar reaches from x - 1 to x - 0.4 and the inner one from x - 0.9 to x -
            // 0.7. It runs the other way round from the bar, as a hole does.
            add({{x - 0.9, 1, 0}, {x - 16.9, 17, 0}, {x - 16.7, 17, 0}, {x - 0.7, 1, 0}});
        }
        // The frame is added last, so its index is 2 * bars. Even indices are bars and have it as
        // parent; odd ones are inner bars and have the index before them.
        add({{-30, -1, 0}, {30, -1, 0}, {30, 21, 0}, {-30, 21, 0}});
        FACE* const face = make_face(plane({0, 0, 0}, QEBunit_vector(0, 0, 1)), loops);
        make_body({face});
        settle_ends(edges);

        std::vector<ps_polygon> polygons;
        for (LOOP* loop : detail::chain(face->loop())) polygons.emplace_back(loop);
        auto const answer = [](ps_polygon const&, ps_polygon const&, int side) { return side; };
        detail::nesting const found = detail::nesting_of(polygons, answer);
        EXPECT_TRUE(found.undecided.empty());
        for (std::size_t i = 0; i < 2 * bars; ++i)
            EXPECT_EQ(found.parent[i], i % 2 ? i - 1 : 2 * bars) << i << (two_meet ? ", two meet" : "");
        EXPECT_EQ(found.parent.back(), detail::nesting::none);
    }
}

// So large that the chords of each come as near to the next one as their curve leaves them; and each has a small one
// between its curve and its chords.
TEST(Loops, ManyCirclesKnowWhatIsRoundThem) {
    FACE* const face = faces_of(make_block({-999, -999, 0}, {999, 999, 1})).front();
    std::vector<LOOP*> rims;
    // As 7 and 24 have no common factor, i * 7 % 24 takes each value from 0 to 23 once, so the
    // radii 500 to 523 come in mixed order. For i = 1 the radius is 507, 16 circles are larger,
    // and the depth is 23 - 7 = 16.
    for (int i = 0; i < 24; ++i) rims.push_back(circle({0, 0, 0}, 500 + i * 7 % 24));
    for (int i = 0; i < 24; ++i) {
        // The small circle reaches from 0.15 to 0.05 inside its own large one. The next large one
        // is a whole unit smaller, so the parent has to be circle i.
        double const far = 500 + i * 7 % 24 - 0.1, angle = 0.05 + i * pi / 12;
        rims.push_back(circle({far * std::cos(angle), far * std::sin(angle), 0}, 0.05));
    }
    addLoops(face, rims);
    // The border of the block is left out of the polygons, so the largest circle has depth 0.
    std::vector<ps_polygon> const polygons(rims.begin(), rims.end());
    auto const answer = [](ps_polygon const&, ps_polygon const&, int side) { return side; };
    detail::nesting const found = detail::nesting_of(polygons, answer);
    for (int i = 0; i < 24; ++i) {
        EXPECT_EQ(found.depth[i], 23 - i * 7 % 24) << i;
        EXPECT_EQ(found.parent[24 + i], i);
    }
}

// Each is one curve with kinks that lie anywhere between its polygon's corners, and a small circle in each kink.
TEST(Loops, ManyKinkedOnesKnowWhatIsRoundThem) {
    int constexpr count = 24, kinks = 24;
    FACE* const face = faces_of(make_block({-999, -999, 0}, {999, 999, 1})).front();
    std::vector<LOOP*> rims, inner;
    for (int i = 0; i < count; ++i) {
        double const radius = 500 + 2 * i;
        std::vector<QEBposition> points;
        std::vector<double> knots{0.0};
        for (int k = 0; k <= kinks; ++k) {
            // The modulo makes the last point exactly equal to the first, without the rounding of
            // cos and sin at a full turn.
            double const angle = 2.0 * pi * (k % kinks) / kinks;
            points.emplace_back(radius * std::cos(angle), radius * std::sin(angle), 0.0);
            // The inner knots are shifted by 0.01 * (i + 1), so curve 0 has its kinks at 1.01,
            // 2.01 and so on, and curve 23 at 1.24, 2.24. The two ends stay at 0 and 24 and are
            // doubled, which gives 25 + 2 = 27 knots for 25 points of degree 1.
            knots.push_back(k + (k % kinks ? 0.01 * (i + 1) : 0.0));
            if (k == i)
                inner.push_back(circle({(radius - 0.4) * std::cos(angle), (radius - 0.4) * std::sin(angle), 0}, 0.05));
        }
        knots.push_back(kinks);
        intcurve const whole(bs3_curve_from_ctrlpts(1, 0, 1, 0, kinks + 1, points.data(), nullptr, QEBresabs, kinks + 3,
                                                    knots.data(), QEBresnor),
                             0.0);
        VERTEX* const vertex = vertex_at(points.front());
        rims.push_back(
            detail::make_loop({{new EDGE(vertex, vertex, make_curve(whole), 0, 9, whole.param_range()), 0}}));
    }
    rims.insert(rims.end(), inner.begin(), inner.end());
    addLoops(face, rims);
    std::vector<ps_polygon> const polygons(rims.begin(), rims.end());
    auto const answer = [](ps_polygon const&, ps_polygon const&, int side) { return side; };
    detail::nesting const found = detail::nesting_of(polygons, answer);
    for (int i = 0; i < count; ++i) {
        // The curves are listed from small to large, so every later one lies round curve i; the
        // smallest has depth 23.
        EXPECT_EQ(found.depth[i], count - 1 - i) << i;
        EXPECT_EQ(found.parent[count + i], i);
    }
}

TEST(Loops, TheParameterBoxFollowsACurvedBorder) {
    // A round hole in a plane bulges between the corners of any polygon.
    FACE* const face = faces_of(make_frustum({0, 0, 0}, {0, 0, 5}, 2, 2)).back();
    QEBpar_box box;
    ASSERT_TRUE(sg_get_face_par_box(face, box));
    // With a radius of 2 the box has to be 4 wide both ways. The corners of an inscribed polygon
    // alone could fall short of that.
    for (double const length : {box.u_range().length(), box.v_range().length()}) EXPECT_NEAR(length, 4.0, 1e-6);
}

// Wherever in the outline it stands, the first and the last place included.
TEST(Loops, AnEdgeWithoutLengthIsNoObstacle) {
    QEBposition const corners[] = {{0, 0, 0}, {6, 0, 0}, {0, 6, 0}};
    for (int const place : {0, 1, 2}) {
        std::vector<std::vector<detail::loop_side>> loops(2);
        std::vector<EDGE*> edges;
        // Size 1.0 gives the triangle itself and 0.2 a small copy with corners (0.8, 0.8), (2,
        // 0.8) and (0.8, 2), well inside. Only the large one gets a corner twice, at the given
        // place.
        for (double const size : {1.0, 0.2}) {
            std::vector<VERTEX*> vertices;
            for (int i = 0; i < 3; ++i)
                for (int times = size == 1.0 && i == place ? 2 : 1; times > 0; --times)
                    vertices.push_back(
                        vertex_at(QEBposition(1 - size, 1 - size, 0) + size * (corners[i] - corners[0])));
            for (std::size_t i = 0; i < vertices.size(); ++i) {
                VERTEX *const from = vertices[i], *const to = vertices[(i + 1) % vertices.size()];
                QEBposition const start = from->geometry()->coords();
                // Comparing with zero is exact here, since both vertices of a doubled corner come
                // from the same expression. Such an edge gets a line with the empty range 0 to 0,
                // because two equal points give no direction.
                bool const is_point = start.distance_to_point(to->geometry()->coords()) == 0.0;
                edges.push_back(
                    is_point ? new EDGE(from, to, make_curve(straight(start, {1, 0, 0})), 0, 9, QEBinterval(0, 0))
                             : line_between(from, to));
                loops[size == 1.0 ? 0 : 1].push_back({edges.back(), 0});
            }
        }
        FACE* const face = make_face(plane({0, 0, 0}, QEBunit_vector(0, 0, 1)), loops);
        make_body({face});
        settle_ends(edges);
        ps_polygon const outer(face->loop()), inner(face->loop()->next());
        auto const parents = detail::parents_of_clear_loops({&outer, &inner});
        // The result may be empty, so it has to be asserted before it is read below.
        ASSERT_TRUE(parents);
        EXPECT_EQ(*parents, (std::vector<std::size_t>{detail::nesting::none, 0}));
    }
}

} // namespace
