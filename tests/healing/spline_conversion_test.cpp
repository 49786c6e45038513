/*
 * Converts bodies to splines under each of four option settings and expects them to keep their
 * shape. The test walks a table of settings, resets the shared options, switches on those of the
 * row, and passes expectShapesKept a callback that converts a body and then looks at the surface
 * of each face.
 */
#include <gtest/gtest.h>

#include "model/ko_bodytag.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/tracks.h"
#include "tests/healing/converted_bodies.h"
#include "tests/support/default_options.h"

namespace {

class SplineConversionTest : public DefaultOptionsTest {};

std::vector<FACE*> facesOf(BODY* body) {
    std::vector<FACE*> faces;
    for (LUMP* const lump : detail::chain(body->lump()))
        for (SHELL* const shell : detail::chain(lump->shell()))
            for (FACE* const face : detail::chain(shell->face())) faces.push_back(face);
    return faces;
}

bool isPlainSpline(FACE const* face) {
    surface const* const shape = detail::surface_of(face);
    if (!is_spline(shape)) return false;
    auto const& own = static_cast<spline const&>(*shape);
    // A rational surface fails here, and so does a spline whose definition is of another type than
    // the exact one.
    return own.def().type() == exact_spl_sur::id() && !bs3_surface_rational_u(own.sur()) &&
           !bs3_surface_rational_v(own.sur());
}

// The ways that the options choose.
struct Way {
    char const* name;
    std::vector<VORNOption*> options;
    double accuracy;
};

std::vector<Way> ways() {
    return {{"all at once", {}, 1e-4},
            {"face by face", {Ko_OptionDoc::ScaleBndBoxCnvrtToSpline}, 1e-4},
            {"quintic", {Ko_OptionDoc::ConicAsNUBS}, 1e-4},
            {"quintic, simplified", {Ko_OptionDoc::ConicAsNUBS, Ko_OptionDoc::EnableSurfaceSimplification}, 1e-4}};
}

TEST_F(SplineConversionTest, BodiesOfSplinesHaveTheirOldShape) {
    for (Way const& way : ways()) {
        SCOPED_TRACE(way.name);
        // Options set for one row would otherwise still be on in the next.
        Ko_OptionDoc::Reset();
        for (VORNOption* const option : way.options) option->SetValue(true);
        expectShapesKept(way.accuracy, [](BODY* body) {
            // getDef must give back the same BODY: the conversion works in place, and facesOf
            // below goes on with the old pointer.
            EXPECT_EQ(Ko_BodyTag::of(body)->bspline(true, true)->getDef(), body);
            for (FACE* const face : facesOf(body)) EXPECT_TRUE(isPlainSpline(face));
        });
    }
}

} // namespace
