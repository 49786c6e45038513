/*
 * Sets wrong form marks on spline curves and surfaces, or pulls the ends of closed splines apart,
 * and checks that the repairs of Ko_PostProcessUtil undo it. Bodies are compared by their text,
 * which shows whether a step touched anything. The damage is written straight into the spline data
 * through change_equation, so edges and vertices stay as they were. The two tests that do damage
 * also count how often it took hold, since a run in which nothing was damaged would prove nothing.
 */
#include <gtest/gtest.h>

#include <functional>

#include "PrivateInterfaces/ko_edgeutl.h"
#include "model/ko_bodytag.h"
#include "model/ko_edgetag.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/tracks.h"
#include "tests/support/body_variants.h"
#include "tests/support/real_parts.h"
#include "tests/support/soundness.h"
#include "tests/support/spline_bodies.h"
#include "tests/support/structure.h"

namespace {

void fixCurves(BODY* body) { Ko_PostProcessUtil(Ko_BodyTag::of(body)).fixCurveForms(); }
void closeCurves(BODY* body) { Ko_PostProcessUtil(Ko_BodyTag::of(body)).MakeCurvesClosed(); }
void fixSurfaces(BODY* body) { Ko_PostProcessUtil(Ko_BodyTag::of(body)).fixSurfaceForms(); }

void forEachShape(std::function<void(BODY*)> const& use) {
    forEachBody(sample_bodies(), use);
    forEachBody(sample_bodies(), use, ofSplines);
    for (real_part const& part : real_parts())
        for (bool const splines : {false, true}) {
            SCOPED_TRACE(part.name);
            use(splines ? ofSplines(part.make()) : part.make());
        }
}

TEST(SplineForms, SoundBodiesStayAsTheyAre) {
    forEachShape([](BODY* body) {
        // One text serves for the three checks, so a step that changes something fails the later
        // ones as well; the first failure names the step.
        std::string const before = text_of(body);
        fixCurves(body);
        EXPECT_EQ(text_of(body), before);
        closeCurves(body);
        EXPECT_EQ(text_of(body), before);
        fixSurfaces(body);
        EXPECT_EQ(text_of(body), before);
    });
}

// The shape stays, so the right marks are those that were there before.
TEST(SplineForms, WrongMarksGo) {
    int changed = 0;
    std::vector<BODY*> bodies;
    for (sample_body const& sample : sample_bodies()) bodies.push_back(ofSplines(sample.make()));
    for (real_part const& part : real_parts()) bodies.push_back(ofSplines(part.make()));
    // The three marks are tried on the same body, and what one round leaves is the start of the
    // next. Periodic has to come last, as a body may keep it and would then no longer start from
    // its right marks.
    for (BODY* const body : bodies)
        for (int const form : {bs_open, bs_closed, bs_periodic}) {
            std::string const before = text_of(body);
            for (Ko_EdgeTag* const edge : Ko_BodyTag::of(body)->getEdges()) {
                CURVE* const shape = edge->getDef()->geometry();
                if (is_INTCURVE(shape)) static_cast<intcurve*>(shape->change_equation())->cur()->get_cur()->form = form;
            }
            ENTITY_LIST faces;
            api_get_faces(body, faces);
            for (ENTITY* const entity : faces) {
                SURFACE* const shape = static_cast<FACE*>(entity)->geometry();
                if (!is_SPLINE(shape)) continue;
                bs_surface_data& net = *static_cast<spline*>(shape->change_equation())->sur()->get_sur();
                net.form_u = net.form_v = form;
            }
            changed += text_of(body) != before;
            fixCurves(body);
            fixSurfaces(body);
            if (text_of(body) == before) continue;
            EXPECT_EQ(form, bs_periodic); // which may stay at a corner
            EXPECT_EQ(flawsOf(body), "");
        }
    EXPECT_GT(changed, 50);
}

// A closed edge whose spline stops short of its own start.
int openAt(BODY* body, double gap) {
    int opened = 0;
    for (ENTITY* const entity : edgesOf(body)) {
        auto* const edge = static_cast<EDGE*>(entity);
        if (!edge->geometry() || edge->start() != edge->end() || !is_INTCURVE(edge->geometry())) continue;
        auto* const shape = static_cast<intcurve*>(edge->geometry()->change_equation());
        bs3_curve_def* const own = shape->cur();
        int const last = own->get_cur()->count() - 1;
        // The last control point moves back along the end tangent, by the gap times that tangent.
        // Its weight stays, and the mark becomes open because the ends no longer meet.
        QEBvector const back = -gap * bs3_curve_end_tangent(own);
        bs3_curve_set_ctrlpt(own, last, own->get_cur()->point(last) + back, own->get_cur()->weight(last));
        bs3_curve_set_open(own);
        ++opened;
    }
    return opened;
}

TEST(SplineForms, CurvesThatAlmostMeetThemselvesAreClosed) {
    int closed = 0;
    for (real_part const& part : real_parts())
        for (double const gap : {1e-5, 9e-4}) {
            SCOPED_TRACE(testing::Message() << part.name << ", gap " << gap);
            BODY* const body = ofSplines(part.make());
            if (!openAt(body, gap)) continue;
            ++closed;
            closeCurves(body);
            fixCurves(body);
            EXPECT_EQ(flawsOf(body), "");
            EXPECT_NEAR(areaOf(body), part.area, 1e-5 * part.area);
            // Once closed, a curve must count as closed: a second run may not change the text.
            std::string const mended = text_of(body);
            closeCurves(body);
            EXPECT_EQ(text_of(body), mended);
        }
    // A part counts once for each of the two gaps, so more than 4 needs at least three parts with
    // a closed spline edge.
    EXPECT_GT(closed, 4);
}

} // namespace
