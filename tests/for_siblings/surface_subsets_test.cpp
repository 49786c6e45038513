/*
 * Cuts the surfaces of faces down to the part in use and checks when the two halves of the healing
 * do so. Bodies are split first, which leaves several faces on the whole of a surface, and are
 * then compared by soundness, area and parameter range. The validity checks are driven by a test
 * plan that dictates what the kernel finds, so a sound patch can stand for faulty ones. Recorded
 * events show how many checks ran before an answer was reached.
 */
#include <array>

#include "healing/pipelines/VORNkorepairutils.h"
#include "healing/step_sources/VORNStepTolmHealer.h"
#include "model/ko_bodytag.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/cleanup/repair_steps.h"
#include "tests/support/spline_bodies.h"

namespace {

void subset(BODY* body) {
    VORNDynamicArray<FACE*> faces;
    // A null entry must be passed over.
    faces.add(nullptr);
    for (FACE* const face : facesOf(body)) faces.add(face);
    VORNStepTolmHealer::subsetFaces(faces);
}

// Faces that have been cut in two leave half of their surface behind.
TEST(SurfaceSubsets, FacesKeepTheirShapeOnLessOfTheirSurface) {
    for (sample_body const& sample : bodiesOfFaces()) {
        SCOPED_TRACE(sample.name);
        BODY* const body = ofSplines(sample.make());
        double const area = areaOf(body);
        // The list is taken before the first cut, so the new halves aren't cut again.
        for (FACE* const face : facesOf(body)) {
            QEBpar_box box;
            sg_get_face_par_box(face, box);
            sg_split_face_at_parameter(face, 1, box.u_range().interpolate(0.4));
        }
        ASSERT_EQ(flawsOf(body), "");
        subset(body);
        EXPECT_EQ(flawsOf(body), "");
        EXPECT_NEAR(areaOf(body), area, 1e-4 * area);
        for (FACE* const face : facesOf(body)) {
            QEBpar_box box;
            sg_get_face_par_box(face, box);
            // A range of 0 to 1 cut at 0.4 must leave surfaces of length 0.4 and 0.6, not two of
            // length 1.
            QEBinterval const whole = detail::surface_of(face)->param_range_u();
            EXPECT_NEAR(whole.length(), box.u_range().length(), 1e-6 * whole.length());
        }
    }
}

// What the kernel is made to find, check by check, and what each half of the healing says to it.
TEST(SurfaceChecks, TheFirstFindingDecides) {
    // Not 0, because 0 is itself a finding in the table.
    int constexpr nothing = -1;
    // A half stops at the first finding it objects to, so the count tells where. With 0 found
    // first, the import refuses after 1 check while the step half goes on through 3 and accepts.
    // With 0 found second, the step half refuses after 2 and the import accepts.
    struct {
        char const* name;
        std::array<int, 3> found;
        bool stepValid;
        int stepChecks;
        bool importValid;
        int importChecks;
    } const cases[] = {{"sound", {nothing, nothing, nothing}, true, 3, true, 2},
                       {"coincident control points", {6, nothing, nothing}, false, 1, true, 2},
                       {"irregular", {0, nothing, nothing}, true, 3, false, 1},
                       {"irregular, found second", {nothing, 0, nothing}, false, 2, true, 2},
                       {"crossing itself, found second", {nothing, 3, nothing}, true, 3, false, 2},
                       {"crossing itself, found third", {nothing, nothing, 3}, false, 3, true, 2},
                       {"illegal", {30, nothing, nothing}, true, 3, false, 1}};
    surface const& shape = *detail::surface_of(first_face(make_patch()));
    for (auto const& [name, found, stepValid, stepChecks, importValid, importChecks] : cases) {
        SCOPED_TRACE(name);
        for (bool const isStep : {true, false}) {
            kernel_test_plan plan;
            VORNEventRecorder const heard;
            // The plan counts calls from 1, hence i + 1. Checks without a finding get no planned
            // answer.
            for (int i = 0; i < 3; ++i)
                if (found[i] != nothing) plan.answer("d3_sf_check", {found[i]}, i + 1);
            EXPECT_EQ(isStep ? VORNStepTolmHealer::isSurfValid(shape) : VORNKoRepairUtils::isSurfValid(shape),
                      isStep ? stepValid : importValid);
            EXPECT_EQ(heard.GetEvents<VORNEndTaskEvent>().size(), isStep ? stepChecks : importChecks);
        }
    }
}

TEST(SurfaceChecks, ACheckThatBreaksOffIsAnAnswerToTheImportAlone) {
    surface const& shape = *detail::surface_of(first_face(make_patch()));
    kernel_test_plan plan;
    plan.fail("d3_sf_check", 1, 0, failure::raised);
    // The import turns the failure into a refusal; the step half passes it on to its caller.
    EXPECT_FALSE(VORNKoRepairUtils::isSurfValid(shape));
    EXPECT_THROW(VORNStepTolmHealer::isSurfValid(shape), tolm_exception);
}

BODY* patchInFour() {
    BODY* const body = make_patch();
    // Cut from the top down: the first face has to be the part below the last cut, or the next
    // value would miss it.
    for (double const u : {0.75, 0.5, 0.25}) sg_split_face_at_parameter(first_face(body), 1, u);
    return body;
}

// The places of the faces that still have the whole surface.
std::vector<std::size_t> wholeOnes(BODY* body) {
    std::vector<std::size_t> places;
    std::vector<FACE*> const faces = facesOf(body);
    for (std::size_t i = 0; i < faces.size(); ++i)
        if (detail::surface_of(faces[i])->param_range_u().length() == 1.0) places.push_back(i);
    return places;
}

TEST(SurfaceSubsets, AFaceThatFailsCostsOnlyItself) {
    BODY* const body = patchInFour();
    double const area = areaOf(body);
    {
        // The block ends the plan before the body is examined below.
        kernel_test_plan plan;
        plan.fail("d3_sf_check", 1, 2, failure::raised);
        subset(body);
    }
    // The failure hits the second face, which keeps the whole surface; the faces after it are
    // still cut down.
    EXPECT_EQ(wholeOnes(body), std::vector<std::size_t>{1});
    EXPECT_EQ(flawsOf(body), "");
    EXPECT_NEAR(areaOf(body), area, 1e-6 * area);
}

TEST(SurfaceSubsets, OnlySingularFacesAreCutDownAfterAnImport) {
    BODY* const body = patchInFour();
    double const area = areaOf(body);
    {
        kernel_test_plan plan;
        plan.answer("d3_sf_check", {check_singular}, 2);
        // The first finding decides here too: the third face is singular as well, but crosses
        // itself first and so stays whole.
        plan.answer("d3_sf_check", {check_self_intersecting, check_singular}, 3);
        VORNKoRepairUtils::subsetSurfacesIfSingular(Ko_BodyTag::of(body));
    }
    // Just the second face is cut down; the first and last have no findings.
    EXPECT_EQ(wholeOnes(body), (std::vector<std::size_t>{0, 2, 3}));
    EXPECT_EQ(flawsOf(body), "");
    EXPECT_NEAR(areaOf(body), area, 1e-6 * area);
}

} // namespace
