/*
 * Splits edges with ko_split_edge_at_vert_par and checks that topology, curves, parameter curves
 * and attributes of both halves still agree. The given edge keeps its start and now ends at the
 * new vertex, while the returned piece runs from there to the old end. A vertex is made first,
 * then the edge is split at that vertex's parameter, and then both parts are read back. The last
 * two tests cover geometry that can't be cut, where the split still happens, and arguments for
 * which it doesn't.
 */
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "body_export/preparation/ko_edgesplits.h"
#include "platform/framework/base/errors.h"
#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/entities/colour_attrib.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/platform/kernel/modelling/bodies.h"
#include "tests/support/default_options.h"

namespace {

using EdgeSplitTest = DefaultOptionsTest;

// The same edge on a curve that runs the other way.
void turnCurve(EDGE* edge) {
    // Reversing the curve and flipping the edge's sense cancel out, so the edge still runs the
    // same way. The range belongs to the edge and not to the curve, which is why it is read first
    // and put back unchanged.
    QEBinterval const range = edge->param_range();
    edge->set_geometry(make_curve(*std::unique_ptr<curve>(edge->geometry()->equation()->copy_curve(NULL_REF, true))));
    edge->set_sense(!edge->sense());
    edge->set_param_range(range);
}

TEST_F(EdgeSplitTest, EveryEdgeOfEveryBodyCanBeSplit) {
    for (sample_body const& sample : sample_bodies())
        for (bool const turned : {false, true}) {
            SCOPED_TRACE(std::string(sample.name) + (turned ? ", turned" : ""));
            BODY* const body = sample.make();
            double const area = area_of(body);
            // edges_of is called once, before the first split, so the loop starts from the edges
            // of the whole body.
            for (EDGE* const edge : edges_of(body)) {
                // Without a curve there is nothing to turn or to cut, and the checks below would
                // dereference null.
                if (!edge->geometry()) continue;
                if (turned) turnCurve(edge);
                QEBinterval const range = edge->param_range();
                double const t = range.interpolate(0.3);
                // The old end must be read now, because after the split edge->end() is the new
                // vertex.
                VERTEX* const end = edge->end();
                VERTEX* const vertex = detail::vertex_for(edge, t);
                // Each coedge round the edge has to be split too, so the new piece needs a ring of
                // the same size.
                std::size_t const sides = detail::ring(edge).size();
                EDGE* const piece = ko_split_edge_at_vert_par(edge, vertex, t);
                ASSERT_TRUE(piece);
                EXPECT_TRUE(edge->end() == vertex && piece->start() == vertex && piece->end() == end);
                EXPECT_EQ(detail::ring(piece).size(), sides);
                for (EDGE* const part : {edge, piece}) {
                    // Each part's curve must be trimmed to the part. A curve that still covers the
                    // whole edge would fail here although the edge's own range is right.
                    QEBinterval const own = part->geometry()->equation()->param_range();
                    EXPECT_TRUE(own == detail::curve_range(part)) << own.low() << " " << own.high();
                    for (COEDGE* const coedge : detail::ring(part)) {
                        if (!coedge->geometry()) continue;
                        QEBinterval const trace = coedge->geometry()->equation().param_range();
                        EXPECT_TRUE(trace == coedge->param_range()) << trace.low() << " " << trace.high();
                    }
                }
            }
            expect_sound(body);
            EXPECT_NEAR(area_of(body), area, 2e-3 * area);
        }
}

// The parameter curve is the edge curve's own, so it must follow it.
TEST_F(EdgeSplitTest, BothPartsGetWhatHungOnTheWhole) {
    BODY* const body = make_patch();
    EDGE* const edge = edges_of(body).front();
    COEDGE* const coedge = edge->coedge();
    // Both senses are forward, so edge, coedge and curve share one parameter direction. The ranges
    // and the index 1 used below rely on that.
    ASSERT_EQ(coedge->sense() + edge->sense(), 0);
    QEBinterval const range = edge->param_range();
    pcurve const trace = coedge->geometry()->equation();
    // The edge's curve is rebuilt as a B-spline over the same range, so that it can carry a
    // parameter curve of its own. The intcurve takes over the shape through release().
    std::unique_ptr<bs3_curve_def> shape(
        bs3_curve_make_cur(*edge->geometry()->equation(), range.low(), range.high(), 0));
    edge->set_geometry(make_curve(intcurve(shape.release(), 0, *trace.surf(), NULL_REF, bs2_curve_copy(trace.cur()))));
    edge->set_param_range(range);
    // This PCURVE holds no curve itself but refers to the first parameter curve of the edge's
    // geometry. After the split each part must refer to its own curve, not to that of its
    // neighbour.
    coedge->set_geometry(new PCURVE(edge->geometry(), 1));
    for (ENTITY* const owner : std::initializer_list<ENTITY*>{edge, coedge, edge->geometry(), coedge->geometry()})
        new ATTRIB_COL(owner, 7);

    double const t = range.interpolate(0.6);
    EDGE* const piece = ko_split_edge_at_vert_par(edge, detail::vertex_for(edge, t), t);
    ASSERT_TRUE(piece);
    expect_sound(body);
    for (EDGE* const part : {edge, piece}) {
        PCURVE* const own = part->coedge()->geometry();
        ASSERT_TRUE(own);
        EXPECT_EQ(own->reference(), part->geometry());
        EXPECT_EQ(own->index(), 1);
        EXPECT_TRUE(own->equation().param_range() == part->param_range());
        for (ENTITY* const owner : std::initializer_list<ENTITY*>{part, part->coedge(), part->geometry(), own}) {
            // One colour and nothing after it: the attribute was neither lost on the new piece nor
            // doubled on the old one.
            ATTRIB* const colour = find_attrib(owner);
            EXPECT_TRUE(colour && !colour->next()) << owner->identity();
        }
    }
}

// Imported parameter curves may run unevenly, and with knots where the edge has none.
TEST_F(EdgeSplitTest, AParameterCurveIsCutAtTheVertex) {
    // In the first row the trace is at 0.25 * 0 + 0.5 * 0.8 + 0.25 * 1 = 0.65 of the edge at
    // parameter 0.5, so the vertex at 0.5 is met at about 0.36. In the other rows the trace runs
    // evenly but has a knot at 0.5. A cut at 0.6 leaves one span before that knot's span and two
    // pieces of the second, three in all. At 0.5002 the cut falls on the knot itself, and no
    // sliver is left.
    struct {
        char const* name;
        std::vector<double> ways, knots; // along the edge, which it crosses in all from 0 to 1
        double split;
        std::size_t spans; // of both parts
    } const cases[] = {
        {"runs ahead", {0, 0.8, 1}, {0, 0, 0, 1, 1, 1}, 0.5, 2},
        {"within a span", {0, 0.25, 0.75, 1}, {0, 0, 0, 0.5, 1, 1, 1}, 0.6, 3},
        {"beside the start", {0, 0.25, 0.75, 1}, {0, 0, 0, 0.5, 1, 1, 1}, 0.0002, 3},
        {"beside a knot", {0, 0.25, 0.75, 1}, {0, 0, 0, 0.5, 1, 1, 1}, 0.5002, 2},
    };
    for (auto const& row : cases)
        for (bool const reversed : {false, true}) {
            SCOPED_TRACE(row.name + std::string(reversed ? ", reversed" : ""));
            EDGE* const edge = edges_of(make_patch()).front();
            COEDGE* const coedge = edge->coedge();
            QEBinterval const range = coedge->param_range();
            pcurve const whole = coedge->geometry()->equation();
            std::vector<QEBposition> poles;
            for (double const way : row.ways) {
                QEBpar_pos const uv = whole.eval(range.interpolate(way));
                poles.emplace_back(uv.u, uv.v, 0);
            }
            bs2_curve_def* const uneven = bs2_curve_from_ctrlpts(2, 0, 0, 0, int(poles.size()), poles.data(), nullptr,
                                                                 0, int(row.knots.size()), row.knots.data(), 0);
            pcurve trace(uneven, 0, *whole.surf());
            if (reversed) {
                // The shape is reversed and the trace negated, so it still follows the edge but is
                // stored the other way round.
                bs2_curve_reverse(uneven);
                trace.negate();
            }
            // The knots run from 0 to 1, or backwards after the negation, and have to be mapped to
            // the coedge's range.
            trace.reparam(range.low(), range.high());
            coedge->geometry()->set_def(trace);

            double const t = edge->param_range().interpolate(row.split);
            VERTEX* const vertex = detail::vertex_for(edge, t);
            EDGE* const piece = ko_split_edge_at_vert_par(edge, vertex, t);
            std::size_t spans = 0;
            for (EDGE* const part : {edge, piece}) {
                ASSERT_TRUE(part->coedge()->geometry());
                pcurve const own = part->coedge()->geometry()->equation();
                EXPECT_TRUE(own.param_range() == part->param_range());
                // Both parts are evaluated at the same t, the end of one and the start of the
                // other. Equal ranges alone would not show that the trace was cut at the right
                // point.
                QEBposition const met = own.surf()->eval_position(own.eval(t));
                EXPECT_LE(met.distance_to_point(vertex->geometry()->coords()), 1e-6);
                spans += own.cur()->get_cur()->runs.size() - 1;
            }
            EXPECT_EQ(spans, row.spans);
        }
}

// The edge is split all the same.
TEST_F(EdgeSplitTest, GeometryThatCannotBeCutIsReported) {
    EDGE* const edge = edges_of(make_patch()).front();
    ASSERT_TRUE(is_intcurve(edge->geometry()->equation()));
    edge->coedge()->set_geometry(new PCURVE);
    double const t = edge->param_range().mid_pt();
    VERTEX* const vertex = detail::vertex_for(edge, t);
    kernel_test_plan plan;
    // While the plan lives, bs3_curve_subset gives an empty answer, so the edge's curve can't be
    // trimmed. The empty PCURVE above is the second thing that can't be cut.
    plan.answer("bs3_curve_subset", {});
    Gk_ErrMgr::ClearReports();
    EDGE* const piece = ko_split_edge_at_vert_par(edge, vertex, t);
    ASSERT_TRUE(piece);
    std::vector<int> lines;
    for (Gk_ErrMgr::Report const& report : Gk_ErrMgr::GetReports()) lines.push_back(report.line);
    // One report for each of the two failures, in this order; a further report would fail the test
    // as well.
    EXPECT_EQ(lines, (std::vector{448, 599}));
    for (EDGE* const part : {edge, piece}) EXPECT_FALSE(part->geometry()->equation()->undefined());
}

TEST_F(EdgeSplitTest, AtAnEndNothingIsSplit) {
    BODY* const body = make_cube();
    EDGE* const edge = edges_of(body).front();
    std::string const before = text_of(body);
    QEBinterval const range = edge->param_range();
    VERTEX* const vertex = vertex_at(edge->middle_position());
    // A parameter 5e-7 short of the end still counts as the end, otherwise a tiny edge would
    // arise.
    for (double const t : {range.low(), range.high() - 5e-7})
        EXPECT_EQ(ko_split_edge_at_vert_par(edge, vertex, t), nullptr);
    EXPECT_EQ(ko_split_edge_at_vert_par(nullptr, vertex, 0.5), nullptr);
    EXPECT_EQ(ko_split_edge_at_vert_par(edge, nullptr, 0.5), nullptr);
    // This vertex has no point, so it can't be placed on the edge.
    EXPECT_EQ(ko_split_edge_at_vert_par(edge, new VERTEX, range.mid_pt()), nullptr);
    // NAN is the exception among the bad arguments: it throws instead of giving nullptr.
    EXPECT_THROW(ko_split_edge_at_vert_par(edge, vertex, NAN), tolm_exception);
    EXPECT_EQ(text_of(body), before);
}

} // namespace
