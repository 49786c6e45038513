/*
 * Gives exporters bodies to walk. An entity that is a body passes through as it is, and a loose
 * one is wrapped in a new body by makeBodyOf, whose kernel errors end in a null at
 * getBodyFromEntity. A separate step, getManifoldBodies, then replaces or adjusts bodies that are
 * not manifold, as the options say.
 */
#include "model/ko_bodyprocessor.h"

#include "foundation/options.h"
#include "model/VORNKOBodyCache.h"
#include "model/ko_bodytag.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// A failed outcome raises here, as in wireOf; both count on running inside the api_block of
// getBodyFromEntity.
BODY* sheetOf(FACE* face) {
    BODY* body = nullptr;
    check_outcome(api_mk_by_faces(nullptr, 1, &face, body));
    return body;
}

BODY* wireOf(EDGE* edge) {
    BODY* body = nullptr;
    check_outcome(api_make_ewire(1, &edge, body));
    return body;
}

BODY* bodyOfWire(WIRE* wire) {
    detail::detach(wire); // else its old body would go on listing it
    return new BODY(wire);
}

BODY* pointAt(VERTEX* vertex) { return wireOf(new EDGE(vertex, vertex, nullptr, 0, 9)); }

// Raises when the kernel can't make one; null for an entity that is not of body type.
BODY* makeBodyOf(ENTITY* entity) {
    if (is_FACE(entity)) return sheetOf(static_cast<FACE*>(entity));
    if (is_WIRE(entity)) return bodyOfWire(static_cast<WIRE*>(entity));
    if (is_EDGE(entity)) return wireOf(static_cast<EDGE*>(entity));
    if (is_VERTEX(entity)) return pointAt(static_cast<VERTEX*>(entity));
    // A bare point has no topology, so a new vertex is made to carry it and then goes the way of
    // any other vertex.
    if (is_APOINT(entity)) return pointAt(new VERTEX(static_cast<APOINT*>(entity)));
    return nullptr;
}

} // namespace

// Has to name the same kinds as makeBodyOf, and BODY besides. A kind added to only one of them
// would be announced and not converted, or the reverse.
bool Ko_BodyProcessor::IsEntityOfBodyType(ENTITY const* entity) {
    return is_BODY(entity) || is_FACE(entity) || is_WIRE(entity) || is_EDGE(entity) || is_VERTEX(entity) ||
           is_APOINT(entity);
}

Ko_BodyTag* Ko_BodyProcessor::getBodyFromEntity(ENTITY* entity) {
    if (!entity || entity->dead()) return nullptr;
    if (is_BODY(entity)) return Ko_BodyTag::of(static_cast<BODY*>(entity));
    // Stays null when makeBodyOf knows no body for the kind. The block still succeeds then, and
    // the null is passed on as the answer.
    BODY* body = nullptr;
    outcome const result = api_block([&] { body = makeBodyOf(entity); });
    return result.ok() ? Ko_BodyTag::of(body) : nullptr;
}

VORNDynamicArray<Ko_BodyTag*> Ko_BodyProcessor::getBodiesFromEntity(ENTITY_LIST const& entities) {
    VORNDynamicArray<Ko_BodyTag*> bodies;
    for (ENTITY* const entity : entities)
        if (Ko_BodyTag* const body = getBodyFromEntity(entity)) bodies.add(body);
    return bodies;
}

bool Ko_BodyProcessor::IsAcornBody(ENTITY* entity) { return hasPoint(entity); }

VORNDynamicArray<Ko_BodyTag*> Ko_BodyProcessor::getManifoldBodies(VORNDynamicArray<Ko_BodyTag*> bodies) {
    // Only a body with one kind of fault asks an option. NonManifoldBoth matches neither test and
    // is cut apart whatever the two options say.
    auto const isCutApart = [](int manifoldClass) {
        if (manifoldClass == Ko_BodyTag::NonManifoldEdges) return optionValue(Ko_OptionDoc::UnstitchNMEdge);
        if (manifoldClass == Ko_BodyTag::NonManifoldVertices) return optionValue(Ko_OptionDoc::UnstitchNMVertex);
        return true;
    };
    // The order of the input is kept: from A, B, C, with B cut into two pieces, come A, the two
    // pieces, C.
    VORNDynamicArray<Ko_BodyTag*> manifold;
    for (Ko_BodyTag* const body : bodies) {
        if (!body) continue; // a document keeps the places of removed bodies
        // This is no yes or no, in spite of the method's name: NonManifoldEdges is 0 and Manifold
        // is 3, so compare it with the enum.
        int const manifoldClass = body->isNonManifold();
        if (manifoldClass == Ko_BodyTag::Manifold)
            manifold.add(body);
        else if (isCutApart(manifoldClass))
            for (Ko_BodyTag* const piece : body->unstitchNonManifold()) manifold.add(piece);
        else {
            body->makeSingleSided();
            manifold.add(body);
        }
    }
    return manifold;
}
