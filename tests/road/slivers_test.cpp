#include "tests/road/road.h"

#include <gtest/gtest.h>

#include <cmath>
#include <iterator>

#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/support/soundness.h"

namespace {

int facesIn(BODY* body) {
    ENTITY_LIST faces;
    api_get_faces(body, faces);
    return faces.count();
}

// The part with a sliver along the border of one of its faces, in the file's unit. Null: that face is no rectangle in
// (u, v), or too small for it.
BODY* withSliver(real_part const& part, int face, double width) {
    BODY* const body = part.make();
    ENTITY_LIST faces;
    api_get_faces(body, faces);
    LOOP const* const loop = static_cast<FACE*>(faces[face])->loop();
    if (loop->next() || detail::ring(loop).size() != 4) return nullptr;
    bool const isMade = error_trap([&] { make_sliver(static_cast<FACE*>(faces[face]), width); }).ok();
    double const size = 1 / save_info->units();
    moved(body, scale_transf(size, size, size));
    return isMade && facesIn(body) == faces.count() + 1 && flawsOf(body).empty() ? body : nullptr;
}

struct Unit {
    char const* name;
    VORNUnit unit;
    double millimetres;
    double widths[3]; // of the slivers, in millimetres; narrower ones would be no faces
};
Unit const units[] = {{"millimetres", VORNUnitMillimetre, 1, {2e-5, 2e-4, 3e-3}},
                      {"metres", VORNUnitMetre, 1000, {6e-3, 9e-3, 3e-2}}};

// Of every part, along every face that can have one, however it is curved. The sliver may go, and all else stays.
TEST_F(RoadsTest, CostNoShapeWhereAFaceIsNarrow) {
    kernel_test_plan const unitIsPutBack;
    int turn = 0;
    auto const next = [&](auto const& rows) -> auto const& { return rows[turn / 2 % std::size(rows)]; };
    for (real_part const& part : real_parts())
        for (int face = 0, count = facesIn(part.make()); face < count; ++face)
            for (int i : {0, 1, 2}) {
                Unit const& unit = units[turn % 2];
                double const width = unit.widths[i];
                save_info->set_units(unit.millimetres);
                BODY* const body = withSliver(part, face, width);
                if (!body) break;
                Format const &from = next(sourceFormats), &to = next(targetFormats);
                ++turn;
                SCOPED_TRACE(testing::Message() << part.name << ", " << width << " mm along face " << face << ", from "
                                                << from.name << " to " << to.name << ", in " << unit.name);
                choose(from, to);
                Target const target = goOutAndComeBack(Target(new VORNTolmDocument(list_of({body}))), false, unit.unit);
                double area = 0, volume = 0;
                for (BODY* const each : bodiesAmong(entitiesOf(target))) {
                    area += areaOf(each) * std::pow(unit.millimetres, 2);
                    volume += volumeOf(each) * std::pow(unit.millimetres, 3);
                    EXPECT_EQ(flawsOf(each), "");
                }
                double const accuracy = 1e-5 + (4 * width + QEBresabs * unit.millimetres) / std::sqrt(part.area);
                EXPECT_NEAR(area, part.area, accuracy * part.area);
                EXPECT_NEAR(volume, part.volume, accuracy * part.volume);
            }
    EXPECT_TRUE(isWhole);
}

} // namespace
