/*
 * Checks where the components of an assembly end up, how large they become and which names,
 * colours, layers and aliases they carry. The AssembliesTest cases script an assembly, import it
 * by constructing Assembled, and compare its bodies with ones built separately. Most ComponentTest
 * cases fill a definition by hand and call GetComponentEntities for one component. A placement has
 * nine numbers for the matrix and three for the translation, and in a product the left factor
 * applies first.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <stdexcept>
#include <string>

#include "assembly/placement.h"
#include "attributes/VORNFlatTolmAssemblyAttribTransfer.h"
#include "foundation/product_data.h"
#include "model/named_attributes.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/modelling/groups.h"
#include "tests/assembly/scripted_assembly.h"
#include "tests/assembly/whereabouts.h"
#include "tests/attributes/alias_source.h"
#include "tests/support/body_variants.h"
#include "tests/support/real_parts.h"
#include "tests/support/soundness.h"
#include "tests/support/stray_geometry.h"
#include "tests/support/structure.h"

namespace {

using Id = VORNIdentifier;

constexpr double infinite = std::numeric_limits<double>::infinity(), unknown = std::numeric_limits<double>::quiet_NaN();

std::string nameOf(ENTITY* entity) {
    VORNString name;
    ko_named_value(entity, Ko_AttribName::Name, name);
    return static_cast<char const*>(VORNStringAsciiCharUtil(name));
}

TEST_F(AssembliesTest, EveryBodyStandsWhereTheMatrixPutsIt) {
    struct {
        char const* what;
        Place at;
        // Lengths grow by this and areas by its square. The sign of the scale does not count: a
        // matrix of 2 with scale -1 gives 2.
        double scale = 1, size = 1; // size 0: none that holds in all directions
    } const cases[] = {
        {"turned and moved", {0, 1, 0, -1, 0, 0, 0, 0, 1, 7, 0, 0}},
        {"mirrored", {-1, 0, 0, 0, 1, 0, 0, 0, 1, 1, 2, 3}},
        {"doubled by the matrix", {2, 0, 0, 0, 2, 0, 0, 0, 2, 1, 2, 3}, 1, 2},
        {"tripled beside the matrix", {0, 1, 0, -1, 0, 0, 0, 0, 1, 7, 0, 0}, 3, 3},
        {"doubled and turned inside out", {2, 0, 0, 0, 2, 0, 0, 0, 2, 1, 2, 3}, -1, 2},
        {"stretched", {1, 0, 0, 0, 3, 0, 0, 0, 1, 0, 5, 0}, 1, 0},
        {"shrunk along one axis", {1, 0, 0, 0, 1, 0, 0, 0, 0.999, 0, 5, 0}, 1, 0},
    };
    for (sample_body const& sample : sample_bodies())
        for (auto const& each : cases) {
            SCOPED_TRACE(std::string(sample.name) + " " + each.what);
            ScriptedAssembly source;
            Id const part = source->part("part", [&] { return list_of({sample.make()}); });
            source->place({}, part, "where it was modelled");
            source->place({}, part, "a copy", each.at, each.scale);
            source->place({}, part, "the original", each.at, each.scale);
            Assembled const target(source);
            EXPECT_EQ(target.result, VORN_S_OK);
            std::vector<BODY*> const bodies = target.bodies();
            ASSERT_EQ(bodies.size(), 3u);
            BODY* const first = bodies[0];
            EXPECT_TRUE(isAt(first, sample.make(), unmoved));
            // The scale multiplies the matrix but not the translation: a scale of 3 turns 1 into
            // 3, while 7 stays 7.
            Place at = each.at;
            for (std::size_t i = 0; i < 9; ++i) at[i] *= each.scale;
            for (BODY* const body : {bodies[1], bodies[2]}) {
                EXPECT_TRUE(isAt(body, first, at));
                // Turns, mirror images and uniform sizes must go into the geometry, leaving no
                // transform. A stretch stays on the body as one, even if it is just 0.999 along
                // one axis.
                EXPECT_EQ(body->transform() != nullptr, each.size == 0);
                // Compares truth values: where the unmoved body has no flaws the placed one may
                // have none, but a sample that is flawed from the start may stay so.
                EXPECT_GE(flawsOf(body).empty(), flawsOf(first).empty());
                if (each.size > 0) {
                    double const area = areaOf(first) * each.size * each.size;
                    EXPECT_NEAR(areaOf(body), area, 1e-5 * area);
                }
            }
        }
}

// The determinant is 2 * 4 * 1 = 8 with the cube root 2, and the 3 of the scale makes that a
// scaling of 6. The minus sign ends up in the affine part, whose determinant becomes -1.
TEST_F(AssembliesTest, AStretchedBodyKnowsItsSizeApart) {
    ScriptedAssembly source;
    source->place({}, source->part("part", [] { return list_of({make_cube()}); }), "",
                  {2, 0, 0, 0, 4, 0, 0, 0, 1, 0, 0, 0}, -3);
    // Copied, because the temporary Assembled and its bodies end with this statement.
    QEBtransf const at = Assembled(source).bodies()[0]->transform()->value();
    EXPECT_NEAR(at.scaling(), 6, 1e-12);
    EXPECT_NEAR(at.affine().determinant(), -1, 1e-12);
    EXPECT_TRUE(at.reflect());
}

// Else radii would change a little with each level of an assembly.
TEST_F(AssembliesTest, ATurnMakesNothingLargerByItsRounding) {
    // For these angles the squares of sine and cosine may miss 1 by a rounding error. The
    // comparison is exact, as a tolerance would let that error through.
    for (int i = 1; i < 30; ++i)
        for (double const scale : {1.0, -1.0}) {
            double const c = std::cos(0.1 * i), s = std::sin(0.1 * i), turn[12] = {c, s, 0, -s, c, 0, 0, 0, 1};
            EXPECT_EQ(ko_placement({turn, scale}, 1.0)->scaling(), scale);
        }
}

// Rounded to few digits, a turn is a slight stretch if taken literally. Rows of 0.8660 and 0.5 are
// about 0.99998 long and must still count as a turn, whereas the 0.999 in the first test counts as
// a stretch.
TEST_F(AssembliesTest, ATurnWithFewDigitsBendsNoPart) {
    struct {
        Place at;
        double size;
    } const cases[] = {
        {{0.790971, 0.481736, -0.377221, -0.377221, 0.869357, 0.319254, 0.481736, -0.110225, 0.869357, 300, 0, 0}, 1},
        {{0.7910, 0.4817, -0.3772, -0.3772, 0.8694, 0.3193, 0.4817, -0.1102, 0.8694, 300, 0, 0}, 1},
        {{0.8660, 0.5, 0, -0.5, 0.8660, 0, 0, 0, 1, 300, 0, 0}, 1},
        {{11.7489, 3.52902, 22.2412, -19.9103, -10.0929, 12.1191, 10.5215, -23.04, -1.90221, 0, 300, 0}, 25.4},
    };
    for (real_part const& part : real_parts())
        for (auto const& [at, size] : cases) {
            SCOPED_TRACE(testing::Message() << part.name << ", " << size << " times as large");
            ScriptedAssembly source;
            source->place({}, source->part("part", [&] { return list_of({part.make()}); }), "turned", at);
            Assembled const target(source);
            ASSERT_EQ(target.bodies().size(), 1u);
            BODY* const body = target.bodies()[0];
            EXPECT_EQ(body->transform(), nullptr);
            EXPECT_EQ(flawsOf(body), "");
            EXPECT_NEAR(areaOf(body) / (size * size), part.area, 1e-5 * part.area);
        }
}

TEST_F(AssembliesTest, AnEnlargedBodyIsTolerantWhereItsGapsGrew) {
    for (bool const isVertexOff : {false, true}) {
        ScriptedAssembly source;
        Id const part = source->part("part", [&] {
            BODY* const body = make_cube();
            auto* const edge = static_cast<EDGE*>(edgesOf(body)[0]);
            // About 0.71 times QEBresabs long, so the cube still has no flaws. Enlarged by 25.4
            // the gap is about 18 times QEBresabs, and the importer has to make the body tolerant
            // there.
            QEBvector const hair = QEBvector(0.5, 0.4, 0.3) * QEBresabs;
            isVertexOff ? move_vertex(edge, hair) : void(move_curve(edge, hair));
            EXPECT_EQ(flawsOf(body), "");
            return list_of({body});
        });
        source->place({}, part, "in inches", {25.4, 0, 0, 0, 25.4, 0, 0, 0, 25.4, 0, 0, 0});
        Assembled const target(source);
        ASSERT_EQ(target.bodies().size(), 1u);
        EXPECT_EQ(flawsOf(target.bodies()[0]), "");
    }
}

// The part's own matrix applies before that of the row. Inches are converted once for the whole
// way, not once per level, and that goes for the translation as well as the matrix.
TEST_F(AssembliesTest, InchesBecomeMillimetresAtEveryLevel) {
    ScriptedAssembly source(VORNUnitInch);
    Id const part = source->part("part", [] { return list_of({make_cube()}); });
    Id const row = source->AddSubAssembly("row");
    Place const turned{0, 1, 0, -1, 0, 0, 0, 0, 1, 7, 0, 0}, doubled{2, 0, 0, 0, 2, 0, 0, 0, 2, 1, 2, 3};
    source->place(row, part, "first", doubled);
    source->place({}, row, "row", turned);
    Assembled const target(source);
    ASSERT_EQ(target.bodies().size(), 1u);
    Place at = doubled * turned;
    for (double& each : at) each *= 25.4;
    EXPECT_TRUE(isAt(target.bodies()[0], make_cube(), at));
}

TEST_F(AssembliesTest, APlaceThatCannotBeCostsTheComponent) {
    // The second case has one row of thirds and one of sevenths, which are parallel, so its
    // determinant is zero but for rounding and a comparison with exactly zero might miss it.
    struct {
        char const* what;
        Place at;
        double scale = 1;
    } const cases[] = {
        {"flat", {1, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0}},
        {"flat but for rounding", {1. / 3, 1. / 3, 1. / 3, 1. / 7, 1. / 7, 1. / 7, 0, 1, 0.1, 0, 0, 0}},
        {"no size", unmoved, 0},
        {"nowhere", movedBy(infinite, 0, 0)},
        {"undefined", {1, 0, 0, 0, unknown, 0, 0, 0, 1, 0, 0, 0}},
        {"undefined size", unmoved, unknown},
    };
    BODY* const unplaced = make_cube();
    for (auto const& each : cases) {
        SCOPED_TRACE(each.what);
        ScriptedAssembly source;
        Id const part = source->part("part", [] { return list_of({make_cube()}); });
        source->place({}, part, "sound");
        source->place({}, part, "Bolt", each.at, each.scale);
        VORNEventRecorder const heard;
        // Counted before the target exists and again after it is gone, so a body made for the
        // component that is left out would show.
        long const before = undoable::living();
        {
            Assembled const target(source);
            EXPECT_EQ(target.result, VORN_S_PARTIAL);
            ASSERT_EQ(target.bodies().size(), 1u);
            EXPECT_TRUE(isAt(target.bodies()[0], unplaced, unmoved));
        }
        EXPECT_EQ(undoable::living(), before) << "the left out body stays behind";
        std::vector<VORNWarningEvent> const warnings = heard.GetEvents<VORNWarningEvent>();
        ASSERT_EQ(warnings.size(), 1u);
        EXPECT_NE(warnings[0].text.find("Bolt"), std::string::npos);
        EXPECT_NE(warnings[0].text.find("placement"), std::string::npos);
    }
}

// One definition that holds a thing of each kind, placed by hand.
class ComponentTest : public AssembliesTest {
protected:
    // Empties the list first, so that indices start at 0 in every call. The 10.0 converts the
    // component's translation but not the lengths inside the definition: a component moved by 2
    // puts a cube from the origin at 20.
    QEBIResult place(Id component, bool copy, bool isSubAssembly = false) {
        placed.clear();
        return importer.GetComponentEntities(VORNDocumentHandle(definition), component, source.told, copy,
                                             VORNMorph3D(10.0), placed, isSubAssembly);
    }
    void define(ENTITY_LIST entities) { definition->AppendNativeEntityList(&entities); }

    // The order of declaration matters: the part needs the source, the components need the part,
    // and the importer needs the target.
    ScriptedAssembly source;
    Id const m8 = source->part("M8", [] { return ENTITY_LIST(); });
    // Being the first component in the root changes how it is named, so it must stay before the
    // other.
    Id const first = source->place({}, m8, "First", movedBy(1, 0, 0)),
             bolt = source->place({}, m8, "Bolt", movedBy(2, 0, 0));
    VORNHandleOf<VORNTolmDocument> const target{new VORNTolmDocument}, definition{new VORNTolmDocument};
    VORNFlatTolmAssemblyImporter importer{target};
    ENTITY_LIST placed;
};

// Eight things go in and six come out, in the same order: the associative collection and the
// selection set are left out.
TEST_F(ComponentTest, PlacesWhateverHasAPlace) {
    auto const xOf = [](ENTITY* vertex) { return static_cast<VERTEX*>(vertex)->geometry()->coords().x; };
    auto const pointOf = [](ENTITY* set) { return static_cast<QEBGROUP*>(set)->members()[0]; };
    auto *const set = new QEBGROUP, *const group = new QEBGROUP;
    // Sets this group apart from the plain ones: its point is expected to move along.
    set->set_collection_save_behavior(1);
    set->add_member(vertex_at({0, 1, 0}));
    auto* const associative = new QEBCOLLECTION;
    std::vector<ENTITY*> const own{make_cube(), vertex_at({0, 0, 0}), new WCS(QEBtransf()), set, group};
    auto* const chosen = new QEBGROUP; // names a point that stands elsewhere
    chosen->add_member(vertex_at({0, 0, 7}));
    define(list_of({own[0], own[1], own[2], own[3], own[4], chosen, associative,
                    decorate({own[0]}, {.selection_set = "left out"})[0]}));
    // Copying comes first, because the second pass moves the definition's own entities. The other
    // way round, the copies would start at 20 instead of 0.
    for (bool const copy : {true, false}) {
        VORNEventRecorder const heard;
        EXPECT_EQ(place(bolt, copy), VORN_S_OK);
        EXPECT_EQ(heard.GetEvents<VORNWarningEvent>().size(), copy ? 0u : 1u) << "of the group that is left out";
        std::vector<ENTITY*> const is = entries_of(placed);
        ASSERT_EQ(is.size(), 6u);
        EXPECT_EQ(boxOf(is[0]).first.x, 20) << "in the target's lengths";
        EXPECT_EQ(xOf(is[1]), 20);
        EXPECT_EQ(static_cast<WCS*>(is[2])->to_model().translation().x, 20);
        EXPECT_EQ(xOf(pointOf(is[3])), 20);
        EXPECT_EQ(is[4], group) << "it is the same for all";
        EXPECT_EQ(is[5], chosen);
        EXPECT_EQ(xOf(pointOf(chosen)), 0);
        // A body is named after component and part, a point or system after the component, and a
        // set not at all.
        EXPECT_EQ(nameOf(is[3]), "");
        EXPECT_EQ(nameOf(is[0]) + " " + nameOf(is[1]) + " " + nameOf(is[2]), "Bolt#M8 Bolt Bolt");
        for (std::size_t i = 0; i < 4; ++i) EXPECT_EQ(is[i] != own[i], copy);
        double const moved = copy ? 0 : 20;
        EXPECT_EQ(boxOf(own[0]).first.x, moved);
        EXPECT_EQ(xOf(own[1]), moved);
        EXPECT_EQ(xOf(pointOf(set)), moved);
    }
}

// The scale applies to the system's own origin and the unit to the translation, which makes 1 * 2
// + 5 * 10 = 52. The axes must not inherit the scale.
TEST_F(ComponentTest, SystemsKeepTheLengthOfTheirAxes) {
    define(list_of({new WCS(translate_transf({1, 0, 0}))}));
    place(source->place({}, m8, "Twice as large", movedBy(5, 0, 0), 2.0), true);
    QEBtransf const& at = static_cast<WCS*>(placed[0])->to_model();
    EXPECT_EQ(at.translation().x, 52);
    EXPECT_EQ((QEBvector(1, 0, 0) * at).len(), 1);
}

// The component's name goes before the body's, in the copy alone. The part's name follows a #,
// unless the component is the first in the root, or it or the part has no name.
TEST_F(ComponentTest, NamesTellTheWayDown) {
    BODY* const body = make_cube();
    decorate({body}, {.name = "Body"});
    define(list_of({body}));
    place(first, true);
    EXPECT_EQ(nameOf(placed[0]), "First;Body") << "the first root component keeps to its own";
    place(bolt, true, true);
    EXPECT_EQ(nameOf(placed[0]), "Bolt#M8|Body");
    place(source->place({}, source->part("", nullptr), "Nut"), true);
    EXPECT_EQ(nameOf(placed[0]), "Nut;Body");
    place(source->place({}, m8, ""), true);
    EXPECT_EQ(nameOf(placed[0]), "Body");
    EXPECT_EQ(nameOf(body), "Body");
}

// Whoever wrote a name reads it again, and may know one kind of text only.
TEST_F(ComponentTest, NamesStayAsWideAsTheyWere) {
    for (bool const isWide : {false, true}) {
        BODY* const body = make_cube();
        // The instance name has a letter beyond ASCII, and still a narrow name must remain narrow
        // when it is added.
        VORNString const old = isWide ? L"\u4e2d" : L"Body", instance(L"Stra\u00dfe");
        Ko_AttribTransfer::SetStringAttrib(body, Ko_AttribName::Name, old, true, 2, 1, 1, 2, true);
        VORNFlatTolmAssemblyAttribTransfer::SetInstanceName(body, instance, true);
        VORNString name;
        ko_named_value(body, Ko_AttribName::Name, name);
        EXPECT_TRUE(name.equals(VORNString(instance).append(L'|').append(old)));
        EXPECT_EQ(is_ATTRIB_GEN_WSTRING(find_named_attribute(body, Ko_AttribName::Name)), isWide);
    }
}

// Gives the same colour and visibility for any id, and notes who was named as publisher before the
// base class supplies the aliases.
struct Looks : AliasSource {
    QEBIResult GetColor(Id const&, double* rgba) override {
        // Two values lie outside 0 to 1; the tests expect them as 1, 0 and 0.5.
        std::copy_n(std::array{1.2, -0.1, 0.5}.begin(), 3, rgba);
        return VORN_S_OK;
    }
    QEBIResult GetShow(Id const&, bool& shown) override {
        shown = false;
        return VORN_S_OK;
    }
    QEBIResult GetAlias(Id const& id, Id& publisher, Id& context, int& count, VORNString*& names) override {
        publishers.push_back(publisher.GetNativeEntity());
        return AliasSource::GetAlias(id, publisher, context, count, names);
    }
    std::vector<void*> publishers;
};

TEST_F(ComponentTest, BodiesLookAsTheirComponentDoes) {
    Looks looks;
    source->SetAttributeExporter(&looks);
    BODY* const body = make_cube();
    new VORN_SOURCE_OBJECT_ATTRIB(body, Ko_AttribName::SourceEntity, &looks);
    define(list_of({body}));
    for (bool const transfer : {false, true}) {
        Ko_OptionDoc::TransferAttribute->SetValue(transfer);
        place(bolt, true);
        rgb_color colour;
        int shown = -1;
        EXPECT_EQ(Ko_AttribTransfer::getColor(placed[0], colour), transfer);
        EXPECT_EQ(Ko_AttribTransfer::getShow(placed[0], shown), transfer);
        std::array<double, 4> const is{colour.red(), colour.green(), colour.blue(), 1. * shown};
        EXPECT_EQ(is, transfer ? (std::array{1., 0., .5, 0.}) : (std::array{0., 0., 0., -1.}));
        // One pair of names was asked for the component and one for its part, as the publishers
        // show.
        EXPECT_EQ(aliasesOf(placed[0]), (Names{"first", "second", "first", "second"}));
    }
    EXPECT_EQ(looks.publishers[0], bolt.GetNativeEntity());
    EXPECT_EQ(looks.publishers[1], m8.GetNativeEntity()) << "what the whole assembly publishes";
    EXPECT_EQ(looks.askedAs.second, bolt.GetNativeEntity());
    place(first, true);
    EXPECT_EQ(aliasesOf(placed[0]), (Names{"first", "second"}));
    EXPECT_EQ(looks.lent, 0);
}

// A translated body has its colour on each face, too.
TEST_F(ComponentTest, FacesShowTheComponentsColourUnlessTheyHaveTheirOwn) {
    Looks looks;
    source->SetAttributeExporter(&looks);
    Ko_OptionDoc::TransferAttribute->SetValue(true);
    rgb_color const red(1, 0, 0), blue(0, 0, 1), components(1, 0, 0.5);
    BODY* const body = make_cube();
    // The first face has the colour of its body, which does not count as its own, so the
    // component's replaces it. The next face differs and keeps its blue.
    for (ENTITY* const each : {static_cast<ENTITY*>(body), static_cast<ENTITY*>(first_face(body))})
        Ko_AttribTransfer::setColor(each, red, false, false);
    Ko_AttribTransfer::setColor(first_face(body)->next(), blue, false, false);
    define(list_of({body, new WCS(QEBtransf())}));
    place(bolt, true);
    FACE* const face = first_face(static_cast<BODY*>(placed[0]));
    rgb_color first, second;
    Ko_AttribTransfer::getColor(face, first);
    Ko_AttribTransfer::getColor(face->next(), second);
    EXPECT_TRUE(first == components);
    EXPECT_TRUE(second == blue);
    EXPECT_FALSE(Ko_AttribTransfer::getColor(placed[1], first)) << "only bodies have looks";
}

// The definition does not contain the layer, so the importer has to find it through the body that
// is copied.
TEST_F(ComponentTest, CopiesJoinEvenLayersThatNobodyLists) {
    BODY* const body = make_cube();
    QEBGROUP* const layer = decorate({body}, {.layer = 7}).front();
    define(list_of({body}));
    place(bolt, true);
    EXPECT_EQ(entries_of(layer->members()), (std::vector<ENTITY*>{body, placed[0]}));
}

// The attribute sits on a face, so the bodies passed have to be searched. A single pair of names
// at the end shows that the call without a source added none.
TEST_F(ComponentTest, AliasesCanBeAskedForLater) {
    Looks looks;
    BODY* const body = make_cube();
    new VORN_SOURCE_OBJECT_ATTRIB(first_face(body), Ko_AttribName::SourceEntity, &looks);
    ENTITY_LIST bodies = list_of({body});
    EXPECT_EQ(importer.TransferAlias(m8, &bodies), VORN_S_OK); // it has no source yet
    source->SetAttributeExporter(&looks);
    importer.ImportAssemblies(source.told);
    EXPECT_EQ(importer.TransferAlias(m8, nullptr), VORN_S_OK);
    EXPECT_EQ(importer.TransferAlias(m8, &bodies), VORN_S_OK);
    EXPECT_EQ(aliasesOf(first_face(body)), (Names{"first", "second"}));
    EXPECT_EQ(looks.publishers.back(), m8.GetNativeEntity());
}

std::string told; // what the host heard last

// The host gets the two bodies without the point. What it throws must not disturb the import,
// which still places all three entities.
TEST_F(ComponentTest, AHostThatListensHearsOfTheBodies) {
    define(list_of({make_cube(), vertex_at({0, 0, 0}), make_cube()}));
    VORNTolmSetProductDataCallback([](ENTITY_LIST* bodies, char const* first, char const* second, char const* name,
                                      bool isSubAssembly) {
        told =
            std::to_string(bodies->count()) + (first || second ? " ?" : " ") + name + (isSubAssembly ? " of many" : "");
        throw std::runtime_error("a host's own trouble");
    });
    EXPECT_EQ(place(bolt, true, true), VORN_S_OK);
    // Taken away before the checks, as the next import would call it again.
    VORNTolmSetProductDataCallback(nullptr);
    EXPECT_EQ(told, "2 Bolt of many");
    EXPECT_EQ(placed.count(), 3);
}

} // namespace
