/*
 * Asks the exporter for lines of constant parameter on a face and checks where they run. Each line
 * comes as three numbers: the fixed parameter, then the low and high end of the other one. A
 * helper copies them and releases the exporter's array, so the tests compare plain vectors.
 */
#include <gtest/gtest.h>

#include <vector>

#include "platform/kernel/runtime/test_plan.h"
#include "tests/body_export/exported.h"

namespace {

struct Lines {
    QEBIResult result;
    std::vector<double> triples;
};

Lines linesOf(Exported const& source, FACE* face, bool constantU, int lines) {
    int count = -1;
    double* data = nullptr;
    QEBIResult const result = source.exporter->GetIsoParameterLinesDataFromFace(face, constantU, lines, count, data);
    Lines found{result, {}};
    // The count is in lines, so the array holds three times as many numbers. It is copied even
    // after a failure.
    if (data) found.triples.assign(data, data + 3 * count);
    EXPECT_EQ(source.exporter->ReleaseIsoParameterLinesDataFromFace(data), VORN_S_OK);
    EXPECT_EQ(data, nullptr);
    return found;
}

void expectTriples(std::vector<double> const& found, std::vector<double> const& expected) {
    ASSERT_EQ(found.size(), expected.size());
    for (std::size_t i = 0; i < found.size(); ++i) EXPECT_NEAR(found[i], expected[i], 1e-6) << i;
}

} // namespace

TEST(IsoLinesTest, LinesStandEvenlyBetweenTheBoundaries) {
    BODY* const body =
        make_sheet(plane({0, 0, 0}, QEBunit_vector(0, 0, 1)), QEBpar_box(QEBinterval(0, 2), QEBinterval(0, 1)));
    Exported const source({body});
    expectTriples(linesOf(source, first_face(body), false, 1).triples, {0.5, 0, 2});
    // Three lines cut the width of 2 into four parts, which puts them at 0.5, 1 and 1.5.
    expectTriples(linesOf(source, first_face(body), true, 3).triples, {0.5, 0, 1, 1, 0, 1, 1.5, 0, 1});
}

TEST(IsoLinesTest, AHoleCutsALineInTwo) {
    BODY* const body = make_drilled_block({0, 0, 0}, {10, 10, 4}, 2);
    Exported const source({body});
    std::vector<double> const pieces = linesOf(source, first_face(body), false, 1).triples;
    // Two pieces of one line at the middle. Of 10 across, a hole of radius 2 leaves 5 - 2 = 3 on
    // either side.
    ASSERT_EQ(pieces.size(), 6u);
    EXPECT_EQ(pieces[0], pieces[3]);
    EXPECT_NEAR(pieces[2] - pieces[1], 3.0, 1e-6);
    EXPECT_NEAR(pieces[5] - pieces[4], 3.0, 1e-6);
}

TEST(IsoLinesTest, WithoutAShapeOrACountThereAreNone) {
    BODY* const body = make_cube();
    Exported const source({body});
    EXPECT_EQ(linesOf(source, first_face(body), false, 0).result, VORN_E_FAIL);
    EXPECT_EQ(linesOf(source, nullptr, false, 1).result, VORN_E_FAIL);
    first_face(body)->set_geometry(new SURFACE); // as a damaged model file leaves it
    EXPECT_EQ(linesOf(source, first_face(body), false, 1).result, VORN_E_FAIL);
}

TEST(IsoLinesTest, AnErrorKeepsWhatWasFoundBefore) {
    BODY* const body = make_cube();
    Exported const source({body});
    kernel_test_plan plan;
    plan.fail("sg_make_curve_edges", 1, 3);
    Lines const found = linesOf(source, first_face(body), false, 5);
    EXPECT_EQ(found.result, VORN_E_FAIL);
    // Two of the five lines were complete when the third failed.
    EXPECT_EQ(found.triples.size(), 6u);
}
