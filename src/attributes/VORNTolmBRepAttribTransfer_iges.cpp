// Attributes of the old IGES family become those of today.

#include "attributes/VORNTolmBRepAttribTransfer.h"

#include <cmath>
#include <limits>
#include <string>

#include "attributes/VORNIGESHuskAttrib.h"
#include "model/named_attributes.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// Shows every old attribute of a kind to `convert`. The old ones stay in their chain, which the walks follow; what is
// added joins at its end and is of another kind, so they end. False: the entity has no attributes at all.
template <class Old, class Convert>
bool convertAll(ENTITY* entity, VORNHashList<ATTRIB*>& collected, Convert convert) {
    int const kind = record_of(static_cast<Old const*>(nullptr)).type;
    for (ATTRIB* old = find_attrib(entity, kind); old; old = find_next_attrib(old, kind)) {
        collected.Add(old);
        convert(static_cast<Old const&>(*old));
    }
    return find_attrib(entity);
}

// In a block of its own: one that fails takes nothing else along.
template <class Value>
void add(ENTITY* entity, char const* name, Value value) {
    api_block([&] { check_outcome(api_add_generic_named_attribute(entity, name, value, 1, 1, 1, 2)); });
}

} // namespace

bool VORNTolmBRepAttribTransfer::transferOldIgesHuskAttributesRecursively(BODY* body) {
    if (!body) return false;
    ENTITY_LIST entities;
    entities.add(body);
    api_get_faces(body, entities);
    api_get_edges(body, entities);
    api_get_vertices(body, entities);

    VORNHashList<ATTRIB*> collected;
    for (ENTITY* entity : entities) transferOldIgesHuskAttributes(entity, collected);
    for (ATTRIB* old = nullptr; collected.Next(old);) old->lose();
    return true;
}

bool VORNTolmBRepAttribTransfer::transferOldIgesHuskAttributes(ENTITY* entity, VORNHashList<ATTRIB*>& collected) {
    if (!entity) return false;
    transferOldIgesHuskID(entity, collected);
    transferOldIgesHuskLayers(entity, collected);
    transferOldIgesHuskLabels(entity, collected);
    transferOldIgesHuskColors(entity, collected);
    transferOldIgesHuskLineFonts(entity, collected);
    transferOldIgesHuskLineWeights(entity, collected);
    return true;
}

bool VORNTolmBRepAttribTransfer::transferOldIgesHuskID(ENTITY* entity, VORNHashList<ATTRIB*>& collected) {
    return convertAll<ATTRIB_PRAV_IGES_DE_ENTRY>(entity, collected, [&](ATTRIB_PRAV_IGES_DE_ENTRY const& entry) {
        if (entry.de_number > 0) add(entity, Ko_AttribName::Id, ("DE:" + std::to_string(entry.de_number)).c_str());
    });
}

bool VORNTolmBRepAttribTransfer::transferOldIgesHuskLayers(ENTITY* entity, VORNHashList<ATTRIB*>& collected) {
    return convertAll<ATTRIB_PRAV_IGES_LAYER>(entity, collected, [&](ATTRIB_PRAV_IGES_LAYER const& old) {
        for (int const layer : old.layers())
            if (layer >= 0) add(entity, Ko_AttribName::Layer, layer);
    });
}

bool VORNTolmBRepAttribTransfer::transferOldIgesHuskLabels(ENTITY* entity, VORNHashList<ATTRIB*>& collected) {
    convertAll<ATTRIB_PRAV_IGES_LABEL>(entity, collected, [&](ATTRIB_PRAV_IGES_LABEL const& old) {
        if (*old.label) add(entity, Ko_AttribName::Name, old.label);
    });
    return false;
}

bool VORNTolmBRepAttribTransfer::transferOldIgesHuskColors(ENTITY* entity, VORNHashList<ATTRIB*>& collected) {
    ATTRIB_PRAV_IGES_COLOR const* last = nullptr; // an entity has one colour, and each would replace the one before
    bool const hasAttributes =
        convertAll<ATTRIB_PRAV_IGES_COLOR>(entity, collected, [&](ATTRIB_PRAV_IGES_COLOR const& old) { last = &old; });
    if (last) Ko_AttribTransfer::setColor(entity, {last->rgb[0], last->rgb[1], last->rgb[2]}, false, false);
    return hasAttributes;
}

bool VORNTolmBRepAttribTransfer::transferOldIgesHuskLineFonts(ENTITY* entity, VORNHashList<ATTRIB*>& collected) {
    return convertAll<ATTRIB_PRAV_IGES_LINEFONT>(entity, collected, [&](ATTRIB_PRAV_IGES_LINEFONT const& old) {
        if (old.line_font >= 0) add(entity, Ko_AttribName::LineFont, old.line_font);
    });
}

bool VORNTolmBRepAttribTransfer::transferOldIgesHuskLineWeights(ENTITY* entity, VORNHashList<ATTRIB*>& collected) {
    return convertAll<ATTRIB_PRAV_IGES_LINEWEIGHT>(entity, collected, [&](ATTRIB_PRAV_IGES_LINEWEIGHT const& old) {
        double const weight = std::trunc(old.line_weight); // no number fails both comparisons
        if (weight >= 0.0 && weight <= std::numeric_limits<int>::max())
            add(entity, Ko_AttribName::LineWeight, static_cast<int>(weight));
    });
}
