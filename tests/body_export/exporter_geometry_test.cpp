/*
 * Compares the geometry that the exporter hands out with the kernel's own. Tests make a body, take
 * identifiers of its vertices, edges, coedges and faces from walk(), ask the exporter for the
 * point, curve or surface and evaluate it where the kernel's entity is evaluated. Others check how
 * long an answer lasts: it is kept for its topology until it is released by kind. Boxes and
 * persistent numbers are compared at the end.
 */
#include <gtest/gtest.h>

#include <string>

#include "attributes/VORNTolmBRepAttribTransfer.h"
#include "attributes/analytic_surface_attrib.h"
#include "platform/framework/documents/gk_geometry_exporter.h"
#include "platform/framework/geometry/curves.h"
#include "platform/framework/geometry/surfaces.h"
#include "platform/kernel/modelling/queries.h"
#include "tests/body_export/exported.h"
#include "tests/support/near_points.h"

namespace {

using Id = VORNIdentifier;

// The first entity of a kind below the body.
Id first(Exported const& source, std::string const& className) {
    Id found;
    // The walk cannot be stopped, so the check of IsValid() keeps later matches from replacing the
    // first. With no match the identifier stays as it was made, empty.
    walk(*source.exporter, source.body(), [&](Id const& id) {
        if (!found.IsValid() && id.GetClassName() == className) found = id;
    });
    return found;
}

VORNPoint3D pointOf(QEBposition const& position) { return {position.x, position.y, position.z}; }

} // namespace

TEST(ExporterGeometryTest, AnAnswerStaysUntilItIsReleased) {
    Exported const source({make_cube()});
    VORNTolmBRepExporter& exporter = *source.exporter;
    // `kind` is the number by which ReleaseGeometryOfTopology() knows the geometry in question: 0
    // for a vertex's point, 1 for an edge's curve, 4 for a face's surface.
    struct {
        char const* entity;
        QEBIResult (VORNBRepExporter::*ask)(Id const&, Id&);
        int kind;
    } const answers[] = {{"Ko_VertexTag", &VORNBRepExporter::GetVertexPoint, 0},
                         {"Ko_EdgeTag", &VORNBRepExporter::GetEdgeCurve, 1},
                         {"Ko_FaceTag", &VORNBRepExporter::GetFaceSurface, 4}};
    for (auto const& [entity, ask, kind] : answers) {
        SCOPED_TRACE(entity);
        Id const topology = first(source, entity);
        Id made, again, next;
        EXPECT_EQ((exporter.*ask)(topology, made), VORN_S_OK);
        // 3 is the kind of none of these answers, so nothing they name may be let go here.
        exporter.ReleaseGeometryOfTopology(topology, 3);
        // The native pointer alone has to find the kept answer; the other parts of this identifier
        // are left empty.
        EXPECT_EQ((exporter.*ask)(Id(topology.GetNativeEntity(), nullptr, nullptr, nullptr, {}), again), VORN_S_OK);
        EXPECT_EQ(made, again);
        exporter.ReleaseGeometryOfTopology(topology, kind);
        // The second release finds nothing left and must not disturb anything.
        exporter.ReleaseGeometryOfTopology(topology, kind);
        EXPECT_EQ((exporter.*ask)(topology, next), VORN_S_OK);
        EXPECT_FALSE(made == next) << "an identifier kept by the host came to name another object";
    }
}

TEST(ExporterGeometryTest, TheAnalyticSurfaceOutlivesItsAttribute) {
    BODY* const body = make_patch();
    auto* const kept = make_surface(plane({0, 0, 7}, QEBunit_vector(0, 0, 1)));
    VORNTolmBRepAttribTransfer::setAnalyticSurface(first_face(body), kept);
    Exported const source({body});
    VORNTolmBRepExporter& exporter = *source.exporter;
    Id const face = first(source, "Ko_FaceTag");
    Id spline, analytic, again;
    EXPECT_EQ(exporter.GetFaceSurface(face, spline), VORN_S_OK);
    EXPECT_EQ(exporter.GetFaceSurfaceAnalytic(face, analytic), VORN_S_OK);
    // The exporter has to hold the surface by itself now: neither the loss of the attribute nor a
    // release of kind 4 may take it away.
    find_attrib(first_face(body), ATTRIB_ANALYT_SURF_TYPE)->lose();
    exporter.ReleaseGeometryOfTopology(face, 4);
    EXPECT_EQ(exporter.GetFaceSurfaceAnalytic(face, again), VORN_S_OK);
    EXPECT_EQ(analytic, again);
    EXPECT_FALSE(analytic == spline);
    // The plane stands at height 7 with its normal along z, so z is 7 whatever the parameters.
    EXPECT_NEAR(static_cast<Gk_Surface3*>(analytic.GetNativeEntity())->eval({1, 2})[2], 7, 1e-9);
}

TEST(ExporterGeometryTest, AnswersLieOnTheKernelsGeometry) {
    for (sample_body const& sample : sample_bodies()) {
        SCOPED_TRACE(sample.name);
        Exported const source({sample.make()});
        VORNTolmBRepExporter& exporter = *source.exporter;
        VORNGeometryExporter* geometry = nullptr;
        ASSERT_EQ(exporter.GetGeometryExporter(geometry), VORN_S_OK);
        int curves = 0, surfaces = 0, points = 0;

        // A failed ASSERT leaves just this visitor, not the test, and the walk goes on with the
        // next entity.
        walk(exporter, source.body(), [&](Id const& id) {
            auto* const entity = static_cast<ENTITY*>(id.GetNativeEntity());
            Id answer;
            if (is_VERTEX(entity)) {
                double xyz[3];
                ASSERT_EQ(exporter.GetVertexPoint(id, answer), VORN_S_OK);
                ASSERT_EQ(geometry->GetPoint(answer, xyz), VORN_S_OK);
                expectNear({xyz[0], xyz[1], xyz[2]}, pointOf(static_cast<VERTEX*>(entity)->geometry()->coords()));
                ++points;
            } else if (is_EDGE(entity) && exporter.GetEdgeCurve(id, answer).IsSuccess()) {
                // Edges for which the exporter gives no curve do not get here and are passed over.
                auto const* const edge = static_cast<EDGE*>(entity);
                double range[2], xyz[3], tangent[3];
                bool forward = true;
                exporter.GetEdgeDomain(id, range);
                exporter.GetEdgeCurveOrientation(id, forward);
                for (double const share : {0.0, 0.3, 1.0}) {
                    double const t = std::lerp(range[0], range[1], share);
                    // A curve that runs against its edge has the negated parameter: for a range of
                    // 2 to 4 and a share of 0.3, t is 2.6 and the curve is asked at -2.6.
                    ASSERT_EQ(geometry->EvaluateCurve(answer, forward ? t : -t, xyz, tangent), VORN_S_OK);
                    expectNear({xyz[0], xyz[1], xyz[2]}, pointOf(edge->position_at(t)), 1e-6, "edge");
                }
                ++curves;
            } else if (is_FACE(entity)) {
                surface const& shape = *static_cast<FACE*>(entity)->geometry()->equation();
                double u[2], v[2], xyz[3], normal[3];
                ASSERT_EQ(exporter.GetFaceSurface(id, answer), VORN_S_OK);
                ASSERT_EQ(exporter.GetFaceSpan(id, u, v), VORN_S_OK);
                for (double const share : {0.1, 0.5, 0.8}) {
                    // With u and v at the same share, parameters given in the wrong order could
                    // pass; 0.1 here means a tenth along u and nine tenths along v.
                    QEBpar_pos const uv(std::lerp(u[0], u[1], share), std::lerp(v[0], v[1], 1.0 - share));
                    ASSERT_EQ(geometry->EvaluateSurface(answer, uv.u, uv.v, xyz, normal), VORN_S_OK);
                    expectNear({xyz[0], xyz[1], xyz[2]}, pointOf(shape.eval_position(uv)), 1e-6, "face");
                }
                ++surfaces;
            }
        });
        // Without this a walk that met nothing would pass.
        EXPECT_GT(curves + points, 0);
        EXPECT_EQ(surfaces > 0, exporter.GetNumberOfFacesFromBody(source.body().GetNativeEntity()) > 0);
    }
}

TEST(ExporterGeometryTest, APCurveLeadsToItsEdge) {
    Exported const source({make_patch()});
    int met = 0;
    walk(*source.exporter, source.body(), [&](Id const& id) {
        Id answer, edge;
        if (std::string(id.GetClassName()) != "Ko_CoedgeTag") return;
        ASSERT_EQ(source.exporter->GetCoedgePCurve(id, answer), VORN_S_OK);
        auto const* const coedge = static_cast<COEDGE*>(id.GetNativeEntity());
        auto const* const curve = static_cast<VORNCurve2D*>(answer.GetNativeEntity());
        double range[2];
        source.exporter->GetCoedgeDomain(id, range);
        // The curve gives u and v, which the face's surface turns into a point in space; the start
        // of the domain must fall on the start of the coedge.
        VORNPoint2D const uv = curve->base()->eval(range[0], nullptr);
        surface const& shape = *coedge->loop()->face()->geometry()->equation();
        expectNear(pointOf(shape.eval_position({uv[0], uv[1]})), pointOf(coedge->start_position()), 1e-6);
        ++met;
    });
    EXPECT_EQ(met, 4);
}

TEST(ExporterGeometryTest, BoxesAndNumbersAreTheKernels) {
    BODY* const body = make_block({1, 2, 3}, {4, 6, 8});
    Exported const source({body});
    VORNTolmBRepExporter& exporter = *source.exporter;
    double low[3] = {-1, -1, -1}, high[3] = {-1, -1, -1};
    EXPECT_EQ(exporter.GetBoundingBox(nullptr, low, high), VORN_S_OK);
    EXPECT_EQ(exporter.GetBoundingBoxOfLump(nullptr, low, high), VORN_S_OK);
    // Null is answered with success but leaves the corners alone: both are still -1, which makes
    // -2.
    EXPECT_EQ(low[0] + high[2], -2);
    auto const check = [&](char const* what) {
        expectNear({low[0], low[1], low[2]}, {1, 2, 3}, 1e-6, what);
        expectNear({high[0], high[1], high[2]}, {4, 6, 8}, 1e-6, what);
        // Cleared so that the next call cannot pass on the numbers of the last.
        std::fill_n(low, 3, 0.0);
        std::fill_n(high, 3, 0.0);
    };
    EXPECT_EQ(exporter.GetBoundingBox(source.body(), low, high), VORN_S_OK);
    check("identifier");
    EXPECT_EQ(exporter.GetBoundingBox(static_cast<void*>(body), low, high), VORN_S_OK);
    check("body");
    EXPECT_EQ(exporter.GetBoundingBoxOfLump(body->lump(), low, high), VORN_S_OK);
    check("lump");

    unsigned long id = 7, other = 7;
    EXPECT_EQ(exporter.GetPersistentIdentifier(nullptr, id), VORN_E_FAIL);
    EXPECT_EQ(id, 7u);
    EXPECT_EQ(exporter.GetPersistentIdentifier(body, id), VORN_S_OK);
    EXPECT_EQ(exporter.GetPersistentIdentifier(body->lump(), other), VORN_S_OK);
    EXPECT_NE(id, other);
}
