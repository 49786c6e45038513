#include "platform/kernel/modelling/cleaning.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/entities/colour_attrib.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/collapse.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/modelling/vertex_merging.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// Both sides of the edge lie in one loop.
bool inside_one_loop(EDGE* edge) {
    std::vector<COEDGE*> const sides = detail::ring(edge);
    return sides.size() == 2 && sides[0]->loop() && sides[0]->loop() == sides[1]->loop();
}

bool dangles(EDGE* edge) {
    COEDGE* const side = edge->coedge();
    return side->next() == side->partner() || side->previous() == side->partner();
}

VERTEX* free_vertex(EDGE* edge) {
    COEDGE* const side = edge->coedge();
    return side->next() == side->partner() ? side->end() : side->start();
}

// Tells seams from other edges that have their face on both sides. A seam is where a loop would have to turn without
// it: its two sides lie whole turns apart in (u, v). Also one that ends freely, at a pole or an apex.
//
// A loop is laid out once for all its edges. That stays right when edges go that are no seams: each leads there and
// back.
class seam_finder {
public:
    bool is_seam(EDGE* edge) {
        COEDGE* const side = edge->coedge();
        FACE const* const face = side->loop()->face();
        if (!face || !face->geometry() || !face->geometry()->equation()) return false;
        surface const& ground = *face->geometry()->equation();
        double const turn_u = ground.closed_u() ? ground.param_range_u().length() : 0.0;
        double const turn_v = ground.closed_v() ? ground.param_range_v().length() : 0.0;
        if (turn_u == 0.0 && turn_v == 0.0) return false;

        if (!m_ends.contains(side)) lay_out(side->loop());
        auto const one = m_ends.find(side), other = m_ends.find(side->partner());
        if (one == m_ends.end() || other == m_ends.end()) return true; // a loop that cannot be laid out keeps its edges
        auto const far = [&](QEBpar_vec const& way) {
            return (turn_u > 0.0 && std::fabs(way.du) > turn_u / 2) || (turn_v > 0.0 && std::fabs(way.dv) > turn_v / 2);
        };
        return far(one->second.first - other->second.last) || far(one->second.last - other->second.first);
    }

private:
    struct ends {
        QEBpar_pos first, last;
    };

    void lay_out(LOOP* loop) {
        outcome untold;
        detail::trap(untold, [&] {
            ps_polygon const polygon(loop);
            for (ps_polygon::corner const& corner : polygon.corners())
                m_ends.try_emplace(corner.coedge, ends{corner.uv, corner.uv}).first->second.last = corner.uv;
        });
    }

    std::unordered_map<COEDGE const*, ends> m_ends;
};

// Without it the face would have no boundary at all.
bool is_whole_boundary(EDGE* edge) {
    COEDGE* const side = edge->coedge();
    LOOP* const loop = side->loop();
    bool const is_alone = side->next() == side->partner() && side->previous() == side->partner();
    return is_alone && loop->face() && loop->face()->loop() == loop && !loop->next();
}

bool may_go(EDGE* edge, seam_finder& seams) {
    return !edge->dead() && inside_one_loop(edge) && !is_whole_boundary(edge) && detail::may_be_merged(edge) &&
           (!dangles(edge) || detail::may_be_merged(free_vertex(edge))) && !seams.is_seam(edge);
}

// Edges that end inside a face. When one goes, the next one of its chain may dangle.
void remove_dangling_edges(ENTITY* below) {
    ENTITY_LIST edges;
    get_edges(below, edges);
    seam_finder seams;
    for (ENTITY* entity : edges) {
        auto* edge = static_cast<EDGE*>(entity);
        while (edge && !edge->dead() && inside_one_loop(edge) && dangles(edge) && may_go(edge, seams)) {
            VERTEX* const free_end = free_vertex(edge);
            VERTEX* const rest = edge->start() == free_end ? edge->end() : edge->start();
            detail::drop_edge(edge);
            std::vector<EDGE*> const left = rest->dead() ? std::vector<EDGE*>() : detail::edges_at(rest);
            edge = left.size() == 1 && left.front()->coedge() ? left.front() : nullptr;
        }
    }
}

double perimeter(FACE* face) {
    double length = 0.0;
    for (LOOP* loop : detail::chain(face->loop()))
        for (COEDGE* coedge : detail::ring(loop))
            if (coedge->edge()) length += coedge->edge()->length();
    return length;
}

// A face that would close when such a short edge goes: all that it has beside short edges are two sides that run
// together. Those faces are slivers, which are not for a collapse to decide.
bool closes_sliver(COEDGE* end, double length) {
    constexpr int most = 16; // sides of a sliver; loops with more are not walked for each of their short edges
    std::vector<EDGE*> sides;
    int count = 0;
    for (COEDGE* at = end; at && (at != end || count == 0); at = at->next()) {
        if (++count > most || sides.size() > 2) return false;
        if (!at->edge() || !detail::shape_of(at->edge())) return false;
        if (!detail::is_shorter(at->edge(), length)) sides.push_back(at->edge());
    }
    return sides.size() == 2 && detail::run_together(sides[0], sides[1], length);
}

bool closes_sliver(EDGE* edge, double length) {
    return std::ranges::any_of(detail::ring(edge),
                               [&](COEDGE* side) { return side->loop() && closes_sliver(side, length); });
}

} // namespace

outcome api_remove_no_merge_attrib(ENTITY_LIST const& entities, TolmOptions const*) {
    return api_call("api_remove_no_merge_attrib", [&] {
        for (ENTITY* entity : entities)
            while (ATTRIB* attribute = find_attrib(entity, ATTRIB_ST_TYPE, NO_MERGE_ATTRIB_TYPE)) attribute->lose();
    });
}

outcome api_clean_entity(ENTITY* entity, TolmOptions const*) {
    return api_call("api_clean_entity", [&] {
        detail::need(entity);
        remove_dangling_edges(entity);
        option_header const* const splines = find_option("merge_spline_vertex");
        detail::merge_at_redundant_vertices(entity, splines && splines->as_int() != 0);
    });
}

outcome api_clean_list_of_entities(ENTITY_LIST const& edges, TolmOptions const*) {
    return api_call("api_clean_list_of_entities", [&] {
        seam_finder seams;
        for (ENTITY* entity : edges)
            if (is_EDGE(entity) && may_go(static_cast<EDGE*>(entity), seams))
                detail::drop_edge(static_cast<EDGE*>(entity));
    });
}

outcome api_clean_body(BODY* body, TolmOptions const*) {
    return api_call("api_clean_body", [&] {
        detail::need(body);
        detail::merge_at_redundant_vertices(body, false);
    });
}

outcome api_minimize_entities(ENTITY_LIST const&, TolmOptions const*) {
    return api_call("api_minimize_entities", [] {});
}

outcome api_ct_remove(ENTITY_LIST const&, TolmOptions const*) {
    return api_call("api_ct_remove", [] {});
}

double detail::least_sliver_tolerance() { return 10.0 * QEBresabs; }

double determine_sliver_tolerance(BODY* body) {
    double diagonal = 0.0;
    outcome endless; // such a body has no size to go by
    detail::trap(endless, [&] {
        if (body) diagonal = get_body_box(body).diagonal();
    });
    return std::max(std::isfinite(diagonal) ? 1e-4 * diagonal : 0.0, detail::least_sliver_tolerance());
}

outcome api_detect_short_edges(BODY* body, ENTITY_LIST& found, double tol, int mode, TolmOptions const*) {
    return api_call("api_detect_short_edges", [&] {
        detail::need(body);
        ENTITY_LIST all;
        get_edges(body, all);
        std::vector<EDGE*> edges;
        for (ENTITY* entity : all)
            if (auto* const edge = static_cast<EDGE*>(entity); edge->geometry() && detail::is_shorter(edge, tol))
                edges.push_back(edge);
        for (EDGE* edge : edges) found.add(edge);
        if (mode != 1) return;
        auto const may_go = [&](EDGE* edge) {
            if (edge->start() == edge->end() || !edge->geometry() || !detail::is_shorter(edge, tol)) return false;
            return detail::has_no_extent(edge) || !closes_sliver(edge, tol);
        };
        detail::collapse_small(std::move(edges), {may_go, [tol](VERTEX const*) { return tol; }});
    });
}

outcome api_detect_sliver_faces(BODY* body, ENTITY_LIST& found, double tol, int, TolmOptions const*) {
    return api_call("api_detect_sliver_faces", [&] {
        detail::need(body);
        ENTITY_LIST faces;
        get_faces(body, faces);
        for (ENTITY* face : faces) {
            double achieved = 0.0;
            double const area = std::fabs(ent_area_prop(face, 1e-3, achieved).area());
            // A strip is as wide on average as twice its area over its perimeter.
            if (area < 10.0 * tol && 2.0 * area <= tol * perimeter(static_cast<FACE*>(face))) found.add(face);
        }
    });
}
