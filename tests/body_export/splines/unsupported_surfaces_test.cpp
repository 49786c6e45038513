/*
 * Checks the two steps of VORNPreprocessTolmUtils that rework faces before an export: stretching
 * the parameter ranges of splines whose knots lie too close, and turning surfaces of type Other
 * into splines. Each test builds a body, notes its area, text or surface pointer, runs the step
 * and compares. The helpers ovalFrustum and rollingBlend make shapes for the second step. Bodies
 * that need no change must come out with the very same text.
 */
#include <gtest/gtest.h>

#include "body_export/preparation/VORNPreprocessTolmutils.h"
#include "model/ko_bodytag.h"
#include "model/ko_surfacetag.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/events.h"
#include "tests/healing/converted_bodies.h"
#include "tests/support/default_options.h"
#include "tests/support/shaping.h"

namespace {

class UnsupportedSurfacesTest : public DefaultOptionsTest {};

TEST_F(UnsupportedSurfacesTest, CrowdedKnotsGetRoom) {
    // A direction is stretched when it has more than 25 knots on a range shorter than 0.001, and
    // its new length is then the number of knots less one. So 30 knots on 0.0005 get 29 and 26 get
    // 25, while 25 knots on 0.0005 and 30 knots on 0.001 stay as they are.
    struct {
        char const* name;
        int uKnots, vKnots;
        double uLength, vLength; // of the ranges before
        double uRoom, vRoom;     // and afterwards
    } const cases[] = {{"crowded in u", 30, 3, 0.0005, 2, 29, 2},
                       {"crowded in v", 3, 26, 2, 0.0005, 2, 25},
                       {"crowded both ways", 30, 30, 0.0005, 0.0005, 29, 29},
                       {"just few enough", 25, 25, 0.0005, 0.0005, 0.0005, 0.0005},
                       {"just long enough", 30, 30, 0.001, 0.001, 0.001, 0.001}};
    for (auto const& each : cases) {
        SCOPED_TRACE(each.name);
        BODY* const body = sheetOfKnots(each.uKnots, each.vKnots, each.uLength, each.vLength);
        SURFACE const* const before = first_face(body)->geometry();
        double const area = areaOf(body);
        VORNPreprocessTolmUtils::ReparametrizeBadFaces(Ko_BodyTag::of(body));
        QEBpar_box const now = splineOf(first_face(body))->param_range();
        EXPECT_NEAR(now.u_range().length(), each.uRoom, 1e-12);
        EXPECT_NEAR(now.v_range().length(), each.vRoom, 1e-12);
        // Compares the pointers: a face that needs no stretching keeps its SURFACE object, one
        // that is stretched gets another.
        EXPECT_EQ(first_face(body)->geometry() == before, each.uRoom == each.uLength && each.vRoom == each.vLength);
        // New parameters may not move a point, so the area has to stay.
        EXPECT_NEAR(areaOf(body), area, 1e-6 * area);
        EXPECT_EQ(flawsOf(body), "");
    }
}

// Half as deep as it is wide.
BODY* ovalFrustum() {
    QEBunit_vector const up(0, 0, 1);
    double const slant = std::hypot(4, 1);
    // A closed edge with one vertex for both ends, at parameter 0 on the long axis. Both rims
    // begin on the same side, so one straight seam can join them.
    auto const rim = [&](double height, double radius) {
        ellipse const shape({0, 0, height}, up, QEBvector(radius, 0, 0), 0.5);
        VERTEX* const vertex = vertex_at({radius, 0, height});
        return new EDGE(vertex, vertex, make_curve(shape), 0, 9, QEBinterval(0, 2 * std::numbers::pi));
    };
    // The radius falls from 2 to 1 over a height of 4, so the sine of the half angle is -1 / 4.123
    // and the cosine 4 / 4.123.
    cone const side(ellipse({0, 0, 0}, up, QEBvector(2, 0, 0), 0.5), -1 / slant, 4 / slant);
    EDGE *const low = rim(0, 2), *const high = rim(4, 1), *const seam = line_between(low->start(), high->start());
    settle_ends({low, high});
    // Each edge is used twice, in opposite senses: the seam within the side face, each rim by the
    // side and by its flat end. That closes the solid.
    return make_body({make_face(side, {{{low, 0}, {seam, 0}, {high, 1}, {seam, 1}}}),
                      make_face(plane({0, 0, 0}, -up), {{{low, 1}}}), make_face(plane({0, 0, 4}, up), {{{high, 0}}})});
}

// It keeps a spline that only comes near it, and its traces don't fit that.
BODY* rollingBlend() {
    BODY* const body = make_patch();
    FACE* const face = first_face(body);
    face->set_geometry(make_surface(spline(new rb_blend_spl_sur(bs3_surface_copy(splineOf(face)->sur()), 0.01))));
    for (COEDGE* const side : detail::ring(face->loop())) {
        pcurve beside = side->geometry()->equation();
        beside.set_offset({0.001, 0.001});
        side->set_geometry(new PCURVE(beside));
    }
    return body;
}

struct Case {
    char const* name;
    bool splinesOnly;
    std::vector<sample_body> bodies;
};

TEST_F(UnsupportedSurfacesTest, OnlyWhatTheFrameworkHasNoFormForBecomesASpline) {
    sample_body const oval{"oval frustum", ovalFrustum}, blend{"rolling blend", rollingBlend};
    // The hand-made frustum has to be sound before, or flaws found later would say nothing about
    // the conversion.
    EXPECT_EQ(flawsOf(ovalFrustum()), "");
    Case const cases[] = {{"sound ones", false, sample_bodies()},
                          {"oval, summed and rolled ones", false, {oval, blend, fittedShapes[0], fittedShapes[1]}},
                          {"made by formulas", true, sample_bodies()}};
    for (Case const& each : cases) {
        SCOPED_TRACE(each.name);
        Ko_OptionDoc::ExportSplineOnly->SetValue(each.splinesOnly);
        int converted = 0;
        forEachBody(each.bodies, [&](BODY* body) {
            std::string const before = text_of(body);
            // Gathered before the call, as the faces no longer show afterwards what they were. The
            // same FACE objects are asked again below, so the conversion has to change their
            // geometry and keep the faces.
            std::vector<FACE*> unsupported;
            for (FACE* const face : facesOf(body))
                if (Ko_SurfaceTag::of(face->geometry())->typeId() == Gk_SurfaceType3::Other)
                    unsupported.push_back(face);
            // An open body has no volume to compare; 0.0 marks that and skips the check below.
            double const area = areaOf(body), volume = is_closed_solid_body(body) ? volumeOf(body) : 0.0;
            VORNPreprocessTolmUtils::SplineConvertVantriUnsupportedSurfaces(Ko_BodyTag::of(body));
            if (unsupported.empty()) {
                EXPECT_EQ(text_of(body), before);
                return;
            }
            ++converted;
            for (FACE* const face : unsupported) EXPECT_TRUE(isExact(face));
            EXPECT_EQ(flawsOf(body), "");
            EXPECT_NEAR(areaOf(body), area, 1e-4 * area);
            if (volume != 0.0) {
                EXPECT_NEAR(volumeOf(body), volume, 1e-4 * std::abs(volume));
            }
        });
        // Only the first case may convert nothing. The other two have to convert at least one
        // body, or their checks would never have run.
        EXPECT_EQ(converted > 0, &each != cases);
    }
    // Null is let through without a crash.
    VORNPreprocessTolmUtils::SplineConvertVantriUnsupportedSurfaces(nullptr);
}

TEST_F(UnsupportedSurfacesTest, ASurfaceWithoutASplineStaysAndIsTold) {
    BODY* const body = ovalFrustum();
    kernel_test_plan plan;
    // The kernel's approximation gives nothing back. The face then keeps its old surface, the text
    // of the body stays the same, and one warning is sent.
    plan.answer("bs3_surface_make_sur", {});
    std::string const before = text_of(body);
    VORNEventRecorder const heard;
    VORNPreprocessTolmUtils::SplineConvertVantriUnsupportedSurfaces(Ko_BodyTag::of(body));
    EXPECT_EQ(text_of(body), before);
    EXPECT_EQ(heard.GetEvents<VORNWarningEvent>().size(), 1u);
    VORNPreprocessTolmUtils::PreProcessBody(Ko_BodyTag::of(body)); // every format's bodies are rid of them
    for (FACE* const face : facesOf(body))
        EXPECT_NE(Ko_SurfaceTag::of(face->geometry())->typeId(), Gk_SurfaceType3::Other);
}

} // namespace
