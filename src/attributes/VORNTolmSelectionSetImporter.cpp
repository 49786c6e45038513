#include "attributes/VORNTolmSelectionSetImporter.h"

#include "attributes/VORNTolmAttributeExporter.h"
#include "platform/connector/tolm_document.h"
#include "platform/kernel/entities/collection.h"

VORNTolmSelectionSetImporter::VORNTolmSelectionSetImporter() = default;
VORNTolmSelectionSetImporter::~VORNTolmSelectionSetImporter() = default;

bool VORNTolmSelectionSetImporter::SetSelectionSetList(VORNDynamicArray<QEBGROUP*>& sets) {
    sets_ = sets;
    byName_.clear();
    for (QEBGROUP* const set : sets_) indexByName(set);
    return true;
}

void VORNTolmSelectionSetImporter::addSelectionSet(QEBGROUP* set) {
    sets_.add(set);
    indexByName(set);
}

void VORNTolmSelectionSetImporter::indexByName(QEBGROUP* set) {
    VORNIdentifier id;
    id.SetNativeEntity(VORNTolmEntityUtils::GetIdentifier(set));
    VORNString name;
    if (VORNTolmAttributeExporter(nullptr).GetName(id, name).IsSuccess()) byName_.emplace(name.wide(), set);
}

QEBIResult VORNTolmSelectionSetImporter::GetSelectionSet(VORNString const& name, QEBGROUP*& set) const {
    auto const known = byName_.find(name.wide());
    set = known != byName_.end() ? known->second : nullptr;
    return set ? VORN_S_OK : VORN_E_FAIL;
}

QEBIResult VORNTolmSelectionSetImporter::TransferSelectionSets(ENTITY*, void*, VORNAttributeExporter*) {
    return VORN_E_FAIL;
}
