/*
 * Runs the tolerizer over sound and damaged bodies and checks that sound ones don't change while
 * damaged ones lose their flaws, by a repair or by tolerant edges and vertices. The helper
 * tolerize picks the way for wires or for bodies with faces, and some tests call single steps of
 * the tolerizer directly. Options steer part of the work and are set before it starts. Reports of
 * changes are read from a recorder that has to be there before the run.
 */
#include <gtest/gtest.h>

#include <memory>
#include <set>

#include "cleanup/tolerances/VORNTolmEntityTolerizer.h"
#include "model/ko_bodytag.h"
#include "model/walks.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/documents/links.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/void_list.h"
#include "tests/support/body_variants.h"
#include "tests/support/default_options.h"
#include "tests/support/everywhere.h"
#include "tests/support/real_parts.h"
#include "tests/support/shaping.h"
#include "tests/support/soundness.h"
#include "tests/support/stray_geometry.h"
#include "tests/support/structure.h"

namespace {

void tolerize(BODY* body) {
    Ko_BodyTag* const view = Ko_BodyTag::of(body);
    VORNTolmEntityTolerizer tolerizer(view);
    // A wire body has no faces to measure its edges against, so it takes a way of its own.
    view->isWireBody() ? tolerizer.TolerizeWires() : tolerizer.TolerizeBody();
}

// No test here sets its options back at the end. A test that depends on an option should therefore
// set it itself.
class TolerizerTest : public DefaultOptionsTest {};

TEST_F(TolerizerTest, LeavesSoundBodiesAsTheyAre) {
    for (bool const usability : {false, true}) {
        Ko_OptionDoc::CheckTolmTolerizeUsability->SetValue(usability);
        Ko_OptionDoc::FixCurveSense->SetValue(true);
        auto const check = [](BODY* body) {
            // The sorting is done before the text is taken, so that a mere change in the order of
            // coedges doesn't count as a change by the tolerizer.
            for (ENTITY* const edge : edgesOf(body)) sort_coedges(static_cast<EDGE*>(edge)); // mirrored ones are not
            std::string const before = text_of(body);
            VORNEventRecorder const heard;
            tolerize(body);
            EXPECT_EQ(text_of(body), before);
            EXPECT_TRUE(heard.GetLines().empty());
        };
        forEachSoundBody(check);
    }
}

// The tolerant edges and vertices.
std::set<void*> tolerantOf(BODY* body) {
    // A set of addresses holds a vertex once, however many edges share it. They can be compared
    // directly with the entities named in events.
    std::set<void*> found;
    for (ENTITY* const entity : edgesOf(body)) {
        auto* const edge = static_cast<EDGE*>(entity);
        if (is_TEDGE(edge)) found.insert(edge);
        for (VERTEX* const end : {edge->start(), edge->end()})
            if (is_TVERTEX(end)) found.insert(end);
    }
    return found;
}

// A fault of one edge.
struct Fault {
    char const* name;
    bool (*damage)(EDGE*); // false: this edge cannot have it
};

Fault const faults[] = {
    {"curve off its faces",
     [](EDGE* edge) {
         return move_curve(edge, {2e-3, 3e-3, -1e-3});
     }},
    {"vertex off its edges",
     [](EDGE* edge) {
         return move_vertex(edge, {1e-3, 2e-3, 1e-3}), true;
     }},
    {"pcurve backwards", turn_pcurves},
};

TEST_F(TolerizerTest, MendsWhatMissesItsGeometry) {
    for (Fault const& fault : faults)
        forEachBody(sample_bodies(), [&](BODY* body) {
            // Bodies without faces are left out, as these faults lie between an edge and its faces
            // or traces.
            if (!body->lump() || !body->lump()->shell()->face()) return;
            int const count = edgesOf(body).count();
            // The step keeps the number of edges to four at most: with 12 edges it is 4 and takes
            // 0, 4 and 8, with 3 edges it is 1 and takes each.
            for (int i = 0; i < count; i += 1 + count / 4) {
                BODY* copy = nullptr;
                // The damage is done to a copy, since the same body serves for the next edge.
                api_copy_body(body, copy);
                double const area = areaOf(copy);
                if (!fault.damage(static_cast<EDGE*>(edgesOf(copy)[i]))) continue;
                SCOPED_TRACE(testing::Message() << fault.name << ", edge " << i);
                // The damage must show before the repair, or a clean result afterwards would mean
                // nothing.
                EXPECT_NE(flawsOf(copy), "");
                // It starts with what was tolerant before and takes in what the events name. A
                // tolerant entity that is in neither was made without a report.
                std::set<void*> known = tolerantOf(copy);
                VORNEventRecorder const heard;
                tolerize(copy);
                for (auto const& event : heard.GetEvents<VORNEndProcessEntityEvent>())
                    known.insert(event.by.GetNativeEntity());
                for (void* const each : tolerantOf(copy)) EXPECT_TRUE(known.count(each)) << "nobody was told";
                EXPECT_EQ(flawsOf(copy), "");
                EXPECT_NEAR(areaOf(copy), area, 1e-2 * area);
                std::string const mended = text_of(copy);
                tolerize(copy);
                // The text of the body has to stay the same in a second run, so the first one must
                // leave nothing that it would still change.
                EXPECT_EQ(text_of(copy), mended) << "once is enough";
            }
        });
}

// Their corners lie right on the edge, where a few places would look.
TEST_F(TolerizerTest, RenewsRoundTracesToldAsPolylines) {
    BODY* const body = make_frustum({1, 2, 3}, {0, 0, 5}, 2, 2);
    for (COEDGE* const side : found<COEDGE>(body)) {
        surface const& ground = *detail::surface_of(side);
        if (!is_plane(&ground)) continue;
        // On a full circle, 17 corners make 16 pieces of 22.5 degrees. Halfway along a piece the
        // polyline is off the rim by about 2 percent of the radius, while at its corners it is
        // right on it.
        int constexpr corners = 17;
        std::vector<QEBposition> points;
        // A curve of degree 1 with 17 poles needs 19 knots. The first value stands here and comes
        // again with corner 0, and the last one is repeated after the loop.
        std::vector<double> knots{side->param_range().low()};
        for (int i = 0; i < corners; ++i) {
            knots.push_back(side->param_range().interpolate(i / (corners - 1.0)));
            // A side that runs against its edge counts the parameter with the opposite sign, so
            // the knot is negated before the edge is asked for the place.
            QEBpar_pos const uv = ground.param(side->edge()->position_at(side->sense() ? -knots.back() : knots.back()));
            points.emplace_back(uv.u, uv.v, 0);
        }
        knots.push_back(knots.back());
        bs2_curve_def* const trace = bs2_curve_from_ctrlpts(1, 0, 0, 0, corners, points.data(), nullptr, QEBresabs,
                                                            int(knots.size()), knots.data(), QEBresnor);
        side->set_geometry(new PCURVE(pcurve(trace, 0.0, ground)));
        EXPECT_TRUE(VORNTolmEntityTolerizer::HasStrayPcurve(side));
    }
    tolerize(body);
    for (COEDGE* const side : found<COEDGE>(body)) EXPECT_LE(detail::track_gap(side), QEBresabs);
}

TEST_F(TolerizerTest, AFaceAloneHearsOfEdgesBesideItThatMissItsCorners) {
    BODY* const body = make_cube();
    ENTITY* const face = found(api_get_faces, body)[0];
    ENTITY_LIST const own = found(api_get_edges, face);
    // Four of the cube's edges belong to the face and stay. Of the eight that move, four end at
    // corners of the face and no longer meet them.
    for (ENTITY* const edge : edgesOf(body))
        if (own.lookup(edge) < 0) move_curve(static_cast<EDGE*>(edge), {2e-3, 3e-3, 1e-3});
    // Just the face is handed over, so the edges beside it have to be found through its corners.
    VORNTolmEntityTolerizer::TolerizeEntity(face);
    for (ENTITY* const corner : found(api_get_vertices, face)) EXPECT_TRUE(is_TVERTEX(corner));
}

TEST_F(TolerizerTest, TurnsWireEdgesWhoseCurveRunsBackwards) {
    for (bool const isWanted : {false, true}) {
        Ko_OptionDoc::FixCurveSense->SetValue(isWanted);
        BODY* const body = make_wire({{0, 0, 0}, {10, 0, 0}, {10, 5, 0}}, {{0, 1}, {1, 2}});
        auto* const edge = static_cast<EDGE*>(edgesOf(body)[0]);
        edge->geometry()->change_equation()->negate();
        // Negating both curve and range keeps the same stretch: 0 to 10 becomes -10 to 0. With the
        // sense at 0 the edge now claims to run the way of the turned curve, from its end to its
        // start.
        edge->set_param_range(-edge->param_range());
        edge->set_sense(0);
        std::string const flaws = flawsOf(body);
        EXPECT_NE(flaws, "");
        tolerize(body);
        // With the option on, turning the sense is enough and the vertices stay exact. With it
        // off, the sense remains wrong and a tolerant vertex has to bridge the distance.
        EXPECT_EQ(edge->sense(), isWanted);
        EXPECT_EQ(bool(is_TVERTEX(edge->start())), !isWanted);
        EXPECT_EQ(flawsOf(body), "");
    }
}

TEST_F(TolerizerTest, KnowsWhichCurvesProjectOntoTheirFace) {
    struct Case {
        char const* name;
        BODY* (*make)();
        double outwards; // from the middle of the face
        bool isFound;
    };
    // A plane goes on without end, so a curve beside the face still projects onto it. A patch ends
    // at its border, and a curve beyond that has no place on it.
    for (Case const& each : {Case{"on its plane", make_cube, 0.0, false},
                             {"beside its plane face", make_cube, 0.5, false},
                             {"on a patch", make_patch, 0.0, false},
                             {"beyond the patch's border", make_patch, 0.5, true}}) {
        SCOPED_TRACE(each.name);
        BODY* const body = each.make();
        auto* const edge = static_cast<EDGE*>(edgesOf(body)[0]);
        auto const [low, high] = boxOf(first_face(body));
        QEBvector away = edge->middle_position() - (low + 0.5 * (high - low));
        // The height is dropped so that the curve moves sideways. The middle of the edge must not
        // lie straight above that of the face, as the length is divided by below.
        away = QEBvector(away.x, away.y, 0.0);
        move_curve(edge, each.outwards / away.len() * away);
        EXPECT_EQ(VORNTolmEntityTolerizer::IsEdgeCurveNotProjectable(edge->coedge()), each.isFound);
    }
}

// The kernel's own fix is for tolerances alone.
TEST_F(TolerizerTest, ATraceThatEndsBeforeItsTolerantEdgeIsMadeAnew) {
    BODY* const body = make_tolerant_block();
    TCOEDGE* side = nullptr;
    for (ENTITY* const entity : edgesOf(body))
        if (is_TEDGE(entity)) side = static_cast<TCOEDGE*>(static_cast<EDGE*>(entity)->coedge());
    pcurve half = side->geometry()->equation();
    // Cutting the range at its middle leaves the trace right for the first half of the edge and
    // missing for the second. It is done on a copy of the equation, which then goes into a new
    // PCURVE.
    half.trim(QEBinterval(half.param_range().low(), half.param_range().mid_pt()));
    side->set_geometry(new PCURVE(half));
    EXPECT_NE(flawsOf(body), "");
    ENTITY_LIST edges = list_of({side->edge()});
    VORNTolmEntityTolerizer::RepairTEdge(edges);
    EXPECT_EQ(flawsOf(body), "");
}

// Like a wing's, the wall ends where it began, but runs the other way there.
TEST_F(TolerizerTest, TracesMayEndInACreaseAtTheSeam) {
    // The section leaves (0, 0) towards (8, 4) and comes back from (8, -4), so its direction is
    // (8, 4) at the start and (-8, 4) at the end. The surface closes there, but not smoothly.
    QEBposition const net[] = {{0, 0, 0},  {0, 0, 9},  {8, 4, 0}, {8, 4, 9},
                               {8, -4, 0}, {8, -4, 9}, {0, 0, 0}, {0, 0, 9}};
    double const round[] = {0, 0, 0, 0, 1, 1, 1, 1}, up[] = {0, 0, 1, 1};
    int noPole = 0;
    spline const wall(bs3_surface_from_ctrlpts(3, 0, bs_closed, noPole, 4, 1, 0, bs_open, noPole, 2, net, nullptr,
                                               QEBresabs, 8, round, 4, up, QEBresnor));
    auto const rim = [&](double v) {
        // The line is handed over to the caller, who has to delete it, hence the unique_ptr.
        std::unique_ptr<curve> const along(wall.u_param_line(v));
        VERTEX* const end = vertex_at(wall.eval_position({0, v}));
        return new EDGE(end, end, make_curve(*along), 0, 9, QEBinterval(0, 1));
    };
    EDGE *const low = rim(0), *const high = rim(1), *const seam = line_between(low->start(), high->start());
    // The loop goes along the lower rim, up the seam, back along the upper rim and down the seam
    // again. The seam is one edge with two sides, which need traces at opposite ends of the range.
    FACE* const face = make_face(wall, {{{low, 0}, {seam, 0}, {high, 1}, {seam, 1}}});
    BODY* const body = make_body({face});
    sg_add_pcurves_to_entity(body);
    for (COEDGE* const side : detail::ring(face->loop()))
        EXPECT_FALSE(VORNTolmEntityTolerizer::HasPCurveDirectionErrors(side, true, true));
}

TEST_F(TolerizerTest, SplitsEdgesAtPolesOnRequest) {
    for (bool const splits : {false, true}) {
        Ko_OptionDoc::SplitEdgesAtPoles->SetValue(splits);
        EDGE* const rim = make_circle({0, 0, 0}, {0, 1, 0}, {3, 0, 0}); // it leads over both
        BODY* const half = make_body(
            {make_face(sphere({0, 0, 0}, 3), {{{rim, 0}}}), make_face(plane({0, 0, 0}, {0, -1, 0}), {{{rim, 1}}})});
        settle_ends({rim});
        tolerize(half);
        // The rim starts and ends at (3, 0, 0) and meets the poles at (0, 0, 3) and (0, 0, -3).
        // Two cuts in a closed edge that has one vertex already leave three pieces.
        EXPECT_EQ(edgesOf(half).count(), splits ? 3 : 1);
        EXPECT_EQ(flawsOf(half), "");
    }
}

TEST_F(TolerizerTest, PutsItsKernelOptionsBack) {
    for (bool const usability : {false, true}) {
        Ko_OptionDoc::CheckTolmTolerizeUsability->SetValue(usability);
        // Both calls below add to this one list, and PopOptions needs it to undo them together.
        VOID_LIST pushed;
        VORNTolmEntityTolerizer::CustomizedTolerizeAPI(pushed);
        VORNTolmEntityTolerizer::SetTTIOptions(pushed);
        EXPECT_EQ(find_option("ihp_c2_pcurve")->as_int(), usability);
        EXPECT_EQ(find_option("ihp_pcurve_fit_tol")->as_double(), usability ? 0.15 * QEBresfit : 0.0);
        EXPECT_EQ(find_option("new_pcurve")->as_int(), 0);
        EXPECT_EQ(find_option("check_level")->as_int(), 30);
        VORNTolmEntityTolerizer::PopOptions(pushed);
        // From here on the values are those from before the calls, whichever way usability was
        // set. The option new_pcurve shows it best, as it goes from 1 to 0 and back.
        EXPECT_EQ(find_option("ihp_c2_pcurve")->as_int(), 0);
        EXPECT_EQ(find_option("ihp_pcurve_fit_tol")->as_double(), 0.0);
        EXPECT_EQ(find_option("new_pcurve")->as_int(), 1);
    }
}

} // namespace
