#pragma once

#include <memory>

#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/entity_class.h"
#include "platform/kernel/entities/attrib.h"

#pragma GCC visibility push(default)

using collection_empty_behavior = int;                      // 0: an emptied collection stays; 1: it is lost

ENTITY_CLASS(QEBCOLLECTION);
class QEBCOLLECTION : public entity_class<QEBCOLLECTION, ENTITY> {
public:
    QEBCOLLECTION();
    ENTITY_LIST const& members() const;                     // in order of joining
    bool add_member(ENTITY* entity);                        // false when it was one already
    bool remove_member(ENTITY* entity);                     // false when it was none
    collection_empty_behavior get_collection_empty_behavior() const;
    void set_collection_empty_behavior(collection_empty_behavior);
    int  get_collection_save_behavior() const;
    void set_collection_save_behavior(int);                 // 1: saved together with any member
    void lose() override;                                   // the members live on
private:
    std::shared_ptr<ENTITY_LIST> m_members;
};
ENTITY_CLASS(QEBGROUP);
class QEBGROUP : public entity_class<QEBGROUP, QEBCOLLECTION> {};

ENTITY_CLASS(ATTRIB_CT);
class ATTRIB_CT : public entity_class<ATTRIB_CT, ATTRIB> { using entity_class::entity_class; };
ENTITY_CLASS(ATTRIB_QEBCOLLECTION);
class ATTRIB_QEBCOLLECTION : public entity_class<ATTRIB_QEBCOLLECTION, ATTRIB_CT> {
public:
    explicit ATTRIB_QEBCOLLECTION(ENTITY* owner = nullptr, QEBCOLLECTION* collection = nullptr);
    QEBCOLLECTION* collection() const;
    void lose() override;                                   // leaves the collection
    void split_owner(ENTITY* piece) override;               // piece, copy or survivor joins the collection
    void copy_owner(ENTITY* copy) override;
    void merge_owner(ENTITY* other, int owner_goes) override;
};

ENTITY_CLASS(EE_LIST);
class EE_LIST : public entity_class<EE_LIST, ENTITY> {
public:
    explicit EE_LIST(int = 1);
    using ENTITY::add;
    void add(ENTITY* entity);                               // each once
    ENTITY_LIST&       entities();
    ENTITY_LIST const& entities() const;
    void lose() override;                                   // members untouched
private:
    std::shared_ptr<ENTITY_LIST> m_entities;
};

#pragma GCC visibility pop
