// Sources that fail, throw and lie, for every importer at once. Whatever happens, what was there before stays sound,
// what is new has points, and all arrays go back. The sanitizers see to the rest.
#include <gtest/gtest.h>

#include <array>
#include <climits>
#include <cmath>
#include <functional>
#include <memory>
#include <random>
#include <string>
#include <vector>

#include "for_siblings/ko_curvexltr.h"
#include "geometry_import/VORNTolmGeometryImporter.h"
#include "geometry_import/curves/VORNTolmCurveImporter.h"
#include "geometry_import/curves/VORNTolmPCurveImporter.h"
#include "geometry_import/source_splines.h"
#include "geometry_import/surfaces/VORNTolmSurfaceImporter.h"
#include "model/ko_edgetag.h"
#include "model/ko_facetag.h"
#include "platform/framework/base/errors.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/geometry_import/edge_source.h"
#include "tests/geometry_import/imported.h"
#include "tests/geometry_import/lying_source.h"
#include "tests/geometry_import/source_curves.h"
#include "tests/support/default_options.h"

namespace {

// Seeded by the caller and built on std::mt19937, whose output the standard fixes, so a seed names
// the same damage on each platform. The standard's distributions carry no such promise, hence the
// plain remainder in roll.
class Dice {
public:
    explicit Dice(unsigned seed) : engine_(seed) {}
    // Gives 0 to sides - 1. The argument must be positive, since zero would be a division by zero.
    int roll(int sides) { return static_cast<int>(engine_() % static_cast<unsigned>(sides)); } // alike everywhere
    // The list must not be empty. A reference comes back, so the caller can write through the
    // chosen element.
    template <class List>
    auto& oneOf(List& list) {
        return list[roll(static_cast<int>(std::size(list)))];
    }
    // Changes numbers in place. Half of the calls change nothing, a quarter make one change, an
    // eighth two, and so on, so much of a shape stays plausible and the import gets past its first
    // checks.
    void spoil(double* numbers, int count) {
        constexpr double odd[] = {NAN, HUGE_VAL, -HUGE_VAL, 5e-324, 0, -1, 1e-17, 1e-7, 1e9, 1e17, -1e300};
        // An absent array, such as the weights of a spline without any, is passed over, and an
        // empty one must not reach roll(0).
        if (!numbers || count < 1) return;
        // Two changes in three take an odd value, the third copies a neighbour. The right side is
        // rolled before the index on the left, an order that C++17 fixes and that a seed depends
        // on.
        while (roll(2)) // a number from elsewhere in the list makes knots fall or coincide
            numbers[roll(count)] = roll(3) ? oneOf(odd) : numbers[roll(count)];
    }
    // Spoils the arrays first and the counts last, because the true counts tell how long the
    // arrays are. With a spoilt count in hand the writes here would themselves leave the arrays.
    void spoil(LyingSource::Spline const& spline) {
        int poles = 1;
        std::vector<int*> counts;
        // One round for a curve, two for a surface. The poles multiply up: a net of 3 by 3 has 9
        // poles, and with dimension 3 that makes 27 numbers to choose from.
        for (LyingSource::Way const& way : spline.ways) {
            poles *= way.poleCount;
            spoil(way.knots, way.knotCount);
            // These are pointers to the counts themselves, so that one write below changes what
            // the spline claims. The last of the four reaches only the first multiplicity of its
            // way.
            counts.insert(counts.end(), {&way.degree, &way.poleCount, &way.knotCount, way.multiplicities});
        }
        spoil(spline.poles, poles * spline.dimension);
        spoil(spline.weights, poles);
        // One count at a time: nobody can tell how long the arrays are when several agree on it.
        constexpr int odd[] = {INT_MIN, -1, 0, 1, 2, 1000000, INT_MAX};
        // Two splines in three keep their counts, otherwise wrong counts would hide what wrong
        // numbers do.
        if (!roll(3)) *oneOf(counts) = oneOf(odd);
    }

private:
    std::mt19937 engine_;
};

// An id belongs to the source that made it, so a Shape must not be used with another source.
struct Shape {
    enum Kind { Curve, PCurve, Surface } kind;
    char const* name;
    VORNIdentifier id;
};

// Fills the source and returns its shapes in a fixed order. One test finds them by index in a
// fresh source each time and the other lets the seed pick, so inserting a shape changes what a
// failing seed stands for.
std::vector<Shape> shapesOf(ScriptedSource& source) {
    VORNIdentifier const line = source.curve(VORN3DCurveLine, {3, 0, 0, 1, 0, 1}, -2, 0.5);
    VORNIdentifier const arc = source.curve(VORN3DCurveEllipse, {2, 1, 5, 0, 0, 1, 0, 0, 0, 1, 0});
    VORNIdentifier const cubic = source.curve(sourceSpline("clamped cubic"));
    VORNIdentifier const pipes = source.curve(VORN3DCurveIntersection, {});
    // The tangent is a forward difference over 1e-6, scaled back by 1e6, so it is close to the
    // derivative but not exact.
    source.geometry(pipes).evaluate = [](double t, double, double* point, double* tangent) {
        VORNGetDoublesFromVORNPoint3D(pipeCrossing(t), point);
        VORNGetDoublesFromVORNPoint3D((pipeCrossing(t + 1e-6) - pipeCrossing(t)) * 1e6, tangent);
    };
    // The curve names itself as both of its parts. Whoever walks the parts has to stop here, or
    // the walk never ends.
    source.geometry(pipes).parts = {pipes, pipes};
    // Each chart entry holds seven numbers: the point, its parameter and the direction of unit
    // length.
    for (double const t : {0.0, 0.5, 1.0}) {
        VORNPoint3D const at = pipeCrossing(t), along = (pipeCrossing(t + 1e-6) - at).Normalize();
        source.geometry(pipes).chart.push_back({at[0], at[1], at[2], t, along[0], along[1], along[2]});
    }

    // Four poles of degree 2 need 4 + 2 + 1 = 7 knots. As all of them are single, the curve is
    // defined only from the third knot to the fifth, from 0 to 2, and does not begin or end at a
    // pole.
    double const trace[] = {0.1, 0.2, 0.5, 0.9, 0.7, 0.1, 0.9, 0.8}, loose[] = {-2, -1, 0, 1, 2, 3, 4};
    double const heights[] = {0, 0, 0, 0, 2, 1, 0, 4, 0, 2, 0, 1, 2, 2, 3, 2, 4, 1, 4, 0, 0, 4, 2, 1, 4, 4, 0};
    double const ends[] = {0, 1};
    int const single[] = {1, 1, 1, 1, 1, 1, 1}, triple[] = {3, 3};
    // Degree 2 with three poles each way and both end knots triple: 3 + 3 = 3 + 2 + 1, a single
    // patch without inner knots.
    VORNIdentifier const sheet =
        source.surface({2, 2, 3, 3, heights, nullptr, 2, ends, triple, 2, ends, triple, false, false, false});
    VORNIdentifier const floor = source.surface(VORNSurfacePlane, {0, 0, 0, 1, 0, 0, 0, 0, 1});
    VORNIdentifier const wall = source.surface(VORNSurfacePlane, {0, 0, 0, 0, 1, 0, -1, 0, 0});
    VORNIdentifier const spine = source.curve(VORN3DCurveLine, {1, 0, 1, 0, 1, 0});
    std::vector<Shape> const shapes{
        {Shape::Curve, "line against its definition", line},
        {Shape::Curve, "ellipse", arc},
        {Shape::Curve, "cubic", cubic},
        {Shape::Curve, "polyline", source.curve(sourceSpline("polyline with corners"), -1, 1.5)},
        {Shape::Curve, "rational", source.curve(sourceSpline("rational half circle"))},
        {Shape::Curve, "periodic", source.curve(sourceSpline("periodic"))},
        {Shape::Curve, "crossing pipes", pipes},
        {Shape::PCurve, "unclamped", source.pcurve({2, 4, trace, 7, loose, single, nullptr, false})},
        {Shape::Surface, "net", sheet},
        {Shape::Surface, "plane", floor},
        {Shape::Surface, "cone", source.surface(VORNSurfaceCone, {4, 0.3, -0.29552, 1, 2, 3, 1, 0, 0, 0, 0, 1})},
        {Shape::Surface, "sphere", source.surface(VORNSurfaceSphere, {4, 1, 2, 3, 1, 0, 0, 0, 0, 1})},
        {Shape::Surface, "torus", source.surface(VORNSurfaceTorus, {4, 1, 1, 2, 3, 1, 0, 0, 0, 0, 1})},
        {Shape::Surface, "swept", source.surface(VORNSurfaceSwept, {0, 1, 3}, {cubic})},
        {Shape::Surface, "spun line", source.surface(VORNSurfaceSpun, {0, 0, 0, 0, 0, 1, 0, 0, 0}, {line})},
        {Shape::Surface, "spun arc", source.surface(VORNSurfaceSpun, {0, 0, 0, 0, 0, 1, 0, 0, 0}, {arc})},
        {Shape::Surface, "offset", source.surface(VORNSurfaceOffset, {0.25}, {sheet})},
        {Shape::Surface, "blend", source.surface(VORNSurfaceBlend, {1, -1}, {floor, wall, spine})}};
    // The reader that evaluates the others would ask this source, too.
    for (Shape const& shape : shapes)
        if (shape.id != pipes) source.geometry(shape.id).evaluate = {};
    return shapes;
}

// One face and one edge on the shapes of a source, each running against its shape.
class SmallBody : public VORNBRepExporter {
public:
    // The points are the ends of the pipe crossing whatever the shape is, so for other curves the
    // vertices need not lie on the edge's curve. That, too, is something the importers must
    // survive.
    SmallBody(ScriptedSource& source, Shape const& shape) : VORNBRepExporter(nullptr), source_(source), shape_(shape) {
        for (int const i : {0, 1}) {
            VORNPoint3D const at = pipeCrossing(i);
            points_[i] = source.point(at[0], at[1], at[2]);
        }
        // A straight trace from (0.1, 0.2) to (0.9, 0.8), with both ends clamped by double knots.
        double const ends[] = {0.1, 0.2, 0.9, 0.8}, knots[] = {0, 1};
        int const twice[] = {2, 2};
        trace_ = source.pcurve({1, 2, ends, 2, knots, twice, nullptr, false});
    }
    Id id() { return {this, "", nullptr, "", {}}; }

    // Does not go through answer, so it neither counts as a step nor fails. The same holds for the
    // bounding box.
    QEBIResult GetGeometryExporter(VORNGeometryExporter*& out) override { return out = &source_, VORN_S_OK; }
    QEBIResult GetEdgeCurve(Id const&, Id& out) override { return answer(out, shape_.id); }
    // The edge runs against its curve, so its parameter is the negated one of the curve: it starts
    // at -1, which is 1 on the curve, and ends at 0. The vertices below are swapped to match.
    QEBIResult GetEdgeDomain(Id const&, double* out) override { return answer(out[0], -1.0), answer(out[1], 0.0); }
    QEBIResult GetEdgeCurveOrientation(Id const&, bool& out) override { return answer(out, false); }
    QEBIResult IsEdgePrecise(Id const&, bool& out, double&) override { return answer(out, false); }
    // The vertex id carries the address of a member of this body, which GetVertexPoint casts back.
    // The body must therefore stay in place for as long as such ids are in use.
    QEBIResult GetEdgeStartVertex(Id const&, Id& out) override {
        return answer(out, Id(&points_[1], "", nullptr, "", {}));
    }
    QEBIResult GetEdgeEndVertex(Id const&, Id& out) override {
        return answer(out, Id(&points_[0], "", nullptr, "", {}));
    }
    QEBIResult GetVertexPoint(Id const& vertex, Id& out) override {
        return vertex.IsValid() ? answer(out, *static_cast<Id*>(vertex.GetNativeEntity())) : VORN_E_INVALID_ARGUMENT;
    }
    QEBIResult GetBoundingBox(Id const&, double* low, double* high) override {
        std::fill_n(low, 3, -5.0);
        std::fill_n(high, 3, 5.0);
        return VORN_S_OK;
    }
    QEBIResult GetFaceSurface(Id const&, Id& out) override { return answer(out, shape_.id); }
    QEBIResult GetFaceSurfaceOrientation(Id const&, bool& out) override { return answer(out, false); }
    // The span in v runs to 1.1, past the end of a net whose knots stop at 1, so it cannot be
    // taken for the range of the surface.
    QEBIResult GetFaceSpan(Id const&, double* u, double* v) override {
        u[0] = v[0] = 0.1;
        return answer(u[1], 0.9), answer(v[1], 1.1);
    }
    QEBIResult GetNumberOfLoopsFromFace(Id const&, int& out) override { return answer(out, 1); }
    QEBIResult GetLoopFromFaceAt(Id const&, int&, Id& out) override { return answer(out, id()); }
    // All four coedges are the same one with the same trace, so the loop does not close in the
    // parameter plane.
    QEBIResult GetNumberOfCoedgesFromLoop(Id const&, int& out) override { return answer(out, 4); }
    QEBIResult GetCoedgeFromLoopAt(Id const&, int&, Id& out) override { return answer(out, id()); }
    QEBIResult GetCoedgePCurve(Id const&, Id& out) override { return answer(out, trace_); }

private:
    // Shares the hook of the geometry source, so queries to the body and to the source are counted
    // in one sequence, and the nth may be either. When the hook refuses, out keeps its value.
    template <class Value>
    QEBIResult answer(Value& out, Value const& value) {
        QEBIResult const asked = source_.beforeEachQuery ? source_.beforeEachQuery() : QEBIResult();
        if (asked == VORN_S_OK) out = value;
        return asked;
    }
    ScriptedSource& source_;
    Shape shape_;
    Id points_[2], trace_;
};

void expectPoints(curve const* made) {
    if (!made) return;
    // A line or a plane has no ends, and interpolating over an infinite range would give no number
    // to evaluate at.
    QEBinterval const range = detail::finite_part(made->param_range());
    // The length is finite only if all three coordinates are, so one check covers them.
    for (double const part : {0.0, 0.3, 1.0})
        EXPECT_TRUE(std::isfinite((made->eval_position(range.interpolate(part)) - QEBposition()).len())) << part;
}
void expectPoints(surface const* made) {
    if (!made) return;
    QEBinterval const u = detail::finite_part(made->param_range_u()), v = detail::finite_part(made->param_range_v());
    // Runs across the diagonal: (0, 1), (0.3, 0.7) and (1, 0) as parts of the two ranges.
    for (double const part : {0.0, 0.3, 1.0}) {
        QEBposition const at = made->eval_position({u.interpolate(part), v.interpolate(1 - part)});
        EXPECT_TRUE(std::isfinite((at - QEBposition()).len())) << part;
    }
}
void expectPoints(bs2_curve_def* made) {
    for (double const part : {0.0, 0.3, 1.0}) {
        QEBpar_pos const at = bs2_curve_position(bs2_curve_range(made).interpolate(part), made);
        // The sum catches either coordinate, even opposite infinities, which add up to NaN.
        EXPECT_TRUE(std::isfinite(at.u + at.v)) << part;
    }
}

// Takes the shape through all importers of its kind. The first one to throw ends it.
void importEverywhere(ScriptedSource& source, Shape const& shape) {
    VORNMorph3D const morph = slantingMorph(2);
    VORNTolmGeometryImporter freeImporter(&source, 2);
    // Used for curves and surfaces only, since the body offers the shape as the curve of its edge
    // and the surface of its face.
    SmallBody body(source, shape);
    if (shape.kind == Shape::PCurve) {
        VORNTolmPCurveImporter importer(&source, shape.id, {1, 2, 0.5, 1, 0.25, -1}, {}, {});
        importer.CreatePCurve();
        // The caller owns what this importer returns, and the holder frees it even if a later step
        // throws. The curve importer below keeps its curve, so there nothing is held.
        std::unique_ptr<bs2_curve_def> const made(importer.GetPCurve());
        expectPoints(made.get());
        PCURVE* entity = nullptr;
        SURFACE* const ground = make_surface(plane({0, 0, 0}, QEBunit_vector(0, 0, 1)));
        if (freeImporter.ConvertPCurve(shape.id, *ground, entity) == VORN_S_OK) expectPoints(entity->equation().cur());
    } else if (shape.kind == Shape::Curve) {
        VORNTolmCurveImporter importer(&source, shape.id, {0.1, 0.9, 1e-9}, QEBresfit, morph, false, true);
        importer.CreateCurve();
        expectPoints(importer.GetCurve());
        CURVE* entity = nullptr;
        if (freeImporter.ConvertCurve(shape.id, entity) == VORN_S_OK) expectPoints(entity->equation());

        // The edge of two pipes, one of them a spline, has a line that the new curve replaces.
        EDGE* const edge = line_between(vertex_at(Ko_Pt3(pipeCrossing(1))), vertex_at(Ko_Pt3(pipeCrossing(0))));
        // The line stands 2 away from the z axis and is spun about it, which gives a pipe of
        // radius 2.
        straight const side({2, 0, -2}, QEBunit_vector(0, 0, 1));
        spline const standing(new rot_spl_sur(side, {0, 0, 0}, side.direction, QEBinterval(0.0, 4.0)));
        new FACE(detail::make_loop({{edge, 0}}), nullptr, make_surface(standing), 0);
        new FACE(detail::make_loop({{edge, 1}}), nullptr, make_surface(lying), 0);
        CURVE const* const old = edge->geometry();
        // A shared_ptr calls its deleter even for a null pointer, which unique_ptr would not. So
        // the check runs when the scope is left, by a return or by an exception, and sees the edge
        // as the failed step left it.
        std::shared_ptr<void> const afterwards(nullptr, [&](void*) {
            if (edge->geometry()) expectPoints(edge->geometry()->equation());
            // Either the edge has a new curve, or the old one still fits it: the start parameter
            // must lead to the start vertex. An edge with a changed range or direction on its old
            // line would fail here.
            EXPECT_TRUE(edge->geometry() != old ||
                        edge->position_at(edge->start_param()).distance_to_point(edge->start_position()) < QEBresabs);
        });
        VORNBSplineDef3D definition;
        // Shapes that cannot be read as a spline skip this way in. The next import works on the
        // same edge and meets whatever curve this one left.
        if (readSpline(source, shape.id, definition) == VORN_S_OK)
            Ko_CurveCreator(Ko_EdgeTag::of(edge), {-1, 0, 1e-9}, {}, false).doCallback(VORNBSCurveDef3D(definition));
        VORNTolmCurveImporter(&body, body.id(), Ko_EdgeTag::of(edge), {}, false).CreateCurve();
    } else {
        auto importer = importerOf(source, shape.id, morph, true, nullptr, VORNTolmSurfaceImporter::RepairSupport);
        source.geometry(shape.id).type == VORNSurfaceBlend ? importer.CreateBlend() : importer.CreateSurface();
        std::unique_ptr<surface> const made(importer.GetSurface());
        expectPoints(made.get());
        SURFACE* entity = nullptr;
        if (freeImporter.ConvertSurface(shape.id, entity) == VORN_S_OK) expectPoints(entity->equation());

        FACE* const face = first_face(make_cube());
        SURFACE const* const old = face->geometry();
        std::shared_ptr<void> const afterwards(nullptr, [&](void*) {
            if (face->geometry()) expectPoints(face->geometry()->equation());
            // The body says that the face runs against its surface, so success turns the sense.
            // Surface and sense have to change together: the old surface with a turned sense would
            // be a face turned inside out.
            EXPECT_TRUE(face->geometry() != old || !face->sense());
        });
        Ko_FaceTag::of(face)->attachSurface(body.id(), &body, morph);
    }
}

class HostileSourcesTest : public DefaultOptionsTest {
protected:
    HostileSourcesTest() {
        // Failures are the point here, and their messages would bury the report. The output is
        // shared by the whole process, hence the reset in the destructor.
        VORNError::SetOutput([](std::string const&) {});
        for (VORNOption* const option :
             {Ko_OptionDoc::AcceptPCurvesForAnalytics, Ko_OptionDoc::ApproximateSurf, Ko_OptionDoc::CheckAndFixG13dCrv,
              Ko_OptionDoc::CreateIntCurve, Ko_OptionDoc::CreateIntersectionCurve, Ko_OptionDoc::FixBadSurfaceClosure,
              Ko_OptionDoc::FixCntrlPtCoincidence, Ko_OptionDoc::FixCtrlPtCoinOfPCurve,
              Ko_OptionDoc::MakeBs3CrvPeriodic, Ko_OptionDoc::UseNewApi})
            option->SetValue(true);
    }
    ~HostileSourcesTest() override { VORNError::SetOutput({}); }
};

TEST_F(HostileSourcesTest, EveryStepMayFail) {
    struct Cancelled : VORNStopException {};
    // What goes wrong at the nth step; the answer tells how many steps there were.
    using Steps = std::function<int()>;
    // Each hazard arms itself for step nth and returns a counter to be read after the import. The
    // counter may refer to the plan, so it must not outlive the round.
    struct {
        char const* name;
        std::function<Steps(ScriptedSource&, kernel_test_plan&, int nth)> prepare;
    } const hazards[] = {
        {"a query fails",
         [](ScriptedSource& source, auto&, int nth) -> Steps {
             // The count is shared because the hook and the returned counter each keep a copy of
             // the pointer, and both live on after prepare returns.
             auto const asked = std::make_shared<int>(0);
             source.beforeEachQuery = [=] { return ++*asked == nth ? VORN_E_ERROR : VORN_S_OK; };
             return [=] { return *asked; };
         }},
        {"a query throws",
         [](ScriptedSource& source, auto&, int nth) -> Steps {
             auto const asked = std::make_shared<int>(0);
             source.beforeEachQuery = [=] { return ++*asked == nth ? throw Cancelled() : VORN_S_OK; };
             return [=] { return *asked; };
         }},
        {"the kernel fails",
         [](ScriptedSource&, kernel_test_plan& plan, int nth) -> Steps {
             plan.fail("API", 1, nth);
             return [&plan] { return plan.calls("API"); };
         }},
        {"memory runs out",
         [](ScriptedSource&, kernel_test_plan& plan, int nth) -> Steps {
             plan.fail("tolm_allocate", 8, nth);
             return [&plan] { return plan.calls("tolm_allocate"); };
         }},
        {"the user cancels",
         [](ScriptedSource&, auto&, int nth) -> Steps {
             VORNCallbackShared::RequestAbort(nth - 1);
             return [] { return static_cast<int>(VORNCallbackShared::GetPollCount()); };
         }},
    };
    // Serves only to count the shapes; its ids are not used.
    ScriptedSource names;
    std::size_t const shapes = shapesOf(names).size();
    // In the inner loop nth starts at 1, and steps, set anew by each run, says how far it may go.
    // The stride is 1 up to step 19 and then grows: 20 is followed by 22, 100 by 106. That keeps
    // long imports affordable.
    for (std::size_t i = 0; i < shapes; ++i)
        for (auto const& hazard : hazards)
            for (int nth = 1, steps = nth; nth <= steps; nth += 1 + nth / 20) {
                kernel_test_plan plan;
                ScriptedSource source;
                // A copy, since the vector is gone after this line. The shapes are built before
                // the hazard is armed, so building them cannot fail.
                Shape const shape = shapesOf(source)[i];
                SCOPED_TRACE(testing::Message() << shape.name << ": " << hazard.name << " at step " << nth);
                Steps const stepsTaken = hazard.prepare(source, plan, nth);
                try {
                    importEverywhere(source, shape);
                } catch (VORNStopException const&) {
                } catch (tolm_exception const&) {
                }
                steps = stepsTaken();
                // The request to abort is static and would strike the next round as well. The
                // steps are read first, so clearing cannot affect the count.
                VORNCallbackShared::ClearAbort();
                EXPECT_EQ(source.arraysOut(), 0);
            }
}

TEST_F(HostileSourcesTest, AnyNumberMayBeWrong) {
    // Each seed has its own dice and source, so a failing one can be repeated alone.
    for (unsigned seed = 1; seed <= 400; ++seed) {
        Dice dice(seed);
        LyingSource source;
        std::vector<Shape> const shapes = shapesOf(source);
        Shape const& shape = dice.oneOf(shapes);
        SCOPED_TRACE(testing::Message() << "seed " << seed << ", " << shape.name);
        // Rolls anew whenever the source calls it, so two readings of one spline may differ.
        source.lie = [&](LyingSource::Spline const& spline) { dice.spoil(spline); };
        // A std::function, because the lambda has to call itself for the parts.
        std::function<void(VORNIdentifier const&)> const spoil = [&](VORNIdentifier const& id) {
            VORNScriptedGeometry& script = source.geometry(id);
            dice.spoil(script.numbers.data(), static_cast<int>(script.numbers.size()));
            if (!dice.roll(4)) dice.spoil(&script.scale, 1);
            if (!dice.roll(4)) dice.spoil(script.uRange, 2);
            // Goes one level down: an offset spoils its net too, but not the parts of that net. An
            // intersection stops at once, as its parts are itself and the calls would never end.
            if (id != shape.id || script.type == VORN3DCurveIntersection) return;
            for (VORNIdentifier const& part : script.parts) spoil(part);
        };
        spoil(shape.id);
        try {
            importEverywhere(source, shape);
        } catch (tolm_exception const&) {
        }
        EXPECT_EQ(source.arraysOut(), 0);
    }
}

} // namespace
