/*
 * Tries the soundness check from both sides: bodies spoiled in one known way must yield a text
 * that names the flaw, and sound bodies must yield an empty text. A table pairs a maker with a
 * spoiler and the words expected, and one test walks through it. Other tests run the samples and
 * workshop parts as they are, with traces added, scaled and moved far away. The last one compares
 * a body's written text before and after the check, which must only read.
 */
#include "tests/support/soundness.h"

#include <memory>
#include <vector>

#include "platform/kernel/entities/tolerant.h"
#include "tests/support/body_variants.h"
#include "tests/support/real_parts.h"

namespace {

COEDGE* firstSide(BODY* body) { return first_face(body)->loop()->start(); }

// Gives the vertex a new point and leaves its edges' curves alone, so the two part company. The
// shift applies to each axis: 1e-5 moves the vertex by about 1.7e-5.
void move(VERTEX* vertex, double by) {
    vertex->set_geometry(new APOINT(vertex->geometry()->coords() + QEBvector(by, by, by)));
}

void move(EDGE* edge, double by) {
    // The range is read before the curve changes and put back afterwards, so that the place of the
    // edge is wrong but its parameters are not.
    QEBinterval const range = edge->param_range();
    *edge->geometry()->change_equation() *= translate_transf({by, by, by});
    edge->set_param_range(range);
}

// Alters a copy of the side's trace and hangs it on as a new PCURVE. The side must already have a
// trace, since its geometry is read without a test.
template <class Change>
void changeTrace(COEDGE* side, Change const& change) {
    pcurve trace = side->geometry()->equation();
    change(trace);
    side->set_geometry(new PCURVE(trace));
}

// The base is 4 long, so the area is twice the height: 1e-7 leaves 2e-7.
BODY* flatTriangle(double height) { return make_polyhedron({{0, 0, 0}, {4, 0, 0}, {1, height, 0}}, {{0, 1, 2}}); }

// One thing wrong with a sound body.
struct Defect {
    // The maker runs first and the spoiler then changes its body in place; the spoiler is empty
    // where the shape itself is the flaw. Both are plain function pointers, so their lambdas
    // cannot capture anything. The last field need only occur somewhere in the text found.
    char const* what;
    BODY* (*make)();
    void (*spoil)(BODY*);
    char const* told;
};

Defect const defects[] = {
    {"edge beside its faces", make_cube, [](BODY* body) { move(firstSide(body)->edge(), 1e-5); }, "leaves its face"},
    {"edge beyond its tolerance", make_tolerant_block,
     [](BODY* body) {
         for (ENTITY* const edge : edgesOf(body))
             if (is_TEDGE(edge)) static_cast<TEDGE*>(edge)->set_tolerance(1e-5);
     },
     "leaves its face"},
    {"vertex beside its edge",
     [] {
         return make_wire({{0, 0, 0}, {1, 0, 0}}, {{0, 1}});
     },
     [](BODY* body) { move(static_cast<EDGE*>(edgesOf(body)[0])->end(), 1e-5); }, "does not end at its vertex"},
    {"vertex that knows no edge", make_cube,
     [](BODY* body) {
         // Takes away whichever edge the vertex names until it names none. The edges go on naming
         // the vertex, so the link is broken in one direction.
         VERTEX* const vertex = firstSide(body)->start();
         while (EDGE* const edge = vertex->edge()) vertex->delete_edge(edge);
     },
     "is not reachable from its vertex"},
    {"straight edge closed at one vertex", make_cube,
     [](BODY* body) {
         EDGE* const edge = firstSide(body)->edge();
         // Saved and restored around the change of vertex, so that the curve and its range still
         // describe the full straight edge.
         QEBinterval const range = edge->param_range();
         edge->set_end(edge->start());
         edge->set_param_range(range);
     },
     "straight edge at (0, 0.5, 0) is closed at one vertex"},
    {"edge shorter than a point",
     [] {
         return make_block({0, 0, 0}, {1, 1, 1e-7});
     },
     [](BODY*) {}, "has no extent"},
    {"edge that lost its curve", make_cube, [](BODY* body) { firstSide(body)->edge()->set_geometry(nullptr); },
     "leads from one vertex to another"},
    {"range beyond the curve", make_patch,
     [](BODY* body) { firstSide(body)->edge()->set_param_range(QEBinterval(0.0, 1.5)); },
     "has a range beyond its curve's"},
    {"more than a turn of a circle",
     [] {
         // Equal radii make this a cylinder. The range set below, 0 to 9, is longer than a full
         // turn of about 6.28.
         return make_frustum({0, 0, 0}, {0, 0, 5}, 2, 2);
     },
     [](BODY* body) { firstSide(body)->edge()->set_param_range(QEBinterval(0.0, 9.0)); },
     "has a range beyond its curve's"},
    {"point in a loop where its face has no pole", make_cube,
     [](BODY* body) {
         VERTEX* const corner = firstSide(body)->start();
         // An edge without a curve, from the corner back to itself, stands for a single point. It
         // is linked into the loop of a flat face, where no pole can justify it.
         auto* const between = new COEDGE(new EDGE(corner, corner, nullptr, 0), 0);
         detail::link_before(firstSide(body), between);
         detail::settle(corner);
     },
     "has no extent, and its face no pole there"},
    {"spline face without a trace", make_patch, [](BODY* body) { firstSide(body)->set_geometry(nullptr); },
     "has no trace on a spline face"},
    {"trace beside its edge", make_patch,
     [](BODY* body) { changeTrace(firstSide(body), [](pcurve& trace) {
                          trace.set_offset({0.01, 0.01});
                      }); },
     "has a trace that does not run along it"},
    {"trace against its edge", make_patch,
     [](BODY* body) {
         changeTrace(firstSide(body), [](pcurve& trace) {
             // The old range is put back after the reversal, so that direction is the one thing
             // wrong.
             QEBinterval const range = trace.param_range();
             trace.negate();
             trace.reparam(range.low(), range.high());
         });
     },
     "has a trace that does not run along it"},
    {"traces of both sides of a seam on one of them",
     [] {
         return withPCurves(make_frustum({0, 0, 0}, {0, 0, 5}, 2, 2));
     },
     [](BODY* body) { // round the rim, up the seam ...
         // A full turn in v leads to the same places in space, so the trace still runs along its
         // edge. What breaks is the connection with its neighbours in the parameter plane.
         changeTrace(firstSide(body)->next(), [](pcurve& trace) { trace.set_offset({0.0, 2 * std::numbers::pi}); });
     },
     "jump from one side of its seam to the other"},
    {"trace of another range", make_patch,
     [](BODY* body) { changeTrace(firstSide(body), [](pcurve& trace) { trace.reparam(5.0, 6.0); }); },
     "has a range beyond its trace's"},
    {"one face looks into the body", make_cube,
     [](BODY* body) { first_face(body)->set_sense(1 - first_face(body)->sense()); }, "is inside out"},
    {"one face and its loop look into the body", make_cube,
     [](BODY* body) {
         // With the loop turned as well, face and loop agree with each other again, and the flaw
         // shows where the neighbours use the shared edges.
         first_face(body)->set_sense(1 - first_face(body)->sense());
         first_face(body)->loop()->reverse();
     },
     "runs the same way round both of its faces"},
    {"face without area", [] { return flatTriangle(1e-7); }, [](BODY*) {}, "has no area"},
    {"face without end",
     [] {
         return wholeOf(plane({0, 0, 0}, leaning));
     },
     [](BODY*) {}, "has no end"},
    {"hole beside its face",
     [] {
         return make_drilled_block({0, 0, 0}, {10, 10, 4}, 2);
     },
     [](BODY* body) {
         // The hole must leave its old face before it is handed to the third one, which also takes
         // over the first face's surface.
         LOOP* const hole = first_face(body)->loop()->next();
         detail::detach(hole);
         FACE* const side = first_face(body)->next()->next();
         side->set_geometry(first_face(body)->geometry());
         detail::set_parts(side, {side->loop(), hole});
     },
     "leaves its face"},
    {"face without a surface", make_cube, [](BODY* body) { first_face(body)->set_geometry(nullptr); },
     "cannot be seen"},
    {"coedge of another loop", make_cube,
     [](BODY* body) { firstSide(body)->set_owner(first_face(body)->next()->loop()); }, "does not name its loop"},
    {"shell that lost its faces", make_cube, [](BODY* body) { body->lump()->shell()->set_face(nullptr); },
     "shell without any part"},
};

TEST(Soundness, EachDefectIsFoundAndNamed) {
    // A body is made afresh for each row, and a row that fails does not stop those after it.
    for (Defect const& wrong : defects) {
        SCOPED_TRACE(wrong.what);
        BODY* const body = wrong.make();
        wrong.spoil(body);
        std::string const flaws = flawsOf(body);
        EXPECT_NE(flaws.find(wrong.told), std::string::npos) << flaws;
    }
}

std::vector<sample_body> partsOfWorkshops() {
    std::vector<sample_body> parts;
    for (real_part const& part : real_parts()) parts.push_back({part.name, part.make});
    return parts;
}

void expectSound(BODY* body) { EXPECT_EQ(flawsOf(body), ""); }

TEST(Soundness, NothingIsWrongWithSoundBodies) {
    forEachBody(sample_bodies(), expectSound);
    forEachBody(sample_bodies(), expectSound, withPCurves);
    forEachBody(furtherShapes, expectSound);
    forEachBody(fittedShapes, expectSound);
    forEachBody(furtherBodies, expectSound);
    forEachBody(partsOfWorkshops(), expectSound);
}

// Neither unit nor place matters. (What is fitted as near as a point must be lies farther off when it has grown.)
TEST(Soundness, NothingIsWrongInOtherUnits) {
    // In the tiny unit a length of 10 becomes 0.001; far away, the body stands some 374,000 units
    // from its old place.
    std::pair<char const*, QEBtransf> const units[] = {{"in metres", scale_transf(1e-3, 1e-3, 1e-3)},
                                                       {"tiny", scale_transf(1e-4, 1e-4, 1e-4)},
                                                       {"huge", scale_transf(1e3, 1e3, 1e3)},
                                                       {"far away", translate_transf({1e5, -2e5, 3e5})}};
    std::vector<sample_body> samples = partsOfWorkshops();
    // Begin and end come from two separate calls, so sample_bodies() has to hand out the same
    // container both times.
    samples.insert(samples.end(), sample_bodies().begin(), sample_bodies().end());
    for (sample_body const& sample : samples)
        for (auto const& [name, by] : units) {
            if (sample.name == std::string("offset face") && name == std::string("huge")) continue;
            SCOPED_TRACE(testing::Message() << sample.name << ", " << name);
            // The sample is made anew for each call, so no transformation is applied on top of
            // another.
            expectSound(moved(sample.make(), by));
            expectSound(moved(withPCurves(sample.make()), by));
        }
}

TEST(Soundness, LeavesTheBodyAsItWas) {
    for (sample_body const& sample : sample_bodies()) {
        BODY* const body = withPCurves(sample.make());
        for (ENTITY* const edge : edgesOf(body))
            if (is_TEDGE(edge)) static_cast<TEDGE*>(edge)->set_update(1);
        // Taken after the tolerant edges are marked for update, so that the marking itself does
        // not count as a change.
        std::string const before = text_of(body);
        flawsOf(body);
        EXPECT_EQ(text_of(body), before) << sample.name;
    }
}

} // namespace
