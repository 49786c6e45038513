#pragma once

#include <functional>
#include <iterator>
#include <type_traits>
#include <utility>

#include "platform/kernel/modelling/queries.h"

#include "foundation/dynamic_array.h"

// How the views count, pick and list what hangs on an entity. One walk serves all three.
//
//     countOf(linked(face->loop()))
//     elementAt<Ko_CoedgeTag>(linked(edge->coedge(), &COEDGE::partner), i)
//     listOf<Ko_EdgeTag>(found(api_get_edges, body), &Ko_EdgeTag::isWire)
//
// The list's last argument is optional: a member or a lambda that says of a view whether it belongs there.

// The view of a kernel entity, also of one that comes as a plain ENTITY*.
template <class View, class Entity>
View* viewOf(Entity* entity)
{
    using Kernel = std::remove_pointer_t<decltype(std::declval<View const&>().getDef())>;
    return View::of(static_cast<Kernel*>(entity));
}

// The view whose member is given; only for its type.
template <class View, class Member> View* viewAsked(Member View::*);

struct EveryView {
    bool operator()(void const*) const { return true; }
};
struct NextEntity {
    template <class Entity> Entity* operator()(Entity* entity) const { return entity->next(); }
};

// What one kind of link leads to, from the first entity on: a chain to its end, or a ring once round.
//
// A damaged ring may never lead back to its first entity. It then meets a landmark, which moves on whenever the way has
// doubled, and the walk ends there: some entities come twice, but no walk is endless.
template <class Entity, class Next>
class LinkedEntities {
public:
    class walk {
    public:
        walk(Entity* first, Next const& next) : first_(first), at_(first), landmark_(first), next_(next) {}
        Entity* operator*() const { return at_; }
        walk& operator++()
        {
            if (++passed_; (passed_ & (passed_ - 1)) == 0) landmark_ = at_; // at each power of two; std::has_single_bit is a call
            at_ = std::invoke(next_, at_);
            if (at_ == first_ || at_ == landmark_) at_ = nullptr;
            return *this;
        }
        bool operator==(std::default_sentinel_t) const { return !at_; }

    private:
        Entity*  first_;
        Entity*  at_;
        Entity*  landmark_;
        unsigned passed_ = 0;
        Next     next_;
    };
    LinkedEntities(Entity* first, Next const& next) : first_(first), next_(next) {}
    walk begin() const { return walk(first_, next_); }
    std::default_sentinel_t end() const { return {}; }

private:
    Entity* first_;
    Next    next_;
};

template <class Entity, class Next = NextEntity>
LinkedEntities<Entity, Next> linked(Entity* first, Next next = {}) { return {first, next}; }

// What a query of the kernel finds for an entity; nothing when it fails.
inline ENTITY_LIST found(decltype(&api_get_edges) query, ENTITY* from)
{
    ENTITY_LIST entities;
    query(from, entities, 0, nullptr);
    return entities;
}

// The same under their own type: for (FACE* const face : found<FACE>(body))
template <class Entity>
class FoundEntities {
public:
    class walk {
    public:
        explicit walk(ENTITY_LIST::walk at) : at_(at) {}
        Entity* operator*() const { return static_cast<Entity*>(*at_); }
        walk& operator++() { ++at_; return *this; }
        bool operator==(std::default_sentinel_t end) const { return at_ == end; }

    private:
        ENTITY_LIST::walk at_;
    };
    explicit FoundEntities(ENTITY_LIST entities) : entities_(std::move(entities)) {}
    walk begin() const { return walk(entities_.begin()); }
    std::default_sentinel_t end() const { return {}; }

private:
    ENTITY_LIST entities_;
};

inline ENTITY_LIST foundOf(SHELL*, ENTITY* from)  { return found(api_get_shells, from); }
inline ENTITY_LIST foundOf(FACE*, ENTITY* from)   { return found(api_get_faces, from); }
inline ENTITY_LIST foundOf(LOOP*, ENTITY* from)   { return found(api_get_loops, from); }
inline ENTITY_LIST foundOf(WIRE*, ENTITY* from)   { return found(api_get_wires, from); }
inline ENTITY_LIST foundOf(COEDGE*, ENTITY* from) { return found(api_get_coedges, from); }
inline ENTITY_LIST foundOf(EDGE*, ENTITY* from)   { return found(api_get_edges, from); }
inline ENTITY_LIST foundOf(VERTEX*, ENTITY* from) { return found(api_get_vertices, from); }

template <class Entity>
FoundEntities<Entity> found(ENTITY* from) { return FoundEntities<Entity>(foundOf(static_cast<Entity*>(nullptr), from)); }

template <class Entities>
int countOf(Entities const& entities)
{
    int count = 0;
    for ([[maybe_unused]] auto* const entity : entities) ++count;
    return count;
}

template <class View, class Entities>
View* elementAt(Entities const& entities, int i) // null outside the count
{
    int at = 0;
    for (auto* const entity : entities)
        if (at++ == i) return viewOf<View>(entity);
    return nullptr;
}

template <class View, class Entities, class Belongs = EveryView>
VORNDynamicArray<View*> listOf(Entities const& entities, Belongs belongs = {})
{
    VORNDynamicArray<View*> views;
    for (auto* const entity : entities)
        if (View* const view = viewOf<View>(entity); std::invoke(belongs, view)) views.add(view);
    return views;
}
