#pragma once

class ENTITY;
class ENTITY_LIST;

// Sorts entities into layers, layer filters and all others. Each list keeps what it holds and gets its share behind it,
// in the order given; an entity comes into a list once.
class VORNTolmLayerUtil {
public:
    static void SeperateLayersAndLayerFilters(ENTITY_LIST const& entities, ENTITY_LIST& others, ENTITY_LIST& layers,
                                              ENTITY_LIST& filters);
    static void SeperateLayersAndLayerFilters(ENTITY** entities, int count, ENTITY_LIST& others, ENTITY_LIST& layers,
                                              ENTITY_LIST& filters);                // null entries are skipped
};
