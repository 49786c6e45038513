// Geometry that the library gives out, read back to the letter, lies where it was.
#include <gtest/gtest.h>

#include <cmath>

#include "geometry_import/VORNTolmGeometryImporter.h"
#include "platform/framework/documents/geometry_exporter.h"
#include "platform/framework/geometry/kinds.h"
#include "platform/framework/geometry/surfaces.h"
#include "tests/body_export/exported.h"
#include "tests/support/body_variants.h"

namespace {

// Exports a body, reads its free geometry back at twice the size, and compares each shape with the
// kernel's original enlarged by the same factor. All the work happens in the constructor;
// afterwards the two counters tell how much came back.
class FreeRoundTrip {
public:
    explicit FreeRoundTrip(BODY* body) : source_({body}) {
        EXPECT_EQ(source_.exporter->GetGeometryExporter(geometry_), VORN_S_OK);
        VORNTolmGeometryImporter importer(geometry_, 2.0);
        ENTITY_LIST faces;
        api_get_faces(body, faces);
        for (ENTITY* const face : faces) bring(importer, static_cast<FACE*>(face));
        for (ENTITY* const edge : edgesOf(body)) bring(importer, static_cast<EDGE*>(edge));
    }

    int surfaces = 0, pcurves = 0; // that came back

private:
    void bring(VORNTolmGeometryImporter& importer, FACE* face) {
        VORNIdentifier id;
        int type = VORNSurfaceNone;
        double u[2], v[2];
        source_.exporter->GetFaceSurface(idOf(face), id);
        source_.exporter->GetFaceSpan(idOf(face), u, v);
        geometry_->GetSurfaceType(id, type);
        SURFACE* made = nullptr;
        // Types numbered above VORNSurfaceBSpline must be refused, and the others must convert. A
        // failed assertion leaves only this function, so the remaining faces are still tried.
        ASSERT_EQ(importer.ConvertSurface(id, made), type > VORNSurfaceBSpline ? VORN_E_FAIL : VORN_S_OK);
        if (!made) return;
        ++surfaces;

        // Type 0 marks a surface that the export had to approximate; its points may be off by 4e-3
        // instead of 2e-6.
        bool const isFitted = source_.exporter->GetWrappedSurface(face)->base()->GetGkSurfaceType3() == 0;
        for (double const s : {0.0, 0.3, 0.8, 1.0}) // seams and poles stand at the ends
            for (double const t : {0.0, 0.4, 0.9, 1.0}) {
                QEBpar_pos const uv(std::lerp(u[0], u[1], s), std::lerp(v[0], v[1], t));
                QEBposition const point = face->geometry()->equation()->eval_position(uv) * grown;
                EXPECT_TRUE(made->equation()->test_point_tol(point, isFitted ? 4e-3 : 2e-6)) << uv.u << ' ' << uv.v;
            }
        // Parameter curves come after their surface, because each is converted onto the entity
        // just made. On a spline surface none may be refused.
        for (LOOP* const loop : detail::chain(face->loop()))
            for (COEDGE* const coedge : detail::ring(loop)) bring(importer, coedge, *made, type == VORNSurfaceBSpline);
    }

    void bring(VORNTolmGeometryImporter& importer, COEDGE* coedge, SURFACE& ground, bool isNeeded) {
        VORNIdentifier id;
        // A coedge for which the source has no parameter curve is skipped, not counted as a
        // failure.
        if (!source_.exporter->GetCoedgePCurve(idOf(coedge), id).IsSuccess()) return;
        double range[2];
        source_.exporter->GetCoedgeDomain(idOf(coedge), range);
        PCURVE* made = nullptr;
        bool const converted = importer.ConvertPCurve(id, ground, made) == VORN_S_OK;
        ASSERT_TRUE(converted || !isNeeded);
        if (!converted) return;
        ++pcurves;
        for (double const s : {0.0, 0.2, 0.7, 1.0}) {
            double const t = std::lerp(range[0], range[1], s);
            // A reversed coedge counts by the edge's negated parameter: its 2 to 3 is -2 to -3 on
            // the edge.
            QEBposition const want = coedge->edge()->position_at(coedge->sense() ? -t : t) * grown;
            // Goes the whole way round, through the new parameter curve and then the new surface,
            // so an error in either shows as a distance.
            EXPECT_LE(want.distance_to_point(ground.equation()->eval_position(made->equation().eval(t))), 2e-3);
        }
    }

    void bring(VORNTolmGeometryImporter& importer, EDGE* edge) {
        // Edges may have no curve, and then there is nothing to convert.
        if (!edge->geometry()) return;
        VORNIdentifier id;
        source_.exporter->GetEdgeCurve(idOf(edge), id);
        CURVE* made = nullptr;
        ASSERT_EQ(importer.ConvertCurve(id, made), VORN_S_OK);
        for (double const s : {0.0, 0.3, 0.8, 1.0}) {
            QEBposition const point = edge->position_at(edge->param_range().interpolate(s)) * grown;
            EXPECT_TRUE(made->equation()->test_point_tol(point, 2e-6));
        }
    }

    // Must equal the factor given to the importer in the constructor.
    QEBtransf const grown = scale_transf(2, 2, 2);
    Exported source_;
    VORNGeometryExporter* geometry_ = nullptr;
};

TEST(FreeGeometryRoundTripTest, ShapesLieWhereTheyWere) {
    int surfaces = 0, pcurves = 0;
    auto const bring = [&](BODY* body) {
        FreeRoundTrip const trip(body);
        surfaces += trip.surfaces;
        pcurves += trip.pcurves;
    };
    forEachBody(sample_bodies(), bring);
    forEachBody(furtherShapes, bring);
    forEachBody(fittedShapes, bring);
    // Refused shapes are passed over quietly, so these lower bounds make sure that enough was
    // really compared.
    EXPECT_GT(surfaces, 100);
    EXPECT_GT(pcurves, 50);
}

} // namespace
