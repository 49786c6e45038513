/*
 * Checks how Ko_DocumentTag loads the entity list of a VORNTolmDocument: GetBRepEntities sorts it
 * into solids, layers, filters and collections and makes bodies of loose faces and parts, while
 * the host's own entities stay as they were. The helpers build groups of a given kind, number or
 * name, and documentOf wraps a list as a document. The last tests do without a base document and
 * hand groups straight to the Ko_DocumentTag to see how members move between them.
 */
#include <gtest/gtest.h>

#include "attributes/VORNIGESHuskAttrib.h"
#include "body_export/preparation/VORNPreprocessTolmutils.h"
#include "model/ko_bodytag.h"
#include "model/ko_doctag.h"
#include "model/ko_facetag.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/option_doc.h"
#include "platform/connector/tolm_document.h"
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/support/sample_bodies.h"
#include "tests/support/structure.h"

namespace {

using Transfer = Ko_AttribTransfer;

QEBGROUP* group(Transfer::VORNTolmGroupType kind, std::vector<ENTITY*> const& members) {
    auto* const made = new QEBGROUP;
    Transfer::setGroupType(made, kind);
    for (ENTITY* const member : members) made->add_member(member);
    return made;
}

QEBGROUP* layer(int id, std::vector<ENTITY*> const& members) {
    QEBGROUP* const made = group(Transfer::LayerGroup, members);
    Transfer::setID(made, id);
    return made;
}

// A null label leaves the filter without a name, which isn't the same as giving it an empty one.
QEBGROUP* filter(char const* label, std::vector<ENTITY*> const& members) {
    QEBGROUP* const made = group(Transfer::LayerFilterGroup, members);
    if (label) Transfer::setLabel(made, label);
    return made;
}

// The caller has to keep the handle as long as the Ko_DocumentTag is in use, which gets just a
// plain pointer to the document.
VORNHandleOf<VORNTolmDocument> documentOf(ENTITY_LIST const& entities) {
    return VORNHandleOf<VORNTolmDocument>(new VORNTolmDocument(entities));
}

struct Members {
    QEBGROUP* group;
    std::vector<ENTITY*> expected;
};
// Compares vectors, so the order of the members counts, too.
void expectMembers(std::vector<Members> const& rows) {
    for (auto const& [group, expected] : rows) EXPECT_EQ(entries_of(group->members()), expected);
}

TEST(DocumentLoadingTest, EachKindGoesToItsPlaceAndLooseFacesBecomeBodies) {
    // The vertex is listed first, so with free points exported it becomes solid 0 and pushes the
    // others up by one: three solids instead of two.
    for (bool const freePoints : {false, true}) {
        SCOPED_TRACE(freePoints);
        VORNOptionKeeper const keeper(Ko_OptionDoc::_exportFreePoints);
        Ko_OptionDoc::_exportFreePoints->SetValue(freePoints);
        BODY* const body = make_cube();
        FACE* const face = loose_face();
        VERTEX* const vertex = vertex_at({9, 9, 9});
        QEBGROUP* const someLayer = layer(7, {body});
        QEBGROUP* const someFilter = filter("walls", {someLayer});
        QEBGROUP* const selection = group(Transfer::SelectionSetGroup, {body});
        auto* const collection = new QEBCOLLECTION;
        auto* const origin = new WCS;
        BODY* const deleted = make_cube();
        ENTITY_LIST const all =
            list_of({vertex, face, someLayer, origin, body, collection, someFilter, selection, deleted});
        auto const base = documentOf(all);
        // Deleted only after the list was handed over, so the document meets a dead entry and must
        // not count it as a solid.
        api_del_entity(deleted);

        Ko_DocumentTag document(&*base);
        EXPECT_EQ(document.GetBRepEntities(), VORN_S_OK);
        ASSERT_EQ(document.GetNumberOfSolids(), freePoints ? 3 : 2);
        int const first = freePoints ? 1 : 0;
        EXPECT_EQ(document.GetSolidAt(first)->getNumberOfFaces(), 1);
        EXPECT_EQ(document.GetSolidAt(first + 1)->getDef(), body);
        EXPECT_EQ(document.GetNumberOfLayers(), 1);
        EXPECT_EQ(document.GetLayerAt(0), someLayer);
        EXPECT_EQ(document.GetNumberOfLayerFilters(), 1);
        EXPECT_EQ(document.GetLayerFilterAt(0), someFilter);
        EXPECT_EQ(document.GetNumberOfCollections(), 1);
        EXPECT_EQ(document.GetCollectionAt(0), collection);

        ENTITY_LIST* native = nullptr;
        base->GetNativeEntityList(native);
        // Loading sorts the entries but takes none out of the host's list.
        EXPECT_EQ(entries_of(*native), entries_of(all));
    }
}

// What a host lists beside bodies is its own, and may be part of a body that it doesn't list.
TEST(DocumentLoadingTest, PartsOfBodiesGoOutAsCopiesFromWhereTheyStand) {
    BODY *const cube = make_cube(), *const path = make_wire({{0, 0, 0}, {1, 0, 0}}, {{0, 1}});
    // Moved first, so that a copy which loses the transform of its body shows up at the origin.
    for (BODY* const body : {cube, path}) api_apply_transf(body, translate_transf({5, 6, 7}));
    ENTITY* const parts[] = {first_face(cube), first_face(cube)->loop()->start()->edge(),
                             path->lump()->shell()->wire()};
    QEBGROUP* const ofParts = layer(7, {parts[0]});
    // Recorded after the move and the grouping, so these don't count as changes.
    auto const before = std::pair(text_of(cube), text_of(path));
    int const living = undoable::living();
    for (ENTITY* const part : parts) {
        SCOPED_TRACE(part->type_name());
        auto const base = documentOf(list_of({part}));
        Ko_DocumentTag document(&*base);
        document.GetBRepEntities();
        ASSERT_EQ(document.GetNumberOfSolids(), 1);
        BODY* const made = document.GetSolidAt(0)->getDef();
        api_flatten_body(made);
        EXPECT_LT((boxOf(made).first - QEBposition(5, 6, 7)).len(), 0.01);
        // The copy of the face joins the layer of its original, which makes two members. In the
        // next round there is one again, since the first copy went with its document.
        EXPECT_EQ(ofParts->members().count(), part == parts[0] ? 2 : 1);
    }
    // The copies made in the loop have to be gone with their documents.
    EXPECT_EQ(undoable::living(), living);
    EXPECT_EQ(std::pair(text_of(cube), text_of(path)), before);
}

// Edges and vertices of faces show none of theirs.
TEST(DocumentLoadingTest, PartsLookLikeTheirNearestOwner) {
    rgb_color const red(1, 0, 0), green(0, 1, 0);
    BODY *const green4 = make_cube(), *const justGreen = make_cube(), *const just4 = make_cube(),
                *const path = make_wire({{0, 0, 0}, {1, 0, 0}}, {{0, 1}});
    // All four bodies get layer 3 and red; three lumps then override both, the colour or the
    // layer. The two are looked up separately: the face of justGreen takes green from its lump and
    // 3 from its body.
    decorate({green4, justGreen, just4, path}, {.layer = 3, .colour = red});
    decorate({green4->lump()}, {.layer = 4, .colour = green});
    decorate({justGreen->lump()}, {.colour = green});
    decorate({just4->lump()}, {.layer = 4});
    EDGE *const border = first_face(green4)->loop()->start()->edge(),
                *const line = path->lump()->shell()->wire()->coedge()->edge();
    struct {
        ENTITY* part;
        int layer; // -1: none
        rgb_color colour;
    } const cases[] = {{first_face(green4), 4, green}, {first_face(justGreen), 3, green},
                       {first_face(just4), 4, red},    {border, -1, {}},
                       {border->start(), -1, {}},      {line, 3, red},
                       {line->start(), 3, red}};
    for (auto const& [part, layer, colour] : cases) {
        SCOPED_TRACE(testing::Message() << part->type_name() << " on " << layer);
        VORNOptionKeeper const keeper(Ko_OptionDoc::_exportFreePoints);
        // Needed for the vertices among the parts, which become no solids while the option is off.
        Ko_OptionDoc::_exportFreePoints->SetValue(true);
        auto const base = documentOf(list_of({part}));
        Ko_DocumentTag document(&*base);
        document.GetBRepEntities();
        ASSERT_EQ(document.GetNumberOfSolids(), 1);
        ENTITY* const made = document.GetSolidAt(0)->getEntity();
        rgb_color shown;
        // layer also tells whether a colour is expected: the rows without a layer have neither.
        EXPECT_EQ(Transfer::getColor(made, shown), layer >= 0);
        EXPECT_TRUE(shown == colour);
        ENTITY_LIST groups;
        api_ct_return_groups(made, groups);
        std::vector<int> layers;
        // emplace_back adds a number and hands out a reference to it, which getID fills.
        for (ENTITY* const group : groups) Transfer::getID(group, layers.emplace_back());
        EXPECT_EQ(layers, layer < 0 ? std::vector<int>() : std::vector<int>{layer});
    }
}

TEST(DocumentLoadingTest, LooseFacesThatShareEdgesAreSheets) {
    BODY* const cube = make_cube();
    ENTITY_LIST faces;
    api_get_faces(cube, faces);
    // Takes the faces off the cube one by one. The edges they still share must not join the six
    // sheets into a closed solid.
    for (ENTITY* const face : faces) detail::detach_face(static_cast<FACE*>(face));
    auto const base = documentOf(faces);
    Ko_DocumentTag document(&*base);
    document.GetBRepEntities();
    ASSERT_EQ(document.GetNumberOfSolids(), 6);
    for (Ko_BodyTag const* const sheet : document.GetSolids()) {
        EXPECT_FALSE(sheet->isClosedSolid());
        EXPECT_NEAR(areaOf(sheet->getDef()), 1, 1e-9);
    }
}

TEST(DocumentLoadingTest, AFaceThatBecomesNoBodyStaysWithItsDocument) {
    FACE* const face = loose_face();
    auto const base = documentOf(list_of({face}));
    Ko_DocumentTag document(&*base);
    kernel_test_plan plan;
    // With the making of bodies failing, the face yields no solid, and the host's list must still
    // hold it.
    plan.fail("api_mk_by_faces");
    document.GetBRepEntities();
    EXPECT_EQ(document.GetNumberOfSolids(), 0);
    ENTITY_LIST* native = nullptr;
    base->GetNativeEntityList(native);
    EXPECT_GE(native->lookup(face), 0);

    // Loading reports success even when the list is dropped or there is no document at all.
    base->DropNativeEntityList();
    EXPECT_EQ(document.GetBRepEntities(), VORN_S_OK);
    EXPECT_EQ(Ko_DocumentTag(nullptr).GetBRepEntities(), VORN_S_OK);
}

TEST(DocumentLoadingTest, AFaceGoesOutWithItsBodyOrElseAlone) {
    BODY* const body = make_cube();
    struct {
        ENTITY* listedToo;
        int faces;
    } const cases[] = {{body, 6}, {body->lump()->shell(), 1}};
    // With the whole body listed, the face belongs to that solid of 6 faces and isn't taken twice.
    // A listed shell isn't enough, so the face goes out as a sheet of its own.
    for (auto const& each : cases) {
        auto const base = documentOf(list_of({first_face(body), each.listedToo}));
        Ko_DocumentTag document(&*base);
        document.GetBRepEntities();
        ASSERT_EQ(document.GetNumberOfSolids(), 1);
        EXPECT_EQ(document.GetSolidAt(0)->getNumberOfFaces(), each.faces);
    }
}

TEST(DocumentLoadingTest, OldAttributesBecomeNamedOnesOnRequest) {
    VORNOptionKeeper const keeper(Ko_OptionDoc::TransferOldIgesHuskAsAttribs);
    for (bool const isWanted : {false, true}) {
        Ko_OptionDoc::TransferOldIgesHuskAsAttribs->SetValue(isWanted);
        BODY* const body = make_cube();
        (new ATTRIB_PRAV_IGES_LAYER(body))->layer_number = 3;
        auto const base = documentOf(list_of({body}));
        Ko_DocumentTag document(&*base);
        document.GetBRepEntities();
        // Works on the solids that the document holds, so it has to come after GetBRepEntities.
        VORNPreprocessTolmUtils::preProcessBodies(&document);
        int layer = 0;
        // With the option on, the document's solid has the named layer while the listed body has
        // none, so the two are separate entities by now.
        EXPECT_EQ(Transfer::getLayer(document.GetSolidAt(0)->getEntity(), layer), isWanted);
        EXPECT_FALSE(Transfer::getLayer(body, layer)); // the host's
    }
}

TEST(DocumentLoadingTest, LayersOfOneNumberBecomeOne) {
    BODY *const a = make_cube(), *const b = make_cube(), *const c = make_cube();
    QEBGROUP *const five = layer(5, {a}), *const three = layer(3, {b}), *const again = layer(5, {c, a});
    QEBGROUP *const minusOne = layer(-1, {a}), *const plain = new QEBGROUP;
    Ko_DocumentTag document(nullptr);
    document.AddLayers(list_of({five, three, again, minusOne, plain, a}));
    // Five groups make four layers: the second one numbered 5 gives c to the first, which has a
    // already and doesn't list it twice. The layer numbered -1 keeps its own member.
    ASSERT_EQ(document.GetNumberOfLayers(), 4);
    EXPECT_EQ(document.GetLayerAt(0), five);
    EXPECT_EQ(document.GetLayerAt(1), three);
    expectMembers({{five, {a, c}}, {again, {}}, {minusOne, {a}}});

    VORNDynamicArray<QEBGROUP*> groups;
    for (QEBGROUP* const each : {five, static_cast<QEBGROUP*>(nullptr), new QEBGROUP, layer(8, {})}) groups.add(each);
    // five is handed in again and must not be merged with itself: moving its members out would
    // empty it, and a group with this behaviour goes once it is empty.
    five->set_collection_empty_behavior(1);
    document.AddLayers(groups);
    EXPECT_EQ(document.GetNumberOfLayers(), 5);
    expectMembers({{five, {a, c}}});

    document.ClearLayerAndLayerFilters();
    document.AddLayers(list_of({five}));
    EXPECT_EQ(document.GetLayerAt(0), five); // its number was known once, its layer is not
}

TEST(DocumentLoadingTest, FiltersOfOneNameBecomeOneThatTheDocumentCanRelease) {
    QEBGROUP *const x = layer(1, {}), *const y = layer(2, {});
    QEBGROUP *const first = filter("A", {x}), *const other = filter("B", {x}), *const second = filter("A", {y});
    Ko_DocumentTag document(nullptr);
    document.AddLayerFilters(list_of({first, filter(nullptr, {x}), other, second, filter("", {x}), filter("", {y})}));
    EXPECT_EQ(document.GetNumberOfLayerFilters(), 4); // an empty name is no name to share
    // second has the name of first, so its member y moves over and second is left empty.
    expectMembers({{first, {x, y}}, {other, {x}}, {second, {}}});

    // x goes in twice, and the release below still has to leave the document empty.
    document.AddLayer(x);
    document.AddLayer(x);
    document.ReleaseLayerAndLayerFilters();
    EXPECT_EQ(document.GetNumberOfEntities(), 0);
    EXPECT_TRUE(first->dead() && other->dead() && x->dead());
    // y was a member of a filter but not a layer of this document, so it isn't released with it.
    EXPECT_FALSE(y->dead());
}

TEST(DocumentLoadingTest, AMemberThatTheNewGroupRefusesStays) {
    BODY *const a = make_cube(), *const b = make_cube();
    QEBGROUP *const from = layer(1, {a, b}), *const to = layer(2, {});
    from->set_collection_empty_behavior(1); // it would go with its last member
    Ko_DocumentTag document(nullptr);
    kernel_test_plan plan;
    plan.fail("api_ct_add_to_group", 1, 2);
    document.moveEntitiesFromOneGroupToAnother(from, to);
    // a went over before the failure; b was refused and must still be in the old group, which
    // therefore lives on.
    EXPECT_FALSE(from->dead());
    expectMembers({{from, {b}}, {to, {a}}});
    // A null group on either side changes nothing; the call after these two still finds b to move.
    document.moveEntitiesFromOneGroupToAnother(from, nullptr);
    document.moveEntitiesFromOneGroupToAnother(nullptr, to);
    document.moveEntitiesFromOneGroupToAnother(from, to);
    EXPECT_TRUE(from->dead());
    expectMembers({{to, {a, b}}});
}

} // namespace
