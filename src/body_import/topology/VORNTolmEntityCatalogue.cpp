#include "body_import/topology/VORNTolmEntityCatalogue.h"

#include "platform/kernel/entities/edge.h"
#include "platform/kernel/modelling/editing.h"

bool isLoose(ENTITY* entity) {
    ENTITY* const owner = entity->owner();
    if (!owner || owner->dead()) return true;
    return is_COEDGE(owner) && isLoose(owner); // an edge of a wire has its coedge before that has a wire
}

void deleteIfLoose(ENTITY* entity) {
    if (!entity->dead() && isLoose(entity)) api_del_entity(entity);
}
