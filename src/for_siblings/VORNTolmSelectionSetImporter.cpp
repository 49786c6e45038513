/*
 * Looks up selection sets by name in a list handed over beforehand. Until SetSelectionSetList is
 * called the list is empty and each search fails.
 */
#include "for_siblings/VORNTolmSelectionSetImporter.h"

#include "attributes/VORNTolmAttributeExporter.h"
#include "platform/connector/tolm_document.h"
#include "platform/kernel/entities/collection.h"

VORNTolmSelectionSetImporter::VORNTolmSelectionSetImporter() = default;
VORNTolmSelectionSetImporter::~VORNTolmSelectionSetImporter() = default;

bool VORNTolmSelectionSetImporter::SetSelectionSetList(VORNDynamicArray<QEBGROUP*>& sets) {
    // Replaces the earlier list. Only pointers are held, so the groups must live as long as they
    // are searched.
    sets_ = sets;
    return true;
}

QEBIResult VORNTolmSelectionSetImporter::GetSelectionSet(VORNString const& name, QEBGROUP*& set) const {
    set = nullptr;
    for (QEBGROUP* const each : sets_) {
        VORNIdentifier id;
        id.SetNativeEntity(VORNTolmEntityUtils::GetIdentifier(each));
        VORNString own;
        // A set whose name can't be read is passed over, and the search goes on.
        if (!VORNTolmAttributeExporter(nullptr).GetName(id, own).IsSuccess() || !own.equals(name)) continue;
        set = each;
        return VORN_S_OK;
    }
    return VORN_E_FAIL;
}

QEBIResult VORNTolmSelectionSetImporter::TransferSelectionSets(ENTITY*, void*, VORNAttributeExporter*) {
    return VORN_E_FAIL;
}
