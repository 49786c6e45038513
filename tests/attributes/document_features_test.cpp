// What a designer attaches to a model beside its bodies crosses in whole conversions, and through model files.
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <limits>
#include <map>
#include <sstream>
#include <stdexcept>

#include "attributes/VORNKoWCS.h"
#include "attributes/VORNTolmAttributeExporter.h"
#include "attributes/VORNTolmDocFeatureExporter.h"
#include "attributes/VORNTolmDocFeatureImporter.h"
#include "body_export/VORNTolmBRepExporter.h"
#include "body_import/VORNTolmBRepImporter.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/option_doc.h"
#include "platform/connector/tolm_document.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/documents/attribute_exporter.h"
#include "platform/framework/documents/converter.h"
#include "platform/framework/documents/links.h"
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/entities/model_file.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/modelling/queries.h"
#include "tests/attributes/foreign_features.h"
#include "tests/support/default_options.h"
#include "tests/support/sample_bodies.h"

namespace {

using Transfer = Ko_AttribTransfer;
using Document = VORNHandleOf<VORNTolmDocument>;

// The translator name decides which registered exporters read the document. The fixture registers
// "Elsewhere" with exporters only, so a document of that name serves as a source and not as a
// target. A test that needs another unit sets it on the returned handle.
Document documentOf(ENTITY_LIST const& entities, char const* translator = "Elsewhere") {
    Document const document(new VORNTolmDocument(entities));
    document->SetTranslatorName(translator);
    document->SetUnit(VORNUnitMillimetre);
    return document;
}

ENTITY_LIST entitiesOf(Document const& document) {
    ENTITY_LIST* list = nullptr;
    document->GetNativeEntityList(list);
    return *list;
}

std::string labelOf(ENTITY* entity) {
    VORNString label;
    Transfer::getLabel(entity, label);
    return VORNStringAsciiCharUtil(label).operator char const*();
}

// A line an entity, sorted: the order in which features of different kinds stand in a document is nobody's business.
std::string featuresOf(ENTITY_LIST const& entities) {
    // Only the keys matter. A multimap sorts them and keeps equal ones, so two features that read
    // the same make two lines, where a map would swallow one and hide a duplicate.
    std::multimap<std::string, std::string> lines;
    // A std::function, because the lambda has to capture itself to tell nested groups. It doesn't
    // remember where it has been, so plain collections that contained each other would never end.
    std::function<std::string(ENTITY*)> const told = [&](ENTITY* entity) -> std::string {
        std::ostringstream text;
        bool isCurrent = false;
        if (is_WCS(entity)) {
            VORNMorph3D placement;
            VORNKoWCS::of(static_cast<WCS*>(entity))->GetMorph(placement);
            text << "system '" << labelOf(entity) << "' at " << placement.translation()[0] << ' '
                 << placement.translation()[1] << ' ' << placement.translation()[2];
        } else if (is_QEBCOLLECTION(entity)) {
            // Both stay at -1 when the entity carries no such attribute: a layer numbered 3 reads
            // "3 -1", a filter of type 2 reads "-1 2".
            int number = -1, filter = -1;
            Transfer::getID(entity, number);
            Transfer::getLayerFilterType(entity, filter);
            text << (Transfer::isLayer(entity)          ? "layer"
                     : Transfer::isLayerFilter(entity)  ? "filter"
                     : Transfer::isSelectionSet(entity) ? "set"
                                                        : "group")
                 << " '" << labelOf(entity) << "' " << number << ' ' << filter << " {";
            // Members that are kernel groups are named and not spelled out, so a filter shows {
            // steel brass } without the bodies in these layers. Plain collections are told in
            // full, and bodies end in the label branch.
            for (ENTITY* const member : static_cast<QEBCOLLECTION*>(entity)->members())
                text << ' ' << (is_QEBGROUP(member) ? labelOf(member) : told(member));
            text << " }";
        } else {
            return labelOf(entity);
        }
        Transfer::getCurrent(entity, isCurrent);
        return text.str() + (isCurrent ? " current" : "");
    };
    std::string all;
    for (ENTITY* const entity : entities)
        if (!is_BODY(entity)) lines.emplace(told(entity), "");
    for (auto const& [line, nothing] : lines) all += line + "\n";
    return all;
}

// Holds a model that tests fill through named and group, and a registry of two translators. Both
// read through the same exporters, but only the Tolm one gets importers, so a conversion may start
// from either and has to end in a Tolm document.
class DocumentFeaturesTest : public DefaultOptionsTest {
protected:
    DocumentFeaturesTest() {
        VORNTranslators::Clear();
        VORNTranslator tolm = vornTolmTranslator(), elsewhere;
        elsewhere.name = "Elsewhere";
        elsewhere.exporters["BRep"] = vornFactory<VORNExportRepresentation>(&VORNCreateTolmBRepExporter);
        elsewhere.exporters["DocumentFeature"] =
            vornFactory<VORNExportRepresentation>(&VORNCreateTolmDocFeatureExporter);
        tolm.exporters = elsewhere.exporters;
        tolm.importers["BRep"] = vornFactory<VORNImportRepresentation>(&VORNCreateTolmBRepImporter);
        tolm.importers["DocumentFeature"] = vornFactory<VORNImportRepresentation>(&VORNCreateTolmDocFeatureImporter);
        VORNTranslators::Register(tolm);
        VORNTranslators::Register(elsewhere);
        for (VORNOption* const option :
             {Ko_OptionDoc::TransferAttribute, Ko_OptionDoc::TransferLayer, Ko_OptionDoc::TransferSelectionSets})
            option->SetValue(true);
    }
    ~DocumentFeaturesTest() override { VORNTranslators::Clear(); }

    // The default target is built anew for each call. Passing one target twice lets features meet
    // those of an earlier run. A failed conversion is reported without stopping the test, and the
    // target comes back either way.
    static Document convert(Document const& source, Document const& target = Document(new VORNTolmDocument),
                            VORNUnit unit = VORNUnitMillimetre) {
        target->SetUnit(unit);
        VORNConverter context;
        EXPECT_EQ(QEBIConverter(&context).Convert(QEBIDocument(VORNDocumentHandle(source)),
                                                  QEBIDocument(VORNDocumentHandle(target))),
                  VORN_S_OK);
        return target;
    }

    // Labels the entity and lists it in model_ in one go. An entity that isn't listed reaches a
    // document only as a member of something that is.
    template <class Kind>
    Kind* named(Kind* entity, char const* name) {
        Transfer::setLabel(entity, name);
        model_.add(entity);
        return entity;
    }
    // The number is an ID for a layer and a filter type for the other kinds; a negative one sets
    // neither. Members are added in the given order, which shows in the texts, but they are not
    // listed in model_ here.
    QEBGROUP* group(Transfer::VORNTolmGroupType kind, char const* name, std::vector<ENTITY*> const& members,
                    int number = -1) {
        auto* const made = named(new QEBGROUP, name);
        Transfer::setGroupType(made, kind);
        if (number >= 0)
            kind == Transfer::LayerGroup ? Transfer::setID(made, number) : Transfer::setLayerFilterType(made, number);
        for (ENTITY* const member : members) api_ct_add_to_group(member, made);
        return made;
    }
    // Two of everything.
    void makeModel() {
        BODY *const bolt = named(make_cube(), "bolt"), *const nut =
                                                           named(make_frustum({5, 0, 0}, {0, 0, 1}, 1, 1), "nut");
        QEBGROUP *const steel = group(Transfer::LayerGroup, "steel", {bolt}, 3), *const brass =
                                                                                     group(Transfer::LayerGroup,
                                                                                           "brass", {nut}, 7);
        Transfer::setCurrent(steel, true);
        group(Transfer::LayerFilterGroup, "all", {steel, brass}, 0);
        Transfer::setCurrent(group(Transfer::LayerFilterGroup, "yellow", {brass}, 2), true);
        group(Transfer::SelectionSetGroup, "small parts", {bolt, nut});
        Transfer::setCurrent(group(Transfer::SelectionSetGroup, "turned", {nut}), true);
        named(new WCS(translate_transf({10, 20, 30})), "home");
        // Turning by 0.5 about an axis through (1, 2, 3) moves the origin: x = 1 - (cos 0.5 - 2
        // sin 0.5) = 1.08127 and y = 2 - (sin 0.5 + 2 cos 0.5) = -0.234591, the numbers in the
        // expected text.
        VORNKoWCS::of(named(new WCS(rotation_transf(0.5, {1, 2, 3}, {0, 0, 1})), "away"))->SetActiveState(true);
        // Only outer is listed in the model. inner is reached through it, so it prints nested in
        // outer's line and gets none of its own.
        auto *const inner = new QEBCOLLECTION, *const outer = new QEBCOLLECTION;
        inner->add_member(nut);
        outer->add_member(bolt);
        outer->add_member(inner);
        for (QEBCOLLECTION* const each : {inner, outer}) each->set_collection_save_behavior(1);
        model_.add(outer);
    }

    ENTITY_LIST model_;
};

TEST_F(DocumentFeaturesTest, CrossAsTheyAreAndStaySo) {
    makeModel();
    std::string const before = featuresOf(model_);
    EXPECT_EQ(before, R"(filter 'all' -1 0 { steel brass }
filter 'yellow' -1 2 { brass } current
group '' -1 -1 { bolt group '' -1 -1 { nut } }
layer 'brass' 7 -1 { nut }
layer 'steel' 3 -1 { bolt } current
set 'small parts' -1 -1 { bolt nut }
set 'turned' -1 -1 { nut } current
system 'away' at 1.08127 -0.234591 0 current
system 'home' at 10 20 30
)");
    Document const once = convert(documentOf(model_));
    EXPECT_EQ(featuresOf(entitiesOf(once)), before);

    // The second conversion starts from entities that went through model text, so it finds only
    // what was written there and nothing that lived in memory alone.
    ENTITY_LIST restored;
    ASSERT_TRUE(restore_model_text(model_text(entitiesOf(once)), restored).ok());
    EXPECT_EQ(featuresOf(restored), before);
    Document const twice = convert(documentOf(restored));
    EXPECT_EQ(featuresOf(entitiesOf(twice)), before);
}

TEST_F(DocumentFeaturesTest, ThatAreNotThereHaveTheirCodes) {
    makeModel();
    Document const none = documentOf({}), full = documentOf(model_);
    for (bool const isFull : {false, true}) {
        VORNTolmDocFeatureExporter exporter(isFull ? full.operator->() : none.operator->());
        EXPECT_EQ(exporter.DoPreProcess(), isFull ? VORN_S_OK : VORN_S_NO_ENTITIES);
        int count = -1;
        VORNIdentifier group, member;
        EXPECT_EQ(exporter.GetNumberOfGroups(count), isFull ? VORN_S_OK : VORN_E_FAIL);
        // count starts at -1, so the empty document must have written 0 although it failed. With
        // the model it is 1: outer counts, while inner, the layers, the filters and the sets do
        // not.
        EXPECT_EQ(count, isFull);
        EXPECT_EQ(exporter.GetIthGroup(0, group), isFull ? VORN_S_OK : VORN_E_FAIL);
        EXPECT_EQ(exporter.GetNoEntitiesInGroup(group, count), isFull ? VORN_S_OK : VORN_E_FAIL);
        EXPECT_EQ(exporter.GetIthEntityFromGroup(group, 0, member), isFull ? VORN_S_OK : VORN_E_FAIL);
        // outer has two members, bolt and inner, so 2 is the first index past the end.
        EXPECT_EQ(exporter.GetIthEntityFromGroup(group, 2, member), VORN_E_FAIL);
        void* found = nullptr;
        for (int const i : {-1, 99}) {
            EXPECT_EQ(exporter.GetIthGroup(i, group), VORN_E_FAIL);
            EXPECT_EQ(exporter.GetIthSelectionSet(i, found), VORN_E_FAIL);
        }
    }
    EXPECT_EQ(VORNCreateTolmDocFeatureExporter(full, nullptr), VORN_E_FAIL);
    EXPECT_EQ(VORNCreateTolmDocFeatureImporter(full, nullptr), VORN_E_FAIL);
    VORNTolmDocFeatureImporter importer(full);
    EXPECT_EQ(importer.SetExporterOptions(nullptr), VORN_E_FAIL);
    EXPECT_EQ(importer.DoImport(nullptr), VORN_E_FAIL);
}

TEST_F(DocumentFeaturesTest, ComeAsTheOptionsSay) {
    makeModel();
    Document const source = documentOf(model_);
    // A row sets one option and gives the first word of each line of featuresOf, in sorted order.
    // Turning layers off takes the filters away with them, and groups sent as assemblies leave no
    // collection behind.
    struct {
        VORNOption* option;
        bool value;
        char const* kinds;
    } const cases[] = {
        {Ko_OptionDoc::TransferLayer, true, "filter filter group layer layer set set system system "},
        {Ko_OptionDoc::TransferLayer, false, "group set set system system "},
        {Ko_OptionDoc::TransferSelectionSets, false, "filter filter group layer layer system system "},
        {Ko_OptionDoc::TranslateGroupAsAssemblies, true, "filter filter layer layer set set system system "}};
    for (auto const& each : cases) {
        // Puts the old value back at the end of each pass. The rows rely on it: the third expects
        // layers although the second turned them off.
        VORNOptionKeeper const keeper(each.option);
        each.option->SetValue(each.value);
        std::istringstream lines(featuresOf(entitiesOf(convert(source))));
        std::string come;
        for (std::string line; std::getline(lines, line);) come += line.substr(0, line.find(' ') + 1);
        EXPECT_EQ(come, each.kinds) << &each - cases;
    }
}

TEST_F(DocumentFeaturesTest, JoinWhatTheDocumentHasAlready) {
    makeModel();
    Document const target = convert(documentOf(model_));
    std::string const before = featuresOf(entitiesOf(target));
    auto const count = [&](char const* what) {
        std::istringstream lines(featuresOf(entitiesOf(target)));
        int found = 0;
        for (std::string line; std::getline(lines, line);) found += line.starts_with(what);
        return found;
    };
    // The same model goes into the same target again. Layers, filters and sets are joined with
    // their counterparts, while systems are added beside those of the same name. The bodies come
    // over a second time too, which is why the joined set lists bolt and nut twice.
    convert(documentOf(model_), target);
    EXPECT_EQ(count("set"), 2);
    EXPECT_EQ(count("filter"), 2);
    EXPECT_EQ(count("layer"), 2);
    EXPECT_EQ(count("system"), 4) << "two of one name may stand anywhere";
    EXPECT_NE(featuresOf(entitiesOf(target)).find("set 'small parts' -1 -1 { bolt nut bolt nut }"), std::string::npos);
}

// Bodies of a translator's own documents are copied, and the kernel copies their groups with them.
TEST_F(DocumentFeaturesTest, CopiedBodiesAreInNoGroupThatNobodyLists) {
    makeModel();
    Document const target = convert(documentOf(model_, "XTolm"));
    ENTITY_LIST const made = entitiesOf(target);
    EXPECT_EQ(featuresOf(made), featuresOf(model_));
    ENTITY_LIST groups;
    for (ENTITY* const entity : made) api_ct_return_groups(entity, groups);
    // Six are the two layers, two sets and two filters: the bodies lead to layers and sets, and
    // the layers, which are in the list too, lead to the filters. outer and inner are plain
    // collections and not among them.
    EXPECT_EQ(groups.count(), 6);
    // lookup is negative for what the list lacks. A group that came along with a copied body and
    // was never entered in the document would show up here.
    for (ENTITY* const group : groups) EXPECT_GE(made.lookup(group), 0) << labelOf(group);
}

// The edge is where its body is, and not where its faces are.
TEST_F(DocumentFeaturesTest, EdgesStayOnTheLayerOfTheirBody) {
    // Source and target are walked the same way, so both calls give the same edge as long as the
    // conversion keeps the order of faces and loops.
    auto const edgeOf = [](ENTITY* body) { return first_face(static_cast<BODY*>(body))->loop()->start()->edge(); };
    BODY* const body = named(make_cube(), "cube");
    ENTITY_LIST faces;
    api_get_faces(body, faces);
    group(Transfer::LayerGroup, "steel", {body, edgeOf(body)}, 3);
    // The faces lie on layer 4, so an answer taken from a face beside the edge would be 4 and not
    // the 3 of the body.
    group(Transfer::LayerGroup, "paint", entries_of(faces), 4);
    Document const target = convert(documentOf(model_));
    VORNIdentifier edge;
    edge.SetNativeEntity(edgeOf(entitiesOf(target)[0]));
    int layer = -1;
    VORNTolmAttributeExporter(nullptr).GetLayer(edge, layer);
    EXPECT_EQ(layer, 3);
}

// Formats know no wires: the body of its edges stands for a loose one.
TEST_F(DocumentFeaturesTest, LooseWiresKeepTheirNamesAndSets) {
    BODY* const body = make_wire({{0, 0, 0}, {1, 0, 0}, {2, 1, 0}}, {{0, 1}, {1, 2}});
    // The wire is named, listed and grouped, and not the body around it. In the target the label
    // and both memberships have to arrive at the body that stands for it.
    WIRE* const wire = named(body->lump()->shell()->wire(), "path");
    group(Transfer::LayerGroup, "steel", {wire}, 3);
    group(Transfer::SelectionSetGroup, "tools", {wire});
    Document const target = convert(documentOf(model_));
    EXPECT_EQ(labelOf(entitiesOf(target)[0]), "path");
    EXPECT_EQ(featuresOf(entitiesOf(target)), "layer 'steel' 3 -1 { path }\nset 'tools' -1 -1 { path }\n");
}

// A point set is a group of free points.
TEST_F(DocumentFeaturesTest, PointSetsKeepTheirPoints) {
    Ko_OptionDoc::_exportFreePoints->SetValue(true);
    auto* const set = new QEBCOLLECTION;
    set->set_collection_save_behavior(1);
    for (int i = 0; i < 3; ++i) {
        VERTEX* const point = vertex_at({double(i), 0, 0});
        Transfer::setLabel(point, ("point " + std::to_string(i)).c_str());
        set->add_member(point);
    }
    model_.add(set);
    std::string const before = featuresOf(model_);
    EXPECT_EQ(featuresOf(entitiesOf(convert(documentOf(model_)))), before);
}

TEST_F(DocumentFeaturesTest, SystemsMoveWithTheUnitAndKeepTheirAxes) {
    model_.add(make_cube());
    named(new WCS(translate_transf({10, 20, 30})), "home");
    // In inches, so 2.54e18 millimetres in the target. It is expected to be missing from the
    // result while the other system still crosses.
    named(new WCS(translate_transf({1e17, 0, 0})), "farther than a file can tell");
    Document const source = documentOf(model_);
    source->SetUnit(VORNUnitInch);
    // 10, 20 and 30 inches times 25.4 are 254, 508 and 762 millimetres, the unit that convert
    // gives the target.
    EXPECT_EQ(featuresOf(entitiesOf(convert(source))), "system 'home' at 254 508 762\n");
}

// Runs the importer directly against a source told as data, with no converter in between. The
// constructor links each parts_[i] to bodies_[i], as if the bodies had been imported already. A
// member that is a part counts as known through such a link; a feature without one, and not a
// group itself, does not.
class ForeignFeaturesTest : public DocumentFeaturesTest {
protected:
    using Feature = ForeignFeatures::Feature;

    ForeignFeaturesTest() {
        VORNRepLinker* links = nullptr;
        from_->GetRepLinker(links, true);
        for (int i = 0; i < 3; ++i) {
            Transfer::setLabel(bodies_[i], ("body " + std::to_string(i)).c_str());
            VORNIdentifiers created;
            created.add({bodies_[i], nullptr, nullptr, nullptr, {}});
            links->DeclareLink({{&parts_[i], nullptr, &source_, nullptr, {}}, created});
        }
    }
    // The codes of both steps are dropped, as callers compare the text. target_ stays the same
    // within a test, so features of earlier calls are still in it.
    std::string imported() {
        VORNTolmDocFeatureImporter importer(target_);
        importer.DoImport(&source_);
        importer.DoPostProcess();
        return featuresOf(entitiesOf(target_));
    }

    static std::string summaryOf(VORNTolmDocFeatureImporter& importer) {
        VORNImporterSummary* summary = nullptr;
        importer.GetSummary(summary);
        std::string items;
        for (int i = 0; summary && i < summary->GetNumberOfItems(); ++i) {
            VORNString label;
            int count = -1;
            summary->GetItemAt(i, label, count);
            items += std::string(VORNStringAsciiCharUtil(label)) + " " + std::to_string(count) + "; ";
        }
        return items;
    }

    // Members are built in the order of declaration, and source_ takes from_ in its constructor,
    // so from_ has to stay ahead of it.
    VORNDocumentHandle const from_{new VORNDocument};
    ForeignFeatures source_{from_};
    BODY* const bodies_[3] = {make_cube(), make_cube(), make_cube()};
    Feature parts_[3];
    Document const target_{new VORNTolmDocument};
};

TEST_F(ForeignFeaturesTest, OfOneKindAreEnoughForAnImport) {
    Feature one{"one", {&parts_[0]}};
    EXPECT_EQ(VORNTolmDocFeatureImporter(target_).DoImport(&source_), VORN_S_NO_ENTITIES);
    // Pointers to the lists let one feature be tried as each kind. The list is emptied after each
    // pass, or the later ones would not show that their kind is enough alone.
    for (auto const kind :
         {&ForeignFeatures::systems, &ForeignFeatures::sets, &ForeignFeatures::filters, &ForeignFeatures::groups}) {
        source_.*kind = {&one};
        EXPECT_EQ(VORNTolmDocFeatureImporter(target_).DoImport(&source_), VORN_S_OK);
        source_.*kind = {};
    }
}

// A file that held one could not be read.
TEST_F(ForeignFeaturesTest, SystemsThatStandNowhereStayOut) {
    Feature system{"home"};
    source_.systems = {&system};
    // Infinity goes once into a row of the axes and once into the origin, to show that either
    // alone keeps a system out.
    double const endless[] = {1, std::numeric_limits<double>::infinity(), 0};
    VORNAffine3D axes;
    axes.SetRow(0, endless);
    for (VORNMorph3D const& place :
         {VORNMorph3D(axes, VORNPoint3D()), VORNMorph3D(VORNAffine3D(), VORNPoint3D(endless[1], 0, 0))}) {
        source_.whereSystemsStand = place;
        EXPECT_EQ(imported(), "");
    }
}

TEST_F(ForeignFeaturesTest, SetsOfOneNameBecomeOneAndUnknownMembersStayOut) {
    // first offers body 0 and a feature without a link; second adds body 1, a null member and body
    // 0 once more. The joined set keeps each body once, in order of arrival, and "nuts" stays
    // although it is empty.
    Feature unknown, first{"bolts", {&parts_[0], &unknown}}, second{"bolts", {&parts_[1], nullptr, &parts_[0]}},
        other{"nuts"};
    source_.sets = {&first, &second, &other};
    EXPECT_EQ(imported(), "set 'bolts' -1 -1 { body 0 body 1 }\nset 'nuts' -1 -1 { }\n");
}

// A source may declare what belongs to a part beside the part itself.
TEST_F(ForeignFeaturesTest, MembersAreTheFirstThatAPartBecameWithItsPieces) {
    // Part 0 leads to body 0 by the fixture's link and now to body 1 by this one. The earlier link
    // wins, so body 1 is absent below.
    VORNRepLinker* links = nullptr;
    from_->GetRepLinker(links, false);
    VORNIdentifiers further;
    further.add({bodies_[1], nullptr, nullptr, nullptr, {}});
    links->DeclareLink({{&parts_[0], nullptr, &source_, nullptr, {}}, further});
    // Makes body 2 a piece of body 0. A member brings its pieces along, so set and group both hold
    // the two.
    VORNRepLinker::FollowPiece(bodies_[0], bodies_[2]);
    Feature set{"bolts", {&parts_[0]}}, group{"", {&parts_[0]}};
    source_.sets = {&set};
    source_.groups = {&group};
    EXPECT_EQ(imported(), "group '' -1 -1 { body 0 body 2 }\nset 'bolts' -1 -1 { body 0 body 2 }\n");
}

TEST_F(ForeignFeaturesTest, SetsHoldAllBodiesThatHealingMadeOfOne) {
    auto* const pieces = new QEBGROUP;
    // The attribute marks the group as the pieces of one body. The set names part 2 alone and
    // still receives the three bodies that share this group.
    api_add_generic_named_attribute(pieces, "ATTRIB_XTOLM_SEPARATED_BODIES", 1, 1, 1, 1, 1);
    for (BODY* const body : bodies_) api_ct_add_to_group(body, pieces);
    Feature set{"all", {&parts_[2]}};
    source_.sets = {&set};
    EXPECT_EQ(imported(), "set 'all' -1 -1 { body 0 body 1 body 2 }\n");
    EXPECT_TRUE(pieces->dead()) << "nobody needs it any more";
}

TEST_F(ForeignFeaturesTest, GroupsShareTheirPartsAndEndWhereTheyComeRound) {
    Feature shared{"", {&parts_[0]}}, a{"", {&shared, &parts_[1]}}, b{"", {&a, &shared}}, empty;
    a.members.push_back(&b);
    source_.groups = {&a, &b, &empty, &shared};
    std::string const inner = "group '' -1 -1 { body 0 }", outer = "group '' -1 -1 { " + inner;
    // Line by line: shared with body 0; a with shared, body 1 and b; b with shared alone. The way
    // back from b to a is dropped, also where b stands within a, and the empty group gives no
    // line.
    EXPECT_EQ(imported(), inner + "\n" + outer + " body 1 " + outer + " } }\n" + outer + " }\n");
}

TEST_F(ForeignFeaturesTest, NotesKeepTheirParametersInFilesToo) {
    // A note's members are its parameters, and type is the parameter's. bare has none and leaves
    // no collection behind.
    Feature length{"length", {}, 4}, colour{"colour", {}, 1}, note{"finish", {&length, &colour}}, bare{"bare"};
    source_.notes = {&note, &bare};
    Ko_OptionDoc::TransferAttribute->SetValue(false);
    EXPECT_EQ(imported(), "");
    Ko_OptionDoc::TransferAttribute->SetValue(true);
    EXPECT_EQ(imported(), "group 'finish' -1 -1 { group 'length' -1 -1 { } group 'colour' -1 -1 { } }\n");
    ENTITY_LIST restored;
    ASSERT_TRUE(restore_model_text(model_text(entitiesOf(target_)), restored).ok());
    EXPECT_EQ(featuresOf(restored), featuresOf(entitiesOf(target_)));
    for (ENTITY* const made : {entitiesOf(target_)[0], restored[0]}) {
        auto const& parameters = static_cast<QEBCOLLECTION*>(made)->members();
        VORNString value;
        int type = 0;
        EXPECT_TRUE(Transfer::GetValue(parameters[0], value) && Transfer::GetValueType(parameters[0], type));
        EXPECT_TRUE(value.equals("twelve"));
        EXPECT_EQ(type, 4);
    }
}

// A member that the source can't tell costs itself; a cancelled import leaves nothing behind.
TEST_F(ForeignFeaturesTest, WhatFailsCostsItselfAlone) {
    Feature set{"bolts", {&parts_[0], &parts_[1]}}, group{"", {&parts_[0], &parts_[1]}};
    source_.sets = {&set};
    source_.groups = {&group};
    int calls = 0;
    // Odd calls throw. Set and group have two members each, so calls 1 and 3 lose part 0 and calls
    // 2 and 4 deliver body 1.
    source_.beforeEachMember = [&] {
        if (++calls % 2) throw std::runtime_error("unreadable");
    };
    EXPECT_EQ(imported(), "group '' -1 -1 { body 1 }\nset 'bolts' -1 -1 { body 1 }\n");

    Document const other(new VORNTolmDocument);
    std::vector<ENTITY*> made;
    {
        VORNTolmDocFeatureImporter importer(other);
        // Unlike the error above, this one is passed on to the caller. The set was made before its
        // first member was asked for, and it dies with the importer because post-processing was
        // never reached.
        source_.beforeEachMember = [&] { throw VORNAbortException(); };
        EXPECT_THROW(importer.DoImport(&source_), VORNAbortException);
        for (QEBGROUP* const each : importer.GetSelectionSetList()) made.push_back(each);
    }
    ASSERT_EQ(made.size(), 1u);
    EXPECT_TRUE(made[0]->dead());
    EXPECT_EQ(entitiesOf(other).count(), 0);
}

TEST_F(ForeignFeaturesTest, WhatACallerListsIsNeverDeletedWithTheImport) {
    auto* const group = new QEBCOLLECTION;
    auto* const filter = new QEBGROUP;
    {
        VORNTolmDocFeatureImporter importer(target_);
        // Has to come first: SetLayerFilterList answers VORN_E_FAIL until an import has prepared
        // the importer, even one that finds nothing, as here.
        importer.DoImport(&source_);
        VORNDynamicArray<QEBCOLLECTION*> groups;
        VORNDynamicArray<QEBGROUP*> filters;
        groups.add(group);
        filters.add(filter);
        EXPECT_EQ(importer.SetGroupList(groups), VORN_S_OK);
        EXPECT_EQ(importer.SetLayerFilterList(filters), VORN_S_OK);
    }
    EXPECT_FALSE(group->dead());
    EXPECT_FALSE(filter->dead());
}

TEST_F(ForeignFeaturesTest, GroupsNestDeeperThanCallsCouldGo) {
    std::vector<Feature> chain(100000, Feature{""});
    // Each feature holds the next and the last one holds part 0. An importer that called itself
    // for each level would need 100000 nested calls.
    for (std::size_t i = 1; i < chain.size(); ++i) chain[i - 1].members = {&chain[i]};
    chain.back().members = {&parts_[0]};
    // By default only what the source's list of groups holds is a group, here chain[0] alone. This
    // makes the other features of the chain groups too.
    source_.isGroup = [&](void* member) { return member != &parts_[0]; };
    source_.groups = {&chain[0]};
    VORNTolmDocFeatureImporter importer(target_);
    importer.DoImport(&source_);
    ENTITY* innermost = importer.GetGroupList()[0];
    int depth = 0;
    // Goes down in a loop, since featuresOf would call itself once for each level.
    for (; is_QEBCOLLECTION(innermost); ++depth) innermost = static_cast<QEBCOLLECTION*>(innermost)->members()[0];
    EXPECT_EQ(depth, 100000);
    EXPECT_EQ(innermost, bodies_[0]);
}

TEST_F(ForeignFeaturesTest, NothingHappensBeforeThePreparation) {
    VORNTolmDocFeatureImporter importer(target_);
    VORNDocumentFeatureExporter* source = &source_;
    VORNAttributeExporter* attributes = nullptr;
    VORNDynamicArray<QEBGROUP*> filters;
    // A fresh importer refuses these calls. An import that finds nothing still prepares it, after
    // which post-processing succeeds and the summary lists its four kinds with 0.
    EXPECT_EQ(importer.ImportLayerFilters(source, attributes), VORN_E_FAIL);
    EXPECT_EQ(importer.SetLayerFilterList(filters), VORN_E_FAIL);
    EXPECT_EQ(importer.DoPostProcess(), VORN_E_FAIL);
    EXPECT_EQ(importer.DoImport(&source_), VORN_S_NO_ENTITIES);
    EXPECT_EQ(importer.DoPostProcess(), VORN_S_OK);
    EXPECT_EQ(summaryOf(importer),
              "Selection Sets 0; Layer Filters 0; Working Coordinate Systems 0; Associative Groups 0; ");
}

TEST_F(ForeignFeaturesTest, FiltersThatTheTargetHadAreNotCounted) {
    Feature visible{"visible", {}, 1}, hidden{"hidden", {}, 1};
    source_.filters = {&visible, &hidden};
    imported();
    // The target holds both filters by now. The summary still gives 1 for a source with hidden
    // alone and then 0 for an empty one, so it counts what the source brought and not what stands
    // in the target.
    source_.filters = {&hidden};
    for (char const* const count : {"1", "0"}) { // then the source has none
        VORNTolmDocFeatureImporter importer(target_);
        EXPECT_EQ(importer.DoImport(&source_), source_.filters.empty() ? VORN_S_NO_ENTITIES : VORN_S_OK);
        EXPECT_EQ(importer.DoPostProcess(), VORN_S_OK);
        EXPECT_NE(summaryOf(importer).find(std::string("Layer Filters ") + count), std::string::npos);
        source_.filters.clear();
    }
}

} // namespace
