/*
 * Takes sound bodies, damages each in one way and expects the check to report the message that
 * belongs to that damage. A table pairs a maker with a function that spoils the body through its
 * first coedge, and one test runs each entry through both forms of api_check_entity, the one that
 * returns insanities and the one that fills a list of entities. The cone and face tests set a
 * sound state beside a damaged one, so that a report can be traced to the change made in between.
 * The last test is about size: need_measures has to accept large coordinates and throw for useless
 * ones.
 */
#include <gtest/gtest.h>

#include <functional>
#include <memory>

#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/modelling/checking.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/runtime/messages.h"
#include "tests/platform/kernel/modelling/bodies.h"
#include "tests/support/body_variants.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/sample_bodies.h"

namespace {

// Every entry gets a body of its own from make, so spoil may leave it in a state that no later
// call could repair.
struct defect {
    char const* what;
    BODY* (*make)();
    void (*spoil)(COEDGE*); // the first coedge of the body
    // A number within qebtolm_insanity_errmod, not a finished code. The test asks only that this
    // message is among those found, since one damage may well cause several.
    int message;
};

// Open, with two edges and three vertices. The entries for wires need the second edge, as they
// reach it by next() from the first coedge.
BODY* wire() { return make_wire({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}, {{0, 1}, {1, 2}}); }

// Shifts along all three axes, so the distance is by times the root of 3: 1e-5 moves the vertex
// about 1.7e-5. The curves of its edges stay where they are.
void move(VERTEX* vertex, double by) {
    vertex->set_geometry(new APOINT(vertex->geometry()->coords() + QEBvector(by, by, by)));
}

defect const defects[] = {
    {"neighbour that does not lead back", make_cube, [](COEDGE* c) { c->next()->set_previous(c->next()); }, 1},
    {"loop without an end", make_cube, [](COEDGE* c) { c->set_next(nullptr); }, 1},
    {"wire neighbour that does not lead back", wire, [](COEDGE* c) { c->next()->set_previous(c->next()); }, 1},
    {"partners that are no ring", make_cube, [](COEDGE* c) { c->partner()->set_partner(nullptr); }, 2},
    {"edge that leads elsewhere", make_cube, [](COEDGE* c) { c->edge()->set_coedge(c->next()); }, 2},
    {"coedge of another loop", make_cube, [](COEDGE* c) { c->set_owner(c->partner()->owner()); }, 3},
    {"vertex that knows no edge", make_cube,
     [](COEDGE* c) {
         while (EDGE* edge = c->start()->edge()) c->start()->delete_edge(edge);
     },
     3},
    {"coedge without edge", make_cube, [](COEDGE* c) { c->set_edge(nullptr); }, 4},
    {"edge without vertex", make_cube, [](COEDGE* c) { c->edge()->set_start(nullptr); }, 4},
    {"start vertex off its curve", wire, [](COEDGE* c) { move(c->start(), 1e-5); }, 147},
    {"end vertex off its curve", wire, [](COEDGE* c) { move(c->next()->end(), 1e-5); }, 74},
    {"start vertex beyond its tolerance", make_tolerant_block, [](COEDGE* c) { move(c->start(), 1e-3); }, 41},
    {"end vertex beyond its tolerance", make_tolerant_block, [](COEDGE* c) { move(c->end(), 1e-3); }, 27},
    {"line closed at one vertex", make_cube, [](COEDGE* c) { c->edge()->set_end(c->edge()->start()); }, 5},
    {"spline face without a parameter curve", make_patch, [](COEDGE* c) { c->set_geometry(nullptr); }, 6},
    {"parameter curve beside its edge", make_patch,
     [](COEDGE* c) {
         // A copy is changed and stored as a new PCURVE. The curve of the edge is untouched, so
         // the two no longer agree.
         pcurve track = c->geometry()->equation();
         track.set_offset({0.01, 0.01});
         c->set_geometry(new PCURVE(track));
     },
     7},
    {"parameter curve against its edge", make_patch,
     [](COEDGE* c) {
         pcurve track = c->geometry()->equation();
         // Read before negate(), so that reparam() can put the reversed track back on the same
         // range. What then differs from the edge is the direction alone.
         QEBinterval const range = track.param_range();
         track.negate();
         track.reparam(range.low(), range.high());
         c->set_geometry(new PCURVE(track));
     },
     7},
    {"face without area",
     [] {
         // Base 4 and height 1e-7 give an area of 2e-7. The maker already builds the damage, hence
         // the empty spoil function.
         return make_polyhedron({{0, 0, 0}, {4, 0, 0}, {1, 1e-7, 0}}, {{0, 1, 2}});
     },
     [](COEDGE*) {}, 8},
    {"plain edge off its faces", make_cube,
     [](COEDGE* c) {
         straight line = static_cast<straight const&>(*c->edge()->geometry()->equation());
         line.root = line.root + QEBvector(1e-5, 1e-5, 1e-5);
         // Kept over the change of geometry and set again, so that the edge has its old extent on
         // the shifted line and only its position is wrong.
         QEBinterval const range = c->edge()->param_range();
         c->edge()->set_geometry(make_curve(line));
         c->edge()->set_param_range(range);
     },
     38},
    {"tolerant edge beyond its tolerance", make_tolerant_block,
     [](COEDGE* c) { static_cast<TEDGE*>(c->edge())->set_tolerance(1e-5); }, 38},
};

TEST(Checking, FindsEachDefect) {
    pushed_option const careful("check_level", 30);
    for (defect const& wrong : defects) {
        SCOPED_TRACE(wrong.what);
        BODY* const body = wrong.make();
        ENTITY_LIST coedges, problems;
        // The coedges are gathered while the links are still whole; after spoil a walk round the
        // loop might not come to an end.
        ASSERT_TRUE(api_get_coedges(body, coedges).ok());
        wrong.spoil(static_cast<COEDGE*>(coedges[0]));

        insanity_list* found = nullptr;
        EXPECT_TRUE(api_check_entity(body, found).ok());
        // The list stays null when nothing is found, so this has to stop the test before found is
        // used. The caller owns the list and deletes it.
        ASSERT_TRUE(found);
        EXPECT_TRUE(found->exist(qebtolm_insanity_errmod.message_code(wrong.message)));
        delete found;
        EXPECT_TRUE(api_check_entity(body, problems).ok());
        EXPECT_GT(problems.count(), 0);
    }
}

TEST(Checking, ShortEdgesAtTheApexOfAConeUntilTheirCurvesAreExact) {
    // A top radius of 0 makes the frustum a full cone with an apex. The null result on the next
    // line shows that message 107 comes from the edge added afterwards.
    FACE* const mantle = first_face(make_frustum({0, 0, 0}, {0, 0, 5}, 2, 0));
    EXPECT_EQ(sg_check_conical_face(mantle), nullptr);

    EDGE* const edge = make_apex_edge(mantle);
    std::unique_ptr<insanity_list> const found(sg_check_conical_face(mantle));
    ASSERT_TRUE(found);
    EXPECT_TRUE(found->exist(qebtolm_insanity_errmod.message_code(107)));

    // The spline is copied for the new curve, which keeps the shape of the edge. As the complaint
    // then vanishes, it was about the kind of curve and not about where the edge runs.
    bs3_curve_def const* const line = static_cast<intcurve const*>(edge->geometry()->equation())->cur();
    edge->set_geometry(make_curve(intcurve(new exact_int_cur(bs3_curve_copy(line), 0.0))));
    EXPECT_EQ(sg_check_conical_face(mantle), nullptr);
}

TEST(Checking, OpenPolylineWithoutNeighboursIsSound) {
    BODY* const body = wire();
    ENTITY_LIST coedges, problems;
    ASSERT_TRUE(api_get_coedges(body, coedges).ok());
    // The two outer ends of the wire lose their links, while the link between the coedges stays.
    // In a loop a null next is message 1; here it must pass.
    static_cast<COEDGE*>(coedges[0])->set_previous(nullptr);
    static_cast<COEDGE*>(coedges[1])->set_next(nullptr);
    EXPECT_TRUE(api_check_entity(body, problems).ok());
    EXPECT_EQ(problems.count(), 0);
}

TEST(Checking, FaceReport) {
    FACE* const face = first_face(make_patch());
    check_status_list* problems = nullptr;
    EXPECT_TRUE(api_check_face(face, problems).ok());
    EXPECT_EQ(problems, nullptr);

    // Cuts the link from the last coedge back to the start, so the loop is still entered as before
    // but never closes.
    face->loop()->start()->previous()->set_next(nullptr);
    EXPECT_TRUE(api_check_face(face, problems).ok());
    ASSERT_TRUE(problems);
    EXPECT_TRUE(problems->contains(check_bad_closure));
    delete problems;
}

TEST(Measures, CantBeTakenWhereRoundingSwallowsThem) {
    EXPECT_NO_THROW(forEachBody(sample_bodies(), [](BODY* body) { detail::need_measures(body); }));
    // Near 5e9 neighbouring doubles lie about 1e-6 apart, which still leaves room for measures.
    // Near 1e12, used below, the gap is about 1e-4.
    EXPECT_NO_THROW(
        detail::need_measures(make_block({5e8, 5e9, 0}, {5e8 + 4000, 5e9 + 3000, 2000}))); // a house on the map
    for (double const far : {std::nan(""), HUGE_VAL, 1e12}) {
        // Three cubes, because vertex, edge and face must each cause the exception alone. On a
        // shared body the first bad value would hide the others.
        BODY *const corner = make_cube(), *const edge = make_cube(), *const face = make_cube();
        parts_of<VERTEX>(corner, get_vertices)[0]->set_geometry(new APOINT({far, 0, 0}));
        edges_of(edge)[0]->set_param_range(QEBinterval(0, far));
        faces_of(face)[0]->set_geometry(make_surface(plane({0, 0, far}, QEBunit_vector(0, 0, 1))));
        for (BODY* const body : {corner, edge, face}) EXPECT_THROW(detail::need_measures(body), tolm_exception) << far;
    }
}

} // namespace
