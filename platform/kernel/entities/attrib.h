#pragma once

#include "platform/kernel/geometry/transform.h"
#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/entity_class.h"

#pragma GCC visibility push(default)

ENTITY_CLASS(ATTRIB);
class ATTRIB : public entity_class<ATTRIB, ENTITY> {
public:
    explicit ATTRIB(ENTITY* owner = nullptr);               // joins the END of the owner's chain; null: unowned
    ENTITY* owner() const override;
    ATTRIB* next() const;                                   // null at the end and when dead
    void    unhook();                                       // off its owner, alive
    void    lose() override;                                // unhooks first

    virtual void move(ENTITY* new_owner);
    virtual int  copyable() const;                          // 1: a deep copy takes it along
    virtual void split_owner(ENTITY* piece);                // overridden
    virtual void merge_owner(ENTITY* other, int owner_goes);            // overridden
    virtual void copy_owner(ENTITY* copy);                  // overridden
    virtual void trans_owner(QEBtransf const&);             // nothing
};

ATTRIB* find_attrib(ENTITY const* entity, int type1 = -1, int type2 = -1, int type3 = -1, int type4 = -1);
ATTRIB* find_next_attrib(ATTRIB const* after, int type1 = -1, int type2 = -1, int type3 = -1, int type4 = -1);

void copy_attrib (ENTITY* from, ENTITY* to);
void split_attrib(ENTITY* old, ENTITY* piece);              // a null piece: nothing
void merge_attrib(ENTITY* kept, ENTITY* lost);
void trans_attrib(ENTITY* entity, QEBtransf const&, ENTITY_LIST* done = nullptr);

#pragma GCC visibility pop
