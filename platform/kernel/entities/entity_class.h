#pragma once

#include <cstdio>
#include <memory>
#include <tuple>

#include "platform/kernel/runtime/undo.h"
#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/entity.h"

#pragma GCC visibility push(default)

class METHOD_ARGS {
public:
    virtual ~METHOD_ARGS() = default;
    virtual char const* type_name() const = 0;
};
class METHOD_ID {
public:
    METHOD_ID(char const* method, char const* argument_type);
    char const* method() const;
    char const* argument_type() const;                      // compared as text with METHOD_ARGS::type_name
};
class METHOD_TABLE {
public:
    using function = int (*)(void* entity, METHOD_ARGS const&);
    constexpr METHOD_TABLE() = default;
    ~METHOD_TABLE();
    int      add(METHOD_ID const&, function);               // 1 new, 0 replaced
    function find(METHOD_ID const&) const;                  // or null
private:
    struct entry;
    entry* m_first = nullptr;
};

class restore_def {
public:
    restore_def(restore_def*& siblings, char const* identifier, int& type,
                ENTITY* (*restore)(), restore_def* const* subclasses);
    ~restore_def();                                         // takes the class out again
    restore_def(restore_def const&) = delete;
    restore_def& operator=(restore_def const&) = delete;
private:
    friend class class_search;                              // finds a class by its chain of identifiers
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

// The list of fields.
enum class field_role { value, link, part, next, used };
template <class Owner, class Type>
struct entity_field { char const* label; Type Owner::* member; field_role role; };

template <class O, class T> constexpr entity_field<O, T> value_field(char const* label, T O::* m) { return {label, m, field_role::value}; }
template <class O, class T> constexpr entity_field<O, T> link_field (char const* label, T O::* m) { return {label, m, field_role::link}; }
template <class O, class T> constexpr entity_field<O, T> part_field (char const* label, T O::* m) { return {label, m, field_role::part}; }
template <class O, class T> constexpr entity_field<O, T> next_field (char const* label, T O::* m) { return {label, m, field_role::next}; }
template <class O, class T> constexpr entity_field<O, T> used_field (char const* label, T O::* m) { return {label, m, field_role::used}; }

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
    static int add_method(METHOD_ID const& id, METHOD_TABLE::function function);
protected:
    void empty_links() override;
};

#pragma GCC visibility pop
