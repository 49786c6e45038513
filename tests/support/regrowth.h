#pragma once

#include <gtest/gtest.h>

#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/queries.h"
#include "tests/support/sample_bodies.h"

// A body's copy loses its geometry and gets it back from the original, entity by entity.
//
//     strip(copy);
//     forEachPair<FACE>(api_get_faces, body, copy, [&](FACE* from, FACE* to) {
//         Ko_FaceTag::of(to)->attachSurface(idOf(from), exporter, VORNMorph3D());
//     });

// The points stay: faces and edges find their places by them.
inline void strip(BODY* body) {
    ENTITY_LIST coedges, edges, faces;
    api_get_coedges(body, coedges);
    api_get_edges(body, edges);
    api_get_faces(body, faces);
    for (ENTITY* const entity : coedges) {
        static_cast<COEDGE*>(entity)->set_geometry(nullptr);
        if (is_TCOEDGE(entity)) static_cast<TCOEDGE*>(entity)->set_3D_curve(nullptr);
    }
    for (ENTITY* const entity : edges) {
        auto* const edge = static_cast<EDGE*>(entity);
        edge->set_geometry(nullptr);
        edge->set_sense(0);
        edge->set_param_range(NULL_REF);
    }
    for (ENTITY* const face : faces) static_cast<FACE*>(face)->set_geometry(nullptr);
}

// Copies list their entities in the original's order.
template <class Entity, class Use>
void forEachPair(decltype(&api_get_faces) query, BODY* original, BODY* copy, Use const& use) {
    ENTITY_LIST from, to;
    query(original, from, 0, nullptr);
    query(copy, to, 0, nullptr);
    ASSERT_EQ(from.count(), to.count());
    for (int i = 0; i < from.count(); ++i) use(static_cast<Entity*>(from[i]), static_cast<Entity*>(to[i]));
}
