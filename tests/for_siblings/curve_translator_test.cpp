/*
 * Checks that curve definitions of the framework become kernel curves which give the same points
 * at the same parameters. Ko_CurveTranslator only makes the curve, while Ko_CurveCreator also lays
 * it on an edge. A definition reaches them either through traverse on a source curve or straight
 * through doCallback, with setMap called beforehand where the parameters differ. Both work under a
 * morph that moves and scales space. The fixtures share global options and the error reports, so a
 * test that provokes reports must clear them before it ends.
 */
#include <gtest/gtest.h>

#include <memory>
#include <vector>

#include "for_siblings/ko_curvexltr.h"
#include "foundation/conversions.h"
#include "model/ko_curve.h"
#include "model/ko_curvetag.h"
#include "model/ko_edgetag.h"
#include "model/walks.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/runtime/numbers.h"
#include "tests/geometry_import/imported.h"
#include "tests/geometry_import/kernel_splines.h"
#include "tests/support/default_options.h"
#include "tests/support/sample_bodies.h"

namespace {

// The greatest distance over the domain.
template <class Distance>
double farthest(Gk_Domain const& domain, Distance distance) {
    double worst = 0;
    // 21 samples, both ends included. A deviation that falls between two of them isn't seen.
    for (int i = 0; i <= 20; ++i) {
        double const off = distance(domain.locate(i / 20.0));
        if (!(off <= worst)) worst = off;
    }
    return worst;
}

using Shape = std::unique_ptr<curve>;

// The framework's view of a kernel curve that is counted by map(t).
VORNCurve3DHandle sourceOf(curve const& shape, Gk_LinMap const& map) {
    // The map leads from the parameter of the source to that of the shape: with scale 2 and shift
    // 3, the source at 1 is the shape at 5.
    return VORNCurve3D::Create(new Ko_BaseCurve(Ko_CurveTag::of(make_curve(shape)), Ko_Domain(shape.param_range())),
                               &map);
}

// The domain comes by value, so the caller's own stays as it is.
Gk_Domain through(Gk_Domain domain, Gk_LinMap const& map) {
    domain.apply(map);
    return domain;
}

Shape spline(int degree, std::vector<QEBposition> const& points, std::vector<double> const& knots,
             std::vector<double> const& weights = {}, int form = bs_open) {
    // The intcurve takes over the released spline. Knots are listed with their repeats, so there
    // must be poles + degree + 1 of them: the cubic below has 4 poles and 8 knots.
    return std::make_unique<intcurve>(kernelSpline(degree, form, points, knots, weights).release(), QEBresabs);
}

// The last pole may miss the first by a little.
Shape ring(double gap = 0) {
    // The poles next to the ends, (0, 5, 0) and (0, -5, 0), lie opposite each other about the
    // start, and the first and last knot spans are both 5 long. So direction and speed carry on
    // across the seam.
    return spline(3, {{0, 0, 0}, {0, 5, 0}, {15, 20, 5}, {30, 0, 10}, {15, -20, 5}, {0, -5, 0}, {gap, 0, 0}},
                  {0, 0, 0, 0, 5, 10, 20, 25, 25, 25, 25}, {}, gap == 0 ? bs_periodic : bs_open);
}

class CurveTranslatorTest : public DefaultOptionsTest {
protected:
    // Reports are global. Clearing them here keeps those of earlier tests out, and the destructor
    // then fails any test that leaves one behind, even if its own checks passed.
    CurveTranslatorTest() { Gk_ErrMgr::ClearReports(); }
    ~CurveTranslatorTest() override { EXPECT_EQ(Gk_ErrMgr::GetReportCount(), 0); }
};

TEST_F(CurveTranslatorTest, CurvesFollowTheirSourceAtItsParameters) {
    // The shapes differ in how they are counted: the line has a scale of 2, the polyline starts at
    // knot 2 instead of 0, and the rational spline is a quarter circle that depends on its
    // weights.
    struct {
        char const* name;
        Shape shape;
    } const cases[] = {
        {"line", std::make_unique<straight>(QEBposition(1, 2, 3), QEBunit_vector(1, 2, 2), 2.0)},
        {"circle", std::make_unique<ellipse>(QEBposition(1, 2, 3), QEBunit_vector(1, 2, 2), QEBvector(2, -1, 0), 1)},
        {"ellipse", std::make_unique<ellipse>(QEBposition(1, 2, 3), QEBunit_vector(1, 2, 2), QEBvector(2, -1, 0), 0.4)},
        {"cubic", spline(3, {{0, 0, 0}, {1, 2, 3}, {5, 1, 0}, {6, -2, 1}}, {0, 0, 0, 0, 1, 1, 1, 1})},
        {"rational", spline(2, {{1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, {0, 0, 0, 1, 1, 1}, {1, std::sqrt(0.5), 1})},
        {"polyline", spline(1, {{0, 0, 0}, {1, 2, 3}}, {2, 2, 5, 5})},
        {"periodic", ring()},
    };
    for (auto const& c : cases)
        for (VORNMorph3D const& morph : {slantingMorph(), slantingMorph(25.4), slantingMorph(0.5, true)})
            for (Gk_LinMap const& map : {Gk_LinMap(), Gk_LinMap(2, 3), Gk_LinMap(-0.5, 0.25)}) {
                if (is_ellipse(c.shape.get()) && !map.isUnit) continue; // counted by its angle
                SCOPED_TRACE(testing::Message() << c.name << ", scale " << map.scale);
                VORNCurve3DHandle const source = sourceOf(*c.shape, map);
                // A line has no ends of its own, so it gets a stretch to be compared on.
                Gk_Domain const own = c.shape->param_range().is_finite() ? Ko_Domain(c.shape->param_range())
                                                                         : Gk_Domain(-3, 4, Gk_Def::FuzzKnot);
                // The translator wants the domain in the source's parameter, so the shape's own
                // goes back through the map. With scale 2 and shift 3, 0..1 becomes -1.5..-1.
                Gk_Domain const domain = through(own, map.inverse());
                Ko_CurveTranslator translator(domain, QEBresfit, morph, false);
                source->traverse(&translator);
                ASSERT_TRUE(translator.m_curve);
                VORNBaseCurve3DHandle const handed = translator.getData();
                // Two results are held against the moved source point, the kernel curve and the
                // handle from getData, and the worse one counts.
                auto const off = [&](double t) {
                    VORNPoint3D const want = moved(source->eval(t), morph);
                    return std::max((Ko_Pt3(translator.m_curve->eval_position(t)) - want).Length(),
                                    (handed->eval(t, nullptr) - want).Length());
                };
                EXPECT_LT(farthest(domain, off), 1e-9);
            }
}

TEST_F(CurveTranslatorTest, LinesTakeUpTheMap) {
    Ko_CurveTranslator translator({}, QEBresfit, {}, false);
    translator.setMap({2, 3}); // from the definition's parameter to the curve's
    translator.doCallback(VORNLineDef3D({1, 2, 3}, {0, 0, 2}));
    auto const& line = static_cast<straight const&>(*translator.m_curve);
    // The definition is (1, 2, 3) + s * (0, 0, 2) with t = 2s + 3. Put in terms of t this is (1,
    // 2, 0) + t * (0, 0, 1), so the root slides down to z = 0 and the scale becomes 1.
    EXPECT_EQ((line.root - QEBposition(1, 2, 0)).len(), 0);
    EXPECT_EQ(line.scale, 1);
}

TEST_F(CurveTranslatorTest, EllipsesKeepTheirAngleAndTheMapIsReported) {
    Ko_CurveTranslator translator({}, QEBresfit, {}, false);
    translator.setMap({2, 3});
    translator.doCallback(VORNEllipseDef3D({1, 2, 3}, {2, 0, 0}, {0, 1, 0}));
    ASSERT_TRUE(translator.m_curve);
    // The curve still starts at its major axis, (1 + 2, 2, 3), as if there were no map. Whoever
    // uses it has to apply getMap() himself, which takes 1 to 2 * 1 + 3 = 5.
    EXPECT_EQ((translator.m_curve->eval_position(0) - QEBposition(3, 2, 3)).len(), 0);
    EXPECT_EQ(translator.getMap().apply(1), 5);
    ASSERT_EQ(Gk_ErrMgr::GetReportCount(), 1);
    EXPECT_EQ(Gk_ErrMgr::GetReports()[0].line, 107);
    // The report was expected, but the destructor of the fixture would count it as a failure.
    Gk_ErrMgr::ClearReports();
}

TEST_F(CurveTranslatorTest, DefinitionsWithoutACurveGiveNone) {
    double const nan = std::nan("");
    Ko_CurveTranslator translator({}, QEBresfit, {}, false);
    // One translator serves the whole test and begins with a line that works, so the first refusal
    // also shows that a former curve is dropped and not handed out again. None of these refusals
    // may leave a report.
    translator.doCallback(VORNLineDef3D({1, 2, 3}, {0, 0, 2}));
    EXPECT_TRUE(translator.m_curve);
    for (VORNPoint3D const& direction : {VORNPoint3D(0, 0, 0), VORNPoint3D(nan, 0, 0)}) {
        translator.doCallback(VORNLineDef3D({1, 2, 3}, direction));
        EXPECT_FALSE(translator.m_curve);
        translator.doCallback(VORNEllipseDef3D({1, 2, 3}, direction, {0, 1, 0}));
        EXPECT_FALSE(translator.m_curve);
    }
    double const pole[] = {1, 2, 3}, knots[] = {0, 1};
    int const multiplicities[] = {1, 1};
    // Degree 0 with no pole or a single one. The arrays are valid all the same, so that only the
    // numbers are at fault.
    for (int const count : {0, 1}) {
        translator.doCallback(VORNBSCurveDef3D({0, count, pole, 2, knots, multiplicities, nullptr, false}));
        EXPECT_FALSE(translator.m_curve || translator.getData().IsValid());
    }
}

TEST_F(CurveTranslatorTest, CoincidentPolesMoveApartAndTheParametersStay) {
    // The second and third poles are both (4, 0, 0). The multiplicities 4 + 1 + 4 give the 9 knots
    // that 5 poles of degree 3 need.
    double const poles[] = {0, 0, 0, 4, 0, 0, 4, 0, 0, 8, 0, 0, 9, 5, 0}, knots[] = {0, 1, 2};
    int const multiplicities[] = {4, 1, 4};
    VORNBSplineDef3D const spline(3, 5, poles, 3, knots, multiplicities, nullptr, false);
    for (bool const isWanted : {false, true}) {
        // Set before the translator is made, and tried both ways: without the option the two poles
        // must stay exactly together.
        Ko_OptionDoc::FixCntrlPtCoincidence->SetValue(isWanted);
        Ko_CurveTranslator translator({}, QEBresfit, {}, false);
        translator.setMap({2, 3});
        translator.doCallback(VORNBSCurveDef3D(spline));
        ASSERT_TRUE(translator.m_curve);
        bs_curve_data const& made = *translator.m_bs3->get_cur();
        EXPECT_EQ((made.point(1) - made.point(2)).len() > 0, isWanted);
        // The knots run from 0 to 2, and 2s + 3 takes them to 3..7, whether or not the poles were
        // moved.
        EXPECT_TRUE(translator.m_curve->param_range() == QEBinterval(3, 7));
    }
}

class CurveCreatorTest : public CurveTranslatorTest {
protected:
    CurveCreatorTest() { Ko_OptionDoc::CreateIntCurve->SetValue(true); }
};

void expectOnEdge(EDGE const* edge, VORNCurve3D const& source, Gk_Domain const& domain, VORNMorph3D const& morph) {
    // An ASSERT in a helper leaves only the helper, so the calling test goes on with its next
    // edge.
    ASSERT_TRUE(edge->geometry());
    double const tolerance = 1e-6;
    double const period = edge->geometry()->equation()->param_period(); // a whole turn makes no difference
    // The remainder to the nearest multiple of the period lets an edge start a whole turn off: a
    // shift of one period counts as 0. The length is checked separately, so a wrong extent still
    // shows.
    double const shift = edge->start_param() - domain.low();
    EXPECT_LT(std::fabs(period > 0 ? std::remainder(shift, period) : shift), tolerance);
    EXPECT_NEAR(edge->end_param() - edge->start_param(), domain.length(), tolerance);
    auto const offSource = [&](double t) {
        return (Ko_Pt3(edge->position_at(t)) - moved(source.eval(t), morph)).Length();
    };
    EXPECT_LT(farthest(domain, offSource), tolerance);
    // Goes round the coedges that share this edge and checks the parameter curve of those that
    // have one.
    for (COEDGE const* coedge : linked(edge->coedge(), &COEDGE::partner)) {
        if (!coedge->geometry()) continue;
        pcurve const trace = coedge->geometry()->equation();
        surface const& face = *coedge->loop()->face()->geometry()->equation();
        auto const offFace = [&](double t) {
            // Where the coedge runs against the edge its parameter curve is counted backwards, so
            // the point for t lies at -t.
            return (face.eval_position(trace.eval(coedge->sense() ? -t : t)) - edge->position_at(t)).len();
        };
        EXPECT_LT(farthest(domain, offFace), QEBresfit);
    }
}

// Each edge loses its curve and gets it back from the same edge of a twin, which stands elsewhere. The source curve
// runs with the edge, but its base may run against it: the edge then ends up reversed.
TEST_F(CurveCreatorTest, EdgesOfSolidsGetTheirCurvesBack) {
    int reversed = 0;
    for (sample_body const& sample : sample_bodies())
        for (VORNMorph3D const& morph : {VORNMorph3D(), slantingMorph(25.4), slantingMorph(0.5, true)})
            for (Gk_LinMap const& map : {Gk_LinMap(), Gk_LinMap(2, 3), Gk_LinMap(-1, 0), Gk_LinMap(-0.5, 0.25)}) {
                BODY *const twin = sample.make(), *const body = sample.make();
                // Both bodies come from the same maker, and the test relies on their edges being
                // listed in the same order: to[i] has to be the twin of from[i].
                ENTITY_LIST const from = found(api_get_edges, twin), to = found(api_get_edges, body);
                // Only `body` is moved. The twin stays put as the source, and the creator has to
                // bridge the difference with the morph.
                ASSERT_TRUE(api_apply_transf(body, Ko_Morph(morph)).ok() && api_flatten_body(body).ok());
                for (int i = 0; i < from.count(); ++i) {
                    EDGE const* const original = static_cast<EDGE*>(from[i]);
                    EDGE* const edge = static_cast<EDGE*>(to[i]);
                    if (!original->geometry() || original->tolerance() > 0) continue; // that one lies beside its faces
                    // A copy, because it may be negated below while the twin must keep its curve.
                    Shape const base(original->geometry()->equation()->copy_curve());
                    if (is_ellipse(base.get()) && !map.isUnit) continue;
                    SCOPED_TRACE(testing::Message() << sample.name << ", edge " << i << ", scale " << map.scale
                                                    << ", morph " << morph.scaleFactor());
                    // Afterwards the base runs with the edge if the map keeps the direction and
                    // against it if the map reverses. Either way the mapped source runs with the
                    // edge. If the sense is 1 and the map reverses, the two already cancel and
                    // nothing is negated.
                    if (map.isReversed != (original->sense() == 1)) base->negate();
                    VORNCurve3DHandle const source = sourceOf(*base, map);
                    Gk_Domain const onBase = Ko_Domain(original->param_range());
                    // On a base that runs backwards the range changes its sign first. With scale
                    // -0.5 and shift 0.25, 0..2 becomes -2..0 and then 0.5..4.5, which is twice as
                    // long, as the scale demands.
                    Gk_Domain const domain = through(map.isReversed ? -onBase : onBase, map.inverse());

                    // Wipes what the old curve left on the edge, so that the sense and range found
                    // later can only come from the creator.
                    edge->set_sense(0);
                    edge->set_geometry(nullptr);
                    edge->set_param_range(NULL_REF);
                    Ko_CurveCreator creator(Ko_EdgeTag::of(edge), domain, morph, false);
                    source->traverse(&creator);
                    EXPECT_EQ(edge->sense() == 1, map.isReversed);
                    reversed += edge->sense();
                    expectOnEdge(edge, *source, domain, morph);
                }
            }
    // Many edges are skipped above, so this makes sure that the reversed case has really been met
    // often enough.
    EXPECT_GT(reversed, 50);
}

// Two flat faces that are B-spline surfaces: those have parameter curves.
TEST_F(CurveCreatorTest, ASplineBetweenTwoFacesKnowsBoth) {
    BODY* const body = make_cube();
    convert_to_spline(body);
    EDGE* const edge = first_face(body)->loop()->start()->edge();
    QEBposition const ends[] = {edge->start_position(), edge->end_position()};
    // A spline of degree 1 from the start of the edge to its end, so it runs with the edge and
    // fits the sense of 0 set below.
    double const poles[] = {ends[0].x, ends[0].y, ends[0].z, ends[1].x, ends[1].y, ends[1].z}, knots[] = {0, 1};
    int const multiplicities[] = {2, 2};
    // Takes the parameter curves away, so that those found at the end must have been made by the
    // creator.
    for (COEDGE* coedge : linked(edge->coedge(), &COEDGE::partner)) coedge->set_geometry(nullptr);
    edge->set_sense(0);
    Ko_CurveCreator creator(Ko_EdgeTag::of(edge), {0, 1, Gk_Def::FuzzKnot}, {}, false);
    creator.doCallback(VORNBSCurveDef3D({1, 2, poles, 2, knots, multiplicities, nullptr, false}));
    auto const& laid = static_cast<intcurve const&>(*edge->geometry()->equation());
    EXPECT_TRUE(laid.surf1() && laid.surf2() && laid.pcur1() && laid.pcur2());
    for (COEDGE* coedge : linked(edge->coedge(), &COEDGE::partner)) EXPECT_TRUE(coedge->geometry());
}

// A closed curve whose edge runs from beyond its middle over the seam. `side` pulls the arriving leg aside, which makes
// a corner there; `gap` keeps the ends apart.
struct SeamCase {
    char const* name;
    double side, gap;
    bool mayBePeriodic;
    // Has to cover what the case itself brings in: a gap of 5e-5 under 1e-4, or a corner pulled
    // 0.1 aside and then smoothed under 0.2.
    double tolerance;
};

TEST_F(CurveCreatorTest, EdgesMayRunAcrossTheSeam) {
    SeamCase const cases[] = {
        {"smooth", 0, 0, false, 1e-6},
        {"corner", 1, 0, false, 1e-6},
        {"corner, smoothed on request", 0.1, 0, true, 0.2},
        {"not quite closed", 0, 5e-5, false, 1e-4},
    };
    for (SeamCase const& c : cases)
        for (Gk_LinMap const& map : {Gk_LinMap(), Gk_LinMap(2, 3), Gk_LinMap(-1, 4)}) { // to the curve's parameter
            SCOPED_TRACE(testing::Message() << c.name << ", scale " << map.scale);
            Ko_OptionDoc::MakeBs3CrvPeriodic->SetValue(c.mayBePeriodic);
            double const poles[] = {0, 0, 0, 0, 5, 0, 15, 20, 5, 30, 0, 10, 15, -20, 5, c.side, -5, 0, c.gap, 0, 0};
            double const knots[] = {0, 5, 10, 20, 25};
            int const multiplicities[] = {4, 1, 1, 1, 4};
            VORNBSplineDef3D const spline(3, 7, poles, 5, knots, multiplicities, nullptr, true);
            // The spline is defined on 0..25 only, so a parameter past an end goes on from the
            // other: 30 is read at 5.
            auto const at = [&](double s) { return evaluate(spline, s > 25 ? s - 25 : s < 0 ? s + 25 : s); };

            // Covers 20..35 on the spline, which is the last knot span and, past the seam at 25,
            // the stretch up to 10. With scale 2 and shift 3 the edge counts this as 43..73, with
            // scale -1 and shift 4 as -31..-16.
            Gk_Domain const domain = through({20, 35, Gk_Def::FuzzKnot}, map);
            auto const source = [&](double t) { return at(map.inverse().apply(t)); };
            // The vertices are put where the source begins and ends in the edge's own direction.
            // With the reversing map that is 35 first and 20 last.
            EDGE* const edge =
                new EDGE(vertex_at(Ko_Pt3(source(domain.low()))), vertex_at(Ko_Pt3(source(domain.high()))), nullptr, 0);
            Ko_CurveCreator creator(Ko_EdgeTag::of(edge), domain, {}, false);
            creator.setMap(map);
            creator.doCallback(VORNBSCurveDef3D(spline));
            ASSERT_TRUE(edge->geometry());
            EXPECT_NEAR(edge->param_range().length(), domain.length(), c.tolerance);
            EXPECT_LT(farthest(domain, [&](double t) { return (Ko_Pt3(edge->position_at(t)) - source(t)).Length(); }),
                      c.tolerance);
        }
}

TEST_F(CurveCreatorTest, FarCirclesBecomeSplinesOnAnEdge) {
    // Chosen so that far * QEBresmch is twice QEBresabs: at this distance the relative resolution
    // is coarser than the absolute one.
    double const far = 2 * QEBresabs / QEBresmch;
    EDGE* const edge = new EDGE(vertex_at({far + 1, 0, 0}), vertex_at({far, 1, 0}), nullptr, 0);
    // The same circle with an edge and without. Only the edge calls for a spline; with a null edge
    // the creator must leave the curve as it is.
    for (EDGE* const each : {edge, static_cast<EDGE*>(nullptr)}) {
        Ko_CurveCreator creator(Ko_EdgeTag::of(each), {0, 1.5, Gk_Def::FuzzKnot}, {}, false);
        creator.doCallback(VORNEllipseDef3D({far, 0, 0}, {1, 0, 0}, {0, 1, 0}));
        EXPECT_EQ(is_intcurve(creator.m_curve.get()), each != nullptr);
    }
}

TEST_F(CurveCreatorTest, WithoutACurveTheEdgeKeepsItsOwn) {
    EDGE* const edge = line_between(vertex_at({0, 0, 0}), vertex_at({1, 0, 0}));
    CURVE* const before = edge->geometry();
    Ko_CurveCreator creator(Ko_EdgeTag::of(edge), {0, 1, Gk_Def::FuzzKnot}, {}, false);
    // A default definition holds no curve. The edge must then keep the very same CURVE object,
    // which is why pointers are compared.
    creator.doCallback(VORNLineDef3D());
    creator.doCallback(VORNBSCurveDef3D());
    EXPECT_EQ(edge->geometry(), before);
    // One vertex at both ends makes a closed edge. It had no curve before, and the failed
    // definition mustn't give it one.
    VERTEX* const vertex = vertex_at({0, 0, 0});
    EDGE* const closed = new EDGE(vertex, vertex, nullptr, 0);
    Ko_CurveCreator(Ko_EdgeTag::of(closed), {0, 1, Gk_Def::FuzzKnot}, {}, false).doCallback(VORNBSCurveDef3D());
    EXPECT_EQ(closed->geometry(), nullptr);
    // One report for each of the three refused definitions, also for the edge that had nothing to
    // lose.
    ASSERT_EQ(Gk_ErrMgr::GetReportCount(), 3);
    EXPECT_EQ(Gk_ErrMgr::GetReports()[0].line, 418);
    Gk_ErrMgr::ClearReports();
}

} // namespace
