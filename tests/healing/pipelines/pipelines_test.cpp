/*
 * Runs the healing pipelines on sound and on damaged bodies and checks what comes back. A test
 * usually picks a pipeline with askFor, sends bodies through a container with heal and judges the
 * result by flaws, area, volume, number of edges or the exact text of the body. What the healing
 * says of itself is caught by an event recorder, which must exist before the healing starts.
 * Options and the unit of length are global, so askFor resets the options, and further options are
 * set after it.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <map>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

#include "cleanup/body_cleanup.h"
#include "cleanup/loops/ko_waysround.h"
#include "foundation/options.h"
#include "healing/pipelines/VORNkorepairutils.h"
#include "healing/pipelines/ko_repairsteps.h"
#include "healing/pipelines/ko_repairwalk.h"
#include "model/ko_bodytag.h"
#include "model/ko_cocoontag.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/events.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/runtime/file_info.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/cleanup/faulty_wires.h"
#include "tests/cleanup/repair_steps.h"
#include "tests/healing/joined_parts.h"
#include "tests/support/body_variants.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/default_options.h"
#include "tests/support/everywhere.h"
#include "tests/support/pipelines.h"
#include "tests/support/real_parts.h"
#include "tests/support/shaping.h"
#include "tests/support/soundness.h"
#include "tests/support/spline_bodies.h"
#include "tests/support/stray_geometry.h"
#include "tests/support/structure.h"

namespace {

// Gives the tests one way in: askFor chooses the options, heal does a complete repair. The options
// are shared by the whole program, so whatever an earlier row of a test had switched on would
// still count without the reset.
class PipelinesTest : public DefaultOptionsTest {
protected:
    // The options that most pipelines ask about.
    static void askFor(VORNOption* pipeline) {
        // The reset comes first, so at most one pipeline is on afterwards. An option that a test
        // changes beforehand is lost here.
        Ko_OptionDoc::Reset();
        Ko_OptionDoc::HealBody->SetValue(true);
        Ko_OptionDoc::RepairGeometry->SetValue(true);
        if (pipeline) pipeline->SetValue(true);
    }

    static VORNDynamicArray<Ko_BodyTag*> heal(std::vector<BODY*> const& bodies) {
        Ko_CocoonTagHandle const container(new Ko_CocoonTag);
        // Null is handed on like a body; rows below pass it in and expect its place to be kept or
        // dropped.
        for (BODY* const body : bodies) container->insertSolids(Ko_BodyTag::of(body));
        container->doRepair();
        // The list may be longer or shorter than what went in, as bodies are split or removed on
        // the way.
        return container->extractSolids();
    }
};

// Steps that don't announce themselves: the kernel functions that show them.
std::pair<char const*, char const*> const silentSteps[] = {{"api_split_edges_at_poles", "poles"},
                                                           {"trim_body_faces", "trim"},
                                                           {"api_split_edge_at_disc", "corners"},
                                                           {"api_clean_entity", "merges"},
                                                           {"api_minimize_entities", "minimizes"},
                                                           {"api_separate_body", "pieces"},
                                                           {"api_reset_boxes", "boxes"}};

// All of them in order, and how far the repair is said to have come.
std::string stepsHeard(VORNEventRecorder const& heard) {
    // Looked up by the start of a recorded line up to its second quotation mark, so the keys here
    // include both marks.
    static std::map<std::string, char const*> const names = {
        {"QEBCStartTaskEvent \"RemoveSmallEdgesStart\"", "edges"},
        {"QEBCStartTaskEvent \"StandardRepairStart\"", "standard"},
        {"QEBCStartTaskEvent \"RemoveSliverFacesStart\"", "slivers"},
        {"QEBCStartTaskEvent \"RemDuplVerticesByChangeVertGeomStart\"", "vertices"},
        {"QEBCStartTaskEvent \"SplineSurfaceCheck\"", "splines"},
    };
    std::string steps;
    // The cut keeps the line up to its second quotation mark. A line without such marks gives an
    // empty key, since npos + 1 is 0, and that is not in the table.
    for (std::string const& line : heard.GetLines())
        if (auto const step = names.find(line.substr(0, line.find('"', line.find('"') + 1) + 1)); step != names.end())
            steps.append(step->second) += ' ';
        else if (line.starts_with("VORNWarningEvent"))
            steps += line.substr(line.find('"') + 1, line.rfind('"') - line.find('"') - 1) + ' ';
        else if (line.starts_with("VORNStartTranslateRepairEvent"))
            steps += line.substr(line.rfind(' ') + 1) + ". ";
    return steps;
}

std::string stepsOf(std::function<void()> const& healing) {
    kernel_test_plan plan;
    // Each of these kernel functions fires a warning with its word when it is called. stepsHeard
    // takes the text of warnings over as it is, so silent steps fall into line with the announced
    // ones, and real warnings show up among them, too.
    for (auto const& [function, step] : silentSteps)
        plan.act(
            function, [step] { VORNWarningEvent::Fire("%s", step); }, 0);
    VORNEventRecorder const heard;
    healing();
    return stepsHeard(heard);
}

// The name must be in the table: the result of the search is used without a look at whether it is
// the end.
Pipeline const& pipelineOf(std::string const& format) { return *std::ranges::find(pipelines, format, &Pipeline::name); }

TEST_F(PipelinesTest, TakeTheirStepsInOrder) {
    struct Row {
        VORNOption* option; // with those of all rows below it
        char const* steps;  // for a block, a sheet of one spline face and a wire
    };
    // A number with a full stop is the report on a body. ProE, for one, takes all steps for a body
    // before it turns to the next, while Ideas and JT do the standard repair of all three bodies
    // first and then the vertices. Step counts from 0. The wire is the last body, and corners come
    // up only there.
    for (Row const& row : std::initializer_list<Row>{
             {Ko_OptionDoc::HealBodyPostProcessProE, "poles edges standard vertices pieces 1. poles edges standard "
                                                     "vertices pieces 2. poles edges standard vertices pieces 3. "},
             {Ko_OptionDoc::HealBodyPostProcessLorn, "trim edges standard vertices pieces 1. trim edges standard "
                                                     "vertices pieces 2. trim edges standard vertices pieces 3. "},
             {Ko_OptionDoc::HealBodyPostProcessPell,
              "minimizes edges standard vertices boxes minimizes 1. minimizes edges standard vertices boxes minimizes "
              "2. minimizes edges standard vertices boxes minimizes 3. minimizes "},
             {Ko_OptionDoc::HealBodyPostProcessUg,
              "edges standard slivers 1. edges standard slivers 2. corners edges standard slivers 3. "},
             {Ko_OptionDoc::HealBodyPostProcessVda,
              "edges standard 1. edges standard vertices slivers 2. corners vertices standard 3. "},
             {Ko_OptionDoc::HealBodyPostProcessPs, "poles standard edges slivers 1. poles standard edges slivers "
                                                   "splines 2. poles standard edges slivers 3. "},
             {Ko_OptionDoc::HealBodyPostProcessStep,
              "edges standard vertices 0. edges standard vertices 1. edges standard vertices 2. "},
             {Ko_OptionDoc::HealBodyPostProcessIges,
              "edges standard 1. edges standard vertices splines 2. corners standard 3. "},
             {Ko_OptionDoc::HealBodyPostProcessIdeas, "standard standard standard vertices vertices vertices "},
             {Ko_OptionDoc::HealBodyPostProcessInventor,
              "A body without a name is a wire or a point and is deleted standard standard "},
             {Ko_OptionDoc::HealBodyPostProcessJT, "standard standard standard vertices vertices vertices "},
             {nullptr, "standard standard standard "},
         }) {
        askFor(row.option);
        bool isBelow = false;
        // All pipelines from this row's own to the end of the table are switched on, and still the
        // steps must be those of the first. That fixes which one wins. The row without an option
        // matches none, so just the standard repair is left.
        for (Pipeline const& pipeline : pipelines) {
            isBelow |= pipeline.option == row.option;
            if (isBelow) pipeline.option->SetValue(true);
        }
        std::vector<BODY*> const bodies{make_cube(), make_patch(), make_wire({{0, 0, 0}, {1, 0, 0}}, {{0, 1}})};
        EXPECT_EQ(stepsOf([&] { heal(bodies); }), row.steps);
    }
}

BODY* faceWithoutSurface() {
    BODY* const body = make_patch();
    first_face(body)->set_geometry(nullptr);
    return body;
}

// The strip is a face along one edge of a cube. It is taken out into a body of its own, and the
// rest is deleted.
BODY* faceWithoutWidth() {
    BODY *const whole = make_cube(), *body = nullptr;
    api_unhook_face(make_strip(static_cast<EDGE*>(edgesOf(whole)[0])), body);
    whole->lose();
    return body;
}

// One face with two regions. A repair that gives each region a face of its own makes two bodies of
// it, as the rows for Lorn, Vda, Step and Iges expect.
BODY* faceOfTwoSquares() { return make_body({make_squares(plane({0, 0, 0}, {0, 0, 1}), {{0, 0, 1}, {3, 0, 1}})}); }

// Three edges meet in the vertex at (4, 0, 0).
BODY* wire() { return make_wire({{0, 0, 0}, {4, 0, 0}, {8, 3, 0}, {8, -3, 0}}, {{0, 1}, {1, 2}, {1, 3}}); }

// Its first edge goes on where nobody leads back.
BODY* faultyWire() {
    BODY* const body = wire();
    ENTITY_LIST const edges = edgesOf(body);
    static_cast<EDGE*>(edges[0])->coedge()->set_previous(static_cast<EDGE*>(edges[1])->coedge());
    return body;
}

// An edge of this length does not count as one: Vda drops this wire as a whole, but keeps the one
// below, which goes on to x = 4.
BODY* shortWire() { return make_wire({{0, 0, 0}, {Gk_Def::FuzzPos, 0, 0}}, {{0, 1}}); }
BODY* wireWithShortStart() { return make_wire({{0, 0, 0}, {Gk_Def::FuzzPos, 0, 0}, {4, 0, 0}}, {{0, 1}, {1, 2}}); }
BODY* point() { return make_point({0, 0, 0}); }
BODY* nothing() { return nullptr; }

TEST_F(PipelinesTest, LeaveOutWhatHasNothingToDo) {
    auto* const empty = +[] { return new BODY; };
    struct Row {
        char const* format;
        VORNOption* option;
        bool value;
        char const* steps;
        BODY* (*make)() = make_cube;
    };
    // Where healing is off, the walk still reports the body, so the row has its number but no
    // step. Ug and Vda pass a lone point by, ProE and Lorn do not. With AcceptBadData off, the
    // face without width is removed and the removal is told; with it on, the face stays and its
    // fault is told.
    for (Row const& row : std::initializer_list<Row>{
             {"Lorn", Ko_OptionDoc::UseSurfaceLimits, true, "edges standard vertices pieces 1. "},
             {"Pell", Ko_OptionDoc::MergeC1Edges, true,
              "merges minimizes edges standard vertices boxes minimizes 1. minimizes "},
             {"Vda", Ko_OptionDoc::RepairGeometry, false, "standard 1. "},
             {"Ps", Ko_OptionDoc::HealBody, false, "1. "},
             {"Iges", Ko_OptionDoc::HealBody, false, "1. "},
             {"Pell", Ko_OptionDoc::HealBody, true, "minimizes edges standard minimizes 1. minimizes ", empty},
             {"JT", Ko_OptionDoc::HealBody, true, "standard ", empty},
             {"ProE", Ko_OptionDoc::HealBody, true, "poles edges standard vertices 1. ", point},
             {"Lorn", Ko_OptionDoc::HealBody, true, "trim edges standard vertices 1. ", point},
             {"Ug", Ko_OptionDoc::HealBody, true, "1. ", point},
             {"Vda", Ko_OptionDoc::HealBody, true, "1. ", point},
             {"Iges", Ko_OptionDoc::AcceptBadData, false,
              "edges standard vertices splines 1 body containing degenerate face(s) removed ", faceWithoutWidth},
             {"Iges", Ko_OptionDoc::AcceptBadData, true,
              "edges standard vertices splines 1. A body without a name is still faulty after its repair: the loops of "
              "a face do not bound one region ",
              faceWithoutWidth},
         }) {
        SCOPED_TRACE(testing::Message() << row.format << ", " << row.steps);
        askFor(pipelineOf(row.format).option);
        // Set after askFor, whose reset would undo it. Rows that set HealBody to true change
        // nothing by it; there the body makes the difference.
        row.option->SetValue(row.value);
        EXPECT_EQ(stepsOf([&] { heal({row.make()}); }), row.steps);
    }
}

TEST_F(PipelinesTest, SayThatAnOldVariableNoLongerCounts) {
    // 1, true and TRUE count as switched on. True, with small letters behind the capital, is taken
    // as off, like 0 and an empty value.
    for (auto const& [value, warnings] : std::initializer_list<std::pair<char const*, std::size_t>>{
             {"1", 1}, {"true", 1}, {"TRUE", 1}, {"True", 0}, {"0", 0}, {"", 0}}) {
        setenv("QEB_ExtendSplSurf", value, 1);
        VORNEventRecorder const heard;
        heal({make_cube()});
        EXPECT_EQ(heard.GetEvents<VORNWarningEvent>().size(), warnings) << value;
    }
    // The variable belongs to the process, and later tests that count warnings would get one more.
    unsetenv("QEB_ExtendSplSurf");
}

// Short edges, and a vertex that strays from them: farther than a plate is thick, in the end.
TEST_F(PipelinesTest, KeepBodiesWholeRoundShortEdges) {
    struct Row {
        double height;
        int inARow;
        double length, aside; // of each edge and of the vertex behind them; in millimetres
    };
    kernel_test_plan const unitIsPutBack;
    // The first two rows keep the length in model units: 2e-6 * unit millimetres are 2e-6 units
    // either way. The others keep it in millimetres, so 0.001 mm is 1e-6 of a unit when a unit is
    // 1000 mm.
    for (double const unit : {1.0, 1000.0})
        for (Row const& row :
             {Row{4, 1, 2e-6 * unit, 0}, {4, 4, 2e-6 * unit, 0}, {4, 1, 0.001, 0.005}, {0.02, 1, 0.001, 0.03}})
            for (Pipeline const& pipeline : pipelines) {
                if (pipeline.option == Ko_OptionDoc::HealBodyPostProcessInventor)
                    continue; // it leaves edges as they are
                bool const removesAll = pipeline.option == Ko_OptionDoc::HealBodyPostProcessProE ||
                                        pipeline.option == Ko_OptionDoc::HealBodyPostProcessStep;
                SCOPED_TRACE(testing::Message() << pipeline.name << ", " << row.inARow << " of " << row.length << " on "
                                                << row.height << ", unit " << unit);
                save_info->set_units(unit);
                BODY* const body = make_block({0, 0, 0}, {10 / unit, 8 / unit, row.height / unit});
                EDGE* const edge = straightEdge(body);
                // The distances fall from cut to cut: for four in a row they are 8e-6, 6e-6, 4e-6
                // and 2e-6 of a unit.
                for (int i = row.inARow; i > 0; --i) make_short_start(edge, i * row.length / unit);
                VERTEX* const behind = edge->end();
                // (0.6, 0, 0.8) has length 1, so the vertex moves by exactly `aside`.
                QEBvector const aside = QEBvector(0.6, 0.0, 0.8) * (row.aside / unit);
                behind->set_geometry(new APOINT(behind->geometry()->coords() + aside));
                askFor(pipeline.option);
                VORNDynamicArray<Ko_BodyTag*> const healed = heal({body});
                ASSERT_EQ(healed.count(), 1);
                EXPECT_EQ(flawsOf(healed[0]->getDef()), "");
                // A block has 12 edges, so none of the short ones may be left. Where the vertex
                // strays, or in the other pipelines, some may stay as long as the body is sound.
                EXPECT_TRUE(!removesAll || row.aside > 0 || healed[0]->getEdges().count() == 12);
                // 10 * 8 * height, in cubic units. The last term of the check below allows for a
                // layer of QEBresabs on the face of 10 x 8; it weighs more the larger the unit is.
                double const volume = 80 * row.height / std::pow(unit, 3);
                EXPECT_NEAR(volumeOf(healed[0]->getDef()), volume, 1e-3 * volume + QEBresabs * 80 / std::pow(unit, 2));
            }
}

TEST_F(PipelinesTest, NameWhatNoRepairCanGiveBack) {
    struct Row {
        char const* fault;
        void (*make)(BODY*);
    };
    for (Row const& row : std::initializer_list<Row>{
             {"a solid is open",
              [](BODY* body) {
                  BODY* alone = nullptr;
                  api_unhook_face(first_face(body), alone);
                  alone->lose();
              }},
             {"an edge lies far from its faces",
              [](BODY* body) { // all of them
                  for (ENTITY* const edge : edgesOf(body)) move_curve(static_cast<EDGE*>(edge), {0.3, 0.2, 0.1});
              }},
         })
        for (Pipeline const& pipeline : pipelines) {
            SCOPED_TRACE(testing::Message() << pipeline.name << ": " << row.fault);
            askFor(pipeline.option);
            BODY* const body = make_block({0, 0, 0}, {30, 20, 10});
            row.make(body);
            VORNEventRecorder const heard;
            heal({body});
            auto const warnings = heard.GetEvents<VORNWarningEvent>();
            // The body is beyond repair, yet that is one warning and not one for each edge or
            // step. Only the end of the text is compared, as it begins with words about the body.
            ASSERT_EQ(warnings.size(), 1u);
            EXPECT_TRUE(warnings[0].text.ends_with(row.fault)) << warnings[0].text;
        }
}

// Faults that no pipeline leaves on such a body.
TEST_F(PipelinesTest, AReportNamesWhatIsWrong) {
    struct Row {
        char const* fault;
        void (*make)(BODY*);
    };
    for (Row const& row : std::initializer_list<Row>{
             {"a face looks another way than those beside it", [](BODY* body) { api_reverse_face(first_face(body)); }},
             {"a vertex lies far from its edges",
              [](BODY* body) {
                  TVERTEX* made = nullptr;
                  api_replace_vertex_with_tvertex(static_cast<EDGE*>(edgesOf(body)[0])->start(), made);
                  // The vertex stays where it is. Its tolerance alone, 0.2 on a block 10 high,
                  // makes the report speak of a distance.
                  made->set_tolerance(0.2);
              }},
         }) {
        SCOPED_TRACE(row.fault);
        BODY* const body = make_block({0, 0, 0}, {30, 20, 10});
        row.make(body);
        Ko_CocoonTagHandle const container(new Ko_CocoonTag);
        container->insertSolids(Ko_BodyTag::of(body));
        VORNEventRecorder const heard;
        // No repair runs here: the report looks at the bodies as they stand in the container.
        Ko_FaultReport(container).tell();
        auto const warnings = heard.GetEvents<VORNWarningEvent>();
        ASSERT_EQ(warnings.size(), 1u);
        EXPECT_TRUE(warnings[0].text.ends_with(row.fault)) << warnings[0].text;
    }
}

TEST_F(PipelinesTest, ABodyThatCannotBeCheckedIsNoSoundOne) {
    Ko_CocoonTagHandle const container(new Ko_CocoonTag);
    container->insertSolids(Ko_BodyTag::of(make_cube()));
    kernel_test_plan plan;
    // The cube is sound, but with its check failing nothing proves that, and the report must not
    // keep silent.
    plan.fail("api_check_entity");
    VORNEventRecorder const heard;
    Ko_FaultReport(container).tell();
    EXPECT_EQ(heard.GetEvents<VORNWarningEvent>().size(), 1u);
}

TEST_F(PipelinesTest, ABodyWithAWireOfItsOwnIsNotEmpty) {
    Ko_CocoonTagHandle const container(new Ko_CocoonTag);
    BODY *const body = make_cube(), *const other = wire();
    WIRE* const whisker = other->lump()->shell()->wire();
    // The wire is taken out of the shell first and then tied to the new body from both sides, so
    // that it has one owner.
    detail::set_parts(other->lump()->shell(), std::vector<WIRE*>());
    body->set_wire(whisker);
    whisker->set_body(body);
    container->insertSolids(Ko_BodyTag::of(body));
    // The visit takes away what the body had besides the wire. A body with nothing left is dropped
    // from the container, and this one must not be taken for such.
    Ko_RepairWalk::forEachBody(container, [](Ko_RepairWalk& visit) { visit.body()->getDef()->lump()->lose(); });
    EXPECT_EQ(container->getSolids().count(), 1);
}

// Documents list them among their bodies.
TEST_F(PipelinesTest, FreeVerticesStayAsTheyAre) {
    for (Pipeline const& pipeline : pipelines) {
        SCOPED_TRACE(pipeline.name);
        askFor(pipeline.option);
        Ko_CocoonTagHandle const container(new Ko_CocoonTag);
        VERTEX* const vertex = vertex_at({1, 2, 3});
        // The entry stands for a vertex and not for a body, so a pipeline cannot count on a body
        // behind each entry.
        container->insertSolids(Ko_BodyTag::ofEntity(vertex));
        VORNEventRecorder const heard;
        container->doRepair();
        ASSERT_EQ(container->getSolids().count(), 1);
        EXPECT_EQ(container->getSolids()[0]->getEntity(), vertex);
        EXPECT_EQ(heard.GetEvents<VORNWarningEvent>().size(), 0u);
    }
}

TEST_F(PipelinesTest, ABodyWithoutExtentGoesWithAWord) {
    askFor(Ko_OptionDoc::HealBodyPostProcessStep);
    VORNEventRecorder const heard;
    // All its edges are 1e-7 long, too short to be kept, so nothing is left to return. The warning
    // is all the caller learns of it.
    EXPECT_EQ(heal({make_block({0, 0, 0}, {1e-7, 1e-7, 1e-7})}).count(), 0);
    auto const warnings = heard.GetEvents<VORNWarningEvent>();
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_NE(warnings[0].text.find("has nothing left"), std::string::npos) << warnings[0].text;
}

// They are no reason to treat it as a wire or a point, let alone to delete it.
TEST_F(PipelinesTest, WiresAndPointsBesideASolidLeaveItsRepairAsItIs) {
    auto const faulty = [] {
        // A short edge and a curve off its place give the pipelines something to do, so a repair
        // that is left out would show in the flaws or in the number of edges.
        BODY* const body = make_drilled_block({0, 0, 0}, {10, 10, 10}, 2);
        make_short_start(straightEdge(body), 2e-6);
        move_curve(static_cast<EDGE*>(edgesOf(body)[1]), {1e-3, 1e-3, 1e-3});
        return body;
    };
    auto const edgesLeft = [](BODY* body) {
        int count = 0;
        VORNEventRecorder const heard;
        // A pipeline may return the solid and what lay beside it as bodies of their own, so the
        // edges of all are added up.
        for (Ko_BodyTag* const healed : heal({body})) {
            EXPECT_EQ(flawsOf(healed->getDef()), "");
            count += healed->getEdges().count();
        }
        EXPECT_EQ(heard.GetEvents<VORNWarningEvent>().size(), 0u);
        return count;
    };
    for (Pipeline const& pipeline : pipelines) {
        askFor(pipeline.option);
        // What the solid comes to without company, anew for each pipeline, since not all of them
        // remove the same edges.
        int const alone = edgesLeft(faulty());
        for (auto* const beside : {wire, shortWire, point}) {
            SCOPED_TRACE(pipeline.name);
            EXPECT_EQ(edgesLeft(joined({faulty(), beside()}, VORNKoRepairUtils::Lumps)), alone);
        }
    }
}

// Sheets are open, and so are the pieces of a solid that has lost a face.
TEST_F(PipelinesTest, OnlyWhatWasSolidIsReportedAsOpen) {
    for (bool const isSheet : {false, true}) {
        // Two blocks that don't touch, as lumps of one body. The last one loses a face, so the
        // body comes back as two and just one of them is open.
        BODY* const body = row_of_blocks(2, 2, VORNKoRepairUtils::Lumps);
        BODY* alone = nullptr;
        api_unhook_face(facesOf(body).back(), alone);
        alone->lose();
        // Double-sided faces make it a sheet, for which being open is no fault.
        if (isSheet) VORNKoRepairUtils::makeDoubleSided(body);
        askFor(Ko_OptionDoc::HealBodyPostProcessProE);
        VORNEventRecorder const heard;
        EXPECT_EQ(heal({body}).count(), 2);
        EXPECT_EQ(heard.GetEvents<VORNWarningEvent>().size(), isSheet ? 0u : 1u);
    }
}

TEST_F(PipelinesTest, DecideWhatBecomesOfEachBody) {
    struct Row {
        VORNOption* const& option;
        std::vector<BODY* (*)()> bodies;
        char const* result; // the old ones by their numbers, new ones as +, and the places reported
        int warnings = 0;
    };
    auto const apart = [] { return row_of_blocks(2, 2, VORNKoRepairUtils::Lumps); };
    auto const inThree = [] { return row_of_blocks(3, 2, VORNKoRepairUtils::Shells); };
    auto const touchingShells = [] { return row_of_blocks(3, 1, VORNKoRepairUtils::Shells); };
    auto const blockWithWire = [] {
        BODY *const body = make_cube(), *const other = wire();
        LUMP* const whisker = other->lump();
        // The lump has to be out of the other body before that is deleted, or it would go with it.
        detail::detach(whisker);
        other->lose();
        detail::append(body, whisker);
        return body;
    };
    auto const widthlessWithWire = [] { return joined({faceWithoutWidth(), wire()}, VORNKoRepairUtils::Lumps); };
    auto const touchingWithPoint = [] {
        return joined({row_of_blocks(2, 1, VORNKoRepairUtils::Shells), point()}, VORNKoRepairUtils::Lumps);
    };
    auto const touchingLumps = [] { return row_of_blocks(2, 1, VORNKoRepairUtils::Lumps); };
    // In the first row the body of two lumps comes back as 1 with a new body behind it, and the
    // cube reports place 3, where the split has pushed it. ProE drops a null entry, while Pell
    // keeps it as 0 and puts new bodies at the end. The number that closes some rows is that of
    // the warnings; it is 0 where it is left out.
    for (Row const& row : std::initializer_list<Row>{
             {Ko_OptionDoc::HealBodyPostProcessProE, {apart, make_cube}, "1 + 2, reported 2 3"},
             {Ko_OptionDoc::HealBodyPostProcessProE, {point, nothing, make_cube}, "1 3, reported 1 2"},
             {Ko_OptionDoc::HealBodyPostProcessLorn, {inThree, make_cube, make_cube}, "1 + + 2 3, reported 3 4 5"},
             {Ko_OptionDoc::HealBodyPostProcessLorn, {faceOfTwoSquares, make_cube}, "1 2 +, reported 1 2 3"},
             {Ko_OptionDoc::HealBodyPostProcessLorn, {nothing, make_cube}, "0 2, reported 1 2"},
             {Ko_OptionDoc::HealBodyPostProcessProE, {touchingWithPoint, make_cube}, "1 + + 2, reported 3 4"},
             {Ko_OptionDoc::HealBodyPostProcessLorn, {touchingWithPoint, make_cube}, "1 + + 2, reported 3 4"},
             {Ko_OptionDoc::HealBodyPostProcessPell, {touchingLumps, nothing, make_cube}, "1 0 3 +, reported 1 2 3"},
             {Ko_OptionDoc::HealBodyPostProcessPell, {touchingShells, make_cube}, "1 2 + +, reported 1 2"},
             {Ko_OptionDoc::HealBodyPostProcessUg,
              {faceWithoutSurface, wire, nothing, make_cube},
              "2 4, reported 2 3 4",
              2},
             {Ko_OptionDoc::HealBodyPostProcessUg, {[] { return new BODY; }, make_cube}, "2, reported 2", 1},
             {Ko_OptionDoc::HealBodyPostProcessVda,
              {faceOfTwoSquares, nothing, make_cube},
              "1 0 3 +, reported 1 2 3 4",
              1},
             {Ko_OptionDoc::HealBodyPostProcessVda,
              {shortWire, wire, point, wireWithShortStart},
              "2 3 4, reported 1 2 3",
              1},
             {Ko_OptionDoc::HealBodyPostProcessStep,
              {faceOfTwoSquares, nothing, wire, [] { return new BODY; }, touchingShells},
              "+ 1 0 3 5 + +, reported 0 1 2 3 4",
              1},
             {Ko_OptionDoc::HealBodyPostProcessIges, {make_cube, faceWithoutWidth, wire}, "1 3, reported 1 3", 1},
             {Ko_OptionDoc::HealBodyPostProcessIges, {widthlessWithWire, make_cube}, "1 2, reported 1 2"},
             {Ko_OptionDoc::HealBodyPostProcessIges,
              {faceOfTwoSquares, nothing, make_cube},
              "1 0 3 +, reported 1 3",
              1},
             {Ko_OptionDoc::HealBodyPostProcessIdeas, {faultyWire, nothing, wire, make_cube}, "+ + + 3 4, reported"},
             {Ko_OptionDoc::HealBodyPostProcessIdeas, {touchingShells, make_cube}, "1 2 + +, reported"},
             {Ko_OptionDoc::HealBodyPostProcessInventor, {wire, make_cube, point}, "2, reported", 2},
             {Ko_OptionDoc::HealBodyPostProcessInventor, {blockWithWire, wire}, "1, reported", 1},
             {Ko_OptionDoc::HealBodyPostProcessJT, {touchingShells, nothing, make_cube}, "1 0 3 + +, reported"},
         }) {
        SCOPED_TRACE(row.result);
        askFor(row.option);
        long const before = undoable::living();
        std::vector<BODY*> bodies;
        for (auto* const make : row.bodies) bodies.push_back(make());
        VORNEventRecorder const heard;
        std::string result;
        VORNDynamicArray<Ko_BodyTag*> const healed = heal(bodies);
        for (Ko_BodyTag* const body : healed) {
            auto const old = std::ranges::find(bodies, body ? body->getDef() : nullptr);
            result += !body ? "0 " : old == bodies.end() ? "+ " : std::to_string(old - bodies.begin() + 1) + " ";
        }
        // Each entry ends in a blank, and the last blank becomes the comma. There must be an entry
        // for that, so no row may lose all its bodies.
        result.back() = ',';
        result += " reported";
        for (auto const& event : heard.GetEvents<VORNStartTranslateRepairEvent>())
            result += " " + std::to_string(event.number);
        EXPECT_EQ(result, row.result);
        EXPECT_EQ(heard.GetEvents<VORNWarningEvent>().size(), row.warnings);
        // Once the results are deleted, the count must be that from before the bodies were made. A
        // body that was dropped from the list but not deleted would show here.
        for (Ko_BodyTag* const body : healed)
            if (body) body->getEntity()->lose();
        EXPECT_EQ(undoable::living(), before); // nothing stands anywhere else
    }
}

// Two faces of one ball meet anywhere.
TEST_F(PipelinesTest, NameWhatStaysWithoutACurve) {
    askFor(nullptr);
    VERTEX* corners[4];
    // All four lie on the ball of radius 3 round the origin: 2.4 * 2.4 + 1.08 * 1.08 + 1.44 * 1.44
    // is 9, like 4 + 4 + 1.
    std::ranges::transform(std::array<QEBposition, 4>{{{2, 2, 1}, {1, 2, 2}, {2, 1, 2}, {2.4, 1.08, 1.44}}}, corners,
                           vertex_at);
    auto const arc = [&](int from, int to) {
        QEBvector const start = corners[from]->geometry()->coords() - QEBposition(),
                        end = corners[to]->geometry()->coords() - QEBposition();
        // The cross product of the two radii is the axis, so the arc is part of a great circle and
        // goes from start to end the short way.
        return new EDGE(corners[from], corners[to], make_curve(ellipse({0, 0, 0}, normalise(start * end), start, 1.0)),
                        0);
    };
    EDGE *const between = arc(2, 0), *const others[] = {arc(0, 1), arc(1, 2), arc(2, 3), arc(3, 0)};
    sphere const ball({0, 0, 0}, 3);
    // The edge between the faces bounds both, once forwards and once backwards.
    BODY* const body = make_body({make_face(ball, {{{others[0], 0}, {others[1], 0}, {between, 0}}}),
                                  make_face(ball, {{{between, 1}, {others[2], 0}, {others[3], 0}}})});
    settle_ends({between, others[0], others[1], others[2], others[3]});
    // Makes sure that the curve taken away next is the only fault that can be reported.
    ASSERT_EQ(flawsOf(body), "");
    between->set_geometry(nullptr);
    VORNEventRecorder const heard;
    heal({body});
    ASSERT_EQ(heard.GetEvents<VORNWarningEvent>().size(), 1u);
    EXPECT_TRUE(heard.GetEvents<VORNWarningEvent>()[0].text.ends_with("an edge has no curve"));
}

// Throws when the standard repair of the second body begins.
struct Troublemaker : QEBCEventListener {
    // Listens only as long as it lives, so the exception cannot strike in a later test or
    // pipeline.
    Troublemaker() { QEBCEventBus::AddListener(this); }
    ~Troublemaker() override { QEBCEventBus::RemoveListener(this); }
    void Notify(QEBCEvent const& event) override {
        auto const* const start = dynamic_cast<QEBCStartTaskEvent const*>(&event);
        // Throws at the second start alone: the third body is repaired as if nothing had happened.
        // Each pipeline gets a new object and so a new count.
        if (start && start->task == "StandardRepair" && ++repairs == 2) throw std::runtime_error("trouble");
    }
    int repairs = 0;
};

TEST_F(PipelinesTest, ABodyThatCannotBeHealedCostsItselfAlone) {
    for (Pipeline const& pipeline : pipelines) {
        SCOPED_TRACE(pipeline.name);
        askFor(pipeline.option);
        std::vector<BODY*> const bodies{make_cube(), make_cube(), make_cube()};
        // Gives each body a vertex that is off its place, so the two that are healed show a real
        // repair and the one in the middle has something still wrong with it.
        for (BODY* const body : bodies) move_vertex(static_cast<EDGE*>(edgesOf(body)[0]), {0.01, 0, 0});
        decorate({bodies[1]}, {.name = "Bracket"});
        std::string const before = text_of(bodies[1]);
        VORNEventRecorder const heard;
        Troublemaker const trouble;
        VORNDynamicArray<Ko_BodyTag*> const healed = heal(bodies);
        ASSERT_EQ(healed.count(), 3);
        for (int i : {0, 2}) EXPECT_EQ(flawsOf(healed[i]->getDef()), "");
        // Steps that ran before the exception are taken back as well, down to the same text.
        EXPECT_EQ(text_of(healed[1]->getDef()), before);
        auto const warnings = heard.GetEvents<VORNWarningEvent>();
        ASSERT_EQ(warnings.size(), 3u); // also what went wrong, and what is still wrong with it
        EXPECT_TRUE(warnings[0].text.find("trouble") != std::string::npos) << warnings[0].text;
        EXPECT_EQ(warnings[1].text, "The body \"Bracket\" could not be healed and stays as it was");
    }
}

// What a turn had split off is gone with it, and so must be its entry.
TEST_F(PipelinesTest, AFailedTurnTakesBackWhatHadJoined) {
    Ko_CocoonTagHandle const container(new Ko_CocoonTag);
    std::vector<BODY*> const bodies{make_cube(), make_cube()};
    for (BODY* const body : bodies) container->insertSolids(Ko_BodyTag::of(body));
    int turns = 0;
    Ko_RepairWalk::forEachBody(container, [&](Ko_RepairWalk& visit) {
        // The first turn adds a body and throws, so that body goes again. The second adds one that
        // stays, and the third turn is for that one. If the first entry were not taken back, there
        // would be four turns and four bodies.
        if (++turns > 2) return;
        visit.join({1, Ko_BodyTag::of(make_cube())});
        if (turns == 1) throw std::runtime_error("trouble");
    });
    EXPECT_EQ(turns, 3);
    VORNDynamicArray<Ko_BodyTag*> const left = container->extractSolids();
    ASSERT_EQ(left.count(), 3);
    for (int const i : {0, 1}) EXPECT_EQ(left[i]->getDef(), bodies[i]);
    for (Ko_BodyTag* const body : left) EXPECT_FALSE(body->getEntity()->dead());
}

// Each body once, alive; together as large as before.
void expectSound(VORNDynamicArray<Ko_BodyTag*> const& bodies, double area, double volume, double accuracy = 1e-5) {
    // area and volume are used up by the loop, so the figures that the accuracy refers to are kept
    // here. Each body takes off its share, and what is left over must be near 0; a body missing
    // from the list, or one too many, leaves a rest.
    double const allArea = area, allVolume = volume;
    ENTITY_LIST listed;
    for (Ko_BodyTag* const body : bodies) {
        ASSERT_FALSE(body->getEntity()->dead());
        // lookup gives a negative number for what is not in the list, so the same body twice is an
        // error.
        EXPECT_LT(listed.lookup(body->getEntity()), 0);
        listed.add(body->getEntity());
        EXPECT_EQ(flawsOf(body->getDef()), "");
        area -= areaOf(body->getEntity());
        volume -= volumeOf(body->getDef());
    }
    EXPECT_NEAR(area, 0.0, accuracy * allArea);
    EXPECT_NEAR(volume, 0.0, accuracy * std::abs(allVolume));
}

// Vertices and traces that stray, poles that stand double and forms that are marked open, all at once.
void damage(BODY* body) {
    doubleCurvePoles(body);
    doubleSurfacePoles(body);
    markCurves(body, 0);
    markSurfaces(body, 0);
    int place = 0;
    for (ENTITY* const edge : edgesOf(body)) {
        // Of twelve edges, 0, 2, 4, 6, 8 and 10 have their traces turned, and 1, 5 and 9 have a
        // vertex moved.
        if (place % 2 == 0) turn_pcurves(static_cast<EDGE*>(edge));
        if (place % 4 == 1) move_vertex(static_cast<EDGE*>(edge), {-0.01, 0.01, 0.02});
        ++place;
    }
}

TEST_F(PipelinesTest, MendGeometryThatStrays) {
    for (Pipeline const& pipeline : pipelines)
        for (real_part const& part : real_parts()) {
            SCOPED_TRACE(testing::Message() << pipeline.name << ", " << part.name);
            askFor(pipeline.option);
            BODY* const body = ofSplines(part.make());
            damage(body);
            // Shows that the damage counts as such; otherwise a pipeline that does nothing would
            // pass.
            EXPECT_NE(flawsOf(body), "");
            expectSound(heal({body}), part.area, part.volume, 1e-3);
        }
}

TEST_F(PipelinesTest, ABodyAloneGetsTheStandardRepair) {
    askFor(Ko_OptionDoc::HealBodyPostProcessProE);
    // Although ProE is on, a single body gets neither that pipeline's other steps nor a number in
    // a report.
    EXPECT_EQ(stepsOf([] { VORNKoRepairUtils::postProcessHeal(Ko_BodyTag::of(make_cube())); }), "standard ");
    // The cast picks the version for one body, as a bare nullptr would fit the one for a container
    // just as well.
    VORNKoRepairUtils::postProcessHeal(static_cast<Ko_BodyTag*>(nullptr));
}

BODY* withEdgeThatVerticesHide() {
    BODY* const body = make_block({0, 0, 0}, {30, 20, 10});
    // The edge is 0.03 long and each of its ends reaches 0.08, so it lies wholly inside its
    // vertices.
    EDGE* const edge = make_short_start(straightEdge(body), 0.03);
    for (VERTEX* const end : {edge->start(), edge->end()}) {
        TVERTEX* made = nullptr;
        api_replace_vertex_with_tvertex(end, made);
        made->set_tolerance(0.08);
    }
    return body;
}

TEST_F(PipelinesTest, VdaLeavesGeometryAloneUnlessAsked) {
    for (bool const isAsked : {false, true}) {
        askFor(Ko_OptionDoc::HealBodyPostProcessVda);
        Ko_OptionDoc::RepairGeometry->SetValue(isAsked);
        // A block has 12 edges, and the short one makes 13.
        EXPECT_EQ(heal({withEdgeThatVerticesHide()})[0]->getEdges().count(), isAsked ? 12 : 13);
    }
}

// Only while it repairs, and for its own thread. Hosts find the option off then.
TEST_F(PipelinesTest, IgesTrimsSoundSurfaces) {
    for (bool const heals : {true, false})
        for (bool const wasOn : {false, true}) {
            askFor(Ko_OptionDoc::HealBodyPostProcessIges);
            Ko_OptionDoc::HealBody->SetValue(heals);
            Ko_OptionDoc::DoSplineResurface->SetValue(1);
            Ko_OptionDoc::TrimSurfsWithoutErr->SetValue(wasOn);
            // Starts at the value that is expected, since trim_face is not called when healing is
            // off and the check below runs all the same.
            bool isOnElsewhere = wasOn;
            kernel_test_plan plan;
            auto const look = [&] { isOnElsewhere = optionValue(Ko_OptionDoc::TrimSurfsWithoutErr); };
            // The look happens in the middle of the trimming and from another thread, which must
            // see the option as it was set, whatever the healing thread uses for itself.
            plan.act(
                "trim_face", [&] { std::thread(look).join(); }, 0);
            heal({make_patch()});
            EXPECT_EQ(plan.calls("trim_face"), heals);
            EXPECT_EQ(isOnElsewhere, wasOn);
            // After healing the option is off even if it was on; without healing it keeps its
            // value.
            EXPECT_EQ(optionValue(Ko_OptionDoc::TrimSurfsWithoutErr), wasOn && !heals);
        }
}

TEST_F(PipelinesTest, PellMergesNoEdgesWithoutTheKernelsOption) {
    Ko_CocoonTagHandle const container(new Ko_CocoonTag);
    container->insertSolids(Ko_BodyTag::of(make_cube()));
    kernel_test_plan plan;
    plan.hide_option("merge_spline_vertex");
    VORNKoRepairUtils::mergeC1Edges(container);
    // Without the option the merge is left out altogether.
    EXPECT_EQ(plan.calls("api_clean_entity"), 0);
}

TEST_F(PipelinesTest, ProESortsTheLumpsOfABodyAlone) {
    // Blocks 3 apart along the diagonal, held as two shells of one lump. They come back as two
    // lumps of the same body, since the call has no list to hand a second body back in.
    BODY* const body = row_of_blocks(2, 3, VORNKoRepairUtils::Shells);
    VORNKoRepairUtils::postProcessRepairProe(Ko_BodyTag::of(body));
    EXPECT_EQ(detail::chain(body->lump()).size(), 2u);
}

// Their own repairs, for what their formats bring. Each has nothing left to do afterwards.
TEST_F(PipelinesTest, LeaveNothingToTheirOwnSteps) {
    using Cleanup = Ko_PostProcessUtil;
    auto const tube = [] { return ofSplines(make_frustum({0, 0, 0}, {0, 0, 9}, 4, 4)); };
    // Makes a maker that builds the tube and spoils it. It holds its own copy of the fault,
    // because it is called long after the argument is gone.
    auto const with = [&](auto const& fault) {
        return [=] {
            BODY* const body = tube();
            fault(body);
            return body;
        };
    };
    auto const open = [] {
        BODY *const body = make_cube(), *alone = nullptr;
        api_unhook_face(first_face(body), alone);
        alone->lose();
        return body;
    };
    auto const torn = [] {
        BODY* const body = make_wire({{0, 0, 0}, {4, 0, 0}, {4, 3, 0}}, {{0, 1}, {1, 2}});
        // The second edge starts at a vertex of its own, 4e-7 beside the end of the first.
        make_doubled_start(static_cast<EDGE*>(edgesOf(body)[1]), {4e-7, 0, 0});
        return body;
    };
    struct Row {
        char const* name;
        std::initializer_list<char const*> formats;
        std::function<BODY*()> make;
        std::function<void(Ko_BodyTag*)> step;
    };
    // Turns a member function without arguments into a step for a body, with a new Cleanup for
    // each call.
    auto const cleanup = [](auto const& work) { return [=](Ko_BodyTag* body) { std::invoke(work, Cleanup(body)); }; };
    for (Row const& row : std::initializer_list<Row>{
             {"forms of curves",
              {"Ug", "Vda", "Iges"},
              with([](BODY* body) { markCurves(body, bs_open); }),
              cleanup(&Cleanup::fixCurveForms)},
             {"forms of surfaces",
              {"Vda", "Iges"},
              with([](BODY* body) { markSurfaces(body, bs_open); }),
              cleanup(&Cleanup::fixSurfaceForms)},
             {"curves that almost close",
              {"Lorn"},
              with([](BODY* body) { openCurves(body, 9e-4); }),
              cleanup(&Cleanup::MakeCurvesClosed)},
             {"double control points of curves",
              {"Ps", "Iges"},
              with(doubleCurvePoles),
              cleanup(&Cleanup::fixCurveCntrlPntCoincidence)},
             {"double control points of surfaces",
              {"Ps", "Iges"},
              with(doubleSurfacePoles),
              cleanup(&Cleanup::fixSurfCntrlPntCoincidence)},
             {"small edge within its vertices",
              {"Lorn", "Ug", "Vda", "Ps", "Step", "Iges"},
              withEdgeThatVerticesHide,
              [](Ko_BodyTag* body) { Cleanup(body).removeSmallTolerantEdges(true); }},
             {"one-sided sheet",
              {"ProE", "Pell", "Ideas"},
              open,
              [](Ko_BodyTag* body) { VORNKoRepairUtils::makeDoubleSided(body->getDef()); }},
             {"wire whose ends lie on each other",
              {"Ug", "Vda"},
              torn,
              [](Ko_BodyTag* body) { body->remDuplVerticesByReplaceVert(); }},
             {"border that crosses itself",
              {"Vda"},
              withLoopInItsBorder,
              cleanup(&Cleanup::fixLeftOverCurveSelfIntTrim)},
             {"wire that comes to a halt", {"Iges"}, halting, cleanup(&Cleanup::fixLeftOverCurveIrreg)},
             {"wire that crosses itself", {"Iges"}, looping, cleanup(&Cleanup::fixLeftOverCurveSelfInt)},
         })
        for (char const* const format : row.formats) {
            SCOPED_TRACE(testing::Message() << format << ", " << row.name);
            askFor(pipelineOf(format).option);
            // First the step alone: it must change the broken body, or the comparison at the end
            // would prove nothing.
            BODY* const broken = row.make();
            std::string const before = text_of(broken);
            row.step(Ko_BodyTag::of(broken));
            EXPECT_NE(text_of(broken), before);
            // A second broken body goes through the pipeline, as the first is mended already. The
            // same step must then find nothing to change, down to the text.
            VORNDynamicArray<Ko_BodyTag*> const healed = heal({row.make()});
            ASSERT_EQ(healed.count(), 1);
            std::string const mended = text_of(healed[0]->getDef());
            row.step(healed[0]);
            EXPECT_EQ(text_of(healed[0]->getDef()), mended);
        }
}

// Its arcs come first.
BODY* eighthOfABall(double radius) {
    VERTEX *const middle = vertex_at({0, 0, 0}), *const ends[] = {vertex_at({radius, 0, 0}), vertex_at({0, radius, 0}),
                                                                  vertex_at({0, 0, radius})};
    QEBvector const axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    EDGE *arcs[3], *spokes[3];
    for (int i = 0; i < 3; ++i) {
        // Arc i goes from axis i to the next one and turns about the third: for i = 0 from x to y
        // about z.
        ellipse const circle({0, 0, 0}, normalise(axes[(i + 2) % 3]), radius * axes[i], 1.0);
        arcs[i] = new EDGE(ends[i], ends[(i + 1) % 3], make_curve(circle), 0);
        spokes[i] = line_between(middle, ends[i]);
    }
    std::vector<FACE*> faces{make_face(sphere({0, 0, 0}, radius), {{{arcs[0], 0}, {arcs[1], 0}, {arcs[2], 0}}})};
    // The flat side under arc i faces away from the third axis. Its loop goes out along the next
    // spoke, back along the arc and home along spoke i: for i = 0 from the middle to y, to x and
    // to the middle.
    for (int i = 0; i < 3; ++i)
        faces.push_back(make_face(plane({0, 0, 0}, -normalise(axes[(i + 2) % 3])),
                                  {{{spokes[(i + 1) % 3], 0}, {arcs[i], 1}, {spokes[i], 1}}}));
    settle_ends({arcs[0], arcs[1], arcs[2], spokes[0], spokes[1], spokes[2]});
    return make_body(faces);
}

// An arc that was told the long way round leads over a pole: cut there, it could never turn back. And a surface is cut
// down to its face, which ends at its vertices as long as the rim between them has no curve.
TEST_F(PipelinesTest, SettleTheirEdgesBeforeTheyCut) {
    struct {
        char const* name;
        BODY* (*make)();
        // Gets one of the first three edges, which on the ball are the arcs.
        void (*damage)(EDGE*);
        std::initializer_list<char const*> formats;
    } const rows[] = {
        {"the long way round", [] { return eighthOfABall(5); }, ko_turn_round, {"ProE", "Ps"}},
        {"without its curve",
         [] {
             return ofSplines(make_frustum({0, 0, 0}, {0, 0, 9}, 4, 4));
         },
         [](EDGE* edge) { edge->set_geometry(nullptr); },
         {"Lorn"}},
    };
    for (auto const& [name, make, damage, formats] : rows)
        for (char const* const format : formats)
            for (int i = 0; i < 3; ++i) {
                SCOPED_TRACE(testing::Message() << format << ", edge " << i << " " << name);
                askFor(pipelineOf(format).option);
                BODY* const body = make();
                damage(static_cast<EDGE*>(edgesOf(body)[i]));
                // The measures come from fresh bodies, since those of the damaged one cannot be
                // relied on.
                expectSound(heal({body}), areaOf(make()), volumeOf(make()), 1e-4);
            }
}

// Each face in turn looks another way than those beside it, or its loops run with theirs.
TEST_F(PipelinesTest, MendFacesThatDisagreeWithTheirNeighbours) {
    void (*const faults[])(FACE*) = {[](FACE* face) { api_reverse_face(face); },
                                     [](FACE* face) {
                                         for (LOOP* const loop : detail::chain(face->loop())) reverse_loop(loop);
                                     }};
    auto const cone = [] { return make_frustum({0, 0, 0}, {0, 0, 4}, 2, 0); };
    auto const tube = [] { // whose rims are two edges each
        BODY* const body = ofSplines(make_frustum({0, 0, 0}, {0, 0, 9}, 4, 4));
        // A closed edge is cut in two, so a rim is no longer one edge that begins and ends in the
        // same vertex.
        for (ENTITY* const edge : edgesOf(body))
            if (static_cast<EDGE*>(edge)->closed()) make_cut(static_cast<EDGE*>(edge));
        return body;
    };
    std::vector<sample_body> bodies{{"cone", cone}, {"tube", tube}}; // a cone's two faces don't outvote each other
    for (real_part const& part : real_parts()) bodies.push_back({part.name, part.make});
    for (char const* const name : {"Lorn", "Ps", "Step", "Iges"})
        for (sample_body const& sample : bodies) {
            askFor(std::ranges::find(pipelines, std::string(name), &Pipeline::name)->option);
            double const area = areaOf(sample.make()), volume = volumeOf(sample.make());
            // The body is made anew for each face and each fault, so each run has one face to
            // mend.
            for (int i = 0, count = static_cast<int>(facesOf(sample.make()).size()); i < count; ++i)
                for (auto* const make : faults) {
                    SCOPED_TRACE(testing::Message() << name << ", " << sample.name << ", face " << i);
                    BODY* const body = sample.make();
                    make(facesOf(body)[i]);
                    expectSound(heal({body}), area, volume, 1e-4);
                }
        }
}

// Every third loop runs the wrong way, and every fourth face looks there, too.
TEST_F(PipelinesTest, MendManyFaultsOfSenseAtOnce) {
    double const former = save_info->units();
    for (char const* const name : {"Lorn", "Ps", "Step", "Iges"})
        for (real_part const& part : real_parts())
            for (double const millimetres : {1.0, 1000.0}) {
                SCOPED_TRACE(testing::Message() << name << ", " << part.name << ", a unit of " << millimetres << " mm");
                askFor(std::ranges::find(pipelines, std::string(name), &Pipeline::name)->option);
                save_info->set_units(millimetres);
                // At 1000 mm to the unit, lengths shrink to 0.001, areas to 1e-6 and volumes to
                // 1e-9, which the expected figures follow below.
                double const size = 1.0 / millimetres;
                BODY* const body = moved(part.make(), scale_transf(size, size, size));
                int loops = 0, faces = 0;
                for (FACE* const face : facesOf(body)) {
                    // The loops are counted on through all faces: loops 0, 3, 6 and faces 0, 4, 8
                    // and so on are hit, so the first face has both faults at once.
                    for (LOOP* const loop : detail::chain(face->loop()))
                        if (loops++ % 3 == 0) reverse_loop(loop);
                    if (faces++ % 4 == 0) face->set_sense(!face->sense());
                }
                expectSound(heal({body}), part.area * size * size, part.volume * size * size * size, 1e-4);
            }
    // A failed ASSERT in expectSound leaves that function only, so the unit is put back even then.
    save_info->set_units(former);
}

// Of two faces beside one another, all loops run the wrong way. Their rims are two arcs each, and one of these that
// took the other way round would be no better.
TEST_F(PipelinesTest, MendNeighboursWhoseLoopsAreReversed) {
    auto const shaft = [] {
        BODY* const body = make_turned({{0, 0}, {12, 0}, {12, 8}, {10, 10}, {7, 11}, {6, 24}, {0, 24}});
        for (ENTITY* const edge : edgesOf(body))
            if (static_cast<EDGE*>(edge)->closed()) make_cut(static_cast<EDGE*>(edge));
        return body;
    };
    // Measured on shafts that have their rims cut but no loop turned.
    double const area = areaOf(shaft()), volume = volumeOf(shaft());
    for (char const* const name : {"Lorn", "Ps", "Step", "Iges"}) {
        askFor(std::ranges::find(pipelines, std::string(name), &Pipeline::name)->option);
        for (std::size_t i = 1; i < facesOf(shaft()).size(); ++i) {
            SCOPED_TRACE(testing::Message() << name << ", faces " << i - 1 << " and " << i);
            BODY* const body = shaft();
            for (FACE* const face : {facesOf(body)[i - 1], facesOf(body)[i]})
                for (LOOP* const loop : detail::chain(face->loop())) reverse_loop(loop);
            expectSound(heal({body}), area, volume, 1e-4);
        }
    }
}

// A tube with a lid, told as one face with four rings: its bands come apart, and each gets a seam.
TEST_F(PipelinesTest, BandsOfOneFaceComeApartAndGetSeams) {
    for (char const* const name : {"Lorn", "Iges"}) {
        SCOPED_TRACE(name);
        askFor(pipelineOf(name).option);
        std::vector<std::vector<detail::loop_side>> rings;
        // The rings take turns in direction: one way at 0 and 4, the other way at 2 and 9. So they
        // bound two bands, 0 to 2 and 4 to 9, with a gap between.
        for (double const z : {0, 2, 4, 9})
            rings.push_back({{make_circle({0, 0, z}, {0, 0, 1}, {2, 0, 0}), rings.size() % 2 != 0}});
        // The lid shares the ring at 9 and runs along it the other way, which joins it to the
        // upper band.
        BODY* const body = make_body({make_face(cone({0, 0, 0}, {0, 0, 1}, {2, 0, 0}, 1, 0, 1, 1), rings),
                                      make_face(plane({0, 0, 9}, {0, 0, 1}), {{{rings[3][0].edge, 0}}})});
        VORNDynamicArray<Ko_BodyTag*> const healed = heal({body});
        std::size_t faces = 0;
        for (Ko_BodyTag* const each : healed)
            for (FACE* const face : facesOf(each->getDef())) {
                ++faces;
                // A seam joins the two rings of a band into one loop.
                EXPECT_EQ(detail::chain(face->loop()).size(), 1u);
            }
        // Two bands and the lid, in however many bodies.
        EXPECT_EQ(faces, 3u);
    }
}

// Turned, a fillet or a bend shows the rest of its ring. The loops are as good for that, but the one is folded back
// over its neighbours then, and the other lies beside its own seam. The rest of the part is not turned for it.
TEST_F(PipelinesTest, TurnedPartsOfRingsShowTheirOwnPartAgain) {
    for (char const* const name : {"Lorn", "Ps", "Step", "Iges"})
        for (char const* const partName : {"pin with a rounded shoulder", "pipe elbow"}) {
            real_part const& part = *std::ranges::find(real_parts(), std::string(partName), &real_part::name);
            for (std::size_t i = 0, count = facesOf(part.make()).size(); i < count; ++i) {
                BODY* const body = part.make();
                FACE* const face = facesOf(body)[i];
                // Only faces on a torus are turned, each in a part of its own.
                if (!is_torus(detail::surface_of(face))) continue;
                SCOPED_TRACE(testing::Message() << name << ", " << part.name << ", face " << i);
                askFor(std::ranges::find(pipelines, std::string(name), &Pipeline::name)->option);
                Ko_OptionDoc::_checkAndFixReverseBody->SetValue(true);
                face->set_sense(!face->sense());
                // The check for flaws sees nothing wrong in a turned face; only the volume, off by
                // more than a tenth, tells that the other part of the ring is shown.
                EXPECT_EQ(flawsOf(body), "");
                EXPECT_GT(std::abs(volumeOf(body) - part.volume), 0.1 * part.volume);
                expectSound(heal({body}), part.area, part.volume, 1e-4);
            }
        }
}

// Bores that reach over the rim of a plate, or into each other. To close them would hide the fault; a hair is none.
TEST_F(PipelinesTest, BoresThatMeetStayOpenAndAreReported) {
    struct {
        char const* name;
        // Centre and radius. At x = 9.00001 a bore of radius 1 reaches 1e-5 beyond the rim at 10,
        // at 9.4 it reaches 0.4 beyond. The centre (0.8, 0.8) lies 0.28 outside the slanted rim
        // from (2, 0) to (0, 2). Bores at (3, 3) and (4.5, 3.3) are 1.53 apart, less than their
        // radii together.
        std::vector<bore> bores;
        bool isReported;
    } const cases[] = {{"a hair over the rim", {{9.00001, 5, 1}}, false},
                       {"over the rim", {{9.4, 5, 1}}, true},
                       {"mostly beyond a slanted rim", {{0.8, 0.8, 0.5}}, true},
                       {"one in the other", {{3, 3, 1}, {3, 8, 1}, {4.5, 3.3, 1}}, true}};
    for (char const* const pipeline : {"Iges", "Lorn"})
        for (auto const& [name, bores, isReported] : cases) {
            SCOPED_TRACE(testing::Message() << pipeline << ", " << name);
            askFor(std::ranges::find(pipelines, std::string(pipeline), &Pipeline::name)->option);
            BODY* const body = make_plate({{2, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 2}}, 2, bores);
            std::size_t const faces = facesOf(body).size();
            double const area = areaOf(body);
            VORNEventRecorder const heard;
            VORNDynamicArray<Ko_BodyTag*> const healed = heal({body});
            ASSERT_EQ(healed.count(), 1);
            // No face may have been added to close a gap and none been lost; the area shows that
            // together they are as large as they were.
            EXPECT_EQ(facesOf(healed[0]->getDef()).size(), faces);
            EXPECT_NEAR(areaOf(healed[0]->getDef()), area, 1e-6 * area);
            EXPECT_EQ(heard.GetEvents<VORNWarningEvent>().size(), isReported ? 1u : 0u);
        }
}

TEST_F(PipelinesTest, AnInterruptionEndsTheHealing) {
    for (Pipeline const& pipeline : pipelines) {
        SCOPED_TRACE(pipeline.name);
        askFor(pipeline.option);
        Ko_CocoonTagHandle const container(new Ko_CocoonTag);
        for (int i = 0; i < 3; ++i) container->insertSolids(Ko_BodyTag::of(make_cube()));
        kernel_test_plan plan;
        plan.interrupt("api_get_edges");
        VORNEventRecorder const heard;
        // Unlike the error of a single body, an interruption is not swallowed by the walk: it
        // reaches the caller, the healing goes no further and the container keeps all three
        // bodies.
        EXPECT_THROW(container->doRepair(), tolm_exception);
        EXPECT_EQ(container->getSolids().count(), 3);
        EXPECT_LE(heard.GetEvents<VORNStartTranslateRepairEvent>().size(), 1u);
        EXPECT_EQ(heard.GetEvents<VORNWarningEvent>().size(), 0u);
    }
}

TEST_F(PipelinesTest, LeaveSoundBodiesAsTheyAre) {
    for (Pipeline const& pipeline : pipelines) {
        SCOPED_TRACE(pipeline.name);
        askFor(pipeline.option);
        Ko_OptionDoc::TranslateAllStates->SetValue(true);
        auto const check = [](BODY* body) {
            // Only bodies that are sound to begin with are compared; one with a flaw may rightly
            // be changed.
            if (flawsOf(body) != "") return;
            double const area = areaOf(body), volume = volumeOf(body);
            VORNDynamicArray<Ko_BodyTag*> const healed = heal({body});
            // For a body whose area and volume are 0, expectSound would let an empty list pass.
            EXPECT_GT(healed.count(), 0);
            expectSound(healed, area, volume);
        };
        forEachSoundBody(check);
    }
}

TEST_F(PipelinesTest, WithoutAContainerThereIsNothingToRepair) {
    using Utils = VORNKoRepairUtils;
    // The type of the array picks the version for a container where a function also exists for a
    // single body.
    void (*const repairs[])(Ko_CocoonTag*) = {
        Utils::postProcessHeal,        Utils::postProcessRepairProe, Utils::postProcessRepairLorn,
        Utils::postProcessRepairPell,  Utils::postProcessRepairUg,   Utils::postProcessRepairVda,
        Utils::postProcessRepairPs,    Utils::PostProcessRepairStep, Utils::postProcessRepairIges,
        Utils::postProcessRepairIdeas, Utils::postProcessRepairJT,   Utils::postProcessRepairInventor,
        Utils::fixOTVRelatedToShell,   Utils::mergeC1Edges,
    };
    // Null has to be noticed on both ways through a pipeline, with healing on and with it off.
    for (bool const heals : {true, false}) {
        Ko_OptionDoc::HealBody->SetValue(heals);
        for (auto const& repair : repairs) repair(nullptr);
    }
    void (*const ofOneBody[])(Ko_BodyTag*) = {Utils::postProcessRepairProe, Utils::postProcessRepairPell,
                                              Utils::postProcessRepairPs, Utils::postProcessRepairJT};
    for (auto const& repair : ofOneBody) repair(nullptr);
    Ko_BodyTag* none = nullptr;
    VORNDynamicArray<Ko_BodyTag*> splitOff;
    Utils::postProcessRepairLorn(none, splitOff);
    Utils::TrimBodyFaces(none);
    // No wire is not a small wire: the answer is false and not an error.
    EXPECT_FALSE(Utils::isWireSmall(nullptr));
    Utils::splitWireBody(nullptr, true);
}

} // namespace
