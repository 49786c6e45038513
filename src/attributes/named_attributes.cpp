/*
 * Reads the kernel's generic named attributes as plain values. The overloads look an attribute up
 * by entity and name and write the output only if its type fits; text goes through
 * ko_attribute_text, which takes narrow and wide strings alike.
 */
#include "attributes/named_attributes.h"

#include "platform/framework/base/text.h"
#include "platform/kernel/entities/named_attrib.h"

bool ko_attribute_text(ATTRIB_GEN_NAME const* attribute, VORNString& text) {
    if (is_ATTRIB_GEN_STRING(attribute))
        text = static_cast<ATTRIB_GEN_STRING const*>(attribute)->value();
    else if (is_ATTRIB_GEN_WSTRING(attribute))
        text = static_cast<ATTRIB_GEN_WSTRING const*>(attribute)->value();
    else
        return false;
    return true;
}

bool ko_named_value(ENTITY const* entity, char const* name, int& value) {
    ATTRIB_GEN_NAME const* const found = find_named_attribute(entity, name);
    // Numbers are not converted: a real attribute makes this return false and leaves value
    // unchanged.
    if (!is_ATTRIB_GEN_INTEGER(found)) return false;
    value = static_cast<ATTRIB_GEN_INTEGER const*>(found)->value();
    return true;
}

bool ko_named_value(ENTITY const* entity, char const* name, double& value) {
    ATTRIB_GEN_NAME const* const found = find_named_attribute(entity, name);
    if (!is_ATTRIB_GEN_REAL(found)) return false;
    value = static_cast<ATTRIB_GEN_REAL const*>(found)->value();
    return true;
}

bool ko_named_value(ENTITY const* entity, char const* name, VORNString& text) {
    return ko_attribute_text(find_named_attribute(entity, name), text);
}
