#pragma once

#include <cstdio>

#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/runtime/undo.h"
#include "platform/kernel/geometry/transform.h"
#include "platform/kernel/entities/entity_list.h"

#pragma GCC visibility push(default)

class ATTRIB;
class METHOD_ID;
class METHOD_ARGS;
class pointer_map;

using PAT_NEXT_TYPE = int;                                  // 0; 2 in get_edges of a vertex. There are no patterns: never read
enum SCAN_TYPE { scan_copy, scan_copy_alone, scan_restore };            // alone: without groups

extern int ENTITY_TYPE;

// Whatever stands in a model: topology, geometry, attributes, groups and the entity classes of the system above.
//
// A class derives through entity_class and lists its fields; everything marked "overridden" then follows from that list.
// Members that change something begin with before_change(), so that a failed block can give the old state back.
//
// lose() takes an entity out of the model. It stays readable at its address, dead() and without links, until its history
// stream is pruned. `delete` is for entities that nothing names any more; it takes along the attributes.
class ENTITY : public undoable {
public:
    static constexpr int class_level = 0;

    ENTITY();
    ENTITY(ENTITY const&) = default;                        // saved states only
    ENTITY& operator=(ENTITY const&) = default;
    ~ENTITY() override;                                     // overridden

    // Which class. All four overridden.
    virtual int         identity(int level = 0) const;
    virtual char const* type_name() const;
    virtual unsigned    size() const;
    virtual int         call_method(METHOD_ID const&, METHOD_ARGS const&);

    // Life and place.
    virtual void    lose();                                 // overridden
    virtual ENTITY* owner() const;                          // the next entity up; null at the top
    int             number() const;                         // from 0, unique in the process, kept for life
    ATTRIB*         first_attribute() const { return m_first_attribute; }

    // Users of shared geometry.
    virtual int  is_use_counted() const;                    // 1 for CURVE, SURFACE, PCURVE, APOINT
    virtual void add();
    virtual void remove(int lose_unused = TRUE);
    virtual int  use_count() const;
    void         pin();                                     // a use by what is no entity
    void         unpin();

    // Model files.
    virtual void save(ENTITY_LIST& save_list) const;        // overridden
    void         save_begin(int) const;
    void         save_common(ENTITY_LIST&) const;
    void         save_end(ENTITY_LIST&) const;
    void         restore_common();
    virtual void fix_pointers(ENTITY** array, SCAN_TYPE);   // overridden
    void         fix_common(ENTITY** array, SCAN_TYPE);

    // Copies of a model.
    virtual void    copy_scan(ENTITY_LIST&, SCAN_TYPE, int asked_for) const;                // overridden
    virtual ENTITY* copy_data(ENTITY_LIST&, pointer_map*, int asked_for, SCAN_TYPE) const;  // overridden
    void            copy_common(ENTITY_LIST&, ENTITY const* from, pointer_map*, int, SCAN_TYPE);
    virtual int     is_deepcopyable() const;                // 1; overridden

    // Saved states for undo.
    ENTITY* make_copy() const override;                     // overridden
    void    fixup_copy(ENTITY* copy) const;                 // nothing to do
    void    roll_notify(roll_event) override;               // overridden

    virtual int  apply_transform(QEBtransf const&, ENTITY_LIST& done, int, int);    // overridden
    virtual void debug_ent(std::FILE*) const;               // overridden
    virtual int  lookup(int add) const;                     // debug number; overridden

protected:
    virtual void empty_links();                             // uses given back, references null
    bool         deleted_alive() const;                     // asked by destructors: this is no saved state and was never lost

private:
    friend class ATTRIB;                                    // hangs itself on its owner

    // What belongs to the object and not to its state. A saved state starts without, and an undo leaves it as it is.
    struct object_part {
        bool original = true;
        bool pinned   = false;                              // once, if not now
        int  pins     = 0;
        object_part() = default;
        object_part(object_part const&) : original(false) {}
        object_part& operator=(object_part const&) { return *this; }
    };

    ATTRIB*     m_first_attribute = nullptr;
    int         m_number;
    int         m_uses = 0;
    object_part m_object;
};

namespace detail {
// Sets a field that counts as a use of what it names. The new use comes first: both may be the same entity.
template <class Entity>
void hold(Entity*& field, Entity* entity)
{
    if (entity) entity->add();
    Entity* const before = field;
    field = entity;
    if (before) before->remove();
}

unsigned undo_count();                                      // moves on whenever a failed block gave some entity its old state back
}

#pragma GCC visibility pop
