/*
 * Runs single cleanup steps of Ko_PostProcessUtil on spline bodies and judges them by comparing
 * the text of the body before and after. Sound bodies must come out unchanged. A table of faults
 * then pairs each kind of damage with the steps that have to mend it, while the remaining steps
 * must leave the damaged body alone. The last tests cover closing curves before surfaces,
 * tightening a tolerant edge, and an edge that crosses the seam of its curve.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <span>

#include "cleanup/body_cleanup.h"
#include "model/ko_bodytag.h"
#include "platform/kernel/bspline/definitions.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tolerance.h"
#include "tests/support/body_variants.h"
#include "tests/support/real_parts.h"
#include "tests/support/soundness.h"
#include "tests/support/spline_bodies.h"
#include "tests/support/structure.h"

namespace {

// One cleanup call with the name shown when it fails. on() builds a new Ko_PostProcessUtil for
// each run, so nothing kept in that object passes from one step to the next.
struct Step {
    char const* name;
    std::function<void(Ko_PostProcessUtil&)> run;
    void on(BODY* body) const {
        Ko_PostProcessUtil cleanup(Ko_BodyTag::of(body));
        run(cleanup);
    }
};
Step const curveForms{"forms of curves", &Ko_PostProcessUtil::fixCurveForms};
Step const closing{"closing curves", &Ko_PostProcessUtil::MakeCurvesClosed};
Step const surfaceForms{"forms of surfaces", &Ko_PostProcessUtil::fixSurfaceForms};
Step const curvePoles{"control points of curves", &Ko_PostProcessUtil::fixCurveCntrlPntCoincidence};
Step const surfacePoles{"control points of surfaces", &Ko_PostProcessUtil::fixSurfCntrlPntCoincidence};
// A lambda, because this method needs an argument and so cannot be stored as a bare member pointer
// like the others.
Step const extension{"extension", [](Ko_PostProcessUtil& cleanup) { cleanup.extendSplineSurf(true); }};
Step const coedgeErrors{"coedge errors", &Ko_PostProcessUtil::removeCoedgeTolErrors};
// Steps are told apart by address, so faults must point to these same objects. A step missing here
// is not tested for leaving bodies alone.
std::vector<Step const*> const allSteps{&curveForms,   &closing,   &surfaceForms, &curvePoles,
                                        &surfacePoles, &extension, &coedgeErrors};

TEST(SplineFaults, SoundBodiesStayAsTheyAre) {
    // The text is taken once and the steps run in turn on the same body, so each must match the
    // original. A failed ASSERT leaves only this lambda, and the loops go on to the next body.
    auto const check = [](BODY* body) {
        std::string const before = text_of(body);
        for (Step const* const step : allSteps) {
            step->on(body);
            ASSERT_EQ(text_of(body), before) << step->name;
        }
    };
    forEachBody(sample_bodies(), check);
    for (sample_body const& sample : sample_bodies()) {
        SCOPED_TRACE(sample.name);
        check(ofSplines(sample.make()));
    }
    for (real_part const& part : real_parts())
        for (bool const splines : {false, true}) {
            SCOPED_TRACE(part.name);
            check(splines ? ofSplines(part.make()) : part.make());
        }
}

void moveVertex(BODY* body) {
    VERTEX* const vertex = static_cast<EDGE*>(edgesOf(body)[0])->start();
    // The ranges are read before the point moves and written back afterwards, so the edges keep
    // their old parameters and only the vertex is off, by about 3.7e-4.
    std::vector<std::pair<EDGE*, QEBinterval>> ranges;
    for (EDGE* const edge : detail::edges_at(vertex)) ranges.emplace_back(edge, edge->param_range());
    vertex->geometry()->set_coords(vertex->geometry()->coords() + QEBvector(2e-4, -1e-4, 3e-4));
    for (auto const& [edge, range] : ranges) edge->set_param_range(range);
}

struct Fault {
    char const* name;
    void (*make)(BODY*);
    // Alternatives, not a sequence: each step listed has to mend the fault by itself.
    std::vector<Step const*> meant;
};
Fault const faults[] = {
    {"curves marked open", [](BODY* body) { markCurves(body, bs_open); }, {&curveForms, &closing}},
    {"curves marked closed", [](BODY* body) { markCurves(body, bs_closed); }, {&curveForms}},
    {"curves that almost meet themselves", [](BODY* body) { openCurves(body, 9e-4); }, {&closing, &coedgeErrors}},
    {"surfaces marked open", [](BODY* body) { markSurfaces(body, bs_open); }, {&surfaceForms}},
    {"surfaces marked closed", [](BODY* body) { markSurfaces(body, bs_closed); }, {&surfaceForms}},
    {"curves with double control points", doubleCurvePoles, {&curvePoles}},
    {"surfaces with double control points", doubleSurfacePoles, {&surfacePoles}},
    {"vertex beside its edges", moveVertex, {&coedgeErrors}},
};

TEST(SplineFaults, EachIsMendedByItsStepsAndLeftByTheOthers) {
    // first(4) requires real_parts() to hold at least four entries.
    for (real_part const& part : std::span(real_parts()).first(4)) // with straight, round and free-form edges
        for (Fault const& fault : faults) {
            SCOPED_TRACE(testing::Message() << part.name << ", " << fault.name);
            auto const isMeant = [&](Step const* step) { return std::ranges::count(fault.meant, step) > 0; };
            BODY* const body = ofSplines(part.make());
            std::string const sound = text_of(body);
            fault.make(body);
            std::string const broken = text_of(body);
            if (broken == sound) continue; // it has no closed curve, or none that is open
            // One damaged body serves all these steps, since each has to hand it on exactly as it
            // got it.
            for (Step const* const step : allSteps) {
                if (isMeant(step)) continue;
                step->on(body);
                ASSERT_EQ(text_of(body), broken) << step->name;
            }
            for (Step const* const step : fault.meant) {
                // Each meant step starts from a newly built and damaged body. Comparing it with
                // the earlier text relies on building and damaging giving the same text every
                // time.
                BODY* const other = ofSplines(part.make());
                fault.make(other);
                step->on(other);
                std::string const mended = text_of(other);
                EXPECT_NE(mended, broken) << step->name;
                EXPECT_EQ(flawsOf(other), "") << step->name;
                EXPECT_NEAR(areaOf(other), part.area, 1e-4 * part.area) << step->name;
                // A second run must find nothing left to do.
                step->on(other);
                EXPECT_EQ(text_of(other), mended) << step->name;
            }
        }
}

// Round edges get new traces while nothing says yet that their surfaces close.
TEST(SplineFaults, CurvesMayBeClosedBeforeTheirSurfaces) {
    // Counts the parts that openCurves really changed, so the test cannot pass by skipping them
    // all.
    int count = 0;
    for (real_part const& part : real_parts()) {
        SCOPED_TRACE(part.name);
        BODY* const body = ofSplines(part.make());
        // Done before the reference text is taken, so that a difference below comes from
        // openCurves alone.
        markSurfaces(body, bs_open);
        std::string const sound = text_of(body);
        openCurves(body, 9e-4);
        if (text_of(body) == sound) continue;
        ++count;
        closing.on(body);
        surfaceForms.on(body);
        EXPECT_EQ(flawsOf(body), "");
        EXPECT_NEAR(areaOf(body), part.area, 1e-4 * part.area);
    }
    EXPECT_GT(count, 0);
}

// The gap, and not only the edge's fit, was what its tolerance answered for.
TEST(SplineFaults, ATolerantEdgeFitsAgainOnceItsCurveIsClosed) {
    BODY* const body = ofSplines(make_frustum({0, 0, 0}, {0, 0, 5}, 3, 2));
    openCurves(body, 9e-4);
    std::vector<TEDGE*> rims;
    for (ENTITY* const edge : edgesOf(body))
        if (TEDGE* made = nullptr; static_cast<EDGE*>(edge)->closed()) {
            check_outcome(api_replace_edge_with_tedge(static_cast<EDGE*>(edge), made));
            // Far wider than the 9e-4 passed to openCurves, so the final check below 1e-3 passes
            // only if closing also brings the tolerance down.
            made->set_tolerance(0.1);
            rims.push_back(made);
        }
    // The two circles of the frustum, which must still count as closed edges after openCurves.
    ASSERT_EQ(rims.size(), 2u);
    closing.on(body);
    EXPECT_EQ(flawsOf(body), "");
    for (TEDGE const* const rim : rims) EXPECT_LT(rim->tolerance(), 1e-3);
}

// Its ends are rounded apart, and yet it has to close for the edge that runs on across them.
TEST(SplineFaults, ACurveStaysClosedForAnEdgeAcrossItsSeam) {
    // The first and last poles lie 2e-5 apart. With degree 2, five poles need 5 + 2 + 1 = 8 knots,
    // and the repeated end knots make the curve start and end on those poles.
    QEBposition const poles[] = {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {0, 2e-5, 0}};
    double const knots[] = {0, 0, 0, 1, 2, 3, 3, 3};
    intcurve shape(bs3_curve_from_ctrlpts(2, 0, 0, 0, 5, poles, nullptr, 0, 8, knots, 0), 0.0);
    shape.cur()->get_cur()->form = bs_periodic;
    BODY* const body = make_cube();
    auto* const edge = static_cast<EDGE*>(edgesOf(body)[0]);
    edge->set_geometry(make_curve(shape));
    // The curve's own knots span 0 to 3, so this range runs over the seam. With period 3, curve
    // parameter 3.5 is the point at 0.5, near (7.5, 1.25, 0), which is far from the seam at the
    // origin. Were the curve made open, that point would no longer be reached by wrapping round.
    edge->set_param_range(QEBinterval(2, 4));
    QEBposition const before = edge->position_at(3.5);
    curveForms.on(body);
    EXPECT_LT(edge->position_at(3.5).distance_to_point(before), 1e-3);
}

} // namespace
