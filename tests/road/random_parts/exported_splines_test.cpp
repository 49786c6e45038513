// Other systems read a B-spline by stricter rules than the kernel's: they refuse a knot that stands too often, or
// compute nonsense beside it. So whatever leaves, for whichever format, keeps those rules.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include "model/walks.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/modelling/links.h"
#include "tests/body_export/exported.h"
#include "tests/support/default_options.h"
#include "tests/support/geometry_reader.h"
#include "tests/support/random_parts.h"

namespace {

// Reads the splines of an exported body back through the exporter's own calls and gathers what
// would trip a stricter reader. The body's check goes to its faces and to its edges with geometry;
// these test knots, pole counts and weights, then evaluate the ends and compare them with the
// kernel's vertices. A broken rule doesn't stop the walk: it lands in broken_, which broken()
// joins into one text, empty when the rules hold.
class SplineRules {
public:
    SplineRules(VORNTolmBRepExporter& source, VORNGeometryExporter& geometry)
        : source_(source), geometry_(geometry), reader_(geometry) {}

    void check(BODY* body) {
        for (FACE* const face : found<FACE>(body)) check(face);
        for (EDGE* const edge : found<EDGE>(body))
            if (edge->geometry()) check(edge);
    }

    // What breaks them, each kind of fault once.
    std::string broken() const {
        std::string all;
        for (std::string const& each : broken_) all += each + '\n';
        return all;
    }
    // Counts knot vectors rather than shapes, so a spline surface adds two, one for u and one for
    // v.
    int splines = 0;

private:
    template <class... Parts>
    void expect(bool holds, Parts const&... parts) {
        // The text is put together only on failure. Since broken_ is a set, the same fault at a
        // hundred edges reads as one line, as long as its numbers agree.
        if (holds) return;
        std::ostringstream text;
        (text << ... << parts);
        broken_.insert(text.str());
    }

    void check(char const* what, Gk_Partition const& knots, std::size_t poles) {
        ++splines;
        // Knots are kept as distinct values with a multiplicity, so total counts them as a reader
        // would. A cubic with one simple inner knot has 4 + 1 + 4 = 9 knots, which fits 5 poles: 5
        // + 3 + 1. Without knots the loop is skipped and the last test fails.
        int const degree = knots.degree(), last = knots.count() - 1;
        std::size_t total = 0;
        for (int i = 0; i <= last; ++i) {
            int const times = knots[i].multiplicity;
            bool const isEnd = i == 0 || i == last;
            total += times;
            // The ends need degree + 1 knots, so that the curve begins and ends at its outer
            // poles. Inside, degree is the limit: with one knot more the curve could fall apart
            // there.
            expect(isEnd ? times == degree + 1 : times <= degree, what, ": a knot stands ", times, " times");
            expect(i == 0 || knots[i].value - knots[i - 1].value > Gk_Def::FuzzKnot, what, ": two knots are one");
        }
        expect(degree > 0 && poles > std::size_t(degree) && total == poles + degree + 1, what, ": ", total,
               " knots for ", poles, " poles");
    }
    template <class Poles>
    void checkWeights(char const* what, Poles const& poles) {
        // Infinity passes the comparison with zero, hence the second test; a weight that is not a
        // number already fails the first.
        for (auto const& pole : poles)
            expect(pole.GetWeight() > 0 && std::isfinite(pole.GetWeight()), what, ": weight");
    }
    void expectAt(VERTEX const* vertex, VORNPoint3D const& end, double tolerance, char const* what) {
        QEBposition const at = vertex->geometry()->coords();
        double const off = (end - VORNPoint3D(at.x, at.y, at.z)).Length();
        // The vertex's own tolerance comes on top of what the caller allows. A distance that is
        // not a number fails too, because the comparison is false.
        expect(off <= tolerance + vertex->tolerance(), what, ": ends off its vertex");
    }

    // Where the domain goes on round a closed one, a reader comes back.
    static double within(Gk_Domain const& all, bool isPeriodic, double t) {
        // The clamp takes up ends that rounding pushed just past the domain. It also pulls in a
        // parameter far outside an open domain, and then the distance from the vertex has to show
        // the fault: on 0 to 10, a 12 becomes 10.
        return std::clamp(isPeriodic && !all.isContained(t) ? all.principalParam(t) : t, all.low(), all.high());
    }

    void check(EDGE* edge) {
        VORNIdentifier id;
        int type = 0;
        double scale = 1, shift = 0, domain[2];
        bool sameSense = true, isForward = true;
        source_.GetEdgeCurve(idOf(edge), id);
        geometry_.GetCurveType(id, type);
        if (type != VORN3DCurveBSpline && type != VORN3DCurveIntersection) return;
        VORNBSplineDef3D const spline = reader_.spline(id);
        check("curve", spline.knots(), spline.controlPoints().size());
        checkWeights("curve", spline.controlPoints());

        geometry_.GetCurveParameterization(id, scale, shift, sameSense);
        source_.GetEdgeDomain(idOf(edge), domain);
        source_.GetEdgeCurveOrientation(idOf(edge), isForward);
        for (bool const atEnd : {false, true}) {
            // The domain belongs to the edge, and a reversed edge counts against its curve, so the
            // sign changes before scale and shift apply. With a domain of 2 to 5, scale 1 and
            // shift 0, a reversed edge starts at -2 and ends at -5 on the curve.
            double const t = scale * (isForward ? domain[atEnd] : -domain[atEnd]) + shift;
            VORNPoint3D const end = evaluate(spline, within(spline.domain(), spline.isPeriodic(), t));
            expectAt(atEnd ? edge->end() : edge->start(), end, 1e-5, "curve");
        }
    }

    void check(FACE* face) {
        VORNIdentifier id;
        int type = 0;
        source_.GetFaceSurface(idOf(face), id);
        geometry_.GetSurfaceType(id, type);
        GeometryReader::Surface ground = reader_.surface(id);
        if (type == VORNSurfaceBSpline) {
            VORNBSplineNetDef3D const net = reader_.net(id);
            check("surface in u", net.uKnots(), net.uSize());
            check("surface in v", net.vKnots(), net.vSize());
            for (auto const& row : net.controlNet()) checkWeights("surface", row);
            // Traces are judged against the net as exported, with the same wrapping as for curves.
            // The lambda keeps its own copy of the net, which is needed because ground outlives
            // this block.
            ground.point = [=](double u, double v) {
                return evaluate(net, within(net.uKnots().domain(), net.isUPeriodic(), u),
                                within(net.vKnots().domain(), net.isVPeriodic(), v));
            };
        }
        for (LOOP* const loop : detail::chain(face->loop()))
            for (COEDGE* const coedge : detail::ring(loop)) check(coedge, ground);
    }

    void check(COEDGE* coedge, GeometryReader::Surface const& ground) {
        VORNIdentifier id;
        double scale = 1, shift = 0, domain[2];
        bool sameSense = true;
        // A coedge without a trace breaks no rule here.
        if (!source_.GetCoedgePCurve(idOf(coedge), id).IsSuccess()) return;
        VORNBSplineDef2D const trace = reader_.trace(id);
        check("trace", trace.knots(), trace.controlPoints().size());
        checkWeights("trace", trace.controlPoints());

        geometry_.GetPCurveParameterization(id, scale, shift, sameSense);
        source_.GetCoedgeDomain(idOf(coedge), domain);
        for (bool const atEnd : {false, true}) {
            // Unlike an edge's domain, this one is used without a change of sign, and its ends are
            // compared with the coedge's start and end. Traces are not wrapped, just clamped.
            double const t = within(trace.domain(), false, scale * domain[atEnd] + shift);
            // The trace's numbers pass through the surface's map before they serve as its u and v.
            VORNPoint2D const at = ground.map.apply(evaluate(trace, t));
            expectAt(atEnd ? coedge->end() : coedge->start(), ground.point(at[0], at[1]),
                     QEBresfit + coedge->edge()->tolerance(), "trace");
        }
    }

    VORNTolmBRepExporter& source_;
    VORNGeometryExporter& geometry_;
    GeometryReader reader_;
    std::set<std::string> broken_;
};

class ExportedSplinesTest : public DefaultOptionsTest {};

// Formats take turns, and so do whole and split bodies. In some of these parts a cut runs a hair beside a knot.
TEST_F(ExportedSplinesTest, KeepTheRulesOfOtherReaders) {
    VORNOption* const formats[] = {
        Ko_OptionDoc::PreprocessBodyPreProcessLorn, Ko_OptionDoc::PreprocessBodyPreProcessPell,
        Ko_OptionDoc::PreprocessBodyPreProcessStep, Ko_OptionDoc::PreprocessBodyPreProcessVda,
        Ko_OptionDoc::PreprocessBodyPreProcessIges, Ko_OptionDoc::PreprocessBodyPreProcessGeneric,
        Ko_OptionDoc::PreprocessBodyPreProcessIdeas};
    int turn = 0, splines = 0;
    for (auto const* const kinds : {&random_kinds(), &free_form_kinds()})
        for (random_kind const& kind : *kinds)
            for (unsigned const seed : {2, 3, 5, 7}) {
                SCOPED_TRACE(testing::Message() << kind.name << ' ' << seed << ", turn " << turn);
                // Options outlive a turn, so without this the formats of earlier turns would stay
                // switched on beside the new one.
                Ko_OptionDoc::Reset();
                formats[turn % std::size(formats)]->SetValue(true);
                // There are four seeds to a kind, so it is seed 2 whose bodies stay whole. The
                // cycles of 7, 4 and 3 share no factor, and a combination comes back after 84
                // turns.
                Ko_OptionDoc::SplitPeriodicPreProcess->SetValue(turn % 4 != 0);
                Ko_OptionDoc::ConvertSpline->SetValue(turn % 3 == 0);
                ++turn;
                Exported const source({kind.make(seed).body});
                VORNGeometryExporter* geometry = nullptr;
                source.exporter->GetGeometryExporter(geometry);
                SplineRules rules(*source.exporter, *geometry);
                int count = 0;
                source.exporter->GetNumberOfBodies(count);
                for (int i = 0; i < count; ++i) {
                    VORNIdentifier const id = source.body(i);
                    // The body has to be preprocessed before it is checked, since the rules are
                    // meant for what leaves after the format's options have been applied.
                    source.exporter->PreProcessBody(id);
                    rules.check(static_cast<BODY*>(id.GetNativeEntity()));
                }
                EXPECT_EQ(rules.broken(), "");
                splines += rules.splines;
            }
    // Keeps the test from passing when hardly a spline was read.
    EXPECT_GT(splines, 1000);
}

} // namespace
