/*
 * Puts attributes on a cube, its faces and a few loose entities, and asks
 * VORNTolmAttributeExporter what it reads from them. Two questions run through the tests: which of
 * several competing attributes, owners or layer sources wins, and which code and output values a
 * query leaves when it finds nothing. Most tests use the fixture's exporter, which has no
 * document; the last one sets it against an exporter that has one.
 */
#include <gtest/gtest.h>

#include <functional>
#include <limits>
#include <sstream>

#include "attributes/VORNTolmAttributeExporter.h"
#include "attributes/VORNTolmBRepAttribTransfer.h"
#include "foundation/text.h"
#include "model/ko_doctag.h"
#include "model/named_attributes.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/documents/geometry_exporter.h"
#include "platform/kernel/entities/named_attrib.h"
#include "platform/kernel/modelling/queries.h"
#include "tests/support/brep_reader.h"
#include "tests/support/default_options.h"
#include "tests/support/sample_bodies.h"

namespace {

using namespace Ko_AttribName;
using Exporter = VORNTolmAttributeExporter;

struct AttributeExporterTest : DefaultOptionsTest {
    // "red green blue fourth", or "" for none
    std::string colourOf(ENTITY* entity) {
        // Starts at -1 so that a component left unwritten by a successful query would show in the
        // text.
        double rgba[4] = {-1, -1, -1, -1};
        if (!exporter.GetColor(idOf(entity), rgba).IsSuccess()) return "";
        std::ostringstream text;
        text << rgba[0] << ' ' << rgba[1] << ' ' << rgba[2] << ' ' << rgba[3];
        return text.str();
    }
    QEBGROUP* layerOf(ENTITY* entity) {
        QEBGROUP* layer = nullptr;
        // The result code is dropped; a query that sets nothing leaves the null from above.
        exporter.GetLayer(idOf(entity), layer);
        return layer;
    }

    // Asks after each name that is written, the last first: each value hides those before it.
    template <class Attribute, class Value>
    void eachHidesTheOneBefore(QEBIResult (Exporter::*query)(VORNIdentifier const&, Value&),
                               std::vector<std::pair<char const*, decltype(Attribute().value())>> const& written) {
        // Without this option the attributes with the Old names are not read, and the lists that
        // begin with one would fail at their first entry.
        Ko_OptionDoc::TranslateOldTolmGenericAttributes->SetValue(true);
        for (auto const& [name, value] : written) {
            // Earlier attributes stay on the body, so each new one has to win against all those
            // before it.
            new Attribute(body, name, value);
            Value found{};
            EXPECT_EQ((exporter.*query)(idOf(body), found), VORN_S_OK) << name;
            // The stored type may differ from the queried one, as with the integers behind GetPick
            // and GetShow, so the expected value is converted first.
            EXPECT_TRUE(found == Value(value)) << name;
        }
    }

    // Without a document, a layer asked for by number is looked up in the map given to
    // SetLayerMap.
    Exporter exporter{nullptr};
    BODY* const body = make_cube();
    FACE* const face = first_face(body);
};

TEST_F(AttributeExporterTest, AColourIsTheNearestOwnersButNotForEdgesOfFaces) {
    ENTITY_LIST edges, wireEdges, wireVertices;
    api_get_edges(body, edges);
    BODY* const wire = make_wire({{0, 0, 0}, {1, 0, 0}}, {{0, 1}});
    api_get_edges(wire, wireEdges);
    api_get_vertices(wire, wireVertices);
    EXPECT_EQ(colourOf(face), "");

    // Both bodies get the same colour. The cube's face and the wire's edge and vertex take it
    // over, but the cube's edge does not.
    for (BODY* const each : {body, wire}) Ko_AttribTransfer::setColor(each, {0.2, 0.4, 0.6}, false, false);
    EXPECT_EQ(colourOf(face), "0.2 0.4 0.6 0");
    EXPECT_EQ(colourOf(edges[0]), "");
    EXPECT_EQ(colourOf(wireEdges[0]), "0.2 0.4 0.6 0");
    EXPECT_EQ(colourOf(wireVertices[0]), "0.2 0.4 0.6 0");
    new ATTRIB_COL(edges[0], 2);
    // The edge's own colour does not reach its vertex either, although the edge is the nearer
    // owner.
    EXPECT_EQ(colourOf(static_cast<EDGE*>(edges[0])->start()), "");

    // None of the face's attributes is removed in between, yet the answer changes at each step:
    // the material hides the body's colour, the RGB value hides the material, and the colour index
    // hides both.
    new ATTRIB_RENDER(face, new RH_MATERIAL(rgb_color(0.5, 0.5, 0.5)));
    EXPECT_EQ(colourOf(face), "0.5 0.5 0.5 0");
    new ATTRIB_RGB(face, {1, 0.5, 0});
    EXPECT_EQ(colourOf(face), "1 0.5 0 0");
    new ATTRIB_COL(face, 2);
    EXPECT_EQ(colourOf(face), "0 1 0 0");
}

TEST_F(AttributeExporterTest, ColourIndexesRepeatAfterEight) {
    // The index counts by its remainder after division by eight, with the sign dropped: 9 leaves
    // 1, and -1 gives the colour of 1, not that of 7 as wrapping round would. The smallest int has
    // no positive counterpart, so dropping its sign before dividing would overflow; it is a
    // multiple of eight and has to give the colour of 0.
    struct {
        int index;
        char const* colour;
    } const cases[] = {{0, "0 0 0 0"}, {4, "0 1 1 0"},  {7, "1 1 1 0"},
                       {9, "1 0 0 0"}, {-1, "1 0 0 0"}, {std::numeric_limits<int>::min(), "0 0 0 0"}};
    for (auto const& each : cases) {
        VERTEX* const vertex = vertex_at({0, 0, 0});
        new ATTRIB_COL(vertex, each.index);
        EXPECT_EQ(colourOf(vertex), each.colour) << each.index;
    }
}

TEST_F(AttributeExporterTest, GenericNamesBeatOursAndOursTheOldOnes) {
    VORNString name;
    new ATTRIB_GEN_STRING(body, OldName, "old");
    EXPECT_EQ(exporter.GetName(idOf(body), name), VORN_E_ERROR); // read on request only

    eachHidesTheOneBefore<ATTRIB_GEN_STRING>(&Exporter::GetName, {{OldName, "old"}, {Name, "own"}});
    // The narrow names from the call before are still on the body, so this wide one has to beat
    // both.
    eachHidesTheOneBefore<ATTRIB_GEN_WSTRING>(&Exporter::GetName, {{GenericName, L"Größe"}});
    // GetLayer is overloaded; naming int as the value type selects the form that answers with a
    // number.
    eachHidesTheOneBefore<ATTRIB_GEN_INTEGER, int>(&Exporter::GetLayer, {{OldLayer, 3}, {Layer, 2}, {GenericLayer, 1}});
    eachHidesTheOneBefore<ATTRIB_GEN_INTEGER>(&Exporter::GetLineType,
                                              {{OldLineType, 3}, {LineType, 2}, {GenericLineType, 1}});
    eachHidesTheOneBefore<ATTRIB_GEN_INTEGER>(&Exporter::GetLineFont, {{LineFont, 2}, {GenericLineFont, 1}});
    eachHidesTheOneBefore<ATTRIB_GEN_REAL>(&Exporter::GetThickness,
                                           {{OldThickness, 3.5}, {Thickness, 2.5}, {GenericThickness, 1.5}});
    // As booleans the values alternate, 1, 0, 5 for pick and 0, 5, 0 for show, so an answer taken
    // from the attribute before cannot pass. They also show that any non-zero number such as 5
    // means true.
    eachHidesTheOneBefore<ATTRIB_GEN_INTEGER>(&Exporter::GetPick, {{OldPick, 1}, {Pick, 0}, {GenericPick, 5}});
    eachHidesTheOneBefore<ATTRIB_GEN_INTEGER>(&Exporter::GetShow, {{OldShow, 0}, {Show, 5}, {GenericShow, 0}});
}

// Importers tell "there is none" from "no such entity" by codes that differ from query to query.
TEST_F(AttributeExporterTest, EachQueryHasItsCodesForNothingFound) {
    using Id = VORNIdentifier const&;
    constexpr long F = VORN_E_FAIL, E = VORN_E_ERROR, A = VORN_E_INVALID_ARGUMENT;
    double rgba[4] = {}, thickness = 0;
    int number = 5, type = 5, count = 5;
    // These outputs start at the opposite of what an entity without attributes gives where that
    // can be checked: picked goes from true to false and visible from false to true. A query that
    // should leave them alone is caught in the same way.
    bool picked = true, visible = false, unbounded = true, flag = false;
    // The list pointer starts non-null so that clearing it can be seen.
    VORNString text, *names = &text;
    QEBGROUP* layer = nullptr;
    VORNIdentifier publisher, context;
    VORN_Attribute_Line_Font font{7};
    VORN_Attribute_Line_Cap cap{7};
    VORN_Attribute_Line_Join join{7};
    struct {
        char const* what;
        std::function<QEBIResult(Id)> ask;
        // The first code is for a living entity without the attribute, the second for an
        // identifier that leads to no living entity. Show has success as its first code, because
        // an entity that says nothing counts as visible.
        long none, noEntity;
    } const queries[] = {
        {"colour", [&](Id id) { return exporter.GetColor(id, rgba); }, E, A},
        {"thickness", [&](Id id) { return exporter.GetThickness(id, thickness); }, E, E},
        {"pick", [&](Id id) { return exporter.GetPick(id, picked); }, E, E},
        {"show", [&](Id id) { return exporter.GetShow(id, visible); }, 0, E},
        {"line type", [&](Id id) { return exporter.GetLineType(id, type); }, E, E},
        {"line style", [&](Id id) { return exporter.GetLineStyle(id, font, cap, cap, join, cap, cap); }, E, E},
        {"line weight", [&](Id id) { return exporter.GetLineWeight(id, type); }, E, E},
        {"name", [&](Id id) { return exporter.GetName(id, text); }, E, A},
        {"alias", [&](Id id) { return exporter.GetAlias2(id, text); }, F, A},
        {"aliases", [&](Id id) { return exporter.GetAlias(id, publisher, context, count, names); }, F, A},
        {"text id", [&](Id id) { return exporter.GetId(id, text); }, F, F},
        {"number", [&](Id id) { return exporter.GetID(id, type); }, F, F},
        {"surface", [&](Id id) { return exporter.GetSurfaceUnboundedness(id, unbounded); }, E, E},
        {"plane", [&](Id id) { return exporter.GetPlaneUnboundedness(id, flag); }, F, F},
        {"layer group", [&](Id id) { return exporter.GetLayer(id, layer); }, F, F},
        {"layer", [&](Id id) { return exporter.GetLayer(id, number); }, F, A},
        {"layer name", [&](Id id) { return exporter.GetLayerName(id, text); }, F, F},
        {"layer colour", [&](Id id) { return exporter.GetLayerColor(id, rgba); }, F, F},
        {"layer state", [&](Id id) { return exporter.GetLayerState(id, flag); }, F, F},
    };
    VERTEX *const bare = vertex_at({0, 0, 0}), *const deleted = vertex_at({1, 0, 0});
    deleted->lose();
    int surface = 1; // geometry goes out as objects of its own, which are no entities
    VORNIdentifier const geometry(&surface, VORNGeometryExporter::VORNGeometryTypeSurface, nullptr, "", {});
    // These identifiers go first because the queries on the bare vertex overwrite the outputs, and
    // the check below needs them untouched.
    for (auto const& query : queries)
        for (Id id : {idOf(nullptr), idOf(deleted), geometry}) EXPECT_EQ(query.ask(id), query.noEntity) << query.what;
    EXPECT_TRUE(number == 5 && picked && !visible && thickness == 0);
    for (auto const& query : queries) EXPECT_EQ(query.ask(idOf(bare)), query.none) << query.what;
    // The defaults for an entity that carries nothing: layer 0, not picked, visible, thickness -1
    // and a bounded surface.
    EXPECT_TRUE(number == 0 && !picked && visible && thickness == -1 && !unbounded);
    // Line type and line weight leave their shared output at 5. The line style query resets the
    // font to 0 but leaves caps and join at 7.
    EXPECT_TRUE(type == 5 && text.isEmpty() && count == 0 && !names && font == 0 && cap == 7 && join == 7);
}

TEST_F(AttributeExporterTest, AllNamesAreAliases) {
    int count = 0;
    VORNString* names = nullptr;
    VORNIdentifier publisher, context;
    for (char const* name : {"bolt", "M8"}) new ATTRIB_GEN_STRING(body, Name, name);
    // GetAlias lists the Name attributes and leaves this one out, hence the count of two;
    // GetAlias2 is the query that reads it.
    new ATTRIB_GEN_STRING(body, Alias, "other");
    ASSERT_EQ(exporter.GetAlias(idOf(body), publisher, context, count, names), VORN_S_OK);
    ASSERT_EQ(count, 2);
    EXPECT_TRUE(names[0] == "bolt" && names[1] == "M8");
    // Each successful GetAlias is paired with a release before count and names are used again; the
    // failing one at the end has nothing to give back.
    exporter.ReleaseAlias(count, names);
    VORNString other;
    EXPECT_EQ(exporter.GetAlias2(idOf(body), other), VORN_S_OK);
    EXPECT_TRUE(other == "other");

    new ATTRIB_GEN_WSTRING(face, Name, L"Fläche");
    ASSERT_EQ(exporter.GetAlias(idOf(face), publisher, context, count, names), VORN_S_OK);
    EXPECT_TRUE(count == 1 && names[0] == L"Fläche");
    exporter.ReleaseAlias(count, names);
    // Next to a wide name this attribute makes GetAlias fail, whereas the body with its narrow
    // names answered in spite of having one.
    new ATTRIB_GEN_STRING(face, Alias, "other");
    EXPECT_EQ(exporter.GetAlias(idOf(face), publisher, context, count, names), VORN_E_FAIL);
}

TEST_F(AttributeExporterTest, MarksTellUnboundedGeometry) {
    bool unbounded = true;
    // A body or face without the mark is answered as bounded, while the bare vertex in the table
    // of codes gets VORN_E_FAIL from the same query.
    for (ENTITY* const each : {static_cast<ENTITY*>(body), static_cast<ENTITY*>(face)}) {
        EXPECT_EQ(exporter.GetPlaneUnboundedness(idOf(each), unbounded), VORN_S_OK);
        EXPECT_FALSE(unbounded);
    }
    VORNTolmBRepAttribTransfer::SetPlaneUnboundedness(face);
    EXPECT_EQ(exporter.GetPlaneUnboundedness(idOf(face), unbounded), VORN_S_OK);
    EXPECT_TRUE(unbounded);
    // The value decides and not the mere presence of the attribute: 0 means bounded.
    new ATTRIB_GEN_INTEGER(face, UnboundedSurface, 0);
    EXPECT_EQ(exporter.GetSurfaceUnboundedness(idOf(face), unbounded), VORN_S_OK);
    EXPECT_FALSE(unbounded);
}

TEST_F(AttributeExporterTest, AnEntityIsOnItsOwnLayerOrOnTheNearestOwners) {
    QEBGROUP* const whole = decorate({body}, {.layer = 7}).front();
    // The face is now in a group that is no layer. That group must not end the search, which goes
    // on to the body and finds layer 7.
    decorate({face}, {.selection_set = "bottom"});
    EXPECT_EQ(layerOf(face), whole);
    int number = 0;
    EXPECT_EQ(exporter.GetLayer(idOf(face), number), VORN_S_OK);
    EXPECT_EQ(number, 7);

    Ko_OptionDoc::SearchLayersThruMultipleLevels->SetValue(false);
    // With the option off only the face's own groups count, so the body's layer is out of reach.
    EXPECT_EQ(exporter.GetLayer(idOf(face), number), VORN_E_FAIL);
    QEBGROUP* const own = decorate({face}, {.layer = 3}).front();
    EXPECT_EQ(layerOf(face), own);
    Ko_OptionDoc::SearchLayersThruMultipleLevels = nullptr; // as good as on
    EXPECT_EQ(layerOf(face), own);
    // The loop has no layer of its own and finds the face's only by going up to its owner, which
    // shows that the search over several levels is on.
    EXPECT_EQ(layerOf(face->loop()), own);
}

TEST_F(AttributeExporterTest, ALayerHasANameAColourAndAState) {
    QEBGROUP* const layer = decorate({body}, {.layer = 7}).front();
    VORNString name;
    double rgba[4] = {};
    bool current = true;
    // There is a layer but it has no name, which gives VORN_E_ERROR; an entity without any layer
    // gets VORN_E_FAIL.
    EXPECT_EQ(exporter.GetLayerName(idOf(body), name), VORN_E_ERROR);
    EXPECT_EQ(exporter.GetLayerColor(idOf(body), rgba), VORN_E_ERROR);
    EXPECT_EQ(exporter.GetLayerState(idOf(body), current), VORN_S_OK);
    EXPECT_TRUE(current); // never said: left alone

    Ko_AttribTransfer::setLabel(layer, "walls");
    Ko_AttribTransfer::setColor(layer, {0, 0, 1}, false, false);
    Ko_AttribTransfer::setCurrent(layer, false);
    EXPECT_EQ(exporter.GetLayerName(idOf(body), name), VORN_S_OK);
    EXPECT_EQ(exporter.GetLayerColor(idOf(body), rgba), VORN_S_OK);
    EXPECT_EQ(exporter.GetLayerState(idOf(body), current), VORN_S_OK);
    EXPECT_TRUE(name == "walls" && rgba[2] == 1 && !current);

    // A layer name on the entity itself hides the label of the layer it is on.
    new ATTRIB_GEN_STRING(body, LayerName, "hidden");
    EXPECT_EQ(exporter.GetLayerName(idOf(body), name), VORN_S_OK);
    EXPECT_TRUE(name == "hidden");
}

TEST_F(AttributeExporterTest, LayersAreFoundByNumberInTheDocumentOrElseInTheMap) {
    QEBGROUP *const unnumbered = new QEBGROUP, *const three = decorate({}, {.layer = 3}).front(),
                    *const four = decorate({}, {.layer = 4}).front();
    // This layer has no number and goes into the document first, so the search must step over it.
    // Asking for -1 must not find it either.
    Ko_AttribTransfer::setGroupType(unnumbered, Ko_AttribTransfer::LayerGroup);
    Ko_AttribTransfer::setLabel(four, "roof");
    Ko_DocumentTag document(nullptr);
    for (QEBGROUP* const each : {unnumbered, three, four}) document.AddLayer(each);
    VORNHashMap<int, QEBGROUP*> map;
    // The map leads from 3 to the group numbered 4 on purpose: the answer then tells whether the
    // document or the map was used.
    map.Add(3, four);

    Exporter ofDocument(&document);
    // This exporter has both sources, and the document has to win.
    ofDocument.SetLayerMap(map);
    exporter.SetLayerMap(map);
    QEBGROUP* found = unnumbered;
    EXPECT_TRUE(ofDocument.GetLayer(3, found));
    EXPECT_EQ(found, three);
    EXPECT_FALSE(ofDocument.GetLayer(-1, found));
    // A failed search clears the group found before, so callers cannot go on with a stale one.
    EXPECT_EQ(found, nullptr);
    EXPECT_TRUE(exporter.GetLayer(3, found));
    EXPECT_EQ(found, four);

    VORNString name;
    double rgba[4] = {};
    bool current = false;
    EXPECT_EQ(ofDocument.GetLayerName(4, name), VORN_S_OK);
    EXPECT_TRUE(name == "roof");
    EXPECT_EQ(ofDocument.GetLayerColor(4, rgba), VORN_E_ERROR); // it has none
    // A layer without a state is a failure when asked for by number, whereas the query by entity
    // succeeds and leaves its output alone.
    EXPECT_EQ(ofDocument.GetLayerState(4, current), VORN_E_FAIL);
    Ko_AttribTransfer::setCurrent(four, true);
    EXPECT_EQ(ofDocument.GetLayerState(4, current), VORN_S_OK);
    EXPECT_TRUE(current);
    // The map knows only the number 3, so there is no layer to ask.
    EXPECT_EQ(exporter.GetLayerName(9, name), VORN_E_FAIL);
    EXPECT_EQ(exporter.GetLayerColor(9, rgba), VORN_E_FAIL);
    EXPECT_EQ(exporter.GetLayerState(9, current), VORN_E_FAIL);
}

} // namespace
