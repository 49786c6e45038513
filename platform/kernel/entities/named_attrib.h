#pragma once

#include <string>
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

ENTITY_CLASS(ATTRIB_GENERIC);
class ATTRIB_GENERIC : public entity_class<ATTRIB_GENERIC, ATTRIB> {
public:
    explicit ATTRIB_GENERIC(ENTITY* owner = nullptr, split_action = 1, merge_action = 1, trans_action = 1, copy_action = 2);
    int  copyable() const override;
    void split_owner(ENTITY* piece) override;
    void merge_owner(ENTITY* other, int owner_goes) override;
    void copy_owner(ENTITY* copy) override;
    void trans_owner(QEBtransf const&) override;
};

ENTITY_CLASS(ATTRIB_GEN_NAME);
class ATTRIB_GEN_NAME : public entity_class<ATTRIB_GEN_NAME, ATTRIB_GENERIC> {
public:
    explicit ATTRIB_GEN_NAME(ENTITY* owner = nullptr, char const* name = nullptr,
                             split_action = 1, merge_action = 1, trans_action = 1, copy_action = 2);
    char const* name() const;                               // null: none
};

template <class Self, class Stored, class Given = Stored>
class named_value : public entity_class<Self, ATTRIB_GEN_NAME> {
public:
    explicit named_value(ENTITY* owner = nullptr, char const* name = nullptr, Given value = {},
                         split_action = 1, merge_action = 1, trans_action = 1, copy_action = 2);
    Given value() const;
    void  set_value(Given value);                           // texts are copied; a null one is empty
    static constexpr auto fields() { return std::tuple(value_field("value", &named_value::m_value)); }
private:
    Stored m_value{};
};

ENTITY_CLASS(ATTRIB_GEN_INTEGER);
ENTITY_CLASS(ATTRIB_GEN_REAL);
ENTITY_CLASS(ATTRIB_GEN_STRING);
ENTITY_CLASS(ATTRIB_GEN_WSTRING);
ENTITY_CLASS(ATTRIB_GEN_VECTOR);
class ATTRIB_GEN_INTEGER : public named_value<ATTRIB_GEN_INTEGER, int>                          { using named_value::named_value; };
class ATTRIB_GEN_REAL    : public named_value<ATTRIB_GEN_REAL, double>                          { using named_value::named_value; };
class ATTRIB_GEN_STRING  : public named_value<ATTRIB_GEN_STRING, std::string, char const*>      { using named_value::named_value; };
class ATTRIB_GEN_WSTRING : public named_value<ATTRIB_GEN_WSTRING, std::wstring, wchar_t const*> { using named_value::named_value; };
class ATTRIB_GEN_VECTOR  : public named_value<ATTRIB_GEN_VECTOR, QEBvector>                     { using named_value::named_value; };

ATTRIB_GEN_NAME* find_named_attribute(ENTITY const* entity, char const* name);
ATTRIB_GEN_NAME* find_next_named_attribute(ATTRIB_GEN_NAME const* after);                       // the next of that name

#pragma GCC visibility pop
