#pragma once

#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "platform/kernel/modelling/checking.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/runtime/options.h"
#include "tests/support/sample_bodies.h"

// What the tests of this area ask of every body.

inline BODY* sample(std::string const& name) {
    for (sample_body const& each : sample_bodies())
        if (each.name == name) return each.make();
    ADD_FAILURE() << "no sample " << name;
    return nullptr;
}

// The faces, edges or vertices below an entity, in model order.
template <class Part>
std::vector<Part*> parts_of(ENTITY* entity, void (*get)(ENTITY*, ENTITY_LIST&, PAT_NEXT_TYPE)) {
    ENTITY_LIST list;
    get(entity, list, 0);
    std::vector<Part*> parts;
    for (ENTITY* part : list) parts.push_back(static_cast<Part*>(part));
    return parts;
}
inline std::vector<FACE*> faces_of(ENTITY* entity) { return parts_of<FACE>(entity, get_faces); }
inline std::vector<EDGE*> edges_of(ENTITY* entity) { return parts_of<EDGE>(entity, get_edges); }

// All of them, to compare a body before and after.
struct model_parts {
    std::vector<FACE*> faces;
    std::vector<EDGE*> edges;
    std::vector<VERTEX*> vertices;

    explicit model_parts(ENTITY* entity)
        : faces(faces_of(entity)), edges(edges_of(entity)), vertices(parts_of<VERTEX>(entity, get_vertices)) {}
    bool operator==(model_parts const&) const = default;

    struct counts {
        std::size_t faces, edges, vertices;
        bool operator==(counts const&) const = default;
        friend void PrintTo(counts const& of, std::ostream* out) {
            *out << of.faces << " faces, " << of.edges << " edges, " << of.vertices << " vertices";
        }
    };
    counts count() const { return {faces.size(), edges.size(), vertices.size()}; }
    friend void PrintTo(model_parts const& parts, std::ostream* out) {
        PrintTo(parts.count(), out);
    }
};

// An edge from the start of a coedge into the inside of its face, out and back in the loop.
inline EDGE* scribe(COEDGE* corner, VERTEX* to) {
    EDGE* const edge = line_between(corner->start(), to);
    COEDGE* const out = new COEDGE(edge, 0);
    detail::link_before(corner, out);
    COEDGE* const back = new COEDGE;
    detail::join_edge(back, edge, 1);
    detail::link_after(out, back);
    detail::settle(corner->start());
    return edge;
}

inline double area_of(ENTITY* entity) {
    double area = -1.0, achieved = -1.0;
    EXPECT_TRUE(api_ent_area(entity, 1e-3, area, achieved).ok());
    return area;
}

inline void expect_sound(ENTITY* entity, std::string const& what = "") {
    pushed_option const careful("check_level", 30); // edges that lie off their faces too
    ENTITY_LIST problems;
    EXPECT_TRUE(api_check_entity(entity, problems, stdout).ok()) << what;
    EXPECT_EQ(problems.count(), 0) << what;
}

// The first edge that a face meets on both of its sides.
inline EDGE* seam_of(FACE* face) {
    for (EDGE* edge : edges_of(face)) {
        std::vector<COEDGE*> const sides = detail::ring(edge);
        if (sides.size() == 2 && sides[0]->loop()->face() == sides[1]->loop()->face()) return edge;
    }
    return nullptr;
}

inline void drop_seams(FACE* face) {
    while (EDGE* seam = seam_of(face)) detail::drop_edge(seam);
}
