// Bodies come in through the importer that translates geometry to the letter.
#include <gtest/gtest.h>

#include "platform/kernel/modelling/conversion.h"
#include "tests/body_import/importing.h"
#include "tests/model/exported.h"
#include "tests/support/body_variants.h"
#include "tests/support/default_options.h"
#include "tests/support/faults.h"
#include "tests/support/scripted_body.h"
#include "tests/support/structure.h"

namespace {

// Exports sample bodies, imports them again through the default geometry importer and compares
// structure, area and faults with the originals. The fixture switches that importer on before each
// test, and expectAllBack runs the comparison over the samples, as they are or converted to
// splines first. Two further tests look at single results: the surfaces attached to the curves
// between faces, and an edge without vertices. The translator's name must be changed before the
// import, or the geometry would not be translated at all.
BODY* asSplines(BODY* body) {
    convert_to_spline(body);
    return body;
}

class DefaultGeometryTest : public DefaultOptionsTest {
protected:
    DefaultGeometryTest() { Ko_OptionDoc::UseDefaultGeomImporter->SetValue(true); }

    void expectAllBack(BODY* (*prepare)(BODY*) = nullptr) { forEachBody(sample_bodies(), expectBack, prepare); }

private:
    static void expectBack(BODY* body) {
        // Passes over bodies without faces, such as wires, which have no area to compare. The lump
        // is tested first because the shell is reached through it.
        if (!body->lump() || !body->lump()->shell()->face()) return;
        for (ENTITY* const edge : edgesOf(body))
            if (static_cast<EDGE*>(edge)->tolerance() > 0) return; // healing gives tolerances back
        Exported const source({body});
        source.document->SetTranslatorName("Elsewhere"); // else the bodies would be copied
        source.document->SetUnit(VORNUnitMillimetre);
        Imported const target(*source.exporter);
        ASSERT_EQ(target.bodies().size(), 1u);
        BODY* const back = target.bodies()[0];
        EXPECT_EQ(structureOf(back), structureOf(body));
        // Relative to the size of the body: an area of 600 may be off by 0.06.
        EXPECT_NEAR(areaOf(back), areaOf(body), 1e-4 * areaOf(body));
        // Compared with the original and not with an empty string, so a sample that has faults of
        // its own must come back with the same ones.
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
    for (bool const exact : {false, true}) {
        Ko_OptionDoc::CreateIntCurve->SetValue(exact);
        // The conversion to splines comes first because the loop below casts the curve of every
        // edge to intcurve, which a straight line would not be.
        Exported const source({asSplines(make_cube())});
        source.document->SetTranslatorName("Elsewhere");
        Imported const target(*source.exporter);
        for (ENTITY* const edge : edgesOf(target.bodies().at(0))) {
            auto const& along = static_cast<intcurve const&>(*static_cast<EDGE*>(edge)->geometry()->equation());
            // An exact curve carries the surfaces of both adjoining faces; without the option at
            // least one of them is absent.
            EXPECT_EQ(along.surf1() && along.surf2(), exact);
        }
    }
}

TEST_F(DefaultGeometryTest, ClosesAnEdgeThatNamesNoVertex) {
    ScriptedBody source;
    // The edge has a curve and a domain but no vertices. The domain is a full turn rounded to nine
    // decimals, so its ends miss each other by less than 1e-9 and must still be taken as closed.
    VORNIdentifier const rim =
        source.add(VORNBRepExporter::VORNBRepTypeEdge,
                   {.curve = source.geometry.curve(VORN3DCurveCircle, {2, 0, 0, 0, 1, 0, 0, 0, 0, 1}),
                    .domain = {0, 6.283185307}});
    VORNIdentifier const ground = source.geometry.surface(VORNSurfacePlane, {0, 0, 0, 1, 0, 0, 0, 0, 1});
    source.looseFaces({source.face(ground, {source.loop({source.coedge(rim)})})});
    Imported const target(source);
    BODY* const disc = target.bodies().at(0);
    EXPECT_EQ(faultsOf(disc), "");
    // The disc has radius 2, so its area is π · 2², about 12.566.
    EXPECT_NEAR(areaOf(disc), 4 * std::numbers::pi, 1e-3);
}

} // namespace
