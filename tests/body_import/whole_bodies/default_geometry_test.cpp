// Bodies come in through the importer that translates geometry to the letter.
#include <gtest/gtest.h>

#include "model/ko_bodytag.h"
#include "platform/kernel/modelling/conversion.h"
#include "tests/body_export/exported.h"
#include "tests/body_import/importing.h"
#include "tests/support/body_variants.h"
#include "tests/support/default_options.h"
#include "tests/support/faults.h"
#include "tests/support/scripted_body.h"
#include "tests/support/structure.h"

namespace {

// Hands the body back so that it can serve as a `prepare` function.
BODY* asSplines(BODY* body) {
    convert_to_spline(body);
    return body;
}

class DefaultGeometryTest : public DefaultOptionsTest {
protected:
    // The base class is constructed first, so this choice comes after whatever it does to the
    // options.
    DefaultGeometryTest() { Ko_OptionDoc::UseDefaultGeomImporter->SetValue(true); }

    void expectAllBack(BODY* (*prepare)(BODY*) = nullptr) {
        forEachBody(sample_bodies(), expectBack, prepare);
        forEachBody(furtherShapes, expectBack, prepare);
        forEachBody(furtherBodies, expectBack, prepare);
    }

private:
    static void expectBack(BODY* body) {
        // Bodies without a face in their first shell have nothing to compare. A lump is taken to
        // have a shell.
        if (!body->lump() || !body->lump()->shell()->face()) return;
        // One tolerant edge takes the whole body out of the check.
        for (ENTITY* const edge : edgesOf(body))
            if (static_cast<EDGE*>(edge)->tolerance() > 0) return; // healing gives tolerances back
        Exported const source({body});
        source.document->SetTranslatorName("Elsewhere"); // else the bodies would be copied
        // Told in millimetres and fetched in centimetres, so that a forgotten conversion shows in
        // the area.
        source.document->SetUnit(VORNUnitMillimetre);
        Imported const target(*source.exporter, {}, VORNUnitCentimetre);
        // Stops here if the count is wrong, before the first body is reached for.
        ASSERT_EQ(target.bodies().size(), 1u);
        BODY* const back = target.bodies()[0];
        EXPECT_EQ(structureOf(back), structureOf(body));
        // Ten millimetres to the centimetre make a hundred to the area: 600 becomes 6.
        double const area = areaOf(body) / 100;
        EXPECT_NEAR(areaOf(back), area, 1e-4 * area);
        // Compared with the faults of the source rather than with none, so a sample may have some
        // of its own.
        EXPECT_EQ(faultsOf(back), faultsOf(body));
    }
};

TEST_F(DefaultGeometryTest, BringsBodiesBack) { expectAllBack(); }
TEST_F(DefaultGeometryTest, BringsBodiesOfSplinesBack) { expectAllBack(asSplines); }

TEST_F(DefaultGeometryTest, BringsBodiesOfSplinesBackWithExactCurves) {
    Ko_OptionDoc::CreateIntCurve->SetValue(true);
    expectAllBack(asSplines);
}

TEST_F(DefaultGeometryTest, MakesCurvesBetweenFacesExactOnRequest) {
    // Both settings are tried, to show that the option makes the difference.
    for (bool const exact : {false, true}) {
        Ko_OptionDoc::CreateIntCurve->SetValue(exact);
        Exported const source({asSplines(make_cube())});
        source.document->SetTranslatorName("Elsewhere");
        Imported const target(*source.exporter);
        for (ENTITY* const edge : edgesOf(target.bodies().at(0))) {
            // The cast isn't checked. It relies on the edges of a body of splines arriving with
            // curves of this type.
            auto const& along = static_cast<intcurve const&>(*static_cast<EDGE*>(edge)->geometry()->equation());
            // An exact curve knows both of its surfaces. Without the option, one of the two would
            // still pass.
            EXPECT_EQ(along.surf1() && along.surf2(), exact);
        }
    }
}

// A source's vertex may lie a little beside the curve that closes there. One that lies farther off stays.
TEST_F(DefaultGeometryTest, PutsTheVertexOfAClosedCurveOntoIt) {
    // The first vertex lies 0.0005 off and must end up on the curve; the second lies 0.01 off and
    // must still be 0.01 away.
    for (auto const& [off, left] : {std::pair(0.0005, 0.0), {0.01, 0.01}}) {
        BODY* const body = asSplines(make_frustum({0, 0, 0}, {0, 0, 5}, 2, 2));
        EDGE* const rim = first_face(body)->loop()->start()->edge();
        // The test means nothing unless this edge closes in one vertex.
        ASSERT_EQ(rim->start(), rim->end());
        QEBposition const onCurve = rim->start_position();
        // Only the point of the vertex moves. The curve stays, and `onCurve` keeps the place where
        // it closes.
        rim->start()->geometry()->set_coords(onCurve + QEBvector(off, 0, 0));
        Exported const source({body});
        source.document->SetTranslatorName("Elsewhere");
        Imported const target(*source.exporter, {{"Healing", false}});
        // Larger than both expected distances; the vertex of the other rim is at least 5 away and
        // can't be mistaken for this one.
        double nearest = 1;
        ENTITY_LIST vertices;
        api_get_vertices(target.bodies().at(0), vertices);
        for (ENTITY* const vertex : vertices)
            nearest = std::min(nearest, onCurve.distance_to_point(static_cast<VERTEX*>(vertex)->geometry()->coords()));
        EXPECT_NEAR(nearest, left, 1e-6);
    }
}

// A host's own context may hold any motion, and that importer knows sizes only.
TEST_F(DefaultGeometryTest, MovesBodiesAsTheHostAsks) {
    Exported const source({make_cube()});
    source.document->SetTranslatorName("Elsewhere");
    VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument);
    VORNHandleOf<VORNTolmBRepImporter> const importer(new VORNTolmBRepImporter(document));
    Gk_ImportContext context(document, source.document);
    // A plain shift without turn or scale, so the area must stay 6 while the lowest corner goes
    // from the origin to (1, 2, 3).
    context.unitMorph = VORNMorph3D(VORNAffine3D(), {1, 2, 3});
    importer->ImportBRep(source.exporter, &context);
    BODY* const back = importer->GetBodyAt(0)->getDef();
    EXPECT_EQ(faultsOf(back), "");
    EXPECT_NEAR(areaOf(back), 6, 1e-6);
    EXPECT_LT((boxOf(back).first - QEBposition(1, 2, 3)).len(), 0.01);
}

// A source may use one surface for all that is level with it. Whoever deletes or places a body means that one alone.
TEST_F(DefaultGeometryTest, BodiesShareNoSurfaces) {
    ScriptedBody source;
    VORNIdentifier const ground = source.geometry.surface(VORNSurfacePlane, {0, 0, 0, 1, 0, 0, 0, 0, 1});
    for (double const at : {0, 10, 20}) {
        VORNIdentifier const face =
            source.polygon({source.vertex(at, 0, 0), source.vertex(at + 2, 0, 0), source.vertex(at, 1, 0)});
        // Each triangle gives up the surface it was made with for the one that the three share.
        source[face].surface = ground;
        source.looseFaces({face});
    }
    Imported const target(source);
    ASSERT_EQ(target.bodies().size(), 3u);
    // The first body is deleted and the second raised by 5 to see whether the third feels either.
    api_del_entity(target.bodies()[0]);
    moved(target.bodies()[1], translate_transf({0, 0, 5}));
    BODY* const last = target.bodies()[2];
    EXPECT_EQ(faultsOf(last), "");
    // This is a corner of the third triangle. Had it shared its plane with the second, the plane
    // would now lie at z = 5.
    EXPECT_TRUE(first_face(last)->geometry()->equation()->test_point_tol({20, 0, 0}, 1e-9));
}

TEST_F(DefaultGeometryTest, ClosesAnEdgeThatNamesNoVertex) {
    ScriptedBody source;
    // Neither start nor end is given. That the edge closes can be told only from its circle and a
    // domain of nearly 2 pi.
    VORNIdentifier const rim =
        source.add(VORNBRepExporter::VORNBRepTypeEdge,
                   {.curve = source.geometry.curve(VORN3DCurveCircle, {2, 0, 0, 0, 1, 0, 0, 0, 0, 1}),
                    .domain = {0, 6.283185307}});
    VORNIdentifier const ground = source.geometry.surface(VORNSurfacePlane, {0, 0, 0, 1, 0, 0, 0, 0, 1});
    source.looseFaces({source.face(ground, {source.loop({source.coedge(rim)})})});
    Imported const target(source);
    BODY* const disc = target.bodies().at(0);
    EXPECT_EQ(faultsOf(disc), "");
    // The circle has radius 2, hence 4 pi.
    EXPECT_NEAR(areaOf(disc), 4 * std::numbers::pi, 1e-3);
}

} // namespace
