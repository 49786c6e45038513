#pragma once

#include <string>

#include "platform/connector/attrib_transfer.h"
#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/named_attrib.h"
#include "platform/kernel/modelling/groups.h"

// What a kernel entity bears: name, alias, PID, and a letter L for each layer.
inline std::string marksOf(ENTITY* entity) {
    VORNString name;
    ENTITY_LIST layers;
    api_ct_return_groups(entity, layers);
    std::string marks = Ko_AttribTransfer::getLabel(entity, name) ? "N" : "";
    if (find_named_attribute(entity, "ATTRIB_XTOLM_ALIAS")) marks += 'A';
    if (find_named_attribute(entity, "ATTRIB_XTOLM_PID")) marks += 'P';
    return marks.append(static_cast<std::size_t>(layers.count()), 'L');
}
