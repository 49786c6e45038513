/*
 * Sends whole bodies through VORNStepTolmHealer and checks that they come out without flaws, with
 * the area and volume that went in, and as one body or several as the case demands. Tests mostly
 * go through heal(), which wraps a body in its Ko_BodyTag and unwraps the results; some call the
 * healer directly to look at its return value, its result array or the splitting of creased faces,
 * and one runs a full import. prism() and roof() build the creased faces for the splitting tests.
 * Healing works in place, so measurements to compare with are taken beforehand.
 */
#include "healing/step_sources/VORNStepTolmHealer.h"
#include "model/ko_bodytag.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/events.h"
#include "platform/framework/base/option_names.h"
#include "platform/framework/base/option_scope.h"
#include "platform/framework/documents/internal_options.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/tolerance.h"
#include "tests/body_import/foreign_body.h"
#include "tests/body_import/importing.h"
#include "tests/cleanup/repair_steps.h"
#include "tests/healing/joined_parts.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/default_options.h"
#include "tests/support/shaping.h"
#include "tests/support/spline_bodies.h"
#include "tests/support/stray_geometry.h"

namespace {

class StepHealerTest : public DefaultOptionsTest {};

// The array starts out empty, so the result holds just what healing added, in that order. A return
// value of 1 is expected even for an empty body, which adds nothing.
std::vector<BODY*> heal(BODY* body) {
    VORNDynamicArray<Ko_BodyTag*> healed;
    EXPECT_EQ(VORNStepTolmHealer::ostrel_heal_body(Ko_BodyTag::of(body), healed, true), 1);
    std::vector<BODY*> bodies;
    for (Ko_BodyTag* const each : healed) bodies.push_back(each->getDef());
    return bodies;
}

TEST_F(StepHealerTest, SoundBodiesKeepTheirShape) {
    auto const check = [](BODY* body) {
        double const area = areaOf(body), volume = volumeOf(body);
        // Healing may reorder the coedges round an edge. Sorting them first keeps that from
        // counting as a change of the text.
        for (ENTITY* const edge : edgesOf(body)) sort_coedges(static_cast<EDGE*>(edge));
        std::string const before = text_of(body);
        // The same pointer must come back: a sound body is not replaced by a copy.
        EXPECT_EQ(heal(body), std::vector{body});
        EXPECT_EQ(flawsOf(body), "");
        EXPECT_NEAR(areaOf(body), area, 1e-5 * area);
        // A volume may be negative, and without std::abs the tolerance would be negative too and
        // fail every comparison.
        EXPECT_NEAR(volumeOf(body), volume, 1e-5 * std::abs(volume));
        EXPECT_EQ(text_of(body), before);
    };
    forEachBody(sample_bodies(), check);
    forEachBody(furtherBodies, check);
    for (real_part const& part : real_parts())
        for (BodyVariant const& variant : bodyVariants) {
            SCOPED_TRACE(std::string(part.name) + ", " + variant.name);
            check(variant.apply(part.make()));
        }
}

// Finds the first straight edge where two different loops meet. Free edges have no partner and
// seams have both sides in one loop, so both are passed over. Null means that there is no such
// edge, and callers have to check for it.
EDGE* sharedLine(BODY* body) {
    for (ENTITY* const entity : edgesOf(body)) {
        auto* const edge = static_cast<EDGE*>(entity);
        COEDGE* const partner = edge->coedge()->partner();
        if (is_straight(detail::shape_of(edge)) && partner && partner->loop() != edge->coedge()->loop()) return edge;
    }
    return nullptr;
}

TEST_F(StepHealerTest, BrokenPartsAreMendedOrKeepTheirShape) {
    // With isMended no flaw may be left and the number of edges must be the one from before the
    // fault. Without it, only area and volume have to hold.
    struct {
        char const* name;
        void (*make)(BODY*, EDGE* line);
        bool isMended;
    } const faults[] = {
        {"tiny edge", [](BODY*, EDGE* line) { make_short_start(line, 5e-6); }, true},
        {"doubled corner",
         [](BODY*, EDGE* line) {
             make_doubled_start(line, {4e-7, 0, 0});
         },
         true},
        {"corner in two places that are just one",
         [](BODY*, EDGE* line) {
             // Exactly the kernel's distance tolerance apart, the limit at which two points still
             // count as one.
             make_doubled_start(line, {0, QEBresabs, 0});
         },
         true},
        {"corner in two places",
         [](BODY*, EDGE* line) {
             make_doubled_start(line, {0, 0.03, 0});
         },
         true},
        {"vertex beside its edges",
         [](BODY*, EDGE* line) {
             move_vertex(line, {1e-4, 2e-4, -1e-4});
         },
         true},
        {"edge beside its faces",
         [](BODY*, EDGE* line) {
             move_curve(line, {1e-4, 2e-4, -1e-4});
         },
         true},
        {"no traces", [](BODY* body, EDGE*) { sg_rm_pcurves_from_entity(body); }, true},
        {"traces that run backwards",
         [](BODY* body, EDGE*) {
             for (ENTITY* const edge : edgesOf(body)) turn_pcurves(static_cast<EDGE*>(edge));
         },
         true},
        {"closed curves with a gap", [](BODY* body, EDGE*) { openCurves(body, 9e-4); }, true},
        {"reversed loops",
         [](BODY* body, EDGE*) {
             for (FACE* const face : facesOf(body)) reverse_loops(face);
         },
         true},
        {"face without width", [](BODY*, EDGE* line) { make_strip(line); }, false},
        {"closed line", [](BODY*, EDGE* line) { make_closed_line(line, 5e-6); }, false},
    };
    for (real_part const& part : real_parts())
        for (auto const& [name, make, isMended] : faults)
            for (bool const splines : {false, true}) {
                SCOPED_TRACE(testing::Message() << part.name << ", " << name << ", splines " << splines);
                BODY* const body = splines ? ofSplines(part.make()) : part.make();
                EDGE* const line = sharedLine(body);
                // Such a part is skipped for every fault, also for those that make no use of the
                // line.
                if (!line) continue;
                // Counted after the change to splines, which may alter the number, and before the
                // fault, which may add edges that healing has to take away again.
                int const edges = edgesOf(body).count();
                make(body, line);
                EXPECT_EQ(heal(body), std::vector{body});
                if (isMended) {
                    EXPECT_EQ(flawsOf(body), "");
                    EXPECT_EQ(edgesOf(body).count(), edges);
                }
                // Measured against the exact part, also for splines. At 2e-4 an area of 600 may be
                // off by 0.12, more than sound bodies are allowed, as some faults shift points and
                // curves.
                EXPECT_NEAR(areaOf(body), part.area, 2e-4 * part.area);
                EXPECT_NEAR(volumeOf(body), part.volume, 2e-4 * part.volume);
            }
}

// Through a whole import, in the target's unit.
TEST_F(StepHealerTest, PartsFromStepSourcesArriveHealed) {
    // size is the length of one unit of the part in the target's unit. Areas go with its square
    // and volumes with its cube, so in metres an area of 600 becomes 6e-4 and a volume of 1000
    // becomes 1e-6.
    for (auto const& [unit, size] : {std::pair(VORNUnitMillimetre, 1.0), {VORNUnitMetre, 1e-3}})
        for (bool const isMirrored : {false, true})
            for (real_part const& part : real_parts()) {
                SCOPED_TRACE(testing::Message() << part.name << ", unit " << unit << ", mirrored " << isMirrored);
                BODY* const body = part.make();
                // Mirroring swaps the direction in which loops run as seen from outside, yet the
                // volume expected below is positive in both cases.
                ForeignBody source(withPCurves(isMirrored ? moved(body, scale_transf(1, -1, 1)) : body));
                Ko_OptionDoc::HealBodyPostProcessStep->SetValue(true);
                // Must exist before the import starts, or it would miss the event that is counted
                // afterwards.
                VORNEventRecorder const heard;
                // The last one is for assemblies.
                Imported const target(source, {{"Healing", true}, {"HealAssemBodiesAfterCompleteTranslation", true}},
                                      unit);
                EXPECT_EQ(heard.GetEvents<VORNStartTranslateRepairEvent>().size(), 1u);
                ASSERT_EQ(target.bodies().size(), 1u);
                BODY* const healed = target.bodies()[0];
                double const area = part.area * size * size, volume = part.volume * size * size * size;
                EXPECT_EQ(flawsOf(healed), "");
                EXPECT_NEAR(areaOf(healed), area, 1e-5 * area);
                EXPECT_NEAR(volumeOf(healed), volume, 1e-5 * volume);
            }
}

// A prism over a regular polygon of radius 1. Its sides are one face, creased at each corner, which follow each other
// in u or in v.
BODY* prism(int corners, bool isExact, bool inV) {
    std::vector<QEBposition> rims[2], points;
    std::vector<double> knots{0.0};
    for (int i = 0; i <= corners; ++i) {
        // The remainder brings the last point back to angle 0, so the rim closes on exactly the
        // same numbers and not on a rounded full turn.
        double const angle = 2.0 * std::numbers::pi * (i % corners) / corners;
        for (int const z : {0, 1}) {
            rims[z].emplace_back(std::cos(angle), std::sin(angle), 2.0 * z);
            // The net is read with v running fastest. With the corners along u, the lower and
            // upper point of each corner follow each other; with the corners along v, the whole
            // lower rim comes first and then the upper one.
            if (!inV) points.push_back(rims[z].back());
        }
        knots.push_back(i);
    }
    // Degree 1 needs its end knots twice. Three corners give 0, 0, 1, 2, 3, 3, which is six knots
    // for four poles.
    knots.push_back(corners);
    if (inV)
        for (auto const& rim : rims) points.insert(points.end(), rim.begin(), rim.end());
    double const across[] = {0, 0, 1, 1};
    int uPole = 0, vPole = 0;
    int const count = static_cast<int>(knots.size());
    bs3_surf_def* const net =
        inV ? bs3_surface_from_ctrlpts(1, 0, bs_open, uPole, 2, 1, 0, bs_periodic, vPole, corners + 1, points.data(),
                                       nullptr, QEBresabs, 4, across, count, knots.data(), QEBresnor)
            : bs3_surface_from_ctrlpts(1, 0, bs_periodic, uPole, corners + 1, 1, 0, bs_open, vPole, 2, points.data(),
                                       nullptr, QEBresabs, count, knots.data(), 4, across, QEBresnor);
    // Both have the same shape, but one is a plain spline and the other a skin_spl_sur over the
    // same net. Whether creases are split by default depends on this.
    spline const side = isExact ? spline(net) : spline(new skin_spl_sur(net, 0.0));
    std::vector<EDGE*> edges;
    for (auto const& rim : rims) {
        intcurve const shape(bs3_curve_from_ctrlpts(1, 0, 1, 1, corners + 1, rim.data(), nullptr, QEBresabs,
                                                    int(knots.size()), knots.data(), QEBresnor),
                             0.0);
        // A rim is one closed edge with a single vertex, so its other corners are mere creases in
        // the curve until healing cuts it there.
        VERTEX* const vertex = vertex_at(rim.front());
        edges.push_back(new EDGE(vertex, vertex, make_curve(shape), 0, 9, QEBinterval(0.0, corners)));
    }
    // The side and a cap use each rim in opposite directions, which closes the solid. Swapping u
    // and v turns the normal of the net inwards, so inV is passed to make_face as well.
    BODY* const body = make_body({make_face(side, {{{edges[0], 0}}, {{edges[1], 1}}}, inV),
                                  make_face(plane({0, 0, 0}, QEBunit_vector(0, 0, -1)), {{{edges[0], 1}}}),
                                  make_face(plane({0, 0, 2}, QEBunit_vector(0, 0, 1)), {{{edges[1], 0}}})});
    sg_add_pcurves_to_entity(body);
    return body;
}

TEST_F(StepHealerTest, CreasedFacesAreSplit) {
    for (int const corners : {3, 4, 7})
        for (bool const isExact : {false, true})
            for (auto const& [splitsAll, inV] : {std::pair(false, false), {true, false}, {false, true}, {true, true}}) {
                SCOPED_TRACE(testing::Message()
                             << corners << " corners, exact " << isExact << ", all " << splitsAll << ", in v " << inV);
                BODY* const body = prism(corners, isExact, inV);
                ASSERT_EQ(flawsOf(body), "");
                double const area = areaOf(body), volume = volumeOf(body);
                Ko_OptionDoc::SplitAllNonG1ContinuousFaces->SetValue(splitsAll);
                EXPECT_EQ(heal(body), std::vector{body});
                EXPECT_EQ(flawsOf(body), "");
                EXPECT_NEAR(areaOf(body), area, 1e-5 * area);
                EXPECT_NEAR(volumeOf(body), volume, 1e-5 * volume);
                // The option extends the splitting to plain splines; a skin_spl_sur is split
                // without it.
                bool const isSplit = splitsAll || !isExact;
                EXPECT_EQ(facesOf(body).size(), isSplit ? 2 + corners : 3);
                // With 4 corners a split gives 12 edges, 4 on each rim and 4 upright. Without one
                // there are still 8, because the rims are cut at their corners in any case.
                EXPECT_EQ(edgesOf(body).count(), isSplit ? 3 * corners : 2 * corners);
            }
}

QEBposition const eaves[] = {{-1, 0, 0}, {1, 0, 0}, {1, 2, 0}, {-1, 2, 0}};

// Two slopes, and a crease at their ridge.
spline slopes() {
    double const u[] = {0, 0, 1, 2, 2}, v[] = {0, 0, 1, 1};
    // Three rows along u at x -1, 0 and 1, with the middle one raised to 0.3. At degree 1 the
    // inner knot puts the crease at u 1.
    QEBposition const net[] = {eaves[0], eaves[3], {0, 0, 0.3}, {0, 2, 0.3}, eaves[1], eaves[2]};
    int uPole = 0, vPole = 0;
    return spline(new skin_spl_sur(bs3_surface_from_ctrlpts(1, 0, bs_open, uPole, 3, 1, 0, bs_open, vPole, 2, net,
                                                            nullptr, QEBresabs, 5, u, 4, v, QEBresnor),
                                   0.0));
}

int creasesOf(surface const& shape) {
    int count = 0;
    // The 1 asks for breaks in the first derivative. Their number comes back through count, and
    // the list itself is not needed.
    shape.discontinuities_u(count, 1);
    return count;
}

// Changes the net behind the spline in place, in spite of the const reference, so whatever shares
// that net becomes flat as well.
void flatten(spline const& shape) {
    bs_surface_data& net = *shape.sur()->get_sur();
    // A pole takes four numbers, with z as the third, so this reaches entries 2, 6, 10 and so on.
    // With z 0 throughout, the three rows lie in one plane and the crease is gone.
    for (std::size_t z = 2; z < net.poles.size(); z += 4) net.poles[z] = 0;
    net.changed();
}

// Below each end runs an arc from eave to eave.
BODY* roof() {
    VERTEX* corners[4];
    std::ranges::transform(eaves, corners, vertex_at);
    auto const arc = [&](VERTEX* from, VERTEX* to) {
        QEBposition const start = from->geometry()->coords(), end = to->geometry()->coords();
        // The curve rises to half the height of its middle pole, 0.3, and so meets the ridge. In
        // between it leaves the slopes: a quarter of the way along it is at 0.225, where the slope
        // is at 0.15.
        QEBposition const poles[] = {start, {0, start.y, 0.6}, end};
        double const knots[] = {0, 0, 0, 1, 1, 1};
        intcurve const shape(bs3_curve_from_ctrlpts(2, 0, 0, 0, 3, poles, nullptr, QEBresabs, 6, knots, QEBresnor),
                             0.0);
        return new EDGE(from, to, make_curve(shape), 0, 9, QEBinterval(0.0, 1.0));
    };
    BODY* const body = make_body({make_face(slopes(), {{{arc(corners[0], corners[1]), 0},
                                                        {line_between(corners[1], corners[2]), 0},
                                                        {arc(corners[2], corners[3]), 0},
                                                        {line_between(corners[3], corners[0]), 0}}})});
    sg_add_pcurves_to_entity(body);
    return body;
}

TEST_F(StepHealerTest, PiecesOfCreasedFacesGetTheTolerancesThatTheyNeed) {
    BODY* const body = roof();
    // Moves each curve by about 2.4e-3, away from its face and its vertices, so the pieces can't
    // be free of flaws without wider tolerances.
    for (ENTITY* const edge : edgesOf(body)) move_curve(static_cast<EDGE*>(edge), {1e-3, 2e-3, 1e-3});
    VORNStepTolmHealer::splitG1DiscFaces(Ko_BodyTag::of(body), false);
    EXPECT_EQ(facesOf(body).size(), 2u);
    EXPECT_EQ(flawsOf(body), "");
}

// They are known from when somebody last asked. Also those of surfaces that lead the edges.
TEST_F(StepHealerTest, CreasesAreSoughtAnew) {
    for (bool const isFlat : {true, false}) {
        BODY* const body = roof();
        spline const below = slopes();
        auto* const edge = static_cast<EDGE*>(edgesOf(body)[0]);
        // The cast needs the first edge to be one of the arcs, as a straight line is no intcurve.
        auto const& shape = static_cast<intcurve const&>(*detail::curve_of(edge));
        // The shape stays, but the curve now names below and a plane as the surfaces it runs on.
        // No face lies on below, so healing can reach it only through this edge.
        edge->set_geometry(make_curve(intcurve(bs3_curve_copy(shape.cur()), 0.0, below, plane({0, 0, 0}, {0, 1, 0}))));
        spline const& changed = isFlat ? static_cast<spline const&>(*detail::surface_of(first_face(body))) : below;
        // Asking here makes the surface work out its crease while it still has one. That answer is
        // out of date once the net is flat, and the split must not rely on it.
        EXPECT_EQ(creasesOf(changed), 1);
        flatten(changed);
        VORNStepTolmHealer::splitG1DiscFaces(Ko_BodyTag::of(body), false);
        EXPECT_EQ(creasesOf(changed), 0);
        // A flattened face has nothing left to split. If only below was flattened, the face keeps
        // its ridge and comes apart there.
        EXPECT_EQ(facesOf(body).size(), isFlat ? 1u : 2u);
    }
}

TEST_F(StepHealerTest, PlaneFacesLoseTheirTraces) {
    BODY* const body = withPCurves(make_tolerant_block());
    ENTITY_LIST coedges;
    heal(body);
    api_get_coedges(body, coedges);
    // On the flat faces of a block just the tolerant coedges keep a trace; the others must have
    // lost theirs.
    for (ENTITY* const coedge : coedges)
        EXPECT_EQ(static_cast<COEDGE*>(coedge)->geometry() != nullptr, is_TCOEDGE(coedge));
    EXPECT_EQ(flawsOf(body), "");
}

TEST_F(StepHealerTest, AFaceIsHealedIntoSeveralBodies) {
    BODY* const body = make_body({make_squares(plane({0, 0, 0}, {0, 0, 1}), {{0, 0, 2}, {3, 0, 3}, {7, 0, 4}})});
    // The array already holds a cube, which must stay in first place: healing adds to the array
    // and does not clear it.
    VORNDynamicArray<Ko_BodyTag*> healed{1, Ko_BodyTag::of(make_cube())};
    EXPECT_EQ(VORNStepTolmHealer::ostrel_heal_body(Ko_BodyTag::of(body), healed, true), 1);
    ASSERT_EQ(healed.count(), 4);
    EXPECT_EQ(healed[3], Ko_BodyTag::of(body));
    // The cube has area 6. The new bodies with 9 and 16 follow, and the body passed in comes last
    // with the first square, 2 times 2.
    double const areas[] = {6, 9, 16, 4};
    for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(flawsOf(healed[i]->getDef()), "");
        EXPECT_NEAR(areaOf(healed[i]->getDef()), areas[i], 1e-9);
    }
}

TEST_F(StepHealerTest, SolidsThatTouchAtACornerComeApart) {
    BODY *const body = make_block({0, 0, 0}, {1, 1, 1}), *const other = make_block({1, 1, 1}, {3, 3, 3});
    // Both shells now sit in one lump although the blocks share no more than the point {1, 1, 1}.
    detail::set_parts(body->lump(), {body->lump()->shell(), other->lump()->shell()});
    // The qualified name calls ENTITY's own lose() and bypasses any override, as the shell now
    // belongs to the first body and has to outlive this one.
    other->ENTITY::lose();
    // Turns both solids inside out, so healing has to part them and also turn them for the volumes
    // to come out as 1 and 8.
    for (FACE* const face : facesOf(body)) reverse_loops(face);
    std::vector<BODY*> const solids = heal(body);
    ASSERT_EQ(solids.size(), 2u);
    EXPECT_EQ(solids[0], body);
    double const volumes[] = {1, 8};
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(flawsOf(solids[i]), "");
        EXPECT_NEAR(volumeOf(solids[i]), volumes[i], 1e-9);
    }
}

TEST_F(StepHealerTest, FaultyAndTouchingWiresComeApartUnlessTheUserMinds) {
    for (char const* const refused :
         {"", VORNOptionName::Ostrel_Import_Explode_Class2Wires, VORNOptionName::Ostrel_Import_Explode_Class3Wires}) {
        BODY* const body = make_wire({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}}, {{0, 1}, {1, 2}});
        COEDGE* const second = static_cast<EDGE*>(edgesOf(body)[1])->coedge();
        second->set_previous(second); // and the first one still goes on to it
        // A new option set for each round keeps an option that is switched off here from reaching
        // the next one.
        framework_detail::option_scope const own(framework_detail::new_option_set());
        if (*refused) framework_detail::put_option(refused, VORNValue(false));
        // Either option, when switched off, is enough to keep the pieces in one body.
        EXPECT_EQ(heal(body).size(), *refused ? 1u : 2u);

        BODY *const near = make_wire({{0, 0, 0}, {1, 0, 0}}, {{0, 1}}), *const other = make_wire(
                                                                            {{1.02, 0, 0}, {1, 1, 0}}, {{0, 1}});
        TVERTEX* wide = nullptr;
        check_outcome(api_replace_vertex_with_tvertex(static_cast<EDGE*>(edgesOf(near)[0])->end(), wide));
        // The wires are 0.02 apart, from x 1 to 1.02. That is within the 0.05 of this vertex, so
        // they count as touching.
        wide->set_tolerance(0.05);
        EXPECT_EQ(heal(joined({near, other}, VORNKoRepairUtils::Shells)).size(), *refused ? 1u : 2u);
    }
}

TEST_F(StepHealerTest, NothingIsHealedIntoNothing) {
    VORNDynamicArray<Ko_BodyTag*> healed;
    // A null tag gives 0, whereas the empty body below goes through heal(), which expects 1, and
    // still yields no body.
    EXPECT_EQ(VORNStepTolmHealer::ostrel_heal_body(nullptr, healed, true), 0);
    BODY* const empty = new BODY;
    EXPECT_EQ(heal(empty), std::vector<BODY*>());
    EXPECT_EQ(healed.count(), 0);
}

} // namespace
