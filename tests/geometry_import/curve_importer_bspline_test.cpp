/*
 * Drives the importer that turns a source's B-spline into the curve of an edge, or into a free
 * curve, and checks where the result runs. A test registers a definition with the scripted source,
 * makes an importer from the identifier together with an edge or a part of the curve, lets it
 * build, and then reads the edge or GetCurve. An edge that runs against its curve has a negated
 * domain, so helpers turn the sign back before they evaluate the definition. Options have to be
 * set before the importer runs, and the kernel plan makes chosen kernel steps fail.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <memory>
#include <numbers>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "geometry_import/curves/VORNTolmCurveImporter.h"
#include "geometry_import/curves/curve_making.h"
#include "geometry_import/curves/ko_edgefit.h"
#include "geometry_import/curves/settle_edge.h"
#include "model/ko_curvetag.h"
#include "model/ko_edgetag.h"
#include "model/walks.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/bspline/checks.h"
#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/geometry_import/imported.h"
#include "tests/geometry_import/source_curves.h"
#include "tests/support/default_options.h"
#include "tests/support/faults.h"
#include "tests/support/sample_bodies.h"
#include "tests/support/scripted_source.h"

namespace {

constexpr double nan = std::numeric_limits<double>::quiet_NaN(), infinite = std::numeric_limits<double>::infinity();

class SplineCurveImporterTest : public DefaultOptionsTest {
protected:
    // curve() takes a definition and gives the identifier that the importer is made with;
    // arraysOut() has to be back at 0 once an import has ended, however it ended.
    ScriptedSource source;
    kernel_test_plan plan;
};

std::vector<QEBposition> pointsAlong(EDGE const* edge, QEBinterval const& range) {
    std::vector<QEBposition> points;
    for (int i = 0; i <= 12; ++i) points.push_back(edge->position_at(range.interpolate(i / 12.0)));
    return points;
}

// The edge runs over a stretch as long as the domain, which the source shows point by point.
void expectAlong(EDGE const* edge, Gk_Domain const& domain, std::function<QEBposition(double)> const& at) {
    ASSERT_NE(edge->geometry(), nullptr);
    // The edge may count its parameters from another turn than the domain, so only the lengths are
    // compared, and points are paired by their fraction of the way: 0.3 along range belongs to 0.3
    // along domain.
    QEBinterval const range = edge->param_range();
    EXPECT_NEAR(range.length(), domain.length(), 1e-6);
    for (int i = 0; i <= 10; ++i)
        EXPECT_LE(edge->position_at(range.interpolate(i / 10.0)).distance_to_point(at(domain.locate(i / 10.0))), 1e-6)
            << i;
}

void expectOnFace(COEDGE const* coedge) {
    ASSERT_NE(coedge->geometry(), nullptr);
    pcurve const trace = coedge->geometry()->equation();
    for (int i = 0; i <= 10; ++i) {
        double const t = coedge->edge()->param_range().interpolate(i / 10.0);
        // A coedge against its edge counts its parameter with the sign turned: the edge's t = 2 is
        // -2 on the parameter curve.
        double const own = coedge->sense() ? -t : t;
        QEBposition const onFace = detail::surface_of(coedge)->eval_position(trace.eval_position(own));
        EXPECT_LE(onFace.distance_to_point(coedge->edge()->position_at(t)), QEBresfit) << i;
    }
}

// An edge round half of a ring, across the seams of its face and of its curve.
struct RingEdge {
    // line is made from shape and def from line, and members are set in the order of their
    // declaration, so these three have to stay declared in this order.
    explicit RingEdge(bool along)
        : sense(along), shape(first_face(make_ring())->geometry()->equation()),
          line(shape->u_param_line(shape->param_range().v_range().interpolate(0.3))),
          def(bsplineFromBS3(dynamic_cast<intcurve&>(*line).cur())) {
        // Half a turn over the curve's end: if a turn were 0 to 4, own would run from 2.8 to 4.8.
        // Against the curve the domain is own negated, -4.8 to -2.8, and at() turns the sign back.
        Gk_Domain const turn = def.domain(), own(turn.locate(0.7), turn.locate(1.2), 1e-9);
        domain = sense ? own : -own;
        edge = bareEdge(at(domain.low()), at(domain.high()));
        // The face gives the edge a coedge on the ring's surface; the tests reach it through the
        // edge and look for the parameter curve there.
        new FACE(detail::make_loop({{edge, 0}}), nullptr, make_surface(*shape), 0);
    }
    QEBposition at(double t) const { return line->eval_position(sense ? t : -t); }

    bool sense; // with the curve
    surface const* shape;
    std::unique_ptr<curve> line;
    VORNBSplineDef3D def;
    Gk_Domain domain;
    EDGE* edge;
};

// Every edge of a sound body gives its curve away as a B-spline and takes it back.
TEST_F(SplineCurveImporterTest, ABodysEdgesComeBackFromTheirSplines) {
    for (bool const exact : {false, true})
        for (sample_body const& sample : sample_bodies()) {
            SCOPED_TRACE(std::string(sample.name) + (exact ? ", exact" : ""));
            Ko_OptionDoc::CreateExactCurve->SetValue(exact);
            BODY* const body = sample.make();
            // Taken before the edges are touched: a sample may have reports of its own, and only a
            // change counts.
            std::string const faults = faultsOf(body);
            for (ENTITY* const entity : found(api_get_edges, body)) {
                EDGE* const edge = static_cast<EDGE*>(entity);
                if (!edge->geometry()) continue;
                QEBinterval const range = edge->param_range();
                // Range, sense, points and shape are read before the edge is stripped below, as
                // they come from the geometry that goes. onCurve is the stretch in the curve's own
                // parameters and range the one in the edge's; they differ in sign when the edge
                // runs against its curve.
                QEBinterval const onCurve = rangeOnCurve(edge);
                std::vector<QEBposition> const before = pointsAlong(edge, range);
                bool const sense = edge->sense() == 0;
                std::unique_ptr<bs3_curve_def> const shape(
                    bs3_curve_make_cur(*edge->geometry()->equation(), onCurve.low(), onCurve.high(), QEBresabs));
                VORNIdentifier const id = source.curve(bsplineFromBS3(shape.get()));

                // Curve, sense, range and the parameter curves of the coedges all go, so that what
                // the checks find afterwards comes from the importer.
                edge->set_geometry(nullptr);
                edge->set_sense(0);
                edge->set_param_range(NULL_REF);
                for (COEDGE* const coedge : linked(edge->coedge(), &COEDGE::partner)) coedge->set_geometry(nullptr);
                VORNTolmCurveImporter importer(&source, id, Ko_EdgeTag::of(edge), sense, Ko_Domain(range), {}, false);
                importer.CreateCurve();

                ASSERT_NE(edge->geometry(), nullptr);
                // Vertices of tolerant edges lie beside the ends.
                EXPECT_NEAR(edge->param_range().low(), range.low(), edge->tolerance() + 1e-6);
                EXPECT_NEAR(edge->param_range().high(), range.high(), edge->tolerance() + 1e-6);
                // A parameter curve is wanted only where the coedge lies in a loop on a parametric
                // surface; the loop is asked for before surface_of is called.
                for (COEDGE const* const coedge : linked(edge->coedge(), &COEDGE::partner))
                    EXPECT_TRUE(coedge->geometry() || !coedge->loop() || !detail::surface_of(coedge)->parametric());
                std::vector<QEBposition> const after = pointsAlong(edge, range);
                // One QEBresabs is already spent when shape is made from the curve, so the way
                // there and back is allowed two.
                for (std::size_t i = 0; i < before.size(); ++i)
                    EXPECT_LE(after[i].distance_to_point(before[i]), 2 * QEBresabs) << i;
            }
            EXPECT_EQ(faultsOf(body), faults);
        }
}

// The domain goes on beyond the end of the closed curve, so the vertices alone would name the other arc.
TEST_F(SplineCurveImporterTest, AnEdgeMayRunAcrossTheSeamOfItsCurve) {
    // start and turns are fractions of the whole domain. From 0.7 over 0.5 the edge ends at 1.2,
    // past the seam at 1; -0.3 begins before the seam at 0, 3.7 lies three turns on, and 0.2 with
    // 1.0 is a full round whose two ends meet in one point.
    for (bool const exact : {false, true})
        for (char const* const name : {"periodic", "closed, with a corner", "rational circle"})
            for (bool const sense : {true, false})
                for (auto const& [start, turns] : {std::pair(-0.3, 0.5), {0.7, 0.5}, {3.7, 0.5}, {0.2, 1.0}}) {
                    SCOPED_TRACE(std::string(name) + (sense ? ", along" : ", against") + (exact ? ", exact" : ""));
                    Ko_OptionDoc::CreateExactCurve->SetValue(exact);
                    VORNBSplineDef3D def = sourceSpline(name);
                    def.apply(Gk_LinMap(1, 2)); // counted from anywhere
                    Gk_Domain const own(def.domain().locate(start), def.domain().locate(start + turns), 1e-9);
                    Gk_Domain const domain = sense ? own : -own;
                    auto const at = [&](double t) {
                        // principalParam brings t back into the domain of def, as t may lie turns
                        // away from it. The sign undoes the negated domain.
                        return QEBposition(Ko_Pt3(evaluate(def, def.domain().principalParam(sense ? t : -t))));
                    };
                    EDGE* const edge = bareEdge(at(domain.low()), at(domain.high()));
                    // With -0.3 the edge stays without a face, so edges with and without a coedge
                    // are covered.
                    if (start > 0) new FACE(detail::make_loop({{edge, 0}}), nullptr, make_surface(plane()), 0);
                    VORNTolmCurveImporter importer(&source, source.curve(def), Ko_EdgeTag::of(edge), sense, domain, {},
                                                   false);
                    importer.CreateCurve();
                    expectAlong(edge, domain, at);
                }
}

TEST_F(SplineCurveImporterTest, TheVertexOfAClosedEdgeGoesToTheCurveWhenItIsNear) {
    VORNBSplineDef3D const def = sourceSpline("periodic");
    QEBposition const onCurve = Ko_Pt3(evaluate(def, 0));
    for (bool const exact : {false, true})
        for (double const off : {0.5 * Gk_Def::FuzzSnap, 2.0 * Gk_Def::FuzzSnap}) {
            Ko_OptionDoc::CreateExactCurve->SetValue(exact);
            VERTEX* const vertex = vertex_at(onCurve + QEBvector(0, 0, off));
            EDGE* const edge = new EDGE(vertex, vertex, nullptr, 0);
            VORNTolmCurveImporter(&source, source.curve(def), Ko_EdgeTag::of(edge), true, def.domain(), {}, false)
                .CreateCurve();
            // The edge has one vertex for both ends. At half of FuzzSnap it is moved onto the
            // curve and the distance becomes 0; at twice FuzzSnap it stays where it was.
            EXPECT_NEAR(edge->start_position().distance_to_point(onCurve), off < Gk_Def::FuzzSnap ? 0.0 : off, 1e-9);
        }
}

TEST_F(SplineCurveImporterTest, AFreeCurveMayBeCutAcrossItsSeamAndInAnyTurn) {
    for (char const* const name : {"periodic", "closed, with a corner", "rational circle"})
        for (double const start : {-0.8, 0.7, 1.0}) {
            SCOPED_TRACE(testing::Message() << name << ", from " << start);
            VORNBSplineDef3D const def = sourceSpline(name);
            Gk_Domain const whole = def.domain(), part(whole.locate(start), whole.locate(start + 0.5), 1e-9);
            VORNTolmCurveImporter importer(&source, source.curve(def), part, QEBresfit, {}, false, true);
            importer.CreateCurve();
            QEBinterval const range = importer.GetCurve()->param_range();
            // A free curve has to keep the numbers of part itself: counted in turns, one from -0.8
            // runs to -0.3 and not from 0.2 to 0.7. expectAlong would let such a shift by a whole
            // turn pass.
            EXPECT_NEAR(range.low(), part.low(), 1e-9);
            EXPECT_NEAR(range.high(), part.high(), 1e-9);
            for (int i = 0; i <= 10; ++i) {
                double const t = part.locate(i / 10.0);
                QEBposition const want = Ko_Pt3(evaluate(def, whole.principalParam(t)));
                EXPECT_LE(importer.GetCurve()->eval_position(t).distance_to_point(want), 1e-6);
            }
        }
}

// On a face that has a seam of its own there.
TEST_F(SplineCurveImporterTest, AcrossTheSeamTheParameterCurveGoesOn) {
    for (bool const exact : {false, true})
        for (bool const sense : {true, false}) {
            SCOPED_TRACE(std::string(sense ? "along" : "against") + (exact ? ", exact" : ""));
            Ko_OptionDoc::CreateExactCurve->SetValue(exact);
            RingEdge const ring(sense);
            VORNTolmCurveImporter importer(&source, source.curve(ring.def), Ko_EdgeTag::of(ring.edge), sense,
                                           ring.domain, {}, false);
            importer.CreateCurve();
            expectAlong(ring.edge, ring.domain, [&](double t) { return ring.at(t); });
            expectOnFace(ring.edge->coedge());
        }
}

TEST_F(SplineCurveImporterTest, BetweenTwoFacesTheCurveKnowsBoth) {
    Ko_OptionDoc::CreateIntCurve->SetValue(true);
    for (bool const ringFirst : {true, false}) {
        RingEdge const ring(true);
        COEDGE* const onRing = ring.edge->coedge();
        plane const cut(ring.at(0), QEBunit_vector(0, 0, 1));
        new FACE(detail::make_loop({{ring.edge, 1}}), nullptr, make_surface(cut), 0);
        // Only now is there a partner: the second loop has just been put on the edge.
        COEDGE* const onPlane = onRing->partner();
        ring.edge->set_coedge(ringFirst ? onRing : onPlane);

        VORNTolmCurveImporter importer(&source, source.curve(ring.def), Ko_EdgeTag::of(ring.edge), true, ring.domain,
                                       {}, false);
        importer.CreateCurve();
        auto const& made = dynamic_cast<intcurve const&>(*ring.edge->geometry()->equation());
        EXPECT_TRUE(made.surf1() && made.surf2());
        expectAlong(ring.edge, ring.domain, [&](double t) { return ring.at(t); });

        onRing->set_geometry(nullptr);
        EXPECT_TRUE(importer.fixPCurve(onRing, nullptr));
        expectOnFace(onRing);
        EXPECT_FALSE(importer.fixPCurve(onPlane, nullptr)); // a plane needs none
        EXPECT_FALSE(importer.fixPCurve(nullptr, nullptr));

        PCURVE* const trace = onRing->geometry();
        // made refers into the curve that the edge has now, so its spline is copied before
        // set_geometry puts another curve in place. The new curve comes without a parameter curve,
        // and the planned empty answer keeps one from being fitted, so fixPCurve has to fail and
        // leave the old trace.
        ring.edge->set_geometry(make_curve(intcurve(bs3_curve_copy(made.cur()), 0, *ring.shape)));
        plan.answer("fit_pcurve_bs2", {}); // now the curve knows its surface, but no way over it
        EXPECT_FALSE(importer.fixPCurve(onRing, nullptr));
        EXPECT_EQ(onRing->geometry(), trace);
    }
}

// A face round a drop's outline has a crease at its seam, so even there two sides of a surface meet.
TEST_F(SplineCurveImporterTest, ASeamKeepsItsTwoSides) {
    Ko_OptionDoc::CreateIntCurve->SetValue(true);
    VORNBSplineDef3D const outline = sourceSpline("closed, with a corner");
    std::vector<QEBposition> poles;
    // The v direction runs fastest: each outline pole gives two neighbours, at z 0 and 10. That
    // makes 6 by 2 poles, which fit 6 + 3 + 1 = 10 knots in u and 2 + 1 + 1 = 4 in v.
    for (VORNWeightPoint3D const& pole : outline.controlPoints())
        for (double const z : {0.0, 10.0})
            poles.push_back(Ko_Pt3(VORNPoint3D(pole.GetCoords()[0], pole.GetCoords()[1], z)));
    double const u[] = {0, 0, 0, 0, 1, 2, 3, 3, 3, 3}, v[] = {0, 0, 1, 1};
    int noPole = 0;
    spline const drop(bs3_surface_from_ctrlpts(3, 0, bs_closed, noPole, 6, 1, 0, bs_open, noPole, 2, poles.data(),
                                               nullptr, QEBresabs, 10, u, 4, v, QEBresnor));
    std::vector<COEDGE*> const round = detail::ring(make_face_spline(drop)->loop());
    // The seam is used twice by the same loop, so its coedges are found as those with a partner.
    EDGE* const seam = (*std::find_if(round.begin(), round.end(), [](COEDGE* one) { return one->partner(); }))->edge();
    // Gives u at the middle of both coedges, in their order round the edge. The order matters in
    // the last comparison: with swapped sides the set {0, 3} would be the same, but the vector
    // would not.
    auto const sides = [seam] {
        std::vector<double> found;
        for (COEDGE const* const coedge : detail::ring(seam))
            found.push_back(coedge->geometry()->equation().eval_position(coedge->param_range().mid_pt()).u);
        return found;
    };
    std::vector<double> const before = sides();
    EXPECT_EQ(std::set<double>(before.begin(), before.end()), std::set<double>({0, 3}));
    bool const sense = seam->sense() == 0;
    QEBinterval const range = rangeOnCurve(seam);
    std::unique_ptr<bs3_curve_def> const line(
        bs3_curve_make_cur(*seam->geometry()->equation(), range.low(), range.high(), QEBresabs));
    // The old sense has been read and goes to the importer as an argument, together with a domain
    // negated to match, so the flag on the edge is cleared first.
    seam->set_sense(0);
    VORNTolmCurveImporter importer(&source, source.curve(bsplineFromBS3(line.get())), Ko_EdgeTag::of(seam), sense,
                                   Ko_Domain(sense ? range : -range), {}, false);
    importer.CreateCurve();
    ASSERT_NE(dynamic_cast<intcurve const&>(*seam->geometry()->equation()).surf2(), nullptr);
    for (COEDGE* const coedge : detail::ring(seam)) expectOnFace(coedge);
    EXPECT_EQ(sides(), before);
}

// The two ends meet at a slight angle, too much for a periodic curve. A small one may be bent straight there unseen.
VORNBSplineDef3D bentAtItsSeam(double size = 0.01) {
    // The curve leaves with (0, 2) and arrives with (-0.05, 2), an angle of about 0.025. size
    // scales lengths but not this angle: the pole beside the seam is off the straight line by
    // 0.0005 at size 0.01 and by 0.05 at size 1.
    double poles[] = {0, 0, 0, 0, 2, 0, -4, 6, 0, -8, 0, 0, -4, -6, 0, 0.05, -2, 0, 0, 0, 0};
    for (double& number : poles) number *= size;
    double const knots[] = {0, 1, 2, 3, 4};
    int const multiplicities[] = {4, 1, 1, 1, 4};
    return {3, 7, poles, 5, knots, multiplicities, nullptr, true};
}

TEST_F(SplineCurveImporterTest, OnTheExactRoadOnlyTheImporterHasThePeriodicCurve) {
    Ko_OptionDoc::CreateExactCurve->SetValue(true);
    Ko_OptionDoc::MakeBs3CrvPeriodic->SetValue(true);
    VORNBSplineDef3D const def = bentAtItsSeam();
    // A turn of this curve is 4 long, so the domain 3 to 5 ends at the parameter 1 of the
    // definition.
    EDGE* const edge = bareEdge(Ko_Pt3(evaluate(def, 3)), Ko_Pt3(evaluate(def, 1)));
    new FACE(detail::make_loop({{edge, 0}}), nullptr, make_surface(plane({0, 0, 0}, QEBunit_vector(0, 0, 1))), 0);
    VORNTolmCurveImporter importer(&source, source.curve(def), Ko_EdgeTag::of(edge), true, Gk_Domain(3, 5, 1e-9), {},
                                   false);
    importer.CreateCurve();
    EXPECT_TRUE(importer.GetCurve()->periodic());
    EXPECT_FALSE(edge->geometry()->equation()->periodic());
}

TEST_F(SplineCurveImporterTest, AnExactCurveIsNotCutToItsEdge) {
    VORNBSplineDef3D const def = sourceSpline("clamped cubic");
    Gk_Domain const domain(1, 3, 1e-9);
    auto const at = [&](double t) { return QEBposition(Ko_Pt3(evaluate(def, t))); };
    Ko_OptionDoc::CreateIntCurve->SetValue(true);
    for (bool const exact : {false, true}) {
        Ko_OptionDoc::CreateExactCurve->SetValue(exact);
        EDGE* const edge = bareEdge(at(1), at(3));
        new FACE(detail::make_loop({{edge, 0}}), nullptr, make_surface(plane()), 0);
        VORNTolmCurveImporter(&source, source.curve(def), Ko_EdgeTag::of(edge), true, domain, {}, false).CreateCurve();
        expectAlong(edge, domain, at);
        // expectAlong has found the edge the same on both roads; only the curve beneath shows the
        // difference. The definition runs from 0 to 4: the exact road keeps the end 4, the other
        // cuts at 3.
        EXPECT_NEAR(edge->geometry()->equation()->param_range().high(), exact ? 4 : 3, 1e-9);
    }
}

TEST_F(SplineCurveImporterTest, OnlyAnEdgeAcrossTheSeamAsksForAPeriodicCurve) {
    VORNBSplineDef3D const bent = bentAtItsSeam();
    // tried is what FixIntcurvePeriodicity returns, changed what it reports through its argument.
    // The bent curve runs from 0 to 4, and going beyond an end by 0.009 doesn't count while 0.011
    // does. A curve may be tried and still stay as it is, when its seam would have to be bent
    // visibly or has a corner.
    struct Row {
        char const* name;
        VORNBSplineDef3D def;
        double low, high;
        bool tried, changed, periodic;
    } const rows[] = {{"whole curve", bent, 0, 4, false, false, false},
                      {"hardly beyond its end", bent, 1, 4.009, false, false, false},
                      {"beyond its end", bent, 1, 4.011, true, true, true},
                      {"before its start", bent, -0.011, 3, true, true, true},
                      {"visibly bent", bentAtItsSeam(1), 1, 4.011, true, false, false},
                      {"across a corner", sourceSpline("closed, with a corner"), -1, 1, true, false, false},
                      {"periodic already", sourceSpline("periodic"), -1, 1, false, false, true},
                      {"open", sourceSpline("clamped cubic"), -1, 1, false, false, false}};
    for (Row const& row : rows) {
        SCOPED_TRACE(row.name);
        VORNTolmCurveImporter importer(&source, source.curve(row.def), Ko_EdgeTag::of(bareEdge({0, 0, 0}, {1, 0, 0})),
                                       true, Gk_Domain(row.low, row.high, 1e-9), {}, false);
        VORNBSplineDef3D def = row.def;
        // This makes the curve that the next call looks at. It takes def by reference, so row.def
        // is copied first.
        importer.CreateFromBSplineDef(def);
        // Starts as the opposite of what is wanted, so a call that leaves it unset fails the test.
        bool changed = !row.changed;
        EXPECT_EQ(importer.FixIntcurvePeriodicity(changed), row.tried);
        EXPECT_EQ(changed, row.changed);
        EXPECT_EQ(importer.GetCurve()->periodic(), row.periodic);
    }
}

// Its ends miss each other by so little that the source takes it for closed, and the kernel doesn't.
TEST_F(SplineCurveImporterTest, AnAlmostClosedCurveIsClosedWhenItsEdgeNeedsThat) {
    VORNBSplineDef3D def = sourceSpline("closed, with a corner");
    def.controlPoints().back() = VORNWeightPoint3D({5e-5, 0, 0}, 1.0);
    for (bool const sense : {true, false}) {
        Gk_Domain const own(2, 3.8, 1e-9), domain = sense ? own : -own;
        auto const at = [&](double t) {
            return QEBposition(Ko_Pt3(evaluate(def, def.domain().principalParam(sense ? t : -t))));
        };
        EDGE* const edge = bareEdge(at(domain.low()), at(domain.high()));
        VORNTolmCurveImporter importer(&source, source.curve(def), Ko_EdgeTag::of(edge), sense, domain, {}, false);
        importer.CreateCurve();
        // Points are paired by the parameter itself here, so the edge must keep the numbers of its
        // domain. The tolerance of 1e-4 leaves room for the gap of 5e-5 that closing has to
        // bridge.
        for (int i = 0; i <= 10; ++i)
            EXPECT_LE(edge->position_at(domain.locate(i / 10.0)).distance_to_point(at(domain.locate(i / 10.0))), 1e-4)
                << i;
    }
}

TEST_F(SplineCurveImporterTest, ClosedCurvesArePeriodicWhereTheirSeamIsSmooth) {
    auto const formOf = [&](VORNBSplineDef3D const& def) {
        VORNTolmCurveImporter importer(&source, source.curve(def), {}, QEBresfit, {}, false, false);
        importer.CreateCurve();
        bs3_curve_def const* const shape = dynamic_cast<intcurve&>(*importer.GetCurve()).cur();
        // Periodic is asked first, since a periodic curve is closed too.
        return bs3_curve_periodic(shape) ? bs_periodic : bs3_curve_closed(shape) ? bs_closed : bs_open;
    };
    EXPECT_EQ(formOf(sourceSpline("periodic")), bs_periodic);
    EXPECT_EQ(formOf(sourceSpline("rational circle")), bs_periodic);
    EXPECT_EQ(formOf(sourceSpline("closed, with a corner")), bs_closed);
    EXPECT_EQ(formOf(sourceSpline("clamped cubic")), bs_open);
    VORNBSplineDef3D const unsaid = sourceSpline("closed, with a corner"); // the source calls it open
    EXPECT_EQ(formOf({unsaid.knots(), unsaid.controlPoints(), false}), bs_closed);
}

TEST_F(SplineCurveImporterTest, ASecondConstructionKeepsTheParameters) {
    VORNIdentifier const id = source.curve(sourceSpline("clamped cubic"), 2, 1);
    VORNTolmCurveImporter importer(&source, id, {}, QEBresfit, slantingMorph(3), false, false);
    importer.apply(Gk_LinMap(2, 1), true);
    VORNBSplineDef3D def = sourceSpline("clamped cubic");
    // The first pass hands def on to the second, and both must give the same curve. The map takes
    // t to 2t + 1, so -0.5 to 1.5 covers the definition's 0 to 4; afterwards it has to be back at
    // scale 1 and shift 0, or the second pass would apply it again.
    for (int pass : {1, 2}) {
        importer.CreateFromBSplineDef(def);
        EXPECT_EQ(importer.getMap().scale, 1) << pass;
        EXPECT_EQ(importer.getMap().shift, 0) << pass;
        expectCurve(*importer.GetCurve(), source, id, slantingMorph(3), -0.5, 1.5);
    }
}

// Sources string curves together, each with all the knots and poles of its own.
TEST_F(SplineCurveImporterTest, WhereTwoCurvesMeetOnePoleIsEnough) {
    // At degree 1 a double knot at 1 keeps the two halves separate: (4, 0, 0) is stored as the end
    // of one and as the start of the other. Four poles become three once the pair is merged.
    double const poles[] = {0, 0, 0, 4, 0, 0, 4, 0, 0, 4, 5, 0}, knots[] = {0, 1, 2};
    int const multiplicities[] = {2, 2, 2};
    VORNIdentifier const id = source.curve({1, 4, poles, 3, knots, multiplicities, nullptr, false});
    VORNTolmCurveImporter importer(&source, id, {}, QEBresfit, {}, false, false);
    importer.CreateCurve();
    expectCurve(*importer.GetCurve(), source, id, {}, 0, 2);
    EXPECT_EQ(dynamic_cast<intcurve&>(*importer.GetCurve()).cur()->get_cur()->count(), 3);
}

TEST_F(SplineCurveImporterTest, KinksStayOnRequestAndSlightOnesUnlessAllMustGo) {
    Ko_OptionDoc::CheckAndFixG13dCrv->SetValue(true);
    struct {
        double tolerance;
        bool skip, always;
        int kinks;
    } const rows[] = {
        {0.001, false, false, 0}, {0.001, true, false, 1}, {0.01, false, false, 1}, {0.01, false, true, 0}};
    // The lifted pole makes a kink that lies between the two tolerances. With 0.01 it counts as
    // slight and stays, unless always is set; with 0.001 it is removed, unless skip is set.
    for (auto const& row : rows) {
        SCOPED_TRACE(&row - rows);
        VORNBSplineDef3D bent = sourceSpline("rational half circle");
        bent.controlPoint(3) = VORNWeightPoint3D({-3, 3, 0.01}, std::sqrt(0.5));
        Ko_OptionDoc::LinearityTolforG1->SetValue(row.tolerance);
        Ko_OptionDoc::MakeG13dCrvAlways->SetValue(row.always);
        VORNTolmCurveImporter importer(&source, source.curve(bent), {}, QEBresfit, {}, row.skip, false);
        importer.CreateCurve();
        int kinks = 0;
        importer.GetCurve()->discontinuities(kinks, 1);
        EXPECT_EQ(kinks, row.kinks);
    }
}

// A loop between long ends goes on request. Of a ring whose ends cross, the ring is meant, and what an edge doesn't use
// may cross as it likes.
TEST_F(SplineCurveImporterTest, LoopsGoOnRequest) {
    struct {
        char const* name;
        double ends; // how far they go on beside the loop
        Gk_Domain used;
        bool goes;
    } const rows[] = {{"long ends", 60, {}, true},
                      {"short ends", 0, {}, false},
                      {"only one end used", 60, Gk_Domain(0, 0.5, 1e-9), false}};
    for (auto const& row : rows) {
        // With ends of 60 the polygon comes from x = -60, turns round over (5, 12) and leaves to x
        // = 70, crossing its own way in. With 0 the outer legs only span x = 0 to 10, the foot of
        // the ring itself.
        double const poles[] = {-row.ends, 0, 0, 10, 0, 0, 14, 8, 0, 5, 12, 0, -4, 8, 0, 0, 0, 0, 10 + row.ends, -1, 0};
        double const knots[] = {0, 1, 2, 3, 4};
        int const multiplicities[] = {4, 1, 1, 1, 4};
        VORNBSplineDef3D const looped(3, 7, poles, 5, knots, multiplicities, nullptr, false);
        for (bool const fix : {false, true}) {
            SCOPED_TRACE(row.name);
            Ko_OptionDoc::FixCrvSelfIntxn->SetValue(fix);
            VORNTolmCurveImporter importer(&source, source.curve(looped), row.used, QEBresfit, {}, false, false);
            importer.CreateCurve();
            bs3_curve_def* const made = dynamic_cast<intcurve&>(*importer.GetCurve()).cur();
            // The check gives a value other than 0 when it finds no crossing. The range stays 0 to
            // 4 whether the loop goes or not, even when only 0 to 0.5 is used.
            EXPECT_EQ(check_bs3_curve_self_intersections(made) != 0, fix && row.goes);
            EXPECT_TRUE(bs3_curve_range(made) == QEBinterval(0, 4));
        }
    }
}

// A corner may be written as poles that coincide: the curve halts there, and is no loop.
TEST_F(SplineCurveImporterTest, CornersOfCoincidentPolesStay) {
    Ko_OptionDoc::FixCrvSelfIntxn->SetValue(true);
    // Three poles at (6, 0, 0), as many as the degree, make the cubic pass through that point, at
    // the knot 2. The count of 7 below shows that none of them was merged or cut away.
    double const poles[] = {0, 0, 0, 3, 0, 0, 6, 0, 0, 6, 0, 0, 6, 0, 0, 6, 3, 0, 6, 6, 0}, knots[] = {0, 1, 2, 3, 4};
    int const multiplicities[] = {4, 1, 1, 1, 4};
    VORNBSplineDef3D const cornered(3, 7, poles, 5, knots, multiplicities, nullptr, false);
    VORNTolmCurveImporter importer(&source, source.curve(cornered), {}, QEBresfit, {}, false, false);
    importer.CreateCurve();
    EXPECT_TRUE(importer.GetCurve()->test_point_tol({6, 0, 0}, 1e-9));
    EXPECT_EQ(dynamic_cast<intcurve&>(*importer.GetCurve()).cur()->get_cur()->count(), 7);
}

BODY* makeSplineCube() {
    BODY* const cube = make_cube();
    // Plane faces need no parameter curves; as splines they have them, which the next test relies
    // on.
    convert_to_spline(cube);
    return cube;
}

// Both sides of a scar belong to one loop.
TEST_F(SplineCurveImporterTest, OnlyScarsGetNewParameterCurvesOnRequest) {
    for (bool const wanted : {false, true})
        for (auto const make : {make_ring, make_patch, makeSplineCube}) {
            Ko_OptionDoc::OverridePCurvesOnScarEdges->SetValue(wanted);
            COEDGE* const coedge = first_face(make())->loop()->start();
            PCURVE* const own = coedge->geometry();
            // Without an old parameter curve the comparison of pointers below would say nothing.
            // Of the three bodies, the ring is the one whose edge here has both coedges in one
            // loop.
            ASSERT_NE(own, nullptr);
            settleAlone(coedge->edge(), rangeOnCurve(coedge->edge()));
            EXPECT_EQ(coedge->geometry() != own, wanted && make == make_ring);
            expectOnFace(coedge);
        }
}

TEST_F(SplineCurveImporterTest, CoincidentPolesArePulledApartOnRequest) {
    for (bool const fix : {false, true})
        for (double const scale : {1.0, 1000.0}) {
            Ko_OptionDoc::FixCntrlPtCoincidence->SetValue(fix);
            VORNBSplineDef3D def = sourceSpline("clamped cubic");
            def.controlPoint(2) = def.controlPoint(1);
            VORNIdentifier const id = source.curve(def);
            VORNTolmCurveImporter importer(&source, id, {}, QEBresfit, VORNMorph3D(scale), false, false);
            importer.CreateCurve();
            EXPECT_EQ(hasCoincidentPoles(dynamic_cast<intcurve&>(*importer.GetCurve()).cur(), importer.GetCurve()),
                      !fix);
            // The poles move so little that the curve stays within 1e-5 of the source, even when
            // it is enlarged 1000 times.
            expectCurve(*importer.GetCurve(), source, id, VORNMorph3D(scale), 0, 4, 1e-5);
        }
}

TEST_F(SplineCurveImporterTest, HostileNumbersMakeNoCurveOrASoundOne) {
    auto const row = [&](char const* name, std::function<void(VORNBSplineDef3D&)> const& spoil) {
        for (bool const periodic : {false, true}) {
            SCOPED_TRACE(std::string(name) + (periodic ? ", periodic" : ""));
            VORNBSplineDef3D def = sourceSpline(periodic ? "periodic" : "clamped cubic");
            spoil(def);
            VORNIdentifier const id = source.curve(def);
            for (bool const onEdge : {false, true}) {
                EDGE* const edge = onEdge ? bareEdge({0, 0, 0}, {12, 1, 1}) : nullptr;
                VORNTolmCurveImporter importer(&source, id, Ko_EdgeTag::of(edge), true, Gk_Domain(0, 4, 1e-9), {},
                                               false);
                // Bad numbers are no error of the call: it returns VORN_S_OK, and a missing curve
                // shows in GetCurve().
                EXPECT_EQ(importer.CreateCurve(), VORN_S_OK);
                EXPECT_EQ(source.arraysOut(), 0);
                if (!importer.GetCurve()) continue;
                QEBinterval const range = importer.GetCurve()->param_range();
                QEBposition const middle = importer.GetCurve()->eval_position(range.mid_pt());
                // One sum is enough: a NaN or an infinite term keeps the whole sum from being
                // finite.
                EXPECT_TRUE(std::isfinite(range.length() + middle.x + middle.y + middle.z));
            }
        }
    };
    auto const rebuilt = [](VORNBSplineDef3D& def, int degree, std::vector<Gk_BreakPt> const& knots) {
        def = VORNBSplineDef3D(Gk_Partition(degree, knots), def.controlPoints(), def.isPeriodic());
    };
    row("no poles", [](VORNBSplineDef3D& def) { def.controlPoints().clear(); });
    row("one pole", [](VORNBSplineDef3D& def) { def.controlPoints().resize(1); });
    row("too few poles", [](VORNBSplineDef3D& def) { def.controlPoints().resize(3); });
    row("too many poles", [](VORNBSplineDef3D& def) { def.controlPoints().resize(100); });
    row("all poles in one", [](VORNBSplineDef3D& def) {
        for (auto& pole : def.controlPoints()) pole = def.controlPoint(0);
    });
    for (double const bad : {nan, infinite, 1e300})
        row("pole far out", [=](VORNBSplineDef3D& def) { def.controlPoint(2) = VORNWeightPoint3D({0, bad, 0}, 1); });
    for (double const bad : {0.0, -1.0, nan, infinite})
        row("odd weight", [=](VORNBSplineDef3D& def) { def.controlPoint(2) = VORNWeightPoint3D({0, 1, 0}, bad); });
    row("no knots", [&](VORNBSplineDef3D& def) { rebuilt(def, 3, {}); });
    row("one knot", [&](VORNBSplineDef3D& def) { rebuilt(def, 3, {{0, 10}}); });
    row("falling knots", [&](VORNBSplineDef3D& def) { rebuilt(def, 3, {{4, 4}, {2, 1}, {1, 1}, {0, 4}}); });
    row("knot without a number", [&](VORNBSplineDef3D& def) { rebuilt(def, 3, {{0, 4}, {nan, 2}, {4, 4}}); });
    row("endless knot", [&](VORNBSplineDef3D& def) { rebuilt(def, 3, {{0, 4}, {1, 2}, {infinite, 4}}); });
    // Multiplicities of 4 at the ends belong to degree 3, so each of these degrees contradicts its
    // knots.
    for (int const degree : {-1, 0, 1, 5, 1000000})
        row("other degree", [&](VORNBSplineDef3D& def) { rebuilt(def, degree, {{0, 4}, {1, 1}, {2, 1}, {4, 4}}); });
}

// One kernel step fails, or the user cancels it. Later ones only fit the edge, and leave it with the curve that it has.
TEST_F(SplineCurveImporterTest, ABrokenStepNeitherKeepsArraysNorHidesThatTheCurveIsLost) {
    struct Cancelled {};
    auto const run = [&](bool exact) {
        Ko_OptionDoc::CreateExactCurve->SetValue(exact);
        RingEdge const ring(true);
        VORNTolmCurveImporter importer(&source, source.curve(ring.def), Ko_EdgeTag::of(ring.edge), true, ring.domain,
                                       {}, false);
        // Set beforehand, so that a Cancelled that leaves CreateBSpline counts like an abort that
        // the importer returns itself.
        QEBIResult result = VORN_E_ABORT;
        try {
            result = importer.CreateBSpline();
        } catch (Cancelled const&) {
        }
        EXPECT_EQ(source.arraysOut(), 0);
        // Apart from an abort, success has to be reported exactly when the edge has its curve.
        EXPECT_TRUE(result == VORN_E_ABORT || (result == VORN_S_OK) == (ring.edge->geometry() != nullptr));
        return result;
    };
    for (bool const exact : {false, true}) {
        int const before = plan.calls("API");
        EXPECT_EQ(run(exact), VORN_S_OK);
        // A run without failures counts the kernel steps of this road, so that each of them can be
        // broken in turn; with no steps the loop below would test nothing.
        int const steps = plan.calls("API") - before;
        ASSERT_GT(steps, 0);
        for (int nth = 1; nth <= steps; ++nth) {
            SCOPED_TRACE(testing::Message() << "step " << nth << (exact ? ", exact" : ""));
            plan.fail("API", 1, nth);
            // The result isn't compared here, as a late failure may still leave a curve. What has
            // to hold either way is checked inside run.
            run(exact);
            plan.act(
                "API", [] { throw Cancelled(); }, nth);
            EXPECT_EQ(run(exact), VORN_E_ABORT);
        }
    }
}

} // namespace
