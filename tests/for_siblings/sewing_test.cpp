// Faces that stand apart are sewn into a patch with shared edges.
#include <gtest/gtest.h>

#include <algorithm>
#include <numbers>

#include "for_siblings/ko_stitchce.h"
#include "for_siblings/ko_stitchnode.h"
#include "geometry_import/curves/ko_fixpcurve.h"
#include "model/ko_coedgetag.h"
#include "model/ko_facetag.h"
#include "platform/framework/base/errors.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/named_attrib.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/modelling/conversion.h"
#include "tests/support/body_variants.h"
#include "tests/support/default_options.h"
#include "tests/support/faults.h"
#include "tests/support/structure.h"
#include "tests/support/traces.h"

namespace {

using Faces = std::vector<FACE*>;

Faces facesOf(BODY* body) {
    Faces faces;
    ENTITY_LIST found;
    api_get_faces(body, found);
    for (ENTITY* const face : found) faces.push_back(static_cast<FACE*>(face));
    return faces;
}

// Each face gets edges, vertices and a body of its own.
Faces takenApart(BODY* body) {
    Faces const faces = facesOf(body);
    for (FACE* const face : faces) {
        BODY* own = nullptr;
        // The last face stays in the original body, which by then holds no other face. The bodies
        // made here aren't handed back; callers reach them through the owners of the faces.
        if (face != faces.back()) api_unhook_face(face, own);
    }
    return faces;
}

// Puts loose faces under one new body with a single lump and shell, whether they touch or not, so
// that counts and fault checks see them all at once. The faces leave their old owners first.
BODY* bodyOf(Faces const& faces) {
    for (FACE* const face : faces) detail::detach_face(face);
    auto* const body = new BODY;
    auto* const lump = new LUMP;
    auto* const shell = new SHELL;
    detail::set_parts(shell, faces);
    detail::set_parts(lump, std::vector{shell});
    detail::set_parts(body, std::vector{lump});
    return body;
}

Ko_StEnvelope envelopeOf(Faces const& faces) {
    VORNDynamicArray<Ko_FaceTag*> views;
    for (FACE* const face : faces) views.add(Ko_FaceTag::of(face));
    return Ko_StEnvelope(views);
}

// Sewing works in place on the faces' own coedges, so the envelope is needed only until doMerge
// returns. Faces that found no partner end up in the same body.
BODY* sewn(Faces const& faces) {
    envelopeOf(faces).doMerge();
    return bodyOf(faces);
}

BODY* asSplines(BODY* body) {
    convert_to_spline(body);
    return body;
}

void expectTogetherAgain(BODY* body) {
    // A body without a lump, or whose first shell has no face, offers nothing to sew.
    if (!body->lump() || !body->lump()->shell()->face()) return;
    std::size_t edges = 0; // coedges find partners two by two
    // The number of edges to expect afterwards: an edge with two coedges counts once, one with
    // four counts twice because its coedges come back as two pairs, and a border edge with a
    // single coedge still counts once.
    for (ENTITY* const edge : edgesOf(body))
        edges += std::max<std::size_t>(1, detail::ring(static_cast<EDGE*>(edge)).size() / 2);
    // Measured first, because taking the body apart changes it.
    double const area = areaOf(body);
    BODY* const again = sewn(takenApart(body));
    EXPECT_EQ(faultsOf(again), "");
    EXPECT_EQ(edgesOf(again).count(), static_cast<int>(edges));
    EXPECT_NEAR(areaOf(again), area, 1e-4 * area);
}

class SewingTest : public DefaultOptionsTest {
protected:
    // The request to abort is shared by the whole process. Clearing it here keeps it from
    // cancelling later tests, even when a test ends early.
    ~SewingTest() override { VORNCallbackShared::ClearAbort(); }
};

TEST_F(SewingTest, BodiesTakenApartComeTogetherAgain) { forEachBody(sample_bodies(), expectTogetherAgain); }

TEST_F(SewingTest, BodiesOfSplinesComeTogetherAgain) {
    for (bool const exact : {false, true})
        for (sample_body const& sample : sample_bodies()) {
            SCOPED_TRACE(testing::Message() << sample.name << (exact ? ", exact curves" : ""));
            Ko_OptionDoc::CreateIntCurve->SetValue(exact);
            // Each round needs a newly made body, since the check takes its body apart.
            expectTogetherAgain(asSplines(sample.make()));
        }
}

// Were the cost to grow with the square of the faces, this would take minutes.
TEST_F(SewingTest, ManyFacesMakeOnePatch) { EXPECT_EQ(edgesOf(sewn(takenApart(make_grid(10000)))).count(), 20200); }

// The edges stay where they are, but their parameters hurry towards one end.
void changePace(FACE* face) {
    for (COEDGE* const coedge : detail::ring(face->loop())) {
        EDGE* const edge = coedge->edge();
        // Works for straight edges only, as the poles lie on the chord, at 0, 0.2 and 1 of its
        // length. Halfway through the parameters the curve has come 0.5 * 0.2 + 0.25 * 1 = 0.35 of
        // the way instead of 0.5.
        QEBposition const a = edge->start_position(), b = edge->end_position(), poles[] = {a, a + (b - a) * 0.2, b};
        double const knots[] = {0, 0, 0, 1, 1, 1};
        edge->set_geometry(make_curve(intcurve(
            bs3_curve_from_ctrlpts(2, 0, 0, 0, 3, poles, nullptr, QEBresabs, 6, knots, QEBresnor), QEBresabs)));
        // The new curve leads from the start vertex to the end vertex, so the edge runs forward on
        // it, whatever its sense was before.
        edge->set_sense(0);
        // The old parameter curve keeps the old pace. It is dropped so that one made for the new
        // edge curve can take its place.
        coedge->set_geometry(nullptr);
        Ko_FixPCurve::addPCurve(coedge);
    }
}

TEST_F(SewingTest, ParameterCurvesFollowTheEdgeThatIsKept) {
    // Faces 0, 2 and 4 change in the first round and 1, 3 and 5 in the second. Where an even face
    // meets an odd one, the two paces thus swap sides, and the outcome can't hang on which edge is
    // kept.
    for (int const first : {0, 1}) {
        Faces const faces = takenApart(asSplines(make_cube()));
        for (int i = first; i < 6; i += 2) changePace(faces[i]);
        BODY* const cube = sewn(faces);
        // Six squares bring 24 edges, which pair off into 12.
        EXPECT_EQ(edgesOf(cube).count(), 12);
        expectTracesAlongEdges(cube);
    }
}

TEST_F(SewingTest, CurvesBecomeTheIntersectionOfTheFacesThatMeet) {
    Ko_OptionDoc::CreateIntCurve->SetValue(true);
    Faces const faces = takenApart(asSplines(make_cube()));
    for (FACE* const face : faces) changePace(face);
    for (ENTITY* const edge : edgesOf(sewn(faces))) {
        // changePace gave its curves no surfaces, so two of them can only come from the sewing.
        // The cast needs every kept edge to carry an intcurve.
        auto const& along = static_cast<intcurve const&>(*static_cast<EDGE*>(edge)->geometry()->equation());
        EXPECT_TRUE(along.surf1() && along.surf2());
    }
}

// The rectangle reaches from the root of the plane along its u and v directions, and belongs to a
// sheet body of its own.
FACE* rectangle(plane const& ground, double length, double width) {
    return first_face(make_sheet(ground, QEBpar_box(QEBinterval(0, length), QEBinterval(0, width))));
}

// Two squares side by side.
Faces neighbours(double gap) {
    return {rectangle(plane({0, 0, 0}, {0, 0, 1}), 4, 4), rectangle(plane({4 + gap, 0, 0}, {0, 0, 1}), 4, 4)};
}

TEST_F(SewingTest, ReachesAcrossSmallGapsOnly) {
    // Two loose squares have 8 edges, and one sewn pair leaves 7. The reach must end somewhere
    // between 0.05 and 0.2.
    for (auto const& [gap, closes] : {std::pair(0.0, true), {0.00005, true}, {0.05, true}, {0.2, false}}) {
        SCOPED_TRACE(gap);
        EXPECT_EQ(edgesOf(sewn(neighbours(gap))).count(), closes ? 7 : 8);
    }
}

// The first face gives up its edge and two vertices, but nothing that hangs on them.
TEST_F(SewingTest, AttributesMoveToWhatIsKept) {
    Faces const faces = neighbours(0);
    // Four edges and four start vertices give 8 names. All of them must turn up in the patch, also
    // those whose carrier was given up for its counterpart on the second square.
    for (COEDGE const* const coedge : detail::ring(faces[0]->loop()))
        for (ENTITY* const part : {static_cast<ENTITY*>(coedge->edge()), static_cast<ENTITY*>(coedge->start())})
            new ATTRIB_GEN_NAME(part, "first");
    BODY* const patch = sewn(faces);
    // The vertices are added to the edges already in this list, so the count below runs over both
    // kinds.
    ENTITY_LIST parts = edgesOf(patch);
    api_get_vertices(patch, parts);
    int named = 0;
    for (ENTITY* const part : parts) named += find_attrib(part, ATTRIB_GEN_NAME_TYPE) != nullptr;
    EXPECT_EQ(named, 8);
}

// Flat faces would not get new ones.
TEST_F(SewingTest, ParameterCurvesOfFlatFacesAreCarriedAlong) {
    Faces const faces = neighbours(0);
    withPCurves(faces[0]->shell()->lump()->body());
    for (COEDGE* const coedge : detail::ring(faces[1]->loop())) { // other parameters for the same line
        EDGE* const edge = coedge->edge();
        QEBposition const start = edge->start_position();
        QEBunit_vector const way = normalise(edge->end_position() - start);
        // The line now begins 7 before the start vertex, so a side of length 4 runs from parameter
        // 7 to 11 while its points stay where they were.
        edge->set_geometry(make_curve(straight(start - way * 7.0, way)));
        edge->set_sense(0);
        coedge->set_geometry(nullptr);
    }
    // Comes after the change of the edges, so that these parameter curves follow the new lines. A
    // coedge that then moves to the other square's edge needs its parameter curve brought to that
    // edge's parameters.
    withPCurves(faces[1]->shell()->lump()->body());
    expectTracesAlongEdges(sewn(faces));
}

// Faces are only ever sewn to the first one's patch, and each is tried once a sweep.
TEST_F(SewingTest, ARowThatComesFarEndFirstGainsOneFaceASweep) {
    // In order, each square touches the patch when its turn comes, and one sweep makes all 7
    // joints: 32 - 7 = 25 edges. In the order 0, 7, 6, ... 1 only one square a sweep touches the
    // patch, first 1, then 2, and so on. Five joints, 27 edges, mean that the sewing stops after
    // five sweeps.
    for (bool const farEndFirst : {false, true}) {
        Faces row;
        for (int i = 0; i < 8; ++i) row.push_back(rectangle(plane({4.0 * i, 0, 0}, {0, 0, 1}), 4, 4));
        if (farEndFirst) std::reverse(row.begin() + 1, row.end());
        EXPECT_EQ(edgesOf(sewn(row)).count(), 8 * 4 - (farEndFirst ? 5 : 7));
    }
}

TEST_F(SewingTest, EachPassStartsAtItsOwnFirstTolerance) {
    envelopeOf({}).doMerge(); // goes up to the last
    FACE* const strip = rectangle(plane({0, 0, 0}, {0, 0, 1}), 4, 0.01);
    // The long sides of the strip run opposite ways only 0.01 apart, within the reach that closes
    // a gap of 0.05. A tolerance left over from the pass before could pair them with each other.
    envelopeOf({strip});
    for (COEDGE const* const coedge : detail::ring(strip->loop())) EXPECT_FALSE(coedge->partner());
}

// Links that lead one way only take a walk into a ring that doesn't hold its start.
TEST_F(SewingTest, WalksEndInDamagedRings) {
    Faces const faces = neighbours(1);
    auto const a = detail::ring(faces[0]->loop()), b = detail::ring(faces[1]->loop());
    // Nothing in the second face points back to the first. A walk that crosses here and waits for
    // a[0] to come round again would never end.
    a[1]->set_partner(b[0]);
    VORNDynamicArray<Ko_CoedgeTag*> list, ring;
    list.add(Ko_CoedgeTag::of(a[0]));
    Ko_StCover(list).fetchCoedges(ring);
    EXPECT_EQ(ring.count(), 5); // round the second face

    // Going by next and partner in turn, the walk now runs from b[0] to b[1], across to b[2], on
    // to b[3] and across to b[0] again. It meets no free coedge, so it has to notice the circle
    // and answer null.
    b[1]->set_partner(b[2]);
    b[3]->set_partner(b[0]);
    EXPECT_EQ(clockwise_bdy(a[0]), nullptr);
}

// Whenever the user cancels, each coedge is either sewn or as it was.
TEST_F(SewingTest, LeavesSoundFacesWhenItIsCancelled) {
    Ko_OptionDoc::CreateIntCurve->SetValue(true);
    bool isDone = false;
    // Each round lets the sewing poll once more before the abort strikes, so the cancellation
    // visits one polling place after another. The loop ends with the first run that gets through.
    for (int polls = 0; !isDone; ++polls) {
        SCOPED_TRACE(polls);
        // A cancelled run leaves its cube partly sewn, so each round starts with a new one.
        Faces const faces = takenApart(asSplines(make_cube()));
        VORNCallbackShared::RequestAbort(polls);
        try {
            envelopeOf(faces).doMerge();
            isDone = true;
        } catch (VORNAbortException const&) {
        }
        // A run that got through can leave its request pending, which must not strike during the
        // check below or in the next round.
        VORNCallbackShared::ClearAbort();
        EXPECT_EQ(faultsOf(bodyOf(faces)), "");
    }
}

// Makes a coedge outside any loop, on an edge of its own that covers the given stretch of the
// curve. With forward false only the coedge turns round; edge and curve keep their direction.
COEDGE* along(curve const& shape, double from, double to, bool forward = true) {
    auto* const edge = new EDGE(vertex_at(shape.eval_position(from)), vertex_at(shape.eval_position(to)),
                                make_curve(shape), 0, 9, QEBinterval(from, to));
    return new COEDGE(edge, forward ? 0 : 1);
}

TEST_F(SewingTest, PairsWhatRunsOppositeWaysAlongOneCourse) {
    double const pi = std::numbers::pi;
    // The halves of this circle share the ends (2, 0, 0) and (-2, 0, 0), and followed one after
    // the other they run opposite ways between them. Comparing ends alone would pair them; only
    // points in between tell them apart.
    ellipse const circle({0, 0, 0}, {0, 0, 1}, {2, 0, 0}, 1);
    // The second line lies exactly as far away as the tolerance of 0.25 used below, so the limit
    // itself still counts as a fit.
    straight const line({0, 0, 0}, {1, 0, 0}), beside({0, 0.25, 0}, {1, 0, 0});
    COEDGE* const alone = along(line, 0, 4);
    struct {
        char const* name;
        COEDGE *a, *b;
        bool fit;
    } const cases[] = {
        {"one line, opposite ways", alone, along(line, 0, 4, false), true},
        {"one line, the same way", alone, along(line, 0, 4), false},
        {"a coedge and itself", alone, alone, false},
        {"lines at the tolerance", alone, along(beside, 0, 4, false), true},
        {"one half of a circle", along(circle, 0, pi), along(circle, 0, pi, false), true},
        {"both halves of a circle", along(circle, 0, pi), along(circle, pi, 2 * pi), false},
    };
    for (auto const& [name, a, b, fit] : cases) {
        SCOPED_TRACE(name);
        // Asked both ways round, as the answer must not depend on which coedge comes first.
        EXPECT_EQ(areCoedgesPairable(Ko_CoedgeTag::of(a), Ko_CoedgeTag::of(b), 0.25), fit);
        EXPECT_EQ(areCoedgesPairable(Ko_CoedgeTag::of(b), Ko_CoedgeTag::of(a), 0.25), fit);
    }
}

// Three squares hang on one line: the third joins the ring of the first two.
TEST_F(SewingTest, AThirdFaceJoinsTheRing) {
    COEDGE* side[3];
    for (int i = 0; i < 3; ++i) {
        // All three normals are square to the x axis, so each plane contains it and the squares
        // stand round it like pages.
        QEBunit_vector const normal(0, std::sin(i + 1.0), std::cos(i + 1.0));
        plane ground({0, 0, 0}, normal);
        // Fixes u along x, which puts one side of every square on the stretch from (0, 0, 0) to
        // (4, 0, 0). The middles of the other sides are more than 2 away from (2, 0, 0), so the
        // search below finds just this one.
        ground.u_vector = QEBvector(1, 0, 0);
        side[i] = nullptr;
        for (COEDGE* const coedge : detail::ring(rectangle(ground, 4, 4)->loop()))
            if (coedge->edge()->middle_position().distance_to_point({2, 0, 0}) < 0.1) side[i] = coedge;
        ASSERT_TRUE(side[i]);
    }
    // Taken before the sewing, to compare with later: the edge of the second argument is the one
    // that stays.
    EDGE* const kept = side[1]->edge();
    VERTEX* const end = kept->end();
    EXPECT_TRUE(stitch_coedge_pair(side[0], side[1], false));
    EXPECT_TRUE(stitch_coedge_pair(side[2], side[1], false));
    EXPECT_TRUE(stitch_coedge_pair(side[0], side[2], false)); // they are partners already
    EXPECT_FALSE(stitch_coedge_pair(nullptr, side[2], false));
    EXPECT_EQ(detail::ring(kept).size(), 3u);
    for (COEDGE const* const coedge : side) EXPECT_EQ(coedge->edge(), kept);
    EXPECT_EQ(detail::fans(end).size(), 1u);
    // The shared edge and one further side of each square meet here, 1 + 3 = 4.
    EXPECT_EQ(detail::edges_at(end).size(), 4u);
}

TEST_F(SewingTest, EveryEdgeOfALostVertexTurnsToTheNewOne) {
    VERTEX *const old = vertex_at({0, 0, 0}), *const replacement = vertex_at({0, 0, 0});
    // No face holds this edge, so it can't be found by going round loops, only from the vertex.
    EDGE* const outside = line_between(old, vertex_at({1, 0, 0}));
    ENTITY_LIST nobody;
    replace_vertex(old, replacement, nobody);
    EXPECT_EQ(outside->start(), replacement);
    EXPECT_TRUE(old->dead());
}

TEST_F(SewingTest, AParameterCurveComesFromAnIntersectionCurveOnly) {
    FACE* const face = first_face(make_patch());
    COEDGE* const coedge = face->loop()->start();
    PCURVE* const own = coedge->geometry();
    // A plain line knows no surfaces from which a parameter curve could be taken. The call must
    // then fail with a single report and leave the coedge's present curve alone.
    coedge->edge()->set_geometry(make_curve(straight({0, 0, 0}, {1, 0, 0})));
    // Reports are counted across calls, so earlier ones have to go first.
    Gk_ErrMgr::ClearReports();
    EXPECT_FALSE(fixPCurve(coedge, face));
    EXPECT_EQ(Gk_ErrMgr::GetReportCount(), 1);
    EXPECT_EQ(coedge->geometry(), own);
}

} // namespace
