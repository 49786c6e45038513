/*
 * Tests what healing hands over to the host: points of a named set as one group of vertices, and
 * the product and file of the document being converted. groupPSET takes a list with point bodies,
 * replaces those of one set by a group and has to keep the points when the kernel fails or is
 * interrupted. The product callback is a single global function, so its test sets it, reads what
 * it stored in `told` and takes it away again.
 */
#include <gtest/gtest.h>

#include "attributes/VORNTolmBRepAttribTransfer.h"
#include "foundation/product_data.h"
#include "healing/pipelines/VORNkorepairutils.h"
#include "platform/connector/tolm_document.h"
#include "platform/framework/documents/converter.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/entities/named_attrib.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/support/sample_bodies.h"
#include "tests/support/shaping.h"

namespace {

BODY* pointOf(char const* set, bool isDirected, QEBposition const& place) {
    BODY* const body = make_point(place);
    VORNString name(set);
    if (isDirected)
        VORNTolmBRepAttribTransfer::SetMDIIndentifier(body, name);
    else
        VORNTolmBRepAttribTransfer::SetPSETIndentifier(body, name);
    return body;
}

VERTEX* memberOf(ENTITY* group, int i) { return static_cast<VERTEX*>(static_cast<QEBGROUP*>(group)->members()[i]); }

TEST(PointSetTest, PointsOfASetGiveWayToAGroupOfVertices) {
    BODY* const directed = pointOf("A", true, {1, 0, 0});
    // A point body keeps its vertex on a wire, either its own or that of its first shell, so both
    // places are looked at.
    VERTEX* const end =
        directed->wire() ? directed->wire()->coedge()->start() : directed->lump()->shell()->wire()->coedge()->start();
    new ATTRIB_GEN_VECTOR(end, "direction", QEBvector(0, 0, 2));
    BODY* const moved = pointOf("B", false, {1, 0, 0});
    moved->set_transform(new TRANSFORM(translate_transf(QEBvector(0, 5, 0))));
    BODY *const cube = make_cube(), *const single = make_point({9, 9, 9});

    // Tagged with the set's name like the points, but it is a circle and must stay a body.
    EDGE* circle = make_circle({0, 0, 0}, {0, 0, 1}, {2, 0, 0});
    BODY* ring = nullptr; // it has one vertex, too
    check_outcome(api_make_ewire(1, &circle, ring));
    VORNString name("A");
    VORNTolmBRepAttribTransfer::SetPSETIndentifier(ring, name);

    ENTITY_LIST entities = list_of({cube, moved, pointOf("A", false, {0, 0, 0}), single, directed, ring});
    VORNKoRepairUtils::groupPSET(entities);
    std::vector<ENTITY*> left = entries_of(entities);
    // Six entries lose three points and gain two groups. The groups stand in the order A, B here,
    // although B's point came first in the list.
    ASSERT_EQ(left.size(), 5u);
    for (ENTITY* const body : {cube, single, ring}) EXPECT_EQ(std::erase(left, body), 1u);
    ASSERT_EQ(static_cast<QEBGROUP*>(left[0])->members().count(), 2);
    ASSERT_EQ(static_cast<QEBGROUP*>(left[1])->members().count(), 1);
    EXPECT_EQ(static_cast<QEBGROUP*>(left[1])->get_collection_save_behavior(), 1); // goes into a file with any member
    EXPECT_TRUE(directed->dead());

    auto const* const direction =
        static_cast<ATTRIB_GEN_VECTOR*>(find_named_attribute(memberOf(left[0], 1), "MDI_VECTOR"));
    ASSERT_TRUE(direction);
    EXPECT_EQ(direction->value().z, 2);
    EXPECT_FALSE(find_named_attribute(memberOf(left[0], 0), "MDI_VECTOR"));
    // The shift by 5 in y was only in the body's transform; the vertex has to carry it in its own
    // coordinates.
    EXPECT_EQ(memberOf(left[1], 0)->geometry()->coords().y, 5);
}

TEST(PointSetTest, NoPointIsLostWhenTheKernelFailsOrIsInterrupted) {
    ENTITY_LIST entities =
        list_of({pointOf("A", false, {0, 0, 0}), pointOf("A", false, {1, 0, 0}), pointOf("A", false, {2, 0, 0})});
    ENTITY* const first = entities[0];
    long const before = undoable::living();
    {
        kernel_test_plan plan;
        plan.interrupt("api_del_entity", 2);
        // groupPSET changes the list it is given, so this run gets a copy and the next one starts
        // from the three points again.
        ENTITY_LIST interrupted = entities;
        EXPECT_THROW(VORNKoRepairUtils::groupPSET(interrupted), tolm_exception);
        EXPECT_EQ(undoable::living(), before);
    }
    kernel_test_plan plan;
    plan.fail("api_ct_add_to_group");
    std::size_t const problems = problems_list_prop::problems().size();
    VORNKoRepairUtils::groupPSET(entities);
    EXPECT_EQ(problems_list_prop::problems().size(), problems + 1);
    ASSERT_EQ(entities.iteration_count(), 2);
    EXPECT_EQ(entities.first(), first);
    // Only the point that could not join stays a body; the other two form the group.
    EXPECT_FALSE(first->dead());
    EXPECT_EQ(static_cast<QEBGROUP*>(entities.next())->members().count(), 2);
}

// What the host was told last.
struct Told {
    ENTITY_LIST* entities;
    std::string product, file;
    bool flag;
} told;

TEST(ProductDataTest, AHostThatListensHearsOfProductAndFile) {
    VORNDocumentHandle const source(new VORNDocument);
    source->SetFile(VORNFile(VORNFilePath("/parts/bolt.prt")));
    source->SetHeaderValue("PRODUCT_NAME", "Bolt");
    VORNHandleOf<VORNTolmDocument> const target(new VORNTolmDocument);
    VORNKoRepairUtils::MakeVORNTolmProductDataCallback(target, true); // nobody listens

    VORNTolmSetProductDataCallback(
        [](ENTITY_LIST* entities, char const* product, char const* file, char const*, bool flag) {
            // A std::string cannot be made from a null pointer, so null is stored as a word.
            told = {entities, product ? product : "none", file ? file : "none", flag};
        });
    VORNKoRepairUtils::MakeVORNTolmProductDataCallback(target, false);
    // There is no conversion under way yet, so neither name is known.
    EXPECT_EQ(told.product + ' ' + told.file, "none none");
    VORNConverter context;
    context.Begin(source, target);
    VORNKoRepairUtils::MakeVORNTolmProductDataCallback(target, true);
    VORNTolmSetProductDataCallback(nullptr);
    ENTITY_LIST* native = nullptr;
    target->GetNativeEntityList(native);
    // The host gets the target's own list, not a copy.
    EXPECT_EQ(told.entities, native);
    EXPECT_EQ(told.product + ' ' + told.file, "Bolt /parts/bolt.prt");
    EXPECT_TRUE(told.flag);
}

} // namespace
