#include <cmath>
#include <map>
#include <numbers>

#include <gtest/gtest.h>

#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/queries.h"
#include "tests/support/sample_bodies.h"

namespace {

double constexpr pi = std::numbers::pi;

BODY* sample(std::string const& name) {
    for (sample_body const& each : sample_bodies())
        if (each.name == name) return each.make();
    throw std::invalid_argument(name);
}

std::vector<FACE*> faces_of(BODY* body) { return detail::chain(body->lump()->shell()->face()); }

double area_of(ENTITY* entity) {
    double area = -1.0, achieved = -1.0;
    EXPECT_TRUE(api_ent_area(entity, 1e-3, area, achieved).ok());
    return area;
}

TEST(Loops, TypesOfEveryKindOfFace) {
    std::map<std::string, std::vector<std::vector<loop_type>>> const expected{
        {"block", {{1}, {1}, {1}, {1}, {1}, {1}}},
        {"drilled block", {{1, 2}, {1, 2}, {1}, {1}, {1}, {1}, {1}}},
        {"cylinder", {{1}, {1}, {1}}},
        {"frustum", {{1}, {1}, {1}}},
        {"cone", {{1}, {1}}},
        {"sphere", {{1}}},
        {"torus", {{1}}},
        {"patch", {{1}}},
        {"ring", {{1}}},
        {"swept face", {{1}}},
        {"spun face", {{1}}},
        {"offset face", {{1}}},
        {"tolerant block", {{1}, {1}, {1}, {1}, {1}, {1}}}};
    for (auto const& [name, types] : expected) {
        std::vector<FACE*> const faces = faces_of(sample(name));
        ASSERT_EQ(faces.size(), types.size()) << name;
        for (std::size_t i = 0; i < faces.size(); ++i) {
            std::vector<LOOP*> const loops = detail::chain(faces[i]->loop());
            ASSERT_EQ(loops.size(), types[i].size()) << name;
            for (std::size_t j = 0; j < loops.size(); ++j) {
                EXPECT_EQ(get_loop_type(loops[j]), types[i][j]) << name << " face " << i;
                EXPECT_EQ(loops[j]->get_classification(), types[i][j]) << name << " face " << i;
            }
        }
    }
}

TEST(Loops, Areas) {
    std::map<std::string, double> const expected{{"block", 94.0},
                                                 {"drilled block", 2 * (100 - 4 * pi) + 160 + 16 * pi},
                                                 {"cylinder", 20 * pi + 8 * pi},
                                                 {"frustum", 3 * pi * std::sqrt(26.0) + 5 * pi},
                                                 {"cone", 2 * pi * std::sqrt(40.0) + 4 * pi},
                                                 {"sphere", 36 * pi},
                                                 {"torus", 40 * pi * pi},
                                                 {"tolerant block", 600.0},
                                                 {"branched wire", 0.0}};
    for (auto const& [name, area] : expected) EXPECT_NEAR(area_of(sample(name)), area, 1e-3 * area) << name;
}

} // namespace
