#pragma once

#include "platform/framework/base/result.h"

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class ENTITY;
class QEBGROUP;
class VORNAttributeExporter;
class VORNString;

// The first selection set of this name, as the attribute exporter reads names. VORN_E_FAIL and null: there is none.
QEBIResult findSelectionSet(VORNDynamicArray<QEBGROUP*> const& sets, VORNString const& name, QEBGROUP*& set);

// Holds the selection sets of a target document for sibling libraries that ask for one by name.
class VORN_TOLM_EXPORT VORNTolmSelectionSetImporter {
public:
    VORNTolmSelectionSetImporter();
    ~VORNTolmSelectionSetImporter();

    bool       SetSelectionSetList(VORNDynamicArray<QEBGROUP*>& sets);              // copied; always true
    QEBIResult GetSelectionSet(VORNString const& name, QEBGROUP*& set) const;
    QEBIResult TransferSelectionSets(ENTITY*, void*, VORNAttributeExporter*);       // not supported: VORN_E_FAIL

private:
    VORNDynamicArray<QEBGROUP*> sets_;
};
