// Bodies that a profile turned or moved sweeps out arrive whole, however much or little their source tells of its
// ranges.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "model/ko_bodytag.h"
#include "platform/kernel/modelling/conversion.h"
#include "tests/body_import/foreign_body.h"
#include "tests/body_import/importing.h"
#include "tests/geometry_import/imported.h"
#include "tests/support/body_variants.h"
#include "tests/support/default_options.h"
#include "tests/support/scripted_body.h"
#include "tests/support/soundness.h"
#include "tests/support/structure.h"

namespace {

using Id = VORNIdentifier;
constexpr double pi = std::numbers::pi;

// How much a source says about the ranges of its wall. The first writes them on the surface alone,
// the next two give the face's span as well, exact or with five decimals, and the last leaves out
// both, so that the boundary has to tell how far the wall goes.
enum class Told { RangeOfSurface, SpanOfFace, RoundedSpan, Nothing };
std::vector<Told> const everything{Told::RangeOfSurface, Told::SpanOfFace, Told::RoundedSpan, Told::Nothing};
// Told is the index here, so the two lists must keep the same order.
constexpr char const* names[] = {"the surface's range", "the face's span", "a rounded span", "nothing"};

// A body with one turned or raised wall. One call of turn() or raise() builds it and works out the
// area and volume to expect, while GetFaceSpan() answers later from the ranges that call left
// behind. The sums are added to and wall_ is overwritten, so each object takes one such call and
// the next body needs a fresh one.
class ProfiledBody : public ScriptedBody {
public:
    explicit ProfiledBody(Told told) : told_(told) {}

    QEBIResult GetFaceSpan(Id const& face, double* u, double* v) override {
        // The discs that close a turned body get no span under any setting. Told::RangeOfSurface
        // fails here too, as its ranges stand on the surface instead.
        if (face != wall_ || told_ == Told::RangeOfSurface || told_ == Told::Nothing) return VORN_E_FAIL;
        // Five decimals can reach beyond the true end: a full turn of 6.283185 becomes 6.28319,
        // and a quarter of 1.570796 becomes 1.5708, a little past the pole.
        auto const written = [&](double t) { return told_ == Told::RoundedSpan ? std::round(t * 1e5) / 1e5 : t; };
        for (int i = 0; i < 2; ++i) {
            u[i] = written(u_[i]);
            v[i] = written(v_[i]);
        }
        return VORN_S_OK;
    }

    // The profile stands in the plane of x and z and runs upwards. Where it doesn't end on the axis, a disc closes the
    // body.
    void turn(Id const& profile, double from, double to) {
        // The expected sums come from points read off the curve itself, so they don't depend on
        // anything the importer does.
        auto const at = GeometryReader(geometry).curve(profile);
        Id const ground = surfaceOver(VORNSurfaceSpun, {0, 0, 0, 0, 0, 1, 0, 0, 0}, profile, from, to, 2 * pi);
        // The profile has no y, so x is the distance from the axis and z the height.
        double const radii[] = {at(from)[0], at(to)[0]}, heights[] = {at(from)[2], at(to)[2]};
        Id ends[2], rims[2];
        for (int i = 0; i < 2; ++i) {
            // An end this near the axis counts as lying on it: its vertex is put at x = 0 exactly
            // and it gets neither rim nor disc. The profile that stops at 2e-7 relies on this, and
            // so does one that runs slightly past the axis to a negative x.
            bool const isPole = radii[i] < 1e-3;
            ends[i] = vertex(isPole ? 0 : radii[i], 0, heights[i]);
            if (isPole) continue;
            // The rim starts and ends at the same vertex, at angle zero, which is where the seam
            // meets it.
            Id const circle = geometry.curve(VORN3DCurveCircle, {radii[i], 0, 0, heights[i], 1, 0, 0, 0, 0, 1});
            rims[i] = edge(circle, ends[i], ends[i], 0, 2 * pi);
        }
        seam = edge(profile, ends[0], ends[1], from, to);
        Ids ring, faces;
        // Up the seam and down again, with the lower rim before and the upper one, reversed,
        // between. An end on the axis has no rim and drops out, so a ball's loop is the seam
        // twice. The lower rim has to stay first, because forgetSeam() keeps just the first
        // coedge.
        if (rims[0].IsValid()) ring.push_back(coedge(rims[0]));
        ring.push_back(coedge(seam));
        if (rims[1].IsValid()) ring.push_back(coedge(rims[1], false));
        ring.push_back(coedge(seam, false));
        faces.push_back(wall_ = face(ground, {loop(ring)}, false));
        for (int i = 0; i < 2; ++i) {
            if (!rims[i].IsValid()) continue;
            // The discs look away from the body, down at the lower end and up at the upper one.
            double const up = i == 0 ? -1 : 1;
            Id const level = geometry.surface(VORNSurfacePlane, {0, 0, heights[i], 1, 0, 0, 0, 0, up});
            // Each disc uses its rim the opposite way to the wall, as two faces that share an edge
            // in a solid must.
            faces.push_back(face(level, {loop({coedge(rims[i], i == 1)})}));
            area += pi * radii[i] * radii[i];
        }
        solid({shell(faces)});
        eachStep(at, from, to, [&](VORNPoint3D const& a, VORNPoint3D const& b) { // after Pappus
            // Each step sweeps out the side of a frustum. For the slanted line from 0 to 2 the
            // radii are 3 and 1.8 and the slant length is 2, which gives 9.6 pi; the discs above
            // have already added 9 pi and 3.24 pi.
            area += pi * (a[0] + b[0]) * (b - a).Length();
            // The volume of the same frustum. It would count negative where the profile ran
            // downwards.
            volume += pi / 3 * (a[0] * a[0] + a[0] * b[0] + b[0] * b[0]) * (b[2] - a[2]);
        });
    }

    // A turned wall that begins with a rim is left with this alone.
    void forgetSeam() { (*this)[(*this)[wall_].loops[0]].coedges.resize(1); }

    // Call this after turn(), which sets wall_. The edges, the area and the volume stay those of
    // the profile, so the new surface has to be the same shape in space.
    void standOn(Id const& ground, bool sameSense) { // the wall, in place of its swept or turned surface
        (*this)[wall_].surface = ground;
        (*this)[wall_].sameSense = sameSense;
    }

    // The profile lies on the ground, and the wall over it is 4 high. Its surface counts in steps.
    void raise(std::function<Id(double height)> const& profile, double from, double to, double step = 2) {
        auto const at = GeometryReader(geometry).curve(profile(0));
        // The sweep vector is one step long, so the second range is a count of steps: 0 to 2 for
        // the usual step of 2, but 0 to 40000 for one of 1e-4.
        Id const ground = surfaceOver(VORNSurfaceSwept, {0, 0, step}, profile(0), from, to, 4 / step);
        // A circle told as 6.28318 leaves a gap of about 1e-5 at radius 2 and still counts as
        // closed.
        bool const isClosed = (at(to) - at(from)).Length() < 1e-3;
        auto const corner = [&](double t, double height) { return vertex(at(t)[0], at(t)[1], height); };
        // A closed profile shares its vertices, so that both upright lines run between the same
        // two points and form a seam.
        Id const a = corner(from, 0), b = isClosed ? a : corner(to, 0);
        Id const d = corner(from, 4), c = isClosed ? d : corner(to, 4);
        // Along the bottom, up at the far end, back along the top and down at the near end. The
        // last two edges are drawn the same way as the first two and used in reverse.
        wall_ = face(ground, {loop({coedge(edge(profile(0), a, b, from, to)), coedge(line(b, c)),
                                    coedge(edge(profile(4), d, c, from, to), false), coedge(line(a, d), false)})});
        // An open wall encloses nothing. Its volume stays 0, by which arrives() knows not to check
        // it.
        sheets({shell({wall_})});
        // Every step of the profile carries a flat strip 4 high.
        eachStep(at, from, to, [&](VORNPoint3D const& p, VORNPoint3D const& q) { area += 4 * (q - p).Length(); });
    }

    // In the source's own units, before any morph is applied.
    double area = 0, volume = 0;
    Id seam; // of a turned one

private:
    Id surfaceOver(VORNSurfaceType type, std::vector<double> const& numbers, Id const& profile, double from, double to,
                   double across) {
        Id const made = geometry.surface(type, numbers, {profile});
        // Kept whatever the source tells, since GetFaceSpan() reads them later. The first range
        // runs along the profile, the second round the axis or up the wall.
        u_ = {from, to};
        v_ = {0, across};
        // Those that tell a span of the face fill in the surface's ranges as well; Told::Nothing
        // leaves them as they were made.
        if (told_ != Told::Nothing) {
            std::copy_n(u_.data(), 2, geometry.geometry(made).uRange);
            std::copy_n(v_.data(), 2, geometry.geometry(made).vRange);
        }
        return made;
    }
    Id edge(Id const& curve, Id const& start, Id const& end, double low, double high) {
        return add(VORNBRepTypeEdge, {.curve = curve, .start = start, .end = end, .domain = {low, high}});
    }
    template <class At, class Use>
    static void eachStep(At const& at, double from, double to, Use const& use) {
        // Chords fall short of a circle by the square of their angle over 24. A full turn in 4000
        // steps gives about 1e-7 of the length, far inside the accuracy the tests ask for.
        int const steps = 4000;
        for (int i = 0; i < steps; ++i)
            use(at(std::lerp(from, to, double(i) / steps)), at(std::lerp(from, to, (i + 1.0) / steps)));
    }

    Told told_;
    // The one face that has a span, set by turn() or raise().
    Id wall_;
    std::array<double, 2> u_{}, v_{};
};

// A single Bézier span over 0 to 1 with equal weights: four poles give degree 3 and knots of
// multiplicity 4 at both ends. So the curve starts at the first pole and ends at the last.
VORNBSplineDef3D bow(std::vector<VORNPoint3D> const& poles, bool isClosed = false) {
    int const count = static_cast<int>(poles.size());
    VORNPolygonWeight3D weighted;
    for (VORNPoint3D const& pole : poles) weighted.emplace_back(pole, 1.0);
    return {{count - 1, {{0, count}, {1, count}}}, weighted, isClosed};
}

// The tests supply a shape as a function that fills an empty ProfiledBody, and arrives() imports
// it under every mixture of options, tellings and morphs.
class ProfiledBodiesTest : public DefaultOptionsTest {
protected:
    // In the source's own place and size, as small as metres make it and as large as a thousand times; turned and
    // mirrored.
    template <class Shape>
    void arrives(Shape const& shape, bool isExact, std::vector<Told> const& told = everything, double accuracy = 1e-4) {
        // Two settings, up to four tellings and five morphs make 40 imports for one shape.
        for (bool const simple : {false, true})
            for (Told const told : told)
                for (VORNMorph3D const& morph : {VORNMorph3D(), VORNMorph3D(0.001), VORNMorph3D(1000.0),
                                                 slantingMorph(1 / 25.4), slantingMorph(1.0, true)}) {
                    SCOPED_TRACE(testing::Message() << "told " << names[int(told)] << (simple ? ", simple" : "")
                                                    << ", morph scale " << morph.scaleFactor());
                    Ko_OptionDoc::ApproximateSurf->SetValue(simple);
                    // The shape is built anew in each round, as its area and volume add up within
                    // one object.
                    ProfiledBody source(told);
                    shape(source);
                    VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument);
                    VORNHandleOf<VORNTolmBRepImporter> const importer(new VORNTolmBRepImporter(document));
                    Gk_ImportContext context(document, source.document());
                    context.unitMorph = morph;
                    importer->ImportBRep(&source, &context);
                    ASSERT_EQ(importer->GetNumberOfBodies(), 1);
                    BODY* const body = importer->GetBodyAt(0)->getDef();
                    // Areas grow with the square of the scale and volumes with its cube: at 0.001
                    // they shrink to 1e-6 and 1e-9 of the source's. The tolerances are therefore
                    // relative.
                    double const area = source.area * morph.scaleFactor() * morph.scaleFactor();
                    EXPECT_NEAR(areaOf(body), area, accuracy * area);
                    if (source.volume > 0) {
                        double const volume = source.volume * std::pow(morph.scaleFactor(), 3);
                        EXPECT_NEAR(volumeOf(body), volume, accuracy * volume);
                    }
                    // An inexact shape compares two empty strings and passes. Its area and volume
                    // are still held to the accuracy.
                    EXPECT_EQ(isExact ? flawsOf(body) : "", "");
                }
    }
};

TEST_F(ProfiledBodiesTest, TurnedOnesEndAtTheirAxisAndRims) {
    // It starts at radius 3 and loses 0.6 for each 0.8 of height, so it meets the axis at
    // parameter 5, at height 4.
    auto const slant = [](ScriptedSource& source) { return source.curve(VORN3DCurveLine, {3, 0, 0, -0.6, 0, 0.8}); };
    auto const fromApex = [](ScriptedSource& source) { return source.curve(VORN3DCurveLine, {0, 0, 0, 0.6, 0, 0.8}); };
    // The normal along minus y makes the angle count upwards: z is twice its sine, with the lower
    // pole at -pi / 2 and the upper one at pi / 2.
    auto const round = [](ScriptedSource& source) {
        return source.curve(VORN3DCurveCircle, {2, 0, 0, 0, 1, 0, 0, 0, -1, 0});
    };
    auto const nose = [](ScriptedSource& source) {
        // The last pole stops 2e-7 from the axis, which turn() takes for an end on it.
        return source.curve(bow({{3, 0, 0}, {3, 0, 2}, {2, 0, 4}, {2e-7, 0, 4}}));
    };
    auto const vase = [](ScriptedSource& source) {
        return source.curve(bow({{3, 0, 0}, {1, 0, 2}, {5, 0, 4}, {2, 0, 6}}));
    };
    struct {
        char const* name;
        std::function<Id(ScriptedSource&)> profile;
        // In the profile's own parameter: a length on lines, an angle on circles and 0 to 1 on the
        // bows.
        double from, to;
        bool isExact = true;
    } const rows[] = {
        {"frustum", slant, 0, 2},
        {"cone", slant, 0, 5},
        {"cone on its apex", fromApex, 0, 5},
        {"ball", round, -pi / 2, pi / 2},
        {"dome", round, 0.3, pi / 2},
        {"nose that misses the axis by rounding", nose, 0, 1, false},
        {"vase", vase, 0, 1},
        {"part of a vase", vase, 0.2, 0.8},
    };
    for (auto const& row : rows) {
        SCOPED_TRACE(row.name);
        arrives([&](ProfiledBody& source) { source.turn(row.profile(source.geometry), row.from, row.to); },
                row.isExact);
    }
}

// Sources' cones go on beyond their apex, and tubes through their axis. There the tube's own normal is the other one.
TEST_F(ProfiledBodiesTest, TurnedOnesMayStandOnTheSecondPartOfTheirSurface) {
    // The slope of 0.6 to 0.8 puts the apex at height 4. The first cone below is given by its
    // circle of radius 3 at height 8, on the far side of that apex, and the second by the apex
    // itself, with radius 0.
    double const half = std::atan(0.75);
    Id (*const slant)(ScriptedSource&) = [](ScriptedSource& source) {
        return source.curve(VORN3DCurveLine, {3, 0, 0, -0.6, 0, 0.8});
    };
    // Static, because the lambda for the disc has to turn into a plain function pointer and so
    // can't capture it. At this angle the wall climbs just 0.006 over its length of 2.
    static double const flat = 0.003;
    std::vector<double> const underDisc{3, pi / 2 - flat, -std::cos(flat), 0, 0, 6 * std::tan(flat), 1, 0, 0, 0, 0, 1};
    Id (*const disc)(ScriptedSource&) = [](ScriptedSource& source) {
        return source.curve(VORN3DCurveLine, {3, 0, 0, -std::cos(flat), 0, std::sin(flat)});
    };
    // The circle's centre lies at x = -1, across the axis, so the arc bulges out to x = 2. That
    // fits a torus whose tube, of radius 3, is wider than its ring, of radius 1.
    Id (*const bulge)(ScriptedSource&) = [](ScriptedSource& source) {
        return source.curve(VORN3DCurveCircle, {3, -1, 0, 0, 1, 0, 0, 0, -1, 0});
    };
    struct {
        char const* name;
        Id (*profile)(ScriptedSource&);
        double from, to;
        VORNSurfaceType type;
        std::vector<double> numbers;
        bool sameSense;
    } const rows[] = {
        {"cone told from beyond", slant, 0, 2, VORNSurfaceCone, {3, half, -0.6, 0, 0, 8, 1, 0, 0, 0, 0, 1}, true},
        {"cone told from its apex", slant, 0, 2, VORNSurfaceCone, {0, half, -0.6, 0, 0, 4, 1, 0, 0, 0, 0, 1}, true},
        {"flat cone told from beyond", disc, 0, 2, VORNSurfaceCone, underDisc, true},
        {"barrel", bulge, -0.4, 0.3, VORNSurfaceTorus, {1, 3, 0, 0, 0, 1, 0, 0, 0, 0, 1}, false},
    };
    for (auto const& row : rows) {
        SCOPED_TRACE(row.name);
        auto const shape = [&](ProfiledBody& source) {
            // The order matters: standOn() changes the face that turn() has just made.
            source.turn(row.profile(source.geometry), row.from, row.to);
            source.standOn(source.geometry.surface(row.type, row.numbers), row.sameSense);
        };
        // The ranges that turn() keeps belong to the turned surface and would be wrong for the
        // cone or torus in its place, so none are told.
        arrives(shape, true, {Told::Nothing});
    }
}

// Past the pole the seam would go on down the far side.
TEST_F(ProfiledBodiesTest, BallsEndAtTheirPolesHoweverFewDigitsTheirSeamHas) {
    for (bool const hasVertices : {true, false}) {
        SCOPED_TRACE(hasVertices);
        auto const ball = [&](ProfiledBody& source) {
            Id const half = source.geometry.curve(VORN3DCurveCircle, {2, 0, 0, 0, 1, 0, 0, 0, -1, 0});
            // This goes 3.7e-6 past each pole, where x is already below zero. Both ends still
            // count as poles, so no rims or discs arise.
            source.turn(half, -1.5708, 1.5708);
            // Without vertices, the ends of the seam's domain are all that is left, and these lie
            // beyond the poles.
            if (!hasVertices) source[source.seam].start = source[source.seam].end = {};
        };
        arrives(ball, true);
    }
}

TEST_F(ProfiledBodiesTest, RaisedOnesGoRoundTheirWholeProfile) {
    auto const straight = [](ScriptedSource& source, double z) {
        return source.curve(VORN3DCurveLine, {3, 0, z, 0.6, 0.8, 0}, -2, 1);
    };
    auto const round = [](ScriptedSource& source, double z) {
        return source.curve(VORN3DCurveCircle, {2, 0, 0, z, 1, 0, 0, 0, 0, 1});
    };
    auto const drop = [](ScriptedSource& source, double z) {
        // The closed curve leaves its first point along x and comes back to it along the diagonal,
        // which makes a corner there.
        return source.curve(bow({{0, 0, z}, {4, 0, z}, {4, 4, z}, {0, 0, z}}, true));
    };
    struct {
        char const* name;
        // It takes the height, because raise() draws the same profile at 0 and again at 4.
        std::function<Id(ScriptedSource&, double z)> profile;
        double from, to;
        // False for the pipe told short, whose ends stay about 1e-5 apart.
        bool isExact = true;
    } const rows[] = {
        {"board", straight, 0, 5},
        {"pipe", round, 0, 2 * pi},
        {"pipe told short", round, 0, 6.28318, false},
        {"pipe from its back", round, -pi, pi},
        {"part of a pipe", round, 5, 8},
        {"drop with a corner", drop, 0, 1},
        {"part of a drop", drop, 0.2, 0.7},

    };
    for (auto const& row : rows) {
        SCOPED_TRACE(row.name);
        arrives(
            [&](ProfiledBody& source) {
                source.raise([&](double z) { return row.profile(source.geometry, z); }, row.from, row.to);
            },
            row.isExact);
    }
}

// One with a corner where it closes is opened where its face begins.
TEST_F(ProfiledBodiesTest, RaisedOnesRunOverTheCornerOfAClosedProfile) {
    // From 0.3, an end of 1.3 goes once round and 1.1 goes four fifths of the way. Both pass the
    // corner, which lies at 1.
    for (double const to : {1.3, 1.1}) {
        SCOPED_TRACE(to);
        auto const raise = [&](ProfiledBody& source) {
            auto const drop = [&](double z) {
                return source.geometry.curve(bow({{0, 0, z}, {4, 0, z}, {4, 4, z}, {0, 0, z}}, true));
            };
            source.raise(drop, 0.3, to);
        };
        arrives(raise, true, everything, 1e-3);
    }
}

// A micrometre may be the step of a surface, and a ship may stand on it.
TEST_F(ProfiledBodiesTest, EndlessOnesReachAsFarAsTheirFace) {
    auto const line = [](double z) { return std::vector<double>{3, 0, z, 0.6, 0.8, 0}; };
    auto const circle = [](double z) { return std::vector<double>{2, 0, 0, z, 1, 0, 0, 0, 0, 1}; };
    auto const longBoard = [&](ProfiledBody& source) {
        // With nothing told, the length of 50000 has to come from the edges.
        source.raise([&](double z) { return source.geometry.curve(VORN3DCurveLine, line(z)); }, 0, 50000);
    };
    auto const pipeOfSmallSteps = [&](ProfiledBody& source) {
        // The wall is 4 high and its surface counts 40000 steps of 1e-4.
        source.raise([&](double z) { return source.geometry.curve(VORN3DCurveCircle, circle(z)); }, 0, 2 * pi, 1e-4);
    };
    auto const tallCone = [](ProfiledBody& source) {
        source.turn(source.geometry.curve(VORN3DCurveLine, {0, 0, 0, 0.6, 0, 0.8}), 0, 50000);
    };
    auto const hatOfOneRim = [](ProfiledBody& source) {
        // The sides are 9, 40 and 41, so the line reaches the axis at exactly 41, at height 40.
        // Once the seam is forgotten, the loop holds the lower rim alone and no edge leads to the
        // apex.
        source.turn(source.geometry.curve(VORN3DCurveLine, {9, 0, 0, -9 / 41.0, 0, 40 / 41.0}), 0, 41);
        source.forgetSeam();
    };
    auto const spireOfOneRim = [](ProfiledBody& source) {
        // The same with a radius of 9000 and a slant length of 401000, for a spire far taller than
        // it is wide.
        source.turn(source.geometry.curve(VORN3DCurveLine, {9e3, 0, 0, -9 / 401.0, 0, std::sqrt(401 * 401 - 81) / 401}),
                    0, 401e3);
        source.forgetSeam();
    };
    for (auto const& shape : std::vector<std::function<void(ProfiledBody&)>>{longBoard, pipeOfSmallSteps, tallCone,
                                                                             hatOfOneRim, spireOfOneRim})
        arrives(shape, true, {Told::Nothing});
}

// Where edges have no curves, either, their traces tell which part of a double cone is meant.
TEST_F(ProfiledBodiesTest, TracesTellHowFarATurnedFaceGoes) {
    ProfiledBody cone(Told::RangeOfSurface);
    // It stops at radius 0.6 and height 3.2, a little short of the apex at height 4, so a face
    // that ran on to the apex or beyond would show in the area.
    cone.turn(cone.geometry.curve(VORN3DCurveLine, {3, 0, 0, -0.6, 0, 0.8}), 0, 4);
    // The first import makes a body of the kernel's, from which parameter curves can be derived.
    // The second import gets these and little else.
    Imported const whole(cone, {{"Healing", false}});
    ForeignBody source(withPCurves(whole.bodies().at(0)));
    for (Id const& edge : source.edges) source[edge].curve = source[edge].start = source[edge].end = {};
    // A range from 0 to 0 says nothing about how far the surface goes.
    for (Id const& face : source.faces)
        for (double* const range : {source.geometry.geometry(source[face].surface).uRange,
                                    source.geometry.geometry(source[face].surface).vRange})
            range[0] = range[1] = 0;
    Imported const target(source, {{"Healing", false}});
    EXPECT_NEAR(areaOf(target.bodies().at(0)), cone.area, 1e-4 * cone.area);
}

// A round wall told as a B-spline may miss itself by what its source takes for one point.
TEST_F(ProfiledBodiesTest, WallsOfSplinesCloseOverTheirSeam) {
    struct {
        char const* name;
        BODY* body;
    } const rows[] = {{"pipe", make_frustum({0, 0, 0}, {0, 0, 5}, 2, 2)},
                      {"torus", make_torus({0, 0, 0}, {0, 0, 1}, 5, 2)},
                      {"drilled block", make_drilled_block({0, 0, 0}, {10, 10, 4}, 2)}};
    for (auto const& row : rows) {
        // Measured before the conversion, which changes the body in place.
        double const area = areaOf(row.body);
        convert_to_spline(row.body);
        for (double const gap : {1e-5, 5e-4}) {
            SCOPED_TRACE(testing::Message() << row.name << " with a gap of " << gap);
            // Read afresh for each gap, so that the shifts don't add up.
            ForeignBody source(row.body);
            auto const shift = [gap](VORNWeightPoint3D& pole) {
                pole = VORNWeightPoint3D(pole.GetCoords() + VORNPoint3D(0, 0, gap), pole.GetWeight());
            };
            for (Id const& face : source.faces) {
                VORNScriptedGeometry& wall = source.geometry.geometry(source[face].surface);
                VORNPolygonNetWeight3D& net = std::get<VORNBSplineNetDef3D>(wall.spline).controlNet();
                // The last row of poles moves up by the gap and so parts from the first one. Where
                // both directions are treated, the pole in the corner moves twice.
                if (wall.form[0] != 1) std::ranges::for_each(net.back(), shift);
                if (wall.form[1] != 1) std::ranges::for_each(net, [&](auto& poles) { shift(poles.back()); });
            }
            Imported const target(source, {{"Healing", false}});
            ASSERT_EQ(target.bodies().size(), 1u);
            EXPECT_NEAR(areaOf(target.bodies()[0]), area, 1e-4 * area);
        }
    }
}

// Of a ball told as a B-spline, the points of a pole may lie as far apart as its source's rounding leaves them.
TEST_F(ProfiledBodiesTest, PolesOfSplinesMayBeTorn) {
    BODY* const ball = make_sphere({1, 2, 3}, 4);
    double const area = areaOf(ball);
    convert_to_spline(ball);
    ForeignBody source(withPCurves(ball));
    VORNScriptedGeometry& ground = source.geometry.geometry(source[source.faces[0]].surface);
    VORNPolygonNetWeight3D& net = std::get<VORNBSplineNetDef3D>(ground.spline).controlNet();
    // Makes sure that this row really is a pole, with its points in one place, before it is torn.
    ASSERT_LT((net.front()[0].GetCoords() - net.front()[1].GetCoords()).Length(), 1e-6);
    for (std::size_t i = 0; i < net.front().size(); ++i) {
        VORNWeightPoint3D& pole = net.front()[i];
        // Each point moves by 1e-5 in a direction one radian on from its neighbour's, so that no
        // two stay together. The weights are kept.
        pole = {pole.GetCoords() + VORNPoint3D(std::cos(i), std::sin(i), 0) * 1e-5, pole.GetWeight()};
    }
    Imported const target(source, {{"Healing", false}});
    BODY* const arrived = target.bodies().at(0);
    EXPECT_NEAR(areaOf(arrived), area, 1e-4 * area);
    EXPECT_EQ(flawsOf(arrived), "");
}

} // namespace
