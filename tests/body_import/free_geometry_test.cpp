// Surfaces, curves and points that belong to no body become bodies of their own.
#include <gtest/gtest.h>

#include <numbers>
#include <string>
#include <vector>

#include "attributes/VORNTolmBRepAttribTransfer.h"
#include "model/ko_bodytag.h"
#include "model/walks.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"
#include "platform/framework/documents/import_machine.h"
#include "platform/kernel/entities/model_file.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/runtime/messages.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/body_import/importing.h"
#include "tests/geometry_import/imported.h"
#include "tests/support/default_options.h"
#include "tests/support/faults.h"
#include "tests/support/near_points.h"
#include "tests/support/scripted_body.h"
#include "tests/support/soundness.h"
#include "tests/support/structure.h"

namespace {

using Id = VORNIdentifier;
using Transfer = VORNTolmBRepAttribTransfer;
constexpr double pi = std::numbers::pi;

// With the default geometry importer, too, all of it arrives as without.
class FreeGeometryTest : public DefaultOptionsTest, public testing::WithParamInterface<bool> {
protected:
    // The option is set after the base class has been constructed, and so on top of what that
    // does. Each test runs twice, with false and with true.
    FreeGeometryTest() { Ko_OptionDoc::UseDefaultGeomImporter->SetValue(GetParam()); }
    ScriptedBody source;
};
INSTANTIATE_TEST_SUITE_P(EachImporter, FreeGeometryTest, testing::Bool());

bool has(ENTITY* entity, char const* attribute) { return Ko_AttribTransfer::IsAttribPresent(entity, attribute); }

// Takes the first edge, so the body must have one. The bodies of points and curves in these tests
// do.
EDGE* edgeOf(BODY* body) { return static_cast<EDGE*>(found(api_get_edges, body)[0]); }

TEST_P(FreeGeometryTest, PointsBecomeMarkedBodiesAtTheirPlaces) {
    // Hides the fixture's source, because the unit is given at construction.
    ScriptedBody source("Scripted", VORNUnitInch);
    // With z told as -x, the third coordinate can be checked against the first after scaling,
    // without a second list.
    for (double const x : {1, 2, 3, 4}) source.freePoints.push_back(source.geometry.point(x, 0, -x));
    // The second call fails, so the point at x = 2 is lost while those after it must still arrive.
    source.geometry.failNext("GetPoint", VORN_E_FAIL, 2); // which makes no body
    VORNEventRecorder const events;
    Imported const target(source);
    std::vector<double> places;
    for (BODY* const body : target.bodies()) {
        EXPECT_TRUE(Transfer::IsFreePoint(body));
        EDGE const* const edge = edgeOf(body);
        // A point is carried by an edge that has no curve and one vertex for both ends.
        EXPECT_EQ(edge->geometry(), nullptr);
        EXPECT_EQ(edge->start(), edge->end());
        EXPECT_EQ(edge->start_position().z, -edge->start_position().x);
        places.push_back(edge->start_position().x);
        EXPECT_EQ(faultsOf(body), "");
    }
    // Inches become millimetres, and 50.8 is missing for the point that failed. The doubles are
    // compared without tolerance.
    EXPECT_EQ(places, (std::vector<double>{25.4, 3 * 25.4, 4 * 25.4}));
    std::string counted;
    for (auto const& event : events.GetEvents<VORNStartTranslateEntityEvent>())
        if (event.kind == "FreePoint") counted += std::to_string(event.number) + " ";
    // The failed point is counted too: an event tells that work on an entity begins, not that a
    // body came of it.
    EXPECT_EQ(counted, "1 2 3 4 ");
}

TEST_P(FreeGeometryTest, CurvesKeepTheirDomain) {
    struct Case {
        char const* name;
        Id curve;
        double low, high; // as the source tells, if it can
        // On the circle of radius 2 a parameter span s is 2 s long: from 1 to 3 gives 4, a full
        // turn 4 pi. Where the source tells no usable domain, the span is 1, which gives 2 on the
        // circle and 1 on the line.
        double length;
        // Expected for the line even where it has a domain, and for the circle only where the
        // source fails to tell one.
        bool isUnbounded;
    };
    Id const line = source.geometry.curve(VORN3DCurveLine, {1, 0, 0, 0, 1, 0});
    Id const circle = source.geometry.curve(VORN3DCurveCircle, {2, 0, 0, 0, 1, 0, 0, 0, 0, 1});
    for (bool const withAttributes : {true, false})
        for (Case const& each : {Case{"line", line, -1, 4, 5, true},
                                 {"arc", circle, 1, 3, 4, false},
                                 {"arc whose end comes first", circle, 3, 1, 4, false},
                                 {"circle", circle, 0, 2 * pi, 4 * pi, false},
                                 {"curve of no domain", circle, 0, 0, 2, true},
                                 {"endless line", line, 0, 0, 1, true}}) {
            SCOPED_TRACE(testing::Message() << each.name << ", attributes " << withAttributes);
            Ko_OptionDoc::TransferAttribute->SetValue(withAttributes);
            source.freeCurves = {each.curve};
            // Both ends are written in each pass, as several cases share the record of one circle
            // or line.
            source.geometry.geometry(each.curve).uRange[0] = each.low;
            source.geometry.geometry(each.curve).uRange[1] = each.high;
            // The length 2 picks out the case of no domain; no other case has it. The failure must
            // be ordered before the import asks.
            if (each.length == 2) source.geometry.failNext("GetCurveDomain", VORN_E_FAIL);
            Imported const target(source);
            ASSERT_EQ(target.bodies().size(), 1u);
            BODY* const wire = target.bodies()[0];
            EXPECT_TRUE(Transfer::IsFreeCurve(wire));
            EXPECT_NEAR(edgeOf(wire)->length(), each.length, 1e-9);
            // The mark is an attribute, so it also needs the option that transfers attributes.
            EXPECT_EQ(has(edgeOf(wire), "QEBATTRIB_UNBOUNDED_CURVE"), withAttributes && each.isUnbounded);
            EXPECT_EQ(faultsOf(wire), "");
        }
}

// A surface is taken as far as it goes. Where it meets itself, or ends in a tip, the face has a loop of one point.
TEST_P(FreeGeometryTest, SurfacesBecomeFacesWithTheirApexes) {
    struct Case {
        char const* name;
        VORNSurfaceType type;
        std::vector<double> numbers;
        std::vector<double> apexes; // their z, in the order of the loops
    };
    // The tube of the spindle torus, radius 3 about a circle of radius 1, meets the axis at sqrt(3
    // * 3 - 1 * 1) = 2.83 above and below the centre. That centre lies at z = 1, so the tips are
    // at 3.83 and -1.83. Where both radii are 3, the two tips fall together in the centre. With 5
    // and 2 the tube does not reach the axis, and there is no loop. The cone has radius 3 at z = 0
    // and an angle of 45 degrees, so its tip lies 3 lower.
    double const height = std::sqrt(9.0 - 1.0);
    for (Case const& each :
         {Case{"full torus", VORNSurfaceTorus, {5, 2, 0, 0, 1, 1, 0, 0, 0, 0, 1}, {}},
          {"spindle torus", VORNSurfaceTorus, {1, 3, 0, 0, 1, 1, 0, 0, 0, 0, 1}, {1 + height, 1 - height}},
          {"horn torus", VORNSurfaceTorus, {3, 3, 0, 0, 1, 1, 0, 0, 0, 0, 1}, {1}},
          {"sphere", VORNSurfaceSphere, {3, 0, 0, 0, 1, 0, 0, 0, 0, 1}, {}},
          {"cylinder", VORNSurfaceCylinder, {3, 0, 0, 0, 1, 0, 0, 0, 0, 1}, {}},
          {"cone", VORNSurfaceCone, {3, pi / 4, -std::sqrt(0.5), 0, 0, 0, 1, 0, 0, 0, 0, 1}, {-3}}}) {
        SCOPED_TRACE(each.name);
        source.freeSurfaces = {source.geometry.surface(each.type, each.numbers)};
        Imported const target(source);
        ASSERT_EQ(target.bodies().size(), 1u);
        BODY* const sheet = target.bodies()[0];
        EXPECT_TRUE(Transfer::IsFreeSurface(sheet));
        FACE* const face = sheet->lump()->shell()->face();
        EXPECT_EQ(face->sides(), 1);
        std::vector<LOOP*> const loops = detail::chain(face->loop());
        // The number of loops is settled first, since the loop below indexes both lists alike.
        ASSERT_EQ(loops.size(), each.apexes.size());
        for (std::size_t i = 0; i < loops.size(); ++i) {
            // A loop of one point has a single coedge, which is followed by itself.
            EXPECT_EQ(loops[i]->start()->next(), loops[i]->start());
            EXPECT_NEAR(loops[i]->start()->start_position().z, each.apexes[i], 1e-9);
        }
        EXPECT_EQ(faultsOf(sheet), "");
    }
}

// Surfaces that stand on others are faces as far as they have an end, and one unit of the source where they have none.
// Their seams lie on them to the last digit.
TEST_P(FreeGeometryTest, SurfacesOnOthersBecomeFacesWithAnEnd) {
    // Puts a surface at distance 2 from the one described. A cylinder of radius 3 becomes one of
    // radius 5, and a tube of radius 2 one of radius 4.
    auto const offset = [&](VORNSurfaceType type, std::vector<double> const& numbers, std::vector<Id> const& of = {}) {
        return source.geometry.surface(VORNSurfaceOffset, {2}, {source.geometry.surface(type, numbers, of)});
    };
    Id const line = source.geometry.curve(VORN3DCurveLine, {3, 0, 0, 0, 0, 1});
    // A unit vector that leans 0.6 to the side. Moved along z, one unit of it covers just those
    // 0.6, not 1.
    Id const askew = source.geometry.curve(VORN3DCurveLine, {3, 0, 0, 0, 0.6, 0.8});
    Id const circle = source.geometry.curve(VORN3DCurveCircle, {3, 0, 0, 0, 1, 0, 0, 0, 0, 1});
    // Gives the circle its full turn, so that the surface moved along z closes on itself.
    source.geometry.geometry(circle).uRange[1] = 2 * pi;
    struct {
        char const* name;
        Id surface;
        // In square millimetres, with one unit in directions that have no end. Round the cylinder
        // that is 2 pi * 5 * 1 = 10 pi, round the sphere 4 pi * 25 = 100 pi, round the torus 4 pi
        // * pi * 7 * 4. The moved circle gives 2 pi * 3 * 1 = 6 pi although its vector is 10 long:
        // the unit is one of length, not one of the parameter.
        double area;
    } const cases[] = {
        {"beside a plane", offset(VORNSurfacePlane, {0, 0, 0, 1, 0, 0, 0, 0, 1}), 1},
        {"round a cylinder", offset(VORNSurfaceCylinder, {3, 0, 0, 0, 1, 0, 0, 0, 0, 1}), 10 * pi},
        {"round a sphere", offset(VORNSurfaceSphere, {3, 0, 0, 0, 1, 0, 0, 0, 0, 1}), 100 * pi},
        {"round a torus", offset(VORNSurfaceTorus, {7, 2, 0, 0, 0, 1, 0, 0, 0, 0, 1}), 4 * pi * pi * 28},
        {"a line, turned", source.geometry.surface(VORNSurfaceSpun, {0, 0, 0, 0, 0, 1, 1, 0, 0}, {line}), 6 * pi},
        {"a circle, moved", source.geometry.surface(VORNSurfaceSwept, {0, 0, 10}, {circle}), 6 * pi},
        {"beside a line, moved", offset(VORNSurfaceSwept, {0, 1, 0}, {line}), 1},
        {"a line, moved askew", source.geometry.surface(VORNSurfaceSwept, {0, 0, 10}, {askew}), 0.6},
    };
    for (auto const& each : cases)
        for (VORNUnit const unit : {VORNUnitMillimetre, VORNUnitMetre}) {
            SCOPED_TRACE(testing::Message() << each.name << ", unit " << unit);
            source.freeSurfaces = {each.surface};
            // Healing is off, so the faces are judged as the import built them.
            Imported const target(source, {{"Healing", false}}, unit);
            ASSERT_EQ(target.bodies().size(), 1u);
            // One millimetre is 1e-3 metres, so areas shrink by 1e-6. The tolerance below is
            // scaled with them, or it would accept anything in metres.
            double const scale = unit == VORNUnitMetre ? 1e-6 : 1;
            EXPECT_NEAR(areaOf(target.bodies()[0]), each.area * scale, 1e-4 * each.area * scale);
            EXPECT_EQ(flawsOf(target.bodies()[0]), "");
        }
}

// Their range may be told from its end to its beginning, or go on where the profile has ended.
TEST_P(FreeGeometryTest, SweptSurfacesEndWithTheirRangeAndTheirProfile) {
    double const poles[] = {3, 0, 0, 3, 0, 4}, knots[] = {0, 4};
    int const multiplicities[] = {2, 2};
    Id const line = source.geometry.curve(VORN3DCurveLine, {3, 0, 0, 0, 0, 1});
    // A straight profile of degree 1 from z = 0 to z = 4 whose parameter equals z. Unlike the line
    // it ends at its last knot.
    Id const spline = source.geometry.curve(VORNBSplineDef3D(1, 2, poles, 2, knots, multiplicities, nullptr, false));
    struct {
        Id profile;
        double low, high, height;
    } const cases[] = {{line, 4, 1, 3}, {spline, 4, 1, 3}, {spline, 1, 1e6, 3}, {spline, -1e6, 1e6, 4}};
    for (auto const& [profile, low, high, height] : cases)
        for (bool const isSpun : {true, false}) {
            SCOPED_TRACE(testing::Message() << low << " to " << high << (isSpun ? ", spun" : ", swept"));
            Id const id = isSpun ? source.geometry.surface(VORNSurfaceSpun, {0, 0, 0, 0, 0, 1, 1, 0, 0}, {profile})
                                 : source.geometry.surface(VORNSurfaceSwept, {0, 1, 0}, {profile});
            VORNScriptedGeometry& told = source.geometry.geometry(id);
            told.uRange[0] = low, told.uRange[1] = high;
            // The second range is told backwards as well: a full turn, or 5 along the unit vector.
            told.vRange[0] = isSpun ? 2 * pi : 5, told.vRange[1] = 0;
            source.freeSurfaces = {id};
            Imported const target(source);
            ASSERT_EQ(target.bodies().size(), 1u);
            // At distance 3 from the axis a full turn is 6 pi long, so a height of 3 gives 18 pi
            // spun and 15 swept.
            double const area = height * (isSpun ? 6 * pi : 5);
            EXPECT_NEAR(areaOf(target.bodies()[0]), area, 1e-4 * area);
            EXPECT_EQ(flawsOf(target.bodies()[0]), "");
            ENTITY_LIST restored;
            // The result must also survive being written as text and read back.
            EXPECT_TRUE(restore_model_text(model_text(target.entities()), restored).ok());
        }
}

TEST_P(FreeGeometryTest, FacesWithoutLoopsEndAlsoBesideOthers) {
    Id const line = source.geometry.curve(VORN3DCurveLine, {3, 0, 0, 0, 0, 1});
    Id const strip = source.geometry.surface(VORNSurfaceSwept, {0, 1, 0}, {line});
    source.geometry.geometry(strip).uRange[1] = 4;
    source.geometry.geometry(strip).vRange[1] = 5;
    // Two faces without loops lie on one surface in one shell. Each has to get its bounds from the
    // range, 4 by 5, so the two areas of 20 add up to 40.
    source.sheets({source.shell({source.face(strip, {}), source.face(strip, {}, false)})});
    Imported const target(source);
    ASSERT_EQ(target.bodies().size(), 1u);
    EXPECT_NEAR(areaOf(target.bodies()[0]), 40, 1e-6);
    EXPECT_EQ(flawsOf(target.bodies()[0]), "");
}

// It takes nothing from the faces that lie on it.
TEST_P(FreeGeometryTest, ASurfaceOfASolidMayBeFreeAsWell) {
    Id const shell = source.shellOfBlock({0, 0, 0}, {4, 5, 6});
    source.solid({shell});
    for (Id const& face : source[shell].faces) source.freeSurfaces.push_back(source[face].surface);
    Imported const target(source);
    // The solid and one sheet for each of the six surfaces of its faces.
    ASSERT_EQ(target.bodies().size(), 7u);
    for (BODY* const body : target.bodies())
        for (FACE* const face : found<FACE>(body)) EXPECT_FALSE(face->geometry()->dead());
}

// Free or a face without loops. A full turn may be told as 6.28.
TEST_P(FreeGeometryTest, WhatNoFaceTrimsEndsWhereItsSourceSays) {
    double const poles[] = {0, 0, 0, 0, 5, 0, 4, 0, 0, 4, 5, 0}, knots[] = {0, 1};
    int const multiplicities[] = {2, 2};
    // A flat patch of 4 by 5 with both parameters from 0 to 1. Half of the first parameter gives
    // an area of 10, and a range told up to 9 still ends at 1.
    VORNBSplineNetDef3D const rectangle(1, 1, 2, 2, poles, nullptr, 2, knots, multiplicities, 2, knots, multiplicities,
                                        false, false, false);
    ScriptedSource& geometry = source.geometry;
    Gk_BiLinMap const crossed(0, -2, 0, 0, 1, 1); // the first standard parameter is -2 v, the second u + 1
    Id const line = geometry.curve(VORN3DCurveLine, {3, 0, 0, 0, 0, 1});
    Id const arc = geometry.curve(VORN3DCurveCircle, {3, 0, 0, 0, 1, 0, 0, 0, -1, 0});
    // A circle of radius 1 whose centre is 3 away from the axis. Turned fully it gives a torus of
    // area 4 pi * pi * 3 * 1 = 12 pi * pi.
    Id const ring = geometry.curve(VORN3DCurveCircle, {1, 3, 0, 0, 1, 0, 0, 0, -1, 0});
    auto const spun = [&](Id const& profile, Gk_BiLinMap const& map = {}) {
        return geometry.surface(VORNSurfaceSpun, {0, 0, 0, 0, 0, 1, 1, 0, 0}, {profile}, map);
    };
    struct {
        char const* name;
        Id surface;
        // The ranges are in the source's parameters, before the map. In the exchanged case v from
        // -2 to 0 becomes a height of 4 to 0, and u from -1 to pi - 1 an angle of 0 to pi, so the
        // area is 4 * 3 pi = 12 pi as for the plain half tube. The strip's vector is 2 long, so v
        // from -1 to 1 covers 4, and with u from 1 to 4 the area is 3 * 4 = 12. The offset tube
        // shrinks to radius 2, which gives 4 * 2 pi = 8 pi.
        double u[2], v[2], area;
        // Set where the rounded ranges must be recognised as full turns.
        bool isClosed = false;
    } const cases[] = {
        {"half a tube", spun(line), {0, 4}, {1, 1 + pi}, 12 * pi},
        {"half a tube, its parameters exchanged", spun(line, crossed), {-1, pi - 1}, {-2, 0}, 12 * pi},
        {"a ball in three digits", spun(arc), {-1.57, 1.57}, {0, 6.28}, 36 * pi, true},
        {"a ring in three digits", spun(ring), {0, 6.28}, {0, 6.28}, 12 * pi * pi, true},
        {"half a ring", spun(ring), {0, 2 * pi}, {-1, pi - 1}, 6 * pi * pi},
        {"a strip", geometry.surface(VORNSurfaceSwept, {0, 2, 0}, {line}), {1, 4}, {-1, 1}, 12},
        {"half a rectangle", geometry.surface(rectangle), {0.5, 1}, {0, 1}, 10},
        {"half a rectangle, told beyond its end", geometry.surface(rectangle), {0.5, 9}, {0, 1}, 10},
        {"beside half a tube", geometry.surface(VORNSurfaceOffset, {1}, {spun(line)}), {0, 4}, {0, pi}, 8 * pi},
    };
    for (auto const& each : cases) {
        VORNScriptedGeometry& told = geometry.geometry(each.surface);
        std::copy_n(each.u, 2, told.uRange);
        std::copy_n(each.v, 2, told.vRange);
        for (VORNMorph3D const& morph : {VORNMorph3D(), VORNMorph3D(0.001), slantingMorph(1 / 25.4, true)})
            for (bool const isFace : {false, true}) {
                SCOPED_TRACE(testing::Message()
                             << each.name << (isFace ? ", a face" : "") << ", scale " << morph.scaleFactor());
                // One source serves all passes, so what the last one told has to go first.
                source.bodies = source.freeSurfaces = {};
                if (isFace)
                    source.solid({source.shell({source.face(each.surface, {}, false)})});
                else
                    source.freeSurfaces = {each.surface};
                VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument);
                VORNHandleOf<VORNTolmBRepImporter> const importer(new VORNTolmBRepImporter(document));
                // The import is driven by hand here because the morph is set in the context,
                // before ImportBRep reads it.
                Gk_ImportContext context(document, source.document());
                context.unitMorph = morph;
                importer->ImportBRep(&source, &context);
                ASSERT_EQ(importer->GetNumberOfBodies(), 1);
                BODY* const body = importer->GetBodyAt(0)->getDef();
                // Areas grow with the square of the scale: 0.001 turns 12 pi into 12e-6 pi.
                double const area = each.area * morph.scaleFactor() * morph.scaleFactor();
                // The tolerance would not notice a gap between 6.28 and 2 pi, which is 0.05 per
                // cent of the turn. That the ends were joined is seen from the check for a closed
                // solid below.
                EXPECT_NEAR(areaOf(body), area, 1e-3 * area);
                EXPECT_EQ(flawsOf(body), "");
                // Free surfaces are not asked: with isFace false both sides are false, and the tag
                // is not looked up.
                EXPECT_EQ(isFace && Ko_BodyTag::of(body)->isClosedSolid(), isFace && each.isClosed);
            }
    }
}

// A file with any of these could not be read again.
TEST_P(FreeGeometryTest, ShapesThatAreNoneAreRefusedAndTold) {
    // Well-formed lists, each with one fault: a radius of 0 or a last direction of length 0. The
    // other numbers are ordinary, so the refusal must come from that fault.
    std::pair<VORNSurfaceType, std::vector<double>> const shapes[] = {
        {VORNSurfacePlane, {1, 2, 3, 1, 0, 0, 0, 0, 0}},
        {VORNSurfaceCylinder, {0, 1, 2, 3, 1, 0, 0, 0, 0, 1}},
        {VORNSurfaceCylinder, {3, 1, 2, 3, 1, 0, 0, 0, 0, 0}},
        {VORNSurfaceCone, {3, pi / 4, -std::sqrt(0.5), 1, 2, 3, 1, 0, 0, 0, 0, 0}},
        {VORNSurfaceSphere, {0, 1, 2, 3, 1, 0, 0, 0, 0, 1}},
        {VORNSurfaceSphere, {3, 1, 2, 3, 1, 0, 0, 0, 0, 0}},
        {VORNSurfaceTorus, {5, 2, 1, 2, 3, 1, 0, 0, 0, 0, 0}},
    };
    for (auto const& [type, numbers] : shapes) source.freeSurfaces.push_back(source.geometry.surface(type, numbers));
    // The form of this point is in order; it is refused for the size of its coordinate.
    source.freePoints = {source.geometry.point(0, 1e17, 0)};
    source.freeCurves = {{}}; // counted, but not named: nobody asks about it
    source.bodies = {{}};
    VORNEventRecorder const heard;
    for (BODY* const body : Imported(source).bodies()) ADD_FAILURE() << text_of(body);
    // One warning for each of the 7 shapes, and one each for the point, the curve and the body
    // without an id: 10 in all.
    EXPECT_EQ(heard.GetEvents<VORNWarningEvent>().size(), std::size(shapes) + 3);
}

TEST_P(FreeGeometryTest, WhatTheKernelMakesNoBodyOfIsNotLeftBehind) {
    source.freeSurfaces = {source.geometry.surface(VORNSurfaceSphere, {3, 0, 0, 0, 1, 0, 0, 0, 0, 1})};
    source.freeCurves = {source.geometry.curve(VORN3DCurveLine, {1, 0, 0, 0, 1, 0})};
    source.freePoints = {source.geometry.point(1, 2, 3)};
    // Counted after the source has been filled, so a difference later on can come only from the
    // imports.
    long const living = undoable::living();
    {
        kernel_test_plan plan;
        for (char const* const function : {"api_mk_by_faces", "api_make_ewire"}) plan.fail(function, 1, 0);
        // Entities were told but none arrived, which is a failure, unlike a source that has
        // nothing to tell.
        EXPECT_EQ(Imported(source).result, VORN_E_FAIL) << "there was something";
    }
    // The plan and the import have ended with the block above, so nothing of theirs may live on.
    EXPECT_EQ(undoable::living(), living);
    for (char const* const function : {"api_mk_by_faces", "api_make_edge_from_curve", "api_make_ewire"}) {
        SCOPED_TRACE(function);
        kernel_test_plan plan;
        // This error must not be treated as one lost entity: it ends the import with an exception.
        // Each function on the way to a body is tried in turn, since different things are half
        // built at each.
        plan.fail(function, qebtolm_mmgr_errmod.message_code(8));
        // The braces matter. Written as Imported(source), the statement would declare a variable
        // named source instead of making an import.
        EXPECT_THROW(Imported{source}, VORNAllocException);
        EXPECT_EQ(undoable::living(), living);
    }
}

// The others have an end of their own, or none that a host would look for.
TEST_P(FreeGeometryTest, PlanesAndBSplinesAreMarkedUnbounded) {
    // The last pole is lifted to z = 1, so the patch is no plane in disguise.
    double const poles[] = {0, 0, 0, 0, 5, 0, 4, 0, 0, 4, 5, 1}, knots[] = {0, 1};
    int const twice[] = {2, 2};
    source.freeSurfaces = {source.geometry.surface(VORNSurfacePlane, {0, 0, 0, 1, 0, 0, 0, 0, 1}),
                           source.geometry.surface(VORNBSplineNetDef3D(1, 1, 2, 2, poles, nullptr, 2, knots, twice, 2,
                                                                       knots, twice, false, false, false)),
                           source.geometry.surface(VORNSurfaceCylinder, {3, 0, 0, 0, 1, 0, 0, 0, 0, 1})};
    std::string seen;
    Imported const target(source);
    for (BODY* const body : target.bodies()) {
        FACE* const face = body->lump()->shell()->face();
        // Two letters for each body, in the order of the surfaces: the plane has both marks, the
        // patch the second alone, the cylinder none.
        seen += has(face, "QEBATTRIB_UNBOUNDED_PLANE") ? 'P' : '-';
        seen += has(face, "QEBATTRIB_UNBOUNDED_SURFACE") ? 'S' : '-';
    }
    EXPECT_EQ(seen, "PS-S--");
}

// Each kind has rules of its own for what comes along.
TEST_P(FreeGeometryTest, NamesAndLayersComeAlongAsTheOptionsAsk) {
    // Answers alike for whatever id it is asked about, so the differences seen below are made by
    // the importer. The comma expressions assign the answer first and then return success.
    struct Attributes : VORNUMBAttributeExporter {
        QEBIResult GetName(Id const&, VORNString& name) override { return name = "one", VORN_S_OK; }
        QEBIResult GetLayer(Id const&, int& number) override { return number = 7, VORN_S_OK; }
        QEBIResult GetPID(Id const&, unsigned long& value) override { return value = 5, VORN_S_OK; }
        QEBIResult GetVdaPSETIdentifier(Id const&, VORNString& value) const override {
            return value = "set", VORN_S_OK;
        }
    } attributes;
    source.geometry.attributes = &attributes;
    source.freeSurfaces = {source.geometry.surface(VORNSurfacePlane, {0, 0, 0, 1, 0, 0, 0, 0, 1})};
    source.freeCurves = {source.geometry.curve(VORN3DCurveLine, {1, 0, 0, 0, 1, 0})};
    source.freePoints = {source.geometry.point(1, 2, 3)};
    Ko_OptionDoc::TransferLayer->SetValue(true);

    struct Case {
        bool withAttributes;
        // The value of the PID option, which selects kinds: with 4 the PID arrives on the
        // surface's face alone, with 1 on the point's vertex alone. The first case shows that it
        // does so even with attributes switched off.
        int namedKinds;
        char const* expected; // of surface, curve and point: name and layer of the body, and the PID, name and layer of
                              // its face or vertex
    };
    // Without attributes no names come, and the curve loses its layer as well, while surface and
    // point keep theirs. With them all three bodies have name and layer, but only the point passes
    // its layer on to its part.
    for (Case const& each : {Case{false, 4, "-LP-- ----- -L--l"}, {true, 1, "NL-n- NL--- NLPnl"}}) {
        Ko_OptionDoc::TransferAttribute->SetValue(each.withAttributes);
        Ko_OptionDoc::TransferAttributePID->SetValue(each.namedKinds);
        Imported const target(source);
        std::string seen;
        for (BODY* const body : target.bodies()) {
            VORNString name;
            ENTITY_LIST layers;
            api_ct_return_groups(body, layers);
            // A wire has no face, and its lump or shell may be null, so both are tested before
            // going down. Its part is then the start vertex of its edge.
            FACE* const face = body->lump() && body->lump()->shell() ? body->lump()->shell()->face() : nullptr;
            ENTITY* const part = face ? static_cast<ENTITY*>(face) : edgeOf(body)->start();
            if (!seen.empty()) seen += ' ';
            seen += Ko_AttribTransfer::getLabel(body, name) ? 'N' : '-';
            seen += layers.count() == 1 ? 'L' : '-';
            seen += has(part, "ATTRIB_XTOLM_PID") ? 'P' : '-';
            seen += Ko_AttribTransfer::getLabel(part, name) ? 'n' : '-';
            ENTITY_LIST layersOfPart;
            api_ct_return_groups(part, layersOfPart);
            seen += layersOfPart.count() == 1 ? 'l' : '-';
            // The set's name belongs to points alone, whatever the options say.
            EXPECT_EQ(has(body, "PSET"), Transfer::IsFreePoint(body));
            // Holds for every body with a face here, because the one free surface is a plane.
            EXPECT_EQ(Transfer::GetPlaneUnboundedness(body), face != nullptr);
        }
        EXPECT_EQ(seen, each.expected);
    }
}

} // namespace
