#pragma once

#include "body_import/VORNCatalogue.h"

class VORNBRepExporter;
class VORNTolmBRepCreator;

// The entities of one kind that a creator made of its source body, by source identifier.
class VORNTolmEntityCatalogue : public VORNCatalogue {
public:
    explicit VORNTolmEntityCatalogue(VORNTolmBRepCreator* creator = nullptr);

    void                 SetCreator(VORNTolmBRepCreator* creator);
    VORNTolmBRepCreator* GetBRepCreator() const { return creator_; }
    VORNBRepExporter*    GetBRep() const;                      // the creator's source; null without a creator

private:
    VORNTolmBRepCreator* creator_;
};

// A source entity and the kernel entity made of it.
//
// The entity grows in two steps: initSecond links it to its children, which are made where they are new; fixEntity
// gives it its geometry once the whole body is linked. Both do nothing without a creator or a source.
class VORNTolmEntityPair : public VORNCatalogue::Pair {
public:
    VORNTolmEntityPair(KeyHandle const& key, VORNItemHandle item, VORNTolmEntityCatalogue* catalogue);

    VORNTolmBRepCreator*  GetBRepCreator() const;              // null without a catalogue, and so is the next
    VORNBRepExporter*     GetBRep() const;
    VORNIdentifier const& GetSource() const;                   // the key's identifier

private:
    VORNTolmEntityCatalogue* catalogue_;
};

// What the pairs of all kinds have in common; KernelEntity is FACE, LOOP and so on.
template <class KernelEntity>
class VORNTolmPairOf : public VORNTolmEntityPair {
public:
    using Entity = KernelEntity;

    VORNTolmPairOf(KeyHandle const& key, VORNTolmEntityCatalogue* catalogue);                      // makes the entity
    VORNTolmPairOf(KeyHandle const& key, VORNItemHandle item, VORNTolmEntityCatalogue* catalogue); // over an entry
    Entity* GetEntity() const;                                 // null only when the item holds none
};

// The catalogue of one kind of pair.
template <class PairOfKind>
class VORNTolmCatalogueOf : public VORNTolmEntityCatalogue {
public:
    using Entity = typename PairOfKind::Entity;
    using VORNTolmEntityCatalogue::VORNTolmEntityCatalogue;
    using VORNCatalogue::createPair;

    void    createPair(Pair** made, KeyHandle const& key) override;
    Entity* GetEntity(VORNIdentifier const& source, bool create);      // create false: null for one not made yet

    template <class Work> void forEachPair(Work&& work);       // work(PairOfKind const&), which adds nothing here
    void    DeleteLooseEntities();                             // those that ended up in no body
};

void deleteIfLoose(ENTITY* entity);                            // unless it is in a body, dead or null

template <class KernelEntity>
VORNTolmPairOf<KernelEntity>::VORNTolmPairOf(KeyHandle const& key, VORNTolmEntityCatalogue* catalogue)
    : VORNTolmPairOf(key, new TolmValue(new KernelEntity), catalogue) {}

template <class KernelEntity>
VORNTolmPairOf<KernelEntity>::VORNTolmPairOf(KeyHandle const& key, VORNItemHandle item, VORNTolmEntityCatalogue* catalogue)
    : VORNTolmEntityPair(key, item, catalogue) {}

template <class KernelEntity>
KernelEntity* VORNTolmPairOf<KernelEntity>::GetEntity() const
{
    return static_cast<KernelEntity*>(static_cast<ENTITY*>(second->Content()));
}

template <class PairOfKind>
void VORNTolmCatalogueOf<PairOfKind>::createPair(Pair** made, KeyHandle const& key)
{
    if (made && key.IsValid()) *made = new PairOfKind(key, this);
}

template <class PairOfKind>
typename PairOfKind::Entity* VORNTolmCatalogueOf<PairOfKind>::GetEntity(VORNIdentifier const& source, bool create)
{
    VORNIdentifierKey asked(source);                           // most are known, so a key on the heap would be waste
    asked.RaiseReference();                                    // no handle deletes it
    VORNItemHandle item = find(&asked);
    if (!item.IsValid() && create) item = map(new VORNIdentifierKey(source));
    auto* const entity = item.IsValid() ? static_cast<Entity*>(static_cast<ENTITY*>(item->Content())) : nullptr;
    return entity && (create || !entity->dead()) ? entity : nullptr;
}

template <class PairOfKind>
template <class Work>
void VORNTolmCatalogueOf<PairOfKind>::forEachPair(Work&& work)
{
    KeyHandle      key;
    VORNItemHandle item;
    ResetIterator();
    while (Next(key, item)) {
        PairOfKind const pair(key, item, this);
        work(pair);
    }
}

template <class PairOfKind>
void VORNTolmCatalogueOf<PairOfKind>::DeleteLooseEntities()
{
    forEachPair([](PairOfKind const& pair) { deleteIfLoose(pair.GetEntity()); });
}
