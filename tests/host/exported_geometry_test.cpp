// What an importer builds from the answers, held against the kernel's geometry.
#include <gtest/gtest.h>

#include <memory>

#include "foundation/conversions.h"
#include "platform/framework/geometry/curves.h"
#include "platform/framework/geometry/surfaces.h"
#include "tests/host/exported_document.h"
#include "tests/support/body_variants.h"
#include "tests/support/brep_reader.h"
#include "tests/support/geometry_reader.h"
#include "tests/support/near_points.h"

namespace {

// Only reports a failed request and then dereferences the pointer regardless, so the exporter has
// to supply one.
VORNGeometryExporter& geometryOf(ExportedDocument const& document) {
    VORNGeometryExporter* geometry = nullptr;
    EXPECT_EQ(document->GetGeometryExporter(geometry), VORN_S_OK);
    return *geometry;
}

// Does all its comparing in the constructor, so making a temporary is the whole check. Each
// question is answered up to three ways: as an importer would rebuild the geometry, as the
// exporter evaluates it, and as the wrapped object gives it. All are held against the kernel's own
// value.
class Comparison {
public:
    explicit Comparison(BODY* given)
        : document_(list_of({given})), geometry_(geometryOf(document_)), reader_(geometry_) {
        // The entities must be collected from the body that the exporter answers for. Those of the
        // given body would be unknown to it whenever a copy was made.
        auto* const body = static_cast<BODY*>(document_.body().GetNativeEntity()); // a copy, if it is placed
        ENTITY_LIST faces, edges, vertices;
        api_get_faces(body, faces);
        api_get_edges(body, edges);
        api_get_vertices(body, vertices);
        for (ENTITY* const face : faces) compare(static_cast<FACE*>(face));
        for (ENTITY* const edge : edges) compare(static_cast<EDGE*>(edge));
        for (ENTITY* const vertex : vertices) compare(static_cast<VERTEX*>(vertex));
    }

private:
    void compare(FACE* face) {
        VORNIdentifier id;
        // A failure here leaves only this face; the constructor goes on with the next one.
        ASSERT_EQ(document_->GetFaceSurface(idOf(face), id), VORN_S_OK);
        GeometryReader::Surface const imported = reader_.surface(id);
        Gk_Surface3Handle const wrapped = document_->GetWrappedSurface(face);
        surface const& shape = *face->geometry()->equation();
        // Surfaces of the type Other are allowed 2e-3, the rest 1e-6. Normals get ten times that,
        // so 2e-2 and 1e-5.
        double const tolerance = wrapped->base()->GetGkSurfaceType3() == Gk_SurfaceType3::Other ? 2e-3 : 1e-6;

        double u[2], v[2];
        EXPECT_EQ(document_->GetFaceSpan(idOf(face), u, v), VORN_S_OK);
        // Sixteen points for each face, of which the four with s in {0.3, 0.8} and t in {0.4, 0.9}
        // also have their normals compared.
        for (double const s : {0.0, 0.3, 0.8, 1.0}) // seams and poles stand at the ends
            for (double const t : {0.0, 0.4, 0.9, 1.0}) {
                VORNPoint2D const at(std::lerp(u[0], u[1], s), std::lerp(v[0], v[1], t));
                VORNPoint3D const point = Ko_Pt3(shape.eval_position(Ko_Pt2(at)));
                // The rebuilt surface may have parameters of its own, so the kernel's pair goes
                // through the map first. EvaluateSurface and the wrapped surface take the kernel's
                // pair as it is.
                VORNPoint2D const standard = imported.map.apply(at);
                expectNear(imported.point(standard[0], standard[1]), point, tolerance, "surface");
                Xyz evaluated, normal;
                EXPECT_EQ(geometry_.EvaluateSurface(id, at[0], at[1], evaluated, normal), VORN_S_OK);
                expectNear(evaluated, point, 1e-9, "evaluation");
                expectNear(wrapped->eval(at), point, 1e-9, "wrapped surface");
                // A normal need not be defined at a pole, so the border is left out of what
                // follows.
                if (s == 0.0 || s == 1.0 || t == 0.0 || t == 1.0) continue;

                bool isForward = false;
                document_->GetFaceSurfaceOrientation(idOf(face), isForward);
                VORNPoint3D const natural = imported.normal(standard[0], standard[1]);
                VORNPoint3D const own = Ko_Vec3(shape.unit_normal(QEBpar_pos(Ko_Pt2(at))));
                // Two flags decide the side on the imported surface: if they agree the natural
                // normal stands, otherwise it is turned round. On the kernel's side a nonzero face
                // sense turns it. The exporter's own normal, checked below, is the natural one
                // without either flag.
                expectNear(imported.sense == isForward ? natural : -natural, face->sense() ? -own : own, 10 * tolerance,
                           "normal");
                expectNear(normal, natural, 10 * tolerance, "natural normal");
            }
        // Coedges are reached through their face because a parameter curve can only be checked on
        // the surface it lies on.
        for (LOOP* const loop : detail::chain(face->loop()))
            for (COEDGE* const coedge : detail::ring(loop)) compare(coedge, imported, tolerance);
    }

    void compare(COEDGE* coedge, GeometryReader::Surface const& ground, double tolerance) {
        VORNIdentifier id;
        // Having no parameter curve is allowed, but both ways of asking must then agree. Such
        // coedges are not counted.
        if (!document_->GetCoedgePCurve(idOf(coedge), id).IsSuccess()) {
            EXPECT_FALSE(document_->GetWrappedPCurve(coedge).IsValid());
            return;
        }
        ++pcurves;
        auto const imported = reader_.pcurve(id);
        VORNCurve2DHandle const wrapped = document_->GetWrappedPCurve(coedge);
        double domain[2];
        EXPECT_EQ(document_->GetCoedgeDomain(idOf(coedge), domain), VORN_S_OK);
        for (double const s : {0.0, 0.2, 0.7, 1.0}) {
            double const t = std::lerp(domain[0], domain[1], s);
            VORNPoint2D const at = imported(t), standard = ground.map.apply(at);
            // A reversed coedge runs through the negated parameters. If its edge spans 2 to 5, the
            // coedge spans -5 to -2, and its start at t = -5 is the edge's point at 5.
            QEBposition const onEdge = coedge->edge()->position_at(coedge->sense() ? -t : t);
            // The curve and the edge only need to meet within the edge's own tolerance and the
            // fitting tolerance, so both are added to that of the surface.
            expectNear(ground.point(standard[0], standard[1]), Ko_Pt3(onEdge),
                       tolerance + QEBresfit + coedge->edge()->tolerance(), "parameter curve");
            VORNPoint2D const evaluated = wrapped->base()->eval(t, nullptr);
            expectNear({evaluated[0], evaluated[1], 0}, {at[0], at[1], 0}, 1e-9, "wrapped parameter curve");
        }
    }

    void compare(EDGE* edge) {
        VORNIdentifier id;
        QEBIResult const result = document_->GetEdgeCurve(idOf(edge), id);
        // An edge without a curve has to be refused, and there is nothing further to compare for
        // it.
        ASSERT_EQ(result, edge->geometry() ? VORN_S_OK : VORN_E_FAIL);
        if (!edge->geometry()) return;
        auto const imported = reader_.curve(id);
        VORNCurve3DHandle const wrapped = document_->GetWrappedCurve(edge);
        double domain[2];
        bool isForward = false;
        EXPECT_EQ(document_->GetEdgeDomain(idOf(edge), domain), VORN_S_OK);
        EXPECT_EQ(document_->GetEdgeCurveOrientation(idOf(edge), isForward), VORN_S_OK);
        for (double const s : {0.0, 0.3, 0.8, 1.0}) {
            double const t = std::lerp(domain[0], domain[1], s);
            VORNPoint3D const point = Ko_Pt3(edge->position_at(t));
            // The imported curve may run against the edge, and is then read at -t. The wrapped
            // curve already follows the edge and takes t itself.
            expectNear(imported(isForward ? t : -t), point, 1e-6, "curve");
            expectNear(wrapped->eval(t), point, 1e-9, "wrapped curve");
        }
    }

    void compare(VERTEX* vertex) {
        VORNIdentifier id;
        Xyz point, tagged;
        ASSERT_EQ(document_->GetVertexPoint(idOf(vertex), id), VORN_S_OK);
        EXPECT_EQ(geometry_.GetPoint(id, point), VORN_S_OK);
        EXPECT_EQ(document_->GetPoint(vertex, tagged), VORN_S_OK);
        // Points are handed over unchanged, so no deviation at all is allowed.
        expectNear(point, Ko_Pt3(vertex->geometry()->coords()), 0.0);
        expectNear(tagged, point, 0.0);
    }

    // The order of these three matters: members are initialised as declared, geometry_ is asked of
    // document_, and reader_ is built on geometry_.
    ExportedDocument document_;
    VORNGeometryExporter& geometry_;
    GeometryReader reader_;

public:
    // Set to 0 before the constructor's body runs, although it is declared last, so the counting
    // done there is kept.
    int pcurves = 0; // how many there were to compare
};

TEST(ExportedGeometryTest, LiesOnTheKernels) {
    // The braces are needed: Comparison(body); would be read as the declaration of a variable
    // called body.
    forEachBody(sample_bodies(), [](BODY* body) { Comparison{body}; });
    forEachBody(furtherShapes, [](BODY* body) { Comparison{body}; });
    forEachBody(fittedShapes, [](BODY* body) { Comparison{body}; });
}

// Circles are ellipses then, and their parameters and traces keep in step.
TEST(ExportedGeometryTest, StretchedBodiesLeaveAsTheyStand) {
    for (sample_body const& sample : sample_bodies()) {
        if (sample.make == make_tolerant_block) continue; // has edges off its faces
        for (double const turn : {0.0, 0.7}) {            // turned circles have other axes afterwards
            SCOPED_TRACE(testing::Message() << sample.name << ", turned by " << turn);
            BODY* const body = sample.make();
            QEBtransf placement = rotation_transf(turn, {0, 0, 0}, leaning);
            // The factors multiply to 0.5 * -2 * 1 = -1, so the body is mirrored as well as
            // stretched unevenly, and orientations are put to the test along with shapes.
            api_apply_transf(body, placement *= scale_transf(0.5, -2, 1));
            Comparison{body};
        }
    }
}

TEST(ExportedGeometryTest, ParameterCurvesLieOnTheImportedSurfaces) {
    int compared = 0;
    forEachBody(
        sample_bodies(), [&](BODY* body) { compared += Comparison(body).pcurves; }, withPCurves);
    // Coedges without a parameter curve pass silently, so the count shows that enough of them
    // really were compared.
    EXPECT_GT(compared, 1000);
}

} // namespace
