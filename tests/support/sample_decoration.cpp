/*
 * Attaches layers, selection sets, names and colours to models through Ko_AttribTransfer. A layer
 * and a selection set each become a group with the entities as members, while name and colour go
 * on each entity itself.
 */
#include "platform/connector/attrib_transfer.h"
#include "tests/support/sample_bodies.h"

namespace {

QEBGROUP* group_of(std::vector<ENTITY*> const& members, Ko_AttribTransfer::VORNTolmGroupType kind) {
    QEBGROUP* const group = new QEBGROUP;
    Ko_AttribTransfer::setGroupType(group, kind);
    for (ENTITY* member : members) group->add_member(member);
    return group;
}

} // namespace

std::vector<QEBGROUP*> decorate(std::vector<ENTITY*> const& entities, decoration const& with) {
    std::vector<QEBGROUP*> groups;
    // 0 is a layer too; only negative numbers mean none. The layer's group comes before that of
    // the selection set in the result.
    if (with.layer >= 0) {
        groups.push_back(group_of(entities, Ko_AttribTransfer::LayerGroup));
        Ko_AttribTransfer::setID(groups.back(), with.layer);
    }
    if (with.selection_set) {
        groups.push_back(group_of(entities, Ko_AttribTransfer::SelectionSetGroup));
        Ko_AttribTransfer::setLabel(groups.back(), with.selection_set);
    }
    for (ENTITY* entity : entities) {
        if (with.name) Ko_AttribTransfer::setLabel(entity, with.name);
        if (with.colour) Ko_AttribTransfer::setColor(entity, *with.colour, false, false);
    }
    return groups;
}

ENTITY_LIST decorated_samples() {
    ENTITY_LIST entities;
    int layer = 0;
    for (sample_body const& sample : sample_bodies()) {
        BODY* const body = sample.make();
        entities.add(body);
        ++layer;
        // Layers count from 1 and the colours go round in six: layer 1 gets colour 2, layer 6 gets
        // colour 1. The groups join the list beside their body.
        for (QEBGROUP* const group :
             decorate({body}, {.layer = layer, .name = sample.name, .colour = rgb_color(layer % 6 + 1)}))
            entities.add(group);
    }
    return entities;
}
