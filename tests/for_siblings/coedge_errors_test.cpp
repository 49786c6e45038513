/*
 * Runs removeCoedgeTolErrors on kernel bodies and judges it by what it leaves behind. Sound bodies
 * must keep their text to the letter. Damaged ones must show flaws beforehand and none afterwards,
 * with the area nearly kept. The damage comes from small functions that each spoil one edge and
 * can be chained. The last two tests also change the global unit in save_info, so they must put it
 * back before they end.
 */
#include <gtest/gtest.h>

#include "cleanup/body_cleanup.h"
#include "model/ko_bodytag.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/file_info.h"
#include "platform/kernel/runtime/options.h"
#include "tests/support/body_variants.h"
#include "tests/support/real_parts.h"
#include "tests/support/soundness.h"
#include "tests/support/spline_bodies.h"
#include "tests/support/stray_geometry.h"
#include "tests/support/structure.h"

namespace {

void run(BODY* body) { Ko_PostProcessUtil(Ko_BodyTag::of(body)).removeCoedgeTolErrors(); }

TEST(CoedgeErrors, SoundBodiesHaveNone) {
    auto const check = [](BODY* body) {
        // Equal text is a stricter demand than an absence of flaws: it also catches a needless
        // rewrite of something that was right.
        std::string const before = text_of(body);
        run(body);
        EXPECT_EQ(text_of(body), before);
    };
    forEachBody(sample_bodies(), check);
    for (real_part const& part : real_parts()) {
        SCOPED_TRACE(part.name);
        check(part.make());
    }
}

// The faults shift by (off, -off, 2 * off), which is off times the root of 6, about 7.3e-4.
constexpr double off = 3e-4;

EDGE* straightEdge(BODY* body) {
    for (ENTITY* const entity : edgesOf(body))
        if (auto* const edge = static_cast<EDGE*>(entity); is_straight(detail::shape_of(edge))) return edge;
    return nullptr;
}

// Only the vertex moves. The range is read before and written back after, so the edge keeps its
// stretch of curve although the start vertex has left it.
void moveStart(EDGE* edge) {
    APOINT* const point = edge->start()->geometry();
    QEBinterval const range = edge->param_range();
    point->set_coords(point->coords() + QEBvector(off, -off, 2 * off));
    edge->set_param_range(range);
}

// Replaces the curve by one through the same ends whose middle stands aside. The positions and the
// range are read first, while the old geometry still answers for them.
void bend(EDGE* edge) {
    QEBposition const from = edge->start_position(), to = edge->end_position();
    QEBposition const middle = from + (to - from) * 0.5 + QEBvector(off, -off, 2 * off);
    QEBposition const points[] = {from, middle, to};
    QEBinterval const range = edge->param_range();
    bs3_curve_def* const shape = bs3_curve_interp(3, points, NULL_REF, NULL_REF, 0.0);
    bs3_curve_reparam(0.0, range.length(), shape);
    edge->set_geometry(make_curve(intcurve(shape, 0.0)));
    // The points were taken from start to end, so the new curve runs with the edge whatever the
    // sense of the old one was.
    edge->set_sense(0);
    edge->set_param_range(QEBinterval(0.0, range.length()));
}

void makeTooNarrow(EDGE* edge) {
    TVERTEX* tolerant = nullptr;
    check_outcome(api_replace_vertex_with_tvertex(edge->start(), tolerant));
    moveStart(edge);
    // The tolerance is 3e-5 while the vertex has moved by about 7.3e-4. It is set last, so that no
    // earlier step can widen it.
    tolerant->set_tolerance(0.1 * off);
}

void makeTolerantAndMove(EDGE* edge) {
    TEDGE* tolerant = nullptr;
    check_outcome(api_replace_edge_with_tedge(edge, tolerant));
    // Ten times the usual shift, about 7.3e-3, applied to the tolerant edge that the call handed
    // back.
    move_curve(tolerant, QEBvector(10 * off, -10 * off, 20 * off));
}

TEST(CoedgeErrors, BecomeTolerances) {
    struct {
        char const* name;
        // Applied in order: in the last case the vertex leaves the end of a curve that is already
        // bent.
        std::vector<void (*)(EDGE*)> faults;
    } const cases[] = {{"vertex beside its edges", {moveStart}},
                       {"tolerance too narrow", {makeTooNarrow}},
                       {"edge beside its faces", {bend}},
                       {"tolerant edge farther off than it allows", {makeTolerantAndMove}},
                       {"both at once", {bend, moveStart}}};
    for (real_part const& part : real_parts())
        for (auto const& each : cases) {
            SCOPED_TRACE(testing::Message() << part.name << ", " << each.name);
            BODY* const body = part.make();
            EDGE* const edge = straightEdge(body);
            if (!edge) continue;
            for (auto const fault : each.faults) fault(edge);
            // Without this a fault that went unnoticed would let the check after the repair pass
            // for nothing.
            EXPECT_NE(flawsOf(body), "");
            pushed_option const level("check_level", 10);
            run(body);
            // The repair must leave the option at the value its caller had set.
            EXPECT_EQ(find_option("check_level")->as_int(), 10);
            EXPECT_EQ(flawsOf(body), "");
            EXPECT_NEAR(areaOf(body), part.area, 1e-4 * part.area);
            // A second run must find nothing more to do.
            std::string const mended = text_of(body);
            run(body);
            EXPECT_EQ(text_of(body), mended);
        }
}

// Faces go by their traces, so an edge that lies elsewhere on its face takes them along.
TEST(CoedgeErrors, TracesFollowTheirEdges) {
    double const former = save_info->units();
    for (double const millimetres : {1.0, 1000.0})
        for (double const aside : {2e-3 / millimetres, 0.0}) { // 0: the traces run backwards
            SCOPED_TRACE(testing::Message() << "a unit of " << millimetres << " mm, " << aside << " aside");
            save_info->set_units(millimetres);
            double const size = 10.0 / millimetres;
            QEBinterval const side(0.0, size);
            BODY* const body = ofSplines(make_sheet(plane({0, 0, 0}, QEBunit_vector(0, 0, 1)), QEBpar_box(side, side)));
            for (ENTITY* const entity : edgesOf(body)) {
                auto* const edge = static_cast<EDGE*>(entity);
                aside > 0.0 ? move_curve(edge, {aside, 0, 0}) : turn_pcurves(edge);
            }
            EXPECT_NE(flawsOf(body), "");
            run(body);
            EXPECT_EQ(flawsOf(body), "");
            // The near side moves inwards by `aside`. At 1 mm that leaves 10 * 9.998 = 99.98, and
            // the margin of 1e-5 is far below the 0.02 lost.
            EXPECT_NEAR(areaOf(body), size * (size - aside), 1e-7 * size * size); // the far side ends with its surface
        }
    save_info->set_units(former);
}

// A seam a little beside the poles seems to arrive there from anywhere. Its two traces still lie a turn apart.
TEST(CoedgeErrors, SpheresStayWholeWhenTheirSeamMissesThePoles) {
    double const former = save_info->units();
    save_info->set_units(1000.0);
    // Shifts of roughly 2e-6 to 4e-6 against a radius of 2e-3, so about a thousandth or two of it.
    for (QEBvector const& by : {QEBvector(1.855e-6, -6.3e-8, 1.894e-7), QEBvector(1.581e-6, -1.123e-6, -3.06e-6),
                                QEBvector(1.703e-6, -8.478e-7, -4.658e-7)}) {
        BODY* const body = make_sphere({1e-3, 2e-3, 3e-3}, 2e-3);
        // Taken before the seam moves, as the measure for the mended sphere.
        double const area = areaOf(body);
        move_curve(static_cast<EDGE*>(edgesOf(body)[0]), by);
        run(body);
        EXPECT_NEAR(areaOf(body), area, 1e-3 * area);
    }
    save_info->set_units(former);
}

} // namespace
