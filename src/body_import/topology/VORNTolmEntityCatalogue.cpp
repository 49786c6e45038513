#include "body_import/topology/VORNTolmEntityCatalogue.h"

#include "body_import/topology/VORNTolmBRepCreator.h"
#include "model/ko_entitytag.h"
#include "platform/kernel/modelling/editing.h"

void deleteIfLoose(ENTITY* entity) {
    if (entity && !entity->dead() && !bodyFromEntity(entity)) api_del_entity(entity);
}

VORNTolmEntityCatalogue::VORNTolmEntityCatalogue(VORNTolmBRepCreator* creator) : creator_(creator) {}
void VORNTolmEntityCatalogue::SetCreator(VORNTolmBRepCreator* creator) { creator_ = creator; }
VORNBRepExporter* VORNTolmEntityCatalogue::GetBRep() const { return creator_ ? creator_->GetBRep() : nullptr; }

VORNTolmEntityPair::VORNTolmEntityPair(KeyHandle const& key, VORNItemHandle item, VORNTolmEntityCatalogue* catalogue)
    : Pair(key, item), catalogue_(catalogue) {}

VORNTolmBRepCreator* VORNTolmEntityPair::GetBRepCreator() const {
    return catalogue_ ? catalogue_->GetBRepCreator() : nullptr;
}
VORNBRepExporter* VORNTolmEntityPair::GetBRep() const { return catalogue_ ? catalogue_->GetBRep() : nullptr; }

VORNIdentifier const& VORNTolmEntityPair::GetSource() const {
    return static_cast<VORNIdentifierKey const&>(*first).GetIdentifier();
}
