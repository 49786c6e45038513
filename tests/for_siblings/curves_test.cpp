/*
 * Tests two repairs of Ko_PostProcessUtil: exact curves in place of intersection curves, and a new
 * fit for surfaces that stand still somewhere. The pattern is the same for both. A body is first
 * brought into the state the repair looks for, then repaired, and then checked for flaws. Bodies
 * that give no cause must keep their text unchanged. The options a repair may touch are compared
 * before and after.
 */
#include <gtest/gtest.h>

#include "cleanup/body_cleanup.h"
#include "model/ko_bodytag.h"
#include "model/ko_edgetag.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/bspline/checks.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/options.h"
#include "tests/support/body_variants.h"
#include "tests/support/real_parts.h"
#include "tests/support/soundness.h"
#include "tests/support/spline_bodies.h"
#include "tests/support/structure.h"

namespace {

// Marks each edge's curve as the place where its two faces meet.
BODY* ofIntersections(BODY* body) {
    for (ENTITY* const entity : edgesOf(body)) {
        auto* const edge = static_cast<EDGE*>(entity);
        // Two surfaces are needed below, so an edge without a partner coedge is left out, as is
        // one whose curve isn't an intcurve.
        if (!is_INTCURVE(edge->geometry()) || !edge->coedge()->partner()) continue;
        auto const& old = static_cast<intcurve const&>(*edge->geometry()->equation());
        QEBinterval const range = edge->param_range();
        // The spline is copied because the old curve keeps its own.
        intcurve shape(bs3_curve_copy(old.cur()), old.fitol(), *detail::surface_of(edge->coedge()),
                       *detail::surface_of(edge->coedge()->partner()));
        // The copy carries the bare spline without the old curve's reversal. If that weren't
        // repeated, the curve would run against the sense and range that the edge keeps.
        if (old.reversed()) shape.negate();
        edge->set_geometry(make_curve(shape));
        edge->set_param_range(range);
    }
    return body;
}

TEST(ExactCurves, TakeThePlaceOfIntersectionCurves) {
    // The work goes by the list of edges alone, so no body is given.
    auto const run = [](BODY* body) { Ko_PostProcessUtil(nullptr).ReplaceEdgeCrvWithExactIntCurves(edgesOf(body)); };
    for (real_part const& part : real_parts()) {
        SCOPED_TRACE(part.name);
        // ofSplines has to come first, since ofIntersections only marks edges that already have an
        // intcurve.
        BODY* const body = ofIntersections(ofSplines(part.make()));
        std::string const before = text_of(body);
        run(body);
        std::string const plain = text_of(body);
        EXPECT_NE(plain, before);
        for (ENTITY* const entity : edgesOf(body)) {
            curve const* const shape = detail::curve_of(static_cast<EDGE*>(entity));
            if (is_intcurve(shape)) {
                EXPECT_EQ(static_cast<intcurve const*>(shape)->def().type(), exact_int_cur::id());
            }
        }
        EXPECT_EQ(flawsOf(body), "");
        EXPECT_NEAR(areaOf(body), part.area, 1e-5 * part.area);
        // The curves are exact by now, so a second run must leave them alone.
        run(body);
        EXPECT_EQ(text_of(body), plain);
    }
    forEachBody(sample_bodies(), [&](BODY* body) {
        std::string const before = text_of(body);
        run(body);
        EXPECT_EQ(text_of(body), before);
    });
}

// Three rows of control points are one, so that the surface stands still there.
void makeSingular(FACE* face) {
    auto* const shape = static_cast<spline*>(face->geometry()->change_equation());
    bs3_surface_raise_degree(shape->sur(), 3, 3);
    bs_surface_data& net = *shape->sur()->get_sur();
    // The row is worked on by itself and written back with set_row_u at the end. changed() then
    // has to follow, because the net was altered directly.
    detail::spline_row row = net.row_u();
    // On a surface of a single cubic span, three new knots turn 4 rows into 7. At the middle knot
    // only rows 2, 3 and 4 count, and since the loop below makes them equal, the derivative across
    // them is zero there.
    for (double const share : {0.25, 0.5, 0.75})
        detail::insert_knot(row, row.low() + share * (row.high() - row.low()), 1);
    for (int const i : {2, 4})
        std::copy_n(row.poles.begin() + 3 * row.width, row.width, row.poles.begin() + i * row.width);
    net.set_row_u(row);
    net.changed();
}

TEST(Resurfacing, SingularSurfacesAreFittedAnew) {
    BODY* const body = ofSplines(make_sheet(plane({0, 0, 0}, QEBunit_vector(0, 0, 1)),
                                            QEBpar_box(QEBinterval(0.0, 10.0), QEBinterval(0.0, 10.0))));
    auto const run = [&] { Ko_PostProcessUtil(Ko_BodyTag::of(body)).resurfaceWithOldPCurves(); };
    std::string const sound = text_of(body);
    // A first run on the sound sheet must change nothing, so whatever changes later is due to the
    // singular rows.
    run();
    EXPECT_EQ(text_of(body), sound);

    makeSingular(first_face(body));
    EXPECT_NE(any_surface_errors(*first_face(body)->geometry()->equation()), 0);
    int const before = find_option("new_pcurve")->as_int();
    // Made only after the first run, so that it hears just the second. The whole list is compared,
    // so an extra event would fail the test as well.
    VORNEventRecorder const heard;
    run();
    EXPECT_EQ(heard.GetLines(),
              (std::vector<std::string>{"QEBCStartTaskEvent \"SplineSurfaceCheck\" \"SplineSurfaceCheck\" 50",
                                        "VORNEndTaskEvent 0 \"SplineSurfaceCheck\" \"SplineSurfaceCheck\" 50 true"}));
    EXPECT_EQ(find_option("new_pcurve")->as_int(), before);
    EXPECT_EQ(flawsOf(body), "");
    // The sheet measures 10 by 10, and the new fit may stray a little from the plane it replaces.
    EXPECT_NEAR(areaOf(body), 100.0, 1e-3);
    EXPECT_EQ(any_surface_errors(*first_face(body)->geometry()->equation()), 0);
}

// A ring that bulges where it was singular: its edges follow as far as they can, and the rest is tolerance.
TEST(Resurfacing, EdgesStayOnTheNewFit) {
    int option = 0;
    for (BodyVariant const& variant : bodyVariants) {
        SCOPED_TRACE(variant.name);
        // Switches between 1 and 0 from one variant to the next, so both settings get their turn
        // without running every variant twice.
        option = 1 - option;
        BODY* const body = variant.apply(make_ring());
        makeSingular(first_face(body));
        EXPECT_NE(flawsOf(body), "");
        pushed_option const newPCurves("new_pcurve", option);
        Ko_PostProcessUtil(Ko_BodyTag::of(body)).resurfaceWithOldPCurves();
        // Whatever the repair does with the option meanwhile, the caller's setting must be back
        // afterwards.
        EXPECT_EQ(find_option("new_pcurve")->as_int(), option);
        EXPECT_EQ(flawsOf(body), "");
        EXPECT_EQ(any_surface_errors(*first_face(body)->geometry()->equation()), 0);
    }
}

} // namespace
