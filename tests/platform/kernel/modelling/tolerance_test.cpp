#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/modelling/tolerance.h"
#include "tests/platform/kernel/modelling/bodies.h"

namespace {

// Moves the curve of an edge sideways, off its faces and its vertices.
void shift_curve(EDGE* edge, QEBvector const& by) {
    *edge->geometry()->change_equation() *= translate_transf(by);
    detail::touch(edge);
}

TEST(Tolerance, AnEdgeOffItsFacesBecomesTolerantAndPlainAgain) {
    BODY* const body = sample("block");
    EDGE* const edge = edges_of(body).front();
    double const area = area_of(body), off = 2e-4;
    shift_curve(edge, {0, off, off});
    EXPECT_NEAR(detail::edge_gap(edge), off, 1e-6);

    ENTITY_LIST edges, needy;
    get_edges(body, edges);
    ASSERT_TRUE(api_get_edges_needing_tolerization(edges, needy, QEBresabs).ok());
    ASSERT_EQ(needy.count(), 1);
    EXPECT_EQ(needy[0], edge);

    TEDGE* tolerant = nullptr;
    ASSERT_TRUE(api_replace_edge_with_tedge(edge, tolerant).ok());
    EXPECT_TRUE(edge->dead());
    EXPECT_NEAR(tolerant->tolerance(), off, 1e-6);
    EXPECT_TRUE(is_TVERTEX(tolerant->start()) && is_TVERTEX(tolerant->end()));
    for (COEDGE* coedge : detail::ring(tolerant)) {
        ASSERT_TRUE(is_TCOEDGE(coedge) && coedge->geometry());
        EXPECT_LT(detail::track_gap(static_cast<TCOEDGE*>(coedge)), 2 * off);
    }
    expect_sound(body, "tolerant");
    EXPECT_NEAR(area_of(body), area, 1e-2);
    needy.clear();
    edges.clear();
    get_edges(body, edges);
    ASSERT_TRUE(api_get_edges_needing_tolerization(edges, needy, QEBresabs).ok());
    EXPECT_EQ(needy.count(), 0);

    shift_curve(tolerant, {0, -off, -off});
    EDGE* plain = nullptr;
    ASSERT_TRUE(api_replace_tedge_with_edge(tolerant, plain).ok());
    EXPECT_FALSE(is_TEDGE(plain));
    for (COEDGE* coedge : detail::ring(plain)) EXPECT_FALSE(is_TCOEDGE(coedge));
    EXPECT_EQ(edges_of(body).size(), 12u);
    expect_sound(body, "plain again");
}

TEST(Tolerance, ChecksListWhatTheyReplaceAtTheSameIndex) {
    BODY* const body = sample("block");
    std::vector<EDGE*> const all = edges_of(body);
    for (int const i : {2, 7}) shift_curve(all[i], QEBvector(1, 1, 1) * (1e-4 * (i + 1)));
    ENTITY_LIST edges, bad, made;
    get_edges(body, edges);
    ENTITY* worst = nullptr;
    double error = 0.0;
    ASSERT_TRUE(api_check_edge_errors(edges, bad, worst, error, QEBresabs, 0, made).ok());
    ASSERT_EQ(bad.count(), 2);
    ASSERT_EQ(made.count(), 2);
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(bad[i], all[i ? 7 : 2]);
        EXPECT_TRUE(bad[i]->dead() && is_TEDGE(made[i]));
    }
    EXPECT_EQ(worst, made[1]);
    EXPECT_NEAR(error, 8e-4, 1e-5);
    expect_sound(body, "after the check");
}

TEST(Tolerance, AVertexOffItsEdgesBecomesTolerant) {
    BODY* const body = sample("block");
    VERTEX* const vertex = edges_of(body).front()->start();
    vertex->geometry()->set_coords(vertex->geometry()->coords() + QEBvector(1e-4, 1e-4, 0));
    ENTITY_LIST vertices, bad, made;
    get_vertices(body, vertices);
    ENTITY* worst = nullptr;
    double error = 0.0;
    ASSERT_TRUE(api_check_vertex_errors(vertices, bad, worst, error, QEBresabs, 0, made).ok());
    ASSERT_EQ(made.count(), 1);
    EXPECT_EQ(bad[0], vertex);
    EXPECT_NEAR(static_cast<TVERTEX*>(made[0])->tolerance(), 1e-4 * std::sqrt(2.0), 1e-6);
    expect_sound(body, "after the check");
}

TEST(Tolerance, ErrorsOfTolerantEdges) {
    TEDGE* edge = nullptr;
    for (EDGE* each : edges_of(sample("tolerant block")))
        if (is_TEDGE(each)) edge = static_cast<TEDGE*>(each);
    ASSERT_TRUE(edge);
    int kind = -1;
    EXPECT_FALSE(stch_tti_error_present_in_tedge(edge, kind)) << kind;

    edge->set_tolerance(1e-5);
    ASSERT_TRUE(stch_tti_error_present_in_tedge(edge, kind));
    EXPECT_EQ(kind, 0);
    EXPECT_EQ(stch_fix_tti(edge, kind), 1);
    EXPECT_GE(edge->tolerance(), detail::edge_gap(edge));

    // A bad pcurve must not widen the tolerance.
    TCOEDGE* const coedge = static_cast<TCOEDGE*>(edge->coedge());
    pcurve shifted = coedge->geometry()->equation();
    shifted.set_offset({0.1, 0.1});
    coedge->set_geometry(new PCURVE(shifted));
    std::unique_ptr<tm_check_result> const found(tm_check_tedge_tcoedge_bad_geom(coedge));
    ASSERT_TRUE(found);
    EXPECT_EQ(found->type(), tedge_tcoedge_bad_geom::id());
    ASSERT_TRUE(stch_tti_error_present_in_tedge(edge, kind));
    EXPECT_EQ(kind, 1);
    EXPECT_EQ(stch_fix_tti(edge, kind), 0);
}

} // namespace
