// Edges that came with neither curves nor traces: what is beside them shows where they were.
#include <gtest/gtest.h>

#include <algorithm>
#include <numbers>
#include <utility>

#include "model/walks.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tracks.h"
#include "tests/body_import/foreign_body.h"
#include "tests/body_import/importing.h"
#include "tests/body_import/whole_bodies/pole_edges.h"
#include "tests/support/body_variants.h"
#include "tests/support/default_options.h"
#include "tests/support/random_parts.h"
#include "tests/support/real_parts.h"
#include "tests/support/shaping.h"
#include "tests/support/soundness.h"
#include "tests/support/spline_bodies.h"
#include "tests/support/structure.h"

namespace {

using Id = VORNIdentifier;
using Ids = std::vector<Id>;

// Sources lose the curve and trace of chosen edges here, and the import has to work out from the
// remaining sides or the adjoining faces where those edges ran. The tests build a body, turn it
// into a ForeignBody, empty entries of that source and import it, mostly with healing off so that
// a repair can't hide a bad guess. Where the way can be found, the area must match that of the
// intact body. Where it can't, a recorder set up before the import must have heard a warning.
// Sources are built anew for each case, because the edits spoil them.
class MissingSidesTest : public DefaultOptionsTest {};

// Its neighbours tell where it was, also round a cone. What they can't tell is missed aloud.
TEST_F(MissingSidesTest, AFaceByItselfGetsTheEdgeThatCameWithoutCurves) {
    for (BODY* const body : {make_block({0, 0, 0}, {3, 4, 5}), make_frustum({1, 2, 3}, {0, 3, 4}, 2, 1)}) {
        ForeignBody const told(withPCurves(body));
        for (std::size_t face = 0; face < told.faces.size(); ++face) {
            double area = 0;
            // Round 0 measures the whole face, and the later rounds are held to that area. Round n
            // takes away side n - 1, which is why the index below is one less than the counter.
            for (std::size_t lost = 0; lost <= 4; ++lost) { // first none
                ForeignBody source(withPCurves(body));
                source.bodies.clear();
                // With the bodies cleared, the chosen face is the only thing hung in a sheet, so
                // one body is expected. The other faces still exist in the source but no longer
                // belong to anything imported.
                source.sheets({source.shell({source.faces[face]})});
                Ids const ring = source[source[source.faces[face]].loops[0]].coedges;
                // A ring of one edge has only ring[0], which round 1 takes. Round 2 would read
                // past its end, so short rings stop here.
                if (ring.size() < 4 && lost > 1) break;
                if (lost > 0) {
                    Id const edge = source[ring[lost - 1]].edge;
                    source[edge].curve = {};
                    // An edge between two faces has a coedge in each. Both traces go, or the one
                    // left in the other face would still tell the way.
                    for (Id const& coedge : source[edge].coedges) source[coedge].pcurve = {};
                }
                VORNEventRecorder const events;
                Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
                if (lost == 0) area = areaOf(target.bodies().front());
                // With fewer than four sides too little is left to work from, so a warning is
                // asked for and the area isn't looked at.
                if (ring.size() < 4 && lost > 0) {
                    EXPECT_FALSE(events.GetEvents<VORNWarningEvent>().empty());
                    continue;
                }
                ASSERT_EQ(target.bodies().size(), 1u);
                EXPECT_NEAR(areaOf(target.bodies().front()), area, 1e-6);
            }
        }
    }
}

// While its neighbours wait for theirs as well, no edge can tell which way round bounds a face.
TEST_F(MissingSidesTest, AShaftIsWholeWithoutAnyCurves) {
    for (unsigned const seed : {9, 13, 19})
        for (bool const isTurned : {false, true}) {
            SCOPED_TRACE(testing::Message() << seed << (isTurned ? " with edges turned" : ""));
            random_part const shaft = random_kinds()[2].make(seed);
            // Turning has to come before the ForeignBody is built, as the source is told from the
            // body in its present state.
            if (isTurned) withEdgesTurned(shaft.body);
            ForeignBody source(shaft.body);
            for (Id const& edge : source.edges) {
                source[edge].curve = {};
                // A range belongs to a curve. Emptied to 0..0 here and on the coedges below, it
                // can't give away the extent of what was removed.
                source[edge].domain[0] = source[edge].domain[1] = 0;
            }
            for (Id const& coedge : source.coedges) source[coedge].domain[0] = source[coedge].domain[1] = 0;
            Imported const target(source, {{"Healing", true}});
            ASSERT_EQ(target.bodies().size(), 1u);
            EXPECT_NEAR(areaOf(target.bodies().front()), shaft.area, 1e-3 * shaft.area);
        }
}

// Whatever road it comes on, also where the source tells no traces. One edge is missing, or two in a row.
TEST_F(MissingSidesTest, ALoneFaceIsWholeWithoutSomeOfItsEdges) {
    double const pi = std::numbers::pi;
    cone const tube({0, 0, 0}, {0, 0, 1}, {5, 0, 0}, 1, 0, 1, 1);
    sphere const ball({0, 0, 0}, 5);
    // All but the first are cut from a tube or a ball of radius 5. They cover a part turn, a full
    // turn whose two straight sides fall together, and patches that shrink to a pole at u = pi / 2
    // or -pi / 2, some of them as splines too.
    BODY* const sheets[] = {
        make_body({loose_face()}),
        make_sheet(tube, {QEBinterval(0.2, 1), QEBinterval(-1, 2.5)}), // across its seam
        make_sheet(tube, {QEBinterval(0, 1), QEBinterval(-pi, pi)}),
        ofSplines(make_sheet(tube, {QEBinterval(0, 1), QEBinterval(-pi, pi)})),
        make_sheet(ball, {QEBinterval(0.2, pi / 2), QEBinterval(-2, 2.7)}),
        make_sheet(ball, {QEBinterval(-0.3, pi / 2), QEBinterval(-1, 2)}),
        make_sheet(ball, {QEBinterval(-pi / 2, 0.3), QEBinterval(-1, 2.5)}),
        ofSplines(make_sheet(ball, {QEBinterval(-0.3, pi / 2), QEBinterval(-1, 2)})),
    };
    // A road pairs the way the face is told with what it is told without: isTopology sets the
    // import option, hasTraces keeps or drops the traces of the whole ring, and lost is the number
    // of sides in a row that lose their curve as well.
    struct {
        char const* name;
        bool isTopology, hasTraces;
        int lost;
    } const roads[] = {{"topology", true, true, 1},
                       {"topology without two edges", true, true, 2},
                       {"topology without traces", true, false, 1},
                       {"topology without traces and two edges", true, false, 2},
                       {"trims without two edges", false, true, 2},
                       {"trims without traces", false, false, 1}};
    for (auto const& [name, isTopology, hasTraces, lost] : roads)
        for (BODY* const sheet : sheets) {
            // The index counts from zero, so 0 is the loose face, 1 to 3 are the tubes and 4 to 7
            // the balls.
            auto const which = std::ranges::find(sheets, sheet) - sheets; // from the fourth on they have a pole
            if (!isTopology && !hasTraces && which >= 4) continue;        // where nothing shows the way
            // Sheet 4 spans 4.7 of the 6.28 round the ball, from -2 to 2.7. Its rim is the longer
            // arc, and the shorter one of about 1.58 would join the same two ends.
            if (!hasTraces && lost > 1 && which == 4) continue;           // nor that the rim takes the longer one
            for (std::size_t first = 0; first < 4; ++first) {
                SCOPED_TRACE(testing::Message() << name << ", sheet " << which << " from edge " << first);
                ForeignBody source(withPCurves(sheet));
                Ids const ring = source[source.loops[0]].coedges;
                for (int i = 0; i < lost; ++i) {
                    // The count wraps round the ring: in a ring of four, starting from 3 with two
                    // lost takes sides 3 and 0, so the gap may also lie across the start of the
                    // loop.
                    Id const& coedge = ring[(first + i) % ring.size()];
                    source[source[coedge].edge].curve = source[coedge].pcurve = {};
                }
                // Sides that aren't lost give up their traces too but keep their curves, so on
                // these roads the border is known in space only.
                for (Id const& coedge : ring)
                    if (!hasTraces) source[coedge].pcurve = {};
                Ko_OptionDoc::ImportSingleFace2DShellAsTopology->SetValue(isTopology);
                Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
                ASSERT_EQ(target.bodies().size(), 1u);
                EXPECT_NEAR(areaOf(target.bodies().front()), areaOf(sheet), 1e-3 * areaOf(sheet));
            }
        }
}

// A face round a tube, between a rim at each end of the stretch. Each rim is a ring, or a short arc and a long one.
BODY* make_band(surface const& tube, QEBinterval const& stretch, bool isOfArcs) {
    std::vector<std::vector<detail::loop_side>> rims;
    for (int const top : {0, 1}) {
        double const at = stretch.interpolate(top);
        // The rims run in the direction in which the surface closes: lines along u at a fixed v if
        // it is closed in u, otherwise lines along v at a fixed u. A surface closed in both, such
        // as a torus, takes the first.
        std::unique_ptr<curve> const shape(tube.closed_u() ? tube.u_param_line(at) : tube.v_param_line(at));
        QEBinterval const turn = shape->param_range();
        VERTEX* const start = vertex_at(shape->eval_position(turn.low()));
        // The whole ring starts and ends at one vertex. It stands as the rim unless arcs are
        // wanted, in which case the pair below replaces it.
        rims.push_back({{new EDGE(start, start, make_curve(*shape), 0), top}});
        if (!isOfArcs) continue;
        VERTEX* const end = vertex_at(shape->eval_position(turn.interpolate(0.2)));
        EDGE *const arc = new EDGE(start, end, make_curve(*shape), 0), *const rest =
                                                                           new EDGE(end, start, make_curve(*shape), 0);
        // Both arcs lie on the same full curve, so only their ranges tell them apart. On a turn of
        // 0..4 the short one gets 0..0.8 and the long one 0.8..4.
        arc->set_param_range(QEBinterval(turn.low(), turn.interpolate(0.2)));
        rest->set_param_range(QEBinterval(turn.interpolate(0.2), turn.high()));
        // The top rim is walked against its edges so that the face stays on the same side of the
        // border. Its order turns round as well: the reversed long arc leads from start to end,
        // and the reversed short one back to start. In the bottom order the sides wouldn't follow
        // on from each other.
        rims.back() = {{top ? rest : arc, top}, {top ? arc : rest, top}};
    }
    FACE* const face = make_face(tube, rims);
    face->set_sides(1);
    return make_body({face});
}

spline closedInU() {
    // The last point repeats the first, which closes the skin. Its neighbours (0, 0, 0) and (4, 0,
    // 0) lie in line with (2, 0, 0) and equally far from it, so there is no corner at the seam.
    QEBposition const around[] = {{2, 0, 0}, {4, 0, 0}, {4, 4, 0}, {2, 5, 0}, {0, 4, 0}, {0, 0, 0}, {2, 0, 0}};
    std::vector<QEBposition> net;
    // Each point is followed by its copy 3 higher, so v runs fastest in the net: 7 points in u by
    // 2 in v.
    for (QEBposition const& low : around) net.insert(net.end(), {low, low + QEBvector(0, 0, 3)});
    // A direction needs as many knots as points plus degree plus one: 7 + 3 + 1 = 11 in u and 2 +
    // 1 + 1 = 4 in v. The repeated knots at the ends make the surface reach its outermost points.
    double const u[] = {0, 0, 0, 0, 1, 2, 3, 4, 4, 4, 4}, v[] = {0, 0, 1, 1};
    int poleU = 0, poleV = 0;
    return spline(bs3_surface_from_ctrlpts(3, 0, bs_closed, poleU, 7, 1, 0, bs_open, poleV, 2, net.data(), nullptr,
                                           QEBresabs, 11, u, 4, v, QEBresnor));
}

// The other rim shows on which side of it the face lies. An arc leads on from the other one, however long the way is.
TEST_F(MissingSidesTest, ALoneBandIsWholeWithoutARimOrAnArcOfOne) {
    cone const tube({0, 0, 0}, {0, 0, 1}, {5, 0, 0}, 1, 0, 1, 1);
    sphere const ball({0, 0, 0}, 5);
    spline const skin = closedInU();
    for (surface const* const ground : std::initializer_list<surface const*>{&tube, &ball, &skin})
        for (bool const isOfArcs : {false, true})
            for (bool const isTopology : {true, false}) {
                if (!isTopology && !isOfArcs) continue; // a contour without any side tells nothing
                BODY* const band = make_band(*ground, {0, 1}, isOfArcs);
                double const area = areaOf(band);
                // The number of sides is known only once the source exists, so count starts at 1
                // to let the first round in and is then set to the true number: 2 for whole rings,
                // 4 for arcs.
                for (std::size_t lost = 0, count = 1; lost < count; ++lost) {
                    SCOPED_TRACE(testing::Message() << "surface " << ground->type() << isOfArcs << isTopology << lost);
                    Ko_OptionDoc::ImportSingleFace2DShellAsTopology->SetValue(isTopology);
                    ForeignBody source(withPCurves(band));
                    count = source.coedges.size();
                    // One index serves both lists, which counts on edge and coedge standing at the
                    // same place in them. That can hold because each edge here bounds just this
                    // one face, with a single coedge.
                    source[source.edges[lost]].curve = source[source.coedges[lost]].pcurve = {};
                    Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
                    ASSERT_EQ(target.bodies().size(), 1u);
                    EXPECT_NEAR(areaOf(target.bodies().front()), area, 1e-3 * area);
                    EXPECT_EQ(flawsOf(target.bodies().front()), "");
                }
            }
}

// A slit leads back over itself, and not on round the tube.
TEST_F(MissingSidesTest, ALoneFaceKeepsItsSlitWithoutOneOfItsSides) {
    cone const tube({0, 0, 0}, {0, 0, 1}, {5, 0, 0}, 1, 0, 1, 1);
    // The border runs round u 0..1 and v -1..2, but on its way along v = -1 it turns in at u = 0.5
    // as far as v = 1 and comes back. Corner 2 is the tip of the slit, and corners 1 and 3 are its
    // mouth.
    QEBpar_pos const corners[] = {{0, -1}, {0.5, -1}, {0.5, 1}, {0.5, -1}, {1, -1}, {1, 2}, {0, 2}};
    std::size_t const count = std::size(corners);
    std::vector<VERTEX*> vertices;
    for (QEBpar_pos const& corner : corners) vertices.push_back(vertex_at(tube.eval_position(corner)));
    // The mouth has to be one vertex that the loop passes twice. With two vertices at the same
    // place the slit would be open there.
    vertices[3] = vertices[1];
    std::vector<detail::loop_side> sides;
    for (std::size_t i = 0; i < count; ++i) {
        QEBpar_pos const from = corners[i], to = corners[(i + 1) % count];
        std::unique_ptr<curve> const line(from.v == to.v ? tube.u_param_line(from.v) : tube.v_param_line(from.u));
        // Just one of u and v changes along a side, so comparing the sums compares that one. From
        // (1, 2) to (0, 2) the sum falls from 3 to 2, and the edge runs against its line.
        bool const isBackwards = to.u + to.v < from.u + from.v;
        sides.push_back({new EDGE(vertices[i], vertices[(i + 1) % count], make_curve(*line), isBackwards), 0});
    }
    FACE* const face = make_face(tube, {sides}, tube.left_handed());
    face->set_sides(1);
    BODY* const sheet = make_body({face});
    Ko_OptionDoc::ImportSingleFace2DShellAsTopology->SetValue(true);
    // Sides 1 and 2 are the way into the slit and the way back. Whichever is lost, the other still
    // lies where it ran.
    for (int const lost : {1, 2}) {
        ForeignBody source(withPCurves(sheet));
        source[source.edges[lost]].curve = source[source.coedges[lost]].pcurve = {};
        Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
        ASSERT_EQ(target.bodies().size(), 1u);
        // The slit takes up no area: 3 radians at radius 5 by a height of 1 give 15. A side led on
        // round the tube instead would change that.
        EXPECT_NEAR(areaOf(target.bodies().front()), 15, 1e-6) << lost;
    }
}

// A ring has room for it both ways round.
TEST_F(MissingSidesTest, TheRimOfAnElbowIsMissedAloud) {
    Ko_OptionDoc::ImportSingleFace2DShellAsTopology->SetValue(true);
    // The rims are the rings at 0 and 1.5 along the elbow. From the one that is left, a face could
    // reach the lost one either way, so one warning is expected and no area is checked.
    ForeignBody source(withPCurves(make_band(torus({0, 0, 0}, {0, 0, 1}, 10, 2), {0, 1.5}, false)));
    source[source.edges[0]].curve = source[source.coedges[0]].pcurve = {};
    VORNEventRecorder const events;
    Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
    EXPECT_EQ(events.GetEvents<VORNWarningEvent>().size(), 1u);
}

// Its neighbours in the plane, which comes first, would draw a straight line.
TEST_F(MissingSidesTest, AnEdgeWithoutCurvesRunsWhereItsTwoFacesMeet) {
    outline const lens{{-20, 0, -0.04}, {0, -15, 0.05}, {20, 0, 0.04}, {0, 15, -0.05}};
    double const area = areaOf(make_plate(lens, 6));
    for (std::size_t lost = 0, count = 1; lost < count; ++lost) {
        ForeignBody source(withPCurves(make_plate(lens, 6)));
        count = source.edges.size();
        ScriptedEntity& edge = source[source.edges[lost]];
        edge.curve = {};
        // Each face beside the edge had a trace of it. With those gone as well, only the two
        // surfaces can show where it ran.
        for (Id const& coedge : edge.coedges) source[coedge].pcurve = {};
        Id const volume = source[source[source.bodies[0]].lumps[0]].volumes[0];
        // The order of the faces decides which of them comes to the gap first. Turning it round
        // puts the edge to the test where a face with a simpler but wrong answer has its turn
        // before the other.
        std::ranges::reverse(source[source[volume].shells[0]].faces);
        Imported const target(source, {{"Healing", true}}, VORNUnitMillimetre);
        ASSERT_EQ(target.bodies().size(), 1u);
        EXPECT_NEAR(areaOf(target.bodies().front()), area, 1e-6 * area) << lost;
    }
}

// A point along a pole is no gap in the border, whatever it is told without. Any other side is missed aloud, where
// nothing shows the way.
TEST_F(MissingSidesTest, APointAtAPoleLacksNoCurve) {
    QEBpar_box const upToPole(QEBinterval(-0.3, std::numbers::pi / 2), QEBinterval(-1, 2));
    for (std::size_t lost = 0; lost < 4; ++lost) {
        ForeignBody source(withPCurves(make_sheet(sphere({0, 0, 0}, 5), upToPole)));
        tellPoleEdges(source, 1);
        Ids const ring = source[source.loops[0]].coedges;
        ASSERT_EQ(ring.size(), 4u);
        for (Id const& coedge : ring) source[coedge].pcurve = {};
        // The old curve is kept to tell what was taken. If it was valid, a real side is now
        // missing and one warning is due. If there was none, the side is the point at the pole and
        // the import has to stay silent.
        Id const curve = std::exchange(source[source[ring[lost]].edge].curve, Id());
        VORNEventRecorder const events;
        Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
        EXPECT_EQ(events.GetEvents<VORNWarningEvent>().size(), curve.IsValid() ? 1u : 0u) << lost;
    }
}

// Nothing tells the size of a hole. The plate is whole without it, and the host hears of it.
TEST_F(MissingSidesTest, AHoleThatCameWithoutCurvesIsMissedAloud) {
    Ko_OptionDoc::ImportSingleFace2DShellAsTopology->SetValue(true);
    BODY* const block = make_drilled_block({0, 0, 0}, {8, 8, 4}, 2);
    for (FACE* const face : found<FACE>(block)) {
        // Only flat faces with a second loop are of use, which are those the drill went through.
        if (!is_plane(detail::surface_of(face)) || !face->loop()->next()) continue;
        BODY* plate = nullptr;
        // The face becomes a body of its own, so the wall of the hole can't show where the rim
        // was.
        api_unhook_face(face, plate);
        ForeignBody source(withPCurves(plate));
        for (Id const& loop : source.loops) {
            Ids const ring = source[loop].coedges;
            // The hole is the loop made of a single closed edge. The square outside has four sides
            // and keeps them all.
            if (ring.size() == 1) source[source[ring[0]].edge].curve = source[ring[0]].pcurve = {};
        }
        VORNEventRecorder const events;
        Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
        ASSERT_EQ(target.bodies().size(), 1u);
        // The full 8 by 8 square. Had the hole been kept or guessed at, the area would be less.
        EXPECT_NEAR(areaOf(target.bodies().front()), 64, 1e-6);
        EXPECT_EQ(events.GetEvents<VORNWarningEvent>().size(), 1u);
    }
}

// A vertex within a face is all there is of its loop, and the host hears of nothing, whether or not the source calls
// the loop a point.
TEST_F(MissingSidesTest, APointInAFaceLacksNoCurve) {
    auto const* const sample = std::ranges::find(furtherBodies, std::string("point in a face"), &sample_body::name);
    for (bool const isTrimmed : {false, true})
        for (bool const isNamed : {false, true}) {
            ForeignBody source(isTrimmed ? withPCurves(sample->make()) : sample->make());
            for (Id const& loop : source.loops) {
                Ids const ring = source[loop].coedges;
                // A loop of one coedge is the point. Naming it gives the loop itself the vertex at
                // which its edge starts, so the source tells the point in a second way.
                if (isNamed && ring.size() == 1) source[loop].start = source[source[ring[0]].edge].start;
            }
            if (isTrimmed) source.tellAsTrims();
            VORNEventRecorder const events;
            Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
            int loops = 0;
            // Loops are added up over all bodies, so the total doesn't depend on how many bodies
            // the faces arrive in.
            for (BODY* const body : target.bodies()) loops += found(api_get_loops, body).count();
            EXPECT_EQ(loops, 7);
            EXPECT_TRUE(events.GetEvents<VORNWarningEvent>().empty());
        }
}

// Its neighbours' traces run on over the seam, or end there and begin anew behind it.
TEST_F(MissingSidesTest, AnEdgeThatCameWithoutCurvesMayBeginAtASeam) {
    cone const tube({0, 0, 0}, {0, 0, 1}, {5, 0, 0}, 1, 0, 1, 1);
    sphere const ball({0, 0, 0}, 5);
    for (surface const* const ground : {static_cast<surface const*>(&tube), static_cast<surface const*>(&ball)})
        for (bool const isAnew : {false, true})
            for (std::size_t lost = 0; lost < 6; ++lost) {
                BODY* const sheet = make_sheet(*ground, {QEBinterval(0.2, 1), QEBinterval(-1, 2)});
                double const area = areaOf(sheet);
                for (ENTITY* const entity : edgesOf(sheet)) {
                    auto* const edge = static_cast<EDGE*>(entity);
                    // The two round rims pass parameter 0 and are cut there, which turns four
                    // sides into six. It has to happen before the traces are made, so that each
                    // half gets its own.
                    if (is_ellipse(edge->geometry()->equation()) && edge->param_range() >> 0.0)
                        sg_split_edge_at_vertex(edge, vertex_at(edge->position_at(0)), 0);
                }
                ForeignBody source(withPCurves(sheet));
                ASSERT_EQ(source.coedges.size(), 6u);
                for (Id const& coedge : source.coedges) {
                    // Adding up v at both ends tells on which side of 0 a trace lies. The rim
                    // halves from -1 to 0 give -1 and the straight side at -1 gives -2, so they
                    // count as before it. The halves from 0 to 2 and the side at 2 give 2 and 4.
                    bool const isBefore = traceAt(source, coedge, true)[1] + traceAt(source, coedge, false)[1] < -0.5;
                    auto& trace = std::get<VORNBSplineDef2D>(source.geometry.geometry(source[coedge].pcurve).spline);
                    for (auto& pole : trace.controlPoints())
                        if (isAnew && isBefore)
                            pole = {pole.GetCoords() + VORNPoint2D(0, 2 * std::numbers::pi), pole.GetWeight()};
                }
                source[source.edges[lost]].curve = source[source.coedges[lost]].pcurve = {};
                Imported const target(source, {{"Healing", false}}, VORNUnitMillimetre);
                ASSERT_EQ(target.bodies().size(), 1u);
                EXPECT_NEAR(areaOf(target.bodies().front()), area, 1e-4) << lost << (isAnew ? ", anew" : ", on");
            }
}

// Rounded traces end before the pole or run beyond it. The tiny arc between them doesn't tell which way the border
// runs.
TEST_F(MissingSidesTest, AWedgeOfABallMayLackItsRim) {
    BODY* const sheet =
        make_sheet(sphere({0, 0, 0}, 0.02), {QEBinterval(-0.4, std::numbers::pi / 2), QEBinterval(-2, 2.7)});
    double const area = areaOf(sheet);
    ForeignBody source(withPCurves(sheet));
    source.document()->SetUnit(VORNUnitMetre);
    source[source.loops[0]].isOuter = false; // as sources do that don't know
    tellPoleEdges(source, 1);
    for (Id const& coedge : source[source.loops[0]].coedges) {
        // Both ends are read before anything is cleared, as the trace is the only thing that says
        // which side this is: the rim has both ends at -0.4, the pole both near 1.57, and the
        // other two have one of each.
        double const from = traceAt(source, coedge, true)[0], to = traceAt(source, coedge, false)[0];
        // No side keeps its curve, so the rim has to be found from the three traces that remain.
        source[source[coedge].edge].curve = {};
        if (from < 0 && to < 0) source[coedge].pcurve = {}; // the rim
        if (from < 0 && to < 0) continue;
        auto& trace = std::get<VORNBSplineDef2D>(source.geometry.geometry(source[coedge].pcurve).spline);
        for (auto& pole : trace.controlPoints())
            if (pole.GetCoords()[0] > 1.5)
                pole = {pole.GetCoords() + VORNPoint2D(from > 1.5 && to > 1.5 ? 4e-6 : -4e-6, 0), pole.GetWeight()};
    }
    Imported const target(source, {{"Healing", false}}, VORNUnitMetre);
    ASSERT_EQ(target.bodies().size(), 1u);
    // The sheet spans 4.7 of the 6.28 round the ball, so a rim drawn the shorter way would miss
    // this area by far.
    EXPECT_NEAR(areaOf(target.bodies().front()), area, 1e-3 * area);
}

} // namespace
