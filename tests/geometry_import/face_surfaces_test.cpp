/*
 * Gives faces their surfaces and parameter curves from a foreign source, and checks what the
 * import makes of the face's span, its border and bad data. FaceSource answers from public fields
 * that each test sets before it calls addSurface or attachSurface through a Ko_FaceTag; the result
 * is then read from the kernel face. The fixture also holds a kernel test plan, which makes chosen
 * kernel calls fail or counts them. Most of the effort goes into spline surfaces, whose range may
 * have to grow until it covers the face.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <memory>
#include <numbers>
#include <set>
#include <string>
#include <thread>
#include <vector>

#include "model/ko_facetag.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/framework/base/errors.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/support/default_options.h"
#include "tests/support/probe_brep_exporter.h"
#include "tests/support/sample_bodies.h"
#include "tests/support/scripted_body.h"
#include "tests/support/scripted_source.h"

namespace {

// A foreign body with a single face of one loop. Its coedges have these parameter curves, over [0, 1].
class FaceSource : public VORNBRepExporter {
public:
    // The base gets no geometry exporter; GetGeometryExporter below hands out the scripted one
    // instead.
    FaceSource() : VORNBRepExporter(nullptr) {}
    VORNIdentifier face() { return {this, VORNBRepTypeFace, this, "face", {}}; }

    QEBIResult GetGeometryExporter(VORNGeometryExporter*& exporter) override {
        // With served off, the query still reports success but yields a null exporter, so a caller
        // has to check the pointer and not just the code.
        exporter = served ? &geometry : nullptr;
        return VORN_S_OK;
    }
    QEBIResult GetFaceSurface(Id const&, Id& id) override { return id = surface, VORN_S_OK; }
    QEBIResult GetFaceSpan(Id const&, double* u, double* v) override {
        ++spansAsked;
        // An empty span stands for a source that can't tell it. The query is counted before that,
        // so failed questions count too.
        if (span.empty()) return VORN_E_FAIL;
        for (int i : {0, 1}) u[i] = span[i], v[i] = span[2 + i];
        return VORN_S_OK;
    }
    QEBIResult GetNumberOfLoopsFromFace(Id const&, int& n) override { return n = loops, VORN_S_OK; }
    QEBIResult GetLoopFromFaceAt(Id const&, int& i, Id& loop) override {
        // Just the loop with the index namedLoop can be had, whatever number of loops is claimed.
        // This lets a test claim a huge count, or a first loop that can't be named.
        if (i != namedLoop) return VORN_E_FAIL;
        return loop = {&pcurves, VORNBRepTypeLoop, this, "loop", {}}, VORN_S_OK;
    }
    QEBIResult GetNumberOfCoedgesFromLoop(Id const&, int& n) override {
        return n = static_cast<int>(pcurves.size()), VORN_S_OK;
    }
    QEBIResult GetCoedgeFromLoopAt(Id const&, int& i, Id& coedge) override {
        // The Id points at an element of pcurves, and GetCoedgePCurve reads the curve's Id back
        // through it. Changing the vector's size while such Ids are in use would leave them
        // dangling.
        return coedge = {&pcurves[i], VORNBRepTypeCoedge, this, "coedge", {}}, VORN_S_OK;
    }
    QEBIResult GetCoedgePCurve(Id const& coedge, Id& id) override {
        id = *static_cast<Id*>(coedge.GetNativeEntity());
        // An invalid entry in pcurves means a coedge without a parameter curve, and is reported as
        // a failure.
        return id.IsValid() ? VORN_S_OK : VORN_E_FAIL;
    }

    ScriptedSource geometry;
    bool served = true;
    VORNIdentifier surface;
    std::vector<double> span; // u from and to, v from and to
    int loops = 1, namedLoop = 0, spansAsked = 0;
    std::vector<VORNIdentifier> pcurves;
};

double const unitKnots[] = {0, 1};
int const lineEnds[] = {2, 2};

// Bilinear, over [0, 1] x [0, 1].
VORNBSplineNetDef3D ramp() {
    // The corners are (0, 0, 0), (0, 5, 0), (4, 0, 2) and (4, 5, 3), with v running fastest. That
    // makes x = 4u, y = 5v and z = 2u + uv; the last term twists it, so it is no plane.
    double const poles[] = {0, 0, 0, 0, 5, 0, 4, 0, 2, 4, 5, 3};
    return {1, 1, 2, 2, poles, nullptr, 2, unitKnots, lineEnds, 2, unitKnots, lineEnds, false, false, false};
}

// Closed smoothly in u, over [0, 4] x [0, 1].
VORNBSplineNetDef3D tube() {
    std::vector<double> poles, uKnots;
    // The rows run round the square (0, 0), (4, 0), (4, 4), (0, 4), and rows 4 and 5 repeat rows 0
    // and 1. Degree 2 needs these two repeated rows to close smoothly.
    for (int i = 0; i < 6; ++i)
        for (double const z : {0.0, 5.0})
            poles.insert(poles.end(), {i % 4 == 1 || i % 4 == 2 ? 4.0 : 0.0, i % 4 > 1 ? 4.0 : 0.0, z});
    // Six rows of degree 2 need 6 + 2 + 1 = 9 knots. They run from -2 to 6, and the usable range
    // lies between the third, 0, and the seventh, 4.
    for (int i = -2; i <= 6; ++i) uKnots.push_back(i);
    std::vector<int> const single(9, 1);
    return {2, 1,         6,        2,    poles.data(), nullptr, 9, uKnots.data(), single.data(),
            2, unitKnots, lineEnds, true, false,        false};
}

// Supplies fresh kernel faces and one source for them. A test fills the source's fields, calls
// add, and reads the parameter range of what the face got through rangeOf, which needs a face that
// did get a surface.
class FaceSurfacesTest : public DefaultOptionsTest {
protected:
    Ko_FaceTag* newFace() { return Ko_FaceTag::of(new FACE); }
    bool add(Ko_FaceTag* face) { return face->addSurface(source.face(), &source, VORNMorph3D(), nullptr, &map); }
    QEBpar_box rangeOf(Ko_FaceTag* face) { return face->getDef()->geometry()->equation()->param_range(); }

    FaceSource source;
    Gk_BiLinMap map;
    kernel_test_plan plan;
};

// The face's span is told in the source's parameters, which need not be the surface's.
TEST_F(FaceSurfacesTest, ASplineSurfaceIsEnlargedToCoverItsFace) {
    QEBinterval const unit(0, 1);
    double const infinity = std::numeric_limits<double>::infinity();
    // The last two columns are the expected ranges, in the surface's own parameters. An enlarged
    // range unites the old one with the span: 0.2 to 1.25 on 0 to 1 gives 0 to 1.25. With u
    // reversed, -0.8 to -0.2 means 0.2 to 0.8, which is inside already. When crossed, the source's
    // second span, 0 to 1.5, belongs to the surface's u. A closed surface stays as it is even in
    // its open direction, and one useless bound stops the enlargement both ways.
    struct {
        char const* name;
        VORNBSplineNetDef3D net;
        Gk_BiLinMap map;
        std::vector<double> span;
        QEBinterval u, v;
    } const cases[] = {
        {"inside", ramp(), {}, {0.2, 0.8, 0, 1}, unit, unit},
        {"beyond in v", ramp(), {}, {0.2, 0.8, -0.5, 0.7}, unit, {-0.5, 1}},
        {"beyond both ways", ramp(), {}, {0.2, 1.25, -0.5, 0.7}, {0, 1.25}, {-0.5, 1}},
        {"u reversed", ramp(), {1, -1, 0, 1, 1, 0}, {-0.8, -0.2, 0, 1}, unit, unit},
        {"crossed", ramp(), {0, 1, 0, 0, 1, 0}, {0, 1, 0, 1.5}, {0, 1.5}, unit},
        {"closed in u", tube(), {}, {0, 5, -1, 2}, {0, 4}, unit},
        {"closed in u, beyond in v", tube(), {}, {0, 4, -1, 2}, {0, 4}, unit},
        {"unknown", ramp(), {}, {}, unit, unit},
        {"no limits", ramp(), {}, {0, 0, 0, 0}, unit, unit},
        {"absurd", ramp(), {}, {-infinity, infinity, 0, std::nan("")}, unit, unit},
        {"out of reach", ramp(), {}, {0, 1e300, 0, 1}, unit, unit},
        {"endless one way", ramp(), {}, {0, 1.5, 0, infinity}, unit, unit},
    };
    for (auto const& row : cases) {
        SCOPED_TRACE(row.name);
        source.surface = source.geometry.surface(row.net, row.map);
        source.span = row.span;
        Ko_FaceTag* const face = newFace();
        EXPECT_TRUE(add(face));
        EXPECT_TRUE(rangeOf(face).u_range() == row.u) << rangeOf(face).u_range().low();
        EXPECT_TRUE(rangeOf(face).v_range() == row.v) << rangeOf(face).v_range().low();
    }

    // Nor where no loop says that the face goes on, and offsets are as large as what they stand on.
    source.surface = source.geometry.surface(ramp());
    source.span = {0.2, 1.25, 0, 1};
    for (bool const isTrimmed : {false, true}) {
        // The flag serves as the number of loops: none in the first pass, one in the second, where
        // the surface is an offset of the ramp instead.
        source.loops = isTrimmed;
        if (isTrimmed) source.surface = source.geometry.surface(VORNSurfaceOffset, {1}, {source.surface});
        Ko_FaceTag* const face = newFace();
        EXPECT_TRUE(add(face));
        // The range may be cut down to what the face needs, but mustn't pass 1, although the span
        // asks for 1.25.
        EXPECT_TRUE(rangeOf(face).u_range() >> QEBinterval(0.2, 1) && unit >> rangeOf(face).u_range());
    }
}

TEST_F(FaceSurfacesTest, AnEnlargedSurfaceKeepsWhatItHad) {
    source.surface = source.geometry.surface(ramp());
    Ko_FaceTag* const face = newFace();
    EXPECT_TRUE(add(face));
    // Works on a copy, because the face keeps its own surface. ExtendSurface puts another surface
    // into the pointer it is given, so the copy and the larger one are owned and deleted
    // separately.
    std::unique_ptr<surface> const own(face->getDef()->geometry()->equation()->copy_surf());
    surface* shape = own.get();
    QEBpar_box span(QEBinterval(0.2, 1.5), QEBinterval(0.2, 0.4));
    EXPECT_TRUE(Ko_FaceTag::ExtendSurface(shape, span));
    std::unique_ptr<surface> const larger(shape);
    // The span is an output as well: it asked for 0.2 to 1.5 and 0.2 to 0.4, and comes back as the
    // whole new range, old parts included.
    EXPECT_TRUE(span.u_range() == QEBinterval(0, 1.5) && span.v_range() == QEBinterval(0, 1));
}

// For a source it may be the dearest question of all.
TEST_F(FaceSurfacesTest, OnlySurfacesThatDependOnTheirFaceAskForItsSpan) {
    double const h = std::sqrt(0.5);
    for (VORNIdentifier const& whole :
         {source.geometry.surface(VORNSurfacePlane, {0, 0, 0, 1, 0, 0, 0, 0, 1}),
          source.geometry.surface(VORNSurfaceCylinder, {3, 0, 0, 0, 1, 0, 0, 0, 0, 1}),
          source.geometry.surface(VORNSurfaceCone, {3, std::numbers::pi / 4, h, 0, 0, 0, 1, 0, 0, 0, 0, 1}),
          source.geometry.surface(VORNSurfaceSphere, {3, 0, 0, 0, 1, 0, 0, 0, 0, 1}),
          source.geometry.surface(VORNSurfaceTorus, {5, 2, 0, 0, 0, 1, 0, 0, 0, 0, 1})}) {
        source.surface = whole;
        EXPECT_TRUE(add(newFace()));
    }
    // Five analytic surfaces have gone through by now without one question about the span.
    EXPECT_EQ(source.spansAsked, 0);
    source.surface = source.geometry.surface(ramp());
    source.span = {0, 1, 0, 1};
    EXPECT_TRUE(add(newFace()));
    EXPECT_EQ(source.spansAsked, 1);
    // The span equals the ramp's range, so it is asked for once but nothing has to be extended.
    EXPECT_EQ(plan.calls("extend_surface"), 0);
}

// A double cone without an end: any place on the border of its face tells which half is meant, the upper one here.
TEST_F(FaceSurfacesTest, WhateverIsKnownOfItsBorderTellsWhereAFaceLies) {
    ScriptedBody body;
    ScriptedSource& shapes = body.geometry;
    // A unit direction through the origin, so the parameter is the distance from the tip, and u of
    // the spun surface counts the same way. The upper half has positive u; the vertex (3, 0, 4)
    // lies at u = 5.
    VORNIdentifier const slant = shapes.curve(VORN3DCurveLine, {0, 0, 0, 0.6, 0, 0.8});
    VORNIdentifier const cone = shapes.surface(VORNSurfaceSpun, {0, 0, 0, 0, 0, 1, 0, 0, 0}, {slant});
    // The same line, but starting at u = -5 on the lower half. If a curve without a told domain
    // were sampled at its parameter 0, it would point to the wrong half; the vertex has to decide.
    VORNIdentifier const fromBelow = shapes.curve(VORN3DCurveLine, {-3, 0, -4, 0.6, 0, 0.8});
    VORNIdentifier const top = body.vertex(3, 0, 4);
    // The bent line comes down from (3, 0, 4) to the tip and climbs to (0, 3, 4), so it meets the
    // lower half in the tip alone. The trace runs from (2, 0) to (3, 1) in the surface's
    // parameters, on the upper half.
    double const bent[] = {3, 0, 4, 0, 0, 0, 0, 3, 4}, knots[] = {0, 1, 2}, along[] = {2, 0, 3, 1}, ends[] = {0, 1};
    int const multiplicities[] = {2, 1, 2};
    VORNIdentifier const throughTip =
        shapes.curve(VORNBSplineDef3D(1, 3, bent, 3, knots, multiplicities, nullptr, false));
    VORNIdentifier const trace = shapes.pcurve(VORNBSplineDef2D(1, 2, along, 2, ends, lineEnds, nullptr, false));
    struct {
        char const* name;
        ScriptedEntity edge;
        VORNIdentifier trace = {};
    } const cases[] = {
        {"a vertex", {.start = top, .domain = {0, 0}}},
        {"a curve", {.curve = slant, .domain = {1, 2}}},
        {"a curve that runs the other way", {.curve = slant, .domain = {-2, -1}, .sameSense = false}},
        {"a curve that touches the other half", {.curve = throughTip, .domain = {0, 2}}},
        {"a vertex, and a curve of which no part is told", {.curve = fromBelow, .start = top, .domain = {0, 0}}},
        {"a trace", {.domain = {0, 1}}, trace},
    };
    for (auto const& row : cases) {
        SCOPED_TRACE(row.name);
        // Each row describes the face's only edge by different means. The reversed one has the
        // domain -2 to -1, which is 1 to 2 on its curve.
        VORNIdentifier const side = body.coedge(body.add(VORNBRepExporter::VORNBRepTypeEdge, row.edge));
        body[side].pcurve = row.trace;
        Ko_FaceTag* const face = newFace();
        EXPECT_TRUE(face->addSurface(body.face(cone, {body.loop({side})}), &body, VORNMorph3D(), nullptr, &map));
        // The range may not go below the tip at u = 0, yet must reach about as far as the border
        // does. The nearest border, the curve from 1 to 2, sets the bound of 1.9.
        EXPECT_GT(rangeOf(face).u_range().low(), -1e-6);
        EXPECT_GT(rangeOf(face).u_range().high(), 1.9);
    }
}

TEST_F(FaceSurfacesTest, AnEnlargementThatFailsOrSpoilsTheFaceIsGivenUp) {
    source.surface = source.geometry.surface(ramp());
    source.span = {0, 1.5, 0, 1};
    for (bool const kernelFails : {true, false}) {
        FACE* const face = first_face(make_patch()); // its edges lie elsewhere, so the check finds fault
        if (kernelFails) plan.fail("extend_surface", 1, 1, failure::raised);
        EXPECT_TRUE(add(Ko_FaceTag::of(face)));
        // The source's own range stays, not the 0 to 1.5 that the span asks for, and adding the
        // surface still counts as a success.
        EXPECT_TRUE(rangeOf(Ko_FaceTag::of(face)).u_range() == QEBinterval(0, 1));
    }
    // Only the second pass gets as far as the check; in the first, the extension itself fails.
    EXPECT_EQ(plan.calls("api_check_face"), 1);
}

TEST_F(FaceSurfacesTest, FacesAreNumberedThroughOnAllThreads) {
    source.surface = source.geometry.surface(VORNSurfacePlane, {0, 0, 0, 1, 0, 0, 0, 0, 1});
    // Gives -1 for a face without a number, since id then keeps the value it starts with.
    auto const numberOf = [](Ko_FaceTag* face) {
        int id = -1;
        Ko_AttribTransfer::getID(face->getDef(), id);
        return id;
    };
    // All three faces exist before the first is numbered. The numbers must follow the order in
    // which surfaces arrive, and the three failed attempts in between may not use one up.
    Ko_FaceTag *const first = newFace(), *const second = newFace(), *const third = newFace();
    EXPECT_TRUE(add(first));
    EXPECT_FALSE(third->addSurface(VORNIdentifier(), &source, VORNMorph3D(), nullptr, &map));
    EXPECT_FALSE(third->addSurface(source.face(), nullptr, VORNMorph3D(), nullptr, &map));
    source.served = false;
    EXPECT_FALSE(add(third));
    source.served = true;
    EXPECT_TRUE(add(second));
    EXPECT_EQ(numberOf(second), numberOf(first) + 1);
    EXPECT_EQ(numberOf(third), -1);

    constexpr int threads = 4, faces = 50;
    std::vector<std::vector<int>> numbers(threads);
    {
        std::vector<std::jthread> hosts;
        for (std::vector<int>& own : numbers)
            hosts.emplace_back([&own, numberOf] {
                // Each thread has its own source, faces and result vector, which leaves the
                // numbering as what they share here.
                FaceSource ownSource;
                ownSource.surface = ownSource.geometry.surface(VORNSurfacePlane, {0, 0, 0, 1, 0, 0, 0, 0, 1});
                for (int i = 0; i < faces; ++i) {
                    Ko_FaceTag* const face = Ko_FaceTag::of(new FACE);
                    face->attachSurface(ownSource.face(), &ownSource, VORNMorph3D());
                    own.push_back(numberOf(face));
                }
            });
    }
    // A set drops duplicates, so its size reaches 4 * 50 = 200 only if no number was given twice.
    std::set<int> all;
    for (std::vector<int> const& own : numbers) all.insert(own.begin(), own.end());
    EXPECT_EQ(all.size(), threads * faces);
}

TEST_F(FaceSurfacesTest, AFaceWithoutAUsableSurfaceIsAnErrorUnlessBadDataAreAccepted) {
    source.surface = source.geometry.surface(VORNSurfaceBlend, {});
    for (bool const accept : {false, true}) {
        Ko_OptionDoc::AcceptBadData->SetValue(accept);
        Gk_ErrMgr::ClearReports();
        Ko_FaceTag* const face = newFace();
        // Accepting bad data turns the error into a success without a report, but the face still
        // has no surface and is marked as a blend either way. attachSurface refuses in both cases.
        EXPECT_EQ(add(face), accept);
        EXPECT_EQ(face->getSurface(), nullptr);
        EXPECT_EQ(Gk_ErrMgr::GetReports().size(), accept ? 0u : 1u);
        EXPECT_TRUE(Ko_AttribTransfer::getBlendSurfaceAttrib(face->getDef()));
        EXPECT_FALSE(newFace()->attachSurface(source.face(), &source, VORNMorph3D()));
    }
    source.surface = source.geometry.surface(ramp()); // a usable one isn't lost for that
    Ko_FaceTag* const face = newFace();
    EXPECT_TRUE(add(face));
    EXPECT_NE(face->getSurface(), nullptr);
}

// The k-th coedge takes the k-th of the source, which may have none for it, or fewer coedges, or name absurd numbers.
TEST_F(FaceSurfacesTest, CoedgesGetTheParameterCurvesOfTheSource) {
    double const poles[] = {0, 0, 1, 0};
    VORNIdentifier const line =
        source.geometry.pcurve(VORNBSplineDef2D(1, 2, poles, 2, unitKnots, lineEnds, nullptr, false));
    VORNIdentifier const flat = source.geometry.surface(VORNSurfacePlane, {0, 0, 0, 1, 0, 0, 0, 0, 1});
    VORNIdentifier const curved = source.geometry.surface(ramp());
    // Three entries, the middle one without a curve, meet the four coedges of a cube's face. So
    // the second and the fourth coedge must stay bare.
    source.pcurves = {line, VORNIdentifier(), line};
    // The face has one loop, so a claimed count this large must not decide how much is looped over
    // or allocated.
    source.loops = std::numeric_limits<int>::max();
    for (VORNIdentifier const& id : {flat, curved})
        for (bool const onAnalytics : {false, true}) {
            Ko_OptionDoc::AcceptPCurvesForAnalytics->SetValue(onAnalytics);
            source.surface = id;
            FACE* const face = first_face(make_cube());
            EXPECT_TRUE(Ko_FaceTag::of(face)->attachSurface(source.face(), &source, VORNMorph3D()));
            std::vector<bool> given;
            for (COEDGE* coedge : detail::ring(face->loop())) given.push_back(coedge->geometry());
            // Curves on the plane are taken only if the option is on; those on the spline surface
            // are taken regardless of it.
            bool const wanted = onAnalytics || id == curved;
            EXPECT_EQ(given, std::vector<bool>({wanted, false, wanted, false}));
        }

    // Behind a loop that the source can't name, nobody knows which coedge is which.
    source.loops = 2;
    source.namedLoop = 1;
    FACE* const face = first_face(make_cube());
    EXPECT_TRUE(Ko_FaceTag::of(face)->attachSurface(source.face(), &source, VORNMorph3D()));
    for (COEDGE* coedge : detail::ring(face->loop())) EXPECT_FALSE(coedge->geometry());
}

} // namespace
