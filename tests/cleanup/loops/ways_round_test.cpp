#include "cleanup/loops/ko_waysround.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "cleanup/loops/ko_settlesenses.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tracks.h"
#include "tests/cleanup/repair_steps.h"

namespace {

// Round walls in two halves, as many sources have them. Their arcs end where their curves do.
BODY* halved(BODY* body) {
    for (FACE* const face : facesOf(body)) {
        surface const& ground = *detail::surface_of(face);
        QEBpar_box box;
        if (is_plane(&ground) || !sg_get_face_par_box(face, box)) continue;
        bool const isU = ground.closed_u() && !ground.closed_v();
        sg_split_face_at_parameter(face, isU, (isU ? box.u_range() : box.v_range()).mid_pt());
    }
    for (ENTITY* const each : edgesOf(body)) {
        auto* const edge = static_cast<EDGE*>(each);
        if (!is_ellipse(detail::shape_of(edge)) || edge->start() == edge->end()) continue;
        QEBinterval const range = edge->param_range(), stretch = detail::curve_range(edge);
        edge->set_geometry(make_curve(*detail::shape_of(edge)));
        edge->geometry()->change_equation()->limit(stretch);
        edge->set_param_range(range);
    }
    return body;
}

// A wall between two flat rings would be as good the other way round.
bool isBesideFlatRing(EDGE const* edge) {
    return std::ranges::any_of(detail::ring(edge), [](COEDGE const* side) {
        return is_plane(detail::surface_of(side)) && detail::chain(side->loop()->face()->loop()).size() > 1 &&
               detail::ring(side->loop()).size() == 2;
    });
}

TEST(WaysRound, AnArcThatLeadsTheWrongWayIsTurnedBack) {
    for (real_part const& part : real_parts()) {
        int const count = edgesOf(halved(part.make())).count();
        for (int i = 0; i < count; ++i) {
            SCOPED_TRACE(testing::Message() << part.name << ", edge " << i);
            BODY* const body = halved(part.make());
            ENTITY_LIST const edges = edgesOf(body);
            auto* const edge = static_cast<EDGE*>(edges[i]);
            if (!is_ellipse(detail::shape_of(edge)) || edge->start() == edge->end() || isBesideFlatRing(edge)) continue;
            ko_turn_round(edge);
            ENTITY_LIST faces;
            api_get_faces(body, faces);
            ko_settle_senses(faces);
            EXPECT_EQ(flawsOf(body), "");
            EXPECT_NEAR(areaOf(body), part.area, 1e-4 * part.area);
        }
    }
}

} // namespace
