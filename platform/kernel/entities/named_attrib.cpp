/*
 * Decides what becomes of a generic attribute when its owner is split, merged, transformed or
 * copied, and finds attributes by name. Each reaction tests its own stored number: zero drops the
 * attribute or leaves it behind, any other number lets it go along. Merging also asks the virtual
 * says_the_same, so that an attribute which the other entity already has is not added twice. Both
 * searches run through first_of_name.
 */
#include "platform/kernel/entities/named_attrib.h"

#include <cstring>

#include "platform/kernel/runtime/memory.h"

// Objects at namespace scope are initialised from top to bottom within one file, so this one comes
// before any that the registrations define.
static mmgr_start const start;
REGISTER_ENTITY_CLASS(ATTRIB_GENERIC, ATTRIB, "attrib_generic");
REGISTER_ENTITY_CLASS(ATTRIB_GEN_NAME, ATTRIB_GENERIC, "attrib_gen_name");
REGISTER_ENTITY_CLASS(ATTRIB_GEN_INTEGER, ATTRIB_GEN_NAME, "attrib_gen_integer");
REGISTER_ENTITY_CLASS(ATTRIB_GEN_REAL, ATTRIB_GEN_NAME, "attrib_gen_real");
REGISTER_ENTITY_CLASS(ATTRIB_GEN_STRING, ATTRIB_GEN_NAME, "attrib_gen_string");
REGISTER_ENTITY_CLASS(ATTRIB_GEN_WSTRING, ATTRIB_GEN_NAME, "attrib_gen_wstring");
REGISTER_ENTITY_CLASS(ATTRIB_GEN_VECTOR, ATTRIB_GEN_NAME, "attrib_gen_vector");

ATTRIB_GENERIC::ATTRIB_GENERIC(ENTITY* owner, split_action split, merge_action merge, trans_action trans,
                               copy_action copy)
    : entity_class(owner), m_split(split), m_merge(merge), m_trans(trans), m_copy(copy) {}

int ATTRIB_GENERIC::copyable() const { return m_copy != 0; }

void ATTRIB_GENERIC::split_owner(ENTITY* piece) {
    if (m_split != 0) ATTRIB::split_owner(piece);
}

void ATTRIB_GENERIC::copy_owner(ENTITY* copy) {
    if (m_copy != 0) ATTRIB::copy_owner(copy);
}

void ATTRIB_GENERIC::trans_owner(QEBtransf const&) {
    if (m_trans == 0) lose();
}

void ATTRIB_GENERIC::merge_owner(ENTITY* other, int owner_goes) {
    if (!other || !owner_goes || m_merge == 0) return;
    // The identity is tested again before the cast because says_the_same casts its argument to its
    // own class. After a match this attribute stays with the owner that goes.
    for (ATTRIB* known = find_attrib(other, identity()); known; known = find_next_attrib(known, identity()))
        if (known->identity() == identity() && says_the_same(static_cast<ATTRIB_GENERIC const&>(*known))) return;
    move(other);
}

// Action numbers are not compared: two plain ATTRIB_GENERIC count as equal even if one has split 0
// and the other 1.
bool ATTRIB_GENERIC::says_the_same(ATTRIB_GENERIC const&) const { return true; }

ATTRIB_GEN_NAME::ATTRIB_GEN_NAME(ENTITY* owner, char const* name, split_action split, merge_action merge,
                                 trans_action trans, copy_action copy)
    : entity_class(owner, split, merge, trans, copy) {
    if (name) m_name = name;
}

char const* ATTRIB_GEN_NAME::name() const { return m_name ? m_name->c_str() : nullptr; }

bool ATTRIB_GEN_NAME::says_the_same(ATTRIB_GENERIC const& other) const {
    // A missing name equals only another missing one, not an empty text.
    return m_name == static_cast<ATTRIB_GEN_NAME const&>(other).m_name;
}

static ATTRIB_GEN_NAME* first_of_name(ATTRIB* attribute, char const* name) {
    for (; attribute; attribute = find_next_attrib(attribute, ATTRIB_GEN_NAME_TYPE)) {
        auto* const named = static_cast<ATTRIB_GEN_NAME*>(attribute);
        // Case counts, and a null name matches nothing, not even an attribute without a name.
        if (name && named->name() && std::strcmp(named->name(), name) == 0) return named;
    }
    return nullptr;
}

ATTRIB_GEN_NAME* find_named_attribute(ENTITY const* entity, char const* name) {
    return first_of_name(find_attrib(entity, ATTRIB_GEN_NAME_TYPE), name);
}

ATTRIB_GEN_NAME* find_next_named_attribute(ATTRIB_GEN_NAME const* after) {
    // Starts behind `after`, which would otherwise find itself again.
    return after ? first_of_name(find_next_attrib(after, ATTRIB_GEN_NAME_TYPE), after->name()) : nullptr;
}
