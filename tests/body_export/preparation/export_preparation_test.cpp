// Whole documents on their way out, prepared for each target format.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <limits>
#include <map>
#include <sstream>
#include <string>
#include <vector>

#include "attributes/VORNIGESHuskAttrib.h"
#include "attributes/VORNTolmBRepAttribTransfer.h"
#include "body_export/preparation/VORNPreprocessTolmutils.h"
#include "model/ko_assembly.h"
#include "model/ko_bodytag.h"
#include "model/ko_doctag.h"
#include "model/ko_edgetag.h"
#include "model/ko_formation.h"
#include "model/ko_part.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"
#include "platform/framework/base/option_names.h"
#include "platform/framework/documents/internal_options.h"
#include "platform/kernel/entities/model_file.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/body_export/exported.h"
#include "tests/healing/converted_bodies.h"
#include "tests/support/body_variants.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/default_options.h"
#include "tests/support/real_parts.h"
#include "tests/support/shaping.h"
#include "tests/support/soundness.h"
#include "tests/support/structure.h"

namespace {

class ExportPreparationTest : public DefaultOptionsTest {
protected:
    // An abort request is shared by the whole process, not held by one test. Clearing it here
    // means that a test which ends early, between RequestAbort and ClearAbort, cannot cancel the
    // test that runs after it.
    ~ExportPreparationTest() override { VORNCallbackShared::ClearAbort(); }
};

// One target format: the name that appears in failure messages, and the option that asks for it.
struct Format {
    char const* name;
    // A reference to the option's pointer, not a copy of it. The table thus reads the pointer when
    // it is used and does not depend on its value when the table itself was set up.
    VORNOption* const& option;
};
// A named object, because Format::option needs something lasting to refer to. It stands for no
// format at all, and in the unstitching test for no further option.
VORNOption* const none = nullptr;
// The order matters. Several tests hold tables of expected results or of functions and walk them
// in step with this one, so a row that is added or moved here has to be added or moved there too.
Format const formats[] = {
    {"Lorn", Ko_OptionDoc::PreprocessBodyPreProcessLorn},
    {"Pell", Ko_OptionDoc::PreprocessBodyPreProcessPell},
    {"Step", Ko_OptionDoc::PreprocessBodyPreProcessStep},
    {"Vda", Ko_OptionDoc::PreprocessBodyPreProcessVda},
    {"Iges", Ko_OptionDoc::PreprocessBodyPreProcessIges},
    {"Generic", Ko_OptionDoc::PreprocessBodyPreProcessGeneric},
    {"Ideas", Ko_OptionDoc::PreprocessBodyPreProcessIdeas},
    {"Compare", Ko_OptionDoc::PreprocessBodyPreProcessCompare},
    {"any other", none},
};

// Runs the given test once for each format, with that format's option alone switched on. A failed
// ASSERT inside the callback leaves only that call, so the remaining formats are still tried.
void forEachFormat(std::function<void()> const& use) {
    for (Format const& format : formats) {
        SCOPED_TRACE(format.name);
        // The reset comes first, so that one format and its settings do not leak into the next.
        // Options that a test sets before it calls this function are not to be relied on inside;
        // callbacks set what they need themselves.
        Ko_OptionDoc::Reset();
        if (format.option) format.option->SetValue(true);
        use();
    }
}

// What a host gets to see.
std::vector<BODY*> preparedBodies(VORNTolmBRepExporter& exporter) {
    std::vector<BODY*> bodies;
    int count = 0;
    exporter.GetNumberOfBodies(count);
    for (int i = 0; i < count; ++i) {
        VORNIdentifier id;
        exporter.GetBodyAt(i, id);
        // The entity is read from the id only after the body has been prepared, which is the order
        // a host follows. Reading it earlier would test the state before the body's own
        // preparation.
        exporter.PreProcessBody(id);
        bodies.push_back(static_cast<BODY*>(id.GetNativeEntity()));
    }
    return bodies;
}

// Sums over a whole list of bodies, so that a body and the pieces it was taken apart into measure
// the same. That lets one comparison serve formats that split bodies and formats that do not.
struct Content {
    double area = 0, volume = 0, length = 0;
    explicit Content(std::vector<BODY*> const& bodies) {
        for (BODY* const body : bodies) {
            area += areaOf(body);
            // Volume is summed for closed solids only, and length for wire bodies only. The edges
            // round faces are left out of the length, as splitting a face or a body would change
            // their number.
            if (Ko_BodyTag::of(body)->isClosedSolid()) volume += volumeOf(body);
            if (Ko_BodyTag::of(body)->isWireBody())
                for (ENTITY* const edge : edgesOf(body)) length += static_cast<EDGE*>(edge)->length();
        }
    }
};

// Splines follow what they stand for within their tolerance.
void expectSame(Content const& is, Content const& was, double accuracy = 1e-4) {
    // The allowed difference is a share of the earlier value: a cube of area 6 may be off by
    // 0.0006. Where the earlier value is 0, as the volume of a sheet is, the margin is 0 too and
    // the result has to be exactly 0.
    EXPECT_NEAR(is.area, was.area, accuracy * was.area);
    EXPECT_NEAR(is.volume, was.volume, accuracy * was.volume);
    EXPECT_NEAR(is.length, was.length, accuracy * was.length);
}

// Gathers makers, not finished bodies. Each test round calls make() for a new body and so never
// meets one that an earlier round has changed.
std::vector<sample_body> allBodies() {
    std::vector<sample_body> bodies = sample_bodies();
    bodies.insert(bodies.end(), std::begin(furtherBodies), std::end(furtherBodies));
    for (real_part const& part : real_parts()) bodies.push_back({part.name, part.make});
    return bodies;
}

// What users may ask for beside the format.
void askForEverything() {
    for (VORNOption* const option :
         {Ko_OptionDoc::SplitPeriodicPreProcess, Ko_OptionDoc::SplitBody, Ko_OptionDoc::ConvertSpline,
          Ko_OptionDoc::NeedAnalyticWhileSplining, Ko_OptionDoc::UnstitchNMEdge, Ko_OptionDoc::UnstitchNMVertex})
        option->SetValue(true);
    Ko_OptionDoc::RemoveSliverFaceTolerance->SetValue(0.001);
    Ko_OptionDoc::RemoveSmallEdgeTolerance->SetValue(0.001);
}

// Each sample goes through each format twice, first with the format's own wishes and then with the
// further options on as well. Shape is compared for every sample, soundness only for those that
// were sound to begin with.
TEST_F(ExportPreparationTest, EveryBodyKeepsItsShapeForEveryFormat) {
    for (bool const everything : {false, true})
        forEachFormat([everything] {
            // Asked for inside the callback, since forEachFormat resets the options just before it
            // calls.
            if (everything) askForEverything();
            for (sample_body const& sample : allBodies()) {
                SCOPED_TRACE(testing::Message() << sample.name << (everything ? ", all options on" : ""));
                BODY* const body = sample.make();
                // Taken before the export, because some samples may be flawed from the start. For
                // those the loop at the end runs over an empty list, and only their measures and
                // the absence of warnings are checked.
                bool const isSound = flawsOf(body).empty();
                Content const before({body});
                // The recorder has to exist before Exported does: constructing Exported already
                // starts the preparation, and warnings from that part would otherwise go unheard.
                VORNEventRecorder const heard;
                Exported const source({body});
                std::vector<BODY*> const bodies = preparedBodies(*source.exporter);
                EXPECT_EQ(heard.GetEvents<VORNWarningEvent>().size(), 0u);
                expectSame(Content(bodies), before);
                for (BODY* const each : isSound ? bodies : std::vector<BODY*>()) EXPECT_EQ(flawsOf(each), "");
            }
        });
}

// Twelve triangles round two tetrahedra that share an edge, and four round one that touches them in a corner.
BODY* make_tetrahedra() {
    // Points 0 and 1 are the ends of the shared edge. The first tetrahedron is 0 1 2 3, the second
    // 0 1 4 5, and the third 1 6 7 8, which has only point 1 in common with the other two.
    return make_polyhedron(
        {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, -1, 0}, {0, 0, -1}, {2, 0, 0}, {1, 1, 0}, {1, 0, 1}},
        {{0, 2, 1},
         {0, 1, 3},
         {1, 2, 3},
         {2, 0, 3},
         {0, 4, 1},
         {0, 1, 5},
         {1, 4, 5},
         {4, 0, 5},
         {1, 7, 6},
         {1, 6, 8},
         {6, 7, 8},
         {7, 1, 8}});
}

// Something of everything, each with its name, a colour and a layer.
ENTITY_LIST mixedContent() {
    ENTITY_LIST content = decorated_samples();
    BODY* const placed = make_cube();
    // Gives this cube a placement of its own, so that the document also holds a body whose
    // geometry and position are kept apart.
    api_apply_transf(placed, translate_transf({5, 6, 7}));
    EDGE* const edge = line_between(vertex_at({0, 0, 9}), vertex_at({1, 0, 9}));
    struct {
        char const* name;
        ENTITY* entity;
    } const further[] = {
        {"placed", placed},    {"tetrahedra", make_tetrahedra()},     {nullptr, loose_face()},
        {"loose edge", edge},  {"loose point", vertex_at({7, 7, 7})}, {"blocks", make_touching_blocks()},
        {"last", make_patch()}};
    // The seven entries get layers 101 to 107, one each. Layer % 6 + 1 turns these into colours
    // between 1 and 6: 101 gives 6, 102 gives 1. The entry without a name still gets a colour and
    // a layer.
    int layer = 100;
    for (auto const& [name, entity] : further) {
        content.add(entity);
        // The groups that carry the layers are entities of their own and have to be in the content
        // too, or the document would be made without them.
        for (QEBGROUP* const group :
             decorate({entity}, {.layer = ++layer, .name = name, .colour = rgb_color(layer % 6 + 1)}))
            content.add(group);
    }
    return content;
}

VORNHandleOf<VORNTolmBRepExporter> exporterOf(VORNTolmDocument* document) {
    return VORNHandleOf<VORNTolmBRepExporter>(new VORNTolmBRepExporter(document));
}

// How much of each body there is, by what it is called and looks like and where it is filed. Its pieces are all of it.
std::map<std::string, double> areasByLook(std::vector<BODY*> const& bodies) {
    // The key is made of name, colour and layer, and the value is the area found under it. Areas
    // are added up, so a body that leaves in several pieces with the same look gives the same
    // entry as the whole body did.
    std::map<std::string, double> areas;
    for (BODY* const body : bodies) {
        VORNString name;
        rgb_color colour;
        // Stays -1 for a body that is in no group, which keeps such bodies apart from those on a
        // layer. If a body is in several groups, the id that is read last counts.
        int layer = -1;
        ENTITY_LIST groups;
        api_ct_return_groups(body, groups);
        Ko_AttribTransfer::getLabel(body, name);
        Ko_AttribTransfer::getColor(body, colour);
        for (ENTITY* const group : groups) Ko_AttribTransfer::getID(group, layer);
        std::ostringstream look;
        look << VORNStringAsciiCharUtil(name) << ' ' << colour.red() << colour.green() << colour.blue() << ' ' << layer;
        areas[look.str()] += areaOf(body);
    }
    return areas;
}

std::vector<BODY*> bodiesAmong(ENTITY_LIST const& entities) {
    std::vector<BODY*> bodies;
    for (ENTITY* const entity : entities)
        if (is_BODY(entity)) bodies.push_back(static_cast<BODY*>(entity));
    return bodies;
}

// Keeps the order of the bodies, so comparing two of these lists also compares the order in which
// bodies go out. The result is plain text and remains usable after the exporter and its bodies
// have gone.
std::vector<std::string> structuresOf(std::vector<BODY*> const& bodies) {
    std::vector<std::string> structures;
    for (BODY* const body : bodies) structures.push_back(structureOf(body));
    return structures;
}

// Exports one document three times, with and without unstitching. Each export has to give the same
// structures in the same order, and together they have to hold the area that the host put in, look
// by look.
TEST_F(ExportPreparationTest, ADocumentGoesOutWholeAndTheSameEachTime) {
    forEachFormat([] {
        for (bool const unstitches : {false, true}) {
            Ko_OptionDoc::UnstitchNMEdge->SetValue(unstitches);
            Ko_OptionDoc::UnstitchNMVertex->SetValue(unstitches);
            // The content has a loose point, which is to take part in the comparison of the three
            // exports as well.
            Ko_OptionDoc::_exportFreePoints->SetValue(true);
            ENTITY_LIST const content = mixedContent();
            auto before = areasByLook(bodiesAmong(content));
            // The key reads as no name, colour 0 0 0 and no layer. Bodies made round the loose
            // edge and the loose point have the same key, where they add no area, so one entry
            // covers what was loose.
            before[" 000 -1"] = areaOf(loose_face()); // what is loose keeps its looks inside its body
            VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument(content));
            std::vector<std::string> first;
            for (int time = 0; time < 3; ++time) {
                VORNEventRecorder const heard;
                auto const exporter = exporterOf(document);
                ASSERT_EQ(exporter->DoPreProcess(), VORN_S_OK);
                std::vector<BODY*> const bodies = preparedBodies(*exporter);
                EXPECT_EQ(heard.GetEvents<VORNWarningEvent>().size(), 0u);
                // The first export sets the measure for the later two. Its comparison with itself
                // is trivially true.
                if (time == 0) first = structuresOf(bodies);
                EXPECT_EQ(structuresOf(bodies), first);
                auto const areas = areasByLook(bodies);
                // Equal sizes, together with at() finding each expected look, mean that both maps
                // have the same keys. A look that is missing makes at() throw, which fails the
                // test.
                ASSERT_EQ(areas.size(), before.size());
                for (auto const& [look, area] : before) EXPECT_NEAR(areas.at(look), area, 1e-4 * area) << look;
            }
        }
    });
}

// Whatever a format wants of them, and though several exports go on at once.
TEST_F(ExportPreparationTest, HostsKeepTheirModelsAsTheyAre) {
    // Compares the text of the whole host model before and after two overlapping exports, and the
    // entities that are alive or kept in the history. Neither may show that an export has taken
    // place.
    for (bool const everything : {false, true})
        forEachFormat([everything] {
            if (everything) askForEverything();
            Ko_OptionDoc::_exportFreePoints->SetValue(everything);
            ENTITY_LIST content = mixedContent();
            // Further content that gives the preparation something to mend: a cube on a layer that
            // is already in use, and one with an edge of length 1e-7, well below what the exports
            // keep.
            BODY *const twin = make_cube(), *const flawed = make_cube();
            make_short_start(straightEdge(flawed), 1e-7);
            content.add(twin);
            content.add(
                make_polyhedron({{0, 0, 0}, {1, 0, 0}, {1, 5e-7, 0}, {0, 1, 0}}, {{0, 1, 2, 3}})); // one is a point
            content.add(flawed);
            for (QEBGROUP* const layer : decorate({twin}, {.layer = 101}))
                content.add(layer); // there are two of it now
            std::string const before = model_text(content);
            // Counts the living entities and the dead ones that the history still holds. The two
            // are compared as a pair, so a copy that was deleted but is still kept for undoing is
            // noticed too.
            auto const entities = [] {
                return std::pair(undoable::living(), get_default_stream(true)->dead_entities());
            };
            // Taken after the content is finished and before the document is made, so that a
            // difference at the end comes from the document or its exporters.
            auto const known = entities();
            {
                VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument(content));
                // Both exporters are made before either prepares anything, so their work on the
                // one document overlaps in time.
                auto first = exporterOf(document), second = exporterOf(document);
                for (auto const& exporter : {first, second}) {
                    exporter->DoPreProcess();
                    preparedBodies(*exporter);
                }
                // The first exporter leaves while the second still holds its prepared bodies. The
                // second follows at the end of the block, together with the document, and only
                // then is the model compared.
                first = {};
            }
            // Compared inside EXPECT_TRUE, so a failure reports just that and does not print two
            // whole models.
            EXPECT_TRUE(model_text(content) == before);
            EXPECT_EQ(entities(), known); // copies leave nothing in the history
        });
}

TEST_F(ExportPreparationTest, LooseTolerantEdgesAndPointsGoOutLikeAnyOther) {
    forEachFormat([] {
        Ko_OptionDoc::_exportFreePoints->SetValue(true);
        // The curve runs along a unit vector, so parameters are distances and the interval from 0
        // to 3 makes an edge of length 3, the length expected below.
        auto* const edge = new TEDGE(vertex_at({0, 0, 0}), vertex_at({3, 0, 0}),
                                     make_curve(straight({0, 0, 0}, {1, 0, 0})), 0, 9, QEBinterval(0, 3));
        edge->set_tolerance(0.01);
        Exported const source({edge, new TVERTEX(new APOINT({7, 7, 7}), 0.01)});
        std::vector<BODY*> const bodies = preparedBodies(*source.exporter);
        // One body for the edge and one for the point, in the order in which they were listed. The
        // check of bodies[1] relies on that order.
        ASSERT_EQ(bodies.size(), 2u);
        EXPECT_NEAR(Content(bodies).length, 3, 1e-9);
        EXPECT_TRUE(Ko_BodyTag::of(bodies[1])->isVertexBody());
        for (BODY* const body : bodies) EXPECT_EQ(flawsOf(body), "");
    });
}

TEST_F(ExportPreparationTest, AFaceListedAloneLooksAsOnItsBody) {
    BODY* const body = make_cube();
    decorate({body}, {.layer = 7, .colour = rgb_color(3)});
    // Only the face is listed, while layer and colour were given to its body. The body made for
    // the face has to take them over. Just the keys are compared, as a single face has less area
    // than the cube.
    Exported const source({first_face(body)});
    auto const before = areasByLook({body}), after = areasByLook(preparedBodies(*source.exporter));
    ASSERT_EQ(after.size(), 1u);
    EXPECT_EQ(after.begin()->first, before.begin()->first);
}

// A small document for which every kind of preparation has something to do.
struct Fragile {
    // The members depend on each other in the order in which they are declared: the document is
    // made from the content and the exporter from the document. They are destroyed the other way
    // round, so the exporter goes while its document is still there.
    ENTITY_LIST content = [] {
        BODY* const placed = make_touching_blocks();
        api_apply_transf(placed, translate_transf({5, 6, 7}));
        return list_of({make_tetrahedra(), loose_face(), placed, make_cube()});
    }();
    VORNHandleOf<VORNTolmDocument> document{new VORNTolmDocument(content)};
    VORNHandleOf<VORNTolmBRepExporter> exporter = exporterOf(document);

    std::vector<BODY*> exportAgain() {
        // The new exporter is made before the assignment lets go of the old one, so for a moment
        // both work on the same document. Bodies that the old one prepared must not be used after
        // this.
        exporter = exporterOf(document);
        exporter->DoPreProcess();
        return preparedBodies(*exporter);
    }
};

// Lets one kernel call after another fail, once per round, and looks at what goes out. A loss
// without a warning is an error, and a further export of the same document has to bring the whole
// area in either case.
TEST_F(ExportPreparationTest, NoFailureCostsABody) {
    forEachFormat([] {
        Ko_OptionDoc::UnstitchNMEdge->SetValue(true);
        // Measured within the same statement, because the bodies depend on the exporter inside the
        // temporary Fragile, which is gone when the statement ends.
        Content const undisturbed(Fragile().exportAgain());
        for (char const* const function : {"API", "api_unstitch_nonmani", "api_separate_body", "api_change_body_trans"})
            for (int nth = 1;; nth += 1 + nth / 8) {
                SCOPED_TRACE(testing::Message() << function << ' ' << nth);
                // Made before the plan, so that building the content is not among the calls that
                // are counted and failed.
                Fragile fragile;
                kernel_test_plan plan;
                VORNEventRecorder const heard;
                plan.fail(function, 1, nth);
                fragile.exporter->DoPreProcess();
                std::vector<BODY*> const bodies = preparedBodies(*fragile.exporter);
                // Fewer calls than nth mean that the planned failure was never reached. Later
                // rounds could not reach it either, so the loop goes on to the next function.
                if (plan.calls(function) < nth) break;
                // With a warning the result may differ, since the host has been told. Without one
                // it has to measure the same as an export in which nothing failed.
                if (heard.GetEvents<VORNWarningEvent>().empty()) expectSame(Content(bodies), undisturbed);
                EXPECT_NEAR(Content(fragile.exportAgain()).area, undisturbed.area, 1e-9);
            }
    });
}

// Cancels the preparation at each possible moment in turn. Afterwards both the same exporter and a
// new one on the same document have to give what an undisturbed export gives.
TEST_F(ExportPreparationTest, ACancelledPreparationCanBeDoneAgain) {
    forEachFormat([] {
        Ko_OptionDoc::UnstitchNMEdge->SetValue(true);
        auto const undisturbed = structuresOf(Fragile().exportAgain());
        bool isCancelled = true;
        // The number of polls that are let through grows by one each round, so the cancellation
        // comes a little later every time. The loop ends with the first round in which the
        // preparation gets to its end.
        for (int polls = 0; isCancelled; ++polls) {
            Fragile fragile;
            VORNCallbackShared::RequestAbort(polls);
            try {
                fragile.exporter->DoPreProcess();
                preparedBodies(*fragile.exporter);
                // Reached only if nothing was thrown, so it marks the round in which the request
                // came too late to matter.
                isCancelled = false;
            } catch (VORNAbortException const&) {
            }
            // In the last round the request may still be waiting. Without this it could cancel the
            // repeated preparation below, which has to run undisturbed.
            VORNCallbackShared::ClearAbort();
            // The same exporter is asked again, so whatever the cancelled attempt left in it has
            // to be either usable or replaced.
            fragile.exporter->DoPreProcess();
            EXPECT_EQ(structuresOf(preparedBodies(*fragile.exporter)), undisturbed);
            EXPECT_EQ(structuresOf(fragile.exportAgain()), undisturbed);
        }
    });
}

// Climbs from owner to owner up to the body. Returns null when the chain ends without one, and the
// entity itself when it is a body already.
ENTITY* bodyOf(ENTITY* part) {
    while (part && !is_BODY(part)) part = part->owner();
    return part;
}

// Its owner holds on to the body that he gave, and can send it again.
TEST_F(ExportPreparationTest, PiecesStandForTheirBodyWhileItGoesOut) {
    forEachFormat([] {
        Ko_OptionDoc::UnstitchNMEdge->SetValue(true);
        BODY* const body = make_touching_blocks();
        // The part places the body at 1 2 3 and is called "both". Each part that stands in for it
        // during the export has to show the same placement and the same name.
        auto* const parts = new EE_LIST(1);
        parts->add(new KO_PART(body, translate_transf({1, 2, 3})));
        Ko_AttribTransfer::setLabel(parts->entities()[0], "both");
        auto* const below = new KO_ASSEMBLY(parts, nullptr, QEBtransf());
        auto* const formations = new EE_LIST(1);
        // The assembly with the part is placed by a formation of a second assembly, and only that
        // second one is listed in the content. The exporter has to go down through the formation
        // to find the part.
        formations->add(new KO_FORMATION(below, QEBtransf()));
        auto* const set = new QEBCOLLECTION;
        FACE* const face = first_face(body);
        // A collection that holds a face of the body, to see that membership follows the face into
        // the pieces and comes back with it.
        set->add_member(face);
        ENTITY_LIST const content = list_of({body, new KO_ASSEMBLY(nullptr, formations, QEBtransf()), set});
        for (int time = 0; time < 2; ++time) {
            VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument(content));
            // Counted once the document exists but before there is an exporter, so the comparison
            // after the block shows what the exporter alone has left behind.
            long const living = undoable::living();
            {
                auto const exporter = exporterOf(document);
                exporter->DoPreProcess();
                std::vector<BODY*> const bodies = preparedBodies(*exporter);
                // The blocks are two unit cubes that touch along an edge. They share no face, so
                // the area is 2 times 6.
                EXPECT_NEAR(Content(bodies).area, 12, 1e-9);
                std::vector<BODY*> placed;
                for (KO_PART const* const part : below->parts()) {
                    placed.push_back(part->body);
                    VORNString name;
                    EXPECT_TRUE(Ko_AttribTransfer::getLabel(const_cast<KO_PART*>(part), name) && name.equals("both"));
                    EXPECT_EQ(part->transform->value().translation()[0], 1);
                }
                // While the exporter lives, the assembly places the very bodies that go out, one
                // part for each and in the same order.
                EXPECT_EQ(placed, bodies);
                // It is enough that one member now lies on a body that goes out.
                bool isInSet = false;
                for (ENTITY* const member : set->members()) isInSet |= std::ranges::count(bodies, bodyOf(member)) > 0;
                EXPECT_TRUE(isInSet);
            }
            EXPECT_EQ(undoable::living(), living); // the pieces have gone
            EXPECT_FALSE(body->dead());
            // With the exporter gone there is one part again, which places the host's own body.
            // The collection again has its single member, on that body.
            ASSERT_EQ(below->parts().size(), 1u);
            EXPECT_EQ(below->parts()[0]->body, body);
            EXPECT_EQ(set->members().iteration_count(), 1);
            EXPECT_EQ(bodyOf(face), body);
            EXPECT_NEAR(areaOf(body), 12, 1e-9);
        }
    });
}

// What an assembly places is what the exporter sends that was asked last, or else the one before.
TEST_F(ExportPreparationTest, ExportersOfOneAssemblyTakeTurns) {
    Ko_OptionDoc::UnstitchNMEdge->SetValue(true);
    auto* const parts = new EE_LIST(1);
    ENTITY_LIST content;
    for (BODY* const body : {make_touching_blocks(), make_frustum({1, 2, 3}, {0, 0, 5}, 2, 2), make_cube()}) {
        parts->add(new KO_PART(body, translate_transf({1, 2, 3})));
        content.add(body);
    }
    auto* const assembly = new KO_ASSEMBLY(parts, nullptr, QEBtransf());
    content.add(assembly);
    std::string const before = model_text(content);
    // Sorted, because only the set of placed bodies matters here. Lists that are compared with
    // this one are sorted in the same way.
    auto const placed = [&] {
        std::vector<BODY*> bodies;
        for (KO_PART const* const part : assembly->parts()) bodies.push_back(part->body);
        std::ranges::sort(bodies);
        return bodies;
    };
    std::vector<BODY*> const hosts = placed();
    // Asking for the prepared bodies is itself what brings the exporter's bodies into the
    // assembly, so it has to come before placed(). The flag tells whether these bodies are
    // expected to be the host's own.
    auto const expectAllPlaced = [&](VORNTolmBRepExporter& exporter, bool areHosts) {
        std::vector<BODY*> bodies = preparedBodies(exporter);
        std::ranges::sort(bodies);
        EXPECT_EQ(placed(), bodies);
        EXPECT_EQ(bodies == hosts, areHosts);
    };
    struct {
        char const* name;
        VORNOption* format; // of the second export
        bool isContent;     // with the host's bodies
    } const cases[] = {{"splines", Ko_OptionDoc::PreprocessBodyPreProcessVda, false},
                       {"properties", Ko_OptionDoc::PreprocessBodyPreProcessProperties, true}};
    auto const entities = [] { return std::pair(undoable::living(), get_default_stream(true)->dead_entities()); };
    for (auto const& [name, format, isContent] : cases)
        for (bool const isOneDocument : {true, false})
            for (bool const firstGoesFirst : {true, false}) {
                SCOPED_TRACE(testing::Message() << name << ' ' << isOneDocument << firstGoesFirst);
                auto const known = entities();
                {
                    VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument(content));
                    VORNHandleOf<VORNTolmDocument> const other(new VORNTolmDocument(content));
                    // Either both exporters work on one document, or each has its own made from
                    // the same content. The assembly is shared in both cases, so the outcome has
                    // to be the same.
                    auto first = exporterOf(document), second = exporterOf(isOneDocument ? document : other);
                    first->DoPreProcess();
                    // Switched on only after the first export has been prepared, so the two
                    // differ. With "properties" the second one sends the host's bodies unchanged,
                    // which is why isContent is true for it.
                    format->SetValue(true);
                    second->DoPreProcess();
                    expectAllPlaced(*second, isContent);
                    expectAllPlaced(*first, false);
                    expectAllPlaced(*second, isContent);
                    (firstGoesFirst ? first : second) = {};
                    // Read before the remaining exporter is asked again. As the list is the same
                    // afterwards, its bodies were back in place as soon as the other had left and
                    // not only because of the request.
                    std::vector<BODY*> const left = placed();
                    // The host's own bodies are expected only if the second exporter is the one
                    // that remains and it is the one for properties.
                    expectAllPlaced(*(firstGoesFirst ? second : first), firstGoesFirst && isContent);
                    EXPECT_EQ(placed(), left);
                    // Switched off while both rounds' settings are still apart: the first export
                    // of the next round has to be prepared without it.
                    format->SetValue(false);
                }
                EXPECT_EQ(placed(), hosts);
                EXPECT_TRUE(model_text(content) == before);
                EXPECT_EQ(entities(), known);
            }
}

// An export that shares only some of its assemblies places its pieces in the others all the time, by the same parts.
TEST_F(ExportPreparationTest, ExportersTakeTurnsOnlyInWhatTheyShare) {
    Ko_OptionDoc::UnstitchNMEdge->SetValue(true);
    BODY* const body = make_touching_blocks();
    std::array<KO_ASSEMBLY*, 2> const assemblies = {new KO_ASSEMBLY(new EE_LIST(1), nullptr, QEBtransf()),
                                                    new KO_ASSEMBLY(new EE_LIST(1), nullptr, QEBtransf())};
    for (KO_ASSEMBLY* const each : assemblies) each->partList->add(new KO_PART(body, QEBtransf()));
    // Export 0 has both assemblies, export 1 only the first and export 2 only the second. An
    // export other than 0 therefore belongs to assembly i exactly when its number is i + 1, which
    // the check below uses.
    std::vector<ENTITY_LIST> const contents = {list_of({body, assemblies[0], assemblies[1]}),
                                               list_of({body, assemblies[0]}), list_of({body, assemblies[1]})};
    // Starts in ascending order, since next_permutation reports the end when it comes back to
    // that. The loop thus sees all six orders.
    std::array<int, 3> leaving = {0, 1, 2};
    do {
        SCOPED_TRACE(testing::Message() << leaving[0] << leaving[1] << leaving[2]);
        struct Export {
            VORNHandleOf<VORNTolmDocument> document;
            VORNHandleOf<VORNTolmBRepExporter> exporter;
            std::vector<BODY*> bodies;
        };
        std::vector<Export> exports;
        for (ENTITY_LIST const& content : contents) {
            VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument(content));
            exports.push_back({document, exporterOf(document), {}});
            exports.back().exporter->DoPreProcess();
            exports.back().bodies = preparedBodies(*exports.back().exporter);
        }
        std::vector<int> here = {0, 1, 2}; // in the order in which they were asked
        auto const expectPlaced = [&] {
            for (int i : {0, 1}) {
                // Begins with the host's body, for the case that no export of this assembly is
                // left. Each later entry in here replaces the earlier one, so the last that was
                // asked wins. With 0, 1 and 2 present, assembly 0 places the bodies of export 1
                // and assembly 1 those of export 2.
                std::vector<BODY*> expected = {body}, placed;
                for (int const each : here)
                    if (each == 0 || each == i + 1) expected = exports[each].bodies;
                for (KO_PART const* const part : assemblies[i]->parts()) placed.push_back(part->body);
                EXPECT_EQ(placed, expected) << "in assembly " << i;
            }
        };
        expectPlaced();
        std::vector<KO_PART*> ofFirst;
        // The first four requests alternate between exports 0 and 1. They compete for the first
        // assembly only, so the second one has to keep the same part objects throughout. The
        // sequence ends in 0, 1, 2, which leaves the order that here describes still true.
        for (int const each : {0, 1, 0, 1, 2}) {
            preparedBodies(*exports[each].exporter);
            if (ofFirst.empty()) ofFirst = assemblies[1]->parts();
            if (each != 2) {
                EXPECT_EQ(assemblies[1]->parts(), ofFirst);
            }
        }
        for (int const each : leaving) {
            exports[each].exporter = {};
            // Without the export that left, the one asked last among the others takes over. If 2
            // leaves first, for instance, assembly 1 goes back to the bodies of export 0.
            std::erase(here, each);
            expectPlaced();
        }
    } while (std::ranges::next_permutation(leaving).found);
}

// The host removes one part and gives another a new body while the export is under way. When the
// exporter leaves, it must restore only what the host has not touched.
TEST_F(ExportPreparationTest, WhatTheHostChangesMeanwhileStaysChanged) {
    Ko_OptionDoc::UnstitchNMEdge->SetValue(true);
    auto* const parts = new EE_LIST(1);
    ENTITY_LIST content;
    for (int i = 0; i < 3; ++i) {
        content.add(make_touching_blocks());
        parts->add(new KO_PART(static_cast<BODY*>(content[i]), QEBtransf()));
    }
    auto* const assembly = new KO_ASSEMBLY(parts, nullptr, QEBtransf());
    content.add(assembly);
    VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument(content));
    auto exporter = exporterOf(document);
    exporter->DoPreProcess();
    KO_PART* const gone = assembly->parts()[0];
    parts->entities().remove(gone);
    // The qualified name calls the version of the base class directly, without going to an
    // override in a derived class.
    gone->ENTITY::lose();
    BODY* const other = make_cube();
    assembly->parts()[0]->place(other);
    exporter = {};
    std::vector<BODY*> placed;
    for (KO_PART const* const part : assembly->parts()) placed.push_back(part->body);
    // The first body is not put back, the cube stays where it was placed instead of the second,
    // and the third part, which nobody touched, has its host's body again.
    EXPECT_EQ(placed, (std::vector<BODY*>{other, static_cast<BODY*>(content[2])}));
}

// Two tetrahedra that touch in a corner.
BODY* make_touching_corners() {
    // The first four triangles use points 0 to 3 and the last four points 0, 4, 5 and 6. Point 0
    // is all that the two have in common, so there is no shared edge to unstitch.
    return make_polyhedron({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {-1, 0, 0}, {0, -1, 0}, {0, 0, -1}},
                           {{0, 2, 1}, {0, 1, 3}, {1, 2, 3}, {2, 0, 3}, {0, 4, 5}, {0, 6, 4}, {4, 6, 5}, {6, 0, 5}});
}

// Placed, its faces with two sides, and one edge needlessly in two.
TEST_F(ExportPreparationTest, PiecesAreSoundSolidsWhereTheirBodyStands) {
    for (bool const fails : {false, true}) {
        BODY* const body = make_touching_blocks();
        for (FACE* const face : facesOf(body)) face->set_sides(1);
        make_cut(straightEdge(body));
        api_apply_transf(body, translate_transf({5, 6, 7}));
        // Measured after the body has been moved, so the pieces are compared with where it really
        // stands.
        auto const box = boxOf(body);
        kernel_test_plan plan;
        if (fails) plan.fail("api_unstitch_nonmani");
        int edges = 0;
        QEBbox covered;
        auto const pieces = Ko_BodyTag::of(body)->unstitchNonManifold();
        EXPECT_EQ(pieces.count(), fails ? 1 : 2);
        for (Ko_BodyTag* const piece : pieces) {
            edges += piece->getEdges().count();
            covered |= QEBbox(boxOf(piece->getDef()).first, boxOf(piece->getDef()).second);
            // If unstitching fails, the one body that comes back is not expected to have lost its
            // placement or the second side of its faces, so only its edges and its box are
            // checked.
            if (fails) continue;
            EXPECT_EQ(piece->getDef()->transform(), nullptr);
            for (FACE* const face : facesOf(piece->getDef())) EXPECT_EQ(face->sides(), 0);
        }
        // Two cubes have 12 edges each, 24 in all, and 23 while they share one. The edge that was
        // cut in two is not counted twice in either number, so the cut has to be mended even when
        // unstitching fails.
        EXPECT_EQ(edges, fails ? 23 : 24);
        // Both distances are 0 or more, so their sum is small only if both corners of the box have
        // stayed. As the pieces have no transform, the placement must have gone into their
        // geometry.
        EXPECT_NEAR(covered.low().distance_to_point(box.first) + covered.high().distance_to_point(box.second), 0, 1e-4);
    }
}

TEST_F(ExportPreparationTest, BodiesComeApartWhereTheirFormatOrTheUserWants) {
    BODY* (*const bodies[])() = {make_touching_blocks, make_touching_corners, make_tetrahedra, furtherBodies[3].make};
    // How many leave in place of each; "s": faces keep two sides. Unasked, then with edges or vertices to unstitch.
    std::pair<char const*, char const*> const cases[] = {
        {"Lorn", "1 1 3 1s | 2 1 3 3s | 1 2 3 1s | "},     {"Pell", "1 1 3 1s | 2 1 3 3s | 1 2 3 1s | "},
        {"Step", "1 1 1 1s | 2 1 3 3s | 1 2 3 1s | "},     {"Vda", "1 1 1 1s | 1 1 1 1s | 1 1 1 1s | "},
        {"Iges", "1 1 3 1s | 2 1 3 3s | 1 2 3 1s | "},     {"Generic", "2 2 3 3s | 2 2 3 3s | 2 2 3 3s | "},
        {"Ideas", "1 1 3 1s | 2 1 3 3s | 1 2 3 1s | "},    {"Compare", "1 1 1 1s | 1 1 1 1s | 1 1 1 1s | "},
        {"any other", "1 1 3 1s | 2 1 3 3s | 1 2 3 1s | "}};
    auto each = std::begin(cases);
    forEachFormat([&] {
        std::string told;
        // The first round sets no further option, the second asks for edges to be unstitched and
        // the third for vertices.
        for (VORNOption* const option : {none, Ko_OptionDoc::UnstitchNMEdge, Ko_OptionDoc::UnstitchNMVertex}) {
            // Ends the option's effect with its round. The third round therefore asks for vertices
            // without edges, which is why the touching blocks stay whole there for most formats
            // but come apart in the second.
            VORNOptionKeeper const kept(option);
            if (option) option->SetValue(true);
            for (auto* const make : bodies) {
                Exported const source({make()});
                std::vector<BODY*> const prepared = preparedBodies(*source.exporter);
                bool isTwoSided = false;
                for (BODY* const body : prepared)
                    for (FACE* const face : facesOf(body)) isTwoSided |= face->sides() != 0;
                // Writes one number for each source body, followed by "s" if a face among the
                // results has two sides. For Lorn the touching blocks leave as 1 body unasked and
                // as 2 once edges are to be unstitched, so its groups begin with 1, 2 and 1.
                told += std::to_string(prepared.size()) + (isTwoSided ? "s " : " ");
            }
            told += "| ";
        }
        // Moves on to the next row only after the comparison, in step with the format that
        // forEachFormat goes to next.
        EXPECT_EQ(told, each++->second);
    });
}

// Adds a wire of two edges, 3 and 4 long, so tests can expect a further length of 7.
void appendWire(BODY* body) {
    BODY* const wire = make_wire({{9, 0, 0}, {9, 3, 0}, {9, 3, 4}}, {{0, 1}, {1, 2}});
    LUMP* const lump = wire->lump();
    // The lump is taken from its old body before it is given to the new one, so that it never
    // hangs on both.
    detail::detach(lump);
    detail::append(body, lump);
}

TEST_F(ExportPreparationTest, WhatCannotBeUnstitchedLeavesAsSheetsThatLookLikeTheirBody) {
    Ko_OptionDoc::PreprocessBodyPreProcessGeneric->SetValue(true);
    for (bool const hasWires : {false, true}) {
        BODY* const body = make_touching_blocks();
        if (hasWires) appendWire(body);
        decorate({body}, {.layer = 4, .name = "pair", .colour = rgb_color(2)});
        auto const before = areasByLook({body});
        kernel_test_plan plan;
        // Makes unstitching fail, so that the format, which insists on bodies that can be taken
        // apart, has to fall back on single faces.
        plan.fail("api_unstitch_nonmani");
        VORNEventRecorder const heard;
        Exported const source({body});
        std::vector<BODY*> const sheets = preparedBodies(*source.exporter);
        // Each of the two cubes gives 6 sheets, 12 in all. Where there are wires, one more body
        // carries them.
        EXPECT_EQ(sheets.size(), hasWires ? 13u : 12u); // the wires keep the body
        // One warning for the body as a whole, not one for each sheet that it became.
        EXPECT_EQ(heard.GetEvents<VORNWarningEvent>().size(), 1u);
        for (BODY* const sheet : sheets) EXPECT_EQ(flawsOf(sheet), "");
        auto const after = areasByLook(sheets);
        ASSERT_EQ(after.size(), 1u);
        // One look for all the sheets, the same as that of the body, with the whole area of 12
        // under it.
        EXPECT_NEAR(after.at(before.begin()->first), 12, 1e-9);
    }
}

// What a target format may want to be rid of, and whether a body still has it.
struct Unwanted {
    char const* name;
    BODY* (*make)();
    bool (*isThere)(BODY*);
};
// A cube with sides of 4 and therefore 12 edges and 6 faces. The checks in the table count from
// there: more than 12 edges or more than 6 faces mean that the unwanted thing is still present.
BODY* plainBlock() { return make_block({0, 0, 0}, {4, 4, 4}); }
bool hasFurtherEdges(BODY* body) { return edgesOf(body).count() > 12; }
// Sizes of 0.0005 lie below the tolerance of 0.001 that the tests ask for, so these features count
// as too small. Other tests take the first entry by its index and expect names in this order, so
// new entries belong at the end, with the expected texts adapted.
Unwanted const unwanted[] = {
    {"scars",
     [] {
         BODY* const body = plainBlock();
         make_scribe(first_face(body)->loop()->start(), {2, 2, 0});
         return body;
     },
     hasFurtherEdges},
    {"slivers",
     [] {
         BODY* const body = plainBlock();
         make_sliver(first_face(body), 0.0005);
         return body;
     },
     [](BODY* body) { return facesOf(body).size() > 6; }},
    {"short edges",
     [] {
         BODY* const body = plainBlock();
         make_short_start(first_face(body)->loop()->start()->edge(), 0.0005);
         return body;
     },
     hasFurtherEdges},
    {"crowded knots", [] { return sheetOfKnots(30, 3, 0.0005, 2); },
     [](BODY* body) { return splineOf(first_face(body))->param_range_u().length() < 0.001; }},
    {"planes", plainBlock, [](BODY* body) { return !splineOf(first_face(body)); }},
};

// Taken apart or not, as the format wants it.
TEST_F(ExportPreparationTest, WiresGoOutBesideTheFacesOfTheirBody) {
    forEachFormat([] {
        for (bool const fails : {false, true}) {
            Ko_OptionDoc::UnstitchNMEdge->SetValue(true);
            BODY* const body = make_touching_blocks();
            appendWire(body);
            kernel_test_plan plan;
            if (fails) plan.fail("api_unstitch_nonmani");
            Exported const source({body});
            double area = 0, length = 0;
            // The area has to be 12 and the wire length 7 whether or not unstitching works and
            // however many bodies the format makes. Only wire edges are measured, so the borders
            // of the faces do not count.
            for (BODY* const each : preparedBodies(*source.exporter)) {
                area += areaOf(each);
                for (Ko_EdgeTag* const edge : Ko_BodyTag::of(each)->getWireEdges()) length += edge->getDef()->length();
            }
            EXPECT_NEAR(area, 12, 1e-9);
            EXPECT_NEAR(length, 7, 1e-9);
        }
    });
}

TEST_F(ExportPreparationTest, ScarsGoWithTheirMarks) {
    for (bool const isMarked : {false, true}) {
        BODY* const body = make_block({0, 0, 0}, {4, 4, 4});
        std::string const whole = structureOf(body);
        // There is nothing to remove yet, so the function reports false. Its result tells whether
        // it changed the body, not whether it ran.
        EXPECT_FALSE(VORNPreprocessTolmUtils::removeScarEdges(Ko_BodyTag::of(body)));
        EDGE* const scar = make_scribe(first_face(body)->loop()->start(), {2, 2, 0});
        // The attribute attaches itself to the edge that it is given. It marks the edge as one not
        // to be merged, and the scar has to go all the same.
        if (isMarked) new NO_MERGE_ATTRIB(scar);
        EXPECT_NE(structureOf(body), whole);
        EXPECT_TRUE(VORNPreprocessTolmUtils::removeScarEdges(Ko_BodyTag::of(body)));
        EXPECT_EQ(structureOf(body), whole);
        EXPECT_EQ(flawsOf(body), "");
    }
    VORNEventRecorder const heard;
    // The cast chooses between the overloads for a body and for a document, which a bare nullptr
    // would not.
    EXPECT_FALSE(VORNPreprocessTolmUtils::removeScarEdges(static_cast<Ko_BodyTag*>(nullptr)));
    EXPECT_EQ(heard.GetLines().size(), 2u);

    Ko_DocumentTag document(nullptr);
    BODY* const body = unwanted[0].make();
    // Only the body in the middle has a scar. One change among several bodies is enough for true,
    // and the second call finds nothing more and gives false.
    for (BODY* const each : {make_cube(), body, make_cube()}) document.AddBody(Ko_BodyTag::of(each));
    EXPECT_TRUE(VORNPreprocessTolmUtils::removeScarEdges(&document));
    EXPECT_FALSE(hasFurtherEdges(body));
    EXPECT_FALSE(VORNPreprocessTolmUtils::removeScarEdges(&document));
}

// Counts how often a step with this name was started. Tests use it to see which way a preparation
// went where the resulting body would not show it.
long timesTold(VORNEventRecorder const& heard, std::string const& task) {
    auto const events = heard.GetEvents<QEBCStartTaskEvent>();
    return std::ranges::count_if(events, [&](QEBCStartTaskEvent const& event) { return event.task == task; });
}

TEST_F(ExportPreparationTest, TheFirstFormatThatIsAskedForDecides) {
    Ko_OptionDoc::PreprocessBodyPreProcessIdeas->SetValue(true);
    for (bool const isIges : {false, true}) {
        Ko_OptionDoc::PreprocessBodyPreProcessIges->SetValue(isIges);
        VORNEventRecorder const heard;
        Exported const source({make_cube()});
        preparedBodies(*source.exporter);
        // Ideas stays on in both rounds. As soon as Iges is on as well, the spline step that Ideas
        // brings no longer runs, so Iges decides. The periodic split runs once either way.
        EXPECT_EQ(timesTold(heard, "PreprocessBsplineConv"), isIges ? 0 : 1);
        EXPECT_EQ(timesTold(heard, "PreprocessSplitPeriodic"), 1);
    }
}

std::string removedFromBodies() {
    std::string removed;
    for (auto const& [name, make, isThere] : unwanted) {
        BODY* const host = make();
        // Makes sure that the sample really has what is to be removed. Otherwise its absence after
        // the export would prove nothing.
        EXPECT_TRUE(isThere(host));
        Exported const source({host});
        BODY* const body = preparedBodies(*source.exporter).front();
        EXPECT_EQ(flawsOf(body), "") << name;
        // The separator is added first, and not before the first name, then the name itself. The
        // result lists what went, in the order of the table, in the form of the expected texts.
        if (!isThere(body)) (removed += removed.empty() ? "" : ", ") += name;
    }
    return removed;
}

TEST_F(ExportPreparationTest, EachFormatIsRidOfWhatItCannotTake) {
    struct {
        char const* format;
        char const* always;
        char const* onRequest; // with tolerances, clean models and splines asked for
    } const cases[] = {
        {"Lorn", "scars, slivers, crowded knots, planes", "scars, slivers, short edges, crowded knots, planes"},
        {"Pell", "scars, crowded knots", "scars, slivers, short edges, crowded knots"},
        {"Step", "scars", "scars"},
        {"Vda", "scars, short edges, planes", "scars, slivers, short edges, planes"},
        {"Iges", "scars, short edges", "scars, slivers, short edges, planes"},
        {"Generic", "", "scars, short edges"},
        {"Ideas", "scars, slivers, planes", "scars, slivers, short edges, planes"},
        {"Compare", "", "slivers, short edges, planes"},
        {"any other", "", "slivers, short edges, planes"},
    };
    auto each = std::begin(cases);
    forEachFormat([&] {
        // Checked first with nothing but the format itself, then once more below with the
        // tolerances, splines and clean models asked for. The row moves on only after the second
        // check.
        EXPECT_EQ(removedFromBodies(), each->always);
        Ko_OptionDoc::RemoveSliverFaceTolerance->SetValue(0.001);
        Ko_OptionDoc::RemoveSmallEdgeTolerance->SetValue(0.001);
        Ko_OptionDoc::ConvertSpline->SetValue(true);
        VORNInternalOptionManager::SetOption(VORNOptionName::XTolm_Export_Preprocess_CleanModel, 1);
        EXPECT_EQ(removedFromBodies(), each++->onRequest);
        // This option is kept by another manager than the ones that forEachFormat resets. It has
        // to be removed here, or it would still be in force for the next format.
        VORNInternalOptionManager::RemoveOption(VORNOptionName::XTolm_Export_Preprocess_CleanModel);
    });
}

// A single body, too, can be finished for one format by name.
TEST_F(ExportPreparationTest, ABodyIsFinishedAsItsFormatWants) {
    using Utils = VORNPreprocessTolmUtils;
    // In the order of the table of formats. Compare and "any other" share the default function, so
    // it stands here twice.
    void (*const byName[])(Ko_BodyTag*) = {
        Utils::PreProcessBodyLorn,  Utils::PreProcessBodyPell,    Utils::PreProcessBodyStep,
        Utils::PreProcessBodyVda,   Utils::PreProcessBodyIges,    Utils::PreProcessBodyGeneric,
        Utils::PreProcessBodyIdeas, Utils::PreProcessBodyDefault, Utils::PreProcessBodyDefault};
    // What goes when slivers are unwanted, short edges, or both. "split" are closed surfaces, "placed" is the body.
    char const* const cases[] = {
        /* Lorn      */ "scars crowded knots | scars crowded knots | scars crowded knots | ",
        /* Pell      */
        "slivers crowded knots | short edges crowded knots split | slivers short edges crowded knots split | ",
        /* Step      */ "scars | scars | scars | ",
        /* Vda       */ "scars | scars | scars | ",
        /* Iges      */
        "scars short edges split placed | scars short edges split placed | scars short edges split placed | ",
        /* Generic   */ "| | | ",
        /* Ideas     */
        "scars slivers planes split | scars slivers short edges planes split | scars slivers short edges planes split "
        "| ",
        /* Compare   */ "slivers | | slivers short edges | ",
        /* any other */ "slivers | | slivers short edges | ",
    };
    auto each = std::begin(byName);
    auto expected = std::begin(cases);
    forEachFormat([&] {
        std::string told;
        // Read as two bits: 1 asks for slivers to go, 2 for short edges, 3 for both. A tolerance
        // of 0.0 means that the removal is not wanted.
        for (int const wishes : {1, 2, 3}) {
            Ko_OptionDoc::SplitPeriodicPreProcess->SetValue(true);
            Ko_OptionDoc::SplitPeriodic->SetValue(wishes == 2); // Pell wants one of the two as well
            Ko_OptionDoc::SplitBody->SetValue(wishes == 3);
            Ko_OptionDoc::RemoveSliverFaceTolerance->SetValue(wishes & 1 ? 0.001 : 0.0);
            Ko_OptionDoc::RemoveSmallEdgeTolerance->SetValue(wishes & 2 ? 0.001 : 0.0);
            for (auto const& [name, make, isThere] : unwanted) {
                BODY* const body = make();
                (*each)(Ko_BodyTag::of(body));
                // Names what has gone, in the order of the table, so each of the three rounds adds
                // one group to the text.
                if (!isThere(body)) told += std::string(name) + ' ';
            }
            BODY* const tube = make_frustum({1, 2, 3}, {0, 0, 5}, 2, 2);
            api_apply_transf(tube, translate_transf({5, 6, 7}));
            (*each)(Ko_BodyTag::of(tube));
            // A tube has three faces, the mantle and two ends. More than three mean that the
            // closed mantle was split.
            if (facesOf(tube).size() > 3) told += "split ";
            // Without a transform the placement has been worked into the geometry.
            if (!tube->transform()) told += "placed ";
            told += "| ";
        }
        EXPECT_EQ(told, *expected++);
        ++each;
    });
}

TEST_F(ExportPreparationTest, WhoWantsOnlyPropertiesGetsTheBodiesAsTheyAre) {
    for (bool const onlyProperties : {true, false}) {
        Ko_OptionDoc::PreprocessBodyPreProcessProperties->SetValue(onlyProperties);
        BODY* const body = make_cube();
        api_apply_transf(body, translate_transf({5, 6, 7}));
        Ko_DocumentTag document(nullptr);
        document.AddBody(body);
        VORNPreprocessTolmUtils::preProcessBodies(&document);
        // For properties alone the document is not marked as prepared, and the body keeps its
        // transform. The second round shows that the same call does prepare it when that option is
        // off.
        EXPECT_EQ(document.IsPreprocessDone(), !onlyProperties);
        EXPECT_EQ(body->transform() != nullptr, onlyProperties);
    }
}

// Somebody may prepare a document for one format by itself.
TEST_F(ExportPreparationTest, EachFormatCanBeAskedForByName) {
    using Utils = VORNPreprocessTolmUtils;
    void (*const byName[])(Ko_DocumentTag*) = {
        Utils::preProcessBodiesLorn,  Utils::preProcessBodiesPell,    Utils::PreProcessBodiesStep,
        Utils::preProcessBodiesVda,   Utils::preProcessBodiesIges,    Utils::preProcessBodiesGeneric,
        Utils::preProcessBodiesIdeas, Utils::preProcessBodiesCompare, Utils::preProcessBodiesDefault};
    auto each = std::begin(byName);
    forEachFormat([&] {
        Ko_OptionDoc::UnstitchNMEdge->SetValue(true);
        Ko_OptionDoc::SplitPeriodicPreProcess->SetValue(true);
        std::string prepared[2];
        // The first round leaves the choice to the options and the second calls the function for
        // the format directly. The flag also serves as the index, so prepared[0] holds the general
        // way and prepared[1] the named one.
        for (bool const isNamed : {false, true}) {
            Ko_DocumentTag document(nullptr);
            for (BODY* const body :
                 {make_touching_blocks(), make_frustum({1, 2, 3}, {0, 0, 5}, 2, 2), unwanted[0].make(), make_cube()}) {
                api_apply_transf(body, translate_transf({5, 6, 7}));
                document.AddBody(Ko_BodyTag::of(body));
            }
            document.AddBody(Ko_BodyTag::ofEntity(vertex_at({7, 7, 7}))); // as imports may leave it
            isNamed ? (*each)(&document) : Utils::preProcessBodies(&document);
            Utils::removeScarEdges(&document);
            for (Ko_BodyTag* const solid : document.GetSolids()) {
                // The document also holds a lone vertex, which is no body and has no placement to
                // check. Its text is compared like the others.
                if (is_BODY(solid->getEntity())) {
                    EXPECT_EQ(solid->getDef()->transform(), nullptr);
                }
                prepared[isNamed] += text_of(solid->getEntity());
            }
        }
        EXPECT_EQ(prepared[1], prepared[0]);
        ++each;
    });
}

// Whether a document is given the body, finds it listed and is prepared for IGES alone, or is exported.
TEST_F(ExportPreparationTest, OldIgesAttributesBecomeGenericOnes) {
    Ko_OptionDoc::TransferOldIgesHuskAsAttribs->SetValue(true);
    enum { isGiven, isListed, isExported };
    for (int const way : {isGiven, isListed, isExported}) {
        BODY* const body = make_cube();
        auto* const old = new ATTRIB_PRAV_IGES_LAYER(body);
        old->layer_number = 3;
        Exported const source({body});
        // Only the listed case ties this document to the exported one. In the exported case it
        // stays empty, so preparing it by hand below touches nothing and the work is left to the
        // exporter.
        Ko_DocumentTag document(way == isListed ? static_cast<VORNTolmDocument*>(source.document) : nullptr);
        if (way == isGiven) document.AddBody(Ko_BodyTag::of(body));
        // Has the document find its bodies, which takes the place of AddBody in the other case.
        if (way == isListed) document.GetBRepEntities();
        VORNPreprocessTolmUtils::preProcessBodiesIges(&document);
        // Where the document works on the body itself, the old attribute is replaced and dies. An
        // exporter must leave the host's attribute alive, and the layer is then read from the
        // prepared body.
        EXPECT_EQ(old->dead(), way != isExported) << "hosts keep theirs";
        int layer = 0;
        EXPECT_TRUE(Ko_AttribTransfer::getLayer(way == isExported ? preparedBodies(*source.exporter)[0] : body, layer));
        EXPECT_EQ(layer, 3);
    }
}

TEST_F(ExportPreparationTest, StepBodiesAreSplitAtTheirSeamsOrGoOutWhole) {
    Ko_OptionDoc::PreprocessBodyPreProcessStep->SetValue(true);
    struct {
        // Three faces are the mantle and two ends; splitting the mantle at its seam makes four. If
        // the split fails, the body goes out whole with three and with one warning.
        bool isWanted, fails;
        int faces, warnings;
    } const cases[] = {{false, false, 3, 0}, {true, false, 4, 0}, {true, true, 3, 1}};
    for (auto const& [isWanted, fails, faces, warnings] : cases) {
        Ko_OptionDoc::SplitPeriodicPreProcess->SetValue(isWanted);
        BODY* const body = make_frustum({1, 2, 3}, {0, 0, 5}, 2, 2);
        std::string const before = text_of(body);
        kernel_test_plan plan;
        if (fails) plan.fail("api_split_periodic_faces", 1, 2, failure::raised); // first it is only tried
        VORNEventRecorder const heard;
        Exported const source({body});
        // Nobody has asked for prepared bodies at this point, so the step was started by the
        // construction of Exported, and it must not have run more than once.
        EXPECT_EQ(timesTold(heard, "PreprocessSTEP"), 1);
        EXPECT_EQ(heard.GetEvents<VORNWarningEvent>().size(), warnings);
        EXPECT_EQ(Ko_BodyTag::of(preparedBodies(*source.exporter)[0])->getFaces().count(), faces);
        EXPECT_EQ(text_of(body), before);
    }
}

TEST_F(ExportPreparationTest, LooseEntitiesBecomeBodiesOfSplines) {
    FACE* const face = first_face(make_cube());
    // The face is freed from its cube first, so the sheet is made from something that no body
    // owns.
    detail::detach_face(face);
    Ko_BodyTag* const sheet = VORNPreprocessTolmUtils::vendel_splconvert_entity(face);
    ASSERT_TRUE(sheet);
    ASSERT_EQ(sheet->getFaces().count(), 1);
    EXPECT_TRUE(is_spline(detail::surface_of(first_face(sheet->getDef()))));
    EXPECT_NEAR(areaOf(sheet->getDef()), 1, 1e-9);

    VERTEX* const vertex = vertex_at({1, 2, 3});
    EXPECT_TRUE(VORNPreprocessTolmUtils::vendel_splconvert_entity(vertex)->isVertexBody());
    WIRE* const wire = make_wire({{0, 0, 0}, {1, 0, 0}}, {{0, 1}})->lump()->shell()->wire();
    for (ENTITY* const each :
         {static_cast<ENTITY*>(wire), static_cast<ENTITY*>(line_between(vertex_at({0, 0, 0}), vertex_at({1, 0, 0})))}) {
        Ko_BodyTag* const made = VORNPreprocessTolmUtils::vendel_splconvert_entity(each);
        ASSERT_TRUE(made);
        ASSERT_EQ(made->getWireEdges().count(), 1);
        EXPECT_TRUE(is_intcurve(made->getWireEdges()[0]->getDef()->geometry()->equation()));
    }
    // Nothing at all, a lump and a bare point: for these the test for support says no and the
    // conversion gives nothing back.
    for (ENTITY* const other : {static_cast<ENTITY*>(nullptr), static_cast<ENTITY*>(make_cube()->lump()),
                                static_cast<ENTITY*>(new APOINT({1, 2, 3}))}) {
        EXPECT_FALSE(VORNPreprocessTolmUtils::vendel_supported_entity(other));
        EXPECT_FALSE(VORNPreprocessTolmUtils::vendel_splconvert_entity(other));
    }
}

TEST_F(ExportPreparationTest, ABodyThatCannotBecomeSplinesIsNamedAndStaysWithItsOwner) {
    Ko_OptionDoc::PreprocessBodyPreProcessVda->SetValue(true);
    BODY* const body = make_cube();
    decorate({body}, {.name = "lost one"});
    std::string const before = text_of(body);
    kernel_test_plan plan;
    plan.fail("api_clean_entity", 1, 3, failure::raised); // first it is tried with both
    VORNEventRecorder const heard;
    Exported const source({body, make_cube()});
    // Only the cube is left. The body that could not be converted is missing from the export, but
    // the host's own text is unchanged.
    EXPECT_EQ(preparedBodies(*source.exporter).size(), 1u);
    auto const warnings = heard.GetEvents<VORNWarningEvent>();
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_NE(warnings[0].text.find("lost one"), std::string::npos);
    EXPECT_EQ(text_of(body), before);
    // A new exporter on the same document. The planned failure has been used up by now, so both
    // bodies go out and the earlier one has left no trace in the document.
    auto const again = exporterOf(source.document);
    again->DoPreProcess();
    EXPECT_EQ(preparedBodies(*again).size(), 2u);
}

TEST_F(ExportPreparationTest, WhatCannotBePreparedGoesOutAsItIsAndIsNamed) {
    Ko_OptionDoc::PreprocessBodyPreProcessIdeas->SetValue(true);
    struct {
        char const *function, *what;
        failure how;
    } const cases[] = {{"api_ct_remove", "could not be prepared", failure::raised},
                       {"api_change_body_trans", "has a placement that", failure::returned}};
    for (auto const& [function, what, how] : cases) {
        BODY* const body = make_cube();
        decorate({body}, {.name = "stubborn one"});
        api_apply_transf(body, translate_transf({5, 6, 7}));
        Ko_DocumentTag document(nullptr);
        document.AddBody(Ko_BodyTag::of(body));
        kernel_test_plan plan;
        plan.fail(function, 1, 1, how);
        VORNEventRecorder const heard;
        VORNPreprocessTolmUtils::preProcessBodies(&document);
        ASSERT_EQ(document.GetNumberOfSolids(), 1);
        // The document still holds the very same body, not a copy and not nothing, although a step
        // of its preparation failed.
        EXPECT_EQ(document.GetSolidAt(0)->getDef(), body);
        auto const warnings = heard.GetEvents<VORNWarningEvent>();
        ASSERT_EQ(warnings.size(), 1u) << function;
        EXPECT_NE(warnings[0].text.find("stubborn one\" " + std::string(what)), std::string::npos);
    }
}

TEST_F(ExportPreparationTest, FacesWithoutASurfaceGoWithAWarningEach) {
    BODY* const body = make_grid(9);
    // Both faces are picked before either loses its surface, so the indexes refer to the untouched
    // grid.
    for (ENTITY* const face : {facesOf(body)[2], facesOf(body)[5]}) static_cast<FACE*>(face)->set_geometry(nullptr);
    VORNEventRecorder const heard;
    Exported const source({body});
    BODY* const prepared = preparedBodies(*source.exporter)[0];
    EXPECT_EQ(heard.GetEvents<VORNWarningEvent>().size(), 2u);
    // Nine faces less the two without a surface. The rest of the sheet has to be sound after they
    // have gone.
    EXPECT_EQ(Ko_BodyTag::of(prepared)->getFaces().count(), 7);
    EXPECT_EQ(flawsOf(prepared), "");
}

TEST_F(ExportPreparationTest, AnalyticSurfacesAreKeptBesideTheSplinesOfLorn) {
    Ko_OptionDoc::PreprocessBodyPreProcessLorn->SetValue(true);
    for (bool const isWanted : {true, false}) {
        Ko_OptionDoc::NeedAnalyticWhileSplining->SetValue(isWanted);
        Exported const source({make_frustum({1, 2, 3}, {0, 0, 5}, 2, 1)});
        for (FACE* const face : facesOf(preparedBodies(*source.exporter)[0])) {
            EXPECT_TRUE(splineOf(face));
            VORNIdentifier surface;
            // The faces are splines in both rounds. Only the question for the analytic surface
            // depends on the option.
            EXPECT_EQ(source.exporter->GetFaceSurfaceAnalytic(idOf(face), surface).IsSuccess(), isWanted);
        }
    }
    BODY* const plane =
        make_body({make_squares(::plane({0, 0, 0}, {0, 0, 1}), {{0, 0, 1}})}); // always for one without end
    // The option was left off by the last round of the loop above. The surface is found all the
    // same, because the plane is marked as unbounded.
    VORNTolmBRepAttribTransfer::SetPlaneUnboundedness(first_face(plane));
    Exported const source({plane});
    VORNIdentifier surface;
    FACE* const face = facesOf(preparedBodies(*source.exporter)[0])[0];
    EXPECT_TRUE(source.exporter->GetFaceSurfaceAnalytic(idOf(face), surface).IsSuccess());
}

TEST_F(ExportPreparationTest, ModelsAreCheckedOnTheirWayOutWhenAsked) {
    BODY* const flawed = make_cube();
    // Moves a corner away from the edges that meet there, so this body fails the check while the
    // other cube passes.
    first_face(flawed)->loop()->start()->start()->geometry()->set_coords({5, 5, 5});
    for (bool const isWanted : {false, true}) {
        Ko_OptionDoc::CheckBody->SetValue(isWanted);
        VORNEventRecorder const heard;
        Exported const source({make_cube(), flawed});
        auto const summaries = heard.GetEvents<VORNConversionSummaryEvent>();
        ASSERT_EQ(summaries.size(), isWanted ? 1u : 0u);
        if (isWanted) {
            // Two bodies were checked and one passed.
            EXPECT_EQ(std::pair(summaries[0].total, summaries[0].passed), std::pair(2, 1));
        }
    }
}

// Then solids change nothing but their place.
bool isCompared() { return VORNOptionUtils::GetBoolValue(Ko_OptionDoc::PreprocessBodyPreProcessCompare); }

TEST_F(ExportPreparationTest, WhatHasNoExtentStaysBehind) {
    forEachFormat([] {
        BODY* const body = make_cube();
        // Splits off a piece of 1e-7, which gives the cube a 13th edge. Compare keeps it, and the
        // other formats bring the number back to 12.
        make_short_start(straightEdge(body), 1e-7);
        Exported const source({body});
        EXPECT_EQ(edgesOf(preparedBodies(*source.exporter)[0]).count(), isCompared() ? 13 : 12);
    });
}

TEST_F(ExportPreparationTest, ABodyWithoutMeasuresIsNamedAndLeftAlone) {
    forEachFormat([] {
        askForEverything();
        for (double const far : {1e200, std::numeric_limits<double>::quiet_NaN()}) {
            BODY* const body = make_cube();
            // Once too far away to be measured and once not a number at all. The two may fail
            // differently inside the calculation, but have to end alike for the host.
            first_face(body)->loop()->start()->start()->geometry()->set_coords({far, 0, 0});
            std::string const before = text_of(body);
            VORNEventRecorder const heard;
            Exported const source({body, make_cube()});
            std::vector<BODY*> const bodies = preparedBodies(*source.exporter);
            ASSERT_EQ(bodies.size(), 2u);
            EXPECT_EQ(heard.GetEvents<VORNWarningEvent>().size(), isCompared() ? 0u : 1u);
            // The body still goes out, first as it was listed, and without any change.
            EXPECT_EQ(text_of(bodies[0]), before);
        }
    });
}

TEST_F(ExportPreparationTest, PellSheetsAreCalledAfterTheirOnlyFace) {
    Ko_OptionDoc::PreprocessBodyPreProcessPell->SetValue(true);
    for (char const* const own : {"", "sheet"}) {
        BODY* const body = make_patch();
        Ko_AttribTransfer::setLabel(first_face(body), "face");
        if (*own) Ko_AttribTransfer::setLabel(body, own);
        Exported const source({body});
        VORNString name;
        Ko_AttribTransfer::getLabel(preparedBodies(*source.exporter)[0], name);
        EXPECT_TRUE(name.equals(*own ? own : "face"));
    }
    VORNString none;
    Exported const nameless({make_patch()});
    EXPECT_FALSE(Ko_AttribTransfer::getLabel(preparedBodies(*nameless.exporter)[0], none));
}

TEST_F(ExportPreparationTest, PellTrimsEdgesWhileItSplitsAndNoLonger) {
    Ko_OptionDoc::PreprocessBodyPreProcessPell->SetValue(true);
    Ko_OptionDoc::SplitBody->SetValue(true);
    Ko_OptionDoc::SplitPeriodicPreProcess->SetValue(true);
    for (bool const isCancelled : {false, true}) {
        bool wasOn = false;
        kernel_test_plan plan;
        // Runs in the middle of the split, the one time at which the option has to be on. Throwing
        // from here imitates a user who cancels at that point.
        plan.act("api_split_periodic_faces", [&] {
            wasOn = VORNOptionUtils::GetBoolValue(Ko_OptionDoc::TrimAllEdgesAfterSplit);
            if (isCancelled) throw VORNAbortException();
        });
        try {
            Exported const source({make_cube()});
            preparedBodies(*source.exporter);
            EXPECT_FALSE(isCancelled);
        } catch (VORNAbortException const&) {
        }
        // Also proves that the split was called, as the flag is set nowhere else.
        EXPECT_TRUE(wasOn);
        // Has to hold after a normal end and after the exception, so the option must be put back
        // on both ways out.
        EXPECT_FALSE(VORNOptionUtils::GetBoolValue(Ko_OptionDoc::TrimAllEdgesAfterSplit));
    }
}

TEST_F(ExportPreparationTest, ASolidStaysClosedWhereATinyFaceGoes) {
    Ko_OptionDoc::PreprocessBodyPreProcessGeneric->SetValue(true);
    Exported const source({make_frustum({0, 0, 0}, {0, 0, 5}, 2, 3e-6)});
    BODY* const body = preparedBodies(*source.exporter)[0];
    // The end with a radius of 3e-6 has gone, which leaves the mantle and the other end. The
    // mantle has to close in a point for the body to remain a solid.
    EXPECT_EQ(Ko_BodyTag::of(body)->getFaces().count(), 2);
    EXPECT_TRUE(Ko_BodyTag::of(body)->isClosedSolid());
    EXPECT_EQ(flawsOf(body), "");
}

TEST_F(ExportPreparationTest, ListedVerticesStayWithBodiesThatAreNot) {
    Ko_OptionDoc::_exportFreePoints->SetValue(true);
    BODY* const body = make_cube();
    {
        // The vertex belongs to an edge of the cube, and the cube itself is not listed. The export
        // has to make a body of its own for the point and not take the vertex from the cube.
        Exported const source({static_cast<EDGE*>(edgesOf(body)[0])->start()});
        std::vector<BODY*> const bodies = preparedBodies(*source.exporter);
        ASSERT_EQ(bodies.size(), 1u);
        EXPECT_TRUE(Ko_BodyTag::of(bodies[0])->isVertexBody());
    }
    // Checked after the export has been released, when its bodies can no longer hold anything of
    // the cube.
    EXPECT_EQ(flawsOf(body), "");
    EXPECT_NEAR(volumeOf(body), 1, 1e-9);
}

TEST_F(ExportPreparationTest, ARimWithoutAnEdgeStopsNoExport) {
    forEachFormat([] {
        BODY* const body = make_frustum({0, 0, 0}, {0, 0, 5}, 2, 1);
        // A rim is a full circle, so its loop has a single side that follows itself. Exactly these
        // sides lose their edge here.
        for (FACE* const face : facesOf(body))
            if (COEDGE* const side = face->loop()->start(); side->next() == side) side->set_edge(nullptr);
        Exported const source({body});
        EXPECT_EQ(preparedBodies(*source.exporter).size(), 1u);
    });
}

// Its rim is a little too long for the mantle to close over it.
TEST_F(ExportPreparationTest, AConeKeepsItsTinyFlatTip) {
    // The tip has a radius of 4e-6, so its rim is about 2.5e-5 long. In the test of the tiny face
    // that goes, the radius is 3e-6 and the rim about 1.9e-5.
    BODY* const body = make_frustum({0, 0, 0}, {0, 0, 0.05}, 0.02, 4e-6);
    VORNPreprocessTolmUtils::PreProcessBodyGeneric(Ko_BodyTag::of(body));
    EXPECT_TRUE(is_closed_solid_body(body));
}

} // namespace
