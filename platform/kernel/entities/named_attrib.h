/*
 * Declares attributes that carry a name, a value and four numbers saying how they react to changes
 * of their owner. ATTRIB_GENERIC holds the numbers, ATTRIB_GEN_NAME adds the name, and the
 * template named_value adds a value of one type, from which the concrete classes at the end are
 * made. On a merge each level adds its part to says_the_same: first the name, then the value. The
 * fields() functions list what each level keeps, under the names it is known by.
 */
#pragma once

#include <optional>
#include <string>
#include <type_traits>
#include <tuple>

#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/transform.h"
#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/entity_class.h"
#include "platform/kernel/entities/attrib.h"

#pragma GCC visibility push(default)

using split_action = int;                                   // 0: the attribute is dropped; any other number: it is carried along
using merge_action = int;
using trans_action = int;
using copy_action  = int;

// Attributes that anybody may hang on an entity under a name of his own. A constructor always adds, also beside one of the
// same name; the first of a name is the one that a search finds.
ENTITY_CLASS(ATTRIB_GENERIC);
class ATTRIB_GENERIC : public entity_class<ATTRIB_GENERIC, ATTRIB> {
public:
    // copyable and copy_owner only ask whether the copy number is zero, so the default 2 acts here
    // as 1 would.
    explicit ATTRIB_GENERIC(ENTITY* owner = nullptr, split_action = 1, merge_action = 1, trans_action = 1, copy_action = 2);
    int  copyable() const override;
    void split_owner(ENTITY* piece) override;
    void merge_owner(ENTITY* other, int owner_goes) override;
    void copy_owner(ENTITY* copy) override;
    void trans_owner(QEBtransf const&) override;

    static constexpr auto fields()
    {
        return std::tuple(value_field("split", &ATTRIB_GENERIC::m_split), value_field("merge", &ATTRIB_GENERIC::m_merge),
                          value_field("trans", &ATTRIB_GENERIC::m_trans), value_field("copy", &ATTRIB_GENERIC::m_copy));
    }
protected:
    // An override may cast `other` to its own class, because merge_owner asks only after both
    // identities agree.
    virtual bool says_the_same(ATTRIB_GENERIC const& other) const;              // asked when entities merge
private:
    split_action m_split;
    merge_action m_merge;
    trans_action m_trans;
    copy_action  m_copy;
};

ENTITY_CLASS(ATTRIB_GEN_NAME);
class ATTRIB_GEN_NAME : public entity_class<ATTRIB_GEN_NAME, ATTRIB_GENERIC> {
public:
    explicit ATTRIB_GEN_NAME(ENTITY* owner = nullptr, char const* name = nullptr,
                             split_action = 1, merge_action = 1, trans_action = 1, copy_action = 2);
    // The pointer leads into m_name and lasts no longer than the attribute.
    char const* name() const;                               // null: none
    static constexpr auto fields() { return std::tuple(value_field("name", &ATTRIB_GEN_NAME::m_name)); }
protected:
    bool says_the_same(ATTRIB_GENERIC const& other) const override;
private:
    // Without a value when the constructor got a null name; a name of "" is kept as an empty text,
    // and name() then returns "" and not null.
    std::optional<std::string> m_name;
};

// Self is the concrete class, Stored the type of the member, and Given the type that callers pass
// and receive. They differ for texts: a std::string is kept, a char const* is handed in and out.
template <class Self, class Stored, class Given = Stored>
class named_value : public entity_class<Self, ATTRIB_GEN_NAME> {
public:
    // For the text classes the default value is a null pointer, which stored turns into an empty
    // text.
    explicit named_value(ENTITY* owner = nullptr, char const* name = nullptr, Given value = {},
                         split_action = 1, merge_action = 1, trans_action = 1, copy_action = 2);
    // For texts this is a pointer into m_value; set_value or the end of the attribute makes it
    // invalid.
    Given value() const;
    void  set_value(Given value);                           // texts are copied; a null one is empty
    static constexpr auto fields() { return std::tuple(value_field("value", &named_value::m_value)); }
protected:
    bool says_the_same(ATTRIB_GENERIC const& other) const override;
private:
    // Static, since the constructor calls it while m_value does not exist yet.
    static Stored stored(Given value);
    Stored m_value;
};

template <class Self, class Stored, class Given>
named_value<Self, Stored, Given>::named_value(ENTITY* owner, char const* name, Given value, split_action split, merge_action merge,
                                              trans_action trans, copy_action copy)
    : entity_class<Self, ATTRIB_GEN_NAME>(owner, name, split, merge, trans, copy), m_value(stored(value)) {}

template <class Self, class Stored, class Given>
Stored named_value<Self, Stored, Given>::stored(Given value)
{
    // A standard string must not be built from a null pointer, hence the test.
    if constexpr (std::is_pointer_v<Given>) return value ? Stored(value) : Stored();
    else return value;
}

template <class Self, class Stored, class Given>
Given named_value<Self, Stored, Given>::value() const
{
    if constexpr (std::is_pointer_v<Given>) return m_value.c_str();
    else return m_value;
}

template <class Self, class Stored, class Given>
void named_value<Self, Stored, Given>::set_value(Given value)
{
    // Has to precede the assignment, while the attribute still holds its old value.
    this->before_change();
    m_value = stored(value);
}

template <class Self, class Stored, class Given>
bool named_value<Self, Stored, Given>::says_the_same(ATTRIB_GENERIC const& other) const
{
    // Values are compared by the text a record would show. Two NaNs thus agree, both being "nan",
    // though == would call them different, while 0.0 and -0.0 differ. It also needs no == from
    // Stored, only that write_value can write it.
    auto const as_written = [](named_value const& attribute) {
        return detail::text_of_items([](void const* value) { write_value(*static_cast<Stored const*>(value)); }, &attribute.m_value);
    };
    return ATTRIB_GEN_NAME::says_the_same(other) && as_written(*this) == as_written(static_cast<named_value const&>(other));
}

ENTITY_CLASS(ATTRIB_GEN_INTEGER);
ENTITY_CLASS(ATTRIB_GEN_REAL);
ENTITY_CLASS(ATTRIB_GEN_STRING);
ENTITY_CLASS(ATTRIB_GEN_WSTRING);
ENTITY_CLASS(ATTRIB_GEN_VECTOR);
// The inherited constructors take owner, name, value and the four numbers, with the same defaults.
class ATTRIB_GEN_INTEGER : public named_value<ATTRIB_GEN_INTEGER, int>                          { using named_value::named_value; };
class ATTRIB_GEN_REAL    : public named_value<ATTRIB_GEN_REAL, double>                          { using named_value::named_value; };
class ATTRIB_GEN_STRING  : public named_value<ATTRIB_GEN_STRING, std::string, char const*>      { using named_value::named_value; };
class ATTRIB_GEN_WSTRING : public named_value<ATTRIB_GEN_WSTRING, std::wstring, wchar_t const*> { using named_value::named_value; };
class ATTRIB_GEN_VECTOR  : public named_value<ATTRIB_GEN_VECTOR, QEBvector>                     { using named_value::named_value; };

ATTRIB_GEN_NAME* find_named_attribute(ENTITY const* entity, char const* name);
// Null when `after` is null, has no name, or is the last of its name.
ATTRIB_GEN_NAME* find_next_named_attribute(ATTRIB_GEN_NAME const* after);                       // the next of that name

#pragma GCC visibility pop
