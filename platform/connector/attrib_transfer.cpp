/*
 * Reads and writes facts about kernel entities as attributes attached to them, and brings such
 * facts over from a source entity through an exporter. Setters of named facts end in put, which
 * runs inside change, where a null or dead entity or a kernel error becomes false. Getters go
 * through read_number, read_text or kinds_of, and leave the output alone when nothing fits. Label,
 * layer, visibility and the transferred numbers first ask name_of which of two names the entity
 * uses, so that reading and writing meet at the same attribute. Colours skip the named attributes
 * and use ATTRIB_RGB.
 */
#include "platform/connector/attrib_transfer.h"

#include <algorithm>
#include <string>

#include "platform/kernel/entities/collection.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/memory.h"

// Static objects of one file are constructed in the order of their definitions, so this one exists
// before any that the registration below defines.
static mmgr_start const start;
REGISTER_ENTITY_CLASS(VORN_SOURCE_OBJECT_ATTRIB, ATTRIB_GEN_NAME, "vorn_source_object_attrib");

VORN_SOURCE_OBJECT_ATTRIB::VORN_SOURCE_OBJECT_ATTRIB(ENTITY* owner, char const* name, void* value, split_action split,
                                                     merge_action merge, trans_action transform, copy_action copy)
    : entity_class(owner, name, split, merge, transform, copy), value_(value) {}

void* VORN_SOURCE_OBJECT_ATTRIB::value() const { return value_; }

// The base class copies its own part first. The pointer is then taken over as it is, without going
// through the pointer map, so original and copy lead to the same source object. Nothing here
// deletes that object: the attribute does not own it.
void VORN_SOURCE_OBJECT_ATTRIB::copy_common(ENTITY_LIST& list, VORN_SOURCE_OBJECT_ATTRIB const* from,
                                            pointer_map* copies, int askedFor, SCAN_TYPE scan) {
    entity_class::copy_common(list, from, copies, askedFor, scan);
    value_ = from->value_;
}

// The cast needs other to be of this class too, and is reached only after the base class has
// answered true. Values are compared as addresses, not by what they point to.
bool VORN_SOURCE_OBJECT_ATTRIB::says_the_same(ATTRIB_GENERIC const& other) const {
    return entity_class::says_the_same(other) && value_ == static_cast<VORN_SOURCE_OBJECT_ATTRIB const&>(other).value_;
}

namespace {

// These strings are what saved models carry, so changing one makes values stored under the old
// name unfindable. They are used as they stand; only facts that go through name_of have a second
// spelling.
constexpr char const *groupKind = "QEBATTRIB_GROUP_TYPE", *current = "QEBATTRIB_CURRENT",
                     *filterType = "QEBATTRIB_LAYER_FILTER_TYPE", *noteValue = "QEBATTRIB_NOTE_VALUE",
                     *noteValueType = "QEBATTRIB_NOTE_VALUE_TYPE", *blendSurface = "QEBATTRIB_BLEND_SURFACE",
                     *identity = "ATTRIB_XTOLM_ID", *persistentId = "ATTRIB_XTOLM_PID",
                     *persistentName = "ATTRIB_XTOLM_PNAME";

// SetIntegerAttrib and SetStringAttrib fill this by position, as {split, merge, transform, copy}.
// Reordering the fields would mix up their values or stop them from compiling.
struct Actions {
    split_action split = 2;
    merge_action merge = 1;
    trans_action transform = 1;
    copy_action copy = 2;
};

// Models of other software name some facts "VORN_..." instead of "ATTRIB_XTOLM_...", and readers look for these first.
std::string name_of(ENTITY* entity, char const* fact) {
    // For the fact "NAME", an entity that holds VORN_NAME gives "VORN_NAME", and any other gives
    // "ATTRIB_XTOLM_NAME", a null one included. Setters ask as well, so they update the attribute
    // that a reader would find first instead of adding one that it hides.
    std::string const general = std::string("VORN_") + fact;
    return Ko_AttribTransfer::IsAttribPresent(entity, general.c_str()) ? general : std::string("ATTRIB_XTOLM_") + fact;
}

// With replace, an attribute of the same name and class keeps its object and its own actions, and
// only its value changes. One of the same name but another class is lost first, so a number can
// take the place of a text. The actions passed in count only for a new attribute, which is handed
// to its owner on construction and therefore not kept here.
template <class Attribute, class Value>
void put(ENTITY* entity, char const* name, Value value, bool replace, Actions const& actions) {
    ATTRIB_GEN_NAME* const present = replace ? find_named_attribute(entity, name) : nullptr;
    if (auto* const same = dynamic_cast<Attribute*>(present)) return same->set_value(value);
    if (present) present->lose();
    new Attribute(entity, name, value, actions.split, actions.merge, actions.transform, actions.copy);
}

// A dead entity holds no attributes any more.
template <class Work>
bool change(ENTITY const* entity, Work work) {
    // The order matters: null is ruled out before dead() is called, and the work starts only on a
    // living entity. Kernel errors raised by the work end in the trap and come out as false, so
    // callers need no handling of their own.
    return entity && !entity->dead() && error_trap(work).ok();
}

template <class Attribute, class Value>
bool write(ENTITY* entity, char const* name, Value value, bool replace = true, Actions const& actions = {}) {
    return change(entity, [&] { put<Attribute>(entity, name, value, replace, actions); });
}

bool write_number(ENTITY* entity, char const* name, int value) {
    return write<ATTRIB_GEN_INTEGER>(entity, name, value);
}

// Text is stored narrow unless the attribute to be replaced is wide already, or the caller allows
// wide and some byte lies above 127. So "Bolt" stays an ATTRIB_GEN_STRING even with wide set, as
// its largest byte is 116.
bool write_text(ENTITY* entity, char const* name, VORNString const& text, bool replace = true,
                Actions const& actions = {}, bool wide = false) {
    if (!entity) return false;
    // This object has to live to the end of the function: both the view and the pointer given to
    // write refer to its characters.
    VORNStringAsciiCharUtil const narrow(text);
    std::string_view const bytes(narrow);
    // Plain char may be signed. The byte 0xE9 would then be -23 and fail the test, while as
    // unsigned char it is 233 and passes.
    bool const foreign = std::ranges::any_of(bytes, [](char c) { return static_cast<unsigned char>(c) > 127; });
    // Writing narrow text over a wide attribute would make put lose it and build another with the
    // actions given here. Staying wide keeps the attribute and the actions it has.
    bool const wasWide = replace && dynamic_cast<ATTRIB_GEN_WSTRING*>(find_named_attribute(entity, name));
    if (wasWide || (wide && foreign)) return write<ATTRIB_GEN_WSTRING>(entity, name, text.wide(), replace, actions);
    return write<ATTRIB_GEN_STRING>(entity, name, static_cast<char const*>(narrow), replace, actions);
}

// An attribute of the right name but another class counts as not found, and value stays as it was.
// The text form of getID relies on this to try the text next.
bool read_number(ENTITY* entity, char const* name, int& value) {
    auto const* const found = entity ? dynamic_cast<ATTRIB_GEN_INTEGER*>(find_named_attribute(entity, name)) : nullptr;
    if (found) value = found->value();
    return found;
}

// Accepts both classes that write_text can produce, so callers need not know which one was chosen.
bool read_text(ENTITY* entity, char const* name, VORNString& text) {
    ATTRIB_GEN_NAME* const found = entity ? find_named_attribute(entity, name) : nullptr;
    if (auto const* const narrow = dynamic_cast<ATTRIB_GEN_STRING*>(found))
        text = VORNString(narrow->value());
    else if (auto const* const wide = dynamic_cast<ATTRIB_GEN_WSTRING*>(found))
        text = VORNString(wide->value());
    else
        return false;
    return true;
}

// The group kinds of an entity, each in an attribute of its own.
std::vector<int> kinds_of(ENTITY* entity) {
    // One name may occur several times on an entity, so the search goes on from each hit.
    // Attributes of that name that hold no integer are passed over. A null entity gives an empty
    // list.
    std::vector<int> kinds;
    ATTRIB_GEN_NAME* found = entity ? find_named_attribute(entity, groupKind) : nullptr;
    for (; found; found = find_next_named_attribute(found))
        if (auto const* const kind = dynamic_cast<ATTRIB_GEN_INTEGER*>(found)) kinds.push_back(kind->value());
    return kinds;
}

// The result and the flag answer different questions. With kinds {0, 2}, asking for 2 returns true
// with the flag true, and asking for 1 returns true with the flag false. Without any kind the
// result is false and the flag is not touched.
bool is_group_of(ENTITY* entity, Ko_AttribTransfer::VORNTolmGroupType kind, bool& flag) {
    std::vector<int> const kinds = kinds_of(entity);
    if (kinds.empty()) return false;
    flag = std::ranges::find(kinds, kind) != kinds.end();
    return true;
}

// Joins both answers, so an entity without a kind and one of other kinds give the same false.
bool is_group_of(ENTITY* entity, Ko_AttribTransfer::VORNTolmGroupType kind) {
    bool flag = false;
    return is_group_of(entity, kind, flag) && flag;
}

// Each round searches from the start again, because the attribute just found is gone after lose().
// The loop ends only because a lost attribute is no longer found on the entity.
void lose_all(ENTITY* entity, int family, int type) {
    while (ATTRIB* const found = find_attrib(entity, family, type)) found->lose();
}

} // namespace

bool Ko_AttribTransfer::setGroupType(ENTITY* group, VORNTolmGroupType const& type) {
    // Removal and writing share one trap, so an error in either gives false. The loop takes away
    // every attribute of this name, whatever its class, which is why put is then told not to look
    // for one to replace.
    return change(group, [&] {
        while (ATTRIB_GEN_NAME* const kind = find_named_attribute(group, groupKind)) kind->lose();
        put<ATTRIB_GEN_INTEGER>(group, groupKind, static_cast<int>(type), false, {});
    });
}

bool Ko_AttribTransfer::addGroupType(ENTITY* group, VORNTolmGroupType const& type) {
    // A kind that is already there is not added twice. The write below passes false for replace,
    // since replacing would overwrite a kind the group already has.
    if (is_group_of(group, type)) return true;
    return write<ATTRIB_GEN_INTEGER>(group, groupKind, static_cast<int>(type), false);
}

bool Ko_AttribTransfer::getGroupType(ENTITY* group, VORNTolmGroupType& type) {
    std::vector<int> const kinds = kinds_of(group);
    if (!kinds.empty()) type = static_cast<VORNTolmGroupType>(kinds.front());
    return !kinds.empty();
}

bool Ko_AttribTransfer::isLayer(ENTITY* entity, bool& flag) { return is_group_of(entity, LayerGroup, flag); }
bool Ko_AttribTransfer::isLayerFilter(ENTITY* entity, bool& flag) {
    return is_group_of(entity, LayerFilterGroup, flag);
}
bool Ko_AttribTransfer::isSelectionSet(ENTITY* entity, bool& flag) {
    return is_group_of(entity, SelectionSetGroup, flag);
}
bool Ko_AttribTransfer::isLayer(ENTITY* entity) { return is_group_of(entity, LayerGroup); }
bool Ko_AttribTransfer::isLayerFilter(ENTITY* entity) { return is_group_of(entity, LayerFilterGroup); }
bool Ko_AttribTransfer::isSelectionSet(ENTITY* entity) { return is_group_of(entity, SelectionSetGroup); }
bool Ko_AttribTransfer::isQEBCollection(ENTITY* entity) { return entity && entity->identity() == QEBCOLLECTION_TYPE; }

bool Ko_AttribTransfer::setLabel(ENTITY* entity, VORNString const& label) {
    return write_text(entity, name_of(entity, "NAME").c_str(), label);
}
bool Ko_AttribTransfer::getLabel(ENTITY* entity, VORNString& label) {
    return read_text(entity, name_of(entity, "NAME").c_str(), label);
}

bool Ko_AttribTransfer::setID(ENTITY* entity, int id) { return write_number(entity, identity, id); }
bool Ko_AttribTransfer::getID(ENTITY* entity, int& id) { return read_number(entity, identity, id); }
// An id may be stored as a number or as text. The number is tried first, so 42 comes back as "42";
// a stored text is returned unchanged.
bool Ko_AttribTransfer::getID(ENTITY* entity, VORNString& id) {
    int number = 0;
    if (!read_number(entity, identity, number)) return read_text(entity, identity, id);
    id = VORNString(std::to_string(number).c_str());
    return true;
}

bool Ko_AttribTransfer::setCurrent(ENTITY* entity, bool isCurrent) { return write_number(entity, current, isCurrent); }
// Goes through a local number so that isCurrent changes only after a successful read. Any number
// other than zero counts as true.
bool Ko_AttribTransfer::getCurrent(ENTITY* entity, bool& isCurrent) {
    int stored = 0;
    if (!read_number(entity, current, stored)) return false;
    isCurrent = stored != 0;
    return true;
}

bool Ko_AttribTransfer::setLayerFilterType(ENTITY* entity, int type) { return write_number(entity, filterType, type); }
bool Ko_AttribTransfer::getLayerFilterType(ENTITY* entity, int& type) { return read_number(entity, filterType, type); }

bool Ko_AttribTransfer::setLayer(ENTITY* entity, int number) {
    return write_number(entity, name_of(entity, "LAYER").c_str(), number);
}
bool Ko_AttribTransfer::getLayer(ENTITY* entity, int& number) {
    return read_number(entity, name_of(entity, "LAYER").c_str(), number);
}

bool Ko_AttribTransfer::setShow(ENTITY* entity, int const& visible) {
    return write_number(entity, name_of(entity, "SHOW").c_str(), visible);
}
bool Ko_AttribTransfer::getShow(ENTITY* entity, int& visible) {
    return read_number(entity, name_of(entity, "SHOW").c_str(), visible);
}

bool Ko_AttribTransfer::setColor(ENTITY* entity, rgb_color const& color, bool, bool) {
    return change(entity, [&] {
        lose_all(entity, ATTRIB_TSL_TYPE, ATTRIB_COL_TYPE); // readers would take an index colour first
        lose_all(entity, ATTRIB_ST_TYPE, ATTRIB_RGB_TYPE);
        new ATTRIB_RGB(entity, color);
    });
}
bool Ko_AttribTransfer::getColor(ENTITY* entity, rgb_color& color) {
    // Only ATTRIB_RGB is searched for, so an entity with nothing but an index colour gives false.
    // The cast depends on the two type codes having settled the class.
    ATTRIB* const found = entity ? find_attrib(entity, ATTRIB_ST_TYPE, ATTRIB_RGB_TYPE) : nullptr;
    if (found) color = static_cast<ATTRIB_RGB*>(found)->color();
    return found;
}

bool Ko_AttribTransfer::SetValue(ENTITY* note, VORNString const& value) { return write_text(note, noteValue, value); }
bool Ko_AttribTransfer::GetValue(ENTITY* note, VORNString& value) { return read_text(note, noteValue, value); }
bool Ko_AttribTransfer::SetValueType(ENTITY* note, int const& type) { return write_number(note, noteValueType, type); }
bool Ko_AttribTransfer::GetValueType(ENTITY* note, int& type) { return read_number(note, noteValueType, type); }

bool Ko_AttribTransfer::setBlendSurfaceAttrib(ENTITY* face) { return write_number(face, blendSurface, 1); }
bool Ko_AttribTransfer::getBlendSurfaceAttrib(ENTITY* face) {
    int flag = 0;
    // A missing attribute and a stored 0 both read as false.
    return read_number(face, blendSurface, flag) && flag != 0;
}

bool Ko_AttribTransfer::setSurfUnBoundness(ENTITY* face) {
    return write_number(face, "QEBATTRIB_UNBOUNDED_SURFACE", 1);
}
bool Ko_AttribTransfer::SetCurveUnboundness(ENTITY* edge) { return write_number(edge, "QEBATTRIB_UNBOUNDED_CURVE", 1); }

bool Ko_AttribTransfer::IsAttribPresent(ENTITY* entity, char const* name) {
    return entity && find_named_attribute(entity, name);
}

bool Ko_AttribTransfer::SetIntegerAttrib(ENTITY* entity, char const* name, int value, bool replace, split_action split,
                                         merge_action merge, trans_action transform, copy_action copy) {
    return write<ATTRIB_GEN_INTEGER>(entity, name, value, replace, {split, merge, transform, copy});
}

bool Ko_AttribTransfer::SetStringAttrib(ENTITY* entity, char const* name, VORNString const& value, bool replace,
                                        split_action split, merge_action merge, trans_action transform,
                                        copy_action copy, bool wide) {
    return write_text(entity, name, value, replace, {split, merge, transform, copy}, wide);
}

// Each fact is fetched and written on its own, so a failed write does not stop the ones after it.
// A fact the exporter cannot supply is skipped and is no failure: the result is false only for
// unusable arguments or a failed write, and may be true with nothing written.
bool Ko_AttribTransfer::transferAttributes(ENTITY* created, VORNIdentifier const& source,
                                           VORNAttributeExporter* exporter, bool layers) {
    if (!created || !exporter || !source.IsValid()) return false;
    bool written = true;
    // Collects into written with &=, which still performs the write after an earlier one has
    // failed.
    auto const number = [&](char const* fact, int value) {
        written &= write_number(created, name_of(created, fact).c_str(), value);
    };

    VORNString name;
    double rgba[4] = {}, thickness = 0.0;
    bool visible = true, pickable = true;
    int lineType = 0, lineWeight = 0, layer = -1;
    VORN_Attribute_Line_Font font{};
    VORN_Attribute_Line_Cap caps[4] = {};
    VORN_Attribute_Line_Join join{};
    if (exporter->GetName(source, name) == VORN_S_OK && !name.isEmpty()) written &= setLabel(created, name);
    // The exporter fills four components, but only the first three go into the colour.
    if (exporter->GetColor(source, rgba) == VORN_S_OK)
        written &= setColor(created, {rgba[0], rgba[1], rgba[2]}, true, true);
    // Only hidden entities are marked. A visible one gets no attribute from here, so getShow may
    // give false for it instead of yielding 1.
    if (exporter->GetShow(source, visible) == VORN_S_OK && !visible) written &= setShow(created, false);
    if (exporter->GetPick(source, pickable) == VORN_S_OK) number("PICK", pickable);
    if (exporter->GetThickness(source, thickness) == VORN_S_OK) {
        written &= write<ATTRIB_GEN_REAL>(created, name_of(created, "THICKNESS").c_str(), thickness);
    }
    if (exporter->GetLineType(source, lineType) == VORN_S_OK) number("LINETYPE", lineType);
    // The caps and the join are fetched because the call demands them, and are then dropped. A
    // font of 0 or less is not stored.
    if (exporter->GetLineStyle(source, font, caps[0], caps[1], join, caps[2], caps[3]) == VORN_S_OK && font > 0) {
        number("LINEFONT", font);
    }
    if (exporter->GetLineWeight(source, lineWeight) == VORN_S_OK) number("LINEWEIGHT", lineWeight);
    // The cheap tests come first, so the exporter is not asked about layers that would go unused.
    // Layer 0 is stored, while a negative number such as the initial -1 is not.
    if (layers && !is_EDGE(created) && exporter->GetLayer(source, layer) == VORN_S_OK && layer >= 0) {
        written &= setLayer(created, layer);
    }
    return written;
}

bool Ko_AttribTransfer::transferPIDAttribute(ENTITY* created, VORNIdentifier const& source,
                                             VORNAttributeExporter* exporter) {
    unsigned long id = 0;
    if (!created || !exporter || !source.IsValid() || !(exporter->GetPID(source, id) == VORN_S_OK)) return false;
    // Text holds the whole range of unsigned long. An id of 3000000000 would not fit the 32-bit
    // int of an integer attribute, but is stored here as "3000000000".
    return write_text(created, persistentId, std::to_string(id).c_str());
}

bool Ko_AttribTransfer::transferPNameAttribute(ENTITY* created, VORNIdentifier const& source,
                                               VORNAttributeExporter* exporter) {
    VORNString name;
    if (!created || !exporter || !source.IsValid() || !(exporter->GetPName(source, name) == VORN_S_OK)) return false;
    // An empty name gives false, unlike in transferAttributes, where it is skipped without
    // affecting the result.
    return !name.isEmpty() && write_text(created, persistentName, name);
}

bool Ko_AttribTransfer::transferSurfUnboundedness(ENTITY* created, VORNIdentifier const& source,
                                                  VORNAttributeExporter* exporter) {
    bool unbounded = false;
    if (!created || !exporter || !source.IsValid()) return false;
    // False also covers a surface that is simply bounded, so callers cannot take it as a sign of
    // failure.
    return exporter->GetSurfaceUnboundedness(source, unbounded) == VORN_S_OK && unbounded &&
           setSurfUnBoundness(created);
}
