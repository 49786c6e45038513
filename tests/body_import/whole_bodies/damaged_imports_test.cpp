// A body with one, two or three faults at once comes in through the pipeline of each source format.
#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <string>

#include "platform/framework/base/events.h"
#include "platform/kernel/modelling/editing.h"
#include "tests/body_export/exported.h"
#include "tests/body_import/importing.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/default_options.h"
#include "tests/support/pipelines.h"
#include "tests/support/real_parts.h"
#include "tests/support/soundness.h"
#include "tests/support/structure.h"

namespace {

class DamagedImportsTest : public DefaultOptionsTest {};

// A drilled fork, 2 high, and a cone beside it.
BODY* forkAndCone() {
    // The places named in the fault table are points of this plate. Its slot runs from x = 3 to 6
    // above y = 3, and its bore of radius 1 stands in the left prong. With another outline the
    // lookups by place would find other parts.
    BODY* const body = make_plate({{0, 0}, {9, 0}, {9, 9}, {6, 9}, {6, 3}, {3, 3}, {3, 9}, {0, 9}}, 2, {{1.5, 5, 1}});
    BODY* const cone = make_frustum({20, 0, 0}, {0, 0, 4}, 2, 0);
    LUMP* const second = cone->lump();
    // The lump has to leave the cone before it joins the fork, and before what is left of the cone
    // is given up.
    detail::detach(second);
    detail::append(body, second);
    cone->ENTITY::lose();
    return body;
}

// The one whose box has its middle next to a point.
template <class Part>
Part* at(BODY* body, void (*get)(ENTITY*, ENTITY_LIST&, PAT_NEXT_TYPE), QEBposition const& point) {
    ENTITY_LIST parts;
    get(body, parts, 0);
    Part* nearest = nullptr;
    // Null comes back if the body has no such part, or none nearer than this.
    double least = 1e9;
    for (ENTITY* const part : parts) {
        auto const [low, high] = boxOf(part);
        // The upright edge at the slot's corner runs from z = 0 to 2, so edgeAt(body, 6, 3, 1)
        // meets its middle at distance 0.
        double const away = (low + 0.5 * (high - low)).distance_to_point(point);
        // Of two parts equally near, the one listed first stays.
        if (away >= least) continue;
        least = away;
        nearest = static_cast<Part*>(part);
    }
    return nearest;
}
EDGE* edgeAt(BODY* body, double x, double y, double z) { return at<EDGE>(body, get_edges, {x, y, z}); }
FACE* faceAt(BODY* body, double x, double y, double z) { return at<FACE>(body, get_faces, {x, y, z}); }

double constexpr tiny = 3e-6;

struct Fault {
    char const* name;
    void (*make)(BODY*);
    char const* leftBy; // the pipelines that don't promise to mend it; "none" is the standard repair alone
};
char const* const keepVertices = "none Ug Vda Ps Iges Inventor";
// Chosen faults are made in this order, so a later one looks for its place in a body that the
// earlier ones have changed.
Fault const faults[] = {
    {"tiny edge", [](BODY* body) { make_short_start(edgeAt(body, 6, 3, 1), tiny); }, ""},
    {"closed line", [](BODY* body) { make_closed_line(edgeAt(body, 9, 0, 1), tiny); }, ""},
    {"point told as an edge", [](BODY* body) { make_apex_edge(faceAt(body, 20, 0, 2)); }, ""},
    {"cut edge", [](BODY* body) { make_cut(edgeAt(body, 4.5, 0, 0)); }, ""},
    {"doubled corner",
     [](BODY* body) {
         make_doubled_start(edgeAt(body, 9, 9, 1), {4e-7, 0, 0});
     },
     keepVertices},
    {"torn corner",
     [](BODY* body) {
         make_doubled_start(edgeAt(body, 3, 3, 1), {0, 2e-4, 0});
     },
     keepVertices},
    {"scribe",
     [](BODY* body) {
         make_scribe(faceAt(body, 9, 4.5, 1)->loop()->start(), {9, 4, 1});
     },
     ""},
    {"sliver", [](BODY* body) { make_sliver(faceAt(body, 0, 4.5, 1), tiny); }, ""},
    {"face without width", [](BODY* body) { make_strip(edgeAt(body, 7.5, 9, 2)); }, ""},
    {"band without a seam", [](BODY* body) { make_seamless(faceAt(body, 1.5, 5, 1)); }, ""},
    {"two faces told as one", [](BODY* body) { make_joined(faceAt(body, 7.5, 9, 1), faceAt(body, 1.5, 9, 1)); },
     "none ProE Pell Ug Vda Ps Ideas Inventor JT"},
    {"turned face", [](BODY* body) { faceAt(body, 4.5, 0, 1)->set_sense(!faceAt(body, 4.5, 0, 1)->sense()); }, ""},
    {"reversed loops", [](BODY* body) { reverse_loops(faceAt(body, 4.5, 3, 1)); }, ""},
    {"reversed face", [](BODY* body) { api_reverse_face(faceAt(body, 6, 6, 1)); }, ""},
};

// Whichever way its faces look.
double materialOf(BODY* body) {
    double area = 0;
    ENTITY_LIST faces;
    api_get_faces(body, faces);
    // Without the absolute value, a face that counts as negative would be taken off the sum
    // instead of added.
    for (ENTITY* const face : faces) area += std::abs(areaOf(face));
    return area;
}

// `chosen`: a bit for each fault.
void comesIn(unsigned chosen, std::string const& pipeline) {
    BODY* const body = forkAndCone();
    // Measured before the first fault is made, as the yardstick for what arrives.
    double const area = materialOf(body), volume = volumeOf(body);
    bool isMended = true;
    std::string names = pipeline;
    for (std::size_t i = 0; i < std::size(faults); ++i) {
        // Bit i stands for faults[i]: 5, or binary 101, picks the first and the third.
        if (!(chosen >> i & 1)) continue;
        faults[i].make(body);
        // One fault that names this pipeline is enough to drop the promise for the whole body. An
        // empty leftBy contains no name, so such a fault counts as mended everywhere.
        isMended &= std::string(faults[i].leftBy).find(pipeline) == std::string::npos;
        names.append(", ") += faults[i].name;
    }
    SCOPED_TRACE(names);
    Exported const source({body});
    source.document->SetTranslatorName("Elsewhere"); // else the bodies would be copied
    // It starts after the export and must stand before the import, whose warnings it is to hear.
    VORNEventRecorder const heard;
    Imported const target(*source.exporter, {{"Healing", true}});
    double arrivedArea = 0, arrivedVolume = 0;
    std::string flaws;
    for (BODY* const arrived : target.bodies()) {
        arrivedArea += materialOf(arrived);
        arrivedVolume += volumeOf(arrived);
        flaws += flawsOf(arrived);
    }
    // The area has to survive even where mending isn't promised; flaws and volume are looked at
    // only where it is.
    EXPECT_NEAR(arrivedArea, area, 1e-4 * area);
    // This cuts both ways: a warning about a body that should be mended fails, and so does silence
    // about one that isn't.
    EXPECT_EQ(heard.GetEvents<VORNWarningEvent>().empty(), isMended);
    if (!isMended) return;
    EXPECT_EQ(flaws, "");
    EXPECT_NEAR(arrivedVolume, volume, 1e-4 * volume);
}

void allComeIn(std::string const& pipeline) {
    // With 14 faults this makes 1 + 14 + 91 + 364 = 470 bodies for a pipeline, the undamaged one
    // included.
    for (unsigned chosen = 0; chosen < 1u << std::size(faults); ++chosen)
        if (std::popcount(chosen) <= 3) comesIn(chosen, pipeline);
}

TEST_F(DamagedImportsTest, ArriveMendedAsPromisedElseUnharmedAndReported) {
    // Stays on for the whole test, so "none" runs with it and without a pipeline's own option.
    Ko_OptionDoc::RepairGeometry->SetValue(true);
    allComeIn("none");
    for (auto const& [name, option] : pipelines) {
        option->SetValue(true);
        allComeIn(name);
        // Switched off again, so that the next pipeline runs alone.
        option->SetValue(false);
    }
}

} // namespace
