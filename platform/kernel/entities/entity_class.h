#pragma once

#include <concepts>
#include <cstdio>
#include <cstring>
#include <memory>
#include <string>
#include <tuple>
#include <type_traits>
#include <vector>

#include "platform/kernel/runtime/printing.h"
#include "platform/kernel/runtime/undo.h"
#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/record.h"

#pragma GCC visibility push(default)

// How persisted entity classes are made. A class names its fields once; saving, restoring, copying, undo, debug print and
// the emptying by lose() run over that list.
//
//     ENTITY_CLASS(KO_PART);                                              // header
//     class KO_PART : public entity_class<KO_PART, ENTITY> {
//     public:
//         BODY* body = nullptr;
//         static constexpr auto fields() { return std::tuple(part_field("body", &KO_PART::body)); }
//     };
//
//     static mmgr_start const start;                                      // source unit
//     REGISTER_ENTITY_CLASS(KO_PART, ENTITY, "ko_part");
//
// A class needs a default constructor that makes an unowned, empty object, and members that copy themselves: undo saves
// states by copying. The unit that makes objects includes the headers of the classes that the fields name.

// Functions that others hang on a class and call by name.
class METHOD_ARGS {
public:
    virtual ~METHOD_ARGS() = default;
    virtual char const* type_name() const = 0;
};
class METHOD_ID {
public:
    METHOD_ID(char const* method, char const* argument_type) : m_method(method), m_argument_type(argument_type) {}
    char const* method() const        { return m_method.c_str(); }
    char const* argument_type() const { return m_argument_type.c_str(); }       // compared as text with METHOD_ARGS::type_name
private:
    std::string m_method, m_argument_type;
};
class METHOD_TABLE {
public:
    using function = int (*)(void* entity, METHOD_ARGS const&);
    constexpr METHOD_TABLE() = default;
    ~METHOD_TABLE();
    METHOD_TABLE(METHOD_TABLE const&) = delete;
    METHOD_TABLE& operator=(METHOD_TABLE const&) = delete;
    int      add(METHOD_ID const&, function);               // 1 new, 0 replaced
    function find(METHOD_ID const&) const;                  // or null
private:
    struct entry;
    entry* m_first = nullptr;
};

// A class in the tree of those that model files may name, for as long as the object lives. List heads need no
// initialisation, so classes register in any order while libraries load.
class restore_def {
public:
    restore_def(restore_def*& siblings, char const* identifier, int& type,
                ENTITY* (*restore)(), restore_def* const* subclasses);
    ~restore_def();                                         // takes the class out again
    restore_def(restore_def const&) = delete;
    restore_def& operator=(restore_def const&) = delete;
private:
    friend class class_search;                              // finds a class by its chain of identifiers
    restore_def*&       m_siblings;
    restore_def*        m_next;
    char const*         m_identifier;
    ENTITY*           (*m_restore)();
    restore_def* const* m_subclasses;
};
extern restore_def* ENTITY_subclasses;

struct class_record { char const* identifier; int const& type; METHOD_TABLE& methods; };

// In the header, before the class.
#define ENTITY_CLASS(NAME)                                                                   \
    class NAME;                                                                              \
    extern int NAME##_TYPE;                                                                  \
    extern restore_def* NAME##_subclasses;                                                   \
    ENTITY* NAME##_restore_data();                                                           \
    int is_##NAME(ENTITY const* entity);                                                     \
    class_record const& record_of(NAME const*)

// In the source unit, after `static mmgr_start const start;`.
#define REGISTER_ENTITY_CLASS(NAME, PARENT, IDENTIFIER)                                      \
    constinit int NAME##_TYPE = 0;                                                           \
    constinit restore_def* NAME##_subclasses = nullptr;                                      \
    static METHOD_TABLE NAME##_METHODS;                                                      \
    class_record const& record_of(NAME const*)                                               \
    {                                                                                        \
        static class_record const record{IDENTIFIER, NAME##_TYPE, NAME##_METHODS};           \
        return record;                                                                       \
    }                                                                                        \
    ENTITY* NAME##_restore_data()                                                            \
    {                                                                                        \
        auto entity = std::make_unique<NAME>();                                              \
        entity->restore_common();                                                            \
        return entity.release();                                                             \
    }                                                                                        \
    int is_##NAME(ENTITY const* entity)                                                      \
    {                                                                                        \
        return entity && entity->identity(NAME::class_level) == NAME##_TYPE;                 \
    }                                                                                        \
    static restore_def NAME##_restore_def(PARENT##_subclasses, IDENTIFIER, NAME##_TYPE,      \
                                          NAME##_restore_data, &NAME##_subclasses)

// The list of fields. A field is a value (whatever record.h can write), a pointer to an entity, or a vector of either.
//
//          | in a file | copied along                   | on the copy                             | after lose()
//    value | written   |                                | equal                                   | stays
//    link  | reference | no                             | the counterpart, null when not copied   | null
//    part  | reference | yes                            | the counterpart                         | null
//    next  | reference | unless its holder was asked for | as link                                 | null
//    used  | reference | yes                            | the counterpart, with one use more      | use given back, null
enum class field_role { value, link, part, next, used };
template <class Owner, class Type>
struct entity_field { char const* label; Type Owner::* member; field_role role; };

template <class O, class T> constexpr entity_field<O, T> value_field(char const* label, T O::* m) { return {label, m, field_role::value}; }
template <class O, class T> constexpr entity_field<O, T> link_field (char const* label, T O::* m) { return {label, m, field_role::link}; }
template <class O, class T> constexpr entity_field<O, T> part_field (char const* label, T O::* m) { return {label, m, field_role::part}; }
template <class O, class T> constexpr entity_field<O, T> next_field (char const* label, T O::* m) { return {label, m, field_role::next}; }
template <class O, class T> constexpr entity_field<O, T> used_field (char const* label, T O::* m) { return {label, m, field_role::used}; }

// Everything that ENTITY asks of a class, from its list of fields. The _common functions do the parent's part first and
// are called on Self: a class whose record or copy is special declares one of them anew and calls entity_class's itself.
template <class Self, class Parent>
class entity_class : public Parent {
public:
    using Parent::Parent;
    static constexpr int class_level = Parent::class_level + 1;
    static constexpr std::tuple<> fields() { return {}; }   // Self declares its own

    ENTITY*     make_copy() const override { return save_state(static_cast<Self const&>(*this)); }
    void        roll_notify(roll_event) override;
    int         identity(int level = 0) const override;
    char const* type_name() const override;
    unsigned    size() const override;
    void        debug_ent(std::FILE*) const override;
    void        save(ENTITY_LIST&) const override;
    void        copy_scan(ENTITY_LIST&, SCAN_TYPE, int) const override;
    ENTITY*     copy_data(ENTITY_LIST&, pointer_map*, int, SCAN_TYPE) const override;
    void        fix_pointers(ENTITY** array, SCAN_TYPE) override;
    int         call_method(METHOD_ID const&, METHOD_ARGS const&) override;
    int         lookup(int add) const override;

    void save_common(ENTITY_LIST&) const;
    void restore_common();
    void copy_common(ENTITY_LIST&, Self const* from, pointer_map*, int, SCAN_TYPE);
    void fix_common(ENTITY** array, SCAN_TYPE);
    void fixup_copy(Self* copy) const { Parent::fixup_copy(copy); }
    static int add_method(METHOD_ID const& id, METHOD_TABLE::function function) { return record().methods.add(id, function); }

protected:
    void empty_links() override;

private:
    static class_record const& record() { return record_of(static_cast<Self const*>(nullptr)); }
};

namespace detail {
template <class T> inline constexpr bool names_entities = std::is_pointer_v<T>;
template <class T> inline constexpr bool names_entities<std::vector<T>> = std::is_pointer_v<T>;

template <class Self, class Action>
void for_each_field(Action action) { std::apply([&](auto const&... field) { (action(field), ...); }, Self::fields()); }

template <class Self, class Action>
void for_each_reference(Self& entity, Action action)        // action(the pointer, the field)
{
    for_each_field<std::remove_const_t<Self>>([&](auto const& field) {
        auto& held = entity.*field.member;
        using type = std::remove_cvref_t<decltype(held)>;
        if constexpr (std::is_pointer_v<type>) action(held, field);
        else if constexpr (names_entities<type>) for (auto& reference : held) action(reference, field);
    });
}

template <class Pointer> void disguise(Pointer& reference, std::int64_t position) { reference = static_cast<Pointer>(disguised(position)); }
}

template <class Self, class Parent>
void entity_class<Self, Parent>::roll_notify(roll_event event)
{
    Parent::roll_notify(event);
    if (event != roll_event::left_over) return;
    // The count of what an undo gave back is again the one without this holder.
    detail::for_each_reference(static_cast<Self&>(*this), [](auto* entity, auto const& field) {
        if (field.role == field_role::used && entity && entity->given_back()) entity->add();
    });
}

template <class Self, class Parent>
int entity_class<Self, Parent>::identity(int level) const
{
    if (level == 0 || level == class_level) return record().type;
    if (level > class_level) return -1;
    return Parent::identity(level < 0 ? level + 1 : level);
}

template <class Self, class Parent>
char const* entity_class<Self, Parent>::type_name() const { return record().identifier; }

template <class Self, class Parent>
unsigned entity_class<Self, Parent>::size() const { return sizeof(Self); }

template <class Self, class Parent>
void entity_class<Self, Parent>::debug_ent(std::FILE* file) const
{
    Parent::debug_ent(file);
    auto const& self = static_cast<Self const&>(*this);
    detail::for_each_field<Self>([&](auto const& field) {
        auto const& held = self.*field.member;
        using type = std::remove_cvref_t<decltype(held)>;
        if constexpr (std::is_pointer_v<type>) debug_new_pointer(field.label, held, file);
        else if constexpr (detail::names_entities<type>) for (auto* entity : held) debug_new_pointer(field.label, entity, file);
        else {
            auto const write = [](void const* value) { write_value(*static_cast<type const*>(value)); };
            tolm_fprintf(file, "%s\t: %s\n", field.label, detail::text_of_items(write, &held).c_str());
        }
    });
}

template <class Self, class Parent>
void entity_class<Self, Parent>::save(ENTITY_LIST& save_list) const
{
    this->save_begin(0);
    static_cast<Self const&>(*this).save_common(save_list);
    this->save_end(save_list);
}

template <class Self, class Parent>
void entity_class<Self, Parent>::save_common(ENTITY_LIST& save_list) const
{
    write_id_level(record().identifier, class_level);
    Parent::save_common(save_list);
    auto const& self = static_cast<Self const&>(*this);
    detail::for_each_field<Self>([&](auto const& field) {
        auto const& held = self.*field.member;
        using type = std::remove_cvref_t<decltype(held)>;
        if constexpr (std::is_pointer_v<type>) write_ptr(held, save_list);
        else if constexpr (detail::names_entities<type>) {
            write_int(static_cast<int>(held.size()));
            for (auto* entity : held) write_ptr(entity, save_list);
        }
        else write_value(held);
    });
}

template <class Self, class Parent>
void entity_class<Self, Parent>::restore_common()
{
    Parent::restore_common();
    auto& self = static_cast<Self&>(*this);
    detail::for_each_field<Self>([&](auto const& field) {
        auto& held = self.*field.member;
        using type = std::remove_cvref_t<decltype(held)>;
        if constexpr (std::is_pointer_v<type>) held = static_cast<type>(read_ptr());
        else if constexpr (detail::names_entities<type>) {
            held.resize(detail::read_count());
            for (auto& entity : held) entity = static_cast<typename type::value_type>(read_ptr());
        }
        else read_value(held);
    });
}

template <class Self, class Parent>
void entity_class<Self, Parent>::fix_pointers(ENTITY** array, SCAN_TYPE scan) { static_cast<Self&>(*this).fix_common(array, scan); }

template <class Self, class Parent>
void entity_class<Self, Parent>::fix_common(ENTITY** array, SCAN_TYPE scan)
{
    Parent::fix_common(array, scan);
    detail::for_each_reference(static_cast<Self&>(*this), [&](auto& reference, auto const& field) {
        reference = read_array(array, reference);
        if (field.role == field_role::used && reference) reference->add();
    });
}

template <class Self, class Parent>
void entity_class<Self, Parent>::copy_scan(ENTITY_LIST& list, SCAN_TYPE scan, int asked_for) const
{
    Parent::copy_scan(list, scan, asked_for);
    detail::for_each_reference(static_cast<Self const&>(*this), [&](auto* entity, auto const& field) {
        bool const along = field.role == field_role::part || field.role == field_role::used
                        || (field.role == field_role::next && !asked_for);
        if (along && entity && !entity->dead()) list.add(entity);
    });
}

template <class Self, class Parent>
ENTITY* entity_class<Self, Parent>::copy_data(ENTITY_LIST& list, pointer_map* copies, int asked_for, SCAN_TYPE scan) const
{
    auto copy = std::make_unique<Self>();
    copy->copy_common(list, static_cast<Self const*>(this), copies, asked_for, scan);
    return copy.release();
}

template <class Self, class Parent>
void entity_class<Self, Parent>::copy_common(ENTITY_LIST& list, Self const* from, pointer_map* copies, int asked_for, SCAN_TYPE scan)
{
    Parent::copy_common(list, from, copies, asked_for, scan);
    auto& self = static_cast<Self&>(*this);
    detail::for_each_field<Self>([&](auto const& field) {
        auto& held = self.*field.member;
        held = from->*field.member;
        if constexpr (requires { held.unshare(); }) held.unshare();
    });
    detail::for_each_reference(self, [&](auto& reference, auto const&) { detail::disguise(reference, list.lookup(reference)); });
}

template <class Self, class Parent>
void entity_class<Self, Parent>::empty_links()
{
    Parent::empty_links();
    auto& self = static_cast<Self&>(*this);
    detail::for_each_reference(self, [&](auto& reference, auto const& field) {
        if (field.role == field_role::used) detail::hold(reference, {});
        else reference = nullptr;
    });
    detail::for_each_field<Self>([&](auto const& field) {
        auto& held = self.*field.member;
        if constexpr (detail::is_vector<std::remove_cvref_t<decltype(held)>>)
            if constexpr (detail::names_entities<std::remove_cvref_t<decltype(held)>>) held.clear();
    });
}

template <class Self, class Parent>
int entity_class<Self, Parent>::call_method(METHOD_ID const& id, METHOD_ARGS const& arguments)
{
    if (std::strcmp(arguments.type_name(), id.argument_type()) != 0) return 0;
    if (auto const function = record().methods.find(id)) return function(static_cast<Self*>(this), arguments);
    return Parent::call_method(id, arguments);
}

template <class Self, class Parent>
int entity_class<Self, Parent>::lookup(int add) const { return debug_lookup(&record().type, record().identifier, this, add); }

#pragma GCC visibility pop
