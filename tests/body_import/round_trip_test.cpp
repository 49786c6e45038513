// Bodies go out through the library's own exporter and come back through its importer.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include <list>
#include <span>

#include "model/ko_bodytag.h"
#include "platform/framework/documents/import_machine.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/modelling/makers.h"
#include "tests/body_export/exported.h"
#include "tests/body_import/importing.h"
#include "tests/support/body_variants.h"
#include "tests/support/default_options.h"
#include "tests/support/faults.h"
#include "tests/support/same_bodies.h"
#include "tests/support/structure.h"

namespace {

// Sends sample bodies out through an Exported document, reads them back as Imported bodies and
// compares the result with what went in. The helper comesBack makes that trip for one body and
// allComeBack repeats it over the sample sets, while tests that need another comparison or a
// second trip build both ends themselves. The foreign translator name has to be set on the source
// document before the import starts, or the geometry would not be converted at all. Where units
// differ, the scale handed down must match the pair of units.
class RoundTripTest : public DefaultOptionsTest {};

// Such a body gets its tolerances back in the repair.
bool isTolerant(BODY* body) {
    std::vector<ENTITY*> const edges = entries_of(edgesOf(body));
    // One tolerant edge is enough, and a body without edges counts as not tolerant.
    return std::any_of(edges.begin(), edges.end(), [](ENTITY* edge) { return is_TEDGE(edge) != 0; });
}

// The source is always in millimetres, so scale is the length of one millimetre in the target
// unit: 1 / 25.4 for inches, 0.1 for centimetres.
void comesBack(BODY* body, VORNUnit unit, double scale) {
    Exported const source({body});
    source.document->SetTranslatorName("Elsewhere"); // else the bodies would be copied
    source.document->SetUnit(VORNUnitMillimetre);
    Imported const target(*source.exporter, {}, unit);
    // Guards the index below. A failure leaves only this helper, so the caller goes on with its
    // next sample.
    ASSERT_EQ(target.bodies().size(), 1u);
    expectSameBody(body, target.bodies()[0], scale);
}

// Wires that close, cross themselves or branch in a vertex of many edges.
EDGE* circleThrough(VERTEX* vertex, double radius) {
    QEBposition const at = vertex->geometry()->coords();
    // The major axis points from the centre back to the vertex, so the closed curve passes through
    // it. For a vertex at (1, 2, 3), radius 2 puts the centre at (3, 2, 3) and radius -3 at (-2,
    // 2, 3), on the other side.
    ellipse const round(at + QEBvector(radius, 0, 0), QEBunit_vector(0, 0, 1), QEBvector(-radius, 0, 0), 1.0);
    return new EDGE(vertex, vertex, make_curve(round), 0, 9, round.param_range());
}
BODY* wireOf(std::vector<EDGE*> edges) {
    BODY* body = nullptr;
    api_make_ewire(static_cast<int>(edges.size()), edges.data(), body);
    return body;
}
sample_body const wires[] = {
    {"circle",
     [] {
         return wireOf({circleThrough(vertex_at({1, 2, 3}), 2)});
     }},
    {"flower",
     [] {
         VERTEX* const centre = vertex_at({1, 2, 3});
         // Six edge ends meet in the centre: one from each line and two from each circle.
         return wireOf({line_between(centre, vertex_at({0, 0, 9})), circleThrough(centre, 2), circleThrough(centre, -3),
                        line_between(vertex_at({9, 9, 9}), centre)});
     }},
    {"star",
     [] {
         VERTEX* const centre = vertex_at({0, 0, 0});
         std::vector<EDGE*> rays;
         for (int i = 0; i < 9; ++i) {
             VERTEX* const tip = vertex_at({std::cos(i), std::sin(i), 1});
             // Alternates which end the centre is, so five rays finish there and four start there.
             rays.push_back(i % 2 ? line_between(centre, tip) : line_between(tip, centre));
         }
         return wireOf(rays);
     }},
};

TEST_F(RoundTripTest, WiresKeepTheirOrderAtEachVertex) {
    forEachBody(wires, [](BODY* body) { comesBack(body, VORNUnitInch, 1 / 25.4); });
}

// The importer knows faces, wires and points as bodies of their own, whatever they share. A line in its shell opens a
// solid.
TEST_F(RoundTripTest, AMixedBodyComesBackInItsParts) {
    BODY* const mixed = make_block({0, 0, 0}, {3, 4, 5});
    BODY* const alone = make_block({0, 0, 0}, {3, 4, 5});
    // The twin stands for the opened block, so its faces must be double-sided to match the
    // expected structure.
    for (FACE* const face : detail::chain(first_face(alone))) face->set_sides(1);
    // The antenna is built on this vertex of the block, so solid and wire really share it.
    VERTEX* const corner = first_face(mixed)->loop()->start()->start();
    BODY* const antenna =
        wireOf({line_between(corner, vertex_at({-1, -1, -1})), line_between(vertex_at({9, 9, 9}), corner)});
    BODY* const point = make_point({7, 7, 7});
    // Taken before the pieces are moved into the mixed body, since antenna and point are emptied
    // below. The order is also the one expected from the importer: faces, wire, point.
    std::string const parts[] = {structureOf(alone), structureOf(antenna), structureOf(point)};
    mixed->lump()->shell()->set_wire(antenna->lump()->shell()->wire());
    // The wire's link back to its shell has to follow the move, and the old shell then lets go of
    // it so that it has one owner.
    mixed->lump()->shell()->wire()->set_shell(mixed->lump()->shell());
    antenna->lump()->shell()->set_wire(nullptr);
    detail::append(mixed, point->lump());
    point->set_lump(nullptr);

    Exported const source({mixed});
    source.document->SetTranslatorName("Elsewhere");
    Imported const target(*source.exporter);
    ASSERT_EQ(target.bodies().size(), std::size(parts));
    for (std::size_t i = 0; i < std::size(parts); ++i) {
        EXPECT_EQ(structureOf(target.bodies()[i]), parts[i]);
        EXPECT_EQ(faultsOf(target.bodies()[i]), "");
    }
}

using Samples = std::span<sample_body const>;
std::vector<Samples> allSamples() { return {sample_bodies(), furtherShapes, furtherBodies}; }

void allComeBack(VORNUnit unit, double scale) {
    for (Samples const& samples : allSamples()) forEachBody(samples, [&](BODY* body) { comesBack(body, unit, scale); });
}

TEST_F(RoundTripTest, BodiesComeBackAsTheyWere) { allComeBack(VORNUnitMillimetre, 1.0); }
TEST_F(RoundTripTest, BodiesComeBackInAnotherUnit) { allComeBack(VORNUnitCentimetre, 0.1); }

TEST_F(RoundTripTest, FittedSurfacesComeBackInOnePiece) {
    forEachBody(fittedShapes, [](BODY* body) {
        Exported const source({body});
        source.document->SetTranslatorName("Elsewhere");
        Imported const target(*source.exporter);
        ASSERT_EQ(target.bodies().size(), 1u);
        EXPECT_EQ(structureOf(target.bodies()[0]), structureOf(body));
        // Fitting is approximate, so the area may differ by 0.2 percent: 0.2 on an area of 100.
        EXPECT_NEAR(areaOf(target.bodies()[0]), areaOf(body), 2e-3 * areaOf(body));
    });
}

TEST_F(RoundTripTest, BodiesOfAllSizesComeBackFromEverywhere) {
    struct Row {
        char const* name;
        BODY* (*prepare)(BODY*);
    };
    for (Row const& row : {Row{"tiny", [](BODY* body) { return moved(body, scale_transf(1e-3, 1e-3, 1e-3)); }},
                           Row{"huge", [](BODY* body) { return moved(body, scale_transf(1e4, 1e4, 1e4)); }},
                           Row{"far away", [](BODY* body) {
                                   return moved(body, translate_transf({1e4, -2e4, 1e4}));
                               }}}) {
        SCOPED_TRACE(row.name);
        for (Samples const& samples : allSamples())
            for (sample_body const& sample : samples) {
                SCOPED_TRACE(sample.name);
                // The scale covers only the change of unit, as the body is already moved or
                // resized: a length of 1 in the huge variant is 10000 mm and returns as about
                // 393.7 inches.
                comesBack(row.prepare(sample.make()), VORNUnitInch, 1 / 25.4);
            }
    }
}

// Not even in the last digits: models go to and fro for years.
TEST_F(RoundTripTest, ASecondTripChangesNothingMore) {
    for (double const angle : {0.7, 1.0, 2.0}) {
        std::vector<std::string> lines[2];
        BODY* body = moved(make_cube(), rotation_transf(angle, {1, 0, 0}, QEBunit_vector(1, 2, 2)));
        // Keeps each import alive while its body serves as the source of the next trip; a list
        // never relocates its elements.
        std::list<Imported> trips;
        for (std::vector<std::string>& trip : lines) {
            Exported const source({body});
            source.document->SetTranslatorName("Elsewhere");
            body = trips.emplace_back(*source.exporter).bodies()[0];
            for (ENTITY* const edge : edgesOf(body)) trip.push_back(text_of(static_cast<EDGE*>(edge)->geometry()));
        }
        // Compares the first trip with the second, not with the original, so the first may still
        // alter digits. The text must match exactly, edge by edge in the same order.
        EXPECT_EQ(lines[0], lines[1]) << angle;
    }
}

// A host's own context may hold any motion.
TEST_F(RoundTripTest, BodiesSeenInAMirrorKeepTheirInsideInside) {
    VORNAffine3D mirror;
    double const row[] = {-1, 0, 0};
    // Turns x into -x.
    mirror.SetRow(0, row);
    for (sample_body const& sample : sample_bodies()) {
        SCOPED_TRACE(sample.name);
        BODY* const body = sample.make();
        if (isTolerant(body)) continue;
        Exported const source({body});
        source.document->SetTranslatorName("Elsewhere");
        VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument);
        VORNHandleOf<VORNTolmBRepImporter> const importer(new VORNTolmBRepImporter(document));
        Gk_ImportContext context(document, source.document);
        // Must be set before ImportBRep, which receives the context.
        context.unitMorph = VORNMorph3D(mirror, {});
        importer->ImportBRep(source.exporter, &context);
        ASSERT_EQ(importer->GetNumberOfBodies(), 1);
        BODY* const back = importer->GetBodyAt(0)->getDef();
        EXPECT_EQ(faultsOf(back), "");
        EXPECT_NEAR(areaOf(back), areaOf(body), 1e-4 * areaOf(body));
        // Mirroring swaps the ends of the x range: 2 to 5 becomes -5 to -2, so the new minimum is
        // the negated old maximum.
        EXPECT_NEAR(boxOf(back).first.x, -boxOf(body).second.x, 0.01);
    }
}

} // namespace
