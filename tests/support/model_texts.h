#pragma once

#include <string>

#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/model_file.h"

// A model's text, to compare with what another conversion made. Edges are numbered through the process, and their numbers
// are left out.
inline std::string textWithoutNumbers(ENTITY_LIST const& entities) {
    std::string text = model_text(entities);
    std::string const name = "\"ATTRIB_XTOLM_ID\"";
    for (std::size_t at = 0; (at = text.find(name, at)) != std::string::npos;) text.erase(at, text.find('\n', at) - at);
    return text;
}
