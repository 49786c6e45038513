/*
 * Checks that copies are complete, stand apart from their originals, and have sensible links where
 * the copied part was cut out of something larger. Bodies are compared as saved text before and
 * after the copy is altered; single faces, edges and coedges are compared link by link. The last
 * test follows copies into duplicates of the groups their originals belong to.
 */
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/entities/copy.h"
#include "platform/kernel/entities/model_file.h"
#include "platform/kernel/entities/named_attrib.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/queries.h"
#include "tests/platform/kernel/entities/scratch_model.h"
#include "tests/support/sample_bodies.h"

namespace {

using Copying = scratch_model;

// Gives the single copy in the class of its original. The cast relies on a copy having the same
// class, and the result is read even when the count is wrong.
template <class Entity>
Entity* copy_of(Entity* original, SCAN_TYPE scan = scan_copy) {
    ENTITY_LIST copies;
    copy_entities(list_of({original}), copies, scan);
    EXPECT_EQ(copies.count(), 1);
    return static_cast<Entity*>(copies[0]);
}

TEST_F(Copying, GivesWholeBodiesThatShareNothing) {
    for (auto const& [name, make] : sample_bodies()) {
        SCOPED_TRACE(name);
        BODY* const body = make();
        std::string const before = text_of(body);
        BODY* const copy = copy_of(body);
        EXPECT_EQ(first_difference(text_of(copy), before), "");

        ENTITY_LIST edges;
        get_edges(copy, edges);
        // Moving each curve of the copy would show in the original's text if the two still used
        // one curve between them.
        for (ENTITY* entity : edges)
            if (CURVE* const curve = static_cast<EDGE*>(entity)->geometry())
                *curve->change_equation() *= translate_transf({1, 2, 3});
        EXPECT_EQ(first_difference(text_of(body), before), "");
    }
}

TEST_F(Copying, TakesAFaceWithoutItsNeighbours) {
    FACE* const face = first_face(make_block({0, 0, 0}, {1, 2, 3}));
    FACE* const copy = copy_of(face);
    EXPECT_EQ(copy->next(), nullptr);
    EXPECT_EQ(copy->shell(), nullptr);
    EXPECT_NE(copy->geometry(), face->geometry());
    EXPECT_EQ(copy->geometry()->use_count(), 1);
    // The face of a block has four coedges, so four steps must lead through the whole ring and
    // back to where it began.
    COEDGE const* coedge = copy->loop()->start();
    for (int i = 0; i < 4; ++i, coedge = coedge->next()) {
        EXPECT_EQ(coedge->next()->previous(), coedge);
        EXPECT_EQ(coedge->loop(), copy->loop());
        // The partner belongs to the neighbouring face, which was not copied, so the link ends
        // instead of pointing into the original.
        EXPECT_EQ(coedge->partner(), nullptr);
        EXPECT_EQ(coedge->edge()->coedge(), coedge) << "not the neighbour's";
        // A vertex names an edge that meets it, and in the block that may be one outside this
        // face. The copy must name an edge that was copied too.
        ASSERT_TRUE(coedge->start()->edge(0)) << "whichever edge the vertex named before";
        EXPECT_TRUE(coedge->start()->edge(0)->start() == coedge->start() ||
                    coedge->start()->edge(0)->end() == coedge->start());
    }
    EXPECT_EQ(coedge, copy->loop()->start());
}

TEST_F(Copying, TakesAnEdgeWithItsCurveAndVertices) {
    EDGE* const edge = first_face(make_block({0, 0, 0}, {1, 2, 3}))->loop()->start()->edge();
    EDGE* const copy = copy_of(edge);
    EXPECT_EQ(copy->coedge(), nullptr);
    EXPECT_TRUE(copy->param_range() == edge->param_range());
    EXPECT_EQ(copy->start()->edge(0), copy);
    // In the block several edges meet at this corner; here a single one came along.
    EXPECT_EQ(copy->start()->edge(1), nullptr);
}

TEST_F(Copying, EndsWherePartnersRunIntoARingThatTheCoedgeIsNotPartOf) {
    auto* const coedge = new COEDGE;
    auto* const first = new COEDGE;
    auto* const second = new COEDGE;
    // From the coedge the partners run first, second, first, and so on, without coming back to it.
    // A walk that waits to meet its starting point would not end.
    coedge->set_partner(first);
    first->set_partner(second);
    second->set_partner(first);
    EXPECT_EQ(copy_of(coedge)->partner(), nullptr);
}

TEST_F(Copying, PutsCopiesIntoDuplicatesOfTheirGroups) {
    auto* const group = new QEBGROUP;
    auto* const plain = new QEBCOLLECTION;
    std::vector<VERTEX*> members(5);
    for (VERTEX*& member : members) group->add_member(member = new VERTEX);
    // Member 3 is in both kinds of collection, to show that just the group is duplicated.
    plain->add_member(members[3]);
    new ATTRIB_GEN_STRING(group, "Label", "layer");

    ENTITY_LIST copies;
    // The copies are asked for as 3, 1 but the group holds them as 1, 3. So the duplicate begins
    // with the copy of member 1, which is copies[1].
    copy_entities(list_of({members[3], members[1]}), copies);
    auto* const membership = static_cast<ATTRIB_QEBCOLLECTION*>(find_attrib(copies[0], ATTRIB_QEBCOLLECTION_TYPE));
    ASSERT_TRUE(membership);
    EXPECT_EQ(find_next_attrib(membership), nullptr) << "plain collections are not copied along";
    QEBCOLLECTION* const duplicate = membership->collection();
    EXPECT_NE(duplicate, group);
    EXPECT_TRUE(find_named_attribute(duplicate, "Label"));
    ENTITY_LIST const& joined = duplicate->members();
    ASSERT_EQ(joined.count(), 2);
    EXPECT_EQ(joined[0], copies[1]) << "in the order of the original group";
    EXPECT_EQ(group->members().count(), 5);

    // With scan_copy_alone the copy carries no attributes, and so joins no group.
    EXPECT_EQ(copy_of(members[0], scan_copy_alone)->first_attribute(), nullptr);
    // Copying the group itself does not draw its members along.
    EXPECT_EQ(copy_of(group)->members().count(), 0);
}

} // namespace
