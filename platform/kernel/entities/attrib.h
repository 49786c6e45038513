#pragma once

#include "platform/kernel/geometry/transform.h"
#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/entity_class.h"

#pragma GCC visibility push(default)

ENTITY_CLASS(ATTRIB);
// Something said about an entity: a name, a colour, a place in a group.
//
// The attributes of an entity form a chain in the order in which they joined, so what was written first is found first.
// They live and die with their owner. Copying a model copies them through copy_data; the _owner functions are told when
// single entities are split, merged or copied.
class ATTRIB : public entity_class<ATTRIB, ENTITY> {
public:
    ~ATTRIB() override;
    explicit ATTRIB(ENTITY* owner = nullptr);               // joins the END of the owner's chain; null: unowned
    ENTITY* owner() const override;
    ATTRIB* next() const { return m_next; }                 // null at the end and when dead
    void    unhook();                                       // off its owner, alive
    void    lose() override;                                // unhooks first

    virtual void move(ENTITY* new_owner);
    virtual int  copyable() const;                          // 1: a deep copy takes it along
    virtual void split_owner(ENTITY* piece);                // overridden
    virtual void merge_owner(ENTITY* other, int owner_goes);            // overridden
    virtual void copy_owner(ENTITY* copy);                  // overridden
    virtual void trans_owner(QEBtransf const&);             // nothing

    virtual bool is_saved_with_owner(ENTITY_LIST const& save_list) const;       // true
    virtual bool is_copied_with_owner(SCAN_TYPE, ENTITY_LIST const& copied) const;      // copyable()

    void roll_notify(roll_event) override;
    void fix_common(ENTITY** array, SCAN_TYPE);             // joins its owner, where the file or the copy has one
    static constexpr auto fields() { return std::tuple(link_field("owner", &ATTRIB::m_owner)); }

protected:
    ATTRIB* duplicate() const;                              // a deep copy without owner
    virtual void left_owner(ENTITY* former);                // told after unhook(); nothing
    bool    hooked() const { return m_previous != nullptr; }

private:
    friend class ENTITY;
    void hang_on(ENTITY* owner);
    void leave_chain();
    bool follows(ATTRIB const* before) const;


    ENTITY* m_owner    = nullptr;
    ATTRIB* m_next     = nullptr;
    ATTRIB* m_previous = nullptr;                           // of the first one: the last; null: in no chain
};

ATTRIB* find_attrib(ENTITY const* entity, int type1 = -1, int type2 = -1, int type3 = -1, int type4 = -1);
ATTRIB* find_next_attrib(ATTRIB const* after, int type1 = -1, int type2 = -1, int type3 = -1, int type4 = -1);

void copy_attrib (ENTITY* from, ENTITY* to);
void split_attrib(ENTITY* old, ENTITY* piece);              // a null piece: nothing
void merge_attrib(ENTITY* kept, ENTITY* lost);
void trans_attrib(ENTITY* entity, QEBtransf const&, ENTITY_LIST* done = nullptr);

#pragma GCC visibility pop
