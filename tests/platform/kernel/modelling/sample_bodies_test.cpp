/*
 * Builds sample bodies by name and compares each with a table of its faces, edges, vertices and
 * whether it is a closed solid. The table supplies the parameters of a single test, which also
 * requires that the checker finds no problem in the body.
 */
#include <gtest/gtest.h>

#include "platform/kernel/modelling/checking.h"
#include "platform/kernel/modelling/queries.h"
#include "tests/support/sample_bodies.h"

namespace {

struct counts {
    int faces, edges, vertices;
    bool solid;
};

class SampleBodies : public testing::TestWithParam<std::pair<char const*, counts>> {};

// An unknown name gives null, and the assertion in the test then stops before the parts are read.
BODY* make(std::string const& name) {
    for (sample_body const& sample : sample_bodies())
        if (name == sample.name) return sample.make();
    return nullptr;
}

TEST_P(SampleBodies, AreSoundAndHaveTheirParts) {
    auto const& [name, expected] = GetParam();
    BODY* const body = make(name);
    ASSERT_TRUE(body);
    ENTITY_LIST faces, edges, vertices, problems;
    get_faces(body, faces);
    get_edges(body, edges);
    get_vertices(body, vertices);
    EXPECT_EQ(faces.count(), expected.faces);
    EXPECT_EQ(edges.count(), expected.edges);
    EXPECT_EQ(vertices.count(), expected.vertices);
    EXPECT_EQ(is_closed_solid_body(body) != 0, expected.solid);

    // The object lives until the end of the test, so the check below runs with this level.
    pushed_option const careful("check_level", 30);
    EXPECT_TRUE(api_check_entity(body, problems, stdout).ok());
    EXPECT_EQ(problems.count(), 0);
}

// Shared parts count once: two blocks touching along an edge have 2 x 12 - 1 = 23 edges and 2 x 8
// - 2 = 14 vertices.
INSTANTIATE_TEST_SUITE_P(
    All, SampleBodies,
    testing::Values(std::pair{"block", counts{6, 12, 8, true}}, std::pair{"drilled block", counts{7, 15, 10, true}},
                    std::pair{"touching blocks", counts{12, 23, 14, true}},
                    std::pair{"grid", counts{12, 31, 20, false}}, std::pair{"cylinder", counts{3, 3, 2, true}},
                    std::pair{"frustum", counts{3, 3, 2, true}}, std::pair{"cone", counts{2, 2, 2, true}},
                    std::pair{"sphere", counts{1, 1, 2, true}}, std::pair{"torus", counts{1, 2, 1, true}},
                    std::pair{"patch", counts{1, 4, 4, false}}, std::pair{"ring", counts{1, 2, 1, true}},
                    std::pair{"swept face", counts{1, 4, 4, false}}, std::pair{"spun face", counts{1, 3, 2, false}},
                    std::pair{"offset face", counts{1, 4, 4, false}},
                    std::pair{"branched wire", counts{0, 3, 4, false}}, std::pair{"point", counts{0, 1, 1, false}},
                    std::pair{"tolerant block", counts{6, 12, 8, true}}),
    [](auto const& info) {
        std::string name = info.param.first;
        // Test names can't contain spaces, so "drilled block" becomes drilled_block.
        std::replace(name.begin(), name.end(), ' ', '_');
        return name;
    });

} // namespace
