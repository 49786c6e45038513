// Sibling libraries bring geometry in from outside, on several threads at once.
#include <gtest/gtest.h>

#include <memory>
#include <set>
#include <thread>
#include <vector>

#include "geometry_import/VORNTolmGeometryImporter.h"
#include "geometry_import/curves/VORNTolmCurveImporter.h"
#include "geometry_import/curves/VORNTolmPCurveImporter.h"
#include "model/ko_edgetag.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "tests/geometry_import/imported.h"
#include "tests/geometry_import/source_curves.h"
#include "tests/support/default_options.h"
#include "tests/support/near_points.h"

namespace {

VORNMorph3D const morph = slantingMorph(2.0);

// Brings in a plain line and then one edge curve for each element of numbers, writing the edge's
// number there. A fatal failure returns early and leaves the rest at 0, which the count of
// distinct numbers then also shows.
void bringCurves(ScriptedSource& source, std::vector<int>& numbers) {
    VORNIdentifier const line = source.curve(VORN3DCurveLine, {1, 2, 3, 0.5, -1, 2});
    VORNTolmCurveImporter importer(&source, line, {}, QEBresfit, morph, false, false);
    importer.CreateCurve();
    ASSERT_TRUE(importer.GetCurve());
    expectCurve(*importer.GetCurve(), source, line, morph, -1, 4);

    // The faces that this one would be the crossing of are not there yet, so it comes as the source's B-spline.
    VORNIdentifier const spline = source.curve(sourceSpline("clamped cubic"));
    // The same spline under another type, so the first one can serve as the expected shape.
    VORNIdentifier const crossing = source.curve(sourceSpline("clamped cubic"));
    source.geometry(crossing).type = VORN3DCurveIntersection;
    // Gives a point of the source's curve after the morph. The bare edge needs its ends there, at
    // the parameters 0 and 4 that bound the imported range.
    auto const end = [&](double t) {
        return QEBposition(Ko_Pt3(moved(GeometryReader(source).curve(spline)(t), morph)));
    };
    for (int& number : numbers) {
        EDGE* const edge = bareEdge(end(0), end(4));
        VORNTolmCurveImporter onEdge(&source, crossing, Ko_EdgeTag::of(edge), true, {0, 4, 1e-9}, morph, false);
        onEdge.CreateCurve();
        ASSERT_TRUE(edge->geometry());
        expectCurve(*edge->geometry()->equation(), source, spline, morph, 0, 4);
        Ko_AttribTransfer::getID(edge, number);
    }
}

void bringSurface(ScriptedSource& source, VORNIdentifier const& id) {
    double const unit[] = {0, 1};
    Gk_Span const span(unit, unit);
    // Covers the unit square in both parameters, which is also the range in which the result is
    // compared.
    VORNTolmSurfaceImporter importer(&source, id, true, new Gk_Span(span), morph, QEBresfit,
                                     VORNTolmSurfaceImporter::RepairDefault);
    EXPECT_EQ(importer.CreateSurface(), VORN_S_OK);
    std::unique_ptr<surface> const made(importer.GetSurface());
    expectSurface(importer, true, source, id, morph, span);

    // Degree 1 with the poles (0, 0) and (1, 1) makes the diagonal of the parameter square, so its
    // point at 0.3 is (0.3, 0.3).
    double const poles[] = {0, 0, 1, 1}, knots[] = {0, 1};
    int const multiplicities[] = {2, 2};
    VORNIdentifier const diagonal = source.pcurve({1, 2, poles, 2, knots, multiplicities, nullptr, false});
    // The parameter curve needs the parameterization found by the surface importer, so the surface
    // has to be created first.
    VORNTolmPCurveImporter onSurface(&source, diagonal, importer.GetSourceSurfaceParameterization(), {}, {});
    EXPECT_EQ(onSurface.CreatePCurve(), VORN_S_OK);
    std::unique_ptr<bs2_curve_def> const trace(onSurface.GetPCurve());
    auto const want = GeometryReader(source).surface(id);
    // Goes through trace and surface together: if the two disagreed in their parameters, the point
    // would miss the source's one at (0.3, 0.3).
    expectNear(Ko_Pt3(made->eval_position(bs2_curve_position(0.3, trace.get()))), moved(want.point(0.3, 0.3), morph));

    SURFACE* plain = nullptr; // as the source describes it
    // No morph is given here, so the expected point is the source's without being moved.
    EXPECT_EQ(VORNTolmGeometryImporter(&source, 1.0).ConvertSurface(id, plain), VORN_S_OK);
    expectNear(Ko_Pt3(plain->equation()->eval_position({0.3, 0.3})), want.point(0.3, 0.3));
}

class ImportsThreads : public DefaultOptionsTest {};

TEST_F(ImportsThreads, BringInEveryKindOfGeometry) {
    // Set before the threads start, since all of them read it.
    Ko_OptionDoc::CreateIntersectionCurve->SetValue(true);
    // The inner vectors have their full size already, and each thread gets one of them to itself.
    std::vector<std::vector<int>> numbers(4, std::vector<int>(20));
    {
        std::vector<std::jthread> hosts;
        for (std::vector<int>& own : numbers)
            hosts.emplace_back([&own] {
                // Four corners of a patch of degree 1 by 1. A flat one would end at (4, 5, 2), but
                // the last corner is (4, 5, 3), so the surface is twisted.
                double const corners[] = {0, 0, 0, 0, 5, 0, 4, 0, 2, 4, 5, 3}, knots[] = {0, 1};
                int const ends[] = {2, 2};
                // Each thread has its own source, so only the kernel and the library are shared
                // between them.
                ScriptedSource source;
                bringCurves(source, own);
                bringSurface(source, source.surface(VORNSurfaceCylinder, {5, 1, 2, 3, 0, 1, 0, 0.6, 0, 0.8}));
                bringSurface(source, source.surface(VORNBSplineNetDef3D(1, 1, 2, 2, corners, nullptr, 2, knots, ends, 2,
                                                                        knots, ends, false, false, false)));
                EXPECT_EQ(source.arraysOut(), 0);
            });
    }
    std::set<int> all; // edges are numbered through
    for (std::vector<int> const& own : numbers) all.insert(own.begin(), own.end());
    // Four threads with 20 edges each give 80 numbers. One number handed out twice would make the
    // set smaller.
    EXPECT_EQ(all.size(), 80u);
}

} // namespace
