/*
 * Checks the two repairs that part coincident control points, one for edge curves and one for face
 * surfaces. Each real part is turned into splines, damaged in one of the two ways and passed
 * through the repairs, and its text is compared after each step. The repair for the other kind has
 * to run before the right one, while there is still damage that it could wrongly touch.
 */
#include <gtest/gtest.h>

#include "PrivateInterfaces/ko_edgeutl.h"
#include "model/ko_bodytag.h"
#include "model/ko_edgetag.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/spline.h"
#include "tests/support/body_variants.h"
#include "tests/support/real_parts.h"
#include "tests/support/soundness.h"
#include "tests/support/spline_bodies.h"
#include "tests/support/structure.h"

namespace {

void spreadCurvePoles(BODY* body) { Ko_PostProcessUtil(Ko_BodyTag::of(body)).fixCurveCntrlPntCoincidence(); }
void spreadSurfacePoles(BODY* body) { Ko_PostProcessUtil(Ko_BodyTag::of(body)).fixSurfCntrlPntCoincidence(); }

// A surplus knot doubles a control point and leaves the shape as it is.
void doublePole(detail::spline_row& row) {
    // The knot goes in at 40 percent of the range, so at 4 on a range from 0 to 10.
    detail::insert_knot(row, 0.6 * row.low() + 0.4 * row.high(), row.degree + 1);
}

void doubleCurvePoles(BODY* body) {
    for (Ko_EdgeTag* const edge : Ko_BodyTag::of(body)->getEdges()) {
        if (!is_INTCURVE(edge->getDef()->geometry())) continue;
        auto* const shape = static_cast<intcurve*>(edge->getDef()->geometry()->change_equation());
        doublePole(*shape->cur()->get_cur());
        // The poles were edited in place through a raw pointer, so the curve has to be told.
        shape->cur()->get_cur()->changed();
    }
}

// The cast below has no type check, so each face must already lie on a spline surface.
void doubleSurfacePoles(BODY* body) {
    ENTITY_LIST faces;
    api_get_faces(body, faces);
    for (ENTITY* const entity : faces) {
        auto* const shape = static_cast<spline*>(static_cast<FACE*>(entity)->geometry()->change_equation());
        bs_surface_data& net = *shape->sur()->get_sur();
        detail::spline_row row = net.row_u();
        doublePole(row);
        // The row is a copy, and without writing it back the surface would keep its old poles.
        net.set_row_u(row);
        net.changed();
    }
}

TEST(ControlPoints, CoincidentOnesArePartedAndSoundBodiesStay) {
    struct {
        char const* name;
        void (*damage)(BODY*);
        void (*mend)(BODY*);
        void (*other)(BODY*);
    } const cases[] = {{"curves", doubleCurvePoles, spreadCurvePoles, spreadSurfacePoles},
                       {"surfaces", doubleSurfacePoles, spreadSurfacePoles, spreadCurvePoles}};
    for (real_part const& part : real_parts())
        for (auto const& each : cases) {
            SCOPED_TRACE(testing::Message() << part.name << ", " << each.name);
            BODY* const body = ofSplines(part.make());
            std::string const sound = text_of(body);
            each.mend(body);
            EXPECT_EQ(text_of(body), sound);
            each.damage(body);
            std::string const damaged = text_of(body);
            EXPECT_NE(damaged, sound);
            each.other(body);
            EXPECT_EQ(text_of(body), damaged);
            each.mend(body);
            std::string const mended = text_of(body);
            EXPECT_NE(mended, damaged);
            EXPECT_EQ(flawsOf(body), "");
            EXPECT_NEAR(areaOf(body), part.area, 1e-5 * part.area);
            // A second run must find nothing left to part.
            each.mend(body);
            EXPECT_EQ(text_of(body), mended);
        }
    forEachBody(sample_bodies(), [](BODY* body) {
        std::string const before = text_of(body);
        spreadCurvePoles(body);
        spreadSurfacePoles(body);
        EXPECT_EQ(text_of(body), before);
    });
}

} // namespace
