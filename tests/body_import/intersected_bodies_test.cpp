// A source may tell its edges as the curves in which two faces meet. They are worked out anew from the faces on
// request.
#include <gtest/gtest.h>

#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/modelling/conversion.h"
#include "tests/body_import/foreign_body.h"
#include "tests/body_import/importing.h"
#include "tests/support/body_variants.h"
#include "tests/support/default_options.h"
#include "tests/support/random_parts.h"
#include "tests/support/real_parts.h"
#include "tests/support/soundness.h"
#include "tests/support/structure.h"

namespace {

class IntersectedBodiesTest : public DefaultOptionsTest {};

// The part as it is, with the B-splines of its free-form twin for curves.
ForeignBody& tellIntersections(ForeignBody& source, BODY* twin) {
    // Comes before the twin is read: std::get below throws for a curve that isn't a B-spline.
    convert_to_spline(twin);
    ForeignBody freeForm(twin);
    // Edges are paired by index alone, so the twin has to be the same part made the same way, with
    // its edges in the same order.
    for (std::size_t i = 0; i < source.edges.size(); ++i) {
        ScriptedEntity &edge = source[source.edges[i]], &own = freeForm[freeForm.edges[i]];
        VORNScriptedGeometry const& shape = freeForm.geometry.geometry(own.curve);
        edge.curve = source.geometry.curve(std::get<VORNBSplineDef3D>(shape.spline), shape.scale, shape.shift);
        // Only the type changes. The spline's data stay in place as the curve to fall back on.
        source.geometry.geometry(edge.curve).type = VORN3DCurveIntersection;
        // Sense and domain belong to the spline's own direction and parameters, so they have to
        // come from the twin along with the curve.
        edge.sameSense = own.sameSense;
        std::copy_n(own.domain, 2, edge.domain);
    }
    return source;
}

// Where faces touch, and beside seams, the source's own curve is the better one.
TEST_F(IntersectedBodiesTest, EdgesRunWhereFacesMeetAndNoWorseThanTheSourceTells) {
    Ko_OptionDoc::CreateIntersectionCurve->SetValue(true);
    int exact = 0;
    for (bool const hasVertices : {true, false})
        for (real_part const& part : real_parts()) {
            SCOPED_TRACE(testing::Message() << part.name << (hasVertices ? "" : ", without points of its vertices"));
            ForeignBody source(part.make());
            tellIntersections(source, part.make());
            // Both vertex identifiers are emptied, so the import can't take an edge's ends from
            // them.
            if (!hasVertices)
                for (VORNIdentifier const& edge : source.edges) source[edge].start = source[edge].end = {};
            Imported const target(source, {{"Healing", false}});
            ASSERT_EQ(target.bodies().size(), 1u);
            BODY* const body = target.bodies()[0];
            EXPECT_NEAR(areaOf(body), part.area, 1e-5 * part.area);
            EXPECT_EQ(flawsOf(body), "");
            for (ENTITY* const edge : edgesOf(body)) {
                curve const* const along = static_cast<EDGE*>(edge)->geometry()->equation();
                // Adds 1 for a straight edge or an intcurve that knows its first surface. Other
                // edges add 0 and are no failure, since the source's own curve may be the better
                // one.
                exact += is_straight(along) || (is_intcurve(along) && static_cast<intcurve const*>(along)->surf1());
            }
        }
    // The sum runs over all parts, with and without vertices; a single part may add little or
    // nothing.
    EXPECT_GT(exact, 100);
}

// Two equal pipes that meet touch where their edges end.
TEST_F(IntersectedBodiesTest, EdgesEndWhereTheirFacesTouch) {
    Ko_OptionDoc::CreateIntersectionCurve->SetValue(true);
    for (random_kind const& kind : random_kinds()) {
        if (kind.name != std::string_view("crossing")) continue;
        for (unsigned seed = 0; seed < 10; ++seed) {
            SCOPED_TRACE(seed);
            // Made again below with the same seed, so that part and twin agree edge by edge, as
            // tellIntersections needs. The twin can't be the same body, because it is converted to
            // splines.
            random_part const part = kind.make(seed);
            ForeignBody source(part.body);
            Imported const target(tellIntersections(source, kind.make(seed).body), {{"Healing", false}});
            ASSERT_EQ(target.bodies().size(), 1u);
            BODY* const body = target.bodies()[0];
            EXPECT_NEAR(areaOf(body), part.area, 1e-5 * part.area);
            EXPECT_EQ(flawsOf(body), "");
            for (ENTITY* const edge : edgesOf(body)) {
                curve const* const along = static_cast<EDGE*>(edge)->geometry()->equation();
                // Stricter than the test above: each edge has to be an intcurve with a second
                // surface, so neither a straight line nor a plain copy of the source's spline
                // passes.
                EXPECT_TRUE(is_intcurve(along) && static_cast<intcurve const*>(along)->surf2());
            }
        }
    }
}

} // namespace
