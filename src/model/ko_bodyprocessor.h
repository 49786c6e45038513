#pragma once

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class ENTITY;
class ENTITY_LIST;
class Ko_BodyTag;

// Turns what a kernel model holds into bodies that an exporter can walk. All bodies belong to the model.
class VORN_TOLM_EXPORT Ko_BodyProcessor {
public:
    Ko_BodyProcessor() = delete;

    // Of body type are bodies and what can become one: loose faces, wires, edges, vertices and points, each on its own.
    static bool        IsEntityOfBodyType(ENTITY const* entity);
    static Ko_BodyTag* getBodyFromEntity(ENTITY* entity);      // null: another kind, lost, or the kernel failed
    static VORNDynamicArray<Ko_BodyTag*> getBodiesFromEntity(ENTITY_LIST const& entities);     // in order, without the nulls

    // A point body or its wire: one coedge alone, on an edge without a curve that starts and ends at the same vertex.
    static bool IsAcornBody(ENTITY* entity);

    // Puts the manifold pieces of a non-manifold body in its place. When the option for its kind is off, it stays whole
    // and its faces become single-sided.
    static VORNDynamicArray<Ko_BodyTag*> getManifoldBodies(VORNDynamicArray<Ko_BodyTag*> bodies);
};
