/*
 * Sorts entities into three lists by asking two questions of each, and what answers to neither
 * goes to the others. The array form first gathers its entries into a list, then hands that on.
 */
#include "model/VORNTolmLayerUtil.h"

#include "platform/connector/attrib_transfer.h"
#include "platform/kernel/entities/entity_list.h"

void VORNTolmLayerUtil::SeperateLayersAndLayerFilters(ENTITY_LIST const& entities, ENTITY_LIST& others,
                                                      ENTITY_LIST& layers, ENTITY_LIST& filters) {
    for (ENTITY* const entity : entities) {
        // The layer test takes precedence, so an entity never lands in two lists.
        bool const isLayer = Ko_AttribTransfer::isLayer(entity);
        (isLayer ? layers : Ko_AttribTransfer::isLayerFilter(entity) ? filters : others).add(entity);
    }
}

void VORNTolmLayerUtil::SeperateLayersAndLayerFilters(ENTITY** entities, int count, ENTITY_LIST& others,
                                                      ENTITY_LIST& layers, ENTITY_LIST& filters) {
    ENTITY_LIST present;
    // A null array counts as empty, whatever the count says.
    for (int i = 0; entities && i < count; ++i) present.add(entities[i]);
    SeperateLayersAndLayerFilters(present, others, layers, filters);
}
