// Whatever the library gives out comes back as the same geometry, at the same parameters, wherever the import moves it.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "foundation/conversions.h"
#include "geometry_import/curves/VORNTolmCurveImporter.h"
#include "geometry_import/curves/VORNTolmPCurveImporter.h"
#include "geometry_import/surfaces/VORNTolmSurfaceImporter.h"
#include "model/ko_edgetag.h"
#include "platform/framework/base/tolerance.h"
#include "platform/framework/geometry/surfaces.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "tests/body_export/exported.h"
#include "tests/geometry_import/imported.h"
#include "tests/support/body_variants.h"
#include "tests/support/near_points.h"

namespace {

// Exports one body, imports its face surfaces, coedge parameter curves and edge curves again under
// a morph, and compares sampled points with the original's points moved by the same morph. The
// constructor does all the work, so making a temporary is a whole test. A face brings its coedges
// along, because a parameter curve is checked on the surface just made and through that surface's
// parameter map; edges follow on their own. Points are compared at corresponding parameters, so a
// right shape with a wrong parameterization fails too.
class RoundTrip {
public:
    RoundTrip(BODY* body, VORNMorph3D const& morph) : source_({body}), morph_(morph) {
        EXPECT_EQ(source_.exporter->GetGeometryExporter(geometry_), VORN_S_OK);
        ENTITY_LIST faces;
        api_get_faces(body, faces);
        for (ENTITY* const face : faces) bring(static_cast<FACE*>(face));
        for (ENTITY* const edge : edgesOf(body)) bring(static_cast<EDGE*>(edge));
    }

private:
    void bring(FACE* face) {
        VORNIdentifier id;
        double u[2], v[2];
        bool isForward = true;
        source_.exporter->GetFaceSurface(idOf(face), id);
        source_.exporter->GetFaceSpan(idOf(face), u, v);
        source_.exporter->GetFaceSurfaceOrientation(idOf(face), isForward);
        auto importer = importerOf(*geometry_, id, morph_, isForward, new Gk_Span(u, v));
        EXPECT_EQ(importer.CreateSurface(), VORN_S_OK);
        std::unique_ptr<surface> const made(importer.GetSurface());
        // A fatal assertion needs a function that returns void, which a constructor isn't. It
        // leaves only this call, so the remaining faces and edges are still tried.
        ASSERT_TRUE(made);
        Gk_BiLinMap const map = importer.GetSourceSurfaceParameterization();
        surface const& original = *face->geometry()->equation();
        bool const isFitted = source_.exporter->GetWrappedSurface(face)->base()->GetGkSurfaceType3() == 0;
        // The allowance is a length in the source and grows with the morph: at a scale factor of
        // 25.4, 2e-3 becomes 0.0508.
        double const tolerance = (isFitted ? 2e-3 : QEBresabs) * morph_.scaleFactor();

        for (double const s : {0.0, 0.3, 0.8, 1.0}) // seams and poles stand at the ends
            for (double const t : {0.0, 0.4, 0.9, 1.0}) {
                VORNPoint2D const at(std::lerp(u[0], u[1], s), std::lerp(v[0], v[1], t));
                QEBpar_pos const uv = Ko_Pt2(map.apply(at));
                expectNear(Ko_Pt3(made->eval_position(uv)), moved(Ko_Pt3(original.eval_position(Ko_Pt2(at))), morph_),
                           tolerance, "surface");
                // Normals are compared only at the four inner samples, since at a pole a normal
                // may not be defined.
                if (s == 0.0 || s == 1.0 || t == 0.0 || t == 1.0) continue;
                VORNPoint3D const outward =
                    moved(Ko_Vec3(QEBvector(original.unit_normal(QEBpar_pos(Ko_Pt2(at))))), morph_, true).Normalize();
                VORNPoint3D const normal = Ko_Vec3(QEBvector(made->unit_normal(uv)));
                // Two independent flips meet here: the importer's for the made surface, and the
                // face's sense for the original. Only after both do the normals point to the same
                // side of the face.
                expectNear(importer.IsForward() ? normal : -normal, face->sense() ? -outward : outward, 2e-2, "normal");
            }
        for (LOOP* const loop : detail::chain(face->loop()))
            for (COEDGE* const coedge : detail::ring(loop)) bring(coedge, *made, map, tolerance);
    }

    void bring(COEDGE* coedge, surface const& ground, Gk_BiLinMap const& map, double tolerance) {
        VORNIdentifier id;
        // A coedge for which the exporter gives no parameter curve has nothing to compare and is
        // passed over.
        if (!source_.exporter->GetCoedgePCurve(idOf(coedge), id).IsSuccess()) return;
        double range[2];
        source_.exporter->GetCoedgeDomain(idOf(coedge), range);
        VORNTolmPCurveImporter importer(geometry_, id, map, Gk_Domain(range[0], range[1], Gk_Def::FuzzKnot), {});
        EXPECT_EQ(importer.CreatePCurve(), VORN_S_OK);
        std::unique_ptr<bs2_curve_def> const made(importer.GetPCurve());
        ASSERT_TRUE(made);
        for (double const s : {0.0, 0.2, 0.7, 1.0}) {
            double const t = std::lerp(range[0], range[1], s);
            // A coedge against its edge counts with the opposite sign: its domain from -2 to -1
            // covers the edge from 2 to 1.
            QEBposition const onEdge = coedge->edge()->position_at(coedge->sense() ? -t : t);
            // The surface's tolerance arrives already scaled; the fit's and the edge's are source
            // lengths and are scaled here.
            expectNear(Ko_Pt3(ground.eval_position(bs2_curve_position(t, made.get()))), moved(Ko_Pt3(onEdge), morph_),
                       tolerance + (QEBresfit + coedge->edge()->tolerance()) * morph_.scaleFactor(), "parameter curve");
        }
    }

    void bring(EDGE* edge) {
        if (!edge->geometry()) return;
        double range[2];
        source_.exporter->GetEdgeDomain(idOf(edge), range);
        auto const corner = [&](VERTEX* at) {
            return new VERTEX(new APOINT(Ko_Pt3(moved(Ko_Pt3(at->geometry()->coords()), morph_))));
        };
        VERTEX* const start = corner(edge->start());
        // A closed edge gets one vertex for both ends; two vertices at the same place would
        // describe an open edge.
        auto* const made = new EDGE(start, edge->end() == edge->start() ? start : corner(edge->end()), nullptr, 0);
        VORNTolmCurveImporter(source_.exporter, idOf(edge), Ko_EdgeTag::of(made), morph_, false).CreateCurve();
        ASSERT_TRUE(made->geometry());
        for (double const s : {0.0, 0.3, 0.8, 1.0}) {
            double const t = std::lerp(range[0], range[1], s);
            expectNear(Ko_Pt3(made->position_at(t)), moved(Ko_Pt3(edge->position_at(t)), morph_),
                       QEBresabs * morph_.scaleFactor(), "edge");
        }
        QEBinterval const got = made->param_range();
        // Parameters don't grow with the morph, so this allowance isn't scaled.
        EXPECT_NEAR(got.length(), range[1] - range[0], 1e-6);
        api_del_entity(made);
    }

    Exported source_;
    VORNGeometryExporter* geometry_ = nullptr;
    VORNMorph3D morph_;
};

void bringAll(VORNMorph3D const& morph) {
    forEachBody(sample_bodies(), [&](BODY* body) { RoundTrip{body, morph}; });
    forEachBody(furtherShapes, [&](BODY* body) { RoundTrip{body, morph}; });
    forEachBody(fittedShapes, [&](BODY* body) { RoundTrip{body, morph}; });
    // The sample bodies run a second time after withPCurves, so that the check of parameter curves
    // has curves to work on.
    forEachBody(
        sample_bodies(),
        [&](BODY* body) {
            RoundTrip{body, morph};
        },
        withPCurves);
}

TEST(RoundTripTest, GeometryComesBackWhereItWas) { bringAll({}); }
TEST(RoundTripTest, GeometryComesBackTurnedShiftedAndGrown) { bringAll(slantingMorph(25.4)); }
TEST(RoundTripTest, GeometryComesBackMirrored) { bringAll(slantingMorph(0.1, true)); }

} // namespace
