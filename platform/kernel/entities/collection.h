#pragma once

#include <memory>
#include <tuple>
#include <vector>

#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/entity_class.h"
#include "platform/kernel/entities/attrib.h"

#pragma GCC visibility push(default)

namespace detail { void join_collections(std::vector<ENTITY*> const& made); }    // restored or copied memberships enter their collections

using collection_empty_behavior = int;                      // 0: an emptied collection stays; 1: it is lost

// Entities that belong together, however far apart they stand in the model. An entity may be in many collections, and a
// collection may be in others.
//
// Each membership stands on both sides: in the list here, and as an ATTRIB_QEBCOLLECTION on the member. The two stay in step
// when either side is lost, deleted or given back by an undo. Files and copies carry the member's side: a copied body lies in
// a duplicate of each of its groups, beside what else was copied.
//
// Some collections own members: the points of a set, the tools of a cut, the parameters of a note. Whoever saves, copies,
// moves or deletes a collection asks owns() who goes along. Layers, filters and selection sets own nobody.
ENTITY_CLASS(QEBCOLLECTION);
class QEBCOLLECTION : public entity_class<QEBCOLLECTION, ENTITY> {
public:
    QEBCOLLECTION();
    ~QEBCOLLECTION() override;
    ENTITY_LIST const& members() const;                     // in order of joining; fetch it once before a loop that removes
    bool add_member(ENTITY* entity);                        // false when it was one already
    bool remove_member(ENTITY* entity);                     // false when it was none
    bool owns(ENTITY const* member) const;                  // a plain collection, or one that is saved with its members, owns
                                                            // those that are no part of anything else in the model
    collection_empty_behavior get_collection_empty_behavior() const { return m_empty_behavior; }
    void set_collection_empty_behavior(collection_empty_behavior now) { change(m_empty_behavior, now); }
    int  get_collection_save_behavior() const { return m_save_behavior; }
    void set_collection_save_behavior(int now) { change(m_save_behavior, now); }  // 1: saved together with any member
    void lose() override;                                   // the members live on
    int  apply_transform(QEBtransf const&, ENTITY_LIST& done, int, int) override;       // moves those that it owns

    void copy_common(ENTITY_LIST&, QEBCOLLECTION const* from, pointer_map*, int, SCAN_TYPE);
    static constexpr auto fields()
    {
        return std::tuple(value_field("empty-behavior", &QEBCOLLECTION::m_empty_behavior),
                          value_field("save-behavior", &QEBCOLLECTION::m_save_behavior));
    }
private:
    friend class ATTRIB_QEBCOLLECTION;
    bool join(ENTITY* entity);
    void leave(ENTITY* entity, bool entity_goes);           // entity_goes: it is being deleted, so no undo may bring it back
    void lose_if_emptied();

    std::shared_ptr<ENTITY_LIST> m_members;                 // shared with saved states; each change records its reverse
    int                          m_empty_behavior = 0;
    int                          m_save_behavior  = 0;
};
void add_owned_members(ENTITY_LIST& entities);              // of the collections in the list, and of those that come in thereby

ENTITY_CLASS(QEBGROUP);
class QEBGROUP : public entity_class<QEBGROUP, QEBCOLLECTION> {};

ENTITY_CLASS(ATTRIB_CT);
class ATTRIB_CT : public entity_class<ATTRIB_CT, ATTRIB> { using entity_class::entity_class; };

// A membership, on the member.
ENTITY_CLASS(ATTRIB_QEBCOLLECTION);
class ATTRIB_QEBCOLLECTION : public entity_class<ATTRIB_QEBCOLLECTION, ATTRIB_CT> {
public:
    explicit ATTRIB_QEBCOLLECTION(ENTITY* owner = nullptr, QEBCOLLECTION* collection = nullptr);
    ~ATTRIB_QEBCOLLECTION() override;
    QEBCOLLECTION* collection() const { return m_collection; }  // null: none, or lost
    void move(ENTITY* new_owner) override;                  // the new owner takes over the membership
    void split_owner(ENTITY* piece) override;               // piece, copy or survivor joins the collection
    void copy_owner(ENTITY* copy) override;
    void merge_owner(ENTITY* other, int owner_goes) override;

    void roll_notify(roll_event) override;
    bool is_saved_with_owner(ENTITY_LIST const& save_list) const override;
    bool is_copied_with_owner(SCAN_TYPE, ENTITY_LIST const& copied) const override;
    void copy_scan(ENTITY_LIST&, SCAN_TYPE, int) const override;
    void save_common(ENTITY_LIST&) const;
    void restore_common();
    void copy_common(ENTITY_LIST&, ATTRIB_QEBCOLLECTION const* from, pointer_map*, int, SCAN_TYPE);
    static constexpr auto fields() { return std::tuple(link_field("collection", &ATTRIB_QEBCOLLECTION::m_collection)); }
protected:
    void left_owner(ENTITY* former) override;
private:
    friend void detail::join_collections(std::vector<ENTITY*> const& made);
    void enter();
    int  place() const;

    QEBCOLLECTION* m_collection = nullptr;
    int            m_place      = 0;                        // among the members, as a file or an original had it
    bool           m_joined     = false;                    // the owner is in the collection's list because of this attribute
};

// Entities in order, as an entity that others can name.
ENTITY_CLASS(EE_LIST);
class EE_LIST : public entity_class<EE_LIST, ENTITY> {
public:
    explicit EE_LIST(int = 1);
    using ENTITY::add;
    void add(ENTITY* entity);                               // each once
    ENTITY_LIST&       entities();                          // readable after lose() too; changes through it are not undone
    ENTITY_LIST const& entities() const;

    void copy_scan(ENTITY_LIST&, SCAN_TYPE, int) const override;        // the members are copied along
    void save_common(ENTITY_LIST&) const;
    void restore_common();
    void copy_common(ENTITY_LIST&, EE_LIST const* from, pointer_map*, int, SCAN_TYPE);
    void fix_common(ENTITY** array, SCAN_TYPE);
private:
    std::shared_ptr<ENTITY_LIST> m_entities;
};

#pragma GCC visibility pop
