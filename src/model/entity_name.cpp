/*
 * Builds the phrase by which a message names an entity, out of its kernel type name and its name
 * attribute.
 */
#include "model/entity_name.h"

#include "model/named_attributes.h"
#include "platform/framework/base/text.h"
#include "platform/kernel/entities/entity.h"

std::string ko_name_of(ENTITY const* entity) {
    if (!entity) return "An empty entry";
    std::string const kind = entity->type_name();
    VORNString name;
    // An empty name counts as none, so no message shows a bare pair of quotes.
    bool const isNamed = ko_named_value(entity, Ko_AttribName::Name, name) && !name.isEmpty();
    return isNamed ? "The " + kind + " \"" + static_cast<char const*>(VORNStringAsciiCharUtil(name)) + '"'
                   : "A " + kind + " without a name";
}
