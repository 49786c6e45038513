/*
 * Reads typed values from named attributes into the caller's variable. The ko_named_value
 * overloads look the attribute up by name, and read lets its run-time type decide whether the
 * value is taken.
 */
#include "model/named_attributes.h"

#include "platform/framework/base/text.h"
#include "platform/kernel/entities/named_attrib.h"

namespace {

// A null attribute fails the cast just as a wrong kind does, so lookups that find nothing need no
// check.
template <class Attribute, class Value>
bool read(ATTRIB_GEN_NAME const* found, Value& value) {
    auto const* const attribute = dynamic_cast<Attribute const*>(found);
    if (attribute) value = attribute->value();
    return attribute;
}

} // namespace

bool ko_attribute_text(ATTRIB_GEN_NAME const* attribute, VORNString& text) {
    return read<ATTRIB_GEN_STRING>(attribute, text) || read<ATTRIB_GEN_WSTRING>(attribute, text);
}

bool ko_named_value(ENTITY const* entity, char const* name, int& value) {
    return read<ATTRIB_GEN_INTEGER>(find_named_attribute(entity, name), value);
}

bool ko_named_value(ENTITY const* entity, char const* name, double& value) {
    return read<ATTRIB_GEN_REAL>(find_named_attribute(entity, name), value);
}

bool ko_named_value(ENTITY const* entity, char const* name, VORNString& text) {
    return ko_attribute_text(find_named_attribute(entity, name), text);
}
