/*
 * Builds small bodies whose pieces touch, nearly touch or share vertices, and checks the helpers
 * that detect such contact and then take the pieces apart by shells or by lumps. The builders at
 * the top feed the first tests: two unit blocks are put side by side, one may get tolerant
 * vertices, and vertices at one place may then be merged into one. The separation tests check
 * which piece stays in the original body and in what order new bodies are added to the list. The
 * last group covers the remaining helpers on single bodies: empty or open, double-sided faces and
 * tolerances.
 */
#include <gtest/gtest.h>

#include "healing/pipelines/VORNkorepairutils.h"
#include "model/ko_bodytag.h"
#include "model/ko_facetag.h"
#include "model/named_attributes.h"
#include "model/walks.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/modelling/tolerance.h"
#include "tests/healing/joined_parts.h"
#include "tests/support/body_variants.h"
#include "tests/support/marks.h"
#include "tests/support/soundness.h"
#include "tests/support/stray_geometry.h"
#include "tests/support/structure.h"

namespace {

using Utils = VORNKoRepairUtils;

BODY* blockAt(QEBposition const& low) { return make_block(low, low + QEBvector(1, 1, 1)); }

// Reversing the block turns its faces inward, so it counts with negative volume and can serve as a
// void inside a larger block.
BODY* hollowAt(QEBposition const& low) {
    BODY* const hollow = blockAt(low);
    api_reverse_body(hollow);
    return hollow;
}

// A block, and a second one whose corner lies so far aside of its own.
BODY* nearlyTouching(double gap, double tolerance, Utils::Component component) {
    // The first block ends at (1, 1, 1) and the second starts at (1 + gap, 1, 1), so the two
    // corners lie exactly the gap apart along x and no other pair of vertices comes as close.
    BODY* const body = blockAt({0, 0, 0});
    // Only the first block is widened, so the reach across the gap comes from one side alone. A
    // tolerance of 0 leaves plain vertices.
    if (tolerance > 0.0)
        for (ENTITY* const vertex : found(api_get_vertices, body)) {
            TVERTEX* made = nullptr;
            api_replace_vertex_with_tvertex(static_cast<VERTEX*>(vertex), made);
            made->set_tolerance(tolerance);
        }
    return joined({body, blockAt({1 + gap, 1, 1})}, component);
}

// All edges that end at the place do so at one vertex.
VERTEX* joinVerticesAt(BODY* body, QEBposition const& place) {
    // The first vertex found at the place becomes the common one. Later ends at the same place are
    // redirected to it, which works across shells and lumps because the edges of the whole body
    // are walked.
    VERTEX* common = nullptr;
    for (ENTITY* const entity : edgesOf(body)) {
        auto* const edge = static_cast<EDGE*>(entity);
        for (VERTEX* const end : {edge->start(), edge->end()}) {
            if (end->geometry()->coords().distance_to_point(place) > QEBresabs) continue;
            if (!common) common = end;
            // Only the end that matched is replaced; the other end of the edge keeps its vertex.
            end == edge->start() ? edge->set_start(common) : edge->set_end(common);
        }
    }
    // Null if no edge ends at the place; the callers here pass corners that exist.
    return common;
}

// Two blocks with one vertex at the corner where they meet.
BODY* joinedAtCorner(Utils::Component component) {
    BODY* const body = nearlyTouching(0, 0, component);
    joinVerticesAt(body, {1, 1, 1});
    return body;
}

// The limit is strict: a gap of 0.9 times QEBresabs counts as contact and a gap of exactly
// QEBresabs does not. With a tolerance of 0.01 the same holds for gaps of 0.009 and 0.01. Two
// separate vertices are needed, so blocks that already use one common vertex do not count.
TEST(TouchingPartsTest, TouchWhereVerticesLieWithinReach) {
    for (Utils::Component const component : {Utils::Shells, Utils::Lumps}) {
        auto const touch = [&](BODY* body) { return Utils::HasOTVAcrossComponents(body, component); };
        EXPECT_TRUE(touch(nearlyTouching(0, 0, component)));
        EXPECT_TRUE(touch(nearlyTouching(0.9 * QEBresabs, 0, component)));
        EXPECT_FALSE(touch(nearlyTouching(QEBresabs, 0, component)));
        EXPECT_TRUE(touch(nearlyTouching(0.009, 0.01, component)));
        EXPECT_FALSE(touch(nearlyTouching(0.01, 0.01, component)));
        EXPECT_FALSE(touch(make_touching_blocks())); // at vertices that both use
        EXPECT_FALSE(touch(joinedAtCorner(component)));
        BODY* const damaged = nearlyTouching(0, 0, component);
        // A vertex without a point must be passed over without hiding the contact elsewhere in the
        // body.
        static_cast<EDGE*>(edgesOf(damaged)[0])->start()->set_geometry(nullptr);
        EXPECT_TRUE(touch(damaged));
    }
    // Both blocks are shells of a single lump here, so a search between lumps has nothing to
    // compare.
    EXPECT_FALSE(Utils::HasOTVAcrossComponents(nearlyTouching(0, 0, Utils::Shells), Utils::Lumps));
    EXPECT_FALSE(Utils::HasOTVAcrossComponents(nearlyTouching(0, 0, Utils::Shells), 2));
    EXPECT_FALSE(Utils::HasOTVAcrossComponents(nullptr, Utils::Shells));
}

void widen(VERTEX* vertex, double tolerance) {
    TVERTEX* made = nullptr;
    check_outcome(api_replace_vertex_with_tvertex(vertex, made));
    made->set_tolerance(tolerance);
}

TEST(TouchingPartsTest, TouchAlsoAtVerticesThatTheyShare) {
    for (Utils::Component const component : {Utils::Shells, Utils::Lumps}) {
        BODY* const corner = joinedAtCorner(component);
        // The vertex at (1, 1, 0) belongs to the first block only and lies 1 below the shared
        // corner, so a tolerance of 1.2 reaches it. A vertex of one piece that overlaps a shared
        // one counts as contact.
        widen(joinVerticesAt(corner, {1, 1, 0}), 1.2); // of one, and reaches what both use
        EXPECT_TRUE(Utils::HasOTVAcrossComponents(corner, component));

        // The blocks meet along the line from (4, 4, 0) to (4, 4, 1), and both of its ends are
        // shared. With plain vertices that is no contact. Once the lower one has a tolerance of
        // 1.2 it reaches the upper one at distance 1, and sharing both no longer helps.
        for (double const tolerance : {0.0, 1.2}) { // of one of two that both use
            BODY* const first = make_block({0, 0, 0}, {4, 4, 1});
            if (tolerance > 0) widen(joinVerticesAt(first, {4, 4, 0}), tolerance);
            BODY* const edge = joined({first, make_block({4, 4, 0}, {8, 8, 1})}, component);
            for (double const z : {0, 1}) joinVerticesAt(edge, {4, 4, z});
            EXPECT_EQ(Utils::HasOTVAcrossComponents(edge, component), tolerance > 0);
        }
    }
}

TEST(TouchingPartsTest, ShellsBecomeBodiesAtTheSamePlaceWithTheSameMarks) {
    BODY* const body = row_of_blocks(3, 1, Utils::Shells);
    // The shells are noted before the split, since afterwards they no longer hang in one chain.
    std::vector<SHELL*> const shells = detail::chain(body->lump()->shell());
    decorate({body}, {.layer = 3, .name = "three"});
    body->set_transform(new TRANSFORM(translate_transf({0, 0, 50})));
    // Blocks that stand apart, do not touch and must stay together in one body.
    BODY* const apart = row_of_blocks(2, 3, Utils::Shells);

    // The list also holds a null and a body that is a mere vertex; neither may stop the step or
    // yield a new body.
    ENTITY_LIST bodies = list_of({apart, nullptr, vertex_at({0, 0, 0}), body}), made;
    Utils::ko_separate_shells(bodies, made);
    ASSERT_EQ(made.count(), 2);
    for (int i = 0; i < 3; ++i) {
        // The original body keeps the first shell, and the new bodies follow in the order of the
        // old chain.
        BODY* const piece = i == 0 ? body : static_cast<BODY*>(made[i - 1]);
        EXPECT_EQ(piece->lump()->shell(), shells[i]);
        EXPECT_EQ(marksOf(piece), marksOf(body));
        EXPECT_EQ(flawsOf(piece), "");
        // The blocks are stacked at heights 0, 1 and 2, so with the shift of 50 they must lie at
        // 50, 51 and 52. A new body that lost the transform would show up here.
        EXPECT_NEAR(boxOf(piece).first.z, 50 + i, 1e-6);
        EXPECT_NEAR(volumeOf(piece), 1.0, 1e-6);
    }
    EXPECT_EQ(detail::chain(apart->lump()->shell()).size(), 2u);
}

// Four shells give two bodies, not four, because each void has to go with the block round it: 64 -
// 1 and 27 - 1. A void touching the corner of its block is no reason to cut it off.
TEST(TouchingPartsTest, AVoidStaysWithTheShellRoundIt) {
    BODY* const outer = make_block({0, 0, 0}, {4, 4, 4});
    BODY* const body =
        joined({outer, hollowAt({0, 0, 0}), make_block({4, 4, 4}, {7, 7, 7}), hollowAt({5, 5, 5})}, Utils::Shells);
    ENTITY_LIST bodies = list_of({body}), made;
    Utils::ko_separate_shells(bodies, made);
    ASSERT_EQ(made.count(), 1);
    EXPECT_NEAR(volumeOf(body), 64 - 1, 1e-5);
    EXPECT_NEAR(volumeOf(static_cast<BODY*>(made[0])), 27 - 1, 1e-5);

    // Here the void comes first in the chain, and the body must still be left exactly as it was.
    BODY* const one = joined({hollowAt({0, 0, 0}), make_block({0, 0, 0}, {4, 4, 4})}, Utils::Shells);
    std::string const before = text_of(one);
    bodies = list_of({one});
    Utils::ko_separate_shells(bodies, made);
    EXPECT_EQ(text_of(one), before);
}

TEST(TouchingPartsTest, LumpsBecomeBodiesInOneMarkedGroup) {
    BODY* const body = row_of_blocks(3, 1, Utils::Lumps);
    BODY* const apart = row_of_blocks(2, 3, Utils::Lumps);
    BODY* const hollow = joined({make_block({0, 0, 0}, {4, 4, 4}), hollowAt({0, 0, 0})}, Utils::Lumps); // one solid
    ENTITY_LIST bodies = list_of({body, apart, hollow});
    Utils::SeparateLumpsIfOTV(bodies);
    // Three bodies go in and the row yields two more, added at the end as entries 3 and 4. The
    // blocks standing apart and the hollow solid stay whole, and the hollow one gets no group.
    ASSERT_EQ(bodies.count(), 5);
    EXPECT_EQ(detail::chain(apart->lump()).size(), 2u);
    ENTITY_LIST none;
    api_ct_return_groups(hollow, none);
    EXPECT_EQ(none.count(), 0);

    ENTITY_LIST groups;
    api_ct_return_groups(body, groups);
    ASSERT_EQ(groups.count(), 1);
    int mark = 0;
    EXPECT_TRUE(ko_named_value(groups[0], Ko_AttribName::SeparatedBodies, mark));
    EXPECT_EQ(mark, 1);
    EXPECT_EQ(entries_of(static_cast<QEBGROUP*>(groups[0])->members()),
              (std::vector<ENTITY*>{body, bodies[3], bodies[4]}));
}

TEST(TouchingPartsTest, ShellsAndLumpsAreSortedInsideABody) {
    BODY* const body = row_of_blocks(2, 3, Utils::Shells);
    std::vector<FACE*> faces;
    for (FACE* const face : found<FACE>(body)) faces.push_back(face);
    SHELL* const shell = body->lump()->shell();
    // All faces of both blocks move into the first shell and the second is dropped, which leaves
    // one shell holding two unconnected solids. The faces were collected beforehand, as this
    // relinks the chains they hang in.
    detail::set_parts(shell->next(), std::vector<FACE*>());
    detail::set_parts(shell, faces);
    detail::set_parts(body->lump(), {shell});
    Ko_BodyTag* tag = Ko_BodyTag::of(body);
    EXPECT_TRUE(Utils::SeparateShellsAndLumps(tag));
    EXPECT_EQ(detail::chain(body->lump()).size(), 2u);
    BODY* const wires = joined({make_wire({{0, 0, 0}, {1, 0, 0}}, {{0, 1}}), make_point({5, 0, 0})}, Utils::Shells);
    std::string const before = text_of(wires);
    tag = Ko_BodyTag::of(wires);
    // True means that the tag could be handled, not that anything changed: wires and points come
    // back untouched. Only the null tag gives false.
    EXPECT_TRUE(Utils::SeparateShellsAndLumps(tag));
    EXPECT_EQ(text_of(wires), before);
    tag = nullptr;
    EXPECT_FALSE(Utils::SeparateShellsAndLumps(tag));
}

TEST(RepairedBodyTest, IsEmptyOrOpen) {
    struct Row {
        char const* name;
        BODY* body;
        bool isEmpty, isOpen;
    };
    BODY* const halfEmpty = joined({make_cube(), blockAt({3, 3, 3})}, Utils::Shells);
    // Only the first shell loses its faces; the second still holds a whole block. Even so the body
    // is expected to count as both empty and open.
    detail::set_parts(halfEmpty->lump()->shell(), std::vector<FACE*>());
    BODY *const sheetWithWire = make_patch(), *const wire = make_wire({{0, 0, 0}, {1, 0, 0}}, {{0, 1}});
    // The wire joins the face in the same shell, which must not keep the sheet from being open. As
    // a lump of its own beside a block, a wire does not make the body open.
    detail::set_parts(sheetWithWire->lump()->shell(), detail::chain(wire->lump()->shell()->wire()));
    for (Row const& row : std::initializer_list<Row>{
             {"nothing", nullptr, true, false},
             {"body without lumps", new BODY, true, false},
             {"wire", make_wire({{0, 0, 0}, {1, 0, 0}}, {{0, 1}}), false, true},
             {"block", make_cube(), false, false},
             {"sheet", make_patch(), false, true},
             {"block and sheet", joined({make_cube(), make_patch()}, Utils::Lumps), false, true},
             {"block and wire", joined({make_cube(), make_wire({{5, 0, 0}, {6, 0, 0}}, {{0, 1}})}, Utils::Lumps), false,
              false},
             {"empty shell before a full one", halfEmpty, true, true},
             {"sheet with a wire in its shell", sheetWithWire, false, true},
         }) {
        SCOPED_TRACE(row.name);
        EXPECT_EQ(Utils::isEmpty(row.body), row.isEmpty);
        EXPECT_EQ(Utils::isOpenBody(row.body), row.isOpen);
    }
}

TEST(RepairedBodyTest, GetsDoubleSidedFaces) {
    BODY* const body = make_grid(3);
    for (Ko_FaceTag* const view : Ko_BodyTag::of(body)->getFaces()) {
        view->getDef()->set_sides(0);
        view->getDef()->set_cont(1);
    }
    Utils::makeDoubleSided(body);
    // The cast picks the overload for faces, which has to accept null.
    Utils::makeDoubleSided(static_cast<FACE*>(nullptr));
    for (Ko_FaceTag* const face : Ko_BodyTag::of(body)->getFaces()) {
        EXPECT_EQ(face->getDef()->sides(), 1);
        EXPECT_EQ(face->getDef()->cont(), 0);
    }
}

TEST(RepairedBodyTest, GetsTolerancesWhereItNeedsThem) {
    BODY* const body = make_cube();
    std::string const before = text_of(body);
    Utils::makeTolerant(body);
    EXPECT_EQ(text_of(body), before);
    // The edges are fetched after the first call, which had to leave the sound cube alone. One
    // curve and one vertex are then moved by more than 0.01, far beyond QEBresabs, so only
    // tolerances can close the gaps.
    ENTITY_LIST const edges = edgesOf(body);
    move_curve(static_cast<EDGE*>(edges[0]), {0.01, -0.02, 0.01});
    move_vertex(static_cast<EDGE*>(edges[5]), {0.01, 0.01, 0});
    EXPECT_NE(flawsOf(body), "");
    Utils::makeTolerant(body);
    EXPECT_EQ(flawsOf(body), "");
}

} // namespace
