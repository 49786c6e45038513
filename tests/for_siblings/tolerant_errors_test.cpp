/*
 * Damages sample bodies in known ways and has FixTTIErrors mend them: pcurves are spoilt, surfaces
 * cut short, vertices moved and curves lifted off their face. The usual path is to build a body,
 * make some or all edges tolerant, note the area, do the damage and call fix; then flawsOf and
 * areaOf tell whether the body is sound and has kept its shape. The order matters, since
 * conversion replaces edges and the area must be taken before the damage.
 */
#include <gtest/gtest.h>

#include "model/ko_bodytag.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/cleanup/repair_steps.h"
#include "tests/healing/saw.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/default_options.h"
#include "tests/support/everywhere.h"
#include "tests/support/soundness.h"
#include "tests/support/spline_bodies.h"
#include "tests/support/stray_geometry.h"
#include "tests/support/structure.h"

namespace {

class TolerantErrorsTest : public DefaultOptionsTest {};

// False: nothing was split, and no small edge was found.
bool fix(BODY* body) {
    bool overlapOrSplit = false;
    Ko_BodyTag::of(body)->FixTTIErrors(overlapOrSplit);
    return overlapOrSplit;
}

void makeTolerant(BODY* body) {
    // Conversion replaces edges, so an EDGE pointer taken earlier may no longer belong to the
    // body; callers ask edgesOf again afterwards.
    for (ENTITY* const edge : edgesOf(body)) api_replace_edge_with_tedge(static_cast<EDGE*>(edge));
}

TEST_F(TolerantErrorsTest, SoundBodiesStayAsTheyAre) {
    Ko_OptionDoc::ExtendIfPCrvOutsideSrf->SetValue(true);
    for (bool const areTolerant : {false, true})
        everywhere([&](BODY* body) {
            if (areTolerant) makeTolerant(body);
            std::string const before = text_of(body);
            EXPECT_FALSE(fix(body));
            EXPECT_TRUE(text_of(body) == before);
        });
}

// What an edge's pcurves can be. False: it has none.
struct Fault {
    char const* name;
    bool (*put)(EDGE*);
};

// Changes each coedge of the edge that has a pcurve and tells whether there was one. Edges that
// are mere points give false. As change is a plain function pointer, the lambdas passed in can't
// capture anything.
bool forEachPcurve(EDGE* edge, void (*change)(COEDGE*)) {
    bool isAny = false;
    for (COEDGE* const side : detail::ring(edge))
        if (side->geometry() && !detail::is_point(edge)) {
            change(side);
            isAny = true;
        }
    return isAny;
}

bool dropPcurves(EDGE* edge) {
    // The coedge still has a PCURVE afterwards, only one built from an empty pcurve, so geometry()
    // isn't null.
    return forEachPcurve(edge, [](COEDGE* side) { side->set_geometry(new PCURVE(pcurve())); });
}

Fault const faults[] = {
    {"backwards", turn_pcurves},
    {"too short",
     [](EDGE* edge) {
         return forEachPcurve(edge, [](COEDGE* side) {
             pcurve trace = side->geometry()->equation();
             QEBinterval const range = side->param_range();
             // A coedge range of 0 to 10 leaves a trace from 0 to 8, so the last fifth has no
             // pcurve.
             trace.trim({range.low(), range.interpolate(0.8)});
             side->set_geometry(new PCURVE(trace));
         });
     }},
    {"empty", dropPcurves},
    {"aside",
     [](EDGE* edge) {
         return forEachPcurve(edge, [](COEDGE* side) {
             pcurve trace = side->geometry()->equation();
             QEBpar_box const range = detail::surface_of(side)->param_range();
             // The shift is a hundredth of the surface's width in u: 0.05 for a width of 5. An
             // unbounded range has no usable length, so 1.0 stands in.
             double const width = range.u_range().is_finite() ? range.u_range().length() : 1.0;
             trace.set_offset({0.01 * width, 0.0});
             side->set_geometry(new PCURVE(trace));
         });
     }},
};

TEST_F(TolerantErrorsTest, PcurvesAreBroughtUnderTheirEdges) {
    for (sample_body const& sample : bodiesOfFaces())
        for (Fault const& fault : faults)
            for (bool const areTolerant : {false, true})
                for (double const size : {1.0, 1e-3})
                    for (int const each : {1, 3}) {
                        if (!areTolerant && fault.name == std::string("too short"))
                            continue; // it follows as far as it goes
                        SCOPED_TRACE(testing::Message() << sample.name << " of " << size << ", " << fault.name
                                                        << ", tolerant " << areTolerant << ", each " << each);
                        BODY* const body = moved(sample.make(), scale_transf(size, size, size));
                        if (areTolerant) makeTolerant(body);
                        double const area = areaOf(body);
                        // tolerant counts the edges that should be tolerant afterwards, then loses
                        // one for each that is, so zero means the numbers agree.
                        int place = 0, tolerant = 0;
                        for (ENTITY* const entity : edgesOf(body)) {
                            auto* const edge = static_cast<EDGE*>(entity);
                            // place goes up for every edge, but put is called only where each
                            // divides it: with 3, edges 0, 3 and 6 are damaged and those between
                            // stay sound. A plain edge without pcurves isn't at fault and must
                            // stay plain.
                            bool const isAtFault = place++ % each == 0 && fault.put(edge);
                            tolerant += isAtFault || is_TEDGE(edge);
                        }
                        EXPECT_FALSE(fix(body));
                        for (ENTITY* const edge : edgesOf(body)) tolerant -= bool(is_TEDGE(edge));
                        EXPECT_EQ(tolerant, 0);
                        EXPECT_EQ(flawsOf(body), "");
                        // Relative to the area, as bodies of size 1e-3 have a millionth of the
                        // surface.
                        EXPECT_NEAR(areaOf(body), area, 1e-5 * area);
                    }
}

// Pcurves find their side of a seam by their neighbours, some of which are as wrong as they are.
TEST_F(TolerantErrorsTest, PlainAndTolerantEdgesOfALoopAreMendedTogether) {
    for (Fault const& fault : faults)
        for (int tolerant = 1; tolerant < 7; ++tolerant) { // a bit an edge: two rims and the seam between them
            // Each mixture has a plain edge, for which this is no fault.
            if (fault.name == std::string("too short")) continue;
            SCOPED_TRACE(testing::Message() << fault.name << ", tolerant " << tolerant);
            BODY* const body = ofSplines(make_frustum({0, 0, 0}, {0, 0, 5}, 3, 2));
            int bit = 1;
            for (ENTITY* const entity : edgesOf(body)) {
                auto* edge = static_cast<EDGE*>(entity);
                TEDGE* made = nullptr;
                if (tolerant & bit && api_replace_edge_with_tedge(edge, made).ok()) edge = made;
                fault.put(edge);
                bit *= 2;
            }
            EXPECT_FALSE(fix(body));
            EXPECT_EQ(flawsOf(body), "");
        }
}

TEST_F(TolerantErrorsTest, ASurfaceReachesItsTolerantEdgesOnRequest) {
    for (bool const mayExtend : {false, true})
        for (BodyVariant const& variant : bodyVariants) {
            SCOPED_TRACE(variant.name);
            Ko_OptionDoc::ExtendIfPCrvOutsideSrf->SetValue(mayExtend);
            BODY* const body = variant.apply(make_patch());
            makeTolerant(body);
            double const area = areaOf(body);
            FACE* const face = first_face(body);
            QEBpar_box const whole = detail::surface_of(face)->param_range();
            // Cuts a tenth off the low end: a u range of 0 to 10 becomes 1 to 10, while the edges
            // stay where they were and so reach beyond the surface.
            QEBinterval const part(whole.u_range().interpolate(0.1), whole.u_range().high());
            std::unique_ptr<surface> const shorter(detail::surface_of(face)->subset({part, whole.v_range()}));
            face->set_geometry(make_surface(*shorter));
            EXPECT_FALSE(fix(body));
            // The full range is back only where extending was allowed. Without it the surface
            // stays short, and the body must be mended all the same.
            EXPECT_EQ(detail::surface_of(face)->param_range_u() >> whole.u_range(), mayExtend);
            EXPECT_EQ(flawsOf(body), "");
            EXPECT_NEAR(areaOf(body), area, 1e-4 * area);
        }
}

// A vertex that stands off the ends of its edges, and is wide enough for that.
void move(VERTEX* vertex, QEBvector const& by) {
    vertex->set_geometry(new APOINT(vertex->geometry()->coords() + by));
    TVERTEX* wide = nullptr;
    check_outcome(api_replace_vertex_with_tvertex(vertex, wide));
}

TEST_F(TolerantErrorsTest, AnEdgeWithinItsEndsIsReported) {
    BODY* const body = make_block({0, 0, 0}, {10, 10, 4});
    EDGE* const edge = make_short_start(static_cast<EDGE*>(edgesOf(body)[0]), 5e-5);
    move(edge->end(), 0.6 * (edge->start_position() - edge->end_position()));
    makeTolerant(body);
    EXPECT_FALSE(fix(body)) << "its pcurves are sound";
    // Empty pcurves give the fix something to mend, and only then is the short edge reported.
    for (ENTITY* const each : edgesOf(body)) dropPcurves(static_cast<EDGE*>(each));
    EXPECT_TRUE(fix(body));
    EXPECT_EQ(flawsOf(body), "");
    // A block has 12 edges and the short piece makes 13: it is reported, not removed.
    EXPECT_EQ(edgesOf(body).count(), 13);
}

// An edge that can't be brought to its face as a whole.
TEST_F(TolerantErrorsTest, AKinkedEdgeOffItsFaceIsSplit) {
    struct {
        char const* name;
        int teeth;
        double aside; // how far its vertices stand off
        // Left after the fix. Two edges aren't the blade, and a split gives two pieces a tooth: 2
        // + 2 * 2 = 6 and 2 + 2 * 4 = 10. With 3 the blade stayed whole, and the body keeps its
        // flaws.
        int edges;
    } const cases[] = {{"few teeth", 2, 1e-3, 6},
                       {"few teeth beside wide ends", 2, 0.5, 6},
                       {"many teeth", 4, 1e-3, 10},
                       {"many teeth beside wide ends", 4, 0.5, 3}};
    for (auto const& each : cases) {
        SCOPED_TRACE(each.name);
        Saw const saw(each.teeth, 0.3);
        TEDGE* blade = nullptr;
        check_outcome(api_replace_edge_with_tedge(saw.blade, blade));
        move_curve(blade, {0, 0, 5e-3});
        move(blade->start(), {each.aside, 0, 0});
        move(blade->end(), {-each.aside, 0, 0});
        EXPECT_TRUE(fix(saw.body));
        EXPECT_EQ(edgesOf(saw.body).count(), each.edges);
        EXPECT_EQ(flawsOf(saw.body) == "", each.edges > 3) << flawsOf(saw.body);
    }
}

TEST_F(TolerantErrorsTest, KernelOptionsAreBackOnEveryWayOut) {
    struct cancelled {};
    auto const options = [] {
        return std::pair(find_option("check_level")->as_int(), find_option("new_pcurve")->as_int());
    };
    for (bool const isCancelled : {false, true}) {
        kernel_test_plan plan;
        auto const before = options();
        // Both start as zeros, so a kernel call that was never reached fails the comparison with
        // 30.
        std::pair<int, int> meanwhile[2];
        plan.act("stch_check_and_fix_tedges_in_entity", [&] { meanwhile[0] = options(); });
        plan.act("tm_check_tedge_tcoedge_bad_geom", [&] {
            meanwhile[1] = options();
            if (isCancelled) throw cancelled();
        });
        BODY* const body = make_cube();
        makeTolerant(body);
        // Made after the body, so that it hears the events of the fix alone.
        VORNEventRecorder const heard;
        if (isCancelled)
            EXPECT_THROW(fix(body), cancelled);
        else
            EXPECT_FALSE(fix(body));
        EXPECT_EQ(options(), before);
        // While the fix works, check_level is 30 and new_pcurve is the opposite of what it was: 0
        // becomes 1, 1 becomes 0.
        for (auto const& seen : meanwhile) EXPECT_EQ(seen, std::pair(30, 1 - before.second));
        EXPECT_EQ(heard.GetLines().size(), isCancelled ? 3 : 4);
    }
}

TEST_F(TolerantErrorsTest, PartsWithoutGeometryArePassedOver) {
    for (bool const areTolerant : {false, true})
        for (sample_body const& sample : bodiesOfFaces()) {
            BODY* const body = sample.make();
            if (areTolerant) makeTolerant(body);
            for (ENTITY* const edge : edgesOf(body)) dropPcurves(static_cast<EDGE*>(edge));
            facesOf(body).front()->set_geometry(nullptr);
            static_cast<EDGE*>(edgesOf(body)[0])->set_geometry(nullptr);
            EXPECT_NO_THROW(fix(body));
        }
}

} // namespace
