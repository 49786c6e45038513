/*
 * Lists the faces, edges and vertices of a body so that tests can compare them, and checks a body
 * for problems.
 */
#pragma once

#include <gtest/gtest.h>

#include <vector>

#include "platform/kernel/modelling/checking.h"
#include "platform/kernel/modelling/queries.h"

// The faces, edges and vertices of a body in model order.
struct model_parts {
    std::vector<ENTITY*> faces, edges, vertices;

    explicit model_parts(ENTITY* body)
        : faces(listed(get_faces, body)), edges(listed(get_edges, body)), vertices(listed(get_vertices, body)) {}
    // Compares pointers and their order, so two bodies of the same shape are still different.
    bool operator==(model_parts const&) const = default;
    // GoogleTest finds this by argument lookup and prints the counts when a comparison fails.
    friend void PrintTo(model_parts const& parts, std::ostream* out)
    {
        *out << parts.faces.size() << " faces, " << parts.edges.size() << " edges, " << parts.vertices.size() << " vertices";
    }

private:
    static std::vector<ENTITY*> listed(void (*get)(ENTITY*, ENTITY_LIST&, PAT_NEXT_TYPE), ENTITY* from) {
        ENTITY_LIST found;
        get(from, found, 0);
        std::vector<ENTITY*> entities;
        for (ENTITY* entity : found) entities.push_back(entity);
        return entities;
    }
};

// Both are needed: the check may run to its end and still list problems, which it writes to
// stdout.
inline void expect_sound(ENTITY* body) {
    ENTITY_LIST problems;
    EXPECT_TRUE(api_check_entity(body, problems, stdout).ok());
    EXPECT_EQ(problems.count(), 0);
}
