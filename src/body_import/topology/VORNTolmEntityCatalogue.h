#pragma once

#include <memory>
#include <vector>

#include "platform/framework/documents/identifier.h"
#include "platform/kernel/entities/entity_list.h"

class ENTITY;
class VORNBRepExporter;
class VORNTolmBRepCreator;

// A source entity and the kernel entity made of it, as long as one of them is worked on.
//
// The entity grows in two steps: initSecond links it to its children, which are made where they are new; fixEntity
// gives it its geometry once the whole body is linked. Both do nothing without a source.
template <class KernelEntity>
class VORNTolmPairOf {
public:
    using Entity = KernelEntity;

    VORNTolmPairOf(VORNIdentifier const& source, Entity* made, VORNTolmBRepCreator* creator)
        : source_(source), made_(made), creator_(creator) {}

    VORNIdentifier const& GetSource() const { return source_; }
    Entity*               GetEntity() const { return made_; }          // never null
    VORNTolmBRepCreator*  GetBRepCreator() const { return creator_; }  // nor this

private:
    VORNIdentifier const& source_;
    Entity*               made_;
    VORNTolmBRepCreator*  creator_;
};

// The entities of one kind that a creator made of its source body, by source identifier.
//
// The first request for an identifier makes its entity, every later one gets that again. A new one is entered before it
// is linked, so entities that ask for one another, even in a circle, find each other here.
template <class PairOfKind>
class VORNTolmCatalogueOf {
public:
    using Entity = typename PairOfKind::Entity;

    explicit VORNTolmCatalogueOf(VORNTolmBRepCreator* creator) : creator_(creator) {}

    Entity* GetEntity(VORNIdentifier const& source, bool create);      // create false: null for one not made or deleted since
    int     GetCount() const { return static_cast<int>(made_.size()); }
    void    Clear();

    // Both in the order of making, so that every process makes the same model. work(PairOfKind const&) adds nothing here.
    std::vector<Entity*> const& GetEntities() const { return made_; }
    template <class Work> void forEachPair(Work&& work) const;
    void DeleteLooseEntities();                                // those that ended up in no body

private:
    // A source's native pointers may be anything: the list only tells them apart. It finds no null, so the catalogue's
    // own address stands for that.
    ENTITY* native(VORNIdentifier const& source)
    {
        void* const named = source.GetNativeEntity();
        return static_cast<ENTITY*>(named ? named : this);
    }

    std::vector<Entity*> made_;
    VORNIdentifierRow    sources_;                             // theirs
    ENTITY_LIST          places_;                              // where each source stands
    VORNTolmBRepCreator* creator_;
};

// Whether it is part of nothing. Of a whole body or of one whose loose entities go from above, it tells what is in no body.
bool isLoose(ENTITY* entity);
void deleteIfLoose(ENTITY* entity);                            // unless it is dead

template <class PairOfKind>
typename PairOfKind::Entity* VORNTolmCatalogueOf<PairOfKind>::GetEntity(VORNIdentifier const& source, bool create)
{
    if (int const place = places_.lookup(native(source)); place >= 0) {
        Entity* const known = made_[static_cast<std::size_t>(place)];
        return create || !known->dead() ? known : nullptr;
    }
    if (!create) return nullptr;
    auto fresh = std::make_unique<Entity>();
    sources_.add(source);                                      // before its entity, and that before its place: none may lead
    made_.push_back(fresh.get());                              // past an end
    Entity* const made = fresh.release();                      // the model's
    places_.add(native(source), 0);
    PairOfKind(source, made, creator_).initSecond();           // may come back here, for this identifier or for others
    return made;
}

template <class PairOfKind>
void VORNTolmCatalogueOf<PairOfKind>::Clear()
{
    made_.clear();
    sources_ = {};
    places_.clear();
}

template <class PairOfKind>
template <class Work>
void VORNTolmCatalogueOf<PairOfKind>::forEachPair(Work&& work) const
{
    for (std::size_t i = 0; i < made_.size(); ++i) work(PairOfKind(sources_[i], made_[i], creator_));
}

template <class PairOfKind>
void VORNTolmCatalogueOf<PairOfKind>::DeleteLooseEntities()
{
    for (Entity* const made : made_) deleteIfLoose(made);
}
